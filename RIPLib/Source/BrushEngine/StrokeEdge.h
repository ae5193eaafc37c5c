// The edge of a selection under a stroke. A pixel that is selected in part gets that share of what the whole stroke
// does inside. If each dab left its share there, it would soon be full, and a slanting edge would show steps.
//
// So dabs paint the part inside as if it were a whole pixel. Between the steps of a stroke, and whenever it is shown,
// the picture has the mixture of both parts in its place.
#pragma once

#include "RIPLib/Source/Raster/PictureView.h"

#include <map>
#include <memory>
#include <tuple>
#include <vector>

class EdgeTile;

class StrokeEdge {
public:
    void Begin(); // with the stroke, once its state is set
    // A dab is about to change this tile of the painted picture or mask.
    void Open(IPictureDatabase* plane, int column, int row);
    void Close();
    template <typename Show>
    void WhileClosed(Show show) {
        const std::vector<EdgeTile*> open = open_;
        Close();
        show();
        Reopen(open);
    }

private:
    EdgeTile& At(IPictureDatabase* plane, int column, int row);
    void Reopen(const std::vector<EdgeTile*>&);

    std::map<std::tuple<IPictureDatabase*, int, int>, std::shared_ptr<EdgeTile>> tiles_;
    std::vector<EdgeTile*> open_;
};

// Makes a tile ready for paint, saving it into the copy first when asked. False: it must stay as it is.
bool touch_for_paint(IPictureDatabase*, int column, int row, IPictureDatabase* copy, bool save);
void touch_for_paint(const Rect&, picture*, PictureLayerType);
