// Selection paths as image resources of a Photoshop file: one resource for a path and its holes.
#pragma once

#include "Platform/Basics/Endian.h"
#include "Source/Core/Queue.h"

struct canvas;

inline constexpr int16_t kPsdFirstPath = 2000, kPsdLastPath = 2998;

// Adds the outlines of a resource to the paths; those that lie in others become their holes. False when it is damaged.
bool psd_read_paths(std::span<const uint8_t> data, std::string_view name, int height, int width, queue& paths);
// Adds whole resources for the paths of the document's selection, and for its shapes without paint, which are no layers
// there. False when the format has no room for all of them.
bool psd_write_paths(BigWriter& out, const canvas& doc);
