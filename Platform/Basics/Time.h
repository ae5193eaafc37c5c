// The program's clocks. One counter of 1/60 s stamps events, pen samples and undo steps alike.
#pragma once

#include "Platform/Basics/Types.h"

uint32_t TickCount();       // since start-up; may wrap, so compare differences
double SecondsSinceStart(); // the same clock
constexpr uint32_t TicksFromSeconds(double seconds) {
    return static_cast<uint32_t>(static_cast<uint64_t>(seconds * 60));
}

struct DateTimeRec {
    int16_t year = 0;
    int16_t month = 0;
    int16_t day = 0;
    int16_t hour = 0;
    int16_t minute = 0;
    int16_t second = 0;
    int16_t dayOfWeek = 0; // 1 = Sunday
};
void GetDateTime(uint32_t* seconds); // since 1904, local time; never 0
void GetTime(DateTimeRec* now);
void DateToSeconds(const DateTimeRec* date, uint32_t* seconds);
void SecondsToDate(uint32_t seconds, DateTimeRec* date);
uint32_t SecondsSince1904(int64_t unixTime); // of a file's date; stops at both ends of the range

// The stage puts its own clock in place of the machine's, so that runs are quick and repeatable.
class ClockSource {
public:
    virtual ~ClockSource() = default;
    virtual double SecondsSinceStart() = 0;
    virtual int64_t UnixTime() = 0;
};
void SetClockSource(ClockSource* source); // null: the machine's clock; the caller keeps it alive
