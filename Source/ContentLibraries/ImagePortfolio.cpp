/*
 * Opens library files and places stored layers and groups into the current document. A library
 * file becomes an owned port after its kind has been checked, and the portfolio's port is handed
 * on to the ContentsManager. place_portfolio_item lets place do the work with recording paused,
 * then records the whole as one command. proc_portfolio_place plays that command back and goes
 * through the same function.
 */
#include "Source/ContentLibraries/ImagePortfolio.h"

#include "Platform/Basics/FileTypes.h"
#include "Platform/Basics/Text.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/ContentLibraries/CarriedItems.h"
#include "Source/ContentLibraries/LibraryBrowser.h"
#include "Source/ContentLibraries/LibraryTokens.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Workspaces/ContentsManager.h"
#include "Source/Workspaces/WorkspaceElements.h"

// --- Files

OwnedPort open_library_port(const LibraryPlace& file, OSType kind) {
    OwnedPort port(open_port_file(PStr(file.name), file.vRefNum, file.dirID, file.is_shipped()));
    // A file of another kind is closed again here, as the port is still owned by the local
    // pointer.
    return port && port->header.kind == kind ? std::move(port) : nullptr;
}

LibraryPlace place_of(const portfolio_port* port) {
    return port ? LibraryPlace{port->name, port->vRefNum, port->dirID} : LibraryPlace{};
}

portfolio_port* GetImagePortfolioPort() {
    return ContentsManager::GetInstance()->GetImagePortfolio()->GetPortfolioPort();
}

std::string cur_floater_name;

bool open_portfolio(const LibraryPlace& file) {
    // The new file is opened before anything is replaced, and release then passes the ownership
    // on.
    OwnedPort port = open_library_port(file, kImagePortfolioType);
    if (!port) return false;
    ContentsManager::GetInstance()->GetImagePortfolio()->SetPortfolioPort(port.release());
    redo_portfolio();
    return true;
}

portfolio_folder::portfolio_folder(const LibraryPlace& folder, OSType kind, const std::string& default_name) {
    const std::string path = folder.path();
    LibraryPlace file{default_name};
    std::vector<FolderEntry> entries;
    if (ListFolder(path, &entries) != noErr || FolderFromPath(path, &file.vRefNum, &file.dirID) != noErr) return;
    for (const FolderEntry& entry : entries) {
        FInfo info;
        OSType by_name = 0;
        const LibraryPlace library = file.beside(ShortFileName(entry.name));
        GetFileTypeFromExt(PStr(library.name), by_name);
        // Either the file's type or its extension is enough to make it a candidate; opening it
        // then decides.
        const bool is_library = !entry.isFolder && GetFileInfo(path + '/' + entry.name, &info) == noErr &&
                                (info.fdType == kind || by_name == kind);
        if (is_library && (port = open_library_port(library, kind))) return;
        // The search ends at a file with the default name that could not be opened, so libraries
        // listed after it are not tried, while a sound one listed before it has already been
        // taken.
        if (library == file) break; // damaged: a new one takes its place
    }
    // A file that already has the default name must be moved aside first. If that fails, nothing
    // is created over it and the port stays null.
    if (default_name.empty() || (file.exists() && !put_damaged_aside(file.path()))) return;
    create_port_file(PStr(file.name), file.vRefNum, file.dirID, kind);
    port = open_library_port(file, kind);
}

// --- Placing

namespace {

struct placement {
    int16_t x = 0, y = 0;
    Str255 name = {};
};
constexpr token_field kPlacement[] = {
    {"x", kShortField, offsetof(placement, x), -INT16_MAX, INT16_MAX, {234}},
    {"y", kShortField, offsetof(placement, y), -INT16_MAX, INT16_MAX, {235}},
    {.keyword = nullptr, .type = kStringField, .offset = offsetof(placement, name), .row = {236}, .leads = true},
};

// Behind the current layer, which is let go. What floats over a layer is dropped, and the new item floats in its place.
void link_into(canvas& doc, cruiser& item) {
    constexpr int16_t kFloatingObject = 115;
    cruiser* current = doc.current_layer;
    insqueue(current ? current : doc.children.prev, &item);
    if (!current) return;
    if (cruiser_group* holder = holder_of(&doc, current)) {
        // The item was linked next to the floating layer. It is taken out before that layer is
        // dropped, and then linked again according to how the drop went.
        remqueue(&item);
        const bool merged = drop_floater_on_layer(&doc, static_cast<picture*>(current), false);
        if (merged) holder = static_cast<picture*>(doc.current_layer); // a layer with handles has become another
        // Only a layer can float, and only if the drop succeeded. It then joins the end of the
        // holder's children under the general name for floating objects, which replaces the name
        // that place gave it. Otherwise the item goes next to the holder, with its own name.
        const bool can_float = merged && item.kind == CruiserKind::Layer;
        if (can_float) SetPascal(item.name, IndexedString(kTextList, kFloatingObject), sizeof item.name - 1);
        insqueue(can_float ? holder->children.prev : holder, &item);
    }
    deselect_floater(&doc, false);
}

bool place(canvas& doc, Point where, const StoredItem& stored) {
    const RecordingPause pause;
    // Nothing in the document has changed up to here, so a failure needs no undoing.
    cruiser* item = floating_item_instance(stored, where);
    if (!item) return false;
    SetPascal(item->name, item_name(LibraryKind::Portfolio, stored.name), sizeof item->name - 1);
    doc.floater_mask_on = doc.floater_mask_inverted = false;
    if (auto* image = dynamic_cast<layer*>(item)) {
        image->selection_masks = image->selection_inverted = false;
        convert_selected_to_rendered(image->friskets);
    }
    // Taken before link_into lets go of the current layer, so that the undo step holds the
    // selection as it was.
    const std::vector<const cruiser*> chosen = selected_layers(&doc);
    link_into(doc, *item);
    item->selected = true;
    set_floating_picture(&doc, item);
    // Without an undo step the item is still placed; just the way back is missing.
    if (init_other_undo(&doc, kUndoLayerInserted, token_portfolio_place, false)) {
        open_undo_step->position = item;
        open_undo_step->chosen = chosen;
        done_with_undo();
    }
    doc.dirty = true;
    inval_picture_rect(&doc, &item->bounds);
    set_tool(ToolNumber::LayerAdjuster);
    return true;
}

} // namespace

bool place_portfolio_item(Point where, const StoredItem& item) {
    if (!canvas::main_buffer || !place(*canvas::main_buffer, where, item)) return false;
    // Set after success only, since playback falls back on this name when an item is lost. The key
    // is kept here, while the layer itself shows the name that item_name gives.
    cur_floater_name = item.name;
    rec_own_image(item);
    placement values{where.h, where.v};
    SetPascal(values.name, item.name);
    rec_fields(token_portfolio_place, kPlacement, &values);
    return true;
}

bool proc_portfolio_place(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    placement values;
    if (!handle_fields(token_portfolio_place, kPlacement, &values, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    playback_state& state = played_state(cursor);
    // A Point takes its vertical part first, so y comes before x here, the reverse of placement.
    Point where{values.y, values.x};
    if (state.mapping) xform_pnt(&state, &where);
    if (pre_ver7_script_playing(state)) return abort_playback();
    const std::string name(TextOf(values.name));
    portfolio_port* port = GetImagePortfolioPort();
    const StoredItem own = recorded_image(name, state);
    // An abort while looking for the recorded copy also leaves it empty, so this must be asked
    // before turning to the library.
    if (aborted) return false;
    if (own) {
        place_portfolio_item(where, own);
        return true;
    }
    const auto found = find_library_item(LibraryKind::Portfolio, place_of(port).name, name);
    // When the item is missing and handle_lost_lib_item lets the script go on, the item chosen or
    // placed last is used instead.
    if (!found && !handle_lost_lib_item(LibraryKind::Portfolio, name)) return abort_playback();
    place_portfolio_item(where, lookup_FLOT_resource(port, found.value_or(cur_floater_name)));
    return true;
}
