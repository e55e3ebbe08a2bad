"""Takes the music off a voice sample, with Demucs."""

import numpy as np
from vdm2_engine.wire import EngineError

from . import sound
from .models import Model, has_card

RATE = 44100


class Demucs(Model):
    package = name = "demucs"

    def load(self):
        from demucs.pretrained import get_model

        self.loaded = self.loaded or get_model("htdemucs")
        return self.loaded

    def speak(self, params):
        raise EngineError("demucs takes music away and can't speak", "EUNSUPPORTED")

    def clean(self, params):
        import torch
        from demucs.apply import apply_model

        model = self.load()
        mix = torch.from_numpy(sound.read(params["inPath"], RATE, channels=2).copy())
        # The model knows sound of one usual loudness.
        middle, spread = mix.mean(), mix.std() + 1e-8
        with torch.no_grad():
            parts = apply_model(model, ((mix - middle) / spread)[None], device="cuda" if has_card() else "cpu")[0]
        voice = parts[model.sources.index("vocals")] * spread + middle
        return sound.write(params["outPath"], np.asarray(voice.mean(0, keepdim=True).cpu()), RATE)
