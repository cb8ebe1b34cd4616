"""What the programs in this folder have in common. Each makes applications at random and works out by itself what they must print; here
they run, in all forms of running code, and what they print is compared.

    NAME.py KZ                       a few applications, always the same: this is the test
    NAME.py KZ SEED COUNT            others; each has a seed of its own, and COUNT is their number
    NAME.py KZ SEED COUNT FOLDER     the same, and their sources stay in FOLDER, with what each must print"""

import concurrent.futures
import os
import pathlib
import subprocess
import sys
import tempfile

FORMS = {'PLAIN_FORM': '1'}, {'MACHINE_CODE': '0'}, {'MACHINE_CODE': '1'}


def application(name, variables, lines, events=''):
    """The files of an application with these global variables, whose Open event runs these lines. `say` prints a text."""
    declared = ''.join(f'   {one}\n' for one in variables)
    body = ''.join(f'   {line}\n' for line in lines)
    return {
        'say.srf': '''global subroutine say (string line)
   if IsNull(line) then line = "null"
   puts(line)
end subroutine
''',
        f'{name}.sra': f'''global type {name} from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes
global variables
{declared}end variables
event long Open (string commandline)
{body}   return 0
end event
{events}'''
    }


def application_with_others(name, variables, lines, far):
    """The same with two objects of the class `far` elsewhere: TheShared in another session, and TheServed behind a connection. For that the
    application serves itself, which begins when its Open event has ended; so the lines run later."""
    variables = [f'{far} TheShared', f'{far} TheServed', 'TransportListener TheDoor', 'Connection TheServer'] + variables
    body = ''.join(f'   {line}\n' for line in lines)
    opening = [
        f'SharedObjectRegister("{far}", "shared")', 'SharedObjectGet("shared", TheShared)', 'TheDoor = create TransportListener',
        'TheDoor.DriverName = "Inproc"', 'TheDoor.ApplicationName = "here"', 'post Run()'
    ]
    return application(
        name, variables, opening, f'''event AccessRight ConnectionBegin (string userid, string password, string connectstring)
   return ConnectAsAdministrator
end event
public subroutine Run ()
   TheServer = create Connection
   TheServer.DriverName = "Inproc"
   TheServer.ApplicationName = "here"
   TheServer.ConnectToRemote()
   TheServer.CreateInstance(TheServed)
{body}   post Leave()
end subroutine
public subroutine Leave ()
   halt
end subroutine
''')


class Chooser:
    """Chooses one of each dimension. Of a few tries it takes the one with most pairs that haven't met yet."""

    def __init__(self, dice, dimensions, is_possible):
        self.dice, self.dimensions, self.is_possible, self.met = dice, dimensions, is_possible, set()

    def choose(self):
        tries = []
        while len(tries) < 6:
            choice = {name: self.dice.choice(values) for name, values in self.dimensions.items()}
            if self.is_possible(choice):
                traits = [(name, str(value)) for name, value in choice.items()]
                tries.append((choice, {(one, other) for one in traits for other in traits if one < other}))
        choice, pairs = max(tries, key=lambda one: len(one[1] - self.met))
        self.met |= pairs
        return choice


def run(kz, folder, form):
    environment = {name: value for name, value in os.environ.items() if name != 'DISPLAY'}
    environment.update(form, VELMORANDINE_HOME=f'{folder}/settings', LC_ALL='C.UTF-8')
    try:
        done = subprocess.run([kz, 'run', folder], cwd=folder, env=environment, capture_output=True, timeout=100, stdin=subprocess.DEVNULL)
    except subprocess.TimeoutExpired:
        return ['never ends']
    lines = (done.stdout + done.stderr).decode(errors='replace').splitlines()
    return lines + [f'ends with {done.returncode}'] * (done.returncode != 0)


def difference(expected, printed):
    """The first line that differs, and the last title before it."""
    title = ''
    for wanted, line in zip(expected + ['the end'], printed + ['the end']):
        if wanted != line:
            return f'{title}: {line[:300]!r}, not {wanted[:300]!r}'
        if line.startswith('# '):
            title = line[2:]


def fault(kz, make, seed, folder):
    files, expected, *looks = make(seed)
    for name, text in files.items():
        (folder / name).parent.mkdir(parents=True, exist_ok=True)
        (folder / name).write_text(text)
    (folder / 'expected.txt').write_text('\n'.join(expected) + '\n')
    for form in FORMS:
        found = difference(expected, run(kz, folder, form)) or next((one for look in looks for one in look(folder)), None)
        if found:
            return f'{" ".join("=".join(one) for one in form.items())}, {found}'


def check(make, first, count):
    """`make` gives the sources for a seed, by their files' names, and the lines that they must print. Lines with "# " are titles. A third thing
    that it may give looks into the folder afterwards, and tells the faults there."""
    kz = pathlib.Path(sys.argv[1]).resolve()
    if len(sys.argv) > 3:
        first, count = map(int, sys.argv[2:4])
    faults = 0
    with tempfile.TemporaryDirectory() as made, concurrent.futures.ThreadPoolExecutor(2) as pool:
        folder = pathlib.Path(sys.argv[4] if len(sys.argv) > 4 else made).resolve()
        found = pool.map(lambda seed: (seed, fault(kz, make, seed, folder / str(seed))), range(first, first + count))
        for seed, one in found:
            if one:
                faults += 1
                print(f'{one}\n   its sources: {sys.argv[0]} {sys.argv[1]} {seed} 1 FOLDER', flush=True)
    print(f'{count - faults} of {count} applications are right')
    sys.exit(faults > 0)
