"""Simple solids, gathered in one mesh. Z is up; every solid stands on its base."""

import math

import bpy

SMALLEST = 0.001
SEGMENTS = 24
RINGS = 14


class Solids:
    def __init__(self):
        self.points = []
        self.faces = []
        self.smooth = []

    def add(self, points, faces, is_smooth=False):
        first = len(self.points)
        self.points.extend(points)
        self.faces.extend([first + index for index in face] for face in faces)
        self.smooth.extend([is_smooth] * len(faces))

    def box(self, x, y, base, width, depth, height):
        w, d, h = (max(SMALLEST, size) for size in (width, depth, height))
        corners = [
            (x + side * w / 2, y + end * d / 2, base + top * h)
            for top in (0, 1)
            for side, end in ((-1, -1), (1, -1), (1, 1), (-1, 1))
        ]
        sides = [[i, (i + 1) % 4, (i + 1) % 4 + 4, i + 4] for i in range(4)]
        self.add(corners, [[3, 2, 1, 0], [4, 5, 6, 7], *sides])

    def cylinder(self, x, y, base, radius, height, squeeze=1.0, sides=32):
        r, h = max(SMALLEST, radius), max(SMALLEST, height)
        turns = [2 * math.pi * i / sides for i in range(sides)]
        ring = [(x + r * math.cos(a), y + r * squeeze * math.sin(a)) for a in turns]
        points = [(px, py, z) for z in (base, base + h) for px, py in ring]
        walls = [[i, (i + 1) % sides, (i + 1) % sides + sides, i + sides] for i in range(sides)]
        self.add(points, walls, is_smooth=True)
        self.add(points, [list(range(sides - 1, -1, -1)), list(range(sides, 2 * sides))])

    def sphere(self, x, y, centre, radius, squeeze=1.0, stretch=0.0):
        """Its upper half is lifted by `stretch`. Made by hand: the built-in one slows down as the mesh grows."""
        r = max(SMALLEST, radius)
        points = [(x, y, centre - r)]
        for ring in range(1, RINGS):
            angle = math.pi * ring / RINGS
            flat, z = r * math.sin(angle), -r * math.cos(angle)
            lift = stretch if ring > RINGS / 2 else 0.0
            for i in range(SEGMENTS):
                turn = 2 * math.pi * i / SEGMENTS
                points.append(
                    (x + flat * math.cos(turn), y + flat * squeeze * math.sin(turn), centre + z + lift)
                )
        points.append((x, y, centre + r + stretch))
        last = len(points) - 1

        def at(ring, i):
            return 1 + (ring - 1) * SEGMENTS + i % SEGMENTS

        faces = [[0, at(1, i + 1), at(1, i)] for i in range(SEGMENTS)]
        for ring in range(1, RINGS - 1):
            faces += [
                [at(ring, i), at(ring, i + 1), at(ring + 1, i + 1), at(ring + 1, i)] for i in range(SEGMENTS)
            ]
        faces += [[at(RINGS - 1, i), at(RINGS - 1, i + 1), last] for i in range(SEGMENTS)]
        self.add(points, faces, is_smooth=True)

    def capsule(self, x, y, base, radius, height, squeeze=1.0):
        r = min(radius, height / 2)
        self.sphere(x, y, base + r, r, squeeze, stretch=height - 2 * r)

    def to_object(self, name, colour):
        mesh = bpy.data.meshes.new(name)
        mesh.from_pydata(self.points, [], self.faces)
        mesh.polygons.foreach_set("use_smooth", self.smooth)
        mesh.update()
        return place_object(name, mesh, colour)


def place_object(name, data, colour):
    made = bpy.data.objects.new(name, data)
    made.color = (*colour, 1.0)
    bpy.context.scene.collection.objects.link(made)
    return made
