// Texts that name items of the active document's layer tree, and their points, by their places; for scripts. Readers
// report a text that is damaged or doesn't fit.
#pragma once

#include "Source/Shapes/ShapeDisplay.h"

#include <string>

struct session_channel;
struct token_header;

// The selected items, points and segments: "(2*{0101})~~".
std::string create_full_selection_path();
bool interpret_full_selection_path(std::string_view text);
void rec_full_selection_path();
void rec_points_to_edit(); // before a command on the selected points: not all that selects points is recorded

// The selected items and the current one: "(1#)~~". With all_cpts selected shapes get all their points selected.
std::string create_item_selection_path();
bool interpret_item_selection_path(std::string_view text, bool all_cpts);
void rec_item_selection_path(bool all_cpts);

// One item, the document, or the head of its list: "(2*(0))~".
std::string create_specific_selection_path(const queue* item);
queue* interpret_single_selection_path(std::string_view text);

// A wing of a point: "/2:0;5.3~". Empty, or without a path, when there is none.
std::string control_point_path(const point_hit& wing);
point_hit interpret_control_point_path(std::string_view text);

// Such a text as the end of a token: its size, and in a script's text further lines.
void put_token_body(session_channel* channel, std::string_view body);
bool get_token_body(session_channel* channel, const token_header* header, int32_t before, std::string& body);
bool parse_token_body(char** cursor, std::string& body, const char* size_word = "size");
void print_token_body(std::string_view start_of_line, std::string_view body, const char* size_word = "size");
// A token that has nothing else.
void rec_body_token(session_channel* channel, int16_t token, uint16_t flags, std::string_view body);
