/*
 * Keeps the open colour set: its records in one resizable block, their names in a string that the
 * records point into by offset, and its layout, order and flags. Edits change the records first,
 * then mark the set as changed, record the step for scripts where they do so, and refresh the
 * palette. Whatever replaces the whole set goes through empty_color_set, and make_new_color_set
 * first asks color_set_may_give_way. Spans and names handed out here refer to this storage and
 * don't survive its growth.
 */
#include "Source/Colour/ColourSet.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Events/EventQueue.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/Colour/ColourSetFile.h"
#include "Source/Colour/ColourSetPalette.h"
#include "Source/Colour/ColourSetWindow.h"
#include "Source/Colour/ColourState.h"
#include "Source/Colour/ColourTokens.h"
#include "Source/Colour/Rgb.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"

// Stops the build when a change to crec moves its colour or alters its size.
static_assert(sizeof(crec) == 28 && offsetof(crec, color) == 4);

Handle color_set_handle = nullptr;
int16_t n_colors_in_set = 0;
color_set_layout ct_layout;
int16_t global_sorttype = ColorSetOrder::Saved;
bool color_set_locked = false;
// Set by every edit here, sorting included. own_swatches is narrower: adding, replacing or
// deleting a colour sets it, sorting doesn't, and it is what makes color_set_may_give_way ask.
bool color_set_changes = false;
bool own_swatches = false;

namespace {

// Deleting a colour leaves its name here, so that the offsets in the other records stay true.
std::string names; // each with a zero at its end

int channel(uint32_t color, int shift) { return static_cast<int>(color >> shift & 0xFF); }

color_variability variability_of_brush() {
    // The half rounds to the nearest step: a share of 0.25 becomes 16384 of 65536.
    const auto fixed = [](float share) { return static_cast<Fixed>(share * kFixedOne + 0.5); };
    return {fixed(bdef.h_jitter), fixed(bdef.s_jitter), fixed(bdef.v_jitter)};
}

// Expects the new record to be in place already, as the last one.
void show_added_color() {
    fit_layout_to_colors();
    color_set_changes = own_swatches = true;
    ShowEntry(static_cast<int16_t>(n_colors_in_set - 1));
}

void show_swatches() {
    redo_csw_list();
    score_card_relayout(CPaletteMgr::GetAt(PaletteNumber::FirstWithCards), nullptr);
    update_void_dispatcher(UpdateCategory::ColorSetList, false);
}

void show_layout() {
    update_short_dispatcher(UpdateCategory::ColorSetSquareWidth, ct_layout.width, false);
    update_short_dispatcher(UpdateCategory::ColorSetSquareHeight, ct_layout.height, false);
    update_short_dispatcher(UpdateCategory::ColorSetRows, ct_layout.rows, false);
    update_short_dispatcher(UpdateCategory::ColorSetColumns, ct_layout.cols, false);
    show_swatches();
}

} // namespace

// The span points into the block, so it has to be fetched again after a colour is added or the set
// is emptied.
std::span<crec> color_set_records() {
    if (!color_set_handle) return {};
    return {reinterpret_cast<crec*>(*color_set_handle), static_cast<size_t>(n_colors_in_set)};
}

// The view ends at the name's zero, and is good until `names` changes.
std::string_view color_name(const crec& record) { return names.c_str() + record.name_offset; }

// A copy of everything, which take_color_set can put back after the open set has been replaced.
whole_color_set current_color_set() {
    const auto records = color_set_records();
    return {{records.begin(), records.end()},
            names,
            ct_layout,
            global_sorttype,
            color_set_locked,
            color_set_changes,
            own_swatches};
}

void take_color_set(const whole_color_set& set) {
    if (!empty_color_set()) return;
    // Adding the colours one by one makes the block grow under the usual checks. If room runs out,
    // the set keeps those that fitted.
    for (const crec& record : set.colors)
        if (!add_color_to_set({}, {record.color})) break;
    // Now the full records replace the bare ones, as many as were added. Their name offsets belong
    // to set.names, which therefore has to replace the blank names that adding has made.
    std::ranges::copy(std::span(set.colors).first(color_set_records().size()), color_set_records().begin());
    names = set.names;
    ct_layout = set.layout;
    global_sorttype = set.order;
    color_set_locked = set.locked;
    color_set_changes = set.changes || set.own; // the default file may have been written meanwhile
    own_swatches = set.own;
    show_color_set();
    mark_color_in_hand();
}

// Decides whether the set that a script leaves may replace the user's. It may if the user had no
// swatches of his own or the two are equal.
bool color_set_may_stay(const whole_color_set& users) {
    const whole_color_set scripts = current_color_set();
    if (!users.own || scripts == users) return true;
    // Nothing is lost when each of the user's colours is in the new set too. It then counts as his
    // own, so that he is asked before it goes.
    if (std::ranges::all_of(users.colors, [](const crec& own) { return search_cset_by_color(own.color).has_value(); }))
        return color_set_changes = own_swatches = true;
    take_color_set(users); // which he may save
    // The question and its saving concern the open set, so the user's must be open meanwhile. If
    // he cancels, it stays; otherwise the script's comes back.
    if (!color_set_may_give_way()) return false;
    take_color_set(scripts);
    return true;
}

// --- Searching

int16_t lookup_color2(uint32_t color, bool* exact) {
    const auto distance = [color](const crec& record) {
        const Rgb apart = Rgb(record.color) - Rgb(color);
        return apart * apart;
    };
    const auto records = color_set_records();
    const auto nearest = std::ranges::min_element(records, {}, distance);
    if (exact) *exact = nearest != records.end() && distance(*nearest) == 0;
    return static_cast<int16_t>(nearest == records.end() ? -1 : nearest - records.begin());
}

bool lookup_color(uint32_t color, bool* exact, uint32_t* found, std::string* name) {
    const int16_t index = lookup_color2(color, exact);
    const crec* record = index < 0 ? nullptr : &color_set_records()[static_cast<size_t>(index)];
    if (found) *found = record ? record->color : 0;
    if (name) *name = record ? color_name(*record) : "";
    return record;
}

// Matches the colour exactly, apart from bits outside kColourBits, which stored colours don't have
// either. The result is a copy and outlives changes to the set.
std::optional<set_color> search_cset_by_color(uint32_t color) {
    const auto records = color_set_records();
    const auto record = std::ranges::find(records, color & kColourBits, &crec::color);
    if (record == records.end()) return {};
    return set_color{record->color, record->alternate, record->variability};
}

// Picks the shortest name that contains the text, so "Red" finds "Red" rather than "Dark Red".
// Among equal lengths the first wins; capitals count, and -1 means none.
int16_t find_color_by_name(std::string_view text) {
    int16_t best = -1;
    size_t shortest = SIZE_MAX;
    for (int16_t i = 0; i < n_colors_in_set; ++i) {
        const std::string_view name = color_name(color_set_records()[static_cast<size_t>(i)]);
        if (name.size() >= shortest || name.find(text) == name.npos) continue;
        shortest = name.size();
        best = i;
    }
    return best;
}

// --- Changing it

bool empty_color_set() {
    if (color_set_handle) DisposeHandle(color_set_handle);
    color_set_handle = NewHandle(0);
    n_colors_in_set = 0;
    names.clear();
    if (!color_set_handle) stop_alert(kNoMemoryMessage);
    return color_set_handle;
}

bool color_set_may_give_way() {
    constexpr int16_t kReplaceSwatches = 546, kCancel = 2, kSave = 3;
    if (!own_swatches || full_playback) return true; // who is asked when the script has ended
    const int16_t answer = caution_alrt(kReplaceSwatches);
    // Saving lets the set go only if it succeeded. Cancel keeps it, and the remaining answer gives
    // it up unsaved.
    return answer == kSave ? save_color_set(false) : answer != kCancel;
}

bool make_new_color_set() {
    // The questions come before the emptying, so that a refusal leaves the set whole.
    if (!color_set_may_give_way() || (!full_playback && !test_color_set_changes()) || !empty_color_set()) return false;
    own_swatches = false;
    ct_layout = {.rows = 1, .cols = 1, .width = 32, .height = 32, .textheight = 0, .spacing = 1};
    color_set_changes = true;
    color_set_locked = false;
    show_color_set();
    rec_token(token_new_color_set);
    return true;
}

bool color_set_has_room(size_t more) {
    constexpr int16_t kTooMany = 838;
    // Counts and indexes are int16_t, so 32767 colours are the most: with 32767 there, one more is
    // refused.
    if (color_set_records().size() + more <= INT16_MAX) return true;
    stop_alert(kTooMany);
    return false;
}

bool add_color_to_set(std::string_view name, const set_color& color) {
    if (!color_set_has_room(1)) return false;
    // The name will start where `names` ends now.
    const crec record{0, color.color & kColourBits, color.alternate, static_cast<uint32_t>(names.size()),
                      color.variability};
    const auto size = static_cast<int32_t>((n_colors_in_set + 1) * sizeof record);
    if (color_set_handle) SetHandleSize(color_set_handle, size);
    // SetHandleSize returns nothing, so the size is read back to see whether it worked. Name and
    // count follow only then, and a failure leaves the set as it was.
    if (!color_set_handle || GetHandleSize(color_set_handle) != size) {
        stop_alert(kNoMemoryMessage);
        return false;
    }
    names.append(name.substr(0, 255)).push_back('\0');
    ++n_colors_in_set;
    // The count has to be raised first, or back() would be the record before.
    color_set_records().back() = record;
    return true;
}

void fit_layout_to_colors() {
    int16_t &rows = ct_layout.rows, &cols = ct_layout.cols;
    // An empty set still gets one square.
    const int16_t count = std::max<int16_t>(n_colors_in_set, 1);
    if (rows > 1 && cols > 1) {
        // A grid keeps its columns and gains rows: 65 colours in 2 rows of 32 need (65 + 31) / 32
        // = 3. Rows stop where the squares would exceed kMostCells.
        if (count > rows * cols)
            rows = static_cast<int16_t>(std::min((count + cols - 1) / cols, color_set_layout::kMostCells / cols));
    } else if (int16_t& line = rows > 1 ? rows : cols; line >= count - 1) {
        // A single line that held all colours before the last was added follows their number: 5
        // squares become 6 for the sixth colour. A line made shorter than that is left alone.
        line = std::min(count, color_set_layout::kMostLines);
    }
    show_layout();
}

// The lock binds the user, not a script that is playing.
bool color_set_may_change() {
    constexpr int16_t kLocked = 287;
    if (!color_set_locked || full_playback) return true;
    stop_alert(kLocked);
    return false;
}

void add_color_to_color_set(uint32_t color) {
    if (!color_set_handle || !color_set_may_change()) return;
    // A colour already in the set only beeps, so nothing is changed or recorded.
    if (search_cset_by_color(color)) return SysBeep(1);
    if (!add_color_to_set({}, {.color = color, .variability = variability_of_brush()})) return;
    show_added_color();
    rec_token(token_add_color_to_color_set);
}

void add_color_to_color_set() { add_color_to_color_set(pBSR->color); }

// Leaves duplicates, the lock and recording to its caller.
void add_specific_color_to_set(uint32_t color, std::string_view name) {
    if (color_set_handle && add_color_to_set(name, {.color = color})) show_added_color();
}

bool add_colors_to_set(std::span<const uint32_t> colors) {
    constexpr int16_t kSwatch = 8, kPerRow = 32;
    if (!make_new_color_set()) return false;
    // Skips duplicates. When one can't be added the rest are dropped, but those already in stay.
    for (const uint32_t color : colors)
        if (!search_cset_by_color(color) && !add_color_to_set({}, {.color = color})) break;
    ct_layout.width = ct_layout.height = kSwatch;
    ct_layout.cols = std::clamp<int16_t>(n_colors_in_set, 1, kPerRow);
    // Rounds up: 100 colours in rows of 32 take (100 + 31) / 32 = 4 rows.
    ct_layout.rows = static_cast<int16_t>(std::max(1, (n_colors_in_set + kPerRow - 1) / kPerRow));
    show_layout();
    // make_new_color_set has cleared this, so it is set after it.
    own_swatches = true;
    ShowEntry(static_cast<int16_t>(n_colors_in_set - 1));
    rec_added_colors(0);
    return true;
}

// Writes each colour from `first` on as a change of colour and an addition, since the addition
// takes the current colour. The real current colour is recorded last, so that playback ends with
// it.
void rec_added_colors(size_t first) {
    for (const crec& record : color_set_records().subspan(first)) {
        rec_color_change(true, record.color);
        rec_token(token_add_color_to_color_set);
    }
    rec_color_change(true, fore_rgb_color);
    record_tool_without_colour();
}

void add_color_to_color_set_index(int16_t index) {
    if (index < 0 || index >= n_colors_in_set) return;
    crec& record = color_set_records()[static_cast<size_t>(index)];
    // The record keeps its name and alternate; only colour and variability are replaced.
    record.color = pBSR->color & kColourBits;
    record.variability = variability_of_brush();
    color_set_changes = own_swatches = true;
    rec_color_set_square_store(index);
    show_swatches();
    select_csw_cell(index);
}

void delete_color_from_color_set(int16_t index) {
    if (index < 0 || index >= n_colors_in_set || !color_set_may_change()) return;
    const auto records = color_set_records();
    // Closes the gap by moving later records down one. Copying forwards is right for this overlap.
    // The block keeps its size until the next addition, and the count alone says what is valid.
    std::ranges::copy(records.subspan(static_cast<size_t>(index) + 1), records.begin() + index);
    --n_colors_in_set;
    color_set_changes = own_swatches = true;
    rec_color_set();
    show_swatches();
    // After the last colour is deleted, the new last one is shown.
    ShowEntry(std::min<int16_t>(index, static_cast<int16_t>(n_colors_in_set - 1)));
}

void sort_colors(int16_t order) {
    if (!color_set_handle) return;
    const bool allowed = color_set_may_change();
    if (allowed) global_sorttype = order;
    // Sent even when the set is locked, so that the control returns to the order in force.
    update_short_dispatcher(UpdateCategory::ColorSetSortType, global_sorttype, !allowed);
    if (!allowed) return;
    // Keys are compared from left to right, and the sort is stable, so colours with equal keys
    // keep their places. An unknown order gives equal keys throughout and moves nothing.
    std::ranges::stable_sort(color_set_records(), {}, [order](const crec& record) -> std::array<int, 3> {
        const uint32_t rgb = record.color, hsv = rgb2hsv(rgb);
        const int hue = channel(hsv, 24), saturation = channel(hsv, 16), value = channel(hsv, 8);
        // The weights add up to 100, so this runs from 0 for black to 25500 for white; whole
        // numbers are enough for comparing.
        const int luminance = 30 * channel(rgb, 16) + 59 * channel(rgb, 8) + 11 * channel(rgb, 0);
        switch (order) {
        case ColorSetOrder::Saved:
            return {record.saved_index};
        case ColorSetOrder::Hue:
            return {hue, luminance, value};
        case ColorSetOrder::Luminance:
            return {luminance, hue, saturation};
        case ColorSetOrder::Saturation:
            return {saturation, hue, luminance};
        default:
            return {};
        }
    });
    color_set_changes = true;
    rec_color_set();
    show_swatches();
    // Sorting has moved the records, so the mark has to be found anew.
    mark_color_in_hand();
}

void toggle_color_set_lock() {
    color_set_locked = !color_set_locked;
    update_color_set_lock();
}

void update_color_set_lock() {
    using namespace UpdateCategory;
    update_bool_dispatcher(ColorSetLock, color_set_locked, false);
    // A locked set disables the controls for layout and order, but not the lock itself, which must
    // be able to open it.
    for (const int16_t category : {ColorSetColumns, ColorSetDisplayGrid, ColorSetDisplayText, ColorSetRows,
                                   ColorSetSortType, ColorSetSquareHeight, ColorSetSquareWidth})
        enable_disable_objects_in_updt_cat(!color_set_locked, category, false);
}

void show_color_set() {
    // Back to the top before show_layout lays out the swatches.
    g_nSwatchRowScroll = 0;
    show_layout();
    update_bool_dispatcher(UpdateCategory::ColorSetDisplayText, ct_layout.textheight != 0, false);
    update_bool_dispatcher(UpdateCategory::ColorSetDisplayGrid, ct_layout.spacing != 0, false);
    update_short_dispatcher(UpdateCategory::ColorSetSortType, global_sorttype, false);
    update_color_set_lock();
}

// --- Using it

uint32_t var_pixel(const crec& record) {
    const uint32_t hsv = rgb2hsv(record.color);
    const auto varied = [&](int shift, int16_t whole, Fixed variability) {
        const Fixed share = FixRatio(static_cast<int16_t>(channel(hsv, shift)), whole);
        if (variability <= 0) return share;
        // Turns a random share from 0 to 1 into one from -1 to 1 and scales it: 0.75 with a
        // variability of 0.1 adds 0.05. The product of two Fixed needs 64 bits.
        return share + static_cast<Fixed>(int64_t{2 * FixRand() - kFixedOne} * variability / kFixedOne);
    };
    const auto byte = [](Fixed share, int whole) {
        // Rounds to the nearest whole and keeps the low byte, so a hue of 1.0 becomes 256 and then
        // 0, and one of -1/256 becomes 255.
        return static_cast<uint32_t>((int64_t{share} * whole + 0x8000) >> 16) & 0xFF;
    };
    const Fixed hue = varied(24, 256, record.variability.hue); // goes round
    // Saturation and value are clamped because they don't go round: beyond full, the byte would
    // wrap to nearly none.
    const Fixed saturation = std::clamp(varied(16, 255, record.variability.saturation), 0, kFixedOne);
    const Fixed value = std::clamp(varied(8, 255, record.variability.value), 0, kFixedOne);
    return hsv2rgb(byte(hue, 256) << 24 | byte(saturation, 255) << 16 | byte(value, 255) << 8);
}
