// The web window bundle: shows HTML pages with small scripts in windows of the program. The program loads it by name,
// binds these functions and lends it windows and drawing. All text is UTF-8.
#pragma once

#include "Platform/Basics/Types.h"

#include <functional>
#include <string>
#include <vector>

struct Window;
using WindowRef = Window*;

struct WebFont {
    int size = 13;
    bool bold = false, italic = false;
    int ascent = 0, descent = 0;
};

// What happens in a web window. Places are local to it.
class WebListener {
public:
    virtual ~WebListener() = default;
    virtual void Draw() = 0;
    virtual void Hover(Point where) = 0;
    virtual void Click(Point where) = 0;
    virtual void Scroll(int lines) = 0;
};

// What the program lends. Drawing happens inside WebListener::Draw; colours are 0xRRGGBB.
class WebDesktop {
public:
    virtual ~WebDesktop() = default;
    virtual WindowRef Open(const Rect& global, WebListener& listener) = 0;
    virtual void Close(WindowRef window) = 0;
    virtual Rect Bounds(WindowRef window) = 0; // local
    virtual void Invalidate(WindowRef window) = 0;
    virtual void Later(double seconds, std::function<void()> action) = 0;
    virtual void OpenInBrowser(const std::string& address) = 0;
    virtual int Choose(WindowRef window, const Rect& place, const std::vector<std::string>& options, int chosen) = 0;

    virtual std::string SystemColour(const std::string& name) = 0; // as "#rrggbb"; empty for other names
    virtual std::string WithKeys(const std::string& page) = 0;     // a page on this computer, with the keys in force
    virtual void Measure(WebFont& font) = 0;
    virtual int Width(const char* text, const WebFont& font) = 0;
    virtual Point ImageSize(const std::string& path) = 0;

    virtual void Clip(const Rect& area) = 0;
    virtual void Fill(const Rect& area, int radius, uint32_t colour) = 0;
    virtual void Text(Point baseline, const char* text, const WebFont& font, uint32_t colour) = 0;
    virtual void Image(const Rect& area, const std::string& path) = 0;
    virtual void CheckBox(const Rect& area, bool on) = 0;
    virtual void Select(const Rect& area, const std::string& shown) = 0;
};

using WebCallback = void (*)(const char* url);
using ReachedCallback = void (*)(bool reachable, void* context);

extern "C" {
bool __WebInitForCarbon(WebDesktop* desktop);
// The window is hidden at first. `url` may be null.
OSStatus OpenWebWindow(WindowRef* window, const char* url, Rect global, bool allowScrolling, bool border);
void DestroyWebWindow(WindowRef window);
// Pages load at the next turn of the event loop.
void NavigateWebWindow(WindowRef window, const char* url, bool allowScrolling);
void RefreshWebWindow(WindowRef window);
void SetWebWindowBounds(WindowRef window, const Rect* view); // of the page, which may reach beyond the window

void SetupUmbraneURLCallback(WebCallback callback);                // gets the links of the program's scheme
void SetFrameLoadCallback(WindowRef window, WebCallback callback); // for the page and each of its frames
void RunJavaScript(const char* script, WindowRef window);
void AddOptionToSelect(WindowRef window, const char* selectId, const char* text);
void SetCheckboxValue(WindowRef window, const char* id, bool on);

// Never waits: the answer comes later. `host` may end with a colon and a port.
bool UnsolicitedConnectionAllowed(const char* host, ReachedCallback reached, bool* asynchronous, void* context);
}
