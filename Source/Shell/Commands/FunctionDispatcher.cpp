/*
 * Runs a function given by name, for a control or a menu item: the name becomes a number, and the
 * control functions are tried before the command table.
 */
#include "Source/Shell/Commands/FunctionDispatcher.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Palettes/ControlNames.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Shell/StartUp.h"

void function_dispatcher(const unsigned char* name, palette_obj* control, int32_t menuSelection, int16_t modifiers) {
    if (!name) return;
    UseResFile(main_rsrcid);
    const std::string function(TextOf(name)); // the control may go while the function runs
    CMDParams params(static_cast<int16_t>(menuSelection >> 16), static_cast<int16_t>(menuSelection), true);
    params.keyEvent.modifiers = static_cast<uint32_t>(int32_t{modifiers});

    constexpr int16_t kInvokePluginLayer = 172;
    constexpr int16_t kSetCloneSource = 353;
    // The test for 0 keeps a call without a menu from counting as a choice in that menu.
    const int16_t number =
        params.menuID && params.menuID == MenuIDPFloaters ? kInvokePluginLayer : NameToCommand(function);
    // A name without a number, such as a GUID, is run as text, and the menus are not updated here.
    if (number < 0) {
        execute_command(function, params);
        return;
    }
    if (number == kSetCloneSource)
        choose_clone_source(params.menuItem);
    else if (!run_control_function(number, control, params))
        execute_command(static_cast<uint32_t>(number), params);
    menu_update();
}
