#!/usr/bin/env python3
"""Paints with Umbrane on a real display server: the paint shows while the pointer moves.

painting_run.py UMBRANE [PICTURE.png]    77 when the tools for it are missing
"""
import subprocess
import sys
import tempfile
import time

from display import Display, skip_without_tools, wait_for

WHITE = (255, 255, 255)


def main():
    skip_without_tools()
    with tempfile.TemporaryDirectory() as folder, Display(folder) as display:
        program = subprocess.Popen([sys.argv[1]], env=display.environment)
        try:
            work(display)
            end_session(display, program)
        finally:
            program.kill()
            program.wait()


def work(screen):
    user = screen.user
    wait_for(lambda: screen.pixel(300, 400) != (0, 0, 0), "the program is there")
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


def end_session(screen, program):
    """The window names the picture, and a request to end waits for what is to become of it."""
    screen.user("search", "--name", "^Untitled.*Umbrane")
    program.terminate()
    time.sleep(1)
    if program.poll() is not None:
        sys.exit("unsaved work is thrown away when the program is asked to end")
    screen.user("key", "d")
    wait_for(lambda: program.poll() == 0, "the program has ended")


main()
