/*
 * Keeps text as UTF-16 units and converts it on the way in and out, to and from Mac Roman, UTF-8,
 * wide strings, Pascal strings and CFString. Searches compare those units directly, with a char
 * argument first turned into its unit. StrGet and GetCFStringRef hand out pointers to copies held
 * in mutable members, so these const calls can write to the object. FromUTF8 and UTF8 also carry
 * bytes that are no valid UTF-8, through units_of and bytes_of.
 */
#include "Source/Core/Qz/UnicodeString.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/Allocator.h"
#include "Source/Core/Qz/ByteString.h"

#include <algorithm>
#include <cstring>

namespace {

char16_t UnitOf(char c) { return UnicodeFromMacRoman(static_cast<uint8_t>(c)); }

int32_t Position(size_t found) { return found == std::u16string::npos ? -1 : static_cast<int32_t>(found); }

std::string UTF8FromWide(const std::wstring& text) {
    std::string utf8;
    for (const wchar_t c : text)
        AppendUTF8(utf8, static_cast<char32_t>(c));
    return utf8;
}

// Accents are split off first, so that composed and combining spellings fold to the same units. A
// small letter beyond 0xFFFF would not fit into one unit, which then stays as it is.
std::u16string WithoutCase(std::u16string_view text) {
    std::u16string folded = DecomposeAccents(text);
    for (char16_t& unit : folded)
        if (const char32_t small = ToLower(unit); small < 0x10000) unit = static_cast<char16_t>(small);
    return folded;
}

} // namespace

std::wstring utf8_to_w(const std::string& text) {
    const std::u32string characters = UTF32FromUTF8(text);
    return {characters.begin(), characters.end()};
}
std::wstring mb_to_w(const std::string& text) { return utf8_to_w(UTF8FromMacRoman(text)); }
std::string w_to_mb(const std::wstring& text) { return MacRomanFromUTF8(UTF8FromWide(text), 0); }

std::wstring CFStringGetWideString(CFStringRef text) { return utf8_to_w(UTF8FromCFString(text)); }
CFStringRef CFStringCreateWithWideString(const std::wstring& text) {
    return CFStringCreateWithUTF8(UTF8FromWide(text));
}

// Names of files on old disks may hold bytes that are no UTF-8. Each is kept as half of a surrogate pair, as no text
// has them, so that the file is found again.
static constexpr char16_t kOddByte = 0xDC00;

static std::u16string units_of(std::string_view text) {
    if (IsValidUTF8(text)) return UTF16FromUTF8(text);
    std::u16string units;
    while (!text.empty()) {
        // Looks for the shortest valid beginning, which is one character and at most 4 bytes long.
        // If there is none, a single byte is taken as odd and the search starts again behind it:
        // the bytes 61 E9 62 become 0x0061, 0xDCE9, 0x0062.
        size_t length = 1;
        while (length < 4 && length < text.size() && !IsValidUTF8(text.substr(0, length)))
            ++length;
        const bool is_letter = IsValidUTF8(text.substr(0, length));
        if (!is_letter) length = 1;
        units += is_letter ? UTF16FromUTF8(text.substr(0, length))
                           : std::u16string(1, static_cast<char16_t>(kOddByte + static_cast<uint8_t>(text[0])));
        text.remove_prefix(length);
    }
    return units;
}

static std::string bytes_of(std::u16string_view units) {
    // Bytes below 0x80 are valid UTF-8 by themselves, so units_of makes odd units from 0xDC80 to
    // 0xDCFF only.
    const auto is_odd = [](char16_t unit) { return unit >= kOddByte + 0x80 && unit <= kOddByte + 0xFF; };
    if (std::ranges::none_of(units, is_odd)) return UTF8FromUTF16(units);
    std::string text;
    while (!units.empty()) {
        // A real pair may have its second half in the odd range: U+1F480 is 0xD83D 0xDC80. Taking
        // both units together keeps that half from being written as a byte.
        const size_t length = (units[0] & 0xFC00) == 0xD800 ? 2 : 1;
        text += is_odd(units[0]) ? std::string(1, static_cast<char>(units[0] - kOddByte))
                                 : UTF8FromUTF16(units.substr(0, length));
        // A first half at the very end has no partner, and removing 2 units from a view of 1 would
        // be undefined.
        units.remove_prefix(std::min(length, units.size()));
    }
    return text;
}

TQzStringUTF8::TQzStringUTF8(char c) : units(1, UnitOf(c)) {}
TQzStringUTF8::TQzStringUTF8(const TQzString& text) : TQzStringUTF8(std::string(text.StrGet())) {}
// Passed on as c_str(), so the text ends at its first zero byte.
TQzStringUTF8::TQzStringUTF8(const std::string& text) : units(UTF16FromUTF8(UTF8FromMacRoman(text.c_str()))) {}
TQzStringUTF8::TQzStringUTF8(const std::wstring& text) : units(UTF16FromUTF8(UTF8FromWide(text))) {}

TQzStringUTF8 TQzStringUTF8::FromUTF8(std::string_view text) {
    TQzStringUTF8 string;
    string.units = units_of(text);
    return string;
}

// Null gives an empty text. Unlike FromUTF8, this does not go through units_of, so odd bytes get
// no units of their own.
void TQzStringUTF8::FromCPtr(const char* utf8) { units = UTF16FromUTF8(utf8 ? utf8 : ""); }
void TQzStringUTF8::FromPPtr(const unsigned char* text) { units = UnicodeFromPascal(text); }

void TQzStringUTF8::FromCFStringRef(CFStringRef text) {
    // CFStringGetLength counts UTF-16 units, so the copy has just the size that
    // CFStringGetCharacters fills. The reference must not be null.
    std::u16string copy(static_cast<size_t>(CFStringGetLength(text)), 0);
    CFStringGetCharacters(text, CFRangeMake(0, static_cast<CFIndex>(copy.size())), copy.data());
    units = std::move(copy);
}

CFStringRef TQzStringUTF8::GetCFStringRef() const {
    const auto length = static_cast<CFIndex>(units.size());
    const auto isCurrent = [&] {
        std::u16string held(units.size(), 0);
        CFStringGetCharacters(reference.get(), CFRangeMake(0, length), held.data());
        return held == units;
    };
    // The length is compared before isCurrent runs, because that asks for as many characters as
    // units has and the range must lie within the held string. While the text is unchanged,
    // callers get the same reference again; it belongs to this object, whose deleter releases it.
    if (!reference || CFStringGetLength(reference.get()) != length || !isCurrent())
        reference.reset(CFStringCreateWithCharacters(kCFAllocatorDefault, units.data(), length),
                        [](CFStringRef string) { CFRelease(string); });
    return reference.get();
}

std::string TQzStringUTF8::UTF8() const { return bytes_of(units); }

const char* TQzStringUTF8::StrGet() const {
    // Replaced only when the text differs, so a pointer handed out earlier survives further calls
    // on an unchanged string.
    if (std::string current = UTF8(); current != bytes) bytes = std::move(current);
    return bytes.c_str();
}

bool TQzStringUTF8::ToCPtr(char* buffer, uint32_t size) const {
    const std::string utf8 = UTF8();
    // The size includes the terminating zero: 4 bytes of text need 5. On failure the buffer is not
    // touched.
    if (utf8.size() >= size) return false;
    std::memcpy(buffer, utf8.c_str(), utf8.size() + 1);
    return true;
}

bool TQzStringUTF8::ToPPtr(unsigned char* buffer) const {
    const std::string text(*this);
    // The length must fit into one byte. An empty result from units that are not empty means that
    // the conversion failed.
    if (text.size() > 255 || (text.empty() && !units.empty())) return false;
    SetPascal(buffer, text);
    return true;
}

void TQzStringUTF8::ToTQzString(TQzString& out) const {
    if (out.IsDynamic() || Length() <= out.MaxLength()) out.FromCPtr(std::string(*this).c_str());
}

int32_t TQzStringUTF8::ToUnicode(HFSUniStr255* out) const {
    if (units.size() > 254) return kQzFailed;
    out->length = static_cast<uint16_t>(units.size());
    std::copy(units.begin(), units.end(), out->unicode);
    return 0;
}

TQzStringUTF8::operator std::string() const { return MacRomanFromUTF8(UTF8(), 0); }
TQzStringUTF8::operator std::wstring() const { return utf8_to_w(UTF8()); }

TQzStringUTF8& TQzStringUTF8::operator+=(char c) { return units += UnitOf(c), *this; }
TQzStringUTF8& TQzStringUTF8::operator+=(const TQzStringUTF8& other) { return units += other.units, *this; }

bool TQzStringUTF8::operator==(const TQzStringUTF8& other) const {
    // Identical units settle it without the cost of splitting off accents.
    return units == other.units || DecomposeAccents(units) == DecomposeAccents(other.units);
}
bool TQzStringUTF8::IsEqualNotCaseSensitive(const TQzStringUTF8& other) const {
    return WithoutCase(units) == WithoutCase(other.units);
}

bool TQzStringUTF8::IsCharAt(uint32_t i, char c) const {
    // A zero unit matches nothing, not even when c is 0.
    return i < units.size() && units[i] != 0 && units[i] == UnitOf(c);
}

int32_t TQzStringUTF8::FindFirstNot(char c) const { return Position(units.find_first_not_of(UnitOf(c))); }

int32_t TQzStringUTF8::FindFirstOf(const char* set) const {
    // The set is Mac Roman, so it is converted before its characters can be compared with units.
    return Position(units.find_first_of(UTF16FromUTF8(UTF8FromMacRoman(set))));
}

int32_t TQzStringUTF8::FindCharPos(char c, uint32_t start) const { return Position(units.find(UnitOf(c), start)); }

int32_t TQzStringUTF8::FindCharPosFromRight(char c, uint32_t start) const {
    // Looks at start and to the left of it; a start beyond the end searches the whole text.
    return Position(units.rfind(UnitOf(c), start));
}
int32_t TQzStringUTF8::FindCharPosFromRight(char c) const { return Position(units.rfind(UnitOf(c))); }

// Compares units as they are, unlike operator==: a letter with a combining accent is not found by
// its composed form.
int32_t TQzStringUTF8::SearchStr(const TQzStringUTF8& sought) const { return Position(units.find(sought.units)); }

void TQzStringUTF8::ToUpper() {
    // Works on whole characters, so one made of two units is converted as one. The method hides
    // the free function of the same name, hence the :: in front of the call.
    std::string upper;
    for (const char32_t c : UTF32FromUTF8(UTF8()))
        AppendUTF8(upper, ::ToUpper(c));
    units = UTF16FromUTF8(upper);
}

void TQzStringUTF8::Replace(char from, char to, uint32_t start) {
    // An iterator beyond the end would be undefined, so a start there changes nothing.
    if (start < units.size())
        std::replace(units.begin() + static_cast<ptrdiff_t>(start), units.end(), UnitOf(from), UnitOf(to));
}

void TQzStringUTF8::InsertStr(const TQzStringUTF8& inserted, uint32_t i) {
    // A position beyond the end appends. The copy keeps the source apart from units when a string
    // is inserted into itself.
    units.insert(std::min<size_t>(i, units.size()), std::u16string(inserted.units));
}

void TQzStringUTF8::SubString(uint32_t start, uint32_t count) {
    // substr throws for a start beyond the end, hence the test; a count that is too large is cut:
    // 2 and 9 on abcdef leave cdef.
    units = start < units.size() ? units.substr(start, count) : std::u16string();
}

bool TQzStringUTF8::EraseStr(uint32_t start, uint32_t count) {
    // A start beyond the end, for which erase would throw, erases nothing and still returns true.
    if (start < units.size()) units.erase(start, count);
    return true;
}

void TQzStringUTF8::SetLength(uint32_t n) {
    // Shortens only; a larger n does not pad the text.
    if (n < units.size()) units.resize(n);
}

bool TQzStringUTF8::IsFolderNameCompliant() const {
    // The length 12 is given because the last forbidden character is a zero, at which the view
    // would otherwise stop. The second test fails for an empty text, so front and back are reached
    // with at least one unit.
    return units.find_first_of(std::u16string_view(u"\\/:*?\"<>|\r\n\0", 12)) == std::u16string::npos &&
           units.find_first_not_of(u' ') != std::u16string::npos && // no name of blanks alone, and none without letters
           units.front() != u' ' && units.back() != u' ' && units.back() != u'.';
}
