/*
 * Keeps the current and the background colour, each as RGB and as HSV, and passes changes on to
 * the brush, shapes, texts, the paint bucket, palettes, sliders and the script recording. Two
 * pointers select the pair that is being edited, and the setters write through them before
 * spread_change tells the others. A drag takes the same path but leaves out what should happen
 * once, which end_color_drag makes up for. Code that has written the stored RGB values itself
 * calls total_rgb_change instead.
 */
#include "Source/Colour/ColourState.h"

#include "Platform/Basics/Resources.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/CanvasOps/MetaUndo.h"
#include "Source/Colour/ColourPictures.h"
#include "Source/Colour/ColourTokens.h"
#include "Source/ContentLibraries/CloneTokens.h"
#include "Source/ContentLibraries/GradientEditor.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/Tools/PenEnds.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/FileIO/Printing/Separation.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/ChangedSettings.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/RecordedSettings.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Fill/FillBitset.h"
#include "Source/Selections/Fill/PaintBucket.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Shapes/ShapeTools.h"
#include "Source/Text/TextPanel.h"
#include "Source/brushcontrols/ColourVariability.h"

#include <utility>

uint32_t fore_rgb_color = 0, fore_hsv_color = 0;
// HSV has the hue in the top byte, then saturation and value, with the lowest byte spare.
// 0x0000FF00 is saturation 0 at value 255, the same white as the RGB beside it.
uint32_t back_rgb_color = 0x00FFFFFF, back_hsv_color = 0x0000FF00;
// Both pointers must point into the same pair; edit() moves them together.
uint32_t* cur_rgb_color = &fore_rgb_color;
uint32_t* cur_hsv_color = &fore_hsv_color;
// Sliders in 16.16 fixed point, from 0 to 255. With color_info_hsv they hold hue, saturation and
// value in this order.
Fixed red_fixed = 0, green_fixed = 0, blue_fixed = 0;
bool printable_colors = false;

namespace {

bool color_info_hsv = false;
int16_t report_rgb = 0;

void edit(bool current) {
    cur_rgb_color = current ? &fore_rgb_color : &back_rgb_color;
    cur_hsv_color = current ? &fore_hsv_color : &back_hsv_color;
}

bool is_current(e_color_selector pair) {
    return pair == e_color_selector::edited ? editing_current_color() : pair == e_color_selector::current;
}

// The brush has colours of its own: what can be printed of the chosen ones.
void give_to_brush(bool current) {
    // Only this copy is made printable. The chosen colour stays as it was, so the brush can get it
    // back when the check is turned off.
    uint32_t color = current ? fore_rgb_color : back_rgb_color;
    printable_color_check(&color);
    current ? set_brush_state_cur_color(color) : set_brush_state_bkg_color(color);
    changed_mask |= current ? ChangedSetting::CurrentColor : ChangedSetting::BackgroundColor;
}

void tell_shapes(bool current, bool dragging = false) {
    current ? ShapesPB_OnColorPalFgChange(fore_rgb_color, dragging)
            : ShapesPB_OnColorPalBgChange(back_rgb_color, dragging);
}

// Texts take the colour on, and the paint bucket pours it.
void tell_texts_and_bucket(bool current, bool dragging = false) {
    text_color_change(dragging);
    // Pouring waits for the end of a drag, or each movement of the mouse would fill again.
    if (current && !dragging) pour_chosen_colour();
}

bool has_colour(int16_t tool) {
    return tool == ToolNumber::Brush || tool == ToolNumber::Text || tool == ToolNumber::Dropper ||
           tool == ToolNumber::Fill || is_shape_tool(tool);
}

void record(bool current) {
    rec_color_change(current, current ? fore_rgb_color : back_rgb_color);
    record_tool_without_colour();
}

uint8_t byte_of(uint32_t color, int shift) { return static_cast<uint8_t>(color >> shift); }

// Who takes a colour wants to paint with it, and no longer with those of the clone source.
void leave_source_colours() {
    const int16_t tool = Tessary::Umbrane::Tools::CToolSelector::CurrentTool();
    const bool paints = tool == ToolNumber::Brush || tool == ToolNumber::Dropper || eraser_points();
    if (!paints || colours_are_lent || global_pbs || palette_mode_wants_source()) return;
    brush_has_chosen_colour();
    // The call below is a toggle: without this test it would turn the clone colours on for a brush
    // that does not use them.
    if (!brush_uses_clone_color()) return;
    toggle_use_clone_color();
    tell_color_source();
}

// A tool that has no colour gives way to the brush. A pen's eraser goes on: the colour is for the tip.
void take_brush(bool current) {
    constexpr int16_t kBrushInHand = 337;
    const bool erases = !global_pbs && eraser_points();
    // The tool changes before leave_source_colours asks for it, so that the brush just taken
    // counts as painting.
    if (!colours_are_lent && !erases && !has_colour(Tessary::Umbrane::Tools::CToolSelector::CurrentTool())) {
        set_tool(ToolNumber::Brush);
        show_hint_once(kBrushInHand);
    }
    if (current) leave_source_colours();
}

// Expects the new colour in both stored forms. The brush gets its colour before brush_color_change
// tells of it. While dragging, the tool stays and the bucket does not pour; recording is not left
// out here, so drag_color_hsv and rgb_dragged pause it themselves.
void spread_change(bool redraw, bool dragging = false) {
    const bool current = editing_current_color();
    give_to_brush(current);
    tell_shapes(current, dragging);
    color_squares_update(current, redraw);
    if (!dragging) take_brush(current);
    brush_color_change();
    tell_texts_and_bucket(current, dragging);
    record(current);
}

// The hue of a grey is only there: it stays what it was.
void follow_rgb(uint32_t& hsv, uint32_t rgb) {
    constexpr uint32_t kHue = 0xFF000000, kSaturation = 0xFF0000;
    // An HSV that already gives this RGB is left alone, since converting back would round it and
    // let the hue drift.
    if (hsv2rgb(hsv) == rgb) return;
    const uint32_t found = rgb2hsv(rgb);
    // If the hue byte was 0x55 and the new colour is a grey, saturation and value come from the
    // grey and the hue stays 0x55, so a slider that raises saturation again returns to the old
    // hue.
    hsv = found & kSaturation ? found : (hsv & kHue) | (found & ~kHue);
}

// Of the stored RGB values, in the brush and on palettes.
void show_colours(bool current) {
    // The edited pair and the one named by `current` may differ, so both are brought in line
    // before anything is shown.
    follow_rgb(*cur_hsv_color, *cur_rgb_color);
    current ? follow_rgb(fore_hsv_color, fore_rgb_color) : follow_rgb(back_hsv_color, back_rgb_color);
    give_to_brush(current);
    unpack_rgb_fixed();
    brush_color_change();
    color_squares_update(false, false);
    color_squares_update(true, false);
    color_text_update(false);
}

void set_slider(Fixed& slider, int16_t category, Fixed value) {
    // Stored before the palettes are told, so that whoever reads the slider in response finds the
    // new value.
    slider = value;
    update_fixed_dispatcher(category, value, false);
}

} // namespace

// Taking a colour can put the brush in hand, as take_brush does. For a brushing tool without a
// colour, or with lent colours, the tool is therefore recorded after the colour, and for stamps
// and the cloner the clone points as well.
void record_tool_without_colour() {
    const auto* tool = Tessary::Umbrane::Tools::CToolSelector::GetCurrentTool();
    if (has_colour(tool->id) || !(colours_are_lent || tool->IsBrushingTool())) return;
    record_tool();
    if (stamp_in_hand() || tool->id == ToolNumber::Cloner) rec_clone_points();
}

// The values are written directly, so total_rgb_change has to work out their HSV and tell the
// others. edit(true) comes first because the selector `edited` depends on it.
void init_color_picker() {
    edit(true);
    fore_rgb_color = 0;
    back_rgb_color = 0xFFFFFF;
    total_rgb_change(e_color_selector::background);
    total_rgb_change(e_color_selector::edited);
}

// No colour has changed: texts and shapes that are chosen keep theirs.
void edit_color(bool current) {
    edit(current);
    show_colours(current);
}

// HSV is kept beside RGB because the hue of a grey cannot be found again from its RGB.
void update_color_prefs() {
    prefs.foreground_color = fore_rgb_color;
    prefs.background_color = back_rgb_color;
    prefs.foreground_hsv = fore_hsv_color;
    prefs.background_hsv = back_hsv_color;
}

void set_color_rgb(uint32_t rgb, bool redraw, bool dragging) {
    *cur_rgb_color = rgb;
    // Must come before the palettes are told: the readouts of hue, saturation and value take the
    // stored HSV, not the RGB.
    follow_rgb(*cur_hsv_color, rgb);
    spread_change(redraw, dragging);
    unpack_rgb_fixed();
    color_text_update(redraw);
    update_global_ramp();
}

// Keeps the HSV exactly as given and derives the RGB from it. The other way round, a hue chosen at
// saturation 0 would be lost.
void set_color_hsv(uint32_t hsv, bool redraw, bool dragging) {
    *cur_hsv_color = hsv;
    *cur_rgb_color = hsv2rgb(hsv);
    spread_change(redraw, dragging);
    color_text_update(redraw);
    update_global_ramp();
}

// For each movement of a drag in the edited colour. Nothing is recorded until the function
// returns, and end_color_drag has to follow to record the result and finish what a drag puts off.
void drag_color_hsv(uint32_t hsv) {
    const RecordingPause pause;
    *cur_hsv_color = hsv;
    *cur_rgb_color = hsv2rgb(hsv);
    unpack_rgb_fixed();
    spread_change(true, true);
    color_text_update(true);
    ramp_editor_update();
}

// The colour is already stored and in the brush from the last movement. What remains is what a
// drag leaves out: shapes and texts get the final colour, the bucket pours, a tool without colour
// gives way, and one change is recorded.
void end_color_drag(e_color_selector changed) {
    const bool current = is_current(changed);
    tell_shapes(current);
    color_squares_update(current, true);
    take_brush(current);
    tell_texts_and_bucket(current);
    record(current);
    update_global_ramp();
}

// set_color_rgb writes to whichever pair is being edited, so the pointers go to each in turn and
// then back to where the user had them. The current colour comes last.
void set_fg_bg_colors(uint32_t current, uint32_t background) {
    const bool edited = editing_current_color();
    edit(false);
    set_color_rgb(background, false);
    edit(true);
    set_color_rgb(current, false);
    edit(edited);
}

// What shows the current colour as that of fills.
static void update_fill_colour(bool redraw) {
    update_void_dispatcher(UpdateCategory::FillPreview, redraw);
    if (fill_with == 0) update_void_dispatcher(UpdateCategory::FillSelector, false);
}

// HSV is swapped along with RGB instead of being worked out again, so greys keep their hues. The
// pointers stay, which means that the edited pair now holds the other colour and the sliders must
// be unpacked. Shapes hear of one swap, not of two changes.
void swap_colors() {
    std::swap(fore_rgb_color, back_rgb_color);
    std::swap(fore_hsv_color, back_hsv_color);
    give_to_brush(true);
    give_to_brush(false);
    unpack_rgb_fixed();
    for (const int16_t category :
         {UpdateCategory::CurrentColor, UpdateCategory::CurrentColor2, UpdateCategory::BackgroundColor})
        update_void_dispatcher(category, true);
    update_fill_colour(true);
    color_text_update(true);
    brush_color_change();
    leave_source_colours();
    tell_texts_and_bucket(true);
    record(true);
    record(false);
    ShapesPB_OnColorSwap();
    update_color_pictures();
    update_global_ramp();
}

// For callers that have already written the stored RGB. HSV, brush and sliders follow in
// show_colours, and unlike spread_change it does not call record().
void total_rgb_change(e_color_selector changed, bool dragging) {
    const bool current = is_current(changed);
    tell_shapes(current, dragging);
    tell_texts_and_bucket(current, dragging);
    show_colours(current);
    if (!dragging) take_brush(current);
}

void color_squares_update(bool current, bool redraw) {
    if (current) {
        update_void_dispatcher(UpdateCategory::CurrentColor, redraw);
        update_void_dispatcher(UpdateCategory::CurrentColor2, redraw);
        update_pixel_dispatcher(UpdateCategory::CurrentColor, *cur_rgb_color, redraw);
        update_fill_colour(redraw);
    } else {
        update_void_dispatcher(UpdateCategory::BackgroundColor, redraw);
        update_void_dispatcher(UpdateCategory::CurrentColor2, redraw); // the ring and the triangle
    }
    update_color_pictures();
}

void redraw_color_squares() {
    color_squares_update(true, false);
    color_squares_update(false, false);
}

void color_text_update(bool redraw) {
    const auto show = [redraw](int16_t category, int value) {
        update_short_dispatcher(category, static_cast<int16_t>(value), redraw);
    };
    const uint32_t rgb = *cur_rgb_color, hsv = *cur_hsv_color;
    show(UpdateCategory::Red, byte_of(rgb, 16));
    show(UpdateCategory::Green, byte_of(rgb, 8));
    show(UpdateCategory::Blue, byte_of(rgb, 0));
    // The hue is a circle, so its byte is scaled by 100/256 and stops short of 100: 128 gives 50
    // and 255 gives 99. Saturation and value divide by 255, and a full byte reads 100.
    show(UpdateCategory::Hue, byte_of(hsv, 24) * 25 >> 6);
    show(UpdateCategory::Saturation, byte_of(hsv, 16) * 100 / 255);
    show(UpdateCategory::Value, byte_of(hsv, 8) * 100 / 255);
    update_void_dispatcher(UpdateCategory::InfoTopLeft, redraw);
    update_void_dispatcher(UpdateCategory::InfoBottomRight, redraw);
}

// --- Sliders

void set_red_fixed(Fixed value) { set_slider(red_fixed, UpdateCategory::Red, value); }
void set_green_fixed(Fixed value) { set_slider(green_fixed, UpdateCategory::Green, value); }
void set_blue_fixed(Fixed value) { set_slider(blue_fixed, UpdateCategory::Blue, value); }

void unpack_rgb_fixed() {
    // Shifted by 8, hue, saturation and value lie where red, green and blue do, and the same three
    // shifts serve both.
    const uint32_t channels = color_info_hsv ? *cur_hsv_color >> 8 : *cur_rgb_color;
    const auto take = [channels](const Fixed& slider, int shift, void (*set)(Fixed)) {
        const Fixed value = byte_of(channels, shift) * kFixedOne;
        // Only sliders that differ are set and announced. One left at 100.4 differs from the byte
        // 100 and moves to the whole number.
        if (value != slider) set(value);
    };
    take(red_fixed, 16, set_red_fixed);
    take(green_fixed, 8, set_green_fixed);
    take(blue_fixed, 0, set_blue_fixed);
}

static void mix_channels(bool dragging) {
    // Rounds to the nearest whole number: 99.5 becomes 100. Sliders must not exceed 255, as 255.5
    // would round to 256 and carry into the channel above.
    const auto channel = [](Fixed slider) { return static_cast<uint32_t>((slider + 0x8000) >> 16); };
    const uint32_t channels = channel(red_fixed) << 16 | channel(green_fixed) << 8 | channel(blue_fixed);
    if (color_info_hsv)
        set_color_hsv(channels << 8, true, dragging);
    else
        set_color_rgb(channels, true, dragging);
}

// The channels of one colour, set one after the other for the same layer, are one step of undo.
static void respond(bool dragging) {
    // Stamps of the newest undo step before a series of mixings and after its last one. If the
    // newest is 7 and setting red adds 8, then green adds 9, before_mixing stays 7 and both are
    // joined into one step.
    static uint32_t before_mixing = 0, last_mixed = 0; // steps
    static const cruiser* mixed_for = nullptr;         // may be gone
    canvas* doc = canvas::main_buffer;
    const uint32_t before = newest_undo_stamp(doc);
    const cruiser* layer = doc ? doc->current_layer : nullptr;
    // A series starts anew when the layer is another or when a step was added or undone since the
    // last mixing. The exchange stands first so that the layer is noted in either case. The old
    // pointer is only compared, not followed.
    if (std::exchange(mixed_for, layer) != layer || before != last_mixed) before_mixing = before;
    mix_channels(dragging);
    last_mixed = newest_undo_stamp(doc);
    // If the mixing added no step, there is nothing to join.
    if (last_mixed != before) join_steps_after(doc, before_mixing, L"Colour");
}

void rgb_respond() { respond(false); }

void rgb_dragged() {
    const RecordingPause pause;
    respond(true);
}

bool get_color_info_hsv() { return color_info_hsv; }
int16_t get_report_rgb() { return report_rgb; }

// A plain click goes back and forth between 0 and 1. Shift leads to 2 from either, and from 2 a
// click with or without shift returns to 0, the state in which the menu item for RGB is checked.
void hsv_square_hit(bool shift) {
    if (shift && report_rgb != 2)
        report_rgb = 2;
    else
        report_rgb = report_rgb == 0 ? 1 : 0;
    update_void_dispatcher(UpdateCategory::CurrentColor, false);
    update_void_dispatcher(UpdateCategory::CurrentColor2, false);
    update_menu_category(MenuFact::ReadoutInRGB, report_rgb == 0);
}

// --- Printable colours

bool set_printable_colors_check(bool on) {
    if (on && !printable_colors) {
        constexpr int16_t kTexts = 1, kStandardSeparation = 190;
        Str255 setting;
        GetIndString(setting, kTexts, kStandardSeparation);
        // The separation must be ready before the setting goes on. If that fails, the setting, the
        // brush and the palettes stay as they were, and the caller learns it from the false.
        if (!separation_setup(setting)) {
            stop_alert(kNoMemoryMessage);
            return false;
        }
    } else if (!on && printable_colors) {
        separation_terminate();
    }
    // The brush holds filtered copies of the colours, so both are handed over again once the flag
    // has its new value, and only if it changed.
    if (std::exchange(printable_colors, on) != on) {
        give_to_brush(true);
        give_to_brush(false);
    }
    color_squares_update(editing_current_color(), false);
    update_bool_dispatcher(UpdateCategory::PrintableColors, on, false);
    return true;
}

void use_printable_color_changeproc(bool on) {
    // A setting that could not be turned on is not recorded.
    if (set_printable_colors_check(on)) rec_short_parameter_change(parameter_printable_colors_check_box, on);
}

// True while the chosen mask is a channel; without a document it is false.
bool is_grayscale_mode() {
    const canvas* doc = canvas::main_buffer;
    return doc && is_channel(doc->get_selected_mask());
}

void CMDSwapColors(const CMDParams& params) {
    if (params.mayRun) swap_colors();
}
