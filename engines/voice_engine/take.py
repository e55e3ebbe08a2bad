"""One spoken take, with what was asked of it beyond its words."""

import os

from . import sound

SLOWEST, FASTEST = 0.5, 2.0


def stretch(path, speed):
    """Another speed at the same height of the voice."""
    part = f"{path}.part.wav"
    try:
        sound.run_ffmpeg(["-i", path, "-af", f"atempo={speed:.4f}", part])
        os.replace(part, path)
    finally:
        if os.path.exists(part):
            os.remove(part)


def take(model, params, converter):
    """What can't be done to a take is told beside it: it is still worth hearing."""
    told = model.speak(params)
    path = told["path"]
    if params.get("convert") and params.get("refAudio"):
        try:
            told = {**told, **converter.convert(path, params["refAudio"]), "converted": True}
        except Exception as error:
            told = {**told, "converted": False, "convertError": f"{type(error).__name__}: {error}"}
    speed = min(max(float(params.get("speed") or 1), SLOWEST), FASTEST)
    if speed == 1 or model.knows_speed:
        return {**told, "speed": speed}
    try:
        stretch(path, speed)
        return {**told, "speed": speed, "durationS": told["durationS"] / speed}
    except Exception as error:
        return {**told, "speed": 1, "speedError": f"{type(error).__name__}: {error}"}
