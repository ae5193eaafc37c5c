// Sizes that follow the script when it is played larger or smaller than it was recorded. The brush, the paper, the
// pattern and the nozzle have their recorded ones again when it ends.
#pragma once

#include "Platform/Basics/Types.h"

#include <functional>
#include <optional>
#include <utility>

// Of several for one parameter the last counts.
void put_back_after_playing(int16_t parameter, std::function<void()> put_back);
void put_back_played_sizes(); // also for a picture within the script that is as large as it was

void put_back_at_end(std::function<void()> put_back);
void put_back_own_settings();

// The painter gets his own settings back from a script that has worked with others; one that only sets them leaves
// them so.
template <class Settings>
class OwnSettings {
public:
    OwnSettings(Settings (*read)(), void (*set)(const Settings&)) : read(read), set(set) {}

    void Keep() { // before a script changes them
        if (kept) return;
        kept = read();
        used = false;
        put_back_at_end([this] {
            if (const std::optional<Settings> before = std::exchange(kept, {}); used) set(*before);
        });
    }
    void Use() {
        Keep();
        used = true;
    }

private:
    Settings (*const read)();
    void (*const set)(const Settings&);
    std::optional<Settings> kept;
    bool used = false;
};
