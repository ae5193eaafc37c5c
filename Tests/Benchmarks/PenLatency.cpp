// From a pen sample to its paint on the screen: the whole program in real time, a pen that sends 200 samples a second,
// all palettes and a picture of three layers. Each sample's own paint is looked for on the screen, just inside the
// leading edge of its dab.
#include "Platform/Host/Memory.h"
#include "Platform/Windows/Windows.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/Colour/ColourState.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/StartUp.h"
#include "Tests/Benchmarks/AllPalettes.h"
#include "Tests/Benchmarks/OwnProcess.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>
#include <thread>

namespace {

constexpr double kSampleTime = 1 / 200.0;
constexpr double kSpeed = 2400; // pixels of the screen a second
constexpr double kEdge = 6;     // pixels inside the dab: farther than dabs lie apart, nearer than the last sample
constexpr float kRadius = 20;
constexpr int kSamples = 1000;

double Now() { return SecondsSinceStart(); }

struct Sample {
    double time = 0, x = 0, y = 0;
    std::array<size_t, 3> edge = {}; // pixels of the screen; the brush's outline may hide one
    double shown = 0;                // seconds from its time; 0: not yet
};

// A spiral that never meets itself, as a hand draws it: the pressure sways.
class Hand : public MemoryHost {
public:
    Hand(int percent, std::vector<double>& delays) : MemoryHost(1440, 900), percent(percent), delays(delays) {}

    ::ClockSource* Clock() override { return nullptr; }

    std::optional<HostInput> Next(double seconds) override {
        if (std::optional<HostInput> waiting = MemoryHost::Next(0)) return waiting;
        if (samples.empty()) {
            // Preparing waits for events too.
            if (seconds > 0 && !std::exchange(preparing, true)) Prepare();
            if (samples.empty()) return {};
        }
        const double now = Now();
        const double due = next < samples.size() ? samples[next].time : now + 1;
        if (due > now) std::this_thread::sleep_for(std::chrono::duration<double>(std::min(seconds, due - now)));
        if (next == samples.size()) {
            if (Now() - samples.back().time > 0.2) Finish();
            return {};
        }
        if (due > Now()) return {};
        HostInput input = Pen(samples[next]);
        input.kind = next == 0                    ? HostInput::Kind::pointerDown
                     : next == samples.size() - 1 ? HostInput::Kind::pointerUp
                                                  : HostInput::Kind::pointerMove;
        ++next;
        return input;
    }

    void Show(const uint32_t* pixels, int stride, std::span<const HostRect> changed) override {
        MemoryHost::Show(pixels, stride, changed);
        const double now = Now();
        for (size_t i = first_hidden; i < next; ++i) {
            Sample& s = samples[i];
            if (s.shown == 0 && std::ranges::any_of(s.edge, [this](size_t at) { return IsPaint(Picture()[at]); }))
                s.shown = now - s.time;
        }
        while (first_hidden < next && samples[first_hidden].shown > 0)
            ++first_hidden;
    }

private:
    // Red, where paper and outline are grey.
    static bool IsPaint(uint32_t pixel) { return (pixel >> 16 & 0xFF) > (pixel & 0xFF) + 0x20; }

    HostInput Pen(const Sample& s) const {
        HostInput input;
        input.time = s.time;
        input.x = s.x;
        input.y = s.y;
        input.button = 1;
        input.pen =
            HostPen{.id = 7, .capabilities = 0x400, .pressure = 0.6 + 0.25 * std::sin(static_cast<double>(next) / 12)};
        return input;
    }

    void Prepare() {
        new_file(3000, 2000, 300, 1, 1, 1, 0xFFFFFF, 0, nullptr);
        for (int i = 0; i < 3; ++i)
            do_new_floater(false, false, 0xC0F0F0FF); // three quarters clear
        zoom_window(percent * kFixedOne / 100, UmbrEditArea::GetCurrent(), nullptr);
        select_category("Pens", false);
        select_variant("Pens", "Ink Pen", false);
        bdef.radius = kRadius;
        bdef.min_radius_fraction = 1;
        build_current_variant(false);
        set_fg_bg_colors(0xC02020, 0xFFFFFF);
        ShowAllPalettes();

        const double turn = 2.5 * kRadius * percent / 100 / (2 * std::numbers::pi),
                     edge = kRadius * percent / 100 - kEdge;
        double angle = 8 * std::numbers::pi;
        const double start = Now() + 0.5;
        for (int i = 0; i < kSamples; ++i) {
            const double r = turn * angle;
            Sample s{start + i * kSampleTime, 700 + r * std::cos(angle), 450 + r * std::sin(angle)};
            for (size_t k = 0; k < s.edge.size(); ++k) {
                const double ahead = angle + 0.15 * (static_cast<double>(k) - 1);
                const auto x = static_cast<size_t>(s.x - edge * std::sin(ahead) + 0.5);
                s.edge[k] = static_cast<size_t>(s.y + edge * std::cos(ahead) + 0.5) * static_cast<size_t>(Width()) + x;
            }
            if (s.y < 100 || s.y > 800) break;
            samples.push_back(s);
            angle += kSpeed * kSampleTime / r;
        }
    }

    void Finish() {
        // The edge of the last ones lies beyond the stroke's end.
        for (size_t i = 0; i + 2 < samples.size(); ++i)
            delays.push_back(samples[i].shown);
        for (canvas* doc : buffers)
            doc->dirty = false;
        gDoneUmbrane = true;
    }

    const int percent;
    std::vector<double>& delays;
    std::vector<Sample> samples;
    bool preparing = false;
    size_t next = 0, first_hidden = 0;
};

void SampleToScreen(benchmark::State& state) {
    std::vector<double> delays;
    for (auto _ : state)
        delays = InOwnProcess([&](std::vector<double>& found) {
            RunUmbrane(std::make_unique<Hand>(static_cast<int>(state.range(0)), found));
        });
    std::ranges::sort(delays);
    if (delays.empty() || delays.front() == 0) {
        state.SkipWithError("some samples left no paint");
        return;
    }
    state.counters["samples"] = static_cast<double>(delays.size());
    state.counters["median_ms"] = delays[delays.size() / 2] * 1000;
    state.counters["p99_ms"] = delays[delays.size() * 99 / 100] * 1000;
    state.counters["worst_ms"] = delays.back() * 1000;
}
BENCHMARK(SampleToScreen)->Arg(33)->Arg(100)->ArgName("zoom")->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
