// Pics: the small pictures of controls, icons and previews. A pic is a handle with the rectangle {0, 0, height, width}
// and then the pixels, whose top byte is their transparency. In 8-bit pics, masks and patterns, a pixel is one byte.
// Null and damaged pics are ignored everywhere.
#pragma once

#include "Platform/Basics/Memory.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Source/Core/Rectangles.h"

#include <iosfwd>

class CPicture;

// The pixels of a pic, until its handle changes size. Empty when the handle holds fewer than its rectangle says.
template <class Pixel>
struct PicPixels {
    int height = 0, width = 0;
    Pixel* pixels = nullptr;

    explicit PicPixels(Handle pic) {
        const std::span<uint8_t> bytes = HandleBytes(pic);
        if (bytes.size() < sizeof(Rect)) return;
        const Rect& r = *reinterpret_cast<const Rect*>(bytes.data());
        const int64_t rows = RectHeightOf(r), columns = RectWidthOf(r);
        if (rows < 1 || columns < 1 || bytes.size() - sizeof(Rect) < rows * columns * sizeof(Pixel)) return;
        height = static_cast<int>(rows), width = static_cast<int>(columns);
        pixels = reinterpret_cast<Pixel*>(bytes.data() + sizeof(Rect));
    }
    explicit operator bool() const { return pixels; }
    Pixel* row(int v) const { return pixels + static_cast<ptrdiff_t>(v) * width; }
    std::span<Pixel> all() const { return {pixels, static_cast<size_t>(height) * width}; }
    Rect bounds() const { return {0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)}; }
    bool holds(const Rect* r) const {
        return pixels && r && r->top >= 0 && r->left >= 0 && r->bottom <= height && r->right <= width;
    }
};
using PicView = PicPixels<uint32_t>;

// --- Making them; null without memory

Handle make_new_pic(int16_t height, int16_t width);
// The one scratch pic: null while it is in use, and for sizes above its own.
Handle quick_make_new_pic(int16_t height, int16_t width);
void dispose_quick_pic();
Handle duplicate_pic(Handle pic);
Handle resize_pic(Handle pic, int16_t height, int16_t width); // a new one; the same when it has that size
bool load_pic(Handle resource);                               // whose data may not be there yet
void dispose_res_handle(Handle pic);                          // a resource or a plain handle

void get_rect_from_pic(Handle pic, Rect* rect);
void pic_to_CPicture(Handle pic, CPicture& view);

// --- Copies: only between rectangles of one size that lie within their pics. Amounts are 16.16 fractions.

void unmasked_pic_to_pic_general(Handle from, const Rect* fromRect, Handle to, const Rect* toRect);
void ghosted_unmasked_pic_to_pic_general(Handle from, const Rect* fromRect, Handle to, const Rect* toRect,
                                         Fixed amount);
void masked_pic_to_pic_general(Handle from, const Rect* fromRect, Handle to, const Rect* toRect);
void ghosted_masked_pic_to_pic_general(Handle from, const Rect* fromRect, Handle to, const Rect* toRect, Fixed amount);
// Darkens through an 8-bit pic: 0 is full shadow.
void shadow_to_pic_general(Handle mask, const Rect* maskRect, Handle to, const Rect* toRect, Fixed amount);

void fill_pic_rect(Handle pic, const Rect* rect, uint32_t pixel);
void transparent_fill_pic_rect(Handle pic, const Rect* rect, uint32_t colour, Fixed amount);
// The pic's corner shows the pattern's pixel (h, v). Transparency stays.
void fill_pic_with_pic_pattern(Handle pic, int16_t h, int16_t v, Handle pattern);
void fill_pic_with_pic8_pattern(Handle pic, int16_t h, int16_t v, Handle pattern);

// --- Into the current port, scaled to the rectangle

PixMapHandle make_pic_pixmap(Handle pic); // over its pixels
void free_pic_pixmap(PixMapHandle map);
void draw_pic(Handle pic, const Rect& rect);
// The mask's channels weight the pixels: 0 shows them. It may be null.
void draw_masked_pic(PixMapHandle map, const Rect& rect, Handle mask, bool disposeMask);
void draw_masked_pic(Handle pic, const Rect& rect, Handle mask, bool disposeMask);

// --- As text and as resources

void serialize_pic(Handle pic, std::ostream& out);
Handle deserialize_pic(std::istream& in);
// Into the current resource file as 'K7PC'; id -1 takes a free one. Answers the id, or -1.
int16_t pack_pic(Handle pic, int16_t id, const unsigned char* name);
OSErr err_addresource(Handle data, ResType type, int16_t id, const unsigned char* name); // says when it fails
