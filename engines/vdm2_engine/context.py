"""What the stages of one analysis share."""

import copy
import time

from . import decode
from .laying import lay, renumbered
from .looks import coverage_of, covering, without
from .sightings import Sightings
from .stages import STAGES
from .wire import Cancelled

DETAIL_WIDTH = 1280
LARGE = [stage.id for stage in STAGES if stage.reads in ("details", "shots")]
HEARD = [stage.id for stage in STAGES if stage.reads in ("sound", "speech")]
# Longer films are looked at more seldom where single pictures are enough.
LONG_S, LONG_EVERY_S = 600, 1.0
# The host ends an engine that says nothing for minutes.
TELL_S = 30


class Context:
    def __init__(self, params, facts, run, cancel, tell, stages):
        self.params, self.media, self.run = params, facts, run
        self.cancel, self.tell_host = cancel, tell
        self.latest, self.told = {"stage": "probe", "status": "running"}, time.monotonic()
        self.source, self.duration = params["source"], facts["duration_s"] or 0
        self.due, self.stages, self.shots = list(stages), {}, []
        self.sound_start = 0.0
        # The host says how, where several microphones have tracks of their own.
        self.heard = params.get("heard") or "[0:a:0]"
        self.detail_size = (0, 0)
        # What earlier looks found and left open, as (result, looks), and the stretches that are still to be looked at.
        self.earlier, self.open = {}, {}
        self.sightings = Sightings(self)
        video = facts.get("video")
        if video:
            self.fps = min(max(video["fps"], 1.0), 120.0)
            self.detail_size = decode.fitted((video["width"], video["height"]), DETAIL_WIDTH)
            self.shots = [{"index": 1, "start_s": 0.0, "end_s": self.duration}]

    def check(self):
        if self.cancel.is_set():
            raise Cancelled
        if time.monotonic() - self.told > TELL_S:
            self.say(**self.latest)

    def say(self, **latest):
        self.latest, self.told = latest, time.monotonic()
        self.tell_host(**latest)

    def is_due(self, name):
        return name in self.due

    def windows(self, name):
        """The stretches that a stage looks at: without those that an earlier analysis has seen."""
        return self.open.get(name) or self.asked_windows(name)

    def asked_windows(self, name):
        """The whole file where none are named."""
        ranges = self.params.get("ranges")
        if isinstance(ranges, dict):
            ranges = ranges.get(name, ranges.get("*"))
        found = [(max(0.0, float(a)), min(self.duration, float(b))) for a, b in ranges or []]
        return sorted(window for window in found if window[1] > window[0]) or [(0.0, self.duration)]

    def asked(self, name):
        """All that decides on what a stage finds in a stretch."""
        look = {"every_s": self.interval(name)}
        if name == "scene":
            look["sceneEvery"] = max(1, int(self.params.get("sceneEvery") or 1))
        if name == "asr":
            look["language"] = self.params.get("language") or None
        # Earlier versions heard the first microphone alone.
        if name in HEARD and self.params.get("heard"):
            look["heard"] = self.heard
        return look

    def every(self, stage):
        """Seconds between the pictures that a stage looks at; 0 for all of them."""
        asked = (self.params.get("sampleEvery_s") or {}).get(stage.id)
        usual = stage.every_s
        if usual and self.duration > LONG_S:
            usual = max(usual, LONG_EVERY_S)
        return float(asked or usual / (2 if self.params.get("preset") == "exhaustive" else 1))

    def cuts_between(self, before, time):
        return [shot["start_s"] for shot in self.shots[1:] if before < shot["start_s"] <= time + 1e-3]

    def gap_between(self, name, before, time):
        """(end, begin) of two stretches that a stage looks at, where a moment lies in another one than that before."""
        windows = self.windows(name)
        ended = [end for _, end in windows if before < end <= time]
        return ended and (ended[0], max(begin for begin, _ in windows if begin <= time))

    def last_picture(self, name, before):
        """(time, picture) at the end of what a stage looks at: what was there just before may have gone."""
        end = self.windows(name)[-1][1] - 1.5 / self.fps
        if end - before < 1.5 / self.fps:
            return None
        return next(decode.frames(self.source, self.detail_size, self.fps, end, 1.0), None)

    def shots_between(self, first, last):
        return [shot["index"] for shot in self.shots if shot["start_s"] < last and shot["end_s"] > first]

    def shots_seen(self, name):
        """What a stage looks at may lie in the middle of a shot."""
        is_seen = lambda shot: any(begin < shot["end_s"] and end > shot["start_s"] for begin, end in self.windows(name))
        return [shot for shot in self.shots if is_seen(shot)]

    def covers(self, name, time):
        return any(begin <= time < end for begin, end in self.windows(name))

    def tell(self, stage, status, progress, summary="", together=0):
        """Stages that are fed together come on together."""
        done = len(self.run["stagesCompleted"]) - 1
        share = progress * together
        overall = min(1.0, (done + share) / max(1, done + len(self.due)))
        self.say(stage=stage, status=status, progress=progress, summary=summary, overall=overall)

    def interval(self, name):
        return next(self.every(stage) for stage in STAGES if stage.id == name)

    def keep(self, name, result, seconds):
        """What a stage found counts as done, also when it found nothing."""
        self.due.remove(name)
        self.run["timings_s"][name] = seconds
        before, looks = self.earlier.get(name, (None, []))
        sharp = [window for look in self.sharper(name, looks) for window in look["ranges"]]
        dull, looks = without(self.windows(name), sharp), self.looks_with(name, looks)
        if name == "shots" and result and result["shots"]:
            result["shots"] = covering(result["shots"], looks, self.duration)
            self.number(result["shots"])
        self.note(name, lay(self, name, before, result, dull), looks)
        self.earlier.pop(name, None)
        self.tell(name, "done", 1.0)

    def sharper(self, name, looks):
        """What was seen in larger pictures stays."""
        return [look for look in looks if name in LARGE and look.get("width", 0) > self.detail_size[0]]

    def looks_with(self, name, looks):
        """This look, and what is left of earlier ones."""
        windows, sharp = self.windows(name), self.sharper(name, looks)
        own = {"ranges": windows, "width": self.detail_size[0], **self.asked(name)}
        left = [look if look in sharp else {**look, "ranges": without(look["ranges"], windows)} for look in looks]
        return [own, *(look for look in left if look["ranges"])]

    def number(self, shots):
        """The film has other shots than what is known of it tells."""
        before, self.shots = self.shots, shots
        self.stages = {name: renumbered(name, one, self, before) for name, one in self.stages.items()}
        self.earlier = {name: (renumbered(name, one, self, before), looks) for name, (one, looks) in self.earlier.items()}

    def note(self, name, result, looks):
        self.run["stagesCompleted"].append(name)
        self.run["stageCoverage"][name] = coverage_of(looks, self.duration)
        if result is not None:
            self.stages[name] = result
        if name == "shots" and result and result["shots"]:
            self.shots = result["shots"]

    def reuse(self, name, result, looks):
        if self.is_due(name):
            self.due.remove(name)
            self.run["timings_s"][name] = 0.0
        self.run["reusedStages"].append(name)
        self.note(name, result, looks)
        self.tell(name, "done", 1.0)

    def restore(self):
        """What earlier looks found stays, also when this one came to no end."""
        for name, (result, looks) in self.earlier.items():
            self.note(name, result, looks)
        self.earlier = {}

    def fail(self, name, error, seconds):
        self.due.remove(name)
        self.run["timings_s"][name] = seconds
        code = getattr(error, "code", None)
        told = {"stage": name, "code": code if isinstance(code, str) else "EENGINE", "message": str(error)}
        self.run["warnings"].append(told)
        self.tell(name, "error", 1.0, str(error))

    def shifted(self):
        """The results, in the times of the longer video where the file was cut out of one."""
        offset = float(self.params.get("timeOffset_s") or 0)
        return move(copy.deepcopy(self.stages), offset) if offset else self.stages


LISTS_OF_TIMES = {"beats", "downbeats", "onsets", "times"}
# Those of speech have no unit in their names.
MOMENTS = {"start", "end"}
LENGTHS = {"duration_s", "speaking_s"}


def is_moment(name):
    return name in MOMENTS or (name.endswith("_s") and name not in LENGTHS)


def move(value, offset):
    if isinstance(value, list):
        return [move(one, offset) for one in value]
    if not isinstance(value, dict):
        return value
    moved = {}
    for name, one in value.items():
        if name in LISTS_OF_TIMES:
            moved[name] = [time + offset for time in one]
        elif is_moment(name) and isinstance(one, (int, float)):
            moved[name] = one + offset
        else:
            moved[name] = move(one, offset)
    return moved
