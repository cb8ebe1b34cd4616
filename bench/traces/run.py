#!/usr/bin/env python3
"""What a trace costs, beside Python's: `fib` with its calls recorded, into a file, beside cProfile; and a loop with its lines
recorded beside a line tracer that does nothing.

    bench/traces/run.py [KZ]

Both tell how long a call or a line takes with all that is done for it. Below 1 the system is faster. The last figure tells how
true a profile is: an application works equally long in a script's loop and in a C function, and this is what the loop gets."""
import pathlib
import subprocess
import sys
import tempfile

RUNS, NUMBER, ROUNDS = 7, 27, 1000000
root = pathlib.Path(__file__).resolve().parent.parent.parent
kz = pathlib.Path(sys.argv[1]).resolve() if len(sys.argv) > 1 else root / 'build/release/bin/kz'

MAIN = f'''global type cost from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
   function long usleep (long microseconds) library "libc.so.6"
   function long clock () library "libc.so.6"
end prototypes
public function long Fib (long n)
   if n < 2 then return n
   return Fib(n - 1) + Fib(n - 2)
end function
public function long Loop (long count)
   long i = 0, sum
   while i < count
      sum += i
      i += 1
   end while
   return sum
end function
public subroutine Halves ()
   long begun = CPU()
   Loop(400000000)
   usleep((CPU() - begun) * 1000)
end subroutine
public subroutine Begin (integer kind)
   OpenTrace("cost.trace", TimerClock)
   EnableEventTrace(kind)
   BeginTrace("")
end subroutine
event long Open (string commandline)
   long begun, i
   Profiling model
   ProfileRoutine routines[]
   begun = clock()
   Begin(1)
   Fib({NUMBER})
   CloseTrace()
   puts(String(clock() - begun))
   begun = clock()
   Begin(2)
   Loop({ROUNDS})
   CloseTrace()
   puts(String(clock() - begun))
   Begin(1)
   Halves()
   CloseTrace()
   model = create Profiling
   model.SetTraceFileName("cost.trace")
   model.BuildModel()
   model.RoutineList(routines)
   for i = 1 to UpperBound(routines)
      if routines[i].GetName() = "loop(long) long" then puts(String(routines[i].GetPercentSelfTime()))
   end for
   return 0
end event
'''
PYTHON = f'''import cProfile, sys, time
def fib(n):
    if n < 2: return n
    return fib(n - 1) + fib(n - 2)
def loop(count):
    i = sum = 0
    while i < count:
        sum += i
        i += 1
    return sum
def trace(frame, event, argument):
    return trace
begun = time.process_time()
cProfile.Profile().runcall(fib, {NUMBER})
print((time.process_time() - begun) * 1e6)
begun = time.process_time()
sys.settrace(trace)
loop({ROUNDS})
sys.settrace(None)
print((time.process_time() - begun) * 1e6)
'''


def calls(number):
    return 1 if number < 2 else 1 + calls(number - 1) + calls(number - 2)


with tempfile.TemporaryDirectory() as folder:
    pathlib.Path(folder, 'cost.sra').write_text(MAIN)
    found = {'this': [], 'python': []}
    for _ in range(RUNS):
        for name, command in ('this', [kz, 'run', folder]), ('python', [sys.executable, '-c', PYTHON]):
            output = subprocess.run(command, check=True, stdout=subprocess.PIPE, text=True).stdout
            found[name].append([float(line) for line in output.split()])
    for index, (what, count) in enumerate({'call': calls(NUMBER), 'line': 3 * ROUNDS}.items()):
        ours, rival = (min(run[index] for run in found[name]) * 1000 / count for name in found)
        print(f'{ours:.0f} ns a {what}, {ours / rival:.2f} of Python')
    print(f"{sorted(run[2] for run in found['this'])[RUNS // 2]:.0f} % for half of the time")
