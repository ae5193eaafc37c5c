/*
 * Keeps what the stages of a dab share: the procedures in force, the brush state's colours, grain
 * and opacity, and the working buffers. Grain and opacity are stored together with their
 * multiples, so that the vector procedures can weigh pixels cheaply. The buffer sizes are globals
 * that have to be set before allocate_brush_buffers renews the buffers from them. Afterwards
 * test_brush_buffers_allocated tells whether the clone buffers that the current store procedure
 * calls for are there.
 */
#include "RIPLib/Source/BrushEngine/BrushState.h"
#include "Platform/Basics/Memory.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CloneStore.h"
#include "RIPLib/Source/BrushEngine/DabPlan.h"
#include "RIPLib/Source/BrushEngine/DirectionalGrain.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/TileWalk.h"
#include "RIPLib/Source/StrokeBrushes/Brush.h"

TileProc tileproc = nullptr;
TileProc impastotileproc = nullptr;
VectorProc vectorproc = nullptr;
VectorProc impastovectorproc = nullptr;
StoreProc impastostoreproc = nullptr;
WarpProc warpproc = nullptr;
LocModifyProc locmodifyproc = nullptr;
FirstPointProc firstpointproc = nullptr;
NextPointProc nextpointproc = nullptr;
EndProc endproc = nullptr;

namespace {

// Serves the getters: the value goes out through the pointer, which must point to storage, and the
// result is 0.
template <typename Value>
int32_t answer(Value* out, Value value) {
    *out = value;
    return 0;
}
template <typename Value>
int32_t replace(Value& held, Value value) {
    held = value;
    return 0;
}

// Rounds to the nearest whole number: 0.5 times 257 is 128.5 and becomes 129. The product is taken
// in 64 bits, and for values up to 1.0 the factors used here leave a result that fits 16 bits.
uint16_t scaled(Fixed value, int factor) { return static_cast<uint16_t>((int64_t{value} * factor + 0x8000) >> 16); }
// 1.0 is 0x10000, which would wrap to 0 in 16 bits, so it is held at 0xFFFF.
uint16_t as_fraction(Fixed value) { return value < kFixedOne ? static_cast<uint16_t>(value) : 0xFFFF; }

} // namespace

int32_t get_vector_proc(VectorProc* out) { return answer(out, vectorproc); }
int32_t get_store_proc(StoreProc* out) { return answer(out, *glbUmbrane.storeproc); }
int32_t set_store_proc(StoreProc proc) { return replace(*glbUmbrane.storeproc, proc); }
int32_t get_color_modify_proc(ColorModifyProc* out) { return answer(out, *glbUmbrane.colormodifyproc); }
int32_t set_color_modify_proc(ColorModifyProc proc) { return replace(*glbUmbrane.colormodifyproc, proc); }
int32_t get_loc_modify_proc(LocModifyProc* out) { return answer(out, locmodifyproc); }
int32_t set_loc_modify_proc(LocModifyProc proc) { return replace(locmodifyproc, proc); }
int32_t get_brush_radius(Fixed* out) { return answer(out, *glbUmbrane.cur_radius); }
int32_t get_stroke_direction(Fixed* out) { return answer(out, *glbUmbrane.stroke_direc); }
int32_t set_wet_undo_context() { return 0; }

int32_t get_general_procs(FirstPointProc* first, NextPointProc* next, EndProc* end) {
    *first = firstpointproc;
    *next = nextpointproc;
    *end = endproc;
    return 0;
}
// The three are replaced together. To change one alone, read them with get_general_procs and pass
// the other two back.
int32_t set_general_procs(FirstPointProc first, NextPointProc next, EndProc end) {
    firstpointproc = first;
    nextpointproc = next;
    endproc = end;
    return 0;
}

// Lays the dab's centre on the point. Bottom and right are one past the last pixel: with the point
// at row 100, a centre at 8 and 17 rows, the rectangle runs from 92 to 109.
int32_t get_pen_rect(const pen_header* dab, Point point, Rect* out) {
    const auto top = static_cast<int16_t>(point.v - dab->center_v),
               left = static_cast<int16_t>(point.h - dab->center_h);
    *out = {top, left, static_cast<int16_t>(top + dab->nrows), static_cast<int16_t>(left + dab->ncols)};
    return 0;
}

void set_brush_state_grain(Fixed grain, Fixed radius) {
    constexpr Fixed kFinest = kFixedOne;
    // Falls from 255 at a radius of 1.0 to 0 at 2.5; a radius of 1.75 gives 127. The clamp keeps
    // the result within a byte.
    pBSR->fineness = static_cast<uint8_t>(int64_t{255} * (kBroadTip - std::clamp(radius, kFinest, kBroadTip)) /
                                          (kBroadTip - kFinest));
    pBSR->grain = grain;
    pBSR->grain_k16447 = scaled(grain, 16447);
    pBSR->grain_k516 = scaled(grain, 516);
    pBSR->grain_k258 = scaled(grain, 258);
    pBSR->grain_k257 = scaled(grain, 257);
    pBSR->grain_u16 = as_fraction(grain);
}

// The forms must change together, because the procedures read different ones: lay_unmasked weighs
// with opacity_k16447, while the choice of rounding looks at opacity itself.
void set_brush_state_opacity(Fixed opacity) {
    pBSR->opacity = opacity;
    pBSR->opacity_k16447 = scaled(opacity, 16447);
    pBSR->opacity_k516 = scaled(opacity, 516);
    pBSR->opacity_k258 = scaled(opacity, 258);
    pBSR->opacity_k257 = scaled(opacity, 257);
    pBSR->opacity_u16 = as_fraction(opacity);
}

// Stores the pixel alone; the mask table and a computed brush follow a new colour through
// brush_color_change.
void set_brush_state_cur_color(uint32_t pixel) { pBSR->color = pixel; }
void set_brush_state_bkg_color(uint32_t pixel) { pBSR->bkg_color = pixel; }

void brush_color_change() {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    // These two methods paint from the table and not from the colour itself, so it has to be built
    // anew.
    if (brush.pen_type == PenMethod::MaskColorize || brush.pen_type == PenMethod::GrainColorize) build_mask_table();
    if (CBrushGlobals* globals = *glbUmbrane.fBrushGlobals) {
        globals->color.Put(*glbUmbrane.fore_rgb_color);
        // Comes after the colour is put in the globals, so that the set-up can find the new one
        // there.
        if (brush.is_computed_brush() && globals->current) globals->current->SetUp();
    }
    glbFunc.InvalidateMixerWells();
}

// Setting these sizes or wellbuf_rect does not resize anything until allocate_brush_buffers runs
// again.
int16_t clone_buf_width = 0;
int16_t clone_buf_height = 0;
Rect wellbuf_rect;
uint32_t* clone_buf = nullptr;
uint32_t* clone_buf2 = nullptr;
uint32_t* clone_composite_buf = nullptr;
uint8_t* grain_buf_1 = nullptr;
uint8_t* grain_buf_2 = nullptr;
uint32_t* wellbuf = nullptr;
uint32_t* wellbuf2 = nullptr;
uint32_t* wellbuf_depth = nullptr;
uint32_t* wellbuf2_depth = nullptr;
Rect clone_rect;
uint32_t* clone_buf_org = nullptr;
int32_t clone_buf_org_width = 0;
uint32_t* clone_buf_depth_org = nullptr;
int32_t clone_buf_depth_org_width = 0;

void allocate_brush_buffers() {
    const auto renew = [](auto*& buffer, int64_t count) {
        using Entry = std::remove_reference_t<decltype(*buffer)>;
        // The old buffer is given up before the new one is asked for, so a pointer into it that
        // was kept elsewhere is dead from here on, and its contents are not carried over.
        DisposePtr(reinterpret_cast<Ptr>(buffer));
        const int64_t bytes = count * int64_t{sizeof(Entry)};
        // NewPtrClear takes a 32-bit size. 30000 by 30000 pixels of 4 bytes are 3.6 billion bytes,
        // which would not fit, so the buffer becomes null instead of too small.
        buffer = bytes <= INT32_MAX ? reinterpret_cast<Entry*>(NewPtrClear(static_cast<int32_t>(bytes))) : nullptr;
    };
    clone_rect = {}; // whoever fills a buffer says where it lies
    const int64_t width = clone_buf_width, height = clone_buf_height;
    const int64_t well = int64_t{wellbuf_rect.right - wellbuf_rect.left} * (wellbuf_rect.bottom - wellbuf_rect.top);
    renew(clone_buf, width * height);
    renew(clone_buf2, width * height);
    renew(clone_composite_buf, 4 * width + 2);
    renew(wellbuf, well);
    renew(wellbuf2, well);
    renew(wellbuf_depth, well);
    renew(wellbuf2_depth, well);
    renew(grain_buf_1, (width + 2) * (height + 2));
    renew(grain_buf_2, width * height);
}

bool clone_buf_needed() {
    const StoreProc store = *glbUmbrane.storeproc;
    // The answer hangs on which store procedure is in force, so it has to be asked again after
    // set_store_proc.
    return lays_built_dabs(*glbUmbrane.bdef) &&
           (store == dirgrain_store || store == clone_store || store == clone_depth_store);
}

bool clone_buf2_needed() {
    // A narrower case of clone_buf_needed: whenever this buffer is needed, so is the first.
    return lays_built_dabs(*glbUmbrane.bdef) && *glbUmbrane.storeproc == dirgrain_store && pBSR->masked_target;
}

bool test_brush_buffers_allocated() {
    // A null buffer counts only when it is needed. As allocate_brush_buffers returns nothing, this
    // is how a caller learns of a failure, for the two clone buffers alone.
    return !(!clone_buf && clone_buf_needed()) && !(!clone_buf2 && clone_buf2_needed());
}
