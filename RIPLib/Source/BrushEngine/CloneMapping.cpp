/*
 * Turns places on the picture into places in the clone source, and fills rows of pixels through
 * that mapping. The control points are worked into file-wide maps by refigure_clone_mapping, and
 * the point, span and warp functions only read those maps, so they give stale places until it has
 * run after a change. One point gives a translation, two or three an affine map, and four a pair
 * of quads joined through the unit square. The spans and warps share one sampling loop and differ
 * in what they do with pixels that fall outside the source.
 */
#include "RIPLib/Source/BrushEngine/CloneMapping.h"
#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/Raster/LayerSampling.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// Determinants and divisors no larger than this count as zero. The maps then fall back on the
// identity or hand the place back unchanged, instead of dividing.
constexpr double kNothing = 1e-7;

struct Place {
    double x = 0;
    double y = 0;
};
Place operator+(Place a, Place b) { return {a.x + b.x, a.y + b.y}; }
Place operator-(Place a, Place b) { return {a.x - b.x, a.y - b.y}; }
Place operator*(Place a, double k) { return {a.x * k, a.y * k}; }
// A quarter turn that keeps the length. It supplies the third point where only two were set.
Place perp(Place p) { return {p.y, -p.x}; }
// Two points in one place count as one pixel apart.
double length(Place p) {
    // The result is used as a divisor, so two control points on top of each other must not give 0.
    const double l = std::hypot(p.x, p.y);
    return l < 0.01 ? 1 : l;
}

// Maps a place to (a x + c y + e, b x + d y + f).
struct Affine {
    double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;
    Place operator()(Place p) const { return {a * p.x + c * p.y + e, b * p.x + d * p.y + f}; }
};

// The map that takes three places to three others; the identity when the first three lie on a line.
Affine find_affine_map(const std::array<Place, 3>& from, const std::array<Place, 3>& to) {
    // Cramer's rule on the two edges that leave the first point; the offset then follows from that
    // point alone. Taking (0, 0), (1, 0), (0, 1) to (5, 5), (7, 5), (5, 7) gives det = 1, a = d =
    // 2, b = c = 0 and e = f = 5.
    const Place u = from[1] - from[0], v = from[2] - from[0], s = to[1] - to[0], t = to[2] - to[0];
    const double det = u.x * v.y - u.y * v.x;
    if (std::abs(det) < kNothing) return {};
    Affine map;
    map.a = (s.x * v.y - t.x * u.y) / det;
    map.c = (t.x * u.x - s.x * v.x) / det;
    map.b = (s.y * v.y - t.y * u.y) / det;
    map.d = (t.y * u.x - s.y * v.x) / det;
    map.e = to[0].x - map.a * from[0].x - map.c * from[0].y;
    map.f = to[0].y - map.b * from[0].x - map.d * from[0].y;
    return map;
}

using Quad = std::array<Place, 4>; // the corners (0, 0), (1, 0), (1, 1) and (0, 1) of the unit square

class BilinearQuad {
public:
    BilinearQuad() = default;
    // The coefficients of k0 + k1 x + k2 y + k3 xy, which meets the four corners exactly. For a
    // parallelogram the last one is zero and the map is affine.
    explicit BilinearQuad(const Quad& q) : k_{q[0], q[1] - q[0], q[3] - q[0], q[2] - q[3] - q[1] + q[0]} {
        double area = 0;
        for (int i = 0; i < 4; ++i)
            area += q[(i + 3) % 4].x * q[i].y - q[i].x * q[(i + 3) % 4].y;
        // The sum is twice the signed area, and the unit square's own corner order gives +2. The
        // sign tells to_square which root to take.
        ccw_ = area < 0;
    }
    Place from_square(Place p) const { return k_[0] + k_[1] * p.x + k_[2] * p.y + k_[3] * (p.x * p.y); }
    Place to_square(Place p) const {
        // The y difference is negated, and the formulas below count on that sign. Taking the first
        // coordinate out of the two equations leaves a v² + b v + c = 0 for the second.
        const double x = p.x - k_[0].x, y = k_[0].y - p.y;
        const double a = k_[3].x * k_[2].y - k_[3].y * k_[2].x;
        const double b = y * k_[3].x + x * k_[3].y + k_[1].x * k_[2].y - k_[1].y * k_[2].x;
        const double c = x * k_[1].y + k_[1].x * y;
        double v;
        if (std::abs(a) > kNothing) {
            // Some places outside the quad have no real solution; the absolute value keeps NaN out
            // of the result.
            const double root = std::sqrt(std::abs(b * b - 4 * a * c));
            // At corner q[0] c is 0 and the root equals |b|, and b has the sign of the winding in
            // a convex quad, so this choice gives v = 0 there, as it must.
            v = (ccw_ ? -b - root : root - b) / (2 * a);
        } else if (std::abs(b) > kNothing) {
            // Opposite edges that are parallel leave a linear equation. In the unit square (0.25,
            // 0.5) has b = 1 and c = -0.5, so v = 0.5, and below it the other coordinate comes out
            // as 0.25.
            v = -c / b;
        } else {
            return p;
        }
        const double across = k_[3].x * v + k_[1].x;
        if (std::abs(across) > kNothing) return {(x - k_[2].x * v) / across, v};
        // An upright edge: the other coordinate tells.
        const double down = k_[3].y * v + k_[1].y;
        return std::abs(down) > kNothing ? Place{(-y - k_[2].y * v) / down, v} : p;
    }

private:
    std::array<Place, 4> k_;
    bool ccw_ = false;
};

// Places as rows (x, y, 1) times the matrix.
class PerspectiveQuad {
public:
    PerspectiveQuad() = default;
    explicit PerspectiveQuad(const Quad& q) {
        // The combination s is zero for a parallelogram. Then g and h are zero too and the map
        // needs no perspective division.
        const Place s = q[0] - q[1] + q[2] - q[3], u = q[1] - q[2], v = q[3] - q[2];
        const double det = u.x * v.y - u.y * v.x;
        // Three corners in a line: both matrices stay the identity.
        if (std::abs(det) <= kNothing) return;
        const double g = (v.y * s.x - v.x * s.y) / det, h = (u.x * s.y - u.y * s.x) / det;
        const Place first = q[1] - q[0] + q[1] * g, second = q[3] - q[0] + q[3] * h;
        m_ = {first.x, first.y, g, second.x, second.y, h, q[0].x, q[0].y, 1};
        const auto minor = [&](int a, int b, int c, int d) { return m_[a] * m_[b] - m_[c] * m_[d]; };
        // The adjugate, not divided by the determinant: map divides by w, so a common factor
        // cancels out.
        inverse_ = {minor(4, 8, 5, 7), minor(2, 7, 1, 8), minor(1, 5, 2, 4), minor(5, 6, 3, 8), minor(0, 8, 2, 6),
                    minor(2, 3, 0, 5), minor(3, 7, 4, 6), minor(1, 6, 0, 7), minor(0, 4, 1, 3)};
    }
    Place from_square(Place p) const { return map(m_, p); }
    Place to_square(Place p) const { return map(inverse_, p); }

private:
    using Matrix = std::array<double, 9>;
    static constexpr Matrix kIdentity = {1, 0, 0, 0, 1, 0, 0, 0, 1};
    static Place map(const Matrix& m, Place p) {
        // Places where w vanishes lie on the horizon and have no image, so they come back as they
        // are.
        const double w = p.x * m[2] + p.y * m[5] + m[8];
        if (std::abs(w) <= kNothing) return p;
        return {(p.x * m[0] + p.y * m[3] + m[6]) / w, (p.x * m[1] + p.y * m[4] + m[7]) / w};
    }
    Matrix m_ = kIdentity, inverse_ = kIdentity;
};

// From the picture to the clone source.
Affine clone_lxf;
// Here "to" holds the quad on the picture and "from" the quad in the clone source. A place goes
// backwards through the first and forwards through the second, so swapping them would reverse the
// mapping.
BilinearQuad bilinear_to, bilinear_from;
PerspectiveQuad perspective_to, perspective_from;

// Goes by way of the unit square. With tiling on, the source quad repeats: floor brings 1.25 to
// 0.25 and -0.25 to 0.75, so the pattern runs on across the zero edge without turning round.
template <typename QuadMap>
Place quad_to_quad(const QuadMap& to, const QuadMap& from, Place p) {
    Place unit = to.to_square(p);
    if (glbUmbrane.bdef->clone_flags & CloneFlag::FourPointTiling)
        unit = {unit.x - std::floor(unit.x), unit.y - std::floor(unit.y)};
    return from.from_square(unit);
}
Place bilinear_map(Place p) { return quad_to_quad(bilinear_to, bilinear_from, p); }
Place perspective_map(Place p) { return quad_to_quad(perspective_to, perspective_from, p); }

// The number of control points picks the mapping; only with four does the clone type decide as
// well. Other counts, 0 among them, leave the place alone.
Place map_place(Place p) {
    switch (*glbUmbrane.clone_max) {
    case 1:
        return p + Place{double(*glbUmbrane.clone_delta_h), double(*glbUmbrane.clone_delta_v)};
    case 2:
    case 3:
        return clone_lxf(p);
    case 4:
        return glbUmbrane.bdef->clone_type == CloneType::PerspectiveClone4 ? perspective_map(p) : bilinear_map(p);
    default:
        return p;
    }
}

// Two points fix one leg of a frame and perp adds the other; the types differ in what the source
// leg keeps. With a picture leg (10, 0) and a source leg (0, 20) the ratio is 2: scaling alone
// uses (20, 0), turning alone (0, 10), and both together (0, 20).
Affine affine_for(uint8_t type, const Quad& s, const Quad& d) {
    const Place to = s[1] - s[0], from = d[1] - d[0];
    const double ratio = length(to) / length(from);
    const std::array<Place, 3> corner = {d[0], d[1], d[0] + perp(from)};
    switch (type) {
    case CloneType::RotateScaleClone2:
        return find_affine_map(corner, {s[0], s[1], s[0] + perp(to)});
    case CloneType::ScaleClone2:
        return find_affine_map(corner, {s[0], s[0] + from * ratio, s[0] + perp(from) * ratio});
    case CloneType::RotateClone2:
        return find_affine_map(corner, {s[0], s[0] + to * (1 / ratio), s[0] + perp(to) * (1 / ratio)});
    case CloneType::RotateMirrorClone2: {
        // Unit legs, so the picture is turned but not scaled. The third points lie on opposite
        // sides of their legs, and that makes the mirror image.
        const Place there = to * (1 / length(to)), here = from * (1 / length(from));
        return find_affine_map({d[0], d[0] + here, d[0] - perp(here)}, {s[0], s[0] + there, s[0] + perp(there)});
    }
    default:
        return find_affine_map({d[0], d[1], d[2]}, {s[0], s[1], s[2]});
    }
}

// The working offset and the master are set alike, and both are cut to 16 bits.
void set_translation(int h, int v) {
    *glbUmbrane.clone_delta_h = *glbUmbrane.master_clone_delta_h = static_cast<int16_t>(h);
    *glbUmbrane.clone_delta_v = *glbUmbrane.master_clone_delta_v = static_cast<int16_t>(v);
}

// Fills a row through a mapping, and calls with the pixels that lie outside the source.
template <typename Mapping, typename Outside>
void get_clone_span(int h, int v, int count, uint32_t* pixels, Mapping mapping, Outside lies_outside) {
    // Without a source the row is left as it was, and lies_outside is not called.
    picture* source = *glbUmbrane.clone_source;
    if (!source) return;
    const PictureView view = glbFunc.view_picture(source);
    canvas* document = glbFunc.as_document(source);
    const auto fixed = [](double place) { return RoundHalfUp(place * 65536); };
    for (int i = 0; i < count; ++i) {
        // Pixels are taken at their centres, hence the halves.
        const Place place = mapping(Place{h + i + 0.5, v + 0.5});
        const Fixed x = fixed(place.x), y = fixed(place.y);
        // The test is made on the 16.16 values that are also used for sampling, so rounding can't
        // carry a place past the edge after it has passed. A source that wraps goes on to the
        // sampler even from outside.
        const bool inside = x >= 0 && y >= 0 && x >> 16 < view.width && y >> 16 < view.height;
        if (!inside && !view.wrap_on) {
            lies_outside(i);
            continue;
        }
        pixels[i] = pb_get_tmap_alpha(view, x, y);
        // A document shows its layers too; its top byte stays the selection.
        if (document)
            pixels[i] = (pixels[i] & 0xFF000000) | (glbFunc.pb_get_tmap_composited(document, x, y) & 0xFFFFFF);
    }
}

template <typename Mapping>
void get_marked_span(int h, int v, int count, uint32_t* pixels, Mapping mapping) {
    // Pixels outside the source keep their colour and get a full top byte.
    get_clone_span(h, v, count, pixels, mapping, [=](int i) { pixels[i] |= 0xFF000000; });
}

// Where the source has nothing, the dab covers nothing either.
template <typename Mapping>
void warp(VectorBrushMessage* run, Mapping mapping) {
    // The run points at this copy after the return, so it has to outlive the call, and the
    // caller's own coverage stays unchanged. It holds until the next warp with the same type of
    // mapping; the bilinear and perspective warps share one, both being passed as function
    // pointers.
    static std::vector<uint8_t> coverage;
    coverage.assign(run->coverage, run->coverage + run->count);
    run->coverage = coverage.data();
    const Point place = to_document({.v = run->y, .h = run->x}); // where the control points were set
    get_clone_span(place.h, place.v, run->count, run->clone_row, mapping, [](int i) { coverage[i] = 0; });
}

} // namespace

void set_identity_mapping() {
    const int points = *glbUmbrane.clone_max;
    if (points < 2)
        set_translation(0, 0);
    else if (points < 4)
        clone_lxf = {};
}

void refigure_clone_mapping() {
    const UmbraneGlobalContext& g = glbUmbrane;
    const uint8_t type = g.bdef->clone_type;
    // Until all the control points are set there is nothing to solve, and the picture maps onto
    // itself.
    if (*g.clone_awaiting || *g.clone_cnt < *g.clone_max || (*g.clone_max == 0 && *g.clone_cnt == 0))
        return set_identity_mapping();
    Quad source, destination;
    // The four-point types read their own arrays of corners; the others below use the origin and
    // destination arrays.
    if (type == CloneType::BilinearClone4 || type == CloneType::PerspectiveClone4) {
        for (int i = 0; i < 4; ++i) {
            source[i] = {g.clone_src[i][0], g.clone_src[i][1]};
            destination[i] = {g.clone_dest[i][0], g.clone_dest[i][1]};
        }
        if (type == CloneType::BilinearClone4) {
            bilinear_to = BilinearQuad(destination);
            bilinear_from = BilinearQuad(source);
        } else {
            perspective_to = PerspectiveQuad(destination);
            perspective_from = PerspectiveQuad(source);
        }
        return;
    }
    for (int i = 0; i < 4; ++i) {
        source[i] = {double(g.clone_org_h[i]), double(g.clone_org_v[i])};
        destination[i] = {double(g.clone_dest_h[i]), double(g.clone_dest_v[i])};
    }
    // Source minus picture: an origin at 100 cloned to 40 gives 60, which map_place adds to 40 to
    // reach 100 again.
    if (type == CloneType::NormalClone1)
        set_translation(g.clone_org_h[0] - g.clone_dest_h[0], g.clone_org_v[0] - g.clone_dest_v[0]);
    else if (type == CloneType::NoOffsetClone0 || type > CloneType::PerspectiveClone4)
        set_translation(0, 0);
    else if (*g.clone_max == 2 || *g.clone_max == 3)
        clone_lxf = affine_for(type, source, destination);
}

// Fractions of a pixel survive here, rounded to the nearest 1/65536; map_clone_short keeps whole
// pixels only.
void map_clone_fixed(const Fixed* in, Fixed* out) {
    const Place mapped = map_place({in[0] / 65536.0, in[1] / 65536.0});
    out[0] = RoundHalfUp(mapped.x * 65536);
    out[1] = RoundHalfUp(mapped.y * 65536);
}
void map_clone_short(int16_t h, int16_t v, Point* out) {
    const Place mapped = map_place({double(h), double(v)});
    *out = {.v = Truncate<int16_t>(mapped.y), .h = Truncate<int16_t>(mapped.x)};
}
void map_clone_point(const Point* in, Point* out) { map_clone_short(in->h, in->v, out); }
void map_clone_short_short(int16_t h, int16_t v, int16_t* out_h, int16_t* out_v) {
    Point out;
    map_clone_short(h, v, &out);
    *out_h = out.h;
    *out_v = out.v;
}

void get_affine_clone_span(int16_t h, int16_t v, int16_t count, uint32_t* pixels) {
    get_marked_span(h, v, count, pixels, clone_lxf);
}
void get_bilinear_clone_span(int16_t h, int16_t v, int16_t count, uint32_t* pixels) {
    get_marked_span(h, v, count, pixels, bilinear_map);
}
void get_perspective_clone_span(int16_t h, int16_t v, int16_t count, uint32_t* pixels) {
    get_marked_span(h, v, count, pixels, perspective_map);
}

// The run's row and coverage are replaced in place; the brush state isn't needed.
void affine_warpproc(VectorBrushMessage* run, BrushStateRec*) { warp(run, clone_lxf); }
void bilinear_warpproc(VectorBrushMessage* run, BrushStateRec*) { warp(run, bilinear_map); }
void perspective_warpproc(VectorBrushMessage* run, BrushStateRec*) { warp(run, perspective_map); }
