"""A voice engine for tests: speaks the line protocol, and lines through espeak-ng."""

import json
import os
import shutil
import signal
import subprocess
import sys
import wave

MARK = os.path.join(os.environ["VOICES_MODELS_DIR"], "installed.json")
# What was asked for, line by line, for tests to look at.
SPOKEN = os.path.join(os.environ["VOICES_MODELS_DIR"], "spoken.txt")
SPEAKERS = os.path.join(os.environ["VOICES_MODELS_DIR"], "speakers.txt")
ACCENTS = {"de": "de", "en": "en-us"}


def installed():
    return json.load(open(MARK)) if os.path.exists(MARK) else []


def speak(text, path, language, voice=""):
    tone = "+f2" if voice[1:2] == "f" else "+m3"
    accent = ACCENTS.get((language or "en")[:2], "en-us")
    subprocess.run(["espeak-ng", "-v", accent + tone, "-w", path, text], check=True)
    with wave.open(path) as take:
        return take.getnframes() / take.getframerate()


def run(command, params, tell):
    if command == "probe":
        have = installed()
        voices = {"piper": ["de_DE-thorsten-high"] if "piper" in have else []}
        names = ("kokoro", "chatterbox", "piper", "demucs")
        models = {name: {"importable": name in have, "weights": name in have, "voices": voices.get(name)} for name in names}
        return {"models": models, "cuda": False, "freeVramMb": 0}
    if command == "install":
        tell(stage="weights", summary="Gewichte", fraction=0.5)
        json.dump(sorted({*installed(), params["model"]}), open(MARK, "w"))
        return {"model": params["model"]}
    if command == "speak":
        if "kill" in params["text"]:
            os.kill(os.getpid(), signal.SIGKILL)
        if params["model"] not in installed():
            raise RuntimeError("No module named " + params["model"])
        with open(SPOKEN, "a") as log:
            log.write(params["text"].replace("\n", " ") + "\n")
        with open(SPEAKERS, "a") as log:
            log.write((params.get("voice") or "") + "\n")
        length = speak(params["text"], params["outPath"], params.get("language"), params.get("voice") or "")
        return {"path": params["outPath"], "durationS": length, "device": "cpu"}
    if command == "sample":
        speak("This is how I sound when I tell a story.", params["outPath"], "en", params.get("voice") or "af")
        return {"path": params["outPath"]}
    if command in ("clean_ref", "pure_ref"):
        shutil.copyfile(params["inPath"], params["outPath"])
        return {"path": params["outPath"]}
    if command == "mouth_activity":
        return {"answers": []}
    return {"unloaded": installed()}


def send(message):
    print(json.dumps(message), flush=True)


send({"type": "ready", "engine": {"pid": os.getpid()}})
for line in sys.stdin:
    request = json.loads(line)
    if request["cmd"] == "shutdown":
        break
    identifier = request["id"]
    try:
        tell = lambda **fields: send({"type": "progress", "id": identifier, **fields})
        send({"type": "result", "id": identifier, "data": run(request["cmd"], request.get("params") or {}, tell)})
    except Exception as error:
        problem = {"message": f"{type(error).__name__}: {error}", "code": "EENGINE"}
        send({"type": "error", "id": identifier, "error": problem})
