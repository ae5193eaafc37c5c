#include "Source/ContentLibraries/ChosenItems.h"

#include "Source/ContentLibraries/GradientOptions.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/ContentLibraries/PaperGrain.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/ContentLibraries/WeavingSettings.h"
#include "Source/Document/Picture.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Selections/Fill/FillBitset.h"

namespace {

using enum LibraryKind;

// False when the first one had to do.
bool choose(LibraryKind kind, const std::string& name) {
    if (!name.empty() && goto_library_item(kind, name)) return true;
    set_library_item_by_index(kind, 0);
    return false;
}

// Not as the user does it: the style of automatic painting would follow.
void choose_paper(const std::string& name) {
    if (name.empty() || !library_selector(Papers).SelectByKey(name)) return;
    new_paper_grain(name);
    show_current_item(Papers);
    update_selector_picture(Papers, name);
}

// It need not be in the library: it may have been edited, or consist of the two colours in hand.
void choose_gradient(const std::string& name, const std::optional<ramp_record>& ramp) {
    choose(Gradients, name);
    if (!ramp) return;
    global_ramp = ramp;
    global_ramp_name = name;
    ramp_type_index = ramp->type;
    ramp_angle = ramp->angle;
    ramp_spirality = ramp->spirality;
    ramp_changed = true;
    select_two_point_ramp();
    init_grads();
}

void choose_pattern(const ChosenItems& items) {
    if (!choose(Patterns, items.pattern)) return;
    if (items.pattern_scale != kFixedOne) rescale_pattern(items.pattern_scale);
    picture* pattern = GetCurrentPatternFromLibrary();
    if (!pattern) return;
    pattern->wrap_kind = items.pattern_wrap_kind;
    pattern->wrap_shift = items.pattern_wrap_shift;
    follow_clone_source();
}

void choose_nozzle(const ChosenItems& items) {
    if (!choose(Nozzles, items.nozzle)) return;
    if (items.nozzle_scale != kFixedOne) rescale_nozzle(items.nozzle_scale);
    set_hose_grid(items.nozzle_in_grid);
}

void choose_weave(const std::string& name, const std::optional<weaving>& cloth) {
    if (GetWeavingRsrcid() == -1 || !choose(Weaves, name) || !cloth) return;
    global_weaving = cloth;
    setup_fiber_scale_sliders();
}

} // namespace

ChosenItems chosen_items() {
    ChosenItems items{.paper = current_item_name(Papers),
                      .gradient = current_item_name(Gradients),
                      .pattern = current_item_name(Patterns),
                      .nozzle = current_item_name(Nozzles),
                      .weave = current_item_name(Weaves),
                      .ramp = global_ramp,
                      .cloth = global_weaving,
                      .pattern_scale = pattern_scale,
                      .nozzle_scale = nozzle_scale,
                      .nozzle_in_grid = structured_clone_layout.grid};
    if (const picture* pattern = GetCurrentPatternFromLibrary()) {
        items.pattern_wrap_kind = pattern->wrap_kind;
        items.pattern_wrap_shift = pattern->wrap_shift;
    }
    return items;
}

void choose_items(const ChosenItems& items) {
    const int16_t fill = fill_with; // which taking an item changes
    choose_paper(items.paper);
    choose_gradient(items.gradient, items.ramp);
    choose_pattern(items);
    const bool from_file = structured_clone_source && structured_clone_source != GetCurrentNozzleFromLibrary();
    if (!from_file) choose_nozzle(items);
    choose_weave(items.weave, items.cloth);
    update_short_dispatcher(UpdateCategory::FillWith, fill_with = fill, false);
}
