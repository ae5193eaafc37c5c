/*
 * Turns stored names into names to show. A stored text may be a key, which carries a table, an
 * index and possibly a text of its own; getDisplayString looks in the overrides, then in the
 * string lists of the opened names file, then in the interface's string table, with the key's own
 * text as a fallback. CReverseLookup remembers such pairs for the way back. One shared instance
 * holds the file: initInstance reports whether it opened, and shutdown closes it.
 */
#include "Source/Framework/Controls/DisplayNames.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/XmlReader.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Framework/StringTable.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string_view>
#include <utility>

#include <expat.h>

using StringTable = Tessary::Umbrane::Framework::String::Table;

// --- Back from the shown name

void CReverseLookup::add(const unsigned char* display, const unsigned char* stored) {
    // Of two stored names shown alike, the one added last wins.
    names[std::string(TextOf(display))] = TextOf(stored);
}

void CReverseLookup::getKey(const unsigned char* display, unsigned char* stored) const {
    const std::string shown(TextOf(display));
    const auto known = names.find(shown);
    // A name that was never added is taken to be its own key.
    SetPascal(stored, known == names.end() ? shown : known->second);
}

// --- The file of names

static CStringSubstitution* instance = nullptr;

static std::string NamesFile() {
    constexpr int16_t kNames = 4000, kDisplayNames = 3;
    return IndexedString(kNames, kDisplayNames);
}

CStringSubstitution::CStringSubstitution() {
    const ResFileScope current(-1); // an opened file becomes the current one
    if (FSSpec spec; getLocalizedResource(PStr(NamesFile()), &spec))
        file = open_resource_file(&spec, fsRdPerm, true, false);
}

CStringSubstitution::~CStringSubstitution() {
    if (file != -1) CloseResFile(file);
}

CStringSubstitution* CStringSubstitution::getInstance() {
    if (!instance) instance = new CStringSubstitution;
    return instance;
}

bool CStringSubstitution::initInstance() {
    // The constructor tries to open the file, so -1 here means that it wasn't found or couldn't be
    // opened.
    if (getInstance()->file != -1) return true;
    constexpr int16_t kFileUnreadable = 251;
    ParamText(nullptr, nullptr, nullptr, PStr(NamesFile()));
    stop_alert(kFileUnreadable);
    return false;
}

void CStringSubstitution::shutdown() { delete std::exchange(instance, nullptr); }

// --- Keys

namespace {

constexpr std::string_view kKeyStart = "<str t=";
constexpr const char* kKeyFormat = "<str t=%05hd i=%03hd>";
// 7 characters up to the table, 5 digits, 3 characters before the index, 3 digits and the closing
// bracket: 7 + 5 + 3 + 3 + 1.
constexpr size_t kKeyLength = 19;
constexpr size_t kClosingLength = 6; // behind the text that follows a key

std::string EmbeddedText(std::string_view stored) {
    // A text of 29 characters yields the 4 between the key and the closing part. At 25 nothing
    // lies between them, and below 25 the subtraction would wrap.
    if (stored.size() <= kKeyLength + kClosingLength) return {};
    return std::string(stored.substr(kKeyLength, stored.size() - kKeyLength - kClosingLength));
}

} // namespace

bool CStringSubstitution::getTags(const std::string& text, int16_t& table, int16_t& index) {
    // Reading stops after the second number, so an embedded text may follow. table may have been
    // written even when the answer is false.
    return text.starts_with(kKeyStart) && std::sscanf(text.c_str(), kKeyFormat, &table, &index) == 2;
}

bool CStringSubstitution::getEmbeddedString(const char* stored, unsigned char* text) {
    SetPascal(text, EmbeddedText(stored));
    return text[0] != 0;
}

bool CStringSubstitution::getKeyFromLegacyString(const unsigned char* name, int16_t list, unsigned char* key) const {
    key[0] = 0;
    const ResourceHelper names(file, true);
    Str255 entry;
    // GetIndString gives an empty text past the end of the list, which ends the search; an empty
    // entry in the middle would end it too.
    for (int16_t i = 1; GetIndString(entry, list, i), entry[0]; ++i) {
        if (TextOf(entry) != TextOf(name)) continue;
        char text[32];
        // List 4000, entry 3 becomes a key with 04000 and 003, padded with zeros to the fixed
        // length that EmbeddedText counts on.
        std::snprintf(text, sizeof text, kKeyFormat, list, i);
        SetPascal(key, text);
        return true;
    }
    return false;
}

// --- Names to show

std::string CStringSubstitution::EntryText(int16_t table, int16_t index) const {
    const ResourceHelper names(file, true);
    return IndexedString(table, index);
}

// From the lists, then from the texts of the interface. Where neither has it, these answer with the number of the
// entry, which is less than what the stored name itself may say.
bool CStringSubstitution::NameOfEntry(int16_t table, int16_t index, const std::string& otherwise,
                                      std::string& display) const {
    std::string text = EntryText(table, index);
    if (text.empty()) {
        const std::string number = std::to_string(index);
        Str255 known;
        const bool answered =
            StringTable::instance()->getPascalString(known, std::to_wstring(table), std::to_wstring(index));
        if (answered) text = TextOf(known);
        // An answer of "7" for entry 7 is just the number, so the stored name's own text is
        // preferred; without one, the number is shown.
        if (!otherwise.empty() && (!answered || text == number)) text = otherwise;
        // On failure display is left alone, which getDisplayString and
        // CCategoryNameLookupTable::add rely on for their fallbacks.
        if (text.empty()) return false;
    }
    display = text;
    return true;
}

bool CStringSubstitution::getOverrideValue(const std::string& stored, std::string& display) const {
    const auto known = overrides.find(stored);
    if (known == overrides.end()) return false;
    display = known->second;
    return true;
}

bool CStringSubstitution::getDisplayString(const std::string& stored, std::string& display) const {
    if (getOverrideValue(stored, display)) return true;
    int16_t table = 0, index = 0;
    const std::string key = stored; // both may be the same string
    display = key;
    if (!getTags(key, table, index)) return false;
    NameOfEntry(table, index, EmbeddedText(key), display);
    // True means that the text was a key, not that a name was found: without one, display still
    // holds the key itself.
    return true;
}

bool CStringSubstitution::getDisplayString(const unsigned char* stored, unsigned char* display) const {
    std::string name;
    const bool substituted = getDisplayString(std::string(TextOf(stored)), name);
    SetPascal(display, name);
    return substituted;
}

bool CStringSubstitution::getDisplayString(const unsigned char* stored, unsigned char* display,
                                           CReverseLookup& lookup) const {
    const PStr key(TextOf(stored));
    const bool substituted = getDisplayString(key, display);
    lookup.add(display, key);
    return substituted;
}

bool CStringSubstitution::getDisplayString(int16_t table, int16_t index, const std::string& stored,
                                           std::string& display) const {
    std::string name;
    // The stored name wins over the numbers when it is a key or has an override; a plain text
    // falls through to the entry.
    if (!stored.empty() && getDisplayString(stored, name) && !name.empty()) {
        display = name;
        return true;
    }
    return table >= 0 && index >= 0 && NameOfEntry(table, index, {}, display);
}

bool CStringSubstitution::getDisplayString(int16_t table, int16_t index, const unsigned char* stored,
                                           unsigned char* display) const {
    std::string name;
    if (!getDisplayString(table, index, std::string(TextOf(stored)), name)) return false;
    SetPascal(display, name);
    return true;
}

// --- Brush files

bool CStringSubstitution::getSubstitutionIndex(const TQzStringUTF8& path, int16_t& table, int16_t& index) {
    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser(XML_ParserCreate("ISO-8859-1"),
                                                                              XML_ParserFree);
    struct Found {
        XML_Parser parser;
        // -1 marks a number not yet seen; the caller's variables are written only when both were
        // there.
        int16_t table = -1;
        int16_t index = -1;
    } found{parser.get()};
    const auto read = [](void* data, const char* element, const char** attributes) {
        if (element != std::string_view("format-control-parameters")) return;
        auto& numbers = *static_cast<Found*>(data);
        XML_StopParser(numbers.parser, XML_FALSE); // lists ask this of hundreds of files
        for (const char** pair = attributes; *pair; pair += 2) {
            if (numbers.table != -1 && numbers.index != -1) return;
            const std::string_view name = *pair;
            if (name == "substitution-table") numbers.table = static_cast<int16_t>(std::atoi(pair[1]));
            if (name == "substitution-index") numbers.index = static_cast<int16_t>(std::atoi(pair[1]));
        }
    };
    Tessary::Umbrane::XML::parseXML(parser.get(), path, read, nullptr, &found);
    // Stopping the parser early makes Expat report an error, so success is judged by the two
    // numbers.
    if (found.table == -1 || found.index == -1) return false;
    table = found.table;
    index = found.index;
    return true;
}

// Text that is neither a key nor overridden comes back as it was.
std::string display_string(const std::string& stored) {
    std::string shown;
    CStringSubstitution::getInstance()->getDisplayString(stored, shown);
    return shown;
}
