#include "Source/ToneEffects/PrintableColours.h"

#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/FileIO/Printing/Separation.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/EffectDialog.h"

static bool enforce_printables(const EffectPass& pass) {
    constexpr int16_t kFinding = 191;
    std::vector<uint32_t> inks(pass.width());
    return change_rows(pass, {kFinding}, [&](int, std::span<uint32_t> pixels) {
        colorconvert(pixels.data(), inks.data(), pass.width());
        colorunconvert(inks.data(), inks.data(), pass.width());
        std::ranges::transform(pixels, inks, pixels.begin(), with_colour);
    });
}

void do_enforce_printables(bool playback) {
    constexpr int16_t kDialog = 104, kSetting = 190;
    const std::optional<EffectPass> pass = choose_effect_target(playback);
    if (!pass) return;
    bool opened = false;
    if (!temp_separation_setup(PStr(IndexedString(1, kSetting)), &opened)) {
        stop_alert(kNoMemoryMessage);
        return;
    }
    if (playback || EffectDialog(kDialog, *pass, enforce_printables).DoModal())
        apply_effect({token_enforce_printables, enforce_printables, [] { rec_token(token_enforce_printables); }},
                     *pass);
    temp_separation_terminate(opened);
}

bool proc_enforce_printables(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                             bool alternate) {
    return handle_command(token_enforce_printables, mode, channel, header, cursor, alternate,
                          [] { do_enforce_printables(true); });
}
