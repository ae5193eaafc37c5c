// What the hand waits for, in the whole program: the processor's time from an input until the program is at rest again
// and has shown the result. A key in a text of 500 characters; a step of a point's drag, and its release, among 200
// shapes.
#include "Platform/Host/Memory.h"
#include "Platform/Windows/Windows.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Shapes/PenTool.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/StartUp.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextTool.h"

#include <benchmark/benchmark.h>

#include <ctime>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

constexpr int kSteps = 120;
using Times = std::array<double, kSteps>; // milliseconds
using Inputs = std::vector<HostInput>;

// Stands in for the user. The program asks Next for input; once it has rested long enough, Hand
// first prepares the document, then on each later rest notes the time of the last step and plays
// the next.
class Hand : public MemoryHost {
public:
    Hand(Inputs (*prepare)(), Times& times) : MemoryHost(1440, 900), prepare(prepare), times(times) {}

    std::optional<HostInput> Next(double seconds) override {
        constexpr double kRest = 0.05;
        seconds = std::min(seconds, kRest);
        // Events that are already queued go first, so a step is over only when its consequences
        // have been handled.
        if (std::optional<HostInput> waiting = MemoryHost::Next(seconds)) return waiting;
        // Adds up the seconds the program was willing to wait: requests of 0.02 reach the limit at
        // the third, one of 0.05 or more at once.
        if ((rested += seconds) < kRest) return {};
        rested = 0;
        if (prepare) {
            // The pointer is cleared before the call, because preparing comes back into Next.
            // Those inner calls then find no function and no inputs, and return nothing.
            inputs = std::exchange(prepare, nullptr)();
        } else if (!inputs.empty()) { // preparing waits for events too
            // next has already moved on, so the finished step is next - 1. std::clock counts
            // processor time, which leaves out time spent asleep.
            if (next > 0) times[next - 1] = 1000.0 * static_cast<double>(std::clock() - given) / CLOCKS_PER_SEC;
            // The last time has been stored, so the process ends here without any clearing up; the
            // results survive in the memory shared with the parent.
            if (next == kSteps) _exit(0);
            Play(inputs[next++]);
            // Read after Play, so that handing over the input is not counted.
            given = std::clock();
        }
        return {};
    }

private:
    Inputs (*prepare)();
    Times& times;
    Inputs inputs;
    size_t next = 0;
    double rested = 0;
    std::clock_t given = 0;
};

Inputs KeysIntoLongText() {
    new_file(1000, 700, 72, 1, 1, 1, 0xFFFFFF, 0, nullptr);
    set_tool(ToolNumber::Text);
    text_cruiser* item = create_text_layer(canvas::main_buffer, fixed_pair(40 * kFixedOne, 60 * kFixedOne));
    for (int line = 0; line < 10; ++line)
        item->text->PasteInner("The quick brown fox jumps over the very lazy dog.\r");
    Inputs keys(kSteps);
    // A letter and a backspace alternate, so the text swings between 500 and 501 characters
    // instead of growing.
    for (int i = 0; i < kSteps; ++i) {
        keys[i].kind = HostInput::Kind::keyDown;
        keys[i].text = i % 2 ? "\b" : "W";
    }
    return keys;
}

// Ten drags of the corner of a rectangle that lies over 199 ovals.
Inputs DragsAmongShapes() {
    constexpr int kStepsOfDrag = 12, kStep = 8;
    new_file(1000, 700, 72, 1, 1, 1, 0xFFFFFF, 0, nullptr);
    set_tool(ToolNumber::ShapeSelection);
    // Ovals 140 wide and 110 high stand 45 and 64 apart, so they overlap: number 21 begins at (45,
    // 64).
    for (int i = 0; i < 199; ++i) {
        Rect oval{0, 0, 110, 140};
        OffsetRect(&oval, i % 20 * 45, i / 20 * 64);
        add_shape(kOvalShape, oval);
    }
    add_shape(kRectangleShape, {200, 300, 400, 600});
    Point at;
    // The rectangle's bottom right corner, from the picture's coordinates to the window's; adding
    // the content's origin below gives those of the host.
    canvas::main_buffer->_picture_fixed_to_window_point(fixed_pair(600 * kFixedOne, 400 * kFixedOne), &at);
    Rect content;
    GetWindowBounds(UmbrEditArea::GetCurrent()->GetWindow(), kWindowContentRgn, &content);
    Inputs inputs(kSteps);
    for (int i = 0; i < kSteps; ++i) {
        const int step = i % kStepsOfDrag;
        inputs[i].kind = step == 0                  ? HostInput::Kind::pointerDown
                         : step == kStepsOfDrag - 1 ? HostInput::Kind::pointerUp
                                                    : HostInput::Kind::pointerMove;
        // Ten moves of 8 carry the corner 80 to the right in one drag and 80 back in the next, so
        // each press finds the corner where the last release left it. Press and release themselves
        // do not move.
        if (inputs[i].kind == HostInput::Kind::pointerMove) at.h += i / kStepsOfDrag % 2 ? -kStep : kStep;
        inputs[i].x = content.left + at.h;
        inputs[i].y = content.top + at.v;
        inputs[i].button = 1;
    }
    return inputs;
}

// Each run is a process of its own: the program starts once in one.
void Steps(benchmark::State& state, Inputs (*prepare)()) {
    // Anonymous shared memory begins as zeros and stays common after fork, so the parent can read
    // what the child measured. A zero that is left marks a step that was not made.
    void* shared = mmap(nullptr, sizeof(Times), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    Times& times = *static_cast<Times*>(shared);
    for (auto _ : state) {
        // The child normally leaves from within Next; should the program return earlier, _exit
        // keeps the child from running on into the parent's benchmark loop.
        if (fork() == 0) _exit(RunUmbrane(std::make_unique<Hand>(prepare, times)));
        wait(nullptr);
    }
    std::ranges::sort(times);
    if (times.front() == 0) state.SkipWithError("not all steps were made");
    // With 120 sorted times these are numbers 60 and 114, counted from 0.
    state.counters["median_ms"] = times[kSteps / 2];
    state.counters["p95_ms"] = times[kSteps * 95 / 100];
    state.counters["worst_ms"] = times.back();
    munmap(shared, sizeof(Times));
}
BENCHMARK_CAPTURE(Steps, typing, KeysIntoLongText)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Steps, dragging, DragsAmongShapes)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
