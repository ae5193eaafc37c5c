/*
 * Reads and writes sessions, which are runs of tokens, through one channel type for three kinds of
 * storage: memory, resources cut into chunks, and a script library. A recording gathers its bytes
 * in `data` between token_start and token_end, which stores them in one go or removes what it
 * stored. For reading, session_init fills `data` with the whole session or, in resources, the
 * first chunk; load_chunk then replaces it as reading, writing or seeking crosses a chunk end.
 * While a chunk is loaded, next_chunk_id is its id plus 1, and most of the reading code rests on
 * that.
 */
#include "Source/Scripting/SessionChannel.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushLooks.h"
#include "Source/ContentLibraries/LibraryTokens.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Picture.h"
#include "Source/FileIO/DocumentThumbnails.h"
#include "Source/Scripting/ItemFormat.h"
#include "Source/Scripting/ScriptLibrary.h"
#include "Source/Scripting/ScriptStore.h"
#include "Source/Scripting/Vocabulary.h"

#include <algorithm>
#include <memory>
#include <set>
#include <utility>

// Read by session_store when a channel is set up, so a change applies to channels opened later;
// those already open keep their kind. Brush looks ignore it.
int16_t session_storage_type = kResourceSession;
// A ring that is empty while its head points at itself. token_start links a channel in and
// token_end takes it out.
queue session_channels = {&session_channels, &session_channels};

namespace {

constexpr int32_t kShortHeaderSize = 4;

// The first chunk has a type of its own, so that the end of a session shows even when the next one
// follows at once: RECS 10, RECC 11, RECC 12, then RECS 13 of another script.
ResType type_of_chunk(const session_channel& channel, int16_t id) {
    return id == channel.first_chunk_id ? channel.first_type : channel.next_type;
}

// The id is an int so that the one behind 32767 is refused instead of wrapping to a negative
// number. Looks only in the current resource file, which the caller has to set, and leaves the
// data on disk.
bool has_chunk(const session_channel& channel, ResType type, int id) {
    const ResLoadScope unloaded(false);
    return id <= INT16_MAX && Get1Resource(type, static_cast<int16_t>(id));
}

// --- Writing

// The ids behind the largest one in use, as long as there are any; then the first gap that is wide enough. Brush looks
// count from 1.
int first_free_id(const session_channel& channel, int count) {
    std::set<int> taken;
    const ResLoadScope unloaded(false);
    // Both types share one row of ids, since a session runs from the first type into the second
    // without a break.
    for (const ResType type : {channel.first_type, channel.next_type}) {
        for (int16_t i = Count1Resources(type); i > 0; --i) {
            int16_t id = 0;
            GetResInfo(Get1IndResource(type, i), &id, nullptr, nullptr);
            taken.insert(id);
        }
    }
    const int lowest = channel.first_type == 'RECS' ? 0 : 1;
    const int next = taken.empty() ? lowest : std::max(lowest, *taken.rbegin() + 1);
    if (next + count <= INT16_MAX) return next;
    int start = lowest;
    // The set is sorted, so each step measures the gap before the next id. With 0, 1, 5 and 32766
    // taken and 3 wanted, there is no room at the end, start moves to 2, and 5 - 2 = 3 answers 2.
    // The room behind the last id needs no look, as it was ruled out above.
    for (const int id : taken) {
        if (id - start >= count) return start;
        start = std::max(start, id + 1);
    }
    return -1;
}

// With the small pictures.
size_t size_of_all() {
    const ResLoadScope unloaded(false);
    size_t size = 0;
    // Every type in the file counts, not just those of sessions, because the limits in
    // store_chunks are for the file as a whole.
    for (int16_t t = Count1Types(); t > 0; --t) {
        ResType type = 0;
        Get1IndType(&type, t);
        for (int16_t i = Count1Resources(type); i > 0; --i)
            size += static_cast<size_t>(GetResourceSizeOnDisk(Get1IndResource(type, i)));
    }
    return size;
}

// Stores a finished recording as a run of resources with ids in a row. Without room it sets
// kNoRoom and adds nothing; token_end then marks the recording as failed.
bool store_chunks(session_channel& channel) {
    constexpr size_t kRoom = (16 << 20) - kSessionChunkSize; // where the last resource can begin, and a small picture
    constexpr size_t kRoomForItems = 12 << 20;               // the rest is for what is recorded
    if (channel.resource_file == -1) return false;
    const ResFileScope file(channel.resource_file);
    const size_t others = size_of_all();
    const bool leaves_items = !channel.carried.empty() && others + channel.data.size() > kRoomForItems;
    std::vector<uint8_t> without_items;
    // Both branches are lvalues, so the reference binds to one of the two vectors without a copy.
    // The items are left out only of what is stored; channel.data stays whole.
    const std::vector<uint8_t>& data = leaves_items ? without_items = without_whole_items(channel.data) : channel.data;
    // Rounded up, so one byte more than a full chunk takes two. An empty recording still gets one
    // resource, without which it could not be found by its id.
    const int count = std::max<int>(1, static_cast<int>((data.size() + kSessionChunkSize - 1) / kSessionChunkSize));
    const int first = first_free_id(channel, count);
    if (others + data.size() > kRoom || first < 0) {
        channel.flags |= session_channel::kNoRoom;
        return false;
    }
    // Set before anything is added, so that delete_last_recording can find the chunks already
    // there when a later one fails.
    channel.first_chunk_id = channel.next_chunk_id = static_cast<int16_t>(first);
    bool added = true;
    {
        const ResUpdateScope together;
        // first_free_id keeps first + count within INT16_MAX, so next_chunk_id can't wrap here.
        // The last chunk takes what is left, and the loop stops at the first resource that can't
        // be added.
        for (size_t from = 0; added && channel.next_chunk_id < first + count; from += kSessionChunkSize) {
            int16_t id = channel.next_chunk_id++;
            const auto length = static_cast<int32_t>(std::min<size_t>(kSessionChunkSize, data.size() - from));
            added = add_resource(channel.resource_file, length, data.data() + from, type_of_chunk(channel, id), id,
                                 PStr(""), false);
        }
    }
    // Asked after the block has ended, so that an error from the end of the update scope counts as
    // well.
    return added && ResError() == noErr;
}

// The script's header has been there since token_start; here it loses its mark and gets its bytes.
// If the writing fails, token_end deletes the script, so the order of the two does no harm.
bool store_pages(session_channel& channel) {
    clear_script_flags(channel.library, channel.first_chunk_id, kScriptBeingRecorded);
    return write_script(channel.library, channel.first_chunk_id, channel.data);
}

// --- Reading

void write_changes(session_channel& channel) {
    // The mark is cleared before writing, so a change is tried once. In memory `data` is the
    // session itself and there is nothing to write back.
    if (!std::exchange(channel.chunk_changed, false) || channel.kind == kMemorySession) return;
    if (channel.library) return void(write_script(channel.library, channel.first_chunk_id, channel.data));
    const ResFileScope file(channel.resource_file);
    // The chunk now in `data`, not the next one. This holds only until load_chunk moves on, which
    // is why that calls write_changes first.
    const auto id = static_cast<int16_t>(channel.next_chunk_id - 1);
    const Handle chunk = Get1Resource(type_of_chunk(channel, id), id);
    // The bytes are copied over the resource in place, without resizing it, so the lengths have to
    // agree. session_put_bytes keeps them so, as it never makes `data` longer.
    if (!chunk || HandleBytes(chunk).size() != channel.data.size()) return;
    std::ranges::copy(channel.data, HandleBytes(chunk).begin());
    ChangedResource(chunk);
    WriteResource(chunk);
    ReleaseResource(chunk);
}

// Makes chunk `id` the current one, at its start. When there is no such chunk, data, position and
// next_chunk_id stay as they were, and session_address relies on that to recognize the end of a
// session.
bool load_chunk(session_channel& channel, int16_t id) {
    write_changes(channel);
    const ResFileScope file(channel.resource_file);
    const ResLoadScope loaded(true);
    // 32767 itself is refused, so that id + 1 still fits next_chunk_id.
    const Handle chunk = id < INT16_MAX ? Get1Resource(type_of_chunk(channel, id), id) : nullptr;
    if (!chunk) return false;
    const auto bytes = HandleBytes(chunk);
    channel.data.assign(bytes.begin(), bytes.end());
    channel.position = 0;
    channel.next_chunk_id = static_cast<int16_t>(id + 1);
    ReleaseResource(chunk);
    // Only a chunk of the continuing type counts; a first chunk with the next id belongs to
    // another session.
    const bool more = has_chunk(channel, channel.next_type, id + 1);
    channel.flags = (channel.flags & ~session_channel::kLastChunk) | (more ? 0 : session_channel::kLastChunk);
    return true;
}

// Unsigned, so that one comparison refuses negative tokens too: -1 becomes 65535.
bool sound_token(const token_header& header) { return static_cast<uint16_t>(header.token) <= kLastToken; }
// The length includes the header, so a token without a payload has exactly kTokenHeaderSize.
// Payloads are padded to even lengths, which makes an odd one a sign of damage.
bool sound_length(const token_header& header) {
    return header.length >= kTokenHeaderSize && header.length < kLongestToken && header.length % 2 == 0;
}

// Very old sessions have headers of 4 bytes: token, flags, and a 16-bit length. Their first byte is never 0, but in a
// new session it can be 1 as well, so a header that makes sense in the present form is taken as one.
bool has_short_headers(const session_channel& channel) {
    if (channel.data.empty() || channel.data[0] == 0) return false;
    // Too short for a header of the present form, and the first byte is not 0, so only the old
    // form is left.
    if (channel.data.size() < kTokenHeaderSize) return true;
    token_header header;
    restore_item(channel.data.data(), &header, kTokenHeaderSize, kItemHeader);
    // The length is held against all chunks together, since a token may run on beyond the first
    // one.
    return !sound_token(header) || !sound_length(header) || header.length > get_session_size(channel);
}

// Copies bytes across chunk ends; false at the end of the session, when what was left has been copied.
bool read_stored(session_channel& channel, uint8_t* destination, int32_t size) {
    // With 4 bytes left in the chunk and 10 wanted, 4 are copied, the next chunk is loaded and 6
    // follow. A null destination moves the position without copying. The next chunk is loaded only
    // when more is wanted, so a read that ends with the chunk leaves the position at its end.
    while (size > 0) {
        const int32_t here = std::min(size, channel.bytes_left());
        if (destination) {
            std::copy_n(channel.data.begin() + static_cast<ptrdiff_t>(channel.position), here, destination);
            destination += here;
        }
        channel.position += static_cast<size_t>(here);
        size -= here;
        if (size == 0) break;
        // The other kinds hold the whole session in `data`, so there is nothing to go on to.
        if (channel.kind != kResourceSession || channel.flags & session_channel::kLastChunk) return false;
        if (!load_chunk(channel, channel.next_chunk_id)) return false;
    }
    return true;
}

bool read_short_header(session_channel& channel, token_header& header) {
    uint8_t stored[kShortHeaderSize];
    if (!read_stored(channel, stored, kShortHeaderSize)) return false;
    uint32_t length = GetBig<uint16_t>(stored + 2);
    // 0xFFFF says that the real length follows in 32 bits.
    if (length == 0xFFFF) {
        uint8_t full[4];
        if (!read_stored(channel, full, sizeof full)) return false;
        length = GetBig<uint32_t>(full);
    }
    // Limited while still unsigned, so that a huge length can't turn negative in the cast.
    length = std::min<uint32_t>(length, kLongestToken); // which is refused
    // Turned into a length of the present form, from which callers take off kTokenHeaderSize to
    // get the payload. An old length of 10 means 6 bytes of payload and becomes 6 +
    // kTokenHeaderSize.
    header = {stored[0], stored[1], static_cast<int32_t>(length) + kTokenHeaderSize - kShortHeaderSize};
    return true;
}

// A header that makes sense passes whatever the version. Only a bad one leads to the question
// whether the script is from a newer version, which explains it to the user in place of the error
// with the byte.
int16_t check_header(const session_channel& channel, const token_header& header, int32_t place) {
    if (sound_token(header) && sound_length(header)) return kSessionRead;
    if (is_from_newer(channel)) return kSessionBad;
    const std::string fault =
        sound_token(header) ? "session_get_bytes: bad token length" : "session_get_bytes: bad token type";
    error((fault + ", at byte " + std::to_string(place) + " of the script").c_str());
    return kSessionBad;
}

} // namespace

// Answers a channel that is set up for the store but holds no session yet. The library can be null
// and the resource file -1, which callers have to test.
session_channel session_store(int16_t use) {
    const bool script = use != kBrushLookSession;
    session_channel store;
    if (script && session_storage_type == kLibrarySession) {
        store.kind = kLibrarySession;
        store.library = GetSessionScriptFile();
        return store;
    }
    store.resource_file = script ? GetSessionRsrcid() : GetBrushLooksRsrcid();
    store.first_type = script ? 'RECS' : 'BLKS';
    store.next_type = script ? 'RECC' : 'BLKC';
    return store;
}

// --- Recording

session_channel* token_start(int16_t kind, int16_t use) {
    auto channel = std::make_unique<session_channel>();
    channel->kind = kind;
    // Replaces the whole channel, the kind included: the store decides between resources and
    // library, and the caller only whether it is memory.
    if (kind != kMemorySession) *channel = session_store(use);
    if (channel->kind == kResourceSession && channel->resource_file == -1) return nullptr;
    if (channel->kind == kLibrarySession) {
        // A library script gets its number at the start and is marked as being recorded until
        // store_pages clears that. In resources the ids are chosen at the end, when the size is
        // known.
        if (!channel->library || (channel->first_chunk_id = make_new_script_header(channel->library)) < 0)
            return nullptr;
        set_script_flags(channel->library, channel->first_chunk_id, kScriptBeingRecorded);
    }
    channel->flags = session_channel::kRecording;
    insqueue(session_channels.prev, channel.get());
    return channel.release();
}

// A second call does nothing, since the first one clears kRecording. Once stored, the bytes are
// let go; a session in memory keeps them, as they exist nowhere else.
void token_end(session_channel* channel) {
    if (!(channel->flags & session_channel::kRecording)) return;
    channel->flags &= ~(session_channel::kRecording | session_channel::kReceivesAll);
    remqueue(channel);
    if (channel->kind == kMemorySession) return;
    // A recording that failed on the way is not stored at all. Whatever the cause, what is already
    // in the store is removed, and kFailed stays set for the caller to see.
    if (channel->flags & session_channel::kFailed || !(channel->library ? store_pages : store_chunks)(*channel)) {
        channel->flags |= session_channel::kFailed;
        return delete_last_recording(channel);
    }
    channel->data = {};
}

void delete_last_recording(const session_channel* channel) {
    if (channel->kind == kMemorySession || channel->first_chunk_id < 0) return;
    if (channel->library) return delete_script(channel->library, channel->first_chunk_id);
    const ResUpdateScope together;
    const ResFileScope file(channel->resource_file);
    const ResLoadScope unloaded(false);
    const auto remove = [](ResType type, int id) {
        const Handle resource = id <= INT16_MAX ? Get1Resource(type, static_cast<int16_t>(id)) : nullptr;
        if (!resource) return false;
        DestroyResourceAndHandle(resource);
        return true;
    };
    // The small picture has the id of the first chunk, and only scripts have one.
    if (channel->first_type == 'RECS') remove('SESP', channel->first_chunk_id);
    remove(channel->first_type, channel->first_chunk_id);
    // Ends at the first id without a continuing chunk. With RECS 10, RECC 11 and 12, and RECS 13,
    // it stops at 13 and leaves the other script alone.
    for (int id = channel->first_chunk_id + 1; remove(channel->next_type, id);)
        ++id;
    UpdateResFile(channel->resource_file);
}

// --- Reading

session_channel* session_init(int16_t kind, int16_t id, int16_t use, unsigned char* name) {
    auto channel = std::make_unique<session_channel>();
    channel->kind = kind;
    if (kind != kMemorySession) *channel = session_store(use);
    // Has to be set before load_chunk, which tells the first type from the continuing one by it.
    channel->first_chunk_id = id;
    if (channel->kind == kLibrarySession) {
        auto script = channel->library ? read_script(channel->library, id) : std::nullopt;
        if (!script) return nullptr;
        channel->data = std::move(*script);
        if (name) SetPascal(name, get_script_name(channel->library, id));
    } else if (channel->kind == kResourceSession) {
        if (channel->resource_file == -1 || !load_chunk(*channel, id)) return nullptr;
        // Decided once, on the first chunk; session_get_bytes then goes by the flag for each
        // header.
        if (has_short_headers(*channel)) channel->flags |= session_channel::kShortHeaders;
        if (name) {
            const ResFileScope file(channel->resource_file);
            const ResLoadScope unloaded(false);
            GetResInfo(Get1Resource(channel->first_type, id), nullptr, nullptr, name);
        }
    }
    return channel.release();
}

// Changes are written before the data goes, because write_changes stores what is in `data`. The
// channel itself is not freed.
void session_term(session_channel* channel) {
    write_changes(*channel);
    channel->data = {};
    channel->position = 0;
}

void kill_all_sessions() { free_records<session_channel>(session_channels); }

// Answers kSessionRead, which is 0, when all went well. A null destination skips the item. For a
// header the size is ignored, and the header is handed out even when it turns out to be bad.
int16_t session_get_bytes(session_channel* channel, void* destination, int32_t size, int16_t type) {
    if (type == kItemHeader) {
        const int32_t origin = channel->kind == kResourceSession ? channel->first_chunk_id * kSessionChunkSize : 0;
        // Taken before the header is read, which moves the position. The id of the first chunk is
        // taken off, so that the error names a byte counted from the start of the script.
        const int32_t place = get_session_offset(channel) - origin;
        token_header header;
        if (channel->flags & session_channel::kShortHeaders) {
            if (!read_short_header(*channel, header)) return kSessionEnd;
        } else {
            uint8_t stored[kTokenHeaderSize];
            if (!read_stored(*channel, stored, kTokenHeaderSize)) return kSessionEnd;
            restore_item(stored, &header, kTokenHeaderSize, kItemHeader);
        }
        if (destination) *static_cast<token_header*>(destination) = header;
        return check_header(*channel, header, place);
    }
    size = stored_size(size, type);
    if (size < 0) return kSessionBad;
    if (!destination) return read_stored(*channel, nullptr, size) ? kSessionRead : kSessionEnd;
    if (type == kItemBytes)
        return read_stored(*channel, static_cast<uint8_t*>(destination), size) ? kSessionRead : kSessionEnd;
    // Other items are stored in a different form than in memory, so they are read aside and
    // converted. At the end of the session the destination stays untouched, whereas plain bytes
    // may have been copied in part.
    std::vector<uint8_t> stored(static_cast<size_t>(size));
    if (!read_stored(*channel, stored.data(), size)) return kSessionEnd;
    restore_item(stored.data(), destination, size, type);
    return kSessionRead;
}

// Overwrites from the current position and never lengthens the session. When it reaches the end it
// answers kSessionEnd, and what fitted before that stays changed.
int16_t session_put_bytes(session_channel* channel, const void* data, int32_t size, int16_t type) {
    std::vector<uint8_t> stored;
    store_item(stored, data, size, type);
    for (size_t done = 0; done < stored.size();) {
        const size_t here = std::min(stored.size() - done, channel->data.size() - channel->position);
        std::copy_n(stored.begin() + static_cast<ptrdiff_t>(done), here,
                    channel->data.begin() + static_cast<ptrdiff_t>(channel->position));
        channel->position += here;
        // Marked before the next chunk is loaded, since load_chunk writes the current one back
        // only if it is marked.
        channel->chunk_changed |= here > 0;
        done += here;
        if (done == stored.size()) break;
        if (channel->kind != kResourceSession || channel->flags & session_channel::kLastChunk) return kSessionEnd;
        if (!load_chunk(*channel, channel->next_chunk_id)) return kSessionEnd;
    }
    return kSessionRead;
}

// Reads a payload that is one Pascal string. The destination needs 256 bytes, whatever the length
// of the text.
int16_t session_get_pstring(session_channel* channel, const token_header* header, unsigned char* destination) {
    const int32_t payload = header->length - kTokenHeaderSize;
    const int32_t kept = std::min(payload, 256);
    destination[0] = 0;
    if (kept <= 0) return kSessionRead;
    if (const int16_t status = session_get_bytes(channel, destination, kept, kItemBytes)) {
        destination[0] = 0;
        return status;
    }
    // The length byte is held to what was read: with a payload of 6 bytes and a length byte of 9
    // it becomes 5.
    destination[0] = static_cast<uint8_t>(std::min<int32_t>(destination[0], kept - 1));
    // Passes over what did not fit, so that the channel stands at the next token.
    return session_get_bytes(channel, nullptr, payload - kept, kItemBytes);
}

// For a string among other fields, which has no header to give its size. The length is set last,
// so a string that breaks off reads as empty.
int16_t session_get_pstring2(session_channel* channel, unsigned char* destination) {
    uint8_t length = 0;
    destination[0] = 0;
    if (const int16_t status = session_get_bytes(channel, &length, 1, kItemBytes)) return status;
    if (const int16_t status = session_get_bytes(channel, destination + 1, length, kItemBytes)) return status;
    destination[0] = length;
    // Length byte and text together take an even number of bytes: 3 letters make 4 and need
    // nothing more, 4 letters make 5 and have one byte after them.
    return session_get_bytes(channel, nullptr, length % 2 ? 0 : 1, kItemBytes); // the byte that makes it even
}

// For use right after a header that was found good; a smaller length than the header's own would
// give a negative size.
bool skip_token(session_channel* channel, const token_header* header) {
    return session_get_bytes(channel, nullptr, header->length - kTokenHeaderSize, kItemBytes) == kSessionRead;
}

// Not a mere question: when the answer is yes, it also shows the alert. It depends on the version
// token having been handled, which sets channel.version.
bool is_from_newer(const session_channel& channel) {
    constexpr int16_t kRecordedByNewer = 909;
    if (channel.version <= kScriptVersion) return false;
    stop_alert(kRecordedByNewer);
    return true;
}

// --- Places

// In resources the chunk's id is the high half. The end of a full chunk is the start of the next one, also when there
// is none.
int32_t get_session_offset(const session_channel* channel) {
    const auto position = static_cast<int32_t>(channel->position);
    if (channel->kind != kResourceSession) return position;
    return (channel->next_chunk_id - 1) * kSessionChunkSize + position;
}

// Takes offsets as get_session_offset gives them. A false answer can leave another chunk loaded,
// at its start.
bool session_address(session_channel* channel, int32_t offset) {
    if (channel->kind == kResourceSession) {
        const auto id = static_cast<int16_t>(offset / kSessionChunkSize);
        offset %= kSessionChunkSize;
        if (id != channel->next_chunk_id - 1 && !load_chunk(*channel, id)) {
            // The end of a full last chunk has the offset of a chunk that doesn't exist. With
            // chunk 12 full and last, the end is 13 * kSessionChunkSize; chunk 12 is then loaded,
            // unless it still is, and the position set behind its last byte.
            const bool isEnd = offset == 0 && id > channel->first_chunk_id &&
                               (id == channel->next_chunk_id || load_chunk(*channel, static_cast<int16_t>(id - 1))) &&
                               channel->data.size() == kSessionChunkSize;
            if (!isEnd) return SysBeep(1), false;
            offset = kSessionChunkSize;
        }
    }
    if (offset < 0 || static_cast<size_t>(offset) > channel->data.size()) return false;
    channel->position = static_cast<size_t>(offset);
    return true;
}

int32_t get_session_size(const session_channel& channel) {
    if (channel.kind != kResourceSession) return static_cast<int32_t>(channel.data.size());
    const ResFileScope file(channel.resource_file);
    const ResLoadScope unloaded(false);
    int64_t size = 0;
    // Sizes come from the resource map, without loading the chunks. The id is an int, so that the
    // loop can end after 32767.
    for (int id = channel.first_chunk_id; id <= INT16_MAX; ++id) {
        const Handle chunk = Get1Resource(type_of_chunk(channel, static_cast<int16_t>(id)), static_cast<int16_t>(id));
        if (!chunk) break;
        size += GetResourceSizeOnDisk(chunk);
    }
    return static_cast<int32_t>(std::min<int64_t>(size, INT32_MAX));
}

int32_t get_session_size(int16_t number) {
    session_channel channel = session_store(kScriptSession);
    if (channel.library) return get_script_size(channel.library, number);
    channel.first_chunk_id = number;
    return channel.resource_file == -1 ? 0 : get_session_size(channel);
}

// --- Small pictures

void save_session_thumbnail(const session_channel* channel, const unsigned char* name, bool blank) {
    constexpr int16_t kSide = 64;
    struct {
        Rect bounds{0, 0, kSide, kSide};
        uint32_t pixels[kSide * kSide];
    } picture;
    std::ranges::fill(picture.pixels, 0xFFFFFFFF);
    canvas* document = canvas::main_buffer;
    if (!blank && document) {
        const int largest = std::max(document->width, document->height);
        // Scaled so that the longer side fills 64 pixels: a document 1000 wide and 500 high takes
        // 64 by 32 at the top left, and the rest stays white.
        Rect area{0, 0, static_cast<int16_t>(document->height * kSide / largest),
                  static_cast<int16_t>(document->width * kSide / largest)};
        const PixMapHandle map = make_empty_pixmap();
        dummy_up_pixmap(map, kSide, kSide, picture.pixels);
        draw_thumbnail(document, &area, map, FixRatio(kSide, largest));
        DisposePixMap(map);
    }
    int16_t id = channel->first_chunk_id;
    if (channel->library) return void(add_script_thumbnail(channel->library, id, picture.pixels));
    // Stored under the id of the first chunk, by which delete_last_recording finds it again. A
    // library gets the pixels alone, the resource the bounds before them.
    add_resource(channel->resource_file, sizeof picture, &picture, 'SESP', id, name, true);
}
