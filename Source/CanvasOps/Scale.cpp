#include "Source/CanvasOps/Scale.h"

#include "Platform/Controls/Controls.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Events/EventQueue.h"
#include "Source/CanvasOps/Engines/Resample.h"
#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/NewPlanes.h"
#include "Source/CanvasOps/OutlineDialog.h"
#include "Source/CanvasOps/Reshaping.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Distortion/Mosaic.h"
#include "Source/Document/Changes.h"
#include "Source/Document/LayerPixels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Shapes/Shape.h"
#include "Source/Shell/Commands/CommandHandlers.h"
#include "Source/Shell/Commands/LastEffect.h"
#include "Source/Text/TextLayer.h"
#include "Source/WetMedia/DigitalWet.h"

namespace {

constexpr int16_t kScaling = 189, kResizing = 156;

// Where no wet paint is, its cells must mix as clear white ones.
bool resize_wet_paint(const plane_work& work) {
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
    return resize_area(copy, size, work.to, work.to_area, true, false, work.progress) == kResized;
}

class Scaling : public Reshaping {
public:
    Scaling(Place factors, Place centre) : factors(factors), centre(centre) {}
    Place Map(Place at) const override {
        return {centre.x + (at.x - centre.x) * factors.x, centre.y + (at.y - centre.y) * factors.y};
    }

private:
    Rect NewBounds(const Rect& r, const cruiser& of) const override {
        const auto scaled = [](int size, double factor) { return std::max(std::floor(size * factor + 0.5), 1.0); };
        const double width = scaled(RectWidthOf(r), factors.x), height = scaled(RectHeightOf(r), factors.y);
        return rect_around(of.is_document ? Place{width / 2, height / 2} : Map(centre_of(r)), width, height);
    }
    bool Fill(const picture* source, const plane_work& work) override {
        if (source && source->digital_wet && work.plane == &picture::digital_wet_plane) return resize_wet_paint(work);
        // Overshoot would make pigment of nothing.
        const bool bicubic = !source || source->kind != CruiserKind::WaterColor || work.plane == &picture::color_plane;
        return fill_by_cover(source, work, [bicubic](const plane_work& w) {
            return resize_area(w.from, w.from_area, w.to, w.to_area, bicubic, false, w.progress) == kResized;
        });
    }

    Place factors, centre;
};

struct percentages {
    float x = 100, y = 100;
};
constexpr double kLeastPercent = 0.1, kMostPercent = 1000;
constexpr token_field kPercentages[] = {
    {"xfactor", kFloatField, offsetof(percentages, x), 0.0999, kMostPercent, {252, list_row::kSlider}, false, "%7.2f"},
    {"yfactor", kFloatField, offsetof(percentages, y), 0.0999, kMostPercent, {253, list_row::kSlider}, false, "%7.2f"}};
struct new_size {
    double scale = 1;
    float resolution = 0; // per inch; 0 keeps it
};
constexpr token_field kNewSize[] = {
    {"scale", kDoubleField, offsetof(new_size, scale), 0.01, 100, {231, list_row::kSlider}, false, "%8.5f"},
    {"resolution", kFloatField, offsetof(new_size, resolution), 0, 10000, {0, list_row::kNone}, true, "%.9g"}};

struct DocumentResolution : undo_item {
    float per_inch;

    explicit DocumentResolution(float per_inch) : per_inch(per_inch) {}
    void replay(undo_stack_entry& step, bool) override { std::swap(per_inch, step.canvas->resolution); }
};

bool set_resolution(canvas& doc, float per_inch) {
    if (per_inch == doc.resolution || !init_other_undo(&doc, kUndoRecords, token_resize_image, false)) return false;
    add_undo_item(std::make_unique<DocumentResolution>(std::exchange(doc.resolution, per_inch)));
    for (cruiser* item : with_members(&doc))
        if (auto* text = dynamic_cast<text_cruiser*>(item)) resize_text(text, 1);
    done_with_undo();
    doc.dirty = true;
    note_change(Change::document);
    return true;
}

class ScaleDialog : public OutlineDialog {
public:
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

private:
    enum Item : int16_t { kAcross = 3, kDown, kProportional, kAboutCentre, kFirstLabel, kLastLabel = 10 };
    // On which side of the middle each handle lies, across and down.
    static constexpr int kSides[8][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {0, -1}, {0, 1}, {1, 0}, {-1, 0}};

    void ShowFields() {
        ShowNumber(kAcross, percent[0]);
        ShowNumber(kDown, percent[1]);
        SelectDialogItemText(Dialog(), kAcross, 0, INT16_MAX);
    }
    void ShowOutline() {
        std::vector<Place> handles;
        for (const auto& side : kSides)
            handles.push_back(
                {centre[0] + side[0] * size[0] * percent[0] / 200, centre[1] + side[1] * size[1] * percent[1] / 200});
        Show(handles);
    }
    void Drag(int handle, Place start) override {
        const auto& side = kSides[handle];
        const bool is_corner = side[0] && side[1];
        const int leading = is_corner ? size[0] <= size[1] : side[1] != 0; // the axis that the other follows
        const double percent_before[2] = {percent[0], percent[1]}, centre_before[2] = {centre[0], centre[1]};
        Follow([&](Place at) {
            const double moved[2] = {at.x - start.x, at.y - start.y};
            const auto growth = [&](int axis) {
                return side[axis] * moved[axis] * (about_centre ? 200 : 100) / size[axis];
            };
            for (const int axis : {0, 1}) {
                const double grown = growth(proportional ? leading : axis);
                percent[axis] = percent_before[axis] + grown;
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
        if (!TypedNumber(item, kLeastPercent, kMostPercent, &percent[axis])) return DialogChoice::None;
        if (proportional) ShowNumber(axis ? kAcross : kDown, percent[!axis] = percent[axis]);
        ShowOutline();
        return DialogChoice::None;
    }
    bool OnOk() override {
        return GetDoubleIText(GetHandle(kAcross), &percent[0], kLeastPercent, kMostPercent, true) &&
               GetDoubleIText(GetHandle(kDown), &percent[1], kLeastPercent, kMostPercent, true);
    }

    EditControlHelper arrows;
    double size[2], centre[2];
    bool proportional = true, about_centre = true;
};

} // namespace

layer* scale_picture(layer* source, double x_factor, double y_factor) {
    const ProgressScope progress(kScaling);
    return Scaling({x_factor, y_factor}, centre_of(source->bounds)).Planes(*source);
}

bool perform_scale(double x_percent, double y_percent) {
    canvas* doc = canvas::main_buffer;
    const percentages values{static_cast<float>(x_percent), static_cast<float>(y_percent)};
    if (!doc || !(values.x > 0 && values.y > 0)) return false;
    Scaling scaling({values.x / 100.0, values.y / 100.0}, centre_of_selected(*doc, false));
    if (!reshape_selected(*doc, scaling, token_scale_selection, kScaling)) return false;
    rec_fields(token_scale_selection, kPercentages, &values);
    return true;
}

bool resize_the_image(double scale, float resolution) {
    canvas* doc = canvas::main_buffer;
    const new_size wanted{scale, resolution};
    if (doc && !doc->frame_stack && scale == 1 && resolution > 0) {
        if (!set_resolution(*doc, resolution)) return false;
        rec_fields(token_resize_image, kNewSize, &wanted);
        return true;
    }
    if (!doc || doc->frame_stack || !(std::min(doc->height, doc->width) * scale >= 0.5)) return false;
    if (std::max(doc->height, doc->width) * scale >= kLargestSide + 0.5) return stop_alert(kTooLargeMessage), false;
    const auto work = [&] {
        const auto must_commit = [](const cruiser* item) {
            return is_reference_layer(item) || (item->kind == CruiserKind::Plugin && item->level == 1);
        };
        if (!commit_layers_dialog(must_commit)) return false;
        const Rect page = doc->bounds;
        GeometryChange change(*doc);
        Scaling scaling({scale, scale}, {0, 0});
        if (!reshape_document(change, *doc, scaling, token_resize_image, kResizing)) return false;
        if (resolution > 0) doc->resolution = resolution;
        for (cruiser* item : with_members(doc)) {
            if (auto* text = dynamic_cast<text_cruiser*>(item)) resize_text(text, static_cast<float>(scale));
            pf_resize(item, {});
        }
        resize_mosaic_tiles(doc, page.bottom, page.right, doc->height, doc->width);
        doc->selection_bounds = doc->bounds; // its edge has spread
        do_selection_remove(doc);
        change.Finish();
        return true;
    };
    if (const RecordingPause pause; !all_or_nothing(*doc, L"Resize", work)) return false;
    rec_fields(token_resize_image, kNewSize, &wanted);
    return true;
}

bool proc_scale_selection(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    percentages values;
    if (!handle_fields(token_scale_selection, kPercentages, &values, mode, channel, header, cursor, alternate))
        return false;
    if (mode == kPlayMode) perform_scale(values.x, values.y);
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
    reshape_after_dialog(*canvas::main_buffer, L"Scale", [] {
        std::optional<Place> percent;
        if (ScaleDialog asking(*UmbrEditArea::GetCurrent(), selected_floaters_rect()); asking.Run())
            percent = {asking.percent[0], asking.percent[1]};
        return percent && perform_scale(percent->x, percent->y);
    });
    set_last_effect(CMDScale);
}
