/*
 * Softens, sharpens or high-passes a rectangle of a tiled database in place. Softening is a series
 * of 1-2-1 averages with doubling distance; each pass filters the columns from the target into the
 * work database and then the rows from there back into the target. High-pass and sharpening first
 * copy the rectangle to a backup, soften the target and then combine the two byte by byte. The
 * public functions differ only in the Kind and the byte masks they give to Filter. Work and backup
 * are addressed with the target's coordinates, so they must cover the same rectangle, and their
 * former contents there are lost.
 */
#include "RIPLib/Source/PicDB/PixelDatabase.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "RIPLib/Source/Raster/PixelWords.h"

#include <cstring>
#include <memory>
#include <new>

namespace {
constexpr uint32_t kAll = 0xFFFFFFFF, kMaskValue = 0x000000FF;

enum class Kind {
    colour, // reads on beyond the rectangle, and beyond the picture as its wrap-around says
    mask,   // packed masks: each value in the lowest byte of an entry
    // whole cells of which only the top byte changes; like masks, they end with the rectangle
    alpha,
    weighted // colours count by their opacity
};

// Applies one function to the bytes of the mask and keeps those of a elsewhere.
template <typename Byte>
uint32_t ByBytes(uint32_t mask, uint32_t a, uint32_t b, Byte byte) {
    // The mask must consist of whole bytes, as only the lowest bit of each is tested. The function
    // has to return 0 to 255, because its result is not cut and would spill into higher bytes.
    uint32_t result = a & ~mask;
    for (int shift = 0; shift < 32; shift += 8)
        if (mask >> shift & 1)
            result |= static_cast<uint32_t>(
                          byte(static_cast<int32_t>(a >> shift & 0xFF), static_cast<int32_t>(b >> shift & 0xFF)))
                      << shift;
    return result;
}

// The rounded 1-2-1 average of all four bytes at once.
uint32_t Average121(uint32_t a, uint32_t b, uint32_t c) {
    // Two bytes are added in separate 16-bit halves, where the largest sum, 4 * 255 + 2 = 1022,
    // cannot carry over. The final mask removes the bits that the shift moves down from the upper
    // half. Bytes 10, 20 and 31 give (10 + 40 + 31 + 2) >> 2 = 20.
    constexpr uint32_t kEven = 0x00FF00FF, kRound = 0x00020002;
    const uint32_t even = ((a & kEven) + 2 * (b & kEven) + (c & kEven) + kRound) >> 2 & kEven;
    const uint32_t odd = ((a >> 8 & kEven) + 2 * (b >> 8 & kEven) + (c >> 8 & kEven) + kRound) >> 2 & kEven;
    return even | odd << 8;
}

uint32_t PixelAvg121(uint32_t a, uint32_t b, uint32_t c) {
    // The top byte is transparency, so 255 minus it is the weight of a colour. The sum is 1020
    // when all three are opaque, where the plain average does, and 0 when all are clear, where
    // there is no colour to divide out.
    const uint32_t wa = 255 - (a >> 24), wb = 2 * (255 - (b >> 24)), wc = 255 - (c >> 24), sum = wa + wb + wc;
    if (sum == 1020) return Average121(a, b, c) & kColourBits;
    if (sum == 0) return kClearPixel;
    uint32_t result = Average121(a, b, c) & kTopBits;
    // An opaque pixel with a component of 200 between two clear ones has the weights 0, 510 and 0:
    // the component stays 200, while the transparency becomes (255 + 0 + 255 + 2) >> 2 = 128.
    for (int shift : {0, 8, 16})
        result |= ((a >> shift & 0xFF) * wa + (b >> shift & 0xFF) * wb + (c >> shift & 0xFF) * wc + (sum >> 1)) / sum
                  << shift;
    return result;
}

// The weight is in 65536ths: 0 gives a, 65536 gives exactly b, and 32768 between 100 and 50 gives
// 75.
int32_t Mix(int32_t a, int32_t b, int32_t w) { return a + (((b - a) * w + 32768) >> 16); }

uint32_t MixWeighted(uint32_t o, uint32_t s, int32_t w) {
    const auto t = static_cast<uint32_t>(Mix(o >> 24, s >> 24, w));
    if (t == 255) return kClearPixel;
    // A clear pixel's colour means nothing, so the other one's is taken whole and only the
    // transparency is mixed.
    if (o >> 24 == 255) return (s & kColourBits) | t << 24;
    if (s >> 24 == 255) return (o & kColourBits) | t << 24;
    return (ByBytes(kColourBits, o, s, [w](int32_t a, int32_t b) { return Mix(a, b, w); }) & kColourBits) | t << 24;
}

// One filter operation: its databases, its rectangle and its line buffers.
class Filter {
public:
    Filter(Kind kind, uint32_t bytes, picture* of, const picture_database& target, const picture_database& work,
           const Rect& r, float radius)
        : kind_(kind), bytes_(bytes), target_(target), work_(work), r_(r), levels_(r, radius) {
        const PictureView view = ViewOf(of);
        height_ = view.height;
        width_ = view.width;
        wraps_ = view.wrap_on;
        // Room for the longer side and a margin at both ends. The last pass has the largest
        // distance, 1 << whole, so with whole = 3 the margins take 2 * 8 = 16 entries.
        const int32_t line = std::max(Height(), Width()) + (2 << levels_.whole);
        in_.reset(new (std::nothrow) uint32_t[line]);
        out_.reset(new (std::nothrow) uint32_t[line]);
    }

    // Has to be asked before any other work, since the buffers may be null and the rectangle
    // empty.
    bool Ready() const { return in_ && out_ && target_.valid() && work_.valid() && Height() > 0 && Width() > 0; }
    int32_t Passes() const { return levels_.whole + 1; }

    void Soften(StageProgress& progress) {
        // With whole = 2 and a fraction of 0.5, full passes run at the distances 1 and 2, and then
        // one at distance 4 is mixed in with the weight 32768. The last pass runs even when the
        // fraction is 0.
        for (int32_t k = 0; k < levels_.whole; ++k) {
            Convolve(1 << k, 65536, false, progress);
            progress.NextStage();
        }
        Convolve(1 << levels_.whole, static_cast<int32_t>(levels_.fraction * 65536.0 + 0.5), true, progress);
    }

    // Must run before Soften(), which overwrites the target. Whole entries are copied, so
    // Combine() can also restore bytes that are not to change.
    void BackUp(const picture_database& backup, StageProgress& progress) {
        for (int32_t y = r_.top; y < r_.bottom; ++y) {
            GetRow(target_, y, r_.left, Width(), in_.get());
            PutRow(backup, y, in_.get());
            progress.Report(static_cast<float>(y - r_.top) / static_cast<float>(Height()));
        }
        progress.NextStage();
    }

    // Makes each byte of the mask from the unfiltered and the softened one; the others become the unfiltered ones.
    template <typename Byte>
    void Combine(const picture_database& backup, uint32_t bytes, StageProgress& progress, Byte byte) {
        // Closes the stage of the last softening pass, which Soften() leaves open.
        progress.NextStage();
        for (int32_t y = r_.top; y < r_.bottom; ++y) {
            GetRow(target_, y, r_.left, Width(), out_.get());
            GetRow(backup, y, r_.left, Width(), in_.get());
            for (int32_t i = 0; i < Width(); ++i)
                out_[i] = ByBytes(bytes, in_[i], out_[i], byte);
            PutRow(target_, y, out_.get());
            progress.Report(static_cast<float>(y - r_.top) / static_cast<float>(Height()));
        }
    }

private:
    int32_t Width() const { return r_.right - r_.left; }
    int32_t Height() const { return r_.bottom - r_.top; }

    // One line of the picture, with what stands beyond its ends: its other end when it wraps, else the end's pixel.
    template <typename Read>
    void Extended(int32_t start, int32_t count, int32_t size, uint32_t* buf, Read read) {
        // With start = -2, count = 10 and size = 5, lead is 2 and end is 7: five pixels are read
        // to buf + 2, and three are missing after them. When wrapping, pixels 3 and 4 go in front
        // and 0 to 2 behind.
        const int32_t lead = std::clamp(-start, 0, count), end = std::clamp(size - start, lead, count);
        read(start + lead, end - lead, buf + lead);
        const int32_t trail = count - end;
        // The other end can supply one length of the picture at most. A longer overhang is treated
        // as if the picture did not wrap.
        if (wraps_ && lead <= size && trail <= size) {
            if (lead > 0) read(size - lead, lead, buf);
            if (trail > 0) read(0, trail, buf + end);
        } else if (end > lead) {
            std::fill_n(buf, lead, buf[lead]);
            std::fill_n(buf + end, trail, buf[end - 1]);
        }
    }
    // The same rule for the coordinate across the line. With a size of 100, -3 becomes 97 when
    // wrapping and 0 when not. It moves by one size only, so the position may not lie further out
    // than that.
    int32_t Across(int32_t at, int32_t size) const {
        if (at >= 0 && at < size) return at;
        return wraps_ ? at + (at < 0 ? size : -size) : std::clamp(at, 0, size - 1);
    }

    // Only colour kinds go through Extended(); the others must ask for positions inside the
    // rectangle, which Convolve() ensures by giving them no margin.
    void GetRow(IPictureDatabase* from, int32_t row, int32_t col, int32_t count, uint32_t* buf) {
        if (kind_ == Kind::mask) return from->pb_get_mask(row, col, count, buf, 0, false);
        if (kind_ != Kind::colour) return from->pb_get(row, col, count, buf);
        Extended(col, count, width_, buf,
                 [&](int32_t c, int32_t n, uint32_t* to) { from->pb_get(Across(row, height_), c, n, to); });
    }
    void GetColumn(IPictureDatabase* from, int32_t row, int32_t col, int32_t count, uint32_t* buf) {
        if (kind_ == Kind::mask) return from->pb_get_mask_column(row, col, count, buf, 0);
        if (kind_ != Kind::colour) return from->pb_get_column(row, col, count, buf);
        Extended(row, count, height_, buf,
                 [&](int32_t r, int32_t n, uint32_t* to) { from->pb_get_column(r, Across(col, width_), n, to); });
    }
    // The rectangle's part of a row or column.
    void PutRow(IPictureDatabase* to, int32_t row, const uint32_t* buf) {
        if (kind_ == Kind::mask)
            to->pb_put_mask(row, r_.left, Width(), buf, 0, false);
        else
            to->pb_put(row, r_.left, Width(), buf);
    }
    // Margin columns beyond the picture are filtered but not stored, because the row pass makes up
    // such positions through Extended().
    void PutColumn(IPictureDatabase* to, int32_t col, const uint32_t* buf) {
        if (kind_ == Kind::mask)
            to->pb_put_mask_column(r_.top, col, Height(), buf, 0);
        else if (col >= 0 && col < width_)
            to->pb_put_column(r_.top, col, Height(), buf);
    }

    void FilterLine(int32_t length, int32_t spacing) {
        // What stands in for neighbours beyond the line: clear pixels for the weighted kind, so
        // that edges fade out, and the end's own pixel otherwise. For colours this touches only
        // the margin, which the caller drops.
        const uint32_t *in = in_.get(), first = kind_ == Kind::weighted ? kClearPixel : in[0],
                       last = kind_ == Kind::weighted ? kClearPixel : in[length - 1];
        // Reads one buffer and writes the other, as the unfiltered pixel is needed again, spacing
        // steps later. Bytes outside the mask pass through unchanged.
        for (int32_t i = 0; i < length; ++i) {
            const uint32_t before = i < spacing ? first : in[i - spacing];
            const uint32_t after = i + spacing >= length ? last : in[i + spacing];
            out_[i] = kind_ == Kind::weighted ? PixelAvg121(before, in[i], after)
                                              : (Average121(before, in[i], after) & bytes_) | (in[i] & ~bytes_);
        }
    }

    void Convolve(int32_t spacing, int32_t weight, bool blend, const StageProgress& progress) {
        // Colours look beyond the rectangle as far as the kernel reaches; the others end with it.
        const int32_t margin = kind_ == Kind::colour ? spacing : 0;
        const float step = 1.0f / static_cast<float>(Width() + 2 * margin + Height());
        float done = 0;
        const auto report = [&] {
            progress.Report(done);
            done += step;
        };
        // The margin columns are filtered as well, so that the row pass finds neighbours that have
        // been through the column pass.
        for (int32_t c = r_.left - margin; c < r_.right + margin; ++c) {
            GetColumn(target_, r_.top - margin, c, Height() + 2 * margin, in_.get());
            FilterLine(Height() + 2 * margin, spacing);
            PutColumn(work_, c, out_.get() + margin);
            report();
        }
        // Rows are read from the work database alone, so storing a finished row in the target does
        // not affect the rows after it.
        for (int32_t y = r_.top; y < r_.bottom; ++y) {
            GetRow(work_, y, r_.left - margin, Width() + 2 * margin, in_.get());
            FilterLine(Width() + 2 * margin, spacing);
            uint32_t* row = out_.get() + margin;
            // The target's row still holds what it was before this pass, since the columns went to
            // the work database. It must be read before PutRow() replaces it; in_ is free again
            // once FilterLine() is done.
            if (blend) {
                GetRow(target_, y, r_.left, Width(), in_.get());
                for (int32_t i = 0; i < Width(); ++i)
                    row[i] = kind_ == Kind::weighted ? MixWeighted(in_[i], row[i], weight)
                                                     : ByBytes(bytes_, in_[i], row[i], [weight](int32_t a, int32_t b) {
                                                           return Mix(a, b, weight);
                                                       });
            }
            PutRow(target_, y, row);
            report();
        }
    }

    Kind kind_;
    uint32_t bytes_;
    // Counted copies, so the databases outlast the caller's handles if those are released
    // meanwhile.
    const picture_database target_, work_;
    const Rect r_;
    const SoftenLevels levels_;
    int32_t height_ = 0, width_ = 0;
    bool wraps_ = false;
    std::unique_ptr<uint32_t[]> in_, out_;
};

void RunSoften(Filter filter, float radius, ProgressCallback callback) {
    // A radius of 0 changes nothing and reports no progress.
    if (radius == 0 || !filter.Ready()) return;
    StageProgress progress(callback, filter.Passes());
    filter.Soften(progress);
}

void RunHighpass(Filter filter, const picture_database& backup, uint32_t bytes, float radius,
                 ProgressCallback callback) {
    if (radius == 0 || !filter.Ready() || !backup.valid()) return;
    // Two stages more than the softening has: the backup before it and the combination after it.
    StageProgress progress(callback, filter.Passes() + 2);
    filter.BackUp(backup, progress);
    filter.Soften(progress);
    // Where the softened value equals the original the result is 128. An original of 200 over a
    // softened 150 gives 178, and 10 over 200 is cut to 0.
    filter.Combine(backup, bytes, progress, [](int32_t o, int32_t s) { return std::clamp(o - s + 128, 0, 255); });
}

void RunSharpen(Filter filter, const picture_database& backup, uint32_t bytes, float radius, float highlight,
                float shadow, ProgressCallback callback) {
    if (radius == 0 || !filter.Ready() || !backup.valid()) return;
    // Strengths in 65536ths: 1.5 becomes 98304.
    const int64_t light = Truncate(highlight * 65536.0 + 0.5), dark = Truncate(shadow * 65536.0 + 0.5);
    StageProgress progress(callback, filter.Passes() + 2);
    filter.BackUp(backup, progress);
    filter.Soften(progress);
    filter.Combine(backup, bytes, progress, [=](int32_t o, int32_t s) {
        const int64_t d = o - s;
        // Bytes above their softened value use the highlight strength, those below it the shadow
        // strength. With 1.5, 120 over 100 becomes 120 + 30 = 150; with 0.5, 100 over 120 becomes
        // 100 - 10 = 90. The 64-bit product leaves room for large strengths.
        return static_cast<int32_t>(std::clamp<int64_t>(o + (d * (d > 0 ? light : dark) >> 16), 0, 255));
    });
}

// Without top, the transparency goes through softening unchanged.
uint32_t ColourBytes(bool top) { return top ? kAll : kColourBits; }
} // namespace

void CPixelDatabase::Soften(picture* of, const picture_database& target, const picture_database& work, const Rect* r,
                            float radius, ProgressCallback callback, bool top) {
    RunSoften({Kind::colour, ColourBytes(top), of, target, work, *r, radius}, radius, callback);
}

// The rectangle counts mask values, four to a cell, because its rows and columns go through the
// mask functions.
void CPixelDatabase::SoftenUserMask(picture* of, const picture_database& target, const picture_database& work,
                                    const Rect* r, float radius, ProgressCallback callback) {
    RunSoften({Kind::mask, kMaskValue, of, target, work, *r, radius}, radius, callback);
}

void CPixelDatabase::SoftenAlpha(picture* of, const picture_database& target, const picture_database& work,
                                 const Rect* r, float radius, ProgressCallback callback) {
    RunSoften({Kind::alpha, kTopBits, of, target, work, *r, radius}, radius, callback);
}

void CPixelDatabase::MaskedSoften(picture* of, const picture_database& target, const picture_database& work,
                                  const Rect* r, float radius, ProgressCallback callback) {
    // The byte mask has no effect for this kind, which computes whole pixels. Opaque pixels at the
    // rectangle's edge take in clear ones from outside: with two opaque pixels and one clear, the
    // transparency becomes 257 >> 2 = 64.
    RunSoften({Kind::weighted, kAll, of, target, work, *r, radius}, radius, callback);
}

void CPixelDatabase::Highpass(picture* of, const picture_database& target, const picture_database& work,
                              const picture_database& backup, const Rect* r, float radius, ProgressCallback callback,
                              bool top) {
    RunHighpass({Kind::colour, ColourBytes(top), of, target, work, *r, radius}, backup, ColourBytes(top), radius,
                callback);
}

void CPixelDatabase::HighpassUserMask(picture* of, const picture_database& target, const picture_database& work,
                                      const picture_database& backup, const Rect* r, float radius,
                                      ProgressCallback callback) {
    RunHighpass({Kind::mask, kMaskValue, of, target, work, *r, radius}, backup, kMaskValue, radius, callback);
}

void CPixelDatabase::HighpassAlpha(picture* of, const picture_database& target, const picture_database& work,
                                   const picture_database& backup, const Rect* r, float radius,
                                   ProgressCallback callback) {
    RunHighpass({Kind::alpha, kTopBits, of, target, work, *r, radius}, backup, kTopBits, radius, callback);
}

void CPixelDatabase::Sharpen(picture* of, const picture_database& target, const picture_database& work,
                             const picture_database& backup, const Rect* r, float radius, float highlight, float shadow,
                             bool red, bool green, bool blue, ProgressCallback callback, bool top) {
    // Softening covers all three colours whatever is chosen here. With red alone the mask is
    // 0xFF0000, and Combine() brings green and blue back from the backup.
    const uint32_t sharpened = (red ? 0xFF0000 : 0) | (green ? 0xFF00 : 0) | (blue ? 0xFF : 0) | (top ? kTopBits : 0);
    RunSharpen({Kind::colour, ColourBytes(top), of, target, work, *r, radius}, backup, sharpened, radius, highlight,
               shadow, callback);
}

void CPixelDatabase::SharpenUserMask(picture* of, const picture_database& target, const picture_database& work,
                                     const picture_database& backup, const Rect* r, float radius, float highlight,
                                     float shadow, ProgressCallback callback) {
    RunSharpen({Kind::mask, kMaskValue, of, target, work, *r, radius}, backup, kMaskValue, radius, highlight, shadow,
               callback);
}

void CPixelDatabase::SharpenAlpha(picture* of, const picture_database& target, const picture_database& work,
                                  const picture_database& backup, const Rect* r, float radius, float highlight,
                                  float shadow, ProgressCallback callback) {
    // The colours stay as they were: kTopBits leaves them out of the softening and again out of
    // the combination.
    RunSharpen({Kind::alpha, kTopBits, of, target, work, *r, radius}, backup, kTopBits, radius, highlight, shadow,
               callback);
}

int16_t CPixelDatabase::SoftenSidebearing(float radius) {
    if (radius == 0) return 0;
    // A quarter more than the radius, rounded down, plus one: 2 gives 2.5 and so 3, while 4 gives
    // exactly 5 and so 6.
    return Truncate<int16_t>(std::floor(static_cast<float>(radius + radius * 0.25)) + 1);
}
