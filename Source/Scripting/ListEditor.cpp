/*
 * Shows the current script as a list of steps and lets the user select, open, edit, cut and paste
 * them. read_rows walks the script into rows, from which drawing, clicks and selection work.
 * Selecting and opening a step writes flags into its header in the stored script through mark.
 * Edits that change the script's length go through change_script, which alters a copy, stores it
 * as a session and reads the rows again, since their offsets no longer hold. A paused playback
 * marks its next step through the same selection.
 */
#include "Source/Scripting/ListEditor.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Text.h"
#include "Platform/Events/ClickMemory.h"
#include "Platform/Look/Look.h"
#include "Source/ContentLibraries/LibraryTokens.h"
#include "Source/Core/Rectangles.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Palettes/ContextMenus.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/Controls.h"
#include "Source/Scripting/LibraryDialog.h"
#include "Source/Scripting/ListValues.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/ScriptStore.h"

#include <algorithm>
#include <utility>

namespace {

using Row = script_list_element;
using Bytes = std::vector<uint8_t>;

constexpr int kRowHeight = 20, kIndent = 16, kRowsShown = 8;
constexpr int16_t kHeaderNotWritten = 24, kSelectionHasGaps = 25; // entries of string list 32

// The rows as the last walk found them, so that drawing needn't read a long script again.
std::vector<Row> rows;
int scr_start_index = 0;
int scr_playback_last_index = -1; // the row that is marked while a playback waits
// The copied steps in stored form. They outlast a change of script, so steps can be pasted into
// another one.
Bytes script_list_scrap;

int row_count() { return static_cast<int>(rows.size()); }
bool is_step(const Row& row) { return row.kind == RowKind::Command || row.kind == RowKind::Parameter; }
// A step opens if it has data behind its header. One that is already open counts too, so that it
// can be closed.
bool can_open(const Row& row) { return is_step(row) && (row.size > kTokenHeaderSize || row.open); }

// The shown script, open until the end of the scope.
class OpenScript {
public:
    // The script may fail to open; users test the converted pointer before they rely on it.
    OpenScript() : channel_(session_init(session_storage_type, current_script, kScriptSession, nullptr)) {}
    ~OpenScript() {
        if (channel_) session_term(channel_.get());
    }
    operator session_channel*() const { return channel_.get(); }

private:
    std::unique_ptr<session_channel> channel_;
};

// False when the script can't be read to its end.
bool read_rows() {
    rows.clear();
    const auto keep = [](const Row& row, int32_t) { rows.push_back(row); };
    // With no script shown the rows stay empty and that counts as success, which lets
    // close_script_btn_proc rebuild the list.
    return !script_is_shown() || for_all_script_list_elements(current_script, keep, 1) >= 0;
}

// Changes one flag bit in the stored header and leaves the others. The script is addressed twice,
// because reading the header moves the position past it. session_put_bytes returns 0 when it has
// written.
bool mark(session_channel* script, const Row& row, uint16_t flag, bool on) {
    token_header header;
    if (script && session_address(script, row.offset) && read_header(script, &header)) {
        header.flags = static_cast<uint16_t>(on ? header.flags | flag : header.flags & ~flag);
        if (session_address(script, row.offset) && !session_put_bytes(script, &header, kTokenHeaderSize, kItemHeader))
            return true;
    }
    error_scripting(kHeaderNotWritten);
    return false;
}

// Selects the steps from the first to the last; the others stay as they are, or are deselected.
void select_rows(int first, int last, bool keep_others) {
    {
        // The inner block closes the script before scr_reset asks for a redraw, which opens it
        // again to get the texts.
        const OpenScript script;
        for (int i = 0; i < row_count(); ++i) {
            Row& row = rows[i];
            const bool wanted = is_step(row) && ((i >= first && i <= last) || (keep_others && row.selected));
            // Writes just the headers whose state changes. The first failure ends the loop before
            // its row is altered, so rows and script still agree.
            if (wanted != row.selected && !mark(script, row, kTokenSelected, wanted)) break;
            row.selected = wanted;
        }
    }
    scr_reset(false);
}

// Starts at the top with no step selected, clearing flags that an earlier session left in the
// script. A script that can't be read to its end is closed again.
void show_script(int16_t script) {
    current_script = script;
    scr_start_index = 0;
    scr_playback_last_index = -1;
    if (!read_rows()) return close_script_btn_proc();
    deselect_script_proc();
}

void accomodate_script_element(int index) {
    // Brings a hidden row to the middle: row 20 gives start 16, so 16 to 23 show. Row 2 reached
    // from further down gives -2, which scr_reset raises to 0.
    if (index < scr_start_index || index >= scr_start_index + kRowsShown) scr_start_index = index - kRowsShown / 2;
}

// --- Changes. They are made on a copy, which takes the script's place when it is whole.

struct Run {
    int32_t from, to; // counted from the start of the script
};

// Rows hold channel offsets, while copies of the script are indexed from its own start; this turns
// one into the other.
int32_t place_of(const Row& row) { return row.offset - session_origin(current_script); }

// A step is its heading with all that stands below it, as in a stroke that is open.
int32_t end_of_step(const Row& heading) {
    // The heading must be an element of rows, not a copy, since the loop walks on from its
    // address. Deeper rows that aren't steps are passed over, as their bytes lie within a step's
    // size. A heading at 100 with steps of 20 bytes at 120 and 140 below it ends at 160.
    const Row* last = &heading;
    for (const Row* below = last + 1; below != rows.data() + rows.size() && below->level > heading.level; ++below)
        if (is_step(*below)) last = below;
    return place_of(*last) + last->size;
}

// Joins selected steps that touch into one run. A step may have an item of its own in front, and
// the run then starts there: after a run that ends at 60, a step at 80 whose item starts at 60
// leaves no gap and extends that run.
std::vector<Run> selected_runs() {
    const Bytes script = session_bytes(current_script).value_or(Bytes());
    std::vector<Run> runs;
    for (const Row& row : rows) {
        if (!row.selected) continue;
        if (runs.empty() || runs.back().to < place_of(row)) {
            const int32_t start = start_with_own_item(script, place_of(row));
            if (runs.empty() || runs.back().to < start) runs.push_back({start, start});
        }
        runs.back().to = std::max(runs.back().to, end_of_step(row));
    }
    return runs;
}

// Replaces the bytes of a run; equal ends make it a plain insertion. A run outside the script is
// refused and leaves the bytes unchanged.
bool splice(Bytes& script, Run run, std::span<const uint8_t> with) {
    if (run.from < 0 || run.to > std::ssize(script)) return false;
    script.insert(script.erase(script.begin() + run.from, script.begin() + run.to), with.begin(), with.end());
    return true;
}

void change_script(const std::function<bool(Bytes&)>& change) {
    std::optional<Bytes> script = session_bytes(current_script);
    // Nothing has been stored yet, so a failed change costs no more than a beep.
    if (!script || !change(*script)) return SysBeep(1);
    end_any_playback(); // its place in the script would be another now
    const int16_t number = rewrite_session(current_script, *script);
    // When the rewrite fails, the script shown before stays the current one. Otherwise the new
    // number must be taken over before the rows are read.
    if (number < 0) return;
    current_script = number;
    scr_reset(true);
}

void edit_value(int index) {
    // A copy, so the value's place and size stay known whatever happens to rows.
    const Row row = rows[index];
    std::optional<Bytes> value;
    if (const OpenScript script; script) {
        value = edit_row_value(row, script);
        // A value of unchanged length is overwritten in place, which moves nothing else in the
        // script.
        if (value && std::ssize(*value) == row.size && session_address(script, row.offset))
            session_put_bytes(script, value->data(), row.size, kItemBytes);
    }
    if (!value || std::ssize(*value) == row.size) return scr_reset(false);
    // A value belongs to the nearest step above it, whose header holds the length to be corrected.
    while (!is_step(rows[index]))
        --index;
    change_script([&, owner = rows[index]](Bytes& script) {
        constexpr int kLengthField = 4;
        // The owner's header stands before the value, so its place is still right after the
        // splice.
        if (!splice(script, {place_of(row), place_of(row) + row.size}, *value)) return false;
        // The length includes the header. If a 20-byte value grows to 26, an owner of 40 bytes
        // becomes 46.
        const auto length = static_cast<int32_t>(owner.size + std::ssize(*value) - row.size);
        PutBig<int32_t>(&script[place_of(owner) + kLengthField], length);
        return true;
    });
}

// --- The list in its card

class ScriptListBuddy : public CPalettedBuddy {
    // Row 10 in a list scrolled to 8 starts 40 below the top. The strip at the right is left free
    // once there are more rows than fit.
    static Rect RowRect(const Rect& area, int index) {
        const int top = area.top + (index - scr_start_index) * kRowHeight;
        const int bar = row_count() > kRowsShown ? CListBuddy::kScrollStrip : 0;
        return make_rect(top, area.left, top + kRowHeight, area.right - bar);
    }
    static Rect TriangleRect(const Rect& place, const Row& row) {
        // The triangle takes the indent just before the text: at level 2 it lies between 16 and 32
        // from the left.
        const int x = place.left + row.level * kIndent;
        return make_rect(place.top, x - kIndent, place.bottom, x);
    }

    std::vector<NamedPlace> NamedPlaces(const Rect& area) override {
        std::vector<NamedPlace> places;
        if (rows.empty()) return places;
        // Row texts aren't kept in rows, so the script is opened for each call. If that fails, no
        // places are given and no rows are drawn.
        const OpenScript script;
        for (int i = scr_start_index; script && i < std::min(row_count(), scr_start_index + kRowsShown); ++i)
            places.push_back({row_text(rows[i], script), RowRect(area, i)});
        return places;
    }

    bool HasContextMenu() const override { return true; }

    void OnDraw(WindowRef, const Rect& area) override {
        const Look::Palette& colours = Look::colours();
        Look::fill(make_rect(area.top, area.left, area.bottom, RowRect(area, 0).right), colours.field);
        constexpr int16_t kHowToShowSteps = 256;
        if (!script_is_shown()) draw_list_hint(area, kHowToShowSteps);
        int index = scr_start_index;
        for (const auto& [text, place] : NamedPlaces(area)) {
            // Steps along with the places, which NamedPlaces lists from scr_start_index on without
            // gaps.
            const Row& row = rows[index++];
            if (row.selected) Look::listRow(place, true, true);
            Look::fill(make_rect(place.bottom - 1, place.left, place.bottom, place.right), colours.line);
            const Rect triangle = TriangleRect(place, row);
            if (can_open(row))
                Look::triangle(centred_rect(triangle, 7, 7), row.open ? Look::Direction::down : Look::Direction::right,
                               colours.quiet);
            Look::text(make_rect(place.top, triangle.right + 3, place.bottom, place.right - 2), UTF8FromMacRoman(text),
                       Look::panelFont(row.selected), colours.text);
        }
    }

    bool OnHit(WindowRef, const Rect& area, Point where, uint32_t when, uint16_t modifiers) override {
        // Clicks over the scroll strip aren't taken here.
        if (!script_is_shown() || where.h >= RowRect(area, 0).right) return false;
        // 45 below the top is 45 / 20 = 2 rows down, added to the first row shown.
        const int index = (where.v - area.top) / kRowHeight + scr_start_index;
        if (index < row_count() && (modifiers & (cmdKey | shiftKey | optionKey | controlKey)) == controlKey)
            return no_context_menu(), false;
        // Remembered before the cases part, so a click on empty space or with Shift also counts as
        // the last one.
        const bool twice = last_click.Add(where, when, GetDblTime());
        const auto first = std::ranges::find_if(rows, &Row::selected);
        if (index >= row_count()) {
            deselect_script_proc();
        } else if (modifiers & shiftKey && first != rows.end()) {
            // The topmost selected step is the anchor. With 3 and 5 selected, a Shift-click on 8
            // selects the steps from 3 to 8.
            const int anchor = static_cast<int>(first - rows.begin());
            select_rows(std::min(anchor, index), std::max(anchor, index), true);
        } else {
            select_rows(index, index, false);
            const Rect triangle = TriangleRect(RowRect(area, index), rows[index]);
            if (can_open(rows[index]) && PtInRect(where, &triangle)) {
                // The temporary OpenScript closes at the end of this statement, before the rebuild
                // walks the script and adds or drops the rows below the step.
                mark(OpenScript(), rows[index], kTokenOpen, !rows[index].open);
                scr_reset(true);
            } else if (twice) {
                edit_value(index);
            }
        }
        return true;
    }

    bool OnToolTip(const Rect&, Point, unsigned char* text) override { return text[0] = 0, true; }

    ClickMemory last_click;
};

} // namespace

bool script_is_shown() { return current_script >= 0; }
bool script_is_selected() { return std::ranges::any_of(rows, &Row::selected); }
bool script_list_has_scrap() { return !script_list_scrap.empty(); }

void scr_reset(bool rebuild) {
    if (rebuild) read_rows();
    // With 20 rows the last start is 12, so the list ends at its last row; short lists start at 0.
    scr_start_index = std::clamp(scr_start_index, 0, std::max(row_count() - kRowsShown, 0));
    update_void_dispatcher(UpdateCategory::ScriptList, false);
}

void new_script_btn_proc() {
    constexpr int16_t kLockedOrFull = 563;
    Str255 name = {};
    if (!choose_session_name(name, kScriptSession)) return;
    const std::unique_ptr<session_channel> empty(token_start(session_storage_type, kScriptSession));
    if (!empty) return void(stop_alert(kLockedOrFull));
    token_end(empty.get());
    // Checked before the old script of that name is deleted, so a failure to store the new one
    // doesn't lose it.
    if (empty->flags & session_channel::kFailed) return say_not_stored(*empty);
    // The old script must go before its name is given to the new one.
    delete_session(name);
    name_session(*empty, name, true);
    set_script(name);
    show_script(empty->first_chunk_id);
    redo_scripts();
}

void open_script_btn_proc() {
    constexpr int16_t kOpenButton = 468, kOpenTitle = 157;
    if (const int16_t script = slib_dialog(kOpenButton, kOpenTitle); script >= 0) show_script(script);
}

// Follows the palette's selector, but doesn't open a list that shows no script. A script already
// shown keeps its scroll position and selection.
void list_chosen_script() {
    const int16_t chosen = script_is_shown() ? find_session(cur_session_name) : int16_t{-1};
    if (chosen >= 0 && chosen != current_script) show_script(chosen);
}

void close_script_btn_proc() {
    current_script = -1;
    scr_reset(true);
}

void select_all_script_proc() { select_rows(0, row_count(), false); }
// The range from 0 to -1 holds no row, so every selected step is deselected.
void deselect_script_proc() { select_rows(0, -1, false); }

// Takes one unbroken run. Several give an error message, none just returns false, and in both
// cases the former scrap stays.
bool copy_script_btn_proc() {
    const std::vector<Run> runs = selected_runs();
    if (runs.size() > 1) error_scripting(kSelectionHasGaps);
    const std::optional<Bytes> script = runs.size() == 1 ? session_bytes(current_script) : std::nullopt;
    if (!script || runs[0].to > std::ssize(*script)) return false;
    script_list_scrap = with_whole_items(std::span(*script).subspan(runs[0].from, runs[0].to - runs[0].from), *script);
    scr_reset(false);
    return true;
}

void clear_script_btn_proc() {
    const std::vector<Run> runs = selected_runs();
    if (runs.empty()) return;
    change_script([&](Bytes& script) {
        const Bytes before = script;
        // From the last run to the first, so the places of those still to go hold. Removing 40 to
        // 60 first would move a run at 100 to 80.
        if (!std::all_of(runs.rbegin(), runs.rend(), [&](Run run) { return splice(script, run, {}); })) return false;
        script = with_whole_items(script, before);
        return true;
    });
}

void cut_script_btn_proc() {
    // Nothing is removed unless the copy succeeded.
    if (copy_script_btn_proc()) clear_script_btn_proc();
}

void paste_script_btn_proc() {
    constexpr int16_t kWhere = 221;
    if (!script_is_shown() || !script_list_has_scrap()) return;
    if (!rows.empty() && std::ranges::count_if(rows, &Row::selected) != 1) return show_hint(kWhere);
    // Found before the deselection, which clears the flags that selected_runs reads. The steps go
    // in before the selected one and any item of its own.
    const int32_t place = rows.empty() ? 0 : selected_runs()[0].from;
    deselect_script_proc();
    change_script([place](Bytes& script) { return splice(script, {place, place}, script_list_scrap); });
}

void scr_playback_paused() {
    if (!held_pbs) return;
    const session_channel* playing = held_pbs->channel.get();
    if (current_script != playing->first_chunk_id) show_script(playing->first_chunk_id);
    // The channel stands at the token to be played next, so the first step at or behind that place
    // is the one to mark. At the script's end there is none, and selecting the index past the last
    // row just deselects.
    const int32_t place = get_session_offset(playing);
    const auto next =
        std::ranges::find_if(rows, [place](const Row& row) { return is_step(row) && row.offset >= place; });
    const int index = static_cast<int>(next - rows.begin());
    accomodate_script_element(index);
    select_rows(index, index, false);
    // Set last, because show_script above resets it.
    scr_playback_last_index = index;
}

void scr_playback_ended() {
    const auto marked = std::ranges::find_if(rows, &Row::selected);
    // Deselects if the first selected row is still the marked one; a selection that the user has
    // moved elsewhere stays. The mark is forgotten either way.
    if (marked - rows.begin() == std::exchange(scr_playback_last_index, -1)) deselect_script_proc();
}

void add_script_list_rows(ControlTables& t) {
    t.buddy("Script List", [](quickdraw_rect_object*) { return std::make_unique<ScriptListBuddy>(); });
    const auto scroll = [](scroll_bar_object* bar, const EventRecord& event) {
        // A page moves 7 rows, so one of the 8 stays in view.
        return bar->track(event, 1, kRowsShown - 1, [](int16_t row) {
            scr_start_index = row;
            update_void_dispatcher(UpdateCategory::ScriptList, true);
        });
    };
    t.scrollBar("Script List", scroll, [](scroll_bar_object*) {
        // The scroll bar counts in 16 bits, so longer lists are capped at INT16_MAX.
        return ScrollMetrics{0, static_cast<int16_t>(std::min<int>(row_count(), INT16_MAX)),
                             static_cast<int16_t>(std::min<int>(scr_start_index, INT16_MAX)), kRowsShown};
    });
}
