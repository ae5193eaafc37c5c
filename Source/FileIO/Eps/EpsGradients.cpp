/*
 * Turns gradient definitions into something that plain shapes can show. checkSetGradient reads two
 * colours from the file's lines into a map by name. From such a pair blendGradient makes one flat
 * fill, while makeGradients stacks shrinking copies of a path in a group, going from the second
 * colour towards the first. Coordinates and inks are fixed-point numbers with 16 bits of fraction.
 */
#include "Source/FileIO/Eps/EpsGradients.h"

#include "Source/FileIO/Eps/EpsPlugin.h"

#include <algorithm>

namespace FileFormatAI {

namespace {

constexpr Fixed kOne = 1 << 16;

// A stop has seven values, of which the first may be left out; the first four are its inks.
AIColor fillGradientRec(std::string_view line) {
    constexpr size_t kValues = 7;
    std::vector<Fixed> values = get_numbers(line);
    // Six numbers get a zero in front, and a line without numbers becomes seven zeros, so the four
    // inks read below are there.
    if (values.size() < kValues) values.insert(values.begin(), kValues - values.size(), 0);
    return {.inks = {values[0], values[1], values[2], values[3]}};
}

AIFixedRect calc_bBox(const AIPath& path) {
    // Starts inside out, so that the first point sets all sides. Handles count too, so the box can
    // be larger than the curve.
    AIFixedRect box{INT32_MAX, INT32_MIN, INT32_MIN, INT32_MAX};
    for (const AIPathSegment& segment : path.segments)
        for (const AIFixedPoint& p : {segment.anchor, segment.in, segment.out})
            box = {std::min(box.left, p.x), std::max(box.top, p.y), std::max(box.right, p.x),
                   std::min(box.bottom, p.y)};
    return box;
}

void transformShape(Fixed scale, AIPath& path) {
    const AIFixedRect box = calc_bBox(path);
    const AIFixedPoint focus{Halfway(box.left, box.right), Halfway(box.top, box.bottom)};
    for (AIPathSegment& segment : path.segments)
        for (AIFixedPoint* p : {&segment.anchor, &segment.in, &segment.out})
            *p = {Times(p->x - focus.x, scale) + focus.x, Times(p->y - focus.y, scale) + focus.y};
}

} // namespace

void checkSetGradient(std::string_view comment, LineSource& lines, Gradients& gradients) {
    constexpr size_t kLongestName = 63, kMostGradients = 64;
    // A missing closing bracket gives npos, which is also over 63 and so is turned away like a
    // name that is too long.
    if (!take(comment, ":") || (skwhit(comment), !take(comment, "(")) || comment.find(')') > kLongestName) return;
    const std::string name(comment.substr(0, comment.find(')')));
    Gradient unkept;
    // Past 64 gradients a new name is read into unkept, so that its lines are still used up. A
    // known name is overwritten.
    Gradient& gradient = gradients.size() < kMostGradients || gradients.contains(name) ? gradients[name] : unkept;
    gradient = {fillGradientRec(""), fillGradientRec("")};
    std::string_view line;
    do {
        if (!lines.get_line(line)) return;
    } while (!line.ends_with("%_Bs") && !line.ends_with("%_BS"));
    gradient.first = fillGradientRec(line);
    if (!lines.get_line(line) || (line.starts_with("%_") && !lines.get_line(line))) return;
    gradient.second = fillGradientRec(line);
    // Skips to the BD line; the call after the loop takes one more line.
    while (lines.get_line(line) && !line.starts_with("BD")) {
    }
    lines.get_line(line);
}

void blendGradient(const Gradient& gradient, AIPathStyle& style) {
    style.fill_paint = true, style.stroke_paint = style.fill.grey = false;
    std::ranges::transform(gradient.first.inks, gradient.second.inks, style.fill.inks.begin(), Halfway);
}

AIErr makeGradients(const Gradient& gradient, AIArtHandle art, AIArtHandle group) {
    constexpr Fixed kStep = 6 * kOne, kSmallest = kOne / 10;
    AIPathStyle style = sPathStyle->GetPathStyle(art);
    style.name.clear();
    style.fill_paint = true, style.stroke_paint = false, style.fill = gradient.second;
    sPathStyle->SetPathStyle(art, style);
    AIArtHandle blend = nullptr;
    if (const AIErr error = sArt->NewArt(AIArtType::group, group, &blend)) return error;
    sPathStyle->SetPathStyle(blend, {.name = "Blend Group"});

    AIPath path = sPath->GetPath(art);
    const AIFixedRect box = calc_bBox(path);
    Fixed size = std::min(box.right - box.left, box.top - box.bottom);
    const int steps = size / kStep;
    // Each pass shrinks the path left by the one before. A shorter side of 20 gives 3 passes, to
    // 14, 8 and 2, with t at 0, 1/3 and 2/3.
    for (int k = 0; k < steps; ++k) {
        const Fixed t = k * (kOne / steps), next = size >= kStep ? size - kStep : kSmallest;
        std::ranges::transform(gradient.second.inks, gradient.first.inks, style.fill.inks.begin(),
                               [&](Fixed a, Fixed b) { return Times(a, kOne - t) + Times(b, t); });
        // Here art is still the shape of the pass before, or the original in the first pass, and
        // it gets this colour too.
        sPathStyle->SetPathStyle(art, style);
        // At least kStep is left at the start of a pass, so size is not zero here.
        transformShape(static_cast<Fixed>(int64_t{next} * kOne / size), path);
        if (const AIErr error = sArt->NewArt(AIArtType::path, blend, &art)) return error;
        sPathStyle->SetPathStyle(art, style);
        if (const AIErr error = sPath->SetPath(art, path)) return error;
        size = next;
    }
    return 0;
}

} // namespace FileFormatAI
