#include "starter_game/art/solids.h"

#include <algorithm>
#include <array>
#include <functional>
#include <limits>

namespace starter_game {

namespace {

constexpr int32_t samples = 4; // a pixel's side

struct look {
    uint8_t colors[4][3]; // at shades 0, 5, 10 and 15
    double gloss;
};

// Shadows lean to blue, lights to yellow. No other material has the hue of the two cloths.
constexpr look looks[number_of_materials] = {
    {{{0, 0, 0}, {40, 36, 44}, {90, 86, 92}, {150, 146, 150}}, 0},
    {{{74, 38, 36}, {150, 88, 66}, {214, 150, 112}, {255, 214, 176}}, 0.1},
    {{{38, 22, 20}, {88, 54, 36}, {142, 94, 58}, {200, 150, 100}}, 0.2},
    {{{28, 16, 14}, {74, 42, 26}, {122, 74, 40}, {184, 126, 70}}, 0.2},
    {{{34, 36, 50}, {92, 98, 116}, {160, 168, 184}, {250, 252, 255}}, 0.7},
    {{{76, 68, 78}, {150, 140, 134}, {214, 206, 188}, {255, 252, 236}}, 0},
    {{{16, 28, 78}, {34, 68, 168}, {54, 102, 238}, {136, 170, 255}}, 0.1},
    {{{12, 60, 60}, {24, 128, 128}, {42, 206, 206}, {136, 255, 255}}, 0.1},
    {{{70, 38, 10}, {156, 98, 24}, {228, 170, 52}, {255, 240, 150}}, 0.6},
    {{{52, 34, 22}, {112, 78, 46}, {168, 126, 78}, {222, 186, 128}}, 0},
    {{{14, 14, 20}, {40, 40, 50}, {78, 78, 92}, {190, 192, 210}}, 0.6},
    {{{20, 32, 24}, {46, 72, 36}, {88, 116, 50}, {160, 176, 88}}, 0},
    {{{30, 24, 24}, {72, 58, 50}, {116, 96, 80}, {168, 146, 122}}, 0},
    {{{50, 48, 58}, {104, 100, 104}, {158, 152, 146}, {216, 210, 196}}, 0},
    {{{56, 26, 26}, {112, 54, 42}, {164, 88, 62}, {216, 144, 106}}, 0},
    {{{120, 20, 8}, {220, 80, 16}, {255, 176, 40}, {255, 252, 200}}, 0},
};

const vector3 light = normalize({-0.55, 0.75, 0.65}); // right, up, toward the camera

struct sample {
    double depth = -std::numeric_limits<double>::infinity(); // toward the camera
    vector3 normal;                                          // not of length 1
    const solid *shown = nullptr;
};

struct hit {
    double distance = 0;
    vector3 normal;
};

// All shapes are met in their own space, in which they fill the cube from -1 to 1. The ray's
// parameter is the same in both spaces; the nearest hit is the largest one, as it runs to the camera.
bool meet_ball(const vector3 &o, const vector3 &d, hit &result)
{
    const double a = dot(d, d), b = dot(o, d), c = dot(o, o) - 1;
    const double root = b * b - a * c;
    if (root < 0)
        return false;
    result.distance = (-b + std::sqrt(root)) / a;
    result.normal = o + d * result.distance;
    return true;
}

bool meet_box(const vector3 &o, const vector3 &d, hit &result)
{
    const double from[3] = {o.x, o.y, o.z}, along[3] = {d.x, d.y, d.z};
    double first = -std::numeric_limits<double>::infinity(), last = -first;
    int side = 0;
    for (int i = 0; i < 3; ++i) {
        if (along[i] == 0) {
            if (std::abs(from[i]) > 1)
                return false;
            continue;
        }
        const double t0 = (-1 - from[i]) / along[i], t1 = (1 - from[i]) / along[i];
        first = std::max(first, std::min(t0, t1));
        if (std::max(t0, t1) < last) {
            last = std::max(t0, t1);
            side = i;
        }
    }
    if (first > last)
        return false;
    double normal[3] = {};
    normal[side] = along[side] > 0 ? 1 : -1;
    result = {last, {normal[0], normal[1], normal[2]}};
    return true;
}

// Around z, with radius 1 at z = -1 and the taper at z = 1.
bool meet_cone(const vector3 &o, const vector3 &d, double taper, hit &result)
{
    bool is_met = false;
    const auto keep = [&](double distance, const vector3 &normal) {
        if (!is_met || distance > result.distance)
            result = {distance, normal};
        is_met = true;
    };
    const double slope = (taper - 1) / 2, middle = (taper + 1) / 2;
    const double r = middle + slope * o.z, dr = slope * d.z;
    const double a = d.x * d.x + d.y * d.y - dr * dr, b = o.x * d.x + o.y * d.y - r * dr, c = o.x * o.x + o.y * o.y - r * r;
    const double root = b * b - a * c;
    if (a != 0 && root >= 0)
        for (const double sign : {1.0, -1.0}) {
            const double distance = (-b + sign * std::sqrt(root)) / a;
            const vector3 p = o + d * distance;
            if (std::abs(p.z) <= 1)
                keep(distance, {p.x, p.y, -slope * (middle + slope * p.z)});
        }
    if (d.z != 0)
        for (const double end : {1.0, -1.0}) {
            const double distance = (end - o.z) / d.z;
            const vector3 p = o + d * distance;
            const double radius = end > 0 ? taper : 1;
            if (p.x * p.x + p.y * p.y <= radius * radius)
                keep(distance, {0, 0, end});
        }
    return is_met;
}

struct sample_grid {
    const camera &from;
    int32_t left, top, width, height; // in pixels, from the model's origin; y runs down
    std::vector<sample> grid;

    sample_grid(const model &figure, const camera &c) : from(c)
    {
        double x0 = 0, x1 = 0, y0 = 0, y1 = 0;
        for (const solid &s : figure.solids) {
            const vector3 extent = get_extent(s);
            const double x = dot(s.center, from.right), y = -dot(s.center, from.up);
            x0 = std::min(x0, x - extent.x), x1 = std::max(x1, x + extent.x);
            y0 = std::min(y0, y - extent.y), y1 = std::max(y1, y + extent.y);
        }
        left = static_cast<int32_t>(std::floor(x0)) - 1;
        top = static_cast<int32_t>(std::floor(y0)) - 1;
        width = static_cast<int32_t>(std::ceil(x1)) + 2 - left;
        height = static_cast<int32_t>(std::ceil(y1)) + 2 - top;
        grid.resize(static_cast<size_t>(width * height * samples * samples));
    }

    vector3 get_extent(const solid &s) const // on the screen, to each side of the centre
    {
        vector3 extent;
        for (const vector3 &axis : s.half_axes) {
            extent.x += std::abs(dot(axis, from.right));
            extent.y += std::abs(dot(axis, from.up));
        }
        return extent;
    }

    // How far the shape itself reaches from its centre, which is less than its corners span.
    static double get_reach(const solid &s, const vector3 &side)
    {
        const double a = std::abs(dot(s.half_axes[0], side)), b = std::abs(dot(s.half_axes[1], side)),
                     c = std::abs(dot(s.half_axes[2], side));
        return s.shape == solid::ball ? std::sqrt(a * a + b * b + c * c)
            : s.shape == solid::cone  ? std::sqrt(a * a + b * b) + c
                                      : a + b + c;
    }

    double get_front(const solid &s) const // no point of it is nearer to the camera
    {
        constexpr double rounding = 1e-6;
        return dot(s.center, from.toward) + get_reach(s, from.toward) + rounding;
    }

    sample &at(int32_t x, int32_t y) { return grid[static_cast<size_t>(y * width * samples + x)]; }

    void draw(const solid &s)
    {
        vector3 to_local[3];
        for (int i = 0; i < 3; ++i)
            to_local[i] = s.half_axes[i] * (1 / dot(s.half_axes[i], s.half_axes[i]));
        const auto localize = [&](const vector3 &v) {
            return vector3{dot(v, to_local[0]), dot(v, to_local[1]), dot(v, to_local[2])};
        };
        const vector3 direction = localize(from.toward);

        const vector3 extent = {get_reach(s, from.right), get_reach(s, from.up)};
        const double front = get_front(s), center_depth = dot(s.center, from.toward);
        const double center_x = (dot(s.center, from.right) - left) * samples,
                     center_y = (-dot(s.center, from.up) - top) * samples;
        const auto first = [](double center, double size) {
            return std::max(0, static_cast<int32_t>(std::floor(center - size * samples)));
        };
        const auto last = [](double center, double size, int32_t limit) {
            return std::min(limit * samples - 1, static_cast<int32_t>(std::ceil(center + size * samples)));
        };
        for (int32_t y = first(center_y, extent.y); y <= last(center_y, extent.y, height); ++y)
            for (int32_t x = first(center_x, extent.x); x <= last(center_x, extent.x, width); ++x) {
                sample &seen = at(x, y);
                if (seen.depth > front)
                    continue;
                const vector3 start =
                    from.right * ((x + 0.5 - center_x) / samples) - from.up * ((y + 0.5 - center_y) / samples);
                const vector3 origin = localize(start);
                hit found;
                const bool is_met = s.shape == solid::ball ? meet_ball(origin, direction, found)
                    : s.shape == solid::box                ? meet_box(origin, direction, found)
                                                           : meet_cone(origin, direction, s.taper, found);
                const double depth = found.distance + center_depth;
                // Of parts that meet in one surface the first one of the model is seen.
                if (!is_met || depth < seen.depth || (depth == seen.depth && &s > seen.shown))
                    continue;
                seen = {depth, to_local[0] * found.normal.x + to_local[1] * found.normal.y + to_local[2] * found.normal.z, &s};
            }
    }

    double get_shade(const sample &seen) const
    {
        const vector3 world_normal = normalize(seen.normal);
        const vector3 normal = {dot(world_normal, from.right), dot(world_normal, from.up), dot(world_normal, from.toward)};
        const double facing = dot(normal, light);
        double shade = 3.2 + 2.2 * (normal.y + 1) / 2 + 8.2 * std::max(0.0, facing);
        const double mirrored = std::max(0.0, 2 * facing * normal.z - light.z);
        const double squared = mirrored * mirrored;
        shade += 14 * looks[seen.shown->made_of].gloss * squared * squared * squared;
        return shade + seen.shown->brightness;
    }
};

struct pixel {
    double depth = 0, shade = 0;
    uint8_t made_of = 0;
    bool is_covered = false;
};

// The material that fills most of a pixel has it whole: drawn pixels, not blurred ones.
pixel get_pixel(sample_grid &drawn, int32_t x, int32_t y)
{
    std::array<int32_t, number_of_materials> counts = {};
    int32_t covered = 0;
    for (int32_t i = 0; i < samples * samples; ++i)
        if (const sample &s = drawn.at(x * samples + i % samples, y * samples + i / samples); s.shown) {
            ++counts[s.shown->made_of];
            ++covered;
        }
    pixel result;
    if (covered * 5 < samples * samples * 2)
        return result;
    result.is_covered = true;
    result.made_of = static_cast<uint8_t>(std::max_element(counts.begin(), counts.end()) - counts.begin());
    for (int32_t i = 0; i < samples * samples; ++i)
        if (const sample &s = drawn.at(x * samples + i % samples, y * samples + i / samples);
            s.shown && s.shown->made_of == result.made_of) {
            result.shade += drawn.get_shade(s) / counts[result.made_of];
            result.depth += s.depth / counts[result.made_of];
        }
    return result;
}

// Edges are drawn as a pen would: darker away from the light, and where one part passes before another.
double get_edge_shade(const std::vector<pixel> &pixels, int32_t width, int32_t height, int32_t x, int32_t y)
{
    constexpr double overlap = 3;
    const pixel &self = pixels[static_cast<size_t>(y * width + x)];
    const struct {
        int32_t dx, dy;
        double outline;
    } sides[] = {{-1, 0, 1.5}, {0, -1, 1}, {1, 0, 3.5}, {0, 1, 4}};
    double darkest = 0;
    for (const auto &side : sides) {
        const int32_t nx = x + side.dx, ny = y + side.dy;
        const bool is_inside = nx >= 0 && ny >= 0 && nx < width && ny < height;
        const pixel neighbor = is_inside ? pixels[static_cast<size_t>(ny * width + nx)] : pixel{};
        if (!neighbor.is_covered)
            darkest = std::max(darkest, side.outline);
        else if (neighbor.depth > self.depth + overlap)
            darkest = std::max(darkest, 3.0);
    }
    return darkest;
}

picture crop(const picture &whole)
{
    int32_t x0 = whole.width, x1 = 0, y0 = whole.height, y1 = 0; // of what is not transparent
    for (int32_t y = 0; y < whole.height; ++y)
        for (int32_t x = 0; x < whole.width; ++x)
            if (whole.pixels[static_cast<size_t>(y * whole.width + x)]) {
                x0 = std::min(x0, x), x1 = std::max(x1, x + 1);
                y0 = std::min(y0, y), y1 = std::max(y1, y + 1);
            }
    return cut_picture(whole, x0, y0, std::max(1, x1 - x0), std::max(1, y1 - y0));
}

} // namespace

double sine(double degrees)
{
    double turn = degrees / 360;
    turn -= std::floor(turn + 0.5); // -0.5 to 0.5
    if (turn > 0.25)
        turn = 0.5 - turn;
    if (turn < -0.25)
        turn = -0.5 - turn;
    const double x = turn * 6.283185307179586, s = x * x;
    return x * (1 - s / 6 * (1 - s / 20 * (1 - s / 42 * (1 - s / 72 * (1 - s / 110)))));
}

placement placement::turned(double yaw, double pitch, double roll) const
{
    const auto turn = [](vector3 &a, vector3 &b, double angle) { // a toward b
        const vector3 old = a;
        a = old * cosine(angle) + b * sine(angle);
        b = b * cosine(angle) - old * sine(angle);
    };
    placement result = *this;
    turn(result.forward, result.left, yaw);
    turn(result.up, result.forward, pitch);
    turn(result.left, result.up, roll);
    return result;
}

vask::color_table make_palette()
{
    vask::color_table palette = {};
    palette.color_count = vask::maximum_colors;
    for (int32_t i = 0; i < vask::maximum_colors; ++i) {
        const int32_t shade = i % shades_per_material, step = std::min(shade / 5, 2), part = shade - step * 5;
        const auto &from = looks[i / shades_per_material].colors[step], &to = looks[i / shades_per_material].colors[step + 1];
        const auto channel = [&](int c) { return static_cast<uint16_t>((from[c] * (5 - part) + to[c] * part) * 257 / 5); };
        palette.colors[i] = {channel(0), channel(1), channel(2), 0};
    }
    return palette;
}

void model::add_ball(const vector3 &center, double radius, material m, int brightness)
{
    add_egg({center}, {radius, radius, radius}, m, brightness);
}

void model::add_egg(const placement &at, const vector3 &radii, material m, int brightness)
{
    solids.push_back({solid::ball, m, static_cast<int8_t>(brightness), at.origin,
        {at.forward * radii.x, at.left * radii.y, at.up * radii.z}, 1});
}

void model::add_box(const placement &at, const vector3 &half_sizes, material m, int brightness)
{
    solids.push_back({solid::box, m, static_cast<int8_t>(brightness), at.origin,
        {at.forward * half_sizes.x, at.left * half_sizes.y, at.up * half_sizes.z}, 1});
}

void model::add_cone(
    const vector3 &start, const vector3 &end, double start_radius, double end_radius, material m, int brightness)
{
    if (start_radius < end_radius)
        return add_cone(end, start, end_radius, start_radius, m, brightness);
    const vector3 along = (end - start) * 0.5;
    if (dot(along, along) == 0)
        return;
    const vector3 other = std::abs(along.z) > std::abs(along.x) ? vector3{1, 0, 0} : vector3{0, 0, 1};
    const vector3 side = normalize(cross(along, other)), second = normalize(cross(along, side));
    solids.push_back({solid::cone, m, static_cast<int8_t>(brightness), start + along,
        {side * start_radius, second * start_radius, along}, end_radius / start_radius});
}

void model::add_limb(
    const vector3 &start, const vector3 &end, double start_radius, double end_radius, material m, int brightness)
{
    add_ball(start, start_radius, m, brightness);
    add_ball(end, end_radius, m, brightness);
    add_cone(start, end, start_radius, end_radius, m, brightness);
}

void model::scale(double factor)
{
    key_point = key_point * factor;
    for (solid &s : solids) {
        s.center = s.center * factor;
        for (vector3 &axis : s.half_axes)
            axis = axis * factor;
    }
}

void model::place(const placement &at)
{
    key_point = at.point(key_point);
    for (solid &s : solids) {
        s.center = at.point(s.center);
        for (vector3 &axis : s.half_axes)
            axis = at.direction(axis);
    }
}

void model::sink_down(double height)
{
    const auto shade = static_cast<int8_t>(8 * (1 - height)); // what lies catches more light: its colours would wash out
    for (solid &s : solids) {
        s.brightness = static_cast<int8_t>(s.brightness - shade);
        double below = 0; // how far its lowest point lies below its centre
        for (vector3 &axis : s.half_axes) {
            if (std::abs(axis.z) > 0.8 * length(axis))
                axis = axis * height;
            below += axis.z * axis.z;
        }
        s.center.z = std::max(s.center.z * height, std::sqrt(below));
    }
}

picture cut_picture(const picture &whole, int32_t left, int32_t top, int32_t width, int32_t height)
{
    picture result = whole;
    result.width = width;
    result.height = height;
    result.origin_x -= left, result.key_point_x -= left;
    result.origin_y -= top, result.key_point_y -= top;
    result.pixels.assign(static_cast<size_t>(width * height), 0);
    for (int32_t y = std::max(0, top); y < std::min(top + height, whole.height); ++y)
        for (int32_t x = std::max(0, left); x < std::min(left + width, whole.width); ++x)
            result.pixels[static_cast<size_t>((y - top) * width + x - left)] =
                whole.pixels[static_cast<size_t>(y * whole.width + x)];
    return result;
}

camera::camera(double angle, double elevation)
    : toward{cosine(angle) * cosine(elevation), sine(angle) * cosine(elevation), sine(elevation)}, right{-sine(angle),
                                                                                                       cosine(angle), 0},
      up(cross(toward, right))
{
}

picture draw_model(const model &figure, const camera &from)
{
    sample_grid drawn(figure, from);
    std::vector<const solid *> nearest_first; // most of the others are hidden then, and quickly passed over
    for (const solid &s : figure.solids)
        nearest_first.push_back(&s);
    std::ranges::sort(nearest_first, std::greater(), [&](const solid *s) { return drawn.get_front(*s); });
    for (const solid *s : nearest_first)
        drawn.draw(*s);

    std::vector<pixel> pixels;
    for (int32_t y = 0; y < drawn.height; ++y)
        for (int32_t x = 0; x < drawn.width; ++x)
            pixels.push_back(get_pixel(drawn, x, y));

    picture result = {drawn.width, drawn.height, -drawn.left, -drawn.top, -drawn.left, -drawn.top, {}};
    result.key_point_x += static_cast<int32_t>(std::floor(dot(figure.key_point, from.right) + 0.5));
    result.key_point_y -= static_cast<int32_t>(std::floor(dot(figure.key_point, from.up) + 0.5));
    for (int32_t y = 0; y < drawn.height; ++y)
        for (int32_t x = 0; x < drawn.width; ++x) {
            const pixel &p = pixels[static_cast<size_t>(y * drawn.width + x)];
            const double shade = p.shade - get_edge_shade(pixels, drawn.width, drawn.height, x, y);
            const int32_t darkest = p.made_of == ink ? 1 : 0;
            const int32_t index = std::clamp(static_cast<int32_t>(std::floor(shade + 0.5)), darkest, shades_per_material - 1);
            result.pixels.push_back(p.is_covered ? static_cast<uint8_t>(p.made_of * shades_per_material + index) : 0);
        }
    return crop(result);
}

} // namespace starter_game
