"""The stages in the order in which they run: what a later one needs comes first."""

from importlib.util import find_spec
from typing import NamedTuple

from . import speech
from .color import Color
from .detect import Detect
from .faces import Faces
from .flow import Flow
from .music import Music
from .ocr import Ocr
from .pose import People
from .quality import Quality
from .segment import CutOut
from .shots import Shots
from .track import Follow


class Stage(NamedTuple):
    id: str
    label: str
    # What it is fed with: the sound, every picture small or some pictures large; others read the file themselves.
    reads: str
    make: object = None
    # Seconds between the pictures it looks at.
    every_s: float = 0.0
    # What a user must have installed for it.
    package: str = ""


STAGES = [
    Stage("music", "Music & rhythm", "sound", Music),
    Stage("shots", "Shot list", "pictures", Shots),
    Stage("flow", "Camera motion", "pictures", Flow),
    Stage("color", "Colour", "pictures", Color),
    Stage("quality", "Quality", "details", Quality, 1.0),
    Stage("faces", "Faces", "details", Faces, 1.0),
    Stage("detect", "Objects", "details", Detect, 0.25),
    Stage("track", "Tracks", "details", Follow, 0.25),
    Stage("pose", "People & pose", "details", People, 1.0),
    Stage("segment", "People cut out", "details", CutOut, 1.0),
    Stage("ocr", "On-screen text", "details", Ocr, 1.0),
    Stage("asr", "Speech", "speech", package=speech.PACKAGE),
    Stage("scene", "Scene description", "shots"),
]

FAST = ["music", "shots", "flow", "color", "quality", "asr"]
PRESETS = {
    "fast": FAST,
    "balanced": [stage.id for stage in STAGES],
    "exhaustive": [stage.id for stage in STAGES],
}

# Nothing is made up for these: they need a trained model that the engine does not bring.
WITHOUT_MODEL = {
    "asr": ("fast", "a speech model (faster-whisper)"),
    "speakers": ("balanced", "a speaker model"),
    "depth": ("balanced", "a depth model"),
    "action": ("balanced", "an action model"),
    "typography": ("balanced", "a typeface model"),
    "align": ("script", "a speech model"),
}
ORDER = ["fast", "balanced", "exhaustive"]


def can_run(stage):
    return not stage.package or find_spec(stage.package) is not None


def missing_for(preset, has_script):
    """Stages that belong to a preset and can't run here."""
    level = ORDER.index(preset)
    wanted = lambda since: since in ORDER and ORDER.index(since) <= level or (since == "script" and has_script)
    return [name for name, (since, _) in WITHOUT_MODEL.items() if wanted(since)]
