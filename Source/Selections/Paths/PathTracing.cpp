/*
 * Traces the border of a picture's selected pixels into a group of paths.
 * generate_frisket_from_mask goes down the area two rows at a time, and Outlines makes pieces of
 * edge from cells of four neighbouring pixels and joins them until a ring closes. A closed ring is
 * divided at its corners, its sides are fitted and thinned, and it becomes a path of the group.
 * nest then turns outlines within others into holes, relying on the order in which they closed.
 * Both stages show progress and can be stopped, and then no group is returned.
 */
#include "Source/Selections/Paths/PathTracing.h"

#include "Platform/Basics/Text.h"
#include "Platform/Drawing/Regions.h"
#include "Source/Core/FilledText.h"
#include "Source/Core/PlaneVectors.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Picture.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/Selections/SelectionState.h"

#include <deque>
#include <numeric>

namespace {

using chain = std::deque<CFixedPoint2>;

// Runs on from one trace to the next. A group takes its number before its outlines take theirs.
int mask_index = 1;             // numbers the names
constexpr double kTraced = 0.5; // of the work; then the outlines are nested

void number_name(frisket& path, int16_t list) {
    SetPascal(path.name, filled_text(IndexedString(list, 1), {std::to_string(mask_index++)}), sizeof path.name - 1);
}

// Drops the points between two that all lie within half a pixel of their chord; else tries both halves.
void find_edge(const chain& points, size_t first, size_t steps, chain& kept) {
    // points[first] is in `kept` already, so the range begins behind it and ends with b. The cross
    // product is measured against the chord's longer side: along a level chord of 10 pixels, a
    // point 0.4 off gives 4, within the limit of 5, while one 0.6 off gives 6 and splits the run.
    const CFixedPoint2 a = points[first], b = points[first + steps];
    const double dx = b.x - a.x, dy = b.y - a.y, longer = std::max(std::abs(dx), std::abs(dy));
    const auto on_chord = [&](CFixedPoint2 p) {
        return std::abs((p.x - a.x) * dy - (p.y - a.y) * dx) <= longer * kFixedOne / 2;
    };
    const auto begin = points.begin() + first + 1, end = begin + steps;
    // When the outline comes back to its start the chord has no length and any point would seem to
    // lie on it, so such a run is halved as well.
    if (steps < 3) {
        kept.insert(kept.end(), begin, end);
    } else if (longer > 0 && std::all_of(begin, end, on_chord)) {
        kept.push_back(b);
    } else {
        find_edge(points, first, steps / 2, kept);
        find_edge(points, first + steps / 2, steps - steps / 2, kept);
    }
}

// Needs at least one point; the first and the last one stay. Later passes work on the thinned
// list, so a straight side of 101 points shrinks to 11 and then to 2.
void simplify_edge_list(chain& points) {
    constexpr size_t kPasses = 9, kStep = 10;
    for (size_t pass = 0; pass < kPasses; ++pass) {
        chain kept{points.front()};
        for (size_t first = 0; first + 1 < points.size(); first += kStep)
            find_edge(points, first, std::min(kStep, points.size() - 1 - first), kept);
        points = std::move(kept);
    }
}

// Where a level side meets an upright one the cells cut off the corner.
std::optional<CFixedPoint2> cut_corner(const chain& ring, size_t i) {
    // Points i and i + 1 are the ends of the slanting piece. With a level run up to (4, 2) and an
    // upright one from (4.5, 2.5), the corner is (4.5, 2). Indexes wrap around, so a step of n - 1
    // goes back by one.
    const size_t n = ring.size(), back = n - 1;
    const auto at = [&](size_t k) { return ring[k % n]; };
    const CFixedPoint2 before = at(i), after = at(i + 1);
    const auto stays_on = [&](Fixed CFixedPoint2::*axis, size_t from, size_t step, size_t length) {
        for (size_t k = 1; k <= length; ++k)
            if (at(from + k * step).*axis != at(from).*axis) return false;
        return true;
    };
    // One of them may be the end of a thin bar.
    const auto meet = [&](Fixed CFixedPoint2::*first, Fixed CFixedPoint2::*second) {
        constexpr size_t kLong = 3, kThin = 1;
        return (stays_on(first, i, back, kLong) && stays_on(second, i + 1, 1, kThin)) ||
               (stays_on(first, i, back, kThin) && stays_on(second, i + 1, 1, kLong));
    };
    if (meet(&CFixedPoint2::y, &CFixedPoint2::x)) return CFixedPoint2(after.x, before.y);
    if (meet(&CFixedPoint2::x, &CFixedPoint2::y)) return CFixedPoint2(before.x, after.y);
    return std::nullopt;
}

// For each point the cosine of the turn that the outline takes around it.
std::vector<double> turns_of(const chain& ring) {
    // 1 means straight on, 0 a right angle and -1 straight back. The kReach * n in the index keeps
    // it from falling below 0, even in a ring of fewer than four points.
    constexpr size_t kReach = 4;
    const auto way = [](CFixedPoint2 a, CFixedPoint2 b) { return unit(vector2(1.0 * b.x - a.x, 1.0 * b.y - a.y)); };
    std::vector<double> turns;
    for (size_t i = 0, n = ring.size(); i < n; ++i)
        turns.push_back(dot(way(ring[(i + kReach * n - kReach) % n], ring[i]), way(ring[i], ring[(i + kReach) % n])));
    return turns;
}

// Wants a turn of about 50 degrees or more that is the sharpest within four points on both sides.
// An equal turn before it rules a point out and an equal one after it does not, so the first of
// several equals is taken. A ring whose turns are all equal gets no corner here.
bool is_sharpest(const std::vector<double>& turns, size_t i) {
    constexpr double kCos50 = 0.643;
    constexpr size_t kApart = 4;
    if (turns[i] > kCos50) return false;
    for (size_t k = 1, n = turns.size(); k <= std::min(kApart, n - 1); ++k)
        if (turns[(i + n - k) % n] <= turns[i] || turns[(i + k) % n] < turns[i]) return false;
    return true;
}

// From corner to corner, or once around.
std::vector<chain> sides_of(const chain& ring) {
    std::vector<chain> sides(1);
    const std::vector<double> turns = turns_of(ring);
    for (size_t i = 0; i < ring.size(); ++i) {
        // A corner ends one side and begins the next, so it is put into both.
        sides.back().push_back(ring[i]);
        if (const auto corner = cut_corner(ring, i))
            sides.back().push_back(*corner), sides.push_back({*corner});
        else if (is_sharpest(turns, i))
            sides.push_back({ring[i]});
    }
    if (sides.size() == 1) return sides.front().push_back(ring.front()), sides;
    // The walk may have begun in the middle of a side, so the last side runs on through the points
    // gathered first, up to the first corner.
    std::ranges::copy(sides.front(), std::back_inserter(sides.back()));
    sides.erase(sides.begin());
    return sides;
}

// Joins the pieces of outlines as they come, and makes paths of those that close.
class Outlines {
public:
    explicit Outlines(frisket& group) : group(group) {}

    // The values are those at the corners of the cell, whose top left is at (x, y).
    void do_edges(Fixed x, Fixed y, int tl, int tr, int bl, int br) {
        // How far along the side from a to b the value passes 128. For 0 and 255 that is 128/255,
        // just beyond the middle. The clamp keeps it off the cell's corners, where crossings of
        // two sides would fall together: 128 beside 0 gives 0 and becomes 1/65536. Neighbouring
        // cells pass their common pair in the same order and get the identical place, by which
        // insert_edge joins them.
        const auto at = [](int a, int b) {
            return (a < 128) == (b < 128) ? 0 : std::clamp((128 - a) * kFixedOne / (b - a), 1, kFixedOne - 1);
        };
        // A bit stands for a corner below 128, the selected side. Exchanging inside and outside
        // leaves the line in place, so codes from 8 on use the entry of 15 - code.
        const int code = 8 * (tl < 128) + 4 * (tr < 128) + 2 * (bl < 128) + (br < 128);
        if (code == 0 || code == 15) return;
        const CFixedPoint2 t(x + at(tl, tr), y), l(x, y + at(tl, bl)), r(x + kFixedOne, y + at(tr, br)),
            b(x + at(bl, br), y + kFixedOne);
        // Two opposite corners are selected, and the lines cut off either these or the other two.
        // The larger difference decides; when they are equal, as between values of just 0 and 255,
        // the selected corners stay joined.
        if (code == 6 || code == 9) {
            const int lead = std::abs(tr - bl) - std::abs(tl - br);
            const bool rising = code == 6 ? lead > 0 : lead >= 0;
            insert_edge(t, rising ? r : l);
            return insert_edge(rising ? l : r, b);
        }
        const std::pair<CFixedPoint2, CFixedPoint2> sides[] = {{}, {r, b}, {l, b}, {l, r}, {t, r}, {t, b}, {}, {t, l}};
        const auto& [from, to] = sides[code < 8 ? code : 15 - code];
        insert_edge(from, to);
    }

private:
    using open_chain = std::shared_ptr<chain>;

    static uint64_t Key(CFixedPoint2 p) { return std::bit_cast<uint64_t>(p); }

    // Removes just this end from the map; insert_edge enters both ends of the joined chain anew.
    open_chain TakeEnd(CFixedPoint2 p) {
        auto node = ends.extract(Key(p));
        return node ? node.mapped() : std::make_shared<chain>(1, p);
    }

    void insert_edge(CFixedPoint2 p, CFixedPoint2 q) {
        open_chain longer = TakeEnd(p), shorter = TakeEnd(q);
        // Both places are ends of the same chain, so this piece closes the ring, and neither end
        // is left in the map.
        if (longer == shorter) return convert_edge_list_to_frisket(*longer);
        // With the shorter one copied, a point moves only when its chain at least doubles in
        // length.
        if (longer->size() < shorter->size()) std::swap(longer, shorter), std::swap(p, q);
        if (shorter->front() != q) std::ranges::reverse(*shorter);
        if (longer->back() == p)
            std::ranges::copy(*shorter, std::back_inserter(*longer));
        else
            std::ranges::copy(*shorter, std::front_inserter(*longer));
        ends[Key(longer->front())] = ends[Key(longer->back())] = longer;
    }

    void convert_edge_list_to_frisket(const chain& ring) {
        auto path = std::make_unique<frisket>();
        path->flags = frisket::kRendered;
        for (chain& side : sides_of(ring)) {
            // Fitted before the thinning, while the side still has its traced points. A corner
            // then stands in the path twice, until the coincident points are removed.
            fit_traced_side(*path, side);
            simplify_edge_list(side);
            path->points.insert(path->points.end(), side.begin(), side.end());
        }
        remove_coincident_points(path.get());
        frisket_bounds(path.get());
        const double width = (path->bounds[2] - path->bounds[0]) / double{kFixedOne},
                     height = (path->bounds[3] - path->bounds[1]) / double{kFixedOne};
        // Drops specks: 1.2 by 0.7 pixels has an area of 0.84 and goes, 1.2 by 0.9 stays. A
        // dropped one uses up no number.
        if (width < 2 && height < 2 && width * height < 1) return;
        number_name(*path, 297);
        append_frisket(group.holes, path.release());
    }

    frisket& group;
    std::unordered_map<uint64_t, open_chain> ends;
};

// Finds the outlines around each one's first point: a ray from it to the right crosses their sides an odd number of
// times. The points come from the top down, so that only the sides at their height are asked.
class Surroundings {
public:
    explicit Surroundings(const std::vector<frisket*>& outlines) : outlines(outlines), inside(outlines.size()) {
        for (size_t i = 0; i < outlines.size(); ++i)
            for (size_t k = 1; k < outlines[i]->points.size(); ++k)
                sides.push_back({outlines[i]->points[k - 1], outlines[i]->points[k], i});
        std::ranges::sort(sides, {}, &side::top);
    }

    // The innermost of an odd number of them is the one whose hole this is; else null.
    frisket* TakeIn(size_t hole) {
        const CFixedPoint2 point = outlines[hole]->points.front();
        // Calls have to come in the order of the first points' heights, since `next` and `reached`
        // do not go back.
        for (; next < sides.size() && sides[next].top() < point.y; ++next)
            reached.push_back(sides[next]);
        std::erase_if(reached, [point](const side& s) { return s.bottom() < point.y; });
        for (const side& s : reached)
            if (findcrossing(point, s.a, s.b)) inside[s.outline] = !inside[s.outline], crossed.push_back(s.outline);
        // An outline closes after all that it surrounds.
        size_t count = 0, innermost = outlines.size();
        // The exchange clears the mark for the next call and keeps an outline that was crossed
        // several times from counting twice. Take a ring with an island in it: the island closes
        // as 0, the hole as 1 and the outer edge as 2. The hole finds one outline around it and
        // goes to 2; the island finds two and stays on its own.
        for (const size_t i : crossed) {
            if (!std::exchange(inside[i], false) || i <= hole) continue;
            if (!bounds_within_bounds(outlines[hole]->bounds, outlines[i]->bounds)) continue;
            ++count;
            innermost = std::min(innermost, i);
        }
        crossed.clear();
        return count % 2 ? outlines[innermost] : nullptr;
    }

private:
    struct side {
        CFixedPoint2 a, b;
        size_t outline;
        Fixed top() const { return std::min(a.y, b.y); }
        Fixed bottom() const { return std::max(a.y, b.y); }
    };

    const std::vector<frisket*>& outlines;
    std::vector<side> sides, reached;
    size_t next = 0;
    std::vector<char> inside; // for each whether it surrounds the point
    std::vector<size_t> crossed;
};

// Islands within holes stay outlines of their own. False when the user stops it.
bool nest(frisket& group) {
    std::vector<frisket*> outlines;
    for (frisket* member : listed<frisket>(group.holes))
        outlines.push_back(member);
    // TakeIn judges by the order of closing, which is that of `outlines`, but has to be called by
    // height; hence a second order.
    std::vector<size_t> order(outlines.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, {}, [&](size_t i) { return outlines[i]->points.front().y; });
    std::vector<frisket*> owners(outlines.size());
    Surroundings surroundings(outlines);
    for (size_t done = 0; done < order.size(); ++done) {
        owners[order[done]] = surroundings.TakeIn(order[done]);
        if (done % 1024 == 0 && wk_fraction(kTraced + (1 - kTraced) * done / order.size(), true)) return false;
    }
    for (size_t i = outlines.size(); i-- > 0;)
        if (owners[i]) {
            outlines[i]->set(frisket::kInverted, true);
            remqueue(outlines[i]);
            append_frisket(owners[i]->holes, outlines[i]);
        }
    // Holes have left this queue by now.
    for (frisket* outline : listed<frisket>(group.holes))
        orient_frisket(outline, false);
    return true;
}

} // namespace

void delete_all_representatives(picture* p) {
    const auto drp_it = [](frisket* path) {
        if (path->has(frisket::kRepresentative)) remqueue(path), freefrisket(path);
    };
    trav_q(&p->friskets, drp_it, true, false);
    // Taking paths out can leave groups empty, so this comes second.
    delete_null_groups(&p->friskets);
}

frisket* generate_frisket_from_mask(picture* p, const Rect& area) {
    Rect r = p->whole();
    if (!SectRect(&r, &area, &r)) return nullptr;
    auto group = std::make_unique<frisket>();
    group->group = true;
    number_name(*group, 302);

    constexpr int16_t kTracing = 295;
    const ProgressScope progress(kTracing);
    const int width = RectWidthOf(r);
    Outlines outlines(*group);
    // An unselected pixel on either side, and an unselected row above and below, let outlines at
    // the edge of the area close.
    std::vector<uint32_t> above(width + 2, kUnselected << 24), below = above;
    for (int y = r.top; y <= r.bottom; ++y) {
        std::ranges::fill(below, kUnselected << 24);
        if (y < r.bottom) p->color_plane->pb_get(y, r.left, width, &below[1]);
        // The corners of a cell are centres of pixels: with r.left at 10 the first cell begins at
        // 9.5, the centre of the border pixel.
        for (int x = 0; x <= width; ++x)
            outlines.do_edges((r.left + x) * kFixedOne - kFixedOne / 2, y * kFixedOne - kFixedOne / 2,
                              top_byte(above[x]), top_byte(above[x + 1]), top_byte(below[x]), top_byte(below[x + 1]));
        above.swap(below);
        if (wk_fraction(kTraced * (y - r.top) / RectHeightOf(r), true)) return nullptr;
    }
    if (!nest(*group)) return nullptr;
    // Comes after the last chance to stop, so that a trace broken off leaves the old
    // representatives in place.
    delete_all_representatives(p);
    return frisket_bounds(group.get()) ? nullptr : group.release();
}
