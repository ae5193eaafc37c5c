/*
 * Paints what surrounds the contents of windows and menus: grounds, title bars with their buttons,
 * rims and shadows. The kind of `Frame` selects fixed measures, and several functions share them,
 * so that the room reserved fits what is drawn: `titleBar` puts its buttons where `titleBarBox`
 * says, and `windowShadow` reaches as far as `shadowSizes` tells. A window's shadow and rim come
 * first and the window over them, because they run into its bounds at the corners.
 */
#include "Platform/Look/Look.h"
#include "Platform/Look/Surface.h"

#include <array>

namespace Look {

namespace {

constexpr int kDot = 10;
constexpr int kDotGap = 6;

struct Shadow {
    int drop;     // how far it falls
    int softness; // how far it spreads
    int strength; // of 256
};

// A strength of 0 stands for no shadow; callers must test it before they use the softness.
Shadow shadowOf(Frame frame) {
    switch (frame) {
    case Frame::document:
        return {4, 12, 96};
    case Frame::palette:
        return {1, 4, 56};
    case Frame::dialog:
        return {8, 22, 150};
    case Frame::plain:
        return {4, 12, 110};
    case Frame::none:
        break;
    }
    return {};
}

// The shadow's strength at a distance inside its edge: 0 far outside, 1 far inside.
float softEdge(float distance, float softness) {
    // The change spans `softness` pixels to either side of the edge. With 12 it gives 0 at -12,
    // about 0.16 at -6, 0.5 on the edge and 1 at 12. A softness of 0 would divide by zero.
    const float t = std::clamp(distance / (2 * softness) + 0.5f, 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

void dot(Surface& surface, const Rect& box, uint32_t colour, uint32_t line) {
    const float x = (box.left + box.right) / 2.0f, y = (box.top + box.bottom) / 2.0f;
    surface.paintShape(box, line, Disc{x, y, kDot / 2.0f});
    // One pixel smaller, so the disc beneath remains as a ring.
    surface.paintShape(box, colour, Disc{x, y, kDot / 2.0f - 1});
}

void dotSign(Surface& surface, const Rect& box, int which, uint32_t ink) {
    const float x = (box.left + box.right) / 2.0f, y = (box.top + box.bottom) / 2.0f;
    switch (which) {
    case 1:
        surface.paintShape(box, ink, Stroke{x - 1.8f, y - 1.8f, x + 1.8f, y + 1.8f, 1.1f});
        surface.paintShape(box, ink, Stroke{x - 1.8f, y + 1.8f, x + 1.8f, y - 1.8f, 1.1f});
        break;
    case 3:
        surface.paintShape(box, ink, Stroke{x, y - 2.2f, x, y + 2.2f, 1.1f});
        // The plus is the upright stroke and then the minus of box 2.
        [[fallthrough]];
    case 2:
        surface.paintShape(box, ink, Stroke{x - 2.2f, y, x + 2.2f, y, 1.1f});
        break;
    }
}

} // namespace

void backdrop(const Rect& area) { fill(area, colours().ground); }

void menuBarGround(const Rect& area) {
    fill(area, colours().head);
    Rect line = area;
    line.top = static_cast<int16_t>(area.bottom - 1);
    fill(line, colours().line);
}

void menuBarTitle(const Rect& area, std::string_view title, bool strong, bool highlighted, bool enabled) {
    const Palette& c = colours();
    Rect box = area;
    InsetRect(&box, 0, 2);
    // One row more than at the top, for the line under the bar: in a bar of 24 the box spans 2 to
    // 21 and the line is row 23.
    box.bottom = static_cast<int16_t>(box.bottom - 1);
    if (highlighted) roundRect(box, 3, c.accent);
    // Blended with the bar's own ground, not with the panel that disabled controls use.
    const uint32_t ink = highlighted ? c.onAccent : enabled ? c.text : mix(c.head, c.text, 102);
    text(box, title, menuFont(strong), ink, Align::centre);
}

void menuGround(const Rect& area) { fill(area, colours().panel); }

void helpTag(const Rect& area) { fill(area, isDark() ? colours().control : 0xFFFFFF); }

FrameSizes frameSizes(Frame frame, bool hasTitle) {
    switch (frame) {
    case Frame::document:
        return {.top = 22};
    case Frame::palette:
        return {.top = 16};
    case Frame::dialog:
        return {.top = hasTitle ? 32 : 10};
    case Frame::plain:
    case Frame::none:
        break;
    }
    return {};
}

Rect titleBarBox(const Rect& bar, Frame frame, int box) {
    Rect place;
    if (frame != Frame::document && !(frame == Frame::palette && box == 1)) return place;
    const int left = bar.left + 8 + (box - 1) * (kDot + kDotGap);
    // The bar's bottom line doesn't count for the centring: in a bar of 22 the dot starts 5 pixels
    // down.
    const int top = bar.top + (RectHeightOf(bar) - 1 - kDot) / 2;
    SetRect(&place, left, top, left + kDot, top + kDot);
    return place;
}

void titleBar(const Rect& bar, Frame frame, const TitleBar& look) {
    const Palette& c = colours();
    const bool header = frame == Frame::palette;
    fill(bar, header ? c.head : c.panel);
    const uint32_t ink = look.active || frame == Frame::dialog ? c.text : c.quiet;
    // Dialogs have neither buttons nor a line, and their title keeps full strength when inactive.
    if (frame == Frame::dialog) {
        Rect title = bar;
        title.left = static_cast<int16_t>(bar.left + 16);
        title.right = static_cast<int16_t>(bar.right - 16);
        title.top = static_cast<int16_t>(bar.top + 6);
        text(title, look.title, menuFont(true), ink);
        return;
    }
    Rect line = bar;
    line.top = static_cast<int16_t>(bar.bottom - 1);
    fill(line, c.line);

    Surface surface;
    int taken = 8;
    const std::array boxes = {look.closeBox, look.collapseBox, look.zoomBox};
    for (int box = 1; box <= 3; ++box) {
        const Rect place = titleBarBox(bar, frame, box);
        // A missing button leaves its place free: without a collapse box the zoom box still stands
        // at 40.
        if (!boxes[box - 1] || EmptyRect(&place)) continue;
        uint32_t colour = box == 1 && look.active ? c.closeDot : c.control;
        if (look.pressedBox == box) colour = mix(colour, 0x000000, 70);
        dot(surface, place, colour, c.line);
        const uint32_t sign = box == 1 && look.active ? 0x40140E : c.text;
        if (look.hoverBoxes) {
            dotSign(surface, place, box, sign);
        } else if (box == 1 && look.modified) {
            surface.paintShape(place, sign,
                               Disc{(place.left + place.right) / 2.0f, (place.top + place.bottom) / 2.0f, 2});
        }
        // Where the title may begin, 8 pixels past the last button drawn: 58 after all three.
        taken = place.right - bar.left + 8;
    }

    const Typeface font = header ? panelFont(true) : dialogFont();
    Rect title = bar;
    title.bottom = static_cast<int16_t>(bar.bottom - 1);
    if (header) {
        title.left = static_cast<int16_t>(bar.left + taken);
        title.right = static_cast<int16_t>(bar.right - 6);
        text(title, look.title, font, ink);
    } else {
        // Taken off both sides, though the buttons stand at the left, so that the title is centred
        // in the whole bar and not in the rest.
        InsetRect(&title, taken, 0);
        text(title, look.title, font, ink, Align::centre);
    }
}

int cornerRadius(Frame frame) {
    switch (frame) {
    case Frame::document:
        return 5;
    case Frame::palette:
        return 4;
    case Frame::dialog:
        return 6;
    case Frame::plain:
    case Frame::none:
        break;
    }
    return 0;
}

FrameSizes shadowSizes(Frame frame) {
    const Shadow shadow = shadowOf(frame);
    if (shadow.strength == 0) return {};
    // The drop moves the shadow down: a document's reaches 8 above, 16 below and 12 to each side.
    // At least 1 is kept on top for the rim.
    return {.top = std::max(1, shadow.softness - shadow.drop),
            .left = shadow.softness,
            .bottom = shadow.softness + shadow.drop,
            .right = shadow.softness};
}

void windowShadow(const Rect& window, Frame frame, bool active) {
    const Shadow shadow = shadowOf(frame);
    if (shadow.strength == 0) return;
    const FrameSizes reach = shadowSizes(frame);
    // Whole numbers, worked from left to right: a document's 96 gives 96 on dark, 48 on light, and
    // 36 on light when inactive.
    const int strength = shadow.strength * (active ? 4 : 3) / 4 * (isDark() ? 4 : 2) / 4;
    const float softness = shadow.softness, drop = shadow.drop;
    const auto shade = [&](float x, float y) {
        // The four edges multiply, which rounds the corners off by itself. Halfway down the left
        // edge of a large active document on light this comes to 0.5 * 48 / 256, about 0.09.
        const float across = softEdge(x - window.left, softness) * softEdge(window.right - x, softness);
        const float down = softEdge(y - drop - window.top, softness) * softEdge(window.bottom + drop - y, softness);
        return across * down * strength / 256;
    };
    // Only the ring around the window is worth the arithmetic.
    Surface surface;
    const int radius = cornerRadius(frame);
    Rect ring[4];
    // The four parts must not overlap, or the shadow would be blended twice; that holds while the
    // window is at least two radii high. The top and bottom strips run `radius` rows into the
    // bounds at full width, so that there is shadow behind the round corners.
    SetRect(&ring[0], window.left - reach.left, window.top - reach.top, window.right + reach.right,
            window.top + radius);
    SetRect(&ring[1], window.left - reach.left, window.bottom - radius, window.right + reach.right,
            window.bottom + reach.bottom);
    SetRect(&ring[2], window.left - reach.left, window.top + radius, window.left, window.bottom - radius);
    SetRect(&ring[3], window.right, window.top + radius, window.right + reach.right, window.bottom - radius);
    for (const Rect& part : ring)
        surface.paint(part, 0x000000, shade);

    const uint32_t rim = frame == Frame::dialog || frame == Frame::plain ? colours().edge : colours().line;
    Rect outer = window;
    InsetRect(&outer, -1, -1);
    // One pixel more than the window's radius keeps the rim even around the corners; square
    // corners stay square.
    const RoundedBox edge(outer, radius > 0 ? radius + 1.0f : 0.0f);
    // A copy, because `SectRect` writes the common part back into it.
    for (Rect part : ring) {
        if (SectRect(&part, &outer, &part)) surface.paintShape(part, rim, edge);
    }
}

} // namespace Look
