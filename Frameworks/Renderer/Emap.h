// The light on a relief: up to 20 lights, gathered into a map that tells for every slope of the surface how bright it
// is.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>
#include <memory>
#include <vector>

// Stored in documents in this order.
struct illuminant {
    int16_t kind = 0;
    int16_t conc = 0; // how narrow the light is, 0 to 7
    float brightness = 0;
    float x = 0; // the direction towards the light, a unit vector: right, up, towards the viewer
    float y = 0;
    float z = 1;
    float red = 1;
    float green = 1;
    float blue = 1;
};

// 4.12 numbers.
struct emap_entry {
    int16_t common = 0; // the gloss, added to every channel
    int16_t red = 0;
    int16_t green = 0;
    int16_t blue = 0;
};

// What the surface is made of, each 0 to 4096.
struct photvecent {
    int16_t picture = 4096; // the picture's own colour; the rest is white plaster
    int16_t shine = 0;
    int16_t refl = 0; // the clone source mirrored in the surface
};

struct CEmap {
    static constexpr int kLights = 20;
    using Map = std::vector<emap_entry>;

    int16_t map_size = 511; // entries a side; the flat surface is in the middle
    int16_t map_centre = 255;
    std::shared_ptr<Map> map;              // copies share it; compute_map makes a new one
    std::array<uint32_t, 3> settings = {}; // carried through stored records
    int16_t light_count = 0;
    int16_t light_capacity = kLights;
    std::array<illuminant, kLights> lights;
    float exposure = 1;
    float depth_scale = 1.0f / 256; // slope for a step of one depth unit
    int16_t amount = 100;           // percent
    int16_t picture = 4096;         // as in photvecent
    int16_t shine = 1024;
    int16_t refl = 0;

    virtual ~CEmap() = default;

    // One white light from the upper left, under which a flat surface keeps its colours.
    void init_lightvec();
    // To be called after every change of the lights; false when memory is short.
    virtual bool compute_map();
    // The colour mirrored at a place, in 1/8192 of the clone source; 12-bit channels. False when there is none.
    virtual bool get_clone_color(int32_t x, int32_t y, int16_t* out) const { return false; }

    photvecent material() const { return {picture, shine, refl}; }
    float relief() const { return amount * depth_scale / 100; }

    // normal: x and y of the surface's unit normal in 4.12, y up. out: four numbers as in emap_entry.
    void get_emap(const emap_entry* map, const int16_t* normal, int16_t* out) const;
    // Slopes from depth rows; each entry of normals holds x in the low half and y in the high half.
    void compute_normals(const uint32_t* depth, const uint32_t* above, uint32_t* normals, uint32_t left,
                         int32_t count) const;
    // Lights pixels by their normals; out may be the normals. The top byte comes from the pixel.
    void render_shaded(const uint32_t* pixels, const uint32_t* normals, uint32_t* out, int32_t count) const;
    // One pixel as 0x00RRGGBB. rgb: 12-bit channels.
    uint32_t xrender_shade(const int16_t* normal, const photvecent&, const int16_t* rgb) const;
};
