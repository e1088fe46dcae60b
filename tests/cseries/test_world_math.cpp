#include "cseries/world_math.h"

#include "cseries/checksums.h"
#include "cseries/sorting.h"
#include "cseries/vector_math.h"

#include <gtest/gtest.h>
#include <string>
#include <tuple>

using namespace vask;

namespace {

struct world_math : testing::Test {
    world_math() { initialize_world_math(); }
};

// The search as the simulation defines it: one table entry after the other.
angle walk_to_arctangent(int32_t x, int32_t y)
{
    if (x == 0)
        return y >= 0 ? 16384 : 49152;
    const int32_t ratio = wrap_divide(wrap_multiply(y, 16384), x);
    if (ratio == 0)
        return x >= 0 ? 0 : 32768;
    int32_t i = y > 0 ? ratio > 0 ? 1 : 257 : ratio > 0 ? 513 : 769;
    int64_t before = int64_t{ratio} - world_trig.tangent[i - 1];
    for (int step = 0; step < 255; ++step, ++i) {
        const int64_t here = int64_t{ratio} - world_trig.tangent[i];
        if ((before <= 0 && here >= 0) || (before >= 0 && here <= 0))
            return static_cast<angle>((std::abs(before) < std::abs(here) ? i - 1 : i) * 64);
        before = here;
    }
    return static_cast<angle>(i * 64);
}

TEST_F(world_math, the_tables_are_those_of_every_other_machine)
{
    EXPECT_EQ(calculate_data_crc(world_trig.sine, sizeof(world_trig.sine)), 0xE046E66F);
    EXPECT_EQ(calculate_data_crc(world_trig.cosine, sizeof(world_trig.cosine)), 0xE1452C54);
    EXPECT_EQ(calculate_data_crc(world_trig.tangent, sizeof(world_trig.tangent)), 0x324925E1u);
}

TEST_F(world_math, arctangent_finds_what_a_walk_over_the_table_finds)
{
    // clang-format off
    const struct { int32_t x, y; angle result; } cases[] = {
        {0, 0, 16384}, {0, -3, 49152}, {5, 0, 0}, {-5, 0, 32768}, {100, 100, 8192}, {-100, 100, 24576},
        {-100, -100, 40960}, {100, -100, 57344},
    };
    // clang-format on
    for (const auto &test : cases)
        EXPECT_EQ(arctangent(test.x, test.y), test.result) << test.x << ", " << test.y;

    for (const int32_t y : {1, -1, 131071, 131072, 131073, -131072, INT32_MAX, INT32_MIN})
        for (const int32_t x : {1, -1, 3, -3, 200000, INT32_MAX, INT32_MIN})
            ASSERT_EQ(arctangent(x, y), walk_to_arctangent(x, y)) << x << ", " << y;
    for (int32_t i = 0; i < 1000000; ++i) {
        const int32_t shift = local_random() % 16;
        const int32_t x = (local_random() - 32768) >> shift;
        const int32_t y = (local_random() - 32768) >> local_random() % 16;
        ASSERT_EQ(arctangent(x, y), walk_to_arctangent(x, y)) << x << ", " << y;
    }
    // Every ratio that the table can tell apart: dividing by 1 and by -1 gives the ratio itself.
    for (const int32_t tangent : world_trig.tangent)
        for (int32_t y = tangent / 16384 - 2; y <= tangent / 16384 + 2; ++y)
            for (const int32_t x : {1, -1})
                ASSERT_EQ(arctangent(x, y), walk_to_arctangent(x, y)) << x << ", " << y;
}

TEST_F(world_math, angles_from_sines)
{
    for (int32_t i = -256; i <= 256; ++i)
        EXPECT_EQ(world_trig.sine[trig_index(arcsine(world_trig.sine[i & 1023]))], world_trig.sine[i & 1023]);
    for (int32_t i = 0; i <= 512; ++i)
        EXPECT_EQ(world_trig.cosine[trig_index(arccosine(world_trig.cosine[i]))], world_trig.cosine[i]);
    EXPECT_EQ(arcsine(-16384), 49152);
    EXPECT_EQ(arcsine(16385), 0);
    EXPECT_EQ(arccosine(8192), 170 * 64 + 64);
}

TEST_F(world_math, roots_and_distances)
{
    for (const uint32_t root : {1u, 2u, 255u, 32767u, 65535u}) {
        EXPECT_EQ(integer_square_root(root * root + root), static_cast<int32_t>(root));
        EXPECT_EQ(integer_square_root(root * root + root + 1), static_cast<int32_t>(root + 1));
    }
    EXPECT_EQ(integer_square_root(0), 0);
    EXPECT_EQ(integer_square_root(UINT32_MAX), 65536);

    const world_point2d origin = {0, 0};
    EXPECT_EQ(distance2d(origin, world_point2d{3, -4}), 5);
    EXPECT_EQ(distance2d(origin, world_point2d{32767, 0}), 32767);
    EXPECT_EQ(distance2d(origin, world_point2d{30000, 30000}), 32767);
    EXPECT_EQ(distance2d(world_point2d{INT32_MIN, 0}, world_point2d{INT32_MAX, 0}), 1) << "differences wrap";
    EXPECT_EQ(distance3d({0, 0, 0}, {32766, 32766, 32766}), 56752);
    EXPECT_EQ(approximate_distance2d(origin, {100, -50}), 125);
}

TEST_F(world_math, angle_differences)
{
    EXPECT_EQ(angle_difference(1000, 64536), 2000);
    EXPECT_EQ(signed_angle_difference(0, 32768), 32768);
    EXPECT_EQ(signed_angle_difference(32768, 0), 32768);
    EXPECT_EQ(signed_angle_difference(65535, 1), 2);
}

TEST_F(world_math, points_turn_and_move)
{
    world_point2d point = {612, 100};
    rotate_point2d(point, {512, 100}, 16384);
    EXPECT_EQ(point.x, 512);
    EXPECT_EQ(point.y, 0);
    world_point3d end = {0, 0, 0};
    translate_point3d(end, 1000, 32768, 8192);
    EXPECT_EQ(end.x, -707);
    EXPECT_EQ(end.z, 707);
}

TEST_F(world_math, products_keep_their_scale_and_round_down)
{
    const world_vector3d u = {512, 1024, -1}, v = {256, 0, 512};
    world_vector3d result;
    const auto get_result = [&] { return std::tuple(result.i, result.j, result.k); };
    EXPECT_EQ(world_dot_product3d(u, v), 255);
    world_cross_product3d(u, v, result);
    EXPECT_EQ(get_result(), std::tuple(1024, -513, -512));
    direction_cross_product3d(u, v, result);
    EXPECT_EQ(get_result(), std::tuple(32, -17, -16));
    reflect_vector3d(u, {0, trig_one, 0}, result);
    EXPECT_EQ(get_result(), std::tuple(512, -1024, -1));

    const int16_t box[] = {0, 0, 0, 4, 5, 6}, inside[] = {0, 4, 5}, on_far_side[] = {0, 5, 5};
    EXPECT_TRUE(point_in_box3d(box, inside));
    EXPECT_FALSE(point_in_box3d(box, on_far_side));
}

TEST_F(world_math, rotation_matrices_are_exact_at_quarter_turns_and_cut_elsewhere)
{
    world_matrix matrix, transposed;
    build_rotation_matrix(matrix, 16384, 0);
    EXPECT_EQ(matrix.rows[0].i, 16384);
    EXPECT_EQ(matrix.rows[1].k, -16384);
    EXPECT_EQ(matrix.rows[2].j, 16384);

    // Every matrix that a map can place: the checksum is the same on all machines.
    uint32_t checksum;
    start_tag_crc(&checksum);
    for (int32_t b = 0; b < 65536; ++b) {
        build_rotation_matrix(matrix, static_cast<angle>(b * 7), static_cast<angle>(b));
        update_tag_crc(&checksum, &matrix, sizeof(matrix));
    }
    EXPECT_EQ(checksum, 0x92B69666u);

    build_transposed_rotation_matrix(transposed, static_cast<angle>(65535 * 7), 65535);
    EXPECT_EQ(transposed.rows[0].j, matrix.rows[1].i);
}

TEST_F(world_math, the_foot_on_a_segment)
{
    world_point2d foot, nearest;
    EXPECT_TRUE(project_point_on_segment2d({512, 300}, {0, 0}, {1024, 0}, &foot, &nearest));
    EXPECT_EQ(foot.x, 512);
    EXPECT_FALSE(project_point_on_segment2d({2048, 300}, {0, 0}, {1024, 0}, &foot, &nearest));
    EXPECT_EQ(foot.x, 2048);
    EXPECT_EQ(nearest.x, 1024);
    EXPECT_FALSE(project_point_on_segment2d({5, 5}, {9, 9}, {9, 9}, &foot, &nearest));
    EXPECT_EQ(foot.x, 9);
    EXPECT_EQ(nearest.y, 9);
}

TEST_F(world_math, a_point_is_inside_when_no_edge_says_outside)
{
    for (const int32_t scale : {1, 1000}) {
        const world_point2d square[] = {{0, 0}, {0, 100 * scale}, {100 * scale, 100 * scale}, {100 * scale, 0}};
        EXPECT_TRUE(point_in_convex_polygon({50 * scale, 50 * scale}, square, 4, true));
        EXPECT_FALSE(point_in_convex_polygon({-50 * scale, 50 * scale}, square, 4, true));
        EXPECT_FALSE(point_in_convex_polygon({50 * scale, -50 * scale}, square, 4, true));
        EXPECT_TRUE(point_in_convex_polygon({50 * scale, -50 * scale}, square, 4, false));
    }
}

TEST_F(world_math, vectors_without_length_stay)
{
    world_vector3d vector = {0, 0, 0};
    normalize_vector3d_to_256(vector);
    fixed_vector3d fixed_vector = {0, 255, 0};
    normalize_fixed_vector3d(fixed_vector);
    float_vector3d real = {0, 0, 0};
    normalize_float_vector3d(real);
    EXPECT_EQ(vector.i, 0);
    EXPECT_EQ(fixed_vector.j, 255);
    EXPECT_EQ(real.x, 0);

    fixed_vector = {3 * fixed_one, 0, 4 * fixed_one};
    normalize_fixed_vector3d(fixed_vector);
    EXPECT_NEAR(fixed_vector.i, fixed_one * 3 / 5, 1);
}

TEST_F(world_math, random_streams_repeat)
{
    set_game_random_seed(0);
    EXPECT_EQ(game_random(), 28109);
    local_random_stream = {};
    for (const int expected : {15470, 18256, 53708})
        EXPECT_EQ(local_random(), expected);
}

TEST(float_math, inverse_and_quaternion)
{
    float_matrix rotation, inverse, product;
    quaternion_to_matrix(rotation, {0.5f, 0.5f, 0.5f}, 0.5f);
    invert_float_matrix(rotation, inverse);
    multiply_float_matrices(rotation, inverse, product);
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            EXPECT_NEAR(inverse.elements[i][j], rotation.elements[j][i], 1e-6);
            EXPECT_NEAR(product.elements[i][j], i == j, 1e-6);
        }
    EXPECT_EQ(approximate_float_length3d(1, 3, 2), 4.25);
}

TEST(float_math, products_are_right_handed_and_matrices_apply_by_columns)
{
    EXPECT_EQ(float_vector2d_length({3, -4}), 5);
    EXPECT_EQ(float_cross_product2d({2, 1}, {1, 3}), 5);
    float_vector3d result;
    float_cross_product3d({1, 2, 3}, {4, 5, 7}, result);
    EXPECT_EQ(std::tuple(result.x, result.y, result.z), std::tuple(-1, 5, -3));

    const float_matrix a = {{{1, 2, 0}, {0, 1, 0}, {0, 0, 1}}}, b = {{{1, 0, 0}, {0, 1, 0}, {3, 0, 1}}};
    float_matrix product;
    multiply_float_matrices(a, b, product);
    transform_float_vector3d({0, 0, 1}, product, result);
    EXPECT_EQ(std::tuple(result.x, result.y, result.z), std::tuple(3, 6, 1));
}

TEST(sorting, equal_elements_end_where_this_sort_puts_them)
{
    struct element {
        char key, name;
    };
    const auto sort = [](std::string keys, std::string names) {
        std::vector<element> typed;
        for (size_t i = 0; i < keys.size(); ++i)
            typed.push_back({keys[i], names[i]});

        heapsort(typed.data(), static_cast<uint32_t>(typed.size()),
            [](const element &a, const element &b) { return a.key - b.key; });

        std::string result;
        for (const element &it : typed)
            result += it.name;
        return result;
    };
    EXPECT_EQ(sort("11111111", "abcdefgh"), "bcdefgha");
    EXPECT_EQ(sort("312", "312"), "123");
    EXPECT_EQ(sort("1", "a"), "a");
    EXPECT_EQ(sort("", ""), "");
    EXPECT_EQ(sort("fedcbazyxw", "fedcbazyxw"), "abcdefwxyz");
}

} // namespace
