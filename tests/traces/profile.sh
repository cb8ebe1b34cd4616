#!/usr/bin/env bash
# profile.sh KZ: the sample shows the slowest line of an application first, run from its sources or built.
set -euo pipefail
kz=$1
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
export VELMORANDINE_HOME=$folder/settings
cp -r "$(dirname "$0")/../../samples/profile" "$folder/profile"
mkdir "$folder/slow"
cat >"$folder/slow/Counter.sru" <<'END'
global type Counter from NonVisualObject
   long Total
end type

external prototypes
   function long usleep (long microseconds) library "libc.so.6"
end prototypes

public subroutine Work ()
   long i
   for i = 1 to 100
      Total += i
   end for
   usleep(50000)   // the slow line
   Total = 0
end subroutine
END
cat >"$folder/slow/slow.sra" <<'END'
global type slow from Application
   event long Open (string commandline)
end type

event long Open (string commandline)
   Counter counter
   OpenTrace("slow.trace", TimerClock)
   EnableEventTrace(2)
   BeginTrace("")
   counter = create Counter
   counter.Work()
   return 0
end event
END
check() {   # check FOLDER: which has the trace
    "$kz" run "$folder/profile" "$1/slow.trace" "$folder/slow" >"$folder/output"
    grep -A1 'hits  line$' "$folder/output" | grep -q 'counter:14  usleep(50000)   // the slow line$' || { cat "$folder/output"; exit 1; }
}
"$kz" run "$folder/slow"
check "$folder/slow"
"$kz" build "$folder/slow" -o "$folder/built/slow" >"$folder/output"
cd "$folder/built"
./slow.exe
check "$folder/built"
