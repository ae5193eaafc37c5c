/*
 * Writes colour changes and the paper colour into scripts as tokens, and acts on those tokens when
 * a script is played. One field table serves both directions, so what is recorded can be read
 * back. A played colour is stored in its pair, recorded again and then spread through
 * total_rgb_change and the gradient. Direct and played changes of the paper colour share one path,
 * which also makes the undo step.
 */
#include "Source/Colour/ColourTokens.h"

#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Thumbnails.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"

namespace {

struct colour_value {
    uint32_t rgb = 0;
};
constexpr token_field kColour[] = {{nullptr, kColourField, offsetof(colour_value, rgb), 1, 0, {65}}};

struct former_paper_color : undo_item {
    uint32_t rgb;

    explicit former_paper_color(uint32_t rgb) : rgb(rgb) {}
    // Swapping leaves the replaced colour in the item, so the same item serves undo and then redo.
    void replay(undo_stack_entry& step, bool) override {
        std::swap(rgb, step.canvas->paper_color);
        CThumbnails::Forget(step.canvas);
    }
    bool shows_itself() const override { return true; }
};

// Of several changes of one colour in a row only the last matters. Reads on to it; false when the user stops the
// script.
bool read_last_change(session_channel* channel, bool current, colour_value& colour) {
    while (true) {
        // The place is noted before each header, because a token of another kind or for the other
        // colour must be handed back unread. After three changes of the current colour and then a
        // stroke, the third colour stays and the channel stands at the stroke.
        const int32_t place = get_session_offset(channel);
        token_header next;
        if (!read_header(channel, &next) || next.token != token_color_change ||
            static_cast<bool>(next.flags & kAlternateToken) != current)
            return session_address(channel, place);
        if (session_get_bytes(channel, &colour.rgb, 4, kItemLongs) != kSessionRead || test_abort()) return false;
    }
}

} // namespace

void rec_color_change(bool current, uint32_t rgb) {
    const colour_value colour{rgb};
    rec_fields(token_color_change, kColour, &colour, current);
}

void set_paper_color(uint32_t rgb) {
    canvas* doc = canvas::main_buffer;
    // The same colour again makes no undo step and doesn't mark the document as changed, but it is
    // still recorded below.
    if (rgb != doc->paper_color) {
        // The former colour must go into the item before it is overwritten. When no undo step can
        // be opened, the change still takes place.
        if (init_other_undo(doc, kUndoRecords, token_set_paper_color, false))
            add_undo_item(std::make_unique<former_paper_color>(doc->paper_color));
        done_with_undo();
        doc->paper_color = rgb;
        doc->dirty = true;
    }
    const colour_value colour{rgb};
    rec_fields(token_set_paper_color, kColour, &colour);
}

bool proc_color_change(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    colour_value colour;
    if (!handle_fields(token_color_change, kColour, &colour, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    const bool current = header->flags & kAlternateToken;
    // Skipped changes are neither recorded nor shown. When the user stops the script here, the
    // pair keeps its colour.
    if (!read_last_change(channel, current, colour)) return false;
    (current ? fore_rgb_color : back_rgb_color) = colour.rgb;
    rec_color_change(current, colour.rgb);
    total_rgb_change(current ? e_color_selector::current : e_color_selector::background);
    update_global_ramp();
    return true;
}

bool proc_set_paper_color(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    colour_value colour;
    if (!handle_fields(token_set_paper_color, kColour, &colour, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    set_paper_color(colour.rgb);
    return true;
}

bool proc_printable_colors_check_box(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    static constexpr parameter_field kField{parameter_printable_colors_check_box, kChecked, {376, list_row::kCheckBox}};
    int32_t on = 0;
    if (!handle_parameter(kField, &on, mode, channel, cursor)) return false;
    if (mode == kPlayMode) use_printable_color_changeproc(on);
    return true;
}
