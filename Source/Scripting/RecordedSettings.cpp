/*
 * Records the program's settings as tokens, and gives the painter's own back after a script has
 * changed them. One table drives both: a row can write its setting into the recording, and can
 * give a function that puts the present value back later. OwnSettings holds one entry for each row
 * at the same index, and finds changes by comparing the tokens that a setting would write. It is
 * made before the script changes anything, told when the recording's first settings are through,
 * and ends with PutBack. Around a pause the order is HandOver, TakeBack, GoOn.
 */
#include "Source/Scripting/RecordedSettings.h"

#include "Platform/Basics/Endian.h"
#include "Source/BrushLibrary/BrushCache.h"
#include "Source/BrushLibrary/VariantTokens.h"
#include "Source/CanvasOps/Layers/LayerSettings.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/Colour/ColourSetFile.h"
#include "Source/Colour/ColourState.h"
#include "Source/Colour/ColourTokens.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/CloneTokens.h"
#include "Source/ContentLibraries/LibraryTokens.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Core/ScopedValue.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Fill/PaintBucket.h"
#include "Source/Selections/MagicWand.h"
#include "Source/Selections/Paths/PathLibrary.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Shell/BrushTracking.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextTool.h"
#include "Source/autopainting/Underpainting.h"

namespace {

using enum LibraryKind;

// For what is read and set as one value.
template <auto read, auto set>
std::function<void()> keep() {
    // The value is read when keep is called and held in the function. It is set only if it differs
    // by then, so an unchanged setting causes no work or redrawing.
    return [own = read()] {
        if (!(read() == own)) set(own);
    };
}

void record_transparency() {
    rec_short_parameter_change(parameter_preserve_transparency, prefs.preserve_transparency);
    // Written only while it is on. The setting gives one token when this is off and two when it is
    // on, so as_recorded still shows the difference.
    if (prefs.pick_up_underlying_color) rec_short_parameter_change(parameter_pick_up_underlying_color, 1);
}
std::function<void()> keep_transparency() {
    return keep<[] { return std::pair(prefs.preserve_transparency, prefs.pick_up_underlying_color); },
                [](const auto& own) {
                    pick_up_underlying_color_changeproc(own.second);
                    preserve_transparency_changeproc(own.first);
                }>();
}

std::function<void()> keep_bucket() {
    return keep<[] { return std::pair(bucket, fill_with); },
                [](const auto& own) {
                    std::tie(bucket, fill_with) = own;
                    init_bucket_palette();
                }>();
}

std::function<void()> keep_wand() {
    return keep<[] { return wand; },
                [](const wand_settings& own) {
                    wand = own;
                    update_wand_info();
                }>();
}

void record_printable_colours() { rec_short_parameter_change(parameter_printable_colors_check_box, printable_colors); }

void record_colours() {
    rec_color_change(true, fore_rgb_color);
    rec_color_change(false, back_rgb_color);
}
std::function<void()> keep_colours() {
    // Kept as a pair: if one of the two colours differs, both are set.
    return keep<[] { return std::pair(fore_rgb_color, back_rgb_color); },
                [](const auto& own) {
                    const ScopedValue lent(colours_are_lent, true); // they are not for what is selected
                    set_fg_bg_colors(own.first, own.second);
                }>();
}

// The wand and the crop tool would put the selection aside, and what is done with them is recorded as a whole.
bool puts_selection_aside(int16_t tool) { return tool == ToolNumber::MagicWand || tool == ToolNumber::Crop; }
// With another tool an empty text would go, a line would end, and a free transform has no handles.
bool is_needed(int16_t tool) {
    const text_cruiser* text = active_text_layer();
    return (tool == ToolNumber::Text && text && text->text->Empty()) || draws_paths(tool) ||
           (tool == ToolNumber::LayerAdjuster && current_reference());
}
// The modes are put back in any case, the tool only under conditions. A painter who began with the
// magic wand and gets a brush from the script is left with the brush, because taking the wand
// again would put the selection aside.
std::function<void()> keep_tool() {
    return [own = Tessary::Umbrane::Tools::CToolSelector::CurrentTool(), modes = hard_modes()] {
        set_hard_modes(modes);
        const int16_t now = Tessary::Umbrane::Tools::CToolSelector::CurrentTool();
        if (now != own && !is_needed(now) && !puts_selection_aside(own)) set_tool(own);
    };
}

// The kind is a template argument, so the lambdas capture nothing and can stand in a constexpr
// table as plain functions.
template <LibraryKind kind>
constexpr recorded_setting library_row(const char* name) {
    return {name, [] { rec_library_item(kind); }, [] { return keep_library_item(kind); }, true};
}

// The order counts, for recording and for putting back: a row may disturb what other rows set, and
// those that repair it come later. The clone source follows the pattern, and the tool follows the
// colours. follow_first_settings also relies on brush, colours and tool coming in this order.
constexpr recorded_setting kSettings[] = {
    {"brush", rec_current_variant_complete, keep_brush, true},
    {"paper", rec_current_paper, keep_papers, true},
    library_row<Portfolio>("image portfolio"),
    library_row<Gradients>("gradient"),
    library_row<Weaves>("weave"),
    library_row<Patterns>("pattern"),
    library_row<Nozzles>("nozzle"),
    {"selection library", rec_frisket_library_change, keep_frisket_library, true},
    {"transparency", record_transparency, keep_transparency, true},
    {"clone source", rec_clone_source, keep_clone_source}, // the pattern has taken its place
    {"underpainting", rec_underpainting, keep_underpainting},
    {"paint bucket", rec_bucket_options, keep_bucket}, // the gradient and the pattern have become the fill
    {"magic wand", rec_wand_options, keep_wand},
    {"duplicates", rec_duplicate_transform, keep<get_duplicate_transform, set_duplicate_transform>, false, true},
    {"new shapes", rec_shape_defaults, keep_shape_defaults}, // playing them also sets the colours
    {"brush tracking", rec_brush_tracking, keep<read_brushtracking_settings, use_brush_tracking>, false, true},
    {"colour set", rec_color_set, keep<current_color_set, take_color_set>, false, true},
    {"printable colours", record_printable_colours,
     keep<[] { return printable_colors; }, use_printable_color_changeproc>, false, true},
    {"colours", record_colours, keep_colours},         // after which playing knows that the recording has begun
    {"next text", [] {}, keep_next_text, false, true}, // each text is recorded with its own
    {"tool", record_tool, keep_tool}, // the colours have put erasing tools away; a text is left with its tool
    {"clone points", rec_clone_points, keep_clone_points}, // which are those of the brush or tool in hand
};

} // namespace

// With the wand or the crop tool nothing is written, so as_recorded gives the same empty result
// for both, and going from one to the other doesn't count as a change.
void record_tool() {
    if (const int16_t tool = Tessary::Umbrane::Tools::CToolSelector::CurrentTool(); !puts_selection_aside(tool))
        rec_new_mode(tool);
}

std::span<const recorded_setting> recorded_settings() { return kSettings; }

void record_settings() {
    for (const recorded_setting& setting : kSettings)
        setting.record();
}

void record_state_stuff() {
    for (const recorded_setting& setting : kSettings)
        if (setting.in_looks) setting.record();
}

// Gives the tokens that the setting would write now, without touching the real recording. Two
// results with equal bytes mean an equal setting, which spares every setting a comparison of its
// own.
std::vector<uint8_t> as_recorded(const recorded_setting& setting) {
    session_channel memory;
    memory.flags = session_channel::kForComparing;
    const RecordingInto only(&memory);
    setting.record();
    return std::move(memory.data);
}

namespace {

// The tokens that a recording begins with set the same later.
bool chooses(const token_header& played, const std::vector<uint8_t>& recorded) {
    // Parameters share their token, so the token alone would take a change of one parameter for a
    // change of another. The low byte of the second word tells which one it is.
    const bool is_parameter = played.token == kLongParameterToken || played.token == kShortParameterToken;
    // A token begins with its number in two bytes, has its parameter in the next two and its whole
    // length, header included, in four bytes at offset 4. A first token of length 12 puts the
    // second at 12.
    for (size_t at = 0; at + kTokenHeaderSize <= recorded.size(); at += GetBig<uint32_t>(&recorded[at + 4])) {
        const auto word = [&](size_t place) { return GetBig<uint16_t>(&recorded[at + place]); };
        if (word(0) == played.token && (!is_parameter || (word(2) & 0xFF) == played.parameter())) return true;
    }
    return false;
}

// Sets without recording each step, and records what is another one then.
void set_together(const std::function<void()>& set) {
    std::vector<std::vector<uint8_t>> before;
    // Stays empty when nothing is being recorded, and then the loop at the end has nothing to do.
    if (is_recording()) std::ranges::transform(kSettings, std::back_inserter(before), as_recorded);
    {
        // Ends with this block, before the comparison: the changed settings have to be recorded
        // again after it.
        const RecordingPause pause;
        set();
    }
    for (size_t i = 0; i < before.size(); ++i)
        if (as_recorded(kSettings[i]) != before[i]) kSettings[i].record();
}

std::function<bool()> whether_colours_may_stay() {
    // The painter's colour set is taken now; whether the present one may stay beside it is decided
    // when the function is called.
    return [users = current_color_set()] { return color_set_may_stay(users); };
}

} // namespace

// Has to run before the script sets anything, since what is current here counts as the painter's.
// Until RecordingHasBegun is called, it is also the measure for what the script chooses.
OwnSettings::OwnSettings() : colours_may_stay_(whether_colours_may_stay()) {
    for (const recorded_setting& setting : kSettings)
        settings_.push_back({.painters = setting.keep(), .first = as_recorded(setting)});
}

// Moves the measure from the painter's settings to those that the recording began with. The
// painter has red, the recording begins with blue: if the script goes on to green, that differs
// from blue and counts as chosen. If it stays blue, PutBack gives red again.
void OwnSettings::RecordingHasBegun() {
    has_first_ = true;
    for (size_t i = 0; i < settings_.size(); ++i)
        settings_[i].first = as_recorded(kSettings[i]);
}

// Counts a token even if it sets the value that was there already, which a comparison of values in
// NoteChosen can't see.
void OwnSettings::HasPlayed(const token_header& header) {
    for (kept_setting& own : settings_)
        own.chosen = own.chosen || chooses(header, own.first);
}

// Finds settings that changed without a token of their own, as a side effect of others. A mark
// once set isn't taken away here.
void OwnSettings::NoteChosen() {
    for (size_t i = 0; i < settings_.size(); ++i)
        settings_[i].chosen = settings_[i].chosen || as_recorded(kSettings[i]) != settings_[i].first;
}

void OwnSettings::PutBack(bool all) {
    // Must come first: once settings are being put back, they differ from the first ones without
    // the script having chosen them.
    NoteChosen();
    set_together([this, all] {
        for (size_t i = 0; i < settings_.size(); ++i) {
            const recorded_setting& setting = kSettings[i];
            // Asked anew for each row, because the pattern's row comes before the clone source and
            // may have changed the answer.
            const bool pattern_is_cloned = clone_source == GetCurrentPatternFromLibrary();
            const bool stays = !all && settings_[i].chosen &&
                               (setting.keep != keep_clone_source || !pattern_is_cloned) && // it has only replaced that
                               setting.keep != keep_underpainting && // which the cards in sight decide
                               (setting.record != rec_color_set || colours_may_stay_());
            if (!stays) settings_[i].painters();
        }
    });
}

void OwnSettings::HandOver() {
    // Read before any setting changes, as putting back the painter's may alter it; GoOn needs to
    // know how it was.
    brush_was_lent_ = brush_is_lent();
    NoteChosen();
    // The script's values are kept before the painter's replace them. A setting that the script
    // hasn't touched gets no function, and GoOn then leaves it as the painter has it.
    for (size_t i = 0; i < settings_.size(); ++i)
        settings_[i].scripts = has_first_ || settings_[i].chosen ? kSettings[i].keep() : nullptr;
    set_together([this] {
        for (size_t i = 0; i < settings_.size(); ++i)
            if (kSettings[i].painters_in_pauses) settings_[i].painters();
    });
    // Taken after the painter's settings are in place, so that TakeBack finds what was changed in
    // the pause, and not what this function did.
    for (size_t i = 0; i < settings_.size(); ++i)
        settings_[i].in_pause = as_recorded(kSettings[i]);
}

// Has to run before GoOn, while the painter's choices are still set. A brush picked in the pause
// becomes the one that PutBack gives back; a brush that is still the script's doesn't replace the
// painter's earlier one.
void OwnSettings::TakeBack() {
    colours_may_stay_ = whether_colours_may_stay();
    for (size_t i = 0; i < settings_.size(); ++i) {
        kept_setting& own = settings_[i];
        own.changed = as_recorded(kSettings[i]) != own.in_pause;
        if (own.changed || kSettings[i].painters_in_pauses) own.painters = kSettings[i].keep();
    }
}

void OwnSettings::GoOn() {
    set_together([this] {
        for (const kept_setting& own : settings_)
            if (own.scripts) own.scripts();
    });
    if (brush_was_lent_) lend_brush(); // also where he has taken the same
    for (size_t i = 0; i < settings_.size(); ++i) {
        if (!settings_[i].changed) continue;
        // Read after the script's values are back. If the script had chosen green and the painter
        // took yellow in the pause, green is set again and becomes the measure. Unless the script
        // chooses a colour after that, yellow returns at the end.
        settings_[i].first = as_recorded(kSettings[i]);
        settings_[i].chosen = false;
    }
}
