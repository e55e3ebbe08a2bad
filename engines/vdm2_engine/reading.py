"""Writing in one picture, read with Tesseract."""

import os
import re
import subprocess

import cv2
import numpy as np

from .boxes import overlap
from .wire import EngineError

LEAST_CONFIDENCE = 60
# Leaves and waves look like short words.
SHORT, SURE = 4, 0.8
# Titles of films are nearly white or nearly black, whatever lies behind them.
LIGHT, DARK = 215, 40
MARGIN = 12
# Grey levels that count as one ground.
GROUND = 17
ENVIRONMENT = {**os.environ, "OMP_THREAD_LIMIT": "1"}


def longest_word(text):
    return max(len(re.sub(r"\W", "", word)) for word in text.split())


def is_short(text):
    return longest_word(text) <= SHORT


def lines_of(table):
    """Words of Tesseract's table as lines with their box, in pixels."""
    lines = {}
    for row in table.splitlines()[1:]:
        cells = row.split("\t")
        if len(cells) < 12 or cells[0] != "5" or float(cells[10]) < LEAST_CONFIDENCE:
            continue
        word = cells[11].strip()
        if not re.search(r"\w", word):
            continue
        left, top, width, height = (int(cell) for cell in cells[6:10])
        lines.setdefault(tuple(cells[2:5]), []).append((word, float(cells[10]), left, top, left + width, top + height))
    for words in lines.values():
        text = " ".join(word[0] for word in words)
        confidence = sum(word[1] for word in words) / len(words) / 100
        if longest_word(text) < 2 or (is_short(text) and confidence < SURE):
            continue
        box = [pick(word[side] for word in words) for side, pick in ((2, min), (3, min), (4, max), (5, max))]
        # Nobody can read less.
        if box[3] - box[1] < 8:
            continue
        yield {"text": text, "bbox": box, "confidence": confidence}


def letters(mask):
    """(first row, rows) with what is as large as letters, black on white; none where nothing is."""
    side = min(mask.shape)
    _, parts, facts, _ = cv2.connectedComponentsWithStats(mask.astype(np.uint8))
    wide, high, size = facts[:, 2], facts[:, 3], facts[:, 4]
    fits = (high >= 7) & (high < side * 0.3) & (wide < side * 0.5) & (size >= 12)
    fits[0] = False
    shown = fits[parts]
    rows = np.flatnonzero(shown.any(axis=1))
    if rows.size == 0:
        return []
    first = max(0, rows[0] - MARGIN)
    return [(first, np.where(shown[first : rows[-1] + MARGIN], 0, 255).astype(np.uint8))]


def read_letters(gray, command):
    """Reads the light and the dark letters without their ground, from one page."""
    page, lines = [], []
    for first, rows in [*letters(gray > LIGHT), *letters(gray < DARK)]:
        top = sum(map(len, page))
        page += [rows, np.full((MARGIN, gray.shape[1]), 255, np.uint8)]
        lines.append((top, first))
    found = read_page(np.vstack(page), command) if page else []
    kept = []
    for line in sorted(found, key=lambda line: -line["confidence"]):
        left, top, right, bottom = line["bbox"]
        down = next(first - begin for begin, first in reversed(lines) if (top + bottom) / 2 >= begin)
        box = [left, int(top + down), right, int(bottom + down)]
        # Light letters with a dark edge are seen twice.
        if all(overlap(box, other["bbox"]) < 0.3 for other in kept):
            kept.append({**line, "bbox": box})
    return kept


def read(picture, command):
    gray = cv2.cvtColor(picture, cv2.COLOR_BGR2GRAY)
    levels = np.bincount(gray.ravel(), minlength=256)
    # An even ground shows writing of every colour; on any other it has to be taken out first.
    is_even = np.convolve(levels, np.ones(GROUND)).max() > gray.size / 2
    ways = [read_page, read_letters] if is_even else [read_letters, read_page]
    return ways[0](gray, command) or ways[1](gray, command)


def read_page(gray, command):
    _, data = cv2.imencode(".pgm", gray)
    run = subprocess.run(command, input=data.tobytes(), capture_output=True, env=ENVIRONMENT, timeout=120)
    if run.returncode != 0:
        said = run.stderr.decode("utf8", "replace").strip()[-300:]
        raise EngineError(f"The writing can't be read: {said}", "EREADING")
    return list(lines_of(run.stdout.decode("utf8", "replace")))
