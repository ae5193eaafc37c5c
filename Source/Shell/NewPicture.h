// The dialog that asks how large a new picture is to be, and on what paper.
#pragma once

#include "Platform/Basics/Types.h"

inline double dpu_to_dpcm(double perInch) { return perInch / 2.54; }
inline double dpcm_to_dpu(double perCentimetre) { return perCentimetre * 2.54; }

struct NewPicture {
    int16_t width = 1600; // in pixels
    int16_t height = 1200;
    double resolution = 150; // pixels per inch
    int16_t width_unit = 1;  // as shown, see NumericFields
    int16_t height_unit = 1;
    int16_t resolution_unit = 1; // 1 per inch, 2 per centimetre
    uint32_t paper_color = 0x00FFFFFF;
    bool is_movie = false;
    int16_t frames = 1;
};
// What the last new picture was made with; scripts set it too.
extern NewPicture new_picture;

// False when the user gave up, and then nothing has changed. The dialog begins with what it was last told, and
// remembers it for the next time; with useGiven it begins with the given values and remembers nothing.
bool new_picture_size(NewPicture& picture, bool useGiven, bool movie = false);

// As the last one was chosen, also in an earlier run.
NewPicture last_new_picture();

// Records the document that has just been made with these settings.
void rec_new_file_umbrane3();
