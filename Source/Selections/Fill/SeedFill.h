// Finding the region that a fill or the magic wand covers, as one bit for each pixel of the document.
#pragma once

#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PixelEdit.h"

#include <climits>

class Color_cube;

// The mean difference of the three colours, 0 to 255.
inline int weighted_rgb_diff(uint32_t a, uint32_t b) {
    const auto apart = [&](int shift) {
        return std::abs(static_cast<int>(a >> shift & 255) - static_cast<int>(b >> shift & 255));
    };
    return (apart(16) + apart(8) + apart(0)) / 3;
}

// The leftmost pixel is the highest bit of its byte.
inline bool tbit(const uint8_t* row, int x) { return row[x >> 3] & 0x80 >> (x & 7); }
inline void sbit(uint8_t* row, int x) { row[x >> 3] |= static_cast<uint8_t>(0x80 >> (x & 7)); }

enum class Match : uint8_t { exact_colour, colour_set, cel, tolerance };
// What is compared of a layer's pixels.
enum class LayerReading : uint8_t { stored, over_white, transparency };

uint32_t as_compared(uint32_t pixel, LayerReading reading);

inline bool is_nearly_clear(uint32_t pixel) { return top_byte(pixel) >= 250; } // of a layer

// Places are those of the document.
struct SeedSearch {
    PixelTarget target;
    Rect limit;
    Match match = Match::tolerance;
    LayerReading reading = LayerReading::stored;
    int tolerance = 0;                   // of colours; for cels the top byte that is to be exceeded
    const Color_cube* colours = nullptr; // of a colour set
    bool within_selection = false;       // only what the document has selected
    bool only_paint = false;             // a layer's clear pixels don't match, whatever colour they hold
};

// One search is made with each. When the user stops it, what is marked stays.
class FillRegion {
public:
    explicit FillRegion(const SeedSearch& search);

    void flood_search(Point seed);
    void seed_fill_search(Point seed);
    void find_colors_in_rt(); // all that match, together or not
    void grow_bitset_area();  // by one pixel
    // Into the soft edges of lines, up to where a line covers most.
    void reach_under_lines(int most_pixels = INT_MAX);

    const uint8_t* row(int y) const { return &bitset[size_t{1} * y * bitrowbytes]; }
    bool is_marked(int x, int y) const { return tbit(row(y), x); }
    bool was_found(int x, int y) const { return tbit(&found[size_t{1} * y * bitrowbytes], x); } // once it has grown
    void for_each_run(int y, int left, int right, const std::function<void(int x, int count)>& run) const;

    SeedSearch search;
    const int bitrowbytes;
    Rect totrect;          // around all that is marked
    uint32_t seed_pix = 0; // as it is compared

private:
    void Read(int y, int x, int count, uint32_t* out) const;
    void Start(Point seed);
    void Compare(int piece, int y);
    uint8_t& Open(int x, int y);
    bool Take(int x, int y);
    int TakeRun(int x, int y, int step);
    bool IsSoftEdge(int x, int y);
    void Mark(Point p);
    void ReachFrom(Point from, std::vector<Point>& reached);
    std::vector<Point> PocketAt(int x, int y, std::vector<uint8_t>& wide);
    void TakePockets(std::vector<Point> border);
    bool NoteSpan(int left, int right, int y);

    std::vector<uint8_t> bitset, found;
    // Pixels that match and are not marked yet. They are compared piece by piece as the search gets there.
    std::vector<uint8_t> open, compared;
    // How open each pixel is: between the lines of a layer how clear, by colour how near to the seed's.
    std::vector<uint8_t> openness;
    uint32_t spans = 0;
};
