#!/usr/bin/env python3
"""windows.py KZ [SEED COUNT [DISPLAY]]: windows whose events do at random what scripts do with windows, in applications that must end.

Controls, events, fields and functions are those that classes/ declares. The scripts of an application may do only so much: whatever goes on
after that is a fault of the system. So it has to become quiet, and to end soon after a timer has called for its end. A crash is a fault, too,
and so is an error of the heap or of a sanitizer. With a DISPLAY, such as :7, on which a window manager runs, somebody types and clicks.

What goes wrong is told with the smallest application that still does it."""

import concurrent.futures
import os
import pathlib
import random
import re
import signal
import subprocess
import sys
import tempfile
import time

PATIENCE = 60   # seconds, on a busy machine
# The first steps do something, then nobody does anything for a while, and then comes the end.
FILES = {
    'test.sra': '''global type test from Application
end type
external prototypes
   subroutine write (long file, readonly string text, long length) library "libc.so.6"
   function long clock () library "libc.so.6"
end prototypes
global variables
   long Left = 150
   Window All[]
   Thing TheThing
   Card TheCard
   Ending TheEnd
   bar TheBar
end variables
event Open ()
   TheEnd = create Ending
   TheEnd.Start(0.01)
   Open(w1)
end event
event SystemError ()
end event
''',
    'may.srf': '''global function boolean may ()
   Left -= 1
   return Left >= 0
end function
''',
    'Ending.sru': '''global type Ending from IntervalTimer
   long Ticks, Kept, Since
end type
event Timer ()
   Ticks += 1
   if Ticks < ACTIVE then
      post step(Ticks)
   elseif Ticks = ACTIVE then
      Kept = Left
      Left = 0
   elseif Ticks = ACTIVE + 5 then
      Since = clock()
   elseif Ticks = ACTIVE + 25 then
      if clock() - Since > 150000 then write(2, "busy with nothing~n", 18)
      Left = Kept
   end if
   if Ticks >= ACTIVE + 25 then post finish()
end event
''',
    'rows.srd': 'retrieve(statement="select id, name from rows")\ncolumn(name=id type=long)\ncolumn(name=name)\n'
}
# The last one waits until the newest window has closed: it may be one that can't be closed any more, whose owner takes it along.
ENDINGS = 'halt', '''for i = 1 to UpperBound(All)
      if IsValid(All[i]) then Close(All[i])
   end for''', '''for i = UpperBound(All) to 1 step -1
      if not IsValid(All[i]) then continue
      Close(All[i])
      return
   end for'''

# ---- what the classes declare


def read_classes():
    classes = {}
    for path in (pathlib.Path(__file__).resolve().parents[2] / 'classes').glob('*.txt'):
        for line in path.read_text().splitlines():
            if found := re.match(r'(?:class|enum) (\w+) \d+(?: from (\w+))?', line):
                lines = []
                classes[found[1]] = found[2], lines
            elif line.startswith(' '): lines.append(line)
    return classes


CLASSES = read_classes()
WINDOWS = 'w1', 'w2', 'w3', 'w4'
NUMBERS = '0', '1', '2', '3', '40', '900'
TEXTS = '""', '"a"', '"two~r~nlines"', '"name"', '"w2"'
VALUES = {'boolean': ('true', 'false'), 'string': TEXTS, 'double': ('0.5', '-1'), 'any': ('1', '"a"'), 'Window': WINDOWS,
          **dict.fromkeys(['integer', 'long', 'unsignedinteger', 'unsignedlong'], NUMBERS)}
# Functions that ask a person, leave the process, or are called in a way of their own.
LEFT_OUT = re.compile('Print|Save|Import|Export|Dialog|Remote|Channel|DDE|HotLink|Ole|Event|Clipboard|Retrieve|Update|Parm$|^Drag$|^Open')
CONTROLS = ('TextField', 'MaskedField', 'PushButton', 'CheckButton', 'OptionButton', 'TextList', 'DropDownList', 'ListViewControl', 'Rowscape',
            'TreeViewControl', 'TabControl', 'TextArea', 'Label', 'HorizontalTrackBar', 'HorizontalScrollBar', 'Card')
FIELDS = {**dict.fromkeys(['TextList', 'DropDownList', 'ListViewControl'], 'string Items[] = {"a", "b"}'), 'Rowscape': 'string ObjectName = "rows"'}
OFTEN = ('Open Close CloseQuery Activate Deactivate Timer Resize ShowWindow HideWindow Constructor Destructor FocusGained FocusLost Clicked '
         'Modified SelChanged RowChanged ItemChanged').split()


def declared(name, pattern):
    """What matches in the declaration of the class, or of its ancestors."""
    base, lines = CLASSES['UserObject' if name == 'Card' else name]
    return [found.groups() for line in lines if (found := re.match(pattern, line))] + (declared(base, pattern) if base else [])


def values(kind):
    return VALUES.get(kind) or [item for item, in declared(kind, r' +item \d+ (\w+)')] if kind in VALUES or kind in CLASSES else []


# ---- applications. Their parts are the name of a file, the event or nothing for a declaration, and a text


class Maker:
    def __init__(self, seed, active):
        dice = self.dice = random.Random(seed)
        self.fixed = dict(FILES)
        self.fixed['Ending.sru'] = FILES['Ending.sru'].replace('ACTIVE', str(active))
        self.fixed['finish.srf'] = f'global subroutine finish ()\n   long i\n   {dice.choice(ENDINGS)}\nend subroutine\n'
        self.controls = {'Card': [('name', 'TextField')]}
        self.parts = [(file, '', f'{declaration}\nend type') for file, declaration in [
            ('Thing.sru', 'global type Thing from NonVisualObject'), ('Card.sru', 'global type Card from UserObject'),
            ('Card.sru', 'type name from TextField within Card'), ('bar.srm', 'global type bar from Menu'),
            ('bar.srm', 'type one from Menu within bar'), ('bar.srm', 'type two from Menu within one')]]
        # In some, windows only open and close, mostly sheets and what they ask: somebody still waits for an answer when they are gone.
        usual = self.usual = dice.choice([{}, {'w1': 'WindowFrame', 'w4': 'WindowResponse'}])
        for name in WINDOWS: self.add_window(name, usual.get(name) or dice.choice(values('WindowType')))
        if usual: self.parts += [('w1.srw', 'Open', 'OpenSheet(w2, w1)'), ('step.srf', '1', 'if IsValid(w1) then OpenSheet(w3, w1)')]
        places = [('test.sra', '', 'Application'), ('Thing.sru', '', 'NonVisualObject'), ('bar.srm', 'one.', 'Menu'), ('bar.srm', 'two.', 'Menu')]
        places += [(f'{name}.srw', '', 'Window') for name in WINDOWS] * 4 + [('Card.sru', '', 'UserObject')]
        places += [('Card.sru' if name == 'Card' else f'{name}.srw', f'{control}.', kind)
                   for name, controls in self.controls.items() for control, kind in controls]
        for _ in range(dice.randint(4, 20)):
            file, prefix, kind = dice.choice(places)
            events = [event for event, in declared(kind, r' +event \d+ \w+ (\w+) ') if event not in ('create', 'destroy', 'SystemError')]
            if kind == 'Application': events = ['Close']
            often = [event for event in events if event in OFTEN]
            event = dice.choice(often if often and dice.random() < .8 else events)
            for _ in range(dice.randint(1, 3)):
                self.parts.append((file, prefix + event, self.action() if dice.random() < .95 else 'return 1'))
        self.parts += [('step.srf', f'{number}', self.action()) for number in range(1, active)]

    def add_window(self, name, kind):
        dice = self.dice
        fields = f'   WindowType WindowType = {kind}\n' + '   string MenuName = "bar"\n' * (dice.random() < .4)
        self.parts.append((f'{name}.srw', '', f'global type {name} from Window\n{fields}end type'))
        self.controls[name] = [(f'c{i}', dice.choice(CONTROLS)) for i in range(dice.randint(0, 4))]
        for control, kind in self.controls[name]:
            fields = f'   {FIELDS[kind]}\n' if kind in FIELDS else ''
            self.parts.append((f'{name}.srw', '', f'type {control} from {kind} within {name}\n{fields}end type'))
            if kind == 'TabControl':
                self.parts.append((f'{name}.srw', '', f'type page_{control} from UserObject within {control}\nend type'))

    def action(self):
        # Somebody has to close each menu and box: events within each other would leave more of them than there is time for.
        dice = self.dice
        window, other = dice.choices(WINDOWS, k=2)
        control, kind = dice.choice(self.controls[window] or [('', 'Window')])
        if dice.random() < .3: control, kind = '', 'Window'
        what = f'{window}.{control}'.rstrip('.')
        event = dice.choice(declared(kind, r' +event \d+ \w+ (\w+) '))[0]
        number = dice.randint(1, 999999)
        tab = [name for name, kind in self.controls[window] if kind == 'TabControl']
        waiting = [f'Open({other})', f'Open({other})', 'if Left > 0 then MessageBox("a", "b")',
                   f'if Left > 0 and IsValid({other}.MenuObject) then {other}.MenuObject.Items[1].PopMenu(1, 1)']
        alone = waiting + [f'Open({window})'] * 3 + [f'{window} more{number}\n   Open(more{number})', 'Yield()', 'halt', 'GarbageCollect()',
                                                     'TheThing = create Thing', 'destroy TheThing', 'post may()']
        alone += [f'if IsValid({window}) then post Close({window})\n   {each}' for each in waiting]   # what it waits for stays without it
        menu = f'{other}.MenuObject{dice.choice(["", ".Items[1]", ".Items[1].Items[1]"])}'
        alone += [f'if IsValid({other}.MenuObject) then {each}' for each in [
            f'destroy {menu}', self.change(menu, 'Menu'), self.call(menu, 'Menu'), f'{menu}.Text = "&{dice.choice("ab")}~tCtrl+{dice.choice("AB")}"']]
        guarded = [f'{window}.ChangeMenu(TheBar)'] + [f'Close({window})'] * 3 + [f'OpenSheet({other}, {window})', f'{what}.PostEvent("{event}")'] * 2 + [
            f'Timer({dice.choice(["0", "0.01"])}, {window})', f'CloseWithReturn({window}, "a")', f'{what}.TriggerEvent("{event}")',
            f'{what}.SetFocus()', f'destroy {what}', f'{window}.OpenUserObject(TheCard, 9, 9)', f'{window}.CloseUserObject(TheCard)',
            self.change(what, kind), self.change(what, kind), self.call(what, kind), self.call(what, kind)]
        if tab: guarded += [f'{window}.{tab[0]}.OpenTab(TheCard, 0)', f'{window}.{tab[0]}.CloseTab(TheCard)']
        if self.usual:
            return dice.choice(waiting + [f'if IsValid({window}) then {each}' for each in [
                f'Open({other}, {window})', f'OpenSheet({other}, {window})', f'post Close({window})', f'{what}.SetFocus()',
                f'{what}.DragAuto = true' if control else f'Timer(0.01, {window})']])
        if dice.random() < .3: return dice.choice(alone)
        return f'if IsValid({window}) then {dice.choice(guarded)}'

    def change(self, what, kind):
        fields = [(name, values(type)) for type, name in declared(kind, r' +field \d+ (\w+) (\w+)\b(?!\[)')
                  if name != 'WindowHandle' and values(type)]
        name, choices = self.dice.choice(fields)
        return f'{what}.{name} = {self.dice.choice(choices)}'

    def call(self, what, kind):
        functions = [(name, [one.split()[0] for one in arguments.split(',') if one.strip()])
                     for name, arguments in declared(kind, r' +function \d+ \w+ (\w+) \((.*?)\)') if not LEFT_OUT.search(name)]
        functions = [(name, kinds) for name, kinds in functions if all(map(values, kinds))]
        name, kinds = self.dice.choice(functions)
        return f'{what}.{name}({", ".join(self.dice.choice(values(kind)) for kind in kinds)})'


def sources(fixed, parts):
    files = dict(fixed)
    steps, events = '', {(f'{window}.srw', 'Open'): [] for window in WINDOWS}
    for file, event, text in parts:
        if file == 'step.srf': steps += f'   if n = {event} then\n   {text}\n   end if\n'
        elif event: events.setdefault((file, event), []).append(f'   {text}\n')
        else: files[file] = files.get(file, '') + text + '\n'
    files['step.srf'] = f'global subroutine step (long n)\n   if not may() then return\n{steps}end subroutine\n'
    for (file, event), lines in events.items():
        entered = '   All[UpperBound(All) + 1] = this\n' if event == 'Open' else ''   # the end closes them
        if file in files: files[file] += f'event {event} ()\n{entered}   if not may() then return\n{"".join(lines)}end event\n'
    return files


# ---- running them


def work(dice, display):
    """A few keys and clicks. What is dragged may be dropped by the next ones."""
    keys = 'Tab', 'Return', 'Escape', 'Down', 'space', 'alt+o', 'alt+F4', 'ctrl+F6', 'ctrl+F4', 'F10', 'shift+Tab', 'alt+Down', 'ctrl+a'
    words = ['search', '--onlyvisible', '--class', 'velmorandine', 'windowactivate']   # after a click beside them
    for _ in range(8):
        place = ['mousemove', str(dice.randint(0, 800)), str(dice.randint(0, 600))]
        words += dice.choice([[*place, 'click', '1'], [*place, dice.choice(['mousedown', 'mouseup']), '1'], ['key', dice.choice(keys)],
                              ['type', dice.choice('ab1 ')]])
    subprocess.run(['xdotool', *words], env={**os.environ, 'DISPLAY': display}, stderr=subprocess.DEVNULL, timeout=PATIENCE)


def fault(kz, files, seed, display, patience=PATIENCE):
    """What goes wrong, or nothing."""
    environment = {name: value for name, value in os.environ.items() if name != 'DISPLAY'}
    if display: environment['DISPLAY'] = display
    dice = random.Random(seed)
    with tempfile.TemporaryDirectory() as folder, open(f'{folder}/printed', 'w+b') as printed:
        environment.update(VELMORANDINE_HOME=f'{folder}/settings', LC_ALL='C.UTF-8', KZ_HEAP_DEBUG='true')
        application = pathlib.Path(folder, 'application')
        application.mkdir()
        for name, text in files.items(): (application / name).write_text(text)
        process = subprocess.Popen([kz, 'run', application], env=environment, cwd=folder, stdin=subprocess.DEVNULL, stdout=printed,
                                   stderr=printed)
        until = time.monotonic() + patience
        while process.poll() is None and time.monotonic() < until:
            if display: work(dice, display)
            else: time.sleep(.02)
        has_ended = process.poll() is not None
        process.kill()
        process.wait()
        printed.seek(0)
        text = printed.read().decode(errors='replace')
    if not has_ended: return 'never ends'
    if found := re.search(r'AddressSanitizer: [a-zA-Z-]+|runtime error: .*|busy with nothing|Heap .*|.*\.sr.:.*', text): return found[0]
    if process.returncode < 0: return signal.Signals(-process.returncode).name
    if process.returncode and 'Execution Error' not in text: return f'status {process.returncode}: {text[-300:]}'


def fewest(parts, is_wrong):
    size = len(parts) // 2
    while size:
        before = len(parts)
        for at in range(len(parts) - size, -1, -size):
            fewer = parts[:at] + parts[at + size:]
            if is_wrong(fewer): parts = fewer
        if size > 1 or len(parts) == before: size //= 2
    return parts


def check(kz, seed, display):
    maker = Maker(seed, 100 if display else 20)
    patience = PATIENCE * (3 if display else 1)   # somebody has to find the buttons of all boxes
    found = fault(kz, sources(maker.fixed, maker.parts), seed, display, patience)
    if not found: return None
    until = time.monotonic() + 4 * patience
    tries = 3 if display else 1   # a person isn't always as fast

    def is_wrong(parts):
        return time.monotonic() < until and any(
            fault(kz, sources(maker.fixed, parts), seed, display, patience / 4) == found for _ in range(tries))

    files = sources(maker.fixed, fewest(maker.parts, is_wrong))
    return found + ''.join(f'\n--- {name}\n{text}' for name, text in sorted(files.items()) if text != FILES.get(name))


if __name__ == '__main__':
    first, count = map(int, sys.argv[2:4] or (6111, 12))
    display = sys.argv[4] if len(sys.argv) > 4 else None
    faults = 0
    with concurrent.futures.ThreadPoolExecutor(1 if display else 2) as pool:
        seeds = range(first, first + count)
        for seed, found in zip(seeds, pool.map(lambda seed: check(pathlib.Path(sys.argv[1]).resolve(), seed, display), seeds)):
            if found:
                faults += 1
                print(f'{seed}: {found}', flush=True)
    print(f'{count - faults} of {count} applications are right')
    sys.exit(faults > 0)
