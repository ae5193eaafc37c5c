// How pages lie on their paper, and where they go when they are finished: to a printer, a file or a viewer.
#pragma once

#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Printing/Printers.h"

struct PMRect {
    double top = 0, left = 0, bottom = 0, right = 0;
};

struct PMPageFormat {
    PrintPaper paper;
    bool landscape = false;
    double scale = 1;
    double resolution = 72; // of the rectangles below, in dots per inch

    // As the picture stands on it, and at its scale. The printable part begins at 0, 0.
    PMRect AdjustedPageRect() const;
    PMRect AdjustedPaperRect() const;
};

struct PMPrintSettings {
    enum class Destination : uint8_t { printer, pdfFile, postScriptFile, preview };
    Destination destination = Destination::pdfFile;
    std::string printer;
    std::string file; // its path
    std::string title;
    int copies = 1;
    int firstPage = 1, lastPage = 4;
};

// The pages of a PostScript file count in points from the lower left corner of the printable part, and know nothing of
// paper. False when they have not arrived; a file that was there is then as it was.
bool DeliverPostScript(const std::string& path, const PMPageFormat& format, const PMPrintSettings& settings);

// One page that is drawn in pixels of the format's resolution.
class BitmapPage {
public:
    explicit BitmapPage(const PMPageFormat& format);
    BitmapPage(const BitmapPage&) = delete;
    BitmapPage& operator=(const BitmapPage&) = delete;
    ~BitmapPage();

    CGrafPtr Port() const { return port_; } // the printable part; null when it is too large
    // Goes through a file at this path.
    bool Deliver(const std::string& path, const PMPrintSettings& settings) const;

private:
    PMPageFormat format_;
    CGrafPtr port_ = nullptr;
};
