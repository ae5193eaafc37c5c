// Blocks of pixels in plain memory: 32-bit pictures and 8-bit masks, into which shapes, text and effects are drawn.
#pragma once

#include "RIPLib/Source/Raster/RasterTypes.h"

#include <cstddef>

enum PixelBucketType : int32_t { kPixelBucketPicture = 0 };

// Describes pixels in memory, stored from the top row down or from the bottom row up.
class TQzPixelBucket {
public:
    TQzPixelBucket() = default;
    // The same memory as the other's.
    explicit TQzPixelBucket(const TQzPixelBucket* other);

    // stride 0: rows are not addressed. planes: bytes to a pixel.
    void BuildCore(void* base, int32_t rowBytes, int32_t width, int32_t height, int32_t depth, int32_t stride,
                   int32_t planes, bool rightSideUp, PixelBucketType type);
    void BuildCore(void* base, int32_t rowBytes, int32_t width, int32_t height, int32_t depth, int32_t planes,
                   bool rightSideUp, PixelBucketType type) {
        BuildCore(base, rowBytes, width, height, depth, depth, planes, rightSideUp, type);
    }

    bool IsValid() const { return valid_; }
    uint8_t* BaseAddress() const { return base_; }
    uint16_t* BaseAddress16() const { return reinterpret_cast<uint16_t*>(base_); }
    uint32_t* BaseAddress32() const { return reinterpret_cast<uint32_t*>(base_); }
    int32_t RowBytes() const { return row_bytes_; }
    int32_t Width() const { return width_; }
    int32_t Height() const { return height_; }
    int32_t Depth() const { return depth_; }
    int32_t Stride() const { return stride_; }
    int32_t Planes() const { return planes_; }
    bool RightSideUp() const { return right_side_up_; }
    PixelBucketType Type() const { return type_; }
    // The distance from a row to the one below it, in bytes, 16-bit and 32-bit units.
    int32_t RowInc() const { return stride_ == 0 ? 0 : right_side_up_ ? row_bytes_ : -row_bytes_; }
    int32_t RowInc16() const { return RowInc() >> 1; }
    int32_t RowInc32() const { return RowInc() >> 2; }
    uint8_t* RowPtr(int32_t y) const {
        return base_ + static_cast<ptrdiff_t>(right_side_up_ ? y : y - height_ + 1) * RowInc();
    }
    uint16_t* RowPtr16(int32_t y) const { return reinterpret_cast<uint16_t*>(RowPtr(y)); }
    uint32_t* RowPtr32(int32_t y) const { return reinterpret_cast<uint32_t*>(RowPtr(y)); }

protected:
    // This bucket's part of a pixel buffer that covers frame; sub lies inside frame.
    void SubSlice(const CRect* frame, const CRect* sub, TQzPixelBucket* out) const;

    uint8_t* base_ = nullptr;
    int32_t row_bytes_ = 0;
    int32_t width_ = 0;
    int32_t height_ = 0;
    int32_t depth_ = 0;
    int32_t stride_ = 0;
    int32_t planes_ = 0;
    bool right_side_up_ = false;
    bool valid_ = false;
    PixelBucketType type_ = kPixelBucketPicture;
};

class CPicture : public TQzPixelBucket {
public:
    CPicture() = default;
    // Pixels of its own, not cleared. Test RowPointer(0): it is null when memory was short.
    explicit CPicture(const CRect* r);
    explicit CPicture(const TQzPixelBucket* other) : TQzPixelBucket(other) {}
    ~CPicture();
    CPicture(const CPicture&) = delete;
    CPicture& operator=(const CPicture&) = delete;

    // The caller's pixels.
    void Init(int16_t height, int16_t width, CPixel* pixels);
    CPixel* RowPointer(int32_t row) const { return reinterpret_cast<CPixel*>(RowPtr(row)); }
    int32_t RowIncrement() const { return RowInc32(); }
    // Makes out a view of the part that sub covers, where this buffer covers frame.
    void SubSlice(const CRect* frame, const CRect* sub, CPicture* out) const;
    void Fill(CPixel colour);

private:
    bool owns_memory_ = false;
};

class CPicture16 : public TQzPixelBucket {
public:
    uint16_t* RowPointer(int32_t row) const { return RowPtr16(row); }
    int32_t RowIncrement() const { return RowInc16(); }
};

// Coverage: 0 none, 255 full.
class CMask8 : public TQzPixelBucket {
public:
    CMask8() = default;
    explicit CMask8(const CRect* r);
    ~CMask8();
    CMask8(const CMask8&) = delete;
    CMask8& operator=(const CMask8&) = delete;

    void Init(int16_t height, int16_t width, uint8_t* bytes);
    uint8_t* RowPointer(int32_t row) const { return RowPtr(row); }
    int32_t RowIncrement() const { return RowInc(); }
    void SubSlice(const CRect* frame, const CRect* sub, CMask8* out) const;
    void Fill(uint8_t value);

    // True when the memory of the two is the same somewhere.
    bool Overlap(const CMask8* other) const;
    // Into a mask of the same size, which may overlap.
    void Copy(CMask8* dest) const;
    // Lays the colour onto the picture with the mask as coverage; method as in ScanLineCombine.h, opacity 16.16.
    void Composite(CPicture* picture, CPixel colour, int16_t method, Fixed opacity) const;

    // Blurs in place. Coverage outside the mask counts as none: give the mask the margin that the sidebearings tell.
    static int16_t DefocusSidebearing(Fixed radius);
    void Defocus(Fixed radius);
    // The angle is 16.16 radians.
    static void MotionBlurSidebearing(Fixed length, Fixed angle, int16_t& horizontal, int16_t& vertical);
    void MotionBlur(Fixed length, Fixed angle);

    // The passes of the blurs: a 1-2-1 kernel whose outer taps lie d apart, the last one blended with the unblurred
    // mask by fraction / 65536.
    void DefocusConvolution(CMask8* temp, int16_t d);
    void InterpolatedDefocusConvolution(CMask8* temp, int16_t d, int32_t fraction);
    int16_t GetSymmetricSumInterpolated(int16_t x, int16_t y, Fixed dx, Fixed dy) const;
    void MotionBlurConvolution(CMask8* dest, int16_t d, Fixed angle) const;
    void InterpolatedMotionBlurConvolution(CMask8* dest, int16_t d, Fixed angle, int32_t fraction) const;

private:
    bool owns_memory_ = false;
};
