/*
 * Reads and changes the attributes of the marked shapes and of the shapes still to be drawn, and
 * keeps palettes, undo and script recording in step. Values travel as a shape_values together with
 * an attribute_set that says which of them count. For marked shapes the order is scan, save for
 * undo, apply, record. Values for new shapes live in shape_defaults, except that the path tools
 * keep their fill and stroke switches in shapes_preferences.tool_flags. A small memory of the
 * current colour decides whether a new shape's colour follows the palette or stays as it was
 * chosen.
 */
#include "Source/Shapes/ShapePanel.h"

#include "Platform/Basics/Text.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/Colour/ColourState.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/SettingsRecords.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/PenTool.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Shapes/ShapeTools.h"
#include "Source/Shell/EventLoop.h"

#include <array>

using Tessary::Umbrane::Tools::CToolSelector;

bool display_shape_marquee = true;
bool colours_are_lent = false;

namespace {

// Attributes in a step of operations, which knows only a shape's points.
struct saved_attributes : undo_item {
    // Only a pointer is held, so the shape has to exist for as long as this item can be replayed.
    shape* item;
    shape_values values;
    attribute_set which;

    saved_attributes(shape* item, attribute_set which) : item(item), values(*item), which(which) {}
    void replay(undo_stack_entry&, bool) override {
        // Swaps: the shape's present values are stored before the old ones are applied, so the
        // same item serves undo and redo. With width 1 stored and 2 on the shape, a replay leaves
        // 1 on the shape and 2 stored.
        std::exchange(values, shape_values(*item)).apply(item, which);
        shape_bounds(item);
    }
};

// What drew or closed a shape is followed in a script by all of its attributes, and makes one step with them.
bool belongs_to_last_step(attribute_set which) {
    // The set must be exactly kAllButName. A change of a single attribute right after drawing
    // still gets a step of its own.
    return which == kAllButName && (last_step_drew_path() || check_last_undo(kUndoOperations, token_make_shape) ||
                                    check_last_undo(kUndoOperations, token_quick_curve_close));
}

struct bar_control {
    ShapeAttribute attribute;
    int16_t of_selected, of_new; // update categories
};
// Both UpdateShapePB and set_pb_shape_default walk this table, so an attribute without a row, such
// as the stroke width, is not announced to the bar from here.
constexpr bar_control kBarControls[] = {
    {kHasStroke, UpdateCategory::PBShapeStroke, UpdateCategory::PBDefaultShapeStroke},
    {kHasFill, UpdateCategory::PBShapeFill, UpdateCategory::PBDefaultShapeFill},
    {kStrokeColor, UpdateCategory::PBShapeStrokeColor, UpdateCategory::PBDefaultShapeStrokeColor},
    {kFillColor, UpdateCategory::PBShapeFillColor, UpdateCategory::PBDefaultShapeFillColor}};

bool draws_paths() { return ::draws_paths(CToolSelector::CurrentTool()); }

uint32_t tool_flags_of(ShapeAttribute which) {
    // Anything but kHasFill yields the stroke bits, so this is meant for the two switches only.
    // The bits for open and closed paths are handled together.
    return which == kHasFill ? shapes_prefs::kOpenFilled | shapes_prefs::kClosedFilled
                             : shapes_prefs::kOpenStroked | shapes_prefs::kClosedStroked;
}

void show(ShapeAttribute which, int16_t category, int32_t value) {
    // A switch sends its value along; for a colour only the fact of a change is sent.
    if (which == kHasStroke || which == kHasFill)
        update_bool_dispatcher(category, value, false);
    else
        update_void_dispatcher(category, false);
}

// The current colour when the outline and the fill of new shapes last got their colours.
std::array<uint32_t, 2> colours_when_chosen{};
constexpr uint32_t kKeepsItsOwn = UINT32_MAX;  // instead: it was chosen for new shapes, whatever is painted with
constexpr ResType kColoursWhenChosen = 'SHCC'; // in the user's settings
// Slot 0 belongs to the stroke and slot 1 to the fill. The array is stored in this order, so a
// change of it would misread existing settings.
uint32_t& colour_when_chosen(ShapeAttribute which) { return colours_when_chosen[which == kFillColor]; }

// The current colour is that of outlines; what has only a fill is painted with it.
ShapeAttribute painted_with_current_colour(const shape_values& values) {
    // Only fill without stroke gives the fill colour; stroke alone, both, or neither give the
    // stroke colour.
    return values.number[kHasFill] && !values.number[kHasStroke] ? kFillColor : kStrokeColor;
}

// With a drawing tool the colour goes to new shapes. Otherwise it goes to the marked shapes,
// provided that a shape tool is current and global_pbs is off.
void colour_changed(ShapeAttribute which, uint32_t rgb, bool dragging) {
    if (!shape_defaults || colours_are_lent) return;
    const bool of_new = draws_shapes();
    if (!of_new && (!is_shape_tool(CToolSelector::CurrentTool()) || global_pbs)) return; // scripts say it themselves
    // The defaults stand in when no shape is marked, since the scan leaves its arguments alone in
    // that case.
    shape_values values = default_shape_values();
    attribute_set shared;
    const bool of_chosen = !of_new && scan_selected_shapes(values, shared);
    // A new foreground colour arrives as the stroke colour and is redirected here for shapes with
    // only a fill: their fill takes it and their unseen stroke colour stays.
    if (which == kStrokeColor) which = painted_with_current_colour(values);
    constexpr int16_t kAllTookIt = 321;
    if (of_chosen && !shared[which]) show_hint_once(kAllTookIt);
    if (!of_new) return set_pb_shape_value(which, static_cast<int32_t>(rgb), dragging);
    // Afterwards the memory is renewed for this colour and for paints that are on. A paint that is
    // off keeps its older entry, which switch_paint_of_new_shapes compares when it is turned on.
    set_pb_shape_default(which, static_cast<int32_t>(rgb));
    // What is seen beside it was left as it is.
    for (const auto& [on, colour] : {std::pair(kHasStroke, kStrokeColor), std::pair(kHasFill, kFillColor)})
        if (uint32_t& then = colour_when_chosen(colour); then != kKeepsItsOwn && (colour == which || values.number[on]))
            then = fore_rgb_color;
}

} // namespace

// The list must follow the order of the ShapeAttribute constants, which are used as indexes into
// `number`. Flatness is a whole number in the shape and becomes fixed point here, so 3 turns into
// 3 * kFixedOne.
shape_values::shape_values(const shape& s) : name(TextOf(s.name)) {
    number = {s.is_stroked(),
              static_cast<int32_t>(s.stroke_color),
              s.stroke_width,
              s.stroke_opacity,
              s.cap(),
              s.join(),
              s.miter_limit,
              s.is_filled(),
              static_cast<int32_t>(s.fill_color),
              s.fill_opacity,
              s.is_even_odd(),
              s.flatness * kFixedOne};
}

void shape_values::apply(shape* item, attribute_set which) const {
    // Starts from the shape's own values and overwrites only the chosen ones, so that the fields
    // below can be written without asking for each whether it was chosen.
    shape_values mixed(*item);
    auto& v = mixed.number;
    for (size_t i = 0; i < v.size(); ++i)
        if (which[i]) v[i] = number[i];
    item->set_flag(kCruiserStroked, v[kHasStroke]);
    item->set_flag(kCruiserFilled, v[kHasFill]);
    item->set_flag(kPathEvenOdd, v[kEvenOddFill]);
    item->stroke_color = static_cast<uint32_t>(v[kStrokeColor]);
    item->fill_color = static_cast<uint32_t>(v[kFillColor]);
    // The field has 16 bits, so a full opacity given as 0x10000 is stored as 0xFFFF instead of
    // wrapping round to 0.
    item->stroke_opacity = static_cast<uint16_t>(std::clamp(v[kStrokeOpacity], 0, 0xFFFF));
    item->fill_opacity = static_cast<uint16_t>(std::clamp(v[kFillOpacity], 0, 0xFFFF));
    item->stroke_width = v[kStrokeWidth];
    item->miter_limit = v[kMiterLimit];
    // The cap takes the low four bits and the join those above: cap 1 with join 2 gives 0x21.
    item->cap_join = static_cast<uint8_t>(v[kJoin] << 4 | (v[kCap] & 0xF));
    // Adding one half before the shift rounds to the nearest whole number: 2.5 is 0x28000, becomes
    // 0x30000, and is stored as 3.
    item->flatness = static_cast<uint16_t>((v[kFlatness] + 0x8000) >> 16);
    // The name is no number and so missed the merge above. One byte of the field is set aside for
    // the length of the Pascal string.
    if (which[kShapeName]) SetPascal(item->name, name, sizeof item->name - 1);
}

// Gives the values of the first marked shape, and in `shared` the attributes in which the others
// agree with it. For widths 1, 1 and 3 the value is 1 and the width's bit is cleared at the third
// shape. With nothing marked it returns false and touches neither argument.
bool scan_selected_shapes(shape_values& values, attribute_set& shared) {
    bool any = false;
    for_each_marked_shape([&](shape* item) {
        const shape_values own(*item);
        if (!std::exchange(any, true)) values = own, shared.set();
        for (size_t i = 0; i < kShapeAttributeCount; ++i)
            if (i == kShapeName ? own.name != values.name : own.number[i] != values.number[i]) shared.reset(i);
    });
    return any;
}

// Neither saves for undo nor records; callers do the first before this call and the second after
// it.
void apply_to_selected_shapes(const shape_values& values, attribute_set which) {
    inval_layer_choices(); // a group's marks stand elsewhere around broader lines
    for_each_marked_shape([&](shape* item) {
        // The area covered before the change has to be invalidated while the shape still has its
        // old values; path_changed then takes care of the new state.
        inval_shape_with_wings(item);
        values.apply(item, which);
        path_changed(item);
    });
    inval_layer_choices();
    show_in_layer_controls(values, which);
    UpdateShapePB();
}

void show_in_layer_controls(const shape_values& values, attribute_set which) {
    const Fixed opacity = values.number[kFillOpacity];
    // Undoes the 16-bit limit of the stored opacity: 0xFFFF is shown as exactly kFixedOne, so that
    // a full opacity reads as full.
    if (which[kFillOpacity]) set_floater_opacity(opacity >= UINT16_MAX ? kFixedOne : opacity);
    if (which[kStrokeWidth]) set_shape_linewidth(values.number[kStrokeWidth]);
    if (which[kHasFill]) update_bool_dispatcher(UpdateCategory::ShapeFill, values.number[kHasFill], false);
}

void add_undo_shape_values(shape* item, attribute_set which) {
    // The item reads the shape's values as it is made, so this must run before they are changed.
    add_undo_item(std::make_unique<saved_attributes>(item, which));
}

void save_shape_attributes_for_undo() {
    begin_attribute_edit();
    for_each_marked_shape(add_shape_attr_swap);
}

void set_shape_attributes(const shape_values& values, attribute_set which) {
    // Attributes that complete a shape just drawn are added to its step, so that one undo removes
    // both. Otherwise a new step is opened. Either way the saving has to precede the change.
    if (belongs_to_last_step(which))
        for_each_marked_shape([&](shape* item) { add_undo_shape_values(item, which); });
    else
        save_shape_attributes_for_undo();
    apply_to_selected_shapes(values, which);
    rec_set_shape_attributes(values, which);
    layers_changed();
}

shape_values default_shape_values() {
    shape_values values(*shape_defaults);
    // With a path tool the switches come from the tool flags, and one set bit, for open or for
    // closed paths, is enough to count as on. For other tools those of shape_defaults stand.
    for (const ShapeAttribute paint : {kHasFill, kHasStroke})
        if (draws_paths()) values.number[paint] = (shapes_preferences.tool_flags & tool_flags_of(paint)) != 0;
    return values;
}

void set_shape_defaults(const shape_values& values) {
    // These four go through set_pb_shape_default, so that the bar hears of them and the switches
    // land where the current tool keeps them.
    for (const ShapeAttribute which : {kHasFill, kHasStroke, kFillColor, kStrokeColor})
        set_pb_shape_default(which, values.number[which]);
    // The current colours are changed only as a consequence here: the change is not recorded, and
    // while the colours are lent colour_changed ignores it instead of setting the defaults a
    // second time.
    const RecordingPause pause;
    const ScopedValue lent(colours_are_lent, true);
    set_fg_bg_colors(static_cast<uint32_t>(values.number[kStrokeColor]),
                     static_cast<uint32_t>(values.number[kFillColor]));
    // colour_changed was held off, so the memory of the current colour is brought up to date here.
    keep_colours_of_new_shapes();

    // Applies the remaining attributes. The switches are left out because with a path tool they
    // belong to the tool flags and must not leak into shape_defaults.
    values.apply(shape_defaults.get(), ~attribute_set().set(kHasFill).set(kHasStroke).set(kShapeName));
    const shape& s = *shape_defaults;
    shapes_prefs& p = shapes_preferences;
    p.default_flags = s.flags;
    p.fill_color = s.fill_color, p.fill_opacity = s.fill_opacity;
    p.stroke_color = s.stroke_color, p.stroke_opacity = s.stroke_opacity;
    p.stroke_width = s.stroke_width, p.miter_limit = s.miter_limit, p.flatness = s.flatness;
    p.cap = static_cast<uint16_t>(s.cap()), p.join = static_cast<uint16_t>(s.join());
    save_shape_prefs();
}

void rec_shape_defaults() {
    if (shape_defaults) rec_set_default_shape_attributes(default_shape_values());
}

// The returned function owns copies, so it can run long after this call. It puts back the whole
// preferences record, including changes to other shape preferences made in between, but not the
// name. Without defaults it does nothing, so callers need no test.
std::function<void()> keep_shape_defaults() {
    if (!shape_defaults) return [] {};
    return [values = shape_values(*shape_defaults), prefs = shapes_preferences, colours = colours_when_chosen] {
        values.apply(shape_defaults.get(), kAllButName);
        shapes_preferences = prefs;
        colours_when_chosen = colours;
        save_shape_prefs();
        UpdateShapePB();
    };
}

int32_t current_shape_value(ShapeAttribute which) {
    // If the marked shapes differ, the first one's value is returned; with none marked, it is what
    // a fresh shape_values holds.
    shape_values values;
    attribute_set shared;
    scan_selected_shapes(values, shared);
    return values.number[which];
}

void set_pb_shape_value(ShapeAttribute which, int32_t value, bool dragging) {
    shape_values values;
    attribute_set shared;
    if (!scan_selected_shapes(values, shared)) return;
    if (in_moveable_modal) return UpdateShapePB(); // the dialog relies on them as they are
    // A colour that is dragged makes one step of undo. Its steps are not recorded, but the last one comes again.
    static const void* colour_step = nullptr;
    // The comparison with the open step ends a drag by itself: once another step has been opened,
    // the next colour starts a new one.
    const bool in_drag = colour_step && colour_step == open_undo_step;
    if (shared[which] && values.number[which] == value) {
        if (in_drag) rec_set_shape_attributes(values, attribute_set().set(which));
        if (!dragging) colour_step = nullptr;
        return;
    }
    values.number[which] = value;
    if (!in_drag) save_shape_attributes_for_undo();
    // Must follow the saving, which opens the step; taken earlier, the pointer would be that of
    // the previous step.
    colour_step = dragging ? open_undo_step : nullptr;
    apply_to_selected_shapes(values, attribute_set().set(which));
    rec_set_shape_attributes(values, attribute_set().set(which));
}

void set_pb_shape_default(ShapeAttribute which, int32_t value) {
    const bool is_switch = which == kHasFill || which == kHasStroke;
    shape_values values;
    values.number[which] = value;
    uint32_t& flags = shapes_preferences.tool_flags;
    // Path tools have their own switches, so turning the fill off for them leaves the rectangle
    // and oval tools alone.
    if (is_switch && draws_paths())
        flags = value ? flags | tool_flags_of(which) : flags & ~tool_flags_of(which);
    else
        values.apply(shape_defaults.get(), attribute_set().set(which));
    // Only switches are saved at once. Colours, which can change many times in a drag, wait for
    // store_colours_of_new_shapes or set_shape_defaults.
    if (is_switch) {
        shapes_preferences.default_flags = shape_defaults->flags;
        save_shape_prefs();
    }
    for (const bar_control& control : kBarControls)
        if (control.attribute == which) show(which, control.of_new, value);
}

void switch_paint_of_new_shapes(ShapeAttribute paint, bool on) {
    set_pb_shape_default(paint, on);
    const ShapeAttribute colour = paint == kHasFill ? kFillColor : kStrokeColor;
    // The comparison below tells whether the colour merely followed the current one. Say the fill
    // was off and black, remembered as black, while red was picked: turning it on finds black
    // equal to black and makes it red. A blue fill would differ from the memory and stay blue.
    if (!on || colour_when_chosen(colour) == kKeepsItsOwn) return;
    const uint32_t then = std::exchange(colour_when_chosen(colour), fore_rgb_color);
    if (static_cast<uint32_t>(default_shape_values().number[colour]) == then)
        set_pb_shape_default(colour, static_cast<int32_t>(fore_rgb_color));
}

void UpdateShapePB() {
    if (!shape_defaults) return; // before the tools are set up
    shape_values values;
    attribute_set shared;
    const bool any = scan_selected_shapes(values, shared);
    for (const bar_control& control : kBarControls) {
        // Controls for marked shapes are disabled when there are none; those for new shapes are
        // refreshed in either case.
        enable_disable_objects_in_updt_cat(any, control.of_selected, false);
        if (any) show(control.attribute, control.of_selected, values.number[control.attribute]);
        show(control.attribute, control.of_new, default_shape_values().number[control.attribute]);
    }
    if (any) update_bool_dispatcher(UpdateCategory::ShapeFill, values.number[kHasFill], false);
}

bool draws_shapes() {
    // Relies on the tool numbers from Pen to OvalShape being contiguous; both ends count.
    return CToolSelector::CurrentTool() >= ToolNumber::Pen && CToolSelector::CurrentTool() <= ToolNumber::OvalShape;
}

void begin_shapes_with_current_colour() {
    if (!shape_defaults) return;
    // Read once before the loop, so that changing the stroke colour can't affect the test for the
    // fill.
    const shape_values values = default_shape_values();
    const ShapeAttribute painted = painted_with_current_colour(values);
    for (const ShapeAttribute which : {kStrokeColor, kFillColor}) {
        uint32_t& then = colour_when_chosen(which);
        // What had the current colour goes on with it; another one was chosen on its own, and stays beside it.
        if (then == fore_rgb_color || then == kKeepsItsOwn ||
            (which != painted && static_cast<uint32_t>(values.number[which]) != then))
            continue;
        // The painted colour gets here even if it differs from its memory. The other one does so
        // only if it still equals its memory: with a stroke and a black memory, a black fill turns
        // red along with the stroke, and a blue one stays.
        set_pb_shape_default(which, static_cast<int32_t>(then = fore_rgb_color));
    }
}

void keep_colours_of_new_shapes() {
    for (uint32_t& then : colours_when_chosen)
        if (then != kKeepsItsOwn) then = fore_rgb_color;
}

void keep_own_colour_of_new_shapes(ShapeAttribute which) { colour_when_chosen(which) = kKeepsItsOwn; }

void begin_shapes_as_stored() {
    const std::vector<uint8_t> record = LoadRecord(kColoursWhenChosen, 0, sizeof colours_when_chosen);
    // Without a record, both colours count as chosen while the stored stroke colour was the
    // current one.
    if (record.empty()) return colours_when_chosen.fill(shapes_preferences.stroke_color);
    FieldReader{record.data()}(0, colours_when_chosen);
}

void store_colours_of_new_shapes() {
    shapes_preferences.fill_color = shape_defaults->fill_color;
    shapes_preferences.stroke_color = shape_defaults->stroke_color;
    save_shape_prefs();
    std::array<uint8_t, sizeof colours_when_chosen> record{};
    // The layout has to match what begin_shapes_as_stored reads.
    FieldWriter{record.data()}(0, colours_when_chosen);
    WriteRecord(kColoursWhenChosen, 0, record);
}

void ResetShapePB() {
    colours_when_chosen.fill(fore_rgb_color);
    set_pb_shape_default(kStrokeColor, static_cast<int32_t>(fore_rgb_color));
    set_pb_shape_default(kFillColor, static_cast<int32_t>(back_rgb_color));
    // The colours are reset with any tool, the switches only with one that draws: path tools then
    // start with a stroke alone, the others with a fill alone.
    if (!draws_shapes()) return;
    set_pb_shape_default(kHasFill, !draws_paths());
    set_pb_shape_default(kHasStroke, draws_paths());
}

void ShapesPB_OnColorPalFgChange(uint32_t rgb, bool dragging) { colour_changed(kStrokeColor, rgb, dragging); }
void ShapesPB_OnColorPalBgChange(uint32_t rgb, bool dragging) { colour_changed(kFillColor, rgb, dragging); }

void ShapesPB_OnColorSwap() {
    // Nobody chose the background for a fill that is off: it goes on with the current colour.
    if (!draws_shapes() || default_shape_values().number[kHasFill]) ShapesPB_OnColorPalBgChange(back_rgb_color);
    // The foreground comes second so that it wins for a shape with only a fill. With red in front
    // and white behind, the fill first turns white, and then red, since colour_changed redirects
    // the foreground to it.
    ShapesPB_OnColorPalFgChange(fore_rgb_color);
}
