"""Finds numbers of resources in the code and says which of them no resource file holds.

    resource_numbers.py SOURCE-TREE FOLDER-OF-RESOURCE-FILES
"""
import pathlib
import re
import sys

from resource_files import read_fork

# The call, and what its arguments name: L a string list, S a string of it (of list 1 without L), the list whose string
# it is, or a resource type. The number behind the slash is how many arguments that form of the call has.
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
    "CDialogHandler": ["DLOG"],
    "LiveDialog": ["DLOG"],
    "EffectDialog": ["DLOG"],
    "PresetDialog": ["DLOG"],
    "NearColourDialog": ["DLOG"],
    "GetMenu": ["MENU"],
    "GetCursor": ["CURS"],
    "set_cursor": ["CURS"],
    "GetCCursor": ["crsr"],
    "GetString": ["STR "],
    "ProgressScope": ["S"],
    "ProgressTitle": ["S", "L"],
    "AddSlider/6": ["", "", "", "", 2],
    "AddSlider/7": ["", "", "", 2],
    "show_hint": [400],
    "show_hint_once": [400],
    "show_hint_seldom": [400],
    "show_hint_until_rest": [400],
    "hint_is_due": [400],
}
CALL = re.compile(r"(?<![\w:>.~])(?:\w+::)*(" + "|".join({c.split("/")[0] for c in CALLS}) + r")(?: \w+)?[({]")
STEP_NAMES, VALUE_NAMES = 17, 24  # string lists: of undo steps by their commands, and of the rows of the script list
# A field without a keyword, which could name its row; a pop-up's row is named by its menu.
LABEL = re.compile(r"\{nullptr, k\w+Field\b[^{};]*\{(\d+)(?:, (?!list_row::kPopup)[^{}]*)?\}")
POPUP = re.compile(r"\{(\w+), list_row::kPopup\b")
UNNAMED_TITLE = re.compile(r"\b((?:change|read)_rows|EffectProgress \w+)\((\w+), (?=\{)")  # of long work
TAKES_COMMAND = re.compile(r"\b(\w+)\([^;{}()]*\bint16_t (?:undo_)?command\b")  # and names an undo step with it
COMMAND = re.compile(r"\b(?:token_\w+|k\w+Command)\b")
OPTIONAL = {("STR#", 31, 3)}  # an addition to printed pages
CONSTANT = re.compile(r"\b(k\w+)\s*=\s*(-?\d+)\b")


def arguments(text):
    """The arguments of a call, split at the commas of its own level."""
    depth, parts = 0, [""]
    for c in text:
        depth += (c in "([{") - (c in ")]}")
        if depth < 0:
            return parts
        if c == "," and depth == 0:
            parts.append("")
        else:
            parts[-1] += c
    return parts


def calls(pattern, text):
    for call in pattern.finditer(text):
        yield call, arguments(text[call.end() : call.end() + 2000])


def asked_for(text):
    constants = shared | dict(CONSTANT.findall(text))
    text = UNNAMED_TITLE.sub(r"\1(\2, ProgressTitle", text)
    for call, given in calls(CALL, text):
        given = [constants.get(a.strip(), a.strip()) for a in given]
        kinds = CALLS.get(f"{call[1]}/{len(given)}") or CALLS.get(call[1], [])
        numbers = {k: int(g) for k, g in zip(kinds, given) if k and re.fullmatch(r"-?\d+", g)}
        if "S" in numbers and ("L" in numbers or "L" not in kinds or len(given) == 1):
            yield call, "STR#", numbers.get("L", 1), numbers["S"]
        for kind in numbers.keys() - {"L", "S"}:
            if isinstance(kind, str):
                yield call, kind, numbers[kind], None
            elif numbers[kind]:
                yield call, "STR#", kind, numbers[kind]
    for field in LABEL.finditer(text):
        if field[1] != "0":
            yield field, "STR#", VALUE_NAMES, int(field[1])
    for field in POPUP.finditer(text):
        if (menu := constants.get(field[1], field[1])).isdigit():
            yield field, "MENU", int(menu), None
    for call, given in calls(opens_step, text):
        for command in {c for a in given for c in COMMAND.findall(a.split(",")[0])} & commands.keys():
            yield call, "STR#", STEP_NAMES, commands[command]


tree, folder = map(pathlib.Path, sys.argv[1:])
shared = {}
for header in sorted((tree / "Source").rglob("*.h")):
    found = CONSTANT.findall(header.read_text(encoding="utf-8"))
    shared |= {name: number for name, number in found if name.endswith(("List", "Message"))}
hints = re.search(r"namespace LayerHint \{.*?\}", (tree / "Source/CanvasOps/Layers/LayerHints.h").read_text(), re.S)[0]
shared |= {f"LayerHint::{name}": number for name, number in re.findall(r"(\w+) = (\d+)", hints)}
sources = {path: path.read_text(encoding="utf-8") for part in ("Source", "Platform")
           for path in sorted((tree / part).rglob("*.cpp"))}
openers = {name for text in sources.values() for name in TAKES_COMMAND.findall(text)} | {"run_effect", "apply_effect"}
opens_step = re.compile(r"\b(?:" + "|".join(openers) + r")(?: \w+)?\(")
vocabulary = (tree / "Source/Scripting/Vocabulary.inc").read_text(encoding="utf-8")
commands = {f"token_{name}": int(number) for name, number in re.findall(r"^TOKEN\((\w+), (\d+)", vocabulary, re.M)}
commands |= {name: int(number)
             for name, number in CONSTANT.findall((tree / "Source/Document/Undo/StepCommands.h").read_text())}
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


def items_of(menu):
    at, count = 15 + there[("MENU", menu)][14], 0
    data = there[("MENU", menu)]
    while data[at]:
        at, count = at + data[at] + 5, count + 1
    return count


def values_of(header, name):
    """How many values an enumeration has before its `End`; the last one of them."""
    values = re.search(rf"namespace {name} \{{\s*enum[^{{]*\{{(.*?)\bEnd\b", (tree / header).read_text(), re.S)[1]
    names = re.findall(r"(\w+)(?: = \d+)?,", values)
    return len(names), names[-1]


missing = 0


def expect(condition, file, what, header):
    global missing
    if not condition:
        missing += 1
        print(f"Resources/{file}: error: {what} must name each value of {header}")


methods = re.findall(r"kCombine\w+ = (\d+)", (tree / "RIPLib/Source/Combine/CombineSetup.h").read_text())
expect(items_of(132) == int(methods[-1]) + 1, "Layers.xml", "the menu \"Composite Method\"", "CombineSetup.h")
BRUSH = "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
for menus, name in {(2140,): "DabType", (2141,): "StrokeType", (2142,): "BrushSource", (2143, 2144): "DabProfile",
                    (2145,): "ColorVariability", (2147,): "LiquidInkType", (102,): "Animator", (100,): "Animator",
                    (533,): "Animator"}.items():
    count, last = values_of(BRUSH, name)
    # Only a nozzle's ranks go on in turn: where that is the last, the other menus end before it.
    count -= last == "Sequential" and menus != (102,)
    expect(sum(map(items_of, menus)) == count, "BrushSettings.xml", f"menu {menus[-1]}", f"{name} in {BRUSH}")
TOOLS = "Source/DocumentView/Tools/Tool.h"
tools = values_of(TOOLS, "ToolNumber")[0]
expect(items_of(9) == tools, "ScriptList.xml", "the menu \"Tool\"", TOOLS)
guide = (tree / "Resources/Pages/Help/Guide/tools.html").read_text(encoding="utf-8")
expect(re.findall(r"^  (\d+): \[", guide, re.M) == [str(n + 1) for n in range(tools)], "Pages/Help/Guide/tools.html",
       "the page", TOOLS)
UNITS = "Source/Dialogs/LengthUnits.h"
expect(all(is_there("STR#", 6, n + 1) for n in range(values_of(UNITS, "LengthUnit")[0])), "Palettes.xml", "list 6", UNITS)
for path, text in sources.items():
    for match, kind, number, string in asked_for(text):
        if not is_there(kind, number, string) and (kind, number, string) not in OPTIONAL:
            missing += 1
            what = f"string {string} of list {number}" if string is not None else f"'{kind}' {number}"
            line = text.count("\n", 0, match.start()) + 1
            print(f"{path.relative_to(tree)}:{line}: error: no source in Resources/ holds {what}")
sys.exit(missing > 0)
