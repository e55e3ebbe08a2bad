"""Rhythm, loudness, key and silences of the sound."""

import re
import subprocess

import numpy as np

from .. import programs, rhythm
from ..decode import listening
from ..waiting import patiently

RATE = 22050
HOP, WINDOW = 256, 1024
STEP = HOP / RATE
SILENCE_S = 0.4
NAMES = ("C", "C♯", "D", "D♯", "E", "F", "F♯", "G", "G♯", "A", "A♯", "B")
# How much each tone belongs to a key, from listening tests.
MAJOR = np.array([6.35, 2.23, 3.48, 2.33, 4.38, 4.09, 2.52, 5.19, 2.39, 3.66, 2.29, 2.88])
MINOR = np.array([6.33, 2.68, 3.52, 5.38, 2.60, 3.53, 2.54, 4.75, 3.98, 2.69, 3.34, 3.17])


def decibel(value):
    return 20 * np.log10(np.maximum(value, 1e-6))


def key_of(tones):
    """The key that the tones fit into; None where they fit into none clearly."""
    if tones.max() <= 0 or np.count_nonzero(tones > 0.1 * tones.max()) < 4:
        return None
    fits = [
        (float(np.corrcoef(np.roll(shape, tonic), tones)[0, 1]), f"{NAMES[tonic]} {name}")
        for shape, name in ((MAJOR, "major"), (MINOR, "minor"))
        for tonic in range(12)
    ]
    best, second = sorted(fits, reverse=True)[:2]
    return best[1] if best[0] > 0.7 and best[0] - second[0] > 0.03 else None


def loudness(context):
    """Integrated loudness in LUFS, as broadcasters measure it."""
    command = [programs.FFMPEG, "-nostdin", "-hide_banner", "-i", context.source]
    measure = [*listening(context.heard, "ebur128=framelog=verbose"), "-f", "null", "-"]
    with subprocess.Popen([*command, *measure], stderr=subprocess.PIPE, text=True) as run:
        try:
            _, told = patiently(context, run.communicate)
        finally:
            run.kill()
    found = re.findall(r"I:\s+(-?[\d.]+) LUFS", told) if run.returncode == 0 else []
    value = float(found[-1]) if found else None
    # This is what the measure says of silence.
    return value if value is not None and value > -70 else None


class Music:
    def __init__(self, context):
        self.rest = np.zeros(WINDOW // 2, np.float32)
        self.window = np.hanning(WINDOW).astype(np.float32)
        frequencies = np.fft.rfftfreq(WINDOW * 4, 1 / RATE)
        self.audible = (frequencies > 200) & (frequencies < 2000)
        self.tones = np.round(12 * np.log2(frequencies[self.audible] / 261.63)).astype(int) % 12
        self.last = None
        self.onsets, self.levels, self.peak = [], [], 0.0
        self.chroma = np.zeros(12)

    def feed(self, piece):
        self.peak = max(self.peak, float(np.abs(piece).max(initial=0)))
        sound = np.concatenate([self.rest, piece])
        count = (len(sound) - WINDOW) // HOP + 1
        if count <= 0:
            self.rest = sound
            return
        frames = np.lib.stride_tricks.sliding_window_view(sound, WINDOW)[: count * HOP : HOP]
        spectra = np.log1p(1000 * np.abs(np.fft.rfft(frames * self.window, axis=1)) / WINDOW)
        before = np.concatenate([spectra[:1] if self.last is None else self.last, spectra[:-1]])
        self.onsets.append(np.maximum(spectra - before, 0).sum(axis=1))
        middle = frames[:, (WINDOW - HOP) // 2 : (WINDOW + HOP) // 2]
        self.levels.append(np.sqrt((middle * middle).mean(axis=1)))
        self.last = spectra[-1:]
        self.add_tones(sound)
        self.rest = sound[count * HOP :]

    def add_tones(self, sound):
        size = WINDOW * 4
        for begin in range(0, len(sound) - size, size * 2):
            spectrum = np.abs(np.fft.rfft(sound[begin : begin + size] * np.hanning(size)))[self.audible]
            # Only what stands out is a tone.
            spectrum[spectrum < 6 * np.median(spectrum)] = 0
            self.chroma += np.bincount(self.tones, spectrum, minlength=12)

    def finish(self, context):
        if not self.onsets:
            return None
        onsets, levels = np.concatenate(self.onsets), np.concatenate(self.levels)
        start = context.sound_start
        heard = levels[levels > 1e-4]
        result = {
            "lufs": loudness(context),
            "rms_mean_db": float(decibel(np.sqrt((levels**2).mean()))),
            "rms_peak_db": float(decibel(levels.max())),
            "sections": self.sections(levels, start, context.duration),
        }
        if len(heard) == 0:
            return result
        hits = self.hits(onsets)
        result["onsets"] = [start + place * STEP for place in hits]
        result["onset_density"] = len(hits) / (len(levels) * STEP)
        result["key"] = key_of(self.chroma)
        bpm = rhythm.tempo(onsets, 1 / STEP)
        places = rhythm.beats(onsets, 1 / STEP, bpm) if bpm else []
        if len(places) >= 4:
            beats = [start + place * STEP for place in places]
            result["tempo_bpm"] = rhythm.even_tempo(beats)
            result["beats"] = beats
            result["downbeats"] = beats[::4]
            result["downbeats_assumed"] = True
        return result

    @staticmethod
    def hits(onsets):
        """Where something sounds anew: higher than all around, and clearly above the usual."""
        reach = 5
        padded = np.pad(onsets, reach)
        around = np.lib.stride_tricks.sliding_window_view(padded, 2 * reach + 1)
        least = max(np.median(onsets) * 3, onsets.max() * 0.12)
        found = np.flatnonzero((onsets >= around.max(axis=1)) & (onsets > least))
        return [int(place) for index, place in enumerate(found) if index == 0 or place - found[index - 1] > reach]

    @staticmethod
    def sections(levels, start, duration):
        """Sound and silence in turn; nothing when it never falls silent."""
        loud = decibel(levels)
        # A quiet room is no silence of the recording's own machine.
        limit = float(np.clip(np.percentile(loud, 95) - 35, -65, -40))
        silent = loud < limit
        changes = np.flatnonzero(np.diff(np.concatenate([[0], silent.astype(int), [0]])))
        gaps = [
            (start + begin * STEP, start + end * STEP)
            for begin, end in changes.reshape(-1, 2)
            if (end - begin) * STEP >= SILENCE_S
        ]
        end = start + len(levels) * STEP
        sections, cursor = [], start
        for begin, after in gaps:
            if begin - cursor > 0.05:
                sections.append({"start_s": cursor, "end_s": begin, "label": "sound"})
            sections.append({"start_s": begin, "end_s": after, "label": "silence"})
            cursor = after
        if gaps and end - cursor > 0.05:
            sections.append({"start_s": cursor, "end_s": end, "label": "sound"})
        return sections
