#include "RIPLib/Source/StrokeBrushes/DabPainting.h"

#include "RIPLib/Source/BrushEngine/TileWalk.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"

#include <algorithm>
#include <array>

static_assert(kTileSide == 240, "tiles are read row by row");

namespace {

constexpr int kLongestRow = 4 * kTileSide; // of a tile with a mask, four values to a cell

MaskView painted_mask() {
    mask_entry* entry = *glbUmbrane.main_drawing_mask;
    return entry ? glbFunc.view_mask(entry) : MaskView();
}

struct Visit {
    CRect area;
    PaintedTile::Kind kind;
    TileUse purpose;
    UseTile use;
    void* context;
};

void visit_tile(contextinfo* context, tileinfo* info) {
    const Visit& visit = *reinterpret_cast<const Visit*>(context->pen);
    const int plane = context->kind == WalkKind::Depth ? 2 : 0;
    if (!info->tile[plane]) return;
    if (visit.purpose == TileUse::Change &&
        !open_tile(info, plane, plane ? kDepthPlane : kColorPlane, context->kind != WalkKind::Mask))
        return;
    PaintedTile tile(info->tile[plane]->GetData(), info->h, info->v, visit.kind);
    tile.area = visit.area;
    tile.area.Intersect({info->v, info->h, info->v + info->height, info->h + info->width});
    visit.use(tile, visit.context);
}

} // namespace

void for_painted_tiles(picture* target, const CRect& area, TileUse purpose, UseTile use, void* context) {
    const PictureView view = glbFunc.view_picture(target);
    Visit visit{area, PaintedTile::Pixels, purpose, use, context};
    visit.area.Intersect({0, 0, view.height, view.width});
    if (visit.area.left >= visit.area.right || visit.area.top >= visit.area.bottom) return;

    int16_t kind = override_depth ? WalkKind::Depth : WalkKind::Color;
    if (const MaskView mask = painted_mask(); !override_depth && mask.kind != MaskKind::Image) {
        kind = WalkKind::Mask;
        visit.kind = mask.has_own_plane() ? PaintedTile::Mask : PaintedTile::MaskInPixels;
    }
    Rect rect;
    visit.area.TGet(rect);
    contextinfo walk{
        .picture = target, .kind = kind, .rect = &rect, .pen = reinterpret_cast<const pen_header*>(&visit)};
    for_all_tiles_touching_rect(&walk, visit_tile);
}

SelectionBelow::SelectionBelow(picture* target, canvas* document) {
    const bool beside = painting_a_layer() || override_depth || painted_mask().has_own_plane();
    if (!beside || pBSR->mask_mode == MaskMode::Unmasked) return;
    plane_ = glbFunc.view_document(document).color;
    const PictureView view = glbFunc.view_picture(target);
    if (view.is_document) return;
    offset_h_ = view.offset_h;
    offset_v_ = view.offset_v;
}

void SelectionBelow::Weigh(int x, int y, std::span<Fixed> amounts) const {
    if (!plane_) return;
    std::array<uint32_t, kLongestRow> pixels;
    plane_->pb_get_extended(y + offset_v_, x + offset_h_, static_cast<int>(amounts.size()), pixels.data());
    const uint32_t* pixel = pixels.data();
    for (Fixed& amount : amounts) {
        const auto selection = static_cast<Fixed>(*pixel++ >> 24);
        const Fixed weight = pBSR->mask_mode == MaskMode::Selection ? selection : 255 - selection;
        amount = (weight * amount + (weight * amount >> 8)) >> 8;
    }
}

void paint_dab(picture* target, canvas* document, const CRect& area, uint32_t color, const RenderRow& render) {
    const SelectionBelow selection(target, document);
    for_painted_tiles(target, area, TileUse::Change, [&](const PaintedTile& tile) {
        std::array<Fixed, kLongestRow> amounts;
        std::array<uint32_t, kLongestRow> colors;
        const auto count = static_cast<size_t>(tile.area.right - tile.area.left);
        for (int y = tile.area.top; y < tile.area.bottom; ++y) {
            std::fill_n(amounts.begin(), count, 0);
            std::fill_n(colors.begin(), count, color);
            const DabRow row{tile.area.left, y, {amounts.data(), count}, colors.data()};
            render(row);
            selection.Weigh(row.x, y, row.amounts);
            for (size_t i = 0; i < count; ++i)
                if (amounts[i] != 0) tile.Mix(row.x + static_cast<int>(i), y, colors[i], amounts[i]);
        }
    });
}
