"""Names files of the document and the levels below it that include a header which is not for their level.

    levels.py SOURCE-TREE
"""
import pathlib
import re
import sys

# Lowest first, as ARCHITECTURE.md has them; the first that fits counts.
LEVELS = ["Platform/Basics", "Frameworks", "RIPLib", "Source/Core", "Platform", "Source/(Dialogs|Fonts|Tablet)",
          "Source/Document", "Source"]
BASICS, PLATFORM = LEVELS.index("Platform/Basics"), LEVELS.index("Platform")

def level_of(path):
    return next((at for at, folder in enumerate(LEVELS) if re.match(folder + "/", path)), -1)

def may_include(level, header):
    if level == PLATFORM:  # which stands beside those between it and the basics
        return header in (-1, BASICS, PLATFORM)
    return header <= level

root = pathlib.Path(sys.argv[1])
wrong = 0
for path in sorted(file for top in ("Frameworks", "Platform", "RIPLib", "Source") for file in (root / top).rglob("*.*")):
    name = str(path.relative_to(root))
    if path.suffix not in (".cpp", ".h", ".inc") or level_of(name) == len(LEVELS) - 1:
        continue
    for number, line in enumerate(path.read_text(encoding="utf-8").splitlines(), 1):
        header = re.match(r'#include "(.*)"', line)
        if header and not may_include(level_of(name), level_of(header[1])):
            wrong += 1
            print(f"{name}:{number}: error: {header[1]} is not for {LEVELS[level_of(name)]}/")
sys.exit(wrong > 0)
