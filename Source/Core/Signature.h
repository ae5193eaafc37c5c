// The code by which the program marks its files, events and menu items as its own.
#pragma once

#include "Platform/Basics/Types.h"

inline constexpr OSType kUmbraneSignature = 'KVPC';
