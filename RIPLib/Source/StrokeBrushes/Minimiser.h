// Finds the least value of a function of a few variables under constraints, by sequential quadratic programming.
#pragma once

#include <optional>
#include <span>
#include <vector>

class matrix {
public:
    matrix(size_t rows, size_t columns) : rows_(rows), columns_(columns), cells_(rows * columns) {}
    static matrix Identity(size_t size);

    size_t NumberOfRows() const { return rows_; }
    size_t NumberOfColumns() const { return columns_; }
    double& operator()(size_t row, size_t column) { return cells_[row * columns_ + column]; }
    double operator()(size_t row, size_t column) const { return cells_[row * columns_ + column]; }

    void SetSubMatrix(size_t row, size_t column, const matrix& part);
    matrix GetTranspose() const;
    std::vector<double> operator*(std::span<const double> column) const;
    bool GaussJordenEliminate(); // makes its left square the identity; false when that is singular

private:
    size_t rows_, columns_;
    std::vector<double> cells_;
};

// The x for which a x = b; none when a is singular or does not fit.
std::optional<std::vector<double>> SolveSystem(const matrix& a, std::span<const double> b);

class CSqp {
public:
    virtual ~CSqp() = default;

    void Initialize(size_t equalities, size_t inequalities, int most_iterations, double tolerance);
    // From a start to the minimum. False when it was not found; x is then the best so far.
    bool Sqp(std::vector<double>& x);

protected:
    // Also fills in the constraints: first those that must be 0, then those that must not be above 0.
    virtual double ObjectiveFunction(std::span<double> constraints, std::span<const double> x) = 0;

private:
    using Vector = std::vector<double>;
    using Indices = std::vector<size_t>;
    struct Slopes {
        Vector constraints, gradient;
        matrix jacobian; // of the active constraints

        Vector OfLagrangian(const Vector& multipliers) const;
    };

    Slopes GetGradients(const Vector& x, const Indices& active);
    Indices GetValidConstraints(const Vector& x, const Indices& active, const Vector& multipliers);
    double Penalty(const Vector& x, const Vector& weights);
    Vector Get_x1(const Vector& x, const Vector& step, const Vector& weights);

    size_t equalities_ = 0, constraints_ = 0;
    int most_iterations_ = 1000;
    double tolerance_ = 0;
};
