// The text of tracks and their segments. Preset files hold the same lines, of objects that the reading scene may lack.
#include "anim/anim_pose.h"
#include "anim/anim_track.h"
#include "anim/anim_transition.h"
#include "scene/keywords.h"
#include "scene/scene.h"

#include <algorithm>
#include <cstring>

// ---- Short forms

static NamedRef readReference(CommandIO& io, const SceneMember& member)
{
    char name[256] = "unnamed";
    readMemberName(io, name);
    return member.scene()->reference(name);
}

static int printName(CommandIO& io, const char* keyword, const NamedRef& reference)
{
    return io.print("%s \"%s\"\n", keyword, Escaped(reference.name()).text);
}

// Reads them all or answers -1.
static int readAll(CommandIO& io, std::initializer_list<Vec3*> out)
{
    for (Vec3* v : out)
        if (io.readVec3(*v))
            return -1;
    return 0;
}

// ---- Segments

static constexpr int frameLimit = 10000000;

template <AnimDelta AnimElement::*Delta>
static int readDelta(CommandIO& io, CommandEnabler& object)
{
    Array<AnimElement>& elements = static_cast<AnimTrackSegment&>(object).elements;
    AnimDelta delta;
    if (!readAll(io, {&delta.move, &delta.turn, &delta.size}) && elements.count())
        elements.fromEnd(0)->*Delta = delta;
    return 0;
}

static int readCameraState(CommandIO& io, CommandEnabler& object)
{
    Array<AnimElement>& elements = static_cast<AnimTrackSegment&>(object).elements;
    CameraState s;
    const bool failed = io.readInt(s.mode) || io.readInt(s.projection) || io.readToken(s.lensType, sizeof s.lensType) ||
                        io.readDouble(s.aperture) || io.readDouble(s.orthoWidth) || readAll(io, {&s.eye, &s.target}) ||
                        io.readDouble(s.distance) || io.readDouble(s.tumbleLeftRight) ||
                        io.readDouble(s.tumbleUpDown) || io.readDouble(s.roll);
    if (!failed && elements.count())
        elements.fromEnd(0)->camera = s;
    return 0;
}

static void printElement(CommandIO& io, const AnimElement& element)
{
    io.print("element \"%s\" %d %d %d\n", Escaped(element.target.name()).text, element.animated, element.inherited,
             element.reverseArch);
    const AnimDelta &offset = element.startOffset, &tweak = element.tweak;
    if (!offset.isIdentity())
        io.printNumbers("startOffset", offset.move, offset.turn, offset.size);
    if (!tweak.isIdentity())
        io.printNumbers("tweak", tweak.move, tweak.turn, tweak.size);
    if (const auto& s = element.camera)
        io.print("cameraState %d %d \"%s\" %s\n", s->mode, s->projection, Escaped(s->lensType).text,
                 exactNumbers(s->aperture, s->orthoWidth, s->eye, s->target, s->distance, s->tumbleLeftRight,
                              s->tumbleUpDown, s->roll)
                     .c_str());
}

int AnimTrackSegment::write(CommandIO& io)
{
    const AnimTransition* transition = dynamic_cast<AnimTransition*>(this);
    io.print("animVersion \"%d.%d\"\n", versionMajor, versionMinor);
    io.print("frameStart %d\n", frameStart);
    io.print("length %d\n", length);
    io.print("description \"%s\"\n", Escaped(description).text);
    io.print("selected %d\n", selected);
    int result = io.print("current %d\n", current);
    if (transition)
        io.print("doAutoSmooth %d\n", transition->doAutoSmooth);
    for (CommandEnabler* record : records())
        result |= record->writeBlock(io);
    for (const AnimElement& element : elements)
        printElement(io, element);
    for (const AnimGroup& group : groups) {
        io.print("group \"%s\" %d\n", Escaped(group.group.name()).text, group.hard);
        for (const NamedRef& member : group.members)
            printName(io, "member", member);
    }
    if (transition)
        for (const NamedRef& target : transition->launchOrder)
            result |= printName(io, "launch", target);
    return result;
}

void AnimTrackSegment::addSegmentKeywords(Registry& table)
{
    addCommands(table, {
                           {"animVersion",
                            [](CommandIO& io, CommandEnabler& object) {
                                AnimTrackSegment& segment = static_cast<AnimTrackSegment&>(object);
                                return readValue<double>(io, [&](double version) {
                                    version = std::clamp(version, 0.0, 99.0);
                                    segment.versionMajor = int(version);
                                    segment.versionMinor = int(version * 10 + 0.5) % 10;
                                });
                            }},
                           {"frameStart",
                            [](CommandIO& io, CommandEnabler& object) {
                                return readValue<int>(io, [&](int frame) {
                                    static_cast<AnimTrackSegment&>(object).frameStart =
                                        std::clamp(frame, -frameLimit, frameLimit);
                                });
                            }},
                           {"length",
                            [](CommandIO& io, CommandEnabler& object) {
                                AnimTrackSegment& segment = static_cast<AnimTrackSegment&>(object);
                                return readValue<int>(io, [&](int length) {
                                    segment.length =
                                        std::clamp(length, segment.segmentKind() == PoseSegment ? 1 : 0, frameLimit);
                                });
                            }},
                           {"description", setting<&AnimTrackSegment::setDescription>},
                           {"selected", setting<&AnimTrackSegment::selected>},
                           {"current", setting<&AnimTrackSegment::current>},
                           {"begin",
                            [](CommandIO& io, CommandEnabler& object) {
                                char name[256];
                                if (!io.readToken(name, sizeof name))
                                    for (CommandEnabler* record : static_cast<AnimTrackSegment&>(object).records())
                                        if (!std::strcmp(name, record->className())) {
                                            io.pushBlock(record);
                                            return 0;
                                        }
                                return -1;
                            }},
                           {"element",
                            [](CommandIO& io, CommandEnabler& object) {
                                AnimTrackSegment& segment = static_cast<AnimTrackSegment&>(object);
                                AnimElement& element = segment.elements[segment.elements.addOne()];
                                element.target = readReference(io, segment.track);
                                for (bool* flag : {&element.animated, &element.inherited, &element.reverseArch})
                                    readValue<bool>(io, [&](bool on) { *flag = on; });
                                return 0;
                            }},
                           {"startOffset", readDelta<&AnimElement::startOffset>},
                           {"tweak", readDelta<&AnimElement::tweak>},
                           {"cameraState", readCameraState},
                           {"group",
                            [](CommandIO& io, CommandEnabler& object) {
                                AnimTrackSegment& segment = static_cast<AnimTrackSegment&>(object);
                                AnimGroup& group = segment.groups[segment.groups.addOne()];
                                group.group = readReference(io, segment.track);
                                segment.track.rememberGroup(group.group);
                                return readValue<bool>(io, [&](bool hard) { group.hard = hard; });
                            }},
                           {"member",
                            [](CommandIO& io, CommandEnabler& object) {
                                AnimTrackSegment& segment = static_cast<AnimTrackSegment&>(object);
                                const NamedRef target = readReference(io, segment.track);
                                if (segment.groups.count() && !segment.groupOf(target))
                                    segment.groups.fromEnd(0)->members.append(target);
                                return 0;
                            }},
                           {"end", endBlock},
                       });
}

Array<CommandEnabler*> AnimPose::records()
{
    Array<CommandEnabler*> out;
    for (CommandEnabler* record : std::initializer_list<CommandEnabler*>{&settings, &action, &vis})
        out.append(record);
    return out;
}

Array<CommandEnabler*> AnimTransition::records()
{
    Array<CommandEnabler*> out;
    for (CommandEnabler* record : std::initializer_list<CommandEnabler*>{&smoothing, &sequence, &path, &action, &vis})
        out.append(record);
    return out;
}

Registry& AnimPose::keywordTable()
{
    static Registry& table = newKeywordTable(addSegmentKeywords, {});
    return table;
}

Registry& AnimTransition::keywordTable()
{
    static Registry& table =
        newKeywordTable(addSegmentKeywords, {
                                                {"doAutoSmooth", setting<&AnimTransition::doAutoSmooth>},
                                                {"launch",
                                                 [](CommandIO& io, CommandEnabler& object) {
                                                     AnimTransition& transition = static_cast<AnimTransition&>(object);
                                                     transition.launchOrder.append(readReference(io, transition.track));
                                                     return 0;
                                                 }},
                                            });
    return table;
}

// ---- Tracks

static const char* const switchWords[] = {"on", "off"};
static const char* const soloWords[] = {"on", "off", "ghost"};

int AnimTrack::write(CommandIO& io)
{
    updateHomes(); // the reader takes them as relative to the parents that the objects have now
    SceneMember::write(io);
    io.print("trackType %d\n", trackType);
    io.print("vis %s\n", switchWords[vis != 0]);
    io.print("solo %s\n", soloWords[std::clamp(solo, 0, 2)]);
    io.print("lock %s\n", switchWords[lock != 0]);
    int result = io.print("selected %d\n", selected);
    for (const Home& home : m_homes) {
        printName(io, "object", home.object);
        const Placement& p = home.placement;
        result |= io.printNumbers("home", p.origin, p.translation, p.rotation, p.scale);
    }
    for (const NamedRef& camera : m_cameras)
        result |= printName(io, "camera", camera);
    for (const auto& segment : segments)
        result |= segment->writeBlock(io);
    return result;
}

Registry& AnimTrack::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"name", readName},
        {"trackType", setting<&AnimTrack::trackType>},
        {"vis",
         [](CommandIO& io, CommandEnabler& track) {
             static_cast<AnimTrack&>(track).vis = readWord(io, switchWords) == 1;
             return 0;
         }},
        {"solo",
         [](CommandIO& io, CommandEnabler& track) {
             const int word = readWord(io, soloWords);
             static_cast<AnimTrack&>(track).solo = word < 0 ? 1 : word;
             return 0;
         }},
        {"lock",
         [](CommandIO& io, CommandEnabler& track) {
             static_cast<AnimTrack&>(track).lock = readWord(io, switchWords) != 0;
             return 0;
         }},
        {"selected", setting<&AnimTrack::selected>},
        {"object",
         [](CommandIO& io, CommandEnabler& object) {
             AnimTrack& track = static_cast<AnimTrack&>(object);
             Home home{readReference(io, track), {}, {}, {}};
             if (DAGNode* node = memberAs<DAGNode>(home.object))
                 home.placement = Placement(node->transform());
             track.m_homes.append(home);
             return 0;
         }},
        {"home",
         [](CommandIO& io, CommandEnabler& object) {
             Array<Home>& homes = static_cast<AnimTrack&>(object).m_homes;
             Placement p;
             if (!readAll(io, {&p.origin, &p.translation, &p.rotation, &p.scale}) && homes.count())
                 homes.fromEnd(0)->placement = p;
             return 0;
         }},
        {"camera",
         [](CommandIO& io, CommandEnabler& object) {
             AnimTrack& track = static_cast<AnimTrack&>(object);
             track.m_cameras.append(readReference(io, track));
             return 0;
         }},
        {"begin",
         [](CommandIO& io, CommandEnabler& object) {
             AnimTrack& track = static_cast<AnimTrack&>(object);
             char name[256];
             if (io.readToken(name, sizeof name))
                 return -1;
             const int kind = !std::strcmp(name, "AnimPose") ? PoseSegment : TransitionSegment;
             std::unique_ptr<AnimTrackSegment> segment = track.makeSegment(kind);
             if (std::strcmp(name, segment->className()))
                 return -1;
             segment->versionMajor = 3; // until a line tells another one
             io.pushBlock(segment.get());
             track.segments.append(std::move(segment));
             return 0;
         }},
        {"end",
         [](CommandIO& io, CommandEnabler& track) {
             static_cast<AnimTrack&>(track).segments.sort([](const auto& a, const auto& b) {
                 return a->frameStart != b->frameStart ? a->frameStart - b->frameStart
                                                       : a->lastFrame() - b->lastFrame();
             });
             return endBlock(io, track);
         }},
    });
    return table;
}
