// Makes a new channel, or the selection, of the colours that are near a chosen one.
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Colour/ColourState.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/CompositedLoads.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/ToneEffects/NearColourDialog.h"

namespace {

// One set shared by the dialog, the preview, both commands and played tokens, so a choice lasts
// until the next one changes it. The reach values come in three pairs and count 65536 as 1.0, so
// the first default of 13107 is about 0.2.
struct colour_mask_settings {
    Fixed reach[6] = {13107, 65536, 65536, 65536, 65536, 65536};
    uint32_t colour = 0;
    int16_t inverted = false;
} settings;

// The offset is counted from the start of the struct, so reach must stay its first member. For i =
// 3 this gives offset 12, a top of 1.0 and number 217; the two fields after these six go on with
// 220 and 221.
constexpr token_field reach_field(const char* keyword, int i) {
    return {keyword, kFixedField,       i * sizeof(Fixed),
            0,       i % 2 ? 1.0 : 2.0, {static_cast<int16_t>(214 + i), list_row::kSlider}};
}
constexpr token_field kFields[] = {
    reach_field("hf", 0),
    reach_field("he", 1),
    reach_field("sf", 2),
    reach_field("se", 3),
    reach_field("vf", 4),
    reach_field("ve", 5),
    {nullptr, kColourField, offsetof(colour_mask_settings, colour), 1, 0, {220}},
    {"inv", kShortField, offsetof(colour_mask_settings, inverted), 0, 255, {221, list_row::kCheckBox}}};

// 0 for the chosen colours. What a layer leaves clear is never chosen.
uint32_t mask_value(const NearColours& near, const EffectPass& pass, uint32_t pixel) {
    uint16_t hsv[3];
    rgb2hsv2(pixel, hsv);
    const Fixed nearness = near.Nearness(pixel, hsv);
    // Cut to 65535 before the shift, as a full 65536 would give 256 and no longer fit a byte. A
    // nearness of 0 gives 255, one of 32768 gives 128 and one of 65536 gives 0.
    const uint32_t value = std::min(settings.inverted ? nearness : kFixedOne - nearness, 65535) >> 8;
    // Taken after the inversion, so a clear pixel stays unchosen there too: with a top byte of 255
    // the result is 255 whatever the colour.
    return pass.on_layer() ? std::max<uint32_t>(value, CPixel(pixel).Top()) : value;
}

bool preview_rect(const EffectPass& pass) {
    const NearColours near = NearColours::Around(settings.colour, settings.reach);
    return change_rows(pass, {}, [&](int, std::span<uint32_t> pixels) {
        for (uint32_t& pixel : pixels) {
            // Times 257 stretches a byte to the full 16 bits, 255 to 65535. The mask is read
            // before the pixel is overwritten below.
            const auto chosen = static_cast<uint16_t>((255 - mask_value(near, pass, pixel)) * 257);
            const uint32_t clear = pass.on_layer() ? CPixel(pixel).Top() * 257 : 0;
            pixel = RIP_mix_colors(RIP_mix_colors(pixel, pass.doc->paper_color, static_cast<uint16_t>(clear)),
                                   frisket_color, chosen);
        }
    });
}

// Into the channel, or without one into the selection.
bool selcm_rect(const EffectPass& pass, user_mask* channel) {
    constexpr int16_t kMaking = 356;
    const NearColours near = NearColours::Around(settings.colour, settings.reach);
    return read_rows(pass, {kMaking}, [&](int row, std::span<uint32_t> pixels) {
        // The row buffer is reused for the result, with the mask in the top byte, the form in
        // which both branches below hand it on.
        for (uint32_t& pixel : pixels)
            pixel = mask_value(near, pass, pixel) << 24;
        const Point place = pass.document_place(row);
        if (channel)
            channel->pixels->pb_put_mask(place.v, place.h, pass.width(), pixels.data(), 3, false);
        else
            pass.doc->color_plane->pb_put_alpha(place.v, place.h, pass.width(), pixels.data());
    });
}

class ColourMaskDialog : public NearColourDialog {
public:
    ColourMaskDialog(const EffectPass& pass, bool select)
        : NearColourDialog(139, pass, preview_rect, {.composited = true}, settings.colour, settings.reach, 4) {
        if (!Dialog()) return;
        // The items write straight into the shared settings, so Cancel needs a copy taken before
        // the first change.
        RestoreOnCancel(settings);
        constexpr int16_t kInverted = 10, kColourMask = 64, kSelectByColour = 65;
        SetWTitle(GetDialogWindow(Dialog()), PStr(IndexedString(kTextList, select ? kSelectByColour : kColourMask)));
        AddCheckBox(kInverted, settings.inverted);
    }
};

// The undo step is saved while the old selection is still whole. Clearing comes next because the
// pass fills just its own area, and what lies outside must end up unselected. A failed pass is
// rolled back through that step, if one was opened.
bool make_selection(const EffectPass& pass) {
    tell_if_outside_ends();
    save_selection_undo(pass.doc, token_color_mask);
    clear_selection(pass.doc);
    if (!selcm_rect(pass, nullptr)) {
        if (open_undo_step) undo(true);
        return false;
    }
    dirty_selection(nullptr);
    external_set_pencil(kDrawInside);
    return true;
}

// Beside a small or moved layer nothing is chosen.
void choose_nothing(user_mask& channel, const canvas& doc) {
    std::vector<uint32_t> row(doc.width, kUnselectedBits);
    for (int y = 0; y < doc.height; ++y)
        channel.pixels->pb_put_mask(y, 0, doc.width, row.data(), 3, false);
}

// Fills the channel first and opens the undo step afterwards, so a failed pass has just the
// channel to delete. mask_position can be set only once init_other_undo has opened the step.
bool make_channel(const EffectPass& pass) {
    canvas* doc = pass.doc;
    user_mask* channel = new_user_mask(doc, doc, nullptr);
    if (channel) choose_nothing(*channel, *doc);
    bool made = channel && selcm_rect(pass, channel);
    if (made && !init_other_undo(doc, kUndoChannelAdded, token_new_mask, false)) {
        stop_alert(kCannotUndoMessage);
        made = false;
    }
    if (made) {
        open_undo_step->mask_position = channel;
        mask_entry* entry = get_mask_line(doc, channel);
        select_mask(doc, entry);
        set_mask_visibility(doc, entry, true);
    } else if (channel) {
        delete_user_mask(doc, channel);
    }
    doc->Invalidate();
    return made;
}

void generate_selective_color_mask(bool quiet, bool select) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    const bool selected = do_selection_none(doc); // all of the target is looked at
    const std::optional<EffectPass> pass = choose_effect_target(quiet, [=](EffectPass& chosen) {
        Rect page = doc->whole();
        // Brings the page into the target's own coordinates: a layer offset by 30 across sees a
        // page that begins at -30. An area that misses the page altogether gives false and ends
        // the command before the dialog.
        OffsetRect(&page, -chosen.target->offset_h, -chosen.target->offset_v);
        return SectRect(&chosen.area, &page, &chosen.area) && (quiet || ColourMaskDialog(chosen, select).DoModal());
    });
    // Back before anything is written, so that a cancelled dialog leaves the old selection in
    // place and make_selection saves it for undo.
    if (selected) do_selection_reselect(doc);
    if (!pass) return;
    const bool made = select ? make_selection(*pass) : make_channel(*pass);
    done_with_undo();
    if (!made) return;
    select ? note_selection_change(doc) : void(doc->dirty = true);
    // Reached only after success. The last argument marks the channel form as alternate, and
    // proc_color_mask turns the flag round again to get select.
    rec_fields(token_color_mask, kFields, &settings, !select);
    if (select) tell_if_nothing_selected(*doc);
}

} // namespace

bool proc_color_mask(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    if (!handle_settings(token_color_mask, kFields, kFields, settings, mode, channel, header, cursor, alternate))
        return false;
    if (mode == kPlayMode) generate_selective_color_mask(true, !(header->flags & kAlternateToken));
    return true;
}

void CMDColorMask(const CMDParams&) { generate_selective_color_mask(false, false); }
void CMDColorSelect(const CMDParams&) { generate_selective_color_mask(false, true); }
