// The keys of the timeline. Its panel and the frame window hand theirs to the same functions.
#include "panels/timeline_panel.h"

#include "anim/anim_globals.h"
#include "document/scene_manager.h"
#include "scene/scene.h"

#include <algorithm>

enum Key { Backspace = 8, Space = 32, Home = 1036, Left, Up, Right, Down, DeleteKey = 1046 };

static bool isArrow(int key)
{
    return Left <= key && key <= Down;
}

static bool isDelete(int key)
{
    return key == Backspace || key == DeleteKey;
}

bool VolmoAnimTimelinePanel::takesKey(const qvEvent& event)
{
    const int key = event.keyCode;
    if (event.control)
        return isArrow(key);
    return event.alt ? isArrow(key) || isDelete(key) || key == Home : key == Space;
}

void VolmoAnimTimelinePanel::pressKey(const qvEvent& event)
{
    const int key = event.keyCode;
    const bool isBack = key == Left || key == Up;
    if (!currentScene() || (key == Space && event.isRepeat()))
        return;
    if (event.control)
        step(isBack ? -1 : 1, event.shift);
    else if (key == Space)
        m_spacePressed = GetTickCount();
    else if (key == Home)
        goToStart(event.shift);
    else if (isArrow(key))
        selectNeighbour(isBack, event.shift);
    else if (!isHidden()) {
        tracks().deleteSelectedSegments();
        tracks().recomputeTracks(nullptr);
    }
}

void VolmoAnimTimelinePanel::releaseKey(const qvEvent& event, DWORD longestTap)
{
    if (event.keyCode != Space)
        return;
    const auto pressed = std::exchange(m_spacePressed, std::nullopt);
    if (pressed && GetTickCount() - *pressed < longestTap)
        play(playbackMode() == PlayingAll ? PlayingAll : PlayingWorkRange);
}

// Never past the ends of the range, and never the other way when the marker lies outside of it
void VolmoAnimTimelinePanel::step(int direction, bool far)
{
    const AnimGlobals& time = *currentScene()->animGlobals();
    const int now = int(time.currFrame()), frame = now + direction * (far ? 10 : 1);
    setCurrentFrame(direction < 0 ? std::min(std::max(frame, time.frameStart()), now)
                                  : std::max(std::min(frame, time.frameEnd()), now));
}

void VolmoAnimTimelinePanel::goToStart(bool ofWorkRange)
{
    const AnimGlobals& time = *currentScene()->animGlobals();
    setCurrentFrame(ofWorkRange ? time.workFrameStart() : time.frameStart());
}

void VolmoAnimTimelinePanel::selectNeighbour(bool before, bool extend)
{
    int row;
    if (!tracks().firstSelectedSegmentControl(&row, nullptr))
        return;
    if (before)
        tracks().selectPreviousSegment(tracks().trackControlAt(row), extend);
    else
        tracks().selectNextSegment(tracks().trackControlAt(row), extend);
}

// Here Home needs no Alt. Keys that would delete or move objects do nothing: the user is looking at the timeline.
bool VolmoAnimTimelinePanel::onKeyDown(qvEvent& event)
{
    if (event.alt)
        return TablePanel::onKeyDown(event);
    if (takesKey(event))
        pressKey(event);
    else if (event.keyCode == Home && currentScene())
        goToStart(event.shift);
    else if (!isArrow(event.keyCode) && !isDelete(event.keyCode))
        return TablePanel::onKeyDown(event);
    return false;
}

bool VolmoAnimTimelinePanel::onKeyUp(qvEvent& event)
{
    constexpr DWORD longestTap = 250;
    releaseKey(event, longestTap);
    return false;
}
