"""The room and what stands in it."""

import math

from colours import clay, grey, lighter, read_colour
from mesh import Solids

WALL = 0.2
OPEN_GROUND = 800
CROWD_SPACING = 0.6
SEATS = ("throne", "chair", "bench")


def numbers(values, count, default):
    found = list(values or [])
    return [float(found[i]) if i < len(found) and found[i] is not None else default for i in range(count)]


def size_of(thing):
    return numbers(thing.get("size"), 3, 1.0)


def shape_of(thing):
    return str(thing.get("shape") or "box").lower()


def base_of(thing):
    height = thing.get("y")
    return float(height) if height is not None else (0.9 if shape_of(thing) == "window" else 0.0)


def seat_height(thing):
    return min(0.5, 0.45 * size_of(thing)[1])


def half_extents(thing):
    """Half of what a turned footprint takes along both axes."""
    width, _, depth = size_of(thing)
    turn = math.radians(float(thing.get("rotY") or 0))
    along, across = abs(math.cos(turn)), abs(math.sin(turn))
    return along * width / 2 + across * depth / 2, across * width / 2 + along * depth / 2


def holds(thing, x, z, margin):
    """Whether a point of the floor lies on a thing's footprint."""
    width, _, depth = size_of(thing)
    px, pz = numbers(thing.get("pos"), 2, 0.0)
    turn = math.radians(float(thing.get("rotY") or 0))
    dx, dz = x - px, z - pz
    own_x = dx * math.cos(turn) + dz * math.sin(turn)
    own_z = -dx * math.sin(turn) + dz * math.cos(turn)
    return abs(own_x) <= width / 2 + margin and abs(own_z) <= depth / 2 + margin


def add_person(solids, x, y, base, height, scale=1.0, crown=None):
    """Body, neck and head of somebody `height` tall; `crown` is the height of what stands on `base`."""
    top = base + (height if crown is None else crown)
    head = 0.072 * height
    body_top = top - 2 * head - 0.02 * height
    solids.capsule(x, y, base, 0.11 * height * scale, body_top - base, squeeze=0.62)
    neck = body_top - 0.06 * height
    solids.cylinder(x, y, neck, 0.032 * height, top - head - neck, sides=16)
    solids.sphere(x, y, top - head, head)


def throne(solids, width, height, depth, _index):
    seat = min(0.5, 0.45 * height)
    back = max(0.12, 0.18 * depth)
    arm = max(0.08, min(0.16, 0.14 * width))
    front = -back / 2
    solids.box(0, front, 0, width, depth - back, seat)
    solids.box(0, depth / 2 - back / 2, 0, width, back, height)
    for side in (-1, 1):
        solids.box(side * (width - arm) / 2, front, seat, arm, depth - back, 0.25)


def table(solids, width, height, depth, _index):
    top = min(0.08, max(0.03, 0.08 * height))
    leg = max(0.05, min(0.1, 0.06 * min(width, depth)))
    solids.box(0, 0, height - top, width, depth, top)
    for side in (-1, 1):
        for end in (-1, 1):
            x, y = side * (width / 2 - 0.04 - leg / 2), end * (depth / 2 - 0.04 - leg / 2)
            solids.box(x, y, 0, leg, leg, height - top)


def banner(solids, width, height, depth, _index):
    solids.box(0, 0, 0, width, max(0.02, depth), height)
    solids.box(0, 0, height, width + 0.16, 0.05, 0.05)


def pillar(solids, width, height, depth, _index):
    solids.cylinder(0, 0, 0, width / 2, height, squeeze=depth / max(0.001, width))


def crowd(solids, width, height, depth, index):
    columns = max(1, round(width / CROWD_SPACING))
    rows = max(1, round(depth / CROWD_SPACING))
    edge = max(0.0, width / 2 - 0.15)
    for row in range(rows):
        for column in range(columns):
            x = -width / 2 + (column + 0.5) * width / columns + (0.15 * width / columns if row % 2 else 0)
            y = -depth / 2 + (row + 0.5) * depth / rows
            number = row * columns + column + 7 * index
            tall = max(0.3, height * (1 + ((number * 53) % 11 - 5) / 100))
            add_person(solids, min(edge, max(-edge, x)), y, 0, tall, scale=0.85)


def slab(solids, width, height, depth, _index):
    solids.box(0, 0, 0, width, max(0.04, depth), height)


def box(solids, width, height, depth, _index):
    solids.box(0, 0, 0, width, depth, height)


SHAPES = {
    "throne": throne,
    "table": table,
    "banner": banner,
    "pillar": pillar,
    "cylinder": pillar,
    "crowd": crowd,
    "door": slab,
    "window": slab,
}


def colour_of(thing, index):
    shape = shape_of(thing)
    default = {"banner": grey(0.6), "crowd": (0.78, 0.70, 0.62)}.get(shape, grey(0.72))
    colour = read_colour(thing.get("colour") or thing.get("color"), default)
    if shape == "crowd":
        return clay(colour, index + 3, keep=0.5, lo=0.55, hi=0.75)
    tone = clay(colour, index + 3)
    return lighter(tone, {"door": -0.2, "window": 0.1}.get(shape, 0))


def build_object(thing, index):
    width, height, depth = size_of(thing)
    solids = Solids()
    SHAPES.get(shape_of(thing), box)(solids, width, height, depth, index)
    made = solids.to_object(str(thing.get("id") or f"object_{index}"), colour_of(thing, index))
    x, z = numbers(thing.get("pos"), 2, 0.0)
    made.location = (x, z, base_of(thing))
    made.rotation_euler = (0, 0, math.radians(float(thing.get("rotY") or 0)))
    return made


def room_size(room):
    sizes = ((room.get("width"), 10), (room.get("depth"), 10), (room.get("height"), 4))
    return tuple(float(value if value is not None else default) for value, default in sizes)


def build_room(room):
    """Answers the floor and the walls; under the sky there are none. The front stays open unless the room asks for its wall."""
    width, depth, height = room_size(room)
    floor_tone = clay(read_colour(room.get("floor"), grey(0.5)), 0, keep=0.6, lo=0.22, hi=0.38)
    wall_tone = clay(read_colour(room.get("walls"), grey(0.6)), 1, keep=0.5, lo=0.72, hi=0.86)

    def part(name, colour, *box_sizes):
        solids = Solids()
        solids.box(*box_sizes)
        return solids.to_object(name, colour)

    if room.get("open"):
        return part("floor", floor_tone, 0, depth / 2, -0.02, OPEN_GROUND, OPEN_GROUND, 0.02), []
    floor = part("floor", floor_tone, 0, depth / 2, -0.02, width + 2 * WALL, depth, 0.02)
    walls = [
        part(name, wall_tone, side * (width + WALL) / 2, (depth + WALL) / 2, 0, WALL, depth + WALL, height)
        for name, side in (("wall_left", -1), ("wall_right", 1))
    ]
    ends = [("wall_back", depth + WALL / 2)]
    if room.get("frontWall"):
        ends.append(("wall_front", -WALL / 2))
    walls += [part(name, wall_tone, 0, y, 0, width + 2 * WALL, WALL, height) for name, y in ends]
    return floor, walls
