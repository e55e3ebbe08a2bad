"""The engine's talk with its host: one JSON object a line."""

import importlib.util
import json
import os
import sys
import threading
import time
import traceback
from contextlib import contextmanager

from vdm2_engine.wire import EngineError, send

from .models import Chatterbox, Kokoro, Piper, free_memory_mb, has_card
from .music_off import Demucs
from .take import take

MODELS = {model.name: model for model in (Kokoro(), Chatterbox(), Piper(), Demucs())}

_speaking = threading.Lock()
IDLE_S = 600
# An engine that says nothing for a minute is taken for dead.
SIGN_S = 20
last_used = time.monotonic()


def probe():
    found = {}
    for name, model in MODELS.items():
        importable = importlib.util.find_spec(model.package) is not None
        found[name] = {"importable": importable, "weights": importable and model.has_weights(), "voices": model.voices()}
    return {"models": found, "cuda": has_card(), "freeVramMb": free_memory_mb()}


@contextmanager
def turn(tell):
    """One model speaks at a time: two would share the memory of one. Whoever waits says so."""
    global last_used
    while not _speaking.acquire(timeout=SIGN_S):
        tell(stage="wait", summary="Wartet auf die andere Stimme")
    try:
        yield
    finally:
        last_used = time.monotonic()
        _speaking.release()


def unload():
    """What is at work stays."""
    if not _speaking.acquire(timeout=SIGN_S):
        return {"unloaded": []}
    try:
        return {"unloaded": [name for name, model in MODELS.items() if model.unload()]}
    finally:
        _speaking.release()


def model_of(params):
    name = params.get("model")
    if name not in MODELS:
        raise EngineError(f"unknown model {name}", "EPARAM")
    return MODELS[name]


def run(command, params, tell):
    if command == "install":
        model_of(params).install(tell)
        return {"model": params["model"]}
    if command == "speak":
        if not str(params.get("text") or "").strip():
            raise EngineError("there is no text", "EPARAM")
        return take(model_of(params), params, MODELS["chatterbox"])
    if command == "sample":
        sample = {"text": "Every evening she walked down to the harbour and watched the ships come home, one by one."}
        return MODELS["kokoro"].speak({**params, **sample, "voice": params.get("voice") or "af_heart"})
    if command == "clean_ref":
        return MODELS["demucs"].clean(params)
    if command == "pure_ref":
        from . import one_speaker

        return one_speaker.pure(params)
    if command == "mouth_activity":
        from . import mouth

        return mouth.answers(params)
    raise EngineError(f"there is no command {command}", "EPARAM")


AT_ONCE = {"probe": probe, "unload": unload}


def answer(identifier, command, params):
    tell = lambda **fields: send({"type": "progress", "id": identifier, **fields})
    try:
        if command in AT_ONCE:
            data = AT_ONCE[command]()
        else:
            with turn(tell):
                data = run(command, params, tell)
        send({"type": "result", "id": identifier, "data": data})
    except Exception as error:  # every request ends with one answer
        traceback.print_exc()
        problem = {"message": str(error), "code": error.code} if isinstance(error, EngineError) else {
            "message": f"{type(error).__name__}: {error}",
            "code": "EMISSING" if isinstance(error, ImportError) else "EENGINE",
        }
        send({"type": "error", "id": identifier, "error": problem})


def release_when_idle():
    while True:
        time.sleep(30)
        if time.monotonic() - last_used > IDLE_S:
            unload()


def main():
    threading.Thread(target=release_when_idle, daemon=True).start()
    send({"type": "ready", "engine": {"name": "voices", "models": list(MODELS)}})
    for line in sys.stdin:
        if not line.strip():
            continue
        request = json.loads(line)
        if request["cmd"] == "shutdown":
            break
        job = (request["id"], request["cmd"], request.get("params") or {})
        threading.Thread(target=answer, args=job, daemon=True).start()
    os._exit(0)


main()
