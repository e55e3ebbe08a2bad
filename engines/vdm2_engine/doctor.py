"""What the engine says about itself."""

import platform

import cv2
import numpy

from . import VERSION, programs
from .nets import MODELS
from .stages import STAGES


def describe_briefly():
    return {
        "name": "vdm2",
        "version": VERSION,
        "python": platform.python_version(),
        "stages": [stage.id for stage in STAGES],
    }


def describe():
    return {
        **describe_briefly(),
        "platform": platform.platform(),
        "packages": {"opencv": cv2.__version__, "numpy": numpy.__version__},
        "provider": "CPU",
        "ffmpeg": programs.version_of(programs.FFMPEG),
        "reader": programs.reader(),
        "models": [model["id"] for model in MODELS],
    }
