"""Prints the cells of a table as other programs read them: a line for each row, with bars between the cells.

Gnumeric opens the files, except those that it can't: it loses the texts of Excel 2.1 sheets, and guesses what
separates the values of a text. Later workbooks are compound files.
"""

import csv
import os
import subprocess
import sys


def delimited(path, separator):
    with open(path, newline="") as file:
        return list(csv.reader(file, delimiter=separator))


def is_compound(path):
    with open(path, "rb") as file:
        return file.read(4) == b"\xD0\xCF\x11\xE0"


def excel(path):
    import xlrd
    sheet = xlrd.open_workbook(path, encoding_override="cp1252").sheet_by_index(0)
    return [sheet.row_values(row) for row in range(sheet.nrows)]


def database(path):
    """Runs the script and reads the table that it has made."""
    import sqlite3
    connection = sqlite3.connect(":memory:")
    with open(path, newline="") as file:
        connection.executescript(file.read())
    (table,), = connection.execute("SELECT name FROM sqlite_master")
    cursor = connection.execute('SELECT * FROM "%s"' % table)
    return [[column[0] for column in cursor.description], *cursor]


def spreadsheet(path):
    folder = os.path.dirname(path)
    converted = path + ".cells"
    subprocess.run(["ssconvert", "--export-type=Gnumeric_stf:stf_csv", path, converted], check=True,
                   capture_output=True, env={"PATH": os.environ["PATH"], "HOME": folder, "LC_ALL": "C"})
    return delimited(converted, ",")


path = sys.argv[1]
kind = os.path.splitext(path)[1]
if kind == ".xls" and not is_compound(path):
    rows = excel(path)
elif kind == ".sql":
    rows = database(path)
elif kind in (".csv", ".txt"):
    rows = delimited(path, "," if kind == ".csv" else "\t")
else:
    rows = spreadsheet(path)
for row in rows:
    print("|".join("" if cell is None else str(cell).strip() for cell in row))
