#!/usr/bin/env python3
"""presses.py DESK [SEED COUNT [STEPS]]: somebody types in a field and then presses something else, by the mouse or by keys.

The field's script asks: by a box, a response window or another window, at once or posted. Or it leads the keys elsewhere. All that comes first.
Then what was pressed does its work, once, unless the field has refused what was typed or has the keys again after a question. A list may keep
its row: what is typed then comes behind what stands there. Who turns to another page types there, and goes on where he was when he comes back.
Some have marked an item in an open list, and a timer may show a box or a window meanwhile."""

import random

from clerk import key
from corrections import play, run

# What timers show meanwhile: a box, or a window from which the script leads back.
NEWS = '''public function string Warn ()
   MessageBox("News", "It rains")
   return ""
end function
public function string TellAndGoBack ()
   GraphicObject before
   before = GetFocus()
   Open(news)
   if IsValid(before) then dynamic before.SetFocus()
   return ""
end function
'''
QUESTIONS = {
    'nothing': '', 'box': 'MessageBox("Shop", "Sure?")', 'response': 'Open(question)', 'window': 'Open(news)', 'elsewhere': 'beside.SetFocus()',
    'box and elsewhere': 'MessageBox("Shop", "Sure?")\n      beside.SetFocus()', 'back': 'MessageBox("Shop", "No")\n      Enter()',
    'kept': 'Enter()',   # some fields always have the keys
    'column': 'list.SetColumn(2)', 'refused': ''}   # of lists
FIELDS = {'line': 'TextField', 'text': 'TextArea', 'amount': 'MaskedField', 'town': 'DropDownList', 'kind': 'DropDownList', 'left': 'TextField', 'inner': 'TextField'}
TOLD = {'left': 'FocusLost', 'kind': 'SelChanged'}   # instead of Modified
CHOSEN = 'state', 'free', 'town', 'kind'
COLUMNS = ['name', 'price', 'state', 'free']
# What is pressed: its class, its event, its letter, and where the mouse goes.
PRESSED = {
    'list': ('Rowscape', 'RowChanged', '', '20 50'),   # the next ones come behind its last field
    'book': ('PushButton', 'Clicked', 'b', '10 10'), 'ready': ('PushButton', 'Clicked', 'r', '10 10'), 'never': ('PushButton', 'Clicked', 'n', '10 10'),
    'look': ('PicturePushButton', 'Clicked', 'l', '10 10'), 'next': ('TextField', '', '', '20 10'), 'paid': ('CheckButton', 'Clicked', 'p', '5 8'), 'small': ('OptionButton', 'Clicked', 's', '5 8'),
    'texts': ('TextList', 'SelChanged', '', '20 24'), 'drop': ('DropDownList', 'SelChanged', '', '20 10'), 'rows': ('Rowscape', 'RowChanged', '', '20 50'),
    'tree': ('TreeViewControl', 'SelChanged', '', '40 24'), 'view': ('ListViewControl', 'Clicked', '', '20 24'), 'tabs': ('TabControl', 'SelChanged', '', '70 10')}
MEANWHILE = [['serve', 'timer Warn', 'serve', 'rest'], *[['serve', 'timer ' + each, 'serve', 'rest', 'timer Forget', 'serve', 'rest'] for each in ('Tell', 'TellAndGoBack')]]
ELSEWHERE = {'other': '10 10', 'others': '20 24'}   # in another window
HIGH = 'Rowscape', 'TextList', 'TreeViewControl', 'ListViewControl', 'DropDownList', 'TabControl', 'TextArea'
MORE = {'text': 'boolean KeepEnter = false', 'town': 'boolean AllowEditing = true', 'ready': 'boolean DefaultButton = true', 'never': 'boolean CancelButton = true'}


def event(name, script): return f'event {name} ()\n   {script}\nend event\n'


def window():
    controls = {**FIELDS, 'beside': 'TextField', **{name: kind for name, (kind, *_) in PRESSED.items()}}
    text = '''global type main from Window
   integer Width = 4200
   integer Height = 2600
   string MenuName = "bar"
   string Heard, Field, How
   boolean IsPosted, IsKept
end type
'''
    for i, (name, kind) in enumerate(controls.items()):
        text += f'type {name} from {kind} within {"first" if name == "inner" else "main"}\n   integer Width = 900\n   integer Height = {400 if kind in HIGH else 90}\n'
        if name != 'inner': text += f'   integer X = {i % 4 * 1000}\n   integer Y = {i // 4 * 410}\n'
        if name in PRESSED and PRESSED[name][2]: text += f'   string Text = "&{name.capitalize()}"\n'
        if kind in ('DropDownList', 'TextList', 'ListViewControl'): text += '   string Items[] = {"one", "two", "three"}\n'
        text += f'   {MORE.get(name, "")}\nend type\n'
        if kind == 'TabControl': text = text.replace('type inner', ''.join(f'type {page} from UserObject within tabs\n   string Text = "{page}"\nend type\n' for page in ('first', 'second')) + 'type other_page from TextField within second\nend type\ntype above from TextField within first\n   integer Y = 150\nend type\ntype inner')
    for name in FIELDS: text += event(f'{name}.{TOLD.get(name, "Modified")}', 'main.Ask()')
    for name, (_, told, *_) in PRESSED.items(): text += event(f'{name}.{told}', f'parent.Hear("{name}")') if told else ''
    enter = ''.join(f'   when "{name}"\n      {"tabs.first." * (name == "inner")}{name}.SetFocus()\n' for name in FIELDS)
    questions = ''.join(f'   when "{name}"\n      {script}\n' for name, script in QUESTIONS.items() if script)
    values = 'value(show=1st data=a) value(show=2nd data=b)'
    return text + f'''event CloseQuery ()
   Hear("close")
   return 1
end event
event list.Constructor ()
   Create("rowscape(processing=grid) column(name=name width=60) column(name=price type=decimal scale=2 width=60 edit(style=mask mask=~"#,##0.00~")) column(name=state width=60 {values}) column(name=free width=60 edit.editable=yes {values})")
end event
event list.ItemChanged ()
   parent.Ask()
   if How = "refused" then return 1
end event
event rows.Constructor ()
   Create("rowscape(processing=grid) column(name=name)")
   InsertRow(0)
   InsertRow(0)
end event
event rows.RowChanging ()
   if not main.IsKept then return 0
   MessageBox("Shop", "Finish this one")
   return 1
end event
event tree.Constructor ()
   InsertItemLast(0, "one", 1)
   InsertItemLast(0, "two", 1)
end event
public subroutine Hear (string what)
   Heard += what + ";"
end subroutine
public subroutine Ask ()
   Hear("changed")
   if IsPosted then post Question() else Question()
   post Hear("noted")
end subroutine
public subroutine Question ()
   case How
{questions}   end case
   Hear("asked")
end subroutine
public subroutine Enter ()
   case Field
{enter}   else
      list.SetFocus()
   end case
end subroutine
// The clipboard tells in which field somebody is, and then how it asks.
public function string Begin ()
   How = ""
   IsKept = false
   kind.SelectItem(0)
   town.SelectItem(0)
   if IsValid(news) then Close(news)
   small.Checked = false
   texts.SelectItem(1)
   side.others.SelectItem(1)
   drop.SelectItem(1)
   rows.SetRow(1)
   rows.SetItem(1, 1, "row")
   tabs.SelectTab(1)
   tree.SelectItem(tree.FindItem(NodeRoot, 0))
   list.Reset()
   list.InsertRow(0)
   list.InsertRow(0)
   list.SetRow(1)
   Field = Clipboard()
   Enter()
   list.SetColumn(Field)
   return ""
end function
public function string LookAt_book ()
   book.SetFocus()
   return ""
end function
public function string LookAt_paid ()
   paid.SetFocus()
   return ""
end function
public function string Await ()
   How = Clipboard()
   IsKept = Left(How, 6) = "stays "
   if IsKept then How = Mid(How, 7)
   IsPosted = Left(How, 7) = "posted "
   if IsPosted then How = Mid(How, 8)
   Heard = ""
   return ""
end function
{NEWS}public function string Tell ()
   Open(news)
   return ""
end function
public function string Forget ()
   Close(news)
   return ""
end function
public function string Told ()
   return Heard
end function
'''


def asking(name, kind):
    return f'''global type {name} from Window
   WindowType WindowType = {kind}
   integer X = 2000
   integer Width = 900
   integer Height = 400
end type
type good from PushButton within {name}
   boolean DefaultButton = true
end type
''' + event('good.Clicked', f'Close({name})')


FILES = {
    'main.srw': window(), 'question.srw': asking('question', 'WindowResponse'), 'news.srw': asking('news', 'WindowPopup'),
    'side.srw': '''global type side from Window
   integer Width = 900
   integer Height = 1000
end type
type other from PushButton within side
end type
type others from TextList within side
   integer Y = 200
   integer Width = 600
   integer Height = 400
   string Items[] = {"one", "two", "three"}
end type
''' + event('other.Clicked', 'main.Hear("other")') + event('others.SelChanged', 'main.Hear("others")'),
    'bar.srm': '''global type bar from Menu
end type
type file from Menu within bar
   string Text = "File"
end type
type save from Menu within file
   string Text = "Save~tCtrl+M"
end type
''' + event('save.Clicked', 'main.Hear("menu")'),
    'frame.srw': '''global type frame from Window
   WindowType WindowType = WindowFrame
   integer Width = 5600
   integer Height = 3000
end type
'''}
OPENED = ['Open(side)\n   Open(main)', 'Open(frame)\n   OpenSheet(side, frame, 0, SheetOriginal)\n   OpenSheet(main, frame, 0, SheetOriginal)']


class Person:
    def __init__(self, desk, dice, isSheet, tabsTakeKeys):
        self.desk, self.dice, self.tabsTakeKeys = desk, dice, tabsTakeKeys
        self.keys = {'menu': key('M', 'Control'), 'close': key('F4', 'Control' if isSheet else 'Alt')}
        desk.do('answer')

    def settle(self):
        quiet = 0
        while quiet < 2:
            self.desk.do('serve', 'rest')
            quiet += 1
            if 'question.' in self.desk.ask('where')[0]:
                self.desk.do(key('Return'))
                quiet = 0

    def way(self, pressed):
        if pressed in self.keys: return [self.keys[pressed]]
        if pressed in ('ready', 'never') and self.dice.random() < .7: return [key('Return' if pressed == 'ready' else 'Escape')]
        letter, place = PRESSED[pressed][2:] if pressed in PRESSED else ('', ELSEWHERE[pressed])
        if letter and self.dice.random() < .5: return ['letter ' + letter]
        return self.dice.choice([[f'click {pressed} {place}'], [f'press {pressed} {place}', 'serve', 'rest', f'release {pressed} {place}']])

    def wanted(self, field, how, isPosted, pressed, way, isOpen):
        """What is heard, in this order."""
        isInList = field in COLUMNS or isOpen
        if way == [key('Escape')] and isInList: return []   # what was typed has gone
        isLeft = (pressed != 'tabs' or self.tabsTakeKeys or field == 'inner') and pressed not in self.keys and way[0] not in (key('Return'), key('Escape'))
        # Who stays there has confirmed what stands in a line by Enter, and in a list by whatever he does but for commands.
        isConfirmed = pressed not in self.keys and (isInList or way == [key('Return')] and field not in ('left', 'text'))
        if not isLeft and not isConfirmed: return [pressed]
        heard = ['changed', 'noted', 'asked'] if how == 'response' and isPosted else ['changed', 'asked', 'noted']
        hasKeys = isInList and (field in FIELDS and way[0][:6] != 'letter' or field in COLUMNS and (pressed == 'list' or not isPosted))   # and asks
        isBack = how == 'back' and isLeft and not hasKeys
        return heard if how == 'refused' or isBack else heard + [pressed]

    def rush(self):
        """He types over the end of a list, or of a field, without looking, and comes to a button, and by Tab to the next ones. Only what he does there when
        he has looked presses one, or a blank and Enter when he types nothing there."""
        dice, desk = self.dice, self.desk
        desk.do('serve', 'clip name')
        desk.ask('call Begin')
        self.settle()
        desk.do('clip nothing')
        desk.ask('call Await')
        cells, button, byEnter = dice.choice([(8, 'book', 'book'), (1, 'paid', 'ready')])
        if cells == 1: desk.do('click next 20 10', 'serve')
        commands = ['type 2', key('Tab')] * cells
        for _ in range(dice.randint(0, 2)): commands.insert(dice.randrange(cells), 'serve')
        ways = {'type  ': button, key('Return'): byEnter}
        if dice.random() < .8:
            for _ in range(dice.randint(1, 4)):
                isLedOn = key('Tab') in commands[2 * cells:]   # perhaps to a list, in which Enter presses the default button
                commands += ['type ' + ''.join(dice.choice('brnlpsaeiou12') for _ in range(dice.randint(1, 6))), dice.choice(['type  ', key('Tab'), 'type  ' if isLedOn else key('Return')])]
            commands += ['pause 550', 'rest', 'do LookAt_' + button, 'serve']   # Tab has led him on
            ways.update({'type ' + PRESSED[name][2]: name for name in ('book', 'look', 'paid')})
        way = dice.choice(list(ways))
        desk.do(*commands, way, 'serve', 'pause 550', 'serve')
        self.settle()
        told, now = desk.ask('call Told', 'where')
        heard = [each for each in told.split(';')[:-1] if each in PRESSED and each != 'list']
        if heard != [ways[way]]: return f'types on over the end, {commands}, {way}: {heard}, not {ways[way]}; {now}'

    def press(self):
        """What is wrong then, or None."""
        dice, desk = self.dice, self.desk
        if dice.random() < .2: return self.rush()
        field, pressed = dice.choice([*FIELDS, *COLUMNS]), dice.choice([*PRESSED, *ELSEWHERE, *self.keys])
        if field == 'inner' and dice.random() < .5: pressed = 'tabs'
        how, isPosted = dice.choice(list(QUESTIONS)), dice.random() < .5
        if how in ('column', 'refused') and field in FIELDS: how = 'box'
        if how == 'kept' and pressed in ('drop', 'next', *ELSEWHERE) or (how, pressed) == ('window', 'drop'): how = 'response'   # it wouldn't have the keys
        way, isKept = self.way(pressed), pressed == 'rows' and dice.random() < .5 and how != 'kept'   # the box would take the keys
        isOpen = field in CHOSEN and way[0].startswith(('click', 'press', 'letter')) and dice.random() < .5   # its list, where he has marked one
        if field == 'kind' and not isOpen: field = 'line'   # it would ask at each key
        desk.do('wheel beside 1', 'serve', 'clip ' + field)   # the next click is a first one
        desk.ask('call Begin')
        self.settle()
        desk.do('clip ' + 'stays ' * isKept + 'posted ' * isPosted + how)
        desk.ask('call Await')
        entered = [key('Down', 'Alt'), 'serve', key('Down')] if isOpen else ['type 2']
        if (isOpen or field in COLUMNS) and dice.random() < .4: entered += dice.choice(MEANWHILE)
        desk.do(*entered, *['serve'] * dice.randint(0, 1), *way)
        self.settle()
        if pressed == 'drop' and '.drop ' in desk.ask('where')[0]: desk.do(key('Down'), key('Return'), 'serve')   # its list is open
        told, boxes, now = desk.ask('call Told', 'boxes', 'where')
        if how == 'refused': desk.do(key('Escape'), 'serve')
        heard, wanted = told.split(';')[:-1], self.wanted(field, how, isPosted, pressed, way, isOpen)
        if pressed == 'tabs' and self.tabsTakeKeys and pressed in wanted and how in ('nothing', 'box', 'response') and '.other_page ' not in now:
            return f'{field} asks {how}, {" ".join(way)}: is in {now}'
        if field == 'inner' and pressed == 'tabs' and '.other_page ' in now and how != 'kept':   # a list that a script leads to offers its text
            desk.do('click tabs 20 10', 'serve')
            back = desk.ask('where')[0]
            desk.do('type 3', 'serve')
            now = desk.ask('where')[0]
            if '.inner ' not in back or now != back + '3': return f'who comes back to a page is in {back} and types {now}'
        if isKept and pressed in wanted:
            wanted.remove(pressed)
            if '.rows ' in now:
                desk.do('type x', 'serve')
                now = desk.ask('where')[0]
                desk.do(key('Escape'), 'serve')
                if not now.endswith('.rows rowx'): return f'{field}, {" ".join(way)}: who is kept in a row types over it, {now}'
        if pressed == 'next' and pressed in wanted and (how == 'window' or '.next ' in now): heard.append(pressed)
        isSoon = pressed == 'list' or (field, pressed) == ('inner', 'tabs') and not self.tabsTakeKeys   # it may come before what was posted
        if (sorted(heard) == sorted(wanted) if isSoon else heard == wanted): return None
        return f'{field} asks {"posted " * isPosted}{how}, {" ".join(way)}: {heard}, not {wanted}; {boxes} {now}'


def faults(program, seed, count):
    opened = event('Open', OPENED[seed % 2] + '\n   main.Move(0, 0)\n   side.Move(4250, 0)')
    files = {'test.sra': 'global type test from Application\nend type\n' + opened, **FILES}
    kind = ['line', 'amount', 'town'][seed % 3]
    files['main.srw'] = files['main.srw'].replace('type inner from TextField within first\n', f'type inner from {FIELDS[kind]} within first\n   {MORE.get(kind, "")}\n')
    tabsTakeKeys = seed % 4 > 1
    if not tabsTakeKeys: files['main.srw'] = files['main.srw'].replace('type tabs from TabControl within main\n', 'type tabs from TabControl within main\n   boolean FocusOnPress = false\n')
    return play(program, files, count, lambda desk: Person(desk, random.Random(seed), seed % 2, tabsTakeKeys).press)


if __name__ == '__main__':
    run(faults, 'presses', [1, 6, 60])
