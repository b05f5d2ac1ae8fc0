#pragma once
// Measures our code and a simple reference in turns, so that their ratio is comparable between computers.

#include <benchmark/benchmark.h>

#include <chrono>

inline double seconds(const auto& fn) {
    auto start = std::chrono::steady_clock::now();
    fn();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Runs both functions in each iteration. The benchmark's time is that of `ours`. The counters show its share of a frame
// at 60 Hz ("frame_%"), the reference's time ("raw_ms"), and how many times longer ours takes ("ratio").
inline void compare(benchmark::State& state, const auto& ours, const auto& raw) {
    double oursSeconds = 0, rawSeconds = 0;
    for (auto _ : state) {
        double time = seconds(ours);
        oursSeconds += time;
        rawSeconds += seconds(raw);
        state.SetIterationTime(time);
    }
    constexpr double kFrameSeconds = 1.0 / 60;
    state.counters["frame_%"] = oursSeconds / double(state.iterations()) / kFrameSeconds * 100;
    state.counters["raw_ms"] = rawSeconds * 1000 / double(state.iterations());
    state.counters["ratio"] = oursSeconds / rawSeconds;
}
