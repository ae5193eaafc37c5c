#include "RIPLib/Source/StrokeBrushes/Metaballs.h"

#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"
#include "RIPLib/Source/StrokeBrushes/InkBlocks.h"
#include "RIPLib/Source/StrokeBrushes/SoftenLayers.h"

#include <bit>
#include <experimental/simd>

namespace {

constexpr float kNoInk = -0.5f;

float varied(float by) { return 1 - by + by * urand(); }
Fixed weight_of(float share) { return std::clamp(Truncate(share * 65536 + 0.5f), 0, kFixedOne); }

template <typename Change>
void change_height(uint32_t& cell, Change change) {
    cell = std::bit_cast<uint32_t>(change(std::bit_cast<float>(cell)));
}

using Floats = std::experimental::native_simd<float>;

// How a drop fades from its full middle to nothing. Without smoothness its edge is hard.
struct Rim {
    explicit Rim(const metaball& ball)
        : outer(ball.Outer()), inner(std::max(0.0f, (1 - ball.smoothness) * ball.radius)),
          steepness(outer > inner ? 1 / (outer - inner) : 0) {}

    // A row of cells, the first so far from the middle. It is filled to a whole number of vectors.
    void Weigh(CVector2D first, int count, float* weights) const {
        const Floats places([](auto lane) { return static_cast<float>(lane); });
        for (int i = 0; i < count; i += static_cast<int>(Floats::size())) {
            const Floats x = places + (first.x + static_cast<float>(i)), squared = x * x + first.y * first.y;
            const Floats s = min(max((sqrt(squared) - inner) * steepness, Floats(0)), Floats(1));
            Floats weight = 1 - s * s * (3 - 2 * s);
            where(squared > outer * outer, weight) = 0;
            weight.copy_to(weights + i, std::experimental::element_aligned);
        }
    }

    float outer, inner, steepness;
};

void weigh_by_selection(const SelectionBelow& selection, int x, int y, int count, float* weights) {
    Fixed open[kTileSide];
    std::fill_n(open, count, kFixedOne);
    selection.Weigh(x, y, {open, open + count});
    for (int i = 0; i < count; ++i)
        weights[i] *= static_cast<float>(open[i]) / kFixedOne;
}

// Softening is slow; larger drops do it only in their middle.
metaball small_enough_to_soften(metaball ball, const CRect& area) {
    constexpr int kMostCells = 15000;
    constexpr float kLargestRadius = 60;
    if (area.Width() * area.Height() > kMostCells) ball.radius *= kLargestRadius / ball.Outer();
    return ball;
}

template <typename Cell>
SoftenLayer<Cell> softened(IPictureDatabase* plane, const CRect& area, float amount) {
    SoftenLayer<Cell> layer(area.Height(), area.Width());
    std::vector<uint32_t> row(static_cast<size_t>(area.Width()));
    for (int y = area.top; y < area.bottom; ++y) {
        plane->pb_get(y, area.left, area.Width(), row.data());
        std::ranges::transform(row, layer.RowPointer(y - area.top),
                               [](uint32_t cell) { return std::bit_cast<Cell>(cell); });
    }
    layer.Soften(amount);
    return layer;
}

} // namespace

CRect metaball::Bounds() const {
    const auto cell = [](float place) {
        const int whole = Truncate<int16_t>(place);
        return whole - (static_cast<float>(whole) > place);
    };
    const float reach = Outer();
    return {cell(at.y - reach), cell(at.x - reach), cell(at.y + reach) + 1, cell(at.x + reach) + 1};
}

uint32_t TransMix(uint32_t color, uint32_t pixel, Fixed weight) {
    const int share = (weight - (weight >> 8)) >> 8, opacity = 255 - static_cast<int>(pixel >> 24);
    color &= 0xFFFFFF;
    if (opacity == 0) return static_cast<uint32_t>(255 - share) << 24 | color;
    int clear = opacity == 255 ? 0 : 255 - (((opacity * (255 - share) * 257 + 32768) >> 16) + share);
    int mixed[3];
    for (int i = 0; i < 3; ++i) {
        const int over_white = 255 - ((257 * opacity * (255 - static_cast<int>(pixel >> (8 * i) & 255)) + 32768) >> 16);
        mixed[i] = over_white + (((static_cast<int>(color >> (8 * i) & 255) - over_white) * weight + 32768) >> 16);
    }
    if (clear > 0 && clear < 255) { // the white goes out again as transparency
        clear = std::min({clear, mixed[0], mixed[1], mixed[2]});
        for (int& channel : mixed)
            channel = ((channel - clear) * (255 * 32768 / (255 - clear)) + 16384) >> 15;
    }
    if ((pixel & 0xFFFFFF) != color) color = static_cast<uint32_t>(mixed[2] << 16 | mixed[1] << 8 | mixed[0]);
    return static_cast<uint32_t>(clear) << 24 | color;
}

InkRenderer::InkRenderer(picture* layer, canvas* document)
    : document_(document), view_(glbFunc.view_picture(layer)), repeats_(glbFunc.view_document(document).wrap_on),
      selection_(layer, document), shown_(view_.color, kColorPlane), heights_(view_.depth, kDepthPlane),
      colors_(view_.wet, kWetPlane) {}

CRect InkRenderer::AreaOf(const metaball& ball) const {
    CRect area = ball.Bounds();
    area.Intersect({0, 0, view_.height, view_.width});
    return area;
}

// Calls change(cell, weight, x, y) under a drop. Heights lie at the corners of pixels, colours in their middles.
// Cells that hold `done` need no change: most drops of a stroke fall on their own colour.
template <typename Change>
void InkRenderer::ForCells(PlaneTiles& plane, const metaball& ball, float middle, Change change,
                           std::optional<uint32_t> done) {
    const CRect area = AreaOf(ball);
    if (!shown_.Touch(area)) return;
    const Rim rim(ball);
    plane.ForTiles(area, TileUse::Change, [&](uint32_t* cells, int left, int top, const CRect& part) {
        if (done) {
            const InkBlocks blocks(part.left - left, part.Width());
            if (hold_only(cells + (part.top - top) * kTileSide, part.Height(), blocks, *done)) return;
        }
        float weights[kTileSide + Floats::size()];
        for (int y = part.top; y < part.bottom; ++y) {
            uint32_t* row = cells + (y - top) * kTileSide + part.left - left;
            int x = part.left, count = part.Width();
            while (count > 0 && row[0] == done)
                ++row, ++x, --count;
            while (count > 0 && row[count - 1] == done)
                --count;
            if (count == 0) continue;
            rim.Weigh(CPoint2D{static_cast<float>(x) + middle, static_cast<float>(y) + middle} - ball.at, count,
                      weights);
            if (selection_) weigh_by_selection(selection_, x, y, count, weights);
            for (int i = 0; i < count; ++i)
                change(row[i], weights[i], x + i, y);
        }
    });
}

void InkRenderer::AddHeightMetaball(const metaball& ball, float volume) {
    const CRect all = ball.Bounds(), area = AreaOf(ball);
    if (!selection_ && area.Width() == all.Width() && area.Height() == all.Height()) {
        if (!shown_.Touch(area)) return;
        const Rim rim(ball);
        heights_.ForTiles(area, TileUse::Change, [&](uint32_t* cells, int left, int top, const CRect& part) {
            const InkBlocks blocks(part.left - left, part.Width());
            const HeightDrop drop{.x = ball.at.x - static_cast<float>(left + blocks.first),
                                  .y = ball.at.y - static_cast<float>(part.top),
                                  .outer = rim.outer,
                                  .inner = rim.inner,
                                  .steepness = rim.steepness,
                                  .volume = volume};
            raise_heights(cells + (part.top - top) * kTileSide, part.Height(), blocks, drop);
        });
        return;
    }
    ForCells(heights_, ball, 0, [&](uint32_t& cell, float weight, int, int) {
        change_height(cell, [&](float height) { return height + weight * volume; });
    });
}

void InkRenderer::AddEraseMetaball(const metaball& ball) {
    ForCells(heights_, ball, 0, [&](uint32_t& cell, float weight, int, int) {
        change_height(cell,
                      [&](float height) { return height + (kNoInk - height) * std::min(weight * ball.volume, 1.f); });
    });
}

void InkRenderer::AddColorMetaball(metaball ball, uint32_t color, float amount) {
    ball.radius += 0.5f;
    ForCells(
        colors_, ball, 0.5f,
        [&](uint32_t& cell, float weight, int, int) {
            if (cell != color && weight > 0) cell = TransMix(color, cell, weight_of(weight * amount));
        },
        color);
}

void InkRenderer::AddSoftenMetaball(metaball ball, float soften) {
    ball = small_enough_to_soften(ball, AreaOf(ball));
    const CRect area = AreaOf(ball);
    if (area.Width() == 0 || area.Height() == 0) return;
    CFloatLayer soft = softened<float>(view_.depth, area, soften);
    ForCells(heights_, ball, 0, [&](uint32_t& cell, float weight, int x, int y) {
        const float wanted = soft.RowPointer(y - area.top)[x - area.left];
        change_height(cell, [&](float height) { return height + (wanted - height) * weight; });
    });
}

void InkRenderer::AddColorSoftenMetaball(metaball ball, float soften, float amount) {
    ball = small_enough_to_soften(ball, AreaOf(ball));
    const CRect area = AreaOf(ball);
    if (area.Width() == 0 || area.Height() == 0) return;
    CPixelLayer soft = softened<uint32_t>(view_.wet, area, soften);
    ForCells(colors_, ball, 0.5f, [&](uint32_t& cell, float weight, int x, int y) {
        if (weight > 0) cell = TransMix(soft.RowPointer(y - area.top)[x - area.left], cell, weight_of(weight * amount));
    });
}

void InkRenderer::Apply(const metaball& ball, uint32_t color, const Amounts& amounts) {
    using namespace LiquidInkType;
    const int16_t type = brush().liquid_ink_type;
    const bool inks_and_colors = type == InkPlusColor || type == PresoftenedInkPlusColor;
    if (type == PresoftenedInkPlusColor) AddSoftenMetaball(ball, amounts.presoften);
    if (inks_and_colors || type == InkOnly) AddHeightMetaball(ball, ball.volume);
    if (inks_and_colors || type == ColorOnly) AddColorMetaball(ball, color & 0xFFFFFF, amounts.color);
    if (type == SoftenInkPlusColor || type == SoftenInkOnly) AddSoftenMetaball(ball, amounts.soften);
    if (type == SoftenInkPlusColor || type == SoftenColorOnly)
        AddColorSoftenMetaball(ball, amounts.color_soften, amounts.color);
    if (type == Resist) AddHeightMetaball(ball, -ball.volume);
    if (type == Erase) AddEraseMetaball(ball);
}

void InkRenderer::Drop(metaball ball, uint32_t color, const Amounts& amounts, CRect& changed) {
    const int16_t type = brush().liquid_ink_type;
    if (type < LiquidInkType::InkPlusColor || type > LiquidInkType::PresoftenedInkPlusColor) return;
    if (!std::isfinite(ball.at.x + ball.at.y + ball.Outer() + ball.volume)) return;
    int16_t copy = 0;
    do {
        Apply(ball, color, amounts);
        // A height also shapes the pixels above and to the left of it.
        CRect shown = ball.Bounds();
        shown.Inset(-1, -1);
        changed.Add(shown);
    } while (repeats_ && CBrush::NextWrapAroundAlias(copy, ball.at.x, ball.at.y, document_));
}

void InkRenderer::RenderLiquidInk(CPoint2D at, float radius, uint32_t color, float amount, CRect& changed) {
    Drop({at, radius, brush().smoothness, amount * brush().volume}, color,
         {amount, 10 * amount, 10 * amount, 10 * amount}, changed);
}

void InkRenderer::RenderLiquidInkVector(TBristlePoint& bristle, const BrushTrackingState& pen, CRect& changed) {
    constexpr int kMostDrops = 10001;
    constexpr float kThinnest = 0.0129852f, kLeastStep = 1.0f / 16;
    const BrushDefinitionRecord& b = brush();
    TVectorizationState& state = bristle.ink;
    CVector2D direction = bristle.current - state.at;
    float left = direction.Unitize();
    const float pressure = static_cast<float>(pen.point->pressure) / 65536, rise = (pressure - state.pressure) / left;
    const float size = (b.bristle_fraction > 0 ? b.bristle_fraction : kThinnest) * b.feature_size * bristle.size_factor;
    for (int drops = 0; left > state.size && drops < kMostDrops; ++drops) {
        state.at += direction * state.size;
        state.pressure += rise * state.size;
        left -= std::exchange(state.size, std::max(size * b.advance, kLeastStep));

        BrushSavePnt here = *pen.point;
        here.x = to_fixed(state.at.x), here.y = to_fixed(state.at.y), here.pressure = to_fixed(state.pressure);
        BrushTrackingState drop = pen;
        drop.point = &here;
        const float radius = size * varied(b.random_size);
        const float volume = std::lerp(b.min_volume, 1.0f, static_cast<float>(volume_fraction(&drop)) / 65536) *
                             b.volume * bristle.volume_factor * varied(b.random_volume);
        const bool clones = b.clone_sample && *glbUmbrane.clone_source;
        const uint32_t color = clones ? GetRandomColor(CBrush::PaintFor(state.at, 0)).Get() : bristle.bristle_color;
        Drop({state.at, radius, b.smoothness, volume}, color,
             {static_cast<float>(pBSR->opacity) / 65536, 10 * state.pressure, 10 * pressure, 10 * pressure}, changed);
    }
    state = {bristle.current, pressure, std::max(state.size - left, 0.0f)};
}
