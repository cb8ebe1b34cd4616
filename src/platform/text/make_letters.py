#!/usr/bin/env python3
"""Prints letters.inc: what the system knows of the letters of Latin, Greek, Cyrillic and Armenian script.

    src/platform/text/make_letters.py >src/platform/text/letters.inc

It comes from Unicode's data, as Debian's python3 and perl-modules bring them. Their versions differ from release to
release, so the result is kept, and every machine orders texts alike.

A row tells the lower and the upper case of a character, the weight of its letter, and that of its accent. Letters
follow each other as in a dictionary; those of several letters, such as "æ", come after their first one. Digits stand
before them, and before these all else by its number. Hyphens, apostrophes and accents that stand alone weigh nothing.
"""

import glob
import re
import unicodedata

RANGES = range(0x000, 0x590), range(0x1E00, 0x2000)
PLACE_OF_DIGITS = 0x3100   # after all signs, see weightOf
IGNORED = "-'"             # "co-op" stands beside "coop"
ORDINARY_ACCENT = 0x20


def collation_elements():
    """The weights of each character: (of the letter, of the accent), the former 0 for signs and accents."""
    elements = {}
    for line in open(sorted(glob.glob("/usr/share/perl/*/Unicode/Collate/allkeys.txt"))[-1], encoding="utf-8"):
        found = re.match(r"([0-9A-F]+) +; (.*?) *#", line)
        if found:
            weights = re.findall(r"\[([.*])([0-9A-F]+)\.([0-9A-F]+)\.", found[2])
            elements[int(found[1], 16)] = [(0 if sign == "*" else int(letter, 16), int(accent, 16))
                                           for sign, letter, accent in weights]
    return elements


def other_case(character, *forms):
    """The first form that is one character. "ß" has none: it becomes "SS"."""
    return next((ord(form) for form in forms if len(form) == 1), ord(character))


def main():
    elements = collation_elements()
    first_digit = elements[ord("0")][0][0]
    letters, accents = {}, {}
    for code in (code for part in RANGES for code in part):
        weights = elements.get(code, [])
        letters[code] = tuple(letter for letter, _ in weights if letter)
        accents[code] = tuple(accent for _, accent in weights if accent != ORDINARY_ACCENT)
        if not letters[code] or letters[code][0] < first_digit:
            letters[code] = accents[code] = ()
    places = {letter: PLACE_OF_DIGITS + i for i, letter in enumerate(sorted(set(letters.values()) - {()}))}
    ranks = {accent: i for i, accent in enumerate(sorted(set(accents.values())))}
    assert len(ranks) < 256

    print("// Made by make_letters.py: lower case, upper case, letter, accent.")
    row = []
    for code, letter in letters.items():
        character = chr(code)
        is_ignored = character in IGNORED or unicodedata.category(character) == "Mn"
        place = 0 if is_ignored else places.get(letter, code)
        row.append("{%d,%d,%d,%d}," % (other_case(character, character.lower()),
                                       other_case(character, character.upper(), character.title()),
                                       place, ranks[accents[code]]))
        if len(row) == 4:
            print("".join(row))
            row = []


main()
