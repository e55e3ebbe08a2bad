"""Measures what is in a video on this computer: shots, people, things, colours, motion, writing, sharpness, rhythm."""

VERSION = "0.2.0"
# 2: the size of a film is that of its picture as it is seen, also when it is stored turned aside.
RECORD_VERSION = 2
