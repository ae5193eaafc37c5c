// A script session while it is recorded or read. Sessions live as runs of resources, named by the id of the first; in
// a library file, named by their slot; or in memory.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/Core/Queue.h"
#include "Source/Scripting/Recording.h"

#include <set>
#include <vector>

struct scr_file;

enum SessionKind : int16_t { kResourceSession = 0, kLibrarySession = 1, kMemorySession = 2 };
// What a resource session is for; this chooses its file and its resource types.
enum SessionUse : int16_t { kScriptSession = 1, kBrushLookSession = 2 };

extern int16_t session_storage_type; // the kind in which new sessions are kept

inline constexpr int32_t kSessionChunkSize = 65536;
inline constexpr int32_t kLongestToken = 0x1000000; // this long it can't be read, nor can what stands behind it

struct session_channel : queue {
    enum Flags : uint16_t {
        kFailed = 0x0001, // nothing more is written
        kRecording = 0x0002,
        kLastChunk = 0x0008,    // reading: no chunk follows
        kNoMemory = 0x0020,     // with kFailed
        kReceivesAll = 0x0040,  // what the user does is recorded here
        kShortHeaders = 0x0100, // an old session
        kForComparing = 0x0200, // digests will do for the items that come along
        kNoRoom = 0x0400,       // with kFailed: its file can hold no more
    };
    uint16_t flags = 0;
    int16_t kind = kResourceSession;
    int16_t resource_file = -1;
    ResType first_type = 0;
    ResType next_type = 0;
    scr_file* library = nullptr;
    int16_t first_chunk_id = -1; // or the slot in the library
    int16_t next_chunk_id = -1;  // behind the session's last chunk, or behind the loaded one
    std::vector<uint8_t> data;   // the whole session; when resources are read, the loaded chunk
    size_t position = 0;         // of the next item to read
    bool chunk_changed = false;  // by session_put_bytes
    // While it records: digests of the items that it holds.
    std::set<std::vector<uint8_t>> carried;
    int16_t version = 0; // of the script, once that was read

    int32_t bytes_left() const { return static_cast<int32_t>(data.size() - position); }
};

// The sessions that are being recorded.
extern queue session_channels;

// Where sessions of a use are kept: kind, file and types, and no session yet. Looks are always resources.
session_channel session_store(int16_t use);

// Starts recording; null when there is no room for it. `use` matters for resource sessions only. The caller sets
// kReceivesAll for what the user does, ends the session, and deletes the channel.
session_channel* token_start(int16_t kind, int16_t use);
// Stores the session. When that fails the channel has kFailed set and keeps the data, and nothing stays behind in the
// file.
void token_end(session_channel* channel);

// Removes what an ended recording has stored, with its small picture.
void delete_last_recording(const session_channel* channel);

// Opens a session for reading: null when there is none with that id. Its name is copied to `name` if wanted. The data
// of a session in memory is filled in by the caller. To be ended with session_term, then deleted.
session_channel* session_init(int16_t kind, int16_t id, int16_t use, unsigned char* name);
void session_term(session_channel* channel);
void kill_all_sessions();

enum SessionStatus : int16_t { kSessionRead = 0, kSessionEnd = 1, kSessionBad = -1 };
// Reads one item in native form; a null destination skips it.
int16_t session_get_bytes(session_channel* channel, void* destination, int32_t size, int16_t type);
inline bool read_header(session_channel* channel, token_header* header) {
    return session_get_bytes(channel, header, kTokenHeaderSize, kItemHeader) == kSessionRead;
}
// Rewrites bytes at the place where the session is read, and moves on. The data is in native form.
int16_t session_put_bytes(session_channel* channel, const void* data, int32_t size, int16_t type);
// A whole payload that is one string, and one string among other items; both hold 256 bytes.
int16_t session_get_pstring(session_channel* channel, const token_header* header, unsigned char* destination);
int16_t session_get_pstring2(session_channel* channel, unsigned char* destination);
bool skip_token(session_channel* channel, const token_header* header);
bool is_from_newer(const session_channel& channel); // after a message; this program doesn't know all of it

// A place in a session that can be kept and found again; false when it isn't there.
int32_t get_session_offset(const session_channel* channel);
bool session_address(session_channel* channel, int32_t offset);

// The small picture by which a session is chosen: of the open document, or white.
void save_session_thumbnail(const session_channel* channel, const unsigned char* name, bool blank);

int32_t get_session_size(const session_channel& channel); // in bytes
