/*
 * Drives the undo system with commands and checks the document after going back and forth. The
 * fixture offers random strokes, fills and layer changes, each saving what undo needs around its
 * change, and a checksum by which two states are compared. The long random test keeps one checksum
 * per undo step and walks that list in both directions. The shorter tests pin down single rules:
 * which step is dropped first, how grouped steps count, and what must survive when saving fails.
 */
#include "Tests/Source/Document/Support.h"

#include <cstdlib>

#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/CanvasOps/Layers/Grouping.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/CanvasOps/MetaUndo.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Framework/DataSource.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/Masks/MaskCombination.h"
#include "Source/Selections/Masks/MaskCommands.h"

namespace {

constexpr int16_t kBrush = 1, kFill = 136, kDelete = 49, kMove = 32, kReorder = 150, kDrop = 89;

class UndoTest : public DocumentTest {
protected:
    // The random test needs the highest limit. Tests that count on a limit of five set it
    // themselves, and the destructor puts five back for whatever runs next.
    UndoTest() {
        ITileManager::instance()->open_temp_file();
        redo_max_undo_vector(kMostUndoLevels);
    }
    ~UndoTest() override { redo_max_undo_vector(5); }

    static canvas* Doc() { return canvas::main_buffer; }
    static int Kept(const queue& steps) { return countqueue(&steps); }

    static constexpr int kDab = 4;

    // What a user could tell from the document and its layers.
    static uint64_t State() {
        // Each value is mixed into the product of those before it, so order counts: two layers
        // that change places give another sum even if their pixels are the same.
        uint64_t sum = 0;
        const auto add = [&](uint64_t value) { sum = (sum ^ value) * 0x100000001B3 + (sum >> 47); };
        // A lambda can't name itself, so it is handed to itself as the first argument to walk
        // nested groups.
        const auto look = [&](auto& self, cruiser* item) -> void {
            // The name begins with its length, so this index picks the last character, or the zero
            // length itself when the name is empty.
            for (int16_t value : {item->kind, static_cast<int16_t>(item->name[item->name[0]])})
                add(static_cast<uint16_t>(value));
            add(item->layer_mask != nullptr);
            bool painted = false;
            if (auto* p = dynamic_cast<picture*>(item)) {
                std::vector<uint32_t> row(Doc()->width);
                // Looking at one row in four is enough to meet a dab of full height, as four
                // neighbouring rows on the page always contain one of these.
                for (int y = 0; y < Doc()->height; y += kDab) {
                    // Page coordinates become plane coordinates by taking the layer's offset away.
                    // The extended read is needed because a layer may cover only a part of the
                    // page row.
                    p->color_plane->pb_get_extended(y - p->offset_v, -p->offset_h, Doc()->width, row.data());
                    for (uint32_t pixel : row) {
                        add(pixel);
                        painted = painted || pixel != 0xFF000000;
                    }
                }
            }
            // Bounds and opacity count only if a sampled pixel isn't clear. A layer that shows
            // nothing on the page may come back from undo with other bounds without failing the
            // test.
            if (auto* p = dynamic_cast<layer*>(item); p && painted)
                for (int value : std::initializer_list<int>{p->bounds.top, p->bounds.left, p->bounds.bottom,
                                                            p->bounds.right, p->opacity})
                    add(static_cast<uint32_t>(value));
            if (cruiser_group* container = item == Doc() ? Doc() : as_container(item))
                for (queue* q = container->children.next; q != &container->children; q = q->next)
                    self(self, static_cast<cruiser*>(q));
            // This marks the end of an item and its children. Without it, a layer inside a group
            // would give the same sequence as one that follows the group.
            add(~0ull);
        };
        look(look, Doc());
        return sum;
    }

    // Gives 0 to n - 1, so n must be above zero; callers check for empty lists first.
    int Below(int n) { return static_cast<int>(random() % n); }

    // Places lie on and beyond the page.
    Rect Somewhere() {
        const auto top = static_cast<int16_t>(Below(Doc()->height) - 60);
        const auto left = static_cast<int16_t>(Below(Doc()->width) - 60);
        return {top, left, static_cast<int16_t>(top + 20 + Below(300)), static_cast<int16_t>(left + 20 + Below(300))};
    }

    // Opaque on a layer; on the canvas the top byte says that nothing is selected.
    uint32_t AnyColour(const picture* target) {
        return (static_cast<uint32_t>(random()) & 0xFFFFFF) | (target == Doc() ? 0xFF000000 : 0);
    }

    // Returns null while the document has no layers. The cast relies on the iterator yielding
    // nothing but layers.
    layer* AnyLayer() {
        std::vector<layer*> all;
        CruiserIterator walk(&Doc()->children, false, true);
        while (cruiser* item = walk.next_item())
            all.push_back(static_cast<layer*>(item));
        return all.empty() ? nullptr : all[Below(static_cast<int>(all.size()))];
    }

    // Paints as brushes do: every tile is saved when it is first written.
    void Stroke(picture* target) {
        if (target == Doc()) {
            ASSERT_TRUE(init_undo(Doc(), false, kBrush, nullptr));
        } else {
            ASSERT_TRUE(init_floating_undo(Doc(), static_cast<layer*>(target), false, kBrush, nullptr));
            // The mark goes on the step that has just been opened, so it can only be set after
            // init_floating_undo has succeeded.
            open_undo_step->stroke_step = true;
        }
        int x = Below(target->width), y = Below(target->height);
        for (int dab = 0; dab < 12; ++dab) {
            const int16_t column = static_cast<int16_t>(x / kTileSide), row = static_cast<int16_t>(y / kTileSide);
            // Touching must come before writing, since the tile is saved as it is then. Painted
            // first, the new pixels would be what undo restores.
            ASSERT_EQ(touch_tile(target->color_plane, column, row, true), 0);
            const uint32_t color = AnyColour(target);
            // The dab stops at the lower border of its tile: if y is two rows above the border,
            // two rows are written. Rows beyond it would belong to a tile that wasn't touched.
            for (int i = 0; i < kDab && y % kTileSide + i < kTileSide; ++i)
                target->color_plane->pb_put(y + i, x, 1, &color);
            // The next dab lies up to 60 pixels away in each direction, so a stroke wanders over
            // several tiles and often returns to one that is already saved.
            x = std::clamp(x + Below(121) - 60, 0, target->width - 1);
            y = std::clamp(y + Below(121) - 60, 0, target->height - 1);
        }
        // Paint may have reached past the old bounds, and these are part of the compared state.
        if (target != Doc()) recompute_mask_bounds(static_cast<layer*>(target), false);
    }

    void FillPart(picture* target) {
        Rect r = Somewhere();
        // The rectangle is chosen on the page, but saving and filling work in the plane of the
        // target: with an offset of 30, page column 50 is plane column 20.
        OffsetRect(&r, -target->offset_h, -target->offset_v);
        if (target == Doc())
            save_for_undo(Doc(), &r, kFill);
        else
            save_floating_for_undo(Doc(), target, &r, kFill);
        fill_picture_rect(target, &r, AnyColour(target), true, false);
        if (target != Doc()) recompute_mask_bounds(static_cast<layer*>(target), false);
    }

    // Picks one of six changes. Some may do nothing, such as ungrouping a layer that is in no
    // group; the caller finds out from the stamp of the newest step.
    void ChangeLayer(layer* item) {
        switch (Below(6)) {
        case 0:
            ASSERT_TRUE(init_operations_undo(kDelete));
            add_undo_delete(item, nullptr);
            // The deleted layer must not stay the current one, or later commands could work on it.
            set_floating_picture(Doc(), nullptr);
            break;
        case 1:
            ASSERT_TRUE(init_other_undo(Doc(), kUndoLayerReordered, kReorder, false));
            open_undo_step->item = item;
            // The neighbour has to be noted before remqueue and insqueue change the links, as undo
            // needs the old place.
            open_undo_step->position = item->prev;
            remqueue(item);
            insqueue(&Doc()->children, item);
            break;
        case 2: {
            // Moves of -700 to 699 can carry a layer wholly off the page, where its pixels have to
            // be kept for undo all the same.
            const auto dh = static_cast<int16_t>(Below(1400) - 700), dv = static_cast<int16_t>(Below(1400) - 700);
            ASSERT_TRUE(init_operations_undo(kMove));
            move_floater(item, dh, dv);
            add_undo_trans(item, dh, dv);
            break;
        }
        case 3:
            deselect_all_floaters(Doc());
            set_floating_picture(Doc(), item);
            item->selected = true;
            // The opacity command takes its value from this global and its target from the
            // selection, so both are set before it is called. 65535 is just below one in 16.16
            // fixed point.
            floater_opacity = static_cast<Fixed>(Below(65536));
            opacity_floating_respond_proc();
            break;
        case 4:
            deselect_all_floaters(Doc());
            // The same layer may be drawn more than once, so the group is made of one to three
            // layers. AnyLayer can't be null here, because item is in the document.
            for (int i = 0; i < 3; ++i)
                AnyLayer()->selected = true;
            group_items(false);
            break;
        default:
            // For a layer outside of any group the search gives back the layer itself, and then
            // there is nothing to ungroup.
            if (cruiser* group = real_find_enclosing_group(Doc(), item); group != item) ungroup_one_item(group);
        }
    }

    void Command() {
        layer* item = AnyLayer();
        switch (Below(6)) {
        case 0:
            Stroke(Doc());
            break;
        case 1:
            FillPart(Doc());
            break;
        case 2:
            if (item) Stroke(item);
            break;
        case 3:
            if (item) FillPart(item);
            break;
        case 4: {
            // With more than five items at the top level a layer is changed instead of added,
            // which keeps the document small during long runs.
            if (item && countqueue(&Doc()->children) > 5) return ChangeLayer(item);
            const Rect r = Somewhere();
            create_floater(Doc(), r.left, r.top, RectWidthOf(r), RectHeightOf(r), false, Below(2), 0xFF000000, true);
            break;
        }
        default:
            if (item) ChangeLayer(item);
        }
    }
};

} // namespace

// UMBRANE_UNDO_COMMANDS=1000 runs the whole of it.
TEST_F(UndoTest, RandomCommandsGoBackAndForthThroughTheSameStates) {
    const char* wanted = std::getenv("UMBRANE_UNDO_COMMANDS");
    const int commands = wanted ? std::atoi(wanted) : 100;
    // The same walk is done with a temporary file for saved tiles and without one.
    for (const bool spill_file : {true, false}) {
        Open(500, 700);
        if (spill_file)
            ITileManager::instance()->open_temp_file();
        else
            ITileManager::instance()->close_temp_file();
        std::vector<uint64_t> states{State()}; // the last one is shown
        for (int done = 0; done < commands;) {
            // A round has between 1 and twice kMostUndoLevels commands, so that the limit is often
            // passed and old steps fall away.
            for (int i = Below(2 * kMostUndoLevels); i >= 0; --i, ++done) {
                const undo_stack_entry* before = newest_undo_step(Doc());
                // The stamp is copied because the command may free the step behind the pointer.
                // Counting steps wouldn't do: at the limit a new one pushes out an old one and the
                // number stays the same.
                const uint32_t stamp = before ? before->stamp : 0;
                Command();
                if (const auto* step = newest_undo_step(Doc()); step && step->stamp != stamp) states.push_back(State());
            }
            const int kept = Kept(Doc()->undo_queue);
            ASSERT_LE(kept, kMostUndoLevels);
            // Two times in three everything is undone, down to the oldest step kept; otherwise a
            // random part of it, possibly none.
            const int back = Below(3) ? kept : Below(kept + 1);
            const size_t newest = states.size() - 1;
            for (int i = 1; i <= back; ++i) {
                // These are read before undo, which takes the step out of the queue, so that a
                // failure can name the command.
                const int16_t kind = newest_undo_step(Doc())->kind, command = newest_undo_step(Doc())->command;
                undo(false);
                ASSERT_EQ(State(), states[newest - i]) << "undo " << i << " of " << back << " after " << done
                                                       << ", kind " << kind << ", command " << command;
            }
            const int forth = Below(back + 1);
            for (int i = 1; i <= forth; ++i) {
                redo();
                ASSERT_EQ(State(), states[newest - back + i]) << "redo " << i << " of " << back << " after " << done;
            }
            // States that were undone and not redone are dropped, as the next command ends their
            // redo. With newest 10, back 4 and forth 1, eight remain, and the last one, index 7,
            // is shown.
            states.resize(newest - back + forth + 1);
        }
    }
}

// The limit of five counts over all documents together, so one step in the other picture and five
// here make six.
TEST_F(UndoTest, ThePoolGivesTheOldestStepsAwayButNeverTheOpenOne) {
    redo_max_undo_vector(5);
    canvas* doc = Open(100, 100);
    canvas* other = make_picture(100, 100, nullptr, 0, false);
    const Rect r{0, 0, 10, 10};
    save_for_undo(other, &r, kFill);
    for (int i = 0; i < 5; ++i)
        save_for_undo(doc, &r, kFill);
    EXPECT_EQ(Kept(other->undo_queue), 0) << "the sixth step took the oldest of all documents";
    EXPECT_EQ(Kept(doc->undo_queue), 5);

    const undo_stack_entry* open = newest_undo_step(doc);
    int freed = 0;
    while (dispose_oldest_undo())
        ++freed;
    // Of the five steps four can go. The newest is still open and is spared until done_with_undo
    // closes it.
    EXPECT_EQ(freed, 4);
    EXPECT_EQ(newest_undo_step(doc), open);
    done_with_undo();
    EXPECT_TRUE(dispose_oldest_undo());

    for (int i = 0; i < 5; ++i)
        save_for_undo(doc, &r, static_cast<int16_t>(i));
    // Neither a limit of 0 nor one of 33 may lose the newest step: after the last call, command 4
    // must still be there.
    for (int levels : {0, 33, 1})
        redo_max_undo_vector(static_cast<int16_t>(levels));
    ASSERT_EQ(Kept(doc->undo_queue), 1);
    EXPECT_EQ(newest_undo_step(doc)->command, 4);
    dispose_cruiser(other);
}

TEST_F(UndoTest, ACommandOfManyStepsUsesUpOneLevelAndIsForgottenAsAWhole) {
    redo_max_undo_vector(5);
    canvas* doc = Open(100, 100);
    const Rect r{0, 0, 10, 10};
    save_for_undo(doc, &r, kFill);
    {
        // The scope makes one level of forty steps. With the fill before it and four after it
        // there are six levels, so the first fill goes and 40 + 4 remain. One more fill pushes out
        // all forty at once, leaving five.
        const CMetaUndo one_step(doc, L"Undo", L"Flip");
        for (int i = 0; i < 40; ++i)
            save_for_undo(doc, &r, kDrop);
    }
    EXPECT_EQ(Kept(doc->undo_queue), 41);
    undo(false);
    EXPECT_EQ(Kept(doc->undo_queue), 1);
    redo();
    for (int i = 0; i < 4; ++i)
        save_for_undo(doc, &r, kFill);
    EXPECT_EQ(Kept(doc->undo_queue), 44) << "the fill before it has gone";
    save_for_undo(doc, &r, kFill);
    EXPECT_EQ(Kept(doc->undo_queue), 5);
}

TEST_F(UndoTest, MemoryTakesUndoneStepsFromTheEndSinceLaterOnesUseTheirLayers) {
    canvas* doc = Open(100, 100);
    layer* item = create_floater(doc, 0, 0, 50, 50, false, false, 0xFF000000, true);
    init_operations_undo(kMove);
    add_undo_trans(item, 5, 5);
    undo(false);
    undo(false);
    // The redo queue holds the creation and then the move. The move goes first, for without the
    // creation its layer wouldn't exist when it is redone.
    ASSERT_TRUE(dispose_oldest_undo());
    ASSERT_EQ(Kept(doc->redo_queue), 1);
    redo();
    EXPECT_EQ(doc->children.next, item);
}

TEST_F(UndoTest, ALayerThatLostItsMarginGetsErasedPixelsBack) {
    canvas* doc = Open(300, 300);
    // The patch lies at column 700, far beyond the page of 300. State reads only the page, so this
    // patch is checked with GetPixel as well.
    const Rect far{10, 700, 20, 710};
    layer* item = AddLayer({0, 0, 30, 720}, 0xFF000000);
    Fill(item, {0, 0, 10, 10}, 0x123456);
    Fill(item, far, 0xABCDEF);
    recompute_mask_bounds(item, false);
    const uint64_t before = State();

    Rect r = far;
    OffsetRect(&r, -item->offset_h, -item->offset_v);
    save_floating_for_undo(doc, item, &r, kFill);
    Fill(item, far, 0xFF000000);
    // With the far patch erased the bounds shrink, so the following move may drop the now empty
    // margin. Undo then has to bring back pixels for which the plane has no room.
    recompute_mask_bounds(item, false);
    init_operations_undo(kMove);
    move_floater(item, 250, 0);
    add_undo_trans(item, 250, 0);

    undo(false);
    undo(false);
    EXPECT_EQ(State(), before);
    // Offsets are read anew in each check, because undo and redo may give the layer another plane
    // origin.
    EXPECT_EQ(item->color_plane->GetPixel(15 - item->offset_v, 705 - item->offset_h), 0xABCDEFu);
    redo();
    EXPECT_EQ(item->color_plane->GetPixel(15 - item->offset_v, 705 - item->offset_h), 0xFF000000u);
    EXPECT_EQ(item->color_plane->GetPixel(5 - item->offset_v, 5 - item->offset_h), 0x123456u);
}

TEST_F(UndoTest, WhatCannotBeSavedOpensNoStep) {
    NoAlerts = true;
    canvas* doc = Open(50, 70);
    layer* item = AddLayer({0, 0, 20, 20}, 0);
    const picture_database plane = item->color_plane;
    // Without a plane there is nothing to save, so opening the step must fail and leave the queue
    // empty. The plane is kept aside and put back, since the layer still needs it at its disposal.
    item->color_plane = {};
    EXPECT_FALSE(init_floating_undo(doc, item, false, kFill, nullptr));
    EXPECT_EQ(Kept(doc->undo_queue), 0);
    item->color_plane = plane;
    NoAlerts = false;
}

TEST_F(UndoTest, MasksStayWhenThereIsNoMemoryForUndo) {
    Open(10, 10);
    layer* item = AddLayer(Doc()->bounds, 0x222222);
    set_floating_picture(Doc(), item);
    ASSERT_TRUE(new_layer_mask(item, Doc()->bounds, 255));
    const layer_mask* mask = item->layer_mask;
    NoAlerts = Doc()->undo_off = true;
    // The plus sign below turns this lambda into a plain function pointer, so that it fits in one
    // list with the three commands.
    const auto save_selection = [] {
        save_mask_from_selection(Doc(), get_mask_line(Doc(), Doc()->current_layer->layer_mask), kMaskReplace, nullptr);
    };
    // With undo off, each command has to give up before it changes anything: the same mask object,
    // its values, the layer's pixel and the list of user masks are checked after each.
    for (void (*command)() : {+save_selection, layer_mask_delete, layer_mask_apply, do_new_mask}) {
        command();
        EXPECT_EQ(item->layer_mask, mask);
        EXPECT_EQ(*item->layer_mask->GetApplyTile(0, 0), 255);
        EXPECT_EQ(item->color_plane->GetPixel(-item->offset_v, -item->offset_h), 0x222222u);
        EXPECT_TRUE(emptyqueue(&Doc()->user_masks));
    }
    NoAlerts = false;
}

TEST_F(UndoTest, UndoingANewLayerLeavesTheMaskOfTheOneBelow) {
    canvas* doc = Open(100, 100);
    layer* below = AddLayer({0, 0, 20, 20}, 0);
    ASSERT_TRUE(new_layer_mask(below, doc->bounds, 255));
    const layer_mask* mask = below->layer_mask;
    set_floating_picture(doc, below);
    create_floater(doc, 0, 0, 5, 5, false, true, 0xFF000000, true);
    // The second round undoes a layer that redo brought back, which may take another path than
    // undoing the one just created.
    for (int i = 0; i < 2; ++i) {
        undo(false);
        EXPECT_EQ(below->layer_mask, mask);
        EXPECT_EQ(doc->current_layer, below);
        redo();
        EXPECT_EQ(below->layer_mask, mask);
    }
}

TEST_F(UndoTest, StepsOfOneCommandGoTogetherUnderItsName) {
    canvas* doc = Open(100, 100);
    const Rect r{0, 0, 10, 10};
    save_for_undo(doc, &r, kFill);
    {
        const CMetaUndo command(doc, L"Canvas", L"Whole Command");
        save_for_undo(doc, &r, kFill);
        // Destructors run in reverse, so the inner group ends first. The outer one gives the name,
        // and its three steps go with one undo, leaving the fill from before.
        const CMetaUndo part(doc, L"Canvas", L"Part");
        save_for_undo(doc, &r, kFill);
        save_for_undo(doc, &r, kFill);
    }
    EXPECT_EQ(doc->getMetaUndoGroup(), 0);
    EXPECT_EQ(newest_undo_step(doc)->meta_name, L"Whole Command");
    undo(false);
    EXPECT_EQ(Kept(doc->undo_queue), 1);
    EXPECT_EQ(newest_undo_step(doc)->meta_name, L"");
    redo();
    EXPECT_EQ(Kept(doc->undo_queue), 4);
}

TEST_F(UndoTest, PalettesHearWhatCanBeUndone) {
    using namespace Tessary::Umbrane::Framework;
    // Gives two signs, undo first and then redo: plus for possible, minus for not, and a question
    // mark if the source isn't registered.
    const auto can = [] {
        if (take_change(Change::commands)) update_undo_redo_state(); // as the event loop does
        std::string text;
        for (const char* name : {DataSourceNames::kEnableUndoSource, DataSourceNames::kEnableRedoSource}) {
            const auto* source = dynamic_cast<DataSource<bool>*>(DataSourceRegistry::instance().find(name));
            text += !source ? '?' : source->getValue() ? '+' : '-';
        }
        return text;
    };
    canvas* doc = Open(100, 100);
    const Rect r{0, 0, 10, 10};
    save_for_undo(doc, &r, kFill);
    save_for_undo(doc, &r, kFill);
    EXPECT_EQ(can(), "+-");
    undo(false);
    EXPECT_EQ(can(), "++");
    undo(false);
    EXPECT_EQ(can(), "-+");
    // A new step after undo ends the chance to redo.
    save_for_undo(doc, &r, kFill);
    EXPECT_EQ(can(), "+-");
}

TEST_F(UndoTest, PreviewsGoBackToTheirCheckpoint) {
    canvas* doc = Open(100, 100);
    const uint64_t before = State();
    // Taken before there is any step, this checkpoint stands for the untouched document.
    void* empty = get_undo_checkpoint();
    FillPart(doc);
    void* filled = get_undo_checkpoint();
    const uint64_t after = State();
    Stroke(doc);
    EXPECT_TRUE(revert_to_undo_checkpoint(filled));
    EXPECT_EQ(State(), after);
    EXPECT_FALSE(revert_to_undo_checkpoint(filled)) << "nothing is newer";
    EXPECT_TRUE(revert_to_undo_checkpoint(empty));
    EXPECT_EQ(State(), before);
    // Going back to the empty checkpoint has discarded the fill, so its checkpoint no longer leads
    // anywhere. Discarded steps don't become redo steps either.
    EXPECT_FALSE(revert_to_undo_checkpoint(filled)) << "it is gone";
    EXPECT_EQ(Kept(doc->redo_queue), 0);
}
