/*
 * Redraws a document's window, marks the selected layers, and invalidates as little as it can when
 * the choice of layers changes. An update draws the picture first and the overlays over it; some
 * of these are drawn in XOR, so they need a picture that has just been finished. The markers take
 * their corners from picture coordinates through InWindow, which follows zoom, scrolling and
 * turning. Two further helpers tell which part of a rectangle a point touches and make a scaled
 * copy of the composited document.
 */
#include "Source/DocumentView/Redraw.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerSettings.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/OutlineDialog.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/Core/Rectangles.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Display/LevelTables.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/DocumentView/Display/CanvasDisplay.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/DocumentView/Tools/StraightLines.h"
#include "Source/Fonts/TextDrawing.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/ShapeDisplay.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Shapes/ShapeTools.h"
#include "Source/Shell/MenuBar.h"
#include "Source/ToneEffects/TransferTables.h"

using Tessary::Umbrane::Tools::CToolSelector;

void update_canvas(UmbrEditArea& area) {
    const PortGuard port(GetWindowPort(area.GetWindow()));
    auto* tool = CToolSelector::GetCurrentTool();
    // The ghost has to go while the picture it was drawn over is still on the screen.
    if (area.IsCurrent()) tool->EraseGhost(&area, false);
    area.draw_gray_area();
    const OutlineDialog* outline = OutlineDialog::Over(area);
    // Drawing may stop early only when nobody depends on the whole picture. During full playback,
    // or with an outline to be put over it in XOR, it is drawn to the end.
    if (tool->IsDrawAbortable() && !full_playback && !outline) {
        // What waiting input keeps from being drawn comes with the next update, and the overlays with it.
        if (Region rest; draw_picture(area, nullptr, &rest)) {
            // Leaving here skips the overlays and the window's modified mark as well; the update
            // caused by this region makes up for both.
            InvalWindowRgn(area.GetWindow(), &rest);
            return;
        }
    } else {
        draw_picture(area, nullptr, nullptr);
    }
    draw_overlays(area);
    if (outline) outline->Xor();
    if (!area.vuvudAzo) UpdateWindowModification(area.GetWindow(), area.GetCanvas()->dirty);
}

void draw_overlays(UmbrEditArea& area) {
    canvas* doc = area.GetCanvas();
    const int16_t tool = CToolSelector::ChosenTool();
    const bool isFront = doc == canvas::main_buffer;
    if (isFront) {
        // The screen rectangle is worked out anew from the picture's, since zoom or scrolling may
        // have changed since the last drawing.
        area.screen_bounding_rect(&doc->effect_rect, &doc->effect_screen_rect);
        if (is_floating(doc) && tool == ToolNumber::LayerAdjuster) display_floater_selection_indicators(area, doc);
    }
    if (display_annotations) draw_annotations(area, doc);
    if (isFront) {
        if (is_shape_tool(tool)) shapes_update(area);
        if (tool == ToolNumber::PathAdjuster && frisket_hotspots_shown) toggle_frisket_hotspot_display(area);
    }
    // The rulers come after the marks on the picture and so cover what reaches into their bands;
    // the guides are drawn over both.
    if (doc->rulers && doc->rulers->shown) draw_rulers(area);
    if (doc->guides && doc->guides->shown) draw_guides(area);
    if (isFront) draw_segment_origin(area);
}

// The port is set in the initializer because the clip and the pen set in the body belong to
// whichever port is current.
DrawingOverPicture::DrawingOverPicture(const UmbrEditArea& area) : port_(GetWindowPort(area.GetWindow())) {
    Rect visible;
    clip_image_area(area, &visible);
    ClipRect(&visible);
    PenNormal();
}

// --- Selected layers

static Rect HandleAt(int h, int v) { return make_rect(v - 3, h - 3, v + 4, h + 4); }

void display_handle(int16_t h, int16_t v) {
    const Rect r = HandleAt(h, v);
    FrameRect(&r);
}

// Draws an angle outside each corner, one pixel clear of the area. Right and bottom coordinates
// lie one past the last pixel, hence + 1 there against - 2 at the left and top. The second line of
// an angle starts a pixel further on than the first one ends, because in XOR a pixel drawn twice
// would vanish. The corners must be named as they lie on the screen.
void display_boundingbox(Point topLeft, Point topRight, Point bottomLeft, Point bottomRight) {
    const auto line = [](int h, int v, int toH, int toV) {
        MoveTo(h, v);
        LineTo(toH, toV);
    };
    const auto [tl, tr, bl, br] = std::tuple{topLeft, topRight, bottomLeft, bottomRight};
    line(tl.h + 5, tl.v - 2, tl.h - 2, tl.v - 2);
    line(tl.h - 2, tl.v - 1, tl.h - 2, tl.v + 5);
    line(tr.h - 6, tr.v - 2, tr.h + 1, tr.v - 2);
    line(tr.h + 1, tr.v - 1, tr.h + 1, tr.v + 5);
    line(bl.h + 5, bl.v + 1, bl.h - 2, bl.v + 1);
    line(bl.h - 2, bl.v, bl.h - 2, bl.v - 6);
    line(br.h - 6, br.v + 1, br.h + 1, br.v + 1);
    line(br.h + 1, br.v, br.h + 1, br.v - 6);
}

namespace {

struct Corners {
    Point topLeft, topRight, bottomLeft, bottomRight;
};

// The eight numbers are pairs with x first, in the order top left, top right, bottom left, bottom
// right.
Corners InWindow(const UmbrEditArea& area, const Fixed (&picture)[8]) {
    Corners c;
    Point* points[] = {&c.topLeft, &c.topRight, &c.bottomLeft, &c.bottomRight};
    for (int i = 0; i < 4; ++i)
        area.picture_fixed_to_window_point(picture + 2 * i, points[i]);
    return c;
}

Corners InWindow(const UmbrEditArea& area, const Rect& r) {
    const Fixed left = r.left * kFixedOne, top = r.top * kFixedOne;
    const Fixed right = r.right * kFixedOne, bottom = r.bottom * kFixedOne;
    return InWindow(area, {left, top, right, top, left, bottom, right, bottom});
}

// The same ones, named as they lie in the window, where a turned page has others on top.
Corners AsShown(const Corners& c) {
    // The corners go round clockwise here, so turning the page is a rotation of the list. After a
    // quarter turn clockwise the picture's top edge runs down the screen, so down is positive and
    // quarters is 1. The last entry, the bottom left, then moves to the front, which is where the
    // window's top left is.
    std::array ring{c.topLeft, c.topRight, c.bottomRight, c.bottomLeft};
    const int across = c.topRight.h - c.topLeft.h, down = c.topRight.v - c.topLeft.v;
    // A page turned by some other angle is treated as the nearest quarter turn, judged by the
    // longer extent of its top edge.
    const bool level = std::abs(across) >= std::abs(down);
    const int quarters = level ? (across < 0 ? 2 : 0) : (down > 0 ? 1 : 3);
    std::rotate(ring.begin(), ring.end() - quarters, ring.end());
    return {ring[0], ring[1], ring[3], ring[2]};
}

// The source's corners, as its reference layer shows them.
Corners InWindow(const UmbrEditArea& area, const layer& reference) {
    const Rect& r = reference_source(&reference)->bounds;
    Fixed corners[] = {r.left, r.top, r.right, r.top, r.left, r.bottom, r.right, r.bottom};
    // The source's bounds are whole pixels and the transform works on 16.16 points, so they are
    // scaled first. Each pair is then changed in place.
    for (Fixed& value : corners)
        value *= kFixedOne;
    for (int i = 0; i < 8; i += 2)
        reference_to_instance(&reference.ref_transform, corners + i);
    return InWindow(area, corners);
}

// Like a shape's points.
void DrawHandle(int h, int v) {
    const Rect r = HandleAt(h, v);
    set_draw_color(0xFFFFFF);
    PaintRect(&r);
    set_draw_color(shapes_preferences.path_color);
    FrameRect(&r);
}

// At the corners and in the middle of the sides.
void DisplayHandles(Corners c) {
    // Right and bottom lie one past the last pixel, so those corners move back by one to put the
    // handles on the edge itself.
    for (Point* p : {&c.topRight, &c.bottomRight})
        p->h = static_cast<int16_t>(p->h - 1);
    for (Point* p : {&c.bottomLeft, &c.bottomRight})
        p->v = static_cast<int16_t>(p->v - 1);
    // The first corner is repeated at the end so that the fourth side has a second end for its
    // middle.
    const Point ring[] = {c.topLeft, c.topRight, c.bottomRight, c.bottomLeft, c.topLeft};
    for (int i = 0; i < 4; ++i) {
        DrawHandle(ring[i].h, ring[i].v);
        DrawHandle((ring[i].h + ring[i + 1].h) / 2, (ring[i].v + ring[i + 1].v) / 2);
    }
}

void DisplayItem(const UmbrEditArea& area, cruiser& item, bool alone) {
    const PenGuard pen;
    PenNormal();
    if (is_reference_layer(&item)) {
        // The handles of a reference layer appear only when it is the single selected item, and
        // the two marquee settings have no say in it.
        if (alone) DisplayHandles(InWindow(area, static_cast<const layer&>(item)));
        return;
    }
    const bool shapes = consists_of_shapes(&item);
    if (!(shapes ? display_shape_marquee : display_item_marquee)) return;
    if (shapes || item.kind == CruiserKind::Text) return DisplayHandles(InWindow(area, item.bounds));
    const Corners c = AsShown(InWindow(area, item.bounds));
    // XOR is set only after the branches with handles have returned, because handles are painted
    // in their own colours.
    PenMode(patXor);
    display_boundingbox(c.topLeft, c.topRight, c.bottomLeft, c.bottomRight);
}

} // namespace

void display_floater_selection_indicators(UmbrEditArea& area, cruiser_group* group) {
    const PortGuard port(GetWindowPort(area.GetWindow()));
    // This counts the whole document's selection and not the group's, so the answer stays the same
    // at each level of the recursion.
    const bool alone = count_selected_floaters(area.GetCanvas()) == 1;
    for (cruiser* item : listed<cruiser>(group->children)) {
        cruiser_group* inner = as_container(item);
        const bool isOpenGroup = item->kind == CruiserKind::Group && item->open;
        // An open group is represented by what is in it and gets no marks itself. A closed group
        // is marked as one item and its children are not visited. A layer with children can have
        // both: the children are walked, and then the layer is marked if it is selected.
        if (inner && (isOpenGroup || (item->kind == CruiserKind::Layer && !emptyqueue(&inner->children))))
            display_floater_selection_indicators(area, inner);
        if (isOpenGroup || !item->selected || item->is_hidden()) continue;
        DisplayItem(area, *item, alone);
    }
}

namespace {

// Items whose outlines, points or letters may show that they are chosen.
bool ShowsMoreThanMarks(cruiser& item) {
    if (is_reference_layer(&item) || annotations_in_group(item)) return true;
    return !(item.kind == CruiserKind::Group ? consists_of_image_layers(&item) : item.has_pixels());
}

} // namespace

// Picks the smallest redraw that will do: the whole document when masks or colour correction are
// involved, the floating selection for items that show more than marks, and otherwise only the
// eight spots where marks can be.
void inval_layer_choice(canvas* doc, cruiser* item) {
    if (!doc || !item || !doc->GetEditArea()) return;
    // Only the current layer's mask is shown, and only its colours are corrected in advance.
    if (is_layer_mask_visible(doc) || (item->layer_mask && item->layer_mask->visible) || !unity_transfer)
        return doc->Invalidate();
    // The document itself has no marks, but the check above comes first, as choosing it can still
    // change which mask is shown.
    if (item == doc) return;
    if (ShowsMoreThanMarks(*item)) return inval_floating_selection(doc, item);
    UmbrEditArea& area = *doc->GetEditArea();
    const Corners c = InWindow(area, item->bounds);
    const Point ring[] = {c.topLeft, c.topRight, c.bottomRight, c.bottomLeft, c.topLeft};
    // The spots must cover whatever the drawing code puts there. An angle reaches 6 pixels inwards
    // from its corner and a handle 3 to each side, so 8 leaves a little room; larger marks would
    // need a larger reach. The corners need no renaming for a turned page, because all four are
    // treated alike.
    constexpr int kReach = 8;
    for (int i = 0; i < 4; ++i)
        for (const auto& [h, v] : {std::pair<int, int>(ring[i].h, ring[i].v),
                                   std::pair((ring[i].h + ring[i + 1].h) / 2, (ring[i].v + ring[i + 1].v) / 2)}) {
            Rect mark;
            SetRect(&mark, h - kReach, v - kReach, h + kReach, v + kReach);
            area.InvalidateWindow(mark);
        }
}

void inval_layer_choices() {
    for_all_selected_floaters([](cruiser* item) { inval_layer_choice(canvas::main_buffer, item); });
}

// Gives 0 for a point out of reach or an empty rectangle, 9 for the inside, and 1 to 8 clockwise
// from the top left for corners and sides. The tolerance is in screen pixels, so it covers less of
// the picture as the zoom grows.
int16_t point_near_rect(const UmbrEditArea& area, Point window, const Rect& r, int16_t tolerance) {
    if (EmptyRect(&r)) return 0;
    Fixed p[2];
    area.window_point_to_picture_fixed(window, p);
    // The sums are 64 bits wide because an edge in 16.16 plus the reach can pass the 32-bit range.
    const int64_t reach = int64_t{area.one_pixel()} * tolerance;
    const int64_t left = r.left * int64_t{kFixedOne}, right = r.right * int64_t{kFixedOne};
    const int64_t top = r.top * int64_t{kFixedOne}, bottom = r.bottom * int64_t{kFixedOne};
    if (p[0] < left - reach || p[0] > right + reach || p[1] < top - reach || p[1] > bottom + reach) return 0;
    // Rows: top, between, bottom; columns: left, between, right.
    constexpr int16_t kCodes[3][3] = {{1, 2, 3}, {8, 9, 4}, {7, 6, 5}};
    const auto third = [reach](Fixed at, int64_t near, int64_t far) {
        // With edges at 100 and 200 and a reach of 4, a point at 103 is at the near edge, 104 is
        // between, and 196 is at the far one. The near edge is asked first, so it wins in a
        // rectangle too narrow for a middle.
        return at < near + reach ? 0 : at >= far - reach ? 2 : 1;
    };
    return kCodes[third(p[1], top, bottom)][third(p[0], left, right)];
}

// --- A reduced copy

PixMapHandle canvas_to_pixmap(canvas* doc, int16_t* rows, int16_t* columns, double* scale, int32_t maxBytes) {
    // The checks come before anything is written. Later, rows, columns and scale are set before
    // the map is made, so they are filled in even if that fails and the result is null.
    if (!doc || !rows || !columns || !scale) return nullptr;
    const double bytes = 4.0 * doc->height * doc->width;
    // The square root shares the reduction between both sides. A document of 1000 by 800 takes
    // 3,200,000 bytes; for a limit of 800,000 the factor is 0.5, the copy is 500 by 400 and the
    // scale 2. A limit below 1 means full size, while one above the document's size enlarges it.
    const double factor = maxBytes < 1 ? 1 : std::sqrt(maxBytes / bytes);
    *rows = std::max<int16_t>(1, RoundHalfAway<int16_t>(doc->height * factor));
    *columns = std::max<int16_t>(1, RoundHalfAway<int16_t>(doc->width * factor));
    *scale = 1 / factor;
    // Room for the copy and for one full line of the document, at 4 bytes a pixel, multiplied in
    // 64 bits.
    RIP_memory_prep((uint64_t{static_cast<uint16_t>(*rows)} * static_cast<uint16_t>(*columns) + doc->width) * 4);
    const PixMapHandle map = make_pixmap(*rows, *columns);
    if (!map) return nullptr;
    std::vector<uint32_t> line(static_cast<size_t>(doc->width));
    // Rounding may land one past the end, so the result is capped. With a factor of 2 and a size
    // of 800, place 1599 gives 799.5, which rounds to 800 and becomes 799.
    const auto nearest = [factor](int at, int size) { return std::min(RoundHalfAway(at / factor), size - 1); };
    for (int y = 0; y < *rows; ++y) {
        // Each row of the copy composites one whole line of the document and then picks its pixels
        // from it; nothing is averaged.
        pb_get_composited(doc, static_cast<int16_t>(nearest(y, doc->height)), 0, doc->width, line.data(), false);
        auto* out = reinterpret_cast<uint32_t*>(GetPixBaseAddr(map) + int64_t{y} * GetPixRowBytes(map));
        for (int x = 0; x < *columns; ++x)
            out[x] = line[static_cast<size_t>(nearest(x, doc->width))];
    }
    return map;
}
