/*
 * Replaces colours by what comes back from a trip through the separation's inks, leaving the rest
 * of each pixel alone. The command sets up the separation while the target is being chosen, runs
 * the dialog unless a script is playing, applies the effect and takes the separation down again.
 * Rows go through a cache, so that only colours not found there are converted, in one batch for a
 * row.
 */
#include "Source/ToneEffects/PrintableColours.h"

#include "Platform/Basics/Text.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/FileIO/Printing/Separation.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/EffectDialog.h"

namespace {

// The way to the inks and back is long, and neighbours have the same colours: answers are kept by their colour's hash.
class PrintableColours {
public:
    void operator()(int, std::span<uint32_t> pixels) {
        asked_.clear(), inks_.clear();
        for (uint32_t& pixel : pixels)
            if (const Answer& known = Slot(pixel); known.colour == (pixel & kColourBits))
                pixel = with_colour(pixel, known.printable);
            else
                asked_.push_back(&pixel), inks_.push_back(pixel);
        if (inks_.empty()) return;
        colorconvert(inks_.data(), inks_.data(), static_cast<int32_t>(inks_.size()));
        colorunconvert(inks_.data(), inks_.data(), static_cast<int32_t>(inks_.size()));
        // The conversions work in place, so answer i still belongs to the i-th pixel asked about.
        for (size_t i = 0; i < asked_.size(); ++i) {
            uint32_t& pixel = *asked_[i];
            // Stored before the pixel changes, since its old colour is the key. A colour that
            // shares the slot is pushed out and will be converted again when it returns.
            Slot(pixel) = {pixel & kColourBits, inks_[i]};
            pixel = with_colour(pixel, inks_[i]);
        }
    }

private:
    static constexpr int kBits = 18;
    struct Answer {
        // No masked colour equals this, so an unused slot is not taken for an answer.
        uint32_t colour = ~0u, printable = 0;
    };
    // The product wraps at 32 bits and its top 18 choose one of 262144 slots.
    Answer& Slot(uint32_t pixel) { return answers_[(pixel & kColourBits) * 2654435761u >> (32 - kBits)]; }

    std::vector<Answer> answers_ = std::vector<Answer>(1 << kBits);
    std::vector<uint32_t*> asked_;
    std::vector<uint32_t> inks_;
};

bool enforce_printables(const EffectPass& pass) {
    constexpr int16_t kFinding = 191;
    // Each run begins with an empty cache, so answers from another separation setup are not
    // reused.
    return change_rows(pass, {kFinding}, PrintableColours());
}

} // namespace

void do_enforce_printables(bool playback) {
    constexpr int16_t kDialog = 104, kSetting = 190;
    bool ready = false, opened = false;
    const std::optional<EffectPass> pass = choose_effect_target(playback, [&](EffectPass& chosen) {
        // Set up before the dialog opens, because the dialog is given the same worker, which needs
        // the inks.
        ready = temp_separation_setup(PStr(message_text(kSetting)), &opened);
        if (!ready) stop_alert(kNoMemoryMessage);
        return ready && (playback || EffectDialog(kDialog, chosen, enforce_printables).DoModal());
    });
    if (pass)
        apply_effect({token_enforce_printables, enforce_printables, [] { rec_token(token_enforce_printables); }},
                     *pass);
    // Also reached when the dialog was cancelled; `ready` is false when the setup failed or was
    // not reached.
    if (ready) temp_separation_terminate(opened);
}

COMMAND_HANDLER(enforce_printables, [] { do_enforce_printables(true); })
