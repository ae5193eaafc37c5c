// A home folder of the test's own, in which the program starts for the first time.
#pragma once

#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Basics/Resources.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Workspaces/ContentsManager.h"
#include "Source/Workspaces/WorkspaceManager.h"
#include "Tests/Basics/TestFolder.h"

// The constructor only turns the home to the test folder and opens the program's texts; the
// contents themselves start when a test calls Start, so files can be laid down before that.
class UserContent : public FolderTest {
protected:
    UserContent() {
        setenv("XDG_DATA_HOME", folder.c_str(), 1);
        setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
        NoAlerts = true;
        program = SpecOf(ShippedFile("Umbrane.rsrc"));
        texts = FSpOpenResFile(&program, fsRdPerm);
    }
    ~UserContent() override {
        // Settings are closed while the contents still exist, and only after a start that worked.
        // Then both managers are taken down, so nothing of them is carried into the next test.
        if (contents().IsInitialized()) contents().GetUmbraneSettings()->Close();
        ContentsManager::finalize();
        CWorkspaceManager::finalize();
    }

    static ContentsManager& contents() { return *ContentsManager::GetInstance(); }
    OSErr Start(ResetWorkspaceType reset = ResetWorkspaceType::Nothing) const {
        return contents().Initialize(program.vRefNum, program.parID, texts, reset);
    }

    FSSpec program;
    int16_t texts = -1;
};
