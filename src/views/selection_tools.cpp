#include "views/selection_tools.h"

#include "core/feedback.h"
#include "document/app.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "modeling/character_profile.h"
#include "render/scene_renderer.h"
#include "scene/object.h"
#include "scene/scene.h"
#include "timeline/track_manager.h"
#include "views/picking.h"

#include <algorithm>

// The object that a part belongs to: it is hidden, locked and selected as one.
static DAGNode& wholeOf(Object& part)
{
    return static_cast<DAGNode&>(*part.scene()->selectableAncestor(&part));
}

static bool isShown(DAGNode& whole)
{
    return whole.isEnabled() && tracks().isObjectShown(&whole);
}

static bool isUnlocked(DAGNode& whole)
{
    return tracks().objectSelectable(&whole);
}

static SceneMember* selectedInPlaceOf(DAGNode& whole)
{
    DAGNode* parent = whole.parent();
    return parent && parent->memberType() == GroupMember ? parent : &whole;
}

void selectInBand(Camera& camera, const Vec2& from, const Vec2& to, const SelectionKeys& keys)
{
    // The view shows more than the camera's frame when the output is narrower.
    const double shape = sceneRenderer().current.frameShape();
    const double wider = std::max(camera.getAspect() / shape, 1.0);
    const auto inFrame = [&](double share) { return 0.5 + (share - 0.5) * wider; };
    const double left = inFrame(std::min(from.x, to.x)), right = inFrame(std::max(from.x, to.x));
    const double low = inFrame(std::min(from.y, to.y)), high = inFrame(std::max(from.y, to.y));
    const Segment3 rays[] = {camera.worldRay(left, high), camera.worldRay(right, high), camera.worldRay(left, low),
                             camera.worldRay(right, low)};
    Vec3 corners[8];
    for (int i = 0; i < 4; i++) {
        corners[i] = rays[i].start;
        corners[i + 4] = rays[i].end;
    }

    SceneX& scene = *camera.scene();
    if (!keys.shift)
        scene.clearSelection();
    for (int i = 0; i < scene.objectCount(); i++) // by index: asked for its mesh, a flag may make parts
        if (DAGNode& whole = wholeOf(*scene.objectAt(i));
            isShown(whole) && isUnlocked(whole) && scene.objectAt(i)->inFrustum(corners, false))
            scene.addToSelection(selectedInPlaceOf(whole), false);
    if (keys.alt)
        getApp()->objectManager->selectWholeTextBlocks();
}

static void selectWithTrack(SceneMember* member)
{
    tracks().selectTrackRows(tracks().trackControlOf(member, nullptr), false);
    tracks().selectObjectsOfSelectedTracks(member);
    tracks().refreshTracks(nullptr);
    updatePanel(AnimationControlPanel);
}

static DAGNode* wholeAtPixel(Camera& camera, int width, int height, int x, int y)
{
    Object* object = pickAtPixel(&camera, width, height, x, height - 1 - y, false, false).object;
    return object ? &wholeOf(*object) : nullptr;
}

TextBlock* textAtPixel(Camera& camera, int width, int height, int x, int y)
{
    DAGNode* whole = wholeAtPixel(camera, width, height, x, y);
    const ProfileT* letter = whole && isUnlocked(*whole) ? characterProfile(whole) : nullptr;
    return letter ? letter->textBlock() : nullptr;
}

void selectAtPixel(Camera& camera, int width, int height, int x, int y, const SelectionKeys& keys)
{
    SceneX& scene = *camera.scene();
    if (DAGNode* whole = wholeAtPixel(camera, width, height, x, y)) {
        if (!isUnlocked(*whole))
            return beep();
        if (!isShown(*whole))
            return;
        SceneMember* member = selectedInPlaceOf(*whole);
        if (keys.shift)
            scene.toggleSelect(member);
        else
            scene.makePrimary(member);
        if (keys.control)
            selectWithTrack(whole);
        else if (keys.alt && !keys.control)
            getApp()->objectManager->selectWholeTextBlocks();
    } else if (!keys.shift) {
        scene.clearSelection();
    }
    tracks().selectSegmentsAtCurrentFrame();
}
