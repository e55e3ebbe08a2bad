"""Where one shot ends and the next begins: cuts, dissolves and fades."""

import cv2
import numpy as np

from .gradual import details, dissolves, fades

SMALL = (48, 27)

HUES = [8, 4, 4]
HUE_RANGES = [0, 180, 0, 256, 0, 256]
# A flash or a whip of light comes back to the same picture within so many seconds.
FLASH_S = 0.2


def likeness(first, second):
    """1 for the same picture, also in another light; None where one of them is plain."""
    a, b = first.astype(np.float32), second.astype(np.float32)
    a, b = a - a.mean(), b - b.mean()
    sizes = float(np.sqrt((a * a).mean() * (b * b).mean()))
    if min(a.std(), b.std()) < 3:
        return None
    return float((a * b).mean()) / sizes


def peaks(values, background, least, ratio, reach):
    """Places that stand out from what is usual around them."""
    found = []
    for index in np.flatnonzero((values > least) & (values > ratio * background + least / 2)):
        around = values[max(0, index - reach) : index + reach + 1]
        if values[index] >= around.max():
            found.append(int(index))
    return found


def usual(values, reach):
    """The median of what lies around each value, without the value itself."""
    padded = np.pad(values, reach, mode="reflect") if len(values) > reach else np.pad(values, reach, mode="edge")
    windows = np.lib.stride_tricks.sliding_window_view(padded, 2 * reach + 1)
    return np.median(np.delete(windows, reach, axis=1), axis=1)


class Shots:
    def __init__(self, context):
        self.fps = context.fps
        self.times, self.small, self.edges, self.colours, self.hues = [], [], [], [], []
        self.last = self.last_hues = None

    def feed(self, time, picture):
        tiny = cv2.resize(picture, SMALL, interpolation=cv2.INTER_AREA)
        hsv = cv2.cvtColor(tiny, cv2.COLOR_BGR2HSV)
        hues = cv2.calcHist([hsv], [0, 1, 2], None, HUES, HUE_RANGES).ravel() / (SMALL[0] * SMALL[1])
        if self.last is None:
            self.colours.append(0.0)
            self.hues.append(0.0)
        else:
            self.colours.append(float(cv2.absdiff(tiny, self.last).mean()))
            self.hues.append(float(np.abs(hues - self.last_hues).sum() / 2))
        self.last, self.last_hues = tiny, hues
        self.times.append(time)
        self.small.append(cv2.cvtColor(tiny, cv2.COLOR_BGR2GRAY))
        self.edges.append(details(self.small[-1]))

    def cuts(self):
        reach = max(3, round(self.fps / 2))
        colours, hues = np.array(self.colours), np.array(self.hues)
        near = max(1, round(self.fps * 0.1))
        by_colour = peaks(colours, usual(colours, reach), 9.0, 2.5, near)
        by_hue = peaks(hues, usual(hues, reach), 0.1, 4.0, near)
        found = {}
        for name, places in (("content", by_colour), ("histogram", by_hue)):
            for place in places:
                twin = next((one for one in found if abs(one - place) <= 1), place)
                found.setdefault(twin, set()).add(name)
        return {place: names for place, names in sorted(found.items()) if self.is_cut(place, names)}

    def is_cut(self, place, names):
        if place == 0 or self.colours[place] < 4:
            return False
        before, after = self.small[place - 1], self.small[place]
        alike = likeness(before, after)
        if alike is not None and alike > 0.85:
            return False
        step = float(cv2.absdiff(before, after).mean())
        if step < 3:
            return True
        reach = round(self.fps * FLASH_S)
        later, earlier = self.small[place + 1 : place + 1 + reach], self.small[max(0, place - 1 - reach) : place - 1]
        comes_back = lambda one, others: any(cv2.absdiff(one, other).mean() < 0.3 * step for other in others)
        return not comes_back(before, later) and not comes_back(after, earlier)

    def finish(self, context):
        if not self.small:
            return None
        pictures = self.small = np.stack(self.small)
        # One by one: hours of a concert at once would take many times their room.
        light, spread = np.array([(one.mean(), one.std()) for one in pictures]).T
        dark = fades(light, spread, self.fps)
        # On the way to black every step is large for the little light that is left.
        within = lambda place: any(begin <= place <= end for _, (begin, end) in dark)
        boundaries = {place: ("cut", names) for place, names in self.cuts().items() if not within(place)}
        edges = sorted({0, *boundaries, *(side for _, zone in dark for side in zone), len(pictures)})
        for begin, end in zip(edges, edges[1:]):
            for place, _ in dissolves(pictures[begin:end], np.array(self.edges[begin:end]), self.fps):
                if not within(begin + place):
                    boundaries[begin + place] = ("dissolve", {"gradual"})
        boundaries |= {place: ("fade", {"gradual"}) for place, _ in dark if place is not None}
        return describe(self.times, boundaries, self.fps)


def describe(times, boundaries, fps):
    places = [0, *sorted(boundaries), len(times)]
    shots = []
    for number, (begin, end) in enumerate(zip(places, places[1:]), 1):
        kind, names = boundaries.get(begin, ("cut", set()))
        shot = {
            "index": number,
            "start_s": times[begin],
            "end_s": times[end] if end < len(times) else times[-1] + 1 / fps,
            "frames": end - begin,
            "transition": kind,
        }
        if begin in boundaries:
            # What finds slow changes is no detector of cuts, and the other way round.
            asked = ["gradual"] if "gradual" in names else ["content", "histogram"]
            shot["detectors"] = {name: name in names for name in asked}
        shots.append(shot)
    found = [all(shot["detectors"].values()) for shot in shots if "detectors" in shot]
    agreement = sum(found) / len(found) if found else None
    return {"shots": shots, "agreement": agreement}
