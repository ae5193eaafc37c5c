#include "Source/DocumentView/ViewTokens.h"

#include "Platform/Host/Host.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Shell/Cursors.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Shell/Preferences.h"

using Tessary::Umbrane::CCursor;

void toggle_screen_mode() {
    UmbrDocWindow* window = UmbrDocWindow::GetCurrent();
    if (!window) return;
    UmbrEditArea& area = *window->GetEditArea();
    area.Show(false);
    if (window->isFullScreenMode())
        window->window_out_of_full_screen();
    else
        window->window_into_full_screen();
    area.Show(true);
    CurrentHost().SetFullScreen(window->isFullScreenMode());
    menu_update();
}

void set_painting_cursor() {
    constexpr int kOutlineCursor = 155;
    // Without an outline a cursor that leaves room for it would leave nothing.
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    const bool outline = prefs.enhanced_brush_ghost && area && area->getBrushGhost();
    const int id = outline ? kOutlineCursor : painting_cursor(prefs.cursor_style, prefs.cursor_index);
    CCursor::set_cursor(id, true, &prefs.cursor_color);
}
