/*
 * Carries a stroke from pen points to paint: the first point sets up the state, a next point turns
 * the way since the last one into paint, and the end lays what is still owed and forgets the
 * places. The work goes to a rake, to a stroke procedure, to a computed brush that paints vectors,
 * or to dabs spaced along the way and laid by output_point. What lasts between calls is in
 * running, so first, next and end must come in this order, one stroke at a time. for_all_pen_spans
 * stands apart: it walks the rows of one dab and uses none of this state.
 */
#include "RIPLib/Source/BrushEngine/StrokeEntry.h"
#include "Frameworks/Renderer/Renderer.h"
#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Time.h"
#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/DepthWell.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/FineDensity.h"
#include "RIPLib/Source/BrushEngine/PixelWell.h"
#include "RIPLib/Source/BrushEngine/RakeBrush.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/BrushEngine/TileWalk.h"
#include "RIPLib/Source/StrokeBrushes/Brush.h"
#include "RIPLib/Source/StrokeBrushes/DeformableBrushes.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>

RunningStroke running;

namespace {

// Far outside the angles that FixATan2 gives, so it cannot be mistaken for one.
constexpr Fixed kNoDirection = 100 * kFixedOne;
constexpr Fixed kFirstVelocity = 10 * kFixedOne;

float real(Fixed value) { return static_cast<float>(value) / kFixedOne; }

// Lives from the first point to finish_stroke; while it is null, the update and terminate
// functions do nothing.
std::unique_ptr<CDeformableBitmapBrush> deformable_brush;

// Null for brushes that are not computed and while there are no brush globals; callers must test
// it.
CBrush* computed_brush() {
    CBrushGlobals* globals = *glbUmbrane.fBrushGlobals;
    return brush().is_computed_brush() && globals ? globals->current : nullptr;
}

// The deformable brush does not replace the dabs: the entry points go on to lay them after it has
// been set up or updated.
bool UseDeformableBitmapBrush() {
    return !firstpointproc && !nextpointproc && !endproc && !brush().is_computed_brush() && use_deformable_brush();
}

void InitializeDeformableBitmapBrush(BrushSavePnt* p) {
    deformable_brush = std::make_unique<CDeformableBitmapBrush>();
    deformable_brush->InitializeDeformableMedia();
    BrushTrackingState ts{.point = p};
    deformable_brush->UpdateDeformableMedia(&ts, true);
}

void UpdateDeformableBitmapBrush(BrushSavePnt* p) {
    if (!deformable_brush) return;
    BrushTrackingState ts{.point = p};
    deformable_brush->UpdateDeformableMedia(&ts, false);
}

void TerminateDeformableBitmapBrush() {
    if (!deformable_brush) return;
    deformable_brush->TerminateDeformableMedia();
    deformable_brush.reset();
}

// Works on a copy, since the distances along a stroke are measured between points without the
// playback offset.
BrushSavePnt played_back(const BrushSavePnt& p, const StrokeParams& params) {
    BrushSavePnt moved = p;
    if (params.playback) moved.x += params.ox, moved.y += params.oy;
    return moved;
}

void note_pressure(const BrushSavePnt& painted) {
    running.painted_pressure = std::max(running.painted_pressure, painted.pressure);
}

void start_computed_stroke(BrushSavePnt* p, const StrokeParams& params, BrushTrackingState* ts, bool option) {
    const int16_t mask = pBSR->z_drawing_mask; // channels take no depth
    picture* target = *glbUmbrane.main_drawing_picture;
    const PictureView view = glbFunc.view_picture(target);
    const bool is_wet = view.kind == CruiserKind::WaterColor || view.kind == CruiserKind::LiquidInk; // no relief
    running.draws_depth = (mask & DepthDrawingMask::DrawDepth) && view.depth && !is_wet;
    // A stroke that draws no depth draws colour whatever the mask says, so at least one of the two
    // is on.
    running.draws_color = !running.draws_depth || (mask & DepthDrawingMask::DrawColor);
    set_depth(ts);
    running.last_seen = played_back(*p, params);
    // This state outlives the call, so it points at running.last_seen and not at the caller's
    // point.
    running.last_state = {.point = &running.last_seen, .velocity = kFirstVelocity};
    CBrush* engine = computed_brush();
    if (!engine) return;
    seed_eng_rnd((*glbUmbrane.fBrushGlobals)->random->Random()); // the one seed that scripts keep
    engine->SetUpStroke(target, *glbUmbrane.main_drawing_buffer, *glbUmbrane.main_drawing_mask);
    engine->PaintVector(nullptr, &running.last_state, true, false, option);
}

void go_on_computed_stroke(BrushSavePnt* p, const StrokeParams& params, const BrushTrackingState& ts, bool option) {
    BrushSavePnt point = played_back(*p, params);
    BrushTrackingState current = ts;
    current.point = &point;
    // Measured from the last painted place, not the last point, so that steps too short to paint
    // add up until they pass least_step. The subtraction is in doubles, as the difference of two
    // Fixed values could overflow.
    const double moved =
        std::hypot(p->x - double(running.last_painted.x), p->y - double(running.last_painted.y)) / 65536;
    if (moved > least_step() || brush().continuous_time_deposition) {
        if (CBrush* engine = computed_brush()) engine->PaintVector(&running.last_state, &current, false, false, option);
        running.last_painted = *p;
        note_pressure(*p);
    }
    running.last_seen = point;
    running.last_state = current;
    // The copied state still points at the local point, which ends with this call.
    running.last_state.point = &running.last_seen;
}

// Resaturation that runs out along the stroke.
void taper_resaturation(Fixed dist) {
    const BrushDefinitionRecord& b = brush();
    if (!b.tapering_resat) return;
    running.length += dist / 65536.0;
    // With a resat of 0.8 and a taper distance of 200, a length of 50 leaves 150 / 200 * 0.8 =
    // 0.6; from 200 on it is 0.
    running.resaturation =
        running.length < b.resat_taper_dist
            ? static_cast<float>((b.resat_taper_dist - running.length) / b.resat_taper_dist * b.resat)
            : 0;
}

// How long the tip is in a direction, as a share of its radius.
Fixed tip_length(Fixed ux, Fixed uy) {
    // Turns the direction back into the tip's own axes and measures it there. A direction of zero
    // gives 0, and dab_spacing then falls back on its minimum.
    const Fixed h = FixedProduct(running.backwards[0], ux) + FixedProduct(running.backwards[2], uy);
    const Fixed v = FixedProduct(running.backwards[1], ux) + FixedProduct(running.backwards[3], uy);
    return FixedVectorLength(h, v);
}

// While the engine paints, the edge of the selection is open.
struct StrokeStep {
    // A destructor, so that early returns close the edge too.
    ~StrokeStep() { running.edge.Close(); }
};

// What the last stroke kept of the places that it painted.
void forget_places() {
    pBSR->whole_edge = false;
    running.cover = {};
    // The tiles are dropped without being closed, so a StrokeStep has to have closed them before;
    // otherwise the bare inner parts would stay in the picture.
    running.edge = {};
    running.selected = {};
    running.left_over = {};
    running.first_dab.reset();
    running.last_dab.reset();
}

bool is_thinned_ribbon() {
    return brush().dab_type == DabType::Rendered && brush().brush_source == BrushSource::PatternOpacity;
}

StrokeCover::Edge edge_of_tip() {
    using enum StrokeCover::Edge;
    if (is_thinned_ribbon()) return Stays; // or it would be darker where it lies on itself in a bend
    return !keeps_edge(brush()) ? FillsUp : has_smooth_edge(brush()) ? Stays : StaysSoft;
}

// What settings follow: the single steps of a slow hand go this way and that, and show the more, the broader the brush.
// Dabs that turn follow the last pixel, or they would stand across each bend.
FixedPoint direction_of_way(Fixed dx, Fixed dy, Fixed dist) {
    const float seen = brush().angle_animator == Animator::Angle ? 0.5f : std::max(4.0f, 0.75f * brush().radius);
    const Fixed looked_back = to_fixed(seen);
    // The remembered way fades with the distance gone: a radius of 20 looks back 15 pixels, so a
    // step of 3 keeps 0.8 of it and one of 15 or more keeps nothing. A distance of 0 keeps it
    // whole, which is how the end of a stroke asks for the present direction.
    Fixed kept = std::max(kFixedOne - FixedQuotient(dist, looked_back), 0);
    // In a sharp turn the mean of both ways would lie across them, and notch a line that is as wide on both.
    if (int64_t{running.way.h} * dx + int64_t{running.way.v} * dy < 0) kept = -kept;
    running.way = {FixedProduct(running.way.h, kept) + dx, FixedProduct(running.way.v, kept) + dy};
    const Fixed length = FixedVectorLength(running.way.h, running.way.v);
    // Nothing remembered and nothing added: zero stands for no direction.
    if (length == 0) return {};
    return {FixedQuotient(running.way.h, length), FixedQuotient(running.way.v, length)};
}

// From its first dab; a touch may have any.
FixedPoint direction_of_start() {
    const FixedPoint from = running.first_dab->position, to = running.last_dab->position;
    const Fixed length = FixedVectorLength(to.h - from.h, to.v - from.v);
    if (length == 0) return {kFixedOne, 0};
    return {FixedQuotient(to.h - from.h, length), FixedQuotient(to.v - from.v, length)};
}

// The end is filled against the way, backwards from the first dab. The empty first_dab then tells
// later steps that the start is done.
void fill_start() {
    const FixedPoint way = direction_of_start();
    fill_end(*running.first_dab, -way.h, -way.v);
    running.first_dab.reset();
}

// Before it has come so far, a stroke may turn another way.
bool tells_direction() {
    const FixedPoint from = running.first_dab->position, to = running.last_dab->position;
    return FixedVectorLength(to.h - from.h, to.v - from.v) > running.first_dab->pen->radius / 2;
}

// A long tip that turns with the stroke swings out in a bend: if it left out angles there, its edge would be scalloped.
// At a corner none lies across it.
void swing_tip(const BrushSavePnt& from, const BrushTrackingState& to, StrokeParams& params,
               StructuredCloneParams& hose) {
    // The step below is the difference of the first two planned angles, so the plan must hold at
    // least two once a brush has directed dabs.
    const std::vector<Fixed>& angles = glbUmbrane.dab_plan->angles;
    if (!has_directed_dabs() || !keeps_edge(brush()) || brush().thinness >= 1) return;
    CVector2D before{real(running.way_of_dab.h), real(running.way_of_dab.v)}, now{real(to.dir_h), real(to.dir_v)};
    if (before.Dot(now) < 0) before = before * -1; // it is as long to both sides
    constexpr float kCorner = 0.6f;
    const float turn = std::abs(std::atan2(before.Cross(now), before.Dot(now))), step = real(angles[1] - angles[0]);
    // A turn of 0.5 with angles 0.2 apart gives ceil(2.5) = 3 parts, and so two dabs in between,
    // at 1/3 and 2/3; the caller lays the one at the end. From 0.6 on a turn counts as a corner
    // and gets none.
    const int parts = turn < kCorner ? static_cast<int>(std::ceil(turn / step)) : 1;
    for (int i = 1; i < parts; ++i) {
        const float share = static_cast<float>(i) / static_cast<float>(parts);
        const auto between = [&](Fixed a, Fixed b) { return a + FixedProduct(b - a, to_fixed(share)); };
        BrushSavePnt place = *to.point;
        place.x = between(from.x, place.x), place.y = between(from.y, place.y);
        place.pressure = between(from.pressure, place.pressure);
        CVector2D way = before * (1 - share) + now * share;
        // A mean of two differing unit directions is shorter than 1 and has to be stretched before
        // it serves as a direction.
        way.Unitize();
        BrushTrackingState ts{
            .point = &place, .velocity = to.velocity, .dir_h = to_fixed(way.x), .dir_v = to_fixed(way.y)};
        output_point(&ts, params, hose);
    }
}

// to_next_dab carries the distance still to go from one step into the next, so the spacing does
// not depend on how the pen's way is cut into steps. With a spacing of 4, 3 to go and a step of
// 10, dabs fall at 3 and 7, and 1 remains to go in the next step.
void lay_spaced_dabs(BrushSavePnt* p, Fixed dist, Fixed ux, Fixed uy, StrokeParams& params,
                     StructuredCloneParams& hose) {
    // lay_last_dab paints here with empty params, so the playback offset has to be in it already.
    running.last_seen = played_back(*p, params);
    const PenRates rates(running.last_point, *p, dist);
    // Added once for each dab. After a velocity of 10, a step of 2 gives (2 - 10) / 2 = -4, so the
    // dabs get 6, then 2, where the limit in the loop holds it. A step of 0 would divide by zero.
    const Fixed acceleration = dist == 0 ? 0 : FixedQuotient(dist - running.velocity, dist);
    Fixed step = dab_step(ux, uy);
    // Asked again after each dab, with cur_radius and step as they are by then.
    const auto space = [&] { return dab_spacing(*glbUmbrane.cur_radius, step); };
    Fixed spacing = space();
    // Dabs that turn with the stroke could not begin it before it had a direction.
    if (!running.to_next_dab) {
        // With 0 to go, the first dab falls where the stroke began. It has no way behind it, so
        // direction_of_way can answer just what is put into running.way here.
        running.to_next_dab = has_directed_dabs() ? 0 : spacing;
        running.way = {ux, uy};
    }
    Fixed& phase = *running.to_next_dab;

    const auto go = [&](Fixed way) { return direction_of_way(FixedProduct(ux, way), FixedProduct(uy, way), way); };
    const auto lay = [&](Fixed way) {
        const FixedPoint direction = go(way);
        // swing_tip needs the place of the dab before, so that is taken out as the new one goes
        // in.
        const BrushSavePnt last = std::exchange(running.last_painted, running.last_point);
        note_pressure(running.last_point);
        BrushSavePnt place = running.last_point;
        BrushTrackingState ts{
            .point = &place, .velocity = running.velocity, .dir_h = direction.h, .dir_v = direction.v};
        // Zero until a dab of this stroke has had a direction; before that there is nothing to
        // swing from.
        if (running.way_of_dab.h != 0 || running.way_of_dab.v != 0) swing_tip(last, ts, params, hose);
        running.way_of_dab = direction;
        output_point(&ts, params, hose);
    };
    if (dist == 0) { // paint runs on while the pen stands still
        lay(0);
        // The dab was laid without waiting for its turn, so a full interval starts again.
        phase = spacing;
        return;
    }
    Fixed left = dist;
    // This ends because each round takes phase off, and from the second round on phase is a
    // spacing, which dab_spacing keeps at 1/16 of a pixel or more.
    while (left >= phase) {
        running.last_point.x += FixedProduct(ux, phase);
        running.last_point.y += FixedProduct(uy, phase);
        rates.advance(running.last_point, phase);
        // Not beyond the speed of this step: a short one after a long one would leave it below nothing, and a blot.
        running.velocity = acceleration < 0 ? std::max(running.velocity + acceleration, dist)
                                            : std::min(running.velocity + acceleration, dist);
        lay(phase);
        step = dab_step(ux, uy);
        spacing = space();
        left -= phase;
        phase = spacing;
    }
    phase -= left;
    // The way past the last dab counts for the direction too, though no dab has been laid on it
    // yet.
    go(left);
    if (running.first_dab && tells_direction()) fill_start();
}

// The first steps of a mouse lead along the pixels or aslant: too short a way to turn a large dab by, or to tell how
// broad a line is that swells with its direction.
bool waits_for_direction(Fixed dist) {
    constexpr Fixed kTelling = 4 * kFixedOne;
    // Once to_next_dab is set the dabs have begun, and there is no more waiting.
    if (nextpointproc || brush().is_computed_brush() || running.to_next_dab) return false;
    // A radius of 40 asks for a way of 10 pixels, a radius of 8 for the least of 4.
    if (has_directed_dabs()) return dist < std::max(to_fixed(brush().radius) / 4, kTelling);
    return brush().radius_animator == Animator::Angle && dist < kTelling;
}

// Dabs that lie far apart would let a line end before the pen, and a frame drawn by hand stay open. One that still
// waits for a direction takes what there is.
void lay_last_dab() {
    StrokeParams params;
    StructuredCloneParams hose;
    // The stroke ended while it still waited: last_state holds its starting place with the latest
    // direction, and a very short stroke gets its dab from that.
    if (!running.to_next_dab && running.last_state.point) return output_point(&running.last_state, params, hose);
    constexpr Fixed kLeast = kFixedOne / 4;
    const Fixed dx = running.last_point.x - running.last_painted.x, dy = running.last_point.y - running.last_painted.y;
    const Fixed left = FixedVectorLength(dx, dy);
    if (left < kLeast || !running.to_next_dab) return;
    const Fixed ux = FixedQuotient(dx, left), uy = FixedQuotient(dy, left), radius = *glbUmbrane.cur_radius;
    // The extra dab is for smooth-edged tips whose dabs lie no farther apart than the radius;
    // others end with their last regular dab.
    if (!glbUmbrane.dab_plan->smooth_edge || dab_spacing(radius, dab_step(ux, uy)) > radius) return;
    const FixedPoint way = direction_of_way(0, 0, 0);
    BrushTrackingState ts{.point = &running.last_seen, .velocity = running.velocity, .dir_h = way.h, .dir_v = way.v};
    output_point(&ts, params, hose);
}

void fill_last_ends() {
    if (!running.last_dab) return;
    // Taken before fill_start, which resets the first_dab that direction_of_start reads. A stroke
    // too short to have filled its start gets both ends from this one direction.
    const FixedPoint way = running.first_dab ? direction_of_start() : direction_of_way(0, 0, 0);
    if (running.first_dab) fill_start();
    fill_end(*running.last_dab, way.h, way.v);
}

} // namespace

void set_depth(BrushTrackingState* ts) {
    pBSR->depth = FixedProduct(depth_fraction(ts), to_fixed(brush().depth));
    // The same amount with 8 bits after the point: 0.5 is 0x8000 in Fixed and 128 here.
    pBSR->depth_8 = static_cast<int16_t>(pBSR->depth >> 8);
}

void set_stroke_state() {
    const BrushDefinitionRecord& b = brush();
    canvas* document = *glbUmbrane.main_drawing_buffer;
    const DocumentView view = document ? glbFunc.view_document(document) : DocumentView{};
    mask_entry* entry = *glbUmbrane.main_drawing_mask;
    const bool channel = entry && glbFunc.view_mask(entry).has_own_plane();

    pBSR->mask_mode = !view.selection_masks     ? MaskMode::Unmasked
                      : view.selection_inverted ? MaskMode::InvertedSelection
                                                : MaskMode::Selection;
    pBSR->masked_target = pBSR->mask_mode != MaskMode::Unmasked && (painting_a_layer() || channel);
    pBSR->z_drawing_type = static_cast<uint8_t>(b.z_drawing_type);
    pBSR->z_drawing_mask = static_cast<uint8_t>(channel ? int{DepthDrawingMask::DrawColor} : b.z_drawing_mask);
    pBSR->paper_color = view.paper_color;
    pBSR->clone_color = b.clone_sample;
    pBSR->random_clone = (b.behavior_flags & BehaviorFlag::RandomCloneLookup) != 0;
    pBSR->smoothing = to_fixed(b.smoothing);
    pBSR->smoothing_8 = static_cast<int16_t>(pBSR->smoothing >> 8);
    z_average = Renderer::kFlatDepth;
    // Clears whole_edge and the cover as well, so StrokeEdge::Begin and a new StrokeCover have to
    // come after this function.
    forget_places();
}

Fixed dab_step(Fixed ux, Fixed uy) { return FixedProduct(tip_length(ux, uy), to_fixed(brush().advance)); }

Fixed dab_spacing(Fixed radius, Fixed step) {
    constexpr Fixed kLeast = kFixedOne / 16; // a brush file may ask for none, which would never end
    // A radius of 20 and a step of 0.25 give 5 pixels, unless min_advance asks for more.
    return std::max({FixedProduct(radius, step), to_fixed(brush().min_advance), kLeast});
}

Point nearest_pixel(const BrushSavePnt& p) {
    // Half a pixel is added before the shift, which rounds to the nearest: 2.5 becomes 3 and 2.25
    // becomes 2.
    return {.v = static_cast<int16_t>((p.y + 0x8000) >> 16), .h = static_cast<int16_t>((p.x + 0x8000) >> 16)};
}

void load_wells(BrushSavePnt first, uint32_t color, bool from_clone, bool map) {
    set_stroke_state(); // with the selection, outside of which no paint is taken up
    *glbUmbrane.last_dab_color = well_init(&first, color, from_clone, map);
    if (use_pixel_well()) pixel_well_init(nearest_pixel(first));
    if (use_pixel_well_depth()) pixel_well_depth_init(nearest_pixel(first));
}

void BrushEngine_brush_first_point(BrushSavePnt* p, StrokeParams& params, StructuredCloneParams& hose, bool option) {
    const StrokeStep step;
    if (UseDeformableBitmapBrush()) InitializeDeformableBitmapBrush(p);
    *params.direc = kNoDirection;
    running.direction = 100;
    running.pressure = p->pressure;
    running.painted_pressure = 0;
    running.faint_erasers = params.faint_erasers;
    // The pixel that holds the point, as the shift cuts the fraction off; nearest_pixel would
    // round it.
    running.rounding =
        first_rounding(to_document({.v = static_cast<int16_t>(p->y >> 16), .h = static_cast<int16_t>(p->x >> 16)}));
    set_stroke_state();
    running.edge.Begin();
    running.to_next_dab.reset();
    running.last_state = {}; // or a rake would end with the dab that an earlier brush still had to lay
    // StrokeCover divides by the opacity, so none is made at 0.
    if (brush().opacity > 0 && (brush().opacity_is_of_stroke() || is_thinned_ribbon()))
        running.cover = StrokeCover(brush().opacity, edge_of_tip());
    animation_start();
    if (brush().is_digital_wet_brush()) glbFunc.prepare_digital_wet(*glbUmbrane.main_drawing_picture);
    // A rake goes its own way from here and skips the set-up of spaced dabs; last_point is still
    // needed to measure the next step.
    if (rakes(brush())) {
        new_brush_first_point(p, params);
        running.last_point = *p;
        return;
    }

    if (brush().stroke_type != StrokeType::Multi && !params.stroking_selections) glbFunc.start_undo_stroke_start();
    running.resaturation = brush().resat;
    running.length = 0;
    running.velocity = kFirstVelocity;
    running.last_point.time = p->time;
    running.clone_strayed.reset();
    BrushTrackingState ts{.point = p, .velocity = kFirstVelocity};
    if (firstpointproc)
        firstpointproc(*glbUmbrane.main_drawing_picture, &ts);
    else if (brush().is_computed_brush())
        start_computed_stroke(p, params, &ts, option);
    else
        output_point(&ts, params, hose);

    running.last_point = running.last_painted = *p;
    // No dab of this stroke has had a direction yet, so the next one is laid without swinging the
    // tip.
    running.way = running.way_of_dab = {};
    // From the next point on, dab_step measures the tip with this transform.
    running.backwards = dab_transform(brush()).backwards;
}

void BrushEngine_brush_next_point(BrushSavePnt* p, StrokeParams& params, StructuredCloneParams& hose, bool option) {
    constexpr uint32_t kTicksBetweenUpdates = 5;
    const StrokeStep step;
    UpdateDeformableBitmapBrush(p);
    const Fixed dx = p->x - running.last_point.x, dy = p->y - running.last_point.y, dist = FixedVectorLength(dx, dy);
    // A pen at rest lays nothing unless the brush deposits over time. Once the drawn extents are
    // more than 5 ticks old, the batch is finished without waiting for the next movement.
    if (dist == 0 && !brush().continuous_time_deposition) {
        if (TickCount() - *glbUmbrane.draw_extents_timestamp > kTicksBetweenUpdates) glbFunc.finish_batch_draw();
        return;
    }
    const Fixed direction = FixATan2(dx, dy);
    *params.direc = direction;
    // Angles below zero are moved up by a full turn, so -pi / 2 becomes 3 * pi / 2; params.direc
    // keeps the sign.
    running.direction = static_cast<float>(direction / 65536.0 + (direction < 0 ? 2 * std::numbers::pi : 0));
    running.pressure = p->pressure;
    if (*glbUmbrane.clone_following)
        clone_following_amount = FixedProduct(p->pressure, *glbUmbrane.master_clone_following_amount);
    if (rakes(brush())) {
        // last_point moves on before the rake paints, so the rake cannot take the beginning of the
        // step from it.
        running.last_point = *p;
        note_pressure(*p);
        return new_brush_next_point(p, params);
    }

    // A pen at rest that still paints has no direction, and the quotient would divide by zero.
    const Fixed ux = dist == 0 ? 0 : FixedQuotient(dx, dist), uy = dist == 0 ? 0 : FixedQuotient(dy, dist);
    BrushTrackingState ts{.point = p, .velocity = dist, .dir_h = ux, .dir_v = uy};
    if (waits_for_direction(dist)) {
        // last_point stays where the stroke began, so the distance grows over the waiting steps
        // until it is long enough. The state kept here is what lay_last_dab uses if the stroke
        // ends first.
        running.last_seen = played_back(running.last_point, params);
        running.last_state = ts;
        running.last_state.point = &running.last_seen;
        return;
    }
    // Comes after the wait: the next distance is measured from the same last_point, so the way
    // would otherwise be counted twice.
    taper_resaturation(dist);
    // lay_spaced_dabs follows the way dab by dab; doing it here for those brushes too would count
    // it twice.
    if (nextpointproc || brush().is_computed_brush()) {
        const FixedPoint way = direction_of_way(dx, dy, dist);
        ts.dir_h = way.h, ts.dir_v = way.v;
    }
    if (nextpointproc)
        nextpointproc(&ts);
    else if (brush().is_computed_brush())
        go_on_computed_stroke(p, params, ts, option);
    else
        lay_spaced_dabs(p, dist, ux, uy, params, hose);
    // Set to the pen's exact point, so that rounding in the moves from dab to dab does not add up
    // over the stroke.
    running.last_point = *p;
    running.velocity = dist;
}

namespace {
void finish_stroke() {
    const StrokeStep step;
    TerminateDeformableBitmapBrush();
    // endproc takes over the whole end: no last dab is laid and no computed brush is ended after
    // it.
    if (endproc) return endproc();
    if (CBrush* engine = computed_brush()) {
        CRect changed;
        changed.Nullify();
        engine->EndStroke(changed);
        engine->Update(changed, true);
    } else {
        lay_last_dab();
        // Comes after lay_last_dab, whose dab may be the one where the stroke now ends.
        fill_last_ends();
    }
}
} // namespace

void BrushEngine_brush_draw_end() {
    // In this order, since the last dabs still need the cover and the tiles, and the edge closes
    // as finish_stroke returns.
    finish_stroke();
    forget_places();
}

// Hands out the part of a dab inside the clip, row by row. start is called even when nothing is
// left, and can then get a rectangle whose right lies before its left; row and span are called
// just for rows with something in them. Null procedures are skipped, and the answer is 0 in either
// case.
int32_t for_all_pen_spans(const pen_header* dab, Point point, const Rect* clip, void* context, SpanStartProc start,
                          SpanRowProc row, SpanProc span) {
    Rect rect;
    get_pen_rect(dab, point, &rect);
    const Rect clipped = {std::max(rect.top, clip->top), std::max(rect.left, clip->left),
                          std::min(rect.bottom, clip->bottom), std::min(rect.right, clip->right)};
    const auto relative = [](int16_t place, int16_t corner) { return static_cast<int16_t>(place - corner); };
    // The same rectangle counted from the dab's corner: a dab from column 10 to 30 and a clip from
    // 12 to 25 give columns 2 to 15.
    const Rect in_dab = {relative(clipped.top, rect.top), relative(clipped.left, rect.left),
                         relative(clipped.bottom, rect.top), relative(clipped.right, rect.left)};
    if (start) start(&clipped, &in_dab, {.v = rect.top, .h = rect.left}, dab->center_h, dab->center_v, context);
    if (in_dab.left >= in_dab.right) return 0;
    for (int16_t r = in_dab.top; r < in_dab.bottom; ++r) {
        if (row) row(r, context);
        // The coverage lies row after row, ncols to a row, so the pointer starts at the first
        // column inside the clip.
        if (span)
            span(dab->coverage() + r * dab->ncols + in_dab.left, static_cast<int16_t>(in_dab.right - in_dab.left),
                 in_dab.left, r, context);
    }
    return 0;
}
