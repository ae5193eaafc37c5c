// All that the painter sets and that shapes what his commands draw. A recording begins with it, and after a script he
// has his own again.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

struct recorded_setting {
    const char* name;
    void (*record)();                // as it is, not by a name alone that may mean another thing elsewhere
    std::function<void()> (*keep)(); // what this gives sets it again as it is now
    bool in_looks = false;           // brush looks have it, too
};
std::span<const recorded_setting> recorded_settings(); // in the order in which they are set

void record_settings();
void record_tool();                                                // the one in hand
void record_state_stuff();                                         // those of looks
std::vector<uint8_t> as_recorded(const recorded_setting& setting); // now

// The painter's own settings, as they are when this is made.
class OwnSettings {
public:
    OwnSettings();
    void RecordingHasBegun(); // the script that plays has set those of its recording
    // All, or those that the script has left as its recording began.
    void PutBack(bool all);

private:
    std::vector<std::function<void()>> put_back_;
    std::function<bool()> colours_may_stay_; // the script's, in the place of his set
    std::vector<std::vector<uint8_t>> recording_;
};
