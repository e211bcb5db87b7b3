"""The sound effects and jingles, one recipe each.

All that has a pitch takes it from C D E G A, so that sounds which meet agree with each other and with the music.
"""

from functools import partial, wraps

import numpy as np
from numpy import random

from . import instruments
from .instruments import RATE, eased, echo, fast_size, filtered, folded, samples
from .levels import brought_to, heard, loudness
from .score import read

# Loudness
TAP, SOFT, PLAIN, STRONG = -28, -24, -21, -18
# Share of the room
DRY, NEAR, ROOM, HALL = 0, 0.12, 0.25, 0.4


def layer(make):
    """What a recipe calls is only noted down, with its time and level, and made when the recipe's turn comes."""

    @wraps(make)
    def noted(*args, at=0, level=1, **named):
        return at, level, partial(make, *args, **named)

    return noted


strike, swish, rustle, flick, thump, slide = map(
    layer,
    (
        instruments.strike,
        instruments.swish,
        instruments.rustle,
        instruments.flick,
        instruments.thump,
        instruments.slide,
    ),
)


def together(parts):
    """Sums (seconds, sound) pairs."""
    parts = [(samples(at), sound) for at, sound in parts]
    total = np.zeros(max(start + len(sound) for start, sound in parts))
    for start, sound in parts:
        total[start : start + len(sound)] += sound
    return total


@layer
def phrase(instrument, text, step, force=0.8):
    """Written notes, each word lasting `step` seconds."""
    parts = []
    for start, length, word in read(text, step * len(text.split())):
        for note in word.split("+"):
            parts.append((start, instruments.note(instrument, note, length, force)))
    return together(parts)


@layer
def scatter(instrument, notes, count, seconds, force=0.7):
    """Loose hits, as of things that fall or tumble: roughly even in time, any of the notes, never one twice running."""
    notes, parts, last = notes.split(), [], None
    for index in range(count):
        last = random.choice([note for note in notes if note != last])
        at = seconds * (index + random.uniform(0, 0.7)) / count
        parts.append((at, instruments.strike(instrument, last, force) * random.uniform(0.5, 1)))
    return together(parts)


@layer
def flutter(count, seconds, low, high, slower=1.0):
    """Many sheets one after another: a riffled deck, a page turned, wings. `slower` above 1 lets them come to rest."""
    times = seconds * (np.arange(count) / count) ** slower
    return together([(at, instruments.flick(0.035, low, high) * random.uniform(0.6, 1)) for at in times])


@layer
def backwards(recipe, seconds):
    return eased(made(recipe)[: samples(seconds)], 0, 0.3)[::-1]


def made(layers):
    return together([(at, level * make()) for at, level, make in layers])


def play(name):
    """One effect, ready to be stored."""
    target, share, *layers = EFFECTS[name]
    sound = made(layers)
    if share:
        answer = echo(0.5 + 2 * share)
        sound = np.pad(sound, (0, fast_size(len(sound) + len(answer)) - len(sound)))
        sound += folded(sound, answer) * share
    return brought_to(target, ended(filtered(sound, 40)), loudness)


def ended(sound):
    """Fades out once nearly all has been heard, since a sound keeps its place among the few until it is over."""
    so_far = np.cumsum(heard(sound)[: len(sound)] ** 2)
    end = np.searchsorted(so_far, 0.998 * so_far[-1])
    fade = min(samples(0.45), end // 3)
    # The moment of silence before it keeps what the encoder smears from clicking.
    return np.pad(eased(sound[: end + fade], 0.0005, fade / RATE), (samples(0.004), 0))


# Parts that several recipes share
STAMP = [thump(120, 0.16, 900), flick(0.05, 700, 4000, level=0.5)]
BOX_LANDS = (STRONG, NEAR, thump(75, 0.4, 500), strike("plank", "G3", level=0.5), rustle(0.25, 500, at=0.03, level=0.2))
VANISH = [
    swish(0.9, 700, 5000, 0.35, level=0.6),
    phrase("musicbox", "C5 E5 G5 C6 E6 G6", 0.11, 0.5, at=0.05, level=0.5),
]

EFFECTS = {
    # --- The interface
    "sfxTap": (TAP, DRY, strike("block", "G5", 0.6), flick(0.02, 1500, 7000, level=0.3)),
    "sfxTapLow": (TAP, DRY, strike("block", "D5", 0.6), flick(0.025, 900, 5000, level=0.4)),
    "sfxToggle": (TAP, DRY, strike("block", "E5", 0.5), strike("block", "A5", 0.7, at=0.045)),
    "sfxSwoosh": (SOFT, DRY, swish(0.3, 900, 3800, 0.45)),
    "sfxToastSound": (SOFT, NEAR, swish(0.35, 500, 2400, 0.7, level=0.5), phrase("kalimba", "G5 D6", 0.1, at=0.22)),
    "sfxTutorialBox": (SOFT, NEAR, flutter(5, 0.2, 900, 5000, level=0.5), phrase("marimba", "C5 G5", 0.09, at=0.16)),
    "sfxChatMessage": (SOFT, NEAR, flick(0.03, 1500, 6000, level=0.3), phrase("kalimba", "A5 E5_A5", 0.11)),
    "sfxSendMail": (
        SOFT,
        NEAR,
        rustle(0.16, 900, level=0.6),
        flutter(7, 0.55, 700, 3500, 0.8, at=0.14, level=0.6),
        swish(0.6, 800, 4500, 0.4, at=0.15, level=0.4),
        slide("G5", "E6", 0.22, at=0.42, level=0.22),
    ),
    "sfxLoadingDone": (
        PLAIN,
        ROOM,
        flutter(4, 0.16, 800, 4000, level=0.3),
        phrase("harp", "C4 G4 C5 E5", 0.05, 0.7, at=0.05),
        strike("bell", "G5", 0.5, at=0.28, level=0.4),
    ),
    "sfxStarLoading": (
        SOFT,
        NEAR,
        swish(0.95, 500, 1800, 0.55, level=0.4),
        phrase("block", "C5 . D5 E5 G5 A5 C6 A5 G5 E5 . D5", 0.07, 0.6, at=0.06),
    ),
    "sfxCheckmarkSoundEffect": (PLAIN, NEAR, flick(0.06, 2000, 8000, level=0.3), phrase("marimba", "E5 C6", 0.09)),
    # --- Tiles
    "sfxTilePickup": (TAP, DRY, strike("block", "E5", 0.7), flick(0.05, 2500, 9000, at=0.012, level=0.35)),
    "sfxPutBackTileSound": (TAP, DRY, strike("plank", "A4", 0.6), strike("block", "C5", 0.5, at=0.035, level=0.6)),
    "sfxTilePlayThud": (SOFT, DRY, strike("plank", "E4", 0.9), thump(130, 0.14, 900, level=0.7)),
    "sfxTileShuffle": (SOFT, DRY, scatter("plank", "A4 C5 D5 E5 G5", 9, 0.42), rustle(0.5, 700, level=0.35)),
    "sfxTrashTile": (
        SOFT,
        NEAR,
        rustle(0.42, 380, 900, 6000, 0.4),
        strike("plank", "C4", 0.7, at=0.44, level=0.8),
        strike("plank", "A3", 0.5, at=0.53, level=0.5),
    ),
    "sfxFiftyPointTileSmash": (
        STRONG,
        NEAR,
        thump(68, 0.5, 1200),
        strike("plank", "C4", 1, level=0.8),
        rustle(0.45, 900, 500, 5000, 0.05, level=0.5),
        strike("bell", "G5", 0.5, at=0.01, level=0.2),
    ),
    # --- Cards and books
    "sfxViewSpell": (
        SOFT,
        NEAR,
        swish(0.3, 700, 3500, 0.3, level=0.5),
        flick(0.05, 1500, 7000, at=0.1, level=0.5),
        phrase("harp", "D5 G5 A5 D6", 0.045, 0.7, at=0.08),
    ),
    "sfxMinimizeSpell": (
        SOFT,
        DRY,
        swish(0.24, 3000, 700, 0.3, level=0.5),
        phrase("harp", "A5 D5", 0.06, 0.5, at=0.02),
        flick(0.06, 500, 3000, at=0.2, level=0.7),
    ),
    "sfxSpellInspect": (
        PLAIN,
        ROOM,
        phrase("musicbox", "E6 A6 D7 . G6", 0.07, 0.6),
        rustle(0.3, 500, 5000, 12000, level=0.15),
    ),
    "sfxPlayerSpellPlayed": (
        PLAIN,
        HALL,
        swish(0.7, 400, 5000, 0.6, level=0.45),
        phrase("harp", "C4 E4 G4 A4 C5 E5 G5 A5", 0.055),
        strike("bell", "C6", 0.7, at=0.46, level=0.5),
        strike("bell", "E6", 0.5, at=0.5, level=0.35),
    ),
    "sfxOpponentSpellPlayed": (
        PLAIN,
        HALL,
        swish(0.8, 3500, 350, 0.4, level=0.5),
        phrase("harp", "E5 D5 C5 A4 G4 E4 D4 A3", 0.06),
        strike("tower", "A4", 0.7, at=0.5, level=0.35),
    ),
    "sfxFavouriteSpells": (SOFT, NEAR, phrase("kalimba", "E5+A4 . A5+C5", 0.085), thump(95, 0.15, 300, level=0.4)),
    "sfxSpellDustAllocation": (
        SOFT,
        NEAR,
        scatter("musicbox", "E6 G6 A6 C7 D7", 4, 0.11, 0.5),
        rustle(0.15, 900, 5000, 12000, level=0.3),
    ),
    "sfxCardPileUp": (SOFT, DRY, swish(0.16, 1200, 3500, 0.7, level=0.4), flick(0.05, 1000, 5000, at=0.13)),
    "sfxCardSlam": (
        PLAIN,
        DRY,
        flick(0.08, 600, 5000),
        thump(110, 0.22, 900, at=0.004, level=0.9),
        strike("plank", "D4", level=0.4),
    ),
    "sfxCardMeet": (
        SOFT,
        ROOM,
        flutter(22, 0.55, 1200, 5500, 0.8),
        swish(0.9, 500, 2800, 0.7, level=0.35),
        phrase("harp", "G4 C5 D5 G5", 0.1, 0.6, at=0.5, level=0.8),
    ),
    "sfxCardDisperse": (SOFT, DRY, flutter(9, 0.36, 1500, 7000, 1.5), swish(0.5, 3000, 900, 0.25, level=0.5)),
    "sfxBookSlam": (
        STRONG,
        NEAR,
        thump(82, 0.34, 700),
        flick(0.12, 300, 2500, level=0.8),
        flutter(5, 0.25, 700, 3500, 1.4, at=0.08, level=0.3),
    ),
    "sfxPuzzlePieceSlam": (
        PLAIN,
        NEAR,
        strike("block", "C5", 0.9),
        strike("plank", "G4", 0.9, at=0.03),
        strike("kalimba", "G5", 0.5, at=0.05, level=0.4),
    ),
    # --- Counters fill up
    "sfxCoinAllocation": (SOFT, NEAR, phrase("coin", "E6 A6", 0.065), rustle(0.05, 900, 4000, 12000, level=0.1)),
    "sfxRuneAllocation": (
        SOFT,
        NEAR,
        swish(0.3, 600, 2600, 0.6, level=0.45),
        phrase("marimba", "A4 E5", 0.07, at=0.02),
    ),
    "sfxRuneSlam": (
        PLAIN,
        NEAR,
        strike("plank", "E4", 1),
        thump(100, 0.2, 800, level=0.7),
        strike("bell", "E5", 0.5, level=0.4),
    ),
    "sfxTournyPointAllocation": (
        PLAIN,
        ROOM,
        strike("plank", "G4", 0.7, level=0.5),
        phrase("bell", "G5 C6", 0.08, 0.6),
    ),
    "sfxClubPointMiddle": (
        SOFT,
        NEAR,
        phrase("marimba", "G4 D5 G5", 0.06),
        swish(0.4, 700, 3500, 0.5, at=0.08, level=0.4),
    ),
    "sfxPointsScored": (
        PLAIN,
        NEAR,
        phrase("block", "G4 A4 C5 D5 E5 G5 A5 C6", 0.05, 0.6, level=0.6),
        phrase("marimba", "C5 . D5 . E5 . G5 . C6", 0.05, at=0),
    ),
    "sfxPlayerTrophy": (SOFT, NEAR, phrase("bell", "C6 E6", 0.05, 0.6), strike("plank", "C5", 0.6, level=0.4)),
    "sfxOpponentTrophy": (SOFT, NEAR, phrase("marimba", "D5 A4", 0.06, 0.8), strike("plank", "D4", 0.6, level=0.4)),
    "sfxBurst": (
        PLAIN,
        NEAR,
        thump(170, 0.12, 2500),
        rustle(0.35, 1200, 900, 8000, 0.05, level=0.6),
        scatter("block", "C5 E5 G5 A5", 6, 0.3, level=0.35),
    ),
    "sfxInspireCredits": (
        PLAIN,
        ROOM,
        phrase("coin", "A6 E6 D6", 0.055, level=0.5),
        phrase("kalimba", "C5 G5 E6", 0.1, at=0.2),
    ),
    # --- Words that deserve praise, from good to splendid
    "sfxAdvancedWord": (
        PLAIN,
        ROOM,
        phrase("marimba", "C5 E5 G5 C6 - E6", 0.1),
        phrase("kalimba", ". . . . C5+G5", 0.1, level=0.6),
        rustle(0.7, 300, 4000, 11000, 0.3, at=0.4, level=0.12),
    ),
    "sfxSuperiorWord": (
        STRONG,
        ROOM,
        phrase("marimba", "G4_C5 E5_G5 C6 D6 E6 - G6", 0.16),
        phrase("bell", ". . C5+E5 . C5+G5 . C6+E6", 0.16, 0.7, level=0.4),
        phrase("bass", "C3 . F3 G3 C3 - - - - -", 0.16, level=0.6),
        rustle(1, 400, 4000, 11000, 0.2, at=0.9, level=0.12),
    ),
    "sfxhundredpointword": (
        STRONG,
        HALL,
        phrase("marimba", "C5_E5 G5_C6 D5_F5 A5_D6 E5_G5 C6_E6 G6 - G6+C6", 0.2),
        phrase("bell", "C5 . D5 . E5 . G5+C6 - E6+G6", 0.2, 0.8, level=0.45),
        phrase("whistle", ". . . . . . G5 - C6 - - -", 0.2, 0.7, level=0.3),
        phrase("bass", "C3 . D3 . E3 . G3 . C3 - - - - - -", 0.2, level=0.6),
        thump(70, 0.5, at=1.6, level=0.7),
        scatter("musicbox", "C6 E6 G6 A6 C7", 14, 1.3, 0.5, at=1.7, level=0.25),
    ),
    "sfxFiveLetterBonus": (
        PLAIN,
        ROOM,
        phrase("kalimba", "C5 D5 E5 G5 C6", 0.08),
        strike("bell", "C6", 0.6, at=0.32, level=0.4),
    ),
    "sfxFirstClubWordBonus": (
        PLAIN,
        ROOM,
        flick(0.08, 700, 5000, level=0.4),
        phrase("marimba", "G5 E5 C6", 0.085),
        strike("bell", "G6", 0.5, at=0.17, level=0.25),
    ),
    "sfxVictoryBonus": (
        PLAIN,
        ROOM,
        phrase("marimba", "E5 G5 A5 C6", 0.1),
        phrase("bell", ". . . C5+E5+C6", 0.1, 0.7, level=0.5),
        phrase("whistle", ". . . E6 - D6 E6 - -", 0.1, 0.6, level=0.3),
    ),
    "sfxFirework": (
        PLAIN,
        ROOM,
        slide("C6", "C7", 0.18, 0.7, level=0.18),
        thump(95, 0.3, 2500, at=0.2),
        rustle(0.9, 260, 2500, 10000, 0.08, at=0.22, level=0.5),
        scatter("musicbox", "G6 A6 C7 D7 E7", 9, 0.7, 0.4, at=0.28, level=0.16),
    ),
    # --- Club
    "sfxClubTileClick": (TAP, DRY, strike("block", "A4", 0.8), strike("block", "D5", 0.6, at=0.03, level=0.6)),
    "sfxClubTileBuzzer": (
        PLAIN,
        DRY,
        scatter("plank", "C4 D4", 8, 0.13, 0.8),
        scatter("plank", "A3 G3", 9, 0.17, 0.8, at=0.2),
    ),
    "sfxClubWordPlay": (PLAIN, NEAR, swish(0.35, 600, 2800, 0.6, level=0.35), phrase("kalimba", "D5+A4 G5+D5", 0.11)),
    "sfxGiftClubTile": (
        PLAIN,
        ROOM,
        rustle(0.35, 500, 1200, 7000, 0.5, level=0.5),
        strike("block", "G5", 0.7, at=0.32, level=0.5),
        phrase("musicbox", "D6 G6 A6", 0.08, 0.6, at=0.36, level=0.7),
    ),
    # --- Gifts and finds
    "sfxGiftboxThudNoise": BOX_LANDS,
    # The same sound: some file systems cannot keep the two names apart.
    "sfxgiftboxThudNoise": BOX_LANDS,
    "sfxGiftboxWiggle": (
        SOFT,
        NEAR,
        scatter("plank", "D4 G4 A4", 6, 0.24, 0.7),
        rustle(0.3, 900, 900, 5000, level=0.5),
    ),
    "sfxgiftBoxOpen": (
        PLAIN,
        HALL,
        strike("plank", "C5", 0.9, level=0.7),
        rustle(0.3, 900, 1000, 7000, 0.1, level=0.5),
        swish(0.8, 600, 6000, 0.4, level=0.35),
        phrase("harp", "C5 D5 E5 G5 A5 C6 D6 E6 G6", 0.05, 0.6, at=0.08),
        strike("bell", "C6", 0.6, at=0.52, level=0.4),
    ),
    "sfxItemRecievedSlam": (PLAIN, NEAR, *STAMP, strike("kalimba", "C5", 0.7, at=0.02, level=0.5)),
    "sfxFoundPPorCT": (
        PLAIN,
        ROOM,
        phrase("kalimba", "A4 D5 E5 A5 D6 E6", 0.075),
        swish(0.9, 500, 3500, 0.6, level=0.3),
    ),
    "sfxMissionComplete": (
        PLAIN,
        ROOM,
        *STAMP,
        phrase("marimba", "G4 C5 E5 G5 - E5 G5", 0.1, at=0.12),
        phrase("bell", "C5+E5 - - - - - G5+C6", 0.1, 0.6, at=0.12, level=0.35),
    ),
    "sfxAchievementUnlocked": (
        PLAIN,
        ROOM,
        strike("block", "C6", 0.8, level=0.5),
        phrase("bell", "D5+A5 . G5+D6", 0.11, 0.7, at=0.05),
    ),
    "lock": (
        PLAIN,
        NEAR,
        strike("block", "G4", 0.9),
        strike("coin", "D5", 0.8, at=0.012, level=0.25),
        strike("plank", "D4", 0.9, at=0.075),
    ),
    # --- Before and after a match
    "sfxPlayerPopIn": (
        PLAIN,
        NEAR,
        slide("G4", "G5", 0.09, level=0.7),
        flick(0.05, 900, 6000, at=0.07, level=0.5),
        strike("marimba", "C5", at=0.08),
    ),
    "sfxAvatarSlam": (
        STRONG,
        NEAR,
        thump(105, 0.28, 1000),
        flick(0.07, 500, 4000, level=0.6),
        strike("plank", "A3", level=0.5),
    ),
    "sfxAvatarScoreboardSwoosh": (
        SOFT,
        NEAR,
        swish(0.75, 350, 1900, 0.35),
        swish(0.4, 1800, 700, 0.3, at=0.5, level=0.4),
    ),
    "sfxTrophyPregamePopup": (
        PLAIN,
        ROOM,
        phrase("marimba", "D4 A4 D5", 0.09),
        phrase("bell", ". . A5", 0.09, 0.6, level=0.4),
    ),
    "sfxOutofTimeDing": (PLAIN, NEAR, strike("bell", "A5", 0.8), strike("block", "A5", 0.8, level=0.4)),
    "sfxSurrender": (SOFT, NEAR, phrase("marimba", "E4 D4 - A3", 0.13, 0.8), slide("E5", "A4", 0.42, 1.6, level=0.14)),
    "sfxEndGameLadderSequenceStart": (
        SOFT,
        NEAR,
        swish(0.9, 400, 2600, 0.65, level=0.6),
        phrase("plank", "C4 D4 E4 G4 A4 C5", 0.11, 0.7, at=0.1),
    ),
    "sfxEndGameLadderSequenceScoreCount": (
        SOFT,
        NEAR,
        phrase("block", "C5 D5 E5 G5 " * 2 + "D5 E5 G5 A5 " * 2 + "E5 G5 A5 C6", 0.052, 0.6),
    ),
    "sfxEndGameLadderSequenceSlam": (
        STRONG,
        NEAR,
        strike("plank", "G3", 1),
        thump(88, 0.3, 900),
        phrase("marimba", "C4+G4 C5", 0.07, at=0.01, level=0.5),
    ),
    "sfxEndGameTournamentRank": (
        PLAIN,
        ROOM,
        phrase("harp", "G3 C4 D4 G4 A4 C5 D5 G5", 0.09, 0.7),
        phrase("reed", "C4+G4 - - -", 0.25, 0.5, level=0.15),
    ),
    "sfxTournyStatsAppearing": (SOFT, NEAR, *STAMP, strike("musicbox", "G5", 0.5, at=0.03, level=0.3)),
    "sfxTournyTrophyEntrance": (
        PLAIN,
        ROOM,
        swish(0.6, 400, 3000, 0.8, level=0.3),
        phrase("marimba", "C4+G4 . C4+G4_C4+G4 D4+A4 - E4+C5", 0.15, at=0.3),
        phrase("whistle", "G5 - G5 A5 - C6 - -", 0.15, 0.6, at=0.3, level=0.3),
        strike("bell", "C5", 0.7, at=1.05, level=0.5),
    ),
    "sfxFrameVanish": (SOFT, ROOM, *VANISH),
    "sfxFrameReverse": (SOFT, NEAR, backwards(VANISH, 1)),
    # The old song "Good morning to all" (Patty and Mildred Hill, 1893), which belongs to everyone.
    "sfxHappyBirthday": (
        STRONG,
        ROOM,
        phrase("whistle", "G5_-_G5 A5 G5 C6 B5 -  G5_-_G5 A5 G5 D6 C6 - -", 0.38, 0.8, level=0.6),
        phrase("harp", ". C4 E4+G4 E4+G4 G3 F4+B4 F4+B4 G3 F4+B4 F4+B4 C4 E4+G4 C4+E4+G4+C5", 0.38, 0.7, level=0.7),
        phrase("musicbox", ". . . . . . . . . . C6_E6 G6_E6 C7", 0.38, 0.5, level=0.4),
    ),
    # --- Jingles
    "stingWin": (
        STRONG,
        HALL,
        phrase("marimba", "G4+E4 -_C5 D5+G4 E5+C5 -_G5 E5+C5 G5+E5 - C6+G5", 0.17),
        phrase("whistle", "G5 -_C6 D6 E6 -_G6 E6 G6 - G6 - - - -", 0.17, 0.7, level=0.35),
        phrase("bell", "C5 . . C5+E5 . . F5+A5 G5+D6 C5+G5+C6 - - E6 - G6", 0.17, 0.7, level=0.35),
        phrase("bass", "C3 - G3 A3 - E3 F3 G3 C3 - - - - - -", 0.17, level=0.7),
        thump(72, 0.4, at=1.36, level=0.5),
    ),
    "stingLose": (
        PLAIN,
        HALL,
        phrase("kalimba", "E5 - D5 C5 - A4 - G4 - - E4", 0.2),
        phrase("reed", "A3+E4 - - F3+C4 - - G3+D4 - C4+G4 - - - -", 0.2, 0.5, level=0.12),
        phrase("bass", "A2 - - F3 - - G3 - C3 - - - -", 0.2, 0.7, level=0.6),
    ),
    "stingDraw": (
        PLAIN,
        HALL,
        phrase("marimba", "C5 G5 - . C5 G5 - . D5+G5", 0.14),
        phrase("kalimba", ". . G4 C5 . . G4 C5 . G4+C5", 0.14, level=0.7),
        phrase("bass", "C3 - - - F3 - - - G3 - - - - -", 0.14, 0.7, level=0.6),
    ),
    "stingFinalRound": (
        STRONG,
        HALL,
        phrase("tower", "D4 - - - - D4", 0.16, level=0.6),
        phrase("plank", "D4_D4 A4 D4_D4 A4 D4_D4 A4_A4 D5", 0.16),
        phrase("marimba", "D4 - A4 - D5 - A5+D5", 0.16, level=0.7),
        phrase("bass", "D3 - - - - - D3 - - - - -", 0.16, level=0.6),
    ),
    "stingSwitchingTurns": (
        PLAIN,
        ROOM,
        flutter(6, 0.25, 700, 4000, 0.8, level=0.5),
        phrase("kalimba", "D5 A5 - G5", 0.13, at=0.2),
        strike("marimba", "D4", at=0.2, level=0.5),
    ),
    "stingOpponentSurrender": (
        PLAIN,
        ROOM,
        slide("E6", "G5", 0.55, 1.4, level=0.35),
        swish(0.6, 2500, 500, 0.4, level=0.25),
        phrase("marimba", "C5+E5 . C5+E5_D5+G5 - E5+C6", 0.16, at=0.62),
    ),
    "stingOutOfTime": (
        PLAIN,
        ROOM,
        phrase("block", "A5 E5 A5 E5", 0.16, 0.9),
        phrase("bell", "A5_A5 A5_A5 - E5", 0.16, 0.8, at=0.64, level=0.5),
        phrase("marimba", "D4 - - A3", 0.16, at=0.64),
    ),
    "stingRankUp": (
        STRONG,
        HALL,
        phrase("plank", "D4 D4 D4 E4 E4 G4 G4 A4", 0.055, 0.8, level=0.6),
        phrase("harp", "C4 D4 E4 G4 A4 C5 D5 E5 G5 A5 C6 D6", 0.045, at=0.25),
        thump(75, 0.4, at=0.8, level=0.6),
        phrase("bell", "C5+E6 D6 C6 G5+E5 E6 D6 C6 G6+C5", 0.17, 0.8, at=0.8, level=0.5),
        phrase("bass", "C3 - - G3 - - - C3 - - - -", 0.17, at=0.8, level=0.6),
    ),
}
