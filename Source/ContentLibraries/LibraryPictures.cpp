/*
 * Takes pictures out of the libraries as layers or documents, at a scale if wanted, and saves
 * documents and layers into them. On the way out both forms pass through rescaled, which keeps the
 * cells of a nozzle equal in size. On the way in the checks for a writable library come first,
 * then the name dialog and the question about replacing, and only then is anything copied or
 * stored. Patterns are flattened before saving, nozzles are saved as the document stands, and
 * layers for the portfolio have their pieces moved out into a group.
 */
#include "Source/ContentLibraries/LibraryPictures.h"

#include "Platform/Basics/Text.h"
#include "RIPLib/Source/PicDB/TopBytes.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/CanvasOps/Engines/Resample.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/ContentLibraries/ImagePortfolio.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/NameDialog.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/DocumentFile.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/PictureCreation.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Selections/SelectionState.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/Workspaces/ContentFiles.h"
#include "Source/Workspaces/WorkspaceElements.h"

namespace {

// Rounds to the nearest whole: 5 at a scale of 1.5 gives 7.5 and so 8. The product is formed in 64
// bits because a 16.16 scale would soon overflow 32.
int64_t scaled(int measure, Fixed scale) { return (int64_t{measure} * scale + kFixedOne / 2) >> 16; }

// Of a picture with so many items along it.
int16_t scaled_side(int item_side, int items, Fixed scale) {
    constexpr int64_t kLongest = 8191;
    // The item is rounded before it is multiplied, so that all items get the same whole size, and
    // never less than 1. Three items of 1500 at scale 2 would need 9000 and are held to 8191.
    return static_cast<int16_t>(std::min(std::max<int64_t>(scaled(item_side, scale), 1) * items, kLongest));
}

void copy_attributes(const picture& from, picture& to, Fixed scale) {
    to.selected = from.selected;
    std::ranges::copy(from.name, to.name);
    if (from.note) to.AddNote(from.note.get());
    to.feather = from.feather;
    to.feather_state = from.feather_state;
    to.wrap_on = from.wrap_on;
    to.wrap_kind = from.wrap_kind;
    // A distance in pixels, so it has to follow the scale of the picture.
    to.wrap_shift = static_cast<int16_t>(scaled(from.wrap_shift, scale));
    to.bounds = to.whole();
    const auto* old_layer = dynamic_cast<const layer*>(&from);
    // Layer properties are carried over only when both pictures are layers; other combinations get
    // just the attributes above.
    if (auto* new_layer = dynamic_cast<layer*>(&to); new_layer && old_layer) new_layer->properties() = *old_layer;
}

// Takes over `own`. `make` gives an empty picture of a height and width.
template <class Picture, class Make>
Picture* rescaled(Picture* own, Fixed scale, NozzleLayout* nozzle, Make make) {
    // Null is passed through, and at full scale the picture itself is the answer.
    if (!own || scale == kFixedOne) return own;
    // Whole items only: a width of 250 with items of 100 gives two columns, and the remaining 50
    // are left out.
    const int rows = nozzle ? own->height / nozzle->item_height : 1,
              columns = nozzle ? own->width / nozzle->item_width : 1;
    const int16_t height = scaled_side(nozzle ? nozzle->item_height : own->height, rows, scale);
    const int16_t width = scaled_side(nozzle ? nozzle->item_width : own->width, columns, scale);
    const WaitCursor wait;
    // The limit on the sides can leave less than one pixel for an item when there are very many,
    // and then nothing is made.
    Picture* made = height >= rows && width >= columns ? make(height, width) : nullptr;
    // Without a new picture the caller gets the old one at its old size, with the nozzle's layout
    // unchanged to match.
    if (!made) return own;
    // What lies beyond a nozzle's last whole item would push the others out of their cells.
    const Rect used = nozzle ? Rect{0, 0, static_cast<int16_t>(rows * nozzle->item_height),
                                    static_cast<int16_t>(columns * nozzle->item_width)}
                             : own->whole();
    resize_vars from{own->color_plane, 0, used.bottom, used.right}, to{made->color_plane, 0, height, width};
    resizepic(true, used.bottom, used.right, height, width, getscan, &from, putscan, &to, false, kPixelData, 0, 0);
    copy_attributes(*own, *made, scale);
    if (nozzle) {
        // Worked out from the real sides, since the limit may have shortened them: 8191 over three
        // rows gives 2730. The old sizes were needed until here for the area to be read.
        nozzle->item_height = static_cast<int16_t>(height / rows);
        nozzle->item_width = static_cast<int16_t>(width / columns);
    }
    // Read from the old picture and scaled one by one, then handed to the new one before the old
    // is disposed of.
    auto measures = pattern_measures(*own);
    for (int16_t& measure : measures)
        measure = static_cast<int16_t>(scaled(measure, scale));
    prepare_library_picture(*made, nozzle, measures);
    // The caller's pointer is dead from here on; only the returned picture may be used.
    dispose_picture(own);
    return made;
}

} // namespace

OwnedLayer flat_copy(canvas& doc) {
    // Works on the document itself, before its rows are composited.
    let_watercolour_dry(doc);
    OwnedLayer copy(make_picture_scrap(doc.height, doc.width, 0));
    if (!copy) return nullptr;
    copy_attributes(doc, *copy, kFixedOne);
    for_composited_rows(
        doc, [&](int16_t y, std::span<uint32_t> row) { copy->color_plane->pb_put(y, 0, doc.width, row.data()); });
    // In the top bytes 0 stands for selected. Marks in the document that are not an active
    // selection are wiped by selecting everything; otherwise existing marks are kept, unless there
    // are none.
    if (has_selected_pixels(doc) && !is_selection(&doc, nullptr))
        FillTopBytes(*copy->color_plane, copy->whole(), 0); // what was deselected no longer counts
    else
        select_all_unless_some(*copy);
    return copy;
}

// Stops at the first pixel that is not wholly unselected, so a partial selection counts as one and
// is left alone. Only an image with nothing selected is selected throughout.
void select_all_unless_some(picture& image) {
    std::vector<uint8_t> row(image.width);
    for (int y = 0; y < image.height; ++y) {
        ReadTopBytes(*image.color_plane, y, 0, image.width, row.data());
        if (std::ranges::any_of(row, [](uint8_t cell) { return cell != kUnselected; })) return;
    }
    FillTopBytes(*image.color_plane, image.whole(), 0);
}

// Keeps the name and the side instead of the port, so that the item can be looked up afresh later.
// An item without a port is never marked as the user's.
PairItem PairItem::of(LibraryKind kind, const StoredItem& item) {
    return {item.name, item.port && item.port == library_pair(kind).GetUserPortfolioPort(), item.carried};
}

StoredItem PairItem::find(LibraryKind kind) const {
    // An item carried by a script is in no library, so it is returned without a search. For the
    // others the remembered side is searched first, and the other side still serves if the item is
    // no longer there.
    return carried ? StoredItem{.name = name, .carried = carried} : find_in_pair(kind, name, users);
}

Fixed buildable_scale(Fixed scale) {
    constexpr Fixed kMost = 8;
    // From one sixty-fourth to eight times the size.
    return std::clamp(scale, kFixedOne / (kMost * kMost), kMost * kFixedOne);
}

layer* scaled_library_picture(const StoredItem& item, Fixed scale, NozzleLayout* nozzle) {
    return rescaled(floating_item_picture(item, nozzle), scale, nozzle,
                    [](int16_t height, int16_t width) { return make_picture_scrap(height, width, kClearPixel); });
}

canvas* checked_out_document(const StoredItem& item, Fixed scale, NozzleLayout* nozzle) {
    // A document is built by make_picture where a layer needs make_picture_scrap; apart from that
    // the scaling is the same as in scaled_library_picture.
    canvas* doc = rescaled(floating_item_document(item, nozzle), scale, nozzle, [](int16_t height, int16_t width) {
        return make_picture(height, width, nullptr, kClearPixel, false);
    });
    if (!doc) return nullptr;
    // The layout pointer also tells the kind: null means a pattern.
    const LibraryKind kind = nozzle ? LibraryKind::Nozzles : LibraryKind::Patterns;
    Str255 file_name;
    mac2filename(PStr(item_name(kind, item.name)), file_name);
    doc->setFileName(file_name);
    // Beside the user's library, since what ships cannot be written to.
    const LibraryPlace folder = current_library(kind);
    setCanvasParentFromFSSpec(doc, folder.vRefNum, folder.dirID);
    doc->paper_color = kWhitePixel;
    doc->attachment.reset();
    return doc;
}

bool add_document_to_library(LibraryKind kind, canvas& doc, int16_t dialog, int16_t question,
                             const ItemExtras& extras) {
    // Asked before the dialog, so that nobody types a name for a library that takes nothing.
    if (!writable_user_port(kind)) return false;
    std::string name;
    {
        Str255 file_name;
        SetPascal(file_name, doc.getFileName().StrGet());
        // Only the ending of a known file type is cut off; any other dot is part of the proposed
        // name.
        if (get_file_type(file_name) != UmbrFileType::None) remove_extension(file_name);
        NameDialog ask(dialog, std::string(TextOf(file_name)));
        if (!ask.DoModal()) return false;
        name = new_key(kind, ask.name);
    }
    if (!may_take_name(kind, name, question)) return false;
    const bool copies = kind == LibraryKind::Patterns;
    const OwnedLayer copy = copies ? flat_copy(doc) : nullptr;
    // A missing copy is an error only for patterns, as nozzles never have one.
    if (copies && !copy) return stop_alert(kNoMemoryMessage), false;
    // The port is asked for again here and not carried across the dialog and the alert.
    if (!save_floating_item(*writable_user_port(kind), copies ? static_cast<cruiser&>(*copy) : doc, name, extras))
        return false;
    show_new_library_item(kind, name);
    return true;
}

// Groups are containers too, but only a layer with pieces inside needs taking apart.
static bool has_pieces(cruiser* item) { return item->kind == CruiserKind::Layer && as_container(item); }

// The portfolio keeps no pieces: there they lie above their layer, in a group.
static std::unique_ptr<cruiser> with_pieces_apart(cruiser& item) {
    // All the moving is done on a duplicate, so the document's own layers keep their pieces.
    std::unique_ptr<cruiser> copy(duplicate_cruiser(&item, &item.bounds));
    if (!copy) return nullptr;
    // Pieces are to lie beside their layer, so a layer that stands alone first needs a group
    // around it. The group takes over the duplicate, and copy then owns the group.
    if (has_pieces(copy.get())) {
        cruiser_group* group = make_empty_cruiser_group();
        insqueue(&group->children, copy.release());
        copy.reset(group);
    }
    for (cruiser* each : with_members(copy.get()))
        while (has_pieces(each)) {
            // The last piece is taken first and put directly after the layer. With pieces A, B and
            // C the row grows from C to B, C and then A, B, C, so their order is kept.
            queue* topmost = static_cast<cruiser_group*>(each)->children.prev;
            remqueue(topmost);
            insqueue(each, topmost);
        }
    return copy;
}

bool save_cruiser_to_portfolio(canvas* doc, cruiser* item) {
    constexpr int16_t kNameDialog = 1281, kReplace = 131, kNoShapes = 540, kOnlyImageLayers = 570, kReadOnly = 1955;
    portfolio_port* port = GetImagePortfolioPort();
    if (!port || port->read_only) return stop_alert(kReadOnly), false;
    // The alert depends on the reason: shapes in the selection have their own message, and other
    // layers that are not real pictures get the general one.
    if (!asf_are_real_pictures(doc))
        return stop_alert(floating_selection_stats(doc).has_shapes ? kNoShapes : kOnlyImageLayers), false;
    std::string name(TextOf(item->name));
    // The text has to be set before the dialog that shows it is made.
    ParamTextUTF8(0, dialog_hooks.with_keys("Alt"));
    if (NameDialog ask(kNameDialog, name); ask.DoModal())
        name = new_key(LibraryKind::Portfolio, ask.name);
    else
        return false;
    if (!may_take_name(LibraryKind::Portfolio, name, kReplace)) return false;
    // Members of a group are looked at as well. The duplicate is made only when something has
    // pieces; otherwise the item is saved directly.
    const bool in_parts = std::ranges::any_of(with_members(item), has_pieces);
    const std::unique_ptr<cruiser> apart = in_parts ? with_pieces_apart(*item) : nullptr;
    if (in_parts && !apart) return stop_alert(kNoMemoryMessage), false;
    if (!save_floating_item(*port, apart ? *apart : *item, name)) return false;
    // Only after a successful save, so that the display shows the new item.
    redo_portfolio();
    return true;
}
