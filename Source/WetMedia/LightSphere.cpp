/*
 * Shows lights as marks on a lit sphere and lets the mouse move, add and remove them. A light's
 * direction and the place of its mark in a disc of radius 1 are turned into each other by mark_of
 * and point_light. Drawing and hit testing share mark_area, so a click meets what is seen. Only
 * the lights are changed here: the caller has to compute the map anew, which track_light allows
 * for by calling moved after each step.
 */
#include "Source/WetMedia/LightSphere.h"

#include "Platform/Drawing/Images.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Look/Look.h"
#include "RIPLib/Source/Raster/RasterTypes.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int16_t kReach = 5; // of a mark, from its middle

// A light is marked where its highlight lies on the sphere: half way between the viewer and the light.
CPoint2D mark_of(const illuminant& light) {
    if (light.z >= 0.99999f) return {};
    // The sine of half the angle from the viewer: a light from the side, z = 0, is marked at
    // 0.707, and one from straight behind on the rim at 1. The y below is negated because the
    // screen counts downwards.
    const float distance = std::sin(std::acos(std::clamp(light.z, -1.0f, 1.0f)) / 2);
    const float angle = std::atan2(light.y, light.x);
    return {distance * std::cos(angle), -distance * std::sin(angle)};
}
// The reverse of mark_of, giving a direction of length 1. A mark at 0.707 stands for 45 degrees,
// which doubled gives z = 0. Places outside the disc are drawn in to the rim.
void point_light(illuminant& light, CPoint2D mark) {
    const float distance = std::min(std::hypot(mark.x, mark.y), 1.0f), twice = 2 * std::asin(distance);
    const float angle = std::atan2(-mark.y, mark.x);
    light.x = std::sin(twice) * std::cos(angle);
    light.y = std::sin(twice) * std::sin(angle);
    light.z = std::cos(twice);
}

Rect mark_area(const CEmap& emap, const Rect& area, int i) {
    const CPoint2D mark = mark_of(emap.lights[static_cast<size_t>(i)]);
    const auto place = [](int from, int to, float at) {
        // Maps -1 to the first pixel and 1 to the last: in an area from 0 to 101, a mark at 0 lies
        // at 50.
        return static_cast<int16_t>(from + static_cast<int>((at + 1) * 0.5f * static_cast<float>(to - from - 1)));
    };
    const int16_t h = place(area.left, area.right, mark.x), v = place(area.top, area.bottom, mark.y);
    return {static_cast<int16_t>(v - kReach), static_cast<int16_t>(h - kReach), static_cast<int16_t>(v + kReach + 1),
            static_cast<int16_t>(h + kReach + 1)};
}

} // namespace

// Packs red, green and blue from high to low, eight bits each. Rounding makes the way back
// inexact: 0.5 becomes 128, which set_color turns into 0.502.
uint32_t color_of(const illuminant& light) {
    const auto channel = [](float value) {
        return static_cast<uint32_t>(std::lround(std::clamp(value, 0.f, 1.f) * 255));
    };
    return channel(light.red) << 16 | channel(light.green) << 8 | channel(light.blue);
}

void set_color(illuminant& light, uint32_t color) {
    const auto channel = [color](int shift) { return static_cast<float>(color >> shift & 255) / 255; };
    light.red = channel(16), light.green = channel(8), light.blue = channel(0);
}

int compute_emap_maximum(const CEmap& emap) {
    // The least result, also for a dim light or a missing map, so that dim lights aren't
    // brightened in the preview.
    int brightest = 4096;
    if (emap.map)
        for (const emap_entry& e : *emap.map)
            brightest = std::max(brightest, e.common + std::max({e.red, e.green, e.blue}));
    return brightest;
}

void display_emap_preview(const CEmap& emap, const Rect& area, int white, int chosen) {
    const int width = area.right - area.left, height = area.bottom - area.top;
    const uint32_t ground = Look::colours().panel;
    // Marks on the rim reach beyond the area; the margin covers those that have moved or gone.
    Rect whole = area;
    InsetRect(&whole, -kReach, -kReach);
    const int stride = width + 2 * kReach, rows = height + 2 * kReach;
    std::vector<uint32_t> pixels(static_cast<size_t>(stride) * rows, ground);
    const int middle_h = (width - 1) / 2, middle_v = (height - 1) / 2;
    for (int v = 0; v < height && emap.map; ++v)
        for (int h = 0; h < width; ++h) {
            // The surface normal with 4096 as 1 and y upwards. The area must be at least three
            // pixels each way, or the middle is 0 and can't divide.
            const int x = (h - middle_h) * 4096 / middle_h, y = (middle_v - v) * 4096 / middle_v;
            // Pixels outside the sphere keep the colour of the panel.
            if (x * x + y * y > 4096 * 4096) continue;
            const int16_t normal[2] = {static_cast<int16_t>(x), static_cast<int16_t>(y)};
            int16_t term[4];
            emap.get_emap(emap.map->data(), normal, term);
            uint32_t pixel = 0;
            // Each channel is the common term plus its own, scaled so that white gives 255: a sum
            // of 4096 with white at 8192 gives 127.
            for (int i = 1; i < 4; ++i)
                pixel = pixel << 8 |
                        static_cast<uint32_t>(std::clamp((term[0] + term[i]) * 255 / std::max(white, 1), 0, 255));
            pixels[static_cast<size_t>(v + kReach) * stride + h + kReach] = pixel;
        }
    const PicHandle sphere = PictureFromPixels(pixels.data(), stride, rows, stride);
    if (sphere) DrawPicture(sphere, &whole);
    KillPicture(sphere);
    if (chosen < 0) return;
    for (int i = 0; i < emap.light_count; ++i) {
        Rect mark = mark_area(emap, area, i);
        const RGBColor color = Look::rgb(color_of(emap.lights[static_cast<size_t>(i)]));
        const RGBColor frame = Look::rgb(i == chosen ? Look::colours().accent : 0);
        RGBForeColor(&frame);
        PaintOval(&mark);
        InsetRect(&mark, i == chosen ? 2 : 1, i == chosen ? 2 : 1);
        RGBForeColor(&color);
        PaintOval(&mark);
    }
}
void track_light(CEmap& emap, const Rect& area, bool marks_shown, int& chosen, const std::function<void()>& moved) {
    Point where;
    // Gives local coordinates, so the port of the dialog must be the current one.
    GetMouse(&where);
    // Searched from the last light down, as later marks are painted over earlier ones. With the
    // marks hidden nothing can be hit, and a click adds a light.
    int hit = marks_shown ? emap.light_count - 1 : -1;
    for (; hit >= 0; --hit)
        if (const Rect mark = mark_area(emap, area, hit); PtInRect(where, &mark)) break;
    if (hit < 0) {
        if (emap.light_count >= emap.light_capacity) return SysBeep(1);
        hit = emap.light_count++;
        emap.lights[static_cast<size_t>(hit)] = {.conc = 4, .brightness = 1.2f};
    }
    chosen = hit;
    // Runs at least once, so a click without a drag also points the light, which a new one needs
    // for its direction.
    do {
        GetMouse(&where);
        const auto place = [](int from, int to, int at) {
            return 2 * static_cast<float>(std::clamp(at, from, to - 1) - from) / static_cast<float>(to - from - 1) - 1;
        };
        point_light(emap.lights[static_cast<size_t>(chosen)],
                    {place(area.left, area.right, where.h), place(area.top, area.bottom, where.v)});
        moved();
    } while (StillDown());
}

// The last remaining light can't be removed. The later ones move down a slot, and chosen stays in
// range: removing number 2 of three lights leaves number 1 chosen.
bool remove_light(CEmap& emap, int& chosen) {
    if (emap.light_count < 2) return false;
    std::copy(emap.lights.begin() + chosen + 1, emap.lights.end(), emap.lights.begin() + chosen);
    chosen = std::min(chosen, --emap.light_count - 1);
    return true;
}
