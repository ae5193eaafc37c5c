/*
 * Turns the mixer into file contents and back, and merges two changed mixers. The colours are
 * plain lines of text; the pad is a few such lines followed by its pixels as raw bytes. The same
 * format strings serve printing and reading, so changing one would stop files saved before from
 * being read. Both readers go on line by line with take_line and pass over lines they do not know.
 */
#include "Source/Colour/Mixer/MixerFiles.h"

#include "Platform/Basics/Endian.h"
#include "Source/Colour/Mixer/MixerPad.h"

#include <cstdio>

namespace {

constexpr const char* kSwatchLine = "R: %d, G: %d, B: %d\n";
constexpr const char* kViewLine = "Scale: %f,  PanX: %f, PanY: %f\n";
constexpr const char* kBackgroundLine = "Mixer Background -  R: %d, G: %d, B, %d\n";
constexpr const char* kSizeLine = "Mixer Width: %d,  Mixer Height: %d\n";

template <typename... Values>
std::string printed(const char* format, Values... values) {
    char line[200];
    std::snprintf(line, sizeof line, format, values...);
    return line;
}
std::string color_line(const char* format, uint32_t color) {
    return printed(format, color >> 16 & 255, color >> 8 & 255, color & 255);
}
// All three numbers must be found. Each is cut to its low eight bits, so 300 becomes 44.
std::optional<uint32_t> read_color(const char* format, const std::string& line) {
    int red, green, blue;
    if (std::sscanf(line.c_str(), format, &red, &green, &blue) != 3) return {};
    return (red & 255) << 16 | (green & 255) << 8 | (blue & 255);
}

// Takes one sign that ends the line with it, and no more: pixels may follow.
std::string take_line(std::string_view& text) {
    // A return followed by a line feed thus gives an extra empty line, which the readers pass
    // over.
    const std::string line(text.substr(0, text.find_first_of("\r\n")));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    return line;
}

} // namespace

std::string pack_mixer_colors(const CColorMixCanvas& pad) {
    std::string text = printed("Swatches: %d\n", pad.kSwatches);
    for (const uint32_t color : pad.swatches)
        text += color_line(kSwatchLine, color);
    return text;
}

bool unpack_mixer_colors(CColorMixCanvas& pad, std::string_view contents) {
    size_t n = 0;
    // Lines that are no swatch, such as the heading, use up no place. If the file has fewer
    // colours than the pad, the remaining swatches keep what they had.
    while (n < pad.swatches.size() && !contents.empty())
        if (const std::optional<uint32_t> color = read_color(kSwatchLine, take_line(contents)))
            pad.swatches[n++] = *color;
    return n > 0;
}

std::string pack_mixer_scratch(const CColorMixCanvas& pad) {
    std::string data = "Mixer File Version: 1\n" + printed(kViewLine, pad.scale, pad.pan.x, pad.pan.y) +
                       color_line(kBackgroundLine, pad.background) + printed(kSizeLine, pad.kSide, pad.kSide) +
                       "Mixer Image Binary data (AARRGGBB):\n";
    size_t place = data.size();
    data.resize(place + pad.Pixels().size_bytes());
    // The high byte goes first whatever the machine: 0x80FF0010 is stored as 80 FF 00 10.
    for (const uint32_t pixel : pad.Pixels())
        PutBig<uint32_t>(reinterpret_cast<uint8_t*>(&data[std::exchange(place, place + sizeof pixel)]), pixel);
    return data;
}

bool unpack_mixer_scratch(CColorMixCanvas& pad, std::string_view contents) {
    float scale = 1;
    gCRPoint pan{0.5f, 0.5f};
    uint32_t background = 0xFFFFF0;
    int width = 0, height = 0;
    bool is_pad = false, has_picture = false;
    // Stops right after the line that announces the picture, so contents then begins with the
    // first pixel.
    while (!contents.empty() && !has_picture) {
        const std::string line = take_line(contents);
        const auto says = [&](const char* text) {
            const bool found = line.find(text) != line.npos;
            is_pad |= found;
            return found;
        };
        if (says("File Version")) continue;
        if (says("Scale"))
            std::sscanf(line.c_str(), kViewLine, &scale, &pan.x, &pan.y);
        else if (says("Background"))
            background = read_color(kBackgroundLine, line).value_or(background);
        else if (says("Mixer Width"))
            std::sscanf(line.c_str(), kSizeLine, &width, &height);
        else
            has_picture = says("Mixer Image Binary data");
    }
    // The picture is taken whole or not at all: both sides must equal kSide and enough bytes must
    // be left. Bytes beyond that are ignored.
    const bool is_whole =
        has_picture && width == pad.kSide && height == pad.kSide && contents.size() >= pad.Pixels().size_bytes();
    if (is_whole) {
        const auto* stored = reinterpret_cast<const uint8_t*>(contents.data());
        for (uint32_t& pixel : pad.Pixels())
            pixel = GetBig<uint32_t>(std::exchange(stored, stored + sizeof pixel));
    }
    if (!is_pad) return false;
    // The test is put so that a value that is not a number fails it too and becomes 0.5. The scale
    // falls back to 1 in the same way.
    const auto sound = [](float share) { return share >= 0 && share <= 1 ? share : 0.5f; };
    pad.scale = scale >= 0.01f && scale <= 100 ? scale : 1;
    pad.pan = {sound(pan.x), sound(pan.y)};
    pad.background = background | 0xFF000000;
    return is_whole;
}

// What was changed here stays; what was not takes the value of theirs. If a swatch is red in
// before and blue in theirs, a red one here turns blue and a green one stays green. Since pixels
// are compared one by one, strokes on different parts of the pad both survive.
void take_in_mixer_changes(CColorMixCanvas& pad, const CColorMixCanvas& before, const CColorMixCanvas& theirs) {
    const auto merge = [](auto& ours, const auto& old, const auto& other) {
        if (ours == old) ours = other;
    };
    for (size_t i = 0; i < pad.swatches.size(); ++i)
        merge(pad.swatches[i], before.swatches[i], theirs.swatches[i]);
    const std::span<uint32_t> ours = pad.Pixels(), old = before.Pixels(), other = theirs.Pixels();
    for (size_t i = 0; i < ours.size(); ++i)
        merge(ours[i], old[i], other[i]);
    merge(pad.scale, before.scale, theirs.scale);
    merge(pad.pan, before.pan, theirs.pan);
    merge(pad.background, before.background, theirs.background);
}
