// Larger and smaller forms of a paper's grain.
#pragma once

#include "Platform/Basics/Types.h"

// A new record, or null when the size would not change or memory is short.
Handle resize_paper_texture(Handle record, Fixed scale);
