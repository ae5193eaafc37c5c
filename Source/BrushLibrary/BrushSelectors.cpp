/*
 * Fills the lists of brush categories and variants from the library folders and turns a choice in
 * them into a change of brush. Reading goes through SelectorDataCache, which hands out copies of
 * the cells it keeps; a cell carries a function that reads its pictures later. The two getInstance
 * lists go with the brush in hand, while other lists may show another library or category. After
 * files change, SelectorDataCache::finalize must run before ResetData, or the old cells come back.
 */
#include "Source/BrushLibrary/BrushSelectors.h"

#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushPaletteState.h"
#include "Source/BrushLibrary/CategoryData.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Framework/Controls/CategoryNames.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Framework/MacEvents.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Shell/Commands/CustomCommands.h"

#include <filesystem>
#include <set>

using Tessary::Umbrane::Framework::NativePicture;
using CellInfo = CDropDownListControl::CellInfo;

namespace {

constexpr int kVisibleRows = 19;
constexpr int16_t kCategorySettings = 2, kVariantSettings = 3;
constexpr std::string_view kPathSeparator = "{89400D24-F441-435a-8AE4-54BD2613A5BB}";

// Never destroyed: selectors that are static themselves leave it late.
struct Selectors {
    // Lists of categories have the library as their key, lists of variants the path from
    // CVariantWorkspacePath::Make, so both kinds share one map.
    std::map<std::string, SelectorDataCache::Cells> cache;
    // Not owned. Each selector enters itself when it is made and leaves when it is destroyed.
    std::vector<CVariantSelector*> all_variant_selectors;
    std::map<std::string, CVariantSelector> workspace_variants;
}& selectors = *new Selectors;

std::unique_ptr<NativePicture> load_picture(const std::string& path) {
    return path.empty() ? nullptr : NativePicture::Load(TQzStringUTF8::FromUTF8(path));
}

std::unique_ptr<CellInfo> make_cell(const std::string& key, const std::string& name,
                                    std::function<std::string()> picture) {
    auto cell = std::make_unique<CellInfo>(nullptr, key, name);
    // Only the way to the picture is kept here. The path of a variant's picture is looked up when
    // this function is called, so making a list opens no pictures.
    cell->read_pictures = [path = std::move(picture)](CellInfo& shown) {
        shown.preview_picture = load_picture(path());
        shown.icon.reset(make_icon(shown.preview_picture.get()));
    };
    return cell;
}

// A category is there by its picture: a folder without one is not listed.
SelectorDataCache::Cells read_categories(const std::string& library) {
    CCategoryNameLookupTable& names = *CCategoryNameLookupTable::getInstance();
    names.load(TQzStringUTF8::FromUTF8(compute_library_path(library, ContentDomain::Resources)));
    SelectorDataCache::Cells cells;
    for (const ContentDomain domain : kUsersThenShipped)
        for (const std::string& picture : pictures_in(compute_library_path(library, domain))) {
            const std::string key = ShortFileName(std::filesystem::path(picture).stem().string());
            // The user's folder is read first, so a shipped category with the same key is passed
            // over.
            if (std::ranges::count(cells, key, [](const auto& cell) { return cell->key; })) continue;
            Str255 name;
            names.getName(PStr(key), name);
            cells.push_back(make_cell(key, std::string(TextOf(name)), [picture] { return picture; }));
        }
    return cells;
}

std::string display_name_of(const BrushKeys& brush) {
    const std::string path = compute_variant_path(brush, VariantFile::Definition, GetBrushDomain(brush));
    int16_t table = -1, index = -1;
    std::string name = brush.variant;
    // Without both a table and an index for the path, the name stays the variant's key.
    if (CStringSubstitution::getSubstitutionIndex(TQzStringUTF8::FromUTF8(path), table, index) && table != -1 &&
        index != -1)
        CStringSubstitution::getInstance()->getDisplayString(table, index, brush.variant, name);
    return name;
}

SelectorDataCache::Cells read_variants(const std::string& library, const std::string& category) {
    constexpr int16_t kTexts = 800, kReadingBrushes = 26;
    SelectorDataCache::Cells cells;
    const std::vector<std::string> variants = get_variants(library, category);
    const bool was_aborted = aborted; // of a playback that asks for a brush
    wk_start(PStr(IndexedString(kTexts, kReadingBrushes)));
    for (const std::string& variant : variants) {
        // Counts the variants already done: at the third of four this is 2 / 4 = 0.5. The loop
        // does not run for an empty category, so nothing is divided by zero.
        wk_fraction(static_cast<double>(cells.size()) / static_cast<double>(variants.size()), false);
        const BrushKeys brush{library, category, variant};
        cells.push_back(make_cell(variant, display_name_of(brush),
                                  [brush] { return get_variant_picture(brush, VariantFile::DabPreview); }));
    }
    wk_done();
    // Whatever became of the flag during the reading, the caller finds its own value again. The
    // loop does not look at it, so the list is whole in either case.
    aborted = was_aborted;
    return cells;
}

} // namespace

SelectorDataCache::Cells SelectorDataCache::get(const std::string& key, const std::function<Cells()>& read) {
    constexpr size_t kMostLists = 6;
    auto& cache = selectors.cache;
    if (!cache.contains(key)) {
        Cells fresh = read();
        // An empty list is not kept, so the next call looks on the disk again.
        if (fresh.empty()) return {};
        // Makes room before the new list goes in, so that at most six are kept. The one that goes
        // is the first in the order of keys, whatever its age.
        if (cache.size() >= kMostLists) cache.erase(cache.begin());
        cache[key] = std::move(fresh);
    }
    // The caller's control takes over the cells it gets, so it is given clones and the kept list
    // stays whole for the next caller.
    Cells copy;
    for (const auto& cell : cache[key])
        copy.push_back(cell->clone());
    return copy;
}

// Destroys the workspace selectors too, so a pointer from getWorkspaceInstance must not be used
// after this. Their destructors take them out of all_variant_selectors, and the next request for
// such a path makes a new selector.
void SelectorDataCache::finalize() {
    selectors.cache.clear();
    selectors.workspace_variants.clear();
    for (BLTrackerBuddy* list : tracker_lists())
        list->forgetPictures();
}

MenuRef brush_menu() { return GetMenuInfo("A8C98340-ABDA-432B-9D07-AC24FDD789E0").menu; }

CBrushListControl::CBrushListControl(const Rect& face, WindowRef parent, MenuRef menu, int16_t settings)
    : CDropDownListControl(face, parent, menu, kVisibleRows) {
    settings_id = settings;
}

const NativePicture* CBrushListControl::GetPreview(int index) const {
    // An index without a cell ends here as null, before its pictures are asked for.
    return GetCell(index) ? GetCellWithPictures(index)->preview_picture.get() : nullptr;
}

void CBrushListControl::SelectorMouseDown(Rect anchor, const EventRecord& event) {
    // A list made without a menu gets the brush menu at the first mouse down.
    if (!selector_menu) selector_menu = brush_menu();
    CDropDownListControl::SelectorMouseDown(anchor, event);
}

void CBrushListControl::DrawFaceOf(const std::string& name, const NativePicture* picture) const {
    if (!parent_window) return;
    const PortGuard port(GetWindowPort(parent_window));
    const OwnedHandle icon(make_icon(picture));
    draw_pic(icon.get(), DrawFace(name, picture));
}

Handle make_icon(const NativePicture* picture) {
    constexpr int16_t kSide = CDropDownListControl::kIconSize;
    const Handle pic = picture ? make_new_pic(kSide, kSide) : nullptr;
    const PicView view(pic);
    // The view is empty when there is no picture or no pic could be made.
    if (!view) return pic;
    // Opaque white lies under the picture, so its transparent parts come out white. After the
    // drawing the top byte is cleared: 0xFFFFFFFF becomes 0x00FFFFFF.
    std::ranges::fill(view.all(), 0xFFFFFFFF);
    CGContextRef context = CGBitmapContextCreate(view.pixels, kSide, kSide, 8, 0, CGColorSpaceCreateDeviceRGB(),
                                                 kCGImageAlphaPremultipliedFirst);
    CGContextDrawImage(context, CGRectMake(0, 0, kSide, kSide), picture->GetPicture());
    CGContextRelease(context);
    for (uint32_t& pixel : view.all())
        pixel &= 0xFFFFFF;
    return pic;
}

void draw_stroke_row(const Rect& row, const NativePicture* stroke, std::string_view name) {
    constexpr int kInset = 3, kStrokeWidth = 151, kGap = 8;
    // In a row that starts at 0 the stroke takes 3 to 154 and the name begins at 162. The place
    // stays reserved without a stroke, so that the names line up.
    const Rect place = make_rect(row.top, row.left + kInset, row.bottom, row.left + kInset + kStrokeWidth);
    if (stroke) Tessary::Umbrane::Framework::Mac::drawImage(place, stroke->GetPicture());
    draw_value(name, make_rect(row.top, place.right + kGap, row.bottom, row.right));
}

// --- Categories

CBrushSelector::CBrushSelector(const Rect& face, WindowRef parent, MenuRef menu)
    : CBrushListControl(face, parent, menu, kCategorySettings) {}

CBrushSelector* CBrushSelector::getInstance() {
    static auto* selector = new CBrushSelector;
    return selector;
}

void CBrushSelector::ResetData(const std::string& library) {
    shown_library = library;
    SetCells(SelectorDataCache::get(library, [&] { return read_categories(library); }));
    if (this == getInstance()) ApplyFilter();
}

// For the category in hand the command repeats the current variant under its own name. For another
// one the name is the category's, and the variant is the one noted in its data file, or empty when
// no note could be read.
std::unique_ptr<Tessary::Umbrane::Commands::CCommand> CBrushSelector::GetCommand(int index) {
    if (!GetCell(index)) return nullptr;
    const BrushKeys current = CurrentBrushSelection::keys();
    std::string name = GetDisplayName(index), variant;
    if (shown_library == current.library && GetKey(index) == current.category) {
        name = CurrentBrushSelection::getVariantDisplayName();
        variant = current.variant;
    } else {
        open_category_data_file({shown_library, GetKey(index), {}}, variant);
    }
    return std::make_unique<Tessary::Umbrane::Commands::CCmdSetBrush>(shown_library, GetKey(index), name, variant);
}

void CBrushSelector::OnSelectionChanged() { goto_brush_by_key(GetSelectedKey()); }

void CBrushSelector::OnDraw() {
    if (this != getInstance()) return CBrushListControl::OnDraw();
    // A category that the workspace hides has a name all the same.
    DrawFaceOf(CurrentBrushSelection::getCategoryDisplayName(),
               GetPreview(GetIndexByKey(CurrentBrushSelection::getCategoryKey())));
}

// --- Variants

std::string CVariantWorkspacePath::Make(const std::string& library, const std::string& category) {
    return library + std::string(kPathSeparator) + category;
}

bool CVariantWorkspacePath::Split(const std::string& path, std::string& library, std::string& category) {
    const size_t at = path.find(kPathSeparator);
    if (at != path.npos) library = path.substr(0, at);
    category = at == path.npos ? path : path.substr(at + kPathSeparator.size());
    return at != path.npos;
}

CVariantSelector::CVariantSelector(const Rect& face, WindowRef parent, MenuRef menu)
    : CBrushListControl(face, parent, menu, kVariantSettings) {
    // Lets VariantSetChanged find this selector, whoever made it.
    selectors.all_variant_selectors.push_back(this);
    stroke_layout = {.cell_width = 310, .cell_height = 29, .visible_rows = 16, .columns = 1};
    list_mode = ListMode::Strokes;
    InitControl();
}

void CVariantSelector::OnListDraw(bool isSelected, const Rect& rect, Point cell) {
    if (list_mode != ListMode::Strokes) return CDropDownListControl::OnListDraw(isSelected, rect, cell);
    // The ground is painted first, so a place without a cell is left as an empty field.
    Look::fill(rect, isSelected ? Look::colours().selected : Look::colours().field);
    if (const int index = IndexOf(cell); GetCell(index))
        draw_stroke_row(make_rect(rect.top, rect.left, rect.bottom, rect.right - RightMargin()),
                        GetStrokePicture(index), GetShownName(index));
}

CVariantSelector::~CVariantSelector() { std::erase(selectors.all_variant_selectors, this); }

CVariantSelector* CVariantSelector::getInstance() {
    static auto* selector = new CVariantSelector;
    return selector;
}

// Makes the selector and reads its list at the first request for a path; later requests get the
// same one. It lives inside the map, whose entries do not move when others are added, so the
// pointer holds until SelectorDataCache::finalize.
CVariantSelector* CVariantSelector::getWorkspaceInstance(const std::string& path) {
    const auto [entry, fresh] = selectors.workspace_variants.try_emplace(path);
    if (fresh) {
        // A path without the separator is the name of a category alone, and Split then leaves this
        // library in place.
        std::string library = brush_library_name, category;
        CVariantWorkspacePath::Split(path, library, category);
        entry->second.ResetData(library, category);
    }
    return &entry->second;
}

void CVariantSelector::VariantSetChanged(const std::string& category) {
    // Must come before the loop: it drops the kept cells, which ResetData would otherwise get
    // again, and it destroys the workspace selectors, which thereby leave the vector that the loop
    // runs through.
    SelectorDataCache::finalize();
    for (CVariantSelector* selector : selectors.all_variant_selectors) {
        if (selector->category() != category) continue;
        // Taken before ResetData, which makes a selection of its own from the category's data
        // file.
        const std::string selected = selector->GetSelectedKey();
        selector->ResetData(brush_library_name, category);
        selector->ApplyFilter();
        selector->SelectByKey(selected);
    }
}

void CVariantSelector::ResetData() { ResetData(brush_library_name, CurrentBrushSelection::getCategoryKey()); }

void CVariantSelector::ResetData(const std::string& library, const std::string& category) {
    shown = {library, category, {}};
    // Strokes are kept by the variant's key alone. If they stayed, a variant with the same key in
    // another category would show the wrong one.
    strokes.clear();
    SetCells(
        SelectorDataCache::get(GetWorkspaceItemKey(), [&] { return read_variants(shown.library, shown.category); }));
    if (this == getInstance()) ApplyFilter();
    std::string last;
    // The first variant is selected when no note can be read or the noted variant is not in the
    // list.
    if (!open_category_data_file(shown, last) || !SelectByKey(last)) SelectByIndex(0);
    // Only the shared list tells the layouts which category is shown.
    if (this != getInstance()) return;
    *categoryDS.address() = static_cast<int16_t>(CBrushSelector::getInstance()->GetIndexByKey(shown.category));
    categoryDS.notify();
}

std::unique_ptr<Tessary::Umbrane::Commands::CCommand> CVariantSelector::GetCommand(int index) {
    if (!GetCell(index)) return nullptr;
    return std::make_unique<Tessary::Umbrane::Commands::CCmdSetBrush>(shown.library, shown.category,
                                                                      GetDisplayName(index), GetKey(index));
}

// The shared list passes its row to set_brush_variant. Another list may show a category that is
// not the current one, so it has to name the category along with the variant.
void CVariantSelector::OnSelectionChanged() {
    if (this == getInstance())
        set_brush_variant(GetSelectedIndex());
    else
        goto_brush_by_key(shown.category, GetSelectedKey());
}

void CVariantSelector::OnDraw() {
    if (this != getInstance()) return CBrushListControl::OnDraw();
    DrawFaceOf(CurrentBrushSelection::getVariantDisplayName(), picture_of_current_variant());
}

const NativePicture* CVariantSelector::GetStrokePicture(int index) const {
    // The entry is made before the file is looked for, so a variant without a stroke keeps its
    // null and is not searched for again. The picture belongs to the map and is gone after the
    // next ResetData.
    const auto [entry, fresh] = strokes.try_emplace(GetKey(index));
    if (fresh) entry->second = GetBrushStroke({shown.library, shown.category, entry->first});
    return entry->second.get();
}

std::vector<std::string> get_variants(const std::string& library, const std::string& category) {
    // The names are turned into UTF-8 only to compare them; the set keeps them in Mac Roman, as
    // they came.
    const auto before = [](const std::string& a, const std::string& b) {
        return NameSortsBefore(UTF8FromMacRoman(a), UTF8FromMacRoman(b));
    };
    // Two names of which neither sorts before the other count as one, and the set keeps the one it
    // got first. The names come out sorted, which is the order of the cells.
    std::set<std::string, decltype(before)> variants(before);
    for (const ContentDomain domain : kUsersThenShipped)
        for (std::string& variant : variants_in(compute_category_path({library, category, {}}, domain)))
            variants.insert(std::move(variant));
    return {variants.begin(), variants.end()};
}

// The user's variants don't borrow a shipped picture.
std::string get_variant_picture(const BrushKeys& brush, VariantFile picture) {
    for (const ContentDomain domain : kUsersThenShipped) {
        // A user's variant without a picture of its own therefore gets the empty path, for which
        // load_picture gives null.
        if (domain == ContentDomain::Resources && GetBrushDomain(brush) == ContentDomain::User) break;
        if (has_variant_file(brush, picture, domain)) return compute_variant_path(brush, picture, domain);
    }
    return {};
}

std::unique_ptr<NativePicture> GetBrushPreview(const BrushKeys& brush) {
    return load_picture(get_variant_picture(brush, VariantFile::DabPreview));
}

std::unique_ptr<NativePicture> GetBrushStroke(const BrushKeys& brush) {
    return load_picture(get_variant_picture(brush, VariantFile::StrokePreview));
}

void update_brush_selector() {
    SelectorDataCache::finalize();
    CBrushSelector& categories = *CBrushSelector::getInstance();
    // Copied before the list is read and selected anew. The brush to go to is then made of the
    // category that the list has really selected and the variant from this copy.
    const BrushKeys current = CurrentBrushSelection::keys();
    categories.ResetData();
    categories.SelectByKey(current.category);
    goto_brush_by_key(categories.GetSelectedKey(), current.variant);
}

void update_variant_selector() {
    SelectorDataCache::finalize();
    CVariantSelector& variants = *CVariantSelector::getInstance();
    // ResetData selects the variant noted in the data file, so the current one has to be selected
    // after it. OnSelectionChanged then installs it.
    variants.ResetData();
    variants.SelectByKey(CurrentBrushSelection::getVariantKey());
    variants.OnSelectionChanged();
}
