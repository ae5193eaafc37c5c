// The window on the real desktop, with the desktop library's own stand-in for a display.
#include "Platform/Controls/Controls.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Host/Desktop.h"
#include "Platform/Host/DesktopWindow.h"
#include "Platform/Host/PenPointer.h"
#include "Platform/Windows/Windows.h"
#include "Tests/Basics/TestFolder.h"

#include <gtest/gtest.h>

#include <QDropEvent>
#include <QGuiApplication>
#include <QImage>
#include <QMimeData>
#include <QPointingDevice>
#include <QTabletEvent>
#include <QTimer>
#include <QTouchEvent>
#include <QWheelEvent>
#include <QWindow>

#include <array>
#include <fstream>
#include <sstream>

namespace {

// Each test sends events of the desktop library to the host's window and reads what the host makes
// of them. Tests with this fixture have a host and a window of their own.
class DesktopHostTest : public testing::Test {
protected:
    using Kind = HostInput::Kind;

    void SetUp() override {
        // The library reads this when the host starts it, so it has to be set before
        // MakeDesktopHost.
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
        host = MakeDesktopHost(argc, argv, {"/a picture.riff"});
        ASSERT_TRUE(host);
        window = QGuiApplication::topLevelWindows().front();
    }

    // The next input of this kind.
    std::optional<HostInput> Next(Kind kind) {
        // Input of other kinds is dropped on the way, so a test must ask for kinds in the order in
        // which they come. The wait of 0 means that only what is already there counts.
        while (auto input = host->Next(0))
            if (input->kind == kind) return input;
        return {};
    }

    QImage Shown() const {
        // The offscreen platform draws into a QImage. On another kind of surface the cast gives
        // null and the result is an empty image.
        const auto* picture = dynamic_cast<QImage*>(static_cast<DesktopWindow*>(window)->store.paintDevice());
        return picture ? picture->convertToFormat(QImage::Format_ARGB32) : QImage();
    }

    // The library goes on using argc and argv for as long as it runs. They are declared before the
    // host, so they are destroyed after it.
    int argc = 1;
    char name[5] = "test";
    char* argv[2] = {name, nullptr};
    std::unique_ptr<Host> host;
    QWindow* window = nullptr;
};

TEST_F(DesktopHostTest, PensAreToldWithAllTheyMeasure) {
    using Device = QInputDevice;
    const Device::Capabilities measures =
        Device::Capability::Pressure | Device::Capability::XTilt | Device::Capability::Rotation;
    // Both ends of the pen share a name and a number, and differ only in the pointer type.
    const QPointingDevice tip("pen", 3, Device::DeviceType::Stylus, QPointingDevice::PointerType::Pen, measures, 1, 2,
                              {}, QPointingDeviceUniqueId::fromNumericId(77));
    const QPointingDevice back("pen", 3, Device::DeviceType::Stylus, QPointingDevice::PointerType::Eraser, measures, 1,
                               2, {}, QPointingDeviceUniqueId::fromNumericId(77));
    const auto send = [this](const QPointingDevice& device, QEvent::Type type, double x, double pressure) {
        QTabletEvent event(type, &device, {x, 20.5}, {x, 20.5}, pressure, 30, -10, -0.5, -90, 0, Qt::ControlModifier,
                           Qt::LeftButton, Qt::LeftButton);
        QCoreApplication::sendEvent(window, &event);
        EXPECT_TRUE(event.isAccepted()) << "or the desktop sends it again as a mouse's";
    };
    send(tip, QEvent::TabletPress, 10.25, 0.5);
    // All ten moves are sent before the first is read, so each must be kept as a sample of its own
    // and not be merged with the next.
    for (int i = 0; i < 10; ++i)
        send(tip, QEvent::TabletMove, 10.25 + i, 0.6);
    send(back, QEvent::TabletPress, 30, 0);

    const auto press = Next(Kind::pointerDown);
    ASSERT_TRUE(press && press->pen);
    EXPECT_EQ(press->x, 10.25);
    EXPECT_EQ(press->button, 1);
    EXPECT_EQ(press->modifiers, cmdKey);
    EXPECT_EQ(press->pen->pressure, 0.5);
    EXPECT_EQ(press->pen->tiltX, 30);
    // A rotation of -90 degrees is told as 270, so that it lies within a full turn.
    EXPECT_EQ(press->pen->rotation, 270);
    // The library's range from -1 to 1 is mapped to 0 to 1: (-0.5 + 1) / 2 is 0.25.
    EXPECT_EQ(press->pen->tangential, 0.25);
    EXPECT_EQ(press->pen->capabilities, 0x1C00u);
    std::optional<HostInput> move;
    for (int i = 0; i < 10; ++i) {
        move = Next(Kind::pointerMove);
        ASSERT_TRUE(move) << "sample " << i;
        EXPECT_EQ(move->x, 10.25 + i);
        EXPECT_EQ(move->pen->id, press->pen->id);
    }
    const auto turned = Next(Kind::pointerDown);
    ASSERT_TRUE(turned);
    EXPECT_EQ(turned->pen->end, HostPen::End::eraser);
    // The other end of the same pen counts as a different pointer, although the number is equal.
    EXPECT_NE(turned->pen->id, press->pen->id);
}

// After a pause the library may tell of a tap with the keys that are held by now.
TEST_F(DesktopHostTest, AQuickTapCountsWithTheKeysOfItsTime) {
    const QPointingDevice pen("pen", 3, QInputDevice::DeviceType::Stylus, QPointingDevice::PointerType::Pen, {}, 1, 2);
    // When Alt is released after the tap, it was held during the tap, though the tap itself comes
    // without it. When Alt is pressed after the tap, it was not held, though the tap comes with
    // it. So the key event that follows, which tells the modifiers before it, decides.
    for (const bool released : {true, false}) {
        const Qt::KeyboardModifiers before = released ? Qt::AltModifier : Qt::NoModifier;
        for (const auto& [type, held] : {std::pair(QEvent::TabletPress, Qt::LeftButton), {QEvent::TabletRelease, {}}}) {
            // The exclusive or gives the tap the state of Alt after the key event, which is the
            // wrong one for its time.
            QTabletEvent tap(type, &pen, {20, 30}, {20, 30}, 0.5, 0, 0, 0, 0, 0, before ^ Qt::AltModifier,
                             Qt::LeftButton, held);
            QCoreApplication::sendEvent(window, &tap);
        }
        QKeyEvent key(released ? QEvent::KeyRelease : QEvent::KeyPress, Qt::Key_Alt, before, 64, 0, 0);
        QCoreApplication::sendEvent(window, &key);
        const auto press = Next(Kind::pointerDown);
        ASSERT_TRUE(press);
        EXPECT_EQ(press->modifiers, released ? optionKey : 0);
    }
}

// What the desktop library tells, a step each: who, what, where, and a pen's pressure in hundredths. "press" and
// "release" are news of a button; "drag" and "move" say whether the library believes that it is held.
class PointerTest : public DesktopHostTest, public ClockSource {
protected:
    void SetUp() override {
        DesktopHostTest::SetUp();
        // The fixture is the clock, so that a pause of a second costs no time and the steps are
        // spaced exactly.
        SetClockSource(this);
    }
    void TearDown() override {
        // The host's clock must be back before the host goes and before this object, which was the
        // clock, is destroyed.
        SetClockSource(CurrentHost().Clock());
        DesktopHostTest::TearDown();
    }
    double SecondsSinceStart() override { return now; }
    int64_t UnixTime() override { return 0; }

    void Tell(const std::string& step) {
        std::istringstream words(step);
        std::string who, what, button;
        double x = 0, pressure = 0;
        // Words that are left out read as empty or 0. The button comes last, so a step that names
        // one has to give the pressure too, as in "pen press 10 0 right".
        words >> who >> what >> x >> pressure >> button;
        // A pause is a second and any other step 5 milliseconds. A pause matches no branch below,
        // so it only moves the clock on.
        now += who == "pause" ? 1 : 0.005;
        const bool presses = what == "press", releases = what == "release";
        const Qt::MouseButton named = button == "right" ? Qt::RightButton : Qt::LeftButton;
        const Qt::MouseButton changed = presses || releases ? named : Qt::NoButton;
        // The buttons are those that are down after the event. A release therefore has none,
        // although it names the button that changed.
        const Qt::MouseButtons held = presses || what == "drag" ? named : Qt::NoButton;
        const auto type = [&](QEvent::Type press, QEvent::Type release, QEvent::Type move) {
            return presses ? press : releases ? release : move;
        };
        const auto send = [&](QObject* to, auto event) {
            // Events carry the same time as the fixture's clock, in milliseconds, so the two agree
            // on how long ago something was.
            event.setTimestamp(static_cast<quint64>(now * 1000));
            QCoreApplication::sendEvent(to, &event);
        };
        if (who == "window") {
            window->hide();
        } else if (who == "devices") {
            static_cast<DesktopWindow*>(window)->pointer.DevicesChange();
        } else if (what == "rests") {
            // The function says where the program paints: left of 100. There a resting finger may
            // be a hand, and right of it, as on a palette, it can be a press. This branch has to
            // come before those for the finger, or "finger rests" would be sent as a touch.
            static_cast<DesktopWindow*>(window)->pointer.FollowRest([](const QPointF& at) { return at.x() < 100; });
        } else if (who == "files") {
            QMimeData files;
            files.setUrls({QUrl("file:///a.png")});
            QDropEvent drop({x, 0}, Qt::CopyAction, &files, Qt::LeftButton, Qt::NoModifier);
            QCoreApplication::sendEvent(window, &drop);
        } else if (what == "leaves") {
            QEvent leave(QEvent::Leave);
            QCoreApplication::sendEvent(window, &leave);
        } else if (what == "enters") {
            send(window, QEnterEvent({x, 0}, {x, 0}, {x, 0}));
        } else if (who == "mouse") {
            send(window, QMouseEvent(type(QEvent::MouseButtonPress, QEvent::MouseButtonRelease, QEvent::MouseMove),
                                     {x, 0}, {x, 0}, changed, held, Qt::NoModifier));
        } else if (who == "finger") {
            const auto state = presses ? QEventPoint::Pressed : releases ? QEventPoint::Released : QEventPoint::Updated;
            // Touch points are given in global coordinates, so the place in the window is mapped
            // first. All touches have the same number, as if there were one finger.
            send(window,
                 QTouchEvent(what == "vanishes" ? QEvent::TouchCancel
                                                : type(QEvent::TouchBegin, QEvent::TouchEnd, QEvent::TouchUpdate),
                             &display, Qt::NoModifier,
                             {QEventPoint(7, state, {}, window->mapToGlobal(QPointF(x, 50)))}));
        } else if (const auto pen = std::ranges::find(pens, QString::fromStdString(who), &QInputDevice::name);
                   pen != std::end(pens)) {
            // News that a pen comes near or goes away is sent to the application, and the rest to
            // the window, so the receiver is a parameter.
            const auto tell = [&](QObject* to, QEvent::Type kind) {
                send(to, QTabletEvent(kind, &*pen, {x, 0}, {x, 0}, pressure / 100, lean, 0, 0, 0, 0, Qt::NoModifier,
                                      changed, held));
            };
            if (what == "comes" || what == "goes")
                tell(qGuiApp, what == "comes" ? QEvent::TabletEnterProximity : QEvent::TabletLeaveProximity);
            else
                tell(window, type(QEvent::TabletPress, QEvent::TabletRelease, QEvent::TabletMove));
        }
    }

    // Where the pointer went, where its button went down and up, and where files fell: "d10 m20 u30 f40".
    std::string Heard() {
        // This empties the queue, so a second call tells only what came since. A lost press is
        // asked for first, because it is also a release and would otherwise read as "u". Kinds
        // without a letter are left out.
        std::string all;
        while (const auto input = host->Next(0)) {
            const char* kind = input->isLost                       ? "l"
                               : input->kind == Kind::pointerDown  ? "d"
                               : input->kind == Kind::pointerUp    ? "u"
                               : input->kind == Kind::pointerMove  ? "m"
                               : input->kind == Kind::filesDropped ? "f"
                                                                   : nullptr;
            if (kind) all += (all.empty() ? "" : " ") + (kind + std::to_string(std::lround(input->x)));
        }
        return all;
    }

    double now = 1000;
    // The tilt that the pen events below carry. Tests change it between steps.
    int lean = 0;
    const QPointingDevice display{
        "display", 1, QInputDevice::DeviceType::TouchScreen, QPointingDevice::PointerType::Finger, {}, 5, 0};
    // Every pen claims to measure pressure and nothing else. Tell finds a pen by its name, and the
    // number is the library's unique identifier, where 0 stands for a pen that has none.
    struct Pen : QPointingDevice {
        Pen(const char* name, qint64 number)
            : QPointingDevice(name, 3, DeviceType::Stylus, PointerType::Pen, Capability::Pressure, 1, 2, {},
                              QPointingDeviceUniqueId::fromNumericId(number)) {}
    };
    const Pen pens[3] = {{"pen", 77}, {"other", 78}, {"numberless", 0}};
};

TEST_F(PointerTest, IsOneWhateverTheLibraryTells) {
    // In each sequence the letters are the only thing the program may notice. In the first,
    // leaving and entering the window during a stroke add nothing, which gives d10 m20 u30. A
    // finger is held back at first: if it vanishes nothing is heard, and if it lifts, its move and
    // press are told together, as in m10 d10 m11 u11.
    const struct {
        const char* what;
        std::vector<std::string> told;
        std::string heard;
        bool isOnWayland = false;
    } sequences[] = {
        {"a stroke goes on beyond the window",
         {"pen press 10 50", "mouse leaves", "pen drag 20 50", "mouse enters 20", "pen release 30"},
         "d10 m20 u30"},
        {"a keyboard wakes up during a stroke: the library forgets pen and tip, and takes the release for a press",
         {"pen press 10 50", "devices change", "numberless move 20 50", "numberless press 30", "pause",
          "numberless drag 40", "numberless drag 50 50", "numberless release 60"},
         "d10 m20 u30 m40 d50 u60"},
        {"the same while the tip rests",
         {"pen press 10 50", "devices change", "pause", "numberless move 20 50", "pause", "numberless press 30",
          "numberless drag 40"},
         "d10 m20 u30 m40"},
        {"the same, and nothing is told before the lift",
         {"pen press 10 50", "devices change", "pause", "numberless press 20", "numberless drag 30"},
         "d10 u20 m30"},
        {"the same with a pen that has no number",
         {"numberless press 10 50", "devices change", "numberless release 20 50", "numberless move 30 50",
          "numberless press 40", "numberless drag 50", "numberless drag 60 50", "numberless release 70"},
         "d10 m20 m30 u40 m50 d60 u70"},
        {"the same, and it comes near again, which the library takes for a press",
         {"numberless press 10 50", "devices change", "numberless release 20 50", "numberless press 30", "pen goes",
          "pen comes", "pen press 40", "pen drag 50 50", "pen release 60"},
         "d10 m20 u30 m40 d50 u60"},
        {"the mouse is touched during a stroke",
         {"pen press 10 50", "mouse drag 90", "mouse press 90", "mouse release 90", "pen release 20"},
         "d10 u20"},
        {"the hand lies on the display before the pen is near, and during the stroke",
         {"finger press 90", "finger move 93", "pen press 10 50", "finger move 70", "pen drag 20 50",
          "finger release 70", "finger press 80", "pen release 30", "finger release 80"},
         "d10 m20 u30"},
        {"the desktop finds out that it was the hand", {"finger press 90", "finger vanishes"}, ""},
        {"a finger taps, and draws",
         {"finger press 10", "finger release 11", "finger press 20", "finger move 60", "finger release 70"},
         "m10 d10 m11 u11 m20 d20 m60 m70 u70"},
        {"another pen lies on a second tablet",
         {"pen press 10 50", "other move 90", "other press 90 50", "numberless press 900 50", "pen drag 20 50",
          "other release 90", "pen release 30"},
         "d10 m20 u30"},
        {"a pen comes near while the mouse drags, and then paints",
         {"mouse press 10", "pen move 90", "mouse drag 20", "pen press 50 50"},
         "d10 m20 l20 d50"},
        {"a pen's other button, and then its tip",
         {"pen press 10 0 right", "pen release 10 0 right", "pen press 20 50"},
         "d10 u10 d20"},
        {"a pen is lost and found during a stroke",
         {"pen comes", "pen press 10 50", "pen goes", "pen comes", "pen drag 20 50", "pen release 30"},
         "d10 l10 d20 u30"},
        {"a tablet is pulled out during a stroke",
         {"pen press 10 50", "pause", "mouse move 90", "mouse press 90"},
         "d10 l10 d90"},
        {"the same, and only the mouse's movement tells of it",
         {"pen press 10 50", "pause", "mouse move 90", "mouse move 190", "mouse move 200"},
         "d10 l10 m200"},
        {"another program takes the mouse's release", {"mouse press 10", "mouse move 20"}, "d10 u20"},
        {"on Wayland the mouse has a place of its own",
         {"pen move 10", "mouse leaves", "mouse enters 90", "pen move 20", "pen goes"},
         "m10 m20 m-1",
         true},
        {"there the mouse drops a file while the pen lies on its tablet",
         {"pen move 10", "files drop 60"},
         "m10 f60",
         true},
        {"there a hand rests on the picture before the first pen is known",
         {"finger press 90", "finger rests", "pen press 10 50", "pen release 20"},
         "d10 u20",
         true},
        {"there is no pen, and a finger taps slowly",
         {"finger press 90", "finger rests", "finger release 90"},
         "m90 d90 m90 u90",
         true},
        {"a hand rests on the picture while the pen is away, and a finger on a palette",
         {"pen move 10", "pause", "finger press 90", "finger rests", "finger release 90", "finger press 200",
          "finger rests", "finger release 200"},
         "m10 m200 d200 m200 u200"},
        {"it was the hand, and the pen comes",
         {"finger press 200", "finger rests", "pen press 10 50", "pen release 20"},
         "m200 d200 l200 d10 u20"},
        {"a finger's end gets lost", {"finger press 90", "finger press 10", "finger release 10"}, "m10 d10 m10 u10"},
        {"a pen's release may have weight", {"pen press 10 50", "pen release 20 50", "pen move 30 50"}, "d10 u20 m30"},
        {"the window is minimised during a stroke", {"pen press 10 50", "window goes"}, "d10 l10"},
    };
    // Time tells similar sequences apart. A mouse that moves right after the pen's last event is
    // ignored, so that stroke ends with the pen's own release. When a pause came before, the
    // tablet counts as pulled out: the stroke is told as lost at its last place, l10, and the
    // mouse's press at 90 starts anew.
    for (const auto& [what, told, heard, isOnWayland] : sequences) {
        // A new Pointer forgets the pens and presses of the sequence before, so the sequences
        // don't depend on their order. It is also where the Wayland rules are switched on.
        static_cast<DesktopWindow*>(window)->pointer = Pointer(isOnWayland);
        // Drops what is still waiting, such as news of the window itself, so that it is not
        // counted in the result.
        Heard();
        for (const std::string& step : told)
            Tell(step);
        EXPECT_EQ(Heard(), heard) << what;
    }
}

TEST_F(PointerTest, AFingerPressesAndHoldsButWhereAPenPaints) {
    WindowRef document = nullptr;
    // The document covers x from 0 to 200 and begins at y 40, so a finger at y 50 touches it for
    // any x below 200. The scroll bar takes x from 150 to 166.
    const Rect content{40, 0, 200, 200};
    ASSERT_EQ(CreateNewWindow(kDocumentWindowClass, 0, &content, &document), noErr);
    ShowWindow(document);
    const Rect right{0, 150, 160, 166};
    ControlRef bar = nullptr;
    CreateScrollBarControl(document, &right, 0, 0, 100, 100, true, nullptr, &bar);
    // Without a known pen a finger may press at 10. Once a pen has come, 210 is beyond the
    // document and still presses, 10 is on the painting area and does not, and 158 is on the
    // scroll bar and does. The last two rely on the pen of the second, so their order matters.
    // "none" and the empty step send nothing.
    for (const auto& [pen, place, presses] :
         {std::tuple("none", 10, true), {"pen comes", 210, true}, {"", 10, false}, {"", 158, true}}) {
        Tell(pen);
        Tell("pause");
        Heard();
        Tell("finger press " + std::to_string(place));
        // The finger alone is not told yet, as it might still be a hand.
        EXPECT_EQ(Heard(), "");
        // This really waits, for up to 0.7 seconds. The input it takes is the move to the finger's
        // place, which is why only the press is left for Heard.
        EXPECT_EQ(host->Next(0.7).has_value(), presses) << pen;
        EXPECT_EQ(Heard(), presses ? "d" + std::to_string(place) : "") << pen;
        Tell("finger vanishes");
    }
    DisposeWindow(document);
}

// The library says of each pen that it feels pressure, and of few that they lean.
TEST_F(PointerTest, ShowsWhatAPenMeasures) {
    const auto measures = [this](const std::string& step) {
        // Older input would be taken for the answer to this step, so the queue is emptied first.
        while (host->Next(0))
            continue;
        Tell(step);
        const auto input = host->Next(0);
        // All bits set stands for input without a pen, or for no input, and cannot be mistaken for
        // a pen that measures nothing, which gives 0.
        return input && input->pen ? input->pen->capabilities : ~0u;
    };
    constexpr uint32_t kPressure = 0x400, kLean = 0x1000;
    EXPECT_EQ(measures("pen move 10"), kPressure);
    // A pen is known to lean from the first tilt that is not 0, and keeps that afterwards.
    lean = 20;
    EXPECT_EQ(measures("pen move 10"), kPressure | kLean);
    lean = 0;
    EXPECT_EQ(measures("pen press 10 50"), kPressure | kLean) << "it stands upright now";

    // The first pen has to be lifted, because another pen is ignored during its stroke.
    Tell("pen release 10");
    Tell("other press 10");
    // Fifty samples without weight refute the library's claim of pressure, and the first sample
    // with weight, even a hundredth, brings it back.
    for (int i = 0; i < 50; ++i)
        Tell("other drag 20");
    Tell("other release 20");
    EXPECT_EQ(measures("other press 10"), 0) << "a whole stroke had no weight";
    EXPECT_EQ(measures("other drag 10 1"), kPressure);

    Tell("other release 10");
    Tell("other goes");
    EXPECT_EQ(measures("mouse enters 10"), ~0u) << "that is no pen any more";
}

TEST_F(DesktopHostTest, APenPointerLeavesNoTraces) {
    for (const double density : {1.0, 1.5, 2.0}) {
        QImage clean(90, 60, QImage::Format_RGB32);
        // Neighbouring pixels differ, so a part put back one pixel off would show in the
        // comparison at the end.
        for (int y = 0; y < clean.height(); ++y)
            for (int x = 0; x < clean.width(); ++x)
                clean.setPixel(x, y, qRgb(x, y, x ^ y));
        clean.setDevicePixelRatio(density);
        QImage picture(5, 5, QImage::Format_ARGB32), window = clean;
        picture.fill(Qt::red);
        PenPointer pointer;
        // The tip is at 1, 1 within the picture of 5 by 5, so the picture begins one up and one
        // left of the pen.
        pointer.SetPicture(picture, {1, 1});
        // The first place lets the picture stick out over the upper left edge. The next two are
        // one apart and overlap, so Draw must not save pixels of the old picture as background. At
        // density 2 the window is 45 by 30, and the last place is its corner.
        for (const QPoint& pen : {QPoint(0, 0), {7, 9}, {8, 9}, {44, 29}}) {
            EXPECT_FALSE(pointer.IsAt(pen));
            // Lifting comes before drawing, as Draw keeps what is beneath the picture. The first
            // time there is nothing to lift, and the window must stay as it is.
            pointer.Lift(window);
            EXPECT_EQ(pointer.Draw(window, pen), QRect(pen - QPoint(1, 1), picture.size()));
            EXPECT_TRUE(pointer.IsAt(pen));
            // The picture is measured in the window's units and drawn in finer pixels. At density
            // 2 the place 44, 29 becomes 88.5, 58.5 and rounds to 89, 59, the last pixel of the
            // image.
            EXPECT_EQ(window.pixelColor((QPointF(pen) * density + QPointF(0.5, 0.5)).toPoint()), Qt::red);
        }
        pointer.Lift(window);
        EXPECT_EQ(window, clean) << "at " << density;
    }
}

TEST_F(DesktopHostTest, KeysTextWheelAndFilesAreTold) {
    // The file that was handed to MakeDesktopHost in SetUp arrives as ordinary input.
    const auto given = Next(Kind::filesOpened);
    ASSERT_TRUE(given);
    EXPECT_EQ(given->files, std::vector<std::string>(1, "/a picture.riff"));

    QKeyEvent control(QEvent::KeyPress, Qt::Key_Control, Qt::NoModifier, 37, 0, 0);
    // With Control held the library gives the control character 0x13 as text. The program is to
    // hear the letter, "s", and the Mac's key code for it, 1, instead of the native one.
    QKeyEvent letter(QEvent::KeyPress, Qt::Key_S, Qt::ControlModifier, 39, 0, 0, "\x13");
    QCoreApplication::sendEvent(window, &control);
    QCoreApplication::sendEvent(window, &letter);
    auto key = Next(Kind::keyDown);
    ASSERT_TRUE(key);
    EXPECT_EQ(key->modifiers, cmdKey) << "the key itself counts already";
    key = Next(Kind::keyDown);
    ASSERT_TRUE(key);
    EXPECT_EQ(key->text, "s");
    EXPECT_EQ(key->keyCode, 1);

    // A full notch is 120, so 60 is half a turn. With Alt the movement comes on the horizontal
    // axis, and has to count as vertical all the same.
    for (const auto& [modifier, delta] : {std::pair(Qt::NoModifier, QPoint(0, 60)), {Qt::AltModifier, QPoint(60, 0)}}) {
        QWheelEvent wheel({40, 50}, {40, 50}, {}, delta, Qt::NoButton, modifier, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(window, &wheel);
        const auto turn = Next(Kind::wheel);
        ASSERT_TRUE(turn);
        EXPECT_EQ(turn->wheelY, 0.5);
    }

    QMimeData files;
    // The byte E9 alone is not valid UTF-8, so the path must get through as bytes and not as
    // decoded text. The second address is no local file and is left out.
    files.setUrls(
        {QUrl("file:///tmp/caf%E9 b.png"), QUrl("https://example.org/x.png")}); // its name is from an old disk
    // Shift asks for a move, and the source offers both, yet the answer has to be a copy.
    QDropEvent drop({60, 70}, Qt::CopyAction | Qt::MoveAction, &files, Qt::LeftButton, Qt::ShiftModifier);
    QCoreApplication::sendEvent(window, &drop);
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction) << "the other program deletes what was moved";
    const auto dropped = Next(Kind::filesDropped);
    ASSERT_TRUE(dropped);
    EXPECT_EQ(dropped->files, std::vector<std::string>(1, "/tmp/caf\xE9 b.png"));
    EXPECT_EQ(dropped->x, 60);

    QCloseEvent close;
    QCoreApplication::sendEvent(window, &close);
    EXPECT_TRUE(Next(Kind::closeRequest));
    EXPECT_FALSE(close.isAccepted()) << "the program asks about unsaved pictures first";
}

// Two clicks stay a double click for a program that was busy meanwhile, and others stay apart. An X server counts
// milliseconds in 32 bits, and begins again after seven weeks.
TEST_F(DesktopHostTest, ABusyProgramHearsWhenThingsHappened) {
    // Returns the time that the host tells for the press, in seconds, taken from the event and not
    // from when it was read.
    const auto press = [this](uint32_t milliseconds) {
        for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
            QMouseEvent event(type, {20, 20}, {20, 20}, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
            event.setTimestamp(milliseconds);
            QCoreApplication::sendEvent(window, &event);
        }
        const auto told = Next(Kind::pointerDown);
        return told ? told->time : 0;
    };
    // The first start is 296 milliseconds before the 32-bit counter ends, and the second is after
    // it has begun again. In each round 0.2 seconds really pass between the clicks, but their
    // stamps are 100 milliseconds apart, so 0.1 is wanted.
    for (const uint32_t start : {4294967000u, 5000u}) {
        const double first = press(start);
        Delay(12, nullptr);
        EXPECT_NEAR(press(start + 100) - first, 0.1, 0.001);
        Delay(12, nullptr);
    }
}

// Some desktops take the pointer from a program that is busy, and keep the release.
TEST_F(DesktopHostTest, ADragEndsWhereThePointerIsTakenAway) {
    QMouseEvent press(QEvent::MouseButtonPress, {20, 30}, {20, 30}, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(window, &press);
    // The first leave ends the drag at the last known place. The second finds no button held, and
    // must not tell a further release.
    for (const bool holds : {true, false}) {
        QEvent leave(QEvent::Leave);
        QCoreApplication::sendEvent(window, &leave);
        const auto release = Next(Kind::pointerUp);
        ASSERT_EQ(release.has_value(), holds);
        if (release) {
            EXPECT_EQ(std::pair(release->x, release->y), std::pair(20.0, 30.0));
        }
    }
}

TEST_F(DesktopHostTest, AHandThatRestsWhereTheWindowComesIsKnown) {
    while (Next(Kind::pointerMove)) // where the window came
        continue;
    // No mouse movement follows, so the entering itself has to tell the program where the pointer
    // is.
    QEnterEvent enter({20, 30}, {20, 30}, {20, 30});
    QCoreApplication::sendEvent(window, &enter);
    const auto move = Next(Kind::pointerMove);
    ASSERT_TRUE(move);
    EXPECT_EQ(std::pair(move->x, move->y), std::pair(20.0, 30.0));
}

// The desktop library may repeat a key before it reads that the key was released.
TEST_F(DesktopHostTest, AReleasedKeyDoesNotRepeat) {
    // Posted events belong to the library, which deletes them, so they have to be made with new.
    const auto key = [](QEvent::Type type, bool repeats) {
        return new QKeyEvent(type, Qt::Key_R, Qt::NoModifier, 27, 0, 0, "r", repeats);
    };
    for (const bool released : {false, true}) {
        QCoreApplication::postEvent(window, key(QEvent::KeyPress, true));
        // The release comes 2 milliseconds after the repeat, so the host can know of it only if it
        // holds a repeat back for a moment. Without a release the repeat must still be told.
        if (released)
            QTimer::singleShot(2, window, [&] { QCoreApplication::postEvent(window, key(QEvent::KeyRelease, false)); });
        EXPECT_EQ(Next(Kind::keyRepeat).has_value(), !released);
        Delay(12, nullptr); // a fifth of a second
    }
}

// With new buffers, as for a monitor of another density, the library forgets what the window showed.
TEST_F(DesktopHostTest, AnUncoveredWindowIsShownAgain) {
    while (Next(Kind::resize))
        continue;
    // The host has no copy to rely on, so it tells a resize, which makes the program show its
    // picture again.
    QExposeEvent expose(QRegion(0, 0, 10, 10));
    QCoreApplication::sendEvent(window, &expose);
    EXPECT_TRUE(Next(Kind::resize));
}

// The program's pixels have nothing in their upper bytes. Where the window has an alpha, the desktop would shine
// through.
TEST_F(DesktopHostTest, TheWindowIsOpaque) {
    const TemporaryFolder folder;
    const std::filesystem::path before = std::filesystem::current_path();
    // The library allows one application object at a time and chooses its platform when that
    // starts, so the old host must go first. The fixture's window goes with it and is not used
    // below.
    host.reset();
    setenv("QT_QPA_PLATFORM", "minimal", 1); // its windows have an alpha, and are kept as files when that is asked for
    setenv("QT_DEBUG_BACKINGSTORE", "1", 1);
    host = MakeDesktopHost(argc, argv, {});
    // The platform saves its pictures in the current folder, so this must be changed before the
    // first one is shown.
    std::filesystem::current_path(folder.path);
    while (host->Next(0))
        continue;
    const HostRect size = host->ScreenSize();
    const std::vector<uint32_t> pixels(static_cast<size_t>(size.right) * size.bottom, 0x00336699);
    host->Show(pixels.data(), size.right, std::array{size});
    // Goes back before anything is checked, so that a failed assertion cannot leave later tests in
    // a folder that is about to be deleted.
    std::filesystem::current_path(before);
    unsetenv("QT_DEBUG_BACKINGSTORE");

    std::string last;
    // The names of the saved pictures are numbered, so the greatest is the newest.
    for (const auto& file : std::filesystem::directory_iterator(folder.path))
        last = std::max(last, file.path().string());
    const QImage shown = QImage(QString::fromStdString(last)).convertToFormat(QImage::Format_ARGB32);
    ASSERT_FALSE(shown.isNull());
    QImage wanted(shown.size(), QImage::Format_ARGB32);
    // The same colour, but with FF as alpha where the program's pixels had 00.
    wanted.fill(0xFF336699);
    EXPECT_EQ(shown, wanted);
}

// A desktop that was busy may give all that was typed meanwhile the same time.
TEST_F(DesktopHostTest, AFigureTypedTwiceCountsTwice) {
    // Two equal presses with one time stamp must not be taken for one event that was delivered
    // twice.
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease, QEvent::KeyPress, QEvent::KeyRelease}) {
        QKeyEvent key(type, Qt::Key_4, Qt::NoModifier, 13, 0, 0, "4");
        key.setTimestamp(5000);
        QCoreApplication::sendEvent(window, &key);
    }
    EXPECT_TRUE(Next(Kind::keyDown));
    EXPECT_TRUE(Next(Kind::keyDown));
}

// Where windows are tiled, one may become smaller than the program's dialogs.
TEST_F(DesktopHostTest, AWindowThatIsTooSmallShowsAllOfThePicture) {
    // The host sets a smallest size and may start with the window enlarged. Both would keep it
    // from becoming as small as this test needs.
    window->setMinimumSize({});
    window->setWindowStates(Qt::WindowNoState);
    window->resize(392, 300);
    while (host->Next(0))
        continue;
    const HostRect size = host->ScreenSize();
    // The picture stays twice as large as the window each way and is shown at half size, so a
    // press at 196, 30 in the window is at 392, 60 in the picture.
    EXPECT_EQ(std::pair(size.right, size.bottom), std::pair(784, 600));
    QMouseEvent press(QEvent::MouseButtonPress, {196, 30}, {196, 30}, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(window, &press);
    const auto told = Next(Kind::pointerDown);
    ASSERT_TRUE(told);
    EXPECT_EQ(std::pair(told->x, told->y), std::pair(392.0, 60.0));

    std::vector<uint32_t> pixels(static_cast<size_t>(size.right) * size.bottom, 0x336699);
    host->Show(pixels.data(), size.right, std::array{size});
    std::ranges::fill(pixels, 0xCC9966);
    // Only this part is named as changed, though all pixels are new. Window pixel 391, 299 is
    // picture pixel 782, 598, inside it, and 290, 190 is 580, 380, outside, where the old colour
    // has to stay.
    host->Show(pixels.data(), size.right, std::array{HostRect{600, 400, 784, 600}});
    const QImage shown = Shown();
    EXPECT_EQ(shown.pixel(391, 299), 0xFFCC9966);
    EXPECT_EQ(shown.pixel(290, 190), 0xFF336699);
}

// The screens as the desktop library's stand-in reads them, and the window that was left last.
TEST(DesktopWindowTest, ItFitsTheScreensAndStaysStretchedOverTwo) {
    const TemporaryFolder folder;
    // The kept size lives in the user's state folder, so XDG_STATE_HOME has to be set before this
    // test runs.
    const auto window = std::filesystem::path(std::getenv("XDG_STATE_HOME")) / "umbrane" / "window";
    std::filesystem::create_directories(window.parent_path());
    const std::string small = R"({"x": 0, "y": 0, "width": 683, "height": 384})"; // 1366 x 768 at 200 %
    const std::string large = R"({"x": 0, "y": 0, "width": 1600, "height": 1080})";
    const std::string two = large + R"(, {"name": "2", "x": 1600, "y": 0, "width": 1600, "height": 1080})";
    // Kept is the text left by an earlier run: width, height and, if known, the place. A window of
    // 3190 by 1040 at 5, 25 ends at 3195, 1065, which fits on two screens of 1600 side by side.
    // With one screen its width is cut to 1600. Without a place, 2500 is cut to one screen too,
    // even when there are two.
    const struct {
        std::string screens, kept;
        QSize size;
    } cases[] = {
        {small, "", {679, 380}},
        {large, "1500 900", {1500, 900}},
        {large, "3190 1040 at 5 25", {1600, 1040}},
        {two, "", {1440, 900}},
        {large + R"(, {"name": "2", "x": 1600, "y": 0, "width": 640, "height": 400})", "500 300", {624, 360}},
        {two, "2500 1000", {1600, 1000}}, // from a large monitor that is gone
        {two, "3190 1040 at 5 25", {3190, 1040}},
    };
    for (const auto& [screens, kept, size] : cases) {
        // The streams are temporaries and close at the end of their statements, so both files are
        // complete before the host reads them.
        std::ofstream(folder.path + "/screens") << R"({"screens": [)" << screens << "]}";
        std::ofstream(window) << kept;
        setenv("QT_QPA_PLATFORM", ("offscreen:configfile=" + folder.path + "/screens").c_str(), 1);
        int argc = 1;
        char name[] = "test", *argv[] = {name, nullptr};
        // Each round has a host of its own, as screens and kept size are read at its start. It
        // ends with the round, and the next round overwrites what it left.
        const std::unique_ptr<Host> host = MakeDesktopHost(argc, argv, {});
        ASSERT_TRUE(host);
        const QWindow& shown = *QGuiApplication::topLevelWindows().front();
        EXPECT_EQ(shown.size(), size) << screens << kept;
        // Holds when the smallest size is no larger than the real one in either direction.
        EXPECT_EQ(shown.minimumSize().boundedTo(size), shown.minimumSize()) << "desktops would make it larger";
    }
    std::string left;
    std::getline(std::ifstream(window), left);
    // The last host has written its size and place when it went, in the form in which it read
    // them.
    EXPECT_EQ(left, "3190 1040 at 5 25");
    // Later tests would otherwise start with this size instead of the usual one.
    std::filesystem::remove(window);
}

TEST_F(DesktopHostTest, WhatAnInputMethodComposesIsSeen) {
    const HostRect size = host->ScreenSize();
    const std::vector<uint32_t> pixels(static_cast<size_t>(size.right) * size.bottom, 0x336699);
    // The text that is being composed is drawn over the picture at this place, so the pixel just
    // inside it shows whether it is there.
    host->SetTextPlace(100, 200, 20);
    const auto send = [&](const QString& composed, const QString& committed) {
        QInputMethodEvent event(composed, {});
        event.setCommitString(committed);
        QCoreApplication::sendEvent(window, &event);
        // The host draws the composed text when it shows the picture, so the picture has to be
        // shown before the pixel is read.
        host->Show(pixels.data(), size.right, std::array{size});
        return Shown().pixel(101, 201);
    };
    EXPECT_EQ(send("kana", {}), 0xFFFFFFFF);
    EXPECT_TRUE(Next(Kind::resize)) << "the program is asked to show its picture";
    // Committing ends the composition: the picture is visible again, and the whole text comes in
    // one key press.
    EXPECT_EQ(send({}, "かな"), 0xFF336699);
    const auto typed = Next(Kind::keyDown);
    ASSERT_TRUE(typed);
    EXPECT_EQ(typed->text, "かな");
}

} // namespace
