/*
 * Gives the web bundle its windows, timers, menus, colours and drawing, made with Carbon and
 * QuickDraw. Open pairs a bare window with a web_window_object, which passes update, click, cursor
 * and wheel events to the page's WebListener. When the listener draws, it calls back into Desktop,
 * whose drawing methods work on the current port and so count on the window being updated. The
 * windows' objects, the loaded images and the waiting timers are kept in the maps of one Desktop
 * that lives until the program ends.
 */
#include "Source/Shell/Welcome/WebDesktop.h"

#include "Platform/Basics/Process.h"
#include "Platform/Basics/Text.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Look/Look.h"
#include "Source/Framework/NativePicture.h"
#include "Source/Program/Commands/KeysInTexts.h"
#include "Source/Program/MenuNames.h"
#include "Source/Program/WindowObjects.h"

#include <ranges>
#include <strings.h>

using Tessary::Umbrane::Framework::NativePicture;

namespace {

// Holds the listener by reference only, so the listener must outlive the window.
class web_window_object : public window_object {
public:
    explicit web_window_object(WebListener& listener) : listener(listener) {}

    void Init(WindowRef itsWindow) override {
        window_object::Init(itsWindow);
        const EventTypeSpec wheel{kEventClassMouse, kEventMouseWheelMoved};
        // The handler gets the listener itself as its data, not this object; Wheel casts it back
        // to exactly that type.
        InstallWindowEventHandler(window, Wheel, 1, &wheel, &listener, nullptr);
    }
    void update_event(const EventRecord&) override {
        // Draw may narrow the clip through Desktop::Clip, which must not last beyond this update.
        const ClipGuard clip;
        listener.Draw();
    }
    void mouse_down_event(const EventRecord& event) override {
        if (!IsOtherButtonPress()) listener.Click(event.where);
    }
    void track_cursor(const EventRecord& event) override {
        window_object::track_cursor(event);
        listener.Hover(event.where);
    }

private:
    static OSStatus Wheel(EventHandlerCallRef, EventRef event, void* listener) {
        static_cast<WebListener*>(listener)->Scroll(
            EventParameter<int32_t>(event, kEventParamMouseWheelDelta, typeSInt32));
        // Reports the event as handled, so the wheel does not also scroll something else.
        return noErr;
    }

    WebListener& listener;
};

// Measure, Width and Text all take their typeface from here, so that measured and drawn text
// agree. Bold is 1 and italic 2, so both together give 3.
Typeface typeface_of(const WebFont& font) {
    return {0, static_cast<int16_t>(font.size),
            static_cast<uint8_t>((font.bold ? bold : 0) | (font.italic ? italic : 0))};
}

void use(const WebFont& font) {
    const Typeface face = typeface_of(font);
    TextFont(face.font);
    TextSize(face.size);
    TextFace(face.face);
}

class Desktop : public WebDesktop {
    WindowRef Open(const Rect& global, WebListener& listener) override {
        WindowRef window = nullptr;
        // The window must look like a part of its host: no title bar or shadow, and no activation
        // that would take the focus away.
        constexpr WindowAttributes kBare = kWindowNoTitleBarAttribute | kWindowNoShadowAttribute |
                                           kWindowNoActivatesAttribute | kWindowNoConstrainAttribute;
        if (CreateNewWindow(kFloatingWindowClass, kBare, &global, &window) != noErr) return nullptr;
        (objects[window] = std::make_unique<web_window_object>(listener))->Init(window);
        return window;
    }
    void Close(WindowRef window) override {
        // The window must come from Open, as at() throws for others. The wheel handler stays on
        // the window until DisposeWindow, so the listener has to live until this method is done.
        objects.at(window)->Destroy();
        objects.erase(window);
        DisposeWindow(window);
        // Images are shared by the windows, so they go only with the last one.
        if (objects.empty()) images.clear();
    }
    Rect Bounds(WindowRef window) override {
        Rect bounds;
        return *GetWindowPortBounds(window, &bounds);
    }
    void Invalidate(WindowRef window) override {
        const Rect all = Bounds(window);
        InvalWindowRect(window, &all);
    }
    void Later(double seconds, std::function<void()> action) override {
        const auto fire = [](EventLoopTimerRef timer, void* desktop) {
            // The action is taken out of the map before it runs, so it can call Later itself
            // without disturbing its own entry. A timer that fires once must still be removed.
            const auto due = static_cast<Desktop*>(desktop)->waiting.extract(timer);
            RemoveEventLoopTimer(timer);
            due.mapped()();
        };
        EventLoopTimerRef timer = nullptr;
        InstallEventLoopTimer(GetMainEventLoop(), seconds, 0, fire, this, &timer);
        // On the main thread the timer cannot fire before control is back in the event loop, so
        // even a delay of 0 finds its action filed here.
        waiting[timer] = std::move(action);
    }
    void OpenInBrowser(const std::string& address) override { OpenWithDesktop(address); }

    int Choose(WindowRef window, const Rect& place, const std::vector<std::string>& options, int chosen) override {
        constexpr MenuID kOptionsMenu = 8156;
        const int titles = options.size() > 1; // the first names the list, and is no choice beside others
        const MenuRef menu = NewMenu(kOptionsMenu, PStr(""));
        for (const std::string& option : options | std::views::drop(titles))
            append_menu_name(menu, option);
        // LocalToGlobal converts from the current port, which must therefore be this window's.
        const PortGuard port(GetWindowPort(window));
        Point corner{place.top, place.left};
        LocalToGlobal(&corner);
        // Menu items count from 1 and options from 0, and a title is not in the menu. For Size,
        // Small, Large with 2 chosen, titles is 1 and item 2, Large, is preselected; picking item
        // 1 returns 1, Small.
        const auto before = static_cast<int16_t>(chosen + 1 - titles);
        // The low word is the item, the high word the menu; item 0 means that nothing was picked,
        // and the old choice stays.
        const int item = PopUpMenuSelect(menu, corner.v, corner.h, before) & 0xFFFF;
        DisposeMenu(menu);
        return item ? item - 1 + titles : chosen;
    }

    std::string SystemColour(const std::string& name) override {
        const Look::Palette& c = Look::colours();
        const std::pair<const char*, uint32_t> known[] = {
            {"Canvas", c.panel},    {"CanvasText", c.text},  {"GrayText", c.quiet},         {"Field", c.field},
            {"LinkText", c.accent}, {"Highlight", c.accent}, {"HighlightText", c.onAccent}, {"ButtonFace", c.control},
            {"Mark", c.selected}};
        char text[8] = "";
        // Names match in any case, and an unknown one gives an empty text. The mask drops the top
        // byte, so 0xFF336699 becomes "#336699" and fits the 8 characters with its closing zero.
        for (const auto& [word, colour] : known)
            if (strcasecmp(word, name.c_str()) == 0) std::snprintf(text, sizeof text, "#%06x", colour & 0xFFFFFF);
        return text;
    }
    std::string WithKeys(const std::string& page) override { return WithKeysInForce(page); }
    void Measure(WebFont& font) override {
        const FontInfo info = MeasureTypeface(typeface_of(font));
        font.ascent = info.ascent;
        font.descent = info.descent;
    }
    int Width(const char* text, const WebFont& font) override {
        // Measuring needs a port but no particular one, so the first window's is borrowed; at
        // least one window must be open.
        const PortGuard port(GetWindowPort(objects.begin()->first));
        const PenGuard pen;
        use(font);
        return TextWidthUTF8(text);
    }
    Point ImageSize(const std::string& path) override {
        const NativePicture* image = Picture(path);
        // A Point holds the vertical part first, hence height before width. A picture that did not
        // load has the size 0 by 0.
        return image ? Point{static_cast<int16_t>(image->getHeight()), static_cast<int16_t>(image->getWidth())}
                     : Point{};
    }

    void Clip(const Rect& area) override { ClipRect(&area); }
    void Fill(const Rect& area, int radius, uint32_t colour) override {
        radius ? Look::roundRect(area, static_cast<float>(radius), colour) : Look::fill(area, colour);
    }
    void Text(Point baseline, const char* text, const WebFont& font, uint32_t colour) override {
        const PenGuard pen;
        const RGBColor ink = Look::rgb(colour);
        RGBForeColor(&ink);
        use(font);
        MoveTo(baseline.h, baseline.v);
        DrawTextUTF8(text);
    }
    void Image(const Rect& area, const std::string& path) override {
        CGrafPtr port;
        GetPort(&port);
        CGContextRef context = nullptr;
        // The picture is checked first, so that no context is begun without being ended.
        if (!Picture(path) || QDBeginCGContext(port, &context) != noErr) return;
        // QuickDraw counts down from the top and Core Graphics up from the bottom: in a port 400
        // high, an area from 100 to 150 starts at 250.
        const int bottom = RectHeightOf(port->portRect) - area.bottom;
        CGContextDrawImage(context, CGRectMake(area.left, bottom, RectWidthOf(area), RectHeightOf(area)),
                           Picture(path)->GetPicture());
        QDEndCGContext(port, &context);
    }
    void CheckBox(const Rect& area, bool on) override { Look::checkBox(area, "", {.on = on}, Look::dialogFont()); }
    void Select(const Rect& area, const std::string& shown) override {
        Look::popupButton(area, shown, {}, Look::dialogFont());
    }

    const NativePicture* Picture(const std::string& path) {
        // A failed load is kept as null and not tried again until the map is cleared. The pointer
        // returned is good until the last window closes.
        if (!images.contains(path)) images[path] = NativePicture::Load(TQzStringUTF8::FromUTF8(path));
        return images[path].get();
    }

    std::map<WindowRef, std::unique_ptr<web_window_object>> objects;
    std::map<std::string, std::unique_ptr<NativePicture>> images;
    std::map<EventLoopTimerRef, std::function<void()>> waiting;
};

} // namespace

WebDesktop& desktop_for_pages() {
    // Made with new and not deleted, so no destructor at exit can take it away while the bundle
    // still holds its address.
    static auto* desktop = new Desktop; // the bundle is never unloaded
    return *desktop;
}
