#include "Source/Scripting/ScriptStore.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Workspaces/ContentsManager.h"

#include <cstdio>
#include <memory>

namespace {

constexpr ResType kFirstChunk = 'RECS';

} // namespace

int16_t GetSessionRsrcid() {
    ContentsManager& contents = *ContentsManager::GetInstance();
    ResourceFile& file = *contents.GetScriptsRsrc();
    if (file.GetFRefNum() == -1 && contents.IsInitialized())
        file.Open(PStr("Umbrane Scripts"), ContentDomain::User, 'KVSE');
    return file.GetFRefNum();
}
void SetSessionRsrcid(int16_t file) { ContentsManager::GetInstance()->GetScriptsRsrc()->SetFRefNum(file, false); }

std::vector<named_session> all_sessions() {
    std::vector<named_session> sessions;
    if (GetSessionRsrcid() == -1) return sessions;
    const ResFileScope file(GetSessionRsrcid());
    const ResLoadScope unloaded(false);
    for (int16_t i = 1, count = Count1Resources(kFirstChunk); i <= count; ++i) {
        int16_t id = 0;
        Str255 name;
        GetResInfo(Get1IndResource(kFirstChunk, i), &id, nullptr, name);
        sessions.push_back({id, std::string(TextOf(name))});
    }
    return sessions;
}

int16_t find_session(const unsigned char* name, int16_t use) {
    const session_channel store = session_store(use);
    if (store.resource_file == -1) return -1;
    const ResFileScope file(store.resource_file);
    const ResLoadScope unloaded(false);
    const Handle session = Get1NamedResource(store.first_type, name);
    int16_t id = -1;
    if (session) GetResInfo(session, &id, nullptr, nullptr);
    return id;
}

void delete_session(const unsigned char* name, int16_t use) {
    session_channel session = session_store(use);
    session.first_chunk_id = find_session(name, use);
    delete_last_recording(&session);
}

void name_session(const session_channel& recording, const unsigned char* name, bool blank) {
    const ResUpdateScope together;
    const ResFileScope file(recording.resource_file);
    const Handle session = Get1Resource(recording.first_type, recording.first_chunk_id);
    if (!session) return;
    SetResInfo(session, recording.first_chunk_id, name);
    ChangedResource(session);
    WriteResource(session);
    if (recording.first_type == kFirstChunk) save_session_thumbnail(&recording, name, blank);
    UpdateResFile(recording.resource_file);
}

bool import_session(const char* path, const unsigned char* name, int16_t use) {
    const std::unique_ptr<session_channel> recording(token_start(kResourceSession, use));
    if (!recording) return false;
    const ResUpdateScope together;
    const bool read = text_file_to_session(recording.get(), path);
    token_end(recording.get());
    if (!read || recording->flags & session_channel::kFailed) {
        delete_last_recording(recording.get());
        return false;
    }
    delete_session(name, use);
    name_session(*recording, name, true);
    return true;
}

bool export_session(int16_t number, const char* path, int16_t use) {
    FILE* file = std::fopen(path, "w");
    if (!file) return false;
    const bool whole = session_to_text_file(number, use, file);
    const bool written = !std::ferror(file);
    return std::fclose(file) == 0 && written && whole;
}
