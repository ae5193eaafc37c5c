// The engines here reckon with places of the document: floats round differently at other distances from their origin,
// and a layer's planes begin elsewhere when it has grown or moved. Only the pen's points, which are exact, and the
// cells of planes are counted from the painted plane's corner.
#pragma once

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/Raster/RasterTypes.h"

// Where the plane that the stroke paints begins in the document.
class PlaneCorner {
public:
    PlaneCorner() : PlaneCorner(to_document({})) {}

    CPoint2D PlaceOf(const BrushSavePnt& p) const {
        return {static_cast<float>(p.x / 65536.0 + h), static_cast<float>(p.y / 65536.0 + v)};
    }
    // A copy of a pen's point that lies at another place.
    BrushSavePnt PointAt(CPoint2D place, BrushSavePnt point) const {
        point.x = Truncate((double{place.x} - h) * 65536);
        point.y = Truncate((double{place.y} - v) * 65536);
        return point;
    }
    CRect InPlane(CRect area) const {
        area.Translate({-h, -v});
        return area;
    }
    CRect Bounds() const { // of the plane; a layer's mask may be larger than the layer
        int16_t width = 0, height = 0;
        glbFunc.zelkGetPictureSize(*glbUmbrane.main_drawing_picture, width, height);
        return {v, h, v + height, h + width};
    }

    int h, v;

private:
    explicit PlaneCorner(Point corner) : h(corner.h), v(corner.v) {}
};

inline bool gives_off_paint(CPoint2D place) {
    return gives_off_paint(Truncate(std::floor(place.x)), Truncate(std::floor(place.y)));
}
