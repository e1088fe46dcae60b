#include "starter_game/screens/prologue.h"

#include "platform/files.h"
#include "platform/sound_output.h"
#include "starter_game/art/figures.h"
#include "starter_game/art/sprites.h"
#include "starter_game/art/trees.h"
#include "starter_game/dice.h"
#include "starter_game/maps/land.h"
#include "starter_game/maps/valley.h"
#include "starter_game/sounds/music.h"
#include "starter_game/writers/movie_writer.h"

#include <algorithm>

namespace starter_game {

namespace {

constexpr int32_t width = 640, height = 352, pictures_per_second = 20;
constexpr double scale = 500, horizon = 112; // pixels a cell, one cell away; the row
constexpr double farthest = 72;              // cells, as all places and heights
constexpr int32_t texels_per_cell = 5, sky_width = 1400;
constexpr paint haze = {244, 208, 164}, zenith = {104, 136, 184}, cloud = {255, 238, 214};

paint shine_on(const lit_paint &seen)
{
    const double light = 0.85 * std::clamp((seen.light - 0.42) / 0.58, 0.0, 1.3);
    return {seen.color.red * (0.34 + 1.2 * light), seen.color.green * (0.37 + 1.02 * light),
        seen.color.blue * (0.47 + 0.8 * light)};
}

double get_haze(double distance)
{
    return std::max(1 - 1 / (1 + distance * distance / 3000), smooth_step(45, farthest, distance));
}

struct sprite {
    picture drawn;
    double pixels_per_cell;
    int32_t army = 0;
};

struct standing_thing {
    const sprite *look;
    vector3 place;
    double distance = 0;
};

class flight {
public:
    flight();
    void draw(double part, uint8_t *destination);

private:
    const land ground{get_valley()};
    const int32_t texels = ground.columns() * texels_per_cell;
    std::vector<float> heights;
    std::vector<color_sample> colors;
    std::vector<paint> sky;
    paint sprite_colors[2][256]; // of each army
    std::vector<sprite> trees, men;
    std::vector<standing_thing> things;

    vector3 eye, forward, right;
    std::vector<color_sample> pixels = std::vector<color_sample>(width * height);
    std::vector<float> distances = std::vector<float>(width * height);

    void paint_ground_and_sky();
    void plant_trees();
    void line_up(int32_t army, double x, double facing);
    void draw_column(int32_t column, int32_t sky_column);
    void draw_thing(const standing_thing &it);

    template <class value, class reader> value blend(double x, double y, reader read) const
    {
        const auto left = static_cast<int32_t>(x *= texels_per_cell), top = static_cast<int32_t>(y *= texels_per_cell);
        const int32_t i = top * texels + left;
        x -= left, y -= top;
        return (read(i) * (1 - x) + read(i + 1) * x) * (1 - y) + (read(i + texels) * (1 - x) + read(i + texels + 1) * x) * y;
    }
};

flight::flight()
{
    const vask::color_table palette = make_palette();
    for (int32_t i = 0; i < 256; ++i) {
        const paint own = get_paint(palette.colors[i]), red = {own.blue, own.red, own.red};
        sprite_colors[0][i] = shine_on({own, 0.78});
        sprite_colors[1][i] = shine_on({i / shades_per_material == primary_cloth ? red : own, 0.78});
    }
    paint_ground_and_sky();
    plant_trees();
    men.reserve(2 * number_of_soldier_kinds);
    line_up(0, 54.2, 290);
    line_up(1, 65.4, 70);
}

void flight::paint_ground_and_sky()
{
    for (int32_t row = 0; row < texels; ++row)
        for (int32_t column = 0; column < texels; ++column) {
            const double x = double(column) / texels_per_cell, y = double(row) / texels_per_cell;
            heights.push_back(static_cast<float>(std::max(ground.get_height(x, y), ground.get_water_level()) / 512));
            colors.push_back(to_sample(shine_on(ground.look_at(x, y))));
        }
    for (int32_t x = 0; x < sky_width; ++x)
        for (int32_t y = 0; y < horizon; ++y) {
            const double up = 1 - y / horizon, mass = rough_noise(x * 0.005, y * 0.014 * (3.5 - 2 * up), 90, 4);
            sky.push_back(
                mix(mix(haze, zenith, up * (1.5 - 0.6 * up)), cloud, 0.8 * std::sqrt(up) * smooth_step(0.5, 0.7, mass)));
        }
}

void flight::plant_trees()
{
    for (const scenery_sequence kind : {oak_stands, oak_stands, pine_stands, bush_stands})
        trees.push_back({draw_scenery(kind, static_cast<int32_t>(2 * trees.size())), 0.85 * 512 / world_units_per_pixel});
    dice roll{31};
    for (int32_t row = 2; row < ground.rows() - 2; ++row)
        for (int32_t column = 2; column < ground.columns() - 2; ++column) {
            const double x = column + roll(0, 1), y = row + roll(0, 1), chance = roll(0, 1), kind = roll(0, 4);
            const double level = ground.get_height(x, y);
            if (level > ground.get_water_level() + 50 && chance < 0.006 + 0.45 * ground.get_cover(x, y).forest)
                things.push_back({&trees[static_cast<size_t>(kind)], {x, y, level / 512}});
        }
}

// In ranks along the river, the swords nearest to the water.
void flight::line_up(int32_t army, double x, double facing)
{
    const double backward = army ? 1 : -1;
    dice roll{7};
    for (int32_t kind = 0; kind < number_of_soldier_kinds; ++kind) {
        men.push_back(
            {draw_figure(static_cast<figure_kind>(kind), figure_idles, 0, facing, 1), 0.8 * 512 / world_units_per_pixel, army});
        for (int32_t i = 0; i < 12 - 3 * kind; ++i) {
            const double here = x + backward * (0.9 * kind + roll(0, 0.25)), y = 67 - 0.7 * i - kind;
            things.push_back({&men.back(), {here, y, ground.get_height(here, y) / 512}});
        }
    }
}

void flight::draw_column(int32_t column, int32_t sky_column)
{
    const vector3 ray = forward + right * ((column + 0.5 - width / 2) / scale);
    int32_t free_rows = height;
    for (double distance = 1.5; distance < farthest && free_rows > 0; distance *= 1.007) {
        const double x = eye.x + ray.x * distance, y = eye.y + ray.y * distance;
        if (std::min(x, y) < 0 || std::max(x, y) > ground.columns() - 1)
            break;
        const double level = blend<double>(x, y, [&](int32_t i) { return heights[i]; });
        const int32_t top = std::max(0, static_cast<int32_t>(horizon + (eye.z - level) / distance * scale));
        if (top >= free_rows)
            continue;
        const color_sample color =
            to_sample(mix(blend<paint>(x, y, [&](int32_t i) { return get_paint(colors[i]); }), haze, get_haze(distance)));
        for (; free_rows > top; --free_rows) {
            pixels[(free_rows - 1) * width + column] = color;
            distances[(free_rows - 1) * width + column] = static_cast<float>(distance);
        }
    }
    for (int32_t row = 0; row < free_rows; ++row) {
        pixels[row * width + column] = to_sample(row < horizon ? sky[sky_column * static_cast<int32_t>(horizon) + row] : haze);
        distances[row * width + column] = farthest;
    }
}

// Four samples a pixel, or leaves would glitter as they pass.
void flight::draw_thing(const standing_thing &it)
{
    const picture &drawn = it.look->drawn;
    const double near = scale / it.distance, size = near / it.look->pixels_per_cell, step = 1 / size,
                 hazy = get_haze(it.distance);
    const double left = width / 2 + dot(it.place - eye, right) * near - drawn.origin_x * size;
    const double top = horizon + (eye.z - it.place.z) * near - drawn.origin_y * size;
    const auto within = [](double value, int32_t end) { return static_cast<int32_t>(std::clamp<double>(value, 0, end)); };
    const int32_t first_column = within(left, width), end_column = within(left + drawn.width * size + 1, width);
    for (int32_t row = within(top, height), end_row = within(top + drawn.height * size + 1, height); row < end_row; ++row)
        for (int32_t column = first_column; column < end_column; ++column) {
            if (distances[row * width + column] < it.distance - 0.8)
                continue;
            paint sum = {};
            double covered = 0;
            for (int32_t corner = 0; corner < 4; ++corner) {
                const double x = (column + 0.5 * (corner & 1) - left) * step, y = (row + 0.5 * (corner >> 1) - top) * step;
                if (x < 0 || y < 0 || x >= drawn.width || y >= drawn.height)
                    continue;
                if (const uint8_t index = drawn.pixels[static_cast<int32_t>(y) * drawn.width + static_cast<int32_t>(x)])
                    sum = sum + sprite_colors[it.look->army][index] * 0.25, covered += 0.25;
            }
            if (color_sample &pixel = pixels[row * width + column]; covered > 0)
                pixel = to_sample(get_paint(pixel) * (1 - covered) + mix(sum, haze * covered, hazy));
        }
}

void flight::draw(double part, uint8_t *destination)
{
    const double way = part * (1.8 - 0.8 * part), heading = -116 + 22 * smooth_step(0.1, 0.9, way); // slowing down
    eye = {71 - 12 * sine(90 * way), 114 - 38 * way, 5.4 - 3.3 * smooth_step(0.2, 1, way)};
    forward = {cosine(heading), sine(heading), 0};
    right = {-forward.y, forward.x, 0};
    for (int32_t column = 0; column < width; ++column)
        draw_column(column, column + static_cast<int32_t>((heading + 120) * scale / 57.3));

    for (standing_thing &it : things)
        it.distance = dot(it.place - eye, forward);
    std::ranges::sort(things, std::greater(), &standing_thing::distance);
    for (const standing_thing &it : things)
        if (it.distance > 1.5 && it.distance < farthest)
            draw_thing(it);

    const auto light = static_cast<int32_t>(256 * smooth_step(0, 0.08, part) * smooth_step(1, 0.92, part));
    for (const color_sample &pixel : pixels)
        for (const uint8_t channel : pixel)
            *destination++ = static_cast<uint8_t>(channel * light >> 8);
}

} // namespace

bool write_prologue()
{
    const std::vector<int16_t> music = play_piece(flight_over_the_valley);
    const auto count = static_cast<int32_t>(music.size() / 2 * pictures_per_second / platform::sound_rate);
    flight view;
    const auto draw = [&](int32_t number, uint8_t *pixels) { view.draw(double(number) / (count - 1), pixels); };
    return platform::create_folder("cutscenes") == platform::file_ok &&
        vask::write_movie("cutscenes\\prologue.smk", {width, height, pictures_per_second, count, draw}, music);
}

} // namespace starter_game
