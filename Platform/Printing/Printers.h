// The printers and papers that the desktop's print service knows. Lengths are points, 72 to the inch.
#pragma once

#include <optional>
#include <string>
#include <vector>

// Upright, with the margins that the printer leaves.
struct PrintPaper {
    std::string name;  // by which the service knows it
    std::string title; // for the user
    double width = 0, height = 0;
    double left = 0, top = 0, right = 0, bottom = 0;
};

struct PrinterInfo {
    std::vector<PrintPaper> papers; // its usual one first; never empty
    double finestResolution = 600;  // dots per inch
    bool takesPostScript = true;
    bool takesPDF = true;
};

std::vector<std::string> PrinterNames(); // the default printer first
// Without a name, and for a printer that does not answer, what serves for files.
PrinterInfo DescribePrinter(const std::string& name);

struct PrinterJob {
    std::string printer, title, paper;
    int copies = 1;
};
// False when the service has not taken it.
bool SubmitToPrinter(const PrinterJob& job, const std::string& file, const char* mimeType);
