import numpy as np

from .net import Net, apart, blob_of, board, chance

SIDE, CELL = 192, 4
LEAST = 0.6


class Faces:
    """[(left, top, right, bottom), score] in pixels, the surest first."""

    def __init__(self):
        self.net = Net("faces")

    def find(self, picture):
        square, size = board(picture, SIDE)
        scores, places = self.net.run(blob_of(square))
        sure = chance(scores[0])
        boxes, kept = [], []
        for y, x in zip(*np.nonzero(sure > LEAST)):
            middle = places[:2, y, x] + (np.array([x, y]) + 0.5) * CELL
            half = places[2:4, y, x] / 2
            boxes.append([float(side) for side in (*(middle - half), *(middle + half))])
            kept.append(float(sure[y, x]))
        scale = picture.shape[1] / size[0]
        found = apart(boxes, kept, LEAST, 0.3)
        return [(tuple(side * scale for side in boxes[index]), kept[index]) for index in found]
