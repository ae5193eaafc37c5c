/*
 * Keeps one stroke as a list of points and paints it again at any place, once or as the many
 * copies of a multi-stroke brush. Points are gathered after start_stroke, then measured or
 * centred, which sets the edges and the shift that playing relies on. play_stroke picks the
 * target, moves the stroke so that its first point or its centre falls on the given point, and
 * hands over to replay_stroke or replay_multi. Placement and colour reach the brush engine through
 * globals, so replays cannot be nested.
 */
#include "Source/strokes/StrokeLibrary.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Time.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/StrokeEntry.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/DocumentView/Tools/StrokePoints.h"
#include "Source/FileIO/Printing/Separation.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/strokes/StrokeDriver.h"
#include "Source/strokes/StrokeUpdates.h"

#include <memory>
#include <new>
#include <numeric>
#include <span>
#include <vector>

// Null until init_stroke has succeeded; save_stroke then keeps nothing.
BrushSavePnt* stroke_array = nullptr;
int16_t nstroke = 0;
double stroke_steps = 0;
int16_t gstrokeoffset = 0;
bool use_stroke_data = false;

namespace {

struct Shift {
    Fixed x = 0, y = 0;
};
// Measuring and centring both leave this as the negative of the first stored point, so adding it
// puts that point at the origin.
Shift to_center; // from the first point
Fixed left_edge = 0, top_edge = 0, right_edge = 0, bottom_edge = 0;

std::span<BrushSavePnt> points() { return {stroke_array, static_cast<size_t>(nstroke)}; }

// The edges move along, so stroke_max_rect stays right without measuring again.
void move_stroke(Shift by) {
    for (BrushSavePnt& p : points())
        p.x += by.x, p.y += by.y;
    left_edge += by.x, right_edge += by.x;
    top_edge += by.y, bottom_edge += by.y;
}

} // namespace

bool init_stroke() {
    // Allocated once, at the first call. If that fails, each later call returns false too.
    static const std::unique_ptr<BrushSavePnt[]> storage(new (std::nothrow) BrushSavePnt[kMostStrokePoints]);
    stroke_array = storage.get();
    return stroke_array;
}

void toggle_use_stroke_data() {
    use_stroke_data = !use_stroke_data;
    update_menu_category(MenuFact::UsesStrokeData, use_stroke_data);
}

// Edges and shift keep their old values until the new stroke is measured.
void start_stroke() { nstroke = 0, stroke_steps = 0; }

// Stores a copy. Points beyond the array's capacity are dropped silently, which cuts the stroke's
// end off.
void save_stroke(BrushSavePnt* p) {
    if (stroke_array && nstroke < kMostStrokePoints) stroke_array[nstroke++] = *p;
}

// Takes the stroke as centred on the origin already, and moves nothing. Without points the old
// values stay.
void measure_stroke() {
    if (nstroke < 1) return;
    const auto [left, right] = std::ranges::minmax(points(), {}, &BrushSavePnt::x);
    const auto [top, bottom] = std::ranges::minmax(points(), {}, &BrushSavePnt::y);
    left_edge = left.x, right_edge = right.x;
    top_edge = top.y, bottom_edge = bottom.y;
    to_center = {-stroke_array[0].x, -stroke_array[0].y};
}

// With x from 10 to 30 and a first point at 12, the centre is 20 and the shift 8; the first point
// ends at -8, and uncenter_stroke(true) brings it to 0.
void center_stroke() {
    if (nstroke < 1) return;
    measure_stroke();
    const Shift center{std::midpoint(left_edge, right_edge), std::midpoint(top_edge, bottom_edge)};
    to_center = {center.x - stroke_array[0].x, center.y - stroke_array[0].y};
    move_stroke({-center.x, -center.y});
}

// True puts the first point at the origin, false undoes that. Calls must come in pairs, or the
// stored stroke stays displaced.
void uncenter_stroke(bool first) { move_stroke(first ? to_center : Shift{-to_center.x, -to_center.y}); }

// Rounds to whole pixels and adds one on each side: edges at 10.6 and 20.4 give 10 and 21.
void stroke_max_rect(Rect* out) {
    const auto whole = [](Fixed v) { return (v + 0x8000) >> 16; };
    *out = {static_cast<int16_t>(whole(top_edge) - 1), static_cast<int16_t>(whole(left_edge) - 1),
            static_cast<int16_t>(whole(bottom_edge) + 1), static_cast<int16_t>(whole(right_edge) + 1)};
}

namespace {

// The points that the brush in hand goes through: another may have taken shorter steps than it needs.
std::vector<BrushSavePnt*> way_of_brush() {
    const double needed = Tessary::Umbrane::Tools::least_step_across();
    // Zero lets every point pass, as the stored steps are long enough.
    const Fixed least = needed > stroke_steps ? to_fixed(needed) : 0;
    std::vector<BrushSavePnt*> way;
    const auto step_to = [&way](const BrushSavePnt& p) {
        return FixedVectorLength(p.x - way.back()->x, p.y - way.back()->y);
    };
    for (BrushSavePnt& p : points())
        if (way.empty() || step_to(p) >= least) way.push_back(&p);
    BrushSavePnt& end = points().back();
    // The end counts even when it is a little close, but not under half a step. With steps of 4
    // and points at each pixel from 0 to 9, the way is 0, 4, 8; a stroke to 10 would get 10 as
    // well.
    if (way.back() != &end && (way.size() == 1 || step_to(end) >= least / 2)) way.push_back(&end);
    return way;
}

// Abandoned means that time ran out near the start, aborted that the user stopped it.
enum class Replay { whole, abandoned, aborted };

// Leaves out the more points, the later it gets.
Replay replay_inner_points(std::span<BrushSavePnt* const> way, bool abortable, int16_t step, int16_t budget) {
    // First and last point are left to the caller. A budget, in ticks, below 1 sets no limit, and
    // the step then stays as given.
    const uint32_t begun = TickCount();
    const auto count = static_cast<int>(way.size());
    int skip = step;
    for (int i = 1; i < count - 1; i += skip) {
        brush_next_point(way[static_cast<size_t>(i)], abortable);
        if (abortable && stroke_aborted) return Replay::aborted;
        const auto elapsed = static_cast<int32_t>(TickCount() - begun);
        const float share = static_cast<float>(i + skip) / static_cast<float>(count);
        if (budget >= 1 && static_cast<float>(elapsed / budget) > share)
            skip += step * (elapsed - static_cast<int>(share * budget));
        else if (skip > step)
            --skip;
        // Gives up once a skip exceeds a third of the way. Of 100 points, stopping at the 9th is
        // abandoned, while from the 10th on it passes for whole and the caller still paints the
        // end.
        if (3 * skip > count && budget >= 1) return 10 * i < count ? Replay::abandoned : Replay::whole;
    }
    return Replay::whole;
}

} // namespace

bool replay_stroke(Fixed ox, Fixed oy, Fixed px, Fixed py, uint32_t color, bool abortable, int16_t step,
                   int16_t budget) {
    stroke_ox = ox, stroke_oy = oy;
    stroke_px = px, stroke_py = py;
    stroke_color = color;
    // Copies of a multi-stroke brush bring their colour along, sampled beforehand in play_stroke.
    const bool clones = bdef.stroke_type != StrokeType::Multi && bdef.clone_sample;
    if (nstroke < 1 || (clones && !clone_source)) return false;
    BrushSavePnt first = stroke_array[0];
    first.x += ox, first.y += oy;
    load_wells(first, color, clones, true);
    replaying_stroke = true;
    const std::vector<BrushSavePnt*> way = way_of_brush();
    brush_first_point(way.front());
    const Replay done = replay_inner_points(way, abortable, std::max<int16_t>(step, 1), budget);
    // Painted whatever was skipped, so the copy reaches its full length. A stroke of one point
    // gets that point twice.
    if (done == Replay::whole) brush_next_point(way.back(), abortable);
    replaying_stroke = false;
    if (done == Replay::aborted) return false;
    // replay_multi clears draw_in_output_point, so its copies don't finish here one by one.
    if (stroke_playback && draw_in_output_point) {
        BrushEngine_brush_draw_end();
        finish_batch_draw();
    }
    return done == Replay::whole;
}

namespace {

// The colour of one copy of a multi-stroke brush.
uint32_t copy_color() {
    const bool clones = bdef.clone_sample;
    const uint32_t plain = clones ? jitter_color : pBSR->color;
    const ColorModifyProc modify = *glbUmbrane.colormodifyproc;
    const ColorModifyProc standard = *glbUmbrane.standard_colormodifyproc;
    // The plain colour serves whenever there is no modifier or it is not active.
    if (!modify || !standard || !modify(kIsActive, nullptr, nullptr)) return plain;
    const bool in_hsv = modify(kWorksInHsv, nullptr, nullptr);
    // The colour must start in the space that the modifier works in, and is turned back to RGB
    // below.
    uint32_t color =
        in_hsv ? (clones ? jitter_fore_hsv_color : fore_hsv_color) : (clones ? jitter_fore_rgb_color : fore_rgb_color);
    if (!standard(kModifyColor, nullptr, &color)) return plain;
    if (in_hsv) color = hsv2rgb(color);
    if (!clones) printable_color_check(&color);
    return color;
}

} // namespace

void replay_multi(Fixed ox, Fixed oy, bool busy_cursor) {
    if (busy_cursor) set_wait_cursor();
    start_undo_stroke_start();
    start_stroke_updates();
    for (int i = 0; i < bdef.njitter; ++i) {
        // A random direction and distance scatter each copy. FracCos and FracSin have 30 fraction
        // bits; shifting by 14 leaves the 16 of Fixed.
        const Fixed turn = FixRand(), distance = FixedProduct(ConcFixRand(), to_fixed(bdef.jitter));
        const uint32_t color = copy_color();
        const Fixed angle = FixedProduct(turn, kFixedTurn);
        draw_in_output_point = false;
        replay_stroke(ox, oy, FixedProduct(distance, FracCos(angle) >> 14),
                      FixedProduct(distance, FracSin(angle) >> 14), color, true, 1, 0);
    }
    finish_batch_draw();
    draw_in_output_point = true;
}

bool play_stroke(const Fixed* point, bool centred, bool abortable, int16_t step, int16_t budget) {
    constexpr int16_t kNothingToPaint = 606;
    if (!set_drawing_buffer()) {
        stop_alert(kNothingToPaint);
        return false;
    }
    if (bdef.clone_sample && !clone_source) return false;
    // From the document to the painted picture: x at 100 with an origin of 30 becomes 70.
    BrushSavePnt at{.x = point[0] - GetOrgX() * kFixedOne, .y = point[1] - GetOrgY() * kFixedOne};
    const bool is_multi = bdef.stroke_type == StrokeType::Multi;
    // Must precede replay_multi, as copy_color starts from these samples.
    if (is_multi && bdef.clone_sample) sample_jitter_color(at);

    // A centred stroke has its middle on the point, any other its first point. The shift is undone
    // below, whether or not the replay succeeded.
    if (!centred) uncenter_stroke(true);
    bool played = true;
    draw_in_output_point = true;
    if (is_multi)
        replay_multi(at.x, at.y, abortable);
    else
        played = replay_stroke(at.x, at.y, 0, 0, pBSR->color, abortable, step, budget);
    if (!centred) uncenter_stroke(false);
    if (!strokes_share_undo) finish_stroke_bounds();
    return played;
}
