#!/usr/bin/env python3
"""A script's calls of a component in an application server, beside omniORB's compiled stubs and gRPC in C++: adding two numbers, and a
result set of 100,000 rows with five columns, which is made, sent and read.

    bench/components/run.py [KZ]

Client and server are two processes on this computer. All systems take turns, and the shortest times count. Needs a C++ compiler with
`libomniorb4-dev`, `omniidl`, `libgrpc++-dev`, `libprotobuf-dev` and `protobuf-compiler-grpc`."""
import os
import pathlib
import shutil
import subprocess
import sys
import time

ROUNDS, CALLS, LISTS = 5, 20000, 5
here = pathlib.Path(__file__).resolve().parent
sys.path.append(str(here.parent.parent / 'tests/apps'))
from serving import folder, free_port, proxy_of, started, wait_for_door, write

kz = pathlib.Path(sys.argv[1]).resolve() if len(sys.argv) > 1 else here.parent.parent / 'build/release/bin/kz'
COLUMNS = 'column(name=id type=long) column(name=name) column(name=place) column(name=price type=double) column(name=weight type=double)'

SERVER = {'sums.sra': 'global type sums from Application\nend type\n', 'adder.sru': f'''global type adder from NonVisualObject
private:
   DataStore Store
end type
public function long Add (long a, long b)
   return a + b
end function
public function ResultSet List (long count)
   ResultSet rows
   long i
   if not IsValid(Store) then
      Store = create DataStore
      Store.Create("{COLUMNS}")
      for i = 1 to count
         Store.InsertRow(0)
         Store.SetItem(i, 1, i)
         Store.SetItem(i, 2, "article " + String(i))
         Store.SetItem(i, 3, "shelf")
         Store.SetItem(i, 4, i + 0.5)
         Store.SetItem(i, 5, i * 2)
      end for
   end if
   Store.GenerateResultSet(rows)
   return rows
end function
'''}
CLIENT = {'asker.sra': f'''global type asker from Application
end type
external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
   subroutine fflush (long file) library "libc.so.6"
end prototypes
event long Open (string commandline)
   Connection server
   adder sums
   DataStore store
   long i, sum
   server = create Connection
   server.DriverName = "Corvane"
   server.Location = Left(commandline, Pos(commandline, " ") - 1)
   server.ApplicationName = "Bench"
   server.UserId = "one"
   server.Password = "one"
   if server.ConnectToRemote() <> 0 or server.CreateInstance(sums) <> 0 then puts(server.ErrorText)
   if Right(commandline, 3) = "one" then
      puts("begin")
      fflush(0)
      for i = 1 to {CALLS}
         sum = sums.Add(sum, 1)
      end for
   else
      store = create DataStore
      store.Create("{COLUMNS}")
      sums.List(100000)
      puts("begin")
      fflush(0)
      for i = 1 to {LISTS}
         store.CreateFrom(sums.List(100000))
         if store.RowCount() <> 100000 then return 1
      end for
   end if
   puts("end")
   fflush(0)
   return 0
end event
'''}


def timed(*command):
    """Seconds between the lines "begin" and "end"."""
    client = subprocess.Popen([str(part) for part in command], stdout=subprocess.PIPE, text=True)
    line = client.stdout.readline()
    if line != 'begin\n':
        sys.exit(f'{command} did not begin: {line}')
    since = time.perf_counter()
    if client.stdout.readline() != 'end\n':
        sys.exit(f'{command} did not end')
    taken = time.perf_counter() - since
    client.wait()
    return taken


def serve(*command, says='', **options):
    """Starts a server, and returns the line that begins with `says`, or waits until it listens on the port that is its last argument."""
    started.append(subprocess.Popen([str(part) for part in command], stdin=subprocess.DEVNULL, text=True,
                                    stdout=subprocess.PIPE if says else None, **options))
    while says:
        line = started[-1].stdout.readline()
        if not line:
            sys.exit(f'{command} does not serve')
        if says in line:
            return line.strip()
    if not wait_for_door(command[-1]):
        sys.exit(f'{command} does not listen')


def build(name, *sources):
    packages = {'stubs': ['omniORB4'], 'rival': ['grpc++', 'protobuf']}[name]
    flags = subprocess.run(['pkg-config', '--cflags', '--libs', *packages], check=True, capture_output=True, text=True)
    subprocess.run(['c++', '-O2', '-std=c++17', '-w', '-I', folder, '-o', folder / name, *sources, *flags.stdout.split()], check=True)


def build_rivals():
    subprocess.run(['omniidl', '-bcxx', '-C' + str(folder), here / 'sums.idl'], check=True)
    build('stubs', here / 'stubs.cpp', folder / 'sumsSK.cc')
    other = here.parent / 'distributed'
    subprocess.run(['protoc', f'--proto_path={other}', f'--cpp_out={folder}', f'--grpc_out={folder}',
                    '--plugin=protoc-gen-grpc=' + (shutil.which('grpc_cpp_plugin') or 'missing'), 'sums.proto'], check=True)
    build('rival', other / 'rival.cpp', folder / 'sums.pb.cc', folder / 'sums.grpc.pb.cc')


def start_server():
    component = folder / 'corvane/Repository/Component/Bench/adder'
    (component / 'C1').mkdir(parents=True)
    subprocess.run([kz, 'build', folder / 'sums', '-o', folder / 'delivered/sums'], check=True, stdout=subprocess.DEVNULL)
    shutil.copy(folder / 'delivered/sums.kzd', component / 'C1')
    (component / 'properties').write_text('class=adder\nappname=sums\nlibrarylist=$sums.kzd\ncookie=1\n')
    port = free_port()
    (folder / 'corvane/settings').write_text(f'port={port}\n')
    password = subprocess.run(['openssl', 'passwd', '-6', 'one'], check=True, capture_output=True, text=True).stdout.strip()
    (folder / 'corvane/users').write_text(f'one:{password}:\n')
    serve(kz.parent / 'corvane', says='The server listens', stderr=subprocess.STDOUT, env={**os.environ, 'CORVANE': str(folder / 'corvane')})
    return '127.0.0.1:' + port


write('sums', SERVER)
write('client', CLIENT)
(folder / 'client/adder.srx').write_text(proxy_of(kz, folder / 'sums', 'adder'))
build_rivals()
location = start_server()
reference = serve(folder / 'stubs', says='IOR:')
port = free_port()
serve(folder / 'rival', port)
for work, calls, title in ('one', CALLS, 'a script adds two numbers'), ('rows', LISTS, '100,000 rows'):
    contenders = {'a component': (kz, 'run', folder / 'client', f'{location} {work}'),
                  'compiled stubs': (folder / 'stubs', reference, work, calls)}
    if work == 'one':
        contenders['gRPC'] = folder / 'rival', port, work, calls
    times = {name: [] for name in contenders}
    for _ in range(ROUNDS):
        for name, command in contenders.items():
            times[name].append(timed(*command) / calls * 1e6)
    ours = min(times.pop('a component'))
    print(f'{title}: {ours:.0f} us', *(f'{name} {min(taken):.0f} us, ratio {ours / min(taken):.2f}' for name, taken in times.items()),
          sep='; ')
