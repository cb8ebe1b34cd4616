#!/usr/bin/env python3
"""leading.py DESK [SEED COUNT [STEPS]]: clicks and keys lead where somebody means them, whatever is open.

He opens lists and marks an item, opens a menu, minimises the list in which he is, or types on a button; timers show a box or another window meanwhile.
Then he clicks into a field, goes there by its letter, or on by Tab, and types. The text stands in that field and nowhere else, what he has marked by keys is
chosen, and no button was pressed."""

import random

from clerk import key
from corrections import play, run
from presses import NEWS

ITEMS = 'Ash', 'Elm', 'Fir'
FIELDS = {'main.name': 'n', 'main.amount': 'a', 'side.other': ''}   # and their letters
MEANWHILE = [['leave', 'serve', 'rest', 'return', 'serve'], ['timer Warn', 'pause 600', 'rest', key('Return'), 'serve', 'rest'], ['timer TellAndGoBack', 'serve', 'rest', 'timer Forget', 'serve', 'rest']]
LIST = 'column(name=state width=60 value(show=Ash data=Ash) value(show=Elm data=Elm) value(show=Fir data=Fir)) column(name=note width=60)'
FILES = {'main.srw': f'''global type main from Window
   string MenuName = "bar"
   integer Width = 4000
   integer Height = 1600
   string Pressed
end type
type rows from Rowscape within main
   integer X = 1500
   integer Width = 900
   integer Height = 400
end type
type low from Rowscape within main
   integer X = 2500
   integer Y = 0
   integer Width = 900
   integer Height = 400
   boolean TitleBar = true
   boolean MinimizeBox = true
end type
type of_name from Label within main
   string Text = "&Name"
   integer X = 1500
   integer Y = 500
end type
type name from TextField within main
   integer X = 1900
   integer Y = 500
   integer Width = 600
end type
type of_amount from Label within main
   string Text = "&Amount"
   integer X = 2600
   integer Y = 500
end type
type amount from MaskedField within main
   integer X = 3000
   integer Y = 500
   integer Width = 600
   EntryKind EntryKind = MaskDecimal
   string Mask = "#,##0"
end type
type town from DropDownList within main
   string Items[] = {{"Ash", "Elm", "Fir"}}
   integer X = 1500
   integer Y = 700
   integer Width = 600
   integer Height = 500
end type
type paid from CheckButton within main
   string Text = "&Paid"
   integer X = 2600
   integer Y = 700
end type
type save from PushButton within main
   string Text = "&Save"
   integer X = 3000
   integer Y = 700
   boolean DefaultButton = true
end type
event rows.Constructor ()
   Create("rowscape(processing=grid) {LIST}")
   InsertRow(0)
end event
event low.Constructor ()
   Create("rowscape(processing=grid) {LIST}")
   InsertRow(0)
end event
event paid.Clicked ()
   main.Pressed += "paid"
end event
event save.Clicked ()
   main.Pressed += "save"
end event
public function string Begin ()
   if IsValid(news) then Close(news)
   Pressed = ""
   Send(low.WindowHandle, 274, 61728, 0)
   rows.SetItem(1, 1, "")
   rows.SetItem(1, 2, "")
   low.SetItem(1, 2, "")
   name.Text = ""
   amount.Text = ""
   side.other.Text = ""
   town.SelectItem(0)
   name.SetFocus()
   return ""
end function
public function string Minimise ()
   Send(low.WindowHandle, 274, 61472, 0)
   return ""
end function
public function string LookAt_save ()
   save.SetFocus()
   return ""
end function
public function string LookAt_paid ()
   paid.SetFocus()
   return ""
end function
public function string LookAt_name ()
   name.SetFocus()
   return ""
end function
public function string LookAt_low ()
   low.SetFocus()
   return ""
end function
{NEWS}public function string Forget ()
   if IsValid(news) then Close(news)
   return ""
end function
public function string Told ()
   string state
   state = rows.GetItemString(1, 1)
   if IsNull(state) then state = ""
   return name.Text + ";" + amount.Text + ";" + side.other.Text + ";" + town.Text + ";" + state + ";" + Pressed
end function
''', 'side.srw': '''global type side from Window
   integer X = 100
   integer Y = 1800
   integer Width = 900
   integer Height = 500
end type
type other from TextField within side
   integer Width = 600
end type
''', 'news.srw': '''global type news from Window
   WindowType WindowType = WindowPopup
   integer Y = 2200
   integer Width = 900
   integer Height = 400
end type
type good from PushButton within news
end type
''', 'bar.srm': '''global type bar from Menu
end type
type file from Menu within bar
   string Text = "&File"
end type
type mark from Menu within file
   string Text = "&Mark"
end type
event mark.Clicked ()
   main.Pressed += "menu"
end event
''', 'frame.srw': '''global type frame from Window
   WindowType WindowType = WindowFrame
   integer Width = 4600
   integer Height = 3000
end type
'''}
OPENED = ['Open(side)\n   Open(main)', 'Open(frame)\n   OpenSheet(side, frame, 0, SheetOriginal)\n   OpenSheet(main, frame, 0, SheetOriginal)\n   side.Move(100, 1900)\n   main.Move(0, 0)']


class Person:
    def __init__(self, desk, dice):
        self.desk, self.dice = desk, dice
        desk.do('await')

    def open(self, what):
        """The keys and clicks, and what is chosen by them in `town` and in the column."""
        dice, marked = self.dice, self.dice.randint(0, 3)
        item = ITEMS[marked - 1] if marked else ''
        downs = [key('Down')] * marked
        if what == 'town': return [dice.choice(['click town 125 10', 'press town 125 10\nserve\nrelease town 125 10']), 'serve', *downs], {'town': item}
        if what == 'column': return ['click rows 20 30', 'serve', key('F4'), 'serve', *downs], {'state': item}
        if what == 'menu': return ['letter f', 'serve', *[key('Down')] * dice.randint(0, 1)], {}
        if what == 'minimised': return ['serve', 'do LookAt_low', 'serve', 'do Minimise', 'serve'], {}
        if what == 'button':
            text = dice.choice('xyz1') + ''.join(dice.choice('napsxe 1') for _ in range(dice.randint(1, 5)))
            return ['serve', f'do LookAt_{dice.choice(["save", "paid"])}', 'serve', 'pause 550', 'type ' + text, *[key('Return')] * dice.randint(0, 1)], {}
        return ['serve', 'do LookAt_name', 'serve'], {}

    def go(self, field, what):
        """From what was last."""
        dice, letter = self.dice, FIELDS[field]
        if letter and what != 'menu' and dice.random() < .4: return ['letter ' + letter]
        if what == 'button' and letter and dice.random() < .5: return ['pause 550', 'type ' + letter, 'serve', 'pause 550', 'serve']   # he looks, and means it
        if what == 'minimised' and field == 'main.name' and dice.random() < .5: return [key('Tab')]
        return dice.choice([[f'click {field} 20 10'], [f'press {field} 20 10', 'serve', f'release {field} 20 10']])

    def lead(self):
        """What is wrong then, or None."""
        dice, desk = self.dice, self.desk
        desk.ask('call Begin')
        desk.do('wheel name 1', 'serve', 'rest')   # the next click is a first one
        commands, chosen, texts = [], {}, dict.fromkeys(FIELDS, '')
        for what in dice.sample(['town', 'column', 'menu', 'minimised', 'button', 'field'], dice.randint(1, 3)):
            more, marked = self.open(what)
            commands += more
            chosen |= marked
            if what != 'menu' and dice.random() < .3: commands += ['serve', *dice.choice(MEANWHILE)]
            if what == 'menu' or dice.random() < .6:
                field = dice.choice([each for each in FIELDS if not texts[each]] or [None])
                if not field: break
                texts[field] = str(dice.randint(1, 99))
                commands += ['serve'] * dice.randint(0, 1) + self.go(field, what) + ['serve'] * dice.randint(0, 1) + ['type ' + texts[field]]
        commands += ['serve', 'click main.amount 20 10', 'serve', 'rest']
        desk.do(*commands)
        told, now, _ = desk.ask('call Told', 'where', 'boxes')
        wanted = ';'.join([*texts.values(), chosen.get('town', ''), chosen.get('state', ''), ''])
        if told != wanted: return f'{told}, not {wanted}, in {now}: {commands}'


def faults(program, seed, count):
    files = FILES | {'test.sra': f'global type test from Application\nend type\nevent Open ()\n   {OPENED[seed % 2]}\nend event\n'}
    return play(program, files, count, lambda desk: Person(desk, random.Random(seed)).lead)


if __name__ == '__main__':
    run(faults, 'ways', [1, 2, 20])
