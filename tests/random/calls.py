#!/usr/bin/env python3
"""calls.py KZ [SEED COUNT [FOLDER]]: calls of every kind, with arguments of every kind from every place, beside others (see programs.py).

Each case is a subroutine that fills a place with a value and passes it to a routine, which does something with its parameter `p`. Both
show what they have then. The model works while the case is written: what a line does to a value, is done to the model's value at once."""

import random

from programs import Chooser, application_with_others, check
from values import (BOOLEAN, DECIMAL, DOUBLE, INTEGER, LONG, RICH, SINGLE, TEXT, THING, Any, Array, Object, Simple, Structure, all_parts,
                    copied, routine, sources, variables)

ROUNDS = 2   # all cases run so often

# Who is called: the class with the routine, one with another that must not be taken, the call.
KINDS = {
    'global': ('', '', '{}'), 'own': ('Cases', '', '{}'), 'this': ('Cases', '', 'this.{}'), 'other': ('Other', '', 'TheOther.{}'),
    'item': ('Other', '', 'TheOthers[2].{}'), 'overridden': ('Other', 'Base', 'TheBase.{}'), 'ancestor': ('Base', 'Cases', 'super.{}'),
    'event': ('Cases', '', 'event {}'), 'event of other': ('Other', '', 'event TheOther.{}'),
    'dynamic': ('Other', '', 'dynamic TheBase.{}'), 'dynamic event': ('Other', '', 'dynamic event TheBase.{}'),
    'shared': ('Far', '', 'TheShared.{}'), 'served': ('Far', '', 'TheServed.{}'),
    'shared event': ('Far', '', 'event TheShared.{}'), 'served event': ('Far', '', 'event TheServed.{}'),
    'dynamic shared': ('Far', '', 'dynamic TheShared.{}'), 'dynamic served': ('Far', '', 'dynamic TheServed.{}'),
    'posted': ('Cases', '', 'post {}'), 'posted event': ('Cases', '', 'post event {}'),
}

# What stands beside the argument: its type, how it is passed, the variable that it needs, the argument, what the routine shows.
BESIDE = {
    'computed number': (LONG, '', 'long n = 21', 'n * 2', '42'),
    'computed amount': (DECIMAL, '', 'decimal m = 1.25', 'm * 2', '2.50'),
    'computed double': (DOUBLE, '', 'double d = 0.25', 'd * 2', '0.5'),
    'computed text': (TEXT, '', 'string s = "s"', 's + " and more"', 's and more'),
    'computed any': (Any(LONG), '', 'long n = 21', 'n + 1', '22'),
    'condition': (BOOLEAN, '', 'long n = 21', 'n > 3', 'true'),
    'call': (LONG, '', '', 'Twice(21)', '42'),
    'structure': (RICH, 'readonly ', 'Rich r', 'r', '<0||{}|{}||{0,0,0,}|>'),
    'array': (Array(LONG), 'readonly ', 'long a[] = {1, 2}', 'a', '{1,2,}'),
    'changed array': (Array(LONG), 'ref ', 'long c[] = {1, 2}', 'c', '{1,2,}'),
    'changed text': (TEXT, 'ref ', 'string t = "t"', 't', 't'),
}

ARRAYS = [Array(one, size) for one in SINGLE for size in (0, 3)]
TYPES = SINGLE * 2 + ARRAYS + [Any(one) for one in SINGLE + ARRAYS[::2]] + [Array(Any(LONG)), Array(Any(RICH), 3)]
WIDER = {LONG: DECIMAL, INTEGER: LONG}
SOURCES = {
    'variable': 'x', 'item': 'items[2]', 'member': 'whole.Value', 'member of item': 'wholes[2].Value', 'global': 'Global{kind}',
    'field': 'TheCases.Field{kind}', 'own field': 'Field{kind}', 'field of other': 'TheOther.Field{kind}',
    'member of field': 'TheOther.Field{whole}.Value', 'item of field': 'TheCases.Field{kind}s[2]', 'constant': '', 'made': '',
}
KNOWN_TO_ALL = 'global', 'field', 'member of field', 'item of field', 'field of other'


class Place:
    """Where a value is: its text in the script, and the cell that has it here."""

    def __init__(self, kind, text, cell):
        self.kind, self.text, self.cell = kind, text, cell

    @property
    def value(self):
        return self.cell[0]


class Case:
    """Writes one call, and works out what it prints."""

    def __init__(self, program, number, choice):
        self.program, self.number, self.choice = program, number, choice
        self.sample, self.way, self.printed = choice['sample'], choice['way'], program.printed
        kind, conversion = choice['type'], choice['conversion']
        self.given = Any(kind) if conversion == 'from any' else kind
        self.taken = Any(kind) if conversion == 'to any' else WIDER[kind] if conversion == 'wider' else kind
        program.used += [self.given, self.taken]
        self.lines = []
        self.write()

    def say(self, expression, shown):
        self.lines.append(f'say({expression})')
        self.printed.append(shown)

    def show(self, place):
        self.say(f'Show{place.kind}({place.text})', place.kind.shown(place.value))

    def fill(self, place, number):
        self.lines += place.kind.filling(place.text, number)
        place.cell[0] = place.kind.value(number)

    def change_part(self, place):
        kind, value = place.kind, place.value
        if isinstance(kind, Object):
            self.lines.append(f'if IsValid({place.text}) then {place.text}.Name = "changed"')
            if value:
                value.name = 'changed'
        elif isinstance(kind, Structure):
            name, part = next(iter(kind.fields.items()))
            self.lines += part.filling(f'{place.text}.{name}', 1)
            value[name] = part.value(1)
        elif kind.is_array:
            self.lines += kind.item.filling(f'{place.text}[1]', 1)
            value[:1] = [kind.item.value(1)]
        else:
            self.fill(place, (self.sample + 1) % 3)

    def source(self):
        """The place with the argument, or one without a name."""
        kind, source = self.given, self.choice['source']
        if source == 'constant':
            return Place(kind, kind.values[self.sample][0], [kind.value(self.sample)])
        if source == 'made':
            return Place(kind, f'Make{kind}({self.sample})', [kind.value(self.sample)])
        whole = Structure(f'With{kind}', First=TEXT, Value=kind)
        self.program.used += [whole] if 'member' in source else [Array(kind)] if 'item' in source else []
        declared = {
            'variable': kind.declared('x'), 'item': f'{kind.word} items[]', 'member': f'{whole} whole',
            'member of item': f'{whole} wholes[]'
        }
        self.lines += [declared[source]] if source in declared else []
        text = SOURCES[source].format(kind=kind, whole=whole)
        place = self.program.known(kind) if source == 'global' else Place(kind, text, [None])
        self.fill(place, self.sample)
        return place

    def write(self):
        choice = self.choice
        self.say(f'"# {self}"', f'# {self}')
        argument = self.argument = self.source()
        beside = [BESIDE[choice[side]] if choice[side] else None for side in ('before', 'after')]
        self.lines += dict.fromkeys(one[2] for one in beside if one and one[2])
        is_posted = choice['kind'].startswith('posted')
        parameter = Place(self.taken, 'p', argument.cell if self.way == 'ref ' else [copied(argument.value)])

        caller, self.lines = self.lines, []
        if is_posted:
            self.printed = self.program.printed_later
            self.say(f'"# posted {self}"', f'# posted {self}')
        for name, one in zip(('before', 'after'), beside):
            if one:
                self.say(f'Show{one[0]}({name})', one[4])
                self.lines += [f'{name}[2] = 5' if one[0].is_array else f'{name} += "!"'] if one[1] == 'ref ' else []
        result = ACTIONS[choice['action']](self, parameter)
        self.program.used += [result.kind] + [one[0] for one in beside if one]
        arguments = [one[3] for one in beside[:1] if one] + [argument.text] + [one[3] for one in beside[1:] if one]
        parameters = [self.way + self.taken.declared('p')]
        parameters[:0] = [one[1] + one[0].declared('before') for one in beside[:1] if one]
        parameters += [one[1] + one[0].declared('after') for one in beside[1:] if one]
        call = self.program.call(choice['kind'], f'Routine{self.number}', parameters, self.lines, result).format(
            f'Routine{self.number}({", ".join(arguments)})')

        self.lines, self.printed = caller, self.program.printed
        self.use(call, result)
        if choice['source'] not in ('constant', 'made'):
            self.show(argument)
        for one in beside:
            if one and one[1] == 'ref ':
                self.say(f'Show{one[0]}({one[3]})', '{1,5,}' if one[0].is_array else 't!')
        self.program.classes['Cases'].append(routine('public subroutine', f'Case{self.number}', [], self.lines))

    def use(self, call, result):
        context, kind = self.choice['context'], result.kind
        if self.choice['action'] == 'fail':
            self.lines += ['try', f'   {call}', 'catch (RuntimeError problem)']
            self.say('"failed"', 'failed')
            self.lines.append('end try')
        elif context == 'statement':
            self.lines.append(call)
        elif context == 'argument':
            self.say(f'Show{kind}({call})', kind.shown(result.value))
        else:
            place = {'variable': 'y', 'item': 'ys[2]', 'field': f'TheOther.Result{kind}'}[context]
            self.lines += {'variable': [kind.declared('y')], 'item': [f'{kind.word} ys[]'], 'field': []}[context] + [f'{place} = {call}']
            self.show(Place(kind, place, result.cell))

    def __str__(self):
        return f'{self.number} ' + ', '.join(f'{name} {value}'.strip() for name, value in self.choice.items() if value != '')


# What the called routine does with its parameter, and what it returns.


def read(case, p):
    return Place(TEXT, f'Show{p.kind}({p.text})', [p.kind.shown(p.value)])


def read_part(case, p):
    """Without a call or a change, so that the routine may use the caller's value in place."""
    while not isinstance(p.kind, (Simple, Any, Object)):
        if p.kind.is_array:
            p = Place(p.kind.item, p.text + '[1]', [p.value[0]])
        else:
            name, kind = next(iter(p.kind.fields.items()))
            p = Place(kind, f'{p.text}.{name}', [p.value[name]])
    return p


def change(case, p):
    case.fill(p, (case.sample + 1) % 3)
    return read(case, p)


def change_part(case, p):
    case.change_part(p)
    return read(case, p)


def give_back(case, p):
    return Place(p.kind, 'p', [copied(p.value)])


def give_any(case, p):
    return Place(Any(p.kind), 'p', [copied(p.value)])


def copy_it(case, p):
    case.lines += [p.kind.declared('q'), 'q = p']
    q = Place(p.kind, 'q', [copied(p.value)])
    case.change_part(q)
    case.show(q)
    return read(case, p)


def keep(case, p):
    kept = case.program.known(p.kind)
    case.lines.append(f'{kept.text} = p')
    kept.cell[0] = copied(p.value)
    if case.way != 'readonly ':
        case.change_part(p)
    case.show(kept)
    return read(case, p)


def change_behind(case, p):
    """The argument's own place changes, while the parameter has its value."""
    case.fill(case.argument, (case.sample + 1) % 3)
    return read(case, p)


def hand_on(case, p):
    way = case.program.dice.choice(['', 'readonly '] + ['ref '] * (case.way != 'readonly '))
    q = Place(p.kind, 'q', p.cell if way == 'ref ' else [copied(p.value)])
    caller, case.lines = case.lines, []
    case.say('text + String(number)', 'uv10')
    if way != 'readonly ':
        case.change_part(q)
    result = read(case, q) if q.kind.is_array else q
    name, parameters = f'Further{case.number}', [way + q.kind.declared('q'), 'long number', 'string text']
    case.program.call('global', name, parameters, case.lines, result)
    case.lines = caller + ['long five = 5', 'string u = "u"']
    return Place(result.kind, f'{name}(p, five * 2, u + "v")', [copied(result.value)])


def destroy(case, p):
    case.lines.append('if IsValid(p) then destroy p')
    if p.value:
        p.value.is_alive = False
    return read(case, p)


def fail(case, p):
    case.fill(p, (case.sample + 1) % 3)
    case.lines += ['Thing none', 'none.Name = "nobody"']
    return Place(TEXT, '""', [''])


ACTIONS = {
    'read': read, 'read part': read_part, 'change': change, 'change part': change_part, 'return': give_back, 'return as any': give_any,
    'copy': copy_it, 'keep': keep, 'change behind': change_behind, 'hand on': hand_on, 'destroy': destroy, 'fail': fail,
}
DIMENSIONS = {
    'way': ['', 'ref ', 'readonly '], 'type': TYPES, 'source': list(SOURCES), 'sample': [0, 0, 1, 2, 3],
    'conversion': ['', '', '', 'to any', 'from any', 'wider'],
    'kind': list(KINDS), 'action': list(ACTIONS), 'context': ['variable', 'statement', 'argument', 'field', 'item'],
    'before': ['', *BESIDE], 'after': ['', *BESIDE],
}


def is_possible(choice):
    way, kind, source, conversion, action = (choice[name] for name in ('way', 'type', 'source', 'conversion', 'action'))
    holds_any = isinstance(kind, Any) or kind.is_array and isinstance(kind.item, Any)
    has_no_name = source in ('constant', 'made')
    is_posted, is_dynamic = choice['kind'].startswith('posted'), 'dynamic' in choice['kind']
    is_elsewhere = 'shared' in choice['kind'] or 'served' in choice['kind']
    changes_references = way == 'ref ' or 'changed' in choice['before'] + choice['after']
    return not (
        kind.is_array and ('item' in source or source == 'made' or action == 'return')
        or source == 'constant' and (not isinstance(kind, Simple) or choice['sample'] == 3 or conversion == 'from any')
        or way == 'ref ' and (has_no_name or conversion)
        or way == 'readonly ' and action in ('change', 'change part', 'change behind', 'destroy', 'fail')
        or conversion and holds_any
        or source == 'constant' and conversion == 'to any' and str(kind) == 'Color'   # the file may name its type nowhere else
        or conversion == 'wider' and (kind not in WIDER or choice['sample'] == 2)
        or way == 'ref ' and is_dynamic and isinstance(kind, Any)   # a call by name goes by what is in it
        or action == 'read part' and kind.is_array and (choice['sample'] == 3 or conversion)
        or action == 'destroy' and (kind is not THING or conversion == 'to any')
        or action == 'return as any' and (holds_any or conversion == 'to any')
        or action == 'change behind' and (source not in KNOWN_TO_ALL or is_posted)
        or is_posted and (changes_references or choice['context'] != 'statement' or action == 'fail')
        or is_posted and kind is THING and action != 'read'   # it changes when all else has been shown
        or is_dynamic and choice['context'] == 'argument'
        or 'served' in choice['kind'] and str(kind) in ('Color', 'ColorAny') and choice['sample'] == 3   # such a null has no type there
        # Shared and served objects have sessions of their own, where other global variables are.
        or is_elsewhere and ('Thing' in all_parts([kind]) or action in ('keep', 'change behind', 'fail'))
        or choice['before'] and choice['before'] == choice['after'] and 'changed' in choice['before'])


class Program:
    def __init__(self, seed, count):
        self.dice = random.Random(seed)
        self.printed, self.printed_later, self.used, self.globals = [], [], [Array(LONG), RICH, THING], {}
        self.classes, self.files = {'Base': [], 'Cases': [], 'Other': [], 'Far': []}, {}
        chooser = Chooser(self.dice, DIMENSIONS, is_possible)
        for number in range(1, count + 1):
            Case(self, number, chooser.choose())
        self.finish(count)

    def known(self, kind):
        """The global variable of a type."""
        self.used.append(kind)
        return Place(kind, f'Global{kind}', self.globals.setdefault(str(kind), [None]))

    def call(self, kind, name, parameters, lines, result):
        """Writes the routine, and returns the form of its call."""
        owner, hidden, form = KINDS[kind]
        lines = lines + [f'return {result.text}']
        if not owner:
            self.files[f'{name}.srf'] = routine('global function', name, parameters, lines, result.kind.word)
        else:
            word = 'event' if 'event' in kind else 'public function'
            self.classes[owner].append(routine(word, name, parameters, lines, result.kind.word))
        if hidden:
            lines = ['say("the wrong one")', result.kind.declared('nothing'), 'return nothing']
            self.classes[hidden].append(routine('public function', name, parameters, lines, result.kind.word))
        return form

    def finish(self, count):
        types = all_parts(self.used)
        self.files.update(sources(types))
        self.files['Twice.srf'] = routine('global function', 'Twice', ['long n'], ['return n * 2'], 'long')
        fields = [f'   {kind.declared(name + code)}\n' for code, kind in types.items() for name in ('Field', 'Result')]
        for name, routines in self.classes.items():
            events = [f'   {one.splitlines()[0]}\n' for one in routines if one.startswith('event')]
            ancestor = 'Base' if name in ('Cases', 'Other') else 'NonVisualObject'
            head = f'global type {name} from {ancestor}\npublic:\n'
            self.files[f'{name}.sru'] = head + ''.join((fields if name == 'Base' else []) + events) + 'end type\n' + ''.join(routines)
        lines = ['TheCases = create Cases', 'TheOther = create Other', 'TheOthers[2] = TheOther', 'TheBase = TheOther', 'long round']
        lines += [f'for round = 1 to {ROUNDS}'] + [f'   TheCases.Case{i + 1}()' for i in range(count)] + ['end for']
        known = ['Cases TheCases', 'Base TheBase', 'Other TheOther', 'Other TheOthers[]']
        self.files.update(application_with_others('calls', known + variables(types), lines, 'Far'))


def make(seed):
    program = Program(seed, 200)
    return program.files, program.printed * ROUNDS + program.printed_later * ROUNDS


if __name__ == '__main__':
    check(make, 1, 3)
