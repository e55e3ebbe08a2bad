"""One analysis: which stages run, in which order, and what becomes of their results."""

import json
import os
import platform
import threading
import time
from datetime import datetime, timezone

import cv2

from . import RECORD_VERSION, VERSION, media, programs
from .context import Context
from .earlier import record_at, reusable
from .nets import MODELS
from .stages import PRESETS, STAGES, WITHOUT_MODEL, can_run, missing_for
from .sweeps import SWEEPS
from .wire import Cancelled, EngineError, log, plain

LABELS = {"probe": "Media facts", **{stage.id: stage.label for stage in STAGES}}


def planned(params):
    """Ids of the stages to run, and of those that were asked for and can't."""
    preset = params.get("preset") or "balanced"
    if preset not in PRESETS:
        raise EngineError(f'unknown preset "{preset}"', "EPARAM")
    only, skip = params.get("only"), set(params.get("skip") or [])
    known = [stage.id for stage in STAGES if can_run(stage)]
    wanted = dict.fromkeys(only or [*PRESETS[preset], *missing_for(preset, bool(params.get("script")))])
    run = [name for name in known if name in wanted and name not in skip]
    cannot = [name for name in wanted if name in WITHOUT_MODEL and name not in known and name not in skip]
    return run, cannot


def known_digest(base, source, modified):
    """Reading a long film whole takes a minute: one that lies where it was and as it was is the same."""
    known = (base or {}).get("source", {})
    size = (base or {}).get("media", {}).get("bytes")
    is_same = (known.get("path"), known.get("modified_ms"), size) == (source, modified, os.path.getsize(source))
    return known.get("sha256") if is_same else None


def analyze(params, cancel, tell):
    began = time.monotonic()
    source, folder = params.get("source"), params.get("outDir")
    if not source or not folder:
        raise EngineError("analyze needs source and outDir", "EPARAM")
    facts = media.probe(source)
    modified = os.stat(source).st_mtime_ns // 1_000_000
    stages, cannot = planned(params)
    # Only now: its project may be deleted before the end, and must not come back as an empty folder.
    os.makedirs(folder, exist_ok=True)
    run = {
        "cancelled": False,
        "stagesPlanned": ["probe", *stages, *cannot],
        "stagesCompleted": ["probe"],
        "reusedStages": [],
        "warnings": [
            {"stage": name, "code": "ENOMODEL", "message": f"it needs {WITHOUT_MODEL[name][1]}, which is not installed"}
            for name in cannot
        ],
        "timings_s": {"probe": time.monotonic() - began},
        "stageLabels": LABELS,
        "stageCoverage": {},
        # Asked for now: a cancelled analysis has only seconds to write what it found.
        **environment(),
    }
    context = Context(params, facts, run, cancel, tell, stages)
    context.stages["probe"] = {"duration_s": facts["duration_s"]}
    digest, base = None, record_at(params.get("baseRecord"))
    try:
        digest = params.get("contentHash") or known_digest(base, source, modified) or media.digest(source, context.check)
        reusable(context, base, digest)
        for reads, sweep in SWEEPS.items():
            sweep(context, [stage for stage in STAGES if stage.reads == reads and context.is_due(stage.id)])
    except Cancelled:
        run["cancelled"] = True
    context.restore()
    run["elapsed_s"] = time.monotonic() - began
    record = {
        "recordVersion": RECORD_VERSION,
        "vdm2Version": VERSION,
        "createdAt": datetime.now(timezone.utc).isoformat(timespec="seconds"),
        "source": {"filename": os.path.basename(source), "path": source, "sha256": digest, "modified_ms": modified},
        "media": facts,
        "options": {"preset": params.get("preset") or "balanced", "timeOffset_s": params.get("timeOffset_s") or 0},
        "run": run,
        "stages": context.shifted(),
    }
    if base and digest is None:
        # Cancelled before it was clear whether this is the same film: what was known of it is handed on as it is.
        record = {**base, "run": {**base.get("run", {}), "cancelled": True}}
    path = write(folder, record)
    log(f"[vdm2] {source}: {run['elapsed_s']:.1f} s, {', '.join(run['stagesCompleted'])}")
    summary = {"elapsed_s": run["elapsed_s"], "stages": run["stagesCompleted"]}
    return {
        "jsonPath": path,
        "outDir": folder,
        "summary": summary,
        "cancelled": run["cancelled"],
        "warnings": run["warnings"],
    }


def environment():
    versions = {name: programs.version_of(getattr(programs, name.upper())) for name in ("ffmpeg", "ffprobe")}
    return {
        "engine": {"python": platform.python_version(), "platform": platform.platform(), "onnx": {"device": "CPU"}},
        "tools": {**versions, "opencv": cv2.__version__},
        "models": MODELS,
    }


def write(folder, record):
    """The whole record or none: it is written beside and renamed."""
    path = os.path.join(folder, "vdm2.json")
    beside = f"{path}.{os.getpid()}.{threading.get_ident()}.part"
    try:
        with open(beside, "w", encoding="utf-8") as file:
            json.dump(plain(record), file, ensure_ascii=False, separators=(",", ":"))
        os.replace(beside, path)
    finally:
        if os.path.exists(beside):
            os.remove(beside)
    return path
