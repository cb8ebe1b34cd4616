#!/usr/bin/env python3
"""damaged_messages.py KZ [COUNT [SEED]]: messages between clients and a server are damaged on their way, and harm neither.

Somebody stands between them and changes every fourth message of both directions, mostly in what it says, now and then in its headers. A
damaged question may get no answer at all, so a conversation without a word is cut."""

import os
import pathlib
import random
import select
import signal
import socket
import struct
import subprocess
import sys
import time

from serving import folder, free_port, proxy_of, started, wait_for_door, write

kz, count = os.path.abspath(sys.argv[1]), int(sys.argv[2]) if len(sys.argv) > 2 else 3000
seed = int(sys.argv[3]) if len(sys.argv) > 3 else random.randrange(1 << 30)
CLIENTS, PATIENCE, SILENCE = 4, 60, 0.3
HEADER, KIND = 16, 39   # the length of a frame's header; where a message tells its kind
CALLER = 43             # the length of what names the caller in a request: with another name it waits behind the call that it is part of
os.environ['KZ_HEAP_DEBUG'] = '1'
over = folder / 'over'

SERVER = {'shop.sra': '''global type shop from Application
   TransportListener door
end type
event long Open (string commandline)
   door = create TransportListener
   door.DriverName = "Winsock"
   door.ApplicationName = commandline
   return 0
end event
''', 'goods.sru': '''global type goods from NonVisualObject
public:
   string Name = "bolts"
   string Words[]
end type
public function any Mix (any value, ref long numbers[], ref string text, decimal price, datetime moment, blob data)
   numbers[UpperBound(numbers) + 1] = Len(text)
   text += "!"
   return value
end function
public function receipt Same (receipt paper)
   return paper
end function
public function long Ask (receipt paper, long number)
   return paper.Add(number, "nails")
end function
''', 'receipt.srx': '''global type receipt from NonVisualObject
   private string ProxyName = "receipt"
end type

forward prototypes
public:
   function long add (long number, string text)
end prototypes
'''}
CLIENT = {'till.sra': '''global type till from Application
end type
external prototypes
   function long access (readonly string path, long mode) library "libc.so.6"
   subroutine usleep (long microseconds) library "libc.so.6"
end prototypes
event long Open (string commandline)
   Connection server
   goods thing
   receipt paper
   long i, numbers[]
   string text, port, signal
   any value
   port = Left(commandline, Pos(commandline, " ") - 1)
   signal = Mid(commandline, Pos(commandline, " ") + 1)
   paper = create receipt
   while access(signal, 0) <> 0
      server = create Connection
      server.DriverName = "Winsock"
      server.Location = "localhost"
      server.ApplicationName = port
      if server.ConnectToRemote() <> 0 then
         usleep(1000)
         continue
      end if
      if server.CreateInstance(thing) <> 0 then continue
      for i = 1 to 1000
         if not IsValid(thing) then exit
         try
            numbers = {1, 2, 3}
            text = "some text"
            value = Today()
            if Mod(i, 3) = 0 then value = 3.25
            value = thing.Mix(value, numbers, text, 12.50, DateTime(Today(), Now()), Blob("bytes"))
            thing.Ask(paper, i)
            thing.Name = thing.Name + "."
            thing.Words[2] = thing.Name
            if thing.Same(paper) <> paper then text = ""
         catch (RuntimeError e)
            text = e.Text
         end try
      end for
   end while
   return 0
end event
''', 'receipt.sru': '''global type receipt from NonVisualObject
end type
public function long Add (long number, string text)
   return number + Len(text)
end function
'''}


def damage(chance, frame):
    """The message is another one, or the same when it says nothing. Its frame still tells its length, but for a few."""
    message = bytearray(frame[HEADER:])
    first = KIND + 1 + (0 if message[KIND] >= 0x80 else CALLER)
    if chance.random() < 0.01:
        first = 0
    if len(message) <= first:
        return frame
    at = chance.randrange(first, len(message))
    kind = chance.randrange(6)
    if kind == 0:
        message[at] ^= 1 << chance.randrange(8)
    elif kind == 1:
        message[at] = chance.randrange(256)
    elif kind == 2:
        message[at:at + 4] = chance.choice((b'\xff\xff\xff\xff', b'\x7f\xff\xff\xff', b'\0\0\0\0', b'\0\0\xff\xff'))
    elif kind == 3:
        del message[at:]
    elif kind == 4:
        message[at:at] = message[first:at][-chance.randrange(1, 40):]
    else:
        del message[at:at + chance.randrange(1, 8)]
    length = len(message) if first or chance.random() < 0.9 else chance.randrange(1 << 32)
    return frame[:4] + struct.pack('>I', length) + frame[8:HEADER] + message


class Side:
    def __init__(self, connection):
        self.connection, self.bytes = connection, b''

    def frames(self):
        piece = self.connection.recv(65536)
        if not piece:
            raise ConnectionError
        self.bytes += piece
        while len(self.bytes) >= HEADER:
            size = HEADER + struct.unpack('>I', self.bytes[4:8])[0]
            if len(self.bytes) < size:
                return
            frame, self.bytes = self.bytes[:size], self.bytes[size:]
            yield frame


def converse(chance, client, server):
    """How many messages were damaged."""
    damaged, passed = 0, 0
    sides = {client: Side(client), server: Side(server)}
    try:
        while ready := select.select(list(sides), [], [], SILENCE)[0]:
            for one in ready:
                other = server if one is client else client
                for frame in sides[one].frames():
                    passed += 1
                    if len(frame) > HEADER + KIND and passed > 4 and chance.random() < 0.25:
                        changed = damage(chance, frame)
                        damaged += changed != frame
                        frame = changed
                    other.sendall(frame)
    except OSError:
        pass
    return damaged


def stand_between(listener, port, number):
    chance, damaged = random.Random(seed + number), 0
    listener.settimeout(PATIENCE)
    while True:
        client = listener.accept()[0]
        with client, socket.create_connection(('127.0.0.1', int(port))) as server:
            for one in client, server:
                one.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
                one.settimeout(1)
            damaged += converse(chance, client, server)
        if damaged >= count // CLIENTS:
            (folder / f'enough{number}').touch()


def listen():
    one = socket.socket()
    one.bind(('127.0.0.1', 0))
    one.listen()
    return one, str(one.getsockname()[1])


between = []


def start(*command):
    started.append(subprocess.Popen([kz, 'run', *command], stdin=subprocess.DEVNULL))
    return started[-1]


def check():
    port = free_port()
    server, tills = start(folder / 'server', port), []
    if not wait_for_door(port):
        sys.exit('the server does not listen')
    for i in range(CLIENTS):
        listener, door = listen()
        between.append(os.fork())
        if not between[-1]:
            try:
                stand_between(listener, port, i)
            finally:
                os._exit(0)
        listener.close()
        tills.append(start(folder / 'client', f'{door} {over}'))
    while not all((folder / f'enough{i}').exists() for i in range(CLIENTS)):
        time.sleep(0.1)
        for one in started:
            if one.poll() is not None:
                sys.exit(f'{"the server" if one is server else "a client"} ended with {one.returncode} (seed {seed})')
    over.touch()
    for till in tills:
        if till.wait(PATIENCE):
            sys.exit(f'a client ended with {till.returncode} (seed {seed})')
    memory = next(line for line in pathlib.Path(f'/proc/{server.pid}/status').read_text().splitlines() if line.startswith('VmHWM'))
    threads = len(os.listdir(f'/proc/{server.pid}/task'))
    server.terminate()
    if server.wait(PATIENCE):
        sys.exit(f'the server ended with {server.returncode} (seed {seed})')
    print(f'{count} damaged messages; {threads} threads of the server, {memory}')


write('client', {**CLIENT, 'goods.srx': proxy_of(kz, write('server', SERVER), 'goods')})
try:
    check()
finally:
    for one in between:
        if one:
            os.kill(one, signal.SIGKILL)
            os.waitpid(one, 0)
