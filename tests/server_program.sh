#!/bin/bash
# Tests the server program: it prints its address, stops at a signal, and leaves one complete file that the next server can use.
server=$1
cd "$(mktemp -d)" && trap 'rm -rf "$PWD"' EXIT || exit 1
! "$server" --port none 2>/dev/null || exit 1

for signal in TERM INT; do
    for try in 1 2 3 4 5; do # another program may use the port
        : >output # removes what the previous server has printed
        "$server" --port $((20000 + RANDOM % 10000)) --accounts "$PWD/accounts.db" >output 2>&1 & pid=$!
        until grep -q "accounts are in" output || ! kill -0 $pid 2>/dev/null; do sleep 0.05; done
        kill -$signal $pid 2>/dev/null && break
    done
    wait $pid && [ -s accounts.db ] && [ ! -e accounts.db-wal ] || { cat output; ls; exit 1; }
done
