"""Finds numbers of resources in the code and says which of them no resource file holds.

    resource_numbers.py SOURCE-TREE FOLDER-OF-RESOURCE-FILES
"""
import pathlib
import re
import sys

from resource_files import read_fork

# The call, and what its arguments name: L a string list, S a string of it (of list 1 without L), or a resource type.
CALLS = {
    "GetIndString": ["", "L", "S"],
    "getindstring": ["", "L", "S"],
    "IndexedString": ["L", "S"],
    "message_text": ["S"],
    "say_of_file": ["S"],
    "stop_alert": ["S"],
    "stop_alert/3": ["L", "S"],
    "note_alert": ["S"],
    "caution_alert": ["S"],
    "stop_cancel_alert": ["S"],
    "stop_alrt": ["ALRT"],
    "note_alrt": ["ALRT"],
    "caution_alrt": ["ALRT"],
    "Alert": ["ALRT"],
    "StopAlert": ["ALRT"],
    "NoteAlert": ["ALRT"],
    "CautionAlert": ["ALRT"],
    "GetNewDialog": ["DLOG"],
    "GetMenu": ["MENU"],
    "GetCursor": ["CURS"],
    "set_cursor": ["CURS"],
    "GetCCursor": ["crsr"],
    "GetString": ["STR "],
}
CALL = re.compile(r"(?<![\w:>.~])(?:\w+::)*(" + "|".join({c.split("/")[0] for c in CALLS}) + r")\(([^;{}]*)")
OPTIONAL = {("STR#", 31, 3)}  # an addition to printed pages
CONSTANT = re.compile(r"\b(k\w+)\s*=\s*(-?\d+)\b")


def arguments(text):
    """The arguments of a call, split at the commas of its own level."""
    depth, parts = 0, [""]
    for c in text:
        depth += (c in "([") - (c in ")]")
        if depth < 0:
            return parts
        if c == "," and depth == 0:
            parts.append("")
        else:
            parts[-1] += c
    return parts


def asked_for(text):
    constants = shared | dict(CONSTANT.findall(text))
    for call in CALL.finditer(text):
        given = [constants.get(a.strip(), a.strip()) for a in arguments(call[2])]
        kinds = CALLS.get(f"{call[1]}/{len(given)}") or CALLS[call[1]]
        numbers = {k: int(g) for k, g in zip(kinds, given) if k and re.fullmatch(r"-?\d+", g)}
        line = text.count("\n", 0, call.start()) + 1
        if "S" in numbers and ("L" in numbers or "L" not in kinds):
            yield line, "STR#", numbers.get("L", 1), numbers["S"]
        for kind in numbers.keys() - {"L", "S"}:
            yield line, kind, numbers[kind], None


tree, folder = map(pathlib.Path, sys.argv[1:])
shared = {}
for header in sorted((tree / "Source").rglob("*.h")):
    found = CONSTANT.findall(header.read_text(encoding="utf-8"))
    shared |= {name: number for name, number in found if name.endswith(("List", "Message"))}
there = {}
for path in sorted(folder.rglob("*.rsrc")):
    there |= {(code.decode("mac_roman"), number): data for code, number, _, _, data in read_fork(path.read_bytes())}


def is_there(kind, number, string):
    data = there.get((kind, number))
    if data is None or string is None:
        return data is not None
    at = 2
    for _ in range(string - 1):
        at += 1 + data[at] if at < len(data) else 1
    return 1 <= string <= int.from_bytes(data[:2], "big") and data[at] > 0


missing = 0
for path in sorted(p for part in ("Source", "Platform") for p in (tree / part).rglob("*.cpp")):
    for line, kind, number, string in asked_for(path.read_text(encoding="utf-8")):
        if not is_there(kind, number, string) and (kind, number, string) not in OPTIONAL:
            missing += 1
            what = f"string {string} of list {number}" if string is not None else f"'{kind}' {number}"
            print(f"{path.relative_to(tree)}:{line}: error: no source in Resources/ holds {what}")
sys.exit(missing > 0)
