#include "Source/CanvasOps/CanvasSizeEngine.h"

#include "Source/Dialogs/Alerts.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Masks/Channels.h"
#include "Source/Selections/PathPrimitives.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/Cursors.h"
#include "Source/WetMedia/DigitalWet.h"

namespace {

constexpr uint32_t kNotSelected = 0xFF000000;

// What stays, and where it comes to lie.
struct Kept {
    int height, width;
    int from_row, from_column, to_row, to_column;
};

Kept KeptOf(const canvas& doc, const side_amounts& by) {
    return {doc.height + std::min<int>(by.top, 0) + std::min<int>(by.bottom, 0),
            doc.width + std::min<int>(by.left, 0) + std::min<int>(by.right, 0),
            std::max(-by.top, 0),
            std::max(-by.left, 0),
            std::max<int>(by.top, 0),
            std::max<int>(by.left, 0)};
}

// Puts a plane of the new size in the place of an old one, which is handed out.
bool ChangePlane(picture_database& live, picture_database& old, canvas& doc, const Kept& kept, int height, int width,
                 uint32_t background) {
    if (!live.valid()) return true;
    picture_database made;
    if (!picture_database::new_database(made, &doc, width, height, background, live->GetType(), live.flag(),
                                        live->GetMinVal(), live->GetMaxVal()) ||
        !made.valid())
        return false;
    std::vector<uint32_t> row(static_cast<size_t>(std::max(kept.width, 0)));
    for (int y = 0; y < kept.height && kept.width > 0; ++y) {
        live->pb_get(kept.from_row + y, kept.from_column, kept.width, row.data());
        made->pb_put(kept.to_row + y, kept.to_column, kept.width, row.data());
    }
    old = live;
    live = made;
    return true;
}

bool ChangeChannel(user_mask& channel, picture_database& old, canvas& doc, const Kept& kept, int height, int width) {
    picture_database made;
    if (!picture_database::new_database(made, &doc, (width + 3) / 4, height, channel.pixels->GetConstValue(),
                                        kPixelData, false, 0, 0) ||
        !made.valid())
        return false;
    std::vector<uint8_t> row(static_cast<size_t>(std::max(kept.width, 0)));
    for (int y = 0; y < kept.height && kept.width > 0; ++y) {
        channel.pixels->pb_get_mask_packed(kept.from_row + y, kept.from_column, kept.width, row.data(), false);
        made->pb_put_mask_packed(kept.to_row + y, kept.to_column, kept.width, row.data());
    }
    old = channel.pixels;
    channel.pixels = made;
    return true;
}

std::unique_ptr<saved_picture> Record(canvas& doc, const side_amounts& by) {
    auto saved = std::make_unique<saved_picture>();
    saved->picture = &doc;
    saved->height = doc.height;
    saved->width = doc.width;
    saved->bounds = doc.bounds;
    saved->delta_h = by.left;
    saved->delta_v = by.top;
    return saved;
}

// All or nothing: what has changed when memory ends goes back.
bool ChangePlanes(canvas& doc, saved_picture& saved, const Kept& kept, int height, int width) {
    struct Plane {
        picture_database &live, &old;
        uint32_t background;
    };
    const auto usual = [](picture_database& plane) { return plane.valid() ? plane->GetConstValue() : 0; };
    Plane planes[] = {{doc.color_plane, saved.color, doc.paper_color | kNotSelected},
                      {doc.depth_plane, saved.depth, usual(doc.depth_plane)},
                      {doc.wet_plane, saved.wet, usual(doc.wet_plane)},
                      {doc.digital_wet_plane, saved.digital_wet_plane, usual(doc.digital_wet_plane)}};
    for (Plane& plane : planes) {
        if (ChangePlane(plane.live, plane.old, doc, kept, height, width, plane.background)) continue;
        for (Plane& changed : planes)
            if (changed.old.valid()) std::swap(changed.live, changed.old);
        return false;
    }
    return true;
}

} // namespace

bool can_change_canvas_size(const canvas& doc, const side_amounts& by) {
    const int height = doc.height + by.top + by.bottom, width = doc.width + by.left + by.right;
    return height >= 1 && width >= 1 && height <= kLargestSide && width <= kLargestSide;
}

bool do_canvas_size_on_background(UmbrEditArea& area, const side_amounts& by) {
    canvas& doc = *area.GetCanvas();
    const int height = doc.height + by.top + by.bottom, width = doc.width + by.left + by.right;
    undo_stack_entry* step = newest_undo_step(&doc);
    if (!step || !can_change_canvas_size(doc, by)) return false;

    const WaitCursor wait;
    const KeepUndoStep keep(step);
    const Kept kept = KeptOf(doc, by);
    std::unique_ptr<saved_picture> saved = Record(doc, by);
    if (!ChangePlanes(doc, *saved, kept, height, width)) {
        stop_alert(kNoMemoryMessage);
        return false;
    }
    saved->whole = true;
    if (doc.digital_wet) saved->digital_wet = new DigitalWet(*doc.digital_wet);
    if (doc.golden_grid.on) saved->golden_grid = doc.golden_grid;
    if (doc.layout_grid.on) saved->layout_grid = doc.layout_grid;
    insqueue(step->pictures.prev, saved.release());
    for (user_mask* channel : listed<user_mask>(doc.user_masks)) {
        std::unique_ptr<saved_picture> record = Record(doc, by);
        record->channel = channel;
        if (!ChangeChannel(*channel, record->color, doc, kept, height, width)) {
            stop_alert(kNoMemoryMessage); // this one keeps its size
            break;
        }
        insqueue(step->pictures.prev, record.release());
    }
    doc.mosaic_plane.release();
    doc.height = static_cast<int16_t>(height);
    doc.width = static_cast<int16_t>(width);
    doc.bounds = doc.whole();
    canvas_size_picture_translate(area, doc, by.left, by.top, false);
    dirty_selection(nullptr);
    doc.dirty = true;
    return true;
}

void canvas_size_picture_translate(UmbrEditArea& area, canvas& doc, int16_t left, int16_t top, bool keep_layers) {
    const Fixed by[2] = {left * kFixedOne, top * kFixedOne};
    // Layers reach beyond the document, so that they have to follow its size too.
    if (!keep_layers)
        for (cruiser* item : listed<cruiser>(doc.children))
            add_delta_group(item, left, top);
    translate_frisket_queue(&doc.friskets, by);
    translate_annotations(&doc, left, top);
    if (doc.digital_wet) doc.digital_wet->SetWetRect(&doc);
    for (Rect* r : {&doc.effect_rect, &doc.selection_bounds}) {
        OffsetRect(r, left, top);
        if (!SectRect(r, &doc.bounds, r)) *r = {};
    }
    doc.picture_centre[0] += by[0];
    doc.picture_centre[1] += by[1];
    show_canvas_size(area, doc);
}

void show_canvas_size(UmbrEditArea& area, canvas& doc) {
    gray_border(&doc);
    inval_marquee_bits();
    area.set_view_transform();
    area.GetDocWindow()->UpdateScrollBarPositions();
    area.GetDocWindow()->UpdateZoomControls();
    doc.InvalidateEmbeddedCloneSource();
}
