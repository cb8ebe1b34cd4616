#!/usr/bin/python3
"""run.py [BIN]: fills 10,000 cells of a spreadsheet, beside Python (the package python3-uno) with the office's own interfaces.

Prints milliseconds and the ratio to Python: below 1 the script is faster."""
import os
import pathlib
import signal
import subprocess
import sys
import tempfile
import time

import uno

HERE = pathlib.Path(__file__).resolve().parent
BIN = pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else HERE.parent.parent / 'build/release/bin').resolve()


def connected(folder):
    office = subprocess.Popen(['soffice', f'-env:UserInstallation=file://{folder}', '--headless', '--norestore', '--nodefault',
                               f'--accept=pipe,name={os.getpid()};urp'], start_new_session=True)
    own = uno.getComponentContext()
    resolver = own.ServiceManager.createInstanceWithContext('com.sun.star.bridge.UnoUrlResolver', own)
    while True:
        try:
            return office, resolver.resolve(f'uno:pipe,name={os.getpid()};urp;StarOffice.ComponentContext')
        except Exception:   # it is still starting
            time.sleep(0.05)


def milliseconds(work):
    begin = time.monotonic()
    work()
    return (time.monotonic() - begin) * 1000


def one_by_one():
    for row in range(1000):
        for column in range(10):
            sheet.getCellByPosition(column, row).Value = (row + 1) * (column + 1)


def at_once():
    sheet.getCellRangeByName('A1:J1000').setDataArray(values)


values = tuple(tuple(row * column for column in range(1, 11)) for row in range(1, 1001))
with tempfile.TemporaryDirectory(ignore_cleanup_errors=True) as folder:
    os.environ['VELMORANDINE_HOME'] = folder
    os.environ.pop('DISPLAY', None)
    output = subprocess.run([BIN / 'kz', 'run', HERE / 'cells'], check=True, capture_output=True, text=True).stdout
    office, context = connected(folder)
    desktop = context.ServiceManager.createInstanceWithContext('com.sun.star.frame.Desktop', context)
    sheet = desktop.loadComponentFromURL('private:factory/scalc', '_blank', 0, ()).Sheets.getByIndex(0)
    others = {'one-by-one': milliseconds(one_by_one), 'at-once': milliseconds(at_once)}
    os.killpg(office.pid, signal.SIGKILL)
for name, taken in (line.split() for line in output.splitlines()):
    print(f'{name:11}{float(taken):6.0f} ms, Python {others[name]:6.0f} ms: {float(taken) / others[name]:.2f}')
