// The menu bar and open menus on the screen.
#include "Platform/Basics/Text.h"
#include "Platform/Events/ClickMemory.h"
#include "Platform/Events/EventInternals.h"
#include "Platform/Events/Keys.h"
#include "Platform/Look/Look.h"
#include "Platform/Menus/MenuItems.h"
#include "Platform/Windows/Cursors.h"
#include "Platform/Windows/Help.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

namespace {

constexpr int kBarMargin = 8;
constexpr int kTitlePadding = 9;
constexpr int kTitleGap = 2;
// Free space above the first row and below the last. openSubmenu() lifts a submenu by the same
// amount, so that its first row lies level with the row that opened it.
constexpr int kMenuPadding = 4;
constexpr int kMarkWidth = 24;
constexpr int kIconWidth = 22;
constexpr int kRightMargin = 22;
constexpr int kShortcutGap = 26;
// Height of the band at each end of a menu where a resting pointer scrolls. The sign for more
// items covers the same band, and reveal() keeps the hot row out of it.
constexpr int kScrollZone = 16;
// Also the longest wait for an event in run(), so rest() gets its turn about twenty times a second
// while nothing happens.
constexpr double kRest = 0.05;         // seconds in one place
constexpr double kSubmenuDelay = 0.12; // seconds that the pointer rests on an item before its submenu opens
constexpr double kAimingDelay = 0.3;   // and on another one while it may be on its way into the open submenu
constexpr int kShortWay = 12;          // pixels
constexpr int kTrembling = 2;          // of a mouse that stays where it is
constexpr double kHelpDelay = 0.7;     // and on one without before it explains itself
constexpr double kSearchPause = 1;     // after which a letter begins a new search

struct Bar {
    CGrafPtr port = nullptr;
    MenuID highlighted = 0;
};
Bar bar;

// The menu's own font number counts only together with a size. With size 0 the standard menu font
// stays whole.
Typeface fontOf(const Menu& menu) {
    Typeface font = Look::menuFont();
    if (menu.fontSize > 0) font.font = menu.font, font.size = static_cast<int16_t>(menu.fontSize);
    return font;
}

} // namespace

// Worked out anew on each call, so changed titles count at once. A title 40 pixels wide takes 40 +
// 18 = 58: the first lies from 8 to 66, the next begins at 68, and the two pixels between belong
// to neither.
std::vector<std::pair<MenuRef, Rect>> MenuTitlePlaces() {
    std::vector<std::pair<MenuRef, Rect>> places;
    int left = kBarMargin;
    for (MenuRef menu : MenusOfBar()) {
        // True for the first title only. DrawMenuBar() passes the same distinction on when it
        // draws, so measured and drawn widths must keep to it together.
        const int width = MeasureText(Look::menuFont(places.empty()), menu->title.utf8) + 2 * kTitlePadding;
        Rect place;
        SetRect(&place, left, 0, left + width, Look::kMenuBarHeight);
        places.emplace_back(menu, place);
        left += width + kTitleGap;
    }
    return places;
}

namespace {

void sendMenuEvent(MenuRef menu, uint32_t kind) {
    const OwnedEvent event = MakeEvent(kEventClassMenu, kind);
    SetParameter(event.get(), kEventParamDirectObject, typeMenuRef, menu);
    SendEventToEventTarget(event.get(), GetApplicationEventTarget());
}

void drawMark(const Rect& row, int16_t mark, const Typeface& font, uint32_t colour) {
    Rect box = row;
    box.right = static_cast<int16_t>(row.left + kMarkWidth);
    std::string sign;
    if (mark == kCheckMark) {
        sign = "\u2713";
    } else if (mark == kDiamondMark) {
        sign = "\u25C6";
    } else {
        // Any other mark is a single Mac Roman character, taken from the low byte of the number.
        const char character = static_cast<char>(mark);
        sign = UTF8FromMacRoman({&character, 1});
    }
    Look::text(box, sign, font, colour, Look::Align::centre);
}

// One open menu: a window with its rows.
class OpenMenu {
public:
    // `place` answers the wanted top left corner for the menu's width and the tops of its rows. A pop-up keeps the
    // wanted item under the pointer and scrolls instead of moving.
    template <class Place>
    OpenMenu(MenuRef menu, bool keepsPlace, int leastWidth, Place place) : menu_(menu) {
        // Must come first: `place` and all the limits below need the width, the height and the
        // tops of the rows.
        measure();
        width_ = std::max(width_, leastWidth);
        const Rect screen = ScreenBounds();
        const int lowest = screen.bottom - 4, highest = screen.top + GetMBarHeight();
        const Point corner = place(width_, tops_);
        int left = std::min<int>(corner.h, screen.right - width_ - 4);
        // Comes after the right limit and so wins over it: a menu too wide for the room keeps its
        // left edge on the screen.
        left = std::max<int>(left, screen.left + 2);
        int top = corner.v, bottom = corner.v + height_;
        // What doesn't fit above stays scrolled away, so that the wanted item keeps its place.
        if (bottom > lowest && top > highest) {
            // Up by what is missing below, but never past the menu bar. With the lower limit at
            // 796, a menu from 700 to 900 moves up by 104 to begin at 596. A pop-up isn't moved;
            // its lower end is cut off further down.
            const int shift = std::min(bottom - lowest, top - highest);
            if (!keepsPlace) top -= shift, bottom -= shift;
        }
        // The scrolling must be taken from the old top before that is replaced. With the upper
        // limit at 22, a pop-up wanted at -78 starts at 22 with 100 pixels scrolled away, so its
        // rows stay where they were wanted.
        if (top < highest) scroll_ = keepsPlace ? highest - top : 0, top = highest;
        // Leaves room for two standard rows, or for the whole menu if that is less. The lower
        // limit is applied last and wins over this.
        bottom = std::min(std::max(bottom, top + std::min(height_, 2 * Look::kMenuRowHeight)), lowest);
        SetRect(&bounds_, left, top, left + width_, bottom);
        scroll_ = std::clamp(scroll_, 0, std::max(0, height_ - RectHeightOf(bounds_)));
        // Without a window the object still answers questions about its places; draw() and the
        // destructor test for the null window.
        if (CreateNewWindow(kMenuWindowClass, kWindowNoActivatesAttribute, &bounds_, &window_) != noErr) return;
        // Drawn while still hidden, so that the window doesn't appear empty first.
        draw();
        ShowWindow(window_);
    }
    ~OpenMenu() {
        if (window_) DisposeWindow(window_);
    }
    // A copy would dispose of the same window a second time.
    OpenMenu(const OpenMenu&) = delete;
    OpenMenu& operator=(const OpenMenu&) = delete;

    MenuRef menu() const { return menu_; }
    const Rect& bounds() const { return bounds_; }
    int hot() const { return hot_; }
    MenuItem* hotItem() const { return menu_->item(hot_); }
    bool contains(Point global) const { return PtInRect(global, &bounds_); }

    // The item there, also one that can't be chosen; 0 for none.
    int itemAt(Point global) const {
        if (!contains(global)) return 0;
        // From the screen to the menu's own height, which includes what is scrolled away. With
        // rows 22 high, 10 pixels below the edge and scrolled by 40 gives 50, which lies in the
        // third row, from 48 to 70.
        const int y = global.v - bounds_.top + scroll_;
        // `tops_` has one entry more than there are rows, so i + 1 is the end of row i. The
        // padding above and below belongs to no row and gives 0.
        for (size_t i = 0; i + 1 < tops_.size(); ++i) {
            if (y >= tops_[i] && y < tops_[i + 1]) return static_cast<int>(i + 1);
        }
        return 0;
    }

    // False for 0 and for numbers past the end too, since item() answers null there. A disabled
    // menu makes all its items unselectable.
    bool selectable(int item) const {
        const MenuItem* found = menu_->item(item);
        return found && menu_->enabled && found->selectable();
    }

    // Every change of the highlight goes through here, so `hot_` is 0 or an item that could be
    // chosen when it was set. An unchanged item costs no redrawing; a new one is scrolled into
    // view before the menu is drawn.
    void setHot(int item) {
        if (!selectable(item)) item = 0;
        if (item == hot_) return;
        hot_ = item;
        reveal(item);
        draw();
    }

    // The next item that can be chosen, going round.
    void step(int direction) {
        const int count = CountMenuItems(menu_);
        // Going up from no item starts one past the end, so that the first step lands on the last
        // item. Going down starts from 0 and lands on 1.
        int item = hot_ == 0 && direction < 0 ? count + 1 : hot_;
        // At most one round, so a menu with nothing to choose ends the loop and keeps its
        // highlight as it was.
        for (int tries = 0; tries < count; ++tries) {
            item += direction;
            if (item < 1) item = count;
            if (item > count) item = 1;
            if (selectable(item)) return setHot(item);
        }
    }

    bool isSearching() const { return !sought_.empty() && GetCurrentEventTime() - soughtAt_ < kSearchPause; }

    // Letters typed in a row count together; the same one again goes on to the next item that begins with it.
    void findLetter(char32_t letter) {
        if (!isSearching()) sought_.clear();
        soughtAt_ = GetCurrentEventTime();
        sought_ += ToLower(letter);
        const bool isRepeated = sought_.find_first_not_of(sought_[0]) == sought_.npos;
        // A first letter looks behind the hot item, a longer beginning from the hot item on, which
        // may still match. After "s" and "s" again, "ss" is tried first; if no item begins so, the
        // single "s" moves on to the next one.
        if (!find(sought_, sought_.size() == 1) && isRepeated) find(sought_.substr(0, 1), true);
    }

    void scrollBy(int distance) {
        // Stays between the first row at the top and the last at the bottom; a menu shown whole
        // has a range of 0 and can't scroll.
        const int wanted = std::clamp(scroll_ + distance, 0, std::max(0, height_ - RectHeightOf(bounds_)));
        if (wanted == scroll_) return;
        scroll_ = wanted;
        draw();
    }

    // Scrolls while the pointer rests at an end that hides items.
    void scrollAtEdge(Point global) {
        if (!contains(global)) return;
        if (global.v < bounds_.top + kScrollZone && scroll_ > 0) scrollBy(-Look::kMenuRowHeight / 2);
        if (global.v >= bounds_.bottom - kScrollZone) scrollBy(Look::kMenuRowHeight / 2);
    }

    // In screen coordinates, and possibly outside the window when the row is scrolled away. The
    // item must exist: 0 or a number past the end would read outside `tops_`.
    Rect rowOf(int item) const {
        Rect row = bounds_;
        row.top = static_cast<int16_t>(bounds_.top + tops_[item - 1] - scroll_);
        row.bottom = static_cast<int16_t>(bounds_.top + tops_[item] - scroll_);
        return row;
    }

private:
    // From the hot item on, or from the one behind it.
    bool find(const std::u32string& beginning, bool behind) {
        // A start counted from 0. With item 3 hot it is 2, so item 3 is tried first; with `behind`
        // it is 3 and item 4 comes first. With no hot item both begin at item 1. The remainder
        // below makes the search go round.
        const int count = CountMenuItems(menu_), start = std::max(hot_ - 1, 0) + (behind && hot_ > 0);
        for (int tries = 0; tries < count; ++tries) {
            const int item = (start + tries) % count + 1;
            std::u32string text = UTF32FromUTF8(menu_->item(item)->text.utf8);
            // The typed letters were made lower case in findLetter(), so both sides compare
            // without regard to case.
            std::ranges::transform(text, text.begin(), [](char32_t c) { return ToLower(c); });
            if (selectable(item) && text.starts_with(beginning)) return setHot(item), true;
        }
        return false;
    }

    // Fills `tops_` by appending, so it may run only once for each object. Items added to the menu
    // later have no row here.
    void measure() {
        const Typeface font = fontOf(*menu_);
        // Even a menu of very short names gets 60 pixels for its text.
        int text = 60, shortcut = 0, y = kMenuPadding;
        for (size_t i = 0; i < menu_->items.size(); ++i) {
            const MenuItem& item = menu_->items[i];
            tops_.push_back(y);
            y += item.isLine ? Look::kMenuLineHeight : rowHeight(font);
            const int width = MeasureText(font, item.text.utf8);
            // An item with its own face is drawn two points larger in drawItem(), at a width not
            // measured here; a quarter more leaves room for it.
            text = std::max(text, item.face ? width * 5 / 4 : width);
            const std::string keys = MenuShortcutText(menu_, static_cast<MenuItemIndex>(i + 1));
            if (!keys.empty()) shortcut = std::max(shortcut, MeasureText(font, keys));
            // One icon anywhere is enough to move the words of all rows to the right, so that they
            // stay in line.
            hasIcons_ |= item.icon != 0;
        }
        // The end of the last row, which makes every row's height the difference of two
        // neighbours.
        tops_.push_back(y);
        height_ = y + kMenuPadding;
        width_ =
            kMarkWidth + (hasIcons_ ? kIconWidth : 0) + text + (shortcut ? kShortcutGap + shortcut : 0) + kRightMargin;
        width_ = std::min<int>(width_, RectWidthOf(ScreenBounds()) - 8);
    }

    static int rowHeight(const Typeface& font) { return std::max(font.size + 9, 18); }

    void reveal(int item) {
        if (item == 0) return;
        const int room = RectHeightOf(bounds_);
        // Clear of the signs at both ends that there is more.
        scroll_ = std::min(std::max(scroll_, tops_[item] + kScrollZone - room), tops_[item - 1] - kScrollZone);
        // Near the ends the space for the signs isn't needed: the first row asks for 4 - 16 = -12,
        // which becomes 0.
        scroll_ = std::clamp(scroll_, 0, std::max(0, height_ - room));
    }

    // Draws everything anew in the window's own coordinates, from 0, 0. The signs come last
    // because they have to cover the rows that are partly cut off.
    void draw() {
        if (!window_) return;
        const PortGuard port(GetWindowPort(window_));
        Rect all;
        SetRect(&all, 0, 0, width_, RectHeightOf(bounds_));
        Look::menuGround(all);
        for (int item = 1; item <= CountMenuItems(menu_); ++item) {
            Rect row;
            SetRect(&row, 0, tops_[item - 1] - scroll_, width_, tops_[item] - scroll_);
            if (row.bottom > all.top && row.top < all.bottom) drawItem(row, item);
        }
        if (scroll_ > 0) drawScrollSign(all, Look::Direction::up);
        if (scroll_ < height_ - RectHeightOf(bounds_)) drawScrollSign(all, Look::Direction::down);
    }

    void drawItem(Rect row, int number) {
        const MenuItem& item = *menu_->item(number);
        const Look::Palette& c = Look::colours();
        if (item.isLine) {
            InsetRect(&row, 8, 0);
            return Look::separator(row);
        }
        const bool hot = number == hot_;
        if (hot) {
            Rect ground = row;
            InsetRect(&ground, 4, 0);
            Look::roundRect(ground, 3, c.accent);
        }
        const bool enabled = menu_->enabled && item.enabled;
        const uint32_t ink = hot ? c.onAccent : enabled ? c.text : Look::mix(c.panel, c.text, 102);
        const uint32_t quiet = hot ? c.onAccent : enabled ? c.quiet : Look::mix(c.panel, c.quiet, 102);
        Typeface font = fontOf(*menu_);
        // The item's style is for its name alone. Mark and shortcut fetch the menu's font again
        // and stay plain.
        font.face = item.style;
        if (item.mark != 0) drawMark(row, item.mark, fontOf(*menu_), ink);

        Rect words = row;
        words.left = static_cast<int16_t>(row.left + kMarkWidth);
        words.right = static_cast<int16_t>(row.right - kRightMargin);
        if (hasIcons_) {
            if (item.icon != 0) drawIcon(row, item.icon);
            words.left = static_cast<int16_t>(words.left + kIconWidth);
        }
        const std::string keys = MenuShortcutText(menu_, static_cast<MenuItemIndex>(number));
        if (!keys.empty()) {
            // The shortcut is drawn first because its width decides where the name has to end.
            const int width = Look::text(words, keys, fontOf(*menu_), quiet, Look::Align::right);
            words.right = static_cast<int16_t>(words.right - width - 8);
        }
        // The item's own face is used only if it has the characters of the name; otherwise the
        // name falls back to the menu's font.
        const Typeface own{font.font, static_cast<int16_t>(font.size + 2), font.face, item.face};
        Look::text(words, item.text.utf8, item.face && HasCharacters(own, item.text.utf8) ? own : font, ink);
        if (item.submenu != 0) {
            const int middle = (row.top + row.bottom) / 2;
            Rect arrow;
            SetRect(&arrow, row.right - 15, middle - 4, row.right - 11, middle + 4);
            Look::triangle(arrow, Look::Direction::right, quiet);
        }
    }

    static void drawIcon(const Rect& row, int16_t icon) {
        // Item icons count from 256 in the resources: icon 1 is the resource 257. Without such a
        // resource the space stays empty.
        CIconHandle picture = GetCIcon(static_cast<int16_t>(256 + icon));
        if (!picture) return;
        Rect place;
        SetRect(&place, 0, 0, 16, 16);
        OffsetRect(&place, row.left + kMarkWidth, (row.top + row.bottom) / 2 - 8);
        PlotCIcon(&place, picture);
        DisposeCIcon(picture);
    }

    void drawScrollSign(const Rect& all, Look::Direction direction) {
        // One pixel is left free all round, so that the menu's edge stays visible beside the sign.
        Rect zone = all;
        InsetRect(&zone, 1, 1);
        if (direction == Look::Direction::up) {
            zone.bottom = static_cast<int16_t>(zone.top + kScrollZone);
        } else {
            zone.top = static_cast<int16_t>(zone.bottom - kScrollZone);
        }
        Look::fill(zone, Look::colours().panel);
        Rect sign;
        SetRect(&sign, width_ / 2 - 4, (zone.top + zone.bottom) / 2 - 2, width_ / 2 + 4,
                (zone.top + zone.bottom) / 2 + 2);
        Look::triangle(sign, direction, Look::colours().quiet);
    }

    MenuRef menu_;
    WindowRef window_ = nullptr;
    // On the screen; fixed by the constructor.
    Rect bounds_;
    std::vector<int> tops_; // of each row from the menu's top, and the end of the last
    // `height_` is that of all rows with padding and may exceed the window's. `scroll_` is how
    // much of it is hidden above. `hot_` counts from 1, with 0 for none.
    int width_ = 0, height_ = 0, scroll_ = 0, hot_ = 0;
    std::u32string sought_; // letters typed in a row
    double soughtAt_ = 0;
    bool hasIcons_ = false;
};

// Follows pointer and keys through open menus until something is chosen or given up.
class MenuSession {
public:
    explicit MenuSession(bool fromBar) : fromBar_(fromBar) {}

    void openTitle(MenuRef menu) {
        // Moving about on the title of the open menu must not close its submenus or lose its
        // highlight.
        if (!levels_.empty() && levels_[0]->menu() == menu) return;
        levels_.clear();
        Rect title;
        for (const auto& [one, place] : MenuTitlePlaces()) {
            if (one == menu) title = place;
        }
        HiliteMenu(menu->id);
        // Before the window is made, so that handlers of these events can still fill or change the
        // items that it measures.
        announce(menu);
        levels_.push_back(std::make_unique<OpenMenu>(menu, false, 0, [&](int, const std::vector<int>&) {
            return Point{static_cast<int16_t>(title.bottom), title.left};
        }));
    }

    void openAt(MenuRef menu, Point corner, Point pointer, int item, int leastWidth) {
        announce(menu);
        levels_.push_back(std::make_unique<OpenMenu>(menu, true, leastWidth, [&](int, const std::vector<int>& tops) {
            // How far the wanted item lies below the menu's top; the menu begins that much higher,
            // which puts the item at the corner.
            const int row = item >= 1 && static_cast<size_t>(item) < tops.size() ? tops[item - 1] : 0;
            // One that would be cut short at an end of the screen opens to the other side, clear of the pointer.
            constexpr int kClear = 12;
            const int highest = ScreenBounds().top + GetMBarHeight(), lowest = ScreenBounds().bottom - kClear;
            // The top that lets the last row end 12 pixels above both corner and pointer. With the
            // corner at 700, the pointer at 705 and rows ending at 200, this is 700 - 12 - 200 =
            // 488; `below` is 705 + 12 = 717.
            const int above = std::min(corner.v, pointer.v) - kClear - tops.back();
            const int below = std::max(corner.v, pointer.v) + kClear;
            int top = corner.v - row;
            // Only for the first item or none. A later one keeps its place under the pointer, and
            // the menu scrolls instead.
            if (item <= 1 && top + tops.back() > lowest && above >= highest) top = above;
            // How many pixels of the rows would be on the screen. From -50 with rows 200 high and
            // the upper limit at 22, they reach to 150 and 128 of them show.
            const auto shown = [&](int from) { return std::min(from + tops.back(), lowest) - std::max(from, highest); };
            if (top < highest && shown(below) > shown(top)) top = below;
            return Point{static_cast<int16_t>(top), corner.h};
        }));
        levels_[0]->setHot(item);
    }

    void selectFirst() { levels_.back()->step(1); }
    void beginWithKeys() {
        typedAt_ = PointerPlace(); // a pen above the menu or a title chooses nothing yet
        selectFirst();
    }

    // The help tag is a window apart from the menus and would outlive them, however the session
    // ended.
    ~MenuSession() { HMHideTag(); }
    MenuSession(const MenuSession&) = delete;
    MenuSession& operator=(const MenuSession&) = delete;

    // Answers the menu's ID in the upper 16 bits and the item in the lower, or 0 when nothing was
    // chosen.
    int32_t run(Point start) {
        start_ = last_ = start;
        wayFrom_ = {start, start};
        Point still = start;
        for (double since = GetCurrentEventTime(); !finished_;) {
            EventRef event = nullptr;
            const OSStatus status = ReceiveNextEvent(std::size(kInputs), kInputs, kRest, true, &event);
            // Running out of time is the normal pause; any other error gives up with no choice.
            if (status != noErr && status != eventLoopTimedOutErr) break;
            if (event) handle(event);
            ReleaseEvent(event);
            // A pen that stays where it is goes on telling so.
            const double now = GetCurrentEventTime();
            // Measured from where the rest began, not from the last event, so small trembling
            // doesn't start the time anew but a slow steady movement does.
            if (!AreOnePlace(last_, still, kTrembling)) still = last_, since = now;
            // A timeout leads straight to rest(). With events still coming, such as one every 10
            // ms from a pen held still, it gets its turn once 50 ms have passed in one place.
            if (finished_ || (event && now - since < kRest)) continue;
            rest();
            since = now;
        }
        return result_;
    }

private:
    // Releases of keys and changes of modifiers are taken as well, though handle() ignores them;
    // otherwise they would wait in the queue for the program.
    static constexpr EventTypeSpec kInputs[] = {
        {kEventClassMouse, kEventMouseDown},
        {kEventClassMouse, kEventMouseUp},
        {kEventClassMouse, kEventMouseMoved},
        {kEventClassMouse, kEventMouseDragged},
        {kEventClassMouse, kEventMouseWheelMoved},
        {kEventClassKeyboard, kEventRawKeyDown},
        {kEventClassKeyboard, kEventRawKeyRepeat},
        {kEventClassKeyboard, kEventRawKeyUp},
        {kEventClassKeyboard, kEventRawKeyModifiersChanged},
    };

    static void announce(MenuRef menu) {
        sendMenuEvent(menu, kEventMenuPopulate);
        sendMenuEvent(menu, kEventMenuOpening);
    }

    void handle(EventRef event) {
        const uint32_t kind = GetEventKind(event);
        if (GetEventClass(event) == kEventClassKeyboard) {
            if (kind == kEventRawKeyDown || kind == kEventRawKeyRepeat) {
                stopExplaining();
                resting_.reset(); // the pointer no longer says what is chosen
                typedAt_ = PointerPlace();
                key(static_cast<uint8_t>(EventParameter<char>(event, kEventParamKeyMacCharCodes, typeChar)));
            }
            return;
        }
        const Point where = EventParameter<Point>(event, kEventParamMouseLocation, typeQDPoint, last_);
        switch (kind) {
        case kEventMouseWheelMoved:
            if (OpenMenu* menu = menuAt(where)) {
                menu->scrollBy(-EventParameter<int32_t>(event, kEventParamMouseWheelDelta, typeSInt32) *
                               Look::kMenuRowHeight);
            }
            break;
        case kEventMouseDown:
            press(where);
            break;
        case kEventMouseUp:
            release(where);
            break;
        default:
            if (typedAt_ && AreOnePlace(where, *typedAt_, 0)) break; // a pen that stays there
            typedAt_.reset();
            point(where);
            break;
        }
        // Only now, as point() still needs the place before this event to tell whether the pointer
        // has just left a menu.
        last_ = where;
        // Passes the last noted place on to the first slot and notes the new one, but only after
        // more than a short way. The two together give point() a direction that single pixels
        // can't blur.
        if (!AreOnePlace(where, wayFrom_[1], kShortWay)) wayFrom_[0] = std::exchange(wayFrom_[1], where);
    }

    OpenMenu* menuAt(Point where) const {
        // From the last opened back: a submenu overlaps its parent by a few pixels and lies above
        // it.
        for (auto level = levels_.rbegin(); level != levels_.rend(); ++level) {
            if ((*level)->contains(where)) return level->get();
        }
        return nullptr;
    }

    MenuRef titleAt(Point where) const {
        if (!fromBar_) return nullptr;
        for (const auto& [menu, place] : MenuTitlePlaces()) {
            if (PtInRect(where, &place)) return menu;
        }
        return nullptr;
    }

    void press(Point where) {
        // A press in a menu only highlights; the choice is made when the button is released.
        if (menuAt(where)) return point(where);
        MenuRef title = titleAt(where);
        // A press on the open menu's own title closes it, as does one outside all menus and
        // titles.
        if (!title || title == levels_[0]->menu()) return finish();
        openTitle(title);
        start_ = where;
    }

    // A click leaves the menu open, however slow it was. A drag chooses.
    void release(Point where) {
        // Only the first release can end the click that opened the menu. Later ones choose even if
        // the pointer hasn't moved.
        const bool wasClick = !released_ && AreOnePlace(where, start_, 3);
        released_ = true;
        if (wasClick || titleAt(where)) return;
        OpenMenu* menu = menuAt(where);
        if (!menu) return finish();
        const int item = menu->itemAt(where);
        // On a line, a disabled item or the padding the menu stays open.
        if (!menu->selectable(item)) return;
        // choose() works on the last menu of the stack, so those opened behind this one have to go
        // first.
        closeBehind(menu);
        menu->setHot(item);
        choose();
    }

    // The pointer's place decides what is highlighted, and later which submenu is open.
    void point(Point where) {
        OpenMenu* menu = menuAt(where);
        if (!menu || menu->menu()->item(menu->itemAt(where)) != explained_) stopExplaining();
        if (MenuRef title = titleAt(where)) return openTitle(title);
        if (!menu) {
            // The highlight goes when the pointer leaves the last menu. If it was already
            // elsewhere, a row highlighted by keys stays while it moves outside.
            if (levels_.back()->hot() != 0 && !levels_.back()->contains(last_)) return;
            levels_.back()->setHot(0);
            return;
        }
        const int item = menu->itemAt(where);
        const bool hasOpenSubmenu = menu != levels_.back().get();
        if (item == menu->hot()) {
            // With the same item, restOn() keeps the first deadline, so small movements within a
            // row don't put it off.
            if (!hasOpenSubmenu && item != 0) restOn(menu, item, delayOf(*menu, item));
            return;
        }
        // A pointer that moves sideways over other items may be on its way into the submenu; one pixel doesn't tell.
        const Point from = wayFrom_[AreOnePlace(where, wayFrom_[1], kShortWay) ? 0 : 1];
        // Sideways counts double: 10 across and 15 down is on its way into the submenu, as 20 >
        // 15, but 10 across and 25 down is not.
        const bool aiming = hasOpenSubmenu && 2 * std::abs(where.h - from.h) > std::abs(where.v - from.v);
        if (aiming) {
            // It counts from the last step of a slow hand; one that stays is never quite still.
            if (resting_ && !AreOnePlace(where, resting_->place, kTrembling)) resting_.reset();
            return restOn(menu, item, kAimingDelay, where);
        }
        if (hasOpenSubmenu) closeBehind(menu);
        menu->setHot(item);
        restOn(menu, item, delayOf(*menu, item));
    }

    static double delayOf(const OpenMenu& menu, int item) {
        const MenuItem* found = menu.menu()->item(item);
        return found && SubmenuOf(*found) ? kSubmenuDelay : kHelpDelay;
    }

    // Sets what rest() will do once the time is up. Repeated calls for the same item change
    // nothing, or a moving pointer would never reach the deadline.
    void restOn(OpenMenu* menu, int item, double delay, Point place = {}) {
        if (resting_ && resting_->menu == menu && resting_->item == item) return;
        resting_ = Resting{menu, item, GetCurrentEventTime() + delay, place};
    }

    void rest() {
        if (OpenMenu* menu = menuAt(last_); menu && !typedAt_) menu->scrollAtEdge(last_);
        if (!resting_ || GetCurrentEventTime() < resting_->until) return;
        // A copy, since the original is cleared here and once more by closeBehind().
        const Resting at = *resting_;
        resting_.reset();
        // The menu may have scrolled another item under the pointer, or have been closed.
        // Comparing it with the open ones comes first, so that a closed one is never asked for its
        // item.
        if (menuAt(last_) != at.menu || at.menu->itemAt(last_) != at.item) return;
        // Back on the item whose submenu is open: closing and opening it again would only flicker.
        if (at.item == at.menu->hot() && at.menu != levels_.back().get()) return;
        closeBehind(at.menu);
        at.menu->setHot(at.item);
        const MenuItem* item = at.menu->menu()->item(at.item);
        // The submenu is tried first, whatever the item; help is only for items that open none.
        const bool explains = !openSubmenu() && item;
        if (std::exchange(explained_, item) == item) return;
        if (explains)
            ShowHelpTag(item->help, at.menu->rowOf(at.item), true);
        else
            HMHideTag();
    }

    void stopExplaining() {
        if (std::exchange(explained_, nullptr)) HMHideTag();
    }

    // The menu must be one of the open ones, as the loop stops at nothing else. The waiting item
    // goes too, since it may belong to a menu just closed.
    void closeBehind(OpenMenu* menu) {
        while (levels_.back().get() != menu)
            levels_.pop_back();
        resting_.reset();
    }

    bool openSubmenu() {
        OpenMenu& parent = *levels_.back();
        const MenuItem* item = parent.hotItem();
        MenuRef submenu = item ? SubmenuOf(*item) : nullptr;
        // No more than nine menus at once, which also ends a chain of menus that contain
        // themselves.
        if (!submenu || levels_.size() > 8) return false;
        const Rect row = parent.rowOf(parent.hot());
        announce(submenu);
        levels_.push_back(std::make_unique<OpenMenu>(submenu, false, 0, [&](int width, const std::vector<int>&) {
            // To the right if there is room, else to the left, overlapping the parent by 3 pixels
            // either way. Beside a row from 800 to 1000, a submenu 150 wide begins at 997 or at
            // 803 - 150 = 653.
            const bool fits = row.right + width < ScreenBounds().right;
            return Point{static_cast<int16_t>(row.top - kMenuPadding),
                         static_cast<int16_t>(fits ? row.right - 3 : row.left + 3 - width)};
        }));
        return true;
    }

    void choose() {
        OpenMenu& menu = *levels_.back();
        const MenuItem* item = menu.hotItem();
        // An item with a submenu opens it instead of being chosen, and the session goes on.
        if (!item || openSubmenu()) return;
        // An item whose submenu couldn't be opened is no choice either.
        if (item->submenu != 0) return;
        // Menu 129 and item 3 give 129 * 65536 + 3 = 8454147. Shifted without a sign, so that
        // negative IDs keep their bits.
        result_ =
            static_cast<int32_t>(static_cast<uint32_t>(menu.menu()->id) << 16 | static_cast<uint32_t>(menu.hot()));
        finish();
    }

    void finish() { finished_ = true; }

    void stepTitle(int direction) {
        if (!fromBar_) return;
        const std::vector<MenuRef> menus = MenusOfBar();
        const auto at = std::ranges::find(menus, levels_[0]->menu());
        // The size is added so that a step to the left of the first doesn't go below zero: of four
        // menus, (0 + 4 - 1) % 4 = 3 and (3 + 4 + 1) % 4 = 0.
        const size_t index = (at - menus.begin() + menus.size() + direction) % menus.size();
        openTitle(menus[index]);
        selectFirst();
    }

    // A submenu that the pointer has opened, but not entered.
    bool waitsForKeys(const OpenMenu& menu) const { return levels_.size() > 1 && menu.hot() == 0; }

    void key(uint8_t character) {
        OpenMenu& menu = *levels_.back();
        switch (character) {
        case kEscapeCharacter:
            // Escape closes one level at a time, and the session only with the first menu.
            if (levels_.size() == 1) return finish();
            return closeBehind(levels_[levels_.size() - 2].get());
        case kEnterCharacter:
        case kReturnCharacter:
        case ' ':
            // In the middle of a search a space belongs to the name being typed; otherwise it
            // chooses like Return.
            if (character == ' ' && menu.isSearching()) return menu.findLetter(' ');
            if (waitsForKeys(menu)) return selectFirst();
            if (menu.hot() == 0) return finish();
            choose();
            // If choose() opened a submenu instead, its first item is highlighted. `menu` is still
            // valid, as the stack holds pointers and growing doesn't move the menus.
            if (!finished_ && levels_.back().get() != &menu) selectFirst();
            return;
        case kDownCharacter:
            return menu.step(1);
        case kUpCharacter:
            return menu.step(-1);
        case kHomeCharacter:
            // Forgets the highlight, so that the step begins outside the list and finds the first
            // item that can be chosen.
            menu.setHot(0);
            return menu.step(1);
        case kEndCharacter:
            menu.setHot(0);
            return menu.step(-1);
        case kRightCharacter:
            // Tries the hot item's submenu, then enters one that the pointer has opened, and only
            // then goes on to the next title. A pop-up has no titles and stays as it is.
            if (openSubmenu()) return selectFirst();
            if (waitsForKeys(menu)) {
                selectFirst();
                if (menu.hot() != 0) return;
            }
            return stepTitle(1);
        case kLeftCharacter:
            if (levels_.size() > 1) return closeBehind(levels_[levels_.size() - 2].get());
            return stepTitle(-1);
        default:
            // Control characters that have no case above are ignored.
            if (character > ' ') menu.findLetter(UnicodeFromMacRoman(character));
        }
    }

    struct Resting {
        OpenMenu* menu;
        int item;
        double until;
        Point place; // where it came to rest, while it may be on its way into a submenu
    };

    bool fromBar_;
    std::vector<std::unique_ptr<OpenMenu>> levels_;
    std::optional<Resting> resting_;
    // Only compared, never followed.
    const MenuItem* explained_ = nullptr; // the last one whose help was shown
    Point start_, last_;
    std::optional<Point> typedAt_; // where the pointer was at the last key, until it leaves
    std::array<Point, 2> wayFrom_; // places that it has passed, each more than a short way from the next
    bool released_ = false;
    bool finished_ = false;
    int32_t result_ = 0;
};

int32_t runBar(MenuRef menu, Point start, bool byKeyboard) {
    int32_t choice = 0;
    {
        MenuSession session(true);
        session.openTitle(menu);
        if (byKeyboard) session.beginWithKeys();
        choice = session.run(start);
    }
    // After a choice the title stays highlighted until the program calls HiliteMenu(0), as is
    // usual on the Mac. The block above has closed the menus by now.
    if (choice == 0) HiliteMenu(0);
    return choice;
}

} // namespace

void DrawMenuBar() {
    const int width = RectWidthOf(ScreenBounds());
    // The port is made at the first drawing. From then on the window layer can ask for the bar
    // again through the function given here.
    if (!bar.port) {
        bar.port = NewPort(width, Look::kMenuBarHeight);
        SetMenuBarPort(bar.port, [](int) { DrawMenuBar(); });
    }
    if (RectWidthOf(bar.port->portRect) != width) ResizePort(bar.port, width, Look::kMenuBarHeight);
    const PortGuard port(bar.port);
    Look::menuBarGround(bar.port->portRect);
    bool first = true;
    for (const auto& [menu, place] : MenuTitlePlaces()) {
        // The test against 0 keeps a menu whose ID is 0 from looking highlighted when none is.
        Look::menuBarTitle(place, menu->title.utf8, first, menu->id == bar.highlighted && bar.highlighted != 0,
                           menu->enabled);
        first = false;
    }
}

void HiliteMenu(MenuID id) {
    if (id == bar.highlighted) return;
    bar.highlighted = id;
    DrawMenuBar();
}

int32_t MenuSelect(Point start) {
    for (const auto& [menu, place] : MenuTitlePlaces()) {
        if (PtInRect(start, &place)) return runBar(menu, start, false);
    }
    return 0;
}

int32_t MenuSelectByKeyboard(char initial) {
    const std::vector<MenuRef> menus = MenusOfBar();
    const auto begins = [initial](MenuRef menu) {
        const std::string& title = menu->title.utf8;
        // Without an initial the first menu of the bar fits. The initial has to be lower case, as
        // only the title's letter is converted, and one byte is compared, which suits ASCII
        // letters.
        return !initial || (!title.empty() && std::tolower(static_cast<unsigned char>(title[0])) == initial);
    };
    const auto found = std::ranges::find_if(menus, begins);
    // No pointer place is needed to start: beginWithKeys() notes the real one, and the pointer
    // counts again only once it leaves that.
    return found == menus.end() ? 0 : runBar(*found, {}, true);
}

int32_t PopUpMenuSelect(MenuRef menu, int16_t top, int16_t left, int16_t item, int leastWidth) {
    if (!menu || menu->items.empty()) return 0;
    // Asked before all else: of a press that is over already, only the first to ask is told where it began.
    Point start;
    GetGlobalMouse(&start);
    MenuSession session(false);
    session.openAt(menu, {top, left}, start, item, leastWidth);
    return session.run(start);
}
