/*
 * Decides whether paint lands anywhere, outside or inside the selection, keeps the mask colour and
 * clears selections or paths. external_set_pencil turns a mode into the canvas flags
 * selection_masks, selection_active and selection_inverted and then refreshes the bar;
 * frisket_draw_select adds the recording. The script procedures at the end read the recorded
 * values and play them through the same functions that serve the user.
 */
#include "Source/Selections/Paths/DrawingMode.h"

#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/PenType.h"
#include "RIPLib/Source/Raster/RasterTypes.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/StepCommands.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/TokenRegistry.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/WetMedia/WatercolourDrying.h"

uint32_t frisket_color = 0xFF0000;

namespace {

// Describes a lone int16_t. Recording and reading both use this table, so the two agree on the
// form.
constexpr token_field kModeField[] = {{nullptr, kShortField, 0, 0, 2, {114, list_row::kRadioButtons, 3}}};

} // namespace

void show_drawing_mode() { update_short_dispatcher(UpdateCategory::MaskMode, get_pencil_value(), false); }

void external_set_pencil(int16_t mode) {
    canvas* doc = canvas::main_buffer;
    if (doc && mode >= kDrawAnywhere && mode <= kDrawInside) {
        if (!has_selected_pixels(*doc)) mode = kDrawAnywhere; // no paint would show otherwise
        // Within the bounds in which it was painted.
        if (mode != get_pencil_value()) let_watercolour_dry_meanwhile(*doc);
        doc->selection_masks = mode != kDrawAnywhere;
        // With kDrawAnywhere only the masking ends: selection_active and selection_inverted keep
        // their values. Of the two masking modes, inside is the one that counts as inverted.
        if (doc->selection_masks) {
            doc->selection_active = true;
            doc->selection_inverted = mode == kDrawInside;
        }
        if (UmbrEditArea* area = doc->GetEditArea()) {
            if (doc->selection_masks) set_marquee_state(*area, true);
            set_pen_type();
        }
    }
    // Also reached without a document or with a mode out of range, so the bar shows the mode that
    // is really in force.
    show_drawing_mode();
}

void frisket_draw_select(int16_t mode) {
    external_set_pencil(mode);
    // Records the mode that was asked for, even if external_set_pencil fell back to kDrawAnywhere
    // for want of selected pixels. Playback goes through the same fallback.
    rec_fields(token_frisket_draw_mode, kModeField, &mode);
}

void tell_if_outside_ends() {
    constexpr int16_t kInsideAgain = 358;
    if (get_pencil_value() == kDrawOutside) show_hint_once(kInsideAgain);
}

void take_selection_out_of_force(canvas* doc) {
    doc->selection_active = false;
    if (UmbrEditArea* area = doc->GetEditArea()) set_marquee_state(*area, false);
    // Leaves selection_active off, as kDrawAnywhere does not set it again. It works on the current
    // document, so doc should be that one.
    external_set_pencil(kDrawAnywhere);
}

void fri_reset(bool redo_list) {
    if (dont_flo_reset) return;
    if (UmbrEditArea* area = UmbrEditArea::GetCurrent(); area && redo_list) redo_fri_list(*area);
}

void frisket_new_file() {
    fri_reset(true);
    reset_feather();
    update_fixed_dispatcher(UpdateCategory::PathFeather, feather_radius, false);
    show_drawing_mode();
    if (UmbrEditArea::GetCurrent()) set_pen_type();
}

void set_mask_color(uint32_t colour) {
    // proc_mask_color hands over four whole bytes from the session, so bits that are not colour
    // are dropped here.
    frisket_color = colour & kColourBits;
    update_void_dispatcher(UpdateCategory::MaskColor, true);
    if (canvas* doc = canvas::main_buffer; doc && !doc->view_mask) doc->Invalidate();
    rec_long_parameter_change(parameter_mask_color, static_cast<int32_t>(frisket_color));
}

void choose_mask_color() {
    constexpr int16_t kPrompt = 187;
    uint32_t chosen = 0;
    // When the dialog yields no colour, nothing is set, redrawn or recorded.
    if (choose_local_color(frisket_color, chosen, PStr(IndexedString(kPrompt, 1)))) set_mask_color(chosen);
}

void clear_out_frisket() {
    canvas* doc = canvas::main_buffer;
    // Returns before any undo is saved, so a command with nothing to clear leaves no empty step
    // behind.
    if (!doc || (!doc->selection_pixels && emptyqueue(&doc->friskets))) return;
    if (doc->selection_pixels) {
        // The undo has to be saved while the selection still exists. Paths are only deleted by
        // this command when there is no pixel selection.
        save_selection_undo(doc, token_clear_mask);
        clear_selection(doc);
        fri_reset(true);
        rec_token(token_frisket_clear);
    } else {
        save_frisket_only_undo(doc, kDeletePathsCommand);
        kill_set(doc);
    }
    done_with_undo();
    note_selection_change(doc);
}

void frisket_clear_btn_proc() {
    if (!canvas::main_buffer) return;
    clear_out_frisket();
    // Without rendered paths there is nothing left to keep paint in or out, so the masking ends
    // too.
    if (!are_rendered_friskets(canvas::main_buffer)) external_set_pencil(kDrawAnywhere);
}

// --- In scripts

bool proc_frisket_draw_mode(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                            bool alternate) {
    int16_t value = 0;
    if (!handle_fields(token_frisket_draw_mode, kModeField, &value, mode, channel, header, cursor, alternate))
        return false;
    if (mode == kPlayMode) frisket_draw_select(value);
    return true;
}

COMMAND_HANDLER(frisket_clear, clear_out_frisket)

bool proc_transparent_mask_check_box(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    // The value is read so that the script moves on past it, but playing it changes nothing.
    int32_t unused = 0;
    return handle_parameter({parameter_transparent_mask_check_box, kChecked, {132, list_row::kCheckBox}}, &unused, mode,
                            channel, cursor);
}

bool proc_mask_color(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    if (mode == kParseMode) {
        int32_t colour = 0;
        for (const char* part : {"red", "green", "blue"}) {
            int16_t value = 0;
            if (!kw_short(cursor, part, &value, 0, 255)) return false;
            // Each part moves the earlier ones up by a byte: red 255, green 128, blue 0 becomes
            // 0xFF8000.
            colour = colour << 8 | value;
        }
        if (!assure_eol(cursor)) return false;
        // Parsing only writes into the channel; frisket_color changes when the script is played.
        rec_long_parameter_change_direct(channel, parameter_mask_color, colour);
        return true;
    }
    constexpr int16_t kLabel = 133;
    if (mode == kListMode) add_sl_Pixel(kLabel, get_session_offset(channel));
    CPixel colour;
    if (session_get_bytes(channel, colour.GetP(), 4, kItemLongs) != kSessionRead) return false;
    if (mode == kPrintMode)
        script_printf("mask_color red %d green %d blue %d\n", colour.Red(), colour.Green(), colour.Blue());
    if (mode == kPlayMode) set_mask_color(colour.Get());
    return true;
}
