// Palettes as resources: how they are built, and where they last lay.
#pragma once

#include "Source/Palettes/ScoreCardPalettes.h"

#include <functional>
#include <optional>

// A step of the start: builds all palettes, puts them where they lay, and has them show the present settings.
void init_palettes();

// --- Building

// Of every 'K7PA' of a resource file; false when it has none.
bool restore_new_interface_data(int16_t resourceFile);
// Null, with nothing left behind, when the record is damaged.
palette* unpack_palette(std::span<const uint8_t> record);
std::unique_ptr<palette_obj> unpack_object(BigReader& in, rb_groups& groups);
// Sizes the controls of every state by their texts, and sets them in a row.
void resize_property_bar(int width);
inline constexpr int kBarGap = 10, kBarGapAfterLabel = 6;

// --- Layouts

struct save_palette_state_info {
    static constexpr size_t kMostCards = 12; // that are stored

    int16_t number = 0, has_cards = 0;
    bool zoomed = false, stepped_aside = false, visible = false, was_shown = false;
    int16_t state_id = 0;
    Rect bounds; // where it goes back to, if it has stepped aside
    std::vector<saved_score_card> cards;
    int16_t scroll_offset = 0, snapped_edges = 0;
};

struct save_interface_data_header {
    Rect colour_set, frame_stack; // the places of these windows; their owners keep them up to date
    int16_t colour_set_visible = 0;
    bool all_hidden = false;
    uint8_t colour_layout = 0;
};
extern save_interface_data_header interface_header;

struct interface_data {
    save_interface_data_header header;
    std::vector<save_palette_state_info> palettes;
};

// In the settings file. One that is damaged, or of another version, is removed.
std::optional<interface_data> read_interface_data(ResType type, int16_t id);
void save_interface_data(int16_t id, const std::string& name, ResType type);
interface_data pack_interface_data();
void restore_palette_layout(const interface_data& data);
void RestoreDefaultPalettes();
Point default_palette_place(const palette* p);
// What stays on the screen: cards give up their rest below its edge, but not the buttons of the user's own.
int height_to_keep(const palette* p);
// One that stands beside the docked cards grows away from them.
void resize_beside_docked_cards(palette* p, const std::function<void()>& resize);
