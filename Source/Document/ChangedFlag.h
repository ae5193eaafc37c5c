// The flag through which every subsystem reports that a document changed.
#pragma once

#include <cstdint>
#include <optional>

// Setting it to true for the active document also has the main loop refresh what shows the document. A copy of it puts
// back what was known before. Steps of undo go by their stamps, 0 for none.
class CChangesBool {
public:
    CChangesBool& operator=(bool changed);
    operator bool() const { return value; }

    // Undo leads back to the saved state, unless a command since has changed something without making a step.
    void CommandEnds(uint32_t newest_step);
    void Undone(uint32_t newest_step) { value = value && newest_step != saved_step; }
    void OldestStepGoes(uint32_t step);

private:
    bool value = false;
    bool set_by_command = false;
    uint32_t last_step = 0;             // when the last command ended
    std::optional<uint32_t> saved_step; // the newest one as the document was saved; empty when no undo leads there
};
