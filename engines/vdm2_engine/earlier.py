"""What an earlier analysis of the same file has found need not be found again."""

import json

from . import VERSION
from .looks import covering, joined, looks_of, serves, without
from .stages import STAGES
from .wire import log

# Tempo, shots and the like can't be put together from stretches: these are looked at once more.
MEASURED_WHOLE = ("sound", "pictures")
BY_SHOT = ("flow", "color", "segment")
# Whether a shot is described shows once all shots are known.
DESCRIBED = "scene"


def record_at(path):
    """An earlier record; None where there is none, or none that can be read."""
    if not path:
        return None
    try:
        with open(path, encoding="utf-8") as file:
            return json.load(file)
    except (OSError, ValueError) as error:
        return log(f"[vdm2] the earlier record is of no use: {error}")


def is_stored_aside(base):
    """Earlier versions looked at films that were taken upright as if they lay on their side."""
    video = base.get("media", {}).get("video") or {}
    return base.get("recordVersion", 1) < 2 and (video.get("display_rotation") or 0) % 180 == 90


def reusable(context, base, digest):
    """Takes over what an earlier record knows, and with it the stages that cover what is asked for now."""
    if not base or base.get("source", {}).get("sha256") != digest or base.get("vdm2Version") != VERSION:
        return
    if is_stored_aside(base):
        return
    # Times that were moved fit no other stretch.
    if context.params.get("timeOffset_s") or base.get("options", {}).get("timeOffset_s"):
        return
    run, stages = base.get("run", {}), base.get("stages", {})
    looks = looks_of(run, "shots", context.duration)
    if looks and (stages.get("shots") or {}).get("shots"):
        context.shots = stages["shots"]["shots"] = covering(stages["shots"]["shots"], looks, context.duration)
    for stage in STAGES:
        looks = looks_of(run, stage.id, context.duration)
        if not looks:
            continue
        if not is_open(context, stage, looks):
            context.reuse(stage.id, stages.get(stage.id), looks)
        else:
            context.earlier[stage.id] = stages.get(stage.id), looks


def is_open(context, stage, looks):
    """Whether earlier looks left something of what is asked for; notes the stretches that are still to be looked at."""
    seen = [window for look in looks for window in look["ranges"]]
    is_whole = stage.reads in MEASURED_WHOLE
    has_new_shots = stage.id in BY_SHOT and context.is_due("shots")
    if not context.is_due(stage.id):
        if not has_new_shots or not is_whole:
            return False
        # It goes with the shots.
        context.due.append(stage.id)
        context.open[stage.id] = joined(seen)
        return True
    asked, wanted = context.asked_windows(stage.id), context.asked(stage.id)
    if stage.id == DESCRIBED:
        if context.is_due("shots"):
            context.open[stage.id] = joined([*asked, *seen])
        return True
    left = without(asked, [window for look in looks if serves(look, wanted) for window in look["ranges"]])
    if not left and not has_new_shots:
        return False
    context.open[stage.id] = joined([*asked, *seen]) if is_whole else asked if has_new_shots else left
    return True
