// Buddies: objects that draw and handle a drawing area of a palette on its behalf, and the list that many of them are.
#pragma once

#include "Platform/Events/ClickMemory.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/Lists/DropDownList.h"

class CPalettedBuddy {
public:
    virtual ~CPalettedBuddy() = default;
    virtual bool OnHit(WindowRef window, const Rect& area, Point where, uint32_t when, uint16_t modifiers) = 0;
    virtual void OnDraw(WindowRef window, const Rect& area) = 0;
    // False: no tip there. True with an empty text: the control's own.
    virtual bool OnToolTip(const Rect& area, Point where, unsigned char* text) = 0;
    virtual void OnParentResize(int dh, int dv) {}
    virtual bool HasContextMenu() const { return false; }   // else the second button doesn't press it
    virtual bool HandlesOptionKey() const { return false; } // else a press with it scrolls the cards

    // What it shows in the area, for those who work it without seeing it. Texts are Mac Roman.
    struct NamedPlace {
        std::string name;
        Rect place;
    };
    virtual std::vector<NamedPlace> NamedPlaces(const Rect& area) { return {}; }
};

// Items as rows with a name, or as a grid of pictures. They count from 1; 0 is none.
class CListBuddy : public CPalettedBuddy {
public:
    static constexpr int kScrollStrip = 11;

    explicit CListBuddy(bool workspaceFilter) : workspace_filter(workspaceFilter) {}

    bool OnHit(WindowRef window, const Rect& area, Point where, uint32_t when, uint16_t modifiers) override;
    void OnDraw(WindowRef window, const Rect& area) override;
    bool OnToolTip(const Rect& area, Point where, unsigned char* text) override;
    std::vector<NamedPlace> NamedPlaces(const Rect& area) override;

    virtual void ResetData(); // a derived list fills the items first
    virtual void OnChange() {}
    virtual void SetCurrent(int16_t firstRow) { first_row = firstRow; }
    virtual ScrollMetrics GetScrollMetrics() const;
    virtual Handle GetSelectedIcon() const;
    virtual void DrawItem(std::string_view key, WindowRef window, const Rect& rect, bool isSelected); // by itself
    virtual void DrawPreview(std::string_view key, WindowRef window, const Rect& rect, PreviewMode mode);
    virtual std::string GetWorkspaceClassName() const { return {}; }
    int16_t MapPointToIndex(const Rect& area, Point where) const; // -1 outside; may lie beyond the items
    bool FindIndexByName(std::string_view key, uint16_t& index) const;
    void Choose(std::string_view key);
    void SetRightMargin(int16_t margin) { right_margin = margin; }

    int16_t GetMode() const { return mode; }
    virtual bool ChangeMode(int16_t newMode);
    virtual int16_t GetDefaultMode() const { return ListMode::Grid; }
    virtual void ReadSettings();
    virtual void WriteSettings() const;

protected:
    CListItem* Item(int index) const; // null when there is none
    std::string NameOf(const CListItem& item) const;
    Rect CellsOf(const Rect& area) const; // without the scroll bar, while there is one
    // The whole cell, also when it is scrolled out of the area.
    Rect CellOf(int index, const Rect& area) const;
    virtual void DrawCell(const CListItem& item, const Rect& cell, bool isSelected, bool withName);
    void CentreOnSelection();

    // The size of the outline in which the selected item can be dragged out of the palette; false when it can't.
    virtual bool TearOffSetup(int16_t* height, int16_t* width) { return false; }
    virtual void TearOff(Point global) {}
    virtual void DoubleClick() {}
    virtual bool ContextualMenu(const EventRecord& event, bool) { return false; }

    std::vector<std::unique_ptr<CListItem>> items;
    int16_t settings_id = 0; // of its 'PRTS' in the settings file
    int16_t first_row = 0, visible_rows = 4, columns = 5;
    int16_t selected = 1;
    int16_t mode = ListMode::Grid;
    int16_t item_size = 35; // cells share their edges
    int16_t right_margin = 0;
    int16_t tear_height = -1, tear_width = -1;

private:
    bool DragOut(WindowRef window, Point& global);

    bool workspace_filter;
    ClickMemory last_click;
};

// What an empty list says about itself: an entry of kTextList.
void draw_list_hint(const Rect& area, int16_t text);
// Makes the scroll bars of a category scroll the list in its drawing area.
void add_list_scroll_rows(ControlTables& t, std::string_view category);
// The list in the first drawing area of a category; null when there is none.
CListBuddy* find_list_buddy(int16_t category);

// The modes of the portfolios' lists; 0 when the list does not exist.
int16_t selection_list_mode();
int16_t image_list_mode();
