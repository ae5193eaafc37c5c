// The categories of a brush library and the variants of a category, as lists to choose from.
#pragma once

#include "Source/BrushLibrary/ContentPaths.h"
#include "Source/Framework/NativePicture.h"
#include "Source/Palettes/Lists/DropDownList.h"

#include <functional>
#include <map>

MenuRef brush_menu(); // the commands for brushes and their library

// What both lists share.
class CBrushListControl : public CDropDownListControl {
public:
    const NativePicture* GetPreview(int index) const; // the cell's small picture; null for none
    void SelectorMouseDown(Rect anchor, const EventRecord& event) override;

protected:
    CBrushListControl(const Rect& face, WindowRef parent, MenuRef menu, int16_t settings);
    // The faces in the property bar show the brush that paints, also while the drawer looks through other categories.
    void DrawFaceOf(const std::string& name, const NativePicture* picture) const;
};

// The categories of a library; those of the user come first.
class CBrushSelector : public CBrushListControl {
public:
    explicit CBrushSelector(const Rect& face = {}, WindowRef parent = nullptr, MenuRef menu = nullptr);
    static CBrushSelector* getInstance();

    void ResetData() override { ResetData(brush_library_name); }
    void ResetData(const std::string& library);
    void OnSelectionChanged() override; // goes to the category
    using CBrushListControl::OnDraw;
    void OnDraw() override;
    std::unique_ptr<Tessary::Umbrane::Commands::CCommand> GetCommand(int index) override;
    std::string GetWorkspaceClassName() const override { return "brushlibrary"; }
    std::string GetWorkspaceItemKey() const override { return shown_library; }

private:
    std::string shown_library;
};

// A library and one of its categories, as one name.
struct CVariantWorkspacePath {
    static std::string Make(const std::string& library, const std::string& category);
    // Without a library in the path that stays as it is, and the answer is false.
    static bool Split(const std::string& path, std::string& library, std::string& category);
};

// The variants of one category, with the one selected that was used last in it. Listing them takes none.
class CVariantSelector : public CBrushListControl {
public:
    explicit CVariantSelector(const Rect& face = {}, WindowRef parent = nullptr, MenuRef menu = nullptr);
    ~CVariantSelector() override;
    static CVariantSelector* getInstance();
    static CVariantSelector* getWorkspaceInstance(const std::string& path);
    // All that show this category read it anew.
    static void VariantSetChanged(const std::string& category);

    void ResetData() override; // of the current category
    void ResetData(const std::string& library, const std::string& category);
    void OnSelectionChanged() override; // installs the variant
    using CBrushListControl::OnDraw;
    void OnDraw() override;
    std::unique_ptr<Tessary::Umbrane::Commands::CCommand> GetCommand(int index) override;
    void OnListDraw(bool isSelected, const Rect& rect, Point cell) override;
    std::string GetWorkspaceClassName() const override { return "brushcategory"; }
    std::string GetWorkspaceItemKey() const override {
        return CVariantWorkspacePath::Make(shown.library, shown.category);
    }

    const std::string& category() const { return shown.category; }
    const NativePicture* GetStrokePicture(int index) const; // read when it is first wanted; null for none

private:
    BrushKeys shown;
    mutable std::map<std::string, std::unique_ptr<NativePicture>> strokes;
};

// The last few lists that were read from the disk.
class SelectorDataCache {
public:
    using Cells = std::vector<std::unique_ptr<CDropDownListControl::CellInfo>>;
    // A copy of the list of that key, which `read` makes when it is not kept.
    static Cells get(const std::string& key, const std::function<Cells()>& read);
    static void finalize(); // after changes of the library's files
};

// Reads the lists anew after changes of the library, keeping what is selected and current.
void update_brush_selector();
void update_variant_selector();

// The names of a category's variants: those that ship and the user's, each once.
std::vector<std::string> get_variants(const std::string& library, const std::string& category);
// Where a picture of the variant lies; empty when there is none.
std::string get_variant_picture(const BrushKeys& brush, VariantFile picture);
std::unique_ptr<Tessary::Umbrane::Framework::NativePicture> GetBrushPreview(const BrushKeys& brush); // of its dab
std::unique_ptr<Tessary::Umbrane::Framework::NativePicture> GetBrushStroke(const BrushKeys& brush);
// For lists: a picture as a pic of the usual size, on white (null for none); a stroke with its name beside it.
Handle make_icon(const Tessary::Umbrane::Framework::NativePicture* picture);
void draw_stroke_row(const Rect& row, const Tessary::Umbrane::Framework::NativePicture* stroke, std::string_view name);
