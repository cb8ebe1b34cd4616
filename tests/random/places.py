#!/usr/bin/env python3
"""places.py KZ [SEED COUNT [FOLDER]]: assignments between places of every kind (see programs.py).

A place is a variable of some scope, or a field or an item within it, at any depth. Each case fills all variables, changes some places, and
shows the variables that it changed. The model does each statement while it is written. One variable of each case is a parameter by
reference, which stands for another one that the case knows as well, or for a place within that. When what is around the place is replaced,
the parameter stands for the same place in the new value, and for none that anybody else knows when it isn't there."""

import random

from programs import application_with_others, check
from values import (BYTES, COLOR, DATE, DECIMAL, DOUBLE, INTEGER, LONG, PRICE, TEXT, Any, Array, Simple, Structure, all_parts, copied,
                    routine, sources, variables)

MONTH = Structure('Month', Sum=LONG, Name=TEXT, Days=Array(LONG), Best=Array(PRICE, 2), Note=Any(TEXT), Data=BYTES)
YEAR = Structure('Year', First=MONTH, Months=Array(MONTH, 2), Others=Array(MONTH), Kept=Any(MONTH), Start=DATE, Color=COLOR)
ROOTS = [LONG, INTEGER, TEXT, DOUBLE, DECIMAL, Any(LONG), MONTH, YEAR, Array(LONG), Array(LONG, 3), Array(TEXT), Array(MONTH), Array(YEAR)]
SCOPES = ['Local{}', 'Global{}', 'Field{}', 'TheOther.Field{}', 'TheShared.Field{}', 'TheServed.Field{}']
WIDER = {(DECIMAL, LONG), (DOUBLE, LONG), (LONG, INTEGER), (DECIMAL, INTEGER)}


class Place:
    """`holder[key]` has its value."""

    def __init__(self, kind, text, holder, key):
        self.kind, self.text, self.holder, self.key = kind, text, holder, key

    @property
    def value(self):
        return self.holder[self.key]

    def put(self, value):
        self.holder[self.key] = value


class Case:
    def __init__(self, dice, number):
        self.dice, self.number = dice, number
        self.fillings, self.lines = [], ['long one = 1']
        self.roots = {}
        for scope in SCOPES:
            for kind in ROOTS:
                text = scope.format(kind)
                self.roots[text] = Place(kind, text, [kind.value(1)], 0)
                if scope.startswith('Local'):
                    self.lines += [kind.declared(text)] + kind.filling(text, 1)
                else:
                    self.fillings += kind.filling(text, 1)
        passed = [one for one in self.roots.values() if not one.text.startswith(('Local', 'TheShared', 'TheServed'))]
        self.way = [self.dice.choice(passed)]   # to what the parameter stands for
        while self.dice.random() < 0.7 and (inner := self.inner(self.way[-1])):
            self.way.append(inner)
        self.alias = self.way[-1]
        self.roots['Reference'] = Place(self.alias.kind, 'Reference', self.alias.holder, self.alias.key)
        self.around = self.way[0].text
        self.changed = dict.fromkeys(('Reference', self.around))
        self.printed = [f'# {number}']
        for _ in range(12):
            self.statement()
        for text in self.changed:
            self.lines.append(f'say("{text} " + Show{self.roots[text].kind}({text}))')
            self.printed.append(f'{text} {self.roots[text].kind.shown(self.roots[text].value)}')

    def index(self, number):
        return self.dice.choice([f'{number}', f'one + {number - 1}', f'Same({number})'])

    def inner(self, place):
        """A field, or an item that is there already."""
        if isinstance(place.kind, (Simple, Any)) or not place.value:
            return None
        if place.kind.is_array:
            number = self.dice.randint(1, len(place.value))
            return Place(place.kind.item, f'{place.text}[{number}]', place.value, number - 1)
        name = self.dice.choice(list(place.kind.fields))
        return Place(place.kind.fields[name], f'{place.text}.{name}', place.value, name)

    def put(self, target, value):
        target.put(value)
        around = next((i for i, one in enumerate(self.way[:-1]) if one.holder is target.holder and one.key == target.key), None)
        if around is None:
            return
        for outer, one in zip(self.way[around:], self.way[around + 1:]):
            if outer.kind.is_array and one.key >= len(outer.value):
                self.way = []
                return
            one.holder = outer.value
        self.roots['Reference'].holder = self.way[-1].holder

    def place(self, grows=False):
        """Lists get the item that they don't have yet only when somebody writes to them."""
        near = [self.roots[text] for text in ('Reference', self.around)]
        root = place = self.dice.choice(near if self.dice.random() < 0.4 else list(self.roots.values()))
        while not isinstance(place.kind, (Simple, Any)) and self.dice.random() < 0.8:
            value = place.value
            if not place.kind.is_array:
                name = self.dice.choice(list(place.kind.fields))
                place = Place(place.kind.fields[name], f'{place.text}.{name}', value, name)
                continue
            last = len(value) + 2 * (not place.kind.size) if grows else self.lengths.get(id(value), len(value))
            if not last:
                break
            number = self.dice.randint(1, last)
            self.lengths.setdefault(id(value), len(value))
            value += [place.kind.item.initial() for _ in range(number - len(value))]
            place = Place(place.kind.item, f'{place.text}[{self.index(number)}]', value, number - 1)
        if grows:
            self.changed[root.text] = True
        return place

    def source(self, target):
        """The text and the value of something that the target can take."""
        kind = target.kind
        for _ in range(40):
            one = self.place()
            if str(one.kind) == str(kind) or isinstance(kind, Any) and str(kind.held) == str(one.kind) or (kind, one.kind) in WIDER:
                return one.text, copied(one.value)
            if isinstance(one.kind, Any) and str(one.kind.held) == str(kind) and one.value != Any.EMPTY:
                return one.text, copied(one.value)
            if kind.is_array and one.kind.is_array and str(kind.item) == str(one.kind.item):
                size = kind.size or len(one.value)
                return one.text, copied(one.value)[:size] + [kind.item.initial() for _ in range(size - len(one.value))]
        number = self.dice.randint(0, 2)
        return (f'No{kind}', kind.initial()) if kind.is_array else (f'Make{kind}({number})', kind.value(number))

    def statement(self):
        self.lengths = {}   # of lists, before the statement
        chance = self.dice.random()
        target = self.place(grows=True)
        kind, value = target.kind, target.value
        if isinstance(kind, Simple) and chance < 0.15:
            self.lines.append(f'SetNull({target.text})')
            self.put(target, 'null')
        elif kind is LONG and chance < 0.5:
            text, added = self.source(target)
            sign = self.dice.choice('+-')
            self.lines.append(f'{target.text} {sign}= {text}')
            self.put(target, 'null' if 'null' in (value, added) else wrapped(int(value) + int(sign + '1') * int(added)))
        elif kind is TEXT and chance < 0.5:
            text, added = self.source(target)
            self.lines.append(f'{target.text} += Left({text}, 9)')
            self.put(target, 'null' if 'null' in (value, added) else value + added[:9])
        else:
            text, given = self.source(target)
            self.lines.append(f'{target.text} = {text}')
            self.put(target, given)


def wrapped(number):
    return str((number + 2**31) % 2**32 - 2**31)


def make(seed):
    dice = random.Random(seed)
    cases = [Case(dice, number) for number in range(40)]
    types = all_parts(ROOTS)
    files = {**sources(types), 'Same.srf': routine('global function', 'Same', ['long n'], ['return n'], 'long')}
    fields = ''.join(f'   {kind.declared("Field" + code)}\n' for code, kind in types.items())
    routines = []
    for one in cases:
        parameter = 'ref ' + one.alias.kind.declared('Reference')
        routines.append(routine('public subroutine', f'Case{one.number}', [], one.fillings + [f'Do{one.number}({one.alias.text})']))
        routines.append(routine('public subroutine', f'Do{one.number}', [parameter], one.lines))
    files['Cases.sru'] = f'global type Cases from NonVisualObject\npublic:\n{fields}end type\n' + ''.join(routines)
    lines = ['TheCases = create Cases', 'TheOther = create Cases', 'long round', 'for round = 1 to 2']
    for one in cases:
        lines += [f'   say("# {one.number}")', f'   TheCases.Case{one.number}()']
    files.update(application_with_others('places', ['Cases TheCases', 'Cases TheOther'] + variables(types), lines + ['end for'], 'Cases'))
    return files, [line for one in cases for line in one.printed] * 2


if __name__ == '__main__':
    check(make, 1, 2)
