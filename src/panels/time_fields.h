// Fields for frames, which the scene shows as numbers or as timecode.
#pragma once

#include <optional>

class qvEditField;

void showFrames(qvEditField& field, int frames);          // a text that is being typed stays
std::optional<int> typedFrames(const qvEditField& field); // none without a digit
