// What the controls of the libraries' cards do.
#include "Platform/Look/Look.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/GradientOptions.h"
#include "Source/ContentLibraries/GradientPreviews.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/ContentLibraries/PaperGrain.h"
#include "Source/ContentLibraries/PaperSettings.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/ContentLibraries/Weaving.h"
#include "Source/ContentLibraries/WeavingSettings.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"

#include <algorithm>
#include <cmath>

namespace {

using enum LibraryKind;

// The slider keeps the address, not a copy, so the value must live as long as the slider does.
auto bound_to(Fixed& value) {
    return [&value](slider* s) { s->value = &value; };
}

// Fits a drag function without arguments to the form of a hit handler; the object and the event
// are ignored.
auto dragging(void (*drag)()) {
    return [drag](rect_program_object*, const EventRecord&) {
        drag();
        return true;
    };
}

// The kind is a template argument rather than a parameter, so both lambdas can use it without
// capturing anything. One row gives the selector for the category, the other applies the item
// chosen by its index.
template <LibraryKind kind>
void add_selector(ControlTables& t, std::string_view category, std::string_view function) {
    add_selector_rows(t, category, [] { return &library_selector(kind); });
    t.choice(function, [](int16_t index) { set_library_item_by_index(kind, index); });
}

void add_papers(ControlTables& t) {
    add_selector<Papers>(t, "Current Paper", "Set Paper");
    // The first pair is spelled out so that the type of the list can be deduced. Each name is
    // entered twice for the same field of paper_state: a chosen value goes through
    // paper_slider_respond, while the slider writes the field itself and then has the paper
    // reloaded.
    for (const auto& [name, value] : {std::pair("Set Paper Scale", &grain_state::scale),
                                      {"Set Paper Contrast", &grain_state::contrast},
                                      {"Set Paper Brightness", &grain_state::brightness}}) {
        t.fixed(name, [setting = value](Fixed chosen) { paper_slider_respond(setting, chosen); });
        t.slider(
            name, [] { reload_paper(true); }, bound_to(paper_state.*value));
    }
    t.button("Toggle Directional Paper Grain", toggle_directional_paper_grain);
    t.compute("Current Paper", compute_paper_square);
    t.programHit("Adjust Grain Origin", dragging(drag_paper_square));
    t.atStart(init_paper_textures);
}

// A dark circle, on which the knob goes round.
void draw_ring(masked_24_bit_object* ring) {
    // Each pixel is worked out from its distance to the ring and to the knob. Both axes use the
    // middle taken from the width, so the picture has to be square. At a width of 60 the middle is
    // 29 and the track's radius 30 - 6 = 24.
    constexpr float kTrackInset = 6, kTrackReach = 2, kKnobReach = 5;
    const PicView view(ring->picture.get());
    const Rect all = view.bounds();
    const int middle = all.right / 2 - 1; // as for the knob
    const Point knob = grad_ring_indicator(all);
    // Turns a distance inside an edge into coverage, with a soft edge one pixel wide. For the
    // knob's reach of 5, a pixel 4.5 from its centre is fully covered, one at 5 is half covered,
    // and one at 5.5 is clear.
    const auto cover = [](float inside) { return std::clamp(inside + 0.5f, 0.0f, 1.0f); };
    for (int y = 0; y < all.bottom; ++y)
        for (int x = 0; x < all.right; ++x) {
            const float from_middle = std::hypot(float(x - middle), float(y - middle));
            const float track = cover(kTrackReach - std::abs(from_middle - (float(all.right / 2) - kTrackInset)));
            const float dot = cover(kKnobReach - std::hypot(float(x - knob.h), float(y - knob.v)));
            // The knob wins where it covers more than half as much as the track: on a full track a
            // knob coverage of 0.6 gives the accent colour, 0.4 the field colour.
            const uint32_t colour = dot > track / 2 ? Look::colours().accent : Look::colours().field;
            // The top byte holds the opposite of coverage: 0 where ring or knob is solid, 255
            // where there is neither, and 191 at a coverage of a quarter. The colour's own top
            // byte is masked off so that it cannot disturb this.
            view.row(y)[x] = static_cast<uint32_t>(255 * (1 - std::max(track, dot))) << 24 | (colour & 0xFFFFFF);
        }
}

void add_gradients(ControlTables& t) {
    add_selector<Gradients>(t, "Current Grad", "Set Grad");
    t.choice("Set Grad Type", external_set_ramp_type);
    t.choice("Set Grad Order", external_set_ramp_grad_order);
    t.compute("Current Grad", compute_grad_square);
    t.compute("Linear Grad", compute_linear_grad);
    t.programHit("Animate Grad Square", dragging(animate_grad_square));
    t.pictureDraw("Grad Angle Ring", draw_ring);
    t.pictureHit("Grad Angle Ring", [](masked_24_bit_object* ring, const EventRecord& event) {
        // GetMouse answers in the coordinates of the current port, so the ring's window has to be
        // made current first. The state of the command key is passed on to the drag.
        const PortGuard port(GetWindowPort(ring->window()));
        Point start;
        GetMouse(&start);
        drag_grad_ring(ring->hit_rect, start, event.modifiers & cmdKey);
        return true;
    });
    t.atStart(init_grads);
}

void add_patterns(ControlTables& t) {
    add_selector<Patterns>(t, "Current Pattern", "Set Pattern");
    t.choice("Set Pattern Type", set_pattern_type);
    // A value chosen by number has to be stored before the response runs. The slider in the next
    // row has already written pattern_scale through its pointer, so its procedure takes no value.
    // The offset works the same way.
    t.fixed("Set Pattern Scale", [](Fixed scale) { set_pattern_scale(scale), pat_scale_respond(); });
    t.slider("Set Pattern Scale", pat_scale_changeproc, bound_to(pattern_scale));
    t.fixed("Set Pattern Offset", [](Fixed offset) { set_pat_offset(offset), pat_offset_respond(); });
    t.slider("Set Pattern Offset", pat_offset_changeproc, bound_to(pattern_offset));
    t.compute("Current Pattern", compute_pattern_square);
    t.programHit("Adjust Pattern Origin", dragging(drag_pattern_square));
    t.atStart(init_patterns);
}

void add_weaves(ControlTables& t) {
    using enum FiberSlider;
    add_selector<Weaves>(t, "Current Weave", "Set Weave");
    // As with the papers, a number and a slider share each name. The lambdas copy the fibre's
    // identifier, because they run long after the loop variable is gone, and the slider is bound
    // to what fiber_value refers to.
    for (const auto& [name, which] : {std::pair("Set Weave H Scale", HScale),
                                      {"Set Weave V Scale", VScale},
                                      {"Set Weave H Thickness", HThickness},
                                      {"Set Weave V Thickness", VThickness}}) {
        t.fixed(name, [fiber = which](Fixed value) { set_fiber(fiber, value); });
        t.slider(
            name, [fiber = which] { fiber_changeproc(fiber); }, bound_to(fiber_value(which)));
    }
    t.choice("Toggle Weaving Fiber Type", [](int16_t type) { fiber_type_changeproc(type != 0); });
    t.compute("Current Weave", compute_weaving_preview);
}

} // namespace

static void add_cloning(ControlTables& t) {
    t.choice("Set Clone Type", [](int16_t type) { set_clone_type(type, false, true); });
    t.onOff("Toggle Obey Source Selection", toggle_obey_source_selection);
    t.onOff("Toggle Copy Source Selection", toggle_copy_source_selection);
    t.onOff("Toggle 4-Point Tiling", toggle_4_pt_tiling);
}

void add_library_controls(ControlTables& t) {
    add_cloning(t);
    add_papers(t);
    add_gradients(t);
    add_patterns(t);
    add_weaves(t);
    add_selector<Nozzles>(t, "Current Nozzle", "Set Nozzle");
    t.onOff("Toggle Nozzle Use Brush Grid", set_hose_grid);
    t.slider("Set Nozzle Scale", noz_scale_changeproc, bound_to(nozzle_scale));
    // The grid setting has a value before anyone uses its toggle, so that value is sent out once
    // at the start.
    t.atStart([] { update_bool_dispatcher(UpdateCategory::NozzleUseBrushGrid, structured_clone_layout.grid, false); });
}
