// The drop-down list on which the selectors of all libraries stand: a face in a palette that opens its cells in the one
// floating selector window. Texts are Mac Roman.
#pragma once

#include "Platform/Basics/Memory.h"
#include "Platform/Controls/Lists.h"
#include "Platform/Menus/Menus.h"
#include "Source/Palettes/PaletteDrawing.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace Tessary::Umbrane::Framework {
class NativePicture;
}
namespace Tessary::Umbrane::Commands {
class CCommand;
}
struct edit_text_object;
struct slider;

// What the selector window shows.
class CSelectorWindow {
public:
    virtual ~CSelectorWindow(); // leaves the window
    virtual void update_event(const EventRecord&) {}
    virtual void mouse_down_event(const EventRecord&) {}
    virtual bool key_down_event(const EventRecord&) { return false; } // true: the key was for it
    virtual void update_tooltip(const EventRecord&) {}
    virtual void activate_event(const EventRecord&) {}
    virtual void wheel_event(int rows) {}
};

class CListItem {
public:
    CListItem() = default;
    CListItem(Handle pic, std::string_view itsKey) : icon(pic), key(itsKey) {}
    virtual ~CListItem() = default;
    virtual void SetDisplayName(const std::string&) {}

    OwnedHandle icon; // a pic, mostly of 30 by 30 pixels; may be null
    std::string key;  // the stored name of the item
};

// Puts items into the order of the workspace, and takes out those that it hides.
std::vector<size_t> workspace_order(const std::vector<std::string>& keys, const std::string& className,
                                    const std::string& itemKey);
template <class Item>
void apply_workspace_order(std::vector<std::unique_ptr<Item>>& items, const std::string& className,
                           const std::string& itemKey) {
    std::vector<std::string> keys;
    for (const auto& item : items)
        keys.push_back(item->key);
    std::vector<std::unique_ptr<Item>> kept;
    for (const size_t index : workspace_order(keys, className, itemKey))
        kept.push_back(std::move(items[index]));
    items = std::move(kept);
}

namespace ListMode {
enum : int16_t { List = 1, Grid = 2, Strokes = 3 };
}

// A derived selector fills the cells in ResetData and applies a choice in OnSelectionChanged. In a palette it is an
// <area> whose draw procedure calls OnDraw and whose hit procedure SelectorMouseDown; see add_selector_rows.
class CDropDownListControl : public CSelectorWindow {
public:
    using NativePicture = Tessary::Umbrane::Framework::NativePicture;
    static constexpr int16_t kIconSize = 30;

    struct CellInfo : CListItem {
        OwnedHandle preview_icon; // made when first wanted
        std::string display_name; // empty: it follows from the key
        std::unique_ptr<NativePicture> preview_picture;
        std::function<void(CellInfo&)> read_pictures; // for a cell whose icon and picture are not there yet

        CellInfo();
        CellInfo(Handle pic, std::string_view key, std::string_view displayName = {});
        CellInfo(const CellInfo& other);
        ~CellInfo() override;
        virtual std::unique_ptr<CellInfo> clone() const { return std::make_unique<CellInfo>(*this); }
    };
    struct ControlState {
        int16_t mode = ListMode::List;
        Rect view;
    };

    // `rows` of the open list; 0 for the usual number.
    explicit CDropDownListControl(int rows = 0);
    CDropDownListControl(const Rect& face, WindowRef parent, MenuRef menu, int rows);
    ~CDropDownListControl() override;

    virtual void ResetData() {}
    virtual void OnSelectionChanged() {} // only a click in the list calls it
    virtual void ApplyFilter();          // the workspace's order and choice of cells
    virtual std::string GetWorkspaceClassName() const { return {}; }
    virtual std::string GetWorkspaceItemKey() const { return {}; }
    // For a button on a custom palette; null when there is none.
    virtual std::unique_ptr<Tessary::Umbrane::Commands::CCommand> GetCommand(int index);

    // --- Cells. What is not there is null, -1, false or empty.

    int GetCellCount() const { return cell_count; }
    CellInfo* GetCell(int index) const;
    CellInfo* GetCellWithPictures(int index) const;
    std::string GetKey(int index) const;
    std::string GetDisplayName(int index) const;       // its own, or the key
    virtual std::string GetShownName(int index) const; // as the list shows it
    Handle GetIcon(int index) const;
    int GetIndexByKey(std::string_view key) const;
    int GetIndexByName(std::string_view displayName) const;
    virtual void setName(const std::string& key, const std::string& displayName);

    int GetSelectedIndex() const { return selected; }
    std::string GetSelectedKey() const { return GetKey(selected); }
    std::string GetSelectedDisplayName() const { return GetDisplayName(selected); }
    Handle GetSelectedIcon() const { return GetIcon(selected); }
    bool SelectByIndex(int index);
    bool SelectByKey(std::string_view key) { return SelectByIndex(GetIndexByKey(key)); }

    // --- The face: icon and arrow, with the name between them where there is room

    virtual void OnDraw();
    virtual void OnDraw(WindowRef window, const Rect& face);
    virtual void OnDraw(WindowRef window, const Rect& face, bool compact);
    static void DrawCompact(WindowRef window, const Rect& face, Handle icon); // with a mark in its corner
    void Enable(bool enable) { disabled = !enable; }

    // --- The list; anchors are the face on the screen

    virtual void SelectorMouseDown(Rect anchor, const EventRecord& event) { ShowListWindow(anchor); }
    void ShowListWindow(Rect anchor);
    bool IsListShown() const;
    virtual int RedoList(int mode); // answers the mode in force; 0 for one that is none
    virtual void AutoSize();        // a row for every cell
    void SetRightMargin(int16_t margin) { right_margin = margin; }
    int16_t RightMargin() const { return right_margin; }
    virtual void OnListDraw(bool isSelected, const Rect& rect, Point cell);
    virtual void OnListDraw(bool isSelected, const Rect& rect, Point cell, WindowRef window);
    virtual void DrawPreview(const Rect& rect, Point cell, WindowRef window, PreviewMode mode);
    virtual void CreatePreviewIcon(CellInfo& cell, int16_t width, int16_t height);
    WindowRef ShowToolTip(Point where);
    int map_point_to_cell(Point where) const;
    Rect RevealCell(int index); // scrolls the open list to it; answers its place in the window

    MenuRef GetSelectorMenu() const { return selector_menu; }
    Rect MenuButton() const; // that opens it; empty without one

    void GetState(ControlState& state) const;
    void SetState(const ControlState& state);
    void ReadSettings();
    void WriteSettings() const;

    void update_event(const EventRecord& event) override;
    void mouse_down_event(const EventRecord& event) override;
    bool key_down_event(const EventRecord& event) override;
    void update_tooltip(const EventRecord& event) override;
    void activate_event(const EventRecord& event) override;
    void wheel_event(int rows) override;

protected:
    static constexpr int16_t kNoSettings = 1;

    virtual void InitDefaults();
    virtual void InitControl(); // lays the list out for its mode and reads the settings
    virtual void CreateList(WindowRef window);
    // The selection stays where it was if there is still a cell.
    void SetCells(std::vector<std::unique_ptr<CellInfo>> items);
    int IndexOf(Point cell) const { return cell.v * Columns() + cell.h; }
    // Draws the button with its arrow, and answers the square for the icon.
    Rect DrawFace(std::string_view name, bool withIcon = true) const;
    // Draws the ground of a cell and the name in a row, and answers the square for the icon.
    Rect DrawCell(bool isSelected, const Rect& rect, int index) const;

    struct Layout {
        int16_t cell_width, cell_height, visible_rows, columns;
    };
    Layout grid_layout{}, list_layout{};
    Layout stroke_layout{}; // only lists of brushes have one
    int16_t list_mode = ListMode::List;
    int16_t settings_id = kNoSettings; // of its 'DDSS' in the settings file
    MenuRef selector_menu = nullptr;   // opens from the foot of the list
    std::vector<std::unique_ptr<CellInfo>> cells;
    int cell_count = 0;
    static constexpr int kNoneSelected = -1;
    int selected = 0;
    Rect control_rect;
    WindowRef parent_window = nullptr;
    bool disabled = false;

private:
    const Layout& CurrentLayout() const {
        return list_mode == ListMode::List ? list_layout : list_mode == ListMode::Grid ? grid_layout : stroke_layout;
    }
    bool HasMode(int mode) const {
        return mode == ListMode::List || mode == ListMode::Grid || (mode == ListMode::Strokes && stroke_layout.columns);
    }
    int Columns() const { return CurrentLayout().columns; }
    void FitView();
    Point WindowSize() const;

    void CloseList();
    void DisposeList();

    Rect list_view, open_view; // the second is as much of it as the cells need
    WindowRef list_window = nullptr;
    ListHandle list = nullptr;
    int16_t right_margin = 0;
};

// Makes every <area> of that category the face of a selector.
class ControlTables;
void add_selector_rows(ControlTables& t, std::string_view category, CDropDownListControl* (*selector)());

// The names of the current brush and its variant, one above the other.
class CVariantLabel {
public:
    static CVariantLabel* getInstance();
    void SetBrushDisplayName(const unsigned char* name);
    void SetVariantDisplayName(const unsigned char* name);
    void OnDraw(WindowRef window, const Rect& rect, bool erase) const;

private:
    std::string brush, variant;
};

// The slider that a number field pops up.
class CDropDownSliderControl : public CSelectorWindow {
public:
    CDropDownSliderControl(slider* itsSlider, edit_text_object* itsField);
    void ShowSlider(Point global);

    void update_event(const EventRecord& event) override;
    void mouse_down_event(const EventRecord& event) override;
    bool key_down_event(const EventRecord& event) override;

private:
    void Changed();
    void Finish();

    slider* record;
    edit_text_object* field;
    Fixed largest; // that is dragged, unless a larger one was typed
};
