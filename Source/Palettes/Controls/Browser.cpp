/*
 * Keeps a web page in a window of its own over a palette control, and makes that window only when
 * the control is first shown. Drawing, showing and enabling lead to ShowWebControl, which builds
 * the page and joins it with the palette's window in a group that Place then aligns. Hiding
 * destroys page and group, while the url stays for the next time. The list of living controls
 * serves the static methods.
 */
#include "Source/Palettes/Controls/Browser.h"

#include "Source/Palettes/ScoreCardPalettes.h"

static std::vector<browser_object*> browsers;

std::unique_ptr<palette_obj> unpack_browser_object(const packed_palette_obj& header, BigReader&) {
    return std::make_unique<browser_object>(header);
}

browser_object::browser_object(const packed_palette_obj& header) : palette_obj(header) { browsers.push_back(this); }

browser_object::~browser_object() {
    HideWebControl();
    std::erase(browsers, this);
}

browser_object* browser_object::OfCard(int16_t number) {
    const auto found = std::ranges::find(browsers, find_score_card(number), &browser_object::card);
    // A search for a null card would match a control that has none, so such a find counts as
    // nothing.
    return found == browsers.end() || !(*found)->card ? nullptr : *found;
}

void browser_object::RaisePages(WindowRef palette) {
    for (const browser_object* browser : browsers)
        if (browser->host == palette && browser->web_control) BringToFront(browser->web_control->GetContainerWindow());
}

void browser_object::Navigate(const std::string& path) {
    url = path;
    if (web_control) web_control->Navigate(url);
}

void browser_object::ShowWebControl() {
    if (disabled || !window() || !IsWindowVisible(window()) || !in_sight()) return;
    if (!web_control) {
        host = window();
        web_control = std::make_unique<CWebControl>(host, hit_rect, true, true);
        web_control->Navigate(url);
        if (!web_control->GetContainerWindow()) return;
        SetWindowTitle(web_control->GetContainerWindow(), "Page");
        // Kept so that HideWebControl can put the palette's window back where it was.
        palettes_group = GetWindowGroup(host);
        CreateWindowGroup(kWindowGroupAttrMoveTogether | kWindowGroupAttrLayerTogether, &group);
        SetWindowGroupParent(group, palettes_group);
        SetWindowGroup(host, group);
        SetWindowGroup(web_control->GetContainerWindow(), group);
    }
    Place();
    web_control->Show(true);
}

void browser_object::HideWebControl() {
    web_control.reset();
    if (!group) return;
    // The palette's window may have gone before its control, so it is tested first; the group is
    // released either way.
    if (IsValidWindowPtr(host)) SetWindowGroup(host, palettes_group);
    ReleaseWindowGroup(std::exchange(group, nullptr));
}

void browser_object::Place() {
    if (!group || !owner) return;
    Rect content;
    palette_get_content_rect(owner, content);
    // While the group moves together, moving the page would drag the palette along, so the
    // attribute is off for just this move.
    ChangeWindowGroupAttributes(group, 0, kWindowGroupAttrMoveTogether);
    web_control->Move(hit_rect, content);
    ChangeWindowGroupAttributes(group, kWindowGroupAttrMoveTogether, 0);
    BringToFront(web_control->GetContainerWindow());
}

bool browser_object::draw(Handle, const Rect&, int16_t pass) {
    constexpr int16_t kLastPass = 3;
    if (pass == kLastPass) ShowWebControl();
    return pass == kLastPass;
}

void browser_object::Enable(bool enable, bool redraw) {
    disabled = !enable;
    if (disabled && web_control) web_control->Show(false);
    if (enable && redraw) ShowWebControl(); // also the first time: it may have been disabled before it was drawn
}

void browser_object::MoveToPalette(palette* p) {
    HideWebControl(); // the next drawing makes it anew
    palette_obj::MoveToPalette(p);
}
