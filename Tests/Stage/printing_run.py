#!/usr/bin/env python3
"""Prints one picture in every way, to files and to a print service of its own, and has an interpreter judge the pages.

printing_run.py UMBRANE_ON_STAGE [FOLDER]    the folder keeps what was printed
"""
import glob
import os
import re
import socket
import subprocess
import sys
import tempfile

from display import wait_for

# Four fields of 100 by 100, at 72 pixels to the inch, under a name that would end a PostScript text.
FIELDS = {"#00a0e4": (50, 50), "#e4087e": (150, 50), "#ffee00": (50, 150), "#000000": (150, 150)}
PICTURE = "new 200 200\n" + "".join(
    f'colour {colour}\nkey m\ndrag page {x - 50} {y - 50} to {x + 50} {y + 50}\nmenu "Edit" "Fill…"\nkey return\n'
    'key d with command\n' for colour, (x, y) in FIELDS.items()
) + 'menu "File" "Save As…"\ntype "a) quit (en-tête d’œuvre – “2…”"\nkey return\n'


def job(destination, kind, name=None, more=""):
    """Destinations and kinds are counted from the top of their lists."""
    return (f'menu "File" "Print…"\nitem 3\nkey home\n' + "key down\n" * destination + f"key return\nitem {5 + kind}\n{more}"
            f'picture dialog\nitem "Print"\n' + (f'type "{name}"\nkey return\n' if name else ""))


PRINTER, PDF, POSTSCRIPT = range(3)
DOTS, COLOUR, PLATES, GREY = range(4)
SCENARIO = (PICTURE + job(PRINTER, COLOUR) + job(PDF, COLOUR, "colour") + job(POSTSCRIPT, DOTS, "dots")
            + job(POSTSCRIPT, GREY, "grey") + job(POSTSCRIPT, PLATES, "plates")
            + job(POSTSCRIPT, PLATES, "two", 'item 9\nkey a with command\ntype "2"\nkey tab\ntype "3"\n')
            + 'menu "File" "Page Setup…"\nitem "Wide"\npicture setup\nitem "OK"\n'
            + job(POSTSCRIPT, DOTS, "wide", 'item "Size to fit the page"\n')
            # A photograph says 72 pixels to the inch, and has many more once it fits the page, as is still chosen.
            + "new 2000 1000\n" + job(POSTSCRIPT, DOTS, "photograph"))


def start_service(folder):
    for name in ("spool", "cache", "state", "ppd"):
        os.mkdir(f"{folder}/{name}")
    with open(f"{folder}/cupsd.conf", "w") as file:
        file.write(f"Listen {folder}/socket\nPreserveJobFiles Yes\nDefaultAuthType None\n"
                   "<Policy default>\n<Limit All>\nOrder deny,allow\n</Limit>\n</Policy>\n")
    with open(f"{folder}/cups-files.conf", "w") as file:
        file.write(f"FileDevice Yes\nServerRoot {folder}\nRequestRoot {folder}/spool\nCacheDir {folder}/cache\n"
                   f"StateDir {folder}/state\nTempDir {folder}/cache\nErrorLog {folder}/errors\nAccessLog /dev/null\n"
                   f"PageLog /dev/null\nPrintcap {folder}/printcap\n")
    with open(f"{folder}/printers.conf", "w") as file:
        file.write("<DefaultPrinter Studio>\nDeviceURI file:///dev/null\nState Idle\nAccepting Yes\n</DefaultPrinter>\n")
    service = subprocess.Popen(["/usr/sbin/cupsd", "-f", "-c", f"{folder}/cupsd.conf", "-s", f"{folder}/cups-files.conf"])
    wait_for(lambda: os.path.exists(f"{folder}/socket"), "the print service listens")
    return service


class Page:
    def __init__(self, path):
        with open(path, "rb") as file:
            data = file.read()
        head = re.match(rb"P6\n(?:#.*\n)*(\d+) (\d+)\n255\n", data)
        self.width, self.height, self.pixels = int(head[1]), int(head[2]), data[head.end():]

    def at(self, x, y):
        start = 3 * (y * self.width + x)
        return tuple(self.pixels[start:start + 3])

    def fields(self, scale=1):
        """The colours of the fields, when the picture lies in the middle."""
        return [self.at(self.width // 2 + (x - 100) * scale, self.height // 2 + (y - 100) * scale) for x, y in FIELDS.values()]

    def painted_width(self):
        return sum(self.at(x, self.height // 2 - 20) != (255, 255, 255) for x in range(self.width))


def pages(path):
    said = subprocess.run(["gs", "-q", "-dSAFER", "-dBATCH", "-dNOPAUSE", "-sDEVICE=ppmraw", "-r72",
                           f"-sOutputFile={path}-%d.ppm", path], capture_output=True, text=True)
    expect(said.returncode == 0 and not said.stdout, f"{path} is sound: {said.stdout}")
    return [Page(name) for name in sorted(glob.glob(f"{path}-*.ppm"))]


def expect(condition, what):
    if not condition:
        sys.exit("not true: " + what)


def judge(files, spooled):
    colours = [tuple(bytes.fromhex(colour[1:])) for colour in FIELDS]
    for path in (spooled, f"{files}/colour.pdf", f"{files}/dots.ps"):
        page, = pages(path)
        expect(page.fields() == colours, f"{path} has the picture's colours, not {page.fields()}")
        expect(abs(page.painted_width() - 200) <= 1, f"{path} has it at its size, not {page.painted_width()} points")
    grey, = pages(f"{files}/grey.ps")
    expect([field[0] for field in grey.fields()] == [119, 86, 216, 0], f"grey is the luminance, not {grey.fields()}")

    plates = [[field[0] for field in page.fields()] for page in pages(f"{files}/plates.ps")]
    expect(len(plates) == 4, "there are four plates")
    for ink, levels in enumerate(plates):
        expect(levels[ink] < 50 and all(level > 200 for other, level in enumerate(levels) if other != ink),
               f"plate {ink} has its own field only, not {levels}")
    expect([[field[0] for field in page.fields()] for page in pages(f"{files}/two.ps")] == plates[1:3], "a range of plates")

    text = subprocess.run(["gs", "-q", "-dSAFER", "-dBATCH", "-dNOPAUSE", "-sDEVICE=txtwrite", "-sOutputFile=-",
                           f"{files}/plates.ps"], capture_output=True, text=True, encoding="utf-8").stdout
    expect("a) quit (en-tête d’œuvre – “2…”" in text, f"the plates name the picture: {text}")

    wide, = pages(f"{files}/wide.ps")
    expect(wide.width > wide.height and wide.fields(2) == colours and wide.painted_width() > 0.9 * wide.height,
           "a wide page is filled")
    with open(f"{files}/photograph.ps") as file:
        width = int(re.search(r"^(\d+) \d+ 8 \[", file.read(), re.M)[1])
    expect(2000 <= width < 2200, f"a photograph keeps its pixels, not {width} across the page")


def ask_silent_service(folder):
    """The dialog comes all the same when a service takes the call and never answers."""
    with open(f"{folder}/ask.scenario", "w") as file:
        file.write('new 100 100\nmenu "File" "Print…"\nitem "Cancel"\n')
    with socket.socket(socket.AF_UNIX) as silent:
        silent.bind(f"{folder}/silent")
        silent.listen()
        subprocess.run([sys.argv[1], "ask.scenario"], cwd=folder, check=True, timeout=60,
                       env=dict(os.environ, HOME=folder, CUPS_SERVER=f"{folder}/silent"))


def main(folder):
    with open(f"{folder}/print.scenario", "w") as file:
        file.write(SCENARIO)
    os.mkdir(f"{folder}/service")
    service = start_service(f"{folder}/service")
    try:
        environment = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")}
        subprocess.run([sys.argv[1], "print.scenario"], cwd=folder, check=True,
                       env=dict(environment, HOME=folder, TMPDIR=folder, CUPS_SERVER=f"{folder}/service/socket"))
    finally:
        service.terminate()
        service.wait()
    judge(f"{folder}/Documents", f"{folder}/service/spool/d00001-001")
    ask_silent_service(folder)


with tempfile.TemporaryDirectory() as temporary:
    main(sys.argv[2] if len(sys.argv) > 2 else temporary)
