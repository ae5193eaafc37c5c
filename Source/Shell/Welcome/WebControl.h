// Web pages over a part of a window. They are shown by a bundle that is loaded on first use; without it nothing here
// does anything.
#pragma once

#include "bundles/web/Velmora.h"

#include <span>

// The bundle's functions, each of which may be missing.
struct CocoaBundle {
    static const CocoaBundle& GetInstance();
    static std::string Path(); // empty when it does not ship
    bool IsWebkitAvailable() const { return available; }

    bool available = false;
    decltype(&::OpenWebWindow) OpenWebWindow = nullptr;
    decltype(&::NavigateWebWindow) NavigateWebWindow = nullptr;
    decltype(&::RefreshWebWindow) RefreshWebWindow = nullptr;
    decltype(&::SetupUmbraneURLCallback) SetupUmbraneURLCallback = nullptr;
    decltype(&::DestroyWebWindow) DestroyWebWindow = nullptr;
    decltype(&::UnsolicitedConnectionAllowed) UnsolicitedConnectionAllowed = nullptr;
    decltype(&::RunJavaScript) RunJavaScript = nullptr;
    decltype(&::SetWebWindowBounds) SetWebWindowBounds = nullptr;
    decltype(&::SetFrameLoadCallback) SetFrameLoadCallback = nullptr;
    decltype(&::AddOptionToSelect) AddOptionToSelect = nullptr;
    decltype(&::SetCheckboxValue) SetCheckboxValue = nullptr;
};

class CWebControl {
public:
    CWebControl(WindowRef host, const Rect& bounds, bool allowScrolling = false, bool border = false)
        : host(host), bounds(bounds), allowScrolling(allowScrolling), border(border) {}
    CWebControl(const CWebControl&) = delete;
    ~CWebControl();

    void Initialize(); // makes its window
    void Show(bool show);
    void Navigate(const std::string& path);
    void Move(const Rect& place, const Rect& visible); // both in the host
    WindowRef GetContainerWindow() const { return window; }

    void SetPageCompleteCallback(WebCallback callback);
    void AddOptionToSelect(const char* selectId, const std::string& text);
    void SetCheckboxValue(const char* id, bool on);
    void SetJavascriptValue(const std::string& name, const std::string& value);
    void CallJavascriptFunction(const std::string& name);

    // Links of the program's own scheme go to the first handler whose prefix they have.
    struct LinkAssociation {
        std::string_view prefix;
        void (*handler)(const std::string& url);
    };
    static void Associate(const LinkAssociation& entry);
    static void HandleCallback(const char* url);

private:
    Rect OnScreen(const Rect& local) const;

    WindowRef host, window = nullptr;
    Rect bounds;
    bool allowScrolling, border;
};

// A text in quotes, as scripts read it.
std::string javascript_string(std::string_view text);
