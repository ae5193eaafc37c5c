// Lays a row of pixels, or one colour, onto a row by coverage: what shapes, text and placed objects are drawn with.
#pragma once

#include "RIPLib/Source/Raster/RasterTypes.h"

// A numbering of its own, not that of layers.
enum ScanLineMethod : int16_t {
    kScanReplace,
    kScanColorize,
    kScanReverse,
    kScanLuminanceReplace,
    kScanPseudocolor,
    kScanDissolve,
    kScanMultiply,
    kScanScreen,
    kScanOverlay,
    kScanSoftLight,
    kScanHardLight,
    kScanDarken,
    kScanLighten,
    kScanDifference,
    kScanHue,
    kScanSaturation,
    kScanColor,
    kScanLuminosity
};

// The opacity is 16.16. Coverage is 16.16, or a byte in the functions whose name ends in 8.
void composite_scan(int16_t method, Fixed opacity, CPixel* destination, const CPixel* source, const Fixed* coverage,
                    int16_t count);
void composite_scan8(int16_t method, Fixed opacity, CPixel* destination, const CPixel* source, const uint8_t* coverage,
                     int16_t count);
void composite_flat_color(int16_t method, Fixed opacity, CPixel* destination, CPixel colour, const Fixed* coverage,
                          int16_t count);
void composite_flat_color8(int16_t method, Fixed opacity, CPixel* destination, CPixel colour, const uint8_t* coverage,
                           int16_t count);
// Every pixel is fully covered.
void composite_overlay_flat_color(int16_t method, Fixed opacity, CPixel* destination, CPixel colour, int16_t count);
