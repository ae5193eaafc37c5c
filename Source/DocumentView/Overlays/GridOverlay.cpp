/*
 * Keeps the plain and perspective grids of the whole program: whether one is shown, which of the
 * two, and whether points snap to it. The commands change grid_tracing and the perspective flag,
 * then call show_grid_change to bring menus and windows in line. Snapping works on picture
 * coordinates in Fixed, and canvas::SnapToGrid carries the result back to window coordinates.
 * Saving and restoring share one list of byte offsets.
 */
#include "Source/DocumentView/Overlays/GridOverlay.h"

#include "Platform/Basics/Rounding.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Program/SettingsRecords.h"

grid_def global_grid_definition;
bool grid_tracing = false;
bool grid_snapping = true;

// Must follow every change of the two flags, as the menus and windows do not watch them. A grid
// coming on while clone_tracing is set also toggles the tracing paper.
static void show_grid_change() {
    update_menu_category(MenuFact::GridShown, shows_grid(false));
    update_menu_category(MenuFact::PerspectiveGridShown, shows_grid(true));
    if (grid_tracing && clone_tracing) toggle_tracing_paper(true);
    inval_all_buffers();
}

void toggle_grid() {
    if (!UmbrEditArea::GetCurrent()) return;
    // If the perspective grid is showing, the grid stays on and merely becomes the plain one;
    // otherwise it toggles. This has to be tested before the flag is cleared below.
    if (!global_grid_definition.perspective || !grid_tracing) grid_tracing = !grid_tracing;
    global_grid_definition.perspective = false;
    show_grid_change();
}

void show_plain_grid() {
    global_grid_definition.perspective = false;
    grid_tracing = true;
    show_grid_change();
}

void toggle_perspective_grid() {
    if (UmbrEditArea::GetCurrent()) {
        // Off only if the perspective grid is already showing; a plain grid is replaced by it.
        // Both flags get the same value.
        grid_tracing = global_grid_definition.perspective = !grid_tracing || !global_grid_definition.perspective;
        show_grid_change();
    }
    if (grid_tracing) set_tool(ToolNumber::PerspectiveGrid);
}

void toggle_snap_to_grid() { grid_snapping = !grid_snapping; }

void snap_point_to_grid(Fixed* p) {
    const grid_def& grid = global_grid_definition;
    if (!snaps_to_grid()) return;
    const auto snap = [](Fixed& at, float offset, float spacing) {
        // Half way between two lines the nearer one to the first line wins.
        const double lines = (at / 65536.0 - offset) / spacing;
        // With lines at every 10 from 0, 15 goes to 10, 16 to 20 and -15 to -10.
        const double nearest = lines < 0 ? std::floor(lines + 0.5) : std::ceil(lines - 0.5);
        at = Truncate((offset + nearest * spacing) * 65536 + 0.5);
    };
    // A direction without lines keeps its coordinate.
    if (grid.has_lines(0)) snap(p[0], grid.offset_x, grid.spacing_x);
    if (grid.has_lines(1)) snap(p[1], grid.offset_y, grid.spacing_y);
}

// --- The settings file

namespace {

constexpr size_t kSize = 68;
constexpr int16_t kRecord = 1;

// The offsets are the format of the settings file, so moving one would misread settings already
// saved.
template <class Record, class Field>
constexpr void Visit(Record& g, Field field) {
    field(0, g.offset_x);
    field(4, g.offset_y);
    field(8, g.spacing_x);
    field(12, g.spacing_y);
    field(16, g.thickness);
    field(20, g.line_color);
    field(24, g.background_color);
    field(28, g.kind);
    field(30, g.units_x);
    field(32, g.units_y);
    field(34, g.units_thickness);
    field(36, g.transparent);
    field(37, g.perspective);
    field(38, g.persp_point1);
    field(42, g.persp_point2);
    field(46, g.persp_show_horizontal);
    field(47, g.persp_show_vertical);
    field(48, g.persp_show_horizon);
    field(50, g.persp_spacing);
    field(52, g.persp_horizontal_color);
    field(56, g.persp_vertical_color);
    field(60, g.reserved);
    field(62, g.persp_reset);
    field(64, g.reserved_words);
}
static_assert(FieldsFit<grid_def>(kSize, NumbersOf('GRST'), [](auto field) {
    grid_def g;
    Visit(g, field);
}));

} // namespace

void save_grid_settings() {
    std::array<uint8_t, kSize> record{};
    // The record starts zeroed, so bytes that no field covers are written as zero.
    Visit(std::as_const(global_grid_definition), FieldWriter{record.data()});
    WriteRecord('GRST', kRecord, record, "CurrentGrid");
}

void restore_grid_settings() {
    // Back to the defaults first, so that nothing set earlier survives where loading supplies no
    // value.
    global_grid_definition = {};
    LoadFields('GRST', kRecord, kSize, [](const FieldReader& field) { Visit(global_grid_definition, field); });
}

void canvas::SnapToGrid(Point* window_point, Fixed* picture_fixed, Fixed* snapped) const {
    Point from, to;
    _window_point_to_picture_fixed(*window_point, picture_fixed);
    // Takes the unsnapped point through the same conversion as the snapped one, so that from and
    // to differ only by what snapping did. picture_fixed ends up snapped, and snapped may be null.
    _picture_fixed_to_window_point(picture_fixed, &from);
    snap_point_to_grid(picture_fixed);
    if (snapped) std::copy_n(picture_fixed, 2, snapped);
    _picture_fixed_to_window_point(picture_fixed, &to);
    // Not along the lines of a grid that has them one way only: the way there and back rounds twice.
    if (global_grid_definition.has_lines(0) || to.h != from.h) window_point->h = to.h;
    if (global_grid_definition.has_lines(1) || to.v != from.v) window_point->v = to.v;
}
