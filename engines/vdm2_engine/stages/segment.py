"""The people of each shot cut out, at the moment at which they show most."""

import glob
import os
import zlib

import cv2
import numpy as np

from ..boxes import area
from ..nets import Outline

# A mask of less of the picture is of no use.
LEAST_COVERAGE = 0.01
MOST_PEOPLE = 12


class CutOut:
    def __init__(self, context):
        self.context, self.outline = context, Outline()
        self.best = {}

    def feed(self, time, picture):
        people = [thing.box for thing in self.context.sightings.at(time, picture) if thing.label == "person"]
        if not people:
            return
        mask = self.outline.find(picture, sorted(people, key=area, reverse=True)[:MOST_PEOPLE])
        coverage = float((mask > 0.5).mean())
        shots = self.context.shots_between(time, time + 1e-3)
        if coverage < LEAST_COVERAGE or not shots:
            return
        before = self.best.get(shots[0], {"coverage": 0, "frames": 0})
        if coverage > before["coverage"]:
            before = {**before, "coverage": coverage, "time_s": time, "mask": (mask * 255).astype(np.uint8)}
        self.best[shots[0]] = {**before, "frames": before["frames"] + 1}

    def finish(self, context):
        folder = os.path.join(context.params["outDir"], "masks")
        if not os.path.isdir(folder):
            os.mkdir(folder)
        # Pieces of films that are loaded one after another share a folder: each removes only its own.
        own = f"{zlib.crc32(os.fsencode(context.source)):08x}-person.png"
        known, _ = context.earlier.get("segment", (None, []))
        kept = {mask["path"] for mask in (known or {}).get("masks", [])}
        for old in glob.glob(os.path.join(glob.escape(folder), f"*-{own}")):
            if old not in kept:
                os.remove(old)
        masks = []
        for shot, one in sorted(self.best.items()):
            path = os.path.join(folder, f"{round(one['time_s'] * 1000):08}-{own}")
            # OpenCV's own writing fails on some systems where a folder's name has letters like ä.
            with open(path, "wb") as file:
                file.write(cv2.imencode(".png", one.pop("mask"))[1].tobytes())
            masks.append({"shot": shot, "label": "person", "path": path, **one})
        return {"masks": masks}
