/*
 * Cuts an EPS text into lines, words and numbers. The functions shorten the caller's view by what
 * they have read, so the caller goes on with what is left. get_numbers builds on getfixed and
 * skwhit, and stops at the first thing that is not a number.
 */
#include "Source/FileIO/Eps/EpsText.h"

#include <algorithm>

namespace FileFormatAI {

namespace {
bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsSmall(char c) { return c >= 'a' && c <= 'z'; }
bool IsLetter(char c) { return IsSmall(c) || (c >= 'A' && c <= 'Z') || c == '_'; }
} // namespace

bool LineSource::get_line(std::string_view& line) {
    constexpr size_t kLongest = 249;
    if (rest.empty() || too_long) return false;
    line = rest.substr(0, rest.find_first_of(std::string_view("\r\n\0", 3)));
    rest.remove_prefix(line.size());
    // A return with a line feed goes as one ending. The last line may have none, hence the test
    // for an empty rest.
    if (!take(rest, "\r\n") && !rest.empty()) rest.remove_prefix(1);
    too_long = line.size() > kLongest;
    return !too_long;
}

void skwhit(std::string_view& text) {
    while (!text.empty() && static_cast<unsigned char>(text[0]) <= ' ')
        text.remove_prefix(1);
}

bool take(std::string_view& text, std::string_view prefix) {
    return text.starts_with(prefix) && (text.remove_prefix(prefix.size()), true);
}

std::string getid(std::string_view& text, bool upper) {
    std::string word;
    for (; !text.empty() && (IsLetter(text[0]) || (word.empty() ? text[0] == '*' : IsDigit(text[0])));
         text.remove_prefix(1))
        word += upper && IsSmall(text[0]) ? static_cast<char>(text[0] - 'a' + 'A') : text[0];
    return word;
}

// Digits after the fourth place are read and dropped; a fifth before the point gives nothing and
// leaves `text` as it was. Four digits keep the shifts within 32 bits. `-1.5` is 65536 + 327680 /
// 10 = 98304, negated.
std::optional<Fixed> getfixed(std::string_view& text) {
    constexpr int kMostDigits = 4;
    std::string_view rest = text;
    const auto digits = [&](int32_t& value, int32_t& power) {
        int count = 0;
        for (; !rest.empty() && IsDigit(rest[0]); rest.remove_prefix(1))
            if (++count <= kMostDigits) value = value * 10 + rest[0] - '0', power *= 10;
        return count;
    };
    const bool negative = take(rest, "-");
    int32_t whole = 0, unused = 1, fraction = 0, divisor = 1;
    const int before = digits(whole, unused), after = take(rest, ".") ? digits(fraction, divisor) : 0;
    if (before > kMostDigits || before + after == 0) return {};
    text = rest;
    const Fixed value = (whole << 16) + (fraction << 16) / divisor;
    return negative ? -value : value;
}

std::vector<Fixed> get_numbers(std::string_view& text) {
    std::vector<Fixed> numbers;
    for (skwhit(text); const std::optional<Fixed> number = getfixed(text); skwhit(text))
        numbers.push_back(*number);
    return numbers;
}

} // namespace FileFormatAI
