/*
 * Scales the selected layers by separate factors across and down, or the whole document by one
 * factor, with a new resolution if one is given. Scaling does the geometry for both: it maps
 * places, sets the new rectangles, and resamples planes and masks. For layers, the dialog and the
 * script token both fill scaling_values and end in scale_selected. The document goes through
 * resize_the_image, where a factor of exactly 1 with a resolution changes that number alone and
 * touches no pixels. Tokens are recorded only after the work has succeeded.
 */
#include "Source/CanvasOps/Scale.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Events/EventQueue.h"
#include "Source/CanvasOps/Engines/Resample.h"
#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/MaskTransform.h"
#include "Source/CanvasOps/NewPlanes.h"
#include "Source/CanvasOps/OutlineDialog.h"
#include "Source/CanvasOps/Reshaping.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Distortion/Mosaic.h"
#include "Source/Document/Changes.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Shapes/ShapeAttributes.h"
#include "Source/Text/TextLayer.h"

namespace {

constexpr int16_t kScaling = 189, kResizing = 156;

// Where no wet paint is, its cells must mix as clear white ones. Left so, they would count as paint.
bool resize_wet_paint(const plane_work& work) {
    // ActivateTransparency works on the cells in place, so it gets a copy and the layer's own wet
    // plane stays as it was.
    picture_database copy;
    const Rect size{0, 0, static_cast<int16_t>(RectHeightOf(work.from_area)),
                    static_cast<int16_t>(RectWidthOf(work.from_area))};
    if (!picture_database::new_database(copy, work.to.owner(), size.right, size.bottom, 0, kPixelData, false, 0, 0) ||
        !copy.valid())
        return false;
    std::vector<uint32_t> row(size.right);
    for (int y = 0; y < size.bottom; ++y) {
        work.from->pb_get_extended(work.from_area.top + y, work.from_area.left, size.right, row.data());
        copy->pb_put(y, 0, size.right, row.data());
    }
    DigitalWet::ActivateTransparency(copy);
    if (resize_area(copy, size, work.to, work.to_area, true, work.progress) != kResized) return false;
    // The buffer was as wide as the source, and the new area may be wider.
    row.resize(RectWidthOf(work.to_area));
    for (int y = work.to_area.top; y < work.to_area.bottom; ++y) {
        work.to->pb_get(y, work.to_area.left, RectWidthOf(work.to_area), row.data());
        // Only cells that are exactly clear white go back to 0. A cell with anything in its top
        // byte keeps its value.
        std::ranges::replace(row, 0x00FFFFFFu, 0u);
        work.to->pb_put(y, work.to_area.left, RectWidthOf(work.to_area), row.data());
    }
    return true;
}

class Scaling : public Reshaping {
public:
    // Factors are ratios here, not per cent, and the shift is added after the scaling.
    Scaling(Place factors, Place centre, Place shift = {0, 0}) : factors(factors), centre(centre), shift(shift) {}
    Place Map(Place at) const override {
        // With a centre at 100, a factor of 2 and a shift of 5, a place at 110 goes to 100 + 20 +
        // 5 = 125.
        return {centre.x + (at.x - centre.x) * factors.x + shift.x, centre.y + (at.y - centre.y) * factors.y + shift.y};
    }
    bool KeepsTexts() const override { return true; }

private:
    // One number for two factors, chosen so that the area agrees: 4 across and 1 down count as 2.
    double Growth() const override { return std::sqrt(factors.x * factors.y); }
    Rect NewBounds(const Rect& r, const cruiser& of) const override {
        // Rounded to whole pixels, but at least one, so no layer vanishes: 3 at 0.1 gives
        // floor(0.8) = 0 and becomes 1.
        const auto scaled = [](int size, double factor) { return std::max(std::floor(size * factor + 0.5), 1.0); };
        const double width = scaled(RectWidthOf(r), factors.x), height = scaled(RectHeightOf(r), factors.y);
        // The document's page has to start at 0, 0, so its middle is half its new size. Layers
        // keep their size about their mapped middle.
        return rect_around(of.is_document ? Place{width / 2, height / 2} : Map(centre_of(r)), width, height);
    }
    bool Fill(const picture* source, const plane_work& work) override {
        if (source->digital_wet && work.plane == &picture::digital_wet_plane) return resize_wet_paint(work);
        // Overshoot would make pigment of nothing.
        const bool bicubic = source->kind != CruiserKind::WaterColor || work.plane == &picture::color_plane;
        return fill_by_cover(source, work, [bicubic](const plane_work& w) {
            return resize_area(w.from, w.from_area, w.to, w.to_area, bicubic, w.progress) == kResized;
        });
    }

    // A layer's pixels have come to lie on whole ones, a little beside the map, and its mask goes with them.
    bool RemakeMask(user_mask& mask, const Rect& from, const Rect& to, const cruiser& of, const Rect& before) override {
        // A layer 3 wide at 1.5 becomes floor(5.0) = 5 wide, where Map would say 4.5. The mask
        // therefore follows the step from the old rectangle to the new bounds, which must already
        // be set. Layers without pixels have no such rounding and use Map.
        const bool has_pixels = dynamic_cast<const picture*>(&of) && !EmptyRect(&before);
        return move_mask_values(mask, from, to,
                                [&](Place at) { return has_pixels ? resized_place(at, before, of.bounds) : Map(at); });
    }

    Place factors, centre, shift;
};

struct scaling_values {
    float x = 100, y = 100; // per cent
    int16_t right = 0, down = 0;
};
constexpr double kLeastPercent = 0.1, kMostPercent = 1000;
// The order counts: rec_scaling leaves out the shift by taking just the first two fields.
constexpr token_field kScalingValues[] = {
    {"xfactor",
     kFloatField,
     offsetof(scaling_values, x),
     0.0999,
     kMostPercent,
     {252, list_row::kSlider},
     false,
     "%7.2f"},
    {"yfactor",
     kFloatField,
     offsetof(scaling_values, y),
     0.0999,
     kMostPercent,
     {253, list_row::kSlider},
     false,
     "%7.2f"},
    {"right", kShortField, offsetof(scaling_values, right), INT16_MIN, INT16_MAX, {0, list_row::kNone}, true},
    {"down", kShortField, offsetof(scaling_values, down), INT16_MIN, INT16_MAX, {0, list_row::kNone}, true}};
struct new_size {
    double scale = 1;
    float resolution = 0; // per inch; 0 keeps it
};
// Nine significant digits are enough for a float to be read back exactly.
constexpr token_field kNewSize[] = {
    {"scale", kDoubleField, offsetof(new_size, scale), 0.01, 100, {231, list_row::kSlider}, false, "%8.5f"},
    {"resolution", kFloatField, offsetof(new_size, resolution), 0, 10000, {0, list_row::kNone}, true, "%.9g"}};

// Each replay swaps the two values, so the same item serves undo and redo in turn.
struct DocumentResolution : undo_item {
    float per_inch;

    explicit DocumentResolution(float per_inch) : per_inch(per_inch) {}
    void replay(undo_stack_entry& step, bool) override { std::swap(per_inch, step.canvas->resolution); }
};

bool set_resolution(canvas& doc, float per_inch) {
    // An unchanged resolution returns false and leaves no step of undo. The step is opened before
    // the document is touched.
    if (per_inch == doc.resolution || !init_other_undo(&doc, kUndoRecords, token_resize_image, false)) return false;
    // The exchange puts in the new value and hands the old one to the undo item.
    add_undo_item(std::make_unique<DocumentResolution>(std::exchange(doc.resolution, per_inch)));
    for (cruiser* item : with_members(&doc))
        if (auto* text = dynamic_cast<text_cruiser*>(item)) keep_text_size(text);
    done_with_undo();
    doc.dirty = true;
    note_change(Change::document);
    return true;
}

class ScaleDialog : public OutlineDialog {
public:
    // The size is the distance from the first pixel to the last, hence the - 1. It is kept at 1 or
    // more because Drag divides by it.
    ScaleDialog(UmbrEditArea& area, const Rect& r)
        : OutlineDialog(96, area),
          arrows(Dialog()), size{std::max(RectWidthOf(r) - 1.0, 1.0), std::max(RectHeightOf(r) - 1.0, 1.0)},
          centre{r.left + size[0] / 2, r.top + size[1] / 2} {
        if (!Dialog()) return;
        for (const int16_t field : {kAcross, kDown})
            arrows.TrapUpDownArrow(field, kLeastPercent, kMostPercent, 0.1);
        SetControlValue(kProportional, proportional);
        SetControlValue(kAboutCentre, about_centre);
        ShowFields();
        ShowOutline();
    }
    double percent[2] = {100, 100};
    // How far dragging has carried the middle. It stays 0 while scaling goes about the centre.
    Place Moved() const { return {centre[0] - first_centre[0], centre[1] - first_centre[1]}; }

private:
    enum Item : int16_t { kAcross = 3, kDown, kProportional, kAboutCentre, kFirstLabel, kLastLabel = 10 };
    // On which side of the middle each handle lies, across and down.
    static constexpr int kSides[8][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {0, -1}, {0, 1}, {1, 0}, {-1, 0}};

    void ShowFields() {
        PutDouble(kAcross, percent[0]);
        PutDouble(kDown, percent[1]);
        SelectDialogItemText(Dialog(), kAcross, 0, INT16_MAX);
    }
    void ShowOutline() {
        std::vector<Place> handles;
        // A handle lies half the scaled size from the middle, so the divisor is 200: a size of 100
        // at 150 per cent puts it 75 away. Drag looks its handle up in the same table, so the
        // handles must be pushed in the table's order.
        for (const auto& side : kSides)
            handles.push_back(
                {centre[0] + side[0] * size[0] * percent[0] / 200, centre[1] + side[1] * size[1] * percent[1] / 200});
        Show(handles);
    }
    void Drag(int handle, Place start) override {
        const auto& side = kSides[handle];
        const bool is_corner = side[0] && side[1];
        // At a corner the longer side leads: 100 across and 200 down gives 1, the axis down. At an
        // edge it is the axis along which that handle moves.
        const int leading = is_corner ? size[0] <= size[1] : side[1] != 0; // the axis that the other follows
        // Each move is reckoned from the state at the start of the drag, so errors do not add up.
        const double percent_before[2] = {percent[0], percent[1]}, centre_before[2] = {centre[0], centre[1]};
        Follow([&](Place at) {
            const double moved[2] = {at.x - start.x, at.y - start.y};
            const auto growth = [&](int axis) {
                // Pulling the right side of a layer of 100 by 10 adds 10 per cent. About the
                // centre the other side moves as well, so the same pull adds 20. The sign of side
                // makes an outward pull positive at each handle.
                return side[axis] * moved[axis] * (about_centre ? 200 : 100) / size[axis];
            };
            for (const int axis : {0, 1}) {
                const double grown = growth(proportional ? leading : axis);
                percent[axis] = percent_before[axis] + grown;
                // The middle moves by half the growth, which holds the opposite side still: 10 per
                // cent of 100 moves it 10 * 100 / 200 = 5. Where side is 0, an axis that grows
                // along with the other spreads evenly both ways.
                centre[axis] = centre_before[axis] + (about_centre ? 0 : side[axis] * grown * size[axis] / 200);
            }
            ShowOutline();
        });
        constexpr double kVanished = 5;
        for (double& value : percent)
            if (!is_corner) value = value < kLeastPercent ? kVanished : std::min(value, kMostPercent);
        ShowOutline();
        ShowFields();
    }
    DialogChoice OnEvent(int16_t item, const EventRecord& event) override {
        if (item == kProportional) SetControlValue(item, proportional = !proportional);
        if (item == kAboutCentre) SetControlValue(item, about_centre = !about_centre);
        if (item >= kFirstLabel && item <= kLastLabel)
            SelectDialogItemText(Dialog(), (item - kFirstLabel) % 2 ? kDown : kAcross, 0, INT16_MAX);
        if (item != kAcross && item != kDown) return DialogChoice::None;
        arrows.HandleEvent(item, event);
        const int axis = item == kDown;
        // The outline and the other field change only when the typed text is accepted as a number.
        if (!TypedNumber(item, kLeastPercent, kMostPercent, &percent[axis])) return DialogChoice::None;
        // The other axis takes the same percentage, in the field and in the stored value at once,
        // so the two cannot drift apart.
        if (proportional) PutDouble(axis ? kAcross : kDown, percent[!axis] = percent[axis]);
        ShowOutline();
        return DialogChoice::None;
    }
    // Both fields are read again with their limits, so what counts in the end is the text in them.
    bool OnOk() override {
        return GetDoubleIText(GetHandle(kAcross), &percent[0], kLeastPercent, kMostPercent, true) &&
               GetDoubleIText(GetHandle(kDown), &percent[1], kLeastPercent, kMostPercent, true);
    }

    EditControlHelper arrows;
    double size[2], centre[2];
    const double first_centre[2] = {centre[0], centre[1]};
    bool proportional = true, about_centre = true;
};

void rec_scaling(const scaling_values& values, session_channel* channel = nullptr) {
    const std::span all(kScalingValues);
    // Without a shift the token holds the two factors alone.
    const bool moves = values.right || values.down;
    rec_fields(token_scale_selection, moves ? all : all.first(2), &values, false, channel);
}

bool scale_selected(const scaling_values& values) {
    canvas* doc = canvas::main_buffer;
    // Written as a negated test so that NaN is refused too.
    if (!doc || !(values.x > 0 && values.y > 0)) return false;
    // The centre must be counted as in CMDScale, which reckons its shift against this one.
    Scaling scaling({values.x / 100.0, values.y / 100.0}, centre_of_selected(*doc, Counted::shapes_and_groups),
                    {static_cast<double>(values.right), static_cast<double>(values.down)});
    if (!reshape_selected(*doc, scaling, token_scale_selection, kScaling)) return false;
    rec_scaling(values);
    return true;
}

// How far layers that are scaled about one place must move for their middle to come to another.
int16_t shift_to(double wanted, double middle, double about, double percent) {
    // A middle at 60 scaled to 200 per cent about 50 lands at 70. To bring it to 65 the shift is
    // 65 - 50 - 20 = -5.
    return RoundHalfUp<int16_t>(wanted - about - (middle - about) * percent / 100);
}

} // namespace

layer* scale_picture(layer* source, double x_factor, double y_factor) {
    const ProgressScope progress(kScaling);
    // Takes ratios, while perform_scale below takes per cent.
    return Scaling({x_factor, y_factor}, centre_of(source->bounds)).Planes(*source);
}

bool perform_scale(double x_percent, double y_percent) {
    return scale_selected({static_cast<float>(x_percent), static_cast<float>(y_percent)});
}

bool resize_the_image(double scale, float resolution) {
    canvas* doc = canvas::main_buffer;
    const new_size wanted{scale, resolution};
    // Same pixels, new resolution: this has its own small step of undo and skips the reshaping
    // altogether.
    if (doc && !doc->frame_stack && scale == 1 && resolution > 0) {
        if (!set_resolution(*doc, resolution)) return false;
        rec_fields(token_resize_image, kNewSize, &wanted);
        return true;
    }
    // 0.5 is the least that still rounds to one pixel. The negated comparison also turns away NaN.
    if (!doc || doc->frame_stack || !(std::min(doc->height, doc->width) * scale >= 0.5)) return false;
    // A side below kLargestSide + 0.5 still rounds down to the largest one allowed.
    if (std::max(doc->height, doc->width) * scale >= kLargestSide + 0.5) return stop_alert(kTooLargeMessage), false;
    const auto work = [&] {
        const auto must_commit = [](const cruiser* item) {
            return is_reference_layer(item) || (item->kind == CruiserKind::Plugin && item->level == 1);
        };
        if (!commit_layers_dialog(must_commit)) return false;
        // Copied before the reshaping, since the mosaic tiles need both the old size and the new
        // one.
        const Rect page = doc->bounds;
        GeometryChange change(*doc);
        Scaling scaling({scale, scale}, {0, 0});
        if (!reshape_document(change, *doc, scaling, token_resize_image, kResizing)) return false;
        // Set before the loop below, so the text layers are handled with the new resolution in
        // place. 0 keeps the old one.
        if (resolution > 0) doc->resolution = resolution;
        for (cruiser* item : with_members(doc)) {
            if (auto* text = dynamic_cast<text_cruiser*>(item)) keep_text_size(text);
            pf_resize(item, {});
        }
        resize_mosaic_tiles(doc, page.bottom, page.right, doc->height, doc->width);
        // The bounds are opened to the whole page before retrace_marquee and then take what it
        // returns. This has to come before the selection is removed.
        doc->selection_bounds = doc->bounds; // its edge has spread
        doc->selection_bounds = retrace_marquee(doc);
        doc->rect_selection = false; // Reselect would fill up to the end of that edge
        do_selection_remove(doc);
        change.Finish();
        return true;
    };
    // Recording is paused until this if statement ends, so the token below is the only one this
    // function records for the resize.
    if (const RecordingPause pause; !all_or_nothing(*doc, L"Resize", work)) return false;
    rec_fields(token_resize_image, kNewSize, &wanted);
    return true;
}

bool proc_scale_selection(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    scaling_values values;
    // Parsing is handled apart so that rec_scaling can choose the fields, and a script without a
    // shift does not gain one.
    if (mode == kParseMode) {
        if (!parse_fields(kScalingValues, &values, cursor)) return false;
        rec_scaling(values, channel);
        return true;
    }
    if (!handle_fields(token_scale_selection, kScalingValues, &values, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    // When playback is mapped, only the shift is converted, as it is a distance. Percentages hold
    // at each size.
    if (const playback_state& state = played_state(cursor); state.mapping) {
        xform_delta_x(&state, &values.right);
        xform_delta_y(&state, &values.down);
    }
    scale_selected(values);
    return true;
}

bool proc_resize_image(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    new_size read;
    if (!handle_fields(token_resize_image, kNewSize, &read, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) resize_the_image(read.scale, read.resolution);
    return true;
}

void CMDScale(const CMDParams&) {
    if (!UmbrEditArea::GetCurrent()) return;
    reshape_after_dialog(*canvas::main_buffer, L"Scale", true, [] {
        // The dialog scales about the middle of the whole rectangle, but scale_selected about this
        // place, and the two can differ. The shift makes up for it, and for what dragging moved.
        const Place about = centre_of_selected(*canvas::main_buffer, Counted::shapes_and_groups);
        const Rect all = selected_floaters_rect();
        const Place middle = centre_of(all);
        scaling_values values;
        {
            // The dialog lives in its own block, so it is gone before the layers are scaled.
            ScaleDialog asking(*UmbrEditArea::GetCurrent(), all);
            if (!asking.Run()) return false;
            const auto& percent = asking.percent;
            const Place moved = asking.Moved();
            values = {static_cast<float>(percent[0]), static_cast<float>(percent[1]),
                      shift_to(middle.x + moved.x, middle.x, about.x, percent[0]),
                      shift_to(middle.y + moved.y, middle.y, about.y, percent[1])};
        }
        return scale_selected(values);
    });
    set_last_effect(CMDScale);
}
