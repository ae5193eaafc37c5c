/*
 * Shows web pages in windows of their own by passing the calls of CWebControl on to functions
 * looked up in a bundle. The first use of bundle() loads it and hands it the desktop object
 * through which it works with the system; the result holds for the rest of the run, even when
 * loading failed. Initialize opens a control's window, and calls that act on the page need that
 * window. Links come back through HandleCallback, which searches the one list of associations that
 * the controls share.
 */
#include "Source/Shell/Welcome/WebControl.h"

#include "Platform/Windows/Windows.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Shell/Welcome/WebDesktop.h"

#include <dlfcn.h>

namespace {

// The prefixes are views, so their text must live as long as the program; entries are not removed.
std::vector<CWebControl::LinkAssociation> associations;

const CocoaBundle& bundle() { return CocoaBundle::GetInstance(); }

template <class Function, class... Arguments>
void call(Function* function, Arguments... arguments) {
    if (function) function(arguments...);
}

// Leaves b with null functions and available false when the bundle is missing or its start fails.
// The bundle is not closed again, since the bound pointers lead into its code.
CocoaBundle load_bundle() {
    CocoaBundle b;
    const std::string path = CocoaBundle::Path();
    void* code = path.empty() ? nullptr : dlopen(path.c_str(), RTLD_LAZY);
    if (!code) return b;
    const auto bind = [code]<class Function>(Function*& function, const char* name) {
        // dlsym gives null for a name the bundle lacks, and call() then skips that function.
        function = reinterpret_cast<Function*>(dlsym(code, name));
    };
    decltype(&__WebInitForCarbon) start;
    bind(start, "__WebInitForCarbon");
    // The start must succeed before anything else is bound, as the other functions rely on the
    // desktop passed here.
    b.available = start && start(&desktop_for_pages());
    if (!b.available) return b;
    bind(b.OpenWebWindow, "OpenWebWindow");
    bind(b.NavigateWebWindow, "NavigateWebWindow");
    bind(b.RefreshWebWindow, "RefreshWebWindow");
    bind(b.SetupUmbraneURLCallback, "SetupUmbraneURLCallback");
    bind(b.DestroyWebWindow, "DestroyWebWindow");
    bind(b.UnsolicitedConnectionAllowed, "UnsolicitedConnectionAllowed");
    bind(b.RunJavaScript, "RunJavaScript");
    bind(b.SetWebWindowBounds, "SetWebWindowBounds");
    bind(b.SetFrameLoadCallback, "SetFrameLoadCallback");
    bind(b.AddOptionToSelect, "AddOptionToSelect");
    bind(b.SetCheckboxValue, "SetCheckboxValue");
    return b;
}

} // namespace

std::string CocoaBundle::Path() {
    static const std::string path = ShippedFile("Velmora.bundle");
    return path;
}

const CocoaBundle& CocoaBundle::GetInstance() {
    static const CocoaBundle instance = load_bundle();
    return instance;
}

CWebControl::~CWebControl() {
    if (window) call(bundle().DestroyWebWindow, window);
}

// With the host's content at left 100 and top 50, a local corner at left 10 and top 20 comes to
// left 110 and top 70.
Rect CWebControl::OnScreen(const Rect& local) const {
    Rect content;
    GetWindowBounds(host, kWindowContentRgn, &content);
    return offset_rect(local, content.left, content.top);
}

// May be called repeatedly: the window is opened once. The link callback is set first, so that it
// is in place before a page can be loaded.
void CWebControl::Initialize() {
    call(bundle().SetupUmbraneURLCallback, HandleCallback);
    if (!window) call(bundle().OpenWebWindow, &window, nullptr, OnScreen(bounds), allowScrolling, border);
}

void CWebControl::Show(bool show) {
    Initialize();
    if (window) ShowHide(window, show);
}

void CWebControl::Navigate(const std::string& path) {
    Initialize();
    call(bundle().NavigateWebWindow, window, path.c_str(), allowScrolling);
}

void CWebControl::Move(const Rect& place, const Rect& visible) {
    if (!window) return;
    Rect shown;
    SectRect(&place, &visible, &shown);
    // The window covers only the visible part, and the page is shifted inside it. A place from top
    // 0 to 400, visible from 100 to 300, gives a window 200 high with the view from -100 to 300,
    // so the page does not jump to its top when it is partly hidden.
    const Rect global = OnScreen(shown), view = inset_rect(offset_rect(place, -shown.left, -shown.top), 3, 0);
    SetWindowBounds(window, kWindowStructureRgn, &global);
    call(bundle().SetWebWindowBounds, window, &view);
}

void CWebControl::SetPageCompleteCallback(WebCallback callback) {
    call(bundle().SetFrameLoadCallback, window, callback);
}

void CWebControl::AddOptionToSelect(const char* selectId, const std::string& text) {
    call(bundle().AddOptionToSelect, window, selectId, text.c_str());
}

void CWebControl::SetCheckboxValue(const char* id, bool on) { call(bundle().SetCheckboxValue, window, id, on); }

void CWebControl::SetJavascriptValue(const std::string& name, const std::string& value) {
    // The name goes in as script and only the value is quoted: title and a"b give title =
    // "a\x22b";
    call(bundle().RunJavaScript, (name + " = " + javascript_string(value) + ";").c_str(), window);
}

void CWebControl::CallJavascriptFunction(const std::string& name) {
    call(bundle().RunJavaScript, (name + "();").c_str(), window);
}

void CWebControl::Associate(const LinkAssociation& entry) {
    // The first handler for a prefix stays, so registering it again is harmless.
    if (!std::ranges::count(associations, entry.prefix, &LinkAssociation::prefix)) associations.push_back(entry);
}

void CWebControl::HandleCallback(const char* url) {
    constexpr size_t kLongestLink = 1023;
    if (!url) return;
    const std::string link(std::string_view(url).substr(0, kLongestLink));
    // Searched in order of registration, so a longer prefix must be registered before a shorter
    // one that it begins with. Links without a match are dropped.
    for (const LinkAssociation& entry : associations)
        if (link.starts_with(entry.prefix)) return entry.handler(link);
}

std::string javascript_string(std::string_view text) {
    std::string quoted = "\"";
    for (const char c : text) {
        char escaped[5];
        std::snprintf(escaped, sizeof escaped, "\\x%02x", static_cast<uint8_t>(c));
        // The cast matters: as signed chars the bytes of UTF-8 letters would be below a blank and
        // be escaped one by one. A line feed becomes \x0a, four characters and the closing zero
        // that escaped has room for.
        quoted += static_cast<uint8_t>(c) < ' ' || c == '"' || c == '\\' ? escaped : std::string(1, c);
    }
    return quoted + '"';
}
