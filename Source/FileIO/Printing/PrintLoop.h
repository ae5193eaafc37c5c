// Printing documents.
#pragma once

void page_setup(bool ask);
// Prints the current document. ask: for the settings first.
void printloop(bool ask);
