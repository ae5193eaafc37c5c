// The drop-down list of the user's scripts.
#pragma once

#include "Source/Palettes/Lists/DropDownList.h"

class CScriptSelector : public CDropDownListControl {
public:
    static CScriptSelector* getInstance();
    static void ScriptsChanged(); // it lists them anew when it is next wanted

    void ResetData() override;
    void OnSelectionChanged() override;
    std::unique_ptr<Tessary::Umbrane::Commands::CCommand> GetCommand(int index) override;

private:
    CScriptSelector();
};
