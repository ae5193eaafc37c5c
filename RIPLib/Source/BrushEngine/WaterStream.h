// Water on its way across a sheet: every wet pixel gives some of it, with the dyes in it, to the neighbour that draws
// most, and mixes its dyes with another. All act on what was there before the pass. So bands of rows flow side by side,
// and the result is the same however many there are.
#pragma once

#include "RIPLib/Source/BrushEngine/DyeFlow.h"
#include "RIPLib/Source/Raster/EightFloats.h"

// What all pixels of a pass have in common.
struct WaterPass {
    struct Offset {
        int dy, dx;
    };
    static constexpr int kMostNeighbours = 16, kFarthest = 2;

    WaterPass(const WaterSettings&, uint8_t number);

    uint8_t number; // of the water that flows
    bool stays_on_page;
    int neighbours, reach;
    float capillary, gust, flowing, mixing, soaking, film;
    uint32_t seed;
    Offset offsets[kMostNeighbours], mixes_with;
    float wind[kMostNeighbours];
};

// A row of a sheet, by column.
struct WashRow {
    static constexpr int kDyes = 3, kWater = 3, kChannels = 4; // cyan, magenta and yellow, then water

    float* wash[kChannels];
    const float* settled[kDyes];    // the dyes in the paper
    const uint8_t *rise, *selected; // the paper along which water flows; null where all is selected
    const uint8_t* numbers;         // of several waters, which each pixel has
};

class WaterStream {
public:
    // How many rows beyond its own a band looks at, and how many columns beyond the water, with those that only fill up
    // the last eight.
    static constexpr int kRowsAround = 4 * WaterPass::kFarthest, kColumnsAround = 3 * EightFloats::kAtOnce;

    WaterStream() = default;
    // Given the document, some water stays on its page, or beside it.
    WaterStream(const PictureView& layer, const PictureView* document, float* memory);
    static size_t Size(const PictureView& layer); // of that memory
    // Lets the water of a band of rows flow, and what runs into it. Rows beyond it are only read.
    void Run(const WaterPass&, const WetRows& wet, int top, int bottom, const std::function<WashRow(int)>& row);
    // Where it runs into other water, it takes pixels over, by chance, the more often the more there is of it.
    std::vector<size_t> taken_over;

private:
    // What is known of the rows round the one that is due.
    enum Line { Draw, Water, Stain, Ways, Amount, Room, Given, Mixed = Given + 4, kLines = Mixed + 3 };
    struct Band;

    float* At(int line, int y) const {
        const auto place = static_cast<unsigned>(y + 45); // the rows take turns, 5 or 9 of them
        const auto turn = static_cast<int>(lines_ == 5 ? place % 5 : place % 9);
        return cells_ + (line * lines_ + turn) * pitch_ + EightFloats::kAtOnce;
    }
    RowSpan Around(const Band&, int y) const;
    void Look(const Band&, int y);
    void Choose(const Band&, int y);
    void MakeRoom(const Band&, int y);
    void Give(const Band&, int y);
    void Mix(const Band&, int y, RowSpan);
    void Arrive(const Band&, int y);
    void TakeOver(const Band&, int y, RowSpan, const float* water);
    // Calls for each pixel of a row whose neighbour there lies across the edge of the page.
    void ForPageEdge(int y, RowSpan, const auto& neighbour, const auto& use) const;

    int width_ = 0, height_ = 0, offset_h_ = 0, offset_v_ = 0, pitch_ = 0;
    CRect page_{};  // in the layer's pixels; empty without a document
    int lines_ = 0; // of each kind
    float* cells_ = nullptr;
};
