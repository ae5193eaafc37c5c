/*
 * Works out how light falls on a relief, mostly in 4.12 fixed point. compute_map tabulates the
 * lights over the slopes once; after that, compute_normals turns rows of depth into slopes, and
 * render_shaded colours the pixels, with get_emap looking up the slope of each. The table reflects
 * the lights and the exposure as they were when compute_map last ran. Until there is one,
 * xrender_shade takes plain white light of 1.0.
 */
#include "Frameworks/Renderer/Emap.h"
#include "Frameworks/Renderer/Renderer.h"
#include "Platform/Basics/Rounding.h"

#include <algorithm>
#include <cmath>
#include <new>

namespace {

constexpr int kOne = 4096;

// Where on a ball, seen from the front, a light is mirrored towards the viewer: there the surface is brightest.
struct Highlight {
    float x, y, z;

    // This is the direction halfway between the light and the viewer, who is at (0, 0, 1). The
    // light of init_lightvec, 60 degrees off, has its highlight 30 degrees off, at z = 1.5 / 1.732
    // = 0.866.
    explicit Highlight(const illuminant& light) {
        const float length = std::sqrt(light.x * light.x + light.y * light.y + (light.z + 1) * (light.z + 1));
        // A light from right behind is mirrored at the rim.
        if (length < 1e-4f) {
            x = 0, y = -1, z = 0;
            return;
        }
        x = light.x / length, y = light.y / length, z = (light.z + 1) / length;
    }
};

int16_t to_entry(float value) { return RoundHalfUp<int16_t>(value * kOne); }

} // namespace

void CEmap::init_lightvec() {
    constexpr float kSin = 0.8660254f, kCos = 0.5f, kHalf = 0.70710678f; // 60 degrees from the viewer, upper left
    light_count = 1;
    lights = {};
    // The flat surface meets that highlight with a falloff of 0.866, the same number as kSin, so
    // the product is 1.0. This needs conc 0, which squares nothing, and an exposure of 1.
    lights[0].brightness = 1 / kSin; // 1.0 on the flat surface
    lights[0].x = -kSin * kHalf;
    lights[0].y = kSin * kHalf;
    lights[0].z = kCos;
}

bool CEmap::compute_map() {
    // Filled apart and put in place at the end: copies that share the old map keep it, and when
    // memory is short here the old map stays.
    std::shared_ptr<Map> made;
    try {
        made = std::make_shared<Map>(size_t(map_size) * map_size);
    } catch (const std::bad_alloc&) {
        return false;
    }
    const int used = std::clamp<int>(light_count, 0, kLights);
    std::vector<Highlight> highlights;
    for (int i = 0; i < used; ++i)
        highlights.emplace_back(lights[i]);

    for (int row = 0; row < map_size; ++row) {
        for (int column = 0; column < map_size; ++column) {
            // Slopes beyond the rim count as the rim.
            float x = float(column - map_centre) / map_centre, y = float(map_centre - row) / map_centre, z = 0;
            const float square = x * x + y * y;
            if (square < 1)
                z = std::sqrt(1 - square);
            else
                x /= std::sqrt(square), y /= std::sqrt(square);

            float gloss = 0, red = 0, green = 0, blue = 0;
            for (int i = 0; i < used; ++i) {
                const illuminant& light = lights[i];
                float falloff = std::max(0.0f, x * highlights[i].x + y * highlights[i].y + z * highlights[i].z);
                // Each round squares the falloff: conc 3 gives the 8th power, 7 the 128th. The
                // spot is the 64th power of what comes out.
                for (int times = std::clamp<int>(light.conc, 0, 7); times > 0; --times)
                    falloff *= falloff;
                float spot = falloff; // the 64th power: nothing of it is left on the flat surface
                for (int power = 2; power <= 64; power *= 2)
                    spot *= spot;
                const float strength = exposure * light.brightness;
                gloss += strength * spot;
                red += strength * falloff * light.red;
                green += strength * falloff * light.green;
                blue += strength * falloff * light.blue;
            }
            (*made)[size_t(row) * map_size + column] = {to_entry(gloss), to_entry(red), to_entry(green),
                                                        to_entry(blue)};
        }
    }
    map = std::move(made);
    return true;
}

void CEmap::get_emap(const emap_entry* entries, const int16_t* normal, int16_t* out) const {
    // The half is added away from zero because the division cuts towards it. With a centre of 255,
    // x = -2048 gives (-522240 - 2048) / 4096 = -128, so column 127.
    const int column = map_centre + (normal[0] * map_centre + (normal[0] < 0 ? -kOne / 2 : kOne / 2)) / kOne;
    const int row = map_centre - (normal[1] * map_centre + (normal[1] < 0 ? -kOne / 2 : kOne / 2)) / kOne;
    const emap_entry& entry =
        entries[std::clamp(row, 0, map_size - 1) * map_size + std::clamp(column, 0, map_size - 1)];
    out[0] = entry.common;
    out[1] = entry.red;
    out[2] = entry.green;
    out[3] = entry.blue;
}

void CEmap::compute_normals(const uint32_t* depth, const uint32_t* above, uint32_t* normals, uint32_t left,
                            int32_t count) const {
    constexpr float kSteepest = 127; // in sixteenths, as the window has them: files must look the same
    const float scale = relief();
    for (int32_t i = 0; i < count; ++i) {
        const uint32_t here = depth[i];
        // The normal leans away from the rise: ground that climbs to the right gives a negative x.
        // The first left comes from the caller, so that a row can be done in runs.
        const float x = scale * (Renderer::stacked_depth(left) - Renderer::stacked_depth(here));
        const float y = scale * (Renderer::stacked_depth(here) - Renderer::stacked_depth(above[i]));
        left = here;
        const float length = kSteepest / std::sqrt(x * x + y * y + 1);
        // A level of 15 leaves no slope at all, 5 leaves ten fifteenths.
        const int steep = Renderer::kWhollyLevel - Renderer::levelled(here);
        const auto part = [=](float slope) {
            // Cut to 16 bits before it is widened, or the sign of a negative x would fill the half
            // that holds y.
            return uint32_t{static_cast<uint16_t>(Truncate(slope * length) * 16 * steep / Renderer::kWhollyLevel)};
        };
        normals[i] = part(x) | part(y) << 16;
    }
}

void CEmap::render_shaded(const uint32_t* pixels, const uint32_t* normals, uint32_t* out, int32_t count) const {
    const photvecent surface = material();
    for (int32_t i = 0; i < count; ++i) {
        const uint32_t pixel = pixels[i];
        // Both halves are read before out[i] is written, which is what lets out be the normals.
        const int16_t normal[2] = {static_cast<int16_t>(normals[i]), static_cast<int16_t>(normals[i] >> 16)};
        const int16_t rgb[3] = {static_cast<int16_t>((pixel >> 16 & 255) << 4),
                                static_cast<int16_t>((pixel >> 8 & 255) << 4),
                                static_cast<int16_t>((pixel & 255) << 4)};
        out[i] = (pixel & 0xFF000000) | xrender_shade(normal, surface, rgb);
    }
}

uint32_t CEmap::xrender_shade(const int16_t* normal, const photvecent& surface, const int16_t* rgb) const {
    constexpr int kWhite = 4080; // 255 in 12 bits
    int16_t light[4] = {0, kOne, kOne, kOne};
    if (map) get_emap(map->data(), normal, light);

    int16_t mirrored[3] = {};
    // A flat normal looks at the middle of the source, 4096 of 8192.
    const bool mirrors = surface.refl > 0 && get_clone_color(kOne + normal[0], kOne - normal[1], mirrored);
    const int gloss = light[0] * surface.shine;
    uint32_t pixel = 0;
    for (int i = 0; i < 3; ++i) {
        // 4096 keeps the colour and 0 gives white; black at 2048 becomes 4080 - 2040 = 2040.
        const int base = kWhite + (rgb[i] - kWhite) * surface.picture / kOne;
        int value = (base * light[i + 1] + gloss) / kOne;
        if (mirrors) value += mirrored[i] * surface.refl / kOne;
        // Adding 8 rounds from 12 bits to 8, so 4080 gives 255. Light above 1.0, gloss and
        // reflections can go beyond that, hence the clamp.
        pixel = pixel << 8 | static_cast<uint32_t>(std::clamp((value + 8) >> 4, 0, 255));
    }
    return pixel;
}
