#include "Source/Selections/SelectionCommands.h"

#include "Platform/Basics/Rounding.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Fill/Region.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/MenuBar.h"

namespace {

constexpr int16_t kOval = 239;
constexpr uint32_t kColour = 0xFFFFFF;

// Has a function change the selection bytes of a rectangle, row by row; 0 is selected, 255 outside.
template <class Change>
void ChangeBytes(canvas* doc, Rect r, Change change) {
    if (!SectRect(&r, &doc->bounds, &r)) return;
    std::vector<uint32_t> row(static_cast<size_t>(RectWidthOf(r)));
    for (int y = r.top; y < r.bottom; ++y) {
        doc->color_plane->pb_get(y, r.left, RectWidthOf(r), row.data());
        for (int x = r.left; x < r.right; ++x) {
            uint32_t& pixel = row[static_cast<size_t>(x - r.left)];
            pixel = (pixel & kColour) | static_cast<uint32_t>(change(x, y, static_cast<int>(pixel >> 24))) << 24;
        }
        doc->color_plane->pb_put(y, r.left, RectWidthOf(r), row.data());
    }
}

void ShowSelection(canvas* doc) {
    inval_marquee_bits();
    Rect r = doc->selection_bounds;
    InsetRect(&r, -2, -2);
    inval_picture_rect(doc, &r);
    update_rt_corner_info(true);
    menu_update();
}

// Selects a shape that says for each pixel how much of it lies outside, 0 to 255.
template <class Outside>
void SelectShape(canvas* doc, const Rect& r, SelectionStyle style, int16_t command, Outside outside) {
    save_selection_undo(doc, nullptr, command);
    ShowSelection(doc); // the old one goes
    const bool had = is_selection(doc, nullptr);
    if (style == SelectionStyle::replace || !had)
        ChangeBytes(doc, doc->selection_bounds, [](int, int, int) { return 255; });
    Rect all = doc->selection_bounds;
    if (style == SelectionStyle::subtract) {
        ChangeBytes(doc, r, [&](int x, int y, int old) { return std::max(old, 255 - outside(x, y)); });
    } else {
        ChangeBytes(doc, r, [&](int x, int y, int old) { return std::min(old, outside(x, y)); });
        if (style == SelectionStyle::replace || !had)
            all = r;
        else
            UnionRect(&all, &r, &all);
    }
    doc->selection_bounds = all;
    doc->selection_pixels = true;
    doc->rect_selection = false;
    doc->dirty = true;
    external_set_pencil(2);
    ShowSelection(doc);
}

// What a polygon covers of each pixel, measured on a few lines through it. Where it crosses itself it stays filled.
Coverage CoveredBy(std::span<const Point> corners, const Rect& within) {
    constexpr int kLines = 4;
    Rect r{INT16_MAX, INT16_MAX, INT16_MIN, INT16_MIN};
    for (const Point& p : corners)
        r = {std::min(r.top, p.v), std::min(r.left, p.h), std::max(r.bottom, p.v), std::max(r.right, p.h)};
    Coverage shape;
    if (corners.empty() || !SectRect(&r, &within, &shape.bounds)) return {};
    r = shape.bounds;
    const auto width = static_cast<size_t>(RectWidthOf(r));
    shape.bytes.resize(width * static_cast<size_t>(RectHeightOf(r)));
    std::vector<float> covered(width);
    std::vector<std::pair<double, int>> crossings; // and their directions
    for (int y = r.top; y < r.bottom; ++y) {
        std::ranges::fill(covered, 0.0f);
        for (int line = 0; line < kLines; ++line) {
            const double v = y + (line + 0.5) / kLines;
            crossings.clear();
            for (size_t i = 0; i < corners.size(); ++i) {
                const Point a = corners[i], b = corners[(i + 1) % corners.size()];
                if ((a.v <= v) == (b.v <= v)) continue;
                crossings.emplace_back(a.h + (v - a.v) * (b.h - a.h) / (b.v - a.v), a.v < b.v ? 1 : -1);
            }
            std::ranges::sort(crossings);
            int winding = 0;
            for (size_t i = 0; i + 1 < crossings.size(); ++i) {
                winding += crossings[i].second;
                if (winding == 0) continue;
                const double from = std::max(crossings[i].first, static_cast<double>(r.left)) - r.left;
                const double to = std::min(crossings[i + 1].first, static_cast<double>(r.right)) - r.left;
                for (size_t x = static_cast<size_t>(from); static_cast<double>(x) < to; ++x) {
                    const auto left = static_cast<double>(x);
                    covered[x] += static_cast<float>(std::min(to, left + 1) - std::max(from, left));
                }
            }
        }
        std::ranges::transform(covered, shape.row(y), [](float lines) {
            return static_cast<uint8_t>(std::clamp(lines / kLines * 255 + 0.5f, 0.0f, 255.0f));
        });
    }
    return shape;
}

} // namespace

bool select_covered(canvas* doc, const Coverage& shape, SelectionStyle style, int16_t command) {
    if (!doc || shape.empty()) return false;
    if (style == SelectionStyle::subtract && !is_selection(doc, nullptr)) return false;
    SelectShape(doc, shape.bounds, style, command, [&](int x, int y) { return 255 - shape.at(x, y); });
    return true;
}

bool make_polygon_selection(canvas* doc, std::span<const Point> corners, SelectionStyle style) {
    return doc && select_covered(doc, CoveredBy(corners, doc->bounds), style, token_deselect);
}

bool make_rect_selection(canvas* doc, const Rect& rect, SelectionStyle style) {
    Rect r;
    if (!doc || !SectRect(&rect, &doc->bounds, &r)) return false;
    const bool whole = style == SelectionStyle::replace || !is_selection(doc, nullptr);
    if (style == SelectionStyle::subtract && whole) return false;
    SelectShape(doc, r, style, token_rect_selection, [](int, int) { return 0; });
    doc->rect_selection = whole;
    if (whole) doc->effect_rect = r;
    inval_marquee_bits();
    return true;
}

bool make_oval_selection(canvas* doc, const Rect& rect, SelectionStyle style) {
    Rect r;
    if (!doc || !SectRect(&rect, &doc->bounds, &r)) return false;
    if (style == SelectionStyle::subtract && !is_selection(doc, nullptr)) return false;
    const double a = RectWidthOf(rect) / 2.0, b = RectHeightOf(rect) / 2.0;
    const double middle_h = rect.left + a, middle_v = rect.top + b;
    SelectShape(doc, r, style, kOval, [=](int x, int y) {
        // The distance from the rim along the normal, near enough for a soft edge of one pixel.
        const double h = (x + 0.5 - middle_h) / a, v = (y + 0.5 - middle_v) / b;
        const double q = h * h + v * v, slope = 2 * std::hypot(h / a, v / b);
        const double distance = slope > 0 ? (q - 1) / slope : -1;
        return Truncate(std::clamp(distance + 0.5, 0.0, 1.0) * 255);
    });
    return true;
}

void do_selection_none(canvas* doc) {
    if (!is_selection(doc, nullptr)) return;
    doc->selection_active = false;
    external_set_pencil(0);
    ShowSelection(doc);
    rec_token_and_flags(token_deselect, 1);
}

void do_selection_reselect(canvas* doc) {
    if (!doc || doc->selection_active || !doc->selection_pixels) return;
    external_set_pencil(2);
    ShowSelection(doc);
}

void do_selection_all(bool) {
    canvas* doc = canvas::main_buffer;
    if (doc) make_rect_selection(doc, doc->bounds, SelectionStyle::replace);
}

void invert_selection(canvas* doc) {
    if (!doc || !is_selection(doc, nullptr)) return;
    save_selection_undo(doc, nullptr, token_invert_selection);
    ChangeBytes(doc, doc->bounds, [](int, int, int old) { return 255 - old; });
    doc->rect_selection = false;
    doc->dirty = true;
    doc->Invalidate();
    dirty_selection(nullptr);
    ShowSelection(doc);
}

void dirty_selection(const Rect* changed) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    if (changed) {
        UnionRect(&doc->selection_bounds, changed, &doc->selection_bounds);
    } else {
        Rect found{doc->height, doc->width, 0, 0};
        ChangeBytes(doc, doc->bounds, [&](int x, int y, int byte) {
            if (byte != 255)
                found = {std::min(found.top, static_cast<int16_t>(y)), std::min(found.left, static_cast<int16_t>(x)),
                         std::max(found.bottom, static_cast<int16_t>(y + 1)),
                         std::max(found.right, static_cast<int16_t>(x + 1))};
            return byte;
        });
        doc->selection_bounds = EmptyRect(&found) ? Rect{} : found;
    }
    doc->selection_pixels = !EmptyRect(&doc->selection_bounds);
    if (doc->selection_pixels) doc->marquee_traced = false;
    inval_marquee_bits();
}

void external_set_pencil(int16_t mode) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    constexpr int16_t kInside = 2;
    doc->selection_masks = mode != 0;
    doc->selection_inverted = mode == kInside;
    if (mode != 0) doc->selection_active = true;
}

void clear_friskets(picture* p, Rect* r, bool) {
    if (auto* doc = dynamic_cast<canvas*>(p)) ChangeBytes(doc, *r, [](int, int, int) { return 255; });
}
