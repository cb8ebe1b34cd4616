#!/usr/bin/env python3
"""Compares this system with the languages on the machine.

    bench/programs/run.py [--rounds N] [--kz PATH] [PROGRAM ...]

Runs every program in each of them alternately, all on one processor, and prints the shortest time of a whole process
beside the others as ratios: 0.50 is half of their time. All must print the same lines, however they are spaced.
"""

import argparse
import os
import pathlib
import shutil
import subprocess
import sys
import time

here = pathlib.Path(__file__).resolve().parent
root = here.parent.parent

parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
parser.add_argument('programs', nargs='*', help='their names; all without any')
parser.add_argument('--rounds', type=int, default=5)
parser.add_argument('--kz', default=root / 'build/release/bin/kz', help='the tool that runs applications')
options = parser.parse_args()

# By language: its interpreter, and where it has a program. Some programs are not there in every language.
languages = {'this': lambda name: ([options.kz, 'run'], here / 'velmorandine' / name)}
if lua := shutil.which('lua5.4'):
    languages['lua5.4'] = lambda name: ([lua], here / 'lua' / f'{name}.lua')
if python := shutil.which('python3'):
    python = subprocess.check_output([python, '-c', 'import sys; print(sys.executable)'], text=True).strip()
    languages['python3'] = lambda name: ([python], here / 'python' / f'{name}.py')

os.sched_setaffinity(0, {max(os.sched_getaffinity(0))})


def run(command):
    begin = time.perf_counter()
    done = subprocess.run([str(part) for part in command], stdin=subprocess.DEVNULL, capture_output=True, text=True)
    elapsed = time.perf_counter() - begin
    if done.returncode:
        sys.exit(f'{command[0]} failed:\n{done.stderr}')
    return elapsed, [line.split() for line in done.stdout.splitlines()]


programs = options.programs or sorted(folder.name for folder in (here / 'velmorandine').iterdir())
others = [language for language in languages if language != 'this']
print('program'.ljust(12), 'ms'.rjust(8), *(language.rjust(8) for language in others))
wrong = False
for name in programs:
    commands = {language: [*tool, program] for language, find in languages.items()
                for tool, program in [find(name)] if program.exists()}
    run(commands['this'])   # compiles it
    best, lines = {}, {}
    turns = list(commands.items())
    for _ in range(options.rounds):
        turns.append(turns.pop(0))   # whoever comes after a long program finds the processor's caches cold
        for language, command in turns:
            elapsed, lines[language] = run(command)
            best[language] = min(elapsed, best.get(language, elapsed))
    ratios = [f"{best['this'] / best[language]:8.2f}" if language in best else ' ' * 8 for language in others]
    different = [language for language in lines if lines[language] != lines['this']]
    wrong = wrong or bool(different)
    print(name.ljust(12), f"{best['this'] * 1000:8.1f}", *ratios, *(f'  not the output of {one}' for one in different),
          flush=True)
sys.exit(wrong)
