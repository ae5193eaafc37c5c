/*
 * Keeps reduced copies of every cell of a source picture in one shared database and samples the
 * level nearest to the wanted reduction. Create only plans the layout and makes the database;
 * Update then fills it level by level, each from the one before, and has to run again after the
 * source changes. Level 0 is not stored but read from the source itself, whose pointer is kept and
 * must stay usable. Where there is no levels database, Update does nothing and MipSample falls
 * back on level 0.
 */
#include "RIPLib/Source/Raster/MipPyramid.h"

#include "RIPLib/Source/Raster/LayerSampling.h"

#include <algorithm>
#include <vector>

namespace {
constexpr int32_t kLargestSide = 32767;

// The floor of the average of four pixels, in all bytes at once.
uint32_t Average(const uint32_t p[4]) {
    // The two low bits of each byte are summed apart from the upper six, so no byte carries into
    // the next: at most 12 and 252. For 255, 255, 255 and 254 the parts are 11 >> 2 = 2 and 252,
    // together 254.
    constexpr uint32_t kLow = 0x03030303;
    uint32_t low = 0, high = 0;
    for (int i = 0; i < 4; ++i) {
        low += p[i] & kLow;
        high += (p[i] & ~kLow) >> 2;
    }
    return ((low & ~kLow) >> 2) + high;
}

// Clear pixels give no colour.
uint32_t AverageByCoverage(const uint32_t p[4], bool inverted) {
    const uint32_t flip = inverted ? 0 : 255;
    uint32_t sum = 0, red = 0, green = 0, blue = 0;
    for (int i = 0; i < 4; ++i) {
        // Turns the top byte into coverage: as it stands when the mask is inverted, otherwise 255
        // minus it.
        const uint32_t a = p[i] >> 24 ^ flip;
        sum += a;
        red += (p[i] >> 16 & 0xFF) * a;
        green += (p[i] >> 8 & 0xFF) * a;
        blue += (p[i] & 0xFF) * a;
    }
    // Four clear pixels stay clear, and the divisions below never meet a zero sum.
    if (sum == 0) return flip << 24;
    // One opaque pixel with red 200 beside three clear ones, not inverted: the sum is 255, red
    // stays 200, and the top byte is 63 ^ 255 = 192.
    return (sum >> 2 ^ flip) << 24 | red / sum << 16 | green / sum << 8 | blue / sum;
}
} // namespace

void Mip::Destroy() {
    levels_.release();
    count_ = 0;
}

void Mip::Create(picture* source, bool weighted, int32_t across, int32_t down) {
    Destroy();
    source_ = source;
    weighted_ = weighted;
    across_ = across;
    down_ = down;
    const PictureView view = ViewOf(source);
    if (across < 1 || down < 1 || view.width < across || view.height < down) return;

    int32_t w = view.width / across, h = view.height / down, next_row = 0;
    // The extents are halved exactly while the stored sizes round up. A cell 5 wide has extents 5,
    // 2.5, 1.25 and 0.625, and widths 5, 3, 2 and 1 before the spare column.
    int32_t extent_x = w << 16, extent_y = h << 16;
    for (int k = 0; k < kMostLevels; ++k) {
        const int32_t spare = k == 0 ? 0 : 1; // one more column and row, for the samples between pixels
        level_[k] = {next_row, w + spare, h + spare, extent_x, extent_y};
        // Level 0 takes no rows here, so level 1 starts at row 0 of the band.
        if (k > 0) next_row += level_[k].height;
        extent_x >>= 1;
        extent_y >>= 1;
        count_ = k + 1;
        if (w == 1 && h == 1) break;
        w = (w + 1) >> 1;
        h = (h + 1) >> 1;
    }
    if (count_ < 2) return;

    const int32_t cells = across * down;
    // Level 1 is the widest stored level, so a band that holds it for these cells holds the
    // smaller ones too.
    cells_in_band_ = std::min(cells, kLargestSide / level_[1].width);
    band_height_ = next_row;
    const int32_t bands = (cells + cells_in_band_ - 1) / cells_in_band_;
    levels_width_ = cells_in_band_ * level_[1].width;
    levels_height_ = bands * band_height_;
    // Too many cells: level 0 has to serve.
    if (levels_height_ > kLargestSide) return;
    picture_database::new_database(levels_, nullptr, levels_width_, levels_height_, 0xFFFFFFFF, kPixelData, false, 0,
                                   0);
}

CRect Mip::LevelRect(int32_t level, int32_t cell) const {
    const Level& l = level_[level];
    // Within a band all cells' level 1 comes first, then all cells' level 2, packed by that
    // level's own width. With cells of 5 by 5 in a single band, level 2 of cell 3 starts at row 4,
    // column 9.
    const int32_t top = level == 0 ? cell / across_ * l.height : cell / cells_in_band_ * band_height_ + l.row;
    const int32_t left = (level == 0 ? cell % across_ : cell % cells_in_band_) * l.width;
    return CRect(top, left, top + l.height, left + l.width);
}

// The levels repeat as their source does.
PictureView Mip::LevelsView(const PictureView& source) const {
    PictureView view;
    // Create makes no database beyond 32767 either way, so the sizes fit 16 bits.
    view.width = static_cast<int16_t>(levels_width_);
    view.height = static_cast<int16_t>(levels_height_);
    view.wrap_on = source.wrap_on;
    view.wrap_kind = source.wrap_kind;
    view.wrap_shift = source.wrap_shift;
    view.color = levels_;
    view.floating = source.floating;
    view.mask_inverted = source.mask_inverted;
    return view;
}

void Mip::UpdateAll(const Rect* changed) {
    for (int32_t cell = 0; cell < across_ * down_; ++cell)
        Update(changed, cell);
}

void Mip::Update(const Rect* changed, int32_t cell) {
    if (!levels_.valid()) return;
    const CRect whole = LevelRect(0, cell);
    // The rectangle is in source pixels. A change that touches the cell anywhere recomputes all
    // its levels.
    if (changed && whole.Outside(CRect(changed->top, changed->left, changed->bottom, changed->right))) return;
    const PictureView source = ViewOf(source_), levels = LevelsView(source);
    for (int32_t k = 1; k < count_; ++k)
        ComputeLevel(source, levels, k, cell);
}

void Mip::ComputeLevel(const PictureView& source, const PictureView& levels, int32_t level, int32_t cell) {
    const CRect from = LevelRect(level - 1, cell), to = LevelRect(level, cell);
    // From level 2 on, reading and writing share one database, but the two levels lie in different
    // rows.
    const PictureView& view = level == 1 ? source : levels;
    // The region ends at the exact extent, without the spare column and row, so that repetition
    // starts at the cell's true edge.
    const FixRect region{from.left << 16, from.top << 16, (from.left << 16) + level_[level - 1].extent_x,
                         (from.top << 16) + level_[level - 1].extent_y};
    // The shift between repetitions shrinks with the level that is read.
    const Fixed offset = (source.wrap_shift * 65536) >> (level - 1);

    const auto average = [&](const uint32_t pixels[4]) {
        return weighted_ ? AverageByCoverage(pixels, source.mask_inverted) : Average(pixels);
    };
    // Away from the far edges the four pixels lie side by side.
    const auto pairs = [](int32_t start, Fixed end) { return std::max(((end - 1) >> 16) - start + 1, 0) / 2; };
    const int32_t columns = std::min(pairs(from.left, region.right), to.Width());
    const int32_t rows = pairs(from.top, region.bottom);
    std::vector<uint32_t> row(to.Width()), upper(2 * columns), lower(2 * columns);
    for (int32_t r = 0; r < to.Height(); ++r) {
        int32_t c = 0;
        if (r < rows) {
            view.color->pb_get(from.top + 2 * r, from.left, 2 * columns, upper.data());
            view.color->pb_get(from.top + 2 * r + 1, from.left, 2 * columns, lower.data());
            for (; c < columns; ++c) {
                const uint32_t pixels[] = {upper[2 * c], upper[2 * c + 1], lower[2 * c], lower[2 * c + 1]};
                row[c] = average(pixels);
            }
        }
        for (; c < to.Width(); ++c) {
            // Zeros stand in when the sampler cannot get a tile and leaves the pixels alone.
            uint32_t pixels[4] = {};
            uint16_t fx, fy;
            // The centre of the first pixel selects it and its right and lower neighbours; the
            // fractions are not used.
            const Fixed x = ((from.left + 2 * c) << 16) + 0x8000, y = ((from.top + 2 * r) << 16) + 0x8000;
            pb_get_tmap_neighborhood(view, kColorPlane, x, y, pixels, pixels + 2, fx, fy, &region, offset);
            row[c] = average(pixels);
        }
        levels_->pb_put(to.top + r, to.left, to.Width(), row.data());
    }
}

uint32_t Mip::MipSample(Fixed x, Fixed y, Fixed level, int32_t cell) {
    const PictureView source = ViewOf(source_);
    const int32_t last = levels_.valid() ? count_ - 1 : 0;
    // Rounds to the nearest level: 1.4 takes level 1 and 1.5 takes level 2.
    const int32_t nearest = std::clamp((level + 0x8000) >> 16, 0, last);
    clip_pixel_coords(source, x, y, nullptr, 0);
    const CRect rect = LevelRect(nearest, cell);
    const PictureView view = nearest == 0 ? source : LevelsView(source);
    // The half pixel makes whole positions hit pixel centres. On level 1, x = 6.0 gives the centre
    // of pixel 3, while 7.0 gives 4.0, halfway between pixels 3 and 4; near the far edge this
    // reaches the spare column.
    const Fixed h = (x >> nearest) + 0x8000 + (rect.left << 16), v = (y >> nearest) + 0x8000 + (rect.top << 16);
    return weighted_ ? pb_get_tmap_alpha_transparent(view, h, v) : pb_get_tmap_alpha(view, h, v);
}
