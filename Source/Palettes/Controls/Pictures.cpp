/*
 * Draws the pictures, flat colours, shadows and dividing lines of palettes. Of these only the
 * picture handles clicks here: hit keeps the Hilited flag in step with the pointer, draw shows it,
 * and a release inside runs the command. Shadows go into the offscreen picture in a pass of their
 * own, the others straight to the window.
 */
#include "Source/Palettes/Controls/Pictures.h"

#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Controls/Buttons.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Program/Commands/MenuCategories.h"

rect_picture_object::rect_picture_object(const packed_palette_obj& header, const packed_rect_picture_object& part)
    : packed_control(header, part), picture(control_picture(picture_id)) {
    flags |= ControlFlag::Bound;
    register_for_menu_update(nullptr, 0, this, command_name);
    AddRemoveUpdateTable(true);
}

bool rect_picture_object::draw(Handle, const Rect&, int16_t pass) {
    if (pass != DrawPass::Window) return false;
    const Look::State look{.active = !disabled,
                           .pressed = (flags & ControlFlag::Hilited) != 0,
                           .hover = get_obj_with_over() == this,
                           .on = selected};
    draw_icon(picture, hit_rect, draw_icon_ground(hit_rect, look), !disabled);
    return true;
}

bool rect_picture_object::hit(const EventRecord& event) {
    // Comes first so that a disabled picture can be dragged too. The drag may destroy this object,
    // hence the immediate return.
    if (drag_custom_button(*this, event)) return true;
    if (disabled) return false;
    deactivate_obj_with_focus();
    const bool released = track_press(window(), hit_rect, [this](bool inside) {
        flags = inside ? flags | ControlFlag::Hilited : flags & ~ControlFlag::Hilited;
        Update(true);
    });
    if (released) run(command_name, event.modifiers);
    return true;
}

void rect_picture_object::SetBool(bool on, bool redraw) {
    if (std::exchange(selected, on) != on) Update(redraw);
}

void rect_picture_object::SetPicId(int16_t newId, bool redraw) {
    if (std::exchange(picture_id, newId) == newId) return;
    if (newId == -1) error("rect_picture_object: rcid not valid, id = -1");
    // draw uses only the handle, so it must follow the id before the redraw.
    picture = control_picture(newId);
    Update(redraw);
}

int16_t rect_picture_object::GetCursor(const EventRecord& event) {
    return command && (event.modifiers & shiftKey) ? kHandCursor : kArrowCursor;
}

bool rect_flat_color_object::draw(Handle, const Rect&, int16_t pass) {
    if (pass != DrawPass::Window) return false;
    Look::fill(hit_rect, colour);
    Rect lit = hit_rect;
    // A split of -1 lights the whole width. Otherwise it is the coordinate where the light ends:
    // from 10 to 110, a split of 60 lights 10 to 60, and one of 200 stops at 110.
    if (split != -1) lit.right = std::min(split, lit.right);
    if (flags & ControlFlag::Hilited) Look::fill(lit, hilite_colour);
    return true;
}

bool shaped_shadow_object::draw(Handle pic, const Rect& area, int16_t pass) {
    Rect from, to;
    // The placement fills both rectangles, and when it fails there is nothing to draw.
    if (pass != DrawPass::Shadows || !offscreen_placement(hit_rect, area, from, to)) return false;
    const Handle shape = shipped_pic('K7P8', picture_id);
    shadow_to_pic_general(shape, &from, pic, &to, kFixedOne);
    return shape;
}

bool divider_object::draw(Handle, const Rect&, int16_t pass) {
    if (pass != DrawPass::Window) return false;
    const Rect& r = hit_rect;
    const bool upright = type == ControlType::VerticalDivider || type == ControlType::VerticalRail;
    // Rails are 4 thick and dividers 1, whatever the size of hit_rect: an upright rail at 20 fills
    // 20 to 24.
    const int thickness = type == ControlType::VerticalRail || type == ControlType::HorizontalRail ? 4 : 1;
    Look::fill(make_rect(r.top, r.left, upright ? r.bottom : r.top + thickness, upright ? r.left + thickness : r.right),
               Look::colours().line);
    return true;
}

void divider_object::IdealResize() {
    // Only the upright divider has an ideal size, 2 wide though its line is 1.
    if (type != ControlType::VerticalDivider) return;
    draw_rect = hit_rect =
        make_rect(hit_rect.top, hit_rect.left, hit_rect.top + Look::kPanelControlHeight, hit_rect.left + 2);
}
