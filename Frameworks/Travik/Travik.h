// Headers of native document files: byte order, resolution, and the size of a picture without opening it.
#pragma once

#include "Platform/Basics/Types.h"

#include <memory>

// The head of every section of a document file, as numbers. Offsets count from the section's first byte.
struct RIFF_Header {
    static constexpr int kStoredSize = 64;

    uint32_t version = 0;
    uint16_t rows = 0;
    uint16_t columns = 0;
    uint16_t flags = 0;
    uint16_t kind = 0; // of the pixels
    uint16_t levels = 0;
    uint32_t chunks[3] = {}; // the first chunks of rows; 0 where there is none
    uint32_t chunk_table = 0;
    uint16_t resolution = 0; // dots per inch, whole part; in layers their opacity
    uint16_t resolution_fraction = 0;
    uint16_t dictionary_entries = 0;
    int16_t top = 0;
    int16_t left = 0;
    float gamma = 0; // in layer masks their settings
    Rect wet_rect;
    uint32_t first_resource = 0;
    uint32_t next_section = 0; // 0 in the last one
    uint32_t marker = 0;
};

// Between the stored form, 64 bytes big-endian, and the numbers.
void riffByteSwapHeader(const uint8_t* stored, RIFF_Header* header);
void riffByteSwapHeader(const RIFF_Header& header, uint8_t* stored);

double getPictureResolution(const RIFF_Header& header); // dots per inch

// A stored thumbnail, a rectangle and its pixels, in place to native order. False when the pixels do not fit the size.
bool riffByteSwapPixMap(void* data, int32_t size);

enum class seek_direction { begin, current, end };

// Where a file is read from.
class IDataStream {
public:
    virtual ~IDataStream() = default;
    virtual void read(void* buffer, int count) = 0;
    virtual void write(const void* buffer, int count) = 0;
    virtual void seek(int offset, seek_direction direction) = 0;
    virtual int tellg() = 0;
    virtual bool fail() = 0;
    virtual void clear() = 0;
    virtual void release() = 0;
};

class IRiffFile {
public:
    virtual ~IRiffFile() = default;
    virtual void getPictureSize(int16_t& rows, int16_t& columns) const = 0;
};
// Null when the stream holds no document.
std::unique_ptr<IRiffFile> riffOpenFile(IDataStream* stream);
