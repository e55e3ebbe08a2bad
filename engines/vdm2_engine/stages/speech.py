"""What is said, heard by faster-whisper where a user has installed it."""

import os
import re

import numpy as np

from .. import decode
from ..looks import joined
from ..waiting import patiently

PACKAGE = "faster_whisper"
MODEL = os.environ.get("VDM2_SPEECH_MODEL") or "small"
RATE = 16000
GAP_S = 0.3
FILLERS = {"äh", "ähm", "öh", "öhm", "hm", "hmm", "uh", "uhm", "um", "er", "erm"}


def model():
    from faster_whisper import WhisperModel

    return WhisperModel(MODEL, device="auto", compute_type="default", download_root=os.environ.get("VDM2_MODELS_DIR"))


def plain(word):
    return re.sub(r"[^\w'-]", "", word).casefold()


def hear(context):
    """The words of each stretch that is asked for, with their times in the file."""
    # The first time it is loaded from the net.
    listener = patiently(context, model)
    segments, words, told = [], [], None
    for begin, end in context.windows("asr"):
        sound = [np.zeros(0, np.float32), *decode.samples(context.source, context.heard, RATE, begin, end - begin)]
        found, about = listener.transcribe(
            np.concatenate(sound), language=context.params.get("language"), word_timestamps=True, vad_filter=True
        )
        told = told or about
        for segment in found:
            context.check()
            context.tell("asr", "running", min(1.0, (begin + segment.end) / max(context.duration, 1e-3)), together=1)
            segments.append({"start": begin + segment.start, "end": begin + segment.end, "text": segment.text.strip()})
            words += [
                {"word": one.word.strip(), "start": begin + one.start, "end": begin + one.end, "score": one.probability}
                for one in segment.words or []
            ]
    language = (told.language, told.language_probability) if told else (None, None)
    return describe(segments, words, *language, context.windows("asr"))


def describe(segments, words, language, confidence, heard):
    """`heard` are the stretches that were listened to: nobody knows whether it is silent between them."""
    speaking = sum(one["end"] - one["start"] for one in segments)
    fillers = {}
    for one in words:
        if plain(one["word"]) in FILLERS:
            fillers.setdefault(plain(one["word"]), []).append(one["start"])
    gaps = [(one["end"], other["start"]) for one, other in zip(words, words[1:])]
    heard = joined(heard)
    is_heard = lambda end, start: any(a <= end and start <= b for a, b in heard)
    return {
        "segments": segments,
        "text": " ".join(one["text"] for one in segments),
        "words": words,
        "language": language,
        "language_confidence": confidence,
        "word_count": len(words),
        "wpm": len(words) / speaking * 60 if speaking else None,
        "speaking_s": speaking,
        "model": f"faster-whisper {MODEL}",
        "filler_words": [{"word": word, "count": len(times), "times": times} for word, times in fillers.items()],
        "silence_gaps": [
            {"start_s": end, "end_s": start} for end, start in gaps if start - end >= GAP_S and is_heard(end, start)
        ],
    }
