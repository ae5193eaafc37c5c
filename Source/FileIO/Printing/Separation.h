// Colours as a printer can give them: pixels to inks and back, by the tables of a named printing device or by the
// colour engine. Inks are cyan, magenta, yellow and black from the top byte; 255 is full ink.
#pragma once

#include "Platform/Basics/Types.h"

#include <span>

class IUmbraneCML;

// During a print run: the engine that makes inks in place of the tables, or the one that matches RGB to the printer.
extern IUmbraneCML* printing_pcp;
extern IUmbraneCML* printing_pcp_rgb;

void printable_color_check(uint32_t* color); // brings it into that range when the user wants so

// The tables for it, from a setting that is named; false when they can't be made.
bool separation_setup(const unsigned char* setting);
void separation_terminate();
bool seps_going();
// The same for a while, unless they are made already; `opened` tells the second whether to take them away.
bool temp_separation_setup(const unsigned char* setting, bool* opened);
void temp_separation_terminate(bool opened);

// Pixels to inks and back; `to` may be `from`. These need the tables or an engine.
void colorconvert(const uint32_t* from, uint32_t* to, int32_t count);
void colorunconvert(const uint32_t* from, uint32_t* to, int32_t count);
void colorconvertcomponent(const uint32_t* from, uint8_t* to, int32_t count, int plate);
// To three bytes each for the printer; false without an engine for that.
bool colorconvertRGB(const uint32_t* from, uint8_t* to, int32_t count);

// For readers of files with inks: their colours on the standard device, or by subtraction when there is none.
class StandardInks {
public:
    StandardInks();
    StandardInks(const StandardInks&) = delete;
    ~StandardInks() { temp_separation_terminate(opened); }
    void ToColours(std::span<uint32_t> pixels) const; // their top byte becomes 0

private:
    bool opened = false;
};
