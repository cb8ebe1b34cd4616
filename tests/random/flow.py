#!/usr/bin/env python3
"""flow.py KZ [SEED COUNT [FOLDER]]: loops, choices and `try` blocks within each other, with all ways out of them (see programs.py).

Each function is written twice at once, as a script and as Python, which tells what the script must print. Most lines are the same in both.
A value that needs memory is held by most blocks, so that leaving them has something to free."""

import random

from programs import application, check
from values import SINGLE, all_parts, routine, sources, variables

RANGES = {'integer': (-2**15, 2**15 - 1), 'uint': (0, 2**16 - 1), 'long': (-2**31, 2**31 - 1), 'ulong': (0, 2**32 - 1)}
# Types of what `case` chooses by, and a value of each for a number from 1 to 9, in the same order.
CHOSEN = {
    'long': '{}', 'any': '{}', 'double': '{} * 0.5', 'decimal(2)': '{} + 0.25', 'string': 'Mid("abcdefghi", {}, 1)',
    'date': 'Date(2026, 5, {})', 'time': 'Time(10, 0, {})'
}
ERRORS = [('zero = 1 / zero', None), ('throw create Own', 'raise Own')]
PYTHON = {'=': '==', '<>': '!='}   # signs that it writes otherwise
CATCHES = [('RuntimeError', 'ZeroDivisionError'), ('Own', 'Own')]


class Own(Exception):
    """What scripts throw. Their other error is a division by zero."""


class Count:
    """The counter of `for`: it stays within its type, and keeps its last value."""

    def __init__(self, kind, first, last, step):
        self.kind, self.now, self.last, self.step = kind, first, last, step

    def __iter__(self):
        while self.now <= self.last if self.step > 0 else self.now >= self.last:
            yield self.now
            low, high = RANGES[self.kind]
            if not low <= self.now + self.step <= high:
                return
            self.now += self.step


def until(is_done):
    """The turns of `repeat`."""
    yield
    while not is_done():
        yield


class Function:
    """Leaves are called by others and call none, so that no program runs for ever."""

    def __init__(self, dice, name, leaves):
        self.dice, self.name, self.leaves = dice, name, leaves
        self.script, self.python, self.depth, self.names = [], [], 1, 0
        self.result = dice.choice(SINGLE)
        self.block(2, {'error', 'return'})
        self.both(f'return Make{self.result}(0)')

    def both(self, script, python=None):
        self.script.append(script)
        self.python.append('    ' * self.depth + (python or script))

    def begin(self, script, python):
        self.both(script, python)
        self.depth += 1

    def end(self, script=None):
        self.both('say("ends")')
        self.depth -= 1
        self.script += [script] if script else []

    def new(self, name):
        self.names += 1
        return f'{name}{self.names}'

    def block(self, room, ways):
        """`room` tells how deep further blocks may go, and `ways` how this one may be left."""
        kind, held = self.dice.choice(SINGLE), self.new('held')
        self.script.append(kind.declared(held))
        self.both(f'{held} = Make{kind}(Mod(n, 4))')
        for _ in range(self.dice.randint(1, 3)):
            parts = [self.leave, self.leave] * bool(ways)
            parts += [self.counting, self.repeating, self.trying, self.trying, self.choosing] * bool(room)
            if parts:
                self.dice.choice(parts)(room - 1, ways)
        self.both(f'say("{held} " + Show{kind}({held}))')

    def leave(self, room, ways):
        statements = []
        if 'error' in ways:
            statements += ERRORS
            if self.leaves:
                leaf = self.dice.choice(self.leaves)
                statements += [(f'say(Show{leaf.result}({leaf.name}(n + 1)))', None)] * 3
        if 'return' in ways:
            statements.append((f'return Make{self.result}({self.dice.randint(0, 3)})', None))
        if 'exit' in ways:
            statements += [('exit', 'break'), ('continue', 'continue')]
        sign, number = self.dice.choice(['=', '>', '<', '<>']), self.dice.randint(0, 4)
        self.begin(f'if n {sign} {number} then', f'if n {PYTHON.get(sign, sign)} {number}:')
        self.both(f'say("{self.new("way ")}")')
        self.both(*self.dice.choice(statements))
        self.depth -= 1
        self.script.append('end if')

    def counting(self, room, ways):
        kind, counter, step = self.dice.choice(list(RANGES)), self.new('i'), self.dice.choice([1, 1, 1, 2, 7, -1, -3])
        low, high = RANGES[kind]
        first = self.dice.choice([1, 1, low, high, high - 2, low + 2])
        last = min(max(first + step * self.dice.randint(-1, 2) + self.dice.choice([0, 0, 1, -1]), low), high)
        self.script.append(f'{kind} {counter}')
        self.both(f'{counter} = {first}', f'count_{counter} = Count("{kind}", {first}, {last}, {step})')
        self.begin(f'for {counter} = {self.dice.choice([counter, first])} to {last} step {step}', f'for {counter} in count_{counter}:')
        self.both(f'say("{counter} is " + String({counter}))')
        self.block(room, ways | {'exit'})
        self.end('end for')
        self.both(f'say("{counter} was " + String({counter}))', f'say("{counter} was " + String(count_{counter}.now))')

    def repeating(self, room, ways):
        counter, turns = self.new('k'), self.dice.randint(1, 3)
        self.script.append(f'long {counter}')
        self.both(f'{counter} = 0')
        if self.dice.random() < 0.5:
            self.begin(f'while {counter} < {turns}', f'while {counter} < {turns}:')
            last = 'end while'
        else:
            self.begin('repeat', f'for _ in until(lambda: {counter} >= {turns}):')
            last = f'until {counter} >= {turns}'
        self.both(f'{counter} += 1')
        self.block(room, ways | {'exit'})
        self.end(last)

    def trying(self, room, ways):
        caught = self.dice.sample(CATCHES, self.dice.randint(0, 2))
        self.begin('try', 'try:')
        self.block(room, ways | {'error'} if len(caught) == 2 else ways)
        self.end()
        for script, python in caught:
            self.begin(f'catch ({script} {self.new("problem")})', f'except {python}:')
            self.block(room, ways)
            self.end()
        if not caught or self.dice.random() < 0.5:
            self.begin('finally', 'finally:')
            self.block(room, set())
            self.end()
            if 'error' in ways and self.dice.random() < 0.3:   # an error there leaves the block at its end
                self.depth += 1
                self.both(*self.dice.choice(ERRORS))
                self.depth -= 1
        self.script.append('end try')

    def choosing(self, room, ways):
        kind, chosen = self.dice.choice(list(CHOSEN)), self.new('chosen')
        self.script.append(f'{kind} {chosen}')
        self.both(f'{chosen} = {CHOSEN[kind].format("(n + 2)")}', f'{chosen} = n + 2')
        self.script.append(f'case {chosen}')
        for i in range(self.dice.randint(1, 3)):
            first, last = (self.dice.randint(1, 9) for _ in range(2))
            one, other = (CHOSEN[kind].format(number) for number in (first, last))
            tests = [(f'{one}, {other}', f'in ({first}, {last})')]
            if kind != 'any':
                tests += [(f'{one} to {other}', f'in range({first}, {last} + 1)'), (f'> {one}', f'> {first}')]
            script, python = self.dice.choice(tests)
            self.begin(f'when {script}', f'{"elif" if i else "if"} {chosen} {python}:')
            self.block(room, ways)
            self.end()
        self.begin('else', 'else:')
        self.end('end case')


def make(seed):
    dice, functions = random.Random(seed), []
    for i in range(24):
        functions.append(Function(dice, f'Function{i}', functions[:8] if i >= 8 else []))
    types, printed = all_parts(SINGLE), []
    model = {f'Make{one}': one.value for one in SINGLE} | {f'Show{one}': one.shown for one in SINGLE}
    model |= {'Own': Own, 'Count': Count, 'until': until, 'say': printed.append, 'String': str, 'Mod': lambda a, b: a % b}
    files = {**sources(types), 'Own.sru': 'global type Own from ApplicationException\nend type\n'}
    lines = ['long n']
    for one in functions:
        exec('\n'.join([f'def {one.name}(n):', '    zero = 0'] + one.python), model)
        text = routine('global function', one.name, ['long n'], ['long zero'] + one.script, one.result.word)
        files[f'{one.name}.srf'] = text.replace(')\n', ') throws Own\n', 1)
        lines += [
            'for n = 0 to 4', f'   say("# {one.name} " + String(n))', '   try', f'      say(Show{one.result}({one.name}(n)))',
            f'   catch (RuntimeError error{one.name})', '      say("error")', f'   catch (Own own{one.name})', '      say("own")',
            '   end try', 'end for'
        ]
        for n in range(5):
            printed.append(f'# {one.name} {n}')
            try:
                printed.append(one.result.shown(model[one.name](n)))
            except ZeroDivisionError:
                printed.append('error')
            except Own:
                printed.append('own')
    files.update(application('flow', variables(types), lines))
    return files, printed


if __name__ == '__main__':
    check(make, 1, 3)
