// Sizes that follow the script when it is played larger or smaller than it was recorded. The brush, the paper, the
// pattern and the nozzle have their recorded ones again when it ends.
#pragma once

#include "Platform/Basics/Types.h"

#include <functional>
#include <optional>
#include <utility>

// Of several for one parameter the last counts.
void put_back_after_playing(int16_t parameter, std::function<void()> put_back);
void put_back_played_sizes();

// The painter gets his own settings back from a script that has worked with others; one that only sets them leaves
// them so. Their key is the parameter or token of one of them.
template <class Settings>
class OwnSettings {
public:
    OwnSettings(int16_t key, Settings (*read)(), void (*set)(const Settings&)) : key(key), read(read), set(set) {}

    void Keep() { // before a script changes them
        if (kept) return;
        kept = read();
        used = false;
        put_back_after_playing(key, [this] {
            if (const std::optional<Settings> before = std::exchange(kept, {}); used) set(*before);
        });
    }
    void Use() {
        Keep();
        used = true;
    }

private:
    const int16_t key;
    Settings (*const read)();
    void (*const set)(const Settings&);
    std::optional<Settings> kept;
    bool used = false;
};
