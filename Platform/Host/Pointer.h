// What the hand does. The desktop library tells of pen, finger and mouse side by side, in any order and at times
// wrongly; here they become one pointer with one state. Whoever holds a button has it.
#pragma once

#include "Platform/Host/Host.h"

#include <QPointF>

#include <functional>
#include <map>
#include <optional>
#include <vector>

class QMouseEvent;
class QTabletEvent;
class QTouchEvent;
class QWindow;

class Pointer {
public:
    explicit Pointer(bool isOnWayland) : isOnWayland_(isOnWayland) {}

    // Times are those of the program's clock.
    void Follow(const QMouseEvent& event, double time);
    void Follow(const QTabletEvent& event, double time);
    void FollowProximity(const QTabletEvent& event); // a pen comes near, or goes
    void DevicesChange();                            // some input device was plugged in or out, on X11
    void Follow(const QTouchEvent& event, const QWindow& window, double time);
    // A finger has been down for a while. On a picture that may be the hand that holds a pen.
    void FollowRest(const std::function<bool(const QPointF&)>& isOnPicture);
    // The desktop's pointer comes over the window, and goes. Nothing lies under it any more then.
    void Enter(const QPointF& place);
    void Leave();
    // What was begun ends where it is: the desktop took the pointer away, and tells nobody of the release.
    void Lose();
    // For what tells a place beside its news, as a wheel that is turned.
    void Rest(const QPointF& place);

    std::vector<HostInput> Take(); // what the hand did since, without the keys that were held
    QPointF Place() const { return place_; }
    bool IsPen() const { return hand_ == Hand::pen; }

private:
    enum class Hand : uint8_t { mouse, finger, pen };
    struct Sample {
        QPointF place;
        double time;
    };
    // What a pen has shown of itself.
    struct Known {
        uint32_t capabilities = 0;
        int weightless = 0; // samples in a row in which it pressed without pressure
        bool isWeightless = false;
        // Of the library, whether its tip is down. After a reversed one it is late: it sees no lift.
        enum class Belief : uint8_t { right, shaken, reversed, late } belief{};
    };

    bool GoesOn(const QTabletEvent& event, double time) const;
    void Learn(const QTabletEvent& event, HostPen& pen);
    bool IsTipDown(const QTabletEvent& event, Known::Belief& belief) const;
    bool IsOfDesktop() const;
    void ForgetFinger();
    void BelieveFinger();
    void Hold(Qt::MouseButtons buttons, double time);
    HostInput Make(HostInput::Kind kind, double time, uint8_t button = 0) const;

    bool isOnWayland_;
    Hand hand_ = Hand::mouse; // that moved the pointer last
    Qt::MouseButtons held_;
    QPointF place_;
    HostPen pen_; // as it was last
    bool isNumbered_ = false;
    double penTime_ = -1;
    std::optional<QPointF> pushed_; // where the mouse was when it moved first after that
    std::map<uint64_t, Known> pens_;
    std::optional<int> finger_;
    std::vector<Sample> waiting_; // of a finger that may be the hand's that holds a pen
    bool rests_ = false;          // on a picture, for a while
    std::vector<HostInput> told_;
};
