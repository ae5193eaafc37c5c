// One dab of a stroke or of an effect: its pen, colour, grain, opacity and depth, and the places where it is stored.
#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/DabShapes.h"
#include "RIPLib/Source/BrushEngine/DepthWell.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/FineDensity.h"
#include "RIPLib/Source/BrushEngine/PixelWell.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/BrushEngine/StrokeEntry.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

namespace {

// Both factors are 16.16, so a setting of 0.5 at a fraction of 0x8000 gives 0x4000, a quarter.
Fixed share_of(float setting, Fixed fraction) { return FixedProduct(fraction, to_fixed(setting)); }

// The grain would break a thin line into clots: its few hairs press deeper into the paper.
float pressed_grain() {
    // From this radius up the grain stays as set. At radius 3 it is multiplied by sqrt(12 / 3) =
    // 2, and the clamp at 1 pixel holds the factor to about 3.46 for the thinnest lines.
    constexpr float kBroad = 12;
    const int32_t method = brush().pen_type;
    const bool breaks = method == PenMethod::GrainBandpassOpacity || method == PenMethod::GrainBandpassSubtractive ||
                        method == PenMethod::GrainCloneBandpassOpacity;
    if (!breaks || brush().dab_type != DabType::StaticBristle) return brush().grain;
    // This is the radius that choose_pen stored for the dab at hand, so a pen must be chosen
    // before the strength is set.
    const float radius = static_cast<float>(*glbUmbrane.cur_radius) / kFixedOne;
    return brush().grain * std::sqrt(kBroad / std::clamp(radius, 1.0f, kBroad));
}

// Where an eraser's opacity is that of a whole stroke, rubbing to and fro takes no more. So a hand that presses as in
// drawing takes in one go what many dabs would, and leaves no ghost.
Fixed pressed_opacity(BrushTrackingState* ts) {
    const Fixed pressed = opacity_fraction(ts);
    if (running.faint_erasers || !brush().is_eraser() || !keeps_edge(brush())) return pressed;
    const int dabs = has_smooth_edge(brush()) ? 12 : 4; // a soft edge is three times as firm by itself
    // What remains after that many dabs is multiplied together: a pressure of 0.25 gives 1 -
    // 0.75^4 = 0.68 with a hard edge and 1 - 0.75^12 = 0.97 with a soft one. 0 and 1 stay as they
    // are.
    return to_fixed(1 - std::pow(1 - pressed / 65536.0, dabs));
}

// The three fractions come from pressure, clone source or caller, and are scaled here by the
// brush's own settings. Call it after choose_pen, because the grain depends on the current radius.
void set_dab_strength(Fixed grain, Fixed opacity, Fixed depth) {
    set_brush_state_grain(share_of(pressed_grain(), grain), *glbUmbrane.cur_radius);
    // More than all the paint there is would push colours past the paint.
    set_brush_state_opacity(std::clamp(share_of(brush().opacity, opacity), 0, kFixedOne));
    // Depth, unlike opacity, isn't clamped. The short form keeps 8 bits of fraction, so 1.0
    // becomes 256.
    pBSR->depth = share_of(brush().depth, depth);
    pBSR->depth_8 = static_cast<int16_t>(pBSR->depth >> 8);
}

// A modifier is one function that answers questions by its first argument. These two are asked
// without a stroke or a colour, so its answers to them can't depend on either.
bool color_modifier_works_in_hsv(ColorModifyProc modifier) {
    return modifier && modifier(kIsActive, nullptr, nullptr) && modifier(kWorksInHsv, nullptr, nullptr);
}

// Takes the dab's colour and place from the clone source and the modifiers. False: nothing to paint with.
bool modify_dab(FixedPoint* position, BrushTrackingState* ts) {
    // The colour is sampled before locmodifyproc gets the position, so a dab that is scattered
    // still has the colour of the place it was scattered from. ts is null when an effect lays the
    // dab, and is handed on as such.
    const ColorModifyProc modifier = *glbUmbrane.colormodifyproc;
    if (brush().clone_sample) {
        if (!*glbUmbrane.clone_source) return false;
        clone_sample_color(position);
        // A modifier that works in HSV starts from the HSV colour, which must therefore follow the
        // colour just sampled.
        if (color_modifier_works_in_hsv(modifier)) *glbUmbrane.fore_hsv_color = rgb2hsv(*glbUmbrane.fore_rgb_color);
    }
    if (locmodifyproc) locmodifyproc(position, ts);
    if (modifier) {
        const bool in_hsv = modifier(kWorksInHsv, ts, nullptr);
        uint32_t& color = in_hsv ? *glbUmbrane.fore_hsv_color : *glbUmbrane.fore_rgb_color;
        // The modifier changes the foreground colour in place. The dab takes it over only when the
        // modifier reports a change, and a change in HSV is first carried back so that both forms
        // agree.
        if (modifier(kModifyColor, ts, &color)) {
            if (in_hsv) *glbUmbrane.fore_rgb_color = hsv2rgb(color);
            pBSR->color = *glbUmbrane.fore_rgb_color;
        }
    }
    if (!brush().clone_sample) glbFunc.printable_color_check(&pBSR->color);
    return true;
}

// Linear between the smallest and the full radius: for radius 20, a least fraction of 0.25 and a
// size of 0x8000 it is 20 * (0.25 + 0.75 * 0.5) = 12.5.
Fixed hose_radius(Fixed size) {
    const double least = brush().min_radius_fraction;
    return to_fixed(brush().radius * (least + (1 - least) * size / 65536.0));
}

// Rounds to the nearest of count steps, where 0 is the first and 1.0 the last: 0x8000 among 5
// gives 2. Fractions outside that range end at the first or last, and a count of 1 always gives 0.
size_t pen_index(Fixed fraction, size_t count) {
    const auto last = static_cast<int64_t>(count) - 1;
    return static_cast<size_t>(std::clamp<int64_t>((fraction * last + 0x8000) >> 16, 0, last));
}

// Sets the radius and direction matrix of the dab along with its pen. Image hoses have none.
const aa_pen* choose_pen(Fixed size, Fixed angle) {
    const std::vector<aa_pen>& pens = *glbUmbrane.pen_vector;
    if (pens.empty()) {
        *glbUmbrane.cur_radius = hose_radius(size);
        return nullptr;
    }
    // The pens lie angle by angle, with all sizes of one angle together. The plan must be the one
    // the pens were built from, or the index points at another pen or past the end.
    const size_t sizes = glbUmbrane.dab_plan->radii.size(), angles = glbUmbrane.dab_plan->angles.size();
    const aa_pen& pen = pens[pen_index(angle, angles) * sizes + pen_index(size, sizes)];
    running.backwards = pen.backwards;
    *glbUmbrane.cur_radius = pen.radius;
    return &pen;
}

// What a brush carries along as pictures, of colours and of depth, around one dab.
class PixelWells {
public:
    // The constructor prepares the wells and the destructor finishes them, so the dab has to be
    // stored while this object lives. Both flags are kept, so that exactly the wells which were
    // prepared are finished.
    PixelWells(Point point, const pen_header* dab)
        : point_(point), dab_(dab), colors_(use_pixel_well()), depth_(use_pixel_well_depth()) {
        if (colors_) pixel_well_preproc(point, dab);
        if (depth_) pixel_well_depth_preproc(point, dab);
    }
    ~PixelWells() {
        if (colors_) pixel_well_postproc(point_, dab_);
        if (depth_) pixel_well_depth_postproc(point_, dab_);
    }

private:
    Point point_;
    // Borrowed from the pen, which keeps a dab only until the next is asked for. No other dab may
    // be fetched before the destructor has run.
    const pen_header* dab_;
    bool colors_, depth_;
};

// Travels as the untyped context through enumerate to store_hose_item, once for each copy in a
// repeating picture.
struct HoseItem {
    ih_data values;
    StructuredCloneParams& hose;
    Rect* grown = nullptr; // by all copies; null: reported instead
    bool first = true;
};

// An empty rectangle still counts with its place, so the first one must already lie where the dab
// does.
void unite(Rect& into, const Rect& other) {
    into = {std::min(into.top, other.top), std::min(into.left, other.left), std::max(into.bottom, other.bottom),
            std::max(into.right, other.right)};
}

// Only the first copy moves sequential ranks on, so that all show the same item.
void store_hose_item(picture* target, Point, const FixedPoint* position, void* context) {
    auto& item = *static_cast<HoseItem*>(context);
    const auto& [rank, angle, scale] = item.values;
    Rect painted;
    // The flag falls before the store is tried, so the ranks aren't moved on by a later copy even
    // if the first one fails.
    const bool advance = std::exchange(item.first, false);
    if (!structured_clone_store(target, position, rank[0], rank[1], rank[2], angle, scale, &painted, advance,
                                item.hose))
        return;
    if (item.grown)
        unite(*item.grown, painted);
    else
        glbFunc.output_point_update(&painted, 1, true);
}

// With less coverage where the stroke has been before. It is a share of `most`, not of the dab's opacity.
Dab left_of_dab(const pen_header& dab, Point point, Fixed most) {
    // All coverage starts at 0, so whatever the loop skips stays unpainted. A dab without opacity
    // comes back blank, which also keeps the division by `most` out of that case.
    Dab left = make_dab(dab.nrows, dab.ncols, dab.center_v, dab.center_h);
    const Fixed opacity = pBSR->opacity;
    if (!left || opacity <= 0) return left;
    const int top = point.v - dab.center_v, left_side = point.h - dab.center_h;
    const uint8_t* coverage = dab.coverage();
    uint8_t* out = left->coverage();
    for (int row = 0; row < dab.nrows; ++row)
        for (int column = 0; column < dab.ncols; ++column, ++coverage, ++out) {
            if (*coverage == 0) continue;
            // With opacity 65536 and coverage 128 this asks for 32896. If 16448 of it is left and
            // `most` is 65536, the byte becomes 64, half of what the dab had.
            const Fixed amount = running.cover.Left(left_side + column, top + row, *coverage * opacity / 255);
            *out = static_cast<uint8_t>(std::min((amount * 255 + most / 2) / most, 255));
        }
    return left;
}

void store_what_is_left(StoreProc store, const pen_header& dab, Point point, const FixedPoint* position,
                        picture* target) {
    // The coverage in `left` is a share of `most`, so the store must see `most` as the opacity.
    // The dab's own opacity is put back afterwards, for the depth store and for the copies that
    // follow. When memory is short, this dab's colour is left out.
    const Fixed opacity = pBSR->opacity, most = running.cover.MostLeft(opacity);
    const Dab left = left_of_dab(dab, point, most);
    if (!left) return;
    set_brush_state_opacity(most);
    store(left.get(), point, position, target, pBSR);
    set_brush_state_opacity(opacity);
}

// Round tips whose paint grows denser with each dab, along one line.
bool has_pale_ends() {
    const BrushDefinitionRecord& b = brush();
    // fill_end reckons with a full circle moving along a straight line, which is why squeezed,
    // jittered and multiple tips are excluded.
    return b.is_digital_wet_brush() && b.pen_type != PenMethod::DigitalWetRemoveDensity &&
           b.dab_type == DabType::Circular && b.thinness == 1 && b.stroke_type == StrokeType::Single && b.jitter == 0;
}

} // namespace

// Evens out the density at one end of a stroke by laying the same dab again, each time only where
// dabs are still missing. (ux, uy) is the direction out of the stroke, in 16.16.
void fill_end(const LaidDab& end, Fixed ux, Fixed uy) {
    Point point;
    const pen_header* dab;
    aa_brush_coerce(&end.position, end.pen, &point, &dab);
    const double radius = end.pen->radius / 65536.0, out_h = ux / 65536.0, out_v = uy / 65536.0,
                 spacing = dab_spacing(end.pen->radius, dab_step(ux, uy)) / 65536.0;
    // Half the length of the chord at a squared distance from the centre line; 0 beyond the rim,
    // where the root would be of a negative number.
    const auto half_line = [=](double off) { return std::sqrt(std::max(radius * radius - off, 0.0)); };
    // Behind the dab's centre as many dabs lie on a place as amid the stroke, before it as many as equally near a side.
    std::vector<int> missing;
    for (int row = 0; row < dab->nrows; ++row)
        for (int column = 0; column < dab->ncols; ++column) {
            // Measured from the exact centre and not from the whole pixel, as the dab itself is
            // shifted by a fraction of one.
            const double h = point.h - dab->center_h + column - end.position.h / 65536.0,
                         v = point.v - dab->center_v + row - end.position.v / 65536.0;
            // With radius 10 and spacing 2, the centre lacks (2 * 10 - 10) / 2 = 5 dabs. On the
            // axis, 6 pixels behind it (-6 + 10) / 2 = 2 are missing, and 6 pixels before it (6 +
            // 2 * 8 - 10) / 2 = 6. Further behind than the radius the number is negative and
            // nothing is added.
            const double out = h * out_h + v * out_v, square = h * h + v * v, line = half_line(square - out * out);
            missing.push_back(RoundHalfUp((out + (out < 0 ? line : 2 * half_line(square) - line)) / spacing));
        }
    const int most = std::ranges::max(missing);
    // The extra dabs get the colour and strength of the end dab, not those of the latest one. The
    // present state returns after the loop, which is why a shortage of memory breaks out of it
    // instead of returning.
    const BrushStateRec now = std::exchange(*pBSR, end.state);
    for (int laid = 0; laid < most; ++laid) {
        const Dab part = make_dab(dab->nrows, dab->ncols, dab->center_v, dab->center_h);
        if (!part) break;
        // Pass `laid` keeps the coverage of pixels that lack more than `laid` dabs, so a pixel
        // that lacks 3 is painted in passes 0, 1 and 2.
        std::transform(missing.begin(), missing.end(), dab->coverage(), part->coverage(),
                       [=](int dabs, uint8_t coverage) { return dabs > laid ? coverage : uint8_t{0}; });
        store_with_wrap(part.get(), &end.position, point, 1);
    }
    *pBSR = now;
}

bool has_directed_dabs() { return glbUmbrane.dab_plan->angles.size() > 1 && brush().angle_animator == Animator::Angle; }

const aa_pen* evaluate_pen(BrushTrackingState* ts) {
    // A dab that has to point along the stroke can't be turned before there is a direction, so
    // none is laid yet.
    if (has_directed_dabs() && ts->dir_h == 0 && ts->dir_v == 0) return nullptr;
    const DabPlan& plan = *glbUmbrane.dab_plan;
    // A single size needs no fraction. Without any pens the fraction is still worked out, because
    // choose_pen derives the radius of a hose item from it.
    const Fixed size = plan.radii.size() != 1 ? size_fraction(ts) : 0;
    const Fixed angle = plan.angles.size() > 1 ? angle_fraction(ts, kDabAngle) : 0;
    return choose_pen(size, angle);
}

void aa_brush_coerce(const FixedPoint* position, const aa_pen* pen, Point* point, const pen_header** dab) {
    const int n = pen->n, shift = std::countr_zero(static_cast<unsigned>(n));
    const auto fine = [n](Fixed place) { return static_cast<int32_t>((int64_t{place} * n + 0x8000) >> 16); };
    const int32_t h = fine(position->h), v = fine(position->v);
    *point = {.v = static_cast<int16_t>(v >> shift), .h = static_cast<int16_t>(h >> shift)};
    *dab = &pen->dab(((n - 1) & h) + ((n - 1) & v) * n);
}

void output_point(BrushTrackingState* ts, StrokeParams& params, StructuredCloneParams& hose) {
    const ColorsOfOneDab colors;
    // Place and tracking state are copied, so the offset of a playback doesn't reach the caller's
    // stroke.
    BrushSavePnt place = *ts->point;
    if (params.replaying && params.playback) place.x += params.ox, place.y += params.oy;
    BrushTrackingState tracking = *ts;
    tracking.point = &place;
    ts = &tracking;

    const bool lays_items = brush().stroke_type == StrokeType::ImageHose;
    // Without a pen the dab is dropped, except for image hoses, which have none. The call also
    // sets the current radius, on which the offsets and the grain below depend.
    const aa_pen* pen = evaluate_pen(ts);
    if (!pen && !lays_items) return;

    // What is copied from the picture itself has the edge of the selection as it is shown.
    if (static_cast<const void*>(*glbUmbrane.clone_source) == *glbUmbrane.main_drawing_buffer) running.edge.Close();
    FixedPoint position{place.x, place.y};
    if (params.replaying && (!params.playback || brush().stroke_type == StrokeType::Multi)) {
        // The offsets are in radii: 0x8000 at a radius of 10 moves the dab by 5 pixels. On this
        // path modify_dab isn't called, and a colour that it would have changed comes from params.
        position.h += FixedProduct(*glbUmbrane.cur_radius, params.px);
        position.v += FixedProduct(*glbUmbrane.cur_radius, params.py);
        const ColorModifyProc modifier = *glbUmbrane.colormodifyproc;
        if (brush().clone_sample || (modifier && modifier(kIsActive, nullptr, nullptr))) pBSR->color = params.color;
    } else if (!modify_dab(&position, ts)) {
        return;
    }
    // Only now, since the pen has set the radius.
    set_dab_strength(grain_fraction(ts), pressed_opacity(ts), depth_fraction(ts));

    if (lays_items) {
        HoseItem item{.values = {}, .hose = hose};
        if (compute_image_hose_animators(ts, hose, &item.values))
            enumerate_pattern_symmetries(*glbUmbrane.main_drawing_picture, {}, &position, &item, store_hose_item);
        return;
    }
    Point point;
    const pen_header* dab;
    aa_brush_coerce(&position, pen, &point, &dab);
    // What paints on masks knows no picture that is carried along.
    const bool carries_one_color = !use_pixel_well() || painted_mask().kind != MaskKind::Image;
    // The well mixes the colour before the store and is brought up to date after it by
    // well_postproc. last_dab_color hands the result from one dab to the next.
    if (carries_one_color)
        well_preproc(point, *glbUmbrane.cur_radius, *glbUmbrane.last_dab_color, running.resaturation, ts);
    // A brush that has run out of paint stores nothing, yet its well goes on below.
    if (!carries_one_color || brush_carries_paint()) {
        // The inner block ends the pixel wells right after the store, before well_postproc runs.
        const PixelWells wells(point, dab);
        store_with_wrap(dab, &position, point, 1);
    }
    if (has_pale_ends()) {
        // Kept with the state it was painted with, for fill_end. The first dab is set only while
        // there is no last one, so a stroke of one dab has the same dab at both ends.
        const LaidDab laid{pen, position, *pBSR};
        if (!running.last_dab) running.first_dab = laid;
        running.last_dab = laid;
    }
    if (carries_one_color) *glbUmbrane.last_dab_color = well_postproc(ts);
}

// Paints one copy of a dab into one picture. On true, rect is the part inside the picture; on
// false the dab lies wholly outside, nothing is painted and rect isn't clipped.
bool normal_store(const pen_header* dab, Point point, const FixedPoint* position, picture* target, Rect* rect) {
    const PictureView view = glbFunc.view_picture(target);
    get_pen_rect(dab, point, rect);
    Rect whole{};
    glbFunc.zelkGetPictureSize(target, whole.right, whole.bottom);
    if (RectOutsideRect(*rect, whole)) return false;
    *rect = {std::max(rect->top, whole.top), std::max(rect->left, whole.left), std::min(rect->bottom, whole.bottom),
             std::min(rect->right, whole.right)};

    const bool draws_depth =
        impastovectorproc && impastostoreproc && view.depth && (pBSR->z_drawing_mask & DepthDrawingMask::DrawDepth);
    // The mask can turn colour off only where depth is really drawn. On a picture without depth, a
    // brush set to depth alone still paints colour.
    const bool draws_color = !draws_depth || (pBSR->z_drawing_mask & DepthDrawingMask::DrawColor);
    pBSR->dab_h = position->h;
    pBSR->dab_v = position->v;
    // Moves on with each copy that touches the picture; those outside have returned before.
    running.rounding = next_rounding(running.rounding);
    if (const StoreProc store = *glbUmbrane.storeproc; store && draws_color) {
        if (running.cover)
            store_what_is_left(store, *dab, point, position, target);
        else
            store(dab, point, position, target, pBSR);
    }
    // Depth takes the whole dab, also where the colour was reduced to what is left.
    if (draws_depth) impastostoreproc(dab, point, position, target, pBSR);
    return true;
}

void store_with_wrap(const pen_header* dab, const FixedPoint* position, Point point, int16_t flag) {
    struct Context {
        const pen_header* dab;
        int16_t flag;
    } context{dab, flag};
    // The callback is a plain function pointer and can't capture, so dab and flag go through the
    // context. Copies outside the picture aren't reported.
    enumerate_pattern_symmetries(*glbUmbrane.main_drawing_picture, point, position, &context,
                                 [](picture* target, Point point, const FixedPoint* position, void* data) {
                                     const auto& [dab, flag] = *static_cast<Context*>(data);
                                     Rect stored;
                                     if (normal_store(dab, point, position, target, &stored))
                                         glbFunc.output_point_update(&stored, flag, false);
                                 });
}

namespace {

// The eight copies of a place in a picture that repeats, each from the one before: h and v in pictures, and by how many
// of the pattern's shifts the row or column moves along.
struct CopyStep {
    int8_t across, down;
};
// The steps add up to a walk around the original: (1,0), (1,1), (0,1), (-1,1), (-1,0), (-1,-1),
// (0,-1), (1,-1).
constexpr CopyStep kCopySteps[8] = {{1, 0}, {0, 1}, {-1, 0}, {-1, 0}, {0, -1}, {0, -1}, {1, 0}, {1, 0}};

void enumerate(picture* target, Point point, FixedPoint position, void* context, SymmetryProc proc, bool moves_point) {
    canvas* document = *glbUmbrane.main_drawing_buffer;
    // A layer repeats with the page, whose size its own planes don't have.
    const PictureView wrap = document && target == *glbUmbrane.main_drawing_picture ? glbFunc.view_document(document)
                                                                                    : glbFunc.view_picture(target);
    // The original comes before the copies, and comes even when nothing repeats. store_hose_item
    // relies on that order for its sequence.
    proc(target, point, &position, context);
    if (!wrap.wrap_on) return;
    for (const CopyStep& step : kCopySteps) {
        int h = 0, v = 0;
        if (wrap.wrap_kind == 1 || wrap.wrap_kind == 2) {
            // For a picture of 400 by 300 with a shift of 50, a step down moves by (50, 300) in
            // kind 2 and by (0, 300) in kind 1.
            h = step.across * wrap.width + (wrap.wrap_kind == 2 ? step.down * wrap.wrap_shift : 0);
            v = step.down * wrap.height;
        } else if (wrap.wrap_kind == 3) { // columns take the place of rows
            v = step.across * wrap.height + step.down * wrap.wrap_shift;
            h = step.down * wrap.width;
        }
        position.h += h * kFixedOne;
        position.v += v * kFixedOne;
        // Point and position move by the same whole pixels, so the shifted dab chosen for the
        // original also fits each copy.
        if (moves_point) {
            point.h = static_cast<int16_t>(point.h + h);
            point.v = static_cast<int16_t>(point.v + v);
        }
        proc(target, point, &position, context);
    }
}

} // namespace

void enumerate_pattern_symmetries(picture* target, Point point, const FixedPoint* position, void* context,
                                  SymmetryProc proc) {
    enumerate(target, point, *position, context, proc, true);
}
// Each copy gets a point of (0, 0); only the position tells where it lies.
void enumerate_pattern_symmetries_fixed(picture* target, const FixedPoint* position, void* context, SymmetryProc proc) {
    enumerate(target, {}, *position, context, proc, false);
}

namespace {

// While an effect lays a dab, the stores see a stroke being replayed.
class ReplayingStroke {
public:
    // The flag ends as false whatever it was before, so these objects must not be nested.
    ReplayingStroke() { *glbUmbrane.replaying_stroke = true; }
    ~ReplayingStroke() { *glbUmbrane.replaying_stroke = false; }
};

struct EffectDab {
    const pen_header* dab;
    Rect* grown;
};

// Reports nothing to the screen, unlike store_with_wrap: it marks the wet area and adds the copy
// to the rectangle that the caller gets back.
void store_effect_dab(picture* target, Point point, const FixedPoint* position, void* context) {
    const auto& [dab, grown] = *static_cast<EffectDab*>(context);
    Rect stored;
    if (!normal_store(dab, point, position, target, &stored)) return;
    dab_wet_paint_update(&stored);
    unite(*grown, stored);
}

void lay_effect_dab(const aa_pen& pen, const FixedPoint& position, Rect* painted) {
    Point point;
    EffectDab dab{.dab = nullptr, .grown = painted};
    aa_brush_coerce(&position, &pen, &point, &dab.dab);
    // Gives unite a rectangle at the dab's place to grow from. It isn't clipped, so the result may
    // reach past the picture.
    get_pen_rect(dab.dab, point, painted);
    // Declared before the wells and so destroyed after them: their last step still sees a stroke
    // being replayed.
    const ReplayingStroke replaying;
    if (use_pixel_well()) pixel_well_init(point);
    if (use_pixel_well_depth()) pixel_well_depth_init(point);
    const PixelWells wells(point, dab.dab);
    enumerate_pattern_symmetries(*glbUmbrane.main_drawing_picture, point, &position, &dab, store_effect_dab);
}

void lay_effect_item(const ih_data& values, const FixedPoint& position, StructuredCloneParams& hose, Rect* painted) {
    const auto h = static_cast<int16_t>((position.h + 0x8000) >> 16);
    // An empty rectangle at the nearest pixel. Starting from zeros, unite would stretch the result
    // to the picture's corner.
    const auto v = static_cast<int16_t>((position.v + 0x8000) >> 16);
    *painted = {v, h, v, h};
    HoseItem item{.values = values, .hose = hose, .grown = painted};
    enumerate_pattern_symmetries(*glbUmbrane.main_drawing_picture, {}, &position, &item, store_hose_item);
}

} // namespace

void dab_of_paint(const FixedPoint* at, Rect* painted, Fixed size, Fixed angle, Fixed grain, Fixed opacity,
                  uint32_t rank1, uint32_t rank2, uint32_t rank3, bool keep_angle, StructuredCloneParams& hose) {
    const ColorsOfOneDab colors;
    const BrushDefinitionRecord& b = brush();
    const bool has_clone = *glbUmbrane.clone_source;
    const auto follows_clone = [=](int8_t animator) { return has_clone && animator == Animator::Clone; };
    FixedPoint position = *at;
    // Rounded down. The empty rectangle made from it is what the caller gets if no dab is laid.
    const Point whole = {.v = static_cast<int16_t>(position.v >> 16), .h = static_cast<int16_t>(position.h >> 16)};
    *painted = {whole.v, whole.h, whole.v, whole.h};

    Fixed lightness = kFixedOne;
    // The clone source is looked up once, at the place before any modifier moves it, and only if
    // some setting follows it.
    if (follows_clone(b.radius_animator) || follows_clone(b.angle_animator) || follows_clone(b.grain_animator) ||
        follows_clone(b.opacity_animator) || follows_clone(b.depth_animator))
        lightness = clone_lightness(clone_color_under(whole));
    const auto lit = [&](int8_t animator, Fixed fraction) {
        return follows_clone(animator) ? FixedProduct(lightness, fraction) : fraction;
    };
    // Lightness replaces size and angle outright, while it only scales grain, opacity, depth and
    // ranks.
    if (follows_clone(b.radius_animator)) size = lightness;
    if (follows_clone(b.angle_animator) && !keep_angle) angle = lightness;
    const aa_pen* pen = choose_pen(size, angle);
    if (!modify_dab(&position, nullptr)) return;

    running.rounding = first_rounding(to_document(whole)); // not from the last stroke
    set_stroke_state();
    pBSR->alter_transparency = painting_a_layer() && !*glbUmbrane.preserve_transparency;
    pBSR->pick_up_underlying = painting_a_layer() && *glbUmbrane.pick_up_underlying_color;
    set_dab_strength(lit(b.grain_animator, grain), lit(b.opacity_animator, opacity), lit(b.depth_animator, kFixedOne));
    if (b.is_digital_wet_brush()) glbFunc.prepare_digital_wet(*glbUmbrane.main_drawing_picture);

    if (b.stroke_type == StrokeType::ImageHose) {
        const auto rank = [&](int8_t animator, uint32_t given) {
            // Returned before the limit below, which could change the marker. Other ranks are held
            // to 16 bits, so 1.0 becomes 0xFFFF.
            if (animator == Animator::Sequential) return kNextInSequence;
            return std::min<uint32_t>(static_cast<uint32_t>(lit(animator, static_cast<Fixed>(given))), 0xFFFF);
        };
        const ih_data values{
            .rank = {rank(b.rank1_animator, rank1), rank(b.rank2_animator, rank2), rank(b.rank3_animator, rank3)},
            .angle = static_cast<uint16_t>(angle),
            .scale = hose_scale(size, hose)};
        lay_effect_item(values, position, hose, painted);
    } else if (pen) {
        // A brush that has neither pens nor items lays nothing here.
        lay_effect_dab(*pen, position, painted);
    }
}

// Width and height matter only to image hoses. The rectangle stays empty for other brushes that
// have no pens.
void dab_max_rect(Rect* rect, int16_t width, int16_t height) {
    *rect = {};
    if (brush().stroke_type == StrokeType::ImageHose)
        *rect = {0, 0, height, width};
    else if (!glbUmbrane.pen_vector->empty())
        *rect = wellbuf_rect;
}

void dab_wet_paint_update(Rect* rect) {
    picture* target = *glbUmbrane.main_drawing_picture;
    // Both must hold: the brush is a wet one and the layer is of the watercolour kind.
    if ((brush().wet || brush().is_water_color_brush()) && glbFunc.view_picture(target).kind == CruiserKind::WaterColor)
        glbFunc.add_wet_rect(target, *rect);
}
