// What the engines know of the application: the addresses of its globals and its functions, handed over once at
// start-up. Globals are read through their address at the moment of use, so that every later change is seen.
#pragma once

#include "Platform/Basics/Types.h"
#include "RIPLib/Source/BrushEngine/BrushState.h"
#include "RIPLib/Source/Raster/PictureView.h"

#include <vector>

class CBrush;
struct CBrushGlobals;
class IRIP;
class aa_pen;
struct DabPlan;
struct FixRect;
struct undo_stack_entry;
struct BrushDefinitionRecord;

struct UmbraneGlobalContext {
    Handle* color_set_handle = nullptr;
    int16_t* n_colors_in_set = nullptr;
    double (*clone_src)[2] = nullptr; // four control points as h, v
    double (*clone_dest)[2] = nullptr;
    int16_t* clone_awaiting = nullptr; // destination points still to be placed
    int16_t* clone_delta_h = nullptr;  // source position minus destination position
    int16_t* clone_delta_v = nullptr;
    int16_t* clone_org_h = nullptr; // four entries, as in the next three
    int16_t* clone_org_v = nullptr;
    int16_t* clone_dest_h = nullptr;
    int16_t* clone_dest_v = nullptr;
    int16_t* master_clone_delta_h = nullptr; // kept for the whole stroke
    int16_t* master_clone_delta_v = nullptr;
    int16_t* clone_cnt = nullptr; // source points placed
    int16_t* clone_max = nullptr; // control points that the clone type needs
    bool* clone_following = nullptr;
    int16_t* grain_x_offset = nullptr;
    int16_t* grain_y_offset = nullptr;
    int16_t* grain_ncols = nullptr;
    int16_t* grain_nrows = nullptr;
    int16_t* grain_x_ncols = nullptr; // bytes from one paper row to the next
    int16_t* grain_row_org = nullptr;
    int16_t* grain_col_org = nullptr;
    uint8_t* gGrainMin = nullptr;
    uint8_t* gGrainMax = nullptr;
    int16_t* penpic_nrows = nullptr; // the captured dab
    int16_t* penpic_ncols = nullptr;
    uint32_t* fore_hsv_color = nullptr;
    uint32_t* fore_rgb_color = nullptr;
    uint32_t* back_rgb_color = nullptr;
    uint32_t* draw_extents_timestamp = nullptr;
    int16_t* application_rsrcid = nullptr;
    bool* preserve_transparency = nullptr;
    bool* pick_up_underlying_color = nullptr;
    Fixed* cur_radius = nullptr;
    uint32_t* last_dab_color = nullptr;
    Fixed* stroke_direc = nullptr;
    uint32_t** sample_ramp = nullptr; // 4097 pixels of the current gradient
    ColorModifyProc* standard_colormodifyproc = nullptr;
    ColorModifyProc* colormodifyproc = nullptr;
    StoreProc* storeproc = nullptr;
    CBrushGlobals** fBrushGlobals = nullptr;
    DabPlan* dab_plan = nullptr;               // what the dabs were built by
    std::vector<aa_pen>* pen_vector = nullptr; // by angle, and then by size
    Handle* grain_body = nullptr;              // rows repeat their start for at least 240 bytes behind their end
    CBrush*** fBrushes = nullptr;
    picture** clone_source = nullptr;
    picture** main_drawing_picture = nullptr; // what the stroke paints
    canvas** main_drawing_buffer = nullptr;   // its document
    canvas** main_buffer = nullptr;           // the active document
    mask_entry** main_drawing_mask = nullptr;
    undo_stack_entry** main_drawing_undo = nullptr;
    BrushStateRec* BSR = nullptr;
    BrushDefinitionRecord* bdef = nullptr;
    bool* replaying_stroke = nullptr;

    // Brush controls that the animators and the clone brushes read.
    Fixed* vscale = nullptr;
    Fixed* vpower = nullptr;
    Fixed* master_clone_following_amount = nullptr;
};

// How much lifting brushes leave of running watercolour: 1 to 255 parts; and the mark of who paints there since.
constexpr uint8_t kAllPaint = 255, kFreshPaint = 0;

// Pixel positions come as h before v, rows as row before column.
struct UmbraneGlobalFunctions {
    using RowCombine = void (*)(uint32_t* destination, const uint32_t* source, int16_t count);

    void (*zelkTouchCanvas)() = nullptr;
    int16_t (*zelkTouchRect)(const Rect& area, picture*, int16_t plane) = nullptr;
    void (*zelkGetPictureSize)(picture*, int16_t& width, int16_t& height) = nullptr;
    void (*zelkGetPicturePixel)(picture*, PictureLayerType, uint32_t& out, int16_t h, int16_t v) = nullptr;
    void (*zelkGetPicturePixelInterp)(picture*, PictureLayerType, uint32_t& out, Fixed h, Fixed v) = nullptr;
    void (*zelkGetPictureRow)(picture*, PictureLayerType, int16_t row, int16_t column, int16_t count,
                              uint32_t* out) = nullptr;
    void (*zelkPutPictureRow)(picture*, PictureLayerType, int16_t row, int16_t column, int16_t count,
                              const uint32_t* in) = nullptr;
    void (*clone_screen_update)(Point) = nullptr;
    RowCombine fc_max_mask_flat = nullptr;
    RowCombine fc_max_mask_norm = nullptr;
    RowCombine fc_max_mask_inv = nullptr;
    RowCombine fc_opacity_mask_flat = nullptr;
    RowCombine fc_opacity_mask_norm = nullptr;
    RowCombine fc_opacity_mask_inv = nullptr;
    uint32_t (*load_pixel_layer)(picture*, PictureLayerType, int16_t h, int16_t v) = nullptr;
    uint32_t (*load_pixel)(picture*, int16_t h, int16_t v) = nullptr;
    uint32_t (*load_averaged_pixel)(picture*, int16_t h, int16_t v, Fixed radius) = nullptr;
    uint32_t (*load_averaged_pixel_depth)(picture*, int16_t h, int16_t v, Fixed radius) = nullptr;
    uint32_t (*load_averaged_pixel_composited)(canvas*, int16_t h, int16_t v, Fixed radius) = nullptr;
    uint32_t (*load_pixel_mask)(picture*, user_mask*, int16_t h, int16_t v) = nullptr; // in the top byte
    uint32_t (*load_pixel_composited)(canvas*, int16_t h, int16_t v) = nullptr;
    uint32_t (*load_pixel_composited_below_floater)(canvas*, picture* layer, int16_t h, int16_t v) = nullptr;
    uint32_t (*load_median_dye_pixel)(picture*, PictureLayerType, int16_t h, int16_t v, Fixed radius) = nullptr;
    void (*pixel_combine)(picture* layer, uint32_t* destination, uint32_t* source) = nullptr;
    uint32_t (*pb_get_tmap)(picture*, Fixed h, Fixed v) = nullptr;
    uint32_t (*pb_get_tmap_alpha)(picture*, Fixed h, Fixed v) = nullptr;
    uint32_t (*pb_get_tmap_composited)(canvas*, Fixed h, Fixed v) = nullptr;
    uint32_t (*pb_get_tmap_composited_below_floater)(canvas*, picture* layer, Fixed h, Fixed v) = nullptr;
    uint32_t (*pb_get_tmap_dd)(picture*, Fixed h, Fixed v) = nullptr;
    uint32_t (*pb_get_cubic_tmap_alpha)(picture*, Fixed h, Fixed v) = nullptr;
    void (*pb_get_composited_below_floater)(canvas*, picture* layer, int16_t row, int16_t column, int16_t count,
                                            uint32_t* out) = nullptr;
    void (*pb_get_composited)(canvas*, int16_t row, int16_t column, int16_t count, uint32_t* out, bool flag) = nullptr;
    int16_t (*GetOrgX)(picture*) = nullptr;
    int16_t (*GetOrgY)(picture*) = nullptr;
    void (*set_arrow_cursor)() = nullptr;
    void (*set_wait_cursor)() = nullptr;
    void (*SetDeformableGhost)(int, int, int, Point* outline, int, int) = nullptr;
    void (*add_clone_dest_cp)(Point) = nullptr;
    void (*composite_start)() = nullptr;
    void (*test_update_ramp)() = nullptr;
    int16_t (*get_methods_category)() = nullptr;              // 5 for the cloning methods
    bool (*wk_fraction)(uint16_t done, bool force) = nullptr; // true when the user cancelled
    void (*build_brush_notify_change)() = nullptr;
    void (*wk_start)(const unsigned char* title) = nullptr;
    void (*wk_done)() = nullptr;
    bool (*try_reuse_dab_from_current_variant)() = nullptr;
    void (*float_combine_setup)(picture* layer, bool alpha) = nullptr;
    void (*start_undo_stroke_start)() = nullptr;
    void (*stop_alert)(int16_t id) = nullptr;
    void (*grain_get)(int16_t row, int16_t column, int16_t count, uint8_t* out) = nullptr;
    bool (*GetDirectionalGrain)() = nullptr;
    // Makes a tile ready for a change, saving it into the copy first when asked. True means that it could not be
    // saved and must be left alone.
    bool (*touch_tile)(IPictureDatabase*, int16_t column, int16_t row, bool save, IPictureDatabase* copy) = nullptr;
    void (*Umbrane_draw_picture)(canvas*, Rect*, void* region) = nullptr;
    void (*printable_color_check)(uint32_t* color) = nullptr;
    int16_t (*get_draw_style_brush_value)() = nullptr;
    void (*InvalidateMixerWells)() = nullptr;
    bool (*GetMixerBrushWells)(uint32_t* wells, uint32_t* copy, bool& reversed) = nullptr; // 100 colours each
    void (*CopyToMixerBrushWells)(const uint32_t* wells, bool reversed) = nullptr;
    void (*CopyTo2DMixerBrushWells)(const uint32_t* table) = nullptr; // 100 by 100 colours
    bool (*ChargeWellFromMixer)() = nullptr;
    uint32_t (*MixerWellColor)(float x, float y) = nullptr; // coverage in the top byte
    bool (*RIP_memory_prep)(uint64_t bytes) = nullptr;
    void (*finish_batch_draw)() = nullptr;
    void (*output_point_update)(Rect* dab, int16_t, bool force) = nullptr;

    // The documents, as far as the engines must see into them.
    PictureView (*view_picture)(picture*) = nullptr;
    DocumentView (*view_document)(canvas*) = nullptr;
    MaskView (*view_mask)(mask_entry*) = nullptr;
    canvas* (*as_document)(picture*) = nullptr;                           // null when the picture is none
    IPictureDatabase* (*undo_plane)(canvas*, PictureLayerType) = nullptr; // of the open undo step; null without one

    // Wet paint that a picture keeps account of: makes the account where there is none yet, and notes that paint
    // landed.
    void (*prepare_digital_wet)(picture*) = nullptr;
    void (*touch_digital_wet)(picture*) = nullptr;
    // Adds to the wet part of a watercolour layer.
    void (*add_wet_rect)(picture*, const Rect&) = nullptr;
    // Where it notes, from a pixel on, how much paint was left there by brushes that lift; null while it needn't.
    uint8_t* (*paint_left)(picture*, int row, int column) = nullptr;
};

extern UmbraneGlobalContext glbUmbrane;
extern UmbraneGlobalFunctions glbFunc;
extern BrushStateRec* pBSR;
extern IRIP* rip;

// Copies both tables, which may go out of scope afterwards.
void BEInit(const UmbraneGlobalContext&, const UmbraneGlobalFunctions&);

// Prepares the engine's own tables and resets the current brush. False leaves the brush as it was.
bool BrushEngine_brush_init(IRIP&);

// The stroke paints a layer rather than the document itself. A document is a picture by its first base, so that both
// pointers hold the same address.
inline bool painting_a_layer() {
    return static_cast<const void*>(*glbUmbrane.main_drawing_picture) !=
           static_cast<const void*>(*glbUmbrane.main_drawing_buffer);
}

// The mask that takes the stroke's paint; of the kind "image" when the picture does.
inline MaskView painted_mask() {
    mask_entry* entry = *glbUmbrane.main_drawing_mask;
    return entry ? glbFunc.view_mask(entry) : MaskView{};
}
