// The items of a dialog that shows correction curves.
#pragma once

#include "Source/Dialogs/DialogSliders.h"
#include "Source/ToneEffects/CorrectColours.h"

#include <string>

struct CurveDisplay {
    enum Mode { kSliders = 1, kEffectSlider, kFreehand, kHandles };

    DialogRef dialog = nullptr;
    const cc_curves* curves = nullptr;
    Rect square; // 256 pixels a side: levels from left to right, their values upwards
    CurveIndex edited = kMasterCurve;
    Mode mode = kSliders;
    int16_t freehand_picture = 0;
    slider *brightness_slider = nullptr, *contrast_slider = nullptr, *effect_slider = nullptr;
    std::array<std::string, 8> texts; // beside the handles

    void cc_update_proc(int16_t item) const;
    void update_sliders() const; // from the edited curve

    // These draw into the current port.
    void draw_cc() const;
    void cc_draw_square(int from, int to) const; // these columns, the last one included

private:
    Rect Cell(int level, int value, int reach = 0) const;
    void draw_guide_lines(int from, int to) const;
    void covered_curve_draw(int curve, int from, int to) const;
    void draw_cc_handles() const;
    void draw_indicator() const;
    void draw_curve_swatch(int16_t item, int curve) const;
    void draw_freehand_box(Rect area) const;
};
