/*
 * Shows the current workspace's elements as a tree with a list beside it, to be renamed and
 * reordered, and changes workspaces. The lists hold no data: rows are drawn by index from branches
 * and children, which point to the manager's elements and must be dropped before it selects
 * another workspace. SetDisplayedElement writes the typed name to the element that is left before
 * it takes the next. The constructor loads the settings; Finish, called after DoModal, saves them
 * and resets the selectors.
 */
#include "Source/Workspaces/CustomiseDialog.h"

#include "Platform/Basics/Text.h"
#include "Platform/Look/Look.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Shell/RecentDocuments.h"
#include "Source/Workspaces/NewWorkspaceDialog.h"
#include "Source/Workspaces/WorkspaceElements.h"
#include "Source/Workspaces/WorkspaceManager.h"

#include <set>

namespace {

// The order counts: OnEvent hands the items from kWorkspaces up, here 9, 10 and 11, to
// ChangeWorkspace.
enum : int16_t { kDone = 1, kCancel, kImport, kExport, kTree, kItems, kPreview, kName, kWorkspaces, kAdd, kDelete };
constexpr int16_t kDialog = 122, kWorkspacesMenu = 209, kAskToDelete = 500;
constexpr int kIndent = 14;

CWorkspaceManager& manager() { return *CWorkspaceManager::GetInstance(); }

Rect item_area(DialogRef dialog, int16_t item) {
    int16_t kind;
    Handle handle;
    Rect area;
    GetDialogItem(dialog, item, &kind, &handle, &area);
    return area;
}

// A framed column of rows with a scroll bar.
class Rows {
public:
    // The list manager puts the scroll bar outside the view, so its width is taken off first.
    Rows(DialogRef dialog, int16_t item, int16_t height, ListDefProcPtr draw) : frame(item_area(dialog, item)) {
        view = inset_rect(frame, 1, 1);
        view.right -= Look::kScrollBarWidth;
        const ListBounds none{0, 0, 0, 1};
        list = LNew(&view, &none, {height, static_cast<int16_t>(RectWidthOf(view))}, draw, GetDialogWindow(dialog),
                    true, false, false, true);
        (*list)->selFlags = lOnlyOne;
    }
    Rows(const Rows&) = delete;
    ~Rows() { LDispose(list); }

    // Rows come and go at the end, so the others keep their index. From 5 to 3, LDelRow takes 2
    // rows from index 3 on.
    void SetCount(int wanted) {
        if (wanted > count) LAddRow(static_cast<int16_t>(wanted - count), static_cast<int16_t>(count), list);
        if (wanted < count) LDelRow(static_cast<int16_t>(count - wanted), static_cast<int16_t>(wanted), list);
        count = wanted;
    }
    Rect Row(int index) const {
        Rect row;
        LRect(&row, {static_cast<int16_t>(index), 0}, list);
        return row;
    }
    int At(Point where) const { // -1 for none
        for (int i = 0; i < count && PtInRect(where, &view); ++i)
            if (const Rect row = Row(i); PtInRect(where, &row)) return i;
        return -1;
    }
    // Scrolls down only, by whole rows. With rows 20 high and a row ending 50 below the view, 50 /
    // 20 + 1 = 3 rows lift it by 60.
    void ScrollTo(int index) const {
        const Rect row = Row(index);
        if (row.bottom > view.bottom)
            LScroll(0, static_cast<int16_t>((row.bottom - view.bottom) / RectHeightOf(row) + 1), list);
    }
    void Draw() const {
        Look::well(frame, {});
        LUpdate(nullptr, list);
    }

    Rect frame, view;
    ListHandle list;
    int count = 0;
};

class CustomiseDialog : public CDialogHandler {
public:
    CustomiseDialog()
        : CDialogHandler(kDialog, nullptr), workspaces(Dialog(), kWorkspaces, kWorkspacesMenu, false),
          tree(Dialog(), kTree, Look::kListRowHeight, DrawRow),
          items(Dialog(), kItems, Look::kPictureRowHeight, DrawRow) {
        // Set when both lists exist, as DrawRow reaches them through it.
        open = this;
        for (const int16_t item : {kTree, kItems, kPreview})
            AddHandler(item);
        manager().LoadCurrentWorkspaceSettings();
        ShowWorkspace();
    }

    // Lists its category, with its name ready to be typed over.
    void ShowBrush(const BrushKeys& brush) {
        CWSMElement& root = manager().getRootElement();
        // The library must be open before the branches are listed, or the category has no row to
        // scroll to.
        opened.insert(root.FindInTree("brushlibrary", brush.library));
        ListBranches();
        CWSMElement* category =
            root.FindInTree("brushcategory", CVariantWorkspacePath::Make(brush.library, brush.category));
        if (!category) return;
        ListChildrenOf(category);
        tree.ScrollTo(static_cast<int>(std::ranges::find(branches, category, &Branch::element) - branches.begin()));
        const auto variant = std::ranges::find(children, brush.variant, &CWSMElement::getKey);
        if (variant == children.end()) return;
        items.ScrollTo(static_cast<int>(variant - children.begin()));
        SetDisplayedElement(*variant);
    }

    // Letting go of the displayed element commits a name still in the field, so it must come
    // before the saving.
    void Finish() {
        SetDisplayedElement(nullptr);
        manager().SaveCurrentWorkspaceSettings();
        const ScopedValue tool(keep_current_tool, true);
        CWorkspaceManager::ResetSelectors();
    }

private:
    struct Branch {
        CWSMElement* element;
        int level;
    };
    // The list manager calls DrawRow without a context, so it finds the dialog here. That allows
    // for one dialog at a time.
    static inline CustomiseDialog* open = nullptr;

    // --- What is shown

    void ShowWorkspace() {
        // The top groups start open. The last workspace cannot be deleted, since AskToDelete needs
        // another to go on in.
        opened.clear();
        for (const CWSMElement* group : manager().getRootElement().getViewableChildren())
            opened.insert(group);
        ListChildrenOf(nullptr);
        ListBranches();
        workspaces.RebuildWorkspaceSelector();
        manager().GetWorkspaceNames().size() > 1 ? Enable(kDelete) : Disable(kDelete);
    }

    void ListBranches() {
        branches.clear();
        InsertSub(manager().getRootElement(), 0);
        tree.SetCount(static_cast<int>(branches.size()));
    }

    // Depth first, a parent before its children, with nothing listed below a closed branch. If A
    // holds B and D, B holds C, and A and B are open, the rows are A, B, C, D at levels 0, 1, 2,
    // 1.
    void InsertSub(CWSMElement& parent, int level) {
        for (CWSMElement* child : parent.getViewableChildren()) {
            branches.push_back({child, level});
            if (opened.contains(child)) InsertSub(*child, level + 1);
        }
    }

    // The displayed element goes first, while its typed name can still be committed. Children that
    // cannot be renamed get no row, so a row's index may differ from the child's place in its
    // parent.
    void ListChildrenOf(CWSMElement* element) {
        SetDisplayedElement(nullptr);
        items.SetCount(0);
        listed = element;
        children = element ? element->getViewableChildren() : std::vector<CWSMElement*>{};
        std::erase_if(children, [](const CWSMElement* child) { return !child->canRename(); });
        items.SetCount(static_cast<int>(children.size()));
    }

    void CommitName() {
        const std::string typed = TextIn(kName);
        if (displayed && !typed.empty() && typed != displayed->getName()) displayed->setName(typed);
        Redraw();
    }

    // The commit precedes the assignment, or the name typed for the old element would go to the
    // new one. An emptied field leaves the old name as it was.
    void SetDisplayedElement(CWSMElement* element) {
        CommitName();
        displayed = element;
        SetText(kName, PStr(element ? element->getName() : ""));
        element ? Enable(kName) : Disable(kName);
        if (element) SelectDialogItemText(Dialog(), kName, 0, INT16_MAX);
    }

    // --- Drawing

    void Redraw() {
        for (const int16_t item : {kTree, kItems, kPreview}) {
            const Rect area = item_area(Dialog(), item);
            InvalWindowRect(GetDialogWindow(Dialog()), &area);
        }
    }

    // Serves both lists, told apart by their handles. The list's own highlight is ignored: listed
    // and displayed decide which row looks chosen. The index is checked because ChangeWorkspace
    // clears branches while the tree still has its rows.
    static void DrawRow(int16_t message, bool, Rect* row, Cell cell, int16_t, int16_t, ListHandle list) {
        if (!open || (message != lDrawMsg && message != lHiliteMsg)) return;
        const auto index = static_cast<size_t>(cell.v);
        if (list == open->tree.list && index < open->branches.size()) open->DrawBranch(open->branches[index], *row);
        if (list == open->items.list && index < open->children.size()) {
            CWSMElement* child = open->children[index];
            child->drawListItem(*row, child == open->displayed, GetDialogWindow(open->Dialog()));
        }
    }

    void DrawBranch(const Branch& branch, const Rect& row) const {
        const Look::Palette& colours = Look::colours();
        Look::listRow(row, branch.element == listed, true);
        // At level 2 the triangle's column starts 4 + 2 * 14 = 32 from the row's left and the name
        // at 46, whether there is a triangle or not.
        const int left = row.left + 4 + branch.level * kIndent;
        if (branch.element->isExpandable())
            Look::triangle(centred_rect(make_rect(row.top, left, row.bottom, left + kIndent), 8, 8),
                           opened.contains(branch.element) ? Look::Direction::down : Look::Direction::right,
                           colours.quiet);
        Look::text(make_rect(row.top, left + kIndent, row.bottom, row.right),
                   UTF8FromMacRoman(branch.element->getName()), Look::dialogFont(branch.level == 0),
                   branch.element->isVisible() ? colours.text : colours.quiet);
    }

    void HandleItem(int16_t item) override {
        if (item != kPreview) return (item == kTree ? tree : items).Draw();
        const Rect area = item_area(Dialog(), kPreview), inner = inset_rect(area, 1, 1);
        Look::well(area, {});
        const ClipGuard clip;
        ClipRect(&inner);
        if (displayed) displayed->drawPreview(inner, GetDialogWindow(Dialog()));
    }

    // --- Clicks

    DialogChoice OnEvent(int16_t item, const EventRecord& event) override {
        // GlobalToLocal converts for the current port, so the dialog's port must be set first.
        const PortGuard port(GetDialogPort(Dialog()));
        Point where = event.where;
        GlobalToLocal(&where);
        if (item == kTree) TreeClick(where);
        if (item == kItems) ListClick(where);
        if (item == kPreview && displayed) displayed->togglePreviewDisplay();
        if (item == kImport || item == kExport || item >= kWorkspaces) ChangeWorkspace(item);
        if (item != kName) Redraw();
        return DialogChoice::None;
    }

    bool OnKey(char key, const EventRecord&) override {
        if (key == '\t') CommitName();
        return false;
    }

    // A click on the triangle opens or closes the branch; one further right opens it or leaves it
    // open. At level 1 the triangle's part ends 4 + 2 * 14 = 32 from the left. Clicks that meet no
    // row go to the list manager, which runs the scroll bar.
    void TreeClick(Point where) {
        const int row = tree.At(where);
        if (row < 0) return static_cast<void>(LClick(where, 0, tree.list));
        const Branch branch = branches[static_cast<size_t>(row)];
        const bool onTriangle = where.h < tree.view.left + 4 + (branch.level + 1) * kIndent;
        // For a click on the triangle, erase answers 1 if the branch was open, which leaves it
        // closed, and 0 if it was closed, so that it is inserted.
        if (branch.element->isExpandable() && !(onTriangle && opened.erase(branch.element)))
            opened.insert(branch.element);
        ListChildrenOf(branch.element);
        ListBranches();
        if (branch.element->canRename()) SetDisplayedElement(branch.element); // a category
    }

    void ListClick(Point where) {
        const int row = items.At(where);
        if (row < 0) return static_cast<void>(LClick(where, 0, items.list));
        // Displayed before the drag, so that the row is drawn as chosen while it moves. A press
        // without a move counts as a click.
        SetDisplayedElement(children[static_cast<size_t>(row)]);
        if (ListDrag(row))
            ListBranches(); // they stand in the tree, too
        else
            displayed->click(where, items.Row(row));
    }

    // The row follows the pointer, past one neighbour after the other. True when it has moved.
    bool ListDrag(int row) {
        // The Redraw in OnEvent comes only after this loop has ended, so the list is drawn here on
        // each pass.
        bool moved = false;
        Point where;
        for (MouseTrackingResult result = 0; result != kMouseTrackingMouseUp;) {
            items.Draw();
            if (TrackMouseLocation(nullptr, &where, &result) != noErr) break;
            // Beyond the upper or lower edge the list scrolls by one row a pass, and the clamp
            // puts the pointer back on a visible row. The bottom edge itself lies outside a
            // rectangle, hence the 1.
            if (where.v < items.view.top || where.v >= items.view.bottom)
                LScroll(0, where.v < items.view.top ? -1 : 1, items.list);
            where.v = std::clamp<int16_t>(where.v, items.view.top, items.view.bottom - 1);
            // From row 2 to 5 the element swaps with those in 3, 4 and 5 in turn. The parent and
            // the local copy are swapped together, or rows and elements would no longer match.
            // Beside the list the target is -1 and nothing moves.
            for (const int target = items.At(where); target >= 0 && row != target; moved = true) {
                CWSMElement*& from = children[static_cast<size_t>(row)];
                row += target < row ? -1 : 1;
                listed->swapChildren(from, children[static_cast<size_t>(row)]);
                std::swap(from, children[static_cast<size_t>(row)]);
            }
        }
        return moved;
    }

    // Import, Add, Delete and the pop-up yield the name of the workspace to go on in; an empty one
    // means no change. Export needs just the committed name.
    void ChangeWorkspace(int16_t item) {
        CommitName();
        if (item == kExport) return manager().ExportWorkspace();
        const std::string before = manager().GetCurrentWSFolderName().UTF8();
        std::string name;
        if (item == kImport && !manager().ImportWorkspace(name, nullptr)) return;
        if (item == kAdd) name = ask_for_new_workspace().value_or("");
        if (item == kWorkspaces && popup_respond(&workspaces)) name = workspaces.Chosen();
        if (item == kDelete) name = AskToDelete(before);
        if (name.empty()) return;
        // A change of workspace takes all elements away.
        ListChildrenOf(nullptr);
        branches.clear();
        // The old workspace is deleted only once another is selected, and stays if that fails. The
        // lists are rebuilt either way, since they were emptied above.
        const bool changed = manager().SelectWorkspaceByName(name);
        if (changed && item == kImport) remove_missing_files_from_recent_documents_list();
        if (changed && item == kDelete) manager().DeleteWorkspace(before);
        ShowWorkspace();
    }

    // The workspace to go on in; empty when it is to stay.
    static std::string AskToDelete(const std::string& doomed) {
        // With A, B and C, and B to go, the answer is A. Without another workspace the alert does
        // not appear.
        std::vector<std::string> others = manager().GetWorkspaceNames();
        std::erase(others, doomed);
        ParamTextUTF8(0, doomed);
        return !others.empty() && caution_alrt(kAskToDelete) == 1 ? others.front() : "";
    }

    // Members are destroyed in reverse order, so the Closer must stay the last one to clear open
    // before the lists are disposed of.
    struct Closer {
        ~Closer() { open = nullptr; }
    };

    WorkspacePopup workspaces;
    Rows tree, items;
    std::vector<Branch> branches;
    std::set<const CWSMElement*> opened;
    std::vector<CWSMElement*> children;
    CWSMElement *listed = nullptr, *displayed = nullptr;
    Closer closer; // the lists draw nothing while they go
};

} // namespace

void CustomizeDlg::CMDCustomizeWorkspace(const CMDParams&) {
    CustomiseDialog dialog;
    dialog.DoModal();
    dialog.Finish(); // however it was left
}

void CustomizeDlg::CMDRenameBrushes(const CMDParams&) {
    CustomiseDialog dialog;
    dialog.ShowBrush(CurrentBrushSelection::keys());
    dialog.DoModal();
    dialog.Finish();
}
