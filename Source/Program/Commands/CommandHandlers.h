// The functions that run commands, CMDNewFile and so on. Each takes how it was called and checks for itself that there
// is a document to work on: palettes run commands whose menu items are disabled.
#pragma once

#include "Source/Program/Commands/CommandTable.h"

// Made from Commands.tsv: one declaration for each command with a function.
#include "CommandFunctions.inc"

// For commands that are known but have no function of their own.
void CMDNothing(const CMDParams&);
