"""Keeps only one of the voices in a sample: the one that speaks most, or the one heard in a second sample."""

import numpy as np

from . import sound

RATE = 16000
FRAME, STEP = 800, 160
PITCH = (70, 400)
# A voice goes up and down: its height is told over stretches of so many steps.
STRETCH, HOP = 150, 25
LEAST_HEARD = 25
# Octaves between two people, and how much more that must be than each one's own ups and downs. Voices of the same
# height are taken for one: telling them apart would need a trained model.
APART, CLEARLY = 0.4, 2.5
FADE = RATE // 100


def heights(samples):
    """How high the voice is at each step, in octaves; not a number where there is none."""
    count = max(0, (len(samples) - FRAME) // STEP + 1)
    found = []
    for first in range(0, count, 1000):
        steps = np.arange(first, min(count, first + 1000))
        frames = samples[np.arange(FRAME) + STEP * steps[:, None]] * np.hanning(FRAME)
        alike = np.fft.irfft(np.abs(np.fft.rfft(frames, 2 * FRAME)) ** 2)[:, : RATE // PITCH[0]]
        alike /= np.maximum(alike[:, :1], 1e-6)
        shortest = RATE // PITCH[1]
        best = alike[:, shortest:].argmax(1) + shortest
        found.append(np.where(alike[np.arange(len(steps)), best] > 0.4, np.log2(RATE / best), np.nan))
    return np.concatenate(found) if found else np.zeros(0)


def stretches(samples):
    """First step and usual height of each stretch with speech."""
    steps = heights(samples)
    found = []
    for start in range(0, max(1, len(steps) - STRETCH + 1), HOP):
        heard = steps[start : start + STRETCH]
        heard = heard[~np.isnan(heard)]
        if len(heard) >= LEAST_HEARD:
            found.append((start, float(np.median(heard))))
    return np.array(found).reshape(-1, 2)


def in_two(values):
    """True for the higher of two groups; None where there is only one voice."""
    low, high = values.min(), values.max()
    for _ in range(50):
        is_high = values > (low + high) / 2
        if is_high.all() or not is_high.any():
            return None
        low, high = values[~is_high].mean(), values[is_high].mean()
    width = np.mean(np.abs(values - np.where(is_high, high, low)))
    return is_high if high - low > max(APART, CLEARLY * width) else None


def joined(samples, kept):
    """The kept steps one after the other, without clicks."""
    edges = np.flatnonzero(np.diff(np.concatenate([[0], kept.astype(int), [0]]))).reshape(-1, 2) * STEP
    pieces = [samples[begin:end].copy() for begin, end in edges if (end - begin) > 4 * FADE]
    for piece in pieces:
        piece[:FADE] *= np.linspace(0, 1, FADE)
        piece[-FADE:] *= np.linspace(1, 0, FADE)
    return np.concatenate(pieces) if pieces else samples


def pure(params):
    samples = sound.read(params["inPath"], RATE)[0]
    found = stretches(samples)
    is_high = in_two(found[:, 1]) if len(found) > 3 else None
    if is_high is not None:
        wants_high = is_high.mean() > 0.5
        if params.get("anchorPath"):
            own = stretches(sound.read(params["anchorPath"], RATE)[0])
            middle = (found[is_high, 1].mean() + found[~is_high, 1].mean()) / 2
            wants_high = np.median(own[:, 1]) > middle if len(own) else wants_high
        votes = np.zeros((2, len(samples) // STEP))
        for start, high in zip(found[:, 0].astype(int), is_high):
            votes[int(high == wants_high), start : start + STRETCH] += 1
        samples = joined(samples, votes[1] > votes[0])
    voices = 1 if is_high is None else 2
    return {**sound.write(params["outPath"], samples[None], RATE), "voices": voices}
