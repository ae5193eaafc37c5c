/*
 * Draws four kinds of control and passes their clicks on to procedures found in control_tables().
 * Programmed areas and masked pictures are laid into an offscreen picture, while drawing areas and
 * scroll bars paint straight into the window in a later pass of their own. A lookup without a row
 * gives an empty function, which is tested before it is called. Scroll bars read their metrics
 * afresh before they draw or track, so the program's values lead and the system control only shows
 * them.
 */
#include "Source/Palettes/Controls/Areas.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Events/ClickMemory.h"
#include "Source/Colour/Mixer/MixerPad.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Palettes/ControlNames.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/StartFacts.h"

namespace {

constexpr Fixed kHalf = 0x8000;

// How far a control moves that keeps its size: with both edges held it stays in the middle.
Point KeptSizeMove(uint32_t flags, int dh, int dv) {
    using namespace ControlFlag;
    // For d = 10, an edge that only follows gives 10, one that follows while the other is pinned
    // gives 5, and one that doesn't follow gives 0. Halving drops the odd pixel: 5 gives 2.
    const auto along = [flags](uint32_t follows, uint32_t pinned, int d) {
        return !(flags & follows) ? 0 : flags & pinned ? d / 2 : d;
    };
    Point move;
    SetPt(&move, along(RightFollows, LeftPinned, dh), along(BottomFollows, TopPinned, dv));
    return move;
}

// Procedures paint into it, so it can't be shared.
OwnedHandle OwnPicture(int16_t id, const Rect& place) {
    // The handle comes without its data, so load_pic must succeed before the picture is
    // duplicated. Otherwise a blank picture of the size of `place` stands in.
    const Handle shipped = control_picture(id);
    if (load_pic(shipped)) return OwnedHandle(duplicate_pic(shipped));
    OwnedHandle pic(make_new_pic(static_cast<int16_t>(RectHeightOf(place)), static_cast<int16_t>(RectWidthOf(place))));
    std::ranges::fill(PicView(pic.get()).all(), 0xFF000000);
    return pic;
}

} // namespace

Handle control_picture(int16_t id) {
    if (id == -1) return nullptr;
    const ResFileScope application(application_rsrcid);
    // With loading off, Get1Resource finds the resource but doesn't read it. The handle belongs to
    // the Resource Manager, so whoever wants to paint must duplicate it, as OwnPicture does.
    const ResLoadScope later(false);
    const Handle pic = Get1Resource('K7PC', id);
    if (!pic) error(("K7PC loaded failed, id = " + std::to_string(id)).c_str());
    return pic;
}

// `from` is in the picture's own coordinates and `to` in those of the offscreen picture. With
// place 100 to 150 and area 120 to 200 across, `from` becomes 20 to 50 and `to` 0 to 30. Both are
// written even when the result is false, so test it before using them.
bool offscreen_placement(const Rect& place, const Rect& area, Rect& from, Rect& to) {
    from = offset_rect(place, -place.left, -place.top);
    to = place;
    parallel_clip_rect(to, from, area);
    to = offset_rect(to, -area.left, -area.top);
    return rects_overlap(place, area);
}

// --- Drawing areas

quickdraw_rect_object::quickdraw_rect_object(const packed_palette_obj& header, const packed_quickdraw_rect_object& part)
    : packed_control(header, part) {
    AddRemoveUpdateTable(true);
    // `buddy` is still null while the make procedure runs, and the object is still under
    // construction.
    if (const auto& make = control_tables().create_buddy[update_category]) buddy = make(this);
}

// Defined here because the header only declares CPalettedBuddy, and unique_ptr needs the whole
// type to delete it.
quickdraw_rect_object::~quickdraw_rect_object() = default;

bool quickdraw_rect_object::draw(Handle, const Rect& area, int16_t pass) {
    if (pass != DrawPass::Window || !rects_overlap(draw_rect, area)) return false;
    const CRegionClipper clip(area, window());
    const PenGuard pen;
    // The dimmed state is handed over at each draw, before OnDraw, so the list shows the present
    // one.
    if (auto* selector = dynamic_cast<CDropDownListControl*>(buddy.get())) selector->Enable(!disabled);
    if (buddy)
        buddy->OnDraw(window(), hit_rect);
    else if (const auto& procedure = control_tables().draw_proc[draw_name])
        procedure(this, area);
    return true;
}

bool quickdraw_rect_object::HandlesOptionKey(const EventRecord&) { return buddy && buddy->HandlesOptionKey(); }

bool quickdraw_rect_object::HasContextMenu() const { return buddy && buddy->HasContextMenu(); }

bool quickdraw_rect_object::hit(const EventRecord& event) {
    if (disabled) return false;
    deactivate_obj_with_focus();
    // A buddy takes the click whatever hit_flag says; the flag only governs procedures.
    if (buddy) return buddy->OnHit(window(), hit_rect, event.where, event.when, event.modifiers);
    const auto& procedure = control_tables().qd_hit_proc[hit_name];
    return hit_flag == -1 && procedure && procedure(this, event);
}

void quickdraw_rect_object::OnParentResize(int dh, int dv) {
    palette_obj::OnParentResize(dh, dv);
    if (buddy) buddy->OnParentResize(dh, dv);
}

// --- Programmed areas

rect_program_object::rect_program_object(const packed_palette_obj& header, const packed_rect_program_object& part)
    : packed_control(header, part), picture(OwnPicture(picture_id, hit_rect)) {
    picture_id = -1;
    AddRemoveUpdateTable(true);
}

bool rect_program_object::draw(Handle pic, const Rect& area, int16_t pass) {
    Rect from, to;
    if (pass == DrawPass::Shadows || !offscreen_placement(hit_rect, area, from, to) || !picture) return false;
    const auto& compute = control_tables().compute_proc[compute_name];
    if (pass == DrawPass::Window) {
        // Here the procedure gets the place in the window; in the offscreen pass below it gets the
        // clipped part in the picture's own coordinates. A disabled area skips only this call.
        if (compute && !disabled) compute(picture.get(), hit_rect, pass);
        return true;
    }
    // Tested after the window pass, so an undrawn area can still be painted by its procedure
    // there.
    if (flags & ControlFlag::Undrawn) return true;
    if (compute) compute(picture.get(), from, pass);
    if (disabled)
        ghosted_unmasked_pic_to_pic_general(picture.get(), &from, pic, &to, kHalf);
    else
        unmasked_pic_to_pic_general(picture.get(), &from, pic, &to);
    return true;
}

bool rect_program_object::hit(const EventRecord& event) {
    constexpr uint32_t kDoubleClickTicks = 15;
    // Shared by all programmed areas, so a double click is judged by place and time, not by which
    // object was hit. 15 ticks are a quarter of a second.
    static ClickMemory last;
    if (disabled) return false;
    deactivate_obj_with_focus();
    const bool twice = last.Add(event.where, event.when, kDoubleClickTicks);
    if (proc_flag != -1) return false;
    const ControlTables& tables = control_tables();
    // Without a double-click procedure the second click goes on to the hit procedure like the
    // first.
    if (const auto& procedure = tables.rect_prog_dblclick_proc[command_name]; twice && procedure) {
        procedure();
        return true;
    }
    const auto& procedure = tables.rect_prog_hit_proc[command_name];
    return procedure && procedure(this, event);
}

void rect_program_object::OnParentResize(int dh, int dv) {
    const Point move = KeptSizeMove(flags, dh, dv);
    translate(move.h, move.v);
}

// --- Masked pictures

masked_24_bit_object::masked_24_bit_object(const packed_palette_obj& header, const packed_masked_24_bit_object& part)
    : packed_control(header, part), picture(OwnPicture(picture_id, hit_rect)) {
    if (flags & ControlFlag::SecondPicture) second_picture = OwnPicture(second_picture_id, extra_rect);
    if (overlay_picture_id != -1) overlay_picture = OwnPicture(overlay_picture_id, overlay_rect);
    AddRemoveUpdateTable(true);
}

bool masked_24_bit_object::draw(Handle pic, const Rect& area, int16_t pass) {
    constexpr Fixed kOverlayStrength = 0x9999;
    // draw_rect can be larger than hit_rect, since Update stretches it over the indicator.
    if (pass != DrawPass::Offscreen || !rects_overlap(draw_rect, area)) return false;
    const auto lay = [&](Handle source, const Rect& place, Fixed strength) {
        Rect from, to;
        if (!offscreen_placement(place, area, from, to)) return;
        if (strength == kFixedOne)
            masked_pic_to_pic_general(source, &from, pic, &to);
        else
            ghosted_masked_pic_to_pic_general(source, &from, pic, &to, strength);
    };
    // Skipped when only the indicator outside the picture needs drawing. The background is filled
    // first so that the procedure paints over it.
    if (rects_overlap(hit_rect, area)) {
        if (flags & ControlFlag::FillBackground) background_fill(picture.get(), hit_rect.top, hit_rect.left);
        if (const auto& procedure = control_tables().m24_draw_proc[command_name]; computed && procedure)
            procedure(this);
    }
    // The order is the stacking: picture, indicator, overlay. The overlay has about 0.6 of full
    // strength (0x9999 of 0x10000) whether or not the control is disabled.
    lay(picture.get(), hit_rect, disabled ? kHalf : kFixedOne);
    lay(second_picture.get(), extra_rect, disabled ? kHalf : kFixedOne);
    lay(overlay_picture.get(), overlay_rect, kOverlayStrength);
    return true;
}

bool masked_24_bit_object::hit(const EventRecord& event) {
    if (disabled) return false;
    deactivate_obj_with_focus();
    const auto& procedure = control_tables().m24_hit_proc[command_name];
    return procedure && procedure(this, event);
}

void masked_24_bit_object::OnParentResize(int dh, int dv) {
    const Point move = KeptSizeMove(flags, dh, dv);
    translate(move.h, move.v);
}

void masked_24_bit_object::Update(bool redraw) {
    const auto& indicator = control_tables().indicator_proc[indicator_name];
    // The indicator's old place must be kept before the procedure moves it, so that both places
    // are refreshed and no trace stays behind.
    const Rect before = extra_rect;
    // Starting again from hit_rect keeps draw_rect from growing with every move of the indicator.
    draw_rect = hit_rect;
    if (indicator) {
        indicator(this);
        merge_rect(extra_rect, draw_rect);
        Refresh(before, redraw);
        Refresh(extra_rect, redraw);
    }
    // With an indicator over a fixed picture, the two small refreshes above are enough; a computed
    // picture may have changed everywhere.
    if (computed || !indicator) Refresh(hit_rect, redraw);
}

int16_t masked_24_bit_object::GetCursor(const EventRecord& event) {
    return HandlesOptionKey(event) ? GetMixerPaletteCursor() : int16_t{-1};
}

bool masked_24_bit_object::HandlesOptionKey(const EventRecord&) {
    // Compares numbers, not text, so any name that shares this category's number counts too.
    return NameToCategory(command_name) == UpdateCategory::MixerPaletteClick;
}

// --- Scroll bars

scroll_bar_object::scroll_bar_object(const packed_palette_obj& header, const packed_scroll_bar_object& part)
    : packed_control(header, part) {
    AddRemoveUpdateTable(true);
}

scroll_bar_object::~scroll_bar_object() {
    if (control) DisposeControl(control);
}

void scroll_bar_object::MoveToPalette(palette* p) {
    // The base goes first so that window() answers for the new palette. A system control is tied
    // to its window, so the old one is disposed of and another made, hidden and with an empty
    // range until ReadMetrics.
    palette_obj::MoveToPalette(p);
    if (control) DisposeControl(control);
    control =
        window() ? NewControl(window(), &hit_rect, PStr(""), false, 0, 0, 0, kControlScrollBarLiveProc, 0) : nullptr;
}

void scroll_bar_object::place_control() {
    if (!control) return;
    SetControlVisibility(control, false, false);
    SetControlBounds(control, &hit_rect);
}

// The control is visible only while it is drawn or tracked, under the clip of its card.
void scroll_bar_object::ShowHide(bool) { place_control(); }

void scroll_bar_object::OnParentResize(int dh, int dv) {
    palette_obj::OnParentResize(dh, dv);
    place_control();
}

// Needs a control. An extent of 500 with 200 visible gives a maximum of 300; an extent of 100
// gives 0, which makes the bar inactive. The range is set before the value because the Control
// Manager holds a value within the present range.
void scroll_bar_object::ReadMetrics() {
    const auto& procedure = control_tables().sb_metrics_proc[proc_name];
    const ScrollMetrics metrics = procedure ? procedure(this) : ScrollMetrics{};
    const int maximum = std::max(0, metrics.extent - metrics.visible);
    SetControlMinimum(control, metrics.minimum);
    SetControlMaximum(control, static_cast<int16_t>(maximum));
    SetControlViewSize(control, metrics.visible);
    SetControlValue(control, metrics.value);
    HiliteControl(control, maximum ? kControlNoPart : kControlInactivePart);
}

void scroll_bar_object::Update(bool redraw) {
    if (control) ReadMetrics();
    palette_obj::Update(redraw);
}

bool scroll_bar_object::draw(Handle, const Rect& area, int16_t pass) {
    if (pass != DrawPass::Window || !control || !rects_overlap(hit_rect, area)) return false;
    ReadMetrics();
    if (GetControlMaximum(control) == 0) return false; // an idle bar leaves its ground
    // Draw1Control leaves a hidden control undrawn.
    SetControlVisibility(control, true, false);
    Draw1Control(control);
    SetControlVisibility(control, false, false);
    return true;
}

bool scroll_bar_object::hit(const EventRecord& event) {
    const auto& procedure = control_tables().sb_hit_proc[proc_name];
    if (proc_flag != -1 || !procedure || !control) return false;
    deactivate_obj_with_focus();
    ReadMetrics();
    if (GetControlMaximum(control) == 0) return false;
    // TestControl finds no part in a hidden control, so the bar must be visible while the
    // procedure calls track.
    SetControlVisibility(control, true, false);
    const bool taken = procedure(this, event);
    SetControlVisibility(control, false, false);
    return taken;
}

bool scroll_bar_object::wheel(int lines) {
    // The hit procedure gets an empty event, and track takes the turn from this field instead. It
    // must return to 0, or the next press would count as a turn of the wheel.
    wheel_lines_ = lines;
    const bool taken = lines && hit({});
    wheel_lines_ = 0;
    Update(false);
    return taken;
}

bool scroll_bar_object::track(const EventRecord& event, int line, int page,
                              const std::function<void(int16_t)>& scroll) {
    // TrackControl takes a plain function pointer, which can't capture, so the action is reached
    // through a static. It refers to locals of this call and may run only while the call lasts.
    static std::function<void(ControlPartCode)> action;
    int16_t shown = GetControlValue(control);
    const auto moveBy = [&](int step) {
        // From 290 with a maximum of 300, a step of 30 stops at 300.
        const auto value = static_cast<int16_t>(
            std::clamp<int>(GetControlValue(control) + step, GetControlMinimum(control), GetControlMaximum(control)));
        SetControlValue(control, value);
        // `shown` is the last value reported, so `scroll` isn't called again at a limit. A step of
        // 0 reports a value that the control changed by itself, as when the thumb is dragged.
        if (std::exchange(shown, value) != value) scroll(value);
        // `scroll` may redraw the bar, and draw leaves it hidden.
        SetControlVisibility(control, true, false);
    };
    if (wheel_lines_) return moveBy(wheel_lines_ * line), true;
    const ControlPartCode pressed = TestControl(control, event.where);
    if (pressed == kControlNoPart) return false;
    action = [&](ControlPartCode part) {
        // The part differs once the mouse leaves the one that was pressed; scrolling pauses until
        // it returns.
        if (part != pressed) return;
        moveBy(part == kControlUpButtonPart     ? -line
               : part == kControlDownButtonPart ? line
               : part == kControlPageUpPart     ? -page
               : part == kControlPageDownPart   ? page
                                                : 0);
    };
    TrackControl(control, event.where, [](ControlRef, ControlPartCode part) { action(part); });
    // Reports the value where the thumb was let go, if the action hasn't already.
    moveBy(0);
    return true;
}
