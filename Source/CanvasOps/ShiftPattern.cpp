#include "Source/CanvasOps/ShiftPattern.h"

#include "Platform/Drawing/QuickDraw.h"
#include "Source/ContentLibraries/PreviewDrag.h"
#include "Source/Document/LayerPixels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/EventLoop.h"
#include "Source/WetMedia/DigitalWet.h"

namespace {

int wrapped(int value, int length) { return (value % length + length) % length; }
// The shortest way to the same place; half of the length stays as it is.
int nearest(int shift, int length) {
    shift %= length;
    return shift > length / 2 ? shift - length : shift < -(length / 2) ? shift + length : shift;
}

// Each row or column by `by`. Those that the move across will carry over the edge go by the tiles' offset besides.
void rotate_lines(const picture& p, IPictureDatabase& plane, bool rows, int by, int across, int offset) {
    const int lines = rows ? p.height : p.width, length = rows ? p.width : p.height;
    std::vector<uint32_t> line(static_cast<size_t>(length));
    for (int i = 0; i < lines; ++i) {
        const int shift = wrapped(by + (i + across >= lines ? -offset : i + across < 0 ? offset : 0), length);
        if (!shift) continue;
        rows ? plane.pb_get(i, 0, length, line.data()) : plane.pb_get_column(0, i, length, line.data());
        std::rotate(line.begin(), line.end() - shift, line.end());
        rows ? plane.pb_put(i, 0, length, line.data()) : plane.pb_put_column(0, i, length, line.data());
    }
}

// The selection moves with the colours.
void save_page(canvas& doc) {
    const Rect whole = doc.whole();
    save_for_undo(&doc, &whole, token_shift_pattern);
    if (open_undo_step) open_undo_step->mask_only = true;
    save_frisket_undo(&doc);
}

void shift_planes(canvas& doc, int dx, int dy) {
    for (const picture_plane plane : {&picture::color_plane, &picture::depth_plane, &picture::digital_wet_plane})
        if ((doc.*plane).valid()) shift_pattern(doc, *(doc.*plane), dx, dy);
    if (doc.digital_wet) doc.digital_wet->SetWetRect(&doc);
    inval_picture_rect(&doc, nullptr);
}

constexpr token_field kShift[] = {
    {"dx", kShortField, offsetof(Point, h), -INT16_MAX, INT16_MAX, {106}},
    {"dy", kShortField, offsetof(Point, v), -INT16_MAX, INT16_MAX, {107}},
};

void finish_shift(canvas& doc, Point total) {
    done_with_undo();
    {
        const RecordingPause pause;
        // The selection has moved with the pixels, also one that is out of force.
        delete_all_friskets(&doc);
        if (!EmptyRect(&doc.selection_bounds)) dirty_selection(nullptr);
        doc.rect_selection = false;
        fri_reset(true);
    }
    doc.dirty = true;
    rec_fields(token_shift_pattern, kShift, &total);
}

} // namespace

void shift_pattern(const picture& pattern, IPictureDatabase& plane, int dx, int dy) {
    dx = nearest(dx, pattern.width);
    dy = nearest(dy, pattern.height);
    if (pattern.wrap_kind == kColumnsShifted) {
        rotate_lines(pattern, plane, false, dy, dx, pattern.wrap_shift);
        rotate_lines(pattern, plane, true, dx, 0, 0);
    } else {
        rotate_lines(pattern, plane, true, dx, dy, pattern.wrap_kind == kRowsShifted ? pattern.wrap_shift : 0);
        rotate_lines(pattern, plane, false, dy, 0, 0);
    }
}

void pattern_shift_down(const DocEvent& e) {
    canvas& doc = *e.canvas;
    const PortGuard port(GetWindowPort(e.window));
    save_page(doc);
    Point total;
    follow_pointer([&](Point now) {
        Point there;
        doc._window_point_to_picture_point(now, &there);
        const Point wanted{static_cast<int16_t>(there.v - e.docPoint.v), static_cast<int16_t>(there.h - e.docPoint.h)};
        shift_planes(doc, wanted.h - total.h, wanted.v - total.v);
        total = wanted;
        MainDispatcher::HandleOldUpdateEvents();
    });
    finish_shift(doc, total);
}

bool proc_shift_pattern(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    Point by;
    if (!handle_fields(token_shift_pattern, kShift, &by, mode, channel, header, cursor, alternate)) return false;
    canvas* doc = canvas::main_buffer;
    if (mode != kPlayMode || !doc) return true;
    by = played_distance(by, played_state(cursor));
    by = {static_cast<int16_t>(wrapped(by.v, doc->height)), static_cast<int16_t>(wrapped(by.h, doc->width))};
    save_page(*doc);
    shift_planes(*doc, by.h, by.v);
    finish_shift(*doc, by);
    return true;
}

// Scripts can hold it; playing it changes nothing.
bool proc_super_soften(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    struct values {
        int16_t wraps = 0;
        Fixed radius = 0;
    } read;
    static constexpr token_field kFields[] = {
        {"wraps", kShortField, offsetof(values, wraps), 0, 255, {105, list_row::kCheckBox}},
        {"radius", kFixedField, offsetof(values, radius), 0, 10000, {104, list_row::kSlider}, false, "%8.3f", true},
    };
    return handle_fields(token_super_soften, kFields, &read, mode, channel, header, cursor, alternate);
}
