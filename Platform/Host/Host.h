// What the program asks of a desktop: show a picture, tell what the user does, keep the clipboard. Two makers: a window
// on the real desktop, and a screen in memory with played input.
#pragma once

#include "Platform/Basics/Time.h"
#include "Platform/Basics/Types.h"
#include "Platform/Host/Camera.h"

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

struct HostPen {
    enum class End : uint8_t { unknown = 0, pen = 1, cursor = 2, eraser = 3 };
    End end = End::pen;
    uint64_t id = 0;             // the same for one physical pen end during a session
    uint32_t capabilities = 0;   // as TabletProximityRec has them
    double pressure = 0;         // 0 to 1
    double tiltX = 0, tiltY = 0; // degrees, -60 to 60; positive to the right and to the user
    double rotation = 0;         // degrees, 0 to 360
    double tangential = 0;       // 0 to 1, of an airbrush's wheel
    double z = 0;
};

// One thing that the user did, with its own time.
struct HostInput {
    enum class Kind : uint8_t {
        pointerMove,
        pointerDown,
        pointerUp,
        wheel,
        penEnter,
        penLeave,
        keyDown,
        keyRepeat,
        keyUp,
        resize,
        activate,
        deactivate,
        filesDropped, // on the window at x, y
        filesOpened,  // handed over by the desktop, without a place
        clipboardChanged,
        closeRequest,
    };
    Kind kind = Kind::pointerMove;
    double time = 0;     // as SecondsSinceStart
    double x = 0, y = 0; // screen pixels, with fractions
    uint8_t button = 0;  // 1 primary, 2 secondary, 3 middle
    bool isLost = false; // of a release that nobody made, see `Pointer::Lose`
    uint16_t modifiers = 0;
    double wheelX = 0, wheelY = 0; // notches, away from the user is positive
    std::optional<HostPen> pen;    // of pointer and pen inputs that come from a pen
    uint8_t keyCode = 0;           // of the key on a US keyboard
    std::string text;              // what a key press typed, UTF-8; or one of the classic control characters
    int width = 0, height = 0;     // of a resize
    std::vector<std::string> files;
};

struct HostRect {
    int left = 0, top = 0, right = 0, bottom = 0;
};

// A picture of the pointer: pixels 0xAARRGGBB, not premultiplied.
struct HostCursor {
    int width = 0, height = 0, hotX = 0, hotY = 0;
    std::vector<uint32_t> pixels;
    bool isArrow = false; // the plain one, for which a desktop may have its own

    friend bool operator==(const HostCursor&, const HostCursor&) = default;
};

class Host {
public:
    virtual ~Host() = default;

    // The program's clock while this host is in use; null: the machine's.
    virtual ClockSource* Clock() { return nullptr; }
    // The next thing that has happened, in order; waits up to `seconds` for one.
    virtual std::optional<HostInput> Next(double seconds) = 0;
    // The desktop is gone, and no input will come any more.
    virtual bool Gone() { return false; }

    virtual HostRect ScreenSize() = 0;
    // The part of it on the monitor with the pointer, where the window reaches over several.
    virtual std::optional<HostRect> PartWithPointer() { return {}; }
    // The pixels stay the caller's; rows are `stride` pixels apart, each 0xRRGGBB.
    virtual void Show(const uint32_t* pixels, int stride, std::span<const HostRect> changed) = 0;
    virtual void SetTitle(const std::string& title) = 0;
    virtual void SetUnsaved(bool) {}                      // whether quitting would ask the user first
    virtual void SetCursor(const HostCursor& cursor) = 0; // an empty one hides the pointer
    virtual void SetFullScreen(bool full) = 0;
    // Where text is being typed, for input methods; a height of 0 when none is.
    virtual void SetTextPlace(int x, int y, int height) = 0;
    virtual bool DarkDesktop() = 0;
    virtual void Beep() = 0;
    virtual double DoubleClickSeconds() = 0;
    virtual bool HasCamera() { return false; }
    virtual std::unique_ptr<Camera> OpenCamera() { return nullptr; }

    // Clipboard contents by MIME type. `provide` makes the bytes when somebody asks for them.
    virtual std::vector<std::string> ClipboardTypes() = 0;
    virtual std::vector<uint8_t> ClipboardData(const std::string& type) = 0;
    // A picture's file that was copied in a file manager; empty when there is none.
    virtual std::string CopiedPictureFile() { return {}; }
    virtual void OfferClipboard(std::vector<std::string> types,
                                std::function<std::vector<uint8_t>(const std::string& type)> provide) = 0;
};

// The host in use. Without a call to SetHost it is a Memory host, so that tests need no desktop.
Host& CurrentHost();
// The screen, its device and the desktop region have their size afterwards.
void SetHost(std::unique_ptr<Host> host);
