/*
 * Answers lookups of interface texts from one shared table, built on the first call of instance
 * from an XML file. Expat calls XMLTagStart at each opening tag, and ParserData carries the
 * current category from one call to the next. Lookups that find nothing fall back to the key.
 */
#include "Source/Framework/StringTable.h"

#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/XmlReader.h"
#include "Source/Workspaces/ContentsManager.h"

#include <expat.h>
#include <string_view>
#include <utility>

namespace Tessary::Umbrane::Framework::String {

static Table* table = nullptr;

Table* Table::instance() {
    if (table) return table;
    // Set before the load, so a table without its file stays in use and its lookups give back
    // their keys.
    table = new Table;
    const ContentsManager& contents = *ContentsManager::GetInstance();
    if (!contents.IsInitialized()) return table;
    const FSRef layouts = contents.GetFSRef(ContentDomain::Layouts);
    TQzStringUTF8 path;
    if (GetPathFromFSRef(path, &layouts, std::string("StringData.xml"), false)) table->load(path);
    return table;
}

// Ends the life of the texts too, so references from getString must not be kept past this call. A
// later instance builds a new table.
void Table::finalize() { delete std::exchange(table, nullptr); }

const std::wstring& Table::getString(const std::wstring& category, const std::wstring& key) const {
    const auto texts = categories.find(category);
    if (texts == categories.end()) return key;
    const auto text = texts->second.find(key);
    return text == texts->second.end() ? key : text->second;
}

std::wstring Table::getString(const std::wstring& reference) const {
    const size_t bar = reference.find(L'|');
    // The first bar splits, so "A|B|C" asks category "A" for "B|C". The result is a copy because a
    // fallback would refer to the temporary key.
    return bar == reference.npos ? reference : getString(reference.substr(0, bar), reference.substr(bar + 1));
}

std::wstring Table::getString(const std::string& reference) const { return getString(mb_to_w(reference)); }

bool Table::getPascalString(unsigned char* out, const std::wstring& category, const std::wstring& key) const {
    return TQzStringUTF8(getString(category, key)).ToPPtr(out);
}

// --- Reading

struct Table::ParserData {
    Table& table;
    Category* category = nullptr; // that of the last category element; strings need not lie inside it
};

void Table::XMLTagStart(void* parserData, const char* name, const char** attributes) {
    auto& data = *static_cast<ParserData*>(parserData);
    const auto attribute = [&](std::string_view wanted) {
        for (const char** pair = attributes; *pair; pair += 2)
            if (*pair == wanted) return utf8_to_w(pair[1]);
        return std::wstring();
    };
    const std::wstring key = attribute("key");
    if (key.empty()) return;
    if (name == std::string_view("category")) {
        // Map nodes stay where they are, so this pointer survives the adding of further
        // categories. A category that comes twice is continued.
        data.category = &data.table.categories[key];
    } else if (name == std::string_view("string") && data.category) {
        // An empty value is left out, so its lookup yields the key; of two values for one key the
        // later wins.
        if (std::wstring value = attribute("value"); !value.empty()) (*data.category)[key] = std::move(value);
    }
}

bool Table::load(const TQzStringUTF8& path) {
    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser(XML_ParserCreate("UTF-8"),
                                                                              XML_ParserFree);
    ParserData data{*this};
    return parser && XML::parseXML(parser.get(), path, XMLTagStart, nullptr, &data);
}

} // namespace Tessary::Umbrane::Framework::String
