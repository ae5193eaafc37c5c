/*
 * Adds a pop-up of presets and a saving button to an effect's dialog; entries count from 1,
 * presets from 0.
 */
#include "Source/ToneEffects/EffectPresets.h"

static constexpr int16_t kPresetsMenu = 534;

PresetDialog::PresetDialog(int16_t id, const EffectPass& pass, EffectWorker work, PresetStore presets, int16_t popup,
                           int16_t save)
    : EffectDialog(id, pass, std::move(work)), presets_(std::move(presets)), save_(save),
      popup_(AddPopup(popup, kPresetsMenu, choice_, [this] { presets_.Load(choice_ - 1); })) {
    presets_.Fill(popup_);
    if (Dialog()) recheck_popup(&popup_, false);
}

bool PresetDialog::Hit(int16_t item, const EventRecord&) {
    const int saved = item == save_ ? presets_.Save() : -1;
    if (saved < 0) return false;
    // Filled again before the choice is set, so that the new preset has its entry.
    presets_.Fill(popup_);
    choice_ = static_cast<int16_t>(saved + 1);
    return true;
}
