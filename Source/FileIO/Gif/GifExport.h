// How documents are saved as GIF files: as the user has chosen it the last time.
#pragma once

#include "Source/FileIO/Gif/Quantise.h"

struct canvas;

struct gif_options {
    int bits = 6; // of a pixel, 2 to 8
    bool diffuse = false;
    bool interlace = false;
    bool transparent = false; // outside the selection
    bool web_grey = true;     // is the colour of what is transparent, else the background colour
    int threshold = 64;       // of 255: pixels that are less selected are transparent

    int Colours() const { return 1 << bits; }
    uint8_t ClearIndex() const { return static_cast<uint8_t>(Colours() - 1); }
};
extern gif_options gif_choice;

// A document with the colours that its file will have.
struct indexed_picture {
    std::vector<uint32_t> colours;
    std::vector<uint8_t> pixels;
};
indexed_picture make_indexed_picture(canvas& doc, const gif_options& options);

// Asks the user, who sees the document as it will look; false when he gave up.
bool save_as_GIF_options(canvas& doc);
