/*
 * Holds the cells of one paper as a repeating block of grey bytes and hands out runs of them for
 * painting and previews. Choosing a paper stores the settings of the one before, fetches the
 * record from the open library or a carried item, scales it, applies contrast and brightness, and
 * inverts it last. The block, its size and its statistics are separate globals and have to change
 * together. The settings live in paper_state for the current paper and in a map by name for the
 * others, which is read from the settings file at first use and written by save_paper_states.
 */
#include "Source/ContentLibraries/PaperGrain.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/CanvasOps/PaperResize.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/LibraryTokens.h"
#include "Source/ContentLibraries/PaperLibrary.h"
#include "Source/Core/ByteSwappers.h"
#include "Source/Core/Digest.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/ChangedSettings.h"
#include "Source/Program/Preferences.h"
#include "Source/Workspaces/WorkspaceElements.h"
#include "Source/autopainting/StyleChoice.h"
#include "Source/strokes/StrokeDriver.h"

#include <array>
#include <map>

Handle grain_body = nullptr;
int16_t grain_nrows = 0, grain_ncols = 0, grain_x_ncols = 0;
int16_t grain_row_org = 0, grain_col_org = 0;
uint8_t gGrainMin = 0, gGrainMax = 255, gGrainMedian = 128;
grain_state paper_state;
bool directional_grain = false;
std::string cur_grain_name;

bool GetDirectionalGrain() { return directional_grain; }

// --- Reading the grain

namespace {

constexpr int kLongestRead = 240; // from any column, without a look at the row's end
constexpr int kShortestRow = 300;
// A row is stored with 240 repeated bytes behind it, and its length must still fit the int16_t
// grain_x_ncols: 32767 - 240 leaves 32527 columns.
constexpr int kWidestPaper = INT16_MAX - kLongestRead;

int wrapped(int i, int count) {
    // The remainder takes the sign of i, so it is negative above or left of the origin: with 100
    // columns, -1 gives -1 and becomes 99.
    const int rest = i % count;
    return rest < 0 ? rest + count : rest;
}

std::span<uint8_t> grain_row(int row) {
    // The span includes the repeated bytes; callers that want each cell once cut it to
    // grain_ncols.
    return HandleBytes(grain_body)
        .subspan(static_cast<size_t>(row) * grain_x_ncols, static_cast<size_t>(grain_x_ncols));
}

template <class Value, class Convert>
void read_grain(int row, int column, int count, Value* out, Convert convert) {
    // Without a paper, out is left as it was.
    if (!grain_nrows || !grain_ncols) return;
    // Only the paper's own columns are used here and the index wraps by hand, so count may be
    // longer than the repeated bytes would allow.
    const std::span<uint8_t> cells = grain_row(wrapped(row - grain_row_org, grain_nrows)).first(grain_ncols);
    size_t cell = static_cast<size_t>(wrapped(column - grain_col_org, grain_ncols));
    for (int i = 0; i < count; ++i) {
        out[i] = convert(cells[cell]);
        if (++cell == cells.size()) cell = 0;
    }
}

} // namespace

void grain_get(int16_t row, int16_t column, int16_t count, uint8_t* out) {
    // The grain stays where it is on the canvas when a layer moves.
    const picture* target = main_drawing_picture;
    read_grain(row + (target ? target->offset_v : 0), column + (target ? target->offset_h : 0), count, out,
               [](uint8_t cell) { return cell; });
}

void grain_get_expanded(int16_t row, int16_t column, int16_t count, uint32_t* out) {
    // The multiplication puts the grey into all four bytes: 0x80 becomes 0x80808080, so the top
    // byte is not zero.
    read_grain(row, column, count, out, [](uint8_t cell) { return cell * 0x01010101u; });
}

// --- Building it from a paper

namespace {

constexpr ResType kPaper = 'KVPG';

struct PaperRecord {
    int columns = 0, rows = 0;
    std::span<const uint8_t> cells; // a byte each; four in coloured papers
};

// Nothing when the record is damaged.
PaperRecord read_paper(Handle record, int bytes_each) {
    constexpr size_t kHeader = 22;
    const std::span<const uint8_t> bytes = HandleBytes(record);
    if (bytes.size() < kHeader) return {};
    int16_t size[2];
    uint32_t start;
    // The sizes and the start are read in native byte order, so a record must have been swapped
    // before it gets here.
    std::memcpy(size, &bytes[2], sizeof size);
    std::memcpy(&start, &bytes[18], sizeof start);
    if (size[0] <= 0 || size[0] > kWidestPaper || size[1] <= 0 || start > bytes.size()) return {};
    const size_t length = static_cast<size_t>(size[0]) * static_cast<size_t>(size[1]) * static_cast<size_t>(bytes_each);
    // The start was checked against the size above, so this subtraction can't wrap below zero.
    if (length > bytes.size() - start) return {};
    return {size[0], size[1], bytes.subspan(start, length)};
}

CarriedItemPtr carried; // the current paper, when no library holds it
// A carried paper is read as grey even while an old library in colour is open.
bool is_coloured() { return grain_old_style && !carried; }

OwnedHandle load_carried() {
    Handle copy = nullptr;
    const auto size = static_cast<int32_t>(carried->record.size());
    if (PtrToHand(carried->record.data(), &copy, size) != noErr) return nullptr;
    // Only the copy is swapped. The carried record keeps its stored byte order, so that it can be
    // loaded again with other settings.
    ByteSwapRecord(kStoredToNative, kPaper, size, *copy);
    return OwnedHandle(copy);
}

OwnedHandle load_record(const std::string& name) {
    // The name plays no part while a paper is carried.
    if (carried) return load_carried();
    constexpr uint64_t kRoom = 131072;
    const ResFileScope library(GetGrainRsrcid());
    Handle record;
    {
        // With loading off this gives a handle without its data, so that room can be made for the
        // size on disk before anything is read.
        const ResLoadScope look_only(false);
        record = Get1NamedResource(is_coloured() ? kColouredPaper : kPaper, PStr(name));
    }
    if (!record) return nullptr;
    if (!RIP_memory_prep(static_cast<uint64_t>(GetResourceSizeOnDisk(record)) + kRoom)) return nullptr;
    LoadResource(record);
    if (ResError() != noErr) return nullptr;
    // Once detached, the handle no longer belongs to the library file, and OwnedHandle may dispose
    // of it.
    DetachResource(record);
    OwnedHandle owned(record);
    return DecryptHandle(record) ? std::move(owned) : nullptr;
}

// Contrast and brightness are 16.16 numbers, and grey 128 is the pivot. At contrast 1 and
// brightness 1/2, cell 200 gives 72 * 65536 >> 8 = 18432, plus 32768 is 51200, and >> 8 makes 200
// again. At contrast 2 it comes to 272 and is cut to 255.
uint8_t adjusted(int cell) {
    return static_cast<uint8_t>(
        std::clamp(((((cell - 128) * paper_state.contrast) >> 8) + paper_state.brightness) >> 8, 0, 255));
}

// Counts each cell once, without the repeated columns. It has to run after the cells have changed,
// as nothing else keeps these three values in step.
void update_grain_stats() {
    std::array<int32_t, 256> counts{};
    for (int row = 0; row < grain_nrows; ++row)
        for (const uint8_t cell : grain_row(row).first(grain_ncols))
            ++counts[cell];
    const auto present = [](int32_t count) { return count > 0; };
    const auto lowest = std::ranges::find_if(counts, present);
    if (lowest == counts.end()) return;
    gGrainMin = static_cast<uint8_t>(lowest - counts.begin());
    gGrainMax = static_cast<uint8_t>(255 - (std::find_if(counts.rbegin(), counts.rend(), present) - counts.rbegin()));
    // Half the cells are counted off from the lowest grey up. For 10, 20, 20, 30 this starts at 2,
    // is 1 after grey 10 and -1 at 20, which is the median. All the counts together exceed the
    // half, so the loop ends at a grey that occurs.
    int32_t below = grain_nrows * grain_ncols / 2;
    gGrainMedian = gGrainMin;
    while ((below -= counts[gGrainMedian]) >= 0)
        ++gGrainMedian;
}

void update_size_controls() {
    update_short_dispatcher(UpdateCategory::PaperRows, grain_nrows, false);
    update_short_dispatcher(UpdateCategory::PaperColumns, grain_ncols, false);
}

void update_setting_controls() {
    update_fixed_dispatcher(UpdateCategory::PaperScale, paper_state.scale, false);
    update_fixed_dispatcher(UpdateCategory::PaperContrast, paper_state.contrast, false);
    update_fixed_dispatcher(UpdateCategory::PaperBrightness, paper_state.brightness, false);
}

} // namespace

void show_paper() {
    update_size_controls();
    update_text_dispatcher(UpdateCategory::PaperName, PStr(item_name(LibraryKind::Papers, cur_grain_name)), false);
    update_void_dispatcher(UpdateCategory::PaperSquare, false);
}

// Mirrors the greys within the range they have, so that the lowest and the highest stay the same:
// with 50 to 200, 60 becomes 190. A second call brings the old cells back.
void invert_grain() {
    if (!grain_nrows || !grain_ncols) return;
    uint8_t low = 255, high = 0;
    for (int row = 0; row < grain_nrows; ++row) {
        const auto [min, max] = std::ranges::minmax(grain_row(row).first(grain_ncols));
        low = std::min(low, min);
        high = std::max(high, max);
    }
    // The repeated columns are turned over as well, or a row read across its end would show the
    // old greys there.
    for (uint8_t& cell : HandleBytes(grain_body))
        cell = static_cast<uint8_t>(low + high - cell);
    update_grain_stats();
}

// The grain repeats the first columns behind the last, so that a row can be read across its end. False without memory.
static bool take_cells(const PaperRecord& paper) {
    // A paper of 40 columns gets rows of 300 bytes, one of 64 gets 304.
    const int stride = std::max(paper.columns + kLongestRead, kShortestRow);
    // The old block goes first, so that two needn't fit in memory. The zero sizes make the readers
    // return at once if the new one can't be had.
    DisposeHandle(grain_body);
    grain_nrows = grain_ncols = 0;
    grain_body = NewHandle(paper.rows * stride);
    if (!grain_body) return false;
    grain_nrows = static_cast<int16_t>(paper.rows);
    grain_ncols = static_cast<int16_t>(paper.columns);
    grain_x_ncols = static_cast<int16_t>(stride);
    // Each load puts the first cell back at the canvas origin, also when only a setting of the
    // same paper has changed.
    grain_row_org = grain_col_org = 0;
    const auto cell = [&](size_t i) -> int {
        if (!is_coloured()) return paper.cells[i];
        const uint8_t* color = &paper.cells[4 * i]; // big-endian, with an unused byte first
        // The added 1 rounds to the nearest grey: a sum of 200 gives 67, and 199 gives 66.
        return (color[1] + color[2] + color[3] + 1) / 3;
    };
    for (int row = 0; row < paper.rows; ++row) {
        const std::span<uint8_t> bytes = grain_row(row);
        for (int column = 0; column < paper.columns; ++column)
            bytes[static_cast<size_t>(column)] = adjusted(cell(static_cast<size_t>(row * paper.columns + column)));
        // Going upwards, this also copies bytes it has just written, so a narrow paper repeats as
        // often as the row has room: with 40 columns, byte 80 comes from byte 40, and that from
        // byte 0.
        for (size_t i = static_cast<size_t>(paper.columns); i < bytes.size(); ++i)
            bytes[i] = bytes[i - static_cast<size_t>(paper.columns)];
    }
    return true;
}

bool load_fill_pattern(const std::string& name) {
    enum { kNoPaper = 15, kEmptyPaper = 91 };
    // The old grain isn't touched before take_cells, so it stays in use when the record is missing
    // or damaged.
    OwnedHandle record = load_record(name);
    if (!record) {
        stop_alert(kNoPaper);
        return false;
    }
    // Coloured papers stay at their own size. A resize that fails or can't be read isn't reported;
    // the paper is then used unscaled.
    if (!is_coloured() && paper_state.scale != kFixedOne)
        if (OwnedHandle resized{resize_paper_texture(record.get(), paper_state.scale)};
            resized && !read_paper(resized.get(), 1).cells.empty())
            record = std::move(resized);
    // The cells point into the record, which has to be the final one by now and must outlive
    // take_cells.
    const PaperRecord paper = read_paper(record.get(), is_coloured() ? 4 : 1);
    if (paper.cells.empty()) {
        stop_alert(kEmptyPaper);
        return false;
    }
    if (!take_cells(paper)) {
        stop_alert(kNoMemoryMessage);
        return false;
    }
    update_size_controls();

    constexpr int kLargePaper = 100000;
    if (paper_state.scale != kFixedOne || paper.rows * paper.columns > kLargePaper) resume_mem_with_mainbuf();
    // Inverting comes after contrast and brightness, and brings the statistics up to date itself.
    if (paper_state.inverted)
        invert_grain();
    else
        update_grain_stats();
    changed_mask |= ChangedSetting::Paper;
    return true;
}

// --- The settings of each paper

namespace {

// Kept as records of the settings file under the papers' names.
class PaperStates {
public:
    static PaperStates& instance() {
        static PaperStates states;
        return states;
    }

    // paper_state is the live copy, and the map lags behind it until this is called.
    void keep_current() {
        if (!cur_grain_name.empty()) states_[cur_grain_name] = paper_state;
    }
    // A name that isn't there yet gets an entry with the default settings.
    grain_state of(const std::string& name) { return states_[name]; }
    std::map<std::string, grain_state>& all() { return states_; }

    void write() {
        const int16_t file = SettingsFile();
        if (states_.empty() || file == -1) return;
        // The ids run from 0 without gaps, because the constructor reads the records back by
        // counting up to their number.
        int16_t id = 0;
        for (const auto& [name, state] : states_) {
            const std::array<int32_t, 4> values{state.inverted, state.scale, state.contrast, state.brightness};
            add_resource(file, sizeof values, values.data(), kRecord, id, PStr(name), true);
            ++id;
        }
        const ResFileScope settings(file);
        UpdateResFile(file);
    }

private:
    static constexpr ResType kRecord = 'PDTA';

    PaperStates() {
        const int16_t file = SettingsFile();
        const int16_t count = file == -1 ? int16_t{0} : count_resources(file, kRecord);
        for (int16_t id = 0; id < count; ++id) {
            std::array<int32_t, 4> values{};
            Str255 name;
            if (read_resource(file, sizeof values, values.data(), kRecord, id, name))
                states_[std::string(TextOf(name))] = {values[0] != 0, values[1], values[2], values[3]};
        }
    }

    std::map<std::string, grain_state> states_;
};

// The settings and the carried paper are put in place first because load_fill_pattern reads both.
// After the swap the parameter holds the former carried paper, so a failed load can bring it back
// along with the former settings, and the name stays as well. The controls are updated in either
// case.
void take_paper(const std::string& name, CarriedItemPtr paper) {
    const grain_state previous = std::exchange(paper_state, PaperStates::instance().of(name));
    carried.swap(paper);
    if (load_fill_pattern(name)) {
        cur_grain_name = name;
    } else {
        paper_state = previous;
        carried = paper;
    }
    set_arrow_cursor();
    update_setting_controls();
    update_bool_dispatcher(UpdateCategory::PaperInverted, paper_state.inverted, false);
    show_paper();
}

void choose_paper(const std::string& name, const CarriedItemPtr& paper = nullptr) {
    // This has to come before take_paper, which overwrites paper_state.
    PaperStates::instance().keep_current();
    take_paper(name, paper);
}

} // namespace

std::map<std::string, grain_state> all_paper_states() {
    PaperStates::instance().keep_current();
    return PaperStates::instance().all();
}

bool take_paper_states(std::map<std::string, grain_state> states) {
    PaperStates::instance().all() = std::move(states);
    if (cur_grain_name.empty() || PaperStates::instance().of(cur_grain_name) == paper_state) return false;
    // choose_paper would first store the present paper_state and so overwrite the settings that
    // have just come in.
    take_paper(cur_grain_name, carried);
    return true;
}

void save_paper_states() {
    PaperStates::instance().keep_current();
    PaperStates::instance().write();
}

void new_paper_grain(const std::string& name) { choose_paper(name); }
void take_carried_paper(const CarriedItemPtr& paper) { choose_paper(paper->name, paper); }
CarriedItemPtr carried_paper() { return carried; }

void set_paper(const std::string& name) {
    choose_paper(name);
    rec_current_paper();
    // The selector gets cur_grain_name and not name, since the former paper is still the current
    // one after a failed load.
    update_selector_picture(LibraryKind::Papers, cur_grain_name);
    auto_painting_follows_paper();
}
