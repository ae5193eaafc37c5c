/*
 * Makes, copies, names and frees vector shapes and looks after their block of control points. New
 * shapes start as copies of shape_defaults, so init_shape_defaults has to run before make_shape.
 * The number of points changes through set_points, which swaps in a whole new block, and pointers
 * into the old one are stale from then on. Plain copying leaves two shapes with one block;
 * copyshape makes an independent copy, holes included.
 */
#include "Source/Document/Outlines/Shape.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/Combine/CombineProcedures.h"
#include "Source/Core/FilledText.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/Picture.h"

shape::shape() { initqueue(&children); }

shape::shape(const shape& other) : cruiser() {
    initqueue(&children);
    *this = other;
}

// Children and rendered layers are not taken over. The destructor disposes of the shared handle,
// so one of the two shapes must get another block before either goes.
shape& shape::operator=(const shape& other) {
    if (this == &other) return *this;
    cruiser::operator=(other);
    shape_kind = other.shape_kind;
    cap_join = other.cap_join;
    reserved_byte = other.reserved_byte;
    fill_color = other.fill_color;
    stroke_color = other.stroke_color;
    stroke_width = other.stroke_width;
    miter_limit = other.miter_limit;
    flatness = other.flatness;
    n_points = other.n_points;
    point_handle = other.point_handle;
    std::copy_n(other.bounds_fixed, 4, bounds_fixed);
    fill_opacity = other.fill_opacity;
    stroke_opacity = other.stroke_opacity;
    return *this;
}

shape::~shape() {
    dispose_raster_copies(*this);
    DisposeHandle(point_handle);
    free_records<shape>(children);
}

// A method is known when KnownCombineMethod gives it back unchanged; kCombineGel is ruled out
// beforehand.
void shape::keep_known_methods() {
    const auto is_known = [](int16_t method) { return method != kCombineGel && KnownCombineMethod(method) == method; };
    if (!is_known(fill_method())) set_method(false, kCombineDefault);
    if (!is_known(stroke_method())) set_method(true, kCombineDefault);
}

std::unique_ptr<shape> shape_defaults;

// Filled but not stroked, though a stroke of 3.0 pixels is ready. Join and cap share a byte, the
// join in the upper half: round and round give 0x11.
void init_shape_defaults() {
    shape_defaults = std::make_unique<shape>();
    shape& s = *shape_defaults;
    s.kind = CruiserKind::Shape;
    s.level = 1;
    s.flags = kCruiserFilled;
    s.shape_kind = kPathShape;
    s.cap_join = kRoundJoin << 4 | kRoundCap;
    s.stroke_width = 3 << 16;
    s.miter_limit = 7 << 16;
    s.flatness = 1;
    s.fill_opacity = s.stroke_opacity = 0xFFFF;
}

// The new block is filled before the old one goes, so records may be the shape's own points. With
// 32766 as the limit, n_points + 1 still fits int16_t.
bool shape::set_points(std::span<const control_point> records) {
    if (records.size() > kMostPoints) return false;
    const Handle block = NewHandleClear(static_cast<int32_t>(records.size_bytes() + sizeof(control_point)));
    if (!block) return false;
    std::ranges::copy(records, reinterpret_cast<control_point*>(*block));
    DisposeHandle(std::exchange(point_handle, block));
    n_points = static_cast<int16_t>(records.size());
    repeat_first();
    return true;
}

bool shape::insert_point(int index, const control_point& record) {
    std::vector<control_point> records(points().begin(), points().end());
    records.insert(records.begin() + index, record);
    return set_points(records);
}

// The count drops to 0 first, so a failure leaves the shape without points.
int16_t allocate_shape_points(shape* item, int16_t n) {
    item->n_points = 0;
    return n >= 0 && item->set_points(std::vector<control_point>(static_cast<size_t>(n))) ? 0 : -1;
}

// Goes down the left side first, anticlockwise on the screen. The wings of each side lie on its
// ends, which keeps it straight.
void bounds_to_rect_shape(const Fixed* bounds, shape* item) {
    const fixed_pair corners[] = {
        {bounds[0], bounds[1]}, {bounds[0], bounds[3]}, {bounds[2], bounds[3]}, {bounds[2], bounds[1]}};
    for (int i = 0; i < 4; ++i)
        item->at(i) = {kPointCurve | kPointCorner, corners[i], corners[i], corners[(i + 1) % 4]};
    item->repeat_first();
}

// Four curves join the middles of the sides, anticlockwise from the bottom. Wings lie 36162 /
// 65536 = 0.5518 of the way out: with the centre at 50 and the edge at 100, at 77.59.
void bounds_to_oval_shape(const Fixed* bounds, shape* item) {
    constexpr Fixed kWing = 36162; // of the radius
    const auto towards = [](Fixed centre, Fixed edge) {
        return ZFixMul(centre, kFixedOne - kWing) + ZFixMul(edge, kWing);
    };
    const Fixed x0 = bounds[0], y0 = bounds[1], x1 = bounds[2], y1 = bounds[3];
    const auto [cx, cy] = halfway({x0, y0}, {x1, y1}).xy;
    item->at(0) = {kPointCurve, {cx, y1}, {towards(cx, x1), y1}, {x1, towards(cy, y1)}};
    item->at(1) = {kPointCurve, {x1, cy}, {x1, towards(cy, y0)}, {towards(cx, x1), y0}};
    item->at(2) = {kPointCurve, {cx, y0}, {towards(cx, x0), y0}, {x0, towards(cy, y0)}};
    item->at(3) = {kPointCurve, {x0, cy}, {x0, towards(cy, y1)}, {towards(cx, x0), y1}};
    item->repeat_first();
}

void make_shape_name(canvas* doc, shape* item, int16_t kind) {
    const int entry = kind > kPathShape && kind <= kOtherShape ? kind - kPathShape + 1 : 1;
    set_numbered_name(item, entry, doc, kShapeCounter);
}

// The counter keeps the number given out, so names of deleted shapes don't come back. With the
// counter at 3 and a highest name of 7 the new one gets 8.
void set_numbered_name(cruiser* item, int entry, canvas* doc, int counter) {
    constexpr int16_t kNames = 25;
    const std::string format = IndexedString(kNames, static_cast<int16_t>(entry));
    int& number = doc->name_counters[counter];
    number = std::max(number, highest_number(doc, format)) + 1; // an opened or pasted shape may have the next one
    SetPascal(item->name, filled_text(format, {std::to_string(number)}), sizeof item->name - 1);
}

shape* make_shape(canvas* doc, const Rect* rect, int16_t kind, int16_t n, int32_t flags) {
    auto item = std::make_unique<shape>(*shape_defaults);
    make_shape_name(doc, item.get(), kind);
    item->shape_kind = static_cast<uint16_t>(kind);
    constexpr uint32_t kPaint = kCruiserFilled | kCruiserStroked | kPathEvenOdd;
    // The caller's bits all stay; the defaults add theirs for fill, stroke and even-odd.
    if (flags != -1) item->flags = static_cast<uint32_t>(flags) | (shape_defaults->flags & kPaint);

    const Rect r = rect ? *rect : Rect{};
    const Fixed bounds[4] = {r.left * kFixedOne, r.top * kFixedOne, r.right * kFixedOne, r.bottom * kFixedOne};
    std::ranges::copy(bounds, item->bounds_fixed);
    const bool has_four = kind == kRectangleShape || kind == kOvalShape;
    if (allocate_shape_points(item.get(), has_four ? 4 : n) != 0) return nullptr;
    if (has_four) (kind == kOvalShape ? bounds_to_oval_shape : bounds_to_rect_shape)(bounds, item.get());
    return item.release();
}

shape* copyshape(const shape* item) {
    auto copy = std::make_unique<shape>(*item);
    copy->CleanLMAttr();
    // Has to come before set_points, which would otherwise dispose of the source's block.
    copy->point_handle = nullptr;
    if (!copy->set_points(item->points())) return nullptr;
    for (const shape* child : listed<const shape>(item->children)) {
        shape* child_copy = copyshape(child);
        if (!child_copy) return nullptr;
        // Linking behind the last child keeps their order.
        insqueue(copy->children.prev, child_copy);
    }
    return copy.release();
}

// The exchange returns the earlier flags, so true means that the mark was not set yet. Pass the
// result on to unlock_shape, or an inner walk would clear the mark of the outer one.
bool lock_shape(shape* item) { return !(std::exchange(item->flags, item->flags | kPathInUse) & kPathInUse); }

void unlock_shape(shape* item, bool took) {
    if (took) item->flags &= ~kPathInUse;
}
