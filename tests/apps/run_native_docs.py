#!/usr/bin/env python3
"""run_native_docs.py CMAKE BUILD_FOLDER DOCUMENT: does what the document says, with nothing but an installed copy.

A block whose info string is a file name is that file. A block named `sh` is run; a block `output` after it is all that it prints."""
import atexit
import os
import pathlib
import re
import subprocess
import sys
import tempfile

cmake, build, document = sys.argv[1:]
blocks = re.findall(r'^```(\S+)\n(.*?)^```$', pathlib.Path(document).read_text(encoding='utf-8'), re.M | re.S)
with tempfile.TemporaryDirectory() as name:
    folder = pathlib.Path(name)
    installed = folder / 'installed'
    subprocess.run([cmake, '--install', build, '--prefix', installed], check=True, stdout=subprocess.DEVNULL)
    os.environ |= {'VELMORANDINE': str(installed), 'VELMORANDINE_HOME': str(folder / 'settings'),
                   'SAMPLES': str(pathlib.Path(document).resolve().parents[1] / 'samples')}
    work = folder / 'work'
    for name, text in blocks:
        if name not in ('sh', 'output'):
            (work / name).parent.mkdir(parents=True, exist_ok=True)
            (work / name).write_text(text, encoding='utf-8')
    if any(name.endswith('.srw') for name, _ in blocks):
        display = subprocess.Popen(['Xvfb', '-noreset', '-displayfd', '1'], stdout=subprocess.PIPE,
                                   stderr=subprocess.DEVNULL, text=True)
        atexit.register(display.kill)
        os.environ['DISPLAY'] = ':' + display.stdout.readline().strip()
    printed = None
    for name, text in blocks:
        if name == 'sh':
            run = subprocess.run(['bash', '-e', '-c', text], cwd=work, text=True, stdin=subprocess.DEVNULL,
                                 stdout=subprocess.PIPE, stderr=subprocess.STDOUT, check=False)
            printed = run.stdout
            if run.returncode:
                sys.exit(f'{text}\nfailed:\n{printed}')
        elif name == 'output' and printed != text:
            sys.exit(f'expected:\n{text}\nprinted:\n{printed}')
    if printed is None:
        sys.exit('nothing was run')
