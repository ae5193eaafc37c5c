/*
 * Reads a script written as text and turns it into a session's tokens, line by line.
 * text_file_to_session resets the shared state and opens the file; read_lines fetches each line,
 * and read_token_line looks up its first word and hands the rest to that keyword's handler in
 * parse mode. Handlers take values off the line through a cursor, and may fetch further lines from
 * the same stream. Errors travel in err_code and err_abort, beside the results, and are shown once
 * after the reading has stopped. The stream, the line number and the error words are file-wide, so
 * one reading goes on at a time.
 */
#include "Source/Scripting/TextReader.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenRegistry.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <fstream>
#include <string>
#include <unordered_map>

int16_t err_code = 0;
bool err_abort = false;

namespace {

constexpr char kLineEnd = '\r';
constexpr int kLongestLine = 1024; // with up to three names or a path
constexpr size_t kLongestWord = 62;
constexpr double kRadianInDegrees = 3754925.0; // 16.16

// The reading that is going on.
std::istream* source = nullptr;
// Raised before each attempt to read, for further lines as well, so that an error names the line
// where it was found, counted from 1.
int32_t line_number = 0;
std::string expected_word, found_word;
// Apart from the buffer in read_lines, so a further line doesn't overwrite the one that its
// command began on.
char further_line[kLongestLine + 1];

// Tabs and line feeds count as blank. The zero behind a line doesn't, so skipping blanks can't run
// past the end of the text.
bool is_blank(char c) { return c != kLineEnd && c > 0 && c <= ' '; }
bool is_digit(char c) { return c >= '0' && c <= '9'; }
bool is_letter(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_'; }

bool fail(int16_t code) {
    text_error(code);
    return false;
}
// The words are copied, because the buffers they come from are gone by the time show_error uses
// them.
bool fail(int16_t code, const char* expected, const char* found = "") {
    expected_word = expected;
    found_word = found;
    return fail(code);
}

// A value behind its keyword, if it has one.
template <typename T>
bool keyword_value(char** cursor, const char* keyword, bool (*read)(char**, T*), T* out) {
    // A null keyword means that the caller has already read it, or that the value stands alone.
    if (keyword && !kw_next(cursor, keyword)) return false;
    skwhit(cursor);
    if (**cursor == kLineEnd) return fail(kTextNumberMissing);
    if (!read(cursor, out)) return fail(kTextNotANumber);
    skwhit(cursor);
    return true;
}

// Numbers outside the range are moved to its nearest end and not reported: with 0 to 255, 300
// becomes 255. A min above max turns the limits off.
template <typename T>
bool keyword_value(char** cursor, const char* keyword, bool (*read)(char**, T*), T* out, T min, T max) {
    if (!keyword_value(cursor, keyword, read, out)) return false;
    if (min <= max) *out = std::clamp(*out, min, max);
    return true;
}

// To the nearest on both sides of 0, so that a number that was printed comes back as it was.
Fixed to_fixed(double value) { return Truncate(value * kFixedOne + (value < 0 ? -0.5 : 0.5)); }

// A line ends with a carriage return, whatever ends it in the file. One that is too long is cut and has none; the rest
// follows as a line of its own. Text behind the last line end is no line.
bool read_line(char* buffer) {
    // The buffer needs kLongestLine + 1 bytes, one of them for the zero. A line of 1500 characters
    // comes as 1024 without a carriage return, then as 476 with one.
    int length = 0;
    bool ended = false;
    for (int c; length < kLongestLine && !ended && (c = source->get()) != EOF;) {
        ended = c == '\n' || c == '\r';
        // A carriage return and line feed together are one line end; otherwise each such pair
        // would add an empty line and the line numbers in messages would be wrong.
        if (c == '\r' && source->peek() == '\n') source->get();
        buffer[length++] = ended ? kLineEnd : static_cast<char>(c);
    }
    buffer[length] = 0;
    // At the end of the file both are false, which is how read_lines learns that it is done.
    return ended || length == kLongestLine;
}

} // namespace

// A later error replaces an earlier one. err_abort stays set until the next reading begins, except
// where string2DTR puts it back, so failures inside functions without a result are still noticed.
void text_error(int16_t code) {
    err_code = code;
    err_abort = true;
}

// --- Words and strings

void skwhit(char** cursor) {
    while (is_blank(**cursor))
        ++*cursor;
}

bool skip_through_eol(char** cursor) {
    while (**cursor != kLineEnd && **cursor != 0)
        ++*cursor;
    // Stops on the line end and not behind it, so assure_eol still succeeds afterwards. False
    // means that the line was cut and has none.
    return **cursor == kLineEnd;
}

bool getid(char** cursor, char* out, bool upper) {
    const char* from = *cursor;
    if (!is_letter(*from)) return false;
    const char* to = from;
    while (is_letter(*to) || is_digit(*to))
        ++to;
    *cursor += to - from;
    // Only the copy is cut to 62 characters; the cursor has moved behind the whole word, so its
    // tail isn't taken for the next one.
    to = std::min(to, from + kLongestWord);
    out = std::transform(from, to, out, [upper](char c) {
        return upper && c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
    });
    *out = 0;
    return true;
}

bool getqstring(char** cursor, char* out) {
    if (**cursor != '"') return false;
    const char* from = *cursor + 1;
    // Also stops at the zero, so an unclosed string can't lead out of the buffer. The cursor moves
    // only on success, and "" gives an empty string.
    const char* to = from + std::strcspn(from, "\"\r");
    if (*to != '"' || to - from > UINT8_MAX) return false;
    *std::copy(from, to, out) = 0;
    *cursor += to - *cursor + 1;
    return true;
}

bool gethexbyte(char** cursor, uint8_t* out) {
    const char* digits = *cursor;
    unsigned value = 0;
    // Exactly two hexadecimal digits must be there: "7F" gives 127, while "7 " fails. The test of
    // the first character comes before the range of two, which would otherwise reach beyond the
    // zero at the end.
    if (!digits[0] || std::from_chars(digits, digits + 2, value, 16).ptr != digits + 2) return false;
    *out = static_cast<uint8_t>(value);
    *cursor += 2;
    return true;
}

// --- Numbers

bool getshort(char** cursor, int16_t* out) {
    const char* at = *cursor;
    const bool negative = *at == '-';
    if (negative) ++at;
    if (!is_digit(*at)) return false;
    // Unsigned, so that overflow is defined: 65535 is read as -1. This happens before a caller
    // applies its range.
    uint16_t value = 0; // wraps
    for (; is_digit(*at); ++at)
        value = static_cast<uint16_t>(value * 10 + (*at - '0'));
    *out = static_cast<int16_t>(negative ? -value : value);
    *cursor += at - *cursor;
    return true;
}

bool getlong(char** cursor, int32_t* out) {
    const char* at = *cursor;
    const bool negative = *at == '-';
    if (negative) ++at;
    if (!is_digit(*at)) return false;
    uint32_t base = 10;
    // The prefix chooses the base: "0x1F" is 31, "010" is 8, and a single "0" stays decimal.
    if (at[0] == '0' && (at[1] == 'x' || at[1] == 'X')) {
        base = 16;
        at += 2;
    } else if (at[0] == '0' && is_digit(at[1])) {
        base = 8;
    }
    // Gives 16 for what is no digit, which is below none of the bases and so ends the loop. In
    // base 8 or 10 a letter ends it the same way.
    const auto digit = [](char c) -> uint32_t {
        if (is_digit(c)) return static_cast<uint32_t>(c - '0');
        if (c >= 'a' && c <= 'f') return static_cast<uint32_t>(c - 'a' + 10);
        return c >= 'A' && c <= 'F' ? static_cast<uint32_t>(c - 'A' + 10) : 16;
    };
    uint32_t value = 0; // wraps
    for (; digit(*at) < base; ++at)
        value = value * base + digit(*at);
    *out = static_cast<int32_t>(negative ? -value : value);
    *cursor += at - *cursor;
    return true;
}

// The result counts leading blanks and the sign too, so the caller can add it to its cursor. It is
// 0 when no number is there, and *out is 0 then.
int16_t btod(const char* text, int32_t length, double* out) {
    *out = 0;
    const char* at = text;
    const char* end = text + length;
    while (at < end && is_blank(*at))
        ++at;
    const bool negative = at < end && *at == '-';
    if (at < end && (*at == '-' || *at == '+')) ++at;
    // from_chars would also take "inf" and "nan", and a second minus sign; asking for a digit, or
    // a point with a digit behind it, keeps these out. The sign was handled before because
    // from_chars takes no plus.
    if (at == end || !(is_digit(*at) || (*at == '.' && at + 1 < end && is_digit(at[1])))) return 0;
    const auto [behind, error] = std::from_chars(at, end, *out);
    // A number too large or too small for a double counts as 0, but its characters are still
    // taken, so parsing goes on behind it.
    if (error != std::errc()) *out = 0;
    if (negative) *out = -*out;
    return static_cast<int16_t>(behind - text);
}

bool getdouble(char** cursor, double* out) {
    const int16_t length = btod(*cursor, static_cast<int32_t>(std::strlen(*cursor)), out);
    *cursor += length;
    return length > 0;
}

bool getfloat(char** cursor, float* out) {
    double value = 0;
    if (!getdouble(cursor, &value)) return false;
    // Limited first, because converting a double beyond the range of float is undefined. 1e39
    // becomes the largest float.
    constexpr double kLargest = std::numeric_limits<float>::max();
    *out = static_cast<float>(std::clamp(value, -kLargest, kLargest));
    return true;
}

// --- Keywords and their values

bool kw_optional(char** cursor, const char* keyword) {
    skwhit(cursor);
    // False alone means that the keyword isn't there. Only when err_abort is set too was there
    // something that is no word, so callers have to look at both.
    if (**cursor == kLineEnd) return false;
    char* const start = *cursor;
    char word[kLongestWord + 1];
    if (!getid(cursor, word, false)) return fail(kTextKeywordMissing, keyword);
    // Another word may belong to the next optional value, so the cursor goes back to its
    // beginning.
    if (std::strcmp(word, keyword) != 0) {
        *cursor = start;
        return false;
    }
    skwhit(cursor);
    return true;
}

// Case matters. At the end of the line no word is found, and the keyword is reported as missing.
bool kw_next(char** cursor, const char* keyword) {
    skwhit(cursor);
    char word[kLongestWord + 1];
    if (!getid(cursor, word, false)) return fail(kTextKeywordMissing, keyword);
    if (std::strcmp(word, keyword) != 0) return fail(kTextOtherWord, keyword, word);
    skwhit(cursor);
    return true;
}

bool assure_eol(char** cursor) {
    skwhit(cursor);
    // A line that was cut at 1024 characters ends with the zero instead and fails here.
    return **cursor == kLineEnd || fail(kTextAfterEnd);
}

bool kw_short(char** cursor, const char* keyword, int16_t* out, int16_t min, int16_t max) {
    return keyword_value(cursor, keyword, getshort, out, min, max);
}
bool kw_long(char** cursor, const char* keyword, int32_t* out, int32_t min, int32_t max) {
    return keyword_value(cursor, keyword, getlong, out, min, max);
}
bool kw_double(char** cursor, const char* keyword, double* out, double min, double max) {
    return keyword_value(cursor, keyword, getdouble, out, min, max);
}
bool kw_float(char** cursor, const char* keyword, float* out, float min, float max) {
    return keyword_value(cursor, keyword, getfloat, out, min, max);
}
bool kw_fixed(char** cursor, const char* keyword, Fixed* out, double min, double max) {
    double value = 0;
    if (!keyword_value(cursor, keyword, getdouble, &value)) return false;
    *out = to_fixed(value);
    // The limits are rounded as the value was, so a number equal to a limit stays exactly on it.
    if (min <= max) *out = std::clamp(*out, to_fixed(min), to_fixed(max));
    return true;
}

bool input_qstring(char** cursor, unsigned char* out) {
    skwhit(cursor);
    if (**cursor == kLineEnd) return fail(kTextStringMissing);
    char text[UINT8_MAX + 1];
    // This one code covers a missing opening mark, a missing closing one and a text of more than
    // 255 characters.
    if (!getqstring(cursor, text)) return fail(kTextStringNotClosed);
    c2pstrcpy(out, text);
    skwhit(cursor);
    return true;
}

// --- Whole lines of parameters

void input_long_parameter(session_channel* session, char* line, int16_t parameter, int16_t type) {
    // Every type ends as a 16.16 number in value; output_slider_change does the reverse.
    int16_t whole = 0;
    int32_t value = 0;
    double number = 0;
    const auto read = [&] {
        switch (type) {
        case kPercent:
            if (!keyword_value(&line, nullptr, getshort, &whole) || !kw_next(&line, "percent")) return false;
            if (whole < 0) return fail(kTextNegativePercent);
            // "50 percent" becomes 0.5, stored as 32768.
            value = to_fixed(whole / 100.0);
            return true;
        case kDegrees:
            if (!keyword_value(&line, nullptr, getshort, &whole) || !kw_next(&line, "degrees")) return false;
            // Degrees become radians. The divisor is itself 16.16, so the factor is 65536 twice:
            // 180 gives 205888, which is about 3.1416 in 16.16.
            value = Truncate(whole * 0x1p32 / kRadianInDegrees);
            return true;
        case kReal:
            if (!keyword_value(&line, nullptr, getdouble, &number)) return false;
            value = to_fixed(number);
            return true;
        default:
            if (!keyword_value(&line, nullptr, getlong, &value)) return false;
            // The whole number goes to the upper half: 3 becomes 196608. The shift is done
            // unsigned so that negative numbers are shifted without undefined behaviour.
            value = static_cast<int32_t>(static_cast<uint32_t>(value) << 16);
            return true;
        }
    };
    // The rest of the line is checked before anything is recorded, so a bad line leaves no change
    // in the session.
    if (read() && assure_eol(&line)) rec_long_parameter_change_direct(session, parameter, value);
}

void input_short_parameter(session_channel* session, char* line, int16_t parameter) {
    int16_t value = 0;
    skwhit(&line);
    if (!getshort(&line, &value)) return text_error(kTextNotANumber);
    if (assure_eol(&line)) rec_short_parameter_change_direct(session, parameter, value);
}

void input_checkbox(session_channel* session, char* line, int16_t parameter) {
    char word[kLongestWord + 1];
    skwhit(&line);
    const bool found = getid(&line, word, false);
    const bool checked = found && std::strcmp(word, "checked") == 0;
    // Only these two words are taken, in small letters. They are recorded as 1 and 0.
    if (!checked && !(found && std::strcmp(word, "unchecked") == 0)) return text_error(kTextNotChecked);
    if (assure_eol(&line)) rec_short_parameter_change_direct(session, parameter, checked);
}

bool string2DTR(char** cursor, DateTimeRec* out) {
    if (!kw_next(cursor, "date")) return false;
    // The clock fills all fields first, and each part that can be read replaces its own. Only a
    // missing "date" makes the result false.
    GetTime(out);
    DateCacheRecord cache;
    LongDateRec read;
    int32_t used = 0;
    const auto rest = [cursor] { return static_cast<int32_t>(std::strlen(*cursor)); };
    if (!(StringToDate(*cursor, rest(), &cache, &used, &read) & kDateNotFound)) {
        out->year = read.year, out->month = read.month, out->day = read.day;
        *cursor += used;
    }
    // kw_optional reports an error when no word follows, as after a date that couldn't be read.
    // Here the clock's time is good enough, so the error state is kept and put back.
    const bool failed = err_abort;
    const int16_t code = err_code;
    if (kw_optional(cursor, "time")) {
        if (!(StringToTime(*cursor, rest(), &cache, &used, &read) & kDateNotFound))
            out->hour = read.hour, out->minute = read.minute, out->second = read.second;
    } else {
        err_abort = failed;
        err_code = code;
    }
    uint32_t seconds = 0;
    DateToSeconds(out, &seconds);
    SecondsToDate(seconds, out); // finds the day of the week
    // The cursor isn't moved behind the time, so the rest of the line is dropped; nothing else can
    // follow a date on its line.
    skip_through_eol(cursor);
    return true;
}

// --- Further lines

bool continuation_line(char** cursor, const char* keyword) {
    // There is a stream only while text_file_to_session runs. The new line replaces the previous
    // further line, so pointers into that one end here.
    if (!source) return fail(kTextNoFile);
    ++line_number;
    if (!read_line(further_line)) return fail(kTextFileEnded);
    *cursor = further_line;
    skwhit(cursor);
    char word[kLongestWord + 1];
    if (!getid(cursor, word, false)) return fail(kTextNoWord);
    if (std::strcmp(word, keyword) != 0) return fail(kTextOtherContinuation, keyword, word);
    skwhit(cursor);
    return true;
}

// --- Files

namespace {

constexpr int16_t kErrorTexts = 10;
constexpr int16_t kErrorAlert = 129;
constexpr int16_t kReadingTitle = 242; // of string list 1

using KeywordTable = std::unordered_map<std::string_view, const keyword_entry*>;

// Of two entries with one keyword the first is found.
KeywordTable all_keywords() {
    // The table holds views and pointers into the registry's entries, which must stay in place
    // while it is used.
    KeywordTable table;
    for (const keyword_entry& entry : registered_keywords())
        table.emplace(entry.keyword, &entry);
    return table;
}

bool read_token_line(const KeywordTable& keywords, session_channel* session, char* cursor) {
    skwhit(&cursor);
    if (*cursor == kLineEnd) return true;
    const char* const word = cursor; // one keyword begins with a digit
    while (is_letter(*cursor) || is_digit(*cursor))
        ++cursor;
    const auto found = keywords.find(std::string_view(word, cursor));
    // A word that begins with a digit is looked up like the others, but when it is unknown the
    // message says that no word was found.
    if (found == keywords.end()) return fail(is_letter(*word) ? kTextUnknownKeyword : kTextNoWord);
    const keyword_entry& entry = *found->second;
    // The handler gets the cursor directly behind the keyword, blanks not skipped. err_abort is
    // asked as well, since a handler may return true after a function without a result has failed.
    return entry.handler && entry.handler(kParseMode, session, nullptr, &cursor, entry.alternate) && !err_abort;
}

void show_error() {
    Str255 message, line;
    GetIndString(message, kErrorTexts, err_code);
    NumToString(line_number, line);
    ParamText(message, line, PStr(expected_word), PStr(found_word));
    stop_alrt(kErrorAlert);
}

bool read_lines(session_channel* session, double size) {
    const ProgressScope progress(kReadingTitle);
    const KeywordTable keywords = all_keywords();
    for (char line[kLongestLine + 1];;) {
        ++line_number;
        if (!read_line(line)) return true;
        // A nonzero answer stops the reading. No error code is set then, so no alert appears.
        if (wk_fraction(static_cast<double>(source->tellg()) / size, true)) return false;
        if (!read_token_line(keywords, session, line)) return false;
    }
}

} // namespace

bool text_file_to_session(session_channel* session, const char* path) {
    // Binary, so that read_line sees the line ends as they are and positions match the size in
    // bytes.
    std::ifstream file(path, std::ios::binary);
    // Also fails when the file couldn't be opened; the result is then false without an alert.
    if (!file.seekg(0, std::ios::end)) return false;
    const auto size = static_cast<double>(file.tellg());
    file.seekg(0);
    source = &file;
    line_number = 0;
    err_code = 0;
    err_abort = false;
    expected_word.clear();
    found_word.clear();
    const bool read = read_lines(session, size);
    // The stream is local to this function. Cleared, it makes a later continuation_line fail with
    // kTextNoFile and not use a stream that is gone.
    source = nullptr;
    // Without a code there is nothing to say: the reading was stopped, or a handler refused
    // without a reason. is_from_newer gives its own message, which takes the place of this one.
    if (!read && err_code > 0 && !is_from_newer(*session)) show_error();
    return read;
}
