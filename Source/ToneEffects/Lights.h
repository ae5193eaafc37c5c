// Spot lights over a picture that lies flat, and the library of named sets of them.
#pragma once

#include "Platform/Basics/Types.h"

#include <span>
#include <string>
#include <vector>

struct lighting_record {
    float x = 0, y = 0;           // of its spot, as shares of the lit rectangle
    float distance = 2;           // of the lamp from the spot, in widths of that rectangle
    float vx = 0, vy = 0, vz = 0; // from the spot towards the lamp, of length 1
    float spread = 1.5707964f;    // half the angle of its cone
    float brightness = 1;
    uint32_t color = 0xFFFFFF;
};

struct lighting {
    float exposure = 1;
    float ambient[3] = {0.3f, 0.3f, 0.3f}; // red, green, blue
    std::vector<lighting_record> lights;
};

// Puts it in front, with its direction brought to length 1.
void create_light(lighting& into, lighting_record light);

// The lights over one rectangle.
class LitRectangle {
public:
    LitRectangle(const lighting& lights, const Rect& area);
    void Shade(int row, std::span<uint32_t> pixels); // a whole row of it

private:
    struct Lamp {
        lighting_record light;
        float sx, sy, sz; // where it hangs, in pixels
        float cos_spread, norm, gain[3];
    };
    void Add(const Lamp& lamp, int row);

    const lighting& lighting_;
    float left_;
    std::vector<Lamp> lamps_;
    std::vector<float> strength_, sums_[3];
};

// --- The library: a style is a 'LITE' resource, and a 'LITP' picture of the same name

inline constexpr int kLightingPictureWidth = 65, kLightingPictureHeight = 64;

// False, after a message, when it can't be opened; the one before stays.
bool open_lighting_file(const unsigned char* name, int16_t vRefNum, int32_t dirID);
int16_t GetLightingRsrcid();                // -1 when none is open
std::vector<std::string> lighting_styles(); // the names of the first three
// Nothing changes when there is no such style.
bool restore_lighting(const std::string& name, lighting& into);
bool unpack_lighting(std::span<const uint8_t> record, lighting& into);
