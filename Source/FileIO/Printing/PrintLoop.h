// Printing documents.
#pragma once

#include "Platform/Basics/Types.h"

#include <optional>

void page_setup(bool ask);
// Prints the current document. ask: for the settings first. 0 when it is done or the user has cancelled the dialog, 1
// when a page or its delivery has failed, else the message that has ended it.
int16_t printloop(bool ask);

// The sheet of the page set-up and the part of it that can be printed, in points.
struct PrintedPage {
    Rect paper, page;
    bool size_to_fit = false;
};
PrintedPage current_printed_page();
