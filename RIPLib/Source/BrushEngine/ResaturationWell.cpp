/*
 * Keeps the colour that a brush carries along a stroke. well_init finds the first colour. For each
 * dab, well_preproc then mixes what was left over with the brush colour, and well_postproc lets in
 * what lay under the dab and answers the value for the next one. pickup_color, carried_clearness
 * and carries_paint pass from well_preproc to the calls after it, so the order matters. The rest
 * samples clone sources, sets the clone and paper offsets and hands out paper rows, mostly through
 * the globals in glbUmbrane and pBSR.
 */
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "Platform/Basics/FixMath.h"
#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CloneMapping.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/BrushEngine/VectorWeights.h"
#include "RIPLib/Source/BrushEngine/WetRows.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"

#include <algorithm>
#include <vector>

// A 16.16 number of pixels: 0x10000 is one pixel, and 0 leaves the clone offset at zero while
// following is on.
Fixed clone_following_amount = 0;

uint32_t over_white(uint32_t pixel) {
    int16_t t, r, g, b;
    trans_mask_decode(pixel, t, r, g, b);
    return static_cast<uint32_t>(r << 16 | g << 8 | b);
}

bool keeps_clear() { return painting_a_layer() && !pBSR->alter_transparency; }

// Brushes ask for the same places over and over.
static void find_selected(PlaceValues<Selected>::Block& selected, int left, int top) {
    // The block is read with one more pixel on each side, so that places on its border can be
    // judged by their neighbours too.
    constexpr int kSide = PlaceValues<Selected>::kSide, kWithRim = kSide + 2;
    IPictureDatabase* page = glbFunc.view_document(*glbUmbrane.main_drawing_buffer).color;
    std::array<uint32_t, kWithRim * kWithRim> shares;
    for (int row = 0; row < kWithRim; ++row)
        page->pb_get_extended(top - 1 + row, left - 1, kWithRim, &shares[row * kWithRim]);
    std::ranges::transform(shares, shares.begin(), SelectedShare());
    for (int i = 0; i < kSide * kSide; ++i) {
        const uint32_t* share = &shares[(i / kSide + 1) * kWithRim + i % kSide + 1];
        // Only the four direct neighbours count. A selected place with one unselected neighbour
        // above, below, left or right is on the rim; a diagonal one makes no difference.
        const bool inside = share[-1] && share[1] && share[-kWithRim] && share[kWithRim];
        selected[i] = !share[0] ? Selected::No : inside ? Selected::Yes : Selected::OnRim;
    }
}

Selected selected_at(int h, int v) {
    // Without a mask every place counts as selected, and neither the cache nor the picture is
    // touched.
    return pBSR->mask_mode == MaskMode::Unmasked ? Selected::Yes : running.selected.At(h, v, find_selected);
}
bool gives_off_paint(int h, int v) { return selected_at(h, v) == Selected::Yes; }

bool only_changes_paint(const BrushDefinitionRecord& brush) {
    const auto methods = {PenMethod::RemoveDensity, PenMethod::IncreaseDensity, PenMethod::WetRemoveDensity,
                          PenMethod::DigitalWetRemoveDensity};
    return std::ranges::find(methods, brush.pen_type) != methods.end();
}

// The top byte is clearness, so it counts backwards: 0 gives 1.0, 255 gives 0, and 64 gives 191 /
// 255, about 0.75.
float opacity_of_paint(uint32_t paint) { return static_cast<float>(255 - (paint >> 24)) / 255; }

namespace {

// Set by well_preproc only when the brush bleeds; well_postproc reads it under the same condition.
uint32_t pickup_color = 0;
uint32_t carried_clearness = 0; // in the top byte
bool carries_paint = true;

picture* drawing_picture() { return *glbUmbrane.main_drawing_picture; }

bool needs_no_paint(const BrushDefinitionRecord& brush) {
    return brush.is_eraser() || brush.pen_type == PenMethod::Eraser || only_changes_paint(brush);
}

// The shift rounds down, also below zero: 2.75 becomes 2, and -0.5 becomes -1.
Point whole_pixel(Fixed h, Fixed v) { return {.v = static_cast<int16_t>(v >> 16), .h = static_cast<int16_t>(h >> 16)}; }

// The plane that a brush takes its colour from.
PictureLayerType paint_plane(const BrushDefinitionRecord& brush) {
    return brush.wet ? kWetPlane : brush.is_digital_wet_brush() ? kDigitalWetPlane : kColorPlane;
}

uint32_t color_under(Point point) {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    picture* target = drawing_picture();
    // A mask with its own plane comes before any paint. Its value in the top byte is spread over
    // all three channels as a grey: 0x80 becomes 0x808080.
    if (mask_entry* entry = *glbUmbrane.main_drawing_mask) {
        const MaskView mask = glbFunc.view_mask(entry);
        if (mask.has_own_plane())
            return (glbFunc.load_pixel_mask(target, mask.mask, point.h, point.v) >> 24) * 0x010101;
    }
    const PictureLayerType plane = paint_plane(brush);
    uint32_t pixel = glbFunc.load_pixel_layer(target, plane, point.h, point.v);
    // An empty pixel of this plane stands for bare paper, so it reads as white and not as black.
    if (plane == kDigitalWetPlane) return pixel ? pixel & 0xFFFFFF : 0xFFFFFF;
    if (plane == kWetPlane) return pixel & 0xFFFFFF;
    // Here the top byte stays in the answer, because well_init weighs the colour by it.
    if (keeps_clear()) return pixel;
    if (pBSR->pick_up_underlying) {
        // A top byte of 0 means wholly opaque paint, so nothing below can show through and the
        // composite need not be made.
        if (pixel >> 24 == 0) return pixel;
        const Point there = to_document(point);
        uint32_t below =
            glbFunc.load_pixel_composited_below_floater(*glbUmbrane.main_drawing_buffer, target, there.h, there.v);
        glbFunc.pixel_combine(target, &below, &pixel);
        return below & 0xFFFFFF;
    }
    return pBSR->alter_transparency ? over_white(pixel) : pixel & 0xFFFFFF;
}

} // namespace

Point to_document(Point point) {
    // Layer pixels count from the layer's own corner. With that corner at (100, 50), the layer's
    // (3, 4) is the document's (103, 54); without a layer both are the same.
    if (!painting_a_layer()) return point;
    return {.v = static_cast<int16_t>(point.v + glbFunc.GetOrgY(drawing_picture())),
            .h = static_cast<int16_t>(point.h + glbFunc.GetOrgX(drawing_picture()))};
}

uint32_t clone_color_under(Point point) {
    // The mapping works on document places, so the layer's origin must be added before it.
    const Point there = to_document(point);
    Point in_source;
    map_clone_point(&there, &in_source);
    picture* source = *glbUmbrane.clone_source;
    const Fixed radius = *glbUmbrane.cur_radius;
    if (canvas* document = glbFunc.as_document(source))
        return glbFunc.load_averaged_pixel_composited(document, in_source.h, in_source.v, radius);
    return glbFunc.load_averaged_pixel(source, in_source.h, in_source.v, radius);
}

Fixed clone_lightness(uint32_t color) {
    // The weights add up to 100, and the 50 rounds to the nearest. Multiplying by 257 stretches
    // 0..255 to 0..65535: pure red gives 7700 / 100 = 77, then 19789, about 0.30 of kFixedOne.
    const uint32_t lightness = (30 * (color >> 16 & 255) + 59 * (color >> 8 & 255) + 11 * (color & 255) + 50) / 100;
    return std::min<Fixed>(static_cast<Fixed>(lightness * 257), kFixedOne);
}

uint32_t well_init(BrushSavePnt* p, uint32_t color, bool from_clone, bool map) {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    Point point = whole_pixel(p->x, p->y);
    if (from_clone) {
        picture* source = *glbUmbrane.clone_source;
        if (!source) return 1;
        point = to_document(point);
        if (map) {
            const Point there = point;
            map_clone_point(&there, &point);
        }
        canvas* document = glbFunc.as_document(source);
        return document ? glbFunc.load_pixel_composited(document, point.h, point.v)
                        : glbFunc.load_pixel(source, point.h, point.v);
    }
    // A brush that refills wholly needs nothing from the picture, so no plane is prepared or read.
    if (brush.resat == 1.0f) return color;
    // Must come before color_under, which reads the digital wet plane.
    if (brush.is_digital_wet_brush()) glbFunc.prepare_digital_wet(drawing_picture());
    const Point there = to_document(point);
    // Where the place gives off no paint, the top byte is set to 255. The opacity is then 0, and
    // the mix below takes the brush colour alone.
    const uint32_t under = color_under(point) | (gives_off_paint(there.h, there.v) ? 0 : kNoPaint);
    if (brush.resat == 0) return under;
    // The clearer the paint below, the more of the brush colour goes in. With resat 0.25 and an
    // opacity of 0.6 the weight is 0.25 + 0.75 * 0.4 = 0.55.
    return mix_colors_float(under, color, brush.resat + (1 - brush.resat) * (1 - opacity_of_paint(under)));
}

// Dabs hand their paint on as a pixel; this is what it stands for.
static CarriedPaint carried;
// Goes on from the kept mix as long as its pixel is the one handed back; another colour, as at a
// new stroke, starts afresh. The top byte is left out of the comparison.
static CarriedPaint exactly(uint32_t pixel) { return carried.Get() == (pixel & 0xFFFFFF) ? carried : pixel; }

void well_preproc(Point point, Fixed radius, uint32_t last_color, float resat, BrushTrackingState* ts) {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    // Taken before the early return below, since well_postproc needs it even for a brush that
    // refills wholly.
    if (brush.bleed != 0)
        pickup_color = glbFunc.load_median_dye_pixel(drawing_picture(), paint_plane(brush), point.h, point.v, radius);
    carried_clearness = 0;
    carries_paint = true;
    if (resat == 1.0f) return;
    // The fraction is 16.16: 32768 with a resat of 0.5 gives 0.25. From here on any refill above 0
    // makes the dab count as opaque, because carried_clearness stays 0.
    const float refill = static_cast<float>(resaturation_fraction(ts)) / 65536 * resat;
    if (refill == 0) {
        // Thicker paint takes the place of the thin that was found before.
        if (brush.bleed != 0 && pickup_color >> 24 < last_color >> 24) last_color = pickup_color;
        carried_clearness = last_color & 0xFF000000;
        // With no refill and wholly clear paint the dab has nothing to lay down, except for
        // brushes that erase or only change what is there.
        carries_paint = last_color >> 24 < 255 || needs_no_paint(brush);
    }
    // At a refill of 0 the dab keeps last_color; towards 1 it nears the brush's own colour. The
    // result replaces pBSR->color, so the caller must put the brush's own colour there before each
    // dab.
    carried = exactly(last_color).Toward(pBSR->color, refill);
    pBSR->color = carried.Get();
}

bool brush_carries_paint() { return carries_paint; }

// Needs the pickup_color that well_preproc found for this same dab.
uint32_t well_postproc(BrushTrackingState* ts) {
    const float bleed = glbUmbrane.bdef->bleed;
    if (bleed != 0) {
        // Clear paint stains less: a fraction of 32768, a bleed of 0.5 and a pickup opacity of 0.2
        // move the colour by 0.05. Where nothing was found, the opacity of 0 leaves it as it is.
        carried = exactly(pBSR->color)
                      .Toward(pickup_color,
                              static_cast<float>(bleed_fraction(ts)) / 65536 * bleed * opacity_of_paint(pickup_color));
        pBSR->color = carried.Get();
    }
    // The clearness travels in the top byte and comes back to well_preproc as that of last_color.
    return (pBSR->color & 0xFFFFFF) | carried_clearness;
}

void clone_sample_color(const FixedPoint* position) {
    pBSR->color = *glbUmbrane.fore_rgb_color = clone_color_under(whole_pixel(position->h, position->v));
}

int32_t update_grain_offsets() {
    // A random lookup shifts the paper anew at each call. Otherwise the offset is the negated
    // origin, which may be below zero; brush_get_grain wraps it.
    if (glbUmbrane.bdef->behavior_flags & BehaviorFlag::RandomGrainLookup) {
        *glbUmbrane.grain_x_offset = static_cast<int16_t>(FixRand() * *glbUmbrane.grain_ncols >> 16);
        *glbUmbrane.grain_y_offset = static_cast<int16_t>(FixRand() * *glbUmbrane.grain_nrows >> 16);
    } else {
        *glbUmbrane.grain_x_offset = static_cast<int16_t>(-*glbUmbrane.grain_col_org);
        *glbUmbrane.grain_y_offset = static_cast<int16_t>(-*glbUmbrane.grain_row_org);
    }
    return 0;
}

namespace {

// Spreads about zero: an amount of 10 gives 0..9 less 5, so -5..4.
int16_t clone_jitter(int amount) { return static_cast<int16_t>(((FixRand() & 0xFFFF) * amount >> 16) - amount / 2); }

void place_awaited_clone_point(Point point) {
    const UmbraneGlobalContext& g = glbUmbrane;
    // Without an offset the master offsets are cleared along with the current ones, so that later
    // jitter cannot bring an old one back.
    if (g.bdef->clone_type == CloneType::NoOffsetClone0) {
        // What is awaited is for a cloner, whose place the eraser has taken for a while.
        *g.clone_delta_h = *g.clone_delta_v = *g.master_clone_delta_h = *g.master_clone_delta_v = 0;
    } else if (*g.clone_max < 2 && *g.clone_cnt == 1) {
        glbFunc.add_clone_dest_cp(to_document(point));
    }
}

} // namespace

int32_t update_clone_offsets(Point, bool jitter) {
    const UmbraneGlobalContext& g = glbUmbrane;
    // The pixel that the pen is on, as it was for the mark: a large dab lies on the nearest one.
    if (*g.clone_awaiting) place_awaited_clone_point(whole_pixel(pBSR->dab_h, pBSR->dab_v));
    if (!jitter) return 0;

    if (*g.clone_following) {
        const auto behind = [](Fract along) {
            // along is a Fract with 30 bits behind the point, and the shift makes it 16.16. Adding
            // 0x8000 rounds to the nearest: a cosine of 1.0 and an amount of 3.5 give -4.
            return static_cast<int16_t>(-((FixedProduct(along >> 14, clone_following_amount) + 0x8000) >> 16));
        };
        *g.clone_delta_h = behind(FracCos(*g.stroke_direc));
        *g.clone_delta_v = behind(FracSin(*g.stroke_direc));
    }

    const int amount = g.bdef->clone_jitter_amount;
    const int32_t now = running.last_point.time;
    // The first call of a stroke is always due; after that more time than the threshold must have
    // passed. In between, the last jitter stays unless clone following sets the offset.
    const bool due = !running.clone_strayed || now - *running.clone_strayed > g.bdef->clone_jitter_time_threshold;
    if (amount >= 1 && due) {
        running.clone_strayed = now;
        int16_t dh = clone_jitter(amount);
        FixRand(); // recorded strokes count on this draw
        int16_t dv = clone_jitter(amount);
        // With at most one clone point the jitter strays about the master offset; otherwise it is
        // the whole offset. Either way it replaces what clone following has just set.
        if (*g.clone_max <= 1) {
            dh += *g.master_clone_delta_h;
            dv += *g.master_clone_delta_v;
        }
        *g.clone_delta_h = dh;
        *g.clone_delta_v = dv;
    }
    return 0;
}

const uint8_t* brush_get_grain(int h, int v, int n) {
    constexpr int kRepeatedBehindEnd = 240; // of a stored paper row
    static std::vector<uint8_t> copy;
    const int columns = *glbUmbrane.grain_ncols, rows = *glbUmbrane.grain_nrows;
    const Handle body = *glbUmbrane.grain_body;
    if (!body || columns <= 0 || rows <= 0) {
        copy.assign(std::max(n, 0), 255); // without paper all is peak
        return copy.data();
    }
    const Point origin = to_document({});
    // The remainder of a negative number is negative in C++, so the size is added once more: -3 in
    // 10 columns becomes 7.
    const auto wrapped = [](int value, int size) { return (value % size + size) % size; };
    const int row = wrapped(v + origin.v + *glbUmbrane.grain_y_offset, rows);
    const int column = wrapped(h + origin.h + *glbUmbrane.grain_x_offset, columns);
    // A short run may start in the last column and still read straight on, because the row goes on
    // behind its end with its own beginning. Rows are therefore grain_x_ncols apart, not columns.
    // Longer runs are put together in copy.
    if (n <= kRepeatedBehindEnd)
        return reinterpret_cast<const uint8_t*>(*body) + row * *glbUmbrane.grain_x_ncols + column;
    if (static_cast<int>(copy.size()) < n) copy.resize(n);
    read_grain(row, column, n, copy.data());
    return copy.data();
}

int32_t get_clone_info(picture** source, int16_t* delta_h, int16_t* delta_v, bool* wraps) {
    *source = *glbUmbrane.clone_source;
    *delta_h = *glbUmbrane.clone_delta_h;
    *delta_v = *glbUmbrane.clone_delta_v;
    *wraps = *source && glbFunc.view_picture(*source).wrap_on;
    return 0;
}

int32_t get_brush_buffers(uint32_t** clone, int16_t* height, int16_t* width, uint32_t** composite,
                          int16_t* composite_width) {
    *clone = clone_buf;
    *height = clone_buf_height;
    *width = *composite_width = clone_buf_width;
    *composite = clone_composite_buf;
    return 0;
}

namespace {
bool lies_inside(const IPictureDatabase* db, const Rect& r) {
    // The limit is whole tiles, so a rectangle may reach past the picture's edge as far as the
    // last tile goes.
    return r.top >= 0 && r.left >= 0 && r.bottom <= db->GetYTiles() * kTileSide &&
           r.right <= db->GetXTiles() * kTileSide;
}
} // namespace

void pb_get_rect(IPictureDatabase* db, const Rect* rect, uint32_t* pixels) {
    // A rectangle that lies partly outside is not clipped but left out whole, and pixels keeps
    // what it held.
    if (lies_inside(db, *rect)) db->pb_get_rect(rect, pixels);
}
void pb_put_rect(IPictureDatabase* db, const Rect* rect, const uint32_t* pixels) {
    if (lies_inside(db, *rect)) db->pb_put_rect(rect, pixels);
}
