#!/usr/bin/env python3
"""Sets a text in a damaged font of the user's, and saves shapes and text in other formats, which a decoder judges.

lettering_run.py UMBRANE_ON_STAGE [FOLDER]    the folder keeps the files
"""
import os
import struct
import subprocess
import sys
import tempfile

WIDTH, HEIGHT = 320, 200
FORMATS = {"tif": "Save Merged", "bmp": "Save Merged", "psd": "Save"}  # and what to answer when it asks
SCENARIO = f"""new {WIDTH} {HEIGHT}
colour #203060 #e0a020
control "Oval shape"
control "Reset Shape Tool"
control "Toggle PB Default Shape Stroke"
drag page 20 20 to 200 150
key t
control "Set Text Point Size" type "60"
click page 40 110
type "Harbour"
control "Drop shadow"
control "Set Text Font" choose "DejaVu Sick"
picture damaged
item "OK"
key z with command
control "Brush"
layers ""
move 700 10
picture shown
""" + "".join(f'menu "File" "Save As…"\nkey a with command\ntype "out.{kind}"\nkey return\nwait 1\n'
              f'item "{answer}"\nwait 1\nkey return\nwait 1\n' for kind, answer in FORMATS.items()) + "discard\n"


def damaged_font():
    """Under a name of its own, with glyphs that claim more contours than they have."""
    path = subprocess.check_output(["fc-list", "-f", "%{file}\n", ":fullname=DejaVu Sans"], text=True).split("\n")[0]
    with open(path, "rb") as file:
        font = file.read()
    for encoding in "ascii", "utf-16-be":
        font = font.replace("DejaVu Sans".encode(encoding), "DejaVu Sick".encode(encoding))
    start, size = struct.unpack_from(">II", font, font.index(b"glyf") + 8)
    return font[:start] + b"\x7f" * size + font[start + size:]


def decoded(path, *options):
    return subprocess.check_output(["ffmpeg", "-v", "error", "-i", path, *options, "-pix_fmt", "rgb24", "-f", "rawvideo", "-"])


def run(program, folder):
    for inner in "Documents", ".fonts":
        os.makedirs(f"{folder}/{inner}", exist_ok=True)
    font = damaged_font()
    for name, data in ("sick.ttf", font), ("cut.ttf", font[:400]), ("empty.otf", b""):
        with open(f"{folder}/.fonts/{name}", "wb") as file:
            file.write(data)
    with open(f"{folder}/lettering.scenario", "w") as file:
        file.write(SCENARIO)
    user = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")} | {"HOME": folder}
    subprocess.run([program, "lettering.scenario"], cwd=folder, env=user, check=True)

    # The page is where the screen has a first row of white.
    screen = decoded(f"{folder}/shown.png")
    top, left = divmod(screen.index(b"\xff" * 3 * WIDTH) // 3, 1440)
    shown = decoded(f"{folder}/shown.png", "-vf", f"crop={WIDTH}:{HEIGHT}:{left}:{top}")
    for colour in "203060", "e0a020", "000000":
        assert shown.count(bytes.fromhex(colour)) > 300, colour
    for kind in FORMATS:
        saved = decoded(f"{folder}/Documents/out.{kind}")
        worst = max(abs(a - b) for a, b in zip(shown, saved))
        assert len(saved) == len(shown) and worst <= 3, (kind, worst)


with tempfile.TemporaryDirectory() as scratch:
    run(os.path.abspath(sys.argv[1]), sys.argv[2] if len(sys.argv) > 2 else scratch)
