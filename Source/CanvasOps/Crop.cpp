/*
 * Lets the user drag out the part of a page to keep, then cuts the page down to it. A press goes
 * through crop_tool_mouse_down, which stores the rectangle in the document's crop_info; a press
 * inside that rectangle calls crop, which turns it into four margins for canvas_size. Before
 * either changes anything, Prepare turns movies away, drops the selection, sets the chosen layers
 * aside and wipes the outline. choose_layers_again brings the layers back once no rectangle is
 * left. Meanwhile animate_crop keeps the dashes moving.
 */
#include "Source/CanvasOps/Crop.h"

#include "Platform/Basics/Time.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Events/EventQueue.h"
#include "Source/CanvasOps/CanvasSize.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/SavedStateGuard.h"
#include "Source/Core/Rectangles.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tracking.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/StartFacts.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Selections/SelectionTools.h"

struct crop_info {
    Rect kept; // empty: none chosen
    // Set when animate_crop has drawn the outline and cleared by remove_crop_rect, so that wiping
    // an outline that was never drawn costs no redraw.
    bool shown = false;
    std::vector<cruiser*> put_aside; // layers, which may be gone
};

namespace {

// Makes the record on first use. crop_rect and choose_layers_again test doc->crop themselves and
// create nothing.
crop_info& InfoOf(canvas& doc) {
    if (!doc.crop) create_crop_info(&doc);
    return *doc.crop;
}

// On a turned view the rectangle is turned too.
void DrawOutline(UmbrEditArea& area, const Rect& r, int16_t mode, const uint8_t* pattern) {
    const DrawingOverPicture drawing(area);
    PenMode(mode);
    if (pattern) {
        Pattern dashes;
        std::copy_n(pattern, 8, dashes.pat);
        PenPat(&dashes);
    }
    // The right and bottom of a Rect lie just past its last pixel, so those two sides are drawn
    // one_pixel() further in. The first corner is listed again at the end to close the outline.
    const Fixed pixel = area.one_pixel(), left = r.left * kFixedOne, top = r.top * kFixedOne;
    const Fixed right = r.right * kFixedOne - pixel, bottom = r.bottom * kFixedOne - pixel;
    const Fixed corners[][2] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}, {left, top}};
    for (const Fixed(&corner)[2] : corners) {
        Point p;
        area.picture_fixed_to_window_point(corner, &p);
        &corner == &corners[0] ? MoveTo(p.h, p.v) : LineTo(p.h, p.v);
    }
}

Fixed ratio_width = kFixedOne, ratio_height = kFixedOne;
bool uses_ratio = false;

// A term that is zero or negative gives a square, which also keeps the division from a zero
// height. Terms of 3.0 and 2.0 give 1.5.
double AspectRatio() {
    return ratio_width > 0 && ratio_height > 0 ? static_cast<double>(ratio_width) / ratio_height : 1;
}

void ShowRect(const Rect& r, bool redraw) {
    const std::pair<int16_t, int> values[] = {
        {UpdateCategory::CropRectWidth, RectWidthOf(r)}, {UpdateCategory::CropRectHeight, RectHeightOf(r)},
        {UpdateCategory::CropRectLeft, r.left},          {UpdateCategory::CropRectTop, r.top},
        {UpdateCategory::CropRectRight, r.right},        {UpdateCategory::CropRectBottom, r.bottom}};
    for (const auto& [category, value] : values)
        update_short_dispatcher(category, static_cast<int16_t>(value), redraw);
    update_selection_rect_info(r, redraw);
}

// False for a movie.
bool Prepare(canvas& doc) {
    constexpr int16_t kMovie = 586;
    if (doc.frame_stack) return stop_alert(kMovie), false;
    select_nothing(&doc);
    put_layers_aside(&doc, true);
    if (UmbrEditArea* area = doc.GetEditArea()) remove_crop_rect(*area);
    return true;
}

// The grid goes before the guides.
DragCorner CornerAt(const UmbrEditArea& area, Point local) {
    DragCorner corner = corner_at_guides(area, local);
    if (!snaps_to_grid()) return corner;
    const canvas* doc = area.GetCanvas();
    Fixed place[2];
    doc->SnapToGrid(&local, place, nullptr);
    // Rounds a 16.16 place to the nearest pixel and keeps it on the page: 10.5 is 688128, plus
    // 32768 makes 720896, and shifted by 16 that is 11.
    const auto line = [&](int axis, int size) {
        return static_cast<int16_t>(std::clamp((place[axis] + kFixedOne / 2) >> 16, 0, size));
    };
    if (global_grid_definition.has_lines(0)) corner.at.h = line(0, doc->width), corner.line_h = true;
    if (global_grid_definition.has_lines(1)) corner.at.v = line(1, doc->height), corner.line_v = true;
    return corner;
}

// By the part of the rectangle at which a drag begins, see point_near_rect: which pixel stays, and which extent.
struct Grip {
    bool from_bottom, from_right, keeps_width, keeps_height;
};
// Clockwise from the top left corner at 1 to the left edge at 8, with 0 for a press away from the
// rectangle. At 3, the top right corner is dragged, so the bottom and the left stay.
constexpr Grip kGrips[] = {{},
                           {true, true, false, false},
                           {true, false, true, false},
                           {true, false, false, false},
                           {false, false, false, true},
                           {},
                           {false, false, true, false},
                           {false, true, false, false},
                           {false, true, false, true}};

} // namespace

void create_crop_info(canvas* doc) {
    destroy_crop_info(doc);
    doc->crop = std::make_shared<crop_info>();
}
void destroy_crop_info(canvas* doc) {
    if (doc) doc->crop.reset();
}
// The page may have become smaller since.
Rect crop_rect(const canvas* doc) { return doc->crop ? common_part(doc->crop->kept, doc->bounds) : Rect{}; }
bool has_crop_frame(const canvas* doc) {
    const Rect r = crop_rect(doc);
    return !EmptyRect(&r);
}

bool crop_tool_mouse_down(const DocEvent& e) {
    constexpr int16_t kReach = 4, kInside = 9;
    canvas& doc = *e.canvas;
    UmbrEditArea& area = *e.area;
    // Taken ahead of everything else, since the grip and the side that stays put both refer to the
    // rectangle as it was at the press.
    const Rect before = crop_rect(&doc);
    const int16_t part = point_near_rect(area, e.localPoint, before, kReach);
    if (part == kInside) return crop(&doc), false;
    if (!Prepare(doc)) return false;

    const Grip& grip = kGrips[part];
    const DragCorner start = CornerAt(area, e.localPoint);
    DragCorner anchor = start;
    // An existing rectangle is anchored at the corner or side opposite the grip, not where the
    // pointer went down.
    if (part != 0)
        anchor = {
            {grip.from_bottom ? before.bottom : before.top, grip.from_right ? before.right : before.left}, true, true};
    Rect kept = part == 0 ? Rect{} : before;
    bool moved = false;
    const bool followed = track_in_area(area, [&](Point local) {
        DragCorner to = CornerAt(area, local);
        // Nothing changes until the pointer leaves the place of the press. A plain click off the
        // rectangle therefore stores an empty one, and a click on its edge stores the old one
        // again. Once moved is set, returning to the start counts as a drag.
        if (!(moved = moved || to.at.h != start.at.h || to.at.v != start.at.v)) return;
        // Zero means free. The keys are read at each step, so Shift can force a square in the
        // middle of a drag. When an edge is dragged freely, the other extent ends at its old side;
        // with a proportion it is given the page's edge instead, so the old extent no longer holds
        // it.
        const double ratio = GetCurrentKeyModifiers() & shiftKey ? 1 : uses_ratio ? AspectRatio() : 0;
        // With a proportion the edge that is dragged decides, and the other extent follows.
        if (grip.keeps_width) to.at.h = ratio == 0 ? before.right : doc.width, to.line_h = true;
        if (grip.keeps_height) to.at.v = ratio == 0 ? before.bottom : doc.height, to.line_v = true;
        kept = dragged_rect(doc, anchor, to, screen_pixel_picture_width(area), ratio);
        xor_marquee(area, &kept, false);
        ShowRect(kept, true);
    });
    if (!followed) return false;
    xor_marquee(area, &kept, true);
    ShowRect(InfoOf(doc).kept = kept, false);
    // With a rectangle the layers stay aside until crop or crop_tool_cancel.
    if (EmptyRect(&kept)) choose_layers_again(&doc);
    return false;
}

void crop(canvas* doc) {
    // Copied now, because the stored rectangle is emptied before the page is resized.
    const Rect r = crop_rect(doc);
    choose_layers_again(doc); // a script that begins here puts them aside, too
    if (!Prepare(*doc)) return;
    // The margins below are changes at the top, left, bottom and right, negative where the page
    // shrinks. Keeping 100 to 700 across and 50 to 450 down of an 800 by 600 page gives -50, -100,
    // -150 and -100.
    ShowRect(InfoOf(*doc).kept = {}, false);
    if (!EmptyRect(&r))
        canvas_size({static_cast<int16_t>(-r.top), static_cast<int16_t>(-r.left),
                     static_cast<int16_t>(r.bottom - doc->height), static_cast<int16_t>(r.right - doc->width)});
    choose_layers_again(doc);
}

void crop_tool_cancel(canvas* doc) {
    if (!Prepare(*doc)) return;
    ShowRect(InfoOf(*doc).kept = {}, false);
    choose_layers_again(doc);
}

void put_layers_aside(canvas* doc, bool record) {
    const SavedStateGuard guard(doc);
    // Without a current layer the list is left alone, so a second call does not replace the
    // remembered layers with none.
    if (doc->current_layer) InfoOf(*doc).put_aside = chosen_layers(doc);
    deselect_floater(doc, record);
}

void choose_layers_again(canvas* doc) {
    if (!doc || !doc->crop) return;
    const SavedStateGuard guard(doc);
    // The list is emptied even if another layer has been chosen since, so its pointers are not
    // kept for a later call.
    const std::vector<cruiser*> before = std::exchange(doc->crop->put_aside, {});
    if (!doc->current_layer) select_layers(doc, before);
}

void set_crop_ratio_width(Fixed width) {
    update_fixed_dispatcher(UpdateCategory::CropRatioWidth, ratio_width = width, false);
}
void set_crop_ratio_height(Fixed height) {
    update_fixed_dispatcher(UpdateCategory::CropRatioHeight, ratio_height = height, false);
}
void toggle_crop_aspect_ratio(bool on) {
    update_bool_dispatcher(UpdateCategory::CropAspectRatio, uses_ratio = on, false);
}

void update_crop_info() {
    set_crop_ratio_width(ratio_width);
    set_crop_ratio_height(ratio_height);
    toggle_crop_aspect_ratio(uses_ratio);
    if (canvas::main_buffer) ShowRect(crop_rect(canvas::main_buffer), false);
}

bool animate_crop(UmbrEditArea& area) {
    constexpr uint32_t kFrame = 4; // ticks
    // Shared by all views: one that asks within four ticks of another's step draws nothing.
    static uint32_t drawn = 0;
    static int phase = 0;
    const Rect kept = crop_rect(area.GetCanvas());
    if (EmptyRect(&kept) || !marquee_patterns) return false;
    // True here means that an outline exists, not that it was drawn. The unsigned difference stays
    // right when the tick count wraps.
    if (TickCount() - drawn < kFrame) return true;
    drawn = TickCount();
    phase = (phase + 1) % 8;
    // Eight patterns of eight bytes follow each other, so phase 3 begins at byte 24.
    DrawOutline(area, kept, patCopy, marquee_patterns + 8 * phase);
    InfoOf(*area.GetCanvas()).shown = true;
    return true;
}

void remove_crop_rect(UmbrEditArea& area) {
    crop_info& info = InfoOf(*area.GetCanvas());
    if (!std::exchange(info.shown, false) || EmptyRect(&info.kept)) return;
    Rect r;
    area.picture_rect_to_window_rect(&info.kept, &r);
    // Grown by two window pixels on each side, to take in the line itself.
    InsetRect(&r, -2, -2);
    area.InvalidateWindow(r);
}
