#!/usr/bin/env python3
"""Holds the borders between the rooms of src/.

    cmake/borders.py SOURCE_FOLDER [STAMP]

A room is a folder in src/, and includes only headers of its own and of the rooms that it names here. These stand above it in
the table, so there is no circle. A new folder needs a row.

What a room asks of a higher one is declared in a header of its own, such as objmgr/upper_layers.h. A source that declares an
exported function by hand would pass a border unseen, and nobody would notice when its parameters change.
"""

import pathlib
import re
import sys

base = ['platform', 'foundation']
running = [*base, 'objmgr', 'engine', 'sessions', 'development']
rooms = {
    'resources': [],
    'platform': ['resources'],
    'foundation': ['platform'],
    'objmgr': base,
    'engine': [*base, 'objmgr'],
    'sessions': [*base, 'objmgr', 'engine'],
    'development': [*base, 'objmgr', 'engine', 'sessions'],
    'sysfunc': running,
    'debug': [*running, 'sysfunc'],
    'native': [*running, 'sysfunc', 'debug'],
    'appserver': running,
    'database': [*running, 'sysfunc'],
    'controls': [*running, 'sysfunc'],
    'window': [*running, 'sysfunc', 'debug', 'database', 'controls'],
}

source = pathlib.Path(sys.argv[1])
include = re.compile(r'^\s*#\s*include\s+"([^"/]+)/[^"]+"', re.MULTILINE)
declared_by_hand = re.compile(r'^KZ_API\b(?! __attribute__)[^;{]*;', re.MULTILINE)   # an alias is a definition
faults = []
for index, (room, below) in enumerate(rooms.items()):
    if unordered := set(below) - set(list(rooms)[:index]):
        faults.append(f'cmake/borders.py: {", ".join(unordered)} must stand above {room}')
for path in sorted(source.rglob('*.*')):
    room = path.relative_to(source).parts[0]
    if room not in rooms:
        faults.append(f'{path}: cmake/borders.py has no row for the folder {room}')
        continue
    text = path.read_text(errors='replace')   # some are pictures
    found = [(match, f'{room} may not include {match[1]}') for match in include.finditer(text)
             if match[1] in rooms and match[1] not in (room, *rooms[room])]
    if path.suffix == '.cpp':
        found += [(match, 'an exported function is declared in a header') for match in declared_by_hand.finditer(text)]
    faults += [f'{path}:{text.count(chr(10), 0, match.start()) + 1}: {fault} (cmake/borders.py)' for match, fault in found]
if faults:
    sys.exit('\n'.join(faults))
if len(sys.argv) > 2:
    pathlib.Path(sys.argv[2]).touch()
