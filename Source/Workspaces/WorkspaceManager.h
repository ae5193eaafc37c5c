// Workspaces: arrangements of menus, keys and palettes, each with the user's settings and content in a folder of its
// own. One is current.
#pragma once

#include "Platform/Menus/Menus.h"
#include "Source/Core/Qz/UnicodeString.h"

#include <memory>

struct CMDParams;
struct FSSpec;
class CWSMRootElement;

// Entries of string list 1006.
enum class WorkspaceMessage : int16_t { NotSaved = 2, NotSwitched, NotCreated, NotDeleted, NotExported, NotImported };
void workspace_alert(WorkspaceMessage message);

class CWorkspaceManager {
public:
    static CWorkspaceManager* GetInstance();
    static void finalize();

    // The folder that holds all workspaces; its path ends with the separator. Reads there which one is current.
    void SetWorkspacesFolder(const TQzStringUTF8& path);
    TQzStringUTF8 GetCurrentWSFolderName() const { return current; }
    std::vector<std::string> GetWorkspaceNames() const; // in UTF-8, as all names below

    // The file that remembers the current workspace. A name that can't be a folder's leaves the default one.
    TQzStringUTF8 GetSelectedWorkspaceNameFileName() const;
    void LoadSelectedWorkspaceName();
    bool SaveSelectedWorkspaceName() const;

    // Steps of starting, and of changing the workspace: the user's files, then what stands in them. False when the
    // program can't go on; they say why.
    static bool InitWorkspaceFiles();
    static bool InitWorkspacePrefs();

    // --- What the lists of the libraries show

    CWSMRootElement& getRootElement();
    void LoadCurrentWorkspaceSettings(); // into a new tree, which reads the libraries anew when it is asked
    bool SaveCurrentWorkspaceSettings();
    // Which of these items of a library the workspace shows, in its order: their indexes.
    std::vector<size_t> ApplyWorkspaceSettings(const std::vector<std::string>& keys, const std::string& className,
                                               const std::string& itemKey);
    static void ResetSelectors();

    // --- Changes. Each says what went wrong, and leaves everything as it was then.

    bool SerializeCurrentWorkspace();
    bool SelectWorkspaceByName(const std::string& name);                       // false for the current one, too
    bool CreateNewWorkspace(const std::string& name, const std::string& base); // an empty base: as at the first start
    bool DeleteWorkspace(const std::string& name);                             // not the current one

    void ExportWorkspace(); // the current one
    // Asks for an archive when none is given. The first form does not select the new workspace.
    bool ImportWorkspace(std::string& name, const FSSpec* archive);
    void ImportWorkspace(const FSSpec* archive);

    // Lists the workspaces in their menu.
    static void Initialize(MenuRef menu);

    static void CMDNewWorkspace(const CMDParams& params);
    static void CMDImportWorkspace(const CMDParams& params);
    static void CMDExportWorkspace(const CMDParams& params);
    static void CMDSelectWorkspace(const CMDParams& params);

private:
    CWorkspaceManager() = default;

    std::string PathOf(const std::string& name) const { return folder.UTF8() + name; }
    bool Enter(const std::string& name);
    void BuildMenu();

    TQzStringUTF8 folder, current;
    std::shared_ptr<CWSMRootElement> root;
    MenuRef menu = nullptr;
    int baseItem = 0;
    std::vector<std::string> listed; // in the menu
};
