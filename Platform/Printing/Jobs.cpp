/*
 * Sends finished pages to a printer, a file or a viewer. DeliverPostScript first writes a copy of
 * the PostScript with the paper set up in it, then submits that copy, converts it to PDF through
 * Ghostscript or puts it in place, as the destination asks. BitmapPage holds a page drawn in
 * pixels; its Deliver sends a PNG where neither PostScript nor PDF is taken, and otherwise wraps
 * the pixels in PostScript and goes the same way. The page rectangles and the paper setup both
 * rest on AsHeld and the scale, so they have to change together.
 */
#include "Platform/Printing/Jobs.h"

#include "Platform/Basics/FileReplacement.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Process.h"
#include "Platform/Basics/Text.h"
#include "Platform/Drawing/Images.h"

#include <fcntl.h>
#include <fstream>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr double kPointsPerInch = 72;

// Margins and size as the reader holds the sheet.
PrintPaper AsHeld(const PMPageFormat& format) {
    const PrintPaper& p = format.paper;
    // Turning the sheet swaps width and height, so 612 by 792 becomes 792 by 612, and the margins
    // trade places too.
    return format.landscape ? PrintPaper{p.name, p.title, p.height, p.width, p.bottom, p.left, p.top, p.right} : p;
}

// Has every page begin at the corner of the printable part. Files get a wide page; printers get it turned on their
// upright paper.
void WritePageDevice(std::ostream& out, const PMPageFormat& format, bool forPrinter) {
    const PrintPaper held = AsHeld(format);
    const PrintPaper& sheet = forPrinter ? format.paper : held;
    // BeginPage runs at the start of every page with a page count on the stack, which pop removes.
    out << "<< /PageSize [" << sheet.width << ' ' << sheet.height << "] /BeginPage {pop ";
    // On upright paper 612 wide, the turned page's corner comes to (612, 0) and its x axis runs up
    // the sheet.
    if (forPrinter && format.landscape) out << sheet.width << " 0 translate 90 rotate ";
    out << held.left << ' ' << held.bottom << " translate " << format.scale << " dup scale} >> setpagedevice\n";
}

bool PutOnPaper(const std::string& from, const std::string& to, const PMPageFormat& format, bool forPrinter) {
    constexpr std::string_view kEndOfTransmission = "\x04";
    std::ifstream in(from, std::ios::binary);
    std::ofstream out(to, std::ios::binary);
    for (std::string line; std::getline(in, line) && line != kEndOfTransmission;) {
        out << line << '\n';
        // The pages need this line, since the paper is set up right behind it.
        if (line == "%%EndComments") WritePageDevice(out, format, forPrinter);
    }
    // Closing writes what is still buffered, so a full disk shows in the test below.
    out.close();
    return in.is_open() && !in.bad() && out.good();
}

// What the file tells of itself: the title alone, which the interpreter would take with its brackets.
std::string PropertiesOf(const std::string& title) {
    std::string hex = "FEFF";
    // Each UTF-16 unit gives four digits behind the byte order mark: A becomes FEFF0041.
    for (const char16_t unit : UTF16FromUTF8(title))
        for (const int shift : {12, 8, 4, 0})
            hex += "0123456789ABCDEF"[unit >> shift & 15];
    return "[/Title <" + hex + "> /Creator (Umbrane) /DOCINFO pdfmark";
}

bool ConvertToPDF(const std::string& from, const std::string& to, const std::string& title) {
    std::string output; // the interpreter takes a single percent sign for a page number
    for (const char c : to)
        output += c == '%' ? "%%" : std::string(1, c);
    // The image filters are fixed to Flate because the automatic choice may be JPEG, which loses
    // detail.
    return RunProgram({"gs", "-q", "-dSAFER", "-dBATCH", "-dNOPAUSE", "-sDEVICE=pdfwrite", "-dAutoRotatePages=/None",
                       "-dAutoFilterColorImages=false", "-dColorImageFilter=/FlateEncode",
                       "-dAutoFilterGrayImages=false", "-dGrayImageFilter=/FlateEncode", "-dParseDSCComments=false",
                       "-sOutputFile=" + output, "-c", PropertiesOf(title), "-f", from}) == 0;
}

bool PutInPlace(const std::string& from, const std::string& to) {
    const int pages = open(from.c_str(), O_RDONLY | O_CLOEXEC);
    struct stat found {};
    if (pages < 0 || fstat(pages, &found) != 0) return false;
    FileReplacement out(to);
    out.CopyFrom(pages, 0, static_cast<uint64_t>(found.st_size));
    close(pages);
    return out.Commit() == noErr;
}

// A file beside another, for as long as the scope lasts.
struct PassingFile {
    std::string path;
    ~PassingFile() { DeleteFile(path); }
};

PrinterJob JobOf(const PMPageFormat& format, const PMPrintSettings& settings) {
    return {settings.printer, settings.title, format.paper.name, settings.copies};
}

} // namespace

PMRect PMPageFormat::AdjustedPageRect() const {
    const PrintPaper held = AsHeld(*this);
    // At 144 dots per inch and a scale of 0.5, a point of paper takes 144 / 72 / 0.5 = 4 dots, as
    // the page is shrunk again when it is put on paper.
    const double dots = resolution / kPointsPerInch / scale;
    return {0, 0, (held.height - held.top - held.bottom) * dots, (held.width - held.left - held.right) * dots};
}

PMRect PMPageFormat::AdjustedPaperRect() const {
    const PrintPaper held = AsHeld(*this);
    const double dots = resolution / kPointsPerInch / scale;
    // The origin is that of the page rectangle, so margins put the paper's top and left edges at
    // negative places.
    return {-held.top * dots, -held.left * dots, (held.height - held.top) * dots, (held.width - held.left) * dots};
}

bool DeliverPostScript(const std::string& path, const PMPageFormat& format, const PMPrintSettings& settings) {
    using Destination = PMPrintSettings::Destination;
    const bool forPrinter = settings.destination == Destination::printer;
    // Both are deleted on every return, so SubmitToPrinter must be done with its file when it
    // comes back.
    const PassingFile placed{path + ".job"}, converted{path + ".job.pdf"};
    if (!PutOnPaper(path, placed.path, format, forPrinter)) return false;
    switch (settings.destination) {
    case Destination::printer:
        if (DescribePrinter(settings.printer).takesPostScript)
            return SubmitToPrinter(JobOf(format, settings), placed.path, "application/postscript");
        return ConvertToPDF(placed.path, converted.path, settings.title) &&
               SubmitToPrinter(JobOf(format, settings), converted.path, "application/pdf");
    case Destination::postScriptFile:
        return PutInPlace(placed.path, settings.file);
    case Destination::pdfFile:
        return ConvertToPDF(placed.path, converted.path, settings.title) && PutInPlace(converted.path, settings.file);
    case Destination::preview: // the viewer reads it later
        return ConvertToPDF(placed.path, path + ".pdf", settings.title) && OpenWithDesktop(path + ".pdf") == noErr;
    }
    return false;
}

BitmapPage::BitmapPage(const PMPageFormat& format) : format_(format) {
    constexpr double kMostPixels = 4e8;
    const PMRect page = format.AdjustedPageRect();
    // Rect holds 16-bit coordinates, so a longer side cannot be a port. port_ then stays null, and
    // as Deliver uses it unchecked, callers have to ask Port first.
    if (std::max(page.right, page.bottom) <= INT16_MAX && page.right * page.bottom <= kMostPixels)
        port_ = NewPort(static_cast<int>(page.right), static_cast<int>(page.bottom));
}

BitmapPage::~BitmapPage() {
    if (port_) DisposePort(port_);
}

bool BitmapPage::Deliver(const std::string& path, const PMPrintSettings& settings) const {
    Rect bounds;
    GetPortBounds(port_, &bounds);
    const int width = bounds.right, height = bounds.bottom;
    const auto row = [&](int y) {
        return std::span(PortPixels(port_) + ptrdiff_t{y} * PortRowWords(port_), static_cast<size_t>(width));
    };

    const bool forPrinter = settings.destination == PMPrintSettings::Destination::printer;
    if (const PrinterInfo printer = DescribePrinter(forPrinter ? settings.printer : "");
        !printer.takesPostScript && !printer.takesPDF) {
        ImagePixels image;
        image.width = width;
        image.height = height;
        for (int y = 0; y < height; ++y)
            for (const uint32_t pixel : row(y))
                image.pixels.push_back(pixel | 0xFF000000);
        return WritePNG(path, image) && SubmitToPrinter(JobOf(format_, settings), path, "image/png");
    }

    std::ofstream out(path, std::ios::binary);
    // PutOnPaper looks for the EndComments line. One unit becomes a pixel, 0.24 points at 300 dots
    // per inch, and the matrix turns the image over because its rows come from the top down.
    out << "%!PS-Adobe-3.0\n%%Pages: 1\n%%LanguageLevel: 2\n%%EndComments\n%%Page: 1 1\n"
        << kPointsPerInch / format_.resolution << " dup scale\n"
        << width << ' ' << height << " 8 [1 0 0 -1 0 " << height
        << "] currentfile /ASCIIHexDecode filter false 3 colorimage\n";
    std::string line;
    for (int y = 0; y < height; ++y) {
        line.clear();
        int count = 0;
        for (const uint32_t pixel : row(y)) {
            // Six digits from bit 23 down, so the top byte is left out.
            for (int shift = 20; shift >= 0; shift -= 4)
                line += "0123456789ABCDEF"[pixel >> shift & 15];
            if (++count % 32 == 0) line += '\n';
        }
        out << line << '\n';
    }
    // The bracket ends the hexadecimal data for the filter.
    out << ">\nshowpage\n%%EOF\n";
    // DeliverPostScript reads the file by its path, so it has to be complete first.
    out.close();
    return out.good() && DeliverPostScript(path, format_, settings);
}
