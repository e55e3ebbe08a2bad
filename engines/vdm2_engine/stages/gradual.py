"""Dissolves and fades, told from how the details of the picture fade while two pictures are mixed."""

import numpy as np

HALF_LENGTHS_S = (0.12, 0.2, 0.3, 0.45, 0.7, 1.0, 1.5)
# Two unlike pictures, mixed half and half, keep half of their details; nothing that moves loses so much.
MOST_DETAIL = 0.72
# How much the pictures on both sides must differ, in levels of grey.
LEAST_CHANGE = 8.0
# How far the picture in the middle may be from the mix of both, against how much these differ.
MOST_APART = 0.3
# Black for longer than this is a shot of its own.
BLACK_S = 2.0
DARK, PLAIN = 22, 5


def details(picture):
    """Strength of all edges; mixing two pictures weakens them, whatever moves in them."""
    light = picture.astype(np.float32)
    return float((np.diff(light, axis=0) ** 2).mean() + (np.diff(light, axis=1) ** 2).mean())


def runs(flags):
    edges = np.flatnonzero(np.diff(np.concatenate([[0], flags.astype(int), [0]])))
    return [(int(begin), int(end)) for begin, end in edges.reshape(-1, 2)]


def ramp(light, place, step, fps):
    """How many pictures it takes from black to the light of the scene; a cut takes one."""
    reach = light[place :: step][: max(3, round(1.5 * fps))]
    if len(reach) == 0:
        return 0
    return int(np.argmax(reach > 0.97 * reach.max())) + 1


def fades(light, spread, fps):
    """(place, reach) where the film goes down to black and comes up again; the place is None at its ends."""
    found = []
    for begin, end in runs((light < DARK) & (spread < PLAIN)):
        before = ramp(light, begin - 1, -1, fps) if begin else 0
        after = ramp(light, end, 1, fps) if end < len(light) else 0
        if max(before, after) < 3:
            continue
        zone = (begin - before - 1, end + after + 1)
        if end - begin > BLACK_S * fps:
            found += [(place, zone) for place in (begin, end) if 0 < place < len(light)]
        elif begin == 0 or end == len(light):
            found.append((None, zone))
        else:
            found.append(((begin + end) // 2, zone))
    return found


def dissolves(pictures, edges, fps):
    """(place, reach) of the middle of each change from one picture to another by mixing them."""
    candidates = []
    for seconds in HALF_LENGTHS_S:
        half = max(2, round(seconds * fps))
        if len(pictures) < 2 * half + 2:
            break
        left = 2 * edges[half:-half] / (edges[: -2 * half] + edges[2 * half :] + 1)
        for begin, end in runs(left < MOST_DETAIL):
            place = begin + int(np.argmin(left[begin:end]))
            part = pictures[place : place + 2 * half + 1].astype(np.int16)
            change = np.abs(part[-1] - part[0]).mean()
            # What comes at once is no mix, however many details it brings.
            step = np.abs(np.diff(part, axis=0)).mean(axis=(1, 2)).max()
            # Something close to the camera, or a lens that looks for its focus, hides details too, but mixes nothing.
            apart = np.abs(2 * part[half] - part[0] - part[-1]).mean() / 2
            if change > LEAST_CHANGE and step < 0.6 * change and apart < MOST_APART * change:
                # The shortest stretch that shows it all says most about where it is.
                candidates.append((round(float(left[place]) / 0.08), half, place + half))
    found = []
    for _, half, place in sorted(candidates):
        if all(abs(place - other) > half + reach for other, reach in found):
            found.append(fitted(edges, place, half))
    return sorted(found)


def fitted(edges, place, half):
    """Begin and length whose mix explains the details best: unlike pictures have their least aside of the middle."""
    begin, end = max(0, place - 2 * half), min(len(edges), place + 2 * half + 1)
    seen, times = edges[begin:end], np.arange(begin, end)
    best = (np.inf, place, half)
    for length in range(max(2, half // 2), 4 * half + 1, max(1, half // 8)):
        for first in range(place - length, place + 1):
            share = np.clip((times - first) / length, 0, 1)
            before, after = seen[share <= 0], seen[share >= 1]
            if len(before) == 0 or len(after) == 0:
                continue
            mixed = (1 - share) ** 2 * np.median(before[-5:]) + share**2 * np.median(after[:5])
            error = float(np.abs(mixed - seen).mean())
            if error < best[0]:
                best = (error, first + length // 2, (length + 1) // 2)
    return best[1], best[2]
