// Corrections that map each level of a channel to another, by a table for each channel.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/Document/Display/LevelTables.h"

#include <functional>

struct EffectPass;

void set_unity_transfer();
void set_all_transfer_tables(const uint8_t* table);
// Only the top bytes, as transfer_pixels does the colours.
void transfer_mask(const uint32_t* from, uint32_t* to, int32_t count);

// Writes the tables into the picture, or into the mask that is selected. False when
// nothing came of it.
bool apply_correction(int16_t command);
bool apply_correction(int16_t command, EffectPass pass, int16_t title);

// For corrections, which show in the picture itself: tracing paper would hide them. False when the user keeps it.
bool tracing_paper_is_off();
// While this lives the document shows the tables, and a selected channel alone.
class CorrectionPreview {
public:
    explicit CorrectionPreview(const EffectPass& pass);
    ~CorrectionPreview();
    CorrectionPreview(const CorrectionPreview&) = delete;
    CorrectionPreview& operator=(const CorrectionPreview&) = delete;

    void Show(const Rect& document_area); // after the tables have changed

private:
    struct canvas* doc_;
    bool channel_alone_;
};

// --- Brightness and contrast: 16.16 logarithms of their factors, 0 for no change

inline constexpr double kLargestCorrection = 90832.0 / kFixedOne; // a factor of just under 4

void build_correction_tables(Fixed brightness, Fixed contrast);
// Asks for the values, which count only in playback.
void bc_selection(bool playback, const Fixed* brightness, const Fixed* contrast);
