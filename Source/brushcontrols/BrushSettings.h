// The settings of the current brush as controls show them. Each is one row of a table, which drives its controls, its
// recording and playing, and its field of the brush definition.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/brushcontrols/BrushUse.h"

#include <variant>

// --- Numbers: 16.16, as sliders hold them

#define SLIDER(name, value, ...) extern Fixed value;
#include "Source/brushcontrols/BrushSliders.inc"
#undef SLIDER

struct BrushSlider {
    Fixed* value; // what the slider shows and drags
    std::variant<float BrushDefinitionRecord::*, int16_t BrushDefinitionRecord::*> field;
    double unit; // of the value, for one of the field
    parameter_field script;
    int16_t controls; // their update category
    const char* function;
    BrushUse used_by;
    uint16_t effects;
};
std::span<const BrushSlider> brush_sliders();
const BrushSlider& slider_of_parameter(int16_t parameter);

void set_brush_slider(const BrushSlider& slider, Fixed value); // not recorded
void brush_slider_dragged(const BrushSlider& slider);          // the value has changed under the pointer
void brush_slider_released(const BrushSlider& slider);         // recorded, and the dabs built when they must be

// --- Switches

struct DepthMask {
    int16_t bit;
};
struct BrushSwitch {
    std::variant<uint32_t, DepthMask, bool BrushDefinitionRecord::*> place; // a behaviour flag, for one
    int16_t parameter, label, controls;
    const char* function;
    BrushUse used_by;
    uint16_t effects;
};
std::span<const BrushSwitch> brush_switches();
bool is_on(const BrushSwitch& setting);
void set_brush_switch(const BrushSwitch& setting, bool on);  // not recorded
void turn_brush_switch(const BrushSwitch& setting, bool on); // by the user: recorded

// --- Expressions: what drives a setting during a stroke, an Animator

struct BrushExpression {
    int8_t BrushDefinitionRecord::*field;
    int16_t parameter, menu, controls;
    const char* function;
    int16_t direction_controls; // the slider that has a use while the direction drives the setting
    BrushUse used_by;
};
std::span<const BrushExpression> brush_expressions();
void choose_brush_expression(const BrushExpression& setting, int16_t item); // of the pop-up, from 0: recorded

// --- All together

void update_brush_globals(); // a brush has become current: the values and the engine follow it
void show_brush_settings();  // all controls show the current brush
void reset_interface();      // both
void dim_brush_controls();   // after a change of what the brush can use

void draw_brush_preview(bool live); // the dab has another shape
