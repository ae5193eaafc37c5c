#!/usr/bin/env python3
"""Installs Umbrane; a user without rights then paints with that copy on a real display server, and saves.

painting_run.py BUILD_FOLDER [PICTURE.png]    77 when the tools for it are missing
"""
import os
import pathlib
import subprocess
import sys
import tempfile
import time

from display import NOBODY, Display, skip_without_tools, wait_for

WHITE = (255, 255, 255)


def main():
    skip_without_tools()
    with tempfile.TemporaryDirectory() as folder, Display(folder) as display:
        prefix, home = pathlib.Path(folder, "prefix"), pathlib.Path(folder, "home")
        subprocess.run(["cmake", "--install", sys.argv[1], "--prefix", prefix], check=True, stdout=subprocess.DEVNULL)
        os.chmod(folder, 0o755)
        home.mkdir()
        home.chmod(0o777)
        environment = {name: value for name, value in display.environment.items() if not name.startswith("XDG_")}
        # Without any client the server forgets the key.
        hand = subprocess.Popen(["xdotool", *"mousemove 300 400 keydown shift sleep 60".split()], env=display.environment)
        time.sleep(0.3)
        program = subprocess.Popen([prefix / "bin/umbrane"], cwd=home, env=dict(environment, HOME=home), **NOBODY)
        try:
            keep_workspaces(display)
            hand.kill()
            hand.wait()
            work(display)
            end_session(display, program)
            if not list(home.rglob("Untitled*.rif")):
                sys.exit("the picture is not saved")
        finally:
            program.kill()
            program.wait()


def keep_workspaces(screen):
    """With Shift held the program asks whether to start as new. Its blue button keeps everything."""
    def is_blue():
        return screen.pixel(842, 468)[2] > 200
    wait_for(is_blue, "the program asks")
    time.sleep(0.3)
    screen.user("keyup", "shift", "key", "Return")
    wait_for(lambda: not is_blue(), "the program goes on")


def work(screen):
    user = screen.user
    time.sleep(0.5)
    user("key", "ctrl+n")
    time.sleep(0.5)
    user("key", "Return")
    wait_for(lambda: screen.pixel(500, 400) == WHITE, "a new picture is open")

    user("mousemove", 450, 400, "mousedown", 1)
    for x in range(460, 701, 10):
        user("mousemove", x, 400)
    wait_for(lambda: all(screen.pixel(x, 400) != WHITE for x in range(460, 680, 20)), "paint follows the pointer", 0.5)
    if len(sys.argv) > 2:
        screen.write_png(sys.argv[2])
    user("key", "Escape")
    time.sleep(0.3)
    for x in range(710, 801, 10):
        user("mousemove", x, 400)
    time.sleep(0.3)
    if screen.pixel(770, 400) != WHITE:
        sys.exit("the stroke goes on after Escape")
    user("mouseup", 1)
    time.sleep(0.3)
    user("key", "ctrl+z")
    wait_for(lambda: all(screen.pixel(x, 400) == WHITE for x in range(460, 680, 20)), "the stroke is undone")
    user("key", "ctrl+y")
    wait_for(lambda: all(screen.pixel(x, 400) != WHITE for x in range(460, 680, 20)), "the stroke is back")


def end_session(screen, program):
    """The window names the picture, and a request to end waits for what is to become of it."""
    screen.user("search", "--name", "^Untitled.*Umbrane")
    program.terminate()
    time.sleep(1)
    if program.poll() is not None:
        sys.exit("unsaved work is thrown away when the program is asked to end")
    screen.user("key", "Return")  # Save
    time.sleep(1)
    screen.user("key", "Return")  # under the name that is offered
    wait_for(lambda: program.poll() == 0, "the program has ended")


main()
