/*
 * Keeps a note for each category, the variant that was used last in it, as a small XML file.
 * Writing builds the whole text and replaces the file; reading runs Expat over it, with
 * element_start and element_end filling a Reading. The caller's string is set only when the parse
 * succeeded and the variant was found, so it is unchanged after a false answer, and callers build
 * on that.
 */
#include "Source/BrushLibrary/CategoryData.h"

#include "Platform/Basics/Files.h"
#include "Source/BrushLibrary/XmlMessages.h"
#include "Source/Core/XmlReader.h"

#include <expat.h>
#include <filesystem>
#include <memory>

namespace {

constexpr const char* kRoot = "umbrane-brush-category-data";
constexpr const char* kStatus = "status-parameters";
constexpr const char* kVariant = "current-variant";

// Each byte of a name is written as two letters, "a" for 0 to "p" for 15, so that any name can stand in the file.
std::string as_letters(const std::string& name) {
    std::string letters;
    for (const char c : name) {
        // Unsigned, so that the shift gives 0 to 15 for bytes above 127 too: 0x8A gives 8 and 10,
        // written as "ik".
        const auto byte = static_cast<uint8_t>(c);
        letters += static_cast<char>('a' + (byte >> 4));
        letters += static_cast<char>('a' + (byte & 15));
    }
    return letters;
}

std::string from_letters(std::string_view letters) {
    // The letters "ep" give 16 * 4 + 15 = 79, which is "O". A single letter left at the end is
    // dropped.
    std::string name;
    for (; letters.size() >= 2; letters.remove_prefix(2))
        name += static_cast<char>(16 * (letters[0] - 'a') + (letters[1] - 'a'));
    return name;
}

struct Reading {
    int level = 0; // 1 inside the root
    bool found = false;
    std::string variant;
};

void element_start(void* data, const char* name, const char** attributes) {
    auto& reading = *static_cast<Reading*>(data);
    const std::string_view element = name;
    if (reading.level == 0) {
        reading.level = element == kRoot;
    } else if (reading.level == 1 && element == kStatus && attributes[0]) {
        reading.level = 2;
        // Only the first attribute counts. Expat ends the list with a null, so attributes[0] had
        // to be tested before.
        if (std::string_view(attributes[0]) != kVariant) return;
        reading.variant = from_letters(attributes[1]);
        reading.found = true;
    }
}

void element_end(void* data, const char*) { --static_cast<Reading*>(data)->level; }

} // namespace

std::string category_data(const std::string& variant) {
    return std::string("<?xml version=\"1.0\"?>\n<!-- Umbrane 9 Brush Category Data -->\n<") + kRoot + ">\n\t<" +
           kStatus + "\n\t\t" + kVariant + "=\"" + as_letters(variant) + "\">\n\t</" + kStatus + ">\n</" + kRoot +
           ">\n";
}

bool save_category_data_file(const BrushKeys& brush) {
    const std::string path = compute_category_data_path(brush);
    if (path.empty()) return false;
    const std::string text = category_data(brush.variant);
    return ReplaceFileContents(path, {reinterpret_cast<const uint8_t*>(text.data()), text.size()}) == noErr;
}

bool open_category_data_file(const BrushKeys& category, std::string& variant) {
    enum : int16_t { kMessages = 503, kParserMessage = 0, kNoVariant = 2 };
    const std::string path = compute_category_data_path(category);
    // A category without a file is no error, so the answer is false without a message.
    if (std::error_code error; path.empty() || !std::filesystem::exists(path, error)) return false;
    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser(XML_ParserCreate(nullptr),
                                                                              XML_ParserFree);
    Reading reading;
    const bool read = Tessary::Umbrane::XML::parseXML(parser.get(), TQzStringUTF8::FromUTF8(path), element_start,
                                                      element_end, &reading);
    if (!read || !reading.found) {
        // A file that was read but names no variant has a message of its own. The parser is still
        // needed here, so it is freed only on return.
        show_xml_message(parser.get(), category.category, kMessages, read ? kNoVariant : kParserMessage);
        return false;
    }
    variant = reading.variant;
    return true;
}
