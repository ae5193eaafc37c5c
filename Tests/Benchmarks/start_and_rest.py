#!/usr/bin/env python3
"""How long the program takes from its start to its menu bar, how much memory it has then, and what it costs while a new
picture and all palettes are open and nobody does anything: start_and_rest.py PROGRAM [SECONDS OF REST] [PICTURE.png]
"""
import os
import subprocess
import sys
import tempfile
import time

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "Stage"))
from display import Display, wait_for  # noqa: E402

STARTS = 5
MEDIA_SWITCH = 26, 502  # in the toolbox


def processor_seconds(process):
    with open(f"/proc/{process.pid}/stat") as file:
        fields = file.read().rsplit(")", 1)[1].split()
    return (int(fields[11]) + int(fields[12])) / os.sysconf("SC_CLK_TCK")


def megabytes(process):
    with open(f"/proc/{process.pid}/status") as file:
        return next(int(line.split()[1]) for line in file if line.startswith("VmHWM")) / 1024


def shows_menus(display):
    """The first title stands in the menu bar, in light letters."""
    return max(display.rows()[11][17 * 4 : 75 * 4]) > 200


def open_all_palettes(display):
    """In a run of its own, whose layout the later ones find."""
    process = subprocess.Popen([sys.argv[1]], env=display.environment)
    wait_for(lambda: shows_menus(display), "the program stands")
    time.sleep(1)
    for key in "Escape", "ctrl+4", "ctrl+5", "F1":
        display.user("key", key)
        time.sleep(0.3)
    display.user("mousemove", *MEDIA_SWITCH, "click", 1, "sleep", 0.3, "key", "ctrl+q")
    process.wait(20)


def main():
    rest = float(sys.argv[2]) if len(sys.argv) > 2 else 10
    with tempfile.TemporaryDirectory() as folder, Display(folder) as display:
        display.environment.update(XDG_CONFIG_HOME=folder, XDG_DATA_HOME=folder, XDG_STATE_HOME=folder)
        open_all_palettes(display)
        time.sleep(0.5)
        times = []
        for _ in range(STARTS):
            begin = time.perf_counter()
            process = subprocess.Popen([sys.argv[1]], env=display.environment)
            while not shows_menus(display):
                if process.poll() is not None:
                    sys.exit("the program has ended by itself")
                time.sleep(0.002)
            times.append(time.perf_counter() - begin)
            if len(times) < STARTS:
                process.kill()
                process.wait()
                time.sleep(0.5)
        print(f"usable after {min(times):.3f} s at best, {max(times):.3f} s at worst; "
              f"{megabytes(process):.0f} MB")
        for key in "ctrl+n", "Return":
            time.sleep(1)
            display.user("key", key)
        time.sleep(2)
        before = processor_seconds(process)
        time.sleep(rest)
        print(f"at rest {100 * (processor_seconds(process) - before) / rest:.1f} % of a core")
        if len(sys.argv) > 3:
            display.write_png(sys.argv[3])
        process.kill()
        process.wait()


main()
