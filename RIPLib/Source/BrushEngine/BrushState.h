// The records and procedures through which the stages of a dab talk to each other.
#pragma once

#include "Platform/Basics/Types.h"

class picture;
struct pen_header;
struct contextinfo;
struct tileinfo;
struct VectorBrushMessage;

// One point of a stroke. Positions are 16.16 pixels of the picture; pressure, tilt and wheel run from 0 to 1.0, bearing
// and rotation are turns.
struct BrushSavePnt {
    Fixed x = 0;
    Fixed y = 0;
    int32_t time = 0; // ticks
    Fixed pressure = 0;
    Fixed tilt = 0;
    Fixed bearing = 0;
    Fixed wheel = 0;
    Fixed rotation = 0;
};

// A dab on its way: where it lies and how fast and in which direction the pen moves there. Both parts of the direction
// are 0 at a stroke's first point.
struct BrushTrackingState {
    BrushSavePnt* point = nullptr;
    Fixed velocity = 0; // pixels of the input segment
    Fixed dir_h = 0;
    Fixed dir_v = 0;
};

struct FixedPoint {
    Fixed h = 0;
    Fixed v = 0;
};

namespace MaskMode {
enum : uint8_t { Unmasked = 1, Selection = 2, InvertedSelection = 3 };
}
enum class Selected : uint8_t { No, OnRim, Yes };

// The brush as the store and vector procedures see it; there is one. Grain and opacity carry their value times several
// constants, so that a pixel's weight is one product and one shift.
struct BrushStateRec {
    uint32_t color = 0;
    uint32_t bkg_color = 0;
    uint32_t paper_color = 0;
    Fixed grain = 0;
    uint16_t grain_k16447 = 0;
    uint16_t grain_k516 = 0;
    uint16_t grain_k258 = 0;
    uint16_t grain_u16 = 0;
    uint16_t grain_k257 = 0;
    uint16_t opacity_k16447 = 0;
    uint16_t opacity_k516 = 0;
    uint16_t opacity_k258 = 0;
    uint16_t opacity_u16 = 0;
    uint16_t opacity_k257 = 0;
    Fixed opacity = 0;
    Fixed depth = 0;
    Fixed smoothing = 0;
    int16_t depth_8 = 0;
    int16_t smoothing_8 = 0;
    uint8_t z_drawing_type = 0;
    uint8_t z_drawing_mask = 0;
    const int16_t* absorption_table = nullptr; // by channel value
    const uint8_t* density_table = nullptr;    // by absorption
    uint32_t* mask_table = nullptr;            // 256 colours from background to paint
    uint8_t mask_mode = MaskMode::Unmasked;
    uint8_t fineness = 0;   // of the dab beside the paper's grain, to 255: 0 for all but fine lines
    uint8_t whole_edge = 0; // what the selection cuts is painted as if it were wholly selected
    uint8_t digital_wet = 0;
    uint8_t pick_up_underlying = 0;
    uint8_t clone_color = 0;
    uint8_t random_clone = 0;
    uint8_t alter_transparency = 0; // painting may change a layer's transparency
    uint8_t masked_target = 0;      // the mask lies beside the painted pixels, not in them
    Fixed dab_h = 0;
    Fixed dab_v = 0;
    int16_t mask_stride = 4; // bytes from one mask value to the next while a mask is painted
    int16_t mask_offset = 0;
};

// What a colour-modify procedure is asked.
enum BrushCMPMessage : int16_t {
    kWorksInHsv = 1,
    kIsActive = 2,
    kModifyColor = 3,
};

using StoreProc = void (*)(const pen_header* dab, Point, const FixedPoint* position, picture* target, BrushStateRec*);
using TileProc = void (*)(const pen_header* dab, Point in_tile, tileinfo*, picture* target, BrushStateRec*);
using VectorProc = void (*)(VectorBrushMessage*, BrushStateRec*);
using WarpProc = void (*)(VectorBrushMessage*, BrushStateRec*);
using ColorModifyProc = bool (*)(BrushCMPMessage, BrushTrackingState*, uint32_t* color);
using LocModifyProc = void (*)(FixedPoint* position, BrushTrackingState*);
using FirstPointProc = void (*)(picture*, BrushTrackingState*);
using NextPointProc = void (*)(BrushTrackingState*);
using EndProc = void (*)();

// The procedures in force; they stay until the method changes or a plug-in brush replaces them. The colour store and
// colour-modify procedures are globals of the application.
extern TileProc tileproc;
extern TileProc impastotileproc;
extern VectorProc vectorproc;
extern VectorProc impastovectorproc;
extern StoreProc impastostoreproc;
extern WarpProc warpproc;
extern LocModifyProc locmodifyproc;
extern FirstPointProc firstpointproc;
extern NextPointProc nextpointproc;
extern EndProc endproc;

// The plug-in interface reads and replaces the procedures through these; each answers 0. Null switches a stage off.
int32_t get_vector_proc(VectorProc*);
int32_t get_store_proc(StoreProc*);
int32_t set_store_proc(StoreProc);
int32_t get_color_modify_proc(ColorModifyProc*);
int32_t set_color_modify_proc(ColorModifyProc);
int32_t get_loc_modify_proc(LocModifyProc*);
int32_t set_loc_modify_proc(LocModifyProc);
int32_t get_general_procs(FirstPointProc*, NextPointProc*, EndProc*);
int32_t set_general_procs(FirstPointProc, NextPointProc, EndProc);
int32_t get_brush_radius(Fixed*);
int32_t get_stroke_direction(Fixed*);
int32_t get_pen_rect(const pen_header* dab, Point, Rect*);
int32_t set_wet_undo_context(); // does nothing

// Store a value together with its scaled forms. A radius below that of a broad tip makes the grain milder.
constexpr Fixed kBroadTip = kFixedOne * 5 / 2;
void set_brush_state_grain(Fixed, Fixed radius = kBroadTip);
void set_brush_state_opacity(Fixed);
void set_brush_state_cur_color(uint32_t pixel);
void set_brush_state_bkg_color(uint32_t pixel);

// To be called whenever the current colour changes.
void brush_color_change();

// Rows and rectangles of pixels that clone, grain and well procedures work in, sized for the largest dab.
extern int16_t clone_buf_width;
extern int16_t clone_buf_height;
extern Rect wellbuf_rect; // around the dab's hot spot
extern uint32_t* clone_buf;
extern uint32_t* clone_buf2;
extern uint32_t* clone_composite_buf;
extern uint8_t* grain_buf_1;
extern uint8_t* grain_buf_2;
extern uint32_t* wellbuf;
extern uint32_t* wellbuf2;
extern uint32_t* wellbuf_depth;
extern uint32_t* wellbuf2_depth;

// The part of the target that the buffers cover, the pixel at its top left corner, and pixels from row to row.
extern Rect clone_rect;
extern uint32_t* clone_buf_org;
extern int32_t clone_buf_org_width;
extern uint32_t* clone_buf_depth_org;
extern int32_t clone_buf_depth_org_width;

void allocate_brush_buffers();
bool test_brush_buffers_allocated();
bool clone_buf_needed();
bool clone_buf2_needed();
