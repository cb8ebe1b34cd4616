#!/usr/bin/env python3
"""files.py KZ [SEED COUNT [FOLDER]]: rows of all types go into text files of every kind and come back, in several countries (see
programs.py). What other programs read in these files, and in the table that the SQL makes, is compared, too."""

import csv
import datetime
import decimal
import random
import sqlite3

from programs import application, check

COUNTRIES = [
    '', 'sDecimal=,\nsThousand=.\nsShortDate=dd.mm.yyyy\n', 'sDecimal=,\nsThousand=.\nsShortDate=dd.mm.yy\n',
    'sDecimal=,\nsThousand= \nsShortDate=dd/mm/yyyy\n', 'sDecimal=.\nsThousand=’\nsShortDate=dd.mm.yyyy\n',
    'sDecimal=,\nsThousand=.\nsShortDate=d-m-yy\nsTime=.\n', 'sShortDate=yyyy-mm-dd\n'
]
PIECES = [
    ',', ';', '\t', '"', "'", '\n', '\r\n', ' ', '.', '|', '\\', '~', '=', '-', '@', '0', '12,5', '1.234', '1/2', 'Berg', 'Ulm', 'é', 'Łódź', 'Ωμέγα',
    'город', '東京', '😀', '€', ', ', '; ', '",', '";', ',"', ';"', 'null', 'NULL', '007', '%', '\r', 'long ' * 60, '\x1a', '\xa0', '\x01'
]
CHOICES = " value(show=Paid data=P) value(show=P data=X)"
SHOWN_DATES = [f" format='{mask}'" for mask in ('dd.mm.yyyy', 'dd/mm/yyyy', 'mm/dd/yyyy', 'yyyy-mm-dd', 'dd-mm-yy', 'd. mmmm yyyy')]
# How people see and type the values, which is nothing to files.
ATTRIBUTES = {
    'string': [' length=4000', " edit(style=mask mask='!!-##')", CHOICES, ' edit.case=upper'],
    'long': [" value(show=1 data=5) value(show=5 data=1) value(show=Lamp data=0)", " format='#,##0'", " edit(style=mask mask='###,###')"],
    'double': [f" format='{mask}'" for mask in ('#,##0.00', '0.0 %', '#,##0.00 "€"', '0.00;(0.00)', '0')],
    'date': SHOWN_DATES + [" edit(style=mask mask='dd.mm.yyyy')"],
    'time': [" format='hh:mm'", " format='h:mm am/pm'"],
    'datetime': SHOWN_DATES + [" format='dd.mm.yyyy hh:mm'"]
}


def quoted(text):
    for sign, escape in ('~', '~~'), ('"', '~"'), ('\n', '~n'), ('\r', '~r'), ('\t', '~t'):
        text = text.replace(sign, escape)
    return f'"{text}"'


class Column:
    def __init__(self, dice, number):
        self.name = dice.choice(['name', 'amount', 'customer_number']) + str(number)
        self.type = dice.choice(['string'] * 4 + ['long', 'decimal', 'double', 'date', 'time', 'datetime'])
        self.scale = dice.choice([0, 2, 2, 4, 12]) if self.type == 'decimal' else 0
        self.attributes = dice.choice(['', '', *ATTRIBUTES.get(self.type, ATTRIBUTES['double'])])
        if self.type == 'decimal':
            self.attributes += f' scale={self.scale}'
        # A column may have the same kind of text in each row, so that more than one sign could separate its fields.
        self.pieces = dice.sample(PIECES, dice.choice([1, 2, 4, len(PIECES)]))
        self.always = dice.choice(['', '', '', ', ', '; ', ',', ';', '\t', ',"'])

    def value(self, dice):
        if dice.random() < 0.15:
            return None
        if self.type == 'string':
            if self.attributes == CHOICES:
                return dice.choice(['P', 'X', 'other', ''])
            return dice.choice(['', 'a']) + self.always + ''.join(dice.choice(self.pieces) for _ in range(dice.randrange(4)))
        digits = dice.choice([1, 2, 5, 9, 15, 15 if self.type == 'double' else 18])
        number = dice.randrange(-10**digits + 1, 10**digits)
        day = datetime.datetime(dice.choice([1000, 1582, 1850, 1899, 1900, 1931, 1949, 1950, 1999, 2026, 2049, 2050, 2999]), dice.randint(1, 12),
                                dice.randint(1, 28), dice.choice([0, 0, 9, 23]), dice.choice([0, 5, 59]), dice.choice([0, 7, 59]),
                                dice.choice([0, 0, 250000, 1, 999999]))
        tiny_or_huge = float(f'{number}e{dice.choice([0, -1, -3, -digits, 5, 20, -20, 290, -300])}')
        return {
            'long': number, 'decimal': decimal.Decimal(number).scaleb(-dice.randint(0, self.scale) if number else 0),
            'double': tiny_or_huge, 'date': day.date(), 'time': day.time(), 'datetime': day
        }[self.type]

    def literal(self, value):
        if self.type == 'string':
            return quoted(value)
        parts = []
        if 'date' in self.type:
            parts.append(f'Date({value.year}, {value.month}, {value.day})')
        if 'time' in self.type:
            parts.append(f'Time({value.hour}, {value.minute}, {value.second}, {value.microsecond})')
        if parts:
            return parts[0] if len(parts) == 1 else f'DateTime({", ".join(parts)})'
        return f'{value:f}' if self.type == 'decimal' else str(value)


def ways(dice, columns):
    """How a file is written: the statement, the file, and its first line with values."""
    for _ in range(12):
        headings = dice.random() < 0.5
        ending = dice.choice(['csv', 'txt']) if columns > 1 else 'txt'   # a column alone has no tab that would tell it from others
        sign = dice.choice([',', ';', '~t'])
        yield dice.choice([
            (f'SaveAs("own.csv", SaveCsv, {headings})', 'own.csv', 1 + headings),
            (f'SaveAs("own.{ending}", SaveText, {headings})', f'own.{ending}', 1 + headings),
            ('SaveAs("", SaveClipboard, false)', '', 1),
            (f'SaveAsAscii("own.{ending}", "{sign}", "~"", "{dice.choice(["~n", "~r~n"])}")', f'own.{ending}', 2),
        ])


COMPARING = '''global subroutine Compare (DataStore one, DataStore other, long columns, long count, string way)
   long row, column
   string a, b
   say("# " + way)
   if count <> one.RowCount() and not (count = -1 and one.RowCount() = 0) then say("count " + String(count))
   for row = 1 to one.RowCount()
      for column = 1 to columns
         a = one.GetItemString(row, column)
         b = other.GetItemString(row, column)
         if IsNull(a) and not IsNull(b) then a = ""
         if IsNull(a) and IsNull(b) then continue
         if IsNull(b) then b = "(null)"
         if not (a = b) then say("row " + String(row) + ", column " + String(column) + ": " + a + " is " + b)
      end for
   end for
end subroutine
'''


def make(seed):
    dice = random.Random(seed)
    columns = [Column(dice, number) for number in range(dice.choice([1, 1, 2, 2, 3, 4, 7]))]
    rows = [[column.value(dice) for column in columns] for _ in range(dice.choice([0, 1, 1, 2, 3, 20]))]
    described = ' '.join(f'column(name={column.name} type={column.type}{column.attributes})' for column in columns)
    lines = ['string mistake', 'DataStore one, other', 'one = create DataStore', 'other = create DataStore']
    lines += [f'if {store}.Create({quoted(described)}, mistake) <> 1 then say(mistake)' for store in ('one', 'other')]
    for number, row in enumerate(rows, 1):
        lines.append('one.InsertRow(0)')
        lines += [
            f'one.SetItem({number}, {at}, {column.literal(value)})' for at, (column, value) in enumerate(zip(columns, row), 1) if value is not None
        ]
    expected = []
    for writing, file, first in ways(dice, len(columns)):
        reading = f'ImportFile("{file}", {first})' if file else 'ImportClipboard()'
        title = writing.translate(str.maketrans('"', "'", '~'))
        lines += ['other.Reset()', f'one.{writing}', f'Compare(one, other, {len(columns)}, other.{reading}, "{title}")']
        expected.append('# ' + title)
    lines += ['one.SaveAs("last.csv", SaveCsv, true)', 'one.SaveAs("last.txt", SaveText, true)', 'one.SaveAs("last.sql", SaveSql, true)']
    files = application('files', [], lines)
    files['Compare.srf'] = COMPARING
    files['settings/win.ini'] = '[intl]\n' + dice.choice(COUNTRIES)
    texts = [at for at, column in enumerate(columns) if column.type == 'string']

    def look(folder):
        """What others read."""
        wanted = [[row[at] or '' for at in texts] for row in rows]
        for name, separator in ('last.csv', ','), ('last.txt', '\t'):
            with open(folder / name, newline='') as file:
                read = [[(row or [''])[at] for at in texts] for row in csv.reader(file, delimiter=separator)][1:]
            if read != wanted:
                yield f'{name}: {read}, not {wanted}'
        database = sqlite3.connect(':memory:')
        database.executescript((folder / 'last.sql').read_bytes().decode())
        for row, found in zip(rows, database.execute('select * from last')):
            for column, value, there in zip(columns, row, found):
                if value is not None and column.type in ('long', 'decimal', 'double'):
                    value = float(value)
                    if not isinstance(there, str) and abs(value - there) <= abs(value) * 1e-15:
                        continue
                if column.type in ('date', 'time', 'datetime') and value is not None:
                    value, there = str(value), there + '0' * (26 if column.type == 'datetime' else 15)
                    if there.startswith(value):
                        continue
                if value != there:
                    yield f'last.sql: {there!r}, not {value!r}'

    return files, expected, look


check(make, 1, 6)
