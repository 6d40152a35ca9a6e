// The small picture that Illustrator stores inside its files.
#pragma once

#include <memory>

class qvPicture;

std::unique_ptr<qvPicture> loadIllustratorThumbnail(const char* path); // null when there is none
