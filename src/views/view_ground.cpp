#include "views/view_ground.h"

bool glDrawing = true;

bool paintGroundOnly(qvGLWindow&)
{
    return !glDrawing;
}
