/*
 * Builds tokens, a header item followed by payload items, and hands them to the channels that take
 * them. The rec_ functions go through put, which writes to one named channel or, given null,
 * through token_put to the receivers that for_each_receiver finds. Two variables steer that
 * choice: only_channel comes before everything else, and broadcasting_suspended silences the rest.
 * A header has to come before its items, since token_put decides there whether the whole token is
 * left out.
 */
#include "Source/Scripting/Recording.h"

#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Scripting/ItemFormat.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/brushcontrols/DabAndStrokeType.h"

#include <new>
#include <utility>

namespace {

bool broadcasting_suspended = false;
session_channel* only_channel = nullptr;

// Either one channel or, without one, every channel that records.
void put(session_channel* channel, const void* data, int32_t size, int16_t type) {
    if (channel)
        token_put_inner(channel, data, size, type);
    else
        token_put(data, size, type);
}

// The length counts the header as well: a payload of 2 bytes is stored as 10.
void put_header(session_channel* channel, int16_t token, uint16_t flags, int32_t payload) {
    const token_header header{token, flags, kTokenHeaderSize + payload};
    put(channel, &header, kTokenHeaderSize, kItemHeader);
}

void put_padded_token(session_channel* channel, int16_t token, std::string bytes) {
    // The length in the header must be even, so the padding comes before it is taken. The Pascal
    // string "ab" has 3 bytes with its length byte and gets a zero; "abc" has 4 and stays as it
    // is.
    if (bytes.size() % 2) bytes.push_back('\0');
    const auto size = static_cast<int32_t>(bytes.size());
    put_header(channel, token, 0, size);
    put(channel, bytes.data(), size, kItemBytes);
}

template <typename T>
void put_parameter(session_channel* channel, int16_t token, int16_t number, T value, int16_t type) {
    // The number has one byte in the flags, so it must lie within 0 to 255.
    put_header(channel, token, static_cast<uint8_t>(number), sizeof(T));
    put(channel, &value, sizeof(T), type);
}

void put_time(session_channel* channel, int16_t token) {
    DateTimeRec now;
    GetTime(&now);
    rec_time(channel, token, now);
}

} // namespace

// Gives back the former state, so that pauses can nest: when an inner one ends it puts back true,
// and the outer one still holds.
bool temp_suspend_broadcasting() { return std::exchange(broadcasting_suspended, true); }
void temp_resume_broadcasting(bool previous) { broadcasting_suspended = previous; }

RecordingInto::RecordingInto(session_channel* channel) : previous_(std::exchange(only_channel, channel)) {}
RecordingInto::~RecordingInto() { only_channel = previous_; }

// A failure sticks. Later items are dropped, since a stream with a gap couldn't be read: the types
// of items aren't stored in it.
void token_put_inner(session_channel* channel, const void* data, int32_t size, int16_t type) {
    if (channel->flags & session_channel::kFailed) return;
    const size_t before = channel->data.size();
    try {
        store_item(channel->data, data, size, type);
    } catch (const std::bad_alloc&) {
        // Cuts off what store_item may have appended before memory ran out, so that the data ends
        // with a whole item.
        channel->data.resize(before);
        channel->flags |= session_channel::kFailed | session_channel::kNoMemory;
    }
}

namespace {

template <typename Use>
void for_each_receiver(Use use) {
    // The one channel is taken whatever its flags are, and before the suspension is looked at.
    if (only_channel) return use(only_channel);
    if (broadcasting_suspended) return;
    constexpr uint16_t kWanted = session_channel::kRecording | session_channel::kReceivesAll;
    // The channels form a ring that ends at its own head; the test for null covers a head that
    // isn't linked yet.
    for (queue* at = session_channels.next; at && at != &session_channels; at = at->next) {
        auto* channel = static_cast<session_channel*>(at);
        if ((channel->flags & kWanted) == kWanted) use(channel);
    }
}

// The limit itself is already too long. The user is told here, so this is asked once for each
// token, at its header.
bool is_too_long(const token_header& header) {
    constexpr int16_t kTooMuch = 903;
    if (header.length < kLongestToken) return false;
    const bool changes_document = find_token(header.token)->conditions & kDocument;
    if (undo_stack_entry* step = changes_document ? newest_undo_step(canvas::main_buffer) : nullptr)
        step->commands = 0; // a script that lacks it has nothing to take back
    stop_alert(kTooMuch);
    return true;
}

} // namespace

void token_put(const void* data, int32_t size, int16_t type) {
    // Kept between calls, because the items come one by one and don't tell their token. What was
    // decided at the header holds until the next header.
    static bool left_out = false; // the token whose items come
    if (type == kItemHeader) {
        const auto& header = *static_cast<const token_header*>(data);
        // With nobody listening no alert may appear, so is_recording comes first. A single channel
        // takes tokens that belongs_in_recording would refuse, but not those that are too long.
        left_out = is_recording() && (is_too_long(header) || (!only_channel && !belongs_in_recording(header)));
    }
    if (left_out) return;
    for_each_receiver([=](session_channel* channel) { token_put_inner(channel, data, size, type); });
}

bool is_recording() {
    bool any = false;
    for_each_receiver([&any](session_channel*) { any = true; });
    return any;
}

// Notes the digest in the receivers as it asks, so a second call with the same one gives false.
// The |= doesn't stop at the first channel that lacks it; otherwise the others wouldn't note it.
// Channels for comparing neither count nor note anything.
bool is_new_to_recording(const std::vector<uint8_t>& digest) {
    bool any = false;
    for_each_receiver([&](session_channel* channel) {
        any |= !(channel->flags & session_channel::kForComparing) && channel->carried.insert(digest).second;
    });
    return any;
}

void rec_token_and_flags(int16_t token, uint16_t flags) { put_header(nullptr, token, flags, 0); }
void rec_token_direct(session_channel* channel, int16_t token) { put_header(channel, token, 0, 0); }
void rec_token(int16_t token) { put_header(nullptr, token, 0, 0); }

void rec_short_parameter_change_direct(session_channel* channel, int16_t number, int16_t value) {
    put_parameter(channel, kShortParameterToken, number, value, kItemShorts);
}
void rec_short_parameter_change(int16_t number, int16_t value) {
    rec_short_parameter_change_direct(nullptr, number, value);
}
void rec_long_parameter_change_direct(session_channel* channel, int16_t number, int32_t value) {
    put_parameter(channel, kLongParameterToken, number, value, kItemLongs);
}
void rec_long_parameter_change(int16_t number, int32_t value) {
    rec_long_parameter_change_direct(nullptr, number, value);
}

void rec_pascal_string_direct(session_channel* channel, int16_t token, const unsigned char* text) {
    // The length byte is stored with the text, hence the 1.
    put_padded_token(channel, token, std::string(reinterpret_cast<const char*>(text), size_t{text[0]} + 1));
}
void rec_pascal_string(int16_t token, const unsigned char* text) { rec_pascal_string_direct(nullptr, token, text); }

void rec_script_version_number_direct(session_channel* channel, int16_t version) {
    put_header(channel, token_script_version_number, 0, sizeof version);
    put(channel, &version, sizeof version, kItemShorts);
}
void rec_script_version_number(int16_t version) { rec_script_version_number_direct(nullptr, version); }

void rec_time(session_channel* channel, int16_t token, const DateTimeRec& time) {
    put_header(channel, token, 0, sizeof time);
    put(channel, &time, sizeof time, kItemShorts);
}
void rec_start_time(session_channel* channel) { put_time(channel, token_start_time); }
void rec_end_time(session_channel* channel) { put_time(channel, token_end_time); }
void rec_artist_name(session_channel* channel) { rec_pascal_string_direct(channel, token_artist_name, PStr("")); }

void rec_start_rnd_direct(session_channel* channel) {
    if (!random_going) start_rnd();
    // Both seeds are taken before the generator is reset from the first of them.
    const int32_t seeds[] = {seed, get_new_brush_seed()};
    put_header(channel, token_start_rnd, 0, sizeof seeds);
    put(channel, seeds, sizeof seeds, kItemLongs);
    RIP::RRandomData::instance()->Reset(seeds[0]); // as playback does
}
void rec_start_rnd() { rec_start_rnd_direct(nullptr); }

void rec_playback_reference(session_channel* channel, const Rect* selection) {
    put_header(channel, token_playback_reference, 0, sizeof *selection);
    put(channel, selection, sizeof *selection, kItemShorts);
}
