#!/usr/bin/env bash
# outside_debugger.sh KZ: a program of others, which has only the public headers and the library, stops at a line of an
# application and prints what all variables hold there.
set -euo pipefail
bin=$(dirname "$1") sources=$(cd "$(dirname "$0")/../.." && pwd)
folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
export VELMORANDINE_HOME=$folder/settings
g++ -std=c++20 -Wall -Wextra -pedantic -Werror -I "$sources/include" "$sources/samples/native/stops.cpp" "$bin/rari80.dll" \
    -Wl,-rpath,"$bin" -o "$folder/stops"
cp -r "$sources/samples/bank" "$folder/bank"
"$1" build "$folder/bank" -o "$folder/built/bank" >"$folder/output"
cd "$folder/built"
../stops bank Account 41 bank.kzd accounts.kzd </dev/null >output 2>&1
diff <(head -14 output) - <<'END'
pay, line 41
   decimal amount = 30.5
   account receiver = an object
try, line 21
   account payer = an object
   decimal amount = 30.5
   account receiver = an object
   nomoney problem = none
open, line 40
   string commandline = ""
   account anna = an object
   account bert = an object
   creditaccount credit = an object

END
tail -1 output | grep -q "account is closed"
../stops bank Account 25 bank.kzd accounts.kzd </dev/null >output 2>&1 && exit 1
grep -q "has no statement on line 25" output
