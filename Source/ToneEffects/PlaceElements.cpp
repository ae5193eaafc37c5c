/*
 * Spreads points over a unit sphere, grows smaller spheres on them if asked, and paints a dab for
 * each place on the last level. The menu command asks for settings, grows the elements and passes
 * them to place(), which sorts, paints and records them. A script carries the finished elements,
 * so playback goes straight to place() without growing anything. Both ways share `current`, which
 * the dialog edits, the painting reads for its ambient light and the recording writes out.
 */
#include "Source/ToneEffects/PlaceElements.h"

#include "Platform/Basics/Endian.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Dialogs/Progress.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/EffectDialog.h"
#include "Source/ToneEffects/PaintedEffects.h"

#include <cmath>

namespace {

using Vector = std::array<float, 3>;
float dot(const Vector& a, const Vector& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
Vector cross(const Vector& a, const Vector& b) {
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}
Vector along(const Vector& from, const Vector& way, float far) {
    return {from[0] + way[0] * far, from[1] + way[1] * far, from[2] + way[2] * far};
}
// The vector must not be zero, as its length is divided by.
Vector unit(const Vector& v) { return along({}, v, 1 / std::sqrt(dot(v, v))); }

// Tries points in a cube until one lies between radius 0.5 and 1. The outer limit keeps the cube's
// corners from getting more than their share of directions; the inner one keeps unit() away from
// tiny lengths.
Vector random_sphere_point(int32_t& chance) {
    for (;;) {
        Vector p;
        for (float& part : p)
            part = static_cast<float>(2 * urand_local(chance) - 1);
        if (dot(p, p) >= 0.25f && dot(p, p) <= 1) return unit(p);
    }
}

void iterate_sphere_points(std::vector<Vector>& points, int dot_power) {
    // All points move from the same earlier state, so the result does not depend on their order.
    const std::vector<Vector> before = points;
    for (size_t i = 0; i < before.size(); ++i) {
        Vector pull = {};
        for (const Vector& other : before) {
            float weight = dot(before[i], other);
            if (weight <= 0) continue;
            // Squaring dot_power times raises the cosine to the power 2^dot_power. With 3, a
            // cosine of 0.9 weighs about 0.43 and one of 0.5 about 0.004, so near neighbours push
            // most.
            for (int k = 0; k < dot_power; ++k)
                weight *= weight;
            pull = along(pull, along(other, before[i], -1), weight);
        }
        // The negative step moves the point away from its neighbours, and unit() brings it back to
        // the sphere. The point itself is among the others, but its difference is zero.
        points[i] = unit(along(before[i], pull, -0.2f));
    }
}

struct Sphere {
    Vector centre = {};
    float radius = 1;
};

struct Growth {
    const place_settings& settings;
    Rect area;
    std::vector<Vector> points = {};
    std::vector<pe_sort> elements = {};
    // The viewer looks from (3, 4, 2) towards the origin, with z upwards. Each axis is made from
    // those before it, so their order of declaration matters.
    const Vector eye_z = unit({3, 4, 2}), eye_x = unit(cross({0, 0, 1}, eye_z)), eye_y = cross(eye_z, eye_x);

    Point Seen(const Vector& p) const {
        const auto place = [&](int from, int to, float at) {
            // The rectangle spans `oversizing` units. In one from 0 to 500 with 2.5, a unit is 200
            // pixels: 0 falls on 250 and 1 on 450. Width and height scale apart, so a rectangle
            // that is not square flattens the spheres.
            return Truncate<int16_t>((from + to) / 2.0 + at * (to - from) / settings.oversizing + 0.5);
        };
        return {place(area.top, area.bottom, -dot(p, eye_y)), place(area.left, area.right, dot(p, eye_x))};
    }

    // The same points serve as normals on all levels, so without culling there are points^levels
    // elements: 53 points on 2 levels give 2809.
    void Grow(int level, const Sphere& sphere, const Sphere* parent) {
        // With 53 points, a fraction of 1 and a radius of 1, the children get a radius of 2 /
        // 7.28, or about 0.27.
        const auto child = static_cast<float>(settings.radius_fraction * 2 * sphere.radius / std::sqrt(points.size()));
        for (const Vector& normal : points) {
            const Vector place = along(sphere.centre, normal, sphere.radius);
            if (settings.cull && parent) {
                const Vector away = along(place, parent->centre, -1);
                // The place lies inside the sphere that this one grows on. Skipping it here also
                // drops whatever would have grown from it.
                if (dot(away, away) <= parent->radius * parent->radius) continue;
            }
            if (level + 1 < settings.levels)
                Grow(level + 1, {place, child}, &sphere);
            else
                elements.push_back({Seen(place), -dot(place, eye_z), normal});
        }
    }
};

// The settings must stay first: kHead takes their offsets from place_settings but applies them to
// this struct.
struct token_head {
    place_settings settings;
    int32_t size = 0;
};
place_settings current;

using S = place_settings;
constexpr token_field kHead[] = {
    {"niterations", kShortField, offsetof(S, iterations), 0, 1000, {392}},
    {"npoints", kShortField, offsetof(S, points), 4, 1000, {393}},
    {"nlevels", kShortField, offsetof(S, levels), 1, 3, {394}},
    {"radius_fraction", kDoubleField, offsetof(S, radius_fraction), 0, 2, {395}, false, "%8.5f"},
    {"win_oversizing", kDoubleField, offsetof(S, oversizing), 0, 10, {396}, false, "%8.5f"},
    {"ambient_amt", kDoubleField, offsetof(S, ambient), 0, 2, {397}, false, "%8.5f"},
    {"dot_power", kShortField, offsetof(S, dot_power), 0, 10, {398}},
    {"display_iterations", kShortField, offsetof(S, display), 0, 1, {399, list_row::kCheckBox}},
    {"delay_time", kShortField, offsetof(S, delay), 0, 30, {400}},
    {"cull_interiors", kShortField, offsetof(S, cull), 0, 1, {401, list_row::kCheckBox}},
    {"size", kLongField, offsetof(token_head, size), 0, 1e8, {0, list_row::kNone}}};
constexpr body_token kForm{token_place_elements, kHead};
// Two shorts for the place and four floats for depth and normal. It must match what
// rec_place_elements() writes.
constexpr size_t kElementSize = 20;

void rec_place_elements(const std::vector<pe_sort>& elements) {
    BigWriter out;
    for (const auto& [place, depth, normal] : elements)
        out.Short(place.v).Short(place.h).Put<float>(depth).Put<float>(normal[0]).Put<float>(normal[1]).Put<float>(
            normal[2]);
    const token_head head{current, static_cast<int32_t>(out.Size())};
    rec_body(kForm, &head, out.Data());
}

// Nearer ones are larger, and those that face up stronger.
bool paint(const EffectPass& pass, const std::vector<pe_sort>& elements) {
    const EffectProgress progress(pass, {8, kTextList});
    // Needs a list that is not empty and is sorted from far to near, as place() sees to.
    const float nearest = elements.back().depth, range = elements.front().depth - nearest;
    for (size_t i = 0; i < elements.size(); ++i) {
        const pe_sort& element = elements[i];
        // From 0 for the farthest to 1 for the nearest: with depths from -1 to 1, depth 0 gives
        // 0.5. When all lie equally deep, they get full size.
        const double size = range > 0 ? 1 - (element.depth - nearest) / range : 1;
        // With an ambient of 0.7, a normal whose z is 0.5 gives 0.85, and one that faces down
        // gives 0.7.
        const double shade = current.ambient + (1 - current.ambient) * std::max(element.normal[2], 0.0f);
        const int x = element.place.h - pass.target->offset_h, y = element.place.v - pass.target->offset_v;
        paint_effect_dab({x * kFixedOne, y * kFixedOne}, RoundHalfUp(size * kFixedOne), FixRand(),
                         RoundHalfUp(shade * kFixedOne), false);
        if (!progress.Report(double(i) / elements.size())) return false;
    }
    return true;
}

void place(const EffectPass& pass, std::vector<pe_sort> elements) {
    if (!can_paint_or_say_why() || elements.empty()) return;
    // Far ones first, so that nearer dabs land on top. Equal depths keep their order, so a
    // recorded list plays back in the order in which it was painted.
    std::ranges::stable_sort(elements, std::greater(), &pe_sort::depth);
    paint_as_effect(
        token_place_elements, [&] { return paint(pass, elements); }, [&] { rec_place_elements(elements); });
}

class PlaceDialog : public LiveDialog {
public:
    PlaceDialog() : LiveDialog(403) {
        if (!Dialog()) return;
        RestoreOnCancel(current);
        PutLong(kIterations, current.iterations);
        AddCheckBox(4, current.display);
        AddCheckBox(5, current.cull);
        AddSlider(8, 4, 100, current.points, 145, whole_number_report_proc);
        AddSlider(9, 0, 2, current.radius_fraction, 146, f42_report_proc);
        AddSlider(10, 2, 10, current.oversizing, 147, f41_report_proc);
        AddSlider(11, 0, 1, current.ambient, 148, f42_report_proc);
        AddSlider(12, 1, 10, current.delay, 149, whole_number_report_proc);
        Changed();
    }

private:
    enum Item : int16_t { kIterations = 3, kIterationsLabel = 6, kOneLevel = 13 };

    void Changed() override {
        for (int16_t level = 1; level <= 3; ++level)
            SetControlValue(kOneLevel + level - 1, current.levels == level);
    }
    bool Hit(int16_t item, const EventRecord&) override {
        if (item == kIterationsLabel) SelectDialogItemText(Dialog(), kIterations, 0, INT16_MAX);
        // Items 13, 14 and 15 stand for 1, 2 and 3 levels.
        if (item >= kOneLevel) current.levels = static_cast<int16_t>(item - kOneLevel + 1);
        return item >= kOneLevel;
    }
    // Unlike the sliders, the typed number reaches the settings only here, and it must lie from 0
    // to 1000.
    bool OnOk() override { return GetShortIText(GetHandle(kIterations), &current.iterations, 0, 1000); }
};

// For a moment: drawn twice, they are gone. False when the user has had enough.
bool show_points(const EffectPass& pass, const std::vector<Point>& places) {
    const PortGuard port(GetWindowPort(pass.doc->GetEditArea()->GetWindow()));
    const auto invert = [&] {
        for (const Point place : places) {
            Point at;
            pass.doc->_picture_point_to_window_point(place, &at);
            Rect mark{-1, -1, 2, 2};
            OffsetRect(&mark, at.h, at.v);
            InvertRect(&mark);
        }
    };
    invert();
    // Counted in ticks of a sixtieth of a second, so 2 shows the points for about a thirtieth.
    Delay(current.delay, nullptr);
    invert();
    return !test_abort();
}

} // namespace

std::vector<pe_sort> grow_elements(const place_settings& settings, const Rect& area,
                                   const std::function<bool(const std::vector<Point>&)>& show) {
    if (settings.points < 4) return {};
    Growth growth{settings, area};
    // With numbers of its own: a script plays the grown elements, and what is painted next must find the same chance.
    int32_t chance = std::max(static_cast<int32_t>(TickCount()), 1);
    std::generate_n(std::back_inserter(growth.points), settings.points, [&] { return random_sphere_point(chance); });
    for (int i = 0; i < settings.iterations; ++i) {
        iterate_sphere_points(growth.points, settings.dot_power);
        if (!show) continue;
        std::vector<Point> places;
        for (const Vector& point : growth.points)
            places.push_back(growth.Seen(point));
        // An empty list makes place() return before it paints.
        if (!show(places)) return {};
    }
    growth.Grow(0, {}, nullptr);
    return std::move(growth.elements);
}

static void place_elements() {
    if (!UmbrEditArea::GetCurrent() || !PlaceDialog().DoModal()) return;
    const std::optional<EffectPass> pass = choose_effect_target(false);
    if (!pass) return;
    const auto show = [&](const std::vector<Point>& places) { return show_points(*pass, places); };
    const Rect area = pass->in_document();
    place(*pass, current.display ? grow_elements(current, area, show) : grow_elements(current, area));
}

bool proc_place_elements(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    token_head head;
    std::vector<uint8_t> body;
    if (!handle_head(kForm.token, kHead, &head, mode, channel, cursor) ||
        !handle_body(kForm, &head, head.size, body, mode, channel, header, cursor))
        return false;
    if (mode != kPlayMode) return true;
    current = head.settings;
    // Bytes after the last whole element are ignored.
    std::vector<pe_sort> elements(body.size() / kElementSize);
    BigReader in(body);
    // The braces are evaluated from left to right, which keeps the reads in the order of the
    // recording: v, h, depth, normal.
    for (pe_sort& element : elements)
        element = {{in.Short(), in.Short()}, in.Get<float>(), {in.Get<float>(), in.Get<float>(), in.Get<float>()}};
    // A depth that is not a number would break the ordering that the sort relies on, and an
    // infinite one would spoil the range that sizes are measured by.
    std::erase_if(elements, [](const pe_sort& element) { return !std::isfinite(element.depth); });
    if (const std::optional<EffectPass> pass = choose_effect_target(true)) place(*pass, std::move(elements));
    return true;
}

EFFECT_COMMAND(PlaceElements, place_elements())
