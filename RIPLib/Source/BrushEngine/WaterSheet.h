// The wet part of a watercolour layer, taken out of its planes to flow there for as many steps as are wanted. Rows far
// enough apart flow at the same time; the result is the same for every number of processors.
#pragma once

#include "Platform/Basics/Crew.h"
#include "RIPLib/Source/BrushEngine/DyeFlow.h"
#include "RIPLib/Source/BrushEngine/WetRows.h"

#include <memory>

class WaterSheet {
public:
    // With room for so many steps of flowing. Given the document, water stops where its selection ends.
    WaterSheet(const PictureView& layer, const WetRows& wet, int steps, const PictureView* document = nullptr);

    // Water lifts dye from the paper, evaporates, and lets dye settle.
    void Dry(const WaterSettings&, const WaterPart& = {});
    // Each wet pixel gives water and dye to one neighbour.
    void Flow(const WaterSettings&, const WaterPart& = {});
    // Puts what has changed back into the planes.
    void Store();

    const WetRows& wet() const { return wet_; }
    const WetRows& changed() const { return changed_; }

private:
    using Wash [[gnu::vector_size(16)]] = float; // cyan, magenta and yellow, as in a dyePixel, and water
    struct Row {
        int begin = 0, end = 0; // its columns, from kReach before the layer on
        size_t first = 0;       // where column 0 is, or would be
    };
    struct Pass;

    static constexpr int kReach = 2; // of a step

    Row& row(int y) { return rows_[static_cast<size_t>(y + kReach)]; }
    size_t At(int y, int x) { return row(y).first + static_cast<size_t>(x); }
    void Load(int y, const PictureView* document);
    void DryRow(int y, const WaterSettings&, const WaterPart&);
    void RunPass(const Pass&);
    // Many rows at a time; with two turns, no bands beside each other. They lie alike on the page wherever the layer
    // begins, and by chance elsewhere at each step, so that their borders don't show.
    void ForBands(int top, int bottom, int turns, uint32_t chance, const std::function<void(int)>& use_row);
    void Prepare(int y, WetRows::Span, float capillary);
    void FlowRow(int y, const Pass&);

    PictureView layer_;
    WetRows wet_, changed_;
    std::vector<Row> rows_;
    std::unique_ptr<Wash[]> floating_, before_, settled_; // what floats before the pass; what has settled has no water
    std::unique_ptr<float[]> draw_;                       // how much a pixel draws the water of its neighbours
    std::unique_ptr<uint8_t[]> soak_, rise_, selected_;   // the paper in which dye settles, and along which water flows
    bool selective_;
    Crew crew_;
};
