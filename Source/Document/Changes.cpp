/*
 * Holds the kinds of change as bits of one byte; noting any kind also sets commands, and taking
 * one clears its bit alone.
 */
#include "Source/Document/Changes.h"

static uint8_t record = 0;

static uint8_t bit(Change change) { return static_cast<uint8_t>(change); }

void note_change(Change change) { record |= bit(change) | bit(Change::commands); }
bool has_changed(Change change) { return record & bit(change); }
bool anything_changed() { return record; }

bool take_change(Change change) {
    const bool changed = has_changed(change);
    record &= static_cast<uint8_t>(~bit(change));
    return changed;
}
