#!/usr/bin/env python3
"""Plays a scenario as a user who may read the program's files but not write them, as in an installation for all.
Then the home folder can't be written either: the program starts with the settings that are there, and says at the end
that it can't save them.

read_only_run.py UMBRANE_ON_STAGE RESOURCES SCENARIO
"""
import os
import shutil
import subprocess
import sys
import tempfile

from display import NOBODY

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

    result = play(scenario, home)
    subprocess.run(["chmod", "-R", "a-w", home], check=True)
    locked = os.path.join(folder, "locked.scenario")
    with open(locked, "w", encoding="utf-8") as text:
        text.write('new 100 100\ncolour #e01d2d\nquit\nitem "Go On Anyway"\n')
    result = result or play(locked, folder)
    subprocess.run(["chmod", "-R", "u+w", installed, home], check=True)
sys.exit(result)
