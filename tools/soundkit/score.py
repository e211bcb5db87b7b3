"""Reads written music.

Bars stand between "|", and the words of a bar share its time evenly; "_" shares the time of one word again. A word is a
note ("C5"), several at once ("C5+E5"), "-" to hold what sounds, "." to rest, or a name that the reader's caller knows.
"""

from .instruments import pitch

CHORDS = {
    "": (0, 4, 7), "m": (0, 3, 7), "7": (0, 4, 7, 10), "m7": (0, 3, 7, 10), "maj7": (0, 4, 7, 11),
    "6": (0, 4, 7, 9), "m6": (0, 3, 7, 9), "sus": (0, 5, 7), "9": (0, 2, 4, 7),
}
DEEPEST = pitch("E2")


def read(text, beats):
    """The words of a text as (start, length, word), in beats."""
    words = []
    for bar, content in enumerate(text.split("|")):
        slots = content.split()
        for slot, word in enumerate(slots):
            shares = word.split("_")
            length = beats / len(slots) / len(shares)
            for share, part in enumerate(shares):
                start = beats * (bar + slot / len(slots)) + share * length
                if part == "-":
                    words[-1][1] += length
                else:
                    words.append([start, length, part])
    return [tuple(word) for word in words if word[2] != "."]


def chord(name):
    """Its tones as steps of the octave, root first, and its bass."""
    name, _, bass = name.partition("/")
    root = name[:2] if name[1:2] in ("#", "b") else name[:1]
    first = pitch(root + "0") % 12
    return [(first + step) % 12 for step in CHORDS[name[len(root) :]]], pitch((bass or root) + "0") % 12


def above(lowest, step):
    return lowest + (step - lowest) % 12


def pitches(word, harmony, lowest):
    """What a word means over a chord: "b" its bass, "f" the fifth with it, "c" all of it, "0", "1" ... its tones from
    the lowest upwards."""
    if word[0].isupper():
        return [pitch(note) for note in word.split("+")]
    tones, bass = harmony
    if word == "b":
        return [above(DEEPEST, bass)]
    if word == "f":
        return [above(DEEPEST, tones[2] if tones[2] != bass else tones[0])]
    ladder = sorted(above(pitch(lowest), tone) for tone in tones)
    if word == "c":
        return ladder
    octave, index = divmod(int(word), len(ladder))
    return [ladder[index] + 12 * octave]
