"""What all networks have in common."""

import os

import cv2
import numpy as np

FOLDER = os.path.join(os.path.dirname(os.path.dirname(os.path.dirname(os.path.abspath(__file__)))), "networks")


def chance(value):
    return 1 / (1 + np.exp(-np.clip(value, -50, 50)))


def blob_of(picture, size=None):
    """Red, green and blue from -1 to 1."""
    return cv2.dnn.blobFromImage(picture, 1 / 127.5, size or picture.shape[1::-1], (127.5,) * 3, swapRB=True)


def board(picture, side):
    """The whole picture in the upper left of a square, and its size there."""
    height, width = picture.shape[:2]
    scale = side / max(height, width)
    size = max(1, round(width * scale)), max(1, round(height * scale))
    square = np.zeros((side, side, 3), np.uint8)
    square[: size[1], : size[0]] = cv2.resize(picture, size, interpolation=cv2.INTER_AREA)
    return square, np.array(size, float)


def apart(boxes, scores, least, most_overlap):
    """Indexes of the surest among boxes (left, top, right, bottom) that overlap, the surest first."""
    if not boxes:
        return []
    sizes = [[left, top, right - left, bottom - top] for left, top, right, bottom in boxes]
    kept = np.ravel(cv2.dnn.NMSBoxes(sizes, scores, least, most_overlap)).astype(int)
    return sorted(kept, key=lambda index: -scores[index])


class Net:
    def __init__(self, name):
        self.net = cv2.dnn.readNetFromONNX(os.path.join(FOLDER, f"{name}.onnx"))
        self.outputs = sorted(self.net.getUnconnectedOutLayersNames())

    def run(self, blob):
        self.net.setInput(np.ascontiguousarray(blob, np.float32))
        return [output[0] for output in self.net.forward(self.outputs)]


def crop_around(picture, box, side, room):
    """A square around a box (shares of the picture), and how it came from the picture."""
    size = np.array(picture.shape[1::-1], float)
    (left, top), (right, bottom) = box[:2] * size, box[2:] * size
    scale = side / (max(right - left, bottom - top, 2) * room)
    shift = side / 2 - np.array([left + right, top + bottom]) / 2 * scale
    way = np.array([[scale, 0, shift[0]], [0, scale, shift[1]]])
    return cv2.warpAffine(picture, way, (side, side), borderMode=cv2.BORDER_REPLICATE), way
