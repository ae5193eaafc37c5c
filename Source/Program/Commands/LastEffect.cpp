/*
 * Remembers two different effects by GUID and runs them again through execute_command. Effect
 * commands report themselves through set_last_effect, which moves the former last effect to second
 * place.
 */
#include "Source/Program/Commands/LastEffect.h"

#include "Source/Program/Commands/CommandHandlers.h"

#include <algorithm>
#include <utility>

namespace {

// Before any effect has run: surface texture and match palette.
struct {
    std::string last = "B86FF1C4-9DCB-4353-BAE5-D74908566F64";
    std::string second = "9DB6EA3D-863E-4A5D-B0E0-9E100F0D8966";
} effects;

} // namespace

void set_last_effect(const char* guid) {
    // Running the same effect twice changes nothing: after A, B, B the last is B and the second is
    // still A.
    if (!guid || effects.last == guid) return;
    effects.second = std::exchange(effects.last, std::string(guid));
}

void set_last_effect(void (*command)(const CMDParams&)) {
    // The first row with this function gives the GUID; a function without a row leaves both
    // effects as they are.
    const auto row = std::ranges::find(CommandRows(), command, &UIITEM_DATA::execute);
    if (row != CommandRows().end()) set_last_effect(row->guid);
}

const std::string& last_effect() { return effects.last; }
const std::string& second_last_effect() { return effects.second; }

bool runs_past_effect(const std::string& guid) {
    const auto run = get_handler(guid);
    return run == CMDLastEffect || run == CMD2ndLastEffect;
}

// Runs from a copy, since the command may call set_last_effect and overwrite the string meanwhile.
void do_last_effect(const CMDParams& params) { execute_command(std::string(effects.last), params); }
void do_second_last_effect(const CMDParams& params) { execute_command(std::string(effects.second), params); }

void CMDLastEffect(const CMDParams& params) {
    if (params.mayRun) do_last_effect(params);
}
void CMD2ndLastEffect(const CMDParams& params) { do_second_last_effect(params); }
