#include "cseries/world_math.h"

#include "cseries/vector_math.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <iterator>
#include <utility>

namespace vask {

trig_tables world_trig;
random_stream game_random_stream, local_random_stream;

namespace {

constexpr int32_t trig_entries = 1024;
constexpr int32_t entries_per_quarter = trig_entries / 4;

// The arctangent's search.
//
// Within each quarter of the table the tangents rise strictly, so the nearest entry is told by how many
// of the borders between neighbours a value has reached. The value's size, cut to its highest six bits,
// leads to a number of borders that it has certainly reached; at most three more can follow.
struct tangent_search {
    static constexpr int32_t sizes = 27 * 32 + 32;
    static constexpr int32_t furthest_step = 3;
    int32_t borders[4][entries_per_quarter + furthest_step - 1];
    uint8_t reached[4][sizes];

    static int32_t get_size(uint32_t magnitude)
    {
        const int32_t shift = std::max(static_cast<int32_t>(std::bit_width(magnitude)) - 6, 0);
        return shift * 32 + static_cast<int32_t>(magnitude >> shift);
    }
};

tangent_search search;

void build_tangent_search()
{
    for (int32_t quarter = 0; quarter < 4; ++quarter) {
        // A value halfway between two entries belongs to the upper one; only what lies above the last
        // entry of the quarter belongs to the next quarter.
        int32_t *borders = search.borders[quarter];
        const int32_t *tangents = world_trig.tangent + quarter * entries_per_quarter;
        const int32_t last = entries_per_quarter - 1;
        for (int32_t i = 0; i < last; ++i)
            borders[i] = static_cast<int32_t>((int64_t{tangents[i]} + tangents[i + 1] + 1) >> 1);
        borders[last] = tangents[last] + 1;
        std::fill(borders + entries_per_quarter, std::end(search.borders[quarter]), INT32_MAX);

        // The values of the second and fourth quarter are negative: the largest sizes come first.
        const bool is_negative = quarter & 1;
        for (int32_t size = 0; size < tangent_search::sizes; ++size) {
            const int32_t shift = std::max(size / 32 - 1, 0);
            const int64_t smallest = static_cast<int64_t>(size - shift * 32) << shift;
            const int64_t largest = smallest + (int64_t{1} << shift) - 1;
            const int64_t lowest_value = is_negative ? -largest : smallest;
            const auto reached = std::upper_bound(borders, borders + last, lowest_value) - borders;
            search.reached[quarter][size] = static_cast<uint8_t>(reached);
        }
    }
}

// Sines and cosines of a matrix, cut toward zero; quarter turns are exact. C libraries differ in the last
// digits of a sine, but that of no angle, here or in the tables, lies so near to where it would be cut
// otherwise: the nearest is 0.000008 away.
std::pair<int32_t, int32_t> get_sine_and_cosine(double radians)
{
    const double quarter = 2 * std::atan(1.0);
    constexpr int32_t exact[5] = {0, trig_one, 0, -trig_one, 0};
    for (int turn = 0; turn < 4; ++turn)
        if (std::fabs(radians - turn * quarter) < 1.0 / 65536)
            return {exact[turn], exact[turn + 1]};
    return {static_cast<int32_t>(std::sin(radians) * trig_one), static_cast<int32_t>(std::cos(radians) * trig_one)};
}

int32_t dot_product(const world_vector3d &u, const world_vector3d &v)
{
    return wrap_add(wrap_add(u.i * v.i, u.j * v.j), u.k * v.k);
}

world_vector3d cross_product(const world_vector3d &u, const world_vector3d &v, int32_t shift)
{
    return {static_cast<int16_t>(wrap_subtract(u.j * v.k, u.k * v.j) >> shift),
        static_cast<int16_t>(wrap_subtract(u.k * v.i, u.i * v.k) >> shift),
        static_cast<int16_t>(wrap_subtract(u.i * v.j, u.j * v.i) >> shift)};
}

world_matrix transpose(const world_matrix &matrix)
{
    const auto &[a, b, c] = matrix.rows;
    return {{{a.i, b.i, c.i}, {a.j, b.j, c.j}, {a.k, b.k, c.k}}};
}

uint32_t square(int32_t value) { return static_cast<uint32_t>(value) * static_cast<uint32_t>(value); }

// The table index nearest to the value, from a start near it; direction is 1 where the table rises,
// -1 where it falls. Negative indexes count from the table's end.
int32_t find_in_table(const int16_t *table, int32_t index, int32_t value, int32_t direction)
{
    auto difference_at = [&](int32_t i) { return table[i & (trig_entries - 1)] - value; };
    int32_t difference = difference_at(index);
    if (!difference)
        return index;
    const bool starts_above = difference > 0;
    const int32_t step = starts_above ? -direction : direction;
    for (;;) {
        const int32_t previous = difference;
        index += step;
        difference = difference_at(index);
        if (!difference)
            return index;
        if ((difference > 0) != starts_above)
            return std::abs(difference) > std::abs(previous) ? index - step : index;
    }
}

} // namespace

void initialize_world_math()
{
    initialize_vector_math();
    initialize_trig_tables();
}

void initialize_trig_tables()
{
    const double two_pi = 8 * std::atan(1.0);
    for (int32_t i = 0; i < trig_entries; ++i) {
        const double radians = i * two_pi / trig_entries;
        world_trig.sine[i] = static_cast<int16_t>(0.5 + trig_one * std::sin(radians));
        world_trig.cosine[i] = static_cast<int16_t>(0.5 + trig_one * std::cos(radians));
    }
    constexpr int16_t exact[5] = {0, trig_one, 0, -trig_one, 0};
    for (int32_t quarter = 0; quarter < 4; ++quarter) {
        world_trig.sine[quarter * entries_per_quarter] = exact[quarter];
        world_trig.cosine[quarter * entries_per_quarter] = exact[quarter + 1];
    }
    for (int32_t i = 0; i < trig_entries; ++i)
        world_trig.tangent[i] = world_trig.cosine[i] ? world_trig.sine[i] * trig_one / world_trig.cosine[i] : INT32_MIN;
    build_tangent_search();
}

void rotate_point2d(world_point2d &point, const world_point2d &origin, angle a)
{
    const int32_t sine = sine_of(a), cosine = cosine_of(a);
    const int32_t dx = wrap_subtract(point.x, origin.x), dy = wrap_subtract(point.y, origin.y);
    point.x = wrap_add(origin.x, wrap_add(wrap_multiply(cosine, dx), wrap_multiply(sine, dy)) >> 14);
    point.y = wrap_add(origin.y, wrap_subtract(wrap_multiply(cosine, dy), wrap_multiply(sine, dx)) >> 14);
}

void translate_point2d(world_point2d &point, world_distance distance, angle a)
{
    point.x = wrap_add(point.x, wrap_multiply(cosine_of(a), distance) >> 14);
    point.y = wrap_add(point.y, wrap_multiply(sine_of(a), distance) >> 14);
}

void translate_vector2d(world_vector2d &vector, world_distance distance, angle a)
{
    vector.i = static_cast<int16_t>(vector.i + (wrap_multiply(cosine_of(a), distance) >> 14));
    vector.j = static_cast<int16_t>(vector.j + (wrap_multiply(sine_of(a), distance) >> 14));
}

void translate_point3d(world_point3d &point, world_distance distance, angle facing, angle elevation)
{
    const int32_t horizontal = wrap_multiply(cosine_of(elevation), distance) >> 14;
    point.x = wrap_add(point.x, wrap_multiply(cosine_of(facing), horizontal) >> 14);
    point.y = wrap_add(point.y, wrap_multiply(sine_of(facing), horizontal) >> 14);
    point.z = wrap_add(point.z, wrap_multiply(sine_of(elevation), distance) >> 14);
}

void build_vector3d(world_vector3d &result, int32_t magnitude, angle facing, angle elevation)
{
    world_point3d end = {};
    translate_point3d(end, magnitude, facing, elevation);
    result = {static_cast<int16_t>(end.x), static_cast<int16_t>(end.y), static_cast<int16_t>(end.z)};
}

void build_vector3d_toward(world_vector3d &result, const world_point3d &target, const world_point3d &origin, int32_t magnitude)
{
    const int32_t dx = wrap_subtract(target.x, origin.x);
    const int32_t dy = wrap_subtract(target.y, origin.y);
    const int32_t dz = wrap_subtract(target.z, origin.z);
    const int32_t length = std::max(integer_square_root(square(dx) + square(dy) + square(dz)), 1);
    result.i = static_cast<int16_t>(wrap_multiply(dx, magnitude) / length);
    result.j = static_cast<int16_t>(wrap_multiply(dy, magnitude) / length);
    result.k = static_cast<int16_t>(wrap_multiply(dz, magnitude) / length);
}

int32_t vector3d_magnitude(const world_vector3d &vector)
{
    return integer_square_root(square(vector.i) + square(vector.j) + square(vector.k));
}

int32_t world_dot_product3d(const world_vector3d &u, const world_vector3d &v) { return dot_product(u, v) >> 9; }
int32_t direction_dot_product3d(const world_vector3d &u, const world_vector3d &v) { return dot_product(u, v) >> 14; }

void world_cross_product3d(const world_vector3d &u, const world_vector3d &v, world_vector3d &result)
{
    result = cross_product(u, v, 9);
}

void direction_cross_product3d(const world_vector3d &u, const world_vector3d &v, world_vector3d &result)
{
    result = cross_product(u, v, 14);
}

void reflect_vector3d(const world_vector3d &vector, const world_vector3d &normal, world_vector3d &result)
{
    const int32_t projection = direction_dot_product3d(vector, normal);
    result = {static_cast<int16_t>(vector.i - (wrap_multiply(projection, normal.i) >> 13)),
        static_cast<int16_t>(vector.j - (wrap_multiply(projection, normal.j) >> 13)),
        static_cast<int16_t>(vector.k - (wrap_multiply(projection, normal.k) >> 13))};
}

void normalize_vector3d_to_256(world_vector3d &vector)
{
    const int32_t length = vector3d_magnitude(vector);
    if (!length)
        return;
    vector = {static_cast<int16_t>(vector.i * 256 / length), static_cast<int16_t>(vector.j * 256 / length),
        static_cast<int16_t>(vector.k * 256 / length)};
}

void normalize_fixed_vector3d(fixed_vector3d &vector)
{
    const world_vector3d coarse = {
        static_cast<int16_t>(vector.i >> 8), static_cast<int16_t>(vector.j >> 8), static_cast<int16_t>(vector.k >> 8)};
    const double length = vector3d_magnitude(coarse) / 256.0;
    if (length == 0)
        return;
    auto scale = [length](fixed component) {
        return static_cast<fixed>(static_cast<int64_t>(component / 65536.0 / length * 65536));
    };
    vector = {scale(vector.i), scale(vector.j), scale(vector.k)};
}

int32_t evaluate_plane(const world_vector3d &normal, int32_t constant, const world_vector3d &point)
{
    return wrap_add(dot_product(normal, point), constant);
}

bool point_in_box3d(const int16_t box[6], const int16_t point[3])
{
    for (int axis = 0; axis < 3; ++axis)
        if (point[axis] < box[axis] || point[axis] >= box[axis + 3])
            return false;
    return true;
}

void set_point2d(world_point2d &point, int32_t x, int32_t y) { point = {x, y}; }
void set_vector2d(world_vector2d &vector, int16_t i, int16_t j) { vector = {i, j}; }
void set_point3d(world_point3d &point, int32_t x, int32_t y, int32_t z) { point = {x, y, z}; }
void set_vector3d(world_vector3d &vector, int16_t i, int16_t j, int16_t k) { vector = {i, j, k}; }
void assign_vector3d(world_vector3d &vector, const world_vector3d &source) { vector = source; }

void transpose_transform_vector3d(world_vector3d &result, const world_matrix &matrix, const world_vector3d &vector)
{
    const world_matrix columns = transpose(matrix);
    result = {static_cast<int16_t>(direction_dot_product3d(columns.rows[0], vector)),
        static_cast<int16_t>(direction_dot_product3d(columns.rows[1], vector)),
        static_cast<int16_t>(direction_dot_product3d(columns.rows[2], vector))};
}

void build_matrix_from_vectors(world_matrix &result, const world_vector3d &u, const world_vector3d &v)
{
    result = {{u, cross_product(v, u, 14), v}};
}

void build_transposed_matrix_from_vectors(world_matrix &result, const world_vector3d &u, const world_vector3d &v)
{
    result = transpose({{u, cross_product(v, u, 14), v}});
}

void build_rotation_matrix(world_matrix &result, angle a, angle b)
{
    // Placed models depend on every bit: the second angle is rounded to single precision, the sines
    // are those of double precision.
    const double two_pi = 8 * std::atan(1.0);
    const auto [sa, ca] = get_sine_and_cosine(a * two_pi / full_circle);
    const auto [sb, cb] = get_sine_and_cosine(static_cast<float>(b * two_pi / full_circle));
    auto entry = [](int32_t value) { return static_cast<int16_t>(value); };
    result.rows[0] = {entry(sa), entry(-(sb * ca) >> 14), entry(-(cb * ca) >> 14)};
    result.rows[1] = {entry(-ca), entry(-(sa * sb) >> 14), entry(-(cb * sa) >> 14)};
    result.rows[2] = {0, entry(cb), entry(-sb)};
}

void build_transposed_rotation_matrix(world_matrix &result, angle a, angle b)
{
    world_matrix matrix;
    build_rotation_matrix(matrix, a, b);
    result = transpose(matrix);
}

int32_t signed_angle_difference(int32_t from, int32_t to)
{
    int32_t difference = wrap_subtract(to, from);
    if (difference >= 32768)
        difference -= 65536;
    if (difference <= -32768)
        difference += 65536;
    return difference;
}

angle arctangent(int32_t x, int32_t y)
{
    if (x == 0)
        return y >= 0 ? quarter_circle : 3 * quarter_circle;
    const int32_t ratio = wrap_divide(wrap_multiply(y, trig_one), x);
    if (ratio == 0)
        return x >= 0 ? 0 : half_circle;

    const int32_t quarter = (y > 0 ? 0 : 2) + (ratio < 0);
    const uint32_t magnitude = static_cast<uint32_t>(wrap_absolute(ratio));
    const int32_t reached = search.reached[quarter][tangent_search::get_size(magnitude)];
    const int32_t *next = search.borders[quarter] + reached;
    const int32_t further = (next[0] <= ratio) + (next[1] <= ratio) + (next[2] <= ratio);
    return static_cast<angle>((quarter * entries_per_quarter + reached + further) * 64);
}

angle arcsine(int16_t value)
{
    if (value < -trig_one || value > trig_one)
        return 0;
    return static_cast<angle>(find_in_table(world_trig.sine, value >> 6, value, 1) * 64);
}

angle arccosine(int16_t value)
{
    if (value < -trig_one || value > trig_one)
        return 0;
    return static_cast<angle>(find_in_table(world_trig.cosine, (trig_one - value) >> 6, value, -1) * 64);
}

int32_t distance3d(const world_point3d &a, const world_point3d &b)
{
    const int32_t differences[3] = {wrap_subtract(b.x, a.x), wrap_subtract(b.y, a.y), wrap_subtract(b.z, a.z)};
    uint32_t sum = 0;
    for (const int32_t difference : differences) {
        if (difference >= 32767 || difference <= -32768)
            return 32767;
        sum += square(difference);
    }
    return integer_square_root(sum);
}

world_distance approximate_distance2d(const world_point2d &a, const world_point2d &b)
{
    const int32_t dx = wrap_absolute(wrap_subtract(b.x, a.x));
    const int32_t dy = wrap_absolute(wrap_subtract(b.y, a.y));
    return std::min(wrap_add(std::max(dx, dy), std::min(dx, dy) >> 1), maximum_world_distance());
}

bool project_point_on_segment2d(const world_point2d &point, const world_point2d &start, const world_point2d &end,
    world_point2d *projection, world_point2d *nearest)
{
    const int32_t ex = wrap_subtract(end.x, start.x), ey = wrap_subtract(end.y, start.y);
    const int32_t px = wrap_subtract(point.x, start.x), py = wrap_subtract(point.y, start.y);
    const int32_t length = wrap_add(wrap_multiply(ex, ex), wrap_multiply(ey, ey)) >> world_one_bits;
    world_point2d foot = end;
    int32_t position = world_one + 1;
    if (length) {
        position = wrap_divide(wrap_add(wrap_multiply(px, ex), wrap_multiply(py, ey)), length);
        foot = {wrap_add(start.x, wrap_multiply(position, ex) >> world_one_bits),
            wrap_add(start.y, wrap_multiply(position, ey) >> world_one_bits)};
    }
    if (projection)
        *projection = foot;
    if (nearest)
        *nearest = position < 0 ? start : position > world_one ? end : foot;
    return position >= 0 && position <= world_one;
}

bool nearest_point_on_segment2d(
    const world_point2d &point, const world_point2d &start, const world_point2d &end, world_point2d *nearest)
{
    return project_point_on_segment2d(point, start, end, nullptr, nearest);
}

bool point_in_convex_polygon(const world_point2d &point, const world_point2d *vertices, int16_t count, bool is_closed)
{
    auto scale_down = [](int32_t &x, int32_t &y) {
        auto is_far = [](int32_t value) { return value < -32767 || value > 32766; };
        if (is_far(x) || is_far(y)) {
            x >>= world_one_bits;
            y >>= world_one_bits;
        }
    };
    auto is_outside = [&](const world_point2d &start, const world_point2d &end) {
        int32_t ex = wrap_subtract(end.x, start.x), ey = wrap_subtract(end.y, start.y);
        int32_t px = wrap_subtract(point.x, start.x), py = wrap_subtract(point.y, start.y);
        scale_down(ex, ey);
        scale_down(px, py);
        return wrap_subtract(wrap_multiply(ey, px), wrap_multiply(ex, py)) < 0;
    };
    for (int16_t i = 1; i < count; ++i)
        if (is_outside(vertices[i - 1], vertices[i]))
            return false;
    return !(is_closed && count > 0 && is_outside(vertices[count - 1], vertices[0]));
}

void set_game_random_seed(uint32_t seed) { game_random_stream.seed = seed ? seed : 65005; }

uint32_t get_game_random_seed() { return game_random_stream.seed; }

} // namespace vask
