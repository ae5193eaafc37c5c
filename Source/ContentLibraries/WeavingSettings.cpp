/*
 * Keeps four slider values, turns them into the thread sizes of global_weaving, and moves colours
 * between that weave and the colour set. A value set by hand or played from a script takes the
 * same path: it is stored, the warp or weft is resized, the weave is marked as changed, the
 * dispatchers tell the controls, and the step is recorded. setup_fiber_scale_sliders() goes the
 * other way, from weave to sliders; it has to run when another weave becomes current, since the
 * values here outlive the old one.
 */
#include "Source/ContentLibraries/WeavingSettings.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/Colour/ColourSet.h"
#include "Source/ContentLibraries/WeaveLanguage.h"
#include "Source/ContentLibraries/Weaving.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Workspaces/WorkspaceElements.h"

#include <cstring>

namespace {

// The three codes are for the dispatcher, the script and the dialog. The value is live state in
// 16.16 fixed point, which fiber_value() hands out by reference.
struct SliderFacts {
    int16_t category, parameter, label;
    Fixed value = 0;
};
// Indexed by the number of a FiberSlider, so the rows must keep the order of that enum.
SliderFacts sliders[] = {
    {UpdateCategory::WeaveHScale, parameter_fiber_h_scale, 144},
    {UpdateCategory::WeaveVScale, parameter_fiber_v_scale, 145},
    {UpdateCategory::WeaveHThickness, parameter_fiber_h_thick, 146},
    {UpdateCategory::WeaveVThickness, parameter_fiber_v_thick, 147},
};
SliderFacts& facts(FiberSlider slider) { return sliders[static_cast<size_t>(slider)]; }
bool is_scale(FiberSlider slider) { return slider == FiberSlider::HScale || slider == FiberSlider::VScale; }

// Splits the distance between threads into thread and gap. The thread is capped at the whole
// distance, so the gap can't fall below 0: a scale of 5 and a share of 0.5 give 2.5, rounded to 3,
// and a gap of 2.
void size_threads(Threads& threads, Fixed scale, Fixed share) {
    // Rounds to the nearest pixel, but gives at least 1. The shift by 15 keeps one bit of the
    // fraction: 2.5 becomes 5, plus 1 is 6, halved 3. A share of 0 thus still leaves a thread of
    // one pixel.
    const auto pixels = [](Fixed value) { return static_cast<uint16_t>(std::max((value >> 15) + 1, 2) >> 1); };
    threads.thickness = std::min(pixels(FixedProduct(share, scale)), pixels(scale));
    threads.gap = static_cast<uint16_t>(pixels(scale) - threads.thickness);
}

void follow(FiberSlider slider, bool dragging) {
    using enum FiberSlider;
    update_fixed_dispatcher(facts(slider).category, facts(slider).value, dragging);
    // Without a weave the slider still keeps and shows its value.
    if (!global_weaving) return;
    // Moving either slider of a pair needs both values, because the thickness is a share of the
    // scale.
    if (slider == HScale || slider == HThickness)
        size_threads(global_weaving->warp, fiber_value(HScale), fiber_value(HThickness));
    else
        size_threads(global_weaving->weft, fiber_value(VScale), fiber_value(VThickness));
    weaving_was_changed(dragging);
}

void show_cloth(bool dragging) {
    // The dispatcher takes 16 bits, so a repeat of 40000 pixels is shown as 32767.
    const auto shown = [](const Threads& t) {
        return static_cast<int16_t>(std::min<int>(t.repeat_in_pixels(), INT16_MAX));
    };
    update_short_dispatcher(UpdateCategory::WeaveColumns, shown(global_weaving->warp), dragging);
    update_short_dispatcher(UpdateCategory::WeaveRows, shown(global_weaving->weft), dragging);
    update_short_dispatcher(UpdateCategory::WeaveFiberType, global_weaving->fiber_type == weaving::kShaded, dragging);
    update_void_dispatcher(UpdateCategory::WeavePreview, dragging);
    update_void_dispatcher(UpdateCategory::FillPreview, dragging);
}

bool handle_slider(FiberSlider slider, int16_t mode, session_channel* channel, char** cursor) {
    constexpr double kWidest = 20;
    // Only parsing looks at the text, and no further than the end of the line, so that "percent"
    // in a later line doesn't count.
    const bool scale = is_scale(slider);
    // A distance is written in whole pixels; older texts give it in percent.
    const bool in_percent =
        !scale || (mode == kParseMode &&
                   std::string_view(*cursor, std::strcspn(*cursor, "\r")).find("percent") != std::string_view::npos);
    Fixed value = 0;
    if (!handle_parameter({facts(slider).parameter,
                           in_percent ? kPercent : kInteger,
                           {facts(slider).label, list_row::kSlider},
                           scale ? 1.0 : 0.0,
                           scale ? kWidest : 1.0},
                          &value, mode, channel, cursor))
        return false;
    // Only playing touches the weave, and it does so as if the slider had just been let go.
    if (mode == kPlayMode) fiber_respond_proc(slider, value);
    return true;
}

// A parameter whose value means nothing: in text it is its keyword alone.
bool handle_action(int16_t parameter, void (*run)(), int16_t mode, session_channel* channel, char** cursor) {
    if (mode == kParseMode) {
        if (!assure_eol(cursor)) return false;
        rec_short_parameter_change_direct(channel, parameter, 0);
        return true;
    }
    // Parsing has stored a 0 as the value. It must be read past here, or the next read from the
    // channel would start two bytes early.
    if (session_get_bytes(channel, nullptr, sizeof(int16_t), kItemShorts) != kSessionRead) return false;
    if (mode == kPrintMode) script_output((std::string(keyword_of_parameter(parameter)) + '\n').c_str());
    if (mode == kPlayMode) run();
    return true;
}

// Gives the table entry itself, to be read or replaced. The symbol must yield an index in the
// alphabet, because front() needs one.
uint32_t& color_of(char symbol) {
    return global_weaving->color_table[string_to_index({&symbol, 1}, global_weaving->color_alphabet).front()];
}

// toupper() isn't defined for negative values other than EOF, and a plain char above 127 can be
// negative.
char upper_case(char symbol) { return static_cast<char>(std::toupper(static_cast<unsigned char>(symbol))); }

// Those of the colours that its threads have, in the order in which they first come.
std::string symbols_in_use() {
    // Upper and lower case count as one: a warp of AaB and a weft of bC give ABC. A text without
    // readable symbols adds nothing.
    std::string found;
    for (const Threads* threads : {&global_weaving->warp, &global_weaving->weft})
        for (const char written : getpat(threads->color_text, global_weaving->color_alphabet).symbols.value_or("")) {
            const char symbol = upper_case(written);
            if (found.find(symbol) == found.npos) found += symbol;
        }
    return found;
}

} // namespace

Fixed& fiber_value(FiberSlider slider) { return facts(slider).value; }

// Reads the stored value, so the caller must have written it through fiber_value() first.
void fiber_changeproc(FiberSlider slider) { follow(slider, true); }

void set_fiber(FiberSlider slider, Fixed value) {
    const int steps = is_scale(slider) ? 1 : 100;
    // Rounds to whole pixels for a scale and to whole percent for a share: 4.6 becomes 5, and
    // 0.333 becomes 33 percent.
    fiber_respond_proc(slider, trueround(1.0 * value * steps / kFixedOne) * kFixedOne / steps);
}

void fiber_respond_proc(FiberSlider slider, Fixed value) {
    // Stored first, since follow() takes the value from here.
    facts(slider).value = value;
    follow(slider, false);
    rec_long_parameter_change(facts(slider).parameter, value);
}

void fiber_type_changeproc(bool shaded) {
    const uint16_t type = shaded ? weaving::kShaded : weaving::kFlat;
    // exchange() sets the new type and returns the old one, so choosing the same type again
    // neither marks the weave nor records a step.
    if (!global_weaving || std::exchange(global_weaving->fiber_type, type) == type) return;
    weaving_was_changed();
    rec_short_parameter_change(parameter_fiber_type, shaded);
}

void setup_fiber_scale_sliders() {
    using enum FiberSlider;
    if (!global_weaving) return;
    const Threads &warp = global_weaving->warp, &weft = global_weaving->weft;
    fiber_value(HScale) = warp.spacing() * kFixedOne;
    fiber_value(VScale) = weft.spacing() * kFixedOne;
    // The share is worked out from whole pixels: a thickness of 3 at a spacing of 5 gives 0.6,
    // even if the user had set 0.5.
    fiber_value(HThickness) = FixRatio(warp.thickness, warp.spacing());
    fiber_value(VThickness) = FixRatio(weft.thickness, weft.spacing());
    for (const SliderFacts& slider : sliders)
        update_fixed_dispatcher(slider.category, slider.value, false);
    update_text_dispatcher(UpdateCategory::WeaveName, PStr(item_name(LibraryKind::Weaves, global_weaving_name)), false);
    // Not weaving_was_changed(), because showing a weave must not mark it as changed.
    show_cloth(false);
}

void weaving_was_changed(bool dragging) {
    // Needs a current weave; the callers here check for one first.
    global_weaving->changed = true;
    show_cloth(dragging);
}

void get_weaving_color_set() {
    if (!global_weaving) return;
    {
        // Building the set is kept out of the recording. The pause has to end with this block, so
        // that the single command after it is recorded.
        const RecordingPause pause;
        if (!make_new_color_set()) return;
        for (const char symbol : symbols_in_use())
            add_specific_color_to_set(color_of(symbol), {&symbol, 1});
        own_swatches = false; // the weave has them
    }
    rec_short_parameter_change(parameter_weaving_get_color, 0);
}

void put_weaving_color_set() {
    constexpr int16_t kNamesDecide = 322;
    if (!global_weaving || !color_set_handle) return;
    const std::string in_use = symbols_in_use();
    bool has_some = false;
    for (const crec& record : color_set_records()) {
        const std::string_view name = color_name(record);
        if (name.empty()) continue;
        // Only the first character of a name counts, and of two records with the same symbol the
        // later one wins.
        color_of(name.front()) = record.color;
        // This decides only whether the hint appears; colours are stored for symbols that no
        // thread uses, too.
        has_some |= in_use.find(upper_case(name.front())) != in_use.npos;
    }
    if (!has_some) show_hint(kNamesDecide);
    // Woven again before the change is announced, so that a preview drawn at once can show the new
    // colours.
    weave(*global_weaving);
    weaving_was_changed();
    rec_short_parameter_change(parameter_weaving_put_color, 0);
}

// --- In scripts

bool proc_fiber_type(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    int32_t shaded = 0;
    if (!handle_parameter({parameter_fiber_type, kChecked, {142, list_row::kRadioButtons, 2}}, &shaded, mode, channel,
                          cursor))
        return false;
    if (mode == kPlayMode) fiber_type_changeproc(shaded != 0);
    return true;
}
bool proc_fiber_h_scale(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_slider(FiberSlider::HScale, mode, channel, cursor);
}
bool proc_fiber_v_scale(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_slider(FiberSlider::VScale, mode, channel, cursor);
}
bool proc_fiber_h_thick(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_slider(FiberSlider::HThickness, mode, channel, cursor);
}
bool proc_fiber_v_thick(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_slider(FiberSlider::VThickness, mode, channel, cursor);
}
bool proc_weaving_get_color(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_action(parameter_weaving_get_color, get_weaving_color_set, mode, channel, cursor);
}
bool proc_weaving_put_color(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_action(parameter_weaving_put_color, put_weaving_color_set, mode, channel, cursor);
}
