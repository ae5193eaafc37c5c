/*
 * Holds one table row for each unit of length, found by the unit's number, and fills the menus
 * that offer units. The test in a menu's kMenus row decides which units it offers. Titles come
 * from a string list numbered like the units.
 */
#include "Source/Dialogs/LengthUnits.h"

#include "Platform/Basics/Text.h"
#include "Platform/Menus/Menus.h"
#include "Source/Core/ResourceHelpers.h"

namespace {

// The asserts notice a missing row but not two that are swapped: the order must follow the
// LengthUnit numbers.
constexpr LengthUnitRow kUnits[] = {
    {}, // no unit
    {.first_step = 50},
    {1, 1, {16, 8, 4}},
    {2.54, 2, {10, 5, 5}, 5},
    {72.27, 36, {12, 6, 3}, 3},
    {6.0225, 6, {12, 6, 3}, 3},
    {0.5},
    {}, // a share of another length
};
static_assert(std::size(kUnits) == LengthUnit::End, "each unit has a row here");
static_assert(std::ranges::count(kUnits, 0, &LengthUnitRow::per_inch) == 3,
              "each unit but pixels and percent has a size");

bool is_length(int16_t unit) { return unit != LengthUnit::Percent; }
bool is_any(int16_t) { return true; }

struct UnitMenu {
    int16_t id;
    bool (*offers)(int16_t unit);
};
constexpr UnitMenu kMenus[] = {
    {52, is_length},      {53, is_length}, // new pictures
    {57, is_any},         {58, is_any},    // another size
    {105, is_any},        {106, is_any},   // the list of a script's steps
    {117, is_any},        {118, is_any},   // there, of grids
    {119, is_any},                         // the same, of their lines
    {181, is_length},                      // the preferences
    {1339, suits_rulers},
};

} // namespace

// Numbers out of range get row 0, which has no size and no parts.
const LengthUnitRow& length_unit(int16_t unit) { return kUnits[unit > 0 && unit < LengthUnit::End ? unit : 0]; }

bool suits_rulers(int16_t unit) { return unit == LengthUnit::Pixels || length_unit(unit).parts.front() > 0; }

std::string title_of_unit(int16_t unit) {
    constexpr int16_t kTitles = 6;
    return unit > 0 && unit < LengthUnit::End ? IndexedString(kTitles, unit) : "";
}

void fill_unit_menus() {
    for (const auto& [id, offers] : kMenus) {
        const MenuRef menu = GetMenu(id);
        if (!menu) continue;
        int16_t last = LengthUnit::End - 1;
        // Refused units at the end are left off: for rulers `last` falls from 7 to 5, Picas. Every
        // test accepts Pixels, so the loop ends.
        while (!offers(last))
            --last;
        for (int16_t unit = 1; unit <= last; ++unit) {
            AppendMenuItemText(menu, PStr(title_of_unit(unit)));
            // One refused in between is dimmed rather than skipped, which keeps item numbers equal
            // to unit numbers.
            if (!offers(unit)) DisableMenuItem(menu, unit);
        }
        InsertMenu(menu, kInsertHierarchicalMenu);
    }
}
