// Colour sets as text files, and their script tokens. The open set lives in a default file among the user's content.
#pragma once

#include "Source/Colour/ColourSet.h"

#include <vector>

struct color_set_contents {
    struct line {
        set_color color;
        std::string name;
        bool lacks_letters = false; // that the file has
    };
    color_set_layout layout;
    bool modified = false;
    std::vector<line> colors;
    int bad_line = 0; // where reading ended early, counted without empty lines
};
// For appending, whatever does not begin with a word is passed over.
color_set_contents parse_color_set(std::string_view text, bool appending);
std::string color_set_text(); // of the open one

// Without a path the user chooses a file. They say what goes wrong.
bool read_color_set(const std::string& path = {});
bool append_color_set(const std::string& path = {});
bool save_color_set(bool to_default_file);
bool test_color_set_changes();    // keeps them; false when that fails
bool open_default_color_set();    // at the start
void restore_default_color_set(); // the one that shipped, after asking

void open_existing_color_set(const std::string& path = {}); // from then on it is the user's
void append_existing_color_set(const std::string& path = {});

void rec_color_set_square_store(int16_t index);
void rec_color_set(); // whole
