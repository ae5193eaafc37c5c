/*
 * Draws the buttons of palettes, follows presses on them and runs the commands they name. A hit
 * follows the mouse, changes the state and then calls run; draw acts in the window pass alone.
 * Radio buttons and icons share an rb_group, and both clicks and pushed values reach it through
 * update_rb_group, which keeps its value and its members in step. Alternates form a second kind of
 * group, whose chosen icon stands in for the rest until popup_tool_change offers them. A button of
 * a custom palette may be dragged instead, which can destroy it.
 */
#include "Source/Palettes/Controls/Buttons.h"

#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "Platform/Controls/Appearance.h"
#include "Platform/Events/ClickMemory.h"
#include "Platform/Events/Keys.h"
#include "Platform/Windows/Help.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Fonts/InterfaceFonts.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Controls/ScoreCards.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Program/Commands/FunctionKeys.h"
#include "Source/Program/Commands/KeysInTexts.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Program/Preferences.h"
#include "Source/Shell/Commands/CustomPalettes.h"
#include "Source/Shell/EventLoop.h"

using Tessary::Umbrane::Commands::CCustomPalCommand;

namespace {

// True when it was released on the button.
bool Press(palette_obj& button, bool& pressed) {
    deactivate_obj_with_focus();
    // The caller's own flag follows the pointer, and the redraw at each change shows the button up
    // again once the pointer leaves it.
    return track_press(button.window(), button.hit_rect, [&](bool inside) {
        pressed = inside;
        button.Update(true);
    });
}

// The left and top edges stay where they are. With left at 10, a label 50 wide and 24 around it,
// right becomes 84; an empty name leaves the width alone.
void FitToLabel(palette_obj& button, int around) {
    Rect& r = button.hit_rect;
    if (!button.name.empty()) r.right = static_cast<int16_t>(r.left + label_width(button.name) + around);
    r.bottom = static_cast<int16_t>(r.top + Look::kPanelControlHeight);
    button.draw_rect = r;
}

constexpr int kBoxAndGap = 24;

// An id can lie in a plain group and in a group of alternates at once, so the flag decides which
// of them is meant. The first match wins, and null means that the button belongs to no such group.
rb_group* GroupOf(rb_groups& groups, int16_t id, bool alternates) {
    const auto found = std::ranges::find_if(
        groups, [&](const rb_group& g) { return g.holds(id) && bool(g.flags & rb_group::kAlternates) == alternates; });
    return found == groups.end() ? nullptr : &*found;
}

// The first to join hears the values that are pushed to the group.
void Join(rb_group* group, palette_obj& button, bool selected) {
    if (!group) return;
    button.flags |= ControlFlag::Bound;
    // This must come before the next line, which sets the pointer: a null there is what tells the
    // first member from later ones.
    if (!group->selected) button.AddRemoveUpdateTable(true);
    // The first member stands in until one that is marked as selected joins, and the last marked
    // one wins. So a group that was joined has a member through which the others can be found.
    if (!group->selected || selected) group->selected = &button;
}

// The group holds no list, so its members are sought among the siblings of the selected one;
// without that member or its owner the result is empty, and callers' loops do nothing. An id in
// the range is not enough: the kind is tested too, which lets callers cast whatever is not an icon
// to a radio button.
std::vector<palette_obj*> MembersOf(const rb_group* group) {
    std::vector<palette_obj*> members;
    if (!group || !group->selected || !group->selected->owner) return members;
    for (palette_obj* control : group->selected->siblings())
        if (group->holds(control->id) &&
            (dynamic_cast<rect_rb_icon_object*>(control) || control->type == ControlType::RadioButton))
            members.push_back(control);
    return members;
}

void Select(palette_obj& member, bool on) {
    if (auto* radio = dynamic_cast<radio_btn_object*>(&member)) return void(radio->selected = on);
    auto& icon = static_cast<rect_rb_icon_object&>(member);
    icon.selected = on;
    // The value of a group of alternates is the id of an icon, which shows() compares with its
    // own. Switching an icon off leaves it alone, so the place goes on showing the alternate that
    // was chosen last.
    if (on && icon.alternates) icon.alternates->value = icon.id, icon.alternates->selected = &icon;
}

void Choose(rb_group* group, palette_obj& member, int modifiers) {
    // The group changes before the command runs, so the command finds the new choice in force. If
    // the value is the same already, the update does nothing, but the command still runs.
    update_rb_group(group, member.GetShort(), true);
    member.run(group->command_name, modifiers);
}

} // namespace

// --- On and off

button_2_state_object::button_2_state_object(const packed_palette_obj& header, const packed_button_2_state_object& part)
    : packed_control(header, part), off_picture(control_picture(picture_ids[2])),
      on_picture(control_picture(picture_ids[3])) {
    AddRemoveUpdateTable(true);
}

bool button_2_state_object::draw(Handle, const Rect&, int16_t pass) {
    if (pass != DrawPass::Window) return false;
    const bool lit = value && on_picture == off_picture; // one picture for both needs the light
    const uint32_t ink = draw_icon_ground(
        hit_rect, {.active = !disabled, .pressed = pressed, .hover = get_obj_with_over() == this, .on = lit});
    draw_icon(value ? on_picture : off_picture, hit_rect, ink, !disabled);
    return true;
}

bool button_2_state_object::hit(const EventRecord& event) {
    if (disabled || !Press(*this, pressed)) return true;
    SetBool(!value, true);
    run(command_name, event.modifiers);
    return true;
}

void button_2_state_object::SetBool(bool on, bool redraw) {
    if (std::exchange(value, on) == on) return;
    // The two marks are kept as opposites, so both must change with the value.
    on_mark = on, off_mark = !on;
    Update(redraw);
}

check_box_object::check_box_object(const packed_palette_obj& header, const packed_check_box_object& part)
    : packed_control(header, part) {
    flags |= ControlFlag::Bound;
    AddRemoveUpdateTable(true);
}

// Starts from the other's packed data by way of the first constructor, so the copy enters the
// update table for itself. It then gets its own palette and state; a state_id of 0 goes with
// having no state.
check_box_object::check_box_object(const check_box_object& other, palette* p, palette_state* itsState)
    : check_box_object(other, other) {
    owner = p;
    state = itsState;
    state_id = state ? state->id : int16_t{0};
}

bool check_box_object::draw(Handle, const Rect&, int16_t pass) {
    if (pass != DrawPass::Window) return false;
    Look::checkBox(hit_rect, UTF8FromMacRoman(name),
                   {.active = !disabled, .pressed = pressed, .hover = get_obj_with_over() == this, .on = value},
                   Look::panelFont());
    return true;
}

bool check_box_object::hit(const EventRecord& event) {
    if (disabled || !Press(*this, pressed)) return false;
    SetBool(!value, true);
    run(command_name, event.modifiers);
    return true;
}

void check_box_object::IdealResize() { FitToLabel(*this, kBoxAndGap); }

void check_box_object::SetBool(bool on, bool redraw) {
    if (std::exchange(value, on) != on) Update(redraw);
}

// --- Push buttons

static constexpr int kTwoLines = 34; // high
// A height of exactly 34 is the mark of a button in the grid, here as in draw and ShowsWholeName.
// Such a button loses 4 on either side, so one that is 80 wide has room for 72; others lose 2.
static Rect LabelRoom(const push_btn_object& button) {
    return inset_rect(button.hit_rect, RectHeightOf(button.hit_rect) == kTwoLines ? 4 : 2, 0);
}

push_btn_object::push_btn_object(const packed_palette_obj& header, const packed_push_btn_object& part)
    : packed_control(header, part) {
    flags |= ControlFlag::Bound;
    register_for_menu_update(nullptr, 0, this, command_name);
    AddRemoveUpdateTable(true);
}

bool push_btn_object::draw(Handle, const Rect&, int16_t pass) {
    if (pass != DrawPass::Window) return false;
    const bool stands_in_grid = RectHeightOf(hit_rect) == kTwoLines;
    Look::bevelButton(stands_in_grid ? inset_rect(hit_rect, 1, 0) : hit_rect,
                      {.active = !disabled, .pressed = pressed, .hover = get_obj_with_over() == this, .on = on});
    const Rect room = LabelRoom(*this);
    if (stands_in_grid && label_width(name) > RectWidthOf(room))
        draw_two_lines(name, room, !disabled);
    else
        draw_value(name, room, !disabled, Look::Align::centre);
    return true;
}

void push_btn_object::show_on(bool now) {
    if (std::exchange(on, now) != now) Update(false);
}

bool push_btn_object::hit(const EventRecord& event) {
    // Dragging is tried before the test for disabled, so a disabled button can still be moved.
    // After a drag the button may be destroyed, so nothing of it may be used past this return.
    if ((command && in_moveable_modal) || drag_custom_button(*this, event)) return true;
    if (disabled && command) return can_run_by_hand(command_name), true; // which says why not
    if (!disabled && Press(*this, pressed)) run(command_name, event.modifiers);
    return true;
}

void push_btn_object::IdealResize() { FitToLabel(*this, 16); }

// The new height is more than room: it also switches draw and LabelRoom to the layout of the grid.
void push_btn_object::MakeRoomForLabel() {
    hit_rect.bottom = static_cast<int16_t>(hit_rect.top + kTwoLines);
    draw_rect = hit_rect;
}

bool push_btn_object::ShowsWholeName() const {
    const int width = RectWidthOf(LabelRoom(*this));
    if (RectHeightOf(hit_rect) != kTwoLines) return label_width(name) <= width;
    return Look::lines(UTF8FromMacRoman(name), Look::panelFont(), width).size() <= 2;
}

int16_t push_btn_object::GetCursor(const EventRecord& event) {
    return !command                     ? kArrowCursor
           : in_moveable_modal          ? kNotNowCursor
           : event.modifiers & shiftKey ? kHandCursor
                                        : kArrowCursor;
}

mini_btn_object::mini_btn_object(const packed_palette_obj& header, const packed_mini_btn_object& part)
    : packed_control(header, part), picture(control_picture(picture_id)) {
    if (bind_flag == -1) AddRemoveUpdateTable(true);
}

bool mini_btn_object::draw(Handle, const Rect&, int16_t pass) {
    if (pass != DrawPass::Window) return false;
    draw_icon(picture, hit_rect, draw_icon_ground(hit_rect, {.pressed = pressed, .hover = get_obj_with_over() == this}),
              !disabled);
    return true;
}

bool mini_btn_object::hit(const EventRecord& event) {
    if (disabled) return false;
    if (Press(*this, pressed)) run(command_name, event.modifiers);
    return true;
}

// The cursor during a drag and the drop itself both ask this, so the poof cursor shows just where
// letting go would destroy the button.
static score_card_object* custom_card_at(Point global) {
    WindowRef window = nullptr;
    FindWindow(global, &window);
    return window ? custom_card(find_palette(window)) : nullptr;
}

bool drag_custom_button(palette_obj& button, const EventRecord& event) {
    constexpr int16_t kSlop = 10, kPoofSize = 64;
    namespace CustomPalettes = Tessary::Umbrane::UI::Palettes::CustomPalettes;
    auto* command = dynamic_cast<CCustomPalCommand*>(button.command.get());
    score_card_object* card = button.card;
    if (!command || !card || !(event.modifiers & shiftKey)) return false;
    deactivate_obj_with_focus();
    Point where = event.where, delta;
    LocalToGlobal(&where);
    Rect outline = global_rect(button.window(), button.draw_rect);
    const DragResult result = DoDragDropRect(outline, where, kSlop, delta, [] {
        Point pointer;
        GetGlobalMouse(&pointer);
        SetThemeCursor(custom_card_at(pointer) ? kThemeOpenHandCursor : kThemePoofCursor);
    });
    // A press that never became a drag gives false, and the caller treats it as a click. A drag
    // that ended in any other way than a drop has used up the press, so it gives true and changes
    // nothing.
    if (result != kDropped) return result != kNotDragged;
    card->Refresh(card->draw_rect, false);
    SetPt(&where, where.h + delta.h, where.v + delta.v);
    score_card_object* target = custom_card_at(where);
    if (target != card) {
        // The card gives up ownership here, and the pointer holds the button until a target adopts
        // it. With no target the button dies at the end of this block, and its command with it,
        // which is why the return below comes before the command is used.
        std::unique_ptr<palette_obj> taken = card->controls.Remove(&button);
        if (target)
            target->adopt(std::move(taken));
        else
            ShowPoof(where, kPoofSize);
        // A card that has lost its last button is deleted, so it must not be touched from here on.
        if (card->controls.Items().empty()) CustomPalettes::DeleteCustomPalettes({&card, 1});
        if (!target) return true;
    }
    // Counts whole cells past the margin, and anything before the margin falls in cell 0. An
    // offset of the margin plus one and a half cells gives 1.
    const auto cell = [](int offset) {
        return static_cast<int16_t>(std::max(0, offset - score_card_object::kGridMargin) /
                                    score_card_object::kGridCell);
    };
    const Rect area = global_rect(target->window(), target->draw_rect);
    OffsetRect(&outline, delta.h, delta.v);
    // The column goes by the left edge of the dragged outline, and the added half cell rounds it
    // to the nearest column. The row goes by the pointer, measured from below the header.
    CustomPalettes::MoveButton(target, *command, cell(outline.left + score_card_object::kGridCell / 2 - area.left),
                               cell(where.v - area.top - score_card_object::kHeaderHeight));
    return true;
}

// --- Radio groups

void update_rb_group(rb_group* group, int16_t choice, bool redraw) {
    if (!group || group->value == choice) return;
    // Plain groups count their choices from the first id, while alternates use the id itself. With
    // a first id of 100, choice 3 means member 103; among alternates the choice would be 103.
    const int wanted = group->flags & rb_group::kAlternates ? choice : group->first_id + choice;
    palette_obj* before = group->selected;
    // When no member has the wanted id, all are switched off but the selected pointer stays, since
    // MembersOf needs it to find the siblings. The value takes the choice even then.
    for (palette_obj* member : MembersOf(group)) {
        Select(*member, member->id == wanted);
        if (member->id == wanted) group->selected = member;
    }
    group->value = choice;
    for (palette_obj* changed : {before, group->selected})
        if (changed) changed->Update(redraw);
}

void enable_disable_rb_group(bool enable, rb_group* group, bool redraw) {
    for (palette_obj* member : MembersOf(group)) {
        // The lowest bit of state_byte means disabled, and the xor below only flips it, so members
        // that are already as wanted must be skipped.
        if (member->IsEnabled() == enable) continue;
        if (auto* icon = dynamic_cast<rect_rb_icon_object*>(member))
            icon->state_byte ^= 1;
        else
            static_cast<radio_btn_object*>(member)->disabled = !enable;
        member->Update(redraw);
    }
}

radio_btn_object::radio_btn_object(const packed_palette_obj& header, const packed_radio_btn_object& part,
                                   rb_groups& groups)
    : packed_control(header, part), group(GroupOf(groups, id, false)) {
    Join(group, *this, selected);
}

bool radio_btn_object::draw(Handle, const Rect&, int16_t pass) {
    if (pass != DrawPass::Window) return false;
    Look::radioButton(hit_rect, UTF8FromMacRoman(name),
                      {.active = !disabled, .pressed = pressed, .hover = get_obj_with_over() == this, .on = selected},
                      Look::panelFont());
    return true;
}

bool radio_btn_object::hit(const EventRecord& event) {
    if (disabled || !Press(*this, pressed)) return false;
    // A click on the button that is already chosen runs nothing, unlike one on an icon.
    if (group && group->value != choice) Choose(group, *this, event.modifiers);
    return true;
}

void radio_btn_object::IdealResize() { FitToLabel(*this, kBoxAndGap + 6); }
void radio_btn_object::SetShort(int16_t value, bool redraw) { update_rb_group(group, value, redraw); }

void radio_btn_object::Enable(bool enable, bool redraw) {
    // Within a group all the buttons are enabled or disabled together; only one without a group
    // changes alone.
    group ? enable_disable_rb_group(enable, group, redraw) : packed_control::Enable(enable, redraw);
}

void enable_choice(bool enable, int16_t category, int16_t choice) {
    // Only the first member to join a group enters the update table, so the icon found here leads
    // to its group and from there to the one with the wanted choice. A control that is no such
    // icon gives a null group, which has no members.
    for (palette_obj* control : update_slots(category)) {
        const auto* shown = dynamic_cast<rect_rb_icon_object*>(control);
        for (palette_obj* member : MembersOf(shown ? shown->group : nullptr)) {
            auto* icon = dynamic_cast<rect_rb_icon_object*>(member);
            if (!icon || icon->id != icon->group->first_id + choice || icon->IsEnabled() == enable) continue;
            icon->state_byte ^= 1;
            icon->Update(false);
        }
    }
}

// --- Icons

rect_rb_icon_object::rect_rb_icon_object(const packed_palette_obj& header, const packed_rect_rb_icon_object& part,
                                         rb_groups& groups)
    : packed_control(header, part), group(GroupOf(groups, id, false)), alternates(GroupOf(groups, id, true)),
      picture(control_picture(picture_id)) {
    Join(group, *this, selected);
    // Among alternates the one with the group's first id shows at the start, until Select puts
    // another in its place.
    if (alternates && alternates->first_id == id) alternates->selected = this, alternates->value = id;
}

bool rect_rb_icon_object::draw(Handle, const Rect&, int16_t pass) {
    if (pass != DrawPass::Window || !shows()) return false;
    const uint32_t ink = draw_icon_ground(
        hit_rect, {.active = IsEnabled(), .pressed = pressed, .hover = get_obj_with_over() == this, .on = selected});
    draw_icon(picture, hit_rect, ink, IsEnabled());
    const Rect& r = hit_rect;
    if (alternates)
        Look::triangle(make_rect(r.bottom - 6, r.right - 4, r.bottom - 1, r.right - 1), Look::Direction::right,
                       selected ? ink : Look::colours().quiet);
    return true;
}

bool rect_rb_icon_object::hit(const EventRecord& event) {
    constexpr uint32_t kDoubleClickTicks = 15;
    static ClickMemory last;
    deactivate_obj_with_focus();
    if (!IsEnabled() || tearing_off_menu || customizing_keys || !shows() || !group || group->click_lock != -1)
        return false;
    // Asked before Remember below puts this click in the place of the one before.
    const bool twice = last.IsSecond(event.where, event.when, kDoubleClickTicks);
    const auto show = [this](bool inside) {
        // The loop calls this at every step, so only a real change is drawn.
        if (std::exchange(pressed, inside) != inside) Update(true);
    };
    show(true);
    Point where = event.where;
    const uint32_t start = TickCount();
    for (MouseTrackingResult what = 0; what != kMouseTrackingMouseUp; show(PtInRect(where, &hit_rect))) {
        // Holding it, or dragging off it, asks for its alternates.
        if (alternates && (!pressed || TickCount() - start > GetDblTime())) {
            show(false);
            popup_tool_change(this, alternates);
            return true;
        }
        uint32_t modifiers = 0;
        // The timeout of a tenth of a second wakes the loop even when the mouse lies still;
        // otherwise holding the button down would never reach the test of the time above.
        if (TrackMouseLocationWithOptions(GetWindowPort(window()), 0, 0.1, &where, &modifiers, &what) != noErr) break;
    }
    const bool released = pressed;
    show(false);
    last.Remember(where);
    if (!released) return true;
    // The first click of the two has already chosen the icon, so the second runs the procedure
    // alone. Where the table holds none, it counts as one more plain click.
    if (const auto& procedure = control_tables().rb_dblclick_proc[group->double_click_name]; twice && procedure)
        procedure(choice);
    else
        Choose(group, *this, event.modifiers);
    return true;
}

void rect_rb_icon_object::SetShort(int16_t value, bool redraw) { update_rb_group(group, value, redraw); }
void rect_rb_icon_object::Enable(bool enable, bool redraw) { enable_disable_rb_group(enable, group, redraw); }

void rect_rb_icon_X_object::packdeep(BigWriter& out) {
    rect_rb_icon_object::packdeep(out);
    // The base's data comes first and this id after it, an order that whatever reads it back must
    // follow.
    out.Short(second_picture_id);
}

// True for a press on the window. All else ends the wait, too, and then does what it always does; only Escape is done.
static bool follow_to_press(WindowRef window, const Rect& place, const std::function<void(Point)>& moved) {
    constexpr EventTypeSpec kMove{kEventClassMouse, kEventMouseMoved};
    constexpr double kGlance = 0.05;
    EventRecord next;
    // EventAvail only looks, so a key or a click elsewhere stays in the queue for the usual
    // handling. Just the Escape or the press on the window is taken out at the end.
    while (!EventAvail(mDownMask | keyDownMask | highLevelEventMask, &next)) {
        EventRef move = nullptr;
        const OSStatus status = ReceiveNextEvent(1, &kMove, kGlance, true, &move);
        if (status == eventLoopTimedOutErr) continue;
        if (status != noErr) return false;
        ReleaseEvent(move);
        // With this port set, GetMouse answers in the window's own coordinates, which the callback
        // needs. The press below is compared in global ones, as both its point and the place are
        // global.
        const PortGuard port(GetWindowPort(window));
        Point where;
        GetMouse(&where);
        moved(where);
    }
    const bool is_escape = next.what == keyDown && (next.message & charCodeMask) == kEscapeCharacter;
    const bool on_window = next.what == mouseDown && PtInRect(next.where, &place);
    if (is_escape || on_window) GetNextEvent(mDownMask | keyDownMask, &next);
    return on_window;
}

void popup_tool_change(rect_rb_icon_object* button, rb_group* alternates) {
    constexpr int kBorder = 2, kTremble = 6;
    const std::vector<palette_obj*> members = MembersOf(alternates);
    if (!button || members.empty()) return;
    const int width = RectWidthOf(button->hit_rect), height = RectHeightOf(button->hit_rect);
    // Neighbours overlap by one pixel, so that they share an edge. With a width of 25 the cells
    // start at 2, 26 and 50, and three of them make the window 77 wide.
    const auto cell = [&](size_t i) {
        return offset_rect(make_rect(0, 0, height, width), kBorder + static_cast<int>(i) * (width - 1), kBorder);
    };
    const Rect all = make_rect(0, 0, height + 2 * kBorder, cell(members.size() - 1).right + kBorder);
    // Both offsets take off the border, so the first cell lies exactly over the button unless the
    // screen's edge forces the window to move.
    Rect place = global_rect(button->window(),
                             offset_rect(all, button->hit_rect.left - kBorder, button->hit_rect.top - kBorder));
    Monitors::instance().fitRectToScreen(place);
    const WindowRef window = create_popup_window(place);
    if (!window) return;
    rect_rb_icon_object* chosen = nullptr;
    const auto show = [&](Point where) {
        const PortGuard port(GetWindowPort(window));
        Look::fill(all, Look::colours().control);
        const rect_rb_icon_object* before = std::exchange(chosen, nullptr);
        for (size_t i = 0; i < members.size(); ++i) {
            auto* icon = static_cast<rect_rb_icon_object*>(members[i]);
            const Rect rect = cell(i);
            // On the edge that two cells share, the first one wins, so no more than one icon is
            // lit.
            if (!chosen && PtInRect(where, &rect)) chosen = icon;
            draw_icon(icon->picture, rect, draw_icon_ground(rect, {.on = icon == chosen}));
        }
        // The choice is worked out anew at every movement, but the help tag changes only when
        // another icon, or none, is under the pointer.
        if (chosen == before || !prefs.tool_tips) return;
        const std::string tip = chosen ? object_tool_tip(chosen, where) : "";
        ShowHelpTag(UTF8FromMacRoman(WithKeysInForce(display_string(tip))), place, true);
    };
    // This point is the corner of the first cell, so the window opens with the first alternate
    // lit.
    show({kBorder, kBorder});
    Point start, end;
    GetGlobalMouse(&start);
    follow_pointer(window, show);
    GetGlobalMouse(&end);
    // Who only held the button down to see the tools sees them until the next click.
    if (AreOnePlace(start, end, kTremble)) {
        if (follow_to_press(window, place, show))
            follow_pointer(window, show);
        else
            chosen = nullptr;
    }
    HMHideTag();
    DisposeWindow(window);
    // This goes to the icon's plain group, not to the alternates; Select then makes the icon the
    // one that shows in their place.
    if (chosen) Choose(chosen->group, *chosen, 0);
}
