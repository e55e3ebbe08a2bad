#!/usr/bin/python3
"""Stands in for Blender: answers as the drawing script does, with pictures that take no time."""

import json
import os
import subprocess
import sys

words = sys.argv[sys.argv.index("--") + 1 :]
options = dict(zip(words[::2], words[1::2]))


def report(**event):
    print("BLOCKOUT " + json.dumps(event), flush=True)


def draw(size, *output):
    program = os.environ.get("BLOCKOUT_FFMPEG") or "ffmpeg"
    source = ["-f", "lavfi", "-i", f"testsrc2=size={size}:rate=24"]
    subprocess.run([program, "-y", "-v", "error", *source, *output], check=True)


if "--plan" in options:
    draw("320x320", "-frames:v", "1", options["--plan"])
    data = {"path": options["--plan"], "width": 320, "height": 320}
else:
    shot = json.load(open(options["--shot"]))
    folder = options["--out"]
    video, first = os.path.join(folder, "clay.mp4"), os.path.join(folder, "first.png")
    size = f"{shot['width'] // 4}x{shot['height'] // 4}"
    draw(size, "-frames:v", str(shot["frames"]), "-preset", "ultrafast", "-pix_fmt", "yuv420p", video)
    draw(size, "-frames:v", "1", first)
    data = {"video": video, "first": first, "frames": shot["frames"], "fps": shot["fps"]}
report(type="result", data=data)
