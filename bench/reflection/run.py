#!/usr/bin/env python3
"""Asks 100 classes with 50 functions each for names, types and arguments, beside Python's `inspect`.

    bench/reflection/run.py [KZ]

Both programs ask in rounds. What a process needs for no round at all is left out. The ratio of the shortest times: below 1 the
system is faster."""
import os
import pathlib
import subprocess
import sys
import tempfile
import time

CLASSES, FUNCTIONS, ROUNDS, RUNS = 100, 50, 10, 7
root = pathlib.Path(__file__).resolve().parent.parent.parent
kz = pathlib.Path(sys.argv[1]).resolve() if len(sys.argv) > 1 else root / 'build/release/bin/kz'

MAIN = f'''global type ask from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes
event long Open (string commandline)
   long round, i, k, n, letters
   ClassDefinition c
   ScriptDefinition f
   VariableDefinition a
   for round = 1 to Long(commandline)
      for i = 1 to {CLASSES}
         c = FindClassDefinition("class" + String(i))
         for k = 1 to UpperBound(c.Routines)
            f = c.Routines[k]
            if not f.IsLocallyDefined then continue
            letters += Len(f.Name) + Len(f.ReturnType.Name)
            for n = 1 to UpperBound(f.Arguments)
               a = f.Arguments[n]
               letters += Len(a.Name) + Len(a.TypeInfo.Name)
            end for
         end for
      end for
   end for
   puts(String(letters))
   return 0
end event
'''
PYTHON = '''import inspect, sys
import classes
letters = 0
for _ in range(int(sys.argv[1])):
    for name, one in inspect.getmembers(classes, inspect.isclass):
        for name, function in inspect.getmembers(one, inspect.isfunction):
            signature = inspect.signature(function)
            letters += len(name) + len(signature.return_annotation.__name__)
            for argument in signature.parameters.values():
                if argument.name != "self":
                    letters += len(argument.name) + len(argument.annotation.__name__)
print(letters)
'''

with tempfile.TemporaryDirectory() as folder:
    os.environ['VELMORANDINE_HOME'] = folder + '/settings'
    here = pathlib.Path(folder, 'ask')
    here.mkdir()
    (here / 'ask.sra').write_text(MAIN)
    python = []
    for i in range(1, CLASSES + 1):
        functions = range(1, FUNCTIONS + 1)
        (here / f'class{i}.sru').write_text(f'global type class{i} from NonVisualObject\nend type\n' + ''.join(
            f'public function long f{k} (long first, string second)\n   return {k}\nend function\n' for k in functions))
        python.append(f'class class{i}:\n' + ''.join(
            f'    def f{k}(self, first: int, second: str) -> int:\n        return {k}\n' for k in functions))
    pathlib.Path(folder, 'classes.py').write_text(''.join(python))
    pathlib.Path(folder, 'ask.py').write_text(PYTHON)
    commands = {'this': [kz, 'run', here], 'python': [sys.executable, folder + '/ask.py']}
    best = {}
    for _ in range(RUNS):
        for name, command in commands.items():
            for rounds in 0, ROUNDS:
                begin = time.perf_counter()
                subprocess.run([*command, str(rounds)], check=True, stdout=subprocess.DEVNULL)
                best[name, rounds] = min(time.perf_counter() - begin, best.get((name, rounds), 1000))
    times = {name: (best[name, ROUNDS] - best[name, 0]) / ROUNDS for name in commands}
    print(f"{times['this'] * 1000:.1f} ms a round, {times['this'] / times['python']:.2f} of Python's inspect")
