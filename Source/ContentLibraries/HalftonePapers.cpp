#include "Source/ContentLibraries/HalftonePapers.h"

#include "Platform/Basics/Text.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Source/ContentLibraries/PaperLibrary.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/NameDialog.h"

#include <cmath>
#include <numbers>
#include <numeric>

using std::numbers::pi;

namespace {

// How late a place of a cell darkens; the cell reaches from -1 to 1.
double spot_value(int16_t spot, double x, double y) {
    switch (spot) {
    case 1:
        return (std::sin(pi * x) + std::sin(pi * y)) / 2;
    case 2: {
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

int floor_div(int a, int b) { return a >= 0 ? a / b : -((b - 1 - a) / b); }

struct Place {
    int x = 0, y = 0;
    int64_t value = 0;
    double direction = 0;
};

} // namespace

PaperCells make_halftone(int16_t spot, double wavelength, double angle) {
    constexpr int kLargestSide = 2048; // beyond it the preview could not follow its sliders
    // The cells are squares with the sides (b, a) and (a, -b).
    int a = static_cast<int>(std::lround(wavelength * std::cos(angle)));
    const int b = static_cast<int>(std::lround(wavelength * std::sin(angle)));
    if (a == 0 && b == 0) a = 1;
    const int count = a * a + b * b, common = std::gcd(a, b), side = count / common;
    if (side > kLargestSide) return make_halftone(spot, wavelength, std::round(angle * 4 / pi) * pi / 4);

    // Each pixel belongs to one of the places of a cell.
    const int a1 = a / common, b1 = b / common, half = (a1 + b1) / 2, rest = a1 - half - 1;
    std::vector<Place> places(static_cast<size_t>(count));
    std::vector<size_t> place_of;
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            const int u = half * common + a * y + b * x, v = rest * common - b * y + a * x;
            const int down = floor_div(u, count), across = floor_div(v, count);
            const int row = floor_div(a1 * x - b1 * y + rest, a1 * a1 + b1 * b1);
            const auto i = static_cast<size_t>(u - down * count + row - floor_div(row, common) * common);
            places[i].x = x - (b * down + a * across);
            places[i].y = y - (a * down - b * across);
            place_of.push_back(i);
        }
    for (Place& place : places) {
        const double px = place.x + 0.5, py = place.y + 0.5;
        const double x = 2 * (a * px - b * py) / count - 1, y = 2 * (b * px + a * py) / count - 1;
        place.value = std::lround(spot_value(spot, x, y) * 1000);
        place.direction = std::atan2(y, x);
    }

    std::vector<size_t> order(places.size());
    std::iota(order.begin(), order.end(), 0u);
    std::ranges::stable_sort(order, {}, [&](size_t i) { return std::pair(places[i].value, places[i].direction); });
    std::vector<uint8_t> levels(places.size());
    for (size_t rank = 0; rank < order.size(); ++rank)
        levels[order[rank]] = static_cast<uint8_t>(256 * (rank + 1) / (order.size() + 1));
    PaperCells paper{side, side, {}};
    for (const size_t i : place_of)
        paper.cells.push_back(levels[i]);
    return paper;
}

// --- The dialog

namespace {

struct Screen {
    int16_t spot = 1;
    Fixed wavelength = 5 * kFixedOne;
    Fixed angle = 0;

    PaperCells paper() const {
        return make_halftone(spot, static_cast<double>(wavelength) / kFixedOne, static_cast<double>(angle) / kFixedOne);
    }
};
Screen last_screen;

void report_degrees(int32_t value, unsigned char* text, bool) {
    SetPascal(text, std::to_string(std::lround(value * 180 / pi / kFixedOne)) + MacRomanFromUTF8("°"));
}

class HalftoneDialog : public NameDialog {
public:
    HalftoneDialog() : NameDialog(108, IndexedString(1, 6)) {
        if (!Dialog()) return;
        constexpr int16_t kTitleWidth = 84, kNumberWidth = 40, kTitles = 2;
        MakeSlider(kWavelength, 1, 100, screen.wavelength, IndexedString(kTitles, 69), integer_pixels_report_proc,
                   kTitleWidth, kNumberWidth);
        MakeSlider(kAngle, 0, pi, screen.angle, IndexedString(kTitles, 70), report_degrees, kTitleWidth, kNumberWidth);
        SetControlValue(kSpot, screen.spot);
        AddHandler(kPreview);
    }

private:
    enum Item : int16_t { kWavelength = 4, kAngle, kSpot = 7, kPreview };

    void HandleItem(int16_t) override {
        const PortGuard port(GetDialogPort(Dialog()));
        image_grain(screen.paper(), ItemArea(Dialog(), kPreview));
    }
    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kSpot) screen.spot = GetControlValue(ItemControl(Dialog(), kSpot));
        if (item == kSpot || item == kWavelength || item == kAngle) HandleItem(kPreview);
        return DialogChoice::None;
    }
    bool OnOk() override {
        last_screen = screen;
        return NameDialog::OnOk();
    }

    Screen screen = last_screen;
};

} // namespace

void do_make_paper_texture() {
    if (!paper_library_takes_more()) return;
    HalftoneDialog dialog;
    if (dialog.DoModal()) keep_paper(last_screen.paper(), dialog.name);
}
