#!/usr/bin/env bash
# remote_calls.sh KZ: a server and a client, two processes that use each other's objects.
set -euo pipefail
kz=$1
sources=$(dirname "$0")/remote_calls
folder=$(mktemp -d)
export VELMORANDINE_HOME=$folder/settings XDG_RUNTIME_DIR=$folder
cp -r "$sources" "$folder/remote_calls"
"$kz" run "$folder/remote_calls/server" >"$folder/served" 2>&1 </dev/null &
server=$!
trap 'kill $server 2>/dev/null || true; wait $server || true; rm -r "$folder"' EXIT
for ((i = 0; i < 200; ++i)); do
    "$kz" run "$folder/remote_calls/client" >"$folder/output" 2>&1 </dev/null || true
    grep -q '^refused 53' "$folder/output" || break   # it began before the server listened
    kill -0 $server
    sleep 0.1
done
diff "$folder/output" "$sources/client/expected.txt"
# Each call is traced, and who holds it.
traced=$folder/remote_calls/client/calls.log
grep -q '^DKZ48 .*, check(.*numArgs(2) SYNCHRONOUS' "$traced"
grep -q '^DKZ   AddRef  DKZ_MARSHALING(' "$traced"
