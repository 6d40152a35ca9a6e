// Formats that are still to come.
#include "formats/model_formats.h"

int write_lwo(const char*, const Members&, const ModelOptions&)
{
    return -1;
}

int read_lwo(const char*, DAGNode&, Members&)
{
    return -1;
}

int write_c4d(const char*, const Members&, const ModelOptions&)
{
    return -1;
}

int read_c4d(const char*, DAGNode&, Members&)
{
    return -1;
}

int write_fact(const char*, const Members&, const ModelOptions&)
{
    return -1;
}

int read_fact(const char*, DAGNode&, Members&)
{
    return -1;
}

int write_dxf(const char*, const Members&, const ModelOptions&)
{
    return -1;
}

int read_dxf(const char*, DAGNode&, Members&)
{
    return -1;
}
