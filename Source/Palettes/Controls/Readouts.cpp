// The forms in which sliders and fields show their values, and the way back from what is typed.
#include "Platform/Basics/Text.h"
#include "Source/Core/Utilities.h"
#include "Source/Palettes/Controls/Sliders.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double kOne = kFixedOne;

void Print(unsigned char* text, const char* format, double number) {
    char printed[64];
    std::snprintf(printed, sizeof printed, format, number);
    fix_decimal(printed);
    SetPascal(text, printed);
}

// Takes radians in Fixed. 3754925 is 180/π in Fixed, so a value of 65536 becomes 3754925, shown as
// 57°. The product needs 64 bits: for π it is already far above what 32 can hold.
void angle_report_proc(int32_t value, unsigned char* text, bool withUnit) {
    PascalFromUTF8(text, std::to_string(nearest_whole(int64_t{value} * 3754925 / 65536)) + (withUnit ? "°" : ""));
}
// A page is turned by less than a degree, too.
void direction_report_proc(int32_t value, unsigned char* text, bool withUnit) {
    constexpr double kDegrees = 180 / std::numbers::pi;
    const double tenths = std::round(value / kOne * kDegrees * 10);
    // Whole degrees go the other way so that they show no ".0": a value of 572 gives 5 tenths and
    // "0.5°", while 51472 gives 450 tenths and "45°".
    if (std::fmod(tenths, 10) == 0) return angle_report_proc(value, text, withUnit);
    Print(text, "%.1f", tenths / 10);
    if (withUnit) PascalFromUTF8(text, std::string(TextOf(text)) + "°");
}
// The value is the logarithm of half the number shown, so 0 shows as 2.0; Logarithm(typed / 2) is
// the way back.
void exp_report_proc(int32_t value, unsigned char* text, bool) { Print(text, "%.1f", 2 * std::exp(value / kOne)); }
void int_report_proc(int32_t value, unsigned char* text, bool) { NumToString(nearest_whole(value), text); }
void resat_taper_report_proc(int32_t value, unsigned char* text, bool) {
    constexpr int32_t kEndless = 10 * kFixedOne;
    value < kEndless ? Print(text, "%.1f", std::exp(value / kOne)) : PascalFromUTF8(text, "never");
}
void exp_report_proc_2(int32_t value, unsigned char* text, bool) { Print(text, "%.2f", std::exp(value / kOne)); }
void radius_log_report_proc(int32_t value, unsigned char* text, bool withUnit) {
    trimmed_percent_report_proc(value - kFixedOne, text, withUnit);
}

Fixed Rounded(double number) {
    // Clamped before the cast, since casting a double that does not fit is undefined. A typed
    // 40000 is beyond Fixed and gives INT32_MAX.
    return static_cast<Fixed>(std::clamp(number * kOne + 0.5, double{INT32_MIN}, double{INT32_MAX}));
}
// Nothing has the logarithm of 0: it gives the lowest value there is.
Fixed Logarithm(double number) { return number > 0 ? Rounded(std::log(number)) : INT32_MIN; }

} // namespace

// The table is indexed by kind, so its order must be that of the Readout constants from Degrees to
// Direction. A kind outside that range has no procedure and gives null.
SliderReport sldr_reportproc_dispatcher(int16_t kind) {
    constexpr SliderReport kReports[] = {angle_report_proc,
                                         exp_report_proc,
                                         f41_report_proc,
                                         f42_report_proc,
                                         f43_report_proc,
                                         int_report_proc,
                                         trimmed_percent_report_proc,
                                         resat_taper_report_proc,
                                         exp_report_proc_2,
                                         radius_log_report_proc,
                                         integer_pixels_report_proc,
                                         direction_report_proc};
    return kind >= Readout::Degrees && kind <= Readout::Direction ? kReports[kind - Readout::Degrees] : nullptr;
}

// Undoes what the report procedures do. Whole numbers and percentages lose their fraction in a
// slider, so 12.7 counts as 12 there; the other kinds keep what was typed.
std::optional<Fixed> readout_to_value(int16_t kind, double typed, bool inSlider) {
    const double whole = inSlider ? std::trunc(typed) : typed;
    switch (kind) {
    case Readout::Degrees:
    case Readout::Direction:
        return Rounded(typed / 57.29577951308232);
    case Readout::Diameter:
        return Logarithm(typed / 2);
    case Readout::OneDecimal:
    case Readout::TwoDecimals:
    case Readout::ThreeDecimals:
        return Rounded(typed);
    case Readout::Whole:
    case Readout::Pixels:
        return Rounded(whole);
    case Readout::Percent:
        // Divided after the conversion to Fixed: 50 becomes 3276800 and then 32768, which is one
        // half. The clamp thus acts on the percentage, not on the result.
        return Rounded(whole) / 100;
    case Readout::Exponent:
    case Readout::FineExponent:
        return Logarithm(typed);
    case Readout::PercentAboveOne:
        // Puts back the one that radius_log_report_proc takes off, so 50 gives 98304, or 1.5.
        return Rounded(whole) / 100 + kFixedOne;
    }
    // For other kinds a slider gets no value, while elsewhere the number is taken as it is.
    return inSlider ? std::nullopt : std::optional(Rounded(typed));
}
