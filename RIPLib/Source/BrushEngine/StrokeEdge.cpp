/*
 * Swaps the pixels on a selection's edge between two values while a stroke paints: the part inside
 * the selection, for dabs to work on, and the mixture of both sides, for the picture to show.
 * touch_for_paint readies a tile and opens it through running.edge, where an EdgeTile finds the
 * cut pixels and estimates their inner parts from the pixels beside them. Closing reads back what
 * the dabs made of these parts and mixes the change into the first value by the selected share.
 * StrokeEdge::Begin decides through pBSR->whole_edge whether this happens at all, so it has to run
 * before the first tile is touched.
 */
#include "RIPLib/Source/BrushEngine/StrokeEdge.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/SelectionEdge.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace {

// The order counts: kinds from Depth on hold one amount instead of three colours, and kinds from
// Mask on are read and written as bytes.
enum class Cells : uint8_t { Colour, LayerColour, WetColour, Depth, Mask, MaskInPixels, Other };

constexpr uint32_t kColour = 0xFFFFFF;

// While the painted mask has a plane of its own, the planes of the picture count as Other, and an
// EdgeTile of that kind keeps no pixels and does not open.
Cells cells_of(const IPictureDatabase* plane) {
    const PictureView target = glbFunc.view_picture(*glbUmbrane.main_drawing_picture);
    const MaskView mask = painted_mask();
    if (mask.has_own_plane()) return plane == mask.plane ? Cells::Mask : Cells::Other;
    if (plane == target.depth) return Cells::Depth;
    if (plane == target.digital_wet) return Cells::WetColour;
    if (plane != target.color) return Cells::Other;
    if (mask.kind == MaskKind::Transparency) return Cells::MaskInPixels;
    return painting_a_layer() ? Cells::LayerColour : Cells::Colour;
}

void read_selected(int y, RowSpan span, uint8_t* out) {
    std::vector<uint32_t> pixels(static_cast<size_t>(span.count()));
    glbFunc.zelkGetPictureRow(*glbUmbrane.main_drawing_picture, kSelectionRows, static_cast<int16_t>(y),
                              static_cast<int16_t>(span.begin), static_cast<int16_t>(span.count()), pixels.data());
    // The selected amount is the top byte; for an inverted selection the exclusive or turns it
    // round, so that 64 becomes 64 ^ 255 = 191.
    const uint32_t flip = pBSR->mask_mode == MaskMode::InvertedSelection ? 255 : 0;
    std::ranges::transform(pixels, out, [flip](uint32_t pixel) { return static_cast<uint8_t>(pixel >> 24 ^ flip); });
}

// What a cell holds: how far it is covered, and its colours, each at most as much.
struct Amounts {
    float cover = 0, colours[3] = {};

    void Add(const Amounts& other, float share) {
        cover += share * other.cover;
        for (int i = 0; i < 3; ++i)
            colours[i] += share * other.colours[i];
    }
};

float most_in(Cells kind) { return kind == Cells::Depth ? 65535 : 255; }

// Colours are scaled by the cover, so that shares of them can be added and subtracted. The top
// byte of a layer's cell is its transparency: 0x80FF0000 has a cover of 255 - 128 = 127, and its
// third colour becomes 255 * 127 / 255 = 127.
Amounts amounts_of(uint32_t cell, Cells kind) {
    Amounts amounts{.cover = most_in(kind)};
    if (kind >= Cells::Depth) {
        amounts.colours[0] = static_cast<float>(kind == Cells::Depth ? cell & 0xFFFF : cell);
        return amounts;
    }
    // An empty wet cell counts as white at full cover. cell_of turns white back into 0 where the
    // cell was 0, or unpainted cells would gain a colour.
    if (kind == Cells::WetColour && cell == 0) cell = kColour;
    if (kind == Cells::LayerColour) amounts.cover = static_cast<float>(255 - (cell >> 24));
    for (int i = 0; i < 3; ++i)
        amounts.colours[i] = static_cast<float>(cell >> (8 * i) & 255) * amounts.cover / 255;
    return amounts;
}

// `like` has the bits that are no amounts.
uint32_t cell_of(const Amounts& amounts, Cells kind, uint32_t like) {
    const auto whole = [most = most_in(kind)](float amount) {
        return static_cast<uint32_t>(std::clamp(amount, 0.0f, most) + 0.5f);
    };
    // The upper 16 bits of a depth cell are not part of the amount and pass through unchanged.
    if (kind == Cells::Depth) return (like & 0xFFFF0000) | whole(amounts.colours[0]);
    if (kind > Cells::Depth) return whole(amounts.colours[0]);
    const uint32_t cover = whole(amounts.cover);
    // With no cover left there is nothing to divide the colours by; the cell becomes fully
    // transparent and keeps its earlier colour bits.
    if (cover == 0) return 0xFF000000 | (like & kColour);
    uint32_t colour = 0;
    for (int i = 0; i < 3; ++i)
        colour |= whole(amounts.colours[i] * 255 / amounts.cover) << (8 * i);
    if (kind == Cells::LayerColour) return (255 - cover) << 24 | colour;
    if (kind == Cells::WetColour && like == 0 && colour == kColour) return 0;
    return (like & 0xFF000000) | colour;
}

// A pixel on the edge is a mixture of what lies on both sides. Each part is taken to be like the pixels beside it
// there, as far as the mixture allows: the more so outside, where the strokes before have changed nothing. Otherwise
// small errors would add up to specks.
Amounts part_inside(const Amounts& pixel, const Amounts& inside, const Amounts& outside, float share, float most) {
    // The mixture should equal share * inside + rest * outside. What it differs by is split so
    // that both sides move least, a move outside counting 32 times. With a share of 0.5, 100
    // inside, 200 outside and 160 mixed, the difference is 10, the correction 1.94, and the part
    // inside becomes about 119.4. The share must lie between 0 and 1 and reach neither, since both
    // it and the rest are divided by.
    constexpr float kSurerOutside = 32;
    const float rest = 1 - share, correction = share / (share * share + rest * rest / kSurerOutside);
    const auto possible = [=](float mixed, float in, float out, float most_inside, float most_outside) {
        const float wanted = in + (mixed - share * in - rest * out) * correction;
        // The outside can hold no more than most_outside and no less than nothing, which gives the
        // part inside its least value and, as mixed / share, its greatest.
        const float least = (mixed - rest * most_outside) / share;
        return std::min({std::max({wanted, least, 0.0f}), mixed / share, most_inside});
    };
    Amounts part{.cover = possible(pixel.cover, inside.cover, outside.cover, most, most)};
    // The cover comes first, as a colour amount may not exceed the cover on its own side.
    const float cover_outside = (pixel.cover - share * part.cover) / rest;
    for (int i = 0; i < 3; ++i)
        part.colours[i] = possible(pixel.colours[i], inside.colours[i], outside.colours[i], part.cover, cover_outside);
    return part;
}

} // namespace

class EdgeTile {
public:
    // Has to be built before the stroke paints here or right beside it, since the values read now
    // are the ones that later mixing starts from.
    EdgeTile(IPictureDatabase* plane, int column, int row)
        : plane_(plane), column_(column), row_(row), kind_(cells_of(plane)) {
        if (kind_ == Cells::Other) return;
        // A mask plane packs four one-byte pixels into a cell, so its tile is four times as many
        // pixels wide.
        const int width = kind_ == Cells::Mask ? 4 * kTileSide : kTileSide, top = row * kTileSide,
                  left = column * width;
        const std::vector<CutPixel> cut =
            find_cut_pixels(top, top + kTileSide, {left, left + width}, read_selected, FadingEdge::Counts);
        ITile* tile = cut.empty() ? nullptr : plane->load_tile(column, row, false, false);
        if (!tile) return;
        tile->Lock();
        pixels_.reserve(cut.size());
        for (const CutPixel& pixel : cut) {
            const int place = (pixel.y - top) * width + pixel.x - left;
            const uint32_t before = in_bytes() ? Byte(tile, place) : tile->GetData()[place];
            // Without a neighbour inside there is nothing to estimate from, so the whole value
            // stands for the part.
            const uint32_t part = pixel.inside ? PartOf(before, pixel) : before;
            pixels_.push_back({place, pixel.selected, before, part, part, before});
        }
        tile->Unlock();
    }

    bool open = false, has_neighbours = false;

    void Open() {
        open = !pixels_.empty();
        Exchange([](Pixel& pixel, uint32_t) { return pixel.part; });
    }
    void Close() {
        open = false;
        // The mixture is worked out anew just where the dabs changed the part. Elsewhere the
        // earlier one goes back, so opening and closing over and over loses nothing to rounding.
        Exchange([this](Pixel& pixel, uint32_t now) {
            if (std::exchange(pixel.part, now) != now) pixel.shown = Mixed(pixel);
            return pixel.shown;
        });
    }

private:
    // before is the first mixture and part_before its estimated inner part; neither changes after
    // construction. part is what the dabs work on, shown what the picture holds while the tile is
    // closed.
    struct Pixel {
        int place; // in the tile
        uint8_t selected;
        uint32_t before, part_before, part, shown;
    };

    bool in_bytes() const { return kind_ >= Cells::Mask; }
    uint8_t& Byte(ITile* tile, int place) const {
        return reinterpret_cast<uint8_t*>(tile->GetData())[kind_ == Cells::Mask ? place : 4 * place + 3];
    }
    uint32_t Read(int y, int x) const {
        if (kind_ == Cells::Mask) return plane_->GetMaskPixel(y, x) >> 24;
        const uint32_t cell = plane_->GetPixel(y, x);
        return kind_ == Cells::MaskInPixels ? cell >> 24 : cell;
    }
    // The mean of some of the pixels beside it.
    Amounts Beside(const CutPixel& cut, int which) const {
        constexpr int kWithASideInCommon = 0b01011010;
        // Neighbours that share a side count alone when there are some; corners step in otherwise.
        // A which of 0b00000011 leaves 0b00000010, one pixel with a weight of 1. A which of 0
        // would divide by zero, so callers test it first.
        const int nearest = which & kWithASideInCommon ? which & kWithASideInCommon : which;
        Amounts beside;
        const float each = 1 / static_cast<float>(std::popcount(static_cast<unsigned>(nearest)));
        for (size_t k = 0; k < std::size(CutPixel::kBeside); ++k) {
            const auto [dy, dx] = CutPixel::kBeside[k];
            if (nearest >> k & 1) beside.Add(amounts_of(Read(cut.y + dy, cut.x + dx), kind_), each);
        }
        return beside;
    }
    // Without a neighbour outside, the pixel's own value stands in for that side.
    uint32_t PartOf(uint32_t before, const CutPixel& cut) const {
        const Amounts pixel = amounts_of(before, kind_), inside = Beside(cut, cut.inside),
                      outside = cut.outside ? Beside(cut, cut.outside) : pixel;
        const float share = static_cast<float>(cut.selected) / 255;
        return cell_of(part_inside(pixel, inside, outside, share, most_in(kind_)), kind_, before);
    }
    // Adds the share of what the stroke changed to the first value: at 100 before, selected 51 and
    // a part gone from 150 to 250, the share is 0.2 and the result 120. An untouched part gives
    // back the first value exactly.
    uint32_t Mixed(const Pixel& pixel) const {
        if (pixel.part == pixel.part_before) return pixel.before;
        const float share = static_cast<float>(pixel.selected) / 255;
        Amounts mixed = amounts_of(pixel.before, kind_);
        mixed.Add(amounts_of(pixel.part, kind_), share);
        mixed.Add(amounts_of(pixel.part_before, kind_), -share);
        return cell_of(mixed, kind_, pixel.part ? pixel.part : pixel.before);
    }

    // Asks change(pixel, its cell) for each cell's new value.
    template <typename Change>
    void Exchange(Change change) {
        ITile* tile = pixels_.empty() ? nullptr : plane_->load_tile(column_, row_, true, false);
        if (!tile) return;
        if (in_bytes())
            for (Pixel& pixel : pixels_)
                Byte(tile, pixel.place) = static_cast<uint8_t>(change(pixel, Byte(tile, pixel.place)));
        else
            for (uint32_t* cells = tile->GetData(); Pixel & pixel : pixels_)
                cells[pixel.place] = change(pixel, cells[pixel.place]);
    }

    IPictureDatabase* plane_;
    int column_, row_;
    Cells kind_;
    std::vector<Pixel> pixels_;
};

// Reads the mask mode, so set_stroke_state has to run first.
void StrokeEdge::Begin() {
    const PictureView target = glbFunc.view_picture(*glbUmbrane.main_drawing_picture);
    const MaskView mask = painted_mask();
    const bool paints_selection = (mask.kind == MaskKind::Transparency && !painting_a_layer()) ||
                                  glbUmbrane.bdef->clone_flags & CloneFlag::CopySourceSelection;
    // Watercolour and ink flow, and see to the edge themselves.
    const bool flows = target.kind == CruiserKind::WaterColor || target.kind == CruiserKind::LiquidInk;
    // Items go into a channel whatever is selected.
    const bool hose_in_channel = glbUmbrane.bdef->stroke_type == StrokeType::ImageHose && mask.has_own_plane();
    pBSR->whole_edge = pBSR->mask_mode != MaskMode::Unmasked && !paints_selection && !hose_in_channel &&
                       (!flows || mask.has_own_plane());
}

// Tiles stay in the map until the stroke's places are forgotten, so the plain pointers in open_
// remain valid and a tile's first values are read once in a stroke.
EdgeTile& StrokeEdge::At(IPictureDatabase* plane, int column, int row) {
    std::shared_ptr<EdgeTile>& tile = tiles_[{plane, column, row}];
    if (!tile) tile = std::make_shared<EdgeTile>(plane, column, row);
    return *tile;
}

void StrokeEdge::Open(IPictureDatabase* plane, int column, int row) {
    if (!pBSR->whole_edge) return;
    EdgeTile& tile = At(plane, column, row);
    if (tile.open) return;
    // Pixels of the tiles around it must be known before those beside them here are painted.
    for (int i = 0; i < 9 && !tile.has_neighbours; ++i)
        At(plane, column + i % 3 - 1, row + i / 3 - 1);
    tile.has_neighbours = true;
    tile.Open();
    // A tile without cut pixels does not open, and Close need not visit it.
    if (tile.open) open_.push_back(&tile);
}

void StrokeEdge::Close() {
    // The tiles stay known: opening them again puts back the parts as the dabs left them.
    for (EdgeTile* tile : open_)
        tile->Close();
    open_.clear();
}

void StrokeEdge::Reopen(const std::vector<EdgeTile*>& tiles) {
    // Close has emptied open_ by now, which is why WhileClosed passes a copy made before.
    for (EdgeTile* tile : tiles)
        tile->Open();
    open_ = tiles;
}

bool touch_for_paint(IPictureDatabase* plane, int column, int row, IPictureDatabase* copy, bool save) {
    // The tile is opened after touch_tile, so that a copy saved there gets the mixture and not the
    // bare parts. With a result other than 0 the tile stays closed and must not be painted.
    if (glbFunc.touch_tile(plane, static_cast<int16_t>(column), static_cast<int16_t>(row), save, copy)) return false;
    running.edge.Open(plane, column, row);
    return true;
}

void touch_for_paint(const Rect& area, picture* target, PictureLayerType plane) {
    glbFunc.zelkTouchRect(area, target, plane);
    // Bottom and right lie just outside the area: a bottom equal to kTileSide still ends in row 0.
    for (int row = area.top / kTileSide; row <= (area.bottom - 1) / kTileSide; ++row)
        for (int column = area.left / kTileSide; column <= (area.right - 1) / kTileSide; ++column)
            running.edge.Open(glbFunc.view_picture(target).plane(plane), column, row);
}
