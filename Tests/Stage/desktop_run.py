#!/usr/bin/env python3
"""Runs the drawing program on a real display server and works it from outside, as a user's hands would.

desktop_run.py PROGRAM [PICTURE.png]    77 when the tools for it are missing
"""
import os
import shutil
import struct
import subprocess
import sys
import tempfile
import time
import zlib

WIDTH, HEIGHT = 1600, 1000
SKIPPED = 77


class Screen:
    """The display server keeps its picture in a file, as an X window dump."""

    def __init__(self, folder):
        self.path = os.path.join(folder, "Xvfb_screen0")

    def rows(self):
        with open(self.path, "rb") as file:
            data = file.read()
        head = struct.unpack(">25I", data[:100])
        start, line, colours = head[0], head[12], head[19]
        first = start + colours * 12
        return [data[first + y * line : first + y * line + WIDTH * 4] for y in range(HEIGHT)]

    def pixel(self, x, y):
        blue, green, red = self.rows()[y][x * 4 : x * 4 + 3]
        return red, green, blue

    def write_png(self, path):
        raw = bytearray()
        for row in self.rows():
            line = bytearray(WIDTH * 3)
            line[0::3], line[1::3], line[2::3] = row[2::4], row[1::4], row[0::4]
            raw += b"\0" + line

        def chunk(kind, data):
            return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))

        with open(path, "wb") as file:
            file.write(b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", struct.pack(">2I5B", WIDTH, HEIGHT, 8, 2, 0, 0, 0)) +
                       chunk(b"IDAT", zlib.compress(bytes(raw))) + chunk(b"IEND", b""))


def wait_for(condition, what, seconds=20):
    end = time.time() + seconds
    while time.time() < end:
        if condition():
            return
        time.sleep(0.05)
    sys.exit(f"waited in vain until {what}")


def main():
    if not shutil.which("Xvfb") or not shutil.which("xdotool"):
        sys.exit(SKIPPED)
    with tempfile.TemporaryDirectory() as folder:
        reader, writer = os.pipe()
        server = subprocess.Popen(["Xvfb", "-displayfd", str(writer), "-screen", "0", f"{WIDTH}x{HEIGHT}x24",
                                   "-fbdir", folder], pass_fds=[writer], stderr=subprocess.DEVNULL)
        os.close(writer)
        program = None
        try:
            display = ":" + os.read(reader, 16).decode().strip()
            environment = dict(os.environ, DISPLAY=display, QT_QPA_PLATFORM="xcb", XDG_RUNTIME_DIR=folder)
            program = subprocess.Popen([sys.argv[1]], env=environment)
            work(Screen(folder), environment, program)
        finally:
            if program and program.poll() is None:
                program.kill()
            server.terminate()
            server.wait()


def work(screen, environment, program):
    def user(*does):
        subprocess.run(["xdotool", *map(str, does)], env=environment, check=True)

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

    window = subprocess.run(["xdotool", "search", "--onlyvisible", "--name", "Sketch"], env=environment,
                            capture_output=True, text=True).stdout.split()[0]
    user("windowsize", window, 1000, 700)
    wait_for(lambda: screen.pixel(1200, 300) == black and screen.pixel(300, 250) == black, "the desktop's window is smaller")
    user("key", "ctrl+q")
    if program.wait(20) != 0:
        sys.exit("the program has not ended well")


main()
