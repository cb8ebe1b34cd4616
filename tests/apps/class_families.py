#!/usr/bin/env python3
"""class_families.py KZ [SEED COUNT]: classes in several libraries that descend from each other, have fields of each other's classes, and
give and take each other's objects, all at random. Every object must arrive as what it is."""

import pathlib
import random
import subprocess
import sys
import tempfile

kz = pathlib.Path(sys.argv[1]).resolve()
first, count = (int(number) for number in sys.argv[2:4]) if len(sys.argv) > 3 else (1000, 25)


class Family:
    """The sources of an application, and what it prints."""

    def __init__(self, seed):
        self.dice = random.Random(seed)
        # Files are compiled in the order of their names, which says nothing of who descends from whom.
        self.names = self.dice.sample([a + b for a in 'ABCD' for b in 'wxyz'], self.dice.randint(4, 12))
        self.ancestor = {}
        for i, name in enumerate(self.names):
            self.ancestor[name] = self.dice.choice(self.names[:i]) if i and self.dice.random() < 0.8 else None
        self.files, self.statements, self.expected = {}, [], []
        for name in self.names:
            self.files[self.dice.choice(['', '', 'one/', 'two/']) + name + '.sru'] = self.source(name)
        body = '\n'.join(self.statements)
        self.files['family.sra'] = f'''global type family from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
{body}
   return 0
end event
'''

    def chain(self, name):
        while name:
            yield name
            name = self.ancestor[name]

    def descendant(self, name):
        return self.dice.choice([one for one in self.names if name in self.chain(one)])

    def source(self, name):
        fields, functions = [], []
        for i in range(self.dice.randint(0, 4)):
            held, bounds = self.dice.choice(self.names), self.dice.choice(['', '', '[]', '[2]'])
            given, made = self.dice.choice(list(self.chain(held))), self.descendant(held)
            field = f'Field{name}{i}'
            item = field + ('[1]' if bounds else '')
            fields.append(f'   {held} {field}{bounds}\n')
            functions.append(f'public function {given} Give{name}{i} ()\n   {item} = create {made}\n   return {item}\nend function\n')
            self.use(self.descendant(name), given, f'Give{name}{i}()', made.lower(), '.ClassName()')
        taken = self.descendant(name)
        functions += [
            f'public function string Name ({kind})\n   return "{name}"{shown}\nend function\n'
            for kind, shown in (('', ''), ('long n', ' + String(n)'))
        ] + [f'public function string Ask{name} ({taken} other)\n   return other.Name() + other.Name(1) + other.ClassName()\nend function\n']
        made = self.descendant(taken)
        self.use(name, 'string', f'Ask{name}(known)', f'{made}{made}1{made.lower()}', '', made)
        self.dice.shuffle(functions)
        return f'global type {name} from {self.ancestor[name] or "NonVisualObject"}\npublic:\n{"".join(fields)}end type\n{"".join(functions)}'

    def use(self, owner, given, call, expected, shown, known=None):
        """The argument is known by an ancestor that all have."""
        i = len(self.expected)
        call = call.replace('known', f'known{i}')
        self.statements.append(f'   {owner} owner{i}\n   {given} given{i}\n   NonVisualObject known{i}\n   owner{i} = create {owner}')
        if known:
            self.statements.append(f'   known{i} = create {known}')
        self.statements.append(f'   given{i} = owner{i}.{call}\n   print(given{i}{shown})')
        self.expected.append(expected)


good = True
for seed in range(first, first + count):
    family = Family(seed)
    with tempfile.TemporaryDirectory() as folder:
        for name, text in family.files.items():
            path = pathlib.Path(folder) / name
            path.parent.mkdir(exist_ok=True)
            path.write_text(text)
        done = subprocess.run([kz, 'run', folder], capture_output=True, text=True, timeout=60, stdin=subprocess.DEVNULL)
    if done.returncode or done.stdout.split() != family.expected:
        good = False
        print(f'family {seed} ends with {done.returncode}: {done.stdout[-300:]}{done.stderr[-500:]}, not {family.expected}')
sys.exit(not good)
