/*
 * Lights the picture as if it were a surface whose heights come from paper, lightness or a mask. A
 * height reader fills one row at a time, Slopes keeps two neighbouring rows, and shade() turns
 * their differences into normals for the light. Without softening the reader takes heights
 * straight from the source. With it, the heights are first stored in a temporary plane and blurred
 * there, and a second reader fetches them for the same shade(). Heights are read twice when the
 * mean slope has to be measured, so a reader must be able to start again at the top.
 */
#include "Source/ToneEffects/SurfaceRelief.h"

#include "Platform/Basics/Rounding.h"
#include "Source/Core/Rectangles.h"
#include "Source/Distortion/BoxBlur.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/ToneEffects/EffectSources.h"

#include <utility>

namespace {

constexpr ProgressTitle kMeasuring{94}, kShading{95}, kSoftening{101};
constexpr int16_t kLuminance = 2, kBeforeMasks = 3;

// One more than the rectangle is wide, for the slope at its last pixel.
using Heights = std::vector<int16_t>;
using HeightReader = std::function<void(int row, Heights&)>;

// A picture that repeats goes on at its other side.
int row_within(const picture& p, int row) { return row >= 0 ? row : p.wrap_on ? p.height - 1 : 0; }

// Masks are numbered from 3, so choice 5 is mask 2. A choice for which there is no mask falls back
// to paper.
EffectSource source_of(int16_t choice) {
    if (choice == kLuminance) return EffectSource::kLuminance;
    EffectSource mask = EffectSource::Mask(choice - kBeforeMasks);
    return mask.kind() == EffectSource::kNone ? EffectSource(EffectSource::kPaper) : mask;
}

class SourceHeights {
public:
    SourceHeights(const EffectPass& pass, const surface_settings& settings)
        : pass_(pass), source_(source_of(settings.source)), inverted_(settings.inverted),
          part_(part_that_goes_on(pass, soften_sidebearing(settings.soften) + 1)) {}

    // The row may lie one above the area, even at -1. Paper needs none of the edge handling below.
    void operator()(int row, Heights& heights) {
        const picture& p = *pass_.target;
        const bool paper = source_.kind() == EffectSource::kPaper;
        const int count = static_cast<int>(heights.size());
        row = row_within(p, row);
        if (paper) return Read(row, pass_.area.left, heights);
        Read(std::clamp<int>(row, part_.top, part_.bottom - 1), pass_.area.left, heights);
        // Outside `part_` the nearest height is repeated, so that its border makes no slope. With
        // the area starting at 10, the part from 14 to 50 and 61 heights, cells 0 to 3 copy cell 4
        // and cells 40 to 60 copy cell 39. The limits keep at least one cell to copy from.
        const int first = std::clamp(part_.left - pass_.area.left, 0, count - 1),
                  end = std::clamp(part_.right - pass_.area.left, first + 1, count);
        std::fill_n(heights.begin(), first, heights[first]);
        std::fill(heights.begin() + end, heights.end(), heights[end - 1]);
        // The extra cell lies past the right edge of a repeating picture, so it takes the height
        // of column 0.
        if (p.wrap_on && pass_.area.left + count > p.width) Read(row, 0, std::span(heights).last(1));
    }

private:
    void Read(int row, int left, std::span<int16_t> heights) {
        EffectPass from = pass_;
        from.area.left = static_cast<int16_t>(left);
        const bool paper = source_.kind() == EffectSource::kPaper;
        pixels_.resize(heights.size());
        if (!paper)
            read_wet_combined(from.target, {false, row, left, static_cast<int>(pixels_.size())}, pixels_.data());
        // Paper counts the other way round from the other sources. A value of 200 becomes 200, or
        // 55 when inverted; from paper it becomes 55, or -55 when inverted. Negative heights do no
        // harm, as only differences are used.
        const int sign = paper != inverted_ ? -1 : 1, base = paper ? -255 * sign : inverted_ ? 255 : 0;
        std::ranges::transform(source_.Row(from, row, pixels_), heights.begin(),
                               [=](uint8_t value) { return static_cast<int16_t>(base + sign * value); });
    }

    EffectPass pass_;
    EffectSource source_;
    bool inverted_;
    Rect part_;
    std::vector<uint32_t> pixels_;
};

// Holds a row of heights and the one above it.
struct Slopes {
    // Held by reference, so the reader must outlive this.
    const HeightReader& read;
    Heights row, above;

    Slopes(const EffectPass& pass, const HeightReader& reader) : read(reader), row(pass.width() + 1), above(row) {
        // The row above the area goes into `row`, and the first Next() moves it to `above`.
        read(pass.area.top - 1, row);
    }
    // Must be called for consecutive rows from the top of the area; a skipped row would make `up`
    // compare rows that do not touch.
    void Next(int y) {
        row.swap(above);
        read(y, row);
    }
    int across(size_t i) const { return row[i + 1] - row[i]; }
    int up(size_t i) const { return above[i] - row[i]; }
};

// Of how many pixels the mean slope is taken. Around a layer's paint lies flat paper, as it would on the canvas.
double measured_pixels(const EffectPass& pass, const surface_settings& settings) {
    const double own = double(pass.height()) * pass.width();
    const Rect page = pass.doc->whole();
    const bool on_page = pass.on_layer() && !pass.preview && !pass.doc->selection_active;
    // A layer of 100 by 100 on a page of 200 by 300 is divided by 60000 pixels, not 10000, so its
    // mean slope is lower and its relief comes out stronger.
    return settings.source == kLuminance && on_page ? std::max(own, double(page.bottom) * page.right) : own;
}

std::optional<float> mean_slope(const EffectPass& pass, const HeightReader& heights, double pixels) {
    const EffectProgress progress(pass, kMeasuring);
    Slopes slopes(pass, heights);
    double total = 0;
    for (int y = pass.area.top; y < pass.area.bottom; ++y) {
        slopes.Next(y);
        // Summed by row as a float and then added to a double, so small slopes are not lost in a
        // large total.
        float sum = 0;
        for (int i = 0; i < pass.width(); ++i)
            sum += std::sqrt(static_cast<float>(slopes.across(i) * slopes.across(i) + slopes.up(i) * slopes.up(i)));
        total += sum;
        if (!progress.Report(double(y + 1 - pass.area.top) / pass.height())) return {};
    }
    // A flat surface gets a tiny slope instead of zero, which keeps the division in shade()
    // finite. An empty answer means that the user stopped.
    return total > 0 ? static_cast<float>(total / pixels) : 1e-10f;
}

void emap_line(float scale, const Slopes& slopes, const CEmap& light, const photvecent& material,
               std::span<uint32_t> pixels) {
    for (size_t i = 0; i < pixels.size(); ++i) {
        const float x = static_cast<float>(slopes.across(i)) * scale, y = static_cast<float>(slopes.up(i)) * scale;
        // Scales the normal (x, y, 1) to a length of 4096; z is left out, as it follows from the
        // other two. With x = 0.75 and y = 0 the length is 1.25, so x becomes 2457.
        const float unit = 4096 / std::sqrt(x * x + y * y + 1);
        const CPixel pixel(pixels[i]);
        const int16_t normal[] = {Truncate<int16_t>(x * unit), Truncate<int16_t>(y * unit)};
        const int16_t colour[] = {int16_t(pixel.Red() * 16), int16_t(pixel.Green() * 16), int16_t(pixel.Blue() * 16)};
        pixels[i] = with_colour(pixels[i], light.xrender_shade(normal, material, colour));
    }
}

// Whatever the source, the relief gets a mean slope of a quarter of the amount.
bool shade(const EffectPass& pass, const surface_settings& settings, const CEmap& light, const HeightReader& heights) {
    // A slope given in the settings is used as it is and saves the measuring pass.
    const std::optional<float> slope =
        settings.slope != 0 ? settings.slope : mean_slope(pass, heights, measured_pixels(pass, settings));
    if (!slope) return false;
    // With a measured slope of 5 and an amount of 100 the scale is 0.05, which brings that slope
    // to 0.25.
    const auto scale = static_cast<float>(0.25 / *slope * (settings.amount / 100.0));
    const photvecent material{.picture = settings.diffuse, .shine = settings.specular, .refl = settings.reflection};
    // Starts afresh above the area, since measuring has run its own Slopes down to the bottom. The
    // rows below must then arrive in order.
    Slopes slopes(pass, heights);
    return change_rows(pass, kShading, [&](int row, std::span<uint32_t> pixels) {
        slopes.Next(row);
        emap_line(scale, slopes, light, material, pixels);
    });
}

// --- Softened heights. They are kept in the picture's spare plane, 64 times as large so that the blur keeps its
// digits.

class SparePlane {
public:
    explicit SparePlane(picture& p)
        : picture_(p), before_(std::exchange(p.mosaic_plane, scratch_plane(p, kLongData))) {}
    // Puts the former plane back on every way out, including a stop halfway.
    ~SparePlane() { picture_.mosaic_plane = before_; }

private:
    picture& picture_;
    picture_database before_;
};

// The largest height, 255, becomes 16320, which still fits the 16 bits into which it is read back.
constexpr int kHeightUnit = 64;

bool store_heights(const EffectPass& pass, const surface_settings& settings) {
    const EffectProgress progress(pass, kMeasuring);
    SourceHeights read(pass, settings);
    Heights heights(pass.width() + 1);
    std::vector<uint32_t> cells(heights.size());
    for (int y = pass.area.top; y < pass.area.bottom; ++y) {
        read(y, heights);
        std::ranges::transform(heights, cells.begin(), [](int height) { return height * kHeightUnit; });
        pass.target->mosaic_plane->pb_put(y, pass.area.left, pass.width(), cells.data());
        if (!progress.Report(double(y + 1 - pass.area.top) / pass.height())) return false;
    }
    return true;
}

// One box filter along the rows or the columns of a rectangle. Beyond the picture lies its other side, or the nearest
// height, so that its edge is no slope.
bool soften_lines(picture& p, const Rect& r, bool columns, int radius, bool wrap,
                  const std::function<bool(double)>& report) {
    const int size = columns ? p.height : p.width, first = columns ? r.top : r.left,
              count = (columns ? r.bottom : r.right) - first;
    const int from = columns ? r.left : r.top, to = columns ? r.right : r.bottom;
    // What has to be read from the plane: the whole line when it repeats, otherwise the part
    // within reach of the box.
    const int low = wrap ? 0 : std::max(0, first - radius), high = wrap ? size : std::min(size, first + count + radius);
    std::vector<uint32_t> stored(high - low), in(count + 2 * radius), out(in.size());
    for (int line = from; line < to; ++line) {
        columns ? p.mosaic_plane->pb_get_column(low, line, high - low, stored.data())
                : p.mosaic_plane->pb_get(line, low, high - low, stored.data());
        // `in` begins `radius` cells before the first one wanted. With a size of 100, position -3
        // reads cell 97 when the picture repeats, and the first stored cell when it does not.
        for (int i = 0, at = first - radius; i < std::ssize(in); ++i, ++at)
            in[i] = at >= low && at < high ? stored[at - low]
                    : wrap                 ? stored[(at % size + size) % size]
                    : at < low             ? stored.front()
                                           : stored.back();
        soften_1d(in.data(), out.data(), static_cast<int>(in.size()), 2 * radius + 1);
        // Skipping `radius` results lines the output up with `first` again and drops the margin,
        // where the box lacked neighbours.
        columns ? xpb_put_column(&p, p.height, p.width, first, line, count, &out[radius])
                : xpb_put(&p, p.height, p.width, line, first, count, &out[radius]);
        if (!report(double(line + 1 - from) / (to - from))) return false;
    }
    return true;
}

// Two boxes in each direction come near a bell.
bool soften_long(const EffectPass& pass, const Rect& area, const surface_settings& settings) {
    picture& p = *pass.target;
    // The radius is the whole part of a 16.16 number, and the second box has 71 percent of it: 10
    // gives 7. Below 3 there is no second box, and two passes are made instead of four.
    const int first = settings.soften >> 16, second = first >= 3 ? 71 * first / 100 : 0;
    const bool wrap = p.wrap_on && pass.area == p.whole();
    // Rows and columns take turns. Each area covers what later passes read: the last needs
    // `second` more rows above and below, the one before it `second` more columns on both sides,
    // and so on back to the first.
    const struct {
        Rect area;
        int radius;
    } passes[] = {{grown_within(area, second, first + second, p.whole()), first},
                  {grown_within(area, second, second, p.whole()), first},
                  {grown_within(area, 0, second, p.whole()), second},
                  {area, second}};
    const EffectProgress progress(pass, kSoftening);
    const int count = second ? 4 : 2;
    for (int i = 0; i < count; ++i)
        if (!soften_lines(p, passes[i].area, i % 2, passes[i].radius, wrap,
                          [&](double done) { return progress.Report((i + done) / count); }))
            return false;
    return true;
}

bool apply_surface_soften(const EffectPass& pass, const surface_settings& settings, const CEmap& light) {
    picture& p = *pass.target;
    // Must live until shade() has returned, because the reader below fetches its rows from this
    // plane.
    const SparePlane plane(p);
    const int margin = soften_sidebearing(settings.soften) + 1;
    EffectPass around = pass;
    around.area = grown_within(pass.area, margin, margin, p.whole());
    // Heights are stored with the margin that the boxes reach into. The softened area has one more
    // row above and below, as the first slope needs the row above.
    if (!store_heights(around, settings) || !soften_long(pass, grown_within(pass.area, 0, 1, p.whole()), settings))
        return false;
    const bool wrap = p.wrap_on && pass.area == p.whole();
    std::vector<uint32_t> cells(pass.width());
    return shade(pass, settings, light, [&](int row, Heights& heights) {
        // For the row above the top, a repeating picture gives its last row and any other its
        // first. The factor of 64 stays in the heights; a measured mean slope contains it too, so
        // it cancels.
        p.mosaic_plane->pb_get(wrap ? row_within(p, row) : std::max(row, 0), pass.area.left, pass.width(),
                               cells.data());
        std::ranges::transform(cells, heights.begin(), [](uint32_t cell) { return static_cast<int16_t>(cell); });
        // The extra cell is column 0 when the picture repeats; otherwise it copies its neighbour,
        // so the last pixel has no slope across.
        heights.back() = heights[wrap ? 0 : cells.size() - 1];
    });
}

} // namespace

bool apply_surface(const EffectPass& pass, const surface_settings& settings, const CEmap& light) {
    return settings.soften > 0 ? apply_surface_soften(pass, settings, light)
                               : shade(pass, settings, light, SourceHeights(pass, settings));
}
