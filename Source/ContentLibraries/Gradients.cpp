#include "Source/ContentLibraries/Gradients.h"

#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/Colour/ColourState.h"

#include <array>

uint32_t* sample_ramp = nullptr;

namespace {
constexpr size_t kSteps = 4096;
std::array<uint32_t, kSteps + 1> ramp;
uint32_t first_color, last_color; // that it was made from
} // namespace

// From the background to the current colour.
void test_update_ramp() {
    if (sample_ramp && first_color == back_rgb_color && last_color == fore_rgb_color) return;
    first_color = back_rgb_color;
    last_color = fore_rgb_color;
    for (size_t i = 0; i < kSteps; ++i)
        ramp[i] = mix_colors(first_color, last_color, static_cast<uint16_t>(i * 65536 / kSteps));
    ramp[kSteps] = last_color;
    sample_ramp = ramp.data();
}
