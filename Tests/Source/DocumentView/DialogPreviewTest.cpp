/*
 * Compares the preview pane of an effect dialog with what the document itself would show. A
 * half-opaque layer lies on a page, and an effect that changes nothing writes the pixels through,
 * so pane and composited document must agree. The order is preview_init(), then for each rendering
 * the clip rectangle, write start, the scans and write end, and at last preview_term() before the
 * dialog goes.
 */
#include "Source/DocumentView/Display/DialogPreview.h"
#include "Tests/Platform/MemoryDesktop.h"
#include "Tests/Source/Document/Support.h"

using DialogPreview = MemoryDesktop;

TEST_F(DialogPreview, ShowsWhatTheDocumentWouldShow) {
    constexpr int16_t kDialog = 205;
    ASSERT_NE(OpenProgramResources(), -1);
    ASSERT_TRUE(PicturesAreReady());
    canvas* doc = canvas::main_buffer = make_picture(100, 120, nullptr, 0x102030, false);
    const Rect r{0, 0, 80, 90};
    layer* item = make_floating_picture(doc, &r, 0xFF000000);
    item->offset_h = static_cast<int16_t>(10 - item->origin_h);
    item->offset_v = static_cast<int16_t>(5 - item->origin_v);
    item->bounds = {5, 10, 85, 100};
    item->opacity = 40000;
    item->mask_on = true;
    insqueue(&doc->children, item);
    for (int16_t y = 0; y < 80; ++y)
        for (int16_t x = 0; x < 90; ++x) {
            const uint32_t color = x * 0x020000u + y * 3u;
            item->color_plane->pb_put(y + item->origin_v, x + item->origin_h, 1, &color);
        }
    const DialogRef dialog = GetNewDialog(kDialog, nullptr, kFirstWindow);
    const Rect pane{10, 10, 50, 60};
    Rect source = item->bounds;
    // The preview takes its source in plane coordinates, so the layer's offset is taken off.
    OffsetRect(&source, -item->offset_h, -item->offset_v);
    ASSERT_TRUE(preview_init(dialog, item, &source, &pane, false, false, false));

    // Plays the effect: it hands back each row of the clip rectangle as it got it. The result is
    // moved into document coordinates for comparison.
    const auto render = [] {
        picture* p = nullptr;
        Rect shown;
        preview_clip_rect(&p, &shown, false);
        uint32_t* row = preview_write_start();
        for (int y = shown.top; y < shown.bottom; ++y)
            row += preview_write_next_scan(row, RectWidthOf(shown));
        preview_write_end(row, RectHeightOf(shown));
        OffsetRect(&shown, p->offset_h, p->offset_v);
        return shown;
    };
    const auto compare = [&](const Rect& shown) {
        for (int16_t y = 0; y < 40; ++y)
            for (int16_t x = 0; x < 50; ++x) {
                uint32_t seen = 0, expected = 0;
                ASSERT_TRUE(preview_get_pixel({static_cast<int16_t>(10 + y), static_cast<int16_t>(10 + x)}, &seen));
                pb_get_composited(doc, static_cast<int16_t>(shown.top + y), static_cast<int16_t>(shown.left + x), 1,
                                  &expected, false);
                ASSERT_EQ(seen & 0xFFFFFF, expected & 0xFFFFFF) << x << " " << y;
            }
    };
    const Rect first = render();
    // The layer is 80 by 90 and the pane 40 by 50, so the middle starts at 5 + 20 = 25 and 10 + 20
    // = 30.
    EXPECT_EQ(first, (Rect{25, 30, 65, 80})) << "the middle of the layer";
    compare(first);

    // The picture follows the hand, beyond the layer's edge to that of the page.
    EventRecord press;
    press.where = {20, 20};
    // The drag goes 7 down and 480 to the right. The top moves from 25 to 18; the left edge would
    // go to -450 but stops at the page's edge, 0. The layer begins at column 10, so the effect
    // gets just columns 10 to 50 of the view.
    PlayDrag(GetDialogWindow(dialog), press.where, {27, 500});
    preview_mouse_down(press);
    EXPECT_EQ(render(), (Rect{18, 10, 58, 50})) << "what the effect changes";
    compare({18, 0, 58, 50});
    uint32_t pixel = 7;
    // Lies outside the pane, which begins at 10, 10.
    EXPECT_FALSE(preview_get_pixel({5, 5}, &pixel));
    preview_term();
    DisposeDialog(dialog);
    dispose_cruiser(doc);
}
