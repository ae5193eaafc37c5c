/*
 * Collects small helpers for Pascal and C strings, byte order, rounding, bounding boxes, percent
 * texts, the system version and Mac Roman text. Pascal strings carry their length in the first
 * byte, and bounds are four integers, the two minima followed by the two maxima. Most helpers work
 * on the caller's buffer and rely on it being large enough. State lives in the system version,
 * which is asked for on first need, and in the key monitor, which remembers the preceding byte.
 */
#include "Source/Core/Utilities.h"

#include "Platform/Basics/Process.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/Core/Qz/UnicodeString.h"

#include <algorithm>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <numbers>
#include <utility>

// Copies the length byte and the text, at most 256 bytes. Source and destination may overlap, and
// a null source gives an empty string.
void pstrcpy(unsigned char* destination, const unsigned char* source) {
    if (source)
        std::memmove(destination, source, source[0] + 1u);
    else
        destination[0] = 0;
}
void safe_pstrcpy(unsigned char* destination, const unsigned char* source) { pstrcpy(destination, source); }

// Appends as much as the limit allows: a text of 250 with limit 255 takes 5 of 10 new characters.
// A text already at or over the limit stays as it is.
static void Append(unsigned char* destination, const unsigned char* source, int limit) {
    const int appended = std::min<int>(source[0], limit - destination[0]);
    if (appended <= 0) return;
    std::memmove(destination + 1 + destination[0], source + 1, static_cast<size_t>(appended));
    destination[0] = static_cast<unsigned char>(destination[0] + appended);
}
void pstrcat(unsigned char* destination, const unsigned char* source) { Append(destination, source, 255); }
// The lower limit leaves the last byte of a 256-byte string untouched.
void safe_pstrcat(unsigned char* destination, const unsigned char* source) { Append(destination, source, 254); }

void p32strcpy(unsigned char* destination, const unsigned char* source) { SetPascal(destination, TextOf(source), 31); }
void safe_p32strcpy(unsigned char* destination, const unsigned char* source) { p32strcpy(destination, source); }
void p63strcpy(unsigned char* destination, const unsigned char* source) { SetPascal(destination, TextOf(source), 63); }

bool pcomp(const unsigned char* a, const unsigned char* b) { return TextOf(a) == TextOf(b); }
std::string p2string(const unsigned char* text) { return std::string(TextOf(text)); }
std::wstring p2wstring(const unsigned char* text) { return mb_to_w(p2string(text)); }

void ToPstr(char* text) { c2pstrcpy(reinterpret_cast<unsigned char*>(text), text); }

// Puts source in front of destination: "b" with source "a" becomes "ab". The result is built apart
// because the old text would be overwritten while still needed; destination must hold both texts
// and the final zero.
void strtac(char* destination, const char* source) {
    const std::string joined = std::string(source) + destination;
    std::memcpy(destination, joined.c_str(), joined.size() + 1);
}

void strntac(char* destination, const char* source, int16_t n) {
    // strnlen stops at n, so source needs no terminator within that length; a negative n adds
    // nothing.
    strtac(destination, std::string(source, strnlen(source, static_cast<size_t>(std::max<int16_t>(n, 0)))).c_str());
}

char* strip_leading_blanks(char* text) {
    const char* start = text + std::strspn(text, " ");
    // The ranges overlap, hence memmove; the extra byte is the final zero.
    std::memmove(text, start, std::strlen(start) + 1);
    return text;
}
// Blanks inside or at the end stay.
char* remove_blanks(char* text) { return strip_leading_blanks(text); }

void Swap(int16_t size, void* value) {
    auto* bytes = static_cast<char*>(value);
    if (size > 1) std::reverse(bytes, bytes + size);
}
void short_swap(void* value) { Swap(2, value); }
void long_swap(void* value) { Swap(4, value); }
void double_swap(void* value) { Swap(8, value); }

int16_t iround(float value) { return RoundHalfAway<int16_t>(value); }

int16_t drnd(double value) { return Truncate<int16_t>(value < 0 ? std::floor(value + 0.5) : std::ceil(value - 0.5)); }

// The count is in 16-bit values, not bytes, and the destination may have an odd address.
void fillshort(void* destination, uint16_t count, int16_t value) {
    for (size_t i = 0; i < count; ++i)
        std::memcpy(static_cast<char*>(destination) + 2 * i, &value, 2);
}

// Returns twice the distance of the average from 0x8000: an average of 0x8000 gives 0, and both
// 0x4000 and 0xC000 give 0x8000.
int32_t ConcFixRand() {
    const int32_t average = (FixRand() + FixRand() + FixRand()) / 3;
    return 2 * std::abs(average - 0x8000);
}

// There are 60 ticks to a second, and the half rounds to the nearest: 1.01 seconds give 61.1,
// hence 61.
uint32_t EventTimeToTicks(double seconds) { return Truncate<uint32_t>(seconds * 60 + 0.5); }

float Tessary::Umbrane::Math::deg2rad(float degrees) {
    return static_cast<float>(static_cast<double>(degrees) * std::numbers::pi / 180);
}
float Tessary::Umbrane::Math::rad2deg(float radians) {
    return static_cast<float>(static_cast<double>(radians) * 180 / std::numbers::pi);
}

void make_RGBColor(RGBColor* colour, uint32_t word) {
    // Multiplying by 257 repeats the byte, so 0x80 becomes 0x8080 and 0xFF the full 0xFFFF. The
    // top byte of the word is ignored.
    const auto widened = [word](int shift) { return static_cast<uint16_t>((word >> shift & 0xFF) * 257); };
    *colour = {widened(16), widened(8), widened(0)};
}

// Starts inside out, so that the first point added replaces all four values and becomes the whole
// box.
void null_bounds(int32_t* bounds) {
    bounds[0] = bounds[1] = INT32_MAX;
    bounds[2] = bounds[3] = -INT32_MAX;
}

void add_point_to_bounds(const int32_t* point, int32_t* bounds) {
    const int32_t box[] = {point[0], point[1], point[0], point[1]};
    add_bounds_to_bounds(box, bounds);
}

void add_bounds_to_bounds(const int32_t* added, int32_t* bounds) {
    for (int i : {0, 1}) {
        bounds[i] = std::min(bounds[i], added[i]);
        bounds[i + 2] = std::max(bounds[i + 2], added[i + 2]);
    }
}

// The point is treated as a box without size; one on the edge counts as within.
bool point_within_bounds(const int32_t* point, const int32_t* bounds) {
    const int32_t box[] = {point[0], point[1], point[0], point[1]};
    return bounds_within_bounds(box, bounds);
}

bool bounds_within_bounds(const int32_t* inner, const int32_t* outer) {
    return inner[0] >= outer[0] && inner[1] >= outer[1] && inner[2] <= outer[2] && inner[3] <= outer[3];
}

// Boxes that share an edge are not outside each other: a maximum of 10 against a minimum of 10
// gives false.
bool bounds_outside_bounds(const int32_t* a, const int32_t* b) {
    return a[0] > b[2] || a[2] < b[0] || a[1] > b[3] || a[3] < b[1];
}

void percent_to_pstring(int16_t value, unsigned char* text, bool percentSign) {
    char digits[16];
    // Pads to three characters, so 7 becomes two blanks and "7"; the trimmed version below does
    // not pad.
    std::snprintf(digits, sizeof digits, "%3d%s", value, percentSign ? "%" : "");
    c2pstrcpy(text, digits);
}

void percent_to_pstring_trimmed(int16_t value, unsigned char* text, bool percentSign) {
    SetPascal(text, std::to_string(value) + (percentSign ? "%" : ""));
}

void float_percent_to_cstring_trimmed(float value, char* text, bool percentSign) {
    // Three steps: whole numbers, one decimal, two decimals.
    const char* format = value >= 1000 ? "%4.0f" : value >= 100 ? "%3.1f" : "%2.2f";
    char digits[64];
    std::snprintf(digits, sizeof digits, format, static_cast<double>(value));
    // Whole numbers must skip the trimming, which would turn "1000" into "1". Below that, 12.5 is
    // printed as "12.50" and ends as "12.5".
    if (value < 1000) {
        // Has to come first, because remove_trailing_zeros looks for the user's decimal point.
        fix_decimal(digits);
        remove_trailing_zeros(digits);
    }
    std::strcpy(text, digits);
    if (percentSign) std::strcat(text, "%");
}

char GetDecimalPoint() { return DecimalSeparator(); }

void fix_decimal(char* text) { std::replace(text, text + std::strlen(text), '.', GetDecimalPoint()); }

// Meant for texts with decimals: "3.00" loses its zeros and then the point.
void remove_trailing_zeros(char* text) {
    size_t length = std::strlen(text);
    while (length > 0 && text[length - 1] == '0')
        --length;
    if (length > 1 && text[length - 1] == GetDecimalPoint()) --length;
    text[length] = 0;
}

void dbg_printf(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::vprintf(format, arguments);
    va_end(arguments);
}

int32_t MacOsVersion = 0;
bool systemX = false;

OSErr GetMacOSVersion() {
    const OSErr error = Gestalt('sysv', &MacOsVersion);
    if (error) MacOsVersion = 0;
    // The version is in hexadecimal digits, 0x0922 for 9.2.2, so values from 0x1000 on mean 10 and
    // later.
    systemX = MacOsVersion > 0x0FFF;
    return error;
}

bool IsAtLeastMacOSVersion(int32_t version) {
    // 0 means not asked yet or failed, so a failed query is repeated at the next call.
    if (MacOsVersion == 0) GetMacOSVersion();
    return MacOsVersion >= version;
}

bool StringEncoding::toMacRoman(unsigned char* text, int16_t capacity) {
    const std::string converted = MacRomanFromUTF8(TextOf(text), 0);
    // An empty result from a text that was not empty means the conversion failed. Then, as when
    // the result is too long, the text stays unchanged.
    if ((converted.empty() && text[0] != 0) || converted.size() > static_cast<size_t>(std::max<int16_t>(capacity, 0)))
        return false;
    SetPascal(text, converted);
    return true;
}

void CMacRomanHelper::getMacRomanExpanded(std::string& text) {
    static constexpr std::pair<uint8_t, const char*> kPlain[] = {
        {13, "\n"}, {168, "(R)"}, {169, "(C)"}, {170, "(TM)"}, {201, "..."}, {210, "\""}, {211, "\""}};
    std::string expanded;
    for (const char c : text) {
        const auto* plain = std::find_if(std::begin(kPlain), std::end(kPlain),
                                         [c](const auto& entry) { return entry.first == static_cast<uint8_t>(c); });
        if (plain == std::end(kPlain))
            expanded += c;
        else
            expanded += plain->second;
    }
    text = std::move(expanded);
}

CKeyMonitor& CKeyMonitor::instance() {
    static CKeyMonitor monitor;
    return monitor;
}

// Tells whether the key is a character by itself rather than half of a two-byte one, which depends
// on the byte before it. Keys must therefore all be passed in, in the order typed.
bool CKeyMonitor::isSingle(unsigned char key) {
    keys[0] = std::exchange(keys[1], key);
    return CharacterByteType(reinterpret_cast<const char*>(keys), 1, smSystemScript) == 0;
}

namespace {

class Punctuation : public std::numpunct<wchar_t> {
public:
    explicit Punctuation(wchar_t decimalPoint) : decimalPoint(decimalPoint) {}

protected:
    wchar_t do_decimal_point() const override { return decimalPoint; }

private:
    wchar_t decimalPoint;
};

} // namespace

// The locale takes ownership of the facet and deletes it with its last copy; all other settings
// come from the global locale.
std::locale CLocaleHelper::getLocale(wchar_t decimalPoint) { return {std::locale(), new Punctuation(decimalPoint)}; }
std::locale CLocaleHelper::getUserLocale() {
    // The separator is a Mac Roman byte, made unsigned before the lookup so that codes above 127
    // do not turn negative.
    return getLocale(static_cast<wchar_t>(UnicodeFromMacRoman(static_cast<uint8_t>(DecimalSeparator()))));
}
