#!/usr/bin/env python3
"""Plays a scenario as a user who may read the program's files but not write them, as in an installation for all.
Then the folder of the current workspace and a picture are closed to him: he is told, and the program starts all the
same. A picture and a colour set that he may only read stay as they are, though he may replace them in their folder;
so do those that he may write into but not replace, in a folder like /tmp. At last the home folder can't be written
either: the program starts with the settings that are there, and says at the end that it can't save them. Even when
they are damaged, too, it starts.

read_only_run.py UMBRANE_ON_STAGE RESOURCES SCENARIO
"""
import filecmp
import os
import shutil
import subprocess
import sys
import tempfile

from display import NOBODY

CLOSED_LATER = """
menu "Window" "Workspace" "New Workspace…"
type "Closed"
item "Create"
new 100 100
menu "File" "Save As…"
type "closed"
key return
discard
"""
WHILE_CLOSED = """
item "OK" # the workspace is closed, so the program begins with the default one
menu "File" "Open…"
type "closed.rif"
key return
item "OK"
new 100 100
discard
"""
OTHERS_FILES = """
open Documents/closed.rif
colour #e01d2d
drag page 10 10 to 60 60
key s with command
item "OK" # it is write-protected
key escape
card "Colour Sets" menu "Save Colour Set…"
key a with command
type "~/Documents/closed.colors"
key return
item "Replace"
item "OK"
discard
"""

WHILE_PROTECTED = """
new 100 100
colour #e01d2d
quit
item "Go On Anyway"
"""

program, resources, scenario = sys.argv[1:]
with tempfile.TemporaryDirectory() as folder:
    installed, home = os.path.join(folder, "program"), os.path.join(folder, "home")
    shutil.copytree(resources, os.path.join(installed, "Resources"))
    program, scenario = shutil.copy(program, installed), shutil.copy(scenario, installed)
    subprocess.run(["chmod", "-R", "a+rX,a-w", installed], check=True)
    os.chmod(folder, 0o755)
    os.mkdir(home)
    os.chmod(home, 0o777)
    environment = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")}

    def play(scenario, cwd):
        return subprocess.run([program, scenario], cwd=cwd, env=dict(environment, HOME=home), **NOBODY).returncode

    def play_lines(lines, cwd):
        with open(os.path.join(folder, "lines.scenario"), "w", encoding="utf-8") as text:
            text.write(lines)
        return play(text.name, cwd)

    result = play(scenario, home)
    result = result or play_lines(CLOSED_LATER, home)
    documents = home + "/Documents"
    workspace, picture = home + "/.local/share/umbrane/Workspaces/Closed", documents + "/closed.rif"
    for path in workspace, picture:
        os.chmod(path, 0)
    result = result or play_lines(WHILE_CLOSED, home)
    for path in workspace, picture:
        os.chmod(path, 0o700)
    if os.getuid() == 0:
        colours = documents + "/closed.colors"
        shutil.copy(picture, colours)
        os.chown(picture, 0, 0)
        os.chmod(picture, 0o644)
        names = set(os.listdir(documents))
        result = result or play_lines(OTHERS_FILES, home)
        os.chown(documents, 0, 0)
        for path, mode in (documents, 0o1777), (picture, 0o666), (colours, 0o666):
            os.chmod(path, mode)
        result = result or play_lines(OTHERS_FILES, home)
        result = result or not filecmp.cmp(picture, colours, False) or os.stat(colours).st_uid != 0
        result = result or set(os.listdir(documents)) != names
    subprocess.run(["chmod", "-R", "a-w", home], check=True)
    result = result or play_lines(WHILE_PROTECTED, folder)
    if os.getuid() == 0:
        for name in "Umbrane Settings", "Umbrane Presets.rsrc":
            with open(f"{os.path.dirname(workspace)}/Default/{name}", "wb") as damaged:
                damaged.write(b"damaged")
        result = result or play_lines('item "OK"\n' * 2 + WHILE_PROTECTED, folder)
    subprocess.run(["chmod", "-R", "u+w", installed, home], check=True)
sys.exit(result)
