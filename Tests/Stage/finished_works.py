#!/usr/bin/env python3
"""Has a decoder open what poster.scenario and animation.scenario have saved.

finished_works.py FOLDER    in which those two have their folders
"""
import subprocess
import sys


def decoded(path, *options):
    return subprocess.check_output(["ffmpeg", "-v", "error", "-i", path, *options, "-fps_mode", "passthrough",
                                    "-pix_fmt", "rgb24", "-f", "rawvideo", "-"])


def farthest(a, b):
    assert len(a) == len(b)
    return max(abs(x - y) for x, y in zip(a, b))


def check_poster(folder):
    """The file looks as the window did, for the decoder and when it is opened again."""
    page = "-vf", "crop=600:760:240:107"
    shown = decoded(f"{folder}/poster.png", *page)
    assert farthest(shown, decoded(f"{folder}/user/Documents/poster.psd")) <= 3
    assert farthest(shown, decoded(f"{folder}/opened.png", *page)) <= 3


def check_animation(folder):
    """Each frame has the boat in its own place, and in no other."""
    width, height, frames = 640, 360, 8
    for name in "Sunrise.gif", "Sunrise.mov", "Sunrise%d.bmp":
        pixels = decoded(f"{folder}/user/Documents/{name}")
        assert len(pixels) == width * height * frames * 3, name
        for frame in range(frames):
            for place in range(frames):
                at = ((frame * height + 290) * width + 88 + 60 * place) * 3
                if abs(place - frame) != 1:  # its ends reach that far
                    wanted = bytes.fromhex("7a2e3a" if place == frame else "3d6a9e")
                    assert farthest(pixels[at:at + 3], wanted) <= 12, (name, frame, place)


check_poster(f"{sys.argv[1]}/poster")
check_animation(f"{sys.argv[1]}/animation")
