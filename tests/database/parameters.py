#!/usr/bin/env python3
"""parameters.py KZ [SEED COUNT]: a statement gives the same with parameters as with the same values written into it.

Statements are made at random, with values of each type in each place where one may stand, and in SELECT as well as in INSERT, whose values
some ODBC drivers send in another way. They run on SQLite, or on the server that VELMORANDINE_SERVER tells."""

import os
import pathlib
import random
import re
import shutil
import subprocess
import sys
import tempfile

HERE = pathlib.Path(__file__).resolve().parent
SERVER = os.environ.get('VELMORANDINE_SERVER', '')
DATABASE = 'SQLite' if not SERVER else re.match('Driver=(\\w+)', SERVER)[1]
MOMENT = 'datetime' if DATABASE == 'MariaDB' else 'timestamp'
GREATEST = 'max' if DATABASE == 'SQLite' else 'greatest'
TRUE, FALSE = ('1', '0') if DATABASE == 'SQLite' else ('true', 'false')

TABLE = [
    'create table hits (id integer)',
    f'create table items (id integer, whole integer, price decimal(10,2), rate double precision, name varchar(40), made date, stamp {MOMENT}, flag boolean)',
    f"insert into items values (1, 3, 12.50, 0.5, '12', '2024-03-01', '2024-03-01 08:30:00', {TRUE})",
    f"insert into items values (2, 25, 25, 12.5, 'abc', '2024-02-29', '1999-12-31 23:59:59', {FALSE})",
    f"insert into items values (3, 0, 0, -3.25, '025', '1999-12-31', '2024-02-29 00:00:00', {TRUE})",
    'insert into items values (4, null, null, null, null, null, null, null)',
    f"insert into items values (5, 7, 100.25, 100.25, 'x?y', '2030-01-01', '2030-01-01 12:00:00', {FALSE})",
]
VALUES = {
    'long': ['3', '25', '7', 'null'],
    'decimal': ['12.50', '25', '3', '0.5', '20.00', '100.25', 'null'],
    'double': ['12.5', '25', '0.5', 'null'],
    'string': ['12', 'abc', '025', '12.50', '', 'null'],
    'boolean': ['true', 'false', 'null'],
    'date': ['2024-02-29', '2024-03-01', 'null'],
    'datetime': ['2024-02-29 00:00:00', '2024-03-01 08:30:00', 'null'],
}
COLUMN = {'string': 'name', 'boolean': 'flag', 'date': 'made', 'datetime': 'stamp'}
CONDITIONS = [
    '{c} = {v}', '{v} = {c}', '{c} <> {v}', '{c} in ({v}, {v})', 'coalesce({c}, {v}) = {v}', '{v} is null or {c} = {v}', '{v} = {v}',
    'nullif({c}, {v}) is null', 'case when {c} = {v} then 1 else 0 end = 1', '{c} = (select {v})', '{c} in (select {c} from items where {c} = {v})'
]
ORDERED = ['{c} < {v}', '{v} >= {c}', '{c} between {v} and {v}', '{v} between {c} and {v}', '{c} = (select max({c}) from items where {c} < {v})']


def literal(kind, value):
    if value == 'null' and DATABASE == 'PostgreSQL' and kind == 'decimal':
        return 'cast(null as numeric)'
    if value == 'null' or kind == 'long':
        return value
    if kind == 'decimal':
        return value if '.' in value else value + '.0'
    if kind == 'double':
        return f"cast('{value}' as double precision)" if DATABASE == 'PostgreSQL' else value + 'e0'
    if kind == 'boolean':
        return TRUE if value == 'true' else FALSE
    word = {'date': 'date ', 'datetime': 'timestamp '}.get(kind, '') if DATABASE != 'SQLite' else ''
    return f"{word}'{value}'"


class Statement:
    """One at random. A value stands in it as ?0 to ?3."""

    def __init__(self, dice):
        self.dice, self.values = dice, []
        make = dice.choice([self.of_one_type, self.of_numbers, self.of_numbers, self.of_groups, self.of_result])
        self.text = make()

    def value(self, *kinds):
        if len(self.values) == 4:
            return None
        kind = self.dice.choice(kinds)
        self.values.append((kind, self.dice.choice(VALUES[kind])))
        return f'?{len(self.values) - 1}'

    def of_one_type(self):
        kind = self.dice.choice(list(COLUMN))
        pattern = self.dice.choice(CONDITIONS + ORDERED * (kind != 'boolean')).replace('{c}', COLUMN[kind])
        return 'select id from items where ' + re.sub('{v}', lambda _: self.value(kind), pattern) + ' order by id'

    def of_numbers(self):
        return f'select id from items where {self.condition(3)} order by id'

    def of_result(self):
        return f'select {self.number(3)} from items where id = 1'

    def of_groups(self):
        amount = lambda: self.value('decimal', 'long', 'double')
        return f'select count(*) from items group by flag having sum(price) > {amount()} or max(price * 1) = {amount()} order by 1'

    def number(self, depth):
        any_number = lambda: self.number(depth - 1)
        choice = self.dice.randrange(12 if depth > 0 else 4)
        if choice < 4:
            given = self.value('decimal', 'decimal', 'long', 'double') if choice < 2 else None
            return given or self.dice.choice(['price', 'whole', 'items.price', '3', '12.50'])
        return [
            lambda: f'({any_number()} {self.dice.choice("+-*")} {any_number()})', lambda: f'coalesce({any_number()}, {any_number()})',
            lambda: f'case when {self.condition(depth - 1)} then {any_number()} else {any_number()} end', lambda: f'abs({any_number()})',
            lambda: f'(select sum({any_number()}) from items x where {self.condition(depth - 1)})',
            lambda: f'nullif({any_number()}, {any_number()})', lambda: f'({any_number()}) / 4', lambda: f'{GREATEST}({any_number()}, {any_number()})'
        ][choice - 4]()

    def condition(self, depth):
        any_number = lambda: self.number(depth - 1)
        sign = self.dice.choice(['=', '<', '>', '<=', '>=', '<>'])
        return self.dice.choice([
            lambda: f'{any_number()} {sign} {any_number()}', lambda: f'{any_number()} between {any_number()} and {any_number()}',
            lambda: f'{any_number()} in ({any_number()}, {any_number()})', lambda: f'({any_number()} {sign} {any_number()} or id = 2)',
            lambda: f'not {any_number()} {sign} {any_number()}'
        ])()

    def lines(self):
        """With parameters and without, each as a SELECT and as what an INSERT has written."""
        order = [self.values[int(number)] for number in re.findall(r'\?(\d)', self.text)]
        marked = re.sub(r'\?\d', '?', self.text), [part for value in order for part in value]
        written = re.sub(r'\?(\d)', lambda found: literal(*self.values[int(found[1])]), self.text), []
        for text, parts in marked, written:
            yield '\t'.join([text] + parts)
        if self.text.startswith('select id'):
            for text, parts in marked, written:
                yield 'delete from hits'
                yield '\t'.join(['insert into hits ' + text] + parts)
                yield 'select id from hits order by id'


def same(one, other):
    """Databases write a number in several ways."""
    def plain(text):
        try:
            return f'{float(text):.9g}'
        except ValueError:
            return text
    return [plain(part) for part in one.split('|')] == [plain(part) for part in other.split('|')]


def main():
    seed, count = map(int, sys.argv[2:4] or (1, 600))
    dice = random.Random(seed)
    statements = [one for one in (Statement(dice) for _ in range(count)) if 0 < len(re.findall(r'\?\d', one.text)) < 5]
    with tempfile.TemporaryDirectory() as folder:
        shutil.copytree(HERE / 'parameters', f'{folder}/parameters')
        lines = TABLE + [line for one in statements for line in one.lines()]
        pathlib.Path(folder, 'parameters', 'statements.txt').write_text('\n'.join(lines) + '\n')
        environment = dict(os.environ, VELMORANDINE_HOME=f'{folder}/settings')
        login = SERVER or f'Driver=SQLite3;Database={folder}/cases.db;StepAPI=1;BigInt=1'
        done = subprocess.run([pathlib.Path(sys.argv[1]).resolve(), 'run', 'parameters', login], cwd=folder, env=environment,
                              capture_output=True, stdin=subprocess.DEVNULL)
    printed = [text.strip() for text in re.split('^#\n', done.stdout.decode(), flags=re.MULTILINE)][1:]
    if len(printed) != len(lines):
        sys.exit(f'{len(printed)} of {len(lines)} lines ran: {done.stderr.decode()[:500]}')
    answers = iter(printed[len(TABLE):])
    faults = compared = 0
    for one in statements:
        got, wanted = next(answers), next(answers)
        pairs = [(got, wanted)]
        if one.text.startswith('select id'):
            after = [next(answers) for _ in range(6)]
            pairs.append((after[1] or after[2], after[4] or after[5]))
        for got, wanted in pairs:
            if wanted.startswith('refused'):   # as a division by zero
                continue
            compared += 1
            if not same(got, wanted):
                faults += 1
                print(f'{one.text} {one.values}\n   gives {got[:200]}, not {wanted[:200]}')
    print(f'{compared - faults} of {compared} answers are right')
    sys.exit(faults > 0 or compared < count)


main()
