#!/usr/bin/env python3
"""The server of a network folder stops answering, for good. The program still starts when the user's documents lie
there, Open says that they can't be reached, and a picture that was open from there can be saved elsewhere. Where a
server does answer, a link to a picture there opens, although lists show it as a folder. In a home that a program
passes on, like an encrypted one, or that the system mounts when its user comes, two names of a picture are one
picture. A disk that doesn't tell how much room it has takes pictures. A file that can't be replaced, as where
another program holds it, gets no backup. A first start finds the disk nearly full, says so once and goes on.

lost_network_run.py UMBRANE_ON_STAGE (as root, who may mount such a folder; no other program sees it)
"""
import ctypes
import os
import struct
import subprocess
import sys
import tempfile

from display import SKIPPED, wait_for

NEW_NAME_SPACE, PRIVATE, BIND = 0x20000, 0x44000, 0x1000
SAVED_THERE = """
new 300 1600
menu "File" "Save As…"
type "far"
key return
wait 1
picture saved
""" + "picture waiting\n" * 60
SAVED_ELSEWHERE = """
drag page 20 10 to 160 10
shell "date +%s%N > asked"
key s with command
item "OK" # the network doesn't answer
shell "test $(($(date +%s%N) - $(cat asked))) -lt 6000000000" # as no disk has to start there
key a with command
type "~/near"
key return
wait 1
expect file near.rif
picture done
"""
STARTED = """
new 300 200
menu "File" "Open…"
type "~"
key return
key down # to Documents
key return
key return # it does not answer
type "~/Documents/sea.bmp"
key return
key return
key escape
picture done
"""
LINKED = """
menu "File" "Open…"
type "~/Documents"
key return
key down
key return
expect front "view.bmp @ 100%"
"""
OPENED_TWICE = """
open Documents/view.bmp
open Server/sea.bmp
expect front "view.bmp @ 100%"
"""
SAVED_AT_HOME = """
new 30 20
menu "File" "Save As…"
type "far"
key return
expect file home/Documents/far.rif
"""
HELD = """
new 30 20
shell "mkdir -p home/Documents; cd home/Documents; echo theirs > held.rif; mount --bind held.rif held.rif"
menu "File" "Save As…"
type "held"
key return
item "Replace"
item "OK" # it can't be created
key escape
shell "cd home/Documents; umount held.rif; grep -q theirs held.rif; ls | grep -c held | grep -qx 1"
"""
STARTED_ON_FULL_DISK = """
item "OK" # not all of the workspace could be made
new 30 20
discard
quit
item "Go On Anyway"
"""

libc = ctypes.CDLL(None)


def goes_through(lines, mark=None, kind=b"fuse.sshfs"):
    with tempfile.TemporaryDirectory() as folder:
        documents = f"{folder}/Documents"
        os.mkdir(documents)
        with open(f"{folder}/run.scenario", "w", encoding="utf-8") as text:
            text.write(lines)
        environment = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")}

        def start():
            return subprocess.Popen([os.path.abspath(sys.argv[1]), "run.scenario"], cwd=folder,
                                    env=dict(environment, HOME=folder))

        run = start() if mark else None
        if mark:
            wait_for(lambda: os.path.exists(f"{folder}/{mark}"), "the picture is saved")
        server = os.open("/dev/fuse", os.O_RDWR)  # nobody reads what is asked there
        options = f"fd={server},rootmode=40000,user_id=0,group_id=0".encode()
        if libc.mount(b"me@server:", documents.encode(), kind, 0, options):
            sys.exit(SKIPPED)
        run = run or start()
        try:
            wait_for(lambda: run.poll() is not None or os.path.exists(f"{folder}/done.png"), "the program answers", 60)
            return os.path.exists(f"{folder}/done.png")
        finally:
            os.close(server)  # whoever still waits gets an error
            run.wait()
            libc.umount2(documents.encode(), 2)


def opens_linked_picture(lines, *mounts):
    with tempfile.TemporaryDirectory() as folder:
        for name in "Documents", "Server":
            os.mkdir(f"{folder}/{name}")
        os.symlink(f"{folder}/Server/sea.bmp", f"{folder}/Documents/view.bmp")
        header = struct.pack("<2s6I2H6I", b"BM", 54 + 40 * 120, 0, 54, 40, 40, 40, 1, 24, 0, 40 * 120, 2835, 2835, 0, 0)
        with open(f"{folder}/Server/sea.bmp", "wb") as picture:
            picture.write(header + b"\x80" * 40 * 120)
        with open(f"{folder}/run.scenario", "w", encoding="utf-8") as text:
            text.write(lines)
        with open(f"{folder}/mounts", "w", encoding="utf-8") as table:
            table.write("22 1 8:1 / / rw - ext4 /dev/sda1 rw\n")
            for number, (path, kind) in enumerate(mounts, 50):
                place = os.path.normpath(f"{folder}/{path}")
                table.write(f"{number} 22 0:{number} / {place} rw - {kind} elsewhere rw\n")

        def show_mounts():
            libc.mount(f"{folder}/mounts".encode(), b"/proc/self/mountinfo", None, BIND, None)

        environment = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")}
        return subprocess.run([os.path.abspath(sys.argv[1]), "run.scenario"], cwd=folder, preexec_fn=show_mounts,
                              env=dict(environment, HOME=folder)).returncode == 0


def plays_at_home_on_disk(size, lines):
    with tempfile.TemporaryDirectory() as folder:
        home = f"{folder}/home"
        os.mkdir(home)
        libc.mount(b"none", home.encode(), b"tmpfs", 0, size)
        with open(f"{folder}/run.scenario", "w", encoding="utf-8") as text:
            text.write(lines)
        environment = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")}
        run = subprocess.run([os.path.abspath(sys.argv[1]), "run.scenario"], cwd=folder,
                             env=dict(environment, HOME=home))
        libc.umount2(home.encode(), 2)
        return run.returncode == 0


if not os.access("/dev/fuse", os.W_OK) or libc.unshare(NEW_NAME_SPACE) or libc.mount(None, b"/", None, PRIVATE, None):
    sys.exit(SKIPPED)
if not goes_through(STARTED):
    sys.exit("the program does not start")
if not goes_through(SAVED_THERE + SAVED_ELSEWHERE, "saved.png", b"fuse.gvfsd-fuse"):
    sys.exit("the picture can not be saved elsewhere")
if not opens_linked_picture(LINKED, ("Server", "nfs4")):
    sys.exit("a linked picture does not open")
for home in [("", "fuse.gocryptfs")], [("..", "autofs"), ("", "nfs4")], [("..", "autofs"), ("", "tmpfs")]:
    if not opens_linked_picture(OPENED_TWICE, *home):
        sys.exit("a linked picture opens twice")
if not plays_at_home_on_disk(b"size=0", SAVED_AT_HOME):  # without a limit
    sys.exit("a disk that does not tell its room takes no picture")
if not plays_at_home_on_disk(b"size=0", HELD):
    sys.exit("a file that can not be replaced leaves a backup")
if not plays_at_home_on_disk(b"size=300k", STARTED_ON_FULL_DISK):
    sys.exit("the program does not start where the disk is nearly full")
