#!/usr/bin/env python3
"""presses.py DESK [SEED COUNT [STEPS]]: somebody types in a field and then presses something else, by the mouse or by keys.

The field's script asks: with a box, a response window or another window, at once or posted, or it leads the keys elsewhere. All that comes
first. Then what was pressed does its work, once, unless the field has refused what was typed or has the keys again."""

import random

from clerk import key
from corrections import play, run

# How its script asks, and whether the person may leave the field then.
QUESTIONS = {
    'nothing': '', 'box': 'MessageBox("Shop", "Sure?")', 'response': 'Open(question)', 'window': 'Open(news)', 'elsewhere': 'beside.SetFocus()',
    'box and elsewhere': 'MessageBox("Shop", "Sure?")\n      beside.SetFocus()', 'back': 'MessageBox("Shop", "No")\n      Back()', 'column': 'list.SetColumn(2)'}
FIELDS = {'line': 'TextField', 'text': 'TextArea', 'amount': 'MaskedField', 'town': 'DropDownList', 'left': 'TextField'}
COLUMNS = {'name': 'edit', 'price': 'mask', 'state': 'choice', 'free': 'free choice'}
# What is pressed: its class, its letter, and where the mouse goes.
PRESSED = {
    'book': ('PushButton', 'b', '10 10'), 'ready': ('PushButton', 'r', '10 10'), 'never': ('PushButton', 'n', '10 10'), 'look': ('PicturePushButton', 'l', '10 10'),
    'paid': ('CheckButton', 'p', '5 8'), 'small': ('OptionButton', 's', '5 8'), 'texts': ('TextList', '', '20 {}'), 'rows': ('Rowscape', '', '20 {}'),
    'tree': ('TreeViewControl', '', '40 {}'), 'view': ('ListViewControl', '', '20 {}'), 'tabs': ('TabControl', '', '{} 10'),
    'drop': ('DropDownList', '', '20 10'), 'next': ('TextField', '', '20 10'), 'list': ('', '', '20 50'), 'menu': ('', '', ''), 'close': ('', '', ''),
    'other': ('', '', '10 10'), 'others': ('', '', '20 {}')}   # in another window
TOLD = {'texts': 'SelChanged', 'rows': 'RowChanged', 'tree': 'SelChanged', 'tabs': 'SelChanged', 'drop': 'SelChanged'}


def window():
    text = '''global type main from Window
   integer Width = 4200
   integer Height = 2600
   string Heard, How, Asking
   boolean IsPosted
   string MenuName = "bar"
end type
event CloseQuery ()
   Hear("close")
   return 1
end event
event list.RowChanged ()
   parent.Hear("list")
end event
'''
    place = 0
    for name, kind in {**FIELDS, 'beside': 'TextField', 'list': 'Rowscape', **{name: kind for name, (kind, _, _) in PRESSED.items() if kind}}.items():
        text += f'type {name} from {kind} within main\n   integer X = {place % 4 * 1000}\n   integer Y = {place // 4 * 450}\n   integer Width = 900\n'
        text += f'   integer Height = {400 if kind in ("Rowscape", "TextList", "TreeViewControl", "ListViewControl", "DropDownList", "TabControl", "TextArea") else 90}\n'
        if name in PRESSED and PRESSED[name][1]: text += f'   string Text = "&{name.capitalize()}"\n'
        if kind in ('DropDownList', 'TextList', 'ListViewControl'): text += '   string Items[] = {"one", "two", "three"}\n'
        text += {'text': '   boolean KeepEnter = false\n', 'town': '   boolean AllowEditing = true\n', 'ready': '   boolean DefaultButton = true\n', 'never': '   boolean CancelButton = true\n'}.get(name, '') + 'end type\n'
        place += 1
    for name in 'first', 'second': text += f'type {name} from UserObject within tabs\n   string Text = "{name}"\nend type\n'
    values = 'value(show=1st data=a) value(show=2nd data=b)'
    text += f'''forward prototypes
public:
   subroutine Hear (string what)
   subroutine Ask (string name)
   subroutine Question ()
   subroutine Back ()
   function string Told ()
end prototypes
public subroutine Hear (string what)
   Heard += what + ";"
end subroutine
public subroutine Ask (string name)
   Hear("changed")
   Asking = name
   if IsPosted then post Question() else Question()
   post Hear("noted")
end subroutine
public subroutine Question ()
   case How
''' + ''.join(f'   when "{name}"\n      {script}\n' for name, script in QUESTIONS.items() if script) + '''   end case
   Hear("asked")
end subroutine
public subroutine Back ()
   case Asking
''' + ''.join(f'   when "{name}"\n      {name}.SetFocus()\n' for name in [*FIELDS, 'list']) + f'''   end case
end subroutine
public function string Told ()
   string all
   all = Heard
   Heard = ""
   return all
end function
event list.Constructor ()
   Create("rowscape(processing=grid) column(name=name width=60) column(name=price type=decimal scale=2 width=60 edit(style=mask mask=~"#,##0.00~")) column(name=state width=60 {values}) column(name=free width=60 edit.editable=yes {values})")
   InsertRow(0)
   InsertRow(0)
end event
event list.ItemChanged ()
   if How = "refused" then
      Hear("changed")
      return 1
   end if
   parent.Ask("list")
end event
event rows.Constructor ()
   Create("rowscape(processing=grid) column(name=name)")
   InsertRow(0)
   InsertRow(0)
   InsertRow(0)
end event
event tree.Constructor ()
   InsertItemLast(0, "one", 1)
   InsertItemLast(0, "two", 1)
   InsertItemLast(0, "three", 1)
end event
'''
    for name in FIELDS: text += f'event {name}.{"FocusLost" if name == "left" else "Modified"} ()\n   parent.Ask("{name}")\nend event\n'
    for name in [name for name, (kind, _, _) in PRESSED.items() if kind and name != 'next']: text += f'event {name}.{TOLD.get(name, "Clicked")} ()\n   parent.Hear("{name}")\nend event\n'
    functions = {'Told0': ''}
    for name in FIELDS: functions['Go' + name] = f'   How = ""\n   {name}.SetFocus()\n'
    for i, name in enumerate(COLUMNS):
        kind = 'decimal' if name == 'price' else 'string'
        functions['Go' + name] = f'   {kind} none\n   How = ""\n   SetNull(none)\n   list.SetItem(1, "{name}", none)\n   list.SetFocus()\n   list.SetRow(1)\n   list.SetColumn({i + 1})\n'
    for i, name in enumerate([*QUESTIONS, 'refused']):
        for posted in 0, 1: functions[f'How{i}{posted}'] = f'   Heard = ""\n   How = "{name}"\n   IsPosted = {"true" if posted else "false"}\n'
    functions['Clean'] = '   How = ""\n   if IsValid(news) then Close(news)\n   small.Checked = false\n   texts.SelectItem(1)\n   list.SetRow(1)\n   drop.SelectItem(1)\n   side.others.SelectItem(1)\n   rows.SetRow(1)\n   tabs.SelectTab(1)\n   tree.SelectItem(tree.FindItem(NodeRoot, 0))\n'
    text = text.replace('   function string Told ()\n', '   function string Told ()\n' + ''.join(f'   function string {name} ()\n' for name in functions))
    return text + ''.join(f'public function string {name} ()\n{body}   return ""\nend function\n' for name, body in functions.items())


SIDE = '''global type side from Window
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
event other.Clicked ()
   main.Hear("other")
end event
event others.SelChanged ()
   main.Hear("others")
end event
'''
BAR = '''global type bar from Menu
end type
type file from Menu within bar
   string Text = "File"
end type
type save from Menu within file
   string Text = "Save~tCtrl+M"
end type
event save.Clicked ()
   main.Hear("menu")
end event
'''
FRAME = '''global type frame from Window
   WindowType WindowType = WindowFrame
   integer Width = 5600
   integer Height = 3000
end type
'''


def asking(name, kind):
    return f'''global type {name} from Window
   string Title = "{name}"
   WindowType WindowType = {kind}
   integer X = 2000
   integer Width = 900
   integer Height = 400
end type
type good from PushButton within {name}
   boolean DefaultButton = true
end type
event good.Clicked ()
   Close({name})
end event
'''


class Person:
    def __init__(self, desk, dice, isSheet):
        self.desk, self.dice, self.isSheet = desk, dice, isSheet
        desk.do('answer')

    def settle(self):
        quiet = 0
        while quiet < 2:
            self.desk.do('serve', 'rest')
            quiet += 1
            if self.desk.ask('where')[0].count('question.'):
                self.desk.do(key('Return'))
                quiet = 0

    def press(self):
        """What is wrong then, or None."""
        dice, desk = self.dice, self.desk
        field, pressed = dice.choice([*FIELDS, *COLUMNS]), dice.choice(list(PRESSED))
        how, posted = dice.choice([*QUESTIONS, 'refused']), dice.randint(0, 1)
        if pressed == 'drop' and how == 'window': how = 'response'   # which has the keys then
        if how == 'refused' and field in FIELDS or how == 'column' and field in FIELDS: how = 'box'
        _, letter, place = PRESSED[pressed]
        place = place.format(70 if pressed == 'tabs' else 50 if pressed == 'rows' else dice.choice([24, 40]))
        way = dice.choice([[f'click {pressed} {place}'], [f'press {pressed} {place}', 'serve', 'rest', f'release {pressed} {place}']])
        if letter and dice.random() < .5: way = ['letter ' + letter]
        if pressed == 'menu': way = [key('M', 'Control')]
        if pressed == 'close': way = [key('F4', 'Control' if self.isSheet else 'Alt')]
        if pressed in ('ready', 'never') and dice.random() < .7: way = [key('Return' if pressed == 'ready' else 'Escape')]
        desk.do('wheel beside 1', 'serve')   # the next click is a first one
        desk.ask('call Clean', 'call Go' + field)
        self.settle()
        before = desk.ask(f'call How{[*QUESTIONS, "refused"].index(how)}{posted}', 'where')[1]
        desk.do('type 2', *['serve'] * dice.randint(0, 1), *way)
        self.settle()
        if pressed == 'drop' and desk.ask('where')[0].count('.drop '): desk.do(key('Down'), key('Return'), 'serve')   # its list is open
        heard, boxes, now = desk.ask('call Told', 'boxes', 'where')
        if how == 'refused': desk.do(key('Escape'), 'serve')
        isLeft = pressed not in ('tabs', 'menu', 'close') and way[0] not in (key('Return'), key('Escape'))
        wanted = 'changed;' if how == 'refused' else 'changed;asked;noted;'
        if how != 'refused' and (how != 'back' or not isLeft or field in COLUMNS and (pressed == 'list' or not posted)): wanted += pressed + ';'
        if how == 'response' and posted: wanted = wanted.replace('asked;noted', 'noted;asked')
        # Who stays in the field has confirmed what stands in a line by Enter, and in a list by whatever he does.
        if pressed in ('menu', 'close') or not isLeft and (field in ('left', 'text') or field in FIELDS and way[0] != key('Return')): wanted = pressed + ';'
        if way[0] == key('Escape') and field in COLUMNS: wanted = ''   # what was typed has gone
        if pressed == 'next' and wanted.endswith('next;') and (how == 'window' or now.count('.next ')): heard += 'next;'
        if pressed == 'list': heard, wanted = sorted(heard.split(';')), sorted(wanted.split(';'))
        if heard == wanted: return None
        return f'{field} asks {"posted " * posted}{how}, {" ".join(way)}: {heard} {boxes} {before} -> {now}'


def faults(program, seed, count):
    opens = ['Open(frame)', 'OpenSheet(side, frame, 0, SheetOriginal)', 'OpenSheet(main, frame, 0, SheetOriginal)'] if seed % 2 else ['Open(side)', 'Open(main)']
    opens += ['main.Move(0, 0)', 'side.Move(4250, 0)']
    files = {'test.sra': 'global type test from Application\nend type\nevent Open ()\n   ' + '\n   '.join(opens) + '\nend event\n', 'frame.srw': FRAME, 'bar.srm': BAR, 'side.srw': SIDE, 'main.srw': window(), 'question.srw': asking('question', 'WindowResponse'), 'news.srw': asking('news', 'WindowPopup')}
    return play(program, files, count, lambda desk: Person(desk, random.Random(seed), seed % 2).press)


if __name__ == '__main__':
    run(faults, 'presses', [1, 6, 60])
