/*
 * Gives effects a common way to paint with the current brush. An effect first calls
 * can_paint_or_say_why(), which builds the brush and chooses the drawing buffer, and then
 * paint_as_effect(), whose callback lays dabs with paint_effect_dab(). The undo step, the stroke
 * updates and the drawing buffer are program-wide state, so this order matters. The spread points
 * and the light map are separate helpers for deciding where dabs go and how they lie.
 */
#include "Source/ToneEffects/PaintedEffects.h"

#include "Platform/Basics/Resources.h"
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/PenType.h"
#include "RIPLib/Source/BrushEngine/StrokeEntry.h"
#include "RIPLib/Source/StrokeBrushes/StrokesBetween.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Program/StartFacts.h"
#include "Source/ToneEffects/EffectSources.h"
#include "Source/strokes/StrokeDriver.h"
#include "Source/strokes/StrokeUpdates.h"

#include <cstring>

// The resource holds a 16-bit count, then records of three 32-bit words, of which the first two
// are used. Reading ends at the count or after the last whole record, so a short resource gives
// fewer points.
std::vector<SpreadPoint> unpack_pset() {
    const ResFileScope application(application_rsrcid);
    const std::span<const uint8_t> data = HandleBytes(Get1Resource('PST2', 1));
    uint16_t count = 0;
    uint32_t record[3];
    if (data.size() >= sizeof count) std::memcpy(&count, data.data(), sizeof count);
    std::vector<SpreadPoint> points;
    for (size_t at = sizeof count; points.size() < count && at + sizeof record <= data.size(); at += sizeof record) {
        std::memcpy(record, &data[at], sizeof record);
        // Fractions of 2^32: 0x80000000 becomes 0.5, and the largest word stays below 1.
        points.push_back({record[0] * 0x1p-32, record[1] * 0x1p-32});
    }
    return points;
}

LightMap::LightMap(int width, int height, const std::function<void(int16_t, uint32_t*)>& read)
    : width_(width), height_(height), cells_(static_cast<size_t>(width) * height) {
    std::vector<uint32_t> pixels(width);
    for (int16_t row = 0; row < height; ++row) {
        // Pixels that the reader leaves alone count as 0, not as those of the row before.
        std::ranges::fill(pixels, 0);
        read(row, pixels.data());
        std::ranges::transform(pixels, &cells_[static_cast<size_t>(row) * width], rounded_luminance_of);
    }
}

// Each row of the disc is the difference of two running sums along a row of the picture.
bool LightMap::LowPass(int radius) {
    constexpr int kPasses = 4, kLargestRadius = 255;
    constexpr int16_t kPreparing = 3;
    radius = std::clamp(radius, 0, kLargestRadius);
    const int rows = 2 * radius + 1;
    // Half the width of the disc on each of its rows. Radius 2 gives 0, 1, 2, 1, 0, so count is 1
    // + 3 + 5 + 3 + 1 = 13 pixels.
    std::vector<int> halves(rows);
    int count = 0;
    for (int i = 0; i < rows; ++i)
        count += 2 * (halves[i] = static_cast<int>(std::sqrt((2 * radius - i) * i))) + 1;
    std::vector<std::vector<int>> ring(rows, std::vector<int>(width_ + rows));
    // Puts a row's running sums into its slot of the ring, starting `radius` columns left of the
    // picture; outside it the nearest pixel is repeated.
    const auto load = [&](int row) {
        int* sums = ring[(row + rows) % rows].data();
        for (int i = 1; i < width_ + rows; ++i)
            sums[i] = sums[i - 1] + At(std::clamp(row, 0, height_ - 1), std::clamp(i - 1 - radius, 0, width_ - 1));
    };
    const ProgressScope progress(kPreparing);
    std::vector<int> totals;
    for (int pass = 0; pass < kPasses; ++pass) {
        for (int row = -radius; row < radius; ++row)
            load(row);
        for (int row = 0; row < height_; ++row) {
            // The last row that this disc needs is summed before the row below is overwritten, so
            // the blur can work in place: the ring still holds the old values.
            load(row + radius);
            // Starting at half the count makes the division round to nearest.
            totals.assign(width_, count / 2);
            for (int i = 0; i < rows; ++i) {
                const int* sums = &ring[(row - radius + i + rows) % rows][radius];
                for (int x = 0, half = halves[i]; x < width_; ++x)
                    totals[x] += sums[x + half + 1] - sums[x - half];
            }
            std::ranges::transform(totals, &cells_[static_cast<size_t>(row) * width_],
                                   [=](int total) { return static_cast<uint8_t>(total / count); });
            if (wk_fraction((pass + double(row) / height_) / kPasses, true)) return false;
        }
    }
    return true;
}

bool can_paint_or_say_why() {
    constexpr int16_t kNothingToPaint = 606;
    if (prepare_brush() != BuildResult::Built) return false;
    set_pen_type();
    if (set_drawing_buffer()) return true;
    stop_alert(kNothingToPaint);
    return false;
}

void paint_as_effect(int16_t command, const std::function<bool()>& paint, const std::function<void()>& record) {
    canvas* doc = main_drawing_buffer;
    start_undo_for_painting(command);
    // Without an undo step nothing is painted, unless the document has undo turned off.
    if (!open_undo_step && !doc->undo_off) {
        stop_alert(kCannotUndoMessage);
        return;
    }
    StrokesBetween dabs(hose_sequence); // what is stopped is in no script, so the next stroke must not depend on it
    start_stroke_updates();
    const bool finished = paint();
    if (finished) {
        dabs.Stay();
        finish_batch_draw(); // wet paint spreads
        if (auto* painted = dynamic_cast<layer*>(main_drawing_picture)) recompute_mask_bounds(painted, true);
        done_with_undo();
        record();
        doc->dirty = true;
    } else if (open_undo_step) {
        undo(true);
    }
    inval_picture_rect(doc, nullptr);
}

void paint_effect_dab(FixedPoint place, Fixed size, Fixed angle, Fixed opacity, bool keep_angle) {
    // Drawn in a braced list, which runs from left to right; as call arguments their order would
    // be unspecified and the same seed could give other dabs.
    const Fixed ranks[] = {FixRand(), FixRand(), FixRand()};
    StructuredCloneParams nozzle = CurrentNozzle();
    Rect painted;
    dab_of_paint(&place, &painted, size, angle, kFixedOne, opacity, ranks[0], ranks[1], ranks[2], keep_angle, nozzle);
    stroke_extents.add(painted);
}
