/*
 * Turns an old library, a single file of resources, into a folder of categories and variants as
 * the rest of the program reads them. The user picks the file, and import_brush_library builds
 * everything under a hidden name, then renames it, so a library is listed complete or not at all.
 * A variant's record goes through BrushDefinition::open_resource, which assure_variant also uses
 * for a single record. An empty name as result means that the user cancelled or the import failed.
 */
#include "Source/BrushLibrary/OldLibraryImport.h"

#include "Platform/Basics/FileReplacement.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Drawing/Images.h"
#include "Source/BrushLibrary/BrushFields.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/CategoryData.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Source/ContentLibraries/LibraryKinds.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/FileDialogs.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/PluginHost/PluginBrushes.h"
#include "Source/strokes/BrushStartUp.h"

#include <cstring>
#include <filesystem>

namespace fs = std::filesystem;

namespace {

// Places in the record of a variant.
enum : size_t {
    // Three 4-byte numbers at 230, 234 and 238, which end where the layer plug-in begins.
    kColorJitter = 230, // hue, saturation, value
    kLayerPlugin = 242,
    kBrushPlugin = 322,
    kFlags = 450,
    // A Pascal string: its length is here and its text starts at kShortest.
    kName = 452,
    kShortest = 453
};
constexpr uint16_t kCurrentVariant = 1, kUsesPlugin = 0x100;

template <typename T>
T number_at(std::span<const uint8_t> record, size_t place) {
    // Copied because a place in a record need not be aligned for T. The caller must have checked
    // that the record reaches that far.
    T value;
    std::memcpy(&value, &record[place], sizeof value);
    return value;
}

// A plug-in's identifier, resource type and private data follow each other.
void take_plugin(const uint8_t* from, Str31& identifier, OSType& type, uint8_t* data) {
    // Reads 68 bytes from `from`. The later plug-in starts at 322 and so ends at 390, before the
    // flags.
    constexpr size_t kType = 32, kData = 36, kDataSize = 32;
    SetPascal(identifier, TextOf(from).substr(0, 31), 31);
    std::memcpy(&type, from + kType, sizeof type);
    std::memcpy(data, from + kData, kDataSize);
}

std::span<const uint8_t> data_of(Handle resource) {
    // A resource that isn't there becomes empty data, which the importers take as nothing to do.
    return resource ? HandleBytes(resource) : std::span<const uint8_t>();
}

// Names of files may not hold everything that names of resources could.
std::string file_name(std::string_view name) {
    // "Wet/Dry" becomes "Wet-Dry", since a slash would start another folder.
    std::string cleaned(name.substr(0, 55));
    std::ranges::replace(cleaned, '/', '-');
    return cleaned;
}

std::string variant_name(std::string_view name) {
    const std::string cleaned = file_name(name);
    // The text is cut to 54, so that with the dash it keeps within the 55 of file_name.
    return can_name_variant(cleaned) ? cleaned : '-' + cleaned.substr(0, 54);
}

std::string free_library_name(const std::string& file) {
    constexpr size_t kLongest = 63;
    const std::string base = convert_library_file_name_to_directory_name(file);
    std::string name = base;
    std::error_code error;
    for (int i = 1; fs::exists(compute_library_path(name, ContentDomain::User), error); ++i) {
        const std::string number = ' ' + std::to_string(i);
        // Built from the base again each time, so numbers don't pile up: "Oils", "Oils 1", "Oils
        // 2". The base is shortened to keep a numbered name within 63; for " 1" that leaves it 61.
        name = base.substr(0, kLongest - number.size()) + number;
    }
    return name;
}

bool import_variant(std::span<const uint8_t> record, const BrushKeys& brush, VariantFile file) {
    BrushDefinition definition;
    definition.open_resource(record, brush.variant);
    SelectorDataCache::finalize();
    return save_variant_file(definition, compute_variant_path(brush, file, ContentDomain::User));
}

bool import_pen_picture(std::span<const uint8_t> data, const BrushKeys& brush) {
    constexpr size_t kPixels = 20;
    // Data that is too short or has no pixels counts as no picture and gives true. False is kept
    // for a file that couldn't be written, since import_brush_library takes it as a sign of a full
    // disk.
    if (data.size() < kPixels) return true;
    const size_t rows = number_at<uint16_t>(data, 0), columns = number_at<uint16_t>(data, 2);
    // One byte for a pixel after a header of 20: 30 rows of 40 need 1220 bytes. What follows them
    // is ignored.
    if (rows == 0 || columns == 0 || data.size() - kPixels < rows * columns) return true;
    return ReplaceFileContents(compute_variant_path(brush, VariantFile::PenPicture, ContentDomain::User),
                               encode_pen_picture(data.subspan(kPixels, rows * columns), static_cast<int>(columns))) ==
           noErr;
}

bool import_icon(std::span<const uint8_t> data, const std::string& path) {
    constexpr size_t kPixels = 8;
    if (data.size() < kPixels || path.empty()) return true;
    const auto side = [&](size_t from, size_t to) {
        return number_at<int16_t>(data, to) - number_at<int16_t>(data, from);
    };
    // The header is a rectangle as top, left, bottom, right. Pixels take four bytes, so a side of
    // 30 needs 8 + 3600 bytes.
    ImagePixels icon{.width = side(2, 6), .height = side(0, 4)};
    if (icon.width <= 0 || icon.height <= 0) return true;
    const size_t count = static_cast<size_t>(icon.width) * icon.height;
    if (data.size() - kPixels < count * 4) return true;
    icon.pixels.resize(count);
    std::memcpy(icon.pixels.data(), &data[kPixels], icon.pixels.size() * 4);
    return WriteJPEG(path, icon);
}

// Calls use(resource, id, name) for all resources of a type in the current file.
template <typename Use>
void for_all_resources(ResType type, Use use) {
    // Resources are counted from 1. These calls look only in the current file, so the caller must
    // have made it so.
    for (int16_t i = 1; i <= Count1Resources(type); ++i) {
        const Handle resource = Get1IndResource(type, i);
        if (!resource) continue;
        int16_t id = 0;
        Str255 name = {};
        GetResInfo(resource, &id, nullptr, name);
        use(data_of(resource), id, file_name(TextOf(name)));
    }
}

} // namespace

void BrushDefinition::open_resource(std::span<const uint8_t> record, const std::string& name) {
    // Defaults go in first, so that values from the record replace them and not the other way
    // round.
    for (const BrushField& field : brush_fields()) // old records lack some
        if (field.missing != BrushField::Required) set_missing_field(*this, field);
    convert_unaligned_to_aligned(record, *this);
    SetPascal(variant_name, name, 63);
    // Plug-ins and jitter are read only when the record reaches past its flags, 452 bytes.
    if (record.size() < kFlags + 2) return;
    take_plugin(&record[kLayerPlugin], pf_identifier, pf_res_type, pf_private_data);
    take_plugin(&record[kBrushPlugin], identifier, res_type, private_data);
    // The identifier must have been taken before this. Its first byte is its length, so an empty
    // one sets no type.
    if (number_at<uint16_t>(record, kFlags) & kUsesPlugin && identifier[0]) set_brush_type(identifier, this);
    size_t place = kColorJitter;
    // Fixed holds 65536ths: 32768 becomes 0.5.
    for (float* jitter : {&h_jitter, &s_jitter, &v_jitter}) {
        *jitter = static_cast<float>(number_at<Fixed>(record, place)) / 65536;
        place += 4;
    }
}

bool assure_variant(const BrushKeys& brush, std::span<const uint8_t> record) {
    // A variant that is already there is left as it is, and the record isn't read.
    if (test_variant_exists(brush)) return true;
    const std::string folder = compute_category_path(brush, ContentDomain::User);
    if (folder.empty()) return false;
    std::error_code error;
    fs::create_directories(folder, error);
    return import_variant(record, brush, VariantFile::Definition);
}

std::string import_brush_library(const FSSpec& file) {
    const int16_t resources = FSpOpenResFile(&file, fsRdPerm);
    if (resources == -1) return library_alert(LibraryMessage::DamagedLibrary), std::string();
    const std::string library = kReplacementPrefix + std::string("library"), // which no list shows
        unfinished = compute_library_path(library, ContentDomain::User);
    std::error_code error;
    // Clears what an import that broke off may have left, or its brushes would end up in this
    // library.
    fs::remove_all(unfinished, error);
    bool fits = true; // half a library would open from then on
    {
        const ResFileScope current(resources);
        fs::create_directories(unfinished, error);
        for_all_resources('KVVG', [&](std::span<const uint8_t> record, int16_t id, const std::string& category) {
            // The length byte must be there before it can be read. A name of 12 then needs 465
            // bytes in all; shorter records are passed over.
            if (record.size() < kShortest || record.size() < kShortest + record[kName]) return;
            const BrushKeys brush{library, category, variant_name(TextOf(&record[kName]))};
            if (compute_variant_path(brush, VariantFile::Definition, ContentDomain::User).empty()) return;
            fs::create_directories(compute_category_path(brush, ContentDomain::User), error);
            // The category's folder has been made just above. Of its variants, only one flagged as
            // current is passed on here.
            if (number_at<uint16_t>(record, kFlags) & kCurrentVariant) save_category_data_file(brush);
            // One failure is remembered, yet the remaining brushes are still imported.
            fits &= import_variant(record, brush, VariantFile::Definition);
            // The cached version and the pen picture have the same resource id as the variant they
            // belong to.
            if (const auto cached = data_of(Get1Resource('BCVG', id)); !cached.empty())
                fits &= import_variant(cached, brush, VariantFile::Cached);
            fits &= import_pen_picture(data_of(Get1Resource('PPIC', id)), brush);
        });
        for_all_resources('KVBI', [&](std::span<const uint8_t> icon, int16_t, const std::string& category) {
            fits &= import_icon(icon, compute_category_icon_path({library, category, {}}, ContentDomain::User));
        });
        for (const std::string& category : folders_in(unfinished))
            if (const std::string icon = compute_category_icon_path({library, category, {}}, ContentDomain::User);
                !fs::exists(icon, error))
                fits &= WriteJPEG(icon, {30, 30, std::vector(900, 0xFFFFFFFF)}); // or no list would have it
    }
    // Only now, since the records above are read straight from the file's resources.
    CloseResFile(resources);
    // Where there is room for more, only brushes are missing whose names the disk doesn't take.
    const std::string more = unfinished + "more";
    // Tried only after a failure: when 64 KB can still be written, the disk isn't full and the
    // library is kept without the missing brushes.
    fits = fits || ReplaceFileContents(more, std::vector<uint8_t>(0x10000)) == noErr;
    fs::remove(more, error);
    const std::string name = free_library_name(std::string(TextOf(file.name)));
    if (fits) {
        // Both names lie in the user's brushes folder, so the library appears there in one step.
        // If renaming fails, everything is removed below.
        fs::rename(unfinished, compute_library_path(name, ContentDomain::User), error);
        if (!error) return name;
    }
    fs::remove_all(unfinished, error);
    return library_alert(LibraryMessage::NotCreated), std::string();
}

std::string ImportBrushLibrary() {
    constexpr OSType kOldLibrary = 'KVPB';
    constexpr int16_t kPrompt = 137;
    SFDirectory& remembered = SavedSFState::GetInstance()->BrushLibrary;
    Str255 prompt;
    GetIndString(prompt, kTextList, kPrompt);
    FSSpec file;
    OSType type = 0;
    // Cancelling gives an empty name without an alert, and do_brush_library then leaves its list
    // alone.
    if (!POpenFileDialog(&file, type, prompt, 1, &kOldLibrary, nullptr, nullptr, &remembered)) return {};
    return import_brush_library(file);
}
