/*
 * Shows help tags, one at a time, for controls, menu items and passing hints. TrackControlHelp
 * starts a delay, after which pointerRested shows the control's text; ShowPassingHelp shows a text
 * near the pointer, or waits through sayWhenReleased while the button is down. Both ways end in
 * ShowHelpTag, which puts watchPointer on the timer until the pointer leaves the hot area or the
 * time is up. They share tags with its single timer, so HMHideTag, which stops the timer and
 * forgets the controls, comes before each new start.
 */
#include "Platform/Windows/Help.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Process.h"
#include "Platform/Basics/Time.h"
#include "Platform/Controls/ControlRecord.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Menus/MenuItems.h"

#include <algorithm>
#include <limits>
#include <map>

namespace {

constexpr int kWidest = 260;
constexpr int kPadding = 6;
constexpr double kWatchSeconds = 0.1;

struct {
    WindowRef window = nullptr;
    Rect hot;                                               // the tag goes when the pointer leaves it
    double until = std::numeric_limits<double>::infinity(); // or then
    double typedOverUntil = 0;                              // letters don't end it before
    ControlRef waiting = nullptr, told = nullptr;           // whose tag comes, or is there
    std::string passing;                                    // waits until the button is up
    EventLoopTimerRef timer = nullptr;
    double delay = 0.5;
    std::map<ControlRef, HMHelpContent> contents;
} tags;

void stopTimer() {
    if (tags.timer) RemoveEventLoopTimer(tags.timer);
    tags.timer = nullptr;
}

std::string textOf(const HMHelpContent& content) {
    std::string text;
    for (const HMHelpContent::Text& part : content.content) {
        if (part.contentType != kHMCFStringContent || !part.tagCFString) continue;
        if (!text.empty()) text += '\n';
        text += UTF8FromCFString(part.tagCFString);
    }
    return text;
}

void watchPointer(EventLoopTimerRef, void*) {
    Point pointer;
    GetGlobalMouse(&pointer);
    if (!PtInRect(pointer, &tags.hot) || SecondsSinceStart() > tags.until) HMHideTag();
}

void sayWhenReleased(EventLoopTimerRef, void*) {
    // The copy keeps the text apart from tags.passing, which ShowPassingHelp may assign to.
    if (!Button()) ShowPassingHelp(std::string(tags.passing));
}

void pointerRested(EventLoopTimerRef, void*) {
    ControlRef control = tags.waiting;
    const auto content = tags.contents.find(control);
    // The control may have gone or lost its text during the delay. The handle is checked before
    // isShown() looks into the record.
    if (!IsValidControlHandle(control) || !control->isShown() || content == tags.contents.end())
        return HMHideTag(), void();
    Rect window, hot = control->bounds;
    GetWindowBounds(control->window, kWindowContentRgn, &window);
    OffsetRect(&hot, window.left, window.top);
    ShowHelpTag(textOf(content->second), hot);
    // Set last, because ShowHelpTag calls HMHideTag, which clears it.
    tags.told = control;
}

} // namespace

void ShowHelpTag(const std::string& text, const Rect& hot, bool beside) {
    HMHideTag();
    if (text.empty()) return;
    const Typeface font = Look::panelFont();
    int width = 0, height = 0;
    for (const std::string_view line : Look::lines(text, font, kWidest)) {
        width = std::max(width, MeasureText(font, line));
        height += Look::lineHeight(font);
    }
    Point pointer;
    GetGlobalMouse(&pointer);
    const Rect screen = ScreenBounds();
    // The 2 less match the inset of kPadding - 1 at top and bottom, 10 in all.
    const int boxWidth = width + 2 * kPadding, boxHeight = height + 2 * kPadding - 2;
    const bool fits = hot.right + boxWidth + 4 < screen.right;
    // Beside the area means 4 to its right, or to its left when the right side is too narrow: with
    // hot.right at 900, a box of 120 and a screen that ends at 1000, 1024 doesn't fit.
    const int wanted = !beside ? pointer.h + 8 : fits ? hot.right + 4 : hot.left - boxWidth - 4;
    // The inner max keeps the upper bound from falling below 2, which std::clamp doesn't allow; a
    // box wider than the screen starts at 2.
    const int left = std::clamp(wanted, 2, std::max(2, screen.right - boxWidth - 2));
    // Below the pointer, or above the hot area when there is no room.
    const int top = beside                                       ? hot.top
                    : pointer.v + 20 + boxHeight < screen.bottom ? pointer.v + 20
                                                                 : hot.top - boxHeight - 4;
    Rect bounds;
    SetRect(&bounds, left, top, left + boxWidth, top + boxHeight);
    if (CreateNewWindow(kHelpWindowClass, kWindowNoActivatesAttribute | kWindowIgnoreClicksAttribute, &bounds,
                        &tags.window) != noErr) {
        return;
    }
    {
        const PortGuard port(GetWindowPort(tags.window));
        Rect inside;
        SetRect(&inside, 0, 0, boxWidth, boxHeight);
        Look::helpTag(inside);
        InsetRect(&inside, kPadding, kPadding - 1);
        Look::paragraph(inside, text, font, Look::colours().text);
    }
    ShowWindow(tags.window);
    tags.hot = hot;
    tags.until = std::numeric_limits<double>::infinity();
    tags.typedOverUntil = 0;
    stopTimer();
    InstallEventLoopTimer(GetMainEventLoop(), kWatchSeconds, kWatchSeconds, watchPointer, nullptr, &tags.timer);
}

OSStatus HMSetControlHelpContent(ControlRef control, const HMHelpContent* content) {
    if (!content) {
        // The key is the bare control, so the entry has to go when the control does. A delay that
        // is still running then finds no text in pointerRested and shows nothing.
        tags.contents.erase(control);
        if (control == tags.told) HMHideTag(); // its dialog has closed
    } else {
        tags.contents[control] = *content;
    }
    return noErr;
}

void SetMenuItemHelp(MenuRef menu, MenuItemIndex item, const std::string& text) {
    if (MenuItem* found = menu ? menu->item(item) : nullptr) found->help = text;
}

void ShowPassingHelp(const std::string& text) {
    constexpr int kSlop = 40;
    constexpr double kTimeToRead = 5; // a hand on the keys moves no pointer, and the tag may hide what it works on
    constexpr double kGlance = 2.5;   // who clicks and types at once would never see it
    if (Button()) {                   // a drag would leave it at once
        // Calling this again before the release replaces the text and starts the timer afresh.
        HMHideTag();
        tags.passing = text;
        InstallEventLoopTimer(GetMainEventLoop(), kWatchSeconds, kWatchSeconds, sayWhenReleased, nullptr, &tags.timer);
        return;
    }
    Point pointer;
    GetGlobalMouse(&pointer);
    Rect around;
    SetRect(&around, pointer.h - kSlop, pointer.v - kSlop, pointer.h + kSlop, pointer.v + kSlop);
    ShowHelpTag(text, around);
    // Both times are set after ShowHelpTag, which resets them to those of a tag without an end.
    tags.until = SecondsSinceStart() + kTimeToRead;
    tags.typedOverUntil = SecondsSinceStart() + kGlance;
}

std::string GetMenuItemHelp(MenuRef menu, MenuItemIndex item) {
    const MenuItem* found = menu ? menu->item(item) : nullptr;
    return found ? found->help : "";
}

void ShowMenuItemHelp(MenuRef menu, MenuItemIndex item) { ShowPassingHelp(GetMenuItemHelp(menu, item)); }

OSStatus HMDisplayTag(const HMHelpContent* content) {
    if (!content) return paramErr;
    ShowHelpTag(textOf(*content), content->absHotRect);
    return noErr;
}

OSStatus HMHideTag() {
    stopTimer();
    tags.waiting = tags.told = nullptr;
    // The field is cleared before the window is disposed of, so a call from within finds no window
    // and can't dispose of it twice.
    if (WindowRef window = std::exchange(tags.window, nullptr)) DisposeWindow(window);
    return noErr;
}

bool IsHelpTagShown() { return tags.window; }

void EndHelpAtKey(const EventRecord& key) {
    // Arrows (28 to 31) and return (13) lie below the space and end a tag at once. For an ordinary
    // tag typedOverUntil is 0, so letters end it too.
    const bool isLetter = !(key.modifiers & cmdKey) && (key.message & charCodeMask) >= ' ';
    if (!isLetter || SecondsSinceStart() > tags.typedOverUntil) HMHideTag();
}

OSStatus HMSetTagDelay(uint32_t milliseconds) {
    // Takes effect at the next TrackControlHelp; 750 becomes 0.75 seconds.
    tags.delay = milliseconds / 1000.0;
    return noErr;
}

void TrackControlHelp(ControlRef control) {
    const bool tells = control && tags.contents.contains(control);
    // The same control keeps its running delay. Null or a control without text stops a delay, but
    // with none running it leaves the tag to watchPointer.
    if (control == tags.waiting || (!tells && !tags.waiting)) return; // a passing hint stays
    HMHideTag();
    if (!tells) return;
    tags.waiting = control;
    // An interval of 0 makes the timer fire only once.
    InstallEventLoopTimer(GetMainEventLoop(), tags.delay, 0, pointerRested, nullptr, &tags.timer);
}
