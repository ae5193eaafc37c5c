// Covers the canvas with dabs of the current brush, each turned by the light of the clone source at its place.
#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/Raster/CloneSampling.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Picture.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/SelectionState.h"
#include "Source/ToneEffects/PaintedEffects.h"
#include "Source/strokes/BrushStartUp.h"

#include <numbers>

namespace {

// From the nearest reach at which the light changes enough.
Fixed angle_at(const LightMap& light, int row, int column, int reach_limit) {
    // Widens the reach from 2 up to, but not including, the limit, and stops at the first slope
    // whose two parts add up to 15 or more. Half a circle of slope direction spans kFixedOne: a
    // slope along x alone, with x positive, gives half of kFixedOne, and one along positive y
    // gives 0. Flat light gives 0 too.
    constexpr int kEnough = 15;
    for (int reach = 2; reach < reach_limit; ++reach)
        if (const auto [x, y] = light.SlopeAt(row, column, reach); std::abs(x) + std::abs(y) >= kEnough)
            return Truncate((0.5 - std::atan2(y, x) / std::numbers::pi) * kFixedOne + 0.5);
    return 0;
}

// The set of points is repeated over the rectangle as often as the density asks for.
bool auto_ostrelin(const canvas& doc, const std::vector<SpreadPoint>& points, double density, int radius) {
    constexpr int16_t kPainting = 4;
    constexpr int kFarthest = 239;
    // The map covers the whole canvas and not just the effect's rectangle, so it is read at
    // document positions below. When LowPass returns false, no dab has been painted yet.
    LightMap light(doc.width, doc.height,
                   [&](int16_t row, uint32_t* pixels) { clone_get_lum(row, 0, doc.width, pixels); });
    if (!light.LowPass(radius)) return false;
    const Rect r = doc.effect_rect;
    const int width = RectWidthOf(r), height = RectHeightOf(r);
    // How often the set fits along each side. With density 2, 1000 by 800 pixels, a brush area of
    // 400 and 100 points, 4000 dabs are wanted, or 40 sets; the root is about 6.32, so side
    // becomes 7. The floor of 1 avoids dividing by an empty brush area, and points must not be
    // empty.
    const double repeats = std::sqrt(density * width * height / std::max(get_brush_area(), 1.0f) / points.size());
    const int side = std::max(1, Truncate(std::ceil(repeats)));
    const ProgressScope progress(kPainting);
    double done = 0;
    for (int cell = 0; cell < side * side; ++cell)
        for (const SpreadPoint& point : points) {
            // Stopping here leaves the dabs painted so far, and false tells the caller so.
            if (wk_fraction(++done / side / side / points.size(), true)) return false;
            const double x = (cell % side + point.x) / repeats * width, y = (cell / side + point.y) / repeats * height;
            // The last row and column of sets can reach past the rectangle: at 6.32 repeats, a
            // point at 0.5 in column 6 lands at 1.03 widths and is dropped. Written as a negation,
            // the test also drops the NaN positions that an empty rectangle yields.
            if (!(x < width && y < height)) continue;
            const Fixed angle =
                angle_at(light, r.top + Truncate(y), r.left + Truncate(x), std::min(kFarthest, width / 2));
            paint_effect_dab({RoundHalfUp((r.left + x) * kFixedOne), RoundHalfUp((r.top + y) * kFixedOne)}, 0, angle,
                             kFixedOne, true);
        }
    return true;
}

void do_auto_ostrelin() {
    constexpr double kDensity = 2;
    constexpr int16_t kRadius = 4, kNotWhenWet = 215;
    // Without a canvas or a clone source, on a layer, or without a whole rectangle the command
    // ends silently; a wet brush gets an alert.
    canvas* doc = canvas::main_buffer;
    if (!doc || !clone_source) return;
    const effect_target target = is_selection_effect(doc);
    if (target.on_layer || !target.whole_rect) return;
    if (bdef.wet) {
        stop_alert(kNotWhenWet);
        return;
    }
    const std::vector<SpreadPoint> points = unpack_pset();
    if (!can_paint_or_say_why() || points.empty()) return;
    // The painting lambda refers to the local points, so it has to run before this function
    // returns.
    paint_as_effect(
        token_auto_ostrelin, [&] { return auto_ostrelin(*doc, points, kDensity, kRadius); },
        [] { rec_token(token_auto_ostrelin); });
}

} // namespace

COMMAND_HANDLER(auto_ostrelin, do_auto_ostrelin)

EFFECT_COMMAND(AutoOstrelin, do_auto_ostrelin())
