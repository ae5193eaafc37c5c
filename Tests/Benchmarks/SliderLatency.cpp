// How long a slider takes to follow the pointer: the whole program in real time with all palettes, while the thumb of
// the brush's size is dragged to and fro. A move has been followed when the program has drawn and asks for the next.
#include "Platform/Host/Memory.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Palettes/Controls/Sliders.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/StartUp.h"
#include "Tests/Benchmarks/AllPalettes.h"
#include "Tests/Benchmarks/OwnProcess.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdlib>

namespace {

constexpr int kMoves = 600;

// Sends one input whenever the program is ready to wait, and takes the time from sending it to the
// last picture shown before the next request.
class Hand : public MemoryHost {
public:
    explicit Hand(std::vector<double>& delays) : MemoryHost(1440, 900), delays(delays) {}

    ::ClockSource* Clock() override { return nullptr; }

    std::optional<HostInput> Next(double seconds) override {
        if (std::optional<HostInput> waiting = MemoryHost::Next(0)) return waiting;
        // A request without waiting means that the program still has work to do, so the last move
        // does not count as followed yet.
        if (seconds <= 0) return {};
        // The flag is set before Prepare runs, so calls to Next from within it do not prepare
        // again.
        if (!std::exchange(prepared, true)) Prepare();
        if (EmptyRect(&track)) return {};
        // Input 0 presses, 1 to 599 move and 600 releases; the request after that ends the
        // program.
        if (moves > kMoves) return gDoneUmbrane = true, std::nullopt;
        // moves is now the number of inputs sent. The press is left out, and so is a move after
        // which nothing was shown.
        if (moves > 1 && shown > sent) delays.push_back(shown - sent);

        const int travel = RectWidthOf(track) - 20;
        HostInput input;
        input.kind = moves == 0        ? HostInput::Kind::pointerDown
                     : moves == kMoves ? HostInput::Kind::pointerUp
                                       : HostInput::Kind::pointerMove;
        input.button = 1;
        // Runs to and fro between points 10 inside either end. With a travel of 100, input 0
        // stands at 100, input 100 at 0 and input 150 at 50 again. The track must be wider than
        // 20, or the remainder would have no valid divisor.
        input.x = track.left + 10 + std::abs(moves++ % (2 * travel) - travel);
        input.y = (track.top + track.bottom) / 2;
        input.time = sent = ::SecondsSinceStart();
        return input;
    }

    void Show(const uint32_t* pixels, int stride, std::span<const HostRect> changed) override {
        MemoryHost::Show(pixels, stride, changed);
        // Read after the base class has taken the pixels, so its work is part of the delay.
        shown = ::SecondsSinceStart();
    }

private:
    void Prepare() {
        new_file(3000, 2000, 300, 1, 1, 1, 0xFFFFFF, 0, nullptr);
        ShowAllPalettes();
        const slider_object& size = *get_slider_object(UpdateCategory::BrushSize);
        // Palettes may cover one another, and the pointer must meet this slider.
        palette_to_front(size.window());
        track = global_rect(size.window(), size.hit_rect);
    }

    std::vector<double>& delays;
    Rect track;
    bool prepared = false;
    int moves = 0;
    double sent = 0, shown = 0;
};

void PointerToThumb(benchmark::State& state) {
    std::vector<double> delays;
    for (auto _ : state)
        delays = InOwnProcess([](std::vector<double>& found) { RunUmbrane(std::make_unique<Hand>(found)); });
    // At most 599 delays can be found. Fewer than 300 count as failure, which also keeps the
    // indices below from an empty list.
    if (delays.size() < kMoves / 2) return state.SkipWithError("the slider did not follow");
    std::ranges::sort(delays);
    state.counters["moves"] = static_cast<double>(delays.size());
    // The delays are in seconds, hence the factor of 1000.
    state.counters["median_ms"] = delays[delays.size() / 2] * 1000;
    state.counters["p99_ms"] = delays[delays.size() * 99 / 100] * 1000;
}
BENCHMARK(PointerToThumb)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
