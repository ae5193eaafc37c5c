#include "Source/DocumentView/Tools/MouseWay.h"

#include "Source/DocumentView/Tools/PenPoints.h"
#include "Source/DocumentView/Tools/StrokePoints.h"

#include <span>

namespace Tessary::Umbrane::Tools {
namespace {

struct Line {
    BrushSavePnt place, corner; // of the last sample: while the line goes on, and when it turns there
    double h, v;                // the direction
};

// Such samples lie too far apart to show how the line bends between them.
bool AreQuick(std::span<const BrushSavePnt> way) {
    constexpr double kQuick = 5;
    return Offset(way.front(), way.back()).Length() > kQuick * static_cast<double>(way.size() - 1);
}

// The straight line through the latest samples. Nothing when one of them lies beside its own pixel then, or when they
// come back.
std::optional<Line> LineThrough(std::span<const BrushSavePnt> way) {
    constexpr double kPixel = 0.7, kBack = 0.3;
    const BrushSavePnt& first = way.front();
    const double count = static_cast<double>(way.size());
    double x = 0, y = 0, h = 0, v = 0, weight = 1 - count;
    for (const BrushSavePnt& p : way) {
        const Offset o(first, p);
        x += o.x / count, y += o.y / count;
        h += weight * o.x, v += weight * o.y;
        weight += 2;
    }
    const double length = std::hypot(h, v);
    if (length == 0) return {};
    h /= length, v /= length;
    const auto along = [&](const Offset& o) { return (o.x - x) * h + (o.y - y) * v; };
    const double end = along(Offset(first, way.back()));
    for (const BrushSavePnt& p : way) {
        const Offset o(first, p);
        if (std::abs((o.x - x) * v - (o.y - y) * h) > kPixel || along(o) > end + kBack) return {};
    }
    const auto place = [&](double at) {
        BrushSavePnt p = way.back();
        p.x = first.x + ToFixed(x + at * h);
        p.y = first.y + ToFixed(y + at * v);
        return p;
    };
    // An arc meets its straight line a little before its end.
    constexpr double kMostCurve = 3;
    const double curve = AreQuick(way) ? 0 : (1 - std::sqrt((count + 1) / (3 * (count - 1)))) / 2;
    const double back = std::min(curve * (end - along(Offset(first, first))), kMostCurve);
    return Line{place(end - back), place(end - back / 2), h, v};
}

} // namespace

MouseWay::Place MouseWay::Follow(const BrushSavePnt& p) {
    constexpr double kLongest = 16, kSharp = 0.5;
    constexpr size_t kMost = 50, kSide = 5; // of a corner
    constexpr Fixed kPartOfPixel = kFixedOne - 1;
    const bool whole = ((p.x | p.y) & kPartOfPixel) == 0;
    if (!whole || (!samples.empty() && Offset(samples.back(), p).Length() > kLongest)) samples.clear();
    if (global_damping == 0 || !whole) return {p, {}};
    const bool is_side = samples.size() >= kSide && !AreQuick(samples);
    const std::optional<Line> before = is_side ? LineThrough(samples) : std::nullopt;
    if (samples.size() == kMost) samples.erase(samples.begin());
    samples.push_back(p);
    for (; samples.size() > 1; samples.erase(samples.begin())) {
        const std::optional<Line> line = LineThrough(samples);
        if (!line) continue;
        const bool turns = before && before->h * line->h + before->v * line->v < kSharp;
        return {line->place, turns ? std::optional(before->corner) : std::nullopt};
    }
    return {p, {}};
}

} // namespace Tessary::Umbrane::Tools
