/*
 * Turns the expressions of a weave into sequences of shafts, treadles and colours, and these into
 * pixels. `weave` takes the first step and keeps its results in the cloth itself; `renderweaving`
 * takes the second and reads them, so a changed cloth has to be woven again before it is drawn.
 * Packed records carry the texts and settings but not the sequences, which `unpack_weaving` makes
 * anew. Preview, small picture and fill all draw through `renderweaving`.
 */
#include "Source/ContentLibraries/Weaving.h"

#include "Platform/Basics/Endian.h"
#include "Source/ContentLibraries/GradientPreviews.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/ContentLibraries/LibraryTokens.h"
#include "Source/ContentLibraries/WeaveLanguage.h"
#include "Source/ContentLibraries/WeavingEditor.h"
#include "Source/ContentLibraries/WeavingSettings.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Selections/Fill/FillBitset.h"

#include <algorithm>

std::optional<weaving> global_weaving;
std::string global_weaving_name;
bool weaving_changed = false;

// --- The draft

namespace {

constexpr size_t kAlphabetSize = 256;

// Gives the numbers of the text's symbols. A text without any is overwritten with the standard
// one, so the weave then holds the text that was really woven.
std::vector<uint8_t> expanded(std::string& text, const std::string& standard, std::string_view alphabet) {
    auto symbols = getpat(text, alphabet).symbols;
    if (!symbols) symbols = getpat(text = standard, alphabet).symbols;
    return string_to_index(*symbols, alphabet);
}

void expand(Threads& threads, const Threads& standard, const weaving& cloth) {
    threads.sequence = expanded(threads.text, standard.text, kThreadAlphabet);
    threads.colors.clear();
    for (const uint8_t index : expanded(threads.color_text, standard.color_text, cloth.color_alphabet))
        threads.colors.push_back(cloth.color_table[index]);
}

void put_text(BigWriter& out, std::string_view text, size_t size) {
    text = text.substr(0, size - 1);
    out.Text(text).Zeros(size - text.size());
}

std::string get_text(BigReader& in, size_t size) {
    const std::string_view field = in.Text(size).substr(0, size - 1);
    return std::string(field.substr(0, field.find('\0')));
}

} // namespace

weaving new_weaving() {
    constexpr uint32_t kTwill = 0b1011;
    weaving cloth{.name = message_text(kUntitledMessage)};
    codetieup(cloth, kTwill, 1);
    weave(cloth);
    return cloth;
}

// Bit n of the code stands for shaft n. With 0b1011, eight shafts and a shift of 1, treadle 0
// lifts shafts 0, 1 and 3, and treadle 7 wraps round to 7, 0 and 2. As many treadles are set as
// there are shafts, and the shift must not be negative, or the remainder could be too.
void codetieup(weaving& cloth, uint32_t code, int shift) {
    const int count = cloth.shafts;
    for (int treadle = 0; treadle < count; ++treadle)
        for (int shaft = 0; shaft < count; ++shaft)
            cloth.tieup[static_cast<size_t>(treadle)][static_cast<size_t>((shaft + treadle * shift) % count)] =
                code >> shaft & 1;
}

void weave(weaving& cloth) {
    // A bare `weaving` holds the standard texts already; `new_weaving` would call back into this
    // method without end.
    const weaving standard;
    expand(cloth.warp, standard.warp, cloth);
    expand(cloth.weft, standard.weft, cloth);
    // One flag for each warp thread of the repeat: with 1-8 -> 400 each treadle gets 400. A shaft
    // outside the loom, 255 included, leaves its thread under the weft.
    cloth.interlacement.assign(cloth.treadles, {});
    for (size_t treadle = 0; treadle < cloth.treadles; ++treadle)
        for (const uint8_t shaft : cloth.warp.sequence)
            cloth.interlacement[treadle].push_back(shaft < cloth.shafts && cloth.tieup[treadle][shaft] == 1);
}

// The order and widths here are those that `unpack_weaving` reads. The name is left out, as are
// the sequences, which can be woven again from the texts.
std::vector<uint8_t> pack_weaving(const weaving& cloth) {
    BigWriter out;
    out.Short(cloth.fiber_type).Short(cloth.reserved);
    for (const Threads* threads : {&cloth.warp, &cloth.weft})
        out.Short(threads->thickness).Short(threads->gap);
    for (const Threads* threads : {&cloth.warp, &cloth.weft}) {
        put_text(out, threads->text, kWeaveTextSize);
        put_text(out, threads->color_text, kWeaveTextSize);
    }
    out.Short(cloth.shafts).Short(cloth.treadles);
    for (const auto& treadle : cloth.tieup)
        out.Bytes(treadle);
    out.Int(cloth.background);
    put_text(out, cloth.color_alphabet, kAlphabetSize);
    for (const uint32_t color : cloth.color_table)
        out.Int(color);
    return out.Release();
}

std::optional<weaving> unpack_weaving(std::span<const uint8_t> record) {
    BigReader in(record);
    weaving cloth{.changed = false, .fiber_type = in.UShort(), .reserved = in.UShort()};
    for (Threads* threads : {&cloth.warp, &cloth.weft}) {
        // At least one pixel, since `renderweaving` divides by the spacing, which is thickness
        // plus gap.
        threads->thickness = std::max<uint16_t>(in.UShort(), 1);
        threads->gap = static_cast<uint16_t>(std::max<int16_t>(in.Short(), 0));
    }
    for (Threads* threads : {&cloth.warp, &cloth.weft}) {
        threads->text = get_text(in, kWeaveTextSize);
        threads->color_text = get_text(in, kWeaveTextSize);
    }
    for (uint16_t* count : {&cloth.shafts, &cloth.treadles})
        *count = std::clamp<uint16_t>(in.UShort(), 1, kLargestLoom);
    for (auto& treadle : cloth.tieup)
        std::ranges::copy(in.Bytes(kLargestLoom), treadle.begin());
    cloth.background = in.UInt();
    cloth.color_alphabet = get_text(in, kAlphabetSize);
    std::ranges::generate(cloth.color_table, [&] { return in.UInt(); });
    if (!in.Good()) return {};
    weave(cloth);
    return cloth;
}

// --- Its pixels

namespace {

// Where, across a thread's cell, the thread ends, then its shadow on another thread, then that on the ground.
struct Edges {
    // With a thickness and a gap of 6 the edges are 6, 8 and 10; with 2 and 1 all three are 2, and
    // no shadow is left. `thread` is declared first because the other two are computed from it.
    int thread, near_shadow, far_shadow;

    explicit Edges(const Threads& t)
        : thread(t.thickness), near_shadow(thread + std::min(t.gap / 3, thread / 2)),
          far_shadow(thread + std::min(2 * t.gap / 3, thread)) {}
};

// One row of a cell is three runs: up to the warp's edge, up to `middle_end`, and the rest.
struct CellRow {
    uint32_t first, middle, last;
    int middle_end = 0;
};

// Rows within the weft's thickness show the weft, crossed by the warp where that is on top. Rows
// below it show warp and ground. With 6 and 6 both ways, rows 6 and 7 darken a warp that passes
// under the weft, rows 6 to 9 shade all the ground, and rows 10 and 11 only its columns 6 to 9.
CellRow shaded_row(bool warp_on_top, uint32_t warp, uint32_t weft, uint32_t ground, const Edges& across,
                   const Edges& down, int dy) {
    if (dy < down.thread)
        return warp_on_top ? CellRow{warp, shadowpix(weft), weft, across.near_shadow} : CellRow{weft, weft, weft};
    const uint32_t shade = shadowpix(ground);
    if (dy >= down.far_shadow) return {warp, shade, ground, across.far_shadow};
    return {!warp_on_top && dy < down.near_shadow ? shadowpix(warp) : warp, shade, shade};
}

} // namespace

// Takes each of the three low bytes to two thirds by itself, so that none spills into the next,
// and clears the top one: 0xFF8000 gives 0xAA5500.
uint32_t shadowpix(uint32_t color) {
    uint32_t shadow = 0;
    for (const int shift : {0, 8, 16})
        shadow |= (color >> shift & 0xFF) * 2 / 3 << shift;
    return shadow;
}

void renderweaving(const weaving& cloth, int row, int column, int count, uint32_t* out) {
    // Above and left of the cloth's corner lies background, which also keeps negative numbers out
    // of the divisions below. With column -5 and count 20, five pixels are filled first.
    const int before = row < 0 ? count : std::clamp(-column, 0, count);
    std::fill_n(out, before, cloth.background);
    if (before == count) return;
    const Threads &warp = cloth.warp, &weft = cloth.weft;
    const Edges across(warp), down(weft);
    const auto pick = static_cast<size_t>(row / weft.spacing());
    const uint8_t treadle = weft.sequence[pick % weft.sequence.size()];
    // A weft thread without a treadle of the loom lifts nothing and lies on top all along.
    const std::vector<bool>* lifted = treadle < cloth.treadles ? &cloth.interlacement[treadle] : nullptr;
    const uint32_t weft_color = weft.colors[pick % weft.colors.size()];
    for (int i = before; i < count;) {
        const auto end = static_cast<size_t>((column + i) / warp.spacing());
        const bool on_top = lifted && (*lifted)[end % lifted->size()];
        const uint32_t warp_color = warp.colors[end % warp.colors.size()], top = on_top ? warp_color : weft_color;
        const CellRow runs =
            cloth.fiber_type == cloth.kShaded
                ? shaded_row(on_top, warp_color, weft_color, cloth.background, across, down, row % weft.spacing())
                : CellRow{top, top, top};
        // The first cell may be entered midway: at column 4 with a spacing of 3 it is thread 1
        // from dx = 1.
        for (int dx = (column + i) % warp.spacing(); dx < warp.spacing() && i < count; ++dx)
            out[i++] = dx < across.thread ? runs.first : dx < runs.middle_end ? runs.middle : runs.last;
    }
}

static void compute_weaving_square(const weaving& cloth, Handle pic) {
    const Rect frame = PicView(pic).bounds();
    for (int row = 0; row < frame.bottom; ++row)
        renderweaving(cloth, row, 0, frame.right, PicView(pic).all().data() + row * frame.right);
}

OwnedHandle weaving_square(const weaving& cloth) {
    OwnedHandle pic(make_new_pic(kPreviewSquareSide, kPreviewSquareSide));
    if (pic) compute_weaving_square(cloth, pic.get());
    return pic;
}

// --- The current weave

std::optional<weaving> open_weaving(const std::string& name) {
    auto cloth = unpack_weaving(library_record(GetWeavingRsrcid(), get_library_item_ostype(LibraryKind::Weaves), name));
    if (cloth) cloth->name = name;
    return cloth;
}

void set_weaving(const std::string& name) {
    constexpr int16_t kWeaveCommands = 97, kFillWithWeave = 3;
    auto cloth = open_weaving(name);
    if (!cloth) return library_alert(LibraryMessage::DamagedItem);
    // Has to be asked before the assignment below. The first weave to be loaded leaves `fill_with`
    // as it is; later ones switch it to the weave.
    const bool first = !global_weaving;
    global_weaving = std::move(cloth);
    global_weaving_name = name;
    weaving_changed = true;
    if (!first) update_short_dispatcher(UpdateCategory::FillWith, fill_with = kFillWithWeave, false);
    setup_fiber_scale_sliders();
    update_menu_category(kWeaveCommands, 0);
    rec_library_change(LibraryKind::Weaves);
    rec_weaving_threads();
}

void compute_weaving_preview(Handle pic, const Rect&, int16_t message) {
    if (message != kComputePixels) return;
    if (global_weaving)
        compute_weaving_square(*global_weaving, pic);
    else
        std::ranges::fill(PicView(pic).all(), 0xFFFFFFFF);
}

static Rect weave_rect;

bool weave_start(const Rect* area) {
    weave_rect = *area;
    return global_weaving.has_value();
}

// Rows from the bottom edge on leave `out` untouched, and so does a missing weave; those above the
// top get background.
void weave_get(int16_t row, int16_t column, int16_t count, uint32_t* out) {
    if (global_weaving && row < weave_rect.bottom)
        renderweaving(*global_weaving, row - weave_rect.top, column - weave_rect.left, count, out);
}

void weave_end() { weave_rect = {}; }
