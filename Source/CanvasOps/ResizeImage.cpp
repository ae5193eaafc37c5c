#include "Source/CanvasOps/ResizeImage.h"

#include "Source/CanvasOps/CanvasSizeEngine.h"
#include "Source/CanvasOps/Flip.h"
#include "Source/CanvasOps/Resampling.h"
#include "Source/Core/Alerts.h"
#include "Source/Core/Progress.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoRestore.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/Masks/LayerMasks.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Shell/Cursors.h"
#include "Source/Shell/MenuBar.h"
#include "Source/WetMedia/DigitalWet.h"

namespace {

constexpr int kFarthest = 24000; // from the document's corner; room for the margins of layers stays

int Scaled(double value, double scale) { return static_cast<int>(std::floor(value * scale + 0.5)); }
int16_t Short(int value) { return static_cast<int16_t>(std::clamp(value, -kFarthest, kFarthest)); }

// All of it, also what falls on parts of pixels.
Rect ScaledRect(const Rect& r, double scale) {
    return {Short(static_cast<int>(std::floor(r.top * scale))), Short(static_cast<int>(std::floor(r.left * scale))),
            Short(static_cast<int>(std::ceil(r.bottom * scale))), Short(static_cast<int>(std::ceil(r.right * scale)))};
}

// Makes the new state of everything first. The step then exchanges it with the old one, as Undo does.
class NewSize {
public:
    NewSize(canvas& doc, double scale) : doc(doc), scale(scale) {}

    bool Make() {
        Rect page{0, 0, Short(Scaled(doc.height, scale)), Short(Scaled(doc.width, scale))};
        if (!AddPicture(doc, page)) return false;
        CruiserIterator walk(&doc.children, true, true);
        while (cruiser* item = walk.next_item()) {
            if (item->kind == CruiserKind::Layer) {
                auto& pixels = *static_cast<layer*>(item);
                Rect whole = pixels.whole();
                OffsetRect(&whole, pixels.offset_h, pixels.offset_v);
                if (!AddPicture(pixels, ScaledRect(whole, scale))) return false;
            }
            if (item->layer_mask && !AddLayerMask(*item)) return false;
        }
        return true;
    }
    void GiveTo(undo_stack_entry& step) {
        for (std::unique_ptr<saved_picture>& picture : made)
            insqueue(step.pictures.prev, picture.release());
    }

private:
    saved_picture& Add(picture& owner) {
        made.push_back(std::make_unique<saved_picture>());
        saved_picture& record = *made.back();
        for (queue* list : {&record.blocks, &record.friskets, &record.mosaic_tiles, &record.mosaic_attributes})
            initqueue(list);
        record.picture = &owner;
        return record;
    }
    ScaledAxis Rows(const Rect& from, const Rect& to) const {
        return {from.top, RectHeightOf(from), to.top, RectHeightOf(to), scale};
    }
    ScaledAxis Columns(const Rect& from, const Rect& to) const {
        return {from.left, RectWidthOf(from), to.left, RectWidthOf(to), scale};
    }

    // The rectangles say where in the document the pixels lie.
    bool AddPicture(picture& p, const Rect& to) {
        Rect from = p.whole();
        OffsetRect(&from, p.offset_h, p.offset_v);
        const ScaledAxis rows = Rows(from, to), columns = Columns(from, to);
        saved_picture& record = Add(p);
        record.height = static_cast<int16_t>(RectHeightOf(to));
        record.width = static_cast<int16_t>(RectWidthOf(to));
        record.offset_h = to.left;
        record.offset_v = to.top;
        record.bounds = p.is_document ? to : ScaledRect(p.bounds, scale);
        if (p.digital_wet) record.digital_wet = new DigitalWet(*p.digital_wet);
        struct Plane {
            picture_database &old, &made;
            Samples kind;
        };
        const Plane planes[] = {{p.color_plane, record.color, p.is_document ? Samples::colours : Samples::transparent},
                                {p.depth_plane, record.depth, Samples::numbers},
                                {p.wet_plane, record.wet, Samples::records},
                                {p.digital_wet_plane, record.digital_wet_plane, Samples::records}};
        for (const Plane& plane : planes) {
            if (!plane.old.valid()) continue;
            if (!picture_database::new_database(plane.made, &p, record.width, record.height, plane.old) ||
                !plane.made.valid())
                return false;
            resample(plane.old, plane.made, plane.kind, rows, columns);
        }
        for (const annotation* label : listed<const annotation>(p.annotations)) {
            auto* moved = new annotation(*label);
            for (Point* place : {&moved->source, &moved->destination})
                *place = {Short(Scaled(place->v, scale)), Short(Scaled(place->h, scale))};
            insqueue(record.blocks.prev, moved);
        }
        if (p.is_document) {
            for (int i = 0; i < 2; ++i)
                record.view_centre[i] = static_cast<Fixed>(doc.picture_centre[i] * scale);
            record.saved_rect = ScaledRect(doc.effect_rect, scale);
            SectRect(&record.saved_rect, &to, &record.saved_rect);
        }
        for (user_mask* channel : listed<user_mask>(p.user_masks))
            if (!AddMask(p, *channel, from, to)) return false;
        return true;
    }

    bool AddMask(picture& owner, user_mask& mask, const Rect& from, const Rect& to) {
        saved_picture& record = Add(owner);
        record.channel = &mask;
        if (!picture_database::new_database(record.color, &owner, (RectWidthOf(to) + 3) / 4, RectHeightOf(to),
                                            mask.pixels) ||
            !record.color.valid())
            return false;
        resample(mask.pixels, record.color, Samples::masks, Rows(from, to), Columns(from, to));
        return true;
    }

    bool AddLayerMask(cruiser& item) {
        layer_mask& mask = *item.layer_mask;
        const Rect from = mask.GetFullRect(), to = ScaledRect(from, scale);
        picture& owner = item.kind == CruiserKind::Layer ? static_cast<picture&>(static_cast<layer&>(item)) : doc;
        if (!AddMask(owner, mask, from, to)) return false;
        saved_picture& record = *made.back();
        record.mask_bounds = ScaledRect(mask.placement, scale);
        record.bounds = to;
        OffsetRect(&record.bounds, static_cast<int16_t>(-record.mask_bounds.left),
                   static_cast<int16_t>(-record.mask_bounds.top));
        return true;
    }

    canvas& doc;
    double scale;
    std::vector<std::unique_ptr<saved_picture>> made;
};

struct scaling {
    double scale = 1;
};
constexpr token_field kScale[] = {{"scale", kDoubleField, offsetof(scaling, scale), 0.01, 100, {231}, false, "%8.5f"}};

bool Resize(canvas* doc, double scale) {
    constexpr int16_t kNoMemory = 11, kTitle = 156;
    const WaitCursor wait;
    const ProgressScope progress(kTitle);
    deselect_floater(doc, false);
    do_selection_none(doc);
    NewSize size(*doc, scale);
    if (!size.Make() || !init_other_undo(doc, kUndoResize, token_resize_image, false)) {
        stop_alert(kNoMemory);
        return false;
    }
    undo_stack_entry& step = *newest_undo_step(doc);
    step.resolution = doc->resolution;
    size.GiveTo(step);
    exchange_resized_pictures(step);
    done_with_undo();
    CruiserIterator walk(&doc->children, false, true);
    while (cruiser* item = walk.next_item()) {
        if (item->kind != CruiserKind::Layer) continue;
        recompute_mask_bounds(static_cast<layer*>(item), true);
        normalize_layer_border(static_cast<layer*>(item));
    }
    doc->dirty = true;
    return true;
}

} // namespace

bool resize_the_image(double scale) {
    canvas* doc = canvas::main_buffer;
    if (!doc || doc->frame_stack) return false;
    const int height = Scaled(doc->height, scale), width = Scaled(doc->width, scale);
    if (height < 1 || width < 1 || height > kLargestSide || width > kLargestSide || !make_all_plain(doc)) return false;
    const bool broadcasting = temp_suspend_broadcasting();
    const bool done = Resize(doc, scale);
    temp_resume_broadcasting(broadcasting);
    if (!done) return false;
    menu_update();
    const scaling values{scale};
    rec_fields(token_resize_image, kScale, &values);
    return true;
}

bool proc_resize_image(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    scaling values;
    if (!handle_fields(token_resize_image, kScale, &values, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) resize_the_image(values.scale);
    return true;
}
