/*
 * Keeps the labels that name the colour under a point, each with a line from the source to its
 * text at the destination. The points are stored relative to their picture, and for_annotations
 * adds the offset back while it walks the tree of layers, so that drawing and printing start from
 * the same document coordinates. Both then place the text with compute_annotation_text_rect.
 * make_annotation also writes a record of itself, and proc_annotation plays such a record by
 * calling it again.
 */
#include "Source/DocumentView/Overlays/Annotations.h"

#include "Platform/Basics/Text.h"
#include "Source/Colour/ColourSet.h"
#include "Source/Core/Rectangles.h"
#include "Source/Document/Compositing/CompositedLoads.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/FileIO/Printing/PostScriptPage.h"
#include "Source/Fonts/InterfaceFonts.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"

bool display_annotations = true;

namespace {

// The one that was made last. It is only compared with, since it may have gone with its picture.
const annotation* selected_annotation = nullptr;

struct leader {
    Point source, destination;
};
// make_annotation records and proc_annotation reads through this one table, so that both agree on
// the order and the place of the fields.
constexpr token_field kLeader[] = {
    {"source x", kShortField, offsetof(leader, source.h), 1, 0, {4}},
    {"y", kShortField, offsetof(leader, source.v), 1, 0, {5}},
    {"dest x", kShortField, offsetof(leader, destination.h), 1, 0, {6}},
    {"y", kShortField, offsetof(leader, destination.v), 1, 0, {7}},
};

leader in_document(const picture& p, const annotation& one) {
    return {offset_point(one.source, p.offset_h, p.offset_v), offset_point(one.destination, p.offset_h, p.offset_v)};
}

// Those in sight. The layers on a hidden canvas are.
template <typename Function>
void for_annotations(cruiser_group& group, Function function) {
    if (group.is_hidden() && !group.is_document) return;
    // The canvas's own labels do go when it is hidden, unlike those of the layers on it.
    if (auto* p = dynamic_cast<picture*>(&group); p && !p->is_hidden())
        for (const annotation* one : listed<annotation>(p->annotations))
            function(*one, in_document(*p, *one));
    // The test of the kind is what makes the static_cast below valid; children of other kinds are
    // passed over.
    for (cruiser* child : listed<cruiser>(group.children))
        if (child->kind == CruiserKind::Layer || child->kind == CruiserKind::Group)
            for_annotations(*static_cast<cruiser_group*>(child), function);
}

// The label's font in the area's window, for as long as it lasts.
class Lettering {
public:
    // The members switch the port before the body sets the font, since QuickDraw keeps the font in
    // the current port.
    explicit Lettering(const UmbrEditArea& area) : port(GetWindowPort(area.GetWindow())) { set_9pt_label_font(); }

private:
    PortGuard port;
    PenGuard pen;
};

void name_after(annotation& one, uint32_t colour) {
    constexpr size_t kLongest = 31;
    bool exact = true;
    uint32_t found = 0;
    std::string name;
    // A colour without an exact match gets the nearest name with a star, cut to 30 bytes first so
    // that the star still fits into the 31.
    if (lookup_color(colour, &exact, &found, &name) && !exact) name = name.substr(0, kLongest - 1) + '*';
    SetPascal(one.label, name, kLongest);
}

} // namespace

// A steep line has its text centred above or below its end, a flat one beside it. With a width of
// 40, a line from (0, 0) to h 10, v 50 gives left 10 - 20 - 2 = -12 and top 52; one to h 50, v 10
// gives left 50 and top 1. A line without length counts as steep and has its text above.
Rect compute_annotation_text_rect(Point from, Point to, int width) {
    const int dv = to.v - from.v, dh = to.h - from.h;
    const bool upright = std::abs(dh) <= std::abs(dv);
    const int left = upright ? to.h - width / 2 - 2 : dh < 1 ? to.h - width - 4 : to.h;
    const int top = !upright ? to.v - 9 : dv < 1 ? to.v - 14 : to.v + 2;
    Rect box;
    SetRect(&box, left, top, left + width + 4, top + 12);
    return box;
}

// Hidden items count too, unlike in for_annotations, and the search ends at the first label found.
bool annotations_in_group(cruiser& item) {
    if (const auto* p = dynamic_cast<picture*>(&item); p && !emptyqueue(&p->annotations)) return true;
    if (auto* group = dynamic_cast<cruiser_group*>(&item))
        for (cruiser* child : listed<cruiser>(group->children))
            if (annotations_in_group(*child)) return true;
    return false;
}

void draw_annotations(UmbrEditArea& area, picture* p) {
    const DrawingOverPicture drawing(area);
    const Lettering lettering(area);
    ForeColor(blackColor);
    // The line comes as a copy because its points are turned into window points in place.
    for_annotations(*p, [&](const annotation& one, leader line) {
        area.picture_point_to_window_point(line.source, &line.source);
        area.picture_point_to_window_point(line.destination, &line.destination);
        MoveTo(line.source.h, line.source.v);
        LineTo(line.destination.h, line.destination.v);
        const Rect box = compute_annotation_text_rect(line.source, line.destination, StringWidth(one.label));
        MoveTo(static_cast<int16_t>(box.left + 2), static_cast<int16_t>(box.top + 9));
        DrawString(one.label);
        // Inverting comes after the text, so that the letters turn over together with their box.
        if (&one == selected_annotation) InvertRect(&box);
    });
}

void print_annotations(IPSWriter& writer, UmbrEditArea& area, picture& p, double scale) {
    const Lettering lettering(area);
    // The PostScript builds on a current font and on the name fact, neither of which is set here.
    writer.PS("0 setgray\r0.5 setlinewidth\rcurrentfont 0.75 fact div scalefont setfont\r");
    for_annotations(p, [&](const annotation& one, const leader& line) {
        send_formatted(writer, "newpath %d %d moveto\r%d %d lineto stroke\r", line.source.h, line.source.v,
                       line.destination.h, line.destination.v);
        // A label that measures 60 takes 0.67 * 180 = 120.6, cut to 120, at a scale of 1, and 60
        // at a scale of 2.
        const auto width = static_cast<int>(0.67 * (StringWidth(one.label) * 3.0 / scale));
        const Rect box = compute_annotation_text_rect(line.source, line.destination, width);
        const int x = box.left + 2, y = box.top + 9;
        // The flip makes the letters upright in coordinates that run downwards, and gsave and
        // grestore keep it from the next line and label.
        send_formatted(writer, "%d %d moveto\rgsave %d %d translate 1 -1 scale (%s) show grestore\r", x, y, x, y,
                       postscript_label(UTF8FromPascal(one.label)).c_str());
    });
}

void make_annotation(UmbrEditArea& area, picture* p, Point source, Point destination) {
    if (p->kind != CruiserKind::Layer) return;
    canvas* doc = area.GetCanvas();
    auto* one = new annotation;
    // Stored relative to the layer, so that the label goes along when the layer moves: with an
    // offset of 100, a source at 130 is kept as 30.
    one->source = offset_point(source, -p->offset_h, -p->offset_v);
    one->destination = offset_point(destination, -p->offset_h, -p->offset_v);
    // Outside the page there is no pixel to look up, so the label gets no name there.
    if (const Rect page = doc->whole(); PtInRect(source, &page))
        name_after(*one, load_pixel_composited(doc, source.h, source.v));
    insqueue(p->annotations.prev, one);
    selected_annotation = one;
    // The record holds the document's coordinates, not the layer's, because playback hands them to
    // make_annotation, which takes off the offset of the layer it finds then.
    const leader line{source, destination};
    rec_fields(token_annotation, kLeader, &line);
    doc->dirty = true;
    area.Invalidate();
}

void back_annotate(UmbrEditArea& area, picture*, annotation* label, uint32_t colour) {
    name_after(*label, colour);
    area.Invalidate();
}

// The stored points are copied as they are, so the labels keep their places relative to the new
// picture. The selection stays with the label that had it.
void copy_annotations(picture* to, picture* from) {
    for (const annotation* one : listed<annotation>(from->annotations))
        insqueue(to->annotations.prev, new annotation(*one));
}

bool proc_annotation(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    leader line;
    if (!handle_fields(token_annotation, kLeader, &line, mode, channel, header, cursor, alternate)) return false;
    canvas* doc = canvas::main_buffer;
    // In other modes, or without a document in a window, the fields have been dealt with and the
    // token counts as handled.
    if (mode != kPlayMode || !doc || !doc->GetEditArea()) return true;
    if (const playback_state& state = played_state(cursor); state.mapping) {
        xform_pnt(&state, &line.source);
        xform_pnt(&state, &line.destination);
    }
    // Without a current layer the canvas itself is the target; a current layer that is no picture
    // gets no label.
    if (auto* target = doc->current_layer ? dynamic_cast<picture*>(doc->current_layer) : doc)
        make_annotation(*doc->GetEditArea(), target, line.source, line.destination);
    return true;
}
