"""A real display server without a screen, its picture, and the hands of a user."""
import os
import shutil
import struct
import subprocess
import sys
import time
import zlib

WIDTH, HEIGHT = 1600, 1000
SKIPPED = 77
NOBODY = {"user": 65534, "group": 65534, "extra_groups": []} if os.geteuid() == 0 else {}


def skip_without_tools():
    if not shutil.which("Xvfb") or not shutil.which("xdotool"):
        sys.exit(SKIPPED)


def wait_for(condition, what, seconds=20):
    end = time.time() + seconds
    while time.time() < end:
        if condition():
            return
        time.sleep(0.01)
    sys.exit(f"waited in vain until {what}")


class Display:
    """The server keeps its picture in a file, as an X window dump. Runs inside a `with`."""

    def __init__(self, folder):
        self.folder = folder
        self.path = os.path.join(folder, "Xvfb_screen0")

    def __enter__(self):
        reader, writer = os.pipe()
        self.server = subprocess.Popen(["Xvfb", "-displayfd", str(writer), "-screen", "0", f"{WIDTH}x{HEIGHT}x24",
                                        "-fbdir", self.folder], pass_fds=[writer], stderr=subprocess.DEVNULL)
        os.close(writer)
        with os.fdopen(reader) as answer:
            display = ":" + answer.readline().strip()
        self.environment = dict(os.environ, DISPLAY=display, QT_QPA_PLATFORM="xcb", XDG_RUNTIME_DIR=self.folder,
                                XDG_STATE_HOME=self.folder)
        return self

    def __exit__(self, *_):
        self.server.terminate()
        self.server.wait()

    def user(self, *does):
        """Moves the pointer and presses keys: arguments of xdotool."""
        subprocess.run(["xdotool", *map(str, does)], env=self.environment, check=True)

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
