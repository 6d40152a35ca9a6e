// The message loops, and which keys are held.
#pragma once

#include "ui/window.h"

// Handles messages until endModal(), while all other windows are disabled. Loops may be nested. An exception that no
// FrameHost takes passes through.
void runModal(qvWindow& window);
void runMainLoop(); // disables nothing
void endModal();    // ends the innermost modal loop, or without one the main loop
// For a dialog's onOtherMessage: does so when the user closes the window. True for all other messages.
bool endModalOnClose(const qvEvent& event);

void dropWaitingClicks(); // mouse messages that were meant for what was there before

// For long operations: paints and types what is waiting. A command, close or destroy message ends it and is dropped,
// and so is a click, unless it is for `window`.
void pumpPendingMessages(qvWindow* window = nullptr);

void idleAll(qvWindow& window); // idle time for all in it, children first

// Held right now, without handling messages
bool isMouseButtonDown(); // left or right
bool isShiftDown();
bool isAltDown();
bool isControlDown();
bool isSpaceDown();
bool isEscapeDown();
bool isCapsLockDown();
