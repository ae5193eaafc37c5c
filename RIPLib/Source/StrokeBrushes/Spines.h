// The springy chains that stand for the hairs of a bending brush. x grows to the right, y upwards, z above the paper.
#pragma once

#include "RIPLib/Source/StrokeBrushes/Minimiser.h"

#include <array>
#include <cstdint>

struct HeadPoint {
    double x = 0, y = 0, z = 0;

    HeadPoint operator+(const HeadPoint& b) const { return {x + b.x, y + b.y, z + b.z}; }
    HeadPoint operator-(const HeadPoint& b) const { return {x - b.x, y - b.y, z - b.z}; }
    HeadPoint operator*(double k) const { return {x * k, y * k, z * k}; }
    double Dot(const HeadPoint& b) const { return x * b.x + y * b.y + z * b.z; }
    double Norm() const;
};

// Turns and moves points; of a product the left one works first.
struct Transfo {
    HeadPoint x_axis{1, 0, 0}, y_axis{0, 1, 0}, z_axis{0, 0, 1}, origin;

    static Transfo AlongZ(double length) { return {.origin = {0, 0, length}}; }
    static Transfo AboutX(double angle);
    static Transfo AboutY(double angle);
    static Transfo AboutZ(double angle);
    Transfo operator*(const Transfo& then) const;
};

struct CJoint {
    using Angles = std::array<double, 3>; // about x, y and z

    HeadPoint position, previous_position; // of its end
    double length = 0;
    Angles angles{}, rest_angles{};
    double stiffness = 0;

    static Transfo GetTransfo(double length, const Angles&);
    void MoveTo(const HeadPoint& place) { previous_position = position, position = place; }
};

// How long a hair is at a distance t from the brush's middle, 0 to 1; `amount` says how marked the profile is.
double GetSpineNormalizedLength(int32_t profile, double amount, double t);

class CSpine : public CSqp {
public:
    static constexpr size_t kJoints = 3;
    struct Build {
        double radius, length, rigidity, friction;
        bool knife;
    };

    // Attached at (dx, dy) from the brush's middle, and leaving it at an angle.
    CSpine(const Build&, double dx, double dy, double first_angle);

    // Follows the head rigidly. With `optimize` it also bends, every so many calls, to where its springs and the
    // paper's friction hold it.
    void Update(const HeadPoint& head, const Transfo& pose, bool optimize);
    void Restart(); // unbent, as each stroke begins

    const HeadPoint& Base() const { return base_.position; }
    const HeadPoint& Joint(size_t i) const { return joints_[i].position; }
    const HeadPoint& Tip() const { return joints_.back().position; }

private:
    struct FreeAngle {
        size_t joint, axis;
        double pace = 0; // how far it turns with each point
    };

    double ObjectiveFunction(std::span<double> constraints, std::span<const double> x) override;
    double Bending(size_t joint, const CJoint::Angles&) const; // from its rest, in radians
    double FrictionEnergy() const;
    void UpdateJoints();
    void Optimize();
    void TurnJoints();

    CJoint base_;
    std::array<CJoint, kJoints> joints_;
    std::vector<FreeAngle> free_;
    HeadPoint head_, head_axis_;
    Transfo base_transfo_;
    double friction_;
    double scale_; // from pixels to those of a hair of usual length
    bool knife_;
    int counter_ = 0, period_;
};
