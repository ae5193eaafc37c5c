// Reading and writing variants, and what the folders of a library hold.
#pragma once

#include "Platform/Basics/Memory.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/ContentPaths.h"

#include <optional>
#include <span>
#include <vector>

// Both answer false when the file can't be written. A variant that keeps its colours gets the present ones first.
bool save_variant_file(BrushDefinition& brush, const std::string& path);
bool save_definition_file(BrushDefinition& brush, const std::string& path);
// As it ships. The answer is nothing when it can't be read.
std::optional<BrushDefinition> open_variant_file(const BrushKeys& brush);
// The user's copy if there is one, else as it ships.
std::optional<BrushDefinition> open_base_variant_file(const BrushKeys& brush);
// With what the user has changed of it since.
std::optional<BrushDefinition> open_cached_variant_file(const BrushKeys& brush);
// As it shipped earlier; nothing when it still does.
std::optional<BrushDefinition> open_earlier_variant_file(const BrushKeys& brush);

// The names of the subfolders or of the variants, in the order in which people sort; none for a missing folder.
std::vector<std::string> folders_in(const std::string& folder);
std::vector<std::string> variants_in(const std::string& category_folder);
bool can_name_variant(const std::string& name); // other files of a category have some names
// The paths of a library's category pictures, in the same order.
std::vector<std::string> pictures_in(const std::string& library_folder);

// Makes the user's folders for the categories of a shipped library, each with the variant to begin with; false when one
// can't be made.
bool CreateUserCategoryFolders(const std::string& library);

// The grey dab of a captured brush, a byte for each pixel.
struct PenPicture {
    static constexpr int kMostPixels = 16000000; // a script can bring no more along
    int16_t rows = 0, columns = 0;
    OwnedHandle pixels;
};
std::vector<uint8_t> stored_dab_file(const BrushKeys& brush); // empty when there is none
PenPicture decode_pen_picture(std::span<const uint8_t> file); // without pixels when it can't be read
std::vector<uint8_t> encode_pen_picture(std::span<const uint8_t> pixels, int columns);
