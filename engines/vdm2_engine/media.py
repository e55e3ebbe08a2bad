"""What FFprobe says about a file, in the words of the record."""

import hashlib
import json
import os
import re
import subprocess

from . import programs
from .wire import EngineError


def number(text, default=None):
    try:
        return float(text)
    except (TypeError, ValueError):
        return default


def rate(text):
    above, _, below = str(text or "").partition("/")
    above, below = number(above, 0), number(below or 1, 0)
    return above / below if above and below else None


def rotation(stream):
    for side in stream.get("side_data_list", []):
        if "rotation" in side:
            return int(side["rotation"]) % 360
    return int(number(stream.get("tags", {}).get("rotate"), 0)) % 360


def describe_video(stream, duration):
    fps = rate(stream.get("avg_frame_rate")) or rate(stream.get("r_frame_rate")) or 25.0
    frames = number(stream.get("nb_frames")) or round((duration or 0) * fps)
    named = ("profile", "pix_fmt", "color_space", "color_primaries", "color_transfer")
    size, turned = (stream.get("width"), stream.get("height")), rotation(stream)
    # As the picture is seen: whatever is found in it has its place there.
    width, height = size[::-1] if turned % 180 == 90 else size
    return {
        "codec": stream.get("codec_name"),
        **{name: stream[name] for name in named if stream.get(name)},
        "width": width,
        "height": height,
        "fps": round(fps, 3),
        "frames": int(frames),
        "display_rotation": turned,
    }


def length(source):
    """Seconds of a recording whose head doesn't tell them, as browsers write it."""
    options = ["-v", "error", "-nostdin", "-i", source, "-map", "0:V?", "-map", "0:a?", "-c", "copy"]
    run = subprocess.run([programs.FFMPEG, *options, "-f", "null", "-progress", "-", "-"], capture_output=True, text=True)
    told = re.findall(r"^out_time_us=(\d+)", run.stdout, re.MULTILINE)
    return int(told[-1]) / 1e6 if told else 0


def probe(source):
    if not os.path.isfile(source):
        raise EngineError(f"There is no file {source}", "ENOENT")
    options = [*programs.READS, "-v", "error", "-of", "json", "-show_format", "-show_streams"]
    run = subprocess.run([programs.FFPROBE, *options, source], capture_output=True, text=True)
    if run.returncode != 0:
        raise EngineError(f"The file can't be read: {run.stderr.strip()[-300:]}", "EMEDIA")
    told = json.loads(run.stdout)
    form, streams = told.get("format", {}), told.get("streams", [])

    def first(kind):
        # A cover picture is no film.
        pictures = lambda one: one.get("disposition", {}).get("attached_pic")
        return next((one for one in streams if one.get("codec_type") == kind and not pictures(one)), None)

    video, audio = first("video"), first("audio")
    told = [number(one.get("duration"), 0) for one in [form, *streams]]
    duration = told[0] or max(told) or length(source)
    media = {
        "bytes": os.path.getsize(source),
        "container": form.get("format_name"),
        "duration_s": duration,
        "bitrate_bps": number(form.get("bit_rate")),
        "has_video": video is not None,
        "has_audio": audio is not None,
    }
    if video:
        media["video"] = describe_video(video, duration)
    if audio:
        media["audio"] = {
            "codec": audio.get("codec_name"),
            "channels": audio.get("channels"),
            "sample_rate": int(number(audio.get("sample_rate"), 0)),
        }
    return media


def digest(source, check):
    found = hashlib.sha256()
    with open(source, "rb") as file:
        while piece := file.read(4 * 1024 * 1024):
            check()
            found.update(piece)
    return found.hexdigest()
