// Zooming, scrolling with the wheel and turning the page. None of it touches the pixels.
#pragma once

#include "Source/DocumentView/DocEvent.h"

#include <vector>

inline constexpr Fixed kSmallestZoom = 655; // 1/100
inline constexpr Fixed kLargestZoom = 16 * kFixedOne;
// The logarithm (base 10) that the zoom slider holds, of 1 % and 1600 %.
inline constexpr Fixed kSmallestLogZoom = -131072;
inline constexpr Fixed kLargestLogZoom = 78913;

Fixed LogZoom(Fixed zoom);
Fixed ZoomOfLog(Fixed logZoom);
std::string ZoomText(Fixed zoom); // in percent

// Shows the document at a zoom, around a point of the picture when one is given.
void zoom_window(Fixed zoom, UmbrEditArea* area, const DocPoint* centre);
// The document as a whole, which is the front one unless another is meant; larger than 100 % only when allowed.
void zoom_to_fit(bool allowMagnify, UmbrEditArea* area = nullptr);
void center_window(UmbrEditArea& area); // the picture's middle in the middle

// While the windows change: a page that fills its window still does so afterwards.
class KeepPagesFitted {
public:
    KeepPagesFitted();
    ~KeepPagesFitted();
    KeepPagesFitted(const KeepPagesFitted&) = delete;
    KeepPagesFitted& operator=(const KeepPagesFitted&) = delete;

private:
    std::vector<UmbrEditArea*> fitted;
};

// The size to which the zoom box brings the window.
void reset_standard_state(UmbrEditArea& area);

// The zoom menu: item less 1, 11 being 100 %.
extern int16_t zoom_index;
inline void set_zoom_factor(int16_t index) { zoom_index = index; }
Fixed convert_zoom(int16_t index); // from -11 to 9, 0 being 100 %
void zoom_respond_proc();          // the menu's choice was changed
void update_zoom_menus();

void HandleMouseWheel(Point where, uint32_t modifiers, int32_t delta, uint16_t axis);

// Each follows the pointer until the release.
void mag_tool_hit(const DocEvent& e, bool zoomIn);
void rotate_page_hit(const DocEvent& e);

void rotate_page(UmbrEditArea& area, double radians);
void rotate_canvas(double radians); // the same on the current document, to be redrawn later
extern Fixed fRotationAngle;        // what the palettes' rotation slider holds, in radians
void rot_angle_update_proc(bool redraw);
void rotation_changeproc();
