// Rows of pixels out of JPEG files and into them, through the system's JPEG library.
#pragma once

#include "Platform/Basics/Types.h"

#include <iosfwd>
#include <memory>
#include <string>
#include <vector>

class JpegReader {
public:
    explicit JpegReader(std::istream& in); // from the beginning; this reads no more than what it tells of itself
    ~JpegReader();

    enum class State { good, damaged, unknownColours, tooLarge, stopped }; // the last but one for the machine's memory
    State GetState() const;
    std::string Problem() const; // what the library has to say about damage, also about what it could mend

    int32_t Width() const;
    int32_t Height() const;
    double Resolution() const;                // dots per inch; 0 when the file has none
    std::vector<uint8_t> Profile() const;     // of its colours; empty when the file has none
    std::vector<uint8_t> CameraNotes() const; // laid out like a TIFF file

    // Before the first row. Files that get finer as they come are read whole here, which the user can stop.
    bool Start();
    // The next row from the top, 0x00RRGGBB; false when there is none.
    bool ReadRow(uint32_t* pixels);

private:
    struct Library;
    std::unique_ptr<Library> library;
};

struct jpeg_quality {
    double quality = 0.65;
    double smoothing = 0;
    bool progressive = false;
};

class JpegWriter {
public:
    JpegWriter(std::ostream& out, int32_t width, int32_t height, const jpeg_quality& wanted, int dots_per_inch,
               const std::vector<uint8_t>& profile = {});
    ~JpegWriter();

    // From the top. All answer false after the first thing that went wrong.
    bool WriteRow(const uint32_t* pixels);
    bool Finish();

private:
    struct Library;
    std::unique_ptr<Library> library;
};
