#!/usr/bin/env python3
"""Lets the library link while some of its functions are not built yet.

placeholders.py OUT SOURCE_FOLDER OBJECT...: writes an assembly file with a placeholder for every function that is
called or exported by a header, but defined nowhere. Called, it names itself and ends the process.
"""
import pathlib
import re
import subprocess
import sys

out, sources, objects = sys.argv[1], sys.argv[2], sys.argv[3:]


def symbols(files, *options):
    lines = subprocess.run(['nm', '-P', *options, *files], capture_output=True, text=True).stdout.splitlines()
    return {line.split()[0].split('@')[0] for line in lines if ' ' in line and line.split()[1] != 'w'}


def library(name):
    return subprocess.run(['g++', '-print-file-name=' + name], capture_output=True, text=True).stdout.strip()


defined = symbols(objects, '--defined-only')
wanted = symbols(objects, '--undefined-only')
for header in pathlib.Path(sources).rglob('*.h'):
    text = re.sub(r'//.*', '', header.read_text(encoding='latin-1'))
    wanted |= set(re.findall(r'^KZ_API [^;{(]*?\b(\w+)\(', text, re.M))

given = symbols([library(name) for name in ('libstdc++.so.6', 'libc.so.6', 'libm.so.6', 'libgcc_s.so.1',
                                            'ld-linux-x86-64.so.2')], '-D', '--defined-only')
missing = sorted(name for name in wanted - defined - given
                 if not re.match(r'_GLOBAL_OFFSET|__dso_handle|__(a|t|ub|l)san|__sanitizer|_ITM|__gmon|__TMC|_DYNAMIC', name))

with open(out, 'w') as file:
    file.write('.text\n')
    for number, name in enumerate(missing):
        shown = subprocess.run(['c++filt', name], capture_output=True, text=True).stdout.strip() if name.startswith('_Z') else name
        file.write(f'.globl {name}\n.type {name}, @function\n{name}: lea text{number}(%rip), %rdi\n jmp notBuiltYet\n'
                   f'text{number}: .string "{shown}"\n')
    file.write('.section .note.GNU-stack,"",@progbits\n')
print(f'{len(missing)} functions are not built yet')
