// The integer arithmetic of the simulation.
//
// Every machine of a game, and every replay, must get the same bits from the same input: so sums and
// products wrap at 32 bits, and floating point serves only where all machines round alike. What all of
// them do draws game_random, one draw a statement; what one does for its player's eye and ear draws
// local_random.
//
// 512 world units are the width of one mesh cell. 65536 is a full turn: 0 is +x, 16384 +y.
// Directions and matrices count 16384 as 1.0.
//
// Today's programs don't call translate_vector2d, world_dot_product3d, world_cross_product3d,
// direction_cross_product3d, normalize_vector3d_to_256, normalize_fixed_vector3d, point_in_box3d,
// set_point2d, set_vector2d, set_point3d, set_vector3d, assign_vector3d,
// build_transposed_rotation_matrix, arccosine and approximate_distance2d.
#pragma once

#include <cmath>
#include <cstdint>

namespace vask {

using world_distance = int32_t;
using angle = uint16_t;
using fixed = int32_t; // 16.16

constexpr int32_t world_one = 512; // the width of a cell
constexpr int32_t world_one_bits = 9;
constexpr int32_t fixed_one = 65536;
constexpr int32_t trig_one = 16384;
constexpr int32_t full_circle = 65536;
constexpr angle quarter_circle = 16384;
constexpr angle half_circle = 32768;

struct world_point2d {
    int32_t x, y;
};
struct world_point3d {
    int32_t x, y, z;
};
struct world_vector2d {
    int16_t i, j;
};
struct world_vector3d {
    int16_t i, j, k;
};
struct world_rectangle2d {
    int32_t x0, y0, x1, y1;
};
struct world_matrix {
    world_vector3d rows[3];
}; // a rotation
struct fixed_vector3d {
    int32_t i, j, k;
};

inline world_point2d &as_point2d(world_point3d &point) { return reinterpret_cast<world_point2d &>(point); }
constexpr world_point2d without_height(const world_point3d &point) { return {point.x, point.y}; }

// Wrapping arithmetic: the result of 32-bit machine instructions, without undefined overflow.
constexpr int32_t wrap_add(int32_t a, int32_t b)
{
    return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
}
constexpr int32_t wrap_subtract(int32_t a, int32_t b)
{
    return static_cast<int32_t>(static_cast<uint32_t>(a) - static_cast<uint32_t>(b));
}
constexpr int32_t wrap_multiply(int32_t a, int32_t b)
{
    return static_cast<int32_t>(static_cast<uint32_t>(a) * static_cast<uint32_t>(b));
}
constexpr int32_t wrap_negate(int32_t a) { return static_cast<int32_t>(0u - static_cast<uint32_t>(a)); }
constexpr int32_t wrap_absolute(int32_t a) { return a < 0 ? wrap_negate(a) : a; }
constexpr int32_t wrap_divide(int32_t a, int32_t b) { return b == -1 ? wrap_negate(a) : a / b; } // toward zero; b is not 0

void initialize_world_math();
void initialize_trig_tables();

struct trig_tables {
    int16_t sine[1024], cosine[1024];
    int32_t tangent[1024];
};
extern trig_tables world_trig; // zero until initialize_trig_tables

constexpr int32_t trig_index(int32_t a) { return ((a + 32) >> 6) & 1023; }
inline int32_t sine_of(int32_t a) { return world_trig.sine[trig_index(a)]; }
inline int32_t cosine_of(int32_t a) { return world_trig.cosine[trig_index(a)]; }

// Points and vectors.
void rotate_point2d(world_point2d &point, const world_point2d &origin, angle a); // by -a
void translate_point2d(world_point2d &point, world_distance distance, angle a);
inline void translate_point2d(world_point3d &point, world_distance distance, angle a)
{
    translate_point2d(as_point2d(point), distance, a);
}
void translate_vector2d(world_vector2d &vector, world_distance distance, angle a);
void translate_point3d(world_point3d &point, world_distance distance, angle facing, angle elevation);
void build_vector3d(world_vector3d &result, int32_t magnitude, angle facing, angle elevation);
void build_vector3d_toward(world_vector3d &result, const world_point3d &target, const world_point3d &origin, int32_t magnitude);
int32_t vector3d_magnitude(const world_vector3d &vector);
int32_t world_dot_product3d(const world_vector3d &u, const world_vector3d &v);     // 512 is 1.0
int32_t direction_dot_product3d(const world_vector3d &u, const world_vector3d &v); // 16384 is 1.0
void world_cross_product3d(const world_vector3d &u, const world_vector3d &v, world_vector3d &result);
void direction_cross_product3d(const world_vector3d &u, const world_vector3d &v, world_vector3d &result);
void reflect_vector3d(const world_vector3d &vector, const world_vector3d &normal, world_vector3d &result);
void normalize_vector3d_to_256(world_vector3d &vector); // a zero vector stays
void normalize_fixed_vector3d(fixed_vector3d &vector);  // a zero vector stays
int32_t evaluate_plane(const world_vector3d &normal, int32_t constant, const world_vector3d &point);
bool point_in_box3d(const int16_t box[6], const int16_t point[3]); // three minima, three maxima
void set_point2d(world_point2d &point, int32_t x, int32_t y);
void set_vector2d(world_vector2d &vector, int16_t i, int16_t j);
void set_point3d(world_point3d &point, int32_t x, int32_t y, int32_t z);
void set_vector3d(world_vector3d &vector, int16_t i, int16_t j, int16_t k);
void assign_vector3d(world_vector3d &vector, const world_vector3d &source);

// Matrices.
void transpose_transform_vector3d(world_vector3d &result, const world_matrix &matrix, const world_vector3d &vector);
void build_matrix_from_vectors(world_matrix &result, const world_vector3d &u, const world_vector3d &v);
void build_transposed_matrix_from_vectors(world_matrix &result, const world_vector3d &u, const world_vector3d &v);
void build_rotation_matrix(world_matrix &result, angle a, angle b);
void build_transposed_rotation_matrix(world_matrix &result, angle a, angle b);

// Angles.
constexpr int32_t angle_difference(int32_t a, int32_t b) // 0 to 32768
{
    int32_t difference = (a - b) & 0xFFFF;
    return difference < 32768 ? difference : 65536 - difference;
}
int32_t signed_angle_difference(int32_t from, int32_t to); // -32767 to 32768
angle arctangent(int32_t x, int32_t y);                    // x first
inline angle get_direction(const world_point2d &from, const world_point2d &to)
{
    return arctangent(wrap_subtract(to.x, from.x), wrap_subtract(to.y, from.y));
}
inline angle get_direction(const world_point3d &from, const world_point3d &to)
{
    return get_direction(without_height(from), without_height(to));
}
angle arcsine(int16_t value);
angle arccosine(int16_t value);

// Distances, segments, areas.
inline uint32_t long_square_root(uint64_t value) // to the nearest; for squares that pass 32 bits
{
    uint64_t root = 0;
    for (uint64_t bit = uint64_t{1} << 62; bit; bit >>= 2) {
        const bool fits = root + bit <= value;
        if (fits)
            value -= root + bit;
        root = (root >> 1) + (fits ? bit : 0);
    }
    return static_cast<uint32_t>(root + (value > root));
}
inline int32_t integer_square_root(uint32_t value) // to the nearest
{
    // A double holds far more digits than this root can need: the whole part is exact on every
    // machine and in every rounding mode.
    const uint32_t root = static_cast<uint32_t>(std::sqrt(static_cast<double>(value)));
    return static_cast<int32_t>(root + (value - root * root > root));
}
constexpr int64_t squared_distance2d(const world_point2d &a, const world_point2d &b)
{
    const int64_t dx = int64_t{a.x} - b.x, dy = int64_t{a.y} - b.y;
    return dx * dx + dy * dy;
}
inline world_distance distance2d(const world_point2d &a, const world_point2d &b) // at most 32767
{
    const int32_t dx = wrap_subtract(b.x, a.x);
    const int32_t dy = wrap_subtract(b.y, a.y);
    if (dx >= 32767 || dx <= -32768 || dy >= 32767 || dy <= -32768)
        return 32767;
    const int32_t distance = integer_square_root(static_cast<uint32_t>(dx * dx + dy * dy));
    return distance < 32767 ? distance : 32767;
}
inline world_distance distance2d(const world_point3d &a, const world_point3d &b)
{
    return distance2d({a.x, a.y}, world_point2d{b.x, b.y});
}
int32_t distance3d(const world_point3d &a, const world_point3d &b); // can exceed 32767
world_distance approximate_distance2d(const world_point2d &a, const world_point2d &b);
constexpr world_distance maximum_world_distance() { return 32767; }
bool project_point_on_segment2d(const world_point2d &point, const world_point2d &start, const world_point2d &end,
    world_point2d *projection, world_point2d *nearest);
bool nearest_point_on_segment2d(
    const world_point2d &point, const world_point2d &start, const world_point2d &end, world_point2d *nearest);
bool point_in_convex_polygon(const world_point2d &point, const world_point2d *vertices, int16_t count, bool is_closed);

// Random numbers, 0 to 65535.
struct random_stream {
    uint32_t seed = 0;
    uint16_t draw()
    {
        seed = seed * 1664525 + 1013904223;
        return static_cast<uint16_t>(seed >> 16);
    }
};
extern random_stream game_random_stream, local_random_stream;

void set_game_random_seed(uint32_t seed);
uint32_t get_game_random_seed();
inline uint16_t game_random() { return game_random_stream.draw(); }
inline uint16_t local_random() { return local_random_stream.draw(); }

// 0 to range - 1 from the game's stream, in one draw; a range of 0 or less draws nothing and gives 0.
inline int32_t game_random_below(int32_t range)
{
    if (range <= 0)
        return 0;
    uint32_t draw = game_random();
    return static_cast<int32_t>(static_cast<uint32_t>(range) * draw >> 16);
}

// The same for what is only for eye and ear; the range may pass 16 bits.
inline int32_t local_random_below(int32_t range)
{
    return range > 0 ? static_cast<int32_t>(int64_t{range} * local_random() >> 16) : 0;
}

} // namespace vask
