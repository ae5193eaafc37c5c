// The one form in which selection paths leave memory, for documents, libraries and scripts. Blocks are always in stored
// byte order, and every offset and count in them is checked.
#pragma once

#include "Source/Selections/Paths/SelectionPath.h"

#include <memory>
#include <span>

inline constexpr OSType kPackedPaths = 'KVKT';
using path_block = std::vector<uint8_t>;

// The paths that have one of the filter's flags, all with 0. With curves_only, polygons that control points give are
// left out.
path_block pack_frisket_queue(queue* paths, uint16_t filter, bool curves_only);
path_block pack_a_frisket(frisket* path, bool curves_only);

bool is_path_block(std::span<const uint8_t> block);
// Appends all paths of a block, or none when it is damaged. The name is for old records, which have none.
bool unpack_frisket_queue(queue* paths, std::span<const uint8_t> block, bool as_rendered, const unsigned char* name);
std::unique_ptr<frisket> unpack_a_frisket(std::span<const uint8_t> block);

// Paths exactly as they stand, without bringing polygons and control points in step: for the text form.
path_block write_path_block(const queue& paths);
bool read_path_block(queue& paths, std::span<const uint8_t> block);

// An item of a library: a block, or in old libraries the points of one polygon. Its paths come rendered and selected.
bool unpack_library_item(queue* paths, std::span<const uint8_t> item, const unsigned char* name);
bool frisket_handle_bounds(std::span<const uint8_t> item, Fixed* bounds);

// Paths that are freed at the end of a scope.
struct owned_paths : queue {
    owned_paths() { initqueue(this); }
    owned_paths(const owned_paths&) = delete;
    ~owned_paths() { free_records<frisket>(*this); }
};
