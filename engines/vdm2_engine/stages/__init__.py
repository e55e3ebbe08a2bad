"""The stages in the order in which they run: what a later one needs comes first."""

from typing import NamedTuple

from .color import Color
from .faces import Faces
from .flow import Flow
from .music import Music
from .ocr import Ocr
from .quality import Quality
from .shots import Shots


class Stage(NamedTuple):
    id: str
    label: str
    # What it is fed with: the sound, every picture small, some pictures large, or nothing but other stages.
    reads: str
    make: object = None
    # Seconds between the pictures it looks at.
    every_s: float = 0.0


STAGES = [
    Stage("music", "Music & rhythm", "sound", Music),
    Stage("shots", "Shot list", "pictures", Shots),
    Stage("flow", "Camera motion", "pictures", Flow),
    Stage("color", "Colour", "pictures", Color),
    Stage("quality", "Quality", "details", Quality, 1.0),
    Stage("faces", "Faces", "details", Faces, 1.0),
    Stage("ocr", "On-screen text", "details", Ocr, 1.0),
    Stage("scene", "Scene description", "shots"),
]

FAST = ["music", "shots", "flow", "color", "quality"]
PRESETS = {
    "fast": FAST,
    "balanced": [stage.id for stage in STAGES],
    "exhaustive": [stage.id for stage in STAGES],
}

# Nothing is made up for these: they need a trained model that the engine does not bring.
WITHOUT_MODEL = {
    "asr": ("fast", "a speech model"),
    "detect": ("balanced", "an object detector"),
    "track": ("balanced", "an object detector"),
    "pose": ("balanced", "a pose model"),
    "depth": ("balanced", "a depth model"),
    "action": ("balanced", "an action model"),
    "segment": ("exhaustive", "a segmentation model"),
    "align": ("script", "a speech model"),
    "speakers": ("only", "a speaker model"),
    "typography": ("only", "a typeface model"),
}
ORDER = ["fast", "balanced", "exhaustive"]


def missing_for(preset, has_script):
    """Stages that belong to a preset and can't run here."""
    level = ORDER.index(preset)
    wanted = lambda since: since in ORDER and ORDER.index(since) <= level or (since == "script" and has_script)
    return [name for name, (since, _) in WITHOUT_MODEL.items() if wanted(since)]
