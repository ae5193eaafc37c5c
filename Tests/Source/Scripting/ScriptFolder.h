// Scripts in a file of the test's own. Alerts are logged instead of shown.
#pragma once

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/ScriptStore.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Workspaces/ContentsManager.h"
#include "Tests/Basics/TestFolder.h"

#include <functional>
#include <memory>

using Channel = std::unique_ptr<session_channel>;

// The constructor makes a new file and declares it the session file before the scripts are
// initialized. No session carries over from one test to the next.
class ScriptFolder : public FolderTest {
protected:
    ScriptFolder() {
        // The old value isn't put back; the 1 lets the next fixture overwrite it.
        setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
        NoAlerts = true;
        const FSSpec place = SpecOf(At("Scripts"));
        FSpCreateResFile(&place, 'KVPC', 'KVSE', 0);
        file = FSpOpenResFile(&place, fsRdWrPerm);
        SetSessionRsrcid(file);
        initialize_scripts();
    }
    ~ScriptFolder() override {
        // Sessions are dropped while their file is still open and in charge; only then is it
        // closed.
        kill_all_sessions();
        SetSessionRsrcid(-1);
        CloseResFile(file);
        NoAlerts = false;
    }

    // The result is "(missing)" as long as nothing has been logged, which tests use to check that
    // no alert came up.
    std::string Alerts() const { return TextIn(FolderPath(kPreferencesFolderType) + "/alert_log.txt"); }

    // What the function records, as a stored session.
    static int16_t Record(const std::function<void(session_channel*)>& write, const char* name = "Script") {
        const Channel channel(token_start(kResourceSession, kScriptSession));
        write(channel.get());
        token_end(channel.get());
        EXPECT_FALSE(channel->flags & session_channel::kFailed);
        name_session(*channel, PStr(name), true);
        return channel->first_chunk_id;
    }
    static int16_t Store(const std::vector<uint8_t>& bytes) {
        // The data is replaced as a whole, so a test can store bytes that no recording function
        // would produce, and more than one chunk of them.
        return Record([&](session_channel* channel) { channel->data = bytes; });
    }
    // Each call makes a separate channel at the session's start, owned by the caller.
    static Channel Open(int16_t id) { return Channel(session_init(kResourceSession, id, kScriptSession, nullptr)); }

    // A session in memory, standing at its start.
    static session_channel InMemory(std::vector<uint8_t> bytes) {
        session_channel channel;
        channel.kind = kMemorySession;
        channel.data = std::move(bytes);
        return channel;
    }
    static std::vector<uint8_t> Recorded(const std::function<void(session_channel*)>& write) {
        session_channel channel = InMemory({});
        write(&channel);
        return channel.data;
    }

    int16_t file = -1;
};
