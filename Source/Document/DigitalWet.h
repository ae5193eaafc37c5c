// The digital watercolour of a picture: wet paint on a plane of its own, shown over the colours until it is dried.
#pragma once

#include "Platform/Basics/Types.h"

struct canvas;
struct picture;
class picture_database;

class DigitalWet {
public:
    DigitalWet(picture* p, int16_t undo_command);

    bool AllDry() const { return all_dry; }
    Rect* GetWetRect() { return &wet_rect; }
    void SetWetRect(picture* p);
    void Translate(int dx, int dy);

    // After a stroke: spreads what it painted within a rectangle.
    void ApplyEffects(picture* p, canvas* doc, const Rect& painted, bool diffuse, bool batch,
                      bool preserve_transparency);

    // Puts the wet paint over a row of the picture's colours.
    static void ApplyWetPaint(const picture& p, uint32_t* color, const uint32_t* wet, int32_t count, Fixed fringe);

    // The same again for all paint that is still wet.
    void PostDiffuse(picture* p, canvas* doc, bool preserve_transparency);

    // Turns what is dry into white without an edge, so that resampling does not darken the rim of wet paint.
    static void ActivateTransparency(picture_database& plane);

    // Into the colours; the fringe is darker. False when there is none. The second form is a command, and recorded.
    static bool Dry(picture* p, Fixed fringe);
    static void DryAll(picture* p, Fixed fringe);
    // The same as part of the open step, whose command reads or changes the colours.
    static void DryWithinStep(canvas* doc, picture* p);

    bool pending = false; // painted since the last diffusion

private:
    bool all_dry = true;
    int16_t undo_command;
    Rect wet_rect;
};

class WetRows;
WetRows wet_paint_in(picture* p, const Rect& r, bool frozen_too);
