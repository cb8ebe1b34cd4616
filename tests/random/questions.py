#!/usr/bin/env python3
"""questions.py DESK [SEED COUNT [STEPS]]: somebody types, and a question opens in the middle of it, or two.

A timer asks, by a box or a window, or a script that he has called. He goes on typing without looking, with blanks, Tab and Enter between his words.
That answers nothing, nor does it lead to another button. Then he looks, and answers by a letter, by Enter or by another button. What he has typed
over a timer's question stands in his fields then. A command behind his letter is for the window, as is all that he types afterwards.

Elsewhere there are boxes to tick, buttons and lists between the fields, also in a window in front of the first one. He does the same there with a timer's
question and without one: all that he types in one go has to come to the same.

Timers also close a window whose field asks, and fill lists anew in which he chooses. Of what goes wrong the keys are shown."""

import random

from clerk import key
from corrections import play, run

BUTTONS = {'YesNo': 'yn', 'YesNoCancel': 'yn ', 'OkCancel': '  ', 'AbortRetryIgnore': 'ari'}   # their letters
ICONS = 'IconQuestion', 'IconInformation', 'IconNone'
NAMES = 'Ash', 'Elm', 'Fir', 'Ivy', 'Oak', 'Rose'
LISTS = {'who': 'Text', 'all': 'SelectedItem()'}   # and what is chosen there
ASKING = ['MessageBox("Card", "Sure?")', 'Open(question)']
AFTERWARDS = ['next.Text = name.Text', 'parent.Title = "asked"', 'SetFocus()', 'parent.Take(name.Text)', 'MessageBox("Card", "Really?")\n      next.SetFocus()']
CASES = ''.join(f'   when {i * len(AFTERWARDS) + k}\n      {ask}\n      {then}\n' for i, ask in enumerate(ASKING) for k, then in enumerate(AFTERWARDS))
ANSWERS = ''.join(f'''type {name} from PushButton within asked
   string Text = "&{name}"
   boolean DefaultButton = {'true' if number == 1 else 'false'}
end type
event {name}.Clicked ()
   main.Answered = {number}
   Close(parent)
end event
''' for number, name in ((1, 'yes'), (2, 'no')))
FILES = {'asked.srw': f'global type asked from Window\n   WindowType WindowType = WindowResponse\nend type\n{ANSWERS}', 'question.srw': 'global type question from Window\n   WindowType WindowType = WindowResponse\nend type\n', 'card.srw': f'''global type card from Window
end type
type name from TextField within card
end type
type next from TextField within card
   integer Y = 200
end type
type who from DropDownList within card
   integer Y = 400
   integer Height = 600
end type
type all from TextList within card
   integer X = 1000
   integer Height = 900
end type
public subroutine Take (string text)
   next.Text = text
end subroutine
event name.Modified ()
   case main.Answered
{CASES}   end case
end event
''', 'main.srw': '''global type main from Window
   string MenuName = "bar"
   long Answered, Saved
end type
type name from TextField within main
   integer Width = 900
end type
type next from TextField within main
   integer Width = 900
   integer Y = 200
end type
public function string Begin ()
   Answered = 0
   Saved = 0
   name.Text = ""
   next.Text = ""
   name.SetFocus()
   return ""
end function
public function string OpenCard ()
   Open(card)
   return ""
end function
public function string AskThere ()     // the clipboard tells how
   Answered = Long(Clipboard())
   return ""
end function
public function string AskInWindow ()
   Answered = 0
   Open(asked)
   return ""
end function
public function string Shut ()
   if IsValid(card) then Close(card)
   if IsValid(question) then Close(question)
   if IsValid(form) then Close(form)
   return ""
end function
public function string Fill ()
   string names
   names = Clipboard()
   card.who.Reset()
   card.all.Reset()
   while names <> ""
      card.who.AddItem(Left(names, Pos(names, ",") - 1))
      card.all.AddItem(Left(names, Pos(names, ",") - 1))
      names = Mid(names, Pos(names, ",") + 1)
   end while
   return ""
end function
public function string OpenForm ()
   if IsValid(form) then Close(form)
   Answered = 0
   Open(form)
   return ""
end function
public function string GoToField ()
   form.GoToField()
   return ""
end function
public function string Filled ()
   return String(Answered) + ";" + form.Told()
end function
public function string Told ()
   return String(Answered) + ";" + String(Saved) + ";" + name.Text + ";" + next.Text
end function
''' + ''.join(f'public function string Chosen_{name} ()\n   return card.{name}.{chosen}\nend function\n' for name, chosen in LISTS.items()) + ''.join(f'''public function string Ask{buttons}{icon}{default} ()
   Answered = MessageBox("Shop", "Delete it?", {icon}, Buttons{buttons}, {default})
   return ""
end function
public function string Warn{buttons}{icon}{default} ()
   MessageBox("Shop", "It rains")
   return Ask{buttons}{icon}{default}()
end function
''' for buttons in BUTTONS for icon in ICONS for default in (1, 2)), 'bar.srm': '''global type bar from Menu
end type
type file from Menu within bar
   string Text = "File"
end type
type save from Menu within file
   string Text = "Save~tCtrl+S"
end type
event save.Clicked ()
   main.Saved += 1
end event
'''}


COMMAND, ENTER, TAB = key('A', 'Control'), key('Return'), key('Tab')
CONTROLS = {   # their attributes, what a click does, and what is told of them
    'TextField': ('', '', '{0}.Text'),
    'CheckButton': ('string Text = "tick"', '', 'String({0}.Checked)'),
    'PushButton': ('string Text = "go"', 'form.Pressed += "{0} "', '""'),
    'DropDownList': ('integer Height = 600\n   string Items[] = {{"ash", "elm", "fir"}}', '', '{0}.Text'),
    'Rowscape': ('integer Width = 900\n   integer Height = 400', '', 'Rows({0})')
}


def form(dice):
    """Some of them, with a field at the end, and perhaps a default button."""
    kinds = [dice.choice(list(CONTROLS)) for _ in range(dice.randint(1, 4))] + ['TextField']
    text = f'''global type form from Window
   WindowType WindowType = {dice.choice(['WindowPopup', 'WindowMain'])}
   string Pressed
   integer Width = 3000
   integer Height = 2500
end type
'''
    for i, kind in enumerate(kinds):
        text += f'type c{i} from {kind} within form\n   integer Y = {i * 420}\n   {CONTROLS[kind][0].format()}\nend type\n'
    if dice.random() < .5: text += 'type save from PushButton within form\n   integer X = 2000\n   boolean DefaultButton = true\nend type\nevent save.Clicked ()\n   form.Pressed += "save "\nend event\n'
    for i, kind in enumerate(kinds):
        if CONTROLS[kind][1]: text += f'event c{i}.Clicked ()\n   {CONTROLS[kind][1].format(f"c{i}")}\nend event\n'
        if kind == 'Rowscape': text += f'event c{i}.Constructor ()\n   Create("rowscape(processing=grid) column(name=a width=90) column(name=b width=90)")\n   InsertRow(0)\n   InsertRow(0)\nend event\n'
    told = ' + ";" + '.join(CONTROLS[kind][2].format(f'c{i}') for i, kind in enumerate(kinds))
    return text + f'''public function string Rows (Rowscape list)
   string told
   long row, column
   list.AcceptText()
   for row = 1 to list.RowCount()
      for column = 1 to 2
         if not IsNull(list.GetItemString(row, column)) then told += list.GetItemString(row, column)
         told += ","
      end for
   end for
   return told
end function
public subroutine GoToField ()
   c{len(kinds) - 1}.SetFocus()
end subroutine
public function string Told ()
   return Pressed + {told}
end function
'''


def typed(commands, afterwards):
    """What stands in both fields then. A field that he comes to is typed over. What he types behind a command was meant for where that leads."""
    texts, at, isMarked = ['', ''], 0, False
    for each in commands[:(commands + [COMMAND]).index(COMMAND)] + afterwards:
        if each.startswith('type '):
            texts[at] = texts[at] * (not isMarked) + each[5:]
            isMarked = False
        elif each == key('Tab'): at, isMarked = 1 - at, True
        elif each == key('Down'): isMarked = False
    return ';'.join(texts)


class Person:
    def __init__(self, desk, dice, form):
        self.desk, self.dice = desk, dice
        self.looks = 'pause 520' if 'DropDownList' in form else 'look'   # such a list tells by the clock where a name begins
        desk.do('await')

    def words(self, isCalled):
        """Each has two letters or more: a single one may be an answer, and so may the same twice, and other keys, to a script that he has called."""
        dice, keys = self.dice, []
        if isCalled: keys.append('type ' + dice.choice('ynYN') + ''.join(dice.choice('ocrabe17') for _ in range(dice.randint(1, 5))))
        elif dice.random() < .3:   # he ticks or chooses something
            return [dice.choice([key('Tab'), key('Down'), key('Return'), 'type  ', 'pause 60']) for _ in range(dice.randint(1, 6))]
        if dice.random() < .2: keys.append(key('Tab'))
        for _ in range(dice.randint(1, 4)):
            keys.append('type ' + ''.join(dice.choice('ynocraYNbe17') for _ in range(dice.randint(2, 6))))
            if dice.random() < .3: keys.append(f'pause {dice.choice([50, 150, 300])}')
            keys.append(dice.choice(['type  ', 'type  ', key('Tab'), key('Return')]))
        if dice.random() < .2: keys += [COMMAND, 'type anna', key('Tab'), 'type berg']
        return keys

    def shut(self):
        """What is wrong when a timer closes the window whose field asks."""
        way = self.dice.randrange(len(ASKING) * len(AFTERWARDS))
        commands = [f'clip {way}', 'do AskThere', 'do OpenCard', 'type x', key('Tab'), *['serve'] * self.dice.randint(1, 2), 'rest', 'timer Shut', 'serve', 'rest', 'pause 600']
        self.desk.ask('call Begin')
        self.desk.do(*commands, 'rest', key('Return'), 'rest', 'serve')   # what it asks afterwards
        boxes, told = self.desk.ask('boxes', 'call Told')
        self.desk.do('type abc', 'serve')
        told = self.desk.ask('call Told')[0]
        if 'rror' in boxes or not told.endswith(';abc;'): return f'{told} {boxes}: {ASKING[way // len(AFTERWARDS)]} {AFTERWARDS[way % len(AFTERWARDS)]}'

    def choose(self):
        """What is wrong when a timer fills the list in which he chooses."""
        dice, desk, chosen, done = self.dice, self.desk, '', []
        name = dice.choice(list(LISTS))
        desk.do('do OpenCard', 'serve')

        def fill():
            nonlocal names, chosen
            names = dice.sample(NAMES, dice.randint(2, len(NAMES)))
            if chosen not in names: chosen = ''
            return ['clip ' + ''.join(each + ',' for each in names), 'timer Fill', 'serve']

        names = []
        done += fill() + [key('Tab')] * (2 if name == 'who' else 3) + ['serve']
        for _ in range(dice.randint(2, 6)):
            opens = name == 'who' and dice.random() < .4
            place = dice.randrange(len(names))
            if opens: done += [key('F4'), 'serve']
            done += [key('Home')] + [key('Down')] * place + ['serve']
            if not opens: chosen = names[place]
            isFilled = dice.random() < .6
            wanted = names[place]
            if isFilled: done += fill()
            if opens:
                way = dice.choice(['Escape', 'Return'])
                done += [key(way), 'serve']
                if way == 'Return' and wanted in names: chosen = wanted   # it is still marked
        desk.do(*done)
        told = desk.ask('call Chosen_' + name)[0]
        desk.do('do Shut', 'serve')
        if told != chosen: return f'{told} is chosen in {name}, not {chosen}: {done}'

    def fill(self):
        """What is wrong when a timer asks while he fills in a form."""
        dice, desk = self.dice, self.desk

        def word(): return 'type ' + ''.join(dice.choice('aef') for _ in range(dice.randint(2, 4)))

        isWindow = dice.random() < .5   # where he goes on by Tab, he works there

        def run():
            """Without a pause, and with a text. He ticks or presses only what Tab has led to."""
            keys = [dice.choice([word(), word() if isWindow else TAB])]
            for _ in range(dice.randint(1, 6)):
                isText = keys[-1].startswith('type ') and keys[-1] != 'type  '
                keys.append(dice.choice([TAB, TAB, 'type  ', ENTER] if isText else [TAB, word(), word(), 'type  '] if keys[-1] == TAB else [TAB, word()]))
            return keys if any(each[:5] == 'type ' and each != 'type  ' for each in keys) else [*keys, word()]

        def filled(keys):
            desk.do('do OpenForm', 'serve', 'rest', 'look', *keys, 'rest', 'rest', 'serve', looks, 'look', *last, 'rest', 'serve')
            return desk.ask('call Filled')[0].split(';', 1)

        pause, looks = 'pause 520', self.looks
        isAmid = dice.random() < .5   # nothing that he has typed there was lost on a button
        before, over = ['do GoToField', word(), *[TAB] * dice.randint(0, 3)] if isAmid else run(), [run() for _ in range(dice.choice([1, 1, 2]))]
        last = [word()] if dice.random() < .5 else [TAB, word()]
        early = [dice.choice([ENTER, ENTER, 'type  '])] * (not isAmid and dice.random() < .3)   # before he can have seen it
        wanted = filled([*before, *['serve', looks, 'look'] * (not isAmid), *early, *[looks] * len(early)] + [one for keys in over for one in [*keys, 'serve', looks, 'look']])[1]
        done = [*before, 'serve', *[looks, 'look'] * (not isAmid), 'timer ' + ('AskInWindow' if isWindow else 'AskYesNoIconNone' + dice.choice('12')), 'rest', *early, *['rest', pause] * len(early)]
        for keys in over: done += [*keys, 'rest', pause]
        letter = dice.choice('yn ')
        done += ['rest', *dice.choice([[ENTER], ['type ' + letter, 'rest', pause]]), 'rest', 'rest', 'serve']
        number, told = filled(done)
        desk.do('do Shut', 'serve')
        if told != wanted or number == '0': return f'{number} {told}, not {wanted}: {done} {last}'

    def step(self):
        return self.dice.choice([self.ask, self.ask, self.shut, self.choose, self.fill, self.fill, self.fill])()

    def ask(self):
        """What is wrong then, or None."""
        dice, desk = self.dice, self.desk
        buttons, default = dice.choice(list(BUTTONS)), dice.choice([1, 2])
        desk.ask('call Begin')
        isCalled, isSecond = dice.random() < .3, dice.random() < .3
        isWindow = not (isCalled or isSecond) and dice.random() < .5
        if isWindow: buttons, default = 'YesNo', 1
        before = dice.choice(['', 'Ber', 'n', 'Anna '])
        words = self.words(isCalled) if dice.random() < .8 else []
        question = 'AskInWindow' if isWindow else f'{"Warn" if isSecond else "Ask"}{buttons}{dice.choice(ICONS)}{default}'
        commands = ['type ' + before, 'serve', f'{"do" if isCalled else "timer"} {question}', *words, 'rest']
        desk.do(*commands)
        told = desk.ask('call Told')[0]
        if told != f'0;0;{before};': return f'{told} while he types: {commands}'
        letters = BUTTONS[buttons]
        number, isSaved = dice.randint(1, len(letters)), dice.random() < .4
        way = dice.choice(['letter' if letters[number - 1] != ' ' else 'Enter', 'Enter', 'other'])
        looks = ['pause 600', 'rest']
        save = [key('S', 'Control')] * isSaved
        if way == 'letter': answer = ['type ' + letters[number - 1], *(save or ['rest', *looks])]
        elif way == 'Enter': answer, number = [key('Return'), *save], default
        else: answer, number = [key('Tab'), 'type  ', *(save or ['rest', *looks])], default % len(letters) + 1
        if isSecond: answer = [key('Return'), 'serve', *looks, *answer]
        answer = [*looks, *answer, 'rest', 'rest', 'serve', 'type gmann', 'serve']
        desk.do(*answer)
        told = desk.ask('call Told')[0]
        wanted = f'{number};{int(isSaved)};{typed(commands[:1] if isCalled else commands, ["type gmann"])}'
        commands += answer
        if told != wanted:
            desk.do(*looks, key('Escape'), key('Return'), *looks)
            return f'{told}, not {wanted}: {buttons} {commands}'


def faults(program, seed, count):
    dice = random.Random(seed)
    filled = form(dice)
    return play(program, FILES | {'form.srw': filled}, count, lambda desk: Person(desk, dice, filled).step)


if __name__ == '__main__':
    run(faults, 'questions', [1, 1, 8])
