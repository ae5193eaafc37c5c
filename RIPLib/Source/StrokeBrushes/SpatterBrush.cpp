/*
 * Sprays droplets along each step of the stroke, as if from a nozzle above the paper. A random ray
 * within the cone is followed down to find where a droplet lands, and its distance from the cone's
 * axis sets the opacity. Ink goes to a liquid ink renderer, streaks become tapered lines and the
 * rest are drawn as dabs, with colour and depth in separate passes. The first point sprays
 * nothing, since droplets are spread between two points.
 */
#include "RIPLib/Source/StrokeBrushes/SpatterBrush.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/BrushMix.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/Combine/ColourModels.h"
#include "RIPLib/Source/StrokeBrushes/Airbrush.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"
#include "RIPLib/Source/StrokeBrushes/LineRenderer.h"
#include "RIPLib/Source/StrokeBrushes/Metaballs.h"

#include <cmath>
#include <optional>

namespace {

float part(Fixed fraction) { return static_cast<float>(fraction) / 65536; }

// The point under the nozzle is kept beside the landing place because a streak runs on in the
// direction from one to the other.
struct Droplet {
    CPoint2D at;
    CPoint2D below_nozzle;
    uint32_t color;
    float opacity;
    float radius;
};

class CSpatterBrush : public CBrush {
public:
    using CBrush::CBrush;

    void SetUp() override {}
    void SetUpStroke(picture* target, canvas* document, mask_entry* mask) override {
        target_picture_ = target;
        target_canvas_ = document;
        target_mask_ = mask;
    }
    void PaintVector(BrushTrackingState* previous, BrushTrackingState* current, bool first, bool,
                     bool option) override {
        CRect changed;
        changed.Nullify();
        if (!first) Spatter(previous, current, option, changed);
        Update(changed, false);
    }
    void EndStroke(CRect& changed) override { changed.Nullify(); }
    uint32_t GetColor() override { return globals_->color.Get(); }
    void SetColor(CPixel) override {}

private:
    enum Kind : CBrushType { Soft = 2, Pixel = 3, Streak = 8, Ink = 13, Watercolour = 18 };

    float Abundance() const;
    void Spatter(BrushTrackingState* previous, BrushTrackingState* current, bool option, CRect& changed);
    CVector2D InCircle(float radius);
    void Paint(const Droplet&, CRect& changed);
    void PaintSoft(const Droplet&, CRect& changed);
    void PaintStreak(const Droplet&, CRect& changed);

    std::optional<InkRenderer> ink_; // of the step being painted
};

CVector2D CSpatterBrush::InCircle(float radius) {
    // Points in the corners of the square are thrown away, so the rest lie evenly over the disc.
    // It takes about 1.27 tries on average.
    for (;;) {
        const float h = 2 * globals_->random->URandom() - 1, v = 2 * globals_->random->URandom() - 1;
        if (h * h + v * v < 1) return {h * radius, v * radius};
    }
}

// How much more a wide spray throws than its flow says: the few fine drops of a small one would be lost on so much
// paper. Ink and water spread by themselves.
float CSpatterBrush::Abundance() const {
    constexpr float kUsualRadius = 75, kDensest = 2;
    const float wider = std::max(brush_radius() / kUsualRadius, 1.0f);
    // Up to radius 75 this is 1. At 150 ink and water get 2 and the others 4; at 300 they get 4
    // and 8, as beyond twice the usual radius the growth is only linear.
    return type_ == Ink || type_ == Watercolour ? wider : wider * std::min(wider, kDensest);
}

void CSpatterBrush::Spatter(BrushTrackingState* previous, BrushTrackingState* current, bool option, CRect& changed) {
    constexpr float kMostDroplets = 100000;
    CStrokeData from, to;
    ConvertTrackingState(previous, &from);
    ConvertTrackingState(current, &to);
    const float flow = brush().flow * std::lerp(brush().min_flow, 1.0f, part(flow_fraction(previous)));
    // The root shares the growth between number and width: with an abundance of 4, soft drops are
    // four times as many and up to twice as wide.
    const float abundance = Abundance(), thicker = std::sqrt(abundance);
    const float more = type_ == Streak ? thicker : abundance; // streaks are longer, too
    const auto count = RoundHalfEven(std::clamp(flow * more, 0.0f, kMostDroplets));
    // The clamp keeps the tangent above zero, as the next line divides by it, and short of the
    // right angle, where it has no bound. The quotient is the height from which the cone covers
    // the brush's radius; streaks use half, since they end twice as far out as they land.
    const float width = std::tan(std::clamp(brush().spread, 0.01f, 1.5f));
    const float size = brush_radius() / width * (type_ == Streak ? 0.5f : 1);
    const float first_height = size * size_share(previous), last_height = size * size_share(current);
    const float first_opacity = brush().opacity * part(opacity_fraction(previous));
    const float last_opacity = brush().opacity * part(opacity_fraction(current));
    const float jitter = brush().jitter > 0 ? part(jitter_fraction(previous)) * brush().jitter * brush_radius() : 0;
    const float largest = std::max(brush_radius(), 1.0f); // or a thin one would be as wide as its drops
    const float soft = std::min(bristle_distance() * thicker, largest) * part(feature_size_fraction(previous));
    const float radius = type_ == Streak ? thicker / 2 : soft;
    // Specks have whole pixels: more and more of them are a size larger, or a spray would suddenly be much denser.
    const auto speck = [&] { return thicker > 1 ? std::ceil(thicker - globals_->random->URandom()) : 1; };
    const CVector3D axis = spray_axis(to, option);
    const auto [across, along] = spray_frame(axis, width);
    if (running.draws_depth) set_depth(current);
    // On a layer that is not liquid ink the renderer stays empty, and Paint then drops the ink
    // droplets.
    ink_.reset();
    if (type_ == Ink && glbFunc.view_picture(target_picture_).kind == CruiserKind::LiquidInk)
        ink_.emplace(target_picture_, target_canvas_);

    for (int i = 0; i < count; ++i) {
        // Three droplets lie at 0, 0.25 and 0.5 of the step; none reaches the current point
        // itself.
        const float way = static_cast<float>(i) / static_cast<float>(count + 1);
        CVector2D place;
        CVector3D ray;
        do {
            place = InCircle(1);
            ray = axis + across * place.x + along * place.y;
        } while (ray.z >= 0); // up into the air
        // Stretches the ray until it has come down by the nozzle's height: a height of 10 and a z
        // of -0.5 give 20. The loop above lets only negative z through, so this cannot divide by
        // zero.
        const float reach = -std::lerp(first_height, last_height, way) / ray.z;
        Droplet droplet{.below_nozzle = {std::lerp(from.x, to.x, way), std::lerp(from.y, to.y, way)},
                        .opacity = std::lerp(first_opacity, last_opacity, way) *
                                   spray_profile(brush().profile, 1 - place.Magnitude()),
                        .radius = type_ == Pixel ? speck() / 2 : radius};
        droplet.at = droplet.below_nozzle + CVector2D{ray.x, ray.y} * reach;
        if (jitter > 0) droplet.at += InCircle(jitter / 2);
        droplet.color = GetRandomColor(PaintFor(droplet.at, *glbUmbrane.fore_rgb_color)).Get();
        Paint(droplet, changed);
    }
}

void CSpatterBrush::Paint(const Droplet& droplet, CRect& changed) {
    if (type_ == Ink) {
        if (ink_) ink_->RenderLiquidInk(droplet.at, droplet.radius, droplet.color, droplet.opacity, changed);
        return;
    }
    for (const bool depth : {false, true}) {
        if (!(depth ? running.draws_depth : running.draws_color)) continue;
        // Tells the drawing code which pass is running. It is cleared after each pass, or later
        // painting would still be taken for depth.
        override_depth = depth;
        if (type_ == Streak)
            PaintStreak(droplet, changed);
        else
            PaintSoft(droplet, changed);
        override_depth = false;
    }
}

void CSpatterBrush::PaintSoft(const Droplet& droplet, CRect& changed) {
    CPoint2D at = droplet.at;
    int16_t copy = 0;
    do {
        const auto edge = [](float place) { return Truncate(std::ceil(place)); };
        const float r = droplet.radius;
        // Runs from the first whole pixel within the radius to one past the last: 10.3 with radius
        // 2 covers 9 to 12. A radius of 0 gives an empty area, which is skipped before anything is
        // divided by it.
        CRect area(edge(at.y - r), edge(at.x - r), edge(at.y + r), edge(at.x + r));
        const CPoint2D corner{std::floor(at.x - r + 1), std::floor(at.y - r + 1)}; // of a speck of whole pixels
        if (type_ == Pixel) {
            const auto h = Truncate(corner.x), v = Truncate(corner.y), side = Truncate(2 * r);
            area = {v, h, v + side, h + side};
        }
        area.Intersect(PlaneCorner().Bounds());
        // In a do loop this still goes on to the condition, so a droplet outside the plane can yet
        // appear at one of its repeats.
        if (area.left >= area.right || area.top >= area.bottom) continue;
        changed.Add(area);
        paint_dab(target_picture_, target_canvas_, area, droplet.color, [&](const DabRow& row) {
            for (size_t i = 0; i < row.amounts.size(); ++i) {
                const CPoint2D pixel{static_cast<float>(row.x) + static_cast<float>(i), static_cast<float>(row.y)};
                const CPoint2D middle = type_ == Pixel ? corner + CVector2D{r - 0.5f, r - 0.5f} : at;
                // Soft drops fade smoothly, to 0.5 at half the radius. Specks are even but still
                // cut off at the radius: with side 3 the corner pixel lies at 0.94 and is painted,
                // with side 4 it lies at 1.06 and is left out.
                const float distance = (pixel - middle).Magnitude() / r;
                const float soft = type_ == Pixel ? 1 : 1 - distance * distance * (3 - 2 * distance);
                row.amounts[i] = distance < 1 ? Truncate(soft * droplet.opacity * 65536) : 0;
            }
        });
    } while (NextWrapAroundAlias(copy, at.x, at.y, target_canvas_));
}

// Away from the nozzle, thickest in its middle.
void CSpatterBrush::PaintStreak(const Droplet& droplet, CRect& changed) {
    CAntiAliasedLine line(target_picture_, target_canvas_, nullptr, 2 * droplet.radius);
    const CPoint2D end = droplet.at + (droplet.at - droplet.below_nozzle);
    uint32_t color = droplet.color, taken = 0;
    // Reads taken at the time of the call, so the canvas colour has to be fetched first. The
    // gradient below mixes the same colour in again all along the streak.
    const auto bled = [&](uint32_t own) { return mix_float(CPixel(own), CPixel(taken), brush().bleed).Get(); };
    if (override_depth) {
        if (pBSR->smoothing > 0) color = line.Sample(droplet.at, end).value_or(color);
    } else if (brush().bleed != 0) {
        const PictureView view = glbFunc.view_picture(target_picture_);
        const PlaneCorner corner;
        // Clamps to the nearest pixel and aims at its middle: for a width of 100, -3 becomes 0.5
        // and 250 becomes 99.5, both then in 16.16 fixed point.
        const auto inside = [](double place, int size) {
            return Truncate((std::clamp(place, 0.0, size - 1.0) + 0.5) * 65536);
        };
        taken = glbFunc.pb_get_tmap(target_picture_, inside(double{droplet.at.x} - corner.h, view.width),
                                    inside(double{droplet.at.y} - corner.v, view.height));
        color = bled(color);
    }
    const bool gradient = !override_depth && brush().brush_source == BrushSource::Gradient;
    line.Paint({droplet.at, droplet.opacity, color}, {end, droplet.opacity, color}, nullptr, changed,
               [&](float along, uint32_t& paint, Fixed& opacity) {
                   if (gradient) {
                       paint = GradientLookup(along);
                       if (brush().bleed > 0) paint = bled(paint);
                   }
                   // The factor is 0 at both ends, 0.5 a quarter of the way along and 1 in the
                   // middle.
                   opacity = Truncate(static_cast<float>(opacity) * (1 - std::abs(2 * along - 1)));
               });
}

} // namespace

std::unique_ptr<CBrush> MakeSpatterBrush(CBrushType type, CBrushGlobals* globals) {
    return std::make_unique<CSpatterBrush>(type, globals);
}
