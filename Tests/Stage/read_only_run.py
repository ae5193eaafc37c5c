#!/usr/bin/env python3
"""Plays a scenario as a user who may read the program's files but not write them, as in an installation for all.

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
    result = subprocess.run([program, scenario], cwd=home, env=dict(environment, HOME=home), **NOBODY)
    subprocess.run(["chmod", "-R", "u+w", installed], check=True)
sys.exit(result.returncode)
