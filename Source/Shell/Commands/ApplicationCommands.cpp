// Commands for the program as a whole.
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Shell/StartUp.h"
#include "Source/Shell/Welcome/Help.h"

void CMDQuit(const CMDParams&) {
    can_quit = true;
    quit_check();
}

void CMDFineArtPrints(const CMDParams&) { do_html_help(L"URL", L"Print", true); }
