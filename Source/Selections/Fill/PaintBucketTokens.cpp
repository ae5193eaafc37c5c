// The paint bucket in scripts, also in its older forms.
#include "Platform/Basics/FixMath.h"
#include "Platform/Drawing/Regions.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/PixelEdit.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/TokenRegistry.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Fill/FillApplication.h"
#include "Source/Selections/Fill/FillBitset.h"
#include "Source/Selections/Fill/PaintBucket.h"
#include "Source/Selections/MagicWand.h"
#include "Source/Selections/MaskedPixels.h"
#include "Source/Selections/Paths/PathTokens.h"
#include "Source/strokes/StrokeDriver.h"

#include <cstddef>

namespace {

// The options as a script holds them. The tables reach the members by offset as 16-bit numbers, so
// antialias is a short here, too.
struct bucket_options {
    int16_t layer = 0, with = 0, tolerance = 0, feather = 0, antialias = 0;
};
// One table serves the token in each mode and its recording, so a changed entry changes what is
// read and what is written together.
constexpr token_field kOptionFields[] = {
    {"layer", kShortField, offsetof(bucket_options, layer), 0, 255, {268, list_row::kRadioButtons, 3}},
    {"with", kShortField, offsetof(bucket_options, with), 0, 255, {271, list_row::kRadioButtons, 4}},
    {"tolerance", kShortField, offsetof(bucket_options, tolerance), 0, 255, {407}},
    {"feather", kShortField, offsetof(bucket_options, feather), 0, 255, {408}},
    {"antialias", kShortField, offsetof(bucket_options, antialias), 0, 1, {409}},
};
// The older token carries only layer and with. The other members keep their 0, so playing it turns
// tolerance, feather and antialias off.
constexpr auto kOlderOptionFields = std::span(kOptionFields).first(2);

struct oldest_options {
    int16_t what = 0, with = 0, direction = 0;
};
constexpr token_field kOldestOptionFields[] = {
    {"what", kShortField, offsetof(oldest_options, what), 0, 20, {284, list_row::kRadioButtons, 5}},
    {"with", kShortField, offsetof(oldest_options, with), 0, 20, {271, list_row::kRadioButtons, 4}},
    {"direction", kShortField, offsetof(oldest_options, direction), 0, 8, {289, list_row::kRadioButtons, 8}},
};

// Point keeps v before h, so x and y are tied to their members by offset and not by order.
constexpr token_field kClickFields[] = {
    {"x", kShortField, offsetof(Point, h), -32767, 32767, {275}},
    {"y", kShortField, offsetof(Point, v), -32767, 32767, {276}},
};
constexpr token_field kLimitFields[] = {
    {"top", kShortField, offsetof(Rect, top), -32767, 32767, {82}},
    {"left", kShortField, offsetof(Rect, left), -32767, 32767, {83}},
    {"bottom", kShortField, offsetof(Rect, bottom), -32767, 32767, {84}},
    {"right", kShortField, offsetof(Rect, right), -32767, 32767, {85}},
};

// Set by the limit token and used by each click after it, not just the first.
std::optional<Rect> played_limit;            // until the next options
// Stays region until a token with the oldest options has been played.
WhatToFill oldest_what = WhatToFill::region; // for the oldest click

// An unknown source is refused before anything changes, so the settings and the limit stay as they
// were. fill_with is set directly, since external_set_fill_with doesn't let the weave through.
bool take_options(const bucket_options& options) {
    if (options.with < kFillColour || options.with > kFillWeave) return false;
    played_limit.reset();
    fill_with = options.with;
    bucket.layer_to_fill = options.layer;
    bucket.tolerance = std::clamp<int16_t>(options.tolerance, 0, 255);
    bucket.feather = std::clamp<int16_t>(options.feather, 0, 255);
    // Comes last because it also sends the settings to the palette, which then shows the ones
    // assigned above. Nonzero means on.
    toggle_bucket_antialias(options.antialias);
    return true;
}

void set_fill_parms(const oldest_options& options) {
    using enum WhatToFill;
    constexpr WhatToFill kKinds[] = {region, rectangle, selection, document, cel};
    // The number is a place in kKinds: 0 is region and 4 is cel. One outside the list, such as 7,
    // means the whole document.
    oldest_what = options.what >= 0 && options.what < std::ssize(kKinds) ? kKinds[options.what] : document;
    // These numbers differ from those of FillWith: 2 is the gradient, 3 the clone source, and the
    // rest, such as 0 and 1, are plain colour.
    const int16_t with = options.with == 2 ? kFillGradient : options.with == 3 ? kFillCloneSource : kFillColour;
    // Compared before take_options sets fill_with, so the plain gradient is taken only on a change
    // to gradients; one already in use stays.
    if (with == kFillGradient && fill_with != with) use_plain_gradient();
    constexpr Fixed kEighthTurn = kFixedTurn / 8;
    // Directions are eighths of a turn, shifted by two: 0 becomes a quarter turn, 5 becomes seven
    // eighths and 6 becomes 0. Numbers outside 0 to 7 leave the angle alone.
    if (options.direction >= 0 && options.direction < 8) set_gradient_angle((options.direction + 2) % 8 * kEighthTurn);
    // The comparison gives 1 for between lines and 0 otherwise. Tolerance, feather and antialias
    // are left out and so become 0.
    take_options({oldest_what == cel, with});
}

// Places are those of the document. Older sessions count from the corner of the layer's planes.
Point origin_of_places(const playback_state& state) {
    canvas* doc = canvas::main_buffer;
    // A target is looked up only for older sessions, so newer ones get an origin of 0, 0. In an
    // older one, with a layer that lies 40 across, a recorded x of 5 means 45 on the page.
    const std::optional<PixelTarget> target =
        doc && state.version < kPlacesOnPage ? PixelTarget::Current(*doc) : std::nullopt;
    const layer* item = target ? target->as_layer() : nullptr;
    return item ? Point{item->offset_v, item->offset_h} : Point{};
}

bool play_click(int16_t token, Point click, const playback_state& state) {
    const std::optional<PixelTarget> target = bucket_target(canvas::main_buffer);
    // With a document but no target, or with a locked layer, the click is passed over and the
    // script goes on. Only a missing document counts as failure.
    if (!target || IsLayerLocked()) return canvas::main_buffer != nullptr;
    // Mapped first and moved after, because the layer's offset is already in the pixels of this
    // document.
    if (state.mapping) xform_pnt(&state, &click);
    const Point origin = origin_of_places(state);
    SetPt(&click, click.h + origin.h, click.v + origin.v);
    const Rect limit = played_limit.value_or(target->document().whole());
    const bool oldest = token == token_paintbucket_down;
    // The oldest token works without these three, and the chained false writes 0 to both numbers.
    // They stay so after the click, until something sets them again.
    if (oldest) bucket.tolerance = bucket.feather = bucket.antialias = false;
    const WhatToFill what = oldest ? oldest_what : what_to_fill(*target);
    // In older sessions colour between lines ran past a selection.
    const bool as_clicked = !oldest && (what != WhatToFill::cel || state.version >= kPlacesOnPage);
    // Recorded only when the fill succeeded, and with the click already in places of the document.
    // A fill that fails doesn't stop the script.
    if (fillmain(*target, what, click, limit, as_clicked)) rec_fields(token, kClickFields, &click);
    return true;
}

// Ranges of hue, saturation and value that are read, but no longer used.
struct seed_fill_data {
    // Pairs of min and max for hue, saturation and value, in that order.
    int16_t ranges[6] = {};
    // Has to stay right before hues: both are written as one run of bytes that starts here.
    uint8_t wraps = 0;
    uint8_t hues[256] = {};

    bool Parse(char** cursor) {
        int16_t* range = ranges;
        for (const char* part : {"hue", "saturation", "value"}) {
            if (!kw_next(cursor, part) || !kw_short(cursor, "min", range, 0, 255) ||
                !kw_short(cursor, "max", range + 1, 0, 255))
                return false;
            // range steps on by a pair each time, and wraps is looked for only after the first
            // pair, that of hue.
            if (std::exchange(range, range + 2) == ranges) wraps = kw_optional(cursor, "wraps");
        }
        // With min 20 and max 200 the hues 20 to 200 are marked, both ends included. With wraps
        // they are 0 to 19 and 200 to 255, so 200 is marked either way.
        for (int hue = 0; hue < 256; ++hue)
            hues[hue] = wraps ? hue < ranges[0] || hue >= ranges[1] : hue >= ranges[0] && hue <= ranges[1];
        return assure_eol(cursor);
    }
};

} // namespace

void rec_bucket_options() {
    // Filled in by position, so the values have to keep the order of the members.
    const bucket_options options{bucket.layer_to_fill, fill_with, bucket.tolerance, bucket.feather, bucket.antialias};
    rec_mask_threshold();
    rec_fields(token_umbrane5_paintbucket_options, kOptionFields, &options);
}

// The limit goes between options and click: when played, the options drop any limit that came
// before them.
void rec_bucket_fill(Point seed, const Rect* limit) {
    rec_bucket_options();
    if (limit) rec_limit_rect(*limit);
    rec_fields(token_umbrane3_paintbucket_down, kClickFields, &seed);
}

void rec_limit_rect(const Rect& limit) { rec_fields(token_limit_rect, kLimitFields, &limit); }

// The threshold is a parameter of its own, outside the options token, so both have to be recorded
// for a fill to be repeated.
void rec_mask_threshold() { rec_long_parameter_change(parameter_threshold_slider, bucket.mask_threshold); }

bool proc_umbrane5_paintbucket_options(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                       bool alternate) {
    bucket_options read;
    if (!handle_fields(token_umbrane5_paintbucket_options, kOptionFields, &read, mode, channel, header, cursor,
                       alternate))
        return false;
    // handle_fields has done all the work of the other modes by now; only play goes on to record
    // and apply.
    if (mode != kPlayMode) return true;
    // Recorded as read, before take_options clamps the numbers.
    rec_fields(token_umbrane5_paintbucket_options, kOptionFields, &read);
    return take_options(read);
}

bool proc_umbrane3_paintbucket_options(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                       bool alternate) {
    bucket_options read;
    if (!handle_fields(token_umbrane3_paintbucket_options, kOlderOptionFields, &read, mode, channel, header, cursor,
                       alternate))
        return false;
    if (mode != kPlayMode) return true;
    // A gradient becomes plain colour ahead of recording, so the new script says what was really
    // played.
    if (read.with == kFillGradient) read.with = kFillColour;
    rec_fields(token_umbrane3_paintbucket_options, kOlderOptionFields, &read);
    return take_options(read);
}

bool proc_paintbucket_option(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                             bool alternate) {
    oldest_options read;
    if (!handle_fields(token_paintbucket_option, kOldestOptionFields, &read, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    // Translates the old numbers without changing read, which is then recorded in its old form.
    // The kind of fill waits in oldest_what for the click token.
    set_fill_parms(read);
    set_tool(ToolNumber::Fill);
    rec_fields(token_paintbucket_option, kOldestOptionFields, &read);
    return true;
}

bool proc_limit_rect(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    Rect read;
    if (!handle_fields(token_limit_rect, kLimitFields, &read, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    // Mapped, then moved by the layer's origin, just as play_click does with a click, so limit and
    // seed share the same coordinates.
    if (played_state(cursor).mapping) xform_Rect(&played_state(cursor), &read);
    const Point origin = origin_of_places(played_state(cursor));
    OffsetRect(&read, origin.h, origin.v);
    // The magic wand's search gets the same limit. The rectangle recorded next is the converted
    // one, not the one read.
    played_limit = wand_rt_limit = read;
    rec_limit_rect(read);
    return true;
}

// play_click runs only once the click has been read, and only in play. With this token it goes by
// the bucket's current settings.
bool proc_umbrane3_paintbucket_down(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                    bool alternate) {
    Point click;
    return handle_fields(token_umbrane3_paintbucket_down, kClickFields, &click, mode, channel, header, cursor,
                         alternate) &&
           (mode != kPlayMode || play_click(token_umbrane3_paintbucket_down, click, played_state(cursor)));
}

// With this token play_click goes by oldest_what and sets tolerance, feather and antialias to 0.
bool proc_paintbucket_down(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                           bool alternate) {
    Point click;
    return handle_fields(token_paintbucket_down, kClickFields, &click, mode, channel, header, cursor, alternate) &&
           (mode != kPlayMode || play_click(token_paintbucket_down, click, played_state(cursor)));
}

bool proc_threshold_slider(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    Fixed value = 0;
    if (!handle_parameter({parameter_threshold_slider, kPercent, {297, list_row::kSlider}, 0, 1}, &value, mode, channel,
                          cursor))
        return false;
    if (mode != kPlayMode) return true;
    // Assigned first because rec_mask_threshold reads the value from bucket.
    bucket.mask_threshold = value;
    rec_mask_threshold();
    return true;
}

bool proc_seed_fill_data(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    // The body is 12 bytes of ranges and 257 of flags, one for wraps and one for each hue. With
    // the byte that makes it even, that is 270.
    constexpr int32_t kRanges = sizeof(seed_fill_data::ranges), kFlags = 1 + sizeof(seed_fill_data::hues);
    constexpr int16_t kFirstLabel = 277;
    seed_fill_data data;
    if (mode == kParseMode) {
        if (!data.Parse(cursor)) return false;
        const token_header made{token_seed_fill_data, 0, kTokenHeaderSize + kRanges + kFlags + 1};
        token_put_inner(channel, &made, kTokenHeaderSize, kItemHeader);
        token_put_inner(channel, data.ranges, kRanges, kItemShorts);
        token_put_inner(channel, &data.wraps, kFlags + 1, kItemBytes); // to an even length
        return true;
    }
    // The rows point into the token's body: the numbers lie 2 bytes apart from its start, and the
    // wraps flag follows them at 12. The reading below still runs, which takes the channel past
    // the body.
    if (mode == kListMode) {
        const int32_t offset = get_session_offset(channel);
        for (int i = 0; i < 6; ++i)
            add_sl_short(kFirstLabel + i, offset + 2 * i, 0, 255);
        add_sl_char_check_box(kFirstLabel + 6, offset + kRanges);
    }
    // Play reads the body, too, and does nothing more with it, so the channel stands at the next
    // token. An empty rest is refused because flags[0] is looked at for wraps.
    std::vector<uint8_t> flags;
    if (session_get_bytes(channel, data.ranges, kRanges, kItemShorts) != kSessionRead ||
        !read_token_body(channel, header->length - kTokenHeaderSize - kRanges, flags) || flags.empty())
        return false;
    const int16_t* r = data.ranges;
    if (mode == kPrintMode)
        script_printf("seed_fill_data hue min %d max %d%s saturation min %d max %d value min %d max %d\n", r[0], r[1],
                      flags[0] ? " wraps" : "", r[2], r[3], r[4], r[5]);
    return true;
}

bool proc_rectangle_fill(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    // Parsing accepts the token without writing anything, and the modes other than play skip its
    // body.
    if (mode != kPlayMode) return mode == kParseMode || skip_token(channel, header);
    uint32_t colour = 0;
    Rect r;
    canvas* doc = canvas::main_buffer;
    // The colour comes first as one long, then the rectangle as shorts. Each has its own kind of
    // item, so they can't be read in one go.
    if (!doc || session_get_bytes(channel, &colour, sizeof colour, kItemLongs) != kSessionRead ||
        session_get_bytes(channel, &r, sizeof r, kItemShorts) != kSessionRead)
        return false;
    if (played_state(cursor).mapping) xform_Rect(&played_state(cursor), &r);
    // Any nonzero flags choose the form for masks. The rectangle is the mapped one, both here and
    // for the redraw.
    header->flags ? fill_picture_rect_mask(doc, &r, colour, false, false)
                  : fill_picture_rect(doc, &r, colour, false, false);
    inval_picture_rect(doc, &r);
    return true;
}
