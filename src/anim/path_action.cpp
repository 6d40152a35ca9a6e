#include "anim/path_action.h"

#include "anim/seeds.h"

#include <cmath>

using Action = AnimPathAction;

void act(const AnimPathAction& action, const ActionProgress& progress, const AnimUnits& units, Array<AnimState>& states)
{
    const double amount = action.amount1, distance = action.amount2;
    const int nextSeed = int(unsigned(action.randomSeed) + 1);
    Array<Vec3> moves, turns; // of each unit; turns in degrees
    moves.setCount(units.count);
    turns.setCount(units.count);
    for (int i = 0; i < units.count; i++) {
        const double share = progress.shares[i], wave = std::sin(M_PI * share);
        const double reach = progress.comesBack ? wave : share;
        const auto sweep = [&](double angle) {
            const double whole = progress.comesBack ? 360 * std::trunc(angle / 360) : angle;
            return whole * share + (angle - whole) * wave;
        };
        const auto tumble = [&] {
            const auto angle = [&](int axis) { return sweep(amount * signedRandom(action.randomSeed, 3 * i + axis)); };
            return Vec3(angle(0), angle(1), angle(2));
        };
        const auto stray = [&](double share) {
            const auto way = [&](int axis) { return signedRandom(nextSeed, 3 * i + axis); };
            return Vec3(way(0), way(1), way(2)) * (distance * share);
        };
        const double title = amount * progress.seconds * share;
        switch (action.actionType) {
        case Action::PoseRollUp:
            moves[i] = {0, title, 0};
            break;
        case Action::PoseRollDown:
            moves[i] = {0, -title, 0};
            break;
        case Action::PoseCrawlRight:
            moves[i] = {title, 0, 0};
            break;
        case Action::PoseCrawlLeft:
            moves[i] = {-title, 0, 0};
            break;
        case Action::PosePitchX:
        case Action::PitchX:
            turns[i] = {sweep(amount), 0, 0};
            break;
        case Action::PoseSpinY:
        case Action::SpinY:
            turns[i] = {0, sweep(amount), 0};
            break;
        case Action::PoseRollZ:
        case Action::RollZ:
        case Action::Follow3DRollZ:
            turns[i] = {0, 0, sweep(amount)};
            break;
        case Action::PoseFreeTumble:
        case Action::FreeTumble:
            turns[i] = tumble();
            break;
        case Action::PoseOffset:
        case Action::Offset:
            moves[i] = Vec3(action.amount4, action.amount3, action.amount2) * reach;
            break;
        case Action::PoseFreeOffset:
        case Action::FreeOffset:
            moves[i] = stray(reach);
            break;
        case Action::PoseFreeOffsetTumble:
        case Action::FreeOffsetTumble:
            turns[i] = tumble();
            moves[i] = stray(reach);
            break;
        case Action::PoseFreeArches:
            turns[i] = tumble();
            moves[i] = stray(wave);
            break;
        default:
            return;
        }
    }

    const Array<Vec3> places = units.places(states);
    const Vec3 centre = mean(places);
    for (int e = 0; e < states.count(); e++)
        if (const int i = units.unitOf[e]; i >= 0) {
            Placement& p = states[e].placement;
            p.turnAbout(action.useCommonCenter ? centre : places[i], turns[i]);
            p.translation += moves[i];
        }
}
