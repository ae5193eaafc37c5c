/*
 * Runs a function given by its name. NameToCommand turns the name into a number, a control_tables
 * row under that number takes the call if there is one, and execute_command runs the rest by
 * number, or by the text itself when there is no number.
 */
#include "Source/Program/Commands/FunctionDispatcher.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Palettes/ControlNames.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Program/SharedMenus.h"
#include "Source/Program/StartFacts.h"

void function_dispatcher(const unsigned char* name, palette_obj* control, int32_t menuSelection, int16_t modifiers) {
    if (!name) return;
    UseResFile(main_rsrcid);
    const std::string function(TextOf(name)); // the control may go while the function runs
    // The high half is the menu and the low half the item: 0x00030002 gives menu 3, item 2.
    CMDParams params(static_cast<int16_t>(menuSelection >> 16), static_cast<int16_t>(menuSelection), true);
    params.keyEvent.modifiers = static_cast<uint32_t>(int32_t{modifiers});

    if (params.menuID && params.menuID == MenuIDPFloaters) return; // its items only choose
    const int16_t number = NameToCommand(function);
    if (number < 0) {
        execute_command(function, params);
        return;
    }
    if (const auto& row = control_tables().functions[number])
        row({control, params, static_cast<int16_t>(params.menuID), static_cast<int16_t>(params.menuItem), modifiers});
    else
        execute_command(static_cast<uint32_t>(number), params);
}
