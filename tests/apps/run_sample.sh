#!/usr/bin/env bash
# run_sample.sh KZ SAMPLE: runs a copy of the application, from its sources and as a built executable, and compares what
# each prints.
set -euo pipefail
kz=$1 sample=$2
folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
cp -r "$sample" "$folder/application"
rm -rf "$folder/application/build"
export VELMORANDINE_HOME=$folder/settings
export ASAN_OPTIONS=quarantine_size_mb=4:${ASAN_OPTIONS:-}   # some look at the memory that they take
"$kz" run "$folder/application" >"$folder/output" 2>&1 </dev/null
diff "$folder/output" "$sample/expected.txt"
"$kz" build "$folder/application" -o "$folder/built/program" >"$folder/output"
cd "$folder/application"
"$folder/built/program.exe" >"$folder/output" 2>&1 </dev/null
diff "$folder/output" "$sample/expected.txt"
