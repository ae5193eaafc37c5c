#include "Platform/Events/PenTap.h"

PenTap::Place PenTap::Follow(const HostInput& input, bool begins) {
    constexpr double kLongestTap = 0.3; // then the smallest movement counts, as of a slider that is set by a hair
    const double now = input.time > 0 ? input.time : SecondsSinceStart();
    if (begins) press_ = {{input.x, input.y}, now};
    const bool taps = press_ && input.pen && now - press_->time <= kLongestTap &&
                      std::abs(input.x - press_->at.x) <= kPenSlip && std::abs(input.y - press_->at.y) <= kPenSlip;
    const Place place = taps ? press_->at : Place{input.x, input.y};
    if (!taps || input.kind == HostInput::Kind::pointerUp) press_.reset();
    return place;
}
