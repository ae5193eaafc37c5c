// The mixer's card: the pad under the pen, its swatches and its tools.
#include "Platform/Events/CarbonEvents.h"
#include "Platform/Events/Keys.h"
#include "Source/Colour/ColourState.h"
#include "Source/Colour/Mixer/MixerCommands.h"
#include "Source/Colour/Mixer/MixerPad.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/DocumentView/Tools/PenEnds.h"
#include "Source/Palettes/ControlNames.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/Recording.h"
#include "Source/Shell/EventLoop.h"
#include "Source/strokes/Spooler.h"

namespace {

using Tessary::Umbrane::CCursor;
using Pad = CColorMixCanvas;
// Does not load by itself, unlike pad() among the commands: MixerRedraw, MixerLButtonDown and
// SetMixerSwatchColour call load_saved_mixer first.
Pad& pad = g_ColorMixCanvas;

constexpr int kOptionKey = 58;
// The map has one bit for each key code, eight to a byte: 58 is bit 2 of byte 7.
bool is_held(int key) {
    KeyMap keys;
    GetKeys(keys);
    return keys[key / 8] >> key % 8 & 1;
}

enum class Drawing { All, Quickly, Changes };
// Carries show_pad's wish to MixerRedraw, which has no parameter for it. At other times it is All,
// so a redraw asked for elsewhere is complete.
Drawing drawing = Drawing::All;

MixerDisplay display_of(masked_24_bit_object* control) {
    const PicView view(control->picture.get());
    return {view.pixels, view.width, view.height};
}

void show_pad(Drawing how) {
    drawing = how;
    update_void_dispatcher(UpdateCategory::MixerPaletteUpdate, true);
    drawing = Drawing::All;
}

void MixerRedraw(masked_24_bit_object* control) {
    load_saved_mixer();
    const MixerDisplay display = display_of(control);
    if (!display.pixels) return;
    if (drawing == Drawing::Changes)
        pad.RenderChanges(display);
    else
        pad.Render(display, drawing == Drawing::Quickly);
}

// Pen or mouse from a press on, in the places of a control: all of its way when it paints; else a tap is a click.
class CColorMixTabletServices {
public:
    CColorMixTabletServices(const masked_24_bit_object& control, Point press, uint32_t when, bool paints)
        : port_(GetWindowPort(control.window())), corner_{control.hit_rect.top, control.hit_rect.left} {
        // LocalToGlobal converts from the current port, so the port is set before the corner is
        // converted.
        SetPort(port_);
        if (paints) spooler_.mouseDown(press, when);
        spooled_ = paints && spooler_.notDoneStroke();
        global_corner_ = corner_;
        LocalToGlobal(&global_corner_);
        Place(press);
    }
    // Ends the spooler's stroke on every way out, so an object must live for just one press.
    ~CColorMixTabletServices() { spooler_.mouseUp(); }

    CColorMixTabletPoint point;

    // False once the button is up; the point is then the last.
    bool GetPoint() {
        // The spooler's points are on the screen and have fractions: with the control's corner at
        // 300, an x of 310.5 becomes 10.5.
        if (spooled_) {
            BrushSavePnt p;
            const auto real = [](Fixed value) { return static_cast<float>(value) / kFixedOne; };
            if (!spooler_.dragEvent(&p)) return false;
            point = {{real(p.x) - global_corner_.h, real(p.y) - global_corner_.v},
                     real(p.pressure),
                     real(p.tilt),
                     real(p.bearing)};
            return true;
        }
        Point where;
        MouseTrackingResult result = 0;
        // Comes back after 0.08 seconds even if the mouse rests, so a point may be given twice;
        // use_tool passes over the second. At the release the last place is stored before false is
        // returned.
        if (TrackMouseLocationWithOptions(port_, 0, 0.08, &where, nullptr, &result) != noErr) return false;
        Place(where);
        return result != kMouseTrackingMouseUp;
    }

private:
    void Place(Point local) {
        point.at = {static_cast<float>(local.h - corner_.h), static_cast<float>(local.v - corner_.v)};
    }

    CSpooler& spooler_ = CSpooler::getInstance();
    CGrafPtr port_;
    Point corner_, global_corner_;
    bool spooled_;
};

// Pans by the way since the last point: places 10, 14 and 15 give steps of 4 and 1. These are
// drawn quickly; the complete drawing follows from mixer_changed in MixerLButtonDown.
void drag_pad(const MixerDisplay& display, CColorMixTabletServices& pen) {
    for (gCRPoint last = pen.point.at; pen.GetPoint(); last = pen.point.at) {
        pad.PanBy(display, pen.point.at - last);
        show_pad(Drawing::Quickly);
    }
}

void use_tool(const MixerDisplay& display, CColorMixTabletServices& pen) {
    const auto on_pad = [&] {
        CColorMixTabletPoint p = pen.point;
        p.at = pad.ScalePanMousePoint(display, p.at);
        return p;
    };
    ServePens(); // the pen may have been turned over, and come down at once
    if (pad.tool == Pad::kPaint && !pen_erases()) {
        // Read before ToolDown because the press gave only a place, while a spooled point also has
        // pressure, tilt and bearing. If the pen is already up, ToolDown and ToolUp still follow,
        // with no move between.
        bool down = pen.GetPoint();
        pad.oil_paint.ToolDown(pad, on_pad());
        // The pad is shown once a tick, so that a pen that reports more often is not left behind.
        for (uint32_t shown = 0; down && (down = pen.GetPoint());) {
            pad.oil_paint.ToolMove(pad, on_pad());
            // For reports in ticks 100, 100 and 101 the pad is drawn at the first and the third.
            if (std::exchange(shown, TickCount()) != TickCount()) show_pad(Drawing::Changes);
        }
        pad.oil_paint.ToolUp(pad, on_pad());
        return;
    }
    std::optional<CColorMixTabletPoint> last;
    do {
        const CColorMixTabletPoint p = on_pad(), before = last.value_or(p);
        // On the first round last is empty, so a mere tap is acted on. A repeated point is
        // skipped, but continue goes to the loop's condition, so GetPoint is still called.
        if (std::exchange(last, p) == p) continue;
        // The brush gets here only when pen_erases() was true. Erasing runs from the point before
        // to this one, so quick moves leave no gaps.
        if (pad.tool == Pad::kPaint) {
            pad.Erase(before.at, p.at, pad.oil_paint.ToolSize() / 2);
            show_pad(Drawing::Changes);
        }
        if (pad.tool == Pad::kSample) {
            const RecordingPause pause;
            set_color_rgb(pad.Sample(p.at), true, true);
        }
        if (pad.tool == Pad::kMultiSample) pad.MultiColourSampleAroundPoint2D(p.at, pad.oil_paint.ToolSize() / 2);
    } while (pen.GetPoint());
    if (pad.tool == Pad::kSample) end_color_drag();
}

void select_tool(int16_t tool) {
    pad.tool = tool >= Pad::kPaint && tool <= Pad::kMultiSample ? static_cast<Pad::Tool>(tool) : Pad::kNoTool;
    update_short_dispatcher(UpdateCategory::CurrentMixerTool, pad.tool, false);
}

Pad::Tool replaced_tool = Pad::kNoTool; // for which the dropper stands in

// While the option key is held.
void let_dropper_stand_in(bool wanted) {
    // May be called repeatedly with the same answer. With the brush selected, pressing the key
    // stores kPaint and selects kSample; letting go selects kPaint and empties replaced_tool. If
    // kSample was already chosen, nothing is stored and it stays.
    if (!wanted) {
        if (replaced_tool != Pad::kNoTool) select_tool(std::exchange(replaced_tool, Pad::kNoTool));
    } else if (pad.tool != Pad::kSample) {
        if (replaced_tool == Pad::kNoTool) replaced_tool = pad.tool;
        select_tool(Pad::kSample);
    }
}

void choose_tool(int16_t tool) {
    replaced_tool = Pad::kNoTool; // it would come back when the pointer is over the pad again
    select_tool(tool);
}

// Space with command zooms, space alone drags the pad, and otherwise the selected tool works. All
// three end in mixer_changed, since scale and pan are saved with the pad as the paint is.
bool MixerLButtonDown(masked_24_bit_object* control, const EventRecord& event) {
    load_saved_mixer();
    const MixerDisplay display = display_of(control);
    if (is_held(kSpaceKey) && event.modifiers & cmdKey) {
        const bool out = event.modifiers & optionKey;
        CCursor::set_cursor(out ? kZoomOutCursor : kZoomInCursor);
        out ? pad.ZoomOut() : pad.ZoomIn();
    } else if (is_held(kSpaceKey)) {
        CColorMixTabletServices pen(*control, event.where, event.when, false);
        CCursor::set_cursor(kHandCursor);
        drag_pad(display, pen);
    } else {
        let_dropper_stand_in(event.modifiers & optionKey); // the pointer may not have been drawn since
        // The tool is looked at only after the dropper may have stepped in, because just the brush
        // uses the spooler.
        CColorMixTabletServices pen(*control, event.where, event.when, pad.tool == Pad::kPaint);
        use_tool(display, pen);
        if (pad.tool == Pad::kPaint) note_mixing();
        color_squares_update(true, true); // they show what the brush has taken up
    }
    mixer_changed();
    return true;
}

void SetMixerSwatchColour(Handle pic, int n) {
    load_saved_mixer();
    const PicView view(pic);
    const uint32_t colour = pad.swatches[static_cast<size_t>(n)];
    for (int y = 0; y < view.height; ++y)
        for (int x = 0; x < view.width; ++x) {
            // The frame is two pixels wide. Flipping the top bit of each channel moves it by 128,
            // so the frame differs clearly from its swatch: 0x204060 gets 0xA0C0E0.
            const bool frame = n == pad.current_swatch && std::min({x, y, view.width - 1 - x, view.height - 1 - y}) < 2;
            view.row(y)[x] = frame ? colour ^ 0x808080 : colour;
        }
}

bool mixer_swatch_hit(rect_program_object* control, const EventRecord&) {
    const int n = NameToCategory(control->update_category) - UpdateCategory::ComputeMixerSwatch1;
    if (n < 0 || n >= Pad::kSwatches) return true;
    // current_swatch is replaced while the list is built, before either swatch is drawn, so the
    // old one loses its frame and the new one gets it. An old value of -1 is skipped.
    for (const int changed : {std::exchange(pad.current_swatch, n), n})
        if (changed >= 0)
            update_void_dispatcher(static_cast<int16_t>(UpdateCategory::ComputeMixerSwatch1 + changed), true);
    set_color_rgb(pad.swatches[static_cast<size_t>(n)] & 0xFFFFFF, false);
    return true;
}

} // namespace

int16_t GetMixerPaletteCursor() {
    // Asking for the cursor also switches the tool, following the option key as it is now.
    let_dropper_stand_in(is_held(kOptionKey));
    constexpr int16_t kCursors[] = {0, kMixerCursor, kDropperCursor, kSampleSeveralCursor};
    // The index needs kNoTool to be -1 and the tools to follow in the order of this table.
    return kCursors[pad.tool + 1];
}

void add_mixer_controls(ControlTables& t) {
    t.pictureDraw("Mixer Palette Click", MixerRedraw);
    t.pictureHit("Mixer Palette Click", MixerLButtonDown);
    for (int n = 0; n < Pad::kSwatches; ++n)
        t.compute("Compute Mixer Swatch " + std::to_string(n + 1), [n](Handle pic, const Rect&, int16_t pass) {
            if (pass == DrawPass::Offscreen) SetMixerSwatchColour(pic, n);
        });
    t.programHit("Mixer Swatch", mixer_swatch_hit);
    t.choice("Set Mixer Tool", choose_tool);
    t.doubleClick("Mixer Tool", [](int16_t) {}); // its tools have no options
    t.button("Mixer Palette Zoom In", [] { pad.ZoomIn(), mixer_changed(); });
    t.button("Mixer Palette Zoom Out", [] { pad.ZoomOut(), mixer_changed(); });
    t.fixed("Set Mixer Brush Size", [](Fixed size) { SetMixerBrushSize(size), MixerBrushSize_respond_proc(); });
    // The slider is tied to global_MixerBrushSize itself, so the first function passes that value
    // back through SetMixerBrushSize, which clamps it and hands it to the pad.
    t.slider(
        "Set Mixer Brush Size", [] { SetMixerBrushSize(global_MixerBrushSize); },
        [](slider* s) { s->value = &global_MixerBrushSize; });
    t.atStart([] { select_tool(pad.tool); });
}
