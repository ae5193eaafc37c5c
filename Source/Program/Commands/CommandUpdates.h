// When a command can be chosen, and the mark and text of its menu item. One table of rules serves all commands.
#pragma once

#include "Source/Program/Commands/CommandTable.h"

#include <string>
#include <string_view>

// Shows the command's shortcut and applies its rule to the item.
void update_item_by_rule(std::string_view rule, const CMDUpdateParams& params);
bool is_rule(std::string_view name);

// The part that all rules share: the item is enabled unless a modal dialog is up.
void CMDGenericUpdate(const CMDUpdateParams& params);

// What the user can do about the fact that dims a palette's control with this function, as menus say it. Often empty.
std::string reason_against_function(std::string_view function);
