/*
 * Compares files with digests that are stored as named resources, and renews the one digest that
 * lies in the user's settings. Matches makes each comparison; its callers choose the resource file
 * and the name of the key. The checks of many files list what is on disk and then look for a key
 * to each file, so an added XML file without one fails them. Those that go through ContentsManager
 * need it initialized, as it throws before that.
 */
#include "Source/Workspaces/ContentDigests.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/Digest.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Program/Preferences.h"
#include "Source/Workspaces/ContentsManager.h"

#include <algorithm>
#include <filesystem>

namespace {

constexpr ResType kKey = 'PKEY';
constexpr size_t kDigestSize = 16;

bool Matches(const std::string& path, ConstStr255Param key, int16_t file, int32_t stride) {
    if (path.empty() || file == -1) return false;
    const OwnedHandle digest(create_key_from_file(path.c_str(), stride));
    // Get1NamedResource searches the current resource file alone, so this helper must come before
    // it and live until the stored bytes are compared.
    const ResourceHelper keys(file, true);
    const Handle stored = Get1NamedResource(kKey, key);
    if (!digest || HandleBytes(stored).size() < kDigestSize) return false;
    // Both lengths count here: a stored key of 20 bytes is cut to 16, but a computed digest of 20
    // would not be equal.
    return std::ranges::equal(HandleBytes(digest.get()), HandleBytes(stored).first(kDigestSize));
}

int16_t KeysFile() { return ContentsManager::GetInstance()->GetUmbraneKeys()->GetFRefNum(); }

bool AllMatch(const std::vector<KeyedFile>& files) {
    // Stops at the first file that fails; an empty list passes.
    return std::ranges::all_of(files,
                               [](const KeyedFile& file) { return Matches(file.path, PStr(file.key), KeysFile(), 0); });
}

bool IsXML(const FolderEntry& entry) {
    // The extension comes with its dot: "Pen.Xml" gives ".Xml", then ".XML". A file named just
    // ".xml" has none and is left out.
    std::string extension = std::filesystem::path(entry.name).extension().string();
    std::ranges::transform(extension, extension.begin(), [](char c) { return static_cast<char>(ToUpper(c)); });
    return !entry.isFolder && extension == ".XML";
}

std::vector<FolderEntry> EntriesOf(const std::string& folder) {
    std::vector<FolderEntry> entries;
    ListFolder(folder, &entries);
    return entries;
}

} // namespace

std::vector<KeyedFile> LayoutFiles(const std::string& folder) {
    std::vector<KeyedFile> files;
    for (const FolderEntry& entry : EntriesOf(folder)) {
        const TQzStringUTF8 name = TQzStringUTF8::FromUTF8(entry.name);
        // Texts may be changed.
        if (!IsXML(entry) || name.IsEqualNotCaseSensitive(std::string("StringData.xml"))) continue;
        files.push_back({MacRomanFromUTF8(entry.name), folder + '/' + entry.name});
    }
    return files;
}

std::vector<KeyedFile> VariantFiles(const std::string& library) {
    std::vector<KeyedFile> files;
    for (const FolderEntry& category : EntriesOf(library)) {
        if (!category.isFolder) continue;
        // With category "Pens" and file "Flat.xml" the key is "Pens_Flat.xml", so that equal names
        // in two categories stay apart.
        const std::string folder = library + '/' + category.name;
        for (const FolderEntry& variant : EntriesOf(folder))
            if (IsXML(variant))
                files.push_back({MacRomanFromUTF8(category.name + '_' + variant.name), folder + '/' + variant.name});
    }
    return files;
}

bool CheckFileKey(const unsigned char* name, const FSRef* file, int32_t stride) {
    return Matches(PathFromRef(*file), name, KeysFile(), stride);
}

bool say_content_damaged() {
    constexpr int16_t kContentDamaged = 220;
    stop_alert(kTextList, kContentDamaged, nullptr);
    return false;
}

bool CheckUIFrameworkKeys() {
    return AllMatch(LayoutFiles(PathFromRef(ContentsManager::GetInstance()->GetFSRef(ContentDomain::Layouts))));
}

bool CheckBrushKeys() {
    const std::string brushes =
        ContentsManager::GetInstance()->PathOf(ContentDomain::Resources, ContentType::BrushesFolder);
    return AllMatch(
        VariantFiles(brushes + '/' + UTF8FromMacRoman(ContentsManager::DefaultFileName(ContentType::BrushLibrary))));
}

bool CheckTrackerKey(const TQzStringUTF8& path, const TQzStringUTF8& keyName) {
    Str255 key;
    if (FSRef file; RefFromPath(path.UTF8(), &file) != noErr) return true;
    return keyName.ToPPtr(key) && Matches(path.UTF8(), key, SettingsFile(), 0);
}

void SaveTrackerKey(const TQzStringUTF8& path, const TQzStringUTF8& keyName) {
    Str255 key;
    const int16_t settings = SettingsFile();
    if (settings == -1 || !keyName.ToPPtr(key)) return;
    {
        const ResourceHelper current(settings, true);
        // The old key goes first, so that the new one doesn't come to lie beside it. It goes even
        // when no new digest can be made.
        if (const Handle old = Get1NamedResource(kKey, key)) DestroyResourceAndHandle(old);
    }
    if (Handle digest = create_key_from_file(path.UTF8().c_str(), 0)) {
        int16_t id = -1;
        // Once added, the handle belongs to the resource file; only after a failure must it be
        // freed here.
        if (!add_resource(settings, digest, kKey, id, key, false)) DisposeHandle(digest);
    }
    UpdateResFile(settings);
}
