"""Plays the written pieces: who plays where, and the room around them."""

import numpy as np
from numpy import random

from .instruments import RATE, clock, echo, fast_size, flick, folded, note, rustle, samples, strike, swish, thump
from .levels import average_loudness, brought_to
from .pieces import PIECES
from .score import chord, pitches, read

LOUDNESS = {**dict.fromkeys(PIECES, -24), "night": -34}
# Nothing new sounds this early, so that a player may start or change pieces a moment late.
LEAD_IN = 0.06

# instrument, level, place from left (0) to right (1), share of the room, lowest chord tone
PLAYERS = {
    "box": ("musicbox", 0.46, 0.35, 0.5, "C5"),
    "kalimba": ("kalimba", 0.5, 0.58, 0.35, "C4"),
    "ripple": ("kalimba", 0.22, 0.3, 0.4, "C4"),
    "marimba": ("marimba", 0.5, 0.4, 0.25, "A3"),
    "low marimba": ("marimba", 0.5, 0.6, 0.25, "G3"),
    "woods": ("marimba", 0.28, 0.3, 0.25, "A3"),
    "harp": ("harp", 0.26, 0.7, 0.35, "G3"),
    "whistle": ("whistle", 0.26, 0.46, 0.5, "C5"),
    "second": ("whistle", 0.17, 0.64, 0.5, "C5"),
    "reed": ("reed", 0.045, 0.42, 0.4, "F3"),
    "bass": ("bass", 0.36, 0.5, 0.08, "E2"),
    "brush": ("brush", 0.4, 0.62, 0.2, None),
    "shaker": ("shaker", 0.36, 0.27, 0.15, None),
    "clock": ("clock", 0.6, 0.72, 0.4, None),
    "drum": ("drum", 0.45, 0.5, 0.12, None),
}
DRUMS = {
    "brush": lambda force: rustle(0.22, 2500, 1800, 7000, 0.15),
    "shaker": lambda force: rustle(0.07, 4000, 4500, 11000, 0.4),
    "clock": lambda force: strike("block", "A5" if force > 0.7 else "E5"),
    "drum": lambda force: thump(72, 0.28, 700) if force > 0.7 else flick(0.06, 500, 3000),
}
STROKES = {"x": 0.9, "o": 0.5}


def add_around(track, start, sound):
    """Adds a sound to a loop: what goes over its end comes back at its beginning."""
    while len(sound):
        start %= len(track)
        fits = min(len(sound), len(track) - start)
        track[start : start + fits] += sound[:fits]
        start, sound = start + fits, sound[fits:]


def written_out(text, beats, length):
    """The words of a part; one with fewer bars than its section starts again."""
    words = read(text, beats)
    bars = beats * len(text.split("|"))
    assert length % bars == 0, f"{length / beats:g} bars of chords, but {bars / beats:g} of: {text}"
    return [(again + at, lasts, word) for again in range(0, length, bars) for at, lasts, word in words]


def notes(piece):
    """All notes of a piece as (player, beat, length in beats, pitch, force), and the length of the piece."""
    result, start = [], 0
    beats = piece["beats"]
    for section in piece["form"]:
        length = beats * len(section["chords"].split("|"))
        harmonies = [(at, chord(name)) for at, _, name in read(section["chords"], beats)]
        for player in section.keys() - {"chords"}:
            lowest = PLAYERS[player][4]
            for at, lasts, word in written_out(section[player], beats, length):
                harmony = [tones for since, tones in harmonies if since <= at + 0.01][-1]
                force = STROKES.get(word, 0.9 if at % beats == 0 else 0.75)
                for tone in pitches(word, harmony, lowest) if lowest else [None]:
                    result.append((player, start + at, lasts, tone, force))
        start += length
    return sorted(result, key=str), start


def play(name):
    """A whole piece as two channels that end where they begin."""
    return brought_to(LOUDNESS[name], night() if name == "night" else performed(PIECES[name]), average_loudness)


def performed(piece):
    written, length = notes(piece)
    size = fast_size(samples(length * 60 / piece["tempo"]))
    beat = size / RATE / length
    dry, wet = np.zeros((2, 2, size))
    known = {}
    for player, at, lasts, tone, force in written:
        instrument, level, place, share, _ = PLAYERS[player]
        key = (instrument, tone, lasts * beat, force)
        if key not in known:
            known[key] = DRUMS[instrument](force) * force if instrument in DRUMS else note(*key)
        when = LEAD_IN + at * beat + np.clip(random.normal(0, 0.005), -0.01, 0.01)
        touch = level * random.uniform(0.85, 1.1)
        add_between(dry, when, known[key], touch, place)
        add_between(wet, when, known[key], touch * share, place)
    for side in (0, 1):
        dry[side] += folded(0.7 * wet[side] + 0.3 * wet[1 - side], echo(piece.get("room", 1.8)))
    return dry


def night():
    """No piece, but what is heard between them: a breeze, crickets, and a wooden chime that it moves."""
    loop = np.zeros((2, fast_size(samples(40))))
    for gust in range(9):
        colour = random.uniform(250, 600)
        add_between(loop, random.uniform(0, 40), swish(9, colour, colour * random.uniform(0.7, 1.6)), 0.06)
    for place, pitch in ((0.15, 4350), (0.85, 3900), (0.6, 4700)):
        at = random.uniform(0, 1)
        while at < 39:
            add_between(loop, at, cricket(pitch, random.randint(3, 6)), 0.07, place)
            at += random.choice([0.7, 0.75, 0.8, 3.5], p=[0.3, 0.3, 0.3, 0.1])
    for at in (6, 6.4, 7.3, 19, 19.9, 20.2, 21, 32, 33.1):
        add_between(loop, at, strike("kalimba", random.choice(["G4", "A4", "C5", "D5", "E5"]), 0.6), 0.2)
    return loop


def cricket(hertz, chirps):
    time = clock(0.045 * chirps)
    return np.sin(2 * np.pi * hertz * time) * np.sin(np.pi * time / 0.045) ** 2


def add_between(track, at, sound, level, place=None):
    """Adds a sound somewhere between left and right."""
    place = random.uniform(0.2, 0.8) if place is None else place
    for side, part in enumerate((1 - place, place)):
        add_around(track[side], samples(at), sound * level * part**0.5)
