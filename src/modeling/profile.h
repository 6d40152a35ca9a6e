// What an object extrudes, and what shapes a bevel: an outline as a member of its scene.
//
// Whoever needs polygons links an input to the profile's port Profile::FlattenedOutline and gives it FlattenSettings.
// The port keeps the results of several settings, so that objects of different smoothness can share a profile.
#pragma once

#include "core/shape_table.h"
#include "modeling/outline.h"
#include "modeling/record_settings.h"
#include "scene/member.h"

#include <memory>

struct FlattenOptions {
    double tolerance = 1.5;
    double creaseAngle = 30; // degrees
    double usualSize = 0;    // in smaller outlines the tolerance shrinks in proportion; 0: it never does

    bool operator==(const FlattenOptions&) const = default;
};
using FlattenSettings = RecordSettings<FlattenOptions>;

class Profile : public SceneMember
{
public:
    static constexpr const char* FlattenedOutline = "FlattenedProfile"; // the port's data is a Shape2DB

    int paintKind = 2; // of a drawn path: 2 filled and stroked, 1 filled, 0 not filled. Not saved

    // The curves; null when there are none. Whoever changes them calls touch().
    virtual InputProfile2* inputOutline() = 0;
    virtual void touch() = 0; // all that was made from the outline is computed again
    void finishOutline();     // the same for curves that were put together: sets up their handles first

    // Polygons with their lengths; null without an outline. contourPolygon finds the one of a contour. The stamp
    // changes with the result.
    Shape2DB* flattenAdaptive(double tolerance, double creaseAngle, int* stamp = nullptr);
    Box2 bounds(); // empty without an outline

    virtual Profile* copyTo(SceneX* scene, CopyMode copyMode) = 0; // a new member of the same class
    virtual bool copyFrom(Profile& other) = 0;                     // its content; false when it is of another class

protected:
    Profile(SceneX* scene, const char* name) : SceneMember(scene, ProfileMember, name) {}
};

// For the copy of a member that refers to a profile: what the copy shall refer to in its scene. That is the profile of
// the same name or, when there is none or `duplicate` is set, a new copy. With CopyOver the profile that is there takes
// the other one's content first; with CopyShared the copy shares the reference. No profile: `unresolved`.
NamedRef profileForCopy(SceneX* scene, const NamedRef& source, CopyMode copyMode, bool duplicate,
                        const NamedRef& unresolved);
