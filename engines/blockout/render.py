"""Draws a planned place inside of Blender: a shot as a moving clay sketch, or a plan from above.

blender -b --factory-startup -P render.py -- --layout FILE (--shot FILE --out FOLDER [--keep-frames] | --plan PICTURE)
"""

import os
import sys
import traceback

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))

from plan import draw_plan
from scene import report
from shot import render_shot


def read_options(words):
    options = {}
    for i, word in enumerate(words):
        if word == "--keep-frames":
            options["keep_frames"] = True
        elif word.startswith("--") and i + 1 < len(words) and not words[i + 1].startswith("--"):
            options[word[2:].replace("-", "_")] = words[i + 1]
    return options


def main():
    options = read_options(sys.argv[sys.argv.index("--") + 1 :] if "--" in sys.argv else [])
    layout, shot, out, plan = (options.get(name) for name in ("layout", "shot", "out", "plan"))
    if not layout:
        raise ValueError("--layout fehlt")
    if plan:
        draw_plan(layout, plan)
    elif shot and out:
        render_shot(layout, shot, out, bool(options.get("keep_frames")))
    else:
        raise ValueError("--shot + --out oder --plan angeben")


try:
    main()
except BaseException as error:
    traceback.print_exc()
    report("error", error=f"{type(error).__name__}: {error}")
    sys.stdout.flush()
    os._exit(1)
