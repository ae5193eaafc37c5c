// What the user has chosen for printing, and the two dialogs in which he does. It lasts while the program runs; the
// page also comes back at the next start.
#pragma once

#include "Platform/Printing/Jobs.h"

enum PrintType : int16_t { kBitmapPrint = 1, kColourPrint, kSeparationsPrint, kGreyPrint };

struct PrintChoices {
    PMPageFormat format;
    PMPrintSettings settings;
    PrintType print_type = kColourPrint;
    bool sizeToFit = false;
};
PrintChoices& print_choices();

// False when the user has cancelled; nothing has changed then.
bool page_setup_dialog(PrintChoices& choices);
bool print_dialog(PrintChoices& choices, bool fits); // says so where the picture doesn't fit at its own size
// Asks for the file when a document is printed into one: each has its own. False when the user has cancelled.
bool name_printed_file(PMPrintSettings& settings);
