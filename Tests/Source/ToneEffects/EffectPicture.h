// A document to try effects on.
#pragma once

#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Document/Picture.h"
#include "Source/ToneEffects/EffectFrame.h"
#include "Tests/Source/DocumentView/OpenDocument.h"

// Painting and reading back go through the same pass, so a test can paint, run an effect on that
// pass and compare the colours.
class EffectPicture : public OpenDocument {
protected:
    static EffectPass Painted(int16_t width, int16_t height, const std::function<uint32_t(int x, int y)>& colour) {
        Open(width, height);
        const EffectPass pass = *choose_effect_target(true);
        change_rows(pass, {}, [&](int y, std::span<uint32_t> pixels) {
            // Built from the old pixel, so that only the colour is replaced.
            for (int x = 0; x < width; ++x)
                pixels[x] = with_colour(pixels[x], colour(x, y));
        });
        return pass;
    }
    // The colours come row by row, so the pixel at x, y has the index y * width + x.
    static std::vector<uint32_t> Colours(const EffectPass& pass) {
        std::vector<uint32_t> all;
        read_rows(pass, {}, [&](int, std::span<uint32_t> pixels) {
            for (const uint32_t pixel : pixels)
                all.push_back(pixel & kColourBits);
        });
        return all;
    }
    static constexpr uint32_t Grey(int level) { return level * 0x010101; }
};
