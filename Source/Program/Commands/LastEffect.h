// The two effects that were run last, to be run again.
#pragma once

#include "Source/Program/Commands/CommandHandlers.h"

// Effect commands tell their own GUID here after they have run.
void set_last_effect(const char* guid);
void set_last_effect(void (*command)(const CMDParams&)); // the same by their function
const std::string& last_effect();
const std::string& second_last_effect();
// Whether a command runs one of them again. Its menu item bears that effect's name.
bool runs_past_effect(const std::string& guid);
void do_last_effect(const CMDParams& params);
void do_second_last_effect(const CMDParams& params);

// The command of an effect, which runs it and is then the last one: EFFECT_COMMAND(Sketch, do_sketch(false))
#define EFFECT_COMMAND(name, effect)                                                                                   \
    void CMD##name(const CMDParams&) {                                                                                 \
        effect;                                                                                                        \
        set_last_effect(CMD##name);                                                                                    \
    }
