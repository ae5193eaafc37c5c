"""Lists the functions by which the areas add their rows to the control tables.

    control_areas.py <list to write> <source>...
"""
import pathlib
import re
import sys

out, *sources = map(pathlib.Path, sys.argv[1:])
names = sorted(name for source in sources
               for name in re.findall(r'^void (add_\w+_controls)\(ControlTables&', source.read_text(), re.M))
text = ''.join(f'AREA({name})\n' for name in names)
if not out.exists() or out.read_text() != text:
    out.parent.mkdir(parents=True, exist_ok=True)
    out.write_text(text)
