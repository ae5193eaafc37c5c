/*
 * Solves by formula, not by iteration. A last coefficient of 0 gives the root 0 and leaves the
 * rest to the solver one degree lower; otherwise the discriminant chooses between real and complex
 * roots. The y results are written only when there are complex roots.
 */
#include "Source/CanvasOps/Engines/RootSolvers.h"

#include <algorithm>
#include <cmath>
#include <numbers>

bool solve_linear(double a, double b, double* x) {
    if (a == 0) return false;
    *x = -b / a;
    return true;
}

int16_t solve_quadratic(double a, double b, double c, double* x1, double* x2, double* y1, double* y2) {
    if (a == 0) return -1;
    if (c == 0) {
        solve_linear(a, b, x2);
        *x1 = 0;
        return 2;
    }
    const double discriminant = b * b + c * (a * -4), root = std::sqrt(std::abs(discriminant));
    if (discriminant < 0) {
        *x1 = *x2 = b / (-2 * a);
        *y1 = root / (2 * a);
        *y2 = root / (-2 * a);
        return 0;
    }
    *x1 = (root - b) / (2 * a);
    *x2 = (-b - root) / (2 * a);
    return 2;
}

// The logarithm takes only the size, as it has no value for negative numbers; the sign is put
// back, so -8 gives -2.
double cube_root(double v) { return v == 0 ? 0 : std::copysign(std::exp(std::log(std::abs(v)) / 3), v); }

int16_t solve_cubic(double a, double b, double c, double d, double* x1, double* x2, double* x3, double* y2,
                    double* y3) {
    if (a == 0) return -1;
    if (d == 0) {
        *x1 = 0;
        return solve_quadratic(a, b, c, x2, x3, y2, y3) == 2 ? 3 : 1;
    }
    // With x = t + shift it becomes t³ + linear t + constant.
    const double p = b / a, q = c / a, shift = p / -3;
    // For x³ - 6x² + 11x - 6 the shift is 2, linear is -1 and constant 0; the discriminant of
    // -1/27 means three real roots, which come out as 3, 1 and 2.
    const double linear = q - p * p / 3, constant = d / a + p / 3 * (2 * p / 3 * (p / 3)) + q * p / -3;
    const double discriminant = linear / 3 * (linear / 3) * (linear / 3) + constant / 2 * (constant / 2);
    if (discriminant == 0) {
        const double u = cube_root(-constant / 2);
        *x1 = 2 * u + shift;
        *x2 = *x3 = shift - u;
        return 2;
    }
    if (discriminant < 0) {
        constexpr double kRootOfThree = 1.7320508; // recorded curve drags were made with these digits
        const double m = -linear / 3, r = std::sqrt(m);
        // Rounding can push the quotient just past 1, where acos would give no number.
        const double angle = std::acos(std::clamp(constant / (-2 * m * r), -1.0, 1.0)) / 3;
        const double cosine = r * std::cos(angle), sine = r * std::sin(angle) * kRootOfThree;
        *x1 = 2 * cosine + shift;
        *x2 = -cosine - sine + shift;
        *x3 = sine - cosine + shift;
        return 3;
    }
    const double root = std::sqrt(discriminant);
    const double u = cube_root(root - constant / 2), v = cube_root(-constant / 2 - root);
    *x1 = u + v + shift;
    *x2 = *x3 = -(u + v) / 2 + shift;
    *y2 = (u - v) * 0.5 * std::numbers::sqrt3;
    *y3 = -*y2;
    return 1;
}
