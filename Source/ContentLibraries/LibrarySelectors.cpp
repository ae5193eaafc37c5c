/*
 * Fills and serves the drop-down lists for papers, patterns, gradients, weaves and nozzles. Each
 * kind has one long-lived LibrarySelector, made when it is first asked for and described by its
 * row in kSelectors. Its cells come from a resource file or, for patterns and nozzles, from the
 * user's and the shipped container. Choosing a cell runs OnSelectionChanged, which makes the item
 * current and tells the palettes through Show. Refilling replaces the cells but leaves the current
 * item alone, so a caller that also wants the selected item taken has to go through
 * update_library_selector.
 */
#include "Source/ContentLibraries/LibrarySelectors.h"

#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/GradientPreviews.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/ContentLibraries/PaperGrain.h"
#include "Source/ContentLibraries/PaperRecord.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/ContentLibraries/Weaving.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Picture.h"
#include "Source/Framework/DataSource.h"
#include "Source/Framework/NativePicture.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/SharedMenus.h"
#include "Source/Shell/Commands/CustomCommands.h"
#include "Source/Workspaces/ContentFiles.h"
#include "Source/Workspaces/WorkspaceElements.h"

namespace {

using enum LibraryKind;
using namespace Tessary::Umbrane::Framework;

// The menu is held by address and read at each ResetData, so a menu that is created or replaced
// later is still picked up. A null picture_source means that no picture of the current item is
// published.
struct SelectorFacts {
    LibraryKind kind;
    int16_t settings_id, category;
    MenuRef* menu;
    const char* workspace_class;
    const char* picture_source;
};
// The position of a row is also the slot of its selector in selector_of: Gradients, in row 2, uses
// slot 2. The selectors keep references to these rows, so the table must have static lifetime.
constexpr SelectorFacts kSelectors[] = {
    {Papers, 4, UpdateCategory::CurrentPaper, &hPaperSelectorMenu, "papers", DataSourceNames::kPaperTexturePicture},
    {Patterns, 5, UpdateCategory::CurrentPattern, &hPatternSelectorMenu, "patterns",
     DataSourceNames::kCurrentBrushPatternPicture},
    {Gradients, 7, UpdateCategory::CurrentGrad, &hGradSelectorMenu, "gradients",
     DataSourceNames::kCurrentFillGradientPicture},
    {Weaves, 8, UpdateCategory::CurrentWeave, &hWeaveSelectorMenu, "weaves", nullptr},
    {Nozzles, 9, UpdateCategory::CurrentNozzle, &hNozzleSelectorMenu, "nozzles",
     DataSourceNames::kCurrentBrushNozzlePicture},
};

class LibrarySelector : public CDropDownListControl {
public:
    explicit LibrarySelector(const SelectorFacts& facts) : facts(facts) { settings_id = facts.settings_id; }

    void ResetData() override {
        selector_menu = *facts.menu;
        SetCells(in_containers() ? ContainerCells() : ResourceCells());
    }

    // A pair of libraries can hold the same name twice, so patterns and nozzles are looked up with
    // the cell's users flag as well as its key. Without a selected cell nothing changes.
    void OnSelectionChanged() override {
        const auto* cell = static_cast<const Cell*>(GetCell(selected));
        if (!cell) return;
        const std::string name = cell->key;
        if (facts.kind == Papers) set_paper(name);
        if (facts.kind == Gradients) set_ramp(name);
        if (facts.kind == Weaves) set_weaving(name);
        if (facts.kind == Patterns) set_pattern(find_in_pair(Patterns, name, cell->users));
        if (facts.kind == Nozzles) set_nozzle(find_in_pair(Nozzles, name, cell->users));
        Show();
    }

    using CDropDownListControl::OnDraw;
    // The face normally shows the selected cell. It needs its own text in two cases: a document
    // serves as pattern or nozzle, or the current item has no cell, for instance because
    // goto_library_item found it outside the filtered list. The document's name goes before the
    // item's.
    void OnDraw() override {
        const canvas* doc = DocumentInUse();
        const std::string current = current_item_name(facts.kind);
        const bool hidden = !current.empty() && GetIndexByKey(current) < 0;
        if (!(doc || hidden) || !parent_window) return CDropDownListControl::OnDraw();
        const PortGuard port(GetWindowPort(parent_window));
        DrawFace(doc ? std::string(doc->getFileName().StrGet()) : item_name(facts.kind, current), false);
    }

    // Kinds kept in resource files get their preview drawn from the record, so it can be larger
    // than the stored icon. A damaged paper leaves the preview as it was, while a damaged gradient
    // or weave leaves it empty.
    void CreatePreviewIcon(CellInfo& cell, int16_t width, int16_t height) override {
        if (in_containers()) return CDropDownListControl::CreatePreviewIcon(cell, width, height);
        const std::vector<uint8_t> record =
            library_record(library_rsrcid(facts.kind), get_library_item_ostype(facts.kind), cell.key);
        if (facts.kind == Papers) {
            if (const auto paper = unpack_paper(record)) cell.preview_icon = paper_picture(*paper, height, width);
        } else {
            cell.preview_icon = library_item_square(facts.kind, record);
        }
    }

    std::unique_ptr<Tessary::Umbrane::Commands::CCommand> GetCommand(int index) override {
        if (!GetCell(index)) return nullptr;
        return Tessary::Umbrane::Commands::make_library_command(facts.kind, GetKey(index), GetDisplayName(index));
    }

    std::string GetWorkspaceClassName() const override { return facts.workspace_class; }

    void Show() const {
        update_void_dispatcher(facts.category, false);
        update_void_dispatcher(UpdateCategory::FillSelector, false); // the bucket may pour it
    }

    void ShowPicture(const std::string& name) {
        const PicView icon(GetIcon(GetIndexByKey(name)));
        if (!facts.picture_source || !icon) return;
        // The alpha byte is filled in on a copy, so the cell's own icon stays as it is: 0x00336699
        // becomes 0xFF336699.
        std::vector<uint32_t> opaque(icon.all().begin(), icon.all().end());
        for (uint32_t& pixel : opaque)
            pixel |= 0xFF000000;
        const CGImageRef image = CGImageFromPixels(opaque.data(), icon.width, icon.height, icon.width);
        // The data source holds a bare pointer to the picture. The old picture is kept in previous
        // until the function ends, so it is still alive when published moves on to the new one.
        const auto previous = std::exchange(picture, std::make_unique<NativePicture>(image));
        CGImageRelease(image);
        published.initialize(facts.picture_source, picture.get());
    }

    // Gradients that are made of the two colours in hand.
    void FollowColours() {
        // The icons are not redrawn here. Each two-colour cell only gets TakeColours as its reader
        // again, and the palettes are told at once only if the selected cell is among them.
        for (const auto& cell : cells) {
            if (!static_cast<const Cell&>(*cell).two_point) continue;
            cell->read_pictures = TakeColours;
            if (cell.get() == GetCell(selected)) Show();
        }
    }

private:
    struct Cell : CellInfo {
        using CellInfo::CellInfo;
        // The list's cells are cast to Cell without a check, so a copy must be a full Cell too,
        // with both flags.
        std::unique_ptr<CellInfo> clone() const override { return std::make_unique<Cell>(*this); }
        bool users = false; // of a pair of libraries
        bool two_point = false;
    };
    using Cells = std::vector<std::unique_ptr<CellInfo>>;

    // A picture can be the pattern or the nozzle too, without being in the library.
    canvas* DocumentInUse() const {
        ::picture* source = facts.kind == Nozzles                                             ? structured_clone_source
                            : facts.kind == Patterns && clone_source && clone_source->wrap_on ? clone_source
                                                                                              : nullptr;
        // The source is null for papers, gradients and weaves, and also for a clone source that
        // does not wrap, since that is no pattern.
        return as_document(source);
    }

    bool in_containers() const { return facts.kind == Patterns || facts.kind == Nozzles; }

    static std::vector<uint8_t> GradientRecord(const std::string& name) {
        return library_record(library_rsrcid(Gradients), get_library_item_ostype(Gradients), name);
    }

    static void TakeColours(CellInfo& cell) {
        // If the record cannot be drawn, the old icon stays. The preview is dropped in either
        // case, because it shows the former colours.
        if (OwnedHandle icon = library_item_icon(Gradients, GradientRecord(cell.key))) cell.icon = std::move(icon);
        cell.preview_icon.reset();
    }

    Cells ResourceCells() const {
        const int16_t file = library_rsrcid(facts.kind);
        Cells found;
        // An entry without any usable icon gets no cell. For gradients the record is unpacked as
        // well, since only the ramp tells whether it follows the two colours.
        for (const LibraryEntry& entry : listed_library_entries(facts.kind, file))
            if (OwnedHandle icon = listed_item_icon(facts.kind, file, entry.name)) {
                auto cell = std::make_unique<Cell>(icon.release(), entry.name);
                if (facts.kind == Gradients) {
                    const auto ramp = unpack_ramp(GradientRecord(entry.name));
                    cell->two_point = ramp && ramp->two_point;
                    if (cell->two_point) cell->read_pictures = TakeColours;
                }
                found.push_back(std::move(cell));
            }
        return found;
    }

    Cells ContainerCells() const {
        PortfolioFolder& pair = library_pair(facts.kind);
        Cells found;
        for (const bool users : {true, false})
            for (const StoredItem& item :
                 portfolio_items(users ? pair.GetUserPortfolioPort() : pair.GetApplicationPortfolioPort()))
                if (OwnedHandle icon = stored_item_icon(item)) {
                    auto cell = std::make_unique<Cell>(icon.release(), item.name);
                    cell->users = users;
                    found.push_back(std::move(cell));
                }
        return found;
    }

    const SelectorFacts& facts;
    // Declared before published so that it is destroyed after it; the data source points to this
    // picture.
    std::unique_ptr<NativePicture> picture;
    DataSource<NativePicture*> published{nullptr};
};

// The kind must have a row in kSelectors, because the index comes straight from the search. For a
// kind that may have none, use unfiltered_library_list, which answers null.
LibrarySelector& selector_of(LibraryKind kind) {
    // They stay to the end, since windows and layouts point to them.
    static std::array<LibrarySelector*, std::size(kSelectors)> selectors{};
    const SelectorFacts* facts = std::ranges::find(kSelectors, kind, &SelectorFacts::kind);
    LibrarySelector*& selector = selectors[static_cast<size_t>(facts - kSelectors)];
    if (!selector) selector = new LibrarySelector(*facts);
    return *selector;
}

} // namespace

CDropDownListControl& library_selector(LibraryKind kind) {
    if (kind == Weaves) init_weaves();
    return selector_of(kind);
}

std::unique_ptr<CDropDownListControl> unfiltered_library_list(LibraryKind kind) {
    const SelectorFacts* facts = std::ranges::find(kSelectors, kind, &SelectorFacts::kind);
    if (facts == std::end(kSelectors)) return nullptr;
    if (kind == Weaves) init_weaves();
    auto list = std::make_unique<LibrarySelector>(*facts);
    list->ResetData();
    return list;
}

// The selected key is saved first because ResetData replaces the cells. If that item is gone or
// filtered out, the cell at index 0 is selected, but it does not become the current item here.
void refill_library_selector(LibraryKind kind) {
    LibrarySelector& selector = selector_of(kind);
    const std::string selected = selector.GetSelectedKey();
    selector.ResetData();
    selector.ApplyFilter();
    selector.AutoSize();
    if (!selector.SelectByKey(selected)) selector.SelectByIndex(0);
    selector.Show();
}

void update_library_selector(LibraryKind kind) {
    refill_library_selector(kind);
    selector_of(kind).OnSelectionChanged();
}

bool goto_library_item(LibraryKind kind, const std::string& name) {
    CDropDownListControl* selector = &library_selector(kind);
    // Declared outside the branch because selector may point into it until OnSelectionChanged has
    // run.
    std::unique_ptr<CDropDownListControl> all;
    if (!selector->SelectByKey(name)) {
        all = unfiltered_library_list(kind); // the workspace may hide it
        selector = all.get();
        if (!selector || !selector->SelectByKey(name)) return false;
    }
    selector->OnSelectionChanged();
    return true;
}

void set_library_item_by_index(LibraryKind kind, int index) {
    if (CDropDownListControl& selector = library_selector(kind); selector.SelectByIndex(index))
        selector.OnSelectionChanged();
}

void show_new_library_item(LibraryKind kind, const std::string& name) {
    refill_library_selector(kind);
    goto_library_item(kind, name);
}

// OnSelectionChanged is left out on purpose, since it would set the item a second time. If the
// item is not listed, the selection stays and OnDraw shows its name.
void show_current_item(LibraryKind kind) {
    if (selector_of(kind).SelectByKey(current_item_name(kind))) selector_of(kind).Show();
}

void follow_colours_in_gradients() { selector_of(Gradients).FollowColours(); }

void update_selector_picture(LibraryKind kind, const std::string& name) { selector_of(kind).ShowPicture(name); }
