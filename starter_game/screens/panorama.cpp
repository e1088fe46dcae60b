#include "starter_game/screens/panorama.h"

#include "starter_game/art/sprites.h"
#include "starter_game/art/trees.h"
#include "starter_game/dice.h"
#include "starter_game/maps/land.h"
#include "starter_game/screens/posters.h"

#include <cmath>
#include <span>

namespace starter_game {

using namespace vask;

namespace {

struct atmosphere {
    paint horizon, zenith, cloud, dark_cloud;
    paint sunlight, skylight;        // factors
    double sight = 53, overcast = 0; // cells until the air takes half of what it can; more clouds, 0 to 0.3
};

// By weather.
constexpr atmosphere atmospheres[] = {
    {{236, 184, 132}, {74, 86, 122}, {250, 214, 172}, {126, 112, 128}, {1.14, 0.94, 0.74}, {0.26, 0.3, 0.42}},
    {{250, 232, 190}, {96, 146, 198}, {255, 250, 236}, {168, 178, 198}, {1.2, 1.1, 0.92}, {0.36, 0.4, 0.48}},
    {{150, 70, 52}, {22, 20, 38}, {122, 62, 56}, {34, 28, 42}, {0.62, 0.4, 0.34}, {0.2, 0.2, 0.32}},
    {{214, 220, 204}, {132, 160, 178}, {244, 240, 222}, {170, 182, 188}, {0.98, 0.98, 0.84}, {0.38, 0.44, 0.48}, 26},
    {{150, 152, 138}, {38, 42, 58}, {128, 132, 146}, {30, 32, 46}, {0.8, 0.8, 0.76}, {0.3, 0.33, 0.44}, 60, 0.2},
    {{226, 130, 92}, {40, 38, 84}, {232, 150, 122}, {66, 52, 92}, {0.92, 0.62, 0.5}, {0.24, 0.24, 0.42}},
};

constexpr posed_figure victors[] = {{swordsman, figure_celebrates, 7.6, -2.6, 12},
    {swordsman, figure_celebrates, 7.2, -1.5, 350}, {swordsman, figure_celebrates, 7.5, 1.4, 8},
    {swordsman, figure_celebrates, 7.2, 2.6, 345}, {bowman, figure_celebrates, 6.2, -2, 10},
    {bowman, figure_celebrates, 6.3, 1.9, 352}, {healer, figure_celebrates, 5.6, 0.9, 356},
    {bomb_thrower, figure_celebrates, 5.2, -0.5, 6}};
constexpr posed_figure fallen[] = {{swordsman, figure_lies_dead, 7.4, -2.8, 40}, {swordsman, figure_lies_dead, 6.6, -1, 200},
    {swordsman, figure_lies_dead, 7.6, 1.8, 120}, {bowman, figure_lies_dead, 5.6, -2.1, 300},
    {bowman, figure_lies_dead, 6, 2.5, 70}, {bomb_thrower, figure_lies_dead, 5.2, 0.2, 160},
    {healer, figure_idles, 5, 1.6, 20}};

constexpr int32_t width = screen_width, height = screen_height;
constexpr double lens = 0.62; // half the picture's width, one cell away

class painting {
public:
    painting(const land &shown, const outlook &seen, weather sky)
        : ground(shown), air(atmospheres[sky]), eye(seen.eye), eye_height(shown.get_height(eye.x, eye.y) / 512 + eye.z),
          pixels(static_cast<size_t>(width * height)), distances(pixels.size(), 1e9)
    {
        forward = normalize({seen.target.x - eye.x, seen.target.y - eye.y, 0});
        right = {-forward.y, forward.x, 0};
    }

    void draw_land_and_sky();
    void draw_trees(double clearing);
    void draw_figures(std::span<const posed_figure> figures);
    std::vector<color_sample> take_pixels() { return std::move(pixels); }

private:
    const land &ground;
    atmosphere air;
    static constexpr double scale = width / 2 / lens, middle = height * 0.37; // the horizon's row
    vector3 eye;
    double eye_height;
    vector3 forward, right;
    std::vector<color_sample> pixels;
    std::vector<double> distances;

    double get_distance(double x, double y) const { return dot({x - eye.x, y - eye.y, 0}, forward); }
    paint get_sky(double x, double y) const;
    paint shine_on(const lit_paint &seen) const;
    paint veil(const paint &color, double distance) const; // by the air between
    void darken(double center_x, double center_y, double radius, double distance);
    void stand(const picture &drawn, double pixels_per_cell, double x, double y);
};

paint painting::get_sky(double x, double y) const
{
    const double up = std::clamp((middle - y) / middle, 0.0, 1.0);
    const paint clear = mix(air.horizon, air.zenith, 1 - (1 - up) * (1 - up));
    const double stretch = 1 + 3.5 * (1 - up);
    const double mass = rough_noise(x * 0.006, y * 0.012 * stretch, 90, 5);
    const double edge = rough_noise(x * 0.006 + 0.1, y * 0.012 * stretch + 0.12, 90, 5);
    return mix(clear, mix(air.dark_cloud, air.cloud, std::clamp(0.5 + 7 * (mass - edge), 0.0, 1.0)),
        0.75 * smooth_step(0.5, 0.68, mass + air.overcast));
}

paint painting::shine_on(const lit_paint &seen) const
{
    const double sun = 0.85 * std::clamp((seen.light - 0.42) / 0.58, 0.0, 1.3);
    return {seen.color.red * (air.skylight.red + air.sunlight.red * sun),
        seen.color.green * (air.skylight.green + air.sunlight.green * sun),
        seen.color.blue * (air.skylight.blue + air.sunlight.blue * sun)};
}

paint painting::veil(const paint &color, double distance) const
{
    return mix(color, air.horizon, 0.85 * (1 - 1 / (1 + distance * distance / (air.sight * air.sight))));
}

void painting::draw_land_and_sky()
{
    for (int32_t column = 0; column < width; ++column) {
        const double aside = (column + 0.5 - width / 2.0) / scale;
        int32_t lowest_free = height;
        for (double distance = 0.8; distance < 110 && lowest_free > 0; distance *= 1.0025) {
            const double x = eye.x + (forward.x + right.x * aside) * distance,
                         y = eye.y + (forward.y + right.y * aside) * distance;
            if (x < 1 || y < 1 || x > ground.columns() - 2 || y > ground.rows() - 2)
                break;
            const double here =
                std::max(ground.get_height(x, y), ground.get_water_level()) / 512 * (1 + distance / 60); // far hills loom
            const int32_t row = std::max(0, static_cast<int32_t>(middle + (eye_height - here) / distance * scale));
            if (row >= lowest_free)
                continue;
            // Close by, the ground's texels are larger than a pixel: grass blades hide them.
            const double blades = 1 + smooth_step(16, 2, distance) * 0.5 * (rough_noise(x * 46, y * 46, 93, 2) - 0.5);
            const paint color = veil(shine_on(ground.look_at(x, y)) * blades, distance);
            for (int32_t filled = row; filled < lowest_free; ++filled) {
                pixels[static_cast<size_t>(filled * width + column)] = to_sample(color);
                distances[static_cast<size_t>(filled * width + column)] = distance;
            }
            lowest_free = row;
        }
        for (int32_t row = 0; row < lowest_free; ++row)
            pixels[static_cast<size_t>(row * width + column)] = to_sample(get_sky(column, row));
    }
}

void painting::darken(double center_x, double center_y, double radius, double distance) // a soft shadow, away from the sun
{
    for (int32_t y = std::max(0, static_cast<int32_t>(center_y - radius));
         y < std::min(height, static_cast<int32_t>(center_y + radius)); ++y)
        for (int32_t x = std::max(0, static_cast<int32_t>(center_x - radius));
             x < std::min(width, static_cast<int32_t>(center_x + 2 * radius)); ++x) {
            const double dx = (x - center_x - 0.35 * radius) / radius, dy = (y - center_y) / (0.34 * radius);
            const auto index = static_cast<size_t>(y * width + x);
            if (std::abs(distances[index] - distance) > 2)
                continue;
            color_sample &pixel = pixels[index];
            for (uint8_t &channel : pixel)
                channel = static_cast<uint8_t>(channel * (1 - 0.5 * smooth_step(1, 0.2, std::sqrt(dx * dx + dy * dy))));
        }
}

void painting::stand(const picture &drawn, double pixels_per_cell, double x, double y)
{
    static const color_table colors = make_palette();
    const double distance = get_distance(x, y), size = scale / distance / pixels_per_cell;
    const double left = width / 2 + dot({x - eye.x, y - eye.y, 0}, right) / distance * scale - drawn.origin_x * size;
    const double feet = middle + (eye_height - ground.get_height(x, y) / 512 * (1 + distance / 60)) / distance * scale;
    darken(left + drawn.origin_x * size, feet, 0.3 * scale / distance, distance);
    const double top = feet - drawn.origin_y * size;
    for (int32_t row = std::max(0, static_cast<int32_t>(top));
         row < std::min(height, static_cast<int32_t>(top + drawn.height * size)); ++row)
        for (int32_t column = std::max(0, static_cast<int32_t>(left));
             column < std::min(width, static_cast<int32_t>(left + drawn.width * size)); ++column) {
            const auto from_x = static_cast<int32_t>((column - left) / size), from_y = static_cast<int32_t>((row - top) / size);
            const auto pixel = static_cast<size_t>(row * width + column);
            const uint8_t index = from_x < 0 || from_y < 0 || from_x >= drawn.width || from_y >= drawn.height
                ? uint8_t{0}
                : drawn.pixels[static_cast<size_t>(from_y * drawn.width + from_x)];
            if (!index || distances[pixel] < distance - 0.4)
                continue;
            pixels[pixel] = to_sample(veil(shine_on({get_paint(colors.colors[index]), 0.72}), distance));
            distances[pixel] = distance;
        }
}

void painting::draw_trees(double clearing)
{
    const picture trees[] = {
        draw_scenery(oak_stands, 1), draw_scenery(oak_stands, 4), draw_scenery(pine_stands, 2), draw_scenery(bush_stands, 3)};
    dice roll{31};
    for (int32_t y = 2; y < ground.rows() - 2; ++y)
        for (int32_t x = 2; x < ground.columns() - 2; ++x) {
            const double tree_x = x + roll(0, 1), tree_y = y + roll(0, 1), chance = roll(0, 1), kind = roll(0, 4);
            const double wood = ground.get_cover(tree_x, tree_y).forest;
            const double distance = get_distance(tree_x, tree_y), aside = dot({tree_x - eye.x, tree_y - eye.y, 0}, right);
            const bool is_in_the_way =
                distance < 9 || (distance < clearing && std::abs(aside + 0.07 * distance) < 0.4 * distance);
            if (chance < 0.4 * wood && !is_in_the_way)
                stand(trees[static_cast<size_t>(kind)], 512.0 / world_units_per_pixel * 0.8, tree_x, tree_y);
        }
}

void painting::draw_figures(std::span<const posed_figure> figures)
{
    constexpr double detail = 2.4;
    int32_t number = 0;
    for (const posed_figure &it : figures) {
        picture drawn = draw_figure(it.kind, it.does, number++ % 3, it.turned, detail);
        for (uint8_t &index : drawn.pixels) {
            const int32_t made_of = index / shades_per_material, shade = index % shades_per_material;
            if (made_of == primary_cloth && it.is_enemy)
                index = static_cast<uint8_t>(fire * shades_per_material + shade / 4);
            else if (made_of == secondary_cloth)
                index = static_cast<uint8_t>((it.is_enemy ? iron : gold) * shades_per_material + shade);
        }
        const vector3 place = eye + forward * it.ahead + right * it.aside;
        stand(drawn, 512.0 / world_units_per_pixel * detail, place.x, place.y);
    }
}

} // namespace

panoramas draw_panoramas(const land &ground, const outlook &seen)
{
    panoramas drawn;
    for (const occasion when : {evening_before, morning_of_victory, night_of_defeat}) {
        painting view(ground, seen,
            when == evening_before           ? seen.before
                : when == morning_of_victory ? clear_morning
                                             : red_night);
        view.draw_land_and_sky();
        view.draw_trees(seen.clearing);
        if (when == morning_of_victory) {
            view.draw_figures(victors);
            view.draw_figures(seen.saved);
        } else {
            view.draw_figures(when == evening_before ? std::span{seen.waiting} : std::span<const posed_figure>{fallen});
        }
        drawn.pixels[when] = view.take_pixels();
    }
    return drawn;
}

} // namespace starter_game
