/*
 * Opens the presets file for writing and adds a 'LITP' picture for the 'LITE' styles that lack
 * one. A rectangle of even grey is shaded row by row under the style's lights, made into a picture
 * and stored under the style's own number and name. A failure to find or open the file is thrown
 * before anything is touched.
 */
#include "Tools/ContentMaker/LightingPictures.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Drawing/Images.h"
#include "Source/Core/ByteSwappers.h"
#include "Source/ToneEffects/Lights.h"

#include <stdexcept>

void add_lighting_pictures(const std::string& presets_file) {
    constexpr uint32_t kPlaster = 0xB4B4B4;
    InstallFlippers();
    FSRef place;
    const int16_t file = RefFromPath(presets_file, &place) == noErr ? FSOpenResFile(&place, fsRdWrPerm) : -1;
    if (file == -1) throw std::runtime_error(presets_file + ": cannot be opened");
    for (int16_t index = 1; index <= Count1Resources('LITE'); ++index) {
        const Handle style = Get1IndResource('LITE', index);
        int16_t id = 0;
        Str255 name;
        GetResInfo(style, &id, nullptr, name);
        lighting lights;
        // A picture that is there already is kept, so a second run adds nothing twice.
        if (Get1Resource('LITP', id) || !unpack_lighting(HandleBytes(style), lights)) continue;
        std::vector<uint32_t> pixels(kLightingPictureWidth * kLightingPictureHeight, kPlaster);
        LitRectangle lit(lights, {0, 0, kLightingPictureHeight, kLightingPictureWidth});
        for (int row = 0; row < kLightingPictureHeight; ++row)
            lit.Shade(row, std::span(pixels).subspan(row * kLightingPictureWidth, kLightingPictureWidth));
        const PicHandle picture =
            PictureFromPixels(pixels.data(), kLightingPictureWidth, kLightingPictureHeight, kLightingPictureWidth);
        AddResource(reinterpret_cast<Handle>(picture), 'LITP', id, name);
    }
    CloseResFile(file);
}
