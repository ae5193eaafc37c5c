/*
 * Builds the paths of brush content from the outside in, each level extending the one before it
 * through below(). An empty folder or a refused name makes the result empty, and that passes down
 * through the deeper levels until the existence tests answer false. The choice between the user's
 * copy and the shipped one rests on those tests, and the current selection is kept here as static
 * strings.
 */
#include "Source/BrushLibrary/ContentPaths.h"

#include "Platform/Basics/Files.h"

#include <filesystem>

std::string brush_library_name;
std::string CurrentBrushSelection::category_key, CurrentBrushSelection::category_name,
    CurrentBrushSelection::variant_key, CurrentBrushSelection::variant_name;

namespace {

constexpr char kSeparator = '/';

// What lies in a folder under a name, with an ending.
std::string below(const std::string& folder, const std::string& name, const std::string& ending) {
    // Only the name is converted and checked; the ending, which may be the separator, is added
    // afterwards.
    const std::string file = FileNameFromMacRoman(name);
    return folder.empty() || file.empty() ? std::string() : folder + file + ending;
}

std::string folder_of(ContentDomain domain, const std::string& name) {
    if (!ContentsManager::GetInstance()->IsInitialized()) return {}; // nobody has opened a library yet
    const FSRef folder = ContentsManager::GetInstance()->GetFSRef(domain);
    const std::string base = PathFromRef(folder);
    // An empty base stays empty. With the separator added it would be "/", and the path would
    // start at the root of the disk.
    return below(base.empty() ? base : base + kSeparator, name, {kSeparator});
}

} // namespace

std::string compute_brushes_path(ContentDomain domain) {
    return folder_of(domain, ContentsManager::DefaultFileName(ContentType::BrushesFolder));
}

std::string compute_library_path(const std::string& library, ContentDomain domain) {
    return below(compute_brushes_path(domain), library, {kSeparator});
}

std::string compute_category_path(const BrushKeys& brush, ContentDomain domain) {
    return below(compute_library_path(brush.library, domain), brush.category, {kSeparator});
}

std::string compute_category_icon_path(const BrushKeys& brush, ContentDomain domain) {
    return below(compute_library_path(brush.library, domain), brush.category, ".jpg");
}

std::string compute_category_data_path(const BrushKeys& brush) {
    return below(compute_category_path(brush, ContentDomain::User), "CategoryData", ".xml");
}

std::string compute_variant_path(const BrushKeys& brush, VariantFile file, ContentDomain domain) {
    switch (file) {
    case VariantFile::Definition:
        return below(compute_category_path(brush, domain), brush.variant, ".xml");
    case VariantFile::Cached:
        // The cached files ignore `domain` and lie among the user's content. The "c_" keeps them
        // apart from the definition and the picture, which have the same endings in the same
        // folder.
        return below(compute_category_path(brush, ContentDomain::User), "c_" + brush.variant, ".xml");
    case VariantFile::CachedPicture:
        return below(compute_category_path(brush, ContentDomain::User), "c_" + brush.variant, ".jpg");
    case VariantFile::DabPreview:
        return below(compute_category_path(brush, domain), brush.variant, ".nib");
    case VariantFile::StrokePreview:
        return below(compute_category_path(brush, domain), brush.variant, ".stk");
    case VariantFile::PenPicture:
        return below(compute_category_path(brush, domain), brush.variant, ".jpg");
    case VariantFile::Earlier: {
        // These have a tree of their own beside the brushes folder, always among the resources
        // whatever `domain` says, so its levels are put together here.
        const std::string brushes = folder_of(ContentDomain::Resources, "Earlier Brushes");
        const std::string library = below(brushes, brush.library, {kSeparator});
        return below(below(library, brush.category, {kSeparator}), brush.variant, ".xml");
    }
    }
    return {};
}

std::string convert_library_file_name_to_directory_name(const std::string& file_name) {
    // Cuts only the name worked out below; one that already is a folder is returned whole.
    constexpr size_t kLongest = 63;
    // A folder's own name may hold a dot too.
    for (const ContentDomain domain : kUsersThenShipped)
        if (std::error_code error; std::filesystem::is_directory(compute_library_path(file_name, domain), error))
            return file_name;
    // The last dot counts: "My.Oils.lib" becomes "My.Oils Brushes". A name without a dot is taken
    // as the folder's name and gets nothing added.
    const size_t dot = file_name.rfind('.');
    const std::string folder = dot == file_name.npos ? file_name : file_name.substr(0, dot) + " Brushes";
    return folder.substr(0, kLongest);
}

bool has_variant_file(const BrushKeys& brush, VariantFile file, ContentDomain domain) {
    const std::string path = compute_variant_path(brush, file, domain);
    std::error_code error;
    // The error code keeps exists() from throwing; a path that can't be examined counts as
    // missing.
    return !path.empty() && std::filesystem::exists(path, error);
}

bool test_variant_exists(const BrushKeys& brush) {
    return has_variant_file(brush, VariantFile::Definition, ContentDomain::User) ||
           has_variant_file(brush, VariantFile::Definition, ContentDomain::Resources);
}

ContentDomain GetBrushDomain(const BrushKeys& brush) {
    // A variant found in neither place is also given as Resources, so this answer doesn't prove
    // that a file exists.
    return has_variant_file(brush, VariantFile::Definition, ContentDomain::User) ? ContentDomain::User
                                                                                 : ContentDomain::Resources;
}

bool is_application_brush() { return GetBrushDomain(CurrentBrushSelection::keys()) == ContentDomain::Resources; }

// The variant stays that of the former category until setVariant is called; in between, keys()
// mixes the two.
void CurrentBrushSelection::setCategory(const std::string& key, const std::string& name) {
    category_key = key;
    category_name = name;
}

void CurrentBrushSelection::setVariant(const std::string& key, const std::string& name) {
    variant_key = key;
    variant_name = name;
}
