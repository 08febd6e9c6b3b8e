#pragma once

#include "base/java_vm.h"

#include <benchmark/benchmark.h>

#include <chrono>

// The counter "ratio" is our time divided by that of the plain call on the same data. Both run once before the clock
// starts, so that neither pays for the first use of memory, files and caches.
template <typename Own, typename Plain>
void CompareWith(benchmark::State &state, Own own, Plain plain)
{
    using Clock = std::chrono::steady_clock;
    Clock::duration ownTime{}, plainTime{};
    own();
    plain();
    for (auto _ : state) {
        const auto start = Clock::now();
        own();
        const auto middle = Clock::now();
        plain();
        plainTime += Clock::now() - middle;
        ownTime += middle - start;
    }
    state.counters["ratio"] = double(ownTime.count()) / double(plainTime.count());
}

// The main function of benchmarks that need an application or Java. It works without a display.
template <typename Application>
int RunBenchmarks(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const Application application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    JavaVm::Destroy();
    return 0;
}
