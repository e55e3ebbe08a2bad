"""Finds faces in pictures and moments of videos: items as JSON on standard input, one line of answers."""

import json
import os
import subprocess
import sys

import cv2
import numpy as np

sys.path.insert(0, os.path.dirname(os.path.dirname(os.path.abspath(__file__))))

from vdm2_engine import programs  # noqa: E402
from vdm2_engine.nets import Faces  # noqa: E402
from vdm2_engine.wire import plain, send  # noqa: E402


class ModelFinder:
    """The detector with a trained model, where its file was put."""

    def __init__(self, path):
        self.detector = cv2.FaceDetectorYN.create(path, "", (320, 320))

    def find(self, picture):
        self.detector.setInputSize((picture.shape[1], picture.shape[0]))
        _, found = self.detector.detect(picture)
        rows = [] if found is None else found
        return [((x, y, x + w, y + h), row[-1]) for row in rows for x, y, w, h in [row[:4]]]


def finder(model):
    if model and os.path.isfile(model):
        return ModelFinder(model)
    return Faces()


def picture_at(video, time):
    options = [*programs.READS, "-v", "error", "-nostdin", "-ss", f"{max(0, time):.3f}", "-i", video]
    output = ["-frames:v", "1", "-f", "image2pipe", "-c:v", "bmp", "pipe:1"]
    data = subprocess.run([programs.FFMPEG, *options, *output], capture_output=True).stdout
    return cv2.imdecode(np.frombuffer(data, np.uint8), cv2.IMREAD_COLOR) if data else None


def look(faces, picture, time):
    if picture is None:
        return []
    boxes = [
        {"bbox": [left, top, right - left, bottom - top], "score": score}
        for (left, top, right, bottom), score in faces.find(picture)
    ]
    return [{"t": time, "w": picture.shape[1], "h": picture.shape[0], "faces": boxes}]


def main():
    items = json.load(sys.stdin).get("items") or []
    results = {}
    faces = finder(sys.argv[1] if len(sys.argv) > 1 else None) if items else None
    for item in items:
        # A pipe would never end.
        if not os.path.isfile(item.get("image") or item["video"]):
            found = []
        elif item.get("image"):
            found = look(faces, cv2.imread(item["image"], cv2.IMREAD_COLOR), 0)
        else:
            times = item.get("times") or []
            found = [one for time in times for one in look(faces, picture_at(item["video"], time), time)]
        results[str(item["id"])] = found
    send({"results": plain(results)})


main()
