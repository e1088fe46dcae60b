#include "starter_game/art/figures.h"

#include "starter_game/art/sprites.h"
#include "starter_game/sounds/sounds.h"

#include <algorithm>
#include <span>

namespace starter_game {

using namespace vask;

namespace {

// What a body does at one moment. Lengths are pixels, angles degrees. Hands are placed from the middle
// of the shoulders, feet from where they stand at rest.
struct pose {
    vector3 place;                       // of the whole body
    double fall = 0;                     // tipped over backwards
    vector3 hips;                        // from standing straight
    double lean = 0, turn = 0, tilt = 0; // of the chest: forward, to the left, to the right
    double nod = 0, look = 0;            // of the head: forward, to the left
    vector3 right_hand, left_hand;
    double raise = 0, swing = 0; // of what the hand holds: upward, to the left
    vector3 right_foot, left_foot;
    double splay = 0.25; // of the knees
    double held = 1;     // a bomb in the hand, an arrow on the string, a light on the staff
    double pull = 0;     // of the bow
};
constexpr int32_t pose_values = sizeof(pose) / sizeof(double);

pose mix(const pose &a, const pose &b, double t)
{
    pose result;
    const auto *from = reinterpret_cast<const double *>(&a), *to = reinterpret_cast<const double *>(&b);
    for (int32_t i = 0; i < pose_values; ++i)
        reinterpret_cast<double *>(&result)[i] = from[i] + (to[i] - from[i]) * t;
    return result;
}

struct build {
    double hips, thigh, shin, chest, shoulders, upper_arm, forearm, head, girth;
};
constexpr build man = {21, 10.5, 9.8, 12.5, 5.6, 7.6, 7.2, 4.9, 1};
constexpr build stout = {11.5, 6, 5.4, 11, 6.6, 6.4, 6, 5.6, 1.3};

enum side { right_side, left_side };

struct skeleton {
    placement ground, hips, chest, head, held; // held points forward along what the right hand holds
    vector3 shoulder[2], elbow[2], hand[2], hip[2], knee[2], foot[2];
};

// The joint between two bones, and the end as far as they reach.
vector3 bend(const vector3 &start, vector3 &end, double first, double second, const vector3 &toward)
{
    const double distance = std::clamp(length(end - start), 0.1 + std::abs(first - second), first + second - 0.01);
    const vector3 along = normalize(end - start);
    end = start + along * distance;
    const double reach = (first * first - second * second + distance * distance) / (2 * distance);
    const double height = std::sqrt(std::max(0.0, first * first - reach * reach));
    return start + along * reach + normalize(toward - along * dot(toward, along)) * height;
}

skeleton make_skeleton(const build &size, const pose &p)
{
    skeleton s;
    s.ground = placement{p.place}.turned(0, -p.fall, 0);
    const placement standing = s.ground.moved(p.hips + vector3{0, 0, size.hips});
    s.hips = standing.turned(p.turn * 0.3, p.lean * 0.3, p.tilt * 0.3);
    s.chest = standing.turned(p.turn, p.lean, p.tilt).moved({0, 0, size.chest});
    s.head = s.chest.moved({0.6, 0, size.head + 1.6}).turned(p.look - p.turn * 0.7, p.nod - p.lean * 0.7, -p.tilt * 0.5);
    for (const side i : {right_side, left_side}) {
        const double out = i == right_side ? -1 : 1;
        s.shoulder[i] = s.chest.point({0, out * size.shoulders, -0.8});
        s.hand[i] = s.chest.origin + s.ground.direction(i == right_side ? p.right_hand : p.left_hand);
        s.elbow[i] = bend(s.shoulder[i], s.hand[i], size.upper_arm, size.forearm, s.ground.direction({-0.8, out * 0.9, -1}));
        s.hip[i] = s.hips.point({0, out * 2.6 * size.girth, -0.5});
        s.foot[i] = s.ground.point((i == right_side ? p.right_foot : p.left_foot) + vector3{0, out * 3.2 * size.girth, 1.8});
        s.knee[i] = bend(s.hip[i], s.foot[i], size.thigh, size.shin, s.ground.direction({1, out * p.splay, 0}));
    }
    s.held = placement{s.hand[right_side], s.ground.forward, s.ground.left, s.ground.up}.turned(p.swing, -p.raise, 0);
    return s;
}

struct clothes {
    material legs, boots, chest, sleeves, hands, skirt;
    double skirt_length;
};

void add_leg(model &m, const skeleton &s, side i, const build &size, const clothes &worn)
{
    const double girth = size.girth;
    m.add_limb(s.hip[i], s.knee[i], 2.9 * girth, 2.3 * girth, worn.legs);
    m.add_limb(s.knee[i], s.foot[i], 2.3 * girth, 1.7 * girth, worn.boots);
    // Flat on the ground, but a lifted foot hangs from its leg.
    const double lifted = std::clamp((dot(s.foot[i] - s.ground.origin, s.ground.up) - 2.2) / 3, 0.0, 1.0);
    const vector3 up = normalize(mix(s.ground.up, normalize(s.knee[i] - s.foot[i]), lifted));
    const placement sole = {s.foot[i], normalize(s.ground.forward - up * dot(up, s.ground.forward)), s.ground.left, up};
    m.add_egg(sole.moved({1.5, 0, -0.3}), {3.3 * girth, 1.8 * girth, 1.6}, worn.boots);
}

void add_arm(model &m, const skeleton &s, side i, const build &size, const clothes &worn)
{
    m.add_limb(s.shoulder[i], s.elbow[i], 2.4 * size.girth, 2 * size.girth, worn.sleeves);
    m.add_limb(s.elbow[i], s.hand[i], 1.9 * size.girth, 1.5 * size.girth, worn.sleeves);
    m.add_ball(s.hand[i], 1.9 * size.girth, worn.hands);
}

void add_body(model &m, const skeleton &s, const build &size, const clothes &worn)
{
    const double girth = size.girth;
    for (const side i : {right_side, left_side}) {
        add_leg(m, s, i, size, worn);
        add_arm(m, s, i, size, worn);
    }
    const vector3 waist = mix(s.hips.origin, s.chest.origin, 0.25);
    m.add_egg({mix(s.hips.origin, s.chest.origin, 0.68), s.chest.forward, s.chest.left, s.chest.up},
        {4 * girth, size.shoulders, size.chest * 0.56}, worn.chest);
    m.add_limb(s.hips.origin, waist, 4.1 * girth, 4 * girth, worn.chest);

    // The skirt follows the knees.
    const vector3 knees = mix(s.knee[right_side], s.knee[left_side], 0.5);
    const vector3 hem = waist + normalize(mix(s.hips.origin - s.ground.up * 8, knees, 0.5) - waist) * worn.skirt_length;
    const double spread = 0.3 * length(s.knee[right_side] - s.knee[left_side]);
    const double fallen = 1 - s.ground.up.z; // then the cloth lies down
    m.add_cone(hem, waist, (4.4 * girth + spread) * (1 - 0.35 * fallen), 4.2 * girth, worn.skirt);
    m.add_cone(waist - s.hips.up * 0.9, waist + s.hips.up * 0.9, 4.6 * girth, 4.6 * girth, leather, -1);
    m.add_ball(waist + s.hips.forward * (4.4 * girth), 1.1, gold);
}

// Turned up a little, toward the player.
void add_face(model &m, const skeleton &s, const build &size, int complexion = 2)
{
    const double r = size.head;
    m.add_limb(s.chest.origin, s.head.origin, 2, 2, skin, complexion - 2);
    m.add_egg(s.head, {r * 0.96, r * 0.88, r}, hair);
    const placement face = s.head.moved({r * 0.32, 0, -r * 0.24});
    m.add_egg(face, {r * 0.94, r * 0.84, r * 0.86}, skin, complexion);
    m.add_ball(face.point({r * 0.97, 0, -0.06 * r}), 0.2 * r, skin, complexion + 2);
    for (const double out : {-0.4, 0.4}) {
        m.add_ball(face.point({r * 0.79, out * r * 0.95, 0.24 * r}), 0.17 * r, ink);
        m.add_limb(face.point({r * 0.82, out * r * 0.6, 0.46 * r}), face.point({r * 0.68, out * r * 1.3, 0.5 * r}), 0.1 * r,
            0.07 * r, hair);
    }
    m.add_limb(
        face.point({r * 0.83, -0.22 * r, -0.42 * r}), face.point({r * 0.83, 0.22 * r, -0.42 * r}), 0.06 * r, 0.06 * r, hair, 2);
}

void add_hood(model &m, const skeleton &s)
{
    m.add_egg(s.head.moved({-1.8, 0, 0.8}), {5.3, 5.5, 5.7}, primary_cloth);
    m.add_limb(s.head.point({2.4, -3.2, 3.4}), s.head.point({2.4, 3.2, 3.4}), 1.5, 1.5, primary_cloth, 1); // its rim
}

// Swordsman.

void add_sword(model &m, const placement &hand)
{
    m.add_cone(hand.point({-2, 0, 0}), hand.point({2.2, 0, 0}), 0.7, 0.7, leather);
    m.add_ball(hand.point({-2.6, 0, 0}), 1, gold);
    m.add_box(hand.moved({2.4, 0, 0}), {0.6, 0.7, 2.8}, gold);
    m.add_box(hand.moved({10.5, 0, 0}), {8, 0.45, 1.15}, steel, 2);
    m.add_cone(hand.point({18.3, 0, 0}), hand.point({20.6, 0, 0}), 1, 0.1, steel, 2);
}

void add_shield(model &m, const skeleton &s)
{
    const vector3 hand = s.hand[left_side], out = normalize(hand - s.elbow[left_side] * 0.35 - s.chest.origin * 0.65);
    const double fallen = 1 - s.ground.up.z; // then it lies flat
    const vector3 carried = normalize(out + s.ground.forward * 0.4 - s.ground.up * dot(out, s.ground.up) * 0.8);
    const vector3 facing = normalize(mix(carried, {0.1, 0.1, 1}, fallen * fallen));
    const vector3 across = normalize(cross(s.ground.up, facing));
    const placement at = {hand + facing * 1.6, facing, across, cross(facing, across)};
    m.add_egg(at, {1.3, 7.6, 7.6}, steel, -1);
    m.add_egg(at.moved({0.5, 0, 0}), {1.7, 6.3, 6.3}, primary_cloth, 1);
    m.add_egg(at.moved({1.2, 0, 0}), {1.5, 1.5, 5.8}, secondary_cloth, 1);
    m.add_ball(at.point({1.8, 0, 0}), 1.7, gold);
}

model make_swordsman(const pose &p)
{
    const skeleton s = make_skeleton(man, p);
    model m;
    add_body(m, s, man, {leather, hair, primary_cloth, steel, leather, primary_cloth, 10});
    for (const side i : {right_side, left_side})
        m.add_egg({s.shoulder[i] + s.chest.up * 0.7, s.chest.forward, s.chest.left, s.chest.up}, {3.1, 3, 2.4}, steel);
    add_face(m, s, man);
    m.add_egg(s.head.moved({-0.2, 0, 2.2}), {5.5, 5.2, 4.4}, steel);
    m.add_egg(s.head.moved({-2, 0, -0.6}), {4.2, 5, 4.4}, steel, -1); // down the neck
    m.add_cone(s.head.point({0, 0, 1.5}), s.head.point({0, 0, 2.7}), 5.8, 5.6, steel, -2);
    for (int i = 0; i < 6; ++i) // the crest runs from the brow to the neck
        m.add_ball(s.head.point({5.2 * cosine(50 + i * 24), 0, 1.6 + 5.6 * sine(50 + i * 24)}), 1.5, secondary_cloth, 1);
    add_sword(m, s.held);
    add_shield(m, s);
    m.key_point = s.held.point({12, 0, 0});
    return m;
}

// Bowman.

void add_bow(model &m, const skeleton &s, const pose &p)
{
    const placement grip = {s.hand[left_side], s.held.forward, s.held.left, s.held.up};
    constexpr double curve[][2] = {{0, 0}, {-0.4, 5}, {-2, 10}, {-4.8, 14}, {-5.6, 17}};
    const double drawn = 1 - 0.12 * p.pull;
    for (const double end : {-1.0, 1.0})
        for (int i = 0; i < 4; ++i)
            m.add_limb(grip.point({curve[i][0], 0, end * drawn * curve[i][1]}),
                grip.point({curve[i + 1][0] - p.pull * i * 0.6, 0, end * drawn * curve[i + 1][1]}), 1.15 - i * 0.1,
                1.05 - i * 0.1, wood, 2);
    const vector3 top = grip.point({-5.6 - p.pull * 1.8, 0, 17 * drawn}),
                  bottom = grip.point({-5.6 - p.pull * 1.8, 0, -17 * drawn});
    const vector3 nock = mix(mix(top, bottom, 0.5), s.hand[right_side], p.pull);
    for (const vector3 &tip : {top, bottom})
        m.add_cone(nock, tip, 0.42, 0.42, linen, 1);
    if (p.held > 0.5) {
        m.add_cone(nock, nock + grip.forward * 17, 0.5, 0.5, wood, 3);
        m.add_cone(nock + grip.forward * 17, nock + grip.forward * 19.5, 1, 0.1, steel, 2);
    }
}

model make_bowman(const pose &p)
{
    const skeleton s = make_skeleton(man, p);
    model m;
    add_body(m, s, man, {hair, leather, leather, linen, leather, leather, 9});
    add_face(m, s, man);
    add_hood(m, s);
    m.add_cone(s.head.point({-4, 0, 3.4}), s.head.point({-8.5, 0, 3}), 3, 0.6, primary_cloth);
    m.add_cone(s.chest.point({0, 0, -3.4}), s.chest.point({0, 0, 2}), 7, 3.6, primary_cloth); // and its shoulders
    const vector3 waist = mix(s.hips.origin, s.chest.origin, 0.1);
    m.add_egg({mix(waist, s.chest.origin, 0.45) - s.chest.forward * 4.6, s.chest.forward, s.chest.left, s.chest.up},
        {1.5, 5.8, 9.5}, primary_cloth, -1); // the cloak
    const placement quiver = s.chest.moved({-6.4, -1, -3}).turned(0, 0, 24);
    m.add_cone(quiver.point({0, 0, -8}), quiver.point({0, 0, 4}), 2.1, 1.9, leather, 2);
    for (const double y : {-1.0, 0.0, 1.0})
        m.add_cone(quiver.point({0, y, 4}), quiver.point({0, y * 1.5, 7.6}), 0.8, 0.8, y == 0 ? secondary_cloth : linen, 2);
    add_bow(m, s, p);
    m.key_point = s.hand[left_side] + s.held.forward * 8;
    return m;
}

// Bomb thrower.

void add_bomb(model &m, const vector3 &at, const vector3 &up)
{
    m.add_ball(at, 3.3, iron);
    m.add_cone(at + up * 2.8, at + up * 4.2, 1.1, 1.1, leather);
    m.add_ball(at + up * 5.4, 1.6, fire);
    m.add_ball(at + up * 6.8, 0.9, fire, 4);
}

model make_bomb_thrower(const pose &p)
{
    const skeleton s = make_skeleton(stout, p);
    model m;
    add_body(m, s, stout, {leather, hair, primary_cloth, primary_cloth, leather, primary_cloth, 7});
    add_face(m, s, stout, 3);
    m.add_egg(s.chest.moved({3.4, 0, -7.5}), {4.2, 5.6, 6.4}, linen, -2); // an apron over his belly
    for (const double out : {-1.0, 1.0})                                  // what is left of a moustache
        m.add_limb(s.head.point({7, out * 0.8, -3}), s.head.point({5.4, out * 3.4, -3}), 1, 0.6, iron, 1);
    m.add_egg(s.head.moved({-0.5, 0, 2}), {6, 5.9, 5}, leather, 1); // a cap, with goggles on it
    m.add_cone(s.head.point({-0.2, 0, 1.9}), s.head.point({-0.2, 0, 3.3}), 6.2, 6, hair);
    for (const double out : {-2.0, 2.0}) {
        m.add_cone(s.head.point({4.6, out, 3.4}), s.head.point({6.6, out, 3.8}), 1.7, 1.7, gold);
        m.add_ball(s.head.point({6.3, out, 3.7}), 1.2, secondary_cloth, 3);
    }
    const placement pack = s.chest.moved({-7, 0, -4});
    m.add_box(pack, {2.8, 4.4, 4.8}, leather, 1);
    m.add_box(pack.moved({-0.6, 0, 3}), {2.9, 4.7, 1.6}, leather, -1);
    m.add_limb(s.chest.point({2.4, 5, 0.6}), s.hips.point({4.6, -3, 3}), 1.2, 1.2, secondary_cloth, 1); // a sash
    if (p.held > 0.5)
        add_bomb(m, s.hand[right_side] + s.held.forward * 3.2, s.held.forward);
    m.key_point = s.hand[right_side] + s.ground.forward * 3;
    return m;
}

// Healer.

// Down to the feet; the result is how far apart they are.
double add_robe(model &m, const skeleton &s, material cloth)
{
    const vector3 feet = mix(s.foot[right_side], s.foot[left_side], 0.5), waist = mix(s.hips.origin, s.chest.origin, 0.2);
    const double stride = length(s.foot[right_side] - s.foot[left_side]);
    m.add_cone(feet, waist, (5.2 + stride * 0.27) * (0.65 + 0.35 * s.ground.up.z), 4.2, cloth);
    return stride;
}

model make_healer(const pose &p)
{
    const skeleton s = make_skeleton(man, p);
    model m;
    add_body(m, s, man, {linen, linen, linen, linen, skin, linen, 8});
    const vector3 feet = mix(s.foot[right_side], s.foot[left_side], 0.5), waist = mix(s.hips.origin, s.chest.origin, 0.2);
    const double stride = add_robe(m, s, linen);
    const vector3 front = s.ground.forward * (4.8 + stride * 0.26);
    m.add_limb(
        feet + front + s.ground.up * 3, waist + s.hips.forward * 3.9, 1.7, 1.5, primary_cloth, 1); // a stole down the robe
    for (const side i : {right_side, left_side})                                                   // wide sleeves
        m.add_cone(s.hand[i] - (s.hand[i] - s.elbow[i]) * 0.1, s.elbow[i], 3.2, 2, linen);
    add_face(m, s, man);
    m.add_egg(s.head.moved({3.6, 0, -5}), {2.4, 2.9, 3.8}, linen, 3);
    add_hood(m, s);
    m.add_cone(s.chest.point({0, 0, -5}), s.chest.point({0, 0, 2.2}), 7.4, 3.4, primary_cloth);
    m.add_ball(s.chest.point({6, 0, -2.6}), 1.5, gold, 1);
    m.add_cone(waist - s.hips.up, waist + s.hips.up, 4.9, 4.9, secondary_cloth);

    const placement &staff = s.held;
    m.add_cone(staff.point({-17, 0, 0}), staff.point({17, 0, 0}), 0.95, 0.95, wood);
    for (int i = 0; i < 8; ++i)
        m.add_limb(staff.point({20 + 3.2 * cosine(i * 45), 0, 3.2 * sine(i * 45)}),
            staff.point({20 + 3.2 * cosine(i * 45 + 45), 0, 3.2 * sine(i * 45 + 45)}), 0.85, 0.85, gold, 1);
    m.add_ball(staff.point({20, 0, 0}), 1.4 + 3 * std::max(0.0, p.held - 1), p.held > 1.05 ? fire : secondary_cloth, 4);
    m.key_point = staff.point({20, 0, 0});
    return m;
}

// Those who belong to no army's line.

void add_cloak(model &m, const skeleton &s, double length, material cloth)
{
    const vector3 hem = mix(s.hips.origin, mix(s.knee[right_side], s.knee[left_side], 0.5), length) - s.hips.forward * 5.5;
    const vector3 neck = s.chest.point({-3.4, 0, 0.5}), up = normalize(neck - hem);
    const placement at = {mix(hem, neck, 0.5), normalize(cross(s.chest.left, up)), s.chest.left, up};
    const double half = starter_game::length(neck - hem) / 2;
    m.add_egg(at, {2, 6.6, half + 1.5}, cloth, -1);
    for (const double fold : {-4.2, 0.0, 4.2})
        m.add_cone(
            at.point({-0.6, fold * 1.15, -half}), at.point({0, fold * 0.6, half * 0.6}), 2.6, 1.5, cloth, fold == 0 ? 0 : -1);
}

model make_guide(const pose &p)
{
    const skeleton s = make_skeleton(man, p);
    model m;
    add_body(m, s, man, {bark, leather, leaves, leaves, skin, leaves, 12});
    add_face(m, s, man);
    m.add_egg(s.head.moved({3.4, 0, -4.6}), {2.4, 3, 3}, stone, 3); // a grey beard
    const placement hat = s.head.moved({-0.6, 0, 3.4}).turned(0, -14, 0);
    m.add_egg(hat, {8.6, 8.6, 0.9}, leather, 1);
    m.add_cone(hat.origin, hat.point({0, 0, 5}), 4.8, 3.2, leather, 2);
    m.add_limb(hat.point({0, 4.4, 1.5}), hat.point({-5, 5.6, 8}), 1.2, 0.6, secondary_cloth, 2); // its feather
    add_cloak(m, s, 1.1, primary_cloth);
    m.add_cone(s.chest.point({0, 0, -3.6}), s.chest.point({0, 0, 2}), 7.2, 3.6, primary_cloth);

    const placement &staff = s.held;
    m.add_cone(staff.point({-25, 0, 0}), staff.point({24, 0, 0}), 0.9, 0.9, wood);
    m.add_limb(staff.point({24, 0, 0}), staff.point({25, 0, -5}), 0.9, 0.7, wood);
    m.add_cone(staff.point({21.5, 0, -5}), staff.point({24.5, 0, -5}), 2.6, 0.5, iron, 2); // a lantern
    m.add_ball(staff.point({19.5, 0, -5}), 2.3, fire, 6);
    m.add_cone(staff.point({16.6, 0, -5}), staff.point({17.6, 0, -5}), 2.2, 2.2, iron, 2);
    return m;
}

model make_porter(const pose &p)
{
    const skeleton s = make_skeleton(man, p);
    model m;
    add_body(m, s, man, {bark, hair, primary_cloth, skin, skin, primary_cloth, 8});
    add_face(m, s, man);
    m.add_egg(s.head.moved({-0.4, 0, 2.6}), {5.2, 4.9, 3.2}, secondary_cloth);
    const placement load = s.chest.moved({-8, 0, -2.5}); // two sacks of salt on a frame
    for (const double out : {-4.2, 4.2}) {
        m.add_cone(load.point({3, out, -10}), load.point({3, out, 11}), 0.8, 0.8, wood);
        m.add_limb(s.chest.point({-2, out * 0.8, 1.6}), s.chest.point({3.6, out * 0.8, -5}), 1, 0.9, leather);
    }
    for (const double up : {-3.6, 4.4}) {
        m.add_egg(load.moved({-0.6, 0, up}), {4.8, 7.8, 4.4}, linen, 1);
        m.add_egg(load.moved({-0.6, 0, up}), {5.1, 0.9, 4.7}, leather);
        m.add_ball(load.point({-0.6, up > 0 ? 8.4 : -8.4, up}), 1.7, linen);
    }
    return m;
}

model make_runner(const pose &p)
{
    const skeleton s = make_skeleton(man, p);
    model m;
    add_body(m, s, man, {bark, skin, linen, linen, skin, linen, 6});
    add_face(m, s, man, 3);
    m.add_egg(s.head.moved({-0.3, 0, 2.6}), {5.4, 5.1, 3.4}, primary_cloth, 1);
    m.add_limb(s.head.point({-3, 0, 4.4}), s.head.point({-8, 0, 1.4}), 2.4, 1, primary_cloth, 1);
    m.add_limb(s.chest.point({2.4, 4.4, 0.6}), s.hips.point({3.6, -3.6, 2}), 1.2, 1.2, primary_cloth, 1);
    m.add_box(s.hips.moved({0, -5.6, 0}), {3.2, 1.4, 2.6}, leather, 1); // the letters
    return m;
}

model make_villager(const pose &p)
{
    const skeleton s = make_skeleton(man, p);
    model m;
    add_body(m, s, man, {tiles, tiles, tiles, linen, skin, tiles, 8});
    const double stride = add_robe(m, s, tiles);
    m.add_egg(s.hips.moved({4.8 + stride * 0.14, 0, -4}).turned(0, -9, 0), {1.9, 4.2, 8.5}, linen, 2); // an apron
    add_face(m, s, man, 3);
    m.add_egg(s.head.moved({-1.4, 0, 1.2}), {5.1, 5.1, 4.9}, linen, 2);
    m.add_cone(s.head.point({-4, 0, -1}), s.head.point({-6.4, 0, -6.5}), 2.4, 0.6, linen, 1);
    const vector3 basket = s.hand[left_side] + s.ground.direction({0, 1.6, -4.6});
    m.add_cone(basket + s.ground.up * 2, basket - s.ground.up * 2.4, 4.4, 3.2, wood, 1);
    m.add_egg({basket + s.ground.up * 2.2}, {3.2, 3.2, 1.6}, gold, 2); // cheese
    return m;
}

model make_powder_carrier(const pose &p)
{
    const skeleton s = make_skeleton(stout, p);
    model m;
    add_body(m, s, stout, {hair, iron, primary_cloth, skin, iron, primary_cloth, 6});
    add_face(m, s, stout, 1);
    m.add_egg(s.head.moved({3.4, 0, -4.6}), {3.2, 4.4, 3.2}, linen, -2); // a wet cloth against the dust
    m.add_egg(s.head.moved({-0.4, 0, 2.4}), {6, 5.9, 4.2}, primary_cloth, 1);
    const placement keg = s.chest.moved({-10, 0, 3});
    for (const double end : {-1.0, 1.0}) {
        m.add_cone(keg.origin, keg.point({0, 0, end * 10}), 8, 6.4, wood);
        m.add_cone(keg.point({0, 0, end * 5}), keg.point({0, 0, end * 6.8}), 7.7, 7.4, iron, 2);
    }
    m.add_cone(keg.point({0, 0, -1.6}), keg.point({0, 0, 1.6}), 8.2, 8.2, primary_cloth, 1);
    m.add_limb(keg.point({0, 0, 10}), keg.point({1.5, 0, 14.5}), 0.7, 0.6, linen);
    m.add_ball(keg.point({1.8, 0, 15.6}), 1.9, fire, 3);
    m.add_ball(keg.point({1.4, 0, 17.8}), 1, fire, 7);
    m.key_point = keg.origin;
    return m;
}

model make_looter(const pose &p)
{
    const skeleton s = make_skeleton(man, p);
    model m;
    add_body(m, s, man, {iron, bark, bark, skin, leather, bark, 7});
    add_face(m, s, man, 1);
    m.add_egg(s.head.moved({-1.6, 0, 0.9}), {5.2, 5.3, 5.4}, iron, 3);
    m.add_egg(s.head.moved({2.6, 0, -3.2}), {4.1, 4.4, 2.3}, primary_cloth, 1); // a cloth over the mouth
    m.add_cone(s.chest.point({0, 0, -2.4}), s.chest.point({0, 0, 2}), 6.4, 3.6, primary_cloth);
    m.add_egg(s.chest.moved({-7, 2, -4.5}), {4.6, 5.2, 6}, wood, -1); // a sack
    m.add_limb(s.chest.point({-5.5, 3, 0}), s.chest.point({1, 4.4, 1.6}), 2, 1.1, wood, -1);
    m.add_cone(s.held.point({-2, 0, 0}), s.held.point({2, 0, 0}), 0.8, 0.8, leather);
    m.add_egg(s.held.moved({6, 0, 0}), {5.4, 0.5, 1.4}, steel, 2);
    m.key_point = s.held.point({4, 0, 0});
    return m;
}

model make_captain(const pose &p)
{
    const skeleton s = make_skeleton(man, p);
    model m;
    add_body(m, s, man, {iron, iron, iron, steel, iron, primary_cloth, 11});
    m.add_egg(s.chest.moved({1.6, 0, -4}), {3.4, 4.6, 5}, steel, -1);
    m.add_ball(s.chest.point({4.6, 0, -3}), 1.6, gold, 1);
    for (const side i : {right_side, left_side})
        m.add_egg({s.shoulder[i] + s.chest.up, s.chest.forward, s.chest.left, s.chest.up}, {3.8, 3.8, 2.8}, gold, -1);
    add_cloak(m, s, 1.5, primary_cloth);
    add_face(m, s, man);
    m.add_egg(s.head.moved({3.4, 0, -4.6}), {2.6, 3.4, 3}, iron, 1);
    m.add_egg(s.head.moved({-0.4, 0, 2.2}), {5.5, 5.3, 4.4}, iron, 3);
    m.add_cone(s.head.point({0, 0, 1.5}), s.head.point({0, 0, 2.9}), 5.9, 5.7, gold);
    for (const double out : {-1.0, 1.0}) { // the horns of the last bull of his herd
        m.add_limb(s.head.point({0, out * 4.6, 3.6}), s.head.point({0.6, out * 8.4, 5.6}), 1.7, 1.3, linen, 1);
        m.add_limb(s.head.point({0.6, out * 8.4, 5.6}), s.head.point({2, out * 8.2, 10.4}), 1.3, 0.4, linen, 2);
    }
    m.add_cone(s.held.point({-5, 0, 0}), s.held.point({20, 0, 0}), 0.9, 0.9, wood, -1); // an axe
    m.add_egg(s.held.moved({16.5, 0, -4.4}), {4.8, 0.6, 3}, steel, 2);
    m.add_box(s.held.moved({16.5, 0, -0.5}), {1.8, 1, 3}, steel);
    add_shield(m, s);
    m.key_point = s.held.point({16, 0, 0});
    return m;
}

// What the hands do at rest: where they are, and how they hold what they hold.
struct bearing {
    vector3 right_hand, left_hand;
    double raise, swing, lean;
};

struct figure_plan {
    model (*make)(const pose &);
    figure_kind manner;
    bearing at_rest;
    double size = 1;

    bool is_stout() const { return manner == bomb_thrower; }
};

constexpr figure_plan plans[number_of_figure_kinds] = {
    {make_swordsman, swordsman, {{6, -7.5, -8.5}, {7, 6.5, -7}, 62, -12, 4}},
    {make_bowman, bowman, {{3.5, -8, -11}, {8, 8, -7}, 8, 38, 4}},
    {make_bomb_thrower, bomb_thrower, {{7, -8, -4}, {4, 9, -8}, 90, 0, 4}},
    {make_healer, healer, {{7, -8, -6}, {5, 4, -8}, 86, 0, 4}},
    {make_guide, swordsman, {{7, -8, -6}, {2, 7.5, -12}, 86, 0, 4}},
    {make_porter, swordsman, {{5, -4, -4}, {5, 4, -4}, 0, 0, 14}},
    {make_runner, bowman, {{4, -7, -10}, {4, 7, -10}, 0, 0, 4}, 0.84},
    {make_villager, healer, {{2, -7.5, -12}, {4, 8.5, -9}, 0, 0, 2}, 0.95},
    {make_powder_carrier, bomb_thrower, {{5, -6, -2}, {5, 6, -2}, 0, 0, 16}},
    {make_looter, swordsman, {{7, -7.5, -8}, {4, 5, -2}, 20, 0, 18}, 0.96},
    {make_captain, swordsman, {{6, -8, -8.5}, {7, 6.5, -7}, 66, -12, 2}, 1.22},
};

// Movements.

struct moment {
    double frame;
    pose at;
};

// Eased, so that every movement starts and ends softly.
pose get_pose(std::span<const moment> moments, double frame)
{
    for (size_t i = 1; i < moments.size(); ++i)
        if (frame <= moments[i].frame) {
            const double t = std::max(0.0, (frame - moments[i - 1].frame) / (moments[i].frame - moments[i - 1].frame));
            return mix(moments[i - 1].at, moments[i].at, t * t * (3 - 2 * t));
        }
    return moments.back().at;
}

pose change(pose from, auto &&how)
{
    how(from);
    return from;
}

pose get_rest(figure_kind kind)
{
    pose rest;
    rest.right_foot = {-2, -0.3, 0};
    rest.left_foot = {2.5, 0.5, 0};
    rest.hips = {0, 0, -0.6};
    rest.nod = -10;
    const bearing &it = plans[kind].at_rest;
    rest.right_hand = it.right_hand, rest.left_hand = it.left_hand;
    rest.raise = it.raise, rest.swing = it.swing, rest.lean = it.lean;
    rest.held = kind != bowman;
    return rest;
}

struct movement {
    const char *name;
    int16_t frame_count, ticks_per_frame, key_frame, loop_frame;
};

constexpr movement movements[number_of_figure_sequences] = {
    {"idle", 6, 6, 0, 0},
    {"walk", 8, 2, 0, 0},
    {"attack", 9, 3, 4, 0},
    {"flinch", 4, 3, 0, 0},
    {"block", 5, 3, 2, 0},
    {"die", 9, 3, 8, 8},
    {"dead", 1, 30, 0, 0},
    {"celebrate", 8, 4, 0, 0},
    {"taunt", 10, 4, 0, 0},
    {"pick up", 7, 3, 3, 0},
    {"portrait", 1, 30, 0, 0},
};

pose get_idle_pose(const pose &rest, double turn) // of the breath, 0 to 360
{
    return change(rest, [&](pose &p) {
        p.hips.z += 0.5 * sine(turn) - 0.3;
        p.lean += 1.5 * sine(turn + 40);
        p.right_hand.z += 0.7 * sine(turn - 50);
        p.left_hand.z += 0.7 * sine(turn - 70);
        p.look = 9 * sine(turn);
    });
}

// Where a foot is at a part of the step, 0 to 1: it stands on the ground, which passes under the body at
// the figure's own speed, and swings forward again.
vector3 get_step(double part, double stride, double standing, double lift)
{
    part -= std::floor(part);
    if (part < standing)
        return {stride * (1 - 2 * part / standing), 0, 0};
    const double swing = (part - standing) / (1 - standing), eased = swing * swing * (3 - 2 * swing);
    return {stride * (2 * eased - 1), 0, lift * sine(180 * swing)};
}

pose get_walking_pose(figure_kind kind, const pose &rest, double turn) // of the step
{
    const movement &walk = movements[figure_walks];
    const double way = static_cast<double>(walking_speeds[kind] * walk.frame_count * walk.ticks_per_frame) /
        world_units_per_pixel / plans[kind].size;
    const bool is_stout = plans[kind].is_stout();
    constexpr double longest_stride = 12; // who is faster than that allows runs
    const double standing = std::min(is_stout ? 0.32 : kind == healer ? 0.38 : 0.42, 2 * longest_stride / way);
    const double stride = way * standing / 2, part = turn / 360, lift = is_stout ? 3.5 : 6.5;
    const double swing = cosine(turn - 180 * standing); // 1 when the right foot is furthest ahead
    return change(rest, [&](pose &p) {
        p.right_foot = get_step(part, stride, standing, lift);
        p.left_foot = get_step(part + 0.5, stride, standing, lift);
        p.hips = {0.5, 0.8 * sine(turn), (is_stout ? -0.6 : -1.5) - 0.8 * cosine(2 * turn - 360 * standing)};
        p.lean += 8;
        p.turn = 12 * swing;
        p.tilt = 3 * sine(turn);
        const double arms = kind == porter_figure || kind == powder_carrier_figure ? 0 : rest.raise > 80 && !is_stout ? 2 : 4.2;
        p.right_hand = p.right_hand + vector3{-arms * swing, 0, 0.6 * sine(turn * 2)};
        p.left_hand = p.left_hand + vector3{arms * swing, 0, 0.6 * sine(turn * 2)};
        p.raise -= kind == swordsman ? 14 + 5 * swing : 0;
    });
}

pose get_attacking_pose(figure_kind kind, const pose &rest, double frame)
{
    std::vector<moment> moments = {{-0.8, rest}};
    switch (plans[kind].manner) {
    case swordsman:
        moments.push_back({2, change(rest, [](pose &p) { // the blade behind the head
                               p.right_hand = {-4.5, -8, 8}, p.left_hand = {10, 5, -3};
                               p.raise = 150, p.swing = -10, p.turn = -38, p.lean = -8, p.hips = {-2.5, 0, -0.6};
                               p.right_foot = {-5, -1, 0}, p.left_foot = {4, 1, 0};
                           })});
        moments.push_back({4, change(rest, [](pose &p) { // and through the enemy
                               p.right_hand = {13.5, -1, -1.5}, p.left_hand = {1, 9, -7};
                               p.raise = -14, p.swing = 12, p.turn = 36, p.lean = 22, p.hips = {3.5, 0, -2.6};
                               p.right_foot = {9, -0.5, 0}, p.left_foot = {-5, 0.5, 0};
                           })});
        moments.push_back({5.5, change(rest, [](pose &p) {
                               p.right_hand = {8, 5, -9}, p.left_hand = {-1, 9, -7};
                               p.raise = -38, p.swing = 55, p.turn = 44, p.lean = 20, p.hips = {3.5, 0, -2.8};
                               p.right_foot = {9, -0.5, 0}, p.left_foot = {-5, 0.5, 0};
                           })});
        break;
    case bowman: {
        const pose aimed = change(rest, [](pose &p) {
            p.left_hand = {14, 2.5, 1.4}, p.right_hand = {9, 0.5, 1.4};
            p.raise = 3, p.swing = 0, p.turn = -62, p.look = 62, p.lean = 0;
            p.right_foot = {-5, -1, 0}, p.left_foot = {5, 0, 0}, p.held = 1;
        });
        moments.push_back({1, change(aimed, [](pose &p) { p.left_hand = {11, 4, -3}; })});
        moments.push_back({3.4, change(aimed, [](pose &p) { p.right_hand = {-1.5, -1.5, 2.2}, p.pull = 1, p.lean = -4; })});
        moments.push_back({3.9, moments.back().at});
        moments.push_back({4, change(aimed, [](pose &p) { p.right_hand = {-4.5, -4, 2.2}, p.held = 0; })});
        moments.push_back({5.8, moments.back().at});
        break;
    }
    case bomb_thrower:
        moments.push_back({2.2, change(rest, [](pose &p) {
                               p.right_hand = {-8, -8, 4}, p.left_hand = {10, 5, 3};
                               p.raise = 110, p.turn = -42, p.lean = -16, p.hips = {-2, 0, -1};
                               p.right_foot = {-5, -1, 0}, p.left_foot = {5, 1, 1};
                           })});
        moments.push_back({3.6, change(rest, [](pose &p) {
                               p.right_hand = {7, -5, 9}, p.left_hand = {-1, 9, -4};
                               p.raise = 60, p.turn = 26, p.lean = 14, p.hips = {2.5, 0, -0.6};
                               p.right_foot = {-5, -1, 1}, p.left_foot = {5, 1, 0};
                           })});
        moments.push_back({4, change(moments.back().at, [](pose &p) { p.held = 0, p.right_hand = {10, -3, 5}; })});
        moments.push_back({5.4, change(moments.back().at, [](pose &p) {
                               p.right_hand = {8, 2, -6}, p.turn = 38, p.lean = 24;
                           })});
        moments.push_back({7.4, change(rest, [](pose &p) { p.held = 0, p.right_hand = {-2, -8, -8}; })});
        break;
    default:
        moments.push_back({3, change(rest, [](pose &p) {
                               p.right_hand = {5, -6, 7}, p.left_hand = {8, 7, 8};
                               p.raise = 84, p.lean = -8, p.nod = -12, p.held = 1.6;
                           })});
        moments.push_back(
            {4.2, change(moments.back().at, [](pose &p) {
                 p.right_hand = {10, -4, 2}, p.left_hand = {12, 4, 1}, p.raise = 52, p.lean = 12, p.nod = 4, p.held = 2.3;
             })});
        moments.push_back({6, change(moments.back().at, [](pose &p) { p.held = 1.2; })});
        break;
    }
    moments.push_back({8.8, rest});
    return get_pose(moments, frame);
}

pose get_flinching_pose(const pose &rest, double frame)
{
    const pose hit = change(rest, [](pose &p) {
        p.hips = {-3.5, 0.5, -2.4}, p.lean = -20, p.turn = -18, p.tilt = 8, p.nod = 22;
        p.right_hand = p.right_hand + vector3{-4, -2, 4}, p.left_hand = p.left_hand + vector3{-3, 2, 5};
        p.right_foot = {-6, -1, 0};
    });
    const moment moments[] = {{-1, rest}, {0.8, hit}, {1.6, hit}, {4, rest}};
    return get_pose(moments, frame);
}

pose get_blocking_pose(figure_kind kind, const pose &rest, double frame)
{
    const pose covered = change(rest, [&](pose &p) {
        p.hips = {-1, 0, -4}, p.lean = 12, p.turn = kind == swordsman ? -24 : 12, p.nod = 10;
        p.right_foot = {-5, -1, 0}, p.left_foot = {4, 1, 0};
        p.left_hand = {10, 2, kind == swordsman ? 0.5 : 3.0};
        if (kind != swordsman)
            p.right_hand = {9, -3, 2};
    });
    const moment moments[] = {{-1, rest}, {1.2, covered}, {2.8, covered}, {5, rest}};
    return get_pose(moments, frame);
}

pose get_dying_pose(figure_kind kind, const pose &rest, double frame)
{
    const pose struck = change(rest, [](pose &p) {
        p.hips = {-3, 0, -3}, p.lean = -24, p.turn = 16, p.nod = 24, p.held = 0;
        p.right_hand = {3, -11, 3}, p.left_hand = {2, 11, 2}, p.raise = 50, p.swing = -50;
    });
    const double middle = plans[kind].is_stout() ? 14 : 20;
    const pose falling = change(struck, [&](pose &p) {
        p.place = {middle * 0.35, 0, 1}, p.fall = 38, p.hips = {-2, 0, -5}, p.lean = -6;
        p.right_foot = {5, -1, 2}, p.left_foot = {1, 1, 0};
    });
    const pose lying = change(falling, [&](pose &p) {
        p.place = {middle, 0, 4.2}, p.fall = 90, p.hips = {0, 0, -0.5}, p.lean = 0, p.turn = 8, p.nod = 4, p.look = 55;
        p.right_hand = {-2.5, -13, 5}, p.left_hand = {-2.5, 12, -6}, p.raise = 35,
        p.swing = -90; // on the ground, beside the head
        p.right_foot = {-2, -2, -1}, p.left_foot = {-2, 2, plans[kind].is_stout() ? 0.5 : 3.5}, p.splay = 1.4;
    });
    const pose bounced = change(lying, [](pose &p) { p.place.z += 1.4, p.nod = 14; });
    const moment moments[] = {{-0.5, rest}, {1.6, struck}, {3.6, falling}, {5.4, lying}, {6.4, bounced}, {7.4, lying}};
    return get_pose(moments, frame);
}

pose get_celebrating_pose(const pose &rest, double turn)
{
    return change(rest, [&](pose &p) {
        const double jump = std::max(0.0, sine(turn));
        p.place.z = 4.5 * jump;
        p.hips.z = -3.5 * std::max(0.0, -sine(turn));
        p.right_hand = {3, -8, 7 + 3 * jump}, p.left_hand = {3, 9, 4 + 3 * jump};
        p.raise = 80, p.nod = -10, p.lean = -4;
    });
}

// Feet apart, he shakes what he holds at the enemy, twice.
pose get_taunting_pose(const pose &rest, double frame)
{
    const pose back = change(rest, [](pose &p) {
        p.right_foot = {-2, -3, 0}, p.left_foot = {3, 3, 0}, p.hips = {1.5, 0, -2}, p.lean = -14, p.turn = -14, p.nod = -22;
        p.right_hand = {1, -10, 9}, p.left_hand = {2, 13, -3}, p.raise = 104, p.swing = 0;
    });
    const pose ahead = change(back, [](pose &p) {
        p.hips = {-1.5, 0, -3}, p.lean = 18, p.turn = 14, p.nod = -12;
        p.right_hand = {9, -8, 6}, p.left_hand = {-1, 12, -6}, p.raise = 52;
    });
    const moment moments[] = {{-1, rest}, {1.5, back}, {3, ahead}, {5, back}, {7, ahead}, {10, rest}};
    return get_pose(moments, frame);
}

pose get_stooping_pose(figure_kind kind, const pose &rest, double frame)
{
    const pose down = change(rest, [&](pose &p) {
        p.hips = {-4, 0, plans[kind].is_stout() ? -3.5 : -9.0}, p.lean = 62, p.nod = 24, p.turn = -14;
        p.right_foot = {-4, -1, 0}, p.left_foot = {4, 1, 0}, p.splay = 0.6;
        p.left_hand = {4, 2, -14}, p.right_hand = {-4, -9, -2};
    });
    const moment moments[] = {{-1, rest}, {2.6, down}, {3.6, down}, {7, rest}};
    return get_pose(moments, frame);
}

pose get_pose(figure_kind kind, figure_sequence sequence, int32_t frame)
{
    const pose rest = get_rest(kind);
    const double turn = 360.0 * frame / movements[sequence].frame_count;
    switch (sequence) {
    case figure_idles: return get_idle_pose(rest, turn);
    case figure_walks: return get_walking_pose(kind, rest, turn);
    case figure_attacks: return get_attacking_pose(kind, rest, frame);
    case figure_flinches: return get_flinching_pose(rest, frame);
    case figure_blocks: return get_blocking_pose(kind, rest, frame);
    case figure_dies: return get_dying_pose(kind, rest, frame);
    case figure_lies_dead: return get_dying_pose(kind, rest, 99);
    case figure_celebrates: return get_celebrating_pose(rest, turn);
    case figure_taunts: return get_taunting_pose(rest, frame);
    case figure_picks_up: return get_stooping_pose(kind, rest, frame);
    default:
        return change(rest, [](pose &p) { // for the portrait, with nothing before the face
            p.lean = 4, p.right_hand = {-3, -9, -13}, p.left_hand = {-3, 10, -13}, p.raise = -80, p.held = 0, p.nod = -2;
        });
    }
}

model make_figure(figure_kind kind, figure_sequence sequence, int32_t frame)
{
    const pose shown = get_pose(kind, sequence, frame);
    model figure = plans[kind].make(shown);
    if (shown.fall > 0)
        figure.sink_down(1 - 0.32 * shown.fall / 90);
    figure.scale(plans[kind].size);
    return figure;
}

// Head and shoulders, seen from the front and a little from the left.
picture draw_portrait(figure_kind kind)
{
    constexpr double magnification = 2.3;
    constexpr int32_t size = 40;
    model figure = make_figure(kind, figure_portrait, 0);
    figure.scale(magnification / plans[kind].size);
    const picture whole = draw_model(figure, camera(24, 8));
    const double face = (plans[kind].is_stout() ? 25 : 37) * magnification;
    picture result =
        cut_picture(whole, whole.origin_x - size / 2, whole.origin_y - static_cast<int32_t>(face) - size / 2, size, size);
    result.origin_x = result.origin_y = size / 2;
    return result;
}

} // namespace

figure_kind get_manner(figure_kind kind) { return plans[kind].manner; }

picture draw_figure(figure_kind kind, figure_sequence sequence, int32_t frame, double angle, double scale)
{
    model figure = make_figure(kind, sequence, frame);
    figure.scale(scale);
    return draw_model(figure, camera(angle, 12));
}

collection_contents make_figure_collection(figure_kind kind)
{
    collection_contents contents = make_sprite_collection();
    for (int16_t i = 0; i < number_of_figure_sequences; ++i) {
        const auto sequence = static_cast<figure_sequence>(i);
        const movement &moves = movements[i];
        const int32_t views = sequence == figure_portrait ? 1 : figure_views;
        std::vector<int16_t> instances;
        for (int32_t frame = 0; frame < moves.frame_count; ++frame) {
            const model figure = make_figure(kind, sequence, frame);
            for (int32_t view = 0; view < views; ++view)
                instances.push_back(add_picture(contents, moves.name,
                    sequence == figure_portrait ? draw_portrait(kind) : draw_model(figure, camera(view * 360.0 / views))));
        }
        const auto height = static_cast<int32_t>((plans[kind].is_stout() ? 38 : 48) * plans[kind].size);
        sequence_header header = make_sequence_header(views, moves.frame_count, moves.ticks_per_frame, 8, height);
        header.key_frame = moves.key_frame;
        header.loop_frame = moves.loop_frame;
        add_frame_sounds(header, kind, sequence);
        add_collection_sequence(contents, moves.name, header, instances);
        if (sequence != figure_portrait)
            for (sequence_frame &frame : contents.sequences.back().frames)
                frame.shadow_map = 0;
    }
    return contents;
}

} // namespace starter_game
