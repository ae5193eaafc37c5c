/*
 * Builds one shared pop-up menu of blend methods in an order of its own and translates between its
 * rows and the methods' numbers. kRows is the single source for both, so the menu and the two
 * translations agree as long as a row is changed only there.
 */
#include "Source/CanvasOps/Layers/BlendMenu.h"

#include "Platform/Basics/Text.h"
#include "Platform/Menus/Menus.h"
#include "RIPLib/Source/Combine/CombineSetup.h"
#include "Source/Dialogs/DialogPopups.h"

#include <algorithm>

namespace {

constexpr int16_t kLine = -1;
// The index is the row, counted from 0, and the value is the method; lines take up rows too.
constexpr int16_t kRows[] = {kCombineDefault,
                             kLine,
                             kCombineMultiply,
                             kCombineScreen,
                             kCombineOverlay,
                             kCombineSoftLight,
                             kCombineHardLight,
                             kLine,
                             kCombineDarken,
                             kCombineLighten,
                             kCombineDifference,
                             kLine,
                             kCombineHue,
                             kCombineSaturation,
                             kCombineColor,
                             kCombineLuminosity,
                             kLine,
                             kCombineDissolve,
                             kCombineGel,
                             kCombineDye,
                             kCombineColorize,
                             kCombineShadowMap,
                             kCombineReverseOut,
                             kCombineMagic,
                             kCombinePseudocolor};
// Five numbers stand in no row: four that mean nothing, and the plain method's second one.
static_assert(std::ranges::count_if(kRows, [](int16_t row) { return row != kLine; }) + 5 == kCombineMethods);

// Its resource names the methods in the order of their numbers.
MenuRef blend_menu() {
    constexpr int16_t kNames = 132;
    // Made at the first call and kept. A failed GetMenu is kept as well and not tried again.
    static const MenuRef menu = [] {
        const MenuRef made = GetMenu(kNames);
        if (!made) return made;
        const uint32_t named = CountMenuItems(made);
        // New items go to the end, so the names in front keep their numbers while they are read.
        // Only afterwards are the old ones deleted, which leaves the rows.
        for (const int16_t method : kRows) {
            Str255 name;
            GetMenuItemText(made, static_cast<int16_t>(method + 1), name);
            method == kLine ? AppendMenu(made, PStr("(-")) : void(AppendMenuItemText(made, name));
        }
        DeleteMenuItems(made, 1, named);
        return made;
    }();
    return menu;
}

} // namespace

void stuff_blend_menu(popup_record* popup, int16_t method) {
    // The selection counts from 1: kCombineScreen stands in row 3 and is chosen as 4.
    popup->menu = blend_menu();
    *popup->selection = static_cast<int16_t>(row_of_blend_method(method) + 1);
}

int16_t blend_method_in_row(int16_t row) {
    // A line or a row outside the table gives the default method.
    return row >= 0 && row < std::ssize(kRows) && kRows[row] != kLine ? kRows[row] : int16_t{kCombineDefault};
}

// The plain method has two numbers.
int16_t row_of_blend_method(int16_t method) {
    // A method without a row, such as the plain one's second number, goes to row 0. kLine is
    // excluded because the search would find it in row 1.
    const auto* found = std::ranges::find(kRows, method);
    return found == std::end(kRows) || method == kLine ? int16_t{0} : static_cast<int16_t>(found - kRows);
}
