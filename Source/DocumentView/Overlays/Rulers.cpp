/*
 * Draws the two rulers and the corner between them, snaps points to their ticks and handles
 * presses in them. Graduation works out from the unit, resolution and zoom how far apart labels
 * and ticks are; drawing and snapping both use it, so points land on the ticks that are seen.
 * Ruler draws either direction with the same code by counting places along and across its band.
 * The origin is kept with the document as a 16.16 picture point and is turned into a window point
 * whenever something is drawn. Presses in the bands go on to the guides, while the corner moves or
 * resets the origin.
 */
#include "Source/DocumentView/Overlays/Rulers.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "Platform/Events/CarbonEvents.h"
#include "Platform/Events/ClickMemory.h"
#include "Platform/Look/Look.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/LengthUnits.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/Fonts/InterfaceFonts.h"
#include "Source/Fonts/TextDrawing.h"

namespace {

// How a view's rulers are divided. Lengths on the screen are in its pixels.
class Graduation {
public:
    explicit Graduation(const canvas& doc) : unit(doc.rulers->unit), scale(double{1} * doc.zoom / kFixedOne) {
        constexpr double kClosestLabels = 24;
        const double resolution = doc.resolution > 0 ? doc.resolution : 72;
        const double first = length_unit(unit).first_step;
        // Labels are easily read: 150, 300, 450 rather than 167, 334, 501.
        const auto wider = [this, first] {
            // Adding at least one first step makes the loop advance even where rounding would
            // stand still. If first is 50 pixels and the scale 1/3, a step of 50 shows as about 17
            // screen pixels, which is too close; 50 * 3 gives 150, which shows as 50 and is kept.
            return std::max(std::round(step * (scale < 1 ? 1 / scale : scale) / first) * first, step + first);
        };
        for (step = first;; step = wider()) {
            pixels = units2pixels(step, unit, resolution, step);
            // At a scale of 1 the first step is taken as it is. A length that is not positive also
            // ends the search, since widening might never bring it up to the limit.
            if (!(pixels * scale < kClosestLabels && pixels * scale > 0) || scale == 1) break;
        }
    }

    // The lower bound of 1 keeps the divisions by this length, and the loop over the steps in
    // Draw, finite.
    double length() const { return std::max(pixels * scale, 1.0); } // of a labelled step on the screen

    // Into how many parts its ticks divide it; 0 for none.
    int parts() const {
        // Ticks in pixels are about 10 screen pixels apart: a length of 50 gives 5 parts, and one
        // below 10 gives none.
        if (unit == LengthUnit::Pixels) return static_cast<int>(length() / 10);
        const auto& counts = length_unit(unit).parts;
        // The first count in the table whose parts are at least 3 screen pixels wide wins. At a
        // length of 72, a count of 32 would give 2.25 and is passed over, while 16 gives 4.5 and
        // will do. If none fits, the last one is used.
        const auto* found = std::ranges::find_if(counts, [this](int count) { return length() / count >= 3; });
        return found != counts.end() ? *found : counts.back();
    }

    int tick_length(int k) const {
        if (unit == LengthUnit::Pixels) return 4;
        if (const int long_tick = length_unit(unit).long_tick) return k % long_tick == 0 ? 6 : 4;
        // This divides by parts(), so it may be called only when there are parts. The place is put
        // in sixteenths of the step: with 4 parts, tick 2 is at 8 sixteenths and gets the longest
        // mark, 7, while ticks 1 and 3 get 5.
        const int sixteenths = k * 16 / parts();
        return sixteenths == 8 ? 7 : sixteenths % 4 == 0 ? 5 : sixteenths % 2 == 0 ? 4 : 2;
    }

    const int16_t unit;
    const double scale;
    double step = 1, pixels = 1; // between two labels, in the unit and in the picture
};

struct Bands {
    // top and left copy the whole view rectangle before the body narrows the corner, which relies
    // on corner being declared first. Afterwards the three meet without overlapping: in a view
    // that starts at 0, the corner covers 0 to 15 both ways and the top band begins at 15.
    explicit Bands(const UmbrEditArea& area) : corner(area.GetCanvas()->view_rect), top(corner), left(corner) {
        corner.right = top.left = left.right = static_cast<int16_t>(corner.left + kRulerWidth);
        corner.bottom = top.bottom = left.top = static_cast<int16_t>(corner.top + kRulerWidth);
    }
    Rect corner, top, left;
};

Point origin_in_window(const UmbrEditArea& area) {
    const ruler_rec& rulers = *area.GetCanvas()->rulers;
    const Fixed origin[2] = {rulers.origin_x, rulers.origin_y};
    Point shown;
    area.picture_fixed_to_window_point(origin, &shown);
    return shown;
}

// One ruler. Places are counted along it and across it.
class Ruler {
public:
    Ruler(const UmbrEditArea& area, const Rect& band, bool horizontal)
        : area(area), band(band), horizontal(horizontal), marks(*area.GetCanvas()),
          start(horizontal ? band.left : band.top), end(horizontal ? band.right : band.bottom),
          outer(horizontal ? band.top : band.left), inner(outer + kRulerWidth) {}

    void Draw() const {
        ClipRect(&band);
        Look::fill(band, Look::colours().head);
        set_draw_color(Look::colours().quiet);
        Line(start, inner - 1, end, inner - 1);
        const Point shown = origin_in_window(area);
        const double origin = horizontal ? shown.h : shown.v, length = marks.length();
        // The label farthest from the origin has the most digits, so a distance that suits it
        // suits the others. The text is never empty, so the result is at least 1 and can divide
        // below.
        const int apart = StepsBetweenLabels(std::max(std::abs(start - origin), std::abs(end - origin)) / length);
        // This starts at the last step at or before the band's start. With the origin at 100, a
        // length of 50 and a start of 15, that is floor(-1.7), or -2.
        for (double k = std::floor((start - origin) / length); origin + k * length < end; ++k) {
            // Ticks run away from the origin, so a step on its negative side is drawn backwards
            // from its nearer end. In the example above, k = -2 covers 0 to 50 and is drawn from
            // 50 towards 0.
            const double place = origin + k * length, step = k < 0 ? k + 1 : k;
            DrawUnit(origin + step * length, k < 0 ? -1 : 1, std::fmod(step, apart) == 0);
            if ((k >= 0 || place > start) && std::fmod(k, apart) == 0) Label(TextAt(k), place);
        }
        draw_guide_dots(area, horizontal, band);
    }

private:
    static constexpr int kSignHeight = 9;

    // Numbers carry no sign: they tell the distance from the origin on either side.
    std::string TextAt(double step) const { return std::to_string(Truncate(std::abs(step) * marks.step)); }

    // So many that the numbers don't run into each other, up to that of the farthest step.
    int StepsBetweenLabels(double farthest) const {
        constexpr int kApart = 4;
        const std::string text = TextAt(farthest);
        const auto extent = horizontal ? StringWidth(PStr(text)) + kApart : kSignHeight * std::ssize(text);
        // An upright "1200" needs 4 * 9 = 36 pixels. With steps of 25 that is 1.44, so every
        // second step gets a label.
        return static_cast<int>(std::ceil(static_cast<double>(extent) / marks.length()));
    }

    void Line(double from, int across, double to, int across_to) const {
        // At a high zoom a place may lie far outside the range of a 16-bit coordinate, so it is
        // held to the band before the cast. Both limits, start - 1 and end, are just outside the
        // clipped band, so ticks moved there stay unseen.
        const auto a = static_cast<int16_t>(std::clamp<double>(from, start - 1, end));
        const auto b = static_cast<int16_t>(std::clamp<double>(to, start - 1, end));
        const auto c = static_cast<int16_t>(across), d = static_cast<int16_t>(across_to);
        horizontal ? MoveTo(a, c) : MoveTo(c, a);
        horizontal ? LineTo(b, d) : LineTo(d, b);
    }

    // The ticks of a step, away from the origin. Without a label the first ends below the numbers.
    void DrawUnit(double place, int direction, bool labelled) const {
        const double length = marks.length(), apart = length / std::max(marks.parts(), 1);
        Line(place, labelled ? outer : inner - 6, place, inner);
        // The small margin keeps a rounding error from drawing one more tick where the next step
        // begins.
        for (int k = 1; marks.parts() > 0 && k * apart < length - 0.001; ++k) {
            const double tick = place + direction * k * apart;
            if (tick >= start && tick < end) Line(tick, inner - marks.tick_length(k), tick, inner);
        }
        const canvas& doc = *area.GetCanvas();
        if (marks.unit == LengthUnit::Inches && length > (horizontal ? doc.width : doc.height))
            Label("1/2", place + direction * length / 2);
    }

    // The upright ruler has one sign below the other.
    void Label(const std::string& text, double tick) const {
        // A label stands after its tick, so one that begins before the band may still reach into
        // it. The check also keeps far places away from the casts below.
        if (tick < start - kSignHeight * std::ssize(text) || tick > end) return;
        const int place = static_cast<int>(tick);
        if (horizontal) {
            MoveTo(static_cast<int16_t>(place + 2), static_cast<int16_t>(inner - 6));
            return DrawString(PStr(text));
        }
        int line = 0;
        for (const char sign : text) {
            MoveTo(static_cast<int16_t>(outer + 2), static_cast<int16_t>(place + kSignHeight * ++line));
            DrawString(PStr({&sign, 1}));
        }
    }

    const UmbrEditArea& area;
    const Rect band;
    const bool horizontal;
    const Graduation marks;
    const int start, end, outer, inner;
};

void draw_corner(const Rect& box) {
    ClipRect(&box);
    Look::fill(box, Look::colours().head);
    const auto h = static_cast<int16_t>(box.right - 5), v = static_cast<int16_t>(box.bottom - 5);
    set_draw_color(Look::colours().quiet);
    MoveTo(h, static_cast<int16_t>(box.top + 3));
    LineTo(h, box.bottom);
    MoveTo(static_cast<int16_t>(box.left + 3), v);
    LineTo(box.right, v);
}

// Drawing the same cross twice removes it. It is placed by the stored origin, so the old one must
// be taken away before the origin changes and the new one drawn after.
void xor_ruler_origin(const UmbrEditArea& area) {
    const Bands bands(area);
    const Point origin = origin_in_window(area);
    const PortGuard port(GetWindowPort(area.GetWindow()));
    const ClipGuard clip;
    const PenGuard pen;
    ClipRect(&area.GetCanvas()->view_rect);
    PenMode(patXor);
    MoveTo(origin.h, bands.left.top);
    LineTo(origin.h, bands.left.bottom);
    MoveTo(bands.top.left, origin.v);
    LineTo(bands.top.right, origin.v);
}

// A short press in the corner moves nothing: it may be the first of two.
void drag_origin(const UmbrEditArea& area) {
    constexpr uint32_t kPatience = 30;
    const Rect corner = Bands(area).corner;
    ruler_rec& rulers = *area.GetCanvas()->rulers;
    const uint32_t from = TickCount() + kPatience;
    bool shown = false;
    Tessary::Umbrane::CCursor::set_cursor(kMoveSelectionCursor);
    track_in_view(area, [&](Point where) {
        if (!shown && TickCount() < from && PtInRect(where, &corner)) return;
        // The first time there is no earlier cross to remove. The last one is left standing when
        // the button comes up, and the redraw that ruler_hit asks for clears it.
        if (std::exchange(shown, true)) xor_ruler_origin(area);
        Fixed origin[2];
        area.window_point_to_picture_fixed(where, origin);
        rulers.origin_x = origin[0];
        rulers.origin_y = origin[1];
        xor_ruler_origin(area);
    });
    set_arrow_cursor();
}

} // namespace

void draw_rulers(UmbrEditArea& area) {
    if (!area.GetCanvas()->rulers) return;
    const Bands bands(area);
    // The port comes first, because clip, pen and font belong to the current port. The font has to
    // be set before the rulers are drawn, since the distance between labels is measured with it.
    const PortGuard port(GetWindowPort(area.GetWindow()));
    const ClipGuard clip;
    const PenGuard pen;
    PenNormal();
    set_9pt_label_font();
    Ruler(area, bands.top, true).Draw();
    Ruler(area, bands.left, false).Draw();
    draw_corner(bands.corner);
}

void snap_to_ruler_ticks(const UmbrEditArea& area, Fixed* point) {
    const canvas& doc = *area.GetCanvas();
    if (!doc.rulers || !doc.rulers->shown || !doc.rulers->snap) return;
    const Graduation marks(doc);
    // This is measured in the picture and not on the screen. With a step of 100 pixels in 10 parts
    // the ticks are 10 apart, so from an origin of 3 a point at 47 goes to 43. The parts depend on
    // the zoom, and so does the result.
    const double apart = marks.pixels / std::max(marks.parts(), 1) * kFixedOne;
    const Fixed origin[2] = {doc.rulers->origin_x, doc.rulers->origin_y};
    for (const int axis : {0, 1})
        point[axis] = RoundHalfUp(origin[axis] + std::round((double{1} * point[axis] - origin[axis]) / apart) * apart);
}

void track_in_view(const UmbrEditArea& area, const std::function<void(Point)>& moved) {
    Point where;
    MouseTrackingResult result = 0;
    // The call waits for the pointer, so the loop doesn't spin. The release itself is not passed
    // to moved, and an error ends the tracking in the same way.
    while (TrackMouseLocation(GetWindowPort(area.GetWindow()), &where, &result) == noErr &&
           result != kMouseTrackingMouseUp)
        moved(where);
}

void ruler_hit(const DocEvent& e) {
    ruler_rec* rulers = e.canvas->rulers.get();
    if (!rulers || !rulers->shown) return;
    static ClickMemory last;
    const bool twice = last.IsSecond(e.localPoint, e.when, GetDblTime());
    // The second press counts at the place of the first, so both reach the same guide even if the
    // pointer has slipped a little.
    const Point where = twice ? last.Where() : Point(e.localPoint); // a guide's mark is small for a pen
    last.Remember(where);
    const Bands bands(*e.area);
    if (const bool top = PtInRect(where, &bands.top); top || PtInRect(where, &bands.left)) {
        // With the option key down a press in a band does nothing to the guides.
        if (!(e.modifiers & optionKey)) guide_press(*e.area, where, top, top ? bands.top : bands.left, twice);
    } else if (!PtInRect(where, &bands.corner)) {
        return;
    } else if (twice) {
        rulers->origin_x = rulers->origin_y = 0;
    } else {
        drag_origin(*e.area);
    }
    e.canvas->Invalidate();
}
