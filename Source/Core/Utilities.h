// Small functions that nearly every part of the program calls: length-prefixed strings, byte order, rounding, colour
// words, bounds, numbers as text, and the system's version and locale.
#pragma once

#include "Platform/Basics/Types.h"

#include <cstring>
#include <locale>
#include <string>

// Length-prefixed strings: a length byte and as many characters. Destinations hold 256 bytes unless said otherwise.
void pstrcpy(unsigned char* destination, const unsigned char* source); // a null source gives the empty string
void safe_pstrcpy(unsigned char* destination, const unsigned char* source);
void pstrcat(unsigned char* destination, const unsigned char* source);      // stops at 255 characters
void safe_pstrcat(unsigned char* destination, const unsigned char* source); // stops at 254 characters
void p32strcpy(unsigned char* destination, const unsigned char* source);    // into a field of 32 bytes
void safe_p32strcpy(unsigned char* destination, const unsigned char* source);
void p63strcpy(unsigned char* destination, const unsigned char* source); // into a field of 64 bytes
bool pcomp(const unsigned char* a, const unsigned char* b);
inline int16_t StrLength(const unsigned char* text) { return text[0]; }
std::string p2string(const unsigned char* text);
std::wstring p2wstring(const unsigned char* text);
// Turns zero-terminated text into a length-prefixed string in place, cut at 255 characters.
void ToPstr(char* text);

// Zero-terminated text: put the source, or its first n characters, in front of the destination.
void strtac(char* destination, const char* source);
void strntac(char* destination, const char* source, int16_t n);
char* strip_leading_blanks(char* text);
char* remove_blanks(char* text); // leading blanks

// Reverse the bytes of a value in place.
void short_swap(void* value);
void long_swap(void* value);
void double_swap(void* value);
void Swap(int16_t size, void* value);

int16_t iround(float value); // halves away from zero
int16_t drnd(double value);  // halves towards zero
constexpr int nearest_whole(int64_t fixed) { return static_cast<int>((fixed + kFixedOne / 2) >> 16); } // of 16.16
void fillshort(void* destination, uint16_t count, int16_t value);
// Copy, also between overlapping places; nothing for a count of 0 or less.
inline void BlockMove(const void* source, void* destination, int32_t count) {
    if (count > 0) std::memmove(destination, source, static_cast<size_t>(count));
}
inline void BlockMoveData(const void* source, void* destination, int32_t count) {
    BlockMove(source, destination, count);
}
// A 16.16 random fraction below 1, most often near 0; draws three times from the brush engine's generator.
int32_t ConcFixRand();
// Seconds to ticks of 1/60 s.
uint32_t EventTimeToTicks(double seconds);

namespace Tessary::Umbrane::Math {
float deg2rad(float degrees);
float rad2deg(float radians);
} // namespace Tessary::Umbrane::Math

// Colour words are 0x00RRGGBB.
void make_RGBColor(RGBColor* colour, uint32_t word);

// Bounds are four numbers: minimum x, minimum y, maximum x, maximum y. A point is x, y.
void null_bounds(int32_t* bounds);
void add_point_to_bounds(const int32_t* point, int32_t* bounds);
void add_bounds_to_bounds(const int32_t* added, int32_t* bounds);
bool point_within_bounds(const int32_t* point, const int32_t* bounds);
bool bounds_within_bounds(const int32_t* inner, const int32_t* outer);
bool bounds_outside_bounds(const int32_t* a, const int32_t* b); // touching edges overlap
inline int16_t RectWidth(const Rect* r) { return static_cast<int16_t>(r->right - r->left); }
inline int16_t RectHeight(const Rect* r) { return static_cast<int16_t>(r->bottom - r->top); }

// Whole percentages: right-aligned in three characters, or without blanks.
void percent_to_pstring(int16_t value, unsigned char* text, bool percentSign);
void percent_to_pstring_trimmed(int16_t value, unsigned char* text, bool percentSign);
// At most two decimals with the user's decimal separator, without trailing zeros; zero-terminated.
void float_percent_to_cstring_trimmed(float value, char* text, bool percentSign);
// The user's decimal separator, found on first use.
char GetDecimalPoint();
void fix_decimal(char* text);
// Drops trailing zeros and then a decimal separator that is left last.
void remove_trailing_zeros(char* text);

[[gnu::format(printf, 1, 2)]] void dbg_printf(const char* format, ...);

// The system's version as packed digits (0x1060 for 10.6), and whether it is 10.0 or later.
extern int32_t MacOsVersion;
extern bool systemX;
OSErr GetMacOSVersion();
bool IsAtLeastMacOSVersion(int32_t version);

struct StringEncoding {
    // Turns length-prefixed UTF-8 text into Mac Roman in place; false when a character has no place there or the
    // result is longer than the capacity.
    static bool toMacRoman(unsigned char* text, int16_t capacity);
};

// Plain text for the Mac Roman characters that other programs show badly.
struct CMacRomanHelper {
    static void getMacRomanExpanded(std::string& text);
};

// Tells single-byte characters from halves of double-byte ones while keys arrive one byte at a time.
class CKeyMonitor {
public:
    static CKeyMonitor& instance();
    bool isSingle(unsigned char key);

private:
    unsigned char keys[2] = {};
};

// Locales for wide-character streams that differ from the global one in the decimal point only.
struct CLocaleHelper {
    static std::locale getUserLocale();
    static std::locale getLocale(wchar_t decimalPoint);
};
