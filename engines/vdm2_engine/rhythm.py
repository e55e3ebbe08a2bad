"""Tempo and beats of a curve that rises where something sounds anew."""

import numpy as np

SLOWEST, FASTEST = 40, 220
# People tap along near this tempo where several would fit.
USUAL = 120
# A song that seems slower may have twice as many beats; hardly any has more than 180.
SLOW = 90
# How much of the curve must come again after one beat.
LEAST_REPEAT = 0.25
TIGHTNESS = 100


def tempo(onsets, rate):
    """Beats a minute; None for sound without a beat."""
    curve = onsets - onsets.mean()
    energy = float((curve * curve).sum())
    longest = int(rate * 60 / SLOWEST) + 2
    if energy == 0 or len(curve) < 3 * longest:
        return None
    size = 1 << (2 * len(curve) - 1).bit_length()
    spectrum = np.fft.rfft(curve, size)
    repeats = np.fft.irfft(spectrum * spectrum.conj(), size)[: 2 * longest + 1] / energy
    lags = np.arange(int(rate * 60 / FASTEST), 2 * longest)
    # One step off is still the same beat.
    strength = np.maximum(repeats[lags], (repeats[lags - 1] + repeats[lags] + repeats[lags + 1]) / 1.5)
    counted = lags[lags < longest]
    liking = np.exp(-0.5 * (np.log2(60 * rate / counted / USUAL) / 0.9) ** 2)
    best = int(np.argmax(strength[: len(counted)] * liking))
    # Bass and snare take turns: every second beat comes again most clearly, and each one clearly enough.
    each, second = (round(int(lags[best]) * share) - int(lags[0]) for share in (0.5, 2))
    takes_turns = 0.4 < strength[each] / strength[best] < 0.9 and strength[second] < strength[best]
    if 60 * rate / lags[best] < SLOW and takes_turns:
        best = each
    return 60 * rate / float(lags[best]) if strength[best] > LEAST_REPEAT else None


def beats(onsets, rate, bpm):
    """Places of the beats: as strong as possible, as even as possible."""
    period = 60 * rate / bpm
    curve = onsets / (onsets.std() or 1)
    score, origin = curve.copy(), np.full(len(curve), -1)
    steps = np.arange(-int(2 * period), -int(period / 2))
    price = -TIGHTNESS * np.log(-steps / period) ** 2
    for place in range(int(2 * period), len(curve)):
        earlier = price + score[place + steps]
        best = int(np.argmax(earlier))
        if earlier[best] > 0:
            score[place] += earlier[best]
            origin[place] = place + steps[best]
    last = len(curve) - int(period) + int(np.argmax(score[-int(period) :]))
    found = [last]
    while origin[found[-1]] >= 0:
        found.append(int(origin[found[-1]]))
    return sharpened(np.array(found[::-1]), onsets, period)


def sharpened(places, onsets, period):
    """Each beat on the onset next to it, without those before the first and after the last sound."""
    reach = max(1, int(period * 0.08))
    exact = [place - min(place, reach) + int(np.argmax(onsets[max(0, place - reach) : place + reach + 1])) for place in places]
    heard = np.flatnonzero(onsets[exact] > 0.1 * np.median(np.sort(onsets[exact])[-max(1, len(exact) // 2) :]))
    return exact[heard[0] : heard[-1] + 1] if len(heard) else []


def even_tempo(times):
    """Beats a minute from the beats themselves, which is finer than any step of the curve."""
    gaps = np.diff(times)
    usual = float(np.median(gaps))
    steady = gaps[np.abs(gaps - usual) < 0.15 * usual]
    return 60 / float(steady.mean())
