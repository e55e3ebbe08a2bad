"""A lip-sync engine for tests: speaks the line protocol and lays the sound under the clip."""

import json
import os
import subprocess
import sys

MODEL = os.path.join(os.environ["LIPSYNC_MODELS_DIR"], "unet.safetensors")


def run(command, params, tell):
    if command == "probe":
        return {"importable": True, "weightsReady": os.path.exists(MODEL), "cuda": False, "freeVramMb": 0}
    if command == "install":
        if any(weight.get("sha256") is None for weight in params["weights"]):
            raise RuntimeError("a model without a digest")
        tell(stage="weights", summary="UNet", fraction=0.5)
        open(MODEL, "w").close()
        return {"installed": [weight["id"] for weight in params["weights"]]}
    if command == "sync":
        tell(stage="sync", summary="Bild 1", fraction=0.1)
        inputs = ["-i", params["video"], "-i", params["audio"]]
        streams = ["-map", "0:v", "-map", "1:a", "-c:v", "copy", "-shortest"]
        ffmpeg = [os.environ["LIPSYNC_FFMPEG"], "-v", "error", "-y"]
        subprocess.run([*ffmpeg, *inputs, *streams, params["out"]], check=True)
        return {"path": params["out"], "framesWithFace": 1, "seconds": 0.1}
    return {"unloaded": ["unet"]}


def send(message):
    print(json.dumps(message), flush=True)


send({"type": "ready", "engine": {"pid": os.getpid()}})
for line in sys.stdin:
    request = json.loads(line)
    if request.get("cmd") == "shutdown":
        break
    if "params" not in request:
        continue
    try:
        tell = lambda **progress: send({"type": "progress", "id": request["id"], **progress})
        data = run(request["cmd"], request["params"], tell)
        send({"type": "result", "id": request["id"], "data": data})
    except Exception as error:
        send({"type": "error", "id": request["id"], "error": {"message": str(error)}})
