"""How a stage was asked to look at each stretch of a film, and what that spares a later look."""

# Shorter than a picture.
SLIVER_S = 0.01


def without(windows, others):
    """What is left of some stretches outside of others."""
    left = [tuple(window) for window in windows]
    for begin, end in others:
        pieces = [piece for a, b in left for piece in ((a, min(b, begin)), (max(a, end), b))]
        left = [(a, b) for a, b in pieces if b - a > SLIVER_S]
    return left


def joined(windows):
    """The same stretches, without overlaps."""
    found = []
    for begin, end in sorted(windows):
        if found and begin <= found[-1][1] + SLIVER_S:
            found[-1] = (found[-1][0], max(found[-1][1], end))
        else:
            found.append((begin, end))
    return found


def serves(look, wanted):
    """Whether an earlier look found all that another one would."""
    return (
        # Earlier versions noted less.
        look.keys() >= wanted.keys()
        and look["every_s"] <= wanted["every_s"] + 1e-6
        and look.get("language") == wanted.get("language")
    )


def looks_of(run, name, duration):
    """The looks that a record tells of; none for a stage that never came to its end."""
    coverage = run.get("stageCoverage", {}).get(name)
    if coverage is None:
        return []
    looks = coverage.get("looks") or [coverage]
    return [{**look, "ranges": [tuple(one) for one in look.get("ranges") or [(0.0, duration)]]} for look in looks]


def covering(shots, looks, duration):
    """Shots follow one another through all of the film: where nobody looked for cuts, one goes on."""
    seen = joined(window for look in looks for window in look["ranges"])
    starts = [0.0 if seen[0][0] > SLIVER_S else shots[0]["start_s"], *(shot["start_s"] for shot in shots[1:])]
    end = duration if seen[-1][1] < duration - SLIVER_S else shots[-1]["end_s"]
    return [{**shot, "start_s": a, "end_s": b} for shot, a, b in zip(shots, starts, [*starts[1:], end])]


def coverage_of(looks, duration):
    """`ranges` is null where all of the film was looked at."""
    ranges = joined(window for look in looks for window in look["ranges"])
    return {"ranges": ranges if without([(0.0, duration)], ranges) else None, "looks": looks}
