// Recording what the user does: operations write themselves as tokens into every session that records. A token is a
// header and a payload of items; everything is stored big-endian.
#pragma once

#include "Platform/Basics/Time.h"
#include "Platform/Basics/Types.h"

#include <string>
#include <string_view>
#include <vector>

struct session_channel;

struct token_header {
    int16_t token = 0;
    uint16_t flags = 0; // bit 0: the alternate form; of parameter changes the low byte is the parameter's number
    int32_t length = 8; // with the header; always even

    int16_t parameter() const { return flags & 0xFF; }
};
inline constexpr int32_t kTokenHeaderSize = 8;
inline constexpr int16_t kLongParameterToken = 5; // a parameter changed to a 32-bit value
inline constexpr int16_t kShortParameterToken = 6;
inline constexpr uint16_t kAlternateToken = 0x0001;
inline constexpr uint16_t kTokenSelected = 0x4000; // in the script list
inline constexpr uint16_t kTokenOpen = 0x8000;     // in the script list

// How an item is stored. The reader must name the same type, since it is not stored itself.
enum ItemType : int16_t {
    kItemBytes = 0,
    kItemShorts = 1,
    kItemLongs = 3,      // 2 and 4 are the same
    kItemDouble = 5,     // takes 12 bytes in the session
    kItemHeader = 6,     // a token_header
    kItemDistortion = 7, // a distortion_item; takes 400 bytes
};
struct distortion_item {
    int32_t head = 0; // not stored
    double values[33] = {};
};
inline constexpr int32_t kStoredDoubleSize = 12;

// Records whole tokens into every channel that records, unless recording is suspended. The _direct forms write to one
// channel; a null one stands for all again.
void rec_token(int16_t token);
void rec_token_direct(session_channel* channel, int16_t token);
void rec_token_and_flags(int16_t token, uint16_t flags);
void rec_short_parameter_change(int16_t number, int16_t value);
void rec_short_parameter_change_direct(session_channel* channel, int16_t number, int16_t value);
void rec_long_parameter_change(int16_t number, int32_t value);
void rec_long_parameter_change_direct(session_channel* channel, int16_t number, int32_t value);
void rec_pascal_string(int16_t token, const unsigned char* text);
void rec_pascal_string_direct(session_channel* channel, int16_t token, const unsigned char* text);

// The tokens of scripts themselves.
inline constexpr int16_t kScriptVersion = 9;
// What older sessions keep otherwise: names of libraries and numbers of methods before the first of these, places and
// angles of the pen before the second, the eraser's opacity before the third. Before the fourth a brush is told by how
// it differed from the user's own of its name, not from the one that ships, and a paper, pattern, nozzle or image by
// its name alone, whatever has it where the script is played. Before the fifth a brush doesn't come along whole,
// before the sixth an eraser takes less under a light hand, and before the seventh a piece is put down without those
// that it covers.
inline constexpr int16_t kPresentNames = 3, kPlacesOnPage = 4, kEraserOfStrokes = 5, kShippedItems = 6,
                         kWholeBrushes = 7, kFirmErasers = 8, kCoveredPieces = 9;
void rec_script_version_number(int16_t version);
void rec_script_version_number_direct(session_channel* channel, int16_t version);
void rec_time(session_channel* channel, int16_t token, const DateTimeRec& time);
void rec_start_time(session_channel* channel);
void rec_end_time(session_channel* channel);
void rec_artist_name(session_channel* channel);
void rec_start_rnd();
void rec_start_rnd_direct(session_channel* channel);
void rec_playback_reference(session_channel* channel, const Rect* selection);

// Single items, for tokens with a payload of their own: the header first, with the length of all that follows.
void token_put(const void* data, int32_t size, int16_t type);
void token_put_inner(session_channel* channel, const void* data, int32_t size, int16_t type);

// Whether anything that is recorded now reaches a session.
bool is_recording();
// Whether that session lacks what has this digest; from now on it doesn't.
bool is_new_to_recording(const std::vector<uint8_t>& digest);

// While suspended nothing is recorded: commands that run other commands record only themselves.
bool temp_suspend_broadcasting();
void temp_resume_broadcasting(bool previous);
class RecordingPause {
public:
    [[nodiscard]] RecordingPause() : previous_(temp_suspend_broadcasting()) {}
    ~RecordingPause() { temp_resume_broadcasting(previous_); }
    RecordingPause(const RecordingPause&) = delete;
    RecordingPause& operator=(const RecordingPause&) = delete;

private:
    bool previous_;
};

// Until the end of the scope all recording goes to one channel, also while recording is suspended.
class RecordingInto {
public:
    [[nodiscard]] explicit RecordingInto(session_channel* channel);
    ~RecordingInto();
    RecordingInto(const RecordingInto&) = delete;
    RecordingInto& operator=(const RecordingInto&) = delete;

private:
    session_channel* previous_;
};
