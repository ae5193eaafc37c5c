/*
 * Paints with a row of wells across the brush, each holding a colour and an amount of paint. A
 * stroke runs through DoFirstDab, DoDab and DoLastDab; an ordinary dab picks up paint from the
 * canvas into the wells and then lays a quad up to the new edge. saved_ holds the wells from
 * before the last pick-up, and ApplyPaint blends from these to the present ones along the quad.
 * stage_ tells Texture and ApplyPaint how to shape it, so it is set before the quad starts.
 */
#include "Source/Colour/Mixer/MixerBrushes.h"

#include "Source/Colour/ColourState.h"
#include "Source/Colour/Mixer/MixerPad.h"

namespace {

// An amount starts at kFullWell and PickUp doesn't raise it beyond that.
constexpr int kFullWell = 20000, kLastWell = kMixerWells - 1;

} // namespace

CColorMixOilPaint::CColorMixOilPaint() {
    // Falls by four tenths of its distance from 0.05 at each well: 0.7, 0.44, 0.284. PickUp uses 1
    // less this, so the outermost wells take up 0.3 and the middle 0.95.
    float resistance = 0.7f;
    for (int i = 0; i < kMixerWells / 2; ++i) {
        shape_profile_[i] = shape_profile_[kLastWell - i] = i < 12 ? Gauss(1 - static_cast<float>(i) / 12) : 1;
        pickup_profile_[i] = pickup_profile_[kLastWell - i] = i <= 30 ? resistance : 0.05f;
        resistance += (0.05f - resistance) * 0.4f;
    }
}

CColorMixSmearTool::CColorMixSmearTool() {
    temper_ = {100, 20, 45, 188, 208, 10, 1048575, false};
    // Climbs by a fifth of what is left: 0, 0.2, 0.36. The outermost wells therefore lay no paint.
    float density = 0;
    for (int i = 0; i < kMixerWells / 2; ++i) {
        shape_profile_[i] = shape_profile_[kLastWell - i] = i <= 20 ? density : 1;
        density += (1 - density) * 0.2f;
    }
}

float CColorMixOilPaint::Noise(float along, float across) const {
    // Added unsigned, so a long stroke wraps round instead of overflowing.
    const uint32_t place = stroke_position_ + static_cast<uint32_t>(RoundReal(along));
    return static_cast<float>(noise_.SNoise(static_cast<int32_t>(place), RoundReal(across)));
}

// Without a clear direction the brush leaves a square mark, which goes again when it moves.
void CColorMixOilPaint::DoFirstDab(CColorMixCanvas& pad, gCRPoint at) {
    wells_.amounts.fill(kFullWell);
    // Without wells from the pad the brush is loaded with the current colour, made opaque.
    if (!pad.GetCanvasWells(wells_.colors, reversed_)) wells_.colors.fill(*cur_rgb_color | 0xFF000000);
    saved_ = wells_;
    const float radius = size_ / 2;
    if (path_.Straightness() >= 1.4142f && (at - path_.previous_position).Length() > radius) {
        edge_ = EdgeAt(path_.previous_position) - path_.direction * size_;
        // This start counts one dab here and the square one doesn't. DoDab goes by that count when
        // it restores the protected area.
        ++dab_count_;
        stage_ = Stage::First;
        StartQuad(pad, EdgeAt(at));
    } else {
        // 1.42 is just above the diagonal of a unit square, so the mark fits at any angle. A size
        // of 10 gives a side of 15 that begins 7 before the centre.
        const int side = RoundReal(size_ * 1.42 + 1), left = RoundReal(at.x) - side / 2,
                  top = RoundReal(at.y) - side / 2;
        ProtectArea(pad, {top, left, top + side, left + side});
        edge_ = EdgeAt(at) - dab_direction_ * (radius / 2);
        stage_ = Stage::Square;
        StartQuad(pad, EdgeAt(at) + dab_direction_ * (radius / 2));
    }
    Advance(radius * 5000);
}

// Sampling comes first, or the brush would pick up the paint that it is just laying.
void CColorMixOilPaint::Sweep(CColorMixCanvas& pad, const BrushEdge& to) {
    SampleCanvasPaint(pad, to);
    FilterWells();
    StartQuad(pad, to);
}

void CColorMixOilPaint::DoDab(CColorMixCanvas& pad, gCRPoint at) {
    stage_ = Stage::Ordinary;
    if (dab_count_ == 1) {
        stage_ = Stage::First;
        RestoreArea(pad);
        edge_ = EdgeAt(at) - path_.direction * size_;
        path_.previous_direction = path_.direction;
    }
    // At a sharp turn the order of the wells flips, and a sweep of its own starts half a brush
    // behind the point.
    if (path_.Straightness() < 1.42f) {
        reversed_ = !reversed_;
        stage_ = Stage::Turn;
        edge_ = EdgeAt(at) - path_.direction * (size_ / 2);
        Sweep(pad, EdgeAt(at));
    }
    Sweep(pad, EdgeAt(at));
    Advance(500 * pressure_ + 500 * path_.LastStep());
}

void CColorMixOilPaint::DoLastDab(CColorMixCanvas& pad, gCRPoint at) {
    if (dab_count_ > 0) {
        stage_ = Stage::Last;
        if (path_.Straightness() < 1.4142f) {
            // Swapped together with reversed_, so each well stays at the same place on the canvas.
            std::swap(edge_.a, edge_.b);
            reversed_ = !reversed_;
        }
        StartQuad(pad, EdgeAt(at) + path_.direction * (size_ / 2));
        Advance(100 * pressure_ + 100 * path_.LastStep());
    }
    // Also done when no dab was counted. DoFirstDab asks the pad for these wells again.
    if (pad.LoadsBrush()) pad.SetCanvasWells(wells_.colors, reversed_, path_.direction);
}

void CColorMixOilPaint::SampleCanvasPaint(const CColorMixCanvas& pad, const BrushEdge& edge) {
    saved_ = wells_;
    const float length = edge.Length();
    // Written as a negation so that a length that is not a number returns too. The wells then stay
    // as they are.
    if (!(length >= 1e-5f)) return;
    const float noise_scale = (length * 500 + 20000) * (1 + pressure_) + 150;
    for (int step = 0, done = 0; static_cast<float>(step) <= length; ++step) {
        const float t = static_cast<float>(step) / length;
        const gCRPoint at = edge.a + (edge.b - edge.a) * t;
        // done moves on before the test of the bounds, so wells beyond the canvas are passed over
        // and not fed from the next pixel inside.
        const int x = RoundReal(at.x), y = RoundReal(at.y), first = std::exchange(done, RoundReal(t * kMixerWells));
        if (x < 0 || y < 0 || x >= pad.kSide || y >= pad.kSide) continue;
        for (int i = first; i < done; ++i)
            PickUp(reversed_ ? kLastWell - i : i, pad.Row(y)[x], noise_scale);
    }
}

void CColorMixOilPaint::PickUp(int well, uint32_t pixel, float noise_scale) {
    // An opaque pixel counts as 2490, about an eighth of a full well.
    const int found = static_cast<int>(pixel >> 24) * 625 >> 6;
    const float chance = temper_.uneven ? Noise(0, static_cast<float>(well) * noise_scale) / 65535 : 1;
    const float open = (1 - pickup_profile_[well]) * chance;
    int& amount = wells_.amounts[well];
    // The opacity with which the canvas colour covers the well. A clear pixel gives 0, which also
    // avoids dividing by it.
    const auto taken = [&](float gain, int most) {
        return found == 0
                   ? 0
                   : std::min(RoundReal(static_cast<float>(amount) * open * gain / static_cast<float>(found)), most);
    };
    int alpha;
    if (found <= amount) {
        alpha = taken(temper_.weak_gain, temper_.weak_most);
        amount = std::max(amount - RoundReal(chance * temper_.lose), 0);
    } else {
        // The amount rises before taken reads it, unlike above. From 490 towards 2490 with open at
        // 0.95 it gains 475.
        amount = std::min(amount + RoundReal(open * 0.25f * static_cast<float>(found - amount)), kFullWell);
        alpha = taken(temper_.strong_gain, temper_.strong_most);
    }
    wells_.colors[well] = gPixelAlphaBlend(WithAlpha(pixel, alpha), wells_.colors[well]);
}

float CColorMixOilPaint::Texture(gCRPoint uv, float width) const {
    if (stage_ == Stage::Ordinary) return 1;
    if (stage_ == Stage::Square) {
        const float scale = width * 20000 + 800000, noise = Noise(scale * uv.x / 2, scale * uv.y) / 65535;
        // Without noise, a product of 0.3 or less is clear and one of 0.63 or more is full.
        return std::clamp((Gauss(uv.x - 0.5f) * Gauss(uv.y - 0.5f) + noise * 0.24f - 0.3f) / 0.33f, 0.0f, 1.0f);
    }
    const float scale = (width * 10000 + 400000) * temper_.end_noise_scale;
    const float noise = Noise(scale * uv.x * 0.0001f, (2 * uv.y - 1) * scale) / temper_.end_noise_range;
    // The last quad fades out along its length; a first one or a turn fades in.
    return std::clamp((Gauss(stage_ == Stage::Last ? uv.x : 1 - uv.x) + noise * 0.475f - 0.5f) / 0.23f, 0.0f, 1.0f);
}

void CColorMixOilPaint::ApplyPaint(uint32_t& pixel, gCRPoint uv, float width, float coverage) {
    float across = reversed_ ? 1 - uv.y : uv.y;
    if (stage_ == Stage::First || stage_ == Stage::Last) // the ends taper
        across = (across - 0.5f) / Gauss(stage_ == Stage::First ? 1 - uv.x : uv.x) + 0.5f;
    if (across < 0 || across > 1) return;

    // half is half a pixel measured in wells, so a narrow brush averages the several wells under
    // one pixel.
    const float well_width = width / kMixerWells, half = 0.5f / well_width;
    const float low = std::max(across * kLastWell - half, 0.0f),
                high = std::min<float>(across * kLastWell + half, kLastWell);
    struct Sums {
        float alpha = 0, color[3] = {}, amount = 0;
    } now, before;
    float density = 0;
    for (int i = Truncate(low); i <= Truncate(high); ++i) {
        // The part of the well inside the range: from 3.4 to 5.1, wells 3, 4 and 5 weigh 0.6, 1
        // and 0.1.
        const float weight = std::min(high, static_cast<float>(i + 1)) - std::max(low, static_cast<float>(i));
        density += weight * shape_profile_[i];
        for (const auto& [sums, wells] : {std::pair{&now, &wells_}, std::pair{&before, &saved_}}) {
            const float alpha = static_cast<float>(wells->colors[i] >> 24) * weight;
            sums->alpha += alpha;
            for (int c = 0; c < 3; ++c)
                sums->color[c] += alpha * static_cast<float>(wells->colors[i] >> (8 * c) & 255);
            sums->amount += static_cast<float>(wells->amounts[i]) * weight;
        }
    }
    // A side without colour is left out, so it can't pull the mix towards black.
    const float t = before.alpha == 0 ? 1 : now.alpha == 0 ? 0 : uv.x;
    const float wetness = std::min(std::lerp(before.amount, now.amount, t) * well_width / 1000, 1.0f);
    // well_width stands twice because density and alpha are both sums over wells and each needs it
    // to become a mean.
    const float alpha = well_width * density * std::lerp(before.alpha, now.alpha, t) * well_width * coverage;
    uint32_t paint = WithAlpha(0, std::min(RoundReal(alpha * Texture(uv, width) * wetness), 255));
    for (int c = 0; c < 3 && paint != 0; ++c) {
        const auto mean = [c](const Sums& sums) { return sums.alpha > 0 ? sums.color[c] / sums.alpha : 0; };
        paint |= static_cast<uint32_t>(std::min(RoundReal(std::lerp(mean(before), mean(now), t)), 255)) << (8 * c);
    }
    pixel = gPixelAlphaBlend(paint, pixel);
}
