// What the palettes' own controls do: their scroll bars, the buttons of custom palettes, and the switches in the
// toolbox that show palettes of cards.
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Program/SharedMenus.h"
#include "Source/Shell/Commands/CustomCommands.h"

namespace {

// One switch for each palette of the first layout, two in a row.
class PaletteSwitches : public CPalettedBuddy {
public:
    // A switch looks pressed while its palette is visible. The pointer passed last stands for
    // "enabled", so a palette that does not exist gets a dimmed icon.
    void OnDraw(WindowRef, const Rect& area) override {
        for (int i = 0; i < kCount; ++i) {
            const palette* p = PaletteOf(i);
            draw_icon_ground(Cell(area, i), {.pressed = is_palette_visible(p)});
            draw_icon(kIcons[i], Cell(area, i), p);
        }
    }

    // A click in a gap gives index -1 and so a null palette, which leaves the click unhandled, as
    // does a switch without a palette. Hiding depends on docking: a docked palette goes through
    // the palette mode's visibility handler, any other is toggled by itself.
    bool OnHit(WindowRef, const Rect& area, Point where, uint32_t, uint16_t) override {
        palette* p = PaletteOf(IndexAt(area, where));
        if (!p) return false;
        if (is_palette_visible(p))
            is_docked(p) ? PaletteModeVisibilityHandler::instance().setVisible(false) : toggle_palette(p);
        else
            Show(p);
        return true;
    }

    // In the gaps it answers false and leaves the text as it was.
    bool OnToolTip(const Rect& area, Point where, unsigned char* text) override {
        const int index = IndexAt(area, where);
        if (index >= 0) SetPascal(text, NameOf(index));
        return index >= 0;
    }

    std::vector<NamedPlace> NamedPlaces(const Rect& area) override {
        std::vector<NamedPlace> places;
        for (int i = 0; i < kCount; ++i)
            places.push_back({NameOf(i), Cell(area, i)});
        return places;
    }

private:
    static constexpr const char* kIcons[] = {"cards-main", "cards-painting", "cards-brush", "cards-dab", "cards-media"};
    static constexpr int kCount = std::size(kIcons);
    static constexpr int16_t kNames = 9879;

    // The strings are counted from 1, the switches from 0.
    static std::string NameOf(int index) { return IndexedString(kNames, static_cast<int16_t>(index + 1)); }
    static palette* PaletteOf(int index) {
        return index < 0 ? nullptr : CPaletteMgr::GetAt(static_cast<int16_t>(PaletteNumber::FirstWithCards + index));
    }
    // Cells of 26 pixels stand 28 apart, which leaves gaps of 2. Index 3 gives 3 % 2 * 28 = 28 to
    // the right and 3 / 2 * 28 = 28 down.
    static Rect Cell(const Rect& area, int index) {
        return offset_rect({0, 0, 26, 26}, area.left + index % 2 * 28, area.top + index / 2 * 28);
    }
    static int IndexAt(const Rect& area, Point where) {
        for (int i = 0; i < kCount; ++i)
            if (const Rect cell = Cell(area, i); PtInRect(where, &cell)) return i;
        return -1;
    }
    // The palette is shown by way of one of its cards: the first that is marked visible, otherwise
    // the first of all. With no cards nothing happens.
    static void Show(const palette* p) {
        const std::vector<score_card_object*> cards = score_cards(p);
        const auto shown = std::ranges::find_if(cards, &score_card_object::Visible);
        if (!cards.empty()) ShowHideScoreCard(shown == cards.end() ? cards.front() : *shown, true, false);
    }
};

bool score_card_scroll_hit(scroll_bar_object* bar, const EventRecord& event) {
    constexpr int kLine = 10, kPage = 20;
    // The offset must be stored before the drawing, which would otherwise show the cards at their
    // old place.
    return bar->track(event, kLine, kPage, [bar](int16_t offset) {
        score_card_new_scroll_offset(bar->owner, offset);
        draw_palette(bar->owner, nullptr, 0);
    });
}

ScrollMetrics scr_scroll_palette(scroll_bar_object* bar) {
    const CardMetrics cards = score_card_list_metrics(bar->owner);
    return {0, static_cast<int16_t>(cards.total), static_cast<int16_t>(cards.scroll),
            static_cast<int16_t>(cards.visible)};
}

// Modes count from 0 and menu items from 1, so item 3 sets mode 2. Item 0 is no choice and changes
// nothing.
void ChooseLayoutMode(const ControlCall& call) {
    if (!call.item) return;
    // The old check mark is found through the old mode, so it has to go before the mode is
    // overwritten.
    CheckMenuItem(palette_layout_menu, static_cast<int16_t>(palette_layout_mode + 1), false);
    palette_layout_mode = static_cast<int16_t>(call.item - 1);
    CheckMenuItem(palette_layout_menu, call.item, true);
}

} // namespace

// Control records carry names as text, and these strings are what they are matched with. A name
// changed here alone would cut its controls off from their procedures.
void add_palette_controls(ControlTables& t) {
    t.scrollBar("Palette Scroll", score_card_scroll_hit, scr_scroll_palette);
    t.buddy("Objects List", [](quickdraw_rect_object*) { return std::make_unique<PaletteSwitches>(); });
    t.special("Set Palette Layout", ChooseLayoutMode);
    t.special("Toggle Palette Closed State", [](const ControlCall& call) {
        if (call.control) temp_switch_palette_states(call.control->owner);
    });
    // A button without a command does nothing.
    t.special("Use Command", [](const ControlCall& call) {
        if (call.control && call.control->command) call.control->command->Execute();
    });
}
