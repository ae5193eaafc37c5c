/*
 * Holds the four 16.16 values that turn the pen's speed and pressure into a brush's response, and
 * takes them to and from a resource record, scripts and a page of the preferences. The globals are
 * the values in use. take fills them, and its callers then have the spooler build its table anew.
 * The page works through its sliders on the caller's BrushTracking, and leaves the globals as it
 * found them. A stroke on its pad is measured by Samples, which moves the sliders to fit the hand.
 */
#include "Source/Shell/BrushTracking.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Look/Look.h"
#include "RIPLib/Source/Combine/ColourModels.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Program/SettingsRecords.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/PreferencePages.h"
#include "Source/strokes/Spooler.h"

#include <cmath>

namespace {
constexpr BrushTracking kShipped{100 * kFixedOne, 0x5800, kFixedOne, 2 * kFixedOne}; // the second is 0.34375
}

Fixed vscale = kShipped.velocity_scale;
Fixed vpower = kShipped.velocity_power;
Fixed pscale = kShipped.pressure_scale;
Fixed ppower = kShipped.pressure_power;

namespace {

constexpr ResType kSettingsRecord = 'BTST';
// The order of the values in the kept record, four bytes each, so the power of speed stands at
// byte 4. Writing and reading both go by it; another order would misread records that were kept
// before.
constexpr Fixed* kValues[] = {&vscale, &vpower, &pscale, &ppower};

} // namespace

BrushTracking read_brushtracking_settings() { return {vscale, vpower, pscale, ppower}; }

static void take(const BrushTracking& settings) {
    vscale = settings.velocity_scale;
    vpower = settings.velocity_power;
    pscale = settings.pressure_scale;
    ppower = settings.pressure_power;
}

void use_brush_tracking(const BrushTracking& settings) {
    take(settings);
    CSpooler::getInstance().tableCalc(true);
}

void write_brushtracking_settings(const BrushTracking& settings) {
    // Comes first, because the recorder and the loop below read the globals and not the parameter.
    use_brush_tracking(settings);
    rec_brush_tracking();
    std::array<uint8_t, sizeof(Fixed) * 4> record;
    for (size_t i = 0; i < 4; ++i)
        FieldWriter{record.data()}(i * sizeof(Fixed), *kValues[i]);
    WriteRecord(kSettingsRecord, 0, record);
}

void get_BTST_resource() {
    const std::vector<uint8_t> record = LoadRecord(kSettingsRecord, 0, sizeof(Fixed) * 4);
    // Goes in first, so that an empty record, for which the loop does nothing, leaves the shipped
    // values.
    take(kShipped);
    for (size_t i = 0; i < 4 && !record.empty(); ++i)
        FieldReader{record.data()}(i * sizeof(Fixed), *kValues[i]);
    CSpooler::getInstance().tableCalc(true);
}

// --- In scripts

static constexpr token_field kSpeed[] = {
    {"speed", kFixedField, offsetof(BrushTracking, velocity_scale), 0, 100, {0, list_row::kNone}},
    {"power", kFixedField, offsetof(BrushTracking, velocity_power), 0, 4, {0, list_row::kNone}}};

void rec_brush_tracking() {
    const BrushTracking settings = read_brushtracking_settings();
    rec_fields(token_brush_tracking, kSpeed, &settings);
}

bool proc_brush_tracking(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    // Scripts carry only the two values of speed, so those of pressure have to start from what is
    // in use. What a script sets isn't kept: only write_brushtracking_settings writes the record.
    BrushTracking settings = read_brushtracking_settings();
    if (!handle_fields(token_brush_tracking, kSpeed, &settings, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    use_brush_tracking(settings);
    rec_brush_tracking();
    return true;
}

// --- The page of the preferences

namespace {

enum Item : int16_t { kPad = 3, kFirstSlider = 4, kLine = 10, kPages, kReset };
// In the order of the items from kFirstSlider on, and of the ranges in MakeSliders: item 6 belongs
// to sliders[2], the pressure scale.
enum Slider { kSpeedScale, kSpeedPower, kPressureScale, kPressurePower };

slider* sliders[4]; // while the page is open

// How much paint comes (upwards) when the pen presses harder (to the right).
void DrawPressureCurve(const Rect& pad) {
    // The pad may be drawn before MakeSliders is through. This slider is made last, so once it is
    // there, the pressure scale read below is there too.
    if (!sliders[kPressurePower]) return;
    constexpr int kInset = 6;
    const int width = RectWidthOf(pad) - 2 * kInset, height = RectHeightOf(pad) - 2 * kInset;
    const std::vector<Fixed> table =
        PressureTable(width, *sliders[kPressureScale]->value, *sliders[kPressurePower]->value);
    int before = 0;
    for (int x = 0; x < width; ++x) {
        const int y = RoundHalfUp(static_cast<double>(table[static_cast<size_t>(x)]) / kFixedOne * height);
        Rect dot;
        // Each column reaches from the height before to the new one, so that a steep curve has no
        // gaps: from 10 to 14 it covers five rows. A level curve still gets two rows, through
        // before + 1.
        SetRect(&dot, pad.left + kInset + x, pad.bottom - kInset - std::max(y, before + 1), pad.left + kInset + x + 2,
                pad.bottom - kInset - std::min(y, before) + 1);
        Look::fill(dot, Look::colours().accent);
        before = y;
    }
}

void DrawItem(DialogRef dialog, DialogItemIndex item) {
    if (item != kPad) return draw_slider(sliders[item - kFirstSlider]);
    constexpr int16_t kHint = 76;
    Rect area = ItemArea(dialog, item);
    Look::well(area, {});
    Str255 hint;
    GetIndString(hint, kMessageList, kHint);
    Rect words = area;
    InsetRect(&words, 10, 8);
    Look::paragraph(words, UTF8FromPascal(hint), Look::dialogFont(), Look::colours().quiet);
    DrawPressureCurve(area);
}

void RedrawPad() {
    const WindowRef window = sliders[0]->window;
    const PortGuard port(GetWindowPort(window));
    DrawItem(GetDialogFromWindow(window), kPad);
}

void MakeSliders(const PageDialog& page, BrushTracking& edited) {
    constexpr int16_t kTitles = 2, kLabelFont = 3, kSize = 9;
    struct Range {
        int16_t title;
        Fixed minimum, maximum;
        Fixed* value;
    };
    constexpr Fixed kTenth = 0x199A; // a response of 0 or less is the same for every touch
    // The sliders hold the addresses of the caller's values, so edited has to outlive them. 0x28F
    // is 655 / 65536, about 0.01.
    const Range ranges[] = {
        {13, kTenth, 100 * kFixedOne, &edited.velocity_scale},
        {14, kTenth, 4 * kFixedOne, &edited.velocity_power},
        {20, 0x28F, kFixedOne, &edited.pressure_scale},
        {21, kTenth, 4 * kFixedOne, &edited.pressure_power},
    };
    // All titles are measured before the first slider is placed, since the four share one left
    // edge.
    slider_space = 0;
    for (const Range& range : ranges)
        slider_space_ind(kTitles, range.title, kLabelFont, kSize);
    int16_t item = kFirstSlider;
    for (const auto& [title, minimum, maximum, value] : ranges) {
        Rect area = ItemArea(page.Dialog(), item);
        SetItemDrawing(page.Dialog(), item, DrawItem);
        area.left = static_cast<int16_t>(area.left + slider_space + 8);
        area.right = static_cast<int16_t>(area.right - kSliderNumberRoom);
        Str255 text;
        GetIndString(text, kTitles, title);
        sliders[item++ - kFirstSlider] = make_slider(&area, minimum, maximum, value, page.Dialog(), RedrawPad,
                                                     std::string(TextOf(text)).c_str(), f42_report_proc);
    }
}

// --- A sample stroke, from which the settings are reckoned

class Samples {
public:
    // The sum needs 64 bits: at 100 pixels a tick, 328 samples would already overflow a Fixed.
    void Add(Fixed value) {
        most = std::max(most, value);
        sum += value;
        ++count;
    }
    // So that the mean counts as one half. A steady hand leaves the settings as they are.
    void Fit(slider* scale, slider* power) const {
        if (!count || most <= 0) return;
        const double mean = static_cast<double>(sum) / count;
        // A mean equal to the top would make the logarithm below 0, and the power a division by
        // it.
        if (mean <= 0 || RoundHalfAway(mean) == most) return;
        set_slider(scale, most);
        // Solves (mean / most) ^ power = 0.5 for the power. A mean of half the top gives 1, a
        // straight line; a mean of a quarter gives log 0.5 / log 0.25 = 0.5, which lifts the low
        // values.
        set_slider(power, RoundHalfAway(std::log(0.5) / std::log(mean / most) * kFixedOne));
    }

private:
    Fixed most = -kFixedOne;
    int64_t sum = 0;
    int count = 0;
};

// Faster parts of the stroke go through the colours from red on.
void DrawSample(const Rect& pad, Point at, Fixed speed, Fixed pressure) {
    if (!PtInRect(at, &pad)) return;
    // 10 pixels a tick are 655360, and / 75 / 257 gives hue 34. Hue 255 is reached at about 75
    // pixels a tick; anything past it starts again at 0.
    const int hue = speed / 75 / 257;
    const auto pure = static_cast<uint32_t>(hue > 255 ? 0 : hue) << 24 | 0xFF8000;
    const uint32_t colour = hsv2rgb(CPixel(pure)).Get() & 0xFFFFFF;
    const int radius = std::max(1, RoundHalfUp(5.0 * pressure / kFixedOne));
    const Rect dot{static_cast<int16_t>(at.v - radius), static_cast<int16_t>(at.h - radius),
                   static_cast<int16_t>(at.v + radius + 1), static_cast<int16_t>(at.h + radius + 1)};
    // The dot is 2 * radius + 1 pixels wide, so a corner of radius + 0.5 makes it a circle around
    // the point.
    Look::roundRect(dot, static_cast<float>(radius) + 0.5f, colour);
}

void DrawSampleStroke(const PageDialog& page, const EventRecord& event, Samples& speeds, Samples& pressures) {
    const WindowRef window = GetDialogWindow(page.Dialog());
    const PortGuard port(GetWindowPort(window));
    const ClipGuard clip;
    const Rect pad = ItemArea(page.Dialog(), kPad);
    Look::well(pad, {});
    ClipRect(&pad);
    // Where the point 0, 0 of an empty event lies in the window. The spooler's points are moved by
    // this before they are drawn.
    const Point corner = LocalEvent(window, EventRecord{}).where;

    CSpooler& spooler = CSpooler::getInstance();
    spooler.mouseDown(LocalEvent(window, event).where, event.when);
    BrushSavePnt before, now;
    for (bool first = true; spooler.dragEvent(&now); first = false) {
        if (first) before = now;
        // Skips the first point, which has nothing to be measured from, and points within the same
        // tick, which would divide by zero. Since before stays put, the next later point is
        // measured over the whole way.
        if (now.time == before.time) continue;
        const Fixed speed = FixedVectorLength(now.x - before.x, now.y - before.y) / (now.time - before.time);
        before = now;
        if (speed < 0) continue;
        speeds.Add(speed);
        pressures.Add(now.pressure);
        const Point at{static_cast<int16_t>(((now.y + 0x8000) >> 16) + corner.v),
                       static_cast<int16_t>(((now.x + 0x8000) >> 16) + corner.h)};
        DrawSample(pad, at, speed, now.pressure);
    }
    spooler.mouseUp();
}

void TakeSample(const PageDialog& page, const EventRecord& event) {
    // The stroke is to report the pen's own pressure.
    const Fixed scale = std::exchange(pscale, kFixedOne), power = std::exchange(ppower, kFixedOne);
    // The spooler has to build its table after each change of the two globals: here for the plain
    // pressure, and below once the user's values are back.
    CSpooler::getInstance().tableCalc(true);
    Samples speeds, pressures;
    DrawSampleStroke(page, event, speeds, pressures);
    pscale = scale;
    ppower = power;
    CSpooler::getInstance().tableCalc(true);
    speeds.Fit(sliders[kSpeedScale], sliders[kSpeedPower]);
    pressures.Fit(sliders[kPressureScale], sliders[kPressurePower]);
    const PortGuard port(GetDialogPort(page.Dialog()));
    // Draws the curve alone; DrawItem would first paint the well over the stroke.
    DrawPressureCurve(ItemArea(page.Dialog(), kPad));
}

void Reset() {
    set_slider(sliders[kSpeedScale], kShipped.velocity_scale);
    set_slider(sliders[kSpeedPower], kShipped.velocity_power);
    set_slider(sliders[kPressureScale], kShipped.pressure_scale);
    set_slider(sliders[kPressurePower], kShipped.pressure_power);
    RedrawPad();
}

} // namespace

PreferencePage set_scaling(BrushTracking& edited) {
    constexpr int16_t kDialog = 20;
    PageDialog page(kDialog, PreferencePage::brushTracking, kPages);
    if (!page.Dialog()) return PreferencePage::cancelled;
    SetItemDrawing(page.Dialog(), kPad, DrawItem);
    SetItemDrawing(page.Dialog(), kLine, draw_separator_line_proc);
    MakeSliders(page, edited);
    const PreferencePage next = page.Run([&](int16_t item, const EventRecord& event) {
        if (item == kPad) TakeSample(page, event);
        if (item == kReset) Reset();
        if (item < kFirstSlider || item >= kFirstSlider + 4) return;
        const Point where = LocalEvent(GetDialogWindow(page.Dialog()), event).where;
        slider* hit = sliders[item - kFirstSlider];
        if (pt_in_slider(where, hit)) track_slider(hit, &where);
    });
    // The sliders go while the page still exists, as its window is theirs. Each pointer is cleared
    // before its slider is disposed of, so that no drawing can find a slider that is gone.
    for (slider*& one : sliders)
        dispose_slider(std::exchange(one, nullptr));
    return next;
}
