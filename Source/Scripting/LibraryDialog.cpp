#include "Source/Scripting/LibraryDialog.h"

bool record_state = true;
