"""Light and colour of the film and of each shot, and black bars around the picture."""

import cv2
import numpy as np

from .. import decode

EVERY_S = 0.5
TINY = (48, 27)
COLOURS = 5
# Colours nearer than this look the same to most people.
ALIKE = 12.0
BAR_LEVEL = 28


def measure(pictures):
    """What many small pictures have in common."""
    pixels = np.concatenate([one.reshape(-1, 3) for one in pictures[:: max(1, len(pictures) // 600)]])
    lab = cv2.cvtColor(pixels[None].astype(np.float32) / 255, cv2.COLOR_BGR2Lab)[0]
    hsv = cv2.cvtColor(pixels[None], cv2.COLOR_BGR2HSV)[0].astype(np.float32)
    blue, _, red = pixels.mean(axis=0)
    # Dark pixels have strong colours in numbers that nobody sees.
    weights = hsv[:, 2] + 1e-3
    saturation = float((hsv[:, 1] * weights).sum() / weights.sum() / 2.55)
    warmth = float((red - blue) / max(red + blue, 1))
    measures = {
        "brightness": float(lab[:, 0].mean()),
        "contrast": float(lab[:, 0].std()),
        "saturation": saturation,
        "warmth": warmth,
        "dominant_colors": dominant(lab),
    }
    return {**measures, "grade": grade(measures)}


def grade(measures):
    if measures["saturation"] < 6:
        return "black and white"
    if measures["brightness"] < 18:
        return "dark"
    if measures["warmth"] > 0.12:
        return "warm"
    if measures["warmth"] < -0.12:
        return "cool"
    if measures["saturation"] > 55:
        return "vivid"
    return "muted" if measures["saturation"] < 20 else "neutral"


def dominant(lab):
    chosen = lab[:: max(1, len(lab) // 12000)].astype(np.float32)
    count = min(COLOURS, len(np.unique(chosen.round(), axis=0)))
    cv2.setRNGSeed(1)
    criteria = (cv2.TERM_CRITERIA_EPS + cv2.TERM_CRITERIA_MAX_ITER, 20, 0.5)
    _, labels, centres = cv2.kmeans(chosen, count, None, criteria, 2, cv2.KMEANS_PP_CENTERS)
    shares = np.bincount(labels.ravel(), minlength=count) / len(chosen)
    merged = []
    for index in np.argsort(-shares):
        twin = next((one for one in merged if np.linalg.norm(one[0] - centres[index]) < ALIKE), None)
        if twin:
            twin[1] += shares[index]
        elif shares[index] > 0.01:
            merged.append([centres[index], shares[index]])
    bgr = cv2.cvtColor(np.array([[one[0] for one in merged]], np.float32), cv2.COLOR_Lab2BGR)[0]
    levels = np.clip(np.round(bgr * 255), 0, 255).astype(int)
    return [
        {"hex": f"#{red:02x}{green:02x}{blue:02x}", "share": share}
        for (blue, green, red), (_, share) in zip(levels, merged)
    ]


def bars(context):
    """Black edges that stay black in pictures from the whole film, in pixels of the video."""
    video = context.media["video"]
    width, height = video["width"], video["height"]
    duration = context.duration
    rows = columns = None
    for share in (0.1, 0.25, 0.4, 0.55, 0.7, 0.85):
        context.check()
        shown = decode.frames(context.source, (width, height), 25, share * duration, 0.05, gray=True)
        picture = next((one for _, one in shown), None)
        # A dark picture has no edges.
        if picture is None or picture.max() < 60:
            continue
        lit = picture > BAR_LEVEL
        # Single lit pixels are noise of the compression.
        found = lit.mean(axis=1) > 0.005, lit.mean(axis=0) > 0.005
        rows = found[0] if rows is None else rows | found[0]
        columns = found[1] if columns is None else columns | found[1]
    if rows is None or not rows.any() or not columns.any():
        return None
    top, bottom = int(np.argmax(rows)), int(np.argmax(rows[::-1]))
    left, right = int(np.argmax(columns)), int(np.argmax(columns[::-1]))
    least = 0.01
    boxed = min(top, bottom) > least * height, min(left, right) > least * width
    if not boxed[0]:
        top = bottom = 0
    if not boxed[1]:
        left = right = 0
    return {
        "letterboxed": boxed[0],
        "pillarboxed": boxed[1],
        "top_px": top,
        "bottom_px": bottom,
        "left_px": left,
        "right_px": right,
        "visible_aspect": (width - left - right) / (height - top - bottom),
    }


class Color:
    def __init__(self, context):
        self.next = 0.0
        self.pictures = []

    def feed(self, time, picture):
        if time + 1e-6 < self.next:
            return
        self.next = time + EVERY_S
        self.pictures.append((time, cv2.resize(picture, TINY, interpolation=cv2.INTER_AREA)))

    def finish(self, context):
        if not self.pictures:
            return None
        per_shot = []
        for shot in context.shots:
            inside = [one for time, one in self.pictures if shot["start_s"] <= time < shot["end_s"]]
            if not inside:
                continue
            measures = measure(inside)
            shot["grade"] = measures["grade"]
            named = {name: shot[name] for name in ("start_s", "end_s")}
            per_shot.append({"shot": shot["index"], **named, **measures})
        return {"clip": measure([one for _, one in self.pictures]), "per_shot": per_shot, "bars": bars(context)}
