// Named sets of settings: resources of the presets file, each a record of numbers in this machine's order.
#pragma once

#include "Platform/Menus/Menus.h"

#include <functional>
#include <span>
#include <string>
#include <vector>

class ControlTables;
class Popup;

class PresetStore {
public:
    PresetStore(ResType type, std::span<std::byte> settings, std::span<const std::byte> defaults)
        : type_(type), settings_(settings), defaults_(defaults.begin(), defaults.end()) {}
    template <class Settings>
    PresetStore(ResType type, Settings& settings, const Settings& defaults = {})
        : PresetStore(type, std::as_writable_bytes(std::span(&settings, 1)), std::as_bytes(std::span(&defaults, 1))) {}

    // As they are shown, in the order of the file. A shorter record is from before the last settings were added, which
    // then have their defaults; longer ones are left out.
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
    std::vector<std::byte> defaults_;
    std::vector<std::string> keys_;
};

// The same on a palette: a pop-up of the presets, and two buttons that add and delete one.
class PresetPopup {
public:
    PresetPopup(ResType type, int16_t category) : type_(type), category_(category) {}

    // Its functions are "NAME Presets Popup", "NAME Add Preset" and "NAME Delete Preset".
    void AddRows(ControlTables& t, const std::string& name, std::vector<uint8_t> defaults,
                 std::function<std::vector<uint8_t>()> pack, std::function<void(std::span<const uint8_t>)> unpack);
    void List(); // anew, with none chosen
    void Deselect() { Choose(-1); }

private:
    void Choose(int index);

    ResType type_;
    int16_t category_;
    std::vector<uint8_t> record_;
    std::optional<PresetStore> store_; // over that record
    MenuRef menu_ = nullptr;
    int chosen_ = -1;
};
