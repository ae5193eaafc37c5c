/*
 * Shows the open colour set in a floating window, a dialog whose one item is filled by a list of
 * swatches with names below them. The window object is made once by make_csw and kept; when
 * colours or layout change, the list inside is thrown away and built anew, and the window takes
 * its size from it. Cells are numbered row by row, and that number is the index into the set for
 * drawing, selecting and clicking. Until the window exists, the other functions do nothing but
 * report that there is none.
 */
#include "Source/Colour/ColourSetWindow.h"

#include "Platform/Controls/Lists.h"
#include "Source/Colour/ColourSetPalette.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Palettes/PackedPalettes.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Program/WindowObjects.h"

namespace {

constexpr int16_t kDialog = 117, kList = 1;

// A colour with variability is shown as a field of samples, with var_pixel asked anew for each
// pixel.
void draw_varied_swatch(const crec& record, const Rect& swatch) {
    const OwnedHandle pic(make_new_pic(ct_layout.height, ct_layout.width));
    std::ranges::generate(PicView(pic.get()).all(), [&] { return var_pixel(record) & 0xFFFFFF; });
    draw_pic(pic.get(), swatch);
}

void draw_color_thumbnail(const crec& record, const Rect& cell, bool selected) {
    constexpr int kLowestName = 7, kNarrowestName = 5;
    const Rect swatch = make_rect(cell.top, cell.left, cell.top + ct_layout.height, cell.left + ct_layout.width);
    if (record.variability == color_variability{})
        Look::fill(swatch, record.color);
    else
        draw_varied_swatch(record, swatch);
    // Flipping the top bit moves each channel by 128, so the outline stands out on mid grey too:
    // 0x808080 gets black, where a plain inversion would give 0x7F7F7F.
    if (selected) Look::outline(swatch, 0, 2, record.color ^ 0x808080);
    if (ct_layout.textheight >= kLowestName && ct_layout.width >= kNarrowestName)
        draw_value(color_name(record),
                   make_rect(swatch.bottom, swatch.left, swatch.bottom + ct_layout.textheight, swatch.right), true,
                   Look::Align::centre);
}

// With 8 columns, row 2 and column 3 give 19. Select() does the reverse.
int index_of(Cell cell, ListHandle list) { return cell.v * (*list)->dataBounds.right + cell.h; }

void color_list_proc(int16_t message, bool selected, Rect* area, Cell cell, int16_t, int16_t, ListHandle list) {
    // A change of selection draws the whole cell again, which is how an old outline disappears.
    if (message != lDrawMsg && message != lHiliteMsg) return;
    Look::fill(*area, Look::colours().field);
    // The last row may have more cells than colours: 10 colours in 4 columns leave two cells,
    // which get only the background.
    if (const int index = index_of(cell, list); index < n_colors_in_set)
        draw_color_thumbnail(color_set_records()[static_cast<size_t>(index)], *area, selected);
}

class ColourSetWindow : public windoid_object {
public:
    explicit ColourSetWindow(DialogRef itsDialog) : windoid_object(kColorSetObject), dialog(itsDialog) {
        Init(GetDialogWindow(dialog));
        ChangeWindowAttributes(window, kWindowNoShadowAttribute, kWindowNoAttributes);
    }

    // The window is as wide as the columns, and as high as the set's rows where the screen has room for them.
    void init_csw_list() {
        constexpr int kScreenMargin = 16, kBar = Look::kScrollBarWidth, kNarrowest = 60;
        // The pointer is cleared along with the list, so if no new one can be made the other
        // methods find null and do nothing.
        if (list) LDispose(std::exchange(list, nullptr));
        const Rect screen = Monitors::instance().getMain(false);
        const int width = ct_layout.width + ct_layout.spacing,
                  height = ct_layout.height + ct_layout.textheight + ct_layout.spacing;
        // At least one column remains on however narrow a screen, which also keeps the division
        // below from dividing by zero.
        const int columns =
            std::max(1, std::min<int>(ct_layout.cols, (RectWidthOf(screen) - kScreenMargin - kBar) / width));
        // Rounded up: 10 colours in 4 columns take (10 + 3) / 4 = 3 rows. An empty set has none,
        // yet the window keeps the height of one.
        const int rows = (n_colors_in_set + columns - 1) / columns;
        // Rows beyond the layout's number, or beyond half the screen's height, are reached by
        // scrolling.
        const int in_sight = std::max(1, std::min({rows, int{ct_layout.rows}, RectHeightOf(screen) / 2 / height}));
        const Rect view = make_rect(1, 1, 1 + in_sight * height, 1 + std::max(columns * width, kNarrowest));
        const Rect content = make_rect(0, 0, view.bottom + 1, view.right + kBar),
                   cells = make_rect(0, 0, rows, columns);
        SizeWindow(window, content.right, content.bottom, true);
        SetDialogItem(dialog, kList, kUserDialogItem, nullptr, &content);

        const ListDefSpec definition{color_list_proc};
        CreateCustomList(&view, &cells, {static_cast<int16_t>(height), static_cast<int16_t>(width)}, &definition,
                         window, false, false, false, true, &list);
        if (!list) return;
        (*list)->selFlags = lOnlyOne;
        LSetDrawingMode(true, list);
        InvalWindowRect(window, &content);
    }

    void Select(int index) {
        if (!list) return;
        // lOnlyOne governs clicks, not LSetSelect, so the old selection is taken back by hand.
        if (Cell old{}; LGetSelect(true, &old, list)) LSetSelect(false, old, list);
        const int columns = (*list)->dataBounds.right;
        LSetSelect(true, {static_cast<int16_t>(index / columns), static_cast<int16_t>(index % columns)}, list);
        LAutoScroll(list);
    }

    const DialogRef dialog;

private:
    void update_event(const EventRecord&) override {
        Look::fill(ItemArea(dialog, kList), Look::colours().field);
        if (list) LUpdate(nullptr, list);
    }

    // The scroll bar is the list's, not the dialog's.
    void mouse_down_event(const EventRecord& event) override {
        if (event.modifiers & cmdKey) return windoid_object::mouse_down_event(event);
        process_item(kList, event);
    }

    void process_item(int16_t, const EventRecord& event) override {
        if (!list) return;
        const PortGuard port(GetWindowPort(window));
        LClick(event.where, event.modifiers, list);
        // LClick also serves the scroll bar. Without the test against rView, scrolling would use
        // the selected swatch again.
        if (Cell cell{}; PtInRect(event.where, &(*list)->rView) && LGetSelect(true, &cell, list))
            use_swatch(index_of(cell, list), event.modifiers & optionKey);
    }

    ListHandle list = nullptr;
};
ColourSetWindow* csw = nullptr; // lasts as long as the program

} // namespace

void make_csw() {
    if (csw) return redo_csw_list();
    const DialogRef dialog = GetNewDialog(kDialog, nullptr, kFirstWindow);
    if (!dialog) return;
    // The pointer must be set before redo_csw_list, which does nothing without it. The list then
    // gives the window its size, which fitting it to a place does not change.
    csw = new ColourSetWindow(dialog);
    redo_csw_list();
    restore_csw_place();
}

void redo_csw_list() {
    if (csw) csw->init_csw_list();
}

void select_csw_cell(int index) {
    if (csw) csw->Select(index);
}

void restore_csw_place() {
    if (!csw) return;
    // An empty rectangle means that no place is stored; the window then stays where it is.
    if (Rect place = interface_header.colour_set; !EmptyRect(&place)) {
        Monitors::instance().fitRectToScreen(place);
        MoveWindow(csw->window, place.left, place.top, false);
    }
    csw->was_shown = csw->shown = interface_header.colour_set_visible != 0;
    ShowHide(csw->window, csw->shown);
}

void remember_csw_place() {
    if (!csw) return;
    // The content's bounds are stored because MoveWindow places the content's corner; with the
    // outer bounds the window would wander by its frame each time.
    GetWindowBounds(csw->window, kWindowContentRgn, &interface_header.colour_set);
    interface_header.colour_set_visible = csw->shown;
}

int colorset_visibility() { return csw ? int{csw->shown} : 2; }
