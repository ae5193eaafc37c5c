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
    const size_t start = std::clamp<size_t>(static_cast<size_t>(std::max(range.location, 0)), 0, text.size());
    return text.substr(start, static_cast<size_t>(std::max(range.length, 0)));
}

bool IsFirstHalf(char16_t c) { return (c & 0xFC00) == 0xD800; }
bool IsSecondHalf(char16_t c) { return (c & 0xFC00) == 0xDC00; }

struct WideForm {
    int unitSize;
    bool bigEndian;
};
// Of the encodings whose units have more than one byte.
bool IsWide(CFStringEncoding encoding, WideForm* form) {
    switch (encoding) {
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
        if (bytes.size() % static_cast<size_t>(form.unitSize) != 0) return false;
        for (size_t at = 0; at < bytes.size(); at += static_cast<size_t>(form.unitSize)) {
            char32_t c = 0;
            for (int i = 0; i < form.unitSize; ++i) {
                const int from = form.bigEndian ? i : form.unitSize - 1 - i;
                c = c << 8 | static_cast<uint8_t>(bytes[at + static_cast<size_t>(from)]);
            }
            if (c > 0x10FFFF) return false;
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
        AppendUTF8(*out, c >= 0xD800 && c < 0xE000 ? 0xFFFD : c);
        return true;
    case kCFStringEncodingMacRoman:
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

// What two texts are compared by.
std::u16string Comparable(std::u16string_view text, uint32_t options) {
    std::u16string out = options & kCFCompareNonliteral ? DecomposeAccents(text) : std::u16string(text);
    if (options & kCFCompareCaseInsensitive)
        for (char16_t& c : out)
            c = static_cast<char16_t>(ToLower(c));
    return out;
}

} // namespace

// --- Counting ---

CFTypeRef CFRetain(CFTypeRef object) {
    if (object) ++object->holders_;
    return object;
}
void CFRelease(CFTypeRef object) {
    if (object && --object->holders_ == 0) delete object;
}
CFIndex CFGetRetainCount(CFTypeRef object) { return object ? object->holders_ : 0; }

// --- Strings ---

CFStringRef CFStringCreateWithBytes(CFAllocatorRef, const uint8_t* bytes, CFIndex count, CFStringEncoding encoding,
                                    Boolean hasByteOrderMark) {
    std::u16string text;
    if (count < 0 || !Decode({reinterpret_cast<const char*>(bytes), static_cast<size_t>(count)}, encoding, &text))
        return nullptr;
    if (hasByteOrderMark && text.starts_with(u'\uFEFF')) text.erase(0, 1);
    return new CFString(std::move(text));
}
CFStringRef CFStringCreateWithCString(CFAllocatorRef, const char* text, CFStringEncoding encoding) {
    return CFStringCreateWithBytes(nullptr, reinterpret_cast<const uint8_t*>(text),
                                   static_cast<CFIndex>(std::strlen(text)), encoding, false);
}
CFStringRef CFStringCreateWithPascalString(CFAllocatorRef, ConstStr255Param text, CFStringEncoding encoding) {
    return CFStringCreateWithBytes(nullptr, text + 1, text[0], encoding, false);
}
CFStringRef CFStringCreateWithCharacters(CFAllocatorRef, const UniChar* characters, CFIndex count) {
    return new CFString({characters, static_cast<size_t>(count)});
}
CFStringRef CFStringCreateWithUTF8(std::string_view text) { return new CFString(UTF16FromUTF8(text)); }
CFStringRef CFStringCreateCopy(CFAllocatorRef, CFStringRef string) {
    return new CFString(std::u16string(TextIn(string)));
}
CFMutableStringRef CFStringCreateMutable(CFAllocatorRef, CFIndex) { return new CFString; }
CFMutableStringRef CFStringCreateMutableCopy(CFAllocatorRef, CFIndex, CFStringRef string) {
    return new CFString(std::u16string(TextIn(string)));
}
CFStringRef CFSTR(const char* text) {
    static auto& constants = *new std::map<std::string, CFStringRef>; // usable until the very end
    CFStringRef& constant = constants[text];
    if (!constant) constant = CFStringCreateWithUTF8(text);
    return constant;
}

CFIndex CFStringGetLength(CFStringRef string) { return static_cast<CFIndex>(TextIn(string).size()); }
UniChar CFStringGetCharacterAtIndex(CFStringRef string, CFIndex index) {
    const std::u16string_view one = Part(string, {index, 1});
    return one.empty() ? UniChar{0} : one[0];
}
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
        if (pair) c = ((c - 0xD7C0) << 10) + (text[at + 1] & 0x3FF);
        std::string bytes;
        if (!Encode(c, encoding, &bytes)) {
            if (!lossByte) break;
            bytes = static_cast<char>(lossByte);
        }
        if (buffer && out.size() + bytes.size() > static_cast<size_t>(std::max(bufferSize, 0))) break;
        out += bytes;
        at += pair ? 2 : 1;
    }
    if (buffer) std::memcpy(buffer, out.data(), std::min(out.size(), static_cast<size_t>(std::max(bufferSize, 0))));
    if (usedBytes) *usedBytes = static_cast<CFIndex>(out.size());
    return static_cast<CFIndex>(at);
}

Boolean CFStringGetCString(CFStringRef string, char* buffer, CFIndex bufferSize, CFStringEncoding encoding) {
    CFIndex used = 0;
    const CFIndex length = CFStringGetLength(string);
    if (bufferSize < 1) return false;
    const bool whole = CFStringGetBytes(string, {0, length}, encoding, 0, false, reinterpret_cast<uint8_t*>(buffer),
                                        bufferSize - 1, &used) == length;
    buffer[whole ? used : 0] = 0;
    return whole;
}

Boolean CFStringGetPascalString(CFStringRef string, unsigned char* buffer, CFIndex bufferSize,
                                CFStringEncoding encoding) {
    CFIndex used = 0;
    const CFIndex length = CFStringGetLength(string);
    if (bufferSize < 1) return false;
    const bool whole = CFStringGetBytes(string, {0, length}, encoding, 0, false, buffer + 1,
                                        std::min(bufferSize - 1, 255), &used) == length;
    buffer[0] = static_cast<unsigned char>(whole ? used : 0);
    return whole;
}

CFIndex CFStringGetMaximumSizeForEncoding(CFIndex length, CFStringEncoding encoding) {
    WideForm form;
    return IsWide(encoding, &form) ? length * form.unitSize : encoding == kCFStringEncodingUTF8 ? length * 3 : length;
}

CFComparisonResult CFStringCompare(CFStringRef a, CFStringRef b, uint32_t options) {
    const int order = Comparable(TextIn(a), options).compare(Comparable(TextIn(b), options));
    return order < 0 ? kCFCompareLessThan : order > 0 ? kCFCompareGreaterThan : kCFCompareEqualTo;
}

Boolean CFStringFindWithOptions(CFStringRef string, CFStringRef find, CFRange range, uint32_t options, CFRange* found) {
    const std::u16string_view text = Part(string, range), wanted = TextIn(find);
    if (wanted.empty() || text.empty()) return false;
    const std::u16string target = Comparable(wanted, options);
    // Accents may stand apart on one side, so an equal part can be shorter or longer than the wanted text.
    const size_t longest = options & kCFCompareNonliteral ? wanted.size() * 3 : wanted.size();
    const auto lengthAt = [&](size_t start) -> size_t {
        for (size_t length = 1; length <= std::min(longest, text.size() - start); ++length) {
            if (!(options & kCFCompareNonliteral)) length = std::min(longest, text.size() - start);
            const size_t end = start + length;
            const bool cutsLetter =
                (options & kCFCompareNonliteral) && end < text.size() && text[end] >= 0x300 && text[end] < 0x346;
            if (!cutsLetter && Comparable(text.substr(start, length), options) == target) return length;
        }
        return 0;
    };
    const bool backwards = options & kCFCompareBackwards;
    for (size_t i = 0; i < text.size(); ++i) {
        const size_t start = backwards ? text.size() - 1 - i : i;
        if (const size_t length = lengthAt(start)) {
            if (found)
                *found = {std::max(range.location, 0) + static_cast<CFIndex>(start), static_cast<CFIndex>(length)};
            return true;
        }
        if (options & kCFCompareAnchored && !backwards) break;
    }
    return false;
}

CFRange CFStringFind(CFStringRef string, CFStringRef find, uint32_t options) {
    CFRange found{kCFNotFound, 0};
    CFStringFindWithOptions(string, find, {0, CFStringGetLength(string)}, options, &found);
    return found;
}

void CFStringAppend(CFMutableStringRef string, CFStringRef appended) {
    string->text += std::u16string(TextIn(appended));
}
void CFStringAppendCString(CFMutableStringRef string, const char* text, CFStringEncoding encoding) {
    std::u16string decoded;
    if (Decode(text, encoding, &decoded)) string->text += decoded;
}
void CFStringAppendCharacters(CFMutableStringRef string, const UniChar* characters, CFIndex count) {
    string->text.append(characters, static_cast<size_t>(count));
}
void CFStringInsert(CFMutableStringRef string, CFIndex index, CFStringRef inserted) {
    const auto at = std::clamp<size_t>(static_cast<size_t>(std::max(index, 0)), 0, string->text.size());
    string->text.insert(at, std::u16string(TextIn(inserted)));
}
void CFStringDelete(CFMutableStringRef string, CFRange range) {
    const std::u16string_view part = Part(string, range);
    string->text.erase(static_cast<size_t>(part.data() - string->text.data()), part.size());
}
void CFStringReplaceAll(CFMutableStringRef string, CFStringRef replacement) {
    string->text = std::u16string(TextIn(replacement));
}

CFIndex CFStringFindAndReplace(CFMutableStringRef string, CFStringRef find, CFStringRef replacement, CFRange range,
                               uint32_t options) {
    CFIndex count = 0;
    CFRange found;
    const std::u16string with(TextIn(replacement));
    while (CFStringFindWithOptions(string, find, range, options & ~kCFCompareBackwards, &found)) {
        string->text.replace(static_cast<size_t>(found.location), static_cast<size_t>(found.length), with);
        const CFIndex next = found.location + static_cast<CFIndex>(with.size());
        range.length -= found.location + found.length - range.location;
        range.location = next;
        ++count;
    }
    return count;
}

void CFStringUppercase(CFMutableStringRef string, CFLocaleRef) {
    std::u16string upper;
    for (const char16_t c : string->text) {
        if (c == u'ß') {
            upper += u"SS";
        } else {
            upper += static_cast<char16_t>(ToUpper(c));
        }
    }
    string->text = std::move(upper);
}

std::string UTF8FromCFString(CFStringRef string) { return UTF8FromUTF16(TextIn(string)); }

// --- Lists, numbers, truth values ---

CFArrayRef CFArrayCreate(const std::vector<CFTypeRef>& values) {
    auto* array = new CFArray;
    for (const CFTypeRef value : values)
        array->values.push_back(CFRetain(value));
    return array;
}
CFIndex CFArrayGetCount(CFArrayRef array) { return array ? static_cast<CFIndex>(array->values.size()) : 0; }
CFTypeRef CFArrayGetValueAtIndex(CFArrayRef array, CFIndex index) {
    return index >= 0 && index < CFArrayGetCount(array) ? array->values[static_cast<size_t>(index)] : nullptr;
}

CFNumberRef CFNumberCreate(CFAllocatorRef, int32_t type, const void* value) {
    auto* number = new CFNumber;
    number->isReal = type == kCFNumberDoubleType;
    if (type == kCFNumberShortType) number->whole = *static_cast<const int16_t*>(value);
    if (type == kCFNumberIntType) number->whole = *static_cast<const int32_t*>(value);
    if (number->isReal) number->real = *static_cast<const double*>(value);
    return number;
}

Boolean CFNumberGetValue(CFNumberRef number, int32_t type, void* value) {
    if (!number) return false;
    if (type == kCFNumberDoubleType) {
        *static_cast<double*>(value) = number->isReal ? number->real : static_cast<double>(number->whole);
        return true;
    }
    if (number->isReal && (!(std::abs(number->real) < 1e15) || number->real != std::floor(number->real))) return false;
    const int64_t whole = number->isReal ? static_cast<int64_t>(number->real) : number->whole;
    if (type == kCFNumberShortType) {
        *static_cast<int16_t*>(value) = static_cast<int16_t>(whole);
        return whole == static_cast<int16_t>(whole);
    }
    *static_cast<int32_t*>(value) = static_cast<int32_t>(whole);
    return whole == static_cast<int32_t>(whole);
}

CFBooleanRef CFBooleanTrue() {
    static const CFBooleanRef value = new CFBoolean(true);
    return value;
}
CFBooleanRef CFBooleanFalse() {
    static const CFBooleanRef value = new CFBoolean(false);
    return value;
}
Boolean CFBooleanGetValue(CFBooleanRef boolean) { return boolean && boolean->value; }

Boolean CFEqual(CFTypeRef a, CFTypeRef b) {
    if (a == b || !a || !b) return a == b;
    if (const auto* x = dynamic_cast<CFStringRef>(a))
        if (const auto* y = dynamic_cast<CFStringRef>(b)) return x->text == y->text;
    if (const auto* x = dynamic_cast<CFNumberRef>(a))
        if (const auto* y = dynamic_cast<CFNumberRef>(b)) {
            double first = 0, second = 0;
            return CFNumberGetValue(x, kCFNumberDoubleType, &first) &&
                   CFNumberGetValue(y, kCFNumberDoubleType, &second) && first == second;
        }
    if (const auto* x = dynamic_cast<CFArrayRef>(a))
        if (const auto* y = dynamic_cast<CFArrayRef>(b)) return std::ranges::equal(x->values, y->values, CFEqual);
    return false;
}

CFLocaleRef CFLocaleCopyCurrent() { return new CFLocale; }
CFTypeRef CFLocaleGetValue(CFLocaleRef, int32_t key) {
    return key == kCFLocaleDecimalSeparator ? CFSTR(std::string(1, DecimalSeparator()).c_str()) : nullptr;
}
