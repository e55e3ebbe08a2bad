"""How much each face moves its mouth while a line is spoken."""

import numpy as np

from . import sound

RATE = 12.5
WIDEST = 960
# A face is cut out at this size; eyes and nose keep still while it speaks, the mouth doesn't.
SIDE = 48
EYES, MOUTH = (slice(12, 30), slice(8, 40)), (slice(32, 46), slice(12, 36))
REACH = 4
# Noise of a plain face is no movement.
LEAST_CONTRAST = 4
# What a speaking mouth moves at least; it counts as 1.
SPEAKS = 0.1
# Seconds from a picture to the next known box of a face.
NEAR_S = 0.75


def between(picture, rows, columns):
    """Values at places between the pixels."""
    rows = np.clip(rows, 0, picture.shape[0] - 1.001)
    columns = np.clip(columns, 0, picture.shape[1] - 1.001)
    top, left = rows.astype(int), columns.astype(int)
    down, right = (rows - top)[:, None], (columns - left)[None]
    upper = picture[np.ix_(top, left)] * (1 - right) + picture[np.ix_(top, left + 1)] * right
    lower = picture[np.ix_(top + 1, left)] * (1 - right) + picture[np.ix_(top + 1, left + 1)] * right
    return upper * (1 - down) + lower * down


def cut_out(picture, box):
    left, top, right, bottom = box
    middle, side = (left + right) / 2, max(right - left, bottom - top)
    rows = np.linspace(top, top + side, SIDE)
    return between(picture.astype(np.float32), rows, np.linspace(middle - side / 2, middle + side / 2, SIDE))


def moved(region, shift):
    (rows, columns), (down, aside) = region, shift
    return slice(rows.start + down, min(rows.stop + down, SIDE)), slice(columns.start + aside, columns.stop + aside)


def difference(before, now, region, shift):
    other = now[moved(region, shift)]
    return float(np.abs(before[region][: len(other)] - other).mean())


def mouth_move(before, now):
    """A head that moves is no mouth that moves: the pictures are laid over each other at eyes and nose first."""
    shifts = [(down, aside) for down in range(-REACH, REACH + 1) for aside in range(-REACH, REACH + 1)]
    still, shift = min((difference(before, now, EYES, shift), shift) for shift in shifts)
    mouth = difference(before, now, MOUTH, shift)
    return max(0.0, mouth - still) / (float(before[MOUTH].std()) + LEAST_CONTRAST)


def activity(pictures, times, boxes, scale):
    boxes = np.array(sorted(boxes), float)
    if not len(boxes):
        return 0.0
    faces = [
        cut_out(picture, [np.interp(time, boxes[:, 0], boxes[:, side]) * scale for side in range(1, 5)])
        for picture, time in zip(pictures, times)
        if np.abs(boxes[:, 0] - time).min() < NEAR_S
    ]
    moves = [mouth_move(before, now) for before, now in zip(faces, faces[1:])]
    return float(np.mean(moves)) / SPEAKS if moves else 0.0


def answer(video, frame_size, question):
    start, end = question["start"], question["end"]
    scale = min(1.0, WIDEST / frame_size["w"])
    size = [max(2, round(frame_size[side] * scale / 2) * 2) for side in ("w", "h")]
    pictures = sound.pictures(video, start, max(end - start, 2 / RATE), RATE, size)
    times = start + np.arange(len(pictures)) / RATE
    faces = {
        face["label"]: {"score": round(activity(pictures, times, face["boxes"], scale), 3)}
        for face in question.get("faces") or []
    }
    return {"start": start, "end": end, "faces": faces}


def answers(params):
    questions = params.get("questions") or []
    return {"answers": [answer(params["video"], params["frameSize"], question) for question in questions]}
