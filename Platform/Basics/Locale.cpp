// How the user writes numbers and dates.
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"

#include <array>
#include <charconv>
#include <clocale>
#include <langinfo.h>
#include <string>
#include <string_view>

namespace {

// The user's choices, while the program itself keeps to the plain "C" locale.
locale_t UserLocale() {
    static const locale_t user = [] {
        // The empty name takes the choice from the environment. This fails when that locale is not
        // installed, and "C" then stands in. The result is kept for the whole run, so a later
        // change of the environment has no effect.
        const locale_t chosen = newlocale(LC_NUMERIC_MASK | LC_TIME_MASK, "", nullptr);
        return chosen ? chosen : newlocale(LC_ALL_MASK, "C", nullptr);
    }();
    return user;
}

// "dmy", "mdy" or "ymd", and the sign between the numbers.
struct DateOrder {
    std::string fields;
    char separator = '/';
};

// Reduces the locale's date pattern to the order of its fields: "%d.%m.%Y" gives "dmy" and '.'. If
// several signs occur, the last one counts.
DateOrder UserDateOrder() {
    DateOrder order;
    const std::string format = nl_langinfo_l(D_FMT, UserLocale());
    for (size_t i = 0; i < format.size(); ++i) {
        if (format[i] != '%') {
            if (format[i] == '.' || format[i] == '-' || format[i] == '/') order.separator = format[i];
            continue;
        }
        // Flags may stand between the percent sign and its letter. Passing them here makes "%-d"
        // count as a day and keeps its '-' from being taken for the separator.
        while (i + 1 < format.size() && (format[i + 1] == '-' || format[i + 1] == 'E' || format[i + 1] == 'O'))
            ++i;
        switch (i + 1 < format.size() ? format[++i] : 0) {
        case 'd':
        case 'e':
            order.fields += 'd';
            break;
        case 'm':
        case 'b':
        case 'B':
            order.fields += 'm';
            break;
        case 'y':
        case 'Y':
            order.fields += 'y';
            break;
        // %F and %D each stand for a whole date, so they settle order and sign at once.
        case 'F':
            return {"ymd", '-'};
        case 'D':
            return {"mdy", '/'};
        default:
            break;
        }
    }
    // StringToDate reads three letters from the order, so a pattern with more or fewer gives way
    // to "mdy".
    if (order.fields.size() != 3) order.fields = "mdy";
    return order;
}

std::string TwoDigits(int number) { return (number < 10 ? "0" : "") + std::to_string(number); }

// Three numbers with one sign between each; `used` counts the text read.
int ReadNumbers(std::string_view text, std::string_view separators, std::array<int, 3>& numbers, int32_t* used) {
    // For blank text the search gives npos, which becomes the end of the text; no number is then
    // found and the count is 0.
    size_t at = std::min(text.find_first_not_of(' '), text.size());
    int count = 0;
    while (count < 3) {
        const char* begin = text.data() + at;
        const auto [end, error] = std::from_chars(begin, text.data() + text.size(), numbers[count]);
        // from_chars accepts a minus sign, so the second '-' in "5--3" would make a negative
        // number; reading stops there.
        if (error != std::errc() || numbers[count] < 0) break;
        ++count;
        at += static_cast<size_t>(end - begin);
        *used = static_cast<int32_t>(at);
        if (at >= text.size() || separators.find(text[at]) == std::string_view::npos) break;
        // The sign is passed without being counted in `used`: "12/5/" gives two numbers and 4
        // characters.
        ++at;
    }
    return count;
}

} // namespace

char DecimalSeparator() {
    static const char separator = [] {
        const char* sign = nl_langinfo_l(RADIXCHAR, UserLocale());
        // Callers get a single char, so any sign but comma or point, such as one of several bytes,
        // becomes a point.
        return sign[0] == ',' || sign[0] == '.' ? sign[0] : '.';
    }();
    return separator;
}

void DateString(uint32_t seconds, DateForm, unsigned char* out, Handle) {
    DateTimeRec date;
    SecondsToDate(seconds, &date);
    const DateOrder order = UserDateOrder();
    std::string text;
    for (const char field : order.fields) {
        if (!text.empty()) text += order.separator;
        // The year is written in full, day and month with two digits: 5 March 2024 is "05.03.2024"
        // for "dmy" and '.'.
        text += field == 'y' ? std::to_string(date.year) : TwoDigits(field == 'm' ? date.month : date.day);
    }
    SetPascal(out, text);
}

void TimeString(uint32_t seconds, Boolean wantSeconds, unsigned char* out, Handle) {
    DateTimeRec date;
    SecondsToDate(seconds, &date);
    std::string text = TwoDigits(date.hour) + ':' + TwoDigits(date.minute);
    if (wantSeconds) text += ':' + TwoDigits(date.second);
    SetPascal(out, text);
}

uint16_t StringToDate(const char* text, int32_t length, DateCacheRecord*, int32_t* used, LongDateRec* date) {
    std::array<int, 3> numbers{};
    *used = 0;
    if (ReadNumbers({text, static_cast<size_t>(length)}, "/.-", numbers, used) != 3) return kDateNotFound;
    // A first number above 31 can be neither day nor month, so "2024-03-05" is read year first
    // whatever the user's order is.
    const std::string order = numbers[0] > 31 ? "ymd" : UserDateOrder().fields;
    int year = 0, month = 0, day = 0;
    for (size_t i = 0; i < 3; ++i)
        (order[i] == 'y' ? year : order[i] == 'm' ? month : day) = numbers[i];
    // Two-digit years fall between 1950 and 2049: 49 becomes 2049 and 50 becomes 1950.
    if (year < 100) year += year < 50 ? 2000 : 1900;
    if (month < 1 || month > 12 || day < 1 || day > 31 || year > 9999) return kDateNotFound;
    // The record is written only after the checks, and its time fields are left alone, so
    // StringToDate and StringToTime can fill one record in turn.
    date->year = static_cast<int16_t>(year);
    date->month = static_cast<int16_t>(month);
    date->day = static_cast<int16_t>(day);
    return 0;
}

uint16_t StringToTime(const char* text, int32_t length, DateCacheRecord*, int32_t* used, LongDateRec* date) {
    std::array<int, 3> numbers{};
    *used = 0;
    // Hours and minutes suffice: "14:30" leaves the third number at its initial 0.
    if (ReadNumbers({text, static_cast<size_t>(length)}, ":.", numbers, used) < 2) return kDateNotFound;
    if (numbers[0] > 23 || numbers[1] > 59 || numbers[2] > 59) return kDateNotFound;
    date->hour = static_cast<int16_t>(numbers[0]);
    date->minute = static_cast<int16_t>(numbers[1]);
    date->second = static_cast<int16_t>(numbers[2]);
    return 0;
}
