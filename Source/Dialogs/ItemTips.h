// Tips on the controls of dialogs.
#pragma once

#include "Platform/Controls/Controls.h"

// An entry of kTextList, while the pointer rests there.
void set_tip(ControlRef control, int16_t text);
