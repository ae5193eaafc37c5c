// Where brushes lie: a folder for each library, in it a folder for each category with its picture beside it, and in
// that the variants. What ships with the program is never changed: the user's copy of a variant has the same name
// among his own content, and wins.
#pragma once

#include "Source/Workspaces/ContentsManager.h"

#include <string>

inline constexpr ContentDomain kUsersThenShipped[] = {ContentDomain::User, ContentDomain::Resources};

// Names are in Mac Roman.
struct BrushKeys {
    std::string library, category, variant;
};

// The files of a variant.
enum class VariantFile {
    Definition,
    Cached,        // as the user last left it; this and the next only among his content
    CachedPicture, // the captured dab that belongs to it
    DabPreview,    // a picture of one dab
    StrokePreview, // and of a stroke
    PenPicture,    // the captured dab
    Earlier,       // as it shipped while scripts told only how theirs differ, where it has changed since
};

// Paths of folders end with the separator. A name that could lead elsewhere gives an empty path, as does an empty one.
// The domain is Resources for what ships, or User.
std::string compute_brushes_path(ContentDomain domain);
std::string compute_library_path(const std::string& library, ContentDomain domain);
std::string compute_category_path(const BrushKeys& brush, ContentDomain domain);
std::string compute_category_icon_path(const BrushKeys& brush, ContentDomain domain);
std::string compute_category_data_path(const BrushKeys& brush); // the user's
std::string compute_variant_path(const BrushKeys& brush, VariantFile file, ContentDomain domain);

// The folder of a library that scripts call by the name of its old file: "Oils.lib" is in "Oils Brushes".
std::string convert_library_file_name_to_directory_name(const std::string& file_name);

bool has_variant_file(const BrushKeys& brush, VariantFile file, ContentDomain domain);
bool test_variant_exists(const BrushKeys& brush); // in either place
// User when the user has a copy of the variant.
ContentDomain GetBrushDomain(const BrushKeys& brush);
bool is_application_brush(); // the current variant is as it shipped

extern std::string brush_library_name; // the current library

// The current brush among the libraries. Display names are what the user reads.
class CurrentBrushSelection {
public:
    static const std::string& getCategoryKey() { return category_key; }
    static const std::string& getCategoryDisplayName() { return category_name; }
    static const std::string& getVariantKey() { return variant_key; }
    static const std::string& getVariantDisplayName() { return variant_name; }
    static BrushKeys keys() { return {brush_library_name, category_key, variant_key}; }

    static void setCategory(const std::string& key, const std::string& name);
    static void setVariant(const std::string& key, const std::string& name);

private:
    static std::string category_key, category_name, variant_key, variant_name;
};
