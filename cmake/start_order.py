#!/usr/bin/env python3
"""Writes cmake/start_order.ld: the functions that small programs run, so that they share few pages of the library.

    cmake/start_order.py FOLDER_OF_PROGRAMS APPLICATION_FOLDER ...

Runs each application with a copy of `kz`, which has the library's code in itself, and in which every function begins with a
breakpoint. The first call of each tells its name and takes the breakpoint away. What most applications run comes first, in
the order of the first one; what a quarter of them runs is mapped at the start (src/platform/place.cpp). The list may grow old:
a function that is new, or has another name, only lies farther away.
"""

import collections
import ctypes
import os
import pathlib
import shutil
import signal
import subprocess
import sys
import tempfile

trace_me, read_code, write_code, go_on, read_registers, write_registers = 0, 1, 4, 7, 12, 13
instruction_pointer, register_count = 16, 27
breakpoint_code = 0xCC

ptrace = ctypes.CDLL(None, use_errno=True).ptrace
ptrace.restype = ctypes.c_long
ptrace.argtypes = [ctypes.c_long, ctypes.c_long, ctypes.c_void_p, ctypes.c_void_p]


def functions(program):
    """The names at each address: constructors have several, and one of them names the section."""
    found = {}
    for line in subprocess.check_output(['nm', '--defined-only', program], text=True).splitlines():
        address, kind, name = line.split(maxsplit=2)
        if kind in 'tTwW' and '.cold' not in name and name not in ('start_code_end', 'data_start'):
            found.setdefault(int(address, 16), []).append(name)
    return found


def calls(command, code, known):
    """The functions in the order of their first calls."""
    child = os.fork()
    if child == 0:
        ptrace(trace_me, 0, None, None)
        os.execv(command[0], command)
    registers = (ctypes.c_ulong * register_count)()
    seen = []
    os.waitpid(child, 0)   # the program is there
    status = received = 0
    while True:
        ptrace(go_on, child, None, received)
        status = os.waitpid(child, 0)[1]
        if not os.WIFSTOPPED(status):
            return seen
        received = os.WSTOPSIG(status)
        ptrace(read_registers, child, None, registers)
        address = registers[instruction_pointer] - 1
        if received != signal.SIGTRAP or address not in known:
            continue
        received = 0
        seen += known[address]
        word = ptrace(read_code, child, address, None) & ~0xFF
        ptrace(write_code, child, address, word | code[address])
        registers[instruction_pointer] = address
        ptrace(write_registers, child, None, registers)


programs, applications = pathlib.Path(sys.argv[1]), sys.argv[2:]
for application in applications:
    subprocess.run([programs / 'kz', 'run', application], check=True, stdout=subprocess.DEVNULL)   # compiles it
known = functions(programs / 'kz')
program_begin = 0x50000000   # its code lies in the file as it does from there on
with tempfile.TemporaryDirectory() as folder:
    for name in ('kz', 'kz-commands', 'rari80.dll', 'rodod80.dll'):
        shutil.copy2(programs / name, folder)
    code = {}
    with open(f'{folder}/kz', 'r+b') as file:
        for address in known:
            file.seek(address - program_begin)
            code[address] = file.read(1)[0]
            file.seek(address - program_begin)
            file.write(bytes([breakpoint_code]))
    users = collections.Counter()
    for application in applications:
        users.update(dict.fromkeys(calls([f'{folder}/kz', 'run', application], code, known), 1))


def sections(names):
    return ''.join(f'        *(.text.{name})\n' for name in names)


by_use = sorted(users, key=lambda name: -users[name])   # equal ones stay as they were first called
common = [name for name in by_use if users[name] * 4 >= len(applications)]
(pathlib.Path(__file__).parent / 'start_order.ld').write_text(f'''/* Made by start_order.py: what every program runs. */
SECTIONS
{{
    .text.start :
    {{
        *crt1.o(.text) *crtbegin*.o(.text) *libc_nonshared.a:*(.text) *(.text.startup .text.startup.*)
{sections(common)}        HIDDEN(start_code_end = .);
{sections(by_use[len(common):])}    }}
}}
INSERT BEFORE .text;
''')
