"""People, and which way they face."""

import numpy as np

from ..boxes import area
from ..nets import Pose

MOST_PEOPLE = 6
SURE = 0.2
NOSE = 0
SHOULDERS, HIPS = [5, 6], [11, 12]
# Shoulders this narrow against the length of the body are seen from the side.
NARROW = 0.3


def orientation(points, aspect):
    """The person's side that the camera sees, from shoulders, hips and nose; None where they can't be told."""
    x, y, sure = points[:, 0] * aspect, points[:, 1], points[:, 2]
    if sure[SHOULDERS].min() < SURE:
        return None
    width = x[SHOULDERS[0]] - x[SHOULDERS[1]]
    length = abs(y[HIPS].mean() - y[SHOULDERS].mean()) if sure[HIPS].min() > SURE else None
    if length and abs(width) < NARROW * length:
        return "right" if x[NOSE] > x[SHOULDERS].mean() else "left"
    return "front" if width > 0 else "back"


class People:
    def __init__(self, context):
        self.sightings, self.pose = context.sightings, Pose()
        self.aspect = context.detail_size[0] / context.detail_size[1]
        self.points = {}

    def feed(self, time, picture):
        people = [thing for thing in self.sightings.at(time, picture) if thing.label == "person"]
        for person in sorted(people, key=lambda person: -area(person.box))[:MOST_PEOPLE]:
            self.points[id(person)] = self.pose.find(picture, person.box)

    def finish(self, context):
        people = []
        for track in self.sightings.tracks("pose"):
            found = [self.points[id(thing)] for thing in track.things if id(thing) in self.points]
            if not found:
                continue
            sides = [side for side in (orientation(points, self.aspect) for points in found) if side]
            people.append(
                {
                    "id": len(people) + 1,
                    "first_s": track.times[0],
                    "last_s": track.times[-1],
                    "bbox_norm": track.surest.box,
                    "keypoint_coverage": float(np.mean([(points[:, 2] > SURE).mean() for points in found])),
                    "orientation": max(set(sides), key=sides.count) if sides else "unknown",
                    "shots": context.shots_between(track.times[0], track.times[-1] + 1e-3),
                }
            )
        return {"people": people}
