#include "Platform/Basics/FailedWrites.h"
#include "Platform/Host/Desktop.h"
#include "Platform/Host/Doorbell.h"
#include "Source/Shell/StartUp.h"
#include "Source/Shell/Welcome/WelcomeDialog.h"

namespace {

constexpr char kHelp[] =
    "Usage: umbrane [FILE...]\n"
    "Paints with oils, watercolour, ink and chalk. FILE is a picture to open; a program that runs\n"
    "already opens it.\n\n"
    "  --help      shows this\n"
    "  --version   shows the version\n";

// True when the start asked for nothing but a word on the program.
bool TellAboutProgram(std::string_view argument) {
    if (argument == "--version")
        std::puts("Umbrane " UMBRANE_VERSION);
    else if (argument == "--help" || argument == "-h")
        std::fputs(kHelp, stdout);
    else
        return false;
    return true;
}

} // namespace

int main(int argc, char** argv) {
    if (argc == 2 && TellAboutProgram(argv[1])) return 0;
    OutliveFailedWrites();
    std::vector<std::string> files;
    for (int i = 1; i < argc; ++i)
        if (argv[i][0] != '-') files.push_back(PathOfArgument(argv[i]));
    if (RingRunningProgram(files)) return 0;
    std::unique_ptr<Host> desktop = MakeDesktopHost(argc, argv, std::move(files));
    if (!desktop) {
        std::fputs("Umbrane needs a desktop with a screen of 16 bits or more, and there is none here.\n", stderr);
        return 1;
    }
    gShowWelcome = argc == 1; // never in the way of a file
    const int result = RunUmbrane(std::move(desktop));
    SetHost(nullptr); // while the libraries that it stands on are still there
    return result;
}
