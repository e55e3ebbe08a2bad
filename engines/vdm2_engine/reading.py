"""Writing in one picture, read with Tesseract."""

import os
import re
import subprocess

import cv2

from .wire import EngineError

LEAST_CONFIDENCE = 60
ENVIRONMENT = {**os.environ, "OMP_THREAD_LIMIT": "1"}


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
        if max(len(re.sub(r"\W", "", word[0])) for word in words) < 2:
            continue
        box = [pick(word[side] for word in words) for side, pick in ((2, min), (3, min), (4, max), (5, max))]
        # Nobody can read less.
        if box[3] - box[1] < 8:
            continue
        yield {"text": text, "bbox": box, "confidence": sum(word[1] for word in words) / len(words) / 100}


def read(picture, command):
    gray = cv2.cvtColor(picture, cv2.COLOR_BGR2GRAY)
    _, data = cv2.imencode(".pgm", gray)
    run = subprocess.run(command, input=data.tobytes(), capture_output=True, env=ENVIRONMENT, timeout=120)
    if run.returncode != 0:
        said = run.stderr.decode("utf8", "replace").strip()[-300:]
        raise EngineError(f"The writing can't be read: {said}", "EREADING")
    return list(lines_of(run.stdout.decode("utf8", "replace")))
