// Scripts as text: one line for each token, begun by its keyword. Handlers parse their line with the functions below.
// Each works on a cursor into the line, which ends with a carriage return, and moves it behind what it read.
#pragma once

#include "Platform/Basics/Time.h"
#include "Platform/Basics/Types.h"

struct session_channel;

// Records a text file into an open session. A line that can't be read is reported and ends the reading with false; the
// session is then to be dropped.
bool text_file_to_session(session_channel* session, const char* path);

// What went wrong in the present line: an entry of string list 10. Handlers that find errors of their own set it.
enum TextError : int16_t {
    kTextNoWord = 1,
    kTextUnknownKeyword = 2,
    kTextNumberMissing = 6,
    kTextNotANumber = 7,
    kTextStringMissing = 8,
    kTextStringNotClosed = 9,
    kTextAfterEnd = 12,
    kTextNegativePercent = 13,
    kTextNotChecked = 14,
    kTextKeywordMissing = 17,
    kTextOtherWord = 18,
    kTextFileEnded = 19,
    kTextOtherContinuation = 20,
    kTextNoMemory = 21,
    kTextBadHex = 22,
    kTextNoFile = 23
};
extern int16_t err_code;
extern bool err_abort;
void text_error(int16_t code); // sets both

// Values after their keyword (a null keyword: the value alone), brought into their range unless min is above max.
bool kw_short(char** cursor, const char* keyword, int16_t* out, int16_t min, int16_t max);
bool kw_long(char** cursor, const char* keyword, int32_t* out, int32_t min, int32_t max);
bool kw_fixed(char** cursor, const char* keyword, Fixed* out, double min, double max);
bool kw_double(char** cursor, const char* keyword, double* out, double min, double max);
bool kw_float(char** cursor, const char* keyword, float* out, float min, float max);
bool input_qstring(char** cursor, unsigned char* out); // in double quotes; gives a Str255
bool kw_next(char** cursor, const char* keyword);      // which must come next
bool kw_optional(char** cursor, const char* keyword);  // which may
bool assure_eol(char** cursor);

// The whole rest of a parameter's line, recorded as a change of that parameter. The first four types are long values,
// the others short ones.
enum SliderParameterType : int16_t { kPercent = 1, kDegrees = 2, kReal = 3, kInteger = 4, kChecked = 5, kNumber = 6 };
void input_long_parameter(session_channel* session, char* line, int16_t parameter, int16_t type);
void input_short_parameter(session_channel* session, char* line, int16_t parameter);
void input_checkbox(session_channel* session, char* line, int16_t parameter);

// "date 12/26/2026 time 09:35", as the user writes them; what is missing or can't be read is taken from the clock.
bool string2DTR(char** cursor, DateTimeRec* out);

// A command may go on on further lines, each begun by a keyword. The cursor moves into the line, which lasts until the
// next one is read.
bool continuation_line(char** cursor, const char* keyword);
bool gethexbyte(char** cursor, uint8_t* out);

// Below the keywords. These report no errors and don't skip blanks.
void skwhit(char** cursor);
bool skip_through_eol(char** cursor);
bool getid(char** cursor, char* out, bool upper); // up to 62 characters and a zero
bool getqstring(char** cursor, char* out);        // up to 255 characters and a zero
bool getshort(char** cursor, int16_t* out);
bool getlong(char** cursor, int32_t* out); // also 0x hexadecimal and 0 octal
bool getdouble(char** cursor, double* out);
bool getfloat(char** cursor, float* out);
int16_t btod(const char* text, int32_t length, double* out); // how many characters it took
