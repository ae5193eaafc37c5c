/*
 * Records what is drawn in a port as pixels and writes pixels out as a version 2 picture.
 * OpenPicture swaps the port's pixel map, rectangle and visible region for a buffer of the frame's
 * size. RecordDamage then adds to the touched region, and ClosePicture stores only the rectangles
 * in it before DropRecorder puts the port's own parts back. PictureFromPixels uses the same
 * writers without a port. A port has one recording at a time.
 */
#include "Platform/Drawing/PictureRecorder.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Drawing/PackBits.h"
#include "Platform/Drawing/PortDrawing.h"

// Owned by the port's recorder pointer and deleted by DropRecorder. The map points into pixels and
// the port points at mapPointer, so the struct must not move, nor pixels be resized, while
// recording.
struct PictureRecorder {
    PixMap map;
    PixMapPtr mapPointer = nullptr;
    std::vector<uint32_t> pixels;
    Region touched;
    PicHandle picture = nullptr;
    PixMapHandle savedMap = nullptr;
    Rect savedRect;
    Region savedVisible;
};

namespace {

constexpr int kWidestRow = 4094; // row lengths of stored pixels have 14 bits

// Size and frame in native words, then the codes of a version 2 drawing.
BigWriter startPicture(const Rect& frame) {
    BigWriter out;
    out.Zeros(sizeof(Picture));
    out.Short(0x0011).Short(0x02FF);
    // The code's high byte, 0x0C, promises the 24 bytes written here; 72 << 16 is 72.0 as a
    // fixed-point number.
    out.Short(0x0C00).Short(-2).Short(0).Int(72 << 16).Int(72 << 16).PutRect(frame).Int(0);
    out.Short(0x0001).Short(10).PutRect(frame);
    return out;
}

void writePixels(BigWriter& out, const uint32_t* pixels, int rowWords, const Rect& place) {
    int width = RectWidthOf(place), height = RectHeightOf(place);
    out.Short(0x009A).Int(0xFF).Short(width * 4 | 0x8000).PutRect(place);
    out.Short(0).Short(4).Int(0).Int(72 << 16).Int(72 << 16); // version, packed in planes, resolution
    out.Short(RGBDirect).Short(32).Short(4).Short(8).Int(0).Int(0).Int(0);
    out.PutRect(place).PutRect(place).Short(srcCopy);
    std::vector<uint8_t> planes(static_cast<size_t>(width) * 4), packed;
    for (int y = 0; y < height; ++y) {
        const uint32_t* row = pixels + static_cast<size_t>(y) * rowWords;
        // Rows are split by channel, top byte first, because equal bytes then stand together and
        // pack better: 0x00112233 puts 00, 11, 22 and 33 into the four planes.
        for (int plane = 0; plane < 4; ++plane)
            for (int x = 0; x < width; ++x)
                planes[plane * width + x] = static_cast<uint8_t>(row[x] >> (24 - 8 * plane));
        packed.clear();
        if (width * 4 < 8) {
            for (int x = 0; x < width; ++x)
                out.Int(row[x]); // such short rows are never packed
            continue;
        }
        PackBytes(planes, packed);
        // The packed length is a word for rows over 250 bytes: 62 pixels make 248 and take a byte,
        // 63 make 252 and take a word.
        if (width * 4 > 250)
            out.Short(static_cast<int>(packed.size()));
        else
            out.Byte(static_cast<uint8_t>(packed.size()));
        out.Bytes(packed);
    }
    if (out.Size() % 2) out.Byte(0);
}

void writeRects(BigWriter& out, const uint32_t* pixels, int rowWords, const Rect& bounds, std::span<const Rect> rects) {
    // Rectangles wider than a stored row can be are cut into strips: 5000 columns become 4094 and
    // 906.
    for (const Rect& rect : rects)
        for (int left = rect.left; left < rect.right; left += kWidestRow) {
            Rect place = rect;
            place.left = static_cast<int16_t>(left);
            place.right = static_cast<int16_t>(std::min<int>(rect.right, left + kWidestRow));
            const uint32_t* first =
                pixels + static_cast<size_t>(place.top - bounds.top) * rowWords + (place.left - bounds.left);
            writePixels(out, first, rowWords, place);
        }
}

bool finishPicture(BigWriter& out, const Rect& frame, Handle handle) {
    out.Short(0x00FF);
    SetHandleSize(handle, static_cast<int32_t>(out.Size()));
    if (MemError() != noErr) return false;
    // The copy brings the zeros of startPicture, so the header must be written after it. Its size
    // has only 16 bits; DrawPicture goes by the handle's length instead.
    std::copy(out.Data().begin(), out.Data().end(), HandleBytes(handle).begin());
    **reinterpret_cast<PicHandle>(handle) = {static_cast<int16_t>(out.Size()), frame};
    return true;
}

} // namespace

PicHandle OpenPicture(const Rect* frame) {
    GrafPort& port = CurrentPort();
    if (port.recorder || EmptyRect(frame)) return nullptr;
    Handle handle = NewHandleClear(sizeof(Picture));
    if (!handle) return nullptr;
    auto recorder = std::make_unique<PictureRecorder>();
    recorder->picture = reinterpret_cast<PicHandle>(handle);
    (*recorder->picture)->picFrame = *frame;
    recorder->pixels.assign(static_cast<size_t>(RectWidthOf(*frame)) * RectHeightOf(*frame), 0xFFFFFF);
    recorder->map.bounds = *frame;
    recorder->map.rowBytes = RectWidthOf(*frame) * 4;
    recorder->map.baseAddr = reinterpret_cast<Ptr>(recorder->pixels.data());
    recorder->map.port = &port;
    recorder->mapPointer = &recorder->map;
    recorder->savedMap = std::exchange(port.portPixMap, &recorder->mapPointer);
    recorder->savedRect = std::exchange(port.portRect, *frame);
    // The whole frame counts as visible, so hidden parts of a window still get recorded. The
    // port's clip stays in force.
    recorder->savedVisible = std::exchange(port.visible, Region(*frame));
    port.recorder = recorder.release();
    return port.recorder->picture;
}

void ClosePicture() {
    GrafPort& port = CurrentPort();
    if (!port.recorder) return;
    const PictureRecorder& recorder = *port.recorder;
    BigWriter out = startPicture(recorder.map.bounds);
    const Rect& frame = recorder.map.bounds;
    writeRects(out, recorder.pixels.data(), RectWidthOf(frame), frame, recorder.touched.rects());
    finishPicture(out, frame, reinterpret_cast<Handle>(recorder.picture));
    // recorder and frame refer into the struct that this deletes, so it comes last.
    DropRecorder(port);
}

void RecordDamage(GrafPort& port, const Rect& rect) { port.recorder->touched = port.recorder->touched | Region(rect); }

// The picture's handle is not disposed of here; it remains with the caller of OpenPicture.
void DropRecorder(GrafPort& port) {
    if (!port.recorder) return;
    port.portPixMap = port.recorder->savedMap;
    port.portRect = port.recorder->savedRect;
    port.visible = std::move(port.recorder->savedVisible);
    delete std::exchange(port.recorder, nullptr);
}

void KillPicture(PicHandle picture) { DisposeHandle(reinterpret_cast<Handle>(picture)); }
PicHandle GetPicture(int16_t id) { return reinterpret_cast<PicHandle>(GetResource('PICT', id)); }

PicHandle PictureFromPixels(const uint32_t* pixels, int width, int height, int rowWords) {
    Rect frame;
    SetRect(&frame, 0, 0, width, height);
    // Rectangles have 16-bit sides, so the limits are tested on the full ints.
    if (EmptyRect(&frame) || width > 32767 || height > 32767) return nullptr;
    Handle handle = NewHandle(sizeof(Picture));
    if (!handle) return nullptr;
    BigWriter out = startPicture(frame);
    writeRects(out, pixels, rowWords, frame, std::span(&frame, 1));
    if (finishPicture(out, frame, handle)) return reinterpret_cast<PicHandle>(handle);
    DisposeHandle(handle);
    return nullptr;
}
