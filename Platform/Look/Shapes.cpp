/*
 * Holds the two palettes and the basic drawing that controls and frames are built from: colours,
 * lines of text, filled and outlined shapes. Shapes are functions that give a point's distance
 * from an edge, negative inside, and a `Surface` turns them into pixels. It takes the current port
 * when it is made, and `pieces` then limits each painting to what may be seen there. One flag, set
 * by `setDark`, selects the palette for later calls.
 */
#include "Platform/Look/Look.h"
#include "Platform/Look/Surface.h"

namespace Look {

namespace {

// The fields must keep the order of `Palette`. One left out would quietly become 0, which is
// black.
constexpr Palette kDark = {
    .ground = 0x28282A,
    .panel = 0x3A3A3D,
    .head = 0x323235,
    .control = 0x4A4A4E,
    .field = 0x2C2C2F,
    .line = 0x222224,
    .edge = 0x4D4D52,
    .text = 0xE4E4E6,
    .quiet = 0xA2A2A8,
    .accent = 0x4F8FE6,
    .onAccent = 0xFFFFFF,
    .selected = 0x46607F,
    .thumb = 0xD9D9DC,
    .well = 0x1F1F21,
    .closeDot = 0xE0695C,
};

constexpr Palette kLight = {
    .ground = 0xC4C4C8,
    .panel = 0xECECEE,
    .head = 0xDFDFE3,
    .control = 0xFBFBFC,
    .field = 0xFFFFFF,
    .line = 0xB2B2B8,
    .edge = 0xB2B2B8,
    .text = 0x222226,
    .quiet = 0x66666E,
    .accent = 0x2F73D0,
    .onAccent = 0xFFFFFF,
    .selected = 0xBCD3F0,
    .thumb = 0xFBFBFC,
    .well = 0xA9A9AE,
    .closeDot = 0xE0695C,
};

bool dark = true;

} // namespace

// The reference goes to one of two constants and doesn't follow `setDark`, so fetch it anew for
// each drawing.
const Palette& colours() { return dark ? kDark : kLight; }
bool isDark() { return dark; }
void setDark(bool wanted) { dark = wanted; }

RGBColor rgb(uint32_t colour) {
    // Times 257 repeats the byte, so 0xFF becomes 0xFFFF and `packed` gets the same colour back.
    const auto channel = [&](int shift) { return static_cast<uint16_t>((colour >> shift & 0xFF) * 257); };
    return {channel(16), channel(8), channel(0)};
}

uint32_t packed(const RGBColor& colour) { return (colour.red >> 8) << 16 | (colour.green & 0xFF00) | colour.blue >> 8; }

uint32_t mix(uint32_t one, uint32_t two, int share) { return Surface::blend(one, two, share); }

Typeface menuFont(bool strong) { return {0, 13, static_cast<uint8_t>(strong ? bold : normal)}; }
Typeface dialogFont(bool strong) { return {0, 12, static_cast<uint8_t>(strong ? bold : normal)}; }
Typeface panelFont(bool strong) { return {0, 11, static_cast<uint8_t>(strong ? bold : normal)}; }

int baselineIn(const Rect& box, const Typeface& font) {
    // Letters stand in the middle by the height of capitals, about 8 of 11 parts of the size.
    const int capitals = (font.size * 8 + 5) / 11;
    // Size 13 has capitals of 9. In a box 24 high the baseline is at 16, with 7 pixels above them
    // and 8 below.
    return box.top + (RectHeightOf(box) + capitals) / 2;
}

int text(const Rect& box, std::string_view utf8, const Typeface& font, uint32_t colour, Align align) {
    if (utf8.empty()) return 0;
    int width = MeasureText(font, utf8);
    // Lives outside the block because `utf8` may point into it until the text is drawn.
    std::string shortened;
    if (width > RectWidthOf(box)) {
        shortened = TruncateText(font, utf8, RectWidthOf(box));
        utf8 = shortened;
        width = MeasureText(font, utf8);
    }
    const int room = RectWidthOf(box) - width;
    const int left = box.left + (align == Align::left ? 0 : align == Align::right ? room : room / 2);
    PenGuard pen;
    const RGBColor ink = rgb(colour);
    RGBForeColor(&ink);
    DrawTextAt(font, utf8, left, baselineIn(box, font));
    return width;
}

std::vector<std::string_view> lines(std::string_view utf8, const Typeface& font, int width) {
    // These are views into the caller's text, which must outlive them. An empty text gives one
    // empty line.
    std::vector<std::string_view> found;
    while (true) {
        const size_t end = std::min(utf8.find_first_of("\r\n"), utf8.size());
        std::string_view rest = utf8.substr(0, end);
        while (true) {
            size_t fits = FitText(font, rest, width);
            if (fits >= rest.size()) break;
            // The search includes the character just past the part that fits, so a word that ends
            // exactly there stays on its line. A blank at the very start is no use: cutting there
            // would give an empty line.
            const size_t blank = rest.rfind(' ', fits);
            if (blank != rest.npos && blank > 0) fits = blank;
            // Not even one character fits. The rest becomes one line as it is, or the loop
            // wouldn't end.
            if (fits == 0) break;
            found.push_back(rest.substr(0, fits));
            rest.remove_prefix(fits);
            rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
        }
        found.push_back(rest);
        if (end == utf8.size()) return found;
        utf8.remove_prefix(end + (utf8.substr(end).starts_with("\r\n") ? 2 : 1));
    }
}

int lineHeight(const Typeface& font) { return font.size + (font.size + 2) / 4; }

int paragraph(const Rect& box, std::string_view utf8, const Typeface& font, uint32_t colour, Align align) {
    Rect line = box;
    // The width of the box breaks the lines, but its bottom doesn't stop them. Three lines of size
    // 12 give 45.
    for (const std::string_view words : lines(utf8, font, RectWidthOf(box))) {
        line.bottom = static_cast<int16_t>(line.top + lineHeight(font));
        text(line, words, font, colour, align);
        line.top = line.bottom;
    }
    return line.top - box.top;
}

void fill(const Rect& area, uint32_t colour) { Surface().fill(area, colour); }

void roundRect(const Rect& area, float radius, uint32_t colour) {
    Surface().paintShape(area, colour, RoundedBox(area, radius));
}

void roundRect(const Rect& area, float radius, uint32_t colour, uint32_t line) {
    Rect inner = area;
    InsetRect(&inner, 1, 1);
    // The line's colour fills the whole area first and the ground covers all but a pixel of it, so
    // this can't frame something already drawn; `outline` can.
    roundRect(area, radius, line);
    roundRect(inner, std::max(radius - 1, 0.0f), colour);
}

void outline(const Rect& area, float radius, int width, uint32_t colour) {
    Rect inner = area;
    InsetRect(&inner, width, width);
    const RoundedBox edge(area, radius), hole(inner, std::max(radius - width, 0.0f));
    Surface().paint(area, colour, [&](float x, float y) {
        // What the outer shape covers less what the hole covers. With a width of 2, a point 1.5
        // inside the edge gets 1 - 0, and one 2.5 inside gets 1 - 1.
        return std::clamp(0.5f - edge(x, y), 0.0f, 1.0f) - std::clamp(0.5f - hole(x, y), 0.0f, 1.0f);
    });
}

void triangle(const Rect& area, Direction direction, uint32_t colour) {
    const float middleX = (area.left + area.right) / 2.0f, middleY = (area.top + area.bottom) / 2.0f;
    const float halfWidth = RectWidthOf(area) / 2.0f, halfHeight = RectHeightOf(area) / 2.0f;
    Surface().paintShape(area, colour, [&](float x, float y) {
        // `along` runs from 0 at the flat side to 1 at the tip.
        const float dx = (x - middleX) / halfWidth, dy = (y - middleY) / halfHeight;
        float along = 0, across = 0, size = 0;
        switch (direction) {
        case Direction::down:
            along = dy, across = dx, size = halfWidth;
            break;
        case Direction::up:
            along = -dy, across = dx, size = halfWidth;
            break;
        case Direction::right:
            along = dx, across = dy, size = halfHeight;
            break;
        case Direction::left:
            along = -dx, across = dy, size = halfHeight;
            break;
        }
        // The half width falls evenly from the flat side to nothing at the tip; the flat side
        // itself is cut by the area. `size` turns the result into pixels, and 0.8 roughly allows
        // for the slant of the sides.
        return (std::abs(across) - (1 - along) / 2) * size * 0.8f;
    });
}

Surface::Surface() {
    GetPort(&port_);
    // Without a port of 32 bits a pixel there is nothing to paint on; `pieces` is then empty and
    // drawing does nothing.
    if (!port_ || !port_->portPixMap || (*port_->portPixMap)->pixelSize != 32) {
        port_ = nullptr;
        return;
    }
    const PixMap& map = **port_->portPixMap;
    pixels_ = PortPixels(port_);
    stride_ = PortRowWords(port_);
    bounds_ = map.bounds;
    swapped_ = map.order == PixelOrder::Bytes;
}

std::vector<Rect> Surface::pieces(const Rect& reach) {
    if (!port_ || !pixels_) return {};
    Rect inside;
    if (!SectRect(&reach, &bounds_, &inside)) return {};
    const Region area = Region(inside) & port_->clip & port_->visible;
    if (area.empty()) return {};
    // Reports one box around the visible pieces, and nothing when no piece is left.
    AddPortDamage(port_, area.bounds());
    return {area.rects().begin(), area.rects().end()};
}

} // namespace Look
