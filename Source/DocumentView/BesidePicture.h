// Where dialogs stand whose changes show in the picture itself, or in which the user goes on working meanwhile.
#pragma once

#include "Platform/Dialogs/Dialogs.h"

#include <optional>

// In the lower right corner of the current document's window, or beside what has to stay in sight: a part of the
// picture, in its pixels, or all of it. A null dialog is fine.
void place_beside_picture(DialogRef dialog, const std::optional<Rect>& part = {});
