// How the program looks: every colour, size and frame of its interface. The picture is the painter's, so all around it
// is neutral, small and quiet.
//
// Everything draws into the current port with its clip, in local coordinates. Text is UTF-8.
#pragma once

#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Text/Fonts.h"

#include <cstdint>
#include <string_view>
#include <vector>

namespace Look {

// --- Colours, as 0xRRGGBB

struct Palette {
    uint32_t ground;  // behind the windows
    uint32_t panel;   // panels, bars, dialogs
    uint32_t head;    // headers, the menu bar
    uint32_t control; // raised controls
    uint32_t field;   // fields, tracks, wells
    uint32_t line;    // between and around things
    uint32_t edge;    // the light rim of dialogs and menus
    uint32_t text;
    uint32_t quiet;    // labels, shortcuts
    uint32_t accent;   // the current tool, the default button, a filled track, the focus
    uint32_t onAccent; // text on it
    uint32_t selected; // a chosen row
    uint32_t thumb;    // of sliders
    uint32_t well;     // around the picture in a document's window
    uint32_t closeDot;
};
const Palette& colours();
bool isDark();
// The desktop's wish. Windows are redrawn by the caller.
void setDark(bool dark);
RGBColor rgb(uint32_t colour);
uint32_t packed(const RGBColor& colour);
// `share` of 256 parts of the second colour.
uint32_t mix(uint32_t one, uint32_t two, int share);

// --- Sizes

inline constexpr int kMenuBarHeight = 24;
inline constexpr int kMenuRowHeight = 22;
inline constexpr int kMenuLineHeight = 9;
inline constexpr int kPanelControlHeight = 20;
inline constexpr int kDialogControlHeight = 24;
inline constexpr int kCardHeaderHeight = 17;
inline constexpr int kListRowHeight = 20;
inline constexpr int kPictureRowHeight = 34;
inline constexpr int kScrollBarWidth = 15;

// Menus and dialog titles 13, dialogs 12, panels 11 pixels.
Typeface menuFont(bool strong = false);
Typeface dialogFont(bool strong = false);
Typeface panelFont(bool strong = false);

// --- Text and simple shapes

enum class Align { left, centre, right };
// One line, centred upright in the box and cut with an ellipsis where it is too long. Answers its width.
int text(const Rect& box, std::string_view utf8, const Typeface& font, uint32_t colour, Align align = Align::left);
// Lines of a longer text, broken at words, at returns and at line feeds.
std::vector<std::string_view> lines(std::string_view utf8, const Typeface& font, int width);
int lineHeight(const Typeface& font);
// Draws them from the top of the box; answers their height.
int paragraph(const Rect& box, std::string_view utf8, const Typeface& font, uint32_t colour, Align align = Align::left);
int baselineIn(const Rect& box, const Typeface& font); // of such a line
void fill(const Rect& area, uint32_t colour);
void roundRect(const Rect& area, float radius, uint32_t fill);
void roundRect(const Rect& area, float radius, uint32_t fill, uint32_t line);
void outline(const Rect& area, float radius, int width, uint32_t colour); // inside the area
enum class Direction { up, down, left, right };
void triangle(const Rect& area, Direction direction, uint32_t colour);

// --- Controls

// `hover` and `pressed` change the shade by a step; a disabled control keeps its place at 40 % strength.
struct State {
    bool active = true;
    bool pressed = false;
    bool hover = false;
    bool focus = false;
    bool on = false;    // a check box, a toggled button
    bool mixed = false; // neither on nor off
};

void pushButton(const Rect& area, std::string_view title, const State& state, bool isDefault, const Typeface& font);
void bevelButton(const Rect& area, const State& state);
// The box or circle stands left, the title beside it.
void checkBox(const Rect& area, std::string_view title, const State& state, const Typeface& font);
void radioButton(const Rect& area, std::string_view title, const State& state, const Typeface& font);
void popupButton(const Rect& area, std::string_view title, const State& state, const Typeface& font);
// The frame of a field with its ground; the text lies within, 1 pixel from the edge.
void field(const Rect& area, const State& state);
void well(const Rect& area, const State& state);
void colourField(const Rect& area, uint32_t colour, bool focus); // shows a colour that the user may change
// `filled` and `thumb` in pixels from the track's start; a track without a thumb shows progress.
void slider(const Rect& area, int thumb, const State& state, bool upright);
Rect sliderThumb(const Rect& area, int thumb, bool upright);
void progressBar(const Rect& area, int filled, const State& state);
void scrollBar(const Rect& area, const Rect& thumb, const State& state, int pressedPart);
void separator(const Rect& area);
void groupBox(const Rect& area, std::string_view title, const Typeface& font);
void tab(const Rect& area, std::string_view title, const State& state, const Typeface& font);
void focusRing(const Rect& area, float radius); // inside the area
void growBox(const Rect& area);
void listRow(const Rect& area, bool selected, bool listActive);
void cardHeader(const Rect& area, std::string_view title, bool open);
enum class Sign { note, caution, stop };
void alertSign(const Rect& area, Sign sign);

// --- Menus

void menuBarGround(const Rect& area);
void menuBarTitle(const Rect& area, std::string_view title, bool strong, bool highlighted, bool enabled);
void menuGround(const Rect& area);
void helpTag(const Rect& area);

// --- Windows

enum class Frame {
    document, // title bar with buttons
    palette,  // small header
    dialog,   // title at the left, no line below
    plain,    // a rim only
    none,
};
struct FrameSizes {
    int top = 0, left = 0, bottom = 0, right = 0;
};
// What a frame adds around the content. The rim is drawn outside of it, in the shadow.
FrameSizes frameSizes(Frame frame, bool hasTitle = true);
struct TitleBar {
    std::string_view title;
    bool active = true;
    bool closeBox = false;
    bool collapseBox = false;
    bool zoomBox = false;
    bool modified = false;   // a dot in the close box
    int pressedBox = 0;      // 1 close, 2 collapse, 3 zoom
    bool hoverBoxes = false; // shows the signs in them
};
void titleBar(const Rect& bar, Frame frame, const TitleBar& look);
// The buttons of a title bar, empty for those that a frame doesn't have.
Rect titleBarBox(const Rect& bar, Frame frame, int box);

// How far rim and shadow reach beyond a window.
FrameSizes shadowSizes(Frame frame);
// Rim and shadow of a window with these outer bounds. Nothing inside the bounds is touched except the corners, which
// `cornerRadius` cuts round: draw it after what lies below and before the window.
void windowShadow(const Rect& window, Frame frame, bool active);
int cornerRadius(Frame frame);
void backdrop(const Rect& area);

} // namespace Look
