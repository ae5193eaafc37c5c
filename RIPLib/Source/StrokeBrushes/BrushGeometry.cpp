/*
 * Computes vector lengths and, on first use, the two tables that turn channel values into paint
 * densities and back.
 */
#include "RIPLib/Source/StrokeBrushes/BrushGeometry.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"

#include <cmath>

float CVector2D::Magnitude() const { return static_cast<float>(std::sqrt(double(Dot(*this)))); }

float CVector2D::Unitize() {
    const float squared = Dot(*this);
    // Written this way round, the test also turns away NaN; the vector then stays as it is.
    if (!(squared > 0)) return squared;
    const float length = Magnitude();
    *this = *this / length;
    return length;
}

float CVector3D::Unitize() {
    const float squared = Dot(*this);
    if (squared > 0) *this *= fsqrtrecip(squared, 0.5f, 3.0f);
    return squared;
}

namespace ColorConverter {

namespace {
constexpr double kStepsPerDecade = 1024.0 / 3;
}

std::span<const uint16_t, 256> GetRGB2CMYTable() {
    static const auto table = [] {
        std::array<uint16_t, 256> made;
        // The logarithm of 0 is infinite, so black gets a fixed density, well above the 821 of
        // channel value 1; 255 gets 0.
        made[0] = 1023;
        for (int i = 1; i < 256; ++i)
            made[static_cast<size_t>(i)] = Truncate<uint16_t>(0.5 - std::log10(i / 255.0) * kStepsPerDecade);
        return made;
    }();
    return table;
}

std::span<const uint8_t, 10000> GetCMY2RGBTable() {
    static const auto table = [] {
        std::array<uint8_t, 10000> made;
        // From density 925 on the channel rounds to 0, so large sums simply end in black.
        for (size_t i = 0; i < made.size(); ++i)
            made[i] = Truncate<uint8_t>(255 * std::pow(10, -static_cast<double>(i) / kStepsPerDecade) + 0.5);
        return made;
    }();
    return table;
}

} // namespace ColorConverter
