/*
 * Selects pixels by colour, from clicks of the mouse or from script commands. Places of the target
 * picture are gathered in sampled and their colours in sample_cube; both outlive a click, so the
 * last sample can be used again. select_by_sample first records the click and then runs wand_fill,
 * which turns the colours into a map, searches from the first place or through the whole limit,
 * and writes the result into the top bytes of the document's color_plane. There 0 is fully
 * selected and kUnselected is not selected. In a script, options come first, then further places,
 * and the down command starts the work.
 */
#include "Source/Selections/MagicWand.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/PicDB/TopBytes.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/MetaUndo.h"
#include "Source/Core/Rectangles.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/StepCommands.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/SelectingTools.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/TokenRegistry.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/ColourCube.h"
#include "Source/Selections/Fill/PaintBucket.h"
#include "Source/Selections/Fill/SeedFill.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/brushcontrols/WaterControls.h"

#include <cstddef>

wand_settings wand;
std::optional<Rect> wand_rt_limit;

namespace {

// Settings are 16.16 numbers, so this is 255 * 65536 = 16711680. The setters clamp to it.
constexpr Fixed kLargestSetting = 255 * kFixedOne;

// Filled together with sampled. It is emptied by start_sample, and by wand_fill when paint has
// been dried and the same places have to be looked at again.
Color_cube sample_cube;
// Places of the target whose colours are looked for. The search begins at the first; without any there is no sample.
std::vector<Point> sampled;
std::vector<DocPoint> played_places; // of the page, for the next click in a script
SelectionStyle wand_sel_style = SelectionStyle::replace;

// The selection that was in force until the wand was chosen. A first click with Shift or Alt goes on with it, and Undo
// of any first click brings it back.
struct {
    const canvas* doc = nullptr;
    std::optional<saved_selection> selection;

    // A dropped selection leaves its bounds in the document. While these still agree with the copy
    // and nothing is active, the copy is taken to be the document's latest selection.
    bool IsOf(const canvas& asked) const {
        return selection && doc == &asked && !asked.selection_active && selection->bounds == asked.selection_bounds;
    }
} put_aside;

// Each colour byte is compared by itself, and the top byte is left out. With a tolerance of 32,
// bytes 100 and 132 agree and 100 and 133 don't; one byte too far apart is enough to fail.
bool within_tolerance(uint32_t a, uint32_t b) {
    const int most = nearest_whole(wand.tolerance);
    return std::ranges::all_of(std::array{0, 8, 16}, [=](int shift) {
        return std::abs(static_cast<int>(a >> shift & 255) - static_cast<int>(b >> shift & 255)) <= most;
    });
}

// A place counts with those around it that have its colour. Beside an edge they may lie on the other side. True when it
// brings a new colour.
bool sample_around(picture& target, Point p) {
    const Rect whole = target.whole();
    if (!PtInRect(p, &whole)) return false;
    // A layer is compared by its look over white, a document by what it stores. All colours put
    // into the cube have to go through the same reading.
    const LayerReading reading = target.is_document ? LayerReading::stored : LayerReading::over_white;
    const auto colour_at = [&](int x, int y) {
        uint32_t pixel = 0;
        read_wet_combined(&target, {false, y, x, 1}, &pixel);
        return as_compared(pixel, reading);
    };
    const uint32_t here = colour_at(p.h, p.v);
    bool is_new = sample_cube.add_to_set(here);
    // The |= has no short cut, so a neighbour's colour enters the cube even when is_new is already
    // true. Neighbours are compared with the middle place, not with each other.
    const auto add = [&](int x, int y) {
        if (const uint32_t beside = colour_at(x, y); within_tolerance(here, beside))
            is_new |= sample_cube.add_to_set(beside);
    };
    // The four sides are looked at, without the corners. The tests keep the reading inside the
    // picture when the place lies on its rim.
    if (p.h > 0) add(p.h - 1, p.v);
    if (p.h < target.width - 1) add(p.h + 1, p.v);
    if (p.v > 0) add(p.h, p.v - 1);
    if (p.v < target.height - 1) add(p.h, p.v + 1);
    return is_new;
}

// A place that adds no colour is left out of sampled. Dragging over an even area therefore records
// few places, and playing them still gives the same colours.
void sample_also(picture& target, Point p) {
    if (sample_around(target, p)) sampled.push_back(p);
}

// The test comes before anything is cleared, so a click outside the picture leaves the former
// sample usable. After true, sampled holds at least the seed, since the first colour is new to an
// empty cube.
bool start_sample(picture& target, Point seed) {
    if (const Rect whole = target.whole(); !PtInRect(seed, &whole)) return false;
    finish_drying(); // a script finds the same colours
    sample_cube.clear();
    sampled.clear();
    sample_also(target, seed);
    return true;
}

// The map tells how well a colour fits, up to kUnselected for a full fit. With kUnselected at 255,
// an amount of 200 gives a mask byte of 55 when selecting and of 200 when subtracting.
uint32_t map_cube_to_mask(const Color_cube& map, uint32_t pixel) {
    return wand_sel_style == SelectionStyle::subtract ? map.amount(pixel) : kUnselected - map.amount(pixel);
}

// Writes the found runs into the mask, one band of tiles at a time. Bytes outside the runs keep
// their value, which is how adding and subtracting leave the rest of the selection alone.
void fillmaskbitset(canvas& doc, const FillRegion& region, const Color_cube& map) {
    Rect band = region.totrect;
    const int width = RectWidthOf(band);
    std::vector<uint32_t> row(width);
    // Room for one band at its tallest. A band ends at the next tile boundary and so has at most
    // kTileSide rows.
    std::vector<uint8_t> bytes(size_t{kTileSide} * width);
    const LayerReading reading = region.search.reading;
    // With empty bounds there is no old mask to keep, so rows start as unselected without being
    // read.
    const bool nothing_yet = EmptyRect(&doc.selection_bounds);
    const uint8_t whole = wand_sel_style == SelectionStyle::subtract ? kUnselected : 0;
    // As the tiles lie, so that even ones are found.
    for (int top = band.top; top < region.totrect.bottom; top = band.bottom) {
        band.top = static_cast<int16_t>(top);
        // Were kTileSide 64, rows 70 to 200 would go in bands 70 to 128, 128 to 192 and 192 to
        // 200. Just the first and last band can be lower than a tile.
        band.bottom = static_cast<int16_t>(std::min<int>((top / kTileSide + 1) * kTileSide, region.totrect.bottom));
        for (int y = band.top; y < band.bottom; ++y) {
            uint8_t* line = &bytes[size_t{1} * (y - band.top) * width];
            if (nothing_yet)
                std::fill_n(line, width, kUnselected);
            else
                ReadTopBytes(*doc.color_plane, y, band.left, width, line);
            region.for_each_run(y, band.left, band.right, [&](int x, int count) {
                uint8_t* out = line + x - band.left;
                // Without soft edges each found pixel gets the same byte, so its colour needn't be
                // read again.
                if (!map.has_soft_edges()) return void(std::fill_n(out, count, whole));
                const std::span run = std::span(row).first(count);
                region.search.target.read(y, x, run);
                std::ranges::transform(run, out, [&](uint32_t pixel) {
                    // The map has to be asked with the colour in the form that the search
                    // compared, or a found pixel could get the amount of another colour.
                    return map_cube_to_mask(map, reading == LayerReading::stored ? pixel : as_compared(pixel, reading));
                });
            });
        }
        WriteTopBytes(*doc.color_plane, band, bytes.data());
    }
}

// Selected pixels beside unselected ones get a mean of their neighbours and of what their colour deserves. The
// rectangle's own rim goes on beyond it, so straight sides stay sharp.
void antialias_mask_edge(canvas& doc, Rect r, Color_cube& map) {
    constexpr int kSmoothing = 3;
    // This changes the caller's map, so fillmaskbitset has to be done with it before.
    map.smooth(kSmoothing);
    if (const Rect whole = doc.whole(); !SectRect(&r, &whole, &r)) return;
    const int width = RectWidthOf(r);
    std::vector<uint32_t> row(width);
    // One entry more on each side lets the loops look at x - 1 and x + 1 without tests. The pixel
    // at x stands at index x + 1.
    std::vector<uint8_t> above(width + 2), here(width + 2), below(width + 2), on_edge(width);
    const auto read = [&](int y, std::vector<uint8_t>& bytes) {
        // Rows above and below the rectangle repeat its first and last row, and the entries at the
        // sides repeat their neighbours. The rim thus never looks like an edge by itself.
        ReadTopBytes(*doc.color_plane, std::clamp<int>(y, r.top, r.bottom - 1), r.left, width, bytes.data() + 1);
        bytes.front() = bytes[1], bytes.back() = bytes[width];
    };
    // The loop begins by moving the rows up, so the first row goes into below and the one before
    // it into here.
    read(r.top - 1, here);
    read(r.top, below);
    for (int y = r.top; y < r.bottom; ++y) {
        // The three rows are copies made before row y is written. Each mean is therefore taken
        // from the mask as it was, and smoothing doesn't creep downwards.
        above.swap(here), here.swap(below);
        read(y + 1, below);
        const uint8_t *a = above.data(), *h = here.data(), *b = below.data();
        uint8_t *edge = on_edge.data(), any = 0;
        for (int x = 0; x < width; ++x) {
            const auto out = [x](const uint8_t* at) {
                return (at[x] == 255) | (at[x + 1] == 255) | (at[x + 2] == 255);
            };
            // An edge pixel is selected at least in part and has a byte of 255 among the nine
            // places around and including it. Unselected pixels are never changed, so the
            // selection doesn't grow.
            any |= edge[x] = (h[x + 1] != 255) & (out(a) | out(h) | out(b));
        }
        if (!any) continue;
        doc.color_plane->pb_get(y, r.left, width, row.data());
        for (int x = 0; x < width; ++x) {
            if (!edge[x]) continue;
            const uint32_t sides = a[x + 1] + h[x] + h[x + 2] + b[x + 1], corners = a[x] + a[x + 2] + b[x] + b[x + 2];
            // The weights add up to 48 + 4 * 30 + 4 * 22 = 256, so the result stays within a byte.
            // At a straight side with three unselected neighbours and a colour that deserves 0, it
            // is (30 * 255 + 22 * 510) >> 8 = 73. The pixel's own old byte has no part in it.
            row[x] = with_top_byte(row[x], (48 * map_cube_to_mask(map, row[x]) + 30 * sides + 22 * corners) >> 8);
        }
        doc.color_plane->pb_put(y, r.left, width, row.data());
    }
}

// Needs at least one place in sampled, as its first place is read unasked. Further places bring
// colours but are no starting points for the search.
void wand_fill(canvas* doc, picture& target, bool contiguous) try {
    const Rect page = doc->whole();
    Point seed;
    // sampled is in the target's own coordinates, while the search and the mask use those of the
    // page. A layer may reach beyond the page, and a seed out there selects nothing.
    SetPt(&seed, sampled.front().h + target.offset_h, sampled.front().v + target.offset_v);
    if (!PtInRect(seed, &page)) return;
    const WaitCursor wait;
    std::optional<CMetaUndo> one_step;
    // Wet paint is dried before the search, and one_step lives to the end of the function so that
    // one Undo covers drying and selecting. A locked target isn't dried.
    if (target.digital_wet && !target.digital_wet->AllDry() && !is_locked(&target)) {
        one_step.emplace(doc, L"Undo", L"Wand");
        // Drying stays out of the script, since a played click comes through here and dries by
        // itself.
        const RecordingPause pause;
        dry_wet_paint();
        // Drying can change colours, so the cube is filled anew from the same places. sampled
        // itself stays as it was recorded.
        sample_cube.clear();
        for (const Point p : sampled)
            sample_around(target, p);
    }
    Color_cube map;
    // The default tolerance of 32 is passed as 8, and a feather of 0 as 255.
    map.build_map_cube(sample_cube, nearest_whole(wand.tolerance) / 4, 255 - nearest_whole(wand.feather));
    FillRegion region(
        {{*doc, target}, wand_rt_limit.value_or(page), Match::colour_set, LayerReading::over_white, 0, &map});
    // Either what hangs together with the seed, or each fitting pixel within the limit.
    contiguous ? region.seed_fill_search(seed) : region.find_colors_in_rt();

    tell_if_outside_ends();
    // The undo step has to be saved while the old mask is still whole, before clear_selection and
    // the filling.
    save_selection_undo(doc, kWandCommand);
    // The step was saved when the selection had already been dropped. Putting the copy in its
    // place makes Undo return to what was selected before the wand was chosen.
    if (open_undo_step && put_aside.IsOf(*doc)) {
        open_undo_step->selection = put_aside.selection;
        open_undo_step->selected = put_aside.selection->active;
    }
    put_aside.selection.reset();
    // Adding to or subtracting from nothing starts clean too. Otherwise fillmaskbitset would go on
    // with the bytes of a dropped selection whose bounds are still there.
    if (wand_sel_style == SelectionStyle::replace || !is_selection(doc, nullptr)) clear_selection(doc);
    doc->rect_selection = false;
    fillmaskbitset(*doc, region, map);
    const Rect& changed = region.totrect;
    if (wand.antialias) antialias_mask_edge(*doc, changed, map);
    dirty_selection(&changed);
    delete_all_friskets(doc);
    frisket_draw_select(kDrawInside);
    done_with_undo();
    note_selection_change(doc);
} catch (const std::bad_alloc&) { // the search asks for all that it needs before anything changes
    stop_alert(kNoMemoryMessage);
}

// --- In scripts

constexpr int16_t kAntialias = 1, kContiguous = 2;
// The settings as a script command carries them. The fields are reached through their offsets and
// the kinds named in kOptionFields, so a changed type here needs a changed kind there.
struct wand_options {
    Fixed tolerance = 0, feather = 0;
    int16_t flags = 0;
    SelectionStyle style = SelectionStyle::replace;
};
// The field called antialias holds two flags and so goes up to 3: 1 for antialias, 2 for
// contiguous, 3 for both.
constexpr token_field kOptionFields[] = {
    {"tolerance", kFixedField, offsetof(wand_options, tolerance), 0, 255, {407}, false, "%.0f"},
    {"feather", kFixedField, offsetof(wand_options, feather), 0, 255, {408}, false, "%.0f"},
    {"antialias", kShortField, offsetof(wand_options, flags), 0, 3, {409}},
    {"sel_style", kShortField, offsetof(wand_options, style), 0, 2, {426}},
};
constexpr token_field kSeedFields[] = {
    {"h", kLongField, offsetof(DocPoint, h), -32767, 100000000, {0, list_row::kNone}},
    {"v", kLongField, offsetof(DocPoint, v), -32767, 100000000, {0, list_row::kNone}},
};

// What is too large for a setting is its 16.16 form, as older texts have it.
bool parse_setting(char** cursor, const char* keyword, Fixed& setting) {
    double number = 0;
    if (!kw_double(cursor, keyword, &number, 0, kLargestSetting)) return false;
    // 32 becomes 32 * 65536 = 2097152, and 2097152 is kept as it is. Both texts give the same
    // setting.
    setting = Truncate(number > nearest_whole(kLargestSetting) ? number : number * kFixedOne + 0.5);
    return true;
}

// The words have to come in this order and fill the line. The command is passed on when all of it
// could be read; a failure leaves nothing behind in the channel.
bool parse_options(session_channel* channel, char** cursor) {
    wand_options read;
    int16_t style = 0;
    if (!parse_setting(cursor, "tolerance", read.tolerance) || !parse_setting(cursor, "feather", read.feather) ||
        !kw_short(cursor, "antialias", &read.flags, 0, kAntialias | kContiguous) ||
        !kw_short(cursor, "sel_style", &style, 0, 2) || !assure_eol(cursor))
        return false;
    read.style = static_cast<SelectionStyle>(style);
    rec_fields(token_magic_wand_options, kOptionFields, &read, false, channel);
    return true;
}

void rec_options(bool contiguous, SelectionStyle style) {
    const auto flags = static_cast<int16_t>((wand.antialias ? kAntialias : 0) | (contiguous ? kContiguous : 0));
    const wand_options options{wand.tolerance, wand.feather, flags, style};
    rec_fields(token_magic_wand_options, kOptionFields, &options);
}

// The options have to come first, as playing them forgets the limit and the waiting places.
void rec_magic_wand_down(const picture& target, bool contiguous) {
    rec_options(contiguous, wand_sel_style);
    if (wand_rt_limit) rec_limit_rect(*wand_rt_limit);
    // Runs backwards so that the seed comes last, as the command that starts the search. Three
    // places are written as samples 2 and 1, then down 0.
    for (size_t i = sampled.size(); i-- > 0;) {
        const DocPoint place(sampled[i].h + target.offset_h, sampled[i].v + target.offset_v);
        rec_fields(i > 0 ? token_magic_wand_sample : token_magic_wand_down, kSeedFields, &place);
    }
}

void select_by_sample(canvas* doc, picture& target, bool contiguous) {
    rec_magic_wand_down(target, contiguous);
    wand_fill(doc, target, contiguous);
}

// The reverse of what rec_magic_wand_down adds. For a layer moved 10 to the right, 30 on the page
// is 20 in the layer.
Point place_in(const picture& target, Point recorded, const playback_state& state) {
    const Point place = played_place(recorded, state);
    const bool on_page = state.version >= kPlacesOnPage; // before, it was a place of the planes
    return on_page ? offset_point(place, -target.offset_h, -target.offset_v) : place;
}

} // namespace

void rec_wand_options() { rec_options(wand.contiguous, SelectionStyle::replace); }

// Values out of range are brought to the nearest end, not refused. Scripts come through the same
// setters, so the controls follow them too.
void set_wand_tolerance(Fixed value) {
    wand.tolerance = std::clamp(value, 0, kLargestSetting);
    update_wand_info();
}

void set_wand_color_feather(Fixed value) {
    wand.feather = std::clamp(value, 0, kLargestSetting);
    update_wand_info();
}

void set_wand_antialias(bool on) {
    wand.antialias = on;
    update_wand_info();
}

void set_wand_contiguous(bool on) {
    wand.contiguous = on;
    update_wand_info();
}

void update_wand_info() {
    update_fixed_dispatcher(UpdateCategory::WandColorFeather, wand.feather, false);
    update_fixed_dispatcher(UpdateCategory::WandTolerance, wand.tolerance, false);
    update_bool_dispatcher(UpdateCategory::WandAntialias, wand.antialias, false);
    update_bool_dispatcher(UpdateCategory::WandContiguous, wand.contiguous, false);
    update_short_dispatcher(UpdateCategory::WandSelectionMode, GetWandSelectionMode(), false);
}

void reset_magic_wand() {
    SetWandSelectionMode(kNewSelectionMode);
    // All settings but the feather go back to their defaults: tolerance 32, antialias and
    // contiguous on.
    wand = {.feather = wand.feather};
    update_wand_info();
    select_nothing(canvas::main_buffer);
    reset_wand_internals();
}

void put_selection_aside(canvas* doc) {
    constexpr int16_t kReselect = 276;
    // The copy has to be made before the selection is dropped below. If nothing is selected, an
    // older copy is forgotten as well.
    put_aside = {doc, is_selection(doc, nullptr) ? std::optional(saved_selection(*doc)) : std::nullopt};
    if (deselect_in_passing(doc)) show_hint(kReselect);
    doc->rect_selection = false;
}

// The cube may keep its colours: with sampled empty nothing selects by them, and start_sample
// clears it.
void reset_wand_internals() {
    sampled.clear();
    wand_rt_limit.reset();
}

picture* get_picture(canvas* doc) {
    if (!doc) doc = canvas::main_buffer;
    if (!is_floating(doc)) return doc;
    drop_pending_floater(doc);
    // Read after the pending floater has been dropped, so that the layer is the one current from
    // then on.
    cruiser* current = doc->current_layer;
    return current && current->has_pixels() ? static_cast<picture*>(current) : nullptr;
}

void magic_wand_mouse_down(const DocEvent& e, SelectionStyle style, bool new_sample) {
    picture* target = e.canvas ? get_picture(e.canvas) : nullptr;
    if (!target) return show_hint(LayerHint::NoPixels);
    // From the window to the document, then to the target's own coordinates, in which sampled is
    // kept.
    const auto own = [&](Point local) {
        Point p;
        e.area->window_point_to_picture_point(local, &p);
        SetPt(&p, p.h - target->offset_h, p.v - target->offset_v);
        return p;
    };
    if (new_sample) {
        // A new sample searches the whole page again. When the last sample is used again, the
        // limit stays.
        wand_rt_limit.reset();
        if (!start_sample(*target, own(e.localPoint))) return;
        follow_pointer(e, false, [&](Point local) { sample_also(*target, own(local)); });
    }
    // So it is after reset_wand_internals, when there is no last sample to go on with.
    if (sampled.empty()) return;
    // Without an active selection wand_fill would clear the mask, and there would be nothing to
    // add to or subtract from.
    if (style != SelectionStyle::replace && put_aside.IsOf(*e.canvas)) do_selection_reselect(e.canvas);
    wand_sel_style = style;
    // Command and Shift together make this one click contiguous; either alone doesn't. The setting
    // stays as it is, but the click is recorded with the flag.
    select_by_sample(e.canvas, *target, wand.contiguous || (e.modifiers & (cmdKey | shiftKey)) == (cmdKey | shiftKey));
    if (target != e.canvas && is_blank(*static_cast<const layer*>(target))) show_hint(LayerHint::OnAnotherLayer);
}

bool proc_magic_wand_options(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                             bool alternate) {
    // Text has its own parser because of the two forms a setting can have. The other modes go by
    // the field table.
    if (mode == kParseMode) return parse_options(channel, cursor);
    wand_options read;
    if (!handle_fields(token_magic_wand_options, kOptionFields, &read, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    wand_sel_style = read.style;
    // Each recorded click begins with its options, so what an earlier one left is dropped here. A
    // limit and further places come after this command.
    wand_rt_limit.reset();
    played_places.clear();
    set_wand_tolerance(read.tolerance);
    set_wand_color_feather(read.feather);
    set_wand_antialias(read.flags & kAntialias);
    set_wand_contiguous(read.flags & kContiguous);
    return true;
}

bool proc_magic_wand_sample(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                            bool alternate) {
    DocPoint place;
    if (!handle_fields(token_magic_wand_sample, kSeedFields, &place, mode, channel, header, cursor, alternate))
        return false;
    // The place just waits. The down command clears the sample when it begins, so colours taken
    // now would be lost.
    if (mode == kPlayMode) played_places.push_back(place);
    return true;
}

bool proc_magic_wand_down(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    DocPoint seed;
    if (!handle_fields(token_magic_wand_down, kSeedFields, &seed, mode, channel, header, cursor, alternate))
        return false;
    picture* target = mode == kPlayMode ? get_picture(nullptr) : nullptr;
    if (!target) return true;
    // Taken out of the list before the seed is tested, so a seed outside the picture doesn't leave
    // its places to the next click.
    const std::vector<DocPoint> also = std::exchange(played_places, {});
    if (!start_sample(*target, place_in(*target, seed, played_state(cursor)))) return true;
    for (const DocPoint& place : also)
        sample_also(*target, place_in(*target, place, played_state(cursor)));
    // The options command has already set wand.contiguous, including what Command and Shift added
    // when the click was recorded.
    select_by_sample(canvas::main_buffer, *target, wand.contiguous);
    return true;
}
