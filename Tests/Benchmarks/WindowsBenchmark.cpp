// What every redraw and every pen sample pays: a peek at the queue, and composing what changed on a large screen.
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Host/Memory.h"
#include "Platform/Windows/Windows.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int kWidth = 3840, kHeight = 2160;

// The machine's clock, as on a real desktop.
class LargeScreen : public MemoryHost {
public:
    LargeScreen() : MemoryHost(kWidth, kHeight) {}
    ::ClockSource* Clock() override { return nullptr; }
};

WindowRef Document() {
    static const WindowRef window = [] {
        SetHost(std::make_unique<LargeScreen>());
        const Rect content{60, 20, kHeight - 20, kWidth - 20}, panel{60, kWidth - 400, kHeight - 60, kWidth - 40};
        WindowRef document = nullptr, palette = nullptr;
        CreateNewWindow(kDocumentWindowClass, 0, &content, &document);
        CreateNewWindow(kFloatingWindowClass, 0, &panel, &palette);
        ShowWindow(document);
        ShowWindow(palette);
        PresentScreen();
        return document;
    }();
    return window;
}

void PeekForInput(benchmark::State& state) {
    Document();
    EventRecord event;
    for (auto _ : state)
        benchmark::DoNotOptimize(EventAvail(mDownMask | keyDownMask, &event));
}
BENCHMARK(PeekForInput);

// A square of this side has changed in the document.
void ComposeChange(benchmark::State& state) {
    const CGrafPtr port = GetWindowPort(Document());
    const auto side = static_cast<int16_t>(state.range(0));
    for (auto _ : state) {
        AddPortDamage(port, {100, 100, static_cast<int16_t>(100 + side), static_cast<int16_t>(100 + side)});
        PresentScreen();
    }
    state.SetItemsProcessed(state.iterations() * side * side);
}
BENCHMARK(ComposeChange)->Arg(16)->Arg(128)->Arg(1024);

void ComposeEverything(benchmark::State& state) {
    const WindowRef document = Document();
    for (auto _ : state) {
        ShowHide(document, false);
        ShowHide(document, true);
        PresentScreen();
    }
}
BENCHMARK(ComposeEverything)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
