"""Faces in a picture, found with the cascades that come with OpenCV."""

import os

import cv2
import numpy as np

FOLDERS = ("/usr/share/opencv4/haarcascades", "/usr/share/opencv/haarcascades")
# The detector works on pictures of about this width.
WIDTH = 640
LEAST_SCORE = 1.5


def cascade_folder():
    """Where the cascades lie; None without them."""
    bundled = [cv2.data.haarcascades] if hasattr(cv2, "data") else []
    chosen = [os.environ["VDM2_CASCADES"]] if os.environ.get("VDM2_CASCADES") else []
    for folder in (*chosen, *bundled, *FOLDERS):
        if os.path.isfile(os.path.join(folder, "haarcascade_frontalface_default.xml")):
            return folder
    return None


def overlap(first, second):
    """Shared area of two boxes (left, top, right, bottom) as a share of the smaller one."""
    width = min(first[2], second[2]) - max(first[0], second[0])
    height = min(first[3], second[3]) - max(first[1], second[1])
    if width <= 0 or height <= 0:
        return 0.0
    area = lambda box: (box[2] - box[0]) * (box[3] - box[1])
    return width * height / min(area(first), area(second))


class FaceFinder:
    """One for each thread: a cascade is not made to be shared."""

    def __init__(self, folder):
        load = lambda name: cv2.CascadeClassifier(os.path.join(folder, f"haarcascade_{name}.xml"))
        self.frontal, self.profile = load("frontalface_default"), load("profileface")

    def find(self, picture):
        """[(left, top, right, bottom), score from 0 to 1] in pixels, the surest first."""
        gray = picture if picture.ndim == 2 else cv2.cvtColor(picture, cv2.COLOR_BGR2GRAY)
        scale = min(1.0, WIDTH / gray.shape[1])
        small = cv2.resize(gray, None, fx=scale, fy=scale, interpolation=cv2.INTER_AREA) if scale < 1 else gray
        small = cv2.equalizeHist(small)
        found = self.ask(self.frontal, small) or self.from_the_side(small)
        kept = []
        for box, score in sorted(found, key=lambda one: -one[1]):
            if all(overlap(box, other) < 0.4 for other, _ in kept):
                kept.append((box, score))
        return [(tuple(float(side) / scale for side in box), min(1.0, score / 10)) for box, score in kept]

    def from_the_side(self, small):
        """The cascade knows only faces that look to the left."""
        mirrored = self.ask(self.profile, small[:, ::-1].copy())
        width = small.shape[1]
        turned = [((width - right, top, width - left, bottom), score) for (left, top, right, bottom), score in mirrored]
        return self.ask(self.profile, small) + turned

    @staticmethod
    def ask(cascade, picture):
        least = max(24, picture.shape[0] // 14)
        boxes, _, weights = cascade.detectMultiScale3(
            picture, scaleFactor=1.1, minNeighbors=6, minSize=(least, least), outputRejectLevels=True
        )
        pairs = zip(boxes, np.ravel(weights)) if len(boxes) else []
        return [((x, y, x + w, y + h), float(score)) for (x, y, w, h), score in pairs if score > LEAST_SCORE]
