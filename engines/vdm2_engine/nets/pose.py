import numpy as np

from .net import Net, blob_of, chance, crop_around

SIDE, CELL = 192, 4
CELLS = SIDE // CELL
# Around the box, so that raised arms are seen too.
ROOM = 1.24


class Pose:
    """17 points of a person: x and y as shares of the picture, and how sure each is."""

    def __init__(self):
        self.net = Net("pose")

    def find(self, picture, box):
        crop, way = crop_around(picture, box, SIDE, ROOM)
        scale, shift, size = way[0, 0], way[:, 2], np.array(picture.shape[1::-1])
        heat, center, rough, fine = self.net.run(blob_of(crop))
        rows, columns = np.mgrid[:CELLS, :CELLS]
        # The person in the middle is meant, not the neighbour.
        near = 1 / (np.hypot(rows - CELLS / 2, columns - CELLS / 2) + 3.6)
        y, x = divmod(int((chance(center[0]) * near).argmax()), CELLS)
        points = []
        for number, seen in enumerate(chance(heat)):
            down, right = 2 * number, 2 * number + 1
            away = np.hypot(rows - y - rough[down, y, x], columns - x - rough[right, y, x])
            row, column = divmod(int((seen / (away + 1.8)).argmax()), CELLS)
            place = np.array([column + fine[right, row, column], row + fine[down, row, column]]) * CELL
            points.append([*((place - shift) / scale / size), seen[row, column]])
        return np.array(points)
