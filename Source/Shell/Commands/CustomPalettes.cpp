/*
 * Builds palettes whose buttons stand on a grid of cells, and keeps them in the settings file.
 * Each button owns its command, and the command holds the cell and span, so there is no table of
 * the grid: a free place is found by asking the buttons. Adding and moving go in one order: find a
 * place, let the card grow, then lay out the window. Restoring feeds the commands it reads through
 * the same AddMenuCommand that tearing off a menu item ends in. Cards are registered by number in
 * CScoreCardMgr, from which both the menu and the saved record are made.
 */
#include "Source/Shell/Commands/CustomPalettes.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Palettes/Controls/Buttons.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/SettingsRecords.h"
#include "Source/Program/SharedMenus.h"
#include "Source/Program/StartFacts.h"

#include <sstream>

namespace CustomPalettes = Tessary::Umbrane::UI::Palettes::CustomPalettes;
using Tessary::Umbrane::Commands::CCmdMenuCmd;
using Tessary::Umbrane::Commands::CCustomPalCommand;

namespace {

constexpr int kCell = score_card_object::kGridCell, kMargin = score_card_object::kGridMargin;
// The height that RoomFor gives for a button in row 0: one cell with a margin above and below.
constexpr int16_t kOneRow = kCell + 2 * kMargin;
constexpr Rect kNewWindow{100, 100, 200, 200};
constexpr size_t kLongestTitle = 32;

// For each palette a line with its number, the count of its buttons and its title; then their commands.
constexpr ResType kCustomPalettes = 'CPAL';

// Null for a control without a command as well as for one with another kind of command, so loops
// over a card can skip both.
CCustomPalCommand* CommandOf(const palette_obj* control) {
    return dynamic_cast<CCustomPalCommand*>(control->command.get());
}

// Height first, then width. A button in row 1, column 2 with a span of 2 needs 2 cells of height
// and 4 of width, plus both margins.
Point RoomFor(const CCustomPalCommand& command) {
    return {static_cast<int16_t>(2 * kMargin + (command.row + 1) * kCell),
            static_cast<int16_t>(2 * kMargin + (command.column + command.span) * kCell)};
}

// Numbers count from 1 at kFirstCustomCard. A base of 29 characters, a space and two digits make
// 32, which is kLongestTitle.
std::string DefaultTitle(int16_t number) {
    constexpr int16_t kCustom = 74;
    constexpr size_t kLongestBase = 29;
    const ResFileScope texts(main_rsrcid);
    Str255 base = {};
    GetIndString(base, kTextList, kCustom);
    return std::string(TextOf(base).substr(0, kLongestBase)) + ' ' + std::to_string(number - kFirstCustomCard + 1);
}

// A palette without cards goes. One that grows stays on the screen, and off the palettes beside it.
void LayOut(palette* p) {
    if (!p) return;
    // Both are noted before the resize, as afterwards nothing tells whether the palette already
    // lay over another one.
    const int right = palette_bounds(p).right;
    const bool lay_over = lies_over_palette(p);
    // Once disposed of, p must not be touched again, hence the return.
    if (!score_card_synch(p, true, true)) return DisposePalette(p);
    score_card_auto_resize(p, nullptr, false);
    score_card_redo_scroll_bar(p);
    const int growth = palette_bounds(p).right - right;
    if (growth <= 0) return;
    // If the right edge went from 300 to 340 and the palette now covers another that it did not
    // cover before, it moves 40 to the left. Otherwise the offset is 0 and only the screen's edges
    // matter.
    move_on_screen(p, offset_rect(palette_bounds(p), !lay_over && lies_over_palette(p) ? -growth : 0, 0), 0, false);
}

// Rows wrap only while the card is drawn narrower. Otherwise it grows with its buttons.
void MakeRoomFor(score_card_object& card, const CCustomPalCommand& command) {
    // OnParentResize takes differences, not sizes. Cutting them off at 0 means that a button which
    // already fits never shrinks the card.
    const Point room = RoomFor(command);
    card.OnParentResize(std::max(0, room.h - RectWidthOf(card.hit_rect)), std::max(0, room.v - card.content_height));
}

// In the first free place from that cell on.
void PutButton(const score_card_object* card, CCustomPalCommand& command, int16_t column, int16_t row,
               int columns = INT16_MAX) {
    command.row = -1; // so that it is not in its own way
    for (;; ++column) {
        // With 5 columns, a span of 2 at column 4 would end at 6, so it goes to column 0 of the
        // next row. Column 0 is exempt, or a button wider than the card would wrap forever.
        if (column > 0 && column + command.span > columns) column = 0, ++row;
        if (CustomPalettes::IsGridPositionEmpty(card, column, row, command.span)) break;
    }
    command.column = column, command.row = row;
}

} // namespace

namespace Tessary::Umbrane::UI::Palettes::CustomPalettes {

score_card_object* Create(const Rect& window, int16_t number, std::string_view name, int16_t contentHeight,
                          bool withWindow) {
    // The count is one past the last registered number. It replaces a number that is taken or is
    // not one of a custom card; if it is not a custom number either, nothing is made.
    if (!is_custom_card(number) || CScoreCardMgr::GetAt(number)) number = CScoreCardMgr::GetCount();
    if (!is_custom_card(number)) return nullptr;
    palette* p = withWindow ? create_empty_score_card_palette(window) : nullptr;
    // Leaves before anything is registered, so a window that fails leaves no trace in
    // CScoreCardMgr.
    if (withWindow && !p) return nullptr;

    const std::string title = name.empty() ? DefaultTitle(number) : std::string(name.substr(0, kLongestTitle));
    auto* card =
        new score_card_object(number, ControlFlag::CustomLayout, p,
                              make_rect(0, 0, score_card_object::kHeaderHeight, score_card_object::kWidth), title);
    card->palette_number = p ? p->number : int16_t{-1};
    card->card_number = number;
    card->content_height = contentHeight;
    card->min_content_height = kOneRow;
    CScoreCardMgr::SetAt(number, card);
    if (!p) return card;

    // From here the palette's list owns the card, and the plain pointer only refers to it.
    p->controls.PushBack(std::unique_ptr<palette_obj>(card));
    ChangeWindowAttributes(p->window, kWindowCloseBoxAttribute, kWindowNoShadowAttribute);
    card->open(false);
    RebuildCustomPalettesMenu();
    LayOut(p);
    score_card_update_menu(number);
    return card;
}

// The span has to be final before a place is sought, because that many free cells are needed. So
// the button is made one cell wide, widened until its name shows, and only then placed.
push_btn_object* AddMenuCommand(score_card_object* card, std::unique_ptr<CCmdMenuCmd> command) {
    if (!card || !command) return nullptr;
    packed_push_btn_object part;
    part.tool_tip = command->GetToolTip();
    part.command_name = command->GetFunc();
    auto button = std::make_unique<push_btn_object>(
        packed_palette_obj{.id = card->controls.Count(),
                           .type = ControlType::PushButton,
                           .flags = ControlFlag::Clickable | ControlFlag::TopPinned | ControlFlag::LeftPinned,
                           .hit_rect = make_rect(kMargin, kMargin, kMargin + kCell, kMargin + kCell),
                           .name = command->GetName()},
        part);
    // The table is given the button's address, which stays the same when ownership passes to the
    // card below.
    command->AddToUpdateTable(button.get());
    button->IdealResize();
    const auto cover = [&](int cells) {
        command->span = static_cast<int16_t>(cells);
        button->hit_rect.right = static_cast<int16_t>(button->hit_rect.left + cells * kCell);
        button->MakeRoomForLabel();
    };
    // Rounds the ideal width to whole cells. A label that needs three and a half cells starts with
    // 2, then tries 3 and stops at 4.
    cover(RectWidthOf(button->hit_rect) > kCell ? 2 : 1);
    while (!button->ShowsWholeName())
        cover(command->span + 1);
    // The button is not on the card yet, so it can't block itself. Placing and growing both use
    // the command, so they come before it is moved into the button.
    PutButton(card, *command, command->column, command->row);
    MakeRoomFor(*card, *command);
    button->command = std::move(command);
    auto* added = static_cast<push_btn_object*>(card->adopt(std::move(button)));
    card->LayoutCustomControls();
    LayOut(card->owner);
    return added;
}

push_btn_object* AddMenuCommand(score_card_object* card, std::string_view name, std::string_view toolTip,
                                std::string_view function) {
    if (!card) return nullptr;
    auto command = std::make_unique<CCmdMenuCmd>(name, toolTip, function);
    // Behind a button that covers columns 3 and 4 of row 1 this gives row 1, column 5. An empty
    // card gives -1 for both, which becomes row 0, column 0.
    const Point last = FindLastGridPos(card);
    command->row = std::max<int16_t>(last.v, 0);
    command->column = static_cast<int16_t>(last.h + 1);
    return AddMenuCommand(card, std::move(command));
}

// Pairs compare by row first, so a button in row 2, column 0 comes after one in row 1, column 7.
Point FindLastGridPos(const score_card_object* card) {
    std::pair<int, int> last{-1, -1};
    for (const palette_obj* control : card->controls.Items())
        if (const CCustomPalCommand* command = CommandOf(control))
            last = std::max(last, {command->row, command->column + command->span - 1});
    return {static_cast<int16_t>(last.first), static_cast<int16_t>(last.second)};
}

bool IsGridPositionEmpty(const score_card_object* card, int16_t column, int16_t row, int16_t count) {
    return std::ranges::none_of(card->controls.Items(), [=](const palette_obj* control) {
        const CCustomPalCommand* other = CommandOf(control);
        // Two ranges overlap when each starts before the other ends. Against a button at column 2
        // with a span of 2, one cell at column 4 is free (4 < 4 fails), while two cells at column
        // 1 are not (2 < 3 and 1 < 4).
        return other && other->row == row && other->column < column + count && column < other->column + other->span;
    });
}

Point RoomForButtons(const score_card_object* card) {
    Point most{};
    for (const palette_obj* control : card->controls.Items())
        if (const CCustomPalCommand* command = CommandOf(control)) {
            // Height and width are taken separately and may come from different buttons. Without
            // buttons both stay 0.
            const Point room = RoomFor(*command);
            most = {std::max(most.v, room.v), std::max(most.h, room.h)};
        }
    return most;
}

// Notes where the buttons stand now. It keeps plain pointers to their commands, so the buttons
// must outlive it, and one added later is not wrapped.
ButtonWrapping::ButtonWrapping(const score_card_object* itsCard) : card(itsCard) {
    for (const palette_obj* control : card ? card->controls.Items() : std::vector<palette_obj*>())
        if (CCustomPalCommand* command = CommandOf(control)) places.push_back({command, command->row, command->column});
}

void ButtonWrapping::FitTo(int width) {
    // Only whole cells count: room for 4.6 cells gives 4 columns.
    const int columns = (width - 2 * kMargin) / kCell;
    // All go back to their noted places before any is wrapped, so the result depends on this width
    // alone and not on those before it.
    for (const auto& [command, row, column] : places)
        command->row = row, command->column = column;
    // The search starts at the button's own cell and wraps at once: with 4 columns, a span of 2 at
    // column 3 goes to column 0 of the next row, or the first free place after it. A button in
    // column 0 stays.
    for (const auto& [command, row, column] : places)
        if (column > 0 && column + command->span > columns) PutButton(card, *command, column, row, columns);
}

void MoveButton(score_card_object* card, CCustomPalCommand& command, int16_t column, int16_t row) {
    PutButton(card, command, column, row);
    MakeRoomFor(*card, command);
    LayOut(card->owner);
}

std::string NextTitle() { return DefaultTitle(CScoreCardMgr::GetCount()); }

void Rename(score_card_object* card, std::string_view name) {
    if (name.empty()) return;
    card->name = name.substr(0, kLongestTitle);
    card->Update(true);
    RebuildCustomPalettesMenu();
}

void DeleteCustomPalettes(std::span<score_card_object*> cards) {
    dispose_global_tool_tip();
    for (score_card_object*& entry : cards) {
        // Clears the caller's entry before the card goes, so no dangling pointer is left there.
        // Entries that are null are passed over.
        score_card_object* card = std::exchange(entry, nullptr);
        if (!card) continue;
        // The commands leave the update table while their buttons still exist, since the table
        // knows them by the button's address.
        for (palette_obj* control : card->controls.Items())
            if (CCustomPalCommand* command = CommandOf(control)) command->RemoveFromUpdateTable(control);
        // The number and the owner are read here because the card is gone after the next step.
        CScoreCardMgr::SetAt(card->card_number, nullptr);
        palette* p = card->owner;
        if (p)
            p->controls.Remove(card);
        else
            delete card;
        // Disposes of a palette that has lost its last card; without a window it does nothing.
        LayOut(p);
    }
    RebuildCustomPalettesMenu();
}

} // namespace Tessary::Umbrane::UI::Palettes::CustomPalettes

std::vector<score_card_object*> custom_palettes() {
    std::vector<score_card_object*> cards;
    // Deleted palettes leave null entries between the others, as numbers are not moved up.
    for (int16_t number = kFirstCustomCard; number < CScoreCardMgr::GetCount(); ++number)
        if (score_card_object* card = CScoreCardMgr::GetAt(number)) cards.push_back(card);
    return cards;
}

void RebuildCustomPalettesMenu() {
    // All the items share this GUID, so it does not tell which palette is meant.
    static const std::string kToggleCustomPalette = "806345DC-17BE-4158-9B96-7B0A8726CA93";
    const MenuRef menu = interface_palettes_menu;
    if (!menu) return;
    // Takes away the dividing line too. If the first palette were item 20, the line would be 19,
    // and the loop stops at 18 items.
    while (CountMenuItems(menu) >= first_cust_pal_menu_id - 1)
        DeleteMenuItem(menu, static_cast<int16_t>(CountMenuItems(menu)));
    const std::vector<score_card_object*> cards = custom_palettes();
    if (!cards.empty()) AppendMenu(menu, PStr("(-"));
    for (const score_card_object* card : cards) {
        // Adds the title as it is, whereas AppendMenu would take characters such as "(" or ";" in
        // it as instructions.
        const int16_t item = AppendMenuItemText(menu, PStr(card->name));
        SetMenuItemGuid(menu, item, kToggleCustomPalette);
        CheckMenuItem(menu, item, is_score_card_open(card->card_number));
    }
}

static score_card_object* CreateInFreePlace(int16_t number, std::string_view name) {
    score_card_object* card = CustomPalettes::Create(kNewWindow, number, name, kOneRow, true);
    if (card) take_free_place(card->owner);
    return card;
}

void save_custom_palettes() {
    std::ostringstream out;
    for (const score_card_object* card : custom_palettes()) {
        if (!card->controls.Count()) continue;
        // The count has to match the commands that follow, because restoring reads exactly that
        // many before it expects the next palette.
        out << card->card_number << ' ' << card->controls.Count() << ' ' << card->name << '\r';
        for (const palette_obj* button : card->controls.Items())
            button->command->Serialize(out);
    }
    // Without palettes the record is a lone carriage return. Restoring skips it as white space,
    // finds no number and ends.
    const std::string text = out.str() + '\r';
    WriteRecord(kCustomPalettes, 1, std::vector<uint8_t>(text.begin(), text.end()), "");
}

void restore_custom_palettes() {
    constexpr int kMostCells = 100;
    if (SettingsFile() == -1) return;
    const ResFileScope settings(SettingsFile());
    const std::span<uint8_t> record = HandleBytes(Get1Resource(kCustomPalettes, 1));
    std::istringstream in(std::string(record.begin(), record.end()));
    int16_t number = 0, buttons = 0;
    // ignore() drops the one space before the title, which then runs to the carriage return and
    // may contain spaces itself.
    for (std::string title; in >> number >> buttons && std::getline(in.ignore(), title, '\r');) {
        // Create would quietly choose another number here. Stopping keeps the palettes that were
        // already restored.
        if (!is_custom_card(number) || CScoreCardMgr::GetAt(number)) return;
        score_card_object* card = CreateInFreePlace(number, title);
        while (buttons-- > 0) {
            const auto read = Tessary::Umbrane::Commands::CCommandMgr::getInstance()->Read(in);
            auto* command = dynamic_cast<CCmdMenuCmd*>(read.get());
            // Anything but a menu command in a cell from 0 to 100 ends the whole restoring, not
            // just this palette.
            if (!command || std::min(command->row, command->column) < 0 ||
                std::max(command->row, command->column) > kMostCells)
                return;
            // If no card could be made this does nothing, but the command has been read, so the
            // next palette's line is still found.
            CustomPalettes::AddMenuCommand(card, std::make_unique<CCmdMenuCmd>(std::move(*command)));
        }
    }
}

void tear_off_menu(int32_t choice, score_card_object* target, std::string_view name) {
    if (target) {
        CustomPalettes::Rename(target, name);
    } else {
        target = CreateInFreePlace(CustomPalettes::kNextFreeNumber, name);
    }
    // The menu's ID is in the upper 16 bits and the item in the lower: 0x00810003 is item 3 of
    // menu 129.
    const MenuRef menu = GetMenuHandle(static_cast<MenuID>(choice >> 16));
    const std::string* guid = menu ? GetMenuItemGuid(menu, static_cast<int16_t>(choice)) : nullptr;
    if (!guid) return;
    Str255 text;
    get_command_title(*guid, text);
    // The command's title serves as both label and tool tip, and the GUID as the function to run.
    CustomPalettes::AddMenuCommand(target, TextOf(text), TextOf(text), *guid);
    update_custom_palettes();
}
