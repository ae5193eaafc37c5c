// How documents are saved as GIF files: as the user has chosen it the last time.
#pragma once

#include "Source/FileIO/ExportPreview.h"
#include "Source/FileIO/Gif/Quantise.h"

#include <optional>

struct canvas;

struct gif_options {
    int bits = 6;               // of a pixel, 1 to 8
    bool use_color_set = false; // its colours, and as many bits as they need
    bool diffuse = false;
    bool interlace = false;
    bool transparent = false; // outside the selection
    bool web_grey = true;     // is the colour of what is transparent, else the background colour
    int threshold = 64;       // of 255: pixels that are less selected are transparent
    bool global_table = true; // while parts share their colours, this file does too

    // Of animations.
    int16_t delay = 0;    // of each frame, in hundredths of a second
    uint8_t disposal = 0; // what becomes of a frame before the next, 0 to 3
    bool loop = false;
    int16_t loop_count = 0; // 0: without end
};
extern gif_options gif_choice;

// The colours of a file: 2 to the power of its bits. With transparency the last one stands for that.
struct gif_colours {
    int bits = 0;
    std::vector<uint32_t> table;

    uint8_t ClearIndex() const { return static_cast<uint8_t>(table.size() - 1); }
};
// Nothing when memory is short.
std::optional<gif_colours> make_GIF_colortables(canvas& doc, const gif_options& options);
// For each pixel, row after row, the number of its colour.
std::vector<uint8_t> index_pixels(canvas& doc, const gif_colours& colours, const gif_options& options);

class CGIFPreviewCtrl : public ExportPreview {
public:
    using ExportPreview::ExportPreview;
    void SetParams(const gif_options& options);
};

// Asks the user, who sees the document as it will look; false when he gave up.
bool save_as_GIF_options(canvas& doc);
bool save_as_GIF_anim_options(canvas& doc);

// Between start and end all files and previews get one table, made of the parts that were added: the frames of a movie,
// or what a plug-in saves in pieces.
bool start_create_gif_color_table();
void add_one_part_to_popularity(canvas& part);
void end_create_gif_color_table();

// --- For plug-ins

void set_GIF_options(int16_t bits, bool interlace, bool diffuse, bool transparent, bool web_grey, bool global_table);
void GIF_preview(canvas& doc, const gif_options& options); // until the user has seen enough
