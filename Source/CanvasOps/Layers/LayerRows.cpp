#include "Source/CanvasOps/Layers/LayerRows.h"

#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Document/Changes.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/Palettes/Lists/ThumbnailLists.h"
#include "Source/Palettes/UpdateCategories.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

namespace {

int16_t list_height = 0;

// The rows as they were when the list was last scrolled or brought up to date.
std::vector<const cruiser*> known_rows;

// The choice that the list has followed; one that was made in its rows is in sight. None when its row was moved.
std::optional<const cruiser*> followed_choice;

// How the list has scrolled to keep the chosen row in sight while it has less room.
struct {
    const canvas* doc;
    int chosen, list_height; // before it
    int from, to;            // first rows

    bool lasts() const { return doc == canvas::main_buffer && to == LayerRows::first() && to != from; }
} squeezed;

std::vector<const cruiser*> rows_now() {
    std::vector<const cruiser*> rows;
    if (canvas::main_buffer)
        flo_list_traverse(canvas::main_buffer, [&](auto, cruiser* item, auto, auto) {
            rows.push_back(item);
            return true;
        });
    return rows;
}

// How far what came or went above them has moved the rows in sight.
int rows_moved() {
    const std::vector<const cruiser*> now = rows_now();
    const int first = LayerRows::first(), end = std::min<int>(first + LayerRows::in_sight(), std::ssize(known_rows));
    std::optional<int> least; // others were moved themselves
    for (int row = first; row < end; ++row) {
        const auto found = std::ranges::find(now, known_rows[row]);
        if (found == now.end()) continue;
        const int moved = static_cast<int>(found - now.begin()) - row;
        if (!least || std::abs(moved) < std::abs(*least)) least = moved;
    }
    return least.value_or(0);
}

// The last rows are not followed by empty ones.
int16_t possible_first(int row) {
    return static_cast<int16_t>(std::max(std::min(row, LayerRows::count() - LayerRows::in_sight()), 0));
}

} // namespace

namespace LayerRows {

int16_t thumbnail_size() { return CThumbListSettings::GetThumbListSettings()->GetFloaterThumbnailSize(); }
int16_t height() { return static_cast<int16_t>(thumbnail_size() + 2 * kMargin); }
int16_t in_sight() { return static_cast<int16_t>(std::max(list_height / height(), 1)); }
int16_t count() { return canvas::main_buffer ? number_of_floating_pictures(canvas::main_buffer) + 1 : 0; }
int16_t first() { return canvas::main_buffer ? canvas::main_buffer->first_visible_row : 0; }

void scroll_to(int row) {
    known_rows = rows_now();
    row = possible_first(row);
    if (row == first()) return;
    canvas::main_buffer->first_visible_row = static_cast<int16_t>(row);
    update_void_dispatcher(UpdateCategory::LayerList, true);
}

void list_opens(int16_t height) {
    list_height = height;
    squeezed = {};
}

void list_resizes(int16_t height) {
    canvas* doc = canvas::main_buffer;
    const int chosen = doc ? get_floating_picture_index(doc->current_layer) : 0;
    const bool was_in_sight = chosen <= first() + in_sight(); // the last row may be cut off
    const int before = std::exchange(list_height, height);
    if (!doc) return;
    if (!squeezed.lasts()) squeezed = {doc, chosen, before, first(), 0};
    int row = first();
    if (height != before) {
        const bool has_room_again = chosen == squeezed.chosen && height >= squeezed.list_height;
        row = squeezed.from;
        if (was_in_sight && !has_room_again) row = std::max(chosen - in_sight() + 1, row);
    }
    doc->first_visible_row = possible_first(row);
    squeezed.to = first();
}

cruiser* chosen() {
    const std::vector<cruiser*> chosen = selected_floaters();
    if (!chosen.empty()) return chosen.back();
    cruiser* item = active_item();
    while (item && get_floating_picture_index(item) == count() - 1)
        item = find_tightest_enclosing_group(canvas::main_buffer, item);
    return item;
}

void chosen_by_hand() { followed_choice = chosen(); }

} // namespace LayerRows

void init_flo_list() {
    // The choice and the first row before the list went to a row out of sight, for when that layer or text is undone.
    static std::pair<const cruiser*, int> left;
    if (!canvas::main_buffer) return;
    int first = LayerRows::first() + rows_moved();
    cruiser* chosen = LayerRows::chosen();
    const std::optional<const cruiser*> followed = std::exchange(followed_choice, chosen);
    const int row = get_floating_picture_index(chosen);
    if (followed != chosen && (row < first || row >= first + LayerRows::in_sight())) {
        const auto [choice, from] = std::exchange(left, {followed.value_or(nullptr), LayerRows::first()});
        first = std::clamp(chosen == choice ? from : first, row - LayerRows::in_sight() + 1, row);
    }
    LayerRows::scroll_to(first);
}

void flo_accomodate() {
    followed_choice.reset();
    note_change(Change::layers);
}
