// What the user changed beside an open dialog, so that the dialog can follow.
#pragma once

#include <cstdint>

namespace ChangedSetting {
enum : uint16_t {
    CurrentColor = 1,
    BackgroundColor = 2,
    Paper = 4,
    Gradient = 8,
    Pattern = 16,
    Weave = 32,
    CloneSource = 64,
    Brush = 128
};
}
extern uint16_t changed_mask; // since the dialog's last event
