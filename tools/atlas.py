#!/usr/bin/python3
"""Draws the art in art/ and packs it into the atlases and pictures that the game loads.

    tools/atlas.py

Writes resources/sprites and resources/pictures anew; both are committed, so only who changes the art runs this.
It installs the packages that it lacks. What did not change comes out the same to the byte.

- To change a picture, change its SVG. A new one also needs its line in art/slices.json, whose notes tell the keys.
- sprites/ATLAS/ holds atlas_0.png ... and sprites.json; pictures/ holds large art, one picture a page.
- Sprites are found by the names in slices.json: "button_primary_up", "icons/glyph/close". No name comes twice.
- ALIASES and EMOJI are further names for the same pictures: those that the code asks for, and code points.
- sprites/text.json lists the names for <sprite=name>, in the order in which a picker shows them.
- "rect" is in pixels from the upper left. All other measures are reference units: left, top, right, bottom.
"""
import io
import json
import os
import shutil
import subprocess
import sys
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

PROJECT = Path(__file__).resolve().parent.parent
subprocess.run([PROJECT / "tools/install", "librsvg2-bin", "python3-pil", "python3-numpy"], check=True)

import numpy
from PIL import Image

ART = PROJECT / "art"
RESOURCES = PROJECT / "resources"
PAGE = 2048
# Sprites lie on a grid of 4 pixels with their edge repeated 4 pixels outwards, so that mipmaps of a quarter stay clean.
GRID = 4

# The atlas of an image is that of the first beginning that fits its file; all of one atlas are loaded together.
ATLASES = {
    # All that a new player sees before he has a name, since phones fetch it first.
    **dict.fromkeys((
        "fx/bird", "fx/cloud_", "fx/confetti_", "fx/dot.", "fx/rays.", "fx/soft_dot.", "fx/spark.", "fx/star.",
        "icons/glyph/close.", "icons/glyph/help.", "icons/reward/scroll.", "ui/button_", "ui/icon_button_", "ui/input",
        "ui/panel_sheet.", "ui/panel_sheet_plain.", "ui/pill_coral.", "ui/progress_", "ui/ribbon_lagoon."), "welcome"),
    # What a match does without, for which phones have little room.
    **dict.fromkeys((
        "ui/album_", "ui/club_banner", "ui/heart_", "ui/nav_", "ui/picture_frame.", "ui/prize_disc.", "ui/seal_offer.",
        "ui/tier_"), "main"),
    "board/die": "dice", "board/dice_": "dice",
    "board/": "board", "ui/score_": "board", "ui/round_": "board", "ui/stamp_league_": "avatars",
    "ui/": "common", "fx/": "common", "icons/currency/": "common", "icons/glyph/": "common",
    "icons/avatar/": "avatars", "icons/emote/": "emotes", "icons/nav/": "main", "icons/rank/": "ranks",
    "icons/reward/": "rewards", "icons/spell/": "spells", "icons/theme/": "themes",
}
# Too large for an atlas, or needed as a texture of their own: card meshes and puzzle masks.
PICTURES = (
    "backgrounds/", "brand/", "cards/", "puzzle/", "scenes/", "figures/", "gifts/", "board/clock_crunch",
    "board/clock_extra", "fx/halo", "fx/postmark", "ui/banner_rosette", "ui/hand_", "ui/points_", "ui/seal_found",
    "ui/seal_versus", "ui/search_wheel", "ui/sun_disc", "ui/window_evening",
)

ALIASES = {
    "sprites/icons/club_points_icon": "icons/currency/points",
    "sprites/icons/dust": "icons/currency/dust",
    "sprites/icons/icon_addFriend": "icons/nav/friends",
    "sprites/icons/icon_clubTile_blank": "tile_club",
    "sprites/icons/icon_wave": "icons/nav/friends_wave",
    "sprites/icons/rank_icon": "icons/currency/trophy",
    "sprites/icons/tournament_points_icon": "icons/currency/points",
    "tarnwellLogo": "icons/nav/play",
    **{f"puzzleMask/puzzle_{i}": f"puzzle_{i}" for i in range(9)},
}

EMOJI = {
    "icons/emote/": "smile 1f60a laugh 1f606 wink 1f61c love 1f60d cool 1f60e party 1f973 nervous 1f605 think 1f914 "
                    "hush 1f92b salute 1fae1 wow 1f632 mind_blown 1f92f sleepy 1f634 cry 1f62d angry 1f624 "
                    "thumbs_up 1f44d clap 1f44f wave 1f44b strong 1f4aa handshake 1f91d fingers_crossed 1f91e "
                    "heart 2764 fire 1f525 hundred 1f4af",
    "icons/reward/": "gift 1f381 party 1f389 balloon 1f388 cake 1f370 honey 1f36f bouquet 1f490 rosette 1f3f5 "
                     "clover 1f340 rainbow 1f308 piggy 1f437 ribbon 1f380 ring 1f48d medal 1f3c5 target 1f3af "
                     "letter 1f48c mail 1f4e8 package 1f4e6 money_bag 1f4b0 basket 1f6d2 bell 1f514 books 1f4da "
                     "scroll 1f4dc calendar 1f5d3 map 1f9ed potion 1f9ea video 1f3ac",
    "icons/theme/": "sunflower 1f33b lotus 1fab7 maple 1f341 snowman 26c4 volcano 1f30b sailboat 26f5 rocket 1f680 "
                    "kite 1fa81 lantern 1f3ee carousel 1f3a0",
    "icons/currency/": "trophy 1f3c6 vip 1f451 gem 1f48e inspire 1f4a1 dust 2728 energy 26a1 key 1f5dd ticket 1f39f "
                       "puzzle_token 1f9e9",
    "icons/spell/": "suggest_best_move 1f989 theft 1f99d scatter 1f342 add_points_to_all_mine 1f31f "
                    "add_random_start_locations 1f320 replace_all_tiles 1f32a random_tile_swap 1f300 hide_trap 1f4a3 "
                    "best_of_both 1f3ad random_spell_swap 1f0cf add_time 23f0 set_turn_duration 23f1 steal_time 23f3 "
                    "multiply_both 2696 lock_all_opp_spells 1f510 select_and_replace_tiles 1f9f2 remove_tiles 1f9f9 "
                    "cell_block 1f9f1 spell_copy 1fa9e swapsies 270f add_filled_slots 1f392 lock_opp_tiles_for 1f578",
}

# What texts may show beside the emoji: whole folders, or single sprites.
IN_TEXT = ("icons/currency/", "icons/emote/", "icons/reward/coins_1", "icons/reward/gems_1", "icons/reward/gift",
           "icons/reward/spells_1", "tarnwellLogo")


def fail(message):
    sys.exit(f"atlas.py: {message}")


def unique(pairs):
    """Reads a JSON object; the reader itself would quietly keep the last of two equal names."""
    result = {}
    for name, value in pairs:
        if name in result:
            fail(f'the name "{name}" is used twice')
        result[name] = value
    return result


def read_images():
    slices = json.loads((ART / "slices.json").read_text(), object_pairs_hook=unique)
    images = unique([*slices["nine_slice"].items(), *slices["plain"].items()])
    known = {image["file"] for image in images.values()}
    for path in sorted(ART.rglob("*.svg")):
        if str(path.relative_to(ART)) not in known:
            fail(f"art/slices.json does not name {path.relative_to(ART)}")
    return images


def draw(image):
    """Gives the picture as the bytes of a PNG."""
    path = ART / image["file"]
    if not path.is_file():
        fail(f"{path} is missing")
    width, height = (str(round(side * image["scale"])) for side in image["size"])
    return subprocess.run(["rsvg-convert", "-w", width, "-h", height, path], check=True, stdout=subprocess.PIPE).stdout


def is_single(name, image):
    return image["file"].startswith(PICTURES) or name.endswith("_large")


def further_names(images):
    names = list(ALIASES.items())
    for folder, words in EMOJI.items():
        words = words.split()
        names += [(code, folder + picture) for picture, code in zip(words[::2], words[1::2])]
    for name, original in names:
        if original not in images:
            fail(f'"{name}" stands for "{original}", which art/slices.json does not have')
    unique([*images.items(), *names])
    return names


def pack(sizes):
    """Places rectangles on shelves, the tallest first. Gives page, x and y by name."""
    shelves = []  # page, top, height, used width
    places = {}
    for name, (width, height) in sorted(sizes.items(), key=lambda item: (-item[1][1], -item[1][0], item[0])):
        shelf = next((s for s in shelves if s[2] >= height and s[3] + width <= PAGE), None)
        if not shelf:
            page, top = (shelves[-1][0], shelves[-1][1] + shelves[-1][2]) if shelves else (0, 0)
            shelf = [page, top, height, 0] if top + height <= PAGE else [page + 1, 0, height, 0]
            shelves.append(shelf)
        places[name] = (shelf[0], shelf[3], shelf[1])
        shelf[3] += width
    return places


def read(png):
    return Image.open(io.BytesIO(png)).convert("RGBA")


def make_atlas(drawn, folder):
    """Writes the pages and gives page and rectangle of each picture."""
    pictures = {name: read(png) for name, png in drawn.items()}
    cells = {name: [-(-side // GRID) * GRID + 2 * GRID for side in picture.size] for name, picture in pictures.items()}
    places = pack(cells)
    pages = [[0, 0] for _ in range(1 + max(page for page, _, _ in places.values()))]
    for name, (page, x, y) in places.items():
        pages[page] = [max(pages[page][0], x + cells[name][0]), max(pages[page][1], y + cells[name][1])]
    pixels = [numpy.zeros((height, width, 4), numpy.uint8) for width, height in pages]
    rects = {}
    for name, (page, x, y) in places.items():
        (width, height), (cell_width, cell_height) = pictures[name].size, cells[name]
        margins = ((GRID, cell_height - height - GRID), (GRID, cell_width - width - GRID), (0, 0))
        pixels[page][y:y + cell_height, x:x + cell_width] = numpy.pad(numpy.asarray(pictures[name]), margins, "edge")
        rects[name] = (page, [x + GRID, y + GRID, width, height])
    files = [f"atlas_{page}.png" for page in range(len(pages))]
    for file, page in zip(files, pixels):
        Image.fromarray(page).save(folder / file, optimize=True)
    return files, rects


def write_pictures(drawn, folder):
    files, rects = [], {}
    for name in sorted(drawn):
        rects[name] = (len(files), [0, 0, *read(drawn[name]).size])
        files.append(f"{name}.png")
        (folder / files[-1]).write_bytes(drawn[name])
    return files, rects


def describe(image, page, rect):
    sprite = {"page": page, "rect": rect}
    for key in ("scale", "size", "bleed", "slice", "min", "pressed", "disabled"):
        if key in image:
            sprite[key] = image[key]
    if "label_down" in image:
        sprite["labelDown"] = image["label_down"]
    return sprite


def write_sprites(folder, files, sprites):
    lines = ",\n".join(f"  {json.dumps(name)}: {json.dumps(sprites[name])}" for name in sorted(sprites))
    (folder / "sprites.json").write_text(f'{{"pages": {json.dumps(files)},\n "sprites": {{\n{lines}\n}}}}\n')


def main():
    images = read_images()
    names = further_names(images)

    groups = {}
    for name, image in images.items():
        for key in ("pressed", "disabled"):
            if key in image and image[key] not in images:
                fail(f'"{name}" names "{image[key]}" as {key}, which art/slices.json does not have')
        atlas = next((atlas for start, atlas in ATLASES.items() if image["file"].startswith(start)), None)
        if not is_single(name, image) and not atlas:
            fail(f'no atlas is set for {image["file"]}')
        groups.setdefault("pictures" if is_single(name, image) else f"sprites/{atlas}", []).append(name)
    with ThreadPoolExecutor(os.cpu_count()) as several:
        drawn = dict(zip(images, several.map(draw, images.values())))

    for folder in ("sprites", "pictures"):
        shutil.rmtree(RESOURCES / folder, ignore_errors=True)
    for group, members in sorted(groups.items()):
        folder = RESOURCES / group
        folder.mkdir(parents=True)
        write = write_pictures if group == "pictures" else make_atlas
        files, rects = write({name: drawn[name] for name in members}, folder)
        sprites = {name: describe(images[name], *rects[name]) for name in members}
        sprites.update({name: sprites[original] for name, original in names if original in members})
        write_sprites(folder, files, sprites)
        print(f"{group}: {len(sprites)} sprites on {len(files)} pages")

    in_text = [name for name in [*images, *ALIASES] if name.startswith(IN_TEXT)]
    in_text += [name for name, _ in names if name not in ALIASES]
    (RESOURCES / "sprites/text.json").write_text(json.dumps(in_text, indent=1) + "\n")


main()
