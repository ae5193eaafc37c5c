#!/usr/bin/env python3
"""Chooses from the libraries and for the pen, quits, and starts once more: everything must look as it was left.

restart_run.py UMBRANE_ON_STAGE
"""
import os
import subprocess
import sys
import tempfile

CHOICES = """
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
"""
with tempfile.TemporaryDirectory() as folder:
    environment = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")}
    for start in range(2):
        with open(f"{folder}/run.scenario", "w") as file:
            file.write(f"{'' if start else CHOICES}key p\nmove 600 600\nwait 1\npicture {start}\n")
        subprocess.run([os.path.abspath(sys.argv[1]), "run.scenario"], cwd=folder, env=dict(environment, HOME=folder),
                       check=True)
    pictures = [open(f"{folder}/{start}.png", "rb").read() for start in range(2)]
if pictures[0] != pictures[1]:
    sys.exit("what was chosen does not come back")
