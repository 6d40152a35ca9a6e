#include "managers/object_file.h"

int writeObjectFile(const char*, const Array<SceneMember*>&)
{
    return -1;
}

int readObjectFile(const char*, DAGNode&, Array<SceneMember*>&)
{
    return -1;
}
