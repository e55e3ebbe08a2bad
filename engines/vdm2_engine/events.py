"""Things that are seen in some of the sampled pictures, with the exact moments they come and go."""

import cv2

from . import decode

MARGIN = 0.1


def turn(context, size, box, without, seen):
    """The moment between two pictures at which what is in the box comes, or goes when `seen` is the earlier one."""
    begin, end = sorted((without, seen))
    if end - begin < 1.5 / context.fps:
        return max(without, seen)
    left, top, right, bottom = (int(side) for side in box)
    crop = (max(0, left), max(0, top), min(size[0], right + 1), min(size[1], bottom + 1))
    shown = decode.frames(
        context.source, size, context.fps, begin, end - begin + 1.5 / context.fps, gray=True, crop=crop
    )
    pictures = [(time, cv2.GaussianBlur(one, (3, 3), 0)) for time, one in shown]
    if len(pictures) < 3:
        return max(without, seen)
    comes = seen > without
    there, gone = (pictures[-1][1], pictures[0][1]) if comes else (pictures[0][1], pictures[-1][1])
    difference = lambda one, other: float(cv2.absdiff(one, other).mean())
    if difference(there, gone) < 2:
        return seen
    for time, picture in pictures:
        if (difference(picture, there) < difference(picture, gone)) == comes:
            return time
    return max(without, seen)


class Timeline:
    """Joins what is alike in pictures that follow each other."""

    def __init__(self, is_same):
        self.is_same = is_same
        self.open, self.closed = [], []
        self.before = None
        # The cut before the next pictures.
        self.start = None

    def add(self, time, things):
        still = []
        for event in self.open:
            twin = next((one for one in things if self.is_same(event["things"][-1], one)), None)
            if twin is None:
                self.closed.append({**event, "gone": time})
                continue
            things = [one for one in things if one is not twin]
            event["things"].append(twin)
            event["last"] = time
            still.append(event)
        for thing in things:
            still.append({"things": [thing], "before": self.before, "first": time, "last": time, "start": self.start})
        self.open, self.before = still, time
        self.start = None

    def cut(self, first, last):
        """Ends everything at the first of some cuts; what is seen next has been there since the last one."""
        self.closed += [{**event, "end": first} for event in self.open]
        self.open, self.start = [], last

    def finish(self):
        """All events in the order in which they begin; `gone` is missing for what stays to the end."""
        every = [*self.closed, *self.open]
        return sorted(every, key=lambda event: event["first"])


def moments(context, size, event, box):
    """(start, end) of an event, each as exact as a frame."""
    start = event["first"] if event["start"] is None else event["start"]
    if event["start"] is None and event["before"] is not None:
        start = turn(context, size, box, event["before"], start)
    end = event.get("end", context.duration)
    if "gone" in event:
        end = turn(context, size, box, event["gone"], event["last"])
    return start, end
