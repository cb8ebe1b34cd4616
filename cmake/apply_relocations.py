#!/usr/bin/env python3
"""Applies the relocations of a shared library that has an address of its own.

    apply_relocations.py LIBRARY

At every start the dynamic linker would write thousands of addresses into the library's tables, and each page that it
writes to becomes a copy for the process. Where the library lies is known, so its own addresses can stand in the file. Only
what refers to other libraries is left to the dynamic linker, and lies beside the names that it reads with it. The library
checks its place when it is loaded (src/platform/place.cpp).

The file is written in one go, also that of a program, which has none of these. So the system keeps it in large pieces of
memory, and can map what every program runs as one of them (cmake/places.ld).
"""

import pathlib
import struct
import sys

load_segment, dynamic_segment, thread_segment = 1, 2, 7
room_for_threads = 1536                                # that a program which loads the library later surely has
needed_library, name_table = 1, 5                      # of the dynamic section
table, table_size, relative_count = 7, 8, 0x6ffffff9
calls_table, calls_size = 23, 2                        # for functions of other libraries
relative = 8                                           # the kind of those that need only the library's address
entry_size = 24

library = pathlib.Path(sys.argv[1])
data = bytearray(library.read_bytes())
first, = struct.unpack_from('<Q', data, 32)
size, count = struct.unpack_from('<HH', data, 54)
segments = [struct.unpack_from('<IIQQQQ', data, first + i * size) for i in range(count)]


def place(address):
    return next(offset + address - begin for kind, _, offset, begin, _, length in segments
                if kind == load_segment and begin <= address < begin + length)


dynamic = next(offset for kind, _, offset, *_ in segments if kind == dynamic_segment)
values, needed = {}, []   # where the value of each entry lies; of each library that is loaded with this one, its name's place
while tag := struct.unpack_from('<Q', data, dynamic)[0]:
    values[tag] = dynamic + 8
    if tag == needed_library:
        needed.append(struct.unpack_from('<Q', data, dynamic + 8)[0])
    dynamic += 16
names = place(struct.unpack_from('<Q', data, values[name_table])[0])
if any(data.startswith(b'libm.so', names + name) for name in needed):
    library.unlink()
    sys.exit('A mathematical function is missing in src/platform/late/functions.def: every program would load libm.so')

for i in range(count):
    kind, *_, length, _ = struct.unpack_from('<IIQQQQQQ', data, first + i * size)
    if kind == thread_segment and length > room_for_threads:
        library.unlink()
        sys.exit(f'The variables of each thread take {length} bytes, and programs that load the library later have room for '
                 f'{room_for_threads}. Make the last `thread_local` a pointer')

begin, length, applied = (struct.unpack_from('<Q', data, values[tag])[0] if tag in values else 0
                          for tag in (table, table_size, relative_count))
for i in range(applied):   # they come first
    address, kind, addend = struct.unpack_from('<QQQ', data, place(begin) + i * entry_size)
    assert kind == relative
    struct.pack_into('<Q', data, place(address), addend)
calls, size_of_calls = (struct.unpack_from('<Q', data, values[tag])[0] for tag in (calls_table, calls_size))
left = data[place(begin) + applied * entry_size:place(begin) + length]
both = left + data[place(calls):place(calls) + size_of_calls]
data[place(begin):place(begin) + len(both)] = both
for tag, value in {table_size: len(left), relative_count: 0, calls_table: begin + len(left)}.items():
    if tag in values:
        struct.pack_into('<Q', data, values[tag], value)
library.write_bytes(data)
