/*
 * Paints liquid ink: drops that change a plane of heights, and drops that colour a second plane.
 * Drop sorts each ball by the brush's ink type; softening works on the planes at once, while ink
 * and colour wait in two queues that Fall paints tile by tile. RenderLiquidInk lays a single ball,
 * RenderLiquidInkVector a row of them along a bristle's way, and it keeps in the bristle where the
 * next one is due. Both end with Fall, since the brush's type is read again there and must still
 * be the one the drops were queued under.
 */
#include "RIPLib/Source/StrokeBrushes/Metaballs.h"

#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"
#include "RIPLib/Source/StrokeBrushes/SoftenLayers.h"

#include <bit>

namespace {

constexpr size_t kMostWaiting = 64;
// The top byte is what a cell lacks of colour: 0 is full, 255 is none.
constexpr uint32_t kClearCell = 0xFF000000;

float varied(float by) { return 1 - by + by * urand(); }

// Among the many bristles of a wide brush, half the drops with twice the ink run together just as well.
float drops_in_one(const BrushDefinitionRecord& b) {
    constexpr float kWide = 100, kFarthest = 1.2f; // of their radius
    // A radius of 250 with an advance of 0.3 gives 2.5 drops in one; an advance of 0.6 allows only
    // 1.2 / 0.6 = 2. The inner 1 keeps the upper limit from falling below the lower, which clamp
    // does not allow.
    return std::clamp(b.painted_radius() / kWide, 1.0f, std::max(kFarthest / std::max(b.advance, 0.1f), 1.0f));
}

// The cells that drops may touch.
CRect bounds_of(std::span<const InkDrop> drops) {
    constexpr float kFar = 1e9f;
    float left = kFar, top = kFar, right = -kFar, bottom = -kFar;
    for (const InkDrop& drop : drops) {
        left = std::min(left, drop.at.x - drop.outer), right = std::max(right, drop.at.x + drop.outer);
        top = std::min(top, drop.at.y - drop.outer), bottom = std::max(bottom, drop.at.y + drop.outer);
    }
    // Rounds down below zero too: -2.5 is cut to -2, which is greater, so 1 comes off. The far
    // sides then get 1 more, as the rectangle excludes them: a drop at 5 that reaches 2.5 takes
    // the cells 2 to 7.
    const auto cell = [](float place) {
        const int whole = Truncate<int16_t>(place);
        return whole - (static_cast<float>(whole) > place);
    };
    return {cell(top), cell(left), cell(bottom) + 1, cell(right) + 1};
}

// A height also shapes the pixels above and to the left of it.
void add_shown(CRect area, CRect& changed) {
    area.Inset(-1, -1);
    changed.Add(area);
}

void weigh_by_selection(const SelectionBelow& selection, int x, int y, int count, float* weights) {
    Fixed open[kTileSide];
    std::fill_n(open, count, kFixedOne);
    selection.Weigh(x, y, {open, open + count});
    for (int i = 0; i < count; ++i)
        weights[i] *= static_cast<float>(open[i]) / kFixedOne;
}

// A copy, so that softening has its own cells while the plane still holds the old ones to blend
// with. Heights are floats, kept bit for bit in the plane's 32-bit cells.
template <typename Cell>
SoftenLayer<Cell> cells_of(IPictureDatabase* plane, const CRect& area) {
    SoftenLayer<Cell> layer(area.Height(), area.Width());
    std::vector<uint32_t> row(static_cast<size_t>(area.Width()));
    for (int y = area.top; y < area.bottom; ++y) {
        plane->pb_get(y, area.left, area.Width(), row.data());
        std::ranges::transform(row, layer.RowPointer(y - area.top),
                               [](uint32_t cell) { return std::bit_cast<Cell>(cell); });
    }
    return layer;
}

// Each cell gives as much of its colour as it has: where there is none, the black below must not show.
void soften_colors(CPixelLayer& layer, const CRect& area, float amount) {
    const std::span cells(layer.RowPointer(0), static_cast<size_t>(area.Width()) * area.Height());
    if (std::ranges::all_of(cells, [](uint32_t cell) { return cell >> 24 == 0; })) return layer.Soften(amount);
    CFloatLayer parts[4] = {{area.Height(), area.Width()},
                            {area.Height(), area.Width()},
                            {area.Height(), area.Width()},
                            {area.Height(), area.Width()}};
    for (int i = 0; i < 4; ++i) {
        float* part = parts[i].RowPointer(0);
        for (size_t k = 0; k < cells.size(); ++k) {
            const uint32_t opacity = 255 - (cells[k] >> 24);
            part[k] = static_cast<float>(i == 3 ? opacity : opacity * (cells[k] >> (8 * i) & 255));
        }
        parts[i].Soften(amount);
    }
    // Dividing by the softened opacity undoes the weighting: a red of 200 averaged with an empty
    // cell gives 100 * 255 over 127.5, which is 200 again and not a darker 100. A cell that colour
    // has reached comes out full, with a top byte of 0.
    for (size_t k = 0; k < cells.size(); ++k) {
        const float opacity = parts[3].RowPointer(0)[k];
        uint32_t color = opacity > 0 ? 0 : kClearCell;
        for (int i = 0; i < 3 && opacity > 0; ++i)
            color |= static_cast<uint32_t>(std::min(parts[i].RowPointer(0)[k] / opacity + 0.5f, 255.0f)) << (8 * i);
        cells[k] = color;
    }
}

} // namespace

InkRenderer::InkRenderer(picture* layer, canvas* document)
    : document_(document), view_(glbFunc.view_picture(layer)), repeats_(glbFunc.view_document(document).wrap_on),
      selection_(layer, document), shown_(view_.color, kColorPlane), heights_(view_.depth, kDepthPlane),
      colors_(view_.wet, kWetPlane) {}

CRect InkRenderer::Clipped(CRect area) const {
    area.Intersect(bounds_);
    return area;
}

// Calls change(cells, weights, x, y, count) for each row under a drop.
template <typename Change>
void InkRenderer::ForRows(PlaneTiles& plane, const InkDrop& drop, const CRect& area, float middle, Change change) {
    // Touch on the shown plane comes before any change to the others, and when it fails nothing is
    // painted. The argument middle is where in a cell the drop is measured: 0 for heights, at the
    // corner, and 0.5 for colours, at the centre.
    if (!shown_.Touch(area)) return;
    plane.ForTiles(area, TileUse::Change, [&](uint32_t* cells, int left, int top, const CRect& part) {
        const int count = part.Width();
        float weights[kTileSide];
        for (int y = part.top; y < part.bottom; ++y) {
            const CPoint2D first{static_cast<float>(part.left) + middle, static_cast<float>(y) + middle};
            weigh_cells(drop, first - drop.at, count, weights);
            if (selection_) weigh_by_selection(selection_, part.left, y, count, weights);
            change(cells + (y - top) * kTileSide + part.left - left, weights, part.left, y, count);
        }
    });
}

// Softening is slow; larger drops do it only in their middle.
InkDrop InkRenderer::SofteningDrop(const metaball& ball) const {
    constexpr int kMostCells = 15000;
    constexpr float kLargestRadius = 60;
    const InkDrop drop(ball.at, ball.radius, ball.smoothness, 1);
    const CRect area = Clipped(bounds_of({&drop, 1}));
    // Measured after clipping, so a large drop that lies mostly outside the picture keeps its
    // size. Otherwise the radius shrinks by 60 / outer: 80 becomes 40 where outer is 120.
    if (area.Width() * area.Height() <= kMostCells) return drop;
    return {ball.at, ball.radius * (kLargestRadius / drop.outer), ball.smoothness, 1};
}

void InkRenderer::SoftenHeights(const metaball& ball, float soften, CRect& changed) {
    const InkDrop drop = SofteningDrop(ball);
    const CRect area = Clipped(bounds_of({&drop, 1}));
    if (area.Width() == 0 || area.Height() == 0) return;
    auto soft = cells_of<float>(view_.depth, corner_.InPlane(area));
    soft.Soften(soften);
    ForRows(heights_, drop, area, 0, [&](uint32_t* cells, const float* weights, int x, int y, int count) {
        const float* wanted = soft.RowPointer(y - area.top) + x - area.left;
        for (int i = 0; i < count; ++i) {
            const float height = std::bit_cast<float>(cells[i]);
            cells[i] = std::bit_cast<uint32_t>(height + (wanted[i] - height) * weights[i]);
        }
    });
    add_shown(area, changed);
}

void InkRenderer::SoftenColors(const metaball& ball, float soften, float amount, CRect& changed) {
    const InkDrop drop = SofteningDrop(ball);
    const CRect area = Clipped(bounds_of({&drop, 1}));
    if (area.Width() == 0 || area.Height() == 0) return;
    auto soft = cells_of<uint32_t>(view_.wet, corner_.InPlane(area));
    if (soft.Even()) return;
    soften_colors(soft, area, soften);
    ForRows(colors_, drop, area, 0.5f, [&](uint32_t* cells, const float* weights, int x, int y, int count) {
        // Cells still clear after softening are passed over, since their black would otherwise be
        // mixed in.
        const uint32_t* wanted = soft.RowPointer(y - area.top) + x - area.left;
        for (int i = 0; i < count; ++i)
            if (weights[i] > 0 && wanted[i] != cells[i] && wanted[i] != kClearCell)
                cells[i] = TransMix(wanted[i], cells[i], weight_of(weights[i] * amount));
    });
    add_shown(area, changed);
}

// What the selection and the picture's edges leave of the ink in a tile; null when that is all.
const float* InkRenderer::OpenCells(const CRect& area, int left, int top) {
    const CRect inside = Clipped(area);
    if (!selection_ && area.right <= inside.right && area.bottom <= inside.bottom) return nullptr;
    // The buffer serves one tile at a time: its contents hold until the next call, and only rows
    // within area are filled, while the rest keep what an earlier tile left.
    open_.resize(kTileSide * kTileSide);
    const int first = std::max(inside.left, left), last = std::min(inside.right, left + kTileSide);
    for (int y = std::max(area.top, top); y < std::min(area.bottom, top + kTileSide); ++y) {
        float* row = &open_[static_cast<size_t>(y - top) * kTileSide];
        std::fill_n(row, kTileSide, 0.0f);
        if (y >= inside.bottom) continue;
        std::fill(row + first - left, row + last - left, 1.0f);
        if (selection_) weigh_by_selection(selection_, first, y, last - first, row + first - left);
    }
    return open_.data();
}

void InkRenderer::Fall(std::vector<InkDrop>& drops, PlaneTiles& plane, Ink ink, CRect& changed) {
    if (drops.empty()) return;
    const CRect all = bounds_of(drops), area = Clipped(all);
    if (shown_.Touch(area))
        plane.ForTiles(area, TileUse::Change, [&](uint32_t* cells, int left, int top, const CRect& part) {
            ink({cells, OpenCells(all, left, top), left, top, part}, drops);
        });
    add_shown(all, changed);
    // Emptied even when Touch failed, so that no drop falls a second time.
    drops.clear();
}

void InkRenderer::Fall(CRect& changed) {
    Fall(ink_drops_, heights_, brush().liquid_ink_type == LiquidInkType::Erase ? erase_heights : raise_heights,
         changed);
    Fall(color_drops_, colors_, mix_colors, changed);
}

void InkRenderer::Drop(const metaball& ball, uint32_t color, const Amounts& amounts, CRect& changed) {
    using namespace LiquidInkType;
    const int16_t type = brush().liquid_ink_type;
    const bool inks_and_colors = type == InkPlusColor || type == PresoftenedInkPlusColor;
    if (type == PresoftenedInkPlusColor) SoftenHeights(ball, amounts.presoften, changed);
    if (type == SoftenInkPlusColor || type == SoftenInkOnly) SoftenHeights(ball, amounts.soften, changed);
    if (type == SoftenInkPlusColor || type == SoftenColorOnly)
        SoftenColors(ball, amounts.color_soften, amounts.color, changed);
    // Resist shares the queue and raise_heights with plain ink, and differs only in its negative
    // volume.
    if (inks_and_colors || type == InkOnly || type == Resist || type == Erase)
        ink_drops_.emplace_back(ball.at, ball.radius, ball.smoothness, type == Resist ? -ball.volume : ball.volume);
    if (inks_and_colors || type == ColorOnly)
        color_drops_.emplace_back(ball.at, ball.radius + 0.5f, ball.smoothness, amounts.color, color & 0xFFFFFF);
    // Presoftened ink falls at once because the next ball softens the heights that this one
    // leaves. Copies on a repeating picture do so too: two at opposite edges would share bounds
    // that span all tiles between them.
    if (type == PresoftenedInkPlusColor || repeats_ || ink_drops_.size() + color_drops_.size() >= kMostWaiting)
        Fall(changed);
}

void InkRenderer::DropCopies(metaball ball, uint32_t color, const Amounts& amounts, CRect& changed) {
    // One sum tests all values at once, since a part that is infinite or not a number leaves the
    // sum so.
    if (!std::isfinite(ball.at.x + ball.at.y + ball.radius * (1 + ball.smoothness) + ball.volume)) return;
    // The ball itself falls first; each further round takes the place that NextWrapAroundAlias
    // sets, until it finds no more.
    int16_t copy = 0;
    do
        Drop(ball, color, amounts, changed);
    while (repeats_ && CBrush::NextWrapAroundAlias(copy, ball.at.x, ball.at.y, document_));
}

void InkRenderer::RenderLiquidInk(CPoint2D at, float radius, uint32_t color, float amount, CRect& changed) {
    DropCopies({at, radius, brush().smoothness, amount * brush().volume}, color,
               {amount, 10 * amount, 10 * amount, 10 * amount}, changed);
    Fall(changed);
}

void InkRenderer::RenderLiquidInkVector(TBristlePoint& bristle, const BrushTrackingState& pen, CRect& changed) {
    constexpr int kMostDrops = 10001;
    constexpr float kThinnest = 0.0129852f, kLeastStep = 1.0f / 16;
    const BrushDefinitionRecord& b = brush();
    TVectorizationState& state = bristle.ink;
    CVector2D direction = bristle.current - state.at;
    float left = direction.Unitize();
    // The change of pressure per pixel, rise, is no usable number when left is 0, but then the
    // loop takes no step.
    const float pressure = static_cast<float>(pen.point->pressure) / 65536, rise = (pressure - state.pressure) / left;
    // A thin brush has no larger drops, or its line would be as wide as those.
    const float coarse = (b.bristle_fraction > 0 ? b.bristle_fraction : kThinnest) * b.feature_size,
                size = std::min(coarse, std::max(b.painted_radius(), 1.5f)) * bristle.size_factor * hair_thickness;
    const float together = drops_in_one(b);
    // Own copies, so that the pressure and place set for each drop do not reach the pen's point.
    BrushSavePnt here = *pen.point;
    BrushTrackingState drop = pen;
    drop.point = &here;
    // Here state.size is the way still to go to the next drop. With 9 pixels left, 4 to the first
    // drop and 3 between drops, they fall at 4 and 7; 2 pixels remain without a drop, and 1 stays
    // to go in the next call. kLeastStep and kMostDrops bound the work for tiny drops and long
    // ways.
    for (int drops = 0; left > state.size && drops < kMostDrops; ++drops) {
        state.at += direction * state.size;
        state.pressure += rise * state.size;
        left -= std::exchange(state.size, std::max(size * b.advance * together, kLeastStep));

        if (b.volume_animator == Animator::Clone) here = corner_.PointAt(state.at, here);
        here.pressure = to_fixed(state.pressure);
        const float radius = size * varied(b.random_size);
        // A min_volume of 0.2 and a fraction of one half give 0.6. The factor together makes up
        // for the wider spacing set above.
        const float volume = std::lerp(b.min_volume, 1.0f, static_cast<float>(volume_fraction(&drop)) / 65536) *
                             together * b.volume * bristle.volume_factor * varied(b.random_volume);
        const bool clones = b.clone_sample && *glbUmbrane.clone_source;
        const uint32_t color = clones ? GetRandomColor(CBrush::PaintFor(state.at, 0)).Get() : bristle.bristle_color;
        DropCopies({state.at, radius, b.smoothness, volume}, color,
                   {static_cast<float>(pBSR->opacity) / 65536, 10 * state.pressure, 10 * pressure, 10 * pressure},
                   changed);
    }
    Fall(changed);
    state = {bristle.current, pressure, std::max(state.size - left, 0.0f)};
}
