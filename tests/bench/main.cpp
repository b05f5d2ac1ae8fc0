// ./bench: prints each figure beside its raw counterpart. docs/architecture.md says what they should be.

#include <benchmark/benchmark.h>

#include "tests/bench/FirstFrame.h"

int main(int count, char** words) {
    if (count > 1 && FirstFrame::isChild(words[1])) return FirstFrame::play(words[1]);
    benchmark::Initialize(&count, words);
    if (benchmark::ReportUnrecognizedArguments(count, words)) return 1;
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
