// Pictures of simple solids.
//
// Figures, trees and buildings are modelled from balls, limbs, cones and boxes, and drawn from any
// side in one light and one palette. The same bytes come out on every machine: the arithmetic is only
// + - * / and square roots, which are rounded alike everywhere, and sines come from here.
//
// x is forward, y to the left, z up; one unit is one pixel.
#pragma once

#include "images/colors.h"

#include <cmath>
#include <cstdint>
#include <vector>

namespace starter_game {

struct vector3 {
    double x = 0, y = 0, z = 0;
};
constexpr vector3 operator+(const vector3 &a, const vector3 &b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr vector3 operator-(const vector3 &a, const vector3 &b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr vector3 operator*(const vector3 &a, double s) { return {a.x * s, a.y * s, a.z * s}; }
constexpr double dot(const vector3 &a, const vector3 &b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr vector3 cross(const vector3 &a, const vector3 &b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline double length(const vector3 &a) { return std::sqrt(dot(a, a)); }
inline vector3 normalize(const vector3 &a) { return a * (1 / length(a)); }
constexpr vector3 mix(const vector3 &a, const vector3 &b, double t) { return a + (b - a) * t; }

double sine(double degrees);
inline double cosine(double degrees) { return sine(degrees + 90); }

// A place and three directions: where a part of a model stands and how it is turned.
struct placement {
    vector3 origin;
    vector3 forward = {1, 0, 0}, left = {0, 1, 0}, up = {0, 0, 1};

    constexpr vector3 direction(const vector3 &v) const { return forward * v.x + left * v.y + up * v.z; }
    constexpr vector3 point(const vector3 &v) const { return origin + direction(v); }

    // Turned within itself: to the left, forward (bowing), and over its right side.
    placement turned(double yaw, double pitch, double roll) const;
    placement moved(const vector3 &v) const { return {point(v), forward, left, up}; }
};

// Each material is a row of 16 shades in the palette, from dark to bright.
enum material : uint8_t {
    ink, // black to grey; its darkest is the transparent colour
    skin,
    leather,
    hair,
    steel,
    linen,
    primary_cloth,   // takes the player's primary colour
    secondary_cloth, // takes the player's secondary colour
    gold,
    wood,
    iron,
    leaves,
    bark,
    stone,
    tiles,
    fire,
    number_of_materials,
};
constexpr int32_t shades_per_material = 16;

vask::color_table make_palette();

struct solid {
    enum shape : uint8_t { ball, cone, box } shape;
    material made_of;
    int8_t brightness; // shades added
    vector3 center;
    vector3 half_axes[3];
    double taper; // a cone's end radius, of its start radius
};

struct model {
    std::vector<solid> solids;
    vector3 key_point; // where arrows start

    void add_ball(const vector3 &center, double radius, material m, int brightness = 0);
    void add_egg(const placement &at, const vector3 &radii, material m, int brightness = 0);
    void add_box(const placement &at, const vector3 &half_sizes, material m, int brightness = 0);
    void add_cone(
        const vector3 &start, const vector3 &end, double start_radius, double end_radius, material m, int brightness = 0);
    void add_limb(
        const vector3 &start, const vector3 &end, double start_radius, double end_radius, material m, int brightness = 0);
    void scale(double factor);
    void place(const placement &at); // as a whole, from the origin
    void sink_down(double height);   // of what it was; each part by itself, and none into the ground
};

struct picture {
    int32_t width = 0, height = 0;
    int32_t origin_x = 0, origin_y = 0; // the pixel at the model's origin
    int32_t key_point_x = 0, key_point_y = 0;
    std::vector<uint8_t> pixels; // palette indexes; 0 is transparent
};

// The camera looks down on the model as the player does, from the given angle to the left of forward.
struct camera {
    vector3 toward, right, up; // toward the camera
    explicit camera(double angle, double elevation = 26);
};
picture draw_model(const model &figure, const camera &from);
picture cut_picture(const picture &whole, int32_t left, int32_t top, int32_t width, int32_t height); // may reach beyond it

} // namespace starter_game
