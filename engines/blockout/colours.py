"""Colours as three shares of one. Clay keeps a thing's tone and makes the picture read as a sketch."""

PEOPLE_TONES = [
    (0.92, 0.18, 0.16),
    (0.16, 0.42, 0.95),
    (0.16, 0.78, 0.26),
    (0.98, 0.82, 0.10),
    (0.82, 0.22, 0.86),
    (1.00, 0.52, 0.08),
    (0.08, 0.82, 0.86),
    (0.98, 0.98, 0.98),
]


def grey(value):
    return (value, value, value)


def clamp(value):
    return min(1.0, max(0.0, value))


def read_colour(text, default):
    digits = str(text or "").strip().lstrip("#")
    if len(digits) == 3:
        digits = "".join(digit * 2 for digit in digits)
    if len(digits) != 6:
        return default
    try:
        return tuple(int(digits[i : i + 2], 16) / 255 for i in (0, 2, 4))
    except ValueError:
        return default


def clay(colour, index, keep=0.85, lo=0.30, hi=0.88):
    red, green, blue = colour
    light = 0.299 * red + 0.587 * green + 0.114 * blue
    # Neighbours in the list differ a little.
    value = lo + (hi - lo) * light + ((index * 37) % 9 - 4) * 0.012
    return tuple(clamp(value + (channel - light) * keep) for channel in colour)


def lighter(colour, by):
    return tuple(clamp(channel + by) for channel in colour)
