/*
 * Fills a drop-down list with the stored scripts and makes the chosen one current through
 * set_script. There is one instance, filled late: ScriptsChanged only marks it stale, and the next
 * getInstance rebuilds the cells. Each getInstance also selects the current script anew, as it may
 * have changed elsewhere.
 */
#include "Source/Palettes/Lists/ScriptSelector.h"

#include "Platform/Basics/Text.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/SharedMenus.h"
#include "Source/Scripting/Controls.h"
#include "Source/Scripting/ScriptStore.h"
#include "Source/Shell/Commands/CustomCommands.h"

constexpr int kVisibleRows = 14;

static bool stale = true;

// Null for a script without one.
static Handle IconOf(int16_t script) {
    OwnedHandle stored = session_thumbnail(script);
    // When resize_pic hands back the same handle, it must be released to the caller; otherwise the
    // stored one is disposed of on return.
    const Handle sized = resize_pic(stored.get(), CScriptSelector::kIconSize, CScriptSelector::kIconSize);
    return sized == stored.get() ? stored.release() : sized;
}

CScriptSelector::CScriptSelector() : CDropDownListControl(kVisibleRows) {
    constexpr int16_t kSettings = 10;
    settings_id = kSettings;
    selector_menu = hScriptSelectorMenu;
}

CScriptSelector* CScriptSelector::getInstance() {
    static CScriptSelector s_scriptSelector;
    // The mark is cleared before the refill, so a call back into getInstance from there doesn't
    // start another.
    if (std::exchange(stale, false)) s_scriptSelector.ResetData();
    s_scriptSelector.SelectByKey(TextOf(cur_session_name));
    return &s_scriptSelector;
}

void CScriptSelector::ScriptsChanged() {
    stale = true;
    update_void_dispatcher(UpdateCategory::ScriptSelector, false);
}

void CScriptSelector::ResetData() {
    std::vector<std::unique_ptr<CellInfo>> scripts;
    for (const named_session& script : all_sessions())
        scripts.push_back(std::make_unique<CellInfo>(IconOf(script.id), script.name));
    SetCells(std::move(scripts));
    ApplyFilter();
    // If the current script is not among the cells, the selected one becomes current; an empty
    // list leaves it alone.
    if (cell_count && !SelectByKey(TextOf(cur_session_name))) OnSelectionChanged();
}

void CScriptSelector::OnSelectionChanged() { set_script(PStr(GetSelectedKey())); }

std::unique_ptr<Tessary::Umbrane::Commands::CCommand> CScriptSelector::GetCommand(int index) {
    if (!GetCell(index)) return nullptr;
    return std::make_unique<Tessary::Umbrane::Commands::CCmdDoScript>(session_file_name(), GetKey(index),
                                                                      GetDisplayName(index));
}
