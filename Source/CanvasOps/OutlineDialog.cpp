/*
 * Keeps an outline drawn over the picture while a dialog is open, and turns mouse events there
 * into places in the picture. Drawing is in exclusive or, so the same Xor shows the outline and
 * removes it; this holds as long as outline and handles change through Show. A press on a handle
 * goes to Drag, which a subclass can answer with Follow to get the places passed until the button
 * is up. Run takes the outline away at the end.
 */
#include "Source/CanvasOps/OutlineDialog.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Drawing/Regions.h"
#include "Platform/Events/EventQueue.h"
#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/Core/Rectangles.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/DocumentView/BesidePicture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tracking.h"
#include "Source/Palettes/PaletteDrawing.h"

#include <algorithm>

namespace {

// Set by the constructor and cleared by the destructor, so one such dialog can be open at a time.
const OutlineDialog* open_dialog = nullptr;

Rect handle_at(Point p) {
    Rect r{p.v, p.h, static_cast<int16_t>(p.v + 1), static_cast<int16_t>(p.h + 1)};
    // Grows the single pixel by 2 on all sides: for 10 the square runs from 8 up to 13, five
    // pixels. Drawing and hit test share it, so they agree.
    InsetRect(&r, -2, -2);
    return r;
}

} // namespace

OutlineDialog::OutlineDialog(int16_t id, UmbrEditArea& area, const Point* position)
    : CDialogHandler(id, area.GetWindow(), position), area(area), has_position(position) {
    update_canvas(area); // without the brush's outline
    open_dialog = this;
}

OutlineDialog::~OutlineDialog() { open_dialog = nullptr; }

const OutlineDialog* OutlineDialog::Over(const UmbrEditArea& area) {
    return open_dialog && &open_dialog->area == &area ? open_dialog : nullptr;
}

void OutlineDialog::PlaceBesideOutline() const {
    if (outline.empty()) return place_beside_picture(Dialog());
    // minmax yields the two places with the extreme x, not the numbers, hence .x below.
    const auto [left, right] = std::ranges::minmax(outline, {}, &Place::x);
    const auto [top, bottom] = std::ranges::minmax(outline, {}, &Place::y);
    place_beside_picture(Dialog(), make_rect(static_cast<int>(top.y), static_cast<int>(left.x),
                                             static_cast<int>(bottom.y), static_cast<int>(right.x)));
}

bool OutlineDialog::Run() {
    // An outline has to be shown before Run if the dialog is to keep clear of it.
    if (!has_position) PlaceBesideOutline();
    const bool confirmed = DoModal();
    Show({});
    area.Invalidate();
    return confirmed;
}

void OutlineDialog::Show(std::vector<Place> places, bool with_handles) {
    // Erases the old outline, so it must run while the old places and has_handles still stand;
    // otherwise traces remain on the screen.
    Xor();
    outline = std::move(places);
    has_handles = with_handles;
    Xor();
}

void OutlineDialog::Xor() const {
    if (outline.empty()) return;
    const DrawingOverPicture drawing(area);
    PenMode(patXor);
    for (const Place& place : outline) {
        const Rect square = handle_at(InWindow(place));
        if (has_handles) PaintRect(&square);
    }
    // Starts at corner 3 and draws to 0, 1, 2 and 3, which closes the frame. Places after the
    // fourth get a handle but no line, and an outline that isn't empty needs at least four.
    for (int corner = 3; corner <= 7; ++corner) {
        const Point p = InWindow(outline[corner % 4]);
        corner == 3 ? MoveTo(p.h, p.v) : LineTo(p.h, p.v);
    }
}

Point OutlineDialog::InWindow(Place at) const {
    // Fixed places are ordered x, y, while a Point is v, h.
    const Fixed place[2] = {RoundHalfUp(at.x * kFixedOne), RoundHalfUp(at.y * kFixedOne)};
    Point local;
    area.picture_fixed_to_window_point(place, &local);
    return local;
}

Place OutlineDialog::InPicture(Point local) const {
    Fixed place[2];
    area.window_point_to_picture_fixed(local, place);
    return {place[0] / double{kFixedOne}, place[1] / double{kFixedOne}};
}

void OutlineDialog::Follow(const std::function<void(Place)>& moved) {
    track_in_area(area, [&](Point local) { moved(InPicture(local)); });
}

void OutlineDialog::OnEventEditWindow(const EventRecord&, Point local) {
    // Where handles overlap, the one with the lowest index takes the press.
    for (size_t i = 0; has_handles && i < outline.size(); ++i) {
        const Rect square = handle_at(InWindow(outline[i]));
        if (PtInRect(local, &square)) return Drag(static_cast<int>(i), InPicture(local));
    }
}

bool OutlineDialog::TypedNumber(int16_t item, double least, double most, double* value) const {
    const double typed = QGetDoubleIText(GetHandle(item));
    // Leaves *value alone when the number is out of range, so a half-typed entry doesn't disturb
    // the last good one. Both limits are allowed.
    if (typed < least || typed > most) return false;
    *value = typed;
    return true;
}
