#!/bin/bash
# Tests tools/build.sh with fake versions of cmake, ninja, apt-get and the game. First, it installs a package while another apt-get
# is running. Then it starts ./run and ./bench at once: they must build one after the other, even if the folder is configured again,
# and ./bench must not wait for the game to end.
home=$PWD
cd "$(mktemp -d)" && trap 'rm -rf "$PWD"' EXIT || exit 1
mkdir bin build tools
cp "$home"/{run,bench} . && cp "$home/tools/build.sh" tools && echo thing >packages.txt
touch build/build.ninja && echo other >build/options

fake() { { echo '#!/bin/bash'; cat; } >"$1" && chmod +x "$1"; }
fake bin/cmake <<<'mkdir -p build && cp bin/game build/snake && cp bin/bench build/benchmarks && touch build/build.ninja'
fake bin/ninja <<<'mkdir busy || exit 1; sleep 0.5; rmdir busy'
fake bin/game <<<'until [ -e measured ]; do sleep 0.1; done'
fake bin/bench <<<'touch measured'
fake bin/sudo <<<'exec "$@"'
fake bin/dpkg-query <<<'cat installed'
fake bin/apt-get <<<'[ ! -s errors ] || { head -n 1 errors; sed -i 1d errors; exit 100; }
[[ $* != *" install "* ]] || echo "ii  thing" >installed'
export PATH=$PWD/bin:$PATH

# install ERROR...: installs a package. apt-get fails with these errors before it succeeds.
install() { printf 'E: %s\n' "$@" >errors && timeout 60 bash -c '. tools/build.sh && install_packages'; }
held=". It is held by process 1 (apt-get)"
! install "No network" "Unable to locate package thing" 2>/dev/null || exit 1
install "Could not get lock /var/lib/apt/lists/lock$held" "Could not get lock /var/cache/apt/archives/lock$held" \
    "Problem renaming the file pkgcache.bin.x to pkgcache.bin - rename (2: No such file or directory)" || exit 1

timeout 60 ./run & sleep 0.2
timeout 60 ./bench && wait $!
