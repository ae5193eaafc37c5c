/*
 * Turns groups, shapes, texts and other special layers into plain pixel layers. collapse_proc
 * walks an item from the bottom up and hands each layer, or what a shape or text is rendered into,
 * to merge, which blends it row by row into the target through collapse_scan. collapse_group puts
 * the result in the group's place with undo, while flattened only returns it. The commit functions
 * below choose the conversion for each kind of item and gather the changes into as few steps of
 * undo as they can. In the rows a pixel's top byte is its transparency: 0 is solid, 255 clear.
 */
#include "Source/CanvasOps/Layers/Collapse.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <optional>

#include "Frameworks/Renderer/Renderer.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/DepthStack.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/Masks/MaskCommands.h"
#include "Source/Shapes/ShapesToLayers.h"
#include "Source/Text/TextLayer.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourLayer.h"

namespace {

constexpr int16_t kDissolve = 9;

int merge_steps = 0, merged = 0; // of the progress window

// Counts even when nothing is displayed. merge_steps is tested because it stays 0 until
// collapse_group has set it.
void count_merge(bool progress) {
    ++merged;
    if (progress && merge_steps > 0) wk_fraction(static_cast<double>(merged) / merge_steps, false);
}

// A single point has no outline to fill or stroke, and a stroke below 1 counts as none.
bool is_drawn(const shape& item) {
    return item.n_points > 1 && (item.is_filled() || (item.is_stroked() && item.stroke_width >= 1));
}

const layer_mask* mask_of(const cruiser* item, bool apply_masks) { return apply_masks ? mask_in_force(item) : nullptr; }

// The mask works on the rows, so that the layer stays as it is for an undo. So does what it shows of its transparency:
// the layers that are merged know only the usual way.
void merge(layer* source, picture* target, const layer_mask* mask) {
    // The common area is worked out in the document's coordinates; without any overlap the target
    // stays untouched.
    Rect area = target->whole();
    OffsetRect(&area, target->offset_h, target->offset_v);
    if (!SectRect(&area, &source->bounds, &area)) return;
    const int widest = std::min<int>(RectWidthOf(area), kLongestSpan);
    std::vector<uint32_t> from(widest), shown(widest), to(widest);
    // These bring the rows to the usual way: with mask_on off the top byte is cleared, so all is
    // solid, and with an inverted one 255 becomes 0. They must be read before the scoped values
    // below change the same flags.
    const uint32_t kept = source->mask_on ? UINT32_MAX : ~kTopBits;
    const uint32_t flipped = source->mask_on && source->mask_inverted ? kTopBits : 0;
    // The rows are already converted, so the layer has to claim the usual way too, or
    // collapse_scan would invert them again. Its own flags come back on return.
    const ScopedValue on(source->mask_on, true), inverted(source->mask_inverted, false);
    const ScopedValue viewed(source->view_mask, false);
    // combine_row is given no method, so the layer must be set up before the first row, and with
    // the flags as they are now.
    float_combine_setup(source, false);
    // The test for a document comes first, as only a layer may be cast to one.
    const bool one_dye = source->method == kCombineDye && !target->is_document &&
                         static_cast<const layer*>(target)->method == kCombineDye;
    ReliefMerge relief(*source, *target);
    for (int row = area.top; row < area.bottom; ++row)
        by_parts({false, row, area.left, RectWidthOf(area)}, widest, [&](const Span& at, int) {
            // The planes count from their own corners, the mask and the pattern of the blend from
            // the document's, so at itself stays unmoved.
            const Span own = at.moved(-source->offset_h, -source->offset_v);
            const Span there = at.moved(-target->offset_h, -target->offset_v);
            read_wet_combined(source, own, from.data());
            // Before the conversion, so that shown carries the mask as well; the relief gets the
            // unconverted pixels.
            if (mask) mask_span(*mask, at, from.data());
            read_span(target->color_plane, there, to.data());
            std::ranges::transform(from, shown.begin(), [&](uint32_t pixel) { return (pixel & kept) ^ flipped; });
            collapse_scan(*source, shown.data(), to.data(), at.count, at.col, at.row, one_dye);
            target->color_plane->pb_put(there.row, there.col, at.count, to.data());
            relief.Row(at, std::span(from).first(at.count), mask);
        });
}

void merge_as_shown(layer* item, picture* target, const layer_mask* mask, bool progress) {
    merge(item, target, mask);
    count_merge(progress);
}

// What a shape or a text has been rendered into; the layers go with it.
void merge_rendered(std::initializer_list<layer*> rendered, picture* target, bool progress) {
    // The list runs from the bottom up: fill before stroke, shadow before body. Parts that were
    // not made are null and skipped; the others are disposed of here, so the caller must not use
    // them again.
    for (layer* part : rendered) {
        if (!part) continue;
        merge_as_shown(part, target, nullptr, progress);
        dispose_picture_scrap(part);
    }
}

void collapse_shape(shape* item, picture* target, bool progress) {
    if (!is_drawn(*item)) return;
    layer *fill = nullptr, *stroke = nullptr;
    if (!rasterize_shape_into_floaters(item, &fill, &stroke)) stop_alert(kNoMemoryMessage);
    merge_rendered({fill, stroke}, target, progress);
}

void collapse_text(text_cruiser* item, picture* target, bool progress) {
    if (!item->text || !item->text->Shows(false)) return;
    layer *body = nullptr, *shadow = nullptr;
    if (!RIP_memory_prep(RIP_GetDesiredFreeMem()) || !item->text->RasterizeTextIntoLayers(body, shadow))
        stop_alert(kNoMemoryMessage);
    merge_rendered({shadow, body}, target, progress);
}

void collapse_pixels(layer* item, picture* target, bool apply_masks, bool progress) {
    merge_as_shown(item, target, mask_of(item, apply_masks), progress);
}

// How the relief of an item lies on what is below when the item is one layer: one without relief hides that.
int16_t joint_depth_method(cruiser* item) {
    if (const auto* pixels = dynamic_cast<const layer*>(item)) return depth_method_of(*pixels);
    int16_t method = Renderer::kIgnoreDepth;
    // One member that adds or subtracts makes the whole add, at any depth of nesting. Otherwise
    // the highest number among the members wins, and a container without members ignores depth.
    if (cruiser_group* container = as_container(item))
        for (cruiser* member : listed<cruiser>(container->children)) {
            const int16_t own = joint_depth_method(member);
            if (own == Renderer::kAddDepth || own == Renderer::kSubtractDepth) return Renderer::kAddDepth;
            method = std::max(method, own);
        }
    return method;
}

int16_t method_of(const cruiser* item) {
    // A filled shape answers with its fill's method even when it is stroked too; a text answers
    // with its body's. What has no method of its own, such as a group, gives 0.
    if (const auto* outline = dynamic_cast<const shape*>(item))
        return outline->is_filled() ? outline->fill_method() : outline->stroke_method();
    const auto* text = dynamic_cast<const text_cruiser*>(item);
    if (text && text->text) return text->text->Parameters().body.method;
    const auto* pixels = dynamic_cast<const layer*>(item);
    return pixels ? pixels->method : int16_t{0};
}

bool is_glaze(int16_t method) { return method == kCombineDye || method == kCombineMultiply; }
// Light means that red, green or blue reaches 32: 0x200000 is light, 0x1F1F1F is not.
bool is_light(uint32_t colour) { return colour & 0xE0E0E0; } // a darker one does as well as a glaze

// A shape's outline and a text's shadow may lie on what is below in a way of their own.
bool has_light_part_of_other_method(const cruiser* item) {
    // With only a fill or only a stroke there is no second part that could differ.
    if (const auto* path = dynamic_cast<const shape*>(item))
        return path->is_filled() && path->is_stroked() && path->stroke_width > 0 &&
               path->fill_method() != path->stroke_method() && is_light(path->stroke_color);
    const auto* text = dynamic_cast<const text_cruiser*>(item);
    if (!text || !text->text) return false;
    const auto& parts = text->text->Parameters();
    return parts.shadow_method != kNoShadow && parts.shadow.method != parts.body.method &&
           is_light(parts.shadow.colour);
}

// There a glaze looks like paint that covers.
bool lie_on_white(const std::vector<cruiser*>& items) {
    canvas* doc = canvas::main_buffer;
    Rect area;
    for (cruiser* item : items) {
        const Rect own = bounds_with_members(item);
        UnionRect(&area, &own, &area);
    }
    // Wholly outside the document there is nothing below that could show through.
    if (!SectRect(&area, &doc->bounds, &area)) return true;
    std::vector<uint32_t> row(RectWidthOf(area));
    for (int16_t y = area.top; y < area.bottom; ++y) {
        pb_get_colors_composited(doc, items.front(), y, area.left, static_cast<int16_t>(row.size()), row.data());
        constexpr uint32_t kLight = 0xF0F0F0;
        // Each of the three colours must reach 240: 0xF0F0F0 passes, 0xEFFFFF does not. The first
        // darker pixel settles it.
        if (std::ranges::any_of(row, [](uint32_t pixel) { return (pixel & kLight) != kLight; })) return false;
    }
    return true;
}

// Glazes that become one layer stay a glaze, or their white would cover what is below. 0 when other paint is among
// them, nothing when there is none.
template <typename Items>
std::optional<int16_t> joint_glaze(const Items& items) {
    std::optional<int16_t> joint;
    for (cruiser* item : items) {
        const auto* pixels = dynamic_cast<const layer*>(item);
        // An empty layer adds no paint, so its method must not spoil the glaze of the others.
        if (pixels && is_blank(*pixels)) continue;
        const std::optional<int16_t> own =
            item->kind == CruiserKind::Group ? joint_glaze(listed<cruiser>(static_cast<cruiser_group*>(item)->children))
                                             : method_of(item);
        if (!own) continue;
        // The first item always agrees with itself. Two dyes give the dye, a dye and a multiply
        // give 0, and a 0 from an inner group makes the outer one 0 too.
        if (!is_glaze(*own) || joint.value_or(*own) != *own) return 0;
        joint = own;
    }
    return joint;
}

// An empty layer over an item, which takes its place in the list.
layer* make_flat_layer(cruiser* item) {
    canvas* doc = canvas::main_buffer;
    const Rect area = bounds_with_members(item);
    layer* flat = doc ? make_layer_over(doc, area) : nullptr;
    if (!flat) return nullptr;
    flat->selection_bounds = area;
    flat->selection_pixels = true;
    // The transparency written by collapse_scan counts only with the mask on; otherwise the empty
    // parts would be solid.
    flat->mask_on = true;
    // Full, because each member's own opacity has already gone into its pixels.
    flat->opacity = 65535;
    flat->selected = item->selected;
    flat->level = item->level;
    flat->open = item->open;
    std::memcpy(flat->name, item->name, sizeof flat->name);
    // Without a depth plane in the document, or when none can be made for the layer, the depth
    // method stays as it was made.
    if (doc->depth_plane.valid() && create_impasto_db(flat)) flat->depth_method = joint_depth_method(item);
    return flat;
}

bool holds_watercolor(const cruiser* item) {
    if (item->kind == CruiserKind::WaterColor) return true;
    // The cast only serves as_container; nothing is changed.
    cruiser_group* container = as_container(const_cast<cruiser*>(item));
    if (!container) return false;
    for (const cruiser* member : listed<cruiser>(container->children))
        if (holds_watercolor(member)) return true;
    return false;
}

// Where there is ground the blend shows, as it did before; beside it a layer has its own colour.
uint32_t joined(uint32_t ground, uint32_t blended, uint32_t own, uint32_t cover) {
    // both is the joint cover times 255. With cover 128 on ground whose top byte is 127 it is 128
    // * 127 + 255 * 128 = 48896, so the new top byte is 63, and a third of the colour is the
    // layer's own and two thirds the blend. It is 0 only for no cover on clear ground, which
    // collapse_scan never passes.
    const uint32_t clear = ground >> 24, solid = 255 - clear, both = cover * clear + 255 * solid;
    uint32_t result = (255 - (both + 127) / 255) << 24;
    for (const int shift : {0, 8, 16})
        result |= ((own >> shift & 255) * cover * clear + (blended >> shift & 255) * 255 * solid + both / 2) / both
                  << shift;
    return result;
}

// Both together take away as much light as one after the other.
uint32_t joined_dyes(uint32_t ground, uint32_t own, uint32_t cover) {
    // The same joint cover as in joined, written from the solid parts: 128 and 128 again give
    // 48896.
    const uint32_t solid = 255 - (ground >> 24), both = 255 * (cover + solid) - cover * solid;
    uint32_t result = (255 - (both + 127) / 255) << 24;
    for (const int shift : {0, 8, 16}) {
        const int16_t* absorption = Renderer::getAbsorptionTable();
        // Absorptions add up where colours do not. Dividing by the joint cover makes up for its
        // being thinner: with both solid the index is simply the sum of the two entries.
        const uint32_t taken = absorption[ground >> shift & 255] * solid + absorption[own >> shift & 255] * cover;
        result |= uint32_t{Renderer::getDensityTable()[(taken * 255 + both / 2) / both]} << shift;
    }
    return result;
}

} // namespace

// Works in runs. Pixels that meet paint, or are dissolved, go through combine_row together; others
// are copied with their cover. Whoever calls it must have set up the layer's method, as merge
// does.
void collapse_scan(const layer& item, const uint32_t* source, uint32_t* target, int count, int x, int y, bool one_dye) {
    const auto cover_of = [&](uint32_t pixel) {
        const uint32_t clear = pixel >> 24, own = !item.mask_on ? 255 : item.mask_inverted ? clear : 255 - clear;
        // Opacity runs to 65535 and the sum is rounded: 65535 with 255 gives 255, 32768 with 255
        // gives 128.
        return (item.opacity * own + 32768) >> 16;
    };
    const auto combines = [&](int i) {
        // On wholly clear ground there is nothing to blend with. Dissolving still goes through
        // combine_row, as only that decides where the specks fall.
        return cover_of(source[i]) > 0 && (target[i] >> 24 < 255 || item.method == kDissolve);
    };
    for (int i = 0; i < count;) {
        if (combines(i)) {
            int end = i + 1;
            while (end < count && combines(end))
                ++end;
            // Specks cover whole pixels; on ground of another colour they are found again.
            const bool specks = item.method == kDissolve;
            // A copy, since joined needs the old ground as well as the blend.
            std::vector<uint32_t> blended(target + i, target + end);
            // Starting from the inverse, such as 0xEFDFCF for 0x102030, no untouched pixel can
            // equal the layer's colour. Where the two are equal afterwards, a speck has fallen.
            if (specks) std::transform(source + i, source + end, blended.begin(), std::bit_not<uint32_t>());
            combine_row(blended.data(), source + i, end - i, x + i, y);
            for (const uint32_t seen : blended) {
                // The top byte is gone, so a speck written as own is solid; pixels between the
                // specks keep their ground.
                const uint32_t own = source[i] & kColourBits;
                if (one_dye)
                    target[i] = joined_dyes(target[i], own, cover_of(source[i]));
                else if (!specks)
                    target[i] = joined(target[i], seen, own, cover_of(source[i]));
                else if ((seen & kColourBits) == own)
                    target[i] = own;
                ++i;
            }
            continue;
        }
        // The clear ground's colour is dropped: a cover of 128 gives the layer's colour with a top
        // byte of 127. No cover leaves the target alone.
        if (const uint32_t cover = cover_of(source[i]); cover > 0)
            target[i] = (source[i] & 0xFFFFFF) | (255 - cover) << 24;
        ++i;
    }
}

// Shapes and texts return as soon as they are drawn. A group has no pixels and goes straight to
// its members; a layer is merged first and then what floats on it, so that the order from bottom
// to top is kept.
void collapse_proc(cruiser* item, picture* target, bool apply_masks, bool progress) {
    const bool is_outline = item->kind == CruiserKind::Shape || item->kind == CruiserKind::Text;
    const layer_mask* mask = is_outline ? mask_of(item, apply_masks) : nullptr;
    // Under a half-clear mask, fill and stroke merged one by one would let the fill shine through
    // the stroke. So the parts are drawn into one layer first and masked once.
    if (auto* flat = mask ? dynamic_cast<layer*>(drawn_item(item)) : nullptr) // all its parts under one mask
        return merge_as_shown(flat, target, mask, progress);
    switch (item->kind) {
    case CruiserKind::Shape:
        return collapse_shape(static_cast<shape*>(item), target, progress);
    case CruiserKind::Text:
        return collapse_text(static_cast<text_cruiser*>(item), target, progress);
    case CruiserKind::Group:
        break;
    default:
        collapse_pixels(static_cast<layer*>(item), target, apply_masks, progress);
    }
    // Of a group, or what floats on a layer.
    if (cruiser_group* container = as_container(item))
        for (cruiser* member : listed<cruiser>(container->children))
            collapse_proc(member, target, apply_masks, progress);
}

// Also brings the group's rectangle up to date, so it has to run before the flat layer is made
// from that. The steps are those of the progress window: a layer, a filled and stroked shape and a
// text with both parts make 1 + 2 + 2 = 5.
int collapsed_group_rect(cruiser_group* group) {
    compute_group_rect(group);
    int steps = 0;
    for (cruiser* item : listed<cruiser>(group->children)) {
        if (item->kind == CruiserKind::Group) {
            steps += collapsed_group_rect(static_cast<cruiser_group*>(item));
        } else if (item->kind == CruiserKind::Shape) {
            const auto& s = *static_cast<const shape*>(item);
            if (s.n_points > 1) steps += s.is_filled() + (s.is_stroked() && s.stroke_width > 0);
        } else if (item->kind == CruiserKind::Text) {
            const CText* text = static_cast<const text_cruiser*>(item)->text;
            if (text) steps += text->Shows(false) + text->Shows(true);
        } else {
            ++steps;
        }
    }
    return steps;
}

// Null stands for the current layer. Watercolour at any depth rules a group out.
bool collapsable_group(cruiser_group* group) {
    const canvas* doc = canvas::main_buffer;
    if (!doc || !doc->current_layer) return false;
    const cruiser* item = group ? group : doc->current_layer;
    return item->kind == CruiserKind::Group && !holds_watercolor(item);
}

// Opens no step of undo itself: the caller must have done so, as commit_item does. Null means that
// nothing was changed in the list.
layer* collapse_group(cruiser_group* group) {
    if (!collapsable_group(group)) return nullptr;
    canvas* doc = canvas::main_buffer;
    if (!group) group = static_cast<cruiser_group*>(doc->current_layer);
    merged = 0;
    merge_steps = collapsed_group_rect(group);
    layer* flat = make_flat_layer(group);
    if (!flat) {
        stop_alert(kNoMemoryMessage);
        return nullptr;
    }
    // Settled while the members are still as they were; mixed paint or an empty group gives 0.
    flat->method = joint_glaze(listed<cruiser>(group->children)).value_or(0);
    {
        constexpr int16_t kMerging = 479;
        const ProgressScope progress(kMerging);
        collapse_proc(group, flat, true, true);
    }
    if (!flat->name[0]) name_this_layer(flat);

    // Asked before the group leaves the list, as the current layer may change with that.
    const bool was_current = group == doc->current_layer;
    // The flat layer goes in while the group is still there to mark the place. Afterwards the
    // group is still read for its members, so it must outlive its removal, held by the undo.
    insqueue(group, flat);
    add_undo_insert(flat, nullptr);
    add_undo_delete(group, nullptr);
    items_were_merged(with_members(group), flat);
    if (was_current) set_floating_picture(doc, flat);
    inval_floating_selection(doc, flat);
    return flat;
}

// For the look of an item without a change to the document: no undo, no place in the list, and the
// caller gets the layer. Masks are left out, which also keeps collapse_proc from asking drawn_item
// for a flat version.
layer* flattened(cruiser* item) {
    layer* flat = make_flat_layer(item);
    if (!flat) return nullptr;
    const bool viewed = std::exchange(item->view_mask, false);
    collapse_proc(item, flat, false, false);
    item->view_mask = viewed;
    if (item->kind == CruiserKind::Shape || item->kind == CruiserKind::Text) flat->method = method_of(item);
    return flat;
}

// Plain layers and groups need nothing themselves but are searched for members that do: a group of
// layers gives false, the same group with a shape in it true.
bool group_needs_commit(cruiser* item) {
    if (!item || item->is_document) return false;
    const bool is_layer = item->kind == CruiserKind::Layer;
    if (is_layer ? static_cast<const layer*>(item)->is_reference() : item->kind != CruiserKind::Group) return true;
    for (cruiser* member : listed<cruiser>(static_cast<cruiser_group*>(item)->children))
        if (group_needs_commit(member)) return true;
    return false;
}

bool may_become_glaze(const std::vector<cruiser*>& items) {
    constexpr int16_t kOutlinesVanish = 1957;
    const auto has_outline = [](cruiser* item) {
        return std::ranges::any_of(with_members(item), has_light_part_of_other_method);
    };
    // The tests run from cheap to dear, and the question comes last, only when a glaze would
    // really look different.
    return global_pbs || !joint_glaze(items).value_or(0) || std::ranges::none_of(items, has_outline) ||
           lie_on_white(items) || stop_cancel_alert(kOutlinesVanish) == 1;
}

// Here merged is the new layer, not the counter above. It takes over the glaze only if no light
// part has another method; otherwise it covers, and the hint appears where that shows.
void keep_glaze(cruiser& outline, layer& merged) {
    constexpr int16_t kAllCovers = 383;
    const int16_t method = method_of(&outline);
    if (!is_glaze(method) || merged.method == method) return;
    if (!has_light_part_of_other_method(&outline)) return void(merged.method = method);
    // An outline already taken out of the document has no place to look below, so the merged layer
    // stands in for it.
    const bool is_there = real_find_enclosing_group(canvas::main_buffer, &outline); // below what it has become
    if (!lie_on_white({is_there ? &outline : &merged})) show_hint(kAllCovers);
}

bool commit_all_dialog(cruiser* item) {
    if (!item || prefs.commit_without_asking) return true;
    const DialogRef dialog = GetCenterDialog(205);
    if (!dialog) return true;
    const ModalMenus menus;
    int16_t hit = 0;
    // Item 1 agrees and 2 declines. Item 4 switches the preference at once, so the change stays
    // even when 2 follows.
    while (hit != 1 && hit != 2) {
        ModalDialog(draws_others, &hit);
        if (hit != 4) continue;
        prefs.commit_without_asking = !prefs.commit_without_asking;
        if (const ControlRef box = ItemControl(dialog, hit)) SetControlValue(box, prefs.commit_without_asking);
    }
    DisposeDialog(dialog);
    return hit == 1;
}

namespace {

// Several items become pixels in one step of undo, but for masks, which need their own.
void open_commit_step(int16_t command, bool& step_open) {
    // Only the first item opens the step and names it; later ones join it under that command.
    if (!std::exchange(step_open, true)) init_operations_undo(command);
}

bool commit_shape(shape* item) {
    canvas* doc = canvas::main_buffer;
    cruiser* before = doc->current_layer;
    set_floating_picture(doc, item);
    const bool made = shape_to_floater(item);
    // If the shape was current itself, the choice that shape_to_floater leaves is kept.
    if (before != item) set_floating_picture(doc, before);
    return made;
}

void commit_mask(layer* item, bool& step_open) {
    if (!mask_in_force(item)) return;
    apply_layer_mask_with_undo(item);
    // Applying the mask uses a step of its own, so the next item has to open a new one instead of
    // adding to that.
    step_open = false;
}

void commit_item(cruiser* item, bool& step_open) {
    constexpr int16_t kCannotCommit = 568;
    bool made = true;
    switch (item->kind) {
    case CruiserKind::Group:
        open_commit_step(token_collapse, step_open);
        collapse_group(static_cast<cruiser_group*>(item));
        break;
    case CruiserKind::Shape:
        // Leaves before the step is opened, or a shape that draws nothing could make an empty one.
        if (!is_drawn(*static_cast<shape*>(item))) return;
        open_commit_step(token_convert_to_floater, step_open);
        made = commit_shape(static_cast<shape*>(item));
        break;
    case CruiserKind::Plugin:
        open_commit_step(token_commit_to_floater, step_open);
        made = pf_to_floater(static_cast<cruiser_plugin*>(item));
        break;
    case CruiserKind::WaterColor:
        open_commit_step(token_commit_to_floater, step_open);
        made = static_cast<water_color_layer*>(item)->Commit();
        break;
    case CruiserKind::LiquidInk:
        open_commit_step(token_commit_to_floater, step_open);
        made = static_cast<liquid_ink_layer*>(item)->Commit();
        break;
    case CruiserKind::Text:
        open_commit_step(token_text_to_layers, step_open);
        convert_text_to_layers(static_cast<text_cruiser*>(item), false);
        break;
    default:
        // A plain layer is pixels already; only its mask is left to apply.
        commit_mask(static_cast<layer*>(item), step_open);
    }
    if (!made) stop_alert(kCannotCommit);
}

} // namespace

void convert_to_floater() {
    canvas* doc = canvas::main_buffer;
    if (!doc || !doc->current_layer || !chosen_layers_are_free()) return;
    const auto may_change = [](cruiser* item) { return item->kind != CruiserKind::Group || may_become_glaze({item}); };
    // All questions come before the first change, so that a refusal leaves everything as it was.
    if (!std::ranges::all_of(selected_floaters(), may_change)) return;
    bool step_open = false;
    for (cruiser* item : selected_floaters()) // the choice changes with each
        commit_item(item, step_open);
    doc->dirty = true;
    rec_token(token_convert_to_floater);
    redo_floating_picture();
}

void commit_all_layers() {
    bool step_open = false;
    if (canvas::main_buffer)
        for_all_floaters_no_text(canvas::main_buffer, [&](cruiser* item) {
            // Only plug-in layers are converted, all in one step, and without any of them no step
            // is opened.
            if (item->kind == CruiserKind::Plugin) commit_item(item, step_open);
        });
}

COMMAND_HANDLER(convert_to_floater, convert_to_floater)
