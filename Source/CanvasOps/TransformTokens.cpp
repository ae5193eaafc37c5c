// Reference layers in scripts.
#include "Platform/Basics/Files.h"
#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/Place.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/Core/Utilities.h"
#include "Source/Document/Picture.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"

namespace {

// Both commands share this, and the field tables reach into it by offsets; the path is used for
// placing alone.
struct transform_values {
    int16_t retain_mask = 0;
    int16_t option = 0; // the interpolation, or whether there is a pyramid
    ref_trans t;
    Str255 path = {};
};

// The member's name serves as the field's name too. The order of the table is the order in the
// script, and Line cuts it into fours, so an entry can't be moved or added without changing the
// text form.
#define TRANSFORM_FIELD(name)                                                                                          \
    { #name, kFixedField, offsetof(transform_values, t.name), 1, 0, {0, list_row::kNone }, false, "%8.5f" }
constexpr token_field kTransform[] = {
    TRANSFORM_FIELD(source_x),     TRANSFORM_FIELD(source_y),     TRANSFORM_FIELD(forwards_xx),
    TRANSFORM_FIELD(forwards_xy),  TRANSFORM_FIELD(forwards_yx),  TRANSFORM_FIELD(forwards_yy),
    TRANSFORM_FIELD(backwards_xx), TRANSFORM_FIELD(backwards_xy), TRANSFORM_FIELD(backwards_yx),
    TRANSFORM_FIELD(backwards_yy), TRANSFORM_FIELD(dest_x),       TRANSFORM_FIELD(dest_y)};
#undef TRANSFORM_FIELD

// In text each has three lines, with four values of the transform on each.
struct transform_token {
    int16_t token;
    // The name that the shared option goes by in this command.
    const char* option;
    // The keywords that open the second and third line of the text form.
    const char* further_lines[2];

    // With 4 this describes the first line of text, with all twelve the whole recorded command.
    // The path comes after the transform's values in either case, so in text it ends the first
    // line.
    std::vector<token_field> Fields(size_t transform_values_count) const {
        std::vector<token_field> fields{{"retain_mask", kShortField, offsetof(transform_values, retain_mask), 0, 1},
                                        {option, kShortField, offsetof(transform_values, option)}};
        fields.insert(fields.end(), kTransform, kTransform + transform_values_count);
        if (token == token_place)
            fields.push_back({nullptr, kStringField, offsetof(transform_values, path), 1, 0, {}, false, nullptr, true});
        return fields;
    }
    // 0 gives the entries 4 to 7 and 1 gives 8 to 11; the first four belong to the line with the
    // command itself.
    static std::span<const token_field> Line(size_t further) {
        return std::span(kTransform).subspan(4 * further + 4, 4);
    }

    // Writes all values as one command, however many lines its text has.
    void Record(const transform_values& values, session_channel* channel = nullptr) const {
        rec_fields(token, Fields(std::size(kTransform)), &values, false, channel);
    }
    // Parsing takes text from the cursor and records it into the channel; the other modes read the
    // values from the channel. Printing writes them out as text, and for playing they are just
    // filled in, for the caller to act on. False means that the command couldn't be read.
    bool Handle(transform_values& values, int16_t mode, session_channel* channel, char** cursor) const {
        if (mode == kParseMode) {
            if (!parse_fields(Fields(4), &values, cursor)) return false;
            // A further line that is missing or opens with another keyword fails the whole
            // command, before any of it is recorded.
            for (const size_t i : {0, 1})
                if (!continuation_line(cursor, further_lines[i]) || !parse_fields(Line(i), &values, cursor))
                    return false;
            return Record(values, channel), true;
        }
        if (!read_fields(Fields(std::size(kTransform)), &values, channel, false)) return false;
        if (mode != kPrintMode) return true;
        print_line(keyword_of_token(token, false), Fields(4), &values);
        for (const size_t i : {0, 1})
            print_line(further_lines[i], Line(i), &values);
        return true;
    }
};
constexpr transform_token kSetTransform{token_set_transform, "interpolation", {"settransform2", "settransform3"}};
constexpr transform_token kPlace{token_place, "pyramid", {"place2", "place3"}};

// The scales are factors, so 0.01 and 10 are the 1 and 1000 percent that the dialog for duplicates
// allows.
constexpr token_field kDuplication[] = {
    {"h_offset", kDoubleField, offsetof(duplication, h_offset), 1, 0, {172}, false, "%4.2f"},
    {"v_offset", kDoubleField, offsetof(duplication, v_offset), 1, 0, {173}, false, "%4.2f"},
    {"h_scale", kFixedField, offsetof(duplication, h_scale), 0.01, 10, {372}, false, "%8.3f"},
    {"v_scale", kFixedField, offsetof(duplication, v_scale), 0.01, 10, {373}, false, "%8.3f"},
    {"slant", kDoubleField, offsetof(duplication, slant), -90, 90, {371}, false, "%4.2f"},
    {"angle", kDoubleField, offsetof(duplication, angle), -360, 360, {264}, false, "%4.2f"}};

} // namespace

// The source point is always the corner of the source's bounds, and is not told.
void rec_set_transform(const layer& item) {
    transform_values values{item.ref_retain_mask, item.ref_interpolation, item.ref_transform};
    // Playing puts in the corner of whatever layer is current then, so the zeros never reach a
    // layer.
    values.t.source_x = values.t.source_y = 0;
    kSetTransform.Record(values);
}

void rec_place(const unsigned char* path, const ref_trans& t, bool retain_mask, bool use_pyramid) {
    transform_values values{retain_mask, use_pyramid, t};
    // The path is a Pascal string, whose length byte keeps it to 255 characters, and so it fits.
    pstrcpy(values.path, path);
    kPlace.Record(values);
}

static void map_destination(ref_trans& t, const playback_state& state) {
    if (!state.mapping) return;
    // Just the destination is mapped to the place and size of the playback; the matrix is left to
    // enlarge. Without a mapping the transform stays as recorded.
    Fixed place[] = {t.dest_x, t.dest_y};
    xform_fixed_pnt(&state, place);
    t.dest_x = place[0];
    t.dest_y = place[1];
}

// A file is as large as it was, what the script has made is larger already.
static void enlarge(ref_trans& t, const playback_state& state) {
    if (!state.mapping) return;
    // The playback's scale acts after the transform, so it goes by rows: xx and xy make up the new
    // x and take the horizontal scale, yx and yy the vertical one. Multiplying columns instead
    // would scale along the source's axes and go wrong for a turned picture.
    for (Fixed* sideways : {&t.forwards_xx, &t.forwards_xy})
        *sideways = FixedProduct(*sideways, state.scale_x);
    for (Fixed* upwards : {&t.forwards_yx, &t.forwards_yy})
        *upwards = FixedProduct(*upwards, state.scale_y);
}

COMMAND_HANDLER(free_transform, floater_to_reference)
COMMAND_HANDLER(commit_transform, [] { commit_current_reference(); })

bool proc_set_transform(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    transform_values values;
    if (!kSetTransform.Handle(values, mode, channel, cursor)) return false;
    // In the other modes there is no layer to change, and having read the command is enough. A
    // missing or locked layer is no error in playing either; the script goes on without the
    // change.
    layer* item = mode == kPlayMode ? current_reference() : nullptr;
    if (!item || is_locked(item)) return true;
    // The source point isn't recorded, so it is taken from the layer at hand before the transform
    // is used.
    values.t.source_x = reference_source(item)->bounds.left * kFixedOne;
    values.t.source_y = reference_source(item)->bounds.top * kFixedOne;
    map_destination(values.t, played_state(cursor));
    // Records what the layer has accepted, with the destination already mapped, and not the
    // command as it was played.
    if (set_reference_transform(item, values.t, values.retain_mask, values.option, token_set_transform))
        rec_set_transform(*item);
    return true;
}

bool proc_place(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    transform_values values;
    if (!kPlace.Handle(values, mode, channel, cursor)) return false;
    if (mode != kPlayMode) return true;
    // Unlike for a layer that is there already, the matrix is enlarged too, since the file is read
    // at its own size.
    map_destination(values.t, played_state(cursor));
    enlarge(values.t, played_state(cursor));
    FSSpec file;
    OSType type = 0;
    // A file that can't be found or whose type isn't known stops here with false, before anything
    // is placed.
    if (!find_played_file(values.path, &file) || !get_cfs_type(&file, &type, true)) return false;
    canvas* source = read_file(&file, {.although_open = true, .placing = true});
    if (!source) return false; // what follows is meant for it, and not for what is there
    do_place(values.t, source, values.retain_mask, values.option, values.path);
    return true;
}

bool proc_set_duplicate_transform(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                  bool alternate) {
    duplication values;
    if (!handle_fields(token_set_duplicate_transform, kDuplication, &values, mode, channel, header, cursor, alternate))
        return false;
    // Goes the same way as the dialog, so a played command is recorded again too.
    if (mode == kPlayMode) set_duplicate_transform(values);
    return true;
}

// The values as they were given, beside the matrix that is made from them in dup_transform. Both
// are set together in set_duplicate_transform; scripts and get_duplicate_transform use these, so
// that angles and slants needn't be recovered from a matrix.
static duplication duplicate_values{.h_offset = 100, .v_offset = 100};

duplication get_duplicate_transform() { return duplicate_values; }

void rec_duplicate_transform() { rec_fields(token_set_duplicate_transform, kDuplication, &duplicate_values); }

void set_duplicate_transform(const duplication& values) {
    const standard_xform matrix{values.h_scale, values.v_scale, radians_of(values.angle), radians_of(values.slant)};
    // Values that make no usable matrix are dropped here: the remembered ones stay, and nothing is
    // recorded.
    if (!standard_xform_to_transform(&matrix, &dup_transform)) return;
    dup_transform.dest_x = Truncate(values.h_offset * kFixedOne + 0.5);
    dup_transform.dest_y = Truncate(values.v_offset * kFixedOne + 0.5);
    // Must come before the recording, which reads the remembered values and not the argument.
    duplicate_values = values;
    rec_duplicate_transform();
}
