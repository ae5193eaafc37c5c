/*
 * Keeps one picture of the document's size for an export dialog and shows parts of it. Renew hands
 * derived classes an empty picture to fill; DrawPreview then copies the wanted rows into a packed
 * buffer, and draw_pixels stretches that over the destination with CopyBits.
 */
#include "Source/FileIO/ExportPreview.h"

#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/PictureCreation.h"

ExportPreview::ExportPreview(canvas& doc, DialogRef dialog, int16_t item) : doc(doc) {
    SetParentCtrl(dialog, item);
    SetImageInfo(doc.width, doc.height);
}

ExportPreview::~ExportPreview() { dispose_picture(shown); }

canvas* ExportPreview::Renew() {
    // The old picture goes first, so this object never holds two. If making the new one fails,
    // `shown` is null and DrawPreview draws nothing.
    dispose_picture(std::exchange(shown, nullptr));
    return shown = make_picture(doc.height, doc.width, nullptr, 0, false);
}

void ExportPreview::DrawPreview(const BitMap* port, const Rect& source, const Rect& destination) {
    if (!shown) return;
    const auto width = static_cast<int16_t>(RectWidthOf(source)), height = static_cast<int16_t>(RectHeightOf(source));
    std::vector<uint32_t> pixels(static_cast<size_t>(width) * static_cast<size_t>(height));
    for (int16_t y = 0; y < height; ++y)
        shown->color_plane->pb_get(source.top + y, source.left, width, &pixels[static_cast<size_t>(y) * width]);
    draw_pixels(pixels.data(), height, width, destination, port);
}

void draw_pixels(uint32_t* pixels, int16_t height, int16_t width, const Rect& area, const BitMap* port) {
    GrafPtr current = nullptr;
    GetPort(&current);
    const PixMapHandle map = make_empty_pixmap();
    dummy_up_pixmap(map, height, width, pixels);
    const Rect whole{0, 0, height, width};
    CopyBits(reinterpret_cast<const BitMap*>(*map), port ? port : GetPortBitMapForCopyBits(current), &whole, &area,
             srcCopy, nullptr);
    DisposePixMap(map);
}
