#!/usr/bin/env python3
"""Chooses from the libraries and for the pen, quits, and starts once more: everything must look as it was left.

restart_run.py UMBRANE_ON_STAGE
"""
import os
import re
import shutil
import subprocess
import sys
import tempfile
import zipfile

COFFEE = os.path.join(os.path.dirname(os.path.abspath(__file__)), "coffee.jpg")
CHOICES = """
colour #808080
card "Papers"
control "Directional"
card "Gradients"
control "Current Grad"
pick "Sunset"
control "Grad Angle Ring" at 0.5 0.1
card "Patterns"
control "Current Pattern"
pick "Hedge"
control "Pattern Scale" type "50"
card "Weaves"
control "Current Weave"
pick "Houndstooth"
control "Weave H Scale" type "9"
card "Nozzles"
control "Current Nozzle"
pick "Pebbles"
control "Lay them in a grid"
control "Pen"
control "Stroke"
control "Fill"
control "Colour of new outlines; Shape selection colours chosen shapes"
pick "Lemon Yellow"
"""
LOADED = """
new 200 120
colour #e01d2d
brush "Pens" "Ink Pen" 14
menu "Layers" "New Layer"
drag page 30 30 to 50 30
menu "Layers" "Group"
card "Nozzles" menu "Make Nozzle from Group"
menu "File" "Save As…"
type "dash"
key return
discard
script "load_nozzle `dash.rif`"
"""
LETTERING = """
control "Text"
control "Text Font" choose "Inter Bold"
control "Set Text Point Size" type "36"
control "Align centre"
"""
INFORMATION = """
card "Info"
card "Info" menu "Preview Layout"
card "Info" menu "RGB, Hexadecimal"
"""
PAGE = """
menu "File" "Page Setup…"
type "87"
item "Wide"
key return
"""
# The amount's slider has its knob at an eighth, no more in the middle.
SURFACE = 'new 300 200\nmenu "Effects" "Surface" "Apply Surface Texture…"\n'
AMOUNT = SURFACE + 'expect pixel "Apply Surface Texture" 500 91 #%s within 12\nkey tab\ntype "25"\nitem "Apply"\ndiscard\n'
# A script's amount stands in place of the one from yesterday.
PLAYED = ('new 300 200\nscript "new_apply_surface_texture using 1 amount 200 picture 0 shine 4096 zscale 0 exposure 1 nlights 1" '
          '"light brightness 1 conc 5 dir_x 0 dir_y 0 dir_z 1 red 1 green 1 blue 1" "end_apply_surface_texture"\n'
          + SURFACE + 'expect pixel "Apply Surface Texture" 570 91 #4f8fe6 within 12\nkey escape\ndiscard\n')
# Airbrushes that were tried as ink or with a pattern, or saved as ink, have their own settings with the next kind.
TRIED = """
card "General"
brush "Airbrushes" "Grainy Spray"
control "Set Dab Type" choose "Ink Airbrush"
control "Current Brush"
pick menu "Save Variant…"
type "Grainy Ink"
key return
brush "Airbrushes" "Fine Airbrush"
control "Set Dab Type" choose "Rendered"
control "Set Brush Source" choose "Pattern as Opacity"
brush "Airbrushes" "Soft Airbrush"
control "Set Dab Type" choose "Ink Airbrush"
"""
OWN = """
control "Set Dab Type" choose "Round"
control "Set Expression Opacity" is "By pressure"
brush "Airbrushes" "Fine Airbrush"
control "Set Brush Opacity" is "100%"
control "Set Dab Type" choose "Round"
control "Set Brush Opacity" is "22%"
brush "Airbrushes" "Grainy Ink"
control "Set Dab Type" choose "Round"
control "Set Expression Opacity" is "By pressure"
control "Current Brush"
pick menu "Restore Variant"
control "Set Dab Type" choose "Line Airbrush"
control "Set Dab Type" choose "Round"
control "Set Expression Opacity" is "By pressure"
"""
# There is room for 33. The next one is refused with a message.
LAYOUTS = "".join(f'menu "Window" "Palette Layout" "Save Layout…"\ntype "Layout {i}"\nkey return\n' for i in range(1, 35))


def comes_back(choices, look="key p", after=""):
    with tempfile.TemporaryDirectory() as folder:
        environment = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")}
        for start in range(2):
            with open(f"{folder}/run.scenario", "w") as file:
                file.write(f"{'' if start else choices}{look}\nmove 600 600\nwait 1\npicture {start}\n"
                           f"{after if start else ''}key escape\ndiscard\n")
            subprocess.run([os.path.abspath(sys.argv[1]), "run.scenario"], cwd=folder,
                           env=dict(environment, HOME=folder), check=True)
        pictures = [open(f"{folder}/{start}.png", "rb").read() for start in range(2)]
        return pictures[0] == pictures[1]


def recent_after(place):
    """Whether a picture there is still among the recent ones after a restart."""
    with tempfile.TemporaryDirectory() as folder:
        os.makedirs(f"{folder}/home")
        os.makedirs(f"{folder}/temporary/browser")
        shutil.copy(COFFEE, f"{folder}/{place}")
        environment = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")}
        environment.update(HOME=f"{folder}/home", TMPDIR=f"{folder}/temporary")
        for line in f"open {place}/coffee.jpg", 'menu "File" "coffee.jpg"':
            with open(f"{folder}/run.scenario", "w") as file:
                file.write(f"{line}\nwait 1\ndiscard\n")
            run = subprocess.run([os.path.abspath(sys.argv[1]), "run.scenario"], cwd=folder, env=environment,
                                 stderr=subprocess.DEVNULL)
        return run.returncode == 0


def shares_names():
    """Whether an exported workspace, which is for others, names the pictures of its painter."""
    with tempfile.TemporaryDirectory() as folder:
        environment = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")}
        with open(f"{folder}/run.scenario", "w") as file:
            file.write('new 60 60\nmenu "File" "Save As…"\ntype "my secret"\nkey return\ndiscard\n'
                       'menu "Window" "Workspace" "Export Workspace…"\ntype "mine"\nkey return\n')
        subprocess.run([os.path.abspath(sys.argv[1]), "run.scenario"], cwd=folder, env=dict(environment, HOME=folder),
                       check=True)
        with zipfile.ZipFile(f"{folder}/Documents/mine.uws") as archive:
            return any(b"my secret" in archive.read(name) for name in archive.namelist())


def manages_colours():
    """The command is there while a workspace has a profile for the screen; what it switched on goes with that."""
    plain, managed = 'expect front "Untitled-1 @ 100%"\n', 'expect front "Untitled-1 @ 100% (colour managed)"\n'
    switch, workspace = 'menu "View" "Colour-Managed Display"\n', 'menu "Window" "Workspace" '
    starts = [(f'{plain}{workspace}"New Workspace…"\ntype "Ink"\nkey return\n{workspace}"Default"\n', "FFFFFTFFF"),
              (f'{switch}{managed}{workspace}"Ink"\n{plain}', "FFFFFTFFF"),
              (f'{plain}{workspace}"Default"\n{managed}{switch}{plain}{switch}{managed}', "FFFFFFFFF"),
              (plain, "")]
    with tempfile.TemporaryDirectory() as folder:
        environment = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")}
        styles = f"{folder}/.local/share/umbrane/Workspaces/Default/KodakOP.ini"
        for lines, ways in starts:
            with open(f"{folder}/run.scenario", "w") as file:
                file.write(f"new 60 60\n{lines}discard\n")
            if subprocess.run([os.path.abspath(sys.argv[1]), "run.scenario"], cwd=folder,
                              env=dict(environment, HOME=folder)).returncode:
                return False
            with open(styles) as file:
                text = re.sub("ArrowStates=.*", f"ArrowStates={ways}", file.read())
            with open(styles, "w") as file:
                file.write(text)
    return True


if not comes_back(CHOICES):
    sys.exit("what was chosen does not come back")
if not comes_back(LOADED):
    sys.exit("a nozzle that was loaded does not come back")
if not comes_back(LETTERING, "key t", 'control "Reset Text Tool"\ncontrol "Set Text Point Size" is "24.0"\n'):
    sys.exit("the font, its size and the alignment do not come back")
if not comes_back(INFORMATION, "new 900 900\nkey i"):
    sys.exit("what the Info card tells does not come back")
if not comes_back(LAYOUTS + 'item "OK"\n', after='menu "Window" "Palette Layout" "Layout 33"\n'):
    sys.exit("saved palette layouts do not come back")
if not comes_back(PAGE, 'menu "File" "Page Setup…"'):
    sys.exit("the page that was set up does not come back")
if not comes_back(AMOUNT % "4f8fe6", after=AMOUNT % "2c2c2f"):
    sys.exit("the amount of a surface texture does not come back")
comes_back(AMOUNT % "4f8fe6", after=PLAYED)
comes_back(TRIED, after=OWN)
if not recent_after("home") or recent_after("temporary/browser"):
    sys.exit("the recent pictures are not those that can be found again")
if shares_names():
    sys.exit("an exported workspace names the painter's pictures")
if not manages_colours():
    sys.exit("the colour-managed display can't be switched on where there is a profile, or stays on without one")
