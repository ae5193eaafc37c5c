/*
 * Writes painted strokes into scripts and paints them again from there. While something records,
 * points gather in a buffer and go out in tokens of up to twenty, the first point whole and the
 * others as steps. When a script is handled, its mode decides: text is parsed into a second buffer
 * and written as tokens, or tokens are printed as text or played through the brush. Playing needs
 * start, points and end in that order: the start readies brush and target, the first point begins
 * the drawing, and stroke_end_playback undoes what the start set up.
 */
#include "Source/strokes/StrokeTokens.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/PenType.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/Colour/Mixer/MixerTokens.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/DocumentView/Tools/StraightLines.h"
#include "Source/PluginHost/PluginBrushes.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/autopainting/AutoPainter.h"
#include "Source/brushcontrols/SizeOpacityGrain.h"
#include "Source/strokes/StrokeDriver.h"

#include <algorithm>
#include <cstdio>
#include <utility>
#include <vector>

namespace {

constexpr size_t kMostPoints = 20; // in a token

// How a token holds its points: the first one whole, the others by their steps from point to point.
enum PointFlags : uint16_t {
    // Set when at least one step is too long for 16 bits of 1/256 pixel. All x steps of the token
    // are then whole 32-bit numbers, not just the long one.
    kLongX = 0x0001,
    kLongY = 0x0002,
    // This flag and those below are set when the value differs from the first point's anywhere in
    // the token. Without the flag nothing is stored, and a reader keeps the first point's value
    // throughout.
    kTiltChanges = 0x0004,
    kBearingChanges = 0x0008,
    kWheelChanges = 0x0010,
    kRotationChanges = 0x0020,
};
struct pen_value {
    Fixed BrushSavePnt::*member;
    uint16_t flag;
};
// The order here is the order of the words within a step, for writer and reader alike: rotation
// comes before wheel although its flag is the higher one. Another order would misread existing
// scripts.
constexpr pen_value kPenValues[] = {{&BrushSavePnt::tilt, kTiltChanges},
                                    {&BrushSavePnt::bearing, kBearingChanges},
                                    {&BrushSavePnt::rotation, kRotationChanges},
                                    {&BrushSavePnt::wheel, kWheelChanges}};
constexpr Fixed kFull = kFixedOne; // of a pen value
// A point is stored as its eight numbers. Old ones lack the last one or two.
constexpr int32_t kPointSize = 32;
// Whole points are written and read as raw memory, so the layout of the struct is the layout in
// the token.
static_assert(sizeof(BrushSavePnt) == kPointSize);

// The largest stored value stands for a full one.
Fixed full_at(int stored, int full, int scale) { return stored == full ? kFull : stored * scale; }

// The points of the stroke being recorded, already moved to places of the document, and those of a
// text being read. flush empties either.
std::vector<BrushSavePnt> waiting, parsed;
cruiser* locked_plugin_layer = nullptr;    // for the stroke that is played
std::optional<BrushDefinition> tool_brush; // the user's, while a stroke is played with another size

// --- Recording

class TokenPut {
public:
    explicit TokenPut(session_channel* channel) : channel_(channel) {}
    template <typename T>
    void operator()(const T& value, int16_t type) const {
        channel_ ? token_put_inner(channel_, &value, sizeof value, type) : token_put(&value, sizeof value, type);
    }
    // The payload is counted without the header, and has to be known before the items are written.
    void header(int16_t token, uint16_t flags, int32_t payload) const {
        (*this)(token_header{token, flags, kTokenHeaderSize + payload}, kItemHeader);
    }
    void byte(int value) const { (*this)(static_cast<uint8_t>(value), kItemBytes); }
    // Keeps the low 16 bits. A negative step survives this, as the reader takes it back as a
    // signed number; pen values are limited by the caller first.
    void word(int value) const { (*this)(static_cast<uint16_t>(value), kItemShorts); }

private:
    session_channel* channel_;
};

uint16_t flags_of(const std::vector<BrushSavePnt>& points) {
    // A short step reaches 32767 / 256 pixels. The largest distance allowed here is 0x7FFEFF; with
    // a reader 255 behind it becomes 0x7FFFFE, which shifted by 8 is 0x7FFF and just fits.
    constexpr int32_t kFarthest = 0x7FFFFE - 255; // a reader may be that much behind
    // Taken in 64 bits, since two places far apart on either side of 0 can differ by more than a
    // Fixed holds.
    const auto is_far = [](Fixed from, Fixed to) { return std::abs(int64_t{to} - from) > kFarthest; };
    uint16_t flags = 0;
    for (size_t i = 1; i < points.size(); ++i) {
        if (is_far(points[i - 1].x, points[i].x)) flags |= kLongX;
        if (is_far(points[i - 1].y, points[i].y)) flags |= kLongY;
        for (const auto& [member, flag] : kPenValues)
            if (points[i].*member != points[0].*member) flags |= flag;
    }
    return flags;
}

// Has to agree with what flush writes for each point after the first. Without flags that is 2 + 2
// for the distances and one byte each for time and pressure, so 6; twenty such points have a
// payload of 2 + 32 + 19 * 6 = 148 bytes.
int32_t step_size(uint16_t flags) {
    int32_t size = (flags & kLongX ? 4 : 2) + (flags & kLongY ? 4 : 2) + 2;
    for (const auto& [member, flag] : kPenValues)
        size += flags & flag ? 2 : 0;
    return size;
}

// The reference follows what a reader will see, so that what is cut off doesn't add up.
void put_distance(const TokenPut& put, bool exact, Fixed to, Fixed& reference) {
    if (exact) {
        // Unsigned, so that a difference beyond the range wraps; the reader's sum wraps back to
        // the same place.
        put(static_cast<int32_t>(static_cast<uint32_t>(to) - static_cast<uint32_t>(reference)), kItemLongs);
        reference = to;
    } else {
        // The shift rounds down for negative distances too, so the reference is 0 to 255 behind
        // and never ahead. With points at 300, 600, 900, 1200, 1500 and 1800 from a reference of 0
        // the steps are 1, 1, 1, 1, 1 and 2, which ends at 1792; cutting each distance on its own
        // would end at 1536.
        const int32_t step = (to - reference) >> 8;
        put.word(step);
        reference += step * 256;
    }
}

void flush(session_channel* channel, std::vector<BrushSavePnt>& points) {
    if (points.empty()) return;
    const TokenPut put(channel);
    if (points.size() == 1) {
        put.header(token_point_9, 0, kPointSize);
        put(points[0], kItemLongs);
    } else {
        const uint16_t flags = flags_of(points);
        const auto steps = static_cast<int32_t>(points.size() - 1);
        put.header(token_stroke_multipoint_9, flags, 2 + kPointSize + steps * step_size(flags));
        put.word(steps + 1);
        put(points[0], kItemLongs);
        Fixed x = points[0].x, y = points[0].y;
        for (size_t i = 1; i < points.size(); ++i) {
            const BrushSavePnt& p = points[i];
            put_distance(put, flags & kLongX, p.x, x);
            put_distance(put, flags & kLongY, p.y, y);
            // A longer pause is kept as 255, and later points don't make up for the rest as they
            // do with distances.
            put.byte(std::min(p.time - points[i - 1].time, 255));
            // A full pressure is 0x10000, which would leave 0 in the byte. Limited first it gives
            // 255, which full_at turns back into a full one.
            put.byte(std::min(p.pressure, 0xFFFF) >> 8);
            for (const auto& [member, flag] : kPenValues)
                if (flags & flag) put.word(std::min(p.*member, 0xFFFF));
        }
    }
    points.clear();
}

} // namespace

// Set by the first point of a played stroke and emptied at its end; while it is empty the tool
// decides.
static std::optional<bool> played_straight;

bool stroke_is_straight() { return played_straight.value_or(get_draw_style_brush_value()); }

// Pens are held the same way however the page lies, so a brush that follows them paints otherwise on a turned one.
static void rec_page_angle() {
    const Fixed angle = played_page_angle.value_or(main_drawing_buffer->angle);
    // Nothing is written for an upright page: playing a stroke resets the angle to 0, so a missing
    // token means just that.
    if (angle == 0) return;
    TokenPut(nullptr).header(token_view_rot_angle, 0, sizeof angle);
    token_put(&angle, sizeof angle, kItemLongs);
}

// A script's settings are those of the user's brush. A tool's own brush is described with each of its strokes.
void rec_stroke_start() {
    waiting.clear();
    const BrushDefinition* tool_brush = BrushSubstitution::instance().getSubstitution();
    if (tool_brush) rec_hard_mode(Tessary::Umbrane::Tools::CToolSelector::CurrentTool());
    rec_loaded_paint();
    rec_page_angle();
    rec_token(token_stroke_start);
    // Size and opacity must come after the start token and before the first point, as
    // is_tool_brush_setting takes them for the tool's brush only there.
    if (!tool_brush) return;
    rec_long_parameter_change(parameter_max_radius_slider, RoundHalfUp(double{tool_brush->radius} * kFixedOne));
    rec_long_parameter_change(parameter_conc_slider, RoundHalfUp(double{tool_brush->opacity} * kFixedOne));
}

// A token keeps 1/256 pixel and 1/256 of the pressure. What is recorded is painted with just that, so that the script
// paints the same pixels again.
static void round_as_recorded(BrushSavePnt& p) {
    // Clearing the low byte rounds down, for negative places as well.
    p.x &= ~0xFF;
    p.y &= ~0xFF;
    p.pressure = full_at(std::min(p.pressure, 0xFFFF) >> 8, 255, 256);
    for (const auto& [member, flag] : kPenValues)
        p.*member = full_at(std::min(p.*member, 0xFFFF), 0xFFFF, 1);
}

void rec_point(BrushSavePnt* p) {
    // Without a recording the point stays as exact as it came.
    if (!is_recording()) return;
    round_as_recorded(*p);
    // Playback takes a first point with exactly this time for the start of a straight line, so a
    // freehand point that happens to have it is moved one back.
    if (p->time == kLineStartTime && !stroke_is_straight()) --p->time; // by which scripts know straight lines
    waiting.push_back(*p);
    // Only the copy is moved to the document's coordinates; the caller goes on painting in those
    // of the picture.
    waiting.back().x += GetOrgX() * kFixedOne;
    waiting.back().y += GetOrgY() * kFixedOne;
    if (waiting.size() == kMostPoints) flush(nullptr, waiting);
}

void flush_stroke_buffer() { flush(nullptr, waiting); }

void flush_stroke_buffer_direct(session_channel* channel) { flush(channel, parsed); }

void rec_stroke_end() {
    // Before the end token, or the last points would follow the end of their stroke.
    flush_stroke_buffer();
    rec_token(token_stroke_end);
}

// --- Reading

namespace {

// The size of a whole point in each token that has one.
int32_t point_size(int16_t token) {
    switch (token) {
    case token_point:
    case token_stroke_multipoint:
        return 24;
    case token_point_6:
    case token_stroke_multipoint_6:
        return 28;
    default:
        return kPointSize;
    }
}

bool read_point(session_channel* channel, int16_t token, BrushSavePnt& p) {
    const int32_t size = point_size(token);
    // Fills the leading fields only, 24 bytes being the first six numbers. What an old token lacks
    // is set below: a full wheel and no rotation.
    if (session_get_bytes(channel, &p, size, kItemLongs) != kSessionRead) return false;
    if (size == 24) p.wheel = kFull;
    if (size < kPointSize) p.rotation = 0;
    return true;
}

// Reads items in sequence and remembers a failure. After one, get returns zeros without reading
// on, so a caller can fetch all items of a point and check good once.
class ItemGet {
public:
    explicit ItemGet(session_channel* channel) : channel_(channel) {}
    template <typename T>
    T get(int16_t type) {
        T value{};
        good = good && session_get_bytes(channel_, &value, sizeof value, type) == kSessionRead;
        return value;
    }
    int byte() { return get<uint8_t>(kItemBytes); }
    int word() { return get<uint16_t>(kItemShorts); }
    Fixed step(bool exact) { return exact ? get<int32_t>(kItemLongs) : get<int16_t>(kItemShorts) * 256; }
    bool good = true;

private:
    session_channel* channel_;
};

Fixed sum(Fixed a, Fixed b) { return static_cast<Fixed>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b)); }

// Calls the function for each point of a token; false when it or the reading fails.
template <typename Use>
bool for_each_point(session_channel* channel, const token_header& header, Use use) {
    const bool single = header.token == token_point || header.token == token_point_6 || header.token == token_point_9;
    ItemGet items(channel);
    const int count = single ? 1 : items.get<int16_t>(kItemShorts);
    BrushSavePnt p;
    // The first point is used whatever the count says, and is the last one when the count is 1 or
    // less.
    if (!items.good || !read_point(channel, header.token, p) || !use(p, count <= 1)) return false;
    for (int i = 1; i < count; ++i) {
        // p is carried from point to point: steps add to it, and values without a flag stay as
        // they were. The items must be read in the order in which flush writes them.
        p.x = sum(p.x, items.step(header.flags & kLongX));
        p.y = sum(p.y, items.step(header.flags & kLongY));
        p.time = sum(p.time, items.byte());
        p.pressure = full_at(items.byte(), 255, 256);
        for (const auto& [member, flag] : kPenValues)
            if (header.flags & flag) p.*member = full_at(items.word(), 0xFFFF, 1);
        // Checked before the point is used, so that one read only in part is never painted or
        // printed.
        if (!items.good || !use(p, i == count - 1)) return false;
    }
    return true;
}

// --- Text

void print_point(const BrushSavePnt& p) {
    const auto real = [](Fixed value) { return value / double{kFixedOne}; };
    // Of an upright pen the tilt is hardly anything, but never 0.
    const auto told = [real](Fixed value) {
        char number[16];
        // A tilt of 300, which is 0.00458, would be printed as 0.00 with two decimals; five keep
        // it above 0.
        std::snprintf(number, sizeof number, value > 0 && real(value) < 0.01 ? "%7.5f" : "%4.2f", real(value));
        return std::string(number);
    };
    char line[256];
    std::snprintf(line, sizeof line, "pnt x %7.2f y %7.2f time %d prs %4.2f tlt %s brg %s whl %4.2f rot %s\n",
                  real(p.x), real(p.y), p.time, real(p.pressure), told(p.tilt).c_str(), told(p.bearing).c_str(),
                  real(p.wheel), told(p.rotation).c_str());
    script_output(line);
}

bool parse_point(char** cursor, BrushSavePnt& p) {
    p.pressure = kFull;
    if (!kw_fixed(cursor, "x", &p.x, 1, 0) || !kw_fixed(cursor, "y", &p.y, 1, 0) ||
        !kw_long(cursor, "time", &p.time, 1, 0))
        return false;
    const std::pair<const char*, Fixed BrushSavePnt::*> values[] = {{"prs", &BrushSavePnt::pressure},
                                                                    {"tlt", &BrushSavePnt::tilt},
                                                                    {"brg", &BrushSavePnt::bearing},
                                                                    {"whl", &BrushSavePnt::wheel},
                                                                    {"rot", &BrushSavePnt::rotation}};
    // The keywords are expected in this order. A line that ends early leaves the remaining values
    // untouched, which for the pressure means full.
    for (const auto& [keyword, member] : values) {
        skwhit(cursor);
        if (**cursor == '\r' && member != &BrushSavePnt::bearing) break; // after a tilt its bearing must come
        if (!kw_fixed(cursor, keyword, &(p.*member), 0, 1)) return false;
    }
    return assure_eol(cursor);
}

// --- Playing

// Points are places of the document. Older sessions count from the corner of the painted planes.
bool play_point(playback_state& state, BrushSavePnt p) {
    // A skipped stroke still has its points read, so the script goes on behind it.
    if (state.skip_stroke) return true;
    Fixed place[] = {p.x, p.y};
    // The mapping applies to the place as it was recorded, before the corner of the planes is
    // added for older sessions.
    if (state.mapping) xform_fixed_pnt(&state, place);
    const bool on_page = state.version >= kPlacesOnPage;
    p.x = sum(place[0], on_page ? 0 : GetOrgX() * kFixedOne);
    p.y = sum(place[1], on_page ? 0 : GetOrgY() * kFixedOne);
    if (!std::exchange(state.first_point_pending, false)) {
        draw_next_point(&p);
        return true;
    }
    // Has to be known before draw_first_point, since stroke_is_straight answers from it while the
    // stroke is painted.
    played_straight = p.time == kLineStartTime;
    if (!test_brush_buffers_allocated()) {
        stop_alert(kNoMemoryMessage);
        return false;
    }
    draw_first_point(&p);
    return true;
}

bool begin_played_stroke(playback_state& state);

bool handle_points(int16_t mode, session_channel* channel, token_header* header, char** cursor) {
    switch (mode) {
    case kParseMode: {
        BrushSavePnt p;
        if (!parse_point(cursor, p)) return false;
        parsed.push_back(p);
        // A remainder below the limit waits for the stroke's end token.
        if (parsed.size() == kMostPoints) flush(channel, parsed);
        return true;
    }
    case kPrintMode:
        return for_each_point(channel, *header, [](const BrushSavePnt& p, bool) { return print_point(p), true; });
    case kPlayMode: {
        playback_state& state = played_state(cursor);
        if (!state.in_stroke && !begin_played_stroke(state)) return false; // its start was cut, or it was interrupted
        // A frame may be turned between the points of a token but not after its last. When
        // turn_frame_when_due returns false, the rest of the token isn't played.
        return for_each_point(channel, *header, [&state](const BrushSavePnt& p, bool last) {
            return play_point(state, p) && (last || turn_frame_when_due(state));
        });
    }
    default:
        return skip_token(channel, header);
    }
}

// Makes the brush and its target ready. False stops the script, after a message.
bool begin_played_stroke(playback_state& state) {
    take_ink_eraser_dab();
    constexpr int16_t kNoCloneSource = 110, kPluginBrushOnMask = 588, kNoTarget = 606, kCancel = 2;
    // Set before anything can fail, because stroke_end_playback does nothing for a stroke that
    // isn't marked as begun.
    state.in_stroke = state.first_point_pending = true;
    state.skip_stroke = false;
    // Taken out of the state, so that the angle holds for this stroke only.
    if (state.version >= kPlacesOnPage) played_page_angle = std::exchange(state.page_angle, 0);
    // Copied before the size and opacity recorded with the stroke replace the user's.
    if (const BrushDefinition* own = BrushSubstitution::instance().getSubstitution()) tool_brush = *own;
    BrushSubstitution::instance().switchToSubstitution();
    // A brush that can't be built leaves out its stroke, but the script goes on.
    state.skip_stroke = prepare_brush() != BuildResult::Built || (pdef_modified() && build_btn_proc());
    AutoPainting::follow_source_layer();
    if (brush_clones() && !clone_source) {
        if (stop_cancel_alert(kNoCloneSource) == kCancel) {
            aborted = true;
            return false;
        }
        state.skip_stroke = true;
    }
    canvas* document = canvas::main_buffer;
    const bool had_nozzle = structured_clone_source;
    // A second look is worthwhile only when a nozzle turned up during the first one. If there was
    // one before, or there is still none, the first refusal stands.
    if (!brush_can_paint_on(document, false) &&
        (had_nozzle || !structured_clone_source || !brush_can_paint_on(document, false)))
        return false;
    // The assignment also is the result: true, so the stroke is left out without stopping the
    // script.
    if (!make_paintable(*document)) return state.skip_stroke = true;
    if (!set_drawing_buffer()) {
        stop_alert(kNoTarget);
        return false;
    }
    if (main_drawing_picture->kind == CruiserKind::Plugin) pf_lock(locked_plugin_layer = main_drawing_picture);
    set_pen_type();
    const mask_entry* mask = document->get_selected_mask();
    if (plugin_brush_pcp && mask && mask->kind != MaskKind::Image) {
        stop_alert(kPluginBrushOnMask);
        return false;
    }
    return true;
}

} // namespace

bool make_paintable(const canvas& document) {
    const auto is_paintable = [&document] {
        // A selected channel takes the strokes itself, so the current layer doesn't matter then.
        // Without a layer the canvas is painted on.
        const cruiser* item = is_channel(document.get_selected_mask()) ? nullptr : document.current_layer;
        if (!item) return true;
        return item->kind == CruiserKind::Plugin ? plugin_floater_locked
                                                 : item->has_pixels() && !is_reference_layer(item);
    };
    if (!is_paintable()) commit_to_floater_dialog(document.current_layer);
    // Asked again, as the item decides and not the dialog: when it stayed what it was, the answer
    // is false.
    return is_paintable();
}

bool is_tool_brush_setting(const token_header& header, const playback_state& state) {
    const int16_t number = header.parameter();
    // Once the first point is painted, the same tokens are ordinary settings again.
    return state.in_stroke && state.first_point_pending && header.token == kLongParameterToken &&
           (number == parameter_max_radius_slider || number == parameter_conc_slider);
}

bool play_tool_brush_setting(const token_header& header, playback_state& state) {
    constexpr Fixed kLargestRadius = 750 * kFixedOne;
    Fixed value = 0;
    if (session_get_bytes(state.channel.get(), &value, sizeof value, kItemLongs) != kSessionRead) return false;
    const RecordingPause recordedWithTheStroke;
    if (header.parameter() == parameter_conc_slider) {
        const BrushDefinition* brush = BrushSubstitution::instance().getSubstitution();
        // Sessions before this version hold an eraser's opacity in another measure, which is
        // converted before the limits apply.
        if (state.version < kEraserOfStrokes && brush && brush->is_eraser())
            value = RoundHalfUp(eraser_opacity_from_dabs(static_cast<float>(value) / kFixedOne) * double{kFixedOne});
        set_brush_opacity(std::clamp(value, 0, kFixedOne), true);
    } else {
        // The limits apply to the length after played_length has adapted it to this playback.
        set_max_radius(std::clamp(played_length(value, state), kFixedOne / 10, kLargestRadius), true);
        // The brush was built at the stroke's start with the tool's former size, so a change needs
        // another build before the first point.
        if (pdef_modified()) standard_build_test();
    }
    return true;
}

void stroke_end_playback(playback_state* state) {
    // Clears the mark at once, so a second call, or one without a stroke, changes nothing.
    if (!state || !std::exchange(state->in_stroke, false)) return;
    // There is a drawing to end only when a first point was played.
    if (!state->skip_stroke && !state->first_point_pending) draw_end();
    played_page_angle.reset();
    played_straight.reset();
    if (locked_plugin_layer) pf_unlock(std::exchange(locked_plugin_layer, nullptr));
    BrushSubstitution::instance().switchToMain();
    const auto own = std::exchange(tool_brush, std::nullopt);
    // The user's settings go back only if the tool still has a brush of its own; otherwise the
    // copy is dropped.
    if (BrushDefinition* brush = BrushSubstitution::instance().getSubstitution(); own && brush) *brush = *own;
    return_ink_eraser_dab();
}

bool proc_stroke_start(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    // Drops points left by a text that broke off within a stroke.
    if (mode == kParseMode) parsed.clear();
    if (!handle_bare_token(token_stroke_start, mode, channel, header, cursor, alternate)) return false;
    return mode != kPlayMode || begin_played_stroke(played_state(cursor));
}

bool proc_stroke_end(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    // The remaining points have to be written ahead of the end token.
    if (mode == kParseMode) flush_stroke_buffer_direct(channel);
    if (!handle_bare_token(token_stroke_end, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) stroke_end_playback(&played_state(cursor));
    return true;
}

// The handlers differ in name only. handle_points tells the tokens apart by their header, from
// which the size of the first point follows.
#define POINT_HANDLER(name)                                                                                            \
    bool proc_##name(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {              \
        return handle_points(mode, channel, header, cursor);                                                           \
    }
POINT_HANDLER(point)
POINT_HANDLER(point_6)
POINT_HANDLER(point_9)
POINT_HANDLER(stroke_multipoint)
POINT_HANDLER(stroke_multipoint_6)
POINT_HANDLER(stroke_multipoint_9)
