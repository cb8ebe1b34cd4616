#!/usr/bin/env python3
"""Names functions that nobody calls: they were forgotten when their last caller went, or their first caller never came.

    uncalled.py TOP_FOLDER

A name counts as called wherever it stands but in a declaration or a definition, also in a table, in a macro, or as a text by which
a module is asked for it. So a function is overlooked while another one of its name is called, and none is blamed that has a caller.

Others call what is exported, what overrides a function of an interface, and what include/ declares. Tests count as callers of the
services of the platform and of what is seen, which stand there as a whole, and of what is there for tests. `uncalled.lst` names the rest.
"""
import pathlib
import re
import sys

sources = ['src', 'companions', 'tools', 'host', 'include', 'bench', 'classes', 'cmake']
called_by_tests = re.compile(r'src/(platform|toolkit)/|.*/testing')
no_types = {'return', 'else', 'case', 'throw', 'new', 'delete', 'co_return', 'goto', 'define', 'do'}
comment = re.compile(r'//[^\n]*|/\*.*?\*/|("(?:\\.|[^"\\\n])*")', re.DOTALL)
name = re.compile(r'\b[A-Za-z_]\w*')
qualification = re.compile(r'(?:\w+(?:<[^<>()]*>)?::)+$')
type_before = re.compile(r'(\w+|[\w>][*&]+|\w>+) $')


def code_in(path):
    return comment.sub(lambda found: found[1] or '', path.read_text(encoding='utf-8', errors='replace'))


def after_arguments(text, start):
    """What follows the closing parenthesis of the one at `start`"""
    depth = 0
    for i in range(start, len(text)):
        depth += {'(': 1, ')': -1}.get(text[i], 0)
        if depth == 0:
            return text[i + 1:i + 80].lstrip()
    return ''


def is_declared(text, found):
    """Whether a function's name has a type before it and a list of arguments behind it"""
    if text[found.end():found.end() + 1] != '(':
        return False
    before = text[max(0, found.start() - 100):found.start()]
    before = qualification.sub('', before)
    kind = type_before.search(before)
    return bool(kind) and kind[1] not in no_types


def main(top):
    called, called_in_tests, defined = set(), set(), {}
    for folder in [*sources, 'tests']:
        for path in sorted((top / folder).rglob('*')):
            if path.suffix not in ('.h', '.cpp', '.inc', '.def', '.S', '.txt', '.py', '.lst', '.ld') or path.parent.name == 'callers':
                continue
            text, where = code_in(path), path.relative_to(top).as_posix()
            for found in name.finditer(text):
                if path.suffix not in ('.h', '.cpp', '.inc') or not is_declared(text, found):
                    (called_in_tests if folder == 'tests' else called).add(found[0])
                    continue
                line = text[text.rfind('\n', 0, found.start()) + 1:found.start()]
                rest = after_arguments(text, found.end())
                if folder == 'tests' or not re.match(r'(const |noexcept |override |final )*\{', rest):
                    continue
                if 'KZ_API' in line or 'EXPORT' in line or re.match(r'[^{]*\b(override|final)\b', rest):
                    called.add(found[0])
                defined.setdefault(found[0], (where, text.count('\n', 0, found.start()) + 1))
            if path.suffix in ('.h', '.cpp'):
                called.update(re.findall(r'^KZ_API\b[^;{]*?\b(\w+)\(', text, re.MULTILINE))
                if folder == 'include':
                    called.update(re.findall(r'\b(\w+)\(', text))
                called.update(re.findall(r'virtual [^;(]*?\b(\w+)\(', text))
    listed = pathlib.Path(__file__).with_name('uncalled.lst')
    allowed = set(re.sub(r'//.*', '', listed.read_text(encoding='utf-8')).split()) if listed.exists() else set()
    faults = []
    for function, (where, line) in sorted(defined.items(), key=lambda item: item[1]):
        if function in called or (called_by_tests.match(where) and function in called_in_tests):
            if function in allowed:
                faults.append(f'{listed.name}: {function} has a caller now')
        elif function not in allowed:
            faults.append(f'{where}:{line}: nobody calls {function}')
    faults += [f'{listed.name}: there is no {function} any more' for function in sorted(allowed - defined.keys())]
    if faults:
        sys.exit('\n'.join(faults))


main(pathlib.Path(sys.argv[1]))
