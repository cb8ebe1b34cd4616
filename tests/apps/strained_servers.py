#!/usr/bin/env python3
"""strained_servers.py KZ [SECONDS [SEED]]: clients and servers are killed at random, and nothing is left of them.

Two servers stay, one for each driver: afterwards they must have as many threads, sockets and objects as before, and have ended every
session that began. Two others are killed and started again. A client connects, calls, is called back, and goes on whatever happens to
its server; each that isn't killed must end by itself."""

import os
import pathlib
import random
import subprocess
import sys
import time

from serving import folder, free_port, proxy_of, started, write

kz, seconds = os.path.abspath(sys.argv[1]), int(sys.argv[2]) if len(sys.argv) > 2 else 8
seed = int(sys.argv[3]) if len(sys.argv) > 3 else random.randrange(1 << 30)
chance = random.Random(seed)
CLIENTS, PATIENCE = 12, 90
over = folder / 'over'

EXTERNAL = '''external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
   subroutine fflush (long file) library "libc.so.6"
   subroutine usleep (long microseconds) library "libc.so.6"
   function long access (readonly string path, long mode) library "libc.so.6"
end prototypes
'''
SERVER = {'shop.sra': f'''global type shop from Application
   TransportListener door
end type
{EXTERNAL}
event long Open (string commandline)
   door = create TransportListener
   door.DriverName = "Winsock"
   if not IsNumber(commandline) then door.DriverName = "NamedPipes"
   door.ApplicationName = commandline
   return 0
end event
event AccessRight ConnectionBegin (string userid, string password, string connectstring)
   puts("begin")
   fflush(0)
   return ConnectAllowed
end event
event long ConnectionEnd (string userid, string password, string connectstring)
   puts("end")
   fflush(0)
   return 0
end event
''', 'goods.sru': '''global type goods from NonVisualObject
   event long Constructor ()
   event long Destructor ()
end type
event long Constructor ()
   puts("made")
   fflush(0)
   return 0
end event
event long Destructor ()
   puts("gone")
   fflush(0)
   return 0
end event
public function long Count (receipt paper, ref long number, string text)
   number += 1
   return paper.Add(number, text)
end function
''', 'receipt.srx': '''global type receipt from NonVisualObject
   private string ProxyName = "receipt"
end type

forward prototypes
public:
   function long add (long number, string text)
end prototypes
'''}
CLIENT = {'till.sra': f'''global type till from Application
end type
{EXTERNAL}
event long Open (string commandline)
   Connection server
   goods thing
   receipt paper
   long i, number, calls, length
   string port, text, signal   // a file that appears when all is over
   port = Left(commandline, Pos(commandline, " ") - 1)
   signal = Mid(commandline, Pos(commandline, " ") + 1)
   paper = create receipt
   while access(signal, 0) <> 0
      server = create Connection
      server.DriverName = "Winsock"
      if not IsNumber(port) then server.DriverName = "NamedPipes"
      server.Location = "localhost"
      server.ApplicationName = port
      if server.ConnectToRemote() <> 0 then
         usleep(50000)
         continue
      end if
      if server.CreateInstance(thing) = 0 then
         length = Mod(calls * 7919, 200000)
         text = Fill("x", length)
         try
            for i = 1 to 50
               number = i
               if thing.Count(paper, number, text) <> i + 1 + length or number <> i + 1 then puts("wrong")
               calls += 1
            end for
         catch (RuntimeError e)
            usleep(1000)
         end try
      end if
      if Mod(calls, 3) > 0 then server.DisconnectRemote()
   end while
   puts("calls " + String(calls))
   return 0
end event
''', 'receipt.sru': '''global type receipt from NonVisualObject
end type
public function long Add (long number, string text)
   return number + Len(text)
end function
'''}


class Program:
    def __init__(self, *command):
        self.file = folder / f'output{len(started)}'
        with open(self.file, 'w') as output:
            self.process = subprocess.Popen([kz, 'run', *command], stdin=subprocess.DEVNULL, stdout=output, stderr=subprocess.STDOUT)
        started.append(self.process)

    def lines(self):
        return self.file.read_text().splitlines()

    def kill(self):
        self.process.kill()
        self.process.wait()


class Server(Program):
    def __init__(self, port):
        super().__init__(folder / 'server', port)
        self.port = port

    def holds(self):
        """Threads, descriptors, kilobytes."""
        here = pathlib.Path('/proc', str(self.process.pid))
        memory = next(line for line in (here / 'status').read_text().splitlines() if line.startswith('VmRSS'))
        return len(list((here / 'task').iterdir())), len(list((here / 'fd').iterdir())), int(memory.split()[1])

    def is_empty(self):
        lines = self.lines()
        return lines.count('begin') == lines.count('end') > 0 and lines.count('made') == lines.count('gone')


class Till(Program):
    def __init__(self, port):
        super().__init__(folder / 'client', f'{port} {over}')
        self.port = port


def until(condition, what):
    since = time.monotonic()
    while not condition():
        if time.monotonic() - since > PATIENCE:
            sys.exit(f'{what} (seed {seed})')
        time.sleep(0.05)


def strain():
    steady = [Server(port) for port in (free_port(), 'steady')]
    mortal = [Server(port) for port in (free_port(), 'mortal')]
    ports = [server.port for server in steady + mortal]
    for server in steady:   # each has had clients once before it is looked at
        tills = [Till(server.port) for _ in range(CLIENTS // 4)]
        until(lambda: server.lines().count('gone') >= CLIENTS // 4, 'nobody was served')
        over.touch()
        for till in tills:
            till.process.wait(PATIENCE)
        until(server.is_empty, 'a session is left before the strain')
        over.unlink()
    time.sleep(1)
    before = [server.holds() for server in steady]

    finish = time.time() + seconds
    tills, killed = [Till(ports[i % 4]) for i in range(CLIENTS)], [0, 0]
    while time.time() < finish:
        time.sleep(chance.random() * 0.4)
        if chance.random() < 0.25:
            i = chance.randrange(2)
            mortal[i].kill()
            mortal[i] = Server(mortal[i].port)
            killed[0] += 1
        else:
            i = chance.randrange(CLIENTS)
            tills[i].kill()
            tills[i] = Till(tills[i].port)
            killed[1] += 1
    over.touch()
    calls = 0
    for till in tills:
        try:
            status = till.process.wait(PATIENCE)
        except subprocess.TimeoutExpired:
            sys.exit(f'client {till.process.pid} of {till.port} waits for ever (seed {seed})')
        lines = till.lines()
        if status or len(lines) != 1 or not lines[0].startswith('calls '):
            sys.exit(f'a client ended with {status}: {lines[:20]} (seed {seed})')
        calls += int(lines[0].split()[1])
    for server, old in zip(steady, before):
        until(server.is_empty, f'{server.port}: sessions or objects are left')
        # Some are made when they are first needed. What each client left would be many more.
        until(lambda: server.holds()[0] <= old[0] + 2 and server.holds()[1] <= old[1] + 2,
              f'{server.port} had {old[:2]} threads and descriptors and keeps {server.holds()[:2]}')
        print(f'{server.port}: {server.lines().count("begin")} sessions; threads, descriptors, KB: {old}, then {server.holds()}')
    for server in steady + mortal:
        server.process.terminate()
        if server.process.wait(PATIENCE):
            sys.exit(f'{server.port} ended with {server.process.returncode}: {server.lines()[-5:]}')
    print(f'killed {killed[0]} servers and {killed[1]} clients; {calls} calls of those that lived')


write('client', {**CLIENT, 'goods.srx': proxy_of(kz, write('server', SERVER), 'goods')})
strain()
