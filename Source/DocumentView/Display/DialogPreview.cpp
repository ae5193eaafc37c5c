/*
 * Computes and shows the pane of an effect's dialog. preview_init sets up the buffers and picks a
 * place; the effect then asks for its rectangle and fills rows between preview_write_start and
 * preview_write_end, which sets them among their surroundings in state.pixels for draw_preview to
 * copy to the dialog. The functions share one state and meet in find_shown_part, which turns the
 * offsets, or the current line of a reduced page, into the two rectangles that give the buffers
 * their row lengths. Those rectangles must therefore stay the same from filling a buffer until it
 * is read.
 */
#include "Source/DocumentView/Display/DialogPreview.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <new>
#include <utility>
#include <vector>

#include "Platform/Drawing/Regions.h"
#include "Platform/Events/CarbonEvents.h"
#include "Platform/Look/Look.h"
#include "Platform/Windows/Windows.h"
#include "RIPLib/Source/Combine/ColourModels.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Colour/ColourManagement.h"
#include "Source/Core/Rectangles.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Program/Preferences.h"
#include "Source/Selections/SelectionState.h"

// Borrowed, never deleted here. It is also the sign that the buffers are there, so preview_init
// sets it only after they have been allocated.
picture* preview_p = nullptr;
bool preview_error = false;

namespace {

struct {
    DialogRef dialog = nullptr;
    Rect pane;
    Rect source; // of the picture, in its own coordinates
    // Null unless preview_init was called with whole; preview_clip_rect passes that null on to a
    // caller who asks for the larger picture.
    picture* whole_picture = nullptr;
    bool modifies_mask = false;
    bool composited = false;
    // Both offsets may be set out of range: while the step is 1, find_shown_part clamps them and
    // writes them back.
    int offset_h = 0; // of the pane in the source
    int offset_v = 0;
    int mask_byte = 3;
    bool whole_page = false;      // the pane may be anywhere on it, not only on what the effect works on
    double step = 1;              // how many pixels of the page, across and down, one of the pane stands for
    int line = 0;                 // of the page, while such a pane is made
    std::function<void()> draw;   // makes such a pane anew, with what the effect does
    Rect shown;                   // of the picture: what the effect works on
    Rect seen;                    // of the document: that with what lies around it, as far as the pane has room
    // Packed rows of shown_width() pixels, while those of the next buffer are seen_width() long.
    // The two differ where the pane reaches past the source.
    std::vector<uint32_t> result; // the rows that the effect works on
    std::vector<uint32_t> pixels; // what the pane shows
} state;

int shown_width() { return RectWidthOf(state.shown); }
int shown_height() { return RectHeightOf(state.shown); }
int seen_width() { return RectWidthOf(state.seen); }
int seen_height() { return RectHeightOf(state.seen); }

// A place of the picture in the document.
Rect in_document(Rect r) {
    OffsetRect(&r, preview_p->offset_h, preview_p->offset_v);
    return r;
}

// Where the pane begins along one axis, so far from the source's beginning: its middle stays within the reach, and all
// of it on the page.
int place_pane(int& offset, int source, std::pair<int, int> reach, std::pair<int, int> page, int length) {
    // With source 100, offset -90, a reach of 100 to 300 and length 80, the start 10 is raised to
    // 60, so that the middle lies at 100. On a page from 0 to 400 the offset then becomes -40.
    const int start = std::clamp(source + offset, reach.first - length / 2, reach.second - length / 2);
    // The page comes second and so wins over the reach. The length must not exceed the page's, or
    // the bounds of the clamp would cross; find_shown_part sees to that.
    offset = std::clamp(start, page.first, page.second - length) - source;
    return source + offset;
}

Rect page_of_preview() {
    const Rect source = in_document(state.source);
    const canvas* doc = canvas::main_buffer;
    return doc ? doc->whole() : source;
}

void find_shown_part() {
    const Rect source = in_document(state.source), sheet = page_of_preview();
    // A reduced page is worked on line by line, so what is seen is one pixel high and as wide as
    // the page, and the offsets play no part.
    if (state.step > 1) {
        state.seen = make_rect(state.line, sheet.left, state.line + 1, sheet.right);
        state.shown = offset_rect(common_part(state.seen, source), -preview_p->offset_h, -preview_p->offset_v);
        return;
    }
    // The source may stick out of the sheet, so the pane moves within the union of both. Taking
    // the smaller of page and pane keeps what is seen within the size that the buffers were given.
    Rect page;
    UnionRect(&sheet, &source, &page);
    const int width = std::min(RectWidthOf(page), RectWidthOf(state.pane));
    const int height = std::min(RectHeightOf(page), RectHeightOf(state.pane));
    const Rect& reach = state.whole_page ? sheet : source;
    const int left = place_pane(state.offset_h, source.left, {reach.left, reach.right}, {page.left, page.right}, width);
    const int top = place_pane(state.offset_v, source.top, {reach.top, reach.bottom}, {page.top, page.bottom}, height);
    state.seen = make_rect(top, left, top + height, left + width);
    // This comes out empty when the pane lies wholly beside the source, as it may once the whole
    // page is within reach. work_on_shown handles that case.
    SectRect(&state.seen, &source, &state.shown);
    OffsetRect(&state.shown, -preview_p->offset_h, -preview_p->offset_v);
}

uint32_t paint_in(uint32_t pixel, const canvas* doc) {
    // Here the top byte counts downwards: 0 gives 255, full paint, and 255 gives none. For the
    // document itself any colour but the paper's counts as full paint.
    if (!preview_p->is_document) return 255 - top_byte(pixel);
    return doc && ((pixel ^ doc->paper_color) & kColourBits) == 0 ? 0 : 255;
}

// The mask that the user works on, when it is shown instead of the picture.
const mask_entry* selected_mask() {
    const canvas* doc = canvas::main_buffer;
    const mask_entry* entry = doc && !state.composited ? doc->get_selected_mask() : nullptr;
    return is_channel(entry) && entry->mask ? entry : nullptr;
}

int brightness(uint32_t pixel) { return static_cast<int>(pixel_luminance(pixel) / 100); }

// How far a change shows through what lies above it, along some rows of the page. Empty when nothing does.
constexpr int kRowsApart = 16;
std::vector<uint8_t> changes_in_sight(canvas* doc) {
    // With composited or a selected mask, preview_write_end puts the result into the pane without
    // compositing it, so nothing can cover it.
    if (!doc || state.composited || selected_mask()) return {};
    const Rect page = doc->whole();
    const auto width = static_cast<int16_t>(RectWidthOf(page));
    std::vector<uint8_t> sight;
    std::vector<uint32_t> change(width), dark(width), light(width);
    composite_start();
    for (int row = page.top; row < page.bottom; row += kRowsApart) {
        const Rect line = make_rect(row, page.left, row + 1, page.right);
        // Each row is composited twice, as if the effect had made it all black and then all white.
        // Where something opaque lies above, both come out alike and the difference is 0.
        for (auto& [shown, colour] : {std::pair(&dark, 0u), std::pair(&light, kColourBits)}) {
            std::ranges::fill(change, colour);
            pb_get_composited_bitmap_preview(doc, shown->data(), 1, width, &line, change.data(), state.modifies_mask,
                                             preview_p);
        }
        for (int x = 0; x < width; ++x)
            sight.push_back(static_cast<uint8_t>(std::abs(brightness(light[x]) - brightness(dark[x]))));
    }
    return sight;
}

// How much there is to work on at this place, above all in its middle: paint on the page, where it is selected and
// in sight. Without any paint the selection alone counts.
int64_t work_in_pane(const canvas* doc, bool selected, const std::vector<uint8_t>& sight) {
    constexpr int kStep = 4;
    constexpr int64_t kPaint = 1000;
    // This also clamps the offsets in the state; find_first_place reads the clamped values back
    // afterwards.
    find_shown_part();
    Rect place = in_document(state.shown);
    if (const Rect page = doc ? doc->whole() : place; !SectRect(&place, &page, &place)) return 0;
    const int width = RectWidthOf(place), height = RectHeightOf(place);
    std::vector<uint32_t> paint(width), selection(width);
    int64_t work = 0;
    for (int y = 0; y < height; y += kStep) {
        preview_p->color_plane->pb_get_extended(place.top - preview_p->offset_v + y, place.left - preview_p->offset_h,
                                                width, paint.data());
        // Without a selection the row stays zero, so its factor is the same for every pixel and
        // does not sway the comparison.
        if (selected) doc->color_plane->pb_get_extended(place.top + y, place.left, width, selection.data());
        const int down = place.top - state.seen.top + y;
        // The table has one row for every sixteen of the page: page row 35 uses entry 2, which
        // begins at twice the page's width. This counts from a page that begins at 0, 0.
        const size_t row = static_cast<size_t>(place.top + y) / kRowsApart;
        for (int x = 0; x < width; x += kStep) {
            const int across = place.left - state.seen.left + x;
            const int in_sight = sight.empty() ? 0 : sight[row * RectWidthOf(doc->whole()) + place.left + x];
            // The added ones keep a pixel without paint, or one that is covered, from counting as
            // nothing. The distances to the nearer edges favour the middle: in a pane 200 wide, a
            // pixel at 10 weighs 10 and one at 100 weighs 100.
            work += (kPaint * paint_in(paint[x], doc) + 1) * selected_amount(selection[x]) * (in_sight + 1) *
                    std::min(across, seen_width() - across) * std::min(down, seen_height() - down);
        }
    }
    return work;
}

// In the middle, unless there is much more to work on elsewhere; then as near to it as may be.
void find_first_place(canvas* doc) {
    bool plain = false;
    const bool selected = doc && is_selection(doc, &plain) && !plain;
    const std::vector<uint8_t> sight = changes_in_sight(doc);
    const int middle_h = state.offset_h, middle_v = state.offset_v;
    struct PanePlace {
        int64_t work;
        int h, v;
    };
    std::vector<PanePlace> places;
    const auto consider = [&](int h, int v) {
        state.offset_h = h, state.offset_v = v;
        const int64_t work = work_in_pane(doc, selected, sight);
        places.push_back({work, state.offset_h, state.offset_v});
    };
    // The middle has to go first: it becomes the front entry, and it sets state.seen, from which
    // the stride below is taken.
    consider(middle_h, middle_v);
    places.front().work *= 2;
    // Half a pane at a time, so that neighbouring places overlap. At least 1, or the loops would
    // not advance.
    const int across = std::max(1, seen_width() / 2), down = std::max(1, seen_height() / 2);
    for (int v = -down; v < RectHeightOf(state.source); v += down)
        for (int h = -across; h < RectWidthOf(state.source); h += across)
            consider(h, v);
    const int64_t most = std::ranges::max(places, {}, &PanePlace::work).work;
    // Places with at least four fifths of the most work stay, and the nearest to the middle wins.
    // If the best has 1000, a middle with 450 counts as 900 and is kept; one with 300 counts as
    // 600 and drops out. With no work anywhere all of them stay.
    std::erase_if(places, [&](const PanePlace& place) { return place.work < most / 5 * 4; });
    const PanePlace best = std::ranges::min(
        places, {}, [&](const PanePlace& place) { return std::hypot(place.h - middle_h, place.v - middle_v); });
    state.offset_h = best.h, state.offset_v = best.v;
}

// Where it lies in the dialog: in the middle of the pane.
Rect place_in_pane() {
    // Half of the spare room goes before it: 150 pixels in a pane 200 wide begin 25 from its left.
    const int left = state.pane.left + (RectWidthOf(state.pane) - seen_width()) / 2;
    const int top = state.pane.top + (RectHeightOf(state.pane) - seen_height()) / 2;
    return make_rect(top, left, top + seen_height(), left + seen_width());
}

void read_mask_row(const mask_entry& entry, int row, int col, int count, uint32_t* pixels) {
    uint8_t outside = 0;
    int left = 0, top = 0;
    // The stored tiles begin at the corner of the mask's own rectangle, at the layer's offset for
    // a layer's channel, and otherwise at 0, 0.
    if (const auto* mask = dynamic_cast<const layer_mask*>(entry.mask)) {
        const Rect full = mask->GetFullRect();
        left = full.left;
        top = full.top;
        outside = mask->Outside();
    } else if (entry.kind == MaskKind::LayerChannel && entry.layer) {
        left = entry.layer->offset_h;
        top = entry.layer->offset_v;
    }
    // Only the chosen byte is replaced, first with the value outside the mask and then, where
    // tiles exist, with what they hold. The other three bytes stay as the caller left them.
    const int shift = 8 * state.mask_byte;
    for (int i = 0; i < count; ++i)
        pixels[i] = (pixels[i] & ~(0xFFu << shift)) | uint32_t{outside} << shift;
    // The part of the row that the tiles cover, counted from col: with the mask's left at 50 and
    // col 30, it begins at pixel 20. A tile is four times as many pixels wide as it is high.
    const int first = std::max(0, left - col);
    const int end = std::min(count, left + 4 * kTileSide * entry.mask->pixels->GetXTiles() - col);
    if (row >= top && row < top + kTileSide * entry.mask->pixels->GetYTiles() && first < end)
        entry.mask->pixels->pb_get_mask(row - top, col + first - left, end - first, pixels + first, state.mask_byte,
                                        false);
}

// A part of the picture, given by its place in the document, or of the document with all that lies over and under it.
void read_source(std::vector<uint32_t>& pixels, const Rect& place, bool composited) {
    const int width = RectWidthOf(place);
    const mask_entry* mask = selected_mask();
    composite_start();
    for (int i = 0; i < RectHeightOf(place); ++i) {
        uint32_t* row = &pixels[static_cast<size_t>(i) * width];
        if (mask) {
            // When the mask goes into the lowest byte, the other bytes come from the document's
            // own pixels, so they must be read before the mask is laid over them.
            if (state.mask_byte == 0)
                canvas::main_buffer->color_plane->pb_get_extended(place.top + i, place.left, width, row);
            read_mask_row(*mask, place.top + i, place.left, width, row);
            // To be looked at, the mask becomes grey: a value of 0x80 gives 0x808080.
            for (int x = 0; x < width && composited; ++x)
                row[x] = (row[x] >> 8 * state.mask_byte & 255) * 0x010101;
        } else if (composited) {
            pb_get_composited_extended(canvas::main_buffer, static_cast<int16_t>(place.top + i), place.left,
                                       static_cast<int16_t>(width), row);
        } else {
            preview_p->color_plane->pb_get_extended(place.top - preview_p->offset_v + i,
                                                    place.left - preview_p->offset_h, width, row);
        }
    }
}

void match_colors() {
    if (!prefs.color_management) return;
    uint32_t* pixels = state.pixels.data();
    // Converts in place, so it may run only once on freshly filled pixels; a second run would
    // shift the colours again.
    GetUmbraneCMM()->MatchPixelsPreview(pixels, pixels, seen_width() * seen_height());
}

// The finished rows with what lies around them.
void show_among_the_rest(const std::vector<uint32_t>& finished) {
    const Rect place = in_document(state.shown);
    // The surroundings are read first because they fill the whole buffer; the finished rows then
    // go over them. When both rectangles agree, those rows cover everything.
    if (place != state.seen) read_source(state.pixels, state.seen, true);
    // The rows change their length here. If 200 pixels are seen across, and the part begins 20 to
    // the right and 10 down, its first pixel goes to index 10 * 200 + 20 = 2020.
    for (int y = 0; y < shown_height(); ++y)
        std::copy_n(&finished[static_cast<size_t>(y) * shown_width()], shown_width(),
                    &state.pixels[static_cast<size_t>(place.top - state.seen.top + y) * seen_width() + place.left -
                                  state.seen.left]);
}

// The effect works on its part of what is seen; the rest is as it is.
bool work_on_shown(const std::function<bool()>& work) {
    find_shown_part();
    // The work has to leave its rows in state.pixels, by way of preview_write_end. With nothing to
    // work on it isn't called, and the plain document fills the pane.
    if (!EmptyRect(&state.shown)) return work();
    read_source(state.pixels, state.seen, true);
    match_colors();
    return true;
}

// Of a page that was made smaller, the place under the pointer stays there at its own size.
void show_at_own_size(Point where) {
    // The small place has to be taken before anything calls find_shown_part again, since it
    // depends on the reduced size that preview_by_lines left in state.seen.
    const Rect small = place_in_pane(), source = in_document(state.source), page = page_of_preview();
    const double step = std::exchange(state.step, 1);
    // With a step of 4, a pointer 50 into the small page and 60 into the pane means page position
    // 200, so the pane begins at 140 and position 200 lands under the pointer.
    const auto start = [step](int on_small, int on_pane) { return static_cast<int>(on_small * step) - on_pane; };
    state.offset_h = page.left + start(where.h - small.left, where.h - state.pane.left) - source.left;
    state.offset_v = page.top + start(where.v - small.top, where.v - state.pane.top) - source.top;
}

} // namespace

bool preview_init(DialogRef dialog, picture* p, const Rect* source, const Rect* pane, bool modifies_mask,
                  bool composited, bool whole) {
    preview_term();
    state.dialog = dialog;
    state.pane = *pane;
    state.source = *source;
    state.whole_picture = whole ? p : nullptr;
    state.modifies_mask = modifies_mask;
    state.composited = composited;
    // Centres the pane on the source: 300 across with a pane of 100 gives 100. The result is
    // negative when the source is the smaller one.
    state.offset_h = RectWidthOf(*source) / 2 - RectWidthOf(*pane) / 2;
    state.offset_v = RectHeightOf(*source) / 2 - RectHeightOf(*pane) / 2;
    state.mask_byte = 3;
    state.whole_page = false;
    state.step = 1;
    preview_error = false;
    // Without a picture the dialog still works: preview_p stays null and draw_preview fills the
    // pane with grey.
    if (!p) return true;
    const size_t largest = static_cast<size_t>(RectWidthOf(*pane)) * RectHeightOf(*pane);
    try {
        state.result.assign(largest, kWhitePixel);
        state.pixels.assign(largest, kWhitePixel);
    } catch (const std::bad_alloc&) {
        preview_term();
        return false;
    }
    preview_p = p;
    find_first_place(canvas::main_buffer);
    // The search leaves the rectangles of the last place it tried, so they are made anew for the
    // chosen one.
    find_shown_part();
    return true;
}

void preview_whole_page(std::function<void()> draw) {
    if (!preview_p) return;
    state.whole_page = true;
    state.draw = std::move(draw);
    const Rect page = page_of_preview();
    const auto steps = [](double length, int room) { return length / std::max(room, 1); };
    // The tighter direction decides: a page of 2000 by 1000 in a pane of 200 by 200 needs steps of
    // 10 and 5, and gets 10. A page that fits keeps 1 and goes the ordinary way.
    state.step = std::max(
        {steps(RectWidthOf(page), RectWidthOf(state.pane)), steps(RectHeightOf(page), RectHeightOf(state.pane)), 1.0});
    if (state.step == 1) return find_shown_part();
    // The buffers now have to hold a full line of the page, which can be longer than the whole
    // pane has pixels.
    const size_t most = std::max(state.pixels.size(), static_cast<size_t>(RectWidthOf(page)));
    state.result.resize(most), state.pixels.resize(most);
}

bool preview_by_lines(const std::function<bool()>& work) {
    if (!preview_p) return work();
    if (state.step == 1) return work_on_shown(work);
    constexpr int kMost = 1'000'000; // pixels: of larger pages some lines are left out, but two in each step stay
    const Rect page = page_of_preview();
    const int across = RectWidthOf(page), down = RectHeightOf(page);
    // For 2000 by 1000 at a step of 10, half the step is 5, but the limit is 1 + 2 = 3, so every
    // third line is worked on.
    const int apart = std::clamp(static_cast<int>(state.step / 2), 1, 1 + across * down / kMost);
    const int width = std::max(1, static_cast<int>(std::lround(across / state.step)));
    const int height = std::max(1, static_cast<int>(std::lround(down / state.step)));
    std::vector<uint32_t> small;
    std::vector<std::array<int, 3>> sums(width);
    for (int row = 0; row < height; ++row) {
        std::ranges::fill(sums, std::array<int, 3>{});
        const int end = page.top + (row + 1) * down / height;
        int lines = 0;
        for (state.line = page.top + row * down / height; state.line < end; state.line += apart, ++lines) {
            if (!work_on_shown(work)) return false;
            for (int h = 0; h < width; ++h)
                for (int x = h * across / width; x < (h + 1) * across / width; ++x)
                    for (int channel = 0; channel < 3; ++channel)
                        sums[h][channel] += state.pixels[x] >> 8 * channel & 255;
        }
        for (int h = 0; h < width; ++h) {
            const auto [blue, green, red] = sums[h];
            // Never zero: the step is above 1, so each small pixel has at least one line and one
            // column. Four lines of ten columns make an average over 40 pixels.
            const int all = lines * ((h + 1) * across / width - h * across / width);
            small.push_back(static_cast<uint32_t>(red / all << 16 | green / all << 8 | blue / all));
        }
    }
    // Gathered apart until now because each line of work overwrites state.pixels.
    std::ranges::copy(small, state.pixels.begin());
    // Gives the small picture's size to place_in_pane and draw_preview. The next find_shown_part
    // replaces it with a single line again.
    state.seen = make_rect(0, 0, height, width);
    return true;
}

void preview_term() {
    // The dialog and its pane are kept, so a later draw_preview still paints the pane grey.
    preview_p = nullptr;
    state.result = {};
    state.pixels = {};
}

void preview_clip_rect(picture** p, Rect* r, bool whole) {
    *p = whole && preview_p ? state.whole_picture : preview_p;
    // The rectangle is left untouched when there is no picture, so callers must look at the
    // picture first.
    if (!*p) return;
    find_shown_part();
    *r = state.shown;
}

uint32_t* preview_write_start() {
    if (!preview_p) return nullptr;
    find_shown_part();
    // The effect finds its input already in the rows that it is to overwrite, packed at the
    // distance that preview_write_next_scan answers.
    read_source(state.result, in_document(state.shown), state.composited);
    return state.result.data();
}

int16_t preview_write_next_scan(uint32_t* row, int16_t count) {
    // An effect that wrote too few pixels gets the rest of its row in white: with 90 of 100, the
    // last 10.
    std::fill(row + std::min<int>(count, shown_width()), row + shown_width(), kWhitePixel);
    return static_cast<int16_t>(shown_width());
}

void preview_write_end(uint32_t* next_row, int16_t rows) {
    if (!preview_p) return;
    const bool shows_canvas = preview_p->is_document && !state.composited;
    // Holds only until this function returns, and leaves the flag on if it was on already.
    const ScopedValue its_paint(hidden_canvas_counts, hidden_canvas_counts || shows_canvas);
    const int missing = std::max(0, shown_height() - rows);
    // Rows that the effect did not reach, as after an early stop, become white instead of showing
    // the untouched source.
    std::fill_n(next_row, static_cast<size_t>(missing) * shown_width(), kWhitePixel);
    if (state.composited || selected_mask()) {
        show_among_the_rest(state.result);
    } else {
        const Rect place = in_document(state.shown);
        // A buffer of its own, since the compositing reads the effect's rows from state.result
        // while it writes.
        std::vector<uint32_t> finished(state.result.size());
        composite_start();
        pb_get_composited_bitmap_preview(canvas::main_buffer, finished.data(), static_cast<int16_t>(shown_height()),
                                         static_cast<int16_t>(shown_width()), &place, state.result.data(),
                                         state.modifies_mask, preview_p);
        show_among_the_rest(finished);
    }
    // Last, when the effect's part and its surroundings are both in place, so that they are
    // converted together and once.
    match_colors();
}

void preview_mask_component(int16_t byte) { state.mask_byte = byte; }

void draw_preview() {
    constexpr uint32_t kGrey = 0x808080;
    if (!state.dialog) return;
    const PortGuard port(GetDialogPort(state.dialog));
    if (!preview_p || preview_error) {
        Look::fill(state.pane, kGrey);
        return;
    }
    const Rect whole{0, 0, static_cast<int16_t>(seen_height()), static_cast<int16_t>(seen_width())};
    const Rect place = place_in_pane();
    // Where the page is smaller than the pane, the strips beside it are filled separately, so the
    // picture itself is not painted over first.
    const Region around = Region(state.pane) - Region(place);
    for (const Rect& margin : around.rects())
        Look::fill(margin, Look::colours().well);
    PixMap map;
    map.baseAddr = reinterpret_cast<Ptr>(state.pixels.data());
    map.rowBytes = 4 * seen_width();
    map.bounds = whole;
    map.pixelSize = 32;
    const PenGuard colors;
    // CopyBits tints what it copies with the port's colours unless they are black on white.
    ForeColor(blackColor);
    BackColor(whiteColor);
    CopyBits(&map, GetPortBitMapForCopyBits(GetDialogPort(state.dialog)), &whole, &place, ditherCopy, nullptr);
}

void preview_inval() {
    if (preview_p) InvalWindowRect(GetDialogWindow(state.dialog), &state.pane);
}

bool preview_get_pixel(Point where, uint32_t* pixel) {
    const Rect place = place_in_pane();
    // The margins beside the picture have no pixels, so a point there gives false although it is
    // in the pane. What is read is the finished result, after any colour matching.
    if (!preview_p || !PtInRect(where, &place)) return false;
    *pixel = state.pixels[static_cast<size_t>(where.v - place.top) * seen_width() + where.h - place.left];
    return true;
}

void preview_null_event(const EventRecord& event) {
    if (!preview_p) return;
    if (!PtInRect(event.where, &state.pane))
        set_arrow_cursor();
    else
        Tessary::Umbrane::CCursor::set_cursor(state.step > 1 ? kZoomInCursor : kHandCursor);
}

void preview_mouse_down(const EventRecord& event) {
    if (!preview_p || !PtInRect(event.where, &state.pane)) return;
    const ScopedValue step(state.step, state.step); // after the press the page is small again
    const bool was_small = state.step > 1;
    // The step has to drop to 1 before the effect draws, or it would make the reduced page again.
    if (was_small) show_at_own_size(event.where), state.draw();
    Point before = event.where, now = before;
    for (MouseTrackingResult what = 0; what != kMouseTrackingMouseUp;) {
        Tessary::Umbrane::CCursor::set_cursor(kHandCursor);
        // An error ends the drag like a release, so the cursor and the pane are still put right
        // below.
        if (TrackMouseLocation(GetDialogPort(state.dialog), &now, &what) != noErr) break;
        if (now == before) continue;
        // The picture follows the hand.
        state.offset_h += before.h - now.h;
        // Moving the hand 10 down lowers the offset by 10, so earlier rows come into view.
        // Overshoot is clamped with the next find_shown_part and does not build up.
        state.offset_v += before.v - now.v;
        before = now;
        if (was_small) {
            state.draw();
            continue;
        }
        find_shown_part();
        // While the hand moves, the pane shows the document without the effect's work; only the
        // pressed place of a reduced page is computed anew at each move.
        read_source(state.pixels, state.seen, true);
        match_colors();
        draw_preview();
    }
    set_arrow_cursor();
    preview_inval();
}
