// What controls and lists draw and track with. Unless a window is given, in the current port. Texts are Mac Roman.
#pragma once

#include "Platform/Look/Look.h"
#include "Platform/Windows/Windows.h"

#include <functional>

// --- Text: one line, cut with an ellipsis and centred upright. The answer is its height and width.

inline constexpr uint16_t kLabelFont = 6, kTitleFont = 1;
inline constexpr int16_t kJustLeft = 0, kJustCentre = 1, kJustRight = -1;
// Black and this grey stand for the look's text and its disabled text.
inline constexpr uint32_t text_disabled_color = 0x777777;
Point DrawQDText(const unsigned char* text, const Rect& rect, uint16_t font, int16_t justification, uint32_t colour);
Point DrawQDText(const unsigned char* text, const Rect& rect, uint16_t font, int16_t justification, bool disabled);
Point MeasureQDText(const unsigned char* text, uint16_t font);

// A label in the quiet colour, or a value in the strong one.
void draw_label(std::string_view text, const Rect& rect, bool enabled = true);
void draw_value(std::string_view text, const Rect& rect, bool enabled = true, Look::Align align = Look::Align::left);
void draw_two_lines(std::string_view text, const Rect& rect, bool enabled); // centred
int label_width(std::string_view text);
uint32_t dimmed(uint32_t colour); // as a disabled control shows it

// --- Pictures

// A pic through its transparency, at its own size. Opacity 0 is full; pixels of kIconInk take the colour of text.
inline constexpr uint32_t kIconInk = 0x010203;
void AlphaBlit(WindowRef window, Handle pic, const Rect& destination, const Rect& clip, int32_t opacity);
void AlphaBlit(WindowRef window, Handle pic, const Rect& destination, const Rect& clip, bool dimmed);
// Centred in the box.
void draw_icon(Handle pic, const Rect& box, uint32_t ink, bool enabled = true);
// One of Resources/Icons by its name, without ".svg".
void draw_icon(std::string_view name, const Rect& box, bool enabled = true);
// The ground of an icon: none at rest, the accent when on. Answers the colour for the icon.
uint32_t draw_icon_ground(const Rect& box, const Look::State& state);
// The application's picture, which stays its resource file's; null when missing.
Handle shipped_pic(ResType type, int16_t id);
void ByteSwapPIKT(Handle pic, bool toHost);
void DrawPikt(int16_t id, const Rect& rect, const Rect& clip, WindowRef window); // centred

enum class PreviewMode { Natural, Double, Stretched };
void draw_preview_pic(Handle pic, const Rect& rect, PreviewMode mode); // centred

// --- Shapes and colours

void NormalizeQDColors(); // black on white, as copies need it
uint32_t GetHighlightColor();
// The look has no gradients: the flag changes nothing. A null port is the current one.
void PaintRect(CGrafPtr port, const Rect& rect, uint32_t colour, bool gradient);
enum : int16_t { kPointLeft = 1, kPointRight, kPointUp, kPointDown };
void palette_draw_triangle(const Rect& rect, int16_t direction); // with the pen
// The outline of something torn off, in a port over the screen; a second call takes it away.
void xor_gray_rect(GrafPtr port, WindowRef then, const Rect& rect);

// Clips to a rectangle of a window, within the clip that it has, and puts port and clip back.
class CRegionClipper {
public:
    CRegionClipper() = default;
    CRegionClipper(const Rect& rect, WindowRef window);

private:
    PortGuard port_;
    ClipGuard clip_;
};

// --- The pointer

Rect global_rect(WindowRef window, const Rect& local);
Point global_point(WindowRef window, Point local);
void GetMenuBarRect(Rect& rect);
// Calls `moved` with each place in the window until the button goes up; with a pause, in seconds, also when the pointer
// has rested for that long.
void follow_pointer(WindowRef window, const std::function<void(Point)>& moved, double pause = kEventDurationForever);
// Tells when the pointer enters and leaves the rectangle, and at the end that it has left. True: released inside.
bool track_press(WindowRef window, const Rect& rect, const std::function<void(bool inside)>& show);

// Once the pointer leaves the slop, drags the outline of `bounds`. All places are global.
enum DragResult { kNotDragged, kDragGivenUp, kDropped };
DragResult DoDragDropRect(Rect bounds, Point start, Rect slop, Point& delta, void (*action)());
DragResult DoDragDropRect(Rect bounds, Point start, int16_t slop, Point& delta, void (*action)());
