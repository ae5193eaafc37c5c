/*
 * Brings one dab into the tiles of a picture. Each store procedure goes through store, which
 * refreshes the offsets for the dab, finds its rectangle and starts a walk of a certain kind. The
 * walk takes its planes from plan_walk, locks the tiles at each place and hands them to a tile
 * procedure. That one opens the planes for a change, with their undo copies, and calls the pixel
 * procedure in force. The brush definition, the brush state and the pixel procedures are globals,
 * so they must be set before a dab is stored.
 */
#include "RIPLib/Source/BrushEngine/TileWalk.h"
#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Memory.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/BrushEngine/StrokeEdge.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

#include <algorithm>

// One value serves the whole dab, so all its tiles work against the same ground. It outlives the
// dab: where update_z_average returns early, the value of an earlier dab still holds.
Fixed z_average = 0;

namespace {

// A mask plane of its own has one byte for a pixel where colour has four, so a tile row of 240
// colour pixels holds 960 mask pixels. The height stays 240.
constexpr int kPackedTileWidth = 4 * kTileSide;

// The digital-wet walk and the walk over all planes don't come here, so they leave the state as
// their caller set it.
void set_mask_layout(BrushStateRec* state, int16_t stride, int16_t offset) {
    if (!state) return;
    state->mask_stride = stride;
    state->mask_offset = offset;
}

// Chooses the databases of a walk and the tile width; false when there is nothing to paint.
bool plan_walk(const contextinfo& context, tileinfo& info) {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    const PictureView picture = glbFunc.view_picture(context.picture);
    const bool mask_is_painted = painted_mask().kind != MaskKind::Image;
    info.kind = context.kind;
    info.width = info.height = kTileSide;
    // Slots that a kind doesn't fill stay null, and the walk then gives a null tile for them. What
    // a slot means depends on the kind, so the tile procedures must name the same planes when they
    // save.
    info.db[0] = picture.color;

    switch (context.kind) {
    case WalkKind::Color:
        set_mask_layout(context.state, 4, 0);
        if (!brush.is_digital_wet_brush()) return info.db[0] && !mask_is_painted;
        info.db[3] = picture.digital_wet;
        glbFunc.touch_digital_wet(context.picture);
        return info.db[0];
    case WalkKind::WaterColor:
        set_mask_layout(context.state, 4, 0);
        // Slot 1 holds depth instead of wet paint for the method that removes density.
        // wet_store_tile_proc and eraser_store_tile_proc make the same choice for the undo copy;
        // change them together.
        info.db[1] = brush.pen_type == PenMethod::WetRemoveDensity ? picture.depth : picture.wet;
        info.db[2] = brush.is_liquid_ink_brush() ? picture.wet : picture.digital_wet;
        return info.db[0] && info.db[1] && info.db[2] && !mask_is_painted;
    case WalkKind::Mask: {
        const MaskView mask = painted_mask();
        if (mask.has_own_plane()) {
            info.db[0] = mask.plane;
            info.width = kPackedTileWidth;
            set_mask_layout(context.state, 1, 0);
        } else {
            // Without a plane of its own the mask lies in the fourth byte of each colour pixel:
            // stride 4, offset 3. The planes come from the main drawing picture, whatever picture
            // the request names.
            info.db[0] = glbFunc.view_picture(*glbUmbrane.main_drawing_picture).color;
            set_mask_layout(context.state, 4, 3);
        }
        return info.db[0] && mask.kind <= MaskKind::LayerMask;
    }
    case WalkKind::DigitalWet:
        // The digital-wet plane takes slot 0, so its tiles also set the limits of the walk. The
        // colour plane must exist but isn't visited.
        info.db[0] = picture.digital_wet;
        return picture.color && info.db[0];
    case WalkKind::Depth:
        set_mask_layout(context.state, 4, 0);
        info.db[2] = picture.depth;
        return info.db[0] && info.db[2] && !mask_is_painted;
    case WalkKind::AllPlanes:
        info.db[1] = picture.wet;
        info.db[2] = picture.depth;
        info.db[3] = picture.digital_wet;
        // Only colour is required; the eraser skips the planes that are null.
        return info.db[0];
    default:
        return false;
    }
}

} // namespace

void for_all_tiles_touching_rect(contextinfo* context, PerTileProc proc) {
    tileinfo info;
    if (!plan_walk(*context, info)) return;
    const Rect& rect = *context->rect;
    // Division rounds towards zero, so a rectangle that ends at 0 would give (0 - 1) / 240 = 0 and
    // wrongly visit the first tile.
    if (rect.right <= 0 || rect.bottom <= 0) return;
    const int columns = info.db[0]->GetXTiles(), rows = info.db[0]->GetYTiles();
    const int first_column = std::max(rect.left / info.width, 0), first_row = std::max(rect.top / kTileSide, 0);
    // The right edge is exclusive. From 230 to 240 only column 0 is visited, as 239 / 240 is 0;
    // from 230 to 250 columns 0 and 1 are.
    const int last_column = std::min((rect.right - 1) / info.width, columns - 1);
    const int last_row = std::min((rect.bottom - 1) / kTileSide, rows - 1);

    for (int row = first_row; row <= last_row; ++row) {
        for (int column = first_column; column <= last_column; ++column) {
            for (int i = 0; i < 4; ++i) {
                info.tile[i] = info.db[i] ? info.db[i]->load_tile(column, row, false, false) : nullptr;
                if (info.tile[i]) info.tile[i]->Lock();
            }
            info.h = static_cast<int16_t>(column * info.width);
            info.v = static_cast<int16_t>(row * kTileSide);
            info.col = static_cast<int16_t>(column);
            info.row = static_cast<int16_t>(row);
            proc(context, &info);
            // Unlocks what the record holds now, so a procedure must not replace its tile
            // pointers.
            for (ITile* tile : info.tile)
                if (tile) tile->Unlock();
        }
    }
}

void move_roundings_on() {
    constexpr size_t kDabsApart = 118;
    // The numbers themselves are dropped; the call is made to move the shared sequence on.
    RIP::RRandomData::instance()->get_airrand_run(kDabsApart);
}

bool open_tile(tileinfo* info, int i, PictureLayerType copy, bool may_skip_saving) {
    if (!info->tile[i]) return false;
    canvas* document = *glbUmbrane.main_drawing_buffer;
    // Once the document counts as saved, tiles open without an undo copy, unless the caller
    // forbids that, as painted masks do.
    const bool save = *glbUmbrane.main_drawing_undo &&
                      !(may_skip_saving && document && glbFunc.view_document(document).saved_for_undo);
    return touch_for_paint(info->db[i], info->col, info->row, save ? glbFunc.undo_plane(document, copy) : nullptr,
                           save);
}

namespace {

void run_tile_proc(TileProc proc, const contextinfo& context, tileinfo* info) {
    // The dab's corner seen from the tile, negative where the dab began in an earlier one: a left
    // edge at 230 gives 230 in column 0 and -10 in column 1.
    const auto h = static_cast<int16_t>(context.rect->left - info->h);
    const auto v = static_cast<int16_t>(context.rect->top - info->v);
    proc(context.pen, {.v = v, .h = h}, info, context.picture, context.state);
}

bool lands_on(picture* target, const Rect& rect) {
    int16_t width, height;
    glbFunc.zelkGetPictureSize(target, width, height);
    return rect.top < height && rect.bottom >= 0 && rect.left < width && rect.right >= 0;
}

// The depth store lets the marker stay, so where a dab goes down in both colour and depth, only
// the colour store moves it.
enum class CloneMarker { Follows, Stays };

void store(const pen_header* dab, Point point, picture* target, BrushStateRec* state, int16_t kind, PerTileProc proc,
           CloneMarker marker = CloneMarker::Follows) {
    // This and both offset updates come before the test of the bounds, so a dab beside the picture
    // moves them on as well.
    move_roundings_on();
    update_clone_offsets(point, false);
    update_grain_offsets();
    Rect rect;
    get_pen_rect(dab, point, &rect);
    if (!lands_on(target, rect)) return;
    if (state->clone_color && marker == CloneMarker::Follows) glbFunc.clone_screen_update(point);
    glbFunc.zelkTouchCanvas();
    if (kind == WalkKind::Depth) {
        if (!impastovectorproc || !glbFunc.view_picture(target).depth) return;
        // Measured before the walk, while the dab's own paint can't yet raise the ground.
        update_z_average(target, point);
    }
    contextinfo context{.picture = target, .kind = kind, .rect = &rect, .state = state, .pen = dab};
    for_all_tiles_touching_rect(&context, proc);
}

// Wet paint that will not diffuse is frozen where it lands.
void set_frozen_bit(BrushStateRec* state) { state->digital_wet = glbUmbrane.bdef->post_diffuse <= 0 ? 2 : 0; }

bool is_water_color_layer(picture* target) {
    return target && glbFunc.view_picture(target).kind == CruiserKind::WaterColor;
}

} // namespace

void update_z_average(picture* target, Point point) {
    // With a painted radius of 10 the average reaches 6.6 pixels.
    const Fixed radius = to_fixed(0.66 * glbUmbrane.bdef->painted_radius());
    if (pBSR->mask_mode == MaskMode::Unmasked) {
        z_average = static_cast<Fixed>(glbFunc.load_averaged_pixel_depth(target, point.h, point.v, radius));
        return;
    }
    // The ground that a selection protects would pull a dent into the paint that runs up to it. So a place there counts
    // as the one opposite, and beyond the edge the average stays.
    const auto is_selected = [](Point place) {
        const Point there = to_document(place);
        return gives_off_paint(there.h, there.v);
    };
    if (!is_selected(point)) return;
    // Depth is the low 16 bits of the pixel; the rest is masked off.
    const auto depth_at = [target](Point place) {
        return static_cast<Fixed>(glbFunc.load_pixel_layer(target, kDepthPlane, place.h, place.v) & 0xFFFF);
    };
    const auto beside = [point](int v, int h) {
        return Point{.v = static_cast<int16_t>(point.v + v), .h = static_cast<int16_t>(point.h + h)};
    };
    // Half the radius, rounded to whole pixels: 6.6 gives 3.3 and so 3. Below a radius of 1 it is
    // 0, and all five samples fall on the point itself.
    const int away = (radius / 2 + 0x8000) >> 16;
    Fixed sum = depth_at(point);
    for (const auto& [v, h] : {std::pair{0, away}, {0, -away}, {away, 0}, {-away, 0}}) {
        const Point place = beside(v, h), opposite = beside(-v, -h);
        // Where neither side is selected the centre counts again, so there are always five
        // samples. With 400 at the centre, above and below, 500 on the left and the right
        // protected, the right counts as 500 and the average is 440.
        sum += depth_at(is_selected(place) ? place : is_selected(opposite) ? opposite : point);
    }
    z_average = sum / 5;
}

// The store procedures share one signature, so that they can stand in for each other. The exact
// position goes unused here; the whole pixel places the dab.
void pen_store(const pen_header* dab, Point point, const FixedPoint*, picture* target, BrushStateRec* state) {
    store(dab, point, target, state, WalkKind::Color, pen_store_tile_proc);
}
void pen_depth_store(const pen_header* dab, Point point, const FixedPoint*, picture* target, BrushStateRec* state) {
    store(dab, point, target, state, WalkKind::Depth, pen_depth_store_tile_proc, CloneMarker::Stays);
}
void pen_mask_store(const pen_header* dab, Point point, const FixedPoint*, picture* target, BrushStateRec* state) {
    store(dab, point, target, state, WalkKind::Mask, pen_mask_store_tile_proc);
}
void wet_store(const pen_header* dab, Point point, const FixedPoint*, picture* target, BrushStateRec* state) {
    // Replaces the whole field, with 2 or 0, and must come before the walk, whose pixel procedure
    // receives this state.
    set_frozen_bit(state);
    if (is_water_color_layer(target)) store(dab, point, target, state, WalkKind::WaterColor, wet_store_tile_proc);
}
void digital_wet_store(const pen_header* dab, Point point, const FixedPoint*, picture* target, BrushStateRec* state) {
    set_frozen_bit(state);
    // Slot 3 is filled only for digital-wet brushes; with others the tile procedure finds no tile
    // there and paints nothing.
    store(dab, point, target, state, WalkKind::Color, digital_wet_store_tile_proc);
}
void eraser_store(const pen_header* dab, Point point, const FixedPoint*, picture* target, BrushStateRec* state) {
    const bool water_color = is_water_color_layer(target);
    if (water_color) set_frozen_bit(state);
    store(dab, point, target, state, water_color ? WalkKind::WaterColor : WalkKind::AllPlanes, eraser_store_tile_proc);
}

void pen_store_tile_proc(contextinfo* context, tileinfo* info) {
    if (open_tile(info, 0, kColorPlane)) run_tile_proc(tileproc, *context, info);
}

void pen_depth_store_tile_proc(contextinfo* context, tileinfo* info) {
    // The colour tile must be there, but only depth is opened and saved.
    if (info->tile[0] && open_tile(info, 2, kDepthPlane)) run_tile_proc(impastotileproc, *context, info);
}

// The undo step of a painted mask keeps the mask where others keep the colour.
void pen_mask_store_tile_proc(contextinfo* context, tileinfo* info) {
    if (open_tile(info, 0, kColorPlane, false)) run_tile_proc(tileproc, *context, info);
}

void wet_store_tile_proc(contextinfo* context, tileinfo* info) {
    const bool removes = glbUmbrane.bdef->pen_type == PenMethod::WetRemoveDensity;
    // One plane that can't be opened keeps the dab out of this tile altogether, so the three
    // planes don't drift apart.
    if (open_tile(info, 0, kColorPlane) && open_tile(info, 2, kDigitalWetPlane) &&
        open_tile(info, 1, removes ? kDepthPlane : kWetPlane))
        run_tile_proc(tileproc, *context, info);
}

// Digital-wet paint is laid even where it could not be saved.
void digital_wet_store_tile_proc(contextinfo* context, tileinfo* info) {
    if (!info->tile[0] || !info->tile[3]) return;
    open_tile(info, 3, kDigitalWetPlane);
    run_tile_proc(tileproc, *context, info);
}

void eraser_store_tile_proc(contextinfo* context, tileinfo* info) {
    const bool water_color = info->kind == WalkKind::WaterColor;
    const bool removes = glbUmbrane.bdef->pen_type == PenMethod::WetRemoveDensity;
    if (!open_tile(info, 0, kColorPlane)) return;
    // A plane that the picture lacks is passed over, but one that exists and can't be opened stops
    // the erasing of this tile.
    if (info->db[2] && !open_tile(info, 2, water_color ? kDigitalWetPlane : kDepthPlane)) return;
    if (info->db[1] && !open_tile(info, 1, water_color && removes ? kDepthPlane : kWetPlane)) return;
    if (info->db[3] && !open_tile(info, 3, kDigitalWetPlane)) return;
    run_tile_proc(tileproc, *context, info);
}

void build_mask_table() {
    // Allocated once and then reused; the colours are computed anew with each call, so call it
    // again after either colour changes. If memory runs out the table stays null.
    if (!pBSR->mask_table) pBSR->mask_table = reinterpret_cast<uint32_t*>(NewPtr(256 * sizeof(uint32_t)));
    if (!pBSR->mask_table) return;
    for (int i = 0; i < 256; ++i) {
        // The ratio for 255 is 0x10000, which would wrap to 0 in 16 bits and turn full paint into
        // background. 51 gives 13107, a fifth.
        const auto share = static_cast<uint16_t>(i == 255 ? 0xFFFF : FixRatio(i, 255));
        pBSR->mask_table[i] = mix_colors(pBSR->bkg_color, pBSR->color, share);
    }
}
