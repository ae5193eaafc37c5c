#include "Platform/Host/Desktop.h"
#include "Source/Shell/StartUp.h"
#include "Source/Shell/Welcome/WelcomeDialog.h"

#include <csignal>

int main(int argc, char** argv) {
    std::signal(SIGXFSZ, SIG_IGN); // a limit on the size of files fails the write, as a full disk does
    std::vector<std::string> files;
    for (int i = 1; i < argc; ++i)
        if (argv[i][0] != '-') files.emplace_back(argv[i]);
    std::unique_ptr<Host> desktop = MakeDesktopHost(argc, argv, std::move(files));
    if (!desktop) {
        std::fputs("Umbrane needs a desktop to show its window on, and there is none here.\n", stderr);
        return 1;
    }
    gShowWelcome = argc == 1; // never in the way of a file
    const int result = RunUmbrane(std::move(desktop));
    SetHost(nullptr); // while the libraries that it stands on are still there
    return result;
}
