/*
 * Builds a PostScript file with its structuring comments, page by page, and hands it on for
 * printing. The order is StartPSFile, then StartPageHeader, EndPageHeader and EndPage for each
 * page, then FinalizePSFile, and PrintFile last, as it passes on only the path. The text functions
 * escape what comes from outside, so that it can't end a string or a comment early.
 */
#include "Source/FileIO/Printing/PostScriptWriter.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "Platform/Printing/Jobs.h"

namespace {
constexpr int kTempFiles = 5;
}

std::string TempPSFiles::GetTempFileName() {
    static TempPSFiles files;
    files.folder = FolderPath(kTemporaryFolderType);
    return files.Next();
}

// Makes a name free by removing what had it. The first is ps_print1 and the fifth ps_print0; the
// sixth call takes ps_print1 again and deletes that file.
std::string TempPSFiles::Next() {
    const std::string path = folder + "/ps_print" + std::to_string(counter++ % kTempFiles) + ".ps";
    for (const std::string& old : {path, path + ".pdf"}) // the second was for a viewer
        std::remove(old.c_str());
    return path;
}

// Five calls meet each remainder once, wherever the counter stands.
TempPSFiles::~TempPSFiles() {
    for (int i = 0; i < kTempFiles; ++i)
        Next();
}

std::string postscript_text(std::string_view text) {
    constexpr size_t kLongest = 120; // lines of comments have at most 255 characters
    std::string safe;
    for (const char c : text) {
        const auto code = static_cast<uint8_t>(c);
        // Looked at before a character is added, so no escape is cut in half.
        if (safe.size() >= kLongest) break;
        if (code < ' ') continue;
        // A byte beyond '~' becomes a backslash and three octal digits: 0xE9 gives 351.
        if (c == '(' || c == ')' || c == '\\' || code > '~') safe += '\\';
        if (code <= '~')
            safe += c;
        else
            for (const int shift : {6, 3, 0})
                safe += static_cast<char>('0' + (code >> shift & 7));
    }
    return safe;
}

std::string postscript_label(std::string_view utf8) {
    // What the lettering has from place 128 on.
    constexpr std::u32string_view kBesideLatin =
        U"\u20AC\uFB01\u201A\u0192\u201E\u2026\u2020\u2021\u02C6\u2030\u0160\u2039\u0152\uFB02\u017D\u0131"
        U"\u2044\u2018\u2019\u201C\u201D\u2022\u2013\u2014\u02DC\u2122\u0161\u203A\u0153\u2212\u017E\u0178";
    std::string latin;
    for (const char32_t c : UTF32FromUTF8(utf8)) {
        // The euro sign is found at 0 and becomes 128; an e with an acute accent isn't found and
        // keeps its 0xE9.
        const size_t place = kBesideLatin.find(c);
        latin += static_cast<char>(place != kBesideLatin.npos ? 128 + place : c < 0x100 ? c : '?');
    }
    return postscript_text(latin);
}

PSWriter::PSWriter() : path(TempPSFiles::GetTempFileName()) {}

bool PSWriter::StartPSFile(std::string_view title) {
    file.open(path, std::ios::binary);
    if (!file.is_open()) return false;
    DateTimeRec now;
    GetTime(&now);
    file << "%!PS-Adobe-3.0\n%%Pages: (atend)\n%APL_DSC_Encoding: UTF8\n"
         << "%%Title: (" << postscript_text(title) << ")\n%%Creator: (Tessary Umbrane)\n"
         << "%%CreationDate: (" << now.day << '/' << now.month << '/' << now.year << ' ' << now.hour << ':'
         << now.minute << ':' << now.second << ")\n"
         << "%%For: (Printer Printing)\n%%DocumentData: Clean7Bit\n%%LanguageLevel: 2\n%%EndComments\n";
    return true;
}

bool PSWriter::StartPageHeader(int16_t width, int16_t height) {
    if (!file.is_open()) return false;
    // Only the first page carries the prologue, and later pages use its definitions.
    forming_prologue = ++page_count == 1;
    if (forming_prologue) file << "%%BeginProlog\n/pagewidth " << width << " def /pageheight " << height << " def\n";
    return true;
}

bool PSWriter::EndPageHeader() {
    if (!file.is_open()) return false;
    if (std::exchange(forming_prologue, false)) file << "%%EndProlog\n";
    // The gsave is undone by the grestore of EndPage, so the two must come in pairs.
    file << "%%BeginSetup\n%%EndSetup\n%%Page: " << page_count << ' ' << page_count
         << "\n%%BeginPageSetup\n%%EndPageSetup\ngsave 0 pageheight translate 1 -1 scale\n";
    return true;
}

bool PSWriter::EndPage() {
    file << "grestore\nshowpage\n";
    return file.is_open();
}

bool PSWriter::FinalizePSFile() {
    if (!file.is_open()) return false;
    file << "%%Trailer\n%%Pages: " << page_count << "\n%%EOF\n\x04";
    file.close();
    // Errors of earlier writes stay in the stream, so this one look covers the whole file, with
    // the flush at closing.
    return file.good();
}

bool PSWriter::PrintFile(const PMPageFormat& format, const PMPrintSettings& settings) const {
    return DeliverPostScript(path, format, settings);
}
