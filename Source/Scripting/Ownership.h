// Whose is it? A script that plays has layers, channels, pictures, steps of undo and settings of its own beside the
// painter's, and minds only those: it counts, chooses, takes back and closes them as when it was recorded. What the
// painter does while he holds it is his. Whatever depends on this asks here.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

struct before_pause;
struct canvas;
struct cruiser;
class StrokesBetween;
struct frisket_backup;
struct mask_entry;
struct playback_state;
struct queue;
struct user_mask;

// --- Layers and channels

// Scripts know them by their places in the list. One whose recording began on a picture without any counts only its own
// beside others, and none counts what the painter adds while he holds it. While none plays, all count.
bool counts_in_script(const queue* item);
bool counts_in_script(const mask_entry& line); // of the mask list
// Those of a list that count. The script's own that lie in a group of the painter's, or float on a layer of his, come
// in the place of that.
std::vector<cruiser*> items_in_script(queue& list);
// The same list with the item itself, whosever it is.
std::vector<cruiser*> items_beside(canvas* doc, cruiser* item);

void leave_to_painter(playback_state& state, canvas& doc, bool layers, bool channels); // those that it has now
void note_earlier_items(playback_state& whole);                                        // that are there as it begins
// What is known of a picture's items, and the same for that picture as its file holds it, where the script may go on.
struct known_item {
    bool is_layer;
    std::string name;
    bool is_painters, is_earlier, is_shared, is_chosen;
    bool is_channel, is_in_sight; // it, or its mask
};
std::vector<known_item> known_items(playback_state& state, canvas& doc);
void find_known_items(playback_state& state, canvas& doc, std::vector<known_item> known, bool goes_on_there);

void item_was_replaced(const queue* old, const queue* fresh); // null: it is gone
// The script goes on in what one of its layers was merged into, but what holds work of the painter's stays with him
// when the script deletes it, and doesn't count from then on.
void items_were_merged(const std::vector<cruiser*>& items, const queue* merged);
bool stays_with_painter(cruiser* item);

// --- Steps of undo

// A script takes back, and fades, only what it has done. It may have been recorded on a picture with more steps to
// undo; those that are passed over for them are passed over again on the way back.
bool is_for_own_step(int16_t token, playback_state& state);
void note_own_steps(playback_state& state, const canvas& doc, uint32_t last_step);

// --- While the painter holds it

// What there was as he took over.
struct before_pause {
    std::set<const queue*> items;                         // layers and channels
    std::map<const canvas*, int> layers;                  // of the script's, without groups
    std::map<const queue*, uint32_t> taken_out;           // by which of its steps; Undo brings them back
    std::map<const canvas*, std::vector<uint32_t>> steps; // to undo, by their stamps, the newest first
    uint32_t last_step(const canvas* doc) const;
    std::vector<const queue*> chosen; // layers of the script's picture
    const queue* current = nullptr;
    const user_mask* channel = nullptr;
    std::set<const queue*> in_sight;             // masks; null: the picture's colours
    std::shared_ptr<frisket_backup> selection;   // null without one
    std::shared_ptr<StrokesBetween> his_strokes; // null when they are recorded along with the script's
};

// The water of the script's last step stays as wet as it is.
bool water_rests(const canvas& doc);
// Between these two nothing plays, and all that is done is his. The script goes on as it was left, or is only to end.
void hand_over_to_painter();
void take_over_from_painter(bool goes_on);
// A recording repeats what he paints in a pause and what the script paints after it in one row.
void take_chances_together();
void put_back_selections(const playback_state& whole); // his, when it has ended
