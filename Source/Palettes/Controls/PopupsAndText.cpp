/*
 * Builds, draws and answers a labelled pop-up, an icon that opens a menu, a strip of menu titles
 * and a text label. The first two go through InstallMenu as they are constructed, which hands
 * their popup_record a menu and the address of their item; later the choice is read and set
 * through record.selection. An accepted press drops the keyboard focus, opens the menu, and passes
 * what was chosen to a named command or to do_menu. The label only receives values, and turns
 * numbers into text by its format before it redraws.
 */
#include "Source/Palettes/Controls/PopupsAndText.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/Utilities.h"
#include "Source/Palettes/ControlNames.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/FunctionKeys.h"
#include "Source/Program/StartFacts.h"
#include "Source/Shell/MenuBar.h"

#include <charconv>

namespace {

template <class Part>
void InstallMenu(menu_control<Part>& control, bool stuff) {
    // Only a number that is no menu of ours stands for another.
    const ResFileScope texts(main_rsrcid);
    const int16_t id = GetResource('MENU', control.menu_id) ? control.menu_id : GetMenuIDFromMap(control.menu_id);
    // An id of 0 or less installs no menu at all, so code that uses record.menu has to allow for
    // null.
    popup_install(&control.record, main_rsrcid, WindowRef(), &control.hit_rect, id,
                  id > 0 ? GetMenuHandle(id) : nullptr, &control.item, false);
    // The category's procedure fills the menu only once the record is installed, since it works on
    // that record. A category without a procedure keeps the menu as its resource has it.
    if (const auto& procedure = control_tables().stuffing_proc[control.update_category]; stuff && procedure)
        procedure(&control.record);
    control.AddRemoveUpdateTable(true);
}

// The menu opens with its top left corner at the lower left corner of the rect, in global
// coordinates. The result holds the menu's ID in its high word and the item in its low word; 0
// means that nothing was chosen or that there is no menu.
int32_t PopUpBelow(MenuRef menu, WindowRef window, const Rect& local) {
    const Rect place = global_rect(window, local);
    return menu ? PopUpMenuSelect(menu, place.bottom, place.left, 0) : 0;
}

} // namespace

// --- Pop-ups

popup_object::popup_object(const packed_palette_obj& header, const packed_popup_object& part)
    : menu_control(header, part) {
    // Only a bind_flag of -1 lets the category's procedure fill the menu here.
    InstallMenu(*this, bind_flag == -1);
}

bool popup_object::draw(Handle, const Rect&, int16_t pass) {
    if (pass != DrawPass::Window) return false;
    const bool enabled = record.enabled && !disabled;
    if (show_label) draw_label(name, label_rect, enabled);
    Str255 text = {};
    // A button that is hardly wider than high has no room for text: at a height of 20 it needs a
    // width of 26 or more. A wide one without any text shows a dash, a narrow one stays blank.
    const bool wide = RectWidthOf(button_rect) - 5 > RectHeightOf(button_rect);
    if (wide) GetString(text);
    Look::popupButton(button_rect, wide && !text[0] ? "—" : UTF8FromPascal(text),
                      {.active = enabled, .hover = get_obj_with_over() == this}, Look::panelFont());
    return true;
}

bool popup_object::hit(const EventRecord& event) {
    if (disabled || customizing_keys || tearing_off_menu) return false;
    deactivate_obj_with_focus();
    // The record keeps an area of its own. IdealResize and OnParentResize change button_rect
    // without it, so it is brought up to date before the menu opens.
    record.area = button_rect;
    recheck_popup(&record, false); // others may show the same menu
    if (popup_respond(&record)) run(command_name, event.modifiers);
    return true;
}

// Moves just the button and the label, and keeps the record's area on the button; hit_rect and
// draw_rect are not touched here.
void popup_object::translatedeep(int dh, int dv) {
    OffsetRect(&button_rect, dh, dv);
    OffsetRect(&label_rect, dh, dv);
    record.area = button_rect;
}

// Works from left to right: the label starts at the old left edge, the button starts where the
// label ends and keeps its width, and draw_rect then spans both. With a left edge of 10, a label
// 40 wide and a button 80 wide, the label runs from 10 to 56 and the button from 56 to 136.
// Without a label its rect has no width and the button starts at 10.
void popup_object::IdealResize() {
    const int top = draw_rect.top, bottom = top + Look::kPanelControlHeight, width = RectWidthOf(button_rect);
    label_rect = make_rect(top, draw_rect.left, bottom, draw_rect.left + (show_label ? label_width(name) + 6 : 0));
    hit_rect = button_rect = make_rect(top, label_rect.right, bottom, label_rect.right + width);
    draw_rect = make_rect(top, label_rect.left, bottom, button_rect.right);
}

void popup_object::OnParentResize(int dh, int dv) {
    // Taken before the base call moves draw_rect, because the label is shifted by as much as that
    // corner moves and so keeps its size.
    const Rect before = draw_rect;
    palette_obj::OnParentResize(dh, dv);
    follow_parent(button_rect, dh, dv);
    OffsetRect(&label_rect, draw_rect.left - before.left, draw_rect.top - before.top);
}

// Menu items count from 1 but choices from 0, so item 1 is decided by enabled(0). Nothing happens
// when the category has no pop-up or the pop-up has no menu.
void enable_popup_items(int16_t category, const std::function<bool(int choice)>& enabled) {
    const popup_object* popup = get_popup_object(category);
    const MenuRef menu = popup ? popup->record.menu : nullptr;
    for (MenuItemIndex item = 1; menu && item <= CountMenuItems(menu); ++item)
        enabled(item - 1) ? EnableMenuItem(menu, item) : DisableMenuItem(menu, item);
}

rect_picture_menu_object::rect_picture_menu_object(const packed_palette_obj& header,
                                                   const packed_rect_picture_menu_object& part)
    : menu_control(header, part), picture(control_picture(picture_id)) {
    InstallMenu(*this, true);
}

bool rect_picture_menu_object::draw(Handle, const Rect&, int16_t pass) {
    if (pass != DrawPass::Window) return false;
    const Look::State look{.pressed = (flags & ControlFlag::Hilited) != 0, .hover = get_obj_with_over() == this};
    draw_icon(picture, hit_rect, draw_icon_ground(hit_rect, look));
    return true;
}

bool rect_picture_menu_object::hit(const EventRecord& event) {
    deactivate_obj_with_focus();
    flags |= ControlFlag::Hilited;
    // Redrawn before the menu opens, because PopUpBelow returns only when the menu is gone. The
    // flag is cleared again before any command runs.
    Update(true);
    const int32_t choice = PopUpBelow(record.menu, window(), hit_rect);
    flags &= ~ControlFlag::Hilited;
    Update(true);
    if (!choice) return true;
    *record.selection = static_cast<int16_t>(choice);
    // A name that is no command leaves the choice to do_menu, which gets menu and item together.
    // Otherwise the named command runs with the choice, except while a menu is being torn off.
    if (NameToCommand(command_name) < 0)
        do_menu(choice, static_cast<int16_t>(event.modifiers), this);
    else if (!tearing_off_menu)
        run(command_name, event.modifiers, choice);
    return true;
}

// --- The strip of menus

// A menu's resource may have a number for its name, by which its title is moved.
static int TitleOffset(int16_t menuID) {
    const Handle resource = GetResource('MENU', menuID);
    Str255 name = {};
    if (resource) GetResInfo(resource, nullptr, nullptr, name);
    const std::string_view text = TextOf(name);
    int offset = 0;
    // Parsing leaves the offset at 0 when the name does not begin with a number: "12" gives 12,
    // "-3" gives -3, "File" gives 0.
    std::from_chars(text.data(), text.data() + text.size(), offset);
    return offset;
}

// The offset moves only the left edge; the right edge stays with the cell. With a margin of 8, a
// spacing of 40 and a strip that starts at 0, cell 1 runs from 48 to 86, two short of the next.
// The last cell reaches to the end of the strip.
Rect menu_bar_object::title_rect(int index) const {
    const int cell = draw_rect.left + title_margin + index * title_spacing;
    const int right = index == menu_count - 1 ? draw_rect.right : cell + title_spacing - 2;
    return make_rect(draw_rect.top, cell + TitleOffset(menu_ids[index]), draw_rect.bottom - 1, right);
}

bool menu_bar_object::draw(Handle, const Rect&, int16_t pass) {
    if (pass != DrawPass::Window) return false;
    Look::menuBarGround(draw_rect);
    for (int i = 0; i < menu_count; ++i) {
        const MenuRef menu = GetMenuHandle(menu_ids[i]);
        if (!menu) continue;
        Str255 title;
        GetMenuTitle(menu, title);
        Rect place = title_rect(i);
        // Narrowed to the title's own width, so that the highlight of an open title fits it, but
        // never beyond its cell.
        place.right = static_cast<int16_t>(std::min<int>(place.right, place.left + interface_string_width(title)));
        if (i == open_title) Look::roundRect(inset_rect(place, -2, 0), 3, Look::colours().selected);
        draw_value(TextOf(title), place);
    }
    return true;
}

bool menu_bar_object::hit(const EventRecord& event) {
    constexpr int kBeforeTitle = 4;
    int index = -1;
    // The last title that starts at or before the press wins, with 4 pixels of grace on its left.
    // The first menu that exists is taken whatever the place, so a press left of it opens it too.
    // With titles at 8, 48 and 88, a press at 45 opens the second and one at 2 the first.
    for (int i = 0; i < menu_count; ++i)
        if (GetMenuHandle(menu_ids[i]) && (index < 0 || event.where.h >= title_rect(i).left - kBeforeTitle)) index = i;
    if (index < 0) return false;
    deactivate_obj_with_focus();
    open_title = index;
    Update(true);
    const int32_t choice = PopUpBelow(GetMenuHandle(menu_ids[index]), window(), title_rect(index));
    open_title = -1;
    Update(false);
    if (choice) do_menu(choice, static_cast<int16_t>(event.modifiers), this);
    return true;
}

// --- Labels

text_object::text_object(const packed_palette_obj& header, const packed_text_object& part)
    : packed_control(header, part) {
    AddRemoveUpdateTable(true);
}

bool text_object::draw(Handle, const Rect&, int16_t pass) {
    if (pass == DrawPass::Window) draw_label(name, hit_rect, !disabled);
    return pass == DrawPass::Window;
}

void text_object::IdealResize() {
    // One that is told its text keeps the room that it has.
    if (update_category.empty() && !name.empty())
        hit_rect.right = static_cast<int16_t>(hit_rect.left + label_width(name));
    hit_rect.bottom = static_cast<int16_t>(hit_rect.top + Look::kPanelControlHeight);
    draw_rect = hit_rect;
}

void text_object::SetString(const unsigned char* text, bool redraw) {
    name = TextOf(text); // drawing shortens it
    Update(redraw);
}

// The format comes from a resource: it is printed only with exactly one conversion, of a number.
void text_object::SetNumber(int32_t whole, double real, bool redraw) {
    // Doubled percent signs print as one and convert nothing, so they are taken out of a copy
    // before counting: "%d%%" leaves "%d".
    std::string rest = format;
    for (size_t at; (at = rest.find("%%")) != rest.npos;)
        rest.erase(at, 2);
    if (std::ranges::count(rest, '%') != 1) return;
    // Skips flags, width and precision to reach the conversion's letter. Length modifiers and
    // stars stop the search and are refused, as in "%ld" or "%*d", because the argument passed
    // below is exactly one int32_t or one double.
    const size_t letter = rest.find_first_not_of("0123456789.+- #", rest.find('%') + 1);
    if (letter == rest.npos || std::string_view("diuxXf").find(rest[letter]) == rest.npos) return;
    char text[kLongestName + 1];
    rest[letter] == 'f' ? std::snprintf(text, sizeof text, format.c_str(), real)
                        : std::snprintf(text, sizeof text, format.c_str(), whole);
    fix_decimal(text);
    SetString(PStr(text), redraw);
}

int16_t interface_string_width(const unsigned char* text) { return static_cast<int16_t>(label_width(TextOf(text))); }

bool interface_limit_length(unsigned char* text, int16_t width) {
    if (interface_string_width(text) <= width) return false;
    // Room for the points is set aside before letters are dropped from the end. One letter always
    // stays, so a very small width can still be exceeded, and a single letter comes back four
    // characters long; the buffer must have room for that.
    while (text[0] > 1 && interface_string_width(text) > width - label_width("..."))
        --text[0];
    SetPascal(text, std::string(TextOf(text)) + "...");
    return true;
}
