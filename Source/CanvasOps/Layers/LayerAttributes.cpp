/*
 * Carries changes from the layer controls to the chosen items and shows the items' values in the
 * controls. The globals below hold what the controls show: a setter stores a value and updates the
 * control, then a respond function reads the global, opens an undo step, changes the items and
 * records the command. Script procedures take the same two steps, so playing mostly runs the code
 * that the controls run. Undo items mainly swap their kept values with the layer's, which lets one
 * record serve both undo and redo. A feather change needs more, as it draws the layer's edges
 * again from its paths and is refused where the edges no longer come from them.
 */
#include "Source/CanvasOps/Layers/LayerAttributes.h"

#include "Frameworks/Renderer/Renderer.h"
#include "RIPLib/Source/PicDB/TopBytes.h"
#include "Source/CanvasOps/Engines/Feather.h"
#include "Source/CanvasOps/Layers/BlendMenu.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerRows.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Changes.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Thumbnails.h"
#include "Source/Document/Undo/StepCommands.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/SnapToShape.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/Paths/PathRendering.h"
#include "Source/Selections/Paths/PathTracing.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Text/TextPanel.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/autopainting/Underpainting.h"
#include "Source/strokes/StrokeDriver.h"

#include <set>

bool dont_flo_reset = false;
int16_t algorithm = 0;
int16_t depth_algorithm = 0;
// Runs up to kFixedOne, while items hold opacity in 16 bits up to 65535. show_values_of and
// opacity_floating_respond_proc convert between the two.
Fixed floater_opacity = kFixedOne;
Fixed floater_feather = 0;
Fixed local_lineWidth = 0;

namespace {

Fixed old_feather = 0; // to which the control goes back when a change fails

// Null when nothing is active and also when the active item is a group, shape or text, so one test
// covers all these cases.
layer* current_layer() { return dynamic_cast<layer*>(active_item()); }

// The cached image is marked as out of date as well; otherwise a redraw could go on showing the
// item as it was before.
void show_change(cruiser* item) {
    item->SetCacheDirty(true);
    inval_floating_selection(canvas::main_buffer, item);
    canvas::main_buffer->dirty = true;
}

// The selected items, with the members of groups in their place, and what floats on layers.
std::vector<cruiser*> selected_leaves() {
    std::vector<cruiser*> leaves;
    // `wanted` is handed down, so a selected group brings in all its members at any depth. The
    // group itself is left out, but a selected layer is listed along with what floats on it, and
    // before it.
    const auto add = [&](auto& self, cruiser* item, bool wanted) -> void {
        wanted = wanted || item->selected;
        if (wanted && item->kind != CruiserKind::Group) leaves.push_back(item);
        if (cruiser_group* container = as_container(item))
            for (cruiser* member : listed<cruiser>(container->children))
                self(self, member, wanted);
    };
    for (cruiser* item : listed<cruiser>(canvas::main_buffer->children))
        add(add, item, false);
    return leaves;
}

template <typename Change>
void change_shape(shape* item, Change change) {
    // The order matters: the old area is marked and the old attributes are kept before the change,
    // then the bounds are computed anew, so that show_change marks the new area. A thinner line
    // would otherwise leave traces of the thick one.
    inval_shape_with_wings(item);
    add_shape_attr_swap(item);
    change(*item);
    shape_bounds(item);
    show_change(item);
}

template <typename Change>
void change_selected_shapes(int16_t command, Change change) {
    if (!active_item()) return;
    init_other_undo(canvas::main_buffer, kUndoRecords, command, false);
    for (cruiser* item : selected_leaves())
        if (item->kind == CruiserKind::Shape) change_shape(static_cast<shape*>(item), change);
    done_with_undo();
}

// Unlike a layer's opacity and blending, outline and fill are its content. The controls go back when it is locked.
bool shapes_may_change() {
    const bool may = chosen_layers_are_free();
    if (!may) note_change(Change::layers);
    return may;
}

// A layer's opacity and blending are those of a shape's fill, and of the outline where there is nothing else.
bool is_outline(const shape& item) { return item.is_stroked() && !item.is_filled(); }

void set_flag(cruiser& item, uint32_t flag, bool on) { item.flags = on ? item.flags | flag : item.flags & ~flag; }

void show_methods(int16_t method, int16_t depth_method) {
    // A value out of range leaves the global alone, but both controls are updated all the same.
    // The blend menu is given a row, which need not equal the number of the method.
    if (method >= 0 && method <= kLastCompositeMethod) algorithm = method;
    if (depth_method >= 0 && depth_method <= kLastDepthMethod) depth_algorithm = depth_method;
    update_short_dispatcher(UpdateCategory::CompositeMethod, row_of_blend_method(algorithm), false);
    update_short_dispatcher(UpdateCategory::DepthMethod, depth_algorithm, false);
}

// The chosen shapes may differ: then the menu shows no method, so that any can be chosen for all.
void show_method_of_shapes() {
    std::vector<int16_t> methods;
    for (cruiser* item : selected_leaves())
        if (const auto* path = dynamic_cast<shape*>(item))
            methods.push_back(is_outline(*path) ? path->stroke_method() : path->fill_method());
    if (methods.empty()) return;
    // The first shape's method becomes the current one, and the others are compared with it by
    // menu row, since a row is what the menu can show. Row -1 clears the menu but leaves
    // `algorithm` at the first method.
    show_methods(methods.front(), 0);
    const auto differs = [](int16_t method) { return row_of_blend_method(method) != row_of_blend_method(algorithm); };
    if (std::ranges::any_of(methods, differs)) update_short_dispatcher(UpdateCategory::CompositeMethod, -1, false);
}

// A group shows what its members have in common, else full opacity; texts have controls of their own.
uint16_t opacity_of(cruiser* item) {
    if (const auto* pixels = dynamic_cast<layer*>(item)) return pixels->opacity;
    if (const auto* path = dynamic_cast<shape*>(item))
        return is_outline(*path) ? path->stroke_opacity : path->fill_opacity;
    // The set holds each opacity once. Members with 32768 and 32768 give 32768; with 32768 and
    // 65535 there are two, so the answer is 65535. An empty group or no item also gives 65535.
    // Groups within groups are asked in the same way.
    std::set<uint16_t> opacities;
    if (cruiser_group* group = item ? as_container(item) : nullptr)
        for (cruiser* member : listed<cruiser>(group->children))
            if (member->kind != CruiserKind::Text) opacities.insert(opacity_of(member));
    return opacities.size() == 1 ? *opacities.begin() : UINT16_MAX;
}

void show_values_of(cruiser* item) {
    update_text_state(item);
    const auto* pixels = dynamic_cast<layer*>(item);
    const auto* path = dynamic_cast<shape*>(item);
    show_methods(pixels ? pixels->method : 0, pixels ? pixels->depth_method : 0);
    if (consists_of_shapes(item)) show_method_of_shapes();
    const uint16_t opacity = opacity_of(item);
    // 65535 is the highest value an item can hold, and kFixedOne that of the control. Without this
    // case, full opacity would be shown as slightly less than 1.
    set_floater_opacity(opacity == UINT16_MAX ? kFixedOne : Fixed{opacity});
    set_shape_linewidth(path ? path->stroke_width : 0);
    // Also keeps the value to which the control returns if the next feather change is refused.
    set_floater_feather(old_feather = pixels ? pixels->feather : 0);
}

// Takes the methods from the layer when it is constructed, so it must be made before they change.
// Each replay swaps, after which the record holds what the next replay needs.
struct layer_methods : undo_item {
    layer* item;
    int16_t method, depth_method;

    explicit layer_methods(layer* item) : item(item), method(item->method), depth_method(item->depth_method) {}
    void replay(undo_stack_entry& step, bool) override {
        std::swap(method, item->method);
        std::swap(depth_method, item->depth_method);
        // The menus belong to the current layer; replaying a change to another one must not alter
        // them.
        if (item == step.canvas->current_layer) show_methods(item->method, item->depth_method);
        show_change(item);
    }
    bool shows_itself() const override { return true; }
};

void change_methods(layer* item, int16_t method, int16_t depth_method, int16_t command) {
    // The old methods are kept before the new ones are stored. If no step can be opened the change
    // is still made, but nothing is kept for undo.
    if (init_other_undo(canvas::main_buffer, kUndoRecords, command, false)) keep_layer_methods(item);
    item->method = method;
    item->depth_method = depth_method;
    done_with_undo();
    show_change(item);
    note_change(Change::layers);
}

enum : int16_t { kGroupHasNoBlend = 332, kImageLayersHaveRelief };

// The menu goes back to what it was.
void refuse_method(int16_t why) {
    if (active_item()) show_hint(why);
    // The menu had already written its choice into the globals. Reading the active item again puts
    // back both globals and controls, also when nothing is active.
    show_values_of(active_item());
}

struct layer_opacity : undo_item {
    layer* item;
    uint16_t opacity;

    explicit layer_opacity(layer* item) : item(item), opacity(item->opacity) {}
    void replay(undo_stack_entry&, bool) override {
        std::swap(opacity, item->opacity);
        show_change(item);
    }
    bool shows_itself() const override { return true; }
};

void show_masking(layer* item) {
    update_short_dispatcher(UpdateCategory::FloaterMaskViewMode, get_item_mask_value(), false);
    show_change(item);
}

struct layer_masking : undo_item {
    layer* item;
    bool on, inverted;

    explicit layer_masking(layer* item) : item(item), on(item->mask_on), inverted(item->mask_inverted) {}
    void replay(undo_stack_entry&, bool) override {
        std::swap(on, item->mask_on);
        std::swap(inverted, item->mask_inverted);
        // The thumbnail was made with the other masking, so it is dropped before the layer is
        // shown again.
        CThumbnails::Forget(item);
        show_masking(item);
    }
    bool shows_itself() const override { return true; }
};

template <typename Change>
void change_feathers(queue& paths, Change change) {
    for (frisket* path : listed<frisket>(paths)) {
        change(path->feather_radius);
        // Paths that are groups hold further paths in `holes`, so the change goes down to them
        // too. It gets each radius by reference and may write to it.
        if (path->group) change_feathers(path->holes, change);
    }
}

void set_feather(layer* item, Fixed feather) {
    // Layer and paths must agree: the layer's value is what the control shows, while the radii of
    // the paths are what rendering uses. All paths get the same value, nested ones included.
    item->feather = feather;
    item->feather_state = 1;
    change_feathers(item->friskets, [feather](Fixed& each) { each = feather; });
}

void show_reference_again(layer* item) {
    // Remaking a reference can change its bounds, so the area is marked both before and after.
    inval_floating_selection(canvas::main_buffer, item);
    redo_reference(item);
    inval_floating_selection(canvas::main_buffer, item);
}

// The step has the pixels of a layer; what a reference shows is made anew.
struct layer_feather : undo_item {
    layer* item;
    Fixed feather;
    Rect selected;

    explicit layer_feather(layer* item) : item(item), feather(item->feather), selected(item->selection_bounds) {}
    void replay(undo_stack_entry&, bool) override {
        // The old feather goes into the layer while the present one is kept in exchange for the
        // next replay.
        set_feather(item, std::exchange(feather, item->feather));
        std::swap(selected, item->selection_bounds);
        if (item->is_reference()) show_reference_again(item);
        note_change(Change::layers);
    }
};

bool open_feather_step(layer* item) {
    canvas* doc = canvas::main_buffer;
    // A reference needs just records, as its pixels can be made again from its source. Any other
    // layer has its whole picture saved, which must happen before the edges are redrawn. False
    // means that no step is open and nothing has changed.
    if (item->is_reference() ? !init_other_undo(doc, kUndoRecords, token_floatwin_feather, false)
                             : !init_floating_undo(doc, item, false, token_floatwin_feather, nullptr))
        return false;
    const Rect whole = item->whole();
    if (!item->is_reference()) save_pixels_for_undo(doc, item, &whole, false);
    add_undo_item(std::make_unique<layer_feather>(item));
    return true;
}

void render_transparency(picture* item, Rect area) {
    const WaitCursor wait;
    clear_friskets(item, &area);
    // The edges are cleared and then drawn from all paths, which also sets selection_bounds anew.
    // The two flags afterwards say that the edges come from paths, and follows_paths relies on
    // selection_pixels.
    render_frisket_queue(item, &item->friskets, &item->selection_bounds);
    item->selection_from_paths = true;
    item->selection_pixels = false;
    show_change(item);
}

// Fills the bytes row after row without gaps, so the vector must already hold width times height
// of them. The size_t factor comes first so that the product is not computed as int.
void read_transparency(const picture& item, std::vector<uint8_t>& bytes) {
    for (int y = 0; y < item.height; ++y)
        ReadTopBytes(*item.color_plane, y, 0, item.width, &bytes[size_t{1} * y * item.width]);
}

// An edge of a turned or scaled picture may stand beside its path, by no more than the reach, and rise in another way.
bool resembles(const std::vector<uint8_t>& shown, const std::vector<uint8_t>& made, int width, int reach) {
    constexpr int kRounding = 16, kOnSlope = 25;
    const int height = static_cast<int>(made.size() / width);
    for (size_t i = 0; i < made.size(); ++i) {
        // Small differences pass at once: 200 against 184 differs by just 16. A larger one must be
        // explained by an edge nearby, which the search below looks for in a square of 2 * reach +
        // 1 pixels, cut off at the picture's borders.
        if (std::abs(shown[i] - made[i]) <= kRounding) continue;
        const int x = static_cast<int>(i % width), y = static_cast<int>(i / width);
        int least = 255, most = 0;
        for (int row = std::max(y - reach, 0); row <= std::min(y + reach, height - 1); ++row) {
            const uint8_t* near = &made[size_t{1} * row * width];
            const auto [low, high] =
                std::minmax_element(near + std::max(x - reach, 0), near + std::min(x + reach + 1, width));
            least = std::min<int>(least, *low);
            most = std::max<int>(most, *high);
        }
        // Where the made edge is flat all around, nothing explains the difference. Else the shown
        // value must lie within the range found, widened by 25: with neighbours from 180 to 220, a
        // shown 160 passes and 150 fails.
        if (least == most || shown[i] < least - kOnSlope || shown[i] > most + kOnSlope) return false;
    }
    return true;
}

// Whether its edges are still as its paths make them, and not changed by strokes, cuts or effects.
bool follows_paths(picture* item) {
    if (item->selection_pixels || emptyqueue(&item->friskets)) return false;
    // Rendering for comparison alters bounds and selection_bounds, so both are kept and put back
    // at the end. The two byte buffers are allocated before anything is drawn; if memory runs out
    // there, the layer is untouched.
    const Rect bounds = item->bounds, selected = item->selection_bounds;
    std::vector<uint8_t> shown(size_t{1} * item->width * item->height), made(shown.size());
    read_transparency(*item, shown);
    // Takes the last path as the measure: a hard edge may stand up to 2 pixels aside, a feathered
    // one 1.
    const int reach = static_cast<frisket*>(item->friskets.prev)->feather_radius == 0 ? 2 : 1;
    constexpr Fixed kSofter[] = {0, kFixedOne}; // as edges are that were enlarged
    // Really renders the paths into the layer, first as they are, then softer by one pixel, and
    // stops at the first resemblance. The added softness is taken off again after each try, so the
    // radii end as they began.
    const bool follows = std::ranges::any_of(kSofter, [&](Fixed softer) {
        change_feathers(item->friskets, [softer](Fixed& each) { each += softer; });
        render_transparency(item, item->whole());
        change_feathers(item->friskets, [softer](Fixed& each) { each -= softer; });
        read_transparency(*item, made);
        return resembles(shown, made, item->width, reach);
    });
    // The layer's own edges are written back whatever the outcome, as the last try has overwritten
    // them.
    WriteTopBytes(*item->color_plane, item->whole(), shown.data());
    item->bounds = bounds;
    item->selection_bounds = selected;
    return follows;
}

// The tables below address the value by offset 0, so it must remain the first member here and in
// short_value.
struct fixed_value {
    Fixed value = 0;
};
struct short_value {
    int16_t value = 0;
};
constexpr token_field kFeather[] = {{nullptr, kFixedField, 0, 0, 50, {120, list_row::kSlider, 2}}};
constexpr token_field kOpacity[] = {{nullptr, kFixedField, 0, 0, 1, {119, list_row::kSlider}}};
constexpr token_field kLineWidth[] = {{nullptr, kFixedField, 0, 0, 100, {360, list_row::kSlider, 2}}};
constexpr token_field kMasking[] = {{nullptr, kShortField, 0, 1, 3, {1333, list_row::kPopup}}};
constexpr token_field kFilled[] = {{"is_on", kShortField, 0, 0, 1, {106}}};

} // namespace

// Brings all controls in line with the active item, or switches them off when there is none. Text
// has its own controls, so it counts as not editable here. Values are shown after the controls
// have been enabled or disabled.
void flo_reset() {
    UpdateUnderpaintingControls();
    cruiser* item = active_item();
    const bool editable = item && item->kind != CruiserKind::Text;
    const bool wet = item && (item->kind == CruiserKind::WaterColor || item->kind == CruiserKind::LiquidInk);
    // Watercolour and liquid ink layers keep the other controls but not this one.
    enable_disable_objects_in_updt_cat(editable && !wet, UpdateCategory::PreserveTransparency, false);
    for (const int16_t category : {UpdateCategory::PickUpUnderlyingColor, UpdateCategory::DepthMethod,
                                   UpdateCategory::CompositeMethod, UpdateCategory::FloaterOpacity})
        enable_disable_objects_in_updt_cat(editable, category, false);
    // Tests the kind and not just the type, so wet layers and plug-in layers are left out of
    // masking and feathering.
    const auto* pixels = item && item->kind == CruiserKind::Layer ? static_cast<layer*>(item) : nullptr;
    enable_disable_objects_in_updt_cat(pixels, UpdateCategory::FloaterMaskViewMode, false);
    // Only edges that come from paths can be made softer or harder.
    enable_disable_objects_in_updt_cat(pixels && !pixels->selection_pixels && !emptyqueue(&pixels->friskets),
                                       UpdateCategory::FloaterFeather, false);
    update_bool_dispatcher(UpdateCategory::ToggleFloaterLock, item && is_locked(item), false);
    show_values_of(item);
    UpdateShapePB();
    update_short_dispatcher(UpdateCategory::FloaterMaskViewMode, get_item_mask_value(), false);
    redo_flo_list();
    display_brush_caution_icon();
}

// Must be called before the layer's methods change, within an open undo step.
void keep_layer_methods(layer* item) { add_undo_item(std::make_unique<layer_methods>(item)); }
void set_composite_method(int16_t method) { show_methods(method, depth_algorithm); }
void set_composite_depth_method(int16_t method) { show_methods(algorithm, method); }

// By now the menu has stored its choice in `algorithm`. A layer takes it directly and shapes take
// it in one step for all; anything else, a mixed group for instance, is refused and nothing is
// recorded.
void respond_composite_menu() {
    if (layer* item = current_layer()) {
        change_methods(item, algorithm, item->depth_method, kLayerBlendCommand);
        tell_if_glaze_hides_ridges(*canvas::main_buffer, *item);
        display_brush_caution_icon();
    } else if (consists_of_shapes(active_item())) {
        change_selected_shapes(kLayerBlendCommand, [](shape& item) { item.set_method(is_outline(item), algorithm); });
    } else {
        return refuse_method(kGroupHasNoBlend);
    }
    rec_short_parameter_change(parameter_compositing_method, algorithm);
}

void respond_composite_depth_menu() {
    layer* item = current_layer();
    if (!item || (item->kind != CruiserKind::Layer && item->kind != CruiserKind::Plugin))
        return refuse_method(kImageLayersHaveRelief);
    // Without a plane of its own the layer would go on hiding the relief below.
    if (depth_algorithm != Renderer::kIgnoreDepth) create_impasto_db(item);
    // The blend method is passed on unchanged, so that one record can hold both methods.
    change_methods(item, item->method, depth_algorithm, kLayerReliefCommand);
    rec_short_parameter_change(parameter_depth_compositing_method, depth_algorithm);
}

void set_floater_opacity(Fixed opacity) {
    update_fixed_dispatcher(UpdateCategory::FloaterOpacity, floater_opacity = opacity, false);
}
void set_floater_feather(Fixed feather) {
    update_fixed_dispatcher(UpdateCategory::FloaterFeather, floater_feather = feather, false);
}
void set_shape_linewidth(Fixed width) {
    update_fixed_dispatcher(UpdateCategory::ShapeStrokeWidth, local_lineWidth = width, false);
}

// One step for all of them, however many they are.
void opacity_floating_respond_proc() {
    if (!active_item()) return;
    constexpr int16_t kTextHasItsOwn = 284;
    // Copied at the start, so that the script gets the value that was chosen even if the controls
    // are refreshed before it is recorded.
    const fixed_value recorded{floater_opacity};
    // Fixed 1.0 is 65536 and would wrap to 0 in 16 bits; the clamp turns it into 65535. A half,
    // 32768, passes unchanged.
    const auto opacity = static_cast<uint16_t>(std::clamp<Fixed>(floater_opacity, 0, UINT16_MAX));
    const bool undoable = init_other_undo(canvas::main_buffer, kUndoRecords, token_floatwin_opacity, false);
    for (cruiser* item : selected_leaves()) {
        if (item->kind == CruiserKind::Text) {
            show_hint_once(kTextHasItsOwn);
        } else if (auto* pixels = dynamic_cast<layer*>(item)) {
            if (undoable) add_undo_item(std::make_unique<layer_opacity>(pixels));
            pixels->opacity = opacity;
            show_change(item);
        } else if (item->kind == CruiserKind::Shape) {
            change_shape(static_cast<shape*>(item), [opacity](shape& path) {
                // An outline without fill changes its stroke alone, a shape with both changes
                // both. One with neither changes its fill, which is also the value that opacity_of
                // reads for it.
                if (path.is_stroked()) path.stroke_opacity = opacity;
                if (!is_outline(path)) path.fill_opacity = opacity;
            });
        }
    }
    done_with_undo();
    rec_fields(token_floatwin_opacity, kOpacity, &recorded);
}

void linewidth_shape_respond_proc() {
    if (!shapes_may_change()) return;
    const fixed_value width{local_lineWidth};
    change_selected_shapes(token_floatwin_linewidth, [width](shape& item) {
        item.stroke_width = width.value;
        // The flag follows the width: 0 removes the stroke, and a width above 0 brings it back for
        // a shape that had none.
        set_flag(item, kCruiserStroked, width.value > 0);
    });
    rec_fields(token_floatwin_linewidth, kLineWidth, &width);
}

void shape_fill_changeproc(bool on) {
    // The same lock test as for the line width: when it fails, nothing has changed and the control
    // goes back.
    if (!active_item() || !shapes_may_change()) return;
    change_selected_shapes(token_shape_fill, [on](shape& item) { set_flag(item, kCruiserFilled, on); });
    update_bool_dispatcher(UpdateCategory::ShapeFill, on, false);
    const short_value filled{on};
    rec_fields(token_shape_fill, kFilled, &filled);
}

// Returns whether the feather was changed. With undo it first checks that the edges still follow
// their paths; without undo that is left to the caller, as is any step. Whenever it returns false
// the control shows the old feather again.
bool new_feather_value(layer* item, Fixed feather, bool with_undo) {
    constexpr int16_t kNotFromPaths = 348;
    if (is_locked(item)) {
        show_hint(LayerHint::Locked);
        note_change(Change::layers);
        set_floater_feather(old_feather);
        return false;
    }
    // The check comes before the step is opened, because it draws into the layer and puts it back.
    // Its result also tells the two alerts apart.
    const bool possible = !with_undo || follows_paths(item);
    if (!possible || (with_undo && !open_feather_step(item))) {
        stop_alert(possible ? kCannotUndoMessage : kNotFromPaths);
        note_change(Change::layers); // or the field goes on showing what was typed
        set_floater_feather(old_feather);
        return false;
    }
    // The step has taken the old feather by now, so the new one may be stored.
    set_feather(item, feather);
    // With undo, a reference is made again from its source. Without undo its edges are rendered in
    // place like those of other layers, and its bounds are then fitted to them.
    if (with_undo && item->is_reference()) {
        show_reference_again(item);
    } else {
        // Comes before rendering, so that the colours have been extended by the time the new edges
        // uncover them.
        extend_colours(item, feather);
        render_transparency(item, item->whole());
        if (item->is_reference()) fit_reference_bounds(item);
    }
    if (with_undo) done_with_undo();
    return true;
}

// The try spans the whole function because follows_paths needs two buffers of the layer's size. If
// they cannot be had, the user is told and the control goes back.
void feather_floating_respond_proc() try {
    if (!current_layer()) return;
    const fixed_value feather{floater_feather};
    if (new_feather_value(current_layer(), feather.value, true)) rec_fields(token_floatwin_feather, kFeather, &feather);
} catch (const std::bad_alloc&) {
    stop_alert(kNoMemoryMessage);
    set_floater_feather(old_feather);
}

void restore_frisket(picture* item) {
    constexpr int16_t kNoPathSelected = 359;
    if (!are_selected_friskets(item)) return void(stop_alert(kNoPathSelected));
    const Rect area = own_rect(*item, item->bounds);
    // Pixels and paths are both saved before the paths are altered. The edges are then drawn from
    // the rebuilt paths, within the layer's bounds only.
    save_floating_for_undo_inner(canvas::main_buffer, item, &area, true, token_floatwin_restore_frisket);
    save_frisket_undo(canvas::main_buffer);
    delete_all_representatives(item);
    rerender_all_friskets(item);
    render_transparency(item, area);
    done_with_undo();
}

// Answers 0 for no mask, 1 for an inverted one and 2 for a plain one. The modes that
// item_popup_changed takes are one higher.
int16_t get_item_mask_value() {
    const layer* item = current_layer();
    return !item || !item->mask_on ? 0 : item->mask_inverted ? 1 : 2;
}

void item_popup_changed(layer* item, int16_t mode) {
    if (mode < 1 || mode > 3) return;
    if (init_other_undo(canvas::main_buffer, kUndoRecords, token_floatwin_masking, false))
        add_undo_item(std::make_unique<layer_masking>(item));
    // Mode 1 switches the mask off, 2 inverts it, 3 shows it plainly. Mode 2 thus gives mask_on
    // and mask_inverted, for which get_item_mask_value answers 1. Other modes have been turned
    // away above.
    item->mask_on = mode != 1;
    item->mask_inverted = mode == 2;
    done_with_undo();
    show_masking(item);
}

void masking_floating_respond_proc(int16_t mode) {
    if (!current_layer()) return;
    item_popup_changed(current_layer(), mode);
    const short_value masking{mode};
    // The final true marks the token as alternate, which proc_floatwin_masking needs to apply it
    // to the layer when played.
    rec_fields(token_floatwin_masking, kMasking, &masking, true);
}

// --- In scripts

static Fixed played_length(fixed_value recorded, const token_field& slider, const playback_state& state) {
    // The length for playback may exceed what the control allows, so it is cut at the slider's
    // end: a feather that comes out as 60 is played as 50.
    return std::min(played_length(recorded.value, state), static_cast<Fixed>(slider.max * kFixedOne));
}

bool proc_floatwin_feather(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                           bool alternate) {
    fixed_value feather;
    if (!handle_fields(token_floatwin_feather, kFeather, &feather, mode, channel, header, cursor, alternate))
        return false;
    // handle_fields has done the work of the other modes. They count as handled, as does playing
    // without a current layer.
    if (mode != kPlayMode || !current_layer()) return true;
    set_floater_feather(played_length(feather, kFeather[0], played_state(cursor)));
    feather_floating_respond_proc();
    return true;
}

bool proc_floatwin_opacity(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                           bool alternate) {
    fixed_value opacity;
    if (!handle_fields(token_floatwin_opacity, kOpacity, &opacity, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    // No limit is needed here, since the respond function clamps the value before it reaches an
    // item.
    set_floater_opacity(opacity.value);
    opacity_floating_respond_proc();
    return true;
}

bool proc_floatwin_linewidth(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                             bool alternate) {
    fixed_value width;
    if (!handle_fields(token_floatwin_linewidth, kLineWidth, &width, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    // Sets the control first, because the respond function takes its width from there and not from
    // an argument.
    set_shape_linewidth(played_length(width, kLineWidth[0], played_state(cursor)));
    linewidth_shape_respond_proc();
    return true;
}

bool proc_floatwin_masking(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                           bool alternate) {
    short_value masking;
    if (!handle_fields(token_floatwin_masking, kMasking, &masking, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    const bool of_item = header->flags & kAlternateToken;
    // Calls item_popup_changed directly, which does not record; hence the recording below, which
    // hands on the alternate flag as it was read. A token without the flag changes no layer.
    if (of_item && current_layer()) item_popup_changed(current_layer(), masking.value);
    rec_fields(token_floatwin_masking, kMasking, &masking, of_item);
    return true;
}

bool proc_floatwin_restore_frisket(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                   bool alternate) {
    // The command is recorded again even when there is no current layer to restore.
    return handle_command(token_floatwin_restore_frisket, mode, channel, header, cursor, alternate, [] {
        if (current_layer()) restore_frisket(current_layer());
        rec_token(token_floatwin_restore_frisket);
    });
}

bool proc_shape_fill(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    short_value filled;
    if (!handle_fields(token_shape_fill, kFilled, &filled, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) shape_fill_changeproc(filled.value);
    return true;
}

// A script before kPresentNames counts from 1, so its 5 becomes method 4. Its 0 would become -1,
// which show_methods ignores, so the method already current would be applied.
bool proc_compositing_method(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    static constexpr parameter_field kField{parameter_compositing_method, kNumber, {132, list_row::kPopup, 1}};
    int32_t method = 0;
    if (!handle_parameter(kField, &method, mode, channel, cursor)) return false;
    if (mode != kPlayMode) return true;
    // Older scripts hold the menu's item.
    set_composite_method(static_cast<int16_t>(method - (played_state(cursor).version < kPresentNames)));
    respond_composite_menu();
    return true;
}

// Unlike the blend method, the number is used as it was recorded, whatever the script's version.
bool proc_depth_compositing_method(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    static constexpr parameter_field kField{parameter_depth_compositing_method, kNumber, {212, list_row::kPopup}};
    int32_t method = 0;
    if (!handle_parameter(kField, &method, mode, channel, cursor)) return false;
    if (mode != kPlayMode) return true;
    set_composite_depth_method(static_cast<int16_t>(method));
    respond_composite_depth_menu();
    return true;
}

// The list is built anew before the palette is told to show it. Whether aligning to a path is
// possible depends on the chosen layers, so that control is updated here too.
void redo_flo_list() {
    init_flo_list();
    update_void_dispatcher(UpdateCategory::LayerList, false);
    update_layer_corner_info(false);
    enable_disable_objects_in_updt_cat(can_align_to_path(), UpdateCategory::AlignToPath, true);
}
