// The categories of a brush library and the variants of a category, as lists to choose from.
#pragma once

#include "Source/BrushLibrary/ContentPaths.h"
#include "Source/ContentLibraries/ItemSelector.h"

// The categories of the current library; those of the user come first.
class CBrushSelector : public ItemSelector {
public:
    static CBrushSelector* getInstance();

    void ResetData() override;
    void OnSelectionChanged() override; // goes to the category
};

// The variants of one category, with the one selected that was used last in it.
class CVariantSelector : public ItemSelector {
public:
    static CVariantSelector* getInstance();

    void ResetData() override; // of the current category
    void ResetData(const std::string& library, const std::string& category);
    void OnSelectionChanged() override; // installs the variant

    const std::string& category() const { return shown.category; }

private:
    BrushKeys shown;
};

// Reads the lists anew after changes of the library, keeping what is selected and current.
void update_brush_selector();
void update_variant_selector();

// The names of a category's variants: those that ship and the user's, each once.
std::vector<std::string> get_variants(const std::string& library, const std::string& category);
// Where a picture of the variant lies; empty when there is none. The user's variants don't borrow a shipped picture.
std::string get_variant_picture(const BrushKeys& brush, VariantFile picture);
