"""Names the lines of Source/Pending.cpp whose services are built by now: pending_services.py FOLDER_OF_THE_ARCHIVES.

Such a line keeps a command disabled, or takes the place of the real service in another linker's order.
"""
import pathlib
import subprocess
import sys


def defined(archive):
    listing = subprocess.run(["nm", "-C", "--defined-only", archive], capture_output=True, text=True, check=True)
    fields = (line.split(maxsplit=2) for line in listing.stdout.splitlines())
    return {f[2] for f in fields if len(f) == 3 and f[1] in "TBD"}


folder = pathlib.Path(sys.argv[1])
built = set().union(*(defined(a) for a in folder.glob("lib*.a") if a.name != "libpending.a"))
pending = defined(folder / "libpending.a")
stale = sorted(pending & built)
print(*(f"Source/Pending.cpp: {name} is built elsewhere" for name in stale), sep="\n")
sys.exit(bool(stale))
