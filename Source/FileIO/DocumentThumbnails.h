// Small pictures of whole documents, made of every so many pixels of every so many rows.
#pragma once

#include "Platform/Basics/Files.h"
#include "Platform/Drawing/Images.h"

#include <vector>

struct canvas;

// Draws the document, reduced, into an area of 32-bit pixels; in the middle when the area begins at the corner.
int16_t draw_thumbnail(canvas* document, Rect* area, PixMapHandle out, Fixed scale);

// For the document's file: rows of pixels, at most 120 on the longer side.
struct document_thumbnail {
    int16_t height = 0;
    int16_t width = 0;
    std::vector<uint32_t> pixels;
};
document_thumbnail createThumbnail(canvas* document);

// Of a file without its being opened: what was stored with it, or the picture that it holds, where the desktop's own
// readers don't know its kind. Null when there is none.
PicHandle preview_of_file(const FSSpec& file);
// Whether it is a type of which choosers of files can't make one by themselves.
constexpr bool needs_own_preview(OSType type) {
    return type == 'RIFF' || type == 'TIFF' || type == '8BPS' || type == 'KVFS';
}

// The thumbnail as the icon and the preview of the document's file, in its open resource fork.
void save_thumbnail_resources(canvas* document, int16_t fork);

// The distance of the pixels that are taken, for a scale: a divisor of a tile's side.
int16_t getTileFactor(Fixed scale);
