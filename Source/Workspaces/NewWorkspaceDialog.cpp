/*
 * Asks for the name and base of a new workspace and has the manager create it, and fills the
 * pop-up of workspaces that this dialog shares with the customising one. The pop-up keeps names in
 * the order of its menu items, so that the chosen item leads back to a UTF-8 name.
 */
#include "Source/Workspaces/NewWorkspaceDialog.h"

#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/NameDialog.h"
#include "Source/Program/StartFacts.h"
#include "Source/Workspaces/WorkspaceManager.h"

namespace {

std::string no_base_label() { return IndexedString(1005, 15); }

class CAddWorkspaceDlg : public CDialogHandler {
public:
    CAddWorkspaceDlg() : CDialogHandler(kDialog, nullptr), bases(Dialog(), kBase, kBaseMenu, true) { Check(); }

    std::string GetNewWorkspaceName() const { return name; }
    std::string GetBaseWorkspace() const { return bases.Chosen(); }

private:
    enum : int16_t { kDialog = 123, kBaseMenu = 210, kName = 3, kBase = 4 };

    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kBase) popup_respond(&bases);
        if (item == kName) Check();
        return DialogChoice::None;
    }
    bool OnOk() override { return Check(); }

    // Runs at the start, on changes and on OK. Refuses names that no folder can have, that equal
    // the label for no base, or that exist already. An empty name turns OK off without an
    // explanation.
    bool Check() {
        Str255 typed;
        GetText(kName, typed);
        name = UTF8FromPascal(typed);
        const bool good = TQzStringUTF8::FromUTF8(name).IsFolderNameCompliant() && TextOf(typed) != no_base_label() &&
                          !std::ranges::count(CWorkspaceManager::GetInstance()->GetWorkspaceNames(), name);
        good ? Enable(kStdOkItemIndex) : Disable(kStdOkItemIndex);
        explain_name(!good && !name.empty());
        return good;
    }

    WorkspacePopup bases;
    std::string name;
};

} // namespace

WorkspacePopup::WorkspacePopup(DialogRef dialog, int16_t item, int16_t menuID, bool withNoBase)
    : withNoBase(withNoBase) {
    if (!dialog) return;
    Install(main_rsrcid, dialog, item, menuID, nullptr, &choice, true);
    RebuildWorkspaceSelector();
}

void WorkspacePopup::RebuildWorkspaceSelector() {
    const CWorkspaceManager& manager = *CWorkspaceManager::GetInstance();
    names = manager.GetWorkspaceNames();
    // The empty name takes item 1 and keeps the label; Chosen then answers names[1 - 1], which is
    // empty.
    if (withNoBase) names.insert(names.begin(), "");
    Empty();
    choice = 1;
    for (const std::string& name : names) {
        // The label holds the place until the workspace's own name is set as a CFString, which is
        // not bound to a Pascal string's 255 bytes.
        Append(PStr(no_base_label()));
        const auto last = static_cast<int16_t>(CountMenuItems(menu));
        if (!name.empty()) SetMenuItemTextWithCFString(menu, last, TQzStringUTF8::FromUTF8(name).GetCFStringRef());
        if (name == manager.GetCurrentWSFolderName().UTF8()) choice = last;
    }
    Modify();
    recheck_popup(this, true);
}

std::optional<std::string> ask_for_new_workspace() {
    std::string name, base;
    {
        // The inner block closes the dialog before the workspace is created, so its answers are
        // copied out.
        CAddWorkspaceDlg dialog;
        if (!dialog.DoModal()) return {};
        name = dialog.GetNewWorkspaceName();
        base = dialog.GetBaseWorkspace();
    }
    if (!CWorkspaceManager::GetInstance()->CreateNewWorkspace(name, base)) return {};
    return name;
}
