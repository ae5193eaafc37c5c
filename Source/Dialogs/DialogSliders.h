// Horizontal sliders with a title on their left and a number on their right, in dialogs and palettes. Each shows and
// changes a value of the caller's.
#pragma once

#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Drawing/QuickDraw.h"

// Writes a value as text; the flag asks for a percent sign where the number has one.
using SliderReport = void (*)(int32_t value, unsigned char* text, bool percent_sign);
// Draws the title or the number of a slider whose window has a ground of its own. Answers the text's width; a null
// owner only asks for that.
using SliderBackground = int16_t (*)(void* owner, const Rect* area, bool draw, int16_t x, int16_t baseline,
                                     const unsigned char* text, uint32_t color);

inline constexpr int16_t kSliderNumberRoom = 52; // at the right of a track

struct slider {
    WindowRef window = nullptr;
    Rect track; // where the thumb's middle goes
    Rect frame;
    Rect thumb;
    Str31 title = {};
    int16_t position = 0; // of the thumb's middle on the track
    int32_t minimum = 0;
    int32_t maximum = 0;
    int32_t* value = nullptr;
    void* owner = nullptr;
    bool show_readout = true;
    bool fixed_readout = false; // always as wide, for grounds that are costly to restore
    bool disabled = false;
    DialogRef dialog = nullptr; // whose item it stands in, so that the keyboard reaches it
    int16_t item = 0;
    bool moved_by_key = false;
    int16_t readout_width = 44; // figures end at its right; a wider one widens it
    int32_t last_readout = 0;
    void (*changed)() = nullptr; // while the user moves it
    SliderReport report = nullptr;
    SliderBackground background = nullptr;
    int32_t (*filter)(int32_t before, int32_t after) = nullptr; // answers the value to keep

    int16_t travel() const { return track.right - track.left; }
};

// Draws it at once when there is a value. The title may be null.
slider* make_slider(const Rect* area, int32_t minimum, int32_t maximum, int32_t* value, WindowRef window,
                    void (*changed)(), const char* title, SliderReport report, void* owner, bool show_readout);
slider* make_slider(const Rect* area, int32_t minimum, int32_t maximum, int32_t* value, DialogRef dialog,
                    void (*changed)(), const char* title, SliderReport report);
void dispose_slider(slider* s);

void draw_slider(slider* s); // with its present value; null is fine
void inval_slider(const slider* s);
void set_slider(slider* s, int32_t value);
void set_slider_value(slider* s, int32_t value); // without drawing
void set_slider_title(slider* s, const unsigned char* title);
inline void set_slider_bgdrawproc(slider* s, SliderBackground background) { s->background = background; }
inline void set_slider_window(slider* s, WindowRef window) {
    if (s) s->window = window;
}

bool pt_in_slider(Point where, const slider* s);
// Follows the pointer from a press in the slider to its release.
void track_slider(slider* s, const Point* where);
// A key that has hit an item moves the slider in it: arrows by a hundredth, with Shift by a tenth, Home and End to its
// ends. The dialog then treats the hit like a press, and track_slider leaves the slider where it is.
void key_dialog_slider(DialogRef dialog, int16_t item, const EventRecord& event);
// Whether keys go on with a number that is being typed.
bool is_typing_into_dialog_slider(DialogRef dialog);
// A press elsewhere ends it.
void end_typing_into_dialog_slider();
// A number that is typed while a slider has the keyboard, or after a click on its own, becomes its value. The same as a
// hit of the item; false for other keys.
bool type_into_dialog_slider(DialogRef dialog, const EventRecord& event, int16_t* item);

// Values as text: fractions of 16.16 as percentages or with so many decimals, and whole pixels.
void percent_report_proc(int32_t value, unsigned char* text, bool percent_sign);
void trimmed_percent_report_proc(int32_t value, unsigned char* text, bool percent_sign);
void integer_pixels_report_proc(int32_t value, unsigned char* text, bool);
void f41_report_proc(int32_t value, unsigned char* text, bool);
void f42_report_proc(int32_t value, unsigned char* text, bool);
void f43_report_proc(int32_t value, unsigned char* text, bool);

// The font of titles and numbers, and how much room they need beside a slider: fonts 3 and 4 at 9 points are those of
// labels and numbers. The first, for a string of a list, also keeps the widest so far in slider_space.
void setSliderFont();
int16_t slider_space_ind(int16_t list, int16_t index, int16_t font, int16_t size);
extern int16_t slider_space;
