#include "Platform/Host/Pointer.h"

#include <QMouseEvent>
#include <QPointingDevice>
#include <QTabletEvent>
#include <QTouchEvent>
#include <QWindow>

#include <cmath>
#include <span>

namespace {

using Kind = HostInput::Kind;

constexpr double kPause = 0.5;         // seconds; a pen that is near tells something more often
constexpr double kResidue = 0.02;      // of the pressure, which a lifted tip may still tell
constexpr int kLightTap = 20;          // samples in which a careful hand may not press yet
constexpr double kRestlessness = 20;   // pixels by which a resting hand moves
constexpr double kLongestWay = 100;    // pixels between two samples of a quick stroke
constexpr QPointF kNowhere = {-1, -1}; // beside the window

constexpr uint32_t kHasZ = 0x200, kHasPressure = 0x400, kHasWheel = 0x800, kLeans = 0x1000; // of a pen's capabilities

constexpr std::pair<Qt::MouseButton, uint8_t> kButtons[] = {
    {Qt::LeftButton, 1}, {Qt::RightButton, 2}, {Qt::MiddleButton, 3}};

bool IsNumbered(const QTabletEvent& event) { return event.pointingDevice()->uniqueId().numericId() > 0; }

HostPen PenOf(const QTabletEvent& event) {
    using Device = QInputDevice::Capability;
    using Type = QPointingDevice::PointerType;
    HostPen pen;
    const QPointingDevice* device = event.pointingDevice();
    pen.end = event.pointerType() == Type::Eraser   ? HostPen::End::eraser
              : event.pointerType() == Type::Cursor ? HostPen::End::cursor
                                                    : HostPen::End::pen;
    // One pen has two ends, and the program keeps a brush for each.
    pen.id = static_cast<uint64_t>(IsNumbered(event) ? device->uniqueId().numericId() : device->systemId()) * 4 +
             static_cast<uint64_t>(pen.end);
    const auto capabilities = device->capabilities();
    if (capabilities & Device::ZPosition) pen.capabilities |= kHasZ;
    if (capabilities & Device::Pressure) pen.capabilities |= kHasPressure;
    if (capabilities & Device::TangentialPressure) pen.capabilities |= kHasWheel;
    if (capabilities & (Device::XTilt | Device::YTilt | Device::Rotation)) pen.capabilities |= kLeans;
    pen.pressure = event.pressure();
    pen.tiltX = event.xTilt();
    pen.tiltY = event.yTilt();
    pen.rotation = event.rotation() < 0 ? event.rotation() + 360 : event.rotation();
    pen.tangential = (event.tangentialPressure() + 1) / 2; // the library tells a wheel's whole way as -1 to 1
    pen.z = event.z();
    return pen;
}

double Distance(const QPointF& from, const QPointF& to) { return std::hypot(to.x() - from.x(), to.y() - from.y()); }

bool AreEndsOfOne(const HostPen& one, const HostPen& other) { return one.id / 4 == other.id / 4; }

} // namespace

std::vector<HostInput> Pointer::Take() { return std::exchange(told_, {}); }

HostInput Pointer::Make(Kind kind, double time, uint8_t button) const {
    HostInput input;
    input.kind = kind;
    input.time = time;
    input.x = place_.x();
    input.y = place_.y();
    input.button = button;
    if (hand_ == Hand::pen) input.pen = pen_;
    return input;
}

void Pointer::Hold(Qt::MouseButtons buttons, double time) {
    const Qt::MouseButtons before = std::exchange(held_, buttons);
    const size_t count = told_.size();
    for (const auto& [button, number] : kButtons)
        if (before & ~buttons & button) told_.push_back(Make(Kind::pointerUp, time, number));
    for (const auto& [button, number] : kButtons)
        if (buttons & ~before & button) told_.push_back(Make(Kind::pointerDown, time, number));
    if (told_.size() == count) told_.push_back(Make(Kind::pointerMove, time));
}

void Pointer::Lose() {
    if (!held_) return;
    pen_.pressure = 0;
    const size_t count = told_.size();
    Hold({}, 0);
    for (HostInput& release : std::span(told_).subspan(count))
        release.isLost = true;
}

// --- The mouse, and the desktop's pointer

// A held pen or finger may go on beyond the window, and on Wayland a pen has a place of its own.
bool Pointer::IsOfDesktop() const { return hand_ == Hand::mouse || !(held_ || (IsPen() && isOnWayland_)); }

void Pointer::Enter(const QPointF& place) {
    if (!IsOfDesktop()) return;
    place_ = place;
    told_.push_back(Make(Kind::pointerMove, 0));
}

void Pointer::Leave() {
    if (!IsOfDesktop()) return;
    Lose();
    Enter(kNowhere);
}

void Pointer::Rest(const QPointF& place) {
    if (IsOfDesktop()) place_ = place;
}

void Pointer::Follow(const QMouseEvent& event, double time) {
    const bool presses = event.type() == QEvent::MouseButtonPress;
    if (held_ && hand_ != Hand::mouse) {
        // It was pushed while the pen paints. Only a pen that was pulled out in the middle of a stroke is silent.
        if (!pushed_) pushed_ = event.position();
        const bool isUsed = presses || (IsPen() && Distance(*pushed_, event.position()) > kLongestWay);
        if (!isUsed || time - penTime_ < kPause) return;
        Lose();
    }
    Qt::MouseButtons held = held_;
    if (presses)
        held |= event.button();
    else if (event.type() == QEvent::MouseButtonRelease)
        held &= ~event.button();
    else
        held &= event.buttons(); // another program may have taken the release
    hand_ = Hand::mouse;
    place_ = event.position();
    Hold(held, time);
}

// --- Pens

void Pointer::Follow(const QTabletEvent& event, double time) {
    HostPen pen = PenOf(event);
    const bool paints = IsPen() && held_;
    if (!isOnWayland_ && pen.end == pen_.end && GoesOn(event, time)) {
        pen.id = pen_.id;
    } else {
        if (paints && !AreEndsOfOne(pen, pen_) && time - penTime_ < kPause) return; // another one, over another tablet
        isNumbered_ = IsNumbered(event);
    }
    if (paints && pen.id != pen_.id) Lose(); // it was turned round
    penTime_ = time;
    pushed_.reset();
    Learn(event, pen);
    const Qt::MouseButtons held = event.buttons().setFlag(Qt::LeftButton, IsTipDown(event, pens_[pen.id].belief));
    pen_ = pen;
    if (held_ && hand_ == Hand::mouse && !held) return; // it only comes near
    ForgetFinger();
    if (!IsPen()) Lose();
    hand_ = Hand::pen;
    place_ = event.position();
    Hold(held, time);
}

// When any device comes or goes, the library forgets on X11 the number of the pen that is near, until that one comes
// near again. A tip that was down then may rest for long.
bool Pointer::GoesOn(const QTabletEvent& event, double time) const {
    return isNumbered_ && !IsNumbered(event) && Distance(event.position(), place_) < kLongestWay &&
           (time - penTime_ < kPause || pens_.at(pen_.id).belief != Known::Belief::right);
}

// The library doesn't know of every pen what it measures, and takes for granted that it feels pressure.
void Pointer::Learn(const QTabletEvent& event, HostPen& pen) {
    Known& known = pens_[pen.id];
    if (event.xTilt() != 0 || event.yTilt() != 0 || event.rotation() != 0) known.capabilities |= kLeans;
    if (event.tangentialPressure() != 0) known.capabilities |= kHasWheel;
    known.weightless = event.pressure() > 0 ? 0 : known.weightless + event.buttons().testFlag(Qt::LeftButton);
    if (known.weightless == 0 || event.type() == QEvent::TabletPress) known.isWeightless = known.weightless > kLightTap;
    pen.capabilities |= known.capabilities;
    if (known.isWeightless) pen.capabilities &= ~kHasPressure;
}

void Pointer::DevicesChange() {
    if (IsPen() && held_) pens_[pen_.id].belief = Known::Belief::shaken;
}

// When any device comes or goes, the library forgets on X11 that a tip is down. It takes the next release for a press,
// and doesn't notice the press after that: only the pressure tells of it.
bool Pointer::IsTipDown(const QTabletEvent& event, Known::Belief& belief) const {
    using Belief = Known::Belief;
    const bool says = event.buttons() & Qt::LeftButton, was = IsPen() && (held_ & Qt::LeftButton);
    const bool isNews = event.type() != QEvent::TabletMove && event.button() == Qt::LeftButton;
    const bool presses = event.pressure() > kResidue;
    if (belief == Belief::shaken && (!says || (was && isNews)))
        belief = was && (says || presses || !isNews) ? Belief::reversed : Belief::right;
    if (belief == Belief::late && !says) belief = Belief::right;
    if (belief != Belief::reversed) return says && (was || (isNews && belief != Belief::late) || presses);
    if (says) belief = Belief::late;
    return was && !says;
}

void Pointer::FollowProximity(const QTabletEvent& event) {
    HostPen pen = PenOf(event);
    const bool enters = event.type() == QEvent::TabletEnterProximity;
    const bool mayBeOther = isNumbered_ || isOnWayland_;
    if (held_ && (enters || (mayBeOther && pen.id != pen_.id))) return; // something else goes on
    Learn(event, pen);
    if (Known& last = pens_[pen_.id]; enters && last.belief == Known::Belief::late) // it may have a number again
        pens_[pen.id].belief = std::exchange(last.belief, Known::Belief::right);
    isNumbered_ = false;
    if (IsPen()) Lose(); // the desktop took it away in the middle of a stroke
    HostInput input = Make(enters ? Kind::penEnter : Kind::penLeave, 0);
    input.pen = pen;
    told_.push_back(std::move(input));
    if (enters || !IsPen()) return;
    hand_ = Hand::mouse;
    if (isOnWayland_) Enter(kNowhere); // the mouse stayed where it was
}

// --- Fingers. A hand that holds a pen lies on the display, too, often before the pen is near.

void Pointer::ForgetFinger() {
    finger_.reset();
    waiting_.clear();
    rests_ = false;
    if (hand_ == Hand::finger) Lose();
}

void Pointer::BelieveFinger() {
    for (const Sample& sample : std::exchange(waiting_, {})) {
        hand_ = Hand::finger;
        place_ = sample.place;
        if (!held_) Hold({}, sample.time);
        Hold(Qt::LeftButton, sample.time);
    }
}

void Pointer::FollowRest(const std::function<bool(const QPointF&)>& isOnPicture) {
    if (held_ || waiting_.empty()) return;
    const auto isPen = [](const QInputDevice* device) { return device->type() == QInputDevice::DeviceType::Stylus; };
    // On Wayland older libraries don't know of a pen before it has come near.
    const bool mayBePen = isOnWayland_ || !pens_.empty() || std::ranges::any_of(QInputDevice::devices(), isPen);
    rests_ = mayBePen && isOnPicture(waiting_.front().place);
    if (!rests_) BelieveFinger();
}

void Pointer::Follow(const QTouchEvent& event, const QWindow& window, double time) {
    if (event.type() == QEvent::TouchCancel || (held_ && hand_ != Hand::finger)) return ForgetFinger();
    const QList<QEventPoint>& points = event.points();
    if (event.type() == QEvent::TouchBegin) {
        ForgetFinger();
        if (time - penTime_ > kPause) finger_ = points.front().id();
    }
    const auto point = std::ranges::find_if(points, [this](const QEventPoint& each) {
        return each.id() == finger_ && each.state() != QEventPoint::Stationary;
    });
    if (point == points.end()) return;

    waiting_.push_back({window.mapFromGlobal(point->globalPosition()), time});
    const bool lifts = point->state() == QEventPoint::Released;
    if (!held_ && Distance(waiting_.front().place, waiting_.back().place) < kRestlessness) {
        if (!lifts) return;
        if (rests_ && !pens_.empty()) return ForgetFinger(); // who has a pen taps quickly
    }
    BelieveFinger();
    if (!lifts) return;
    Hold({}, time);
    finger_.reset();
}
