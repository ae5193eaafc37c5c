/*
 * Makes one engine for each computed dab type and does the work that they share. CBrushInit has to
 * run first: until then there is no table, and the functions that seed or snapshot the engines
 * find none to visit. A stroke's points come in as tracking states and leave in engine units.
 * Paint is read from the canvas by ColorUnder or PaintAt, and the well functions blend it into
 * what a bristle carries. Two alpha conventions meet here: in stored layer pixels a top byte of 0
 * means full cover, while PaintAt answers 255 for it.
 */
#include "RIPLib/Source/StrokeBrushes/Brush.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CloneMapping.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/StrokeBrushes/Airbrush.h"
#include "RIPLib/Source/StrokeBrushes/BitmapBrush.h"
#include "RIPLib/Source/StrokeBrushes/BristleBlend.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"
#include "RIPLib/Source/StrokeBrushes/KnifeAndSpray.h"
#include "RIPLib/Source/StrokeBrushes/OilTool.h"
#include "RIPLib/Source/StrokeBrushes/PagePlaces.h"
#include "RIPLib/Source/StrokeBrushes/SpatterBrush.h"

#include <numbers>

// --- The engines

namespace {

std::unique_ptr<CBrush> MakePureAirbrush(CBrushType type, CBrushGlobals* globals) {
    return std::make_unique<CPureAirbrush>(type, globals);
}

// The row number is the CBrushType that an engine is made with, and CBrush tells flat, spray and
// liquid ink types by that number: rows 1, 10, 15 and 20 are the flat ones, for instance. Moving a
// row or putting one in between breaks those tests.
struct Engine {
    int32_t dab_type;
    std::unique_ptr<CBrush> (*make)(CBrushType, CBrushGlobals*);
};
// By engine index; several share a class and tell themselves apart by it.
constexpr Engine kEngines[] = {
    {DabType::CamelHair, MakeBristleBrush},
    {DabType::Flat, MakeBristleBrush},
    {DabType::Airbrush, MakeSpatterBrush},
    {DabType::PixelAirbrush, MakeSpatterBrush},
    {DabType::Projection, MakePureAirbrush},
    {DabType::Rendered, MakeRenderedBrush},
    {DabType::PaletteKnife, MakeKnifeBrush},
    {DabType::BristleSpray, MakeSprayBrush},
    {DabType::LineAirbrush, MakeSpatterBrush},
    {DabType::LiquidInkCamelHair, MakeBristleBrush},
    {DabType::LiquidInkFlat, MakeBristleBrush},
    {DabType::LiquidInkPaletteKnife, MakeKnifeBrush},
    {DabType::LiquidInkBristleSpray, MakeSprayBrush},
    {DabType::LiquidInkAirbrush, MakeSpatterBrush},
    {DabType::WaterColorCamelHair, MakeBristleBrush},
    {DabType::WaterColorFlat, MakeBristleBrush},
    {DabType::WaterColorPaletteKnife, MakeKnifeBrush},
    {DabType::WaterColorBristleSpray, MakeSprayBrush},
    {DabType::WaterColorAirbrush, MakeSpatterBrush},
    {DabType::BristleBlend, MakeBristleBlendBrush},
    {DabType::FlatBristleBlend, MakeBristleBlendBrush},
    {DabType::DigitalOilTool, MakeDigitalOilTool},
};
constexpr int kBrushTypes = std::ssize(kEngines);
static_assert(DabType::has_each(kEngines, true), "each computed dab type has an engine here");

} // namespace

// The statics own everything until the process ends; the table holds plain pointers to the same
// engines, in the same order. The globals must outlive the engines, since each keeps their
// address.
void CBrushInit() {
    static CBrushGlobals globals;
    static std::unique_ptr<CBrush> engines[kBrushTypes];
    static CBrush* table[kBrushTypes];
    *glbUmbrane.fBrushGlobals = &globals;
    *glbUmbrane.fBrushes = table;
    for (CBrushType type = 0; type < kBrushTypes; ++type) {
        engines[type] = kEngines[type].make(type, &globals);
        table[type] = engines[type].get();
    }
}

CRandom* BrushChance() {
    const CBrushGlobals* globals = *glbUmbrane.fBrushGlobals;
    return globals ? globals->random.get() : nullptr;
}

// Seeds the general generator first, then lets the engines forget in table order. Without a table
// only the seed takes effect.
void ResetBrushEngines(int32_t seed) {
    seed_eng_rnd(seed);
    for (CBrushType type = 0; *glbUmbrane.fBrushes && type < kBrushTypes; ++type)
        (*glbUmbrane.fBrushes)[type]->Reset(seed);
}

std::function<void()> BrushEnginesAsTheyAre() {
    std::vector<std::function<void()>> each;
    for (CBrushType type = 0; *glbUmbrane.fBrushes && type < kBrushTypes; ++type)
        each.push_back((*glbUmbrane.fBrushes)[type]->AsItIs());
    // The closure has its own copy of the list, so the snapshot outlasts this call.
    return [each] {
        for (const auto& put_back : each)
            put_back();
    };
}

// The position found is the CBrushType, and so the index into the table.
int EngineOfDabType(int32_t dab_type) {
    const auto found = std::ranges::find(kEngines, dab_type, &Engine::dab_type);
    return found == std::end(kEngines) ? -1 : static_cast<int>(found - kEngines);
}

// --- What they share

void CBrush::Update(CRect& changed, bool force) {
    if (changed.Null()) return;
    // An edge beyond 16 bits stops at the end of the range: 40000 becomes 32767, where a plain
    // cast would give -25536. The clamp comes after the shift into the plane, as it is the shifted
    // edge that has to fit.
    const auto edge = [](int32_t place) { return std::clamp(place, int32_t{INT16_MIN}, int32_t{INT16_MAX}); };
    const CRect in_plane = PlaneCorner().InPlane(changed);
    Rect rect;
    CRect(edge(in_plane.top), edge(in_plane.left), edge(in_plane.bottom), edge(in_plane.right)).TGet(rect);
    glbFunc.output_point_update(&rect, 1, force);
    glbFunc.zelkTouchCanvas();
}

// A null state leaves the output as it was. Fixed values have 16 fractional bits, so a pressure of
// 32768 becomes 0.5, and its cube 0.125.
void CBrush::ConvertTrackingState(BrushTrackingState* state, CStrokeData* out) {
    if (!state) return;
    const auto value = [](Fixed v) { return static_cast<float>(v) / 65536; };
    const BrushSavePnt& p = *state->point;
    const CPoint2D place = PlaneCorner().PlaceOf(p);
    out->x = place.x;
    out->y = place.y;
    out->pressure = value(p.pressure);
    out->pressure_cubed = static_cast<float>(std::pow(p.pressure / 65536.0, 3));
    out->tilt = static_cast<float>(lean_of(p)) * std::numbers::pi_v<float> / 2;
    out->wheel = value(p.wheel);

    constexpr float kTurn = 2 * std::numbers::pi_v<float>;
    canvas* document = *glbUmbrane.main_drawing_buffer;
    const auto view = document ? static_cast<float>(glbFunc.view_document(document).view_rotation) : 0.0f;
    // Turns become radians less the view's rotation, brought back into one turn: an eighth of a
    // turn in a view rotated by a quarter gives -45 degrees, hence 315. Only one turn is added or
    // taken off, so the view's angle must itself lie within a turn. The last test also catches a
    // tiny negative angle that rounds up to a whole turn.
    const auto on_page = [&](Fixed turns) {
        float angle = value(turns) * kTurn;
        if (view == 0) return angle;
        angle -= view;
        if (angle < 0) angle += kTurn;
        return angle >= kTurn ? angle - kTurn : angle;
    };
    out->bearing = on_page(p.bearing);
    out->rotation = on_page(p.rotation);
}

uint32_t CBrush::ColorUnder(const BrushSavePnt& p) {
    const Fixed h = p.x, v = p.y;
    const MaskView mask = target_mask_ ? glbFunc.view_mask(target_mask_) : MaskView();
    if (mask.has_own_plane()) {
        // The mask's value is in the top byte; the multiplication copies it into all three
        // channels, so 0x80 becomes the grey 0x808080.
        const auto column = static_cast<int16_t>(h >> 16), row = static_cast<int16_t>(v >> 16);
        return (glbFunc.load_pixel_mask(target_picture_, mask.mask, column, row) >> 24) * 0x010101;
    }
    uint32_t sample = glbFunc.pb_get_cubic_tmap_alpha(target_picture_, h, v);
    // The colour is kept and only marked, so that a caller can still weigh it by its opacity.
    if (!gives_off_paint(PlaneCorner().PlaceOf(p))) return sample | kNoPaint;
    if (keeps_clear()) return sample;
    int16_t t, r, g, b;
    // A pixel that doesn't cover fully is laid over what is below it. That is looked up in
    // document coordinates, hence the picture's offset, turned into fixed point.
    if (pBSR->pick_up_underlying && sample >> 24 != 0) {
        const PictureView view = glbFunc.view_picture(target_picture_);
        uint32_t below = glbFunc.pb_get_tmap_composited_below_floater(
            target_canvas_, target_picture_, h + view.offset_h * kFixedOne, v + view.offset_v * kFixedOne);
        glbFunc.pixel_combine(target_picture_, &below, &sample);
        return below & 0xFFFFFF;
    }
    if (pBSR->alter_transparency && trans_mask_decode(sample, t, r, g, b))
        return static_cast<uint32_t>(r << 16 | g << 8 | b);
    return sample & 0xFFFFFF;
}

// Paper without paint on it gives nothing off: a brush on white paper keeps its colour, as on an empty layer.
static uint32_t paint_on_paper(uint32_t color) {
    // Only an exact match counts as bare: on paper 0xFFFFFF a pixel 0xFEFFFF is already full
    // paint. The top byte of the incoming colour plays no part.
    constexpr uint32_t kColor = 0xFFFFFF;
    return (color & kColor) == (pBSR->paper_color & kColor) ? color & kColor : color | 0xFF000000;
}

// The place must lie within the bounds, which are not checked here. The order of the cases
// matters: a mask with a plane of its own hides the picture's colours, and a document has no layer
// alpha to interpret.
uint32_t CBrush::PaintAt(const PictureView& view, const CRect& bounds, int h, int v) const {
    constexpr uint32_t kOpaque = 0xFF000000;
    const int row = v - bounds.top, column = h - bounds.left;
    if (const MaskView mask = target_mask_ ? glbFunc.view_mask(target_mask_) : MaskView(); mask.has_own_plane())
        return (mask.plane->GetMaskPixel(row, column) >> 24) * 0x010101 | kOpaque;
    uint32_t pixel = view.color->GetPixel(row, column);
    if (view.is_document) return paint_on_paper(pixel);
    // Full cover in the stored form, so nothing below can show and the costlier compositing is
    // spared.
    if (pixel >> 24 == 0) return pixel | kOpaque;
    if (!pBSR->pick_up_underlying || keeps_clear()) return ToggleAlpha(pixel);
    uint32_t below = glbFunc.load_pixel_composited_below_floater(target_canvas_, target_picture_,
                                                                 static_cast<int16_t>(h), static_cast<int16_t>(v));
    glbFunc.pixel_combine(target_picture_, &below, &pixel);
    return paint_on_paper(below);
}

// Where a stroke ends softly on bare paper, there is little paint of the colour beside, not much of a paler one.
static uint32_t thinned_paint(uint32_t rim, uint32_t paper, uint32_t beside) {
    constexpr float kAlike = 20;
    // The rim's way from the paper is projected onto the way of the colour beside it; thinned /
    // whole is the share of that paint. Black beside white paper with a rim of 192 gives 63 / 255,
    // so the answer is black with alpha 63.
    float whole = 0, thinned = 0, found = 0; // products of the ways from the paper's colour
    for (int shift = 0; shift < 24; shift += 8) {
        const auto from_paper = [&](uint32_t color) {
            return static_cast<float>(static_cast<int>(color >> shift & 255) - static_cast<int>(paper >> shift & 255));
        };
        const float full = from_paper(beside), part = from_paper(rim);
        whole += full * full, thinned += full * part, found += part * part;
    }
    // The squared distance of the rim from the line between paper and paint, multiplied by whole
    // to avoid a division that fails when both are the same colour. In that case thinned is 0 and
    // the rim is answered unchanged.
    const bool same_hue = found * whole - thinned * thinned <= kAlike * kAlike * whole;
    return same_hue && thinned > 0 && thinned < whole ? WithAlpha(beside, RoundReal(255 * thinned / whole)) : rim;
}

uint32_t CBrush::PaintAt(const PictureView& view, const CRect& bounds, int h, int v, CVector rim,
                         bool flat_is_bare) const {
    // Its top byte is 128, which fails both the test for 0 and the test for 255 below, so a place
    // outside the plane never serves as paper or as paint.
    constexpr uint32_t kBesidePlane = 0x80000000; // neither bare nor covered
    constexpr uint32_t kLevelDepth = 0x8000;
    const auto paint_at = [&](int side) {
        const int x = h + side * rim.x, y = v + side * rim.y;
        if (!CRect(y, x, y + 1, x + 1).Inside(bounds)) return kBesidePlane;
        const uint32_t paint = PaintAt(view, bounds, x, y);
        // The depth plane is read only when flat ground counts as bare.
        const bool is_ground = flat_is_bare && view.depth->GetPixel(y - bounds.top, x - bounds.left) == kLevelDepth;
        return is_ground || !gives_off_paint(x, y) ? paint & 0xFFFFFF : paint;
    };
    const uint32_t paint = paint_at(0);
    if (paint >> 24 < 255) return paint;
    // Looks one rim's length to either side: with a rim of {2, 0}, at h + 2 and h - 2. Only bare
    // paper on one side and full paint on the other make this a soft edge.
    for (const int out : {1, -1})
        if (const uint32_t paper = paint_at(out); paper >> 24 == 0)
            if (const uint32_t beside = paint_at(-out); beside >> 24 == 255) return thinned_paint(paint, paper, beside);
    return paint;
}

// Without a clone source the bristle keeps its own colour. A source that is a document is read
// with its layers composited, another picture by itself.
uint32_t CBrush::PaintFor(CPoint2D place, uint32_t own) {
    picture* source = *glbUmbrane.clone_source;
    if (!glbUmbrane.bdef->clone_sample || !source) return own;
    const Fixed here[2] = {Truncate(place.x * 65536.0), Truncate(place.y * 65536.0)};
    Fixed there[2];
    map_clone_fixed(here, there);
    canvas* document = glbFunc.as_document(source);
    return document ? glbFunc.pb_get_tmap_composited(document, there[0], there[1])
                    : glbFunc.pb_get_tmap(source, there[0], there[1]);
}

uint32_t CBrush::WellStrokeInitialize(BrushSavePnt* p, uint32_t color, bool clone, bool map_clone) {
    if (clone) return well_init(p, color, true, map_clone);
    const float resat = glbUmbrane.bdef->resat;
    if (resat == 1.0f) return color;

    const uint32_t sample = ColorUnder(*p);
    if (resat == 0) return sample;
    // The less paint there is, the more the brush's own colour counts: with resat 0.3 its share is
    // 0.3 on full paint, 0.65 on half and 1 on none.
    return mix_colors_float(sample, color, resat + (1 - resat) * (1 - opacity_of_paint(sample)));
}

// Refills the well. A full resaturation replaces it outright, whatever the expression says;
// otherwise an expression of 0.5 and a resaturation of 0.4 move it a fifth of the way to the
// source.
CarriedPaint CBrush::WellPreprocess(CarriedPaint source, CarriedPaint well, float resaturation,
                                    BrushTrackingState* state) {
    if (resaturation == 1.0f) return source;
    return well.Toward(source, static_cast<float>(resaturation_fraction(state)) / 65536 * resaturation);
}

// Takes canvas colour into the well in proportion to the paint found there, so that bare paper
// does not dilute it.
CarriedPaint CBrush::WellPostprocess(CarriedPaint well, uint32_t canvas_color, BrushTrackingState* state) {
    const float bleed = glbUmbrane.bdef->bleed;
    if (bleed == 0) return well;
    return well.Toward(canvas_color,
                       static_cast<float>(bleed_fraction(state)) / 65536 * bleed * opacity_of_paint(canvas_color));
}

bool CBrush::NextWrapAroundAlias(int16_t& index, float& x, float& y, canvas* document) {
    // The document itself, then its neighbours round about: along the rows of repeats, and from row to row.
    struct Place {
        int along, on;
    };
    // Each place differs from the one before by a single step in one direction.
    static constexpr Place kPlaces[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
    const DocumentView view = glbFunc.view_document(document);
    if (!view.wrap_on || index < 0 || index + 1 >= static_cast<int>(std::size(kPlaces))) return false;

    // Only the difference from the last place is added, so the caller must pass back x, y and
    // index untouched. After the eighth step the answer is false, and the point stays at the last
    // copy.
    const Place& from = kPlaces[index++];
    const Place& to = kPlaces[index];
    const int along = to.along - from.along, on = to.on - from.on;
    // Kind 1 ignores the shift. Otherwise, in a document of 800 by 600 with a shift of 100, the
    // step to the next row adds 100 to x and 600 to y; in kind 3, the step to the next column adds
    // 800 to x and 100 to y.
    const int shift = view.wrap_kind == 1 ? 0 : on * view.wrap_shift;
    const bool columns = view.wrap_kind == 3;
    x += static_cast<float>(columns ? on * view.width : along * view.width + shift);
    y += static_cast<float>(columns ? along * view.height + shift : on * view.height);
    return true;
}
