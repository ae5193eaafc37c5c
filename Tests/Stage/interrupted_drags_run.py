#!/usr/bin/env python3
"""Drags with each tool while a key is touched and something else happens: the program must stand it.

interrupted_drags_run.py UMBRANE_ON_STAGE [SEED]    another seed tries other drags
"""
import os
import random
import shutil
import subprocess
import sys
import tempfile

COFFEE = os.path.join(os.path.dirname(os.path.abspath(__file__)), "coffee.jpg")
TOOLS = ["Brush", "Layer adjuster", "Rectangular selection", "Oval selection", "Lasso", "Magic wand", "Crop",
         "Selection adjuster", "Pen", "Quick curve", "Rectangular shape", "Oval shape", "Text", "Shape selection", "Scissors",
         "Add point", "Remove point", "Convert point", "Eraser", "Paint bucket", "Cloner", "Rubber stamp", "Dodge", "Burn",
         "Dropper", "Golden section", "Layout grid", "Perspective grid", "Magnifier", "Hand", "Rotate page"]
KEYS = ["key l and b", 'type "ab"', 'type "日a"', "key delete", "key escape", "key return", "key z with command", "hold b on"]
THINGS = ["key w with command", "key n with command", "hold space", "wheel page 150 150 -1", "wait 1.5",
          "click right page 200 100", "pen page 50 50 0.5 page 90 90 0.7", "size 900 600", "look light", "open coffee.jpg",
          "drop coffee.jpg 400 400", "quit"]
STROKES = 'control "Brush"\ndrag page 20 30 to 200 200\ndrag page 200 30 to 20 200'  # quitting asks about them
BEFORE = ["", 'menu "Layers" "New Layer"\ndrag page 20 30 to 200 200',
          'control "Rectangular shape"\ndrag page 60 60 to 200 160', 'control "Text"\nclick page 60 120\ntype "Sea"\nkey escape',
          'control "Rectangular selection"\ndrag page 30 30 to 250 180']
# Whatever is open by then is answered, and the next stroke can be taken back.
AFTER = """release
hold space up
hold b up
size 1440 900
key escape
item "Cancel"
item "Cancel"
key escape
drag page 30 30 to 150 90
key z with command
key escape
item "Cancel"
discard
"""


def drag(tool, chance):
    source = "click page 50 50 with option\n"
    first = {"Pen": "click page 40 40\nclick page 100 60\n", "Cloner": source, "Rubber stamp": source}.get(tool, "")
    one, other = chance.sample([chance.choice(KEYS), chance.choice(KEYS + THINGS)], 2)
    return (f'new 320 240\n{STROKES}\n{chance.choice(BEFORE)}\ncontrol "{tool}"\n{first}'
            f"press page 80 80\ngo page 160 150\n{one}\ngo page 180 90\n{other}\n{AFTER}")


def stands(drags):
    with tempfile.TemporaryDirectory() as folder:
        shutil.copy(COFFEE, folder)
        with open(f"{folder}/run.scenario", "w") as file:
            file.write("screen 1440 900\ntolerant\n" + "".join(drags))
        user = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")} | {"HOME": folder}
        return subprocess.run([os.path.abspath(sys.argv[1]), "run.scenario"], cwd=folder, env=user,
                              stderr=subprocess.DEVNULL).returncode == 0


chance = random.Random(int(sys.argv[2]) if len(sys.argv) > 2 else 1)
drags = [drag(tool, chance) for tool in TOOLS for _ in range(2)]
if not stands(drags):
    sys.exit(next((f"the program doesn't stand this:\n{alone}" for alone in drags if not stands([alone])),
                  "the program stands each drag, but not all of them in turn"))
