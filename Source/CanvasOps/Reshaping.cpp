/*
 * Carries one geometric change through layers, their channels, masks, outlines and the undo
 * record. Apply remakes everything made of pixels first, since that can fail. reshape_items then
 * commits the change, and only after that do shapes and texts go through Map, as their records
 * belong in the step now open. reshape_selected and reshape_document lead into that core.
 * reshape_by_hand wraps the work in all_or_nothing, so that layers floated or committed on the way
 * are taken back with it.
 */
#include "Source/CanvasOps/Reshaping.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/MetaUndo.h"
#include "Source/CanvasOps/NewPlanes.h"
#include "Source/CanvasOps/UndoneUnlessKept.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeGeometry.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/ShapeAttributes.h"
#include "Source/Text/TextLayer.h"

using Tessary::Umbrane::Tools::CToolSelector;

// Paint may have left the bounds wider than what is there until the program rests.
static void measure(cruiser* item) {
    // NewBounds starts from these bounds, so stale wide ones would give planes larger than the
    // paint needs. Members that are no layer are passed over.
    for (cruiser* each : with_members(item))
        if (auto* pixels = dynamic_cast<layer*>(each)) recompute_mask_bounds(pixels, true);
}

// Sized by the paint's bounds, not by the old planes with their margins.
layer* Reshaping::Planes(picture& source) {
    return make_new_planes(source, NewBounds(source.bounds, source),
                           [&](const plane_work& work) { return Fill(&source, work); });
}

// This default ignores the item and its old bounds. A subclass whose masks depend on the item's
// pixels can override it.
bool Reshaping::RemakeMask(user_mask& mask, const Rect& from, const Rect& to, const cruiser&, const Rect&) {
    return make_new_mask(mask, from, to, [this](const plane_work& work) { return Fill(nullptr, work); });
}

bool Reshaping::ApplyToPicture(GeometryChange& change, picture& p) {
    // Both are taken before Replace puts the new planes in, because the channels still lie as the
    // old ones did.
    const Rect old_planes = document_rect(p, p.whole()), before = p.bounds;
    layer* made = Planes(p);
    if (!made) {
        // Tells a picture that would end up nowhere from one that failed for another reason. One
        // that was empty before gets no alert here.
        if (const Rect wanted = NewBounds(p.bounds, p); EmptyRect(&wanted) && !EmptyRect(&p.bounds)) {
            constexpr int16_t kTooFarOut = 1956;
            ParamText(p.name, nullptr, nullptr, nullptr);
            stop_alert(kTooFarOut);
            aborted = true; // all has been said
        }
        return false;
    }
    // Must come before the channels: ApplyToChannel reads p.whole() as the extent of the new
    // planes.
    change.Replace(
        p, made, [this](Place at) { return Map(at); }, MovesSelection());
    for (user_mask* channel : listed<user_mask>(p.user_masks))
        if (!ApplyToChannel(*channel, p, old_planes, before)) return false;
    return true;
}

// The margins of a layer's planes don't turn and grow with it.
bool Reshaping::ApplyToChannel(user_mask& channel, const picture& p, const Rect& old_planes, const Rect& before) {
    // Say the paint spans 10 to 90 in planes from 0 to 100, and all doubles. The paint then spans
    // 20 to 180 and, with the same margin of 10, its planes 10 to 190, but the channel reaches
    // from 0 to 200. It is remade there first and then laid out anew to match the planes.
    const Rect reached = NewBounds(old_planes, p), planes = document_rect(p, p.whole());
    if (!RemakeMask(channel, old_planes, reached, p, before)) return false;
    picture_database made;
    if (reached == planes) return true;
    // Goes into a database of its own, so the channel is only given new pixels once this has
    // worked.
    if (!relay_mask(made, channel, reached, planes, channel.pixels.owner())) return false;
    channel.pixels = made;
    return true;
}

bool Reshaping::ApplyToMask(GeometryChange& change, cruiser& item, const Rect& before) {
    // Before any change to the mask, so that undo has the old one.
    change.KeepMask(item);
    const Rect from = item.layer_mask->GetFullRect();
    Rect to = NewBounds(from, item);
    // Its margins grow with it, and a file with one longer than any page takes gigabytes, or doesn't open.
    const auto longer_side = [](const Rect& r) { return std::max(RectWidthOf(r), RectHeightOf(r)); };
    // A mask already longer than kLargestSide may keep its length but not gain any. Beyond the
    // limit it is cut to what the item's new bounds and the canvas need together.
    if (longer_side(to) > std::max<int>(kLargestSide, longer_side(from))) {
        Rect needed = NewBounds(before, item);
        UnionRect(&needed, &canvas::main_buffer->bounds, &needed);
        SectRect(&to, &needed, &to);
    }
    // A mask with nothing left counts as a failure, and the old mask_rect stays until the new
    // pixels are there.
    if (EmptyRect(&to) || !RemakeMask(*item.layer_mask, from, to, item, before)) return false;
    item.layer_mask->mask_rect = to;
    return true;
}

// Stops at the first failure and leaves the members before it changed, so the caller has to call
// change.Fail() then, as reshape_items does.
bool Reshaping::Apply(GeometryChange& change, cruiser* item) {
    Begin(*item);
    for (cruiser* each : with_members(item)) {
        auto* pixels = dynamic_cast<picture*>(each);
        // A copy, since ApplyToPicture replaces the bounds before the mask gets its turn.
        const Rect before = each->bounds;
        if ((pixels && !ApplyToPicture(change, *pixels)) || (each->layer_mask && !ApplyToMask(change, *each, before)))
            return false;
        // A plugin layer also holds a rendered picture, which has to follow the same change.
        const auto* plugin = dynamic_cast<cruiser_plugin*>(each);
        if (plugin && plugin->rendered && !ApplyToPicture(change, *plugin->rendered)) return false;
    }
    return true;
}

static void scale_stroke(shape* item, double growth) {
    // Records the old width, so it has to precede the change. A width of 3 with a growth of 1.5
    // gives 4.5 and becomes 5; the bounds are then worked out again, as they depend on the stroke.
    add_undo_shape_values(item, attribute_set().set(kStrokeWidth));
    item->stroke_width = RoundHalfUp(item->stroke_width * growth);
    shape_bounds(item);
}

void Reshaping::ApplyToOutlines(cruiser* item) {
    Begin(*item);
    // Three mapped points give the matrix for texts. Doubling about (10, 0) maps them to (-10, 0),
    // (-8, 0) and (-10, 2), hence 2, 0, 0, 2 and the shift -10, 0. This describes Map fully only
    // when it is affine.
    const Place origin = Map({0, 0}), across = Map({1, 0}), down = Map({0, 1});
    const auto number = [](double value) { return static_cast<float>(value); };
    const DTAffine2D change{number(across.x - origin.x),
                            number(across.y - origin.y),
                            number(down.x - origin.x),
                            number(down.y - origin.y),
                            number(origin.x),
                            number(origin.y)};
    const double growth = consists_of_shapes(item) ? 1 : Growth(); // among pictures, strokes grow like theirs
    for (cruiser* each : with_members(item)) {
        if (auto* text = dynamic_cast<text_cruiser*>(each)) transform_text(text, change);
        shape* drawn = as_shape(each);
        if (!drawn) continue;
        // Each point goes through Map itself instead of the matrix, so paths can also follow a
        // distortion that no matrix expresses. Points are fixed-point numbers, converted to pixels
        // and back.
        transform_shape(drawn, [this](fixed_pair point) {
            const Place to = Map({point[0] / double{kFixedOne}, point[1] / double{kFixedOne}});
            return fixed_pair{RoundHalfUp(to.x * kFixedOne), RoundHalfUp(to.y * kFixedOne)};
        });
        if (growth != 1) scale_stroke(drawn, growth);
    }
}

namespace {

// What can't be reshaped as it is: whatever is no group, shape or plain layer, with texts among it
// unless they are kept.
std::vector<cruiser*> becoming_pixels(cruiser* item, bool keeps_texts) {
    std::vector<cruiser*> items = with_members(item);
    std::erase_if(items, [=](const cruiser* each) {
        if (each->kind == CruiserKind::Text) return keeps_texts;
        return each->kind == CruiserKind::Group || each->kind == CruiserKind::Shape || is_plain_layer(each);
    });
    return items;
}

std::vector<cruiser*> reshaped_items(canvas& doc, bool all_kinds) {
    std::vector<cruiser*> items = selected_floaters();
    if (items.empty() && doc.current_layer) items = {doc.current_layer}; // an open group
    const bool of_shapes = consists_of_shapes(doc.current_layer),
               of_images = consists_of_image_layers(doc.current_layer);
    // The current layer decides: a shape leaves the images out, an image the shapes, and a mixed
    // group neither. all_kinds lifts that rule, but held items stay out regardless.
    std::erase_if(items, [=](cruiser* item) {
        const bool stays = of_shapes ? consists_of_image_layers(item) : of_images && consists_of_shapes(item);
        return (stays && !all_kinds) || is_held(item);
    });
    return items;
}

void fit_to_pixels(layer& item) {
    item.mask_on = true; // uncovered corners are clear
    recompute_mask_bounds(&item, true);
}

bool reshape_items(GeometryChange& change, const std::vector<cruiser*>& items, Reshaping& reshaping, int16_t command,
                   int16_t title) {
    const WaitCursor wait;
    std::ranges::for_each(items, measure);
    // The progress display ends with this lambda, before the commit, and the first item that fails
    // ends the loop.
    const auto apply_all = [&] {
        const ProgressScope progress(title);
        return std::ranges::all_of(items, [&](cruiser* item) { return reshaping.Apply(change, item); });
    };
    if (!apply_all()) return change.Fail();
    // Outlines come after this because ApplyToOutlines can't report failure and adds its records
    // to the open step.
    if (!change.Commit(kUndoReshaped, command)) return false;
    for (cruiser* item : items) {
        reshaping.ApplyToOutlines(item);
        // The document's own planes are no layer with clear corners, so they are left out.
        for (cruiser* each : with_members(item))
            if (each->kind == CruiserKind::Layer && !each->is_document && reshaping.UncoversCorners())
                fit_to_pixels(*static_cast<layer*>(each));
    }
    return true;
}

} // namespace

bool reshape_selected(canvas& doc, Reshaping& reshaping, int16_t command, int16_t title) {
    std::vector<cruiser*> others;
    for (cruiser* item : reshaped_items(doc, true))
        std::ranges::copy(becoming_pixels(item, reshaping.KeepsTexts()), std::back_inserter(others));
    const auto reshape = [&] {
        // Asked for again here, as committing may have replaced layers since. Of the others only
        // their emptiness still counts: if there were any, images and shapes go together.
        const std::vector<cruiser*> items = reshaped_items(doc, !others.empty());
        constexpr int16_t kNothingToReshape = 1950;
        if (items.empty()) return stop_alert(kNothingToReshape), false;
        GeometryChange change(doc);
        if (!reshape_items(change, items, reshaping, command, title)) return false;
        // The step has to know the current layer and the selection as they are now, before Finish
        // ends the change.
        if (open_undo_step) {
            open_undo_step->position = doc.current_layer;
            open_undo_step->chosen = selected_layers(&doc);
        }
        change.Finish();
        return true;
    };
    if (others.empty()) return reshape();
    // Picks from the dialog's candidates just those gathered above. If the user declines, reshape
    // doesn't run and all_or_nothing takes everything back.
    const auto is_other = [&](const cruiser* item) { return std::ranges::find(others, item) != others.end(); };
    return all_or_nothing(doc, L"", [&] { return commit_layers_dialog(is_other) && reshape(); });
}

bool reshape_document(GeometryChange& change, canvas& doc, Reshaping& reshaping, int16_t command, int16_t title) {
    return reshape_items(change, {&doc}, reshaping, command, title);
}

Place centre_of_selected(canvas& doc, Counted counted) {
    if (!doc.current_layer) return centre_of(doc.bounds);
    // Called first even where its result goes unused, for it also measures the selected layers,
    // whose bounds are read below.
    const Rect measured = selected_floaters_rect();
    if (consists_of_image_layers(doc.current_layer)) return centre_of(doc.current_layer->bounds);
    if (!consists_of_shapes(doc.current_layer)) return centre_of(measured);
    Place sum{0, 0};
    std::vector<cruiser*> items = selected_floaters();
    std::erase_if(items, [counted](const cruiser* item) {
        return counted != Counted::all_selected && item->kind != CruiserKind::Shape && item->kind != CruiserKind::Group;
    });
    for (cruiser* item : items) {
        Place centre = centre_of(item->bounds);
        // The exact outline gives half pixels that the whole-number bounds would lose: edges at 2
        // and 5 have their middle at 3.5. Adding as doubles keeps large fixed numbers from
        // overflowing.
        if (const auto* path = dynamic_cast<shape*>(item))
            centre = {(double(path->bounds_fixed[0]) + path->bounds_fixed[2]) / 2 / kFixedOne,
                      (double(path->bounds_fixed[1]) + path->bounds_fixed[3]) / 2 / kFixedOne};
        // Dividing each share gives the mean: with two items, 10 and 20 add up as 5 + 10 = 15.
        sum = {sum.x + centre.x / double(items.size()), sum.y + centre.y / double(items.size())};
    }
    return items.empty() ? centre_of(doc.current_layer->bounds) : sum;
}

bool prepare_reshaping(canvas& doc, bool floats_whole_canvas, bool keeps_texts) {
    if (!doc.current_layer) {
        if (is_selection(&doc, nullptr)) return float_current_selection(&doc, false);
        return floats_whole_canvas && float_rectangle(&doc, doc.bounds, false);
    }
    // With several layers selected, nothing is asked here; reshape_selected brings up the commit
    // dialog itself.
    if (selected_floaters().size() > 1 || becoming_pixels(doc.current_layer, keeps_texts).empty()) return true;
    return commit_to_floater_dialog(doc.current_layer);
}

bool all_or_nothing(canvas& doc, const wchar_t* undo_name, const std::function<bool()>& work) {
    // Keep this order: locals are destroyed in reverse, so one_step ends before steps takes
    // anything back.
    UndoneUnlessKept steps;
    const CMetaUndo one_step(&doc, L"Undo", undo_name);
    if (!work()) return false;
    steps.Keep();
    return true;
}

static bool has_nothing_to_reshape(const cruiser* item) {
    return is_plain_layer(item) && !item->layer_mask && emptyqueue(&static_cast<const layer*>(item)->children) &&
           is_blank(*static_cast<const layer*>(item));
}

static int16_t hint_of_whole_layers(canvas& doc) {
    for (cruiser* item : selected_floaters())
        if (const int16_t hint = hint_of_whole_layer(doc, item)) return hint;
    return 0;
}

// Floats the selection only when the current layer is plain and there is a hint about whole
// layers. Otherwise there is nothing to lift, which counts as success.
static bool lift_selected_part(canvas& doc) {
    return !is_plain_layer(doc.current_layer) || !hint_of_whole_layers(doc) || float_current_selection(&doc, false);
}

void reshape_by_hand(canvas& doc, const wchar_t* undo_name, const std::function<bool()>& prepare,
                     const std::function<bool()>& work) {
    const std::vector<cruiser*> chosen = selected_floaters();
    // The test for emptiness matters, as all_of is true for an empty list and would report missing
    // paint with no layer selected.
    if (!chosen.empty() && std::ranges::all_of(chosen, has_nothing_to_reshape)) return show_hint(LayerHint::NoPaint);
    const int16_t tool = CToolSelector::CurrentTool();
    int16_t hint = 0;
    const bool done = all_or_nothing(doc, undo_name, [&] {
        const uint32_t before = newest_undo_stamp(&doc);
        if (!prepare()) return false;
        const uint32_t prepared = newest_undo_stamp(&doc);
        if (!lift_selected_part(doc)) return false;
        const uint32_t lifted = newest_undo_stamp(&doc);
        // Fewer layers than at the start means the lifted part now stands for several.
        const bool lifted_one_of_several = selected_floaters().size() < chosen.size();
        hint = lifted_one_of_several ? int16_t{LayerHint::SeveralAsOne} : hint_of_whole_layers(doc);
        if (!work()) return false;
        undo_stack_entry* last = newest_undo_step(&doc);
        // Counts the work plus each stage that left a step. With stamps 7, 8 and 8, then 9 for the
        // work, only preparing left one, so the result is 2. If the work added no step, the newest
        // is an older one and is left alone.
        if (last && lifted != last->stamp)
            last->commands = static_cast<int16_t>(1 + (before != prepared) + (prepared != lifted));
        return true;
    });
    // Preparing may have switched tools, and taking back the steps doesn't have to bring the old
    // one back.
    if (!done && CToolSelector::CurrentTool() != tool) set_tool(tool);
    if (hint) return show_hint(hint);
    if (done) tell_if_hidden(doc.current_layer ? doc.current_layer : &doc);
}

void reshape_after_dialog(canvas& doc, const wchar_t* undo_name, bool keeps_texts,
                          const std::function<bool()>& ask_and_reshape) {
    reshape_by_hand(
        doc, undo_name, [&] { return prepare_reshaping(doc, true, keeps_texts); }, ask_and_reshape);
}

Rect selected_floaters_rect() {
    const canvas& doc = *canvas::main_buffer;
    std::ranges::for_each(selected_floaters(), measure);
    // The current layer counts even when it is not among the selected floaters.
    Rect all = doc.current_layer ? doc.current_layer->bounds : Rect{};
    for (const cruiser* item : selected_floaters())
        UnionRect(&all, &item->bounds, &all);
    return all;
}
