/*
 * Makes a nozzle document out of the members of a group, and loads nozzle documents from files as
 * the source of the hose. A document carries its layout in its note; where a user opens a file
 * without one, the layout comes from an old resource or a dialog and is then written into the
 * note. All ways of loading end in one function, which flattens the picture, makes it the source
 * and records the token. Playing that token, or reloading by path, relies on the note alone.
 */
#include "Source/ContentLibraries/NozzleMaking.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/CanvasOps/Layers/Collapse.h"
#include "Source/ContentLibraries/LibraryPictures.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/ContentLibraries/PortfolioItems.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/DocumentFile.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Workspaces/ContentsManager.h"

// --- From a group

NozzleGrid nozzle_grid(int items) {
    // Cells are added until they form a rectangle less than three times as wide as high. 7 items
    // give only 1 by 7, so 8 cells are tried: 2 rows of 4, with one cell left empty. The search
    // ends at the next square number at the latest.
    constexpr int kTooOblong = 3;
    for (int cells = std::max(items, 1);; ++cells) {
        int rows = static_cast<int>(std::sqrt(cells));
        while (cells % rows)
            --rows;
        if (cells / (rows * rows) < kTooOblong) return {rows, cells / rows};
    }
}

static void put_shown(layer& image, canvas& doc, int top, int left) {
    std::vector<uint32_t> row(static_cast<size_t>(RectWidthOf(image.bounds)));
    const Span first{false, image.bounds.top, image.bounds.left, RectWidthOf(image.bounds)};
    for (int i = 0; i < RectHeightOf(image.bounds); ++i) {
        read_shown(image, first.moved(0, i), row.data());
        // A document shows the colours of its clear pixels too; those of a text's are the letters'.
        for (uint32_t& pixel : row)
            pixel = std::min(pixel, kClearPixel);
        doc.color_plane->pb_put(top + i, left, first.count, row.data());
    }
}

canvas* nozzle_from_group(cruiser_group& group) {
    NozzleLayout layout;
    std::vector<layer*> images;
    for (cruiser* member : listed<cruiser>(group.children)) {
        // A group is what a text with a shadow has become.
        picture* image = member->kind == CruiserKind::Layer   ? static_cast<layer*>(member)
                         : member->kind == CruiserKind::Group ? member->CreateLMCache()
                                                              : nullptr;
        if (!image) continue;
        // Each image goes to the front, so the last child of the group fills the first cell. Its
        // bounds are recomputed before they are measured, since the largest height and width set
        // the size of every cell.
        images.insert(images.begin(), static_cast<layer*>(image));
        recompute_mask_bounds(images.front(), false);
        layout.item_height = std::max(layout.item_height, static_cast<int16_t>(RectHeightOf(image->bounds)));
        layout.item_width = std::max(layout.item_width, static_cast<int16_t>(RectWidthOf(image->bounds)));
    }
    if (images.empty()) return nullptr;
    layout.counts = {static_cast<int16_t>(images.size()), 1, 1};

    const WaitCursor wait;
    const auto [rows, columns] = nozzle_grid(layout.counts[0]);
    const int height = rows * layout.item_height, width = columns * layout.item_width;
    const ContentsManager& contents = *ContentsManager::GetInstance();
    FSSpec file;
    FSMakeFSSpec(contents.GetVolRefNum(ContentDomain::User), contents.GetDirID(ContentDomain::User),
                 PStr(message_text(kUntitledMessage)), &file);
    // The size is tested as `int` before it is narrowed to 16 bits. Too large a picture and a
    // failed creation end in the same message.
    canvas* doc =
        std::max(height, width) > kLargestSide
            ? nullptr
            : make_picture(static_cast<int16_t>(height), static_cast<int16_t>(width), &file, kClearPixel, false);
    if (!doc) {
        stop_alert(kNoMemoryMessage);
        return nullptr;
    }
    for (int cell = 0; layer * image : images) {
        // Each image is centred in its cell. With 4 columns of width 30, an image 20 wide in cell
        // 5 starts at 1 * 30 + 5 = 35. `left` must be worked out first, because the line for `top`
        // advances `cell`.
        const int left = cell % columns * layout.item_width + (layout.item_width - RectWidthOf(image->bounds)) / 2;
        const int top = cell++ / columns * layout.item_height + (layout.item_height - RectHeightOf(image->bounds)) / 2;
        put_shown(*image, *doc, top, left);
    }
    doc->paper_color = kWhitePixel;
    doc->AddNote(PStr(nozzle_note(layout)));
    return doc;
}

void group_to_structured_clone(cruiser_group& group) {
    constexpr int16_t kBlackIsClear = 317;
    for (const cruiser* member : listed<cruiser>(group.children))
        if (member->kind == CruiserKind::Group) return library_alert(LibraryMessage::GroupInNozzle);
    // Shapes, texts and the like become pixels first, if the user agrees.
    if (group_needs_commit(&group) && !commit_to_floater_dialog(&group)) return;
    canvas* doc = nozzle_from_group(group);
    if (!doc || !make_edit_window(doc, false)) return;
    doc->effect_rect = doc->whole();
    doc->dirty = true;
    show_hint_once(kBlackIsClear);
}

// --- From a file

namespace {

constexpr ResType kOldLayout = 'SCDA';

class LayoutDialog : public CDialogHandler {
public:
    // The dialog starts with the whole picture as a single item. It keeps a reference to the
    // document, which must outlive it.
    explicit LayoutDialog(const canvas& doc) : CDialogHandler(160, nullptr), layout{doc.width, doc.height}, doc(doc) {
        constexpr int16_t kNoDialog = 217;
        if (!Dialog()) {
            stop_alert(kNoDialog);
            return;
        }
        for (int16_t item = kFirstField; const int16_t* value : Fields())
            PutLong(item++, *value);
        SelectDialogItemText(Dialog(), kFirstField, 0, INT16_MAX);
    }

    NozzleLayout layout;

private:
    static constexpr int16_t kFirstField = 3, kFirstLabel = 10;

    // The order is that of the dialog's items, 3 to 8; the constructor and `OnOk` both count along
    // with it.
    std::array<int16_t*, 6> Fields() {
        return {&layout.item_width, &layout.item_height, &layout.ranks,
                &layout.counts[0],  &layout.counts[1],   &layout.counts[2]};
    }
    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        constexpr int16_t kFieldOfLabel[] = {3, 4, 3, 4, 5, 6, 6, 7, 7, 8, 8};
        // A click on a label selects the text of its field: item 12 gives index 2 and so field 3.
        // The table covers items 10 to 20.
        if (item >= kFirstLabel) SelectDialogItemText(Dialog(), kFieldOfLabel[item - kFirstLabel], 0, INT16_MAX);
        return DialogChoice::None;
    }
    bool OnOk() override {
        constexpr int kMostInRank = 1000;
        for (int16_t item = kFirstField; int16_t * value : Fields())
            *value = Truncate<int16_t>(QGetDoubleIText(GetHandle(item++)));
        // `fits` comes first because it rules out zero sizes before the divisions. The items must
        // also fill the picture without remainder: a width of 360 takes items of 30 but not of 32.
        // All three counts must be in range, even those beyond `ranks`.
        const bool good =
            layout.fits(doc.height, doc.width) && doc.width % layout.item_width == 0 &&
            doc.height % layout.item_height == 0 &&
            std::ranges::all_of(layout.counts, [](int count) { return count >= 1 && count <= kMostInRank; });
        if (!good) SysBeep(1);
        return good;
    }

    const canvas& doc;
};

std::optional<NozzleLayout> noted_layout(const canvas& doc) {
    return get_structured_clone_info(TextOf(doc.note.get()), doc.height, doc.width);
}

// Documents once kept it as a resource. Without `forget` the file is only read.
std::optional<NozzleLayout> old_layout(const canvas& doc, bool forget) {
    FSSpec spec;
    const ResFileScope current(-1);
    const int16_t file = getCanvasFSSpec(&doc, &spec)
                             ? int16_t{-1}
                             : open_resource_file(&spec, forget ? fsRdWrPerm : fsRdPerm, false, false);
    if (file == -1) return {};
    std::array<int16_t, 8> values{};
    const bool found = read_resource(file, sizeof values, values.data(), kOldLayout, int16_t{0});
    if (found && forget) {
        // `Get1Resource` looks only in the current resource file, so this one must be made current
        // first.
        UseResFile(file);
        DestroyResourceAndHandle(Get1Resource(kOldLayout, 0));
    }
    CloseResFile(file);
    const NozzleLayout layout{values[0], values[1], values[2], {values[3], values[4], values[5]}};
    return found && layout.fits(doc.height, doc.width) ? std::optional(layout) : std::nullopt;
}

// For a document whose note does not tell; it does afterwards, also in the file.
std::optional<NozzleLayout> settle_layout(canvas& doc) {
    auto layout = old_layout(doc, false);
    const bool was_old = layout.has_value();
    if (!layout) {
        LayoutDialog dialog(doc);
        if (!dialog.DoModal()) return {};
        layout = dialog.layout;
    }
    doc.AddNote(PStr(nozzle_note(*layout)));
    // The old resource is removed only once the file with the note has been written. If writing
    // fails, it can still tell the layout next time.
    if (write_out_file(&doc, true, true, false, false) == noErr && was_old) old_layout(doc, true);
    return layout;
}

canvas* read_nozzle_file(const FSSpec* file, const unsigned char* prompt = nullptr) {
    return read_file(file, {.image_hose = true, .although_open = true, .add_to_recent = false}, prompt);
}
canvas* ask_for_nozzle_file() {
    constexpr int16_t kLoadNozzle = 332;
    return read_nozzle_file(nullptr, PStr(message_text(kLoadNozzle)));
}

// The hose reads the canvas alone.
void merge_layers(canvas& doc) {
    // The flat copy is made while the layers still exist; if it fails, the document keeps them.
    // They are freed only after the copy has been drawn onto the canvas.
    const OwnedLayer flat = flat_copy(doc);
    if (!flat) return;
    const Rect whole = doc.whole();
    blit_pd(&whole, 0, 0, UINT32_MAX, flat.get(), &doc);
    set_floating_picture(&doc, nullptr);
    free_records<cruiser>(doc.children, dispose_cruiser);
}

// Takes over the document: without a layout it is disposed of, and the caller must not use it
// after false. Layers are merged before the picture is prepared, and the source is set before
// recording, which reads the name from it.
bool take_as_nozzle(canvas* doc, const std::optional<NozzleLayout>& layout) {
    if (!layout) {
        dispose_picture(doc);
        return false;
    }
    emptyqueue(&doc->children) ? select_all_unless_some(*doc) : merge_layers(*doc);
    prepare_library_picture(*doc, &*layout); // or the black around its pictures shows when they are turned or scaled
    set_hose_source(doc, *layout);
    rec_nozzle_load();
    return true;
}

struct nozzle_file {
    Str255 name = {};
};
constexpr token_field kFile[] = {{nullptr, kStringField, offsetof(nozzle_file, name), 1, 0, {254}}};

} // namespace

void structured_clone_open() {
    canvas* doc = ask_for_nozzle_file();
    if (!doc) return;
    // The present nozzle is dropped only after a file has been read, so cancelling the choice of
    // file keeps it. Cancelling the layout dialog afterwards leaves no nozzle.
    set_hose_source(nullptr);
    const auto noted = noted_layout(*doc);
    take_as_nozzle(doc, noted ? noted : settle_layout(*doc));
}

bool load_nozzle_playback(const std::string& name) {
    constexpr int16_t kNotFound = 333, kNoLayout = 334;
    set_hose_source(nullptr);
    const SFDirectory& folder = SavedSFState::GetInstance()->ImageHose;
    const LibraryPlace place{name, static_cast<int16_t>(-folder.volume), folder.folder};
    FSSpec file;
    canvas* doc = nullptr;
    // A remembered volume of 0 means there is no folder to look in. In that case, or if the file
    // is missing or unreadable, the user is asked for one.
    if (folder.volume && place.exists() && SpecFromPath(place.path(), &file) == noErr) doc = read_nozzle_file(&file);
    if (!doc) doc = ask_for_nozzle_file();
    if (doc && take_as_nozzle(doc, noted_layout(*doc))) return true;
    // `doc` may be disposed of by now; it is only tested for null, to tell a missing layout from a
    // missing file.
    stop_alert(doc ? kNoLayout : kNotFound);
    return false;
}

std::string loaded_nozzle_path() {
    const canvas* doc = as_document(structured_clone_source);
    FSSpec file;
    return doc && getCanvasFSSpec(doc, &file) == noErr ? PathFromSpec(file) : std::string();
}

void reload_nozzle(const std::string& path) {
    FSSpec file;
    // Nothing is cleared beforehand, so the present nozzle stays when the path is empty, the file
    // is gone or its note gives no layout.
    if (path.empty() || SpecFromPath(path, &file) != noErr || !LibraryPlace::of(file).exists()) return;
    const read_options silently{.image_hose = true, .quiet = true, .report_errors = false, .add_to_recent = false};
    if (canvas* doc = read_file(&file, silently)) take_as_nozzle(doc, noted_layout(*doc));
}

void rec_nozzle_load() {
    const canvas* doc = as_document(structured_clone_source);
    if (!doc) return;
    nozzle_file file;
    // Only the file's name is recorded, without its folder; playback looks for it in the
    // remembered nozzle folder.
    SetPascal(file.name, doc->getFileName().StrGet());
    rec_fields(token_nozzle_load, kFile, &file);
}

bool proc_nozzle_load(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    nozzle_file file;
    if (!handle_fields(token_nozzle_load, kFile, &file, mode, channel, header, cursor, alternate)) return false;
    // In other modes handling the fields is enough; only play mode loads the file, and its failure
    // is passed on.
    return mode != kPlayMode || load_nozzle_playback(std::string(TextOf(file.name)));
}
