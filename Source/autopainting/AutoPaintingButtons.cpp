// The buttons of the card of automatic painting that show a picture of what is chosen, and those that start and stop
// it.
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushPaletteState.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/autopainting/AutoPainter.h"
#include "Source/autopainting/AutoPaintingPalette.h"
#include "Source/autopainting/StyleChoice.h"
#include "Source/autopainting/Underpainting.h"
#include "Source/autopainting/UnderpaintingControls.h"

namespace {

using Button = quickdraw_rect_object;

// Compared afresh at each draw, so nothing has to be stored when the pointer moves on to another
// control.
Look::State state_of(const Button* button) { return {.hover = get_obj_with_over() == button}; }

// --- Play and stop

void draw_two_state_button(const Button* button, std::string_view icon, std::string_view title, bool down,
                           bool enabled) {
    // track_press calls this as well as the table's drawing, so the port is set here for the
    // button's own window rather than taken for granted.
    const PortGuard port(GetWindowPort(button->window()));
    const Rect& r = button->hit_rect;
    Look::State state = state_of(button);
    state.active = enabled;
    // A button that is not enabled never looks pressed, even while a press is being tracked on it.
    state.pressed = down && enabled;
    Look::fill(r, Look::colours().panel);
    Look::pushButton(r, {}, state, false, Look::panelFont());
    // The icon takes a square as high as the button, and icon and title are centred as a pair.
    // With a button of 100 by 20 and a title 40 wide, they begin (100 - 20 - 40) / 2 - 2 = 18 from
    // the left.
    const int side = RectHeightOf(r), left = r.left + (RectWidthOf(r) - side - label_width(title)) / 2 - 2;
    draw_icon(icon, make_rect(r.top, left, r.bottom, left + side), enabled);
    draw_value(title, make_rect(r.top, left + side, r.bottom, r.right), enabled);
}

void draw_play_button(const Button* button, bool pressed) {
    constexpr int16_t kTexts = 176, kPaint = 6, kPainting = 7;
    // The state of the run is read at each draw. While it lasts the button stays down and shows
    // the other text, whether or not the mouse is pressed.
    const bool playing = AutoPainting::instance().isPlaying();
    draw_two_state_button(button, "script-play", IndexedString(kTexts, playing ? kPainting : kPaint),
                          pressed || playing, true);
}

void draw_stop_button(const Button* button, bool pressed) {
    constexpr int16_t kTexts = 176, kStop = 8;
    draw_two_state_button(button, "script-stop", IndexedString(kTexts, kStop), pressed,
                          AutoPainting::instance().isPlaying());
}

// Play and stop differ only in how they look and what they do. Both come as plain function
// pointers, which the stored lambdas copy, so nothing refers back to this call once it has
// returned.
void add_two_state_button(ControlTables& t, std::string_view category, void (*draw)(const Button*, bool),
                          void (*act)()) {
    t.draw(category, [=](Button* button, const Rect&) { draw(button, false); });
    t.areaHit(category, [=](Button* button, const EventRecord&) {
        // The button is redrawn as the pointer goes in and out, and the action runs only when
        // track_press answers true. The click counts as handled either way.
        if (track_press(button->window(), button->hit_rect, [=](bool inside) { draw(button, inside); })) act();
        return true;
    });
}

// --- Brush, colours and edge

// Answers the place for its picture.
Rect draw_multi_image_button(const Button* button, std::string_view label) {
    const Rect& r = button->hit_rect;
    Look::popupButton(r, {}, state_of(button), Look::panelFont());
    // The picture is a square at the left end, 2 inside the edge: 20 by 20 in a button 24 high.
    // The label starts 6 after it and leaves the last 18 of the button free.
    const Rect picture = inset_rect(make_rect(r.top, r.left, r.bottom, r.left + RectHeightOf(r)), 2, 2);
    if (!label.empty()) draw_value(label, make_rect(r.top, picture.right + 6, r.bottom, r.right - 18));
    return picture;
}

// While it paints it changes brushes all the time; the button keeps the one that the run began with.
void draw_brush_button(Button* button, const Rect&) {
    // Static, because they must outlast a single draw: during a run nothing is looked up, and the
    // name and picture from the last draw before it are shown again.
    static std::string current_brush;
    static OwnedHandle picture;
    if (!AutoPainting::instance().isPlaying()) {
        current_brush = CurrentBrushSelection::getVariantDisplayName();
        picture.reset(make_icon(picture_of_current_variant()));
    }
    draw_pic(picture.get(), draw_multi_image_button(button, current_brush));
}

bool brush_button_hit(Button*, const EventRecord&) {
    // Opens nothing itself; it only raises the flag.
    drawerStateDS = true;
    return true;
}

// Items count from 0.
void choose_at(const Button* button, MenuRef menu, int16_t current, void (*choose)(int16_t)) {
    // PopUpMenuSelect wants screen coordinates, whereas the button's rectangle is in those of its
    // window.
    const Rect at = global_rect(button->window(), button->hit_rect);
    const auto marked = static_cast<int16_t>(current + 1);
    // The menu is kept between uses, so the marks of the others have to be cleared as well as the
    // new one set.
    for (int16_t item = 1; item <= CountMenuItems(menu); ++item)
        CheckMenuItem(menu, item, item == marked);
    // The answer holds the menu's number in its high half and the item in its low half; the cast
    // keeps the item, which is 0 when nothing was chosen. Items count from 1 here: with current 2,
    // item 3 is marked, and picking item 5 calls choose with 4. Picking the marked one again does
    // nothing.
    const auto item = static_cast<int16_t>(PopUpMenuSelect(menu, at.top, at.left, marked));
    if (item > 0 && item != marked) choose(static_cast<int16_t>(item - 1));
}

void draw_color_button(Button* button, const Rect&) {
    Str255 name = {};
    // The first byte of the name is its length, and the buffer starts zeroed, so an empty name
    // shows the dash below.
    GetMenuItemText(auto_painting_color_menu(), static_cast<int16_t>(auto_painting_color_item() + 1), name);
    constexpr std::string_view kDash = "\xD1"; // the picture that they are from is closed
    const Rect picture = draw_multi_image_button(button, name[0] ? TextOf(name) : kDash);
    const int side = RectWidthOf(picture) / kSampleSide;
    int i = 0;
    for (const uint32_t colour : g_underpaint.SampleColours()) {
        // The sample fills the square row by row. Dividing before multiplying is what gives whole
        // rows: if kSampleSide were 5, colour 7 would go to row 1, column 2.
        const int top = picture.top + i / kSampleSide * side, left = picture.left + i % kSampleSide * side;
        Look::fill(make_rect(top, left, top + side, left + side), colour);
        ++i;
    }
}

bool color_button_hit(Button* button, const EventRecord&) {
    choose_at(button, auto_painting_color_menu(), auto_painting_color_item(), SetAutoPaintingColor);
    return true;
}

void draw_edge_button(Button* button, const Rect&) {
    // Indexed by mEdgeType, which edge_button_hit also uses as the current item of the menu. The
    // order here therefore has to be that of the menu, and a new edge type needs an icon at the
    // same place.
    constexpr const char* kIcons[] = {"vignette-none", "vignette-rectangle", "vignette-oval", "vignette-jagged"};
    draw_icon(kIcons[g_underpaint.mEdgeType], draw_multi_image_button(button, {}));
}

bool edge_button_hit(Button* button, const EventRecord&) {
    choose_at(button, edge_type_menu(), g_underpaint.mEdgeType, choose_edge_type);
    return true;
}

} // namespace

void add_auto_painting_buttons(ControlTables& t) {
    add_two_state_button(t, "AP Script Playing", draw_play_button, [] { AutoPainting::instance().play(); });
    add_two_state_button(t, "AP Script Stopping", draw_stop_button, [] { AutoPainting::instance().stop(); });
    t.draw("Open Brushes Drawer", draw_brush_button);
    t.areaHit("Open Brushes Drawer", brush_button_hit);
    // The selector is handed over as a function, so it is looked up when that is called and not
    // during registration.
    add_selector_rows(t, "AP Paper", []() -> CDropDownListControl* { return &library_selector(LibraryKind::Papers); });
    t.draw("Auto Painting Color", draw_color_button);
    t.areaHit("Auto Painting Color", color_button_hit);
    t.draw("Edge Effect Type", draw_edge_button);
    t.areaHit("Edge Effect Type", edge_button_hit);
}
