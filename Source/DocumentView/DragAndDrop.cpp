/*
 * Brings pictures across by dragging: selected layers into another open document, files or picture
 * data from other programs into a window, and the current layer into the image portfolio.
 * DragToOtherPicture shows the target with an outline in exclusive-or mode, so every outline drawn
 * has to be drawn once more at the same place before anything changes. Layers and outside pictures
 * both enter through insert_pasted_floater, and the receiving document is made active before that.
 */
#include "Source/DocumentView/DragAndDrop.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Drawing/Regions.h"
#include "Platform/Exchange/Drag.h"
#include "Source/CanvasOps/ClipboardCommands.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/MetaUndo.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/CanvasOps/SystemClipboard.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/ContentLibraries/LibraryPictures.h"
#include "Source/Core/Rectangles.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Shapes/PathStrings.h"
#include "Source/WetMedia/WatercolourDrying.h"

namespace {

void copy_into(canvas* target, const std::vector<cruiser*>& items, Point offset) {
    make_buffer_active(target);
    const CMetaUndo one_step(target, L"Undo", L"Paste");
    std::vector<cruiser*> copies;
    for (cruiser* item : items) {
        cruiser* copy = duplicate_cruiser(item, &item->bounds);
        if (!copy) break;
        take_sources_along(copy);
        deselect_floater(target, false);
        const Rect place = offset_rect(item->bounds, offset.h, offset.v);
        insert_pasted_floater(copy, {place.top, place.left});
        p32strcpy(copy->name, item->name);
        copies.push_back(copy);
    }
    if (copies.size() < items.size() && !aborted) stop_alert(kNoMemoryMessage);
    // Each round deselects the copy before it, so all of them are selected together only now.
    for (cruiser* copy : copies)
        copy->selected = true;
    redo_floating_picture();
}

// Copies of the selected layers come to the same places in the other document, moved by an offset.
void copy_all_selected_floaters(canvas* source, canvas* target, Point offset, bool made_for_this) {
    const std::vector<cruiser*> items = selected_floaters();
    let_watercolour_dry(*source); // a copy flows no further
    if (!made_for_this) return copy_into(target, items, offset);
    // The layers were made just for this drag, so undo takes them back out of the source. The
    // undone step then holds them: it is kept while they are copied and forgotten only afterwards,
    // since forgetting it first would take away what is being copied.
    undo(false);
    {
        const KeepUndoStep keep(static_cast<undo_stack_entry*>(source->redo_queue.next)); // it holds them now
        copy_into(target, items, offset);
    }
    forget_redo(*source);
}

// An outline of a picture rectangle's size around a global point; a second call takes it away.
void xor_other_edit_win_rect(const UmbrEditArea& area, Point global, const Rect& picture_rect) {
    const DrawingOverPicture drawing(area);
    GlobalToLocal(&global);
    Rect r;
    area.picture_rect_to_window_rect(&picture_rect, &r);
    // Only the size of picture_rect counts. Edges at 100 and 300 have their middle at 200, so a
    // pointer at 250 moves the frame by 50.
    OffsetRect(&r, global.h - (r.left + r.right) / 2, global.v - (r.top + r.bottom) / 2);
    PenSize(2, 2);
    PenMode(patXor);
    FrameRect(&r);
}

} // namespace

bool DragToOtherPicture::Follow(Point global) {
    // Takes the old outline away while other and outline_at still hold its place; after they
    // change, the old one could no longer be erased.
    FlipOutline();
    other = UmbrEditArea::GetFromPoint(global);
    // The source itself and the brush creator are no targets, so over them the drag counts as one
    // to no other picture.
    if (other && (other->GetCanvas() == from || other->vuvudAzo)) other = nullptr;
    outline_at = global;
    FlipOutline();
    return other;
}

bool DragToOtherPicture::Finish(bool made_for_this) {
    // Off before the copies are drawn, since a later second pass would no longer match the pixels
    // under it.
    FlipOutline();
    if (other) copy_all_selected_floaters(from, other->GetCanvas(), OntoPage(), made_for_this);
    return other;
}

// Copies keep their place, but from a large page that may lie beyond a smaller one: then they come to the pointer.
Point DragToOtherPicture::OntoPage() const {
    const Rect page = other->GetCanvas()->whole();
    if (Rect seen; SectRect(&layers, &page, &seen)) return {};
    const Point at = DocEvent(other->GetWindow(), outline_at, false, 0).docPoint;
    Point way;
    // Moves the middle of the layers to the pointer, held within the page. Layers from 3000 to
    // 3200 with the pointer at 400 move by -2700 and then run from 300 to 500.
    SetPt(&way, std::clamp(at.h, page.left, page.right) - (layers.left + layers.right) / 2,
          std::clamp(at.v, page.top, page.bottom) - (layers.top + layers.bottom) / 2);
    return way;
}

void DragToOtherPicture::FlipOutline() const {
    if (other) xor_other_edit_win_rect(*other, outline_at, layers);
}

// --- From other programs

namespace {

constexpr FlavorType kPictureFlavor = 'PICT';

std::vector<DragItemRef> items_of(DragRef drag) {
    uint16_t count = 0;
    CountDragItems(drag, &count);
    std::vector<DragItemRef> items(count);
    for (uint16_t i = 0; i < count; ++i)
        GetDragItemReferenceNumber(drag, i + 1, &items[i]);
    return items;
}

// On the desktop, pictures travel as PNG.
std::optional<FSSpec> picture_file(DragRef drag, DragItemRef item) {
    HFSFlavor file;
    size_t size = sizeof file;
    if (GetFlavorData(drag, item, flavorTypeHFS, &file, &size, 0) != noErr) return {};
    return file.fileType == kPictureFlavor || file.fileType == 'PNGf' ? std::optional(file.fileSpec) : std::nullopt;
}

bool IsValidEditWinDrag(DragRef drag) {
    return std::ranges::all_of(items_of(drag), [drag](DragItemRef item) {
        // Only the result counts: it tells whether the item offers a picture at all. A single item
        // that is neither this nor a picture file refuses the whole drag.
        uint32_t flags = 0;
        return GetFlavorFlags(drag, item, kPictureFlavor, &flags) == noErr || picture_file(drag, item);
    });
}

std::optional<ImagePixels> picture_of(DragRef drag, DragItemRef item) {
    if (const std::optional<FSSpec> file = picture_file(drag, item)) return ReadImageFile(PathFromSpec(*file));
    size_t size = 0;
    GetFlavorDataSize(drag, item, kPictureFlavor, &size);
    const OwnedHandle data(NewHandle(static_cast<int32_t>(size)));
    if (!data || GetFlavorData(drag, item, kPictureFlavor, *data.get(), &size, 0) != noErr) return {};
    return PixelsFromPicture(reinterpret_cast<PicHandle>(data.get()));
}

bool insert_around(const ImagePixels& image, Point middle) {
    layer* read = LayerOfPicture(image);
    if (!read) return false;
    Rect place = read->bounds;
    // A picture of 200 by 100 dropped at 500 across and 300 down is shifted by 400 and 250; if it
    // was read in at zero, its middle is then under the pointer.
    OffsetRect(&place, middle.h - image.width / 2, middle.v - image.height / 2);
    cruiser* item = duplicate_cruiser(read, &place); // with a margin to paint on
    // The copy is a separate layer, so the one that was read is freed whether or not copying
    // worked.
    dispose_cruiser(read);
    if (item) insert_pasted_floater(item, {place.top, place.left});
    return item;
}

OSErr EditWinTrackingHandler(DragTrackingMessage message, WindowRef window, void*, DragRef drag) {
    // Comes before the validity test, so leaving clears the frame whatever the drag carries.
    if (message == kDragTrackingLeaveWindow) HideDragHilite(drag);
    if (message != kDragTrackingEnterWindow || !IsValidEditWinDrag(drag)) return noErr;
    Rect content;
    Region frame(*GetWindowPortBounds(window, &content));
    ShowDragHilite(drag, &frame, true);
    return noErr;
}

OSErr EditWinReceiveDropHandler(WindowRef window, void*, DragRef drag) {
    UmbrEditArea* area = UmbrEditArea::GetFromWindow(window);
    if (!area || !IsValidEditWinDrag(drag)) return dragNotAcceptedErr;
    Point global;
    GetDragMouse(drag, &global, nullptr);
    make_buffer_active(area->GetCanvas());
    const Point middle = DocEvent(window, global, false, 0).docPoint;
    const WaitCursor wait;
    for (const DragItemRef item : items_of(drag)) {
        const std::optional<ImagePixels> image = picture_of(drag, item);
        if (!image || !insert_around(*image, middle)) return dragNotAcceptedErr;
    }
    return noErr;
}

} // namespace

void accept_dropped_pictures(WindowRef window, bool accepts) {
    if (accepts) {
        InstallTrackingHandler(EditWinTrackingHandler, window, nullptr);
        InstallReceiveHandler(EditWinReceiveDropHandler, window, nullptr);
    } else {
        RemoveTrackingHandler(EditWinTrackingHandler, window);
        RemoveReceiveHandler(EditWinReceiveDropHandler, window);
    }
}

// --- Into the image portfolio

bool is_over_list(int16_t category, Point global) {
    const quickdraw_rect_object* list = get_qdraw_rect_object(category);
    WindowRef window = nullptr;
    FindWindow(global, &window);
    // FindWindow names the front window at that point, so a list covered by another window does
    // not count.
    if (!list || !list->in_sight() || list->window() != window) return false;
    const Rect place = global_rect(window, list->hit_rect);
    return PtInRect(global, &place);
}

bool is_over_portfolio(Point global) { return is_over_list(UpdateCategory::ImageList, global); }

void drop_on_portfolio(canvas* doc, bool is_copy, bool made_for_this) {
    cruiser* item = doc->current_layer;
    const bool stored = save_cruiser_to_portfolio(doc, item);
    // A copy is undone in the document once it has been offered to the portfolio, and so is a
    // layer made for the drag that could not be stored. A plain move that fails falls through both
    // branches, and the layer stays.
    if (is_copy || (made_for_this && !stored)) {
        undo(true);
        rec_undo();
        doc->Invalidate();
    } else if (stored) {
        const CMetaUndo one_step(doc, L"Undo", L"Portfolio");
        if (made_for_this) one_step.TakeIn(newest_undo_stamp(doc), 2);
        // A script deletes all that are chosen, and then chooses the layer below. So both choices are recorded.
        rec_body_token(nullptr, token_item_selection_path, 0, create_specific_selection_path(item));
        // Marks the layer's area for redrawing while the layer still exists.
        inval_floating_selection(doc, item);
        kill_floating_selection(doc, item, true);
    }
    redo_floating_picture();
    rec_item_selection_path(false);
}
