// The clone source that travels with a document: a hidden layer, and a document without a window made from it.
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/CanvasOps/Engines/Resample.h"
#include "Source/CanvasOps/Layers/LayerMoveTokens.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/MetaUndo.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Core/Qz/UnicodeString.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/Framework/StringTable.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/SelectionState.h"
#include "Source/autopainting/StyleChoice.h"
#include "Source/autopainting/Underpainting.h"

#include <charconv>

namespace {

// Gives the first layer that carries the clone reference flag, or nullptr. The kind is tested
// along with the flag, and UpdateEmbeddedCloneSource relies on that when it casts the result to a
// layer.
cruiser* find_clone_reference(canvas& doc) {
    CruiserIterator walk(&doc.children, false, true);
    while (cruiser* item = walk.next_item())
        if (item->flags & kCruiserCloneReference && item->kind == CruiserKind::Layer) return item;
    return nullptr;
}

// The text arrives as a Pascal string: its first byte is the length and the characters follow. The
// buffer starts zeroed, so one that is left unfilled gives an empty string.
std::string canvas_text(const wchar_t* key) {
    Str255 text{};
    Tessary::Umbrane::Framework::String::Table::instance()->getPascalString(text, L"Canvas", key);
    return {text + 1, text + 1 + text[0]};
}

void tell_palettes(bool embedded) {
    update_short_dispatcher(UpdateCategory::CloneSource, embedded, false);
    update_void_dispatcher(UpdateCategory::CloneSource, false);
    note_change(Change::commands); // some are for a source
}

// In the middle of the document, and no larger than it.
layer* layer_of_source(canvas& doc, canvas& source) {
    layer* flat = make_picture_scrap(source.height, source.width, doc.paper_color);
    if (!flat) return nullptr;
    for_composited_rows(source, [&](int16_t y, std::span<uint32_t> row) {
        flat->color_plane->pb_put_nomask(y, 0, source.width, row.data());
    });
    // The smallest ratio keeps the proportions, and the 1 among them rules out enlarging. A source
    // 2000 wide and 1000 high in a document of 800 by 600 gets min(1, 0.4, 0.6) = 0.4 and becomes
    // 800 by 400.
    const float scale =
        std::min({1.0f, static_cast<float>(doc.width) / source.width, static_cast<float>(doc.height) / source.height});
    // A very narrow source could round to nothing, so each side stays at least one pixel. As the
    // rectangle starts at 0, 0, its right and bottom serve as width and height for the centring,
    // which moves the 800 by 400 example down by 100.
    Rect place{0, 0, std::max<int16_t>(RoundHalfUp<int16_t>(source.height * scale), 1),
               std::max<int16_t>(RoundHalfUp<int16_t>(source.width * scale), 1)};
    OffsetRect(&place, (doc.width - place.right) / 2, (doc.height - place.bottom) / 2);
    layer* item = make_layer_over(&doc, place);
    // A nonzero result of resize_area counts as failure: the layer is disposed of and the caller
    // gets nullptr. The flat copy is released either way.
    if (item && resize_area(flat->color_plane, flat->whole(), item->color_plane, own_rect(*item, place), true))
        dispose_cruiser(std::exchange(item, nullptr));
    dispose_cruiser(flat);
    return item;
}

void clear_canvas(canvas& doc) {
    save_for_undo(&doc, &doc.bounds, token_fill);
    fill_picture_rect(&doc, &doc.bounds, doc.paper_color, false, true);
    done_with_undo();
}

// The canvas comes into sight with the open group of steps, and leaves it with their undo.
struct canvas_shown : undo_item {
    // Undoing hides the canvas and redoing shows it. Pixels are no concern of this item, since
    // clear_canvas saves them in a step of its own.
    void replay(undo_stack_entry& step, bool undoing) override {
        show_item(step.canvas, step.canvas, !undoing);
        step.canvas->Invalidate();
    }
};

// "poster painting" of "poster.jpg". One that has a file keeps it: the next is "poster painting 2". What has no source
// itself may be called so, too, and is no painting of ours.
std::string name_of_painting(const std::string& source, bool has_source, bool has_file) {
    const std::string title = without_extension(source), suffix = UTF8FromMacRoman(canvas_text(L"Painting Suffix"));
    // The end means nothing when the suffix is not found, so found has to be tested before end is
    // used.
    const size_t found = title.rfind(suffix), end = found + suffix.size();
    if (found == title.npos || !has_source) return title + suffix;
    uint16_t number = 1; // the name of a file may end in anything
    if (end < title.size()) {
        const char* const last = title.data() + title.size();
        // Only a space and digits up to the very end count as a number of ours. "poster painting
        // 3" passes, while "poster painting final" gets the suffix once more.
        if (title[end] != ' ' || std::from_chars(title.data() + end + 1, last, number).ptr != last)
            return title + suffix;
    }
    // Cutting at the end of the suffix drops the old number: with a file, "poster painting 2"
    // becomes "poster painting 3".
    return has_file ? title.substr(0, end) + ' ' + std::to_string(number + 1) : title;
}

void use_as_source(canvas* source) {
    clone_source = source;
    set_clone_src_cp_to_corners();
    brush_has_source_of_page();
}

} // namespace

// The new layer is complete before the earlier one is removed, so a failure on the way leaves the
// present source in place. An empty source, or a document other than main_buffer, is ignored.
void canvas::EmbedCloneSourceFromCanvas(canvas& source) {
    if (source.width < 1 || source.height < 1 || this != main_buffer) return;
    const CMetaUndo one_step(this, L"Undo", L"Source Image");
    layer* item = layer_of_source(*this, source);
    if (!item || !init_operations_undo(token_create_floater)) {
        dispose_cruiser(item);
        if (!aborted) stop_alert(kNoMemoryMessage);
        return;
    }
    // The earlier layer goes before the new one is flagged and inserted, so that
    // find_clone_reference does not meet both.
    if (cruiser* earlier = find_clone_reference(*this)) kill_floater(this, earlier, true);
    item->flags |= kCruiserCloneReference | kCruiserHidden;
    item->opacity = UINT16_MAX;
    item->mask_on = true;
    SetPascal(item->name, canvas_text(L"Source Layer"), sizeof item->name - 1);
    insqueue(children.prev, item);
    add_undo_insert(item, nullptr);
    done_with_undo();
    dirty = true;
    InvalidateEmbeddedCloneSource();
    brush_has_source(); // chosen, not only carried by a picture that comes to the front
    Invalidate();
    UpdateToCurrentAPStyle();
    lay_own_tracing_paper(*this);
    tell_palettes(true);
}

void canvas::EmbedCloneSourceFromSelf() {
    constexpr int16_t kLayerIsLocked = 376;
    if (this != main_buffer) return;
    if (!GetAllLayersUnlocked()) return show_hint(kLayerIsLocked); // its layers become one
    rec_token(token_use_picture_as_source);
    // Asked before the embedding, which adds such a layer itself; name_of_painting needs to know
    // how the document was before.
    const bool has_source = find_clone_reference(*this);
    {
        // The group that EmbedCloneSourceFromCanvas opens falls within this one. The block closes
        // it before the name and the kind of file change.
        const CMetaUndo one_step(this, L"Undo", L"Source Image");
        // The hidden content is cleared before the canvas is shown, or it would turn up in the
        // composite that is embedded next.
        if (is_hidden()) { // what it holds is out of sight; from now on it is painted on
            clear_canvas(*this);
            add_undo_item(std::make_unique<canvas_shown>());
            show_item(this, this, true);
        }
        drop_all(this);
        EmbedCloneSourceFromCanvas(*this); // as it shows, with its wet paint
        // The embedding reports no result, so its layer is looked for. Without one, the document
        // keeps its name and file and the clearing below is not reached.
        if (!find_clone_reference(*this)) return;
        clear_canvas(*this);
    }
    // save_state tells here whether there is a file, so it may be zeroed only afterwards;
    // otherwise a saved "poster painting" would keep its name instead of becoming "poster painting
    // 2".
    setNameOnDisk(TQzStringUTF8(name_of_painting(getNameOnDisk().UTF8(), has_source, save_state).c_str()));
    save_state = 0; // the file that it came from stays as it is
    file_type->SetFileType(UmbrFileType::Riff);
    UpdateWindowTitle();
    rec_document_name();
    Invalidate();
}

// Brings the picture without a window into line with the hidden layer. If the size still fits, its
// pixels are rewritten in place and the same picture stays in use.
void canvas::UpdateEmbeddedCloneSource() {
    embedded_clone_source_invalid = false;
    auto* item = static_cast<layer*>(find_clone_reference(*this));
    // The picture is made at the size of the document, so changed bounds call for a new one.
    // clone_source has to let go of the old one before it is deleted.
    if (!item || (embedded_clone_source && embedded_clone_source->bounds != bounds)) {
        SwitchCloneSource(false);
        DeleteEmbeddedCloneSource();
    }
    if (item && !embedded_clone_source)
        embedded_clone_source = make_picture(height, width, nullptr, paper_color, false);
    canvas* source = embedded_clone_source;
    // There is no picture if the layer is missing or the creation failed. Below, item is used
    // untested, which relies on the deletion above having left embedded_clone_source null.
    if (!source) return tell_palettes(false);

    source->flags |= kCruiserCloneReference;
    source->paper_color = paper_color;
    std::vector<uint32_t> row(width);
    for (int y = 0; y < height; ++y) {
        // Turns canvas positions into those of the layer. With a layer 100 rows down, canvas row 0
        // asks for layer row -100, so the read has to cope with places outside the layer.
        item->color_plane->pb_get_extended(y - item->offset_v, -item->offset_h, width, row.data());
        for (uint32_t& pixel : row)
            pixel = with_top_byte(pixel == kClearPixel ? paper_color : pixel, kUnselected);
        source->color_plane->pb_put(y, 0, width, row.data());
    }
    // Setting the source again would put its points back to the corners, so this is skipped while
    // the picture is already in use.
    if (clone_source != source) use_as_source(source); // whose points may have been moved
    DoUnderpainting();
    tell_palettes(false);
}

// Switching off lets go of this document's own embedded picture only; any other clone source
// stays.
void canvas::SwitchCloneSource(bool on) {
    tell_palettes(false);
    if (!on) {
        if (clone_source && clone_source == embedded_clone_source) clone_source = nullptr;
        return;
    }
    // The update can also end without a picture, hence the second test below. A pattern steps in
    // only if there is no clone source at all.
    if (!embedded_clone_source || embedded_clone_source_invalid) UpdateEmbeddedCloneSource();
    if (embedded_clone_source)
        use_as_source(embedded_clone_source);
    else if (picture* pattern = clone_source ? nullptr : GetCurrentPatternFromLibrary())
        set_clone_to_pattern(pattern);
}
