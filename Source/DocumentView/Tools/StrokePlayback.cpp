/*
 * Plays the stored stroke at a point and carries that act through scripts. A click enters at
 * play_stroke_at, which records the point as a token before it paints. Script text goes through
 * parse into the same token, and proc_a_stroke_playback prints that token or plays it, again by
 * way of play_stroke_at. One field table describes the data on each of these ways.
 */
#include "Source/DocumentView/Tools/StrokePlayback.h"

#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/strokes/StrokeDriver.h"
#include "Source/strokes/StrokeLibrary.h"
#include "Source/strokes/StrokeTokens.h"

namespace {

// kFields reaches these members by offset and kind, so a change of their order or type must be
// made there too.
struct played_stroke {
    Fixed point[2] = {};
    int16_t centered = 0;
};
constexpr token_field kFields[] = {
    {"x", kFixedField, offsetof(played_stroke, point), 1, 0, {188}},
    {"y", kFixedField, offsetof(played_stroke, point) + sizeof(Fixed), 1, 0, {189}},
    {nullptr, kShortField, offsetof(played_stroke, centered), 0, 1, {190, list_row::kCheckBox}}};

bool parse(char** cursor, session_channel* channel) {
    skwhit(cursor);
    if (**cursor == '\r') { // the same word alone lets clicks play the stroke
        rec_fields(token_stroke_playback, {}, nullptr, false, channel);
        return true;
    }
    played_stroke read;
    if (!kw_fixed(cursor, "x", &read.point[0], 1, 0) || !kw_fixed(cursor, "y", &read.point[1], 1, 0)) return false;
    read.centered = kw_optional(cursor, "centered");
    // Recording waits until the whole line is read, so a line with something left over leaves no
    // token.
    if (!assure_eol(cursor)) return false;
    rec_fields(token_a_stroke_playback, kFields, &read, false, channel);
    return true;
}

} // namespace

void play_stroke_at(const Fixed* point, bool centred) {
    const played_stroke played{{point[0], point[1]}, centred};
    rec_fields(token_a_stroke_playback, kFields, &played);
    // The rubber stamp clones within the picture that it paints on.
    const CloneSourceSaver saver;
    if (Tessary::Umbrane::Tools::CToolSelector::CurrentTool() == ToolNumber::RubberStamp)
        clone_source = canvas::main_buffer;
    const ScopedValue playing(stroke_playback, true); // only then the engine moves the stroke
    play_stroke(point, centred, true, 1, 0);
}

bool proc_a_stroke_playback(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                            bool alternate) {
    if (mode == kParseMode) return parse(cursor, channel);
    played_stroke read;
    // Printing fetches the fields as playing does, because its text is written below, in the form
    // that parse reads.
    if (!handle_fields(token_a_stroke_playback, kFields, &read, mode == kPrintMode ? int16_t{kPlayMode} : mode, channel,
                       header, cursor, alternate))
        return false;
    if (mode == kPrintMode) {
        // Fixed is 16.16, so 98304 prints as 1.50000.
        char line[80];
        std::snprintf(line, sizeof line, "stroke_playback x %10.5f y %10.5f%s\n", read.point[0] / 65536.0,
                      read.point[1] / 65536.0, read.centered ? " centered" : "");
        script_output(line);
    } else if (mode == kPlayMode) {
        // Mapped before playing, so play_stroke_at both records and paints at the mapped place.
        if (playback_state& state = played_state(cursor); state.mapping) xform_fixed_pnt(&state, read.point);
        if (!brush_can_paint_on(canvas::main_buffer, false)) return false;
        // Here the step ends unplayed but still returns true, unlike a brush that can't paint or
        // be built.
        if (!make_paintable(*canvas::main_buffer)) return true;
        {
            // The block ends the brush's scope before done_with_undo.
            const ToolBrushInForce brush;
            if (prepare_brush() != BuildResult::Built) return false;
            play_stroke_at(read.point, read.centered);
        }
        done_with_undo();
    }
    return true;
}
