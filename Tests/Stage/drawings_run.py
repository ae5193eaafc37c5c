#!/usr/bin/env python3
"""Imports a drawing, prints it, exports its shapes, imports those again, and has an interpreter judge both files.

drawings_run.py UMBRANE_ON_STAGE [FOLDER]    the folder keeps the files
"""
import os
import re
import subprocess
import sys
import tempfile

DRAWING = """%!PS-Adobe-3.0
%%BoundingBox: 0 0 300 200
%AI5_BeginGradient: (Dusk)
1 0 0 0 1 50 0 %_Bs
0 0 0 0 1 50 100 %_Bs
BD
%AI5_EndGradient
%%EndSetup
0 1 1 0 k
*u 0 0 m 100 0 L 100 100 L 0 100 L 0 0 L f
30 30 m 70 30 L 70 70 L 30 70 L f *U
u 1 0 1 0 k 1 1 0 0 K 8 w
120 20 m 120 120 220 120 220 20 c b U
0 0 0 1 K 4 M 232 20 m 242 90 L 252 20 L S 10 M 270 20 m 280 90 L 290 20 L S
*u 170 192 m 151.2 134.1 L 200.4 169.9 L 139.6 169.9 L 188.8 134.1 L 170 192 L f *U
Bb 0 (Dusk) 0 Bg 240 140 m 300 140 L 300 200 L 240 200 L 240 140 L f
"""
# As other programs write it: plain operators, a hole where paths are filled together, a star that is open in the middle.
PLAIN = """%!PS-Adobe-3.0
%%BoundingBox: 0 0 100 100
%%EndSetup
1 0 0 setrgbcolor
0 0 moveto 100 0 lineto 100 100 lineto 0 100 lineto closepath fill
0 0 1 setrgbcolor 4 setlinewidth 10 10 moveto 90 10 lineto stroke
0.5 setgray 20 30 moveto 80 30 lineto 80 90 lineto 20 90 lineto closepath
40 50 moveto 60 50 lineto 60 70 lineto 40 70 lineto closepath eofill
0 setgray 35 90 moveto 41 71 lineto 25 83 lineto 45 83 lineto 29 71 lineto closepath eofill
"""
# From the top left of the picture, which has a margin of 10: a frame with its hole, an outlined arch, a blend,
# a blunt corner and a pointed one, a star that is open where its line crosses itself.
WIDTH, HEIGHT = 320, 220
PIXELS = {(20, 200): "ff0000", (60, 160): "ffffff", (180, 160): "00ff00", (180, 190): "0000ff", (255, 40): "e6ffff",
          (252, 105): "ffffff", (290, 105): "000000", (180, 30): "00ff00", (180, 50): "ffffff"}


def take(name, answer="", margin=0):
    return (f'menu "File" "Import Shapes…"\ntype "{name}"\nkey return\n{answer}key b\npicture {name}\n'
            + "".join(f"expect pixel page {x + margin} {y + margin} #{colour} within 2\n" for (x, y), colour in PIXELS.items()))


SCENARIO = ('menu "File" "Import Shapes…"\ntype "in.eps"\nkey return and escape\nexpect no window "Untitled-1 @ 100%"\n'
            + take("in.eps", 'item "Steps"\n')
            + 'menu "File" "Print…"\nitem 3\nkey end\nkey up\nkey return\nitem "Print"\ntype "page"\nkey return\n'
            + 'menu "File" "Export Shapes…"\nkey a with command\ntype "out.eps"\nkey return\n'
            + "key z with command\nexpect pixel page 20 200 #ffffff\ndiscard\n" + take("out.eps", margin=10)
            + 'discard\nmenu "File" "Import Shapes…"\ntype "plain.eps"\nkey return\nkey b\n'
            + "".join(f"expect pixel page {place} #{colour} within 2\n"
                      for place, colour in {"15 15": "ff0000", "35 35": "808080", "60 55": "ff0000", "60 100": "0000ff",
                                            "45 25": "000000", "45 30": "808080"}.items())
            + "discard\n")


def run(program, folder):
    os.makedirs(f"{folder}/Documents", exist_ok=True)
    with open(f"{folder}/Documents/in.eps", "w") as file:
        file.write(DRAWING)
    with open(f"{folder}/Documents/plain.eps", "w") as file:
        file.write(PLAIN)
    with open(f"{folder}/drawings.scenario", "w") as file:
        file.write(SCENARIO)
    user = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")} | {"HOME": folder}
    subprocess.run([program, "drawings.scenario"], cwd=folder, env=user, check=True)
    judge(f"{folder}/Documents/page.ps")
    judge(f"{folder}/Documents/out.eps", f"-g{WIDTH}x{HEIGHT}")


def judge(path, *size):
    """The drawing is in the middle."""
    page = subprocess.run(["gs", "-q", "-dBATCH", "-dNOPAUSE", "-dUseFastColor", "-sDEVICE=ppmraw", *size, "-r72", "-o", "-",
                           path], check=True, stdout=subprocess.PIPE).stdout
    width, height = map(int, re.match(rb"P6\n(?:#.*\n)*(\d+) (\d+)\n", page).groups())
    pixels = page[-width * height * 3:]
    for (x, y), colour in PIXELS.items():
        x, y = x + (width - WIDTH) // 2, y + (height - HEIGHT) // 2
        found = pixels[(y * width + x) * 3:][:3]
        assert len(found) == 3 and all(abs(a - b) <= 2 for a, b in zip(found, bytes.fromhex(colour))), (path, x, y, found.hex())


with tempfile.TemporaryDirectory() as scratch:
    run(os.path.abspath(sys.argv[1]), sys.argv[2] if len(sys.argv) > 2 else scratch)
