// The dabs of the current brush, laid out before it paints: for every angle and size one pen, which holds the dab at
// several fractions of a pixel.
#pragma once

#include "RIPLib/Source/BrushEngine/TileWalk.h"

#include <array>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

struct BrushDefinitionRecord;

struct DabDeleter {
    void operator()(pen_header* dab) const { ::operator delete(dab); }
};
using Dab = std::unique_ptr<pen_header, DabDeleter>;
// A dab with all coverage 0; null when memory is short.
Dab make_dab(int rows, int columns, int center_v, int center_h);

// A dab that has its size and its memory, and is drawn when it is first looked at: a stroke needs few of the hundreds
// that a large brush has. The drawing keeps all it needs, so later changes of the brush do not reach it.
class PlannedDab {
public:
    using Drawing = std::function<void(pen_header&)>;

    PlannedDab() = default;
    PlannedDab(int rows, int columns, int center_v, int center_h, Drawing);
    explicit PlannedDab(Dab drawn) : dab_(std::move(drawn)) {}

    explicit operator bool() const { return dab_ != nullptr; } // false when memory was short
    Rect Extent() const;                                       // around its centre
    const pen_header* get() const {
        if (drawing_) Draw();
        return dab_.get();
    }
    const pen_header* operator->() const { return get(); }

private:
    void Draw() const;

    Dab dab_;
    mutable Drawing drawing_;
};

// A copy of the captured dab, which all dabs of a brush share.
struct DabPicture {
    int columns = 0, rows = 0;
    std::vector<uint8_t> bytes;
};
using SharedDabPicture = std::shared_ptr<const DabPicture>;
SharedDabPicture copy_penpic(const uint8_t* penpic); // null unless the brush has a captured dab

struct aa_pen {
    Fixed radius = 0;
    std::array<Fixed, 4> backwards = {}; // from picture space into the dab's; only with several angles
    int16_t profile = 0;
    int16_t n = 1;                // sub-pixel positions along each axis: 1, 2, 4 or 8
    std::vector<PlannedDab> pens; // entry i + j * n is shifted by (i/n, j/n) of a pixel
};

namespace BuildResult {
enum : int16_t { Built = 0, Cancelled = 1, OutOfMemory = 11, NoCapturedDab = 292 };
}

// A round tip whose edge is along the whole line as it is in a dab. Thick paint fills up as its relief does, and of a
// rake the same flag softens the sides.
bool keeps_edge(const BrushDefinitionRecord&);
// The same of a hard tip, one pixel soft.
bool has_smooth_edge(const BrushDefinitionRecord&);

// How large the brush paints, from its smallest size (0) to its largest (1).
double radius_at(const BrushDefinitionRecord&, double share);

// Builds the pens of the current definition. penpic is the captured dab: bytes, penpic_nrows by penpic_ncols.
int16_t build_brush(const uint8_t* penpic, bool show_progress);
void dispose_brush();
// The bytes that all pens would take.
uint64_t compute_brush_size();

// The sizes (pixels, 16.16) and angles (16.16 radians) of the current definition's pens: always at least one of each.
struct PenSteps {
    std::vector<Fixed> radii;
    std::vector<Fixed> angles;
};
PenSteps compute_pen_steps();

std::unique_ptr<aa_pen> make_aa_pen(const SharedDabPicture& penpic, Fixed radius, Fixed angle, int16_t n,
                                    const uint8_t* water_table, Fixed bristle_scale);
PlannedDab make_pen(const SharedDabPicture& penpic, Fixed radius, Fixed angle, Fixed dx, Fixed dy,
                    const uint8_t* water_table, Fixed bristle_scale);
uint64_t compute_pen_size(Fixed radius, Fixed dx, Fixed dy);
uint64_t compute_aa_pen_size(Fixed radius, int16_t n);

PlannedDab compute_circular_pen_dab(const SharedDabPicture& penpic, Fixed radius, Fixed angle, Fixed dx, Fixed dy,
                                    const uint8_t* water_table);
Dab compute_rectangular_pen_dab(Fixed width, Fixed height);
Dab compute_single_pixel_pen_dab();
PlannedDab compute_bristle_pen_dab(Fixed radius, Fixed dx, Fixed dy, Fixed scale);

// The watercolour edge: r pixels from the rim inward, w the width.
uint8_t water_profile(double r, double w);

// Loads the speckles of the bristle dabs; false when they are missing.
bool install_speckle_fpu();
// The speckles: places in a unit cell that repeats.
struct SpeckleSet {
    struct Speckle {
        double x = 0;
        double y = 0;
    };
    std::vector<Speckle> points;
    double avgmindist = 0; // between neighbours
    double s_scale = 0;    // cells per point
};
extern SpeckleSet speckles;

// The brush's outline (one or two rings) and its dab as grey pictures; rowbytes apart.
void brush_fpu(uint32_t* destination, int16_t rows, int16_t cols, int32_t rowbytes, double scale);
void display_brush_dab(const uint8_t* penpic, Fixed radius, Fixed angle, uint32_t* destination, int16_t rows,
                       int16_t cols, int32_t rowbytes);

uint8_t penpic_get_tmap(const DabPicture& penpic, Fixed x, Fixed y);
uint8_t grain_load_pixel(int32_t h, int32_t v); // of the paper at a place of the document

// The matrices of the current dab angle and squeeze.
extern std::array<Fixed, 4> pdef_forwards;
extern std::array<Fixed, 4> pdef_backwards;
void update_transform();
