"""What every script needs that starts servers and their clients: a folder with settings of its own, free ports, and an end for all
that it has started."""

import atexit
import os
import pathlib
import random
import shutil
import socket
import subprocess
import tempfile
import time

folder = pathlib.Path(tempfile.mkdtemp())
started = []   # processes; the folder and they go when the script ends
os.environ.update(VELMORANDINE_HOME=str(folder / 'settings'), XDG_RUNTIME_DIR=str(folder / 'run'))
os.environ.pop('DISPLAY', None)
(folder / 'run').mkdir(mode=0o700)


@atexit.register
def end():
    for process in started:
        if process.poll() is None:
            process.kill()
            process.wait()
    shutil.rmtree(folder)


def write(name, files):
    """The sources of an application, by their names."""
    (folder / name).mkdir()
    for file, text in files.items():
        (folder / name / file).write_text(text)
    return folder / name


def proxy_of(kz, application, name):
    return subprocess.run([kz, 'proxy', application, name], check=True, stdout=subprocess.PIPE, text=True).stdout


def free_port():
    """Below those that outgoing connections get: one of them might have it while a server starts anew."""
    while True:
        port = random.SystemRandom().randrange(10000, 32768)
        with socket.socket() as one:
            try:
                one.bind(('', port))
                return str(port)
            except OSError:
                pass


def wait_for_door(port):
    """Until somebody listens there. False when nobody does for a minute."""
    for _ in range(1200):
        with socket.socket() as one:
            if one.connect_ex(('127.0.0.1', int(port))) == 0:
                return True
        time.sleep(0.05)
    return False
