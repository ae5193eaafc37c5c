/*
 * Keeps the current pattern and its settings, and makes it the clone source that brushes and fills
 * repeat. An item from the library is made into a picture at pattern_scale and handed to
 * set_clone_to_pattern, which ends in follow_clone_source, where the offset is read back from the
 * picture and the palettes are told. Type and offset live in the picture as wrap_kind and
 * wrap_shift, in pixels, while pattern_offset holds the same shift as a share of a tile. Which
 * picture the settings belong to is decided by tiling_pattern. Changes reach the palettes through
 * the update dispatchers, and user actions are recorded as tokens that the handlers at the end
 * play back.
 */
#include "Source/ContentLibraries/Patterns.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/BrushMix.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/GradientPreviews.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryPictures.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/LibraryTokens.h"
#include "Source/ContentLibraries/PreviewDrag.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/ChangedSettings.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Fill/PaintBucket.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/Workspaces/WorkspaceElements.h"

// Both are 16.16, so an offset of 0x8000 is half a tile.
Fixed pattern_scale = kFixedOne, pattern_offset = 0;
bool cloned_picture_stays = false;

namespace {

constexpr LibraryKind kKind = LibraryKind::Patterns;

// Kept so that follow_scale can make the picture anew from the library's item, not from one that
// has been scaled already.
PairItem current_item;
// Owned here: instantiate_pattern disposes of the former picture when it puts a new one in.
picture* current_pattern_from_library = nullptr;
// The pattern's pixel at the top left of the palette's view. It changes the view alone, not where
// brushes or fills begin.
Point view_origin;

// A clone source that doesn't wrap has no tiles, so the library's picture stands in for it. Null
// when there is neither; callers must check.
picture* tiling_pattern() {
    return clone_source && clone_source->wrap_on ? clone_source : current_pattern_from_library;
}

// What its clear parts show: the paper on which it was captured, or the ground on which it was drawn. White when
// nothing is all clear, and nothing when they differ by more than a mottle.
std::optional<uint32_t> ground_of(const picture& pattern) {
    // Per channel: values from 230 to 250 lie 20 apart and give 240, but 200 to 230 lie 30 apart
    // and give nothing.
    constexpr int kMottle = 24;
    // They start crossed, so that least > most still holds at the end if no pixel had a top byte
    // of 255. That is the case that gives white below.
    int least[3] = {255, 255, 255}, most[3] = {};
    std::vector<uint32_t> row(static_cast<size_t>(pattern.width));
    for (int y = 0; y < pattern.height; ++y) {
        pattern.color_plane->pb_get(y, 0, pattern.width, row.data());
        for (const uint32_t pixel : row)
            for (int i = 0; i < 3 && pixel >> 24 == 255; ++i) {
                const int value = pixel >> 8 * i & 255;
                least[i] = std::min(least[i], value), most[i] = std::max(most[i], value);
            }
    }
    uint32_t ground = 0;
    for (int i = 0; i < 3; ++i) {
        if (most[i] - least[i] > kMottle) return {};
        // Blue, green and red return to the places they were read from; the top byte stays 0.
        ground |= static_cast<uint32_t>(least[i] > most[i] ? 255 : (least[i] + most[i]) / 2) << 8 * i;
    }
    return ground;
}

// When the picture can't be made, the former pattern, its ground and its item all stay as they
// were.
bool instantiate_pattern(const StoredItem& item) {
    picture* made = scaled_library_picture(item, pattern_scale);
    if (made) {
        picture* previous = std::exchange(current_pattern_from_library, made);
        pattern_ground = ground_of(*made);
        // Must be set before set_clone_to_pattern, which leads to show_pattern, where the item's
        // name is shown.
        current_item = PairItem::of(kKind, item);
        set_clone_to_pattern(made);
        // Last, because clone_source may point to the former picture until set_clone_to_pattern
        // has moved it on.
        dispose_picture_scrap(previous);
    }
    return made;
}

// That of the clone source, when it has one.
void show_pattern(bool dragging) {
    picture* pattern = tiling_pattern();
    if (!pattern) return;
    const canvas* doc = as_document(pattern);
    const std::string name = doc ? doc->getFileName().StrGet() : item_name(LibraryKind::Patterns, current_item.name);
    update_text_dispatcher(UpdateCategory::PatternName, PStr(name), dragging);
    update_void_dispatcher(UpdateCategory::CurrentPattern, dragging);
    update_short_dispatcher(UpdateCategory::PatternRows, pattern->height, dragging);
    update_short_dispatcher(UpdateCategory::PatternColumns, pattern->width, dragging);
    update_short_dispatcher(UpdateCategory::PatternType, get_pattern_type(), dragging);
    update_fixed_dispatcher(UpdateCategory::PatternOffset, pattern_offset, dragging);
    update_void_dispatcher(UpdateCategory::ClonePoints, dragging);
    update_void_dispatcher(UpdateCategory::FillPreview, dragging);
    update_void_dispatcher(UpdateCategory::FillSelector, dragging);
}

bool take_pattern(const StoredItem& item) {
    if (!item) return false;
    // Before the picture is made, since instantiate_pattern reads pattern_scale.
    set_pattern_scale(kFixedOne);
    if (!instantiate_pattern(item)) return false;
    show_pattern(false);
    rec_library_change(kKind);
    update_selector_picture(kKind, item.name);
    return true;
}

// False when there are no tiles that it could move.
bool follow_offset() {
    // Turns pattern_offset into the picture's wrap_shift. Type and size come from the same
    // picture, so wrap_kind must be up to date before this is called.
    picture* pattern = tiling_pattern();
    if (!pattern || get_pattern_type() == PatternType::Rectangular) return false;
    pattern->wrap_shift = pattern_shift(get_pattern_type(), pattern_offset, pattern->height, pattern->width);
    if (canvas* doc = as_document(pattern)) doc->dirty = true;
    return true;
}

// With the type and offset that the user has given it.
bool follow_scale(bool dragging) {
    // Kind and offset are copied first: the old picture is disposed of on the way, and
    // follow_clone_source overwrites pattern_offset with that of the new picture.
    const picture* before = current_pattern_from_library;
    const int16_t kind = before ? before->wrap_kind : int16_t{kPlainGrid};
    const Fixed offset = pattern_offset;
    if (!instantiate_pattern(current_item.find(kKind))) return false;
    picture& pattern = *current_pattern_from_library;
    pattern.wrap_kind = kind;
    pattern_offset = offset;
    // The shift is in pixels and must be worked out for the new size: half a tile is 50 at a width
    // of 100, but 25 at a width of 50.
    pattern.wrap_shift = pattern_shift(get_pattern_type(), offset, pattern.height, pattern.width);
    show_pattern(dragging);
    return true;
}

// The token tells which command is recorded, as the menu's define and toggle commands both come
// here.
void define_pattern(canvas& doc, int16_t token) {
    doc.wrap_kind = PatternType::Rectangular + 1;
    doc.wrap_shift = 0;
    doc.dirty = true; // it is saved as a pattern
    set_clone_to_pattern(&doc);
    rec_token(token);
}

void end_pattern(canvas& doc) {
    // Must come before follow_clone_source: once the document no longer wraps, tiling_pattern
    // passes over it and finds the library's picture.
    doc.wrap_on = false;
    doc.dirty = true;
    follow_clone_source(); // the library's pattern is the current one again
    // The flag tells proc_toggle_pattern to end the pattern and not to define one.
    rec_token_and_flags(token_toggle_pattern, kAlternateToken);
}

struct pattern_options {
    int16_t type = 0;
    Fixed offset = 0;
};
// The ranges are those of PatternType, 0 to 2, and of a share of a tile, 0 to 1.
constexpr token_field kOptions[] = {
    {"pattern_type", kShortField, offsetof(pattern_options, type), 0, 2, {377, list_row::kRadioButtons, 3}},
    {"offset", kFixedField, offsetof(pattern_options, offset), 0, 1, {380, list_row::kSlider}, false, "%5.3f"},
};

} // namespace

picture* GetCurrentPatternFromLibrary() { return current_pattern_from_library; }
std::string GetCurrentPatternName() { return current_item.name; }
PairItem GetCurrentPatternItem() { return current_item; }

void set_pattern(const StoredItem& item) {
    if (take_pattern(item)) external_set_fill_with(kFillCloneSource);
}

void new_pattern(const StoredItem& item) { take_pattern(item); }

// The picture is made to wrap even if a cloned document then keeps its place as the source.
void set_clone_to_pattern(picture* pattern) {
    if (!pattern) return;
    pattern->wrap_on = true;
    if (cloned_picture_stays && as_document(clone_source)) return;
    // Buffers are redrawn only if tracing was on; exchange turns it off and tells which it was.
    if (std::exchange(clone_tracing, false)) inval_all_buffers();
    if (!clone_source) brush_has_lost_source(); // nobody has chosen the pattern in its place
    clone_source = pattern;
    changed_mask |= ChangedSetting::CloneSource;
    clone_movie = false;
    set_clone_src_cp_to_corners();
    impasto_new_clone();
    // After clone_source has been set, as tiling_pattern looks there first.
    follow_clone_source();
}

void follow_clone_source() {
    const picture* pattern = tiling_pattern();
    if (!pattern) return;
    const int16_t type = get_pattern_type();
    // The reverse of pattern_shift: shifted rows are measured against the width, shifted columns
    // against the height. A shift of 50 in a picture 200 wide gives 0.25, or 0x4000.
    pattern_offset =
        type == PatternType::Rectangular
            ? 0
            : FixRatio(pattern->wrap_shift, type == PatternType::RowsShifted ? pattern->width : pattern->height);
    show_pattern(false);
}

// --- Its settings

int16_t get_pattern_type() {
    const picture* pattern = tiling_pattern();
    // A wrap_kind of 0 or 1 counts as Rectangular. Without a pattern the answer is RowsShifted, so
    // it doesn't tell whether there is one.
    return static_cast<int16_t>(pattern ? std::max(pattern->wrap_kind - 1, 0) : int{PatternType::RowsShifted});
}

void set_pattern_type(int16_t type) {
    picture* pattern = tiling_pattern();
    if (!pattern || type < PatternType::Rectangular || type > PatternType::ColumnsShifted) return;
    // Before follow_offset, which reads the type back from the picture. From rows to columns the
    // share is kept and the pixels change: a quarter is 50 of a width of 200, but 20 of a height
    // of 80.
    pattern->wrap_kind = static_cast<int16_t>(type + 1);
    if (type == PatternType::Rectangular) pattern_offset = 0;
    follow_offset();
    update_fixed_dispatcher(UpdateCategory::PatternOffset, pattern_offset, false);
    // follow_offset returns early for a rectangular pattern, so the document is marked here as
    // well.
    if (canvas* doc = as_document(pattern)) doc->dirty = true;
    update_void_dispatcher(UpdateCategory::ClonePoints, false);
    update_short_dispatcher(UpdateCategory::PatternType, type, false);
    rec_pattern_options();
}

void set_pattern_scale(Fixed scale) {
    // At least 1/65536, so that the scale can't be zero or negative.
    pattern_scale = std::max(scale, 1);
    if (clone_source && clone_source == current_pattern_from_library) set_clone_src_cp_to_corners();
    update_fixed_dispatcher(UpdateCategory::PatternScale, pattern_scale, false);
}

void rescale_pattern(Fixed scale) {
    set_pattern_scale(scale);
    follow_scale(false);
}

void set_pat_offset(Fixed offset) {
    // Kept even when no tiles can move now, so that a later change of type can apply it.
    pattern_offset = offset;
    if (!follow_offset()) return;
    update_fixed_dispatcher(UpdateCategory::PatternOffset, offset, false);
    update_void_dispatcher(UpdateCategory::ClonePoints, false);
}

int16_t pattern_shift(int16_t type, Fixed offset, int height, int width) {
    // In 64 bits, since a side of 40000 times 0x10000 is beyond 32 bits. Adding half rounds to the
    // nearest pixel: half of 101 is 50.5 and gives 51. A rectangular pattern has a side of 0 here
    // and so no shift.
    const int64_t side = type == PatternType::RowsShifted ? width : type == PatternType::ColumnsShifted ? height : 0;
    return static_cast<int16_t>((side * offset + kFixedOne / 2) >> 16);
}

// pattern_scale must hold the slider's value by now. The picture is made anew at each call, and
// nothing is recorded until pat_scale_respond.
void pat_scale_changeproc() {
    if (follow_scale(true)) update_fixed_dispatcher(UpdateCategory::PatternScale, pattern_scale, true);
}

void pat_scale_respond() {
    if (follow_scale(false)) rec_long_parameter_change(parameter_pattern_scale_slider, pattern_scale);
}

// Reads pattern_offset, which must be set beforehand; set_pat_offset takes the value itself.
void pat_offset_changeproc() {
    if (!follow_offset()) return;
    update_void_dispatcher(UpdateCategory::ClonePoints, true);
    update_fixed_dispatcher(UpdateCategory::PatternOffset, pattern_offset, true);
}

void pat_offset_respond() {
    if (!follow_offset()) return;
    update_void_dispatcher(UpdateCategory::ClonePoints, false);
    rec_pattern_options();
}

void rec_pattern_options() {
    const pattern_options options{get_pattern_type(), pattern_offset};
    // Nothing is recorded without a pattern, when the type would be a mere default.
    if (tiling_pattern()) rec_fields(token_pattern_options, kOptions, &options);
}

void init_patterns() {
    if (current_pattern_from_library) show_pattern(false);
}

void compute_pattern_square(Handle pic, const Rect&, int16_t message) {
    picture* pattern = tiling_pattern();
    if (message != kComputePixels || !pattern) return;
    const Rect frame = PicView(pic).bounds();
    canvas* doc = as_document(pattern);
    // A document is read with its layers composited, a library picture straight from its color
    // plane.
    const auto read = [&](int row, int column, int count, uint32_t* out) {
        if (doc)
            pb_get_composited(doc, row, column, count, out, false);
        else
            pattern->color_plane->pb_get(row, column, count, out);
    };
    composite_start();
    // The rows lie in the view without gaps, frame.right pixels apart. Places beyond the pattern's
    // edges are left to read_repeating_row, so view_origin needn't be kept within one tile.
    for (int row = 0; row < frame.bottom; ++row)
        read_repeating_row(view_picture(pattern), view_origin.v + row, view_origin.h, frame.right,
                           PicView(pic).all().data() + row * frame.right, read, std::nullopt);
    // Clears the top byte and keeps the color: 0xFF102030 becomes 0x00102030.
    for (uint32_t& pixel : PicView(pic).all())
        pixel &= 0x00FFFFFF;
}

void drag_pattern_square() { drag_preview(view_origin, UpdateCategory::ClonePoints); }

void show_painted_pattern() {
    if (canvas::main_buffer && tiling_pattern() == canvas::main_buffer)
        update_void_dispatcher(UpdateCategory::ClonePoints, false);
}

// --- Commands

void check_out_pattern() {
    // The document becomes the clone source, and the command is recorded, only once its window is
    // open.
    if (canvas* doc = checked_out_document(current_item.find(kKind), pattern_scale);
        doc && make_edit_window(doc, false)) {
        set_clone_to_pattern(doc);
        rec_token(token_check_out_pattern);
    }
}

void add_image_to_pattern_library() {
    constexpr int16_t kNameDialog = 126, kReplace = 134;
    if (canvas* doc = canvas::main_buffer; doc && doc->wrap_on)
        add_document_to_library(kKind, *doc, kNameDialog, kReplace);
}

void do_define_pattern() {
    if (canvas::main_buffer) define_pattern(*canvas::main_buffer, token_define_pattern);
}

void toggle_pattern() {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    doc->wrap_on ? end_pattern(*doc) : define_pattern(*doc, token_toggle_pattern);
}

// --- In scripts

bool proc_pattern_scale_slider(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    // Goes the way of a slider that is let go, so that the picture is made anew and not just the
    // value set.
    const auto change = [](Fixed scale) {
        set_pattern_scale(scale);
        pat_scale_respond();
    };
    return handle_scale(parameter_pattern_scale_slider, 342, change, mode, channel, cursor);
}

bool proc_pattern_options(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    pattern_options options;
    if (!handle_fields(token_pattern_options, kOptions, &options, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    // The offset goes first: set_pattern_type applies it even if the pattern was rectangular until
    // now, and then records both new values.
    set_pat_offset(options.offset);
    set_pattern_type(options.type);
    return true;
}

COMMAND_HANDLER(check_out_pattern, check_out_pattern)
COMMAND_HANDLER(define_pattern, do_define_pattern)
bool proc_toggle_pattern(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    if (!handle_bare_token(token_toggle_pattern, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode || !canvas::main_buffer) return true;
    canvas& doc = *canvas::main_buffer;
    // The flag decides, not the document's present state, so a script ends with the same result
    // whether or not the document was a pattern before.
    header->flags& kAlternateToken ? end_pattern(doc) : define_pattern(doc, token_toggle_pattern);
    return true;
}
