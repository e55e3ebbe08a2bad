"""Things seen in the pictures of one analysis, and linked from picture to picture."""

import numpy as np

from .boxes import likeness
from .nets import Objects

LEAST_SCORE = 0.45
# What is seen once and not surely is mostly a mistake.
SURE = 0.7
# Seconds after which a thing that was lost counts as another one.
PATIENCE_S = 1.6
LEAST_LIKENESS = 0.2


class Track:
    """One thing over the pictures of a shot."""

    def __init__(self, time, thing):
        self.label = thing.label
        self.times, self.things = [time], [thing]
        self.speed = np.zeros(4)

    def expected(self, time):
        return self.things[-1].box + self.speed * (time - self.times[-1])

    def add(self, time, thing):
        way = (thing.box - self.things[-1].box) / max(time - self.times[-1], 1e-3)
        self.speed = (self.speed + way) / 2
        self.times.append(time)
        self.things.append(thing)

    @property
    def surest(self):
        return max(self.things, key=lambda thing: thing.score)

    @property
    def is_sure(self):
        return len(self.things) > 1 or self.surest.score > SURE


def follow(tracks, time, things):
    """Gives each thing to the track that expects it there; returns those that are left."""
    pairs = [
        (likeness(track.expected(time), thing.box), number, index)
        for number, track in enumerate(tracks)
        for index, thing in enumerate(things)
        if track.label == thing.label
    ]
    followed, given = set(), set()
    for alike, number, index in sorted(pairs, reverse=True):
        if alike < LEAST_LIKENESS or number in followed or index in given:
            continue
        followed.add(number)
        given.add(index)
        tracks[number].add(time, things[index])
    return [thing for index, thing in enumerate(things) if index not in given]


class Sightings:
    """Several stages ask about the same pictures: each picture is looked at once."""

    def __init__(self, context):
        self.context, self.finder = context, None
        self.seen, self.linked = {}, {}

    def at(self, time, picture):
        if time not in self.seen:
            self.finder = self.finder or Objects()
            self.seen[time] = self.finder.find(picture, LEAST_SCORE)
        return self.seen[time]

    def within(self, stage):
        """What was seen in the stretches that a stage looks at."""
        return [(time, things) for time, things in sorted(self.seen.items()) if self.context.covers(stage, time)]

    def tracks(self, stage):
        """A cut ends all of them: what looks the same behind it is another thing."""
        windows = tuple(self.context.windows(stage))
        if windows not in self.linked:
            self.linked[windows] = self.link(self.within(stage))
        return self.linked[windows]

    def link(self, frames):
        every, alive, before = [], [], 0.0
        for time, things in frames:
            if self.context.cuts_between(before, time):
                alive = []
            alive = [track for track in alive if time - track.times[-1] <= PATIENCE_S]
            new = [Track(time, thing) for thing in follow(alive, time, things)]
            every += new
            alive += new
            before = time
        return [track for track in every if track.is_sure]

    def step(self, stage):
        """Usual seconds between two pictures; between stretches it may be minutes."""
        times = [time for time, _ in self.within(stage)]
        return min([self.context.interval(stage), *([float(np.median(np.diff(times)))] if len(times) > 1 else [])])
