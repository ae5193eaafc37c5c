// Roots of polynomials up to the third degree, highest coefficient first. The answer is the number of real roots, or -1
// when the first coefficient is 0. Complex roots leave their real parts in x and their imaginary parts in y.
#pragma once

#include <cstdint>

bool solve_linear(double a, double b, double* x);
int16_t solve_quadratic(double a, double b, double c, double* x1, double* x2, double* y1, double* y2);
int16_t solve_cubic(double a, double b, double c, double d, double* x1, double* x2, double* x3, double* y2, double* y3);
double cube_root(double v);
