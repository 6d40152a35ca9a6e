// A direction, shown as an arrow in a ball.
#pragma once

#include "images/image.h"
#include "ui/direction.h"
#include "ui/picture.h"
#include "views/bound_controls.h"

class VolmoDirectionControl : public PlaybackHolder<qvDirection>
{
public:
    // Made for 45 x 45 pixels, the size of its ground.
    using PlaybackHolder::PlaybackHolder;

protected:
    void draw(qvDevice& device) override;

private:
    void render(int width, int height);

    const RasterImage m_ground{0, 28102};
    std::unique_ptr<qvPicture> m_picture; // null until it is painted first
    Values m_shown{};                     // the angles in the picture
    bool m_showsBall = false;             // or a direction in a plane
};
