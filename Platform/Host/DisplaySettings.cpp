/*
 * Asks the X server and its libraries for what holds on the whole desktop. The functions are
 * looked up at run time, so where a library is missing each call falls back on a plain answer. The
 * settings come as one block of bytes: ServiceData copies it from the window that owns them, and
 * SettingsReader walks it entry by entry until DisplaySetting meets the wanted name.
 */
#include "Platform/Host/DisplaySettings.h"

#include <QGuiApplication>
#include <QLibrary>
#include <QtEndian>

#include <span>

namespace {

// Only desktops that have an X server have its library.
template <typename Function>
Function Resolve(const char* library, int version, const char* name) {
    // The QLibrary object goes at once, but its destructor doesn't unload the library, so the
    // pointer stays valid. Null when the library or the name is missing.
    return reinterpret_cast<Function>(QLibrary(library, version).resolve(name));
}

Display* Server() {
    const auto* server = qGuiApp ? qGuiApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
    return server ? server->display() : nullptr;
}

using Number = uintptr_t; // as wide as the server's library has its own

QByteArray ServiceData(Display* server) {
    static const auto atomOf = Resolve<Number (*)(Display*, const char*, int)>("X11", 6, "XInternAtom");
    static const auto ownerOf = Resolve<Number (*)(Display*, Number)>("X11", 6, "XGetSelectionOwner");
    static const auto read = Resolve<int (*)(Display*, Number, Number, intptr_t, intptr_t, int, Number, Number*, int*,
                                             Number*, Number*, unsigned char**)>("X11", 6, "XGetWindowProperty");
    static const auto release = Resolve<int (*)(void*)>("X11", 6, "XFree");
    if (!atomOf || !ownerOf || !read || !release) return {};
    const Number owner = ownerOf(server, atomOf(server, "_XSETTINGS_S0", false));
    if (!owner) return {};
    const Number kind = atomOf(server, "_XSETTINGS_SETTINGS", false);
    // Xlib counts this length in units of 32 bits, so at most 65536 bytes are read.
    constexpr intptr_t kMost = 16384; // words
    Number type = 0, count = 0, rest = 0;
    int width = 0;
    unsigned char* data = nullptr;
    if (read(server, owner, kind, 0, kMost, false, kind, &type, &width, &count, &rest, &data) != 0 || !data) return {};
    // Only with a width of 8 does the count mean bytes; any other width gives an empty array. The
    // copy outlives Xlib's buffer, which is released next.
    QByteArray bytes(reinterpret_cast<const char*>(data), width == 8 ? static_cast<qsizetype>(count) : 0);
    release(data);
    return bytes;
}

// Fields in the byte order that the data begin with, each padded to 4 bytes.
class SettingsReader {
public:
    // The first byte tells the order, and the header takes 8 bytes. Only a reference is kept, so
    // the data must outlive the reader.
    explicit SettingsReader(const QByteArray& data) : data_(data), isBig_(data.startsWith('\1')) { Skip(8); }

    bool Good() const { return good_; }
    template <typename T>
    T Get() {
        const char* at = Skip(sizeof(T));
        return !at ? T{} : isBig_ ? qFromBigEndian<T>(at) : qFromLittleEndian<T>(at);
    }
    std::string Text(size_t length) {
        // A text of 5 characters takes 8 bytes, of which 5 are returned.
        const char* at = Skip((length + 3) / 4 * 4);
        return at ? std::string(at, length) : std::string();
    }
    const char* Skip(size_t count) {
        // One failure lasts, so callers may read on and check later. The position never passes the
        // size, hence the subtraction can't wrap.
        good_ = good_ && count <= static_cast<size_t>(data_.size()) - at_;
        return good_ ? data_.data() + std::exchange(at_, at_ + count) : nullptr;
    }

private:
    const QByteArray& data_;
    bool isBig_, good_ = true;
    size_t at_ = 0;
};

} // namespace

std::optional<int> DisplaySetting(const std::string& name) {
    enum Kind : uint8_t { number, text, colour };
    Display* server = Server();
    if (!server) return {};
    const QByteArray data = ServiceData(server);
    SettingsReader in(data);
    for (auto left = in.Get<uint32_t>(); left > 0 && in.Good(); --left) {
        const auto kind = in.Get<uint8_t>();
        in.Skip(1);
        const std::string its = in.Text(in.Get<uint16_t>());
        in.Skip(4); // when it was changed
        if (kind == number) {
            const auto value = in.Get<int32_t>();
            // A read past the end gives 0, which must not pass for a value.
            if (in.Good() && its == name) return value;
        } else {
            kind == text ? void(in.Text(in.Get<uint32_t>())) : void(in.Skip(8));
        }
    }
    return {};
}

int PointerEnlargement() {
    constexpr double kUsual = 24;
    Display* server = Server();
    static const auto sizeOf = Resolve<int (*)(Display*)>("Xcursor", 1, "XcursorGetDefaultSize");
    const int size = server && sizeOf ? sizeOf(server) : qEnvironmentVariableIntValue("XCURSOR_SIZE");
    // A size of 48 gives 2, and 36 gives 1.5, rounded to 2. An unset variable gives 0, which is
    // raised to 1.
    return std::clamp(static_cast<int>(std::lround(size / kUsual)), 1, 8);
}

void RingBell() {
    Display* server = Server();
    static const auto ring = Resolve<int (*)(Display*, int)>("X11", 6, "XBell");
    static const auto flush = Resolve<int (*)(Display*)>("X11", 6, "XFlush");
    if (!server || !ring || !flush) return;
    ring(server, 0);
    // Xlib collects requests; without this the bell could wait until something else is sent.
    flush(server);
}

std::pair<int, int> ServerScreen() {
    Display* server = Server();
    static const auto widthOf = Resolve<int (*)(Display*, int)>("X11", 6, "XDisplayWidth");
    static const auto heightOf = Resolve<int (*)(Display*, int)>("X11", 6, "XDisplayHeight");
    if (!server || !widthOf || !heightOf) return {};
    return {widthOf(server, 0), heightOf(server, 0)};
}
