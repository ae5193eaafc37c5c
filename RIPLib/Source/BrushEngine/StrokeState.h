// State of the running stroke that its several kinds of brushes share.
#pragma once

#include "Platform/Basics/FixMath.h"
#include "RIPLib/Source/BrushEngine/BrushMix.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/StrokeCover.h"
#include "RIPLib/Source/BrushEngine/StrokeEdge.h"

#include <array>
#include <optional>
#include <unordered_map>
#include <vector>

// Sets what stays the same in the brush state for a whole stroke: masks, depth drawing, paper, clone flags.
void set_stroke_state();

class aa_pen;

struct LaidDab {
    const aa_pen* pen;
    FixedPoint position;
    BrushStateRec state;
};
// Gives the dab at an end of a stroke as much paint as the dabs amid it get from their neighbours. The direction leads
// out of the stroke.
void fill_end(const LaidDab&, Fixed ux, Fixed uy);

struct RunningStroke {
    float direction = 0; // in radians; 100 before there is one
    Fixed pressure = 0;
    uint32_t rounding = 0;  // of what lies between two colours: each dab rounds another way, and they even out
    float resaturation = 1; // as far as it has run out
    double length = 0;      // over which it runs out
    bool faint_erasers = false;
    StrokeCover cover;
    StrokeEdge edge;
    PlaceValues<Selected> selected; // of the document
    struct {
        uint32_t luck = 0; // of the whole stroke: wherever the tiles begin, it paints the same
        std::unordered_map<uint32_t, std::vector<LeftOver>> tiles;
    } left_over;
    // Maps directions on the picture into the dab's own space: of the brush, or of the last pen when it has several
    // angles.
    std::array<Fixed, 4> backwards = {kFixedOne, 0, 0, kFixedOne};

    // What carries the spacing from one input point to the next.
    BrushSavePnt last_point;
    Fixed velocity = 0;
    FixedPoint way = {};              // of the last pixels
    FixedPoint way_of_dab = {};       // of length 1, when the last one was laid
    std::optional<Fixed> to_next_dab; // nothing before the first
    // Of watercolour, as long as the stroke may still have pale ends.
    std::optional<LaidDab> first_dab, last_dab;
    std::optional<int32_t> clone_strayed; // when the clone source last did, by the pen's time: a replay does the same

    bool draws_color = true, draws_depth = false; // of a computed brush
    BrushSavePnt last_painted, last_seen;
    Fixed painted_pressure = 0;    // the most with which it has painted since its first touch
    BrushTrackingState last_state; // of a computed brush, or while the first dab waits for a direction
};
extern RunningStroke running;

// How far apart dabs lie in a direction: per pixel of radius, and then in pixels.
Fixed dab_step(Fixed ux, Fixed uy);
Fixed dab_spacing(Fixed radius, Fixed step);

// Into the brush state: how deep paint lies at a point.
void set_depth(BrushTrackingState*);

// Changes of the pen for each pixel of the way between two points.
class PenRates {
public:
    PenRates(const BrushSavePnt& from, const BrushSavePnt& to, Fixed dist)
        : pressure_(per_pixel(to.pressure - from.pressure, dist)), tilt_(per_pixel(to.tilt - from.tilt, dist)),
          wheel_(per_pixel(to.wheel - from.wheel, dist)),
          bearing_(per_pixel(short_turn(to.bearing - from.bearing), dist)),
          rotation_(per_pixel(short_turn(to.rotation - from.rotation), dist)) {}

    void advance(BrushSavePnt& p, Fixed by) const {
        p.pressure += FixedProduct(pressure_, by);
        p.tilt += FixedProduct(tilt_, by);
        p.wheel += FixedProduct(wheel_, by);
        p.bearing += FixedProduct(bearing_, by);
        p.rotation += FixedProduct(rotation_, by);
    }
    static Fixed per_pixel(Fixed change, Fixed dist) { return dist == 0 ? 0 : FixedQuotient(change, dist); }

private:
    // The shorter way round.
    static Fixed short_turn(Fixed difference) {
        if (difference > kFixedOne / 2) return difference - kFixedOne;
        return difference < -kFixedOne / 2 ? difference + kFixedOne : difference;
    }

    Fixed pressure_, tilt_, wheel_, bearing_, rotation_;
};

// A dab changes the current colours for itself alone.
class ColorsOfOneDab {
public:
    ColorsOfOneDab() : brush_(pBSR->color), hsv_(*glbUmbrane.fore_hsv_color), rgb_(*glbUmbrane.fore_rgb_color) {}
    ~ColorsOfOneDab() {
        pBSR->color = brush_;
        *glbUmbrane.fore_hsv_color = hsv_;
        *glbUmbrane.fore_rgb_color = rgb_;
    }

private:
    uint32_t brush_, hsv_, rgb_;
};
