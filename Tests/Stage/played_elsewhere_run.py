#!/usr/bin/env python3
"""Records a script in one home and plays its text in another, where all that shapes a picture is set otherwise, and the
other way round, while the painter holds it for a layer of his own: both must make the same picture.

played_elsewhere_run.py UMBRANE_ON_STAGE
"""
import os
import subprocess
import sys
import tempfile

# Own items that have the names of shipped ones are among them.
SETTINGS = """
new 200 120
brush "Pens" "Ink Pen" 14
menu "Layers" "New Layer"
drag page 30 30 to 50 30
menu "Layers" "New Layer"
drag page 100 60 to 100 80
layers "/1,2"
menu "Layers" "Group"
card "Nozzles" menu "Make Nozzle from Group"
menu "File" "Save As…"
type "dashes"
key return
discard
new 240 180
script "load_nozzle `dashes.rif`"
card "Nozzles" menu "Add Nozzle to Library…"
type "Green Leaves"
item "Save"
colour #303030 #ffffff
drag page 20 20 to 60 50
key m
drag page 10 10 to 70 70
card "Patterns" menu "Capture Pattern…"
type "Hedge"
key return
card "Papers" menu "Capture Paper…"
type "Drawing Paper"
key return
item "Replace"
key d with command
key b
menu "Layers" "New Layer"
drag page 40 120 to 140 150
key v
card "Image Portfolio"
move page 90 135
pick onto "Leaf"
type "Leaf"
key return
item "Replace"
menu "Layers" "New Layer"
key b
colour #c08020
drag page 160 120 to 200 170
menu "Layers" "New Layer"
drag page 160 170 to 200 120
layers "/1,2"
menu "Layers" "Group"
key v
move page 180 145
pick onto "Leaf"
type "Stone"
key return
item "Replace"
card "Papers"
control "Set Paper Scale" type "300"
card "Gradients"
control "Current Grad"
pick "Sunset"
card "Gradients" menu "Save Gradient…"
type "Evening"
item "Save"
control "Grad Angle Ring" at 0.5 0.1
card "Patterns"
control "Current Pattern"
pick "Hedge"
control "Set Pattern Scale" type "50"
card "Weaves"
control "Current Weave"
pick "Houndstooth"
card "Weaves" menu "Save Weave…"
type "Checks"
item "Save"
card "Colour Sets" menu "New Colour Set"
key down
key return
card "Colour Values"
control "Printable colours only"
control "Paint bucket" twice
type "60"
key return
control "Rubber stamp"
control "Hard edge"
key b
brush "Pens" "Ink Pen"
control "Size" type "90"
control "Current Brush"
pick menu "Save Variant…"
type "Ink Pen"
key return
brush "Oils" "Flat Oil" 7
menu "Edit" "Preferences" "Undo and Steps…"
type "1"
key return
discard
colour #20c0a0 #f0f0a0
"""
PICTURE = """
new 320 240
brush "Pens" "Ink Pen" 14
colour #c02020 #ffffff
drag page 20 30 to 300 225
"""
COMMANDS = """
colour #10ff20 #ffffff
key b
brush "Pens" "Ink Pen" 9
drag page 160 60 to 290 70
drag page 10 60 to 300 200
key z with command
key z with command
brush "Chalk and Charcoal" "Soft Chalk" 20
drag page 90 215 to 300 205
brush "Image Hoses" "Trail Hose" 9
drag page 90 180 to 300 170
card "Scripts" menu "Insert Pause"
drag page 90 150 to 300 155
control "Rubber stamp"
click page 60 60 with option
drag page 20 130 to 70 150
key m
drag page 5 5 to 75 55
key f with command
item "Gradient"
key return
drag page 80 5 to 150 55
key f with command
item "Pattern"
key return
drag page 155 5 to 225 55
key f with command
item "Weave"
key return
key d with command
key g
click page 315 120
card "Image Portfolio"
pick "Leaf" twice
menu "Layers" "Drop All"
pick "Leaf" twice
menu "Layers" "Drop All"
pick "Stone" twice
menu "Layers" "Drop All"
"""
RECORD = f"""
card "Scripts"
control "Toggle Script Recording"
{COMMANDS}
control "Toggle Script Recording"
type "Elsewhere"
key return
menu "Tools" "Play Script…"
type "Elsewhere"
item "Export…"
key a with command
type "script.txt"
key return
item "Cancel"
"""
PLAY = """
menu "Tools" "Play Script…"
item "Import…"
key down
key return
key return
type "script"
key return
wait 3
"""
# In the pause the painter works on, which changes nothing of what the script paints.
HOLD = """
card "Scripts"
control "Pause Script"
menu "Layers" "New Layer"
key b
brush "Image Hoses" "Trail Hose" 9
drag page 90 180 to 190 170
control "Play Script"
wait 10
layers "/1"
menu "Layers" "Delete Layer"
"""
SAVE = """
menu "File" "Save As…"
key a with command
type "picture.bmp"
key return
wait 1
picture end
discard
"""


def picture_of(scenario, script=None):
    """The pixels that it ends with, and the text of its script."""
    with tempfile.TemporaryDirectory() as home:
        documents = f"{home}/Documents"
        os.mkdir(documents)
        if script:
            with open(f"{documents}/script.txt", "wb") as file:
                file.write(script)
        with open(f"{home}/run.scenario", "w") as file:
            file.write(scenario + SAVE)
        environment = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")}
        subprocess.run([os.path.abspath(sys.argv[1]), "run.scenario"], cwd=home, env=dict(environment, HOME=home),
                       check=True)
        return tuple(open(f"{documents}/{name}", "rb").read() for name in ("picture.bmp", "script.txt"))


def differing(one, other):
    """How many bytes are plainly others; a script's text rounds."""
    return sum(abs(a - b) > 40 for a, b in zip(one, other)) + abs(len(one) - len(other))


for here, there in ("", SETTINGS), (SETTINGS, ""):
    recorded, script = picture_of(here + PICTURE + RECORD)
    played, _ = picture_of(there + PICTURE + PLAY + HOLD, script)
    if differing(recorded, played) > 100:
        sys.exit(f"{'recorded' if here else 'played'} under other settings, a script makes another picture")
