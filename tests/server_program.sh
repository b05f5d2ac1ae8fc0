#!/bin/bash
# The server as a program of its own: it says where it is, ends when it is told to, and leaves one whole file that the next one takes.
server=$1
cd "$(mktemp -d)" && trap 'rm -rf "$PWD"' EXIT || exit 1
! "$server" --port none 2>/dev/null || exit 1

for signal in TERM INT; do
    for try in 1 2 3 4 5; do # another program may have the port
        : >said # or the words of the one before are read
        "$server" --port $((20000 + RANDOM % 10000)) --accounts "$PWD/accounts.db" >said 2>&1 & pid=$!
        until grep -q "accounts are in" said || ! kill -0 $pid 2>/dev/null; do sleep 0.05; done
        kill -$signal $pid 2>/dev/null && break
    done
    wait $pid && [ -s accounts.db ] && [ ! -e accounts.db-wal ] || { cat said; ls; exit 1; }
done
