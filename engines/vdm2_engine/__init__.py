"""Measures what is in a video on this computer: shots, people, things, colours, motion, writing, sharpness, rhythm."""

VERSION = "0.2.0"
RECORD_VERSION = 1
