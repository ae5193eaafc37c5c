/*
 * Turns papers into the big-endian records that libraries hold and back again, and paints them as
 * tiles. unpack_paper accepts only sizes of at least 1, and paper_picture needs that, as it
 * divides by them.
 */
#include "Source/ContentLibraries/PaperRecord.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Drawing/Regions.h"
#include "Source/Palettes/SmallPictures.h"

std::vector<uint8_t> pack_paper(const PaperCells& paper) {
    constexpr int32_t kKind = 2, kResolution = 72 * kFixedOne, kHeaderSize = 22;
    BigWriter out;
    // Five shorts and three ints make up the 22 bytes, with the columns at 2, the rows at 4 and
    // the start of the cells at 18.
    out.Short(kKind).Short(paper.columns).Short(paper.rows).Short(0).Short(1);
    return out.Int(kResolution).Int(0).Int(kHeaderSize).Bytes(paper.cells).Release();
}

std::optional<PaperCells> unpack_paper(std::span<const uint8_t> record) {
    constexpr size_t kSizeAt = 2, kStartAt = 18;
    BigReader in(record);
    in.Seek(kSizeAt);
    const int columns = in.Short(), rows = in.Short();
    in.Seek(kStartAt);
    // The cells are found by the stored start, so a longer header does no harm.
    in.Seek(in.UInt());
    // This comes before the conversion to size_t, which would make a negative size huge.
    if (columns < 1 || rows < 1) return {};
    const std::span<const uint8_t> cells = in.Bytes(static_cast<size_t>(columns) * static_cast<size_t>(rows));
    if (!in.Good()) return {};
    return PaperCells{columns, rows, {cells.begin(), cells.end()}};
}

OwnedHandle paper_picture(const PaperCells& paper, int16_t height, int16_t width) {
    OwnedHandle pic(make_new_pic(height, width));
    if (!pic) return nullptr;
    uint32_t* pixel = PicView(pic.get()).all().data();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            *pixel++ = paper.cells[static_cast<size_t>(y % paper.rows * paper.columns + x % paper.columns)] * 0x010101u;
    return pic;
}

void image_grain(const PaperCells& paper, const Rect& area) {
    if (const OwnedHandle pic =
            paper_picture(paper, static_cast<int16_t>(RectHeightOf(area)), static_cast<int16_t>(RectWidthOf(area))))
        draw_pic(pic.get(), area);
}
