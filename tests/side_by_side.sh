#!/bin/bash
# run and bench at once, with stand-ins for cmake, ninja and the programs: one builds after the other, also into a folder that is
# configured anew, and the game that runs meanwhile (until bench has started) keeps nobody waiting. Before that, a package is
# installed while another apt-get is at work.
home=$PWD
cd "$(mktemp -d)" && trap 'rm -rf "$PWD"' EXIT || exit 1
mkdir bin build tools
cp "$home"/{run,bench} . && cp "$home/tools/build.sh" tools && echo thing >packages.txt
touch build/build.ninja && echo other >build/options

stand_in() { { echo '#!/bin/bash'; cat; } >"$1" && chmod +x "$1"; }
stand_in bin/cmake <<<'mkdir -p build && cp bin/game build/snake && cp bin/bench build/benchmarks && touch build/build.ninja'
stand_in bin/ninja <<<'mkdir busy || exit 1; sleep 0.5; rmdir busy'
stand_in bin/game <<<'until [ -e measured ]; do sleep 0.1; done'
stand_in bin/bench <<<'touch measured'
stand_in bin/sudo <<<'exec "$@"'
stand_in bin/dpkg-query <<<'cat installed'
stand_in bin/apt-get <<<'[ ! -s errors ] || { head -n 1 errors; sed -i 1d errors; exit 100; }
[[ $* != *" install "* ]] || echo "ii  thing" >installed'
export PATH=$PWD/bin:$PATH

# install ERROR...: what apt-get answers before it does its work
install() { printf 'E: %s\n' "$@" >errors && timeout 60 bash -c '. tools/build.sh && install_packages'; }
held=". It is held by process 1 (apt-get)"
! install "No network" "Unable to locate package thing" 2>/dev/null || exit 1
install "Could not get lock /var/lib/apt/lists/lock$held" "Could not get lock /var/cache/apt/archives/lock$held" \
    "Problem renaming the file pkgcache.bin.x to pkgcache.bin - rename (2: No such file or directory)" || exit 1

timeout 60 ./run & sleep 0.2
timeout 60 ./bench && wait $!
