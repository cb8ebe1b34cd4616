#!/usr/bin/env python3
"""controller.py DESK [SEED COUNT [STEPS]]: somebody works with many windows at once, as in a control room.

There are windows of each type, sheets, timers, and objects that scripts place on windows. Whatever somebody does fires events, and some
scripts of these open, close, move and change what the others use; so does a window manager. No model tells what has to come of it, but some
rules hold at any moment: objects and windows say the same, and who looks active has the keys (agreement.h); what is typed stands where the
caret is, who gains something loses it once before gaining it again, no window hears of a timer that it hasn't, and all that is open can be
closed. Of what goes wrong the fewest steps are shown.

DESK is the program random_desk, which tells what it can be asked."""

import json
import pathlib
import random
import re
import tempfile

from clerk import Desk, Gone, key, run, simplest

OTHERS = 'alarm', 'plan', 'order', 'note'
WINDOWS = 'main', *OTHERS
CONTROLS = 'name', 'pieces', 'tree', 'list', 'push', 'rows', 'choice', 'tabs', 'tabs.first.inner', 'tabs.last.tick'
RULES = 60   # what scripts may do
PAIRS = {    # the event that has to come before the next one of the other kind
    'Open': 'Close', 'Constructor': 'Destructor', 'Activate': 'Deactivate', 'FocusGained': 'FocusLost', 'BeginLabelEdit': 'EndLabelEdit'
}
EVENTS = {
    '': 'Open Close Activate Deactivate Timer Resize ShowWindow HideWindow DragEnter DragLeave DragDrop',
    'name': 'Constructor Destructor FocusGained FocusLost Modified DragEnter DragLeave DragDrop',
    'pieces': 'Constructor Destructor FocusGained FocusLost Modified',
    'tree': 'Constructor Destructor FocusGained FocusLost BeginLabelEdit EndLabelEdit DeleteItem ItemExpanding ItemExpanded ItemCollapsed '
            'SelChanging SelChanged Clicked DragEnter DragLeave DragDrop BeginDrag',
    'list': 'Constructor Destructor FocusGained FocusLost BeginLabelEdit EndLabelEdit DeleteItem InsertItem ItemChanging ItemChanged Clicked '
            'DragEnter DragLeave DragDrop BeginDrag',
    'push': 'Constructor Destructor FocusGained FocusLost Clicked',
    'rows': 'Constructor Destructor FocusGained FocusLost RowChanged',
    'choice': 'Constructor Destructor FocusGained FocusLost Modified SelChanged',
    'tabs': 'Constructor Destructor FocusGained FocusLost Clicked SelChanging SelChanged',
    'tabs.first.inner': 'Constructor Destructor FocusGained FocusLost Modified',
    'tabs.last.tick': 'Constructor Destructor FocusGained FocusLost Clicked',
}
PARTS = '''
type name from TextField within {0}
   integer Width = 600
   boolean DragAuto = {1}
end type
type pieces from MaskedField within {0}
   integer X = 800
   integer Width = 500
   EntryKind EntryKind = MaskNumber
   string Mask = "#####0"
   boolean Spin = true
   string SpinRange = "0~~99999"
end type
type tree from TreeViewControl within {0}
   integer Width = 700
   integer Height = 400
   boolean EditLabels = true
   boolean DeleteItems = true
end type
type list from ListViewControl within {0}
   integer X = 800
   integer Width = 700
   integer Height = 400
   boolean EditLabels = true
   boolean DeleteItems = true
   string Items[] = {{"a", "b", "c"}}
end type
type push from PushButton within {0}
   string Text = "&Push"
end type
type rows from Rowscape within {0}
   string ObjectName = "dates"
   integer X = 800
   integer Width = 700
   integer Height = 300
end type
type choice from DropDownList within {0}
   integer Width = 600
   integer Height = 400
   string Items[] = {{"red", "green", "blue", "green"}}
end type
type tabs from TabControl within {0}
   integer Width = 700
   integer Height = 300
end type
type first from UserObject within tabs
   string Text = "First"
end type
type inner from TextField within first
end type
type last from UserObject within tabs
   string Text = "Last"
end type
type tick from CheckButton within last
   string Text = "&Tick"
end type
'''
MENU = '''global type bar from Menu
end type
type file from Menu within bar
   string Text = "&File"
end type
type one from Menu within file
   string Text = "&One~tCtrl+O"
end type
type two from Menu within file
   string Text = "&Two"
end type
type three from Menu within two
   string Text = "T&hree"
end type
type edit from Menu within bar
   string Text = "&Edit"
end type
type four from Menu within edit
   string Text = "Fo&ur"
end type
''' + ''.join(f'event {item}.{event} ()\n   hear("bar.{item}", "{event}")\nend event\n'
              for item in ('file', 'one', 'two', 'three', 'four') for event in ('Selected', 'Clicked'))


class Room:
    """An application, and where its windows lie."""
    def __init__(self, seed):
        dice = self.dice = random.Random(seed)
        self.seed = seed
        self.has_frame = dice.random() < .5
        self.types = {name: dice.choice(['Popup', 'Child', 'Main', 'Response'] + ['Sheet'] * 3 * self.has_frame) for name in OTHERS}
        self.types['main'] = 'Frame' if self.has_frame else 'Main'
        self.parents = {name: dice.choice(WINDOWS) for name in OTHERS}
        self.rules = [(dice.choice(dice.choice(list(EVENTS.values())).split()), action)
                      for action in [self.opening(name) for name in OTHERS] + [self.action() for _ in range(RULES - len(OTHERS))]]
        self.files = {
            'bar.srm': MENU,
            'test.sra': 'global type test from Application\nend type\nglobal variables\n   string Heard\n   long Armed\n   boolean Ending\n'
                        + ''.join(f'   card_{name} The_{name}\n' for name in WINDOWS) + 'end variables\nevent Open ()\n   Open(main)\nend event\n',
            'hear.srf': 'global subroutine hear (string who, string what)\n   Heard += who + "|" + what + "~002"\n'
                        '   if Armed > 0 then if fits(Armed, what) then act(Armed)\nend subroutine\n',
            'fits.srf': 'global function boolean fits (long rule, string what)\n'
                        + ''.join(f'   if rule = {number} then return what = "{event}"\n' for number, (event, _) in enumerate(self.rules, 1))
                        + '   return false\nend function\n',
            'act.srf': 'global subroutine act (long rule)\n   Armed = 0\n   Heard += "|acts~002"\n'
                       + ''.join(f'   if rule = {number} then\n      {action}\n   end if\n' for number, (_, action) in enumerate(self.rules, 1))
                       + '   Heard += "|acted~002"\nend subroutine\n',
            'managed': '',
            'dates.rso': 'rowscape(processing=grid)\ncolumn(name=day type=date)\ncolumn(name=month type=date)\n',
        }
        for name in WINDOWS:
            card = f'card_{name}'
            self.files[f'{name}.srw'] = self.window(name)
            self.files[f'{card}.sru'] = (f'global type {card} from UserObject\n   integer Width = 700\n   integer Height = 200\nend type\n'
                                         f'type entry from TextField within {card}\nend type\n' + self.events(card, 'entry', 'name'))

    def events(self, window, control, kind=None):
        who, prefix = f'{window}.{control}'.rstrip('.'), control and control.split('.')[-1] + '.'
        return ''.join(f'event {prefix}{event} ()\n   hear("{who}", "{event}")\nend event\n' for event in EVENTS[kind or control].split())

    def window(self, name):
        kind, dice = self.types[name], self.dice
        x, y = dice.randint(0, 1500), dice.randint(0, 1200)
        text = f'''global type {name} from Window
   string Title = "{name}"
   WindowType WindowType = Window{kind.replace("Sheet", "Main")}
   integer X = {x}
   integer Y = {y}
   integer Width = {3600 if name == "main" else 1800}
   integer Height = {2400 if name == "main" else 1300}
'''
        if kind == 'Frame' or dice.random() < .6: text += '   string MenuName = "bar"\n'
        text += 'end type\n' + self.events(name, '')
        if kind != 'Frame':
            text += PARTS.format(name, str(dice.random() < .4).lower()) + ''.join(self.events(name, control) for control in CONTROLS)
            filled = ''.join(f'   tree.InsertItemLast({parent}, "{label}", 0)\n' for parent, label in
                             [('0', 'a'), ('tree.FindItem(NodeRoot, 0)', 'b'), ('tree.FindItem(NodeRoot, 0)', 'c'), ('0', 'd')])
            text = text.replace(f'hear("{name}", "Open")\n', f'hear("{name}", "Open")\n   rows.InsertRow(0)\n   rows.InsertRow(0)\n{filled}')
        others = [other for other in WINDOWS if self.types[other] != 'Frame']
        if name != 'main': text += 'event CloseQuery ()\n   if not Ending then if rows.AcceptText() <> 1 then return 1\nend event\n'
        if name == 'main':
            asked = ''.join(f'   if IsValid({other}) then {other}.rows.AcceptText()\n' for other in others)
            text += f'event CloseQuery ()\n   if Ending then return\n{asked}   return 1\nend event\n'
            text += 'public function string State ()\n   string all\n   all = Heard\n   Heard = ""\n   return all\nend function\n'
            text += 'public function string Finish ()\n   Ending = true\n   Armed = 0\n'   # nothing is disabled any more
            text += ''.join(f'   if IsValid({other}) then {other}.rows.Reset()\n' for other in others)
            text += ''.join(f'   if IsValid({other}) then {other}.Enabled = true\n' for other in WINDOWS) + '   return ""\nend function\n'
            for number in range(1, RULES + 1):
                text += f'public function string Arm{number} ()\n   Armed = {number}\n   return ""\nend function\n'
                text += f'public function string Act{number} ()\n   act({number})\n   return ""\nend function\n'
        return text

    def opening(self, name):
        parent = self.parents[name]
        if self.types[name] == 'Sheet': return f'OpenSheet({name}, main)'
        return f'if IsValid({parent}) then Open({name}, {parent})' if self.dice.random() < .5 else f'Open({name})'

    def action(self):
        dice = self.dice
        name = dice.choice(OTHERS)
        if dice.random() < .2: return self.opening(name)
        if dice.random() < .15: return dice.choice(['MessageBox("News", "It rains")', 'Yield()', 'GarbageCollect()'])
        window = dice.choice(WINDOWS)
        tree, items = f'{window}.tree', f'{window}.list'
        current = f'{tree}.FindItem(NodeCurrent, 0)'
        first = f'{tree}.FindItem(NodeRoot, 0)'
        menu = f'{window}.MenuObject.Items[{dice.choice("12")}]'
        item = dice.choice([menu, menu + '.Items[1]'])
        changes = [
            f'Close({name})', f'if {window}.Visible then {window}.SetFocus()', f'{window}.Visible = not {window}.Visible',
            f'{window}.BringToTop = true', f'{window}.Enabled = not {window}.Enabled',
            f'{window}.WindowState = {dice.choice(["WindowNormal", "WindowMinimized", "WindowMaximized"])}',
            f'{window}.Move({dice.randint(0, 2000)}, {dice.randint(0, 2000)})', f'{window}.Width += {dice.choice([-300, 90, 300])}',
            f'{window}.Title += "."', f'Heard += "{window}|TimerOn~002"\n      Timer(0.01, {window})',
            f'Timer(0, {window})\n      Heard += "{window}|TimerOff~002"',
            f'{window}.OpenUserObject(The_{window}, {dice.randint(0, 900)}, {dice.randint(0, 700)})', f'{window}.CloseUserObject(The_{window})',
            f'if IsValid(The_{window}) then The_{window}.entry.SetFocus()',
            f'if IsValid({window}.MenuObject) then {item}.{dice.choice(["Enabled", "Checked", "Visible"])} = {dice.choice(["true", "false"])}',
            f'if IsValid({window}.MenuObject) then {item}.Text += "."',
            f'if IsValid({window}.MenuObject) then {menu}.PopMenu({dice.randint(0, 900)}, {dice.randint(0, 900)})',
            f'bar another\n      another = create bar\n      {window}.ChangeMenu(another)'
        ]
        if self.has_frame:
            arrangement = dice.choice(['TileVertically', 'TileHorizontally', 'Layer', 'Cascade', 'Icons'])
            changes += [f'main.ArrangeSheets(Arrange{arrangement})'] * 2
        if self.types[window] != 'Frame':
            control = f'{window}.{dice.choice(CONTROLS)}'
            changes += [
                *[f'if {window}.Visible and {control}.Visible then {control}.SetFocus()'] * 2,
                *[f'{control}.{field} = not {control}.{field}' for field in ('Enabled', 'Visible')], f'{control}.X += 40',
                f'{control}.Drag({dice.choice(["DragBegin", "DragCancel", "DragEnd"])})',
                f'{window}.rows.AcceptText()', f'{window}.rows.InsertRow(0)',
                f'{window}.name.Text = "new"', f'{window}.name.DisplayOnly = not {window}.name.DisplayOnly',
                *[f'{window}.choice.{change}' for change in ['Text = "green"', 'Text = "gold"', 'Text = ""', 'SelectItem(4)', 'DeleteItem(1)',
                                                             'AddItem("gold")']],
                *[f'{window}.choice.{field} = not {window}.choice.{field}' for field in ('Sorted', 'AllowEditing')],
                *[f'{window}.tabs.{change}' for change in ['SelectTab(1)', 'SelectTab(2)', 'MoveTab(1, 2)']],
                *[f'{window}.tabs.{field} = not {window}.tabs.{field}' for field in ('last.Visible', 'first.Enabled', 'MultiLine')],
                f'{window}.pieces.Text = "7"', f'{window}.pieces.Spin = not {window}.pieces.Spin',
                *[f'{tree}.{call}' for call in [f'InsertItemLast({current}, "n", 0)', 'InsertItemFirst(0, "f", 0)', f'DeleteItem({current})',
                                                f'DeleteItem({first})', 'DeleteItem(0)', f'ExpandItem({first})', f'CollapseItem({first})',
                                                f'SelectItem({first})', 'Sort(0, SortDescending)', f'EditLabel({current})']],
                *[f'{items}.{call}' for call in ['AddItem("n", 0)', 'InsertItem(1, "f", 0)', 'DeleteItem(1)', f'DeleteItem({items}.SelectedIndex())',
                                                 'DeleteItems()', 'Sort(SortDescending)', 'EditLabel(1)']],
                f'{items}.Look = {dice.choice(["LookIcons", "LookReport", "LookList"])}'
            ]
        return f'if IsValid({window}) then\n      {dice.choice(changes)}\n      end if'


class Controller:
    def __init__(self, room, desk):
        self.room, self.desk, self.dice = room, desk, random.Random(room.seed + 1)
        self.gained, self.timers, self.acts = {}, set(), 0
        self.open = ['main']
        self.steps = []

    def choose(self, where):
        dice, what = self.dice, self.dice.random()
        if where == 'nothing' and what < .3: return [key('Escape')]   # a menu may be open
        if len(self.open) < 4 and dice.random() < .2: return [f'timer Act{dice.randint(1, len(OTHERS))}']
        window, other = dice.choices(self.open, k=2)
        control, target = (f'{each}.{dice.choice(CONTROLS).split(".")[-1]}' for each in (window, other))   # as agreement.h names them
        place = f'{control} {dice.randint(2, 100)} {dice.choice([5, 14, 24, dice.randint(2, 90)])}'
        elsewhere = f'{target} {dice.randint(2, 100)} {dice.choice([5, 14, 24, dice.randint(2, 90)])}'
        sheet = next((each for each in dice.sample(self.open, len(self.open)) if self.room.types[each] == 'Sheet'), None)
        if sheet and dice.random() < .2:   # its title, perhaps twice, or a button there; below, that of a minimised one
            x, y = dice.choice([(50, -12), (515, -12), (515, -12), (541, -12), (567, -12), (50, 12), (95, 12), (120, 12), (147, 12)])
            return [f'click {sheet} {x} {y}'] * (1 + (x == 50 and dice.random() < .5))
        if what < .2: return ['look', f'type {dice.randint(100, 999)}']   # what a timer has opened takes nothing before
        if what < .4: return [f'do Arm{dice.randint(1, RULES)}']
        if what < .5: return [f'timer Act{dice.randint(1, RULES)}']
        if what < .65: return [key(dice.choice('Tab Tab Return Escape Up Down Down Left Right Delete PageDown'.split()))]
        if what < .67: return [key('Tab', 'Shift')]
        if what < .7: return [key('Alt'), *[key(dice.choice(['Down', 'Right', 'Return', 'Escape'])) for _ in range(dice.randint(0, 3))]]
        if what < .72: return [dice.choice(['letter p', 'letter f', 'letter e', key('O', 'Control'), key('F4', 'Control'), key('F4', 'Alt'),
                                             key('F6', 'Control')])]
        if what < .84: return [f'click {place}'] * dice.choice([1, 1, 1, 2])
        if what < .88: return [f'press {place}', f'over {place}9', f'over {elsewhere}']
        if what < .9: return [f'release {elsewhere}']
        if what < .95:
            return [dice.choice([f'minimize {window}', f'restore {window}', f'restore {window}', f'maximize {window}', f'shut {window}',
                                 f'raise {window}',
                                 f'shift {window} {dice.randint(-90, 90)} {dice.randint(-90, 90)} {dice.randint(-30, 30)} {dice.randint(-30, 30)}'])]
        if what < .97: return ['leave', 'return']
        if what < .98: return [f'scale {dice.choice([1, 2])}']
        return ['rest'] * 5

    def work(self, count, steps=None):
        """These steps, or new ones: what is wrong after the last one, or None."""
        self.desk.do('answer', 'scale 1', 'serve')
        heard, before, wrong = self.look()
        wrong = wrong or self.events(heard)
        if wrong: return wrong
        for i in range(len(steps) if steps else count):
            commands = steps[i] if steps else self.choose(before[0])
            self.steps.append(commands)
            for command in commands: self.desk.do(command, 'serve')
            heard, now, wrong = self.look()
            wrong = wrong or self.events(heard) or self.typed(before, now, heard, commands)
            if wrong: return wrong
            before = now
        return None

    def look(self):
        self.desk.do('serve', 'serve', 'serve')   # each ends early when a window has opened or closed
        heard, where, wrong = self.desk.ask('call State', 'where', 'agree')
        return [one.split('|') for one in heard.split('\x02')[:-1]], where.split(' ', 1), wrong

    def events(self, heard):
        for who, what in heard:
            self.acts += what == 'acts'
            for gain, loss in PAIRS.items():
                if what not in (gain, loss): continue
                # A window that waits for an answer doesn't hear that it was left. When a script leads elsewhere while a control is left, the next
                # one loses the keys before it has heard of them, or hears of them again when a question has been answered. So is the end of a label.
                is_fine = what == 'Activate' or what in ('FocusGained', 'FocusLost', 'Deactivate', 'BeginLabelEdit', 'EndLabelEdit') and self.acts
                if self.gained.get((who, gain), False) == (what == gain) and not is_fine: return f'{who}: {what} comes twice'
                self.gained[who, gain] = what == gain
            if what == 'Open': self.open.append(who)
            if what == 'Close' and who in self.open: self.open.remove(who)
            if what in ('TimerOn', 'TimerOff', 'Close'): (self.timers.add if what == 'TimerOn' else self.timers.discard)(who)
            if what == 'Timer' and who not in self.timers: return f'{who} has no timer, and hears of it'

    def typed(self, before, now, heard, commands):
        word = commands[-1][5:]
        if not commands[-1].startswith('type') or ['', 'acts'] in heard or before[0].split('.')[-1] not in ('name', 'entry', 'inner'): return None
        if now[0] != before[0]: return f'{before[0]} had the keys, and {now[0]} has them while somebody types'
        if word not in now[1]: return f'{word} was typed into {now[0]}, which has {now[1]!r}'


def again(desk):
    desk.do('release main 1 1', 'serve', *[key('Escape'), 'serve'] * 4, 'do Finish')
    answer = desk.ask('quit')[0]
    if answer != 'ended': raise Gone('\n'.join(desk.others))


def fault(program, seed, count):
    room = Room(seed)
    with tempfile.TemporaryDirectory() as folder:
        desk = Desk(program, room, pathlib.Path(folder))

        def played(steps, count=0):
            nonlocal desk
            controller = Controller(room, desk)
            try:
                wrong = controller.work(count, steps)
                again(desk)
            except Gone as gone:
                wrong = f'the program has gone: {gone}'
                desk.process.kill()
                desk = Desk(program, room, pathlib.Path(folder))
            return wrong, controller.steps

        try:
            found = simplest(played, count)
            if not found: return None
            wrong, steps = found
            rules = {int(number) for commands in steps for command in commands for number in re.findall(r'(?:Arm|Act)([0-9]+)', command)}
            told = ''.join(f'\n   {number}: at {room.rules[number - 1][0]} {room.rules[number - 1][1]}' for number in sorted(rules))
            return f'{wrong}\n   {room.types}\n   {json.dumps(steps)}{told}'
        finally:
            desk.process.kill()
            desk.process.wait()


if __name__ == '__main__':
    run(fault, 'rooms')
