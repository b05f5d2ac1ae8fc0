// Runs the benchmarks (./bench). Most compare our code with a simple reference, so that their results mean something on
// any computer. These limits should hold:
//
// - Drawing 5,000 moving sprites through the scene graph takes at most 1.15 times as long as passing the same quads
// directly to SDL.
// - A tick and the recording of a frame with 500 nodes and 60 running animations take less than 5 % of a frame at 60
// Hz.
// - The largest layout opens within one such frame. A screen whose pictures have never been drawn opens within two (33
// ms).
// - Pictures take at most 96 MB, besides those on the screen.
// - Scrolling a table of 10,000 rows costs no more than drawing the visible rows.
// - If 1,000 players log in, play, claim rewards and chat on one server, 99 % of the replies come within 0.1 s, even if
// 100,000 other accounts exist.

#include <benchmark/benchmark.h>

#include "tests/bench/FirstFrame.h"

int main(int count, char** arguments) {
    if (count > 1 && FirstFrame::isChild(arguments[1])) return FirstFrame::play(arguments[1]);
    benchmark::Initialize(&count, arguments);
    if (benchmark::ReportUnrecognizedArguments(count, arguments)) return 1;
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
