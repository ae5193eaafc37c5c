/*
 * Minimises a function under constraints by repeatedly solving one linear system whose unknowns
 * are the next step and a multiplier for each active constraint. Every round of Sqp picks the
 * active constraints, measures slopes by finite differences, solves, shortens the step until a
 * penalised value no longer rises, and then corrects its estimate of the curvature. Hessian,
 * weights and multipliers carry over from round to round. Multipliers and the rows of the jacobian
 * follow the order of the active list, while weights go by the constraint's own number. Initialize
 * has to come before Sqp, because it sets how many constraint values ObjectiveFunction is given
 * room for.
 */
#include "RIPLib/Source/StrokeBrushes/Minimiser.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

using Vector = std::vector<double>;

double dot(const Vector& a, const Vector& b) { return std::inner_product(a.begin(), a.end(), b.begin(), 0.0); }
// Takes its first vector by value, so the caller's own stays as it was; by needs at least as many
// entries.
Vector moved(Vector a, const Vector& by, double times) {
    for (size_t i = 0; i < a.size(); ++i)
        a[i] += by[i] * times;
    return a;
}
bool finite(const Vector& v) {
    return std::ranges::all_of(v, [](double value) { return std::isfinite(value); });
}

// Learns the curvature from a step and the change of slope along it, damped so that it stays positive.
void UpdateHessian(matrix& hessian, const Vector& step, const Vector& change) {
    const Vector expected = hessian * step;
    const double found = dot(step, change), assumed = dot(step, expected);
    // A step of length 0 teaches nothing, and both divisions below would be by 0.
    if (assumed == 0) return;
    // Measured curvature below a fifth of the assumed one is mixed with the old estimate, so that
    // along comes out at exactly that fifth. With assumed 1 and found -1, trust is 0.8 / 2 = 0.4
    // and along is 1 - 0.4 * 2 = 0.2, still above 0.
    const double trust = found >= 0.2 * assumed ? 1 : 0.8 * assumed / (assumed - found);
    const Vector mixed = moved(expected, moved(change, expected, -1), trust);
    const double along = dot(mixed, step);
    for (size_t r = 0; r < step.size(); ++r)
        for (size_t c = 0; c < step.size(); ++c)
            hessian(r, c) += mixed[r] * mixed[c] / along - expected[r] * expected[c] / assumed;
}

// The length of the objective's gradient over that of the constraint's, which puts both on one
// scale. A constraint with no slope gets a huge weight instead of a division by 0.
double first_penalty(const matrix& jacobian, size_t row, const Vector& gradient) {
    double squares = 0;
    for (size_t c = 0; c < jacobian.NumberOfColumns(); ++c)
        squares += jacobian(row, c) * jacobian(row, c);
    return squares == 0 ? 1e15 : std::sqrt(dot(gradient, gradient) / squares);
}

} // namespace

matrix matrix::Identity(size_t size) {
    matrix made(size, size);
    for (size_t i = 0; i < size; ++i)
        made(i, i) = 1;
    return made;
}

void matrix::SetSubMatrix(size_t row, size_t column, const matrix& part) {
    for (size_t r = 0; r < part.rows_; ++r)
        for (size_t c = 0; c < part.columns_; ++c)
            (*this)(row + r, column + c) = part(r, c);
}

matrix matrix::GetTranspose() const {
    matrix made(columns_, rows_);
    for (size_t r = 0; r < rows_; ++r)
        for (size_t c = 0; c < columns_; ++c)
            made(c, r) = (*this)(r, c);
    return made;
}

Vector matrix::operator*(std::span<const double> column) const {
    Vector product(rows_);
    for (size_t r = 0; r < rows_; ++r)
        for (size_t c = 0; c < columns_; ++c)
            product[r] += (*this)(r, c) * column[c];
    return product;
}

bool matrix::GaussJordenEliminate() {
    matrix& m = *this;
    for (size_t k = 0; k < rows_; ++k) {
        // The largest entry left in the column becomes the pivot, which keeps rounding errors
        // small and gets past a 0 on the diagonal.
        size_t pivot = k;
        for (size_t r = k + 1; r < rows_; ++r)
            if (std::abs(m(r, k)) > std::abs(m(pivot, k))) pivot = r;
        const double divisor = m(pivot, k);
        // Written as a negation so that NaN, too, counts as singular.
        if (!(std::abs(divisor) > 0)) return false;
        for (size_t c = 0; c < columns_; ++c) {
            std::swap(m(pivot, c), m(k, c));
            m(k, c) /= divisor;
        }
        for (size_t r = 0; r < rows_; ++r) {
            // Read before the inner loop, which turns m(r, k) itself into 0. The pivot's own row
            // gets 0 and so stays as it is.
            const double factor = r == k ? 0 : m(r, k);
            for (size_t c = 0; c < columns_; ++c)
                m(r, c) -= factor * m(k, c);
        }
    }
    return true;
}

std::optional<Vector> SolveSystem(const matrix& a, std::span<const double> b) {
    const size_t size = b.size();
    if (a.NumberOfRows() != size || a.NumberOfColumns() != size) return {};
    // b rides along as one more column; once the left square has become the identity, that column
    // holds x.
    matrix both(size, size + 1);
    both.SetSubMatrix(0, 0, a);
    for (size_t r = 0; r < size; ++r)
        both(r, size) = b[r];
    if (!both.GaussJordenEliminate()) return {};
    Vector x(size);
    for (size_t r = 0; r < size; ++r)
        x[r] = both(r, size);
    return x;
}

void CSqp::Initialize(size_t equalities, size_t inequalities, int most_iterations, double tolerance) {
    equalities_ = equalities;
    // The total, since both kinds share one array, with the equalities in front.
    constraints_ = equalities + inequalities;
    most_iterations_ = most_iterations;
    tolerance_ = tolerance;
}

Vector CSqp::Slopes::OfLagrangian(const Vector& multipliers) const {
    return moved(gradient, jacobian.GetTranspose() * multipliers, 1);
}

CSqp::Slopes CSqp::GetGradients(const Vector& x, const Indices& active) {
    constexpr double kStep = 1e-8;
    Slopes slopes{Vector(constraints_), Vector(x.size()), matrix(active.size(), x.size())};
    const double here = ObjectiveFunction(slopes.constraints, x);
    Vector beside = x, constraints(constraints_);
    for (size_t i = 0; i < x.size(); ++i) {
        // The step grows with x, but only where that reaches the tolerance. With a tolerance of
        // 1e-6, x = 1000 is moved by 1e-5, while x = 1 would give 1e-8, which is too small, and
        // falls back to kStep.
        const double relative = std::abs(kStep * x[i]),
                     step = relative >= tolerance_ && relative > 0 ? relative : kStep;
        beside[i] += step;
        slopes.gradient[i] = (ObjectiveFunction(constraints, beside) - here) / step;
        for (size_t k = 0; k < active.size(); ++k)
            slopes.jacobian(k, i) = (constraints[active[k]] - slopes.constraints[active[k]]) / step;
        // Copied back rather than subtracted, so that no rounding is left over for the next
        // variable.
        beside[i] = x[i];
    }
    return slopes;
}

// Those that must be met exactly, those that are violated, and those that held the last step back.
CSqp::Indices CSqp::GetValidConstraints(const Vector& x, const Indices& active, const Vector& multipliers) {
    Vector constraints(constraints_);
    ObjectiveFunction(constraints, x);
    Indices valid;
    for (size_t j = 0; j < constraints_; ++j) {
        // Equals active.size() when j was not active; the size test below then keeps multipliers
        // from being read past its end, also in the first round, when both lists are empty.
        const auto before = static_cast<size_t>(std::ranges::find(active, j) - active.begin());
        if (j < equalities_ || constraints[j] > 0 || (before < active.size() && multipliers[before] != 0))
            valid.push_back(j);
    }
    return valid;
}

double CSqp::Penalty(const Vector& x, const Vector& weights) {
    Vector constraints(constraints_);
    double merit = ObjectiveFunction(constraints, x);
    // Equalities cost in both directions, inequalities only when above 0.
    for (size_t j = 0; j < constraints_; ++j)
        if (j < equalities_ || constraints[j] >= 0) merit += std::abs(constraints[j]) * weights[j];
    return merit;
}

// As much of a step as makes nothing worse.
Vector CSqp::Get_x1(const Vector& x, const Vector& step, const Vector& weights) {
    const double merit = Penalty(x, weights);
    // Tries the whole step, then 1/3, 1/9 and so on. It ends at the latest when the share is so
    // small that adding it no longer changes x. A penalty of NaN is accepted here, and Sqp has to
    // catch it.
    for (double share = 1;; share /= 3)
        if (Vector next = moved(x, step, share); next == x || !(Penalty(next, weights) > merit)) return next;
}

bool CSqp::Sqp(Vector& x) {
    const size_t n = x.size();
    matrix hessian = matrix::Identity(n);
    Vector weights(constraints_), multipliers;
    Indices active;
    for (int iteration = 0; iteration < most_iterations_; ++iteration) {
        active = GetValidConstraints(x, active, multipliers);
        const Slopes here = GetGradients(x, active);
        // Hessian at the top left, the jacobian below it, its transpose beside it, and zeros in
        // the last corner. The upper rows ask for a flat Lagrangian, the lower ones for linearised
        // constraints that become 0.
        matrix system(n + active.size(), n + active.size());
        system.SetSubMatrix(0, 0, hessian);
        system.SetSubMatrix(n, 0, here.jacobian);
        system.SetSubMatrix(0, n, here.jacobian.GetTranspose());
        Vector wanted = moved(Vector(n), here.gradient, -1);
        for (const size_t j : active)
            wanted.push_back(-here.constraints[j]);
        std::optional<Vector> step = SolveSystem(system, wanted);
        // x has not been touched in this round, so the caller keeps the last accepted place.
        if (!step || !finite(*step)) return false;
        multipliers.assign(step->begin() + std::ssize(x), step->end());

        for (size_t k = 0; k < active.size(); ++k) {
            double& weight = weights[active[k]];
            const double force = std::abs(multipliers[k]);
            // A weight rises at once but falls only halfway: from 8, a force of 10 makes it 10,
            // and a force of 2 makes it 5.
            weight =
                iteration == 0 ? first_penalty(here.jacobian, k, here.gradient) : std::max(force, (force + weight) / 2);
        }
        const Vector next = Get_x1(x, *step, weights);
        // Uses the same active list as before, so that the multipliers still fit the rows and the
        // two Lagrangian slopes differ only through x.
        const Slopes there = GetGradients(next, active);
        const Vector slope = there.OfLagrangian(multipliers);
        double error = dot(slope, slope);
        for (const size_t j : active)
            error += there.constraints[j] * there.constraints[j];
        if (!std::isfinite(error)) return false;
        // Needs the old x, so it comes before the assignment.
        UpdateHessian(hessian, moved(next, x, -1), moved(slope, here.OfLagrangian(multipliers), -1));
        x = next;
        if (std::sqrt(error) < tolerance_) return true;
    }
    return false;
}
