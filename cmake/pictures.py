#!/usr/bin/env python3
"""Packs pictures into the resources: pictures.py OUT.cpp FILE ...

Each file is named by its number and lies in a folder that tells its kind: bitmaps/7.bmp, icons/7.ico, cursors/7.cur.
"""
import os
import sys

TYPES = {'bitmaps': 'bitmap_resource', 'icons': 'icon_resource', 'cursors': 'cursor_resource'}


def main(out, files):
    lines, rows = ['#include "platform/resources.h"'], []
    for index, file in enumerate(files):
        folder, name = os.path.split(file)
        number, kind = os.path.splitext(name)[0], TYPES.get(os.path.basename(folder))
        if not kind or not number.isdigit():
            sys.exit(f'{file}: error: neither bitmaps/N.bmp, icons/N.ico nor cursors/N.cur')
        label = f'picture_{index}_{os.path.basename(out).split(".")[0]}'
        lines += [f'asm(".section .rodata\\n.balign 4\\n{label}: .incbin \\"{file}\\"\\n.previous");',
                  f'extern "C" const std::byte {label}[];']
        rows.append(f'{{platform::{kind}, {number}, {{{label}, {os.path.getsize(file)}}}}},')
    lines += ['namespace {', 'const platform::Resource pictures[] = {', *rows, '};',
              'const platform::BinaryResource all_pictures{std::span(pictures)};', '}', '']
    open(out, 'w', encoding='utf-8').write('\n'.join(lines))


main(sys.argv[1], sys.argv[2:])
