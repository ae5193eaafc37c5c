// Selectors that pick one colour of the open colour set.
#pragma once

#include "Source/Palettes/Lists/ListBuddies.h"

// A drop-down list whose cells are the colour set itself, and the buddy of the area that is its face.
class CBaseColorSelector : public CDropDownListControl, public CPalettedBuddy {
public:
    explicit CBaseColorSelector(uint32_t* colour);
    void SetColor(uint32_t colour) { *colour_ = colour; }
    void SetColorRef(uint32_t* colour) { colour_ = colour; }
    void ShowWindow(const Rect& anchor); // as a grid, below a place of the screen

    void ResetData() override;
    void OnSelectionChanged() override;
    std::string GetShownName(int index) const override;
    using CDropDownListControl::OnDraw;
    using CDropDownListControl::OnListDraw;
    void OnDraw(WindowRef window, const Rect& face) override;
    void OnListDraw(bool isSelected, const Rect& rect, Point cell) override;
    bool OnHit(WindowRef window, const Rect& face, Point where, uint32_t when, uint16_t modifiers) override;
    bool OnToolTip(const Rect&, Point, unsigned char*) override { return true; }

protected:
    void InitDefaults() override;

    uint32_t* colour_;
};

// Shows a colour of the program's, and changes it. Its category is redrawn after a pick.
class CColorSelector : public CBaseColorSelector {
public:
    using Getter = std::function<uint32_t()>;
    using Setter = std::function<void(uint32_t)>;

    CColorSelector(Getter get, Setter set, int16_t category);
    void OnSelectionChanged() override;
    using CBaseColorSelector::OnDraw;
    void OnDraw(WindowRef window, const Rect& face) override;

private:
    uint32_t own_ = 0;
    Getter get_;
    Setter set_;
    int16_t category_;
};

// Makes every <area> of that category such a selector.
void add_colour_selector_row(ControlTables& t, std::string_view category, CColorSelector::Getter get,
                             CColorSelector::Setter set);

// Of the current colour.
struct CMainColorSelector : CColorSelector {
    CMainColorSelector();
};

// Of a colour of a grid; the document is redrawn after a pick.
struct CGridColorSelector : CColorSelector {
    CGridColorSelector(uint32_t* colour, int16_t category);
};
