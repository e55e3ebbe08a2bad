"""The voice models: each loads its packages and weights only when it speaks."""

import os
import wave

from vdm2_engine.wire import EngineError

MODELS_DIR = os.environ.get("VOICES_MODELS_DIR", ".")
# Below this the card is better left to others.
LEAST_FREE_MB = 4096
PIPER_SOURCE = "rhasspy/piper-voices"
PIPER_VOICES = (
    "de_DE-thorsten-high",
    "de_DE-kerstin-low",
    "en_US-ryan-high",
    "en_US-lessac-high",
    "en_US-amy-medium",
    "en_GB-alan-medium",
)
KOKORO_LANGUAGES = {"es": "e", "fr": "f", "hi": "h", "it": "i", "ja": "j", "pt": "p", "zh": "z"}


def free_memory_mb():
    try:
        import torch

        return int(torch.cuda.mem_get_info()[0] / 2**20) if torch.cuda.is_available() else 0
    except Exception:
        return 0


def has_card():
    """Whether models run on the card: old builds of the library can't use the newest ones."""
    if free_memory_mb() < LEAST_FREE_MB:
        return False
    try:
        import torch

        return bool((torch.ones(2, device="cuda") * 2).sum().item() == 4)
    except Exception:
        return False


def mark(name):
    return os.path.join(MODELS_DIR, f"{name}.ready")


def write(path, samples, rate):
    import numpy
    import soundfile

    data = numpy.asarray(samples, dtype="float32").reshape(-1)
    if len(data) == 0:
        raise EngineError("the model said nothing", "EEMPTY")
    soundfile.write(path, data, rate, subtype="PCM_16")
    return {"path": path, "durationS": len(data) / rate}


class Model:
    package = ""
    name = ""
    # Whether it speaks faster or slower by itself.
    knows_speed = False

    def __init__(self):
        self.loaded = None

    def has_weights(self):
        return os.path.exists(mark(self.name))

    def voices(self):
        return None

    def install(self, tell):
        """Loading a model for the first time brings its weights."""
        tell(stage="weights", summary="Modelldateien werden geladen", fraction=0)
        self.load()
        open(mark(self.name), "w").close()

    def unload(self):
        was_loaded, self.loaded = self.loaded is not None, None
        return was_loaded


class Kokoro(Model):
    package = name = "kokoro"
    knows_speed = True

    def load(self, language="a"):
        from kokoro import KPipeline

        if self.loaded is None:
            self.loaded = {}
        if language not in self.loaded:
            self.loaded[language] = KPipeline(lang_code=language, device="cuda" if has_card() else "cpu")
        return self.loaded[language]

    def speak(self, params):
        import numpy

        voice = params.get("voice") or "af_heart"
        language = KOKORO_LANGUAGES.get((params.get("language") or "en")[:2], voice[0])
        spoken = self.load(language)(params["text"], voice=voice, speed=params.get("speed") or 1)
        pieces = [numpy.asarray(piece.audio) for piece in spoken if piece.audio is not None]
        return write(params["outPath"], numpy.concatenate(pieces) if pieces else [], 24000)


class Chatterbox(Model):
    package, name = "chatterbox", "chatterbox"
    converter = None

    def load(self):
        from chatterbox.mtl_tts import ChatterboxMultilingualTTS

        if self.loaded is None:
            self.loaded = ChatterboxMultilingualTTS.from_pretrained(device="cuda" if has_card() else "cpu")
        return self.loaded

    def speak(self, params):
        import torch

        model = self.load()
        if params.get("seed") is not None:
            torch.manual_seed(int(params["seed"]))
        sound = model.generate(
            params["text"],
            language_id=(params.get("language") or "en")[:2],
            audio_prompt_path=params.get("refAudio"),
            exaggeration=params.get("exaggeration", 0.5),
            cfg_weight=params.get("cfg", 0.5),
        )
        return write(params["outPath"], sound.cpu().numpy(), model.sr)

    def convert(self, path, voice):
        """Lets a take sound like the person of a sample."""
        from chatterbox.vc import ChatterboxVC

        if self.converter is None:
            self.converter = ChatterboxVC.from_pretrained(device="cuda" if has_card() else "cpu")
        sound = self.converter.generate(path, target_voice_path=voice)
        return write(path, sound.cpu().numpy(), self.converter.sr)

    def unload(self):
        self.converter = None
        return super().unload()


class Piper(Model):
    package, name = "piper", "piper"
    folder = os.path.join(MODELS_DIR, "piper")

    def file(self, voice):
        return os.path.join(self.folder, f"{voice}.onnx")

    def voices(self):
        return [voice for voice in PIPER_VOICES if os.path.exists(self.file(voice))]

    def has_weights(self):
        return bool(self.voices())

    def install(self, tell):
        from huggingface_hub import hf_hub_download

        os.makedirs(self.folder, exist_ok=True)
        for index, voice in enumerate(PIPER_VOICES):
            tell(stage="weights", summary=voice, fraction=index / len(PIPER_VOICES))
            region, speaker, quality = voice.split("-")
            place = f"{region[:2]}/{region}/{speaker}/{quality}/{voice}.onnx"
            # The model comes last: a voice without its settings must not count as there.
            for ending in (".json", ""):
                loaded = hf_hub_download(PIPER_SOURCE, place + ending)
                part = self.file(voice) + ending + ".part"
                with open(loaded, "rb") as source, open(part, "wb") as target:
                    while piece := source.read(2**20):
                        target.write(piece)
                os.replace(part, self.file(voice) + ending)

    def speak(self, params):
        from piper import PiperVoice

        voice = params.get("voice") or next(iter(self.voices()), "")
        if voice not in self.voices():
            raise EngineError(f"the voice {voice} is not installed", "EMISSING")
        self.loaded = self.loaded or {}
        if voice not in self.loaded:
            self.loaded[voice] = PiperVoice.load(self.file(voice))
        with wave.open(params["outPath"], "wb") as file:
            speak = getattr(self.loaded[voice], "synthesize_wav", self.loaded[voice].synthesize)
            speak(params["text"], file)
        with wave.open(params["outPath"]) as file:
            return {"path": params["outPath"], "durationS": file.getnframes() / file.getframerate()}

