#!/usr/bin/env python3
"""Copies between Umbrane and other programs on a Wayland desktop, which itself is a window of a display without a screen.

wayland_run.py BUILD_FOLDER [PICTURE.png]    77 when the tools for it are missing
"""
import os
import shutil
import subprocess
import sys
import tempfile
import time

from display import SKIPPED, Display, skip_without_tools, wait_for

BLUE = (79, 143, 230)  # of the first button
RED = (200, 30, 40)
WHITE = (255, 255, 255)


def main():
    skip_without_tools()
    if not shutil.which("weston") or not shutil.which("wl-paste"):
        print("not tried: weston or wl-clipboard is missing")
        sys.exit(SKIPPED)
    with tempfile.TemporaryDirectory() as folder, Display(folder) as display:
        desktop = subprocess.Popen(["weston", "--no-config", "--backend=x11-backend.so", "--use-pixman", "--socket=desk",
                                    "--width=1600", "--height=1000"], env=display.environment, stderr=subprocess.DEVNULL)
        programs = [desktop]
        try:
            wait_for(lambda: os.path.exists(f"{folder}/desk"), "the desktop is there")
            wait_for(lambda: display.pixel(800, 10) != (0, 0, 0), "its panel is there")
            os.makedirs(f"{folder}/.local/state/umbrane")
            with open(f"{folder}/.local/state/umbrane/window", "w") as state:
                state.write("1440 900 maximised\n")  # or the desktop puts the window anywhere
            environment = {name: value for name, value in display.environment.items()
                           if name != "DISPLAY" and not name.startswith("XDG_")}
            environment |= {"HOME": folder, "XDG_RUNTIME_DIR": folder, "WAYLAND_DISPLAY": "desk", "QT_QPA_PLATFORM": "wayland"}
            programs.append(subprocess.Popen([f"{sys.argv[1]}/umbrane"], env=environment))
            work(display, environment, folder)
        finally:
            if len(sys.argv) > 2:
                display.write_png(sys.argv[2])
            for program in reversed(programs):
                program.kill()
                program.wait()


def work(screen, environment, folder):
    def shortcut(letter):
        """As slowly as a hand: the copy is made while both keys are held."""
        screen.user("keydown", "ctrl", "keydown", letter, "sleep", 0.3, "keyup", letter, "keyup", "ctrl")

    def is_page(colour):
        return screen.pixel(725, 560) == colour

    def pasted(*options):
        return subprocess.run(["wl-paste", *options], env=environment, capture_output=True, timeout=20).stdout

    wait_for(lambda: screen.pixel(860, 573) == BLUE, "the window is there")
    time.sleep(0.5)
    shortcut("n")
    screen.user("key", "Return")
    wait_for(lambda: is_page(WHITE), "a new picture is open")
    shortcut("a")
    shortcut("c")
    if pasted("--list-types").split() != [b"image/png"]:
        sys.exit("other programs are not offered the copy")
    picture = f"{folder}/red.png"
    with open(picture, "wb") as file:
        file.write(pasted("--type", "image/png"))
    colour = subprocess.check_output(["convert", picture, "-scale", "1x1!", "-depth", "8", "rgb:-"])
    if colour != b"\xff\xff\xff":
        sys.exit("other programs get another picture")

    subprocess.run(["convert", "-size", "300x200", "xc:rgb(%d,%d,%d)" % RED, picture], check=True)
    with open(picture, "rb") as file:
        subprocess.run(["wl-copy", "--type", "image/png"], stdin=file, env=environment, check=True,
                       stderr=subprocess.DEVNULL)
    # On its title: the desktop takes its time to give the keys back. It follows the pointer from where it takes it to be,
    # which isn't always right at first: in the corner both agree.
    screen.user("mousemove", 0, 0, "mousemove", 800, 46, "click", 1)
    shortcut("v")
    wait_for(lambda: is_page(RED), "what another program copied is pasted")


main()
