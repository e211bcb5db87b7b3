#!/usr/bin/python3
"""Writes the lists of words that can be played, from Debian's package scowl and the lists in tools/wordlists.

    tools/words.py

main.txt judges what a player lays. computer.txt is what the computer knows: common words only, and no rude
ones. rude.txt is what hints and spells never offer. All are committed, so only who wants other words runs this.
blacklist.txt beside them is kept by hand: no such word is played, found in a hint or taken as a player's name.
"""
import fnmatch
import re
import subprocess
import unicodedata
from pathlib import Path

SOURCE = Path("/usr/share/dict/scowl")
BY_HAND = Path(__file__).resolve().parent / "wordlists"
WORDS = Path(__file__).resolve().parent.parent / "resources" / "words"
PLAYABLE = re.compile("(?![^aeiouy]{2}$)[a-z]{2,15}")  # two consonants alone are a unit or a letter's plural


def folded(word):
    """As it is laid with tiles, which have no accents."""
    letters = unicodedata.normalize("NFKD", word.replace("ø", "o").replace("æ", "ae"))
    return "".join(letter for letter in letters if not unicodedata.combining(letter))


def from_source(rarest, spellings):
    files = [file for spelling in spellings for file in SOURCE.glob(f"{spelling}-words.*")]
    words = {folded(word) for file in files if int(file.suffix[1:]) <= rarest for word in file.read_text("utf-8").split()}
    return set(filter(PLAYABLE.fullmatch, words))


def by_hand(name):
    return set(re.sub("#.*", "", (BY_HAND / f"{name}.txt").read_text()).split())


def with_endings(word):
    stems = {word, word + word[-1], word.removesuffix("e"), re.sub("y$", "i", word)}
    return {word, word + "s"} | {stem + ending for stem in stems for ending in ("es", "ed", "ing", "er", "ers", "est")}


def named(entry, words):
    if entry.endswith("*"):
        return set(fnmatch.filter(words, entry))
    return {entry[:-1]} if entry.endswith("=") else with_endings(entry)


def write(name, words):
    (WORDS / f"{name}.txt").write_text("".join(word.upper() + "\n" for word in sorted(words)))


subprocess.run([BY_HAND.parent / "install", "scowl"], check=True)
common = (from_source(50, ["english", "american", "british"]) | by_hand("add")) - by_hand("drop")
main = (from_source(80, ["*"]) | by_hand("add") | by_hand("add_rare")) - by_hand("drop")
rude = (set().union(*(named(entry, main) for entry in by_hand("rude"))) & main) - by_hand("harmless")
write("main", main)
write("computer", common - rude)
write("rude", rude)
