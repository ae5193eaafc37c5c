// Commands for the program as a whole.
#include "Source/Shell/Commands/CommandHandlers.h"
#include "Source/Shell/StartUp.h"

void CMDQuit(const CMDParams&) {
    can_quit = true;
    quit_check();
}
