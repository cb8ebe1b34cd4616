#!/usr/bin/env python3
"""Makes dialog templates of texts: dialogs.py OUT.cpp FILE.dialogs ...

A dialog, and below it its controls, a line each, in the order of the Tab key:

    # what a comment looks like
    dialog 1001 "Printer Setup" 0,0 206x88
        label     -   "&Printer:"  6,4    60x8
        list      100 ""           6,14   140x66  LBS_SORT
        default   1   "OK"         152,14 48x14
        control   7   ""           6,60   20x10   class=kzrs80 -WS_TABSTOP

Kind, id ("-" for none), text, place and size in dialog units, and styles beside those of the kind: names of the C++ headers,
with "-" before one that is left out. `font=10,Arial` after a dialog's size chooses another font than the usual one.
"""
import re
import shlex
import sys

WINDOW = ['WS_POPUP', 'WS_CAPTION', 'WS_SYSMENU', 'DS_MODALFRAME', 'DS_3DLOOK', 'DS_SETFONT']
KINDS = {   # class and styles
    'label': ('static', ['SS_LEFT', 'WS_GROUP']),
    'centered': ('static', ['SS_CENTER', 'WS_GROUP']),
    'picture': ('static', ['SS_ICON']),
    'line': ('static', ['SS_ETCHEDHORZ']),
    'button': ('button', ['BS_PUSHBUTTON', 'WS_TABSTOP']),
    'default': ('button', ['BS_DEFPUSHBUTTON', 'WS_TABSTOP']),
    'check': ('button', ['BS_AUTOCHECKBOX', 'WS_TABSTOP']),
    'radio': ('button', ['BS_AUTORADIOBUTTON']),
    'group': ('button', ['BS_GROUPBOX']),
    'edit': ('edit', ['ES_AUTOHSCROLL', 'WS_EX_CLIENTEDGE', 'WS_TABSTOP']),
    'list': ('listbox', ['LBS_NOTIFY', 'WS_EX_CLIENTEDGE', 'WS_VSCROLL', 'WS_TABSTOP']),
    'combo': ('combobox', ['CBS_DROPDOWN', 'CBS_AUTOHSCROLL', 'WS_VSCROLL', 'WS_TABSTOP']),
    'dropdown': ('combobox', ['CBS_DROPDOWNLIST', 'WS_VSCROLL', 'WS_TABSTOP']),
    'control': ('', ['WS_TABSTOP']),
}
HEADERS = ['toolkit/controls.h', 'toolkit/dialog.h', 'toolkit/list_controls.h', 'toolkit/bars.h',
           'platform/resources.h', 'toolkit/window.h', 'controls/tabs/tab_control.h', 'controls/views/tree_view.h']


class Line:
    """kind, id, text, place, size and the rest of one line"""

    def __init__(self, line):
        lexer = shlex.shlex(line, posix=True, punctuation_chars=False)   # which leaves out comments
        lexer.whitespace_split, lexer.quotes, lexer.escape = True, '"', '\\'
        words = list(lexer)
        self.kind, self.id, self.text = words[0], words[1], words[2].replace('\\n', '\r\n')
        self.place = [int(number) for number in re.fullmatch(r'(-?\d+),(-?\d+)', words[3]).groups()]
        self.place += [int(number) for number in re.fullmatch(r'(\d+)x(\d+)', words[4]).groups()]
        self.named = dict(word.split('=', 1) for word in words[5:] if '=' in word)
        self.styles = [word for word in words[5:] if '=' not in word]

    def style(self, usual, extended=False):
        left_out = {word[1:] for word in self.styles if word.startswith('-')}
        words = [word for word in usual + self.styles if not word.startswith('-') and word not in left_out]
        return ' | '.join(word for word in words if word.startswith('WS_EX_') == extended) or '0'


def text(value):
    units = value.encode('utf-16-le') + b'\0\0'
    return [str(int.from_bytes(units[i:i + 2], 'little')) for i in range(0, len(units), 2)]


def numbers(line, usual):
    """Two words each for both styles, and the place"""
    words = []
    for style in (line.style(usual), line.style(usual, True)):
        words += [f'low({style})', f'high({style})']
    return words, [str(number & 0xFFFF) for number in line.place]


def template(dialog, controls):
    styles, place = numbers(dialog, WINDOW)
    points, face = dialog.named.get('font', '8,MS Sans Serif').split(',')
    words = styles + [str(len(controls))] + place + ['0', '0'] + text(dialog.text) + [points] + text(face)
    for control in controls:
        name, usual = KINDS[control.kind]
        words += ['0'] * (len(words) % 2)
        styles, place = numbers(control, ['WS_CHILD', 'WS_VISIBLE'] + usual)
        words += styles + place + ['0xFFFF' if control.id == '-' else control.id]
        words += text(control.named.get('class', name)) + text(control.text) + ['0']
    return words


def fault_of(control, dialog, others):
    """What a control has from the line that it was copied from, or None"""
    if control.kind not in KINDS:
        return f'{control.kind} is no kind of control'
    if control.id != '-' and control.id in (each.id for each in others):
        return f'another control of the dialog has the number {control.id}'
    x, y, width, height = control.place
    if control.kind in ('combo', 'dropdown'):   # theirs is the height with the list open
        height = 0
    if x < 0 or y < 0 or x + width > dialog.place[2] or y + height > dialog.place[3]:
        return 'the control leaves the dialog'
    return None


def dialogs_of(file):
    found = []
    for number, line in enumerate(open(file, encoding='utf-8'), 1):
        if not line.strip() or line.lstrip().startswith('#'):
            continue
        try:
            read = Line(line)
            if read.kind == 'dialog':
                found.append((read, []))
            else:
                dialog, controls = found[-1]
                if fault := fault_of(read, dialog, controls):
                    sys.exit(f'{file}:{number}: error: {fault}')
                controls.append(read)
        except (AttributeError, IndexError, KeyError, ValueError):
            sys.exit(f'{file}:{number}: error: not a line of a dialog')
    return found


def main(out, files):
    lines = [f'#if __has_include("{name}")\n#include "{name}"\n#endif' for name in HEADERS]
    lines += ['namespace {', 'constexpr uint16_t low(uint32_t value) { return static_cast<uint16_t>(value); }',
              'constexpr uint16_t high(uint32_t value) { return static_cast<uint16_t>(value >> 16); }']
    dialogs = [each for file in files for each in dialogs_of(file)]
    for dialog, controls in dialogs:
        lines.append(f'alignas(4) constexpr uint16_t dialog_{dialog.id}[] = {{{", ".join(template(dialog, controls))}}};')
    lines.append('const platform::Resource dialogs[] = {')
    lines += [f'{{platform::dialog_resource, {dialog.id}, std::as_bytes(std::span(dialog_{dialog.id}))}},'
              for dialog, _ in dialogs]
    lines += ['};', 'const platform::BinaryResource all_dialogs{std::span(dialogs)};']
    open(out, 'w', encoding='utf-8').write('\n'.join(lines + ['}', '']))


main(sys.argv[1], sys.argv[2:])
