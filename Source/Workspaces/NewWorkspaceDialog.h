// The dialog that asks for the name and the base of a new workspace, and the pop-up of workspaces.
#pragma once

#include "Source/Dialogs/DialogHandler.h"

#include <optional>

class WorkspacePopup : public Popup {
public:
    WorkspacePopup(DialogRef dialog, int16_t item, int16_t menuID, bool withNoBase);
    void RebuildWorkspaceSelector();                                                 // with the current one chosen
    std::string Chosen() const { return names.at(static_cast<size_t>(choice - 1)); } // empty: no base

private:
    bool withNoBase;
    std::vector<std::string> names;
    int16_t choice = 1;
};

// Makes the workspace without selecting it; answers its name in UTF-8.
std::optional<std::string> ask_for_new_workspace();
