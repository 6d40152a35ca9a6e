#include "render/render_host.h"

static RenderHost noHost;
static RenderHost* currentHost = &noHost;

void setRenderHost(RenderHost* host)
{
    currentHost = host ? host : &noHost;
}

RenderHost& renderHost()
{
    return *currentHost;
}
