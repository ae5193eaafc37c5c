// Selection paths in scripts.
#pragma once

#include "Source/Selections/Paths/SelectionPath.h"

void rec_frisket_selection(bool create_undo); // the rendered and the selected paths of the current document
// `op` is a SelectionStyle.
void rec_incremental_frisket_selection(frisket* path, int16_t op, bool create_undo);
void rec_translate_sel(int16_t dx, int16_t dy);

// Blocks cross a session in pieces.
inline constexpr size_t kLargestTokenPiece = 32000;
bool read_token_body(struct session_channel* channel, int32_t size, std::vector<uint8_t>& body);
void put_token_body(session_channel* channel, std::span<const uint8_t> body); // null: into all that record
