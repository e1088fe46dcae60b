#include "images/rectangles.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int16_t cut(int32_t value) { return static_cast<int16_t>(value); }

rectangle place(int32_t left, int32_t top, int32_t width, int32_t height)
{
    return {cut(top), cut(left), cut(top + height), cut(left + width)};
}

} // namespace

rectangle &set_rect(rectangle &r, int16_t left, int16_t top, int16_t right, int16_t bottom)
{
    return r = {top, left, bottom, right};
}

rectangle &offset_rect(rectangle &r, int16_t dx, int16_t dy)
{
    return r = {cut(r.top + dy), cut(r.left + dx), cut(r.bottom + dy), cut(r.right + dx)};
}

rectangle &inset_rect(rectangle &r, int16_t dx, int16_t dy)
{
    return r = {cut(r.top + dy), cut(r.left + dx), cut(r.bottom - dy), cut(r.right - dx)};
}

void set_point(point2d &point, int16_t x, int16_t y) { point = {x, y}; }

void offset_point(point2d &point, int16_t dx, int16_t dy) { point = {cut(point.x + dx), cut(point.y + dy)}; }

void center_rect(const rectangle &bounds, const rectangle &r, rectangle &result, int16_t mode)
{
    int32_t width = rect_width(r), height = rect_height(r);
    int32_t left = bounds.left + rect_width(bounds) / 2 - width / 2;
    if (mode == center_in_middle)
        result = place(left, bounds.top + rect_height(bounds) / 2 - height / 2, width, height);
    else if (mode == center_in_upper_third)
        result = place(left, bounds.top + (rect_height(bounds) - height) / 3, width, height);
    else
        result = r;
}

void fit_rect(const rectangle &bounds, const rectangle &shape, rectangle &result, int16_t scale)
{
    int32_t bounds_width = rect_width(bounds), bounds_height = rect_height(bounds);
    int32_t shape_width = rect_width(shape), shape_height = rect_height(shape);
    int32_t width = bounds_width, height = bounds_height;
    if (shape_width * bounds_height <= shape_height * bounds_width)
        width = shape_height ? shape_width * bounds_height / shape_height : 0;
    else
        height = shape_width ? shape_height * bounds_width / shape_width : 0;
    width = width * scale >> 8;
    height = height * scale >> 8;
    result = place(bounds.left + (bounds_width - width) / 2, bounds.top + (bounds_height - height) / 2, width, height);
}

bool intersect_rect(const rectangle &a, const rectangle &b, rectangle &result)
{
    rectangle common = {
        std::max(a.top, b.top), std::max(a.left, b.left), std::min(a.bottom, b.bottom), std::min(a.right, b.right)};
    if (rect_is_empty(common))
        return false;
    result = common;
    return true;
}

bool point_in_rect(const rectangle &r, const point2d &point)
{
    return r.left <= point.x && point.x < r.right && r.top <= point.y && point.y < r.bottom;
}

bool rect_contains_rect(const rectangle &outer, const rectangle &inner)
{
    return outer.left <= inner.left && inner.right <= outer.right && outer.top <= inner.top && inner.bottom <= outer.bottom;
}

} // namespace vask
