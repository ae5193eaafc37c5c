/*
 * Keeps recorded sessions by name and number in either of two stores, a script library or a
 * resource file. Most functions ask session_store where to look: a library there means that
 * numbers are slots in its table, otherwise they are the ids of each session's first resource.
 * Both files are opened when first asked for. New contents for resources are recorded completely
 * as a session of their own; only when that is stored does the old session go and the new one take
 * its name.
 */
#include "Source/Scripting/ScriptStore.h"

#include "Platform/Basics/FileReplacement.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Scripting/ListEditor.h"
#include "Source/Scripting/ScriptLibrary.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Workspaces/ContentsManager.h"

#include <cstdio>
#include <memory>
#include <unistd.h>

namespace {

// Type of a script's first resource. Sessions for another use begin with another type, which is
// how the code below tells them from scripts.
constexpr ResType kFirstChunk = 'RECS';
constexpr const char *kResourceFileName = "Umbrane Scripts", *kLibraryFileName = "Umbrane Script Data";

} // namespace

int16_t GetSessionRsrcid() {
    ContentsManager& contents = *ContentsManager::GetInstance();
    ResourceFile& file = *contents.GetScriptsRsrc();
    // Naming the sessions calls this function again. It must therefore wait until the file has a
    // number, or the two would call each other without end.
    if (file.GetFRefNum() == -1 && contents.IsInitialized() &&
        file.Open(PStr(kResourceFileName), ContentDomain::User, 'KVSE') == noErr && file.GetFRefNum() != -1)
        name_forgotten_sessions();
    return file.GetFRefNum();
}
void SetSessionRsrcid(int16_t file) { ContentsManager::GetInstance()->GetScriptsRsrc()->SetFRefNum(file, false); }

scr_file* GetSessionScriptFile() {
    ScriptDataFile& data = *ContentsManager::GetInstance()->GetScriptsData();
    // Asked again after opening, so that a failure gives null and not a file that isn't open.
    if (!is_open_script_file(data.GetScriptFile())) data.Open(PStr(kLibraryFileName), ContentDomain::User, 'K5SD');
    return is_open_script_file(data.GetScriptFile()) ? data.GetScriptFile() : nullptr;
}

const char* session_file_name() {
    return session_storage_type == kLibrarySession ? kLibraryFileName : kResourceFileName;
}

std::vector<named_session> all_sessions() {
    std::vector<named_session> sessions;
    if (const scr_file* library = session_store(kScriptSession).library) {
        for (const int16_t slot : script_slots(library))
            if (!(get_script_flags(library, slot) & kScriptBeingRecorded))
                sessions.push_back({slot, get_script_name(library, slot)});
        return sessions;
    }
    if (GetSessionRsrcid() == -1) return sessions;
    const ResFileScope file(GetSessionRsrcid());
    // Only ids and names are wanted, so the resources' data isn't read from disk.
    const ResLoadScope unloaded(false);
    // Resources are counted from 1.
    for (int16_t i = 1, count = Count1Resources(kFirstChunk); i <= count; ++i) {
        int16_t id = 0;
        Str255 name;
        GetResInfo(Get1IndResource(kFirstChunk, i), &id, nullptr, name);
        sessions.push_back({id, std::string(TextOf(name))});
    }
    return sessions;
}

void name_forgotten_sessions() {
    const std::string untitled = message_text(kUntitledMessage);
    // The list is a copy, so renaming can't disturb the loop.
    for (const named_session& session : all_sessions()) {
        if (!session.name.empty()) continue;
        std::string name = untitled;
        // The first gets the bare text, later ones a number from 2: when both the text and the
        // text with 2 are taken, it becomes 3. Names given in earlier rounds are found too, so no
        // two come out alike.
        for (int number = 2; find_session(PStr(name)) >= 0; ++number)
            name = untitled + ' ' + std::to_string(number);
        const ResFileScope file(GetSessionRsrcid());
        const ResLoadScope unloaded(false);
        SetResInfo(Get1Resource(kFirstChunk, session.id), session.id, PStr(name));
        UpdateResFile(GetSessionRsrcid());
    }
}

int16_t find_session(const unsigned char* name, int16_t use) {
    const session_channel store = session_store(use);
    if (store.library) return lookup_named_script(store.library, name);
    if (store.resource_file == -1) return -1;
    const ResFileScope file(store.resource_file);
    // With loading off the handle has no data, but it is enough to ask for the id.
    const ResLoadScope unloaded(false);
    const Handle session = Get1NamedResource(store.first_type, name);
    int16_t id = -1;
    if (session) GetResInfo(session, &id, nullptr, nullptr);
    return id;
}

void delete_session(const unsigned char* name, int16_t use) {
    session_channel session = session_store(use);
    // This is -1 when nothing has the name, as can happen when a session is imported under a new
    // one.
    session.first_chunk_id = find_session(name, use);
    // The list is closed first, or it would go on showing a script that is gone.
    if (use == kScriptSession && script_is_shown() && session.first_chunk_id == current_script) close_script_btn_proc();
    delete_last_recording(&session);
}

void name_session(const session_channel& recording, const unsigned char* name, bool blank) {
    if (recording.library) {
        set_script_name(recording.library, recording.first_chunk_id, name);
        return save_session_thumbnail(&recording, name, blank);
    }
    const ResUpdateScope together;
    const ResFileScope file(recording.resource_file);
    const Handle session = Get1Resource(recording.first_type, recording.first_chunk_id);
    if (!session) return;
    SetResInfo(session, recording.first_chunk_id, name);
    // WriteResource passes over a resource that isn't marked as changed.
    ChangedResource(session);
    WriteResource(session);
    if (recording.first_type == kFirstChunk) save_session_thumbnail(&recording, name, blank);
    UpdateResFile(recording.resource_file);
}

// Gives a picture that the caller owns and leaves the stored one as it was. One with 32-bit pixels
// is copied; one with 16-bit pixels is widened; anything else gives null.
OwnedHandle convertSESP(Handle stored) {
    if (PicView(stored)) return OwnedHandle(duplicate_pic(stored));
    const PicPixels<uint16_t> old(stored);
    if (!old) return nullptr;
    OwnedHandle pic(make_new_pic(static_cast<int16_t>(old.height), static_cast<int16_t>(old.width)));
    // Spreads 5 bits over 8 so that both ends are reached: 0 stays 0, 16 becomes 132 and 31
    // becomes 255.
    const auto widen = [](uint32_t bits) { return (bits & 0x1F) * 33 / 4; };
    for (const uint16_t* from = old.pixels; uint32_t & pixel : PicView(pic.get()).all()) {
        const uint32_t bits = *from++;
        // Red is in bits 10 to 14, green in 5 to 9, blue in 0 to 4; the top bit is dropped. So
        // 0x7C00 becomes 0xFF0000.
        pixel = widen(bits >> 10) << 16 | widen(bits >> 5) << 8 | widen(bits);
    }
    return pic;
}

OwnedHandle script_thumbnail_pic(scr_file* library, int16_t slot) {
    const std::vector<uint32_t> pixels = load_script_thumbnail(library, slot);
    // Null without a thumbnail, as an empty vector stands for none.
    OwnedHandle pic(pixels.empty() ? nullptr : make_new_pic(kScriptThumbnailSide, kScriptThumbnailSide));
    if (pic) std::ranges::copy(pixels, PicView(pic.get()).pixels);
    return pic;
}

OwnedHandle session_thumbnail(int16_t number) {
    const session_channel store = session_store(kScriptSession);
    if (store.library) return script_thumbnail_pic(store.library, number);
    const ResFileScope file(store.resource_file);
    // A thumbnail has the same id as its script's first resource.
    const Handle stored = Get1Resource('SESP', number);
    OwnedHandle pic = convertSESP(stored);
    // Can go now, since the picture made from it is separate.
    if (stored) ReleaseResource(stored);
    return pic;
}

std::optional<std::vector<uint8_t>> session_bytes(int16_t number) {
    const std::unique_ptr<session_channel> script(session_init(session_storage_type, number, kScriptSession, nullptr));
    // A session with short headers is refused, just like one that can't be opened.
    if (!script || script->flags & session_channel::kShortHeaders) return std::nullopt;
    const int32_t size = get_session_size(*script);
    std::vector<uint8_t> bytes(static_cast<size_t>(size));
    if (session_get_bytes(script.get(), bytes.data(), size, kItemBytes)) return std::nullopt;
    return bytes;
}

int32_t session_origin(int16_t number) {
    // Script 3 begins at three times the chunk size in resources, but at 0 in a library.
    return session_storage_type == kResourceSession ? number * kSessionChunkSize : 0;
}

// A run of resources can't grow where it is, so it is stored anew before the old one goes.
int16_t rewrite_session(int16_t number, const std::vector<uint8_t>& bytes) {
    // In a library the script keeps its slot. In resources it gets a new number, so callers must
    // go on with the one returned, or stop at -1.
    if (scr_file* library = session_store(kScriptSession).library) {
        if (write_script(library, number, bytes)) return number;
        stop_alert(kDiskErrorMessage);
        return -1;
    }
    Str255 name;
    // The name is fetched here, while the old session still exists, for use on the new one.
    const std::unique_ptr<session_channel> old(session_init(kResourceSession, number, kScriptSession, name));
    const std::unique_ptr<session_channel> fresh(old ? token_start(kResourceSession, kScriptSession) : nullptr);
    if (!fresh) return -1;
    const ResUpdateScope together;
    fresh->data = bytes;
    token_end(fresh.get());
    // Nothing has been done to the old script yet, so it survives a failure up to here.
    if (fresh->flags & session_channel::kFailed) return say_not_stored(*fresh), -1;
    // Must be fetched before the deletion, and is stored again below under the new number.
    Handle picture = session_thumbnail(number).release();
    delete_last_recording(old.get());
    name_session(*fresh, name, true);
    // Once added, the handle belongs to the resource file; only when that fails is it still ours
    // to dispose of.
    if (picture && !add_resource(fresh->resource_file, picture, 'SESP', fresh->first_chunk_id, name, true))
        DisposeHandle(picture);
    return fresh->first_chunk_id;
}

void say_not_stored(const session_channel& session) {
    constexpr int16_t kNoRoomForScript = 905, kNoRoomForLook = 906;
    // Lack of room has its own message for scripts and for other sessions. Any other failure is
    // reported as a disk error.
    const int16_t no_room = session.first_type == kFirstChunk ? kNoRoomForScript : kNoRoomForLook;
    stop_alert(session.flags & session_channel::kNoRoom ? no_room : kDiskErrorMessage);
}

bool import_session(const char* path, const unsigned char* name, int16_t use) {
    const std::unique_ptr<session_channel> recording(token_start(kResourceSession, use));
    if (!recording) return false;
    const bool read = text_file_to_session(recording.get(), path);
    // The recording is ended even when the text couldn't be read, and is then deleted as a whole.
    // A session that already has the name is untouched until the new one is stored.
    token_end(recording.get());
    const bool stored = !(recording->flags & session_channel::kFailed);
    if (read && !stored) say_not_stored(*recording);
    if (!read) delete_last_recording(recording.get());
    if (!read || !stored) return false;
    const ResUpdateScope together;
    // Before the naming, because deletion goes by name and could otherwise hit the new session.
    delete_session(name, use);
    name_session(*recording, name, true);
    return true;
}

bool export_session(int16_t number, const char* path, int16_t use) {
    const std::unique_ptr<session_channel> session(session_init(session_storage_type, number, use, nullptr));
    return session && export_session(*session, path);
}

bool export_session(session_channel& session, const char* path) {
    FileReplacement replacement(path);
    // The stream gets a duplicate of the descriptor, so closing it leaves the replacement's own
    // open for the commit.
    FILE* file = replacement.Error() == noErr ? fdopen(dup(replacement.File()), "w") : nullptr;
    if (!file) return false;
    const bool whole = session_to_text_file(session, file);
    const bool written = !std::ferror(file);
    // Closing writes out what is still buffered, so it must succeed before the commit puts the new
    // file in place. A text that isn't whole is committed too, but the result is false.
    return std::fclose(file) == 0 && written && replacement.Commit() == noErr && whole;
}
