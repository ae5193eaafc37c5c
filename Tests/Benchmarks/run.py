#!/usr/bin/env python3
"""Builds and runs all benchmarks of a release build, then prints our times as shares of the peers': run.py [BUILD]
With --short before that each runs once, as a test: a benchmark that can't be played is an error."""
import json
import math
import os
import subprocess
import sys
import tempfile
from pathlib import Path

HERE = Path(__file__).resolve().parent
failed = []
SECONDS = {"ns": 1e-9, "us": 1e-6, "ms": 1e-3, "s": 1}
# What is compared, with whom, our case and theirs.
PAIRS = [
    *((f"soft dabs of radius {r}", "libmypaint", f"ScatteredDabs/{r}", f"PeerDabs/{r}") for r in (5, 20, 100)),
    *(
        (f"view of 10 layers, {view}", "pixman", f"view/{view}", f"pixman/{view}")
        for view in ("100", "200", "33", "33_averaged", "66_averaged", "turned")
    ),
    ("saving 10 layers", "libtiff, LZW", "save_document/uncompressed:0", "write_pages/compression:5"),
    ("opening 10 layers", "libtiff, LZW", "open_document/uncompressed:0", "read_pages/compression:5"),
    *(
        (effect.replace("_", " "), "ImageMagick", f"ours/{effect}/iterations:3/manual_time", f"magick/{effect}/iterations:1/manual_time")
        for effect in "brightness equalize hue lighting surface sketch woodcut soften sharpen smart_blur colour_match "
        "colour_mask printable fade".split()
    ),
]
# What runs in a short run, of programs whose other cases would take minutes.
SHORT = {
    "Display": "/100$",
    "Documents": "document/uncompressed:0",
    "Effects": "/brightness",
    "Strokes": "/(Round Oil|Sea Sponge|Glaze)/",
    "Waiting": "^40 layers",
}


def times_of(program, home, short):
    results = Path(home, "results.json")
    homes = dict.fromkeys(("HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_STATE_HOME"), home)
    length = ["--benchmark_min_time=0.001", f"--benchmark_filter={SHORT.get(program.name, '.')}"]
    command = [program, f"--benchmark_out={results}", *(length if short else ["--benchmark_repetitions=3"])]
    if subprocess.run(command, env=os.environ | homes).returncode:
        return failed.append(program.name) or {}
    cases = [case for case in json.loads(results.read_text())["benchmarks"] if case["run_type"] == "iteration"]
    failed.extend(f"{case['name']}: {case['error_message']}" for case in cases if case.get("error_occurred"))
    cases = [case for case in cases if not case.get("error_occurred")]
    clock = lambda case: "real_time" if case["name"].endswith("/manual_time") else "cpu_time"
    cases.sort(key=lambda case: case[clock(case)], reverse=True)  # the quickest of each name counts
    for case in {case["name"]: case for case in cases}.values():
        if case.get("aim_ms", math.inf) < case["real_time"]:
            print(f"{case['name'].removesuffix('/iterations:1/manual_time')}: {case['real_time']:.0f} ms, not {case['aim_ms']:.0f}")
    return {case["name"]: case[clock(case)] * SECONDS[case["time_unit"]] for case in cases}


def main():
    short = "--short" in sys.argv
    builds = [word for word in sys.argv[1:] if word != "--short"]
    top = HERE.parent.parent
    build = Path(builds[0]) if builds else top / "build/release"
    if not builds:
        subprocess.run([top / "Tools/setup.sh", "tests"], cwd=top, check=True)
        subprocess.run(["cmake", "--preset", "release", "-DUMBRANE_TESTS=ON"], cwd=top, check=True)
    subprocess.run(["cmake", "--build", build, "--target", "benchmarks"], check=True)
    times = {}
    for source in sorted(HERE.glob("*.cpp")):
        with tempfile.TemporaryDirectory() as home:
            times |= times_of(build / "Tests" / source.stem, home, short)
    if failed:
        sys.exit("These can't be played:\n" + "\n".join(dict.fromkeys(failed)))
    if short:
        return
    print("\n| | beside | share of its time |\n|---|---|---|")
    for what, peer, ours, theirs in PAIRS:
        print(f"| {what} | {peer} | {times[ours] / times[theirs]:.2f} |")


main()
