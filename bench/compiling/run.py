#!/usr/bin/env python3
"""What compiling costs, and how that grows with an application.

    bench/compiling/run.py [KZ]

Applications of 200 and 2,000 classes, each of which uses another one, are compiled when all is new, after a change of one line in a
function, and after a class got one function more. Prints the shortest times of the processor in seconds, since others may be busy on the
machine."""
import os
import pathlib
import resource
import subprocess
import sys
import tempfile

RUNS = 3
root = pathlib.Path(__file__).resolve().parent.parent.parent
kz = pathlib.Path(sys.argv[1]).resolve() if len(sys.argv) > 1 else root / 'build/release/bin/kz'

APPLICATION = '''global type bench from Application
end type
event Open ()
   class1 first = create class1
   if first.Total(3) <> 12 then halt
end event
'''


def source(number, more=''):
    other = f'class{number + 1 if number % 10 else number - 9}'
    return f'''global type class{number} from NonVisualObject
   long Number = {number}
   string Name = "number {number}"
end type
function long Total (long count)
   {other} next = create {other}
   long i, sum = 0
   for i = 1 to count
      sum = sum + i * next.Number
   end for
   return sum
end function
{more}'''


def seconds(folder):
    before = resource.getrusage(resource.RUSAGE_CHILDREN)
    subprocess.run([kz, 'run', folder], check=True, stdin=subprocess.DEVNULL)
    after = resource.getrusage(resource.RUSAGE_CHILDREN)
    return after.ru_utime + after.ru_stime - before.ru_utime - before.ru_stime


with tempfile.TemporaryDirectory() as temporary:
    os.environ['VELMORANDINE_HOME'] = temporary + '/settings'
    print(f'{"classes":>7}{"all new":>10}{"one line":>10}{"one function":>14}')
    for count in 200, 2000:
        best = [float('inf')] * 3
        for run in range(RUNS):
            folder = pathlib.Path(temporary, f'{count}_{run}')
            folder.mkdir()
            (folder / 'bench.sra').write_text(APPLICATION)
            for number in range(1, count + 1):
                (folder / f'class{number}.sru').write_text(source(number))
            times = [seconds(folder)]
            middle = folder / f'class{count // 2}.sru'
            middle.write_text(source(count // 2).replace('sum = 0', 'sum = 1'))
            times.append(seconds(folder))
            middle.write_text(source(count // 2, 'function long More ()\n   return 1\nend function\n'))
            times.append(seconds(folder))
            best = [min(pair) for pair in zip(best, times)]
        print(f'{count:>7}{best[0]:>10.2f}{best[1]:>10.2f}{best[2]:>14.2f}')
