#!/usr/bin/env python3
"""clerk.py DESK [SEED COUNT [STEPS]]: somebody works in windows, by keys and clicks at random.

Each window has two lists with columns of any kind, whose scripts refuse some values, leave out others or change further ones. After each
step all that can be asked is compared with what was there before: an item changes only by an event, and becomes what was seen in its field;
what somebody has typed arrives, also with mistakes that were taken back, and with other programs, timers and saving in between; what was
saved is in the database. Then the same keys and clicks come without a pause, and must lead to the same. Of what goes wrong the fewest steps
are shown.

What all windows have in common lies in desk/. DESK is the program random_desk, which tells what it can be asked."""

import json
import pathlib
import random
import re
import subprocess
import sys
import tempfile
from decimal import Decimal, InvalidOperation
from itertools import groupby

HERE = pathlib.Path(__file__).resolve().parent
COUNTRIES = {'us': '', 'german': 'sDecimal , sThousand . iDate 1 sDate .', 'swiss': "sDecimal . sThousand ' iDate 1 sDate ."}
KEYS = dict(Back=8, Tab=9, Return=13, Shift=16, Control=17, Alt=18, Escape=27, PageUp=33, PageDown=34, End=35, Home=36, Left=37, Up=38, Right=39,
            Down=40, Delete=46, F4=115, F6=117)

def key(name, *held):
    return ' '.join(['key', str(KEYS.get(name) or ord(name))] + [str(KEYS[each]) for each in held])


SAVE = key('S', 'Control')
READ, HIDE = key('R', 'Control'), key('H', 'Control')   # as timers do
TO_FIRST = key('Home', 'Control')


# ---- what is typed into a column, and the item that it means


def words(dice, country):
    text = dice.choice(["O'Brien", 'Zoë & Co.', 'a"b', 'tail ', '12'])
    return text, text


def pattern(signs):   # a letter for any, 0 for a digit
    def entry(dice, country):
        text = ''.join(dice.choice('0123456789') if c == '0' else dice.choice('abxy') if c == 'a' else c for c in signs)
        return text, re.sub('[ -]', '', text).upper()
    return entry


def number(places, highest, unit=1):
    def entry(dice, country):
        value = Decimal(dice.choice([0, 7, 12, 345, 1234, 98765])) % highest
        if places and dice.random() < .6: value += Decimal(dice.randint(1, 10**places - 1)).scaleb(-places)
        return str(value).replace('.', ',' if country == 'german' else '.'), str(value * unit)
    return entry


def date(*forms):
    def entry(dice, country):
        year, month, day = dice.choice([(2026, 2, 28), (1999, 12, 31), (2024, 2, 29), (2026, dice.randint(1, 12), dice.randint(1, 28))])
        return dice.choice(forms).format(y=year, m=month, d=day), f'{year}-{month:02}-{day:02}'
    return entry


def time(*forms):
    def entry(dice, country):
        hour, minute = dice.choice([(0, 0), (8, 30), (23, 59), (dice.randint(0, 23), dice.randint(0, 59))])
        return dice.choice(forms).format(h=hour, m=minute), f'{hour:02}:{minute:02}:00'
    return entry


def one_of(*choices):
    return lambda dice, country: dice.choice(choices)


ON_PAPER, IN_FULL = ('{d}.{m}.{y}', '{d:02}.{m:02}.{y}'), '{d:02}{m:02}{y}'
KINDS = {   # the type of a column, its other attributes, a value in the database, what is typed
    'plain': ('string', 'width=90', 'Anna', words),
    'lines': ('string', 'width=120 height=40 edit.multiline=yes', 'two lines', words),
    'short': ('string', 'width=60 edit.limit=5 edit.case=upper', 'ABC', pattern('aa00a')),
    'phone': ('string', 'width=100 edit(style=mask mask="### ### ## ##")', '0440420618', pattern('000 000 00 00')),
    'code': ('string', 'width=70 edit(style=mask mask="!!-####")', 'AB1234', pattern('aa-0000')),
    'whole': ('long', 'width=60', 20, number(0, 100000)),
    'money': ('decimal', 'width=80 scale=2 format="#,##0.00"', 1234.25, number(2, 100000)),
    'masked': ('decimal', 'width=80 scale=2 edit(style=mask mask="#,##0.00")', 1.5, number(2, 10000)),
    'percent': ('decimal', 'width=70 scale=4 format="0.0 %"', 0.075, number(1, 1000, Decimal('.01'))),
    'rate': ('decimal', 'width=70 scale=4 edit(style=mask mask="##0.0 %")', 0.2, number(1, 1000, Decimal('.01'))),
    'day': ('date', 'width=80 format="dd.mm.yyyy"', '2026-02-28', date(*ON_PAPER)),
    'due': ('date', 'width=80 edit(style=mask mask="dd.mm.yyyy")', '1999-12-31', date(*ON_PAPER, IN_FULL)),
    'time': ('time', 'width=70 format="hh:mm"', '23:59:00', time('{h}:{m:02}')),
    'ring': ('time', 'width=70 edit(style=mask mask="hh:mm")', '08:30:00', time('{h}:{m:02}', '{h:02}{m:02}')),
    'state': ('string', 'width=80 value(show=Due data=O) value(show=Paid data=P)', 'O', one_of('DO', 'PP')),
    'any_state': ('string', 'width=80 edit.editable=yes value(show=Due data=O)', 'O', one_of(('Due', 'O'), ('new', 'new'))),
    'buyer': ('string', 'width=90 list(object=names show=name data=code)', 'A', one_of('AA', 'BB')),
    'sent': ('long', 'width=50 edit.style=check', 1, None),
    'radio': ('string', 'width=130 edit(style=radio columns=2) value(show=Yes data=Y) value(show=No data=N)', 'Y', None),
}
BESIDE = {'remark': words, 'code': pattern('aa-0000'), 'day': date(*ON_PAPER, IN_FULL), 'amount': number(2, 10000, 100),
          'town': one_of(('Uelzen', 'Uelzen'), ('Oslo', 'Oslo')), 'pieces': number(0, 100), 'node': words, 'entry': words}   # other fields
LABELS = 'node', 'entry'     # items that are renamed
CHOSEN = 'state', 'buyer'   # by a letter
SEEN = dict(['DO', 'PP', 'AA', 'BB'])   # which items these letters are


# ---- what is chosen by keys: these keys, and what follows from them for the item that stands there


def turned(*values):
    return ['type  '], lambda item, pressed: values[(values.index(item) + 1) % len(values)] if item in values else values[0]


def slid(item, pressed):
    for each in pressed: item = max(0, min(100, int(item) + STEPS[each]))
    return str(item)


def by_letter(*items):
    return ['type ' + item[0] for item in items], lambda item, pressed: next(one for one in items if one[0] == pressed[-1][-1])


STEPS = {key(name): step for name, step in dict(Left=-1, Right=1, PageUp=-20, PageDown=20, Home=-100, End=100).items()}
SIZES = ['small', 'medium', 'large']
PRESSED = {
    'sent': turned('1', '0'), 'paid': turned('true', 'false'), 'undecided': turned('false', 'true', 'third'),
    'size': ([key('Left'), key('Right')], lambda item, pressed: SIZES[(SIZES.index(item) + STEPS[pressed[0]]) % 3]), 'level': (list(STEPS), slid),
    'country': by_letter('Austria', 'Belgium', 'Chile', 'Denmark'), 'colour': by_letter('amber', 'blue', 'crimson', 'dun', 'emerald', 'ivory')
}
OTHERS = [*BESIDE, *list(PRESSED)[1:]]


def same(item, wanted):
    if item == wanted or {item, wanted} <= {'', '<null>'}: return True
    try:
        return Decimal(item.replace(',', '.')) == Decimal(wanted.replace(',', '.'))   # texts of numbers are the country's
    except InvalidOperation:
        return re.sub('[ -]', '', item) == re.sub('[ -]', '', wanted)


# ---- the window


def put_on_tabs(text):
    """All controls stand on a page of a TabControl, where scripts and clicks find them by way of that."""
    names = '|'.join(['a', 'b', *BESIDE, *PRESSED, *SIZES, r'\w+_it'])
    text = re.sub(rf'"(?:~.|[^"~])*"|(?<![\w.])(main\.)?({names})(?=[.),]| and )',
                  lambda found: f'{found[1] or ""}tabs.page.{found[2]}' if found[2] else found[0], text)
    text = re.sub(r'^event tabs\.page\.', 'event ', text, flags=re.M).replace('parent.', 'main.')
    return re.sub(r'^(type \w+ from \w+ within) desk_window', r'\1 page', text, flags=re.M)


TABS = '''
type tabs from TabControl within desk_window
   integer Width = 4150
   integer Height = 2450
end type
type page from UserObject within tabs
   string Text = "All"
end type
type other from UserObject within tabs
   string Text = "Nothing"
end type
'''


class Window:
    def __init__(self, seed):
        dice = self.dice = random.Random(seed)
        self.seed, self.country, self.tables = seed, dice.choice(list(COUNTRIES)), ''
        self.is_shared = dice.random() < .25
        self.has_details = not self.is_shared and dice.random() < .4
        events = ''
        self.columns, self.keys, self.grouped = {}, {}, {}
        for name in 'ab':
            if name == 'a' or not self.is_shared: columns = dice.sample(list(KINDS), dice.randint(2, 7))
            self.columns[name] = ['id'] + columns
            events += self.events(name, columns)
        self.files = {path.name: path.read_text() for path in (HERE / 'desk').iterdir()}
        self.files['make_tables.srf'] = f'global subroutine make_tables ()\n{self.tables}end subroutine\n'
        sheet = 'Open(frame)\n   OpenSheet(main, frame)'
        openings = dice.choice([('Open(main)', 'Open(news)'), (sheet, 'Open(news)'), (sheet, 'OpenSheet(news, frame)')])
        for name, opening in zip(('open_main', 'open_news'), openings):
            self.files[name + '.srf'] = f'global subroutine {name} ()\n   {opening}\nend subroutine\n'
        self.files['main.srw'] = f'global type main from desk_window\nend type\n{events}{self.colleague()}'
        if dice.random() < .3:
            for name in 'desk_window.srw', 'main.srw', 'desk_menu.srm': self.files[name] = put_on_tabs(self.files[name])
            self.files['desk_window.srw'] = self.files['desk_window.srw'].replace('\ntype ', TABS + 'type ', 1)
        self.files['intl'] = COUNTRIES[self.country]

    def colleague(self):
        """Functions of timers, by which somebody else changes an item in the database."""
        self.others, functions = {}, ''
        for column in self.columns['a'][1:3]:
            if not KINDS[column][3] or column in self.keys['a']: continue   # another key is another row
            (item, value), row = self.value(column), self.dice.choice([1, 1, 2])
            name = f'Colleague{len(self.others)}'
            self.others['timer ' + name] = str(row), column, item
            functions += f'public function string {name} ()\n   execute immediate "update a set {column} = {value} where id = {row}";\n'
            functions += '   commit;\n   return ""\nend function\n'
        return functions

    def value(self, column):
        """An item, and how a script's SQL has it."""
        item = KINDS[column][3](self.dice, self.country)[1]
        return item, item if KINDS[column][0] in ('long', 'decimal') else "'" + item.replace("'", "''").replace('"', '~"') + "'"

    def events(self, name, columns):
        dice, rules = self.dice, ''
        keys = dice.choice([0, 1, 1, 1, 1, 2])
        self.keys[name] = [['id', *columns], ['id'], ['id', columns[0]]][keys]
        text = f'rowscape(processing={dice.choice(["grid", "grid", "form"])})'
        belongs = name == 'b' and self.has_details
        condition = ' where :owner in (owner, 0)" arg(name=owner type=number))' if belongs else '")'
        text += f' retrieve(statement="select id, {", ".join(columns)} from {name}{condition} update(table={name})'
        text += f' column(name=id type=long key={"no" if keys == 0 else "yes"} width=30 edit.displayonly=yes)'
        for column in columns:
            rule = dice.choice(['edit.required=yes', 'nulls_allowed=no', f'validate="Len(String({column})) <> 4" message="Not these"'] + [''] * 17)
            text += f' column(name={column} type={KINDS[column][0]} {KINDS[column][1]} {rule}{" key=yes" * (keys == 2 and column == columns[0])})'
            rule = dice.choice([
                'if Mod(Len(data), 4) = 3 then answer = 1', 'if Mod(Len(data), 4) = 2 then answer = 2', 'post Sort()', 'AcceptText()', 'SetRow(1)',
                'MessageBox("Changed", data)', 'parent.Hear("moved")\n      remark.SetFocus()', 'post Forgive()\n      Open(question)',
                'parent.Hear("gone")\n      post DeleteRow(row)', f'SetItem(row, "{column}", data)\n      answer = 2',
                'GetFullState(all)\n      SetFullState(all)'
            ] + [''] * 14)
            if rule.startswith('SetItem') and KINDS[column][0] != 'string' or belongs and 'gone' in rule: rule = ''
            if rule: rules += f'   if rso.name = "{column}" then\n      {rule}\n   end if\n'
        text += dice.choice([f' sort(by={columns[0]}) group(by={columns[0]} header(height=20 compute(value="Count(id)")) footer(height=8))', ' sort(by=id)', f' sort(by="{columns[0]} desc")', ' footer(compute(value="Count(id)"))', '', ''])
        self.isForm = 'processing=form' in text if name == 'a' else self.isForm
        self.grouped[name] = 'group(' in text   # by the first column
        if name == 'a' or not self.is_shared:
            self.tables += f'   execute immediate "create table {name} (id integer primary key, {", ".join(columns + ["owner"] * belongs)})";\n'
            for row in range(1, dice.choice([2, 4, 30])):
                values = ['null' if dice.random() < .25 else repr(KINDS[column][2]) for column in columns] + [str(dice.randint(1, 3))] * belongs
                if self.grouped[name] and KINDS[columns[0]][3] and dice.random() < .5: values[0] = self.value(columns[0])[1]
                self.tables += f'   execute immediate "insert into {name} values ({row}, {", ".join(values)})";\n'
        text = text.replace('"', '~"')
        return f'''event {name}.Constructor ()
   string mistake
   Create("{text}", mistake)
   if mistake <> "" then parent.Hear("mistake|" + mistake)
   {'main.a.ShareData(this)' if name == 'b' and self.is_shared else 'ReadDetails()' if belongs else 'Retrieve()'}
   IsReadApart = {not self.is_shared and not self.has_details}
   HasDetails = {self.has_details}
end event
event {name}.ItemChanged ()
   blob all
   long answer, id
   id = GetItemNumber(row, "id")   // a box lets others delete rows above it
{rules}   parent.Hear("changed|{name}|" + String(id) + "|" + rso.name + "|" + String(answer))
   return answer
end event
'''


class Gone(Exception):
    """The program has ended, or doesn't answer as it should."""


class State:
    """All that stands in the window, and what its events have heard."""
    def __init__(self, desk):
        answers = desk.ask('call State', 'boxes', 'focus', 'call Details', 'call Under')
        parts = answers[0].split('\x03')
        if len(parts) != 5 + len(OTHERS): raise Gone(answers[0])
        self.boxes, (self.focus, self.text) = answers[1], answers[2].split(' ', 1)
        self.heard = [one.split('|') for one in parts[0].split('\x04')[:-1]]
        self.at = {name: at.split('|', 2) for name, at in zip('ab', parts[1:3])}   # the row's number, the column, what was typed
        self.rows = {name: {line.split('\x01')[0]: line.split('\x01')[1:] for line in rows.split('\x02')[:-1]} for name, rows in zip('ab', parts[3:5])}
        self.beside = dict(zip(OTHERS, parts[5:]))
        if answers[3]: self.rows['b'] = {**{line.split('\x01')[0]: line.split('\x01')[:-1] for line in answers[3].split('\x02')[:-1]}, **self.rows['b']}
        if self.focus in SIZES: self.focus, self.button = 'size', self.focus
        self.row, self.field, self.room = under(answers[4], self.rows['a'])


def under(answer, rows):
    """The row of the first list that lies below the pointer, by its key, the field there, and how many rows there is room for."""
    band, field, room = answer.split('|')
    number = int((band.split('\t') + ['0'])[1] or 0)
    return [*rows][number - 1] if 0 < number <= len(rows) else None, field.split('\t')[0], int(room) / 10


class Desk:
    """The program in which a window is used, again and again."""
    def __init__(self, program, window, folder):
        for name, text in window.files.items(): (folder / name).write_text(text)
        self.process = subprocess.Popen([program, folder], stdin=subprocess.PIPE, stdout=subprocess.PIPE, stderr=subprocess.STDOUT, encoding='utf-8')
        self.begin()

    def begin(self):
        """What was cut in the last windows would come into these, and their rows stay below the pointer."""
        self.do('clip 12', 'over main 0 0', 'serve')

    def do(self, *commands):
        self.process.stdin.write(''.join(command + '\n' for command in commands))

    def ask(self, *commands):
        self.do(*commands)
        return self.answers(len(commands))

    def answers(self, count):
        self.process.stdin.flush()
        answers, self.others = [], []   # and whatever else the program writes
        while len(answers) < count:
            line = self.process.stdout.readline()
            if not line: raise Gone('\n'.join(self.others[-20:]))
            (answers if line[0] == '=' else self.others).append(line[1:-1].replace('\\n', '\n').replace('\\r', '\r').replace('\\\\', '\\'))
        return answers

    def again(self):
        self.do(*[key('Escape'), 'serve'] * 4)
        answer = self.ask('again')[0]
        if answer != 'ended': raise Gone(answer)
        self.begin()


# ---- who works there


class Clerk:
    LEAVING = [key('Tab'), key('Tab', 'Shift'), key('Up'), key('Down'), key('Return'), 'letter k']
    MEANWHILE = [   # in the middle of what is typed
        ['leave', 'return'], ['leave', 'timer Arrive', 'return'], [SAVE], [READ], [HIDE], ['wheel a 2'], ['wheel a -3'],
        ['timer Tell', key('Return')], ['timer TellAndGoBack', 'timer Forget'], ['timer Ask', 'look', key('Escape')],
        ['timer Warn'], ['timer ReadOther'], ['timer SortAll'], ['timer Arrive'], ['timer Depart'], ['timer Adjust'],
        ['timer Save'], ['timer Accept'], ['timer Lead']
    ]

    OTHER_WORK = ['HideOne', 'HideOne', 'HideMost', 'HideAll', 'Take', 'Discard', 'Carry', 'Refill', 'Share', 'Depart', 'SortAll', 'Arrive']   # of timers, in the rows
    COLLEAGUES = ['timer Hire', 'timer Dismiss', 'timer DismissFirst']

    def __init__(self, window, desk):
        self.window, self.desk, self.dice = window, desk, random.Random(window.seed + 1)
        desk.do('answer')
        self.entered = None   # where something whole was typed in the last step, and the item that it means
        self.isSelected = False   # the text of the field, which was entered by a key or refused
        self.told = {}        # the values of the other fields
        self.chosen = set()   # the lists where he has been in a row
        self.written = {}     # what somebody else has made of rows of the first list in the database, since it was read
        self.dismissed = set()   # rows that somebody else has deleted there
        self.reads_later = False   # a timer wanted to read the first list while a box was open: that waits until all is saved
        self.hidden = '0'     # the row that the filter keeps back, unless he types there
        self.steps = []       # the commands of each, and what was entered

    def choose(self, now):
        dice, what = self.dice, self.dice.random()
        if self.entered and what < .7: what = .9
        if not self.entered and dice.random() < .08: return self.pointing(), None
        place = self.place(now)
        kind = place and (BESIDE.get(place[0]) or (KINDS[place[2]][3] if place[2] in KINDS else None))
        chosen = place and PRESSED.get(place[2] or place[0])
        if what < .4 and chosen:
            isNamed = place[0] in ('country', 'colour')   # and may have been typed into just before: that would be one name
            pressed = [dice.choice(chosen[0])] * dice.choice([1, 1, 2] if place[0] == 'level' else [1])
            return ['look', *[key('Escape')] * isNamed, *pressed], (place, None)   # else they may belong to a text that has come to no field
        if what < .4 and kind:
            typed, item = kind(dice, self.window.country)
            entered = place, item
            if place[2] in CHOSEN:   # it belongs to no other word, and a name that isn't there chooses nothing
                isChosen = not same(self.item(now, place), SEEN.get(now.text[:1], ''))   # and taken over when its list closes
                isThere = dice.random() < .7 or isChosen
                return [key('Escape'), 'type ' + typed + 'xa' * (not isThere)], entered if isThere else (place, self.item(now, place))
            if place[0] in LABELS: return ['serve', 'timer Rename', key('Home'), key('End', 'Shift'), 'type ' + typed], entered
            whole = [key('A', 'Control')] if place[2] == 'lines' else [key('Home'), key('End', 'Shift')]
            if self.isSelected and place[1] and place[2] != 'lines': whole = []
            if dice.random() < .1: return whole + ['clip ' + typed, key('V', 'Control')], entered
            at = dice.randint(0, len(typed) - 1)
            wrong = re.sub('[0-9]', '1', typed[at:at + dice.choice([0, 0, 1, 2])])
            commands = whole + ['type ' + typed[:at] + wrong] + [key('Back')] * len(wrong) + ['type ' + typed[at:]]
            at = dice.randint(0, len(commands))
            while dice.random() < .4:
                commands[at:at] = [each for command in dice.choice([dice.choice(self.MEANWHILE + [[each] for each in self.window.others]), self.reading()]) for each in ('serve', command, 'serve')]
            if SAVE in commands and place[1] and KINDS[place[2]][0] != 'string':   # that number is finished, and he types the next one
                commands = commands[:len(commands) - commands[::-1].index(SAVE)] + ['serve', 'type ' + typed]
            if self.showsOne(now): commands = [each for each in commands if each[:7] != 'wheel a']   # which leads to another record
            return [each for at, each in enumerate(commands) if each not in ('timer Lead', HIDE) or place[0] == 'a' and self.is_typing(commands[:at])], entered
        if what < .43: return ['serve', *self.reading(), 'serve'], None
        if what < .5: return ['type ' + ''.join(dice.choice('0123456789.,-:/ abDPxyZë') for _ in range(dice.randint(1, 3))), 'serve', 'pause 550'], None   # one letter on a button waits
        if what < .6: return [key(dice.choice(['Back', 'Delete', 'Home', 'End', 'Left', 'Right'])) for _ in range(dice.randint(1, 3))], None
        if what < .65: return [key(dice.choice('AZXCV'), 'Control')], None
        if what < .68: return [key('Escape')], None
        if what < .7: return [key('F4'), key('Down'), key(dice.choice(['Return', 'Escape', 'Tab']))], None
        if what < .72: return [SAVE], None
        if what < .88: return [dice.choice(self.LEAVING + [key('PageUp'), key('PageDown')])], None
        if what < .89: return [f'drag {dice.choice("ab")} {dice.randint(95, 700)} {dice.choice([8, dice.randint(2, 160)])} {dice.randint(-90, 90)} {dice.randint(-9, 9)}'], None
        if what < .94: return [f'click {dice.choice("ab")} {dice.randint(5, 700)} {dice.randint(2, 160)}'] * dice.choice([1, 1, 2]), None
        if what < .96: return [f'click {dice.choice([each for each in OTHERS if each != "size"] + list(SIZES))} {dice.randint(3, 80)} 8'], None
        return [f'click {dice.choice(["insert", "delete", "sort", "filter", "keep", "accept", "read", "ask"])}_it 20 8'], None

    def pointing(self):
        """He is about to click on a row, perhaps while timers change the list, or types behind a click, and looks for the first row or another one."""
        place = f'a {self.dice.randint(40, 790)} {self.dice.randint(26, 155)}'
        if self.dice.random() < .4: return ['look', f'over {place}', *self.others_work(), f'click {place}']
        return self.dice.choice([[f'over {place}'], ['look', f'over {place}', f'click {place}', 'type 7', key('Tab')], ['wheel a -5', TO_FIRST, 'over a 40 32'],
                                 [f'wheel a {self.dice.choice([-2, -1, 1])}', 'over a 60 60']])

    def reading(self):
        """Colleagues change something, and a timer reads the lists again; or it does something else to their rows."""
        if self.dice.random() < .1: return ['meanwhile ' + self.dice.choice(['ReadAgain', *self.OTHER_WORK])]
        if self.dice.random() < .1: return ['timer HideAndAsk', 'look', key('Escape')]
        if self.dice.random() < .4: return ['timer ' + self.dice.choice(self.OTHER_WORK) for _ in range(self.dice.choice([1, 1, 2]))]
        away, back = self.dice.choice([([], []), ([], []), ([], []), (['leave'], ['return'])])
        return [*away, *self.others_work(), *back]

    def others_work(self):
        return [*[self.dice.choice(['timer Hire', *self.COLLEAGUES, *self.window.others, *self.window.others]) for _ in range(self.dice.choice([0, 1, 1, 2]))], 'timer ReadAgain']

    def showsOne(self, now): return self.window.isForm and now.room <= 2

    def has_typed(self, commands): return any(each[:5] == 'type ' and len(each) > 5 for each in commands)

    def is_typing(self, before):   # and hasn't saved it by a key, or taken it back
        saved = [at for at, each in enumerate(before) if each == SAVE]
        since = before[saved[-1] if saved else 0:]
        return sum(len(each) - 5 for each in since if each[:5] == 'type ') > since.count(key('Back'))

    def place(self, now):
        """The list or field that has the keys, and the row and the column there."""
        if now.focus not in now.at: return (now.focus, '', '') if now.focus in OTHERS else None
        row, column, _ = now.at[now.focus]
        return (now.focus, row, self.window.columns[now.focus][int(column) - 1]) if row != '0' and column != '0' else None

    def item(self, now, place):
        name, row, column = place
        return now.rows[name][row][self.window.columns[name].index(column)] if row else now.beside[name]

    def work(self, count, steps=None):
        """These steps, or new ones: what is wrong after the last one, or None."""
        now = State(self.desk)
        if not now.rows['a']: raise Gone(f'nothing was read: {now.heard}')
        self.changes(now, now)
        for i in range(len(steps) if steps else count):
            commands, entered = steps[i] if steps else self.choose(now)
            self.steps.append((commands, entered))
            written, aimed = {}, None
            for at, command in enumerate(commands):
                other = self.window.others.get(command)
                if other and not same(self.stored().get(other[0], {}).get(other[1], other[2]), other[2]): written[other[:2]] = other[2]
                if command in self.COLLEAGUES: was_there = self.stored()
                if command in ('timer ReadAgain', READ) and self.desk.ask('call Unsaved') == ['0']:
                    isTyped = self.has_typed(commands[:at])
                    lists = 'ab' if self.window.is_shared else 'a'
                    unread = {**self.written, **written}   # what he is typing over
                    wasSaved = isTyped and not self.is_typing(commands[:at])
                    if wasSaved and entered and entered[0][1:] in unread: entered = None   # and others have changed it since
                    self.written, written = {item: unread[item] if isTyped else None for item in unread if self.place(now) in [(name, *item) for name in lists]}, {}
                beeps = self.desk.ask('beeps')
                self.desk.do(command, 'serve')
                if command[:5] in ('click', 'drag ') and self.desk.ask('beeps') != beeps: self.desk.do('look')   # he hears that it has led nowhere
                if command[:5] == 'over ': aimed = under(self.desk.ask('call Under')[0], now.rows['a'])[:2]
                if command in self.COLLEAGUES: self.dismissed |= {*was_there} - {*self.stored()}
            before, now = now, State(self.desk)
            was_read = self.was_read('a', now) or now.heard.count(['again', 'a']) > commands.count('timer ReadAgain') + commands.count(READ)   # with a box
            if was_read: self.written, written = {}, dict.fromkeys(written)   # before that, or after
            self.written.update(written)
            if entered and entered[1] is None:
                place = entered[0]
                if self.place(before) != place: entered = None   # with fewer steps
                else: entered = place, PRESSED[place[2] or place[0]][1](before.button if place[0] == 'size' else self.item(before, place), commands[1:])
            wrong = self.aims(before, now, commands, aimed) or self.changes(before, now) or self.stays(before, now, commands) or self.saved(now) or self.left(before, now, commands) or self.pressed(now, entered)
            if wrong: return wrong
            self.chosen -= {name for name in 'ab' if self.was_read(name, now) or not all(now.rows.values()) or name == 'b' and ['row', 'a'] in now.heard
                            or before.at[name][0] == '0'}
            if now.focus in now.at and now.at[now.focus][0] != '0': self.chosen.add(now.focus)
            isRefused = any(one[0] == 'wrong' or one[0] == 'changed' and one[4] != '0' for one in now.heard)
            isSelected = any(one[0] == 'wrong' or one[0] == 'changed' and one[4] == '1' for one in now.heard)
            self.isSelected = commands[0] in self.LEAVING and (self.place(before) != self.place(now) or isSelected)
            self.entered = None if isRefused else entered
            if self.entered and entered[0][0] in 'ab' and self.has_gone(entered[0][0], before, now): self.entered = None
            if self.entered and entered[0][0] == 'b' and self.window.has_details and ['row', 'a'] in now.heard: self.entered = None   # others were there
            if self.entered and self.place(before) == entered[0] != self.place(now) and not any([each] in now.heard for each in ('moved', 'gone', 'taken')):
                return f'{entered[0]} has lost the keys'
        return None

    def changes(self, before, now):
        told = {tuple(one[1:4]) for one in now.heard if one[0] == 'changed'}
        self.hidden = ([self.hidden] + [one[1] for one in now.heard if one[0] == 'hidden'])[-1]
        if self.window.is_shared: told |= {('ab'[one == 'a'], *rest) for one, *rest in told}
        self.reads_later |= bool(now.boxes) and ['again', 'a'] in now.heard
        reading = [['again', 'a'], ['taken'], ['gone']] + [['kept']] * self.reads_later
        stored = self.stored() if any(each in now.heard for each in reading) else {}   # and even rows may be kept back by the filter
        for name in 'ab':
            if self.was_read(name, now): continue
            for row in before.rows[name]:
                if row not in now.rows[name] and ['gone'] not in now.heard and ['taken'] not in now.heard and row not in self.dismissed and row != self.hidden and (row not in stored or int(row) % 2): return f'row {row} of {name} has gone'
                for column, old, new in zip(self.window.columns[name], before.rows[name][row], now.rows[name].get(row, [])):
                    if old == new or (name, row, column) in told or (row, column, new) in self.window.others.values() or same(stored.get(row, {}).get(column, '?'), new): continue
                    return f'{column} {row} of {name}: {old!r} became {new!r}, and nobody was told'
        if self.window.is_shared and now.rows['a'] != now.rows['b']: return 'shared rows differ'
        for name in OTHERS:
            if before.beside[name] != now.beside[name] and name not in (before.focus, now.focus) and ['moved'] not in now.heard: return f'{name} has changed'
            if ['modified', name] in now.heard or name not in self.told: self.told[name] = now.beside[name]
            if name != now.focus and self.told[name] != now.beside[name]: return f'{name} became {now.beside[name]!r}, and nobody was told'

    def aims(self, before, now, commands, aimed):
        """He hits the row that he sees, whatever timers do to the others, and changes nothing in a field that he hasn't chosen."""
        rows, old = [*now.rows['a']], [*before.rows['a']]
        isGrouped = self.window.grouped['a'] or (self.window.is_shared and self.window.grouped['b'])
        his, row = before.at['a'][0], before.row
        # Between two of these a list at its top has nowhere to scroll to. Who clicks before he can have seen that still hits his row.
        removing = [each for each in commands if each[6:10] in ('Hide', 'Take', 'Disc', 'Depa')]
        isByOthers = all(each in ('serve', 'leave', 'return') or each[:5] == 'timer' for each in commands) and len(removing) + ('timer Arrive' in commands) < 2
        if row in old and row in rows and row != now.row and isByOthers:
            around = [(each.index(row), len(each) - each.index(row)) for each in (old, rows)]
            place = self.place(before)
            isTyping = place and place[:2] == ('a', his) and not same(before.at['a'][2], self.item(before, place))
            isPushed = isTyping and his in rows and old.index(row) - old.index(his) != rows.index(row) - rows.index(his)   # by the row where he types
            isLong = min(len(old), len(rows)) > now.room and not self.showsOne(now)   # else there is nowhere to scroll to, or the current one is seen
            if isLong and all(a <= b for a, b in zip(*around)) and not isGrouped and not isPushed: return f'{row} was under the pointer, and now {now.row}'
        if {*rows} < {*old} and not any(one[0] == 'changed' for one in now.heard) and not isGrouped:
            isFiltered = commands == ['click filter_it 20 8'] and his in old and ['gone'] in now.heard and ['taken'] not in now.heard   # by a timer, while a box was open
            if isFiltered and now.at['a'][0] != next((each for each in old[old.index(his):] if each in rows), rows[-1] if rows else '0'): return f'{his} was kept back, and he is in {now.at["a"]}'
            others = {each for each in commands if each[:4] not in ('serv', 'type', 'key ')}
            old = next((one[1].split() for one in now.heard if one[0] == 'order'), old)
            if others and others <= {'timer HideOne', 'timer HideMost'} and rows != [each for each in old if each in rows]: return f'his row stands elsewhere: {old} became {rows}'
        if TO_FIRST in commands and rows and before.focus == 'a' == now.focus and (self.place(now) or ' ' * 3)[2] != 'lines' and now.at['a'][0] == rows[0] != now.row: return 'the first row is not seen'
        if commands[-1] == 'over a 60 60' and self.showsOne(now) and now.room < 1.5 and now.at['a'][0] not in ('0', now.row): return f'sees {now.row}, and is in {now.at["a"]}'
        if aimed and now.focus == 'a' and commands[-1][:6] == 'click ' and aimed[0] in rows and now.at['a'][0] not in (aimed[0], his, '0'): return f'he has aimed at {aimed[0]}, and is in {now.at["a"]}'
        if aimed and aimed[1] == '' and commands[-2:] == ['type 7', key('Tab')]:
            for one in now.heard:
                if one[:2] == ['changed', 'a'] and (*one[1:4],) != self.place(before): return f'has typed into {one[1:4]} by a click on no field'

    def stays(self, before, now, commands):
        """Whoever works in a list that is read again stays in his row. When a timer has done so and it has gone, he is in none, wherever the keys are."""
        row, read = before.at['a'][0], now.at['a'][0]
        others = {each for each in commands if each[:5] == 'timer'}
        if others == {'timer HideOne'} and commands.count('timer HideOne') == 1 and self.is_typing(commands[:commands.index('timer HideOne')]):
            place = self.place(before)
            if place and place[:2] == ('a', self.hidden) == (now.focus, row) and row not in now.rows['a']: return f'{row} was kept back while he typed there'
        isReading = commands == ['click read_it 20 8'] and ['read', 'a'] in now.heard and ['gone'] not in now.heard
        if isReading and row != '0' and 'a' in self.chosen and not self.has_gone('a', before, now) and read != row:
            return f'a: was in {row} when he read it again, and is in {read}'
        since = next((at for at, each in enumerate(commands) if each[:5] == 'timer'), 0)
        if ['gone'] in now.heard or not all(each in ('serve', 'leave', 'return') or each[:5] in ('timer', 'type ') for each in commands[since:]): return None
        his = now.at['a'][0]
        if self.window.grouped['a'] and not any(one[:3] == ['changed', 'a', his] for one in now.heard) and ['again', 'a'] in now.heard and his in now.rows['a'] and his not in self.stored():
            items = {row: all[1] for row, all in now.rows['a'].items()}
            others = {row: item for row, item in items.items() if row != his}
            headings, fewest = (len(list(groupby(each.values()))) for each in (items, others))
            if headings > fewest + (items[his] not in others.values()): return f'{his} has a heading of its own: {items}'
        for name in 'ab':
            row, column = before.at[name][:2]
            worked = 'a' if self.window.is_shared else name
            if READ in commands[:since] and now.focus != name and name not in self.chosen: continue   # it began at its first row
            if ['again', worked] not in now.heard and ['worked', worked] not in now.heard and ['taken'] not in now.heard or self.was_read(name, now): continue
            if row == '0':
                hasMoved = any(each[:4] == 'key ' for each in commands[:since])   # into one by himself
                if name == 'a' and before.rows[name] and now.at[name][0] != '0' and not hasMoved: return f'{name}: he was in no row, and is in {now.at[name]}'
                continue
            has_gone = self.has_gone(name, before, now)
            if not has_gone and sum(now.heard.count(each) for each in (['taken'], ['again', 'a'], ['worked', 'a'])) < 2 and now.at[name][:2] != [row, column]: return f'{name}: was in {row}, column {column}, is in {now.at[name]}'
            if has_gone and (now.focus == name or name in self.chosen) and now.at[name][0] not in (row, '0'):
                return f'{name}: {row} has gone, and he is in {now.at[name]}'

    def has_gone(self, name, before, now):
        """The row where he was, as its keys tell, or the one to which it belongs."""
        row = before.at[name][0]
        items = [each.rows[name].get(row, []) for each in (before, now)]
        keys = [[item for column, item in zip(self.window.columns[name], each) if column in self.window.keys[name]] for each in items]
        return keys[0] != keys[1] or row == '0' != now.at[name][0] or name == 'b' and self.window.has_details and self.has_gone('a', before, now)

    def was_read(self, name, now): return ['read', 'a' if self.window.is_shared else name] in now.heard

    def stored(self):
        """The rows of the first list as the database has them."""
        rows = [line.split('\x01') for line in self.desk.ask('call Saved')[0].split('\x02')[:-1]]
        return {row[0]: dict(zip(self.window.columns['a'], row)) for row in rows}

    def saved(self, now):
        if ['kept'] not in now.heard or ['arrived'] in now.heard: return None
        stored = self.stored()
        for id, row in now.rows['a'].items():
            if id in self.dismissed: continue
            if id not in stored: return f'{row} was not saved'
            for column, item in zip(self.window.columns['a'], row):
                wanted = self.written.get((id, column), item)
                if wanted is not None and not same(stored[id][column], wanted): return f'{column} {id}: {stored[id][column]!r} was saved, not {wanted!r}'

    def pressed(self, now, entered):
        """What was chosen by a key is there at once, but for a list that is open."""
        place, wanted = entered or (None, None)
        if not place or place[0] == 'country' or not PRESSED.get(place[2] or place[0]) or self.place(now) != place or self.was_read(place[0], now): return None
        if any(one[0] == 'changed' and one[1:4] == [*place] and one[4] != '0' for one in now.heard): return None
        if not same(self.item(now, place), wanted): return f'{place}: pressed for {wanted!r}, has {self.item(now, place)!r}'

    def left(self, before, now, commands):
        """What was typed has become the item of the field that was left, unless a script has heard of it and answered otherwise."""
        place = self.place(before)
        if not self.entered or self.entered[0] != place or len(commands) > 1: return None
        name, row, column = place
        if row and ['cancelled'] in now.heard and ['kept'] not in before.heard: return f'{column}: what is typed was not taken back first'
        if self.place(now) == place: return None
        wanted = self.entered[1]
        if not row: return None if same(now.beside[name], wanted) else f'{name}: typed {wanted!r}, has {now.beside[name]!r}'
        if row not in now.rows[name] or self.was_read(name, now): return None
        heard = [one for one in now.heard if one[1:4] == [name, row, column]]
        if any(one[0] == 'changed' and one[4] != '0' for one in heard): return None
        if self.window.is_shared and any(one[0] == 'changed' and one[1] != name and one[2:4] == [row, column] for one in now.heard): return None
        item = self.item(now, place)
        if not same(item, wanted) or heard[:1] == [['wrong', *place]]: return f'{column}: typed {wanted!r}, seen {before.text!r}, has {item!r}'


def without_pauses(desk, steps, pause):
    """What stands there after these steps."""
    State(desk)
    for i, (commands, _) in enumerate(steps):
        if commands[0] == commands[-1] == 'serve': continue   # a timer's turn comes after all keys
        for command in commands: desk.do(*['serve'] * (command == 'look'), command, *['serve'] * (pause == 1))
        if pause and i % pause == 0: desk.do('serve')
    desk.do('serve')
    state = vars(State(desk))
    desk.again()
    return {**state, 'order': [list(rows) for rows in state['rows'].values()], 'boxes': '', 'row': '', 'field': ''}


def fewest(steps, is_wrong):
    size = len(steps) // 2 or 1
    while size:
        at = 0
        while at < len(steps):
            fewer = steps[:at] + steps[at + size:]
            if fewer and is_wrong(fewer): steps = fewer
            else: at += size
        size //= 2
    return steps


def simplest(played, count, told=60):
    """What is wrong after so many steps, and the fewest of them that lead to the same; `played` gives both. None when nothing is."""
    def kind(wrong): return re.sub(r'[0-9]+', '', wrong or '')[:told]

    wrong, steps = played(None, count)
    if not wrong: return None
    steps = fewest(steps, lambda fewer: kind(played(fewer)[0]) == kind(wrong))
    return played(steps)[0] or wrong, steps


def fault(program, seed, count):
    window = Window(seed)
    with tempfile.TemporaryDirectory() as folder:
        desk = Desk(program, window, pathlib.Path(folder))
        try:
            clerk = Clerk(window, desk)
            wrong = clerk.work(count)
            desk.again()

            def played(steps):
                found = Clerk(window, desk).work(0, steps)
                desk.again()
                return found

            def differs(steps):
                return without_pauses(desk, steps, 1) != without_pauses(desk, steps, 0)

            if wrong:
                steps = fewest(clerk.steps, played)
                wrong = played(steps) or wrong
            elif differs(clerk.steps) and differs(clerk.steps):
                steps = fewest(clerk.steps, differs)
                states = [without_pauses(desk, steps, pause) for pause in (1, 0)]
                wrong = 'without pauses: ' + '; '.join(f'{name} is {states[1].get(name)}, not {states[0].get(name)}' for name in {**states[0], **states[1]} if states[0].get(name) != states[1].get(name))
            return wrong and f'{wrong}\n   {window.country}, {window.columns}\n   {json.dumps([commands for commands, _ in steps], ensure_ascii=False)}'
        except Gone as gone:
            return f'the program has gone: {gone}\n   {json.dumps([commands for commands, _ in clerk.steps][-20:], ensure_ascii=False)}'
        finally:
            desk.process.stdin.close()
            desk.process.wait()


def run(fault, what, usual=(1, 4, 200)):
    """The arguments are the program, and the first seed, their number and that of steps in each, if not the usual ones."""
    first, count, steps = [int(word) for word in sys.argv[2:5]] + list(usual[len(sys.argv[2:5]):])
    faults = 0
    for each in range(first, first + count):
        found = fault(pathlib.Path(sys.argv[1]).resolve(), each, steps)
        if found:
            faults += 1
            print(f'{each}: {found}', flush=True)
    print(f'{count - faults} of {count} {what} are right')
    sys.exit(faults > 0)


if __name__ == '__main__':
    run(fault, 'windows')
