"""The programs that the engine starts, and what can be said about them."""

import os
import re
import shutil
import subprocess

FFMPEG = os.environ.get("VDM2_FFMPEG") or "ffmpeg"
FFPROBE = os.environ.get("VDM2_FFPROBE") or "ffprobe"
# Stands before a film: a text in its place would have other files read.
READS = ["-format_whitelist", os.environ["VDM2_FORMATS"]] if "VDM2_FORMATS" in os.environ else []
TESSERACT = os.environ.get("VDM2_TESSERACT") or "tesseract"
# Runs the reader that comes with the application.
NODE = os.environ.get("VDM2_NODE")
OWN_READER = os.path.join(os.path.dirname(os.path.dirname(os.path.abspath(__file__))), "reading", "read.mjs")

_versions = {}


def version_of(program):
    if program not in _versions:
        try:
            text = subprocess.run([program, "-version"], capture_output=True, text=True, timeout=20).stdout
            _versions[program] = re.sub(r"^\S+ version ", "", text.split("\n")[0]).split(" Copyright")[0]
        except (OSError, subprocess.SubprocessError):
            _versions[program] = None
    return _versions[program]


def tesseract_languages():
    """The languages that the installed program reads, German first; empty without it."""
    if not shutil.which(TESSERACT):
        return []
    listed = subprocess.run([TESSERACT, "--list-langs"], capture_output=True, text=True, timeout=20)
    found = set((listed.stdout + listed.stderr).split())
    return [language for language in ("deu", "eng") if language in found]


def reader():
    """The command that reads German writing: the installed program, else our own; None without either."""
    languages = tesseract_languages()
    if "deu" not in languages and NODE:
        return [NODE, OWN_READER]
    options = ["stdin", "stdout", "-l", "+".join(languages), "--psm", "11", "tsv"]
    return [TESSERACT, *options] if languages else None
