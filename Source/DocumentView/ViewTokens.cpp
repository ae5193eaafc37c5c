/*
 * Switches the ways a document is shown, such as full screen, colour management and tracing paper,
 * and chooses the cursor for painting. For the paper there are two states: prefs.tracing_paper_on
 * is what is wanted and clone_tracing what is shown. The functions that toggle or compare these go
 * through show_tracing_paper, which brings the menus, palettes and windows along.
 */
#include "Source/DocumentView/ViewTokens.h"

#include "Platform/Host/Host.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Program/Preferences.h"

using Tessary::Umbrane::CCursor;

void toggle_screen_mode() {
    UmbrDocWindow* window = UmbrDocWindow::GetCurrent();
    if (!window) return;
    UmbrEditArea& area = *window->GetEditArea();
    // The area is hidden while its window changes and shown again when the new size stands.
    area.Show(false);
    if (window->isFullScreenMode())
        window->window_out_of_full_screen();
    else
        window->window_into_full_screen();
    area.Show(true);
    // The host is told what the window has become, read after the change, and not what was asked
    // for.
    CurrentHost().SetFullScreen(window->isFullScreenMode());
}

void toggle_color_management() {
    prefs.color_management = !prefs.color_management;
    color_squares_update(false, true);
    color_squares_update(true, true);
    update_void_dispatcher(UpdateCategory::GradPreview, false);
    update_void_dispatcher(UpdateCategory::LinearGrad, false);
    for (canvas* doc : buffers)
        if (UmbrEditArea* area = doc->GetEditArea()) area->UpdateWindowTitle();
    inval_all_buffers();
}

bool clone_tracing = false;

// Changes what is shown and leaves the preference alone. The state is set before the updates, so
// that whatever they ask reads the new one.
static void show_tracing_paper(bool shown) {
    clone_tracing = shown;
    update_menu_category(MenuFact::TracingPaper, clone_tracing);
    update_menu_category(MenuFact::TracingPaperShown, clone_tracing);
    update_void_dispatcher(UpdateCategory::CloneSource, true);
    if (clone_tracing) {
        // The paper and the grid exclude each other: laying the paper takes the grid away, but
        // lifting it doesn't bring the grid back.
        grid_tracing = false;
        update_menu_category(MenuFact::GridShown, 0);
        update_menu_category(MenuFact::PerspectiveGridShown, 0);
        update_frames_for_tracing_paper();
    }
    inval_all_buffers();
}

void toggle_tracing_paper(bool force) {
    if (!force && !can_use_tracing_paper(nullptr)) return;
    // Turns round what is shown, not what was wanted. If the paper is wanted but not shown, the
    // preference stays on and the paper appears.
    prefs.tracing_paper_on = !clone_tracing;
    show_tracing_paper(prefs.tracing_paper_on);
}

void update_tracing_paper_state() {
    if (prefs.tracing_paper_on != clone_tracing) show_tracing_paper(prefs.tracing_paper_on);
}

// A frame stack or an embedded source counts as the document's own, and the paper then follows the
// preference. Without one the paper is lifted, provided it can be used for this document at all;
// otherwise it is left as it is. The preference isn't touched, so the next document with a source
// gets its paper again.
void lay_own_tracing_paper(canvas& doc) {
    const bool own = doc.frame_stack || doc.GetEmbeddedCloneSource();
    const bool shown = own && prefs.tracing_paper_on;
    if (shown != clone_tracing && (own || can_use_tracing_paper(&doc))) show_tracing_paper(shown);
}

float get_tracing_paper_opacity() { return prefs.tracing_paper_opacity; }

void set_painting_cursor() {
    // Without an outline a cursor that leaves room for it would leave nothing.
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    // The outline needs both the preference and an area that has a ghost to draw. Failing either,
    // the cursor is chosen by the preferred style and index.
    const bool outline = prefs.enhanced_brush_ghost && area && area->getBrushGhost();
    const int id = outline ? kBrushOutlineCursor : painting_cursor(prefs.cursor_style, prefs.cursor_index);
    CCursor::set_cursor(id, true, &prefs.cursor_color);
}
