// The program's window on the desktop. It keeps whatever the user does there, in the order in which it was done.
#pragma once

#include "Platform/Host/Pointer.h"

#include <QAbstractNativeEventFilter>
#include <QBackingStore>
#include <QMargins>
#include <QTemporaryDir>
#include <QTimer>
#include <QWindow>

#include <deque>
#include <optional>

class QInputEvent;
class QMimeData;
class QPainter;
class QUrl;

bool IsOnWayland();

class DesktopWindow : public QWindow, QAbstractNativeEventFilter {
public:
    using Kind = HostInput::Kind;

    DesktopWindow();
    ~DesktopWindow() override;

    std::deque<HostInput> inputs;
    QBackingStore store;
    QRect textPlace;
    QString composed; // there, by an input method that has not handed it over yet
    Pointer pointer{IsOnWayland()};
    int presses = 0; // so far; on Wayland older libraries have no leave for the clipboard from a pen's

    void Add(HostInput input);
    HostInput Make(Kind kind) const;
    // What the program draws is never smaller than it needs. A smaller window, as some desktops make it all the same,
    // shows it reduced to this share.
    double Reduction() const;
    QSize PictureSize() const;
    QRegion Reduced(const QRegion& picture) const;
    // Over the picture, until the input method hands the text over. Empty when there is nothing to show.
    QRect ComposedPlace() const;
    void DrawComposed(QPainter& painter) const;
    void NoticeDensity();

protected:
    void exposeEvent(QExposeEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void tabletEvent(QTabletEvent* event) override;
    void touchEvent(QTouchEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    bool event(QEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;
    bool nativeEventFilter(const QByteArray& kind, void* event, qintptr*) override;

private:
    double TimeOf(const QInputEvent& event);
    HostInput Stamped(Kind kind, const QInputEvent& event);
    uint16_t Modifiers(Qt::KeyboardModifiers keys) const;
    void AddMouse(const QMouseEvent& event);
    void AddPointer(Qt::KeyboardModifiers keys);
    void AddKey(Kind kind, const QKeyEvent& event);
    void CorrectPens(uint16_t modifiers);
    bool IsRepeat(const QKeyEvent& press) const;
    void AddSize();
    void FollowFrame();
    std::vector<std::string> KeepDropped(const QMimeData& data);

    QSize ownSize; // that it takes again when it is no longer maximised
    double shownDensity = 0;
    QMargins frame;
    QTimer fingerRests;
    quint32 heldKey = 0; // the last one that was pressed
    std::optional<double> clockOffset;
    double lastTime = 0;
    bool capsLock = false;
    QTemporaryDir dropped;
    int droppedCount = 0;
};

// For what the desktop tells without the keys that are held.
HostInput WithHeldKeys(HostInput input);

// As the disk has it: a name from an old disk may be no text. Empty for addresses of other than files.
std::string PathOfAddress(const QUrl& address);
