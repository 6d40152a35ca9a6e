// Exceptions besides std::bad_alloc. Whoever runs a whole command of the user catches them and tells the code.
#pragma once

struct eBaseError {
    int code; // 101: no such pixel format
};

struct eVolmoError {
    int code; // 208: an object of the scene isn't there
};
