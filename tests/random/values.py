"""Types of scripts, each with four values: how a script makes and shows them, and what it must show.

Here a text stands for each simple value, the one that the script shows. Structures are dictionaries, and arrays are lists. An `any` always
holds the same type, so that a value looks the same in it."""

import copy


class Type:
    """`code` is part of the names that belong to the type, and `word` stands in declarations."""
    bounds, is_array = '', False
    parts = ()   # types that it consists of

    def __init__(self, code, word=None):
        self.code, self.word = code, word or code

    def __str__(self):
        return self.code

    def declared(self, name):
        return f'{self.word} {name}{self.bounds}'

    def filling(self, place, number):
        """Statements that give the value with this number to a place."""
        return [f'{place} = Make{self.code}({number})']

    def making(self):
        """The body of the function that makes a value."""
        lines = [self.declared('x'), 'case number']
        for number in range(4):
            lines += [f'when {number}'] + ['   ' + line for line in self.filling_parts(number)]
        return lines + ['end case', 'return x']


class Simple(Type):
    """Its fourth value is null."""

    def __init__(self, code, word, *values, shown='String(x)', initial='0'):
        super().__init__(code, word)
        self.values, self.text, self.first = values, shown, initial

    def initial(self):
        return self.first

    def value(self, number):
        return self.values[number][1] if number < 3 else 'null'

    def filling(self, place, number):
        return [f'{place} = {self.values[number][0]}' if number < 3 else f'SetNull({place})']

    def filling_parts(self, number):
        return self.filling('x', number)

    def showing(self):
        return ['if IsNull(x) then return "null"', f'return {self.text}']

    def shown(self, value):
        return value


class Structure(Type):
    def __init__(self, code, **fields):
        super().__init__(code)
        self.fields, self.parts = fields, tuple(fields.values())

    def initial(self):
        return {name: kind.initial() for name, kind in self.fields.items()}

    def value(self, number):
        return {name: kind.value((number + i) % 4) for i, (name, kind) in enumerate(self.fields.items())}

    def filling_parts(self, number):
        fields = enumerate(self.fields.items())
        return [line for i, (name, kind) in fields for line in kind.filling(f'x.{name}', (number + i) % 4)]

    def showing(self):
        return ['string line = "<"'] + [f'line += Show{kind}(x.{name}) + "|"' for name, kind in self.fields.items()] + ['return line + ">"']

    def shown(self, value):
        return '<' + ''.join(kind.shown(value[name]) + '|' for name, kind in self.fields.items()) + '>'


class Array(Type):
    """With `size` items, or else with three, two, one and none."""
    is_array = True

    def __init__(self, item, size=0):
        super().__init__(f'{item}s{size or ""}', item.word)
        self.item, self.size, self.parts, self.bounds = item, size, (item,), f'[{size or ""}]'

    def initial(self):
        return [self.item.initial() for _ in range(self.size)]

    def value(self, number):
        return [self.item.value((number + i) % 4) for i in range(self.size or 3 - number)]

    def filling(self, place, number):
        items = range(self.size or 3 - number)
        emptied = [] if self.size else [f'{place} = No{self.code}']
        return emptied + [line for i in items for line in self.item.filling(f'{place}[{i + 1}]', (number + i) % 4)]

    def showing(self):
        turn = f'   line += Show{self.item}(x[i]) + ","'
        return ['string line = "{"', 'long i', 'for i = 1 to UpperBound(x)', turn, 'end for', 'return line + "}"']

    def shown(self, value):
        return '{' + ''.join(self.item.shown(item) + ',' for item in value) + '}'


class Any(Type):
    EMPTY = 'nothing yet'

    def __init__(self, held):
        super().__init__(f'{held}Any', 'any')
        self.held, self.parts, self.value = held, (held,), held.value

    def initial(self):
        return self.EMPTY

    def shown(self, value):
        return value if value is self.EMPTY else self.held.shown(value)

    def making(self):
        lines = super().making()
        return [self.held.declared('held')] + lines[:-1] + ['x = held'] + lines[-1:]

    def filling_parts(self, number):
        return self.held.filling('held', number)

    def showing(self):
        lines = [self.held.declared('held'), 'held = x', f'return Show{self.held}(held)']
        # No object has no class either.
        return lines if isinstance(self.held, Object) else [f'if ClassName(x) = "any" then return "{self.EMPTY}"'] + lines


class Thing:
    """An object, which all variables share that hold it."""

    def __init__(self, name):
        self.name, self.is_alive = name, True

    def __deepcopy__(self, memo):
        return self


class Object(Type):
    """Its fourth value is none."""

    def initial(self):
        return None

    def value(self, number):
        return Thing(str(number)) if number < 3 else None

    def making(self):
        return ['Thing x', 'if number = 3 then return x', 'x = create Thing', 'x.Name = String(number)', 'return x']

    def showing(self):
        return ['if not IsValid(x) then return "none"', 'return "thing " + x.Name']

    def shown(self, value):
        return f'thing {value.name}' if value and value.is_alive else 'none'


LONG = Simple('Long', 'long', ('21', '21'), ('-3', '-3'), ('2000000000', '2000000000'))
INTEGER = Simple('Integer', 'integer', ('7', '7'), ('-3', '-3'), ('32000', '32000'))
UNSIGNED = Simple('Unsigned', 'ulong', ('21', '21'), ('3', '3'), ('4000000000', '4000000000'))
DOUBLE = Simple('Double', 'double', ('0.5', '0.5'), ('-1.25', '-1.25'), ('1234567.5', '1234567.5'))
DECIMAL = Simple('Decimal', 'decimal', ('12.345', '12.345'), ('-0.5', '-0.5'), ('123456789012.25', '123456789012.25'))
PRICE = Simple('Price', 'decimal(2)', ('12.34', '12.34'), ('-0.5', '-0.50'), ('123456789012.25', '123456789012.25'),
               shown='String(x, "0.00")', initial='0.00')
BOOLEAN = Simple('Boolean', 'boolean', ('true', 'true'), ('false', 'false'), ('true', 'true'), initial='false')
TEXT = Simple('Text', 'string', ('"ab"', 'ab'), ('"a text that needs memory of its own"', 'a text that needs memory of its own'),
              ('""', ''), shown='x', initial='')
BYTES = Simple('Bytes', 'blob', ('Blob("bytes")', 'bytes'), ('Blob("more bytes than fit beside")', 'more bytes than fit beside'),
               ('Blob("c")', 'c'), initial='')
COLOR = Simple('Color', 'Color', ('Green', 'green'), ('Blue', 'blue'), ('Red', 'red'), shown='ColorName(x)', initial='red')
DATE = Simple('Day', 'date', ('Date(2026, 12, 23)', '2026-12-23'), ('Date(1999, 1, 31)', '1999-01-31'), ('Date(2024, 2, 29)', '2024-02-29'),
              shown='String(x, "yyyy-mm-dd")', initial='1900-01-01')
TIME = Simple('Hour', 'time', ('Time(10, 20, 30)', '10:20:30'), ('Time(0, 0, 1)', '00:00:01'), ('Time(23, 59, 59)', '23:59:59'),
              shown='String(x, "hh:mm:ss")', initial='00:00:00')
MOMENT = Simple('Moment', 'datetime', ('DateTime(Date(2026, 12, 23), Time(10, 20, 30))', '2026-12-23 10:20:30'),
                ('DateTime(Date(1999, 1, 31), Time(0, 0, 1))', '1999-01-31 00:00:01'),
                ('DateTime(Date(2024, 2, 29), Time(12, 0, 0))', '2024-02-29 12:00:00'), shown='String(x, "yyyy-mm-dd hh:mm:ss")',
                initial='1900-01-01 00:00:00')
SIMPLE = [LONG, INTEGER, UNSIGNED, DOUBLE, DECIMAL, PRICE, BOOLEAN, TEXT, BYTES, COLOR, DATE, TIME, MOMENT]
THING = Object('Thing')
PLAIN = Structure('Plain', n=LONG, amount=DOUBLE, price=PRICE, at=TIME, color=COLOR)
RICH = Structure('Rich', n=LONG, name=TEXT, numbers=Array(LONG), names=Array(TEXT), data=BYTES, three=Array(LONG, 3))
NESTED = Structure('Nested', n=LONG, rich=RICH, several=Array(RICH), something=Any(TEXT), plain=PLAIN)
SINGLE = SIMPLE + [PLAIN, RICH, NESTED, THING]

copied = copy.deepcopy


def all_parts(types):
    """These types and those that they consist of, by their codes."""
    found = {}
    for one in types:
        found.update({**all_parts(one.parts), one.code: one})
    return found


def variables(types):
    """A global variable of each type, and for arrays one that stays as it began."""
    return [kind.declared('Global' + code) for code, kind in types.items()] + \
        [kind.declared('No' + code) for code, kind in types.items() if kind.is_array]


def routine(kind, name, parameters, lines, result=''):
    body = ''.join(f'   {line}\n' for line in lines)
    return f'{kind} {result}{" " if result else ""}{name} ({", ".join(parameters)})\n{body}end {kind.split()[-1]}\n'


def sources(types):
    """Files with the types' declarations, and with the functions that make and show their values."""
    color = ['case x', 'when Red', '   return "red"', 'when Green', '   return "green"', 'end case', 'return "blue"']
    files = {
        'Color.sru': 'global type Color enumeration\n   Red\n   Green\n   Blue\nend type\n',
        'ColorName.srf': routine('global function', 'ColorName', ['Color x'], color, 'string'),
        'Thing.sru': 'global type Thing from NonVisualObject\npublic:\n   string Name\nend type\n',
    }
    for code, one in types.items():
        files[f'Show{code}.srf'] = routine('global function', f'Show{code}', [one.declared('x')], one.showing(), 'string')
        if not one.is_array:
            files[f'Make{code}.srf'] = routine('global function', f'Make{code}', ['long number'], one.making(), one.word)
        if isinstance(one, Structure):
            fields = ''.join(f'   {kind.declared(name)}\n' for name, kind in one.fields.items())
            files[f'{code}.srs'] = f'global type {code} structure\n{fields}end type\n'
    return files
