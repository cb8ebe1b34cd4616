#!/usr/bin/env python3
"""run.py [BIN]: a DataStore with 100,000 rows of four columns, beside the database's driver alone and beside lists in Python.

The database is SQLite, in a file, or where VELMORANDINE_SERVER leads (tests/database/with_server.sh). Prints milliseconds and the ratio
to the other one: below 1 the DataStore is faster."""
import os
import pathlib
import subprocess
import sys
import tempfile
import time

HERE = pathlib.Path(__file__).resolve().parent
BIN = pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else HERE.parent.parent / 'build/release/bin').resolve()


def times(*command):
    lines = subprocess.run(command, check=True, capture_output=True, text=True).stdout.splitlines()
    return {name: float(number) for name, number in (line.split() for line in lines)}


def best(work):
    def once():
        begin = time.process_time()
        work()
        return (time.process_time() - begin) * 1000
    return min(once() for _ in range(5))


with tempfile.TemporaryDirectory() as folder:
    os.environ['VELMORANDINE_HOME'] = folder
    file = f'Driver=SQLite3;Database={folder}/speed.db;StepAPI=1;JournalMode=WAL;BigInt=1'
    connection = os.environ.get('VELMORANDINE_SERVER', file)
    others = times(BIN / 'bench_presentations', connection)
    ours = times(BIN / 'kz', 'run', HERE / 'rows', connection)

rows = [(i, f'customer {i * 79 % 100000}', float(i), '2024-01-01') for i in range(1, 100001)]
others['sort'] = best(lambda: sorted(rows, key=lambda row: (row[1].lower(), row[2])))
others['filter'] = best(lambda: [row for row in rows if row[2] > 50000 and row[1][:10] == 'customer 1'])
rivals = {'retrieve': 'the driver', 'update': 'the driver', 'sort': 'Python', 'filter': 'Python'}
for name, taken in ours.items():
    print(f'{name:9}{taken:6.0f} ms, {rivals[name]:10} {others[name]:6.0f} ms: {taken / others[name]:.2f}')
