"""Names the functions of commands without a row in the command table, which nothing can run, and effects that no round
trip tries.

    command_functions.py SOURCE-TREE
"""
import pathlib
import re
import sys

FUNCTION = re.compile(r"^(?:void (?=CMD)|EFFECT_COMMAND\()(\w+)(?:, |\(const CMDParams&[^)]*\) \{)", re.M)

source = pathlib.Path(sys.argv[1]) / "Source"
rows = (source / "Program/Commands/Commands.tsv").read_text(encoding="utf-8").splitlines()
known = {row.split("\t")[2]: row.split("\t")[5].partition(" ")[2] for row in rows if row and not row.startswith("#")}
known["CMDNothing"] = ""
trips = "".join(table.read_text(encoding="utf-8") for table in (source.parent / "Tests/Stage/RoundTrip").glob("*.rows"))
missing = 0
for path in sorted(source.rglob("*.cpp")):
    text = path.read_text(encoding="utf-8")
    for function in FUNCTION.finditer(text):
        name = "CMD" + function[1].removeprefix("CMD")
        if name not in known:
            table = "Commands.tsv"
        elif function[0].startswith("EFFECT") and f'"{known[name]}"' not in trips:
            table = "Tests/Stage/RoundTrip/"
        else:
            continue
        missing += 1
        line = text.count("\n", 0, function.start()) + 1
        print(f"{path.relative_to(source.parent)}:{line}: error: {name} has no row in {table}")
sys.exit(missing > 0)
