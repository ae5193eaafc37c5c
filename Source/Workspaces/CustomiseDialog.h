#pragma once

struct CMDParams;

class CustomizeDlg {
public:
    static void CMDCustomizeWorkspace(const CMDParams& params);
};
