#!/usr/bin/env python3
"""office.py DESK [SEED COUNT [STEPS]]: somebody enters data in several windows, and goes home: all of it must be in the database.

Each window has a list of orders, which a form on another page shows, too, and the lines of the chosen order. They are saved as the guide shows
it: lines before another order is chosen, all when the window closes. Scripts refuse some values, with a box, without one, or by taking the old
value back, and ask about others in a window. Meanwhile timers run SQL, read, sort, filter or save the lists, and ask something, too. A colleague
changes the same rows, or another window does that has the same tables. Windows are closed at any moment, also in the middle of a word, and by
timers. Then the database has what was typed, each item where it was typed. Of what goes wrong the fewest steps are shown.

DESK is the program random_desk, which tells what it can be asked."""

import json
import pathlib
import random
import sqlite3
import tempfile

from clerk import COUNTRIES, Desk, Gone, key, run, simplest

WINDOWS = 'sales', 'stock'
COLUMNS = {'orders': ['id', 'name', 'amount', 'due', 'note'], 'line': ['id', 'article', 'n']}
BUTTONS = 'keep', 'new', 'more', 'sort', 'some'
TABLE = {'orders': 'orders', 'line': 'line', 'card': 'orders'}
FIELDS = {   # beside the lists: their scripts save them as soon as they hear of them
    'remark': 'TextField', 'price': 'MaskedField', 'town': 'DropDownList', 'letter': 'TextArea'}
TYPES = {'amount': 'decimal scale=2', 'due': 'date', 'n': 'long'}
MASKS = {'amount': 'edit(style=mask mask=~"#,##0.00~")', 'due': 'edit(style=mask mask=~"dd.mm.yyyy~")'}
REFUSALS = {   # of what has an x
    'nobody': '', 'box': 'MessageBox("Office", "No x, please")\n      return 1', 'silent': 'return 1', 'old': 'return 2',
    'box and old': 'MessageBox("Office", "No x, please")\n      return 2'}
CHANGING = [   # what a script does before another order is chosen
    '', 'if line.ModifiedCount() > 0 then MessageBox("Office", "The lines are saved")', 'if line.AcceptText() <> 1 then return 1',
    '{0}.Changes ++\n   if Mod({0}.Changes, 3) = 0 then return 1',
    '{0}.Changes ++\n   if Mod({0}.Changes, 3) = 0 then\n      MessageBox("Office", "Not now")\n      return 1\n   end if']


def window(name, tables, dice):
    masked = dice.random() < .5
    has_pages = dice.random() < .7
    page, rest = ('tabs.first.', 'tabs.last.') if has_pages else ('', '')
    within, beside = ('first', 'last') if has_pages else (name, name)

    def column(one, table):
        if one == 'id': return ' column(name=id type=long key=yes width=30 edit.displayonly=yes)'
        mask = MASKS.get(one, '') if masked else ''
        return f' column(name={one} type={TYPES.get(one, "string")} width=80 {mask}{" edit.displayonly=yes" * (one == "note")})'

    def syntax(table, processing):
        condition = ' where owner = :owner~" arg(name=owner type=number))' if table == 'line' else '~")'
        return (f'rowscape(processing={processing}) update(table={tables}_{table}) '
                f'retrieve(statement=~"select {", ".join(COLUMNS[table])} from {tables}_{table}{condition}'
                + ''.join(column(one, table) for one in COLUMNS[table]))

    refusals = {each: dice.choice(list(REFUSALS)) for each in TABLE}
    changing = dice.choice(CHANGING).format(name)
    closing = dice.choice(['', f'''   if {page}orders.AcceptText() <> 1 or {page}line.AcceptText() <> 1 then return 1
   if {page}orders.ModifiedCount() + {page}line.ModifiedCount() = 0 then return
   if MessageBox("Office", "Save it?", IconQuestion, ButtonsYesNo) = 2 then return
'''])
    top = 4 if has_pages else 110   # below the buttons
    lists = {'orders': ('orders', dice.choice(['grid', 'form']), within, top), 'line': ('line', 'grid', within, top + 510),
             'card': ('orders', 'form', beside, top + 1020 * (not has_pages))}
    text = f'''global type {name} from Window
   string Title = "{name}"
   integer X = {40 if name == 'sales' else 300}
   integer Width = 2900
   integer Height = 1950
   boolean IsReady, IsFiltered
   long Changes
end type
'''
    if has_pages: text += f'''type tabs from TabControl within {name}
   integer Width = 2800
   integer Y = 110
   integer Height = 1300
end type
type first from UserObject within tabs
   string Text = "Orders"
end type
type last from UserObject within tabs
   string Text = "Order"
end type
'''
    for each, (table, processing, place, y) in lists.items():
        text += f'''type {each} from Rowscape within {place}
   integer Y = {y}
   integer Width = 2700
   integer Height = 500
end type
event {each}.Constructor ()
   string mistake
   Create("{syntax(table, processing)}", mistake)
   if mistake <> "" then MessageBox("Mistake", mistake)
end event
event {each}.ItemChanged ()
   if Pos(data, "x") > 0 then
      {REFUSALS[refusals[each]]}
   end if
   if Pos(data, "q") > 0 then Open(question)
end event
'''
        text += f'''event {each}.DbError ()
   if sqldbcode = 999 and buffer = BufferMain then ReselectRow(row)
end event
'''
    text += ''.join(f'type {each} from PushButton within {name}\n   integer Y = 4\n   integer Height = 90\n   integer X = {i * 500}\n   string Text = "&{each}"\nend type\n'
                    for i, each in enumerate(BUTTONS))
    for i, (each, kind) in enumerate(FIELDS.items()):
        more = {'price': 'EntryKind EntryKind = MaskDecimal\n   string Mask = "#,##0.00"', 'town': 'boolean AllowEditing = true'}.get(each, '')
        text += f'''type {each} from {kind} within {beside}
   integer X = {i * 650}
   integer Y = {520 if has_pages else 1640}
   integer Width = 600
   integer Height = {90 if each != 'town' else 400}
   {more}
end type
event {each}.Modified ()
{'   decimal n' if each == 'price' else ''}
{'   GetData(n)' if each == 'price' else ''}
   {name}.Store("{each}", {'String(Long(n * 100))' if each == 'price' else 'Text'})
end event
'''
    orders, line, card = f'{page}orders', f'{page}line', f'{rest}card'
    if has_pages and dice.random() < .5: text += f'''event tabs.SelChanging ()
   if {orders}.AcceptText() <> 1 or {line}.AcceptText() <> 1 or {card}.AcceptText() <> 1 then return 1
end event
'''
    text += f'''event Open ()
   {orders}.Retrieve()
   {orders}.ShareData({card})
   IsReady = true
   ReadLines()
end event
event orders.RowChanging ()
   if not {name}.IsReady then return
   {changing}
   if not {name}.KeepLines() then return 1
end event
event orders.RowChanged ()
   if not {name}.IsReady then return
   {name}.ReadLines()
   if currentrow > 0 then {name}.{card}.ScrollToRow(currentrow)
end event
event card.RowChanged ()
   if {name}.IsReady and currentrow > 0 then {name}.{orders}.ScrollToRow(currentrow)
end event
event keep.Clicked ()
   Keep()
end event
event new.Clicked ()
   long row
   if not KeepLines() then return
   row = {orders}.InsertRow(0)
   {orders}.SetItem(row, "id", Next())
   {orders}.ScrollToRow(row)
   {orders}.SetFocus()
end event
event more.Clicked ()
   long row
   long id, owner
   if {orders}.GetRow() = 0 then return
   if not Keep() then return
   id = Next()
   owner = {orders}.GetItemNumber({orders}.GetRow(), "id")
   insert into {tables}_line (id, owner) values (:id, :owner);
   commit;
   ReadLines()
   {line}.ScrollToRow({line}.RowCount())
   {line}.SetFocus()
end event
event sort.Clicked ()
   {orders}.SetSort("{dice.choice(['name', 'amount desc', 'id desc'])}")
   {orders}.Sort()
end event
event some.Clicked ()
   if not KeepLines() then return
   IsFiltered = not IsFiltered
   if IsFiltered then {orders}.SetFilter("Mod(id, 2) = 1 or id > 100") else {orders}.SetFilter("")
   {orders}.Filter()
end event
event CloseQuery ()
{closing}   if not Keep() then return 1
end event
public subroutine Store (string column, string value)
   string sql
   sql = "update {name}_field set " + column + " = '" + value + "'"
   execute immediate :sql;
   commit;
end subroutine
public function long Next ()
   Last += 1
   return Last
end function
// All or nothing.
public function boolean Keep ()
   long saved
   string message
   if {orders}.AcceptText() <> 1 or {line}.AcceptText() <> 1 then return false     // scripts may ask, while others save
   saved = {orders}.Update(true, false)
   if saved = 1 then saved = {line}.Update(true, false)
   if saved = 1 then commit;
   if saved = 1 and sqlca.StatusCode = 0 then
      {orders}.ResetUpdate()
      {line}.ResetUpdate()
      return true
   end if
   message = sqlca.ErrorText
   rollback;
   if message <> "" then MessageBox("Not saved", message)
   return false
end function
public function boolean KeepLines ()
   if {line}.Update() = 1 then
      commit;
      return true
   end if
   rollback;
   return false
end function
public subroutine ReadLines ()
   if {orders}.GetRow() = 0 then
      {line}.Reset()
   else
      {line}.Retrieve({orders}.GetItemNumber({orders}.GetRow(), "id"))
   end if
end subroutine
public function string At (Rowscape list)
   if list.GetRow() = 0 then return "0|0"
   return String(list.GetItemNumber(list.GetRow(), "id")) + "|" + String(list.GetColumn())
end function
public function string State ()
   return At({orders}) + "|" + At({line}) + "|" + At({card})
end function
// What timers do.
public subroutine Ask ()
   Open(notice, {name})
end subroutine
public subroutine Shut ()
   Close({name})
end subroutine
public subroutine Look ()
   long n
   select count(*) into :n from {tables}_orders;
end subroutine
public subroutine ReadAgain ()
   if {orders}.ModifiedCount() + {line}.ModifiedCount() > 0 then return
   {orders}.Retrieve()
end subroutine
public subroutine Save ()     // not what is half typed
   long saved
   saved = {orders}.Update(false, false)
   if saved = 1 then saved = {line}.Update(false, false)
   if saved = 1 then commit;
   if saved = 1 and sqlca.StatusCode = 0 then
      {orders}.ResetUpdate()
      {line}.ResetUpdate()
   else
      rollback;
   end if
end subroutine
public subroutine HideOthers ()     // other orders
   if {orders}.GetRow() = 0 then return
   IsFiltered = not IsFiltered
   if IsFiltered then {orders}.SetFilter("Mod(id, 2) = 0 or id > 100 or id = " + String({orders}.GetItemNumber({orders}.GetRow(), "id"))) else {orders}.SetFilter("")
   {orders}.Filter()
end subroutine
public subroutine ShowAll ()
   IsFiltered = false
   {orders}.SetFilter("")
   {orders}.Filter()
end subroutine
public subroutine SortAgain ()
   {orders}.Sort()
   {line}.Sort()
end subroutine
'''
    return text, refusals


TIMERS = 'Look', 'ReadAgain', 'SortAgain', 'Save', 'HideOthers', 'ShowAll'


class Office:
    def __init__(self, seed, database):
        dice = random.Random(seed)
        self.seed, self.refusals = seed, {}
        self.has_frame = dice.random() < .5
        self.is_shared = dice.random() < .3   # then both show the same orders, and each column is typed in one of them
        self.tables = {name: 'stock' if self.is_shared else name for name in WINDOWS}
        opening = 'OpenSheet({0}, main)' if self.has_frame else 'Open({0})'
        self.files = {'managed': '', 'intl': COUNTRIES['german'], 'test.sra': f'''global type test from Application
end type
global variables
   long Last = 100
end variables
event Open ()
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='Driver=SQLite3;Database={database};BigInt=1;JournalMode=WAL;Timeout=1000'"
   connect;
   Open(main)
end event
'''}
        for name in 'question', 'notice': self.files[name + '.srw'] = f'''global type {name} from Window
   WindowType WindowType = WindowResponse
end type
type {name}_read from PushButton within {name}
   boolean DefaultButton = true
end type
event {name}_read.Clicked ()
   Close({name})
end event
'''
        for name in WINDOWS: self.files[f'{name}.srw'], self.refusals[name] = window(name, self.tables[name], dice)
        text = f'''global type main from Window
   WindowType WindowType = {'WindowFrame' if self.has_frame else 'WindowMain'}
   integer Width = 4500
   integer Height = 3000
end type
public function string State ()
   string all
'''
        text += ''.join(f'   if IsValid({name}) then all += "{name}|" + {name}.State() + ";"\n' for name in WINDOWS) + '   return all\nend function\n'
        for name in WINDOWS:
            text += f'public function string Open_{name} ()\n   {opening.format(name)}\n   return ""\nend function\n'
            text += ''.join(f'public function string {each}_{name} ()\n   if IsValid({name}) then {name}.{each}()\n   return ""\nend function\n' for each in ('Ask', 'Shut', *TIMERS))
        self.files['main.srw'] = text + 'public function string Warn ()\n   MessageBox("News", "It rains")\n   return ""\nend function\n'


class Person:
    """Knows what was typed, by window, table, row and column."""
    def __init__(self, office, desk, database):
        self.office, self.desk, self.database, self.dice = office, desk, database, random.Random(office.seed + 1)
        self.typed, self.steps, self.count = {}, [], 0
        self.bad = set()   # places where something refused may stand
        self.minimized = set()
        self.contested = set()   # rows in which a colleague has changed what is typed here: who comes second types it again
        for path in database.parent.glob(database.name + '*'): path.unlink()
        self.sql('pragma journal_mode = wal')
        for name in WINDOWS:
            self.sql(f'create table {name}_orders (id integer primary key, name varchar(20), amount decimal(10,2), due date, note varchar(20))')
            self.sql(f'create table {name}_line (id integer primary key, article varchar(20), n integer, owner integer)')
            self.sql(f'create table {name}_field (id integer, {", ".join(FIELDS)})')
            self.sql(f'insert into {name}_field (id) values (1)')
            for i in range(1, 5):
                self.sql(f"insert into {name}_orders values ({i}, 'name{i}', {i}, '2026-01-0{i}', null)")
                for k in range(2): self.sql(f"insert into {name}_line values ({2 * i + k}, 'bolt', {k}, {i})")

    def sql(self, text):
        connection = sqlite3.connect(self.database, timeout=.3, isolation_level=None)
        try: return connection.execute(text).fetchall()
        finally: connection.close()

    def look(self):
        """The place that has the keys, and the open windows."""
        self.desk.do('serve', 'serve')
        where, state = self.desk.ask('where', 'call State')
        windows = {}
        for name, *at in (one.split('|') for one in state.split(';')[:-1]): windows[name] = dict(zip(TABLE, zip(at[::2], at[1::2])))
        control, self.text = where.split(' ', 1)
        name, each = ['', *control.split('.')][-2:]
        self.isAsked = name == 'question'
        if name in windows and each in FIELDS: return (name, each, '1', each), windows
        if name not in windows or each not in TABLE: return None, windows
        row, column = windows[name][each]
        table = TABLE[each]
        return (name, each, row, COLUMNS[table][int(column) - 1]) if row != '0' and column != '0' else None, windows

    def value(self, column):
        """What is typed, and what the database must have then."""
        self.count += 1
        if column == 'amount': return f'{self.count},50', str(self.count + .5)
        if column == 'price': return f'{self.count},50', str(100 * self.count + 50)
        if column == 'n': return str(self.count), str(self.count)
        if column == 'due': return f'{self.count % 28 + 1:02}.02.2026', f'2026-02-{self.count % 28 + 1:02}'
        word = self.dice.choice(['w', 'w', 'w', 'q']) + str(self.count)   # a script asks about the last one
        return word, word

    def choose(self, place, windows):
        dice, what = self.dice, self.dice.random()
        for name in WINDOWS:
            if name not in windows and (what < .3 or not windows): return ['timer Open_' + name], None
        if self.isAsked and what < .7: return ['look', key('Return')], None
        if place in self.bad and what < .9: return [key('Escape')] * dice.choice([1, 1, 2]), None
        if place and self.is_typed(place) and what < (.3 if self.steps and self.steps[-1][1] else .8):
            typed, wanted = self.value(place[3])
            isBad = place[3] in ('name', 'article') and self.office.refusals[place[0]][place[1]] != 'nobody' and dice.random() < .2
            if isBad: typed = 'x' + typed
            at = dice.randint(0, len(typed))
            whole = [key('A', 'Control')] if place[1] == 'letter' else [key('Home'), key('End', 'Shift')]
            commands = [*whole, 'type ' + typed[:at], 'type ' + typed[at:]]
            if dice.random() < .4:
                between = dice.choice([['leave', 'return'], ['timer Warn'],
                                       *[[f'timer {each}_{dice.choice([place[0], *WINDOWS])}'] for each in TIMERS],
                                       [f'timer Shut_{other}' for other in WINDOWS if other != place[0]],
                                       [f'timer Ask_{dice.choice([place[0], *sorted(windows.keys() - self.minimized)])}', 'look', key('Return')],
                                       [f'colleague {place[0]} {place[2]}', f'timer ReadAgain_{place[0]}']])
                commands[-1:-1] = ['serve', *between, 'serve']
            if dice.random() < .4: commands += self.leave(dice.choice(list(windows)))   # without a pause
            return commands, (place, None if isBad else wanted)
        name = dice.choice(list(windows))
        if dice.random() < .9: return self.leave(name), None
        return [dice.choice([f'minimize {name}', f'restore {name}', f'raise {name}', f'timer {dice.choice(TIMERS)}_{name}',
                             f'colleague {name} {dice.randint(1, 4)}', f'colleague {name} {dice.randint(1, 4)} too'])], None

    def is_typed(self, place):
        isOfBoth = not self.office.is_shared or place[1] in FIELDS
        return place[3] not in ('id', 'note') and (isOfBoth or (place[0] == 'stock') == (place[3] in ('due', 'n')))

    def leave(self, name):
        dice, what = self.dice, self.dice.random()
        if what < .1: return [f'meanwhile {dice.choice(TIMERS)}_{name}', *self.leave(name)]   # while a box is open
        if what < .12: return ['serve', f'timer Shut_{name}']
        if what < .45: return [key(dice.choice('Tab Tab Return Up Down'.split()))]
        if what < .5: return [key('Tab', 'Shift')]
        if what < .55: return [f'click {name}.{dice.choice(list(FIELDS))} {5 + self.count % 9 * 12} 8']   # no double click
        if what < .75: return [f'click {name}.{dice.choice(list(TABLE))} {dice.randint(5, 400)} {dice.randint(5, 150)}']
        if what < .82: return [f'click {name}.tabs {dice.choice([20, 75])} 10']
        if what < .94: return [f'click {name}.{dice.choice(BUTTONS)} 20 8']
        return [key('F6', 'Control')] if what < .96 else self.shut(name)

    def work(self, count, steps=None):
        place, windows = self.look()
        for i in range(len(steps) if steps else count):
            commands, entered = steps[i] if steps else self.choose(place, windows)
            if entered and tuple(entered[0]) != place: continue   # with fewer steps
            self.steps.append((commands, entered))
            isBad = entered and entered[1] is None
            if isBad: self.bad.add(place)
            if isBad or key('Escape') in commands: self.forget(place)
            if key('Escape') in commands: self.bad.discard(place)
            if entered and not isBad: self.typed[self.item(place)] = entered[1]
            for command in commands:
                if command.startswith('minimize'): self.minimized.add(command.split()[1])   # what belongs to it isn't seen
                if command.startswith('colleague'): self.change(*command.split()[1:])
                else: self.desk.do(command)
            before, typedIn = windows, place
            place, windows = self.look()
            if entered and self.isAsked and any(each.startswith('timer Shut') for each in commands):   # another window's field asks, and has the rest
                self.forget(typedIn)
                self.bad.add(typedIn)
            for name in before.keys() - windows.keys():
                if wrong := self.check(name): return wrong
        return self.go_home(windows)

    def item(self, place):
        name, each, row, column = place
        return name, TABLE.get(each, 'field'), row, column

    def forget(self, place):   # he may not have left it since he typed there
        if place: self.typed.pop(self.item(place), None)

    def shut(self, name):   # sheets are the application's own
        return [f'click {name} 50 -12', key('F4', 'Control')] if self.office.has_frame else [f'shut {name}']

    def change(self, name, row, isContested=''):
        self.count += 1
        self.desk.ask('focus')
        name = self.office.tables[name]
        if isContested:
            self.contested.add((name, row))
            self.sql(f'update {name}_orders set amount = -{self.count}, name = {self.count} where id = {row}')
            return
        self.sql(f"update {name}_orders set note = 'c{self.count}' where id = {row}")
        if self.sql(f'select 1 from {name}_orders where id = {row}'): self.typed[name, 'orders', row, 'note'] = f'c{self.count}'

    def go_home(self, windows):
        closes_all = self.office.has_frame and self.office.seed % 2   # by closing the frame

        def after(*commands):
            self.desk.do(*commands)
            try: return self.look()
            except (Gone, BrokenPipeError):
                if not closes_all or self.desk.process.wait(): raise
                self.isAsked = False   # the application has ended
                return None, {}

        for _ in range(8):
            for name in ['main'] if closes_all else list(windows):
                place, now = after(*['shut main'] if closes_all else [f'restore {name}', f'raise {name}', 'serve', *self.shut(name)])
                if self.isAsked: place, now = after('look', key('Return'))
                if place in self.bad:
                    after(key('Escape'))
                    self.bad.discard(place)
                    self.forget(place)
                told = self.desk.ask('boxes')[0] if now else ''
                if 'Hidden row' in told: place, now = after(*[f'timer ShowAll_{each}' for each in now])
                for closed in windows.keys() - now.keys():
                    if wrong := self.check(closed): return wrong
                windows = now
        if windows: return f'{list(windows)} stay open: {told}'
        return self.check('sales') or self.check('stock')

    def check(self, name):
        for (window, table, row, column), wanted in self.typed.items():
            if window != name: continue
            tables = name if table == 'field' else self.office.tables[name]
            if (tables, row) in self.contested and table == 'orders' and column != 'note': continue
            found = self.sql(f'select {column} from {tables}_{table} where id = {row}')
            if not found: return f'{table} {row} of {name} is not in the database'
            if str(found[0][0]).strip() != wanted and not (column == 'amount' and found[0][0] is not None and float(found[0][0]) == float(wanted)):
                return f'{column} of {table} {row} of {name} is {found[0][0]!r}, not {wanted!r}'


def fault(program, seed, count):
    with tempfile.TemporaryDirectory() as folder:
        folder = pathlib.Path(folder)
        database = folder / 'data' / 'office.db'
        database.parent.mkdir()
        office = Office(seed, database)
        desk = None

        def played(steps, count=0):
            nonlocal desk
            if desk: desk.process.kill(), desk.process.wait()
            person = Person(office, None, database)
            desk = person.desk = Desk(program, office, folder)
            desk.do('answer')
            try: return person.work(count, steps), person.steps
            except Gone as gone: return f'the program has gone: {gone}', person.steps
            except sqlite3.Error as error: return f'the colleague is held up: {error}', person.steps

        try:
            found = simplest(played, count, 30)
            if not found: return None
            wrong, steps = found
            return f'{wrong}\n   {office.refusals}\n   {json.dumps(steps)}'
        finally:
            desk.process.kill()
            desk.process.wait()


if __name__ == '__main__':
    run(fault, 'days', (1, 3, 60))
