#!/usr/bin/env bash
# run_cases.sh KZ APPLICATION ...: runs applications of this folder, one after the other, on a new database and compares what they print.
# That is SQLite, in a file, or the server that VELMORANDINE_SERVER tells (with_server.sh, with_mariadb.sh).
set -euo pipefail
kz=$1
shift
here=$(cd "$(dirname "$0")" && pwd)
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
file="Driver=SQLite3;Database=$folder/cases.db;StepAPI=1;FKSupport=1;JournalMode=WAL;BigInt=1;Timeout=5000"

export VELMORANDINE_HOME=$folder/settings
export ASAN_OPTIONS=quarantine_size_mb=4:${ASAN_OPTIONS:-}   # one looks at the memory that it takes
for application in "$@"; do
    cp -r "$here/$application" "$folder"
    "$kz" run "$folder/$application" "${VELMORANDINE_SERVER:-$file}" >"$folder/output" 2>&1 </dev/null || true
    diff "$folder/output" "$here/$application/expected.txt"
done
