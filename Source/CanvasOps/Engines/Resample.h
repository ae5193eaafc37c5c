// Pictures in another size, row by row: smaller ones average what falls onto a sample, larger ones interpolate, with
// the first and last samples in their places. Only a few rows are held at a time.
#pragma once

#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "Source/CanvasOps/GeometryUndo.h"

#include <array>
#include <functional>

// Besides the types of databases: a mask value in the top byte of each entry.
inline constexpr auto kMaskSamples = static_cast<tile_data_type>(4);

enum ResizeResult : int16_t { kResized = 0, kResizeFailed = 1, kResizeStopped = 2, kResizeCancelled = INT16_MIN };

// Fills or takes one row of 32-bit entries. One that takes may answer 1 to stop the run.
using row_callback = int16_t (*)(void* data, uint32_t* row);

// Each source row is asked for once, in order. Sizes are 1 to 32767; min and max bound integers and floats.
int16_t resizepic(bool bicubic, int src_rows, int src_cols, int dst_rows, int dst_cols, row_callback get,
                  void* get_data, row_callback put, void* put_data, bool abortable, tile_data_type kind, double min,
                  double max);

// The same for colour pixels in memory, whose rows the functions fill and take.
void resize_pixels(int src_rows, int src_cols, int dst_rows, int dst_cols,
                   const std::function<void(int row, uint32_t* out)>& get,
                   const std::function<void(int row, const uint32_t* in)>& put);

// An area of a database, as data for the callbacks below. Those that put report their progress.
struct resize_vars {
    picture_database pdb;
    int16_t next_row = 0;
    int16_t num_rows = 0;
    int16_t num_cols = 0;
    int16_t first_col = 0;
    int16_t first_row = 0;
    float progress_base = 0;
    float progress_step = 0;
};
int16_t getscan(void* vars, uint32_t* row);
int16_t putscan(void* vars, uint32_t* row);

// A share of the running progress.
struct progress_share {
    float base = 0, length = 1;
};
// An area of one database into one of another, by the source's type and range. The user may cancel.
int16_t resize_area(const picture_database& from, const Rect& from_area, const picture_database& to,
                    const Rect& to_area, bool bicubic, progress_share progress = {});
Place resized_place(Place at, const Rect& from, const Rect& to); // where that takes a place of the first area

// How much four samples count for a place between the middle two, for 256 places, in 8192ths.
using cubic_weights = std::array<int16_t, 4>;
extern const std::array<cubic_weights, 256> cubic_table;
