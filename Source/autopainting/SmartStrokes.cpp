/*
 * Paints strokes along the contours of the clone source, whose lightness is smoothed once into a
 * LightMap. DoSmartStrokes checks that painting is possible and builds the map, CSmartStrokes goes
 * through levels, loops and places, ContourWalker turns each place into a line of points, and
 * DoStroke hands these to the brush engine through global arrays. The brush is global too:
 * LevelBrush and scoped values change bdef for one level and put it back. A false from DoStroke or
 * DoStrokes ends the remaining levels as well.
 */
#include "Source/autopainting/SmartStrokes.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/PenType.h"
#include "RIPLib/Source/Raster/CloneSampling.h"
#include "Source/BrushLibrary/BrushCache.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/autopainting/AutoPainter.h"
#include "Source/strokes/StrokeDriver.h"
#include "Source/strokes/StrokeLibrary.h"

#include <numbers>

static double real(Fixed value) { return value / double{kFixedOne}; }

// Lengths are multiples of the radius, but no less than 10 pixels, and the longest is capped at
// half the shorter side. A factor of 3 and a radius of 20 give 60 pixels; with a radius of 2 the 6
// become 10. In a picture less than 20 pixels across, longest falls below shortest.
SmartStrokeRules::SmartStrokeRules(const SmartStrokesLevel& level, double radius, bool drops, int width, int height)
    : average(std::max(10.0, real(level.average) * radius)), shortest(std::max(10.0, real(level.minimum) * radius)),
      longest(std::min(std::max(10.0, real(level.maximum) * radius), 0.5 * std::min(width, height))),
      randomness(real(level.randomness)), gradient(std::max(1, RoundHalfUp(real(level.gradient)))) {
    // Otherwise details stays empty, and Walk leaves out no stroke.
    if (drops) details = real(level.details);
}

// Goes one pixel at a time at right angles to the slope of the lightness. The result refers to
// points_, so it holds until the next call.
const std::vector<BrushSavePnt>& ContourWalker::Walk(double x, double y, const SmartStrokeRules& rules) {
    constexpr double kFarthest = 239, kMostPoints = 1200, kWobble = 0.1 * std::numbers::pi;
    // With an average of 40, limits of 20 and 60 and a randomness of 0.5, a urand() of 0.75 gives
    // 40 + 0.25 * 40 * 0.5 = 45.
    double length = rules.average + (urand() - 0.5) * (rules.longest - rules.shortest) * rules.randomness;
    // The shortest length is tested first and wins, since longest can be the smaller one;
    // std::clamp is undefined for such limits.
    length = std::min(length < rules.shortest ? rules.shortest : std::min(length, rules.longest), kMostPoints);
    const int reaches = Truncate(std::min(length, kFarthest));
    // A length of 60 with details of 0.75 gives a limit of 45: the stroke is dropped if no contour
    // turns up within a reach of 45. With details of 1 the limit equals reaches and is never
    // passed.
    const int limit = rules.details ? Truncate(std::ceil(reaches * *rules.details)) : reaches;
    const auto fixed = [](double pixels) { return Truncate(pixels * kFixedOne + 0.5); };
    points_.assign(1, {.x = fixed(x), .y = fixed(y), .pressure = kFixedOne, .wheel = kFixedOne});
    while (points_.size() < length) {
        BrushSavePnt point = points_.back();
        // Widens the reach until the slope is steep enough, so a near contour wins over a far one.
        // If none is found, slope_ keeps its last value, perhaps from the stroke before, and the
        // line goes on in that direction.
        for (int reach = 2; reach <= reaches; ++reach) {
            // Applies at every point, so a stroke that loses its contour halfway is thrown away
            // whole.
            if (reach > limit) return points_.clear(), points_;
            const LightMap::Slope slope = light_.SlopeAt(point.y >> 16, point.x >> 16, reach);
            if (std::abs(slope.x) + std::abs(slope.y) < rules.gradient) continue;
            slope_ = slope;
            break;
        }
        // A quarter turn from the slope leads along the contour. The wobble keeps the line from
        // being too regular.
        const double heading = std::atan2(slope_.y, slope_.x) + std::numbers::pi / 2 + (urand() - 0.5) * kWobble;
        point.x += fixed(std::cos(heading));
        point.y += fixed(std::sin(heading));
        points_.push_back(point);
    }
    return points_;
}

namespace {

void SetBrushRadius(double radius) {
    bdef.radius = std::max(1.0f, static_cast<float>(radius));
    build_current_variant(false);
}

// A level's brush and colour, until the end of the scope.
class LevelBrush {
public:
    explicit LevelBrush(const SmartStrokesLevel& level) : own_color_(level.color.has_value()) {
        use_brush_named(level.brush);
        stiff_.emplace();
        // Comes after use_brush_named, because it saves and overrides the flag of the level's
        // brush. A level without a colour of its own takes its colours from the clone source.
        clones_.emplace(bdef.clone_sample, !own_color_);
        if (own_color_) set_color_rgb(*level.color, true);
    }
    // Undoes the constructor backwards: the overrides go while the level's brush is still current,
    // and only then does the brush change. Assigning before_ brings back settings in which the
    // user's brush differed from what its name selects.
    ~LevelBrush() {
        if (own_color_) set_color_rgb(color_, true);
        clones_.reset();
        stiff_.reset();
        if (current_brush_name() == name_) return;
        use_brush_named(name_);
        bdef = before_;
        take_dab_file(dab_);
    }

private:
    // The order of the members counts: the old state is recorded and borrowed_ is in force before
    // the constructor selects a brush. It is still in force in the body of the destructor.
    const BrushName name_ = current_brush_name();
    const BrushDefinition before_ = bdef;
    const DabFile dab_ = captured_dab_file();
    const ScopedValue<bool> borrowed_{variants_as_stored, true};
    const uint32_t color_ = *cur_rgb_color;
    bool own_color_;
    std::optional<StiffBrush> stiff_;
    std::optional<ScopedValue<bool>> clones_;
};

class CSmartStrokes {
public:
    CSmartStrokes(const canvas& doc, const LightMap& light, std::vector<SpreadPoint> places,
                  std::optional<int32_t> most)
        : doc_(doc), walker_(light), places_(std::move(places)), most_(most) {}

    // False when the user stopped it.
    bool DoStrokes(const SmartStrokesLevel& level, double radius, bool drops) {
        constexpr double kShift = 0.2;
        const SmartStrokeRules rules(level, radius, drops, doc_.width, doc_.height);
        const int loops = RoundHalfUp(real(level.loops));
        // A count of 0 or less goes on until a stop, the limit or a failed stroke.
        for (int loop = 0; loops <= 0 || loop < loops; ++loop) {
            // One loop uses the places as they are. With more, each loop shifts them together, so
            // that strokes don't start at the same spots: a urand() of 0.75 moves them by 0.05, or
            // 50 pixels in a width of 1000.
            const double across = loops == 1 ? 0 : kShift * (urand() - 0.5),
                         down = loops == 1 ? 0 : kShift * (urand() - 0.5);
            for (const SpreadPoint& place : places_) {
                // An empty most_ equals no number, so there is no limit then. The count runs on
                // across levels.
                if (strokes == most_) return false;
                if (AutoPainting::instance().stopped(most_.has_value())) return false;
                const auto& points = walker_.Walk(std::clamp(place.x + across, 0.0, 1.0) * doc_.width,
                                                  std::clamp(place.y + down, 0.0, 1.0) * doc_.height, rules);
                // A stroke left out is skipped without being counted. The step is a share of the
                // points: 60 points and a sampling of 0.1 give 6.
                if (!points.empty() && !DoStroke(points, Truncate<int16_t>(points.size() * real(level.sampling))))
                    return false;
            }
        }
        return true;
    }

    // Levels without a size of their own begin with dabs that cover the picture eight times over, and get smaller.
    void DoLevels(const SmartStrokesStyle& style) {
        const double own_radius = bdef.radius;
        // For 1000 by 1000 pixels, 2000 places and a thinness of 1 this is the root of 500 * 8 /
        // pi, about 35.7. Later automatic levels get about 17.8, 13.4 and so on. places_ must not
        // be empty.
        double automatic = std::sqrt(double(doc_.width) * doc_.height / places_.size() * 8 /
                                     std::max(bdef.thinness, 0.01f) / std::numbers::pi);
        int automatic_levels = 0;
        for (const SmartStrokesLevel& level : style.levels) {
            // A positive size is the level's own, 0 asks for the automatic one, and a negative one
            // takes the radius from before the first level.
            double radius = level.brush_size > 0 ? real(level.brush_size) : own_radius;
            bool drops = level.details < kFixedOne;
            if (level.brush_size == 0) {
                radius = automatic *= automatic_levels == 0 ? 1 : automatic_levels == 1 ? 0.5 : 0.75;
                // The first two automatic levels paint every stroke, so that the ground gets
                // covered; dropping starts with the third.
                drops = automatic_levels++ >= 2;
            }
            const LevelBrush brush(level);
            // Declared after brush, so it saves the radius of the level's brush and restores it
            // before that brush is given back.
            const ScopedValue size(bdef.radius, bdef.radius);
            SetBrushRadius(radius);
            if (!DoStrokes(level, radius, drops)) return;
        }
    }

    int32_t strokes = 0;

private:
    bool DoStroke(const std::vector<BrushSavePnt>& points, int16_t step) {
        set_pen_type();
        if (!can_paint_or_say_why()) return false;
        // Walk's limit of 1200 points keeps this within 16 bits.
        nstroke = static_cast<int16_t>(points.size());
        std::ranges::copy(points, stroke_array);
        draw_in_output_point = true;
        const Fixed x = -GetOrgX() * kFixedOne, y = -GetOrgY() * kFixedOne;
        uint32_t color = pBSR->color;
        if (bdef.stroke_type == StrokeType::Multi && bdef.clone_sample) { // its copies don't clone by themselves
            BrushSavePnt first = points.front();
            // replay_stroke is given the offsets separately, so the sampling point has to be moved
            // here.
            first.x += x, first.y += y;
            sample_jitter_color(first);
            color = jitter_color;
        }
        const bool painted = replay_stroke(x, y, 0, 0, color, true, step, 0);
        strokes += painted;
        return painted;
    }

    const canvas& doc_;
    ContourWalker walker_;
    std::vector<SpreadPoint> places_;
    std::optional<int32_t> most_;
};

} // namespace

// Returns 0 without painting when there is no clone source, no place or no permission to paint.
int32_t DoSmartStrokes(const SmartStrokesStyle* style, std::optional<int32_t> most) {
    const canvas* doc = canvas::main_buffer;
    const std::vector<SpreadPoint> places = unpack_pset();
    if (!clone_source || !can_paint_or_say_why() || places.empty()) return 0;
    const SmartStrokesLevel endless{.loops = 0};
    const SmartStrokesStyle& smoothed_as = AutoPainting::instance().smart_style;
    try {
        composite_start();
        LightMap light(doc->width, doc->height,
                       [&](int16_t row, uint32_t* pixels) { clone_get_composited(row, 0, doc->width, pixels); });
        // One map serves all levels, smoothed by the whole part of the first level's value in the
        // style in force, which need not be the style passed in.
        if (!light.LowPass((smoothed_as.levels.empty() ? endless : smoothed_as.levels.front()).smoothing >> 16))
            return 0;
        const WaitCursor busy;
        const KeepStoredStroke stroke;
        CSmartStrokes painter(*doc, light, places, most);
        style ? painter.DoLevels(*style) : void(painter.DoStrokes(endless, bdef.radius, false));
        // The scopes have restored the number in bdef, but the variant was last built for another
        // radius, so it is built again.
        SetBrushRadius(bdef.radius);
        return painter.strokes;
    } catch (const std::bad_alloc&) {
        stop_alert(kNoMemoryMessage);
        return 0;
    }
}
