/*
 * Connects the brush engine to the application. InitBrushEngine builds a context, mostly addresses
 * of the application's variables, and a table of functions, and passes both to BEInit. Through the
 * addresses the engine and the application work on the same variables, so nothing has to be copied
 * back after a change. Four helpers fill the table by subject, some entries with the application's
 * own functions and some with small lambdas that adapt arguments or choose between kinds of
 * picture. A few services go round the table and are set on HostInfoStorage or in mip_of_picture.
 */
#include "Source/Colour/MedianCut.h"
#include "Source/strokes/BrushStartUp.h"

#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/PictureMips.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/BrushLibrary/MethodControls.h"
#include "Source/Colour/ColourSet.h"
#include "Source/Colour/ColourState.h"
#include "Source/Colour/Mixer/MixerPad.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/ContentLibraries/PaperGrain.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/CompositedLoads.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Display/CanvasDisplay.h"
#include "Source/DocumentView/Overlays/BrushGhost.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/FileIO/Printing/Separation.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/StartFacts.h"
#include "Source/Shell/BrushTracking.h"
#include "Source/WetMedia/WatercolourLayer.h"
#include "Source/brushcontrols/WaterControls.h"
#include "Source/strokes/StrokeDriver.h"
#include "Source/strokes/StrokeTokens.h"

namespace {

// What only the engine and the stroke code use; they reach it through the table.
BrushStateRec brush_state;
int16_t grain_x_offset = 0, grain_y_offset = 0;
Fixed cur_radius = 0;
uint32_t last_dab_color = 0;
// These pointers, down to fBrushes, start out null. The context carries their addresses, so
// whatever is stored through it lands here and is seen by all who hold it.
ColorModifyProc standard_colormodifyproc = nullptr, colormodifyproc = nullptr;
StoreProc storeproc = nullptr;
CBrushGlobals* fBrushGlobals = nullptr;
CBrush** fBrushes = nullptr;
DabPlan dab_plan;
std::vector<aa_pen> pen_vector;

// The variables defined above have static storage, so their addresses hold for as long as the
// program runs. For pointers such as main_drawing_picture and canvas::main_buffer the address of
// the pointer itself is given: when another document or layer becomes the target, the context
// needs no renewal.
UmbraneGlobalContext context() {
    // Designated initialisers must stand in the order in which the struct declares its members, so
    // a new entry has to go in at the matching place.
    return {
        .color_set_handle = &color_set_handle,
        .n_colors_in_set = &n_colors_in_set,
        .clone_src = clone_src,
        .clone_dest = clone_dest,
        .clone_awaiting = &clone_awaiting,
        .clone_delta_h = &clone_delta_h,
        .clone_delta_v = &clone_delta_v,
        .clone_org_h = clone_org_h,
        .clone_org_v = clone_org_v,
        .clone_dest_h = clone_dest_h,
        .clone_dest_v = clone_dest_v,
        .master_clone_delta_h = &master_clone_delta_h,
        .master_clone_delta_v = &master_clone_delta_v,
        .clone_cnt = &clone_cnt,
        .clone_max = &clone_max,
        .clone_following = &clone_following,
        .grain_x_offset = &grain_x_offset,
        .grain_y_offset = &grain_y_offset,
        .grain_ncols = &grain_ncols,
        .grain_nrows = &grain_nrows,
        .grain_x_ncols = &grain_x_ncols,
        .grain_row_org = &grain_row_org,
        .grain_col_org = &grain_col_org,
        .gGrainMin = &gGrainMin,
        .gGrainMax = &gGrainMax,
        .penpic_nrows = &penpic_nrows,
        .penpic_ncols = &penpic_ncols,
        .fore_hsv_color = &fore_hsv_color,
        .fore_rgb_color = &fore_rgb_color,
        .back_rgb_color = &back_rgb_color,
        .draw_extents_timestamp = &draw_extents_timestamp,
        .application_rsrcid = &application_rsrcid,
        .preserve_transparency = &prefs.preserve_transparency,
        .pick_up_underlying_color = &prefs.pick_up_underlying_color,
        .cur_radius = &cur_radius,
        .last_dab_color = &last_dab_color,
        .stroke_direc = &stroke_direc,
        .sample_ramp = &sample_ramp,
        .standard_colormodifyproc = &standard_colormodifyproc,
        .colormodifyproc = &colormodifyproc,
        .storeproc = &storeproc,
        .fBrushGlobals = &fBrushGlobals,
        .dab_plan = &dab_plan,
        .pen_vector = &pen_vector,
        .grain_body = &grain_body,
        .fBrushes = &fBrushes,
        .clone_source = &clone_source,
        .main_drawing_picture = &main_drawing_picture,
        .main_drawing_buffer = &main_drawing_buffer,
        .main_buffer = &canvas::main_buffer,
        .main_drawing_mask = &main_drawing_mask,
        .main_drawing_undo = &main_drawing_undo,
        .BSR = &brush_state,
        .bdef = &bdef,
        .replaying_stroke = &replaying_stroke,
        .vscale = &vscale,
        .vpower = &vpower,
        .master_clone_following_amount = &master_clone_following_amount,
    };
}

// A row of a plane, or of the selection: that lies in the document's pixels, under the picture.
void get_row(picture* p, PictureLayerType plane, int16_t row, int16_t column, int16_t count, uint32_t* out) {
    if (plane != kSelectionRows) return p->plane(plane)->pb_get_extended(row, column, count, out);
    // The document's rows and columns are wanted, so a layer's origin is added. With an origin of
    // 30 down and 100 across, row 5, column 10 of the layer is read at row 35, column 110. When
    // the document itself is painted on, nothing is added.
    const bool on_layer = p != main_drawing_buffer;
    main_drawing_buffer->color_plane->pb_get_extended(row + (on_layer ? GetOrgY(p) : 0),
                                                      column + (on_layer ? GetOrgX(p) : 0), count, out);
}

// Keeps an area's pixels in the stroke's undo step, so it has to be called before they change. The
// step is the one start_undo_for_painting has put in main_drawing_undo; while that is null nothing
// is saved. The last argument is ignored and the result is 0 either way.
int16_t touch_rect(const Rect& area, picture* p, int16_t) {
    if (main_drawing_undo) save_pixels_for_undo(main_drawing_buffer, p, &area, false);
    return 0;
}

// Pictures, pixel by pixel and row by row.
void add_pixel_functions(UmbraneGlobalFunctions& f) {
    // The lambdas in these tables capture nothing; what they need beyond their arguments comes
    // from globals, read at the time of the call.
    f.zelkTouchCanvas = [] {
        if (canvas::main_buffer) canvas::main_buffer->dirty = true;
    };
    f.zelkTouchRect = touch_rect;
    f.zelkGetPictureSize = [](picture* p, int16_t& width, int16_t& height) {
        // When a layer mask is being painted, the size is that of the mask, which
        // make_room_on_mask may have made larger than the layer. Other pictures, and other kinds
        // of mask, give the whole picture.
        const mask_entry* mask = p == main_drawing_picture ? main_drawing_mask : nullptr;
        const Rect painted =
            mask && mask->kind == MaskKind::LayerMask ? mask_extent(main_drawing_buffer, *mask) : p->whole();
        width = RectWidthOf(painted);
        height = RectHeightOf(painted);
    };
    f.zelkGetPicturePixel = [](picture* p, PictureLayerType plane, uint32_t& out, int16_t h, int16_t v) {
        out = load_pixel_layer(p, plane, h, v);
    };
    f.zelkGetPicturePixelInterp = [](picture* p, PictureLayerType plane, uint32_t& out, Fixed h, Fixed v) {
        // Only depth has a sampler of its own here; a request for any other plane is answered with
        // paint. The position is in 16.16, so it may fall between pixels.
        out = plane == kDepthPlane ? pb_get_tmap_dd(p, h, v) : pb_get_tmap_paint(view_picture(p), h, v);
    };
    f.zelkGetPictureRow = get_row;
    // Writes at once and saves nothing for undo; that is the part of touch_rect.
    f.zelkPutPictureRow = [](picture* p, PictureLayerType plane, int16_t row, int16_t column, int16_t count,
                             const uint32_t* in) { p->plane(plane)->pb_put(row, column, count, in); };

    f.load_pixel_layer = load_pixel_layer;
    f.load_pixel = load_pixel;
    f.load_averaged_pixel = load_averaged_pixel;
    f.load_averaged_pixel_depth = load_averaged_pixel_depth;
    f.load_averaged_pixel_composited = load_averaged_pixel_composited;
    f.load_pixel_mask = load_pixel_mask;
    f.load_pixel_composited = load_pixel_composited;
    f.load_pixel_composited_below_floater = load_pixel_composited_below_floater;
    f.load_median_dye_pixel = load_median_dye_pixel;
    f.pixel_combine = pixel_combine;
    f.pb_get_tmap = pb_get_tmap;
    f.pb_get_tmap_alpha = pb_get_tmap_alpha;
    f.pb_get_tmap_composited = pb_get_tmap_composited;
    f.pb_get_tmap_composited_below_floater = pb_get_tmap_composited_below_floater;
    f.pb_get_tmap_dd = pb_get_tmap_dd;
    f.pb_get_cubic_tmap_alpha = pb_get_cubic_tmap_alpha;
    f.RIP_memory_prep = RIP_memory_prep;
}

// Documents: their layers, their window, their undo steps.
void add_document_functions(UmbraneGlobalFunctions& f) {
    f.fc_max_mask_flat = fc_max_mask_flat;
    f.fc_max_mask_norm = fc_max_mask_norm;
    f.fc_max_mask_inv = fc_max_mask_inv;
    f.fc_opacity_mask_flat = fc_opacity_mask_flat;
    f.fc_opacity_mask_norm = fc_opacity_mask_norm;
    f.fc_opacity_mask_inv = fc_opacity_mask_inv;
    f.pb_get_composited_below_floater = [](canvas* doc, picture* layer, int16_t row, int16_t column, int16_t count,
                                           uint32_t* out) {
        pb_get_colors_composited(doc, layer, row, column, count, out); // paint is taken up without the light on it
    };
    f.pb_get_composited = pb_get_composited;
    f.composite_start = composite_start;
    // The cast isn't checked, so the item must really be a layer; the canvas is a picture too, but
    // won't do.
    f.float_combine_setup = [](picture* item, bool alpha) { float_combine_setup(static_cast<layer*>(item), alpha); };
    f.GetOrgX = [](picture* p) { return GetOrgX(p); };
    f.GetOrgY = [](picture* p) { return GetOrgY(p); };
    // The region travels as a void pointer and is turned back here, so `pending` has to be a
    // RgnHandle.
    f.Umbrane_draw_picture = [](canvas* doc, Rect* r, void* pending) {
        draw_picture(doc, r, static_cast<RgnHandle>(pending));
    };

    f.touch_tile = [](IPictureDatabase* live, int16_t column, int16_t row, bool save, IPictureDatabase* copy) {
        return touch_tile(live, column, row, save, copy) != 0;
    };

    f.view_picture = view_picture;
    // A variable of its own, not an entry of the table. The cast gives null when the picture has
    // no attachment or one of another type, so callers must be ready for that.
    mip_of_picture = [](picture* p) { return dynamic_cast<IMip*>(p->attachment.get()); };
    f.view_document = view_document;
    f.view_mask = view_mask;
    f.as_document = as_document;
    f.undo_plane = undo_plane;
    // Calling this again is harmless to paint that is still wet, since an existing object is kept.
    // The picture owns the new one, and dry_digital_wet_dialog deletes it. start_undo_for_painting
    // calls this through glbFunc before it opens the step.
    f.prepare_digital_wet = [](picture* p) {
        constexpr int16_t kDiffuse = 153;
        if (!p->digital_wet) p->digital_wet = new DigitalWet(p, kDiffuse);
    };
    f.touch_digital_wet = [](picture* p) {
        // Only marks paint that is there; a picture without wet paint is left alone and gets no
        // object from this.
        if (p->digital_wet) p->digital_wet->pending = true;
    };
    f.add_wet_rect = [](picture* p, const Rect& r) {
        // The kind is what makes the static cast valid. On other pictures the call does nothing.
        if (p->kind == CruiserKind::WaterColor) static_cast<water_color_layer*>(p)->add_wet_rect(r);
    };
    f.paint_left = [](picture* p, int row, int column) -> uint8_t* {
        // Null for a picture that isn't a watercolour layer, so the result has to be tested before
        // it is read.
        return p->kind == CruiserKind::WaterColor ? static_cast<water_color_layer*>(p)->PaintLeft(row, column)
                                                  : nullptr;
    };
}

// The stroke, the brush and what the user chose for it.
void add_brush_functions(UmbraneGlobalFunctions& f) {
    // Sets main_drawing_undo, which touch_rect tests. It has to run before a stroke's first
    // touch_rect, or those pixels are missing from the step.
    f.start_undo_stroke_start = start_undo_stroke_start;
    f.output_point_update = output_point_update;
    f.finish_batch_draw = finish_batch_draw;
    f.get_draw_style_brush_value = []() -> int16_t { return stroke_is_straight(); };

    f.get_methods_category = get_methods_category;
    f.build_brush_notify_change = build_brush_notify_change;
    f.try_reuse_dab_from_current_variant = try_reuse_dab_from_current_variant;
    f.clone_screen_update = clone_screen_update;
    f.add_clone_dest_cp = add_clone_dest_cp;
    f.test_update_ramp = test_update_ramp;
    f.grain_get = grain_get;
    f.GetDirectionalGrain = GetDirectionalGrain;
    f.printable_color_check = printable_color_check;
    f.InvalidateMixerWells = InvalidateMixerWells;
    f.GetMixerBrushWells = GetMixerBrushWells;
    f.CopyToMixerBrushWells = CopyToMixerBrushWells;
    f.CopyTo2DMixerBrushWells = CopyTo2DMixerBrushWells;
    f.ChargeWellFromMixer = ChargeWellFromMixer;
    f.MixerWellColor = MixerWellColor;
}

void add_messages(UmbraneGlobalFunctions& f) {
    f.set_arrow_cursor = set_arrow_cursor;
    f.set_wait_cursor = set_wait_cursor;
    f.SetDeformableGhost = SetDeformableGhost;
    f.wk_start = wk_start;
    // The count is widened from 16 to 32 bits, not scaled: 32768 stays 32768.
    f.wk_fraction = [](uint16_t done, bool force) { return wk_fraction(uint32_t{done}, force); };
    f.wk_done = wk_done;
    // The braces fill by position, so the order counts: start, add colours, cut, end.
    HostInfoStorage::quantizer = {init_quantize, add_popularity, do_median_cut, term_quantize};
    f.stop_alert = [](int16_t message) { stop_alert(message); };
}

} // namespace

// All four helpers must have run before BEInit receives the table. brush_init comes later, and is
// the step that can fail.
void InitBrushEngine() {
    UmbraneGlobalFunctions functions;
    add_pixel_functions(functions);
    add_document_functions(functions);
    add_brush_functions(functions);
    add_messages(functions);
    BEInit(context(), functions);
    // Given by address, so a later change of the fringe is seen without setting this again.
    HostInfoStorage::wet_fringe = &global_wet_fringe;
}
