import cv2
import numpy as np

from .net import Net, crop_around

SIDE, ROOM = 256, 1.3
# Around a person's box, for hair and hands.
MARGIN = 0.08


class Outline:
    """How much of each point of a picture belongs to the people in some boxes, from 0 to 1."""

    def __init__(self):
        self.net = Net("outline")

    def find(self, picture, boxes):
        size = picture.shape[1::-1]
        found = np.zeros(picture.shape[:2], np.float32)
        for box in boxes:
            # Each for itself: the network sees only what is large.
            crop, way = crop_around(picture, box, SIDE, ROOM)
            mask = self.net.run(cv2.dnn.blobFromImage(crop, 1 / 255, (SIDE, SIDE), swapRB=True))[0][0]
            whole = cv2.warpAffine(mask, cv2.invertAffineTransform(way), size)
            margin = np.tile((box[2:] - box[:2]) * MARGIN, 2) * [-1, -1, 1, 1]
            left, top, right, bottom = (np.clip(box + margin, 0, 1) * np.tile(size, 2)).astype(int)
            # Beyond the box it takes lawns and walls for people.
            inside = (slice(top, bottom), slice(left, right))
            found[inside] = np.maximum(found[inside], whole[inside])
        return found
