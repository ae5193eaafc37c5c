// The paint that the oil brush leaves under one quadrilateral of its stroke.
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/BrushEngine/VectorWeights.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"
#include "RIPLib/Source/StrokeBrushes/DabPainting.h"
#include "RIPLib/Source/StrokeBrushes/OilTool.h"

namespace {

// Rasterises the quadrilateral between two brush edges row by row and merges colour and relief
// into the pixels under it. A pixel's texture coordinate picks wells across the edge and blends
// from the previous wells to the current ones along the way. The resulting Deposit is shaped by
// the stroke's ends, by what laid_ remembers, by the selection and by grain. SampleCanvasPaint
// must have filled the wells and DoQuad advanced way_ beforehand. DrawRepeat sets the edge's
// measures, which the later steps read. Heights count from kLevel, above which paint is thick.
constexpr int kLevel = 32768;

template <typename Channel>
uint32_t pack(Channel channel) { // asks for blue first
    uint32_t pixel = 0;
    // Adding 0.5 after the clamp rounds to the nearest value and can't overflow the byte: 255.5
    // still truncates to 255. The top byte stays zero for the caller to fill.
    for (int i = 0; i < 3; ++i)
        pixel |= static_cast<uint32_t>(std::clamp(channel(i), 0.0f, 255.0f) + 0.5f) << (8 * i);
    return pixel;
}
// From 0 to 1 without a corner at either end.
float Smooth(float x) { return x * x * (3 - 2 * x); }

float channel_of(uint32_t pixel, int i) { return static_cast<float>(pixel >> (8 * i) & 255); }

// Keeps the top byte.
uint32_t AlphaBlend(float alpha, const float* paint, uint32_t pixel) {
    const float share = std::min(alpha / 255, 1.0f);
    return (pixel & 0xFF000000) | pack([&](int i) { return share * paint[i] + (1 - share) * channel_of(pixel, i); });
}

// Over a pixel with plain alpha.
uint32_t AlphaBlendEx(float alpha, const float* paint, uint32_t pixel) {
    // The old pixel shows through by its own alpha times what the new paint leaves free. Alpha 51
    // over a pixel of alpha 51 gives over 0.2, under 0.2 * 0.8 = 0.16 and both 0.36, so the result
    // has an alpha of about 92. Both must not be zero, which the caller ensures by skipping paint
    // below kNothing.
    const float over = std::min(alpha / 255, 1.0f), under = channel_of(pixel, 3) / 255 * (1 - over),
                both = over + under;
    return WithAlpha(pack([&](int i) { return (paint[i] * over + channel_of(pixel, i) * under) / both; }),
                     RoundReal(255 * both));
}

// One row after another of what is painted, by places of the document: read, changed and written back.
class PaintedRows {
public:
    // The buffers are as wide as the widest row and serve for one row after another. Grain starts
    // as zeros and stays so unless DrawRepeat fills it. Without a selection nothing is protected.
    PaintedRows(const PictureView& view, mask_entry* mask, canvas* document, size_t width)
        : pixels(width), grain(width), in_mask_(mask), deep_(running.draws_depth),
          colors_(mask ? PlaneTiles::OfMask(glbFunc.view_mask(mask).plane) : PlaneTiles(view.color, kColorPlane)),
          depths_(view.depth, kDepthPlane), heights_(width),
          selection_(pBSR->mask_mode == MaskMode::Unmasked ? nullptr : glbFunc.view_document(document).color),
          selected_(width) {}

    // False: it must stay as it is.
    bool Read(int y, int x, int count) {
        // The tiles must be touched before they are read. A refusal for either plane skips the row
        // for both, so that colour and relief can't come apart.
        const CRect area(y, x, y + 1, x + count);
        if (!colors_.Touch(area) || (deep_ && !depths_.Touch(area))) return false;
        // The planes are addressed from their corner, the selection below by places of the
        // document.
        const int row = y - corner_.v, column = x - corner_.h;
        if (in_mask_)
            colors_->pb_get_mask(row, column, count, pixels.data(), 0, false);
        else
            colors_->pb_get(row, column, count, pixels.data());
        if (deep_) depths_->pb_get(row, column, count, heights_.data());
        if (selection_) selection_->pb_get_extended(y, x, count, selected_.data());
        return true;
    }
    void Write(int y, int x, int count) {
        const int row = y - corner_.v, column = x - corner_.h;
        // A stroke that draws no colour still changes the buffered pixels, but they are dropped
        // here and just the heights are kept.
        if (in_mask_)
            colors_->pb_put_mask(row, column, count, pixels.data(), 0, false);
        else if (running.draws_color)
            colors_->pb_put(row, column, count, pixels.data());
        if (deep_) depths_->pb_put(row, column, count, heights_.data());
    }
    // Null tells the later steps that the stroke draws no relief.
    uint32_t* Height(size_t i) { return deep_ ? &heights_[i] : nullptr; }
    // Turns the selected share round: 0 where fully selected, 255 where paint is kept out. It is
    // later subtracted from the paint's alpha.
    int Protection(size_t i) const { return selection_ ? 255 - static_cast<int>(share_(selected_[i])) : 0; }

    std::vector<uint32_t> pixels;
    std::vector<uint8_t> grain;

private:
    PlaneCorner corner_;
    bool in_mask_, deep_;
    PlaneTiles colors_, depths_;
    std::vector<uint32_t> heights_;
    IPictureDatabase* selection_;
    SelectedShare share_;
    std::vector<uint32_t> selected_;
};

} // namespace

// Drawing leaves the wells as they are, and way_ has been advanced once for the whole quad, so the
// repeats get the same paint.
void CDigitalOilTool::DrawQuad(const BrushEdge& from, const BrushEdge& to) {
    for (const gCRPoint shift : repeats_)
        DrawRepeat(from + shift, to + shift);
}

void CDigitalOilTool::DrawRepeat(const BrushEdge& from, const BrushEdge& to) {
    const PictureView view = glbFunc.view_picture(target_picture_);
    const QuadScan scan(from, to, PlaneCorner().Bounds());
    // Written as a negated comparison so that a length that is not a number also ends here, before
    // the divisions by it.
    edge_length_ = from.Length();
    if (scan.Empty() || !(edge_length_ > 0)) return;
    wells_per_pixel_ = static_cast<float>(count_) / edge_length_;
    const gCRPoint edge = from.b - from.a, way = (to.a + to.b - from.a - from.b).NormalizedOr({-edge.y, edge.x});
    // The cross product with the way gives the breadth the edge really sweeps. An edge of 20
    // pixels with 40 bristles, lying at 30 degrees to its way, sweeps 10 pixels: 2 wells per pixel
    // along the edge but 4 abreast. Furrows needs the latter to tell how fine its ridges come out.
    wells_abreast_ = static_cast<float>(count_) / std::abs(edge.x * way.y - edge.y * way.x);

    PaintedRows painted(view, target_mask_, target_canvas_, static_cast<size_t>(scan.end_column - scan.first_column));
    for (int y = scan.first_row; y < scan.end_row; ++y) {
        const QuadRow row = scan.Row(y);
        const int count = row.end - row.begin;
        if (count <= 0 || !painted.Read(y, row.begin, count)) continue;
        // At a grain of 1 or more the buffer keeps its zeros, which ApplyGrain reads as peaks
        // everywhere. The offsets tie the grain to the picture instead of to the row.
        if (brush().grain > 0 && brush().grain < 1)
            glbFunc.grain_get(static_cast<int16_t>(y - view.offset_v), static_cast<int16_t>(row.begin - view.offset_h),
                              static_cast<int16_t>(count), painted.grain.data());

        for (int x = row.begin; x < row.end; ++x) {
            const auto i = static_cast<size_t>(x - row.begin);
            ApplyPaint(
                {&painted.pixels[i], painted.Height(i), painted.Protection(i), painted.grain[i], x, y, row.Coverage(x)},
                row.Texture(x));
        }
        painted.Write(y, row.begin, count);
    }
}

// What the stroke has just covered takes no more, its soft edge only what it lacks. Further on its way the brush paints
// over its own paint, more and more.
bool CDigitalOilTool::TakesPaint(const Spot& spot, Deposit& d) {
    constexpr float kNearlyAll = 0.98f;
    Laid& laid = laid_.At(spot.x, spot.y);
    // anew tells how far the brush has gone on since this pixel last took paint. With a diameter
    // of 40 it is 0 up to 10 pixels of way, 0.5 at 30 and 1 from 50 on.
    const float covers = spot.coverage * d.fall_off * d.touched,
                anew = std::clamp((way_ - laid.at) / diameter_ - 0.25f, 0.0f, 1.0f);
    // A share below this bound also means that covers is above zero, so the division holds, and
    // that d.laid stays under 0.98, which DepthGrainMergePixel relies on for its own division.
    if (laid.share < kNearlyAll * covers)
        d.laid = laid.share / covers * (1 - anew);
    else
        d.strength = anew;
    // Leaves before laid is updated: the way must go on counting from the last paint taken, or a
    // place under steady dabs would never become due again.
    if (d.strength == 0) return false;
    laid = {std::max(covers, laid.share), way_};
    return true;
}

void CDigitalOilTool::ApplyPaint(const Spot& spot, gCRPoint texture) {
    if (spot.coverage < kNothing || brush().opacity < kNothing || opacity_expression_ < kNothing) return;
    // Layers keep their alpha inverted, so a top byte of 255 is a wholly clear pixel. It can't
    // take colour while transparency is locked.
    if (on_layer_ && ((*spot.pixel >> 24 == 255 && !pBSR->alter_transparency) || spot.protection == 255)) return;
    Deposit deposit{.alpha = spot.coverage};
    if (!AccumulatePixelComponents(texture, deposit) || !ApplyBrushProfile(texture, deposit)) return;
    // Must come last: it uses the fall-off and touch that the two steps before have found, and it
    // marks the pixel as covered, which would be wrong for one they refuse.
    if (TakesPaint(spot, deposit)) DepthGrainMergePixel(spot, deposit);
}

bool CDigitalOilTool::AccumulatePixelComponents(gCRPoint texture, Deposit& d) const {
    const auto top = static_cast<float>(count_ - 1);
    const float middle = (reversed_ ? 1 - texture.y : texture.y) * top;
    // The window is one pixel wide, measured in bristles, and is cut off at both rims.
    const float low = std::max(0.0f, middle - wells_per_pixel_ / 2),
                high = std::min(top, middle + wells_per_pixel_ / 2);
    const int first = Truncate(low), last = Truncate(high);
    d.well_position = (std::max(0.0f, low - 0.5f) + high - 0.5f) / 2;

    struct Sums {
        float alpha = 0, color[3] = {}, load = 0, depth = 0;
        void Add(const Wells& wells, int bristle, float weight) {
            // Colours are weighted by their alpha and divided by its sum later, so that a nearly
            // empty bristle hardly tints its neighbours.
            const float covers = channel_of(wells.paint[bristle], 3) * weight;
            alpha += covers;
            for (int i = 0; i < 3; ++i)
                color[i] += covers * channel_of(wells.paint[bristle], i);
            load += static_cast<float>(wells.load[bristle]) * weight;
            depth += static_cast<float>(wells.depth[bristle]) * weight;
        }
    } now, before;
    float noise = 0;
    const auto add = [&](int bristle, float weight) {
        d.profile += length_profile_[bristle] * weight;
        d.fall_off += fall_off_profile_[bristle] * weight;
        noise += noise_profile_[bristle] * weight;
        now.Add(wells_, bristle, weight);
        before.Add(previous_, bristle, weight);
    };
    // With several bristles to a pixel, each counts by its overlap with the window. For 2 per
    // pixel and a middle of 10.25 the window runs from 9.25 to 11.25, and bristles 9, 10 and 11
    // weigh 0.375, 0.5 and 0.125. With fewer, the bristles at the window's two ends count half
    // each, which may be the same one twice.
    if (wells_per_pixel_ > 1)
        for (int bristle = first; bristle <= last; ++bristle) {
            const auto from = static_cast<float>(bristle);
            add(bristle, (std::min(high, from + 1) - std::max(low, from)) / wells_per_pixel_);
        }
    else
        add(first, 0.5f), add(last, 0.5f);
    // Also keeps the division by now.alpha below from being one by zero.
    if (now.alpha < kNothing || d.fall_off < kNothing) return false;

    const auto between = [](float old_value, float value, float s) { return value * s + old_value * (1 - s); };
    d.alpha *= between(before.alpha, now.alpha, texture.x) * d.fall_off * (running.draws_depth ? 1 : noise);
    // Empty wells have no colour to blend from: the new colour is used at once, while the alpha
    // still fades in from the trailing edge.
    const bool was_empty = before.alpha < kNothing;
    const float s = was_empty ? 1 : texture.x;
    for (int i = 0; i < 3; ++i)
        d.color[i] = between(was_empty ? 0 : before.color[i] / before.alpha, now.color[i] / now.alpha, s);
    d.load = between(before.load, now.load, s);
    d.depth = between(before.depth, now.depth, s);
    d.alpha = std::min(d.alpha, 255.0f);
    return d.alpha >= kNothing && d.load >= kNothing;
}

// The ends of a stroke are ragged: single bristles touch first and leave last.
bool CDigitalOilTool::ApplyBrushProfile(gCRPoint texture, Deposit& d) const {
    if (dab_ == Dab::Ordinary) return true;
    const float aside = texture.y - 0.5f;
    if (load_ == 0) { // what only blends shows no ends
        const float left = dab_ == Dab::Last ? texture.x : 1 - texture.x;
        // The divisor rounds the end off. In the middle it is 1; at 0.3 aside it is 0.8, so a
        // distance of 0.4 fades like one of 0.5.
        d.alpha *= Gauss(left / std::sqrt(std::max(kNothing, 1 - 4 * aside * aside)));
        return true;
    }
    constexpr float kRaggedFrom = 45; // pixels: narrower ends would have teeth of single ones
    // Grows with the square of the edge's length: an edge of 15 pixels gets a ninth of the set
    // bristling.
    const float bristling =
        brush().oil_bristling * std::min(1.0f, edge_length_ * edge_length_ / (kRaggedFrom * kRaggedFrom));
    float touch, low, high;
    if (dab_ == Dab::Standing) {
        const float scale = 20000 * edge_length_ + 800000; // slow along the bristles: a touch shows them, not crumbs
        const float noise = Noise(NoiseAt(scale * texture.x / 20), RoundReal(scale * texture.y));
        low = 0.3f, high = 0.65f;
        touch =
            (0.5f + (noise - 0.5f) * 1.5f * bristling) * low * 0.8f + Gauss(texture.x - 0.5f) * Gauss(texture.y - 0.5f);
    } else {
        const float scale = std::max(1 - brush().oil_clumpiness, 0.01f) * 40000 * edge_length_ + 400000;
        const float reach =
            round_ ? std::sqrt(std::max(0.0f, Rim() * Rim() - aside * aside)) - 0.42f : 0.25f * d.profile - 0.45f;
        // Shifts the outline by the reach, in opposite senses for the two ends, so that a longer
        // reach carries the paint further outwards. The noise below is sampled far more slowly
        // along the way than across it, which draws the teeth out into streaks.
        const float along = std::clamp(dab_ == Dab::Last ? texture.x - reach : texture.x + reach, 0.0f, 1.0f);
        const float noise = Noise(NoiseAt(along * scale * 0.0001f), RoundReal((2 * texture.y - 1) * scale));
        low = 0.5f - 0.15f * bristling, high = 0.6f;
        touch = (0.5f + (noise - 0.5f) * 0.75f * bristling) * low * 0.8f + Gauss(dab_ == Dab::Last ? along : 1 - along);
    }
    if (touch <= low) return false;
    // The relief rises more slowly than the colour. Without bristling, a touch of 0.55 gives half
    // the colour but a grown of only about 0.03. ApplyDepth uses it over older paint.
    if (dab_ != Dab::Standing) d.grown = Smooth(std::min((touch - low) / (0.95f - low), 1.0f));
    d.touched = std::min((touch - low) / (high - low), 1.0f);
    d.alpha *= d.touched;
    return true;
}

void CDigitalOilTool::DepthGrainMergePixel(const Spot& spot, const Deposit& d) const {
    // Paint thins out once its load falls below the threshold. Protection is subtracted, not
    // multiplied: alpha 200 with protection 55 leaves 145.
    float alpha = d.alpha * std::min(1.0f, d.load / trail_threshold_) - static_cast<float>(spot.protection);
    if (alpha < kNothing) return;
    const bool on_thick_paint = spot.depth && static_cast<int>(*spot.depth) > kLevel && depth_inverse_ > 0;
    if (!on_thick_paint) alpha = ApplyGrain(alpha, spot.grain, d);
    const float whole = brush().opacity * opacity_expression_ * alpha * d.strength;
    // Lays just what brings the pixel up to the whole. If the whole is half cover and half of that
    // is there, a third is added: 1 - 0.75 * 2/3 = 0.5.
    const float laid = whole * (1 - d.laid) / (1 - d.laid * std::min(whole / 255, 1.0f));
    // With transparency locked, AlphaBlend keeps the layer's alpha, and the relief is weakened by
    // how clear the pixel is. Otherwise the alpha is turned to plain for the blend and back again.
    const bool keeps_clear = on_layer_ && !pBSR->alter_transparency;
    if (laid >= kNothing)
        *spot.pixel = on_layer_ && !keeps_clear ? ToggleAlpha(AlphaBlendEx(laid, d.color, ToggleAlpha(*spot.pixel)))
                                                : AlphaBlend(laid, d.color, *spot.pixel);
    if (spot.depth) ApplyDepth(spot, d, keeps_clear ? alpha * (1 - channel_of(*spot.pixel, 3) / 255) : alpha);
}

// They draw together and flatten where the stroke is thin.
float CDigitalOilTool::Furrows(const Deposit& d, float width) const {
    constexpr float kFurrow = 65536;    // in steps of the noise
    constexpr float kLeastWidth = 1.5f; // in pixels; finer ones are rows of dots
    // The cap keeps a furrow at least width pixels broad at the brush's full size. With radius 20,
    // 40 bristles and width 3 it is about 21845 steps per bristle.
    const float apart = std::min(std::max(0.0f, 60000 - 50000 * brush().oil_clumpiness),
                                 kFurrow / width * 2 * brush_radius() / static_cast<float>(count_));
    const float noise = Noise(NoiseAt(5000.0 * dab_count_), NoiseAt(apart * d.well_position));
    // Evens out to 0.5 as furrows get finer than the least width. At 21845 steps, 2 wells abreast
    // make them 1.5 pixels wide and keep the full contrast; 4 abreast halve it.
    return 0.5f + (noise - 0.5f) / std::max(1.0f, kLeastWidth * apart * wells_abreast_ / kFurrow);
}

// A full brush shows no grain; one that runs dry leaves paint only on the peaks, and its bristles part into streaks.
float CDigitalOilTool::ApplyGrain(float alpha, int grain, const Deposit& d) const {
    if (brush().grain <= 0) return alpha;
    // A brush without a load of its own is measured against the most its wells can hold.
    const auto full = static_cast<float>(load_ > 0 ? load_ : wetness_amount_);
    const float dry = full > 0 ? 1 - std::min(1.0f, d.load / full) : 1;
    const float peak = static_cast<float>(255 - grain) / 255;
    const float streak = std::clamp(0.5f + 3 * (Furrows(d, 2) - 0.5f), 0.0f, 1.0f);
    const float touched = peak + (streak * (0.5f + peak) - peak) * brush().oil_bristling;
    const float on_peaks = std::min(255.0f, touched * alpha * grain_factor_ * grain_expression_);
    // Squaring the dryness holds the grain back until late: at half load only a quarter of the
    // change applies, so alpha 200 where the grain would leave 0 is still 150.
    return alpha + (on_peaks - alpha) * dry * dry;
}

// Works out a new height above kLevel, not an amount to add to old thick paint. Where the old
// depth lies below kLevel, the height is put on top of that depth instead.
void CDigitalOilTool::ApplyDepth(const Spot& spot, const Deposit& d, float alpha) const {
    const float amount = alpha * (Furrows(d, 3) * 0.5f * (0.25f * brush().oil_bristling + 0.75f) + 0.75f);
    const int old_depth = static_cast<int>(*spot.depth);
    const auto there = static_cast<float>(old_depth - kLevel);
    const float fullness = std::min(1.0f, d.load * 0.000001f), fresh = fullness * brush().depth * amount;
    float height = fresh * depth_expression_;
    if (dab_ != Dab::Standing) { // bristles plough through what lies there
        // The ends carry no ridges onto bare ground, where they would stand up as teeth.
        const float carried = dab_ == Dab::Ordinary || load_ == 0 || there > 0 ? d.depth : there;
        // Wet paint under pressure is pushed down towards this height, less under long bristles.
        // Ploughing alone can't raise what is there, but the relief carried in the wells and fresh
        // paint can.
        const float most = std::min(1.0f, fullness + there * depth_inverse_) * depth_scale_;
        const float ploughed = std::min(there, most * (1 - d.profile * d.fall_off));
        height = std::max(fresh, carried + (ploughed - carried) * wetness_ * pressure_) * depth_expression_;
        // Distance in pixels to the nearer rim of the brush, over which the sides slope.
        const float aside =
            std::min(d.well_position, static_cast<float>(count_ - 1) - d.well_position) / wells_per_pixel_;
        const auto slope = [&](float width) {
            return Smooth(std::clamp(aside / std::min(width, edge_length_ / 4), 0.0f, 1.0f));
        };
        float share = spot.coverage;
        // A furrow has sloping sides: the light would sparkle on each step of an upright one.
        if (height < there) share = std::min(slope(6), share);
        // A partly covered pixel on old paint is lowered by its share but not raised: from 100
        // towards 40 at half share it comes to 70, towards 160 it stays at 100.
        if (share < 1 && there > 0) height = std::min(there, there + (height - there) * share);
        // An upright side would be as dark where it only touches a pixel: a row of steps.
        if (height > there) height = there + (height - there) * slope(std::min(5.0f, edge_length_ / 5));
    }
    // A step would be a seam on older paint, with a tooth for each bristle.
    if (there > 0) {
        // The thicker the old paint beside the new height, the more the slow rise of the stroke's
        // end counts. From 300 to 400 with a grown of 0.2 the factor is 0.4, which gives 340.
        const float grown = std::lerp(1.0f, d.grown, there / std::max(there, height));
        height = there + (height - there) * grown * d.strength * (1 - d.laid * d.laid);
    }
    // A brush that only blends changes the relief as far as its alpha goes. A loaded one, at its
    // ragged ends over paint thicker than its own, may lower that paint but not raise it.
    if (load_ == 0)
        height = there + (height - there) * std::min(1.0f, alpha / 255);
    else if (d.touched < 1 && there > 0 && height > 0 && there > fresh)
        height = std::min(there, there + (height - there) * amount / 255);
    *spot.depth = static_cast<uint32_t>(std::clamp(std::min(old_depth, kLevel) + Truncate<int16_t>(height), 0, 65535));
}
