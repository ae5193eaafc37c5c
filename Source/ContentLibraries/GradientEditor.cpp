/*
 * Edits the current gradient as a row of coloured points with a segment between each two
 * neighbours. The editor works on its own copy, and after each change it redraws and hands the
 * copy on as the current gradient, so the change takes effect while the dialog is still open.
 * Selecting a point lends its colour to the current colour, and a colour chosen elsewhere comes
 * back through ramp_editor_update. edit_gradation therefore saves the gradient and the colours
 * beforehand and restores what has to be restored afterwards. Saving to the library is separate
 * and takes the gradient as it then is.
 */
#include "Source/ContentLibraries/GradientEditor.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Events/Keys.h"
#include "Platform/Look/Look.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/GradientOptions.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/PreviewDrag.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/NameDialog.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Shell/EventLoop.h"
#include "Source/ToneEffects/EffectDialog.h"
#include "Source/Workspaces/WorkspaceElements.h"

// Turns a gradient of plain colours into one of points, evenly spaced: three colours land on 0,
// 32768 and 65536. One that has two or more points, and neither plain colours nor two_point set,
// keeps them as they are.
void convert_to_points(ramp_record& ramp) {
    if (ramp.two_point || ramp.colors.size() > kMostRampPoints) ramp.colors = {back_rgb_color, fore_rgb_color};
    // A single point cannot span the gradient, so its colour is taken out as a plain one, which
    // the next line doubles. With two colours at least, count - 1 below is not 0.
    if (ramp.points.size() == 1) ramp.colors = {std::exchange(ramp.points, {}).front().color};
    if (ramp.colors.size() == 1) ramp.colors.push_back(ramp.colors.front());
    const auto count = static_cast<int32_t>(ramp.colors.size());
    for (int32_t i = 0; i < count; ++i)
        ramp.points.push_back({FixRatio(i, count - 1), ramp.colors[static_cast<size_t>(i)] & 0xFFFFFF});
    // There is one segment fewer than points; segment i joins points i and i + 1. The editor keeps
    // to this wherever it inserts or erases.
    ramp.segments.resize(ramp.points.size() - 1);
    ramp.colors.clear();
    ramp.two_point = false;
    ramp.version = ramp.kPoints;
}

namespace {

// The band of colours within the drawing area, with the points' markers below and the segments' handles above it.
constexpr Rect kBand{15, 4, 39, 272};
// Between the first and the last column, so that position 0 is column 4 and position 1 is column
// 271, still inside the band.
constexpr int kSpan = kBand.right - kBand.left - 1;
constexpr int kMarkSide = 7, kMarkerTop = kBand.bottom - 4, kHandleTop = kBand.top - 14, kTickTop = kBand.top - 10,
              kTick = 5;

using Mark = std::array<std::string_view, kMarkSide>;
constexpr Mark kMarker = {"...#...", "..#o#..", ".#ooo#.", "#ooooo#", "#ooooo#", "#ooooo#", "#######"};
constexpr Mark kHandle = {"#######", "#ooooo#", "#ooooo#", "#ooooo#", "#ooooo#", "#ooooo#", "#######"};

// Rounds to the nearest column: position 32768 gives 134 of the 267 steps, which is column 138.
int column_of(Fixed position) { return kBand.left + ((position * kSpan + kFixedOne / 2) >> 16); }
Fixed position_of(int column) { return FixRatio(column - kBand.left, kSpan); }
// A mark covers three columns to either side of its own, and seven rows from top.
bool in_mark(Point where, int column, int top) {
    return std::abs(where.h - column) <= kMarkSide / 2 && where.v >= top && where.v < top + kMarkSide;
}

void draw_mark(Handle pic, const Mark& mark, int column, int top, bool selected) {
    const uint32_t outline = Look::colours().text, inside = selected ? Look::colours().accent : Look::colours().panel;
    // Starts three pixels left of the column. Nothing is clipped, so the picture must leave this
    // room beside the band's ends.
    uint32_t* row = PicView(pic).all().data() + top * PicView(pic).bounds().right + column - kMarkSide / 2;
    for (const std::string_view signs : mark) {
        for (size_t x = 0; x < signs.size(); ++x)
            if (signs[x] != '.') row[x] = signs[x] == '#' ? outline : inside;
        row += PicView(pic).bounds().right;
    }
}

// How the gradient is laid on stays as the card has it, which goes on working.
void take_colours_of(ramp_record ramp) {
    // These fields are read before global_ramp is replaced below.
    const ramp_record& now = current_ramp();
    ramp.type = now.type;
    ramp.order = now.order;
    ramp.angle = now.angle;
    ramp.spirality = now.spirality;
    global_ramp = std::move(ramp);
    ramp_changed = true;
    select_two_point_ramp();
}

// ramp is the working copy; the chosen point and segment are indices into it, so code that inserts
// or erases must also set the selection anew. The first and last points keep their places at 0 and
// 1 and cannot be erased.
class GradientEditor : public CDialogHandler {
public:
    static inline GradientEditor* open = nullptr;

    GradientEditor() : CDialogHandler(32, nullptr), ramp(current_ramp()) {
        constexpr int16_t kTitles = 2, kSlopeTitle = 100, kTitleWidth = 76;
        if (!Dialog()) return;
        // Set only once the dialog exists, and cleared by the destructor. The slider's callback
        // and ramp_editor_update both find the editor through it.
        open = this;
        convert_to_points(ramp);
        AddHandler(kDrawing);
        slope = MakeSlider(kSlope, 0, 1, spread, IndexedString(kTitles, kSlopeTitle), percent_sign_report_proc,
                           kTitleWidth);
        if (slope) slope->changed = [] { open->TakeSlope(); };
        // Each segment has its own flag, but the dialog has one box, so the first segment speaks
        // for all until the box is clicked.
        linear = ramp.segments.front().linear;
        SetControlValue(kLinear, linear);
        // Ends in Changed, so the converted gradient is already the current one when the dialog
        // opens.
        Select({}, {});
    }
    ~GradientEditor() override { open = nullptr; }

    void TakeColour() {
        // A colour that the point already has is ignored, which spares a redraw when the point's
        // own colour is the one shown.
        if (!point || ramp.points[*point].color == *cur_rgb_color) return;
        ramp.points[*point].color = *cur_rgb_color;
        Changed();
    }

private:
    enum Item : int16_t { kDrawing = 3, kSlope, kMixingLabel, kMixing, kLinear };
    static constexpr int kSteepest = 3;

    // Tells the points that may be moved or erased from the two ends.
    bool IsInner(size_t i) const { return i > 0 && i + 1 < ramp.points.size(); }
    int HandleColumn(size_t i) const {
        const Fixed from = ramp.points[i].position;
        // mid is a share of the segment, not of the band: between 0.25 and 0.75 a mid of 0.5 lies
        // at 0.5.
        return column_of(from + FixedProduct(ramp.points[i + 1].position - from, ramp.segments[i].mid));
    }

    void HandleItem(int16_t) override {
        const PortGuard port(GetDialogPort(Dialog()));
        const Rect area = ItemArea(Dialog(), kDrawing);
        const int width = RectWidthOf(area);
        const OwnedHandle pic(make_new_pic(static_cast<int16_t>(RectHeightOf(area)), static_cast<int16_t>(width)));
        if (!pic) return;
        const std::span<uint32_t> pixels = PicView(pic.get()).all();
        const auto column = [&](int x, int top, int bottom, uint32_t colour) {
            for (int y = top; y < bottom; ++y)
                pixels[static_cast<size_t>(y * width + x)] = colour;
        };
        std::ranges::fill(pixels, Look::colours().panel);
        // One colour is worked out for each column, and the marks are drawn afterwards, since the
        // markers reach four rows into the band.
        for (int x = kBand.left; x < kBand.right; ++x)
            column(x, kBand.top, kBand.bottom, orderless_ramp_from_frac(ramp, position_of(x)));
        for (size_t i = 0; i < ramp.points.size(); ++i) {
            column(column_of(ramp.points[i].position), kTickTop, kTickTop + kTick, Look::colours().quiet);
            draw_mark(pic.get(), kMarker, column_of(ramp.points[i].position), kMarkerTop, i == point);
        }
        for (size_t i = 0; i < ramp.segments.size(); ++i)
            draw_mark(pic.get(), kHandle, HandleColumn(i), kHandleTop, i == segment);
        draw_pic(pic.get(), area);
    }

    void Changed() {
        HandleItem(kDrawing);
        take_colours_of(ramp);
    }

    // A point has its slope, a segment its way of mixing.
    void Select(std::optional<size_t> new_point, std::optional<size_t> new_segment) {
        const auto show = [&](int16_t item, bool shown) { shown ? ShowDialogItem(Dialog(), item) : Hide(item); };
        end_typing_into_dialog_slider(); // it was for the point before
        point = new_point;
        segment = new_segment;
        if (segment) SetControlValue(kMixing, ramp.segments[*segment].kind);
        if (point) {
            // Undoes the sum in TakeSlope: slope 0 is a full spread, and slope 3 is none.
            if (slope) set_slider_value(slope, kFixedOne - ramp.points[*point].slope / kSteepest);
            // Makes the point's colour the current one, so that the colour palette changes this
            // point from here on. edit_gradation puts the user's colours back.
            set_color_rgb(ramp.points[*point].color, true);
        }
        // The slope is shown only for a point, and only while the mixing is not linear.
        show(kSlope, point && !linear);
        show(kMixingLabel, segment.has_value());
        show(kMixing, segment.has_value());
        if (point && !linear)
            RedrawItem(Dialog(), kSlope);
        else if (slope)
            inval_slider(slope); // its number's frame is higher than the item
        Changed();
    }

    void TakeSlope() {
        // A spread of 0.5, 32768, gives a slope of 98304, or 1.5.
        if (point) ramp.points[*point].slope = (kFixedOne - spread) * kSteepest;
        Changed();
    }

    void Drag() {
        const int left = ItemArea(Dialog(), kDrawing).left;
        std::vector<ramp_point>& points = ramp.points;
        follow_pointer([&](Point now) {
            // A reference into the selection, so the selection follows the point when it changes
            // places with a neighbour. Only inner points may be dragged: the loops then stop short
            // of both ends. Dragged from 0.2 past a point at 0.5 to 0.6, the point goes from index
            // 1 to 2, while the segments stay where they are in the list.
            size_t& i = *point;
            points[i].position = position_of(std::clamp<int>(now.h - left, kBand.left, kBand.right - 1));
            for (; IsInner(i + 1) && points[i].position > points[i + 1].position; ++i)
                std::swap(points[i], points[i + 1]);
            for (; IsInner(i - 1) && points[i].position < points[i - 1].position; --i)
                std::swap(points[i], points[i - 1]);
            Changed();
        });
    }

    void Insert(Fixed position, bool in_current_colour) {
        // The ends are taken, and kMostRampPoints is the limit; in either case the click does
        // nothing.
        if (position <= 0 || position >= kFixedOne || ramp.points.size() == kMostRampPoints) return;
        // Worked out before the point goes in, so without the option key the new point has the
        // colour that the band shows there.
        const uint32_t colour = in_current_colour ? fore_rgb_color : orderless_ramp_from_frac(ramp, position);
        // The new point goes after the inner points at or before its position, and in any case
        // between the two ends.
        size_t next = 1;
        while (IsInner(next) && ramp.points[next].position <= position)
            ++next;
        // The segment is cut in two. Its middle is reset first and then it is copied, so both
        // halves mix in the same way, each with a middle of its own.
        ramp.segments[next - 1].mid = kFixedOne / 2;
        ramp.points.insert(ramp.points.begin() + static_cast<ptrdiff_t>(next), {position, colour});
        ramp.segments.insert(ramp.segments.begin() + static_cast<ptrdiff_t>(next),
                             ramp_segment(ramp.segments[next - 1]));
        Select(next, {});
        // Needs the selection just made, and lets the same press of the mouse go on to move the
        // new point.
        Drag();
    }

    void Click(Point where, bool option) {
        // In Fixed, much less than a column, which is about 245; points this close to the first
        // cannot be told apart by eye.
        constexpr Fixed kSamePlace = 7;
        // Of points that lie on the first one, which cannot move, the last is taken.
        size_t first = 0;
        while (IsInner(first + 1) && ramp.points[first + 1].position - ramp.points[0].position < kSamePlace)
            ++first;
        // Markers are tried first, then handles, then the band. As the markers overlap the band, a
        // click on one in those rows does not insert a point.
        for (size_t i = first; i < ramp.points.size(); ++i)
            if (in_mark(where, column_of(ramp.points[i].position), kMarkerTop)) {
                Select(i, {});
                if (IsInner(i)) Drag();
                return;
            }
        for (size_t i = 0; i < ramp.segments.size(); ++i)
            if (in_mark(where, HandleColumn(i), kHandleTop)) return Select({}, i);
        if (PtInRect(where, &kBand)) Insert(position_of(where.h), option);
    }

    bool OnKey(char key, const EventRecord&) override {
        enum Key { kHome = 1, kEnd = 4, kLeft = 28, kRight = 29 };
        if (!point) return false;
        const size_t i = *point, count = ramp.points.size();
        if (key == kTabCharacter || key == kHome || key == kEnd) {
            // Tab goes round: with three points, the one after index 2 is index 0.
            Select(key == kTabCharacter ? (i + 1) % count : key == kHome ? 0 : count - 1, {});
        } else if ((key == kLeft || key == kRight) && IsInner(i)) {
            Fixed& position = ramp.points[i].position;
            position = std::clamp(position + (key == kLeft ? -1 : 1) * FixRatio(1, kSpan), 0, kFixedOne);
            Changed();
        } else if ((key == kBackspaceCharacter || key == kDeleteCharacter) && IsInner(i)) {
            // The segment after the point goes with it, so the one before now reaches to the next
            // point and the counts still match.
            ramp.points.erase(ramp.points.begin() + static_cast<ptrdiff_t>(i));
            ramp.segments.erase(ramp.segments.begin() + static_cast<ptrdiff_t>(i));
            // The old index would now mean another point, so nothing is left selected.
            Select({}, {});
        } else {
            return false;
        }
        return true;
    }

    DialogChoice OnEvent(int16_t item, const EventRecord& event) override {
        const PortGuard port(GetDialogPort(Dialog()));
        if (item == kDrawing) {
            const Rect area = ItemArea(Dialog(), kDrawing);
            const Point where = LocalEvent(GetDialogWindow(Dialog()), event).where;
            // From the window's coordinates to those of the drawing area, in which the band and
            // the marks are laid out.
            Click({static_cast<int16_t>(where.v - area.top), static_cast<int16_t>(where.h - area.left)},
                  event.modifiers & optionKey);
        } else if (item == kSlope) {
            TakeSlope();
        } else if (item == kMixing && segment) {
            ramp.segments[*segment].kind = GetControlValue(ItemControl(Dialog(), kMixing));
            Changed();
        } else if (item == kLinear) {
            SetControlValue(kLinear, linear = !linear);
            // All segments switch together, and selecting the same things again shows or hides the
            // slope to suit.
            for (ramp_segment& each : ramp.segments)
                each.linear = linear;
            Select(point, segment);
        }
        return DialogChoice::None;
    }

    // The colour palette goes on working.
    DialogChoice OnDeactivate(const EventRecord& event) override {
        // The event may go to the palette, so the colour is compared before and after it, and only
        // a real change reaches the point.
        const uint32_t before = *cur_rgb_color;
        process_modal_event(event, Dialog());
        if (*cur_rgb_color != before) TakeColour();
        return DialogChoice::None;
    }

    bool OnOk() override {
        Changed(); // another gradient may have been chosen meanwhile
        return true;
    }

    ramp_record ramp;
    std::optional<size_t> point, segment; // at most one is selected
    bool linear = true;
    Fixed spread = kFixedOne; // of the selected point's colour: the flatter its slope, the more
    slider* slope = nullptr;
};

} // namespace

void edit_gradation() {
    // The gradient and its name are kept from before the first change. On cancel, this copy
    // returns only if the name is still the same; otherwise the gradient chosen meanwhile is
    // loaded afresh.
    const ramp_record before = current_ramp();
    const std::string name = global_ramp_name;
    const ScopedValue lent(colours_are_lent, true); // by each point that is chosen
    const bool edited = editing_current_color();
    const uint32_t current = fore_rgb_color, background = back_rgb_color;
    // The editor is a temporary and is gone at the end of this statement, so open is null when the
    // colours are put back below, and they cannot be taken for a new colour of the selected point.
    const bool taken = GradientEditor().DoModal();
    set_fg_bg_colors(current, background);
    edit_color(edited);
    if (taken) return rec_gradient_colors();
    // Another one may have been chosen meanwhile.
    name == global_ramp_name ? take_colours_of(before) : set_ramp(std::string(global_ramp_name));
}

void save_gradient() {
    constexpr int16_t kNameDialog = 1902, kReplace = 174, kNotStored = 246;
    constexpr LibraryKind kKind = LibraryKind::Gradients;
    // A copy, so converting it for the library leaves the gradient in use as it is.
    ramp_record ramp = current_ramp();
    if (ramp.two_point) convert_to_points(ramp); // it keeps the colours that it has now
    const std::string shown = item_name(LibraryKind::Gradients, global_ramp_name);
    NameDialog dialog(kNameDialog, shown);
    if (!dialog.DoModal()) return;
    // A name left as it was shown keeps its key and so means the same item; a changed one gets a
    // new key.
    const std::string name = dialog.name == shown ? global_ramp_name : new_key(kKind, dialog.name);
    if (!may_take_name(kKind, name, kReplace)) return;
    if (store_library_item(kKind, GetRampRsrcid(), name, pack_ramp(ramp)))
        show_new_library_item(kKind, name);
    else
        stop_alert(kNotStored);
}

void ramp_editor_update() {
    // Does nothing while no editor is open, so it may be called at any time.
    if (GradientEditor::open) GradientEditor::open->TakeColour();
}
