"""Things that are seen in some of the sampled pictures, with the exact moments they come and go."""

import cv2

from . import decode
from .boxes import overlap

MARGIN = 0.1


def turn(context, size, box, without, seen):
    """The moment between two pictures at which what is in the box comes, or goes when `seen` is the earlier one."""
    context.check()
    begin, end = sorted((without, seen))
    if end - begin < 1.5 / context.fps:
        return max(without, seen)
    left, top, right, bottom = (int(side) for side in box)
    crop = (max(0, left), max(0, top), min(size[0], right + 1), min(size[1], bottom + 1))
    # Not one frame further: what was seen at the end may be gone there.
    length = end - begin + 0.5 / context.fps
    shown = decode.frames(context.source, size, context.fps, begin, length, gray=True, crop=crop)
    pictures = [(time, cv2.GaussianBlur(one, (3, 3), 0)) for time, one in shown]
    if len(pictures) < 3:
        return max(without, seen)
    comes = seen > without
    there, gone = (pictures[-1][1], pictures[0][1]) if comes else (pictures[0][1], pictures[-1][1])
    difference = lambda one, other: float(cv2.absdiff(one, other).mean())
    # It was there already, or still, and was overlooked.
    if difference(there, gone) < 2:
        return without
    for time, picture in pictures:
        if (difference(picture, there) < difference(picture, gone)) == comes:
            return time
    return max(without, seen)


class Timeline:
    """Joins what is alike in pictures that follow each other; `box_of` tells where a thing is."""

    def __init__(self, is_same, box_of):
        self.is_same, self.box_of = is_same, box_of
        self.open, self.closed = [], []
        self.before = None
        # The cut before the next pictures.
        self.start = None

    def add(self, time, things):
        still = []
        for event in self.open:
            latest = event["things"][-1]
            twin = next((one for one in things if self.is_same(latest, one)), None)
            if twin is None:
                # What is overlooked once is still there, unless something else has its place.
                is_over = "gone" in event or any(overlap(self.box_of(latest), self.box_of(one)) for one in things)
                event.setdefault("gone", time)
                (self.closed if is_over else still).append(event)
                continue
            things = [one for one in things if one is not twin]
            event["things"].append(twin)
            event["last"] = time
            event.pop("gone", None)
            still.append(event)
        for thing in things:
            still.append({"things": [thing], "before": self.before, "first": time, "last": time, "start": self.start})
        self.open, self.before = still, time
        self.start = None

    def cut(self, first, last):
        """Ends everything at the first of some cuts; what is seen next has been there since the last one."""
        self.closed += [{**event, "end": first} for event in self.open]
        self.open, self.start = [], last

    def finish(self, end):
        """All events in the order in which they begin; `gone` is missing for what stays to the end."""
        self.cut(end, None)
        return sorted(self.closed, key=lambda event: event["first"])


def moments(context, size, event, box):
    """(start, end) of an event, each as exact as a frame."""
    start = event["first"] if event["start"] is None else event["start"]
    if event["start"] is None and event["before"] is not None:
        start = turn(context, size, box, event["before"], start)
    if "gone" in event:
        return start, turn(context, size, box, event["gone"], event["last"])
    return start, event["end"]
