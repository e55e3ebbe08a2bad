"""Measures what is in a video on this computer: shots, colours, motion, writing, faces, sharpness, rhythm."""

VERSION = "0.1.0"
RECORD_VERSION = 1
