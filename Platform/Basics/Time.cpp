/*
 * Gives the time in two forms: a steady count for measuring intervals, and a date as seconds since
 * 1904 in local time. Both ask the replacement clock first if one is set, so tick counts and dates
 * switch over together. The present date passes through SecondsSince1904, which adds the time zone
 * once; the conversions between seconds and DateTimeRec work on local time and know no zone.
 */
#include "Platform/Basics/Time.h"

#include <algorithm>
#include <chrono>
#include <ctime>

namespace {

// 66 years with 17 leap days are 24107 days of 86400 seconds.
constexpr int64_t kSecondsFrom1904To1970 = 2082844800;
ClockSource* replacement = nullptr;

int64_t UnixTimeNow() { return replacement ? replacement->UnixTime() : std::time(nullptr); }

} // namespace

void SetClockSource(ClockSource* source) { replacement = source; }

double SecondsSinceStart() {
    if (replacement) return replacement->SecondsSinceStart();
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

uint32_t TickCount() { return TicksFromSeconds(SecondsSinceStart()); }

uint32_t SecondsSince1904(int64_t unixTime) {
    const time_t moment = unixTime;
    tm local{};
    // The offset is the one in force at that moment, so dates in summer and winter may shift by
    // different amounts.
    localtime_r(&moment, &local);
    return static_cast<uint32_t>(
        std::clamp<int64_t>(unixTime + local.tm_gmtoff + kSecondsFrom1904To1970, 1, UINT32_MAX));
}

void GetDateTime(uint32_t* seconds) { *seconds = SecondsSince1904(UnixTimeNow()); }

void GetTime(DateTimeRec* now) {
    uint32_t seconds;
    GetDateTime(&seconds);
    SecondsToDate(seconds, now);
}

void DateToSeconds(const DateTimeRec* date, uint32_t* seconds) {
    using namespace std::chrono;
    const int month = date->month - 1; // months and days beyond their range run on into the next
    // The year follows the month, rounded down: month 14 becomes February of the next year, month
    // 0 December of the year before.
    const int year = date->year + (month >= 0 ? month / 12 : (month - 11) / 12);
    const auto first = sys_days(std::chrono::year(year) / (((month % 12) + 12) % 12 + 1) / 1);
    const int64_t days = first.time_since_epoch().count() + date->day - 1;
    const int64_t unixTime = ((days * 24 + date->hour) * 60 + date->minute) * 60 + date->second;
    *seconds = static_cast<uint32_t>(std::clamp<int64_t>(unixTime + kSecondsFrom1904To1970, 0, UINT32_MAX));
}

void SecondsToDate(uint32_t seconds, DateTimeRec* date) {
    using namespace std::chrono;
    const int64_t unixTime = int64_t{seconds} - kSecondsFrom1904To1970;
    // Rounding down keeps the rest positive before 1970: one second before it is day -1 with 86399
    // seconds, so 23:59:59.
    const auto day = floor<days>(sys_seconds(std::chrono::seconds(unixTime)));
    const year_month_day ymd(day);
    const auto rest = static_cast<int32_t>(unixTime - int64_t{day.time_since_epoch().count()} * 86400);
    date->year = static_cast<int16_t>(static_cast<int>(ymd.year()));
    date->month = static_cast<int16_t>(static_cast<unsigned>(ymd.month()));
    date->day = static_cast<int16_t>(static_cast<unsigned>(ymd.day()));
    date->hour = static_cast<int16_t>(rest / 3600);
    date->minute = static_cast<int16_t>(rest / 60 % 60);
    date->second = static_cast<int16_t>(rest % 60);
    date->dayOfWeek = static_cast<int16_t>(weekday(day).c_encoding() + 1);
}
