/*
 * Provides counted objects, strings held as UTF-16, and access to numbers and lists. Bytes come in
 * through Decode, which converts them as a whole or fails. They go out through Encode one
 * character at a time, so that CFStringGetBytes can stop or substitute between characters. Both
 * ask IsWide for unit size and byte order and treat the remaining encodings case by case. An
 * object lives until CFRelease takes its last holder, and an array then releases its values in
 * turn.
 */
#include "Platform/Basics/CoreFoundation.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"

#include <algorithm>
#include <cstring>
#include <map>

CFArray::~CFArray() {
    for (const CFTypeRef value : values)
        CFRelease(value);
}

namespace {

std::u16string_view TextIn(CFStringRef string) {
    return string ? std::u16string_view(string->text) : std::u16string_view();
}

// The part of a text that a range names; ranges beyond the end are cut.
std::u16string_view Part(CFStringRef string, CFRange range) {
    const std::u16string_view text = TextIn(string);
    // A negative start becomes 0 and one past the end becomes the end, which keeps substr from
    // throwing. In a text of 5, location 3 with length 10 gives the last 2 units.
    const size_t start = std::clamp<size_t>(static_cast<size_t>(std::max(range.location, 0)), 0, text.size());
    return text.substr(start, static_cast<size_t>(std::max(range.length, 0)));
}

// The mask keeps the upper six bits, which mark the halves of a surrogate pair: D800 to DBFF come
// first, DC00 to DFFF second.
bool IsFirstHalf(char16_t c) { return (c & 0xFC00) == 0xD800; }
bool IsSecondHalf(char16_t c) { return (c & 0xFC00) == 0xDC00; }

struct WideForm {
    int unitSize;
    bool bigEndian;
};
// Of the encodings whose units have more than one byte.
bool IsWide(CFStringEncoding encoding, WideForm* form) {
    switch (encoding) {
    // The encoding without a stated byte order is treated as little-endian.
    case kCFStringEncodingUnicode:
    case kCFStringEncodingUTF16LE:
        *form = {2, false};
        return true;
    case kCFStringEncodingUTF16BE:
        *form = {2, true};
        return true;
    case kCFStringEncodingUTF32LE:
        *form = {4, false};
        return true;
    case kCFStringEncodingUTF32BE:
        *form = {4, true};
        return true;
    default:
        return false;
    }
}

bool Decode(std::string_view bytes, CFStringEncoding encoding, std::u16string* text) {
    WideForm form;
    if (IsWide(encoding, &form)) {
        // A leftover piece of a unit makes the whole text invalid.
        if (bytes.size() % static_cast<size_t>(form.unitSize) != 0) return false;
        for (size_t at = 0; at < bytes.size(); at += static_cast<size_t>(form.unitSize)) {
            char32_t c = 0;
            for (int i = 0; i < form.unitSize; ++i) {
                // Takes the most significant byte first in either order: the little-endian bytes
                // 41 00 are read from the back and give 0x0041.
                const int from = form.bigEndian ? i : form.unitSize - 1 - i;
                c = c << 8 | static_cast<uint8_t>(bytes[at + static_cast<size_t>(from)]);
            }
            if (c > 0x10FFFF) return false;
            // Splits a character beyond 16 bits into a pair. 0xD7C0 is 0xD800 less the 0x40 that
            // 0x10000 >> 10 contributes. U+1F600 gives 0xD7C0 + 0x7D = 0xD83D and 0xDC00 + 0x200 =
            // 0xDE00.
            if (c >= 0x10000) {
                *text += static_cast<char16_t>(0xD7C0 + (c >> 10));
                c = 0xDC00 + (c & 0x3FF);
            }
            *text += static_cast<char16_t>(c);
        }
        return true;
    }
    switch (encoding) {
    case kCFStringEncodingUTF8:
        if (!IsValidUTF8(bytes)) return false;
        *text = UTF16FromUTF8(bytes);
        return true;
    case kCFStringEncodingMacRoman:
        for (const char c : bytes)
            *text += UnicodeFromMacRoman(static_cast<uint8_t>(c));
        return true;
    case kCFStringEncodingISOLatin1:
    case kCFStringEncodingASCII:
        // Latin-1 bytes equal the first 256 Unicode characters, so they are only widened; ASCII
        // also rejects those with the top bit set.
        for (const char c : bytes) {
            if (encoding == kCFStringEncodingASCII && (c & 0x80)) return false;
            *text += static_cast<uint8_t>(c);
        }
        return true;
    default:
        return false;
    }
}

// One character in an encoding; false when it has none there.
bool Encode(char32_t c, CFStringEncoding encoding, std::string* out) {
    WideForm form;
    if (IsWide(encoding, &form)) {
        std::vector<char32_t> units = {c};
        if (form.unitSize == 2 && c >= 0x10000) units = {0xD7C0 + (c >> 10), 0xDC00 + (c & 0x3FF)};
        for (const char32_t unit : units)
            for (int i = 0; i < form.unitSize; ++i)
                *out += static_cast<char>(unit >> 8 * (form.bigEndian ? form.unitSize - 1 - i : i));
        return true;
    }
    switch (encoding) {
    case kCFStringEncodingUTF8:
        // Half a pair standing alone has no UTF-8 form and is written as the replacement
        // character, so this case does not fail.
        AppendUTF8(*out, c >= 0xD800 && c < 0xE000 ? 0xFFFD : c);
        return true;
    case kCFStringEncodingMacRoman:
        // A result of 0 is taken to mean that the character is lacking, so the zero character
        // itself must be let through first.
        if (c != 0 && MacRomanFromUnicode(c) == 0) return false;
        *out += static_cast<char>(MacRomanFromUnicode(c));
        return true;
    case kCFStringEncodingISOLatin1:
    case kCFStringEncodingASCII:
        if (c >= (encoding == kCFStringEncodingASCII ? 0x80u : 0x100u)) return false;
        *out += static_cast<char>(c);
        return true;
    default:
        return false;
    }
}

} // namespace

// --- Counting ---

CFTypeRef CFRetain(CFTypeRef object) {
    if (object) ++object->holders_;
    return object;
}
void CFRelease(CFTypeRef object) {
    // Null is ignored, which lets destructors and callers release without a test.
    if (object && --object->holders_ == 0) delete object;
}

// --- Strings ---

CFStringRef CFStringCreateWithBytes(CFAllocatorRef, const uint8_t* bytes, CFIndex count, CFStringEncoding encoding,
                                    Boolean hasByteOrderMark) {
    std::u16string text;
    if (count < 0 || !Decode({reinterpret_cast<const char*>(bytes), static_cast<size_t>(count)}, encoding, &text))
        return nullptr;
    // The mark is removed after decoding, when it is one character in every encoding. Without the
    // flag it stays in the text.
    if (hasByteOrderMark && text.starts_with(u'\uFEFF')) text.erase(0, 1);
    return new CFString(std::move(text));
}
CFStringRef CFStringCreateWithCString(CFAllocatorRef, const char* text, CFStringEncoding encoding) {
    return CFStringCreateWithBytes(nullptr, reinterpret_cast<const uint8_t*>(text),
                                   static_cast<CFIndex>(std::strlen(text)), encoding, false);
}
CFStringRef CFStringCreateWithCharacters(CFAllocatorRef, const UniChar* characters, CFIndex count) {
    return new CFString({characters, static_cast<size_t>(count)});
}
CFStringRef CFStringCreateWithUTF8(std::string_view text) { return new CFString(UTF16FromUTF8(text)); }
CFStringRef CFSTR(const char* text) {
    static auto& constants = *new std::map<std::string, CFStringRef>; // usable until the very end
    // Equal texts share one object, as a new key starts out null and is filled once. The map keeps
    // the pointer, so a caller must not release it without a retain of its own.
    CFStringRef& constant = constants[text];
    if (!constant) constant = CFStringCreateWithUTF8(text);
    return constant;
}

CFIndex CFStringGetLength(CFStringRef string) { return static_cast<CFIndex>(TextIn(string).size()); }
void CFStringGetCharacters(CFStringRef string, CFRange range, UniChar* buffer) {
    std::ranges::copy(Part(string, range), buffer);
}

CFIndex CFStringGetBytes(CFStringRef string, CFRange range, CFStringEncoding encoding, uint8_t lossByte,
                         Boolean withByteOrderMark, uint8_t* buffer, CFIndex bufferSize, CFIndex* usedBytes) {
    const std::u16string_view text = Part(string, range);
    std::string out;
    WideForm form;
    if (withByteOrderMark && IsWide(encoding, &form)) Encode(0xFEFF, encoding, &out);
    size_t at = 0;
    while (at < text.size()) {
        char32_t c = text[at];
        const bool pair = IsFirstHalf(text[at]) && at + 1 < text.size() && IsSecondHalf(text[at + 1]);
        // Reverses the split in Decode: 0xD83D less 0xD7C0 is 0x7D, shifted it is 0x1F400, and the
        // 0x200 from 0xDE00 makes 0x1F600.
        if (pair) c = ((c - 0xD7C0) << 10) + (text[at + 1] & 0x3FF);
        std::string bytes;
        if (!Encode(c, encoding, &bytes)) {
            // Without a substitute the conversion ends at the first character that the encoding
            // lacks, and the result tells how far it came.
            if (!lossByte) break;
            bytes = static_cast<char>(lossByte);
        }
        // A character that does not fit entirely is left out. Without a buffer there is no limit,
        // so such a call measures the space needed.
        if (buffer && out.size() + bytes.size() > static_cast<size_t>(std::max(bufferSize, 0))) break;
        out += bytes;
        at += pair ? 2 : 1;
    }
    if (buffer) std::memcpy(buffer, out.data(), std::min(out.size(), static_cast<size_t>(std::max(bufferSize, 0))));
    if (usedBytes) *usedBytes = static_cast<CFIndex>(out.size());
    // Counts UTF-16 units read, not bytes written: é followed by U+1F600 in UTF-8 returns 3 and
    // sets `usedBytes` to 6.
    return static_cast<CFIndex>(at);
}

std::string UTF8FromCFString(CFStringRef string) { return UTF8FromUTF16(TextIn(string)); }

// --- Lists, numbers, truth values ---

Boolean CFNumberGetValue(CFNumberRef number, int32_t type, void* value) {
    if (!number) return false;
    if (type == kCFNumberDoubleType) {
        *static_cast<double*>(value) = number->isReal ? number->real : static_cast<double>(number->whole);
        return true;
    }
    // Fractions and huge values do not convert to whole types, and `value` is then left untouched.
    // The negated comparison also catches NaN, for which the cast below would be undefined.
    if (number->isReal && (!(std::abs(number->real) < 1e15) || number->real != std::floor(number->real))) return false;
    const int64_t whole = number->isReal ? static_cast<int64_t>(number->real) : number->whole;
    if (type == kCFNumberShortType) {
        *static_cast<int16_t*>(value) = static_cast<int16_t>(whole);
        // A value that is too large is still stored, cut to its low bits, but reported as false:
        // 70000 as a short leaves 4464.
        return whole == static_cast<int16_t>(whole);
    }
    *static_cast<int32_t*>(value) = static_cast<int32_t>(whole);
    return whole == static_cast<int32_t>(whole);
}

Boolean CFEqual(CFTypeRef a, CFTypeRef b) {
    // Two nulls are equal and so is an object to itself; a null never equals an object.
    if (a == b || !a || !b) return a == b;
    if (const auto* x = dynamic_cast<CFStringRef>(a))
        if (const auto* y = dynamic_cast<CFStringRef>(b)) return x->text == y->text;
    if (const auto* x = dynamic_cast<CFNumberRef>(a))
        if (const auto* y = dynamic_cast<CFNumberRef>(b)) {
            double first = 0, second = 0;
            // Both are compared as doubles, so a whole 2 equals a real 2.0.
            return CFNumberGetValue(x, kCFNumberDoubleType, &first) &&
                   CFNumberGetValue(y, kCFNumberDoubleType, &second) && first == second;
        }
    // Lists are equal when they have the same length and equal values in the same order; lists
    // inside them are compared by recursion.
    if (const auto* x = dynamic_cast<CFArrayRef>(a))
        if (const auto* y = dynamic_cast<CFArrayRef>(b)) return std::ranges::equal(x->values, y->values, CFEqual);
    return false;
}
