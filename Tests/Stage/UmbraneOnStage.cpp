#include "Source/Shell/StartUp.h"
#include "Tests/Stage/Stage.h"

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fputs("usage: umbrane_on_stage SCENARIO\n", stderr);
        return 2;
    }
    return RunStage(argv[1], [](std::unique_ptr<Host> host) { return RunUmbrane(std::move(host)); });
}
