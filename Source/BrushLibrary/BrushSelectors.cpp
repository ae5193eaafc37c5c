#include "Source/BrushLibrary/BrushSelectors.h"

#include "Platform/Basics/Files.h"
#include "Source/BrushLibrary/CategoryData.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Source/BrushLibrary/VariantSelection.h"

#include <filesystem>
#include <set>

namespace fs = std::filesystem;

namespace {

constexpr ContentDomain kDomains[] = {ContentDomain::User, ContentDomain::Resources};

} // namespace

CBrushSelector* CBrushSelector::getInstance() {
    static CBrushSelector selector;
    return &selector;
}

// A category is there by its picture: a folder without one is not listed.
void CBrushSelector::ResetData() {
    std::vector<Cell> cells;
    for (const ContentDomain domain : kDomains)
        for (const std::string& category : pictures_in(compute_library_path(brush_library_name, domain)))
            if (const std::string key = ShortFileName(fs::path(category).stem().string());
                std::ranges::find(cells, key, &Cell::key) == cells.end())
                cells.push_back({key, {}, category});
    SetCells(std::move(cells));
}

void CBrushSelector::OnSelectionChanged() { goto_brush_by_key(GetSelectedKey()); }

CVariantSelector* CVariantSelector::getInstance() {
    static CVariantSelector selector;
    return &selector;
}

void CVariantSelector::ResetData() { ResetData(brush_library_name, CurrentBrushSelection::getCategoryKey()); }

void CVariantSelector::ResetData(const std::string& library, const std::string& category) {
    shown = {library, category, {}};
    std::vector<Cell> cells;
    for (const std::string& variant : get_variants(library, category))
        cells.push_back({variant, {}, get_variant_picture({library, category, variant}, VariantFile::DabPreview)});
    SetCells(std::move(cells));
    std::string last;
    if (!open_category_data_file(shown, last) || !SelectByKey(last)) SelectByIndex(0);
}

void CVariantSelector::OnSelectionChanged() { set_brush_variant(GetSelectedIndex()); }

std::vector<std::string> get_variants(const std::string& library, const std::string& category) {
    std::set<std::string> variants;
    for (const ContentDomain domain : kDomains)
        variants.merge([&] {
            const auto found = variants_in(compute_category_path({library, category, {}}, domain));
            return std::set<std::string>(found.begin(), found.end());
        }());
    return {variants.begin(), variants.end()};
}

std::string get_variant_picture(const BrushKeys& brush, VariantFile picture) {
    for (const ContentDomain domain : kDomains) {
        if (domain == ContentDomain::Resources && GetBrushDomain(brush, false) == ContentDomain::User) break;
        if (has_variant_file(brush, picture, domain)) return compute_variant_path(brush, picture, domain);
    }
    return {};
}

void update_brush_selector() {
    CBrushSelector& categories = *CBrushSelector::getInstance();
    const BrushKeys current = CurrentBrushSelection::keys();
    categories.ResetData();
    categories.SelectByKey(current.category);
    goto_brush_by_key(categories.GetSelectedKey(), current.variant);
}

void update_variant_selector() {
    CVariantSelector& variants = *CVariantSelector::getInstance();
    variants.ResetData();
    variants.SelectByKey(CurrentBrushSelection::getVariantKey());
    variants.OnSelectionChanged();
}
