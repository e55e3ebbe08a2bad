"""How sharp and how well lit the pictures are, measured without a model."""

import cv2
import numpy as np

# A picture with this much detail counts as sharp.
SHARP = 0.004
WORST = 10


def sharpness(gray):
    """Strength of the finest details, whatever the light: 0 for a plain or blurred picture."""
    light = gray.astype(np.float32) / 255
    return float(cv2.Laplacian(light, cv2.CV_32F).var()) / max(float(light.std()) * 4, 0.2)


def judge(sharp, gray):
    flags = []
    light = float(gray.mean()) / 255
    burnt = float(np.mean(gray > 250))
    if sharp < SHARP / 8:
        flags.append("blurry")
    if light < 0.08:
        flags.append("dark")
    if burnt > 0.3:
        flags.append("overexposed")
    focus = min(1.0, (sharp / SHARP) ** 0.5)
    exposure = 1 - 0.5 * ("dark" in flags) - 0.5 * ("overexposed" in flags)
    return focus * exposure, flags, light


class Quality:
    def __init__(self, context):
        self.frames = []

    def feed(self, time, picture):
        gray = cv2.cvtColor(picture, cv2.COLOR_BGR2GRAY)
        sharp = sharpness(gray)
        score, flags, light = judge(sharp, gray)
        self.frames.append(
            {"time_s": time, "score": score, "sharpness": sharp, "brightness": light, "flags": flags}
        )

    def finish(self, context):
        return summary(context, self.frames) if self.frames else None


def summary(context, every):
    mean = lambda name, frames: float(np.mean([one[name] for one in frames]))
    per_shot = []
    for shot in context.shots:
        inside = [one for one in every if shot["start_s"] <= one["time_s"] < shot["end_s"]]
        if inside:
            shot["quality"] = mean("score", inside)
            per_shot.append({"shot": shot["index"], "sharpness": mean("sharpness", inside), "frames": len(inside)})
    overall = mean("score", every)
    worst = sorted((one for one in every if one["flags"]), key=lambda one: one["score"])[:WORST]
    return {
        "metrics": [],
        "per_frame": every,
        "sharpness_mean": mean("sharpness", every),
        "brightness_mean": mean("brightness", every),
        "overall": overall,
        "verdict": "good" if overall > 0.7 else "fair" if overall > 0.4 else "poor",
        "per_shot": per_shot,
        "worst_frames": [{name: one[name] for name in ("time_s", "score", "flags")} for one in worst],
    }
