// The dialog in which the user customises the workspace.
#pragma once

struct CMDParams;

class CustomizeDlg {
public:
    static void CMDCustomizeWorkspace(const CMDParams& params);
    static void CMDRenameBrushes(const CMDParams& params); // begins with the one in hand
};
