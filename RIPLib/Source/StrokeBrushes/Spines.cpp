/*
 * Bends a hair or blade of three joints to where its springs and the friction of the paper cost
 * least energy. The constructor sets lengths, rest angles and stiffness, and lists in free_ the
 * angles that may turn. Update carries the chain along with the head; when asked to optimize, it
 * has Optimize give the free angles a pace once every period_ + 1 such calls, and TurnJoints
 * spends that in equal steps. Joints are placed from base to tip, since each frame builds on the
 * one before.
 */
#include "RIPLib/Source/StrokeBrushes/Spines.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"

#include <numbers>

using std::numbers::pi;

namespace {
constexpr double kUsualLength = 30; // pixels; hairs of other lengths bend as these do
}

double HeadPoint::Norm() const { return std::sqrt(Dot(*this)); }

Transfo Transfo::AboutX(double a) {
    return {.y_axis = {0, std::cos(a), std::sin(a)}, .z_axis = {0, -std::sin(a), std::cos(a)}};
}
Transfo Transfo::AboutY(double a) {
    return {.x_axis = {std::cos(a), 0, -std::sin(a)}, .z_axis = {std::sin(a), 0, std::cos(a)}};
}
Transfo Transfo::AboutZ(double a) {
    return {.x_axis = {std::cos(a), std::sin(a), 0}, .y_axis = {-std::sin(a), std::cos(a), 0}};
}

Transfo Transfo::operator*(const Transfo& then) const {
    const auto turned = [&](const HeadPoint& p) { return then.x_axis * p.x + then.y_axis * p.y + then.z_axis * p.z; };
    return {turned(x_axis), turned(y_axis), turned(z_axis), turned(origin) + then.origin};
}

Transfo CJoint::GetTransfo(double length, const Angles& a) {
    // The length comes before the turns, so the joint's end swings about its start, and the origin
    // of the result is that end.
    return Transfo::AlongZ(length) * Transfo::AboutX(a[0]) * Transfo::AboutY(a[1]) * Transfo::AboutZ(a[2]);
}

double GetSpineNormalizedLength(int32_t profile, double amount, double t) {
    const double s = 1 - t;
    // An amount of 0 turns a shape into 1, and 1 leaves it bare: linear at t = 0.5 with amount 0.5
    // gives 0.5 * 0.5 + 0.5 = 0.75.
    const auto shaped = [amount](double shape) { return shape * amount + (1 - amount); };
    switch (profile) {
    case DabProfile::Cusp:
        return shaped(s * s);
    case DabProfile::Cubic:
        return shaped(3 * s * s - 2 * s * s * s);
    case DabProfile::Linear:
        return shaped(s);
    case DabProfile::Rounded:
        return shaped(1 - t * t);
    case DabProfile::SoftRound:
        return s >= 0.25 ? 1 : shaped(1 - (1 - 4 * s) * (1 - 4 * s));
    case DabProfile::PointedRake:
        return std::sin(10 * pi * s) * shaped(s);
    case DabProfile::FlatRake:
        return std::sin(10 * pi * s);
    default:
        return 1;
    }
}

CSpine::CSpine(const Build& build, double dx, double dy, double first_angle)
    : friction_((build.friction + 0.25) * 0.05), scale_(kUsualLength / std::max(build.length, 1.0)),
      knife_(build.knife) {
    base_.length = std::hypot(dx, dy) * (knife_ && dx < 0 ? -1 : 1);
    if (knife_) {
        base_.angles = {dx < 0 ? pi / 4 : 3 * pi / 4, pi / 4, -pi / 2};
        first_angle = dx < 0 ? 3 * pi / 4 : pi / 4;
    } else {
        base_.angles = {pi / 2, 0, std::atan2(dy, dx)};
    }
    // Toward the tip the joints get shorter and softer; a blade tapers to both ends.
    constexpr double kCount = kJoints, kShares = kCount * (kCount + 1) / 2;
    const double length = build.length * (knife_ ? 1 - std::abs(std::trunc(dx)) / build.radius : 1);
    for (size_t i = 0; i < kJoints; ++i) {
        const double left = kCount - static_cast<double>(i);
        // The shares are 3, 2 and 1 of 6: a length of 60 gives joints of 30, 20 and 10.
        joints_[i].length = length * left / kShares;
        joints_[i].angles = joints_[i].rest_angles = {i == 0 ? first_angle : 0, 0, 0};
        // At rigidity 0 the stiffnesses are 10, 6.67 and 3.33; at 1 they fall to 10, 1.33 and
        // 0.13.
        joints_[i].stiffness = 10 * left / kCount * std::pow(5, build.rigidity * (left - kCount));
        if (!knife_) free_.push_back({.joint = i, .axis = 0});
    }
    // The sideways axis must be the one that Bending measures, z for the first joint and y for the
    // others, or its turn would cost the springs nothing.
    for (size_t i = 0; i < kJoints; ++i)
        free_.push_back({.joint = i, .axis = i == 0 ? size_t{2} : size_t{1}});
    Initialize(0, kJoints, 20, 0.0001);
    const double radius = stepping_radius();
    period_ = Truncate(std::lerp(std::max(radius, 25.0), std::max(radius / 5, 5.0), double{brush().boost}));
}

void CSpine::Restart() {
    counter_ = 0;
    for (CJoint& joint : joints_)
        joint.angles = joint.rest_angles;
    for (FreeAngle& free : free_)
        free.pace = 0;
}

void CSpine::Update(const HeadPoint& head, const Transfo& pose, bool optimize) {
    head_ = head;
    head_axis_ = pose.z_axis;
    base_transfo_ = CJoint::GetTransfo(base_.length, base_.angles) * pose;
    base_.MoveTo(base_transfo_.origin + head);
    // Makes previous_position the place of the last call, from which FrictionEnergy measures the
    // drag, so it must come before Optimize.
    UpdateJoints();
    if (!optimize) return;
    if (counter_ == 0) Optimize();
    TurnJoints();
    // Runs from 0 to period_, so a solve lasts period_ + 1 calls, the number by which Optimize
    // divides each turn.
    counter_ = counter_ >= period_ ? 0 : counter_ + 1;
    UpdateJoints();
}

void CSpine::UpdateJoints() {
    Transfo chain = base_transfo_;
    for (CJoint& joint : joints_) {
        chain = CJoint::GetTransfo(joint.length, joint.angles) * chain;
        joint.MoveTo(chain.origin + head_);
    }
}

double CSpine::Bending(size_t joint, const CJoint::Angles& angles) const {
    const CJoint::Angles& rest = joints_[joint].rest_angles;
    const size_t axis = joint == 0 ? 2 : 1;
    const double sideways = angles[axis] - rest[axis];
    // For a hair, two turns at right angles combine into one angle from 0 to pi; a blade bends one
    // way and keeps its sign.
    return knife_ ? sideways : std::acos(std::cos(angles[0] - rest[0]) * std::cos(sideways));
}

// No joint may sink into the paper.
double CSpine::ObjectiveFunction(std::span<double> constraints, std::span<const double> x) {
    // A trial works on a copy of the angles but overwrites the positions, because FrictionEnergy
    // reads them; UpdateJoints sets them right after the solve.
    std::array<CJoint::Angles, kJoints> tried;
    std::ranges::transform(joints_, tried.begin(), &CJoint::angles);
    for (size_t i = 0; i < free_.size(); ++i)
        tried[free_[i].joint][free_[i].axis] = x[i];
    Transfo chain = base_transfo_;
    double springs = 0;
    for (size_t i = 0; i < kJoints; ++i) {
        chain = CJoint::GetTransfo(joints_[i].length, tried[i]) * chain;
        joints_[i].position = chain.origin + head_;
        constraints[i] = -joints_[i].position.z * scale_;
        const double bending = Bending(i, tried[i]);
        springs += joints_[i].stiffness * bending * bending / 2;
    }
    return springs + FrictionEnergy();
}

double CSpine::FrictionEnergy() const {
    constexpr double kTouches = 0.01, kShortest = 0.001;
    double pressing = 0, energy = 0;
    for (size_t i = 1; i < kJoints; ++i) {
        const CJoint& joint = joints_[i];
        // Comes from the angles before the solve, so it is the same for every trial. It builds up
        // toward the tip and also counts joints that are off the paper.
        pressing += Bending(i, joint.angles) / pi * joint.stiffness;
        if (joint.previous_position.z >= kTouches) continue;
        HeadPoint back = joints_[i - 1].previous_position - joint.previous_position;
        const bool has_direction = back.Norm() > kShortest;
        if (has_direction) back = back * (1 / back.Norm());
        const double aslant = has_direction ? 1 - head_axis_.Dot(back) : 1;
        // Under an upright head a joint lying flat counts fully, one at 45 degrees 0.71 * 0.29 =
        // 0.21, and an upright one not at all.
        energy += std::hypot(back.x, back.y) * pressing * aslant * friction_ * scale_ *
                  (joint.position - joint.previous_position).Norm();
    }
    return energy;
}

// Large turns are taken only in part, and all evenly until the next look: a head that jumps leaves a step in the
// stroke.
void CSpine::Optimize() {
    std::vector<double> x;
    for (FreeAngle& free : free_) {
        // Cleared first, so that a failed solve leaves the hair at its angles until the next.
        free.pace = 0;
        x.push_back(joints_[free.joint].angles[free.axis]);
    }
    if (!Sqp(x)) return;
    const double jump = pi / 32 * (1 + brush().boost);
    for (size_t i = 0; i < free_.size(); ++i) {
        const double change = std::fmod(x[i], 2 * pi) - joints_[free_[i].joint].angles[free_[i].axis];
        // Without boost a turn of pi/64 is half of jump and is taken by half; from nine tenths of
        // jump on, a tenth is taken.
        free_[i].pace = std::max(0.1, 1 - std::abs(change) / jump) * change / (period_ + 1);
    }
}

void CSpine::TurnJoints() {
    for (const FreeAngle& free : free_)
        joints_[free.joint].angles[free.axis] += free.pace;
}
