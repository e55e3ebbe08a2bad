"""Lays what a closer look found at some stretches into what is known of the whole film."""

import numpy as np

from .boxes import overlap
from .looks import without
from .nets import Thing
from .sightings import Sightings
from .stages import speech
from .stages.detect import Detect
from .stages.ocr import alike
from .stages.quality import summary

COUNTS = ("frames", "hits", "screen_time_fraction")


def is_in(time, windows):
    return any(begin <= time < end for begin, end in windows)


def points(before, after, windows, reach):
    """Entries of single moments. Where the earlier ones stay, others only fill the pauses between them."""
    moment = lambda one: one["time_s"]
    kept = [one for one in before if not is_in(moment(one), windows)]
    is_new = lambda one: all(abs(moment(one) - moment(other)) > reach / 2 for other in kept)
    return sorted(kept + [one for one in after if is_in(moment(one), windows) or is_new(one)], key=moment)


def outside(one, names, windows):
    """The pieces of an entry that lie outside of the stretches."""
    first, last = (one[name] for name in names)
    if last <= first:
        return [] if is_in(first, windows) else [one]
    pieces = []
    for begin, end in without([(first, last)], windows):
        share = (end - begin) / (last - first)
        counts = {name: one[name] * share for name in COUNTS if name in one}
        pieces.append({**one, **dict(zip(names, (begin, end))), **counts})
    return pieces


def nearness(one, other):
    """Earlier versions noted no place of people."""
    return overlap(one["bbox_norm"], other["bbox_norm"]) if "bbox_norm" in one and "bbox_norm" in other else 0


def spans(before, after, windows, names, reach, is_same, is_twin=None):
    """
    Entries that last a while. What goes on over the edge of a stretch, up to `reach` seconds from it, is one.
    Outside of the stretches the earlier entries tell of what both looks found.
    """
    first, last = names
    every = [piece for one in before for piece in outside(one, names, windows)]

    def news(one):
        if not without([(one[first], one[last])], windows):
            return [one]
        twins = [other for other in every if (is_twin or is_same)(other, one)]
        told = [(other[first] - reach, other[last] + reach) for other in twins]
        return outside(one, names, without(told, windows))

    for one in [piece for one in after for piece in news(one)]:
        start, stop = one[first], one[last]
        for begin, end in windows:
            sides = []
            if begin <= start <= begin + reach:
                sides.append((last, begin))
            if start < end and stop >= end - reach:
                sides.append((first, end))
            for side, edge in sides:
                twins = [piece for piece in every if piece[side] == edge and is_same(piece, one)]
                twin = max(twins, key=lambda piece: nearness(piece, one), default=None)
                if twin:
                    every = [piece for piece in every if piece is not twin]
                    counts = {name: one[name] + twin[name] for name in COUNTS if name in one}
                    times = {first: min(one[first], twin[first]), last: max(one[last], twin[last])}
                    one = {**max(one, twin, key=lambda seen: seen.get("confidence", 0)), **times, **counts}
        every.append(one)
    whole = lambda one: {name: max(1, round(one[name])) for name in ("frames", "hits") if name in one}
    every = sorted(({**one, **whole(one)} for one in every), key=lambda one: one[first])
    return [{**one, "id": number} if "id" in one else one for number, one in enumerate(every, 1)]


def ocr(context, before, after, windows):
    is_same = lambda one, other: alike(one["text"], other["text"]) > 0.75
    # The same sign may be read in other words.
    in_place = lambda one, other: overlap(one["bbox"], other["bbox"]) > 0.3
    reach = context.interval("ocr")
    events = spans(before["events"], after["events"], windows, ("start_s", "end_s"), reach, is_same, in_place)
    return {
        **after,
        "events": events,
        "unique_text": list(dict.fromkeys(event["text"] for event in events)),
        "per_frame": points(before["per_frame"], after["per_frame"], windows, reach),
    }


def in_place(one, other):
    return one.get("label") == other.get("label") and overlap(one["bbox_norm"], other["bbox_norm"]) > 0.3


def things(context, name, before, after, windows, is_same, is_twin=None):
    """What is seen ends with its shot: whatever has its place behind a cut is something else."""
    moment = 1 / context.fps

    def goes_on(one, other):
        first, last = (pick(one[side], other[side]) for pick, side in ((min, "first_s"), (max, "last_s")))
        return len(context.shots_between(first + moment, last - moment)) < 2 and is_same(one, other)

    reach = context.interval(name)
    return spans(before, after, windows, ("first_s", "last_s"), reach, goes_on, is_twin or is_same)


def faces(context, before, after, windows):
    return {
        **after,
        "faces": things(context, "faces", before["faces"], after["faces"], windows, in_place),
        "per_frame": points(before["per_frame"], after["per_frame"], windows, context.interval("faces")),
    }


def track(context, before, after, windows):
    # It moves, and so has other places in other pictures.
    is_twin = lambda one, other: one["label"] == other["label"]
    return {"tracks": things(context, "track", before["tracks"], after["tracks"], windows, in_place, is_twin)}


def pose(context, before, after, windows):
    anybody = lambda _one, _other: True
    return {"people": things(context, "pose", before["people"], after["people"], windows, anybody)}


def detect(context, before, after, windows):
    frames = points(before["per_frame"], after["per_frame"], windows, context.interval("detect"))
    thing = lambda one: Thing(one["label"], one["confidence"], np.array(one["bbox"]))
    seen = [(frame["time_s"], [thing(one) for one in frame["objects"]]) for frame in frames]
    census = sorted(Detect.census(Sightings(context).link(seen)), key=lambda kind: -kind["detections"])
    return {**after, "per_frame": frames, "class_census": census}


def segment(_context, before, after, _windows):
    best = {}
    for mask in before["masks"] + after["masks"]:
        best[mask["shot"]] = max(best.get(mask["shot"], mask), mask, key=lambda one: one["coverage"])
    return {"masks": [best[shot] for shot in sorted(best)]}


def quality(context, before, after, windows):
    return summary(context, points(before["per_frame"], after["per_frame"], windows, context.interval("quality")))


def scene(_context, before, after, _windows):
    shots = {one["shot"]: one for one in before["per_shot"]}
    for one in after["per_shot"]:
        known = shots.get(one["shot"], one)
        is_sharper = known["frame_w"] > one["frame_w"]
        shots[one["shot"]] = {**known, "start_s": one["start_s"], "end_s": one["end_s"]} if is_sharper else one
    return {**after, "per_shot": [shots[number] for number in sorted(shots)]}


def asr(context, before, after, windows):
    is_old = lambda one: not is_in((one["start"] + one["end"]) / 2, windows)
    words = [word for word in before["words"] if is_old(word)]
    segments = []
    for one in before["segments"]:
        left = [word for word in words if one["start"] - 0.01 <= word["start"] < one["end"]]
        if without([(one["start"], one["end"])], windows) == [(one["start"], one["end"])]:
            segments.append(one)
        elif left:
            text = " ".join(word["word"] for word in left)
            segments.append({"start": left[0]["start"], "end": left[-1]["end"], "text": text})
    in_order = lambda entries: sorted(entries, key=lambda one: one["start"])
    told = after if after["words"] else before
    _, looks = context.earlier["asr"]
    return speech.describe(
        in_order(segments + after["segments"]),
        in_order(words + after["words"]),
        told["language"],
        told["language_confidence"],
        [*windows, *(window for look in looks for window in look["ranges"])],
    )


# The others are measured as a whole.
BY_STAGE = {
    "ocr": ocr,
    "faces": faces,
    "track": track,
    "pose": pose,
    "detect": detect,
    "segment": segment,
    "quality": quality,
    "scene": scene,
    "asr": asr,
}


def lay(context, name, before, after, windows):
    if before is None or after is None:
        return before if after is None else after
    return BY_STAGE[name](context, before, after, windows) if name in BY_STAGE else after


def renumbered(name, result, context, shots):
    """What a stage found, once the film has other shots than before."""
    return summary(context, result["per_frame"]) if name == "quality" and result else numbered(result, context, shots)


def numbered(value, context, shots):
    if isinstance(value, list):
        return [numbered(one, context, shots) for one in value]
    if not isinstance(value, dict):
        return value
    found = {name: numbered(one, context, shots) for name, one in value.items()}
    if isinstance(value.get("shot"), int):
        of = value if "start_s" in value else next((one for one in shots if one["index"] == value["shot"]), shots[0])
        time = value.get("time_s", (of["start_s"] + of["end_s"]) / 2)
        found["shot"] = next(iter(context.shots_between(time, time + 1e-3)), value["shot"])
    if "shots" in value and "first_s" in value:
        found["shots"] = context.shots_between(value["first_s"], value["last_s"] + 1e-3)
    return found
