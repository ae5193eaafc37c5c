/*
 * Reads the installed faces into one sorted list and answers searches and glyph questions from it.
 * On first use LoadFonts asks the platform for font ids, describe turns each into a TQzFont or
 * turns it down, and InsertFontOrdered keeps the vector sorted by display name and merges
 * duplicates. The default font is chosen last, because that search needs the full list; later
 * searches that find nothing give it back. Glyph methods go from character to Unicode to glyph
 * before they ask the platform.
 */
#include "Source/Fonts/FontList.h"

#include <algorithm>

#include "Platform/Basics/Text.h"
#include "Source/Core/Qz/ResourceFile.h"

namespace {

// The order here is the order of the words in a made-up name: kQzBold with kQzCondensed gives Bold
// Condensed. Underline has no word of its own.
constexpr std::pair<uint32_t, const char*> kStyleWords[] = {{kQzExtraLight, "Extra Light"},
                                                            {kQzLight, "Light"},
                                                            {kQzThin, "Thin"},
                                                            {kQzMedium, "Medium"},
                                                            {kQzHeavy, "Heavy"},
                                                            {kQzSemiBold, "SemiBold"},
                                                            {kQzBold, "Bold"},
                                                            {kQzExtraBold, "Extra Bold"},
                                                            {kQzCondensed, "Condensed"},
                                                            {kQzExtended, "Extended"},
                                                            {kQzOutline, "Outline"},
                                                            {kQzShadow, "Shadow"},
                                                            {kQzItalic, "Italic"}};
constexpr const char* kRegular = "Regular";

// Leaves name as it was when the font has no such name, so describe can put a fallback there
// first.
void read_name(ATSUFontID id, FontNameCode code, TQzDynamicString& name) {
    std::string text;
    if (ATSUFindFontName(id, code, &text) == noErr) name = TQzDynamicString(MacRomanFromUTF8(text));
}

// Null for faces that are not for the user.
std::unique_ptr<TQzFont> describe(ATSUFontID id) {
    uint8_t face = 0;
    ATSCurveType curves{};
    auto font = std::make_unique<TQzFont>(id);
    if (ATSUGetNativeCurveType(id, &curves) != noErr || ATSUFontIDtoFOND(id, &font->number, &face) != noErr)
        return nullptr;
    Str255 family = {};
    GetFontName(font->number, family);
    font->name.FromPPtr(family);
    font->display_name.FromPPtr(family);
    read_name(id, kFontFullName, font->name);
    read_name(id, kFontFamilyName, font->display_name);
    read_name(id, kFontStyleName, font->style_name);
    read_name(id, kFontPostscriptName, font->postscript_name);
    const uint8_t first = font->display_name[0];
    if (first == 0 || first == '.' || first == '%') return nullptr;

    font->type = curves == kATSCubicCurveType ? kQzPostScript : kQzTrueType;
    font->style = MacStyle2QzFontStyle(face);
    // Needs the style bits set just above. It also marks a made-up name in style, which is then no
    // longer 0, so only faces with a style name of their own can become kQzNamedFace below.
    font->FillinStyleNameFromStyle();
    // A search by name alone passes over faces such as a family's light one.
    if (font->style == 0 && !(font->name == font->display_name) && !(font->style_name == TQzDynamicString(kRegular)))
        font->style = kQzNamedFace;
    return font;
}

// A style name of the font's own beats a made-up one; only when both are alike in this does
// PostScript win over another type.
bool is_better(const TQzFont& font, const TQzFont& than) {
    const bool made_up = font.style & kQzMadeUpStyleName, other_made_up = than.style & kQzMadeUpStyleName;
    if (made_up != other_made_up) return other_made_up;
    return font.type == kQzPostScript && than.type != kQzPostScript;
}

// Codes up to 255 are read as Mac Roman, so 0xC9 gives the ellipsis U+2026 and not the letter that
// Unicode has there.
char32_t unicode_of(uint16_t character) {
    return character > 255 ? char32_t{character} : UnicodeFromMacRoman(static_cast<uint8_t>(character));
}

// Turns the outline right side up.
class Upwards : public GlyphOutlineSink {
public:
    Upwards(TQzOutlineSink& sink, bool cubic) : sink(sink), cubic(cubic) {}

    OSStatus moveTo(OutlinePoint p) override { return sink.BeginPath(up(p), cubic); }
    OSStatus lineTo(OutlinePoint p) override { return sink.LineTo(up(p)); }
    OSStatus quadTo(OutlinePoint c, OutlinePoint p) override { return sink.CurveTo(up(c), up(p)); }
    OSStatus cubicTo(OutlinePoint c1, OutlinePoint c2, OutlinePoint p) override {
        return sink.BezierTo(up(c1), up(c2), up(p));
    }
    OSStatus closePath() override { return sink.EndPath(); }

private:
    static TOutlinePoint up(OutlinePoint p) { return {p.x, -p.y}; }

    TQzOutlineSink& sink;
    bool cubic;
};

} // namespace

// The platform has outline at 8 and shadow at 16, the other way round from QzFontStyle, so these
// two bits change places: 9, bold and outline, becomes 1 | 16 = 17. Bit 128 is dropped.
uint32_t MacStyle2QzFontStyle(uint8_t style) {
    return (style & (kQzBold | kQzItalic | kQzUnderline | kQzCondensed | kQzExtended)) | (style & 8) << 1 |
           (style & 16) >> 1;
}

// Swapping twice restores the bits, so 17 gives 9 again. Weights such as kQzLight lie above 0xFF
// and are lost.
uint8_t QzFontStyle2MacStyle(uint32_t style) { return static_cast<uint8_t>(MacStyle2QzFontStyle(style & 0xFF)); }

void TQzFont::FillinStyleNameFromStyle() {
    if (style_name.Length()) return;
    std::string text;
    for (const auto& [bit, word] : kStyleWords)
        if (style & bit) text += (text.empty() ? "" : " ") + std::string(word);
    style_name = TQzDynamicString(text.empty() ? kRegular : text);
    style |= kQzMadeUpStyleName;
}

const TQzString& TQzFont::GetSystemFontName() {
    static const TQzDynamicString name = []() -> TQzDynamicString {
        const TQzFont* listed = TFontList::GetFontList().FindFontByNum(GetSysFont());
        // FindFontByNum gives the default font for an unknown number, hence the second look at the
        // number.
        if (listed && listed->number == GetSysFont()) return listed->name;
        Str255 family = {};
        GetFontName(0, family);
        return std::string(TextOf(family));
    }();
    return name;
}

FontInfo TQzFont::GetFontInfo() const {
    FontInfo info;
    FetchFontInfo(number, static_cast<int16_t>(size), QzFontStyle2MacStyle(style), &info);
    return info;
}

float TQzFont::FindKerning(uint16_t first, uint16_t second) const {
    return GlyphKerning(id, size, GlyphOfCharacter(id, unicode_of(first)), GlyphOfCharacter(id, unicode_of(second)));
}

bool TQzFont::HasCharacter(uint16_t character) const { return GlyphOfCharacter(id, unicode_of(character)) != 0; }

int32_t TQzFont::BuildOutline(uint16_t character, TQzCharacterMetrics& metrics, TQzOutlineSink& sink) const {
    const ATSGlyphID glyph = GlyphOfCharacter(id, unicode_of(character));
    GlyphMetrics ideal;
    const OSStatus error = ATSUGlyphGetIdealMetrics(id, size, glyph, &ideal);
    if (error != noErr) return error;
    // Set before the walk, so the metrics hold even when the sink ends the outline early; when the
    // platform gives no metrics, they stay untouched.
    metrics = {ideal.sideBearing, {ideal.advance, 0}};
    Upwards upwards(sink, type == kQzPostScript);
    return WalkGlyphOutline(id, size, glyph, upwards);
}

TFontList& TFontList::GetFontList() {
    // Nothing under LoadFonts may call GetFontList, since entering a static's initialisation again
    // is undefined. The list is never deleted.
    static TFontList* const list = [] {
        auto* all = new TFontList;
        all->LoadFonts();
        return all;
    }();
    return *list;
}

void TFontList::LoadFonts() {
    uint32_t count = 0;
    ATSUFontCount(&count);
    std::vector<ATSUFontID> ids(count);
    ATSUGetFontIDs(ids.data(), count, &count);
    // The second call may report another count than the first, so only ids that the buffer holds
    // are read.
    ids.resize(std::min<size_t>(count, ids.size()));
    for (const ATSUFontID id : ids) {
        if (std::unique_ptr<TQzFont> font = id ? describe(id) : nullptr) InsertFontOrdered(std::move(font));
    }
    default_font = ChooseDefault();
}

// The system's own family, in its plain face if it has one; else one of the fonts that the resources wish for.
TQzFont* TFontList::ChooseDefault() const {
    TQzFont* chosen = nullptr;
    for (const auto& font : fonts) {
        const bool is_system_font = font->number == GetSysFont() || font->number == GetAppFont();
        if (is_system_font && (!chosen || (chosen->style != 0 && font->style == 0))) chosen = font.get();
    }
    constexpr int16_t kWishedFonts = 12001;
    TQzString255 name;
    // default_font is still null here, so a name that is not installed makes FindFont give null
    // and the loop tries the next string.
    for (int16_t i = 1; !chosen && QzGetIndString(name, kWishedFonts, i) == 0; ++i)
        chosen = FindFont(name);
    return chosen || fonts.empty() ? chosen : fonts.front().get();
}

bool TFontList::InsertFontOrdered(std::unique_ptr<TQzFont> font) {
    // Finds the first face whose display name is not smaller. Without a duplicate, the loop leaves
    // place behind all equal names, so these keep their order of arrival.
    auto place = std::ranges::partition_point(
        fonts, [&](const auto& other) { return font->display_name > other->display_name; });
    for (; place != fonts.end() && !((*place)->display_name > font->display_name); ++place) {
        TQzFont& other = **place;
        const bool same = other.display_name == font->display_name && other.style_name == font->style_name;
        if (!same || font->type > kQzPostScript) continue;
        // Copied into the object already listed, so pointers to it stay good and now show the
        // better face.
        if (is_better(*font, other)) other = *font;
        return false;
    }
    fonts.insert(place, std::move(font));
    return true;
}

TQzFont* TFontList::FindFont(const TQzString& name, QzFontType type, uint32_t style) const {
    TQzFont* font = nullptr;
    FindFont(name, type, style, font, 0);
    return font;
}

// To walk through all matches, pass the result back as start: a hit at index 4 gives 5. The full
// name is compared, without regard to case and without one leading underscore of the wanted name.
int32_t TFontList::FindFont(const TQzString& wanted, QzFontType type, uint32_t style, TQzFont*& font,
                            int32_t start) const {
    TQzDynamicString name = wanted;
    if (name[0] == '_') name.EraseStr(0, 1);
    // Underline, shadow, outline and width bits of the request are dropped: bold with underline,
    // 5, becomes 1 and matches a face that is only bold.
    constexpr uint32_t kCompared = 0xFF03;
    for (int32_t i = std::max(start, 0); i < std::ssize(fonts); ++i) {
        font = fonts[static_cast<size_t>(i)].get();
        const bool fits = (type == kQzAnyFontType || font->type == type) &&
                          (style == kQzAnyStyle || (font->style & ~kQzMadeUpStyleName) == (style & kCompared));
        if (fits && font->name.IsEqualNotCaseSensitive(name)) return i + 1;
    }
    font = default_font;
    return -1;
}

TQzFont* TFontList::FindFontByNum(int16_t number) const {
    const auto found = std::ranges::find(fonts, number, [](const auto& font) { return font->number; });
    return found == fonts.end() ? default_font : found->get();
}
