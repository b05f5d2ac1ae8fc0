// ./bench: prints each figure beside its raw counterpart, so that it can be judged on any machine. What to keep:
//
// - 5,000 moving sprites through the node tree take at most 1.15 times the time of the same quads handed straight to SDL.
// - A tick and the recording of a frame with 500 nodes and 60 running animations take less than 5 % of a frame at 60 Hz.
// - The largest layout opens within one such frame, and a screen that was never shown within two, 33 ms.
// - Pictures take 96 MB at most, beyond those on show.
// - A table of 10,000 rows scrolls at the cost of the rows in view.
// - Of 1,000 players who log in, play, claim and chat on one server, 99 of 100 answers come within a tenth of a second,
//   also where 100,000 others have accounts.

#include <benchmark/benchmark.h>

#include "tests/bench/FirstFrame.h"

int main(int count, char** words) {
    if (count > 1 && FirstFrame::isChild(words[1])) return FirstFrame::play(words[1]);
    benchmark::Initialize(&count, words);
    if (benchmark::ReportUnrecognizedArguments(count, words)) return 1;
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
