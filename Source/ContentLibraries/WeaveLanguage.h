// The short expressions in which a weave's threads and colours are written: "1-8 -> 400" is four hundred threads that
// run from 1 to 8 over and over.
//
//   1-4  4-1  1<4  4>1   a run up or down; each ' behind the sign passes the end once more
//   a<>b  a><b           runs up and down, or down and up, between the symbols of both
//   a,b                  one after the other          a~b      symbols of both in turn
//   a*3                  three times                  a->40    repeated to that length
//   a|                   there and back               a`       backwards
//   a#2                  moved on by two              a:b      b, shifted by each symbol of a
//   a[]b  [K 3, W 2]     each symbol so many times    a perm b, a pbox b   a in the order b, b in the order a
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The first sign of an alphabet stands for no symbol.
inline constexpr std::string_view kThreadAlphabet = ".1234567890ABCDEFGHIJKLMNOPQRSTUVWXYZ";

struct WeavePattern {
    std::optional<std::string> symbols; // a sequence that was cut for its length comes with an error
    int16_t error = 0;                  // a message
    char stray = 0;                     // or a sign that means nothing
};
WeavePattern getpat(std::string_view text, std::string_view alphabet);
// Tells the user what is wrong; the context is the message that names the field.
WeavePattern getpat_with_alerts(std::string_view text, std::string_view alphabet, int16_t context);

// Each symbol's number from 0; 255 for what is no symbol.
std::vector<uint8_t> string_to_index(std::string_view symbols, std::string_view alphabet);
