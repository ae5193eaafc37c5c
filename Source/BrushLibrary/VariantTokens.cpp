/*
 * Writes the choice of a brush into scripts and carries it out again when they play. Recording
 * stores the whole brush, then its names, then one step for each setting that differs, and playing
 * depends on that order. The proc_ functions each serve several modes, and only play mode changes
 * the brush: a variant goes through play_variant and take_as_recorded, which lend it so that the
 * painter's own stays apart. keep_brush notes the brush in hand and returns a function that puts
 * it back.
 */
#include "Source/BrushLibrary/VariantTokens.h"

#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/BrushLibrary/BrushCache.h"
#include "Source/BrushLibrary/CarriedBrush.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/BrushLibrary/LibraryOpening.h"
#include "Source/BrushLibrary/MethodControls.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/ContentLibraries/CarriedItems.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/LibraryBrowser.h"
#include "Source/ContentLibraries/LibraryTokens.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/PluginHost/PluginBrushes.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/brushcontrols/ColourVariability.h"
#include "Source/brushcontrols/SizeOpacityGrain.h"
#include "Source/brushcontrols/WaterControls.h"

#include <sstream>

namespace {

// Pascal strings laid out for kVariant, which finds them by offset. Recording and reading share
// that table, so the two can't disagree about the order.
struct variant_names {
    Str255 library = {}, category = {}, variant = {};
};
constexpr token_field kVariant[] = {
    {nullptr, kStringField, offsetof(variant_names, library), 1, 0, {36}},
    {nullptr, kStringField, offsetof(variant_names, category), 1, 0, {37}},
    {nullptr, kStringField, offsetof(variant_names, variant), 1, 0, {38}},
};

// Old names could hold slashes; old scripts mean the brushes of their time, where those are installed.
BrushKeys recorded_brush(const variant_names& names, int16_t version) {
    constexpr int16_t kLastOldVersion = 6;
    // A recorded "Wet/Dry" becomes "Wet-Dry". name_in_script relies on this, as it puts a slash
    // between category and variant.
    const auto key = [](const unsigned char* name) {
        std::string text(TextOf(name));
        std::ranges::replace(text, '/', '-');
        return text;
    };
    BrushKeys brush{convert_library_file_name_to_directory_name(std::string(TextOf(names.library))),
                    key(names.category), key(names.variant)};
    // The first of these libraries that has both the category and the variant wins. If none does,
    // the library named in the script is kept.
    if (version <= kLastOldVersion)
        for (const char* library : {"Ver 6", "Ver 5", "Ver 4", "Old"})
            if (test_variant_exists({library, brush.category, brush.variant}))
                return {library, brush.category, brush.variant};
    return brush;
}

// Returns false so that callers can stop playback and report failure in one statement.
bool abort_playback() {
    aborted = true;
    return false;
}

// Behind its name, in scripts of earlier versions. A captured dab may stand between them.
bool is_defined_next(session_channel* script) {
    // This only looks ahead: captured dabs are skipped, and the place is put back before the
    // answer, so that playing still meets those tokens.
    const int32_t place = get_session_offset(script);
    token_header next;
    while (read_header(script, &next) && next.token == token_captured_dab && skip_token(script, &next)) {
    }
    return session_address(script, place) && next.token == token_brush_definition;
}

std::string name_in_script(const BrushKeys& brush) { return brush.category + '/' + brush.variant; }

void follow_played_size(const playback_state& state) {
    if (!state.mapping) return;
    // The radius is noted before scaling so that it can be put back after playing. A radius of 10
    // with a scale of 1.5 * kFixedOne paints at 15.
    const Fixed recorded = to_fixed(bdef.radius);
    bdef.radius *= static_cast<float>(state.scale_x) / kFixedOne;
    build_current_variant(true);
    put_back_radius_after_playing(recorded);
}

// The brush from which an earlier script tells how its own differs, where that one ships otherwise now.
std::optional<BrushDefinition> brush_of_its_time(const BrushKeys& brush, const playback_state& state) {
    // Scripts from kWholeBrushes on need no earlier file. Before kShippedItems, a variant that the
    // user has in his own files is taken from there instead.
    if (!state.version_seen || state.version >= kWholeBrushes) return {};
    if (state.version < kShippedItems && GetBrushDomain(brush) == ContentDomain::User) return {};
    return open_earlier_variant_file(brush);
}

// The painter's own brush of that name stays as it is, and what the script or the look sets isn't his doing.
bool take_as_recorded(const BrushKeys& brush, bool is_here, const CarriedItemPtr& own, const playback_state& state) {
    // While this is set, take_brush doesn't switch cloning on or off and take_kept_colours does
    // nothing, so the recorded settings arrive unaltered.
    const ScopedValue recorded(variants_as_stored, true);
    const ScopedValue shipped(variants_as_shipped, state.version >= kShippedItems);
    if (is_here && !address_variant(brush.library, brush.category, brush.variant, true)) return false;
    // A brush that isn't installed can't go through set_brush_variant, so its names and the brush
    // tool are set by hand.
    if (!is_here) {
        if (!keep_current_tool) set_tool(ToolNumber::Brush);
        name_current_brush(brush.category, brush.variant, brush.variant);
    }
    // Choosing a variant may just have marked it as the painter's, so lending has to follow the
    // choice. The settings below then replace those of the installed one.
    lend_brush();
    if (own) {
        if (!take_brush_record(own->record)) return false;
    } else if (const auto earlier = brush_of_its_time(brush, state)) {
        set_current_brush(*earlier);
    }
    // take_brush has left this out because of variants_as_stored, so it is done here for a look.
    // The size comes last, as it scales the radius that finally applies.
    if (state.kind == kBrushLookSession && palette_mode_wants_source()) set_clone_sample(true);
    follow_played_size(state);
    return true;
}

bool play_variant(const variant_names& names, session_channel* script, playback_state& state) {
    constexpr int16_t kNoCloneSource = 114;
    BrushKeys brush = recorded_brush(names, state.version);
    const CarriedItemPtr own = brought_brush(name_in_script(brush), state);
    const bool is_here = test_variant_exists(brush) || is_legacy_variant(brush);
    // Three things can supply the brush: an installed variant, one that the script carries, or a
    // definition that follows the name. Without any of them the loss is handled first, and playing
    // goes on only if that succeeds.
    if (is_here || own || is_defined_next(script)) {
        if (!take_as_recorded(brush, is_here, own, state)) return abort_playback();
    } else if (brush.library == brush_library_name
                   ? !handle_lost_lib_item(LibraryKind::BrushVariant, name_in_script(brush))
                   : !handle_lost_lib_item(LibraryKind::BrushLibrary, std::string(TextOf(names.library)))) {
        return abort_playback();
    }
    set_clone_type(bdef.clone_type, true, true);
    // Beside the cards of automatic painting every brush clones; the script may choose the source after the brush.
    if (!brush_clones() || clone_source || palette_mode_wants_source()) return true;
    stop_alrt(kNoCloneSource);
    return abort_playback();
}

// --- In scripts of earlier versions

constexpr token_field kSize[] = {{"size", kLongField, 0, 0, 100000, {0, list_row::kNone}}};
constexpr body_token kDefinition{token_brush_definition, kSize};

void take_method(int16_t pen_type) {
    bdef.pen_type = pen_type;
    inval_method_popup();
}

} // namespace

// The brush goes along as it is kept, once for each recording; how it differs follows in steps that can be edited.
void rec_current_variant_complete() {
    const BrushKeys brush = CurrentBrushSelection::keys();
    if (brush.variant.empty() || !is_recording()) return;
    // A lent brush is stored with its settings as they stand, so no differing steps follow.
    // Otherwise the stored variant is the base, or `bdef` itself when the file can't be read.
    BrushDefinition kept = brush_is_lent() ? bdef : open_base_variant_file(brush).value_or(bdef);
    kept.dab_type = bdef.dab_type; // to which the dab in hand belongs
    rec_own_brush(name_in_script(brush), brush_record(&kept));
    variant_names names;
    SetPascal(names.library, brush.library);
    SetPascal(names.category, brush.category);
    SetPascal(names.variant, brush.variant);
    rec_fields(token_variant_change, kVariant, &names);
    // These steps have to follow the variant's name, since playing the name sets every setting
    // anew and would wipe out earlier ones.
    bdef.encode_modified_fields(
        kept, {.short_out = [](void*, int16_t number, int16_t value) { rec_short_parameter_change(number, value); },
               .long_out = [](void*, int16_t number, int32_t value) { rec_long_parameter_change(number, value); },
               .string_out = [](void*, int16_t token, const unsigned char* text) { rec_pascal_string(token, text); }});
    if (bdef.diffuse_direction != kept.diffuse_direction) rec_wind_direction_change();
}

std::function<void()> keep_brush() {
    update_brush_cache();
    const BrushKeys keys = CurrentBrushSelection::keys();
    // The main brush is read instead of `bdef`, as a tool may have put a substitute there.
    const BrushDefinition& brush = *BrushSubstitution::instance().getMainBrush();
    const DabFile dab = brush.dab_type == DabType::Captured ? captured_dab_file() : nullptr;
    return [=, name = CurrentBrushSelection::getVariantDisplayName(), own = brush, was_lent = brush_is_lent(),
            was_kept = test_variant_exists(keys), put_back_source = keep_awaited_source()] {
        using Tessary::Umbrane::Tools::CToolSelector;
        const bool is_deleted = was_kept && !test_variant_exists(keys);
        // There is nothing to put back if the brush is the painter's and unchanged. A deleted
        // variant is left alone too, unless the brush is still lent.
        if (!brush_is_lent() && (is_deleted || *BrushSubstitution::instance().getMainBrush() == own)) return;
        lend_brush(); // nothing of it is remembered
        // Taking a brush would switch to the brush tool; this keeps another tool in hand, unless
        // that tool uses a substituted brush.
        const ScopedValue tool(keep_current_tool, CToolSelector::CurrentTool() != ToolNumber::Brush &&
                                                      !CToolSelector::GetCurrentTool()->IsSubstitutedBrushTool());
        const ScopedValue lent(colours_are_lent, true); // the brush keeps its own
        if (was_kept)
            address_variant(keys.library, keys.category, keys.variant, false);
        else
            name_current_brush(keys.category, keys.variant, name);
        if (is_deleted) return; // while the script was held
        if (dab) take_dab_file(dab);
        if (!(bdef == own)) set_current_brush(own);
        // Painting from a source picture, a brush that is taken clones, though the painter may have turned that off.
        if (bdef.clone_sample != own.clone_sample) set_clone_sample(own.clone_sample);
        // This has to be last, because each brush taken above resets the wait for a source.
        // Lending is then renewed only if the brush was lent at the start.
        put_back_source();
        if (was_lent) lend_brush();
    };
}

bool proc_brush_definition(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    std::vector<uint8_t> text;
    if (!handle_bytes(kDefinition, text, mode, channel, header, cursor)) return false;
    if (mode != kPlayMode || text.empty()) return true;
    std::istringstream in(std::string(text.begin(), text.end()));
    BrushDefinition brush;
    // A definition that can't be read is passed over and playing goes on with the brush in hand.
    if (!brush.open_from_XML(in, CurrentBrushSelection::keys().variant.c_str())) return true;
    set_current_brush(brush);
    // The definition has just replaced the radius that play_variant scaled, so the scale is
    // applied again.
    follow_played_size(played_state(cursor));
    return true;
}

void rec_method() {
    constexpr int16_t kFirstPlugin = 100, kOpacity = 2;
    // Methods below 100 are recorded by number. Above that the plug-in's identifier is written,
    // and if no plug-in is in hand, method 2 stands in.
    if (bdef.pen_type < kFirstPlugin)
        rec_short_parameter_change(parameter_method_popup, bdef.pen_type);
    else if (plugin_brush_pcp)
        rec_pascal_string(token_plugin_method, plugin_brush_pcp->identifier);
    else
        rec_short_parameter_change(parameter_method_popup, kOpacity);
}

// The 0 carries nothing; proc_build reads it into a variable that it ignores.
void rec_build() { rec_short_parameter_change(parameter_build, 0); }

bool proc_variant_change(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    variant_names names;
    if (!handle_fields(token_variant_change, kVariant, &names, mode, channel, header, cursor, alternate)) return false;
    // Parsing and printing end with the fields. Only playing goes on to the brush, and its failure
    // is passed on to the caller.
    return mode != kPlayMode || play_variant(names, channel, played_state(cursor));
}

COMMAND_HANDLER(restore_current_variant, [] {
    restore_current_variant();
    rec_token(token_restore_current_variant);
})

bool proc_method_popup(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    int32_t pen_type = 0;
    if (!handle_parameter({parameter_method_popup, kNumber, {250}}, &pen_type, mode, channel, cursor)) return false;
    if (mode == kPlayMode) take_method(static_cast<int16_t>(pen_type));
    return true;
}

bool proc_plugin_method(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    constexpr int16_t kOpacity = 2;
    struct method_name {
        Str255 identifier = {};
    } name;
    static constexpr token_field kFields[] = {{nullptr, kStringField, offsetof(method_name, identifier), 1, 0, {425}}};
    if (!handle_fields(token_plugin_method, kFields, &name, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    std::string_view identifier = TextOf(name.identifier);
    // Quotes around the name are dropped, so "Glow" with them is looked up without. A lone quote
    // is left for the next line, which makes the name empty.
    if (identifier.size() > 1 && identifier.starts_with('"')) identifier.remove_prefix(1);
    if (identifier.ends_with('"')) identifier.remove_suffix(1);
    // The method is read from `bdef` only after the plug-in has been set, as the condition is
    // evaluated first. An unknown identifier gives method 2.
    take_method(set_plugin_brush_by_identifier(PStr(identifier)) ? bdef.pen_type : kOpacity);
    return true;
}

bool proc_build(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    if (mode == kParseMode) {
        // The command takes no argument, so anything else on its line is refused; the parameter is
        // then written straight to the channel.
        if (!assure_eol(cursor)) return false;
        rec_short_parameter_change_direct(channel, parameter_build, 0);
        return true;
    }
    int32_t unused = 0;
    // Printing reads the parameter as playing does, so that its value isn't written out as for
    // other parameters; the bare word follows below.
    const int16_t reading = mode == kPrintMode ? int16_t{kPlayMode} : mode;
    if (!handle_parameter({parameter_build, kNumber, {49}}, &unused, reading, channel, cursor)) return false;
    if (mode == kPrintMode) script_output("build\n");
    if (mode == kPlayMode) build_btn_proc();
    return true;
}
