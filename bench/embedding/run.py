#!/usr/bin/python3
"""run.py [BIN]: documents and controls in windows, each beside its rival on the same display.

A window with 20 stored documents is opened, painted and closed, beside one with
the pictures that they keep, which are sharp enough for paper, and one with pictures as small as they are seen. A control fires events
into an empty script, beside GObject's signals into an empty function of Python. Keys are typed into a letter until they are seen, beside
LibreOffice's own widget (widget.py). Prints both times and their ratio: below 1 ours is the faster one.

Needs python3-gi, gir1.2-lokdocview-0.1, xdotool and xvfb."""
import ctypes
import os
import pathlib
import struct
import subprocess
import sys
import tempfile
import time

import keys
from gi.repository import GObject

DOCUMENTS, WINDOWS, EVENTS, RUNS = 20, 10, 1_000_000, 3
WIDTH, HEIGHT = 179, 140   # of a document in the window, in pixels
HERE = pathlib.Path(__file__).resolve().parent
BIN = pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else HERE.parent.parent / 'build/release/bin').resolve()
if 'MEASURED' not in os.environ:   # a display of its own: nothing else may change what is seen there
    os.environ['MEASURED'] = 'yes'
    os.execvp('xvfb-run', ['xvfb-run', '-a', '-s', '-screen 0 1400x800x24', sys.executable, *sys.argv])

EMIT = '''void g_signal_emit_by_name(void* object, const char* name, ...);
void emit(void* object, int times) { for (int i = 0; i < times; ++i) g_signal_emit_by_name(object, "ticked"); }
'''
PRINT = '''external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes
'''
REGISTER = f'''global type register from Application
   event long Open (string commandline)
end type
external prototypes
   function long DllRegisterServer () library "{BIN}/bench_embedding.so"
end prototypes
event long Open (string commandline)
   return DllRegisterServer()
end event
'''
APPLICATION = f'''global type bench from Application
end type
{PRINT}event Open ()
   long i, begin
   Open(documents)
   Yield()
   Close(documents)
   begin = CPU()
   for i = 1 to {WINDOWS}
      Open(documents)
      Yield()
      Close(documents)
   end for
   puts(String(CPU() - begin))
   Open(pictures)
   Yield()
   Close(pictures)
   begin = CPU()
   for i = 1 to {WINDOWS}
      Open(pictures)
      Yield()
      Close(pictures)
   end for
   puts(String(CPU() - begin))
   Open(small)
   Yield()
   Close(small)
   begin = CPU()
   for i = 1 to {WINDOWS}
      Open(small)
      Yield()
      Close(small)
   end for
   puts(String(CPU() - begin))
   Open(clock)
   begin = CPU()
   clock.ticker.object.Tick({EVENTS})
   puts(String(CPU() - begin))
   Close(clock)
end event
'''
CLOCK = '''global type clock from Window
end type
type ticker from ActiveXControl within clock
   string ClassName = "Bench.Ticker"
end type
event ticker.Ticked ()
end event
'''
KEEP = '''global type keep from Application
end type
external prototypes
   function long creat (readonly string path, long mode) library "libc.so.6"
   function long write (long file, readonly blob bytes, long size) library "libc.so.6"
end prototypes
event Open ()
   blob data
   Open(one)
   data = one.c0.ObjectData
   write(creat("FOLDER/kept/data", 384), data, Len(data))
   Close(one)
end event
'''
LETTER = '''global type letter from Application
end type
event Open ()
   Open(desk)
end event
'''
DESK = '''global type desk from Window
   string Title = "Letter here"
   integer Width = 3000
   integer Height = 1400
end type
type text from OleDocumentControl within desk
   string ClassName = "Word.Document.8"
   integer Width = 2900
   integer Height = 1200
end type
event Open ()
   post Write()
end event
public subroutine Write ()
   text.Activate(VerbInPlace)
end subroutine
'''


def window(name, kind, field, count=DOCUMENTS):
    return f'global type {name} from Window\n   integer Width = 4400, Height = 2600\nend type\n' + ''.join(
        f'''type c{i} from {kind} within {name}
   integer X = {i % 5 * 860 + 20}, Y = {i // 5 * 600 + 20}, Width = 820, Height = 560
   string {field(i)}
end type
''' for i in range(count))


def kz(*arguments):
    done = subprocess.run([BIN / 'kz', *arguments], stdin=subprocess.DEVNULL, capture_output=True, text=True)
    if done.returncode:
        sys.exit(f'{arguments} failed:\n{done.stdout}{done.stderr}')
    return [int(line) for line in done.stdout.split()]


def kept_picture(stored):
    """The first document's picture, as a file: pixels of one byte, in runs."""
    at = -1
    while (at := stored.index(struct.pack('<I', 40), at + 1)) >= 0:
        _, _, _, planes, bits, packing, size, _, _, colors, _ = struct.unpack_from('<IiiHHIIiiII', stored, at)
        if (planes, bits, packing) == (1, 8, 1) and 0 < colors <= 256 and size < len(stored):
            begin = 54 + colors * 4
            return struct.pack('<2sIII', b'BM', begin + size, 0, begin) + stored[at:at + begin - 14 + size]


def signals(folder):
    """The same number of signals, sent by C as a widget does."""
    class Ticker(GObject.Object):
        @GObject.Signal
        def ticked(self):
            pass

    library = pathlib.Path(folder, 'emit.so')
    if not library.exists():
        subprocess.run(['cc', '-O2', '-shared', '-fPIC', '-x', 'c', '-', '-o', library], input=EMIT, text=True, check=True)
    ticker = Ticker()
    address = ctypes.c_void_p.from_address(id(ticker) + object.__basicsize__)   # behind the head that all objects have
    begin = time.process_time()
    ctypes.PyDLL(str(library)).emit(address, EVENTS)
    return (time.process_time() - begin) * 1000


def typed(folder):
    (here / 'letter.txt').write_text('')
    subprocess.run(['soffice', f'-env:UserInstallation=file://{folder}/profile', '--convert-to', 'odt', '--outdir', here,
                    here / 'letter.txt'], check=True, capture_output=True)
    programs = [subprocess.Popen(command, stderr=subprocess.DEVNULL) for command in (
        [BIN / 'kz', 'run', f'{folder}/letter'],
        ['/usr/bin/python3', HERE / 'widget.py', here / 'letter.odt', f'{folder}/widget'])]
    try:
        typists = [keys.Typist('Letter here'), keys.Typist('Widget')]
        time.sleep(3)   # until both documents are there
        return [typist.line() for typist in typists]
    finally:
        for program in programs:
            program.kill()


def show(what, unit, ours, rival, name):
    print(f'{what:34}{ours:9.2f} {unit}, {name:16}{rival:9.2f} {unit}: {ours / rival:.2f}', flush=True)


with tempfile.TemporaryDirectory(ignore_cleanup_errors=True) as folder:
    os.environ['VELMORANDINE_HOME'] = folder + '/settings'
    here = pathlib.Path(folder, 'bench')
    for path, text in {'register/register.sra': REGISTER, 'bench/bench.sra': APPLICATION, 'bench/clock.srw': CLOCK,
                       'kept/keep.sra': KEEP.replace('FOLDER', folder),
                       'kept/one.srw': window('one', 'OleDocumentControl', lambda i: 'DataEntry = "../bench/prices.ods"', 1),
                       'letter/letter.sra': LETTER, 'letter/desk.srw': DESK,
                       'bench/documents.srw': window('documents', 'OleDocumentControl', lambda i: 'DataEntry = "prices.ods"'),
                       'bench/pictures.srw': window('pictures', 'PictureBox', lambda i: f'PictureName = "{here}/{i}.bmp"'),
                       'bench/small.srw': window('small', 'PictureBox', lambda i: f'PictureName = "{here}/small{i}.bmp"')}.items():
        pathlib.Path(folder, path).parent.mkdir(exist_ok=True)
        pathlib.Path(folder, path).write_text(text)
    (here / 'prices.csv').write_text('\n'.join(f'Article {i},{i * 1.25},{i * 7 % 50}' for i in range(1, 31)))
    subprocess.run(['soffice', f'-env:UserInstallation=file://{folder}/profile', '--convert-to', 'ods', '--outdir', here,
                    here / 'prices.csv'], check=True, capture_output=True)
    kz('run', f'{folder}/register')
    kz('run', f'{folder}/kept')
    picture = kept_picture(pathlib.Path(folder, 'kept/data').read_bytes())
    for number in range(DOCUMENTS):
        (here / f'{number}.bmp').write_bytes(picture)
    pixels = bytes(255 - i % 100 for i in range(WIDTH * 3)).ljust((WIDTH * 3 + 3) // 4 * 4, b'\0') * HEIGHT
    head = struct.pack('<2sIIIIiiHHIIIIII', b'BM', 54 + len(pixels), 0, 54, 40, WIDTH, HEIGHT, 1, 24, 0, len(pixels), 0, 0, 0, 0)
    for number in range(DOCUMENTS):
        (here / f'small{number}.bmp').write_bytes(head + pixels)
    rounds = [kz('run', here) + [signals(folder)] for _ in range(RUNS)]
    documents, same, small, events, python = (min(times) for times in zip(*rounds))
    for name, rival in ('its pictures', same), ('small pictures', small):
        show('window of 20 documents', 'ms', documents / WINDOWS, rival / WINDOWS, name)
    show('1,000,000 events', 'ms', events, python, 'Python')
    letter, widget = typed(folder)
    show('a key until it is seen', 'ms', letter, widget, "LibreOffice's")
