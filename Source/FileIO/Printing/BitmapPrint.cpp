/*
 * Prints a picture by resampling it to the printer's dots and copying it to the page in bands.
 * quickprint works out the visible part of each direction, then Bands gives resizepic one callback
 * that fetches composited lines and one that collects resampled ones. A full band, or the short
 * last one, is colour matched and drawn at once, so one band is all that is buffered here. Both
 * callbacks count their own calls, so lines must be requested and delivered in order, once each.
 */
#include "Source/FileIO/Printing/BitmapPrint.h"

#include "Source/CanvasOps/Engines/Resample.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Picture.h"
#include "Source/FileIO/Printing/Separation.h"

namespace {

// One direction of the picture: what of it is read, and where that comes to lie.
struct Axis {
    int first = 0, source = 0; // pixels
    int target = 0;            // resampled pixels, each a block of dots
    int start = 0;             // in dots
};

// What reaches beyond the page is cut off.
Axis make_axis(int pixels, int dots, int offset, int room, float scale, int block) {
    Axis axis{0, pixels, dots / block, std::max(offset, 0)};
    if (offset < 0) {
        // The whole overhang comes off the source, while `first` skips just the part before the
        // page. With 1000 pixels, 2000 dots, room for 1000, an offset of -500 and scale and block
        // 2, 500 pixels are read from pixel 250 on.
        axis.source -= static_cast<int>(static_cast<float>(axis.target * block - room) / scale + 0.5f);
        axis.first = static_cast<int>(static_cast<float>(-offset) / scale + 0.5f);
        axis.target = room / block;
    }
    axis.start = (axis.start + block - 1) / block * block;
    return axis;
}

void ApplyProfile(std::span<uint32_t> pixels) {
    std::vector<uint8_t> matched(3 * pixels.size());
    // If the conversion fails, the pixels keep their unmatched colours.
    if (!colorconvertRGB(pixels.data(), matched.data(), static_cast<int32_t>(pixels.size()))) return;
    for (size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = static_cast<uint32_t>(matched[3 * i] << 16 | matched[3 * i + 1] << 8 | matched[3 * i + 2]);
}

// Lines are rows, or on a wide page columns.
class Bands {
public:
    // Both targets must be at least 1, for the division and the clamp. Lines of 3000 pixels give
    // bands of 5.
    Bands(canvas& doc, const Axis& lines, const Axis& along, int block, bool columns, CGrafPtr page)
        : doc(doc), lines(lines), along(along), block(block), columns(columns), page(page),
          in_band(std::clamp(kBandPixels / along.target, 1, lines.target)),
          band(static_cast<size_t>(in_band) * static_cast<size_t>(along.target)) {}

    int16_t Run() {
        return resizepic(true, lines.source, along.source, lines.target, along.target, mygetvirtscan, this,
                         makequickscan, this, true, kPixelData, 0, 0);
    }

private:
    static constexpr int kBandPixels = 65536 / 4;

    static int16_t mygetvirtscan(void* data, uint32_t* line) {
        Bands& self = *static_cast<Bands*>(data);
        const auto at = static_cast<int16_t>(self.lines.first + self.read++);
        const auto first = static_cast<int16_t>(self.along.first), count = static_cast<int16_t>(self.along.source);
        if (self.columns)
            pb_get_column_composited(&self.doc, first, at, count, line, false);
        else
            pb_get_composited(&self.doc, at, first, count, line, false);
        return 0;
    }

    static int16_t makequickscan(void* data, uint32_t* line) { return static_cast<Bands*>(data)->Take(line); }

    bool Take(const uint32_t* line) {
        const int held = written++ % in_band;
        // Columns are stored transposed, so the band is an upright image either way.
        for (int i = 0; i < along.target; ++i)
            band[static_cast<size_t>(columns ? i * in_band + held : held * along.target + i)] = line[i];
        if (held + 1 == in_band || written == lines.target) Draw(held + 1);
        return aborted = wk_fraction(static_cast<double>(written) / lines.target, true) || test_abort();
    }

    void Draw(int count) {
        ApplyProfile(band);
        const auto rect = [this](int line, int end, int first, int last) {
            Rect r;
            columns ? SetRect(&r, line, first, end, last) : SetRect(&r, first, line, last, end);
            return r;
        };
        PixMap map;
        map.baseAddr = reinterpret_cast<Ptr>(band.data());
        map.bounds = rect(0, in_band, 0, along.target);
        map.rowBytes = 4 * map.bounds.right;
        map.pixelSize = 32;
        // `written` already includes this band, so it gives the far edge, and the near edge lies
        // `count` blocks back.
        const int end = lines.start + written * block;
        // A short last band still has older lines behind it, which must stay out of the copy.
        const Rect from = rect(0, count, 0, along.target);
        const Rect to = rect(end - count * block, end, along.start, along.start + along.target * block);
        const PortGuard port(page);
        CopyBits(&map, GetPortBitMapForCopyBits(page), &from, &to, ditherCopy, nullptr);
    }

    canvas& doc;
    const Axis lines, along;
    const int block;
    const bool columns;
    const CGrafPtr page;
    const int in_band;
    std::vector<uint32_t> band;
    int read = 0, written = 0;
};

} // namespace

bool quickprint(canvas& doc, const PagePlace& place, bool landscape, CGrafPtr page) {
    // From a scale of 2 on, fewer pixels are resampled and CopyBits enlarges each to a square: 4.7
    // gives blocks of 4 dots.
    const int block = place.scale >= 2 ? static_cast<int>(place.scale) : 1;
    const Axis down = make_axis(doc.height, place.height, place.y_off, place.maxheight, place.scale, block);
    const Axis across = make_axis(doc.width, place.width, place.x_off, place.maxwidth, place.scale, block);
    // Nothing to show counts as success.
    if (down.target < 1 || across.target < 1) return true;
    Bands bands(doc, landscape ? across : down, landscape ? down : across, block, landscape, page);
    return bands.Run() != kResizeFailed || aborted;
}
