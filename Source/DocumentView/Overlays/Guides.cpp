/*
 * Snaps to, draws and edits the guides of a document, which stand in two lists, one for each
 * direction, in rising order of their 16.16 positions. Tools ask the snapping functions, which
 * pull only while the guides are both shown and snapping. A press in a ruler goes to guide_press,
 * which opens the dialog for a guide, drags it or makes a new one. During a drag the guide is out
 * of its list and owned by a unique_ptr, its line is drawn by inverting pixels, and letting go
 * puts it back in order or frees it.
 */
#include "Source/DocumentView/Overlays/Guides.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Look/Look.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/LengthUnits.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/Fonts/TextDrawing.h"
#include "Source/Selections/Marquee.h"

#include <climits>

namespace {

constexpr int kReach = 6;

// Behind those at the same place.
void insert_in_order(queue& list, one_guide_rec* guide) {
    // The list is a ring through its head, which is no guide, so the head must be recognised
    // before the cast.
    queue* before = &list;
    while (before->next != &list && static_cast<one_guide_rec*>(before->next)->position <= guide->position)
        before = before->next;
    insqueue(before, guide);
}

} // namespace

GuidedPlace place_at_guides(const UmbrEditArea& area, Point window) {
    GuidedPlace place;
    area.window_point_to_picture_fixed(window, place.at);
    const guide_lists_rec* lists = area.GetCanvas()->guides.get();
    if (!lists || !lists->shown || !lists->snapping) return place;
    const auto snap = [&](const queue& guides, int axis) {
        const double pointed = place.at[axis];
        // Only less than this counts: a guide 6 window pixels away leaves the pointer free, and of
        // two equally near ones the first in the list wins.
        double nearest = kReach;
        for (const one_guide_rec* guide : listed<const one_guide_rec>(guides)) {
            // Measured across the guide, however the page is turned.
            const double away = std::abs(pointed - guide->position) / area.one_pixel();
            if (away >= nearest) continue;
            nearest = away;
            place.at[axis] = guide->position, place.on_guide[axis] = true;
        }
    };
    snap(lists->vertical_guides, 0);
    snap(lists->horizontal_guides, 1);
    return place;
}

void snap_to_guides(canvas* doc, Point* window) {
    const UmbrEditArea* area = doc ? doc->GetEditArea() : nullptr;
    if (!area) return;
    const GuidedPlace place = place_at_guides(*area, *window);
    if (!place.on_guide[0] && !place.on_guide[1]) return;
    // The way there and back rounds twice: where no guide has moved it, the pointer stays.
    Fixed pointed[2];
    Point from, to;
    area->window_point_to_picture_fixed(*window, pointed);
    area->picture_fixed_to_window_point(pointed, &from);
    area->picture_fixed_to_window_point(place.at, &to);
    // Here from is the pointer after the rounding, and to is the snapped place after the same. On
    // a turned page a vertical guide can move the pointer down the window, so an axis without a
    // guide of its own still follows when the two differ.
    if (place.on_guide[0] || to.h != from.h) window->h = to.h;
    if (place.on_guide[1] || to.v != from.v) window->v = to.v;
}

// rect gives only the size, and dh and dv are the pointer's distances from its left and top sides.
// Without snapping, window stays as it is.
Point snap_rect_to_guides(UmbrEditArea& area, Point* window, Rect rect, int16_t dh, int16_t dv) {
    Point pointer, from, to;
    area.window_point_to_picture_point(*window, &pointer);
    const guide_lists_rec* guides = area.GetCanvas()->guides.get();
    if (!guides || !guides->shown || !guides->snapping) return pointer;
    area.picture_point_to_window_point(pointer, &from);
    // In a small view a few of the picture's pixels are hardly one of the window's, which no hand can meet. From
    // farther away the nearest guide counts, and not the first.
    const int reach = std::max(kReach, kReach * kFixedOne / area.GetCanvas()->zoom);
    // At half size the reach is 6 * 65536 / 32768 = 12 picture pixels; in an enlarged view it
    // stays at 6.
    const auto snap = [reach](const queue& list, int16_t& at, int from_start, int length) {
        const int pointed = at;
        int nearest = reach;
        for (const one_guide_rec* guide : listed<const one_guide_rec>(list)) {
            const int line = (guide->position + kFixedOne / 2) >> 16;
            const int held = length ? 0 : from_start; // without sides it is a place, and the pointer doesn't count
            // Each number is how far the pointer stands from the part that shall meet the guide:
            // left or top side, pointer, right or bottom side. With from_start 10 and length 50
            // they are 10, 0 and -40, so a guide at 200 puts the pointer at 210, 200 or 160.
            for (const int before : {from_start, held, from_start - length}) {
                // Everything within 5 pixels counts as equally near, so the first such match stays
                // and a closer one after it does not take over.
                const int away = std::max(std::abs(pointed - before - line), kReach - 1);
                if (away >= nearest) continue;
                nearest = away;
                at = static_cast<int16_t>(line + before);
            }
        }
    };
    snap(guides->vertical_guides, pointer.h, dh, RectWidthOf(rect));
    snap(guides->horizontal_guides, pointer.v, dv, RectHeightOf(rect));
    // The way there and back rounds twice, so only the difference counts.
    area.picture_point_to_window_point(pointer, &to);
    window->h = static_cast<int16_t>(window->h + to.h - from.h);
    window->v = static_cast<int16_t>(window->v + to.v - from.v);
    return pointer;
}

// The list owns the new guide from here on. The position is not compared with the picture's size,
// and the document is not marked as changed.
void add_guide_direct(canvas* doc, Fixed position, bool vertical) {
    if (!doc || !doc->guides) return;
    auto* guide = new one_guide_rec;
    guide->position = position;
    insert_in_order(doc->guides->list(vertical), guide);
}

// --- Drawing

namespace {

// Where the guide's line meets the picture's top or left edge, or the other one.
Point end_of(const UmbrEditArea& area, const one_guide_rec& guide, bool vertical, bool far) {
    const canvas& doc = *area.GetCanvas();
    const Fixed other = far ? (vertical ? doc.height : doc.width) * kFixedOne : 0;
    const Fixed place[2] = {vertical ? guide.position : other, vertical ? other : guide.position};
    Point shown;
    area.picture_fixed_to_window_point(place, &shown);
    return shown;
}

// With the port's pen.
void draw_guide(const UmbrEditArea& area, const one_guide_rec& guide, bool vertical) {
    const canvas& doc = *area.GetCanvas();
    Rect within = doc.view_rect;
    // The rulers take up the top and left of the view, and the line must not run across them.
    if (doc.rulers && doc.rulers->shown) within.top += kRulerWidth, within.left += kRulerWidth;
    const ClipGuard clip;
    ClipRect(&within);
    const Point from = end_of(area, guide, vertical, false), to = end_of(area, guide, vertical, true);
    MoveTo(from.h, from.v);
    LineTo(to.h, to.v);
}

// A box along the guide's line in its ruler, at a distance from the ruler's inner edge.
Rect marker_box(const UmbrEditArea& area, const one_guide_rec& guide, bool vertical, const Rect& band, int reach,
                int depth) {
    constexpr int kGap = 3;
    const Point line = end_of(area, guide, vertical, false);
    Rect box;
    if (vertical)
        SetRect(&box, line.h - reach, band.bottom - depth, line.h + reach, band.bottom - kGap);
    else
        SetRect(&box, band.right - depth, line.v - reach, band.right - kGap, line.v + reach);
    return box;
}

void draw_guide_dot(const UmbrEditArea& area, const one_guide_rec& guide, bool vertical, const Rect& band) {
    const Look::Direction inwards = vertical ? Look::Direction::down : Look::Direction::right;
    Rect box = marker_box(area, guide, vertical, band, 4, 8), rim = box;
    InsetRect(&rim, -2, -2); // a black one would not show on a dark ruler
    Look::triangle(rim, inwards, Look::colours().text);
    Look::triangle(box, inwards, guide.color);
}

// Inverts the pixels, so a second call with the same position takes line and mark away again. The
// guide must not change between the two.
void xor_guide_line(const UmbrEditArea& area, const one_guide_rec& guide, bool vertical, const Rect& band) {
    const PortGuard port(GetWindowPort(area.GetWindow()));
    const PenGuard pen;
    PenNormal();
    PenMode(patXor);
    draw_guide(area, guide, vertical);
    const ClipGuard clip;
    ClipRect(&band);
    const Rect marker = marker_box(area, guide, vertical, band, 2, 8);
    PaintRect(&marker);
}

} // namespace

void draw_guides(const UmbrEditArea& area) {
    guide_lists_rec* guides = area.GetCanvas()->guides.get();
    if (!guides || !guides->shown) return;
    const PortGuard port(GetWindowPort(area.GetWindow()));
    const PenGuard pen;
    PenNormal();
    for (const bool vertical : {true, false})
        for (const one_guide_rec* guide : listed<one_guide_rec>(guides->list(vertical))) {
            set_draw_color(guide->color);
            draw_guide(area, *guide, vertical);
        }
    // A selection that snapped to guides has its outline on them.
    Rect visible;
    clip_image_area(area, &visible);
    restore_marquee(area, visible);
}

void draw_guide_dots(const UmbrEditArea& area, bool vertical, const Rect& band) {
    guide_lists_rec* guides = area.GetCanvas()->guides.get();
    if (!guides || !guides->shown) return;
    for (const one_guide_rec* guide : listed<one_guide_rec>(guides->list(vertical)))
        draw_guide_dot(area, *guide, vertical, band);
}

// --- In the user's hands

namespace {

// Works on copies of the guide's values, which do_guide_ops_dialog takes over after OK, so Cancel
// leaves the guide as it was. The document must have rulers, as their unit is the one shown.
class GuideDialog : public CDialogHandler {
public:
    GuideDialog(const canvas& doc, const one_guide_rec& guide, bool vertical)
        : CDialogHandler(142, nullptr), position(guide.position), color(guide.color), locked(guide.locked),
          unit(doc.rulers->unit), resolution(doc.resolution), most(InUnit(vertical ? doc.width : doc.height)) {
        constexpr int16_t kVertical = 493, kHorizontal = 494;
        if (!Dialog()) return;
        SetText(kTitle, PStr(message_text(vertical ? kVertical : kHorizontal)));
        SetText(kUnit, PStr(suits_rulers(unit) ? title_of_unit(unit) : ""));
        RefuseLetters(Dialog(), kPosition);
        // The factor makes the division one of doubles; whole numbers would drop the fraction of a
        // pixel.
        PutDoubleUText(GetHandle(kPosition), InUnit(double{1} * position / kFixedOne), unit);
        SelectDialogItemText(Dialog(), kPosition, 0, INT16_MAX);
        SetControlValue(kLocked, locked);
        SetControlValue(kAllAlike, all_alike);
        AddHandler(kColour);
    }

    // Shared by all documents while the program runs, and set only when the dialog is accepted.
    // colour_of_new_guide reads it.
    static inline bool all_same_color = false;
    Fixed position;
    uint32_t color;
    bool locked, all_alike = all_same_color, delete_all = false;

private:
    enum Item : int16_t { kTitle = 3, kPosition, kUnit, kColour, kLocked, kAllAlike, kDeleteAll };

    double InUnit(double pixels) const { return pixels2units(pixels, unit, resolution, 100); }

    void HandleItem(int16_t item) override {
        Rect box;
        GetDialogItem(Dialog(), item, nullptr, nullptr, &box);
        Look::colourField(box, color, false);
    }

    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        constexpr int16_t kColourPrompt = 495, kSure = 143;
        if (item == kTitle || item == kUnit) SelectDialogItemText(Dialog(), kPosition, 0, INT16_MAX);
        if (item == kPosition) typed = true;
        if (item == kColour && choose_local_color(color, color, PStr(message_text(kColourPrompt))))
            DrawDialog(Dialog());
        if (item == kLocked) SetControlValue(kLocked, locked = !locked);
        if (item == kAllAlike) SetControlValue(kAllAlike, all_alike = !all_alike);
        delete_all = item == kDeleteAll && caution_alrt(kSure) == kStdOkItemIndex;
        // Deleting ends the dialog as Cancel, so the other entries are dropped; the caller looks
        // at delete_all apart from the result.
        return delete_all ? DialogChoice::Cancel : DialogChoice::None;
    }

    bool OnOk() override {
        double value = 0;
        if (!typed) return true; // the field shows it rounded
        if (!GetDoubleIText(GetHandle(kPosition), &value, 0, most, true)) return false;
        position = Truncate(units2pixels(value, unit, resolution, 100) * kFixedOne + 0.5);
        return true;
    }

    // unit and resolution must be declared before most, because its first value comes from InUnit,
    // which reads both.
    const int16_t unit;
    const double resolution, most;
    bool typed = false;
};

void do_guide_ops_dialog(canvas& doc, one_guide_rec& guide, bool vertical) {
    guide_lists_rec& guides = *doc.guides;
    GuideDialog asking(doc, guide, vertical);
    const bool accepted = asking.DoModal();
    if (accepted) {
        guide.position = asking.position;
        guide.color = asking.color;
        guide.locked = asking.locked;
        // The position may have changed, so the guide is taken out and put in again to keep the
        // list in order.
        remqueue(&guide);
        insert_in_order(guides.list(vertical), &guide);
        GuideDialog::all_same_color = asking.all_alike;
    }
    for (const bool list : {true, false}) {
        // Both lists are emptied, and with them goes the guide the dialog was opened for, so
        // nothing below may use it.
        if (asking.delete_all) free_records<one_guide_rec>(guides.list(list));
        if (!accepted || !asking.all_alike) continue;
        for (one_guide_rec* other : listed<one_guide_rec>(guides.list(list)))
            other->color = asking.color;
    }
    if (accepted || asking.delete_all) doc.dirty = true;
}

// While all guides are in one colour, a new one is too.
uint32_t colour_of_new_guide(const guide_lists_rec& guides) {
    for (const queue* list : {&guides.vertical_guides, &guides.horizontal_guides})
        if (GuideDialog::all_same_color && !emptyqueue(list))
            return static_cast<const one_guide_rec*>(list->next)->color;
    return 0;
}

void move_guide(const UmbrEditArea& area, one_guide_rec& guide, bool vertical, Point where) {
    (vertical ? where.v : where.h) = 0;
    Fixed place[2];
    area.window_point_to_picture_fixed(where, place);
    snap_to_ruler_ticks(area, place);
    guide.position = place[vertical ? 0 : 1];
}

// The guide is in no list meanwhile. One that is let go beside the picture is gone.
void drag_guide(const UmbrEditArea& area, std::unique_ptr<one_guide_rec> guide, bool vertical, const Rect& band) {
    canvas& doc = *area.GetCanvas();
    bool shown = false;
    Tessary::Umbrane::CCursor::set_cursor(vertical ? kVerticalGuideCursor : kHorizontalGuideCursor);
    track_in_view(area, [&](Point where) {
        // The old line goes while the guide still has its old position; at the first call there is
        // none yet.
        if (std::exchange(shown, true)) xor_guide_line(area, *guide, vertical, band);
        move_guide(area, *guide, vertical, where);
        xor_guide_line(area, *guide, vertical, band);
    });
    set_arrow_cursor();
    // Both edges of the picture still count as inside. Beyond them the unique_ptr goes on owning
    // the guide and frees it on return.
    if (guide->position >= 0 && guide->position <= (vertical ? doc.width : doc.height) * kFixedOne)
        insert_in_order(doc.guides->list(vertical), guide.release());
    // Set even when nothing was put back, since the guide may have come out of the list.
    doc.dirty = true;
}

// The nearest one that has its mark there, or null.
one_guide_rec* marked_guide(const UmbrEditArea& area, queue& guides, Point where, bool vertical, const Rect& band) {
    one_guide_rec* found = nullptr;
    int nearest = INT_MAX;
    for (one_guide_rec* guide : listed<one_guide_rec>(guides)) {
        // Larger than the drawn mark without its rim, 12 by 11 pixels against 8 by 5, so the areas
        // of close guides overlap and the nearest has to be found.
        const Rect marker = marker_box(area, *guide, vertical, band, kReach, 14);
        const Point line = end_of(area, *guide, vertical, false);
        const int away = std::abs(vertical ? where.h - line.h : where.v - line.v);
        if (!PtInRect(where, &marker) || away >= nearest) continue;
        nearest = away;
        found = guide;
    }
    return found;
}

} // namespace

void guide_press(const UmbrEditArea& area, Point where, bool vertical, const Rect& band, bool twice) {
    canvas& doc = *area.GetCanvas();
    if (!doc.guides) return;
    guide_lists_rec& guides = *doc.guides;
    const bool first = emptyqueue(&guides.vertical_guides) && emptyqueue(&guides.horizontal_guides);
    // With no guides at all a press turns them on, or the new one would be out of sight. If there
    // are hidden ones, the press does nothing.
    if (first) guides.shown = true;
    if (!guides.shown) return;
    if (one_guide_rec* guide = marked_guide(area, guides.list(vertical), where, vertical, band)) {
        // Comes before the test for a lock, as the dialog is where a guide is unlocked.
        if (twice) return do_guide_ops_dialog(doc, *guide, vertical);
        if (guide->locked) return;
        // Out of the list before the unique_ptr owns it, or the list would keep a pointer to a
        // guide that may be freed.
        remqueue(guide);
        return drag_guide(area, std::unique_ptr<one_guide_rec>(guide), vertical, band);
    }
    auto guide = std::make_unique<one_guide_rec>();
    guide->color = colour_of_new_guide(guides);
    move_guide(area, *guide, vertical, where);
    drag_guide(area, std::move(guide), vertical, band);
    constexpr int16_t kMarksOfGuides = 278;
    // The list is still empty when the guide was let go beside the picture.
    if (first && !emptyqueue(&guides.list(vertical))) show_hint(kMarksOfGuides);
}
