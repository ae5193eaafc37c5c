// A text as pixels, as image layers and as shapes.
#include "Platform/Basics/Resources.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/CanvasOps/Layers/Collapse.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Masks/GroupMasks.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextPlacement.h"
#include "Source/Text/TextTool.h"
#include "Source/Text/TextUndo.h"

#include <utility>

namespace {

// Body opacity at or below this counts as clear: Render draws nothing and Shows answers false, for
// the shadow too.
constexpr float kInvisible = 0.001f;

// Wraps a caller's buffer as the picture that the placement draws into. Rows and columns are
// narrowed to 16 bits, so neither may pass 32767. The rectangle is cut to the buffer, so a caller
// may hand in one that reaches past its edges.
struct Target {
    Target(uint32_t* pixels, int32_t rows, int32_t columns, const Rect& r) : rect(r.top, r.left, r.bottom, r.right) {
        picture.Init(static_cast<int16_t>(rows), static_cast<int16_t>(columns), reinterpret_cast<CPixel*>(pixels));
        rect.Intersect({0, 0, rows, columns});
    }
    CPicture picture;
    CRect rect;
};

void NameAsShadow(cruiser* item) {
    constexpr int16_t kShadow = 259;
    GetIndString(item->name, kMessageList, kShadow);
}

// In the open step of undo.
void PutInPlace(text_cruiser* item, cruiser* made) {
    // The new item is queued next to the old one, so this must happen while the old one is still
    // in the list. The old item stays readable afterwards: callers still take its text and its
    // mask.
    canvas* doc = canvas::main_buffer;
    item->text->RedrawFloater();
    item->DestroyLMCache();
    name_after_text(*item->text, made);
    if (made->kind == CruiserKind::Group) compute_group_rect(static_cast<cruiser_group*>(made));
    made->selected = item->selected;
    made->TakePlaceOf(*item);
    insqueue(item, made);
    add_undo_insert(made, nullptr);
    add_undo_delete(item, nullptr);
    if (doc->current_layer == item) set_floating_picture(doc, made);
    doc->dirty = true;
}

} // namespace

void CText::Render(const DTAffine2D& view, uint32_t* pixels, int32_t rows, int32_t columns, const Rect* rect) {
    Target to(pixels, rows, columns, *rect);
    if (GetOpacity() > kInvisible) fPlacement->RenderIntoPicture(&to.picture, to.rect, view);
}

void CText::RenderOpaque(const DTAffine2D& view, uint32_t* pixels, int32_t rows, int32_t columns, const Rect* rect) {
    // Changes the shared parameters for one call of Render, then puts the whole body set back.
    const TStandardProperties body = fParameters.body;
    fParameters.body.opacity = 1;
    fParameters.body.method = 0;
    Render(view, pixels, rows, columns, rect);
    fParameters.body = body;
}

void CText::RenderSelection(const DTAffine2D& view, uint32_t* pixels, int32_t rows, int32_t columns, const Rect* rect,
                            bool is_typed) {
    Target to(pixels, rows, columns, *rect);
    fPlacement->RenderSelectionIntoPicture(&to.picture, to.rect, view, is_typed);
}

// A clear body hides its shadow: with body opacity 0 and shadow opacity 1, both questions get
// false.
bool CText::Shows(bool shadow) const {
    return !Empty() && GetOpacity() > kInvisible &&
           (!shadow || (GetShadowMethod() != kNoShadow && GetShadowOpacity() > 0));
}

text_coverage CText::RenderMasksOnePixel(const DTAffine2D& view) {
    const auto coverage = [&](bool shadow, double opacity) {
        // Coverage is scaled by opacity and rounded: 200 at 0.5 gives 100. A part that doesn't
        // show gives 0 without asking the placement.
        return static_cast<uint8_t>(Shows(shadow) ? std::lround(fPlacement->CoverageAt(shadow, view) * opacity) : 0);
    };
    return {coverage(false, GetOpacity()), coverage(true, GetShadowOpacity()), GetShadowMethod() != kInsideShadow};
}

text_coverage text_coverage_at(text_cruiser* item, Point window) {
    DTAffine2D view;
    view.Init(on_whole_pixels(canvas::main_buffer->transforms.picture_to_window));
    return item->text->RenderMasksOnePixel(view.From({window.v, window.h, window.v, window.h}));
}

// Returns a new layer that is in no list yet and belongs to the caller, or null when memory runs
// out.
layer* CText::TileRenderText(bool shadow) {
    constexpr int kSide = 240;
    const TStandardProperties& part = shadow ? fParameters.shadow : fParameters.body;
    // An inside shadow stays within the letters, so the bounds of the text are enough for it.
    const bool cast = shadow && GetShadowMethod() != kInsideShadow;
    Rect area = (cast ? fPlacement->GetShadowDisplayBounds() : fPlacement->GetTextDisplayBounds()).PixelRect();
    if (!SectRect(&area, &fLayer->bounds, &area)) area = fLayer->bounds; // blanks alone
    layer* made = make_layer_over(canvas::main_buffer, area);
    if (!made) return nullptr;
    // From here on the area counts from the layer's own corner: with an offset of 100, a left edge
    // of 130 becomes 30.
    OffsetRect(&area, -made->offset_h, -made->offset_v);
    const Rect whole = made->whole();
    SectRect(&area, &whole, &area);
    // Visits just the tiles that the area touches: from 250 to 500 these are rows 1 and 2, as 250
    // / 240 is 1 and row 3 would start at 720.
    for (int row = area.top / kSide; row * kSide < area.bottom; ++row) {
        for (int column = area.left / kSide; column * kSide < area.right; ++column) {
            ITile* tile = made->color_plane->load_tile(column, row, true, true);
            if (!tile) return dispose_picture(made), nullptr;
            // Untouched pixels stay clear but carry the part's colour.
            std::fill_n(tile->GetData(), kSide * kSide, part.colour | kClearPixel);
            Rect within = area;
            OffsetRect(&within, -column * kSide, -row * kSide);
            // For column 1 an area from 30 to 500 becomes -210 to 260, which Target cuts to 0 to
            // 240.
            Target to(tile->GetData(), kSide, kSide, within);
            // The tile's corner goes back to document coordinates, so that letters run on unbroken
            // from tile to tile.
            const int top = row * kSide + made->offset_v, left = column * kSide + made->offset_h;
            fPlacement->RenderIntoLayer(shadow, &to.picture, to.rect, DTAffine2D().From({top, left, top, left}));
        }
    }
    shadow ? NameAsShadow(made) : name_after_text(*this, made);
    made->method = part.method;
    made->opacity = stored_opacity(part.opacity);
    made->mask_on = true;
    made->selection_bounds = area;
    return made;
}

// False means that memory ran out, and then both pointers are null. True with two null pointers
// means that nothing shows. An inside shadow gets no layer of its own here.
bool CText::RasterizeTextIntoLayers(layer*& body, layer*& shadow) {
    body = shadow = nullptr;
    if (Shows(false) && !(body = TileRenderText(false))) return false;
    if (GetShadowMethod() == kInsideShadow || !Shows(true) || (shadow = TileRenderText(true))) return true;
    dispose_cruiser(std::exchange(body, nullptr));
    return false;
}

bool CText::HasShapelessShadow() const {
    return Shows(true) && (GetShadowMethod() == kInsideShadow || fParameters.shadow.blur > 0);
}

// Without a shadow the letters go straight into the given group; with one, they get a group of
// their own beside it. Nothing to draw leaves the given group empty, which convert_text_to_shapes
// takes as its sign to stop.
void CText::GenerateShapes(cruiser_group* into) {
    if (!Shows(true)) {
        if (Shows(false)) fPlacement->GenerateShapes(false, into);
        return;
    }
    cruiser_group* body = make_empty_cruiser_group();
    fPlacement->GenerateShapes(false, body);
    if (emptyqueue(&body->children)) return dispose_cruiser(body);
    name_after_text(*this, body);
    insqueue(&into->children, body);

    cruiser* shadow = nullptr;
    if (HasShapelessShadow()) {
        shadow = TileRenderText(true);
    } else {
        auto* shapes = make_empty_cruiser_group();
        fPlacement->GenerateShapes(true, shapes);
        NameAsShadow(shadow = shapes);
    }
    // The anchor is the body itself or the head of the list, so an inside shadow lands on the
    // opposite side of the body from a cast one. A shadow layer that couldn't be made is left out,
    // and the letters remain.
    if (shadow) insqueue(GetShadowMethod() == kInsideShadow ? body : &into->children, shadow);
}

// With undoable false nothing is recorded and the caller must have a step of undo open, because
// PutInPlace adds to it.
void convert_text_to_layers(text_cruiser* item, bool undoable) {
    layer *body, *shadow;
    if (!item->text->RasterizeTextIntoLayers(body, shadow)) return void(stop_alert(kNoMemoryMessage));
    // Commands that need pixels don't stop at a clear text.
    if (!body && !item->text->Empty()) body = item->text->TileRenderText(false);
    if (!body) return;
    cruiser_group* both = shadow ? make_empty_cruiser_group() : nullptr;
    if (both) {
        insqueue(&both->children, body);
        insqueue(&both->children, shadow);
    }
    cruiser* made = both ? static_cast<cruiser*>(both) : body;
    if (undoable) {
        rec_token(token_text_to_layers);
        begin_item_edit(token_text_to_layers);
    }
    PutInPlace(item, made);
    // Callers without their own undo step get one layer if the merge succeeds, else the group
    // stays. The merged layer is a new item, so it needs the name and place of the text again, and
    // the mask below goes to it.
    if (both && !undoable) {
        set_floating_picture(canvas::main_buffer, both);
        if (layer* merged = collapse_group(both)) {
            keep_glaze(*item, *merged);
            name_after_text(*item->text, made = merged);
            made->TakePlaceOf(*item);
        }
    }
    if (item->layer_mask) mask_members(*item->layer_mask, made);
    if (undoable) done_with_undo();
    layers_changed();
}

void convert_text_to_shapes() {
    constexpr int16_t kBlurredLetters = 801, kShadowAsPixels = 802;
    text_cruiser* item = active_text_layer();
    if (!item) return;
    if (is_locked(item)) return show_hint(LayerHint::Locked);
    // A script was recorded with the answer yes.
    if (item->text->IsBlurred()) {
        if (!global_pbs) note_alert(kBlurredLetters);
        return;
    }
    if (item->text->HasShapelessShadow() && !global_pbs && stop_cancel_alert(kShadowAsPixels) != 1) return;
    cruiser_group* group = make_empty_cruiser_group();
    item->text->GenerateShapes(group);
    // Leaves before anything is recorded or a step of undo is opened, so the document is
    // unchanged.
    if (emptyqueue(&group->children)) return dispose_cruiser(group);
    rec_token(token_text_to_shapes);
    begin_item_edit(token_text_to_shapes);
    PutInPlace(item, group);
    if (item->layer_mask) mask_members(*item->layer_mask, group);
    done_with_undo();
    layers_changed();
}
