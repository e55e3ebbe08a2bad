"""One picture for each shot: the people, things and writing in it, and the colour behind them."""

import cv2
import numpy as np

from .. import decode
from ..nets import LICENSE, Faces

MOST = 400


def backdrop(picture, boxes):
    """The usual colour of what is left once people, things and writing are taken out."""
    left = np.ones(picture.shape[:2], bool)
    for x1, y1, x2, y2 in boxes:
        left[int(y1) : int(y2) + 1, int(x1) : int(x2) + 1] = False
    pixels = picture[left] if left.any() else picture.reshape(-1, 3)
    blue, green, red = (int(level) for level in np.median(pixels, axis=0))
    return {"rgb": [red, green, blue], "hex": f"#{red:02x}{green:02x}{blue:02x}", "method": "median"}


def describe(context, shots):
    faces = Faces()
    written = (context.stages.get("ocr") or {}).get("events", [])
    size = context.detail_size
    per_shot = []
    for shot in shots[:MOST]:
        context.check()
        time = (shot["start_s"] + shot["end_s"]) / 2
        shown = decode.frames(context.source, size, context.fps, time, 1.5 / context.fps)
        picture = next((one for _, one in shown), None)
        if picture is None:
            continue
        objects = [
            *((thing.label, thing.box * np.tile(size, 2)) for thing in context.sightings.at(time, picture)),
            *(("face", box) for box, _ in faces.find(picture)),
        ]
        text = [
            {"text": one["text"], "bbox": one["bbox"]}
            for one in written
            if one["start_s"] <= time < one["end_s"]
        ]
        boxes = [box for _, box in objects] + [one["bbox"] for one in text]
        per_shot.append(
            {
                "shot": shot["index"],
                "time_s": time,
                "start_s": shot["start_s"],
                "end_s": shot["end_s"],
                "frame_w": size[0],
                "frame_h": size[1],
                "objects": [{"label": label, "bbox": list(box)} for label, box in objects],
                "text": text,
                "backdrop": backdrop(cv2.medianBlur(picture, 5), boxes),
            }
        )
    return {
        "per_shot": per_shot,
        "model": "NanoDet, BlazeFace and Tesseract",
        "license": LICENSE,
        "sample_width": size[0],
        "truncated": len(shots) > MOST,
    }
