// An effect's dialog with presets.
#pragma once

#include "Source/DocumentView/Overlays/PresetStore.h"
#include "Source/ToneEffects/EffectDialog.h"

// With a pop-up of the presets and a button that saves one.
class PresetDialog : public EffectDialog {
protected:
    PresetDialog(int16_t id, const EffectPass& pass, EffectWorker work, PresetStore presets, int16_t popup,
                 int16_t save);
    bool Hit(int16_t item, const EventRecord& event) override;

private:
    PresetStore presets_;
    int16_t save_, choice_ = 1;
    Popup& popup_;
};
