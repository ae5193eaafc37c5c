/*
 * Maps category keys to shown names in two tables: names, filled by load or add, and overrides,
 * set through setName. getName asks overrides first, while getKey searches names alone. load
 * clears names but leaves overrides, so names given by the user outlive a change of library.
 */
#include "Source/Framework/Controls/CategoryNames.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Source/Framework/Controls/DisplayNames.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>
#include <vector>

CCategoryNameLookupTable* CCategoryNameLookupTable::getInstance() {
    static CCategoryNameLookupTable table;
    return &table;
}

bool CCategoryNameLookupTable::getName(const unsigned char* key, unsigned char* name) const {
    const std::string wanted(TextOf(key));
    for (const auto* table : {&overrides, &names})
        if (const auto known = table->find(wanted); known != table->end()) {
            SetPascal(name, known->second);
            return true;
        }
    SetPascal(name, wanted);
    return false;
}

bool CCategoryNameLookupTable::getKey(const unsigned char* name, unsigned char* key) const {
    // The map is sorted by key, so this scans it, and of two categories with the same name the one
    // with the lower key wins.
    const auto known = std::ranges::find(names, TextOf(name), [](const auto& entry) { return entry.second; });
    SetPascal(key, known == names.end() ? std::string() : known->first);
    return known != names.end();
}

void CCategoryNameLookupTable::setName(const unsigned char* key, const unsigned char* name) {
    overrides[std::string(TextOf(key))] = TextOf(name);
}

void CCategoryNameLookupTable::add(int16_t table, int16_t index, const char* key) {
    // The key stays as the name if getDisplayString finds none, since it then leaves its result
    // alone.
    std::string name = key;
    CStringSubstitution::getInstance()->getDisplayString(table, index, key, name);
    names[key] = name;
}

// --- Reading

namespace {

// The pieces between double quotes; a run of quotes counts as one.
std::vector<std::string> CutAtQuotes(const std::string& line) {
    std::vector<std::string> pieces;
    size_t start = line.find_first_not_of('"');
    while (start != line.npos) {
        const size_t end = line.find('"', start);
        pieces.push_back(line.substr(start, end - start));
        start = line.find_first_not_of('"', end);
    }
    return pieces;
}

int16_t NumberIn(const std::string& text) { return static_cast<int16_t>(std::atoi(text.c_str())); }

} // namespace

void CCategoryNameLookupTable::load(const TQzStringUTF8& path) {
    constexpr size_t kLongestLine = 511;
    constexpr size_t kLongestKey = 255;
    names.clear();
    std::string file = path.UTF8();
    // "Lib/" and "Lib" both lead to "Lib.xml", beside the folder.
    if (file.ends_with('/')) file.pop_back();
    std::vector<uint8_t> contents;
    if (ReadFile(file + ".xml", &contents) != noErr) return;

    std::istringstream lines(std::string(contents.begin(), contents.end()));
    std::string line;
    if (!std::getline(lines, line) || line.find("<brush-category-lookup>") == line.npos) return;
    while (std::getline(lines, line)) {
        const bool whole = line.size() <= kLongestLine;
        const std::vector<std::string> pieces = CutAtQuotes(line.substr(0, kLongestLine));
        // In a line with table="4" index="2" key="Oils" the values are pieces 1, 3 and 5; the
        // words between them aren't checked. The first line with fewer pieces, such as a closing
        // one, ends the reading.
        if (pieces.size() < 6) return;
        const int16_t table = NumberIn(pieces[1]), index = NumberIn(pieces[3]);
        if (table < 1 || index < 1) return;
        add(table, index, pieces[5].substr(0, kLongestKey).c_str());
        // A line cut at 511 characters still gives its entry, then reading stops; the names read
        // so far stay.
        if (!whole) return;
    }
}
