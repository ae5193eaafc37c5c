/*
 * Paints a stroke with a row of up to thirty bristles, each laying its own spaced dabs.
 * new_brush_first_point only sets up the bristles and their colours; paint starts with
 * new_brush_next_point, when the pen's direction is known. For each pen move it places every
 * bristle across the direction of travel, lets those that touch draw from their last place to the
 * new one, then makes the new place the old. The bristles, the rake's heading and the last pen
 * point live in globals, so one stroke runs at a time.
 */
#include "RIPLib/Source/BrushEngine/RakeBrush.h"
#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CloneMapping.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/PixelWell.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace {

constexpr int kMostBristles = 30;
// The contact angle is a divisor further on; this floor keeps an angle of zero from dividing by
// it.
constexpr double kHalfPi = std::numbers::pi / 2, kLeastContact = 1e-3;

// Where a bristle is and how it paints there.
struct BristleState {
    // Grain and opacity are the bristle's own share, which lay_dab multiplies by what the brush's
    // animators give. The last dab's colour is kept here so that each bristle carries its own
    // paint.
    BrushSavePnt point;
    bool touching = false;
    Fixed radius = 0;
    Fixed grain = 0;
    Fixed opacity = 0;
    uint32_t last_dab_color = 0;
};

struct Bristle {
    double angle = 0; // its place on the rake
    // Whether it painted in the last move. If not, its next touch begins with a single first dab.
    bool started = false;
    bool jumps = false; // to its place on the other side, after a sharp turn
    // False until phase has been worked out from the radius of a real dab.
    bool spaced = false;
    // The way left to the next dab, carried over from one pen move to the next.
    Fixed phase = 0;
    BristleState now, before; // before moves along from dab to dab
    uint32_t color = 0;
};

std::vector<Bristle> bristles;
// cur_dir is how far the rake has turned; last_dir is the pen direction at the last move, from
// which the change is taken.
double last_dir = 0, cur_dir = 0;
BrushSavePnt br_last;
bool is_spread = false; // the bristles have left the pen for their places

double to_double(Fixed value) { return value / 65536.0; }
// Brings an angle into the half turn on either side of zero, so 3/2 pi becomes -1/2 pi and turns
// go the short way.
double wrapped(double angle) { return std::remainder(angle, 2 * std::numbers::pi); }

uint32_t get_pixel_from_layer(Point point) {
    const PictureLayerType plane = brush().wet                      ? kWetPlane
                                   : brush().is_digital_wet_brush() ? kDigitalWetPlane
                                                                    : kColorPlane;
    const uint32_t pixel = glbFunc.load_pixel_layer(*glbUmbrane.main_drawing_picture, plane, point.h, point.v);
    // An empty pixel of this plane is reported with all bits set instead of zero.
    if (plane == kDigitalWetPlane) return pixel ? pixel : 0xFFFFFFFF;
    // A wholly clear pixel of a layer has no colour to pick up, so the paper's stands in for it.
    if (plane == kColorPlane && painting_a_layer() && pixel >> 24 == 255)
        return glbFunc.view_document(*glbUmbrane.main_drawing_buffer).paper_color;
    return pixel;
}

// The brush colour, or what lies under the pen as far as the brush does not bring its own.
uint32_t color_at(const BrushSavePnt& p) {
    const float resat = brush().resat;
    // At 1 the brush brings all of its colour, so the canvas need not be read.
    if (resat == 1.0f) return pBSR->color;
    const uint32_t under = get_pixel_from_layer(nearest_pixel(p));
    return resat == 0 ? under : mix_colors_float(under, pBSR->color, resat);
}

Fixed rake_radius(const BrushSavePnt& p) {
    const Fixed radius = to_fixed(double(brush().bristle_scale) * brush().painted_radius());
    return brush().pressure_radius ? FixedProduct(radius, p.pressure) : radius;
}

// Averaged over the whole rake.
uint32_t clone_color_around(BrushSavePnt p, const StrokeParams& params) {
    const Fixed radius = rake_radius(p);
    // The point is a copy, so shifting it for playback leaves the stroke's own point alone.
    if (params.replaying && params.playback) p.x += params.ox, p.y += params.oy;
    const Point here = to_document(nearest_pixel(p));
    Point there;
    map_clone_point(&here, &there);
    return glbFunc.load_averaged_pixel(*glbUmbrane.clone_source, there.h, there.v, radius);
}

// Lays one dab and leaves its radius and colour in the state, which the next dab's spacing and
// paint depend on. When no pen comes of the settings, nothing is painted and the state stays
// unchanged.
void lay_dab(BristleState& state, StrokeParams& params, Fixed velocity, Fixed ux, Fixed uy) {
    BrushSavePnt place = state.point;
    if (params.replaying && params.playback) place.x += params.ox, place.y += params.oy;
    BrushTrackingState ts{.point = &place, .velocity = velocity, .dir_h = ux, .dir_v = uy};
    const aa_pen* pen = evaluate_pen(&ts);
    if (!pen) return;
    state.radius = pen->radius;
    // A replay without playback keeps the colour it was given, with neither gradation nor
    // printable check.
    if (!params.replaying || params.playback) {
        uint32_t color = pBSR->color;
        if (gradation_color(kModifyColor, &ts, &color)) pBSR->color = color;
        glbFunc.printable_color_check(&pBSR->color);
    }
    // The bristle's share scales the animated value, and the cap keeps the product from passing 1.
    set_brush_state_grain(std::min(FixedProduct(grain_fraction(&ts), state.grain), kFixedOne), state.radius);
    set_brush_state_opacity(std::min(FixedProduct(opacity_fraction(&ts), state.opacity), kFixedOne));
    pBSR->depth = FixedProduct(depth_fraction(&ts), to_fixed(brush().depth));
    pBSR->depth_8 = static_cast<int16_t>(pBSR->depth >> 8);

    const FixedPoint position{place.x, place.y};
    Point point;
    const pen_header* dab;
    aa_brush_coerce(&position, pen, &point, &dab);
    const bool well = use_pixel_well();
    // The well must be prepared before the dab is stored and settled after it. The pixel well is
    // shared by all bristles; the simpler one goes by the colour of this bristle's last dab.
    if (well)
        pixel_well_preproc(point, dab);
    else
        well_preproc(point, state.radius, state.last_dab_color, brush().resat, &ts);
    store_with_wrap(dab, &position, point, static_cast<int16_t>(bristles.size()));
    if (well)
        pixel_well_postproc(point, dab);
    else
        state.last_dab_color = well_postproc(&ts);
}

// Takes the colour of the clone source for a brush that paints with it. False: there is no source.
bool take_clone_color(Bristle& b) {
    // A brush that does not clone succeeds at once and keeps the bristle's colour.
    if (!brush().clone_sample) return true;
    if (!*glbUmbrane.clone_source) return false;
    picture* source = *glbUmbrane.clone_source;
    const Point at = to_document(nearest_pixel(b.now.point));
    canvas* document = glbFunc.as_document(source);
    b.color = document ? glbFunc.load_pixel_composited(document, at.h, at.v) : glbFunc.load_pixel(source, at.h, at.v);
    return true;
}

void bristle_first_point(Bristle& b, StrokeParams& params) {
    const ColorsOfOneDab colors;
    if (!take_clone_color(b)) return;
    // Reads the canvas again under the bristle itself; until now its colour came from under the
    // pen.
    if (!brush().clone_sample && brush().resat != 1.0f) b.color = color_at(b.now.point);
    pBSR->color = b.color;
    // There is no way travelled yet, so the dab gets a fixed velocity and no direction.
    lay_dab(b.now, params, 10 * kFixedOne, 0, 0);
    // Makes the next stretch take its spacing from the radius of this dab.
    b.spaced = false;
    b.phase = 0;
}

// Moves before along the line towards now and lays dabs at even steps, with pen values, grain and
// opacity changing evenly on the way.
void bristle_next_point(Bristle& b, StrokeParams& params) {
    const ColorsOfOneDab colors;
    const Fixed dx = b.now.point.x - b.before.point.x, dy = b.now.point.y - b.before.point.y;
    const Fixed dist = FixedVectorLength(dx, dy);
    // With no distance there is no direction, and the divisions below would be by zero.
    if (dist == 0 || !take_clone_color(b)) return;
    const Fixed ux = FixedQuotient(dx, dist), uy = FixedQuotient(dy, dist);
    const PenRates rates(b.before.point, b.now.point, dist);
    const Fixed grain = PenRates::per_pixel(b.now.grain - b.before.grain, dist);
    const Fixed opacity = PenRates::per_pixel(b.now.opacity - b.before.opacity, dist);
    // Two points with the same time count as one unit apart, which avoids dividing by zero.
    const Fixed velocity = dist / std::max(b.now.point.time - b.before.point.time, 1);

    const auto spacing = [&] { return dab_spacing(b.before.radius, dab_step(ux, uy)); };
    if (!b.spaced) b.phase = spacing();
    b.spaced = true;
    Fixed left = dist;
    // With a distance of 10, a phase of 3 and a spacing of 4, dabs fall at 3 and 7. Then 3 remain,
    // less than the spacing, and the phase left over is 4 - 3 = 1 for the next stretch. The
    // spacing must stay above zero for the loop to end.
    while (left >= b.phase) {
        BristleState& at = b.before;
        at.point.x += FixedProduct(ux, b.phase);
        at.point.y += FixedProduct(uy, b.phase);
        rates.advance(at.point, b.phase);
        at.grain = std::clamp(at.grain + FixedProduct(grain, b.phase), 0, 0xFFFF);
        at.opacity = std::clamp(at.opacity + FixedProduct(opacity, b.phase), 0, 0xFFFF);
        pBSR->color = b.color;
        lay_dab(at, params, velocity, ux, uy);
        left -= b.phase;
        // Measured again after each dab, since lay_dab may have changed the radius.
        b.phase = spacing();
    }
    b.phase -= left;
    // The caller copies now over before, so the colour and radius of the last dab must be handed
    // on here.
    b.now.last_dab_color = b.before.last_dab_color;
    b.now.radius = b.before.radius;
}

// Where the bristle is for a pen at p, and whether it touches the paper there.
void place_bristle(Bristle& b, const BrushSavePnt& p, double direction, Fixed radius, double contact, Fixed moved) {
    // The lean stretches the angle so that the contact angle falls at a quarter turn. With a
    // contact of 1, a bristle at 0.5 leans pi/4, and a fading one paints with cos(pi/4), about
    // 0.71 of its strength.
    const double place = wrapped(b.angle - cur_dir), lean = place * kHalfPi / contact;
    const double aside = to_double(radius) * (brush().pressure_radius ? lean : place);
    b.now.point = p;
    // Minus sine and cosine point at right angles to the travel: at direction 0 the offset is
    // wholly in y.
    b.now.point.x += to_fixed(-std::sin(direction) * aside);
    b.now.point.y += to_fixed(std::cos(direction) * aside);

    const Fixed way = FixedVectorLength(b.now.point.x - b.before.point.x, b.now.point.y - b.before.point.y);
    // After a sharp turn the rake swings round: bristles that jump leave no mark.
    b.jumps = way > 2 * int64_t{moved};
    b.now.touching = std::abs(lean) <= kHalfPi && !b.jumps;
    const bool fades = brush().behavior_flags & BehaviorFlag::FullEdge;
    const double share = !b.now.touching ? 0 : fades ? std::cos(lean) : 1;
    b.now.grain = to_fixed(brush().grain * share);
    b.now.opacity = to_fixed(brush().opacity * share);
    // A bristle coming down ramps up from nothing over this stretch; one that lifts ramps to
    // nothing because its share is 0.
    if (!b.before.touching) b.before.grain = b.before.opacity = 0;
}

// Which way the rake lies shows only when the pen has moved: until then no bristle may draw its way from the pen to its
// place.
void spread_bristles(double direction, double contact) {
    // The largest Fixed, so that no distance counts as a jump here.
    constexpr Fixed kAnyWay = 0x7FFFFFFF;
    for (Bristle& b : bristles) {
        place_bristle(b, br_last, direction, rake_radius(br_last), contact, kAnyWay);
        // Lets the first stretch start from the bristle's own place.
        b.before = b.now;
    }
    is_spread = true;
}

int count_of_bristles(const BrushDefinitionRecord& b) { return std::clamp<int>(b.njitter, 1, kMostBristles); }

} // namespace

bool rakes(const BrushDefinitionRecord& b) { return b.stroke_type == StrokeType::Rake && !b.is_computed_brush(); }

// They stand all round it, and those within the contact angle paint.
double reach_of_rake(const BrushDefinitionRecord& b) {
    const bool stays_thin = b.radius_animator == Animator::None && b.behavior_flags & BehaviorFlag::SizeInvert;
    const double tine = stays_thin ? b.min_radius_fraction : 1;
    const double step = 2 * std::numbers::pi / count_of_bristles(b);
    const double contact = std::max<double>(b.contact_angle, kLeastContact);
    // Bristles stand at whole steps only. With 8 of them the step is about 0.785, so a contact of
    // 1 reaches one step; at a bristle scale of 2 without pressure_radius the reach is 1 + 2 *
    // 0.785, about 2.57.
    const double outermost = std::floor(std::min(contact, std::numbers::pi) / step) * step;
    return tine + b.bristle_scale * outermost * (b.pressure_radius ? kHalfPi / contact : 1);
}

bool init_bristles() {
    // Room for the largest rake, so starting a stroke need not allocate.
    bristles.reserve(kMostBristles);
    return true;
}

void new_brush_first_point(BrushSavePnt* p, StrokeParams& params) {
    const ColorsOfOneDab colors;
    last_dir = cur_dir = 0;
    // Multi strokes and strokes along selections do not open an undo step here.
    if (brush().stroke_type != StrokeType::Multi && !params.stroking_selections) glbFunc.start_undo_stroke_start();

    uint32_t color = color_at(*p);
    if (brush().clone_sample && *glbUmbrane.clone_source) color = clone_color_around(*p, params);
    const bool jitters = jitter_hsvcolor(kIsActive, nullptr, nullptr);
    // Wipes all that the last stroke left behind in the bristles.
    bristles.assign(static_cast<size_t>(count_of_bristles(brush())), {});
    for (size_t i = 0; i < bristles.size(); ++i) {
        Bristle& b = bristles[i];
        b.angle = 2 * std::numbers::pi * static_cast<double>(i) / static_cast<double>(bristles.size());
        b.now.point = *p;
        b.now.radius = rake_radius(*p);
        b.color = color;
        // Each bristle varies the same base colour on its own, which makes the streaks differ.
        if (jitters) {
            uint32_t hsv = rgb2hsv(color);
            jitter_hsvcolor(kModifyColor, nullptr, &hsv);
            b.color = hsv2rgb(hsv);
        }
        // Colours of a cloning brush are taken afresh from the source at each stretch, so checking
        // them here would be of no use.
        if (!brush().clone_sample) glbFunc.printable_color_check(&b.color);
        b.now.last_dab_color = b.color;
        b.before = b.now;
    }
    running.backwards = dab_transform(brush()).backwards;
    br_last = *p;
    is_spread = false;
}

void new_brush_next_point(BrushSavePnt* p, StrokeParams& params) {
    const double direction = to_double(*params.direc);
    // The rake follows only part of a turn: with a turn of 0.5, a pen that swings by 90 degrees
    // turns it by 45. At 0 it stays square to the travel.
    if (brush().turn != 0) {
        cur_dir = wrapped(cur_dir + brush().turn * wrapped(direction - last_dir));
        last_dir = direction;
    }
    const Fixed moved = FixedVectorLength(p->x - br_last.x, p->y - br_last.y);
    // Pressure widens either the rake or the range of bristles in contact, never both.
    const double pressure = brush().pressure_radius ? 1 : to_double(p->pressure);
    const double contact = std::max(brush().contact_angle * pressure, kLeastContact);
    // Must come before the loop, which draws from each bristle's old place.
    if (!is_spread) spread_bristles(direction, contact);
    for (Bristle& b : bristles) {
        place_bristle(b, *p, direction, rake_radius(*p), contact, moved);
        // Touching at one end is enough, so that a bristle can fade in or out along the stretch.
        const bool paints = !b.jumps && (b.now.touching || b.before.touching);
        if (paints) {
            if (!b.started) {
                bristle_first_point(b, params);
                // The stretch is drawn from before, while the first dab was recorded in now, so
                // its radius and colour are copied across.
                b.before.radius = b.now.radius;
                b.before.last_dab_color = b.now.last_dab_color;
            }
            bristle_next_point(b, params);
        }
        // A bristle that lifted or jumped starts again with a first dab when it next touches.
        b.started = paints;
        b.before = b.now;
    }
    br_last = *p;
}
