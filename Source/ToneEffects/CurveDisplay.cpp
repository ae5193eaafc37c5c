/*
 * Draws the parts of a curve dialog: the square with its curves, the swatches, the sliders, the
 * freehand box and the texts beside the handles. cc_update_proc is the way in for one item; it
 * sets the port and lets the mode decide what that item shows. The curves are read through a
 * pointer and not changed here, so their owner must keep them alive, and square must be set before
 * anything is drawn in it.
 */
#include "Source/ToneEffects/CurveDisplay.h"

#include "Platform/Basics/Text.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Look/Look.h"
#include "Platform/Windows/Windows.h"
#include "Source/Colour/ColourState.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogUtilities.h"

#include <algorithm>

namespace {
// Seen well on both grounds; the curve of all colours is drawn like text.
uint32_t colour_of(int curve) {
    constexpr uint32_t kColours[] = {0xE84040, 0x30B050, 0x4A86F0};
    return curve == kMasterCurve ? Look::colours().text : kColours[curve];
}
} // namespace

// Value 0 lies on the bottom row and 255 on the top one, as bottom is one past the last row. A
// reach of 1 grows the single pixel to 3 by 3.
Rect CurveDisplay::Cell(int level, int value, int reach) const {
    Rect r{0, 0, 1, 1};
    OffsetRect(&r, square.left + level, square.bottom - 1 - value);
    InsetRect(&r, -reach, -reach);
    return r;
}

// Lines at the quarters, and the curve that changes nothing.
void CurveDisplay::draw_guide_lines(int from, int to) const {
    const uint32_t faint = Look::mix(Look::colours().field, Look::colours().quiet, 80);
    // These run through the full square even when a few columns are asked for; the clip set by
    // cc_draw_square keeps the rest untouched.
    for (const int quarter : {64, 128, 192})
        for (int i = 0; i < 256; ++i)
            Look::fill(Cell(quarter, i), faint), Look::fill(Cell(i, 255 - quarter), faint);
    for (int level = from; level <= to; ++level)
        Look::fill(Cell(level, level), Look::colours().quiet);
}

// Where curves meet, the later one shows.
void CurveDisplay::covered_curve_draw(int curve, int from, int to) const {
    const uint16_t* levels = (*curves)[curve].levels;
    for (int level = from; level <= to; ++level) {
        const int value = levels[level];
        if (std::any_of(curves->begin() + curve + 1, curves->end(),
                        [&](const cc_rec& c) { return c.levels[level] == value; }))
            continue;
        const int before = levels[std::max(level - 1, 0)];
        Rect run = Cell(level, value);
        // One step from the previous value towards this one, so a steep curve has no gaps: from 10
        // to 14 the joint is at 11 and the column is filled from 11 to 14.
        const Rect joint = Cell(level, before + (value > before) - (value < before));
        UnionRect(&run, &joint, &run);
        Look::fill(run, colour_of(curve));
    }
}

void CurveDisplay::draw_cc_handles() const {
    if (mode != kHandles || edited == kMasterCurve) return;
    constexpr int kReach = 3;
    for (const int level : {0, 64, 128, 192, 255})
        for (int up = -kReach; up <= kReach; ++up) {
            Rect row = Cell(level, (*curves)[edited].levels[level] + up);
            // A negative inset widens: 3 pixels on both sides in the middle row, none at the tips,
            // which makes a diamond 7 wide and 7 high.
            InsetRect(&row, std::abs(up) - kReach, 0);
            Look::fill(row, colour_of(edited));
        }
}

// Where the current colour lies on the edited curve.
void CurveDisplay::draw_indicator() const {
    if (mode == kHandles || edited == kMasterCurve) return;
    // Red, green and blue are 0, 1 and 2, so the shifts are 16, 8 and 0; the master curve has no
    // byte of its own and has left above.
    const int level = fore_rgb_color >> (16 - 8 * edited) & 255;
    Rect mark = Cell(level, (*curves)[edited].levels[level], 1);
    --mark.top, --mark.left;
    // draw_cc calls this after the clip of cc_draw_square is gone, so the mark is cut to the
    // square here; at level 0 or 255 it would stick out.
    if (SectRect(&mark, &square, &mark)) Look::fill(mark, colour_of(edited));
}

void CurveDisplay::cc_draw_square(int from, int to) const {
    const Rect columns{square.top, Cell(from, 0).left, square.bottom, Cell(to, 0).right};
    const ClipGuard clip;
    ClipRect(&columns);
    Look::fill(columns, Look::colours().field);
    draw_guide_lines(from, to);
    for (int curve = kRedCurve; curve <= kMasterCurve; ++curve)
        covered_curve_draw(curve, from, to);
    draw_cc_handles();
}

void CurveDisplay::draw_cc() const {
    Rect frame = square;
    InsetRect(&frame, -1, -1);
    Look::outline(frame, 0, 1, Look::colours().line);
    cc_draw_square(0, 255);
    draw_indicator();
}

void CurveDisplay::draw_curve_swatch(int16_t item, int curve) const {
    Rect area = ItemArea(dialog, item);
    Look::fill(area, curve == edited ? Look::colours().accent : Look::colours().panel);
    InsetRect(&area, 2, 2);
    Look::fill(area, Look::colours().panel);
    InsetRect(&area, 1, 1);
    Look::fill(area, colour_of(curve));
}

void CurveDisplay::draw_freehand_box(Rect area) const {
    Look::outline(area, 0, 1, Look::colours().quiet);
    const auto middle = static_cast<int16_t>((area.top + area.bottom) / 2);
    Look::fill({middle, area.left, static_cast<int16_t>(middle + 1), area.right}, Look::colours().quiet);
    const auto label = [](const Rect& half, int16_t text) {
        Look::text(half, UTF8FromMacRoman(message_text(text)), Look::panelFont(), Look::colours().text,
                   Look::Align::centre);
    };
    label({area.top, area.left, middle, area.right}, 477);
    label({middle, area.left, area.bottom, area.right}, 478);
}

void CurveDisplay::cc_update_proc(int16_t item) const {
    // Item numbers of the dialogs that use this display; 15 to 18 run on from kBox, and the eight
    // texts take 19 to 26.
    enum : int16_t { kSquare = 3, kSwatches = 5, kEffect = 11, kBox = 15, kPicture, kContrast, kBrightness, kTexts };
    if (!dialog || !IsWindowVisible(GetDialogWindow(dialog))) return;
    const PortGuard port(GetDialogPort(dialog));
    const Rect area = ItemArea(dialog, item);
    if (item == kSquare) draw_cc();
    if (item >= kSwatches && item <= kSwatches + int{kMasterCurve}) draw_curve_swatch(item, item - kSwatches);
    if (mode == kSliders && item == kContrast) draw_slider(contrast_slider);
    if (mode == kSliders && item == kBrightness) draw_slider(brightness_slider);
    if (mode == kEffectSlider && item == kEffect) draw_slider(effect_slider);
    if (mode == kFreehand && item == kBox) draw_freehand_box(area);
    if (mode == kFreehand && item == kPicture)
        if (const PicHandle picture = GetPicture(static_cast<int16_t>(freehand_picture + 2)))
            DrawPicture(picture, &area);
    if (mode == kHandles && item >= kTexts && item < kTexts + std::ssize(texts))
        Look::text(area, texts[item - kTexts], Look::dialogFont(), Look::colours().text);
}

void CurveDisplay::update_sliders() const {
    if (mode != kSliders) return;
    // A setting of 50 is 0 on the slider; 75 gives 25 * 65536 / 50 = 32768, or one half.
    // Multiplying first keeps the fraction from being lost.
    set_slider(contrast_slider, ((*curves)[edited].contrast - 50) * kFixedOne / 50);
    set_slider(brightness_slider, ((*curves)[edited].brightness - 50) * kFixedOne / 50);
}
