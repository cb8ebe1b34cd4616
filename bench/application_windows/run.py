#!/usr/bin/env python3
"""Opens and closes a window with 100 controls, painted each time, beside the same window in GTK 3 and in Tk.

    bench/application_windows/run.py [KZ]

All three run on one display of their own, in turns. Needs Xvfb, libgtk-3-dev and tk.
"""

import os
import pathlib
import statistics
import subprocess
import sys
import tempfile

here = pathlib.Path(__file__).resolve().parent
kz = sys.argv[1] if len(sys.argv) > 1 else str(here.parents[1] / 'build/release/bin/kz')
rounds, windows = 7, 100
kinds = ['Label', 'TextField', 'PushButton', 'CheckButton']   # 25 of each, in ten columns


def write_application(folder):
    (folder / 'speed.sra').write_text(f'''global type speed from Application
end type
external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes
event Open ()
   integer i
   long start = CPU()
   for i = 1 to {windows}
      Open(main)
      Yield()
      Close(main)
   end for
   puts(String((CPU() - start) * 1000 / {windows}))
end event
''')
    source = 'global type main from Window\n   integer Width = 5000\n   integer Height = 2000\nend type\n'
    for i in range(100):
        source += (f'type c{i} from {kinds[i % 4]} within main\n   string Text = "Text {i}"\n   integer X = {i % 10 * 460}\n'
                   f'   integer Y = {i // 10 * 160}\n   integer Width = 420\n   integer Height = 100\nend type\n')
    (folder / 'main.srw').write_text(source)


def microseconds(command, display):
    output = subprocess.run(command, capture_output=True, text=True, check=True, env={**os.environ, 'DISPLAY': display})
    return float(output.stdout.split()[-1])


with tempfile.TemporaryDirectory() as name:
    folder = pathlib.Path(name)
    application = folder / 'speed'
    application.mkdir()
    write_application(application)
    flags = subprocess.run(['pkg-config', '--cflags', '--libs', 'gtk+-3.0'], capture_output=True, text=True, check=True)
    subprocess.run(['cc', '-O2', '-w', str(here / 'gtk.c'), '-o', str(folder / 'gtk'), *flags.stdout.split()], check=True)
    commands = {'ours': [kz, 'run', str(application)], 'GTK': [str(folder / 'gtk'), str(windows)],
                'Tk': ['wish', str(here / 'tk.tcl'), str(windows)]}
    reading, writing = os.pipe()
    server = subprocess.Popen(['Xvfb', '-noreset', '-displayfd', str(writing), '-screen', '0', '1600x1000x24'],
                              pass_fds=[writing], stderr=subprocess.DEVNULL)
    try:
        display = ':' + os.read(reading, 20).decode().strip()
        times = {name: [] for name in commands}
        for _ in range(rounds):
            for each, command in commands.items():
                times[each].append(microseconds(command, display))
    finally:
        server.terminate()
    ours = statistics.median(times['ours'])
    for each, measured in times.items():
        print(f'{each:6}{statistics.median(measured):10.0f} us {ours / statistics.median(measured):8.2f}')
