#include "starter_game/art/creatures.h"

#include "starter_game/art/sprites.h"
#include "starter_game/dice.h"

#include <algorithm>

namespace starter_game {

using namespace vask;

namespace {

// Each maker gets what the creature does, and the part of it that is done, in degrees.

model make_hen(creature_sequence does, double turn)
{
    const bool walks = does == creature_moves || does == creature_hurries;
    const double peck = does == creature_idles ? std::max(0.0, -cosine(turn)) * (0.8 + 0.2 * cosine(4 * turn)) : 0;
    const placement body = placement{{0, 0, 9 + (walks ? 0.5 * sine(2 * turn) : 0)}}.turned(0, 42 * peck, 0);
    model m;
    m.add_egg(body, {6, 4.2, 4.2}, linen, 2);
    for (const double fan : {-16.0, 6.0, 28.0})
        m.add_egg(
            body.moved({-4.5, 0, 1}).turned(0, 42 + fan, 0).moved({-3, 0, 0}), {3.8, 1.2, 1.3}, fan < 0 ? linen : wood, 2);
    const placement head = body.moved({5.2 + 2 * peck + (walks ? sine(2 * turn) : 0), 0, 6.4 - 5 * peck});
    m.add_limb(body.point({3, 0, 1}), head.origin, 2.9, 1.9, linen, 3);
    m.add_cone(head.point({1.4, 0, 0}), head.point({4.4, 0, -0.5}), 1, 0.2, gold, 2);
    m.add_egg(head.moved({0.2, 0, 2.4}), {1.9, 0.8, 1.3}, fire, -5);
    m.add_ball(head.point({1.6, 0, -1.9}), 0.9, fire, -5);
    for (const double out : {-1.0, 1.0}) {
        const double flap = does == creature_hurries || does == creature_flinches ? 75 + 45 * sine(2 * turn) : 6;
        m.add_egg(body.moved({-0.4, out * 3.4, 2}).turned(0, 0, out * flap).moved({0, 0, -2.4}), {4.2, 1, 3}, wood, 3);
        m.add_ball(head.point({0.9, out * 1.5, 0.5}), 0.55, ink);
        const vector3 foot = {
            walks ? out * 3 * sine(turn) : out, out * 1.6, 0.5 + (walks ? std::max(0.0, out * cosine(turn)) * 2 : 0)};
        m.add_limb({0, out * 1.6, 6}, foot, 0.7, 0.55, gold);
        m.add_limb(foot, foot + vector3{2, 0, 0}, 0.55, 0.45, gold);
    }
    return m;
}

void add_deer_head(model &m, const placement &body, double bow)
{
    const placement neck = body.moved({10, 0, 2}).turned(0, 26 + bow, 0);
    const placement head = neck.moved({0, 0, 13.5}).turned(0, -14 - 0.5 * bow, 0);
    m.add_limb(neck.origin, head.origin, 4, 2.4, leather, 2);
    m.add_egg(neck.moved({2, 0, 7}), {1.8, 2, 4}, linen);
    m.add_limb(head.origin, head.point({6.4, 0, -1}), 3, 1.5, leather, 3);
    m.add_ball(head.point({7.6, 0, -0.9}), 1, ink, 1);
    for (const double out : {-1.0, 1.0}) {
        m.add_ball(head.point({2, out * 2.3, 0.9}), 0.7, ink);
        m.add_limb(head.point({-1.6, out * 2, 1.6}), head.point({-3, out * 5.4, 3.6}), 1.3, 0.6, leather, 3);
        const vector3 fork = head.point({-1.6, out * 3.6, 7.5}), crown = head.point({-2, out * 5, 12});
        m.add_limb(head.point({-0.4, out * 1.2, 2}), fork, 0.8, 0.7, linen, -1);
        m.add_limb(fork, crown, 0.7, 0.55, linen);
        m.add_limb(fork, fork + head.direction({3.6, 0, 2.4}), 0.65, 0.45, linen);
        m.add_limb(crown, crown + head.direction({2.6, -out, 2.4}), 0.55, 0.45, linen, 1);
    }
}

model make_deer(creature_sequence does, double turn)
{
    const bool bounds = does == creature_hurries;
    const double stride = bounds ? 48 : does == creature_moves ? 24 : 0;
    const placement body =
        placement{{0, 0, 26 + (bounds ? 2 + 4 * sine(turn) : 0)}}.turned(0, bounds ? -11 * cosine(turn) : 0, 0);
    model m;
    m.add_egg(body, {14, 5.4, 6}, leather, 2);
    m.add_egg(body.moved({0, 0, -2}), {11, 4.7, 4.6}, linen, -1);
    m.add_egg(body.moved({-12, 0, 0.6}), {3.4, 3.6, 4}, linen, 2);
    m.add_limb(body.point({-14, 0, 3}), body.point({-16.5, 0, bounds ? 7.0 : 1.0}), 1.3, 0.9, linen, 3);
    for (const double end : {-1.0, 1.0})
        for (const double out : {-1.0, 1.0}) {
            const double phase = bounds ? turn + (end > 0 ? 0 : 180) + 12 * out : turn + 90 * out + 45 * end;
            const placement hip = body.moved({8.5 * end, out * 3, -1}).turned(0, -stride * sine(phase) + (end < 0 ? 10 : 0), 0);
            const placement knee =
                hip.moved({0, 0, -13}).turned(0, 1.5 * stride * std::max(0.0, cosine(phase)) - (end < 0 ? 14 : 0), 0);
            m.add_limb(hip.origin, knee.origin, end < 0 ? 4.2 : 3.2, 1.2, leather, 2);
            m.add_limb(knee.origin, knee.point({0, 0, -10.6}), 1.1, 0.85, leather, 1);
            m.add_ball(knee.point({0.3, 0, -11.2}), 1.1, ink, 2);
        }
    const double grazing = does == creature_idles ? std::min(1.0, 1 - cosine(turn)) : 0;
    add_deer_head(m, body, bounds ? 20 : (104 + 4 * sine(4 * turn)) * grazing);
    return m;
}

model make_crow(creature_sequence does, double turn)
{
    const bool is_dead = does == creature_dies || does == creature_lies_dead, glides = does == creature_hurries;
    const double lift = glides ? 9 + 3 * sine(turn) : 8 + 42 * sine(turn), lag = glides ? -6 : -26 * cosine(turn);
    const placement body = {{0, 0, is_dead ? 2 : 8 - (glides ? 0 : 1.4 * sine(turn))}};
    model m;
    m.add_egg(body, {7, 2.8, 2.6}, iron);
    m.add_ball(body.point({7, 0, 0.8}), 2.3, iron);
    m.add_cone(body.point({8.6, 0, 0.8}), body.point({12.6, 0, 0.3}), 1.1, 0.2, stone, -1);
    for (const double fan : {-14.0, 0.0, 14.0})
        m.add_egg(body.moved({-5, 0, 0}).turned(fan, 0, 0).moved({-4, 0, 0}), {4.8, 1.5, 0.7}, iron, -1);
    for (const double out : {-1.0, 1.0}) {
        const placement arm = body.moved({1.4, out * 1.5, 1}).turned(0, 0, is_dead ? 0 : out * lift);
        const placement hand = arm.moved({0.6, out * 8, 0}).turned(0, 0, is_dead ? 0 : out * lag);
        m.add_egg(arm.moved({-0.6, out * 4.4, 0}), {4, 6, 0.9}, iron, -1);
        for (const double feather : {-4.0, 14.0, 32.0, 52.0})
            m.add_egg(hand.turned(out * feather, 0, 0).moved({0, out * 4.6, 0}), {1.4, 6.4 - feather / 30, 0.7}, iron, -1);
    }
    return m;
}

void add_wisps(model &m, dice &roll, const vector3 &from, const vector3 &toward)
{
    for (int32_t i = 0; i < 9; ++i) {
        const vector3 aside = {roll(-2.6, 2.6), roll(-2.6, 2.6), roll(-2.6, 2.6)};
        m.add_cone(from, from + toward + aside, 1.1, 0.4, gold, i % 3);
    }
}

// On a pole, with a pot for a helmet and a target on its chest.
model make_straw_figure(creature_sequence does, double turn)
{
    dice roll{71};
    model m;
    m.add_cone({0, 0, 0}, {0, 0, 36}, 1.5, 1.3, wood, -1);
    m.add_cone({0, -15, 33}, {0, 15, 33}, 1, 1, wood, -1);
    m.add_egg({{0, 0, 27}}, {4.8, 6.4, 9.5}, linen, -1);
    m.add_cone({0, 0, 19.5}, {0, 0, 21}, 4.6, 4.8, leather);
    add_wisps(m, roll, {0, 0, 19}, {0, 0, -7});
    for (const double out : {-1.0, 1.0}) {
        m.add_limb({0, out * 4, 33}, {0, out * 11, 33}, 3, 2.3, linen, -1);
        add_wisps(m, roll, {0, out * 12, 33}, {0, out * 4.5, -1.5 + 0.6 * sine(turn)});
        m.add_ball({4.2, out * 1.8, 41.2}, 0.8, ink);
        for (int32_t ring = 0; ring < 3; ++ring)
            m.add_cone({0, 0, 28}, {out * (5.2 + 0.3 * ring), 0, 28}, 5.2 - 1.7 * ring, 5.2 - 1.7 * ring,
                ring == 1 ? linen : primary_cloth, 2);
    }
    m.add_ball({0, 0, 41}, 4.6, gold, 1);
    m.add_cone({-0.4, 0, 43}, {-1, 0.6, 48}, 5.2, 4.2, iron, 2);
    if (does == creature_flinches)
        m.place(placement{}.turned(30 * sine(turn), -16 * sine(turn / 2 + 30), 0));
    return m;
}

struct timing {
    int16_t frames, ticks_per_frame;
};

struct creature_plan {
    model (*make)(creature_sequence does, double turn);
    int32_t radius, height;
    timing idle, move, hurry;
    double fallen_roll, fallen_pitch; // how it comes to lie
    vector3 face;                     // the middle of its portrait
    double magnification;
};

constexpr creature_plan plans[number_of_creature_kinds] = {
    {make_hen, 5, 18, {12, 4}, {6, 2}, {6, 2}, 90, 0, {2, 0, 11}, 2},
    {make_deer, 10, 42, {16, 8}, {10, 3}, {8, 2}, 90, 0, {17, 0, 43}, 1.6},
    {make_crow, 6, 12, {8, 2}, {8, 2}, {4, 8}, 0, 0, {3, 0, 9}, 1.4},
    {make_straw_figure, 8, 48, {4, 10}, {1, 10}, {1, 10}, 0, 88, {0, 0, 38}, 1.7},
};

// It tips over, and lands where it stood.
model make_falling(const creature_plan &plan, double part)
{
    model m = plan.make(creature_dies, 0);
    const double fallen = part * part;
    const double roll = plan.fallen_roll * fallen, pitch = plan.fallen_pitch * fallen;
    m.place(placement{vector3{pitch, roll, 0} * (plan.height / 200.0)}.turned(0, -pitch, roll));
    m.sink_down(1 - 0.25 * fallen);
    return m;
}

picture draw_portrait(const creature_plan &plan)
{
    constexpr int32_t size = 40;
    model m = plan.make(creature_portrait, 0);
    m.key_point = plan.face;
    m.scale(plan.magnification);
    const picture whole = draw_model(m, camera(35, 12));
    picture result = cut_picture(whole, whole.key_point_x - size / 2, whole.key_point_y - size / 2, size, size);
    result.origin_x = result.origin_y = size / 2;
    return result;
}

} // namespace

collection_contents make_creature_collection(creature_kind kind)
{
    constexpr const char *names[] = {"idle", "move", "hurry", "flinch", "die", "dead"};
    constexpr int32_t views = 8;
    const creature_plan &plan = plans[kind];
    const timing timings[] = {plan.idle, plan.move, plan.hurry, {4, 3}, {6, 3}, {1, 30}};
    collection_contents contents = make_sprite_collection();
    const int16_t shadow = plan.radius < 8 ? add_soft_shadow(contents, 3, 100) : int16_t{0};
    for (int16_t i = 0; i < creature_portrait; ++i) {
        const auto does = static_cast<creature_sequence>(i);
        const timing &time = timings[i];
        std::vector<int16_t> instances;
        for (int32_t frame = 0; frame < time.frames; ++frame) {
            const model shown = does >= creature_dies ? make_falling(plan, (frame + 1.0) / time.frames)
                                                      : plan.make(does, 360.0 * frame / time.frames);
            for (int32_t view = 0; view < views; ++view)
                instances.push_back(add_picture(contents, names[i], draw_model(shown, camera(view * 360.0 / views))));
        }
        sequence_header header = make_sequence_header(views, time.frames, time.ticks_per_frame, plan.radius, plan.height);
        if (does == creature_dies)
            header.key_frame = header.loop_frame = static_cast<int16_t>(time.frames - 1);
        add_collection_sequence(contents, names[i], header, instances);
        for (sequence_frame &frame : contents.sequences.back().frames)
            frame.shadow_map = shadow;
    }
    const int16_t portrait = add_picture(contents, "portrait", draw_portrait(plan));
    add_collection_sequence(contents, "portrait", make_sequence_header(1, 1, 30, plan.radius, plan.height), {&portrait, 1});
    return contents;
}

} // namespace starter_game
