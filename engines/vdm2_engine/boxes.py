"""Boxes (left, top, right, bottom) against each other."""


def area(box):
    return (box[2] - box[0]) * (box[3] - box[1])


def shared(first, second):
    width = min(first[2], second[2]) - max(first[0], second[0])
    height = min(first[3], second[3]) - max(first[1], second[1])
    return width * height if width > 0 and height > 0 else 0.0


def overlap(first, second):
    """Shared area as a share of the smaller box."""
    both = shared(first, second)
    return both / min(area(first), area(second)) if both else 0.0


def likeness(first, second):
    """Shared area as a share of what both cover together."""
    both = shared(first, second)
    return both / (area(first) + area(second) - both) if both else 0.0
