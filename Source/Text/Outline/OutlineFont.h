// Fonts as contours, with metrics and a cache of rendered glyphs. Outlines are in em units, y downwards; a scale is the
// em in pixels; all 16.16.
#pragma once

#include "Source/Fonts/FontList.h"
#include "Source/Text/Outline/OutlineRender.h"

#include <array>
#include <map>

struct TCharacterMetrics {
    Fixed origin_x = 0, origin_y = 0;
    Fixed advance_x = 0, advance_y = 0;
};

struct GlyphBitmap {
    GlyphBitmap** slot = nullptr; // where its character keeps it
    CRect rect;                   // from the pen's pixel
    std::vector<uint8_t> pixels;  // may be more than the rectangle needs
};

struct CCharCacheElement {
    void LoadOutline(int32_t code, const TQzFont& font);

    std::list<CShape> fShapes; // outlines, each with its holes
    TCharacterMetrics fMetrics;
    CBounds fBounds;
    CBounds fInkBounds; // of the same proportions, and as large as the outline's area
    float fArea = 0;
    // For each scale the bitmaps at up to eight places within a pixel.
    std::map<Fixed, std::array<GlyphBitmap*, 8>> fScaledCaches;
};

class CFont {
public:
    CFont(TQzFont* font, CScanConverterBase* sc) : fFont(font), fScanConverter(sc) {}
    CFont(const CFont&) = delete;

    CCharCacheElement* CharCacheElementPointer(int32_t code); // null for a code that is no character
    bool ReferenceCharacter(int32_t code) { return CharCacheElementPointer(code); }
    std::list<CShape>* BeginUsingShapes(int32_t code);
    void GetMetrics(int32_t code, TCharacterMetrics& metrics);
    Fixed GetKerningOffset(int32_t first, int32_t second) const;

    // For the pen's place within its pixel, which comes back in pixelX.
    const GlyphBitmap* GetCharacterBitmap(int32_t code, Fixed scale, const CFixedPoint2& pen, int32_t& pixelX);
    // Also advances the pen. Without a clip, into the whole picture.
    void CachedDrawCharacter(CPicture* picture, int32_t code, Fixed scale, CFixedPoint2& pen, CPixel colour,
                             Fixed opacity, int16_t method, const CRect* clip);
    CScanConverterBase* ScanConverter() const { return fScanConverter; }
    size_t CachedBitmaps() const { return fBitmapQueue.size(); }

    bool WorksWithScript(int16_t script) const { return script == GetFontScript(); }
    int16_t GetFontScript() const { return FontToScript(fFont->GetFontNum()); }

    TQzFont* const fFont;

private:
    GlyphBitmap& NewBitmap(size_t size);
    GlyphBitmap& BuildCachedBitmap(const CCharCacheElement& glyph, Fixed scale, Fixed offset);

    CScanConverterBase* fScanConverter;
    std::map<int32_t, CCharCacheElement> fCharacters;
    std::list<GlyphBitmap> fBitmapQueue; // the oldest first
};

class CFontList {
public:
    CFontList(TFontList* list, CScanConverterBase* sc) : fFontList(list), fScanConverter(sc) {}

    CFont* LoadFont(const TQzString& name); // another one when it is missing; null without any font
    CFont* GetFont(TQzFont* font);
    void AddAllOutlineFonts();

    std::list<CFont> fFonts; // in the order of their display names

private:
    TFontList* fFontList;
    CScanConverterBase* fScanConverter;
};

// Both are made when first asked for, so that the installed fonts don't slow the start.
CFontList& the_font_list();
CFont* UI_font(); // of the palettes' texts; null without any font
