/*
 * Describes blocks of pixels in memory and fills, slices, copies and composites them row by row.
 * TQzPixelBucket holds only the description; CPicture and CMask8 add a flag that says whether the
 * memory is theirs to free. A buffer built from a rectangle owns its pixels, while Init and
 * SubSlice let go of them and point to memory that must outlive the view.
 */
#include "RIPLib/Source/Raster/PictureBuffers.h"

#include "RIPLib/Source/Combine/ScanLineCombine.h"
#include "RIPLib/Source/PicDB/TileManager.h"

#include <cstdlib>
#include <cstring>

namespace {
// Makes room among the tiles first. Null for nothing, and when memory is short.
void* Allocate(int32_t width, int32_t height, int32_t planes) {
    // In 64 bits, since 32767 by 32767 pixels of 4 bytes overflow 32.
    const int64_t size = int64_t{width} * height * planes;
    if (size <= 0) return nullptr;
    ITileManager::instance()->memory_prep(static_cast<uint64_t>(size));
    return std::malloc(static_cast<size_t>(size));
}

// The sides of the rectangle must fit 16 bits.
int16_t WidthOf(const CRect* r) { return static_cast<int16_t>(r->right - r->left); }
int16_t HeightOf(const CRect* r) { return static_cast<int16_t>(r->bottom - r->top); }
} // namespace

TQzPixelBucket::TQzPixelBucket(const TQzPixelBucket* other) {
    // A source that was never built leaves this bucket at its defaults, so IsValid stays false.
    if (!other->valid_) return;
    *this = *other;
}

void TQzPixelBucket::BuildCore(void* base, int32_t rowBytes, int32_t width, int32_t height, int32_t depth,
                               int32_t stride, int32_t planes, bool rightSideUp, PixelBucketType type) {
    base_ = static_cast<uint8_t*>(base);
    row_bytes_ = rowBytes;
    width_ = width;
    // The sign of the height is dropped; rightSideUp alone tells the row order.
    height_ = std::abs(height);
    depth_ = depth;
    stride_ = stride;
    planes_ = planes;
    right_side_up_ = rightSideUp;
    type_ = type;
    // Set even when base is null, so it does not tell whether an allocation succeeded.
    valid_ = true;
}

void TQzPixelBucket::SubSlice(const CRect* frame, const CRect* sub, TQzPixelBucket* out) const {
    CRect r = *sub;
    r.Translate({-frame->left, -frame->top});
    // Stored from the bottom row up, base is the bottom row. For rows 10 to 30 of 100 the slice
    // then starts 70 rows in.
    const int32_t first = right_side_up_ ? r.top : height_ - r.bottom;
    uint8_t* base = base_ + static_cast<ptrdiff_t>(first) * row_bytes_ + static_cast<ptrdiff_t>(planes_) * r.left;
    out->BuildCore(base, row_bytes_, r.Width(), r.Height(), depth_, planes_, right_side_up_, kPixelBucketPicture);
}

CPicture::CPicture(const CRect* r) : owns_memory_(true) {
    const int32_t width = WidthOf(r), height = HeightOf(r);
    // This form of BuildCore takes the depth as stride, which only has to differ from 0 for rows
    // to be addressed.
    BuildCore(Allocate(width, height, 4), width * 4, width, height, 32, 4, true, kPixelBucketPicture);
}

CPicture::~CPicture() {
    if (owns_memory_) std::free(base_);
}

void CPicture::Init(int16_t height, int16_t width, CPixel* pixels) {
    // The new pixels must not lie in the memory that is freed here.
    if (owns_memory_) std::free(base_);
    owns_memory_ = false;
    BuildCore(pixels, width * 4, width, height, 32, 4, true, kPixelBucketPicture);
}

void CPicture::SubSlice(const CRect* frame, const CRect* sub, CPicture* out) const {
    // out must not be this buffer when it owns its pixels: they would be freed before the slice is
    // taken.
    if (out->owns_memory_) std::free(out->base_);
    out->owns_memory_ = false;
    TQzPixelBucket::SubSlice(frame, sub, out);
}

void CPicture::Fill(CPixel colour) {
    // By rows, because between the rows of a slice lie pixels of the larger buffer.
    for (int32_t row = 0; row < height_; ++row)
        std::fill_n(RowPointer(row), width_, colour);
}

CMask8::CMask8(const CRect* r) : owns_memory_(true) {
    const int32_t width = WidthOf(r), height = HeightOf(r);
    BuildCore(Allocate(width, height, 1), width, width, height, 8, 1, true, kPixelBucketPicture);
}

CMask8::~CMask8() {
    if (owns_memory_) std::free(base_);
}

void CMask8::Init(int16_t height, int16_t width, uint8_t* bytes) {
    if (owns_memory_) std::free(base_);
    owns_memory_ = false;
    BuildCore(bytes, width, width, height, 8, 1, true, kPixelBucketPicture);
}

void CMask8::SubSlice(const CRect* frame, const CRect* sub, CMask8* out) const {
    if (out->owns_memory_) std::free(out->base_);
    out->owns_memory_ = false;
    TQzPixelBucket::SubSlice(frame, sub, out);
}

void CMask8::Fill(uint8_t value) {
    for (int32_t row = 0; row < height_; ++row)
        std::memset(RowPointer(row), value, width_);
}

bool CMask8::Overlap(const CMask8* other) const {
    // Compares the address ranges from the first row to the end of the last, so slices side by
    // side in one buffer count as overlapping too.
    return RowInc() == other->RowInc() && RowPointer(height_ - 1) + width_ > other->RowPointer(0) &&
           RowPointer(0) < other->RowPointer(other->height_ - 1) + other->width_;
}

void CMask8::Copy(CMask8* dest) const {
    // Where the destination lies behind, its rows must be written from the last one up.
    const bool backwards = Overlap(dest) && dest->base_ > base_;
    for (int32_t i = 0; i < height_; ++i) {
        const int32_t row = backwards ? height_ - 1 - i : i;
        // memmove covers overlap within a row; the row order covers overlap between rows.
        std::memmove(dest->RowPointer(row), RowPointer(row), width_);
    }
}

void CMask8::Composite(CPicture* picture, CPixel colour, int16_t method, Fixed opacity) const {
    // The mask's size sets the area, so the picture must be at least as large; both start at their
    // top left pixel.
    for (int32_t row = 0; row < height_; ++row)
        composite_flat_color8(method, opacity, picture->RowPointer(row), colour, RowPointer(row),
                              static_cast<int16_t>(width_));
}
