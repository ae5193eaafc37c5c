/*
 * Writes the brush's loaded colours into a script and loads them from there in a replay. `known`
 * mirrors what a replay would hold at this point: rec_loaded_paint compares with it before a
 * stroke and records only what differs, keep_loaded_paint brings it up to date after the stroke,
 * and forget_loaded_paint empties it.
 */
#include "Source/Colour/Mixer/MixerTokens.h"

#include "Platform/Basics/Endian.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/Colour/Mixer/MixerPad.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"

namespace {

struct Loaded {
    int16_t colours = 0; // as many as there are
    int16_t reversed = 0;
};
constexpr token_field kLoaded[] = {
    {"colors", kShortField, offsetof(Loaded, colours), 0, kMixerWells* kMixerWells, {0, list_row::kNone}},
    {"reversed", kShortField, offsetof(Loaded, reversed), 0, 1, {0, list_row::kNone}}};
constexpr body_token kForm{token_loaded_paint, kLoaded};

// What a replay has, of the row and of the square.
std::vector<uint32_t> known[2];

bool takes_square() { return bdef.dab_type != DabType::DigitalOilTool; } // oily bristles as well

void Record(const Loaded& head, const std::vector<uint32_t>& colours) {
    std::vector<uint8_t> body(colours.size() * sizeof(uint32_t));
    // Big-endian, as proc_loaded_paint reads them back.
    for (size_t i = 0; i < colours.size(); ++i)
        PutBig<uint32_t>(&body[i * sizeof(uint32_t)], colours[i]);
    rec_body(kForm, &head, body);
}

} // namespace

void forget_loaded_paint() {
    for (std::vector<uint32_t>& colours : known)
        colours.clear();
}

void keep_loaded_paint() {
    if (!is_recording()) return;
    for (const bool square : {false, true}) {
        std::vector<uint32_t> now = g_ColorMixCanvas.LoadedPaint(square);
        // The replayed stroke changes the kind that this brush takes in the same way, so that is
        // known now. The other kind is known only if it hasn't changed; emptied here, it gets
        // recorded once a brush takes it.
        if (square != takes_square() && now != known[square]) now.clear(); // not recorded before a brush takes it
        known[square] = std::move(now);
    }
}

void rec_loaded_paint() {
    if (!is_recording()) return;
    const bool square = takes_square();
    const std::vector<uint32_t> colours = g_ColorMixCanvas.LoadedPaint(square);
    // `known` isn't updated here, so a second call before keep_loaded_paint records the same
    // colours again.
    if (colours.empty() || colours == known[square]) return;
    Record({static_cast<int16_t>(colours.size()), g_ColorMixCanvas.IsReversed()}, colours);
}

bool proc_loaded_paint(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    Loaded head;
    std::vector<uint8_t> body;
    if (!handle_head(kForm.token, kLoaded, &head, mode, channel, cursor) ||
        !handle_body(kForm, &head, head.colours * int32_t{sizeof(uint32_t)}, body, mode, channel, header, cursor))
        return false;
    // Head and body have been handled by now; only playing changes the pad.
    if (mode != kPlayMode) return true;
    std::vector<uint32_t> colours(body.size() / sizeof(uint32_t));
    BigReader in(body);
    for (uint32_t& colour : colours)
        colour = static_cast<uint32_t>(in.Int());
    g_ColorMixCanvas.LoadPaint(colours, head.reversed);
    return true;
}
