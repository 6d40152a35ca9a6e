// Controls for the settings of a segment of the timeline.
//
// The value that is edited belongs to a pose or transition, so a press shows the frame where that begins, and playback
// stands still until the release.
#pragma once

#include "document/panel_calls.h"
#include "ui/check_box.h"
#include "ui/direction_knob.h"
#include "ui/menu.h"
#include "ui/rotation.h"
#include "ui/scale.h"
#include "ui/slider.h"

template <class Base>
class PlaybackHolder : public Base
{
public:
    using Base::Base;
    ~PlaybackHolder() override { release(); }

    bool onMouseDown(qvEvent& event) override
    {
        if (this->isDisabled())
            return Base::onMouseDown(event);
        const WindowWatch watch(*this);
        Base::onMouseDown(event);
        // The panel may have asked the user something: then the release is over, or will never come.
        if (watch && this->isMouseDown()) {
            m_holds = true;
            beginInteraction();
        }
        goToCurrentSegmentStart();
        return true;
    }
    bool onMouseUp(qvEvent& event) override
    {
        const WindowWatch watch(*this);
        Base::onMouseUp(event);
        if (watch)
            release();
        return true;
    }

private:
    void release()
    {
        if (std::exchange(m_holds, false))
            endInteraction();
    }

    bool m_holds = false;
};

using VolmoCheckboxControl = PlaybackHolder<qvCheckbox>;
using VolmoDirectionKnobControl = PlaybackHolder<qvDirectionKnob>;
using VolmoMenuControl = PlaybackHolder<qvMenu>; // its press ends with the choice, so it never holds
using VolmoRotationControl = PlaybackHolder<qvRotation>;
using VolmoScaleControl = PlaybackHolder<qvScale>;
using VolmoSliderControl = PlaybackHolder<qvSlider>;
