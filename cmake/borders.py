#!/usr/bin/env python3
"""Holds the borders between the rooms of src/, and what companions may see of them.

    cmake/borders.py TOP_FOLDER [STAMP]

A room is a folder in src/, and includes only headers of its own and of the rooms that it names here. These stand above it in
the table, so there is no circle. A new folder needs a row.

What a room asks of a higher one is declared in a header of its own, such as objmgr/upper_layers.h. A source that declares an
exported function by hand would pass a border unseen, and nobody would notice when its parameters change.
"""

import pathlib
import re
import sys

rooms = {
    'resources': [],
    'platform': ['resources'],
    'toolkit': ['platform'],
    'foundation': ['platform', 'toolkit'],
    'objmgr': ['platform', 'toolkit', 'foundation'],
    'engine': ['platform', 'toolkit', 'foundation', 'objmgr'],
    'sessions': ['platform', 'toolkit', 'foundation', 'objmgr', 'engine'],
    'development': ['platform', 'toolkit', 'foundation', 'objmgr', 'engine', 'sessions'],
    'sysfunc': ['platform', 'toolkit', 'foundation', 'objmgr', 'engine', 'sessions'],
    'reflection': ['foundation', 'objmgr', 'engine', 'sessions'],
    'debug': ['platform', 'foundation', 'objmgr', 'engine', 'sessions', 'reflection'],
    'native': ['platform', 'foundation', 'objmgr', 'engine', 'sessions', 'reflection'],
    'distrib': ['platform', 'foundation', 'objmgr', 'engine', 'sessions'],
    'appserver': ['platform', 'foundation', 'objmgr', 'engine', 'sessions', 'distrib'],
    'database': ['platform', 'toolkit', 'foundation', 'objmgr', 'engine', 'sessions'],
    'controls': ['platform', 'toolkit', 'foundation', 'objmgr'],
    'ole': ['platform', 'toolkit', 'foundation', 'objmgr', 'engine', 'sessions', 'native', 'controls'],
    'window': ['platform', 'toolkit', 'foundation', 'objmgr', 'engine', 'sessions', 'sysfunc', 'database', 'controls', 'ole', 'distrib'],
}

# Companions call the run time's exported functions, whose headers these rooms have.
companions = {
    'compiler': ['platform', 'toolkit', 'foundation', 'objmgr', 'engine', 'sessions', 'development', 'database', 'ole'],
    'corvane': ['platform', 'foundation', 'objmgr', 'appserver'],
    'display': ['toolkit'],
    'documents': ['platform', 'toolkit', 'ole'],
    'driver-odbc': ['platform', 'foundation', 'objmgr', 'database', 'appserver'],
    'driver-trace': ['database'],
    'mail': ['platform', 'toolkit'],
    'office': ['platform', 'foundation', 'ole'],
    'presentation': ['platform', 'toolkit', 'foundation', 'objmgr', 'engine', 'database', 'controls', 'ole', 'window'],
    'richtext': ['platform', 'toolkit', 'foundation', 'objmgr', 'controls', 'window'],
    'web': ['platform', 'distrib'],
}

# Within a companion: a folder, and the one that uses it.
used_by = {'presentation/view': 'control'}

include = re.compile(r'^\s*#\s*include\s+"([^"/]+)/[^"]+"', re.MULTILINE)
declared_by_hand = re.compile(r'^KZ_API\b(?! __attribute__)[^;{]*?\b(\w+)\([^;{]*;', re.MULTILINE)   # an alias is a definition
faults = []


def check(folder, table, own_declarations):
    """What the rooms of a folder include and declare. A companion may declare a function that it defines in the same file."""
    for path in sorted(folder.rglob('*.*')):
        room = path.relative_to(folder).parts[0]
        if room not in table:
            faults.append(f'{path}: cmake/borders.py has no row for the folder {room}')
            continue
        text = path.read_text(errors='replace')   # some are pictures
        found = [(match, f'{room} may not include {match[1]}') for match in include.finditer(text)
                 if match[1] in rooms and match[1] not in (room, *table[room])]
        if path.suffix == '.cpp':
            found += [(match, 'an exported function is declared in a header') for match in declared_by_hand.finditer(text)
                      if not (own_declarations and re.search(rf'\b{match[1]}\([^;{{]*\{{', text))]
        faults.extend(f'{path}:{text.count(chr(10), 0, match.start()) + 1}: {fault} (cmake/borders.py)' for match, fault in found)


for index, (room, below) in enumerate(rooms.items()):
    if unordered := set(below) - set(list(rooms)[:index]):
        faults.append(f'cmake/borders.py: {", ".join(unordered)} must stand above {room}')
top = pathlib.Path(sys.argv[1])
check(top / 'src', rooms, own_declarations=False)
check(top / 'companions', companions, own_declarations=True)
for folder, user in used_by.items():
    faults += [f'{path}: {folder} may not include {user} (cmake/borders.py)' for path in (top / 'companions' / folder).iterdir()
               if f'#include "{user}/' in path.read_text()]
if faults:
    sys.exit('\n'.join(faults))
if len(sys.argv) > 2:
    pathlib.Path(sys.argv[2]).touch()
