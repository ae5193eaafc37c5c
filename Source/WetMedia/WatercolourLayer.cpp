/*
 * Keeps the water of a watercolour layer, lets it flow in turns, and draws the dyes. Settled dye
 * lies in the depth plane, floating dye in the digital wet plane and the amount of water in the
 * wet plane; the colour plane is drawn from them. A stroke reports through add_wet_rect, and
 * TakeUpPaint later notes which brush's settings the new water follows. A turn goes through
 * BeginTurn, Step, PutBack and EndTurn in this order, and several turns may make one round over
 * the wet area. The vectors for levels, numbers and lights have one byte for each pixel of the
 * planes and must change size with them.
 */
#include "Source/WetMedia/WatercolourLayer.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Time.h"
#include "RIPLib/Source/BrushEngine/DyePixel.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/Combine/CombineSetup.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "RIPLib/Source/StrokeBrushes/BrushGeometry.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/Layers/WaterColorFlowIcon.h"
#include "Source/CanvasOps/MetaUndo.h"
#include "Source/Core/Rectangles.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/WetMedia/WatercolourTurns.h"
#include "Source/WetMedia/WetLayer.h"
#include "Source/brushcontrols/WaterControls.h"
#include "Source/strokes/StrokeTokens.h"

#include <bit>

namespace {

// A new layer is clear, and zeros in the other three planes mean no dye and no water.
constexpr wet_plane_plan kPlanes[] = {{&picture::color_plane, kClearWhitePixel, kPixelData},
                                      {&picture::digital_wet_plane, 0, kDyeData},
                                      {&picture::depth_plane, 0, kDyeData},
                                      {&picture::wet_plane, 0, kFloatData}};

// Marks a pixel without water among the numbers, so settings can be numbered from 0 to 254.
constexpr uint8_t kNoWater = 255;

bool lifts_paint() { return bdef.pen_type == PenMethod::WetRemoveDensity; }

CRect wide(const Rect& r) { return {r.top, r.left, r.bottom, r.right}; }

water_color_layer* current_watercolour() {
    cruiser* current = active_item();
    return current && current->kind == CruiserKind::WaterColor ? static_cast<water_color_layer*>(current) : nullptr;
}
water_color_layer* unlocked_watercolour() {
    water_color_layer* item = current_watercolour();
    return item && !is_locked(item) ? item : nullptr;
}

// What comes onto the layer is in sight there.
bool shows_all(const water_color_layer& item) {
    // Otherwise paint lifted from the canvas would vanish or look fainter, and a new layer is made
    // for it.
    return !item.is_hidden() && !mask_in_force(&item) && item.opacity == UINT16_MAX;
}

uint32_t with_more_dye(uint32_t cell, uint32_t cyan, uint32_t magenta, uint32_t yellow) {
    dyePixel dye(cell);
    dye.Add(cyan, magenta, yellow);
    return dye.Get();
}

struct WetCell {
    uint32_t &settled, &floating, &water;
    uint8_t grain;
};

void settle(const WetCell& cell) {
    // A cell without water is left alone. In the others the water goes, and the floating dye joins
    // what has settled.
    if (std::exchange(cell.water, 0) == 0) return;
    const dyePixel dye(std::exchange(cell.floating, 0));
    cell.settled = with_more_dye(cell.settled, dye.GetCyan(), dye.GetMagenta(), dye.GetYellow());
}

// Changes all pixels with water or dye, within the newest step.
void change_cells(water_color_layer* item, void (*change)(const WetCell&)) {
    // In the order of WetCell's members, to which the rows are handed below.
    IPictureDatabase* const planes[] = {item->depth_plane, item->digital_wet_plane, item->wet_plane};
    WetRows painted(item->width, item->height);
    // Adds up the spans of all three planes: a pixel counts if it has anything in one of them.
    for (IPictureDatabase* plane : planes)
        painted.Find(*plane, wide(item->whole()), [](uint32_t cell) { return cell != 0; });
    // All bands are saved for undo before the first row is written.
    painted.ForBands([item](const Rect& band) { save_wet_pixels(item, band); });

    std::vector<uint32_t> rows[std::size(planes)];
    std::vector<uint8_t> grain(static_cast<size_t>(item->width));
    for (int y = 0; y < painted.height(); ++y) {
        const RowSpan span = painted[y];
        if (span.count() == 0) continue;
        for (size_t i = 0; i < std::size(planes); ++i) {
            rows[i].resize(static_cast<size_t>(span.count()));
            planes[i]->pb_get(y, span.begin, span.count(), rows[i].data());
        }
        // The grain is read at places of the document, so that it doesn't depend on where the
        // layer's planes begin.
        read_grain(y + item->offset_v - *glbUmbrane.grain_row_org,
                   span.begin + item->offset_h - *glbUmbrane.grain_col_org, span.count(), grain.data());
        for (size_t x = 0; x < rows[0].size(); ++x)
            change({rows[0][x], rows[1][x], rows[2][x], grain[x]});
        for (size_t i = 0; i < std::size(planes); ++i)
            planes[i]->pb_put(y, span.begin, span.count(), rows[i].data());
    }
    // Without undo, as the same bands were saved above.
    painted.ForBands([item](const Rect& band) { item->draw_R(&band, false); });
    WaterSettings water(bdef);
    water.stays_on_page = true;
    water.capillary_factor = std::min(water.capillary_factor, bdef.wetness / 4000); // or hard edges would fray
    // The planes were changed behind the back of the water's records, so these are built anew.
    // After settling no water is found and the layer is dry; after wetting, all of it follows
    // these settings.
    item->FindWater({{water}});
}

// The same as a step that further flowing joins, and records the token.
void change_all_paint(int16_t token, void (*change)(const WetCell&)) {
    water_color_layer* item = unlocked_watercolour();
    if (!item) return;
    init_floating_undo(canvas::main_buffer, item, false, token_stroke_start, nullptr);
    change_cells(item, change);
    done_with_undo();
    canvas::main_buffer->dirty = true;
    inval_floating_selection(canvas::main_buffer, item);
    rec_token(token);
}

} // namespace

water_color_layer::~water_color_layer() {
    // First, as a turn that is still open hands its sheet's memory on when it goes; the next line
    // then gives that up.
    drying.reset();
    WaterSheet::ForgetMemory();
}

water_color_layer* water_color_layer::Create(canvas* doc, const Rect* r) {
    auto item = std::make_unique<water_color_layer>();
    item->kind = CruiserKind::WaterColor;
    item->method = kCombineDye;
    // Taken from the brush as it is now; a later change of brush leaves this layer alone.
    item->delayed = bdef.delayed_diffuse;
    item->last_output_ticks = TickCount();
    return set_up_wet_layer(*item, doc, r, kPlanes) ? item.release() : nullptr;
}

bool water_color_layer::Commit() { return commit_wet_layer(this); }

void water_color_layer::ForgetWater() {
    waters.clear(), water_numbers.clear(), water_levels.clear(), paint_left.clear();
    below = {};
    wet_area = still_wet = painted = {};
    // So that the next water begins a round at its top and with steps of the usual size.
    next_row = 0, rounds = 0;
    WaterSheet::ForgetMemory();
}

WaterWays water_color_layer::Ways() {
    // Both lines bring the records up to date before they are copied: drying may end the water
    // altogether, and fresh paint has no number yet.
    if (drying) RunDry();
    TakeUpPaint();
    Rect area;
    UnionRect(&wet_area, &still_wet, &area);
    // In the document's coordinates, so that FindWater can apply it to planes that lie elsewhere.
    WaterWays ways{waters, {}, offset_rect(area, offset_h, offset_v)};
    const auto copy = [&](const std::vector<uint8_t>& from, std::vector<uint8_t>& to) {
        // A vector that isn't in use stays empty, which the reader takes for one water, or for no
        // lights.
        for (int y = area.top; !from.empty() && y < area.bottom; ++y)
            to.insert(to.end(), &from[PixelAt(y, area.left)], &from[PixelAt(y, area.left)] + RectWidthOf(area));
    };
    copy(water_numbers, ways.numbers), copy(paint_left, ways.paint_left);
    ways.below = below.MovedBy(offset_v, offset_h);
    return ways;
}

uint8_t WaterWays::PaintLeft(Point p) const {
    // Where nothing is known, nothing was lifted.
    if (paint_left.empty() || !PtInRect(p, &area)) return kAllPaint;
    return paint_left[static_cast<size_t>(p.v - area.top) * RectWidthOf(area) + (p.h - area.left)];
}

void WaterWays::FadeLights(const WaterWays& before, double share) {
    // Goes along with the bytes, which lie row by row in the area.
    Point p{area.top, area.left};
    for (uint8_t& left : paint_left) {
        // A share of 0 keeps the value and 1 takes the earlier one: from 100 towards 200 with 0.25
        // gives 125.
        left = RoundHalfUp<uint8_t>(left + (before.PaintLeft(p) - left) * share);
        if (++p.h == area.right) p = {static_cast<int16_t>(p.v + 1), area.left};
    }
}

void water_color_layer::FindWater(const WaterWays& ways) {
    ForgetWater();
    const WetRows found = find_water(view_picture(this), wide(whole()));
    // Without water the layer stays as ForgetWater left it, and the ways are of no use.
    if (found.Bounds().Null()) return;
    found.Bounds().TGet(wet_area);
    // Comes before LearnLevels, as the first settings make room for the levels.
    NumberOf(ways.waters.empty() ? WaterSettings(bdef) : ways.waters.front());
    LearnLevels(found);
    below = ways.below.MovedBy(-offset_v, -offset_h);
    const bool numbered = !ways.numbers.empty(), lifted = !ways.paint_left.empty();
    if (!numbered && !lifted) return;
    // Comes after LearnLevels: the second settings make the numbers out of the levels, and with
    // levels of 0 all pixels would count as dry.
    for (const WaterSettings& settings : ways.waters)
        NumberOf(settings);
    if (lifted) paint_left.assign(PixelAt(height, 0), kAllPaint);
    const Rect all = whole(), area = offset_rect(ways.area, -offset_h, -offset_v);
    Rect kept;
    SectRect(&area, &all, &kept);
    for (int y = kept.top; y < kept.bottom; ++y)
        for (int x = kept.left; x < kept.right; ++x) {
            const size_t there = static_cast<size_t>(y - area.top) * RectWidthOf(area) + (x - area.left);
            if (lifted) paint_left[PixelAt(y, x)] = ways.paint_left[there];
            if (!numbered) continue;
            const uint8_t known = ways.numbers[there];
            // Takes a number over only where there is water both here and there. Water that the
            // ways don't know keeps the first settings, and dry pixels stay dry.
            if (uint8_t& number = water_numbers[PixelAt(y, x)]; number != kNoWater && known != kNoWater) number = known;
        }
}

namespace {

// A byte for an amount of water: 0 for none, and eight steps for each doubling.
constexpr int kLowestLevel = (127 - 16) * 8, kLevelShift = 20;
uint8_t level_of(uint32_t water) {
    // Written this way round so that a value that is no number gives 0, too, as negative ones do.
    if (!(std::bit_cast<float>(water) > 0)) return 0;
    // The upper bits of a float are its exponent and the first three of its fraction, which makes
    // eight even steps between powers of two. An amount of 1 has 1016 there and gets the level
    // 128, 1.5 gets 132 and 2 gets 136. The least water still gets 1, so that it isn't taken for
    // none.
    return static_cast<uint8_t>(std::clamp(static_cast<int>(water >> kLevelShift) - kLowestLevel, 1, 255));
}
float water_of(uint8_t level) {
    // The smallest amount with this level, so going there and back never adds water: 1.6 comes
    // back as 1.5.
    return level > 0 ? std::bit_cast<float>(static_cast<uint32_t>(level + kLowestLevel) << kLevelShift) : 0;
}

} // namespace

uint8_t water_color_layer::NumberOf(const WaterSettings& settings) {
    // The same settings share a number, so further strokes with one brush don't use up the
    // numbers.
    const auto known = std::ranges::find(waters, settings);
    if (known != waters.end()) return static_cast<uint8_t>(known - waters.begin());
    const size_t pixels = PixelAt(height, 0);
    if (waters.empty()) water_levels.assign(pixels, 0);
    // With one water no numbers are needed. When a second comes, all pixels that are wet so far
    // get 0, the number of the first.
    if (waters.size() == 1) {
        water_numbers.resize(pixels);
        std::ranges::transform(water_levels, water_numbers.begin(), [](uint8_t level) { return level ? 0 : kNoWater; });
    }
    // Once 255 settings are known, further ones are treated like the last.
    if (waters.size() < kNoWater) waters.push_back(settings);
    return static_cast<uint8_t>(waters.size() - 1);
}

void water_color_layer::KeepWaterInPlace(const Rect& old_planes) try {
    if (dry()) return;
    const Rect all = whole();
    // The part that the old planes and the new have in common, in the new coordinates; old_planes
    // tells where the old ones lie there.
    Rect kept;
    SectRect(&old_planes, &all, &kept);
    const auto move = [&](std::vector<uint8_t>& values, uint8_t none) {
        if (values.empty()) return;
        // The new vector is made first, filled with the value for nothing, and then the rows of
        // the common part are copied from the old.
        const auto old = std::exchange(values, std::vector<uint8_t>(PixelAt(height, 0), none));
        const auto old_row = static_cast<size_t>(RectWidthOf(old_planes));
        for (int y = kept.top; y < kept.bottom; ++y)
            std::copy_n(&old[old_row * static_cast<size_t>(y - old_planes.top) + (kept.left - old_planes.left)],
                        RectWidthOf(kept), &values[PixelAt(y, kept.left)]);
    };
    move(water_levels, 0), move(water_numbers, kNoWater), move(paint_left, kAllPaint);
    below = below.MovedBy(old_planes.top, old_planes.left);
    // These move with the pixels and are cut off at the new borders, since they are used later to
    // read the planes without a further test.
    for (Rect* r : {&wet_area, &still_wet, &painted}) {
        OffsetRect(r, old_planes.left, old_planes.top);
        SectRect(r, &all, r);
    }
    // At least 1, as 0 would say that a new round begins, though the present one is half done.
    if (next_row > 0) next_row = static_cast<int16_t>(std::max(next_row + old_planes.top, 1));
} catch (const std::bad_alloc&) { // what it knew of its pixels no longer fits them: they stay as they are
    ForgetWater();
    stop_alert(kNoMemoryMessage);
}

void water_color_layer::add_wet_rect(const Rect& r) {
    // Drying works with its own selection and pace, so it has to end before new water comes in.
    if (drying) RunDry();
    if (lifts_paint()) return; // and brings no water
    const Rect all = whole();
    Rect touched;
    if (!SectRect(&r, &all, &touched)) return;
    // Before the first wash, while the dye at the selection's edge is still as it was.
    if (dry()) FindDyeBelow();
    const uint8_t number = NumberOf(WaterSettings(bdef));
    // What the brush before has painted gets its own number first; once `painting` has changed, it
    // would be taken for this brush's.
    if (number != painting) TakeUpPaint();
    // New water hasn't levelled out, so the larger steps of late rounds must stop.
    painting = number, rounds = 0;
    UnionRect(&wet_area, &touched, &wet_area);
    UnionRect(&painted, &touched, &painted);
    // In the middle of a round the turns may have passed these rows already. EndTurn takes
    // still_wet for the next round, and without this the new water could be left out there.
    if (next_row > 0) UnionRect(&still_wet, &touched, &still_wet);
}

uint8_t* water_color_layer::PaintLeft(int y, int x) {
    // Null tells the brush that there is nothing to note: no water flows here, or nothing was
    // lifted and this brush doesn't lift.
    if (dry() || (paint_left.empty() && !lifts_paint())) return nullptr;
    // Made when a brush first lifts paint, with everything let through.
    if (paint_left.empty()) paint_left.assign(PixelAt(height, 0), kAllPaint);
    return &paint_left[PixelAt(y, x)];
}

// What was painted flows as its brush says. Where other water stood, either may have the pixel, the more often the more
// there is of it.
void water_color_layer::TakeUpPaint() {
    // Emptied at once, so that the same paint isn't taken up twice.
    const Rect fresh = std::exchange(painted, Rect{});
    if (EmptyRect(&fresh)) return;
    std::vector<uint32_t> water(static_cast<size_t>(RectWidthOf(fresh)));
    // With one water there is nothing to decide, and no random number is used up.
    Chance chance(water_numbers.empty() ? 0 : RandomBuffer::Next16Bits());
    for (int y = fresh.top; y < fresh.bottom; ++y) {
        wet_plane->pb_get(y, fresh.left, RectWidthOf(fresh), water.data());
        size_t pixel = PixelAt(y, fresh.left);
        for (const uint32_t cell : water) {
            const uint8_t level = level_of(cell), before = std::exchange(water_levels[pixel], level);
            const auto all = std::bit_cast<float>(cell);
            // The new water wins with its part of the whole: where 1 became 4, in about three of
            // four cases. The old amount is known from its level only, hence roughly.
            if (level > before && !water_numbers.empty() && chance.Wins(all - water_of(before), all))
                water_numbers[pixel] = painting;
            ++pixel;
        }
    }
    if (!paint_left.empty()) OpenLights(fresh);
}

// Paint that lands on a light runs on there, as far as water mostly does.
void water_color_layer::OpenLights(const Rect& fresh) {
    constexpr int kNear = 24, kFar = 48;
    std::vector<size_t> edge, next;
    for (int y = fresh.top; y < fresh.bottom; ++y)
        for (size_t pixel = PixelAt(y, fresh.left); pixel < PixelAt(y, fresh.right); ++pixel)
            if (paint_left[pixel] == kFreshPaint) paint_left[pixel] = kAllPaint, edge.push_back(pixel);
    const size_t row = static_cast<size_t>(width), all = paint_left.size();
    for (int far = 1; far < kFar && !edge.empty(); ++far) {
        // Full for the first 24 pixels, then falling evenly: at 36 it is half, and at 47 a 24th.
        const int open = kAllPaint * std::min(kFar - far, kNear) / kNear;
        for (const size_t pixel : edge)
            for (const size_t beside : {pixel - 1, pixel + 1, pixel - row, pixel + row}) // wraps where there is none
                if (beside < all && paint_left[beside] < open)
                    paint_left[beside] = static_cast<uint8_t>(open), next.push_back(beside);
        edge = std::exchange(next, {});
    }
}

void water_color_layer::LearnLevels(const WetRows& rows) {
    std::vector<uint32_t> water;
    for (int y = 0; y < rows.height(); ++y) {
        const RowSpan span = rows[y];
        if (span.count() == 0) continue;
        water.resize(static_cast<size_t>(span.count()));
        wet_plane->pb_get(y, span.begin, span.count(), water.data());
        const size_t first = PixelAt(y, span.begin);
        std::ranges::transform(water, &water_levels[first], level_of);
        // A pixel that has dried gives up its number, so that water arriving later isn't counted
        // as the old.
        for (size_t i = 0; !water_numbers.empty() && i < water.size(); ++i)
            if (water_levels[first + i] == 0) water_numbers[first + i] = kNoWater;
    }
}

// The water that flows next: all of it, or as many rows as there are pixels wanted. The turns end elsewhere each time,
// so that their borders don't show.
WetRows water_color_layer::NextWater(int most) {
    constexpr int kRows = 16;
    WetRows water(width, height);
    // Goes on where the last turn ended, or at the top of the wet area in a new round.
    int row = std::max(next_row, wet_area.top), pixels = 0;
    // Takes off less than a quarter at random. `most` must be at least 4, or this would divide by
    // 0.
    most -= RandomBuffer::Next16Bits() % (most / 4);
    // Whole strips of 16 rows are taken until there are enough pixels, so the last strip may go
    // beyond the number wanted.
    for (; row < wet_area.bottom && pixels < most; row += kRows) {
        const CRect rows{row, wet_area.left, std::min(row + kRows, static_cast<int>(wet_area.bottom)), wet_area.right};
        water.Find(*wet_plane, rows, [](uint32_t cell) { return std::bit_cast<float>(cell) > 0; });
        for (int y = rows.top; y < rows.bottom; ++y)
            pixels += water[y].count();
    }
    // 0 says that this was the last turn of the round; BeginTurn and EndTurn go by it.
    next_row = static_cast<int16_t>(row < wet_area.bottom ? row : 0);
    return water;
}

water_color_layer::Turn water_color_layer::BeginTurn(int steps) {
    // A moment's work while somebody paints; and no more than there is memory for.
    constexpr int kInAMoment = 400'000, kOnASheet = 3'000'000;
    const PictureView view = view_picture(this);
    PictureView document = view_picture(canvas::main_buffer);
    // The drying has its own copy of the selection, which is handed to the sheet below instead of
    // the document's.
    if (drying) document.selection_masks = false;
    // Before the water is looked for, so that fresh paint already has its level and number.
    TakeUpPaint();
    // Must be read before NextWater moves next_row on.
    const bool new_round = next_row == 0;
    int size = 1;
    const WetRows water = NextWater(drying ? kOnASheet : kInAMoment / (water_numbers.empty() ? 1 : 2));
    // True when the round doesn't fit into one turn: either this isn't its first, or rows are
    // left. With more steps, these rows would run ahead of the others.
    if (!new_round || next_row > 0) {
        steps = 1; // the rest must keep up
        // Once it has mostly levelled out, larger steps make up for the turns: else it would be wet for many minutes.
        // Several waters would leave speckles where they mix.
        constexpr int kMostlyLevel = 60, kLargest = 8;
        // One more for every ten rounds after the 60th: 5 at 100 rounds, and 8 from 130 on.
        if (water_numbers.empty()) size = std::clamp(1 + (rounds - kMostlyLevel) / 10, 1, kLargest);
        // Taking it out of the planes each time costs half as much again.
        if (drying) drying->pace.left -= water.Pixels() / 2.0;
    }
    const std::span<const uint8_t> selected = drying ? drying->selected : std::span<const uint8_t>{};
    // As far around as water can come in these steps, so that the edge pixels it may reach are
    // known beforehand.
    const std::vector<CutPixel> cut = FindCutPixels(water.Grown(WaterPass::kFarthest * steps).Bounds());
    return {cut, WaterSheet(view, water, steps, &document, selected, paint_left, cut, below), steps, size, new_round};
}

// False when the turn is over.
bool water_color_layer::Step(Turn& turn) {
    Pace* pace = drying ? &drying->pace : nullptr;
    // Ends when the steps are done, when the sheet is dry, or when the work allowed for drying is
    // used up.
    if (turn.steps == 0 || turn.sheet.wet().Bounds().Null() || (pace && pace->left <= 0)) return false;
    --turn.steps;
    // While drying, the pace sets the size anew before each step, by the pixels that are still
    // wet.
    if (pace) turn.size = pace->NextStep(turn.sheet.wet().Pixels(), turn.new_round);
    const bool flows = !pace || pace->Flows();
    std::vector<WaterSettings> in_this_step;
    for (const WaterSettings& settings : waters) {
        // Settings that do in one step what this many would do; the layer's own stay unchanged.
        in_this_step.push_back(turn.size > 1 ? settings.InOneStep(turn.size) : settings);
        // What evaporates at once while dye still comes along would collect it in a line.
        if (flows) in_this_step.back().evaporation_threshold = settings.evaporation_threshold;
    }
    turn.sheet.Step(in_this_step, water_numbers, flows);
    return true;
}

// Returns where it is still wet.
CRect water_color_layer::PutBack(Turn& turn, std::vector<Rect>* changed) {
    WaterSheet& sheet = turn.sheet;
    // Undo must have the old pixels before Store writes over them.
    sheet.changed().ForBands([this](const Rect& band) { save_wet_pixels(this, band); });
    sheet.Store();
    // After Store, as it compares the planes with the step's kept pixels.
    ShareWithEdge(turn.cut);
    LearnLevels(sheet.changed());
    constexpr int kRows = kTileSide / 4; // so that the dry middle of what was painted is seldom drawn again
    sheet.changed().ForBands([changed](const Rect& band) { changed->push_back(band); }, kRows);
    return sheet.wet().Bounds();
}

// The turn's sheet must be gone: it hands its memory on, which is forgotten here with the last of the water.
void water_color_layer::EndTurn(const CRect& left) {
    if (!left.Null()) {
        Rect wet;
        left.TGet(wet);
        // Gathered over all turns of a round.
        UnionRect(&still_wet, &wet, &still_wet);
        const Rect in_document = offset_rect(wet, offset_h, offset_v);
        UnionRect(&bounds, &in_document, &bounds); // paint runs beyond what the brush touched
    }
    // The rows below are still to come, and the wet area must stay as it is for them.
    if (next_row > 0) return;
    ++rounds;
    // The next round visits only what was wet at the end of this one.
    wet_area = std::exchange(still_wet, Rect{});
    if (!EmptyRect(&wet_area)) return;
    ForgetWater();
    being_painted = true; // the last of the water may have left nothing
}

// Lets the water flow by one step and names the bands that changed, without drawing them. False
// when there is nothing to do here; while the layer dries, DryOn has the water to itself.
bool water_color_layer::suspension_loop(std::vector<Rect>* changed) {
    changed->clear();
    if (dry() || drying) return false;
    flush_stroke_buffer(); // a script has the step where it came within the stroke
    rec_token(token_diffuse_water_color_layer);
    CRect left;
    {
        // The braces end the turn, and with it the sheet, before EndTurn is called.
        Turn turn = BeginTurn(1);
        Step(turn);
        left = PutBack(turn, changed);
    }
    EndTurn(left);
    return true;
}

void water_color_layer::draw_R(const Rect* r, bool touch_undo) {
    const PictureView view = view_picture(this);
    const Rect all = whole();
    Rect area;
    if (!SectRect(r ? r : &all, &all, &area)) return;
    for (int row = area.top / kTileSide; row * kTileSide < area.bottom; ++row)
        for (int column = area.left / kTileSide; column * kTileSide < area.right; ++column) {
            const auto untouched = [&](const IPictureDatabase* plane) {
                return tile_is_untouched(*plane, column, row);
            };
            // Without dye there is nothing to draw, but a colour tile that was touched is done
            // again, as dye may have left it.
            if (untouched(view.depth) && untouched(view.digital_wet) && untouched(view.color)) continue;
            Rect part = TileRect(column, row);
            SectRect(&part, &area, &part);
            // For callers whose step hasn't saved these pixels yet; others pass false, because
            // they did so before.
            if (touch_undo) save_wet_pixels(this, part);
            render_dye(view, wide(part));
        }
}

void water_color_layer::draw_icon() {
    constexpr uint32_t kFrames = 14, kTicksToAFrame = 3;
    // One for all layers, as it tells what the icon shows now. It is drawn again only when the
    // frame changes.
    static uint32_t shown = 0;
    // A round takes 14 * 3 = 42 ticks; a dry layer has frame 0, which is the icon at rest.
    const uint32_t frame = dry() ? 0 : TickCount() / kTicksToAFrame % kFrames;
    if (std::exchange(shown, frame) != frame) show_water_color_flow(this, static_cast<float>(frame) / kFrames);
}

void water_color_layer::Show(const std::vector<Rect>& changed) {
    // All bands are drawn before the first is invalidated, so the screen isn't asked for pixels
    // that are still old.
    for (const Rect& band : changed)
        draw_R(&band, true);
    draw_icon();
    Tessary::Umbrane::Tools::CToolSelector::GetCurrentTool()->EraseGhost(UmbrEditArea::GetCurrent(), false);
    for (const Rect& band : changed) {
        const Rect in_document = offset_rect(band, offset_h, offset_v);
        inval_picture_rect(canvas::main_buffer, &in_document);
    }
}

void water_color_layer::FlowAndShow() {
    std::vector<Rect> changed;
    if (!suspension_loop(&changed)) return;
    Show(changed);
    // The bounds are measured once at the end, not after each step.
    if (dry()) NoteSpread();
}

void water_color_layer::Settle() { change_cells(this, settle); }

void water_color_layer::NoteSpread() {
    // The water has carried paint beyond the stroke, so the layer's bounds are found anew before
    // the step is noted.
    recompute_mask_bounds(this, false);
    if (const undo_stack_entry* step = step_of_wet_pixels(this)) note_step(*step);
}

void do_new_water_color_layer(bool first, bool floating) {
    constexpr int16_t kName = 631;
    add_wet_layer([](canvas* doc, const Rect* r) -> layer* { return water_color_layer::Create(doc, r); },
                  CruiserKind::WaterColor, token_create_new_water_color_layer, kName, first, floating);
}

void dry_water_color_layer() { change_all_paint(token_dry_water_color_layer, settle); }

// Dye that still floats stays in the water.
void wet_entire_water_color_layer() {
    change_all_paint(token_wet_entire_water_color_layer, [](const WetCell& cell) {
        // All settled dye goes into the water and adds to what already floats there.
        const dyePixel dye(std::exchange(cell.settled, 0));
        cell.floating = with_more_dye(cell.floating, dye.GetCyan(), dye.GetMagenta(), dye.GetYellow());
        // Only pixels with dye get wet, and by the grain of the paper: the factor is 1 / 255, so a
        // grain of 128 with a wetness of 1000 gives about 502.
        cell.water = std::bit_cast<uint32_t>(cell.floating ? cell.grain * 0.00392157f * bdef.wetness : 0.0f);
    });
}

void load_background_into_water_color_layer(bool record) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    // The new layer, the drying, the dye and the cleared canvas are separate steps, and this makes
    // them one for Undo.
    const CMetaUndo together(doc, L"Undo", L"LiftCanvas");
    water_color_layer* item = unlocked_watercolour();
    if (!item || !shows_all(*item)) {
        const RecordingPause pause; // a script's command makes it as well
        const water_color_layer* before = item;
        do_new_water_color_layer(false, false);
        item = unlocked_watercolour();
        if (!item || item == before) return;       // there was no memory for it
        if (!plays_script_before(kShippedItems)) { // whose layers have other numbers
            remqueue(item);                        // as low as the canvas, or its paint would show through layers
            insqueue(&doc->children, item);
        }
    }
    normalize_layer_border(item);
    // Worked out after the layer's border was set right, as its offsets may be others now.
    const Rect page = doc->whole();
    Rect in_layer = page;
    OffsetRect(&in_layer, -item->offset_h, -item->offset_v);

    if (record && doc->digital_wet && !doc->digital_wet->AllDry()) { // or its paint would stay behind
        save_for_undo(doc, &page, token_dry);
        DigitalWet::Dry(doc, global_wet_fringe); // a script's command does so as well
        done_with_undo();
    }
    // With `record` false neither undo steps nor the token are made, and the caller has to see to
    // them.
    if (record) save_floating_for_undo(doc, item, &in_layer, token_load_background_into_water_color_layer);
    const auto density = ColorConverter::GetRGB2CMYTable();
    std::vector<uint32_t> colors(static_cast<size_t>(doc->width)), dye(colors.size());
    for (int y = 0; y < doc->height; ++y) {
        doc->color_plane->pb_get(y, 0, doc->width, colors.data());
        item->depth_plane->pb_get(in_layer.top + y, in_layer.left, doc->width, dye.data());
        std::ranges::transform(dye, colors, dye.begin(), [&](uint32_t cell, uint32_t color) {
            // Red gives cyan, green magenta and blue yellow, each through the table. The dye is
            // added, so what the layer already held stays.
            return with_more_dye(cell, density[color >> 16 & 255], density[color >> 8 & 255], density[color & 255]);
        });
        item->depth_plane->pb_put(in_layer.top + y, in_layer.left, doc->width, dye.data());
    }
    // Without undo, as the whole rectangle was saved above when that was wanted.
    item->draw_R(&in_layer, false);
    recompute_mask_bounds(item, false);

    if (record) save_for_undo(doc, &page, token_load_background_into_water_color_layer);
    // The canvas is emptied last, when its paint is on the layer; its colours are needed until
    // then.
    std::ranges::fill(colors, 0xFFFFFF);
    for (int y = 0; y < doc->height; ++y)
        doc->color_plane->pb_put_nomask(y, 0, doc->width, colors.data());
    if (record) done_with_undo();
    doc->dirty = true;
    inval_picture_rect(doc, &page);
    if (record) rec_token(token_load_background_into_water_color_layer);
}

bool proc_create_new_water_color_layer(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                       bool alternate) {
    // Strokes still in the buffer come first, so that the new layer is made after them as in the
    // script.
    if (mode == kParseMode) flush_stroke_buffer_direct(channel);
    return handle_new_wet_layer(token_create_new_water_color_layer, do_new_water_color_layer, mode, channel, header,
                                cursor, alternate);
}

// Makes the handler of one command. When parsing, it first plays the strokes that still wait in
// the buffer, since these commands act on the paint they leave.
#define WATERCOLOUR_COMMAND(name, run)                                                                                 \
    bool proc_##name(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {    \
        if (mode == kParseMode) flush_stroke_buffer_direct(channel);                                                   \
        return handle_command(token_##name, mode, channel, header, cursor, alternate, run);                            \
    }
WATERCOLOUR_COMMAND(dry_water_color_layer, dry_water_color_layer)
WATERCOLOUR_COMMAND(wet_entire_water_color_layer, wet_entire_water_color_layer)
WATERCOLOUR_COMMAND(load_background_into_water_color_layer, [] { load_background_into_water_color_layer(true); })
WATERCOLOUR_COMMAND(diffuse_water_color_layer, [] {
    // The layer of the newest stroke goes first, even if another is selected by now; without one,
    // the selected watercolour layer is meant. A locked layer doesn't flow.
    water_color_layer* item = canvas::main_buffer ? flowing_layer(*canvas::main_buffer) : nullptr;
    if (!item) item = current_watercolour();
    if (item && !is_locked(item)) item->FlowAndShow();
})
