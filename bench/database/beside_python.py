#!/usr/bin/env python3
"""beside_python.py KZ [PIPELINE]: 100,000 inserts and 1,000,000 fetched rows of four columns, in a script and in Python.
With the program that bench/database/pipeline.cpp makes: also 1,000,000 rows copied by the pipeline, and by others.

Prints milliseconds of the processor; for copied rows those that passed. SQLite needs nothing; a server is used when VELMORANDINE_SERVER has its connection string.
Python's interfaces are used where they are installed: python3-pyodbc (ODBC too, so the one to compare with), python3-psycopg2.
"""
import os, resource, subprocess, sys, tempfile, time

HERE = os.path.dirname(os.path.abspath(__file__))


def measure(name, connection, mark):
    cursor = connection.cursor()
    cursor.execute('drop table if exists speed2')
    cursor.execute('create table speed2 (id integer, name varchar(20), price decimal(18,2), day date)')
    insert = 'insert into speed2 values (%s)' % ', '.join([mark] * 4)
    begin = time.process_time()
    for i in range(1, 100001):
        cursor.execute(insert, (i, 'customer %d' % i, str(i), '2024-01-01'))
    connection.commit()
    rows = 0
    for _ in range(10):
        cursor.execute('select id, name, price, day from speed2')
        for _ in cursor:
            rows += 1
    print('%-20s %5d' % (name, (time.process_time() - begin) * 1000))


def script(kz, name, connection):
    begin = resource.getrusage(resource.RUSAGE_CHILDREN).ru_utime
    subprocess.run([kz, 'run', HERE + '/rows', connection], check=True)
    print('%-20s %5d' % (name, (resource.getrusage(resource.RUSAGE_CHILDREN).ru_utime - begin) * 1000))


with tempfile.TemporaryDirectory() as folder:
    file = 'Driver=SQLite3;Database=%s/speed.db;StepAPI=1;JournalMode=WAL;BigInt=1' % folder
    script(sys.argv[1], 'script, SQLite', file)
    server = os.environ.get('VELMORANDINE_SERVER')
    if server:
        script(sys.argv[1], 'script, server', server)
    try:
        import pyodbc
        measure('pyodbc, SQLite', pyodbc.connect(file), '?')
        if server:
            measure('pyodbc, server', pyodbc.connect(server), '?')
    except ImportError:
        print('python3-pyodbc is not installed')
    if len(sys.argv) > 2:
        copied = file.replace('speed.db', 'copied.db')
        for name, destination in ('SQLite', copied), ('server', server):
            if destination:
                print('pipeline into', name, subprocess.check_output([sys.argv[2], file, destination], text=True).strip())
        begin = time.time()
        subprocess.run(['sqlite3', folder + '/speed.db', '.mode csv', '.output %s/rows.csv' % folder, 'select * from speed'])
        subprocess.run(['sqlite3', folder + '/import.db', '.mode csv', 'create table copied (id integer, name varchar(20), '
                        'price decimal(18,2), day date, primary key (id))', '.import %s/rows.csv copied' % folder])
        print('sqlite3 .output and .import: %.0f ms' % ((time.time() - begin) * 1000))
        if server:
            import psycopg2
            options = dict(part.split('=', 1) for part in server.split(';') if '=' in part)
            target = psycopg2.connect(host=options['Server'], dbname=options['Database'], user=options['UID']).cursor()
            target.execute('truncate copied')
            begin = time.time()
            with open(folder + '/rows.csv') as rows:
                target.executemany('insert into copied values (%s, %s, %s, %s)',
                                   (line.rstrip().replace('"', '').split(',') for _, line in zip(range(100000), rows)))
            target.connection.commit()
            print('psycopg2 executemany, 100000 rows: %.0f ms' % ((time.time() - begin) * 1000))
    import sqlite3
    measure('sqlite3', sqlite3.connect(folder + '/speed.db'), '?')
