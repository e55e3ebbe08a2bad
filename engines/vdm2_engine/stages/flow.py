"""How the camera moves in each shot, from points that are followed from picture to picture."""

import cv2
import numpy as np

PAIRS_PER_S = 6
# In widths of the picture a second; below it nothing moves on purpose.
STILL = 0.02
# A second; what keeps on growing is seen to grow, however slowly.
ZOOM = 0.01
METHOD = "sparse optical flow with a similarity transform, in percent of the picture's width per second"

ASIDE = {(True, True): "pan-left", (True, False): "pan-right", (False, True): "tilt-up", (False, False): "tilt-down"}


def movement(before, after):
    """(right, down, growth) of the whole picture between two of them; None where nothing can be followed."""
    points = cv2.goodFeaturesToTrack(before, 150, 0.01, 7)
    if points is None or len(points) < 8:
        return None
    moved, status, _ = cv2.calcOpticalFlowPyrLK(before, after, points, None, winSize=(21, 21), maxLevel=4)
    kept = status.ravel() == 1
    if kept.sum() < 8:
        return None
    matrix, inliers = cv2.estimateAffinePartial2D(points[kept], moved[kept], ransacReprojThreshold=1.5)
    if matrix is None or inliers.mean() < 0.4:
        return None
    height, width = before.shape
    centre = np.array([width / 2, height / 2, 1.0])
    right, down = matrix @ centre - centre[:2]
    return right / width, down / width, float(np.hypot(matrix[0, 0], matrix[1, 0])) - 1


def classify(moves):
    """A word for the camera, and how many of the pairs agree with it."""
    if len(moves) == 0:
        return "unknown", None
    right, down, growth = np.median(moves, axis=0)
    speeds = np.hypot(moves[:, 0], moves[:, 1])
    speed = float(np.hypot(right, down))
    steady = np.mean(np.sign(moves[:, 2]) == np.sign(growth))
    if abs(growth) > ZOOM and steady > 0.8 and abs(growth) > 2 * speed:
        return ("zoom-in" if growth > 0 else "zoom-out"), steady
    if speed < STILL:
        shaky = float(np.mean(speeds)) > 2 * STILL
        return ("handheld", np.mean(speeds > STILL)) if shaky else ("static", np.mean(speeds < 2 * STILL))
    alike = (moves[:, 0] * right + moves[:, 1] * down) / (speed * np.maximum(speeds, 1e-9)) > 0.8
    if np.mean(alike) < 0.6:
        return "handheld", 1 - np.mean(alike)
    if min(abs(right), abs(down)) > 0.4 * max(abs(right), abs(down)):
        return "diagonal", np.mean(alike)
    is_pan = abs(right) > abs(down)
    # The picture goes the other way than the camera.
    return ASIDE[(is_pan, (right if is_pan else down) > 0)], np.mean(alike)


class Flow:
    def __init__(self, context):
        self.step = max(1, round(context.fps / PAIRS_PER_S))
        self.fps = context.fps
        self.count = 0
        self.last = None
        self.moves = []

    def feed(self, time, picture):
        self.count += 1
        if (self.count - 1) % self.step:
            return
        gray = cv2.cvtColor(picture, cv2.COLOR_BGR2GRAY)
        if self.last is not None:
            self.moves.append((time - self.step / self.fps, time, movement(self.last, gray)))
        self.last = gray

    def finish(self, context):
        shots = []
        for shot in context.shots_seen("flow"):
            inside = [
                move
                for begin, end, move in self.moves
                if move and begin >= shot["start_s"] - 1e-3 and end < shot["end_s"]
            ]
            moves = np.array(inside).reshape(-1, 3) * self.fps / self.step
            motion, agreement = classify(moves)
            right, down = np.median(moves[:, :2], axis=0) if len(moves) else (0, 0)
            shot["camera_motion"] = motion
            shots.append(
                {
                    "shot": shot["index"],
                    "start_s": shot["start_s"],
                    "end_s": shot["end_s"],
                    "camera_motion": motion,
                    "mean_magnitude": 100 * np.hypot(moves[:, 0], moves[:, 1]).mean() if len(moves) else None,
                    "dominant_angle_deg": np.degrees(np.arctan2(-down, right)) % 360 if np.hypot(right, down) > STILL else None,
                    "agreement": agreement,
                }
            )
        return {"per_shot": shots, "method": METHOD}
