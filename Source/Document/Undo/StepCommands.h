// A step of undo is named by the token of its command. These have no token; string list 17 has their names.
#pragma once

#include <cstdint>

inline constexpr int16_t kScaleLayerCommand = 180;
inline constexpr int16_t kTurnLayerCommand = 181;
inline constexpr int16_t kSlantLayerCommand = 182;
inline constexpr int16_t kContinuePathCommand = 186;
inline constexpr int16_t kPenStepCommand = 190;
inline constexpr int16_t kLayerBlendCommand = 211;
inline constexpr int16_t kLayerReliefCommand = 212;
inline constexpr int16_t kLassoCommand = 234;
inline constexpr int16_t kOvalSelectionCommand = 239;
inline constexpr int16_t kMovePathsCommand = 240;
inline constexpr int16_t kRotatePathsCommand = 248;
inline constexpr int16_t kScalePathsCommand = 249;
inline constexpr int16_t kSkewPathsCommand = 250;
inline constexpr int16_t kDeletePathsCommand = 251;
inline constexpr int16_t kWandCommand = 252;
