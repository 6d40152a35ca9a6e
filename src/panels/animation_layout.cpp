#include "panels/animation_layout.h"

void addAnimationPanels(qvFrameTree&, bool) {}
