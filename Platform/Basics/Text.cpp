/*
 * Converts text between Mac Roman, UTF-8, UTF-16 and UTF-32, takes accented letters apart and
 * joins them, and compares, sorts and parses length-prefixed strings. Mac Roman goes through one
 * table and a map made from it, so the two directions agree. UTF-8 is decoded by NextCharacter
 * alone, which treats damaged bytes alike for the converters and the validity test. Comparisons
 * that disregard case or accents reduce both texts to keys first. The maps and the locale are made
 * at first use and only read afterwards, so calls need no set-up.
 */
#include "Platform/Basics/Text.h"

#include "Platform/Basics/Accents.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <cwctype>
#include <span>
#include <unordered_map>

namespace {

// Mac Roman from 0x80 on.
// clang-format off
constexpr char16_t kMacRomanUpperHalf[128] = {
    0x00C4, 0x00C5, 0x00C7, 0x00C9, 0x00D1, 0x00D6, 0x00DC, 0x00E1, 0x00E0, 0x00E2, 0x00E4, 0x00E3, 0x00E5, 0x00E7,
    0x00E9, 0x00E8, 0x00EA, 0x00EB, 0x00ED, 0x00EC, 0x00EE, 0x00EF, 0x00F1, 0x00F3, 0x00F2, 0x00F4, 0x00F6, 0x00F5,
    0x00FA, 0x00F9, 0x00FB, 0x00FC, 0x2020, 0x00B0, 0x00A2, 0x00A3, 0x00A7, 0x2022, 0x00B6, 0x00DF, 0x00AE, 0x00A9,
    0x2122, 0x00B4, 0x00A8, 0x2260, 0x00C6, 0x00D8, 0x221E, 0x00B1, 0x2264, 0x2265, 0x00A5, 0x00B5, 0x2202, 0x2211,
    0x220F, 0x03C0, 0x222B, 0x00AA, 0x00BA, 0x03A9, 0x00E6, 0x00F8, 0x00BF, 0x00A1, 0x00AC, 0x221A, 0x0192, 0x2248,
    0x2206, 0x00AB, 0x00BB, 0x2026, 0x00A0, 0x00C0, 0x00C3, 0x00D5, 0x0152, 0x0153, 0x2013, 0x2014, 0x201C, 0x201D,
    0x2018, 0x2019, 0x00F7, 0x25CA, 0x00FF, 0x0178, 0x2044, 0x20AC, 0x2039, 0x203A, 0xFB01, 0xFB02, 0x2021, 0x00B7,
    0x201A, 0x201E, 0x2030, 0x00C2, 0x00CA, 0x00C1, 0x00CB, 0x00C8, 0x00CD, 0x00CE, 0x00CF, 0x00CC, 0x00D3, 0x00D4,
    0xF8FF, 0x00D2, 0x00DA, 0x00DB, 0x00D9, 0x0131, 0x02C6, 0x02DC, 0x00AF, 0x02D8, 0x02D9, 0x02DA, 0x00B8, 0x02DD,
    0x02DB, 0x02C7,
};
// clang-format on

const std::unordered_map<char32_t, uint8_t>& MacRomanCodes() {
    static const auto codes = [] {
        std::unordered_map<char32_t, uint8_t> map;
        for (int i = 0; i < 128; ++i)
            map[kMacRomanUpperHalf[i]] = static_cast<uint8_t>(128 + i);
        return map;
    }();
    return codes;
}

// Where a mark sits. Marks at different places may come in any order and mean the same; their usual order is by place.
int PlaceOfAccent(char16_t c) {
    // 0 means that the character is no mark, so callers use the answer both as a test and as a
    // sort key. A cedilla (0x327) gives 202 and an acute (0x301) 230, so the cedilla goes first.
    if (c == 0x3099 || c == 0x309A) return 8; // the voice marks of kana
    if (c < 0x300 || c > 0x345) return 0;
    if (c == 0x345) return 240;
    if (c == 0x31B) return 216;
    if (c == 0x327 || c == 0x328) return 202;
    return (c >= 0x323 && c <= 0x333) ? 220 : 230;
}

const AccentedLetter* FindComposed(char16_t c) {
    // The binary search relies on kAccentedLetters ascending by `composed`. It stops at the first
    // entry not below c, which may be another letter or the end.
    const auto* found = std::ranges::lower_bound(kAccentedLetters, c, {}, &AccentedLetter::composed);
    return found != std::end(kAccentedLetters) && found->composed == c ? found : nullptr;
}

char16_t Join(char16_t letter, char16_t accent) {
    static const auto pairs = [] {
        std::unordered_map<uint32_t, char16_t> map;
        for (const auto& a : kAccentedLetters)
            map[uint32_t{a.letter} << 16 | a.accent] = a.composed;
        return map;
    }();
    const auto found = pairs.find(uint32_t{letter} << 16 | accent);
    return found == pairs.end() ? 0 : found->second;
}

void AppendDecomposed(std::u16string& out, char16_t c) {
    if (const AccentedLetter* a = FindComposed(c)) {
        AppendDecomposed(out, a->letter);
        out += a->accent;
    } else if (c >= 0xAC00 && c < 0xD7A4) { // Korean syllables are made of two or three letters
        // There are 28 endings per vowel and 588 (21 vowels of 28) per first letter; ending 0 is
        // none. U+D55C is number 10588, which gives 18, 0 and 4: 0x1112, 0x1161, 0x11AB.
        const int syllable = c - 0xAC00, last = syllable % 28;
        out += static_cast<char16_t>(0x1100 + syllable / 588);
        out += static_cast<char16_t>(0x1161 + syllable % 588 / 28);
        if (last) out += static_cast<char16_t>(0x11A7 + last);
    } else {
        out += c;
    }
}

// The rules for case of every language, whatever locale the program runs in.
locale_t AnyLanguage() {
    static const locale_t rules = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return rules;
}

// Reads one character and moves on; U+FFFD for one damaged byte.
char32_t NextCharacter(std::string_view text, size_t& at) {
    // Bytes past the end read as 0, which is no continuation byte, so a sequence cut off by the
    // end counts as damaged.
    const auto byte = [&](size_t i) { return i < text.size() ? static_cast<uint8_t>(text[i]) : uint8_t{0}; };
    const uint8_t first = byte(at);
    const int length = first < 0x80 ? 1 : (first >> 5) == 6 ? 2 : (first >> 4) == 14 ? 3 : (first >> 3) == 30 ? 4 : 0;
    // The smallest character that needs each length, to refuse spellings longer than needed: C0 80
    // would give 0, below the 0x80 for two bytes.
    constexpr char32_t kLowest[] = {0, 0, 0x80, 0x800, 0x10000};
    // The shift leaves the payload bits of the first byte, 0x1F for two bytes. C3 A9 gives 3, then
    // 3 << 6 | 0x29 = 0xE9.
    char32_t c = length < 2 ? first : first & (0x7F >> length);
    bool sound = length > 0;
    for (int i = 1; i < length && sound; ++i) {
        sound = (byte(at + i) & 0xC0) == 0x80;
        c = c << 6 | (byte(at + i) & 0x3F);
    }
    if (!sound || c < kLowest[length] || c > 0x10FFFF || (c >= 0xD800 && c < 0xE000)) {
        // One byte only, so that reading picks up again at the next sound character. IsValidUTF8
        // relies on this step.
        ++at;
        return 0xFFFD;
    }
    at += length;
    return c;
}

void AppendUTF16(std::u16string& out, char32_t c) {
    if (c >= 0x10000) {
        // 0xD7C0 is 0xD800 less 0x40, which takes off the 0x10000 in the same addition. U+1F600
        // becomes D83D DE00.
        out += static_cast<char16_t>(0xD7C0 + (c >> 10));
        out += static_cast<char16_t>(0xDC00 + (c & 0x3FF));
    } else {
        out += static_cast<char16_t>(c);
    }
}

// For sorting: the letters without accents and case first, then the accents, then the case.
std::u16string SortingLetters(std::string_view macRoman) {
    std::u16string letters;
    for (const char c : macRoman)
        for (const char16_t part : DecomposeAccents(std::u16string(1, UnicodeFromMacRoman(static_cast<uint8_t>(c)))))
            if (!PlaceOfAccent(part)) letters += static_cast<char16_t>(ToLower(part));
    return letters;
}

std::u16string WithoutCase(std::string_view macRoman) {
    std::u16string text;
    for (const char c : macRoman)
        text += static_cast<char16_t>(ToLower(UnicodeFromMacRoman(static_cast<uint8_t>(c))));
    return text;
}

// 0 for equal keys, so that a caller's `if` falls through to its next, finer key.
int16_t Order(const auto& a, const auto& b) { return a < b ? -1 : b < a ? 1 : 0; }

} // namespace

UniChar UnicodeFromMacRoman(uint8_t character) {
    return character < 128 ? character : kMacRomanUpperHalf[character - 128];
}

uint8_t MacRomanFromUnicode(char32_t character) {
    if (character < 128) return static_cast<uint8_t>(character);
    const auto found = MacRomanCodes().find(character);
    return found == MacRomanCodes().end() ? 0 : found->second;
}

std::string UTF8FromMacRoman(std::string_view text) {
    std::string out;
    out.reserve(text.size());
    for (const char c : text)
        AppendUTF8(out, UnicodeFromMacRoman(static_cast<uint8_t>(c)));
    return out;
}

std::string MacRomanFromUTF8(std::string_view text, char substitute) {
    // Accented letters are whole in Mac Roman: e with a separate acute has to become é before it
    // is found, as 0x8E.
    const std::u16string composed = ComposeAccents(UTF16FromUTF8(text));
    std::string out;
    out.reserve(composed.size());
    for (const char16_t c : composed) {
        if (c >= 0xDC00 && c < 0xE000) continue; // the second half of a character that is missing anyway
        const uint8_t code = MacRomanFromUnicode(c);
        if (code == 0 && c != 0) {
            if (!substitute) return {};
            out += substitute;
        } else {
            out += static_cast<char>(code);
        }
    }
    return out;
}

// An empty answer means failure, except for empty text, which is therefore asked about first.
bool FitsMacRoman(std::string_view utf8) { return utf8.empty() || !MacRomanFromUTF8(utf8, 0).empty(); }

std::u16string UTF16FromUTF8(std::string_view text) {
    std::u16string out;
    out.reserve(text.size());
    for (size_t at = 0; at < text.size();)
        AppendUTF16(out, NextCharacter(text, at));
    return out;
}

std::u32string UTF32FromUTF8(std::string_view text) {
    std::u32string out;
    for (size_t at = 0; at < text.size();)
        out += NextCharacter(text, at);
    return out;
}

std::string UTF8FromUTF16(std::u16string_view text) {
    std::string out;
    out.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        char32_t c = text[i];
        if (c >= 0xD800 && c < 0xE000) {
            // Only a first half with a second half right behind it makes a character. D83D DE00
            // gives (0x7D << 10) + 0x200 = 0x1F600, and ++i passes over the second half.
            const bool pair = c < 0xDC00 && i + 1 < text.size() && (text[i + 1] & 0xFC00) == 0xDC00;
            c = pair ? ((c - 0xD7C0) << 10) + (text[++i] & 0x3FF) : 0xFFFD;
        }
        AppendUTF8(out, c);
    }
    return out;
}

void AppendUTF8(std::string& text, char32_t c) {
    if (c < 0x80) {
        text += static_cast<char>(c);
        return;
    }
    const int more = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
    // The shifted 0xFF00 leaves C0, E0 or F0 in the low byte, and the cast drops the rest. U+20AC
    // gives E2 82 AC.
    text += static_cast<char>((0xFF00 >> (more + 1)) | (c >> (6 * more)));
    for (int i = more - 1; i >= 0; --i)
        text += static_cast<char>(0x80 | ((c >> (6 * i)) & 0x3F));
}

bool IsValidUTF8(std::string_view text) {
    for (size_t at = 0; at < text.size();) {
        const size_t before = at;
        // U+FFFD may stand in the text itself, where it takes three bytes; a step of one byte
        // marks damage.
        if (NextCharacter(text, at) == 0xFFFD && at == before + 1) return false;
    }
    return true;
}

std::u16string DecomposeAccents(std::u16string_view text) {
    std::u16string out;
    out.reserve(text.size());
    for (const char16_t c : text)
        AppendDecomposed(out, c);
    for (size_t i = 0; i < out.size();) {
        size_t end = i + 1;
        if (PlaceOfAccent(out[i])) {
            while (end < out.size() && PlaceOfAccent(out[end]))
                ++end;
            // Spellings that differ only in the order of marks at different places come out the
            // same. The sort has to be stable, because the order of marks at one place carries
            // meaning.
            std::stable_sort(out.begin() + i, out.begin() + end,
                             [](char16_t a, char16_t b) { return PlaceOfAccent(a) < PlaceOfAccent(b); });
        }
        i = end;
    }
    return out;
}

std::u16string ComposeAccents(std::u16string_view text) {
    if (std::ranges::none_of(text, PlaceOfAccent)) return std::u16string(text);
    std::u16string out;
    size_t letter = std::u16string::npos; // the last letter, which takes the accents that follow
    // Taken apart first, so that a letter already composed can take a further accent and the marks
    // arrive in their usual order.
    for (const char16_t c : DecomposeAccents(text)) {
        const int place = PlaceOfAccent(c);
        if (place == 0) {
            letter = out.size();
        } else if (letter != std::u16string::npos) {
            // A mark that found no joined form stays behind the letter. A later one at the same
            // place may not jump over it, or the two would change order; one at a higher place may
            // still join.
            const bool blocked = out.size() > letter + 1 && PlaceOfAccent(out.back()) >= place;
            if (const char16_t joined = blocked ? char16_t{0} : Join(out[letter], c)) {
                out[letter] = joined;
                continue;
            }
        }
        out += c;
    }
    return out;
}

char32_t ToUpper(char32_t c) { return towupper_l(static_cast<wint_t>(c), AnyLanguage()); }
char32_t ToLower(char32_t c) { return towlower_l(static_cast<wint_t>(c), AnyLanguage()); }

void SetPascal(unsigned char* out, std::string_view text, size_t capacity) {
    const size_t length = std::min({text.size(), capacity, size_t{255}});
    // memmove, and the length byte last: c2pstrcpy may pass one place as source and target, where
    // out[0] is still the first character of the text.
    if (length > 0) std::memmove(out + 1, text.data(), length);
    out[0] = static_cast<unsigned char>(length);
}

void c2pstrcpy(unsigned char* out, const char* text) { SetPascal(out, text); }

void NumToString(int32_t number, unsigned char* out) { SetPascal(out, std::to_string(number)); }

void StringToNum(ConstStr255Param text, int32_t* number) {
    std::string digits;
    for (const char c : TextOf(text)) {
        // Blanks are passed over anywhere, signs count only before the first digit, and any other
        // character ends the number: "1 000x" gives 1000.
        if (c == ' ' || (c == '+' && digits.empty())) continue;
        if (!(c >= '0' && c <= '9') && !(c == '-' && digits.empty())) break;
        digits += c;
    }
    // from_chars leaves this 0 when there is no digit, as for empty text or a lone minus.
    int64_t value = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), value);
    *number = static_cast<int32_t>(value);
}

Boolean EqualString(ConstStr255Param a, ConstStr255Param b, Boolean caseSensitive, Boolean diacriticSensitive) {
    if (caseSensitive && diacriticSensitive) return TextOf(a) == TextOf(b);
    return diacriticSensitive ? WithoutCase(TextOf(a)) == WithoutCase(TextOf(b))
                              : SortingLetters(TextOf(a)) == SortingLetters(TextOf(b));
}

int16_t CompareString(ConstStr255Param a, ConstStr255Param b, Handle) {
    // Each finer key decides only when the one before is equal: "resume" and "Résumé" have the
    // same letters, then e (0x65) comes before é (0xE9), so the answer is -1.
    if (const int16_t order = Order(SortingLetters(TextOf(a)), SortingLetters(TextOf(b)))) return order;
    if (const int16_t order = Order(WithoutCase(TextOf(a)), WithoutCase(TextOf(b)))) return order;
    return Order(TextOf(a), TextOf(b));
}

int16_t IdenticalString(ConstStr255Param a, ConstStr255Param b, Handle) { return !EqualString(a, b, false, true); }

void UppercaseText(char* text, int16_t length, int16_t) {
    for (char& c : std::span(text, static_cast<size_t>(std::max<int16_t>(length, 0))))
        if (const uint8_t upper = MacRomanFromUnicode(ToUpper(UnicodeFromMacRoman(static_cast<uint8_t>(c)))))
            c = static_cast<char>(upper);
}

// The letters of a name as they stand in an alphabet, without accents; a full stop comes before them.
static std::u16string AlphabetOf(std::string_view name) {
    // These do not come apart into a letter and a mark. Small letters are enough, as the search
    // comes after ToLower. The full stop becomes 1, below the blank's 0x20.
    constexpr std::pair<char16_t, std::u16string_view> kOthers[] = {
        {u'.', u"\1"}, {u'œ', u"oe"}, {u'æ', u"ae"}, {u'ø', u"o"}, {u'ß', u"ss"}, {u'ł', u"l"}, {u'đ', u"d"}};
    std::u16string letters;
    const bool plain = std::ranges::all_of(name, [](char c) { return static_cast<uint8_t>(c) < 128; });
    for (const char16_t part :
         plain ? std::u16string(name.begin(), name.end()) : DecomposeAccents(UTF16FromUTF8(name))) {
        if (PlaceOfAccent(part)) continue;
        const auto letter = static_cast<char16_t>(ToLower(part));
        const auto* other = std::ranges::find(kOthers, letter, [](const auto& row) { return row.first; });
        other == std::end(kOthers) ? letters += letter : letters += other->second;
    }
    return letters;
}

bool NameSortsBefore(std::string_view a, std::string_view b) {
    if (const int16_t order = Order(AlphabetOf(a), AlphabetOf(b))) return order < 0;
    // Names that differ only in case or accents have equal keys; the bytes settle them, so only
    // identical names tie.
    return a < b;
}

void PascalFromUnicode(const UniChar* text, size_t length, unsigned char* out) {
    // By way of UTF-8, since PascalFromUTF8 composes accents and puts in the substitutes.
    PascalFromUTF8(out, UTF8FromUTF16({text, length}));
}

std::u16string UnicodeFromPascal(ConstStr255Param text) {
    std::u16string out;
    for (const char c : TextOf(text))
        out += UnicodeFromMacRoman(static_cast<uint8_t>(c));
    return out;
}
