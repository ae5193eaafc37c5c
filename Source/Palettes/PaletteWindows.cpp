/*
 * Keeps the palettes with their windows, and routes clicks, wheel turns, keys and pointer moves to
 * the controls in them. Window events arrive at a small object made with each window, which hands
 * them to the free functions below along with its palette. Two pointers shared by the whole file
 * hold the control with the focus and the one under the pointer; neither owns its control. A
 * palette may have states with a size and controls of their own, and its window is sized from the
 * current one. A palette has to be registered with SetAt before it is given a window, since the
 * window's object is stored under the palette's number.
 */
#include "Source/Palettes/PaletteWindows.h"

#include "Platform/Events/Keys.h"
#include "Platform/Events/LateInput.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/WindowControls.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Controls/Browser.h"
#include "Source/Palettes/Controls/Buttons.h"
#include "Source/Palettes/Controls/Pictures.h"
#include "Source/Palettes/Controls/Sliders.h"
#include "Source/Palettes/Lists/DropDownList.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/Welcome/Help.h"

#include <ranges>

namespace {

// Null while no control takes the keys. It is cleared before a control commits its text, so code
// run by the commit already finds no focus.
palette_obj* obj_with_focus = nullptr;
// A control that is destroyed while it stands here has to be taken out with forget_obj_with_over,
// because the next change under the pointer refreshes the old control once more.
palette_obj* obj_with_over = nullptr;

// While a dialog is up, the toolbox takes no clicks but on its drawing areas.
bool IsBlocked(const palette* p, const palette_obj* control) {
    return in_moveable_modal && p->number == PaletteNumber::Tools && control->type != ControlType::DrawingArea;
}

// Goes through the list from its end, so where two controls overlap the later one wins. The result
// is whatever FindObject names, not necessarily the listed control itself.
palette_obj* ControlAt(const palette* p, Point where) {
    const std::vector<palette_obj*> controls = p->shown_controls();
    for (palette_obj* control : std::views::reverse(controls))
        if (palette_obj* found = control->FindObject(where)) return found;
    return nullptr;
}

class compiled_interface_object : public menu_window_object {
public:
    explicit compiled_interface_object(palette* itsPalette)
        : menu_window_object(kCompiledInterfaceObject), p(itsPalette) {}

    // The bounding box of the visible region is drawn in one go, so when that region has several
    // parts, what lies between them is drawn as well.
    void update_event(const EventRecord&) override {
        Region dirty;
        GetPortVisibleRegion(GetWindowPort(window), &dirty);
        draw_palette(p, &dirty.bounds(), 0);
    }
    void mouse_down_event(const EventRecord& event) override {
        UpdateToolTip(event);
        palette_to_front(window);
        palette_mouse_down(p, event);
    }
    // The order of the tests matters: the control is null over bare ground, so that case has to be
    // settled before the control is asked whether it is blocked or which cursor it wants.
    void track_cursor(const EventRecord& event) override {
        UpdateToolTip(event);
        palette_obj* control = ControlAt(p, event.where);
        const int cursor = !control                ? kArrowCursor
                           : IsBlocked(p, control) ? int{kNotNowCursor}
                                                   : control->GetCursor(event);
        Tessary::Umbrane::CCursor::set_cursor(cursor);
    }
    void go_away() override {
        ShowHidePaletteWindow(p, false);
        columns_close_up();
        was_shown = false;
    }
    // Unlike go_away and window_menu, this leaves was_shown and the columns as they are.
    void show_hide(bool show) override { ShowHidePaletteWindow(p, show, false); }
    // A toggle. When palettes are hidden as a whole, that mode is ended first, and then this one
    // is shown and raised.
    void window_menu() override {
        if (IsWindowVisible(window)) return go_away();
        if (palettes_hidden) end_palettes_hidden();
        ShowHidePaletteWindow(p, true);
        was_shown = true;
        palette_to_front(window);
    }
    void zoom(bool) override { temp_switch_palette_states(p); }
    void drag(const EventRecord& event) override {
        palette_to_front(window);
        // Taken before the drag, because which palettes are snapped together is judged by where
        // they lie now.
        const std::vector<palette*> group = compute_palettes_already_snapped_to(p);
        const Rect before = palette_bounds(p);
        window_object::drag(event);
        fall_into_place(p);
        place_brush_shelf();
        // The user has chosen a new place, so score_card_auto_resize must not later shift the
        // window back by its old upward_shift.
        p->flags &= ~PaletteFlag::MovedUp;
        // Read after fall_into_place, which may have moved the window again, so that the others
        // follow the final place and not the one where the button was released.
        const Rect after = palette_bounds(p);
        if (!(event.modifiers & shiftKey)) return;
        // With shift held, the snapped palettes follow by the same distance. If this one went from
        // left 100 to 140, one at 300 goes to 340. The first of the group is this palette itself,
        // which has moved already.
        for (const palette* other : group | std::views::drop(1)) {
            Rect moved = offset_rect(palette_bounds(other), after.left - before.left, after.top - before.top);
            Monitors::instance().ensureVisible(moved, false); // or nothing would bring it back
            MoveWindow(other->window, moved.left, moved.top, false);
        }
    }

private:
    void UpdateToolTip(const EventRecord& event) {
        // Being static, one timer serves the windows of all palettes together.
        static ToolTipTimer timer(4);
        if (timer.IsDue(event)) set_global_tool_tip(show_tool_tip(p, event.where));
    }

    palette* p;
};

// Members are destroyed in reverse order, so the object, which holds a plain pointer to the
// palette, goes before the palette does.
struct Entry {
    std::unique_ptr<palette> p;
    std::unique_ptr<compiled_interface_object> object; // of the window that was made for it
};

// Emptied when the program quits; what is left after a failed start stays.
std::map<int16_t, Entry>& Entries() {
    // The map is allocated and not deleted, so no palette is destroyed along with the static
    // objects at exit.
    static auto& entries = *new std::map<int16_t, Entry>;
    return entries;
}

// A zoomed size swaps one dimension, and height comes first. With 200 by 300 and an alternate
// height of 120 the window becomes 200 by 120. With no alternate height but an alternate width of
// 90 it becomes 90 by 300.
void SizeToState(palette* p) {
    // The cast gives both branches a common base type, so this refers to the palette's or the
    // state's own size and no copy is made.
    const palette_size& size = p->state ? static_cast<palette_size&>(*p->state) : *p;
    const bool taller = size.zoomed && size.alternate_height > 0 && size.alternate_height != size.height;
    const bool wider = size.zoomed && !taller && size.alternate_width > 0;
    SizeWindow(p->window, wider ? size.alternate_width : size.width, taller ? size.alternate_height : size.height,
               true);
    Rect all;
    InvalWindowRect(p->window, GetWindowPortBounds(p->window, &all));
}

void ShowStateControls(const palette* p, bool show) {
    if (!p->state) return;
    // Typing in one of these controls is committed while the control is still shown. A focus that
    // belongs to another state, or to none, is left alone.
    if (!show && obj_with_focus && obj_with_focus->state == p->state) deactivate_obj_with_focus();
    for (palette_obj* control : p->state->controls.Items())
        control->ShowHide(show);
}

} // namespace

// --- The palettes

palette* CPaletteMgr::GetAt(int16_t number) {
    // Looks the number up with find, since operator[] would add an empty entry for a number that
    // isn't there.
    const auto found = Entries().find(number);
    return found == Entries().end() ? nullptr : found->second.p.get();
}

// Takes over the palette, which must not be null, and disposes of one that had the number before.
// The pointer returned is borrowed.
palette* CPaletteMgr::SetAt(int16_t number, std::unique_ptr<palette> p) {
    DisposePalette(GetAt(number));
    p->number = number;
    return (Entries()[number].p = std::move(p)).get();
}

// Numbers may have gaps: with palettes 1, 3 and 6 this gives 7, so a loop up to it must expect
// null from GetAt.
int16_t CPaletteMgr::GetCount() { return Entries().empty() ? 0 : static_cast<int16_t>(Entries().rbegin()->first + 1); }

// The list is a copy, so a caller may dispose of palettes while going through it.
std::vector<palette*> all_palettes() {
    std::vector<palette*> all;
    for (const auto& [number, entry] : Entries())
        all.push_back(entry.p.get());
    return all;
}

// A null window would match a palette that has none, so callers that may hold null test for it
// first.
palette* find_palette(WindowRef window) {
    for (palette* p : all_palettes())
        if (p->window == window) return p;
    return nullptr;
}

// Takes a palette apart in a fixed order: what depends on its visibility is told while it is still
// whole, then its cards leave the index, then it is destroyed, and its window goes last. Null is
// ignored.
void DisposePalette(palette* p) {
    if (!p) return;
    if (is_palette_visible(p)) OnPaletteVisibilityChange(p, false);
    // The cards are owned by the palette and die with it, so the index of cards must drop its
    // pointers to them before that.
    for (const score_card_object* card : score_cards(p))
        CScoreCardMgr::SetAt(card->card_number, nullptr);
    // Fetched now, as the object goes with the entry. It is the object's window and not p->window,
    // which set_palette_window_and_translate can point at a different one.
    const WindowRef window = FindPaletteWindowObj(p) ? FindPaletteWindowObj(p)->window : nullptr;
    // extract takes the entry out of the map before anything in it is destroyed, so code that runs
    // during the destruction no longer finds this palette by number or window.
    Entries().extract(p->number); // its controls go before their window
    if (window) DisposeWindow(window);
}

void dispose_all_palettes() {
    dispose_global_tool_tip();
    std::ranges::for_each(all_palettes(), DisposePalette);
}

// On failure the palette stays registered without a window, and the caller has to dispose of it.
bool create_floating_palette(palette* p, const Rect& bounds) {
    const bool bar = is_in_property_bar(p);
    const WindowAttributes attributes =
        kWindowNoTitleBarAttribute | (bar ? kWindowNoShadowAttribute : kWindowCloseBoxAttribute);
    if (CreateNewWindow(kFloatingWindowClass, attributes, &bounds, &p->window) != noErr) return false;
    p->width = static_cast<int16_t>(RectWidthOf(bounds)), p->height = static_cast<int16_t>(RectHeightOf(bounds));
    // The entry must exist already: a number without one would get an entry whose palette is null,
    // and all_palettes would hand that out.
    auto& object = Entries()[p->number].object = std::make_unique<compiled_interface_object>(p);
    object->Init(p->window);
    return true;
}

// Null for a null palette, and for one that was registered but has been given no window here.
menu_window_object* FindPaletteWindowObj(const palette* p) {
    const auto found = p ? Entries().find(p->number) : Entries().end();
    return found == Entries().end() ? nullptr : found->second.object.get();
}

bool is_palette_visible(const palette* p) { return p && p->window && IsWindowVisible(p->window); }

int palette_visibility(int16_t number) {
    const palette* p = CPaletteMgr::GetAt(number);
    return p ? is_palette_visible(p) : 2;
}

void toggle_palette(palette* p) {
    if (menu_window_object* object = FindPaletteWindowObj(p)) object->window_menu();
    adjust_docking_windows();
}

// Three steps belong together: the window itself, then the browser pages that go with it, then the
// window's place in the program's own order.
static void bring_to_front(WindowRef window) {
    BringToFront(window);
    browser_object::RaisePages(window);
    MoveForward(find_object(window));
}

// But for a rim that shows nothing.
static bool would_hide_small(const palette* p, const palette* other) {
    constexpr int kRim = 16, kSmall = 4; // a larger one would hide too much in its turn
    if (!is_palette_visible(other)) return false;
    const Rect bounds = palette_bounds(p), small = palette_bounds(other), inner = inset_rect(small, kRim, kRim);
    const auto area = [](const Rect& rect) { return RectWidthOf(rect) * RectHeightOf(rect); };
    return common_part(inner, bounds) == inner && area(small) * kSmall <= area(bounds);
}

void keep_small_in_front(const palette* p) {
    // A copy, since raising a window inside the loop may reorder the list.
    const std::vector<window_object*> front_to_back = windows;
    // From back to front, so that the frontmost of the small ones is raised last and they keep
    // their order among themselves.
    for (const window_object* object : front_to_back | std::views::reverse)
        if (const palette* other = find_palette(object->window); other && would_hide_small(p, other))
            bring_to_front(other->window);
}

void palette_to_front(WindowRef window) {
    const palette* p = find_palette(window);
    if (is_docked(p) || is_in_property_bar(p)) return; // the others lie over it
    bring_to_front(window);
    // Raising this palette may have covered smaller ones, which come forward again. A window that
    // belongs to no palette is raised without this step.
    if (p) keep_small_in_front(p);
}

Rect palette_bounds(const palette* p) {
    Rect bounds;
    GetWindowBounds(p->window, kWindowContentRgn, &bounds);
    return bounds;
}

// Sets the palette's own size. While a state is current the window is sized from that state, and
// the new size shows once the palette is back without one.
void size_palette(palette* p, int width, int height) {
    p->width = static_cast<int16_t>(width), p->height = static_cast<int16_t>(height);
    SizeToState(p);
}

// --- The pointer

// What the second button does, whatever keys are held with it.
static void AskForMenu(palette* p, EventRecord press) {
    press.modifiers &= ~(cmdKey | shiftKey | optionKey);
    // Before the search, because committing typed text may change which controls there are.
    deactivate_obj_with_focus();
    palette_obj* control = ControlAt(p, press.where);
    if (!control || !control->HasContextMenu()) return;
    // A control on a card doesn't get the press itself: its card does, and decides what to do with
    // it.
    palette_obj& asked = control->card ? *control->card : *control; // a card may keep it to itself
    if (asked.hit(press)) commit_edit_window_scale();
}

// The grow box comes first, then the second button, then the controls from front to back. What
// none of them takes ends the typing, and in a palette of cards it drags the column.
void palette_mouse_down(palette* p, const EventRecord& event) {
    Rect port;
    ClipRect(GetWindowPortBounds(p->window, &port));
    const Rect growBox = make_rect(port.bottom - kGrowBoxHeight, port.right - kCardStrip, port.bottom, port.right);
    const bool grows = (p->flags & PaletteFlag::GrowBox) && PtInRect(event.where, &growBox);
    if (grows && !IsOtherButtonPress()) return palette_grow_box_hit(p, event);
    CQuickGuide::instance().SetActive(find_score_card(p->window, event.where), p->number);
    if (IsOtherButtonPress()) return AskForMenu(p, event);
    const bool cards = p->flags & PaletteFlag::ScoreCards;
    const std::vector<palette_obj*> controls = p->shown_controls();
    for (palette_obj* control : std::views::reverse(controls)) {
        if (!control->takes_click(event.where)) continue;
        // Leaving the loop, instead of going on, keeps controls further back from getting the
        // click. On cards, option with a control that has no use for it therefore drags the
        // column, even over a button.
        if (IsBlocked(p, control) || (cards && (event.modifiers & optionKey) && !control->HandlesOptionKey(event)))
            break;
        // A control may decline by returning false, and then the next one under the same place is
        // tried.
        if (control->hit(event)) return commit_edit_window_scale();
    }
    deactivate_obj_with_focus();
    if (cards) score_card_hand(p, event);
}

static bool Lightens(const palette_obj& control, Point where) {
    using namespace ControlType;
    constexpr int16_t kKinds[] = {Icon,     AlternateIcon, TwoStateButton, Popup,       PushButton, MiniButton,
                                  CheckBox, RadioButton,   PictureButton,  PictureMenu, EditText};
    // A card covers a large area, so it counts only while the pointer is on its menu button.
    if (control.type == ScoreCard) {
        const Rect button = static_cast<const score_card_object&>(control).menu_button();
        return PtInRect(where, &button);
    }
    // Of drawing areas only the faces of selectors do, which are no higher than an icon.
    const bool face = control.type == DrawingArea && RectHeightOf(control.hit_rect) <= Look::kPictureRowHeight;
    return control.IsEnabled() && (face || std::ranges::count(kKinds, control.type));
}

void palettes_follow_pointer(WindowRef window, Point global) {
    const palette* p = window ? find_palette(window) : nullptr;
    palette_obj* now = nullptr;
    if (p) {
        // GlobalToLocal converts for the current port, so the palette's port has to be set before
        // the call.
        const PortGuard port(GetWindowPort(window));
        GlobalToLocal(&global);
        now = ControlAt(p, global);
        if (now && (!Lightens(*now, global) || IsBlocked(p, now))) now = nullptr;
    }
    if (now == obj_with_over) return;
    // The pointer is exchanged before either control is refreshed, so the old one already finds
    // that it is no longer under the pointer, and the new one that it is.
    for (const palette_obj* control : {std::exchange(obj_with_over, now), now})
        if (control)
            control->Refresh(control->type == ControlType::ScoreCard ? control->hit_rect : control->draw_rect, false);
}

const palette_obj* get_obj_with_over() { return obj_with_over; }

void forget_obj_with_over(const palette_obj* control) {
    if (obj_with_over == control) obj_with_over = nullptr;
}

// Asks in turn the open selector, a card's own scroll bar on the same height, and last the
// palette's main bar. Over a palette it returns true even if nothing could scroll.
bool palette_wheel(Point global, int lines) {
    WindowRef window = nullptr;
    FindWindow(global, &window);
    if (const selector_window_object* holder = GetSelectorWindowObject(); holder && window == holder->window) {
        if (holder->selector) holder->selector->wheel_event(lines);
        return true;
    }
    const palette* p = window ? find_palette(window) : nullptr;
    if (!p || is_brush_lab_window(window)) return false; // it has borrowed a palette, and the wheel is its pad's
    dispose_global_tool_tip();
    const PortGuard port(GetWindowPort(window));
    GlobalToLocal(&global);
    for (palette_obj* control : p->all_controls()) {
        // Just the height is compared, so the pointer may be anywhere to the side of the bar. For
        // a bar from 40 to 120, 40 counts and 120 doesn't.
        const bool beside = global.v >= control->hit_rect.top && global.v < control->hit_rect.bottom;
        if (control->type == ControlType::ScrollBar && control->card && control->in_sight() && beside &&
            static_cast<scroll_bar_object*>(control)->wheel(lines))
            return true;
    }
    // The column of cards moves three times as far: 2 lines on the wheel become 6 here.
    if (scroll_bar_object* bar = score_card_get_main_scroll_bar(p)) bar->wheel(3 * lines);
    return true;
}

// --- States

void change_palette_state(palette* p, int16_t id, bool toFront) {
    palette_state* next = p ? p->find_state(id) : nullptr;
    if (!p || (id && !next)) return;
    if (toFront) palette_to_front(p->window);
    // Has to come before p->state is replaced, because the helper works on the current state. When
    // the state stays the same its controls aren't hidden in between, which avoids a needless
    // commit of typed text.
    if (next != p->state) ShowStateControls(p, false);
    p->state_id = id;
    p->state = next;
    SizeToState(p);
    ShowStateControls(p, true);
}

void temp_switch_palette_states(palette* p) {
    if (!p) return;
    palette_size& size = p->state ? static_cast<palette_size&>(*p->state) : *p;
    // Where there is no second size to switch to, a palette in a state goes back to its own size.
    if (size.alternate_height < 1 && size.alternate_width < 1) return change_palette_state(p, 0, true);
    // A state's second size is used just with the AlternateSize flag, while the palette's own
    // needs no flag.
    if (p->state && !(p->flags & PaletteFlag::AlternateSize)) return;
    size.zoomed = !size.zoomed;
    SizeToState(p);
    palette_to_front(p->window);
}

void show_tool_controls(int16_t state, int16_t choice, size_t group) {
    palette* bar = CPaletteMgr::GetAt(PaletteNumber::Controls);
    change_palette_state(bar, state, false);
    // The groups form a linked list, hence the walk with std::next. A group past the last, or a
    // choice of -1, leaves the buttons as they are.
    if (bar && bar->state && choice >= 0 && group < bar->state->groups.size())
        update_rb_group(&*std::next(bar->state->groups.begin(), static_cast<ptrdiff_t>(group)), choice, false);
}

void update_hilite(palette_state* state, int16_t group, int16_t split, bool on, bool redraw) {
    // Group -1 stands for none. Without this test it would match controls whose own group is -1.
    if (!state || group == -1) return;
    for (palette_obj* control : state->controls.Items()) {
        if (control->hilite_group != group) continue;
        control->flags = on ? control->flags | ControlFlag::Hilited : control->flags & ~ControlFlag::Hilited;
        if (auto* flat = dynamic_cast<rect_flat_color_object*>(control)) flat->split = on ? split : int16_t{-1};
        if (redraw) control->Update(true);
    }
}

// --- The focus

palette_obj* get_obj_with_focus() { return obj_with_focus; }
void set_obj_with_focus(palette_obj* control) { obj_with_focus = control; }

// The focus goes first: the function may open a dialog, or come here again.
void deactivate_obj_with_focus() {
    // A control that isn't a focus_control just loses the focus, as it has nothing to commit. A
    // second call from inside Commit finds null and returns at once.
    auto* control = dynamic_cast<focus_control*>(std::exchange(obj_with_focus, nullptr));
    if (!control) return;
    control->Commit();
    // The click that ends the typing may begin a stroke, whose undo doesn't take back what was typed.
    if (canvas* doc = canvas::main_buffer) doc->dirty.CommandEnds(newest_undo_stamp(doc));
}

// A field can have the focus without its text box being active, and that doesn't count as typing.
bool is_typing_in_palette() {
    const auto* field = dynamic_cast<focus_control*>(obj_with_focus);
    return field && field->box.IsActive();
}

// Tab goes on to the next field of the same card or bar, and after the last to the first.
static void go_to_next_field(bool backwards) {
    // Needs a focus, and a control that is among its own siblings. The window and the list are
    // fetched now, because the control may be gone after the commit.
    const palette_obj* from = obj_with_focus;
    const WindowRef window = from->window();
    std::vector<palette_obj*> others = from->siblings();
    if (backwards) std::ranges::reverse(others);
    // Puts the fields after this one first and this one last, to be dropped. From B among A, B, C
    // this gives C, A, B and then C, A; backwards it gives A, C.
    std::ranges::rotate(others, std::ranges::find(others, from) + 1);
    others.pop_back();
    deactivate_obj_with_focus();
    for (palette_obj* next : others) {
        // What was typed may have taken controls away, or opened a dialog.
        const palette* p = find_palette(window);
        // The pointer is compared with the controls that exist now before it is used, so a control
        // that has gone is never touched.
        if (obj_with_focus || !p || std::ranges::count(p->all_controls(), next) == 0) return;
        if (auto* field = dynamic_cast<focus_control*>(next); field && next->in_sight() && field->Open()) return;
    }
}

// The low byte of the message is the character and the next one the key: 0x0863 gives 0x63, a 'c',
// and key 0x08. Return and Enter commit, Tab and Escape leave a field in their own ways, and other
// keys are offered to the control first.
bool key_to_obj_with_focus(const EventRecord& event) {
    const uint32_t character = event.message & charCodeMask;
    if (character == kEnterCharacter || character == kReturnCharacter) {
        deactivate_obj_with_focus();
        return true; // it is no line break, and doesn't ask for the layer's settings
    }
    auto* field = dynamic_cast<focus_control*>(obj_with_focus);
    const bool typing = field && field->box.IsActive(),
               leaves = character == kTabCharacter || character == kEscapeCharacter;
    const bool turns_page = typing && TurnsPages(static_cast<int>((event.message & keyCodeMask) >> 8));
    // While typing, command with a, c, v or x belongs to the text. Other command keys pass the
    // field by, so that the menus can have them.
    const bool shortcut =
        (event.modifiers & cmdKey) &&
        !(typing && std::string_view("acvx").find(static_cast<char>(character)) != std::string_view::npos);
    if (obj_with_focus && !leaves && !turns_page && !shortcut && obj_with_focus->keydown(event)) return true;
    if (typing && character == kTabCharacter) return go_to_next_field(event.modifiers & shiftKey), true;
    // The focus is cleared before Cancel, so that nothing the cancelling sets off can commit the
    // text.
    if (typing && character == kEscapeCharacter) return set_obj_with_focus(nullptr), field->Cancel(), true;
    // A key that isn't for the control ends the typing first, so a shortcut such as command-S acts
    // on the value just typed.
    deactivate_obj_with_focus();
    return false;
}

void idle_obj_with_focus() {
    if (auto* field = dynamic_cast<focus_control*>(obj_with_focus)) field->box.Idle();
}
