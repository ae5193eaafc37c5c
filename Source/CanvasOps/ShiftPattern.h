#pragma once

#include "Source/DocumentView/DocEvent.h"

// Shifts the repeating picture of a document in pattern mode by a drag.
void pattern_shift_down(const DocEvent& e);
