// Printing documents.
#pragma once

#include "Platform/Basics/Types.h"

#include <optional>

void page_setup(bool ask);
// Prints the current document. ask: for the settings first.
void printloop(bool ask);

// The sheet of the page set-up and the part of it that can be printed, in points.
struct PrintedPage {
    Rect paper, page;
    bool size_to_fit = false;
};
std::optional<PrintedPage> current_printed_page(); // empty when printing can't be prepared
