// The recent brushes as a list on a card: by name, as thumbnails, or with their strokes.
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/SmallPictures.h"

namespace {

class RecentBrushList : public CListBuddy {
public:
    RecentBrushList() : CListBuddy(false) {}

    void OnDraw(WindowRef window, const Rect& area) override {
        Follow();
        CListBuddy::OnDraw(window, area);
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
    static constexpr int16_t kStrokes = 3;

    struct Entry : CListItem {
        using CListItem::CListItem;
        BrushKeys brush;
        mutable std::unique_ptr<Tessary::Umbrane::Framework::NativePicture> stroke; // read when it is first drawn
    };

    // Takes over what changed in the list since the last time.
    void Follow() {
        const auto& recent = get_tracker_buddy("main");
        if (!recent) return;
        ChangeMode(BLTrackerBuddy::get_list_mode() == ListMode::Grid ? ListMode::Grid : ListMode::List);
        // A click draws its row before the list hears of it.
        if (std::exchange(followed, recent->GetSelected()) != recent->GetSelected())
            selected = static_cast<int16_t>(followed);
        if (recent->ChangeCount() == seen) return;
        seen = recent->ChangeCount();
        items.clear();
        for (int index = 1; const BLTrackerItem* item = recent->GetItem(index); ++index) {
            auto entry = std::make_unique<Entry>(make_icon(item->getPicture()), item->display_name);
            entry->brush = {brush_library_name, item->brush_style, item->key};
            items.push_back(std::move(entry));
        }
        CentreOnSelection();
    }

    void DrawCell(const CListItem& item, const Rect& cell, bool isSelected, bool withName) override {
        if (BLTrackerBuddy::get_list_mode() != kStrokes) return CListBuddy::DrawCell(item, cell, isSelected, withName);
        const auto& entry = static_cast<const Entry&>(item);
        if (!entry.stroke) entry.stroke = GetBrushStroke(entry.brush);
        Look::fill(inset_rect(cell, 1, 1), isSelected ? Look::colours().selected : Look::colours().field);
        draw_stroke_row(cell, entry.stroke.get(), entry.key);
    }

    int seen = -1, followed = -1;
};

} // namespace

void add_recent_brushes_controls(ControlTables& t) {
    t.buddy("Tracker", [](quickdraw_rect_object*) { return std::make_unique<RecentBrushList>(); });
    add_list_scroll_rows(t, "Tracker");
}
