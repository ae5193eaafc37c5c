// Layers are composited one after another onto a row of pixels. For each layer the setup chooses one procedure by the
// layer's opacity, method and masks; then, for each row: IRIP::SetCombineCoordinates and a call of the procedure.
#pragma once

#include "Platform/Basics/Types.h"

// Combines count source pixels into the destination, in place.
using CombineProcedure = void (*)(uint32_t* destination, const uint32_t* source, int16_t count);

// How a layer covers what lies below. Layers and files hold the numbers; some methods have two.
enum CombineMethod : int16_t {
    kCombineDefault = 0,
    kCombineDye = 1,
    kCombineColorize = 2,
    kCombineReverseOut = 3,
    kCombineShadowMap = 4,
    kCombineMagic = 5, // the source where it is brighter
    kCombinePseudocolor = 6,
    kCombineNormal = 8,
    kCombineDissolve = 9,
    kCombineMultiply = 11,
    kCombineScreen = 12,
    kCombineOverlay = 13,
    kCombineSoftLight = 14,
    kCombineHardLight = 15,
    kCombineDarken = 17,
    kCombineLighten = 18,
    kCombineDifference = 19,
    kCombineHue = 21,
    kCombineSaturation = 22,
    kCombineColor = 23,
    kCombineLuminosity = 24,
    kCombineGel = 25,
    kCombineMethods // how many, with the numbers that mean nothing
};
