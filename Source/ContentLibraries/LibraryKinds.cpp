/*
 * Answers what is fixed for each kind of library, such as file types, item types, words and
 * default names, and translates file names between scripts and this system. The fixed facts come
 * from one table indexed by the kind, with an empty record for a kind outside it. LibraryPlace
 * turns a name and folder into a path, and its other tests build on that path.
 */
#include "Source/ContentLibraries/LibraryKinds.h"

#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Workspaces/ContentsManager.h"

namespace {

// A zero in a field means that the kind has no such thing; the functions below turn it into 0 or
// an empty string.
struct KindFacts {
    OSType file = 0, item = 0, icon = 'PICT';
    int16_t word_list = 0, word = 0;
    int16_t legacy_names = 0; // a string list
};
// The rows stand in the order of LibraryKind and start at its value 1. A kind added to the enum
// needs its row at the same position, or the kinds after it get each other's facts.
constexpr KindFacts kKinds[] = {
    {'KVPP', 'KVPG', 'KVPI', kTextList, 36, 17500},
    {'KVPF', 'KVKT', 'KVKT', 1, 289, 17600},
    {'KVBL', 'BLKS', 'BLKS', kTextList, 25},
    {'K5SD', 'RECS', 'RECS', kTextList, 28},
    {'PICD', 0, 'PICT', 1, 233, 17601},
    {'KVGZ', 'KVRA', 'KVRI', kTextList, 27, 17503},
    {'KVWZ', 'WEAV', 'KVWI', kTextList, 26, 17504},
    {'KVLZ', 'LITE', 'LITE'},
    {'PATL', 0, 'PICT', 1, 358, 17001},
    {'NOZL', 0, 'PICT', kTextList, 29, 17000},
    {0, 0, 'PICT', kTextList, 135},
    {0, 0, 'PICT', kTextList, 136},
};

KindFacts facts(LibraryKind kind) {
    // Gradients is 6 and so takes index 5, the row of 'KVGZ'. A kind of 0 wraps round to a huge
    // index, fails the range test and gets the empty record.
    const auto index = static_cast<size_t>(kind) - 1;
    return index < std::size(kKinds) ? kKinds[index] : KindFacts{};
}

// The names of one library's file: in scripts, and here.
struct NamePair {
    std::string script, own;
};

std::string default_name(ContentType type, PlatformType platform) {
    Str255 name = {};
    ContentsManager::GetDefaultFileName(name, type, platform);
    return std::string(TextOf(name));
}

std::vector<NamePair> name_pairs(LibraryKind kind) {
    if (kind == LibraryKind::Portfolio)
        return {{default_name(ContentType::ImagePortfolio, PlatformType::Common),
                 default_name(ContentType::ImagePortfolio, PlatformType::Own)}};
    // Entries of the list of file names: that of scripts, then ours.
    constexpr int16_t kFileNames = 3;
    // Each pair takes two entries, and last is the second entry of the final pair. Weaves run from
    // 34 to 37 and give the pairs 34 with 35 and 36 with 37; papers run from 80 to 105 and give
    // thirteen.
    constexpr struct {
        LibraryKind kind;
        int16_t first, last;
    } kEntries[] = {{LibraryKind::Gradients, 32, 33},
                    {LibraryKind::Weaves, 34, 37},
                    {LibraryKind::Patterns, 39, 40},
                    {LibraryKind::Nozzles, 41, 42},
                    {LibraryKind::Papers, 80, 105}};
    std::vector<NamePair> pairs;
    for (const auto& entries : kEntries)
        for (int16_t i = entries.first; entries.kind == kind && i < entries.last; i += 2) {
            NamePair pair{IndexedString(kFileNames, i), IndexedString(kFileNames, static_cast<int16_t>(i + 1))};
            // A pair with one half missing is left out, so that an empty name never matches and a
            // name is never translated into nothing.
            if (!pair.script.empty() && !pair.own.empty()) pairs.push_back(std::move(pair));
        }
    return pairs;
}

} // namespace

OSType get_library_ostype(LibraryKind kind) { return facts(kind).file; }
OSType get_library_item_ostype(LibraryKind kind) { return facts(kind).item; }
OSType get_library_item_icon_ostype(LibraryKind kind) { return facts(kind).icon; }

std::string get_library_item_str(LibraryKind kind) {
    const KindFacts known = facts(kind);
    return known.word ? IndexedString(known.word_list, known.word) : std::string();
}

// Selections, scripts, lighting and the two brush kinds are not in the list and get an empty name.
std::string default_library_name(LibraryKind kind) {
    using enum LibraryKind;
    constexpr std::pair<LibraryKind, ContentType> kFiles[] = {
        {Papers, ContentType::Papers},       {Looks, ContentType::BrushLooks}, {Portfolio, ContentType::ImagePortfolio},
        {Gradients, ContentType::Gradients}, {Weaves, ContentType::Weaves},    {Patterns, ContentType::Patterns},
        {Nozzles, ContentType::Nozzles},
    };
    for (const auto& [of_kind, content] : kFiles)
        if (of_kind == kind) return ContentsManager::DefaultFileName(content);
    return {};
}

LibraryPlace LibraryPlace::of(const FSSpec& file) { return {std::string(TextOf(file.name)), file.vRefNum, file.parID}; }

std::string LibraryPlace::path() const {
    return FileNameFromMacRoman(name).empty() ? std::string() : PathFromParts(vRefNum, dirID, PStr(name));
}

bool LibraryPlace::exists() const {
    FSRef file;
    const std::string whole = path();
    // An empty path means that the name was refused, and counts as a file that does not exist.
    return !whole.empty() && RefFromPath(whole, &file) == noErr;
}

// Compares the beginning of the path with the folder of what ships, so deeper folders count as
// well. Before the contents are initialized the answer is false.
bool LibraryPlace::is_shipped() const {
    const ContentsManager& contents = *ContentsManager::GetInstance();
    return contents.IsInitialized() && path().starts_with(contents.PathOf(ContentDomain::Resources, ""));
}

// A name that matches no pair comes back unchanged, which lets scripts refer to libraries of the
// user's own.
std::string library_name_from_script(LibraryKind kind, const std::string& name) {
    if (kind == LibraryKind::Gradients || kind == LibraryKind::Weaves) {
        // Older versions kept both among the settings or the presets.
        const std::string standard = default_library_name(kind);
        if (name == standard || name == default_name(ContentType::Settings, PlatformType::Own) ||
            name == default_name(ContentType::Presets, PlatformType::Common))
            return standard;
    }
    const std::vector<NamePair> pairs = name_pairs(kind);
    const auto found = std::ranges::find(pairs, name, &NamePair::script);
    return found == pairs.end() ? name : found->own;
}

// The reverse of library_name_from_script for the listed pairs. The settings and presets names
// accepted there have become the standard name, so they come back as that library's script name.
std::string library_name_for_script(LibraryKind kind, const std::string& name) {
    std::string converted = name;
    for (const NamePair& pair : name_pairs(kind))
        if (converted == pair.own) converted = pair.script;
    return converted;
}

std::string legacy_item_key(LibraryKind kind, const std::string& name) {
    // Starts out empty, and stays so for kinds without a list of legacy names, such as looks and
    // scripts.
    Str255 key = {};
    const int16_t list = facts(kind).legacy_names;
    if (list) CStringSubstitution::getInstance()->getKeyFromLegacyString(PStr(name), list, key);
    return std::string(TextOf(key));
}

void library_alert(LibraryMessage message) {
    constexpr int16_t kLibraryMessages = 1900;
    // The value of the enum is passed on as the number of the message, so renumbering
    // LibraryMessage changes what is shown.
    stop_alert(kLibraryMessages, static_cast<int16_t>(message), nullptr);
}
