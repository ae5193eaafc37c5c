// The tokens of scripts themselves: their version, times, names and pauses, and what playback starts from.
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/BrushLibrary/LibraryOpening.h"
#include "Source/Document/Picture.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/brushcontrols/DabAndStrokeType.h"

#include <algorithm>

namespace {

// Rows of the script list.
constexpr int16_t kTimeLabels = 237;

// Shared by the start and end times. Text mode handles a time as one piece: parsing reads a whole
// date from the cursor and records it, printing reads the seven shorts of DateTimeRec and writes
// keyword and date on one line. The other modes go field by field through the table below.
bool handle_time(int16_t token, int16_t mode, session_channel* channel, token_header* header, char** cursor,
                 bool alternate) {
    DateTimeRec time;
    if (mode == kParseMode) {
        if (!string2DTR(cursor, &time)) return false;
        rec_time(channel, token, time);
        return true;
    }
    if (mode == kPrintMode) {
        // Any status but kSessionRead, which is 0, ends the printing before anything is written,
        // so a cut-off time leaves no half line.
        if (session_get_bytes(channel, &time, sizeof time, kItemShorts)) return false;
        Str255 text;
        DTR2string(time, text);
        script_output((std::string(keyword_of_token(token, false)) + ' ' + std::string(TextOf(text)) + '\n').c_str());
        return true;
    }
    // Each row pairs a member of DateTimeRec with the limits of its value, and the labels run on
    // from kTimeLabels in the order of the members. A row put in between would shift the labels of
    // those after it.
    static constexpr token_field kFields[] = {
        {nullptr, kShortField, offsetof(DateTimeRec, year), 1904, 2040, {kTimeLabels}},
        {nullptr, kShortField, offsetof(DateTimeRec, month), 1, 12, {kTimeLabels + 1}},
        {nullptr, kShortField, offsetof(DateTimeRec, day), 1, 31, {kTimeLabels + 2}},
        {nullptr, kShortField, offsetof(DateTimeRec, hour), 0, 23, {kTimeLabels + 3}},
        {nullptr, kShortField, offsetof(DateTimeRec, minute), 0, 59, {kTimeLabels + 4}},
        {nullptr, kShortField, offsetof(DateTimeRec, second), 0, 59, {kTimeLabels + 5}},
        {nullptr, kShortField, offsetof(DateTimeRec, dayOfWeek), 1, 7, {kTimeLabels + 6}},
    };
    return handle_fields(token, kFields, &time, mode, channel, header, cursor, alternate);
}

// Wraps the string in a struct so that string_field can name its place with offsetof, as the other
// tokens do for their fields.
struct string_value {
    Str255 text = {};
};
constexpr token_field string_field(int16_t label) {
    return {nullptr, kStringField, offsetof(string_value, text), 1, 0, {label}};
}

} // namespace

bool proc_start_time(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_time(token_start_time, mode, channel, header, cursor, alternate);
}

bool proc_end_time(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_time(token_end_time, mode, channel, header, cursor, alternate);
}

// Nothing is done with the name beyond handle_fields, in play mode either.
bool proc_artist_name(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    static constexpr token_field kFields[] = {string_field(244)};
    string_value name;
    return handle_fields(token_artist_name, kFields, &name, mode, channel, header, cursor, alternate);
}

bool proc_instruction_string(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                             bool alternate) {
    static constexpr token_field kFields[] = {string_field(247)};
    string_value instruction;
    return handle_fields(token_instruction_string, kFields, &instruction, mode, channel, header, cursor, alternate);
}

// A script played from within a script. The name has to be read before the nested playback can
// start, and in play mode the answer is that of start_nested_playback, so a script that can't be
// started makes this token fail.
bool proc_playback(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    static constexpr token_field kFields[] = {string_field(245)};
    string_value name;
    if (!handle_fields(token_playback, kFields, &name, mode, channel, header, cursor, alternate)) return false;
    return mode != kPlayMode || start_nested_playback(played_state(cursor), name.text);
}

// The rectangle to which the places in the script refer. Playing hands it to map_to_selection, so
// that the script can be fitted to the current selection.
bool proc_playback_reference(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                             bool alternate) {
    constexpr double kMost = 32767;
    static constexpr token_field kFields[] = {
        {"top", kShortField, offsetof(Rect, top), -kMost, kMost, {82}},
        {"left", kShortField, offsetof(Rect, left), -kMost, kMost, {83}},
        {"bottom", kShortField, offsetof(Rect, bottom), -kMost, kMost, {84}},
        {"right", kShortField, offsetof(Rect, right), -kMost, kMost, {85}},
    };
    Rect reference;
    if (!handle_fields(token_playback_reference, kFields, &reference, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    // Has to come before the recording below, which looks at `mapping` to choose its rectangle.
    // With mapping on, a reference of 0, 0, 100, 100 played into a selection of 50, 50, 250, 250
    // is recorded as the latter.
    map_to_selection(played_state(cursor), reference);
    // Places are recorded as they are played now.
    rec_playback_reference(nullptr, played_state(cursor).mapping ? &canvas::main_buffer->selection_bounds : &reference);
    return true;
}

bool proc_view_rot_angle(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    // 411776 / 65536 is about 6.2832, one full turn in radians, so the angle runs from 0 to a
    // whole turn as a Fixed.
    constexpr double kFullTurn = 411776.0 / kFixedOne;
    struct angle_value {
        Fixed radians = 0;
    };
    static constexpr token_field kFields[] = {
        {nullptr, kFixedField, offsetof(angle_value, radians), 0, kFullTurn, {248, list_row::kSlider}},
    };
    angle_value angle;
    if (!handle_fields(token_view_rot_angle, kFields, &angle, mode, channel, header, cursor, alternate)) return false;
    // The angle goes into the playback state alone; it is not recorded again here, unlike the
    // seeds and the version.
    if (mode == kPlayMode) played_state(cursor).page_angle = angle.radians;
    return true;
}

// Sets the random generators to the state they had at recording, so that strokes which depend on
// chance come out the same again.
bool proc_start_rnd(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    struct seeds {
        int32_t general = 0;
        int32_t brush = 0;
    };
    static constexpr token_field kFields[] = {
        {nullptr, kLongField, offsetof(seeds, general), 1, 0, {246}},
        {nullptr, kLongField, offsetof(seeds, brush), 1, 0, {246}, true},
    };
    seeds recorded;
    if (!handle_fields(token_start_rnd, kFields, &recorded, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    RIP::RRandomData::instance()->Reset(recorded.general);
    random_going = true;
    // A brush seed of 0 stands for none, which is also what the struct starts with; the brush then
    // keeps the seed it has.
    if (recorded.brush) set_new_brush_seed(recorded.brush);
    // The seeds are recorded as they were read, so a recording made during playback repeats the
    // same chances.
    rec_fields(token_start_rnd, kFields, &recorded);
    return true;
}

// Marks the version as seen without giving a number; state.version stays as it was.
bool proc_is_umbrane_3(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    if (!handle_bare_token(token_is_umbrane_3, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    played_state(cursor).version_seen = true;
    rec_token(token_is_umbrane_3);
    return true;
}

bool proc_script_version_number(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                bool alternate) {
    struct version_value {
        int16_t version = kScriptVersion;
    };
    static constexpr token_field kFields[] = {
        {"version", kShortField, offsetof(version_value, version), 1, INT16_MAX, {446}},
    };
    version_value read;
    if (!handle_fields(token_script_version_number, kFields, &read, mode, channel, header, cursor, alternate))
        return false;
    // Set in each mode, not just when playing, because is_from_newer compares it when a bad header
    // turns up. The channel must therefore not be null here.
    channel->version = read.version;
    if (mode != kPlayMode) return true;
    playback_state& state = played_state(cursor);
    state.version_seen = true;
    state.version = read.version;
    // Scripts of version 6 and up need the brush file at hand before their later tokens are
    // played; one of version 5 goes on without it.
    if (constexpr int16_t kNamesLibraries = 6; read.version >= kNamesLibraries) assure_umbrane6_brush_file();
    rec_script_version_number(kScriptVersion); // what is played is recorded as today
    return true;
}

// Does not wait itself: it sets the tick at which playback may go on and returns at once. A delay
// of 5 seconds gives now + 300 ticks; a negative one counts as 0, so playback goes on at once.
bool proc_delay(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    static constexpr parameter_field kField{parameter_delay, kNumber, {98}};
    constexpr int32_t kTicks = 60; // in a second
    int32_t seconds = 0;
    if (!handle_parameter(kField, &seconds, mode, channel, cursor)) return false;
    if (mode != kPlayMode) return true;
    played_state(cursor).resume_tick = TickCount() + static_cast<uint32_t>(std::max(seconds, 0) * kTicks);
    rec_short_parameter_change(parameter_delay, static_cast<int16_t>(seconds));
    return true;
}

// Records the same parameter that proc_delay reads, so playing it back holds the script for 5 * 60
// = 300 ticks.
void CMDScriptInsertDelay(const CMDParams&) {
    constexpr int16_t kSeconds = 5;
    rec_short_parameter_change(parameter_delay, kSeconds);
}

// Old scripts switch the view of masks; nothing depends on it.
bool proc_view_mask(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    struct view_value {
        int16_t on = 0;
    } view;
    static constexpr token_field kFields[] = {{"is_on", kShortField, offsetof(view_value, on), 0, 1, {106}}};
    // The token still has to go through handle_fields, so that its value is read past and can be
    // parsed and printed like the others.
    return handle_fields(token_view_mask, kFields, &view, mode, channel, header, cursor, alternate);
}
