#include "Platform/Host/DesktopWindow.h"

#include "Platform/Events/EventInternals.h"
#include "Platform/Exchange/Drag.h"
#include "Platform/Host/KeyTable.h"

#include <QDir>
#include <QDropEvent>
#include <QGuiApplication>
#include <QIcon>
#include <QInputMethodEvent>
#include <QMimeData>
#include <QPainter>
#include <QPainterPath>
#include <QPointingDevice>
#include <QScreen>
#include <QTabletEvent>
#include <QWheelEvent>

#include <filesystem>
#include <fstream>
#include <ranges>

namespace {

constexpr int kFirstWidth = 1440, kFirstHeight = 900;
constexpr int kLeastWidth = 784, kLeastHeight = 510; // the longest tool bar and the highest dialog have room
constexpr QSize kFrame(16, 40);                      // that a desktop puts around a window
constexpr int kKernelToServerCodes = 8;              // display servers count keys from there
constexpr int kRest = 500;                           // milliseconds after which a still finger presses

uint8_t ModifierBits(Qt::KeyboardModifiers modifiers) {
    uint8_t bits = 0;
    if (modifiers & Qt::ShiftModifier) bits |= desktopShift;
    if (modifiers & Qt::ControlModifier) bits |= desktopCtrl;
    if (modifiers & Qt::AltModifier) bits |= desktopAlt;
    if (modifiers & Qt::MetaModifier) bits |= desktopSuper;
    return bits;
}

uint8_t ModifierOfKey(int key) {
    switch (key) {
    case Qt::Key_Shift:
        return desktopShift;
    case Qt::Key_Control:
        return desktopCtrl;
    case Qt::Key_Alt:
        return desktopAlt;
    case Qt::Key_Meta:
    case Qt::Key_Super_L:
    case Qt::Key_Super_R:
        return desktopSuper;
    default:
        return 0;
    }
}

QSize ScreenSpace() { return QGuiApplication::primaryScreen()->availableSize(); }

// How the user left the program's window, in a file of its own: "1440 900", and " maximised" behind it. Then the size
// is the one that it had before, and takes again. A window that was stretched over several monitors comes back to its
// place: "3190 1040 at 2 20".
struct WindowState {
    int width = 0, height = 0;
    bool isMaximised = false;
    std::optional<QPoint> place{};

    static std::filesystem::path File() {
        const char* folder = std::getenv("XDG_STATE_HOME");
        const char* home = std::getenv("HOME");
        const std::filesystem::path base = folder && *folder ? folder : std::string(home ? home : "") + "/.local/state";
        return base / "umbrane" / "window";
    }
    static WindowState Read() {
        std::ifstream file(File());
        std::string word;
        int width = 0, height = 0, x = 0, y = 0;
        if (!(file >> width >> height)) {
            const QSize first = QSize(kFirstWidth, kFirstHeight).boundedTo(ScreenSpace());
            return {first.width(), first.height()};
        }
        file >> word;
        if (word == "at" && file >> x >> y) return {width, height, false, QPoint(x, y)};
        return {width, height, word == "maximised"};
    }
    void Write() const {
        std::error_code error;
        std::filesystem::create_directories(File().parent_path(), error);
        std::ofstream file(File());
        file << width << ' ' << height << (isMaximised ? " maximised" : "");
        if (place) file << " at " << place->x() << ' ' << place->y();
        file << '\n';
    }
};

// The drawing of umbrane.svg, for desktops that don't take a window's icon from the installed program.
QIcon ProgramIcon() {
    QPixmap picture(128, 128);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0xf3ead8));
    painter.drawRoundedRect(8, 8, 112, 112, 24, 24);
    QPainterPath letter({39, 36});
    letter.lineTo(39, 66);
    letter.cubicTo(39, 86, 49, 95, 64, 95);
    letter.cubicTo(79, 95, 89, 86, 89, 66);
    letter.lineTo(89, 48);
    painter.strokePath(letter, QPen(QColor(0x7a4a24), 19, Qt::SolidLine, Qt::RoundCap));
    QPainterPath tip({79.5, 50});
    tip.cubicTo(79.5, 40, 86.5, 36, 90.5, 22);
    tip.cubicTo(96.5, 31, 98.5, 40, 98.5, 50);
    tip.arcTo(79.5, 40.5, 19, 19, 0, -180);
    painter.fillPath(tip, QColor(0x2f73d0));
    return picture;
}

// The user stretches such a window over several.
bool IsLargerThanAnyScreen(const QSize& size) {
    return std::ranges::none_of(QGuiApplication::screens(),
                                [&](const QScreen* screen) { return size.boundedTo(screen->size()) == size; });
}

// A frame around a window as large as the screen would push its lower edge out.
bool FillsScreen(const QSize& size) {
    return !IsLargerThanAnyScreen(size) && size.height() + kFrame.height() > ScreenSpace().height();
}

bool HasPictures(const QMimeData& data) {
    return data.hasImage() || std::ranges::any_of(data.urls(), &QUrl::isLocalFile);
}

bool IsOnX11() { return QGuiApplication::platformName() == "xcb"; }

} // namespace

bool IsOnWayland() { return QGuiApplication::platformName().startsWith("wayland"); }

std::string PathOfAddress(const QUrl& address) {
    if (!address.isLocalFile()) return {};
    return QByteArray::fromPercentEncoding(address.path(QUrl::FullyEncoded).toLatin1()).toStdString();
}

HostInput WithHeldKeys(HostInput input) {
    input.modifiers = UserKeys().Modifiers(ModifierBits(QGuiApplication::queryKeyboardModifiers()));
    return input;
}

DesktopWindow::DesktopWindow() : store(this), dropped(QDir::tempPath() + kDroppedPictures + "XXXXXX") {
    setSurfaceType(QSurface::RasterSurface);
    setTitle("Umbrane");
    setIcon(ProgramIcon());
    const QSize space = ScreenSpace();
    QSize least(kLeastWidth, kLeastHeight);
    for (const QScreen* screen : QGuiApplication::screens()) // it may be moved to any
        least = least.boundedTo(screen->availableSize() - kFrame);
    setMinimumSize(least);
    const WindowState last = WindowState::Read();
    const QSize kept(last.width, last.height);
    const QRect all = QGuiApplication::primaryScreen()->availableVirtualGeometry();
    const QRect stretched = last.place ? QRect(*last.place, kept) & all : QRect();
    const bool isStretched = IsLargerThanAnyScreen(stretched.size()) && QGuiApplication::screenAt(stretched.topLeft());
    ownSize = isStretched ? stretched.size() : kept.expandedTo(minimumSize()).boundedTo(space);
    const bool fillsScreen = FillsScreen(ownSize);
    if (fillsScreen) ownSize = ownSize.boundedTo(space * 0.9); // with its frame and the desktop's bars
    resize(ownSize);
    if (isStretched) setPosition(stretched.topLeft());
    if (last.isMaximised || fillsScreen) setWindowStates(Qt::WindowMaximized);
    store.resize(size());
    fingerRests.setSingleShot(true); // the library is silent about a finger that lies still
    fingerRests.callOnTimeout(this, [this] {
        pointer.FollowRest([this](const QPointF& place) {
            const QPointF picture = place / Reduction();
            return IsOverDocument({static_cast<int16_t>(picture.y()), static_cast<int16_t>(picture.x())});
        });
        AddPointer(QGuiApplication::queryKeyboardModifiers());
    });
    qGuiApp->installEventFilter(this);
    qGuiApp->installNativeEventFilter(this);
}

DesktopWindow::~DesktopWindow() {
    if (windowStates() & Qt::WindowFullScreen) return;
    const bool isMaximised = windowStates().testFlag(Qt::WindowMaximized);
    const QSize kept = isMaximised ? ownSize : size();
    WindowState state{kept.width(), kept.height(), isMaximised};
    if (!isMaximised && IsLargerThanAnyScreen(kept)) state.place = position();
    state.Write();
}

double DesktopWindow::Reduction() const {
    constexpr double kLeast = 0.25; // places in the picture have 16 bits
    return std::clamp(std::min(width() / double{kLeastWidth}, height() / double{kLeastHeight}), kLeast, 1.0);
}

QSize DesktopWindow::PictureSize() const {
    const double reduction = Reduction();
    return {static_cast<int>(std::ceil(width() / reduction)), static_cast<int>(std::ceil(height() / reduction))};
}

QRegion DesktopWindow::Reduced(const QRegion& picture) const {
    const double reduction = Reduction();
    if (reduction == 1) return picture;
    QRegion reduced;
    for (const QRect& area : picture)
        reduced += QTransform::fromScale(reduction, reduction).mapRect(QRectF(area)).toAlignedRect();
    return reduced;
}

static QFont FontOfComposed(int height) {
    QFont font;
    font.setPixelSize(std::clamp(height * 3 / 4, 12, 48));
    font.setUnderline(true);
    return font;
}

QRect DesktopWindow::ComposedPlace() const {
    if (composed.isEmpty() || textPlace.isEmpty()) return {};
    const QFontMetrics metrics(FontOfComposed(textPlace.height()));
    const int width = metrics.horizontalAdvance(composed), height = std::max(metrics.height(), textPlace.height());
    return {std::clamp(textPlace.left(), 0, std::max(0, this->width() - width)), textPlace.top(), width, height};
}

void DesktopWindow::DrawComposed(QPainter& painter) const {
    const QRect place = ComposedPlace();
    if (place.isEmpty()) return;
    painter.fillRect(place, Qt::white);
    painter.setPen(Qt::black);
    painter.setFont(FontOfComposed(textPlace.height()));
    painter.drawText(place, Qt::AlignVCenter, composed);
}

void DesktopWindow::Add(HostInput input) {
    const double reduction = Reduction();
    input.x /= reduction;
    input.y /= reduction;
    inputs.push_back(std::move(input));
}

HostInput DesktopWindow::Make(Kind kind) const {
    HostInput input;
    input.kind = kind;
    input.x = pointer.Place().x();
    input.y = pointer.Place().y();
    return input;
}

// On a monitor of another density the library begins new buffers, and may not say so.
void DesktopWindow::NoticeDensity() {
    const double density = devicePixelRatio();
    if (std::exchange(shownDensity, density) != density) AddSize();
}

void DesktopWindow::exposeEvent(QExposeEvent*) {
    if (!isExposed()) {
        pointer.Lose();
        return AddPointer({});
    }
    store.beginPaint({}); // on Wayland there is nothing to show before the first painting, and after a new size
    store.endPaint();
    store.flush(QRect(QPoint(), size()));
    AddSize();
}

void DesktopWindow::resizeEvent(QResizeEvent*) {
    store.resize(size());
    // The new state may come only after the size.
    if (!(windowStates() & (Qt::WindowMaximized | Qt::WindowFullScreen)) && !FillsScreen(size())) ownSize = size();
    AddSize();
    FollowFrame();
}

void DesktopWindow::mousePressEvent(QMouseEvent* event) { AddMouse(*event); }
void DesktopWindow::mouseReleaseEvent(QMouseEvent* event) { AddMouse(*event); }
void DesktopWindow::mouseMoveEvent(QMouseEvent* event) { AddMouse(*event); }

void DesktopWindow::AddMouse(const QMouseEvent& event) {
    pointer.Follow(event, TimeOf(event));
    AddPointer(event.modifiers());
}

void DesktopWindow::tabletEvent(QTabletEvent* event) {
    event->accept();
    pointer.Follow(*event, TimeOf(*event));
    // On Wayland older libraries tell of pens without the keys that are held.
    AddPointer(IsOnWayland() ? QGuiApplication::queryKeyboardModifiers() : event->modifiers());
}

// Some pads are mice, too.
void DesktopWindow::touchEvent(QTouchEvent* event) {
    event->setAccepted(!event->device()->capabilities().testFlag(QInputDevice::Capability::MouseEmulation));
    if (!event->isAccepted()) return;
    if (event->type() == QEvent::TouchBegin) fingerRests.start(kRest);
    pointer.Follow(*event, *this, TimeOf(*event));
    AddPointer(event->modifiers());
}

void DesktopWindow::wheelEvent(QWheelEvent* event) {
    pointer.Rest(event->position());
    HostInput input = Stamped(Kind::wheel, *event);
    constexpr double kNotch = 120;
    QPoint turn = event->angleDelta();
    // The library turns an upright wheel into a sideways one while Alt is held.
    if ((event->modifiers() & Qt::AltModifier) && turn.y() == 0) turn = turn.transposed();
    input.wheelX = turn.x() / kNotch;
    input.wheelY = turn.y() / kNotch;
    Add(std::move(input));
}

void DesktopWindow::keyPressEvent(QKeyEvent* event) {
    if (IsRepeat(*event)) return AddKey(Kind::keyRepeat, *event);
    ++presses;
    heldKey = event->nativeScanCode();
    AddKey(Kind::keyDown, *event);
}

void DesktopWindow::keyReleaseEvent(QKeyEvent* event) {
    if (event->isAutoRepeat() && !IsOnX11()) return;
    if (heldKey == event->nativeScanCode()) heldKey = 0;
    AddKey(Kind::keyUp, *event);
}

bool DesktopWindow::event(QEvent* event) {
    switch (event->type()) {
    case QEvent::InputMethod: {
        const auto* news = static_cast<QInputMethodEvent*>(event);
        const QString text = news->commitString();
        if (composed != news->preeditString()) {
            composed = news->preeditString();
            AddSize();
        }
        if (!text.isEmpty()) {
            HostInput input = Make(Kind::keyDown);
            input.keyCode = 0xFF;
            input.text = text.toStdString();
            Add(std::move(input));
        }
        return true;
    }
    case QEvent::InputMethodQuery: {
        auto* query = static_cast<QInputMethodQueryEvent*>(event);
        query->setValue(Qt::ImEnabled, !textPlace.isEmpty());
        query->setValue(Qt::ImCursorRectangle, textPlace);
        return true;
    }
    case QEvent::Enter: // the hand may rest there
        pointer.Enter(static_cast<QEnterEvent*>(event)->position());
        AddPointer(QGuiApplication::queryKeyboardModifiers());
        break;
    case QEvent::Leave:
        pointer.Leave();
        AddPointer(QGuiApplication::queryKeyboardModifiers());
        break;
    case QEvent::FocusIn:
        Add(Make(Kind::activate));
        break;
    case QEvent::FocusOut:
        heldKey = 0;
        Add(Make(Kind::deactivate));
        break;
    case QEvent::Close:
        Add(Make(Kind::closeRequest));
        event->ignore(); // the program asks about unsaved pictures first
        return true;
    case QEvent::DragEnter:
    case QEvent::DragMove: {
        auto* drag = static_cast<QDropEvent*>(event);
        drag->setDropAction(Qt::CopyAction); // what is moved the other program deletes
        drag->setAccepted(HasPictures(*drag->mimeData()));
        return true;
    }
    case QEvent::Drop: {
        auto* drop = static_cast<QDropEvent*>(event);
        pointer.Rest(drop->position());
        HostInput input = Make(Kind::filesDropped);
        input.x = drop->position().x(); // a pen may lie elsewhere
        input.y = drop->position().y();
        for (const QUrl& url : drop->mimeData()->urls())
            if (std::string path = PathOfAddress(url); !path.empty()) input.files.push_back(std::move(path));
        if (input.files.empty()) input.files = KeepDropped(*drop->mimeData());
        if (!input.files.empty()) Add(std::move(input));
        drop->setDropAction(Qt::CopyAction);
        drop->setAccepted(drop->dropAction() == Qt::CopyAction); // who can only move keeps his files, too
        return true;
    }
    default:
        break;
    }
    return QWindow::event(event);
}

// Pens that come and go are told to the application, not to its window.
bool DesktopWindow::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::TabletEnterProximity || event->type() == QEvent::TabletLeaveProximity) {
        pointer.FollowProximity(*static_cast<QTabletEvent*>(event));
        AddPointer(QGuiApplication::queryKeyboardModifiers());
    }
    return QWindow::eventFilter(object, event);
}

// What an X server tells when input devices come and go.
bool DesktopWindow::nativeEventFilter(const QByteArray& kind, void* event, qintptr*) {
    struct Hierarchy {
        uint8_t type, extension;
        uint16_t sequence;
        uint32_t length;
        uint16_t kind, device;
        uint32_t time, changes;
    };
    constexpr uint8_t kGeneric = 35, kSentByProgram = 0x80;
    constexpr uint16_t kHierarchy = 11;
    constexpr uint32_t kAdded = 4, kRemoved = 8;
    if (kind != "xcb_generic_event_t") return false;
    const auto& news = *static_cast<const Hierarchy*>(event);
    if ((news.type & ~kSentByProgram) == kGeneric && news.kind == kHierarchy && (news.changes & (kAdded | kRemoved)))
        pointer.DevicesChange();
    return false;
}

// The program shows its whole picture again, also when the size is the same.
void DesktopWindow::AddSize() {
    HostInput input = Make(Kind::resize);
    input.width = PictureSize().width();
    input.height = PictureSize().height();
    Add(std::move(input));
}

// Wayland counts the pointer's place from the window's frame, and tells it again only when that number changes: not
// when the frame goes and the picture moves into its place.
void DesktopWindow::FollowFrame() {
    const QMargins before = std::exchange(frame, frameMargins());
    if (before == frame || pointer.Place().x() < 0 || !IsOnWayland()) return;
    pointer.Enter(pointer.Place() + QPointF(before.left() - frame.left(), before.top() - frame.top()));
    AddPointer(QGuiApplication::queryKeyboardModifiers());
}

// A picture that another program hands over as pixels, as a browser does, becomes a file until the program ends.
std::vector<std::string> DesktopWindow::KeepDropped(const QMimeData& data) {
    const auto image = qvariant_cast<QImage>(data.imageData());
    if (image.isNull() || !dropped.isValid()) return {};
    const QString path = dropped.filePath(QString("Picture %1.png").arg(++droppedCount));
    return image.save(path) ? std::vector{path.toStdString()} : std::vector<std::string>{};
}

// When the user did it, on the program's clock. The desktop's own clock starts anywhere.
double DesktopWindow::TimeOf(const QInputEvent& event) {
    constexpr double kLongestWait = 60; // for a program that is busy; an older stamp means that the clock was set
    const double now = SecondsSinceStart(), stamp = event.timestamp() / 1000.0;
    if (clockOffset && stamp + *clockOffset < now - kLongestWait) clockOffset.reset(); // an X server's begins again
    clockOffset = clockOffset ? std::min(*clockOffset, now - stamp) : now - stamp;
    lastTime = std::clamp(stamp + *clockOffset, std::max(lastTime, now - kLongestWait), now);
    return lastTime;
}

uint16_t DesktopWindow::Modifiers(Qt::KeyboardModifiers keys) const {
    return UserKeys().Modifiers(ModifierBits(keys) | (capsLock ? desktopCaps : 0));
}

HostInput DesktopWindow::Stamped(Kind kind, const QInputEvent& event) {
    HostInput input = Make(kind);
    input.time = TimeOf(event);
    input.modifiers = Modifiers(event.modifiers());
    return input;
}

void DesktopWindow::AddPointer(Qt::KeyboardModifiers keys) {
    for (HostInput& input : pointer.Take()) {
        presses += input.kind == Kind::pointerDown && !input.pen;
        input.modifiers = Modifiers(keys);
        Add(std::move(input));
    }
}

// An X server tells repeats as further presses, see AskForPlainRepeats. There the library takes for a repeat what a
// program types as fast, as both figures of "44".
bool DesktopWindow::IsRepeat(const QKeyEvent& press) const {
    return IsOnX11() ? heldKey && press.nativeScanCode() == heldKey : press.isAutoRepeat();
}

// When the program was busy, the keys that the library told with a pen's news may be those of later. The next key comes
// with those that were held until then.
void DesktopWindow::CorrectPens(uint16_t modifiers) {
    for (HostInput& input : inputs | std::views::reverse) {
        if (input.kind == Kind::keyDown || input.kind == Kind::keyUp || input.kind == Kind::keyRepeat) return;
        if (input.pen) input.modifiers = modifiers;
    }
}

void DesktopWindow::AddKey(Kind kind, const QKeyEvent& event) {
    HostInput input = Stamped(kind, event); // with the modifiers from before the key
    CorrectPens(input.modifiers);
    // The server tells the lock's state from before the key.
    constexpr quint32 kServerLock = 2;
    capsLock = event.nativeModifiers() & kServerLock;
    if (event.key() == Qt::Key_CapsLock && kind == Kind::keyDown) capsLock = !capsLock;
    DesktopKey key;
    key.scanCode = event.nativeScanCode() - kKernelToServerCodes;
    key.symbol = static_cast<uint32_t>(event.key());
    key.text = event.text().toStdString();
    key.modifiers = ModifierBits(event.modifiers());
    const ClassicKey classic = UserKeys().Translate(key);
    input.keyCode = classic.code;
    input.text = classic.text;
    // The desktop tells the state from before the key: a modifier that goes down counts, one that goes up does not.
    const uint8_t own = ModifierOfKey(event.key());
    const uint8_t spent = classic.spendsShift ? desktopShift : 0;
    const uint8_t held = (kind == Kind::keyUp ? key.modifiers & ~own : key.modifiers | own) & ~spent;
    input.modifiers = UserKeys().Modifiers(held | (capsLock ? desktopCaps : 0));
    Add(std::move(input));
}
