"""Each thing from its coming to its going."""

from ..boxes import area


class Follow:
    def __init__(self, context):
        self.sightings = context.sightings

    def feed(self, time, picture):
        self.sightings.at(time, picture)

    def finish(self, context):
        step = self.sightings.step("track")
        tracks = []
        for number, track in enumerate(self.sightings.tracks("track"), 1):
            boxes = [thing.box for thing in track.things]
            end = track.times[-1] + step
            tracks.append(
                {
                    "id": number,
                    "label": track.label,
                    "first_s": track.times[0],
                    "last_s": min([end, context.duration, *context.cuts_between(track.times[-1], end)]),
                    "hits": len(boxes),
                    "screen_time_fraction": min(1.0, len(boxes) * step / max(context.duration, step)),
                    "max_confidence": track.surest.score,
                    "mean_bbox_area": sum(map(area, boxes)) / len(boxes),
                    "bbox_norm": track.surest.box,
                }
            )
        return {"tracks": tracks}
