// A screen for benchmarks that run in the whole program.
#pragma once

#include "Platform/Host/Memory.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Shell/EventLoop.h"

#include <benchmark/benchmark.h>

#include <utility>

// Measures when the program first waits for its user.
class Measuring : public MemoryHost {
public:
    Measuring() : MemoryHost(1920, 1080) {}
    ::ClockSource* Clock() override { return nullptr; }

    std::optional<HostInput> Next(double seconds) override {
        if (std::optional<HostInput> waiting = MemoryHost::Next(0)) return waiting;
        if (seconds <= 0 || std::exchange(begun, true)) return {};
        benchmark::RunSpecifiedBenchmarks();
        close_all_documents(false);
        gDoneUmbrane = true;
        return {};
    }

private:
    bool begun = false;
};
