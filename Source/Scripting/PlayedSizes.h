// Sizes that follow the script when it is played larger or smaller than it was recorded. The brush, the paper, the
// pattern and the nozzle have their recorded ones again when it ends.
#pragma once

#include "Platform/Basics/Types.h"

#include <functional>

// Of several for one parameter the last counts.
void put_back_after_playing(int16_t parameter, std::function<void()> put_back);
void put_back_played_sizes(); // also for a picture within the script that is as large as it was
