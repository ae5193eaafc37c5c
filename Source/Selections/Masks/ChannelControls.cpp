// The card of channels: the current document's masks as rows with an eye, a thumbnail and a name.
#include "Platform/Basics/Text.h"
#include "Platform/Drawing/Regions.h"
#include "Platform/Events/EventQueue.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Thumbnails.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/Palettes/ContextMenus.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/Lists/ThumbnailLists.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Selections/Masks/ChannelList.h"
#include "Source/Selections/Masks/MaskCommands.h"
#include "Source/Selections/Paths/DrawingMode.h"

namespace {

constexpr int kEyeWidth = 19, kRowMargin = 6, kScrollStrip = CListBuddy::kScrollStrip;

// Set by OnResizeHeight; until then it is 0 and no row counts as fitting.
int16_t gnMasksListHeight = 0;

int16_t thumbnail_size() { return CThumbListSettings::GetThumbListSettings()->GetMaskThumbnailSize(); }
int16_t row_height() { return thumbnail_size() + kRowMargin; }
// Whole rows only: a height of 200 with thumbnails of 30 gives 200 / 36 = 5.
int16_t rows_that_fit() { return gnMasksListHeight / row_height(); }

// Null without a document. Callers that pass an index from IndexAt must test the result, as that
// index can be -1.
mask_entry* entry_at(int index) { return canvas::main_buffer ? get_nth_mask(canvas::main_buffer, index) : nullptr; }

std::string label_of(const mask_entry& entry) {
    constexpr int16_t kColours = 102;
    return entry.mask ? mask_title(entry) : IndexedString(kTextList, kColours);
}

// An entry without a mask shows the document itself. The cast for a layer's mask picks the
// thumbnail lookup made for that type, and rests on kind being right.
PixMapHandle thumbnail_of(canvas& doc, const mask_entry& entry) {
    if (!entry.mask) return doc.thumbnails->Get(&doc, thumbnail_size());
    if (entry.kind == MaskKind::LayerMask)
        return doc.thumbnails->Get(static_cast<layer_mask*>(entry.mask), thumbnail_size());
    return doc.thumbnails->Get(entry.mask, thumbnail_size());
}

class CMaskThumbList : public CThumbListUmbrane {
    int16_t GetItemHeight() override { return row_height(); }
    int16_t GetLastIndex() override { return canvas::main_buffer ? num_masks(canvas::main_buffer) : int16_t{0}; }
    void OnResizeHeight(int16_t height) override { gnMasksListHeight = height; }

    // Also writes the limited value back to the document, so a list that got shorter or a card
    // that got taller can't leave empty rows at the end. With 12 entries and 5 rows that fit, a
    // first row of 9 becomes 7.
    int16_t GetStartIndex() override {
        canvas* doc = canvas::main_buffer;
        if (!doc) return 0;
        return doc->first_mask_row = std::min<int>(doc->first_mask_row, std::max(GetLastIndex() - rows_that_fit(), 0));
    }

    void OnDrawItem(int16_t index, Rect area, WindowRef window) override {
        const mask_entry* entry = entry_at(index);
        if (!entry) return;
        constexpr int kSmallestShown = 21;
        Rect row = RowOf(index, area), eye = row;
        DrawItemBackground(entry->selected, row);
        DrawEyeBox(window, eye, entry->selected, mask_is_visible(entry));
        row.left += kEyeWidth + 2;
        // Thumbnails below 21 pixels are left out and the name moves left: with size 30 the name
        // starts 19 + 2 + 30 + 6 = 57 pixels in, without a thumbnail 27.
        if (canvas* doc = canvas::main_buffer; doc->thumbnails && thumbnail_size() >= kSmallestShown) {
            DrawPixMap(thumbnail_of(*doc, *entry), thumbnail_size(),
                       {static_cast<int16_t>(row.top + kRowMargin / 2), row.left});
            row.left += thumbnail_size();
        }
        row.left += kRowMargin;
        row.right -= kScrollStrip;
        DrawTextLabel(PStr(label_of(*entry)), row);
    }

    int16_t IndexAt(const Rect& area, Point where) {
        // With rows of 36 pixels and first row 2, a point 80 below the top gives 2 + 79 / 36 = 4.
        // The pixel on the upper edge counts as the first row. Below the last entry the index runs
        // past the end.
        return PtInRect(where, &area) ? GetStartIndex() + std::max(where.v - area.top - 1, 0) / row_height() : -1;
    }

    bool OnHit(WindowRef window, const Rect& area, Point where, uint32_t when, uint16_t modifiers) override {
        const int16_t index = IndexAt(area, where);
        mask_entry* entry = entry_at(index);
        if (!entry) return false;
        if ((modifiers & kToolModifiers) == controlKey) return no_context_menu(), false;
        const bool on_eye = where.h <= area.left + kEyeWidth;
        // Runs for both clicks of a double click, so the row is already selected when its options
        // open. On the eye, two clicks just switch twice.
        handle_item_click(entry, on_eye);
        if (IsDoubleClick(where, index) && !on_eye && entry->kind != MaskKind::LayerMask) do_this_mask_options(entry);
        return true;
    }

    bool OnToolTip(const Rect& area, Point where, unsigned char* text) override {
        const mask_entry* entry = entry_at(IndexAt(area, where));
        if (entry) SetPascal(text, label_of(*entry));
        return entry;
    }

    std::vector<NamedPlace> NamedPlaces(const Rect& area) override {
        std::vector<NamedPlace> places;
        // Names every row from the first one shown to the last entry, including those below the
        // visible part. Without a document both limits are 0, so the entry is never null for that
        // reason.
        for (int index = GetStartIndex(); index < GetLastIndex(); ++index)
            places.push_back({label_of(*entry_at(index)), RowOf(index, area)});
        return places;
    }
};

bool mask_scroll_hit(scroll_bar_object* bar, const EventRecord& event) {
    if (!canvas::main_buffer) return false;
    // A page leaves one row in view, is at most half the list and at least 2: 12 entries with 5
    // rows that fit give 4, and 3 entries give 2.
    const int page = std::max(std::min(num_masks(canvas::main_buffer) / 2, rows_that_fit() - 1), 2);
    return bar->track(event, 1, page, [](int16_t row) {
        // The row is kept in the document, so each document has its own scroll position.
        canvas::main_buffer->first_mask_row = row;
        update_void_dispatcher(UpdateCategory::MaskList, true);
    });
}

ScrollMetrics mask_scroll_metrics(scroll_bar_object*) {
    canvas* doc = canvas::main_buffer;
    return doc ? ScrollMetrics{0, num_masks(doc), doc->first_mask_row, rows_that_fit()} : ScrollMetrics{};
}

} // namespace

// The list and its scroll bar are tied to the same control name and meet only in the document's
// first_mask_row.
void add_channel_controls(ControlTables& t) {
    t.buddy("Mask List", [](quickdraw_rect_object*) { return std::make_unique<CMaskThumbList>(); });
    t.scrollBar("Mask List", mask_scroll_hit, mask_scroll_metrics);
    t.documentButton("Copy To Floater Mask", do_copy_to_floater_mask);
    t.compute("Mask Color",
              [](Handle pic, const Rect&, int16_t) { std::ranges::fill(PicView(pic).all(), frisket_color); });
    t.programHit("Set Mask Color", [](rect_program_object*, const EventRecord&) { return choose_mask_color(), true; });
}
