"""What kinds of things are in the picture, when and where."""

from ..nets import LICENSE
from ..sightings import LEAST_SCORE


class Detect:
    def __init__(self, context):
        self.sightings = context.sightings

    def feed(self, time, picture):
        self.sightings.at(time, picture)

    def finish(self, context):
        tracks = self.sightings.tracks("detect")
        # Without what was seen only once, and not surely.
        meant = {id(thing) for track in tracks for thing in track.things}
        frames = [
            {
                "time_s": time,
                "objects": [
                    {"label": thing.label, "confidence": thing.score, "bbox": thing.box}
                    for thing in things
                    if id(thing) in meant
                ],
            }
            for time, things in self.sightings.within("detect")
        ]
        return {
            "per_frame": frames,
            "class_census": sorted(self.census(tracks), key=lambda kind: -kind["detections"]),
            "engines": [{"id": "nanodet", "license": LICENSE}],
            "sample_fps": 1 / self.sightings.step("detect"),
            "min_confidence": LEAST_SCORE,
            "truncated": False,
        }

    @staticmethod
    def census(tracks):
        for label in dict.fromkeys(track.label for track in tracks):
            own = [track for track in tracks if track.label == label]
            yield {
                "label": label,
                "detections": sum(len(track.things) for track in own),
                "tracks": len(own),
                "first_s": min(track.times[0] for track in own),
                "max_confidence": max(track.surest.score for track in own),
            }
