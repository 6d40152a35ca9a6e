#include "ui/frame_host.h"

#include "ui/frame_tree.h"

static FrameHost* current;

FrameHost* frameHost()
{
    return current;
}

void setFrameHost(FrameHost* host)
{
    current = host;
}

void FrameHost::takeTree(qvFrameTree* tree)
{
    delete tree;
}

void FrameHost::setButtonWorkspace(int, qvFrameTree* tree)
{
    delete tree;
}
