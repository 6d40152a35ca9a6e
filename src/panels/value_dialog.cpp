#include "panels/value_dialog.h"

bool runValueDialog(qvWindow*, const char*, const char*, int, const char*, char[256])
{
    return false;
}

bool askFocalLength(qvWindow*, int&)
{
    return false;
}
