#include "Platform/Host/Desktop.h"

#include "Platform/Host/DesktopWindow.h"
#include "Platform/Host/DisplaySettings.h"
#include "Platform/Host/Doorbell.h"
#include "Platform/Host/PenPointer.h"

#include <QClipboard>
#include <QCursor>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>
#include <QDeadlineTimer>
#include <QFile>
#include <QGuiApplication>
#include <QImageReader>
#include <QLibrary>
#include <QLibraryInfo>
#include <QMimeData>
#include <QPainter>
#include <QScreen>
#include <QSessionManager>
#include <QSocketNotifier>
#include <QStyleHints>
#include <QTimer>
#include <QVersionNumber>

#include <csignal>
#include <fcntl.h>
#include <fstream>
#include <sys/eventfd.h>
#include <unistd.h>

namespace {

using Kind = HostInput::Kind;

// Data that is made when another program asks for it.
class OfferedData : public QMimeData {
public:
    OfferedData(std::vector<std::string> types, std::function<std::vector<uint8_t>(const std::string&)> provide)
        : types_(std::move(types)), provide_(std::move(provide)) {}

    QStringList formats() const override {
        QStringList all;
        for (const std::string& type : types_)
            all.append(QString::fromStdString(type));
        return all;
    }
    bool hasFormat(const QString& type) const override { return formats().contains(type); }

protected:
    QVariant retrieveData(const QString& type, QMetaType) const override {
        if (!hasFormat(type)) return {};
        const std::vector<uint8_t> data = provide_(type.toStdString());
        const QByteArray bytes(reinterpret_cast<const char*>(data.data()), static_cast<qsizetype>(data.size()));
        return type.startsWith("text/") ? QVariant(QString::fromUtf8(bytes)) : QVariant(bytes);
    }

private:
    std::vector<std::string> types_;
    std::function<std::vector<uint8_t>(const std::string&)> provide_;
};

// What the desktop's settings service says: 1 dark, 2 light, 0 no wish or no service.
uint32_t ColourScheme() {
    constexpr int kPatience = 100; // in ms
    QDBusMessage question = QDBusMessage::createMethodCall(
        "org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop", "org.freedesktop.portal.Settings", "Read");
    question.setAutoStartService(false);
    question << "org.freedesktop.appearance"
             << "color-scheme";
    const QDBusMessage answer = QDBusConnection::sessionBus().call(question, QDBus::Block, kPatience);
    if (answer.type() != QDBusMessage::ReplyMessage || answer.arguments().isEmpty()) return 0;
    // The value comes in a wrapping or two.
    QVariant value = answer.arguments().front();
    while (value.canConvert<QDBusVariant>())
        value = value.value<QDBusVariant>().variant();
    return value.toUInt();
}

// Older desktops keep their wish for light or dark programs in a file; silence means dark.
bool WishesLight() {
    if (const uint32_t scheme = ColourScheme()) return scheme == 2;
    const char* home = std::getenv("HOME");
    const std::string settings = std::string(home ? home : "") + "/.config/";
    const std::pair<std::string, std::string> wishes[] = {
        {"kdeglobals", "ColorScheme=BreezeLight"},
        {"gtk-4.0/settings.ini", "gtk-application-prefer-dark-theme=false"},
        {"gtk-3.0/settings.ini", "gtk-application-prefer-dark-theme=false"},
    };
    for (const auto& [name, wish] : wishes) {
        std::ifstream file(settings + name);
        for (std::string line; std::getline(file, line);)
            if (line.starts_with(wish)) return true;
    }
    return false;
}

// Turns the signals by which a program is asked to end into something that the event loop can wait for.
class QuitSignals : public QSocketNotifier {
public:
    QuitSignals() : QSocketNotifier(counter = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK), Read) {
        connect(this, &QSocketNotifier::activated, [] {
            eventfd_t count = 0;
            eventfd_read(counter, &count);
        });
        Catch([](int) { eventfd_write(counter, 1); });
    }
    ~QuitSignals() override {
        Catch(SIG_DFL);
        setEnabled(false);
        close(counter);
    }

private:
    static void Catch(void (*handler)(int)) {
        for (const int number : {SIGTERM, SIGHUP, SIGINT})
            if (std::signal(number, handler) == SIG_IGN) std::signal(number, SIG_IGN);
    }

    static inline int counter = -1;
};

// A connection to a Wayland desktop beside the library's own; on any other it does nothing.
class WaylandDesktop {
public:
    WaylandDesktop() {
        if (!IsOnWayland()) return;
        QLibrary library("wayland-client", 0);
        const auto connect = reinterpret_cast<void* (*)(const char*)>(library.resolve("wl_display_connect"));
        ask_ = reinterpret_cast<int (*)(void*)>(library.resolve("wl_display_roundtrip"));
        disconnect_ = reinterpret_cast<void (*)(void*)>(library.resolve("wl_display_disconnect"));
        if (connect && ask_ && disconnect_) connection_ = connect(nullptr);
    }
    WaylandDesktop(const WaylandDesktop&) = delete;
    WaylandDesktop& operator=(const WaylandDesktop&) = delete;
    ~WaylandDesktop() {
        if (connection_) disconnect_(connection_);
    }

    // Until it has read what the keyboard did while it stood still. It may answer one question before that, not two.
    void Await() {
        for (int question = 0; connection_ && question < 2; ++question)
            ask_(connection_);
    }

private:
    int (*ask_)(void*) = nullptr;
    void (*disconnect_)(void*) = nullptr;
    void* connection_ = nullptr;
};

// By itself an X server repeats a held key by a release and a press. When the press is late, that release looks real.
void AskForPlainRepeats() {
    if (QGuiApplication::platformName() != "xcb") return;
    const auto* server = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    using Ask = int (*)(Display * display, int detectable, int* supported);
    QLibrary library("X11", 6);
    if (const auto ask = reinterpret_cast<Ask>(library.resolve("XkbSetDetectableAutoRepeat")); ask && server)
        ask(server->display(), true, nullptr);
}

// The library stretches a tablet over the monitors, an X server over its whole screen. Where that is larger, the places
// of events are right, though in whole pixels and late when the window manager is; elsewhere the pen's own are better.
// The library looks for this at the pen's first sample.
void PlacePens() {
    constexpr int kRounded = 2; // pixels by which a monitor's size may differ after scaling
    QRect monitors;
    for (const QScreen* monitor : QGuiApplication::screens())
        monitors |= QRect(monitor->geometry().topLeft(), monitor->size() * monitor->devicePixelRatio());
    const auto [width, height] = ServerScreen();
    if (width - monitors.width() > kRounded || height - monitors.height() > kRounded)
        qputenv("QT_XCB_TABLET_LEGACY_COORDINATES", "1");
}

class DesktopHost : public Host {
public:
    DesktopHost(std::unique_ptr<QGuiApplication> application, std::vector<std::string> files)
        : application_(std::move(application)), window_(std::make_unique<DesktopWindow>()) {
        if (!files.empty()) {
            HostInput input;
            input.kind = Kind::filesOpened;
            input.files = std::move(files);
            window_->Add(std::move(input));
        }
        // A modifier that is held at the start means something, and no event tells of it.
        if (HostInput input = WithHeldKeys(window_->Make(Kind::keyDown)); input.modifiers) {
            input.keyCode = 0xFF;
            window_->Add(std::move(input));
        }
        if (doorbell_.Descriptor() >= 0) {
            visitors_ = std::make_unique<QSocketNotifier>(doorbell_.Descriptor(), QSocketNotifier::Read);
            QObject::connect(visitors_.get(), &QSocketNotifier::activated, window_.get(), [this] { Welcome(); });
        }
        QObject::connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, window_.get(), [this] {
            if (!QGuiApplication::clipboard()->ownsClipboard()) window_->Add(window_->Make(Kind::clipboardChanged));
        });
        const auto askToQuit = [this] { window_->Add(window_->Make(Kind::closeRequest)); };
        QObject::connect(&quitSignals_, &QSocketNotifier::activated, window_.get(), askToQuit);
        // The session waits for a painter who has yet to say what becomes of his pictures. One that only remembers what
        // is open asks for the program's state next, although it was told to wait; one that was to end does not.
        QObject::connect(
            qGuiApp, &QGuiApplication::commitDataRequest, window_.get(),
            [=, this](QSessionManager& session) {
                if (!unsaved_ || !session.allowsInteraction()) return;
                session.cancel();
                sessionEnds_ = true;
                QTimer::singleShot(0, window_.get(), [=, this] {
                    if (std::exchange(sessionEnds_, false)) askToQuit();
                });
            },
            Qt::DirectConnection);
        QObject::connect(
            qGuiApp, &QGuiApplication::saveStateRequest, window_.get(), [this] { sessionEnds_ = false; },
            Qt::DirectConnection);
        ReadSettings();
        QObject::connect(qGuiApp, &QGuiApplication::applicationStateChanged, window_.get(), [this] { ReadSettings(); });
        AskForPlainRepeats();
        PlacePens();
        wake_.setSingleShot(true);
        wake_.setTimerType(Qt::PreciseTimer);
        window_->setVisible(true); // as show() does, but it stays maximised
        // The desktop may give it another size. The program begins to draw in the right one.
        constexpr double kPatience = 0.5;
        WaitUntil([this] { return window_->isExposed(); }, kPatience);
    }

    std::optional<HostInput> Next(double seconds) override {
        const auto& inputs = window_->inputs;
        if (inputs.empty()) QCoreApplication::processEvents();
        window_->NoticeDensity();
        WaitUntil([&] { return !inputs.empty(); }, seconds);
        window_->NoticeDensity();
        DropLateRepeats();
        if (inputs.size() < 2) FollowPen();
        if (inputs.empty()) return {};
        HostInput input = std::move(window_->inputs.front());
        window_->inputs.pop_front();
        return input;
    }

    HostRect ScreenSize() override {
        const QSize size = window_->PictureSize();
        return {0, 0, size.width(), size.height()};
    }

    std::optional<HostRect> PartWithPointer() override {
        const QScreen* monitor = QGuiApplication::screenAt(QCursor::pos());
        if (!monitor || IsOnWayland()) return {}; // there windows don't know their places
        const QRect whole(QPoint(), window_->size());
        const QRect part = QRect(window_->mapFromGlobal(monitor->geometry().topLeft()), monitor->size()) & whole;
        if (part == whole) return {};
        const auto shown = [this](int place) { return static_cast<int>(place / window_->Reduction()); };
        return HostRect{shown(part.left()), shown(part.top()), shown(part.right() + 1), shown(part.bottom() + 1)};
    }

    void Show(const uint32_t* pixels, int stride, std::span<const HostRect> changed) override {
        const QRect whole(QPoint(), window_->PictureSize());
        QRegion region;
        for (const HostRect& area : changed)
            region += QRect(area.left, area.top, area.right - area.left, area.bottom - area.top) & whole;
        if (region.isEmpty()) return;
        const QRect bounds = region.boundingRect();
        // Only the rows that are named are read: the picture may still have the size from before a resize.
        const QImage picture(reinterpret_cast<const uchar*>(pixels), stride, bounds.bottom() + 1, stride * qsizetype{4},
                             QImage::Format_RGB32);
        // On dense screens each pixel becomes a whole number of pixels, unsmoothed. Only who wishes a part more, by
        // QT_SCALE_FACTOR, and windows that are too small get pixels that are mixed with their neighbours. Those
        // change, too, and each is drawn whole: by edges in the middle of a pixel the parts of the picture would be
        // seen.
        const double reduction = window_->Reduction(), scale = window_->devicePixelRatio() * reduction;
        const int neighbours = scale == std::floor(scale) ? 0 : static_cast<int>(std::ceil(1 / scale));
        const auto grown = [&](const QRect& area, int by) { return area.adjusted(-by, -by, by, by) & picture.rect(); };
        if (neighbours)
            for (const QRect& area : QRegion(region))
                region += grown(area, neighbours) & whole;
        const QRegion seen = window_->Reduced(region) + window_->ComposedPlace();
        window_->store.beginPaint(neighbours ? QRegion() : seen); // it would clear what only touches the region
        const QRect lifted = penPointer_.Lift(Shown());
        {
            QPainter painter(window_->store.paintDevice());
            painter.setRenderHint(QPainter::SmoothPixmapTransform, neighbours);
            painter.scale(reduction, reduction);
            for (const QRect& area : region) {
                const QRect mixed = grown(area, 2 * neighbours);
                if (neighbours) painter.setClipRect(area);
                painter.drawImage(mixed, picture, mixed);
            }
            painter.setClipping(false);
            // The picture's upper bytes are 0, which a window with an alpha would take for clear.
            painter.setCompositionMode(QPainter::CompositionMode_DestinationOver);
            for (const QRect& area : region)
                painter.fillRect(area, Qt::black);
            painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
            painter.resetTransform();
            window_->DrawComposed(painter);
        }
        Flush(seen + lifted + penPointer_.Draw(Shown(), PenTip()));
    }

    void SetTitle(const std::string& title) override { window_->setTitle(QString::fromStdString(title)); }

    void SetUnsaved(bool unsaved) override { unsaved_ = unsaved; }

    void SetCursor(const HostCursor& cursor) override {
        const double density = window_->devicePixelRatio();
        const std::pair news(cursor, density);
        if (std::exchange(cursor_, news) == news) return; // the display would be sent the same picture again
        const QImage image(reinterpret_cast<const uchar*>(cursor.pixels.data()), cursor.width, cursor.height,
                           QImage::Format_ARGB32);
        if (drawsPenPointer_) penPointer_.SetPicture(image, {cursor.hotX, cursor.hotY});
        if (cursor.isArrow) return window_->setCursor(Qt::ArrowCursor);
        if (cursor.pixels.empty()) return window_->setCursor(Qt::BlankCursor);
        // An X server counts the size of pointers in the screen's own pixels, Wayland in the program's.
        const int dense = std::max(1, static_cast<int>(density)), larger = PointerEnlargement();
        const int scale = IsOnWayland() ? dense * larger : std::max(dense, larger);
        QPixmap pixmap = QPixmap::fromImage(image.scaled(image.size() * scale));
        pixmap.setDevicePixelRatio(dense);
        window_->setCursor(QCursor(pixmap, cursor.hotX * scale / dense, cursor.hotY * scale / dense));
    }

    // Afterwards the window is as large as it was.
    void SetFullScreen(bool full) override {
        window_->setWindowStates(window_->windowStates().setFlag(Qt::WindowFullScreen, full));
    }

    void SetTextPlace(int x, int y, int height) override {
        const double reduction = window_->Reduction();
        const QRect place =
            height > 0 ? QRectF(x * reduction, y * reduction, 1, height * reduction).toAlignedRect() : QRect();
        if (place == window_->textPlace) return;
        window_->textPlace = place;
        QGuiApplication::inputMethod()->update(Qt::ImEnabled | Qt::ImCursorRectangle);
    }

    bool HasCamera() override { return HasVideoDevice(); }
    std::unique_ptr<Camera> OpenCamera() override { return OpenVideoDevice(); }
    bool DarkDesktop() override { return !WishesLight(); }

    // The library has no bell of its own, nor has Wayland.
    void Beep() override {
        RingBell();
        if (isatty(STDERR_FILENO)) std::fputc('\a', stderr);
    }

    double DoubleClickSeconds() override { return doubleClick_ / 1000.0; }

    std::vector<std::string> ClipboardTypes() override {
        std::vector<std::string> types;
        if (const QMimeData* data = QGuiApplication::clipboard()->mimeData())
            for (const QString& format : data->formats())
                types.push_back(format.toStdString());
        return types;
    }

    std::vector<uint8_t> ClipboardData(const std::string& type) override {
        const QMimeData* data = QGuiApplication::clipboard()->mimeData();
        if (!data) return {};
        const QByteArray bytes =
            type == "text/plain" ? data->text().toUtf8() : data->data(QString::fromStdString(type));
        return {bytes.begin(), bytes.end()};
    }

    std::string CopiedPictureFile() override {
        const QMimeData* data = QGuiApplication::clipboard()->mimeData();
        for (const QUrl& url : data ? data->urls() : QList<QUrl>()) {
            std::string path = PathOfAddress(url);
            const int opened = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
            QFile file;
            if (opened >= 0 && file.open(opened, QIODevice::ReadOnly, QFileDevice::AutoCloseHandle) &&
                !QImageReader::imageFormat(&file).isEmpty())
                return path;
        }
        return {};
    }

    void OfferClipboard(std::vector<std::string> types,
                        std::function<std::vector<uint8_t>(const std::string& type)> provide) override {
        // On Wayland each key or button that the user pressed allows one offer: a second one, as by a key that repeats,
        // would leave the clipboard empty. The first gives today's data, too.
        QClipboard* clipboard = QGuiApplication::clipboard();
        const std::pair offer(window_->presses, types);
        if (std::exchange(lastOffer_, offer) == offer && clipboard->ownsClipboard() && IsOnWayland()) return;
        clipboard->setMimeData(new OfferedData(std::move(types), std::move(provide)));
    }

private:
    QImage& Shown() { return *static_cast<QImage*>(window_->store.paintDevice()); }
    std::optional<QPoint> PenTip() const {
        const Pointer& pointer = window_->pointer;
        return pointer.IsPen() ? std::optional(pointer.Place().toPoint()) : std::nullopt;
    }

    void Flush(const QRegion& changed) {
        window_->store.endPaint();
        if (window_->isExposed()) window_->store.flush(changed & QRect(QPoint(), window_->size()));
    }

    void FollowPen() {
        if (penPointer_.IsAt(PenTip())) return;
        window_->store.beginPaint({});
        const QRect lifted = penPointer_.Lift(Shown());
        Flush(QRegion(lifted) + penPointer_.Draw(Shown(), PenTip()));
    }

    // The user may have changed them while another program was in front.
    void ReadSettings() {
        doubleClick_ =
            DisplaySetting("Net/DoubleClickTime").value_or(QGuiApplication::styleHints()->mouseDoubleClickInterval());
    }

    void WaitUntil(const auto& condition, double seconds) {
        constexpr double kLongest = 3600;
        const auto milliseconds = static_cast<qint64>(std::ceil(std::clamp(seconds, 0.0, kLongest) * 1000));
        for (const QDeadlineTimer end(milliseconds, Qt::PreciseTimer); !condition() && !end.hasExpired();) {
            wake_.start(static_cast<int>(end.remainingTime()));
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        }
    }

    // On Wayland it is a timer in the program that repeats a held key. When the program, the desktop or the machine was
    // busy, it may speak before the news that the key was released long ago.
    void DropLateRepeats() {
        constexpr double kQuickly = 0.1, kPatience = 0.05;
        std::deque<HostInput>& inputs = window_->inputs;
        if (inputs.empty() || inputs.front().kind != Kind::keyRepeat) return;
        const double now = SecondsSinceStart();
        if (now - std::exchange(lastRepeat_, now) < kQuickly) return;
        wayland_.Await();
        const auto isRelease = [code = inputs.front().keyCode](const HostInput& input) {
            return input.kind == Kind::keyUp && input.keyCode == code;
        };
        const auto release = [&] { return std::ranges::find_if(inputs, isRelease); };
        WaitUntil([&] { return release() != inputs.end(); }, kPatience);
        QCoreApplication::processEvents(); // the machine may have stood still for all that time
        if (const auto end = release(); end != inputs.end())
            inputs.erase(std::remove_if(inputs.begin(), end, [](auto& input) { return input.kind == Kind::keyRepeat; }),
                         end);
    }

    // The user has started the program once more, perhaps with files.
    void Welcome() {
        auto files = doorbell_.Answer();
        if (!files) return;
        window_->setWindowStates(window_->windowStates().setFlag(Qt::WindowMinimized, false));
        window_->raise();
        // The library takes the desktop's leave from there.
        if (!doorbell_.Leave().empty()) qputenv("XDG_ACTIVATION_TOKEN", doorbell_.Leave().c_str());
        window_->requestActivate();
        QCoreApplication::processEvents(); // what the user did before that comes first
        // Also without files: a program that is about to quit stays for whoever starts it again.
        HostInput input = window_->Make(Kind::filesOpened);
        input.files = std::move(*files);
        window_->Add(std::move(input));
    }

    std::unique_ptr<QGuiApplication> application_;
    std::unique_ptr<DesktopWindow> window_;
    Doorbell doorbell_;
    std::unique_ptr<QSocketNotifier> visitors_;
    QTimer wake_;
    std::pair<HostCursor, double> cursor_; // that is shown, and for which density
    int doubleClick_ = 0;                  // in ms
    double lastRepeat_ = 0;
    std::pair<int, std::vector<std::string>> lastOffer_;
    WaylandDesktop wayland_;
    QuitSignals quitSignals_;
    PenPointer penPointer_;
    const bool drawsPenPointer_ = IsOnWayland() && QLibraryInfo::version() < QVersionNumber(6, 8);
    bool unsaved_ = false;
    bool sessionEnds_ = false;
};

bool HasDisplay() {
    for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"})
        if (const char* value = std::getenv(name); value && *value) return true;
    return false;
}

} // namespace

std::string PathOfArgument(const char* argument) {
    const QUrl url(QString::fromUtf8(argument));
    return url.isLocalFile() ? PathOfAddress(url) : argument;
}

std::unique_ptr<Host> MakeDesktopHost(int& argc, char** argv, std::vector<std::string> files) {
    if (!HasDisplay()) return nullptr;
    // Layouts stay in whole pixels.
    QGuiApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::Round);
    QCoreApplication::setApplicationName("umbrane");
    QGuiApplication::setApplicationDisplayName("Umbrane");
    QGuiApplication::setDesktopFileName("umbrane");
    // A desktop that is busy for a moment hasn't hidden the window, and takes no press away.
    qputenv("QT_WAYLAND_FRAME_CALLBACK_TIMEOUT", "5000");
    auto application = std::make_unique<QGuiApplication>(argc, argv);
    constexpr int kLeastDepth = 15;
    if (QGuiApplication::primaryScreen()->depth() < kLeastDepth) return nullptr;
    // Every sample of a movement counts. Connecting to the display turns these on.
    QCoreApplication::setAttribute(Qt::AA_CompressHighFrequencyEvents, false);
    QCoreApplication::setAttribute(Qt::AA_CompressTabletEvents, false);
    return std::make_unique<DesktopHost>(std::move(application), std::move(files));
}
