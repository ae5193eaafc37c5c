/*
 * Answers questions about single glyphs: their number, metrics, kerning, curve type and outline.
 * Measures are read from the opened face in font units and scaled by unit to the size asked for.
 * WalkGlyphOutline lets FreeType take the outline apart with the callbacks in kSteps, which pass
 * each step to the sink through a Walk that also keeps the sink's last result. The curve type
 * comes from the face's record alone, without opening the face.
 */
#include "Platform/Text/FontFiles.h"
#include "Platform/Text/GlyphKerning.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

namespace {

FT_Face openFont(ATSUFontID font) {
    const FontFace* face = FindFace(font);
    return face ? OpenFace(face->path, face->index) : nullptr;
}

// Glyphs are read in the font's own units, so that nothing is rounded.
bool loadGlyph(FT_Face face, ATSGlyphID glyph) {
    return face && FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE | FT_LOAD_NO_BITMAP) == 0;
}

// Pixels for one font unit: size 16 with 2048 units gives 1/128, so an advance of 1024 becomes 8.
// The lower bound of 1 avoids a division by zero for a face that states no units.
float unit(FT_Face face, float size) { return size / static_cast<float>(std::max<int>(1, face->units_per_EM)); }

struct Walk {
    GlyphOutlineSink& sink;
    float unit;
    bool open = false;
    OSStatus result = noErr;

    OutlinePoint at(const FT_Vector* p) const {
        return {static_cast<float>(p->x) * unit, -static_cast<float>(p->y) * unit};
    }
    // A result other than 0 makes FreeType stop, so the status is kept here for WalkGlyphOutline
    // to give back.
    int keep(OSStatus status) {
        result = status;
        return status != noErr;
    }
    // The flag is cleared before the sink is called, so a contour is closed once even if the sink
    // fails.
    int close() { return std::exchange(open, false) ? keep(sink.closePath()) : 0; }
};

Walk& walkOf(void* data) { return *static_cast<Walk*>(data); }

constexpr FT_Outline_Funcs kSteps{
    [](const FT_Vector* to, void* data) {
        Walk& walk = walkOf(data);
        // FreeType reports where a contour starts but not where it ends. Each start therefore
        // closes the contour before it, and WalkGlyphOutline closes the last one.
        if (walk.close()) return 1;
        walk.open = true;
        return walk.keep(walk.sink.moveTo(walk.at(to)));
    },
    [](const FT_Vector* to, void* data) {
        Walk& walk = walkOf(data);
        return walk.keep(walk.sink.lineTo(walk.at(to)));
    },
    [](const FT_Vector* control, const FT_Vector* to, void* data) {
        Walk& walk = walkOf(data);
        return walk.keep(walk.sink.quadTo(walk.at(control), walk.at(to)));
    },
    [](const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to, void* data) {
        Walk& walk = walkOf(data);
        return walk.keep(walk.sink.cubicTo(walk.at(control1), walk.at(control2), walk.at(to)));
    },
    0,
    0};

} // namespace

ATSGlyphID GlyphOfCharacter(ATSUFontID font, char32_t character) {
    FT_Face face = openFont(font);
    return face ? static_cast<ATSGlyphID>(FT_Get_Char_Index(face, character)) : ATSGlyphID{0};
}

OSStatus ATSUGlyphGetIdealMetrics(ATSUFontID font, float size, ATSGlyphID glyph, GlyphMetrics* metrics) {
    FT_Face face = openFont(font);
    if (!loadGlyph(face, glyph)) return kATSUInvalidFontErr;
    const FT_Glyph_Metrics& m = face->glyph->metrics;
    metrics->sideBearing = static_cast<float>(m.horiBearingX) * unit(face, size);
    metrics->advance = static_cast<float>(m.horiAdvance) * unit(face, size);
    return noErr;
}

float GlyphKerning(ATSUFontID font, float size, ATSGlyphID left, ATSGlyphID right) {
    FT_Face face = openFont(font);
    return face ? static_cast<float>(KerningUnits(face, left, right)) * unit(face, size) : 0;
}

OSStatus ATSUGetNativeCurveType(ATSUFontID font, ATSCurveType* type) {
    const FontFace* face = FindFace(font);
    if (!face) return kATSUInvalidFontErr;
    *type = face->cubic ? kATSCubicCurveType : kATSQuadCurveType;
    return noErr;
}

OSStatus WalkGlyphOutline(ATSUFontID font, float size, ATSGlyphID glyph, GlyphOutlineSink& sink) {
    FT_Face face = openFont(font);
    if (!loadGlyph(face, glyph)) return kATSUInvalidFontErr;
    Walk walk{sink, unit(face, size)};
    FT_Error error = FT_Outline_Decompose(&face->glyph->outline, &kSteps, &walk);
    if (walk.result == noErr && !error) walk.close();
    // The sink's result goes first, because a step it refused makes the decomposition report an
    // error as well.
    return walk.result != noErr ? walk.result : error ? kATSUInvalidFontErr : OSStatus{noErr};
}
