import os
from typing import NamedTuple

import numpy as np

from .net import FOLDER, Net, apart, board, chance

SIDE = 416
KINDS = 80
# Distances from a cell to each side of a box are told as chances of so many steps.
STEPS = np.arange(11)
MEAN = np.float32([103.53, 116.28, 123.675])
SPREAD = np.float32([57.375, 57.12, 58.395])


class Thing(NamedTuple):
    label: str
    score: float
    # Left, top, right and bottom as shares of the picture.
    box: np.ndarray


class Objects:
    """80 everyday kinds of things."""

    def __init__(self):
        self.net = Net("objects")
        with open(os.path.join(FOLDER, "objects.txt"), encoding="utf-8") as file:
            self.labels = file.read().splitlines()

    def find(self, picture, least):
        square, size = board(picture, SIDE)
        blob = (square - MEAN) / SPREAD
        by_kind = {}
        for output in self.net.run(blob.transpose(2, 0, 1)[None]):
            cell = SIDE / output.shape[1]
            scores = chance(output[:KINDS])
            for y, x in zip(*np.nonzero(scores.max(0) > least)):
                kind = int(scores[:, y, x].argmax())
                steps = np.exp(output[KINDS:, y, x].reshape(4, len(STEPS)))
                left, top, right, bottom = steps @ STEPS / steps.sum(1) * cell
                column, row = (x + 0.5) * cell, (y + 0.5) * cell
                box = [float(side) for side in (column - left, row - top, column + right, row + bottom)]
                boxes, sure = by_kind.setdefault(kind, ([], []))
                boxes.append(box)
                sure.append(float(scores[kind, y, x]))
        found = [
            Thing(self.labels[kind], sure[index], np.clip(np.array(boxes[index]) / np.tile(size, 2), 0, 1))
            for kind, (boxes, sure) in by_kind.items()
            for index in apart(boxes, sure, least, 0.55)
        ]
        return sorted(found, key=lambda thing: -thing.score)
