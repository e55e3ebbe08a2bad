"""Stands for the speech model's package: every loud stretch of the sound is a sentence of two words."""

import sys
import time
from types import SimpleNamespace

import numpy as np

RATE, STEP = 16000, 800
WORDS = ("Guten", "Tag.")


class WhisperModel:
    def __init__(self, name, device, compute_type, download_root):
        self.name = name
        if name == "endless":
            print("loading endless", file=sys.stderr, flush=True)
            time.sleep(600)

    def transcribe(self, sound, language=None, word_timestamps=False, vad_filter=False):
        loud = np.array([np.abs(sound[at : at + STEP]).max() > 0.05 for at in range(0, len(sound), STEP)])
        turns = np.flatnonzero(np.diff(np.concatenate([[0], loud.astype(int), [0]]))) * STEP / RATE
        about = SimpleNamespace(language=language or "de", language_probability=0.98)
        return (self.sentence(start, end) for start, end in turns.reshape(-1, 2)), about

    @staticmethod
    def sentence(start, end):
        middle = (start + end) / 2
        words = [
            SimpleNamespace(word=f" {word}", start=begin, end=finish, probability=0.9)
            for word, begin, finish in zip(WORDS, (start, middle), (middle, end))
        ]
        return SimpleNamespace(start=start, end=end, text=f" {' '.join(WORDS)}", words=words)
