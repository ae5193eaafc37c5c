/*
 * Keeps earlier states of a text layer and puts them back. Each record copies its state from the
 * layer when it is made, so it has to be made before the change. Replaying swaps the stored state
 * with the current one, so the same record serves undo and redo in turn. The remember functions
 * open and close a step of their own; the add functions need one that the caller has opened.
 */
#include "Source/Text/TextUndo.h"

#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextPanel.h"
#include "Source/Text/TextPlacement.h"

#include <utility>

namespace {

struct text_record : undo_item {
    text_cruiser* item;

    explicit text_record(cruiser* layer) : item(static_cast<text_cruiser*>(layer)) {}
    virtual void swap_with(CText& text) = 0;
    void replay(undo_stack_entry&, bool) override {
        // Taken ahead of the swap, so that the place the text gives up is redrawn too.
        const Rect before = item->bounds;
        swap_with(*item->text);
        item->text->RedrawChange(before, false);
        update_text_state(item);
    }
};

struct text_curve_parameters : text_record {
    using text_record::text_record;
    // Can be read through item, as the base is set up before these members.
    DTCurve curve = item->text->GetCurve();
    Vector2D centre = item->text->Parameters().centre;

    void swap_with(CText& text) override {
        // Both old values are fetched before SetCurve() runs, so neither exchange sees the other's
        // change.
        text.SetCurve(std::exchange(curve, text.GetCurve()), std::exchange(centre, text.Parameters().centre));
    }
};

// The curve may get longer with the text.
struct text_characters : text_curve_parameters {
    using text_curve_parameters::text_curve_parameters;
    std::string characters = item->text->GetText();
    TextRange selection = item->text->Placement().GetSelection();
    Str31 name = {};

    void swap_with(CText& text) override {
        // Read before the letters change, and the stored range is set after them: a range only
        // fits its own letters.
        const TextRange now = text.Placement().GetSelection();
        text.ChangeText(std::exchange(characters, text.GetText()));
        text.Placement().SetSelection(std::exchange(selection, now));
        std::swap(name, item->name);
        text_curve_parameters::swap_with(text);
    }
};

struct text_parameters_record : text_record {
    using text_record::text_record;
    text_parameters parameters = item->text->Parameters();
    float resolution = item->text->GetResolution();

    void swap_with(CText& text) override {
        text.SetResolution(std::exchange(resolution, text.GetResolution()));
        text.SetParameters(std::exchange(parameters, text.Parameters()));
    }
};

} // namespace

void add_undo_text_characters(cruiser* text) {
    auto record = std::make_unique<text_characters>(text);
    // The record's name starts out empty and is filled here; afterwards swap_with() trades it with
    // the layer's.
    std::ranges::copy(text->name, record->name);
    add_undo_item(std::move(record));
}

void add_undo_text_parameters(cruiser* text) { add_undo_item(std::make_unique<text_parameters_record>(text)); }

void add_undo_text_curve_parameters(cruiser* text) { add_undo_item(std::make_unique<text_curve_parameters>(text)); }

void remember_text_parameters(text_cruiser* item) {
    // Undoing the creation takes such settings away with the text. Once there are letters, or
    // another step lies on top, the change gets its own step.
    if (item->text->Empty() && check_last_undo(kUndoOperations, token_text_create)) return;
    begin_item_edit(token_text_parameter_change);
    add_undo_text_parameters(item);
    done_with_undo();
}

void remember_text_curve(text_cruiser* item) {
    begin_item_edit(token_text_curve_change);
    add_undo_text_curve_parameters(item);
    done_with_undo();
}
