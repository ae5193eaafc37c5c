// Making plain image layers of the other kinds, for commands that work on pixels.
#include "Source/PluginHost/PluginLayers.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Events/EventQueue.h"
#include "Source/CanvasOps/Layers/Collapse.h"
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/CanvasOps/Reshaping.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Shapes/ShapesToLayers.h"
#include "Source/Text/TextLayer.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourLayer.h"

namespace {

// Each layer is chosen while it is made an image. Undo ends with what was chosen before the first.
void note_chosen_layers() {
    init_operations_undo(token_commit_to_floater);
    done_with_undo();
}

// Declared ahead because it is recursive: commit calls commit_by_kind, which calls commit_group,
// which commits each member in turn.
bool commit(cruiser* item);

// Groups, and layers on which something floats.
bool commits_members(const cruiser* item) {
    // A reference layer is of kind Layer too, but it is converted itself, so it must not be taken
    // for a container.
    return item->kind == CruiserKind::Group || (item->kind == CruiserKind::Layer && !is_reference_layer(item));
}

// The members are gathered first, because committing one changes the list being walked. The result
// is false when no member needs it, and the first failure stops the rest.
bool commit_group(cruiser_group* group) {
    std::vector<cruiser*> members;
    for (cruiser* member : listed<cruiser>(group->children))
        if (group_needs_commit(member)) members.push_back(member);
    return !members.empty() && std::ranges::all_of(members, commit);
}

// The work adds its records to a step that is taken back when it fails. With 0 it has said why itself.
template <typename Work>
bool in_undo_step(int16_t failure, Work work) {
    // The step is thrown away only if it was opened here; an outer step is left to its owner.
    // Discarding has to come before done_with_undo, which is called either way.
    const bool opened = init_operations_undo(token_commit_to_floater);
    const bool made = work();
    if (!made && opened) discard_open_step();
    done_with_undo();
    if (!made && failure) stop_alert(failure);
    return made;
}

bool commit_by_kind(canvas* doc, cruiser* item) {
    constexpr int16_t kCannotCommit = 568, kCannotCommitShape = 573;
    if (commits_members(item)) return commit_group(as_container(item));
    // The conversion works with the item as the current layer, and `commit_layers_dialog` relies
    // on finding the new layer there.
    if (item != doc->current_layer) select_floater(doc, item);
    switch (item->kind) {
    case CruiserKind::Shape:
        return in_undo_step(kCannotCommitShape, [item] { return shape_to_floater(static_cast<shape*>(item)); });
    case CruiserKind::Plugin:
        return in_undo_step(kCannotCommit, [item] { return pf_to_floater(static_cast<cruiser_plugin*>(item)); });
    case CruiserKind::WaterColor:
        return in_undo_step(kCannotCommit, [item] { return static_cast<water_color_layer*>(item)->Commit(); });
    case CruiserKind::LiquidInk:
        return in_undo_step(kCannotCommit, [item] { return static_cast<liquid_ink_layer*>(item)->Commit(); });
    case CruiserKind::Text: // with its shadow, for the command takes one layer
        // The 0 suppresses the alert. The conversion returns no result that is used; it counts as
        // done when the old item is no longer found in the tree.
        return in_undo_step(0, [=] {
            convert_text_to_layers(static_cast<text_cruiser*>(item), false);
            return !real_find_enclosing_group(doc, item);
        });
    default:
        // Groups and layers with members were taken above, so a plain Layer that gets here is a
        // reference layer. Success is again judged by the old item having left the tree.
        reference_to_floater(static_cast<layer*>(item));
    }
    return !real_find_enclosing_group(doc, item);
}

int16_t name_of_kind(const cruiser* item) {
    constexpr int16_t kDynamic = 59, kShape = 60, kGroup = 61, kReference = 104, kText = 236, kWater = 237, kInk = 238;
    switch (item->kind) {
    case CruiserKind::Shape:
        return kShape;
    case CruiserKind::Group:
        return kGroup;
    case CruiserKind::Layer:
        return kReference;
    case CruiserKind::Text:
        return kText;
    case CruiserKind::WaterColor:
        return kWater;
    case CruiserKind::LiquidInk:
        return kInk;
    default:
        return kDynamic;
    }
}

class CommitDialog : public CDialogHandler {
public:
    CommitDialog(const cruiser* item, bool all_layers_change) : CDialogHandler(155, nullptr) {
        constexpr int16_t kNone = 0, kOtherLayer = 272, kTextByHand = 273, kLooksTheSame = 468;
        // Text comes first and so keeps its advice even when all layers change; for other kinds
        // that case has none. The kind Layer is told apart only after both.
        const int16_t advice = item->kind == CruiserKind::Text    ? kTextByHand
                               : all_layers_change                ? kNone
                               : item->kind == CruiserKind::Layer ? kLooksTheSame
                                                                  : kOtherLayer;
        ParamTextUTF8(0, UTF8FromMacRoman(IndexedString(kTextList, name_of_kind(item))));
        ParamTextUTF8(1, dialog_hooks.with_keys(UTF8FromMacRoman(IndexedString(kTextList, advice))));
    }

private:
    static constexpr int16_t kDontAsk = 4;

    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        // The box and dont_ask change together, but the preference is written in OnOk alone, so
        // cancelling leaves it as it was.
        if (item == kDontAsk) SetControlValue(kDontAsk, dont_ask = !dont_ask);
        return DialogChoice::None;
    }
    bool OnOk() override {
        prefs.commit_without_asking = dont_ask;
        return true;
    }

    bool dont_ask = false;
};

// A script was recorded with the answer yes.
bool user_agrees(const cruiser* item, bool all_layers_change = false) {
    // The dialog is built and shown only if neither the preference nor a running script has
    // answered already.
    return prefs.commit_without_asking || global_pbs || CommitDialog(item, all_layers_change).DoModal();
}

// The current one for null. Null when there is nothing to do, and for a locked one, which a hint says.
cruiser* item_to_commit(cruiser* item) {
    const canvas* doc = canvas::main_buffer;
    if (!doc) return nullptr;
    if (!item) item = doc->current_layer;
    if (!group_needs_commit(item)) return nullptr;
    // The lock is tested last, so the hint appears only for a layer that would otherwise have been
    // committed.
    return is_held(item) ? show_hint(LayerHint::Locked), nullptr : item;
}

bool commit(cruiser* item) {
    canvas* doc = canvas::main_buffer;
    // The pause lasts through both branches of this `if`, so nothing done inside is recorded. For
    // a group, all_or_nothing wraps the members into one action that succeeds or fails as a whole.
    if (const RecordingPause pause; commits_members(item)) {
        const auto work = [&] { return note_chosen_layers(), commit_by_kind(doc, item); };
        if (!all_or_nothing(*doc, L"Commit", work)) return false;
        // Committing the members has made each of them current in turn; this returns the choice to
        // their container, which remains.
        select_floater(doc, item);
    } else if (!commit_by_kind(doc, item)) {
        return false;
    }
    recompute_group_rects(doc); // pixels may cover less than what they are made of
    doc->dirty = true;
    redo_floating_picture();
    // The pause has ended by now, so one command is recorded. For members of a group it does not
    // get through, as the pause of the outer commit still holds.
    rec_token(token_commit_to_floater);
    return true;
}

} // namespace

// Does the work without asking. Null means the current layer.
bool commit_to_floater(cruiser* item) {
    item = item_to_commit(item);
    return item && commit(item);
}

bool commit_to_floater_dialog(cruiser* item) {
    item = item_to_commit(item);
    if (!item || !user_agrees(item)) return false;
    // The picture is fetched again and the item looked up in it before it is used.
    // commit_to_floater then repeats the tests for need and lock.
    canvas* doc = canvas::main_buffer; // the question may have outlived the item
    return doc && real_find_enclosing_group(doc, item) && commit_to_floater(item);
}

// Commits the layers that `wanted` picks, after a single question for all of them. Members are
// collected on their own and not through their groups. With nothing to commit the result is true,
// so a caller can go on; it is false if the user declines or a layer fails, and layers committed
// before the failure are not turned back here.
bool commit_layers_dialog(const std::function<bool(const cruiser*)>& wanted) {
    std::vector<cruiser*> items;
    flo_list_traverse_deep(canvas::main_buffer, [&](auto, cruiser* item, auto, auto) {
        if (!commits_members(item) && group_needs_commit(item) && wanted(item)) items.push_back(item);
        return true;
    });
    if (items.empty()) return true;
    // Held to the end of the function, so that the single commits don't enter the recording.
    const RecordingPause pause;
    canvas* doc = canvas::main_buffer;
    const bool agreed =
        items.size() == 1 ? user_agrees(items.front(), true) : global_pbs || commit_all_dialog(items.front());
    if (!agreed) return false;
    note_chosen_layers();
    std::vector<cruiser*> chosen = chosen_layers(doc);
    deselect_floater(doc, false); // each is chosen alone while it is committed
    const bool done = std::ranges::all_of(items, [&](cruiser* item) {
        // Looked up before the commit, because afterwards the old item is gone from the picture.
        // The entry is then overwritten with its successor, so the final choice holds no stale
        // pointer to it.
        const auto place = std::ranges::find(chosen, item);
        if (!commit(item)) return false;                        // a change of the whole page takes locked ones, too
        if (place != chosen.end()) *place = doc->current_layer; // what it has become
        return true;
    });
    deselect_all_items(); // in closed groups too
    select_layers(doc, chosen);
    return done;
}

// Null stands for the current layer, and no question is asked.
COMMAND_HANDLER(commit_to_floater, [] { commit_to_floater(nullptr); })

void CMDCommitPluginFloater(const CMDParams&) { commit_to_floater(nullptr); }
