// Numbers in the text fields of dialogs: reading them with the user's decimal separator and a check of their range,
// writing them, lengths in the user's units, and the arrow keys that step a value.
#pragma once

#include "Platform/Dialogs/Dialogs.h"

#include <vector>

// --- Lengths. The units are those of LengthUnits.h, percent that of the reference; the resolution is in pixels per
// inch.

double pixels2units(double pixels, int16_t unit, double resolution, double reference);
double units2pixels(double value, int16_t unit, double resolution, double reference);

// --- Reading. False leaves the number as it was, after a message about what is wrong. With a minimum above the maximum
// every number is fine and nothing is said.

bool GetDoubleFromString(const unsigned char* text, double* value, double minimum, double maximum, bool alert);
bool GetDoubleIText(Handle item, double* value, double minimum, double maximum, bool alert);
bool GetLongIText(Handle item, int32_t* value, int32_t minimum, int32_t maximum);
bool GetShortIText(Handle item, int16_t* value, int16_t minimum, int16_t maximum);
double QGetDoubleIText(Handle item); // whatever it holds; 0 for what is no number
// The same for a length. Pixels are whole, so that "1,200" of them are a thousand and more.
double QGetLengthIText(Handle item, int16_t unit);

// --- Writing

void PutDoubleIText(Handle item, double value); // one decimal
void PutDoubleITextPrec(Handle item, double value, int16_t decimals);
void PutTrimmedIText(Handle item, double value, int16_t decimals); // at most so many, and no zeros at their end
void PutLongIText(Handle item, int32_t value);
inline void PutShortIText(Handle item, int16_t value) { PutLongIText(item, value); }
// A length: whole pixels, or up to three decimals.
void PutDoubleUText(Handle item, double value, int16_t unit);

// A text item's handle, for the calls above.
Handle ItemText(DialogRef dialog, int16_t item);

// Only what numbers are written with can be typed into the item.
void RefuseLetters(DialogRef dialog, int16_t item);

// Lets the up and down arrow keys step numbers of a dialog within their ranges.
class EditControlHelper {
public:
    explicit EditControlHelper(DialogRef dialog) : dialog(dialog) {}

    void TrapUpDownArrow(int16_t item, int32_t minimum, int32_t maximum, int32_t step);
    // Range and step are in pixels when the field shows a length: `unit` and `resolution` say how at that moment.
    void TrapUpDownArrow(int16_t item, double minimum, double maximum, double step, const int16_t* unit = nullptr,
                         const double* resolution = nullptr);
    // For the event that hit an item; true when it stepped the number.
    bool HandleEvent(int16_t item, const EventRecord& event);

private:
    struct Field {
        int16_t item;
        bool whole;
        double minimum, maximum, step;
        const int16_t* unit;
        const double* resolution;
    };

    DialogRef dialog;
    std::vector<Field> fields;
};
