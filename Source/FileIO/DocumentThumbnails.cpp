#include "Source/FileIO/DocumentThumbnails.h"

#include "Platform/Basics/FixMath.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Picture.h"

#include <algorithm>

int16_t getTileFactor(Fixed scale) {
    constexpr int16_t kFactors[] = {1, 2, 3, 4, 5, 6, 8, 10, 12, 15, 20, 24, 30, 40, 60, 80, 120, 240};
    const auto fits = [scale](int16_t factor) { return FixRatio(1, factor) <= scale; };
    const auto found = std::ranges::find_if(kFactors, fits);
    return found == std::end(kFactors) ? kFactors[std::size(kFactors) - 1] : *found;
}

int16_t draw_thumbnail(canvas* document, Rect* area, PixMapHandle out, Fixed scale) {
    constexpr uint32_t kColors = 0xFFFFFF;
    const int factor = getTileFactor(scale);
    const int height = (document->height + factor - 1) / factor, width = (document->width + factor - 1) / factor;
    const bool centred = area->top == 0 && area->left == 0;
    const int top = area->top + (centred ? std::max(0, (RectHeightOf(*area) - height) / 2) : 0);
    const int left = area->left + (centred ? std::max(0, (RectWidthOf(*area) - width) / 2) : 0);

    const Rect& bounds = (**out).bounds;
    const auto row_at = [&](int y) {
        return reinterpret_cast<uint32_t*>(GetPixBaseAddr(out) + ptrdiff_t{y - bounds.top} * GetPixRowBytes(out)) -
               bounds.left;
    };
    Rect inside;
    if (!SectRect(area, &bounds, &inside)) return 0;
    std::vector<uint32_t> pixels(document->width);
    composite_start();
    for (int y = inside.top; y < inside.bottom; ++y) {
        uint32_t* const row = row_at(y);
        const int from = (y - top) * factor;
        const bool has_pixels = y >= top && from < document->height;
        if (has_pixels)
            pb_get_composited(document, static_cast<int16_t>(from), 0, document->width, pixels.data(), false);
        for (int x = inside.left; x < inside.right; ++x) {
            const int column = (x - left) * factor;
            if (has_pixels && x >= left && column < document->width) row[x] = pixels[column];
            row[x] &= kColors;
        }
    }
    return 0;
}

document_thumbnail createThumbnail(canvas* document) {
    constexpr int kLongerSide = 120;
    const Fixed scale = FixRatio(kLongerSide, std::max(document->height, document->width));
    const int factor = getTileFactor(scale);
    document_thumbnail thumbnail;
    thumbnail.height = static_cast<int16_t>((document->height + factor - 1) / factor);
    thumbnail.width = static_cast<int16_t>((document->width + factor - 1) / factor);
    thumbnail.pixels.assign(size_t(thumbnail.height) * thumbnail.width, 0xFFFFFF);
    const PixMapHandle map = make_empty_pixmap();
    dummy_up_pixmap(map, thumbnail.height, thumbnail.width, thumbnail.pixels.data());
    Rect area{0, 0, thumbnail.height, thumbnail.width};
    draw_thumbnail(document, &area, map, scale);
    DisposePixMap(map);
    return thumbnail;
}
