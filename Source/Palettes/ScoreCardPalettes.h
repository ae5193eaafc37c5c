// Palettes that are a stack of cards: building them, their layout and scrolling, and showing cards.
#pragma once

#include "Source/Palettes/Controls/ScoreCards.h"

struct scroll_bar_object;

// The cards that commands show. Users' own cards have numbers from kFirstCustomCard on, all other cards of the program
// from kFirstFurtherCard on.
namespace CardNumber {
enum : int16_t {
    Colour = 1,
    Size,
    General,
    Layers,
    Underpainting,
    Restoration,
    AutoPainting,
    QuickGuide,
    SourceImage,
    Mixer,
    ColourSets,
    Looks = 1097,
    Scripts = 1098,
    Info = 1099,
    ColourValues = 1200,
    Well = 1201,
    ColourVariability = 1202,
    Impasto = 1203,
    Oils = 1204,
    Watercolour = 1205,
    DigitalWatercolour = 1206,
    LiquidInk = 1207,
    NozzleRanks = 1208,
    Mouse = 1209,
    Spacing = 1210,
    Angle = 1211,
    Scatter = 1212,
    FixedBristles = 1213,
    BendingHairs = 1214,
    Rake = 1215,
    Airbrush = 1216,
    RecentBrushes = 1217,
    Channels = 1300,
    SelectionPortfolio = 1301,
    RandomStrokes = 1450,
    GoldenSection = 1700,
    LayoutGrid = 1701,
    PerspectiveGrid = 1702,
    Text = 1800,
    Papers = 1900,
    Gradients = 1901,
    Patterns = 1902,
    Weaves = 1903,
    Nozzles = 1904,
    ImagePortfolio = 1905,
    Cloning = 1906,
};
}
inline constexpr int16_t kFirstCustomCard = 12, kFirstFurtherCard = 1000;
inline bool is_custom_card(int16_t number) { return number >= kFirstCustomCard && number < kFirstFurtherCard; }

struct CScoreCardMgr {
    static score_card_object* GetAt(int16_t number); // null when there is none
    static void SetAt(int16_t number, score_card_object* card);
    static int16_t GetCount(); // one more than the last custom card's number
};
std::vector<score_card_object*> score_cards(const palette* p); // from the top
score_card_object* custom_card(const palette* p);              // of a palette of the user's own; null for others
score_card_object* find_score_card(WindowRef window, Point local);
inline score_card_object* find_score_card(int16_t number) { return CScoreCardMgr::GetAt(number); }
bool IsSectionResizable(int card);

// --- Building

// A card as layouts keep it.
struct saved_score_card {
    int32_t number = 0;
    bool open = false, shown = true;
    int16_t menu_id = -1;
    int16_t height = -1; // of its content; -1 its own
};

palette* create_empty_score_card_palette(const Rect& bounds, int16_t number = -1); // hidden; -1 takes a free number
palette* build_new_score_card_palette(int16_t number, std::span<const saved_score_card> cards);
// Moves the card to the end of a palette, or makes it of the state with its number in palette `source`.
void add_score_card(palette* p, int16_t source, const saved_score_card& card);
// For a palette that borrows the controls of cards.
void move_state_to_score_card(palette* from, palette_state* state, score_card_object* card);
void move_score_card_to_state(score_card_object* card, palette* to, palette_state* state);
void set_palette_window_and_translate(palette* p, WindowRef window, Point offset);

std::vector<saved_score_card> score_card_save_state(const palette* p);
void score_card_restore_layout(palette* p, std::span<const saved_score_card> cards);

// --- Layout and scrolling

// Stacks the cards; hides a palette that shows none. False when it has none at all.
bool score_card_synch(palette* p, bool resize, bool show);
// Fits the window to its cards as far as there is room, and scrolls a card into sight.
void score_card_auto_resize(palette* p, const score_card_object* card, bool unlimited);
void score_card_redo_scroll_bar(palette* p);
void score_card_relayout(palette* p, const score_card_object* card); // all three
struct CardMetrics {
    int total = 0, scroll = 0, visible = 0;
};
CardMetrics score_card_list_metrics(const palette* p);
struct GrowthRoom {
    int up = 0, down = 0; // to other palettes
    int screen_down = 0;
};
GrowthRoom score_card_get_max_grow(const palette* p);
scroll_bar_object* score_card_get_main_scroll_bar(const palette* p);
void score_card_new_scroll_offset(palette* p, int offset);
bool score_cards_scroll(const palette* p); // when not all fit
void score_card_hand(palette* p, const EventRecord& event);

void score_card_open_all(palette* p);
void score_card_close_all(palette* p);
void score_card_focus(palette* p, score_card_object* card); // opens it and closes the others

// --- Showing, and the menu items for it

void ShowHideScoreCard(score_card_object* card, bool show, bool open);
void ToggleScoreCard(int16_t number);
bool is_score_card_shown(int16_t number); // if only by its title
bool is_score_card_open(int16_t number);  // which the menus mark
// Cards by their numbers in the menus, 124 to 166: whether the card is open, and what its item says then.
bool is_card_of_command_open(int16_t command);
void reset_show_hide_score_card(int16_t command, unsigned char* text);
void score_card_update_menu(int16_t number);
void score_card_palette_update_menu(const palette* p);
void score_card_update_all_menus();
