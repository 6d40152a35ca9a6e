#include "anim/anim_host.h"

static AnimHost* currentHost = nullptr;

AnimHost& animHost()
{
    static AnimHost standIn;
    return currentHost ? *currentHost : standIn;
}

void setAnimHost(AnimHost* host)
{
    currentHost = host;
}
