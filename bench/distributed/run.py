#!/usr/bin/env python3
"""Calls of a server's objects beside gRPC in C++: by one client, by 100 at once, and with 1 MB there and back. Last the processor
time that a server takes for 1,000 clients that are idle.

    bench/distributed/run.py [KZ]

Client and server are two processes on this computer, joined by TCP; the 100 clients are threads of one process with a connection each.
Both systems take turns, and the shortest times count. Needs a C++ compiler with `libgrpc++-dev`,
`libprotobuf-dev` and `protobuf-compiler-grpc`."""
import os
import pathlib
import shutil
import subprocess
import sys
import time

ROUNDS, CALLS, SHARED_CALLS, BLOBS, IDLE = 3, 5000, 300, 50, 1000
here = pathlib.Path(__file__).resolve().parent
sys.path.append(str(here.parent.parent / 'tests/apps'))
from serving import folder, free_port, proxy_of, started, wait_for_door, write

kz = pathlib.Path(sys.argv[1]).resolve() if len(sys.argv) > 1 else here.parent.parent / 'build/release/bin/kz'

EXTERNAL = '''external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
   subroutine fflush (long file) library "libc.so.6"
   subroutine usleep (long microseconds) library "libc.so.6"
end prototypes
'''
SERVER = {'sums.sra': '''global type sums from Application
   TransportListener door
end type
event long Open (string commandline)
   door = create TransportListener
   door.DriverName = "Winsock"
   door.ApplicationName = commandline
   return 0
end event
''', 'adder.sru': '''global type adder from NonVisualObject
end type
public function long Add (long a, long b)
   return a + b
end function
public function blob Echo (blob data)
   return data
end function
'''}
CLIENT = {'asker.sra': f'''global type asker from Application
end type
{EXTERNAL}
event long Open (string commandline)
   visitor one, all[]
   Connection idle[]
   string port, work
   long i
   port = Left(commandline, Pos(commandline, " ") - 1)
   work = Mid(commandline, Pos(commandline, " ") + 1)
   one = create visitor
   if work = "one" or work = "blobs" then
      one.Enter(port)
      puts("begin")
      fflush(0)
      if work = "one" then one.Add({CALLS}) else one.Echo({BLOBS})
   elseif work = "many" then
      for i = 1 to 100
         SharedObjectRegister("visitor", "v" + String(i))
         SharedObjectGet("v" + String(i), all[i])
         all[i].Enter(port)
      end for
      puts("begin")
      fflush(0)
      for i = 1 to 100
         post all[i].Add({SHARED_CALLS})
      end for
      for i = 1 to 100
         while not all[i].IsDone()
            usleep(1000)
         end while
      end for
   else
      for i = 1 to {IDLE}
         idle[i] = create Connection
         idle[i].DriverName = "Winsock"
         idle[i].Location = "localhost"
         idle[i].ApplicationName = port
         if idle[i].ConnectToRemote() <> 0 then puts(idle[i].ErrorText)
      end for
      puts("begin")
      fflush(0)
      usleep(11000000)
   end if
   puts("end")
   fflush(0)
   return 0
end event
''', 'visitor.sru': '''global type visitor from NonVisualObject
private:
   Connection server
   adder sums
   boolean Done
end type
public subroutine Enter (string port)
   server = create Connection
   server.DriverName = "Winsock"
   server.Location = "localhost"
   server.ApplicationName = port
   server.ConnectToRemote()
   server.CreateInstance(sums)
end subroutine
public subroutine Add (long calls)
   long i, sum
   for i = 1 to calls
      sum = sums.Add(sum, 1)
   end for
   Done = sum = calls
end subroutine
public subroutine Echo (long calls)
   long i
   blob data
   data = Blob(Fill("x", 1048576))
   for i = 1 to calls
      data = sums.Echo(data)
   end for
end subroutine
public function boolean IsDone ()
   return Done
end function
'''}


def timed(command):
    """Seconds between the lines "begin" and "end"."""
    client = subprocess.Popen([str(part) for part in command], stdout=subprocess.PIPE, text=True)
    if client.stdout.readline() != 'begin\n':
        sys.exit(f'{command} did not begin')
    since = time.perf_counter()
    if client.stdout.readline() != 'end\n':
        sys.exit(f'{command} did not end')
    taken = time.perf_counter() - since
    client.wait()
    return taken


def serve(*command):
    started.append(subprocess.Popen([str(part) for part in command], stdin=subprocess.DEVNULL))
    if not wait_for_door(command[-1]):
        sys.exit(f'{command} does not listen')
    return started[-1]


def processor_time(process):
    fields = pathlib.Path('/proc', str(process.pid), 'stat').read_text().rsplit(')', 1)[1].split()
    return (int(fields[11]) + int(fields[12])) / os.sysconf('SC_CLK_TCK')


def build_rival(folder):
    subprocess.run(['protoc', f'--proto_path={here}', f'--cpp_out={folder}', f'--grpc_out={folder}',
                    '--plugin=protoc-gen-grpc=' + (shutil.which('grpc_cpp_plugin') or 'missing'), 'sums.proto'], check=True)
    flags = subprocess.run(['pkg-config', '--cflags', '--libs', 'grpc++', 'protobuf'], check=True, capture_output=True, text=True)
    subprocess.run(['c++', '-O2', '-std=c++17', '-I', folder, '-o', folder / 'rival', here / 'rival.cpp', folder / 'sums.pb.cc',
                    folder / 'sums.grpc.pb.cc', *flags.stdout.split()], check=True)


def idle_clients(port, server):
    client = subprocess.Popen([kz, 'run', folder / 'client', port + ' idle'], stdout=subprocess.PIPE, text=True)
    if client.stdout.readline() != 'begin\n':
        sys.exit('not all idle clients got in')
    time.sleep(0.5)
    since = processor_time(server), processor_time(client)
    time.sleep(10)
    print(f'{IDLE} idle clients for 10 s: {processor_time(server) - since[0]:.2f} s of the server\'s processor time,'
          f' {processor_time(client) - since[1]:.2f} s of the client\'s')
    client.wait()


write('client', {**CLIENT, 'adder.srx': proxy_of(kz, write('server', SERVER), 'adder')})
build_rival(folder)
ports = free_port(), free_port()
server = serve(kz, 'run', folder / 'server', ports[0])
serve(folder / 'rival', ports[1])
for work, calls, title in (('one', CALLS, 'one client adds two numbers'), ('many', 100 * SHARED_CALLS, '100 clients do'),
                           ('blobs', BLOBS, '1 MB there and back')):
    ours, rival = [], []
    for _ in range(ROUNDS):
        ours.append(timed([kz, 'run', folder / 'client', f'{ports[0]} {work}']))
        rival.append(timed([folder / 'rival', ports[1], work, calls // (100 if work == 'many' else 1)]))
    a, b = min(ours) / calls, min(rival) / calls
    print(f'{title}: {a * 1e6:.0f} us a call, {1 / a:.0f} calls/s; gRPC {b * 1e6:.0f} us, {1 / b:.0f} calls/s; ratio {a / b:.2f}')
idle_clients(ports[0], server)
