// Single values of a picture's planes, at whole and at fractional positions. Beyond the edges the picture repeats when
// its wrap-around is on; otherwise its edge pixels go on.
//
// Pixel (i, j) covers i to i + 1 and j to j + 1; its centre gives back the pixel itself. Whoever samples a picture many
// times takes its view once; the forms for a picture* ask the host each time.
#pragma once

#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "RIPLib/Source/Raster/RasterTypes.h"

#include <functional>
#include <optional>

// Whole positions. A missing plane reads as 0 and takes nothing.
uint32_t load_pixel_layer(const PictureView& picture, PictureLayerType plane, int x, int y);
// Without the rule that digital-wet cells where nothing is stored read as 0xFFFFFFFF.
uint32_t load_pixel_layer_plugin(const PictureView& picture, PictureLayerType plane, int x, int y);
void save_pixel_layer(const PictureView& picture, PictureLayerType plane, int x, int y, uint32_t value);
inline uint32_t load_pixel(const PictureView& picture, int x, int y) {
    return load_pixel_layer(picture, kColorPlane, x, y);
}
// The mean of five points half the 16.16 radius apart; the top byte is 0 then.
uint32_t load_averaged_pixel(const PictureView& picture, int x, int y, Fixed radius);
uint32_t load_averaged_pixel_depth(const PictureView& picture, int x, int y, Fixed radius);

// Between four pixels. The plain form reads the cells by the plane's type; it drops a colour's top byte.
uint32_t pb_get_tmap(const PictureView& picture, Fixed x, Fixed y);
uint32_t pb_get_tmap_alpha(const PictureView& picture, Fixed x, Fixed y);
// Clear pixels give no colour.
uint32_t pb_get_tmap_alpha_transparent(const PictureView& picture, Fixed x, Fixed y);
// Pixels count by how much they cover, and the result is rounded, so that paint can be moved again and again. In a
// document the top byte is 0.
uint32_t pb_get_tmap_paint(const PictureView& picture, Fixed x, Fixed y);
// Red, green and blue with four more bits each.
void pb_get_tmap_color(const PictureView& picture, Fixed x, Fixed y, int16_t out[3]);

// Between sixteen pixels, on the colour, depth, digital-wet and wet planes.
uint32_t pb_get_cubic_tmap_alpha(const PictureView& picture, Fixed x, Fixed y);
uint32_t pb_get_tmap_dd(const PictureView& picture, Fixed x, Fixed y);
uint32_t pb_get_tmap_fd(const PictureView& picture, Fixed x, Fixed y);
uint32_t pb_get_tmap_wd(const PictureView& picture, Fixed x, Fixed y);

// The two steps of the samplers: the pixels around a position with the 15-bit (four pixels) or 16-bit (sixteen)
// fractions between them, and their blend. A region stands for the picture's own extent, with its own offset between
// repetitions. False when a tile cannot be had; the pixels are then as they were.
bool pb_get_tmap_neighborhood(const PictureView& picture, PictureLayerType plane, Fixed x, Fixed y, uint32_t top[2],
                              uint32_t bottom[2], uint16_t& fx, uint16_t& fy, const FixRect* region, Fixed offset);
bool pb_get_tmap_4x4_neighborhood(const PictureView& picture, PictureLayerType plane, Fixed x, Fixed y,
                                  uint32_t row0[4], uint32_t row1[4], uint32_t row2[4], uint32_t row3[4], uint16_t& fx,
                                  uint16_t& fy, const FixRect* region, Fixed offset);
uint32_t interpolate_neighborhood(const uint32_t top[2], const uint32_t bottom[2], uint16_t fx, uint16_t fy);
uint32_t interpolate_4x4_neighborhood(const uint32_t* row0, const uint32_t* row1, const uint32_t* row2,
                                      const uint32_t* row3, uint16_t fx, uint16_t fy);
// Three fields of 10 bits.
uint32_t interpolate_4x4_neighborhood_dyes(const uint32_t* row0, const uint32_t* row1, const uint32_t* row2,
                                           const uint32_t* row3, uint16_t fx, uint16_t fy);
// Signed integers and floats, within the database's range.
uint32_t interpolate_4x4_neighborhood_long(const IPictureDatabase* database, const uint32_t* row0, const uint32_t* row1,
                                           const uint32_t* row2, const uint32_t* row3, uint16_t fx, uint16_t fy);
uint32_t interpolate_4x4_neighborhood_float(const IPictureDatabase* database, const uint32_t* row0,
                                            const uint32_t* row1, const uint32_t* row2, const uint32_t* row3,
                                            uint16_t fx, uint16_t fy);
// The weights of four points in a row for t = index / 4096 between the second and the third.
inline constexpr int kCubicSteps = 4096;
const float* cubic_4x4_weights(int index);

// Brings a position into the picture, or into the region.
void wrap_coord(const PictureView& picture, int& x, int& y);
void wrap_coord_fixed(const PictureView& picture, Fixed& x, Fixed& y); // whether or not the wrap-around is on
void clip_pixel_coords(const PictureView& picture, Fixed& x, Fixed& y, const FixRect* region, Fixed offset);

// Reads a row that starts anywhere in or around a source, which may repeat as a pattern. read gets pieces within the
// source. Beyond a source that does not repeat stands the background, if there is one.
using SourceRowReader = std::function<void(int row, int col, int count, uint32_t* buf)>;
void read_repeating_row(const PictureView& source, int row, int col, int count, uint32_t* buf,
                        const SourceRowReader& read, std::optional<uint32_t> background);

inline PictureView ViewOf(picture* from) { return from ? glbFunc.view_picture(from) : PictureView(); }

inline uint32_t load_pixel_layer(picture* from, PictureLayerType plane, int16_t x, int16_t y) {
    return load_pixel_layer(ViewOf(from), plane, x, y);
}
inline uint32_t load_pixel_layer_plugin(picture* from, PictureLayerType plane, int16_t x, int16_t y) {
    return load_pixel_layer_plugin(ViewOf(from), plane, x, y);
}
inline void save_pixel_layer(picture* to, PictureLayerType plane, int16_t x, int16_t y, uint32_t value) {
    save_pixel_layer(ViewOf(to), plane, x, y, value);
}
inline uint32_t load_pixel(picture* from, int16_t x, int16_t y) { return load_pixel(ViewOf(from), x, y); }
inline uint32_t load_averaged_pixel(picture* from, int16_t x, int16_t y, Fixed radius) {
    return load_averaged_pixel(ViewOf(from), x, y, radius);
}
inline uint32_t load_averaged_pixel_depth(picture* from, int16_t x, int16_t y, Fixed radius) {
    return load_averaged_pixel_depth(ViewOf(from), x, y, radius);
}
inline uint32_t pb_get_tmap(picture* from, Fixed x, Fixed y) { return pb_get_tmap(ViewOf(from), x, y); }
inline uint32_t pb_get_tmap_alpha(picture* from, Fixed x, Fixed y) { return pb_get_tmap_alpha(ViewOf(from), x, y); }
inline uint32_t pb_get_tmap_alpha_transparent(picture* from, Fixed x, Fixed y) {
    return pb_get_tmap_alpha_transparent(ViewOf(from), x, y);
}
inline void pb_get_tmap_color(picture* from, Fixed x, Fixed y, int16_t out[3]) {
    pb_get_tmap_color(ViewOf(from), x, y, out);
}
inline uint32_t pb_get_cubic_tmap_alpha(picture* from, Fixed x, Fixed y) {
    return pb_get_cubic_tmap_alpha(ViewOf(from), x, y);
}
inline uint32_t pb_get_tmap_dd(picture* from, Fixed x, Fixed y) { return pb_get_tmap_dd(ViewOf(from), x, y); }
inline uint32_t pb_get_tmap_fd(picture* from, Fixed x, Fixed y) { return pb_get_tmap_fd(ViewOf(from), x, y); }
inline uint32_t pb_get_tmap_wd(picture* from, Fixed x, Fixed y) { return pb_get_tmap_wd(ViewOf(from), x, y); }
inline void pb_get_tmap_neighborhood(picture* from, PictureLayerType plane, Fixed x, Fixed y, uint32_t* top,
                                     uint32_t* bottom, uint16_t& fx, uint16_t& fy, const FixRect* region,
                                     Fixed offset) {
    pb_get_tmap_neighborhood(ViewOf(from), plane, x, y, top, bottom, fx, fy, region, offset);
}
