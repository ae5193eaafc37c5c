/*
 * Turns edits of a text into script tokens, and tokens back into edits. Tables of fields tie the
 * members of small structs to their stored form and to the words of a script line, and the shared
 * handlers walk these tables, so a change to a table changes reading, writing, parsing and
 * printing together. Each handler gets a mode: parsing turns a script line into a stored token,
 * while the other modes read the stored token to list, print or play it. Playing a parameter or
 * curve change goes through play_change, which also keeps undo, mask and recording in step.
 */
#include "Source/Text/TextTokens.h"

#include "Platform/Basics/Text.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Shapes/PackedShape.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextMask.h"
#include "Source/Text/TextPanel.h"
#include "Source/Text/TextPlacement.h"
#include "Source/Text/TextTool.h"
#include "Source/Text/TextUndo.h"

namespace {

// --- Editing

struct text_edit {
    // Shared by the tokens for letters, ranges and pastes; each table below picks the members that
    // it needs. The tables write through offsetof, so a member's width must match its field type:
    // 16 bits for a short field, 32 for a long one.
    int16_t start = 0, end = 0;
    int32_t code = 0;
    int16_t joined = false; // in one step of undo with the letter before
    int16_t length = 0;
    Str255 text = {};

    text_edit() = default;
    explicit text_edit(const TextRange& range)
        : start(static_cast<int16_t>(range.start)), end(static_cast<int16_t>(range.end)) {}
};
constexpr token_field kStart{"start", kShortField, offsetof(text_edit, start), 0, 1024, {83}};
constexpr token_field kEnd{"end", kShortField, offsetof(text_edit, end), 0, 1024, {85}};
constexpr token_field kRangeFields[] = {kStart, kEnd};
constexpr token_field kCharFields[] = {
    kStart,
    kEnd,
    {"ch", kLongField, offsetof(text_edit, code), 0, 65535, {350}},
    {"joined", kShortField, offsetof(text_edit, joined), 0, 1, {0, list_row::kNone}, true}};
// A paste has two layouts. The stored one gives a length, and the bytes follow as a block; the
// script line carries the text itself as a string, in the Pascal member of text_edit.
constexpr token_field kPasteHead[] = {
    kStart, kEnd, {"length", kShortField, offsetof(text_edit, length), 1, 1024, {349}}};
constexpr token_field kPasteLine[] = {kStart, kEnd, {"text", kStringField, offsetof(text_edit, text)}};
// The offsets expect two Fixed values side by side, x first, which is what rec_text_create must be
// given.
constexpr token_field kCreateFields[] = {{"x", kFixedField, 0, 0, 16382, {152}, false, "%4.1f"},
                                         {"y", kFixedField, sizeof(Fixed), 0, 16382, {153}, false, "%4.1f"}};
constexpr token_field kBackspaceFields[] = {{"n_shapes", kShortField, 0, 0, 1, {106}}};
constexpr token_field kSizeFields[] = {{"size", kLongField, 0, 0, 100000000, {0, list_row::kNone}}};
constexpr body_token kTypedShapes{token_type_character, kSizeFields};

// What a script may change: the active text, unless it is locked.
text_cruiser* text_to_change() {
    text_cruiser* item = active_text_layer();
    return item && !is_locked(item) ? item : nullptr;
}

// That text with that selection, when the token is played.
CText* text_to_edit(int16_t mode, const text_edit& edit) {
    // Null in the other modes lets a handler call this without testing the mode itself. The
    // selection comes from the token, so the edit that follows doesn't depend on what was selected
    // before.
    const text_cruiser* item = mode == kPlayMode ? text_to_change() : nullptr;
    if (!item) return nullptr;
    item->text->SetSelection({static_cast<uint16_t>(edit.start), static_cast<uint16_t>(edit.end)});
    return item->text;
}

// With a zero, and of even length.
int32_t text_item_size(size_t length) { return static_cast<int32_t>(length + 2) & ~1; }

void handle_rec_text_paste(text_edit edit, std::string text, session_channel* channel) {
    // Five letters take 6 bytes, (5 + 2) & ~1, and six take 8, so there is room for at least one
    // zero.
    const int32_t size = text_item_size(text.size());
    // Taken before the resize, which would count the padding as text.
    edit.length = static_cast<int16_t>(text.size());
    text.resize(size);
    put_header(channel, token_text_paste, stored_size(kPasteHead) + size);
    put_fields(kPasteHead, &edit, channel);
    put_item(channel, text.data(), size, kItemBytes);
}

// A line of a script has no escapes: a text that can't stand on one is typed, letter by letter and in one step of undo.
void print_paste(text_edit edit, std::string_view text) {
    // The parameter is unsigned so that letters above 127 pass; as signed values they would fall
    // below the space.
    const auto is_plain = [](unsigned char c) { return c >= ' ' && c != '"'; };
    if (text.size() <= UINT8_MAX && std::ranges::all_of(text, is_plain)) {
        SetPascal(edit.text, text);
        return print_line(keyword_of_token(token_text_paste, false), kPasteLine, &edit);
    }
    // The first letter replaces the recorded range and the others follow at single positions:
    // three letters over 5 to 8 are typed at 5 to 8, then at 6, then at 7. Joined is set after the
    // first, so the rest fall into its step of undo.
    for (const char letter : text) {
        edit.code = static_cast<uint8_t>(letter);
        print_line(keyword_of_token(token_text_char, false), kCharFields, &edit);
        edit.start = edit.end = static_cast<int16_t>(edit.start + 1);
        edit.joined = true;
    }
}

// --- Parameters

struct parameter_values {
    text_parameters p;
    float resolution = 0; // in which the size was so large; 0 in older scripts
    // Used by the script line alone. The stored token takes the name from p.font, so parsing and
    // printing must copy between the two.
    Str255 font = {};
};
constexpr const char* kDigits = "%.6f";
#define AT(member) offsetof(parameter_values, p.member)
// A lowest value above the highest, as in the defaults 1 and 0, stands for no limits. Of the
// fields made here, the two opacities have a real range.
constexpr token_field real(const char* keyword, size_t offset, int16_t label, double min = 1, double max = 0) {
    return {keyword, kFloatField, offset, min, max, {label}, false, kDigits};
}
constexpr token_field whole(const char* keyword, FieldType type, size_t offset, int16_t label) {
    return {keyword, type, offset, 1, 0, {label}};
}
// Stays 0 when a script lacks it, and played_parameters then leaves the point size as recorded.
constexpr token_field kResolution{
    "resolution", kFloatField, offsetof(parameter_values, resolution), 0, 100000, {0, list_row::kNone}, true, kDigits};
// In stored order; the font's name is a block of its own there.
constexpr token_field kParameterFields[] = {real("origin x", AT(centre.x), 322),
                                            real("y", AT(centre.y), 323),
                                            {"font", kStringField, offsetof(parameter_values, font)},
                                            whole("justification", kLongField, AT(justification), 299),
                                            real("point_size", AT(point_size), 51),
                                            real(nullptr, AT(ratio), 83),
                                            real("angle", AT(angle), 55),
                                            real("slant", AT(slant), 371),
                                            real("tracking", AT(tracking), 174),
                                            real("leading", AT(leading), 175),
                                            whole("shadow_method", kLongField, AT(shadow_method), 185),
                                            whole(nullptr, kLongField, AT(curve_mode), 299),
                                            real("centering", AT(text_offset), 134),
                                            whole("color", kColourField, AT(body.colour), 65),
                                            real("opacity", AT(body.opacity), 62, 0, 1),
                                            whole("composite_method", kShortField, AT(body.method), 227),
                                            real(nullptr, AT(body.blur), 416),
                                            whole("blur_method", kLongField, AT(body.blur_method), 299),
                                            real("motion_dir", AT(body.direction), 320),
                                            whole("shadow_color", kColourField, AT(shadow.colour), 65),
                                            real("shadow_opacity", AT(shadow.opacity), 62, 0, 1),
                                            whole(nullptr, kShortField, AT(shadow.method), 227),
                                            real("shadow_blur", AT(shadow.blur), 416),
                                            whole("shadow_blur_method", kLongField, AT(shadow.blur_method), 299),
                                            real("shadow_motion_dir", AT(shadow.direction), 320),
                                            real("x", AT(shadow_offset.x), 259),
                                            real("y", AT(shadow_offset.y), 260),
                                            kResolution};
#undef AT
constexpr token_fields kParameters = kParameterFields;
// The font is entry 2 of the table and falls between these two parts. A field added or moved in
// the table shifts the positions used here, in kFirstLine and in kFurtherLines.
constexpr token_fields kBeforeFont = kParameters.first(2), kBehindFont = kParameters.subspan(3);
constexpr token_fields kFirstLine = kParameters.first(5);
constexpr listing_token further_line(const char* keyword, size_t first, size_t count) {
    return {token_text_parameter_change, {}, kParameters.subspan(first, count), keyword, "end_text_parameter_change"};
}
// The lines must follow on from each other without a gap: 5 + 6 is 11, then 16, 21, 25 and 28, the
// end of the table. A field without a keyword opens its line, where the line's own keyword names
// it.
constexpr listing_token kFurtherLines[] = {
    further_line("  ratio", 5, 6), further_line("  curve_mode", 11, 5), further_line("  blur", 16, 5),
    further_line("  shadow_composite_method", 21, 4), further_line("  shadow_offset", 25, 3)};
constexpr int32_t kFontBlock = sizeof text_parameters::font;

// The size with the resolution included; a shorter token is one without it.
int32_t parameters_size() { return stored_size(kBeforeFont) + kFontBlock + stored_size(kBehindFont); }

// The order of these writes is the order in which proc_text_parameter_change reads.
void handle_rec_parameters(const parameter_values& values, session_channel* channel) {
    put_header(channel, token_text_parameter_change, parameters_size());
    put_fields(kBeforeFont, &values, channel);
    put_item(channel, values.p.font, kFontBlock, kItemBytes);
    put_fields(kBehindFont, &values, channel);
}

bool parse_parameters(session_channel* channel, char** cursor) {
    parameter_values values;
    if (!parse_fields(kFirstLine, &values, cursor)) return false;
    for (const listing_token& line : kFurtherLines)
        if (!handle_item(line, &values, kParseMode, channel, cursor)) return false;
    // The further lines share one closing keyword, so the first of them can stand for the whole
    // listing.
    if (!handle_end(kFurtherLines[0], kParseMode, cursor)) return false;
    values.p.set_font(TextOf(values.font));
    handle_rec_parameters(values, channel);
    return true;
}

// Takes a copy, because the font's name has to be written into the Pascal member before the first
// line can be printed.
void print_parameters(parameter_values values) {
    SetPascal(values.font, values.p.font, kFontBlock);
    print_line(keyword_of_token(token_text_parameter_change, false), kFirstLine, &values);
    for (const listing_token& line : kFurtherLines)
        print_line(line.item_keyword, line.item, &values);
    handle_end(kFurtherLines[0], kPrintMode, nullptr);
}

// A script that is played larger sets its texts larger.
Vector2D stretched(Vector2D v, const playback_state& state) {
    // The scales are fixed-point numbers: one of 2 * kFixedOne doubles a length. Nothing is moved,
    // so this suits sizes and offsets, while positions need played_place.
    return {v.x * static_cast<float>(state.scale_x) / kFixedOne, v.y * static_cast<float>(state.scale_y) / kFixedOne};
}

Vector2D played_place(Vector2D recorded, const playback_state& state) {
    if (!state.mapping) return recorded;
    double place[] = {recorded.x, recorded.y};
    xform_double_pnt(&state, place);
    return {static_cast<float>(place[0]), static_cast<float>(place[1])};
}

// Points are larger in a higher resolution, but all else that a script draws has its size in pixels.
text_parameters played_parameters(const parameter_values& recorded, float resolution, const playback_state& state) {
    text_parameters p = recorded.p;
    // Keeps the size in pixels: 12 points recorded at 300 become 24 at 150.
    if (recorded.resolution > 0) p.point_size *= recorded.resolution / resolution;
    p.centre = played_place(p.centre, state);
    if (!state.mapping) return p;
    // The ratio is the share of the width in the point size, so each share is stretched on its
    // own. With 100 points, ratio 0.5 and a script played twice as wide, 50 and 50 become 100 and
    // 50: 150 points with ratio 0.667.
    const Vector2D size = stretched({p.point_size * p.ratio, p.point_size * (1 - p.ratio)}, state);
    p.point_size = size.x + size.y;
    // A size of zero would divide by zero, so the recorded ratio stays.
    if (p.point_size > 0) p.ratio = size.x / p.point_size;
    p.shadow_offset = stretched(p.shadow_offset, state);
    // A blur is one number without a direction of scale, so it follows the horizontal scale.
    for (TStandardProperties* part : {&p.body, &p.shadow})
        part->blur = stretched({part->blur, 0}, state).x;
    return p;
}

// --- The curve

struct curve_head {
    Vector2D centre;
    int32_t size = 0, count = 0;
    float angle = 0, centering = 0;
};
constexpr token_field kCurveHead[] = {real("origin x", offsetof(curve_head, centre.x), 322),
                                      real("y", offsetof(curve_head, centre.y), 323),
                                      whole(nullptr, kLongField, offsetof(curve_head, size), 51),
                                      whole("n_beziers", kLongField, offsetof(curve_head, count), 289),
                                      real("angle", offsetof(curve_head, angle), 251),
                                      real("centering", offsetof(curve_head, centering), 380)};
// The head without its size in bytes, which has no keyword. After parsing it is still 0, and
// handle_rec_curve works it out again.
constexpr token_field kCurveLine[] = {kCurveHead[0], kCurveHead[1], kCurveHead[3], kCurveHead[4], kCurveHead[5]};
// The offsets point into DTBezier itself, so pieces are read straight into the vector of the
// curve.
constexpr token_field kPieceFields[] = {real("x", offsetof(DTBezier, fControl1.x), 345),
                                        real("y", offsetof(DTBezier, fControl1.y), 346),
                                        real("control_point_2 x", offsetof(DTBezier, fControl2.x), 347),
                                        real("y", offsetof(DTBezier, fControl2.y), 348),
                                        real("end_point x", offsetof(DTBezier, fEnd.x), 331),
                                        real("y", offsetof(DTBezier, fEnd.y), 332),
                                        whole("bezier_type", kLongField, offsetof(DTBezier, fSmooth), 299)};
constexpr listing_token kCurve{token_text_curve_change, kCurveHead, kPieceFields, " control_point_1", nullptr};

void handle_rec_curve(const DTCurve& curve, Vector2D centre, session_channel* channel) {
    // Count and size are derived from the pieces themselves, so they agree with what rec_listing
    // writes whatever the parsed head said.
    const auto count = static_cast<int32_t>(curve.fBeziers.size());
    const curve_head head{centre, DTCurve::kHeadSize + DTCurve::kPieceSize * count, count, curve.fAngle,
                          curve.fTextPos};
    rec_listing(kCurve, &head, curve.fBeziers, channel);
}

// Changes the active text in play mode. The order matters: undo, bounds and stand are taken from
// the old state, the redraw covers the old bounds as well as the change, and the mask then follows
// from the old stand. Recording comes after the change, so the new token holds the values that the
// text now has, scaled for this playback.
void play_change(void (*remember)(text_cruiser*), const std::function<void(CText&)>& change,
                 void (*record)(const text_cruiser*)) {
    text_cruiser* item = text_to_change();
    if (!item) return;
    remember(item);
    const Rect before = item->bounds;
    const text_stand first(*item);
    change(*item->text);
    item->text->RedrawChange(before, false);
    take_mask_along(*item, first);
    record(item);
    update_text_state(item);
    layers_changed();
}

// --- Letters as shapes, in old scripts

void delete_typed_shapes(canvas* doc, int16_t count) {
    begin_item_edit(token_text_backspace);
    // Works from the end of the list and stops at the first item that is locked or no shape, so
    // nothing beneath such an item is removed.
    for (int i = 0; i < count && !emptyqueue(&doc->children); ++i) {
        shape* last = as_shape(static_cast<cruiser*>(doc->children.prev));
        if (!last || is_locked(last)) break;
        inval_shape_with_wings(last);
        add_undo_delete(last, nullptr);
    }
    done_with_undo();
    // Records the count that was asked for, even if the loop stopped early.
    rec_fields(token_text_backspace, kBackspaceFields, &count);
    // The deleted shape may have been the current item, so the first one still selected takes
    // over, or none.
    const std::vector<cruiser*> left = selected_items();
    set_floating_picture(doc, left.empty() ? nullptr : left.front());
    layers_changed();
}

bool add_typed_shapes(canvas* doc, std::span<const uint8_t> packed) {
    const auto size = static_cast<int32_t>(packed.size());
    rec_body(kTypedShapes, &size, packed);
    begin_item_edit(token_type_character);
    // The callback captures nothing and so names the main document itself; the caller passes that
    // same document as doc. Each shape becomes current in turn, which leaves the last one current.
    const bool whole = unpack_shapes(packed, &doc->children, [](shape* made) {
        add_undo_insert(made, nullptr);
        inval_shape_with_wings(made);
        set_floating_picture(canvas::main_buffer, made);
    });
    take_mask_flags(doc, nullptr);
    // Closed even when unpacking failed, so the shapes made until then can still be undone; the
    // result tells the script of the failure.
    done_with_undo();
    layers_changed();
    return whole;
}

} // namespace

void rec_text_create(const Fixed* where) { rec_fields(token_text_create, kCreateFields, where); }

void rec_text_char(const TextRange& range, char code, bool joined) {
    text_edit edit(range);
    edit.joined = joined;
    // Goes through an unsigned byte, because a plain char may be signed: letter 233 would become
    // -23, below the lowest value of the field.
    edit.code = static_cast<uint8_t>(code);
    rec_fields(token_text_char, kCharFields, &edit);
}

// Delete, cut and clear share this layout, and the token alone tells them apart.
void rec_text_range(int16_t token, const TextRange& range) {
    const text_edit edit(range);
    rec_fields(token, kRangeFields, &edit);
}

void rec_text_paste(const TextRange& range, std::string_view text) {
    handle_rec_text_paste(text_edit(range), std::string(text), nullptr);
}

void rec_text_parameter_change(const text_cruiser* item) {
    // The resolution goes along because a point size alone doesn't fix a size in pixels.
    handle_rec_parameters({item->text->Parameters(), item->text->GetResolution()}, nullptr);
}

void rec_text_curve_change(const text_cruiser* item) {
    handle_rec_curve(item->text->GetCurve(), item->text->Parameters().centre, nullptr);
}

bool proc_text_create(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    fixed_pair where;
    if (!handle_fields(token_text_create, kCreateFields, &where, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    if (const playback_state& state = played_state(cursor); state.mapping) xform_fixed_pnt(&state, where);
    // Without a document the token fails, unlike an edit, which does nothing when there is no text
    // to change.
    return canvas::main_buffer && create_text_layer(canvas::main_buffer, where);
}

bool proc_text_char(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    text_edit edit;
    if (!handle_fields(token_text_char, kCharFields, &edit, mode, channel, header, cursor, alternate)) return false;
    if (CText* text = text_to_edit(mode, edit)) text->InsertCharacter(static_cast<char>(edit.code), edit.joined);
    return true;
}

// The name forms both the handler and its token, so the two must match. The operation takes no
// range, since text_to_edit has already made the token's range the selection.
#define RANGE_HANDLER(name, operation)                                                                                 \
    bool proc_##name(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {    \
        text_edit edit;                                                                                                \
        if (!handle_fields(token_##name, kRangeFields, &edit, mode, channel, header, cursor, alternate)) return false; \
        if (CText* text = text_to_edit(mode, edit)) text->operation();                                                 \
        return true;                                                                                                   \
    }
RANGE_HANDLER(text_delete, DeleteCharacter)
RANGE_HANDLER(text_cut, Cut)
RANGE_HANDLER(text_clear, Clear)

bool proc_text_paste(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    text_edit edit;
    // A script line has the text in its string, so it can't be read with the stored head and is
    // turned into the stored layout here.
    if (mode == kParseMode) {
        if (!parse_fields(kPasteLine, &edit, cursor)) return false;
        handle_rec_text_paste(edit, std::string(TextOf(edit.text)), channel);
        return true;
    }
    if (!read_fields(kPasteHead, &edit, channel, mode == kListMode) || edit.length < 0) return false;
    const int32_t size = text_item_size(edit.length);
    // The token must be exactly as long as its head and block: a length of 5 calls for a block of
    // 6 bytes. Testing this first keeps the read below within the token.
    if (header->length != kTokenHeaderSize + stored_size(kPasteHead) + size) return false;
    if (mode == kListMode) add_sl_string_block(350, get_session_offset(channel), size);
    std::string pasted(size, '\0');
    if (session_get_bytes(channel, pasted.data(), size, kItemBytes) != kSessionRead) return false;
    // Ends at the first zero or at the stated length, whichever comes first; if no zero is found,
    // the length decides.
    pasted.resize(std::min<size_t>(pasted.find('\0'), edit.length));
    if (mode == kPrintMode) print_paste(edit, pasted);
    if (CText* text = text_to_edit(mode, edit)) text->PasteInner(pasted);
    return true;
}

bool proc_text_to_layers(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_command(token_text_to_layers, mode, channel, header, cursor, alternate, [] {
        text_cruiser* item = text_to_change();
        // A clear or empty text is left alone here, although convert_text_to_layers itself would
        // turn a clear one into a layer.
        if (item && item->text->Shows(false)) convert_text_to_layers(item, true);
    });
}

// The function can be handed over as it is, since it looks up the active text and tests for a lock
// itself.
COMMAND_HANDLER(text_to_shapes, convert_text_to_shapes)

bool proc_text_parameter_change(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    if (mode == kParseMode) return parse_parameters(channel, cursor);
    parameter_values values;
    // Tokens from older scripts end before the resolution. The flag takes the last field off the
    // table below, so that the read doesn't run past the token.
    const bool has_resolution = header->length >= kTokenHeaderSize + parameters_size();
    if (!read_fields(kBeforeFont, &values, channel, mode == kListMode)) return false;
    if (mode == kListMode) add_sl_string_block(350, get_session_offset(channel), kFontBlock);
    if (session_get_bytes(channel, values.p.font, kFontBlock, kItemBytes) != kSessionRead ||
        !read_fields(kBehindFont.first(kBehindFont.size() - !has_resolution), &values, channel, mode == kListMode))
        return false;
    // The block is read as raw bytes and may hold no zero, so the last byte is set to end the
    // name.
    values.p.font[kFontBlock - 1] = '\0';
    if (mode == kPrintMode) print_parameters(values);
    if (mode == kPlayMode)
        play_change(
            remember_text_parameters,
            [&](CText& text) {
                text.SetParameters(played_parameters(values, text.GetResolution(), played_state(cursor)));
            },
            rec_text_parameter_change);
    return true;
}

bool proc_text_curve_change(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    curve_head head;
    const bool parsing = mode == kParseMode;
    if (!(parsing ? parse_fields(kCurveLine, &head, cursor)
                  : read_fields(kCurveHead, &head, channel, mode == kListMode)))
        return false;
    // Tested before the count is used for the length of the token or the size of the vector. A
    // parsed line also reports an error to the user; a stored token just fails.
    if (head.count < 0 || head.count > DTCurve::kMostPieces) return parsing && (text_error(kTextNotANumber), false);
    if (!parsing && header->length != kTokenHeaderSize + stored_size(kCurveHead) + DTCurve::kPieceSize * head.count)
        return false;
    if (mode == kPrintMode) print_line(keyword_of_token(token_text_curve_change, false), kCurveLine, &head);
    DTCurve curve{head.angle, head.centering, std::vector<DTBezier>(head.count)};
    for (DTBezier& piece : curve.fBeziers)
        if (!handle_item(kCurve, &piece, mode, channel, cursor)) return false;
    if (parsing) handle_rec_curve(curve, head.centre, channel);
    // This text serves to compare angles; play_change tests for the lock and leaves a locked text
    // unchanged.
    const text_cruiser* item = mode == kPlayMode ? active_text_layer() : nullptr;
    if (!item) return true;
    if (const playback_state& state = played_state(cursor); state.mapping) {
        // The centre is a place and gets the full mapping, while the points of the pieces are
        // stretched alone, as offsets.
        head.centre = played_place(head.centre, state);
        for (DTBezier& piece : curve.fBeziers)
            for (Vector2D* point : {&piece.fControl1, &piece.fControl2, &piece.fEnd})
                *point = stretched(*point, state);
    }
    // A curve is turned only together with its text, in one step.
    constexpr float kRounding = 0.01f;
    // Angles that differ by no more than the rounding count as equal, so 30.004 against 30 is no
    // turn. A real turn joins the parameter change when that was the last step of undo; otherwise
    // the curve gets a step of its own.
    const bool turned = !is_within(curve.fAngle - item->text->GetCurve().fAngle, kRounding) &&
                        check_last_undo(kUndoOperations, token_text_parameter_change);
    play_change(
        turned ? [](text_cruiser* text) { add_undo_text_curve_parameters(text); } : remember_text_curve,
        [&](CText& text) { text.SetCurve(curve, head.centre); }, rec_text_curve_change);
    return true;
}

bool proc_text_backspace(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    int16_t count = 0;
    if (!handle_fields(token_text_backspace, kBackspaceFields, &count, mode, channel, header, cursor, alternate))
        return false;
    // With no document open the token counts as played and nothing happens.
    if (mode == kPlayMode && canvas::main_buffer) delete_typed_shapes(canvas::main_buffer, count);
    return true;
}

bool proc_type_character(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    int32_t size = 0;
    std::vector<uint8_t> packed;
    // The size read with the head is also the length of the body, so the head has to come first.
    if (!handle_head(token_type_character, kSizeFields, &size, mode, channel, cursor) ||
        !handle_body(kTypedShapes, &size, size, packed, mode, channel, header, cursor))
        return false;
    // Fails without a document or when the shapes can't be unpacked in full.
    return mode != kPlayMode || (canvas::main_buffer && add_typed_shapes(canvas::main_buffer, packed));
}
