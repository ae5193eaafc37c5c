// Palettes that users fill with buttons for the menu items they want at hand. Each is a card with a grid of cells.
#pragma once

#include "Source/Shell/Commands/CustomCommands.h"

#include <span>

struct push_btn_object;
struct score_card_object;

namespace Tessary::Umbrane::UI::Palettes::CustomPalettes {

inline constexpr int16_t kNextFreeNumber = -1;

// An empty name gives "Custom 1" and so on; a number that is taken gives the next free one. The palettes own their
// cards; one without a window is closed, and the caller's until it is given to one. Null when no more can be made.
score_card_object* Create(const Rect& window, int16_t number, std::string_view name, int16_t contentHeight,
                          bool withWindow);
// The first goes to the command's own cell, the second behind the last button.
push_btn_object* AddMenuCommand(score_card_object* card, std::unique_ptr<Commands::CCmdMenuCmd> command);
push_btn_object* AddMenuCommand(score_card_object* card, std::string_view name, std::string_view toolTip,
                                std::string_view function);

// The last cell that is covered, as row (v) and column (h); both -1 on an empty card.
Point FindLastGridPos(const score_card_object* card);
// Whether no button covers any of these cells of a row.
bool IsGridPositionEmpty(const score_card_object* card, int16_t column, int16_t row, int16_t count);
Point RoomForButtons(const score_card_object* card); // the height and width that show them all
// Moves a button to the first place that is free from that cell on; the card grows where it has to.
void MoveButton(score_card_object* card, Commands::CCustomPalCommand& command, int16_t column, int16_t row);

// While a card is drawn narrower, the buttons that it would cut off go into the rows below; drawn wider they come back.
class ButtonWrapping {
public:
    explicit ButtonWrapping(const score_card_object* card); // without one, or with another card, it does nothing
    void FitTo(int width);

private:
    struct Place {
        Commands::CCustomPalCommand* command;
        int16_t row, column;
    };
    const score_card_object* card;
    std::vector<Place> places;
};

std::string NextTitle(); // that of a new one without a name
void Rename(score_card_object* card, std::string_view name);
void DeleteCustomPalettes(std::span<score_card_object*> cards); // and clears the entries

} // namespace Tessary::Umbrane::UI::Palettes::CustomPalettes

std::vector<score_card_object*> custom_palettes(); // by their numbers
// Lists them at the end of the Palettes menu.
void RebuildCustomPalettesMenu();
// Those that have buttons are kept in the settings file. Where they stand is the business of the palette layout.
void save_custom_palettes();
void restore_custom_palettes();

// Gives a menu item, as MenuSelect names it, a button on a custom palette, which takes that name; without a palette, on
// a new one.
void tear_off_menu(int32_t choice, score_card_object* target, std::string_view name);
// Lets the user choose both. `choice` may be 0.
void do_tear_off_menu_dlog(int32_t choice);
