/*
 * Reads and writes brush definitions as XML, lists what library and category folders hold, and
 * turns captured dabs into grey bytes and back. The functions that open a variant differ only in
 * the domain and the kind of file they hand to read_variant. Those that list names share
 * entries_in, each with its own test. Failure is told by the answer, which is false, nothing or
 * empty, and no message is shown here.
 */
#include "Source/BrushLibrary/VariantFiles.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Platform/Drawing/Images.h"
#include "Source/Colour/ColourState.h"

#include <filesystem>
#include <fstream>
#include <sstream>

namespace fs = std::filesystem;

bool save_variant_file(BrushDefinition& brush, const std::string& path) {
    // The colours are put into the caller's brush, not into a copy, so it holds them after saving
    // too.
    if (brush.pen_control_flags & PenControlFlag::SaveColors) {
        brush.foreground_color = fore_rgb_color;
        brush.background_color = back_rgb_color;
    }
    return save_definition_file(brush, path);
}

// The whole text is made in memory first, so the file is touched only once it is complete.
bool save_definition_file(BrushDefinition& brush, const std::string& path) {
    if (path.empty()) return false;
    std::ostringstream text;
    brush.save_to_XML(text, false);
    const std::string bytes = text.str();
    return ReplaceFileContents(path, {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}) == noErr;
}

namespace {

std::optional<BrushDefinition> read_variant(const BrushKeys& brush, ContentDomain domain,
                                            VariantFile kind = VariantFile::Definition) {
    const std::string path = compute_variant_path(brush, kind, domain);
    std::ifstream file(path, std::ios::binary);
    BrushDefinition definition;
    // No path, no file and unreadable XML all give the same answer. The keys are in MacRoman while
    // the definition takes its name as UTF-8, hence the conversion.
    if (path.empty() || !file || !definition.open_from_XML(file, UTF8FromMacRoman(brush.variant).c_str())) return {};
    return definition;
}

// The entries of a folder that `wanted` accepts, by their names.
template <class Wanted>
std::vector<fs::path> entries_in(const std::string& folder, Wanted wanted) {
    std::vector<fs::path> found;
    std::vector<FolderEntry> entries;
    if (!folder.empty()) ListFolder(folder, &entries);
    for (const FolderEntry& entry : entries)
        if (const fs::path path = fs::path(folder) / entry.name; wanted(path, entry.isFolder)) found.push_back(path);
    return found;
}

template <class Name>
std::vector<std::string> names(const std::vector<fs::path>& paths, Name name) {
    std::vector<std::string> out;
    std::ranges::transform(paths, std::back_inserter(out), name);
    return out;
}

} // namespace

std::optional<BrushDefinition> open_variant_file(const BrushKeys& brush) {
    return read_variant(brush, ContentDomain::Resources);
}

std::optional<BrushDefinition> open_base_variant_file(const BrushKeys& brush) {
    return read_variant(brush, GetBrushDomain(brush));
}

std::optional<BrushDefinition> open_cached_variant_file(const BrushKeys& brush) {
    return read_variant(brush, ContentDomain::User, VariantFile::Cached);
}

std::optional<BrushDefinition> open_earlier_variant_file(const BrushKeys& brush) {
    return read_variant(brush, ContentDomain::Resources, VariantFile::Earlier);
}

std::vector<std::string> folders_in(const std::string& folder) {
    return names(entries_in(folder, [](const fs::path&, bool is_folder) { return is_folder; }),
                 [](const fs::path& path) { return ShortFileName(path.filename().string()); });
}

// "CategoryData.xml" lies beside the variants, and "c_" marks cached ones, so a variant of such a
// name would not be listed. Case counts: "c_Pencil" is refused, "C_Pencil" is not.
bool can_name_variant(const std::string& name) { return name != "CategoryData" && !name.starts_with("c_"); }

std::vector<std::string> variants_in(const std::string& category_folder) {
    const auto is_variant = [](const fs::path& path, bool is_folder) {
        return !is_folder && path.extension() == ".xml" && can_name_variant(path.stem().string());
    };
    return names(entries_in(category_folder, is_variant),
                 [](const fs::path& path) { return ShortFileName(path.stem().string()); });
}

// Gives whole paths, whereas folders_in and variants_in give bare names.
std::vector<std::string> pictures_in(const std::string& library_folder) {
    const auto is_picture = [](const fs::path& path, bool is_folder) {
        return !is_folder && (path.extension() == ".png" || path.extension() == ".jpg");
    };
    return names(entries_in(library_folder, is_picture), [](const fs::path& path) { return path.string(); });
}

bool CreateUserCategoryFolders(const std::string& library) {
    bool made = true;
    for (const std::string& category : folders_in(compute_library_path(library, ContentDomain::Resources))) {
        const BrushKeys keys{library, category, {}};
        // Two codes, because only a folder that can't be made counts as failure. A category may
        // ship without a data file, and the error from copying it is passed over.
        std::error_code error, ships_none;
        fs::create_directories(compute_category_path(keys, ContentDomain::User), error);
        made = made && !error;
        const fs::path data = compute_category_data_path(keys);
        // Data that the user has already is left alone, so this can run again without loss.
        fs::copy_file(compute_category_path(keys, ContentDomain::Resources) / data.filename(), data,
                      fs::copy_options::skip_existing, ships_none);
        // For a missing file file_size gives the largest number, not 0, so only an empty file is
        // removed. Left there, it would keep skip_existing from copying the data next time.
        if (fs::file_size(data, error) == 0) fs::remove(data, error); // a full disk has room for its name alone
    }
    return made;
}

std::vector<uint8_t> stored_dab_file(const BrushKeys& brush) {
    std::vector<uint8_t> bytes;
    // The shipped file is read only while there are no bytes yet; an empty file of the user's
    // counts as none.
    for (const ContentDomain domain : kUsersThenShipped)
        if (bytes.empty()) ReadFile(compute_variant_path(brush, VariantFile::PenPicture, domain), &bytes);
    return bytes;
}

PenPicture decode_pen_picture(std::span<const uint8_t> file) {
    const std::optional<ImagePixels> image = DecodeImage(file);
    // The sides are tested before they are multiplied: at most 32767 each, their product still
    // fits into 32 bits. 4000 by 4000 is just allowed, 4001 by 4000 is not.
    if (!image || image->width > INT16_MAX || image->height > INT16_MAX ||
        image->width * image->height > PenPicture::kMostPixels)
        return {};
    PenPicture picture{static_cast<int16_t>(image->height), static_cast<int16_t>(image->width),
                       OwnedHandle(NewHandle(image->width * image->height))};
    // Without memory for the handle, rows and columns are set but pixels is null, so callers must
    // test pixels.
    if (picture.pixels)
        std::ranges::transform(image->pixels, HandleBytes(picture.pixels.get()).begin(), [](uint32_t pixel) {
            // The weights add up to 100, so white stays 255 and nothing exceeds a byte. Pure red
            // gives 30 * 255 / 100 = 76. The top byte is ignored.
            return static_cast<uint8_t>((30 * (pixel >> 16 & 255) + 59 * (pixel >> 8 & 255) + 11 * (pixel & 255)) /
                                        100);
        });
    return picture;
}

// Columns must not be 0, and the number of pixels must be a multiple of it, because the height
// comes from a whole division.
std::vector<uint8_t> encode_pen_picture(std::span<const uint8_t> pixels, int columns) {
    ImagePixels image{.width = columns, .height = static_cast<int>(pixels.size()) / columns};
    // Repeats the grey in all three colours below a full top byte: 0x80 becomes 0xFF808080. JPEG
    // loses a little, so decoding may give slightly different values.
    for (const uint8_t pixel : pixels)
        image.pixels.push_back(0xFF000000 | pixel * 0x010101u);
    return EncodeJPEG(image);
}
