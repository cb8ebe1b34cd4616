#!/usr/bin/env python3
"""expressions.py KZ [SEED COUNT [FOLDER]]: operators and functions as each other's arguments (see programs.py).

Scripts and the expressions of rows share them. So each expression is worked out by a script, with variables in place of the columns, and
by a column that is computed; both must give for each row what the model gives."""

import datetime
import math
import random
from decimal import ROUND_DOWN, ROUND_HALF_UP, Decimal

from programs import application, check
from values import routine

COLUMNS = {
    's': 'string', 't': 'string', 'n': 'long', 'm': 'long', 'k': 'long', 'd': 'decimal', 'e': 'decimal', 'a': 'date', 'b': 'date',
    'z': 'time', 'y': 'time'
}
Day, Hour = datetime.date, datetime.time
ROWS = [
    ('Anna', 'anna', 1, 7, 1, Decimal('12.5'), Decimal('-0.18'), Day(2026, 4, 5), Day(2024, 2, 29), Hour(9, 30), Hour(17, 5, 9)),
    ('Özlem Groß', ' Groß ', -3, 0, 3, Decimal(0), Decimal('1000.25'), Day(1999, 12, 31), Day(2000, 1, 1), Hour(0, 0), Hour(23, 59, 59)),
    (None, '', None, 4, None, None, Decimal(3), None, Day(2026, 4, 5), None, Hour(12, 0)),
    ('', 'B-12', 7, 7, 0, Decimal('99.99'), Decimal('99.99'), Day(2026, 4, 5), Day(2026, 4, 5), Hour(12, 0), Hour(12, 0)),
    ('10', '€ 5 😀', 100, -1, 50, Decimal('-7.05'), None, Day(1950, 6, 30), None, Hour(18, 0), None),
]
LITERALS = {
    'string': ['', 'a', 'Anna', 'nn', 'ß', ' ', '10'], 'long': [0, 1, 2, 7, 100], 'small': [0, 1, 3, 50],
    'decimal': [Decimal('0.5'), Decimal('0.19')],
    'date': [Day(2026, 4, 5), Day(2024, 2, 29)], 'time': [Hour(9, 30), Hour(0, 0)]
}


class Unsure(Exception):
    """The result is left open, such as half a letter."""


def text(data):
    try:
        return data.decode()
    except UnicodeDecodeError:
        raise Unsure


def seconds(time):
    return time.hour * 3600 + time.minute * 60 + time.second


def days(day, count):
    if abs(count) > 10000:
        raise Unsure
    return day + datetime.timedelta(count)


def rounded(how):
    return lambda amount, places: amount.quantize(Decimal(1).scaleb(-places), how)


# What each gives, what it takes, and the same in Python. Texts are counted in bytes, or in letters where the name ends with W.
FUNCTIONS = [
    ('string', '({} + {})', 'string string', lambda s, t: s + t),
    ('string', 'Left({}, {})', 'string small', lambda s, n: text(s.encode()[:n])),
    ('string', 'LeftW({}, {})', 'string small', lambda s, n: s[:n]),
    ('string', 'Right({}, {})', 'string small', lambda s, n: text(s.encode()[-n:]) if n else ''),
    ('string', 'RightW({}, {})', 'string small', lambda s, n: s[-n:] if n else ''),
    ('string', 'Mid({}, {} + 1)', 'string small', lambda s, n: text(s.encode()[n:])),
    ('string', 'MidW({}, {} + 1, {})', 'string small small', lambda s, n, m: s[n:n + m]),
    ('string', 'Upper({})', 'string', lambda s: ''.join(c if c == 'ß' else c.upper() for c in s)),
    ('string', 'Lower({})', 'string', str.lower),
    ('string', 'Trim({})', 'string', lambda s: s.strip(' ')),
    ('string', 'LeftTrim({})', 'string', lambda s: s.lstrip(' ')),
    ('string', 'RightTrim({})', 'string', lambda s: s.rstrip(' ')),
    ('string', 'Fill({}, {})', 'string small', lambda s, n: text((s.encode() * n)[:n])),
    ('string', 'Space({})', 'small', lambda n: ' ' * n),
    ('string', 'String({})', 'long', str),
    ('long', 'Len({})', 'string', lambda s: len(s.encode())),
    ('long', 'LenW({})', 'string', len),
    ('long', 'Pos({}, {})', 'string string', lambda s, t: s.encode().find(t.encode()) + 1 if t else 0),
    ('long', 'PosW({}, {})', 'string string', lambda s, t: s.find(t) + 1 if t else 0),
    ('long', 'LastPos({}, {})', 'string string', lambda s, t: s.encode().rfind(t.encode()) + 1 if t else 0),
    ('long', '({} + {})', 'long long', lambda n, m: n + m),
    ('long', '({} - {})', 'long long', lambda n, m: n - m),
    ('long', '({} * {})', 'long long', lambda n, m: n * m),
    ('long', '(-{})', 'long', lambda n: -n),
    ('long', 'Abs({})', 'long', abs),
    ('long', 'Sign({})', 'decimal', lambda d: (d > 0) - (d < 0)),
    ('long', 'Min({}, {})', 'long long', min),
    ('long', 'Max({}, {})', 'long long', max),
    ('long', 'Mod({}, 7)', 'long', lambda n: int(math.fmod(n, 7))),
    ('long', 'Year({})', 'date', lambda a: a.year),
    ('long', 'Month({})', 'date', lambda a: a.month),
    ('long', 'Day({})', 'date', lambda a: a.day),
    ('long', 'DayNumber({})', 'date', lambda a: a.isoweekday() % 7 + 1),
    ('long', 'DaysAfter({}, {})', 'date date', lambda a, b: (b - a).days),
    ('long', 'Hour({})', 'time', lambda z: z.hour),
    ('long', 'Minute({})', 'time', lambda z: z.minute),
    ('long', 'Second({})', 'time', lambda z: z.second),
    ('long', 'SecondsAfter({}, {})', 'time time', lambda z, y: seconds(y) - seconds(z)),
    ('decimal', '({} + {})', 'decimal decimal', lambda d, e: d + e),
    ('decimal', '({} - {})', 'decimal long', lambda d, n: d - n),
    ('decimal', '({} * {})', 'long decimal', lambda n, d: n * d),
    ('decimal', 'Abs({})', 'decimal', abs),
    ('decimal', 'Min({}, {})', 'decimal decimal', min),
    ('decimal', 'Max({}, {})', 'decimal decimal', max),
    ('decimal', 'Round({}, 1)', 'decimal', lambda d: rounded(ROUND_HALF_UP)(d, 1)),
    ('decimal', 'Truncate({}, 1)', 'decimal', lambda d: rounded(ROUND_DOWN)(d, 1)),
    ('date', 'RelativeDate({}, {})', 'date long', days),
] + [('boolean', f'({{}} {sign} {{}})', f'{kind} {kind}', compare) for kind in ('long', 'decimal', 'date', 'time') for sign, compare in (
    ('=', lambda one, other: one == other), ('<>', lambda one, other: one != other), ('<', lambda one, other: one < other),
    ('>=', lambda one, other: one >= other))]


def leaf(dice, kind):
    """A variable or a literal: the text, with texts in single quotes, and the value for each row."""
    names = ['k'] if kind == 'small' else [name for name, one in COLUMNS.items() if one == kind]
    if dice.random() < 0.7:
        name = dice.choice(names)
        return name, [row[list(COLUMNS).index(name)] for row in ROWS]
    value = dice.choice(LITERALS[kind])
    if kind == 'string':
        return f"'{value}'", [value] * len(ROWS)
    if kind in ('date', 'time'):
        return f'{kind}({value.strftime("%Y, %m, %d" if kind == "date" else "%H, %M, %S")})', [value] * len(ROWS)
    return str(value), [value] * len(ROWS)


def expression(dice, kind, depth):
    """What is computed with a null is null."""
    fitting = [one for one in FUNCTIONS if one[0] == kind]
    if not depth or not fitting:
        return leaf(dice, kind)
    _, form, kinds, compute = dice.choice(fitting)
    arguments = [expression(dice, one, dice.randint(0, depth - 1)) for one in kinds.split()]
    rows = zip(*(values for _, values in arguments))
    values = [None if None in row else compute(*row) for row in rows]
    if any(isinstance(one, (int, Decimal)) and abs(one) > 10**8 for one in values):
        raise Unsure
    return form.format(*(one for one, _ in arguments)), values


def shown(value):
    if isinstance(value, Decimal):
        return f'{value + 0:.4f}'   # a zero has no sign
    return 'null' if value is None else str(value).lower() if isinstance(value, bool) else str(value)


SHOW = ['if IsNull(x) then return "null"', 'case ClassName(x)', 'when "date"', '   return String(x, "yyyy-mm-dd")', 'when "time"',
        '   return String(x, "hh:mm:ss")', 'when "decimal"', '   return String(x, "0.0000")', 'end case', 'return String(x)']
GETTERS = {'string': 'String', 'boolean': 'String', 'long': 'Number', 'decimal': 'Decimal', 'date': 'Date', 'time': 'Time'}


def filling():
    """Statements that fill the rows."""
    for number, row in enumerate(ROWS, 1):
        yield 'store.InsertRow(0)'
        for (name, kind), value in zip(COLUMNS.items(), row):
            if value is not None:
                written = f'"{value}"' if kind == 'string' else f'{kind}("{value}")' if kind in ('date', 'time') else value
                yield f'store.SetItem({number}, "{name}", {written})'


def make(seed):
    dice, expressions = random.Random(seed), []
    while len(expressions) < 300:
        kind = dice.choice(['string', 'long', 'decimal', 'date', 'boolean'])
        try:
            expressions.append((kind, *expression(dice, kind, dice.randint(1, 3))))
        except Unsure:
            pass
    columns = ' '.join(f'column(name={name} type={kind}{" scale=2" * (kind == "decimal")})' for name, kind in COLUMNS.items())
    lines = ['string mistake', 'long row', 'store = create DataStore', f'store.Create("{columns} compute(name=c value=\'1\')", mistake)']
    lines += [*filling(), 'for row = 1 to store.RowCount()']
    lines += [f'   {name} = store.GetItem{GETTERS[kind]}(row, "{name}")' for name, kind in COLUMNS.items()]
    lines += ['   Scripts()', 'end for', 'Columns()']
    scripts, computed = [], []
    for kind, form, values in expressions:
        scripts += [f'say("# {form}")', f'say(Show({form.replace(chr(39), chr(34))}))']
        column = f"If(IsNull({form}), 'null', If({form}, 'true', 'false'))" if kind == 'boolean' else form
        computed += [f'say("# column {form}")', f'say(store.Modify("c.value=~\"{column}~\""))', f'for row = 1 to {len(ROWS)}']
        computed += [f'   say(Show(store.GetItem{GETTERS[kind]}(row, "c")))', 'end for']
    files = application('expressions', ['DataStore store'] + [f'{kind} {name}' for name, kind in COLUMNS.items()], lines)
    files['Show.srf'] = routine('global function', 'Show', ['any x'], SHOW, 'string')
    files['Scripts.srf'] = routine('global subroutine', 'Scripts', [], scripts)
    files['Columns.srf'] = routine('global subroutine', 'Columns', [], ['long row'] + computed)
    printed = [line for row in range(len(ROWS)) for _, form, values in expressions for line in (f'# {form}', shown(values[row]))]
    printed += [line for _, form, values in expressions for line in (f'# column {form}', '', *map(shown, values))]
    return files, printed


if __name__ == '__main__':
    check(make, 1, 2)
