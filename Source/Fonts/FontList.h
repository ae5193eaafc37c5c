// The installed fonts: their names and styles, and the outline, advance and kerning of their characters.
#pragma once

#include "Platform/Text/Fonts.h"
#include "Source/Core/Qz/ByteString.h"

#include <memory>
#include <vector>

// Bits of a font's style. Bold to extended are those of the platform's styles, apart from shadow and outline.
enum QzFontStyle : uint32_t {
    kQzBold = 1,
    kQzItalic = 2,
    kQzUnderline = 4,
    kQzShadow = 8,
    kQzOutline = 16,
    kQzCondensed = 32,
    kQzExtended = 64,
    kQzExtraLight = 0x100,
    kQzLight = 0x200,
    kQzMedium = 0x400,
    kQzSemiBold = 0x800,
    kQzExtraBold = 0x1000,
    kQzHeavy = 0x2000,
    kQzThin = 0x4000,
    kQzMadeUpStyleName = 0x20000000,
    kQzNamedFace = 0x40000000, // not the plain face, though no other bit says so
    kQzAnyStyle = 0x80000000,  // only in searches
};
uint32_t MacStyle2QzFontStyle(uint8_t style);
uint8_t QzFontStyle2MacStyle(uint32_t style);

enum QzFontType : uint8_t { kQzTrueType = 0, kQzPostScript = 1, kQzAnyFontType = 255 }; // quadratic, cubic outlines

// In points at the font's size, y upwards.
struct TOutlinePoint {
    float x = 0;
    float y = 0;
};
struct TQzCharacterMetrics {
    float side_bearing = 0;
    TOutlinePoint advance;
};

// Takes a character's outline, contour by contour. A result other than 0 ends the walk.
class TQzOutlineSink {
public:
    virtual ~TQzOutlineSink() = default;
    virtual int32_t BeginPath(const TOutlinePoint& first, bool cubic) = 0;
    virtual int32_t LineTo(const TOutlinePoint& end) = 0;
    virtual int32_t CurveTo(const TOutlinePoint& control, const TOutlinePoint& end) = 0;
    virtual int32_t BezierTo(const TOutlinePoint& control1, const TOutlinePoint& control2,
                             const TOutlinePoint& end) = 0;
    virtual int32_t EndPath() = 0;
};

class TQzFont {
public:
    explicit TQzFont(ATSUFontID id = 0) : id(id) {}

    ATSUFontID GetID() const { return id; }
    const TQzString& GetName() const { return name; } // of the face in full
    const TQzString& GetDisplayName() const { return display_name; }
    const TQzString& GetStyleName() const { return style_name; }
    const TQzString& GetPostscriptName() const { return postscript_name; }
    int16_t GetFontNum() const { return number; } // of the family
    QzFontType GetFontType() const { return type; }
    uint32_t GetFontStyle() const { return style; }
    float GetSize() const { return size; }

    FontInfo GetFontInfo() const;
    // Characters are bytes of Mac Roman; numbers above 255 are Unicode.
    float FindKerning(uint16_t first, uint16_t second) const;
    bool HasCharacter(uint16_t character) const;
    // 0, or why the outline could not be built or ended early.
    int32_t BuildOutline(uint16_t character, TQzCharacterMetrics& metrics, TQzOutlineSink& sink) const;

    static const TQzString& GetSystemFontName();
    // Gives a font without a style name one from its bits.
    void FillinStyleNameFromStyle();

    TQzDynamicString name, display_name, style_name, postscript_name;
    int16_t number = 0;
    QzFontType type = kQzAnyFontType;
    uint32_t style = kQzAnyStyle;
    float size = 72;

private:
    ATSUFontID id;
};

class TFontList {
public:
    // All fonts of this machine, in the order of their display names; read on first use.
    static TFontList& GetFontList();

    const std::vector<std::unique_ptr<TQzFont>>& Fonts() const { return fonts; }
    TQzFont* DefaultFont() const { return default_font; } // null only without any font
    // Of several faces with one name the plain one; the default font when there is none.
    TQzFont* FindFont(const TQzString& name, QzFontType type = kQzAnyFontType, uint32_t style = 0) const;
    // The same from an index on: gives the index behind the match, or -1 and the default font.
    int32_t FindFont(const TQzString& name, QzFontType type, uint32_t style, TQzFont*& font, int32_t start) const;
    TQzFont* GetSystemFont() const { return FindFont(TQzFont::GetSystemFontName()); }
    TQzFont* FindFontByNum(int16_t number) const;

    // False when a face of that name is there already, which then keeps the better of both.
    bool InsertFontOrdered(std::unique_ptr<TQzFont> font);

private:
    void LoadFonts();
    TQzFont* ChooseDefault() const;

    std::vector<std::unique_ptr<TQzFont>> fonts;
    TQzFont* default_font = nullptr;
};
