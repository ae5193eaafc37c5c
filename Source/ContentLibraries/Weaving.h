// Cloth as a weaver writes it down, and as pixels. The warp's threads run down, each lifted by a shaft; the weft's run
// across, each laid in while a treadle is pressed; the tie-up says which shafts a treadle lifts.
#pragma once

#include "Platform/Basics/Memory.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

inline constexpr size_t kLargestLoom = 32;                                 // shafts, and treadles
inline constexpr size_t kWeaveTextSize = 1024;                             // as stored, with the zero at its end
using TieUp = std::array<std::array<uint8_t, kLargestLoom>, kLargestLoom>; // by treadle, then by shaft

// The threads of one direction. The texts are expressions, see WeaveLanguage.h.
struct Threads {
    std::string text = "1-8 -> 400", color_text;
    uint16_t thickness = 2, gap = 1; // in pixels

    // What `weave` makes of the texts: one repeat of each.
    std::vector<uint8_t> sequence;
    std::vector<uint32_t> colors;

    int spacing() const { return thickness + gap; }
    int repeat_in_pixels() const { return static_cast<int>(sequence.size()) * spacing(); }
};

struct weaving {
    enum FiberType : uint16_t { kFlat = 1, kShaded };

    bool changed = true; // since it was loaded
    std::string name;
    uint16_t fiber_type = kFlat;
    uint16_t reserved = 3;
    Threads warp{.color_text = "K -> 400"}, weft{.color_text = "W -> 400"};
    uint16_t shafts = 8, treadles = 8;
    TieUp tieup{};
    uint32_t background = 0x80808080;
    std::string color_alphabet = ".KWROYLGCBPM";
    std::array<uint32_t, 256> color_table{0x000000, 0xFFFFFF, 0xFF0000, 0xFF8000, 0xFFFF00, 0x80FF00,
                                          0x00FF00, 0x00FFFF, 0x0000FF, 0x8000FF, 0xFF00FF};

    // For each treadle, and each thread of the warp's repeat, whether that lies on top.
    std::vector<std::vector<bool>> interlacement;
};

weaving new_weaving(); // a black and white twill
// The first treadle lifts the shafts of the code's bits; each next one those so many further on.
void codetieup(weaving& cloth, uint32_t code, int shift);
// To be called after every change of texts, tie-up or colours. A text that says nothing gives way to a new weave's.
void weave(weaving& cloth);

std::vector<uint8_t> pack_weaving(const weaving& cloth);
std::optional<weaving> unpack_weaving(std::span<const uint8_t> record); // nothing when it is damaged

// Part of a row of the endless cloth.
void renderweaving(const weaving& cloth, int row, int column, int count, uint32_t* out);
uint32_t shadowpix(uint32_t color);
OwnedHandle weaving_square(const weaving& cloth); // a small picture of its corner; null when memory is short

// --- The current weave

extern std::optional<weaving> global_weaving;
extern std::string global_weaving_name;
extern bool weaving_changed; // there has been one

std::optional<weaving> open_weaving(const std::string& name); // of the current library
void set_weaving(const std::string& name);                    // what the user does, recorded
void compute_weaving_preview(Handle pic, const Rect& area, int16_t message);

// Filling a rectangle with it, which begins with the cloth's corner. The start is false without a weave.
bool weave_start(const Rect* area);
void weave_get(int16_t row, int16_t column, int16_t count, uint32_t* out);
void weave_end();
