// The recent brushes as a list on a card: by name, as thumbnails, or with their strokes.
#include "Platform/Basics/Text.h"
#include "Platform/Look/Look.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/Core/Rectangles.h"
#include "Source/Palettes/ContextMenus.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/SmallPictures.h"

namespace {

// A view of the recent brushes that holds copies of what it draws. Follow brings them up to date
// before drawing and before places are asked for; a choice goes back through OnChange to the
// list's SetSelected, which puts the brush in force.
class RecentBrushList : public CListBuddy {
public:
    RecentBrushList() : CListBuddy(false) {}

    void OnDraw(WindowRef window, const Rect& area) override {
        Follow();
        CListBuddy::OnDraw(window, area);
        constexpr int16_t kNothingYet = 258;
        if (items.empty()) draw_list_hint(area, kNothingYet);
    }
    std::vector<NamedPlace> NamedPlaces(const Rect& area) override {
        Follow();
        return CListBuddy::NamedPlaces(area);
    }
    void OnChange() override {
        if (const auto& recent = get_tracker_buddy("main")) recent->SetSelected(selected);
    }
    void WriteSettings() const override {} // the mode belongs to the recent brushes

private:
    struct Entry : CListItem {
        using CListItem::CListItem;
        BrushKeys brush;
        int index = 0;
        bool locked = false;
        mutable std::unique_ptr<Tessary::Umbrane::Framework::NativePicture> stroke; // read when it is first drawn
    };

    // Takes over what changed in the list since the last time.
    void Follow() {
        // Without a list of recent brushes the view stays as it is.
        const auto& recent = get_tracker_buddy("main");
        if (!recent) return;
        // The base class is told of a grid or a list only. Strokes run as a list too, and DrawCell
        // paints their rows differently.
        ChangeMode(BLTrackerBuddy::get_list_mode() == ListMode::Grid ? ListMode::Grid : ListMode::List);
        // A click draws its row before the list hears of it.
        if (std::exchange(followed, recent->GetSelected()) != recent->GetSelected())
            selected = static_cast<int16_t>(followed);
        // Rebuilding drops the strokes already read, so it waits until the list has counted a
        // change.
        if (recent->ChangeCount() == seen) return;
        seen = recent->ChangeCount();
        selected = static_cast<int16_t>(followed); // a brush that was clicked may have moved to the top meanwhile
        items.clear();
        last_locked = recent->FindLastLocked();
        // Items are numbered from 1, and GetItem's null after the last one ends the loop.
        for (int index = 1; const BLTrackerItem* item = recent->GetItem(index); ++index) {
            auto entry = std::make_unique<Entry>(make_icon(item->getPicture()), item->getName());
            entry->brush = {brush_library_name, item->brush_style, item->key};
            entry->index = index;
            entry->locked = item->locked;
            items.push_back(std::move(entry));
        }
        CentreOnSelection();
    }

    void DrawCell(const CListItem& item, const Rect& cell, bool isSelected, bool withName) override {
        const auto& entry = static_cast<const Entry&>(item);
        if (BLTrackerBuddy::get_list_mode() == ListMode::Strokes) {
            // DrawCell gets its items const, hence the mutable field. A stroke that couldn't be
            // had is asked for again at the next drawing.
            if (!entry.stroke) entry.stroke = GetBrushStroke(entry.brush);
            Look::fill(inset_rect(cell, 1, 1), isSelected ? Look::colours().selected : Look::colours().field);
            draw_stroke_row(cell, entry.stroke.get(), {});
        } else {
            CListBuddy::DrawCell(item, cell, isSelected, withName);
        }
        if (entry.locked && withName)
            draw_icon("lock", make_rect(cell.top, cell.right - 22, cell.bottom, cell.right - 4));
        MarkEndOfLocked(entry.index, cell);
    }

    // Draws the border after the last locked brush. With 3 columns and last_locked 4, cells 2 to 4
    // get a line below, and cell 4 one on its right because the row goes on with unlocked brushes.
    // With last_locked 6 the row is full and needs no line on the right; with 0 no cell matches.
    void MarkEndOfLocked(int index, const Rect& cell) const {
        constexpr int kThickness = 2;
        if (index <= last_locked && last_locked < index + columns)
            Look::fill(make_rect(cell.bottom - kThickness, cell.left, cell.bottom, cell.right), Look::colours().quiet);
        if (index == last_locked && last_locked % columns > 0)
            Look::fill(make_rect(cell.top, cell.right - kThickness, cell.bottom, cell.right), Look::colours().quiet);
    }

    bool HasContextMenu() const override { return true; }
    bool ContextualMenu(const EventRecord&, bool) override { return no_context_menu(), true; }

    int seen = -1, followed = -1, last_locked = 0;
};

} // namespace

void add_recent_brushes_controls(ControlTables& t) {
    t.buddy("Tracker", [](quickdraw_rect_object*) { return std::make_unique<RecentBrushList>(); });
    add_list_scroll_rows(t, "Tracker");
}
