/*
 * Makes, copies, blends, draws and stores small pictures that live in one handle as a rectangle
 * followed by 32-bit pixels. Nearly every routine opens a handle through a PicPixels view, which
 * comes out empty for bad data, so the loops behind it do nothing. The copying and shading calls
 * hand a per-pixel rule to Copy, patterns go through Tile, and drawing ends in CopyToPort. One
 * scratch pic is shared by the whole program: quick_make_new_pic claims it, and dispose_quick_pic
 * must give it back before the next claim can succeed.
 */
#include "Source/Palettes/SmallPictures.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/Raster/PictureBuffers.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "RIPLib/Source/Raster/RasterTypes.h"
#include "Source/CanvasOps/Engines/Resample.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/PictureCreation.h"

#include <istream>
#include <ostream>

namespace {

// The top byte has no shift here, so Channels leaves it 0, which means opaque.
constexpr int kShifts[] = {16, 8, 0};

// In bytes, counted in 64 bits because two int16_t sides times 4 can exceed 32. A 32 by 32 pic
// takes 4096 + 8 = 4104.
int64_t PicSize(int height, int width) { return int64_t{height} * width * 4 + static_cast<int64_t>(sizeof(Rect)); }

// Refuses sizes that the cast to int32_t would cut. The memory comes zeroed, so a new pic starts
// as opaque black.
Handle NewPicHandle(int64_t size) {
    if (size > INT32_MAX || !RIP_memory_prep(static_cast<uint64_t>(size))) return nullptr;
    const Handle handle = NewHandleClear(static_cast<int32_t>(size));
    resume_mem_with_mainbuf();
    return handle;
}

// Passes null through, so a failed allocation can be wrapped without a test.
Handle Shaped(Handle pic, int16_t height, int16_t width) {
    if (pic) *reinterpret_cast<Rect*>(*pic) = {0, 0, height, width};
    return pic;
}

// Stays allocated between uses; the flag below tells whether someone holds it.
OwnedHandle quick_pic;
bool quick_pic_in_use = false;
// Bytes including the rectangle. It shrinks when memory is short and does not grow again.
int32_t max_quick_pic = 314984;

// Applies a rule to red, green and blue; the result is opaque.
template <class Rule>
uint32_t Channels(uint32_t from, uint32_t to, Rule rule) {
    uint32_t pixel = 0;
    for (const int shift : kShifts)
        pixel |= static_cast<uint32_t>(
                     rule(static_cast<int>(from >> shift & 255), static_cast<int>(to >> shift & 255)) & 255)
                 << shift;
    return pixel;
}

// `share` has 15 bits.
uint32_t Blend(uint32_t from, uint32_t to, int share) {
    // 32768 would be all `from`; adding 16384 rounds to nearest. From 100 towards 200 with share
    // 16384 gives 100 + 50 = 150.
    return Channels(from, to, [share](int s, int d) { return d + (((s - d) * share + 16384) >> 15); });
}

// Turns transparency into a 15-bit share of the source: 0 gives 32767, 128 gives 16319, 255 gives
// 0.
int Cover(uint32_t transparency) { return static_cast<int>((255 - transparency) * 257) >> 1; }
// Multiplies by a 16.16 fraction, so 32767 at 0x8000 gives 16383. The 64-bit product leaves room
// for amounts above 1.
int Scaled(int share, Fixed amount) { return static_cast<int>(int64_t{share} * amount >> 16); }

// Pixel is the type of the source; the target has 32-bit pixels. A null rule selects plain row
// copies. Rectangles of different size, or not within their pics, leave the target untouched.
template <class Pixel, class Rule>
void Copy(Handle from, const Rect* fromRect, Handle to, const Rect* toRect, Rule rule) {
    const PicPixels<Pixel> source(from);
    const PicView target(to);
    if (!source.holds(fromRect) || !target.holds(toRect)) return;
    const int height = RectHeightOf(*toRect), width = RectWidthOf(*toRect);
    if (height != RectHeightOf(*fromRect) || width != RectWidthOf(*fromRect)) return;
    for (int v = 0; v < height; ++v) {
        const Pixel* in = source.row(fromRect->top + v) + fromRect->left;
        uint32_t* out = target.row(toRect->top + v) + toRect->left;
        if constexpr (std::is_null_pointer_v<Rule>) {
            // A reversed rectangle can pass the tests above with a negative width, which the cast
            // to size_t would turn into a huge count.
            if (width > 0) std::memmove(out, in, sizeof *in * static_cast<size_t>(width));
        } else {
            for (int h = 0; h < width; ++h)
                out[h] = rule(in[h], out[h]);
        }
    }
}

template <class Pixel>
void Tile(Handle pic, int h, int v, Handle patternPic) {
    const PicView target(pic);
    const PicPixels<Pixel> pattern(patternPic);
    // An empty pattern has size 0, and wrapped would divide by it. An empty target needs no test,
    // as its loop does not run.
    if (!pattern) return;
    // The remainder of a negative number is negative in C++, hence the second step: -1 in a
    // pattern of 8 gives -1 + 8 = 7.
    const auto wrapped = [](int n, int size) { return (n % size + size) % size; };
    for (int y = 0; y < target.height; ++y) {
        const Pixel* in = pattern.row(wrapped(v + y, pattern.height));
        uint32_t* out = target.row(y);
        for (int x = 0; x < target.width; ++x) {
            const uint32_t value = in[wrapped(h + x, pattern.width)];
            // An 8-bit value goes into all three channels as a grey: 0x80 becomes 0x808080.
            out[x] = (out[x] & ~kColourBits) | (sizeof(Pixel) == 1 ? value * 0x010101 : value & kColourBits);
        }
    }
}

// Borrows the pixels by address, so the map is good only while the handle's data stays where it
// is.
PixMap MapOver(const PicView& view) {
    PixMap map;
    map.baseAddr = reinterpret_cast<Ptr>(view.pixels);
    map.rowBytes = view.width * 4;
    map.bounds = view.bounds();
    return map;
}

void CopyToPort(const PixMap& map, const Rect& rect, Handle mask) {
    GrafPtr port = nullptr;
    GetPort(&port);
    const PenGuard pen;
    // QuickDraw tints copies with the port's colours; black on white leaves the pixels as they
    // are.
    ForeColor(blackColor);
    BackColor(whiteColor);
    // A mask that is null, damaged or smaller than the picture falls through to the unmasked copy.
    // Of a larger one, the top left part counts.
    if (const PicView weights(mask); weights.holds(&map.bounds)) {
        const PixMap maskMap = MapOver(weights);
        CopyMask(&map, &maskMap, GetPortBitMapForCopyBits(port), &map.bounds, &map.bounds, &rect);
    } else {
        CopyBits(&map, GetPortBitMapForCopyBits(port), &map.bounds, &rect, ditherCopy, nullptr);
    }
}

} // namespace

// --- Making them

Handle make_new_pic(int16_t height, int16_t width) {
    // A side of 0 is allowed and gives a handle with just the rectangle, which views treat as
    // empty.
    return height < 0 || width < 0 ? nullptr : Shaped(NewPicHandle(PicSize(height, width)), height, width);
}

Handle quick_make_new_pic(int16_t height, int16_t width) {
    constexpr int32_t kSmallest = 10000;
    if (quick_pic_in_use) return nullptr;
    // Halves the size until an allocation works: 314984, 157492, 78746, 39373, 19686. At 9843 it
    // gives up, and later calls return null without trying again.
    while (!quick_pic && max_quick_pic >= kSmallest) {
        quick_pic.reset(NewPicHandle(max_quick_pic));
        if (!quick_pic) max_quick_pic /= 2;
    }
    // A request that is too large leaves the scratch pic free for a smaller one. Pixels of the
    // previous use are still in it, since only the rectangle is rewritten.
    quick_pic_in_use = quick_pic && PicSize(height, width) <= max_quick_pic;
    return quick_pic_in_use ? Shaped(quick_pic.get(), height, width) : nullptr;
}

// Ends the claim but keeps the memory. The handle belongs to quick_pic, so callers must not
// dispose of it themselves.
void dispose_quick_pic() { quick_pic_in_use = false; }

// Goes by the handle's size and not its rectangle, so 8-bit pics are copied whole too.
Handle duplicate_pic(Handle pic) {
    const Handle copy = GetHandleSize(pic) ? NewPicHandle(GetHandleSize(pic)) : nullptr;
    if (copy) std::ranges::copy(HandleBytes(pic), HandleBytes(copy).begin());
    return copy;
}

Handle resize_pic(Handle pic, int16_t height, int16_t width) {
    const PicView from(pic);
    if (!from || height < 1 || width < 1) return nullptr;
    // The caller gets its own handle back here, and must compare the two before disposing of the
    // old one.
    if (from.height == height && from.width == width) return pic;
    const Handle resized = make_new_pic(height, width);
    const PicView to(resized);
    if (to)
        resize_pixels(
            from.height, from.width, height, width,
            [&](int row, uint32_t* out) { std::copy_n(from.row(row), from.width, out); },
            [&](int row, const uint32_t* in) { std::copy_n(in, width, to.row(row)); });
    return resized;
}

bool load_pic(Handle resource) {
    // A resource handle whose master pointer is null has no data in memory, because it was purged
    // or not yet loaded.
    if (resource && !*resource && RIP_memory_prep(static_cast<uint64_t>(GetResourceSizeOnDisk(resource))))
        LoadResource(resource);
    return resource && *resource;
}

void dispose_res_handle(Handle pic) {
    // The Resource Manager keeps track of resource handles, so those must go back through it;
    // DisposeHandle would leave its map pointing at freed memory.
    if (pic) HGetState(pic) & kHandleIsResourceMask ? ReleaseResource(pic) : DisposeHandle(pic);
}

// Leaves `rect` unchanged when the handle is too small. Unlike a view, it does not check that the
// pixels are there.
void get_rect_from_pic(Handle pic, Rect* rect) {
    if (rect && HandleBytes(pic).size() >= sizeof(Rect)) *rect = *reinterpret_cast<const Rect*>(*pic);
}

void pic_to_CPicture(Handle pic, CPicture& view) {
    const PicView pixels(pic);
    view.Init(pixels.bounds().bottom, pixels.bounds().right, reinterpret_cast<CPixel*>(pixels.pixels));
}

// --- Copies and fills

void unmasked_pic_to_pic_general(Handle from, const Rect* fromRect, Handle to, const Rect* toRect) {
    Copy<uint32_t>(from, fromRect, to, toRect, nullptr);
}

void ghosted_unmasked_pic_to_pic_general(Handle from, const Rect* fromRect, Handle to, const Rect* toRect,
                                         Fixed amount) {
    // Halving turns the 16.16 amount into Blend's 15-bit share: 65536 becomes 32768, all source.
    // The source's transparency plays no part, and the result is opaque.
    Copy<uint32_t>(from, fromRect, to, toRect, [amount](uint32_t s, uint32_t d) { return Blend(s, d, amount >> 1); });
}

void masked_pic_to_pic_general(Handle from, const Rect* fromRect, Handle to, const Rect* toRect) {
    Copy<uint32_t>(from, fromRect, to, toRect, [](uint32_t s, uint32_t d) {
        // The two ends skip the arithmetic, and a fully transparent source also keeps the target's
        // own top byte, which Blend would clear.
        return s >> 24 == 0 ? s : s >> 24 == 255 ? d : Blend(s, d, Cover(s >> 24));
    });
}

void ghosted_masked_pic_to_pic_general(Handle from, const Rect* fromRect, Handle to, const Rect* toRect, Fixed amount) {
    Copy<uint32_t>(from, fromRect, to, toRect, [amount](uint32_t s, uint32_t d) {
        // An opaque source has no shortcut here, because the amount may still weaken it.
        return s >> 24 == 255 ? d : Blend(s, d, Scaled(Cover(s >> 24), amount));
    });
}

void shadow_to_pic_general(Handle mask, const Rect* maskRect, Handle to, const Rect* toRect, Fixed amount) {
    Copy<uint8_t>(mask, maskRect, to, toRect, [amount](uint8_t m, uint32_t d) {
        // The share of light that remains. With mask 0 and amount 0x8000 it is 32767 - 16383 =
        // 16384, so a channel of 200 drops to 100.
        const int light = 32767 - Scaled(Cover(m), amount);
        return m == 255 ? d : Channels(d, d, [light](int c, int) { return (c * light + 16384) >> 15; });
    });
}

void fill_pic_rect(Handle pic, const Rect* rect, uint32_t pixel) {
    const PicView view(pic);
    if (!view.holds(rect)) return;
    for (int v = rect->top; v < rect->bottom; ++v)
        std::fill_n(view.row(v) + rect->left, RectWidthOf(*rect), pixel);
}

void transparent_fill_pic_rect(Handle pic, const Rect* rect, uint32_t colour, Fixed amount) {
    // Copies the rectangle onto itself to reuse the checks in Copy. Channels returns a top byte of
    // 0, so the old transparency can be put back with an OR.
    Copy<uint32_t>(pic, rect, pic, rect, [=](uint32_t, uint32_t pixel) {
        return (pixel & ~kColourBits) |
               Channels(colour, pixel, [amount](int c, int d) { return d + Scaled(c - d, amount); });
    });
}

void fill_pic_with_pic_pattern(Handle pic, int16_t h, int16_t v, Handle pattern) { Tile<uint32_t>(pic, h, v, pattern); }
void fill_pic_with_pic8_pattern(Handle pic, int16_t h, int16_t v, Handle pattern) { Tile<uint8_t>(pic, h, v, pattern); }

// --- Into the current port

PixMapHandle make_pic_pixmap(Handle pic) {
    // The map points into the handle, which must outlive it and stay in place.
    const PicView view(pic);
    const PixMapHandle map = view ? make_empty_pixmap() : nullptr;
    if (map) dummy_up_pixmap(map, view.bounds().bottom, view.bounds().right, view.pixels);
    return map;
}

void free_pic_pixmap(PixMapHandle map) {
    // Frees the map alone; the pixels remain with the pic.
    if (map) DisposePixMap(map);
}

void draw_pic(Handle pic, const Rect& rect) { draw_masked_pic(pic, rect, nullptr, false); }

void draw_masked_pic(PixMapHandle map, const Rect& rect, Handle mask, bool disposeMask) {
    if (map) CopyToPort(**map, rect, mask);
    // The mask goes even when nothing was drawn, so a caller that passes true gives it up in
    // either case.
    if (disposeMask) DisposeHandle(mask);
}

void draw_masked_pic(Handle pic, const Rect& rect, Handle mask, bool disposeMask) {
    if (const PicView view(pic); view) CopyToPort(MapOver(view), rect, mask);
    if (disposeMask) DisposeHandle(mask);
}

// --- As text and as resources

void serialize_pic(Handle pic, std::ostream& out) {
    constexpr size_t kPerLine = 10;
    const PicView view(pic);
    if (!view) {
        out << "No Icon\r";
        return;
    }
    // The order is size, top, bottom, left, right, as deserialize_pic reads it. A pic 2 high and 3
    // wide writes 32, 0, 2, 0, 3.
    out << "Has Icon\r" << PicSize(view.height, view.width) << "\r0\r" << view.height << "\r0\r" << view.width << '\r';
    const std::span<uint32_t> pixels = view.all();
    out << std::hex;
    for (size_t i = 1; i <= pixels.size(); ++i)
        out << pixels[i - 1] << (i % kPerLine == 0 || i == pixels.size() ? '\r' : ' ');
    // The stream is the caller's and would otherwise go on writing numbers in hexadecimal.
    out << std::dec;
}

Handle deserialize_pic(std::istream& in) {
    std::string line;
    if (!std::getline(in, line, '\r') || !line.starts_with("Has Icon")) return nullptr;
    int64_t size = 0;
    Rect r;
    in >> size >> r.top >> r.bottom >> r.left >> r.right;
    const int height = RectHeightOf(r), width = RectWidthOf(r);
    // The stored size must agree with the rectangle, so damaged text is refused before memory is
    // taken.
    if (!in || height < 1 || width < 1 || std::max(height, width) > INT16_MAX || size != PicSize(height, width))
        return nullptr;
    // Owned until the release at the end, so a failed read frees it.
    OwnedHandle pic(make_new_pic(static_cast<int16_t>(height), static_cast<int16_t>(width)));
    in >> std::hex;
    for (uint32_t& pixel : PicView(pic.get()).all())
        if (!(in >> pixel)) break;
    in >> std::dec;
    if (in.fail()) return nullptr;
    // Takes the return after the last pixel, so that the next reader starts on a new line.
    std::getline(in, line, '\r');
    return pic.release();
}

OSErr err_addresource(Handle data, ResType type, int16_t id, const unsigned char* name) {
    AddResource(data, type, id, name);
    // A second try without the name; the user sees a message only if this fails too.
    if (ResError() != noErr) AddResource(data, type, id, nullptr);
    const OSErr result = ResError();
    if (result == noErr) return noErr;
    // The four letters of the type, highest byte first, with a 0 to end the string.
    const char letters[] = {static_cast<char>(type >> 24), static_cast<char>(type >> 16), static_cast<char>(type >> 8),
                            static_cast<char>(type), 0};
    error(("AddResource error " + std::to_string(result) + "\n type '" + letters + "', id " + std::to_string(id))
              .c_str());
    return result;
}

int16_t pack_pic(Handle pic, int16_t id, const unsigned char* name) {
    constexpr int16_t kPurgeable = 32;
    // Counts on across calls, so the search for a free id does not start from 0 each time.
    static int16_t next = 0;
    if (!pic) return -1;
    const ResLoadScope unloaded(false);
    if (id != -1) {
        // Removes the old resource first, or the file would hold two with this id.
        if (const Handle old = Get1Resource('K7PC', id)) DestroyResourceAndHandle(old);
    } else {
        do
            id = next++;
        while (Get1Resource('K7PC', id)); // of an earlier run
    }
    if (err_addresource(pic, 'K7PC', id, name) != noErr) return -1;
    // Keeps the attributes already set, among them the changed mark from AddResource, without
    // which WriteResource would write nothing.
    SetResAttrs(pic, static_cast<int16_t>(GetResAttrs(pic) | kPurgeable));
    WriteResource(pic);
    // Must follow the write. The pic becomes a plain handle again, and the caller still has to
    // dispose of it.
    DetachResource(pic);
    return id;
}

// --- Rectangles
