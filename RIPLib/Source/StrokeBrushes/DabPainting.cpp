#include "RIPLib/Source/StrokeBrushes/DabPainting.h"

#include "RIPLib/Source/BrushEngine/BrushMix.h"
#include "RIPLib/Source/BrushEngine/TileWalk.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"

#include <algorithm>
#include <array>

namespace {

constexpr int kLongestRow = 4 * kTileSide; // of a tile with a mask, four values to a cell

MaskView painted_mask() {
    mask_entry* entry = *glbUmbrane.main_drawing_mask;
    return entry ? glbFunc.view_mask(entry) : MaskView();
}

// The document's selection, where the painted pixels don't carry it themselves.
class SelectionRows {
public:
    SelectionRows(picture* target, canvas* document, bool beside) {
        if (!beside || pBSR->mask_mode == MaskMode::Unmasked) return;
        plane = glbFunc.view_document(document).color;
        const PictureView view = glbFunc.view_picture(target);
        if (view.is_document) return;
        offset_h = view.offset_h;
        offset_v = view.offset_v;
    }

    void weigh(const DabRow& row) {
        if (!plane) return;
        const int count = static_cast<int>(row.amounts.size());
        plane->pb_get_extended(row.y + offset_v, row.x + offset_h, count, pixels.data());
        for (int i = 0; i < count; ++i) {
            const auto selection = static_cast<Fixed>(pixels[static_cast<size_t>(i)] >> 24);
            const Fixed weight = pBSR->mask_mode == MaskMode::Selection ? selection : 255 - selection;
            Fixed& amount = row.amounts[static_cast<size_t>(i)];
            amount = (weight * amount + (weight * amount >> 8)) >> 8;
        }
    }

private:
    IPictureDatabase* plane = nullptr;
    int offset_h = 0;
    int offset_v = 0;
    std::array<uint32_t, kLongestRow> pixels;
};

struct Dab {
    CRect area;
    uint32_t color;
    const RenderRow& render;
    SelectionRows& selection;
    bool own_plane; // the mask lies beside the picture's pixels
};

void mix_row(const DabRow& row, uint32_t* pixels) {
    for (size_t i = 0; i < row.amounts.size(); ++i)
        if (row.amounts[i] != 0) pixels[i] = NewBrushMix(row.colors[i], pixels[i], row.amounts[i]);
}
void mix_mask_row(const DabRow& row, uint8_t* values, int stride) {
    for (size_t i = 0; i < row.amounts.size(); ++i, values += stride)
        if (row.amounts[i] != 0)
            *values = NewBrushMaskMix(static_cast<uint8_t>(row.colors[i]), *values, row.amounts[i]);
}

void paint_tile(contextinfo* context, tileinfo* info) {
    const Dab& dab = *reinterpret_cast<const Dab*>(context->pen);
    const int plane = context->kind == WalkKind::Depth ? 2 : 0;
    if (!open_tile(info, plane, plane ? kDepthPlane : kColorPlane, context->kind != WalkKind::Mask)) return;

    CRect part = dab.area;
    part.Intersect({info->v, info->h, info->v + info->height, info->h + info->width});
    std::array<Fixed, kLongestRow> amounts;
    std::array<uint32_t, kLongestRow> colors;
    const auto count = static_cast<size_t>(part.right - part.left);
    for (int y = part.top; y < part.bottom; ++y) {
        std::fill_n(amounts.begin(), count, 0);
        std::fill_n(colors.begin(), count, dab.color);
        const DabRow row{part.left, y, {amounts.data(), count}, colors.data()};
        dab.render(row);
        dab.selection.weigh(row);
        uint32_t* cells = info->tile[plane]->GetData() + (y - info->v) * kTileSide;
        const int x = part.left - info->h;
        if (context->kind != WalkKind::Mask)
            mix_row(row, cells + x);
        else if (dab.own_plane)
            mix_mask_row(row, reinterpret_cast<uint8_t*>(cells) + x, 1);
        else
            mix_mask_row(row, reinterpret_cast<uint8_t*>(cells + x) + 3, 4);
    }
}

} // namespace

void paint_dab(picture* target, canvas* document, const CRect& area, uint32_t color, const RenderRow& render) {
    const PictureView view = glbFunc.view_picture(target);
    CRect inside = area;
    inside.Intersect({0, 0, view.height, view.width});
    if (inside.left >= inside.right || inside.top >= inside.bottom) return;

    const MaskView mask = painted_mask();
    SelectionRows selection(target, document, painting_a_layer() || override_depth || mask.has_own_plane());
    const Dab dab{inside, color, render, selection, mask.has_own_plane()};
    Rect rect;
    inside.TGet(rect);
    contextinfo context{.picture = target,
                        .kind = override_depth                 ? WalkKind::Depth
                                : mask.kind != MaskKind::Image ? WalkKind::Mask
                                                               : WalkKind::Color,
                        .rect = &rect,
                        .pen = reinterpret_cast<const pen_header*>(&dab)};
    for_all_tiles_touching_rect(&context, paint_tile);
}
