// A printing device as tables: a grid from colours to inks, and the measured overprints of its inks for the way back.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>
#include <optional>
#include <span>
#include <string>
#include <vector>

// Where things lie in the device's record, 'KVEP'.
namespace SepSettings {
inline constexpr uint16_t kFourInks = 0x08, kCurveForEachInk = 0x10;
inline constexpr size_t kLimits = 104, kMatrixName = 350, kCurves = 1174, kCoverage = 2350, kSize = 4398;
inline constexpr size_t kCurveSize = 294, kCurveStart = 2, kCurveStep = 26, kCurvePoints = 42;
inline constexpr int kMostCurvePoints = 21;
} // namespace SepSettings

// And in that of its matrix, 'KVMX'. Colours are luminance and the two chromaticities.
namespace SepMatrix {
inline constexpr uint16_t kKeepsPaper = 0x02, kRelative = 0x04, kHasGamma = 0x10;
inline constexpr size_t kEdge = 2, kPrimaries = 204, kMonitor = 780, kGamma = 932, kGrid = 1436;
} // namespace SepMatrix

inline constexpr size_t kExtendedSize = 12; // of the floating-point numbers in both

class InkTables {
public:
    // Of records as the resource manager hands them out; nothing when one is too short for what it says.
    static std::optional<InkTables> Make(std::span<const uint8_t> device, std::span<const uint8_t> matrix);
    static std::string MatrixName(std::span<const uint8_t> device);

    uint32_t RGB_to_CMYK(uint32_t rgb) const; // without black on a device of three inks
    uint8_t RGB_to_component(uint32_t rgb, int plate) const;
    uint32_t Neugebauer(uint32_t inks) const; // the colour that they print

private:
    class Record;
    void SetPrimaries(const Record& matrix);
    void SetGamma(const Record& matrix);
    void SetGrid(const Record& device, const Record& matrix);

    int n_colors = 4;
    int edge = 0;
    std::vector<std::array<int16_t, 4>> grid;       // 4096 is full ink
    std::array<int16_t, 256> mat_index, mat_frac;   // the node below a value, and how far it lies beyond
    std::array<std::array<int16_t, 256>, 4> actual; // the paper that an amount of ink covers
    std::array<std::array<int16_t, 3>, 16> local_color_match_set;
    std::array<uint8_t, 1025> gamma_map;
};
