"""What is written in the picture, and from when to when."""

import difflib
import os
from concurrent.futures import ThreadPoolExecutor

import cv2
import numpy as np

from .. import programs
from ..boxes import overlap
from ..events import Timeline, moments
from ..reading import is_short, read
from ..wire import EngineError

# Waves and leaves look like a short word for a moment; one that is written there is read again, or surely.
SURE_AT_ONCE = 0.93
READERS = max(1, min(4, (os.cpu_count() or 2) // 2))
SMALL = (320, 180)


def alike(first, second):
    return difflib.SequenceMatcher(None, first.casefold(), second.casefold()).ratio()


def is_same(first, second):
    likeness, shared = alike(first["text"], second["text"]), overlap(first["bbox"], second["bbox"])
    # A line that stands still is misread here and there.
    return (likeness > 0.75 and (shared > 0.3 or len(first["text"]) > 5)) or (likeness > 0.55 and shared > 0.7)


def is_written(event):
    things = event["things"]
    return len(things) > 1 or not is_short(things[0]["text"]) or things[0]["confidence"] >= SURE_AT_ONCE


class Ocr:
    def __init__(self, context):
        self.command = programs.reader()
        if not self.command:
            raise EngineError("Tesseract with its German data is missing (Debian: tesseract-ocr-deu)", "EMISSING")
        self.size = context.detail_size
        self.cancel = context.cancel
        self.pool = ThreadPoolExecutor(READERS)
        self.readings = []
        self.last = None

    def feed(self, time, picture):
        small = cv2.resize(cv2.cvtColor(picture, cv2.COLOR_BGR2GRAY), SMALL, interpolation=cv2.INTER_AREA)
        change = None if self.last is None else cv2.absdiff(small, self.last)
        # The same picture says the same.
        if change is not None and change.mean() < 1 and np.count_nonzero(change > 24) < 12:
            self.readings.append((time, self.readings[-1][1]))
            return
        self.last = small
        # A reader behind must not pile up pictures.
        if len(self.readings) >= READERS * 2:
            self.readings[-READERS * 2][1].result()
        self.readings.append((time, self.pool.submit(self.read, picture)))

    def read(self, picture):
        return [] if self.cancel.is_set() else read(picture, self.command)

    def finish(self, context):
        written = Timeline(is_same, lambda line: line["bbox"])
        frames = []
        last = self.readings and context.last_picture("ocr", self.readings[-1][0])
        if last:
            self.feed(*last)
        for time, reading in self.readings:
            context.check()
            lines = reading.result()
            gap = context.gap_between("ocr", written.before or 0, time)
            if gap:
                written.cut(*gap)
            written.add(time, lines)
            frames.append({"time_s": time, "lines": len(lines)})
        seen = filter(is_written, written.finish(context.windows("ocr")[-1][1]))
        events = [self.describe(context, event) for event in seen]
        return {
            "events": events,
            "unique_text": list(dict.fromkeys(event["text"] for event in events)),
            "per_frame": frames,
            "sample_width": self.size[0],
        }

    def describe(self, context, event):
        texts = [one["text"] for one in event["things"]]
        surest = max(event["things"], key=lambda one: (texts.count(one["text"]), one["confidence"]))
        start, end = moments(context, self.size, event, event["things"][0]["bbox"])
        return {
            "start_s": start,
            "end_s": end,
            "text": surest["text"],
            "alternates": [text for text in dict.fromkeys(texts) if text != surest["text"]],
            "bbox": surest["bbox"],
            "confidence": surest["confidence"],
            "engine": "tesseract",
            "frames": len(texts),
        }

    def close(self):
        self.pool.shutdown(wait=False, cancel_futures=True)
