// The installed fonts, and the one engine that measures and draws text in whole pixels, the same on every machine.
#pragma once

#include "Platform/Drawing/QuickDraw.h"

#include <string>
#include <string_view>

// ---- Text of the interface

// A face at a size in pixels. Advances are whole pixels; there is no kerning.
struct Typeface {
    int16_t font = 0;  // a family number, as TextFont takes it
    int16_t size = 0;  // 0 is the usual size of the interface, 13
    uint8_t face = 0;  // TextStyleBits
    uint32_t only = 0; // the ATSUFontID of one face, in place of family and style
};

FontInfo MeasureTypeface(const Typeface& typeface);
int MeasureText(const Typeface& typeface, std::string_view utf8);
// Whether the face itself has every character.
bool HasCharacters(const Typeface& typeface, std::string_view utf8);
// The longest beginning that fits, cut between characters.
size_t FitText(const Typeface& typeface, std::string_view utf8, int width);
// The text, or its beginning with an ellipsis, or with one in the middle.
std::string TruncateText(const Typeface& typeface, std::string_view utf8, int width, bool middle = false);
// Draws into the current port with its clip and foreground colour; strength 0 to 255.
void DrawTextAt(const Typeface& typeface, std::string_view utf8, int h, int baseline, int strength = 255);

enum ThemeFontID : uint16_t {
    kThemeSystemFont = 0,
    kThemeSmallSystemFont = 1,
    kThemeSmallEmphasizedSystemFont = 2,
    kThemeApplicationFont = 3,
    kThemeEmphasizedSystemFont = 4,
    kThemeViewsFont = 5,
    kThemeMenuTitleFont = 100,
    kThemeMenuItemFont = 101,
    kThemeLabelFont = 105,
    kThemeMiniSystemFont = 109,
    kThemeCurrentPortFont = 200,
};
// What the port's TextFont, TextSize and TextFace choose. Its small label sizes of 9 and 10 are drawn in 11 pixels.
Typeface PortTypeface(CGrafPtr port);

// ---- Families. The fonts of the interface (0, 1, 3, 4, 21) are all the family 1; other numbers come from the family's
// name and stay the same between runs.

int16_t GetSysFont();
int16_t GetAppFont();
// 0 when there is no such family.
void GetFNum(ConstStr255Param name, int16_t* family);
void GetFontName(int16_t family, Str255 name);
int16_t FontToScript(int16_t family);
OSStatus FetchFontInfo(int16_t family, int16_t size, int16_t style, FontInfo* info);

// ---- Faces

using ATSUFontID = uint32_t;
using ATSGlyphID = uint16_t;

inline constexpr OSStatus kATSUInvalidFontErr = -8796;

enum FontNameCode : uint32_t {
    kFontCopyrightName = 0,
    kFontFamilyName = 1,
    kFontStyleName = 2,
    kFontUniqueName = 3,
    kFontFullName = 4,
    kFontPostscriptName = 6,
};

OSStatus ATSUFontCount(uint32_t* count);
OSStatus ATSUGetFontIDs(ATSUFontID* ids, uint32_t capacity, uint32_t* count);
// UTF-8.
OSStatus ATSUFindFontName(ATSUFontID font, FontNameCode code, std::string* name);
OSStatus ATSUFontIDtoFOND(ATSUFontID font, int16_t* family, uint8_t* style);
// The file of a face, for embedding it; the index counts the faces of a collection.
OSStatus FontFileOf(ATSUFontID font, std::string* path, int* index);

// The fonts in a folder and its subfolders, usable in this process until they are deactivated.
using ATSFontContainerRef = uint32_t;
OSStatus ATSFontActivateFromFolder(const std::string& folder, ATSFontContainerRef* container);
OSStatus ATSFontDeactivate(ATSFontContainerRef container);

// ---- Glyphs, exact and unhinted

struct GlyphMetrics {
    float sideBearing = 0;
    float advance = 0;
};

enum ATSCurveType : uint16_t { kATSCubicCurveType = 1, kATSQuadCurveType = 2 };

// Glyph 0 when the face doesn't have the character.
ATSGlyphID GlyphOfCharacter(ATSUFontID font, char32_t character);
OSStatus ATSUGlyphGetIdealMetrics(ATSUFontID font, float size, ATSGlyphID glyph, GlyphMetrics* metrics);
// The distance added between two glyphs.
float GlyphKerning(ATSUFontID font, float size, ATSGlyphID left, ATSGlyphID right);
OSStatus ATSUGetNativeCurveType(ATSUFontID font, ATSCurveType* type);

struct OutlinePoint {
    float x = 0;
    float y = 0;
};

// Receives an outline, y downwards; every contour is closed. A result other than 0 ends the walk.
class GlyphOutlineSink {
public:
    virtual ~GlyphOutlineSink() = default;
    virtual OSStatus moveTo(OutlinePoint point) = 0;
    virtual OSStatus lineTo(OutlinePoint point) = 0;
    virtual OSStatus quadTo(OutlinePoint control, OutlinePoint end) = 0;
    virtual OSStatus cubicTo(OutlinePoint control1, OutlinePoint control2, OutlinePoint end) = 0;
    virtual OSStatus closePath() = 0;
};
// Gives back the sink's result when that ended the walk.
OSStatus WalkGlyphOutline(ATSUFontID font, float size, ATSGlyphID glyph, GlyphOutlineSink& sink);
