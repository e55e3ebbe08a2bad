"""The trained networks that come with the engine, run by OpenCV. One instance for each analysis: they are not shared."""

from .faces import Faces
from .objects import Objects, Thing
from .outline import Outline
from .pose import Pose

LICENSE = "Apache-2.0"
MODELS = [
    {"id": "nanodet", "label": "NanoDet", "version": "1", "task": "objects", "license": LICENSE},
    {"id": "movenet-lightning", "label": "MoveNet Lightning", "version": "4", "task": "pose", "license": LICENSE},
    {"id": "selfie-segmentation", "label": "Selfie Segmentation", "version": "1", "task": "outline", "license": LICENSE},
    {"id": "blazeface-full", "label": "BlazeFace full range", "version": "1", "task": "faces", "license": LICENSE},
]

__all__ = ["LICENSE", "MODELS", "Faces", "Objects", "Outline", "Pose", "Thing"]
