#!/usr/bin/env python3
"""letters.py DESK [SEED COUNT [STEPS]]: somebody writes a letter, by keys and commands at random.

The model here knows the text with its fields, what they show, and the selection. What was undone must be the letter as it was at an earlier
step, with all its formats, and what was redone the later one. Of what goes wrong the fewest steps are shown. letter/ is the application."""

import os
import pathlib
import random
import re
import tempfile

from clerk import Desk, Gone, fewest, key, run

HERE = pathlib.Path(__file__).resolve().parent
FIELDS = ['name', 'price', 'note']   # the last one is no column
COMMANDS = 'Big Indent FieldName FieldPrice FieldNote NextRow PriorRow Rename Reread Keep Load Export Replace Header Body Insert Print Locate'.split()
LEFT, RIGHT, HOME, END, BACK, ENTER, DELETE, SHIFT, CONTROL = 37, 39, 36, 35, 8, 13, 46, 16, 17


def chosen(dice):
    what, shift = dice.random(), ['Shift'] * (dice.random() < .4)
    if what < .42: return 'type ' + dice.choice('abe eü ß日.😀')
    if what < .48: return key('Return', *shift)
    if what < .57: return key(dice.choice(['Back', 'Back', 'Delete']))
    if what < .73: return key(dice.choice(['Left', 'Right', 'Home', 'End']), *shift, *['Control'] * (dice.random() < .3))
    if what < .86: return key(dice.choice('ACCCXXVVVVZZZZZZYYY'), 'Control')
    return 'call ' + dice.choice(COMMANDS)


def corrected(dice):
    """A field, with something else in the middle of it."""
    return ['call Locate', 'type X', 'call ' + dice.choice(['Print', *COMMANDS]), *[key('Z', 'Control')] * dice.randint(0, 3)]


class Letter:
    def __init__(self, desk, folder):
        self.desk, self.folder = desk, folder
        self.rows, self.row = [['Anna', '5.50'], ['Bert Ü', '6.00'], ['', '']], 0
        self.data = dict(zip(FIELDS, ['Anna', '5.50', '']))
        self.texts, self.band, self.anchor, self.caret = [[], []], 0, 0, 0   # characters and names of fields, in the body and the header
        self.carets = [0, 0]   # of the body and the header when they were left; None where undoing may have moved it
        self.isInField = False
        self.copied, self.kept = (['q'], {}), None
        desk.do('clip q', 'click letter 200 20', 'serve')
        self.look()
        self.done, self.undone = [self.moment(False)], []

    def look(self):
        answer = self.desk.ask('call State')[0].split('\x03')
        if len(answer) != 7: raise Gone(str(answer))
        self.seenBand, self.seen, self.selected = int(answer[0]), answer[1], (int(answer[2]), int(answer[3]))
        self.seenData = answer[4:]
        self.rich = re.sub(r'\{\\fldrslt [^}]*\}', '', (self.folder / 'now.rtf').read_text())
        self.letter = [self.rich, self.seenData]

    def moment(self, isTyped): return self.letter, [list(text) for text in self.texts], isTyped
    def shown(self, items, data=None): return ''.join('\r\n' if one == '\n' else (data or self.data).get(one, one) for one in items)

    def refill(self, name, item, before=None):
        """What is undone and redone has the new row's data, too. What somebody is typing in place of the one `before` stays."""
        isTyped = self.isInField and self.text[self.range[0]] == name and before not in (None, self.data[name])
        if not isTyped: self.data[name] = item
        for (_, data), *_ in self.done + self.undone:
            at = FIELDS.index(name)
            if data[at] != '-' and (not isTyped or data[at] == before): data[at] = item

    # ---- the text

    text = property(lambda self: self.texts[self.band])
    range = property(lambda self: tuple(sorted((self.anchor, self.caret))))

    def select(self, anchor, caret): self.anchor, self.caret, self.isInField = anchor, caret, False

    def fill(self, field, text, taken=0):
        """What is typed into a selected field takes the place of its data, and then goes on there."""
        data = self.data[field] if self.isInField else ''
        self.data[field] = data[:len(data) - taken] + text
        self.isInField = True

    def put(self, items, data={}):
        """In place of the selection. New fields show what others do, or their row, or what they have brought."""
        start, end = self.range
        before = self.data if not data and len(items) == 1 and items[0] in self.text[start:end] else {}
        del self.text[start:end]
        for place, name in enumerate(FIELDS):
            if not any(name in text for text in self.texts):
                self.data[name] = before.get(name) or (self.rows[self.row][place] if place < 2 else data.get(name, ''))
        self.text[start:start] = items
        self.select(start + len(items), start + len(items))

    def kind(self, at):
        if not 0 <= at < len(self.text) or self.text[at] == '\n': return None
        return 'blank' if self.text[at] in ' \v' else 'sign' if self.text[at] == '.' else 'word'

    def moved(self, which, control):
        at, (start, end) = self.caret, self.range
        if which == HOME and control: return 0
        if which == END and control: return len(self.text)
        if which in (HOME, END):
            step = -1 if which == HOME else 1
            while 0 <= at + min(step, 0) < len(self.text) and self.text[at + min(step, 0)] not in '\n\v': at += step
            return at
        if not control: return max(at - 1, 0) if which == LEFT else min(at + 1, len(self.text))
        if which == LEFT:
            if not self.kind(at - 1): return max(at - 1, 0)
            while self.kind(at - 1) == 'blank': at -= 1
            kind = self.kind(at - 1)
            while kind and self.kind(at - 1) == kind: at -= 1
            return at
        kind = self.kind(at)
        if not kind: return min(at + 1, len(self.text))
        while self.kind(at) == kind: at += 1
        while self.kind(at) == 'blank': at += 1
        return at

    # ---- what somebody does

    def press(self, which, shift, control):
        """Whether it belongs to what is typed, and is taken back with it."""
        start, end = self.range
        selected = self.text[start:end]
        field = selected[0] if len(selected) == 1 and selected[0] in FIELDS else None
        if which in (LEFT, RIGHT, HOME, END):
            to = self.moved(which, control)
            if which in (LEFT, RIGHT) and selected and not shift and not control: to = start if which == LEFT else end
            self.select(self.anchor if shift else to, to)
        elif which == ENTER:
            if not field: self.put(['\v' if shift else '\n'])
        elif which == BACK and field:
            self.fill(field, '', 1)
        elif which == DELETE and self.isInField:
            pass
        elif which in (BACK, DELETE):
            if not selected: self.caret = self.moved(LEFT if which == BACK else RIGHT, False)
            self.put([])
            return not selected
        elif which == ord('A'):
            self.select(0, len(self.text))
        elif which in (ord('C'), ord('X')) and selected:
            self.copied = selected, dict(self.data)
            if which == ord('X'): self.put([])
        elif which == ord('V'):
            if field: self.fill(field, self.shown(*self.copied).replace('\v', '\r\n'))
            else: self.put(*self.copied)
        return which in (ENTER, BACK) or which == ord('V') and field

    def command(self, name):
        if name.startswith('Field'): self.put([name[5:].lower()])
        if name in ('Header', 'Body') and self.band != (name == 'Header'):
            self.carets[self.band] = self.caret
            self.band = int(name == 'Header')
            self.select(self.carets[self.band], self.carets[self.band])
        if name == 'Locate':
            place = next((at for at, one in enumerate(self.text) if one in FIELDS), None)
            if place is not None: self.select(place, place + 1)
        if name == 'Insert': self.put(['i', 'n', '\n', 's'])
        if name == 'Keep': self.kept = [list(text) for text in self.texts], self.data['note']
        if name == 'Rename': self.rows[0][0] += 'a'
        if name in ('Export', 'Load'): self.carets = [0, 0]
        if name == 'Export':
            self.band = 0
            self.select(0, 0)
        if name == 'Load':
            self.texts, self.band = [list(text) for text in self.kept[0]], 0
            self.data.update(zip(FIELDS, self.rows[self.row] + [self.kept[1]]))
            self.select(len(self.text), len(self.text))
        if name == 'Replace':
            self.select(0, 0)
            if 'e' in self.text:
                self.select(self.text.index('e'), self.text.index('e') + 1)
                self.put(['o', 'e'])
        before = self.row
        self.row = max(0, min(2, before + (name == 'NextRow') - (name == 'PriorRow')))
        if self.row != before:
            self.isInField = False
            for field, item in zip(FIELDS, self.rows[self.row]): self.refill(field, item)
        elif name == 'Rename' and self.row == 0:
            self.refill('name', self.rows[0][0], self.rows[0][0][:-1])

    def step(self, command):
        """What is wrong then, or None."""
        word, _, rest = command.partition(' ')
        start, end = self.range
        isTyped = word == 'type'
        if isTyped:
            if end == start + 1 and self.text[start] in FIELDS: self.fill(self.text[start], rest)
            else: self.put([rest])
        elif word == 'key':
            which, *held = map(int, rest.split())
            hasLines = any('\n' in self.data[one] for one in self.text if one in FIELDS)   # which only the layout knows
            if which in (HOME, END) and CONTROL not in held and hasLines: return None
            isTyped = self.press(which, SHIFT in held, CONTROL in held)
        else:
            typedOver = any(self.data[name] != item for name, item in zip(FIELDS, self.rows[self.row]))
            # A file that is opened shows the row's items again.
            if (rest == 'Load' and not self.kept) or (rest == 'Export' and typedOver): return None
            self.command(rest)
            answer = self.desk.ask(command)[0]
            if answer not in ('1', 'true'): return answer
            if self.caret is None: self.goToEnd()
        if word != 'call': self.desk.do(command, 'serve')
        before = self.letter
        self.look()
        if command == key('Z', 'Control'): return self.back(self.done, self.undone, before)
        if command == key('Y', 'Control'): return self.back(self.undone, self.done, before)

        start, end = self.range
        place = len(self.shown(self.text[:start]).encode()) + 1, len(self.shown(self.text[start:end]).encode())
        wanted = self.shown(self.text)
        if (self.seenBand, self.seen) != (self.band, wanted): return f'the text is {self.seen!r}, not {wanted!r}'
        if self.selected != place: return f'selected is {self.selected}, not {place}'
        if rest == 'Export': self.done, self.undone = [self.moment(False)], []
        elif self.letter != self.done[-1][0]: self.done, self.undone = self.done + [self.moment(isTyped)], []

    def back(self, source, target, before):
        """The letter is as it was at the end of `done`, after one step or all that was typed at once. Some steps have changed nothing."""
        if self.letter != before:
            here = [0]   # how many may have been taken back before without a change
            for count in range(1, len(source) + (source is self.undone)):
                isStep = any(count == first + 1 or all(isTyped for *_, isTyped in source[-count:len(source) - first]) for first in here)
                letter = source[-count - (source is self.done)][0]
                if isStep and letter == self.letter: break
                if isStep and letter == before: here.append(count)
            else:
                return f'the letter is not as it was before or after a step: {self.letter}'
            for _ in range(count): target.append(source.pop())
        self.band, self.texts = self.seenBand, [list(text) for text in self.done[-1][1]]
        self.data = {name: self.data[name] if data == '-' else data for name, data in zip(FIELDS, self.seenData)}
        if self.seen != self.shown(self.text): return f'the text is {self.seen!r} again, not {self.shown(self.text)!r}'
        self.carets = [None, None]
        self.goToEnd()

    def goToEnd(self):
        self.desk.do(key('End', 'Control'), 'serve')
        self.select(len(self.text), len(self.text))


def fault(program, seed, count):
    dice = random.Random(seed)
    steps = [step for _ in range(count) for step in (corrected(dice) if dice.random() < .05 else [chosen(dice)])]
    with tempfile.TemporaryDirectory() as name:
        files = pathlib.Path(name) / 'files'
        files.mkdir()
        (files / 'inserted.rtf').write_text(r'{\rtf1 in\par \b s\par}')

        class Application:
            files = {path.name: path.read_text().replace('FOLDER', str(files)) for path in (HERE / 'letter').iterdir()}

        os.environ['HOME'] = name   # where printed letters go
        desk = Desk(program, Application, files.parent)

        def played(steps):
            letter = Letter(desk, files)
            found = next(((place, wrong) for place, wrong in enumerate(map(letter.step, steps)) if wrong), None)
            desk.again()
            return found

        try:
            found = played(steps)
            if not found: return None
            steps = fewest(steps[:found[0] + 1], played)
            return f'{played(steps)[1]}\n   {steps}'
        except Gone as gone:
            return f'the program has gone: {gone}'
        finally:
            desk.process.stdin.close()
            desk.process.wait()


if __name__ == '__main__':
    run(fault, 'letters', (1, 6, 300))
