// All that the painter sets and that shapes what his commands draw. A recording begins with it, and after a script he
// has his own again.
#pragma once

#include "Source/Scripting/Recording.h"

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

struct recorded_setting {
    const char* name;
    void (*record)();                // as it is, not by a name alone that may mean another thing elsewhere
    std::function<void()> (*keep)(); // what this gives sets it again as it is now
    bool in_looks = false;           // brush looks have it, too
    // While the painter holds a script he has his own. Others stay the script's, so that he can try them.
    bool painters_in_pauses = false;
};
std::span<const recorded_setting> recorded_settings(); // in the order in which they are set

void record_settings();
void record_tool();                                                // the one in hand
void record_state_stuff();                                         // those of looks
std::vector<uint8_t> as_recorded(const recorded_setting& setting); // now

// The painter's own settings, as they are when this is made, beside those of the script that plays.
class OwnSettings {
public:
    OwnSettings();
    void RecordingHasBegun();                   // the script has set those of its recording
    void HasPlayed(const token_header& header); // since
    // All, or those that the script has neither chosen nor changed.
    void PutBack(bool all);

    // He goes on while the script is held, and what he changes then is his. After that the script has its own again.
    void HandOver();
    void TakeBack();
    void GoOn();

private:
    using Recorded = std::vector<uint8_t>;
    struct kept_setting {
        std::function<void()> painters, scripts; // set it again
        Recorded first;                          // before the script chose anything but what its recording began with
        bool chosen = false;                     // by the script since
        Recorded in_pause = {};                  // as it was handed over
        bool changed = false;                    // by the painter since
    };
    void NoteChosen();

    std::vector<kept_setting> settings_;
    std::function<bool()> colours_may_stay_; // the script's, in the place of his set
    bool has_first_ = false;                 // else the script works with what is in hand
    bool brush_was_lent_ = false;            // as it was handed over
};
