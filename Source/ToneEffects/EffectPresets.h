// Named sets of an effect's settings: resources of the presets file, each a record of numbers in this machine's order.
#pragma once

#include "Source/ToneEffects/EffectDialog.h"

#include <string>

class EffectPresets {
public:
    EffectPresets(ResType type, std::span<std::byte> settings) : type_(type), settings_(settings) {}
    template <class Settings>
    EffectPresets(ResType type, Settings& settings)
        : EffectPresets(type, std::as_writable_bytes(std::span(&settings, 1))) {}

    // As they are shown, in the order of the file. Records of another size are left out.
    std::vector<std::string> Names();
    void Fill(Popup& popup); // with them
    // Both count from 0 in the names. False when nothing has changed.
    bool Load(int index);
    bool Remove(int index);
    // Asks for a name; the place of the new preset, or -1.
    int Save();

private:
    ResType type_;
    std::span<std::byte> settings_;
    std::vector<std::string> keys_;
};

// With a pop-up of the presets and a button that saves one.
class PresetDialog : public EffectDialog {
protected:
    PresetDialog(int16_t id, const EffectPass& pass, EffectWorker work, EffectPresets presets, int16_t popup,
                 int16_t save);
    bool Hit(int16_t item, const EventRecord& event) override;

private:
    EffectPresets presets_;
    int16_t save_, choice_ = 1;
    Popup& popup_;
};
