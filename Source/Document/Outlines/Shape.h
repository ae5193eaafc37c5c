// Vector shapes: items of the layer tree made of cubic curves, with a fill, a stroke and further shapes as holes.
#pragma once

#include "RIPLib/Source/Raster/RasterTypes.h"
#include "Source/Document/Cruiser.h"

#include <span>

struct layer;

inline constexpr Fixed kEmptyBounds[4] = {INT32_MAX, INT32_MAX, INT32_MIN + 1, INT32_MIN + 1};

inline constexpr int kMostPoints = 32766;
// Of canvas::name_counters.
inline constexpr int kShapeCounter = 0;
inline constexpr int kBlendCounter = 6;

// A 16.16 place or offset, x first, which passes wherever two Fixed are asked for. Sums wrap.
struct fixed_pair {
    Fixed xy[2] = {};

    fixed_pair() = default;
    fixed_pair(Fixed x, Fixed y) : xy{x, y} {}
    fixed_pair(const CFixedPoint2& p) : xy{p.x, p.y} {}
    operator CFixedPoint2() const { return {xy[0], xy[1]}; }
    operator Fixed*() { return xy; }
    operator const Fixed*() const { return xy; }

    friend bool operator==(const fixed_pair&, const fixed_pair&) = default;
    friend fixed_pair operator+(fixed_pair a, fixed_pair b) {
        return {static_cast<Fixed>(int64_t{a[0]} + b[0]), static_cast<Fixed>(int64_t{a[1]} + b[1])};
    }
    friend fixed_pair operator-(fixed_pair a, fixed_pair b) {
        return {static_cast<Fixed>(int64_t{a[0]} - b[0]), static_cast<Fixed>(int64_t{a[1]} - b[1])};
    }
    fixed_pair& operator+=(fixed_pair offset) { return *this = *this + offset; }
};
inline fixed_pair mirrored(fixed_pair p, fixed_pair centre) { return centre + (centre - p); }
inline fixed_pair halfway(fixed_pair a, fixed_pair b) {
    return {static_cast<Fixed>((int64_t{a[0]} + b[0]) / 2), static_cast<Fixed>((int64_t{a[1]} + b[1]) / 2)};
}

// Bits of control_point::flags.
inline constexpr uint32_t kPointType = 0x000F0000;
inline constexpr uint32_t kPointCurve = 0x00010000; // the type of points that a segment leaves
inline constexpr uint32_t kPointCorner = 0x00100000;
inline constexpr uint32_t kPointSelected = 0x00200000;
inline constexpr uint32_t kPointAffected = 0x00400000;   // its segment changes when the selected points move
inline constexpr uint32_t kSegmentSelected = 0x00800000; // its segment shows its wings
inline constexpr uint32_t kPointAndSegment = kPointSelected | kSegmentSelected;

// A point and the two controls of the curve that leaves it. Packed shapes store it word for word.
struct control_point {
    uint32_t flags = 0;
    fixed_pair point;
    fixed_pair out_wing;
    fixed_pair next_in_wing; // the control that arrives at the next point
    int32_t reserved[3] = {};

    bool has_segment() const { return flags & kPointType; }
    bool is_selected() const { return flags & kPointSelected; }
};

// Bits of cruiser::flags that only shapes have.
inline constexpr uint32_t kPathOpen = 0x01;
inline constexpr uint32_t kPathEvenOdd = 0x08;
inline constexpr uint32_t kPathInUse = 0x20; // a walk is at its points

enum ShapeKind : uint16_t { kPathShape = 100, kRectangleShape, kOvalShape, kOtherShape, kTextShape };
enum LineCap : uint8_t { kButtCap, kRoundCap, kSquareCap };
enum LineJoin : uint8_t { kMiterJoin, kRoundJoin, kBevelJoin };

struct shape : cruiser {
    uint16_t shape_kind = 0; // a ShapeKind
    uint8_t cap_join = 0;
    uint8_t reserved_byte = 0;
    uint32_t fill_color = 0;
    uint32_t stroke_color = 0;
    Fixed stroke_width = 0;
    Fixed miter_limit = 0;
    uint16_t flatness = 0;
    int16_t n_points = 0;
    Handle point_handle = nullptr; // n_points + 1 control points; the last repeats the first
    queue children;                // owned
    Fixed bounds_fixed[4] = {};    // left, top, right, bottom with stroke and children
    uint16_t fill_opacity = 0;
    uint16_t stroke_opacity = 0;
    layer* fill_layer = nullptr; // rendered pixels, while shapes are composited as such
    layer* stroke_layer = nullptr;

    shape();
    // A copy names the source's points: give it its own at once.
    shape(const shape&);
    shape& operator=(const shape&);
    ~shape() override;

    // Both are good until the number of points changes. Record n_points is the copy of the first.
    control_point& at(int i) const { return reinterpret_cast<control_point*>(*point_handle)[i]; }
    std::span<control_point> points() const { return {n_points ? &at(0) : nullptr, static_cast<size_t>(n_points)}; }
    // A point's neighbours; null beyond the ends of an open path.
    control_point* after(int i) const { return i + 1 < n_points ? &at(i + 1) : is_open() ? nullptr : &at(0); }
    control_point* before(int i) const { return i > 0 ? &at(i - 1) : is_open() ? nullptr : &at(n_points - 1); }
    // Due after every change of the first point or of their number.
    void repeat_first() const {
        if (n_points > 0) at(n_points) = at(0);
    }
    // False, and nothing has changed, when there is no room for them.
    bool set_points(std::span<const control_point> records);
    bool insert_point(int index, const control_point& record);

    void set_flag(uint32_t flag, bool on) { flags = on ? flags | flag : flags & ~flag; }
    bool is_open() const { return flags & kPathOpen; }
    bool is_even_odd() const { return flags & kPathEvenOdd; }
    bool is_visible() const { return is_filled() || (is_stroked() && stroke_width > 0); }
    int cap() const { return cap_join & 0xF; }
    int join() const { return cap_join >> 4; }
    bool is_filled() const { return flags & kCruiserFilled; }
    bool is_stroked() const { return flags & kCruiserStroked; }
    // How each part lies on what is below.
    int16_t fill_method() const { return flags >> kFillMethod & kMethodBits; }
    int16_t stroke_method() const { return flags >> kStrokeMethod & kMethodBits; }
    void set_method(bool stroke, int16_t method) {
        const int place = stroke ? kStrokeMethod : kFillMethod;
        flags = (flags & ~(kMethodBits << place)) | (static_cast<uint32_t>(method) & kMethodBits) << place;
    }
    // For flags from a file: a method that shapes do not have becomes the plain one.
    void keep_known_methods();

private:
    static constexpr int kFillMethod = 20, kStrokeMethod = 26;
    static constexpr uint32_t kMethodBits = 0x3F;
};

// What new shapes take their attributes from; it has no points.
extern std::unique_ptr<shape> shape_defaults;
void init_shape_defaults();

void shape_bounds(shape* item);
// A deep copy, linked nowhere; null when memory runs out.
shape* copyshape(const shape* item);

inline shape* as_shape(cruiser* item) {
    return item && item->kind == CruiserKind::Shape ? static_cast<shape*>(item) : nullptr;
}

// Visits a shape and then all the paths inside it.
template <typename Visit>
void for_each_path(shape* item, const Visit& visit) {
    visit(item);
    for (shape* child : listed<shape>(item->children))
        for_each_path(child, visit);
}
// Visits an item if it is a shape, and the shapes that it holds at any depth, from the bottom up.
template <typename Visit>
void for_each_shape(cruiser* item, const Visit& visit) {
    if (shape* drawn = as_shape(item)) {
        visit(drawn);
    } else if (item && item->kind <= CruiserKind::Group) {
        for (cruiser* member : listed<cruiser>(static_cast<cruiser_group*>(item)->children))
            for_each_shape(member, visit);
    }
}

// A named shape with the default attributes, linked nowhere; null when memory runs out. Rectangles and ovals have four
// points, in the rectangle; the n points of other kinds are the caller's to fill in. Flags of -1: the default ones.
shape* make_shape(canvas* doc, const Rect* rect, int16_t kind, int16_t n, int32_t flags);
int16_t allocate_shape_points(shape* item, int16_t n); // 0, or -1 when memory runs out
void make_shape_name(canvas* doc, shape* item, int16_t kind);
void set_numbered_name(cruiser* item, int entry, canvas* doc, int counter); // from the list of such names
// For shapes of four points.
void bounds_to_rect_shape(const Fixed* bounds, shape* item);
void bounds_to_oval_shape(const Fixed* bounds, shape* item);

// Only the outermost of nested walks takes the mark of use, and gives it back.
bool lock_shape(shape* item);
void unlock_shape(shape* item, bool took);
