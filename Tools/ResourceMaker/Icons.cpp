/*
 * Draws the shapes of an SVG element into an Icon. Each shape first becomes an Outline, lines of
 * points in the units of the view box, where one unit is one pixel: PathReader makes it from a
 * path, RoundedBox from the other shapes. Paint then visits the pixels and asks a cover function
 * how much of each is taken, which rests on Inside for the fill and on Distance for the stroke.
 * Shapes are painted in the order of the source and the fill before the stroke, so later paint
 * lies on top.
 */
#include "Tools/ResourceMaker/Icons.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

namespace {

using Place = std::complex<double>;
using Line = std::vector<Place>;
using Outline = std::vector<Line>;

constexpr uint32_t kInk = 0x010203; // what the program replaces by the colour of text
constexpr int kSteps = 16;          // of a curve
constexpr int kSamples = 4;         // along the side of a pixel

// Reads the data of a path.
class PathReader {
public:
    PathReader(const Element& element, std::string data) : element_(element), data_(std::move(data)) {}

    Outline Read() {
        // A command stays in force while numbers follow it, so "L1 1 2 2" draws two lines. Z reads
        // no numbers, so without the Fault below a number after it would keep the loop in place.
        for (char command = 0; SkipBlanks(), next_ < data_.size();) {
            if (std::isalpha(static_cast<unsigned char>(data_[next_])))
                command = data_[next_++];
            else if (std::toupper(command) == 'Z')
                throw Fault(element_, "a number follows the end of a path");
            // Set once for each segment, so all the pairs of a relative curve count from its
            // start, although the pen moves meanwhile.
            origin_ = std::islower(command) ? pen_ : Place();
            Segment(static_cast<char>(std::toupper(command)));
            // Further pairs after a move are lines: "M1 1 5 1" draws from 1,1 to 5,1.
            if (std::toupper(command) == 'M') command = command == 'm' ? 'l' : 'L';
        }
        return outline_;
    }

private:
    // At the end of the text the search finds nothing, and min turns that answer into the length,
    // which ends Read.
    void SkipBlanks() { next_ = std::min(data_.find_first_not_of(" ,\n\t", next_), data_.size()); }
    double Number() {
        SkipBlanks();
        char* end = nullptr;
        // strtod stops where the number can't go on, so "1-2" yields 1 and then -2 without a blank
        // between them.
        const double value = std::strtod(&data_[next_], &end);
        if (end == &data_[next_]) throw Fault(element_, "a number is missing in the path");
        next_ = static_cast<size_t>(end - data_.data());
        return value;
    }
    Place Pair() {
        // Read in a statement of its own, because the order in which the arguments of a call are
        // evaluated is not fixed.
        const double x = Number();
        return origin_ + Place(x, Number());
    }
    // Needs a line to add to, which Segment makes sure of before it goes on to a command.
    void LineTo(Place to) { outline_.back().push_back(pen_ = to); }

    void Curve(Place first, Place second, Place to) {
        // Kept, because LineTo moves the pen at each step.
        const Place from = pen_;
        for (int i = 1; i <= kSteps; ++i) {
            const double t = static_cast<double>(i) / kSteps, u = 1 - t;
            LineTo(u * u * u * from + 3 * u * u * t * first + 3 * u * t * t * second + t * t * t * to);
        }
    }

    // Reckoned on a circle, which is then squeezed. The ellipse's axes lie along the grid.
    void Arc() {
        const double rx = Number(), ry = Number();
        // The rotation of the axes is read to get past it, but has no effect.
        Number();
        const bool large = Number() != 0, clockwise = Number() != 0;
        const auto round = [&](Place p) { return Place(p.real() / rx, p.imag() / ry); };
        const Place to = Pair(), a = round(pen_), b = round(to), half = (b - a) / 2.0;
        // The distance from the middle of the chord to the centre, in units of half the chord.
        // With radii of 5 and a chord of 6, half is 0.6 and rise 1.333, which puts the centre 0.8
        // off the chord. When the chord exceeds the diameter, max gives 0 and the arc becomes half
        // of a larger circle.
        const double rise = std::sqrt(std::max(0.0, 1 / std::norm(half) - 1));
        const Place centre = a + half + half * Place(0, large != clockwise ? rise : -rise);
        double turn = std::arg((b - centre) / (a - centre));
        // arg answers the shorter way round. If that runs against the wanted direction, a full
        // turn is added or taken: clockwise, -90 degrees becomes 270. Since y grows downwards, a
        // positive turn is clockwise.
        if (clockwise != (turn > 0)) turn += (clockwise ? 2 : -2) * std::numbers::pi;
        for (int i = 1; i < 2 * kSteps; ++i) {
            const Place p = centre + (a - centre) * std::polar(1.0, turn * i / (2 * kSteps));
            LineTo({p.real() * rx, p.imag() * ry});
        }
        // The end is taken as given, so that rounding does not shift what follows.
        LineTo(to);
    }

    void Segment(char command) {
        if (command == 'M') outline_.emplace_back();
        if (outline_.empty()) throw Fault(element_, "a path begins with M");
        // The last control point reflected in the pen, for S and T. Without one it is the pen
        // itself. It must be reckoned before the reset, which keeps a line or an arc from passing
        // on an old point.
        const Place mirrored = 2.0 * pen_ - control_.value_or(pen_);
        control_.reset();
        switch (command) {
        case 'M':
        case 'L':
            return LineTo(Pair());
        case 'H':
            // For an absolute command origin_ is zero, so the same sum serves both forms.
            return LineTo({origin_.real() + Number(), pen_.imag()});
        case 'V':
            return LineTo({pen_.real(), origin_.imag() + Number()});
        case 'Z':
            return LineTo(outline_.back().front());
        case 'A':
            return Arc();
        case 'C':
        case 'S': {
            const Place first = command == 'C' ? Pair() : mirrored;
            control_ = Pair();
            return Curve(first, *control_, Pair());
        }
        case 'Q':
        case 'T': {
            control_ = command == 'Q' ? Pair() : mirrored;
            const Place to = Pair();
            // A quadratic curve equals a cubic one whose control points lie two thirds of the way
            // from each end to the single one.
            return Curve((pen_ + 2.0 * *control_) / 3.0, (to + 2.0 * *control_) / 3.0, to);
        }
        }
        throw Fault(element_, std::string("a path has no command ") + command);
    }

    const Element& element_;
    std::string data_;
    size_t next_ = 0;
    Outline outline_;
    Place pen_, origin_;
    // The last control point of the segment before, empty unless that was a curve.
    std::optional<Place> control_;
};

// Text that doesn't begin with a number counts as 0 and raises no Fault.
double Real(const Element& e, const std::string& name, double standard = 0) {
    return e.Has(name) ? std::strtod(e.Attribute(name).c_str(), nullptr) : standard;
}

Outline RoundedBox(Place corner, Place size, double rx, double ry) {
    Line line;
    // Goes round from the lower right corner to the lower left, upper left and upper right. The
    // straight sides arise between the last point of one quarter and the first of the next. For
    // circles and ellipses the four centres coincide; with radii of 0 each quarter shrinks to its
    // corner.
    for (int quarter = 0; quarter < 4; ++quarter) {
        const Place centre =
            corner + Place(quarter == 0 || quarter == 3 ? size.real() - rx : rx, quarter < 2 ? size.imag() - ry : ry);
        for (int i = 0; i <= kSteps; ++i) {
            const Place turned = std::polar(1.0, (quarter + static_cast<double>(i) / kSteps) * std::numbers::pi / 2);
            line.push_back(centre + Place(turned.real() * rx, turned.imag() * ry));
        }
    }
    // Distance does not join the last point to the first, so the outline has to be closed here for
    // the stroke.
    line.push_back(line.front());
    return {line};
}

Outline OutlineOf(const Element& e) {
    if (e.tag == "path") return PathReader(e, e.Attribute("d")).Read();
    // One reading serves r, rx and ry: whatever is absent falls back, ry to rx and rx to r.
    const double rx = Real(e, "rx", Real(e, "r")), ry = Real(e, "ry", rx);
    if (e.tag == "rect") return RoundedBox({Real(e, "x"), Real(e, "y")}, {Real(e, "width"), Real(e, "height")}, rx, ry);
    if (e.tag != "circle" && e.tag != "ellipse") throw Fault(e, "an icon has no " + e.tag);
    return RoundedBox({Real(e, "cx") - rx, Real(e, "cy") - ry}, {2 * rx, 2 * ry}, rx, ry);
}

// By the rule of odd and even.
bool Inside(const Outline& outline, Place p) {
    bool inside = false;
    for (const Line& line : outline)
        for (size_t i = 0; i < line.size(); ++i) {
            // The remainder joins the last point to the first, so an open path is filled as if it
            // were closed.
            const Place a = line[i], b = line[(i + 1) % line.size()];
            // Counts edges to the right of p that cross its height. Level edges are passed over
            // too, which keeps the division below from a zero.
            if ((a.imag() > p.imag()) == (b.imag() > p.imag())) continue;
            inside ^= p.real() < a.real() + (p.imag() - a.imag()) / (b.imag() - a.imag()) * (b.real() - a.real());
        }
    return inside;
}

double Distance(const Outline& outline, Place p) {
    // Stays infinite for an outline without a segment, such as a lone M, which therefore gets no
    // stroke.
    double nearest = HUGE_VAL;
    for (const Line& line : outline)
        for (size_t i = 1; i < line.size(); ++i) {
            const double dx = line[i].real() - line[i - 1].real(), dy = line[i].imag() - line[i - 1].imag();
            const double x = p.real() - line[i - 1].real(), y = p.imag() - line[i - 1].imag();
            // The nearest place on the segment as a share of its length, held between its ends. A
            // segment of no length counts as its first point.
            const double length = dx * dx + dy * dy,
                         t = length > 0 ? std::clamp((x * dx + y * dy) / length, 0.0, 1.0) : 0;
            nearest = std::min(nearest, (x - t * dx) * (x - t * dx) + (y - t * dy) * (y - t * dy));
        }
    return std::sqrt(nearest);
}

// A pixel takes the colour of the last paint that covers much of it.
template <class Cover>
void Paint(Icon& icon, const Element& e, const std::string& paint, double opacity, Cover cover) {
    if (paint == "none") return;
    const auto colour =
        paint == "currentColor" ? kInk : static_cast<uint32_t>(ParseNumber(e, "0x" + paint.substr(1), 0, 0xFFFFFF));
    // The counter is raised before the loop can continue, so it keeps step with the pixels.
    for (int i = 0; uint32_t & pixel : icon.pixels) {
        const double share = cover(Place(i % icon.width, i / icon.width)) * opacity, clear = pixel >> 24;
        ++i;
        if (share <= 0) continue;
        // Compares the new paint with what stays visible of the old. On an opaque pixel a share of
        // 0.5 wins with 127.5 against 127.5, while 0.4 loses with 102 against 153. On a clear
        // pixel whatever share there is wins.
        const bool wins = share * 255 >= (255 - clear) * (1 - share);
        pixel = static_cast<uint32_t>(std::lround(clear * (1 - share))) << 24 | (wins ? colour : pixel & 0xFFFFFF);
    }
}

} // namespace

Icon DrawIcon(const Element& svg) {
    const std::vector<int> box = svg.Numbers("viewBox", 4);
    if (box[2] < 1 || box[3] < 1) throw Fault(svg, "an icon needs a size");
    // 0xFF in the top byte is fully clear, so an icon without shapes is empty.
    Icon icon{box[2], box[3], std::vector<uint32_t>(static_cast<size_t>(box[2] * box[3]), 0xFF000000)};
    for (const auto& shape : svg.children) {
        const Element& e = *shape;
        const Outline outline = OutlineOf(e);
        // A shape's own attribute comes first, then that of the whole drawing, then the standard.
        const auto style = [&](const char* name, const char* standard) {
            return e.Attribute(name, svg.Attribute(name, standard));
        };
        const double opacity = Real(e, "opacity", 1),
                     reach = Real(e, "stroke-width", Real(svg, "stroke-width", 1.5)) / 2;
        Paint(icon, e, style("fill", "none"), opacity, [&](Place corner) {
            const Place middle = corner + Place(0.5, 0.5);
            int covered = 0;
            // Sixteen samples, at 0.125 and 0.375 to either side of the middle in both directions.
            for (int i = 0; i < kSamples * kSamples; ++i)
                covered += Inside(outline, middle + Place(i % kSamples - 1.5, i / kSamples - 1.5) / double{kSamples});
            return static_cast<double>(covered) / (kSamples * kSamples);
        });
        Paint(icon, e, style("stroke", "currentColor"), opacity, [&](Place corner) {
            // Fades over one pixel at the stroke's edge. With a width of 1.5, reach is 0.75: a
            // distance of 0.25 is fully covered, 0.75 half and 1.25 not at all.
            return std::clamp(reach + 0.5 - Distance(outline, corner + Place(0.5, 0.5)), 0.0, 1.0);
        });
    }
    return icon;
}
