/*
 * Builds papers that imitate a printer's screen, and runs the dialog that chooses one. Lattice
 * lays square cells over the pixels at a slant and numbers the places within a cell. levels_of
 * ranks these places by spot_value and spreads the levels evenly over the ranks, and make_halftone
 * looks up the level for each pixel of the tile. The dialog draws a corner of the paper as its
 * preview, and do_make_paper_texture makes the whole one after OK.
 */
#include "Source/ContentLibraries/HalftonePapers.h"

#include "Platform/Drawing/QuickDraw.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/NameDialog.h"
#include "Source/ToneEffects/EffectDialog.h"
#include "Source/Workspaces/WorkspaceElements.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <numbers>
#include <numeric>

using std::numbers::pi;

namespace {

// How late a place of a cell darkens; the cell reaches from -1 to 1.
double spot_value(int16_t spot, double x, double y) {
    // Only the order of the values counts, not their size, because rank sorts them and levels_of
    // uses the positions.
    switch (spot) {
    case 1:
        return (std::sin(pi * x) + std::sin(pi * y)) / 2;
    case 2: {
        // Near the centre the value grows with the distance from it, from -1 up to -0.1. Farther
        // out it goes by the distance from the nearest corner, from 0.1 in the middle of a side to
        // 1.1 in the corner, so the last places to darken form round holes.
        const double d = std::hypot(x, y) - 1;
        return d <= -0.1 ? d : 1.1 - std::hypot(1 - std::abs(x), 1 - std::abs(y));
    }
    case 3:
        return 1 - std::abs(y);
    case 4:
        return 1 - (std::abs(x) + std::abs(y)) / 2;
    case 5:
        return 1 - std::min(std::abs(x), std::abs(y));
    case 6:
        return 1 - std::hypot(x, y);
    case 7:
        return (0.9 * std::sin(pi * x) + 1.1 * std::sin(pi * y)) / 2;
    default:
        return x + y;
    }
}

// Rounds down for negative numbers too, where plain division would round towards zero: -1 by 5
// gives -1, and -6 by 5 gives -2. The divisor must be positive.
int floor_div(int a, int b) { return a >= 0 ? a / b : -((b - 1 - a) / b); }

// A place of a cell, with what decides its rank.
struct spot_entry {
    size_t index = 0;
    float value = 0, direction = 0;
};

bool spot_gtr(const spot_entry& p, const spot_entry& q) {
    constexpr float kAlike = 0.001f;
    return std::abs(p.value - q.value) > kAlike ? p.value > q.value : p.direction > q.direction;
}

// Being alike is not passed on from place to place, so no ordinary sort can go by spot_gtr.
void rank(std::vector<spot_entry>& entries) {
    // The sort brings the places nearly into order, and the swaps then settle neighbours that are
    // alike. Values 0.5000 with direction 2 and 0.5004 with direction 1 change places, as they
    // differ by less than 0.001 and the direction decides.
    std::ranges::stable_sort(entries, {}, [](const spot_entry& e) { return std::pair(e.value, e.direction); });
    for (size_t next = 1; next < entries.size(); ++next)
        for (size_t i = next; i > 0 && spot_gtr(entries[i - 1], entries[i]); --i)
            std::swap(entries[i - 1], entries[i]);
}

// The screen's cells are squares with the sides (b, a) and (a, -b). Each pixel is one of the places of a cell.
struct Lattice {
    int a, b;

    Lattice(double wavelength, double angle)
        : a(static_cast<int>(std::lround(wavelength * std::cos(angle)))),
          b(static_cast<int>(std::lround(wavelength * std::sin(angle)))) {
        // A very short wavelength can round both sides to 0, and a cell without places would lead
        // to divisions by zero.
        if (a == 0 && b == 0) a = 1;
    }

    int places() const { return a * a + b * b; }
    // Sides of 4 and 3 have 25 places and no common divisor, so the tile is 25 pixels wide; 4 and
    // 0 have 16 places and repeat after 4 pixels.
    int side() const { return places() / common(); } // of the smallest tile that repeats

    // With its distance from the corner of its cell.
    struct Place {
        size_t index;
        int x, y;
    };
    Place at(int x, int y) const {
        // u is a multiple of g, so its remainder picks one of places() / g groups and the row
        // modulo g picks the member, which makes the index run from 0 to places() - 1. With a = 4,
        // b = 0, the pixel (5, 6) has u = 24, v = 20 and row 5; it lies in cell (1, 1) at (1, 2),
        // with index 24 - 16 + 5 - 4 = 9.
        const int g = common(), a1 = a / g, b1 = b / g, half = (a1 + b1) / 2, rest = a1 - half - 1;
        const int u = half * g + a * y + b * x, v = rest * g - b * y + a * x;
        const int down = floor_div(u, places()), across = floor_div(v, places());
        const int row = floor_div(a1 * x - b1 * y + rest, a1 * a1 + b1 * b1);
        return {static_cast<size_t>(u - down * places() + row - floor_div(row, g) * g), x - (b * down + a * across),
                y - (a * down - b * across)};
    }

private:
    int common() const { return std::gcd(a, b); }
};

// When there is no room for its tile, that of the nearest eighth of a turn, which is small.
Lattice lattice_with_room(double wavelength, double angle) {
    constexpr uint64_t kMostInLibrary = 16'000'000, kSpare = 128000;
    const Lattice exact(wavelength, angle);
    const auto side = static_cast<uint64_t>(exact.side());
    // Slanted cells can need huge tiles. Sides of 99 and 14 give one 9997 pixels wide, far over
    // the limit, while the same wavelength of 100 laid straight repeats after 100.
    if (side * side <= kMostInLibrary && RIP_memory_prep(5 * side * side + kSpare)) return exact;
    return {wavelength, std::round(angle * 4 / pi) * pi / 4};
}

std::vector<uint8_t> levels_of(const Lattice& lattice, int16_t spot) {
    const int count = lattice.places(), reach = std::abs(lattice.a) + std::abs(lattice.b); // which holds a whole cell
    std::vector<spot_entry> entries(static_cast<size_t>(count));
    for (int row = 0; row < reach; ++row)
        for (int column = 0; column < reach; ++column) {
            const Lattice::Place place = lattice.at(column, row);
            // The middle of the pixel is measured along both sides of the cell. In a straight cell
            // of 4 pixels the places fall on -0.75, -0.25, 0.25 and 0.75.
            const double px = place.x + 0.5, py = place.y + 0.5;
            const float x = 2 * static_cast<float>((lattice.a * px - lattice.b * py) / count) - 1;
            const float y = 2 * static_cast<float>((lattice.b * px + lattice.a * py) / count) - 1;
            entries[place.index] = {place.index, static_cast<float>(spot_value(spot, x, y)), std::atan2(y, x)};
        }
    rank(entries);
    std::vector<uint8_t> levels(entries.size());
    // Dividing by one more than the count keeps the result below 256: 16 places get levels from 15
    // to 240.
    for (size_t i = 0; i < entries.size(); ++i)
        levels[entries[i].index] = static_cast<uint8_t>(256 * (i + 1) / (entries.size() + 1));
    return levels;
}

} // namespace

PaperCells make_halftone(int16_t spot, double wavelength, double angle, int largest_side) {
    // The room is checked for the full tile even when only a corner of it is made.
    const Lattice lattice = lattice_with_room(wavelength, angle);
    const std::vector<uint8_t> levels = levels_of(lattice, spot);
    const int side = std::min(lattice.side(), largest_side);
    PaperCells paper{side, side, {}};
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x)
            paper.cells.push_back(levels[lattice.at(x, y).index]);
    return paper;
}

// --- The dialog

namespace {

struct Screen {
    int16_t spot = 1;
    Fixed wavelength = 5 * kFixedOne;
    Fixed angle = 0;

    PaperCells paper(int largest_side = INT_MAX) const {
        return make_halftone(spot, static_cast<double>(wavelength) / kFixedOne, static_cast<double>(angle) / kFixedOne,
                             largest_side);
    }
};
Screen last_screen;

class HalftoneDialog : public NameDialog {
public:
    HalftoneDialog() : NameDialog(108, message_text(kUntitledMessage)) {
        if (!Dialog()) return;
        constexpr int16_t kTitleWidth = 84, kTitles = 2;
        MakeSlider(kWavelength, 1, 100, screen.wavelength, IndexedString(kTitles, 69), integer_pixels_report_proc,
                   kTitleWidth);
        MakeSlider(kAngle, 0, pi, screen.angle, IndexedString(kTitles, 70), degrees_report_proc, kTitleWidth);
        SetControlValue(kSpot, screen.spot);
        AddHandler(kPreview);
    }

private:
    enum Item : int16_t { kWavelength = 4, kAngle, kSpot = 7, kPreview };

    void HandleItem(int16_t) override {
        const PortGuard port(GetDialogPort(Dialog()));
        const Rect area = ItemArea(Dialog(), kPreview);
        image_grain(screen.paper(std::max(RectWidthOf(area), RectHeightOf(area))), area);
    }
    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kSpot) screen.spot = GetControlValue(ItemControl(Dialog(), kSpot));
        if (item == kSpot || item == kWavelength || item == kAngle) HandleItem(kPreview);
        return DialogChoice::None;
    }
    bool OnOk() override {
        if (!NameDialog::OnOk()) return false;
        // Only OK keeps the choice, which is where the next dialog starts and what
        // do_make_paper_texture reads once the dialog is done.
        last_screen = screen;
        return true;
    }

    Screen screen = last_screen;
};

} // namespace

void do_make_paper_texture() {
    if (!paper_library_takes_more()) return;
    HalftoneDialog dialog;
    if (dialog.DoModal()) keep_paper(last_screen.paper(), new_key(LibraryKind::Papers, dialog.name));
}
