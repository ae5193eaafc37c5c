/*
 * Opens the presets file and adds what can be reckoned: a lit picture for lighting styles and a
 * set of saved strokes. Both helpers work on the current resource file, which is the one that
 * complete_presets has just opened, so they must run between its opening and its closing. Each
 * leaves alone what already exists under its number, which makes a second run harmless to earlier
 * results.
 */
#include "Tools/ContentMaker/Presets.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Drawing/Images.h"
#include "RIPLib/Source/BrushEngine/BrushState.h"
#include "Source/Core/ByteSwappers.h"
#include "Source/ToneEffects/Lights.h"

#include <cmath>
#include <cstring>
#include <numbers>
#include <stdexcept>

// Plaster under its lights.
static void add_lighting_pictures() {
    constexpr uint32_t kPlaster = 0xB4B4B4;
    // Adding 'LITP' resources does not change the count of 'LITE', so the loop may add while it
    // goes.
    for (int16_t index = 1; index <= Count1Resources('LITE'); ++index) {
        const Handle style = Get1IndResource('LITE', index);
        int16_t id = 0;
        Str255 name;
        GetResInfo(style, &id, nullptr, name);
        lighting lights;
        if (Get1Resource('LITP', id) || !unpack_lighting(HandleBytes(style), lights)) continue;
        std::vector<uint32_t> pixels(kLightingPictureWidth * kLightingPictureHeight, kPlaster);
        // The rectangle is given as top, left, bottom, right, hence the height before the width.
        LitRectangle lit(lights, {0, 0, kLightingPictureHeight, kLightingPictureWidth});
        for (int row = 0; row < kLightingPictureHeight; ++row)
            lit.Shade(row, std::span(pixels).subspan(row * kLightingPictureWidth, kLightingPictureWidth));
        const PicHandle picture =
            PictureFromPixels(pixels.data(), kLightingPictureWidth, kLightingPictureHeight, kLightingPictureWidth);
        AddResource(reinterpret_cast<Handle>(picture), 'LITP', id, name);
    }
}

// Waves round the origin, along which the pen comes down and lifts.
static void add_strokes() {
    constexpr int16_t kPoints = 37;
    constexpr struct {
        const char* name;
        double length, swing, half_waves;
    } kStrokes[] = {
        {"Dab", 60, 4, 1}, {"Curve", 120, 24, 1}, {"Hatch", 140, 0, 0}, {"Wave", 160, 14, 2}, {"Zigzag", 70, 36, 6}};
    const auto fixed = [](double value) { return static_cast<Fixed>(std::lround(value * kFixedOne)); };
    int16_t id = 127;
    for (const auto& stroke : kStrokes) {
        // The number advances even when a stroke is skipped, so each keeps its own: Dab is 128 and
        // Zigzag 132.
        if (Get1Resource('STRK', ++id)) continue;
        BrushSavePnt points[kPoints];
        for (int i = 0; i < kPoints; ++i) {
            // There are 36 steps between 37 points. For Curve the first point is at -60, 0 with
            // pressure 0.4, and point 18 is at 0, 24 with pressure 1.
            const double along = i / (kPoints - 1.0), phase = along * std::numbers::pi;
            points[i] = {fixed((along - 0.5) * stroke.length),
                         fixed(stroke.swing * std::sin(phase * stroke.half_waves)), i,
                         fixed(0.4 + 0.6 * std::sin(phase))};
        }
        // The record is the two-byte count followed directly by the points. After AddResource the
        // handle belongs to the resource file and must not be disposed of here.
        const Handle record = NewHandle(sizeof kPoints + sizeof points);
        std::memcpy(*record, &kPoints, sizeof kPoints);
        std::memcpy(*record + sizeof kPoints, points, sizeof points);
        AddResource(record, 'STRK', id, PStr(stroke.name));
    }
}

void complete_presets(const std::string& presets_file) {
    InstallFlippers();
    FSRef place;
    const int16_t file = RefFromPath(presets_file, &place) == noErr ? FSOpenResFile(&place, fsRdWrPerm) : -1;
    if (file == -1) throw std::runtime_error(presets_file + ": cannot be opened");
    add_lighting_pictures();
    add_strokes();
    CloseResFile(file);
}
