#include "cseries/vector_math.h"

#include <algorithm>
#include <cmath>

namespace vask {

angle_constants vector_math;

void initialize_vector_math()
{
    const double two_pi = 8 * std::atan(1.0);
    vector_math = {static_cast<float>(two_pi), static_cast<float>(4 * std::atan(1.0)), static_cast<float>(360 / two_pi),
        static_cast<float>(two_pi / 360)};
}

void set_float_vector3d(float_vector3d &vector, float x, float y, float z) { vector = {x, y, z}; }
void set_float_point3d(float_vector3d &point, float x, float y, float z) { point = {x, y, z}; }

double float_vector2d_length(const float_vector2d &vector) { return std::sqrt(float_dot_product2d(vector, vector)); }

double float_dot_product2d(const float_vector2d &a, const float_vector2d &b)
{
    return static_cast<double>(a.x) * b.x + static_cast<double>(a.y) * b.y;
}

double float_cross_product2d(const float_vector2d &a, const float_vector2d &b)
{
    return static_cast<double>(a.x) * b.y - static_cast<double>(a.y) * b.x;
}

double float_vector3d_length(const float_vector3d &vector) { return std::sqrt(float_dot_product3d(vector, vector)); }

double float_dot_product3d(const float_vector3d &a, const float_vector3d &b)
{
    return static_cast<double>(a.x) * b.x + static_cast<double>(a.y) * b.y + static_cast<double>(a.z) * b.z;
}

void float_cross_product3d(const float_vector3d &a, const float_vector3d &b, float_vector3d &result)
{
    result = {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

float_vector3d &normalize_float_vector3d(float_vector3d &vector)
{
    const double length = float_vector3d_length(vector);
    if (length > 0)
        vector = {static_cast<float>(vector.x / length), static_cast<float>(vector.y / length),
            static_cast<float>(vector.z / length)};
    return vector;
}

double approximate_float_length3d(float a, float b, float c)
{
    float sizes[3] = {a, b, c};
    std::sort(sizes, sizes + 3);
    return sizes[2] + sizes[1] / 2.0 + sizes[0] / 4.0;
}

void quaternion_to_matrix(float_matrix &result, const float_vector3d &vector, float w)
{
    const auto [x, y, z] = vector;
    const float sum = x * x + y * y + z * z + w * w;
    const float s = sum == 0 ? 0 : 2 / sum;
    result = {{{1 - s * (y * y + z * z), s * (x * y - z * w), s * (x * z + y * w)},
        {s * (x * y + z * w), 1 - s * (x * x + z * z), s * (y * z - x * w)},
        {s * (x * z - y * w), s * (y * z + x * w), 1 - s * (x * x + y * y)}}};
}

void multiply_float_matrices(const float_matrix &a, const float_matrix &b, float_matrix &result)
{
    float_matrix product = {};
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            for (int k = 0; k < 3; ++k)
                product.elements[i][j] += b.elements[i][k] * a.elements[k][j];
    result = product;
}

double float_matrix_cofactor(const float_matrix &matrix, int row, int column)
{
    const int r0 = row == 0, r1 = row == 2 ? 1 : 2;
    const int c0 = column == 0, c1 = column == 2 ? 1 : 2;
    const auto &m = matrix.elements;
    const double minor = static_cast<double>(m[r0][c0]) * m[r1][c1] - static_cast<double>(m[r0][c1]) * m[r1][c0];
    return (row + column) & 1 ? -minor : minor;
}

double float_matrix_determinant(const float_matrix &matrix)
{
    double determinant = 0;
    for (int column = 0; column < 3; ++column)
        determinant += matrix.elements[0][column] * float_matrix_cofactor(matrix, 0, column);
    return determinant;
}

void invert_float_matrix(const float_matrix &matrix, float_matrix &result)
{
    const double determinant = float_matrix_determinant(matrix);
    float_matrix inverse;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            inverse.elements[j][i] = static_cast<float>(float_matrix_cofactor(matrix, i, j) / determinant);
    result = inverse;
}

void transform_float_vector3d(const float_vector3d &vector, const float_matrix &matrix, float_vector3d &result)
{
    const auto &m = matrix.elements;
    const auto [x, y, z] = vector;
    result = {m[0][0] * x + m[1][0] * y + m[2][0] * z, m[0][1] * x + m[1][1] * y + m[2][1] * z,
        m[0][2] * x + m[1][2] * y + m[2][2] * z};
}

} // namespace vask
