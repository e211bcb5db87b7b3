#!/usr/bin/python3
"""Writes the lists of words that can be played, from the word lists of Debian's package scowl.

    tools/words.py

main.txt judges what a player lays, computer.txt is what the computer knows: common words only. Both are committed, so
only who wants other words runs this. blacklist.txt is kept by hand: no such word is played, found in a hint or taken
as a player's name.
"""
import re
from pathlib import Path

SOURCE = Path("/usr/share/dict/scowl")
WORDS = Path(__file__).resolve().parent.parent / "resources" / "words"
LONGEST = 9  # the side of the board
# The lists also name letters, units and functions of mathematics, which no player would call words.
WITHOUT_VOWEL = re.compile("[^aeiouy]{2}")
NO_WORDS = {"csc", "csch", "dkl", "hhd"}


def words(rarest):
    found = set()
    for file in SOURCE.glob("*-words.*"):
        if int(file.suffix[1:]) <= rarest:
            found.update(file.read_text("latin-1").split())
    playable = re.compile(f"[a-z]{{2,{LONGEST}}}")
    return {word for word in found if playable.fullmatch(word)
            and (word == "sh" or not WITHOUT_VOWEL.fullmatch(word)) and word not in NO_WORDS}


for name, rarest in {"main": 80, "computer": 50}.items():
    (WORDS / f"{name}.txt").write_text("".join(word.upper() + "\n" for word in sorted(words(rarest))))
