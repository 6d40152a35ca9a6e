#include "anim/anim_transition.h"

#include "anim/anim_globals.h"
#include "anim/anim_pose.h"
#include "anim/anim_track.h"
#include "anim/path_action.h"
#include "anim/seeds.h"
#include "render/render_host.h"
#include "scene/scene.h"

#include <algorithm>
#include <cmath>
#include <numeric>

// ---- Settings

void AnimTransition::setSequenceParams(const AnimSequenceParams& other)
{
    sequence = other;
    modified = true;
}

void AnimTransition::setPath(const AnimPath& other)
{
    path = other;
    modified = true;
}

void AnimTransition::setPathAction(const AnimPathAction& other)
{
    action.copyFrom(other);
    modified = true;
}

void AnimTransition::setVis(const AnimVis& other)
{
    vis = other;
    modified = true;
}

void AnimTransition::resetSettings()
{
    takeSettings(AnimTransition(track));
    for (AnimElement& element : elements)
        element.reverseArch = false;
}

void AnimTransition::takeSettings(const AnimTrackSegment& other)
{
    if (other.segmentKind() != TransitionSegment)
        return;
    const AnimTransition& transition = static_cast<const AnimTransition&>(other);
    doAutoSmooth = transition.doAutoSmooth;
    smoothing = transition.smoothing;
    sequence = transition.sequence;
    path = transition.path;
    action = transition.action;
    vis = transition.vis;
    launchOrder.clear(); // objects of another track have no place in it
    for (const NamedRef& target : transition.launchOrder)
        if (const NamedRef own = track.scene()->reference(target.name()); elementIndex(own) >= 0)
            launchOrder.append(own);
    modified = true;
}

void AnimTransition::clearLaunchOrder()
{
    launchOrder.clear();
    modified = true;
}

void AnimTransition::reverseLaunchOrder()
{
    std::reverse(launchOrder.begin(), launchOrder.end());
    modified = true;
}

bool AnimTransition::toggleArchDirection(const Array<SceneMember*>& objects)
{
    const Array<NamedRef> targets = expand(objects);
    for (const NamedRef& target : targets) {
        bool& reverse = elements[elementIndex(target)].reverseArch;
        reverse = !reverse;
        modified = true;
    }
    return targets.count();
}

// ---- What is kept until something changes

void AnimTransition::findPoses()
{
    m_poses[From] = track.poseBeside(this, -1);
    m_poses[To] = track.poseBeside(this, 1);
    m_poses[Before] = doAutoSmooth && m_poses[From] ? track.poseBeside(m_poses[From], -1) : nullptr;
    m_poses[After] = doAutoSmooth && m_poses[To] ? track.poseBeside(m_poses[To], 1) : nullptr;
}

int AnimTransition::frameOf(End end) const
{
    return end <= From ? m_poses[end]->lastFrame() : m_poses[end]->frameStart;
}

Array<AnimState> AnimTransition::statesAt(End end) const
{
    Array<AnimState> out;
    out.setCount(elements.count());
    if (AnimPose* pose = m_poses[end]) {
        const Array<AnimState> states = pose->states(frameOf(end));
        for (int i = 0; i < elements.count(); i++)
            if (const int j = pose->elementIndex(elements[i].target, i); j >= 0)
                out[i] = states[j];
    }
    return out;
}

void AnimTransition::update()
{
    findPoses();
    std::array<double, 3 * EndCount + 1> key{track.scene()->animGlobals()->framesPerSecond()};
    for (int end = 0; end < EndCount; end++)
        if (AnimPose* pose = m_poses[end]) {
            key[3 * end + 1] = pose->stamp();
            key[3 * end + 2] = pose->frameStart;
            key[3 * end + 3] = pose->length;
        }
    if (!modified && key == m_key && m_ends[From].count() == elements.count())
        return;
    modified = false;
    m_key = key;

    // Who is missing at one end stands as at the other one, or at home.
    for (const End end : {Before, From, To, After})
        m_ends[end] = statesAt(end);
    const Array<AnimState> home = homeStates();
    const auto fill = [&](End end, const Array<AnimState>& other) {
        for (int i = 0; i < elements.count(); i++)
            if (!m_ends[end][i].placed)
                m_ends[end][i] = other[i];
    };
    fill(From, m_ends[To]);
    fill(From, home);
    fill(To, m_ends[From]);
    fill(Before, m_ends[From]);
    fill(After, m_ends[To]);
    if (sequence.minimizeRotations && action.actionType == AnimPathAction::NoAction)
        for (int i = 0; i < elements.count(); i++) {
            Placement& to = m_ends[To][i].placement;
            to.rotation = nearestEuler(to.transform().rotationMatrix(), m_ends[From][i].placement.rotation);
        }

    m_units = units(m_ends[From], false);
    m_slotUnits = units(m_ends[From], true);
    m_firstOfUnit.clear();
    for (int i = 0; i < elements.count(); i++)
        if (m_units.unitOf[i] == m_firstOfUnit.count())
            m_firstOfUnit.append(i);
    for (int end = 0; end < EndCount; end++)
        m_unitPlaces[end] = m_units.places(m_ends[end]);
    m_turnsAsOne.clear();
    for (int i = 0; i < m_units.count; i++)
        m_turnsAsOne.append(turnsAsOne(i));
    path.renewStyleSeeds(false, false, m_units.count);
    computeSlots();
}

// ---- The cascade

void AnimTransition::fillLaunchOrder()
{
    launchOrder = expand(track.scene()->selection());
    if (sequence.launchType == AnimSequenceParams::ReverseSelection)
        reverseLaunchOrder();
    for (const AnimElement& element : elements)
        if (launchOrder.indexOf(element.target) < 0)
            launchOrder.append(element.target);
}

// The slots in the order in which they start
Array<int> AnimTransition::launchSequence()
{
    const int n = m_slotUnits.count;
    const Array<Vec3> places = m_slotUnits.places(m_ends[From]);
    Array<double> rank;
    rank.setCount(n);
    const auto rankBy = [&](auto value) {
        for (int i = 0; i < n; i++)
            rank[i] = value(i);
    };
    switch (sequence.launchType) {
    case AnimSequenceParams::ReverseBirth:
        rankBy([](int i) { return -i; });
        break;
    case AnimSequenceParams::Random:
        if (sequence.launchSeed == 0 || sequence.launchSeed == 1)
            sequence.launchSeed = freshSeed();
        rankBy([&](int i) { return unitRandom(sequence.launchSeed, i); });
        break;
    case AnimSequenceParams::Selection:
    case AnimSequenceParams::ReverseSelection:
        if (!launchOrder.count())
            fillLaunchOrder();
        rankBy([&](int) { return launchOrder.count(); });
        for (int k = launchOrder.count() - 1; k >= 0; k--) // of a group the first one counts
            if (const int i = elementIndex(launchOrder[k], k); i >= 0 && m_slotUnits.unitOf[i] >= 0)
                rank[m_slotUnits.unitOf[i]] = k;
        break;
    case AnimSequenceParams::TopToBottom:
        rankBy([&](int i) { return -places[i].y; });
        break;
    case AnimSequenceParams::BottomToTop:
        rankBy([&](int i) { return places[i].y; });
        break;
    case AnimSequenceParams::LeftToRight:
        rankBy([&](int i) { return places[i].x; });
        break;
    case AnimSequenceParams::RightToLeft:
        rankBy([&](int i) { return -places[i].x; });
        break;
    }
    Array<int> order;
    order.setCount(n);
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return rank[a] < rank[b]; });
    return order;
}

static double fraction(double percent)
{
    return std::clamp(percent / 100, 0.0, 1.0);
}

void AnimTransition::computeSlots()
{
    const Array<int> order = launchSequence();
    const int clump = std::max(sequence.clumps, 1), last = (order.count() - 1) / clump; // index of the last launch
    const double apart = 1 - fraction(sequence.overlap), duration = 1 / (1 + last * apart);
    m_slots.setCount(order.count());
    for (int k = 0; k < order.count(); k++) {
        const int launch = k / clump;
        const double place = last ? double(launch) / last : 0, start = launch * duration * apart;
        m_slots[order[k]] = {start + 0.9 * fraction(sequence.startGaps) * place * duration,
                             start + duration - 0.9 * fraction(sequence.endGaps) * (1 - place) * duration};
    }
}

// 0 on the last frame of the pose before, 1 on the first one of the pose after
double AnimTransition::timeShare(double frame) const
{
    return std::clamp((frame - frameStart + 1) / (length + 1), 0.0, 1.0);
}

// The share of the way at a share of the time: slow at both ends, even between.
static double ease(const AnimSequenceParams& sequence, double time)
{
    double start = fraction(sequence.startEase), end = fraction(sequence.endEase);
    const double amount = fraction(sequence.easeAmount), sum = std::max(start + end, 1.0);
    start /= sum, end /= sum;
    const double speed = 1 / (1 - amount * (start + end) / 2);
    const auto ramp = [&](double t, double length) {
        return speed * ((1 - amount) * t + amount * t * t / (2 * length));
    };
    if (time < start)
        return ramp(time, start);
    if (time > 1 - end)
        return 1 - ramp(1 - time, end);
    return speed * (time - amount * start / 2);
}

AnimTransition::Progress AnimTransition::progressOf(int slot, double frame) const
{
    const double share = timeShare(frame);
    if (slot < 0)
        return {share, share};
    const auto [start, end] = m_slots[slot];
    const double time = std::clamp((share - start) / (end - start), 0.0, 1.0);
    return {time, ease(sequence, time)};
}

// When the action of a slot has come that far
double AnimTransition::frameOfAction(int slot, double share) const
{
    double time = (action.startTime + share * (action.endTime - action.startTime)) / 100;
    if (slot >= 0)
        time = m_slots[slot].start + time * (m_slots[slot].end - m_slots[slot].start);
    return frameStart - 1 + time * (length + 1);
}

// ---- The way

// Straight from pose to pose, or on a curve through them whose slopes look at the poses beyond.
AnimTransition::Weights AnimTransition::weightsAt(double v) const
{
    if (!doAutoSmooth || !m_poses[From] || !m_poses[To])
        return {0, 1 - v, v, 0};
    const double frames = std::max(frameOf(To) - frameOf(From), 1);
    // A slope mixes the way itself and the way that begins, or ends, at the pose beyond.
    struct Slope {
        double own = 1, beyond = 0;
    } start, end;
    const auto smooth = [&](Slope& slope, double percent, int framesBeyond) {
        slope = {1 - percent / 100, percent / 100 * frames / (frames + std::max(framesBeyond, 1))};
    };
    if (m_poses[Before])
        smooth(start, smoothing.startSmooth, m_poses[From]->frameStart - frameOf(Before));
    if (m_poses[After])
        smooth(end, smoothing.endSmooth, frameOf(After) - m_poses[To]->lastFrame());
    const double v2 = v * v, v3 = v2 * v, startSlope = v3 - 2 * v2 + v, endSlope = v3 - v2, atEnd = 3 * v2 - 2 * v3;
    return {-startSlope * start.beyond, 1 - atEnd - startSlope * start.own - endSlope * (end.own + end.beyond),
            atEnd + startSlope * (start.own + start.beyond) + endSlope * end.own, endSlope * end.beyond};
}

// value(end) at each pose, mixed
template <class Value>
static auto mix(const std::array<double, 4>& weights, Value value)
{
    auto sum = value(0) * weights[0];
    for (int end = 1; end < 4; end++)
        sum += value(end) * weights[end];
    return sum;
}

// The place on the path at a share of the way: below 0 and above 1 while a unit overshoots. It passes each end once, by
// the chosen part of the way, and comes back softly.
double AnimTransition::placeOnPath(double v) const
{
    if (doAutoSmooth)
        return v;
    // x (1 - x / a)^2 has its top at 4 / 27 a.
    const double before = 6.75 * path.startOvershoot / 360, after = 6.75 * path.endOvershoot / 360;
    const double x = v * (1 + before + after) - before;
    const auto back = [](double beyond, double whole) {
        return beyond * std::pow(1 - beyond / std::max(whole, 1e-9), 2);
    };
    return x < 0 ? -back(-x, before) : x > 1 ? 1 + back(x - 1, after) : x;
}

// The arch: how far a unit is off the straight line. Beyond its ends the path goes on as it came.
Vec3 AnimTransition::archOffset(int i, double v) const
{
    if (v < 0 || v > 1)
        return -archOffset(i, v < 0 ? -v : 2 - v);
    const Vec3 line = m_unitPlaces[To][i] - m_unitPlaces[From][i];
    const double distance = ::length(line);
    if (doAutoSmooth || distance < 1e-6)
        return {};
    const Vec3 ahead = line * (1 / distance);

    // Direction 0 is up, whether the way leads to the right or to the left, towards the viewer or away.
    const double first = std::abs(ahead.z) > 1e-6 ? ahead.z : std::abs(ahead.x) > 1e-6 ? ahead.x : ahead.y;
    const Vec3 axis = first < 0 ? -ahead : ahead;
    const Vec3 up = std::abs(ahead.y) > 0.9999 ? Vec3(1, 0, 0) : unit(Vec3(0, 1, 0) - ahead * ahead.y);
    const double degrees = path.directionOf(i) + path.twist * v;
    const double side = elements[m_firstOfUnit[i]].reverseArch ? -1 : 1;
    const Vec3 direction = up * Matrix4().setAxisAngle(axis, degrees * M_PI / 180) * side;

    const double top = std::clamp(0.5 + path.bowCenter / 200, 0.05, 0.95);
    const bool rising = v <= top;
    const double height = std::sin(M_PI / 2 * (rising ? v / top : (1 - v) / (1 - top)));
    const double pinch = std::max(rising ? path.startPinch : path.endPinch, 0.f);
    return direction * (distance * path.amountOf(i) / 100 * std::pow(std::max(height, 0.0), 1 + pinch / 100));
}

Vec3 AnimTransition::unitPlace(int unit, double v) const
{
    v = std::clamp(v, 0.0, 1.0);
    return mix(weightsAt(v), [&](int end) { return m_unitPlaces[end][unit]; }) + archOffset(unit, v);
}

Array<AnimState> AnimTransition::computeStates(double frame)
{
    update();
    Array<Progress> progress; // of each unit
    Array<Vec3> offsets;
    ActionProgress actionProgress;
    actionProgress.comesBack = true;
    for (int i = 0; i < m_units.count; i++) {
        progress.append(progressOf(m_slotUnits.unitOf[m_firstOfUnit[i]], frame));
        const double place = placeOnPath(progress[i].way);
        offsets.append((m_unitPlaces[To][i] - m_unitPlaces[From][i]) * (place - progress[i].way) +
                       archOffset(i, place));
        actionProgress.shares.append(percentWindow(progress[i].time, action.startTime, action.endTime));
    }

    Array<AnimState> states = m_ends[From];
    const double straight = timeShare(frame);
    for (int e = 0; e < states.count(); e++) {
        const int i = m_units.unitOf[e];
        const double v = i < 0 ? straight : progress[i].way;
        const Placement &from = m_ends[From][e].placement, &to = m_ends[To][e].placement;
        Placement& p = states[e].placement;
        p.rotation += (to.rotation - from.rotation) * v;
        p.scale += (to.scale - from.scale) * v;
        p.translation += (to.translation - from.translation) * v;
        if (i < 0) {
            states[e].opacity = 1;
            continue;
        }
        if (doAutoSmooth)
            p.translation = mix(weightsAt(v), [&](int end) { return m_ends[end][e].placement.translation; });
        p.translation += offsets[i];
        states[e].opacity = vis.opacity(progress[i].time);
    }
    carryGroups(states, progress);
    act(action, actionProgress, m_units, states);
    faceAhead(states, progress, actionProgress.shares);
    return states;
}

// ---- Hard groups

static Matrix4 turnOf(const AnimState& state)
{
    return state.placement.transform().rotationMatrix();
}

static Matrix4 turnBack(const AnimState& state)
{
    Matrix4 out;
    transposeMatrix(out, turnOf(state));
    return out;
}

Vec3 AnimTransition::wayFromMiddle(End end, int element) const
{
    return m_ends[end][element].placement.place() - m_unitPlaces[end][m_units.unitOf[element]];
}

// Whether a unit has several members that turn about its middle from pose to pose, and not each in its place.
bool AnimTransition::turnsAsOne(int unit) const
{
    const int first = m_firstOfUnit[unit];
    const auto turn = [&](int e) { return m_ends[To][e].placement.rotation - m_ends[From][e].placement.rotation; };
    if (::length(turn(first)) < 1e-3)
        return false;
    const Matrix4 backFrom = turnBack(m_ends[From][first]), backTo = turnBack(m_ends[To][first]);
    // Whole rounds end alike, made in place or as one: the pose tells.
    const bool wholeRounds = rotationDistanceSquared(backFrom, backTo) < 1e-8;
    const AnimGroup* inPose = m_poses[From] ? m_poses[From]->groupOf(elements[first].target) : nullptr;
    if (wholeRounds && !(inPose && inPose->hard))
        return false;
    double shift = 0, shiftSeenByFirst = 0; // of members within the unit
    int members = 0;
    for (int e = first; e < elements.count(); e++) {
        if (m_units.unitOf[e] != unit)
            continue;
        members++;
        const Vec3 from = wayFromMiddle(From, e), to = wayFromMiddle(To, e);
        shift += ::length(to - from);
        shiftSeenByFirst += ::length(to * backTo - from * backFrom);
        if (rotationDistanceSquared(turnOf(m_ends[From][e]) * backFrom, turnOf(m_ends[To][e]) * backTo) > 1e-5 ||
            (wholeRounds && ::length(turn(e) - turn(first)) > 270)) // rounds of its own
            return false;
    }
    return members > 1 && shiftSeenByFirst < shift + 0.01 * members;
}

// On straight ways of their own the members would come apart.
void AnimTransition::carryGroups(Array<AnimState>& states, const Array<Progress>& progress) const
{
    const Array<Vec3> places = m_units.places(states);
    for (int i = 0; i < m_units.count; i++) {
        const int first = m_firstOfUnit[i];
        if (!m_turnsAsOne[i])
            continue;
        const Matrix4 turn = turnOf(states[first]), turnFrom = turnBack(m_ends[From][first]) * turn,
                      turnTo = turnBack(m_ends[To][first]) * turn;
        for (int e = first; e < states.count(); e++) {
            if (m_units.unitOf[e] != i)
                continue;
            const Vec3 from = wayFromMiddle(From, e) * turnFrom, to = wayFromMiddle(To, e) * turnTo;
            Placement& p = states[e].placement;
            p.moveTo(places[i] + from + (to - from) * progress[i].way);
            p.rotation = nearestEuler(turnOf(m_ends[From][e]) * turnFrom, p.rotation);
        }
    }
}

// ---- Facing a direction

// Where the camera is at a frame, in the world
static Vec3 placeAt(CameraX& camera, double frame)
{
    CameraState shown, then;
    camera.getState(shown, false);
    for (SceneMember* member : camera.scene()->members(AnimTrackMember))
        if (auto& track = static_cast<AnimTrack&>(*member); track.trackType == AnimTrack::CameraTrack)
            if (!renderHost().isCameraOffline() && track.cameraAt(frame, then))
                camera.setState(then, false);
    const Vec3 place = camera.worldMatrix().translation();
    camera.setState(shown, false);
    return place;
}

static Vec3 sideOf(int face)
{
    switch (face) {
    case AnimPathAction::Back:
        return {0, 0, -1};
    case AnimPathAction::Top:
        return {0, 1, 0};
    case AnimPathAction::Bottom:
        return {0, -1, 0};
    case AnimPathAction::Left:
        return {-1, 0, 0};
    case AnimPathAction::Right:
        return {1, 0, 0};
    default:
        return {0, 0, 1};
    }
}

// The short way from one direction to another, by a share of the angle. Opposite ones are turned about the given axis.
static Matrix4 turnBetween(const Vec3& from, const Vec3& to, const Vec3& axis, double share)
{
    const Vec3 normal = cross(from, to);
    const double angle = std::atan2(length(normal), dot(from, to));
    return Matrix4().setAxisAngle(length(normal) < 1e-9 ? axis : unit(normal), angle * share);
}

void AnimTransition::faceAhead(Array<AnimState>& states, const Array<Progress>& progress,
                               const Array<double>& shares) const
{
    const int type = action.actionType;
    const bool toCamera = type == AnimPathAction::FaceCamera, flat = type == AnimPathAction::Follow2D;
    if (!toCamera && !flat && type != AnimPathAction::Follow3D && type != AnimPathAction::Follow3DRollZ)
        return;
    CameraX* camera = track.scene()->cameraAt(0);
    if (toCamera && !camera)
        return;
    const int face = toCamera ? AnimPathAction::Front : action.faceValue;
    const bool frontOrBack = face == AnimPathAction::Front || face == AnimPathAction::Back;
    const bool topOrBottom = face == AnimPathAction::Top || face == AnimPathAction::Bottom;
    const Vec3 axis = frontOrBack || (!flat && !topOrBottom) ? Vec3(0, 1, 0) : Vec3(0, 0, 1);
    const Vec3 front = sideOf(face), aside = cross(axis, front);
    const auto headingOf = [&](const Vec3& way) {
        const double x = dot(way, aside), z = dot(way, front);
        const double heading = std::hypot(x, z) < 1e-3 ? 0 : std::atan2(x, z);
        return heading < 1e-3 - M_PI ? heading + 2 * M_PI : heading; // all turn round to the same side
    };
    const auto wayTo = [&](const Vec3& eye, int unit, const Vec3& from) {
        const int first = m_firstOfUnit[unit];
        const AnimTrack::Home* home = track.home(elements[first].target, first);
        Matrix4 toParent;
        invertMatrix(toParent, home && home->parentWorld ? *home->parentWorld : Matrix4());
        return eye * toParent - from;
    };

    const Array<Vec3> places = m_units.places(states);
    Array<Matrix4> turns;
    for (int i = 0; i < m_units.count; i++) {
        const int first = m_firstOfUnit[i];
        const double v = std::clamp(placeOnPath(progress[i].way), 0.001, 0.999);
        Vec3 ahead = unitPlace(i, v + 0.001) - unitPlace(i, v - 0.001),
             way = m_unitPlaces[To][i] - m_unitPlaces[From][i];
        if (toCamera)
            way = ahead = wayTo(camera->worldMatrix().translation(), i, places[i]);
        if (::length(ahead) < 1e-9 || ::length(way) < 1e-9) {
            turns.append({});
            continue;
        }
        const double begun = std::min({1.0, 10 * shares[i], 10 * (1 - shares[i])}); // it starts and ends smoothly
        const double strength = begun * (toCamera ? 1 : action.amount2 / 100);
        // First about the axis to where the whole way leads, then the short way to the present direction, which is
        // never more than a right angle off.
        way = unit(way);
        double heading = headingOf(way);
        if (toCamera && begun < 1) { // the same way round as where the camera is wholly faced: it may pass behind
            const int slot = m_slotUnits.unitOf[first];
            const double frame = frameOfAction(slot, shares[i] < 0.5 ? 0.1 : 0.9);
            const Vec3 place = unitPlace(i, placeOnPath(progressOf(slot, frame).way));
            const double faced = headingOf(unit(wayTo(placeAt(*camera, frame), i, place)));
            heading += 2 * M_PI * std::round((faced - heading) / (2 * M_PI));
        }
        Vec3 rest = unit(ahead) * Matrix4().setAxisAngle(axis, -heading);
        if (flat)
            rest = front * dot(unit(ahead), way) + aside * dot(rest, aside);
        Matrix4 turn = turnBetween(front, rest, axis, strength) * Matrix4().setAxisAngle(axis, heading * strength);
        if (toCamera) // whatever its own rotation is
            turn =
                turnBetween(front * states[first].placement.transform().rotationMatrix(), front, axis, strength) * turn;
        turns.append(turn);
    }
    for (int e = 0; e < states.count(); e++)
        if (const int i = m_units.unitOf[e]; i >= 0)
            states[e].placement.turnAbout(places[i], turns[i]);
}

// ---- Cameras

bool AnimTransition::cameraState(int element, double frame, CameraState& out)
{
    update();
    const CameraState* ends[EndCount] = {};
    for (int end = 0; end < EndCount; end++)
        if (AnimPose* pose = m_poses[end])
            if (const int i = pose->elementIndex(elements[element].target, element); i >= 0 && pose->elements[i].camera)
                ends[end] = &*pose->elements[i].camera;
    ends[From] = ends[From] ? ends[From] : ends[To];
    ends[To] = ends[To] ? ends[To] : ends[From];
    if (!ends[From])
        return false;
    ends[Before] = ends[Before] ? ends[Before] : ends[From];
    ends[After] = ends[After] ? ends[After] : ends[To];

    const Weights weights = weightsAt(progressOf(m_slotUnits.unitOf[element], frame).way);
    out = *ends[From];
    for (double CameraState::*number : {&CameraState::orthoWidth, &CameraState::distance, &CameraState::tumbleLeftRight,
                                        &CameraState::tumbleUpDown, &CameraState::roll})
        out.*number = mix(weights, [&](int end) { return ends[end]->*number; });
    for (Vec3 CameraState::*point : {&CameraState::eye, &CameraState::target})
        out.*point = mix(weights, [&](int end) { return ends[end]->*point; });
    return true;
}
