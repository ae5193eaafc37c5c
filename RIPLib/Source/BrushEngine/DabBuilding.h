// The dabs of the current brush, laid out before it paints: for every angle and size one pen, which holds the dab at
// several fractions of a pixel.
#pragma once

#include "RIPLib/Source/BrushEngine/DabPlan.h"
#include "RIPLib/Source/BrushEngine/TileWalk.h"

#include <array>
#include <memory>
#include <vector>

struct DabDeleter {
    void operator()(pen_header* dab) const { ::operator delete(dab); }
};
using Dab = std::unique_ptr<pen_header, DabDeleter>;
// A dab with all coverage 0; null when memory is short.
Dab make_dab(int rows, int columns, int center_v, int center_h);

// One size at one angle. Its dabs are drawn when they are first looked at: a stroke needs few of the many thousands
// that a large brush has.
class aa_pen {
public:
    aa_pen(const DabPlan& plan, Fixed radius, Fixed angle);

    const Fixed radius, angle;
    const std::array<Fixed, 4> backwards; // from picture space into the dab's
    const int16_t n;                      // sub-pixel positions along each axis: 1, 2, 4 or 8

    // Dab i + j * n is shifted by (i/n, j/n) of a pixel. It holds until the next one is asked for.
    const pen_header& dab(int i) const;
    Rect extent(int i) const; // around its centre
    void forget_dabs() const { drawn_.clear(); }

private:
    const DabPlan& plan_;
    mutable std::vector<Dab> drawn_;
};

namespace BuildResult {
enum : int16_t { Built = 0, Cancelled = 1, OutOfMemory = 11, NoCapturedDab = 292 };
}

// Builds the pens of the current definition. penpic is the captured dab: bytes, penpic_nrows by penpic_ncols.
int16_t build_brush(const uint8_t* penpic, bool show_progress);
void dispose_brush();
// The bytes that its dabs take at most while it paints.
uint64_t compute_brush_size(const DabPlan&);

// One dab, shifted by (dx, dy) of a pixel; null when memory is short.
Dab make_pen(const DabPlan&, Fixed radius, Fixed angle, Fixed dx, Fixed dy);
uint64_t compute_pen_size(const DabPlan&, Fixed radius);

Dab compute_circular_pen_dab(const DabPlan&, Fixed radius, Fixed angle, Fixed dx, Fixed dy);
Dab compute_rectangular_pen_dab(Fixed width, Fixed height, int32_t profile);
Dab compute_single_pixel_pen_dab();
Dab compute_bristle_pen_dab(const DabPlan&, Fixed radius, Fixed dx, Fixed dy);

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

// Between picture space and that of a dab, which is turned and squeezed.
struct DabTransform {
    std::array<Fixed, 4> forwards, backwards;
};
DabTransform dab_transform(Fixed angle, float thinness);
DabTransform dab_transform(const BrushDefinitionRecord&);
