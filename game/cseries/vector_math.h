// Single-precision vectors and matrices, for what is not part of the simulation.
//
// Today's programs call only initialize_vector_math.
#pragma once

namespace vask {

struct float_vector2d {
    float x, y;
};
struct float_vector3d {
    float x, y, z;
};
struct float_matrix {
    float elements[3][3];
};

struct angle_constants {
    float two_pi, pi, degrees_per_radian, radians_per_degree;
};
extern angle_constants vector_math;

void initialize_vector_math();

void set_float_vector3d(float_vector3d &vector, float x, float y, float z);
void set_float_point3d(float_vector3d &point, float x, float y, float z);
double float_vector2d_length(const float_vector2d &vector);
double float_dot_product2d(const float_vector2d &a, const float_vector2d &b);
double float_cross_product2d(const float_vector2d &a, const float_vector2d &b);
double float_vector3d_length(const float_vector3d &vector);
double float_dot_product3d(const float_vector3d &a, const float_vector3d &b);
void float_cross_product3d(const float_vector3d &a, const float_vector3d &b, float_vector3d &result);
float_vector3d &normalize_float_vector3d(float_vector3d &vector); // a zero vector stays
double approximate_float_length3d(float a, float b, float c);     // of magnitudes

void quaternion_to_matrix(float_matrix &result, const float_vector3d &vector, float w);
void multiply_float_matrices(const float_matrix &a, const float_matrix &b, float_matrix &result); // b * a
double float_matrix_cofactor(const float_matrix &matrix, int row, int column);
double float_matrix_determinant(const float_matrix &matrix);
void invert_float_matrix(const float_matrix &matrix, float_matrix &result);
void transform_float_vector3d(const float_vector3d &vector, const float_matrix &matrix, float_vector3d &result);

} // namespace vask
