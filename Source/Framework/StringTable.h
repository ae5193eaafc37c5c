// The texts of the interface, by category and key.
#pragma once

#include "Source/Core/Qz/UnicodeString.h"

#include <map>
#include <string>

namespace Tessary::Umbrane::Framework::String {

class Table {
public:
    // Made on first use, from the file in the layout folder; finalize forgets it.
    static Table* instance();
    static void finalize();

    // The key itself when there is no such text. Both may give back the argument.
    const std::wstring& getString(const std::wstring& category, const std::wstring& key) const;
    // "Category|key", as layouts write it; a text without a bar is itself.
    std::wstring getString(const std::wstring& reference) const;
    std::wstring getString(const std::string& reference) const;
    // Into 256 bytes, in the system's encoding; false when the text can't be said in it.
    bool getPascalString(unsigned char* out, const std::wstring& category, const std::wstring& key) const;

    // Adds the texts of a file; false when it isn't read to its end.
    bool load(const TQzStringUTF8& path);

private:
    using Category = std::map<std::wstring, std::wstring>;
    struct ParserData;
    static void XMLTagStart(void* parserData, const char* name, const char** attributes);

    std::map<std::wstring, Category> categories;
};

} // namespace Tessary::Umbrane::Framework::String
