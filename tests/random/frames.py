#!/usr/bin/env python3
"""frames.py DESK [SEED COUNT [STEPS]]: somebody works in a frame that has a field and a list of its own beside its sheets.

He goes from field to field by the mouse, and from sheet to sheet by their titles, an empty place, Ctrl+F6 and the menu. He closes sheets, types
what is refused, and looks at other programs. Meanwhile timers of frame and sheets show boxes, read the lists again, and open and close sheets. What
he has chosen has the keys, and whatever comes unasked gives them back there with what is half typed. Of what goes wrong the fewest steps are shown."""

import json
import pathlib
import random
import tempfile

from clerk import Desk, Gone, key, run, simplest

FIRST_CLICK = 'wheel main 1'   # and not the second one
SHEETS = 'red', 'green', 'blue'
FIELDS = 'field', 'list', 'other'


def controls(window, x):
    return f'''type field from TextField within {window}
   integer X = {x}
   integer Width = 600
   integer Height = 90
end type
type list from Rowscape within {window}
   string ObjectName = "stock"
   integer X = {x}
   integer Y = 100
   integer Width = 600
   integer Height = 300
end type
type other from TextField within {window}
   integer X = {x + 620}
   integer Width = 300
   integer Height = 90
end type
public subroutine Read ()
   list.Retrieve()
end subroutine
public subroutine Change ()     // these are made anew then
   field.Border = not field.Border
   other.Border = not other.Border
end subroutine
public subroutine Warn ()
   MessageBox("{window}", "It rains")
end subroutine
'''


class Office:
    def __init__(self, seed):
        dice = random.Random(seed)
        self.seed, self.has_menu = seed, dice.random() < .7
        self.files = {'managed': '', 'stock.rso': '''rowscape(processing=grid)
retrieve(statement="select id, n from stock")
column(name=id type=long key=yes visible=no)
column(name=n type=long width=100)
''', 'bar.srm': '''global type bar from Menu
end type
type sheets from Menu within bar
   string Text = "&Window"
end type
type tile from Menu within sheets
   string Text = "&Tile"
end type
''', 'test.sra': '''global type test from Application
end type
event Open ()
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='Driver=SQLite3;Database=:memory:;BigInt=1'"
   connect;
   execute immediate "create table stock (id integer primary key, n integer)";
   insert into stock values (1, 42);
   insert into stock values (2, 43);
   Open(main)
end event
'''}
        for i, name in enumerate(SHEETS): self.files[f'{name}.srw'] = f'''global type {name} from Window
   string Title = "{name}"
   integer Width = 1500
   integer Height = 750
end type
{controls(name, 0)}event Open ()
   Move(0, {i * 800})
   Read()
end event
'''
        each = ''.join(f'''public function string Open_{name} ()
   OpenSheet({name}, this, {int(self.has_menu)}, SheetOriginal)
   return ""
end function
public function string Close_{name} ()
   if IsValid({name}) then Close({name})
   return ""
end function
public function string Read_{name} ()
   if IsValid({name}) then {name}.Read()
   return ""
end function
public function string Change_{name} ()
   if IsValid({name}) then {name}.Change()
   return ""
end function
public function string Warn_{name} ()
   if IsValid({name}) then {name}.Warn()
   return ""
end function
''' for name in SHEETS)
        self.files['main.srw'] = f'''global type main from Window
   WindowType WindowType = WindowFrame
   string MenuName = "{'bar' * self.has_menu}"
   integer Width = 3000
   integer Height = 3000
end type
{controls('main', 0)}event Open ()
   Read()
end event
event Resize ()
   sheet_area.Move(1000, WorkSpaceY())
   sheet_area.Resize(1900, WorkSpaceHeight())
end event
public function string Read_main ()
   Read()
   return ""
end function
public function string Change_main ()
   Change()
   return ""
end function
public function string Warn_main ()
   Warn()
   return ""
end function
{each}'''


class Person:
    """Knows in which window and which control of it he is, and which sheets lie behind each other."""
    def __init__(self, office, desk):
        self.office, self.desk, self.dice = office, desk, random.Random(office.seed + 1)
        self.steps, self.sheets, self.typed = [], [], ''
        self.window, self.at = 'main', {'main': 'field'}

    def choose(self):
        dice, what = self.dice, self.dice.random()
        window, sheet = dice.choice(['main', *self.sheets]), dice.choice(SHEETS)
        if what < .25: return 'type', str(dice.randint(1, 9))
        if what < .4: return 'go', window, dice.choice(FIELDS)
        if what < .5: return 'title', sheet
        if what < .55: return 'inside', sheet
        if what < .6: return 'next',
        if what < .63: return 'menu', sheet
        if what < .67: return 'shut',
        if what < .73: return 'refused', dice.choice(['key', 'main', *SHEETS])
        if what < .85: return 'timer', dice.choice(['Warn', 'Read', 'Change']), window
        if what < .9: return 'warned', window, dice.choice(['Read', 'Change']), dice.choice(['main', self.window, *SHEETS])
        if what < .92: return 'away',
        return dice.choice([('open', sheet), ('end', sheet), ('passes', sheet)])

    def enter(self, sheet, back=None):
        self.back[sheet] = back   # where he was when a timer led here
        self.sheets = [sheet] + [each for each in self.sheets if each != sheet]
        self.window, self.typed = sheet, ''

    def closed(self, sheet):
        window, typed = (self.window == sheet and self.back[sheet]) or (None, '')
        self.opened.remove(sheet)
        self.sheets.remove(sheet)
        if self.window != sheet: return
        if window not in ('main', *self.sheets): window, typed = [*self.sheets, 'main'][0], ''
        if window != 'main': self.enter(window)
        self.window, self.typed = window, typed

    def do(self, what, *how):
        """False when that can't be done now."""
        desk, sheet = self.desk, how[0] if how else ''
        isThere = sheet in self.sheets
        if what == 'type':
            desk.do('type ' + sheet)
            self.typed += sheet
        elif what == 'go':
            if sheet != 'main' and not isThere: return False
            if (self.window, self.at[self.window]) == how: return False
            desk.do(FIRST_CLICK, f'click {sheet}.{how[1]} 20 {28 if how[1] == "list" else 8}')
            if sheet not in ('main', self.window): self.enter(sheet)
            self.window, self.at[sheet], self.typed = sheet, how[1], ''
        elif what in ('title', 'inside', 'menu'):
            if not isThere or what == 'menu' and not self.office.has_menu: return False
            if what == 'menu': desk.do('letter w', 'serve', 'type ' + str(1 + self.opened.index(sheet)))
            else: desk.do(FIRST_CLICK, f'click {sheet} ' + ('100 -12' if what == 'title' else '250 130'))
            if self.window != sheet: self.enter(sheet)
        elif what == 'next':
            if not self.sheets: return False
            desk.do(key('F6', 'Control'))
            self.sheets = self.sheets[1:] + self.sheets[:1]
            if self.window != self.sheets[0]: self.enter(self.sheets[0])
        elif what == 'shut':
            if not self.sheets: return False
            desk.do(key('F4', 'Control'))
            self.closed(self.sheets[0])
        elif what == 'refused':
            if self.at[self.window] != 'list' or sheet not in ('key', 'main') and not isThere: return False
            desk.do('type x', 'serve', FIRST_CLICK, key('Return') if sheet == 'key' else f'click {sheet}.field 20 8', 'serve', 'rest')
            self.typed += 'x'
        elif what == 'timer': desk.do(f'timer {how[0]}_{how[1]}')
        elif what == 'warned': desk.do(f'meanwhile {how[1]}_{how[2]}', f'timer Warn_{how[0]}')
        elif what == 'away': desk.do('leave', 'serve', 'return')
        elif what == 'open':
            if isThere: return False
            desk.do('timer Open_' + sheet)
            self.opened.append(sheet)
            self.at[sheet] = 'field'
            self.enter(sheet, (self.window, self.typed))
        elif what == 'end':
            if not isThere: return False
            desk.do('timer Close_' + sheet)
            self.closed(sheet)
        elif what == 'passes':   # while something is half typed that would be refused
            if isThere or self.at[self.window] != 'list': return False
            desk.do('type x', 'serve', 'timer Open_' + sheet, 'serve', 'rest', 'serve', 'timer Close_' + sheet)
            self.typed += 'x'
        return True

    def work(self, count, steps=None):
        """These steps, or new ones: what is wrong after the last one, or None."""
        self.opened, self.back = [], {}   # the first in the order of the menu
        self.desk.do('answer', 'serve')
        for i in range(len(steps) if steps else count):
            step = steps[i] if steps else self.choose()
            if not self.do(*step): continue
            self.steps.append(step)
            self.desk.do('serve', 'rest', 'serve', 'rest', 'serve')
            where, wrong, boxes = self.desk.ask('where', 'agree', 'boxes')
            if wrong: return wrong
            place, text = where.split(' ', 1)
            wanted = f'{"main." * (self.window != "main")}{self.window}.{self.at[self.window]}'
            if place != wanted: return f'{place} has the keys, not {wanted}'
            if self.typed not in text: return f'{place} has {text}, and {self.typed} was typed there'
            if ('be the value' in boxes) != (step[0] == 'refused'): return f'{step[0]} is told: {boxes}'
            if 'x' in self.typed:
                self.desk.do(key('Escape'), 'serve')
                self.typed = ''
        return None


def fault(program, seed, count):
    office = Office(seed)
    with tempfile.TemporaryDirectory() as folder:
        desk = Desk(program, office, pathlib.Path(folder))

        def played(steps, count=0):
            nonlocal desk
            person = Person(office, desk)
            try:
                wrong = person.work(count, steps)
                desk.again()
            except Gone as gone:
                wrong = f'the program has gone: {gone}'
                desk.process.kill()
                desk = Desk(program, office, pathlib.Path(folder))
            return wrong, person.steps

        try:
            found = simplest(played, count)
            if not found: return None
            wrong, steps = found
            return f'{wrong}\n   {"with" if office.has_menu else "without"} a menu {json.dumps(steps)}'
        finally:
            desk.process.kill()
            desk.process.wait()


if __name__ == '__main__':
    run(fault, 'frames', (1, 4, 60))
