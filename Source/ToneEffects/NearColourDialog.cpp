/*
 * Starts from the program's foreground colour and replaces it with the composited pixel under a
 * click in the picture's window. Six sliders work on the caller's reach array, and a click ends in
 * Changed() once the program's own current colour has been set to match.
 */
#include "Source/ToneEffects/NearColourDialog.h"

#include "Source/Colour/ColourState.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/Compositing/CompositedLoads.h"
#include "Source/DocumentView/BesidePicture.h"
#include "Source/DocumentView/EditArea.h"

NearColourDialog::NearColourDialog(int16_t id, const EffectPass& pass, EffectWorker work, Pane pane, uint32_t& colour,
                                   Fixed (&reach)[6], int16_t first_slider)
    : EffectDialog(id, pass, std::move(work), pane), colour_(colour) {
    constexpr int16_t kTitles[] = {81, 94, 82, 95, 83, 96};
    // Comes before the assignment below, so that cancelling brings back the colour from before the
    // dialog opened.
    RestoreOnCancel(colour);
    colour = fore_rgb_color;
    title_width = 112;
    for (int16_t i = 0; i < 6; ++i)
        AddSlider(static_cast<int16_t>(first_slider + i), 0, i % 2 ? 1 : 2, reach[i], kTitles[i],
                  percent_sign_report_proc);
    edit_window = pass.doc->GetEditArea() ? pass.doc->GetEditArea()->GetWindow() : nullptr;
    place_beside_picture(Dialog());
}

void NearColourDialog::NullEventEditWindow(const EventRecord&, Point) {
    Tessary::Umbrane::CCursor::set_cursor(kDropperCursor);
}

void NearColourDialog::OnEventEditWindow(const EventRecord&, Point where) {
    pass.doc->_window_point_to_picture_point(where, &where);
    // The point is in picture coordinates by now; a click beside the page has no pixel to read.
    if (const Rect page = pass.doc->whole(); !PtInRect(where, &page)) return;
    colour_ = *cur_rgb_color = load_pixel_composited(pass.doc, where.h, where.v) & kColourBits;
    total_rgb_change(e_color_selector::edited);
    Changed();
}
