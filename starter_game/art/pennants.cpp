#include "starter_game/art/pennants.h"

#include "starter_game/art/sprites.h"
#include "starter_game/dice.h"

namespace starter_game {

using namespace vask;

namespace {

// Each maker gets the part of its movement that is done, in degrees.

model make_flag(double turn)
{
    model m;
    m.add_cone({0, 0, -1}, {0, 0, 5}, 9, 5, stone);
    m.add_cone({0, 0, 0}, {0, 0, 104}, 1.8, 1.4, wood, 1);
    m.add_ball({0, 0, 106}, 3.2, gold, 2);
    constexpr int32_t strips = 22;
    for (int32_t i = 0; i < strips; ++i) {
        const double along = i / double{strips}, wave = 420 * along - turn;
        const placement strip =
            placement{{2 + 46 * along, 7 * along * sine(wave), 85 - 5 * along * along}}.turned(45 * along * cosine(wave), 0, 0);
        const double half_height = 16 - 7 * along;
        m.add_box(strip, {1.9, 0.9, half_height}, primary_cloth, 2);
        m.add_box(strip, {1.9, 1.2, half_height / 5}, secondary_cloth, 2);
    }
    return m;
}

model make_ball(double turn)
{
    constexpr double radius = 13;
    const placement middle = placement{{0, 0, radius}}.turned(0, turn / 2, 20);
    model m;
    m.add_ball(middle.origin, radius - 0.6, primary_cloth, 2);
    m.add_egg(middle, {radius, radius, 4.5}, leather, 1);
    m.add_egg(middle, {4.5, radius, radius}, leather, 1);
    return m;
}

model make_sheep(double stride, double nod)
{
    dice roll{61};
    model m;
    m.add_egg({{0, 0, 17}}, {13, 8, 8}, linen, 1);
    for (int32_t i = 0; i < 26; ++i) { // wool
        const double along = roll(-10, 9), round = roll(-30, 210);
        m.add_ball({along, 6 * cosine(round), 17 + 6 * sine(round)}, roll(2.8, 4), linen, 2);
    }
    for (double x : {-7.0, 7.0})
        for (double y : {-4.0, 4.0})
            m.add_limb({x, y, 12}, {x + (x * y > 0 ? stride : -stride), y, 0.5}, 1.7, 1.2, ink, 4);
    const placement head = placement{{11, 0, 20}}.turned(0, nod, 0);
    m.add_egg(head.moved({1.5, 0, 0}), {1.8, 5.4, 5.4}, primary_cloth, 2);
    m.add_egg(head.moved({7, 0, 1}), {5.5, 3, 3.4}, ink, 5);
    m.add_egg(head.moved({4.5, 0, 3}), {1.2, 6, 1.1}, ink, 5);
    return m;
}

struct subject {
    const char *name;
    int32_t views, frames, ticks_per_frame, radius, height;
    model (*make)(double turn);
};

// By pennant_sequence.
constexpr subject subjects[] = {
    {"flag", 8, 8, 2, 5, 108, make_flag},
    {"ball", 1, 1, 3, 13, 26, make_ball},
    {"ball rolls", 8, 6, 2, 13, 26, make_ball},
    {"sheep", 8, 4, 12, 10, 26, [](double turn) { return make_sheep(0, 35 + 25 * sine(turn)); }},
    {"sheep walks", 8, 6, 2, 10, 26, [](double turn) { return make_sheep(4 * sine(turn), 5 * cosine(turn)); }},
};

// What bears a number: on a disc that is seen from all sides, as large as can be read from afar.
struct numbered_subject {
    const subject &shown;
    vector3 middle;
    double before_middle, radius; // of the disc
};
constexpr numbered_subject numbered_subjects[] = {
    {subjects[flag_waves], {0, 0, 114}, 0, 14},
    {subjects[ball_lies], {0, 0, 13}, 12, 10},
    {subjects[ball_rolls], {0, 0, 13}, 12, 10},
};

void add_number(model &m, int32_t number, const numbered_subject &it, const camera &from)
{
    struct stroke {
        double right, up, end_right, end_up;
    };
    static const std::vector<stroke> digits[numbered_flags] = {
        {{-0.3, 0.3, 0.05, 0.6}, {0.05, 0.6, 0.05, -0.6}},
        {{-0.35, 0.35, 0, 0.6}, {0, 0.6, 0.35, 0.3}, {0.35, 0.3, -0.35, -0.6}, {-0.35, -0.6, 0.4, -0.6}},
        {{-0.35, 0.6, 0.35, 0.6}, {0.35, 0.6, 0, 0.1}, {0, 0.1, 0.35, -0.25}, {0.35, -0.25, 0, -0.6}, {0, -0.6, -0.35, -0.45}},
        {{0.15, -0.6, 0.15, 0.6}, {0.15, 0.6, -0.45, -0.2}, {-0.45, -0.2, 0.45, -0.2}},
    };
    const placement disc = {it.middle + from.toward * it.before_middle, from.toward, from.right, from.up};
    m.add_egg(disc, {2, it.radius, it.radius}, gold, 2);
    m.add_egg(disc.moved({1, 0, 0}), {2, it.radius - 1.5, it.radius - 1.5}, linen, 4);
    for (const stroke &line : digits[number]) {
        const auto place = [&](double right, double up) { return disc.point({4, right * it.radius, up * it.radius}); };
        m.add_limb(place(line.right, line.up), place(line.end_right, line.end_up), it.radius / 8, it.radius / 8, ink);
    }
}

void add_sequence(collection_contents &contents, const subject &it, auto add_marks)
{
    std::vector<int16_t> instances;
    for (int32_t frame = 0; frame < it.frames; ++frame)
        for (int32_t view = 0; view < it.views; ++view) {
            const camera from(view * 360.0 / it.views);
            model shown = it.make(360.0 * frame / it.frames);
            add_marks(shown, from);
            instances.push_back(add_picture(contents, it.name, draw_model(shown, from)));
        }
    add_collection_sequence(
        contents, it.name, make_sequence_header(it.views, it.frames, it.ticks_per_frame, it.radius, it.height), instances);
    for (sequence_frame &frame : contents.sequences.back().frames)
        frame.shadow_map = 0;
}

} // namespace

collection_contents make_pennant_collection()
{
    collection_contents contents = make_sprite_collection();
    for (const subject &it : subjects)
        add_sequence(contents, it, [](model &, const camera &) {});
    picture portrait = draw_model(make_sheep(0, 0), camera(40, 8));
    portrait.origin_x = portrait.width / 2;
    portrait.origin_y = portrait.height / 2;
    const int16_t instance = add_picture(contents, "portrait", portrait);
    add_collection_sequence(contents, "portrait", make_sequence_header(1, 1, 1, 10, 26), {&instance, 1});
    for (int32_t number = 0; number < numbered_flags; ++number)
        for (const numbered_subject &it : numbered_subjects)
            add_sequence(contents, it.shown, [&](model &shown, const camera &from) { add_number(shown, number, it, from); });
    return contents;
}

} // namespace starter_game
