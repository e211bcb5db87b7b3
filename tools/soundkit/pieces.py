"""The music as it is written; score.py tells how to read it.

A piece is a row of sections. Each names its chords, bar by bar, and what the players of music.py play over them; a
part that is shorter than its section starts again. All keys lie near C major, the key of the effects.
"""

# --- The post arrives: a bird's call (fourth up, then steps) over quiet hills. The winner's jingle answers it. --------

CALL = """
    G5 -_C6 D6 E6 | C6 - A5 - | A5 -_C6 D6 F6 | D6 - - . |
    G5 -_C6 D6 E6 | G6 - E6 D6 | C6 -_D6 C6 A5 | C6 - B5 -"""
CALL_HOME = """
    G5 -_C6 D6 E6 | G6 - E6 C6 | A5 -_C6 D6 C6 | D6 - C6 Ab5 |
    G5 -_C6 D6 E6 | C6 -_D6 C6 A5 | A5 C6 B5 D6 | C6 - - ."""
WAVES = "0_2 3_4 5_4 3_2"

WELCOME = [
    {
        "chords": "C | Am7 | F | G | C | Em7 | F | Gsus G",
        "box": CALL,
        "ripple": WAVES,
        "bass": "b - - f",
    },
    {
        "chords": "C | Am7 | F | Fm6 | C/G | Am7 | Dm7 G7 | C",
        "whistle": CALL_HOME,
        "box": ". . . . | . . . G6_E6 | . . . . | . . . D6_F6 | . . . . | . . . E6_C6 | . . . . | . E6 G6 C7",
        "ripple": WAVES,
        "reed": "c - - -",
        "bass": "b - - f",
        "brush": ". o . o",
    },
    {
        "chords": "Am | Em | F | C | Dm7 | Am/C | F | G",
        "whistle": """
            E5 - A5 B5 | B5 - G5 - | A5 -_B5 C6 A5 | G5 - E5 - |
            F5 -_G5 A5 D6 | C6 - A5 - | C6 -_A5 G5 F5 | G5 A5 B5 D6""",
        "harp": "0 2 3 2",
        "reed": "c - - -",
        "bass": "b - f -",
        "brush": ". o . o",
    },
    {
        "chords": "C | Am7 | F | Fm6 | C/G | Am7 | Dm7 G7 | C",
        "whistle": CALL_HOME,
        "second": """
            E5 - - - | E5 - - G5 | F5 - - A5 | Ab5 - - F5 |
            E5 - - G5 | A5 - - E5 | F5 - D5 F5 | E5 - - .""",
        "box": """
            . . G6_E6 C6 | . . E6_C6 G6 | . . F6_C6 A6 | . . F6_D6 C6 |
            . . G6_E6 C6 | . . E6_C6 G6 | . . F6_D6 B5 | . E6 G6 C7""",
        "ripple": WAVES,
        "harp": "c . c .",
        "reed": "c - - -",
        "bass": "b - f b",
        "brush": ". x . x",
    },
]

# --- Evening in the village: a waltz, the lamps are being lit ---------------------------------------------------------

WALTZ = "F | F | Dm | Dm | Bb | C7 | F | C7 | F | A7 | Dm | F7 | Bb | Bbm | C7 | F"

EVENING = [
    {
        "chords": WALTZ,
        "whistle": """
            C5 F5 A5 | G5 - F5 | A5 - F5 | D5 - - | D5 F5 Bb5 | A5 - G5 | A5 - - | G5 - . |
            C5 F5 A5 | C#6 - A5 | D6 - C6 | A5 - F5 | D6 C6 Bb5 | Db6 - Bb5 | A5 - G5 | F5 - .""",
        "harp": ". c c",
        "bass": "b - . | f - .",
        "brush": ". o o",
    },
    {
        "chords": "Bb | C | Am | Dm | Gm | C7 | F | F | Bb | C | A7 | Dm | G7 | G7 | C7 | C7",
        "box": """
            F5 Bb5_C6 D6 | E6 D6_C6 G5 | C6 - A5 | F5 A5 D6 | D6 C6_Bb5 G5 | C6 Bb5_A5 G5 | A5 - C6 | F5 - . |
            F5 Bb5_C6 D6 | E6 - G6 | G6 E6 C#6 | F6 - D6 | F6 D6 B5 | D6 B5 G5 | C6 - - | C6 Bb5 G5""",
        "second": """
            D5 - - | E5 - - | E5 - - | D5 - - | G5 - - | E5 - - | F5 - - | F5 - . |
            D5 - F5 | G5 - E5 | E5 - - | F5 - A5 | G5 - - | F5 - - | G5 - F5 | E5 - .""",
        "ripple": "0_1 2_3 2_1",
        "bass": "b - - | b - f",
        "reed": "c - -",
    },
    {
        "chords": WALTZ,
        "kalimba": """
            C5 F5_G5 A5 | C6 A5_G5 F5 | A5 - F5 | D5 E5_F5 A5 | D5_F5 Bb5 D6 | C6 Bb5_A5 G5 | A5 - C6 | Bb5 - G5 |
            C5 F5_G5 A5 | C#6 E6_C#6 A5 | D6 - F6 | Eb6 - C6 | D6 C6_D6 Bb5 | Db6 - Bb5 | A5 - G5 | F5 - .""",
        "whistle": """
            F5 - - | C5 - - | D5 - - | F5 - - | F5 - - | E5 - - | F5 - - | E5 - - |
            F5 - - | E5 - - | F5 - - | Eb5 - - | D5 - - | Db5 - - | C5 - E5 | F5 - .""",
        "box": ". . . | . . . | . . F6_D6 | A6 - . | . . . | . . . | . . A6_G6 | C6 - .",
        "harp": ". c c",
        "reed": "c - -",
        "bass": "b - . | f - .",
        "brush": ". o o",
    },
]

# --- Thinking: a match. Little melody, a steady hand, a clock in the corner -------------------------------------------

STEADY = {"woods": "0 . 2 1 . 3 2 .", "bass": "b - - f - - b -", "clock": "o . x ."}

THINKING = [
    {
        "chords": "Dm7 | G/D | Dm7 | G/D | Fmaj7 | Em7 | Am7 | Dm7",
        "kalimba": """
            . . A5 C6 | - B5 G5 - | A5 - - . | . . . . | . . A5 C6 | - B5 G5 - | E5 - G5 A5 | - - - .""",
        **STEADY,
    },
    {
        "chords": "Dm7 | G/D | Dm7 | G/D | Fmaj7 | Em7 | Am7 | Dm7",
        "kalimba": """
            . . D6 C6 | - B5 D6 - | A5 - - . | . G5 A5 B5 | C6 - A5 - | B5 - G5 - | A5 - C6 E6 | D6 - - .""",
        "reed": "c - - -",
        "shaker": "o o x o o o x o",
        **STEADY,
    },
    {
        "chords": "Bbmaj7 | C | Dm7 | Am7 | Bbmaj7 | C | F | Am7",
        "box": "F5 - A5 - | G5 - E5 - | F5 - - A5 | C6 - - - | D6 - C6 A5 | G5 - C6 - | A5 - - . | E5 - G5 -",
        "harp": "0_2 3_2 4_3 2_1",
        "reed": "c - - -",
        "bass": "b - - f",
        "shaker": ". . x . . . x .",
    },
    {
        "chords": "Dm7 | G/D | Dm7 | G/D | Fmaj7 | Em7 | Am7 | Dm7",
        "whistle": "D5 - - - | G5 - - - | F5 - - - | D5 - - . | C5 - - - | E5 - - - | G5 - E5 - | D5 - - .",
        "kalimba": """
            . . A5 C6 | - B5 G5 - | A5 - - . | . . B5_D6 G6 | . . A5 C6 | - B5 G5 - | E5 - G5 A5 | - - - .""",
        "shaker": "o o x o o o x o",
        **STEADY,
    },
]

# --- Lamplight: another match, later at night, swaying in six ---------------------------------------------------------

LAMPLIGHT = [
    {
        "chords": "Am | F | C | G | Am | F | Dm | Em7",
        "kalimba": """
            E5 - - A5 - B5 | C6 - - A5 - - | G5 - - E5 - G5 | D5 - - - - . |
            E5 - - A5 - B5 | C6 - - D6 - C6 | A5 - - F5 - A5 | B5 - - G5 - -""",
        "harp": "0 1 2 3 2 1",
        "bass": "b - - - - f",
    },
    {
        "chords": "Am | F | C | G | F | Em | Dm7 | Am",
        "box": """
            E5 - A5 C6 - B5 | A5 - - F5 - - | G5 - C6 E6 - D6 | B5 - - - - . |
            C6 - A5 C6 - D6 | E6 - - B5 - - | C6 - - A5 - F5 | A5 - - - - .""",
        "harp": "0 1 2 3 2 1",
        "reed": "c - - - - -",
        "bass": "b - - f - -",
        "shaker": ". . o x . o",
    },
    {
        "chords": "F | G | Em | Am | F | G | C | C",
        "whistle": """
            A5 - - - - C6 | B5 - - - - D6 | G5 - - - - B5 | A5 - - - - . |
            A5 - - - - C6 | D6 - - - - B5 | C6 - - - - - | - - . . . .""",
        "ripple": "0 2 3 4 3 2",
        "woods": "0 . . 2 . .",
        "reed": "c - - - - -",
        "bass": "b - - f - -",
        "shaker": ". . o x . o",
    },
    {
        "chords": "Dm | Am | Dm | Am | F | G | Em | E7",
        "box": """
            F5 - A5 D6 - - | E5 - A5 C6 - - | F5 - A5 D6 - - | E6 - C6 A5 - - |
            C6 - A5 F5 - - | D6 - B5 G5 - - | B5 - G5 E5 - - | G#5 - B5 D6 - -""",
        "harp": "c - - c - -",
        "bass": "b - - - - -",
    },
    {
        "chords": "Am | F | C | G | F | Em | Dm7 | Am",
        "kalimba": """
            E5 - - A5 - B5 | C6 - - A5 - - | G5 - C6 E6 - D6 | B5 - - - - . |
            C6 - A5 C6 - D6 | E6 - - B5 - - | C6 - - A5 - F5 | A5 - - - - .""",
        "second": """
            C5 - - - - - | F5 - - - - - | E5 - - - - - | D5 - - G5 - - |
            F5 - - - - - | G5 - - - - - | F5 - - D5 - - | E5 - - - - .""",
        "harp": "0 1 2 3 2 1",
        "reed": "c - - - - -",
        "bass": "b - - f - -",
        "shaker": ". . o x . o",
    },
]

# --- Market dance: the club meets on the square -----------------------------------------------------------------------

BAND = {"harp": "._c ._c ._c ._c", "bass": "b . f .", "drum": "x o x o"}

MARKET = [
    {
        "chords": "G | C | G | D | G | C | D | G",
        "marimba": """
            G5_A5 B5 D6 B5 | C6 E6 C6_B5 A5 | B5 D6 B5_A5 G5 | A5 F#5 D5 . |
            G5_A5 B5 D6 B5 | C6 E6 G6 E6 | D6 C6_B5 A5 F#5 | G5 - G5 .""",
        **BAND,
    },
    {
        "chords": "G | Em | Am | D | G | C | D | G",
        "whistle": """
            G5_A5 B5 D6 B5 | E6 - B5 - | C6 E6 C6_B5 A5 | A5 F#5 D5 . |
            G5_A5 B5 D6 B5 | C6 E6 G6 E6 | D6 C6_B5 A5 F#5 | G5 - G5 .""",
        "woods": "0_2 3_2 4_3 2_1",
        "shaker": "o o x o o o x o",
        **BAND,
    },
    {
        "chords": "Em | Bm | C | G | Am | Em | A7 | D",
        "marimba": """
            E5_F#5 G5 B5 G5 | D6 B5 F#5 B5 | C6 G5 E5_F#5 G5 | B5 - G5 . |
            A5_B5 C6 E6 C6 | B5 G5 E5 G5 | A5_B5 C#6 E6 C#6 | D6 - D6 .""",
        "second": "G5 - - - | F#5 - - - | E5 - - - | D5 - - . | E5 - - - | G5 - - - | G5 - E5 - | F#5 - - .",
        "shaker": "o o x o o o x o",
        **BAND,
    },
    {
        "chords": "G | G | C | C | G | G | D | D",
        "low marimba": """
            G4_B4 D5 . . | G4_B4 D5 . . | C5_D5 E5 . . | C5_D5 E5 . . |
            G4_B4 D5 . . | G4_B4 D5 . . | A4_D5 F#5 . . | A4_D5 F#5 A5 C6""",
        "box": """
            . . B5_D6 G6 | . . D6_B5 G5 | . . C6_E6 G6 | . . E6_C6 G5 |
            . . B5_D6 G6 | . . D6_B5 G5 | . . A5_D6 F#6 | . . . .""",
        "drum": "x . x_o o",
        "clock": ". x . x",
        "bass": "b . . .",
    },
    {
        "chords": "C | D | Bm | Em | C | D | G | G",
        "whistle": "E6 - D6 C6 | D6 - A5 - | D6 - B5 - | B5 - G5 - | C6 - E6 - | F#6 - D6 - | G6 - - - | - - . .",
        "woods": "0_1 2_3 4_3 2_1",
        "reed": "c - - -",
        "shaker": "o o x o o o x o",
        **BAND,
    },
    {
        "chords": "G | C | G | D | G | C | D | G",
        "whistle": """
            G5_A5 B5 D6 B5 | C6 E6 C6_B5 A5 | B5 D6 B5_A5 G5 | A5 F#5 D5 . |
            G5_A5 B5 D6 B5 | C6 E6 G6 E6 | D6 C6_B5 A5 F#5 | G5 - G5 .""",
        "second": "D5 - G5 - | G5 - E5 - | G5 - D5 - | F#5 - - . | D5 - G5 - | E5 - G5 - | F#5 - D5 - | D5 - D5 .",
        "box": "G6 . . . | G6 . . . | G6 . . . | F#6 . . . | G6 . . . | G6 . . . | F#6 . . . | G6 . G6 .",
        "woods": "0_2 3_2 4_3 2_1",
        "shaker": "o o x o o o x o",
        **BAND,
    },
]

PIECES = {
    "welcome": {"tempo": 84, "beats": 4, "form": WELCOME},
    "evening": {"tempo": 104, "beats": 3, "form": EVENING},
    "thinking": {"tempo": 96, "beats": 4, "form": THINKING},
    "lamplight": {"tempo": 168, "beats": 6, "form": LAMPLIGHT},
    "market": {"tempo": 132, "beats": 4, "form": MARKET, "room": 1.2},
}
