/*
 * Fills rows of pixels from the clone source, with glbUmbrane holding that source and its
 * reference points. Reads try ReadTransformed first, and nothing else runs once it has taken the
 * row. Otherwise read_repeating_row clips or repeats the source and calls AsShown for the
 * stretches inside it. clone_get and clone_get_lum map the start of the row from document to
 * source and differ just in the background; clone_get_composited takes source positions as they
 * are.
 */
#include "RIPLib/Source/Raster/CloneSampling.h"

#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CloneMapping.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/PicDB/TileManager.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "RIPLib/Source/Raster/PixelWords.h"

#include <algorithm>

namespace {
constexpr uint8_t kPerspectiveClone = 8;

uint32_t BackgroundOf(canvas* document) {
    return document ? glbFunc.view_document(document).paper_color : kClearWhitePixel;
}

// With two or more reference points the source is seen turned, sheared or in perspective.
bool ReadTransformed(int16_t row, int16_t col, int16_t count, uint32_t* buf) {
    const int16_t points = *glbUmbrane.clone_max;
    if (points < 2) return false;
    // The background goes in first, so that a row with more than four points, which no branch
    // below draws, still holds a defined colour.
    std::fill_n(buf, std::max<int>(count, 0), BackgroundOf(*glbUmbrane.main_buffer));
    if (points <= 3)
        get_affine_clone_span(col, row, count, buf);
    else if (points == 4)
        (glbUmbrane.bdef->clone_type == kPerspectiveClone ? get_perspective_clone_span
                                                          : get_bilinear_clone_span)(col, row, count, buf);
    return true;
}

// A document with its layers and wet paint.
struct AsShown {
    picture* source;
    const PictureView& view;

    void operator()(int row, int column, int count, uint32_t* out) const {
        if (canvas* document = glbFunc.as_document(source))
            glbFunc.pb_get_composited(document, static_cast<int16_t>(row), static_cast<int16_t>(column),
                                      static_cast<int16_t>(count), out, false);
        else
            view.color->pb_get(row, column, count, out);
    }
};

void ReadMapped(int16_t row, int16_t col, int16_t count, uint32_t* buf, std::optional<uint32_t> background) {
    picture* source = *glbUmbrane.clone_source;
    if (!source || ReadTransformed(row, col, count, buf)) return;
    // Just the first pixel is mapped; the others follow it side by side, since turned or sheared
    // sources have already gone through ReadTransformed.
    int16_t source_col, source_row;
    map_clone_short_short(col, row, &source_col, &source_row);
    const PictureView view = glbFunc.view_picture(source);
    if (!view.color) return;
    // With no background given, the source's paper colour is used, or clear white if the source is
    // no document.
    read_repeating_row(view, source_row, source_col, count, buf, AsShown{source, view},
                       background ? *background : BackgroundOf(glbFunc.as_document(source)));
}
} // namespace

void clone_get(int16_t row, int16_t col, int16_t count, uint32_t* buf) { ReadMapped(row, col, count, buf, {}); }

void clone_get_lum(int16_t row, int16_t col, int16_t count, uint32_t* buf) { ReadMapped(row, col, count, buf, 0); }

void clone_get_composited(int16_t row, int16_t col, int16_t count, uint32_t* buf) {
    picture* source = *glbUmbrane.clone_source;
    if (!source || ReadTransformed(row, col, count, buf)) return;
    const PictureView view = glbFunc.view_picture(source);
    if (view.color) read_repeating_row(view, row, col, count, buf, AsShown{source, view}, {});
}
