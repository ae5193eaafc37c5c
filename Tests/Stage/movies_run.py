#!/usr/bin/env python3
"""Paints a movie of three frames, saves it in every way, and has other programs judge the files. At last other
programs replace and delete the movie's file while it is open: it comes back with what is painted next.

movies_run.py UMBRANE_ON_STAGE [FOLDER]    the folder keeps what was saved
"""
import os
import shutil
import subprocess
import sys
import tempfile

from display import wait_for

COLOURS = ("#e02020", "#20c040", "#2040e0")
WIDTH, HEIGHT = 300, 200


def paint(colour):
    return (f'colour {colour}\nkey m\ndrag page 20 20 to 120 100\nmenu "Edit" "Fill…"\nkey return\nkey d with command\n')


def save(kind, name, options=""):
    return f'menu "File" "Save As…"\nitem "{kind}"\nkey return\nkey a with command\ntype "{name}"\nkey return\n{options}'


SCENARIO = (
    f'script "new_3 `walk` width {WIDTH} height {HEIGHT} resolution 144 width_unit 1 height_unit 1 resolution_unit 1 '
    'paper_color red 255 green 255 blue 255 movie 1 frames 2"\n'
    'wait 1\nexpect pixel "New Movie" 4 4 #2f2f33 within 40\nkey a with command\ntype "walk.frm"\nkey return\nitem "Three"\npicture new\nkey return\n'
    + "key pageup\n".join(paint(colour) for colour in COLOURS)
    + f'click "Movie" 22 28\nexpect pixel page 60 60 {COLOURS[0]}\nkey end\npicture window\n'
    # Onion skins: half of this frame, and a quarter of each of the two before.
    + "key t with command shift\nexpect pixel page 60 60 #505888 within 3\nexpect pixel page 250 150 #ffffff within 4\nkey t with command shift\n"
    + f'menu "Movie" "Play"\nwait 1\nkey escape\nexpect pixel page 60 60 {COLOURS[2]}\n'
    # The buttons for playing and stopping; no menu opens while it plays.
    + 'click "Movie" 92 28\nwait 1\nclick "Movie" 68 28\n'
    + 'menu "File" "Close"\nexpect no window "Movie"\nopen FOLDER/Documents/walk.frm\nexpect window "Movie"\n'
    + save("Video file", "lossy.mov", "picture video\nkey return\n")
    + save("Video file", "lossless.mov", 'item "Lossless"\nkey return\n')
    + save("Animated GIF", "walk.gif", 'item "Repeat"\npicture gif\nkey return\n')
    + 'drag "Movie" 164 64 to 20 64\npicture slower\n' + save("Animated GIF", "slow.gif", "key return\n")
    + save("Video file", "slow.mov", "key return\n") + save("Video file", "odd.mov", 'type "18"\nkey return\n')
    + save("Numbered pictures", "frame08.pct")
    + f'menu "Movie" "Next Frame"\nexpect pixel page 60 60 {COLOURS[1]}\n'
    + f"discard\nopen FOLDER/Documents/frame10.pct\nexpect pixel page 60 60 {COLOURS[2]}\n")

DELETED = ('open Documents/walk.frm\npicture open\n' + 'picture waiting\n' * 60 + paint("#102030")
           + 'menu "File" "Close"\nopen Documents/walk.frm\nexpect pixel page 60 60 #102030\nkey end\n'
           + f'expect pixel page 60 60 {COLOURS[2]}\ndiscard\n')


def check(command, tolerance):
    pixels = subprocess.run(command, check=True, stdout=subprocess.PIPE).stdout
    size = WIDTH * HEIGHT * 3
    assert len(pixels) == size * len(COLOURS), (command, len(pixels))
    for frame, colour in enumerate(COLOURS):
        for x, y, wanted in ((60, 60, colour), (250, 150, "#ffffff")):
            at = frame * size + (y * WIDTH + x) * 3
            found = pixels[at:at + 3]
            assert all(abs(a - b) <= tolerance for a, b in zip(found, bytes.fromhex(wanted[1:]))), (command, frame, found)


def run(program, folder):
    saved = f"{folder}/Documents"
    os.makedirs(saved, exist_ok=True)
    with open(f"{folder}/movies.scenario", "w") as file:
        file.write(SCENARIO.replace("FOLDER", folder))
    user = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")} | {"HOME": folder}
    subprocess.run([program, "movies.scenario"], cwd=folder, env=user, check=True)
    for name, tolerance in (("lossy.mov", 4), ("lossless.mov", 0), ("walk.gif", 4)):
        check(["ffmpeg", "-v", "error", "-i", f"{saved}/{name}", "-fps_mode", "passthrough", "-f", "rawvideo",
               "-pix_fmt", "rgb24", "-"], tolerance)
    for name, delay in (("walk.gif", 4), ("slow.gif", 100)):
        with open(f"{saved}/{name}", "rb") as file:
            assert bytes([0x21, 0xF9, 4, 0, delay, 0]) in file.read(), f"{name} plays at another pace than the movie"
    for name, rate in (("lossy.mov", "25/1"), ("slow.mov", "1/1"), ("odd.mov", "18/1")):
        found = subprocess.check_output(["ffprobe", "-v", "error", "-show_entries", "stream=r_frame_rate", "-of",
                                         "csv=p=0", f"{saved}/{name}"], text=True).strip()
        assert found == rate, (name, found)
    check(["ffmpeg", "-v", "error", "-c:v", "qdraw", "-start_number", "8", "-f", "image2", "-i", f"{saved}/frame%02d.pct",
           "-f", "rawvideo", "-pix_fmt", "rgb24", "-"], 0)

    with open(f"{folder}/deleted.scenario", "w") as file:
        file.write(DELETED)
    movie = f"{saved}/walk.frm"
    older = shutil.copy(movie, folder)
    trash = f"{folder}/.local/share/Trash/files"
    os.makedirs(trash, exist_ok=True)
    for does in (lambda: os.replace(older, movie), lambda: os.remove(movie), lambda: shutil.move(movie, trash)):
        painting = subprocess.Popen([program, "deleted.scenario"], cwd=folder, env=user)
        wait_for(lambda: os.path.exists(f"{folder}/open.png"), "the movie is open")
        does()
        assert painting.wait() == 0, "a movie whose file was deleted or replaced is lost"
        os.remove(f"{folder}/open.png")


with tempfile.TemporaryDirectory() as scratch:
    run(os.path.abspath(sys.argv[1]), sys.argv[2] if len(sys.argv) > 2 else scratch)
