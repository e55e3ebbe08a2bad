"""When faces are in the picture, and where."""

from ..events import Timeline, moments
from ..faces import FaceFinder, cascade_folder, overlap
from ..wire import EngineError


class Faces:
    def __init__(self, context):
        folder = cascade_folder()
        if not folder:
            raise EngineError("OpenCV's face cascades are missing (Debian: opencv-data)", "EMISSING")
        self.finder = FaceFinder(folder)
        self.size = context.detail_size
        self.people = Timeline(lambda one, other: overlap(one[0], other[0]) > 0.3)
        self.frames = []

    def feed(self, time, picture):
        found = self.finder.find(picture)
        self.people.add(time, found)
        if found:
            faces = [{"bbox": self.share(box), "score": score} for box, score in found]
            self.frames.append({"time_s": time, "faces": faces})

    def share(self, box):
        return [side / self.size[index % 2] for index, side in enumerate(box)]

    def finish(self, context):
        people = []
        for event in self.people.finish():
            surest = max(event["things"], key=lambda one: one[1])
            # What is seen only once and not surely is mostly a pattern of light.
            if len(event["things"]) == 1 and surest[1] < 0.3:
                continue
            first, last = moments(context, self.size, event, event["things"][0][0])
            shots = [one["index"] for one in context.shots if one["start_s"] < last and one["end_s"] > first]
            people.append(
                {
                    "id": len(people) + 1,
                    "first_s": first,
                    "last_s": last,
                    "frames": len(event["things"]),
                    "confidence": surest[1],
                    "bbox_norm": self.share(surest[0]),
                    "shots": shots,
                }
            )
        return {"faces": people, "per_frame": self.frames, "sample_width": self.size[0]}
