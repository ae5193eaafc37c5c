// Services that are called but not built yet, each with the answer for "not available". A line goes when its owner
// is built; the file only shrinks towards the end.
#include "Platform/Windows.h"
#include "RIPLib/Source/BrushEngine/CloneMapping.h"
#include "RIPLib/Source/BrushEngine/CloneStore.h"
#include "RIPLib/Source/BrushEngine/DepthWell.h"
#include "RIPLib/Source/BrushEngine/DropProcedures.h"
#include "RIPLib/Source/BrushEngine/PixelWell.h"
#include "RIPLib/Source/BrushEngine/RakeBrush.h"
#include "RIPLib/Source/StrokeBrushes/Brush.h"
#include "RIPLib/Source/StrokeBrushes/DeformableBrushes.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/DocumentView/Monitors.h"
#include "Source/Shell/Cursors.h"
#include "Source/Shell/Welcome/SplashScreen.h"

// The brush engine: rake, wells, clone and drop brushes, the image hose, brushes that bend, computed brushes.
bool init_bristles() { return true; }
void new_brush_first_point(BrushSavePnt*, StrokeParams&) {}
void new_brush_next_point(BrushSavePnt*, StrokeParams&) {}
bool use_pixel_well() { return false; }
bool use_deformable_brush() { return false; }
void pixel_well_init(Point) {}
void pixel_well_preproc(Point, const pen_header*) {}
void pixel_well_postproc(Point, const pen_header*) {}
bool use_pixel_well_depth() { return false; }
void pixel_well_depth_init(Point) {}
void pixel_well_depth_preproc(Point, const pen_header*) {}
void pixel_well_depth_postproc(Point, const pen_header*) {}
void clone_store(const pen_header*, Point, const FixedPoint*, picture*, BrushStateRec*) {}
void clone_depth_store(const pen_header*, Point, const FixedPoint*, picture*, BrushStateRec*) {}
void drop_store(const pen_header*, Point, const FixedPoint*, picture*, BrushStateRec*) {}
void drop_depth_store(const pen_header*, Point, const FixedPoint*, picture*, BrushStateRec*) {}
void map_clone_point(const Point* in, Point* out) { *out = *in; }
void map_clone_short_short(int16_t h, int16_t v, int16_t* out_h, int16_t* out_v) { *out_h = h, *out_v = v; }
void get_affine_clone_span(int16_t, int16_t, int16_t, uint32_t*) {}
void get_bilinear_clone_span(int16_t, int16_t, int16_t, uint32_t*) {}
void get_perspective_clone_span(int16_t, int16_t, int16_t, uint32_t*) {}
void affine_warpproc(VectorBrushMessage*, BrushStateRec*) {}
void bilinear_warpproc(VectorBrushMessage*, BrushStateRec*) {}
void perspective_warpproc(VectorBrushMessage*, BrushStateRec*) {}
bool structured_clone_store(picture*, const FixedPoint*, uint32_t, uint32_t, uint32_t, uint16_t, Fixed, Rect*, bool,
                            StructuredCloneParams&) {
    return false;
}
void CBrushInit() {}
void CBrush::Update(CRect&, bool) {}
void CDeformableBitmapBrush::InitializeDeformableMedia(int32_t, int32_t, double, double, double, double, double, double,
                                                       double) {}
void CDeformableBitmapBrush::UpdateDeformableMedia(BrushTrackingState*, bool) {}
void CDeformableBitmapBrush::TerminateDeformableMedia() {}

// DocumentView/Monitors: without documents, the main screen.
Monitors& Monitors::instance() {
    static Monitors monitors;
    return monitors;
}
const Rect& Monitors::getActive() const {
    static Rect screen;
    GetAvailableWindowPositioningBounds(nullptr, &screen);
    return screen;
}

// Shell/Cursors
void Tessary::Umbrane::CCursor::set_cursor(int, bool, const uint32_t*) {}
void set_arrow_cursor() {}
void set_wait_cursor() {}

// Shell/Welcome/SplashScreen
void DisposeSplash() {}

// Core/ResourceHelpers: waits for the windows' objects (Shell/WindowObjects). Windows keep their pictures meanwhile.
void DoUpdateEvent(EventRecord*) {}
