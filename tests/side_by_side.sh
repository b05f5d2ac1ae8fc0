#!/bin/bash
# run and bench at once, with stand-ins for cmake, ninja and the programs: one builds after the other, also into a folder that is
# configured anew, and the game that runs meanwhile (until bench has started) keeps nobody waiting.
home=$PWD
cd "$(mktemp -d)" && trap 'rm -rf "$PWD"' EXIT || exit 1
mkdir bin build tools
cp "$home"/{run,bench} . && cp "$home/tools/build.sh" tools && touch packages.txt build/build.ninja && echo other >build/options

stand_in() { { echo '#!/bin/bash'; cat; } >"$1" && chmod +x "$1"; }
stand_in bin/cmake <<<'mkdir -p build && cp bin/game build/snake && cp bin/bench build/benchmarks && touch build/build.ninja'
stand_in bin/ninja <<<'mkdir busy || exit 1; sleep 0.5; rmdir busy'
stand_in bin/game <<<'until [ -e measured ]; do sleep 0.1; done'
stand_in bin/bench <<<'touch measured'
export PATH=$PWD/bin:$PATH

timeout 20 ./run & sleep 0.2
timeout 20 ./bench && wait $!
