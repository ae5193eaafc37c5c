/*
 * Makes layers: empty ones for the New Layer command, copies of existing items, and image layers
 * from a drawing or from the document. Duplication starts in duplicate_cruiser, which sends each
 * kind of item to its own copier; groups and pixel layers call it again for their children, so a
 * whole tree is copied depth first. Pixels travel row by row between two pictures whose origins
 * may differ, and paths, annotations and selection bounds are then moved by that difference, so
 * both origins must be right before anything is copied. A copy that fails part way is disposed of,
 * and null goes up to the caller.
 */
#include "Source/CanvasOps/Layers/FloatingLayers.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Drawing/Images.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Selection.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Text/TextLayer.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourLayer.h"

namespace {

using PlaneOf = picture_database picture::*;
// copy_planes uses this table twice, to count the planes and to copy them, so the two passes
// agree. convert_layer_to_floater has a shorter list of its own, without wet_plane.
constexpr PlaneOf kPlanes[] = {&picture::color_plane, &picture::wet_plane, &picture::digital_wet_plane,
                               &picture::mosaic_plane, &picture::depth_plane};

// Puts the item's planes where its bounds are.
void place(picture* item, const Rect& bounds) {
    // The origin stays and the offset follows from it, so that origin plus offset is the position
    // on the page: bounds.left 120 with origin_h 16 gives offset_h 104.
    item->bounds = bounds;
    item->offset_h = static_cast<int16_t>(bounds.left - item->origin_h);
    item->offset_v = static_cast<int16_t>(bounds.top - item->origin_v);
}

// Solves the same sum as place, but for the origin: bounds.left 120 less offset_h 104 gives
// origin_h 16. The stored origin is overwritten, so bounds and offset must agree when this is
// called.
void find_origin(picture* item) {
    item->origin_h = static_cast<int16_t>(item->bounds.left - item->offset_h);
    item->origin_v = static_cast<int16_t>(item->bounds.top - item->offset_v);
}

// Copies the rows of the source's bounds from all its planes; false when the user stops it or memory runs out.
bool copy_planes(picture* from, picture* to) {
    const int height = RectHeightOf(from->bounds), width = RectWidthOf(from->bounds);
    // The planes are counted first because progress runs over the rows of all of them: 200 rows in
    // 3 planes make 600 steps, and row 50 of the second plane stands at 250 of 600.
    int planes = 0, done = 0;
    for (PlaneOf plane : kPlanes)
        planes += (from->*plane).valid();

    constexpr int16_t kDuplicating = 230;
    const ProgressScope progress(kDuplicating);
    bool finished = true;
    std::vector<uint32_t> row(std::max(width, 0));
    for (PlaneOf plane : kPlanes) {
        picture_database &source = from->*plane, &copy = to->*plane;
        if (!source.valid() || !finished) continue;
        // A plane that the target lacks is made at the target's full size, not just at that of the
        // bounds. If that fails, finished becomes false and the remaining planes are skipped.
        if (!copy.valid()) {
            picture_database::new_database(copy, to, to->width, to->height, source);
            finished = copy.valid();
        }
        for (int y = 0; y < height && finished; ++y) {
            source->pb_get(from->origin_v + y, from->origin_h, width, row.data());
            copy->pb_put(to->origin_v + y, to->origin_h, width, row.data());
            // wk_fraction answers true when the user stops, hence the negation. The caller then
            // gets false, just as when memory has run out, and has to dispose of the half-filled
            // copy.
            finished = !wk_fraction(++done / (static_cast<double>(height) * planes), true);
        }
    }
    return finished;
}

// What a picture carries besides pixels, moved by the distance between the two origins.
void copy_belongings(picture* from, picture* to) {
    // Paths and selection lie in the coordinates of the planes, not of the page. From origin 16 to
    // origin 0 the distance is -16, so what stood at x 40 in the source stands at 24 in the copy.
    const int dh = to->origin_h - from->origin_h, dv = to->origin_v - from->origin_v;
    to->selection_masks = from->selection_masks;
    to->selection_inverted = from->selection_inverted;
    to->selection_bounds = from->selection_bounds;
    OffsetRect(&to->selection_bounds, dh, dv);
    if (!emptyqueue(&from->friskets)) {
        copy_frisket_queue(&to->friskets, &from->friskets);
        const Fixed by[2] = {dh * kFixedOne, dv * kFixedOne};
        translate_frisket_queue(&to->friskets, by);
    }
    if (!emptyqueue(&from->annotations)) {
        copy_annotations(to, from);
        translate_annotations(to, static_cast<int16_t>(dh), static_cast<int16_t>(dv));
    }
}

// The source is shared, not copied, so the new layer must be counted as one more user: through
// share_pyramid for kind 2, through use_count for the others. Without this, the first of the two
// layers to go would take the source from the other.
void copy_reference(layer* from, layer* to) {
    if (!from->is_reference()) return;
    to->floating = true; // only floating layers hold a source, and let go of it
    to->ref_kind = from->ref_kind;
    to->ref_interpolation = from->ref_interpolation;
    to->ref_shown = from->ref_shown;
    to->ref_retain_mask = from->ref_retain_mask;
    to->ref_transform = from->ref_transform;
    to->ref_source = from->ref_source;
    to->ref_pyramid = from->ref_pyramid;
    if (from->ref_kind == 2)
        share_pyramid(to->ref_pyramid);
    else
        ++to->ref_source->use_count;
}

bool duplicate_children(cruiser_group* from, cruiser_group* to, const Rect* r) {
    const bool shows_rest = from->is_document || !from->is_hidden(); // the copy of what is hidden as a whole shows
    for (cruiser* child : listed<cruiser>(from->children)) {
        Rect place_of_child = child->bounds;
        // r is the new place of the parent, so a child moves by the same distance: with the
        // parent's left at 100, r at 130 and the child at 110, the child's rectangle starts at
        // 140.
        if (r) OffsetRect(&place_of_child, r->left - from->bounds.left, r->top - from->bounds.top);
        cruiser* copy = duplicate_cruiser(child, r ? &place_of_child : nullptr);
        if (!copy) return false;
        // Appending keeps the order of the children. The copy belongs to the new parent from here
        // on, so when a later child fails the caller has just the parent to dispose of.
        insqueue(to->children.prev, copy);
        if (child->is_hidden() && shows_rest)
            for (cruiser* item : with_members(copy))
                item->flags |= kCruiserHidden;
    }
    return true;
}

// Wet layers are made by their own classes, because duplicate_pixels later casts the copy to them.
// `into` counts only for other kinds and only without r; with r the picture is made over that
// rectangle of the document.
layer* make_copy_target(layer* into, const layer* item, const Rect* r) {
    canvas* doc = canvas::main_buffer;
    const Rect* area = r ? r : &item->bounds;
    switch (item->kind) {
    case CruiserKind::LiquidInk: {
        liquid_ink_layer* ink = liquid_ink_layer::Create(doc, area);
        if (ink) ink->parameters = static_cast<const liquid_ink_layer*>(item)->parameters;
        return ink;
    }
    case CruiserKind::WaterColor:
        return water_color_layer::Create(doc, area);
    default:
        break;
    }
    const uint32_t background = item->color_plane->GetConstValue();
    if (r) return make_floating_picture(doc, r, background);
    const auto height = static_cast<int16_t>(RectHeightOf(item->bounds));
    const auto width = static_cast<int16_t>(RectWidthOf(item->bounds));
    return into ? make_picture_scrap(into, height, width, background) : make_picture_scrap(height, width, background);
}

// Builds the copy in a fixed order: the source's origin, a target, its place, then pixels and
// children, and only after these the properties and belongings, which need the final origins. The
// caller adds name, note and layer mask.
layer* duplicate_pixels(layer* into, layer* item, const Rect* r) {
    find_origin(item);
    layer* copy = make_copy_target(into, item, r);
    if (!copy) return nullptr;
    copy->kind = item->kind;
    place(copy, item->bounds);
    if (!copy_planes(item, copy) || !duplicate_children(item, copy, r)) {
        dispose_cruiser(copy);
        return nullptr;
    }
    copy->properties() = *item;
    copy->feather = item->feather;
    copy->feather_state = item->feather_state;
    copy->selection_pixels = item->selection_pixels;
    // The copy gets a DigitalWet object of its own, since two layers must not own the same one.
    // Its wet area is then set again for the copy.
    if (item->digital_wet) copy->digital_wet = new DigitalWet(*item->digital_wet);
    if (copy->digital_wet) copy->digital_wet->SetWetRect(copy);
    copy_belongings(item, copy);
    copy_reference(item, copy);
    if (copy->kind == CruiserKind::WaterColor)
        static_cast<water_color_layer*>(copy)->FindWater(static_cast<water_color_layer*>(item)->Ways());
    if (r && copy->kind != CruiserKind::Layer) normalize_layer_border(copy); // to be painted on all over the page
    if (copy->kind == CruiserKind::LiquidInk && r) // where it was cut, its edge lies beyond its bounds
        static_cast<liquid_ink_layer*>(copy)->m2d_draw_R(nullptr);
    return copy;
}

// The bounds are computed first because duplicate_children measures the shift of each child from
// them, and those stored in the group may be out of date.
cruiser_group* duplicate_group(cruiser_group* item, const Rect* r) {
    compute_group_rect(item);
    cruiser_group* copy = make_empty_cruiser_group();
    if (!copy) return nullptr;
    copy->open = item->open;
    if (duplicate_children(item, copy, r)) return copy;
    dispose_cruiser(copy);
    return nullptr;
}

// The rows of a drawing from `top` on, on white paper.
void draw_rows(PicHandle drawing, int top, int count, int width, std::vector<uint32_t>& pixels) {
    std::ranges::fill(pixels, 0x00FFFFFF);
    const Rect area{0, 0, static_cast<int16_t>(count), static_cast<int16_t>(width)};
    GWorldPtr world = nullptr;
    if (NewGWorldFromPtr(&world, kPixelFormatARGB, &area, nullptr, nullptr, 0, reinterpret_cast<Ptr>(pixels.data()),
                         4 * width) == noErr) {
        const PortGuard port(world);
        Rect whole = (*drawing)->picFrame;
        // Moves the drawing up so that its row `top` falls on the first row of the band: for top
        // 128 the frame starts at -128, and the world clips the rest.
        OffsetRect(&whole, -whole.left, -whole.top - top);
        DrawPicture(drawing, &whole);
    }
    if (world) DisposeGWorld(world);
    // Drawing may leave anything in the top byte, so it is cleared again and the pixels match the
    // white paper of the fill.
    for (uint32_t& pixel : pixels)
        pixel &= 0xFFFFFF;
}

} // namespace

// Returns the queue element after which a new layer is linked. Without a current layer that is the
// list's head, so the new one comes first, below all others. If the current layer floats on
// another layer, the new one follows that container instead of joining it; inside a group it
// follows the current one and becomes a member.
queue* place_above_current(canvas* doc) {
    cruiser* current = doc->current_layer;
    if (!current) return &doc->children;
    cruiser_group* container = find_tightest_enclosing_group(doc, current);
    const bool inside_layer = container && container != doc && container->kind == CruiserKind::Layer;
    return inside_layer && current->kind == CruiserKind::Layer ? static_cast<cruiser*>(container) : current;
}

// Nothing is recorded or opened for undo until the layer exists, so a null result leaves the
// document as it was. An item that is not placed above the current one goes to the end of the
// list, which is the top.
layer* create_floater(canvas* doc, int x, int y, int width, int height, bool water, bool above_current, uint32_t color,
                      bool select) {
    const Rect r{static_cast<int16_t>(y), static_cast<int16_t>(x), static_cast<int16_t>(y + height),
                 static_cast<int16_t>(x + width)};
    layer* item = water ? water_color_layer::Create(doc, &r) : make_floating_picture(doc, &r, color);
    if (!item) return nullptr;
    const bool undoable = init_operations_undo(token_create_floater);

    item->level = 1;
    place(item, r);
    item->opacity = 65535;
    item->mask_on = true;
    if (water) item->method = 1;
    name_this_layer(item);

    // The place must be found before the deselection below, as it depends on current_layer.
    insqueue(above_current ? place_above_current(doc) : doc->children.prev, item);
    if (above_current && doc->current_layer) deselect_floater(doc, false);
    if (undoable) add_undo_insert(item, nullptr);
    rec_create_floater(r, water, above_current);
    if (select) {
        select_floater(doc, item, {.show_tool_state = true});
        if (!water && color >> 24 != 255) inval_floating_selection(doc, item);
    }
    return item;
}

// A rectangular selection gives the area by effect_rect. One of another form gives its bounds, but
// only while a layer is current; otherwise, or when the area is empty, the layer covers the whole
// document.
void do_new_floater(bool water, bool above_current, uint32_t color) {
    constexpr int16_t kNotMade = 590;
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    bool is_rect = false;
    const bool outlined = is_selection(doc, &is_rect) && doc->current_layer;
    Rect r = is_rect ? doc->effect_rect : outlined ? doc->selection_bounds : doc->whole();
    if (EmptyRect(&r)) r = doc->whole();
    if (!create_floater(doc, r.left, r.top, RectWidthOf(r), RectHeightOf(r), water, above_current, color, true))
        stop_alert(kNotMade);
}

namespace {

// The members are 16 bits wide, the flag included, because the table below reads and writes each
// as a short at its offset.
struct floater_place {
    int16_t x = 0, y = 0, width = 0, height = 0;
    int16_t above_current = false; // else on top of all
};
constexpr double kFarthest = 32767;
constexpr token_field kFloaterPlace[] = {
    {"x", kShortField, offsetof(floater_place, x), -kFarthest, kFarthest, {188}},
    {"y", kShortField, offsetof(floater_place, y), -kFarthest, kFarthest, {189}},
    {"width", kShortField, offsetof(floater_place, width), 1, kFarthest, {325}},
    {"height", kShortField, offsetof(floater_place, height), 1, kFarthest, {326}},
    {"above_current", kShortField, offsetof(floater_place, above_current), 0, 1, {0, list_row::kNone}, true},
};

} // namespace

void rec_create_floater(const Rect& r, bool water, bool above_current) {
    const floater_place place{r.left, r.top, static_cast<int16_t>(RectWidthOf(r)),
                              static_cast<int16_t>(RectHeightOf(r)), above_current};
    rec_fields(token_create_floater, kFloaterPlace, &place, water);
}

// Played back, a new layer goes where the command would put it now.
bool proc_create_floater(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    floater_place place;
    if (!handle_fields(token_create_floater, kFloaterPlace, &place, mode, channel, header, cursor, alternate))
        return false;
    // x, y, width and height are read but have no part in playing. Whether it is a water layer
    // comes from the token's alternate flag, where rec_create_floater put it.
    if (mode == kPlayMode) do_new_floater(header->flags & kAlternateToken, place.above_current, kClearPixel);
    return true;
}

cruiser* duplicate_cruiser(cruiser* item, const Rect* r) { return duplicate_cruiser(nullptr, item, r); }

cruiser* duplicate_cruiser(layer* into, cruiser* item, const Rect* r) {
    const canvas* doc = canvas::main_buffer;
    // Making pictures over a rectangle needs the active document; without one r is dropped and the
    // copy gets a picture of its own size.
    if (!doc) r = nullptr;
    cruiser* copy = nullptr;
    switch (item->kind) {
    case CruiserKind::Group:
        copy = duplicate_group(static_cast<cruiser_group*>(item), r);
        break;
    case CruiserKind::Shape:
        copy = copyshape(static_cast<shape*>(item));
        break;
    case CruiserKind::Text:
        copy = copytext(static_cast<text_cruiser*>(item));
        break;
    case CruiserKind::Plugin:
        copy = pf_copy(static_cast<cruiser_plugin*>(item));
        break;
    default:
        // The document itself cannot be duplicated this way: copy stays null and so does the
        // result. create_layer_from_canvas serves that case.
        if (!item->is_document) copy = duplicate_pixels(into, static_cast<layer*>(item), r);
    }
    if (!copy) return nullptr;
    if (item->note) copy->AddNote(item->note.get());
    copy->bounds = item->bounds;
    p32strcpy(copy->name, item->name);
    if (item->layer_mask) copy_layer_mask(item, copy);
    return copy;
}

layer* create_layer_from_canvas(canvas* doc) {
    layer* copy = make_layer_over(doc, doc->bounds);
    if (!copy) return nullptr;
    // The document may have an origin of its own, so it is found before the planes are read. What
    // follows runs as in duplicate_pixels, except that the document has no layer properties to
    // hand on.
    find_origin(doc);
    if (!copy_planes(doc, copy) || !duplicate_children(doc, copy, nullptr)) {
        dispose_cruiser(copy);
        return nullptr;
    }
    copy->method = 8;
    copy_belongings(doc, copy);
    if (doc->note) copy->AddNote(doc->note.get());
    p32strcpy(copy->name, doc->name);
    return copy;
}

void set_piece_properties(canvas& doc, const picture& source, layer& piece) {
    // The document is not a layer, so the cast fails for it and its paint gets plain values: full
    // opacity, mask on, and a depth method chosen for the document.
    if (const auto* from = dynamic_cast<const layer*>(&source)) return void(piece.properties() = *from);
    piece.mask_on = true;
    piece.opacity = UINT16_MAX;
    piece.depth_method = depth_method_of_piece(doc);
}

void convert_layer_to_floater(layer* item) {
    recompute_mask_bounds(item, false);
    find_origin(item);
    const int height = RectHeightOf(item->bounds), width = RectWidthOf(item->bounds);
    // Rounds up to whole tiles: one pixel more than a multiple of kTileSide already needs another
    // tile.
    const int rows = (height + kTileSide - 1) / kTileSide, columns = (width + kTileSide - 1) / kTileSide;
    std::vector<uint32_t> row(width);
    for (PlaneOf plane :
         {&picture::color_plane, &picture::depth_plane, &picture::digital_wet_plane, &picture::mosaic_plane}) {
        picture_database& db = item->*plane;
        if (!db.valid()) continue;
        const int all = db->GetXTiles() * kTileSide, all_rows = db->GetYTiles() * kTileSide;
        std::vector<uint32_t> moved(all);
        // Rows are moved within the same plane. Going from the top down, each is read at or below
        // the row it is written to, so none is overwritten before it has been read. What lies
        // beyond the bounds is filled with the plane's constant value.
        for (int y = 0; y < all_rows && (item->origin_h > 0 || item->origin_v > 0); ++y) {
            std::fill(moved.begin(), moved.end(), db->GetConstValue());
            if (y < height) db->pb_get_extended(item->origin_v + y, item->origin_h, width, moved.data());
            db->pb_put(y, 0, all, moved.data());
        }
        if (db->GetYTiles() > rows || db->GetXTiles() > columns)
            RIP_resize_database(db, 0, 0, rows - db->GetYTiles(), columns - db->GetXTiles());
    }
    // The planes now begin at the bounds, so the origin is zero and the offset equals the position
    // on the page.
    item->height = static_cast<int16_t>(height);
    item->width = static_cast<int16_t>(width);
    item->origin_h = item->origin_v = 0;
    item->offset_h = item->bounds.left;
    item->offset_v = item->bounds.top;
    item->floating = false;
}

layer* convert_PICT_to_floater(PicHandle pic) {
    if (!pic) return nullptr;
    const Rect frame = (*pic)->picFrame;
    const int height = RectHeightOf(frame), width = RectWidthOf(frame);
    constexpr int kMostPixels = 16000000;
    if (height < 2 || width < 2 || height * width > kMostPixels) return nullptr;
    const Rect bounds{0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)};
    layer* item = make_layer_over(canvas::main_buffer, bounds);
    if (!item) return nullptr;

    constexpr int kBandBytes = 512000;
    // The drawing is rendered in bands to limit memory. A width of 1000 gives 512000 / 4000 = 128
    // rows, so a height of 300 takes bands of 128, 128 and 44.
    const int rows = std::clamp(kBandBytes / (4 * width), 1, height);
    std::vector<uint32_t> band(static_cast<size_t>(rows) * width);
    {
        constexpr int16_t kDrawing = 66;
        const ProgressScope progress(kDrawing);
        for (int top = 0; top < height; top += rows) {
            const int count = std::min(rows, height - top);
            draw_rows(pic, top, count, width, band);
            for (int y = 0; y < count; ++y)
                item->color_plane->pb_put(item->origin_v + top + y, item->origin_h, width,
                                          &band[static_cast<size_t>(y) * width]);
            wk_fraction(static_cast<double>(top + count) / height, false);
        }
    }
    // The drawing is consumed on success only. Wherever null is returned above, it still belongs
    // to the caller.
    KillPicture(pic);
    item->opacity = 65535;
    Str255 name;
    GetIndString(name, kMessageList, 357);
    p32strcpy(item->name, name);
    return item;
}
