/*
 * Paints the interface's controls into the current port from a rectangle, a few flags and pixel
 * positions, and keeps nothing between calls. Colours are taken from the palette in force at the
 * time of the call and pass through `shade` where hover and press should show, or through `weaken`
 * where just the disabled state counts. Grounds go down before the marks and titles on them,
 * because later paint covers earlier. The shapes themselves come from `roundRect`, `outline` and
 * `text`, or from distance functions handed to a `Surface`.
 */
#include "Platform/Look/Look.h"
#include "Platform/Look/Surface.h"

namespace Look {

namespace {

// 40 % of full strength.
constexpr int kDisabledShare = 102;

// Disabled colours are opaque blends, not transparent ones: 102 of 256 parts colour, the rest
// ground. They look right where that ground really lies beneath, and the shorter form takes it to
// be the panel.
uint32_t weaken(uint32_t colour, const State& state, uint32_t ground) {
    return state.active ? colour : mix(ground, colour, kDisabledShare);
}
uint32_t weaken(uint32_t colour, const State& state) { return weaken(colour, state, colours().panel); }

// A pressed control darkens and a hovered one lightens by a step.
uint32_t shade(uint32_t colour, const State& state) {
    // The order decides: a disabled control shows neither press nor hover, and a pressed one under
    // the pointer darkens instead of lightening.
    if (!state.active) return weaken(colour, state);
    if (state.pressed) return mix(colour, 0x000000, isDark() ? 56 : 28);
    if (state.hover) return mix(colour, isDark() ? 0xFFFFFF : colours().accent, 20);
    return colour;
}

Rect inset(Rect area, int h, int v) {
    InsetRect(&area, h, v);
    return area;
}

// On a ground of its own colour the ring needs a light line within.
void focusOn(const Rect& area, float radius, bool isAccent) {
    focusRing(area, radius);
    // Drawn second, because it covers the inner of the ring's two pixels. One pixel of accent
    // stays outside it.
    if (isAccent) outline(inset(area, 1, 1), radius - 1, 1, colours().onAccent);
}

// The square is 4 pixels lower than the row but stays within 8 to 14. A row of 20 gets 14 with 3
// pixels above, a row of 10 gets 8 with 1 above; a row under 8 is overlapped.
Rect indicatorBox(const Rect& area) {
    const int size = std::clamp(RectHeightOf(area) - 4, 8, 14);
    const int top = area.top + (RectHeightOf(area) - size) / 2;
    Rect box;
    SetRect(&box, area.left, top, area.left + size, top + size);
    return box;
}

void indicatorTitle(const Rect& area, const Rect& box, std::string_view title, const State& state,
                    const Typeface& font) {
    Rect rest = area;
    rest.left = static_cast<int16_t>(box.right + 7);
    text(rest, title, font, weaken(colours().text, state));
}

} // namespace

void focusRing(const Rect& area, float radius) { outline(area, radius, 2, colours().accent); }

void pushButton(const Rect& area, std::string_view title, const State& state, bool isDefault, const Typeface& font) {
    const Palette& c = colours();
    const uint32_t ground = isDefault ? c.accent : c.control;
    const uint32_t line = isDefault && !isDark() ? mix(c.accent, 0x000000, 40) : c.line;
    if (state.focus) {
        // A line keeps the ring apart from a ground of the same colour.
        focusRing(area, 4);
        // The body gives up 2 pixels on each side to the ring. The title below is laid out from
        // the whole area, so it doesn't move when the focus comes or goes.
        roundRect(inset(area, 2, 2), 3, shade(ground, state), line);
    } else {
        roundRect(area, 4, shade(ground, state), weaken(line, state));
    }
    Typeface face = font;
    // Added to the styles the caller chose, on a copy, so that they stay in force.
    if (isDefault) face.face |= bold;
    text(inset(area, 6, 1), title, face, weaken(isDefault ? c.onAccent : c.text, state), Align::centre);
}

void bevelButton(const Rect& area, const State& state) {
    const Palette& c = colours();
    roundRect(area, 3, shade(state.on ? c.accent : c.control, state), weaken(c.line, state));
    if (state.focus) focusOn(area, 3, state.on);
}

void checkBox(const Rect& area, std::string_view title, const State& state, const Typeface& font) {
    const Palette& c = colours();
    const Rect box = indicatorBox(area);
    const bool filled = state.on || state.mixed;
    roundRect(box, 3, shade(filled ? c.accent : c.field, state), weaken(filled ? c.accent : c.quiet, state));
    Surface surface;
    // Marks are designed on a grid of 14 units and scale with the box: in a box of 8 a unit is
    // about 0.57 pixels.
    const float left = box.left, top = box.top, unit = RectWidthOf(box) / 14.0f;
    const auto stroke = [&](float x1, float y1, float x2, float y2) {
        return Stroke{left + x1 * unit, top + y1 * unit, left + x2 * unit, top + y2 * unit, 1.8f * unit};
    };
    // Mixed wins when both flags are set.
    if (state.mixed) {
        surface.paintShape(box, weaken(c.onAccent, state), stroke(4, 7, 10, 7));
    } else if (state.on) {
        const Stroke down = stroke(3.6f, 7.3f, 6, 9.8f), up = stroke(6, 9.8f, 10.4f, 4.3f);
        // The smaller of the two distances joins both strokes into one shape. Painted one after
        // the other, the soft pixels at their joint would be blended twice.
        surface.paintShape(box, weaken(c.onAccent, state),
                           [&](float x, float y) { return std::min(down(x, y), up(x, y)); });
    }
    if (state.focus) focusOn(box, 3, filled);
    indicatorTitle(area, box, title, state, font);
}

void radioButton(const Rect& area, std::string_view title, const State& state, const Typeface& font) {
    const Palette& c = colours();
    const Rect box = indicatorBox(area);
    const float radius = RectWidthOf(box) / 2.0f;
    roundRect(box, radius, shade(state.on ? c.accent : c.field, state), weaken(state.on ? c.accent : c.quiet, state));
    if (state.on) {
        // In a box of 14 the radius is 7 and the dot's about 2.7.
        Surface().paintShape(box, weaken(c.onAccent, state), Disc{box.left + radius, box.top + radius, radius * 0.38f});
    }
    if (state.focus) focusOn(box, radius, state.on);
    indicatorTitle(area, box, title, state, font);
}

void popupButton(const Rect& area, std::string_view title, const State& state, const Typeface& font) {
    const Palette& c = colours();
    roundRect(area, 3, shade(c.control, state), weaken(c.line, state));
    const int middle = (area.top + area.bottom) / 2;
    Rect arrow;
    SetRect(&arrow, area.right - 14, middle - 2, area.right - 7, middle + 2);
    triangle(arrow, Direction::down, weaken(c.text, state));
    Rect label = inset(area, 7, 1);
    // Ends 4 pixels before the arrow, which begins 14 from the right edge, so a long title is cut
    // before it gets there.
    label.right = static_cast<int16_t>(area.right - 18);
    text(label, title, font, weaken(c.text, state));
    if (state.focus) focusRing(area, 3);
}

void field(const Rect& area, const State& state) {
    const Palette& c = colours();
    // Takes `weaken` and not `shade`: the ground under the text stays the same while the pointer
    // hovers or presses.
    roundRect(area, 3, weaken(c.field, state), weaken(c.line, state));
    if (state.focus) focusRing(area, 3);
}

void well(const Rect& area, const State& state) {
    roundRect(area, 2, weaken(colours().field, state), weaken(colours().line, state));
}

// `thumb` is the distance of the knob's middle from the start of the track, which is the bottom
// when upright. With left 10 and thumb 30 the knob spans 36 to 44. Nothing is clamped: at 0 it
// reaches 4 pixels out of the area. `slider` places its knob by this too, so both must change
// together.
Rect sliderThumb(const Rect& area, int thumb, bool upright) {
    Rect box;
    if (upright) {
        const int middle = (area.left + area.right) / 2;
        SetRect(&box, middle - 6, area.bottom - thumb - 4, middle + 6, area.bottom - thumb + 4);
    } else {
        const int middle = (area.top + area.bottom) / 2;
        SetRect(&box, area.left + thumb - 4, middle - 6, area.left + thumb + 4, middle + 6);
    }
    return box;
}

void colourField(const Rect& area, uint32_t colour, bool focus) {
    // The colour goes in unshaded, since the user is to judge it.
    roundRect(area, 3, colour, colours().line);
    if (focus) focusRing(area, 3);
}

void slider(const Rect& area, int thumb, const State& state, bool upright) {
    const Palette& c = colours();
    Rect track = area, filled;
    if (upright) {
        track.left = static_cast<int16_t>((area.left + area.right) / 2 - 2);
        track.right = static_cast<int16_t>(track.left + 4);
        filled = track;
        // The filled part ends under the middle of the knob, which is painted later and hides the
        // joint.
        filled.top = static_cast<int16_t>(area.bottom - thumb);
    } else {
        track.top = static_cast<int16_t>((area.top + area.bottom) / 2 - 2);
        track.bottom = static_cast<int16_t>(track.top + 4);
        filled = track;
        filled.right = static_cast<int16_t>(area.left + thumb);
    }
    roundRect(track, 2, weaken(isDark() ? c.field : c.line, state));
    // At thumb 0 there is nothing to fill.
    if (!EmptyRect(&filled)) roundRect(filled, 2, weaken(c.accent, state));
    const Rect knob = sliderThumb(area, thumb, upright);
    roundRect(knob, 3, shade(c.thumb, state), weaken(c.line, state));
    if (state.focus) focusRing(knob, 3);
}

void progressBar(const Rect& area, int filled, const State& state) {
    const Palette& c = colours();
    Rect track = area;
    const int height = std::min(6, RectHeightOf(area));
    track.top = static_cast<int16_t>(area.top + (RectHeightOf(area) - height) / 2);
    track.bottom = static_cast<int16_t>(track.top + height);
    const float radius = height / 2.0f;
    roundRect(track, radius, weaken(isDark() ? c.field : c.line, state));
    if (filled <= 0) return;
    // At least as long as it is high, so that the round ends have room, and at most the whole
    // track. With a height of 6, a fill of 2 shows as 6 pixels, and a fill of 500 in a track of
    // 100 shows as 100.
    track.right = static_cast<int16_t>(std::min<int>(track.right, track.left + std::max(filled, height)));
    roundRect(track, radius, weaken(c.accent, state));
}

void scrollBar(const Rect& area, const Rect& thumb, const State& state, int pressedPart) {
    const Palette& c = colours();
    fill(area, mix(c.panel, c.field, 128));
    // An inactive bar, or one without a thumb, shows its bare groove.
    if (!state.active || EmptyRect(&thumb)) return;
    const bool upright = RectHeightOf(area) > RectWidthOf(area);
    const uint32_t ground = mix(c.panel, c.quiet, pressedPart != 0 ? 190 : state.hover ? 150 : 110);
    // Leaves about 7 pixels of the thumb's breadth: 15 across gives a margin of 4 and a knob of 7.
    // Narrow thumbs still keep a margin of 1.
    const int across = upright ? RectWidthOf(thumb) : RectHeightOf(thumb), side = std::max(1, (across - 7) / 2);
    const Rect knob = upright ? inset(thumb, side, 1) : inset(thumb, 1, side);
    roundRect(knob, std::min(RectWidthOf(knob), RectHeightOf(knob)) / 2.0f, ground);
}

void separator(const Rect& area) {
    // The longer side tells the direction; a square counts as lying.
    const bool upright = RectHeightOf(area) > RectWidthOf(area);
    Rect line = area;
    if (upright) {
        line.left = static_cast<int16_t>((area.left + area.right) / 2);
        line.right = static_cast<int16_t>(line.left + 1);
    } else {
        line.top = static_cast<int16_t>((area.top + area.bottom) / 2);
        line.bottom = static_cast<int16_t>(line.top + 1);
    }
    fill(line, colours().line);
}

void groupBox(const Rect& area, std::string_view title, const Typeface& font) {
    const Palette& c = colours();
    Rect frame = area;
    // Lowers the top line to the middle of the title, whose box is the size plus 4 high: for size
    // 12 that is 8 of 16 pixels.
    if (!title.empty()) frame.top = static_cast<int16_t>(frame.top + font.size / 2 + 2);
    const RoundedBox edge(frame, 4), hole(inset(frame, 1, 1), 3);
    const int gap = title.empty() ? 0 : std::min(MeasureText(font, title), RectWidthOf(area) - 24);
    Surface().paint(frame, isDark() ? c.edge : c.line, [&](float x, float y) {
        // Leaves the line out from 4 pixels before the title, which starts at 12, to 4 after it.
        // Since nothing is painted there, the ground shows through and its colour needn't be
        // known.
        if (gap > 0 && y < frame.top + 1 && x > area.left + 8 && x < area.left + 16 + gap) return 0.0f;
        return std::clamp(0.5f - edge(x, y), 0.0f, 1.0f) - std::clamp(0.5f - hole(x, y), 0.0f, 1.0f);
    });
    if (gap == 0) return;
    Rect label;
    SetRect(&label, area.left + 12, area.top, area.left + 12 + gap, area.top + font.size + 4);
    text(label, title, font, c.quiet);
}

void tab(const Rect& area, std::string_view title, const State& state, const Typeface& font) {
    const Palette& c = colours();
    // A tab that is neither chosen nor touched paints no ground, so the caller's must be there
    // already.
    if (state.on) {
        roundRect(area, 3, shade(c.control, state), c.line);
    } else if (state.hover || state.pressed) {
        roundRect(area, 3, mix(c.head, c.control, 110));
    }
    text(inset(area, 4, 1), title, font, weaken(state.on ? c.text : c.quiet, state), Align::centre);
    if (state.focus) focusRing(area, 3);
}

void growBox(const Rect& area) {
    Surface surface;
    const float right = area.right - 3, bottom = area.bottom - 3;
    // Up to three slanting lines in the lower right corner, 3 pixels apart. An area 8 wide has
    // room for two, at 3 and 6.
    for (int step = 3; step <= std::min(9, RectWidthOf(area) - 2); step += 3) {
        surface.paintShape(area, mix(colours().panel, colours().quiet, 150),
                           Stroke{right - step, bottom, right, bottom - step, 1});
    }
}

void listRow(const Rect& area, bool selected, bool listActive) {
    const Palette& c = colours();
    // Other rows are left as they are, on the ground the list has painted.
    if (selected) fill(area, listActive ? c.selected : mix(c.field, c.quiet, 60));
}

void cardHeader(const Rect& area, std::string_view title, bool open) {
    const Palette& c = colours();
    fill(area, c.head);
    Rect line = area;
    line.top = static_cast<int16_t>(area.bottom - 1);
    if (open) fill(line, c.line);
    const int middle = (area.top + area.bottom) / 2;
    Rect arrow;
    // Both arrows have their middle 10 pixels from the left edge, so the arrow seems to turn in
    // place and the title keeps its start.
    if (open) {
        SetRect(&arrow, area.left + 6, middle - 2, area.left + 14, middle + 2);
    } else {
        SetRect(&arrow, area.left + 8, middle - 4, area.left + 12, middle + 4);
    }
    triangle(arrow, open ? Direction::down : Direction::right, c.quiet);
    Rect label = area;
    label.left = static_cast<int16_t>(area.left + 20);
    label.right = static_cast<int16_t>(area.right - 6);
    text(label, title, panelFont(true), c.text);
}

void alertSign(const Rect& area, Sign sign) {
    const Palette& c = colours();
    // The sign is as large as the shorter side and stands at the top left of a longer area, not in
    // its middle.
    const float size = std::min(RectWidthOf(area), RectHeightOf(area));
    const float x = area.left + size / 2, y = area.top + size / 2;
    Surface surface;
    const uint32_t ground = sign == Sign::note ? c.accent : sign == Sign::caution ? 0xE0A84C : c.closeDot;
    const uint32_t ink = sign == Sign::caution ? 0x2A2210 : 0xFFFFFF;
    if (sign == Sign::caution) {
        const float top = area.top + size * 0.14f, foot = area.top + size * 0.84f;
        // Strokes without width, used just for the distance to the three edges.
        const Stroke sides[] = {{x, top, x - size * 0.4f, foot, 0},
                                {x, top, x + size * 0.4f, foot, 0},
                                {x - size * 0.4f, foot, x + size * 0.4f, foot, 0}};
        // Strokes can't tell inside from outside, so the sign is set here: inside, a point is
        // above the foot and nearer to the axis than the half width at its height, which grows to
        // 0.4 of the size over a height of 0.7. Taking 0.08 of the size off the distance swells
        // the triangle and rounds its corners.
        surface.paintShape(area, ground, [&](float px, float py) {
            const float edge = std::min({sides[0](px, py), sides[1](px, py), sides[2](px, py)});
            const float slope = 0.4f / 0.7f;
            const bool inside = py < foot && std::abs(px - x) < (py - top) * slope;
            return (inside ? -edge : edge) - size * 0.08f;
        });
    } else {
        surface.paintShape(area, ground, Disc{x, y, size * 0.46f});
    }
    const float unit = size / 32;
    if (sign == Sign::note) {
        surface.paintShape(area, ink, Disc{x, y - 7 * unit, 2 * unit});
        surface.paintShape(area, ink, Stroke{x, y - 1.5f * unit, x, y + 8 * unit, 3.4f * unit});
    } else {
        // The triangle is broad at its foot, so its mark sits lower than in a disc, by 2.5 of 32
        // parts.
        const float shift = sign == Sign::caution ? 2.5f * unit : 0;
        surface.paintShape(area, ink, Stroke{x, y - 7.5f * unit + shift, x, y + 1.5f * unit + shift, 3.4f * unit});
        surface.paintShape(area, ink, Disc{x, y + 7 * unit + shift, 2 * unit});
    }
}

} // namespace Look
