// Workspaces: arrangements of menus, keys and palettes, each with the user's settings and content in a folder of its
// own. One is current.
#pragma once

#include "Platform/Menus/Menus.h"
#include "Source/Core/Qz/UnicodeString.h"

struct CMDParams;

class CWorkspaceManager {
public:
    static CWorkspaceManager* GetInstance();
    static void finalize();

    // The folder that holds all workspaces; its path ends with the separator. Reads there which one is current.
    void SetWorkspacesFolder(const TQzStringUTF8& path);
    TQzStringUTF8 GetCurrentWSFolderName() const { return current; }

    // The file that remembers the current workspace. A name that can't be a folder's leaves the default one.
    TQzStringUTF8 GetSelectedWorkspaceNameFileName() const;
    void LoadSelectedWorkspaceName();
    void SaveSelectedWorkspaceName() const;

    // Steps of starting, and of changing the workspace: the user's files, then what stands in them. False when the
    // program can't go on; they say why.
    static bool InitWorkspaceFiles();
    static bool InitWorkspacePrefs();

    // Which of these items of a library the workspace shows, in its order: their indexes.
    std::vector<size_t> ApplyWorkspaceSettings(const std::vector<std::string>& keys, const std::string& className,
                                               const std::string& itemKey);

    // Lists the workspaces in their menu.
    static void Initialize(MenuRef menu);

    static void CMDNewWorkspace(const CMDParams& params);
    static void CMDImportWorkspace(const CMDParams& params);
    static void CMDExportWorkspace(const CMDParams& params);
    static void CMDSelectWorkspace(const CMDParams& params);

private:
    CWorkspaceManager() = default;

    TQzStringUTF8 folder, current;
};
