// What is chosen from the libraries and how it is set, for a workspace to come back with.
#pragma once

#include "Source/ContentLibraries/GradientRecord.h"
#include "Source/ContentLibraries/Weaving.h"

#include <optional>
#include <string>

struct ChosenItems {
    std::string paper;                            // that of the style of automatic painting where there is no such item
    std::string gradient, pattern, nozzle, weave; // the first of its library where there is no such item
    std::optional<ramp_record> ramp;              // the gradient with its direction and the like
    std::optional<weaving> cloth;                 // the weave with its threads
    Fixed pattern_scale = kFixedOne, nozzle_scale = kFixedOne;
    bool nozzle_in_grid = false;
    int16_t pattern_wrap_kind = 0, pattern_wrap_shift = 0;
};

ChosenItems chosen_items();
void choose_items(const ChosenItems& items);
