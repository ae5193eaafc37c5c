// The cards of the golden-ratio grid, the layout grid and the perspective grid, with their presets.
#include "Source/Dialogs/DialogSliders.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/GoldenGrid.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/GridPalettes.h"
#include "Source/DocumentView/Overlays/LayoutGrid.h"
#include "Source/DocumentView/Overlays/PresetStore.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/Lists/Selectors.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/SettingsRecords.h"

#include <numbers>

namespace {

using namespace UpdateCategory;

// Without a current edit area there is nothing to redraw.
void force_redraw() {
    if (UmbrEditArea* area = UmbrEditArea::GetCurrent()) area->Invalidate();
}

// --- Settings as sliders show them

constexpr double kHalfTurn = 205888;

Fixed from_count(int count) { return count * kFixedOne; }
// Adding half before the shift rounds to the nearest whole number: 2.5 becomes 3 and 2.4 becomes
// 2.
int16_t to_count(Fixed value) { return static_cast<int16_t>((value + kFixedOne / 2) >> 16); }
// A slider shows 100 percent as 1.0, so 50 percent becomes 32768. Negative percentages become 0,
// and the upper limit keeps the result within the range of a Fixed.
Fixed from_percent(double percent) {
    return static_cast<Fixed>(std::clamp(percent, 0.0, 30000.0) / 100 * kFixedOne + 0.5);
}
double to_percent(Fixed value) { return value * 100.0 / kFixedOne; }
// Grids keep angles in radians, while sliders have kHalfTurn for pi, so a quarter turn shows as
// 102944. Both directions pass through grid_angle.
Fixed from_angle(double angle) { return static_cast<Fixed>(grid_angle(angle) * kHalfTurn / std::numbers::pi); }
double to_angle(Fixed value) { return grid_angle(value * std::numbers::pi / kHalfTurn); }

// --- The records of presets

using Golden = GoldenGridParam;

// Calls field with the byte offset and the member for each part of a preset record, and returns
// the size of the record. The same list serves to measure, check, pack and unpack, so the four
// cannot drift apart. The offsets are the stored format: moving one would make existing presets
// read wrongly. The on flag is not part of the record, so a preset does not switch the grid on or
// off.
template <class Grid, class Field>
requires std::same_as<std::remove_const_t<Grid>, Golden>
constexpr size_t VisitPreset(Grid& g, Field field) {
    field(0, g.orientation);
    field(2, g.size);
    field(10, g.angle);
    field(18, g.show_grid);
    field(20, g.grid_color);
    field(24, g.show_spiral);
    field(26, g.spiral_color);
    field(30, g.show_axis);
    field(32, g.axis_color);
    field(36, g.position_x);
    field(44, g.position_y);
    field(52, g.opacity);
    field(54, g.levels);
    return 56;
}

using Layout = LayoutGridParam;

// The same scheme as for the golden grid, with on left out here too. The test ignores const, so
// that one list takes a const grid for packing and a changeable one for unpacking.
template <class Grid, class Field>
requires std::same_as<std::remove_const_t<Grid>, Layout>
constexpr size_t VisitPreset(Grid& g, Field field) {
    field(0, g.mode);
    field(2, g.columns);
    field(4, g.rows);
    field(6, g.equal_sizes);
    field(8, g.height_size);
    field(16, g.width_size);
    field(24, g.position_x);
    field(32, g.position_y);
    field(40, g.angle);
    field(48, g.show_lines);
    field(50, g.lines_color);
    field(54, g.show_divisions);
    field(56, g.divisions_color);
    field(60, g.opacity);
    return 62;
}

// Those of the perspective grid have 32 bits for everything.
template <class Grid, class Field>
requires std::same_as<std::remove_const_t<Grid>, grid_def>
constexpr size_t VisitPreset(Grid& g, Field field) {
    size_t offset = 0;
    // Passes field a 32-bit copy instead of the member, whose own type may be narrower. Packing
    // visits a const grid and stops there; for a changeable grid the copy is written back, which
    // is how unpacking reaches the member.
    const auto wide = [&](auto& value) {
        auto stored = static_cast<int32_t>(value);
        // Hands over the old offset and moves on by four bytes, so the nine values lie at 0, 4, 8
        // and so on up to 32 and the size comes to 36.
        field(std::exchange(offset, offset + sizeof stored), stored);
        if constexpr (!std::is_const_v<Grid>) value = static_cast<std::remove_reference_t<decltype(value)>>(stored);
    };
    wide(g.persp_point1.h), wide(g.persp_point1.v), wide(g.persp_point2.h), wide(g.persp_point2.v);
    wide(g.persp_show_horizontal), wide(g.persp_show_vertical), wide(g.persp_spacing);
    wide(g.persp_horizontal_color), wide(g.persp_vertical_color);
    return offset;
}

// Visits with a function that does nothing, just for the size that comes back.
template <class Grid>
constexpr size_t preset_size(const Grid& grid) {
    return VisitPreset(grid, [](size_t, const auto&) {});
}

// Hands FieldsFit the size, the numbers of the record type and a way to visit the fields, all of
// it at compile time.
template <class Grid>
constexpr bool preset_fits(const Grid& grid, OSType type) {
    return FieldsFit(preset_size(grid), NumbersOf(type), [&](auto field) { VisitPreset(grid, field); });
}
// The build stops here if an offset or a member type no longer agrees with its record type.
static_assert(preset_fits(Golden{}, 'GGPS') && preset_fits(Layout{}, 'LGPS') && preset_fits(grid_def{}, 'PGPS'));

// The vector starts zeroed, so bytes between fields stay zero and equal settings give equal
// records. Edit relies on that when it compares.
template <class Grid>
std::vector<uint8_t> pack_preset(const Grid& grid) {
    std::vector<uint8_t> record(preset_size(grid));
    VisitPreset(grid, FieldWriter{record.data()});
    return record;
}

// Only the start of the record is passed on, so it must hold at least preset_size(grid) bytes.
template <class Grid>
void unpack_preset(std::span<const uint8_t> record, Grid& grid) {
    VisitPreset(grid, FieldReader{record.data()});
}

// --- A card, said as tables

template <class Grid>
struct GridCard {
    // One slider row. get and set translate between the grid's own unit and the Fixed that the
    // control shows.
    struct Slider {
        const char* function;
        int16_t category;
        Fixed (*get)(const Grid&);
        void (*set)(Grid&, Fixed);
        // The control is given the address of this value in AddRows, so the vector of sliders must
        // not grow or move afterwards.
        Fixed value = 0;
    };
    struct Switch {
        const char* function;
        int16_t category;
        bool (*get)(const Grid&);
        void (*set)(Grid&, bool);
    };
    // One colour selector, with the flag that shows the lines it colours; while that flag is off
    // the selector is dimmed.
    struct Colour {
        const char* name;
        int16_t category;
        uint32_t Grid::*colour;
        bool Grid::*shown;
    };

    // Says which grid of a canvas the card edits, so that the same code can work on whichever
    // document is current.
    Grid canvas::*of_document;
    const char* name; // as its functions have it
    const char* enable_function;
    int16_t enable_category;
    std::vector<int16_t> other_categories; // dimmed with the rest
    std::vector<Slider> sliders;
    std::vector<Switch> switches;
    std::vector<Colour> colours;
    PresetPopup presets;

    Grid& Active() const {
        static Grid without_document;
        const UmbrEditArea* area = UmbrEditArea::GetCurrent();
        return area ? area->GetCanvas()->*of_document : without_document;
    }

    // A change that changes nothing leaves the document clean and the preset chosen.
    template <typename Change>
    void Edit(Change change, bool leaves_preset = true, const Slider* dragged = nullptr) {
        Grid& grid = Active();
        // The flag is compared beside the record because the record does not contain it.
        const std::pair before(pack_preset(grid), grid.on);
        change(grid);
        const bool changed = before != std::pair(pack_preset(grid), grid.on);
        if (changed && canvas::main_buffer) canvas::main_buffer->dirty = true;
        // Shown even when nothing changed, so that a control whose value was rounded away goes
        // back to what the grid holds. leaves_preset means that the edit departs from the chosen
        // preset; switching the grid on or off and loading a preset pass false and keep the
        // choice.
        Show(changed && leaves_preset, dragged);
    }

    void Enable(bool on) {
        Edit([=](Grid& grid) { grid.on = on; }, false);
    }

    // Brings every control of the card in line with the active grid and redraws. It changes no
    // setting, so it can be called at any time, also without a document.
    void Show(bool deselect_preset, const Slider* dragged = nullptr) {
        const Grid& grid = Active();
        const bool open = UmbrEditArea::GetCurrent(), live = open && grid.on;
        // The switch itself needs only an open document, as it must stay usable while the grid is
        // off; the other controls need the grid on as well.
        enable_disable_objects_in_updt_cat(open, enable_category, false);
        update_bool_dispatcher(enable_category, grid.on, false);
        for (const int16_t category : other_categories)
            enable_disable_objects_in_updt_cat(live, category, false);
        for (Slider& slider : sliders) {
            enable_disable_objects_in_updt_cat(live, slider.category, false);
            // The slider under the hand keeps its own value. Otherwise levels dragged to 2.4 would
            // be stored as 2 and the slider would jump back to 2.0 during the drag.
            if (&slider != dragged) slider.value = slider.get(grid);
            update_fixed_dispatcher(slider.category, slider.value, dragged);
        }
        for (const Switch& one : switches) {
            enable_disable_objects_in_updt_cat(live, one.category, false);
            update_bool_dispatcher(one.category, one.get(grid), false);
        }
        for (const Colour& one : colours) {
            // A colour also needs its own lines to be shown.
            enable_disable_objects_in_updt_cat(live && grid.*one.shown, one.category, false);
            update_void_dispatcher(one.category, false);
        }
        // Settled at compile time, so a grid type without an orientation leaves this out.
        if constexpr (requires { grid.orientation; })
            update_short_dispatcher(GoldenOrientationUpdate, grid.orientation, false);
        if (deselect_preset) presets.Deselect();
        force_redraw();
    }

    // The functions registered here keep this and references to the rows, so the card must outlive
    // the table and its vectors must stay as they are.
    void AddRows(ControlTables& t) {
        // A call that says on or off is obeyed; one that says neither toggles.
        t.special(enable_function, [this](const ControlCall& call) { Enable(call.onOff().value_or(!Active().on)); });
        for (Slider& row : sliders) {
            t.fixed(row.function, [&, this](Fixed value) { Edit([&](Grid& grid) { row.set(grid, value); }); });
            // While dragging, the control has already written row.value. The row is passed on to
            // Show, which then leaves that value alone.
            t.slider(
                row.function, [&, this] { Edit([&](Grid& grid) { row.set(grid, row.value); }, true, &row); },
                [&](slider* control) { control->value = &row.value; });
        }
        for (const Switch& row : switches)
            t.onOff(row.function, [&, this](bool on) { Edit([&](Grid& grid) { row.set(grid, on); }); });
        for (const Colour& row : colours)
            add_colour_selector_row(
                t, row.name, [&, this] { return Active().*row.colour; },
                [&, this](uint32_t colour) { Edit([&](Grid& grid) { grid.*row.colour = colour; }); });
        // Gives the popup the record of a grid with default settings, a way to get the current
        // record and a way to apply one. Applying goes through Edit, so it marks the document as
        // changed only if the settings differ.
        presets.AddRows(
            t, name, pack_preset(Grid{}), [this] { return pack_preset(Active()); },
            [this](std::span<const uint8_t> record) { Edit([=](Grid& grid) { unpack_preset(record, grid); }, false); });
        t.atStart([this] { Show(true); });
    }
};

// The member is a template argument and not a captured value, because only lambdas without
// captures convert to the plain function pointers of a Switch.
template <class Grid, bool Grid::*Shown>
typename GridCard<Grid>::Switch plain_switch(const char* function, int16_t category) {
    return {function, category, [](const Grid& g) { return g.*Shown; }, [](Grid& g, bool on) { g.*Shown = on; }};
}

template <class Grid>
typename GridCard<Grid>::Slider angle_slider(const char* function, int16_t category) {
    return {function, category, [](const Grid& g) { return from_angle(g.angle); },
            [](Grid& g, Fixed v) { g.angle = to_angle(v); }};
}

// Opacity is kept as a whole percentage while the slider runs in fractions: 0.5 is 32768, times
// 100 is 3276800, and to_count makes that 50.
template <class Grid>
typename GridCard<Grid>::Slider opacity_slider(const char* function, int16_t category) {
    return {function, category, [](const Grid& g) { return from_percent(g.opacity); },
            [](Grid& g, Fixed v) { g.opacity = to_count(v * 100); }};
}

// The values follow the order of the members of GridCard. The orientation is listed only among the
// categories to dim, as its choice row is added in add_grid_controls.
GridCard<Golden> golden_card{
    &canvas::golden_grid,
    "Golden",
    "Enable Golden Section",
    EnableGoldenSection,
    {GoldenPresetsPopup, GoldenAddPreset, GoldenDeletePreset, GoldenOrientationUpdate},
    {{"Set Golden Size", GoldenSize, [](const Golden& g) { return from_percent(g.size); },
      [](Golden& g, Fixed v) { g.size = to_percent(v); }},
     {"Set Golden Levels", GoldenLevels, [](const Golden& g) { return from_count(g.levels); },
      [](Golden& g, Fixed v) { g.levels = to_count(v); }},
     angle_slider<Golden>("Set Golden Angle", GoldenAngle),
     opacity_slider<Golden>("Set Golden Opacity", GoldenOpacity)},
    {plain_switch<Golden, &Golden::show_grid>("Enable Golden Grid", EnableGoldenGridUpdate),
     plain_switch<Golden, &Golden::show_spiral>("Enable Golden Spiral", EnableGoldenSpiralUpdate),
     plain_switch<Golden, &Golden::show_axis>("Enable Golden Axis", EnableGoldenAxisUpdate)},
    {{"Golden Grid", GoldenGrid, &Golden::grid_color, &Golden::show_grid},
     {"Golden Spiral", GoldenSpiral, &Golden::spiral_color, &Golden::show_spiral},
     {"Golden Axis", GoldenAxis, &Golden::axis_color, &Golden::show_axis}},
    {'GGPS', GoldenPresetsPopup}};

// The mode of a layout grid says whether it has as many rows as columns.
GridCard<Layout> layout_card{
    &canvas::layout_grid,
    "Layout Grid",
    "Enable Layout Grid",
    EnableLayoutGrid,
    {LayoutGridPresetsPopup, LayoutGridAddPreset, LayoutGridDeletePreset},
    {{"Set Layout Grid Vertical", LayoutGridVertical, [](const Layout& g) { return from_count(g.columns); },
      [](Layout& g, Fixed v) { g.columns = to_count(v), g.rows = g.mode ? g.columns : g.rows; }},
     {"Set Layout Grid Horizontal", LayoutGridHorizontal,
      [](const Layout& g) { return from_count(g.mode ? g.columns : g.rows); },
      [](Layout& g, Fixed v) { g.rows = to_count(v), g.columns = g.mode ? g.rows : g.columns; }},
     {"Set Layout Grid Size Vertical", LayoutGridSizeVertical,
      [](const Layout& g) { return from_percent(g.height_size); },
      [](Layout& g, Fixed v) {
          // With equal sizes either slider sets both, so a height of 20 percent makes the width 20
          // too. The height is assigned first, since the second assignment reads it.
          g.height_size = to_percent(v), g.width_size = g.equal_sizes ? g.height_size : g.width_size;
      }},
     {"Set Layout Grid Size Horizontal", LayoutGridSizeHorizontal,
      [](const Layout& g) { return from_percent(g.equal_sizes ? g.height_size : g.width_size); },
      [](Layout& g, Fixed v) {
          // The mirror image of the slider above: here the width is assigned first and the height
          // follows.
          g.width_size = to_percent(v), g.height_size = g.equal_sizes ? g.width_size : g.height_size;
      }},
     angle_slider<Layout>("Set Layout Grid Angle", LayoutGridAngle),
     opacity_slider<Layout>("Set Layout Grid Opacity", LayoutGridOpacity)},
    {plain_switch<Layout, &Layout::show_lines>("Enable Layout Grid Vertical", EnableLayoutGridVerticalUpdate),
     plain_switch<Layout, &Layout::show_divisions>("Enable Layout Grid Horizontal", EnableLayoutGridHorizontalUpdate),
     {"Layout Grid Sync", LayoutGridSyncUpdate, [](const Layout& g) { return g.mode != 0; },
      [](Layout& g, bool on) { g.mode = on, g.rows = on ? g.columns : g.rows; }},
     {"Layout Grid Size Sync", LayoutGridSizeSyncUpdate, [](const Layout& g) { return g.equal_sizes; },
      [](Layout& g, bool on) { g.equal_sizes = on, g.width_size = on ? g.height_size : g.width_size; }}},
    {{"Layout Grid Vertical Color", LayoutGridVerticalColor, &Layout::lines_color, &Layout::show_lines},
     {"Layout Grid Horizontal Color", LayoutGridHorizontalColor, &Layout::divisions_color, &Layout::show_divisions}},
    {'LGPS', LayoutGridPresetsPopup}};

// The perspective grid belongs to the program and not to a document, so it has its own rows and
// functions instead of a GridCard, and changing it marks no document as changed.
PresetPopup perspective_presets('PGPS', GridPresetsPopup);
// The spacing slider points at this; PB_update_grid_controls refills it from the grid.
Fixed g_GridSpacingSliderValue = 0;

void add_perspective_rows(ControlTables& t) {
    // A reference to a global, so the functions below may go on using it after this one has
    // returned.
    grid_def& grid = global_grid_definition;
    const auto set_spacing = [&](Fixed value) { grid.persp_spacing = to_count(value), PB_update_grid_controls(); };
    t.fixed("Perspective Grid Spacing", set_spacing);
    // set_spacing is a local object and has to be copied into the function, which runs long after
    // this one has returned.
    t.slider(
        "Perspective Grid Spacing", [=] { set_spacing(g_GridSpacingSliderValue); },
        [](slider* control) { control->value = &g_GridSpacingSliderValue; });
    t.button("Toggle Perspective Grid", toggle_perspective_grid);
    t.button("Toggle Show Vertical Grid", [&] { grid.persp_show_vertical ^= true, PB_update_grid_controls(); });
    t.button("Toggle Show Horizontal Grid", [&] { grid.persp_show_horizontal ^= true, PB_update_grid_controls(); });
    // Only leaves a mark in the grid; no point is moved here.
    t.button("Reset Grid Position", [&] { grid.persp_reset = 1, PB_update_grid_controls(); });
    t.button("Reset Perspective Grid", [&] {
        // A freshly made grid_def supplies the defaults. The vanishing points and the fields of
        // the plain grid keep their values.
        const grid_def usual;
        grid.persp_horizontal_color = usual.persp_horizontal_color;
        grid.persp_vertical_color = usual.persp_vertical_color;
        grid.persp_show_horizontal = grid.persp_show_vertical = true;
        grid.persp_spacing = usual.persp_spacing;
        PB_update_grid_controls();
    });
    // Each function copies the pointer to its colour, because the list of pairs is gone after the
    // loop.
    for (const auto& [name, colour] : {std::pair("Grid Vertical Color", &grid.persp_vertical_color),
                                       std::pair("Grid Horizontal Color", &grid.persp_horizontal_color)})
        add_colour_selector_row(
            t, name, [stored = colour] { return *stored; },
            [stored = colour](uint32_t chosen) { *stored = chosen, PB_update_grid_controls(); });
    perspective_presets.AddRows(
        t, "Grid", pack_preset(grid_def{}), [&] { return pack_preset(grid); },
        [&](std::span<const uint8_t> record) {
            unpack_preset(record, grid);
            PB_update_grid_controls();
        });
    t.atStart(PB_update_grid_controls);
}

} // namespace

// Goes through Enable, so the document is marked as changed and the card is shown anew.
void toggle_enable_golden_grid() { golden_card.Enable(!golden_card.Active().on); }
void toggle_enable_layout_grid() { layout_card.Enable(!layout_card.Active().on); }
void update_golden_grid_controls(bool deselect_preset) { golden_card.Show(deselect_preset); }
void update_layout_grid_controls(bool deselect_preset) { layout_card.Show(deselect_preset); }

// The counterpart of GridCard::Show for the perspective grid, to be called after each change to
// it. It has no say over the preset: every call deselects it.
void PB_update_grid_controls() {
    const grid_def& grid = global_grid_definition;
    update_bool_dispatcher(ShowHorizontalGrid, grid.persp_show_horizontal, false);
    update_bool_dispatcher(ShowVerticalGrid, grid.persp_show_vertical, false);
    // The assignment refreshes the slider's own value and sends the same number to the control.
    update_fixed_dispatcher(PerspectiveGridSpacing, g_GridSpacingSliderValue = from_count(grid.persp_spacing), false);
    update_void_dispatcher(GridVerticalColor, false);
    update_void_dispatcher(GridHorizontalColor, false);
    perspective_presets.Deselect();
    force_redraw();
}

void init_perspective_grid_palette() {
    perspective_presets.List();
    PB_update_grid_controls();
}

void list_grid_presets() {
    for (PresetPopup* popup : {&golden_card.presets, &layout_card.presets, &perspective_presets})
        popup->List();
}

// Registers the controls of all three grids and has their preset lists filled at the start.
void add_grid_controls(ControlTables& t) {
    golden_card.AddRows(t);
    t.choice("Golden Orientation", [](int16_t chosen) {
        // Through Edit like the card's own rows, so choosing the orientation already in use
        // changes nothing in the document.
        golden_card.Edit([=](Golden& grid) { grid.orientation = static_cast<int8_t>(chosen); });
    });
    layout_card.AddRows(t);
    add_perspective_rows(t);
    t.atStart(list_grid_presets);
}
