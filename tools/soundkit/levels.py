"""How loud a sound is to the ear, and how to bring it there."""

import numpy as np

from .instruments import RATE, fast_size

SILENCE = -100


def decibels(power):
    return 10 * np.log10(power) if power > 1e-10 else SILENCE


def heard(signal):
    """The signal as the ear weighs it (K-weighting): less of the deep, a little more of the high."""
    size = fast_size(len(signal) + RATE // 10)
    s = 1j * np.fft.rfftfreq(size, 1 / RATE)
    shelf, deep = 1682.0, 38.1
    weight = (1.585 * s**2 + 1.781 * s * shelf + shelf**2) / (s**2 + 1.414 * s * shelf + shelf**2)
    weight *= s**2 / (s**2 + 2 * s * deep + deep**2)
    return np.fft.irfft(np.fft.rfft(signal, size) * weight, size)[: len(signal) + RATE // 10]


def loudness(channels, window=0.2):
    """Loudness of the loudest moment, in LUFS; a sound shorter than the window counts as quieter, as to the ear."""
    return decibels(max(powers(channels, window)))


def average_loudness(channels):
    """Loudness of a whole piece, pauses left out, in LUFS."""
    blocks = powers(channels, 0.4)
    loud = blocks[blocks > 1e-7]
    return decibels(np.mean(loud[loud > 0.1 * np.mean(loud)]))


def powers(channels, window):
    """Power in each window, a quarter of it apart, as LUFS count it."""
    size = int(window * RATE)
    total = sum(np.cumsum(np.pad(heard(channel) ** 2, size)) for channel in np.atleast_2d(channels))
    return (total[size:] - total[:-size])[:: size // 4] / size * 10**-0.0691


def bent(signal, knee=0.5, top=0.8):
    """Leaves all below the knee as it is and bends peaks over, so that none goes above the top."""
    over = np.maximum(np.abs(signal) - knee, 0)
    return np.sign(signal) * (np.minimum(np.abs(signal), knee) + (top - knee) * np.tanh(over / (top - knee)))


def brought_to(target, signal, measure):
    """The signal at a loudness; bending peaks costs some, hence the rounds."""
    for _ in range(3):
        signal = bent(signal * 10 ** ((target - measure(signal)) / 20))
    return signal
