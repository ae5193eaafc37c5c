// Editing the control points of paths.
#pragma once

#include "Platform/Basics/Types.h"

class UmbrEditArea;

void move_control_points(UmbrEditArea& area, const Fixed* offset); // the selected ones
