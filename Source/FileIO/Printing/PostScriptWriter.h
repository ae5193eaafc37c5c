// Collects the PostScript of one print run in a temporary file.
#pragma once

#include <cstdint>
#include <fstream>
#include <string>
#include <string_view>

struct PMPageFormat;
struct PMPrintSettings;

// Every call that answers is false without an open file.
class IPSWriter {
public:
    virtual ~IPSWriter() = default;

    virtual bool StartPSFile(std::string_view title) = 0;
    // The printable area in points. Definitions for all pages go between the two, while FormingPrologue says so.
    virtual bool StartPageHeader(int16_t width, int16_t height) = 0;
    virtual bool EndPageHeader() = 0; // the page then counts from its top left corner, downwards
    virtual bool EndPage() = 0;
    virtual bool FinalizePSFile() = 0; // false also when something could not be written
    virtual bool FormingPrologue() const = 0;
    virtual void PS(std::string_view text) = 0;
};

class PSWriter : public IPSWriter {
public:
    PSWriter();

    bool StartPSFile(std::string_view title) override;
    bool StartPageHeader(int16_t width, int16_t height) override;
    bool EndPageHeader() override;
    bool EndPage() override;
    bool FinalizePSFile() override;
    bool FormingPrologue() const override { return forming_prologue; }
    void PS(std::string_view text) override { file << text; }

    const std::string& Path() const { return path; }
    bool PrintFile(const PMPageFormat& format, const PMPrintSettings& settings) const;

private:
    std::string path;
    std::ofstream file;
    int32_t page_count = 0;
    bool forming_prologue = false;
};

// Five names in the user's private folder, taken in turn; what had the name goes, and all go when the program ends.
class TempPSFiles {
public:
    static std::string GetTempFileName();

private:
    ~TempPSFiles();
    std::string Next();

    std::string folder;
    int32_t counter = 1;
};

// A text from outside as it may stand between parentheses or in a comment.
std::string postscript_text(std::string_view text);
// What the page's own lettering prints, which has the letters of western languages.
std::string postscript_label(std::string_view utf8);
