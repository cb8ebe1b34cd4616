#!/usr/bin/env python3
"""Finds the exported functions of a module that an exception can leave, and with it end the caller's process.

    escaping.py MODULE ...     prints each with the way that the exception takes; fails when there are any

For each call in a function, the compiler has written down which exceptions are caught there. Together with the calls
that the disassembler shows, this tells what can leave each function: what it throws, or lets through from others.

Calls through pointers are not followed. So a function that a table names, such as a method of an interface or a
handler, must let nothing out either, and one that is passed on counts as called by whoever gets it. A function that
must let nothing out is looked at for itself, and throws nothing as far as its callers are concerned.
"""

import bisect
import collections
import re
import struct
import subprocess
import sys

# Functions in tables that may throw, since all who call them through a pointer catch it.
CAUGHT_BY_CALLERS = re.compile(r"""
      opcode::                              # handlers of opcodes, called by the interpreter
    | OS_SAVE::|save_as::|::\w+Writer::     # formats of tables: OS_SAVE calls them
    | (Date|time)Pattern\(\)$                # patterns of the country: the compiler of date masks calls them
    | Profile::|RegistryText::              # formats of settings: SettingsText calls them
    | reflection::                          # descriptions of classes: built-in functions ask them
    | tracing::(Profile|TraceTree)::       # models of traces: built-in functions build them
    | ColorWell::|ButtonPalette::           # what drops down from toolbars: DropDown calls them
    | updates::|application::FN_(Upd|GraphUpdate)   # what follows a changed field: FN_FieldUpdate calls them
    | \(filling::Fields&\)|\(obThis\*,\ FN_CTLDATA[*&](,\ unsigned\ int)?\)$|item_pictures::drawItem   # records of control classes
    | printing::Page::                      # drawing hands over to it within its functions
    | drawing::Recording::                  # so it does to metafiles
    | presentation::Moment|::functionsOfApplication   # expressions: entries of the presentation engine work them out
    | presentation::graphs::                # what graphs are drawn on: entries of the engine and its window draw them
    | ::(Control|FromFile|NewObject)Page::  # pages of "Insert Object": InsertPage calls them
    | ::BlocksOfOthers::                    # what other programs offer: transferred data ask it
    | richtext::Control::                   # a text's window hears of changes by those who make them
    | \(office::Use\ const&\)$              # uses of an office's members: Office::call catches all
    | automation::Caller<|\(automation::Call&\)$   # functions that objects list: their Invoke calls them
    | \(cdrStream&|::ThrownException::|::ServedObject::_dispatch   # the object request broker catches what it calls
    | security::\(anonymous\ namespace\)::(CertificateObject|SessionInfo|Provider)::   # the client library's own objects: so do their streams
    | server::.*::(serve|isOf|close)\(    # objects of a server's clients: ClientObject calls them
    | error_category::|^std::|__gnu_cxx::   # the standard library's
    | _GLOBAL__sub_I_                       # global objects are made before anybody can call
""", re.VERBOSE)

# Never returns to its caller: it ends the script that called, and the interpreter catches what it throws.
ENDS_SCRIPTS = "rt_external_halt"

# Faults of the code, like an index beyond the end of an array, and not of what it is given.
FAULTS = "out_of_range", "logic_error", "bad_function_call", "bad_cast", "system_error"
STANDARD = "_ZTISt9exception"
STANDARD_THROW = re.compile(r"_ZSt\d+__throw_(\w+?)(v|PKcz?|i)$")
JUMP = re.compile(r"\s*([0-9a-f]+):\t(call|j\w+) +([0-9a-f]+) <([^>+@]*)")
ADDRESS = re.compile(r"\s*[0-9a-f]+:\tlea .*# ([0-9a-f]+) <([^>+]*)>")

ALL = "..."   # what catch (...) catches


class Reader:
    """Numbers as the tables of stack frames encode them."""

    def __init__(self, data, at, address):
        self.data, self.at, self.shift = data, at, address - at

    def fixed(self, form):
        value, = struct.unpack_from("<" + form, self.data, self.at)
        self.at += struct.calcsize(form)
        return value

    def number(self, signed=False):
        value = shift = 0
        while True:
            byte = self.fixed("B")
            value |= (byte & 127) << shift
            shift += 7
            if byte < 128:
                return value - (1 << shift) if signed and byte & 64 else value

    def pointer(self, encoding):
        if encoding == 0xFF:   # left out
            return 0
        here = self.at + self.shift
        form = {0: "Q", 2: "H", 3: "I", 4: "Q", 10: "h", 11: "i", 12: "q"}.get(encoding & 15)
        value = self.fixed(form) if form else self.number(encoding & 15 == 9)
        return value + here if value and encoding & 0x70 == 0x10 else value


# `called` is a function, the type that is thrown, or None for `throw;`. What is passed on is called by `via`.
Call = collections.namedtuple("Call", "called caught via")


class Function:
    def __init__(self, start, end, guards):
        self.start, self.end, self.guards = start, end, guards
        self.calls = []
        self.pointer_guards = set()   # what is caught where it calls through pointers
        self.callers = set()
        self.throws = {}       # type → the function that it comes from, or None
        self.caught = set()    # by catch (...), so `throw;` may throw it again

    def caught_for_passed(self):
        """What is caught when it calls a function that it got, or hands it on to one that does."""
        return self.pointer_guards.union(*(call.called.pointer_guards for call in self.calls
                                           if isinstance(call.called, Function)))

    def caught_at(self, address):
        if self.guards is None:
            return ()
        return next((caught for start, end, caught in self.guards if start <= address < end), (ALL,))


class Module:
    def __init__(self, path):
        with open(path, "rb") as file:
            self.data = file.read()
        table, = struct.unpack_from("<Q", self.data, 40)
        size, count = struct.unpack_from("<HH", self.data, 58)
        self.sections = [struct.unpack_from("<IIQQQQ", self.data, table + i * size) for i in range(count)]
        self.names = {}
        for address, name in symbols(path):
            self.names.setdefault(address, name)
        self.addresses = {name: address for address, name in self.names.items() if name.startswith("_ZTI")}
        self.pointers = {}   # what the loader fills in: place → address
        for _, kind, _, _, offset, size in self.sections:
            if kind == 4:
                for place, form, value in struct.iter_unpack("<QQq", self.data[offset:offset + size]):
                    if form == 8:
                        self.pointers[place] = value
        self.functions = {}
        self.read_frames()
        self.starts = sorted(self.functions)
        self.closed = {address for address, name in symbols(path, "-D")
                       if not name.startswith(("__cxa", "_Zna")) and name != ENDS_SCRIPTS}   # `operator new[]` throws by its nature
        self.closed &= self.functions.keys()
        named = set(self.pointers.values()) & self.functions.keys() - self.closed
        for address, name in zip(named, demangled(self.names.get(address, "") for address in named)):
            if not CAUGHT_BY_CALLERS.search(name):
                self.closed.add(address)
        self.read_calls(path)

    def reader(self, address):
        return next(Reader(self.data, address - start + offset, address)
                    for _, kind, _, start, offset, size in self.sections if start and start <= address < start + size)

    def read_frames(self):
        header = self.reader(next(a for a, name in self.names.items() if name == "__GNU_EH_FRAME_HDR"))
        header.at += 4
        frames = self.reader(header.pointer(self.data[header.at - 3]))
        kinds = {}
        while length := frames.fixed("I"):
            begin, end = frames.at, frames.at + length
            distance = frames.fixed("I")
            if distance == 0:
                kinds[begin] = self.kind_of_frame(frames)
            else:
                code, data = kinds[begin - distance + 4]
                start, size = frames.pointer(code), frames.pointer(code & 15)
                frames.number()
                guards = frames.pointer(data)
                self.functions[start] = Function(start, start + size, self.guards(start, guards) if guards else None)
            frames.at = end

    @staticmethod
    def kind_of_frame(frames):
        frames.fixed("B")
        end = frames.data.index(b"\0", frames.at)
        features, frames.at = frames.data[frames.at:end], end + 1
        frames.number(), frames.number(), frames.number(), frames.number()
        code, data = 0, 0xFF
        for feature in features[1:].decode():
            if feature == "R":
                code = frames.fixed("B")
            elif feature == "L":
                data = frames.fixed("B")
            elif feature == "P":
                frames.pointer(frames.fixed("B"))
        return code, data

    def guards(self, function, address):
        """(start, end, types that are caught there) for the calls that may throw; another one ends the process."""
        table = self.reader(address)
        table.pointer(table.fixed("B"))
        form = table.fixed("B")
        types = table.number() if form != 0xFF else 0
        types += table.at
        encoding = table.fixed("B")
        length = table.number()
        actions = table.at + length
        found = []
        while table.at < actions:
            start, size, _ = (table.pointer(encoding) for _ in range(3))
            action = table.number()
            caught = []
            row = Reader(table.data, actions + action - 1, 0)
            while action:
                number = row.number(True)
                place = row.at
                if number > 0:
                    entry = Reader(table.data, types - number * (4 if form & 7 == 3 else 8), 0)
                    entry.shift = table.shift
                    caught.append(self.type_at(entry.pointer(form)))
                action = row.number(True)
                row.at = place + action
            found.append((function + start, function + start + size, tuple(caught)))
        return found

    def type_at(self, place):
        name = self.names.get(place, "").removeprefix("DW.ref.") if place else ALL
        return name if name == ALL or name.startswith("_ZTI") else self.names.get(self.pointers.get(place), "?")

    def bases(self, kind):
        """The type and those that it is caught as. The description of a type leads to that of its base."""
        found = set()
        while kind and kind not in found:
            found.add(kind)
            kind = self.names.get(self.pointers.get(self.addresses.get(kind, 0) + 16))
        return found

    def function_at(self, address):
        found = self.functions[self.starts[max(bisect.bisect_right(self.starts, address) - 1, 0)]]
        return found if found.start <= address < found.end else None

    def read_calls(self, path):
        function, thrown, passed = None, "?", []
        for line in run("objdump", "-d", "--no-show-raw-insn", path):
            if "\tlea " in line:
                if match := ADDRESS.match(line):
                    if match[2].startswith("_ZTI"):
                        thrown = match[2]
                    elif other := self.functions.get(int(match[1], 16)):
                        passed.append(other)
                continue
            if "\tcall " not in line and "\tj" not in line:
                continue
            address = int(line[:line.index(":")], 16)
            if not function or not function.start <= address < function.end:
                function, passed = self.function_at(address), []
                if not function:
                    continue
            if not (match := JUMP.match(line)):
                if "\tcall " in line:
                    function.pointer_guards.update(function.caught_at(address))
                continue
            target, name = int(match[3], 16), match[4]
            if match[2] != "call" and function.start <= target < function.end:
                continue
            # A function that ends with a jump to another one has left its frame.
            caught = function.caught_at(address) if match[2] == "call" else ()
            called = self.functions.get(target)
            function.calls += [Call(other, caught, called) for other in passed]
            passed = []
            if name == "__cxa_throw":
                function.calls.append(Call(thrown, caught, None))
            elif name == "__cxa_rethrow":
                function.calls.append(Call(None, caught, None))
            elif match := STANDARD_THROW.match(name):
                if not match[1].startswith(FAULTS):
                    function.calls.append(Call(STANDARD, caught, None))
            elif called and not name.startswith(("__cxa_", "_Unwind_", "__gxx_")):
                function.calls.append(Call(called, caught, None))

    def follow(self):
        for function in self.functions.values():
            for called, _, _ in function.calls:
                if isinstance(called, Function):
                    called.callers.add(function)
        waiting = set(self.functions.values())
        while waiting:
            function = waiting.pop()
            before = len(function.throws), len(function.caught)
            for called, caught, via in function.calls:
                if via:
                    caught = set(caught).union(via.caught_for_passed())
                if isinstance(called, str):
                    types, source = [called], None
                elif called:
                    types, source = [] if called.start in self.closed else list(called.throws), called
                else:
                    types, source = list(function.caught), None
                for kind in types:
                    if ALL in caught:
                        function.caught.add(kind)
                    elif not self.bases(kind) & set(caught):
                        function.throws.setdefault(kind, source)
            if len(function.throws) > before[0]:
                waiting |= function.callers
            if len(function.caught) > before[1]:
                waiting.add(function)

    def escapes(self):
        for address in sorted(self.closed):
            function = self.functions[address]
            for kind, source in function.throws.items():
                way = [self.names[address]]
                while source:
                    way.append(self.names.get(source.start, "?"))
                    source = source.throws[kind]
                yield f"{kind.removeprefix('_ZTI')}: {' <- '.join(way)}"
                break


def run(*command, **options):
    return subprocess.run(command, check=True, stdout=subprocess.PIPE, text=True, **options).stdout.splitlines()


def symbols(path, *options):
    for line in run("nm", "--defined-only", *options, path):
        address, _, name = line.split(None, 2)
        yield int(address, 16), name


def demangled(names):
    return run("c++filt", input="\n".join(names))


def main():
    found = []
    for path in sys.argv[1:]:
        module = Module(path)
        module.follow()
        found += module.escapes()
    print("\n".join(demangled(found)))
    if found:
        sys.exit(f"{len(found)} functions let exceptions out: run what they do `withinMemory`")


main()
