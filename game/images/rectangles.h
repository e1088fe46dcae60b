// Points and rectangles on the screen, in pixels.
//
// A rectangle covers left to right - 1 and top to bottom - 1; it is empty when a side meets or
// passes the opposite one.
//
// Today's programs don't call set_point, fit_rect and rect_contains_rect.
#pragma once

#include <cstdint>

namespace vask {

struct point2d {
    int16_t x, y;
    bool operator==(const point2d &) const = default;
};

struct rectangle {
    int16_t top, left, bottom, right;
    bool operator==(const rectangle &) const = default;
};

constexpr int16_t rect_width(const rectangle &r) { return static_cast<int16_t>(r.right - r.left); }
constexpr int16_t rect_height(const rectangle &r) { return static_cast<int16_t>(r.bottom - r.top); }
constexpr bool rect_is_empty(const rectangle &r) { return r.left >= r.right || r.top >= r.bottom; }

constexpr rectangle make_rect(int32_t left, int32_t top, int32_t width, int32_t height)
{
    return {static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(top + height),
        static_cast<int16_t>(left + width)};
}
rectangle &set_rect(rectangle &r, int16_t left, int16_t top, int16_t right, int16_t bottom);
rectangle &offset_rect(rectangle &r, int16_t dx, int16_t dy);
rectangle &inset_rect(rectangle &r, int16_t dx, int16_t dy); // negative values grow it
void set_point(point2d &point, int16_t x, int16_t y);
void offset_point(point2d &point, int16_t dx, int16_t dy);

enum centering : int16_t {
    center_in_middle,
    center_in_upper_third, // a third of the free height above, as dialogs stand
};
void center_rect(const rectangle &bounds, const rectangle &r, rectangle &result, int16_t mode);

// The largest rectangle of the shape's proportions inside the bounds, scaled (256 is 1.0), centred.
void fit_rect(const rectangle &bounds, const rectangle &shape, rectangle &result, int16_t scale);

// False when they don't meet, and the result stays as it was. The result may be a or b.
bool intersect_rect(const rectangle &a, const rectangle &b, rectangle &result);

bool point_in_rect(const rectangle &r, const point2d &point);
bool rect_contains_rect(const rectangle &outer, const rectangle &inner); // edges may coincide

} // namespace vask
