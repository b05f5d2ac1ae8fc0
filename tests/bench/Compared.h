#pragma once
// A figure beside its raw counterpart, both taken in turns, so that their ratio holds on any machine.

#include <benchmark/benchmark.h>

#include <chrono>

inline double seconds(const auto& work) {
    auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The benchmark's time is that of `ours`, "frame_%" its share of a frame at 60 Hz; "raw" is that of the counterpart,
// "times" how many of it ours takes.
inline void compare(benchmark::State& state, const auto& ours, const auto& raw) {
    double sumOurs = 0, sumRaw = 0;
    for (auto _ : state) {
        double taken = seconds(ours);
        sumOurs += taken;
        sumRaw += seconds(raw);
        state.SetIterationTime(taken);
    }
    constexpr double kFrame = 1.0 / 60;
    state.counters["frame_%"] = sumOurs / double(state.iterations()) / kFrame * 100;
    state.counters["raw_ms"] = sumRaw * 1000 / double(state.iterations());
    state.counters["times"] = sumOurs / sumRaw;
}
