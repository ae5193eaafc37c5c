// Text keeps its composite methods by the numbers of layers, and is drawn with those of spans.
#pragma once

#include "RIPLib/Source/Combine/CombineSetup.h"
#include "RIPLib/Source/Combine/ScanLineCombine.h"

#include <iterator>

// A number outside the table gives kScanReplace, as the method may come straight from a record
// that CText::UnpackData has read.
constexpr int16_t convert_composite_method(int16_t layer_method) {
    // The place in the table is the layer's number: 1 gives kScanMultiply, 9 gives kScanDissolve.
    constexpr ScanLineMethod kSpanMethods[] = {
        kScanReplace,     kScanMultiply,   kScanColorize,  kScanReverse,   kScanMultiply,   kScanLuminanceReplace,
        kScanPseudocolor, kScanReplace,    kScanReplace,   kScanDissolve,  kScanReplace,    kScanMultiply,
        kScanScreen,      kScanOverlay,    kScanSoftLight, kScanHardLight, kScanReplace,    kScanDarken,
        kScanLighten,     kScanDifference, kScanReplace,   kScanHue,       kScanSaturation, kScanColor,
        kScanLuminosity,  kScanMultiply};
    // A new layer method without a row here stops the build instead of shifting or missing an
    // entry.
    static_assert(std::size(kSpanMethods) == kCombineMethods);
    return layer_method >= 0 && layer_method < std::ssize(kSpanMethods) ? kSpanMethods[layer_method] : kScanReplace;
}
