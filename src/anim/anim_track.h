// An animation track: objects that are animated together, and its poses and transitions in the order of time.
//
// For each object the track keeps its home, the placement that it has without any animation. Poses only store what
// leads away from it; so a track without segments still knows where its objects belong.
#pragma once

#include "anim/anim_segment.h"

#include <memory>
#include <vector>

class AnimPose;

class AnimTrack : public SceneMember
{
public:
    enum Type { ObjectTrack, CameraTrack, LightTrack };

    AnimTrack(SceneX* scene, const char* name, int type = ObjectTrack);
    AnimTrack(SceneX* scene, const char* name, AnimTrack& source);
    AnimTrack(SceneX* scene, AnimTrack& source, CopyMode copyMode); // the same for every mode
    ~AnimTrack() override;                                          // deletes the scene groups that it made
    void assign(AnimTrack& other);                                  // everything but the name
    // Segments, groups and objects. References name the members of this track's scene.
    void copyFrom(AnimTrack& other);
    // After a copy: what names an old object names the new one at the same position, or goes when there is none.
    void remapObjects(const AnimTrack* source, const Array<SceneMember*>& oldObjects,
                      const Array<SceneMember*>& newObjects);

    int trackType;
    int vis = 0;  // 0 on, 1 off
    int solo = 1; // 0 on, 1 off, 2 ghost
    int lock = 1; // 0 locked, 1 unlocked
    bool selected = false;

    // Objects. Those that join take their present placement as their home; those that stay keep theirs.
    void associatedObjects(Array<SceneMember*>& out) const; // the living ones
    void setAssociatedObjects(const Array<SceneMember*>& objects);
    void insertAssociatedObjects(const Array<SceneMember*>& objects, const SceneMember* anchor, bool after);
    int associatedCount() const { return m_homes.count(); } // the missing ones count, too
    SceneMember* associatedObject(int i) const;             // null: missing, or out of range
    void removeAssociatedObject(int i);
    bool containsObject(const SceneMember* object) const; // among them
    void removeObject(const NamedRef& object);            // everywhere: from the segments, too
    // In a damaged scene: one entry of each object stays, and none of a group or of what is missing.
    struct Damage {
        bool hasEmptySlot = false;
        const SceneMember* doubled = nullptr;
    };
    Damage mendObjects();
    void cameraObjects(Array<SceneMember*>& out) const;
    void setCameraList(const Array<SceneMember*>& cameras);

    // Segments, by their start. After changing one, or the list, set `modified` on it and call markModified(-1).
    Array<std::unique_ptr<AnimTrackSegment>> segments;
    int segmentCount() const { return segments.count(); }
    AnimTrackSegment* segment(int i) const;                                  // null out of range
    AnimTrackSegment* segmentAtFrame(int frame, int* index = nullptr) const; // null and -1: none
    // The one that holds the frame, else the nearest one before it (backward) or after it.
    AnimTrackSegment* findSegment(int frame, bool backward, int* index = nullptr,
                                  const AnimTrackSegment* excluded = nullptr) const;
    // Cut to end before the next segment. Its index, or -1 for a pose whose first frame is taken.
    int insertSegment(const Array<SceneMember*>& objects, const Array<SceneMember*>& cameras, int kind, int first,
                      int last);
    void deleteSegment(int i);
    void markModified(int i);         // it and the transitions beside it; -1: all marked
    void propagateSegments(int from); // hands inherited elements and groups on, from pose to pose and to transitions
    void settleCopy(int i);   // it took over elements and groups: those that are as in the segment before follow that
    void tidyGroups();        // drops groups without objects, and what is unused
    bool isOldFormat() const; // that of version 3 and before
    bool hasPoseTweaks() const;
    Array<NamedRef> groupMembers(const NamedRef& sceneGroup) const; // in the first segment that has it
    AnimPose* poseAt(double frame) const;                           // that holds it, else before it, else after it
    AnimPose* poseBeside(const AnimTrackSegment* segment, int step) const; // the next one before (-1) or after (1)

    // Evaluation. Before the first segment all is as at its beginning; the last pose holds for ever.
    void evaluateAt(double frame, bool visibilityOnly = false);
    bool placementAt(double frame, const SceneMember* object, Placement& out); // false: it isn't placed by the track
    bool cameraAt(double frame, CameraState& out);
    // Where an object is without what the settings of the present pose do.
    bool restPlacement(const SceneMember* object, Placement& out);
    void setRestPlacement(const SceneMember* object, Placement placement); // other poses stay as they are

    // For its segments
    struct Home {
        NamedRef object;
        Placement placement;
        NamedRef parent;                    // the node that held the object at the last use,
        std::optional<Matrix4> parentWorld; // and its world matrix then; none before the first
    };
    Home* home(const NamedRef& object, int guess = 0); // null: not on the track
    // The home, then for each pose where it begins and where it puts the object
    std::vector<Placement> placements(const Home& home) const;
    void setPlacements(Home& home, const std::vector<Placement>& placements);
    void updateHomes(); // follows new pivots and parents of the objects
    void setStart(AnimElement& element, const Placement& placement);
    void storeTransform(const SceneMember* object, const Transform& transform, bool home);
    DAGNode* parentOf(const DAGNode& node) const; // groups made by tracks don't count
    void rememberGroup(const NamedRef& sceneGroup);
    void separateGroups(); // takes new names for groups that another track has
    void makeSceneGroup(const NamedRef& name, DAGNode& parent);

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "AnimTrack"; }

private:
    AnimTrackSegment* shownSegment(double& frame) const; // null: none; and the frame to ask it for
    const AnimTrackSegment* inheritedBy(int i) const;    // that the ith one takes elements and groups from; null: none
    std::unique_ptr<AnimTrackSegment> makeSegment(int kind);
    template <class Change>
    void changeHome(Home& home, Change change);
    void updateHome(Home& home, DAGNode& node, const Vec3& pivot);
    Home* updatedHome(const SceneMember* object); // null: not on the track
    Home newHome(const SceneMember& object);
    void markAll();
    void dropUnusedGroups();
    void renameGroup(NamedRef oldName, const NamedRef& newName);

    Array<Home> m_homes;
    Array<NamedRef> m_cameras;
    Array<NamedRef> m_sceneGroups; // those that it made, until nothing names them
};
