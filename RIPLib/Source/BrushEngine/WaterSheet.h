// The wet part of a watercolour layer, taken out of its planes to flow there for as many steps as are wanted.
#pragma once

#include "Platform/Basics/Crew.h"
#include "RIPLib/Source/BrushEngine/DyeFlow.h"
#include "RIPLib/Source/BrushEngine/SelectionEdge.h"
#include "RIPLib/Source/BrushEngine/WaterStream.h"

#include <memory>
#include <span>

// What lay in the paper where a selection fades, before a wash came: of the wash only the selected share stands there.
// Null when the water didn't come so.
struct DyeBelow {
    struct Pixel {
        int16_t y, x;
        uint32_t dye;
    };
    std::shared_ptr<const std::vector<Pixel>> pixels; // row by row; copies share them, as there may be many
    int origin_v = 0, origin_h = 0;                   // of their places

    DyeBelow MovedBy(int down, int right) const { return {pixels, origin_v + down, origin_h + right}; }
};

class WaterSheet {
public:
    // With room for so many steps of flowing. Given the document, water stops where its selection ends; or where one
    // does that is given for all of the layer's pixels; it leaves out those that the edge cuts. Where brushes lifted
    // paint, it flows as if none were missing, and the lights stay.
    WaterSheet(const PictureView& layer, const WetRows& wet, int steps, const PictureView* document = nullptr,
               std::span<const uint8_t> selected = {}, std::span<const uint8_t> paint_left = {},
               std::span<const CutPixel> cut = {}, const DyeBelow& below = {});
    ~WaterSheet();
    WaterSheet(const WaterSheet&) = delete;
    WaterSheet& operator=(const WaterSheet&) = delete;
    static void ForgetMemory(); // which a sheet leaves to the next one: it often comes in a moment

    // Water lifts dye from the paper, evaporates, and lets dye settle; then each wet pixel gives water and dye to one
    // neighbour, if it flows. Of several waters, numbers say which each pixel of the layer has.
    void Step(std::span<const WaterSettings> waters, std::span<uint8_t> numbers, bool flows);
    // Puts what has changed back into the planes.
    void Store();

    const WetRows& wet() const { return wet_; }
    const WetRows& changed() const { return changed_; }

private:
    struct Memory {
        Memory() = default;
        explicit Memory(size_t n) : cells(std::make_unique_for_overwrite<float[]>(n)), size(n) {}

        std::unique_ptr<float[]> cells;
        size_t size = 0;
    };
    static Memory spare_memory; // of the last sheet

    struct Row {
        int begin = 0, end = 0; // its columns, in whole eights
        size_t first = 0;       // where column 0 is, or would be
    };

    void ShareMemory(size_t cells, const PictureView* document);
    void Load(int y);
    void LoadSelection(int y, const PictureView& document, std::span<const uint8_t> selected);
    void ShadeLights(int y, RowSpan, bool as_lifted);
    void ShadeFading(int y, RowSpan, bool as_selected);
    void Dry(const WaterSettings&, uint8_t number, const WetRows& due);
    void DryRow(int y, const WaterSettings&, uint8_t number, RowSpan);
    void Flow(const WaterSettings&, uint8_t number, const WetRows& due);
    WetRows RunPass(const WaterPass&, const WetRows& due); // returns where it has run
    std::vector<WetRows> Share(std::span<const uint8_t> numbers, size_t waters);
    // Several at a time; with a reach, they keep what lies round their borders, which both sides read.
    void ForBands(const WetRows& due, int reach, const std::function<void(size_t band, int top, int bottom)>&);
    void KeepBorders(int rows);
    WashRow At(int y);
    WashRow KeptAt(int y);

    PictureView layer_;
    std::span<const uint8_t> paint_left_;
    DyeBelow below_;
    WetRows wet_, changed_;
    std::vector<Row> rows_;
    Memory memory_;                                                  // of all that follows
    float *floating_[WashRow::kChannels], *settled_[WashRow::kDyes]; // the dyes, and water
    uint8_t *soak_, *rise_, *selected_; // the paper in which dye settles, and along which water flows
    uint8_t* numbers_;                  // of several waters, which each pixel has at this step
    bool selective_, several_ = false;
    Crew crew_;
    std::vector<int> borders_; // of bands with about as much to do
    std::vector<WaterStream> streams_;
    std::vector<std::vector<float>> kept_; // rows near a border, as they were before the pass
};
