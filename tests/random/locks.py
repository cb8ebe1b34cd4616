#!/usr/bin/env python3
"""locks.py DESK [SEED COUNT [EVENTS]]: two or three clients of one database read and write at random.

They do so by lists, cursors, SQL in scripts and functions of the database, also in vain; commit, roll back or do neither; lose their connection,
end in order or crash. An SQLite in memory tells what each statement must come to. After each event another program looks into the database:
what was committed is there and nothing else, and whatever no open transaction has changed is free to be changed. Of what goes wrong the
fewest events are shown.

The database is SQLite, in a file, or the server that VELMORANDINE_SERVER tells (with_server.sh, with_mariadb.sh in tests/database)."""

import os
import pathlib
import random
import re
import sqlite3
import subprocess
import sys
import tempfile
import time

from clerk import Desk, Gone

HERE = pathlib.Path(__file__).resolve().parent
SERVER = os.environ.get('VELMORANDINE_SERVER', '')
KIND = 'MariaDB' if 'MariaDB' in SERVER else 'PostgreSQL' if SERVER else 'SQLite'
CAN_FUNCTION = KIND != 'SQLite'
MANY = 3000   # rows, from 0 on
FIRST = {i: (f'item{i}', i, None) for i in range(1, 7)}
TABLES = '''create table town (id integer primary key);
create table item (id integer primary key, name varchar(8) not null unique, n integer, town integer,
   foreign key (town) references town (id), check (n >= 0), check (length(name) <= 8));
create table many (id integer primary key);
insert into town values (1), (2);'''
FUNCTIONS = {
    'PostgreSQL': '''create function bump(k integer) returns integer language sql as 'update item set n = n + 1 where id = k returning n';
create function boom(k integer) returns integer language plpgsql as 'begin update item set n = n + 1 where id = k; raise exception ''boom''; end';''',
    'MariaDB': '''create function bump(k integer) returns integer begin update item set n = n + 1 where id = k; return (select n from item where id = k); end$$
create function boom(k integer) returns integer begin update item set n = n + 1 where id = k; signal sqlstate '45000' set message_text = 'boom'; return 1; end$$'''
}
IS_LOCKED = re.compile('locked|lock wait timeout|lock timeout', re.I)


class Judge:
    """Another program that works with the database."""

    def __init__(self, folder):
        self.file = folder / 'items.db'
        self.options = SERVER or f'Driver=SQLite3;Database={self.file};StepAPI=1;FKSupport=1;JournalMode=WAL;BigInt=1;Timeout=100'
        told = dict(one.split('=', 1) for one in self.options.split(';'))
        self.program = {
            'MariaDB': ['mariadb', '--no-defaults', f'--socket={told.get("Socket")}', '-u', 'root', '-NB', 'cases'],
            'PostgreSQL': ['psql', '-XqAt', '-F', '\t', '-v', 'ON_ERROR_STOP=1', '-h', told.get('Server', ''), '-U', 'cases', 'postgres']
        }.get(KIND)

    def ask(self, sql):
        """The rows, or a text that tells what is wrong."""
        if self.program:
            done = subprocess.run(self.program, input=sql, capture_output=True, encoding='utf-8')
            if done.returncode: return done.stderr.strip()
            return [line.split('\t') for line in done.stdout.splitlines()]
        connection = sqlite3.connect(self.file, timeout=.2, isolation_level=None)
        try:
            rows = []
            for one in filter(str.strip, sql.split(';')): rows += connection.execute(one).fetchall()
            return [['NULL' if item is None else str(item) for item in row] for row in rows]
        except sqlite3.Error as error:
            return str(error)
        finally:
            connection.close()

    def begin(self, has_functions):
        begin = {'MariaDB': 'drop database if exists cases; create database cases character set utf8mb4; use cases; set global innodb_lock_wait_timeout = 1;',
                 'PostgreSQL': "drop schema public cascade; create schema public; alter database postgres set lock_timeout = '200ms';",
                 'SQLite': 'pragma journal_mode = wal;'}[KIND]
        if KIND == 'SQLite':
            for path in self.file.parent.glob('items.db*'): path.unlink()
        wrong = self.ask(begin + TABLES + ''.join(f'insert into item values ({i}, \'{name}\', {n}, null);' for i, (name, n, _) in FIRST.items()) +
                         'insert into many values ' + ', '.join(f'({i})' for i in range(MANY)) + ';' + 
                         (('\ndelimiter $$\n' if KIND == 'MariaDB' else '') + FUNCTIONS[KIND] if has_functions else ''))
        assert not isinstance(wrong, str), wrong

    def rows(self):
        found = self.ask('select id, name, n, town from item order by id;')
        if isinstance(found, str): return found
        number = lambda item: None if item in ('NULL', '') else int(item)
        return {int(row[0]): (row[1], number(row[2]), number(row[3])) for row in found}

    def try_to_write(self, ids, is_all):
        """What is wrong when these rows are written, or anything."""
        change = ''.join(f'update item set n = n where id = {i};' for i in ids)
        if is_all: change += "insert into item values (9000, 'judge', 0, 1);"
        wait = 'set innodb_lock_wait_timeout = 1; set lock_wait_timeout = 1;' if KIND == 'MariaDB' else ''
        found = self.ask(wait + 'begin;' + change + 'rollback;')
        return found if isinstance(found, str) else ''

    def try_to_alter(self):
        found = self.ask('set lock_wait_timeout = 1; alter table item comment = "altered";' if KIND == 'MariaDB' else
                         'begin; alter table item add column more integer; rollback;')
        return found if isinstance(found, str) else ''

    def kill(self, number):
        self.ask(f'kill {number};' if KIND == 'MariaDB' else f'select pg_terminate_backend({number});')
        self.wait(number)

    def wait(self, number):
        there = f'information_schema.processlist where id = {number}' if KIND == 'MariaDB' else f'pg_stat_activity where pid = {number}'
        for _ in range(200):
            if self.ask(f'select 1 from {there};') == []: return
            time.sleep(.02)


# ---- what must come of it


def executed(rows, *statements):
    """The rows after these statements, each with a number of rows that it must change if any, and how many the last one has; or why not."""
    memory = sqlite3.connect(':memory:', isolation_level=None)
    memory.execute('pragma foreign_keys = on')
    memory.executescript(TABLES)
    memory.executemany('insert into item values (?, ?, ?, ?)', [(i, *row) for i, row in rows.items()])
    try:
        count = 0
        for sql, values, wanted in statements:
            count = memory.execute(sql, values).rowcount
            if wanted and count != wanted: return 'others have changed it', 0
        return {row[0]: row[1:] for row in memory.execute('select * from item')}, count
    except sqlite3.Error as error:
        return str(error), 0
    finally:
        memory.close()


class Fault(Exception):
    pass


class Client:
    def __init__(self, play, desk):
        self.play, self.desk, self.number = play, desk, 0
        self.begins()

    def begins(self):
        self.is_automatic = False
        self.disconnected()
        self.list, self.deleted = [], []   # of rows: [id, name, n, town], the same as the database had them, and what was set since

    def disconnected(self):
        self.is_connected = self.is_dead = self.had_work = False
        self.ended()

    def ended(self):
        """Its transaction."""
        self.changes, self.held, self.has_work, self.has_failed, self.is_reading, self.before = {}, set(), False, False, False, None

    def view(self):
        rows = dict(self.play.committed)
        for i, row in self.changes.items():
            rows.pop(i, None)
            if row: rows[i] = row
        return rows

    def commit(self):
        self.play.committed = self.view()
        self.ended()

    def wrote(self, rows, ids):
        """Others can't write these rows now, nor such names."""
        before = self.view()
        for i in before.keys() | rows.keys():
            if before.get(i) != rows.get(i):
                self.changes[i] = rows.get(i)
                ids = ids | {i} | {row[0] for row in (before.get(i), rows.get(i)) if row}
        self.held |= ids
        self.has_work = True
        if self.is_automatic:   # which closes no cursors
            is_reading = self.is_reading
            self.commit()
            self.is_reading = is_reading

    def may_be_locked(self, ids):
        for other in self.play.clients:
            if other is self or not other.has_work: continue
            if KIND == 'SQLite' or other.held & ids or (KIND == 'MariaDB' and other.has_failed): return True
        return KIND == 'SQLite' and self.is_reading   # others may have written since its cursor was opened

    def write(self, answer, statements, ids):
        """What a script or a list has written."""
        status, _, text = answer
        rows, count = executed(self.view(), *statements)
        if isinstance(rows, str): ids = ids | {row[0] for row in self.view().values()}
        else: ids = ids | {row[0] for i, row in rows.items() if row != self.view().get(i)}   # who waits for such a name
        if status < 0 and IS_LOCKED.search(text):
            if not self.may_be_locked(ids): raise Fault('is held up by nobody')
            self.has_failed = True   # as other failures do, it keeps what it has locked before
        elif isinstance(rows, str):
            if status >= 0: raise Fault('must fail: ' + rows)
            self.has_failed = True
        elif status < 0 and KIND == 'PostgreSQL' and '22001' in text: self.has_failed = True   # too long for a column, in whatever row
        elif status < 0: raise Fault('must work')
        elif count or self.has_work or (statements and KIND != 'SQLite'): self.wrote(rows, ids)   # others may not alter the table
        return status >= 0

    # ---- each command, with what it has answered

    def check(self, command, answer):
        what, _, text = command.partition(' ')
        status, number, message = answer
        if status < 0 and not message: raise Fault('has no message')
        if what in ('name', 'n', 'town', 'new', 'delete'): return self.edit(what, text)
        if what in ('destroy', 'forget'):   # the Transaction object: its connection ends with it
            self.commit()
            self.disconnected()
            self.is_automatic = False
            return
        if what == 'connect':
            if self.is_connected != (status < 0): raise Fault('must connect once')
            self.is_connected = True
            return
        if not self.is_connected:
            if what == 'auto': self.is_automatic = text == 'yes'
            if status >= 0 and what != 'auto': raise Fault("isn't connected")
            return
        if what == 'auto':
            if self.is_automatic == (text == 'yes'): return
            status = 0 if number == (text == 'yes') else -1   # what stood there stays
        if what in ('commit', 'rollback', 'disconnect', 'auto'): return self.end(what, text, status)
        if self.is_dead:
            if status >= 0 and what != 'fetch' and not (what == 'update' and not self.statements()): raise Fault('has no connection any more')
            return
        self.before = self.before or self.play.committed
        if what == 'sql':
            ids = set(map(int, re.findall(r'(?:id = |values \()(\d+)', text)))
            return self.write(answer, [(text, (), 0)], ids or set(self.view()))
        if what == 'add': return self.write(answer, [(f"insert into item values ({text}, 'embedded', 0, null)", (), 0)], {int(text)})
        if what == 'number' and 'bump' in text:
            i = int(re.search(r'\d+', text)[0])
            return self.write(answer, [(f'update item set n = n + 1 where id = {i}', (), 0)], {i})
        if what == 'number' and 'boom' in text:
            if status >= 0: raise Fault('must fail')
            self.has_failed = True
            return
        if what == 'update':
            statements = self.statements()
            if not self.write((status if number == 1 else -1, number, message), statements, {row[0] for row in self.list} | {row[0] for row in self.deleted}): return
            self.deleted = []
            for row in self.list: row[4:] = row[:4], set()
            return
        if what in ('open', 'close', 'fetch'):
            if 'rows are gone' in message: return
            if (status < 0) != (self.is_reading == (what == 'open')): raise Fault('must work once')
            if status < 0: return
            self.is_reading = what != 'close'
            if what == 'open': self.row = 0
            if what == 'close': return
            self.row += int(text)
            if (status, number) != (0, self.row - 1) if 0 < self.row <= MANY else status != 100 * (self.row > 0): raise Fault('must give another row')
            return
        if status < 0:
            if 'for update' in text and IS_LOCKED.search(message) and self.may_be_locked(set(map(int, re.findall(r'id = (\d+)', text)))): return
            raise Fault('must be read')
        if what == 'retrieve':
            rows = sorted(self.seen(lambda rows: len(rows) if text == '0' else min(len(rows), int(text)), number).items())[:number]
            self.list, self.deleted = [[i, *row, [i, *row], set()] for i, row in rows], []
        if what == 'sum': self.seen(lambda rows: 100000 * len(rows) + sum(row[1] or 0 for row in rows.values()), number)
        if what == 'number' and 'for update' in text and status == 0:   # without a row he keeps none
            i = int(re.search(r'id = (\d+)', text)[1])
            self.wrote(self.view(), {i})

    def seen(self, counted, number):
        for rows in self.view(), self.before:
            if counted(rows) == number: return rows
        raise Fault(f'must tell {counted(self.view())}')

    def end(self, what, text, status):
        if status < 0 and not self.is_dead: raise Fault('must work')
        if what == 'auto' and text == 'no':
            self.is_automatic = False
            return
        if what != 'rollback' and self.had_work and status >= 0: raise Fault('has lost its work')
        self.had_work = False
        if what == 'rollback': self.ended()
        else: self.commit()
        if what == 'auto' and status >= 0: self.is_automatic = True
        if what == 'disconnect': self.disconnected()

    # ---- its list

    def edit(self, what, text):
        i, _, value = text.partition(' ')
        if what == 'new': return self.list.append([int(i), None, None, None, None, set()])
        found = [row for row in self.list if row[0] == int(i)]
        if not found: return
        row = found[-1]
        if what == 'delete':
            self.list.remove(row)
            if row[4]: self.deleted.append(row)
        else:
            column = {'name': 1, 'n': 2, 'town': 3}[what]
            row[column] = value if what == 'name' else int(value)
            row[5].add(column)

    def statements(self):
        columns = 'id', 'name', 'n', 'town'
        made = []
        for row in self.deleted:
            compared = [0, *sorted(row[5])]
            made.append(('delete from item where ' + ' and '.join(columns[i] + ' is ?' for i in compared), [row[4][i] for i in compared],
                         row[0] in self.view()))   # else somebody has done that already
        for row in self.list:
            changed = sorted(row[5]) if row[4] else []
            if changed: made.append((f'update item set {", ".join(columns[i] + " = ?" for i in changed)} where id = ? and ' + ' and '.join(columns[i] + ' is ?' for i in changed),
                                     [row[i] for i in changed] + [row[0]] + [row[4][i] for i in changed], 1))
        return made + [('insert into item values (?, ?, ?, ?)', row[:4], 1) for row in self.list if not row[4]]


# ---- what happens


class Play:
    """Events are pairs: the client's number, and its commands or what happens to it."""

    def __init__(self, judge, desks, has_functions):
        judge.begin(has_functions)
        self.judge, self.committed, self.log, self.has_functions = judge, dict(FIRST), [], has_functions
        self.clients = [Client(self, desk) for desk in desks]

    def happen(self, who, commands):
        """What is wrong then, or nothing."""
        client = self.clients[who]
        try:
            if commands == ['kill']: self.kill(client)
            elif commands == ['crash']: self.crash(client)
            elif commands == ['leave']: self.leave(client)
            else: self.script(client, commands)
            self.look()
        except Fault as fault:
            return str(fault)
        except Gone as gone:
            return f'the program has gone: {gone}'

    def script(self, client, commands):
        options = self.judge.options.replace("'", "''")
        sent = [one + f"ConnectString='{options}'" if one == 'connect ' else one for one in commands]
        told = self.ask(client, sent)
        answers = [line.split('\t', 2) for line in told.split('\x04')[:-1]]
        if any(len(answer) != 3 for answer in answers): raise Fault(f'tells {told!r} after {commands}')
        for command, answer in zip([one for one in commands if one != 'meanwhile'], answers):
            self.log.append(f'{self.clients.index(client)} {command}: {" ".join(answer)}')
            client.check(command, (int(answer[0]), int(answer[1]), answer[2]))
            if command == 'connect ' and KIND != 'SQLite' and int(answer[0]) >= 0: self.learn(client)
        if len(answers) != len([one for one in commands if one != 'meanwhile']): raise Fault(f'only tells {told!r}')
        if not (client.has_work or client.is_reading or client.has_failed and KIND == 'PostgreSQL'): client.ended()

    def ask(self, client, sent):
        client.desk.do('clip ' + ''.join(one + '|' for one in sent), 'call Run', *['rest'] * 10 * ('meanwhile' in sent))
        return client.desk.answers(1)[0]

    def learn(self, client):
        question = 'select connection_id()' if KIND == 'MariaDB' else 'select pg_backend_pid()'
        client.number = int(self.ask(client, ['number ' + question]).split('\t')[1])

    def kill(self, client):
        self.log.append(f'{self.clients.index(client)} is killed')
        if not client.is_connected or KIND == 'SQLite' or client.is_dead: return
        self.judge.kill(client.number)
        client.had_work = client.has_work
        client.ended()
        client.is_dead = True

    def crash(self, client):
        self.log.append(f'{self.clients.index(client)} crashes')
        client.desk.process.kill()
        client.desk.process.wait()
        if client.is_connected and KIND != 'SQLite': self.judge.wait(client.number)
        client.desk = client.desk.another()
        client.begins()

    def leave(self, client):
        self.log.append(f'{self.clients.index(client)} leaves')
        client.desk.again()
        if client.is_connected and KIND != 'SQLite': self.judge.wait(client.number)
        client.commit()
        client.begins()

    def look(self):
        """Another program finds what was committed, and may write what nobody holds."""
        found = self.judge.rows()
        if found != self.committed: raise Fault(f'the database has {found}, not {self.committed}')
        working = [client for client in self.clients if client.has_work]
        if working and KIND == 'SQLite': return
        held = set().union(*(client.held for client in working))
        if not any(client.has_failed for client in working) or KIND != 'MariaDB':
            wrong = self.judge.try_to_write(sorted(self.committed.keys() - held), not working)
            if wrong: raise Fault('others are held up: ' + wrong)
        if not working and not any(client.is_reading or client.has_failed for client in self.clients):
            wrong = self.judge.try_to_alter()
            if wrong: raise Fault('nobody can alter the table: ' + wrong)


class ClientDesk(Desk):
    def __init__(self, program, folder):
        class Application:
            files = {path.name: path.read_text() for path in (HERE / 'clients').iterdir()}
        self.program, self.folder = program, folder
        folder.mkdir(exist_ok=True)
        super().__init__(program, Application, folder)

    def another(self): return ClientDesk(self.program, self.folder)


# ---- by chance


def command(dice, client, has_functions):
    i = dice.choice([1, 2, 3, 4, 5, 6, 7, 8])
    name = dice.choice(['anna', 'bert', f'item{dice.randint(1, 8)}', 'embedded', 'much too long'] + ['new' + str(dice.randint(1, 99))] * 5)
    n, town = dice.choice([0, 5, 70, 70, 8, -1]), dice.choice(['null', 1, 2, 2, 1, 3])
    change = [f"sql insert into item values ({i}, '{name}', {n}, {town})", f'sql update item set n = {n} where id = {i}', f"sql update item set name = '{name}' where id = {i}",
              f'sql update item set town = {town} where id = {i}', f'sql delete from item where id = {i}', 'sql update item set n = n + 1', "sql update item set name = 'same'", f'add {i}']
    read = ['sum ', f'open {dice.choice([0, 1, 2000, 3000, 3001])}', f'fetch {dice.choice([1, 1, 1, 1500])}', 'close ', f'number select n from item where id = {i}', f'number select n from item where id = {i} for update', 'retrieve 0', 'retrieve 2', 'number select id from many']
    if has_functions and not (client.is_automatic and KIND == 'PostgreSQL'):   # its driver commits them once all cursors are closed
        change += [f'number select bump({i})', f'number select boom({i})']
    ids = [row[0] for row in client.list] or [1]
    j = dice.choice(ids)
    edit = [f'name {j} {name}', f'n {j} {n}', f'town {j} {dice.choice([1, 2, 3])}', f'delete {j}', f'new {i}', 'update ', 'update ', 'update ']
    end = ['commit ', 'rollback ', 'commit ', 'rollback ', dice.choice(['auto yes', 'auto no']), 'disconnect ', 'connect ']
    return dice.choice(dice.choice([change, read, read, edit, edit, end]))


def events(dice, play, count):
    for _ in range(count):
        who = dice.randrange(len(play.clients))
        client = play.clients[who]
        chance = dice.random()
        if not client.is_connected and chance < .9: commands = ['connect ']
        elif chance < .02: commands = ['crash']
        elif chance < .04: commands = ['leave']
        elif chance < .08: commands = ['kill']
        elif client.is_dead and chance < .5: commands = ['disconnect ', 'connect ']
        else:
            commands = [command(dice, client, play.has_functions) for _ in range(dice.choice([1, 1, 2, 3, 5]))]
            if dice.random() < .1: commands.insert(1, 'meanwhile')
            if dice.random() < .05: commands.append(dice.choice(['destroy ', 'forget ']))
        yield who, commands


def wrong(judge, desks, has_functions, given):
    """The events up to what is wrong, that, and all that was told; or nothing."""
    play, done = Play(judge, desks, has_functions), []
    found = None
    for event in given(play) if callable(given) else given:
        done.append(event)
        found = play.happen(*event)
        if found: break
    for i, client in enumerate(play.clients):
        desks[i] = client.desk
        try: client.desk.again()
        except (Gone, OSError): 
            client.desk.process.kill()
            desks[i] = client.desk.another()
    return found and (done, found, play.log)


def fewest(found, again):
    """The fewest events that still go wrong in the same way."""
    kind, end = found[1][:20], time.monotonic() + 30   # seconds
    size = max(1, len(found[0]) // 2)
    while size and time.monotonic() < end:
        at = 0
        while at < len(found[0]) and time.monotonic() < end:
            now = again(found[0][:at] + found[0][at + size:])
            if now and now[1][:20] == kind: found = now
            else: at += size
        size //= 2
    return found


def fewer(found, again):
    """And of these the fewest commands."""
    kind, found = found[1][:20], fewest(found, again)
    for at in range(len(found[0]) - 1, -1, -1):
        for i in range(len(found[0][at][1]) - 1, -1, -1) if at < len(found[0]) else ():
            who, commands = found[0][at]
            if len(commands) < 2: break
            now = again(found[0][:at] + [(who, commands[:i] + commands[i + 1:])] + found[0][at + 1:])
            if now and now[1][:20] == kind and len(now[0]) == len(found[0]): found = now
    return found


def main():
    program = pathlib.Path(sys.argv[1]).resolve()
    first, plays, count = [int(word) for word in sys.argv[2:5]] + [1, 3, 30][len(sys.argv[2:5]):]
    faults = 0
    with tempfile.TemporaryDirectory() as made:
        folder = pathlib.Path(made)
        judge = Judge(folder)
        desks = [ClientDesk(program, folder / str(i)) for i in range(3)]
        for seed in range(first, first + plays):
            dice = random.Random(seed)
            number, has_functions = dice.choice([2, 3]), CAN_FUNCTION and dice.random() < .5
            used = desks[:number]
            found = wrong(judge, used, has_functions, lambda play: events(dice, play, count))
            if found:
                faults += 1
                found = fewer(found, lambda given: wrong(judge, used, has_functions, given))
                print(f'{seed}{" with functions" * has_functions}: {found[1]}\n   ' + '\n   '.join(found[2]), flush=True)
            desks[:number] = used
        for desk in desks: desk.process.kill()
    print(f'{plays - faults} of {plays} plays are right')
    sys.exit(faults > 0)


if __name__ == '__main__': main()
