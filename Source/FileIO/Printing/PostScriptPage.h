// What stands on a PostScript page besides its frame: the texts of string list 5, rows of pixels, shapes, and the
// screens and marks of a plate.
#pragma once

#include "Source/FileIO/Printing/PostScriptWriter.h"
#include "Source/FileIO/Printing/PrintSettings.h"

#include <array>
#include <cstdio>
#include <span>

struct cruiser;
struct shape;

// Resources/Printing.xml says what each takes.
enum class PostString : int16_t {
    Line = 1,
    Circle,
    CellWidth,
    CellHeight,
    DefineCell,
    DefinePatch,
    Cell,
    MarkStart,
    MarkInk,
    MarkPaper,
    PictureSize = 12,
    RowBuffer = 14,
    BeforeColour,
    BeforeGrey,
    LabelFont,
    PrologEnd = 20,
    ImagePlace,
    ImageStart,
    AnnotationsStart,
    Close,
    MarksStart,
    Screen = 37,
    Patch,
    AnnotationsEnd,
    SpotStart,
    SpotEnd,
    Components,
    DefineLabel,
    BarFont,
    Tick,
    PlateLabelPlace = 47,
    FirstPlateLabel,
    FirstPlateName = 52,
    FirstGroupLabel = 56,
    JobPlace = 60,
    Job = 63,
    PageStart,
    GreyImage,
    InkImage,
    ColourImage,
};

std::string get_post_string(PostString index);

template <typename... Arguments>
void send_formatted(IPSWriter& writer, const char* format, Arguments... arguments) {
    char text[512];
    std::snprintf(text, sizeof text, format, arguments...);
    writer.PS(text);
}
template <typename... Arguments>
void post_string(IPSWriter& writer, PostString index, Arguments... arguments) {
    if constexpr (sizeof...(arguments) == 0)
        writer.PS(get_post_string(index));
    else
        send_formatted(writer, get_post_string(index).c_str(), arguments...);
    writer.PS("\n");
}

void sendhexdata(IPSWriter& writer, std::span<const uint8_t> bytes);
void send_postscript_TEXT_resource(IPSWriter& writer, int16_t id);

// --- Colours

// What a page prints with. The plate counts for separations: cyan, magenta, yellow, black.
struct PageInk {
    PrintType type = kColourPrint;
    int plate = 0;

    int components() const; // bytes for a pixel
    // Pixels as the page's bytes; 0 is dark in all but four inks. The pixels are used up.
    void convert(std::span<uint32_t> pixels, std::vector<uint8_t>& bytes) const;
};

// --- Shapes, at so many points for a pixel

void print_shape(IPSWriter& writer, const shape& item, double scale, const PageInk& ink);
void print_shape_group(IPSWriter& writer, const cruiser& item, double scale, const PageInk& ink);

// --- Plates

struct screen {
    struct ruling {
        float frequency, angle; // lines per inch, degrees
    };
    bool per_centimetre;
    ruling plates[4];
};
inline constexpr screen main_halftones{false, {{58.8348f, 101.3099f}, {58.8348f, 168.6901f}, {60, 90}, {70.7107f, 45}}};

void set_postscript_screen(IPSWriter& writer, const screen& halftones, int plate);
void register_mark(IPSWriter& writer, double x, double y, double w, double h); // around a centre
// The colour bar from its left edge on, with cells of that size, and the line that names the job.
void swop_bar(IPSWriter& writer, int plate, double x, double y, double cw, double ch, std::string_view document);

// The coverage that prints as this one, and the same for the 256 levels of the screen. No page applies them.
double invert_dot_gain(double x);
std::array<uint8_t, 256> build_translate_table();
