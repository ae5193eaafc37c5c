#include "Source/FileIO/Gif/Quantise.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int kBits = 5, kCells = 1 << kBits, kCellSize = 256 / kCells;

size_t CellAt(int red, int green, int blue) { return static_cast<size_t>((red * kCells + green) * kCells + blue); }

// Where a colour lies in a space in which distances are as large as they look.
std::array<float, 3> Uvw(const std::array<float, 3>& rgb) {
    const auto [r, g, b] = rgb;
    const float x = 0.476f * r + 0.299f * g + 0.175f * b, y = 0.262f * r + 0.656f * g + 0.082f * b,
                z = 0.02f * r + 0.161f * g + 0.909f * b;
    const float sum = x + 15 * y + 3 * z;
    const float u = sum < 0.001f ? 0 : 4 * x / sum, v = sum < 0.001f ? 0 : 6 * y / sum;
    const float light = std::cbrt(y);
    return {(2 * light + 0.6f) * u, (2 * light + 0.6f) * v, 2 * light};
}

} // namespace

struct ColourHistogram::Box {
    std::array<int, 3> low{}, high{kCells - 1, kCells - 1, kCells - 1}; // cells on each axis
    uint32_t pixels = 0;
    int axis = -1; // on which it is best split; none for a single cell
    double cost = 0;
};

ColourHistogram::ColourHistogram() : cells(size_t{kCells} * kCells * kCells) {}

void ColourHistogram::Add(std::span<const uint32_t> pixels) {
    for (const uint32_t pixel : pixels) {
        uint16_t& cell =
            cells[CellAt(static_cast<int>(pixel >> 19 & 31), static_cast<int>(pixel >> 11 & 31), pixel >> 3 & 31)];
        if (cell == UINT16_MAX) continue;
        ++cell;
        ++total;
    }
}

uint32_t ColourHistogram::PixelsIn(const Box& box) const {
    uint32_t sum = 0;
    for (int red = box.low[0]; red <= box.high[0]; ++red)
        for (int green = box.low[1]; green <= box.high[1]; ++green)
            for (int blue = box.low[2]; blue <= box.high[2]; ++blue)
                sum += cells[CellAt(red, green, blue)];
    return sum;
}

uint32_t ColourHistogram::Slice(Box box, int axis, int cell) const {
    box.low[axis] = box.high[axis] = cell;
    return PixelsIn(box);
}

// Takes away what holds no pixels.
void ColourHistogram::Squeeze(Box& box) const {
    for (int axis = 0; axis < 3 && box.pixels > 0; ++axis) {
        while (Slice(box, axis, box.low[axis]) == 0)
            ++box.low[axis];
        while (Slice(box, axis, box.high[axis]) == 0)
            --box.high[axis];
    }
}

// Boxes come first that hold many pixels of colours that look different.
void ColourHistogram::Weigh(Box& box) const {
    double sum = 0, product = 1, best = -1, chosen = 0;
    box.axis = -1;
    for (int axis = 0; axis < 3; ++axis) {
        const int low = box.low[axis], high = box.high[axis];
        double inner = 0;
        if (low < high) {
            const uint32_t first = Slice(box, axis, low);
            const uint32_t last = high - low > 1 ? Slice(box, axis, high) : box.pixels - first;
            inner = box.pixels - std::max(first, last);
            std::array<float, 3> from{}, to{};
            for (int i = 0; i < 3; ++i)
                from[i] = to[i] = static_cast<float>((box.low[i] + box.high[i]) * kCellSize) / 510;
            from[axis] = static_cast<float>(low * kCellSize) / 255;
            to[axis] = static_cast<float>(high * kCellSize) / 255;
            const auto a = Uvw(from), b = Uvw(to);
            const double score = inner * std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
            if (score > best) {
                best = score;
                chosen = inner;
                box.axis = axis;
            }
        }
        sum += inner;
        product *= inner;
    }
    box.cost = sum + chosen + std::floor(std::min<double>(total, std::sqrt(product)));
}

// Leaves the lower half in the box.
bool ColourHistogram::Split(Box& box, Box& rest) const {
    const int axis = box.axis;
    if (axis < 0) return false;
    int last = box.low[axis];
    uint32_t below = 0, slice = Slice(box, axis, last);
    while (below + slice <= box.pixels / 2 && last + 1 < box.high[axis]) {
        below += slice;
        slice = Slice(box, axis, ++last);
    }
    rest = box;
    box.high[axis] = last;
    rest.low[axis] = last + 1;
    box.pixels = below + slice;
    rest.pixels -= box.pixels;
    for (Box* half : {&box, &rest}) {
        Squeeze(*half);
        Weigh(*half);
    }
    return true;
}

uint32_t ColourHistogram::ColourOf(const Box& box) const {
    if (std::ranges::all_of(box.low, [](int cell) { return cell == 0; })) return 0;
    if (std::ranges::all_of(box.high, [](int cell) { return cell == kCells - 1; })) return 0xFFFFFF;
    double sums[3] = {};
    for (int red = box.low[0]; red <= box.high[0]; ++red)
        for (int green = box.low[1]; green <= box.high[1]; ++green)
            for (int blue = box.low[2]; blue <= box.high[2]; ++blue) {
                const uint32_t pixels = cells[CellAt(red, green, blue)];
                // One colour that stands out is kept as it is.
                constexpr int kMiddle = kCellSize / 2;
                if (pixels > box.pixels * uint64_t{4} / 10)
                    return static_cast<uint32_t>((red * kCellSize + kMiddle) << 16 |
                                                 (green * kCellSize + kMiddle) << 8 | (blue * kCellSize + kMiddle));
                sums[0] += red * double{1} * pixels;
                sums[1] += green * double{1} * pixels;
                sums[2] += blue * double{1} * pixels;
            }
    uint32_t colour = 0;
    for (const double sum : sums)
        colour = colour << 8 | static_cast<uint32_t>(std::min(255.0, sum / box.pixels * 255 / (kCells - 1) + 0.5));
    return colour;
}

std::vector<uint32_t> ColourHistogram::ChooseColours(int count) const {
    std::vector<Box> boxes(1);
    boxes[0].pixels = total;
    if (total == 0) return {0};
    Squeeze(boxes[0]);
    Weigh(boxes[0]);
    while (static_cast<int>(boxes.size()) < count) {
        const auto next =
            std::ranges::max_element(boxes, {}, [](const Box& box) { return std::pair(box.axis >= 0, box.cost); });
        Box rest;
        if (!Split(*next, rest)) break;
        boxes.insert(next + 1, rest);
    }
    std::vector<uint32_t> colours;
    for (const Box& box : boxes)
        colours.push_back(ColourOf(box));
    return colours;
}

// Each colour spreads from its own cell until it meets others.
IndexedColours::IndexedColours(std::vector<uint32_t> given)
    : colours(std::move(given)), nearest(size_t{kCells} * kCells * kCells) {
    std::vector<bool> taken(nearest.size());
    std::vector<std::array<int, 3>> queue;
    const auto take = [&](int red, int green, int blue, uint8_t index) {
        if (std::min({red, green, blue}) < 0 || std::max({red, green, blue}) >= kCells) return;
        const size_t cell = CellAt(red, green, blue);
        if (taken[cell]) return;
        taken[cell] = true;
        nearest[cell] = index;
        queue.push_back({red, green, blue});
    };
    for (size_t i = 0; i < colours.size(); ++i)
        take(static_cast<int>(colours[i] >> 19 & 31), static_cast<int>(colours[i] >> 11 & 31),
             static_cast<int>(colours[i] >> 3 & 31), static_cast<uint8_t>(i));
    for (size_t i = 0; i < queue.size(); ++i) {
        const auto [red, green, blue] = queue[i];
        const uint8_t index = nearest[CellAt(red, green, blue)];
        for (const int step : {-1, 1}) {
            take(red, green + step, blue, index);
            take(red, green, blue + step, index);
        }
        for (const int step : {-1, 1})
            take(red + step, green, blue, index);
    }
}

uint8_t IndexedColours::Find(uint32_t red, uint32_t green, uint32_t blue) const {
    return nearest[(red * kCells + green) * kCells + blue];
}

Ditherer::Ditherer(const IndexedColours& colours, size_t width) : colours(colours) {
    for (Errors& row : rows)
        row.fill(std::vector<int>(width + 2));
}

// Channels count to 4096 here. Most of what a pixel lacks goes to its neighbours on the right and below.
void Ditherer::Convert(std::span<const uint32_t> pixels, uint8_t* indices) {
    constexpr int kScale = 16, kShift = 12 - kBits, kMostError = 6144 >> kBits;
    auto& [here, next, after] = rows;
    for (size_t x = 0; x < pixels.size(); ++x) {
        uint32_t cell[3];
        int wanted[3];
        for (int i = 0; i < 3; ++i) {
            wanted[i] = here[i][x + 1] + kScale * static_cast<int>(pixels[x] >> (16 - 8 * i) & 255);
            cell[i] = static_cast<uint32_t>(std::clamp(wanted[i] >> kShift, 0, kCells - 1));
        }
        indices[x] = colours.Find(cell[0], cell[1], cell[2]);
        const uint32_t colour = colours.All()[indices[x]];
        for (int i = 0; i < 3; ++i) {
            const int error = std::clamp(wanted[i] - kScale * static_cast<int>(colour >> (16 - 8 * i) & 255),
                                         -kMostError, kMostError);
            const int quarter = error >> 2;
            next[i][x] += error * 7 / 32;
            here[i][x + 2] += quarter;
            next[i][x + 1] += quarter;
            next[i][x + 2] += quarter >> 1;
            after[i][x + 2] += quarter >> 1;
        }
    }
    for (std::vector<int>& errors : here)
        std::ranges::fill(errors, 0);
    std::rotate(rows, rows + 1, rows + 3);
}
