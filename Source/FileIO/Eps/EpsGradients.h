// Gradient fills of EPS files. Shapes have none, so they get the mean of two colours, or become ever smaller copies.
#pragma once

#include "Source/FileIO/Eps/EpsText.h"
#include "Source/PluginHost/Suites.h"

#include <map>

namespace FileFormatAI {

struct Gradient {
    AIColor first, second;
};
using Gradients = std::map<std::string, Gradient>;

// Reads a definition, given the rest of the comment that begins it.
void checkSetGradient(std::string_view comment, LineSource& lines, Gradients& gradients);
void blendGradient(const Gradient& gradient, AIPathStyle& style);
AIErr makeGradients(const Gradient& gradient, AIArtHandle art, AIArtHandle group);

inline Fixed Times(Fixed a, Fixed b) { return static_cast<Fixed>(int64_t{a} * b / 65536); }
inline Fixed Halfway(Fixed a, Fixed b) { return static_cast<Fixed>((int64_t{a} + b) / 2); }

} // namespace FileFormatAI
