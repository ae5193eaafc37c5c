// Video files (.mov) of one silent track, whose frames last equally long.
#pragma once

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/FileReplacement.h"

class MovieWriter {
public:
    static constexpr OSType kJpeg = 'jpeg', kRunLengths = 'rle ';

    // A file of that name stays until Finish succeeds.
    MovieWriter(const std::string& path, int width, int height, OSType codec, uint32_t frames_per_second);
    // A key frame needs none before it.
    void Add(std::span<const uint8_t> sample, bool key);
    OSErr Error() const { return file.Error(); }
    OSErr Finish();

private:
    BigWriter SampleTable() const;
    BigWriter Track() const;
    uint32_t Duration() const { return frame_duration * static_cast<uint32_t>(sizes.size()); } // in units

    FileReplacement file;
    const int width, height;
    const OSType codec;
    const uint32_t units_per_second, frame_duration;
    std::vector<uint32_t> sizes, keys;
};

// A frame of 0xRRGGBB pixels as a lossless sample. What equals the frame before is left out; without one it is a key.
std::vector<uint8_t> PackRunLengths(std::span<const uint32_t> frame, std::span<const uint32_t> before, size_t width);
