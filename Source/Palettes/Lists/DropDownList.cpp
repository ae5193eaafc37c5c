/*
 * Runs a selector: a face that shows the current choice, and a window with a list or grid of cells
 * that opens beside it. The control owns the cells and refers to them by index, while the List
 * Manager list exists just as long as it is open and finds its way back to the control through its
 * userHandle. ShowListWindow() reads the saved view, builds the list and places the window; a
 * click or Return then stores the index, closes the list and last calls OnSelectionChanged(). View
 * mode and size are kept in a settings record. At the end stand the rows that hook selectors into
 * the control tables, and a label for brush and variant.
 */
#include "Source/Palettes/Lists/DropDownList.h"

#include "Platform/Basics/Text.h"
#include "Platform/Events/Keys.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Framework/NativePicture.h"
#include "Source/Framework/StringTable.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Program/SettingsRecords.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Shell/Commands/CustomCommands.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Workspaces/WorkspaceElements.h"
#include "Source/Workspaces/WorkspaceManager.h"

using Tessary::Umbrane::Framework::NativePicture;

namespace {

// Margin at the top and left of the list. SetState() refuses a saved view that does not begin
// here, so another value makes older records void.
constexpr int kBorder = 4;
// Strip below the list for the name and the menu button, added where the selector has a menu.
constexpr int kFootHeight = 20;

constexpr size_t kStateSize = 12;

// The same offsets serve reading, writing and the check below. The view takes four numbers of two
// bytes from 4 on, which makes 12; bytes 2 and 3 stay unused.
template <class Field>
constexpr void VisitState(CDropDownListControl::ControlState& state, Field field) {
    field(0, state.mode);
    field(4, state.view);
}
static_assert(FieldsFit<CDropDownListControl::ControlState>(kStateSize, NumbersOf('DDSS'), [](auto field) {
    CDropDownListControl::ControlState state;
    VisitState(state, field);
}));

// Finds the control through the list. Highlighting draws the whole cell again instead of inverting
// it, and other messages need no work. The pointer is set after the list is made, hence the test
// for null.
void CDropDownListControl_list_proc(int16_t message, bool selected, Rect* rect, Cell cell, int16_t, int16_t,
                                    ListHandle list) {
    auto* control = static_cast<CDropDownListControl*>((*list)->userHandle);
    if (control && (message == lDrawMsg || message == lHiliteMsg)) control->OnListDraw(selected, *rect, cell);
}

// Below the face; where there is no room, beside it.
Rect PlaceBy(const Rect& anchor, Point size) {
    // With a face from 50 to 150 across, the window starts at 51 below it. If fitting pushes it up
    // over the face, it moves right by 100 to 151; if fitting then pushes it back over the face,
    // it goes to the left and ends at 49.
    Rect place = offset_rect({0, 0, size.v, size.h}, anchor.left + 1, anchor.bottom + 1);
    Monitors::instance().fitRectToScreen(place);
    if (place.top >= anchor.bottom) return place;
    OffsetRect(&place, RectWidthOf(anchor), 0);
    Monitors::instance().fitRectToScreen(place);
    if (place.left < anchor.right) OffsetRect(&place, anchor.left - 1 - place.right, 0);
    return place;
}

} // namespace

// A window object can outlive its selector, so those that still point to this one are cleared and
// do not reach a dead object.
CSelectorWindow::~CSelectorWindow() {
    for (window_object* object : windows)
        if (auto* holder = dynamic_cast<selector_window_object*>(object); holder && holder->selector == this)
            holder->selector = nullptr;
}

std::vector<size_t> workspace_order(const std::vector<std::string>& keys, const std::string& className,
                                    const std::string& itemKey) {
    return CWorkspaceManager::GetInstance()->ApplyWorkspaceSettings(keys, className, itemKey);
}

// --- Cells

CDropDownListControl::CellInfo::CellInfo() = default;
CDropDownListControl::CellInfo::CellInfo(Handle pic, std::string_view itsKey, std::string_view displayName)
    : CListItem(pic, itsKey), display_name(displayName) {}
// The icons are duplicated because both cells free their own. Pictures not yet read stay unread,
// and the copy reads them for itself.
CDropDownListControl::CellInfo::CellInfo(const CellInfo& other)
    : CListItem(duplicate_pic(other.icon.get()), other.key), preview_icon(duplicate_pic(other.preview_icon.get())),
      display_name(other.display_name), preview_picture(std::make_unique<NativePicture>(other.preview_picture.get())),
      read_pictures(other.read_pictures) {}
CDropDownListControl::CellInfo::~CellInfo() = default;

// Without a window OnDraw() does nothing, until the form that takes a window and a face has
// supplied them.
CDropDownListControl::CDropDownListControl(int rows) : CDropDownListControl({}, nullptr, nullptr, rows) {}

CDropDownListControl::CDropDownListControl(const Rect& face, WindowRef parent, MenuRef menu, int rows)
    : selector_menu(menu), control_rect(face), parent_window(parent) {
    // Named with the class, so this version runs even if a derived class has its own; at this
    // point that part of the object does not exist yet.
    CDropDownListControl::InitDefaults();
    // Has to stand between the two calls: the first would overwrite the rows, and the second works
    // out the view from them. Zero keeps the default.
    if (rows) list_layout.visible_rows = static_cast<int16_t>(rows);
    CDropDownListControl::InitControl();
}

CDropDownListControl::~CDropDownListControl() = default;

void CDropDownListControl::InitDefaults() {
    grid_layout = {35, 35, 4, 5};
    list_layout = {175, 21, 5, 1};
}

// The view is fitted first and the settings are read last, so that a valid saved view replaces the
// fitted one.
void CDropDownListControl::InitControl() {
    SetCells({});
    FitView();
    ReadSettings();
}

// Takes the layout of the present mode. Five rows of 21 would give a bottom of 4 + 105 = 109.
void CDropDownListControl::FitView() {
    const Layout& layout = CurrentLayout();
    list_view = make_rect(kBorder, kBorder, kBorder + layout.visible_rows * layout.cell_height,
                          kBorder + layout.columns * layout.cell_width);
}

// Makes one row per cell, and one for an empty list. The grid's layout is not changed.
void CDropDownListControl::AutoSize() {
    list_layout.visible_rows = static_cast<int16_t>(std::max(cell_count, 1));
    FitView();
}

// Takes over the cells and frees the former ones, so pointers from GetCell() end here. A selection
// past the new end falls back to 0, which in an empty list still names no cell.
void CDropDownListControl::SetCells(std::vector<std::unique_ptr<CellInfo>> items) {
    cells = std::move(items);
    cell_count = static_cast<int>(cells.size());
    if (selected >= cell_count) selected = 0;
}

// Puts the cells in the order of the workspace and gives them the user's names. It hands its own
// cells back to SetCells() so that the count and the selection fit the result.
void CDropDownListControl::ApplyFilter() {
    apply_workspace_order(cells, GetWorkspaceClassName(), GetWorkspaceItemKey());
    for (const auto& cell : cells)
        if (const auto name = name_given_by_user(GetWorkspaceClassName(), cell->key, GetWorkspaceItemKey()))
            cell->display_name = *name;
    SetCells(std::move(cells));
}

std::unique_ptr<Tessary::Umbrane::Commands::CCommand> CDropDownListControl::GetCommand(int) { return nullptr; }

// Null for an index outside the cells, so the -1 of a failed search can be passed straight in, as
// setName() does.
CDropDownListControl::CellInfo* CDropDownListControl::GetCell(int index) const {
    return index >= 0 && index < std::ssize(cells) ? cells[static_cast<size_t>(index)].get() : nullptr;
}

CDropDownListControl::CellInfo* CDropDownListControl::GetCellWithPictures(int index) const {
    CellInfo* cell = GetCell(index);
    // The reader is taken out of the cell before it runs, so the pictures are read once, at first
    // need, even if the reader should come back to this cell.
    if (cell && cell->read_pictures) std::exchange(cell->read_pictures, nullptr)(*cell);
    return cell;
}

std::string CDropDownListControl::GetKey(int index) const { return GetCell(index) ? GetCell(index)->key : ""; }

// Falls back to the bare key, unlike GetShownName(), which passes the key through display_string()
// for the user's eyes.
std::string CDropDownListControl::GetDisplayName(int index) const {
    const CellInfo* cell = GetCell(index);
    return cell && !cell->display_name.empty() ? cell->display_name : GetKey(index);
}

std::string CDropDownListControl::GetShownName(int index) const {
    const CellInfo* cell = GetCell(index);
    return !cell ? "" : cell->display_name.empty() ? display_string(cell->key) : cell->display_name;
}

// The cell goes on owning the handle, so the caller must not dispose of it. The first call for a
// cell may read its pictures.
Handle CDropDownListControl::GetIcon(int index) const {
    return GetCell(index) ? GetCellWithPictures(index)->icon.get() : nullptr;
}

// Gives -1 where no cell has the key, and the first one where several do.
int CDropDownListControl::GetIndexByKey(std::string_view key) const {
    const auto found = std::ranges::find_if(cells, [&](const auto& cell) { return cell && cell->key == key; });
    return found == cells.end() ? -1 : static_cast<int>(found - cells.begin());
}

// Compares display names alone: a cell that is shown by its key, having no name of its own, is not
// found.
int CDropDownListControl::GetIndexByName(std::string_view name) const {
    const auto found =
        std::ranges::find_if(cells, [&](const auto& cell) { return cell && cell->display_name == name; });
    return found == cells.end() ? -1 : static_cast<int>(found - cells.begin());
}

void CDropDownListControl::setName(const std::string& key, const std::string& displayName) {
    if (CellInfo* cell = GetCell(GetIndexByKey(key))) cell->display_name = displayName;
}

// Just stores the index; drawing and OnSelectionChanged() are left to the caller. A refused index
// leaves the selection as it was.
bool CDropDownListControl::SelectByIndex(int index) {
    if (index < 0 || index >= cell_count) return false;
    selected = index;
    return true;
}

// --- The face

Rect CDropDownListControl::DrawFace(std::string_view name, bool withIcon) const {
    // Draws everything but the icon and returns the square for it. On a face 150 wide and 20 high
    // the square runs from 2 to 18, and the text from 24 to 132.
    const Rect& r = control_rect;
    const palette_obj* over = get_obj_with_over();
    // The face counts as under the pointer when its rectangle equals that of the area there, so
    // both must be in the same coordinates.
    const Look::State state{.active = !disabled, .hover = over && over->hit_rect == r};
    Look::popupButton(r, {}, state, Look::panelFont());
    const Rect box = inset_rect(make_rect(r.top, r.left, r.bottom, r.left + RectHeightOf(r)), 2, 2);
    const Rect text = make_rect(r.top, withIcon ? box.right + 6 : r.left + 7, r.bottom, r.right - 18);
    if (RectWidthOf(text) >= 20) draw_value(name, text, !disabled);
    return box;
}

void CDropDownListControl::OnDraw() {
    if (!parent_window) return;
    const PortGuard port(GetWindowPort(parent_window));
    // DrawFace() is an argument and so runs before draw_pic(), which puts the icon on top of the
    // face.
    draw_pic(GetSelectedIcon(), DrawFace(GetShownName(selected), GetSelectedIcon()));
}

void CDropDownListControl::OnDraw(WindowRef window, const Rect& face) { OnDraw(window, face, false); }

// The full form remembers window and face for later calls of OnDraw() without arguments; the
// compact form leaves both as they were.
void CDropDownListControl::OnDraw(WindowRef window, const Rect& face, bool compact) {
    if (!compact) {
        parent_window = window;
        control_rect = face;
        return OnDraw();
    }
    DrawCompact(window, face, GetSelectedIcon());
}

void CDropDownListControl::DrawCompact(WindowRef window, const Rect& face, Handle icon) {
    const PortGuard port(GetWindowPort(window));
    Look::well(face, {});
    draw_pic(icon, inset_rect(face, 1, 1));
    // Drawn after the icon, so that the mark for the list covers its lower right corner.
    const Rect corner = make_rect(face.bottom - 8, face.right - 10, face.bottom - 1, face.right - 1);
    Look::fill(corner, Look::colours().control);
    Look::triangle(inset_rect(corner, 2, 2), Look::Direction::down, Look::colours().text);
}

// --- The list

Point CDropDownListControl::WindowSize() const {
    // Measured from open_view, which CreateList() sets, so it holds just after that. The 20 at the
    // right leaves room for the scroll bar.
    Point size;
    SetPt(&size, open_view.right + 20, open_view.bottom + 5 + (selector_menu ? kFootHeight : 0));
    return size;
}

// Empty where there is no menu. No point lies in an empty rectangle, so mouse_down_event() needs
// no test of its own.
Rect CDropDownListControl::MenuButton() const {
    const Point size = WindowSize();
    return selector_menu ? make_rect(size.v - kFootHeight - 2, size.h - 26, size.v - 2, size.h - 2) : Rect{};
}

void CDropDownListControl::CreateList(WindowRef window) {
    const Layout& layout = CurrentLayout();
    // Rows are rounded up: 12 cells in 5 columns need (12 + 4) / 5 = 3 rows, the last of them with
    // three empty places.
    const Rect data = make_rect(0, 0, (cell_count + layout.columns - 1) / layout.columns, layout.columns);
    const ListDefSpec definition{CDropDownListControl_list_proc};
    list_window = window;
    open_view = list_view;
    // Shrinks the window to the rows there are, at least one, without touching list_view, which is
    // the size that gets saved.
    open_view.bottom = static_cast<int16_t>(
        std::min<int>(list_view.bottom, kBorder + std::max<int>(data.bottom, 1) * layout.cell_height));
    // Drawing is off at first, so that filling the cells does not draw them one after the other;
    // LSetDrawingMode turns it on below.
    CreateCustomList(&open_view, &data, {layout.cell_height, layout.cell_width}, &definition, window, false, true,
                     false, true, &list);
    if (!list) return;
    (*list)->userHandle = this;
    (*list)->selFlags = lOnlyOne;
    for (int i = 0; i < cell_count; ++i) { // by which typing finds them
        const std::string name = GetShownName(i);
        Cell cell;
        // Cells run along the rows: with 5 columns, index 7 is column 2 of row 1.
        // map_point_to_cell() does the reverse and must keep to the same order.
        SetPt(&cell, i % layout.columns, i / layout.columns);
        LSetCell(name.data(), static_cast<int16_t>(name.size()), cell, list);
    }
    if (selected != kNoneSelected) {
        Cell cell;
        SetPt(&cell, selected % layout.columns, selected / layout.columns);
        LSetSelect(true, cell, list);
        LAutoScroll(list);
    }
    LSetDrawingMode(true, list);
    SizeWindow(window, WindowSize().h, WindowSize().v, true);
}

// The member is cleared before the list goes, so nothing called meanwhile finds it, and a second
// call does nothing.
void CDropDownListControl::DisposeList() {
    if (list) LDispose(std::exchange(list, nullptr));
}

void CDropDownListControl::ShowListWindow(Rect anchor) {
    selector_window_object* holder = GetSelectorWindowObject();
    // The press on the face that has just closed this selector's list must not open it again at
    // once.
    if (!holder || (holder->closed_by_press && holder->selector == this)) return;
    ReadSettings();
    holder->attach(this);
    // Comes before the placing, because WindowSize() depends on the view that is set here.
    CreateList(holder->window);
    const Rect place = PlaceBy(anchor, WindowSize());
    MoveWindow(holder->window, place.left, place.top, true);
    ShowWindow(holder->window);
    // Draws at once instead of waiting for an update; the event itself is not looked at.
    update_event({});
}

bool CDropDownListControl::IsListShown() const { return list && IsWindowVisible(list_window); }

void CDropDownListControl::CloseList() {
    dispose_global_tool_tip();
    // If hiding sends a deactivate event, activate_event() may already have disposed of the list,
    // which DisposeList() bears.
    if (list) HideWindow(list_window);
    DisposeList();
}

// Changes between list and grid and returns the mode in force, or 0 for one that this selector
// lacks. Mode 0 asks for the present one to be built again.
int CDropDownListControl::RedoList(int mode) {
    if (mode == list_mode) return mode;
    if (mode == 0) mode = list_mode;
    if (!HasMode(mode)) return 0;
    if (list && !cell_count) return list_mode;
    list_mode = static_cast<int16_t>(mode);
    // Gives the new mode its default size, which then replaces the saved one. An open list is
    // rebuilt in the same window.
    FitView();
    WriteSettings();
    if (!list) return mode;
    DisposeList();
    CreateList(list_window);
    update_event({});
    return mode;
}

// Gives -1 outside the view and on empty places. With 5 columns, cells of 35 and two rows scrolled
// away, the point 80, 45 is column 2 of the second visible row: (2 + 1) * 5 + 2 = 17.
int CDropDownListControl::map_point_to_cell(Point where) const {
    if (!list || !PtInRect(where, &open_view)) return -1;
    const Layout& layout = CurrentLayout();
    const int column = (where.h - open_view.left) / layout.cell_width;
    const int index = ((*list)->visible.top + (where.v - open_view.top) / layout.cell_height) * layout.columns + column;
    // A view wider than its columns has a strip at the right, which without the first test would
    // count as the start of the next row.
    return column < layout.columns && index < cell_count ? index : -1;
}

Rect CDropDownListControl::RevealCell(int index) {
    Rect rect;
    if (!list) return rect;
    Cell cell;
    SetPt(&cell, index % Columns(), index / Columns());
    // Scrolls by the distance to the top row: with row 2 on top, row 6 needs 4. Near the end the
    // list stops earlier, so the rectangle is asked for afterwards.
    wheel_event(cell.v - (*list)->visible.top);
    LRect(&rect, cell, list);
    return rect;
}

// Fills the whole window and then redraws the full list, whatever part was damaged. The clip is
// opened first, since a narrower one would leave parts undrawn.
void CDropDownListControl::update_event(const EventRecord&) {
    if (!list) return;
    const PortGuard port(GetWindowPort(list_window));
    Rect all;
    Region region(*GetWindowPortBounds(list_window, &all));
    ClipRect(&all);
    Look::fill(all, Look::colours().panel);
    LUpdate(&region, list);
    if (!selector_menu) return;
    const Rect button = MenuButton();
    draw_icon("menu", button);
    draw_label(GetShownName(selected), make_rect(button.top, kBorder + 2, button.bottom, button.left));
}

void CDropDownListControl::mouse_down_event(const EventRecord& event) {
    if (!list) return;
    if (const Rect button = MenuButton(); PtInRect(event.where, &button)) {
        const Rect place = global_rect(list_window, button);
        const int32_t choice = PopUpMenuSelect(selector_menu, place.bottom, place.left, 0);
        // Nothing was chosen in the menu, so the list stays open.
        if (!choice) return;
        // Closed before the command runs, since the command may change the cells that the list
        // shows.
        CloseList();
        return do_menu(choice, static_cast<int16_t>(event.modifiers), nullptr);
    }
    const int index = map_point_to_cell(event.where);
    if (index < 0) {
        // Clicks beside the view go to the List Manager. Those on an empty place inside it do
        // nothing and leave the list open.
        if (!PtInRect(event.where, &open_view)) LClick(event.where, event.modifiers, list); // its scroll bar
        return;
    }
    selected = index;
    CloseList();
    // Comes last, when the list is gone, so that whatever follows from the choice may change the
    // cells or open another selector.
    OnSelectionChanged();
}

// As in a menu, arrows, the beginning of a name and Return choose. Only shortcuts go on to the picture behind the list,
// where a key might change the tool, delete a layer or add a frame.
bool CDropDownListControl::key_down_event(const EventRecord& event) {
    const auto character = static_cast<char>(event.message & charCodeMask);
    const bool types = !std::iscntrl(static_cast<unsigned char>(character));
    // A printable character with Command, or a function key, is returned as not handled. Return,
    // Escape and the arrows stay here even with Command held.
    if (!list || (types && event.modifiers & cmdKey) || character == kFunctionKeyCharacter) return false;
    const bool chooses = character == kReturnCharacter || character == kEnterCharacter;
    // Reported as handled whether or not the list made use of it, which keeps stray keys from the
    // picture.
    if (!chooses && character != kEscapeCharacter) return LKey(event, list), true;
    Cell cell;
    // Read before CloseList(), which disposes of the list and its selection with it.
    const int index = LGetSelect(true, &cell, list) ? IndexOf(cell) : kNoneSelected;
    CloseList();
    if (chooses && SelectByIndex(index)) OnSelectionChanged();
    return true;
}

void CDropDownListControl::wheel_event(int rows) {
    if (list) LScroll(0, static_cast<int16_t>(rows), list);
}

void CDropDownListControl::activate_event(const EventRecord& event) {
    // When the window loses the front the list goes, and IsListShown() gives false from then on.
    if (!(event.modifiers & activeFlag)) DisposeList();
}

// Also called for the empty places after the last cell, which get just the background. Names are
// drawn in list mode alone; the returned square is for the icon.
Rect CDropDownListControl::DrawCell(bool isSelected, const Rect& rect, int index) const {
    const bool there = index < cell_count;
    const Look::Palette& colours = Look::colours();
    Look::fill(rect, !(there && isSelected)        ? colours.field
                     : list_mode == ListMode::Grid ? colours.accent
                                                   : colours.selected);
    const Rect box = inset_rect(make_rect(rect.top, rect.left, rect.bottom, rect.left + RectHeightOf(rect)), 2, 2);
    if (there && list_mode == ListMode::List)
        draw_value(GetShownName(index), make_rect(rect.top, box.right + 6, rect.bottom, rect.right - right_margin));
    return box;
}

void CDropDownListControl::OnListDraw(bool isSelected, const Rect& rect, Point cell) {
    draw_pic(GetIcon(IndexOf(cell)), DrawCell(isSelected, rect, IndexOf(cell)));
}

// For callers outside the list's own drawing, where the port may be that of another window.
void CDropDownListControl::OnListDraw(bool isSelected, const Rect& rect, Point cell, WindowRef window) {
    const PortGuard port(GetWindowPort(window));
    OnListDraw(isSelected, rect, cell);
}

// The plain preview is a copy of the icon, since the cell frees both handles. The wanted size
// plays no part here.
void CDropDownListControl::CreatePreviewIcon(CellInfo& cell, int16_t, int16_t) {
    cell.preview_icon.reset(duplicate_pic(cell.icon.get()));
}

void CDropDownListControl::DrawPreview(const Rect& rect, Point place, WindowRef window, PreviewMode mode) {
    CellInfo* cell = GetCellWithPictures(IndexOf(place));
    if (!cell) return;
    // Made at the first drawing and then kept, so later drawings at another size use the same
    // picture.
    if (!cell->preview_icon)
        CreatePreviewIcon(*cell, static_cast<int16_t>(RectWidthOf(rect)), static_cast<int16_t>(RectHeightOf(rect)));
    const CRegionClipper clip(inset_rect(rect, 2, 2), window);
    draw_preview_pic(cell->preview_icon.get(), rect, mode);
}

// Returns null where the pointer is on no cell.
WindowRef CDropDownListControl::ShowToolTip(Point where) {
    const int index = map_point_to_cell(where);
    if (index < 0) return nullptr;
    // Room for the longest Pascal string: one byte for the length and 255 characters.
    unsigned char tip[256]; // the name, where there is no more to say
    const auto& texts = *Tessary::Umbrane::Framework::String::Table::instance();
    texts.getPascalString(tip, L"List Tips", mb_to_w(GetShownName(index)));
    if (list_mode == ListMode::List) { // beside the names, so that it covers none
        constexpr int kBelowPointer = 20;
        Rect all;
        GetWindowPortBounds(list_window, &all);
        // Puts the tip at the window's right edge and raises it: for cells 21 high by 20 + 10 =
        // 30.
        SetPt(&where, all.right, where.v - kBelowPointer - CurrentLayout().cell_height / 2);
    }
    return create_tool_tip(tip, where, list_window);
}

void CDropDownListControl::update_tooltip(const EventRecord& event) {
    // Timer and cell are shared by all selectors, so they follow the pointer and not one control.
    static ToolTipTimer timer(4);
    static int cell = kNoneSelected;
    const int before = std::exchange(cell, map_point_to_cell(event.where));
    if (cell != before) dispose_global_tool_tip(); // a small step may lead to the next one
    if (timer.IsDue(event)) set_global_tool_tip(ShowToolTip(event.where));
}

// --- The saved layout

void CDropDownListControl::GetState(ControlState& state) const { state = {list_mode, list_view}; }

// Mode and view are taken together or not at all. The view must begin at the border, must not be
// empty and may reach 2000 at most, which keeps a damaged record from making an unusable window.
void CDropDownListControl::SetState(const ControlState& state) {
    constexpr int kLargest = 2000;
    const Rect& view = state.view;
    const bool sensible = view.top == kBorder && view.left == kBorder && !EmptyRect(&view) &&
                          std::max(view.bottom, view.right) <= kLargest;
    if (!HasMode(state.mode) || !sensible) return;
    list_mode = state.mode;
    list_view = view;
    // Follows every reading through ReadSettings() as well; as WriteSettings() compares first, an
    // unchanged record is not written again.
    WriteSettings();
}

void CDropDownListControl::ReadSettings() {
    if (settings_id == kNoSettings) return;
    ControlState state;
    if (LoadFields('DDSS', settings_id, kStateSize, [&](const FieldReader& field) { VisitState(state, field); }))
        SetState(state);
}

void CDropDownListControl::WriteSettings() const {
    if (settings_id == kNoSettings) return;
    // Starts as zeros, so the two unused bytes are the same each time and do not upset the
    // comparison below.
    std::vector<uint8_t> record(kStateSize);
    ControlState state;
    GetState(state);
    VisitState(state, FieldWriter{record.data()});
    if (record != LoadRecord('DDSS', settings_id, kStateSize)) WriteRecord('DDSS', settings_id, record, "DDSS");
}

// The selector is asked for at each drawing and click, not at registration, so it need not exist
// when the tables are filled.
void add_selector_rows(ControlTables& t, std::string_view category, CDropDownListControl* (*selector)()) {
    t.draw(category, [selector](quickdraw_rect_object* area, const Rect&) {
        // Chooses the compact form for nearly square areas: at a height of 30, a width of 45 is
        // compact and 46 gets the full face.
        const bool square = RectWidthOf(area->hit_rect) < RectHeightOf(area->hit_rect) + 16;
        // Set before drawing, because the face is drawn by this state.
        selector()->Enable(area->IsEnabled());
        selector()->OnDraw(area->window(), area->hit_rect, square);
    });
    t.areaHit(category, [selector](quickdraw_rect_object* area, const EventRecord& event) {
        // The list opens in a window of its own, so the area is handed over in screen coordinates.
        selector()->SelectorMouseDown(global_rect(area->window(), area->hit_rect), event);
        return true;
    });
}

// --- The label of the brush

CVariantLabel* CVariantLabel::getInstance() {
    static CVariantLabel label;
    return &label;
}

// Null keeps the former name, so brush and variant can be set apart from each other. Neither call
// draws.
void CVariantLabel::SetBrushDisplayName(const unsigned char* name) {
    if (name) brush = TextOf(name);
}

void CVariantLabel::SetVariantDisplayName(const unsigned char* name) {
    if (name) variant = TextOf(name);
}

void CVariantLabel::OnDraw(WindowRef window, const Rect& rect, bool erase) const {
    const PortGuard port(GetWindowPort(window));
    if (erase) Look::fill(rect, Look::colours().panel);
    // The brush gets the upper half and the variant the lower one, which takes the odd pixel: a
    // height of 31 splits into 15 and 16.
    const int middle = rect.top + RectHeightOf(rect) / 2;
    draw_label(brush, make_rect(rect.top, rect.left, middle, rect.right));
    draw_value(variant, make_rect(middle, rect.left, rect.bottom, rect.right));
}
