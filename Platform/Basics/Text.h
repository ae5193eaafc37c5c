// Text in the two forms that the program keeps: UTF-8 in paths and XML, Mac Roman behind a length byte (Str255) in old
// records, resources and menus. All conversions between them are here.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>
#include <string_view>

// --- Mac Roman and Unicode ---

UniChar UnicodeFromMacRoman(uint8_t character);
// 0 when the character is not in Mac Roman. Letters with separate accents must be composed before.
uint8_t MacRomanFromUnicode(char32_t character);

std::string UTF8FromMacRoman(std::string_view text);
// What Mac Roman lacks becomes `substitute`; with 0 the whole answer is empty then. Composes accents first.
std::string MacRomanFromUTF8(std::string_view text, char substitute = '?');
bool FitsMacRoman(std::string_view utf8);

std::u16string UTF16FromUTF8(std::string_view text); // damaged bytes become U+FFFD
std::string UTF8FromUTF16(std::u16string_view text);
std::u32string UTF32FromUTF8(std::string_view text);
void AppendUTF8(std::string& text, char32_t character);
bool IsValidUTF8(std::string_view text);

// Accents joined with their letters, and the reverse, for Latin, Greek and Cyrillic.
std::u16string ComposeAccents(std::u16string_view text);
std::u16string DecomposeAccents(std::u16string_view text);
char32_t ToUpper(char32_t character);
char32_t ToLower(char32_t character);

// --- Length-prefixed text ---

inline std::string_view TextOf(ConstStr255Param text) {
    return text ? std::string_view(reinterpret_cast<const char*>(text) + 1, text[0]) : std::string_view();
}
// Cut at `capacity` bytes: 255 for a Str255, 63 for a Str63, 31 for a Str31.
void SetPascal(unsigned char* out, std::string_view text, size_t capacity = 255);
inline std::string UTF8FromPascal(ConstStr255Param text) { return UTF8FromMacRoman(TextOf(text)); }
inline void PascalFromUTF8(unsigned char* out, std::string_view text, size_t capacity = 255) {
    SetPascal(out, MacRomanFromUTF8(text), capacity);
}

// A length-prefixed constant for a call's argument: PStr("Title"). In Mac Roman.
class PStr {
public:
    explicit PStr(std::string_view text) { SetPascal(bytes_, text); }
    operator ConstStr255Param() const { return bytes_; } // NOLINT: made to be handed over

private:
    Str255 bytes_;
};

void c2pstrcpy(unsigned char* out, const char* text); // both may be the same place; at most 255 characters

void NumToString(int32_t number, unsigned char* out);
void StringToNum(ConstStr255Param text, int32_t* number); // skips blanks, reads what it can

Boolean EqualString(ConstStr255Param a, ConstStr255Param b, Boolean caseSensitive, Boolean diacriticSensitive);
int16_t CompareString(ConstStr255Param a, ConstStr255Param b, Handle intlResource);   // -1, 0, 1 as people sort
int16_t IdenticalString(ConstStr255Param a, ConstStr255Param b, Handle intlResource); // 0 when equal but for case
void UppercaseText(char* text, int16_t length, int16_t script);
// Without regard to case, then by bytes: one fixed order for names of files, in UTF-8. "Pen.rif" is before "Pen 2.rif".
bool NameSortsBefore(std::string_view a, std::string_view b);

// --- Text encodings ---

using TextEncoding = uint32_t;
inline constexpr TextEncoding kTextEncodingUnknown = 0xFFFF; // stands for the system's, Mac Roman

void PascalFromUnicode(const UniChar* text, size_t length, unsigned char* out); // cut at 255 bytes, '?' where it has to
std::u16string UnicodeFromPascal(ConstStr255Param text);

// --- The user's conventions ---

// One script system, Roman with single bytes.
inline constexpr int16_t smRoman = 0;
inline constexpr int16_t smSystemScript = -1;
inline constexpr int16_t smCurrentScript = -2;
inline constexpr int16_t smKeyScript = 22;
inline int32_t GetScriptManagerVariable(int16_t) { return smRoman; }
inline int32_t GetScriptVariable(int16_t, int16_t) { return 2; } // bit 1: single bytes
inline void KeyScript(int16_t) {}
inline int16_t CharacterByteType(const char*, int16_t, int16_t) { return 0; }

char DecimalSeparator(); // of the user's locale, for what is shown and typed; files always use '.'

enum DateForm : int8_t { shortDate = 0, longDate = 1, abbrevDate = 2 };
void DateString(uint32_t seconds, DateForm form, unsigned char* out, Handle intlResource);
void TimeString(uint32_t seconds, Boolean wantSeconds, unsigned char* out, Handle intlResource);

struct LongDateRec {
    int16_t era = 0;
    int16_t year = 0;
    int16_t month = 0;
    int16_t day = 0;
    int16_t hour = 0;
    int16_t minute = 0;
    int16_t second = 0;
    int16_t dayOfWeek = 0;
};
struct DateCacheRecord {};
// The status has a bit of 0x8C00 set when the text is no date or time. Each fills its own fields of the record.
inline constexpr uint16_t kDateNotFound = 0x8400;
inline OSErr InitDateCache(DateCacheRecord*) { return noErr; }
uint16_t StringToDate(const char* text, int32_t length, DateCacheRecord* cache, int32_t* used, LongDateRec* date);
uint16_t StringToTime(const char* text, int32_t length, DateCacheRecord* cache, int32_t* used, LongDateRec* date);

// The character that a key of the US layout gives, from its key code and the state of the modifiers (in the high byte:
// 0x02 shift, 0x04 caps lock).
uint32_t KeyTranslate(const void* layout, uint16_t keyCodeAndModifiers, uint32_t* state);
