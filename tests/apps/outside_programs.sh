#!/usr/bin/env bash
# outside_programs.sh CMAKE BUILD_FOLDER: the samples in C++, built with nothing but an installed copy. A program stops at a line of
# an application and prints what all variables hold there, and a module has a function for scripts.
set -euo pipefail
sources=$(cd "$(dirname "$0")/../.." && pwd)
folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
export VELMORANDINE_HOME=$folder/settings
"$1" --install "$2" --prefix "$folder" >"$folder/output"
compile=(g++ -std=c++20 -Wall -Wextra -pedantic -Werror -I "$folder/include")
cp -r "$sources/samples/native" "$sources/samples/bank" "$folder"
cd "$folder"

"${compile[@]}" -shared -fPIC native/words.cpp bin/rari80.dll -o native/words/words.so
bin/kz run native/words >output 2>&1
diff output native/words/expected.txt

"${compile[@]}" -shared -fPIC "$sources/samples/calendar/calendar.cpp" bin/rari80.dll -o calendar.so   # docs/controls.md uses it

"${compile[@]}" native/stops.cpp bin/rari80.dll -Wl,-rpath,"$folder/bin" -o stops
bin/kz build bank -o built/bank >output
cd built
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
