/*
 * Decides when the dabs of the brush in bdef are built anew, and lets a drag set its size. A build
 * is due when the plan made from the settings differs from the one in glbUmbrane.
 * standard_build_test then builds at once if that is quick or the preferences allow it, and
 * otherwise enables the build button, whose work build_btn_proc does. prepare_brush rounds the
 * settings before that test, because the plan must come from the rounded ones.
 */
#include "Source/BrushLibrary/BrushBuild.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Events/CarbonEvents.h"
#include "Platform/Windows/Windows.h"
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/BrushFields.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/BrushLibrary/VariantTokens.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Preferences.h"
#include "Source/brushcontrols/SizeOpacityGrain.h"

namespace {

const uint8_t* captured_dab() { return penpic_body ? HandleBytes(penpic_body).data() : nullptr; }

int16_t build_with_captured_dab() {
    // A script may tell that a brush paints with the dab that was captured for it.
    if (bdef.dab_type == DabType::Captured && !penpic_body) try_reuse_dab_from_current_variant();
    // The picture is asked for after the try above, which may have brought one in.
    return build_brush(captured_dab(), true);
}

void enable_build_button(bool enable) { enable_disable_objects_in_updt_cat(enable, UpdateCategory::BuiltBrush, false); }

} // namespace

bool pdef_modified() { return !(plan_dabs(bdef, captured_dab()) == *glbUmbrane.dab_plan); }

bool can_quickly_build() {
    if (bdef.dab_type == DabType::SinglePixel || !lays_built_dabs(bdef)) return true;
    // A brush with an angle step above 0 is not quick, nor is a captured dab whose picture is not
    // in hand.
    return !(bdef.delta_angle > 0) && (bdef.dab_type != DabType::Captured || penpic_body);
}

int16_t standard_build_test() {
    const bool modified = pdef_modified();
    const bool build = modified && (can_quickly_build() || prefs.auto_build_brush);
    // Enabled only while a build is due and left to the user; a result of 0 can thus also mean
    // that the brush still waits.
    enable_build_button(modified && !build);
    if (!build) return 0;
    const int16_t result = build_with_captured_dab();
    set_arrow_cursor();
    if (result == BuildResult::Built) rec_build();
    return result;
}

int16_t prepare_brush() {
    for (const BrushField& field : brush_fields())
        if (std::holds_alternative<float BrushDefinitionRecord::*>(field.member))
            read_field(bdef, field, field_text(bdef, field), [](auto...) {});
    return standard_build_test();
}

bool build_btn_proc() {
    build_with_captured_dab();
    set_arrow_cursor();
    if (pdef_modified()) return true;
    rec_build();
    // With the plan now matching, this only switches the build button off.
    standard_build_test();
    return false;
}

void toggle_auto_build_brush() {
    prefs.auto_build_brush = !prefs.auto_build_brush;
    write_prefs_records();
}

void brush_size_change(const DocEvent& e) {
    if (!e.canvas || !e.window) return;
    constexpr double kLargest = 750;
    const Point middle = e.localPoint;
    Point where = middle;
    const auto distance = [&] { return std::hypot(where.h - middle.h, where.v - middle.v); };
    // Drawn twice, the circle is gone.
    const auto circle = [&] {
        // The cap leaves room for the middle's own coordinates, so that the edges still fit into
        // int16_t.
        const int reach = static_cast<int>(std::min(std::lround(distance()), 16000L));
        const auto edge = [](int place) { return static_cast<int16_t>(place); };
        const Rect frame{edge(middle.v - reach), edge(middle.h - reach), edge(middle.v + reach + 1),
                         edge(middle.h + reach + 1)};
        FrameOval(&frame);
    };
    const PortGuard port(GetWindowPort(e.window));
    Pattern grey;
    PenPat(GetQDGlobalsGray(&grey));
    PenMode(patXor);
    circle();
    for (MouseTrackingResult step = 0; step != kMouseTrackingMouseUp;) {
        Point next;
        TrackMouseLocation(nullptr, &next, &step);
        // Wipes the circle at the old place, so it must run before where changes; the last one
        // drawn is wiped after the loop.
        circle();
        where = next;
        circle();
    }
    circle();
    PenNormal();
    if (distance() == 0) return;
    // At a zoom of twice kFixedOne a drag of 100 gives a radius of 50; a click without a drag has
    // already left the size alone.
    const double radius = std::clamp(distance() * kFixedOne / e.canvas->zoom, 1.0, kLargest);
    set_max_radius(to_fixed(radius), BrushSubstitution::instance().getSubstitution() != nullptr);
    brush_size_released();
}
