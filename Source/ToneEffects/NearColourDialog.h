// Effects on the colours near a chosen one. Their dialogs have six sliders for how far its reach goes, and take the
// colour where the picture's window is clicked.
#pragma once

#include "Source/ToneEffects/AdjustSelected.h"
#include "Source/ToneEffects/EffectDialog.h"

class NearColourDialog : public EffectDialog {
protected:
    NearColourDialog(int16_t id, const EffectPass& pass, EffectWorker work, Pane pane, uint32_t& colour,
                     Fixed (&reach)[6], int16_t first_slider);

private:
    void NullEventEditWindow(const EventRecord& event, Point where) override;
    void OnEventEditWindow(const EventRecord& event, Point where) override;

    uint32_t& colour_;
};
