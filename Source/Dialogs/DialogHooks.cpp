#include "Source/Dialogs/DialogHooks.h"

constinit DialogHooks dialog_hooks;
