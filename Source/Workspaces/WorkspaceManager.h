// Workspaces: arrangements of menus, keys and palettes.
#pragma once

#include "Platform/Menus.h"

struct CMDParams;

class CWorkspaceManager {
public:
    // Lists the workspaces in their menu.
    static void Initialize(MenuRef menu);

    static void CMDNewWorkspace(const CMDParams& params);
    static void CMDImportWorkspace(const CMDParams& params);
    static void CMDExportWorkspace(const CMDParams& params);
    static void CMDSelectWorkspace(const CMDParams& params);
};
