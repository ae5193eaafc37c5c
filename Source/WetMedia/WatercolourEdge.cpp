// Washes along the edge of a selection: it stays smooth, however many lie over each other, and from whichever side.
#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/DyePixel.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/WetMedia/WatercolourTurns.h"
#include "Source/WetMedia/WetLayer.h"

#include <bit>

namespace {

// Those of several cells, by parts.
struct DyeSum {
    // Dyes are summed as fractions and rounded once, in Cell. A negative part takes away, which is
    // how a difference is formed.
    void Add(uint32_t cell, float part) {
        const dyePixel dye(cell);
        cyan += part * static_cast<float>(dye.GetCyan());
        magenta += part * static_cast<float>(dye.GetMagenta());
        yellow += part * static_cast<float>(dye.GetYellow());
    }
    uint32_t Cell() const {
        // A sum of differences can fall below 0, which an unsigned dye couldn't hold.
        const auto whole = [](float dye) { return RoundHalfUp<uint32_t>(std::max(dye, 0.0f)); };
        dyePixel dye;
        dye.StoreLimit(whole(cyan), whole(magenta), whole(yellow));
        return dye.Get();
    }

    float cyan = 0, magenta = 0, yellow = 0;
};

// A plane of dyes as it is, and as it was when a step began.
struct DyePlane {
    uint32_t Before(int y, int x) const {
        uint32_t cell = 0;
        kept.pb_get_combined(&now, y, x, 1, &cell);
        return cell;
    }

    // Borrowed from the layer and from its undo step, which must both outlive this.
    IPictureDatabase &now, &kept;
};

// Calls for each pixel beside it that is wholly selected, with the part that it has in what is due here.
void for_inside(const CutPixel& pixel, const auto& use) {
    // The pixel's own selection, divided among its selected neighbours: 102 of 255 with two of
    // them gives 0.4 / 2 = 0.2 for each.
    const float part = static_cast<float>(pixel.selected) / 255 / static_cast<float>(std::popcount(pixel.inside));
    for (size_t k = 0; k < std::size(CutPixel::kBeside); ++k)
        if (pixel.inside >> k & 1) use(pixel.y + CutPixel::kBeside[k].dy, pixel.x + CutPixel::kBeside[k].dx, part);
}

void put(layer* item, IPictureDatabase& plane, const CutPixel& pixel, uint32_t cell) {
    // A pixel that stays the same costs no undo.
    if (plane.GetPixel(pixel.y, pixel.x) == cell) return;
    const auto top = static_cast<int16_t>(pixel.y), left = static_cast<int16_t>(pixel.x);
    // Before the write, or Undo would keep the new value.
    save_wet_pixels(item, {top, left, static_cast<int16_t>(top + 1), static_cast<int16_t>(left + 1)});
    plane.pb_put(pixel.y, pixel.x, 1, &cell);
}

} // namespace

std::vector<CutPixel> water_color_layer::FindCutPixels(const CRect& area) {
    const PictureView view = view_picture(this), document = view_picture(canvas::main_buffer);
    // While the layer dries, the selection kept at its start counts, even if the document has
    // another or none by now.
    if (area.Null() || (drying ? drying->selected.empty() : !document.selection_masks)) return {};
    // One pixel is left out all round, as for_inside reads the neighbours without looking for the
    // border.
    const RowSpan columns{std::max(area.left, 1), std::min(area.right, width - 1)};
    return find_cut_pixels(
        std::max(area.top, 1), std::min(area.bottom, height - 1), columns,
        [&](int y, RowSpan span, uint8_t* out) {
            if (!drying) return read_selection(document, view, y, span, out);
            std::copy_n(&drying->selected[PixelAt(y, span.begin)], span.count(), out);
        },
        FadingEdge::CutsNothing);
}

void water_color_layer::FindDyeBelow() {
    const PictureView view = view_picture(this), document = view_picture(canvas::main_buffer);
    // Without a selection there is no edge, and what was found earlier stays as it is.
    if (!document.selection_masks) return;
    std::vector<DyeBelow::Pixel> found;
    std::vector<uint8_t> selected(static_cast<size_t>(width));
    std::vector<uint32_t> dye(selected.size());
    for (int16_t y = 0; y < height; ++y) {
        read_selection(document, view, y, {0, width}, selected.data());
        depth_plane->pb_get(y, 0, width, dye.data());
        // Keeps those partly selected pixels that hold settled dye. add_wet_rect calls this while
        // the layer is still dry, so it is the dye from before the new washes.
        for (int16_t x = 0; x < width; ++x)
            if (dye[x] != 0 && selected[x] != 0 && selected[x] != 255) found.push_back({y, x, dye[x]});
    }
    // Shared and constant, so that the list can be handed on without copying the pixels.
    below.pixels = std::make_shared<const std::vector<DyeBelow::Pixel>>(std::move(found));
}

// They get their share of the dyes that came to those inside since the step began, and are as wet by their share.
void water_color_layer::ShareWithEdge(const std::vector<CutPixel>& cut) {
    undo_stack_entry* step = cut.empty() ? nullptr : step_of_wet_pixels(this);
    // Without both planes of dye in the step there is no state from before to compare with.
    if (!step || !step->has_depth || !step->has_digital_wet) return;
    // Holds the step during the loop, which reads its planes while put() saves more pixels.
    const KeepUndoStep keep(step);
    for (const CutPixel& pixel : cut) {
        // The water is set, not added: neighbours with 10 and 20 and parts of 0.2 make it 6.
        float water = 0;
        for_inside(pixel,
                   [&](int y, int x, float part) { water += part * std::bit_cast<float>(wet_plane->GetPixel(y, x)); });
        put(this, *wet_plane, pixel, std::bit_cast<uint32_t>(water));
        for (const DyePlane& plane :
             {DyePlane{*depth_plane, *step->depth}, DyePlane{*digital_wet_plane, *step->digital_wet}}) {
            DyeSum due;
            // Begins with the pixel's own dye from before the step and adds the neighbours' gain
            // since then. With a part of 0.2, a neighbour that went from 100 to 150 brings 10;
            // when it later stands at 180, the result is 16 more than at the beginning, not 26. So
            // this may run after each turn within a step without piling up dye.
            due.Add(plane.Before(pixel.y, pixel.x), 1);
            for_inside(pixel, [&](int y, int x, float part) {
                due.Add(plane.now.GetPixel(y, x), part), due.Add(plane.Before(y, x), -part);
            });
            put(this, plane.now, pixel, due.Cell());
        }
    }
}

bool water_color_layer::SmoothSelectedEdge(const Rect& painted) {
    const std::vector<CutPixel> cut = FindCutPixels({painted.top, painted.left, painted.bottom, painted.right});
    ShareWithEdge(cut);
    // Tells whether there are such pixels, not whether they have changed.
    return !cut.empty();
}
