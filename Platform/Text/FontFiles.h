// The font files of this machine, for the text engine and for outlines.
#pragma once

#include "Platform/Text/Fonts.h"

struct FT_FaceRec_;

struct FontFace {
    ATSUFontID id = 0;
    std::string path;
    int index = 0; // in a collection
    std::string family, style, full, postscript;
    int16_t number = 0; // of the family
    uint8_t styleBits = 0;
    bool cubic = false;
    ATSFontContainerRef container = 0; // of fonts activated by the program
};

// Read on first use, which takes a while on machines with many fonts; text of the interface does without it.
const std::vector<FontFace>& InstalledFaces();
const FontFace* FindFace(ATSUFontID id);
// The family's face that has the style, or comes next to it; null when there is no such family.
const FontFace* FindFace(int16_t family, uint8_t style);
bool IsInterfaceFont(int16_t family);

// An open face, kept for the next time; null when the file is missing or damaged.
FT_FaceRec_* OpenFace(const std::string& path, int index);
// The face of the interface in a style.
FT_FaceRec_* OpenInterfaceFace(uint8_t style);
