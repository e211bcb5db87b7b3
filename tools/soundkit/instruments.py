"""What everything is played on: struck wood and bells, plucked strings, whistles, and sheets of paper.

Every function gives mono samples at RATE, around 1 at their loudest.
"""

import re

import numpy as np
from numpy import random

RATE = 44100


def samples(seconds):
    return int(round(seconds * RATE))


def clock(seconds):
    return np.arange(samples(seconds)) / RATE


def pitch(note):
    """Semitones, A4 being 69: "C5", "F#4", "Bb3"."""
    letter, sign, octave = re.fullmatch(r"([A-G])([#b]?)(\d)", note).groups()
    return 12 * (int(octave) + 1) + "C D EF G A B".index(letter) + {"": 0, "#": 1, "b": -1}[sign]


def frequency(note):
    semitones = pitch(note) if isinstance(note, str) else note
    return 440 * 2 ** ((semitones - 69) / 12)


def fast_size(least):
    """The next length whose spectrum is quick to compute."""
    return 2**12 * -(-least // 2**12)


def filtered(signal, low=0, high=RATE):
    """Keeps what lies between two frequencies, with soft edges and without moving anything in time."""
    room = fast_size(len(signal) + RATE // 20)
    spectrum = np.fft.rfft(signal, room)
    hertz = np.fft.rfftfreq(room, 1 / RATE)
    hertz[0] = 1
    spectrum /= np.sqrt((1 + (low / hertz) ** 4) * (1 + (hertz / high) ** 4))
    return np.fft.irfft(spectrum, room)[: len(signal)]


def loudest(signal):
    return signal / np.abs(signal).max()


# ----------------------------------------------------------------------------------------------------------------------
# Struck and plucked: a note is a handful of tones that fade on their own.
# (times the note's frequency, level, seconds until it is gone at A4)

STRUCK = {
    "marimba": [(1, 1, 1.1), (3.94, 0.3, 0.25), (9.5, 0.12, 0.08)],
    "kalimba": [(1, 1, 1.7), (2.01, 0.12, 0.7), (5.6, 0.18, 0.2), (9.1, 0.08, 0.07)],
    "musicbox": [(1, 1, 2.2), (1.003, 0.35, 2.4), (3.01, 0.2, 0.9), (6.2, 0.13, 0.3)],
    "bell": [(1, 1, 2.4), (1.002, 0.5, 2.2), (2, 0.2, 1.6), (2.76, 0.45, 1.4), (5.41, 0.3, 0.6), (8.9, 0.14, 0.25)],
    "tower": [
        (0.5, 0.6, 5),
        (1, 0.8, 3.6),
        (1.19, 0.55, 3),
        (1.5, 0.25, 2),
        (2, 0.7, 2.4),
        (2.52, 0.2, 1.2),
        (3.01, 0.22, 1),
        (4.1, 0.12, 0.6),
    ],
    "block": [(1, 1, 0.12), (2.42, 0.45, 0.07), (4.3, 0.2, 0.04)],
    "plank": [(1, 1, 0.24), (1.58, 0.5, 0.17), (2.83, 0.35, 0.1), (4.7, 0.2, 0.05)],
    "coin": [(1, 1, 0.8), (1.48, 0.6, 0.6), (2.09, 0.45, 0.4), (3.4, 0.25, 0.2)],
    "harp": [(n, np.sin(0.6 * n) / n**1.1, 2.4 / n**0.6) for n in range(1, 17)],
    "bass": [(n, np.sin(0.9 * n) / n**1.1, 3.4 / n**0.8) for n in range(1, 15)],
}
KNOCK = {"marimba": 0.2, "kalimba": 0.14, "musicbox": 0.05, "block": 0.5, "plank": 0.6, "harp": 0.05, "bass": 0.12}


def strike(instrument, note, force=0.8):
    """One note until it has faded. A softer stroke is also duller."""
    hertz = frequency(note)
    fade = (440 / hertz) ** 0.5
    tones = [(hertz * times, level, last * fade) for times, level, last in STRUCK[instrument] if hertz * times < 16000]
    time = clock(max(last for _, _, last in tones))
    sound = np.zeros(len(time))
    for index, (tone, level, last) in enumerate(tones):
        part = time[: samples(last)]
        sound[: len(part)] += (
            level * force ** (1 + 0.5 * min(index, 2)) * np.sin(2 * np.pi * tone * part) * np.exp(-6.9 * part / last)
        )
    if instrument in KNOCK:
        knock = random.normal(size=samples(0.03)) * np.exp(-clock(0.03) / 0.004)
        sound[: len(knock)] += filtered(knock, 300, 2500) * KNOCK[instrument] * force**2
    return eased(sound, 0.0015, 0.02)


def eased(sound, start, end):
    """Fades both ends, so that neither clicks."""
    begin, finish = min(samples(start), len(sound)), min(samples(end), len(sound))
    sound[:begin] *= np.linspace(0, 1, begin)
    sound[len(sound) - finish :] *= np.linspace(1, 0, finish)
    return sound


# ----------------------------------------------------------------------------------------------------------------------
# Blown: overtones, seconds to speak, breath, depth of the vibrato.

BLOWN = {
    "whistle": ([1, 0.28, 0.1, 0.04, 0.02], 0.045, 0.05, 0.005),
    "reed": ([1, 0.55, 0.5, 0.22, 0.25, 0.1, 0.1, 0.05], 0.12, 0.01, 0.0015),
}


def blow(instrument, note, seconds, force=0.8):
    """One held note; it ends a little after its time, as breath does."""
    overtones, speak, breath, depth = BLOWN[instrument]
    hertz = frequency(note)
    time = clock(seconds + 0.12)
    vibrato = depth * np.clip((time - 0.25) / 0.4, 0, 1) * np.sin(2 * np.pi * 5.1 * time)
    phase = 2 * np.pi * np.cumsum(hertz * (1 + vibrato - 0.012 * np.exp(-time / 0.02))) / RATE
    sound = sum(
        level * force ** (1 + 0.4 * n) * np.sin((n + 1) * phase) * np.clip(time / (speak * (1 + 0.3 * n)), 0, 1)
        for n, level in enumerate(overtones)
        if (n + 1) * hertz < 16000
    )
    air = filtered(random.normal(size=len(time)), hertz, 3 * hertz) * (0.5 + 1.5 * np.exp(-time / 0.04))
    return eased((sound + breath * force * air) / 1.3, speak, 0.13)


DAMPED = ("harp", "bass")


def note(instrument, pitch, seconds, force=0.8):
    """A note as written: breath and strings follow its length, wood and bells ring on."""
    if instrument in BLOWN:
        return blow(instrument, pitch, seconds * 0.94, force)
    sound = strike(instrument, pitch, force)
    if instrument in DAMPED:
        hold, fade = samples(max(seconds, 0.5)), samples(0.25)
        sound = sound[: hold + fade]
        sound[hold:] *= np.linspace(1, 0, fade)[: len(sound[hold:])]
    return sound


# ----------------------------------------------------------------------------------------------------------------------
# Paper, air and bodies


def arch(time, peak):
    """Rises to 1 at `peak` (a part of the whole) and falls to 0 at the end."""
    part = time / time[-1]
    return np.where(part < peak, np.sin(np.pi / 2 * part / peak), np.cos(np.pi / 2 * (part - peak) / (1 - peak))) ** 2


def swish(seconds, start, end, peak=0.5, width=0.9):
    """A sheet drawn through the air: noise whose colour glides between two frequencies."""
    time = clock(seconds)
    centre = np.log2(start) + np.log2(end / start) * time / seconds
    sound = np.zeros(len(time))
    for octave in np.arange(6.5, 14, 0.5):
        near = np.exp(-(((octave - centre) / width) ** 2))
        if near.max() > 0.01:
            sound += near * loudest(filtered(random.normal(size=len(time)), 2 ** (octave - 0.25), 2 ** (octave + 0.25)))
    return loudest(sound * arch(time, peak))


def rustle(seconds, grains, low=1500, high=7000, peak=0.3):
    """Paper that is touched, folded or crumpled: many tiny cracks, `grains` a second."""
    time = clock(seconds)
    cracks = np.zeros(len(time))
    places = random.randint(0, len(time), max(2, int(grains * seconds)))
    cracks[places] = random.normal(size=len(places)) * random.exponential(1, len(places))
    cracks = np.convolve(cracks, random.normal(size=60) * np.exp(-np.arange(60) / 12))[: len(time)]
    return loudest(filtered(loudest(cracks) + 0.06 * random.normal(size=len(time)), low, high) * arch(time, peak))


def flick(seconds=0.05, low=1200, high=6000):
    """The snap of one stiff sheet."""
    time = clock(seconds)
    return loudest(eased(filtered(random.normal(size=len(time)), low, high) * np.exp(-5 * time / seconds), 0.001, 0.01))


def thump(hertz=90, seconds=0.3, dull=500):
    """Something heavy comes down on a wooden table."""
    time = clock(seconds)
    body = np.sin(2 * np.pi * np.cumsum(hertz * (1 + 1.4 * np.exp(-time / 0.018))) / RATE) * np.exp(-6 * time / seconds)
    slap = filtered(random.normal(size=len(time)) * np.exp(-time / 0.012), 60, dull)
    return eased(loudest(body + 0.5 * loudest(slap)), 0.001, 0.02)


def slide(start, end, seconds, bend=1.0):
    """A whistle that glides from one note to another."""
    time = clock(seconds)
    way = (time / seconds) ** bend
    phase = 2 * np.pi * np.cumsum(frequency(start) * (frequency(end) / frequency(start)) ** way) / RATE
    air = filtered(random.normal(size=len(time)), 1000, 4000)
    return eased(np.sin(phase) + 0.2 * np.sin(2 * phase) + 0.04 * air, 0.03, 0.08)


# ----------------------------------------------------------------------------------------------------------------------
# Rooms


def echo(seconds):
    """How a small wooden room answers a clap: highs go first."""
    time = clock(seconds)
    answer = np.zeros(len(time))
    for low, high, last in ((80, 500, 1), (500, 2500, 0.75), (2500, 9000, 0.4)):
        answer += filtered(random.normal(size=len(time)), low, high) * np.exp(-6.9 * time / (seconds * last))
    answer *= np.clip(time / 0.012, 0, 1)
    return answer / np.sqrt(np.sum(answer**2))


def folded(signal, answer):
    """The signal as the room answers it. What rings on after the end is heard at the beginning, as a loop needs it."""
    return np.fft.irfft(np.fft.rfft(signal) * np.fft.rfft(answer, len(signal)), len(signal))
