// Papers, gradients, weaves, patterns, nozzles and portfolio items in scripts. One kind of token names the item that
// becomes current, with its library; another carries a whole item, for libraries that lack it.
#pragma once

#include "Source/ContentLibraries/LibraryKinds.h"

#include <functional>
#include <optional>
#include <span>

struct StoredItem;
struct playback_state;
struct session_channel;

// Records the current library of a kind with its current item.
void rec_library_change(LibraryKind kind);
// The same with all that the user has set for the item.
void rec_current_paper();
void rec_library_item(LibraryKind kind);
// A user's own image comes along with a script, too: before the token that places it, and for that one.
void rec_own_image(const StoredItem& image);
// So does each brush, also one that ships: a later version may paint otherwise with it. Without a name it is only the
// captured dab, for the brush in hand.
void rec_own_brush(const std::string& name, const std::vector<uint8_t>& record);
// Where a step of a script begins together with the item that came along for it.
int32_t start_with_own_item(std::span<const uint8_t> script, int32_t step);
// A part that is cut out of a script, or stays of it, with each of these whole where it comes first.
std::vector<uint8_t> with_whole_items(std::span<const uint8_t> part, std::span<const uint8_t> script);
// With their digests alone, but for brushes: played, it finds them only in the libraries.
std::vector<uint8_t> without_whole_items(std::span<const uint8_t> script);
// What these give puts the present library and its item back, as they are set.
std::function<void()> keep_papers();
std::function<void()> keep_library_item(LibraryKind kind);

// The library is named as scripts do. Gives the name or key under which it holds the item; nothing when it does not.
std::optional<std::string> find_library_item(LibraryKind kind, const std::string& library, const std::string& item);
// Adds an item from its stored record unless it is there, to a new library if need be. False after a message.
bool assure_library_item(LibraryKind kind, const std::string& library, const std::string& item,
                         std::span<const uint8_t> record);

bool pre_ver7_script_playing(const playback_state& state);
bool abort_playback(); // for a handler to return
// The scale of a pattern or a nozzle; `change` gets it in play mode, as large as the script is played.
bool handle_scale(int16_t parameter, int16_t label, void (*change)(Fixed), int16_t mode, session_channel* channel,
                  char** cursor);
