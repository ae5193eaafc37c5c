#!/usr/bin/env python3
"""Runs the drawing program on a real display server and works it from outside, as a user's hands would.

desktop_run.py PROGRAM [PICTURE.png]    77 when the tools for it are missing
"""
import subprocess
import sys
import tempfile

from display import Display, skip_without_tools, wait_for


def main():
    skip_without_tools()
    with tempfile.TemporaryDirectory() as folder, Display(folder) as display:
        program = subprocess.Popen([sys.argv[1]], env=display.environment)
        try:
            work(display, program)
        finally:
            if program.poll() is None:
                program.kill()


def work(screen, program):
    user = screen.user
    black, white = (0, 0, 0), (255, 255, 255)
    wait_for(lambda: screen.pixel(300, 300) == white, "the window is there")
    user("mousemove", 200, 250, "mousedown", 1)
    for x in range(210, 401, 10):
        user("mousemove", x, 250)
    user("mouseup", 1)
    wait_for(lambda: screen.pixel(300, 250) == black, "a line is drawn")

    ground = screen.pixel(100, 34)
    user("mousemove", 75, 12, "click", 1)
    wait_for(lambda: screen.pixel(100, 34) != ground, "a menu is open")
    if len(sys.argv) > 2:
        screen.write_png(sys.argv[2])
    user("key", "Escape")
    wait_for(lambda: screen.pixel(100, 34) == ground, "the menu is closed")

    user("mousemove", 25, 12, "click", 1)
    user("mousemove", 40, 36, "click", 1)
    wait_for(lambda: screen.pixel(600, 330) not in (black, white), "a question lies over the window")
    user("key", "Escape")
    wait_for(lambda: screen.pixel(600, 330) == white, "the question is answered")

    user("mousemove", 655, 475, "mousedown", 1, "mousemove", 755, 575, "mouseup", 1)
    wait_for(lambda: screen.pixel(700, 500) == white, "the window is larger")

    window = subprocess.run(["xdotool", "search", "--onlyvisible", "--name", "Sketch"], env=screen.environment,
                            capture_output=True, text=True).stdout.split()[0]
    user("windowsize", window, 1000, 700)
    wait_for(lambda: screen.pixel(1200, 300) == black and screen.pixel(300, 250) == black, "the desktop's window is smaller")
    user("key", "ctrl+q")
    if program.wait(20) != 0:
        sys.exit("the program has not ended well")


main()
