/*
 * Keeps apart what a playing script has made and what belongs to the painter in the same pictures.
 * Ownership lies in sets of item pointers, one painters_items for each playback_state in the
 * chain, while facts about the whole run lie in the outermost state. hand_over_to_painter notes
 * the scene in a before_pause and parks the script in held_pbs; take_over_from_painter brings it
 * back and sorts out what has changed since. While global_pbs is null counts_in_script is true for
 * everything, so tests of ownership have to run before the one or after the other.
 */
#include "Source/Scripting/Ownership.h"

#include "Platform/Basics/Text.h"
#include "RIPLib/Source/StrokeBrushes/StrokesBetween.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/SavedStateGuard.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/Masks/ChannelList.h"
#include "Source/Selections/Reselect.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/PathStrings.h"

#include <algorithm>
#include <utility>

// --- Layers and channels

bool counts_in_script(const queue* item) { return !global_pbs || !global_pbs->painters_items.contains(item); }

// A mask on a painter's layer doesn't count either, even if the mask itself isn't in the set.
bool counts_in_script(const mask_entry& line) { return counts_in_script(line.mask) && counts_in_script(line.layer); }

namespace {

// A painter's group is no item for the script, but what the script has inside it is, and takes the
// group's place: A and B in his group G are listed where G stands. A group that counts is listed
// whole, without its members. `also` is listed whoever it belongs to.
void find_counted(const queue& list, const cruiser* also, std::vector<cruiser*>& found) {
    // The list is a ring whose head is no item, so the walk ends when it is back there.
    for (queue* at = list.next; at != &list; at = at->next) {
        auto* item = static_cast<cruiser*>(at);
        if (item == also || counts_in_script(item))
            found.push_back(item);
        else if (const cruiser_group* his = as_container(item))
            find_counted(his->children, also, found);
    }
}

// A queue pointer doesn't tell what it may be cast to, so `use` is told whether it gets a layer or
// a channel.
void for_all_items(canvas& doc, const std::function<void(const queue* item, bool is_layer)>& use) {
    CruiserIterator walk(&doc.children, true, true);
    while (const cruiser* item = walk.next_item())
        use(item, true);
    for (const user_mask* channel : listed<user_mask>(doc.user_masks))
        use(channel, false);
}

std::string_view name_of(const queue* item, bool is_layer) {
    return TextOf(is_layer ? static_cast<const cruiser*>(item)->name : static_cast<const user_mask*>(item)->name);
}

// A channel, or a layer's mask.
const user_mask* mask_of(const queue* item, bool is_layer) {
    return is_layer ? static_cast<const cruiser*>(item)->layer_mask : static_cast<const user_mask*>(item);
}

} // namespace

std::vector<cruiser*> items_in_script(queue& list) {
    std::vector<cruiser*> found;
    find_counted(list, nullptr, found);
    return found;
}

std::vector<cruiser*> items_beside(canvas* doc, cruiser* item) {
    // Climbs out of the painter's groups to the first container that the script knows: the
    // picture, a group that counts or a container of another kind. find_counted then goes down
    // again through his groups, with item itself in the list even if it is his. The result is
    // empty when nothing encloses the item.
    cruiser_group* group = find_tightest_enclosing_group(doc, item);
    while (group && group != doc && group->kind == CruiserKind::Group && !counts_in_script(group))
        group = find_tightest_enclosing_group(doc, group);
    std::vector<cruiser*> found;
    if (group) find_counted(group->children, item, found);
    return found;
}

void leave_to_painter(playback_state& state, canvas& doc, bool layers, bool channels) {
    for_all_items(doc, [&](const queue* item, bool is_layer) {
        if (is_layer ? layers : channels) state.painters_items.insert(item);
    });
}

void note_earlier_items(playback_state& whole) {
    for (canvas* doc : buffers)
        for_all_items(*doc, [&](const queue* item, bool) { whole.earlier_items.insert(item); });
}

// Describes the items by kind and name instead of address, so that find_known_items can recognise
// them where they are other objects. During a pause painters_items doesn't yet have what he has
// added, so an item missing from before->items is taken as his too.
std::vector<known_item> known_items(playback_state& state, canvas& doc) {
    const playback_state& whole = outermost(state);
    const before_pause* before = whole.pause ? &*whole.pause : nullptr;
    std::vector<known_item> known;
    for_all_items(doc, [&](const queue* item, bool is_layer) {
        const user_mask* mask = mask_of(item, is_layer);
        known.push_back(
            {.is_layer = is_layer,
             .name = std::string(name_of(item, is_layer)),
             .is_painters = state.painters_items.contains(item) || (before && !before->items.contains(item)),
             .is_earlier = whole.earlier_items.contains(item),
             .is_shared = whole.shared_items.contains(item),
             .is_chosen = before && std::ranges::count(before->chosen, item) > 0,
             .is_channel = before && mask && mask == before->channel,
             .is_in_sight = before && mask && before->in_sight.contains(mask)});
    });
    return known;
}

void find_known_items(playback_state& state, canvas& doc, std::vector<known_item> known, bool goes_on_there) {
    playback_state& whole = outermost(state);
    before_pause* before = whole.pause ? &*whole.pause : nullptr;
    // The new entry has no steps, so last_step answers 0 and note_painters_work takes each undo
    // step of this picture as newer than the hand-over.
    if (before) before->steps[&doc]; // all that he does there is his
    if (before && goes_on_there) {
        if (before->selection) before->selection->owner = &doc;
        // These still point at the items from before and are filled again from the marks below.
        // The null in in_sight is kept, as it stands for a line without a mask and points at no
        // item.
        before->chosen.clear();
        before->channel = nullptr;
        std::erase_if(before->in_sight, [](const queue* mask) { return mask; });
    }
    // What wasn't there any more, or not yet.
    const bool rest_is_his = before || std::ranges::any_of(known, &known_item::is_painters);
    for_all_items(doc, [&](const queue* item, bool is_layer) {
        const auto found = std::ranges::find_if(known, [&](const known_item& each) {
            return each.is_layer == is_layer && each.name == name_of(item, is_layer);
        });
        const bool is_his = found == known.end() ? rest_is_his : found->is_painters;
        if (is_his) state.painters_items.insert(item);
        // Has to be listed as there before the pause, or note_painters_work would give it to the
        // painter.
        if (!is_his && before) before->items.insert(item);
        if (found == known.end()) return;
        if (found->is_earlier) whole.earlier_items.insert(item);
        if (found->is_shared) whole.shared_items.insert(item);
        if (before && goes_on_there) {
            const user_mask* mask = mask_of(item, is_layer);
            if (found->is_chosen) before->chosen.push_back(item);
            if (found->is_channel) before->channel = mask;
            if (found->is_in_sight) before->in_sight.insert(mask);
        }
        // An entry serves once, so that items of the same name pair up in the order of the walk:
        // the second "Layer 1" gets the second entry, not the first again.
        known.erase(found);
    });
}

// A null fresh means that old is gone, and its address is removed. Otherwise fresh joins old in
// each list that has it, with the same step in taken_out.
void item_was_replaced(const queue* old, const queue* fresh) {
    // The old one may come back with Undo, and stays listed until it is gone.
    const auto follow = [=](std::set<const queue*>& items) {
        if (items.contains(old)) fresh ? void(items.insert(fresh)) : void(items.erase(old));
    };
    const auto follow_steps = [=](std::map<const queue*, uint32_t>& taken_out) {
        if (const auto step = taken_out.find(old); step != taken_out.end())
            fresh ? void(taken_out.emplace(fresh, step->second)) : void(taken_out.erase(step));
    };
    // The script may be playing or held by the painter, and each nested state has sets of its own.
    for (playback_state* state : {global_pbs, held_pbs})
        for (; state; state = state->previous) {
            follow(state->painters_items);
            follow(state->earlier_items);
            follow(state->shared_items);
            follow_steps(state->taken_out);
            if (!state->pause) continue;
            follow(state->pause->items);
            follow(state->pause->in_sight);
            follow_steps(state->pause->taken_out);
            std::vector<const queue*>& chosen = state->pause->chosen;
            // Leaves an empty place instead of a shorter list: find_again treats null as a lost
            // layer and can put one there that has come back.
            if (!fresh)
                std::ranges::replace(chosen, old, nullptr);
            else if (std::ranges::count(chosen, old))
                chosen.push_back(fresh);
            if (state->pause->current == old) state->pause->current = fresh;
        }
}

void items_were_merged(const std::vector<cruiser*>& items, const queue* merged) {
    // First merged inherits whatever its parts were listed as, so one painter's layer is enough to
    // make it his. The loop below takes that back where a part was the script's. With A from the
    // script and B from the painter, merged counts for the script but goes into shared_items,
    // which makes stays_with_painter keep it.
    for (const queue* item : items)
        item_was_replaced(item, merged);
    for (playback_state* innermost : {global_pbs, held_pbs}) {
        if (!innermost) continue;
        playback_state& whole = outermost(*innermost);
        for (playback_state* state = innermost; state; state = state->previous) {
            // In a pause it isn't enough to be missing from painters_items, as he may have added
            // the item a moment ago. It must have been there at the hand-over.
            const auto is_scripts = [&](const queue* item) {
                return !state->painters_items.contains(item) && (!whole.pause || whole.pause->items.contains(item));
            };
            if (std::ranges::any_of(items, is_scripts)) state->painters_items.erase(merged);
        }
        // What he merges is the script's work alone only where it has made all of that.
        const auto is_his = [&](const cruiser* item) {
            // In a pause a layer in earlier_items also makes the result shared, even if the script
            // counts that layer as its own.
            return item->kind != CruiserKind::Group &&
                   (innermost->painters_items.contains(item) ||
                    (whole.pause && (whole.earlier_items.contains(item) || !whole.pause->items.contains(item))));
        };
        if (std::ranges::any_of(items, is_his)) whole.shared_items.insert(merged);
    }
}

namespace {

// Undo of a deletion that has left an item to the painter.
struct item_left : undo_item {
    std::vector<const queue*> items;

    // Works on the states that play at the time of the Undo or Redo, not on those of the deletion.
    void replay(undo_stack_entry&, bool undoing) override {
        for (playback_state* state = global_pbs; state; state = state->previous)
            for (const queue* item : items)
                undoing ? void(state->painters_items.erase(item)) : void(state->painters_items.insert(item));
    }
};

} // namespace

// True means that the item holds something of the painter's, a shared layer or a member that isn't
// the script's, and has now become his as a whole. A script's group with one painter's layer in it
// thus goes to him with all its members. False leaves everything as it was.
bool stays_with_painter(cruiser* item) {
    if (!global_pbs) return false;
    const std::vector<cruiser*> all = with_members(item);
    const auto holds_his = [item, &shared = outermost(*global_pbs).shared_items](const cruiser* each) {
        return shared.contains(each) || (each != item && !counts_in_script(each));
    };
    if (std::ranges::none_of(all, holds_his)) return false;
    auto left = std::make_unique<item_left>();
    // Gathered before the marks are set, so that it holds just what counted for the script until
    // now, and Undo doesn't take the painter's own layers from him.
    std::ranges::copy_if(all, std::back_inserter(left->items),
                         [](const queue* each) { return counts_in_script(each); });
    for (playback_state* state = global_pbs; state; state = state->previous)
        state->painters_items.insert(left->items.begin(), left->items.end());
    add_undo_item(std::move(left));
    return true;
}

// --- Steps of undo

// The newest first. Steps that go together count as one.
static std::vector<uint32_t> stamps_of(const queue& steps) {
    std::vector<uint32_t> stamps;
    // A group has a meta_group other than 0 and goes by the stamp of its newest step. Stamps 9, 8,
    // 6, 5 with groups 0, 7, 7, 0 give 9, 8, 5: 6 shares its group with 8, while steps with 0 each
    // stand alone.
    int32_t group = 0;
    for (const undo_stack_entry* step : listed<const undo_stack_entry>(steps))
        if (const int32_t newer = std::exchange(group, step->meta_group); !group || group != newer)
            stamps.push_back(step->stamp);
    return stamps;
}

// The script means a step that he has taken back meanwhile. Its next Undo means the one before.
static bool was_undone_by_painter(int16_t token, playback_state& whole, canvas* doc) {
    std::set<uint32_t>& undone = whole.undone_by_painter[doc];
    if (undone.empty()) return false;
    const std::vector<uint32_t> steps = stamps_of(doc->undo_queue);
    const auto own = std::ranges::find_if(steps, [&](uint32_t stamp) { return whole.own_steps.contains(stamp); });
    // The script has made a step since then, which is the one it means now.
    if (own != steps.end() && *own > *undone.rbegin()) return false;
    // Only an Undo uses up the note; other tokens leave it for later.
    if (token != token_undo) return true;
    undone.erase(*undone.rbegin());
    // Stamps grow with time, so what was taken out after the next noted step came back with this
    // one. With 12 and 15 noted, this Undo stands for 15 and returns the layers taken out by steps
    // 13 to 15 to the script. When no other is noted, 0 lets everything in taken_out pass.
    const uint32_t next = undone.empty() ? 0 : *undone.rbegin();
    for (const cruiser* item : with_members(doc)) // what came back with it is the script's again
        if (const auto step = whole.taken_out.find(item); step != whole.taken_out.end() && step->second > next)
            for (playback_state* state = global_pbs; state; state = state->previous)
                state->painters_items.erase(item);
    return true;
}

bool is_for_own_step(int16_t token, playback_state& state) {
    canvas* doc = canvas::main_buffer;
    playback_state& whole = outermost(state);
    // Counts the script's Undos that found no step of its own on top, so that as many Redos are
    // passed over: after two of them, two Redos answer false and the third looks at the redo
    // queue. An Undo that finds its own step sets the count back to 0.
    int& passed_over = whole.passed_over[doc];
    const bool redoes = token == token_redo;
    const queue& steps = redoes ? doc->redo_queue : doc->undo_queue;
    if (redoes && passed_over) return --passed_over, false;
    // Such an Undo isn't counted in passed_over, so no later Redo is skipped on its account.
    if (!redoes && was_undone_by_painter(token, whole, doc)) return false;
    const bool own = !emptyqueue(&steps) && whole.own_steps.contains(static_cast<undo_stack_entry*>(steps.next)->stamp);
    if (token == token_undo) passed_over = own ? 0 : passed_over + 1;
    return own;
}

void note_own_steps(playback_state& state, const canvas& doc, uint32_t last_step) {
    for (const undo_stack_entry* step : listed<const undo_stack_entry>(doc.undo_queue)) {
        // The queue runs from the newest step to the oldest, so the rest are older still.
        if (step->stamp <= last_step) return;
        outermost(state).own_steps.insert(step->stamp);
    }
}

// --- While the painter holds it

uint32_t before_pause::last_step(const canvas* doc) const {
    // at() throws for a picture without an entry, so callers have to check for one first. The 0
    // for an empty list makes any step count as newer.
    const std::vector<uint32_t>& done = steps.at(doc);
    return done.empty() ? 0 : done.front();
}

// The script's layers that were there before, without groups.
static int own_layers(canvas& doc, const before_pause& before) {
    // Needs global_pbs: without it counts_in_script would let the painter's layers through and the
    // count would be too high.
    int found = 0;
    for (const cruiser* item : with_members(&doc))
        found += !item->is_document && item->kind != CruiserKind::Group && before.items.contains(item) &&
                 counts_in_script(item);
    return found;
}

void hand_over_to_painter() {
    if (!global_pbs) return;
    playback_state& whole = outermost(*global_pbs);
    before_pause& before = whole.pause.emplace();
    for (canvas* doc : buffers) {
        for_all_items(*doc, [&](const queue* item, bool) { before.items.insert(item); });
        // Comes after items has been filled, as own_layers counts nothing that isn't in it.
        before.layers[doc] = own_layers(*doc, before);
        before.steps[doc] = stamps_of(doc->undo_queue);
        // Runs from the newest step back, and emplace keeps the first entry, so an item taken out
        // twice stays with the newer step.
        for (undo_stack_entry* step : listed<undo_stack_entry>(doc->undo_queue))
            if (whole.own_steps.contains(step->stamp))
                for (const cruiser* item : items_taken_out(*step)) // a smaller page also costs him layers
                    if (counts_in_script(item)) before.taken_out.emplace(item, step->stamp);
    }
    // Sets the document as well as testing it. With no picture open there is no choice, channel or
    // selection to remember.
    if (canvas* doc = global_pbs->document = canvas::main_buffer) {
        const std::vector<cruiser*> chosen = chosen_layers(doc);
        before.chosen.assign(chosen.begin(), chosen.end());
        before.current = doc->current_layer;
        if (const mask_entry* line = doc->get_selected_mask()) before.channel = line->mask;
        for (const mask_entry* line : mask_lines(doc))
            if (mask_is_visible(line)) before.in_sight.insert(line->mask);
        if (is_selection(doc, nullptr)) before.selection = std::make_shared<frisket_backup>(doc);
    }
    if (!is_recording()) before.his_strokes = std::make_shared<StrokesBetween>(hose_sequence);
    if (whole.own) whole.own->HandOver();
    // Comes last, because counts_in_script needs global_pbs for the notes above.
    held_pbs = std::exchange(global_pbs, nullptr);
}

namespace {

// What the script has merged or converted is back when the painter undoes that, and stands for what it had become. One
// of them has its place in the list, but all are chosen if it was.
void find_again(canvas& doc, before_pause& before) {
    const std::vector<cruiser*> now = with_members(&doc);
    // Tells how many of the script's layers are missing. Say it had merged A and B into M and he
    // undoes that: M is missing, so this is 1. A, if met first, goes into items and takes M's
    // place in chosen; B, taken out by the same step, is chosen along with it. Then the count is
    // 0, and B doesn't go into items.
    int gone = before.layers[&doc] - own_layers(doc, before);
    for (cruiser* item : now) {
        if (gone <= 0) return;
        if (item->kind == CruiserKind::Group || !before.taken_out.contains(item) || !counts_in_script(item)) continue;
        --gone;
        before.items.insert(item);
        const auto lost =
            std::ranges::find_if(before.chosen, [&](const queue* each) { return !std::ranges::count(now, each); });
        if (lost == before.chosen.end()) continue;
        if (before.current == *lost) before.current = item;
        *lost = item;
        for (const cruiser* other : now)
            if (const auto step = before.taken_out.find(other);
                other != item && step != before.taken_out.end() && step->second == before.taken_out.at(item))
                before.chosen.push_back(other);
    }
}

// What the painter has added counts no more than what there was before, and a picture on which he has worked is his.
void note_painters_work(playback_state& whole, canvas& doc, const before_pause& before) {
    // Without an entry there is nothing to compare with, so such a picture is left alone.
    const auto steps = before.steps.find(&doc);
    if (steps == before.steps.end()) return;
    for_all_items(doc, [&](const queue* item, bool) {
        if (before.items.contains(item)) return;
        for (playback_state* state = global_pbs; state; state = state->previous)
            state->painters_items.insert(item);
    });
    // With steps 8, 7, 6 at the hand-over and 9, 6 now, 9 is his and takes the picture out of
    // own_documents. 8 and 7 are missing and are noted in undone_by_painter if the script had made
    // them. At 6 the search ends.
    const std::vector<uint32_t> now = stamps_of(doc.undo_queue);
    for (uint32_t stamp : now) {
        if (stamp <= before.last_step(&doc)) break;
        whole.own_steps.erase(stamp); // he has redone it
        whole.own_documents.erase(&doc);
    }
    for (uint32_t stamp : steps->second) {
        if (std::ranges::count(now, stamp)) break; // those before it have only become too old
        if (whole.own_steps.contains(stamp)) whole.undone_by_painter[&doc].insert(stamp);
    }
}

// The painter has his own selection again afterwards. False when it is still the script's.
bool has_selected(playback_state& whole, canvas& doc, const before_pause& before) {
    const bool selected = is_selection(&doc, nullptr);
    bool changed = false;
    for (const undo_stack_entry* step : listed<undo_stack_entry>(doc.undo_queue))
        changed |= step->stamp > before.last_step(&doc) && step->kind == kUndoFriskets;
    // Nothing has changed if there is no selection now as then, or if there is one both times and
    // no newer step of the kind kUndoFriskets. In other cases his selection replaces the one noted
    // earlier. If he has none, the entry just goes, and put_back_selections has nothing to restore
    // here.
    if (selected == (before.selection != nullptr) && (!selected || !changed)) return false;
    whole.painters_selections.erase(&doc);
    if (selected) whole.painters_selections[&doc] = std::make_shared<frisket_backup>(&doc);
    return true;
}

// What lies in a closed group can't be chosen.
void open_groups_of_script(canvas& doc) {
    for (cruiser* item : with_members(&doc))
        if (item->kind == CruiserKind::Group && !counts_in_script(item) &&
            !items_in_script(static_cast<cruiser_group*>(item)->children).empty())
            item->open = true;
}

// The script paints on where it was, not on what the painter has chosen since.
void choose_as_before(canvas& doc, const before_pause& before) {
    const SavedStateGuard guard(&doc);
    open_groups_of_script(doc);
    // Looks first whether anything differs, so that an unchanged choice isn't dropped and made
    // again.
    if (!std::ranges::equal(chosen_layers(&doc), before.chosen) || doc.current_layer != before.current) {
        deselect_floater(&doc, false);
        cruiser* current = nullptr; // he may have deleted them
        for (cruiser* item : with_members(&doc)) {
            item->selected = std::ranges::count(before.chosen, item);
            // The earlier current layer wins if it is still there. Otherwise it is the first
            // chosen one of the walk, or null when none is left.
            if (item == before.current || (item->selected && !current)) current = item;
        }
        set_floating_picture(&doc, current);
        take_mask_flags(&doc, doc.current_layer);
        inval_layer_choices();
        rec_item_selection_path(false);
    }
    mask_entry* line = get_mask_line(&doc, before.channel);
    if (!line || line->selected) return;
    handle_item_click(line, false);       // which may show it in place of the picture
    for (int n = num_masks(&doc); n--;) { // the picture last, which can only be hidden behind one
        mask_entry* seen = get_nth_mask(&doc, n);
        if (mask_is_visible(seen) != before.in_sight.contains(seen->mask)) handle_item_click(seen, true);
    }
}

} // namespace

void take_over_from_painter(bool goes_on) {
    if (!held_pbs) return;
    // Has to be first, as counts_in_script and the loops over the states below work on global_pbs.
    global_pbs = std::exchange(held_pbs, nullptr);
    playback_state& whole = outermost(*global_pbs);
    // Moved out and cleared at once, so that code which tests whole.pause sees a playing script
    // again while the notes are still at hand.
    before_pause before = std::move(*whole.pause);
    whole.pause.reset();
    whole.taken_out.insert(before.taken_out.begin(), before.taken_out.end());
    // Must come before note_painters_work: find_again adds the layers that came back to
    // before.items, and what is missing there becomes the painter's.
    if (canvas* doc = global_pbs->document; doc && before.steps.contains(doc)) find_again(*doc, before);
    for (canvas* doc : buffers)
        note_painters_work(whole, *doc, before);
    if (whole.own) whole.own->TakeBack();
    canvas* doc = global_pbs->document;
    const bool is_as_it_was = doc && before.steps.contains(doc);
    // Asked before the return below, because has_selected also stores the painter's selection,
    // which is needed even if the script doesn't go on.
    const bool selected = is_as_it_was && has_selected(whole, *doc, before);
    if (!goes_on) return;
    if (doc) make_buffer_active(doc);
    if (is_as_it_was) choose_as_before(*doc, before);
    if (selected) {
        const RecordingPause pause;
        // No stored selection means that there was none at the hand-over, so the painter's is
        // dropped.
        before.selection ? before.selection->RestoreAsItWas() : void(do_selection_none(doc));
    }
    if (whole.own) whole.own->GoOn();
}

void take_chances_together() {
    // Only his_strokes goes; the other notes of the pause stay for take_over_from_painter.
    if (held_pbs && outermost(*held_pbs).pause) outermost(*held_pbs).pause->his_strokes.reset();
}

void put_back_selections(const playback_state& whole) {
    const RecordingPause pause;
    // The picture is read through the key, so it must exist for as long as it has an entry.
    for (const auto& [doc, selection] : whole.painters_selections)
        if (selection->area == doc->whole()) selection->RestoreAsItWas(); // else it would lie elsewhere on the picture
}

bool water_rests(const canvas& doc) {
    // Holds only during a pause, and while the newest undo step is the script's: a new step by the
    // painter makes it false.
    return held_pbs && outermost(*held_pbs).pause && outermost(*held_pbs).own_steps.contains(newest_undo_stamp(&doc));
}
