// Answers the questions that the lower folders ask of the application.
#pragma once

// Enters all answers, once a process: a second call changes nothing. They look through getApp(), so they hold for every
// run, and between runs they are those of a program without managers. The bevel library is asked directly.
void linkSubsystems();
