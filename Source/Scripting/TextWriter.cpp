/*
 * Writes a session as script text by walking its tokens and calling each one's handler in print
 * mode. session_to_text_file sets the output file that the other functions here write to, so
 * handlers can print only after it has done so. The parameter lines and the date strings are made
 * in the form that the text reader takes back.
 */
#include "Source/Scripting/TextWriter.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Scripting/ScriptStore.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/Vocabulary.h"

#include <cstdarg>
#include <memory>
#include <string>

namespace {

constexpr int16_t kWritingTitle = 241;         // of string list 1
constexpr double kRadianInDegrees = 3754925.0; // 16.16

// Borrowed from the caller, who also closes it.
FILE* output = nullptr;

} // namespace

// Not used as a format, so percent signs in a script's texts come out unchanged.
void script_output(const char* text) { std::fputs(text, output); }

std::string quoted(std::string text) {
    // The reader ends a string at the first quotation mark, so one left inside would cut the text
    // there.
    std::ranges::replace(text, '"', '\'');
    return '"' + text + '"';
}

void output_slider_change(const char* label, int32_t value, int16_t type) {
    switch (type) {
    case kPercent:
        // In 64 bits, because a hundredfold 16.16 number overflows 32 bits from 327.68 on. 32768
        // becomes 3276800, which is 50.
        std::fprintf(output, "%s %d percent\n", label, nearest_whole(int64_t{value} * 100));
        return;
    case kDegrees:
        // Radians to degrees: 205888 gives 11796478, just below 180 in 16.16, and the rounding
        // makes it 180 again.
        std::fprintf(output, "%s %d degrees\n", label,
                     nearest_whole(Truncate<int64_t>(value * kRadianInDegrees / kFixedOne)));
        return;
    case kReal:
        // Five decimals are enough to get the same number back: the smallest step, 1/65536, prints
        // as 0.00002 and is read as 1 again.
        std::fprintf(output, "%s %10.5f\n", label, value / double{kFixedOne});
        return;
    case kInteger:
        std::fprintf(output, "%s %d\n", label, nearest_whole(value));
        return;
    default:
        return;
    }
}

void output_check_box(const char* label, int16_t value) {
    std::fprintf(output, "%s %s\n", label, value ? "checked" : "unchecked");
}

void output_popup(const char* label, int16_t item) { std::fprintf(output, "%s %d\n", label, item); }

void DTR2string(const DateTimeRec& time, unsigned char* out) {
    uint32_t seconds = 0;
    DateToSeconds(&time, &seconds);
    Str255 date, clock;
    DateString(seconds, abbrevDate, date, nullptr);
    TimeString(seconds, false, clock, nullptr);
    SetPascal(out, "date " + std::string(TextOf(date)) + " time " + std::string(TextOf(clock)));
}

bool session_to_text_file(session_channel& session, FILE* file) {
    output = file;
    const double size = get_session_size(session);
    const ProgressScope progress(kWritingTitle);
    double done = 0;
    bool whole = true;
    for (token_header header; whole && read_header(&session, &header); done += header.length) {
        wk_fraction(done / size, false);
        script_handler* handler = handler_of(header);
        // A token without a handler ends the writing. The lines before it stay in the file.
        whole = handler && handler(kPrintMode, &session, &header, nullptr, false);
    }
    return whole;
}

void script_printf(const char* format, ...) {
    // Holds 1023 characters; a longer line is cut and loses its line end too.
    char line[1024];
    va_list values;
    va_start(values, format);
    std::vsnprintf(line, sizeof line, format, values);
    va_end(values);
    script_output(line);
}
