"""When faces are in the picture, and where."""

from .. import nets
from ..boxes import overlap
from ..events import Timeline, moments

# What is seen only once and not surely is mostly a pattern of light.
SURE = 0.7


class Faces:
    def __init__(self, context):
        self.context, self.finder = context, nets.Faces()
        self.size = context.detail_size
        self.people = Timeline(lambda one, other: overlap(one[0], other[0]) > 0.3, lambda one: one[0])
        self.frames = []
        self.last = None

    def feed(self, time, picture):
        found = self.finder.find(picture)
        self.last = time
        # Two people at the same place on either side of a cut are two.
        before = self.context.windows("faces")[0][0] if self.people.before is None else self.people.before
        cuts = self.context.gap_between("faces", before, time) or self.context.cuts_between(before, time)
        if cuts:
            self.people.cut(cuts[0], cuts[-1])
        self.people.add(time, found)
        if found:
            faces = [{"bbox": self.share(box), "score": score} for box, score in found]
            self.frames.append({"time_s": time, "faces": faces})

    def share(self, box):
        return [side / self.size[index % 2] for index, side in enumerate(box)]

    def finish(self, context):
        last = self.last is not None and context.last_picture("faces", self.last)
        if last:
            self.feed(*last)
        people = []
        for event in self.people.finish(context.windows("faces")[-1][1]):
            surest = max(event["things"], key=lambda one: one[1])
            if len(event["things"]) == 1 and surest[1] < SURE:
                continue
            first, last = moments(context, self.size, event, event["things"][0][0])
            people.append(
                {
                    "id": len(people) + 1,
                    "first_s": first,
                    "last_s": last,
                    "frames": len(event["things"]),
                    "confidence": surest[1],
                    "bbox_norm": self.share(surest[0]),
                    "shots": context.shots_between(first, last),
                }
            )
        return {"faces": people, "per_frame": self.frames, "sample_width": self.size[0]}
