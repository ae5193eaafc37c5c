// What the engines know of the application: the addresses of its globals and its functions, handed over once at
// start-up. Globals are read through their address at the moment of use, so that every later change is seen. The
// numbers are the slots by which old plug-ins and notes name the entries; the order of the fields is theirs.
#pragma once

#include "Platform/Basics/Types.h"
#include "RIPLib/Source/BrushEngine/BrushState.h"
#include "RIPLib/Source/Raster/PictureView.h"

class CBrush;
struct CBrushGlobals;
class IRIP;
struct aa_pen;
struct FixRect;
struct undo_stack_entry;
struct BrushDefinitionRecord;

struct UmbraneGlobalContext {
    // 0 and 1 are free.
    Handle* color_set_handle = nullptr;         // 2
    int16_t* n_colors_in_set = nullptr;         // 3
    double (*clone_src)[2] = nullptr;           // 4: four control points as h, v
    double (*clone_dest)[2] = nullptr;          // 5
    int16_t* clone_awaiting = nullptr;          // 6: destination points still to be placed
    int16_t* clone_delta_h = nullptr;           // 7: source position minus destination position
    int16_t* clone_delta_v = nullptr;           // 8
    int16_t* clone_org_h = nullptr;             // 9: four entries each, to 12
    int16_t* clone_org_v = nullptr;             // 10
    int16_t* clone_dest_h = nullptr;            // 11
    int16_t* clone_dest_v = nullptr;            // 12
    int16_t* master_clone_delta_h = nullptr;    // 13: kept for the whole stroke
    int16_t* master_clone_delta_v = nullptr;    // 14
    int16_t* clone_cnt = nullptr;               // 15: source points placed
    int16_t* clone_max = nullptr;               // 16: control points that the clone type needs
    bool* clone_following = nullptr;            // 17
    int16_t* grain_x_offset = nullptr;          // 18
    int16_t* grain_y_offset = nullptr;          // 19
    int16_t* grain_ncols = nullptr;             // 20
    int16_t* grain_nrows = nullptr;             // 21
    int16_t* grain_x_ncols = nullptr;           // 22: bytes from one paper row to the next
    int16_t* grain_row_org = nullptr;           // 23
    int16_t* grain_col_org = nullptr;           // 24
    uint8_t* gGrainMin = nullptr;               // 25
    uint8_t* gGrainMax = nullptr;               // 26
    uint8_t* gGrainMedian = nullptr;            // 27
    int16_t* penpic_nrows = nullptr;            // 28: the captured dab
    int16_t* penpic_ncols = nullptr;            // 29
    int16_t* n_rad_steps = nullptr;             // 30
    int16_t* n_ang_steps = nullptr;             // 31
    uint32_t* fore_hsv_color = nullptr;         // 32
    uint32_t* fore_rgb_color = nullptr;         // 33
    uint32_t* back_rgb_color = nullptr;         // 34
    int16_t* nvector = nullptr;                 // 35: pens in the pen vector
    uint32_t* draw_extents_timestamp = nullptr; // 36
    // 37 is free.
    int16_t* main_rsrcid = nullptr;                      // 38: the settings file
    int16_t* application_rsrcid = nullptr;               // 39
    bool* preserve_transparency = nullptr;               // 40
    bool* pick_up_underlying_color = nullptr;            // 41
    Fixed* cur_radius = nullptr;                         // 42
    uint32_t* last_dab_color = nullptr;                  // 43
    Fixed* stroke_direc = nullptr;                       // 44
    uint32_t** sample_ramp = nullptr;                    // 45: 4097 pixels of the current gradient
    ColorModifyProc* standard_colormodifyproc = nullptr; // 46
    ColorModifyProc* colormodifyproc = nullptr;          // 47
    StoreProc* storeproc = nullptr;                      // 48
    CBrushGlobals** fBrushGlobals = nullptr;             // 49
    aa_pen*** pen_vector = nullptr;                      // 50
    Handle* grain_body = nullptr;             // 51: rows repeat their start for at least 240 bytes behind their end
    CBrush*** fBrushes = nullptr;             // 52
    picture** clone_source = nullptr;         // 53
    picture** main_drawing_picture = nullptr; // 54: what the stroke paints
    canvas** main_drawing_buffer = nullptr;   // 55: its document
    canvas** main_buffer = nullptr;           // 56: the active document
    mask_entry** main_drawing_mask = nullptr; // 57
    undo_stack_entry** main_drawing_undo = nullptr; // 58
    BrushStateRec* BSR = nullptr;                   // 59
    BrushDefinitionRecord* bdef = nullptr;          // 60
    BrushDefinitionRecord* built_bdef = nullptr;    // 61: what the pens were last built from
    // 62 to 65 are free.
    bool* replaying_stroke = nullptr; // 66

    // Brush controls that the animators and the clone brushes read.
    Fixed* vscale = nullptr;
    Fixed* vpower = nullptr;
    Fixed* master_clone_following_amount = nullptr;
};

// Pixel positions come as h before v, rows as row before column.
struct UmbraneGlobalFunctions {
    using RowCombine = void (*)(uint32_t* destination, const uint32_t* source, int16_t count);

    void (*zelkTouchCanvas)() = nullptr;                                                                      // 0
    int16_t (*zelkTouchRect)(const Rect& area, picture*, int16_t plane) = nullptr;                            // 1
    void (*zelkGetPictureSize)(picture*, int16_t& width, int16_t& height) = nullptr;                          // 2
    void (*zelkGetPicturePixel)(picture*, PictureLayerType, uint32_t& out, int16_t h, int16_t v) = nullptr;   // 3
    void (*zelkGetPicturePixelInterp)(picture*, PictureLayerType, uint32_t& out, Fixed h, Fixed v) = nullptr; // 4
    void (*zelkGetPictureRow)(picture*, PictureLayerType, int16_t row, int16_t column, int16_t count,
                              uint32_t* out) = nullptr; // 5
    void (*zelkPutPictureRow)(picture*, PictureLayerType, int16_t row, int16_t column, int16_t count,
                              const uint32_t* in) = nullptr;                                           // 6
    void (*clone_screen_update)(Point) = nullptr;                                                      // 7
    RowCombine fc_max_mask_flat = nullptr;                                                             // 8
    RowCombine fc_max_mask_norm = nullptr;                                                             // 9
    RowCombine fc_max_mask_inv = nullptr;                                                              // 10
    RowCombine fc_opacity_mask_flat = nullptr;                                                         // 11
    RowCombine fc_opacity_mask_norm = nullptr;                                                         // 12
    RowCombine fc_opacity_mask_inv = nullptr;                                                          // 13
    uint32_t (*load_pixel_layer)(picture*, PictureLayerType, int16_t h, int16_t v) = nullptr;          // 14
    uint32_t (*load_pixel)(picture*, int16_t h, int16_t v) = nullptr;                                  // 15
    uint32_t (*load_averaged_pixel)(picture*, int16_t h, int16_t v, Fixed radius) = nullptr;           // 16
    uint32_t (*load_averaged_pixel_depth)(picture*, int16_t h, int16_t v, Fixed radius) = nullptr;     // 17
    uint32_t (*load_averaged_pixel_composited)(canvas*, int16_t h, int16_t v, Fixed radius) = nullptr; // 18
    uint32_t (*load_pixel_mask)(picture*, user_mask*, int16_t h, int16_t v) = nullptr; // 19: in the top byte
    uint32_t (*load_pixel_composited)(canvas*, int16_t h, int16_t v) = nullptr;        // 20
    uint32_t (*load_pixel_composited_below_floater)(canvas*, picture* layer, int16_t h, int16_t v) = nullptr;    // 21
    uint32_t (*load_median_dye_pixel)(picture*, PictureLayerType, int16_t h, int16_t v, Fixed radius) = nullptr; // 22
    void (*pixel_combine)(picture* layer, uint32_t* destination, uint32_t* source) = nullptr;                    // 23
    void (*save_pixel_layer)(picture*, PictureLayerType, int16_t h, int16_t v, uint32_t pixel) = nullptr;        // 24
    uint32_t (*pb_get_tmap)(picture*, Fixed h, Fixed v) = nullptr;                                               // 25
    uint32_t (*pb_get_tmap_alpha)(picture*, Fixed h, Fixed v) = nullptr;                                         // 26
    uint32_t (*pb_get_tmap_composited)(canvas*, Fixed h, Fixed v) = nullptr;                                     // 27
    uint32_t (*pb_get_tmap_composited_below_floater)(canvas*, picture* layer, Fixed h, Fixed v) = nullptr;       // 28
    uint32_t (*pb_get_tmap_dd)(picture*, Fixed h, Fixed v) = nullptr;                                            // 29
    uint32_t (*pb_get_cubic_tmap_alpha)(picture*, Fixed h, Fixed v) = nullptr;                                   // 30
    void (*pb_get_composited_below_floater)(canvas*, picture* layer, int16_t row, int16_t column, int16_t count,
                                            uint32_t* out) = nullptr; // 31
    // The two pixels of the upper and of the lower row, and the 15-bit fractions between them.
    void (*pb_get_tmap_neighborhood)(picture*, PictureLayerType, Fixed h, Fixed v, uint32_t* upper, uint32_t* lower,
                                     uint16_t& fraction_h, uint16_t& fraction_v, const FixRect* region,
                                     Fixed offset) = nullptr; // 32
    void (*pb_get_composited)(canvas*, int16_t row, int16_t column, int16_t count, uint32_t* out,
                              bool flag) = nullptr;                                         // 33
    int16_t (*GetOrgX)(picture*) = nullptr;                                                 // 34
    int16_t (*GetOrgY)(picture*) = nullptr;                                                 // 35
    void (*set_arrow_cursor)() = nullptr;                                                   // 36
    void (*set_wait_cursor)() = nullptr;                                                    // 37
    void (*SetDeformableGhost)(int, int, int, Point* outline, int, int) = nullptr;          // 38
    void (*inval_picture_rect)(canvas*, Rect*) = nullptr;                                   // 39
    void (*save_for_undo)(canvas*, Rect*, int16_t kind) = nullptr;                          // 40
    void (*save_floating_for_undo)(canvas*, picture* layer, Rect*, int16_t kind) = nullptr; // 41
    void (*done_with_undo)() = nullptr;                                                     // 42
    void (*rec_dry)() = nullptr;                                                            // 43
    void (*add_clone_dest_cp)(Point) = nullptr;                                             // 44
    void (*composite_start)() = nullptr;                                                    // 45
    bool (*set_drawing_buffer)() = nullptr;                                                 // 46
    void (*test_update_ramp)() = nullptr;                                                   // 47
    int16_t (*get_methods_category)() = nullptr; // 48: 5 for the cloning methods
    uint32_t (*interpolate_neighborhood)(uint32_t* upper, uint32_t* lower, uint16_t fraction_h,
                                         uint16_t fraction_v) = nullptr; // 49
    bool (*wk_fraction)(uint16_t done, bool force) = nullptr;            // 50: true when the user cancelled
    void (*build_brush_notify_change)() = nullptr;                       // 51
    void (*wk_start)(const unsigned char* title) = nullptr;              // 52
    void (*wk_done)() = nullptr;                                         // 53
    bool (*try_reuse_dab_from_current_variant)() = nullptr;              // 54
    void (*float_combine_setup)(picture* layer, bool alpha) = nullptr;   // 55
    void (*start_undo_stroke_start)() = nullptr;                         // 56
    void (*stop_alert)(int16_t id) = nullptr;                            // 57
    void (*grain_get)(int16_t row, int16_t column, int16_t count, uint8_t* out) = nullptr; // 58
    bool (*GetDirectionalGrain)() = nullptr;                                               // 59
    // 60: makes a tile ready for a change, saving it into the copy first when asked. True means that it could not be
    // saved and must be left alone.
    bool (*touch_tile)(IPictureDatabase*, int16_t column, int16_t row, bool save, IPictureDatabase* copy) = nullptr;
    void (*error)(const char* text) = nullptr;                                             // 61
    void (*Umbrane_draw_picture)(canvas*, Rect*, void* region) = nullptr;                  // 62
    void (*printable_color_check)(uint32_t* color) = nullptr;                              // 63
    int16_t (*get_draw_style_brush_value)() = nullptr;                                     // 64
    void (*InvalidateMixerWells)() = nullptr;                                              // 65
    bool (*GetMixerBrushWells)(uint32_t* wells, uint32_t* copy, bool& reversed) = nullptr; // 66: 100 colours each
    void (*CopyToMixerBrushWells)(const uint32_t* wells, bool reversed) = nullptr;         // 67
    void (*CopyTo2DMixerBrushWells)(const uint32_t* table) = nullptr;                      // 68: 100 by 100 colours
    bool (*ChargeWellFromMixer)() = nullptr;                                               // 69
    uint32_t (*MixerWellColor)(float x, float y) = nullptr;                // 70: coverage in the top byte
    bool (*RIP_memory_prep)(uint64_t bytes) = nullptr;                     // 71
    void (*finish_batch_draw)() = nullptr;                                 // 72
    void (*output_point_update)(Rect* dab, int16_t, bool force) = nullptr; // 73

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
