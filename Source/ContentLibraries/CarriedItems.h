// A user's own papers, patterns, nozzles and images come along with a script, and all brushes: elsewhere, or later,
// another one may have the name, or none.
#pragma once

#include "Source/ContentLibraries/LibraryKinds.h"

#include <span>

struct StoredItem;
struct playback_state;

inline constexpr size_t kLargestPayload = (16 << 20) - 1024; // with its names, the longest token that can be read again

// --- Recording. What stands for the item before the token that names it: all of it the first time, and then its
// digest, as for one that is too large. Empty when it is as it ships.

std::vector<uint8_t> carried_form(LibraryKind kind); // of the current one
std::vector<uint8_t> carried_form(LibraryKind kind, const StoredItem& picture);
std::vector<uint8_t> carried_form(LibraryKind kind, const std::vector<uint8_t>& record); // which always goes along

// --- Playing

void bring_item(LibraryKind kind, const std::string& name, std::vector<uint8_t> form, playback_state& state);
// For the next change of that name; null when none came. Its record is empty when only the digest has come.
CarriedItemPtr brought_item(LibraryKind kind, const std::string& name, playback_state& state);

// The library's item when it is the recorded one, else what came along. An item that didn't come may be another here,
// which the user is told, and may end the script for. False or null: what came is damaged, and nothing here has the
// name.
bool take_recorded_paper(const std::string& name, CarriedItemPtr own, playback_state& state);
StoredItem recorded_picture(LibraryKind kind, const std::string& name, const CarriedItemPtr& own,
                            playback_state& state);                        // a pattern or a nozzle
StoredItem recorded_image(const std::string& name, playback_state& state); // null: whatever has the name

CarriedItemPtr brought_brush(const std::string& name, playback_state& state); // null when none came whole

bool is_sound_item(LibraryKind kind, std::span<const uint8_t> record);
