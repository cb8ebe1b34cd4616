#!/usr/bin/env python3
"""questions.py DESK [SEED COUNT [STEPS]]: somebody types, and a timer's question opens in the middle of it.

He goes on typing without looking, with blanks, Tab and Enter between his words. That answers nothing, nor does it lead to another button. Then he
looks, and answers by a letter, by Enter or by another button. A command behind his letter is for the window, as is all that he types afterwards. Of
what goes wrong the keys are shown."""

import random

from clerk import key
from corrections import play, run

BUTTONS = {'YesNo': 'yn', 'YesNoCancel': 'yn ', 'OkCancel': '  ', 'AbortRetryIgnore': 'ari'}   # their letters
ICONS = 'IconQuestion', 'IconInformation', 'IconNone'
FILES = {'main.srw': '''global type main from Window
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
   name.SetFocus()
   return ""
end function
public function string Told ()
   return String(Answered) + ";" + String(Saved) + ";" + name.Text
end function
''' + ''.join(f'''public function string Ask{buttons}{icon}{default} ()
   Answered = MessageBox("Shop", "Delete it?", {icon}, Buttons{buttons}, {default})
   return ""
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


class Person:
    def __init__(self, desk, dice):
        self.desk, self.dice = desk, dice
        desk.do('await')

    def words(self):
        """Each has two letters or more: a single one may be an answer."""
        dice, keys = self.dice, []
        if dice.random() < .3:   # he ticks or chooses something
            return [dice.choice([key('Tab'), key('Down'), key('Return'), 'type  ', 'pause 60']) for _ in range(dice.randint(1, 6))]
        if dice.random() < .2: keys.append(key('Tab'))
        for _ in range(dice.randint(1, 4)):
            keys.append('type ' + ''.join(dice.choice('ynocraYNbe17') for _ in range(dice.randint(2, 6))))
            if dice.random() < .3: keys.append(f'pause {dice.choice([50, 150, 300])}')
            keys.append(dice.choice(['type  ', 'type  ', key('Tab'), key('Return')]))
        return keys

    def ask(self):
        """What is wrong then, or None."""
        dice, desk = self.dice, self.desk
        buttons, default = dice.choice(list(BUTTONS)), dice.choice([1, 2])
        desk.ask('call Begin')
        before = dice.choice(['', 'Ber', 'n', 'Anna '])
        words = self.words() if dice.random() < .8 else []
        commands = ['type ' + before, 'serve', f'timer Ask{buttons}{dice.choice(ICONS)}{default}', *words, 'rest']
        desk.do(*commands)
        told = desk.ask('call Told')[0]
        if told != f'0;0;{before}': return f'{told} while he types: {commands}'
        letters = BUTTONS[buttons]
        number, isSaved = dice.randint(1, len(letters)), dice.random() < .4
        way = dice.choice(['letter' if letters[number - 1] != ' ' else 'Enter', 'Enter', 'other'])
        looks = ['pause 600', 'rest']
        save = [key('S', 'Control')] * isSaved
        if way == 'letter': answer = ['type ' + letters[number - 1], *(save or looks)]
        elif way == 'Enter': answer, number = [key('Return'), *save], default
        else: answer, number = [key('Tab'), 'type  ', *save], default % len(letters) + 1
        commands += looks + answer + ['rest', 'serve', 'type gmann', 'serve']
        desk.do(*looks, *answer, 'rest', 'serve', 'type gmann', 'serve')
        told = desk.ask('call Told')[0]
        wanted = f'{number};{int(isSaved)};{before}gmann'
        if told != wanted:
            desk.do(*looks, key('Escape'), key('Return'), *looks)
            return f'{told}, not {wanted}: {buttons} {commands}'


def faults(program, seed, count):
    return play(program, FILES, count, lambda desk: Person(desk, random.Random(seed)).ask)


if __name__ == '__main__':
    run(faults, 'questions', [1, 1, 8])
