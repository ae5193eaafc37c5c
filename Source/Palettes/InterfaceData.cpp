// The arrangement of all palettes: the one of the first start, and those in the settings file.
#include "Platform/Basics/Resources.h"
#include "Source/Colour/ColourSetWindow.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Palettes/PackedPalettes.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/SettingsRecords.h"
#include "Source/Program/StartFacts.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Shell/Commands/CustomPalettes.h"

// Shared with the colour set window: restore_palette_layout() replaces it as a whole before
// restore_csw_place() runs, and pack_interface_data() copies it after remember_csw_place() has
// run.
save_interface_data_header interface_header;

namespace {

// Goes up when the layout of the bytes changes: Parse() refuses a record with another number, and
// the caller then gets no arrangement at all.
constexpr int16_t kVersion = 7;
// A record is one header and then one block per palette, so three palettes take 34 + 3 * 142 = 460
// bytes.
constexpr size_t kHeaderSize = 34, kRecordSize = 142;

// One table of offsets serves reading, writing and the check at compile time, so the directions
// cannot drift apart. Bytes 4 to 11 belong to no field.
template <class Field>
constexpr void HeaderFields(Field field, int16_t& version, int16_t& count, save_interface_data_header& h) {
    field(0, version), field(2, count), field(12, h.colour_set), field(20, h.colour_set_visible);
    field(22, h.frame_stack), field(30, h.all_hidden), field(31, h.colour_layout);
}
static_assert(FieldsFit(kHeaderSize, kPalettePlaces, [](auto field) {
    int16_t version = 0, count = 0;
    save_interface_data_header h;
    HeaderFields(field, version, count, h);
}));

// The cards lie between bytes 18 and 138, ten bytes apiece, which is room for twelve; the third
// one begins at 38.
template <class Field>
constexpr void RecordFields(Field field, save_palette_state_info& r) {
    field(0, r.number), field(2, r.has_cards), field(4, r.zoomed), field(5, r.stepped_aside);
    field(6, r.visible), field(7, r.was_shown);
    field(8, r.state_id), field(10, r.bounds), field(138, r.scroll_offset), field(140, r.snapped_edges);
    // Brought to full length first, so that reading has slots to fill and writing covers the
    // unused ones with number 0. Cards beyond kMostCards are cut off.
    r.cards.resize(r.kMostCards, {0, false, false, 0, 0});
    for (size_t at = 18; saved_score_card & card : r.cards) {
        field(at, card.number), field(at + 4, card.open), field(at + 5, card.shown), field(at + 6, card.menu_id);
        field(at + 8, card.height);
        at += 10;
    }
    // The first number 0 ends the list: 5, 7, 0, 9 leaves 5 and 7. This changes the record on
    // writing too, which is why it is not const.
    r.cards.erase(std::ranges::find(r.cards, 0, &saved_score_card::number), r.cards.end());
}
static_assert(FieldsFit(kRecordSize, kPalettePlace, [](auto field) {
    save_palette_state_info r;
    RecordFields(field, r);
}));

// Gives nothing for a record that is too short, has another version or a negative count. Bytes
// after the last palette are ignored.
std::optional<interface_data> Parse(std::span<const uint8_t> bytes) {
    // FieldReader gets a bare pointer and no length, so the size has to be tested before the
    // fields are read, here and again for the palettes.
    if (bytes.size() < kHeaderSize) return std::nullopt;
    interface_data data;
    int16_t version = 0, count = 0;
    HeaderFields(FieldReader{bytes.data()}, version, count, data.header);
    if (version != kVersion || count < 0 || bytes.size() < kHeaderSize + kRecordSize * count) return std::nullopt;
    for (int i = 0; i < count; ++i)
        RecordFields(FieldReader{&bytes[kHeaderSize + kRecordSize * i]}, data.palettes.emplace_back());
    return data;
}

bool IsNeverShown(int16_t number) {
    return number == PaletteNumber::CardContents || number == PaletteNumber::BrushCreator;
}

// How much wider the screen is than the one that the palettes were left on, where some were docked at the right edge.
int WidthGained(const interface_data& data) {
    // The saved right edge of the docked palette stands for the edge of the old screen: 1440 then
    // and 1920 now give 480, and a narrower screen gives a negative number.
    const auto docked =
        std::ranges::find(data.palettes, PaletteNumber::FirstWithCards, &save_palette_state_info::number);
    return docked == data.palettes.end() ? 0 : Monitors::instance().getMain(false).right - docked->bounds.right;
}

// Palettes in the right half keep their distance from the docked ones.
void Restore(const save_palette_state_info& record, int gained) {
    constexpr int16_t kMostPalettes = 1000;
    const Rect screen = Monitors::instance().getMain(false);
    // A number from the file is checked before it is used to look up or build a palette; a record
    // that fails is passed over and the others still count.
    if (record.number < 1 || record.number > kMostPalettes || IsNeverShown(record.number)) return;
    palette* p = CPaletteMgr::GetAt(record.number);
    // Palettes with cards are built anew from the record, while the rest exist already and are
    // just looked up.
    if (record.number >= PaletteNumber::FirstWithCards && record.has_cards) {
        p = build_new_score_card_palette(record.number, {});
        if (!p) return;
        score_card_restore_layout(p, record.cards);
        p->scroll_offset = std::max<int16_t>(record.scroll_offset, 0);
        // The upper limit for the width is raised to the palette's own width, since std::clamp
        // needs limits in order even where the screen is narrower than the palette.
        size_palette(
            p, std::clamp(RectWidthOf(record.bounds), int{p->width}, std::max<int>(p->width, RectWidthOf(screen))),
            std::clamp(RectHeightOf(record.bounds), int{score_card_object::kHeaderHeight}, RectHeightOf(screen)));
    }
    if (!p) return;
    // Taking off the gain finds the middle of the old screen. With 0 to 1920 now and 480 gained it
    // is 720, so a palette whose right edge was at 1300 moves 480 to the right, and one that ended
    // at 700 stays.
    const bool at_right = record.bounds.right > (screen.left + screen.right - gained) / 2;
    const int left = record.bounds.left + (at_right ? gained : 0);
    // A long one that begins at the top only ends at the screen's edge.
    const bool from_top = record.bounds.top <= default_palette_place(p).v;
    const auto edges = static_cast<int16_t>(record.snapped_edges & (from_top ? ~ScreenEdge::Bottom : ~0));
    // A palette that keeps its bottom edge goes there with its full height; for the others
    // height_to_keep() decides.
    const int height = edges & ScreenEdge::Bottom ? p->height : height_to_keep(p);
    // The corner is brought onto the screen before move_on_screen() gets it, so a place saved on a
    // larger screen or a damaged one cannot lie far outside.
    const Rect place =
        offset_rect({0, 0, static_cast<int16_t>(height), p->width}, std::clamp<int>(left, screen.left, screen.right),
                    std::clamp<int>(record.bounds.top, screen.top, screen.bottom));
    move_on_screen(p, place, edges, true);
    // Needs the place that move_on_screen() has just given. The first of the two is what
    // pack_interface_data() saves as the bounds.
    if (record.stepped_aside) p->stepped_aside = {palette_bounds(p), palette_bounds(p)}; // it does so again
    ShowHidePaletteWindow(p, record.visible);
}

// Palettes that have lost all their cards go.
void Settle(int gained) {
    // The empty ones go first, so that the steps below deal just with palettes that stay.
    for (palette* p : all_palettes())
        if ((p->flags & PaletteFlag::ScoreCards) && score_cards(p).empty()) DisposePalette(p);
    // Without a window to go behind, SendBehind puts it at the very back, so docked palettes lie
    // below the floating ones.
    for (const palette* p : all_palettes())
        if (is_docked(p)) SendBehind(p->window, nullptr);
    palettes_follow_screen();
    // Needed just where the screen has become narrower; RestoreDefaultPalettes() passes 0 and
    // skips it.
    if (gained < 0) leave_toolbox_free();
    score_card_update_all_menus();
}

} // namespace

std::optional<interface_data> read_interface_data(ResType type, int16_t id) {
    if (SettingsFile() == -1) return std::nullopt;
    // Get1Resource looks in the current resource file alone, so the settings file has to be the
    // current one during the search.
    const ResFileScope settings(SettingsFile());
    const Handle record = Get1Resource(type, id);
    if (!record) return std::nullopt;
    std::optional<interface_data> data = Parse(HandleBytes(record));
    // Parse() has copied the values out, so the handle may go. A record that it could not read is
    // destroyed, not merely released.
    data ? ReleaseResource(record) : DestroyResourceAndHandle(record);
    return data;
}

interface_data pack_interface_data() {
    // Comes before the header is copied, so that the copy holds what this call stores there.
    remember_csw_place();
    interface_data data{interface_header};
    data.header.all_hidden = palettes_hidden;
    data.header.colour_layout = prefs.flags & prefs_record::kColourLayout;
    for (const palette* p : all_palettes()) {
        const menu_window_object* object = FindPaletteWindowObj(p);
        const bool is_aside = stands_aside(p);
        // A palette that has stepped aside is saved with the place it will return to, and its
        // snapped edges are worked out from that place too.
        const Rect bounds = is_aside ? p->stepped_aside->first : palette_bounds(p);
        data.palettes.push_back({p->number, (p->flags & PaletteFlag::ScoreCards) != 0, p->zoomed, is_aside,
                                 is_palette_visible(p), object && object->was_shown, p->state_id, bounds,
                                 score_card_save_state(p), p->scroll_offset, find_snap_borders(bounds)});
    }
    return data;
}

// With no palettes at all it returns before writing, so the record in the file stays as it was.
void save_interface_data(int16_t id, const std::string& name, ResType type) {
    interface_data data = pack_interface_data();
    if (data.palettes.empty()) return;
    // Starts as zeros, so bytes that belong to no field are written as 0.
    std::vector<uint8_t> bytes(kHeaderSize + kRecordSize * data.palettes.size());
    int16_t version = kVersion, count = static_cast<int16_t>(data.palettes.size());
    HeaderFields(FieldWriter{bytes.data()}, version, count, data.header);
    for (size_t i = 0; i < data.palettes.size(); ++i)
        RecordFields(FieldWriter{&bytes[kHeaderSize + kRecordSize * i]}, data.palettes[i]);
    WriteRecord(type, id, bytes, name);
    save_custom_palettes();
}

// The order matters: the header goes first for the colour set window, then the palettes get their
// places, and Settle() follows once all of them are there.
void restore_palette_layout(const interface_data& data) {
    constexpr uint8_t kCompact = 0x20;
    interface_header = data.header;
    restore_csw_place();
    const int gained = WidthGained(data);
    for (const save_palette_state_info& record : data.palettes)
        Restore(record, gained);
    // Replaces the bits of kColourLayout and leaves the other flags alone; a header without the
    // layout clears them.
    prefs.flags =
        static_cast<uint8_t>((prefs.flags & ~prefs_record::kColourLayout) | (data.header.colour_layout ? kCompact : 0));
    Settle(gained);
    PaletteModeTabHandler::instance().follow_palettes();
    palettes_hidden = data.header.all_hidden;
    PaletteModeVisibilityHandler::instance().setVisible(
        std::ranges::any_of(all_palettes(), [](const palette* p) { return is_docked(p) && is_palette_visible(p); }));
    // Looked up again by number, since Settle() may have disposed of palettes that were restored
    // above.
    for (const save_palette_state_info& record : data.palettes)
        if (menu_window_object* object = FindPaletteWindowObj(CPaletteMgr::GetAt(record.number)))
            object->was_shown = record.was_shown;
}

// Builds the card palettes from the application's own list of cards, then puts the palettes at
// their default places.
void RestoreDefaultPalettes() {
    std::map<int16_t, std::vector<saved_score_card>> groups;
    {
        // The inner block ends the use of the application's resource file before any palette is
        // built.
        const ResFileScope application(application_rsrcid);
        for (BigReader in(HandleBytes(Get1Resource('K7CD', 1))); in.Left();) {
            const auto place = ReadPacked<packed_card_place>(in);
            // Cards of one palette keep the order they have in the list, and the map hands out the
            // palettes by rising number.
            groups[place.palette].push_back({place.number, place.open, place.shown, place.menu_id});
        }
    }
    for (const auto& [number, cards] : groups)
        if (palette* p = build_new_score_card_palette(number, cards)) p->scroll_offset = 0;
    for (palette* p : all_palettes()) {
        // Card palettes that the list does not name keep their place and visibility here; Settle()
        // disposes of them if they have no cards.
        if (IsNeverShown(p->number) || (p->number >= PaletteNumber::FirstWithCards && !groups.contains(p->number)))
            continue;
        const Point place = default_palette_place(p);
        MoveWindow(p->window, place.h, place.v, false);
        // Of the palettes with cards just the first is shown; those with higher numbers are placed
        // but hidden.
        ShowHidePaletteWindow(p, p->number <= PaletteNumber::FirstWithCards);
    }
    Settle(0);
    PaletteModeTabHandler::instance().setPaletteMode(PaletteModeTabHandler::kPainting);
}
